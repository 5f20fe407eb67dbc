/*
 * Drives `makeRetries` with fake timers, a request mock whose failures are queued, and a store
 * stub that captures the connection callback. The stages share one `attempt` function and scope,
 * so each begins with the timers, delay and toast that the previous one left.
 */
import { expect, test, vi } from 'vitest';
import { testInjector } from '../../framework/testing';
import '../../ui/widgets/toasts/toastService';
import { makeRetries } from './retries';

test('a failed request is repeated until it succeeds, and a lasting failure is shown until then', async () => {
  vi.useFakeTimers();
  try {
    let connect = (_connection: { onLine: boolean }) => {};
    const onConnectionChanged = (callback: typeof connect) => {
      connect = callback;
      return () => {};
    };
    const $injector = testInjector({ provide: { TavrinStore: { onConnectionChanged } } });
    const scope = $injector.get('$rootScope').$new();
    const messages = () =>
      $injector
        .get('ToastService')
        .toasts$.getValue()
        .map(({ message }) => message);
    const attempt = makeRetries($injector, scope);
    const request = vi.fn(async () => {});
    const failTimes = (times: number) => {
      request.mockClear();
      for (let time = 0; time < times; time += 1) request.mockRejectedValueOnce(new Error('No connection'));
    };

    failTimes(1);
    await attempt(request);
    await vi.advanceTimersByTimeAsync(60_000);
    expect(request).toHaveBeenCalledTimes(2);
    expect(messages()).toEqual([]);

    // Both attempts fail at 0 ms, but share one timer and one place in the set of failed requests.
    // The retries at 1000 and 3000 ms make calls 3 and 4. The next would come at 7000 ms, so the
    // fifth call is due to the connection.
    failTimes(4);
    await attempt(request);
    await attempt(request);
    await vi.advanceTimersByTimeAsync(4000);
    expect(request).toHaveBeenCalledTimes(4);
    expect(messages()).toEqual(['LIST_ENTRIES.ERRORS.LOADING_FAILED']);
    connect({ onLine: true });
    await vi.advanceTimersByTimeAsync(0);
    expect(request).toHaveBeenCalledTimes(5);
    expect(messages()).toEqual([]);

    failTimes(99);
    await attempt(request);
    await vi.advanceTimersByTimeAsync(4000);
    // The end of the scope must remove the toast and also clear the pending timer.
    scope.$destroy();
    expect(messages()).toEqual([]);
    request.mockClear();
    await vi.advanceTimersByTimeAsync(60_000);
    expect(request).not.toHaveBeenCalled();
  } finally {
    vi.useRealTimers();
  }
});
