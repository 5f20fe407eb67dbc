/** The cookie that authorizes the browser's own requests for images and files. */
const name = 'access_token';

/** Returns null if there is no cookie. */
export function readTokenCookie(): string | null {
  const value = new RegExp(`(?:^|;\\s*)${name}=([^;]+)`).exec(document.cookie)?.[1];
  return value ? decodeURIComponent(value) : null;
}

/** Writes or deletes the cookie. `attributes` are in cookie syntax, for example "; Secure". */
export function writeTokenCookie(token: string | null, attributes: string): void {
  // biome-ignore lint/suspicious/noDocumentCookie: the other interface is missing in frames without a secure address
  document.cookie = token ? `${name}=${encodeURIComponent(token)}; Path=/${attributes}` : `${name}=; Path=/; Max-Age=0${attributes}`;
}
