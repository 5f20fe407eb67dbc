/*
 * Checks how changes to list entries travel through the SDK: a dispatched action alters the
 * optimistic state at once, waits in a queue, and is then sent to the service or to a fake
 * `fetch`. Depending on the test, the entries held locally are compared with those on the server,
 * or with what a page could rebuild from the published events alone. Most setups follow one order:
 * start a service, create a list, log in, and call `hold` to fill the local database before the
 * first dispatch. Events gather in `sdk.events`, which tests empty before the step whose events
 * they examine.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { ask, makeList, startWith, type TestList, uuid } from '../../../service/testing';
import type { TestUser } from '../../../tests/fixtures/service';
import { enrichmentTypes } from '../../shared/constants/activities';
import { ELEMENT_CATEGORIES, type ListEntry } from '../../shared/records';
import type { ActionName } from '../../shared/sdkConstants';
import { renumberInPlace } from '../../shared/utils/entries/renumbering';
import { evaluateSubentryPathsForElement } from '../../shared/utils/entries/subentries';
import { makeStore, startSdk, type TestSdk } from '../testing';
import { brief, drawTree, formatEvents, holdLists, makeTree, uuidOf } from './entryRoutines/testing';

// the machine may be busy
vi.setConfig({ testTimeout: 60_000 });
/**
 * Retries the check until it stops throwing. The queue is sent in the background, so a comparison
 * with the server has to wait for it. One wait may last 20 seconds, which leaves room for several
 * within the 60 seconds of a test.
 */
const soon = (check: () => unknown) => vi.waitFor(check, { timeout: 20_000 });

/**
 * Holds what `afterEach` has to close, so that an SDK does not outlive a test that fails before
 * its own `close`. A test that closes its SDK itself leaves it in here, so `close` has to bear a
 * second call.
 */
const running: TestSdk[] = [];

beforeEach(() => {
  for (const method of ['info', 'debug', 'log', 'warn', 'error'] as const) vi.spyOn(console, method).mockImplementation(() => {});
});
afterEach(() => {
  // `splice(0)` returns the SDKs and empties the array in the same step, so the next test does not
  // close them again.
  for (const sdk of running.splice(0)) sdk.close();
  vi.restoreAllMocks();
});

/**
 * Tests have to use this instead of `startSdk`, since only an SDK registered here is closed after
 * a failure.
 */
function start(options: Parameters<typeof startSdk>[0]) {
  const sdk = startSdk(options);
  running.push(sdk);
  return sdk;
}

/** Sets the state as after a synchronization. */
async function hold({ components: { inMemoryDb } }: TestSdk, user: TestUser, { id, path, workspaceId }: TestList) {
  // Reads from the service directly, past the SDK, so that the stored data does not depend on the
  // code under test.
  const get = async (url: string) => (await user.request('GET', `/api/v1/${url}`)).body;
  await inMemoryDb.update('WORKSPACES_WITH_LISTS', {}, [{ ...(await get(`workspaces/${workspaceId}`)), lists: [await get(path)] }]);
  // Marks the list as synchronized although no entries are stored. That is right for an empty
  // list. If entries already exist on the server, the test has to store them as `LIST_ENTRIES`
  // itself.
  await inMemoryDb.update('LIST_SYNCHRONIZATION', { listId: id }, { listId: id, wasSynchronizedAtLeastOnce: true });
  await inMemoryDb.update('LIST_ELEMENTS', { listId: id }, await get(`${path}/elements`));
}

