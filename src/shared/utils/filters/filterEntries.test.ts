import { keyBy } from 'lodash-es';
import { afterEach, expect, test, vi } from 'vitest';
import { allElementsFilterId, dateTimeFilterModi as dates, filterTermModi as modi } from '../../constants/filters';
import { host } from '../../host';
import {
  type CurrentUser,
  ELEMENT_CATEGORIES,
  type ElementCategoryName,
  type FilterTerm,
  type FilterTree,
  type ListEntry,
  type UserSettings,
} from '../../records';
import { categoryOf, makeElement, makeEntry, makeUuid, oneElementOfEachType } from '../../testing/listFixture';
import { toDayString } from '../dates/dates';
import { formatSubentryPath, getDisplayStringForHierarchyValue, subentryPathToDepth } from '../entries/subentryPaths';
import { filterListEntries, matchesSearchQuery, tryToMatchEntryForFilter } from './filterEntries';
import { matchesInModus } from './matchesInModus';
import { getScoreForEntry, toSearchWords } from './searchScore';

const currentUser = { id: 7, timezone: 'America/New_York', settings: { startOfTheWeek: 'monday' } } as CurrentUser;
const context = { listElementsByUuid: keyBy(oneElementOfEachType, 'uuid'), elementcategories: ELEMENT_CATEGORIES, currentUser };
const filterBy = (listEntries: ListEntry[], filter: FilterTree | null, more: object = {}) =>
  filterListEntries({ listEntries, filter, ...context, ...more });

afterEach(() => {
  host.weAreOnTheClient = true;
  vi.useRealTimers();
  vi.restoreAllMocks();
});

test('compares values with every operator', () => {
  const cases: [value: unknown, modus: string, query: unknown, type: string, expected: boolean][] = [
    [['a', 'B'], modi.EQUALS, ['b', 'a', 'b'], 'array', true],
    [['a'], modi.EQUALS, ['a', 'b'], 'array', false],
    [undefined, modi.EQUALS, [], 'array', true],
    ['Milk', modi.EQUALS, 'mILK', 'text', true],
    ['5', modi.EQUALS, 5, 'float', false],
    [[1, 2], modi.CONTAINS, [2, 3], 'array', true],
    [[1], modi.CONTAINS, [], 'array', false],
    ['Oat MILK', modi.CONTAINS, 'milk', 'text', true],
    ['', modi.CONTAINS, '', 'text', true],
    [null, modi.CONTAINS, '', 'text', false],
    [5, modi.CONTAINS, '5', 'text', false],
    [null, modi.STARTS_WITH, '', 'text', true],
    ['Oat milk', modi.ENDS_WITH, 'MILK', 'text', true],
    [125, modi.STARTS_WITH, '12', 'float', true],
    [undefined, modi.GREATER_OR_EQUAL, 0, 'float', true],
    ['12 kg', modi.GREATER_OR_EQUAL, '11.5', 'float', true],
    [3, modi.LESS_OR_EQUAL, 'none', 'float', false],
    ['a', modi.LESS_OR_EQUAL, 'b', 'text', true],
    [0, modi.EMPTY, null, 'float', false],
    [false, modi.EMPTY, null, 'boolean', false],
    [[], modi.EMPTY, null, 'array', true],
    [[''], modi.FILLED, null, 'array', false],
    ['x', modi.IN_RANGE, 'y', 'text', true],
  ];
  for (const [value, modusServerName, query, primaryType, expected] of cases) {
    const options = { value, query, primaryType, modusServerName: modusServerName as any };
    expect(matchesInModus(options), JSON.stringify(options)).toBe(expected);
  }
  const options = { value: null, query: 0, primaryType: 'float', modusServerName: modi.GREATER_OR_EQUAL, treatNilAsZero: false };
  expect(matchesInModus(options)).toBe(false);
});

