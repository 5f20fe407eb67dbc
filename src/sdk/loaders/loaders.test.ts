/*
 * Runs the loaders in a whole SDK whose `fetch` is replaced, and checks what they return and which
 * requests they send. A test passes the values that the SDK already holds to `start`, puts the
 * server's responses into `answers`, and calls `ask`, which turns errors into plain values. A path
 * without an answer fails like a lost connection, so a result that still arrives comes from local
 * data. List 1 has an offline copy and list 2 has none, which is why many tests ask the same
 * question for both. The variables below are shared by the tests and set again before each one.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { CODES, ELEMENT_CATEGORIES } from '../../shared/records';
import { categoryOf, makeElement, makeEntry, makeUuid, oneElementOfEachType } from '../../shared/testing/listFixture';
import { makeStore, startSdk, type TestSdk } from '../testing';

/** A value in the SDK's state before the test: kind, identifiers, value. */
type Holding = [kind: string, identifiers: object, value: unknown];

const running: TestSdk[] = [];
/**
 * The requests in the order they were sent, without the connection check and the two paths that
 * are answered by default. An empty array therefore proves that a result was found locally.
 */
let asked: string[];
/** The responses by path. For all other paths there is no connection. */
let answers: Record<string, unknown>;
/**
 * Whether the connection check succeeds. It is separate from `answers`, so a test can have a
 * server that is reachable but does not answer a certain path.
 */
let isAlive: boolean;

beforeEach(() => {
  for (const method of ['log', 'info', 'debug', 'warn', 'error'] as const) vi.spyOn(console, method).mockImplementation(() => {});
  asked = [];
  isAlive = true;
  answers = { elementcategories: ELEMENT_CATEGORIES, backgrounds: [{ id: 1 }] };
});
afterEach(() => {
  // `splice(0)` empties the array as it hands out the instances, so none is closed again after the
  // next test.
  for (const sdk of running.splice(0)) sdk.close();
  vi.restoreAllMocks();
});

/**
 * Starts an SDK and fills its state. Pass the store of an earlier instance to imitate a restart:
 * whatever that instance stored is there again, with no holdings needed.
 */
async function start(holdings: Holding[], store = makeStore()) {
  const sdk = startSdk({
    store,
    fetch: async (url, { method = 'get' } = {}) => {
      const path = String(url).replace('http://127.0.0.1:9/api/v1/', '');
      if (path.includes('/alive')) return isAlive ? new Response(null, { status: 204 }) : Response.error();
      if (!(path in { elementcategories: 1, backgrounds: 1 })) asked.push(method === 'get' ? path : `${method} ${path}`);
      // `fetch` itself rejects with a `TypeError` when there is no connection. Its message is what
      // `ask` returns if a loader has nothing local to fall back on.
      if (!(path in answers)) throw new TypeError('Failed to fetch');
      // The answer is looked up when the request arrives, and it may be a promise. A test can thus
      // hold a response back, and an answer that is replaced later has no effect on a request
      // already under way.
      return Response.json(await answers[path]);
    },
  });
  running.push(sdk);
  // One after the other, because later holdings can build on earlier ones, such as a single list
  // on the workspaces with their lists.
  for (const [kind, identifiers, value] of holdings) await sdk.components.inMemoryDb.update(kind, identifiers, value);
  // Returns the code of an error, or its message if it has no code, so that failures can be
  // compared like results.
  const ask = (resource: string, identifiers: object, params?: object, name?: string) =>
    sdk.load(resource, identifiers, params, name).catch((error) => error.code ?? error.message);
  return { sdk, ask };
}

const list = (id: number, changes = {}) => ({
  id,
  workspaceId: 1,
  name: `List ${id}`,
  visibility: CODES.listVisibilityTypes.LIST_MEMBERS,
  ...changes,
});
/**
 * Spread into a record to mark it as removed. Such records stay in the state, and the tests check
 * where they are left out and where they can still be found.
 */
const removed = { deprecated_at: '2024-01-01T00:00:00.000Z' };
/** List 1 is available offline, list 2 is not. */
const twoLists: Holding[] = [
  ['CURRENT_USER', {}, { id: 7, fullname: 'Ada' }],
  ['WORKSPACES_WITH_LISTS', {}, [{ id: 1, lists: [list(1), list(2)] }]],
  [
    'LIST_SYNCHRONIZATION',
    { listId: 1 },
    { listId: 1, wasSynchronizedAtLeastOnce: true, activitiesFilter: CODES.activityFilters.COMMENTS },
  ],
];
const idsOf = (records: { id: number }[]) => records.map(({ id }) => id);

