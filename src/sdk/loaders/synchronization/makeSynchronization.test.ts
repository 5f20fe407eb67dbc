/*
 * Runs the SDK against a real test service and checks that offline copies of lists and workspaces
 * stay equal to the server's state. Most tests create a list, let the SDK copy it, change
 * something on the server or in the SDK, trigger another run and compare. Requests pass through a
 * hook that records them and can delay, replace or fail their responses, which makes races and
 * lost connections repeatable. The SDKs of one test share a store, so starting a second one acts
 * as a restart.
 */
import { afterAll, afterEach, beforeAll, beforeEach, expect, test, vi } from 'vitest';
import { ask, makeList, meet, startWith, type TestList, uuid } from '../../../../service/testing';
import type { TestService, TestUser } from '../../../../tests/fixtures/service';
import { renumberInPlace } from '../../../shared/utils/entries/renumbering';
import { makeStore, startSdk, type TestSdk } from '../../testing';
import { mergePeople } from '../mergePeople';

let service: TestService;
let user: TestUser;
let ben: TestUser;
let store: IDBFactory;
let running: TestSdk[];
/** The requests of the SDK, and a function that can change their responses. */
let sent: { path: string; body: any }[];
/**
 * Undefined lets the request through to the service. A thrown error acts as a lost connection.
 * Promises work as well, because `fetch` below is async; the tests cast them with `as never`.
 */
let disturb: (path: string, body: any) => Response | undefined;

beforeAll(async () => {
  [service, user, ben] = await startWith('Ada', 'Ben');
}, 60_000);
afterAll(() => service.close());
beforeEach(() => {
  for (const method of ['log', 'info', 'debug', 'warn', 'error'] as const) vi.spyOn(console, method).mockImplementation(() => {});
  // New for each test but shared by all SDKs that the test starts, so a later one finds what an
  // earlier one has stored.
  store = makeStore();
  running = [];
  sent = [];
  disturb = () => undefined;
});
afterEach(() => {
  // Also closes SDKs of tests that failed halfway, so that their timers and requests do not reach
  // into the next test.
  for (const sdk of running) sdk.close();
  vi.restoreAllMocks();
});

const json = (body: unknown) => Response.json(body);
/**
 * Its message ends up in the synchronization record, where the first test looks for it.
 */
const cut = () => {
  throw new TypeError('Failed to fetch');
};

async function start(by = user) {
  const sdk = startSdk({
    store,
    url: service.url,
    async fetch(href, options) {
      const path = String(href).replace(`${service.url}/api/v1/`, '');
      const body = options?.body ? JSON.parse(options.body as string) : undefined;
      // Recorded before `disturb` is called, so a hook that counts with `sentTo` already includes
      // the current request.
      sent.push({ path, body });
      return disturb(path, body) ?? globalThis.fetch(href, options);
    },
  });
  running.push(sdk);
  // Only the first SDK of a test signs in. Later ones depend on the session in the shared store.
  if (running.length === 1) await sdk.command('loginViaToken', { token: by.token });
  await sdk.command('syncWorkspacesWithLists');
  return sdk;
}

/** Resolves when the current run has ended. */
async function whenIdle(sdk: TestSdk) {
  // An idle moment is not enough: the queue has to be empty too, or the check could succeed
  // between two items.
  await vi.waitFor(async () => expect(await sdk.command('getSyncStatus')).toMatchObject({ inProgress: false, todo: [], current: [] }), {
    timeout: 60_000,
    interval: 5,
  });
}

async function entriesOf(sdk: TestSdk, { id: listId }: TestList): Promise<Record<string, any>> {
  const { inMemoryDb, resourceHandlers } = sdk.components;
  // Reading without this could miss entries that are still only in the store. After a list is
  // removed, the result is undefined.
  await inMemoryDb.ensureListStateIsLoaded({ listId });
  return resourceHandlers.LIST_ENTRIES.get(inMemoryDb.getData(), { listId }) as Record<string, any>;
}

const recordOf = (sdk: TestSdk, { id: listId }: TestList) => sdk.command('getListSynchronization', { listId });
const sentTo = (end: string) => sent.filter(({ path }) => path.endsWith(end));

test('a long list is downloaded in pages, and continues after a lost connection and a restart', async () => {
  const list = await makeList(user);
  const titles = Array.from({ length: 20_000 }, (_, index) => ({ uuid: uuid(), [list.title]: `Entry ${index}` }));
  await ask(user, 'POST', `${list.path}/entries-bulk`, titles);

  const sdk = await start();
  // Two pages of 5000 entries are stored, and the third request fails. The path is not checked, so
  // other requests fail as well while the count stands at three.
  disturb = () => (sentTo('/entries/sync').length === 3 ? cut() : undefined);
  await sdk.command('createListSynchronization', { listId: list.id });
  await whenIdle(sdk);
  expect(await recordOf(sdk, list)).toMatchObject({ wasSynchronizedAtLeastOnce: false, error: { message: 'Failed to fetch' } });
  sdk.close();
  disturb = () => undefined;

  const next = await start();
  await next.command('startBackgroundSynchronization');
  await whenIdle(next);
  const pages = sentTo('/entries/sync').map(({ body }) => body.watermark);
  expect(pages[0]).toBeUndefined();
  // The repeated request carries the watermark of the failed one, so nothing is skipped and the
  // first two pages are not loaded again.
  expect(pages[3]).toEqual(pages[2]);
  // Three requests before the restart and three after it: the third page again, the fourth, and an
  // empty fifth. The last one is needed because the fourth page is full with 5000 entries, which
  // leaves open whether more follow.
  expect(pages).toHaveLength(6);
  expect(await recordOf(next, list)).toMatchObject({ wasSynchronizedAtLeastOnce: true, error: null });
  expect(Object.keys(await entriesOf(next, list))).toHaveLength(20_000);
}, 90_000);

