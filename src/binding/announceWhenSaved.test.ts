/*
 * Checks when announceWhenSaved reports a change as successful. A fake store keeps the queue and
 * the connection in variables, and the tests change them and trigger the store's callbacks. The
 * returned calls of `announce` accumulate over a test, so a repeated result means that nothing new
 * was announced.
 */
import { expect, test, vi } from 'vitest';
import { settle, testInjector } from '../framework/testing';
import { ChangeCallbackMixin } from '../shared/utils/changeCallback';
import { announceWhenSaved } from './announceWhenSaved';

/**
 * Was queued before the change, so it must not delay the announcement while it waits.
 */
const older = { uuid: 'older' };

/** Makes a change with two queued actions. Returns functions that change the queue and the connection, and what was announced. */
async function start({ isOnline = true } = {}) {
  const queues = ChangeCallbackMixin<unknown>();
  const connections = ChangeCallbackMixin<unknown>();
  let queue: object[] = [older];
  const injector = testInjector({
    provide: {
      TavrinStore: {
        getQueue: () => queue,
        isOnline: () => isOnline,
        onQueueChange: queues.onChange,
        onConnectionChanged: connections.onChange,
      },
    },
  });
  const announce = vi.fn();
  const change = async () => {
    queue = [older, { uuid: 'a' }, { uuid: 'b' }];
    return 'moved';
  };
  expect(await announceWhenSaved(injector, change, announce)).toBe('moved');
  return {
    async setQueue(next: object[]) {
      queue = next;
      queues.triggerChange(queue);
      // The announcement goes through $applyAsync, so it has not happened yet when the callbacks
      // return.
      await settle();
      return announce.mock.calls;
    },
    async loseConnection() {
      isOnline = false;
      connections.triggerChange({});
      await settle();
      return announce.mock.calls;
    },
  };
}

test('a success is announced once, when the server has saved the whole change', async () => {
  const { setQueue } = await start();
  expect(await setQueue([older, { uuid: 'b' }])).toEqual([]);
  expect(await setQueue([older])).toEqual([['moved']]);
  // The earlier announcement ended the subscriptions, so the later change of the queue adds no
  // second call.
  expect(await setQueue([])).toEqual([['moved']]);
});

test('a refused change is not announced as a success, even if the user discards it', async () => {
  const { setQueue } = await start();
  expect(await setQueue([older, { uuid: 'a', error: {} }])).toEqual([]);
  // An empty queue looks like a saved one. The error has already ended the subscriptions, so this
  // is not taken for a success.
  expect(await setQueue([])).toEqual([]);
});

test('without a connection, a success is announced at once', async () => {
  const offline = await start({ isOnline: false });
  expect(await offline.setQueue([])).toEqual([['moved']]);
  const { loseConnection } = await start();
  // Both actions are still queued here; losing the connection is enough.
  expect(await loseConnection()).toEqual([['moved']]);
});
