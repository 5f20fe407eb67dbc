import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { ObservableValue } from '../../binding/observableValue';
import { sendEvent, testInjector } from '../../framework/testing';
import { ChangeCallbackMixin } from '../../shared/utils/changeCallback';
import './autoSynchronizationLogic';

beforeEach(() => void vi.useFakeTimers({ now: new Date('2026-01-01T12:00:00.000Z') }));
afterEach(() => void vi.useRealTimers());

/** Opens a list or workspace; `asked` tells what the SDK was asked to bring up to date, and from when. */
async function open({ isHeld = false, record = undefined as object | undefined, resource = { list: { id: 5 } } as object } = {}) {
  const [failed, succeeded] = [ChangeCallbackMixin(), ChangeCallbackMixin()];
  const mobileAppIsPaused$ = ObservableValue(false);
  const asked: string[] = [];
  const answers: (() => Promise<unknown>)[] = [];
  const ask =
    (name: string) =>
    async ({ listId, workspaceId, fromDate = '' }: any) => {
      asked.push([name, listId ?? workspaceId, fromDate.slice(14, 19)].filter(Boolean).join(' '));
      return answers.shift()?.();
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
  await pass(0);
  return {
    asked,
    answers,
    close,
    pass,
    mobileAppIsPaused$,
    async cut(seconds: number) {
      failed.triggerChange();
      await pass(seconds);
      succeeded.triggerChange();
      await pass(0);
    },
    tell: (kind: string, listId = 5) => sendEvent(injector.get('$rootScope'), `tavrin-${kind}-might-be-outdated`, { listId }),
  };
}

test('what is kept offline is synchronized when it is opened and after each break', async () => {
  const list = await open({ isHeld: true, record: {} });
  await list.cut(1);
  list.tell('entries');
  await list.pass(5);
  expect(list.asked).toEqual(['list 5', 'list 5']);

  const workspace = await open({ isHeld: true, resource: { workspace: { id: 7 } } });
  await workspace.cut(1);
  expect(workspace.asked).toEqual(['workspace 7', 'workspace 7']);
  const other = await open({ resource: { workspace: { id: 7 } } });
  await other.cut(1);
  expect(other.asked).toEqual([]);
});

test('other lists read what has changed since the last reading: a connection breaks long before somebody notices', async () => {
  const { asked, answers, cut, pass, close, mobileAppIsPaused$ } = await open();
  expect(asked).toEqual([]);
  await cut(10);
  await cut(10);
  await cut(10);
  expect(asked).toEqual(['changes 5 00:00']);
  await pass(59);
  expect(asked).toHaveLength(1);
  await pass(1);
  expect(asked).toEqual(['changes 5 00:00', 'changes 5 00:10']);

  // what fails is asked for again
  await pass(100);
  answers.push(() => Promise.reject(new Error('no connection')));
  mobileAppIsPaused$.setValue(true);
  await pass(10);
  mobileAppIsPaused$.setValue(false);
  await pass(60);
  expect(asked.slice(2)).toEqual(['changes 5 01:30']);
  await cut(10);
  expect(asked.slice(3)).toEqual(['changes 5 01:30']);

  // a break during the reading is not forgotten with the one before
  await pass(100);
  let finish = (_: unknown) => {};
  answers.push(() => new Promise((resolve) => (finish = resolve)));
  await cut(10);
  await cut(10);
  finish(null);
  await pass(60);
  expect(asked.slice(4)).toEqual(['changes 5 04:30', 'changes 5 06:20']);

  await cut(1);
  await cut(1);
  close();
  await pass(100);
  await cut(1);
  expect(asked).toHaveLength(7);
});

test('news of changes are read at once and once more when they have come in', async () => {
  const { asked, answers, pass, tell, close } = await open();
  await pass(10);
  answers.push(() => Promise.reject(new Error('no connection')));
  for (let count = 0; count < 10; count++) {
    tell(count % 2 ? 'entries' : 'elements');
    tell('entries', 6);
    await pass(0.04);
  }
  expect(asked).toEqual(['changes 5 00:00']);
  await pass(1);
  expect(asked).toEqual(['changes 5 00:00', 'changes 5 00:00']);
  await pass(10);
  tell('entries');
  await pass(0);
  expect(asked.at(-1)).toBe('changes 5 00:10');
  tell('entries');
  await pass(0);
  close();
  await pass(10);
  expect(asked).toHaveLength(3);
});
