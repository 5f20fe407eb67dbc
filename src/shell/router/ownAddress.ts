/**
 * Path, query and fragment of an address that lies on this very host; null for every other. "//host" and "/\host" are other
 * hosts, whatever they look like.
 */
export function getOwnPath(address: unknown, page: string = document.baseURI): string | null {
  if (typeof address !== 'string' || address === '' || !URL.canParse(address, page)) return null;
  const { origin, pathname, search, hash } = new URL(address, page);
  return origin === new URL(page).origin ? pathname.replace(/^[\\/]+/, '/') + search + hash : null;
}

/** The address of a waiting program with one more answer in its query. */
export function withQueryItem(address: string, item: string): string {
  const [, start, fragment] = /^([^#]*)(.*)$/s.exec(address)!;
  return `${start}${start.includes('?') ? '&' : '?'}${item}${fragment}`;
}
