/*
 * Tests the order and timing of synchronization with the real status handler, runner and throttle,
 * while requests and downloads are faked. setUp connects a runner to a status handler and records
 * what it requests and starts; list downloads stay open until finishAll ends them. Time is
 * simulated, so a test must advance it before promises and timers have had their effect.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import type { SyncItem } from '../../types';
import { makeRunner } from './runner';
import { listItem, makeSyncStatusHandler, workspaceItem } from './status';
import { makeThrottle } from './throttle';

beforeEach(() => {
  // This also replaces Date, which the throttle reads to calculate the remaining wait.
  vi.useFakeTimers();
});
afterEach(() => {
  vi.useRealTimers();
});

const keys = (items: SyncItem[]) => items.map(({ key }) => key);

/**
 * Both timestamp requests get the same updatedAt object, and the connection object can be changed
 * during a test.
 */
function setUp({ isOnline = true, updatedAt = {} as Record<number, { activities: string | null }> } = {}) {
  const status = makeSyncStatusHandler();
  const connection = { isOnline };
  const requests: [string, unknown][] = [];
  const underWay: number[] = [];
  const order: number[] = [];
  const finish = new Map<number, () => void>();
  const runner = makeRunner({
    status,
    connectionChecker: { isOnline: () => connection.isOnline } as any,
    tavrinFetch: {
      post: async (path: string, body: object) => {
        // The body has a single property, listIds or workspaceIds, so its first value is the list
        // of requested ids.
        requests.push([path, Object.values(body)[0]]);
        return updatedAt;
      },
    } as any,
    async runListSync({ listId }) {
      order.push(listId);
      underWay.push(listId);
      status.onListSyncStarted(listId);
      // Keeps the download open, so that a test can look at the state while the runner is busy.
      await new Promise<void>((resolve) => finish.set(listId, resolve));
      underWay.splice(underWay.indexOf(listId), 1);
      status.onListSyncDone(listId);
    },
    runWorkspaceSync: async ({ workspaceId }) => status.onWorkspaceSyncDone(workspaceId),
    onListsGone: () => {},
    onRunEnded() {},
  });
  // Advancing by zero milliseconds lets pending promise callbacks run without moving the clock.
  const settle = () => vi.advanceTimersByTimeAsync(0);
  // Repeats until nothing is under way, because each finished download lets a worker take the next
  // item, and a finished run may start another.
  const finishAll = async () => {
    while (underWay.length) {
      for (const id of [...underWay]) finish.get(id)?.();
      await settle();
    }
  };
  return { status, runner, requests, underWay, order, connection, settle, finishAll };
}

test('synchronizes ten lists at a time, those with the latest activity first, and queued ones in a second run', async () => {
  const listIds = Array.from({ length: 12 }, (_, index) => index + 1);
  // Lists with null or no entry have no usable date and rank equally last. The sort is stable, so
  // they keep their queued order after 11 and 12.
  const updatedAt = {
    12: { activities: '2024-05-02T00:00:00.000Z' },
    11: { activities: '2024-05-03T00:00:00.000Z' },
    1: { activities: null },
  };
  const { status, requests, underWay, order, settle, finishAll } = setUp({ updatedAt });
  status.queueIds({ listIds });
  await settle();
  expect(underWay).toEqual([11, 12, 1, 2, 3, 4, 5, 6, 7, 8]);

  status.queueIds({ listIds: [20], prioritize: true });
  // items that are being processed are not queued again
  status.queueIds({ listIds: [21, 12], prioritize: true });
  await settle();
  // List 12 is under way and therefore left out. Lists 9 and 10 belong to the first run but still
  // wait for a free worker.
  expect(keys(status.getStatus().todo)).toEqual(['list-21', 'list-20', 'list-9', 'list-10']);
  await finishAll();
  // The first twelve starts belong to the first run; the urgent lists do not overtake 9 and 10,
  // because that run works through its own batch.
  expect(order.slice(12)).toEqual([21, 20]);
  expect(requests).toEqual([
    ['multiple-lists/updated-at', listIds],
    ['multiple-lists/updated-at', [21, 20]],
  ]);
  expect(status.getStatus()).toEqual({ inProgress: false, current: [], todo: [], done: [], failed: [] });
});

test('the queue waits while offline; its next change while online starts the run', async () => {
  const { status, runner, requests, connection, settle } = setUp({ isOnline: false });
  status.queueIds({ workspaceIds: [3] });
  await settle();
  await expect(runner.tryToFlushTheQueue()).rejects.toThrow('Cannot sync lists when offline.');
  expect(status.getStatus().todo).toEqual([workspaceItem(3)]);
  connection.isOnline = true;
  // The queue stays the same, but the call still notifies the runner, which now finds a
  // connection.
  status.queueIds({ workspaceIds: [3] });
  await settle();
  expect(requests).toEqual([['multiple-workspaces/updated-at', [3]]]);
  expect(status.getStatus().todo).toEqual([]);
});

test('queueing an item removes it from the failed ones, and keeps the order unless it is urgent', () => {
  const status = makeSyncStatusHandler();
  status.queueIds({ listIds: [1, 2], workspaceIds: [1] });
  status.onListSyncFailed(1);
  expect(status.getStatus()).toMatchObject({ failed: [listItem(1)], todo: [listItem(2), workspaceItem(1)] });
  status.queueIds({ listIds: [1, 2] });
  // List 1 had left the queue when it failed, so it returns at the end, while list 2 keeps its
  // place.
  expect(keys(status.getStatus().todo)).toEqual(['list-2', 'workspace-1', 'list-1']);
  expect(status.getStatus().failed).toEqual([]);
  status.queueIds({ listIds: [1], workspaceIds: [1], prioritize: true });
  expect(keys(status.getStatus().todo)).toEqual(['list-1', 'workspace-1', 'list-2']);
});

test('a burst of pushes is handled immediately and then at growing intervals', () => {
  const { runThrottledByKey } = makeThrottle();
  const start = Date.now();
  const times: number[] = [];
  const push = () => runThrottledByKey(() => times.push(Date.now() - start), { key: 'list-1' });
  const burst = setInterval(push, 50);
  push();
  vi.advanceTimersByTime(30_000);
  clearInterval(burst);
  // The waits are 1000, 1200, 1400, 1800, 2600, 4200 and 7400 ms, each 1000 plus a doubling part.
  // The next would be 13,800 and is limited to 10,000, which leads from 19,600 to 29,600.
  expect(times).toEqual([0, 1000, 2200, 3600, 5400, 8000, 12_200, 19_600, 29_600]);
});

test('after a long burst, a change of displayed data does not wait for the end of the interval', () => {
  const { runThrottledByKey } = makeThrottle();
  const times: number[] = [];
  let isShown = false;
  const push = () => runThrottledByKey(() => times.push(Date.now()), { key: 'list-1', isUrgent: () => isShown });
  const burst = setInterval(push, 50);
  vi.advanceTimersByTime(30_000);
  clearInterval(burst);
  // The hold has grown to ten seconds by now, so each of these pushes meets one that began more
  // than 500 ms ago. Its remaining wait becomes zero.
  for (const pause of [3000, 100, 5000]) {
    isShown = true;
    vi.advanceTimersByTime(pause);
    const pushedAt = Date.now();
    push();
    vi.advanceTimersByTime(500);
    expect(times.at(-1)).toBeGreaterThanOrEqual(pushedAt);
  }
});
