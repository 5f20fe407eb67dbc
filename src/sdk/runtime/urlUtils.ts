/*
 * Turns paths into absolute URLs on one server and records into query strings that can follow
 * them.
 */
import type { UrlUtils } from '../types';

/** Helpers for URLs of the server. */
export function makeUrlUtils(serverUrl: string): UrlUtils {
  return {
    getAbsolutePath: (path = '') => (path.startsWith(serverUrl) ? path : `${serverUrl}/${path.replace(/^\/+/, '')}`),

    stringifyQueryParams(query) {
      // An array repeats its key, and null or undefined items drop out: `{ id: [1, null, 2], q:
      // undefined }` gives `?id=1&id=2`.
      const pairs = Object.entries(query)
        .flatMap(([key, value]) => (Array.isArray(value) ? value.map((item) => [key, item]) : [[key, value]]))
        .filter(([, value]) => value !== undefined && value !== null)
        .map(([key, value]) => `${key}=${encodeURIComponent(value as string)}`);
      return pairs.length ? `?${pairs.join('&')}` : '';
    },
  };
}
