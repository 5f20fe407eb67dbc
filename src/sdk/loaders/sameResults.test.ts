/*
 * Runs a real service, fills one list and checks that two SDKs load equal results from it, mostly
 * through loadBoth. The order in beforeAll matters: the list is filled before the SDKs connect,
 * then one of them downloads it, and its connection is cut only when the synchronization is idle.
 * The tests only read, so they can share this state. Their expected numbers rest on fill, which
 * creates seven entries, six of which are live after Removed has been deleted.
 */
import { afterAll, beforeAll, expect, test, vi } from 'vitest';
import { openDatabase } from '../../../service/db/database';
import { accesses } from '../../../service/db/tables';
import { files } from '../../../service/files/files';
import { ask, makeList, startWith, type TestList } from '../../../service/testing';
import type { TestService, TestUser } from '../../../tests/fixtures/service';
import { tableViewAggregations, tableViewNumberAggregations } from '../../shared/constants/aggregations';
import { allElementsFilterId, dateTimeFilterModi as dates, filterTermModi as modi } from '../../shared/constants/filters';
import { ELEMENT_CATEGORIES, type FilterTerm } from '../../shared/records';
import { startSdk, type TestSdk } from '../testing';

/* Sends the same requests for a list with every type of field to two SDKs. One has the list offline and no connection, the other one has
   to ask the server. Both must return the same results. */

let service: TestService;
let ada: TestUser;
let list: TestList;
let holding: TestSdk;
let asking: TestSdk;
/**
 * Looked up at each request of the holding SDK, so setting it cuts off an SDK that is already
 * running.
 */
let isCut = false;

/**
 * Builds the key under which an entry stores a value: the uuid of the field, an underscore and the
 * kind of value.
 */
const key = (name: string, suffix: string) => `${list.byName[name].uuid}_${suffix}`;
/**
 * The ids exist only once the list has been created, which is why the terms that need them are
 * functions.
 */
const options = (name: string): number[] => list.byName[name].elementData.predefinedCategories.map(({ id }: { id: number }) => id);

/** Creates entries with different, repeated and missing values in every field. */
async function fill(grace: TestUser, fileId: number, other: { uuid: string }) {
  // The order is that of the predefined categories in beforeAll. The fourth one, Unused, is given
  // to no entry.
  const [red, green, blue] = options('Categories');
  // Lets the calls below name values by field: Date_endDate is split at the underscore and becomes
  // the uuid of the Date field followed by _endDate.
  const values = (text: string, of: Record<string, unknown>) =>
    list.add(text, Object.fromEntries(Object.entries(of).map(([name, value]) => [key(...(name.split('_') as [string, string])), value])));

  // The range ends on 9 March, so the filter for dates from 8 March on matches this entry although
  // it starts on the 6th.
  const first = await values('Milk & honey', {
    Number_number: 2.5,
    Link_link: 'https://example.com/b',
    Date_date: '2024-03-06',
    Date_endDate: '2024-03-09',
    Checkbox_checked: true,
    Categories_categories: [green, red],
    Persons_persons: [ada.id],
    Files_files: [fileId],
  });
  // The date is computed at run time so that the filter for today has a match. The capital A in
  // the link shows that the filter for the ending /a ignores case.
  const second = await values('milk', {
    Number_number: 10,
    Link_link: 'https://example.com/A',
    Date_date: new Date().toISOString().slice(0, 10),
    Categories_categories: [blue],
    Persons_persons: [grace.id, ada.id],
    References_references: [other.uuid],
    Dependencies_references: [first.uuid],
  });
  // Has the same two categories as the first entry, but in the opposite order. The board must put
  // both into one column.
  await values('Über Ähren', {
    Number_number: -1,
    Checkbox_checked: false,
    Categories_categories: [red, green],
    Persons_persons: [grace.id],
  });
  // An empty title, a date with a time, and the same number as the second entry, which makes a tie
  // when sorting by Number.
  await values('', { Date_date: '2031-12-24T18:00:00.000Z', Date_hasTime: true, Number_number: 10 });
  await values('17', { Categories_categories: [red], Textfield_text: 'second text' });
  const part = await values('Part', { Number_number: 1, References_references: [other.uuid] });
  // Makes Part a subentry of the first entry. This needs a request of its own because Part is
  // created later.
  await ask(ada, 'PUT', `${list.path}/entries/${first.uuid}`, { [key('Subentries', 'references')]: [part.uuid] });
  await values('Removed', { Number_number: 1000, Categories_categories: [red] });
  // After this the expected order is neither that of creation nor its reverse: Part, the empty
  // title, Milk & honey, milk.
  await ask(ada, 'PUT', `${list.path}/entries/${second.uuid}/reorder`, { beforeAnchorUuid: first.uuid });
}