test('a page that follows a tree receives only the new paths when another user adds a first entry', async () => {
  const list = await makeList(user, [{ name: 'Parts', elementcategory: 18 }]);
  const parts = list.byName.Parts.uuid;
  const make = (place: number) => ({ uuid: uuid(), [`${parts}_connected`]: true, [`${parts}_sortOrder`]: place });
  const entries = Array.from({ length: 130 }, (_, index) => make(index + 1));
  await ask(user, 'POST', `${list.path}/entries-bulk`, entries);
  // Nine entries, at the indexes 41 to 49, are placed below the entry at index 40. The other 121
  // stay at the top level.
  const children: string[] = entries.slice(41, 50).map((entry) => entry.uuid);
  await ask(user, 'PUT', `${list.path}/entries/${entries[40].uuid}`, { [`${parts}_references`]: children });
  const sdk = await start();
  await sdk.command('createListSynchronization', { listId: list.id });
  await whenIdle(sdk);
  // A copy, so that it changes only through the published events, like the data of a page, and not
  // together with the state of the SDK.
  const shown = new Map<string, any>(Object.entries(structuredClone(await entriesOf(sdk, list))));
  await sdk.command('followTree', { listId: list.id });
  sdk.events.length = 0;

  // A sort order of -1 puts the entry before the one with 1, so all other paths in the tree move.
  const first = make(-1);
  await ask(user, 'POST', `${list.path}/entries`, first);
  await sdk.command('triggerListSynchronization', { listId: list.id });
  await whenIdle(sdk);
  const changeSets = sdk.events.flatMap(({ resource, changes }) => (resource === 'LIST_ENTRIES' && changes ? changes : []));
  for (const { added = [], renumbered } of changeSets) {
    // The existing entries are renumbered before the new one is added. The other way round, the
    // new entry could be renumbered although it arrives with its final path.
    if (renumbered) renumberInPlace(shown.values(), renumbered);
    for (const entry of added) shown.set(entry.uuid, entry);
  }
  expect(changeSets.flatMap(({ added = [], changed = [] }) => [...added, ...changed])).toMatchObject([{ uuid: first.uuid }]);
  // the paths of entries below another one can be derived from it
  const named = changeSets.flatMap(({ renumbered }) => Object.keys(renumbered?.paths ?? {}));
  // 130 entries less the 9 children gives 121 named paths, and none of them belongs to a child.
  expect([named.length, named.filter((entryUuid) => children.includes(entryUuid))]).toEqual([121, []]);
  const pathsOf = (all: [string, any][]) => Object.fromEntries(all.map(([entryUuid, entry]) => [entryUuid, entry[`${parts}_path`]]));
  // The page has followed the events alone and must end up with the same paths as the SDK.
  expect(pathsOf([...shown])).toEqual(pathsOf(Object.entries(await entriesOf(sdk, list))));
});

test('the new paths of a tree are stored after the push for a new first entry of the same user', async () => {
  const list = await makeList(user, [{ name: 'Parts', elementcategory: 18 }]);
  const parts = list.byName.Parts.uuid;
  const make = (place: number) => ({ uuid: uuid(), [`${parts}_connected`]: true, [`${parts}_sortOrder`]: place });
  const entries = Array.from({ length: 130 }, (_, index) => make(index + 1));
  await ask(user, 'POST', `${list.path}/entries-bulk`, entries);
  const sdk = await start();
  await sdk.command('createListSynchronization', { listId: list.id });
  await whenIdle(sdk);
  await entriesOf(sdk, list);

  const first = make(-1);
  await sdk.dispatch({ action: 'CREATE_LIST_ENTRY', identifiers: { listId: list.id, uuid: first.uuid }, payload: first });
  // The server has answered the user's own change by then, so the run that follows meets a tree
  // that has already moved.
  await vi.waitFor(() => expect(sdk.components.optimisticState.isQueueEmpty()).toBe(true));
  await sdk.command('triggerListSynchronization', { listId: list.id });
  await whenIdle(sdk);
  // because of the server's timestamps, a late response does not restore the old paths
  const summary = (all: any[]) => all.map((entry) => [entry.uuid, entry[`${parts}_path`], entry.updated_at]).sort();
  const onServer = summary(await list.all());
  // Includes `updated_at`, so a path that looks right but carries an older timestamp is noticed as
  // well.
  expect(summary(Object.values(await entriesOf(sdk, list)))).toEqual(onServer);
  sdk.close();

  // A new SDK on the same store shows what was really persisted, not only what the first one held
  // in memory.
  const stored = await entriesOf(await start(), list);
  expect(summary(Object.values(stored))).toEqual(onServer);
  const inOrder = Object.values(stored).sort((one, other) => (one[`${parts}_path`] < other[`${parts}_path`] ? -1 : 1));
  expect(inOrder.map((entry) => entry.uuid)).toEqual([first, ...entries].map((entry) => entry.uuid));
  // 130 entries and the new one. A smaller number would mean that two entries share a path, as
  // happens if only some of them are renumbered in the store.
  expect(new Set(inOrder.map((entry) => entry[`${parts}_path`])).size).toBe(131);
});