test('the view to open: the similar one, one of the requested type, or the one used last', async () => {
  // Each short id is the number of the next view: view 16 has the short id "17". An id given as a
  // number and the same digits given as a text therefore lead to different views. The negative
  // sort order puts higher ids first.
  const view = (id: number, type: number, changes = {}) => ({
    id,
    uuid: makeUuid(id),
    shortId: `${id + 1}`,
    listId: 1,
    type,
    sortOrder: -id,
    ...changes,
  });
  // Types 1, 1 and 3 are in use. The only view of type 4 is removed, so a request for that type
  // has to end at another view.
  const views = [view(16, 1), view(17, 1), view(18, 3), view(19, 4, removed)];
  const store = makeStore();
  const { sdk, ask } = await start([...twoLists, ['VIEWS', { listId: 1 }, views]], store);
  const path = 'users/me/lists/1/views/preferred';
  const pick = async (params: object) => (await ask('VIEWS', { listId: 1 }, params, 'loadPreferred')).id;

  expect(idsOf(await ask('VIEWS', { listId: 1 }))).toEqual([18, 17, 16]);
  expect(await pick({ viewType: 3 })).toBe(18);
  expect(await pick({ viewType: 2 })).toBe(18);
  expect(await pick({ viewType: 4 })).toBe(18);
  expect(await pick({ similarViewAllId: 17 })).toBe(17);
  // as a text it is the short id of another view
  expect(await pick({ similarViewAllId: '17' })).toBe(16);
  // With `any`, the view that was picked last is opened again, here 16 from the line before,
  // although 18 comes first in the order.
  expect(await pick({ viewType: 'any' })).toBe(16);
  // Type 2 was requested above as well and led to view 18. With `autoCreatePreferredViewType`, the
  // answer of the server is used instead.
  answers[`${path}?viewType=2&autoCreatePreferredViewType=true`] = view(20, 2);
  expect(await pick({ viewType: 2, autoCreatePreferredViewType: true })).toBe(20);
  // another user has just created this view, so it is not loaded yet
  answers[`${path}?similarViewAllId=new`] = view(21, 1, { shortId: 'new' });
  expect(await pick({ similarViewAllId: 'new' })).toBe(21);
  // The view from the response was added to the local ones, so the list of views now contains it
  // without another answer from the server.
  expect(idsOf(await ask('VIEWS', { listId: 1 }))).toContain(21);
  // a page may have loaded the other views already
  expect(sdk.events.filter(({ resource }) => resource === 'VIEWS')).toMatchObject([{ changes: { added: [{ id: 21 }] } }]);
  // The server answers with view 18, which is already held and is not the one asked for. The
  // result is 21, the view that was picked last.
  answers[`${path}?similarViewAllId=gone`] = view(18, 3);
  expect(await pick({ similarViewAllId: 'gone' })).toBe(21);

  // for lists that are not available offline, the last view is remembered as well, even after a restart
  answers['users/me/lists/2/views/preferred?viewType=any'] = view(30, 1, { listId: 2 });
  expect(await ask('VIEWS', { listId: 2 }, { viewType: 'any' }, 'loadPreferred')).toMatchObject({ id: 30 });
  await sdk.components.inMemoryDb.update('GROUPS', {}, []);
  sdk.close();
  // The second instance gets no holdings. What it knows about view 30 can only come from the store
  // that both instances share.
  const next = await start([], store);
  // The requests of the first instance would otherwise be part of the comparison below.
  asked = [];
  expect(await next.ask('VIEWS', { listId: 2 }, { viewType: 'any' }, 'loadPreferred')).toBe('Failed to fetch');
  // the table has the type 0, which must not be treated as missing
  await next.ask('VIEWS', { listId: 2 }, { viewType: 0 }, 'loadPreferred');
  // For `any`, the request names the remembered view 30 as the similar one. For a certain type it
  // names none, and the 0 is still part of the address.
  expect(asked).toEqual([
    `users/me/lists/2/views/preferred?viewType=any&similarViewAllId=${makeUuid(30)}`,
    'users/me/lists/2/views/preferred?viewType=0',
  ]);
});