beforeAll(async () => {
  for (const method of ['log', 'info', 'debug', 'warn', 'error'] as const) vi.spyOn(console, method).mockImplementation(() => {});
  let grace: TestUser;
  let mary: TestUser;
  [service, ada, grace, mary] = await startWith('Ada', 'Grace', 'Mary');
  const special: Record<string, object> = {
    Categories: { predefinedCategories: ['Red', 'Green', 'Blue', 'Unused'].map((name) => ({ name })) },
    Formula: { formula: 'Number * 2' },
  };
  // Creates one field for each category that is not static and names it after the category, so the
  // tests can find fields by category name. A category added to ELEMENT_CATEGORIES is included
  // without a change here.
  const fields = ELEMENT_CATEGORIES.filter(({ isStatic }) => !isStatic).map(({ id, name }) => ({
    name,
    elementcategory: id,
    ...(special[name] && { elementData: special[name] }),
  }));
  const references = fields.findIndex(({ name }) => name === 'References');
  // The References field needs the uuid of its target, so this list must exist before the main
  // one.
  const home = await makeList(ada);
  fields[references].elementData = { childListUUID: home.uuid };
  list = await makeList(ada, fields, { workspaceId: home.workspaceId });
  const database = openDatabase(service.folder);
  // Writes the rows straight into the database of the service, in one transaction. It comes before
  // fill, which assigns Grace and needs the id of the file.
  const { id: fileId } = database.transaction(() => {
    accesses.insert({ roleId: 'listUser', userId: grace.id, listId: list.id } as never);
    accesses.insert({ roleId: 'workspaceUser', userId: mary.id, workspaceId: list.workspaceId } as never);
    return files.insert({
      listId: list.id,
      userId: ada.id,
      audience: 'owner',
      fileName: 'Plan.txt',
      metadata: {},
      link: 'https://example.com/plan',
    } as never);
  });
  database.close();
  await fill(grace, fileId, await home.add('Other'));

  // Both SDKs log in with Ada's token, so a different user cannot be the cause of a different
  // result.
  const connect = async (fetch?: typeof globalThis.fetch) => {
    const sdk = startSdk({ url: service.url, fetch });
    await sdk.command('loginViaToken', { token: ada.token });
    await sdk.command('syncWorkspacesWithLists');
    return sdk;
  };
  asking = await connect();
  // Once cut, requests reject with a TypeError, as fetch does when the network fails.
  holding = await connect((...request) => (isCut ? Promise.reject(new TypeError('Failed to fetch')) : fetch(...request)));
  await holding.command('createWorkspaceSynchronization', { workspaceId: list.workspaceId });
  await holding.command('createListSynchronization', { listId: list.id });
  // waitFor repeats the check until it no longer throws, for at most 20 seconds.
  const whenIdle = () =>
    vi.waitFor(async () => {
      expect(await holding.command('getSyncStatus')).toMatchObject({ todo: [], current: [], inProgress: false });
    }, 20_000);
  await whenIdle();
  // the first download does not include entries that were removed before
  const { Removed: gone } = await list.byTitle();
  await ask(ada, 'DELETE', `${list.path}/entries/${gone.uuid}`, {});
  // Brings the deletion into the local data, so that Removed is held there as a deprecated entry.
  await holding.command('triggerListSynchronization', { listId: list.id });
  await whenIdle();
  // Any earlier, and the requests of the synchronization itself would fail.
  isCut = true;
}, 60_000);

// If beforeAll fails early, the SDKs may not exist yet, hence the optional calls.
afterAll(() => {
  holding?.close();
  asking?.close();
  vi.restoreAllMocks();
  return service.close();
});

/** Returns the result, which must be the same for both. */
async function loadBoth(name: string, params: object = {}): Promise<any> {
  const [offline, online] = await Promise.all([holding, asking].map((sdk) => sdk.load('LIST_ENTRIES', { listId: list.id }, params, name)));
  // The message tells which loader and parameters differ. toEqual treats a property set to
  // undefined like a missing one.
  expect(offline, `${name} ${JSON.stringify(params)}`).toEqual(online);
  return offline;
}

const titles = (entries: any[]) => entries.map(({ displayString }) => displayString);