test('the optimistic state of a change equals the state on the server', async () => {
  const [service, ada] = await startWith('Ada');
  const list = await makeList(ada, [{ name: 'Parts', elementcategory: 18 }]);
  const sdk = start({ url: service.url });
  await sdk.command('loginViaToken', { token: ada.token });
  await hold(sdk, ada, list);

  const parts = list.byName.Parts.uuid;
  const [a, b, c, d, e, f, g] = Array.from({ length: 7 }, uuid);
  const listOnly = { listId: list.id };
  const ids = (entryUuid: string) => ({ ...listOnly, uuid: entryUuid });
  const entry = (entryUuid: string, text: string) => ({ ...ids(entryUuid), [list.title]: text });
  const wrappers = [{ entry: entry(f, 'F') }, { entry: entry(g, 'G'), targetDepth: 2 }];
  // The depth counts ancestors: behind F, a child of A, depth 1 makes the entry another child of
  // A, while depth 0 puts it at the top level.
  const move = (behind: string, targetDepth: number) => ({ beforeAnchorAllId: behind, elementAllId: parts, targetDepth, connected: false });

  /** Returns the entries by uuid. The positions of new subentries in the manual order are only known to the server. */
  const view = (entries: any[], { withPlaces }: { withPlaces: boolean }) =>
    Object.fromEntries(
      entries.map((seen) => [
        seen.uuid,
        {
          title: [seen.displayString, seen[list.title]],
          isRemoved: Boolean(seen.deprecated_at),
          children: seen[`${parts}_references`] ?? [],
          tree: ['parents', 'path', 'connected'].map((suffix) => seen[`${parts}_${suffix}`]),
          ...(withPlaces && { places: [seen.sortOrder, seen[`${parts}_sortOrder`]] }),
        },
      ]),
    );
  const { optimisticState } = sdk.components;
  // Has to be a function, since each step needs the entries as they are at that moment, both
  // before and after the response.
  const shown = () => Object.values(optimisticState.getData().entriesPerList[list.id]);

  // The steps build on one another, so their order matters. C can only move behind F once the bulk
  // step has created F, and E, created under A, is later listed in the references of B. A new step
  // has to fit the tree that the earlier ones leave behind.
  for (const [action, identifiers, payload] of [
    ['CREATE_LIST_ENTRY', ids(a), entry(a, 'A')],
    ['CREATE_LIST_ENTRY', ids(b), entry(b, 'B')],
    ['CREATE_LIST_ENTRIES_BULK', listOnly, { entries: [entry(c, 'C'), entry(d, 'D')] }],
    ['CREATE_SUBENTRY', ids(a), { subentry: entry(e, 'E'), listElementUuid: parts }],
    ['CREATE_SUBENTRIES_BULK', ids(a), { subentryWrappers: wrappers, listElementUuid: parts, beforeAnchorUuid: null }],
    ['UPDATE_LIST_ENTRY', ids(b), { [list.title]: '**New** B', [`${list.title}Type`]: 'markdown' }],
    ['REORDER_LIST_ENTRY', ids(d), { beforeAnchorUuid: a }],
    ['UPDATE_PATH_OF_LIST_ENTRY', ids(c), move(f, 1)],
    ['UPDATE_PATH_OF_LIST_ENTRY', ids(f), move(a, 0)],
    ['UPDATE_LIST_ENTRY', ids(b), { [`${parts}_references`]: [e, d] }],
    ['DEPRECATE_LIST_ENTRY', ids(a), { deprecated_at: new Date() }],
    ['RESTORE_LIST_ENTRY', ids(a)],
    ['DEPRECATE_LIST_ENTRIES', listOnly, { listEntryUuids: [b] }],
    ['RESTORE_LIST_ENTRIES', listOnly, { listEntryUuids: [b] }],
    ['SAVE_VOLATILE_LIST_SORT_ORDER', listOnly, { orderBy: { column: 'displayString', direction: 'desc' } }],
    ['DEPRECATE_LIST_ENTRY', ids(d), { deprecated_at: new Date() }],
    ['DELETE_LIST_ENTRY', ids(d)],
  ] as [string, object, any?][]) {
    await sdk.dispatch({ action, identifiers, payload });
    // Has to be taken before the wait below. Afterwards the response may already have replaced the
    // optimistic values, and the comparison would prove nothing about them.
    const atOnce = view(shown(), { withPlaces: false });
    await soon(() => expect(optimisticState.isQueueEmpty()).toBe(true));
    const stored = await list.all();
    // The action stands on both sides only so that a failure shows which step of the table caused
    // it.
    expect([action, atOnce]).toEqual([action, view(stored, { withPlaces: false })]);
    // After the response, the local state has to match in the manual positions too, which were
    // left out of the first comparison.
    expect([action, view(shown(), { withPlaces: true })]).toEqual([action, view(stored, { withPlaces: true })]);
  }
  // The SDK goes first, so that it is not still running when its service disappears.
  sdk.close();
  await service.close();
});