test('entries: requests those that are not available offline', async () => {
  // Entry 12 has the short id "13", which is also the id of the next entry, so the type of the
  // given id decides which of the two is meant. Entry 14 is removed.
  const entries = [makeEntry(12, { shortId: '13' }), makeEntry(13, { shortId: 'b' }), makeEntry(14, { shortId: 'c', ...removed })];
  const { ask } = await start([
    ...twoLists,
    ['LIST_ELEMENTS', { listId: 1 }, oneElementOfEachType],
    ['LIST_ENTRIES', { listId: 1 }, entries],
  ]);
  const load = (name: string, params: object, listId = 1) => ask('LIST_ENTRIES', { listId }, params, name);
  const one = async (listEntryAllId: unknown) => (await load('loadEntryUsingAllId', { listEntryAllId })).id;

  // The numbers 12 and 13 are ids, the text "13" is the short id of entry 12, and the last one is
  // the uuid of entry 13.
  expect(await Promise.all([12, 13, '13', makeUuid(1013)].map(one))).toEqual([12, 13, 12, 13]);
  expect(idsOf(await load('load', { allowDeprecated: true, onlyDeprecated: true, loadFromCache: true }))).toEqual([14]);
  // A removed entry, an existing one, an unknown one, and the existing one again. The result keeps
  // the duplicate and leaves out the other two: [13, 13].
  const uuids = [makeUuid(1014), makeUuid(1013), makeUuid(99), makeUuid(1013)];
  expect(idsOf(await load('loadViaUUID', { uuids }))).toEqual([13, 13]);
  expect(asked).toEqual([]);

  // No held entry has the short id "12", as the entry with the id 12 is called "13". The server is
  // asked, and its entry 40 is returned.
  answers['lists/1/entries/12'] = makeEntry(40, { shortId: '12' });
  expect(await one('12')).toBe(40);
  // The same parameters as above, but without `loadFromCache`. For removed entries, the offline
  // copy of the list is then not enough and the server is asked.
  answers['lists/1/entries/filter'] = [entries[2]];
  expect(idsOf(await load('load', { allowDeprecated: true, onlyDeprecated: true }))).toEqual([14]);
  // The uuids are sent in the given order, including the duplicate. The answer is entry 12, which
  // none of the uuids belongs to, so the result can only come from the server.
  const query = uuids.map((uuid) => `uuids=${uuid}&`).join('');
  answers[`lists/1/entriesViaUUIDs?${query}allowDeprecated=true`] = [entries[0]];
  expect(idsOf(await load('loadViaUUID', { uuids, allowDeprecated: true }))).toEqual([12]);

  // a new entry has no id by which the server could find it
  const filter = { AND: { TERMS: [{ elementId: categoryOf('Number').id, modus: CODES.filterTermModi.GREATER_OR_EQUAL, numberFrom: 1 }] } };
  // Entries 1 and 3 match the filter "at least 1", entry 2 has no number. Entry 3 has no id, like
  // one that was not saved yet.
  const given = [makeEntry(1, { Number_number: 1 }), makeEntry(2), { ...makeEntry(3, { Number_number: 1 }), id: undefined }];
  // The fields of list 1 are held, so the filter is applied locally, where an entry without an id
  // can be checked as well.
  expect(await load('applyFilter', { listEntries: given, filter })).toEqual([given[0], given[2]]);
  // The server names entry 2, which the filter would not let through locally. That makes it
  // visible whose decision counts for list 2.
  answers['lists/2/filter/listEntryIds'] = [2];
  expect(await load('applyFilter', { listEntries: given, filter }, 2)).toEqual([given[1]]);
  expect(await load('applyFilter', { listEntries: given }, 2)).toEqual(given);
  // Finds values with which a new entry passes the filter. For "at least 1" it is the limit
  // itself, 1.
  expect(await load('tryToMatchFilter', { listEntry: {}, filter })).toEqual({ [`${makeElement('Number').uuid}_number`]: 1 });
  expect(await load('load', { limit: 'all' })).toContain('limit is not of type number');
  // Two different failures: the field exists but is a number field, or there is no field with that
  // id.
  expect(await load('loadForKanbanView', { elementIdX: categoryOf('Number').id })).toBe('C1');
  expect(await load('loadForKanbanView', { elementIdX: 404 })).toBe('C2');
});

test('entries of several lists: from the offline copies, or all from the server', async () => {
  const elements = oneElementOfEachType;
  // The ids follow from the list and the position: list 1 with the places 3, 1, 2 gives the
  // entries 10, 11 and 12. Ordered by place they are 11, 12, 10. The number field repeats the
  // place, so that it can be used in a filter.
  const entriesOf = (listId: number, ...places: number[]) =>
    places.map((sortOrder, index) => makeEntry(listId * 10 + index, { listId, sortOrder, Number_number: sortOrder }));
  const { ask } = await start([
    ...twoLists,
    ['LIST_ELEMENTS', { listId: 1 }, elements],
    ['LIST_ENTRIES', { listId: 1 }, [...entriesOf(1, 3, 1, 2), makeEntry(19, removed)]],
  ]);
  const load = (params: object) => ask('GLOBAL_ENTRIES', {}, params);
  const orderBy = [{ column: 'sortOrder', direction: 'asc' }];
  const source = { listId: 1, orderBy, filter: {} };

  expect(await load({ sources: [] })).toEqual({ filteredTotal: 0, listEntries: [] });
  // The total is counted before the page is cut out: three entries, without the removed 19.
  // Skipping one of 11, 12, 10 and taking one leaves 12.
  const { filteredTotal, listEntries } = await load({ sources: [source], skip: 1, limit: 1 });
  expect([filteredTotal, idsOf(listEntries)]).toEqual([3, [12]]);
  const filter = { AND: { TERMS: [{ elementId: categoryOf('Number').id, modus: CODES.filterTermModi.GREATER_OR_EQUAL, numberFrom: 2 }] } };
  expect(idsOf((await load({ sources: [{ ...source, filter }] })).listEntries)).toEqual([12, 10]);
  expect(asked).toEqual([]);

  answers['users/me/entries'] = { filteredTotal: 1, listEntries: [makeEntry(20, { listId: 2 })] };
  // One list without an offline copy is enough for the whole request to go to the server. The
  // entries of list 1 are not mixed into its answer.
  expect(idsOf((await load({ sources: [source, { listId: 2, orderBy }] })).listEntries)).toEqual([20]);
  const range = { start: '2026-01-01T00:00:00.000Z', end: '2026-02-01T00:00:00.000Z' };
  // The only source is hidden, so the result is empty and no request is sent, as the comparison
  // below shows.
  const hidden = { sources: [{ listId: 1, dateElementId: 1, visible: false }], range };
  expect((await ask('GLOBAL_ENTRIES', {}, hidden, 'loadForCalendarView')).listEntries).toEqual([]);
  expect(asked).toEqual(['post users/me/entries']);
});

