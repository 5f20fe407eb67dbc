/*
 * Runs the filter dialog service, the page's collection service and the wording of filter trees in
 * one injector, with stubs for the store, the user and the confirmation. Tests steer the stubs
 * through module variables: `respond` answers a dispatched action, while `stored` and `arrival`
 * set what loading returns and when. The page, the user and the recorded dispatches are reset
 * before each test. `stored`, `arrival` and `respond` are not, so a test has to set those it
 * depends on.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import '../../binding/testing/all';
import { testInjector } from '../../framework/testing';
import { CODES, type FilterNode, type ListFilter as ListFilterRecord } from '../../shared/records';
import { categoryOf, makeElement } from '../../shared/testing/listFixture';
import '../collectionService';
import './later';
import './stringifyFilterTree.dialogs';

const { filterTermModi: modi, dateTimeFilterModi: dates } = CODES;
const names = ['Textfield', 'Number', 'Checkbox', 'Persons', 'Date', 'Categories', 'Subentries', 'References', 'Created_at'] as const;
const predefinedCategories = [{ id: 1, name: 'Red' }] as any[];
const elements = names.map((name) => makeElement(name, { elementData: { predefinedCategories } as any }));
/**
 * Looks up by position, so `elements` has to keep the order of `names`.
 */
const element = (name: (typeof names)[number]) => elements[names.indexOf(name)];

/**
 * The stubs read this variable on each access, so a test can log the user out after the injector
 * has been built.
 */
let user: { id: number } | null = { id: 3 };
let respond: (action: any) => unknown = () => undefined;
/**
 * Looks up `respond` on each call, which lets a test swap the answer. Being async, it turns
 * whatever `respond` throws into a rejection.
 */
const dispatch = vi.fn(async (action: any) => respond(action));
const confirmDelete = vi.fn(async () => true);
let stored: Partial<ListFilterRecord>[] = [];
let arrival = Promise.resolve();

/**
 * The translation stub joins the last part of the id and the values with colons: an id ending in
 * `.X` with the values 1 and 2 gives `X:1:2`. Expected texts such as `NOT_DATE:01.05.2024` come
 * from this.
 */
const injector = testInjector({
  modules: ['tavrin.collection', 'tavgular'],
  provide: {
    $translate: { instant: (id: string, values: any = {}) => [id.split('.').pop(), ...Object.values(values)].join(':') },
    AuthenticationService: {
      get currentUser() {
        return user;
      },
      isGuest: () => !user,
      getTimezone: () => 'Europe/Berlin',
      getUserSettings: () => ({ dateFormat: 'DD.MM.YYYY' }),
    },
    ControlService: {},
    SharedAppLogic: { getEntryInterpolateParamsForList: () => ({}) },
    TavrinConfirmService: { confirmDelete },
    TavrinRest: {},
    TavrinStore: {
      dispatch,
      isOnline: () => true,
      getEcMap: () => Object.fromEntries(names.map((name) => [categoryOf(name).id, categoryOf(name)])),
      // The action creators return plain objects, so that `respond` and the expectations can look
      // at the action, its identifiers and its payload.
      listFilter: (identifiers: object) =>
        Object.fromEntries(
          ['create', 'update', 'deprecate'].map((action) => [action, (payload: object) => ({ action, identifiers, payload })]),
        ),
      // The array is taken when `load` is called. Assigning `stored` later does not change a
      // response that is still waiting for `arrival`.
      listFilters: () => ({ load: () => Promise.all([stored, arrival]).then(([records]) => records) }),
      // Only user 3 is known. Person 4 in the test of the wording therefore has to appear as
      // UNKNOWN_USER.
      users: () => ({ loadByIds: async () => [{ id: 3, fullname: 'Ada' }] }),
    },
    VirtualElementsService: { isVirtualElement: () => false },
    getDateFilterOptions: () => [{ dateType: dates.TODAY, name: 'today' }],
    utils: {},
  },
});
const service = injector.get('FilterDialogService');
const page = injector.get('CollectionService');
const ListFilter = injector.get('ListFilter');

/**
 * `more` is spread last, so it can override each default. With an id, the filter read from the
 * record counts as saved.
 */
const record = (id: number, more = {}) => ({
  id,
  uuid: `u${id}`,
  shortId: `s${id}`,
  listId: 1,
  userId: 3,
  name: `F${id}`,
  isPublic: true,
  ...more,
});
const read = (filterAsJSON: object) => ListFilter.deserializeFromJSON({ filterAsJSON, listElements: elements })!;