test('an undo of one of several removals also publishes the new paths of other entries', async () => {
  // Apart from two lookups, each request fails as it does in a browser without a connection. The
  // removals therefore stay unsent, and the undo has to work on the local state alone.
  const sdk = start({
    async fetch(url) {
      if (/elementcategories|backgrounds/.test(String(url))) return Response.json(ELEMENT_CATEGORIES);
      throw new TypeError('Failed to fetch');
    },
  });
  const { inMemoryDb, optimisticState } = sdk.components;
  const { workspacesWithLists, elementsPerList, entriesPerList } = holdLists({ entries: makeTree('1,2,3,4') });
  await inMemoryDb.update('WORKSPACES_WITH_LISTS', {}, workspacesWithLists);
  await inMemoryDb.update('LIST_ELEMENTS', { listId: 1 }, elementsPerList?.[1]);
  await inMemoryDb.update('LIST_ENTRIES', { listId: 1 }, entriesPerList?.[1]);

  // The `uuid` beside the identifiers names the change, not the entry. `revertAction` needs it
  // below to pick one of the two removals.
  const remove = (id: number) => ({
    action: 'DEPRECATE_LIST_ENTRY',
    identifiers: { listId: 1, uuid: uuidOf(id) },
    uuid: `removal of ${id}`,
  });
  for (const id of [1, 2]) await sdk.dispatch({ ...remove(id), payload: { deprecated_at: new Date() } });
  expect(drawTree(optimisticState.getData())).toBe('3,4');
  // both values are recomputed in one step
  await inMemoryDb.update('LIST_ENTRY', { listId: 1, uuid: uuidOf(4) }, entriesPerList?.[1][uuidOf(4)]);

  // Setting the length empties the array in place, so the SDK keeps adding to the same one. Only
  // the events of the undo remain to be checked.
  sdk.events.length = 0;
  await sdk.command('revertAction', { uuid: 'removal of 1' });
  // Entry 2 stays away, since only the first of the two removals is undone.
  expect(drawTree(optimisticState.getData())).toBe('1,3,4');
  const changes = sdk.events.filter(({ name }) => name === 'resourceChanged') as any[];
  expect(formatEvents(changes)).toEqual(['added 1', 'changed 3,4']);
  // With 1 back in first place, 3 and 4 move on from places one and two to two and three, hence
  // the paths 000002 and 000003.
  expect(changes[1].changes.changed.map(brief)).toMatchObject([{ Subentries_path: '000002' }, { Subentries_path: '000003' }]);
});

test('the response to a new entry does not overwrite what the user has typed since', async () => {
  const [service, ada] = await startWith('Ada');
  const list = await makeList(ada, [{ name: 'Parts', elementcategory: 18 }]);
  // the clock of the device is behind, so the response seems to be newer than the text
  const fetchFromFuture: typeof fetch = async (...request) => {
    const response = await fetch(...request);
    // Turns a year such as 2030 into 3030, which makes the response newer than any local change.
    // An empty body has to become null, because `Response` refuses even an empty string for a
    // status such as 204. The old response serves as the options and passes on its status and
    // headers.
    return new Response((await response.text()).replaceAll('"updated_at":"2', '"updated_at":"3') || null, response);
  };
  const sdk = start({ url: service.url, fetch: fetchFromFuture });
  await sdk.command('loginViaToken', { token: ada.token });
  await hold(sdk, ada, list);
  const [parent, child, other] = Array.from({ length: 3 }, uuid);
  const listId = list.id;
  const entry = (id: string) => ({ uuid: id, listId, [list.title]: 'New' });
  const change = (action: string, identifiers: object, payload: object) =>
    sdk.dispatch({ action, identifiers: { listId, ...identifiers }, payload });

  // The two entries that are renamed later are created in different ways, as a subentry and in
  // bulk, because each response has to be kept from overwriting the text. Nothing waits for the
  // queue before the renaming, so the responses may arrive after it.
  await change('CREATE_LIST_ENTRY', { uuid: parent }, entry(parent));
  await change('CREATE_SUBENTRY', { uuid: parent }, { subentry: entry(child), listElementUuid: list.byName.Parts.uuid });
  await change('CREATE_LIST_ENTRIES_BULK', {}, { entries: [entry(other)] });
  for (const id of [child, other]) await change('UPDATE_LIST_ENTRY', { uuid: id }, { [list.title]: 'Written' });
  await soon(() => expect(sdk.components.optimisticState.isQueueEmpty()).toBe(true));
  // The parent is never renamed and keeps 'New', so exactly one 'New' is left beside the two
  // written titles.
  await soon(async () =>
    expect((await list.all()).map(({ displayString }) => displayString).sort()).toEqual(['New', 'Written', 'Written']),
  );

  // Joins the lists of each change set into one sequence in the order of publication. Values
  // without a `uuid` can be among them, hence the optional access below.
  const told = sdk.events.flatMap(({ changes }: any) => Object.values(changes ?? {}).flat()) as any[];
  for (const id of [child, other]) {
    const titles = told.filter((seen) => seen?.uuid === id).map(({ displayString }) => displayString);
    // Also guards the next check: without 'Written', `indexOf` would give -1 and `slice(-1)` would
    // look at the last title only.
    expect(titles).toContain('Written');
    // The sequence New, Written, Written passes, while New, Written, New fails, even if a later
    // event corrected it.
    expect(titles.slice(titles.indexOf('Written'))).not.toContain('New');
  }
  sdk.close();
  await service.close();
});

