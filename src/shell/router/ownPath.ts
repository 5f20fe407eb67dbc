/**
 * Returns the path, query and fragment of a URL on this host, or null for any other URL. "//host" and "/\host" lead to other hosts,
 * although they look like paths.
 */
export function getOwnPath(url: unknown, page: string = document.baseURI): string | null {
  if (typeof url !== 'string' || url === '' || !URL.canParse(url, page)) return null;
  const { origin, pathname, search, hash } = new URL(url, page);
  return origin === new URL(page).origin ? pathname.replace(/^[\\/]+/, '/') + search + hash : null;
}