beforeEach(() => {
  user = { id: 3 };
  // Drops the recorded calls but keeps the implementation, so the store still answers.
  dispatch.mockClear();
  page.setList({ id: 1 } as any);
  page.setElements(elements);
  page.setSavedFilters([]);
  page.setFilter(null);
});

test('describes a filter in words', async () => {
  const term = (name: (typeof names)[number], more = {}) => ({
    elementId: element(name).id,
    modus: modi.CONTAINS,
    negated: false,
    ...more,
  });
  // Noon in UTC is 14:00 in Berlin in May, so the day stays the same after conversion and
  // 2024-05-01 is written as 01.05.2024.
  const day = (date: string) => `2024-05-0${date}T12:00:00Z`;
  // Each case pairs the outermost node with its text. Levels are counted from 1 in the text, so
  // lower 0 and upper 2 become 1 - 3. Category 2 is not predefined and is left out, and a term of
  // an unknown element keeps its place but loses its search text.
  const cases: [FilterNode, string][] = [
    [{ TERMS: [] }, 'ALL_ENTRIES'],
    [{ TERMS: [term('Textfield', { text: 'abc' })] }, 'Textfield CONTAINS "abc"'],
    [{ TERMS: [term('Textfield', { modus: modi.EMPTY, negated: true })] }, 'Textfield IS_NOT_EMPTY'],
    [
      { TERMS: [term('Number', { modus: null, numberTo: 5 }), term('Number', { modus: null, numberFrom: 1, numberTo: 1 })] },
      'Number 5 AND Number 1 - 1',
    ],
    [{ TERMS: [term('Checkbox', { modus: modi.EQUALS, checked: 'notSelected' })] }, 'Checkbox IS_EQUAL FILTER_UNCHECKED'],
    [{ TERMS: [term('Persons', { filterPersons: [3, 4] })] }, 'Persons CONTAINS Ada, UNKNOWN_USER'],
    [{ TERMS: [term('Categories', { filterCategories: [1, 2] })] }, 'Categories CONTAINS Red'],
    [{ TERMS: [term('Date', { modus: null, dateType: dates.TODAY })] }, 'Date today'],
    [
      { TERMS: [term('Date', { modus: null, dateType: dates.CUSTOM, dateFrom: day('1'), dateTo: day('2') })] },
      'Date 01.05.2024 - 02.05.2024',
    ],
    [{ TERMS: [term('Date', { modus: null, negated: true, dateType: dates.CUSTOM, dateFrom: day('1') })] }, 'Date NOT_DATE:01.05.2024'],
    [
      { TERMS: [term('Subentries', { modus: null, lower: 0, upper: 2, connected: false })] },
      'Subentries FILTER_LEVEL:1 - 3, UNCONNECTED_ENTRIES',
    ],
    [{ TERMS: [{ elementId: 999, modus: modi.CONTAINS, negated: false, text: 'x' }] }, 'UNKNOWN_ELEMENT CONTAINS'],
    [
      { OR: { TERMS: [term('Textfield', { text: 'b' }), term('Textfield', { text: 'c' })] }, TERMS: [term('Textfield', { text: 'a' })] },
      'Textfield CONTAINS "a" AND Textfield CONTAINS "b" OR Textfield CONTAINS "c"',
    ],
  ];
  for (const [AND, words] of cases) expect(await injector.get('stringifyFilterTree')({ filterTree: { AND }, elements })).toBe(words);
});

test("a filter can be created, updated and archived; archiving the selected one also clears the page's filter", async () => {
  page.setSavedFilters([read(record(1)), read(record(2))]);
  const names = () => page.getSavedFilters().map(({ name }) => name);

  // The answer echoes the payload over record 9. The id stays 9 only if the payload brings none of
  // its own.
  respond = ({ payload, identifiers }) => record(9, { ...payload, ...identifiers });
  const created = await service.createFilter(read(record(1, { name: 'Copy' })));
  expect(dispatch.mock.lastCall![0]).toMatchObject({ action: 'create', identifiers: { listId: 1, uuid: expect.any(String) } });
  // The source was read with id 1, which must not be sent, since the new filter gets its id from
  // the response.
  expect(dispatch.mock.lastCall![0].payload).not.toHaveProperty('id');
  expect([created.isStatic, names()]).toEqual([false, ['F1', 'F2', 'Copy']]);

  respond = ({ payload }) => record(1, payload);
  await service.updateFilter(page.getSavedFilters()[0], { name: 'Renamed' });
  expect(names()).toEqual(['Renamed', 'F2', 'Copy']);

  page.setFilter(page.getSavedFilters()[1]);
  // A declined confirmation is a rejection. It has to reach the caller with its reason and leave
  // the list as it was; the next call confirms again.
  confirmDelete.mockRejectedValueOnce('no');
  await expect(service.deprecateFilter(page.getFilter()!)).rejects.toBe('no');
  expect(names()).toHaveLength(3);
  await service.deprecateFilter(page.getFilter()!);
  // The page is not left without a filter: an unsaved one, marked by `isStatic`, replaces the
  // archived one.
  expect([names(), page.getFilter()?.isStatic]).toEqual([['Renamed', 'Copy'], true]);

  dispatch.mockRejectedValueOnce('offline');
  await expect(service.createFilter(created)).rejects.toBe('offline');
  expect(names()).toHaveLength(2);
});