/** A filter for each type of field, with the number of live entries that match it. */
const terms: [name: string, term: Partial<FilterTerm> | (() => Partial<FilterTerm>), count: number][] = [
  ['Title', { modus: modi.CONTAINS, text: 'MILK' }, 2],
  ['Textfield', { modus: modi.FILLED }, 1],
  ['Number', { modus: modi.GREATER_OR_EQUAL, numberFrom: 2.5 }, 3],
  ['Link', { modus: modi.ENDS_WITH, link: '/a' }, 1],
  ['Date', { dateType: dates.TODAY }, 1],
  ['Date', { dateType: dates.CUSTOM, dateFrom: '2024-03-08T00:00:00.000Z', dateTo: null }, 3],
  ['Checkbox', { checked: 'selected' }, 1],
  ['Categories', () => ({ modus: modi.CONTAINS, filterCategories: [options('Categories')[0]] }), 3],
  ['Persons', { modus: modi.CONTAINS_CURRENT_USER }, 2],
  ['Files', { modus: modi.CONTAINS, text: 'plan' }, 1],
  ['References', { modus: modi.EMPTY }, 4],
  ['Formula', { modus: modi.EQUALS, numberFrom: 5 }, 1],
  ['Subentries', { lower: 1 }, 1],
  ['Dependencies', { modus: modi.EMPTY }, 5],
  ['Created_by', () => ({ modus: modi.EQUALS, filterPersons: [ada.id] }), 6],
];

test('pages, counts and searches', async () => {
  for (const [name, term, count] of terms) {
    // Created_by is not among the fields named in beforeAll, so the fallback finds a field through
    // the name of its category.
    const element =
      list.byName[name] ??
      Object.values(list.byName).find(({ elementcategory }) => ELEMENT_CATEGORIES.find(({ id }) => id === elementcategory)?.name === name);
    const filter = { AND: { TERMS: [{ elementId: element.id, ...(typeof term === 'function' ? term() : term) }] } };
    // The name is compared along with the count so that a failure shows which field it concerns.
    expect([name, (await loadBoth('load', { filter })).length]).toEqual([name, count]);
    await loadBoth('count', { filter });
    // Repeated and missing values produce ties, which both sides have to break in the same way.
    for (const direction of ['asc', 'desc']) await loadBoth('load', { orderBy: [{ elementId: element.id, direction }] });
  }
  const anywhere = { OR: { TERMS: [{ elementId: allElementsFilterId, modus: modi.CONTAINS, text: 'grace' }] } };
  // No title contains this name. The two matches, milk and Über Ähren, have Grace in their Persons
  // field.
  expect(await loadBoth('load', { filter: anywhere })).toHaveLength(2);
  // Counts the six live entries and Removed.
  expect(await loadBoth('count', { allowDeprecated: true })).toEqual({ total: 7, filteredTotal: 7 });
  // Part comes first in the sort order and is skipped.
  expect(titles(await loadBoth('load', { orderBy: { column: 'sortOrder' }, skip: 1, limit: 2 }))).toEqual(['17', '']);

  const { id: elementId } = list.byName.Title;
  expect(titles(await loadBoth('search', { elementId, query: 'milk' }))).toEqual(['Milk & honey', 'milk']);
  const all = await loadBoth('load', { allowDeprecated: true });
  const uuids = [all[6].uuid, all[0].uuid];
  expect(await loadBoth('loadViaUUID', { uuids: uuids.slice(1) })).toEqual([all[0]]);
  for (const name of ['id', 'shortId', 'uuid'])
    expect(await loadBoth('loadEntryUsingAllId', { listEntryAllId: all[2][name] })).toEqual(all[2]);
});