test('publishes the consequences of a change even if the next change is already waiting', async () => {
  const [service, ada] = await startWith('Ada');
  const list = await makeList(ada, [
    { name: 'Hours', elementcategory: 2 },
    { name: 'Paid', elementcategory: 5 },
    { name: 'Parts', elementcategory: 18 },
    { name: 'Total', elementcategory: 17, elementData: { formula: 'sum({Parts:Hours})' } },
  ]);
  const keyOf = (name: string, suffix: string) => `${list.byName[name].uuid}_${suffix}`;
  // The part has to exist first, since the whole refers to its uuid.
  const part = await list.add('Part');
  const whole = await list.add('Whole', { [keyOf('Parts', 'references')]: [part.uuid] });
  const sdk = start({ url: service.url });
  await sdk.command('loginViaToken', { token: ada.token });
  await hold(sdk, ada, list);
  const { inMemoryDb, optimisticState } = sdk.components;
  // These entries were made on the server before the SDK held the list, and `hold` does not store
  // entries.
  await inMemoryDb.update('LIST_ENTRIES', { listId: list.id }, await list.all());

  const change = (payload: object) =>
    sdk.dispatch({ action: 'UPDATE_LIST_ENTRY', identifiers: { listId: list.id, uuid: part.uuid }, payload });
  // Both changes are dispatched without awaiting the first, so the second is already waiting while
  // the first is handled. The formula uses only Hours, so the new total follows from the first
  // change and must not get lost because of the second.
  await Promise.all([change({ [keyOf('Hours', 'number')]: 5 }), change({ [keyOf('Paid', 'checked')]: true })]);
  await soon(() => expect(optimisticState.isQueueEmpty()).toBe(true));
  await soon(() => {
    // Collected inside the check, so that every retry also sees the events that have arrived in
    // the meantime.
    const told = sdk.events.flatMap(({ changes }: any) => Object.values(changes ?? {}).flat()) as any[];
    // The last published version counts. Part is the only subentry and has 5 hours, so the total
    // of Whole is 5.
    expect(told.findLast((entry) => entry?.uuid === whole.uuid)?.[keyOf('Total', 'value')]).toBe(5);
  });
  sdk.close();
  await service.close();
});

test('a comment uploads each of its files once, also after a failure and a restart', async () => {
  // Shared by both SDKs below. It stands for the storage that survives a restart, from which the
  // second one takes over the queue.
  const store = makeStore();
  const uploads: string[] = [];
  let comment: any;
  let isSecondRefused = true;
  const fetch: typeof globalThis.fetch = async (href, { method, body } = {}) => {
    const url = String(href);
    if (url.endsWith('/alive')) return Response.json({});
    // Answers every read with the same single record. The comparison is case-sensitive, so only
    // requests sent with 'post' in lower case get past this line.
    if (method !== 'post') return Response.json([{ id: 1 }]);
    if (url.includes('lists/1/files')) {
      const name = String((body as FormData).get('uuid'));
      // Returns before the name is recorded, so `uploads` lists accepted files only.
      if (name === 'f2' && isSecondRefused) return Response.json({ error: { code: 'S1', message: 'Not now' } }, { status: 500 });
      uploads.push(name);
      // The id shows the order of acceptance: 10, 20, 30. If f1 were uploaded twice, the later
      // files would get higher ids and the last check would fail.
      return Response.json({ id: uploads.length * 10 });
    }
    // Any other post is taken for the comment itself. Its body is kept, so that the test can see
    // which file ids were sent along.
    comment = JSON.parse(body as string);
    return Response.json({ ...comment, id: 1, listId: 1 });
  };

  const first = start({ store, fetch });
  const { inMemoryDb, optimisticState } = first.components;
  await inMemoryDb.update('CURRENT_USER', {}, { id: 7 });
  await inMemoryDb.update('WORKSPACES_WITH_LISTS', {}, [{ id: 1, lists: [{ id: 1, workspaceId: 1 }] }]);
  const enrichments = ['f1', 'f2', 'f3'].map((fileUUID) => ({
    uuid: `e-${fileUUID}`,
    type: enrichmentTypes.FILE,
    fileUUID,
    fileBlob: new File([fileUUID], `${fileUUID}.txt`),
  }));
  const identifiers = { listId: 1, uuid: uuid() };
  // comments with files are sent like this by the page
  await optimisticState.dispatch({
    action: 'CREATE_LIST_COMMENT',
    identifiers,
    payload: { message: 'Look', created_at: new Date(), enrichments },
    manualErrorHandling: true,
    priority: -1,
  });
  const storedQueue = () => first.components.tavrinIndexedDB.keyValueStore.getItem('tavrin-offline-storage-queue') as Promise<any>;
  // Looks at the stored queue rather than the one in memory, because only what has been stored by
  // the time of closing is there for the second SDK.
  await soon(async () => expect((await storedQueue())[0].error).toMatchObject({ code: 'S1' }));
  // The second file was refused, so the third has not been tried, and the comment has not been
  // sent without its files.
  expect([uploads, comment]).toEqual([['f1'], undefined]);
  first.close();

  isSecondRefused = false;
  const second = start({ store, fetch });
  // The stored queue has to be loaded first. Before that, an empty queue would not show that
  // anything was sent.
  await second.components.optimisticState.initialLoad;
  await soon(() => expect(second.components.optimisticState.isQueueEmpty()).toBe(true));
  // f1 appears once, although its upload was accepted by the first SDK and the comment was only
  // finished by the second.
  expect(uploads).toEqual(['f1', 'f2', 'f3']);
  expect(comment.enrichments.map(({ fileId }: any) => fileId)).toEqual([10, 20, 30]);
});

