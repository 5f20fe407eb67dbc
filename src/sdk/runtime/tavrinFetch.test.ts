import { expect, test, vi } from 'vitest';
import { ChangeCallbackMixin } from '../../shared/utils/changeCallback';
import type { ConnectionReport } from '../types';
import { makeWatchConnection, type WatchConnection } from './deadConnections';
import { makeTavrinFetch } from './tavrinFetch';
import { makeUrlUtils } from './urlUtils';

const json = { 'content-type': 'application/json;charset=UTF-8' };
const dynamicHeaders = { Authorization: 'Bearer secret', 'tavrin-spark-id': 'spark', 'accept-language': null };

interface Given {
  answer?: () => Response;
  pretendToBeOffline?: boolean;
  watchConnection?: WatchConnection;
}

function client({ answer = () => new Response(null, { status: 204 }), pretendToBeOffline = false, watchConnection }: Given = {}) {
  const fetch = vi.fn<(url: string, init: any) => Promise<Response>>(async () => answer());
  const tavrinFetch = makeTavrinFetch({
    fetch: fetch as any,
    apiPrefix: '/api/v1/',
    urlUtils: makeUrlUtils('https://tavrin.example'),
    clientVersion: '1',
    appType: 'fendra',
    pretendToBeOffline,
    watchConnection,
    getDynamicDefaultHeaders: async () => dynamicHeaders,
  });
  const sent = () => {
    const [address, { headers, ...options }] = fetch.mock.lastCall!;
    return { address, headers: Object.fromEntries(headers), ...options };
  };
  return { tavrinFetch, fetch, sent };
}

test('builds URLs on the server from paths, templates and queries', async () => {
  const { getAbsolutePath, stringifyQueryParams } = makeUrlUtils('https://a');
  expect(['', '/alive?x=1', '//b', 'https://a/c'].map(getAbsolutePath)).toEqual([
    'https://a/',
    'https://a/alive?x=1',
    'https://a/b',
    'https://a/c',
  ]);
  const query = { fromDate: '2024-01-01T10:00', ids: [1, 2], none: [], gone: undefined, cleared: null, setCookie: true };
  expect(stringifyQueryParams(query)).toBe('?fromDate=2024-01-01T10%3A00&ids=1&ids=2&setCookie=true');
  expect(stringifyQueryParams({ none: [], gone: undefined })).toBe('');

  const { tavrinFetch, sent } = client();
  await tavrinFetch({ url: '/users/me', query: { full: false } });
  expect(sent()).toMatchObject({ address: 'https://tavrin.example/api/v1/users/me?full=false', method: 'get', credentials: 'same-origin' });
});

test('aborts a request on a dead connection', async () => {
  vi.useFakeTimers();
  const { onChange: onConnectionChanged, triggerChange } = ChangeCallbackMixin<ConnectionReport>();
  const { tavrinFetch, fetch } = client({ watchConnection: makeWatchConnection({ onConnectionChanged }) });
  const report = async (onLine: boolean) => {
    triggerChange({ onLine, status: onLine ? 200 : 408 });
    await vi.advanceTimersByTimeAsync(0);
  };
  const untilAborted = (signal: AbortSignal) =>
    new Promise<never>((_, reject) => signal.addEventListener('abort', () => reject(signal.reason)));
  const [withoutResponse, withResponse] = [vi.fn(), vi.fn()];
  fetch.mockImplementationOnce((_address, { signal }) => untilAborted(signal));
  tavrinFetch.put('a', {}).catch(withoutResponse);
  fetch.mockImplementationOnce(async (_address, { signal }) =>
    Object.assign(new Response('', { headers: json }), { json: () => untilAborted(signal) }),
  );
  tavrinFetch.put('b', {}).catch(withResponse);

  await vi.advanceTimersByTimeAsync(25_000);
  // the server is reachable, but slow
  await report(true);
  await report(false);
  expect(withoutResponse).not.toHaveBeenCalled();
  // dead requests may use all connections of the browser, and would keep the checks from succeeding
  await vi.advanceTimersByTimeAsync(10_000);
  await report(false);
  const descriptionId = 'ERRORS.NOT_AVAILABLE_OFFLINE.DESCRIPTION';
  expect(withoutResponse).toHaveBeenCalledWith(expect.objectContaining({ message: 'The connection was lost.', descriptionId }));
  expect(withResponse).not.toHaveBeenCalled();
  await report(true);
  expect(withResponse).toHaveBeenCalledWith(expect.objectContaining({ message: 'The connection was lost.' }));
  vi.useRealTimers();
});