test('a search in several lists: those of the edition, also if not available offline, and only the latest search', async () => {
  // The tag tells which edition a list belongs to. List 3 has a different one from the others and
  // is found only when the search covers all of them.
  const tagged = (id: number, appType: string) => list(id, { resourceTags: [{ appType, tag: 'list' }] });
  const heldLists = [1, 2, 3, 4];
  const { sdk, ask } = await start([
    ['CURRENT_USER', {}, { id: 7, fullname: 'Ada' }],
    [
      'WORKSPACES_WITH_LISTS',
      {},
      [{ id: 1, lists: [tagged(1, 'fendra'), tagged(2, 'fendra'), tagged(3, 'corvano'), tagged(4, 'fendra')] }],
    ],
    ...heldLists.flatMap((listId): Holding[] => [
      [
        'LIST_SYNCHRONIZATION',
        { listId },
        { listId, wasSynchronizedAtLeastOnce: listId !== 4, ...(listId === 4 && { deactivated_at: removed.deprecated_at }) },
      ],
      ['LIST_ELEMENTS', { listId }, oneElementOfEachType.map((element) => ({ ...element, listId }))],
      ['LIST_ENTRIES', { listId }, [makeEntry(listId, { listId, displayString: `milk ${listId}` })]],
    ]),
  ]);
  // The local entries are searched with `loadFromCache`, but the server is still asked for list 4,
  // which was never synchronized. As long as there is no answer, the search returns what it found
  // locally.
  const search = (params: object) => ask('GLOBAL_ENTRIES', {}, { query: 'milk', loadFromCache: true, ...params }, 'search');

  expect(idsOf((await search({})).listEntries)).toEqual([1, 2]);
  // Now list 3 is included, and as a preferred list it comes before the others.
  expect(idsOf((await search({ searchInAllApps: true, preferredListIds: [3] })).listEntries)).toEqual([3, 1, 2]);
  // Both searches have the same key, so the second one aborts the first. The error of the first is
  // returned as a text by `ask`.
  const [older, newer] = await Promise.all([search({ abortKey: 'a' }), search({ abortKey: 'a' })]);
  expect([older, idsOf(newer.listEntries)]).toEqual(['loadGlobalSearchResultsFromCache was aborted.', [1, 2]]);
  expect(await search({ query: undefined })).toContain('query');
  // only the server has the entries of the list that is not available offline
  expect(asked.map((url) => [url.split('?')[0], new URLSearchParams(url.split('?')[1]).getAll('listIds')])).toEqual(
    asked.map(() => ['entries/search', ['4']]),
  );
  // The request has a long query string, so its recorded form serves as the key. This works
  // because an equal search sends an equal request.
  answers[asked[0]] = {
    listEntries: [makeEntry(4, { listId: 4, displayString: 'milk' })],
    listElements: oneElementOfEachType.map((element) => ({ ...element, listId: 4 })),
  };
  // Entries from the server and local ones are put into one order. Entry 4, whose text is exactly
  // the query, comes before "milk 1" and "milk 2".
  expect(idsOf((await search({})).listEntries)).toEqual([4, 1, 2]);
  // a connection can be lost without an error
  answers[asked[0]] = new Promise(() => {});
  // The request never ends, so the search can only return once the failing connection check shows
  // that the server cannot be reached.
  isAlive = false;
  expect(idsOf((await search({})).listEntries)).toEqual([1, 2]);
  isAlive = true;
  sdk.components.connectionChecker.checkConnection();
  // The last case needs the SDK to be online again. Otherwise it would test a search without a
  // connection.
  await vi.waitFor(() => expect(sdk.components.connectionChecker.isOnline()).toBe(true));
  // an error must not look like an empty result
  answers = {};
  expect(await search({ listIds: [4] })).toBe('Failed to fetch');
});

