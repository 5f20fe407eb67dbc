import 'fake-indexeddb/auto';
import { afterEach, describe, expect, it, vi } from 'vitest';
import { activityTypes } from '../../shared/constants/activities';
import { makeResources } from '../runtime/state/resourceHandlers';
import { makeAccessResponseHandlers } from './accessResponses';
import { startState } from './optimisticState/testing';

afterEach(() => vi.restoreAllMocks());

const { TYPE, CREATED_IN, FILTER } = activityTypes;

/** Formats each event as "ADDED a b". */
const formatEvents = (events: any[], name = 'uuid') =>
  events.flatMap(({ resource, changes = {} }) =>
    Object.entries(changes)
      .filter(([kind, records]) => kind !== 'user' && records)
      .map(([kind, records]) => `${resource} ${kind} ${[records].flat().map((record: any) => record[name])}`),
  );

const record = (uuid: string, further = {}) => ({ listId: 1, uuid, ...further }) as any;
const removed = { deprecated_at: '2026-01-01T00:00:00.000Z' };

describe('entries', () => {
  it('are published as added, changed or removed, and include the queued changes', async () => {
    const { state, hold, dispatch, events, title } = startState({ isOnline: false });
    await hold({ uuid: 'a', title: 'A' }, { uuid: 'b', title: 'B' }, { uuid: 'c', ...removed });
    await dispatch('UPDATE', 'a', { title: 'Mine' });
    events.length = 0;
    const listEntries = [
      record('c', removed),
      record('a', { title: 'Theirs', color: 1 }),
      record('b', removed),
      record('d'),
      record('e', removed),
    ];
    await state.onListEntriesArrived({ listId: 1, listEntries, user: { id: 3 } as any });
    expect(formatEvents(events)).toEqual(['LIST_ENTRIES added d', 'LIST_ENTRIES changed c,a', 'LIST_ENTRIES removed b,e']);
    expect(events[1].changes).toMatchObject({ user: { id: 3 }, changed: [{}, { title: 'Mine', color: 1 }] });
    expect(title('a')).toBe('Mine');

    events.length = 0;
    await state.onListEntriesArrived({ listId: 1, listEntries: [record('f')], publishChanges: false });
    await state.onListEntriesArrived({ listId: 1, listEntries: [] });
    expect([events, state.getData().entriesPerList[1].f]).toEqual([[], record('f')]);
  });
});

it('outdated responses do not change entries and activities', async () => {
  const { state, events } = startState();
  const version = (day: number, further = {}) => [record('a', { day, updated_at: `2026-01-0${day}T00:00:00.000Z`, ...further })];
  const comment = { type: TYPE.COMMENT, created_in: CREATED_IN.LIST };
  for (const day of [2, 1]) {
    events.length = 0;
    await state.onListEntriesArrived({ listId: 1, listEntries: version(day) });
    await state.onListActivitiesArrived({ listId: 1, listActivities: version(day, comment) });
  }
  const { entriesPerList, activitiesPerList } = state.getData();
  expect([entriesPerList[1].a, activitiesPerList[1].a]).toMatchObject([{ day: 2 }, { day: 2 }]);
  expect(events).toEqual([]);
});

describe('elements', () => {
  it('replace all fields of the list, but only changes are published, and queued changes are kept', async () => {
    const { state, events, inMemoryDb, dispatch } = startState({
      isOnline: false,
      definitions: { RENAME: { resource: 'LIST_ELEMENT', publishType: 'CHANGED', save: async () => null, optimistic: (data) => data } },
    });
    const held = [record('a'), record('b'), record('c'), record('d')];
    await inMemoryDb.update('LIST_ELEMENTS', { listId: 1 }, held);
    await dispatch('RENAME', 'b');
    events.length = 0;
    const arrived = [record('a'), record('b', { name: 'New' }), record('c', { name: 'New' }), record('e')];
    await state.onListElementsArrived({ listId: 1, listElements: arrived });
    expect(formatEvents(events)).toEqual(['LIST_ELEMENTS added e', 'LIST_ELEMENTS changed c', 'LIST_ELEMENTS removed d']);
    events.length = 0;
    await state.onListElementsArrived({ listId: 1, listElements: [], publishChanges: false });
    expect(formatEvents(events)).toEqual(['LIST_ELEMENTS removed a,b,c,e']);
  });
});

