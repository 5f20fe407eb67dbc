import { pickBy } from 'lodash-es';
import { TavrinErrorCodes } from '../../shared/errorCodes';
import type { FetchOptions, IdempotentRequest, TavrinFetch } from '../types';

async function lookUp(client: TavrinFetch, key: string): Promise<unknown> {
  const found = await client.get<{ key: string; response: unknown } | null>(client.buildUrl('idempotency-keys/:key', { key }));
  // the sign-in page of a public network must not be read as "saved"
  if (found?.key !== key) throw new Error('Unexpected response to the look-up of an idempotency key.');
  return found.response;
}

/**
 * The REST client for a queued change. Its write request contains the key, so that the server runs it only once, even if it is sent
 * again. If a change consists of several write requests, the others have their own `idempotency-key` header. With `isLookUp` nothing
 * is written, and the server returns the stored response for the key, or NOT_FOUND.
 */
export function withIdempotencyKey(client: TavrinFetch, request: IdempotentRequest): TavrinFetch {
  const { key, unchangedSince, isFollowed, undone, isPart, list, timestamp, isLookUp = false } = request;
  const details = pickBy({
    'tavrin-unchanged-since': unchangedSince,
    'tavrin-followed': isFollowed && 'true',
    'tavrin-undone': undone,
    'tavrin-part': isPart && 'true',
    'tavrin-changed-at': timestamp?.toISOString(),
  }) as Record<string, string>;
  // a change can also send requests to other lists
  const isInList = (url: string) =>
    list && url.split(/[/?]/).some((part, index, parts) => part === String(list.id) && parts[index - 1] === 'lists');

  function write(url: string, options: FetchOptions | undefined, send: (options: FetchOptions) => Promise<unknown>) {
    const place = isInList(url) && { 'tavrin-list-uuid': list?.uuid };
    const headers = { 'idempotency-key': key, ...details, ...place, ...options?.headers };
    return isLookUp ? lookUp(client, headers['idempotency-key']) : send({ ...options, headers });
  }
  const withJson = (method: 'post' | 'put' | 'delete') => (url: string, data?: unknown, options?: FetchOptions) =>
    write(url, options, (keyed) => client[method](url, data, keyed));

  function fetch(urlOrOptions: string | (FetchOptions & { url: string }), given?: FetchOptions) {
    const { url, ...options } = typeof urlOrOptions === 'string' ? { ...given, url: urlOrOptions } : urlOrOptions;
    const isRead = (options.method ?? 'get').toLowerCase() === 'get';
    return isRead ? client(url, options) : write(url, options, (keyed) => client(url, keyed));
  }
  const { get, buildUrl } = client;
  return Object.assign(fetch, { get, buildUrl, post: withJson('post'), put: withJson('put'), delete: withJson('delete') }) as TavrinFetch;
}

/**
 * Whether an error proves that no attempt has taken effect. If the server knows the key, it repeats its response before it
 * checks anything but the session and the rate limit. Errors without a status, and 5xx, may come from the network in between.
 */
export function isDefiniteRefusal(error: unknown): boolean {
  const status = (error as { statusCode?: number } | null | undefined)?.statusCode ?? 0;
  return status >= 400 && status < 500 && status !== 401 && status !== 429;
}

export const isUnknownKey = (error: unknown) => (error as { code?: string } | null | undefined)?.code === TavrinErrorCodes.NOT_FOUND.code;
