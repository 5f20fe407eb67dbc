import { beginningOfToken, issuedTokenCookie } from '../../shared/signInCookies';

/** The cookie that authorizes the browser's own requests for images and files. */
const name = 'access_token';

function readCookie(wanted: string): string | null {
  const value = new RegExp(`(?:^|;\\s*)${wanted}=([^;]+)`).exec(document.cookie)?.[1];
  return value ? decodeURIComponent(value) : null;
}

/** Returns null if there is no cookie. */
export const readTokenCookie = () => readCookie(name);

/** Whether the token was issued to this browser. */
export const isTokenOfThisBrowser = (token: string) => readCookie(issuedTokenCookie) === beginningOfToken(token);

/** Writes or deletes the cookie. `attributes` are in cookie syntax, for example "; Secure". */
export function writeTokenCookie(token: string | null, attributes: string): void {
  // biome-ignore lint/suspicious/noDocumentCookie: the other interface is missing in frames without a secure address
  document.cookie = token ? `${name}=${encodeURIComponent(token)}; Path=/${attributes}` : `${name}=; Path=/; Max-Age=0${attributes}`;
}