test('data of a list, from its offline copy and from earlier responses', async () => {
  const filter = (id: number, name: string, changes = {}) => ({ listId: 1, id, uuid: makeUuid(id), name, ...changes });
  // Files have no holding of their own here. They are part of the entries, in the value of a file
  // field.
  const filesOf = (id: number) => ({ Files_filesData: [{ id, listId: 2, fileName: 'plan' }] });
  const { ask } = await start([
    ...twoLists,
    ['LIST_FILTERS', { listId: 1 }, [filter(1, 'b'), filter(2, 'A'), filter(4, 'a'), filter(3, 'a'), filter(5, 'c', removed)]],
    ['RECURRENCE_RULES', { listId: 1 }, [3, 2, 1].map((id) => ({ listId: 1, id, ...(id === 1 && removed) }))],
    ['LIST_ELEMENTS', { listId: 2 }, oneElementOfEachType],
    ['LIST_ENTRIES', { listId: 2 }, [makeEntry(1), makeEntry(2, { ...filesOf(8), ...removed })]],
  ]);
  // Ordered by name regardless of upper and lower case, and by id for equal names: "A" (2), "a"
  // (3), "a" (4), "b" (1). The removed filter 5 is left out, but the next line still finds it by
  // its uuid.
  expect(idsOf(await ask('LIST_FILTERS', { listId: 1 }))).toEqual([2, 3, 4, 1]);
  expect(await ask('LIST_FILTER', { listId: 1, uuid: makeUuid(5) })).toMatchObject({ name: 'c' });
  expect(idsOf(await ask('RECURRENCE_RULES', { listId: 1 }))).toEqual([2, 3]);
  expect(await ask('RECURRENCE_RULE', { listId: 1, id: 3 })).toEqual({ listId: 1, id: 3 });
  // The file belongs to a removed entry of a list without an offline copy. It is found all the
  // same, because that entry is held.
  expect(await ask('LIST_FILE', { listId: 2, id: 8 })).toMatchObject({ fileName: 'plan' });
  expect(asked).toEqual([]);

  // Ids are compared with their type: the text "8" does not match the file 8, so the server is
  // asked.
  expect(await ask('LIST_FILE', { listId: 2, id: '8' })).toBe('Failed to fetch');
  answers['lists/2/filters/x'] = filter(9, 'x');
  expect(await ask('LIST_FILTER', { listId: 2, uuid: 'x' })).toMatchObject({ id: 9 });
  delete answers['lists/2/filters/x'];
  // The response was stored under the uuid of filter 9, not under the requested "x". A repeated
  // request for "x" finds nothing, while the list of filters contains the stored one.
  expect(await ask('LIST_FILTER', { listId: 2, uuid: 'x' })).toBe('Failed to fetch');
  expect(idsOf(await ask('LIST_FILTERS', { listId: 2 }))).toEqual([9]);
  // a view knows only the id of its filter
  answers['lists/1/filters/6'] = filter(6, 'd');
  expect(await ask('LIST_FILTER', { listId: 1, uuid: '6' })).toMatchObject({ name: 'd' });
  // There is no answer for this uuid. The filter is found because the request by id has stored it.
  expect(await ask('LIST_FILTER', { listId: 1, uuid: makeUuid(6) })).toMatchObject({ name: 'd' });

  // all sort orders are stored, even if the requested one is missing
  answers['lists/2/category-sort-orders'] = [{ elementId: 6, sortedCategoryIds: [[1]] }];
  // The response has an order for field 6 and none for field 5, which leads to an error and not to
  // an empty result.
  expect(await ask('CATEGORY_SORT_ORDER', { listId: 2, elementId: 5 })).toBe('C2');
  expect(await ask('CATEGORY_SORT_ORDER', { listId: 2, elementId: 6 })).toMatchObject({ sortedCategoryIds: [[1]] });
});

test('fields and their types', async () => {
  // The order of the array differs from the sort order, which shows whether a result was sorted.
  // The third field is removed.
  const elements = [
    makeElement('Number', { sortOrder: 2 }),
    makeElement('Date', { sortOrder: 1 }),
    makeElement('Link', { sortOrder: 3, ...removed }),
  ];
  const { ask } = await start([...twoLists, ['LIST_ELEMENTS', { listId: 1 }, elements]]);
  expect((await ask('ELEMENTCATEGORIES', {}))[7]).toEqual({
    ...ELEMENT_CATEGORIES[7],
    translateId: 'ELEMENTCATEGORIES.CREATED_AT',
    explanationTranslateId: 'ELEMENTCATEGORIES_EXPLANATIONS.CREATED_AT',
  });
  // Sorted by `sortOrder`, date before number, and without the removed link field.
  expect(await ask('LIST_ELEMENTS', { listId: 1 })).toEqual([elements[1], elements[0]]);
  expect(await ask('LIST_ELEMENT', { listId: 1, uuid: elements[0].uuid })).toEqual(elements[0]);
  expect(await ask('LIST_ELEMENT', { listId: 1, uuid: elements[2].uuid })).toBe('C2');
  expect(asked).toEqual([]);

  answers['lists/2/elements'] = elements;
  // A response is returned as it arrived, with its order and the removed field. The stored copy,
  // read below without a connection, is sorted and has no removed fields.
  expect(await ask('LIST_ELEMENTS', { listId: 2 })).toEqual(elements);
  delete answers['lists/2/elements'];
  expect(await ask('LIST_ELEMENTS', { listId: 2 })).toEqual([elements[1], elements[0]]);
});

