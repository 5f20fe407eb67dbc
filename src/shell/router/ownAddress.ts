/**
 * Returns the path, query and fragment of a URL on this host, or null for any other URL. "//host" and "/\host" lead to other hosts,
 * although they look like paths.
 */
export function getOwnPath(address: unknown, page: string = document.baseURI): string | null {
  if (typeof address !== 'string' || address === '' || !URL.canParse(address, page)) return null;
  const { origin, pathname, search, hash } = new URL(address, page);
  return origin === new URL(page).origin ? pathname.replace(/^[\\/]+/, '/') + search + hash : null;
}