test('a term is true, false or undefined, and negation only inverts true and false', () => {
  const tags: FilterTerm = { type: 'userTags', tagIds: [4], modus: modi.CONTAINS };
  const cases: [ElementCategoryName, Partial<FilterTerm>, entry: Record<string, unknown>, expected: boolean | undefined][] = [
    ['Checkbox', { checked: 'selected' }, { Checkbox_checked: true }, true],
    ['Checkbox', { checked: 'selected' }, { Checkbox_checked: false }, false],
    ['Checkbox', { checked: 'selected' }, {}, undefined],
    ['Checkbox', { checked: 'notSelected' }, {}, true],
    ['Number', { modus: modi.GREATER_OR_EQUAL, numberFrom: '0' }, {}, true],
    ['Number', { modus: modi.LESS_OR_EQUAL, numberTo: 10 }, { Number_number: 11 }, false],
    ['Number', { modus: modi.IN_RANGE, numberFrom: 20, numberTo: '30' }, { Number_number: 30 }, true],
    ['Number', { modus: modi.IN_RANGE, numberFrom: 20, numberTo: 30 }, { Number_number: 31 }, false],
    ['Formula', { modus: modi.IN_RANGE, numberFrom: 20 }, { Formula_value: 19 }, false],
    ['Formula', { modus: modi.EQUALS, numberFrom: '2.5' }, { Formula_value: 2.5 }, true],
    ['Categories', { modus: modi.CONTAINS, filterCategories: [3, 5] }, { Categories_categories: [5] }, true],
    ['Categories', { modus: modi.EMPTY }, { Categories_categories: [] }, true],
    ['Persons', { modus: modi.CONTAINS_CURRENT_USER }, { Persons_persons: [1, 7] }, true],
    ['Persons', { modus: modi.CONTAINS_CURRENT_USER }, { Persons_persons: [1] }, false],
    ['Created_by', { modus: modi.EQUALS, filterPersons: [7] }, { created_by: 7 }, true],
    ['References', { modus: modi.CONTAINS, filterReferences: ['a'] }, { References_references: ['b'] }, false],
    ['Files', { modus: modi.CONTAINS, text: 'PLAN' }, { Files_filesData: [{ fileName: 'a.txt' }, { fileName: 'plan.pdf' }] }, true],
    ['Files', { modus: modi.EMPTY }, { Files_files: [] }, true],
    ['Hierarchy', { modus: modi.EQUALS, level: 1 }, { Hierarchy_hierarchy: '000001.000002' }, true],
    ['Hierarchy', { modus: modi.LESS_OR_EQUAL, level: '0' }, { Hierarchy_hierarchy: '000001.000002' }, false],
    ['Subentries', { connected: true }, { Subentries_connected: false }, false],
    ['Subentries', { lower: 1, upper: 1 }, { Subentries_path: '000001.000002' }, true],
    ['Subentries', { ancestorUuid: 'a' }, { Subentries_parents: ['b', 'a'] }, true],
    ['Subentries', { ancestorUuid: 'a', includeAncestor: true }, { uuid: 'a' }, true],
    ['Subentries', { ancestorUuid: 'a' }, { uuid: 'a' }, false],
    ['Subentries', { path: '000002', modus: modi.STARTS_WITH }, { Subentries_path: '000002.000001' }, true],
    ['Textfield', { ...tags, elementId: undefined }, { id: 12 }, true],
    ['Textfield', { ...tags, elementId: undefined }, { id: 13 }, false],
    ['Textfield', { elementId: 404, modus: modi.EMPTY }, {}, undefined],
    [
      'Textfield',
      { elementId: allElementsFilterId, modus: modi.CONTAINS, text: 'ann' },
      { Persons_persons_sort: [{ username: 'Anna' }] },
      true,
    ],
  ];
  const userTagAssignments = [{ listId: 1, listEntryId: 12, tagIds: [4, 5] }];
  for (const [name, term, values, expected] of cases) {
    const entries = [makeEntry(1, values)];
    const matches = (negated: boolean) =>
      filterBy(entries, { AND: { TERMS: [{ elementId: categoryOf(name).id, negated, ...term }] } }, { userTagAssignments }).length === 1;
    expect([matches(false), matches(true)], `${name} ${JSON.stringify([term, values])}`).toEqual([expected === true, expected === false]);
  }
  const isAssigned = (negated: boolean): FilterTree => ({
    AND: { TERMS: [{ elementId: categoryOf('Persons').id, modus: modi.CONTAINS_CURRENT_USER, negated }] },
  });
  const entries = [makeEntry(1, { Persons_persons: [7] })];
  expect([false, true].map((negated) => filterBy(entries, isAssigned(negated), { currentUser: null }).length)).toEqual([0, 1]);
});