test('members who see only some entries keep their positions in the tree', async () => {
  const list = await makeList(user, [{ name: 'Parts', elementcategory: 18 }]);
  const parts = list.byName.Parts.uuid;
  const make = (title: string, place: number) => list.add(title, { [`${parts}_connected`]: true, [`${parts}_sortOrder`]: place });
  // The places are 1 to 5. Two of the titles contain "Hidden", and the filter below keeps exactly
  // these two from the other member.
  const [hidden, below, second, third, last] = await Promise.all(
    ['Hidden parent', 'Part', 'Second', 'Hidden', 'Last'].map((title, index) => make(title, index + 1)),
  );
  // The visible entry `below` has a parent that the member cannot see, so its path cannot be
  // derived from the visible entries alone.
  await ask(user, 'PUT', `${list.path}/entries/${hidden.uuid}`, { [`${parts}_references`]: [below.uuid] });
  const filter = { AND: { TERMS: [{ elementId: list.byName.Title.id, modus: 'contains', negated: true, text: 'Hidden' }] } };
  const access = { userUUID: await meet(user, ben), roleId: 'listUser', entryRestrictions: { filter } };
  await ask(user, 'POST', `${list.path}/accesses`, access);

  const sdk = await start(ben);
  await sdk.command('syncAccesses');
  await sdk.command('createListSynchronization', { listId: list.id });
  await whenIdle(sdk);
  const places = (entries: Record<string, any>) =>
    Object.fromEntries(Object.values(entries).map((entry) => [entry.uuid, [entry[`${parts}_path`], entry[`${parts}_parents`]]]));
  // Requested as the member, so the expected positions are those that the server reports within
  // the restrictions.
  const onServer = places(await ask(ben, 'POST', `${list.path}/entries/filter`, { filter: null }));
  expect(Object.keys(onServer).sort()).toEqual([below.uuid, second.uuid, last.uuid].sort());

  const added = { uuid: uuid(), [list.title]: 'Added', [`${parts}_connected`]: true, [`${parts}_sortOrder`]: -1 };
  const identify = (entry: { uuid: string }) => ({ listId: list.id, uuid: entry.uuid });
  await sdk.dispatch({ action: 'CREATE_LIST_ENTRY', identifiers: identify(added), payload: added });
  await sdk.dispatch({ action: 'UPDATE_LIST_ENTRY', identifiers: identify(last), payload: { [list.title]: 'New' } });
  await vi.waitFor(() => expect(sdk.components.optimisticState.isQueueEmpty()).toBe(true));
  // Removes an entry that the member never sees. The entries behind it still move up, and the SDK
  // can only learn that from the server.
  await ask(user, 'DELETE', `${list.path}/entries/${third.uuid}`, { deprecated_at: new Date() });
  await sdk.command('triggerListSynchronization', { listId: list.id });
  await whenIdle(sdk);
  expect(places(await entriesOf(sdk, list))).toEqual(places(await ask(ben, 'POST', `${list.path}/entries/filter`, { filter: null })));
});

test('an empty list is available offline; later changes and deletions are synchronized and published', async () => {
  const list = await makeList(user);
  const sdk = await start();
  const { inMemoryDb, resourceHandlers } = sdk.components;
  const collections = ['LIST_ENTRIES', 'ACTIVITIES', 'LIST_FILTERS', 'RECURRENCE_RULES', 'CATEGORY_SORT_ORDERS_PER_LIST'];
  const read = (from: TestSdk) =>
    collections.map((kind) => from.components.resourceHandlers[kind].get(from.components.inMemoryDb.getData(), { listId: list.id }));

  await sdk.command('createListSynchronization', { listId: list.id });
  await whenIdle(sdk);
  expect(inMemoryDb.isListAvailableOffline({ listId: list.id })).toBe(true);
  // Four kinds are kept by key and the sort orders as an array. Undefined in any place would mean
  // that the data is missing, not that there is none.
  expect(read(sdk)).toEqual([{}, {}, {}, {}, []]);
  await entriesOf(sdk, list);
  // Loading the list from the store must not turn the empty collections back into missing ones.
  expect(read(sdk)).toEqual([{}, {}, {}, {}, []]);

  const [kept, removed, deleted] = [await list.add('Kept'), await list.add('Removed'), await list.add('Deleted')];
  await sdk.command('triggerListSynchronization', { listId: list.id });
  await whenIdle(sdk);
  expect(Object.keys(await entriesOf(sdk, list))).toHaveLength(3);

  for (const { uuid: gone } of [removed, deleted]) await ask(user, 'DELETE', `${list.path}/entries/${gone}`, {});
  // The first request only marks an entry as deprecated. This second one deletes it permanently,
  // so `removed` stays in the copy with `deprecated_at` and `deleted` has to vanish.
  await ask(user, 'DELETE', `${list.path}/deprecated-entries/${deleted.uuid}`);
  sdk.events.length = 0;
  await sdk.command('triggerListSynchronization', { listId: list.id });
  await whenIdle(sdk);
  const entries = await entriesOf(sdk, list);
  expect(Object.keys(entries).sort()).toEqual([kept.uuid, removed.uuid].sort());
  expect(entries[removed.uuid].deprecated_at).toBeTruthy();
  const changes = sdk.events.filter(({ resource }) => resource === 'LIST_ENTRIES').map((event) => event.changes);
  // The server names deleted entries only by uuid, so the list id in this event was added by the
  // SDK.
  expect(changes.find((change) => change.deleted)?.deleted).toMatchObject([{ listId: list.id, uuid: deleted.uuid }]);

  // nothing has changed since, so the next run only sends one request
  sent.length = 0;
  await sdk.command('triggerBackgroundSynchronization');
  await whenIdle(sdk);
  // The timestamps alone show that nothing is due, so no download of the list may follow.
  expect(sent.map(({ path }) => path).filter((path) => path.includes('list'))).toEqual(['multiple-lists/updated-at']);
  expect(resourceHandlers.LIST.get(inMemoryDb.getData(), { id: list.id })).toBeTruthy();
});

