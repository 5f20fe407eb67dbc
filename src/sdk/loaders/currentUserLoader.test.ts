/*
 * Tests the loader of the current user against a whole SDK with a simulated server and a store of
 * its own for each test. Tests register responses in answers, and other requests fail as they
 * would offline, apart from two fixed paths. Stored activities are prepared with hold, and ofUser
 * then calls a method of the loader by name. Some tests close the SDK and start it again on the
 * same store, to see what survives a restart.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { activityTypes } from '../../shared/constants/activities';
import { makeStore, startSdk, type TestSdk } from '../testing';

const { TYPE, CREATED_IN, FILTER } = activityTypes;
/**
 * Stands for the activities that are not comments.
 */
const SYSTEM = TYPE.DEPRECATED_AT;

let sdk: TestSdk;
/**
 * Maps the beginning of a path to its response. The first entry that matches is used, and a
 * response may be a promise.
 */
let answers: Record<string, () => unknown>;
const asked: string[] = [];

/**
 * Kept outside the SDK, so that a second call of start finds the data of the first.
 */
let store: IDBFactory;

function start() {
  return startSdk({
    store,
    async fetch(url) {
      const path = String(url).split('/api/v1/')[1] ?? '';
      asked.push(path);
      const [, answer] = Object.entries(answers).find(([beginning]) => path.startsWith(beginning)) ?? [];
      if (answer) return Response.json(await answer());
      if (path === 'elementcategories' || path === 'backgrounds') return Response.json([{ id: 1 }]);
      // This is how fetch reports a failed connection, so a path without an answer behaves as if
      // the device were offline.
      throw new TypeError('Failed to fetch');
    },
  });
}

beforeEach(() => {
  for (const method of ['log', 'info', 'debug', 'warn', 'error'] as const) vi.spyOn(console, method).mockImplementation(() => {});
  answers = {};
  asked.length = 0;
  // The store must be replaced before start reads it. A new one for each test keeps data from
  // leaking into the next.
  store = makeStore();
  sdk = start();
});
afterEach(() => {
  sdk.close();
  vi.restoreAllMocks();
});

/**
 * Gives midnight UTC of a day in January 2024, so day(3) is 2024-01-03T00:00:00.000Z.
 */
const day = (number: number) => new Date(Date.UTC(2024, 0, number)).toISOString();
/**
 * Never reset, so ids and uuids stay unique across tests, and activities created later have higher
 * ids.
 */
let lastId = 0;
const activity = (values: object) => {
  lastId++;
  return { id: lastId, uuid: `a${lastId}`, type: TYPE.COMMENT, created_in: CREATED_IN.LIST, created_at: day(1), workspaceId: 4, ...values };
};

/** Makes lists and workspaces with these activities available offline. */
async function hold(lists: Record<number, object[]>, workspaces: Record<number, object[]> = {}) {
  const { inMemoryDb } = sdk.components;
  const kept = { wasSynchronizedAtLeastOnce: true, activitiesFilter: FILTER.NONE };
  // The records have to reach the store and not only memory, because the feed test reads them
  // again after a restart.
  const forced = { forcePersist: true };
  // All lists belong to workspace 4, the same one that activity uses by default.
  const ofWorkspace = Object.keys(lists).map((id) => ({ id: Number(id), workspaceId: 4 }));
  await inMemoryDb.update('WORKSPACES_WITH_LISTS', {}, [{ id: 4, lists: ofWorkspace }]);
  for (const [id, activities] of Object.entries(lists)) {
    const listId = Number(id);
    const values = activities.map((values) => activity({ listId, ...values }));
    await inMemoryDb.update('LIST_SYNCHRONIZATION', { listId }, { listId, ...kept }, forced);
    await inMemoryDb.update('ACTIVITIES', { listId }, values, forced);
  }
  for (const [id, activities] of Object.entries(workspaces)) {
    const workspaceId = Number(id);
    const values = activities.map((values) => activity({ workspaceId, created_in: CREATED_IN.WORKSPACE, ...values }));
    await inMemoryDb.update('WORKSPACE_SYNCHRONIZATION', { workspaceId }, { workspaceId, ...kept }, forced);
    await inMemoryDb.update('ACTIVITIES_PER_WORKSPACE', { workspaceId }, values, forced);
  }
}
const messages = (activities: { message?: string }[]) => activities.map(({ message }) => message);
const ofUser = (name: string, params?: object) => sdk.load('CURRENT_USER', {}, params, name);