test('dates match periods in the time zone of the user, in the browser and on the server', () => {
  vi.useFakeTimers({ now: new Date('2024-03-07T02:00:00Z') }); // this is Wednesday evening in New York
  host.weAreOnTheClient = false;
  const custom = (dateFrom: string | null, dateTo: string | null) => ({ dateType: dates.CUSTOM, dateFrom, dateTo });
  const cases: [term: Partial<FilterTerm>, value: Record<string, unknown>, expected: boolean][] = [
    [{}, {}, true],
    [{ dateType: dates.EMPTY }, { date: null }, true],
    [{ dateType: dates.FILLED }, { date: null }, false],
    [{ dateType: dates.TODAY }, { date: null }, false],
    [{ dateType: dates.TODAY }, { date: '2024-03-06' }, true],
    [{ dateType: dates.TODAY }, { date: '2024-03-07' }, false],
    [{ dateType: dates.TODAY }, { date: '2024-03-06T05:00:00.000Z' }, true],
    [{ dateType: dates.TODAY }, { date: '2024-03-06T04:59:59.999Z' }, false],
    [{ dateType: dates.TODAY }, { date: '2024-03-07T04:59:59.999Z' }, true],
    [{ dateType: dates.TODAY }, { date: '2024-03-06T23:30:00-05:00' }, true],
    [{ dateType: dates.TODAY }, { date: '2024-03-01', endDate: '2024-03-06' }, true],
    [{ dateType: dates.TODAY }, { date: '2024-03-01', endDate: '2024-03-05' }, false],
    // an evening event ends when the next day begins
    [{ dateType: dates.TODAY }, { date: '2024-03-06T01:00:00.000Z', endDate: '2024-03-06T05:00:00.000Z', hasTime: true }, false],
    [{ dateType: dates.TODAY }, { date: '2024-03-06T01:00:00.000Z', duration: '4 hour', hasTime: true }, false],
    [{ dateType: dates.TODAY }, { date: '2024-03-04', duration: '3 day' }, true],
    [{ dateType: dates.TODAY }, { date: '2024-03-04', duration: '2 day' }, false],
    [{ dateType: dates.TOMORROW }, { date: '2024-03-04', duration: '2 week' }, true],
    [{ dateType: dates.THIS_WEEK }, { date: '2024-03-03' }, false],
    [{ dateType: dates.OVERDUE }, { date: '2024-03-05' }, true],
    [{ dateType: dates.UPCOMING }, { date: '2024-03-06' }, false],
    [custom('2024-03-06T12:00:00.000Z', null), { date: '2024-03-06' }, false],
    [custom('2024-03-06T12:00:00.000Z', null), { date: '2024-03-06T12:00:00.000Z' }, true],
    [custom(null, '2024-03-06T12:00:00.000Z'), { date: '2024-03-06' }, true],
    [custom('2024-03-08T00:00:00.000Z', '2024-03-01T00:00:00.000Z'), { date: '2024-03-06' }, false],
    [custom('2024-03-06', '2024-03-06'), { date: '2024-03-06' }, true],
    [custom('2024-03-06', '2024-03-06'), { date: '2024-03-06T05:00:00.000Z' }, true],
    [custom('2024-03-06', '2024-03-06'), { date: '2024-03-07T04:59:59.999Z' }, true],
    [custom('2024-03-06', '2024-03-06'), { date: '2024-03-07T05:00:00.000Z' }, false],
    [custom('2024-03-06', '2024-03-06'), { date: '2024-03-07' }, false],
    [custom('2024-03-07', null), { date: '2024-03-06' }, false],
    [custom(null, null), { date: '2024-03-06' }, false],
  ];
  const uuid = makeUuid(categoryOf('Date').id);
  for (const [term, value, expected] of cases) {
    const entry = makeEntry(1, Object.fromEntries(Object.entries(value).map(([suffix, part]) => [`${uuid}_${suffix}`, part])));
    const found = filterBy([entry], { AND: { TERMS: [{ elementId: categoryOf('Date').id, modus: null, ...term }] } });
    expect(found.length === 1, JSON.stringify([term, value])).toBe(expected);
  }
  const stamped = makeEntry(1, { created_at: '2024-03-06T12:00:00.000Z', deprecated_at: '2024-03-06T12:00:00.000Z' });
  for (const name of ['Created_at', 'Deprecated_at'] as const) {
    const terms = [dates.TODAY, dates.YESTERDAY].map((dateType) => ({ elementId: categoryOf(name).id, modus: null, dateType }));
    expect(terms.map((term) => filterBy([stamped], { AND: { TERMS: [term] } }).length)).toEqual([1, 0]);
  }
});

