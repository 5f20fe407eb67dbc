/*
 * Checks the live cache of workspaces and lists against a fake store whose loads the test settles
 * by hand. `setUp` makes a new cache for a signed-out user; a test then signs in, settles entries
 * of `loads` and sends events in the order it needs. Results are read from the cache's
 * observables, often in the short notation of `shown`. Changes and roles arrive asynchronously, so
 * many expectations wait with `vi.waitFor`, while effects that must be immediate are checked
 * directly.
 */
import { expect, test, vi } from 'vitest';
import { ObservableValue } from '../binding/observableValue';
import '../binding/scopeObservables';
import { sendEvent, testInjector } from '../framework/testing';
import type { List, WorkspaceWithLists } from '../shared/records';
import './workspacesAndListsLiveCache';

/**
 * The sort order defaults to the id, so lists appear by ascending id unless a test sets it.
 */
const list = (id: number, workspaceId: number, sortOrder = id, more = {}) =>
  ({ id, uuid: `list-${id}`, shortId: `l${id}`, workspaceId, sortOrder, name: `List ${id}`, ...more }) as List;
/**
 * An omitted or undefined `lists` becomes an empty array. To get a workspace without that
 * property's value, as some events have it, tests pass `{ lists: undefined }` in `more`, which is
 * spread last.
 */
const workspace = (id: number, lists: List[] = [], more = {}) =>
  ({ id, uuid: `workspace-${id}`, shortId: `w${id}`, name: `Workspace ${id}`, created_by: 1, lists, ...more }) as WorkspaceWithLists;

/**
 * The promise runs its function at once, so both variables are assigned before they are returned.
 * That is why they can be declared with `!`.
 */
function makeDeferred() {
  let resolve!: (workspaces: WorkspaceWithLists[]) => void;
  let reject!: (error: Error) => void;
  const promise = new Promise<WorkspaceWithLists[]>((...settle) => {
    [resolve, reject] = settle;
  });
  return { promise, resolve, reject };
}

/** Loads resolve only when the test resolves them. */
function setUp({ roles = {} as Record<number, string>, listRoles = {} as Record<number, string>, settings = {} } = {}) {
  // One entry per request, in order: `loads[0]` is the first, and the length tells how often the
  // cache has asked.
  const loads: ReturnType<typeof makeDeferred>[] = [];
  // Starts signed out, so that tests can send events or ask for data before the first load.
  const isAuthenticated$ = ObservableValue(false);
  const currentUser$ = ObservableValue<any>({ id: 1, settings });
  const dispatch = vi.fn(async () => 'dispatched');
  const releaseSocketRoom = vi.fn();
  let reportConnection!: (connection: { onLine: boolean }) => void;
  // Returns a public list of workspace 99, which the tests do not put into the cache.
  const getList = vi.fn(async (id) => list(id, 99, 1, { isPublic: true }));
  // Returns the translation id itself until `translate` sets a text.
  const instant = vi.fn((id: string) => id);

  const injector = testInjector({
    modules: ['tavgular', 'kelbro.models'],
    provide: {
      LocalStorageService: {},
      $translate: { instant },
      AuthenticationService: { isAuthenticated$, currentUser$, checkAuthenticated: async () => isAuthenticated$.getValue() },
      appConfig: { get: () => () => true, getInContext: (_key: string, { workspaces }: any) => workspaces },
      ListModelService: { getList },
      WorkspaceModelService: {},
      TavrinStore: {
        openLink: async () => null,
        getWorkspacesWithListsForMe() {
          loads.push(makeDeferred());
          return loads.at(-1)!.promise;
        },
        // Turns the maps into access records: `{ 5: 'workspaceOwner' }` becomes a record of the
        // type `WORKSPACE` with `resourceId` 5. Object keys are strings, hence `Number`. The maps
        // are read at each load, so a role added later is in the next one.
        accesses: () => ({
          load: async () =>
            Object.entries({ WORKSPACE: roles, LIST: listRoles }).flatMap(([resourceType, byId]) =>
              Object.entries(byId).map(([id, roleId]) => ({ resourceType, resourceId: Number(id), roleId })),
            ),
          subscribe: () => () => {},
        }),
        // Knows only user 1, the default creator of a workspace. A workspace created by someone
        // else has no known owner.
        users: () => ({ load: async () => [{ id: 1, fullname: 'Ada Owner' }] }),
        // Returns a plain object in place of an action, so that a test can compare what was
        // dispatched.
        list: (identifiers: object) => ({ deprecate: () => ({ action: 'DEPRECATE_LIST', identifiers }) }),
        dispatch,
        releaseSocketRoom,
        // Keeps the callback of the cache, so that a test can report a connection itself.
        onConnectionChanged(callback: typeof reportConnection) {
          reportConnection = callback;
        },
      },
    },
  });
  const cache = injector.get('WorkspacesAndListsLiveCache');
  // Adds the common prefix: `list-added` is sent as `tavrin-list-added`.
  const emit = (name: string, payload: object) => sendEvent(injector.get('$rootScope'), `tavrin-${name}`, payload);
  /** "1: 11 12, 2:" */
  const shown = () =>
    cache.allWorkspaces$
      .getValue()
      .map(({ id, lists }) => `${id}: ${lists.map((each) => each.id).join(' ')}`.trim())
      .join(', ');
  // The new text has to be in place before the event, because the cache translates again in
  // response to it.
  function translate(text: string) {
    instant.mockReturnValue(text);
    sendEvent(injector.get('$rootScope'), '$translateChangeSuccess', { language: 'de' });
  }
  // `reportConnection` is copied here, so this relies on the cache having registered its callback
  // when it was created.
  return { cache, emit, shown, loads, reportConnection, isAuthenticated$, currentUser$, dispatch, releaseSocketRoom, getList, translate };
}