test('returns the stored user immediately and publishes the current one later; without a stored user, waits for the server', async () => {
  await expect(ofUser('load')).rejects.toMatchObject({ message: 'Failed to fetch' });
  answers['auth/currentuser'] = () => ({ id: 1, name: 'Ada' });
  expect(await ofUser('load')).toMatchObject({ name: 'Ada' });

  answers['auth/currentuser'] = () => ({ id: 1, name: 'Ada L.' });
  // The server already has the new name, but the stored user is returned without waiting for it.
  // The new one follows as an event.
  expect(await ofUser('load')).toMatchObject({ name: 'Ada' });
  await sdk.event(({ resource, user }) => resource === 'CURRENT_USER' && user?.name === 'Ada L.');
  expect(sdk.components.inMemoryDb.getData().currentUser).toMatchObject({ name: 'Ada L.' });
});

test('settings that were not sent yet are kept after a restart and after the response of the server', async () => {
  answers['auth/currentuser'] = () => ({ id: 1, name: 'Ada', settings: { theme: 'light', language: 'en' } });
  await ofUser('load');
  // Only auth/currentuser has an answer here, so the change of the theme stays unsent.
  await sdk.dispatch({ action: 'UPDATE_USER_SETTINGS', identifiers: {}, payload: { theme: 'dark' } } as never);
  sdk.close();
  sdk = start();

  answers['auth/currentuser'] = () => ({ id: 1, name: 'Ada L.', settings: { theme: 'light', language: 'de' } });
  expect(await ofUser('load')).toMatchObject({ name: 'Ada', settings: { theme: 'dark', language: 'en' } });
  // The unsent theme wins over the server's "light", while the language, which was not changed
  // locally, follows the server from "en" to "de".
  const changed = { name: 'Ada L.', settings: { theme: 'dark', language: 'de' } };
  expect(await sdk.event(({ resource, user }) => resource === 'CURRENT_USER' && user?.name === 'Ada L.')).toMatchObject({ user: changed });
});

test('a response that arrives after signing out does not restore the user', async () => {
  const { inMemoryDb } = sdk.components;
  // Without a token, askAndStore would compare null with null after signing out and would not
  // notice the change.
  await inMemoryDb.update('ACCESS_TOKEN', {}, 'token');
  const arrivals: ((user: object) => void)[] = [];
  answers['auth/currentuser'] = () => new Promise((resolve) => arrivals.push(resolve));
  // The expectation is attached right away, so that the later rejection does not count as
  // unhandled.
  const loaded = expect(ofUser('load')).rejects.toMatchObject({ code: 'C2' });
  const synchronized = sdk.command('syncCurrentUser');
  // Both requests must be under way before the state is cleared, otherwise they would not be
  // overtaken by signing out.
  await vi.waitFor(() => expect(arrivals).toHaveLength(2));
  await inMemoryDb.clear();
  for (const arrive of arrivals) arrive({ id: 1 });
  await Promise.all([loaded, synchronized]);
  expect(inMemoryDb.getData().currentUser).toBeFalsy();
});

