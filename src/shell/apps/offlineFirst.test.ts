/*
 * Tests which subscriptions and synchronizations follow from changes of the user, the workspaces
 * and the page's visibility. The helper start provides a store that only records commands, and
 * returns the observables that drive the code. Tests change these, let pending promises settle and
 * compare the recorded calls, whose order matters.
 */
import { afterEach, expect, test, vi } from 'vitest';
import { ObservableValue } from '../../binding/observableValue';
import { applyBlocks } from '../../framework/runBlocks';
import { settle, testInjector } from '../../framework/testing';
import './offlineFirst';

applyBlocks();

function start({ offlineFirst = true } = {}) {
  const $q = testInjector({ modules: ['kelbro.utils'] }).get('$q');
  const calls: [string, any][] = [];
  // Records the command with its first argument and succeeds without doing anything.
  const command = (name: string) => (params: any) => {
    calls.push([name, params]);
    return $q.resolve(null);
  };
  const currentUser$ = ObservableValue<any>(null);
  const documentIsVisible$ = ObservableValue(true);
  const workspaces$ = ObservableValue<any[]>([]);
  const flags: Record<string, unknown> = {
    offlineFirst,
    getSyncOptionsForList: ({ list }: any) => (list.id === 1 ? { withFiles: true } : {}),
    getSyncOptionsForWorkspace: () => ({}),
  };
  // The user administers workspace 10, may only write to list 2, and has access to list 4 without
  // access to its workspace.
  const accesses = [
    { resourceType: 'WORKSPACE', resourceId: 10, roleId: 'workspaceAdmin' },
    { resourceType: 'LIST', resourceId: 2, roleId: 'writeOnlyListUser' },
    { resourceType: 'LIST', resourceId: 4, roleId: 'listUser' },
  ];
  testInjector({
    modules: ['tavrin.apps', 'tavgular', 'kelbro.utils'],
    provide: {
      appConfig: { get: (name: string) => flags[name] },
      AuthenticationService: { currentUser$, whenInitialUserResourceSyncDone: $q.reject(new Error('offline')) },
      TavrinGlobalEventService: { documentIsVisible$ },
      TavrinStore: {
        accesses: () => ({ load: () => $q.resolve(accesses) }),
        ...Object.fromEntries(
          [
            'requestSocketRoom',
            'ensureSynchronizations',
            'startBackgroundSynchronization',
            'triggerBackgroundSynchronization',
            'syncAllUserResources',
          ].map((name) => [name, command(name)]),
        ),
      },
      WorkspacesAndListsLiveCache: { workspaces$ },
    },
  });
  // Evaluated on each call, so names also reflects a record that a test has emptied in the
  // meantime.
  return { calls, currentUser$, documentIsVisible$, workspaces$, names: () => calls.map(([name]) => name) };
}

afterEach(() => {
  vi.restoreAllMocks();
});

test("the user's lists are kept available offline, also after the first synchronization has failed", async () => {
  const { calls, names, workspaces$, currentUser$ } = start();
  currentUser$.setValue({ id: 7 });
  // Taking the calls out with splice empties the record, so the next check sees only what happens
  // after the subscriptions.
  expect(calls.splice(0).map(([, room]) => room)).toEqual([
    'tavrin_room_user_7',
    'tavrin_room_userlistentries_7',
    'tavrin_room_useractivities_7',
  ]);
  await settle();
  // an empty cache does not remove any offline copies
  expect(names()).toEqual(['startBackgroundSynchronization']);

  workspaces$.setValue([
    { id: 10, lists: [{ id: 1 }, { id: 2 }, { id: 3, isBuilding: true }] },
    { id: 20, lists: [{ id: 4 }] },
  ]);
  await settle();
  // Skips the start of the background synchronization. List 1 comes with workspace 10 and list 4
  // with its own access. List 2 is write-only and list 3 is still being built, so both are
  // missing, as is workspace 20. Options appear only for list 1, since those of list 4 are empty.
  expect(calls.slice(1)).toEqual([
    [
      'ensureSynchronizations',
      { listIds: [1, 4], syncOptionsByListId: { 1: { withFiles: true } }, workspaceIds: [10], syncOptionsByWorkspaceId: {} },
    ],
  ]);
});

test('a page that was hidden for a long time synchronizes once', async () => {
  const { calls, names, documentIsVisible$ } = start();
  await settle();
  calls.length = 0;
  const start$ = Date.now();
  const now = vi.spyOn(Date, 'now');
  const showAfter = (minutes: number) => {
    documentIsVisible$.setValue(false);
    now.mockReturnValue(start$ + minutes * 60_000);
    documentIsVisible$.setValue(true);
    return names().length;
  };
  // The minutes count from the start, not from the previous step. Nothing happens at 4, two
  // commands are sent at 6, and at 7 the total is still two, because the last synchronization was
  // only a minute ago.
  expect([showAfter(4), showAfter(6), showAfter(7)]).toEqual([0, 2, 2]);
  expect(names()).toEqual(['syncAllUserResources', 'triggerBackgroundSynchronization']);
});

test('other editions only subscribe to changes of the user', async () => {
  const { calls, currentUser$ } = start({ offlineFirst: false });
  currentUser$.setValue({ id: 7 });
  await settle();
  // Without offlineFirst, one room is requested instead of three, and no synchronization starts.
  expect(calls).toEqual([['requestSocketRoom', 'tavrin_room_user_7']]);
});
