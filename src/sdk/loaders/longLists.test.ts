/*
 * Exercises how an SDK serves a long list while its stored entries are still being read, right
 * after a download, offline, and while changes are queued. The set-up fills the list on a test
 * service and lets one SDK copy it into a store that later SDKs are started on. Service, list and
 * store are shared, so changes made by one test remain for the next. The first test has to stay
 * first, because it uses the SDK of the set-up, which is closed after it. A gate holds back the
 * stored entries, so a test can tell which answers came without them.
 */
import { afterAll, afterEach, beforeAll, expect, onTestFinished, test, vi } from 'vitest';
import { ask, makeList, startWith, type TestList, uuid } from '../../../service/testing';
import type { TestService, TestUser } from '../../../tests/fixtures/service';
import type { ListEntry, ValueColumns } from '../../shared/records';
import { toExcerpts } from '../../shared/utils/views/valueColumns';
import type { SeenEvent } from '../testing';
import { makeStore, startSdk, type TestSdk } from '../testing';

const COUNT = 2100;
/**
 * Passed to each SDK that `start` creates, which is why later tests need neither log in nor copy
 * the list again.
 */
const store = makeStore();
const running: TestSdk[] = [];
let service: TestService;
let ada: TestUser;
let list: TestList;
let downloading: ReturnType<typeof start>;
let removedBeforeCopy: ListEntry;

/** Starts an SDK in which loading entries from the store only ends when `finishReading` is called. */
function start({ pretendToBeOffline = false } = {}) {
  const sdk = startSdk({ store, url: service.url, globals: { pretendToBeOffline } });
  running.push(sdk);
  const { tavrinIndexedDB } = sdk.components;
  // Taken before the replacement below, which calls it without its object, so it must not depend
  // on `this`.
  const { getAllFor } = tavrinIndexedDB;
  let finishReading = () => {};
  // The executor runs at once, so `finishReading` already holds the real resolver when `start`
  // returns.
  const gate = new Promise<void>((resolve) => (finishReading = resolve));
  const readEntries = vi.fn();
  // The records are read first and only handed over late, so they show the store as it was before
  // the gate opened. Records of other kinds pass without waiting.
  tavrinIndexedDB.getAllFor = async (descriptor, key) => {
    const records: any[] = await getAllFor(descriptor, key);
    if (descriptor.name !== 'listEntries') return records;
    readEntries();
    return gate.then(() => records);
  };
  // The limit cuts only the page: `filteredTotal` still counts all matches, and ordering by id
  // keeps the same two entries in front.
  const loadPage = (filter?: object): Promise<{ listEntries: ListEntry[]; filteredTotal: number }> =>
    sdk.load('GLOBAL_ENTRIES', {}, { sources: [{ listId: list.id, filter, orderBy: [{ column: 'id' }] }], limit: 2 });
  const rename = ({ uuid: entryUuid }: ListEntry, title: string) =>
    sdk.dispatch({ action: 'UPDATE_LIST_ENTRY', identifiers: { listId: list.id, uuid: entryUuid }, payload: { [list.title]: title } });
  return { sdk, finishReading, readEntries, loadPage, rename };
}

beforeAll(async () => {
  // Errors are left out of this list, so they still show up in the test output.
  for (const method of ['log', 'info', 'debug', 'warn'] as const) vi.spyOn(console, method).mockImplementation(() => {});
  [service, ada] = await startWith('Ada');
  list = await makeList(ada);
  const listId = list.id;
  // Titles run from `Entry 0` to `Entry 2099`; the restart test relies on the last one.
  const entries = Array.from({ length: COUNT }, (_, index) => ({ uuid: uuid(), [list.title]: `Entry ${index}` }));
  await ask(ada, 'POST', `${list.path}/entries-bulk`, entries);

  downloading = start();
  const { sdk } = downloading;
  await sdk.command('loginViaToken', { token: ada.token });
  await sdk.command('syncAllUserResources');
  // Loaded while it exists and deleted before the copy is made, so the SDK has seen an entry that
  // the copy must not contain. The totals below would be 2101 if it were still counted.
  removedBeforeCopy = await sdk.load('LIST_ENTRY', { listId, uuid: (await list.add('Removed')).uuid });
  await ask(ada, 'DELETE', `${list.path}/entries/${removedBeforeCopy.uuid}`);
  // Waits until the clock has passed the newest `updated_at`, so the copy starts strictly later
  // than that change.
  await vi.waitFor(async () => expect(Date.now()).toBeGreaterThan(Date.parse((await list.all()).at(-1).updated_at)));
  await sdk.command('createListSynchronization', { listId });
  await sdk.event(({ synchronization }) => synchronization?.wasSynchronizedAtLeastOnce);
}, 120_000);
afterEach(() => {
  // `splice(0)` empties the array while handing out its contents, so no SDK is carried over to the
  // next test. The restart test closes one itself, so `close` is called on that one twice.
  for (const sdk of running.splice(0)) sdk.close();
});
afterAll(() => service.close());

