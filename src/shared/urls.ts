import { isValidEmail } from './utils/names';

/**
 * Whether a link can be followed without running a script or opening a page with embedded content. Browsers ignore spaces and control
 * characters in a scheme, so they are ignored here too. Schemes of other applications are allowed.
 */
export function isSafeLink(url: unknown): boolean {
  return !/^(?:javascript|vbscript|data):/i.test(
    String(url ?? '').replace(/[\u0000-\u0020\u007f-\u00a0\u00ad\u200b-\u200f\u2028\u2029\ufeff]/g, ''),
  );
}

/** Encodes a value as a single segment of a path, so that it cannot add segments or a query, or go up a level. */
export function encodePathSegment(value: string | number): string {
  const text = String(value);
  // browsers resolve these segments even if they are encoded
  if (text === '.' || text === '..') throw new Error(`"${text}" cannot be part of an address.`);
  return encodeURIComponent(text);
}

/** Builds a path, for example path`lists/${id}/views`. Each value is encoded as one segment. */
export const path = (pieces: TemplateStringsArray, ...values: (string | number)[]): string =>
  pieces.map((piece, index) => (index ? encodePathSegment(values[index - 1]) : '') + piece).join('');

/** Whether a URL belongs to the server, so that requests to it may contain the access token. */
export function mayGetAccessToken(url: string, serverUrl: string): boolean {
  try {
    const service = new URL(serverUrl);
    return new URL(url, service).origin === service.origin && service.origin !== 'null';
  } catch {
    return false;
  }
}

/** Whether it is worth sending a request. The browser may be offline, but a server on this machine is still reachable. */
export function mayReach(serverUrl: string, navigator?: { onLine?: boolean }): boolean {
  return navigator?.onLine !== false || /^https?:\/\/(localhost|127\.0\.0\.1|\[::1\])(:\d+)?(\/|$)/.test(serverUrl);
}

/** Adds a parameter to the query of a URL, before its fragment. */
export function withQueryItem(url: string, item: string): string {
  const [, start, fragment] = /^([^#]*)(.*)$/s.exec(url)!;
  return `${start}${start.includes('?') ? '&' : '?'}${item}${fragment}`;
}

/**
 * Returns the URL that a link field opens. Text without a scheme is an e-mail address or a web page. Returns undefined if following the URL
 * would run a script.
 */
export function toOpenableUrl(link: string): string | undefined {
  const text = link.trim();
  // without the second check, "example.com/@ada.lovelace" would be taken for an e-mail address
  if (isValidEmail(text) && !/[/?#]/.test(text)) return `mailto:${text}`;
  // finds the URL in "see https://example.com", but not in "archive.example/https://example.com"
  const url = text.slice(Math.max(0, text.search(/(?<!\S)[a-z][a-z\d+.-]*:\/\//i)));
  if (!url || !isSafeLink(url)) return undefined;
  // in "example.com:8080", the colon starts a port
  return /^(?:\/|tel:|[a-z][a-z\d+.-]*:(?!\d))/i.test(url) ? url : `http://${url}`;
}