test('entries that the user adds during the first download of a list are kept', async () => {
  const list = await makeList(user);
  await list.add('Before');
  const sdk = await start();
  let add = () => {};
  // Holds back the response with the accesses. The first download of the list stays unfinished for
  // as long as the test needs, while the other downloads go on.
  const hasPassed = new Promise<void>((resolve) => {
    disturb = (path) => {
      if (!path.endsWith('/accesses')) return undefined;
      resolve();
      const added = new Promise<void>((go) => {
        add = go;
      });
      return added.then(() => json({ users: [], groups: [], accesses: [] })) as never;
    };
  });
  await sdk.command('createListSynchronization', { listId: list.id });
  await hasPassed;
  // Once the watermark is set, the pages of entries have passed. The entry added next is in none
  // of them and would be lost if only downloaded entries were kept.
  await vi.waitFor(async () => expect((await recordOf(sdk, list)).nextWatermark).toBeTruthy());
  await sdk.components.optimisticState.onListEntriesArrived({ listId: list.id, listEntries: [await list.add('Meanwhile')] });
  add();
  await whenIdle(sdk);
  const titles = Object.values(await entriesOf(sdk, list)).map(({ displayString }) => displayString);
  expect(titles.sort()).toEqual(['Before', 'Meanwhile']);
});

test("a page that was loaded before the user's latest change does not restore the older state", async () => {
  const list = await makeList(user);
  const entry = await list.add('First');
  const sdk = await start();
  await sdk.command('createListSynchronization', { listId: list.id });
  await whenIdle(sdk);
  const change = (text: string) => ask(user, 'PUT', `${list.path}/entries/${entry.uuid}`, { [list.title]: text });
  // Both changes are on the server before the run starts. The response below is then built from
  // the second one, although the third is the latest.
  const [second, third] = [await change('Second'), await change('Third')];
  disturb = (path) => {
    if (!path.endsWith('entries/sync')) return undefined;
    const response = { listEntries: [second], nextWatermark: { id: second.id, updated_at: second.updated_at } };
    // The newer state arrives first and the page with the older one afterwards, as if the two
    // responses had overtaken each other.
    return sdk.components.optimisticState
      .onListEntriesArrived({ listId: list.id, listEntries: [third] })
      .then(() => json(response)) as never;
  };
  await sdk.command('triggerListSynchronization', { listId: list.id });
  await whenIdle(sdk);
  expect((await entriesOf(sdk, list))[entry.uuid].displayString).toBe('Third');
});

test.each([
  ['field', 'LIST_ELEMENT', 'List'],
  ['view of the workspace', 'WORKSPACE_VIEW', 'Workspace'],
] as const)('a %s that the user adds while they are loading is kept', async (_name, kind, owner) => {
  const list = await makeList(user);
  const sdk = await start();
  const { inMemoryDb, resourceHandlers } = sdk.components;
  const isOfList = owner === 'List';
  const identifiers = isOfList ? { listId: list.id } : { workspaceId: list.workspaceId };
  const path = isOfList ? `${list.path}/elements` : `workspaces/${list.workspaceId}/views`;
  // The service may answer with a single item or with an array, so both are flattened to the first
  // item.
  const add = async (name: string) =>
    [await ask(user, 'POST', path, isOfList ? { name, elementcategory: 2 } : { name, type: 1, uuid: uuid() })].flat()[0];

  await sdk.command(`create${owner}Synchronization`, identifiers);
  await whenIdle(sdk);
  // Makes the server's timestamp newer than the watermark; otherwise the collection would not be
  // requested again.
  await add('Of others');
  disturb = (sentPath) => {
    if (sentPath !== path) return undefined;
    // Only the first request is disturbed. The repeated one must get the real response, which
    // contains both items.
    disturb = () => undefined;
    // The response is read before "Own" exists, and the item is put into the state before the
    // response arrives. Storing it as it is would remove the user's item, so the SDK has to notice
    // the change and ask again.
    return ask(user, 'GET', path).then(async (response) => {
      const own = await add('Own');
      await inMemoryDb.update(kind, { ...identifiers, uuid: own.uuid }, own);
      return json(response);
    }) as never;
  };
  sdk.events.length = 0;
  await sdk.command(`trigger${owner}Synchronization`, identifiers);
  await whenIdle(sdk);
  const held = (resourceHandlers as Record<string, any>)[`${kind}S`].get(inMemoryDb.getData(), identifiers);
  expect(Object.values<any>(held).map(({ name }) => name)).toEqual(expect.arrayContaining(['Of others', 'Own']));
  // Not even for a moment may the pages be told that the new item is gone.
  expect(sdk.events.filter(({ changes }: any) => changes?.removed)).toEqual([]);
});