test('keeps a field that is added while the fields are loading', async () => {
  const [title, price] = [makeElement('Textfield', { sortOrder: 1 }), makeElement('Number', { sortOrder: 2 })];
  const { sdk, ask } = await start([...twoLists, ['LIST_ELEMENTS', { listId: 2 }, [title]]]);
  let respond = (_elements: object[]) => {};
  // The function given to a promise runs at once, so `respond` is already replaced when the loader
  // sends its request.
  answers['lists/2/elements'] = new Promise((resolve) => (respond = resolve));
  const loading = ask('LIST_ELEMENTS', { listId: 2 });
  // The request has to be under way before the field is added. Otherwise the loader would not meet
  // a change during loading.
  await vi.waitFor(() => expect(asked).toHaveLength(1));
  await sdk.components.inMemoryDb.update('LIST_ELEMENT', { listId: 2, uuid: price.uuid }, price);
  // Only later requests get this answer. The pending one still receives the older response, in
  // which the new field is missing.
  answers['lists/2/elements'] = [title, price];
  respond([title]);
  expect(await loading).toEqual([title, price]);
});

test('activities of an entry, a list and a workspace', async () => {
  // List 1 stores just its comments, as set in `twoLists`, and the workspace below has no such
  // restriction. This decides which questions can be answered locally.
  const { LIST, LIST_ENTRY, WORKSPACE } = CODES.activityCreatedIn;
  const { COMMENT, UPDATED_AT } = CODES.activityTypes;
  const at = (day: number) => `2024-03-0${day}T00:00:00.000Z`;
  const activity = (id: number, changes: object) => ({
    id,
    uuid: makeUuid(id),
    listId: 1,
    type: COMMENT,
    created_in: LIST,
    created_at: at(1),
    message: `Nr ${id}`,
    ...changes,
  });
  const inEntry = { created_in: LIST_ENTRY, listEntryUUID: 'e' };
  // Activity 2 was created on day 2 but has the later date of day 5. Activity 4 is a system
  // message without a text, and 3 is a reply to 1. Activities 1 and 3 have the same date, so their
  // order depends on a second criterion.
  const activities = [
    activity(1, {}),
    activity(2, { created_at: at(5), origin_created_at: at(2) }),
    activity(3, { ...inEntry, parentUUID: makeUuid(1) }),
    activity(4, { ...inEntry, created_at: at(3), type: UPDATED_AT, message: null }),
    activity(5, { created_in: WORKSPACE, created_at: at(4), listId: null, workspaceId: 1 }),
  ];
  const { ask } = await start([
    ...twoLists,
    [
      'WORKSPACE_SYNCHRONIZATION',
      { workspaceId: 1 },
      { workspaceId: 1, wasSynchronizedAtLeastOnce: true, activitiesFilter: CODES.activityFilters.NONE },
    ],
    ['ACTIVITIES', { listId: 1 }, activities.slice(0, 4)],
    ['ACTIVITIES_PER_WORKSPACE', { workspaceId: 1 }, activities.slice(4)],
  ]);
  const { COMMENTS, SYSTEM_MESSAGES } = CODES.activityFilters;
  // The workspace goes by `created_at`, so 2 with day 5 is first, and 1 comes before 3. With
  // `created_in` and `skip: 1`, the first of 2 and 1 is dropped. System messages of the list need
  // `loadFromCache`, because the offline copy is not complete for them.
  const cases: [resource: string, params: object, expected: number[]][] = [
    ['LIST', { filter: COMMENTS }, [2, 3, 1]],
    ['LIST', { filter: SYSTEM_MESSAGES, loadFromCache: true }, [4]],
    ['LIST', { loadFromCache: true, query: 'nR' }, [2, 3, 1]],
    ['LIST', { loadFromCache: true, created_in: [LIST_ENTRY, WORKSPACE] }, [4, 3]],
    ['LIST', { loadFromCache: true, created_in: [WORKSPACE] }, []],
    ['WORKSPACE', {}, [2, 5, 4, 1, 3]],
    ['WORKSPACE', { created_in: [WORKSPACE] }, [5]],
    ['WORKSPACE', { created_in: [LIST], skip: 1 }, [1]],
    ['LIST_ENTRY', { filter: COMMENTS }, [3]],
  ];
  for (const [resource, params, expected] of cases) {
    const result = await ask(resource, resource === 'LIST_ENTRY' ? { listId: 1, uuid: 'e' } : { id: 1 }, params, 'loadActivities');
    expect(idsOf(result.activities), JSON.stringify([resource, params])).toEqual(expected);
  }
  expect(asked).toEqual([]);
  // The comments of the list are 2, 3, 1, so the second page of one is activity 3. Its parent 1 is
  // not on the page and is therefore returned separately.
  const page = await ask('LIST', { id: 1 }, { filter: COMMENTS, skip: 1, limit: 1, includeParentActivities: true }, 'loadActivities');
  expect(page).toEqual({
    activities: [activities[2]],
    thereAreMoreResults: true,
    total: 3,
    parentActivitiesByUuid: { [makeUuid(1)]: activities[0] },
  });

  // Only comments of the list are stored, so the server is asked for the others. If it cannot respond, the stored ones are returned.
  expect(idsOf((await ask('LIST', { id: 1 }, {}, 'loadActivities')).activities)).toEqual([4, 2, 3, 1]);
  expect(asked).toEqual(['lists/1/activities?filter=0&skip=0&limit=25']);
  expect(await ask('LIST', { id: 1 }, { filter: 77 }, 'loadActivities')).toContain('filter did not pass custom check');
});

