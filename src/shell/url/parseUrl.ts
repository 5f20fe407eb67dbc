import { isSafeLink } from '../../shared/urls';
import type { ParsedUrl } from '../contracts';

const shape = /^(?:([^:]+:)\/\/)?([^:/]+)?(?::(\d+))?(\/[^?#]*)?(\?[^#]*)?(?:#(.*))?$/;

/** Splits a URL into its parts. Returns null if the text is not a URL. Throws if a query value cannot be decoded. */
export function parseUrl(url: string): ParsedUrl | null {
  const match = shape.exec(url.trim());
  if (!match) return null;
  const [protocol, hostname, port, pathname, search, hash] = match.slice(1).map((part) => part ?? '');

  const params: Record<string, string> = {};
  for (const piece of search.replace(/^\?+/, '').split('&')) {
    if (!piece) continue;
    const [key, value = ''] = piece.split('=');
    params[key] = decodeURIComponent(value);
  }
  return { url, protocol, host: port ? `${hostname}:${port}` : hostname, hostname, port, pathname, search, params, hash };
}

/** For links in users' text. Returns null if the URL cannot be parsed. */
export function parseUrlOrNull(url: string): ParsedUrl | null {
  try {
    return parseUrl(url);
  } catch {
    return null;
  }
}

/** Turns typed text into a URL that can be opened. Returns an empty string if opening it would run a script. */
export function normalizeUrl(text: string): string {
  if (!text) return text;
  // match a scheme from its first letter
  const startOfScheme = /(?<![a-z])[a-z]+:\/\//i;
  const url = startOfScheme.test(text) || text.startsWith('/') ? text : `http://${text}`;
  const start = url.search(startOfScheme);
  const followable = start < 0 ? url : url.slice(start);
  return isSafeLink(followable) ? followable : '';
}