describe('views', () => {
  it('private views of other users count as removed', async () => {
    const { state, events, inMemoryDb } = startState();
    await inMemoryDb.update('CURRENT_USER', {}, { id: 7 });
    const listViews = [
      record('a', { isPublic: true, userId: 1 }),
      record('b', { isPublic: false, userId: 1 }),
      record('c', { isPublic: false, userId: 7 }),
    ];
    await state.onListViewsArrived({ listId: 1, listViews });
    expect(formatEvents(events)).toEqual(['VIEWS added a,c', 'VIEWS removed b']);
    expect(Object.keys(state.getData().viewsPerList[1])).toEqual(['a', 'b', 'c']);
  });

  it('views of the user replace all former ones', async () => {
    const { state, events, inMemoryDb } = startState();
    await inMemoryDb.update('USER_VIEWS', {}, [record('a'), record('b')]);
    await state.onUserViewsArrived({ userViews: [record('b'), record('c')] });
    expect(formatEvents(events)).toEqual(['USER_VIEWS added c', 'USER_VIEWS changed b', 'USER_VIEWS removed a']);
  });

  it('views of a workspace replace all former ones, and only the differences are published', async () => {
    const { state, events, inMemoryDb } = startState();
    const inWorkspace = (uuid: string, further = {}) => record(uuid, { workspaceId: 1, ...further });
    await inMemoryDb.update(
      'WORKSPACE_VIEWS',
      { workspaceId: 1 },
      ['a', 'b', 'd'].map((uuid) => inWorkspace(uuid)),
    );
    const workspaceViews = [inWorkspace('b', { name: 'New' }), inWorkspace('c'), inWorkspace('d')];
    await state.onWorkspaceViewsArrived({ workspaceId: 1, workspaceViews });
    expect(formatEvents(events)).toEqual(['WORKSPACE_VIEWS added c', 'WORKSPACE_VIEWS changed b', 'WORKSPACE_VIEWS removed a']);
  });
});

it('publishes only board orders that have changed', async () => {
  const { state, events, inMemoryDb } = startState();
  const order = (elementId: number, ...sortedCategoryIds: number[]) => ({ listId: 1, elementId, sortedCategoryIds });
  await inMemoryDb.update('CATEGORY_SORT_ORDERS_PER_LIST', { listId: 1 }, [order(1, 1, 2), order(2, 1), order(3)]);
  const categorySortOrders = [{ ...order(1, 2, 1), id: 5 }, order(2, 1)] as any;
  await state.onCategorySortOrdersArrived({ listId: 1, categorySortOrders });
  expect(formatEvents(events, 'elementId')).toEqual(['CATEGORY_SORT_ORDER changed 1']);
  expect(state.getData().categorySortOrdersPerList[1]).toEqual([order(1, 2, 1), order(2, 1)]);
});

describe('lists and workspaces', () => {
  const workspace = (id: number, further = {}) => ({ id, lists: [], ...further }) as any;
  const list = (id: number, workspaceId: number, further = {}) => ({ id, workspaceId, sortOrder: id, ...further }) as any;

  it('are published once, and only if they have changed', async () => {
    const { state, events, inMemoryDb } = startState();
    const first = [
      workspace(1, { lists: [list(10, 1), list(11, 1)] }),
      workspace(2, removed),
      workspace(3, removed),
      workspace(4),
      workspace(5),
    ];
    await state.onWorkspacesWithListsArrived({ workspacesWithLists: first });
    expect(events).toEqual([]);
    const second = [
      workspace(1, { lists: [list(10, 1, { name: 'New' }), list(12, 1)] }),
      workspace(2, removed),
      workspace(3),
      workspace(4),
      workspace(6),
    ];
    await state.onWorkspacesWithListsArrived({ workspacesWithLists: second });
    expect(formatEvents(events, 'id')).toEqual([
      'WORKSPACE added 6',
      'WORKSPACE added 3',
      'WORKSPACE changed 1',
      'WORKSPACE removed 5',
      'LIST added 12',
      'LIST changed 10',
    ]);
    events.length = 0;
    await state.onListsArrived({ lists: [list(10, 1, removed), list(13, 99)], user: { id: 3 } as any });
    expect(formatEvents(events, 'id')).toEqual(['LIST added 13', 'LIST removed 10']);
    expect(inMemoryDb.getData().workspacesWithLists?.[0].lists.map(({ id }) => id)).toEqual([10, 12]);
    events.length = 0;
    // somebody else now owns the archived list
    await state.onListsArrived({ lists: [list(10, 1, { ...removed, created_by: 4 })] });
    expect(formatEvents(events, 'id')).toEqual(['LIST removed 10']);
  });
});