test('accesses to a list with an offline copy are not requested; the access to the list overrides the one to its workspace', async () => {
  const access = (userId: number, roleId: string) => ({ userId, roleId });
  const open = list(2, { visibility: CODES.listVisibilityTypes.LIST_AND_WORKSPACE_MEMBERS });
  const { ask } = await start([
    ...twoLists,
    ['LIST', { id: 2 }, open],
    ['USERS', {}, [{ id: 3, fullname: 'Old name' }, { id: 1 }]],
    ['ACCESSES_PER_LIST', { listId: 1 }, [access(1, 'listOwner')]],
  ]);
  // Reduces each user to the id and the role, which shows whether the access to the list or the
  // one to the workspace was chosen.
  const resolve = async (listId: number, params = {}) =>
    (await ask('ACCESSES_PER_LIST', { listId }, params, 'resolveUsers')).map((user: any) => [user.id, user.access.roleId]);
  // The list is visible to its own members only, and its accesses are held, so the workspace adds
  // nobody and nothing is requested.
  expect(await resolve(1, { includeWorkspaceUsers: true })).toEqual([[1, 'listOwner']]);
  expect(asked).toEqual([]);

  answers['lists/2/accesses'] = { accesses: [access(3, 'listUser')], users: [{ id: 3, fullname: 'New name' }], groups: [] };
  // User 3 has an access in both responses and keeps the role from the list. User 1 is known to
  // the workspace alone and is added with the role there.
  answers['workspaces/1/accesses'] = { accesses: [access(3, 'workspaceOwner'), access(1, 'workspaceUser')], users: [], groups: [] };
  const both = [
    [1, 'workspaceUser'],
    [3, 'listUser'],
  ];
  expect(await resolve(2, { includeWorkspaceUsers: true })).toEqual(both);
  // The users in the response replace the stored ones, so the old name is gone.
  expect(await ask('USER', { id: 3 })).toEqual({ id: 3, fullname: 'New name' });
  // without a connection, earlier responses are used
  answers = {};
  expect(await resolve(2, { includeWorkspaceUsers: true })).toEqual(both);
  expect(await ask('ACCESSES_PER_ORGANIZATION', { organizationId: 5 })).toBe('C2');
});