test('changes of other users are kept if they arrive before the response to a change', async () => {
  const list = await makeList(user, [{ name: 'Count', elementcategory: 2 }]);
  const entry = await list.add('Fern');
  const sdk = await start();
  await sdk.command('createListSynchronization', { listId: list.id });
  await whenIdle(sdk);
  const count = `${list.byName.Count.uuid}_number`;
  const path = `${list.path}/entries/${entry.uuid}`;

  let release = () => {};
  const isDone = new Promise<void>((resolve) => {
    disturb = (sentPath, body) => {
      if (!sentPath.startsWith(path) || !body) return undefined;
      disturb = () => undefined;
      const released = new Promise<void>((go) => {
        release = go;
      });
      // The change reaches the server at once and only its response is held back. That response
      // therefore does not know the count that the other user sets next.
      return ask(user, 'PUT', sentPath, body).then(async (response) => {
        resolve();
        await released;
        return json(response);
      }) as never;
    };
  });
  const identifiers = { listId: list.id, uuid: entry.uuid };
  await sdk.dispatch({ action: 'UPDATE_LIST_ENTRY', identifiers, payload: { [list.title]: 'Tree fern' } });
  await isDone;
  // Changes another field of the same entry. The run below delivers it while the older response is
  // still waiting.
  await ask(user, 'PUT', path, { [count]: 7 });
  await sdk.command('triggerListSynchronization', { listId: list.id });
  await whenIdle(sdk);
  // From here on the events can only come from the late response and what follows it.
  sdk.events.length = 0;
  release();
  await vi.waitFor(() => expect(sdk.components.optimisticState.isQueueEmpty()).toBe(true));
  const both = { displayString: 'Tree fern', [count]: 7 };
  await vi.waitFor(async () => expect((await entriesOf(sdk, list))[entry.uuid]).toMatchObject(both));
  const told = sdk.events.flatMap(({ changes }: any) => Object.values(changes ?? {}).flat());
  // Checks the events as well as the final state, because a page would otherwise briefly show the
  // entry without the count.
  expect(told.filter((change: any) => change?.uuid === entry.uuid && change[count] !== 7)).toEqual([]);
});

test('changes of other users arrive even if a tree was recomputed in the meantime', async () => {
  const list = await makeList(user, [
    { name: 'Below', elementcategory: 18 },
    { name: 'Count', elementcategory: 2 },
  ]);
  const [first, entry] = [await list.add('Moss'), await list.add('Fern')];
  const sdk = await start();
  await sdk.command('createListSynchronization', { listId: list.id });
  await whenIdle(sdk);
  const count = `${list.byName.Count.uuid}_number`;
  // The SDK does not know this change yet. It must still arrive after the tree has given the same
  // entry a new path.
  await ask(user, 'PUT', `${list.path}/entries/${entry.uuid}`, { [count]: 7 });
  await sdk.components.inMemoryDb.update('ELEMENTCATEGORIES', {}, await ask(user, 'GET', 'elementcategories'));
  // The other entry moves up. A response does not contain the other changes if there are too many.
  disturb = (path, body) =>
    path.includes(first.uuid)
      ? (ask(user, 'DELETE', path, body).then((response) => json({ ...response, entries: null })) as never)
      : undefined;
  const payload = { deprecated_at: new Date().toISOString() };
  await sdk.dispatch({ action: 'DEPRECATE_LIST_ENTRY', identifiers: { listId: list.id, uuid: first.uuid }, payload });
  await vi.waitFor(() => expect(sdk.components.optimisticState.isQueueEmpty()).toBe(true));
  // The entry takes the first position, so the SDK has altered it locally before the other user's
  // change is synchronized.
  await vi.waitFor(async () => expect((await entriesOf(sdk, list))[entry.uuid][`${list.byName.Below.uuid}_path`]).toBe('000001'));
  await sdk.command('triggerListSynchronization', { listId: list.id });
  await whenIdle(sdk);
  // If the new path had made the local entry look newer than the server's version, the count would
  // be discarded here.
  expect((await entriesOf(sdk, list))[entry.uuid][count]).toBe(7);
});

test('changes of other users arrive even if the current run has already requested the list', async () => {
  const list = await makeList(user);
  const sdk = await start();
  const { inMemoryDb, synchronization } = sdk.components;
  const identifiers = { listId: list.id };
  await sdk.command('createListSynchronization', identifiers);
  await whenIdle(sdk);
  disturb = (path, body) => {
    if (path !== 'multiple-lists/updated-at') return undefined;
    disturb = () => undefined;
    // The timestamps are read before the entry and the field are added, so this run cannot know
    // about either of them. Both pushes arrive while it is in progress and must lead to further
    // work instead of being dropped as already queued.
    return ask(user, 'POST', path, body).then(async (response) => {
      await list.add('Late');
      synchronization.eventuallySynchronizeListEntries(identifiers);
      await ask(user, 'POST', `${list.path}/elements`, { name: 'Late field', elementcategory: 2 });
      synchronization.eventuallyTriggerListSynchronization(identifiers);
      return json(response);
    }) as never;
  };
  await sdk.command('triggerListSynchronization', identifiers);
  const namesOf = (records: object) => Object.values<any>(records).map(({ displayString, name }) => displayString ?? name);
  // Waits for the data and not for an idle queue, because the pushes are processed later, at a
  // time the test does not control.
  await vi.waitFor(async () => expect(namesOf(await entriesOf(sdk, list))).toContain('Late'));
  await vi.waitFor(() => expect(namesOf(inMemoryDb.getData().elementsPerList[list.id])).toContain('Late field'));
});