test('a tree that is created in a transaction keeps the order that the user sees', async () => {
  const [service, ada] = await startWith('Ada');
  const list = await makeList(ada, [{ name: 'Parts', elementcategory: 18 }]);
  const sdk = start({ url: service.url });
  await sdk.command('loginViaToken', { token: ada.token });
  await hold(sdk, ada, list);
  const parts = list.byName.Parts.uuid;
  const [a, b, c, d] = Array.from({ length: 4 }, uuid);
  const { transactionId } = await sdk.command('beginTransaction');
  // Both actions carry the uuid of A: first as the entry to create, then as the parent of the new
  // subentries.
  const dispatch = (action: string, payload: object) =>
    sdk.dispatch({ action, identifiers: { listId: list.id, uuid: a }, payload, transactionId });

  await dispatch('CREATE_LIST_ENTRY', { [list.title]: 'A' });
  const subentryWrappers = [
    // the first one becomes a direct child regardless of its depth, and the others are positioned relative to it
    { entry: { uuid: b }, targetDepth: 5 },
    { entry: { uuid: c }, targetDepth: 3 },
    { entry: { uuid: d } },
  ];
  await dispatch('CREATE_SUBENTRIES_BULK', { subentryWrappers, listElementUuid: parts });
  const parentsIn = (entries: any[]) => Object.fromEntries(entries.map((entry) => [entry.uuid, entry[`${parts}_parents`]]));
  const { optimisticState } = sdk.components;
  // Has to be read before the commit, as it is the order that the user sees while the transaction
  // is still open.
  const shown = parentsIn(Object.values(optimisticState.getData().entriesPerList[list.id]));
  await sdk.command('commitTransaction', { transactionId });
  await soon(() => expect(optimisticState.isQueueEmpty()).toBe(true));

  // B asks for depth 5 but lands directly under A. C asks for 3 and gets 2, one level below B. D
  // has no depth and becomes a child of A.
  expect(shown).toEqual({ [a]: [], [b]: [a], [c]: [a, b], [d]: [a] });
  expect(parentsIn(await list.all())).toEqual(shown);
  sdk.close();
  await service.close();
});