test('no workspaces are requested for a visitor, until they sign in', async () => {
  const { cache, loads, isAuthenticated$ } = setUp();
  expect(await cache.getWorkspacesWithLists()).toEqual([]);
  expect(loads).toHaveLength(0);
  // The request has to start during the sign-in itself, as nothing is awaited before the check.
  isAuthenticated$.setValue(true);
  expect(loads).toHaveLength(1);
});

test('events before the first load are ignored; those during it are applied afterwards in order', async () => {
  const { cache, emit, shown, loads, isAuthenticated$ } = setUp();
  // No load has started yet, so workspace 9 must not appear in the result below.
  emit('workspace-added', workspace(9));
  isAuthenticated$.setValue(true);
  // These three events wait for the load. List 13 is added to workspace 1 and then moves to 2, so
  // it ends up only there, before 21 because of its lower sort order. The renamed workspace comes
  // without lists and keeps the loaded one.
  emit('list-added', { list: list(13, 1) });
  emit('workspace-changed', workspace(2, [], { name: 'Renamed', lists: undefined }));
  emit('list-changed', { list: list(13, 2) });
  expect(cache.isLoading$.getValue()).toBe(true);

  loads[0].resolve([workspace(1, [list(11, 1)]), workspace(2, [list(21, 2)])]);
  await vi.waitFor(() => expect(shown()).toBe('1: 11, 2: 13 21'));
  expect(cache.allWorkspacesById$.getValue()[2].name).toBe('Renamed');
  expect(loads).toHaveLength(1);
  await vi.waitFor(() => expect(cache.isLoading$.getValue()).toBe(false));
});

test('a failed load is no empty list: it is repeated by the user or after the next connection, and keeps what events have added', async () => {
  const { cache, emit, shown, loads, reportConnection, isAuthenticated$ } = setUp();
  // The pair of loading and failed: a failure is reported separately from an empty result.
  const states = () => [cache.isLoading$.getValue(), cache.hasFailed$.getValue()];
  isAuthenticated$.setValue(true);
  loads[0].reject(new Error('refused'));
  await vi.waitFor(() => expect(states()).toEqual([false, true]));
  // Unlike an event before the first load, one after a failed load is applied, and the next
  // failure must not remove it.
  emit('workspace-added', workspace(3));
  await vi.waitFor(() => expect(shown()).toBe('3:'));

  // Not awaited, because `loads[1]` is settled only below. Both flags have to change at once.
  void cache.retry();
  expect(states()).toEqual([true, false]);
  loads[1].reject(new Error('refused'));
  await vi.waitFor(() => expect(states()).toEqual([false, true]));
  expect(shown()).toBe('3:');

  // The last load failed, so a connection starts the third one. After its success, the same report
  // starts none.
  reportConnection({ onLine: true });
  loads[2].resolve([workspace(1, [list(11, 1)]), workspace(3)]);
  await vi.waitFor(() => expect(shown()).toBe('1: 11, 3:'));
  await vi.waitFor(() => expect(states()).toEqual([false, false]));
  reportConnection({ onLine: true });
  expect(loads).toHaveLength(3);
});