test('an entry that somebody deletes permanently disappears with the push, not only after the next full synchronization', async () => {
  const list = await makeList(user);
  const sdk = await start();
  await sdk.command('createListSynchronization', { listId: list.id });
  await whenIdle(sdk);
  const [kept, deleted] = [await list.add('Kept'), await list.add('Deleted')];
  const push = () => sdk.components.synchronization.eventuallySynchronizeListEntries({ listId: list.id });
  push();
  const uuids = async () => Object.keys(await entriesOf(sdk, list)).sort();
  // The entry has to be in the copy first, or its disappearance below would prove nothing.
  await vi.waitFor(async () => expect(await uuids()).toEqual([kept.uuid, deleted.uuid].sort()));

  await ask(user, 'DELETE', `${list.path}/entries/${deleted.uuid}`);
  await ask(user, 'DELETE', `${list.path}/deprecated-entries/${deleted.uuid}`);
  push();
  await vi.waitFor(async () => expect(await uuids()).toEqual([kept.uuid]), { timeout: 5000 });
  // Among all the runs of this test, only the push after the deletion asks for deleted entries.
  // The earlier ones see no sign of deletions and save the request.
  expect(sentTo('/deleted-entries/sync')).toHaveLength(1);
});

test('a tree that was computed with a permanently deleted entry closes the gap', async () => {
  const list = await makeList(user, [{ name: 'Below', elementcategory: 18 }]);
  const { uuid: tree } = list.byName.Below;
  const [gone, second, third] = [await list.add('Gone'), await list.add('Second'), await list.add('Third')];
  const sdk = await start();
  const identifiers = { listId: list.id };
  await sdk.command('createListSynchronization', identifiers);
  await whenIdle(sdk);
  await sdk.components.inMemoryDb.update('ELEMENTCATEGORIES', {}, await ask(user, 'GET', 'elementcategories'));
  await ask(user, 'DELETE', `${list.path}/entries/${gone.uuid}`);
  await ask(user, 'DELETE', `${list.path}/deprecated-entries/${gone.uuid}`);

  // This user adds an entry after the others were renumbered, and before the deletion is known.
  disturb = (path, body) => {
    if (!path.endsWith('/deleted-entries/sync')) return undefined;
    disturb = () => undefined;
    const payload = { uuid: uuid(), [list.title]: 'Fourth', [`${tree}_connected`]: false };
    return sdk
      .dispatch({ action: 'CREATE_LIST_ENTRY', identifiers: { ...identifiers, uuid: payload.uuid }, payload })
      .then(() => vi.waitFor(() => expect(sdk.components.optimisticState.isQueueEmpty()).toBe(true)))
      .then(() => ask(user, 'POST', path, body))
      .then(json) as never;
  };
  await sdk.command('triggerListSynchronization', identifiers);
  await whenIdle(sdk);
  const pathOf = async ({ uuid }: { uuid: string }) => (await entriesOf(sdk, list))[uuid][`${tree}_path`];
  // The two remaining entries must take the first and second position. Paths that still left room
  // for the deleted entry would begin with a gap.
  expect([await pathOf(second), await pathOf(third)]).toEqual(['000001', '000002']);
});

test('a request that failed after a push is soon repeated, without waiting for the next background synchronization', async () => {
  const list = await makeList(user);
  const sdk = await start();
  await sdk.command('createListSynchronization', { listId: list.id });
  await whenIdle(sdk);
  const entry = await list.add('New');
  // Only these two functions are replaced, so `setImmediate` below still runs and real responses
  // can arrive between the steps.
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
  try {
    let failures = 0;
    // The first two requests for timestamps fail and the third passes, so the SDK has to repeat
    // its attempt more than once.
    disturb = (path) => (path.endsWith('updated-at') && ++failures < 3 ? cut() : undefined);
    await sdk.command('triggerListSynchronization', { listId: list.id });
    // Advances at most 60 simulated seconds and stops as soon as the entry is there.
    for (let seconds = 0; seconds < 60 && !(await entriesOf(sdk, list))[entry.uuid]; seconds++) {
      await vi.advanceTimersByTimeAsync(1000);
      // pending responses arrive in real time
      await new Promise((resolve) => setImmediate(resolve));
    }
    await vi.waitFor(async () => expect(await entriesOf(sdk, list)).toHaveProperty(entry.uuid), { timeout: 20_000 });
  } finally {
    vi.useRealTimers();
  }
});

test('a list that cannot be synchronized is marked as failed; the others continue', async () => {
  const [broken, sound] = [await makeList(user), await makeList(user)];
  const sdk = await start();
  // one list no longer exists, but cannot be removed here
  disturb = (path) => (path.endsWith('multiple-lists/updated-at') ? json({ [sound.id]: { listElements: null } }) : undefined);
  // Makes the removal of the broken list fail: the response above does not name it, so the SDK
  // tries to remove it with its elements and runs into this error.
  vi.spyOn(sdk.components.resourceHandlers.LIST_ELEMENTS, 'set').mockImplementation((data, { listId }) => {
    if (listId === broken.id) throw new Error('Full');
    return data;
  });
  await Promise.all([broken, sound].map(({ id: listId }) => sdk.command('createListSynchronization', { listId })));
  await whenIdle(sdk);
  // The failed list must leave the queue. If it stayed, the timestamps would be requested again
  // without end.
  expect(sentTo('multiple-lists/updated-at').length).toBeLessThan(4);
  const failures = sdk.events.filter(({ name }) => name === 'syncStatusChanged').flatMap(({ syncStatus }) => syncStatus.failed);
  expect(failures).toContainEqual({ key: `list-${broken.id}`, listId: broken.id });
});