test('users: search by name, suggestions, and a filter by list', async () => {
  // The ids do not follow the names, so an order by name can be told from one by id.
  const people = ['dave', 'Ann', 'bob', 'Carl', 'Joanna Smith'].map((fullname, index) => ({ id: index + 1, fullname }));
  const { sdk, ask } = await start([
    ...twoLists,
    ['USERS', {}, [...people, { id: 7, fullname: 'Ada' }]],
    [
      'GROUPS',
      {},
      [
        { id: 50, userIds: [2], subgroupIds: [51] },
        { id: 51, userIds: [3], subgroupIds: [50] },
      ],
    ],
    ['ACCESSES_PER_LIST', { listId: 1 }, [{ userId: 1 }, { groupId: 50 }, { userId: 4 }]],
  ]);
  const users = async (name: string, params?: object) => idsOf(await ask('USERS', {}, params, name));
  // Groups 50 and 51 contain each other, so collecting their members must stop at a group already
  // visited; either one stands for users 2 and 3. In the fifth case, only the users with a direct
  // access to list 1 count, 1 and 4, and without 4 just 1 is left. An empty allow list lets nobody
  // through, an empty deny list everybody.
  const cases: [userFilter: object, sourceFilter: object | undefined, expected: number[]][] = [
    [{ mode: 'denyList', userIds: [], groupIds: [] }, undefined, [1, 2, 3, 4, 5, 7]],
    [{ mode: 'allowList', userIds: [], groupIds: [] }, undefined, []],
    [{ mode: 'denyList', groupIds: [50] }, undefined, [1, 4, 5, 7]],
    [{ mode: 'allowList', userIds: [7], groupIds: [51] }, { mode: 'denyList' }, [2, 3, 7]],
    [{ mode: 'denyList', userIds: [4] }, { mode: 'allowList', listIds: [1] }, [1]],
    [{ mode: 'denyList' }, { mode: 'allowList' }, []],
  ];
  for (const [userFilter, sourceFilter, expected] of cases) {
    expect(await users('filter', { userFilter, sourceFilter }), JSON.stringify([userFilter, sourceFilter])).toEqual(expected);
  }

  const suggestions = 'users/me/views/user-assignments/suggested-users';
  // Prepares one page of suggestions with ids from 100 upwards that do not overlap with those of
  // other pages or of the people above.
  const page = (skip: number, length: number) => {
    answers[`${suggestions}?limit=500&skip=${skip}`] = Array.from({ length }, (_, index) => ({ id: 100 + skip + index }));
  };
  page(0, 500);
  page(500, 500);
  // A full page does not tell whether more follow, so the pages are read until one is not full.
  // Here it is an empty one.
  page(1000, 0);
  await vi.waitUntil(() => sdk.components.connectionChecker.isOnline());
  expect(await users('loadAllCollaborators')).toHaveLength(1000);
  // The 1000 collaborators were added to the 6 known users. The next line sets the users back to
  // these 6.
  expect(await ask('USERS', {}, {}, 'count')).toBe(1006);
  await sdk.components.inMemoryDb.update('USERS', {}, [...people, { id: 7, fullname: 'Ada' }]);
  // first the server returns an error, then the connection is lost
  expect(await users('loadSuggestionsForAssignmentsView', { skip: 2, limit: 2 })).toEqual([4, 1]);
  answers['users?query=ann&includeSelf=true'] = { users: [{ id: 9 }] };
  expect(await users('search', { query: 'ann', includeSelf: true })).toEqual([9]);
  vi.spyOn(sdk.components.connectionChecker, 'isOnline').mockReturnValue(false);
  // Without a connection, the names are searched locally, regardless of case and also within a
  // word: "ANN" is found in "Ann" and in "Joanna".
  expect(await users('search', { query: 'ANN' })).toEqual([2, 5]);
  expect(await users('search', { query: 'ada', includeSelf: false })).toEqual([]);
});

test('views of workspaces and of the user', async () => {
  const store = makeStore();
  // Type and sort order are equal to the id, so a request for a type points to a single view.
  const view = (id: number, changes = {}) => ({
    id,
    uuid: makeUuid(id),
    shortId: `s${id}`,
    workspaceId: 1,
    type: id,
    sortOrder: id,
    ...changes,
  });
  const first = await start(
    [
      ...twoLists,
      ['WORKSPACE_SYNCHRONIZATION', { workspaceId: 1 }, { workspaceId: 1, wasSynchronizedAtLeastOnce: true }],
      ['WORKSPACE_VIEWS', { workspaceId: 1 }, [view(2), view(1), view(3, removed), view(4)]],
      ['LAST_USED_VIEW_UUID_PER_WORKSPACE', { workspaceId: 1 }, makeUuid(4)],
      ['USER_VIEWS', {}, [view(5, removed), view(6)]],
    ],
    store,
  );
  first.sdk.close();
  const { sdk, ask } = await start([], store);
  // No type is requested, so the view used last is opened. Both the views and this choice were
  // read from the store after the restart.
  expect(await ask('WORKSPACE_VIEWS', { workspaceId: 1 }, {}, 'loadPreferred')).toMatchObject({ id: 4 });
  await sdk.components.inMemoryDb.update('LAST_USED_VIEW_UUID_PER_WORKSPACE', { workspaceId: 1 }, makeUuid(3));
  // The view used last is now the removed 3. The first one in the sort order, 1, takes its place.
  expect(await ask('WORKSPACE_VIEWS', { workspaceId: 1 }, {}, 'loadPreferred')).toMatchObject({ id: 1 });
  expect(await ask('WORKSPACE_VIEWS', { workspaceId: 1 }, { viewAllId: 's2' }, 'loadUsingAllId')).toMatchObject({ id: 2 });
  // A text is compared with short ids and uuids, not with numeric ids, so "2" does not find view
  // 2.
  expect(await ask('WORKSPACE_VIEWS', { workspaceId: 1 }, { viewAllId: '2' }, 'loadUsingAllId')).toBe('View not found');
  expect(await ask('USER_VIEWS', {}, { viewType: 6 }, 'loadPreferred')).toMatchObject({ id: 6 });
  expect(asked).toEqual([]);
  // a removed view is not opened
  answers['users/me/views/preferred?viewType=5'] = view(8);
  expect(await ask('USER_VIEWS', {}, { viewType: 5 }, 'loadPreferred')).toMatchObject({ id: 8 });
  // earlier responses of the server are available offline
  answers['users/me/views/preferred?viewType=9'] = view(9);
  await ask('USER_VIEWS', {}, { viewType: 9 }, 'loadPreferred');
  delete answers['users/me/views/preferred?viewType=9'];
  expect(await ask('USER_VIEWS', {}, { viewType: 9 }, 'loadPreferred')).toMatchObject({ id: 9 });
});
