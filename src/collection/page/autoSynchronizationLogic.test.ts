/*
 * Checks when an open list or workspace requests updates: on opening, after a reconnection and
 * when changes are announced. `open` starts the logic on a fake store that logs each request in
 * `requests` and answers from the queue `responses`. The faked clock starts at 12:00:00 and moves
 * only through `pass` and `cut`, so the minutes and seconds in the log show from when on changes
 * were requested, counted from the start of the test.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { ObservableValue } from '../../binding/observableValue';
import { sendEvent, testInjector } from '../../framework/testing';
import { ChangeCallbackMixin } from '../../shared/utils/changeCallback';
import './autoSynchronizationLogic';

beforeEach(() => void vi.useFakeTimers({ now: new Date('2026-01-01T12:00:00.000Z') }));
afterEach(() => void vi.useRealTimers());

/** Opens a list or workspace. `requests` records the requests to update it, with their start dates. */
async function open({ isHeld = false, record = undefined as object | undefined, resource = { list: { id: 5 } } as object } = {}) {
  const [failed, succeeded] = [ChangeCallbackMixin(), ChangeCallbackMixin()];
  const mobileAppIsPaused$ = ObservableValue(false);
  const requests: string[] = [];
  const responses: (() => Promise<unknown>)[] = [];
  const ask =
    (name: string) =>
    async ({ listId, workspaceId, fromDate = '' }: any) => {
      // Cuts minutes and seconds out of an ISO date: `2026-01-01T12:01:30.000Z` becomes `01:30`.
      // Requests to synchronize carry no date, so that part is dropped.
      requests.push([name, listId ?? workspaceId, fromDate.slice(14, 19)].filter(Boolean).join(' '));
      // Logged before answering, so failed requests count too. With an empty queue, the request
      // succeeds.
      return responses.shift()?.();
    };
  const injector = testInjector({
    modules: ['kelbro.utils'],
    provide: {
      mobileAppIsPaused$,
      TavrinStore: {
        isListAvailableOffline: async () => isHeld,
        isWorkspaceAvailableOffline: async () => isHeld,
        getListSynchronization: async () => record,
        showList: async () => null,
        triggerListSynchronization: ask('list'),
        triggerWorkspaceSynchronization: ask('workspace'),
        updateRecentlyChangedResourcesOfList: ask('changes'),
        onReconnectFailed: failed.onChange,
        onReconnectSucceeded: succeeded.onChange,
      },
    },
  });
  const close = injector.get('AutoSynchronizationLogic')(resource as any);
  const pass = (seconds: number) => vi.advanceTimersByTimeAsync(seconds * 1000);
  // Lets pending promises settle without moving the clock, so that requests made on opening are
  // already logged when the test goes on.
  await pass(0);
  return {
    requests,
    responses,
    close,
    pass,
    mobileAppIsPaused$,
    async cut(seconds: number) {
      failed.triggerChange();
      await pass(seconds);
      succeeded.triggerChange();
      await pass(0);
    },
    notify: (kind: string, listId = 5) => sendEvent(injector.get('$rootScope'), `tavrin-${kind}-might-be-outdated`, { listId }),
  };
}

test('lists that are available offline are synchronized when opened and after each disconnection', async () => {
  // On opening, `record` decides whether a list is synchronized; after a reconnection, `isHeld`
  // does. For a workspace, `isHeld` decides both.
  const list = await open({ isHeld: true, record: {} });
  await list.cut(1);
  expect(list.requests).toEqual(['list 5', 'list 5']);

  const workspace = await open({ isHeld: true, resource: { workspace: { id: 7 } } });
  await workspace.cut(1);
  expect(workspace.requests).toEqual(['workspace 7', 'workspace 7']);
  const other = await open({ resource: { workspace: { id: 7 } } });
  await other.cut(1);
  expect(other.requests).toEqual([]);
});

test('other lists load the changes since the last request, because a disconnection is noticed late', async () => {
  const { requests, responses, cut, pass, close, mobileAppIsPaused$ } = await open();
  expect(requests).toEqual([]);
  // The reconnection at 00:10 sends a request at once. Those at 00:20 and 00:30 only restart the
  // rest of 60 seconds, so the second request follows at 01:30 and starts from 00:10, when the
  // first was sent.
  await cut(10);
  await cut(10);
  await cut(10);
  expect(requests).toEqual(['changes 5 00:00']);
  await pass(59);
  expect(requests).toHaveLength(1);
  await pass(1);
  expect(requests).toEqual(['changes 5 00:00', 'changes 5 00:10']);

  // a failed request is repeated
  await pass(100);
  responses.push(() => Promise.reject(new Error('no connection')));
  // Pausing the app counts as a disconnection. The request on resuming, at 03:20, fails, so the
  // start stays at 01:30. Nothing is repeated during the next minute; only the reconnection at
  // 04:30 asks again.
  mobileAppIsPaused$.setValue(true);
  await pass(10);
  mobileAppIsPaused$.setValue(false);
  await pass(60);
  expect(requests.slice(2)).toEqual(['changes 5 01:30']);
  await cut(10);
  expect(requests.slice(3)).toEqual(['changes 5 01:30']);

  // a disconnection during the request is not ignored
  await pass(100);
  let finish = (_: unknown) => {};
  responses.push(() => new Promise((resolve) => (finish = resolve)));
  // The request sent at 06:20 is still pending when the connection breaks again. That break must
  // be remembered, so that another request follows at 07:30, 60 seconds after the last
  // reconnection, and starts from 06:20.
  await cut(10);
  await cut(10);
  finish(null);
  await pass(60);
  expect(requests.slice(4)).toEqual(['changes 5 04:30', 'changes 5 06:20']);

  // The first cut makes the seventh request and the second leaves one waiting. Closing has to
  // cancel the waiting one too, so the total stays at seven.
  await cut(1);
  await cut(1);
  close();
  await pass(100);
  await cut(1);
  expect(requests).toHaveLength(7);
});

test('when changes are announced, they are loaded immediately, and once more after the last announcement', async () => {
  const { requests, responses, pass, notify, close } = await open();
  await pass(10);
  responses.push(() => Promise.reject(new Error('no connection')));
  // Ten rounds of 40 ms take 400 ms, less than the rest of 500 ms. So the first announcement sends
  // a request at once and the others share one at the end, again from 00:00 because the first
  // failed. Announcements for list 6 are ignored.
  for (let count = 0; count < 10; count++) {
    notify(count % 2 ? 'entries' : 'elements');
    notify('entries', 6);
    await pass(0.04);
  }
  expect(requests).toEqual(['changes 5 00:00']);
  await pass(1);
  expect(requests).toEqual(['changes 5 00:00', 'changes 5 00:00']);
  await pass(10);
  notify('entries');
  await pass(0);
  expect(requests.at(-1)).toBe('changes 5 00:10');
  notify('entries');
  await pass(0);
  close();
  await pass(10);
  expect(requests).toHaveLength(3);

  // the first download of the list may end while the page is notified
  const downloaded = await open({ isHeld: true });
  // Without a `record`, opening the list requests nothing, so the single request comes from this
  // announcement.
  downloaded.notify('entries');
  await downloaded.pass(0);
  expect(downloaded.requests).toHaveLength(1);
});