test('the list view, boards and the totals of a table', async () => {
  // Four live entries match, with the numbers 2.5, 10, 10 and 1. Über Ähren has -1, and 17 has no
  // number.
  const filter = { AND: { TERMS: [{ elementId: list.byName.Number.id, modus: modi.GREATER_OR_EQUAL, numberFrom: 1 }] } };
  expect(titles((await loadBoth('loadForListView', { filter })).listEntries)).toEqual(['Part', '', 'Milk & honey', 'milk']);

  const aggregateParams = { elementId: list.byName.Formula.id, aggregateModus: 'SUM' };
  for (const name of ['Categories', 'Persons']) {
    const board = { elementIdX: list.byName[name].id, aggregateParams, filter };
    // The limit shortens the columns but must not affect counts and sums. The loader that only
    // aggregates gets no limit and has to return the same figures.
    const { kanbanCountData, kanbanAggregationData } = await loadBoth('loadForKanbanView', { ...board, limitPerCategory: 1 });
    expect(await loadBoth('loadAggregationsForKanbanView', board)).toEqual({ kanbanCountData, kanbanAggregationData });
    expect(kanbanCountData).toMatchObject({ total: 6, filteredTotal: 4 });
  }
  const [red, green, blue, unused] = options('Categories');
  const { kanbanSortedCategoryIdsX } = await loadBoth('loadForKanbanView', { elementIdX: list.byName.Categories.id });
  // The columns are entries without a category, each category alone, even the unused one, and then
  // the combination that Milk & honey and Über Ähren share.
  expect(kanbanSortedCategoryIdsX).toEqual([[], [red], [green], [blue], [unused], [red, green]]);

  for (const { id } of Object.values(tableViewNumberAggregations)) {
    const figures = await loadBoth('loadAggregationsForTableView', { aggregate: { [list.byName.Number.uuid]: id }, filter });
    expect(figures).toMatchObject({ total: 6, filteredTotal: 4 });
  }
  // Asks for the number of empty values in every field, static ones included, and checks only that
  // both sides agree.
  const aggregate = Object.fromEntries(Object.values(list.byName).map(({ uuid }) => [uuid, tableViewAggregations.EMPTY.id]));
  await loadBoth('loadAggregationsForTableView', { aggregate, allowDeprecated: true });
});

test('the search in all lists', async () => {
  const search = async (query: string, params: object = {}) => {
    // loadFromCache sends the holding SDK to its local data, while the other one asks the server.
    const ask = (sdk: TestSdk) =>
      sdk.load('GLOBAL_ENTRIES', {}, { query, listIds: [list.id], ...params, loadFromCache: sdk === holding }, 'search');
    const [offline, online] = await Promise.all([holding, asking].map(ask));
    expect(offline, query).toEqual(online);
    return [titles(offline.listEntries), offline.thereAreMoreResults];
  };
  // results in the title come before other fields, and the whole query before its single words
  expect(await search(' MILK ')).toEqual([['milk', 'Milk & honey'], false]);
  // Milk & honey has both words, though in another order, and therefore ranks before milk, which
  // has one.
  expect(await search('honey milk')).toEqual([['Milk & honey', 'milk'], false]);
  // Looks for words outside the titles too, such as a category, a file name or the title of a
  // referenced entry. The last query is blank. Only equality is checked.
  for (const words of ['grace', 'plan.txt', 'second text', 'blue', 'other', '5', 'example.com/b', '  ']) await search(words);
  // Two entries match, so a limit of 1 leaves one over and the flag is true. Skipping one reaches
  // the last result and the flag is false.
  expect(await search('milk', { limit: 1 })).toEqual([['milk'], true]);
  expect(await search('milk', { limit: 1, skip: 1 })).toEqual([['Milk & honey'], false]);
  const { milk } = await list.byTitle();
  expect(await search('milk', { excludeListEntryUUIDs: [milk.uuid] })).toEqual([['Milk & honey'], false]);
  expect(await search('removed', { searchInArchive: true })).toEqual([['Removed'], false]);
  const related = { includeRelatedLists: false, includeRelatedWorkspaces: false, includeRelatedListElements: false };
  expect(await search('milk', { ...related, preferredListIds: [list.id] })).toEqual([['milk', 'Milk & honey'], false]);
  // An id that belongs to no list gives an empty result, not an error.
  expect(await search('milk', { listIds: [404] })).toEqual([[], false]);
});

test('a view of several lists, also with entries of equal rank', async () => {
  const { Date: date, Categories: categories } = list.byName;
  // With an empty orderBy all entries have equal rank, so a page is the same on both sides only if
  // ties are broken alike.
  for (const orderBy of [[], [date.id, categories.id].map((elementId) => ({ elementId, direction: 'desc' }))]) {
    const params = { sources: [{ listId: list.id, filter: null, orderBy }], skip: 1, limit: 4 };
    const [offline, online] = await Promise.all([holding, asking].map((sdk) => sdk.load('GLOBAL_ENTRIES', {}, params, 'load')));
    expect(offline).toEqual(online);
    // The total counts all six live entries, regardless of skip and limit, while the page holds
    // four.
    expect([offline.filteredTotal, offline.listEntries.length]).toEqual([6, 4]);
  }
});