describe('activities', () => {
  const comment = (uuid: string, further = {}) => record(uuid, { type: TYPE.COMMENT, created_in: CREATED_IN.LIST, ...further });

  it('are all published, and stored according to the settings of the list', async () => {
    const error = vi.spyOn(console, 'error').mockImplementation(() => {});
    const { state, events, inMemoryDb } = startState();
    await inMemoryDb.update('LIST_SYNCHRONIZATION', { listId: 1 }, { listId: 1, activitiesFilter: FILTER.COMMENTS });
    await inMemoryDb.update('LIST_ACTIVITY', { listId: 1, uuid: 'b' }, comment('b'));
    const listActivities = [
      comment('a'),
      comment('b', removed),
      comment('c', { type: -1 }),
      comment('d', { created_in: CREATED_IN.LIST_ENTRY, id: 4 }),
      comment('e', { created_in: CREATED_IN.LIST_ENTRY, listEntryUUID: 'x' }),
    ];
    await state.onListActivitiesArrived({ listId: 1, listActivities });
    expect(formatEvents(events)).toEqual(['ACTIVITIES added a,c,d,e', 'ACTIVITIES changed b']);
    expect(Object.keys(state.getData().activitiesPerList[1]).sort()).toEqual(['a', 'b', 'e']);
    expect(error).toHaveBeenCalledWith('Expected activity 4 to have a listEntryUuid.');
  });

  it('of a workspace are all stored', async () => {
    const { state, events } = startState();
    const workspaceActivities = [
      { workspaceId: 2, uuid: 'a' },
      { workspaceId: 2, uuid: 'b', ...removed },
    ] as any;
    await state.onWorkspaceActivitiesArrived({ workspaceId: 2, workspaceActivities });
    expect(formatEvents(events)).toEqual(['ACTIVITIES_PER_WORKSPACE added a', 'ACTIVITIES_PER_WORKSPACE changed b']);
    expect(Object.keys(state.getData().activitiesPerWorkspace[2])).toEqual(['a', 'b']);
  });
});

it('keeps the stored accesses when several pushes follow each other', async () => {
  const { state, events, inMemoryDb } = startState();
  const identifiers = { workspaceId: 2 };
  await inMemoryDb.update('ACCESSES_PER_WORKSPACE', identifiers, [record('a'), record('b')]);
  await inMemoryDb.update('USERS', {}, [{ id: 1, name: 'Old' }, { id: 2 }]);
  const resource = 'ACCESSES_PER_WORKSPACE';
  const added = state.onAccessChanged({ resource, identifiers, publishType: 'ADDED', access: record('c'), users: [{ id: 1 }] as any });
  const last = state.onAccessChanged({ resource, identifiers, publishType: 'REMOVED', access: record('a') });
  expect((await added)?.map(({ uuid }) => uuid)).toEqual(['c', 'a', 'b']);
  expect((await last)?.map(({ uuid }) => uuid)).toEqual(['c', 'b']);
  expect(events.map(({ accesses }) => accesses?.length)).toEqual([3, 2]);
  expect(state.getData().users).toEqual([{ id: 1 }, { id: 2 }]);
});

it('a response and a simultaneous push both keep their accesses and users', async () => {
  const { state, inMemoryDb } = startState();
  const [resource, identifiers] = ['ACCESSES_PER_LIST', { listId: 1 }] as const;
  const { ofCreation } = makeAccessResponseHandlers(makeResources({ emitResourceChanged() {} }), resource);
  await inMemoryDb.update(resource, identifiers, [record('a')]);
  const change = (uuid: string, id: number) => ({ access: record(uuid), users: [{ id }] as any });
  await Promise.all([
    ofCreation.updateInMemoryDb({ inMemoryDb, identifiers, payload: {}, resource: change('b', 2) }),
    state.onAccessChanged({ resource, identifiers, publishType: 'ADDED', ...change('c', 3) }),
    ofCreation.updateInMemoryDb({ inMemoryDb, identifiers, payload: {}, resource: change('d', 4) }),
  ]);
  const { accessesPerList, users } = state.getData();
  expect(accessesPerList[1].map(({ uuid }) => uuid).sort()).toEqual(['a', 'b', 'c', 'd']);
  expect(users.map(({ id }) => id).sort()).toEqual([2, 3, 4]);
});

it('keeps new notifications, and shows those that the user has not read since', async () => {
  const { state, events, inMemoryDb } = startState({
    isOnline: false,
    definitions: {
      READ_ALL: {
        resource: 'MINIMAL_NEW_NOTIFICATIONS',
        publishType: 'CHANGED',
        identifierValidation: {},
        save: async () => null,
        optimistic: (data) => Object.assign(data, { minimalNewNotifications: data.minimalNewNotifications.filter(({ id }) => id > 3) }),
      },
    },
  });
  await inMemoryDb.update('MINIMAL_NEW_NOTIFICATIONS', {}, [
    { id: 1, isNew: true },
    { id: 2, isNew: true },
  ]);
  const notifications = [
    { id: 1, isNew: false },
    { id: 2, isNew: true, isRead: true, text: 'Long' },
    { id: 3, isNew: true },
  ];
  expect(await state.onNotificationsArrived({ notifications: notifications as any })).toBe(null);
  expect(events).toEqual([
    {
      resource: 'MINIMAL_NEW_NOTIFICATIONS',
      identifiers: {},
      minimalNewNotifications: [
        { id: 2, isNew: true, isRead: true },
        { id: 3, isNew: true },
      ],
    },
  ]);

  await state.dispatch({ action: 'READ_ALL', identifiers: {}, payload: {} });
  await state.onNotificationsArrived({ notifications: [{ id: 4, isNew: true }] as any });
  expect(events.at(-1)).toMatchObject({ minimalNewNotifications: [{ id: 4 }] });
  expect(inMemoryDb.getData().minimalNewNotifications.map(({ id }) => id)).toEqual([4, 2, 3]);
});