test('a page that follows a tree only needs the new paths to update its entries', async () => {
  const [service, ada] = await startWith('Ada');
  const list = await makeList(ada, [{ name: 'Parts', elementcategory: 18 }]);
  const sdk = start({ url: service.url });
  await sdk.command('loginViaToken', { token: ada.token });
  await hold(sdk, ada, list);

  const parts = list.byName.Parts.uuid;
  const listId = list.id;
  const make = (text: string) => ({ listId, uuid: uuid(), [list.title]: text, [`${parts}_connected`]: true });
  const top = Array.from({ length: 130 }, (_, index) => make(`Top ${index}`));
  const [first, below, lowest] = ['First', 'Below', 'Lowest'].map(make);
  const dispatch = (action: ActionName, { uuid: entryUuid }: { uuid: string }, payload: object) =>
    sdk.dispatch({ action, identifiers: { listId, uuid: entryUuid }, payload });
  await sdk.dispatch({ action: 'CREATE_LIST_ENTRIES_BULK', identifiers: { listId }, payload: { entries: top } });
  await dispatch('CREATE_SUBENTRY', top[9], { subentry: below, listElementUuid: parts });
  await dispatch('CREATE_SUBENTRY', below, { subentry: lowest, listElementUuid: parts });

  const live = (): ListEntry[] =>
    Object.values<ListEntry>(sdk.components.optimisticState.getData().entriesPerList[listId]).filter((entry) => !entry.deprecated_at);
  // Plays the part of the page's own copy. Without the clone, changes made in place to the state
  // would reach it too, and the comparison would pass without any events.
  const held = new Map(structuredClone(live()).map((entry) => [entry.uuid, entry]));
  await sdk.command('followTree', { listId });
  sdk.events.length = 0;

  const toTop = { beforeAnchorAllId: null, elementAllId: parts, targetDepth: 0, connected: true };
  // Place -1 lies before the other top entries, so this one change shifts the paths of all 130.
  await dispatch('CREATE_LIST_ENTRY', first, { ...first, [`${parts}_sortOrder`]: -1 });
  await dispatch('UPDATE_PATH_OF_LIST_ENTRY', top[129], toTop);
  // Behind `top[0]` at depth 1 means as its child. The next step then removes that parent.
  await dispatch('UPDATE_PATH_OF_LIST_ENTRY', top[128], { ...toTop, beforeAnchorAllId: top[0].uuid, targetDepth: 1 });
  await dispatch('DEPRECATE_LIST_ENTRY', top[0], { deprecated_at: new Date().toISOString() });

  const changeSets = sdk.events.filter(({ resource }) => resource === 'LIST_ENTRIES').map(({ changes }) => changes);
  for (const { added = [], changed = [], removed = [], renumbered } of changeSets) {
    // Renumbering comes first, because the whole entries of the same set already bring their final
    // paths and must not be shifted once more.
    if (renumbered) renumberInPlace(held.values(), renumbered);
    for (const entry of [...added, ...changed]) held.set(entry.uuid, entry);
    for (const entry of removed) held.delete(entry.uuid);
  }
  const places = (entries: Iterable<any>) =>
    Object.fromEntries([...entries].map((entry) => [entry.uuid, [entry[`${parts}_path`], entry[`${parts}_parents`]]]));
  // Entries that are marked as deprecated may still be held by the page, while `live` leaves them
  // out, so they are filtered here as well.
  expect(places([...held.values()].filter((entry) => !entry.deprecated_at))).toEqual(places(live()));
  // Several of the steps shift more than a hundred paths. Fewer than 30 whole entries in total
  // shows that those shifts were sent as renumberings.
  expect(changeSets.flatMap(({ added = [], changed = [] }) => [...added, ...changed]).length).toBeLessThan(30);

  await sdk.command('followTree', { listId, isOver: true });
  sdk.events.length = 0;
  await dispatch('UPDATE_PATH_OF_LIST_ENTRY', top[127], toTop);
  // Once the page has stopped following, a similar move to the top publishes the shifted entries
  // in full again. This also shows that the low number above was due to `followTree`.
  expect(sdk.events.flatMap(({ changes }) => changes?.changed ?? []).length).toBeGreaterThan(100);
});

test('a page that follows a tree receives many changes even if another page has already loaded them', async () => {
  const [service, ada] = await startWith('Ada');
  const list = await makeList(ada, [{ name: 'Parts', elementcategory: 18 }]);
  const listId = list.id;
  const entries = Array.from({ length: 130 }, () => ({ uuid: uuid() }));
  await ask(ada, 'POST', `${list.path}/entries-bulk`, entries);
  const sdk = start({ url: service.url });
  await sdk.command('loginViaToken', { token: ada.token });
  await sdk.load('LIST_ELEMENTS', { listId });
  const read = () => sdk.load('LIST_ENTRIES', { listId }, { limit: 200 });
  await read();
  await sdk.command('followTree', { listId });

  // Taken before the first change on the server, so that the update below covers every one of
  // them.
  const fromDate = new Date().toISOString();
  for (const entry of entries) await ask(ada, 'PUT', `${list.path}/entries/${entry.uuid}`, { [list.title]: 'Changed' });
  // Stands for the other page: it brings the new titles into the SDK before the following page
  // asks for them. An update that published only differences from the loaded state would now find
  // none.
  await read();
  sdk.events.length = 0;
  await sdk.command('updateRecentlyChangedResourcesOfList', { listId, fromDate });
  const changed = sdk.events.flatMap(({ resource, changes }) => (resource === 'LIST_ENTRIES' && changes?.changed) || []);
  expect(changed.filter((entry) => entry[list.title] === 'Changed')).toHaveLength(130);
});