test('entries that were just downloaded are not read from the store, and a cached result is updated after a change', async () => {
  const { loadPage, rename, readEntries } = downloading;
  const named = { AND: { TERMS: [{ elementId: list.byName.Title.id, modus: 'contains', text: 'renamed' }] } };
  const { listEntries, filteredTotal } = await loadPage();
  // The filtered load finds nothing yet, but it leaves a result that has to be brought up to date:
  // the same filter must give 1 after the rename.
  expect([filteredTotal, (await loadPage(named)).filteredTotal]).toEqual([COUNT, 0]);
  await rename(listEntries[1], 'Renamed');
  expect((await loadPage(named)).filteredTotal).toBe(1);
  // The gate of this SDK is never opened, so the answers above cannot have waited for stored
  // entries.
  expect(readEntries).not.toHaveBeenCalled();
  // The SDK is closed after this test; a rename still queued by then would stay in the shared
  // store and affect later tests.
  await vi.waitFor(() => expect(downloading.sdk.components.optimisticState.isQueueEmpty()).toBe(true));
});

test('fields, the first page and an edit do not wait for the stored entries, which do not overwrite the edit', async () => {
  const { sdk, loadPage, rename, readEntries, finishReading } = start();
  const { inMemoryDb, optimisticState } = sdk.components;
  expect(await sdk.load('LIST_ELEMENTS', { listId: list.id })).not.toEqual([]);
  const [first] = (await loadPage()).listEntries;
  await vi.waitFor(() => expect(readEntries).toHaveBeenCalled(), { timeout: 20_000 });
  // The stored records have been read by now and wait at the gate with the title from before this
  // edit.
  expect(await rename(first, 'Edited meanwhile')).toMatchObject({ displayString: 'Edited meanwhile' });
  await vi.waitFor(() => expect(inMemoryDb.getData().entriesPerList[list.id][first.uuid].displayString).toBe('Edited meanwhile'));

  finishReading();
  // Without this wait the page could be loaded before the old records have arrived, and would not
  // show whether they replaced the edit.
  await optimisticState.ensureListStateIsLoaded({ listId: list.id });
  // The empty object accepts any second entry but still requires a page of exactly two.
  expect(await loadPage()).toMatchObject({ filteredTotal: COUNT, listEntries: [{ displayString: 'Edited meanwhile' }, {}] });
});

test('changes of other users are published while the stored entries are being read', async () => {
  const { sdk, loadPage, readEntries } = start();
  await loadPage();
  await vi.waitFor(() => expect(readEntries).toHaveBeenCalled(), { timeout: 20_000 });
  const { uuid: changed } = (await list.all()).at(-5);
  // Goes straight to the service, so the SDK can learn of it only by synchronizing.
  await ask(ada, 'PUT', `${list.path}/entries/${changed}`, { [list.title]: 'From elsewhere' });
  await sdk.command('triggerListSynchronization', { listId: list.id });
  const isPublished = ({ changes }: SeenEvent) => changes?.changed?.some((entry: any) => entry[list.title] === 'From elsewhere');
  await sdk.event(isPublished);
  // The gate is still closed, which proves that the change was published before the stored entries
  // were in memory.
  expect(sdk.components.inMemoryDb.areEntriesLoaded({ listId: list.id })).toBe(false);
});