test('a list is added to its workspace before lists with the same order; nothing is published without a change', async () => {
  const { cache, emit, shown, loads, isAuthenticated$, releaseSocketRoom } = setUp();
  isAuthenticated$.setValue(true);
  loads[0].resolve([workspace(1, [list(11, 1, 1), list(12, 1, 2)]), workspace(2, [list(21, 2, 1)])]);
  await vi.waitFor(() => expect(shown()).toBe('1: 11 12, 2: 21'));
  const changed = vi.fn();
  // Registered after the load, so it counts only what the events below publish.
  cache.onChange(changed);

  // Both records equal the cached ones, so `putList` keeps the workspaces as they are.
  emit('list-changed', { list: list(12, 1, 2) });
  emit('list-changed', { list: list(21, 2, 1) });
  // Gives a publication the chance to happen, since the cache does not publish during the event.
  await Promise.resolve();
  expect(changed).not.toHaveBeenCalled();
  // `putWorkspace` makes a new record even from equal content, so this one is published. Its
  // missing lists leave 11 and 12 in place.
  emit('workspace-changed', workspace(1, undefined, { lists: undefined }));
  await Promise.resolve();
  expect(changed).toHaveBeenCalledOnce();

  // List 12 leaves workspace 1 and has the same sort order as 21 in workspace 2, where it has to
  // come first.
  emit('list-changed', { list: list(12, 2, 1) });
  await vi.waitFor(() => expect(shown()).toBe('1: 11, 2: 12 21'));
  // Workspace 77 is not cached, so list 21 disappears from workspace 2 without being added
  // elsewhere.
  emit('list-changed', { list: list(21, 77) });
  emit('list-removed', { list: list(11, 1) });
  // Neither the event nor the cache has lists for workspace 3, so it gets an empty array.
  emit('workspace-added', workspace(3, undefined, { lists: undefined }));
  await vi.waitFor(() => expect(shown()).toBe('1:, 2: 12, 3:'));
  expect(releaseSocketRoom).toHaveBeenCalledWith('tavrin_room_list_11');
  emit('workspace-removed', workspace(2));
  await vi.waitFor(() => expect(shown()).toBe('1:, 3:'));
});

test('after another sign-in, no data of the previous user reappears', async () => {
  const { cache, emit, shown, loads, isAuthenticated$ } = setUp();
  isAuthenticated$.setValue(true);
  // Asked during the first load, which is outdated before it resolves.
  const asked = cache.getWorkspace({ id: 2 });
  emit('workspace-added', workspace(8));
  // Signing out has to discard the first load together with the event for workspace 8 that waits
  // for it.
  isAuthenticated$.setValue(false);
  isAuthenticated$.setValue(true);
  loads[1].resolve([workspace(2)]);
  await vi.waitFor(() => expect(shown()).toBe('2:'));
  // The late response of the first load must change nothing.
  loads[0].resolve([workspace(1)]);
  // the earlier request resolves with the workspace of the current user
  expect((await asked).id).toBe(2);
  expect(shown()).toBe('2:');
  expect(cache.isLoading$.getValue()).toBe(false);
});

test('lists from workspaces without a role are grouped, at the position set by the user', async () => {
  const { cache, loads, isAuthenticated$, currentUser$ } = setUp({ roles: { 5: 'workspaceOwner', 3: 'readOnlyWorkspaceUser' } });
  isAuthenticated$.setValue(true);
  // Workspaces 4, 2 and 6 have no role. The lists of 4 and 6 move to the group, and 2 disappears
  // because it has none.
  loads[0].resolve([workspace(5), workspace(4, [list(41, 4)]), workspace(3), workspace(2), workspace(6, [list(61, 6)], { created_by: 7 })]);
  const names = () => cache.workspacesWithSharedLists$.getValue().map(({ id }) => id);
  // Without an order set by the user, the group with the id -1 comes first.
  await vi.waitFor(() => expect(names()).toEqual([-1, 5, 3]));
  await vi.waitFor(() => {
    const [shared] = cache.workspacesWithSharedLists$.getValue();
    expect(shared).toMatchObject({ isSharedListsWorkspace: true, name: 'SHARED_LISTS' });
    // User 7 is unknown, so the second name has no owner after it.
    expect(shared.lists.map((each: any) => each.workspaceName)).toEqual(['Workspace 4 - Ada Owner', 'Workspace 6']);
  });
  // -1 is at index 1 of the order, so the group is inserted at index 1 of the kept workspaces 5
  // and 3.
  currentUser$.setValue({ id: 1, settings: { sortedWorkspaceIds: [5, -1, 3] } });
  expect(names()).toEqual([5, -1, 3]);
  // The read-only role in workspace 3 permits getting the workspace but not creating lists. The
  // group appears in neither result, as it is not a real workspace.
  expect(cache.getWorkspacesInWhichWeCanCreateLists().map(({ id }) => id)).toEqual([5]);
  expect(cache.getWorkspacesWithPermissions({ permissions: ['getWorkspace'] }).map(({ id }) => id)).toEqual([5, 3]);
});