test('undoing the removal of a subentry restores it at its place, with all its descendants', async () => {
  const [service, ada] = await startWith('Ada');
  const list = await makeList(ada, [{ name: 'Parts', elementcategory: 18 }]);
  const sdk = start({ url: service.url });
  await sdk.command('loginViaToken', { token: ada.token });
  await hold(sdk, ada, list);
  const parts = list.byName.Parts.uuid;
  const listId = list.id;
  const [a, b, c, d, e] = ['A', 'B', 'C', 'D', 'E'].map((text) => ({ listId, uuid: uuid(), [list.title]: text }));
  // The last parameter names the change itself. Only the removal passes its own, because it is
  // undone by that name later.
  const dispatch = (action: ActionName, entry: { uuid: string }, payload: object, id = uuid()) =>
    sdk.dispatch({ uuid: id, action, identifiers: { listId, uuid: entry.uuid }, payload });
  await dispatch('CREATE_LIST_ENTRY', a, { ...a, [`${parts}_connected`]: true });
  for (const child of [d, c, b]) await dispatch('CREATE_SUBENTRY', a, { subentry: child, listElementUuid: parts });
  await dispatch('CREATE_SUBENTRY', c, { subentry: e, listElementUuid: parts });
  const isSent = () => soon(() => expect(sdk.components.optimisticState.isQueueEmpty()).toBe(true));
  // Writes the live entries in the order of their paths, with one dash for each ancestor. E, below
  // C and A, becomes '--E', so one string shows both order and depth.
  const namesInTree = (entries: any[]) =>
    entries
      .filter((entry) => !entry.deprecated_at)
      .sort((one, other) => (one[`${parts}_path`] < other[`${parts}_path`] ? -1 : 1))
      .map((entry) => '-'.repeat(entry[`${parts}_parents`].length) + entry[list.title])
      .join(' ');
  const shown = () => namesInTree(Object.values(sdk.components.optimisticState.getData().entriesPerList[listId]));
  await isSent();
  const before = shown();

  const removal = uuid();
  await dispatch('DEPRECATE_LIST_ENTRY', c, { deprecated_at: new Date().toISOString() }, removal);
  await isSent();
  expect(shown()).not.toContain('C');
  await sdk.command('revertAction', { uuid: removal });
  // Checked before the queue is sent: the undo has to restore place and descendants locally,
  // without help from the server. The check after `isSent` then covers both sides.
  expect(shown()).toBe(before);
  await isSent();
  expect([shown(), namesInTree(await list.all())]).toEqual([before, before]);
  // Makes sure that the comparison was worth something: all five entries were visible before the
  // removal, so none can be missing from both sides unnoticed.
  expect(before.split(' ')).toHaveLength(5);
});

test('publishes a new entry at its place first, and then the new paths of the entries after it', async () => {
  const [service, ada] = await startWith('Ada');
  const list = await makeList(ada, [{ name: 'Parts', elementcategory: 18 }]);
  const sdk = start({ url: service.url });
  await sdk.command('loginViaToken', { token: ada.token });
  await hold(sdk, ada, list);

  const parts = list.byName.Parts.uuid;
  const listId = list.id;
  const make = (place: number) => ({ listId, uuid: uuid(), [`${parts}_connected`]: true, [`${parts}_sortOrder`]: place });
  const top = Array.from({ length: 250 }, (_, index) => make(index + 1));
  const below = { listId, uuid: uuid() };
  await sdk.dispatch({ action: 'CREATE_LIST_ENTRIES_BULK', identifiers: { listId }, payload: { entries: top } });
  await sdk.dispatch({
    action: 'CREATE_SUBENTRY',
    identifiers: { listId, uuid: top[99].uuid },
    payload: { subentry: below, listElementUuid: parts },
  });
  await soon(() => expect(sdk.components.optimisticState.isQueueEmpty()).toBe(true));
  const shown = new Map<string, any>(Object.entries(structuredClone(sdk.components.optimisticState.getData().entriesPerList[listId])));
  await sdk.command('followTree', { listId });
  // The subentry belongs to the 100th top entry and therefore follows it directly, at index 100.
  const order = [...top.slice(0, 100), below, ...top.slice(100)].map((entry) => entry.uuid);

  // Pairs a manual position with the expected index. Place 100.5 lies between the entries 100 and
  // 101: two new first entries, 100 top entries and one subentry precede it, which gives index
  // 103.
  for (const [place, index] of [
    [-1, 0],
    [-2, 0],
    [100.5, 103],
  ]) {
    sdk.events.length = 0;
    const added = make(place);
    order.splice(index, 0, added.uuid);
    await sdk.dispatch({ action: 'CREATE_LIST_ENTRY', identifiers: { listId, uuid: added.uuid }, payload: added });
    const changeSets = sdk.events.flatMap(({ resource, changes }) => (resource === 'LIST_ENTRIES' && changes ? changes : []));
    // The new entry has to arrive alone in the first set, so that a page can show it before the
    // many other paths are renumbered.
    expect(changeSets[0].added).toMatchObject([{ uuid: added.uuid }]);
    expect(changeSets[1].renumbered).toBeTruthy();
    for (const { added: arrived = [], changed = [], renumbered } of changeSets) {
      if (renumbered) renumberInPlace(shown.values(), renumbered);
      for (const entry of [...arrived, ...changed]) shown.set(entry.uuid, structuredClone(entry));
      // Until the renumbering arrives, the new entry may share its path with the entry that it
      // displaces. The manual position then decides: 100.5 comes before 101.
      const inOrder = [...shown.values()].sort((one, other) => {
        if (one[`${parts}_path`] !== other[`${parts}_path`]) return one[`${parts}_path`] < other[`${parts}_path`] ? -1 : 1;
        return one[`${parts}_sortOrder`] - other[`${parts}_sortOrder`];
      });
      // Checked after every single set, since a page draws each of them and must not show a wrong
      // order in between.
      expect(inOrder.map((entry) => entry.uuid)).toEqual(order);
    }
    // At the end no two entries may share a path, so the order no longer rests on the manual
    // positions.
    expect(new Set([...shown.values()].map((entry) => entry[`${parts}_path`])).size).toBe(order.length);
  }
});

