/**
 * Whether following a link may not run script or open a made-up page. Browsers skip blanks and control characters
 * in a scheme, so they are skipped here too. Schemes of other applications are fine.
 */
export function isSafeLink(url: unknown): boolean {
  return !/^(?:javascript|vbscript|data):/i.test(
    String(url ?? '').replace(/[\u0000-\u0020\u007f-\u00a0\u00ad\u200b-\u200f\u2028\u2029\ufeff]/g, ''),
  );
}

/** A value as one segment of a path: no slash, question mark or step upwards gets out of it. */
export function encodePathSegment(value: string | number): string {
  const text = String(value);
  // browsers resolve both even when they are encoded
  if (text === '.' || text === '..') throw new Error(`"${text}" cannot be part of an address.`);
  return encodeURIComponent(text);
}

/** A path of literal pieces and values: path`lists/${id}/views`. Each value stays one segment. */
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

/** Whether the server may be reachable, before any request is made: one on this machine is, even without a network. */
export function mayReach(serverUrl: string, navigator?: { onLine?: boolean }): boolean {
  return navigator?.onLine !== false || /^https?:\/\/(localhost|127\.0\.0\.1|\[::1\])(:\d+)?(\/|$)/.test(serverUrl);
}

/** Adds an item to the query of a URL, before its fragment. */
export function withQueryItem(url: string, item: string): string {
  const [, start, fragment] = /^([^#]*)(.*)$/s.exec(url)!;
  return `${start}${start.includes('?') ? '&' : '?'}${item}${fragment}`;
}