test('an inserted value remains a single segment of the path', () => {
  const { buildUrl } = client().tavrinFetch;
  expect(buildUrl('organizations/:organizationId/users/:userId', { organizationId: 3, userId: 9 })).toBe('organizations/3/users/9');
  expect(buildUrl('emails/:id/verify', { id: '../../users/me?x=y#z' })).toBe('emails/..%2F..%2Fusers%2Fme%3Fx%3Dy%23z/verify');
  expect(() => buildUrl('emails/:id/verify', { id: '..' })).toThrow();
  expect(() => buildUrl('emails/:id/verify', {})).toThrow('id is missing');
});

test('headers of the request override dynamic ones, and these override the defaults; the body is always JSON', async () => {
  const { tavrinFetch, sent } = client();
  await tavrinFetch.post(
    'a',
    { b: 1, $$hashKey: 'object:7' },
    { headers: { 'Content-Type': 'text/plain', Accept: 'text/html', AUTHORIZATION: 'Bearer own' } },
  );
  expect(sent()).toMatchObject({ method: 'post', body: '{"b":1}' });
  expect(sent().headers).toEqual({
    accept: 'text/html',
    authorization: 'Bearer own',
    'content-type': 'application/json;charset=UTF-8',
    'tavrin-app-type': 'fendra',
    'tavrin-client-version': '1',
    'tavrin-spark-id': 'spark',
  });
  await tavrinFetch.delete('a');
  expect(sent().body).toBeUndefined();
});

test('sends the token only to the server', async () => {
  const { tavrinFetch, sent } = client();
  for (const url of ['https://tavrin.example.evil/x', 'http://tavrin.example/x', 'https://files.example/x']) {
    await tavrinFetch.get(url);
    expect(sent().address).toBe(url);
    expect(sent().headers).not.toHaveProperty('authorization');
    expect(sent().headers).not.toHaveProperty('tavrin-spark-id');
  }
  await tavrinFetch.get('https://tavrin.example/files/1');
  expect(sent().headers.authorization).toBe('Bearer secret');
});

test.each<[string, () => Response, unknown]>([
  ['JSON', () => new Response('{"a":1}', { headers: json }), { a: 1 }],
  ['text', () => new Response('hello', { headers: { 'content-type': 'text/plain' } }), 'hello'],
  ['no type', () => new Response(new Uint8Array([1])), null],
  ['nothing', () => new Response(null, { status: 204, headers: json }), null],
])('a response of %s', async (_, answer, expected) => {
  expect(await client({ answer }).tavrinFetch.get('a')).toEqual(expected);
});

test.each<[() => Response, unknown]>([
  [() => Response.json({ error: { code: 'C2', message: 'Not here' } }, { status: 404 }), { code: 'C2', message: 'Not here' }],
  [
    () => new Response('<p>Bad gateway', { status: 502, headers: { 'content-type': 'text/html' } }),
    new Error('Unexpected non-json error.'),
  ],
  // otherwise the sign-in page of a public network would be read as "saved"
  [
    () => new Response('<h1>Welcome to our café', { headers: { 'content-type': 'text/html; charset=utf-8' } }),
    expect.objectContaining({ descriptionId: 'ERRORS.NOT_AVAILABLE_OFFLINE.DESCRIPTION' }),
  ],
])('rejects with the error of the server, or if the response is a page', async (response, error) => {
  await expect(client({ answer: response }).tavrinFetch.get('a')).rejects.toEqual(error);
});

test('sends nothing while the client pretends to be offline, and logs no secrets', async () => {
  const log = vi.spyOn(console, 'log').mockImplementation(() => {});
  const { tavrinFetch, fetch } = client({ pretendToBeOffline: true });
  await expect(tavrinFetch.post('auth/login', { password: 'open sesame' })).rejects.toThrow('Network request failed');
  await expect(tavrinFetch('https://elsewhere.example')).rejects.toThrow('Network request failed');
  expect(fetch).not.toHaveBeenCalled();
  expect(JSON.stringify(log.mock.calls)).not.toContain('sesame');
  log.mockRestore();
});