test('combines the terms of a tree, and requires only the data that it needs', () => {
  const entries = [1, 2, 3, 4].map((number) => makeEntry(number, { Number_number: number }));
  const elementId = categoryOf('Number').id;
  const from = (numberFrom: number): FilterTerm => ({ elementId, modus: modi.GREATER_OR_EQUAL, numberFrom });
  const is = (numberFrom: number): FilterTerm => ({ elementId, modus: modi.EQUALS, numberFrom });
  const tagged: FilterTerm = { type: 'userTags', tagIds: [1] };
  const cases: [FilterTree, number[]][] = [
    [{ AND: { TERMS: [from(2), { ...from(4), negated: true }] } }, [2, 3]],
    [{ OR: { TERMS: [is(1), is(3)] } }, [1, 3]],
    [{ AND: { TERMS: [from(2)], OR: { TERMS: [is(1), is(4)] } } }, [4]],
    [{ OR: { TERMS: [is(1)], AND: { TERMS: [from(2), { ...from(3), negated: true }] } } }, [1, 2]],
    [{ TERMS: [is(1), is(2)] } as FilterTree, [1, 2]],
    [{ AND: { TERMS: [from(9), tagged] } }, []],
    [{ OR: { TERMS: [from(0), tagged] } }, [1, 2, 3, 4]],
  ];
  for (const [filter, expected] of cases)
    expect(
      filterBy(entries, filter).map(({ id }) => id),
      JSON.stringify(filter),
    ).toEqual(expected);

  expect([null, { AND: { TERMS: [] } }].every((filter) => filterBy(entries, filter) === entries)).toBe(true);
  expect(() => filterBy(entries, { AND: { TERMS: [tagged, from(9)] } })).toThrow('userTagAssignments are required');
  const withoutLevel = { AND: { TERMS: [{ elementId: categoryOf('Hierarchy').id }] } };
  expect(() => filterBy(entries, withoutLevel)).toThrow('Hierarchy Filter: level is required.');
});

test('a search includes all fields that contain text', () => {
  const entry = makeEntry(1, { Number_number: 42, Categories_categories_sort: [{ name: 'Urgent' }] });
  const search = (query: string, modus: any = modi.CONTAINS) =>
    matchesSearchQuery(entry, query, modus, context.listElementsByUuid, ELEMENT_CATEGORIES);
  expect([search('42'), search('urg'), search('urgent 42'), search(''), search('', modi.EMPTY)]).toEqual([true, true, false, true, true]);

  const warn = vi.spyOn(console, 'warn').mockImplementation(() => {});
  expect(matchesSearchQuery(entry, 'x', modi.CONTAINS, undefined, ELEMENT_CATEGORIES)).toBe(true);
  expect(warn).toHaveBeenCalledWith('Fields not cached.', 1);
});

test.each<[query: string, modus: string, settings: UserSettings, ids: number[]]>([
  ['15.90', modi.CONTAINS, {}, [1]],
  ['15.9', modi.EQUALS, {}, [1]],
  ['€ 1,868.40', modi.EQUALS, {}, [2]],
  ['1868.4', modi.CONTAINS, {}, [2]],
  ['.40', modi.ENDS_WITH, {}, [2]],
  ['1249,50', modi.CONTAINS, { decimalFormat: 2 }, [3]],
  ['1.249,50', modi.CONTAINS, { decimalFormat: 2, language: 'de' }, [3]],
  ['1 249,50 €', modi.CONTAINS, { decimalFormat: 2, language: 'fr' }, [3]],
  ['0,125', modi.CONTAINS, { decimalFormat: 2 }, [4]],
  ['15,90', modi.CONTAINS, {}, []],
  ['€', modi.CONTAINS, {}, []],
])('a search for "%s" finds amounts as the user sees and types them', (text, modus, settings, ids) => {
  const price = makeElement('Number', { elementData: { format: { name: 'currency' }, currencyFormat: { symbol: '€' } } as any });
  const entries = [15.9, 1868.4, 1249.5, 0.125].map((number, index) => makeEntry(index + 1, { Number_number: number }));
  const options = { listElementsByUuid: { [price.uuid]: price }, currentUser: { ...currentUser, settings } };
  const filter = { AND: { TERMS: [{ elementId: allElementsFilterId, modus, text } as FilterTerm] } };
  expect(filterBy(entries, filter, options).map(({ id }) => id)).toEqual(ids);
  const words = { ...toSearchWords(text, settings), elements: [price], elementcategoriesById: keyBy(ELEMENT_CATEGORIES, 'id') };
  const scores = entries.map((entry) => getScoreForEntry({ ...words, entry }));
  expect(entries.filter((_entry, index) => scores[index] > 0 && scores[index] === Math.max(...scores)).map(({ id }) => id)).toEqual(ids);
});