test('the selected saved filter is shown until all have loaded; responses for a list that was left are dropped', async () => {
  stored = [record(1), record(2)];
  page.setFilter(read(record(2)));
  const loading = service.loadSavedFilters();
  // Checked before the loading is awaited: the selected filter is listed at once, and must not
  // appear twice when the response brings it again.
  expect(page.getSavedFilters().map(({ id }) => id)).toEqual([2]);
  await loading;
  expect(page.getSavedFilters().map(({ id }) => id)).toEqual([1, 2]);

  const late = service.loadSavedFilters();
  // Changes the list while the response is pending, so the records of list 1 must not be put into
  // list 2.
  page.setList({ id: 2 } as any);
  page.setSavedFilters([]);
  await late;
  expect(page.getSavedFilters()).toEqual([]);
});

test('a filter that is saved while the others are loading stays, and is listed once', async () => {
  let arrive = () => {};
  // The executor runs synchronously, so `arrive` already resolves this promise when it is called
  // below.
  arrival = new Promise((resolve) => {
    arrive = resolve;
  });
  stored = [];
  const loading = service.loadSavedFilters();
  respond = () => record(1);
  await service.createFilter(read(record(1)));
  stored = [record(1)];
  arrive();
  await loading;
  expect(page.getSavedFilters().map(({ id }) => id)).toEqual([1]);

  // the page has loaded the new filter before the response to its creation
  respond = async () => {
    // Loading lists filter 2 before the creation returns it. The service then has to recognise it
    // by its id instead of appending it again.
    stored = [record(1), record(2)];
    await service.loadSavedFilters();
    return record(2);
  };
  await service.createFilter(read(record(2)));
  expect(page.getSavedFilters().map(({ id }) => id)).toEqual([1, 2]);
});

test("the selected filter follows others' changes, but keeps what the user has changed in it", async () => {
  const name = element('Textfield').id;
  const containing = (text: string) => ({ AND: { TERMS: [{ elementId: name, modus: modi.CONTAINS, negated: false, text }] } });
  stored = [record(1, { filterTree: containing('a') })];
  await service.loadSavedFilters();
  page.setFilter(page.getSavedFilters()[0]);
  const selected = page.getFilter();
  await service.loadSavedFilters();
  // Reloading equal records must keep the same object, not just an equal one.
  expect(page.getFilter()).toBe(selected);

  stored = [record(1, { filterTree: containing('b') })];
  await service.loadSavedFilters();
  expect(page.getFilter()!.buildFilterCriteria()).toEqual(containing('b'));
  // A term without a value is enough to make the filter edited, because the comparison includes
  // unfinished terms.
  page.getFilter()!.addTerm(element('Number'));
  const edited = page.getFilter();
  stored = [record(1, { filterTree: containing('c') })];
  await service.loadSavedFilters();
  expect(page.getFilter()).toBe(edited);
  stored = [];
  await service.loadSavedFilters();
  // The filter has gone from the store, but the user's edits survive as an unsaved filter with two
  // terms: the text 'b' and the unfinished number.
  expect(page.getFilter()).toMatchObject({ isStatic: true, termCount: 2 });
});

test('permissions for changing a saved filter', () => {
  const mayChange = (filter: object) => service.hasOwnerRightsForFilter(read(record(1, filter)));
  // By default the record is public and belongs to user 3, who is logged in. Only the private
  // filter of user 4 is refused.
  expect([mayChange({}), mayChange({ isPublic: false }), mayChange({ isPublic: false, userId: 4 })]).toEqual([true, true, false]);
  user = null;
  expect(mayChange({})).toBe(false);
});