test('a list that the user can no longer access is removed with its offline copy', async () => {
  const list = await makeList(user);
  await list.add('Secret');
  const sdk = await start();
  await sdk.command('createListSynchronization', { listId: list.id });
  await whenIdle(sdk);
  sent.length = 0;
  // An empty object is a valid answer that does not name the list, and the SDK takes this as lost
  // access.
  disturb = (path) => (path === 'multiple-lists/updated-at' ? json({}) : undefined);
  await sdk.command('triggerListSynchronization', { listId: list.id });
  await whenIdle(sdk);

  expect(await recordOf(sdk, list)).toBeUndefined();
  expect(await entriesOf(sdk, list)).toBeUndefined();
  expect(sdk.events).toContainEqual(
    expect.objectContaining({ resource: 'LIST', changes: expect.objectContaining({ removed: expect.anything() }) }),
  );
  expect(sentTo('multiple-lists/updated-at')).toHaveLength(2);

  // the sign-in page of a public network does not remove any lists
  const other = await makeList(user);
  disturb = () => undefined;
  await sdk.command('createListSynchronization', { listId: other.id });
  await whenIdle(sdk);
  // The response has status 200 but is no JSON. It must count as a failed request, not as an
  // answer without lists, or the offline copy would be removed.
  disturb = () => new Response('<h1>Welcome to our café</h1>', { headers: { 'content-type': 'text/html' } });
  await sdk.command('triggerListSynchronization', { listId: other.id });
  await whenIdle(sdk);
  expect(await recordOf(sdk, other)).toMatchObject({ wasSynchronizedAtLeastOnce: true });
});

test('a list with a new generation is downloaded again, and the pages reload it', async () => {
  const list = await makeList(user);
  await list.add('Old');
  const sdk = await start();
  await sdk.command('createListSynchronization', { listId: list.id });
  await whenIdle(sdk);
  // An entry that exists only in the SDK. It can disappear only if the copy is cleared and not
  // merely updated.
  await sdk.components.inMemoryDb.update('LIST_ENTRY', { listId: list.id, uuid: 'ghost' }, { listId: list.id, uuid: 'ghost' });
  // Differs from the id of the server, which is what marks a new generation.
  await sdk.components.inMemoryDb.modify('LIST_SYNCHRONIZATION', { listId: list.id }, (record: object) => ({ ...record, syncId: 'old' }));
  await sdk.command('triggerListSynchronization', { listId: list.id });
  await whenIdle(sdk);
  expect(Object.values(await entriesOf(sdk, list)).map(({ displayString }) => displayString)).toEqual(['Old']);
  expect((await recordOf(sdk, list)).syncId).not.toBe('old');
  expect(sdk.events).toContainEqual(
    expect.objectContaining({ resource: 'LIST_ENTRIES', changes: expect.objectContaining({ reloadNeeded: true }) }),
  );
});

test('responses that arrive after an offline copy was removed or recreated are ignored', async () => {
  const list = await makeList(user);
  await list.add('First');
  const sdk = await start();
  let release = () => {};
  const isHeld = new Promise<void>((resolve) => {
    disturb = (path) => {
      // Only the first request for entries is held back. Requests for the recreated copy find a
      // count above one and reach the service.
      if (!path.endsWith('entries/sync') || sentTo('/entries/sync').length > 1) return undefined;
      resolve();
      return new Promise<void>((go) => {
        release = go;
      }).then(() =>
        json({ listEntries: [{ uuid: 'late', listId: list.id }], nextWatermark: { id: 999, updated_at: '2999-01-01T00:00:00.000Z' } }),
      ) as never;
    };
  });
  await sdk.command('createListSynchronization', { listId: list.id });
  await isHeld;
  await sdk.command('deleteListSynchronization', { listId: list.id });
  // The different filter shows below that the record belongs to the second copy and was not
  // overwritten by the first.
  await sdk.command('createListSynchronization', { listId: list.id, activitiesFilter: 0 });
  release();
  await whenIdle(sdk);
  expect(await recordOf(sdk, list)).toMatchObject({ activitiesFilter: 0, wasSynchronizedAtLeastOnce: true });
  expect(Object.values(await entriesOf(sdk, list)).map(({ displayString }) => displayString)).toEqual(['First']);
});

test('the offline copies match the requested lists and workspaces, also after a failure; disabled ones stay disabled', async () => {
  const [wanted, unwanted, switchedOff] = [await makeList(user), await makeList(user), await makeList(user)];
  const sdk = await start();
  const { inMemoryDb } = sdk.components;
  const ensure = (params: object) => sdk.command('ensureSynchronizations', params);
  const activeLists = () => Object.keys(inMemoryDb.getActiveListSynchronizations()).map(Number);
  await sdk.command('deactivateListSynchronization', { listId: switchedOff.id });
  // Invalid ids reject the whole request, and the checks below start without any new copies.
  await expect(ensure({ listIds: ['no number'] })).rejects.toBeTruthy();

  const both = { listIds: [unwanted.id, switchedOff.id], workspaceIds: [unwanted.workspaceId] };
  await ensure(both);
  await whenIdle(sdk);
  // The list that was deactivated stays off although it is requested here.
  expect(activeLists()).toEqual([unwanted.id]);
  expect(inMemoryDb.isWorkspaceAvailableOffline({ workspaceId: unwanted.workspaceId })).toBe(true);

  sent.length = 0;
  await ensure(both);
  // The copies already match, so repeating the same request must not reach the server.
  expect(sent).toEqual([]);
  // Names only one list. Copies that are not mentioned are removed, including that of the
  // workspace, which was left out.
  await ensure({ listIds: [wanted.id] });
  await whenIdle(sdk);
  expect(activeLists()).toEqual([wanted.id]);
  expect(await recordOf(sdk, wanted)).toMatchObject({ wasCreatedAutomatically: true, wasSynchronizedAtLeastOnce: true });
  expect(await sdk.command('getActiveWorkspaceSynchronizations')).toEqual({});

  // if the store rejects a single write, the lists are matched again later
  const timers = vi.spyOn(globalThis, 'setTimeout');
  // Only the first write fails; later ones reach the real method again.
  vi.spyOn(inMemoryDb, 'modify').mockRejectedValueOnce(new Error('No room'));
  await expect(ensure({ listIds: [wanted.id, unwanted.id] })).rejects.toMatchObject({ message: 'No room' });
  expect(activeLists()).toEqual([wanted.id]);
  // Finds the callback that was scheduled with a delay of 10,000 ms and calls it directly, so the
  // test need not wait ten seconds for the second attempt.
  const [tryAgain] = timers.mock.calls.findLast(([, delay]) => delay === 10_000)!;
  (tryAgain as () => void)();
  await vi.waitFor(() => expect(activeLists()).toEqual([wanted.id, unwanted.id]));
});