test('offline, the feed is loaded from the store, filtered and in pages', async () => {
  await hold(
    {
      5: [
        { message: 'A plan', created_at: day(3) },
        { message: 'Deleted plan', created_at: day(2), deprecated_at: day(4) },
        { type: SYSTEM, message: 'plan', created_in: CREATED_IN.LIST_ENTRY, created_at: day(5) },
        { message: 'PLAN of a field', created_in: CREATED_IN.LIST_ELEMENT, created_at: day(6) },
      ],
      6: [{ message: 'Other', created_at: day(4) }],
    },
    { 4: [{ message: 'Planning', created_at: day(1) }] },
  );
  const feed = async (params: object) => {
    const { activities, ...rest } = await ofUser('loadActivities', params);
    return [messages(activities), rest];
  };
  // The query leaves out the system message "plan" and the comment of a field, although both
  // contain the text. Deleted comments stay in the feed.
  expect(await feed({ query: 'Plan' })).toEqual([['A plan', 'Deleted plan', 'Planning'], { thereAreMoreResults: false, total: 3 }]);
  // Shows that the server was asked first and the store was used only after that failed.
  expect(asked.some((path) => path.startsWith('users/me/activities?filter=0&skip=0&limit=25'))).toBe(true);
  // Without a query, five of the six activities count, as the one of the field is still left out.
  // The first is skipped and two are returned, so more remain.
  expect(await feed({ skip: 1, limit: 2 })).toEqual([['Other', 'A plan'], { thereAreMoreResults: true, total: 5 }]);
  expect(await feed({ filter: FILTER.SYSTEM_MESSAGES, loadFromCache: true })).toEqual([['plan'], expect.anything()]);
  expect(await feed({ created_in: [CREATED_IN.LIST], listIds: [6] })).toEqual([['Other'], expect.anything()]);
  // An empty listIds excludes the activities of all lists, but not those of workspaces.
  expect(await feed({ listIds: [] })).toEqual([['Planning'], expect.anything()]);

  // after a restart, all of it is only in the store
  sdk.close();
  sdk = start();
  expect(await feed({ query: 'other' })).toEqual([['Other'], expect.anything()]);

  answers['users/me/activities'] = () => ({ activities: [], thereAreMoreResults: false, total: 99 });
  expect((await feed({}))[1]).toMatchObject({ total: 99 });
  // Both calls share an abortKey, so the second one aborts the first.
  const superseded = ofUser('loadActivities', { loadFromCache: true, abortKey: 'feed' });
  const newest = ofUser('loadActivities', { loadFromCache: true, abortKey: 'feed' });
  await expect(superseded).rejects.toMatchObject({ message: 'loadActivitiesFromOfflineStorage was aborted.' });
  // The server would still answer with a total of 99, so 5 proves that the store was read.
  expect((await newest).total).toBe(5);
});

test('finds the latest activity of lists, workspaces and entries in the store', async () => {
  // "entry" and "workspace" are both of day 2, but hold creates the lists first, which gives
  // "workspace" the higher id.
  const inEntry = { created_in: CREATED_IN.LIST_ENTRY, listEntryUUID: 'e' };
  await hold(
    {
      5: [
        { message: 'old', created_at: day(1) },
        { message: 'entry', ...inEntry, created_at: day(2) },
        { type: SYSTEM, created_at: day(3) },
      ],
      6: [],
    },
    { 4: [{ message: 'workspace', created_at: day(2) }], 7: [] },
  );
  // List 5 is named only through its entries, yet the result includes it. Whatever has no matching
  // activity gets null instead of being left out.
  const wanted = {
    listIds: [6],
    workspaceIds: [4, 7],
    listEntryIdentifiers: [
      { listId: 5, uuid: 'e' },
      { listId: 5, uuid: 'silent' },
    ],
  };
  const of = (message: string) => expect.objectContaining({ message });
  expect(await ofUser('loadLatestActivities', { ...wanted, filter: FILTER.COMMENTS })).toEqual({
    listIds: [6, 5],
    byList: { 5: of('entry'), 6: null },
    // the workspace's own activity, because that of the list is as old
    byWorkspace: { 4: of('workspace'), 7: null },
    byListAndEntry: { 5: { e: of('entry'), silent: null } },
  });
  // Without the filter, the system message of day 3 is the latest one in workspace 4, although it
  // belongs to a list.
  const { byWorkspace } = await ofUser('loadLatestActivities', wanted);
  expect(byWorkspace[4]).toMatchObject({ type: SYSTEM, listId: 5 });
});