test('the values for a chart are the same from the server and from the offline copy, and the server is preferred', async () => {
  const loadValues = ({ sdk }: ReturnType<typeof start>): Promise<{ columns: ValueColumns[] }> =>
    sdk.load('GLOBAL_ENTRIES', {}, { sources: [{ listId: list.id, valueKeys: [list.title] }], limit: 50_000 }, 'loadColumns');
  const [online, offline] = [start(), start({ pretendToBeOffline: true })];
  const { columns } = await loadValues(online);
  // Checked before anything opens the gate: with a copy in the store, the values still came
  // without reading it.
  expect(online.readEntries).not.toHaveBeenCalled();
  const excerpts = toExcerpts(columns);
  expect(excerpts).toHaveLength(COUNT);
  expect(Object.keys(excerpts[0])).toEqual(['listId', 'uuid', 'sortOrder', list.title]);

  // The offline SDK has no other source than the store, so its gate must be open before the values
  // can arrive.
  offline.finishReading();
  expect((await loadValues(offline)).columns).toEqual(columns);
});

test('offline, the first page waits for the store', async () => {
  const { loadPage, finishReading } = start({ pretendToBeOffline: true });
  const page = loadPage();
  // Opened only after the page was requested; an answer given without the stored entries would
  // miss the total of 2100.
  finishReading();
  expect((await page).filteredTotal).toBe(COUNT);
});

/** Delays changes of entries on their way to the server until `finish` is called. */
function holdChanges() {
  // The real function has to be taken before the spy is installed, or the mock would call itself
  // endlessly.
  const { fetch } = globalThis;
  let finish = () => {};
  const gate = new Promise<void>((resolve) => (finish = resolve));
  const send = vi.fn();
  const spy = vi.spyOn(globalThis, 'fetch').mockImplementation(async (url, options) => {
    if (options?.method?.toUpperCase() === 'PUT') {
      // Called before the wait, so a test can tell that a change has left the SDK but not reached
      // the server.
      send();
      await gate;
    }
    return fetch(url, options);
  });
  // Registers with the running test, so `holdChanges` can only be called inside one.
  onTestFinished(() => spy.mockRestore());
  return { send, finish };
}

test('a filtered page that is requested while a change is being saved is loaded from the server right after it', async () => {
  const { sdk, loadPage, rename } = start();
  const { send, finish } = holdChanges();
  const [first]: ListEntry[] = await sdk.load('LIST_ENTRIES', { listId: list.id }, { limit: 1 });
  await rename(first, 'Just saved');
  const found = loadPage({ AND: { TERMS: [{ elementId: list.byName.Title.id, modus: 'contains', text: 'just saved' }] } });
  await vi.waitFor(() => expect(send).toHaveBeenCalled());
  // Until now the server knew only the old title and would have found nothing, so a total of 1
  // shows that the page was fetched after the change went through.
  finish();
  expect(await found).toMatchObject({ filteredTotal: 1, listEntries: [{ displayString: 'Just saved' }] });
});

test('while changed values are queued, also after a restart, pages and counts are loaded from the server, but not while a new entry is queued', async () => {
  const changes = holdChanges();
  const identifiers = { listId: list.id };
  const load = ({ sdk }: ReturnType<typeof start>, skip: number): Promise<ListEntry[]> =>
    sdk.load('LIST_ENTRIES', identifiers, { skip, limit: 2 });
  const former = start();
  const [first] = await load(former, 0);
  await former.rename(first, 'Waiting');
  // The server still has the old title because the PUT is held, so `Waiting` must come from the
  // queued change laid over its answer.
  expect(await load(former, 0)).toMatchObject([{ displayString: 'Waiting' }, {}]);
  former.sdk.close();

  const restarted = start();
  const { sdk, finishReading } = restarted;
  // The queue left by the closed SDK has to be back before loading, or the page could show the old
  // title.
  await sdk.components.optimisticState.initialLoad;
  expect(await load(restarted, 0)).toMatchObject([{ displayString: 'Waiting' }, {}]);
  // Skipping 2099 of 2100 entries leaves one, `Entry 2099`.
  expect(await load(restarted, COUNT - 1)).toMatchObject([{ displayString: `Entry ${COUNT - 1}` }]);
  expect(await sdk.load('LIST_ENTRIES', identifiers, { filter: null }, 'count')).toMatchObject({ total: COUNT });

  const created = { listId: list.id, uuid: uuid() };
  await sdk.dispatch({ action: 'CREATE_LIST_ENTRY', identifiers: created, payload: { ...created, [list.title]: 'New' } });
  // The server has just 2100 entries, so skipping that many leaves only the queued one. This page
  // needs the stored entries, hence the gate is opened while it is pending.
  const end = load(restarted, COUNT);
  setTimeout(finishReading, 200);
  expect(await end).toMatchObject([{ displayString: 'New' }]);
  changes.finish();
});