test.each(['is too long for an automatic copy', 'is no longer kept offline'])(
  'the first edit in a list that %s can be undone',
  async (reason) => {
    const list = await makeList(user);
    const entry = await list.add('Fern');
    const identifiers = { listId: list.id, uuid: entry.uuid };
    const sdk = await start();
    const { inMemoryDb, optimisticState } = sdk.components;
    // Looks at the state in memory only, without loading, because the test is about what remains
    // there after the copy is gone.
    const isHeld = () => Boolean(inMemoryDb.getData().entriesPerList[list.id]?.[entry.uuid]);
    await sdk.load('LIST_ELEMENTS', { listId: list.id });
    if (reason.startsWith('is too long')) {
      await sdk.load('LIST_ENTRIES', { listId: list.id });
      await vi.waitFor(() => expect(isHeld()).toBe(true), { timeout: 20_000 });
      // One entry more than the limit of 50,000. The copy was created automatically, so the run
      // deactivates it instead of downloading the list.
      disturb = (path) => (path === 'multiple-lists/updated-at' ? json({ [list.id]: { listEntryCount: 50_001 } }) : undefined);
      await sdk.command('ensureSynchronizations', { listIds: [list.id] });
      await whenIdle(sdk);
    } else {
      await sdk.command('createListSynchronization', { listId: list.id });
      await whenIdle(sdk);
      expect(inMemoryDb.isListAvailableOffline({ listId: list.id })).toBe(true);
      await sdk.command('deactivateListSynchronization', { listId: list.id });
    }
    // The two cases meet here: the list has no offline copy, but the entry is still in memory.
    // Without its former value, the change below could not be undone.
    expect([inMemoryDb.isListAvailableOffline({ listId: list.id }), isHeld()]).toEqual([false, true]);

    const change = uuid();
    await sdk.dispatch({ action: 'UPDATE_LIST_ENTRY', identifiers, payload: { [list.title]: 'Moss' }, uuid: change });
    await vi.waitFor(() => expect(optimisticState.isQueueEmpty()).toBe(true), { timeout: 20_000 });
    await sdk.command('revertAction', { uuid: change });
    // Asks the server and not the SDK, so the undo must have been sent and not only shown.
    await vi.waitFor(async () => expect(Object.keys(await list.byTitle())).toEqual(['Fern']), { timeout: 20_000 });
  },
);

test('a change of the activity filter of a workspace reloads all its activities, and keeps other data', async () => {
  const { workspaceId } = await makeList(user);
  const sdk = await start();
  const { inMemoryDb } = sdk.components;
  const create = async (activitiesFilter: number) => {
    await sdk.command('createWorkspaceSynchronization', { workspaceId, activitiesFilter });
    await whenIdle(sdk);
    return sdk.command('getWorkspaceSynchronization', { workspaceId });
  };
  const { created_at, nextViewWatermark } = await create(1);
  expect(nextViewWatermark).toBeTruthy();
  // there is nothing after this watermark, and only a new download would reset it
  const nextActivitiesWatermark = { id: 5, updated_at: '2999-05-02T00:00:00.000Z' };
  // Plants a watermark in the far future as a marker. It survives as long as the activities are
  // only continued and disappears when they are downloaded from the beginning.
  await inMemoryDb.modify('WORKSPACE_SYNCHRONIZATION', { workspaceId }, (record: object) => ({ ...record, nextActivitiesWatermark }));
  // The same filter again must not reset anything.
  expect(await create(1)).toMatchObject({ nextActivitiesWatermark, nextViewWatermark });
  const record = await create(0);
  // Only the activities start again: the creation time and the watermark of the views are those of
  // the first copy.
  expect(record).toMatchObject({ nextViewWatermark, created_at, wasSynchronizedAtLeastOnce: true });
  // Timestamps in this ISO format have the same order as text and as points in time, so comparing
  // the strings is enough.
  expect(record.nextActivitiesWatermark.updated_at < nextActivitiesWatermark.updated_at).toBe(true);
});

test('users that arrive with several lists at the same time are all stored', async () => {
  const sdk = await start();
  const { inMemoryDb } = sdk.components;
  const people = [101, 102, 103].map((id) => ({ id, name: `Person ${id}` }));
  // The three merges overlap. If each wrote back the users it had read at its start plus its own,
  // the last one would win and only one person would remain.
  await Promise.all(people.map((person) => mergePeople(inMemoryDb, { users: [person as any] })));
  expect(inMemoryDb.getData().users).toEqual(expect.arrayContaining(people));
});