test('fills in a new entry so that it matches the filter', () => {
  vi.useFakeTimers({ now: new Date('2024-03-07T02:00:00Z') });
  const cases: [ElementCategoryName, Partial<FilterTerm>, before: Record<string, unknown>, filled: Record<string, unknown>][] = [
    ['Textfield', { modus: modi.CONTAINS, text: 'milk' }, {}, { Textfield_text: 'milk' }],
    ['Textfield', { modus: modi.CONTAINS, text: 'milk' }, { Textfield_text: 'tea' }, {}],
    ['Textfield', { modus: modi.EMPTY, negated: true }, {}, { Textfield_text: 'Not Empty' }],
    ['Textfield', { modus: modi.EQUALS, text: 'x', negated: true }, {}, {}],
    ['Textfield', { elementId: allElementsFilterId, modus: modi.CONTAINS, text: 'milk' }, {}, { Textfield_text: 'milk' }],
    ['Number', { modus: modi.GREATER_OR_EQUAL, numberFrom: 3 }, { Number_number: 5 }, { Number_number: 3 }],
    ['Categories', { modus: modi.CONTAINS, filterCategories: [3, 5] }, {}, { Categories_categories: [3] }],
    ['Categories', { modus: modi.EQUALS, filterCategories: [3, 5] }, {}, { Categories_categories: [3, 5] }],
    ['Persons', { modus: modi.CONTAINS_CURRENT_USER }, {}, { Persons_persons: [7] }],
    ['Checkbox', { checked: 'selected' }, { Checkbox_checked: false }, { Checkbox_checked: true }],
    ['Date', { dateType: dates.NEXT_MONTH }, {}, { Date_date: toDayString('2024-04-07T02:00:00Z') }],
    ['Date', { dateType: dates.NEXT_MONTH }, { Date_hasTime: true }, { Date_date: '2024-04-07T02:00:00.000Z' }],
    ['Subentries', { connected: true }, {}, { Subentries_connected: true }],
    ['Created_at', { dateType: dates.TODAY }, {}, {}],
    ['Files', { text: 'x' }, {}, {}],
  ];
  for (const [name, term, before, filled] of cases) {
    const entry = makeEntry(1, before);
    const result = tryToMatchEntryForFilter({
      entry,
      filter: { AND: { TERMS: [{ elementId: categoryOf(name).id, ...term }] } },
      elementsById: keyBy(oneElementOfEachType, 'id'),
      elementcategoriesById: keyBy(ELEMENT_CATEGORIES, 'id'),
      userId: 7,
    });
    expect(result, `${name} ${JSON.stringify(term)}`).toEqual(makeEntry(1, { ...before, ...filled }));
    expect(entry).toEqual(makeEntry(1, before));
  }
  const single = makeElement('Categories', { elementData: { multiple: false } });
  const filter = { AND: { TERMS: [{ elementId: single.id, modus: modi.EQUALS, filterCategories: [3, 5] }] } };
  const elementcategoriesById = keyBy(ELEMENT_CATEGORIES, 'id');
  const result = tryToMatchEntryForFilter({ entry: {}, filter, elementsById: { [single.id]: single }, elementcategoriesById });
  expect(result).toEqual({ [`${single.uuid}_categories`]: [3] });
});

test('paths of subentries as display strings', () => {
  expect(['0001.0012', '0010', undefined].map(formatSubentryPath)).toEqual(['1.12.', '10.', '.']);
  expect(['0002.0003', '0001', null].map(subentryPathToDepth)).toEqual([1, 0, 0]);
  expect([null, '', '0001', '0001.0002.0010'].map(getDisplayStringForHierarchyValue)).toEqual(['-', 'Root', 'Root', '2.10']);
});