test('users who were invited to single lists see them as a group, and cannot add lists to a workspace', async () => {
  // The role applies to list 41, not to workspace 4, so the workspace itself is not shown.
  const { cache, loads, isAuthenticated$, translate } = setUp({ listRoles: { 41: 'listUser' } });
  isAuthenticated$.setValue(true);
  loads[0].resolve([workspace(4, [list(41, 4)])]);
  await vi.waitFor(() => expect(cache.workspacesWithSharedLists$.getValue().map(({ id }) => id)).toEqual([-1]));
  // The name of the group has to follow the language without another load.
  translate('Mit mir geteilt');
  expect(cache.workspacesWithSharedLists$.getValue()[0].name).toBe('Mit mir geteilt');
  expect(cache.getWorkspacesInWhichWeCanCreateLists()).toEqual([]);
});

test('users who may sort a workspace can move its lists, but only the owner can move a list to another workspace', async () => {
  const { cache, loads, isAuthenticated$ } = setUp({
    roles: { 1: 'workspaceAdmin', 2: 'workspaceAdmin', 3: 'workspaceUser' },
    listRoles: { 12: 'listOwner' },
  });
  isAuthenticated$.setValue(true);
  loads[0].resolve([workspace(1, [list(11, 1), list(12, 1)]), workspace(2), workspace(3, [list(31, 3)])]);
  const canPlace = (listId: number, workspaceId: number) => cache.canPlaceList({ listId, workspaceId });
  // Waits for the roles, which arrive after the workspaces.
  await vi.waitFor(() => expect(canPlace(11, 1)).toBe(true));
  // An admin of both workspaces cannot move list 11 without owning it, but can move the owned list
  // 12. Owning it is not enough for workspace 3, where the role is `workspaceUser`; that role does
  // not permit sorting list 31 within its own workspace either.
  expect([canPlace(11, 2), canPlace(12, 2), canPlace(12, 3), canPlace(31, 3)]).toEqual([false, true, false, false]);
});

test('records outside the cache are loaded only when they may be', async () => {
  const { cache, loads, isAuthenticated$, getList, dispatch } = setUp();
  isAuthenticated$.setValue(true);
  loads[0].resolve([workspace(1, [list(11, 1)])]);
  // Found in the cache by its short id, so nothing is requested.
  expect((await cache.getList({ shortId: 'l11' }))?.id).toBe(11);
  expect(await cache.getList({ id: 50 }, { loadIfNotInCache: false })).toBeUndefined();
  // An undefined id matches no record, and must not lead to a request either.
  expect(await cache.getList({ id: undefined })).toBeUndefined();
  // A missing workspace rejects with a code, whereas a missing list above resolves with undefined.
  await expect(cache.getWorkspace({ id: 50 }, { loadIfNotInCache: false })).rejects.toMatchObject({ code: 'C2' });
  expect(getList).not.toHaveBeenCalled();

  // The second call has to find the record that the first has loaded, although its workspace is
  // not cached.
  await cache.getList({ id: 50 });
  await cache.getList({ id: 50 });
  expect(getList).toHaveBeenCalledOnce();
  expect((await cache.getLists({ includePublicLists: true })).map(({ id }) => id)).toEqual([11, 50]);
  // List 11 is cached, so only `forceReload` explains this request.
  await cache.getList({ id: 11 }, { forceReload: true });
  expect(getList).toHaveBeenLastCalledWith(11);

  // The list is given by its uuid, but the store is addressed with the numeric id of the cached
  // record.
  await cache.deprecateList({ uuid: 'list-11' });
  expect(dispatch).toHaveBeenCalledWith({ action: 'DEPRECATE_LIST', identifiers: { id: 11 } });
});

test('workspaces keep their places until the accesses are known', async () => {
  const roles: Record<number, string> = {};
  const { cache, emit, loads, isAuthenticated$ } = setUp({ roles });
  isAuthenticated$.setValue(true);
  loads[0].resolve([workspace(1, [list(11, 1)])]);
  const ids = () => cache.workspacesWithSharedLists$.getValue().map(({ id }) => id);
  // Until the roles are known, `gatherSharedLists` returns the workspaces unchanged, so 1 is not
  // mistaken for a workspace without a role.
  await vi.waitFor(() => expect(ids()).toEqual([1]));
  // The fake accesses read this same object, so the next load contains the role. It belongs to
  // workspace 2, so list 11 of workspace 1 then moves to the group.
  roles[2] = 'workspaceOwner';
  emit('workspace-changed', workspace(1, [list(11, 1)], { name: 'Renamed' }));
  await vi.waitFor(() => expect(ids()).toEqual([-1]));
});