test('a query finds comments, newest first', async () => {
  await hold(
    {
      5: [
        { message: 'Buy milk', created_at: day(1) },
        { message: 'Milk and bread', created_at: day(3) },
        { message: 'milk', created_at: day(3), deprecated_at: day(4) },
        { type: SYSTEM, message: 'milk' },
      ],
    },
    { 4: [{ message: 'milk for all', created_at: day(2) }] },
  );
  const word = (term: string) => ({ field: '<implicit>', term });
  const search = async (query: object | null, more = {}) => messages(await ofUser('luceneSearchComments', { query, ...more }));

  // The deleted comment and the system message also contain "milk" but are not found.
  expect(await search(word('milk'))).toEqual(['Milk and bread', 'milk for all', 'Buy milk']);
  expect(await search(word('milk'), { limit: 1 })).toEqual(['Milk and bread']);
  expect(await search(word('milk'), { listIds: [5] })).toEqual(['Milk and bread', 'Buy milk']);
  // The right side is wrapped in a node without an operator, which the compiler has to unwrap.
  // "Milk and bread" is then excluded.
  expect(await search({ left: word('milk'), operator: 'AND NOT', right: { left: word('bread') } })).toEqual(['milk for all', 'Buy milk']);
  // The title term matches nothing because comments have no fields, so only the right side of OR
  // can find something.
  expect(await search({ left: { field: 'title', term: 'milk' }, operator: 'OR', right: word('buy*') })).toEqual(['Buy milk']);
  for (const nothing of [search(null), search({}), search(word('milk'), { created_in: [] })]) expect(await nothing).toEqual([]);
  // Every object inherits a property named "constructor", so a plain lookup would accept it as an
  // operator.
  await expect(search({ left: word('a'), operator: 'constructor' })).rejects.toMatchObject({ message: 'Invalid operator: constructor' });
  await expect(search({ left: word('a'), operator: 'AND', right: { term: 'b' } })).rejects.toMatchObject({
    message: 'Invalid query expression',
  });
});

test('loads attachments of comments and the views of all lists', async () => {
  // The activities share the same time by default, so the order expected below can only come from
  // the dates of the files.
  const file = (uuid: string, created_at: string, type = 1) => ({ uuid, created_at, type });
  await hold({
    5: [
      { listEntryUUID: 'e', enrichments: [file('old', day(1)), file('link', day(3), 2)] },
      { listEntryUUID: 'f', enrichments: [file('new', day(2))] },
    ],
  });
  const find = async (params: object) => (await ofUser('loadActivityEnrichments', params)).map(({ uuid }: { uuid: string }) => uuid);
  expect(await find({ listId: 5, enrichmentTypes: [1] })).toEqual(['new', 'old']);
  expect(await find({ listId: 5, listEntryUUID: 'e', enrichmentTypes: [1, 2] })).toEqual(['link', 'old']);
  // Without a listId nothing is found, although matching files are stored.
  expect(await find({ enrichmentTypes: [1] })).toEqual([]);

  const views = [0, 2].map((type) => ({ listId: 5, uuid: `v${type}`, type }));
  await sdk.components.inMemoryDb.update('VIEWS', { listId: 5 }, views);
  expect(await ofUser('loadAllListViews')).toEqual(views);
  // The type 0 is falsy but must still filter. If it were treated as missing, both views would be
  // returned.
  expect(await ofUser('loadAllListViews', { viewType: 0 })).toEqual([views[0]]);
});
