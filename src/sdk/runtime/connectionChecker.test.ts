import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { makeConnectionChecker } from './connectionChecker';
import { makeUrlUtils } from './urlUtils';

beforeEach(() => vi.useFakeTimers());
afterEach(() => vi.useRealTimers());

function start(respond: () => Promise<{ ok: boolean; status: number }>, globals = {}) {
  const times: number[] = [];
  const fetch = vi.fn((_address: string) => {
    times.push(Date.now());
    return respond();
  });
  const emitEvent = vi.fn();
  const checker = makeConnectionChecker({
    fetch: fetch as any,
    globals: { environment: 'production', pretendToBeOffline: false, ...globals },
    isBrowserOnline: false,
    urlUtils: makeUrlUtils('https://a'),
    emitEvent,
  });
  /** Returns the delays in ms between the requests. */
  const pauses = () => times.slice(1).map((time, index) => time - times[index]);
  return { checker, fetch, emitEvent, pauses };
}

const up = async () => new Response();

test('sends a request every 15 s, and more often after failures', async () => {
  let failures = 9;
  const { pauses, fetch, checker, emitEvent } = start(async () => (failures-- > 0 ? Promise.reject(new Error('no network')) : up()));
  await vi.advanceTimersByTimeAsync(0);
  expect(emitEvent).toHaveBeenLastCalledWith({ name: 'onlineStatusChanged', onLine: false, status: -1 });
  await vi.advanceTimersByTimeAsync(100_000);
  expect(fetch.mock.lastCall?.[0]).toBe('https://a/alive?nostatus=true');
  expect(pauses().slice(0, 11)).toEqual([200, 400, 800, 1600, 3200, 6400, 12800, 15000, 15000, 15000, 15000]);
  expect(checker.isOnline()).toBe(true);
  // called after every check, even if nothing has changed
  expect(emitEvent).toHaveBeenCalledTimes(fetch.mock.calls.length);
});

test('treats a response that takes longer than 5 s as a failure', async () => {
  const { checker, emitEvent, pauses } = start(() => new Promise((resolve) => setTimeout(resolve, 6000, new Response())));
  await vi.advanceTimersByTimeAsync(5200);
  expect(emitEvent).toHaveBeenCalledWith({ name: 'onlineStatusChanged', onLine: false, status: 408 });
  expect(pauses()).toEqual([5200]);
  await vi.advanceTimersByTimeAsync(900);
  expect(checker.isOnline()).toBe(false);
});

test('is offline behind the sign-in page of a public network', async () => {
  const { checker } = start(async () => new Response('<h1>Welcome', { headers: { 'content-type': 'text/html' } }));
  await vi.advanceTimersByTimeAsync(0);
  expect(checker.isOnline()).toBe(false);
});

test('a new check replaces the previous timer', async () => {
  const { checker, fetch } = start(up);
  checker.checkConnection();
  checker.checkConnection();
  await vi.advanceTimersByTimeAsync(0);
  fetch.mockClear();
  await vi.advanceTimersByTimeAsync(45_000);
  expect(fetch).toHaveBeenCalledTimes(3);
});

test('the initial state depends on the build', () => {
  expect(start(up).checker.isOnline()).toBe(false);
  expect(start(up, { environment: 'development' }).checker.isOnline()).toBe(true);
  const offline = start(up, { environment: 'development', pretendToBeOffline: true });
  expect([offline.checker.isOnline(), offline.fetch.mock.calls.length]).toEqual([false, 0]);
});