test('new first entries between other changes of a long tree leave consistent paths', async () => {
  const [service, ada] = await startWith('Ada');
  const list = await makeList(ada, [{ name: 'Parts', elementcategory: 18 }]);
  const sdk = start({ url: service.url });
  await sdk.command('loginViaToken', { token: ada.token });
  await hold(sdk, ada, list);
  const parts = list.byName.Parts.uuid;
  const listId = list.id;
  const make = (place: number) => ({ listId, uuid: uuid(), [`${parts}_connected`]: true, [`${parts}_sortOrder`]: place });
  const dispatch = (action: ActionName, entryUuid: string, payload: object) =>
    sdk.dispatch({ action, identifiers: { listId, uuid: entryUuid }, payload });
  const top = Array.from({ length: 150 }, (_, index) => make(index + 1));
  await sdk.dispatch({ action: 'CREATE_LIST_ENTRIES_BULK', identifiers: { listId }, payload: { entries: top } });

  const getPlaces = (entries: any[]) =>
    Object.fromEntries(
      entries
        .filter((entry) => !entry.deprecated_at)
        .map((entry) => [entry.uuid, [entry[`${parts}_path`], entry[`${parts}_parents`], entry[`${parts}_connected`]]]),
    );
  // The first four each go before everything added so far, 50.5 falls between two existing
  // entries, and -6 goes to the front again after the other changes.
  const added = [-1, -2, -3, -4, 50.5, -6].map(make);
  const addToTree = (index: number) => dispatch('CREATE_LIST_ENTRY', added[index].uuid, added[index]);
  const toTop = { beforeAnchorAllId: null, elementAllId: parts, targetDepth: 0, connected: true };
  // Functions, so that each change is dispatched only when its turn comes. Later steps need
  // earlier ones: `added[0]` gets a subentry before it is moved below `top[9]`, and `added[2]` is
  // removed after it was added.
  const steps = [
    () => addToTree(0),
    () => dispatch('CREATE_SUBENTRY', added[0].uuid, { subentry: { listId, uuid: uuid() }, listElementUuid: parts }),
    () => addToTree(1),
    () => dispatch('UPDATE_LIST_ENTRY', top[3].uuid, { [list.title]: 'Renamed' }),
    () => addToTree(2),
    () => dispatch('UPDATE_PATH_OF_LIST_ENTRY', added[0].uuid, { ...toTop, beforeAnchorAllId: top[9].uuid, targetDepth: 1 }),
    () => addToTree(3),
    () => dispatch('DEPRECATE_LIST_ENTRY', added[2].uuid, { deprecated_at: new Date().toISOString() }),
    () => addToTree(4),
    () => addToTree(5),
  ];
  for (const step of steps) {
    await step();
    // The evaluation below writes into the entries, so it has to work on a copy and not on the
    // state of the SDK.
    const shown = structuredClone(sdk.components.optimisticState.getData().entriesPerList[listId]);
    // Cloned once more because `getPlaces` passes on the arrays of parents themselves. If the
    // evaluation changed one in place, the earlier values would change with it.
    const before = getPlaces(Object.values(structuredClone(shown)));
    const live = Object.fromEntries(Object.entries<any>(shown).filter(([, entry]) => !entry.deprecated_at));
    // Computes the paths again from the live entries, including the top level. If the result
    // equals what the SDK had, its step-by-step updates have left nothing outdated.
    evaluateSubentryPathsForElement({
      listElement: { uuid: parts },
      listEntriesByUuid: live,
      // The evaluation reports changed entries here, but the test compares the places themselves
      // and needs no such list.
      markListEntryAsUpdated() {},
      topLevelOrderWasAffected: true,
    });
    expect(before).toEqual(getPlaces(Object.values(live)));
  }
  await soon(() => expect(sdk.components.optimisticState.isQueueEmpty()).toBe(true));
  await soon(async () =>
    expect(getPlaces(Object.values(sdk.components.optimisticState.getData().entriesPerList[listId]))).toEqual(getPlaces(await list.all())),
  );
});
