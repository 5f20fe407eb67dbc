/**
 * Path, query and fragment of an address that lies on this very host; null for every other. "//host" and "/\host" are other
 * hosts, whatever they look like.
 */
export function getOwnPath(address: unknown, page: string = document.baseURI): string | null {
  if (typeof address !== 'string' || address === '' || !URL.canParse(address, page)) return null;
  const { origin, pathname, search, hash } = new URL(address, page);
  return origin === new URL(page).origin ? pathname.replace(/^[\\/]+/, '/') + search + hash : null;
}
