import { keyBy } from 'lodash-es';
import { expect, test, vi } from 'vitest';
import { tableViewAggregations, tableViewNumberAggregations } from '../../constants/aggregations';
import { filterTermModi as modi } from '../../constants/filters';
import { TavrinErrorCodes } from '../../errorCodes';
import { CODES, ELEMENT_CATEGORIES, type FilterTree, type ListElement, type ListEntry } from '../../records';
import { categoryOf, makeElement, makeEntry, oneElementOfEachType } from '../../testing/listFixture';
import { countEntries, filterAndPage, searchEntries } from '../filters/filterAndPage';
import { dependsOnElement } from './elementDependency';
import { type BoardOptions, buildKanbanViewData } from './kanbanViewData';
import { buildListViewData } from './listViewData';
import { buildTableAggregations } from './tableAggregations';

const dataOf = (listEntries: ListEntry[], listElements: ListElement[] = oneElementOfEachType) => ({
  listEntries,
  listElementsByUuid: keyBy(listElements, 'uuid'),
  elementcategories: ELEMENT_CATEGORIES,
  currentUser: null,
});
const idsOf = (entries: ListEntry[]) => entries.map(({ id }) => id);
const removed = { deprecated_at: '2024-01-01T00:00:00.000Z' };
const atLeast = (numberFrom: number): FilterTree => ({
  AND: { TERMS: [{ elementId: categoryOf('Number').id, modus: modi.GREATER_OR_EQUAL, numberFrom }] },
});

test('pages of entries', () => {
  const entries = [4, 2, 3, 1, 5].map((id) => makeEntry(id, { Number_number: id % 2, sortOrder: 10 - id, ...(id === 5 ? removed : {}) }));
  const data = dataOf(entries);
  const byNumber = { elementId: categoryOf('Number').id, direction: 'desc' as const };
  const cases: [object, number[]][] = [
    [{}, [1, 2, 3, 4]],
    [{ orderBy: byNumber }, [1, 3, 2, 4]],
    [{ orderBy: [{ column: 'sortOrder' }], skip: 1, limit: 2 }, [3, 2]],
    [{ skip: 9 }, []],
    [{ allowDeprecated: true }, [1, 2, 3, 4, 5]],
    [{ allowDeprecated: true, onlyDeprecated: true }, [5]],
    [{ onlyDeprecated: true }, [1, 2, 3, 4]],
    [{ excludeListEntryUUIDs: [entries[0].uuid], filter: atLeast(0) }, [1, 2, 3]],
    [{ filter: atLeast(1) }, [1, 3]],
  ];
  for (const [options, expected] of cases) {
    expect(idsOf(filterAndPage({ ...data, ...options })), JSON.stringify(options)).toEqual(expected);
  }
  expect(countEntries({ ...data, filter: atLeast(1) })).toEqual({ total: 4, filteredTotal: 2 });
  expect(countEntries({ ...data, allowDeprecated: true })).toEqual({ total: 5, filteredTotal: 5 });

  expect(idsOf(searchEntries({ ...data, query: '', limit: 2 }))).toEqual([4, 3]);
  expect(idsOf(searchEntries({ ...data, query: '1' }))).toEqual([3, 1]);
  expect(searchEntries({ ...data, query: '1', elementId: categoryOf('Textfield').id })).toEqual([]);
});

test('the list view: open tasks first, each group in its order', () => {
  const key = `${makeElement('Categories').uuid}_categories` as const;
  const entries = [
    makeEntry(1, { Categories_categories: [9], Number_number: 1, sortOrder: '1' }),
    makeEntry(2, { Number_number: 1, sortOrder: 'none' }),
    makeEntry(3, { Categories_categories: [8], sortOrder: '10' }),
    makeEntry(4, { Number_number: 1, sortOrder: 9 }),
    makeEntry(5, removed),
  ];
  const taskData = { listElementKey: key, done: { id: 9 } };
  const { listEntries, ...counts } = buildListViewData({ ...dataOf(entries), taskData });
  expect(idsOf(listEntries)).toEqual([4, 3, 2, 1]);
  expect(counts).toEqual({
    countData: { total: 4, filteredTotal: 4 },
    countDataPerGroup: { todo: { total: 3, filteredTotal: 3 }, done: { total: 1, filteredTotal: 1 } },
  });
  const filtered = buildListViewData({ ...dataOf(entries), taskData, filter: atLeast(1), skip: 1 });
  expect(idsOf(filtered.listEntries)).toEqual([2, 1]);
  expect(filtered.countDataPerGroup).toEqual({ todo: { total: 3, filteredTotal: 2 }, done: { total: 1, filteredTotal: 1 } });
  const plain = buildListViewData({ ...dataOf(entries), taskData: null });
  expect([idsOf(plain.listEntries), 'countDataPerGroup' in plain]).toEqual([[1, 4, 3, 2], false]);
  const sorted = buildListViewData({ ...dataOf(entries), taskData: null, sort: [{ column: 'id', direction: 'desc' }] });
  expect(idsOf(sorted.listEntries)).toEqual([4, 3, 2, 1]);
});

/* ------------------------------------------------------------------- board */

const categories = makeElement('Categories', {
  elementData: { predefinedCategories: [{ id: 2 }, { id: 5 }, { id: 6, ...removed }, { id: 9 }] as any },
});
const keyX = `${categories.uuid}_categories`;
const board = (listEntries: ListEntry[], options: Partial<BoardOptions> = {}) =>
  buildKanbanViewData({
    ...dataOf(listEntries, [categories, makeElement('Persons'), makeElement('Number'), makeElement('Textfield')]),
    list: { visibility: CODES.listVisibilityTypes.LIST_MEMBERS },
    categorySortOrders: [],
    listAccesses: [],
    workspaceAccesses: [],
    elementIdX: categories.id,
    ...options,
  });
const boardEntries = [
  makeEntry(1, { Categories_categories: [9], Number_number: 1, Persons_persons: [7] }),
  makeEntry(2, { Categories_categories: [5, 2], Number_number: 2, Persons_persons: [7] }),
  makeEntry(3, { Number_number: 4 }),
  makeEntry(4, { Categories_categories: [2], Number_number: 8 }),
  makeEntry(5, { Categories_categories: [2, 5], Persons_persons: [7] }),
  makeEntry(6, { Categories_categories: [9], ...removed }),
];

test('a board has a column for each combination, with counts and sums', () => {
  const aggregateParams = { elementId: categoryOf('Number').id, aggregateModus: 'SUM' };
  const data = board(boardEntries, { filter: atLeast(2), aggregateParams, limitPerCategory: 1 });
  expect(idsOf(data.kanbanData)).toEqual([4, 2, 3]);
  expect(data.kanbanCountData).toEqual({
    total: 5,
    filteredTotal: 3,
    totalPerColumn: [
      { total: 1, filteredTotal: 1, [keyX]: [2] },
      { total: 1, filteredTotal: 0, [keyX]: [9] },
      { total: 2, filteredTotal: 1, [keyX]: [2, 5] },
      { total: 1, filteredTotal: 1, [keyX]: [] },
    ],
    totalPerCell: data.kanbanCountData.totalPerColumn,
    totalPerSection: [],
  });
  expect(data.kanbanAggregationData).toEqual({
    aggregationsPerColumn: [
      { aggregation: 8, filteredAggregation: 8, [keyX]: [2] },
      { aggregation: 1, filteredAggregation: 0, [keyX]: [9] },
      { aggregation: 2, filteredAggregation: 2, [keyX]: [2, 5] },
      { aggregation: 4, filteredAggregation: 4, [keyX]: [] },
    ],
    aggregationsPerCell: data.kanbanAggregationData.aggregationsPerColumn,
    aggregationsPerSection: [],
  });
  expect([data.elementX.id, data.elementY, data.kanbanSortedCategoryIdsY]).toEqual([categories.id, null, []]);
  expect(idsOf(board(boardEntries, { orderBy: { column: 'id', direction: 'DESC' } }).kanbanData)).toEqual([4, 1, 5, 2, 3]);

  const counted = board(boardEntries, { limitPerCategory: 0 });
  expect([counted.kanbanData, counted.kanbanCountData.filteredTotal]).toEqual([[], 5]);
});

test('a board with sections counts the entries in each cell', () => {
  const persons = makeElement('Persons');
  const keyY = `${persons.uuid}_persons`;
  const { kanbanCountData, kanbanData, kanbanSortedCategoryIdsY } = board(boardEntries, { elementIdY: persons.id });
  expect(idsOf(kanbanData)).toEqual([1, 2, 5, 4, 3]);
  expect(kanbanCountData.totalPerCell).toEqual([
    { total: 1, filteredTotal: 1, [keyX]: [9], [keyY]: [7] },
    { total: 2, filteredTotal: 2, [keyX]: [2, 5], [keyY]: [7] },
    { total: 1, filteredTotal: 1, [keyX]: [2], [keyY]: [] },
    { total: 1, filteredTotal: 1, [keyX]: [], [keyY]: [] },
  ]);
  expect(kanbanCountData.totalPerSection).toEqual([
    { total: 3, filteredTotal: 3, [keyY]: [7] },
    { total: 2, filteredTotal: 2, [keyY]: [] },
  ]);
  expect(kanbanSortedCategoryIdsY).toEqual([[], [7]]);

  const filtered = board(boardEntries, { elementIdY: persons.id, filter: atLeast(2) });
  expect(idsOf(filtered.kanbanData)).toEqual([2, 4, 3]);
  const countsOf = (counts: { total: number; filteredTotal: number }[]) => counts.map(({ total, filteredTotal }) => [total, filteredTotal]);
  const { filteredTotal, totalPerCell, totalPerSection } = filtered.kanbanCountData;
  expect([filteredTotal, countsOf(totalPerCell), countsOf(totalPerSection)]).toEqual([
    3,
    [
      [1, 0],
      [2, 1],
      [1, 1],
      [1, 1],
    ],
    [
      [3, 1],
      [2, 2],
    ],
  ]);
});

test('sorts columns by the stored order, then by the options of the field, then by first use', () => {
  const stored = (...sortedCategoryIds: number[][]) => [{ listId: 1, elementId: categories.id, sortedCategoryIds }];
  const order = (categorySortOrders: BoardOptions['categorySortOrders']) =>
    board(boardEntries, { categorySortOrders }).kanbanSortedCategoryIdsX;
  expect(order([])).toEqual([[], [2], [5], [9], [2, 5]]);
  expect(order(stored([5], [2]))).toEqual([[], [5], [2], [9], [2, 5]]);
  expect(order(stored([5, 2], [], [77]))).toEqual([[2, 5], [], [2], [5], [9]]);

  const access = (userId: number | null) => ({ userId }) as any;
  const persons = {
    elementIdX: categoryOf('Persons').id,
    listAccesses: [access(3), access(null)],
    workspaceAccesses: [access(3), access(1)],
  };
  expect(board([], persons).kanbanSortedCategoryIdsX).toEqual([[3]]);
  const list = { visibility: CODES.listVisibilityTypes.LIST_AND_WORKSPACE_MEMBERS };
  expect(board([], { ...persons, list }).kanbanSortedCategoryIdsX).toEqual([[3], [1]]);
});

test('invalid options of a board', () => {
  const problem = (options: Partial<BoardOptions>) => {
    try {
      return board(boardEntries, options).kanbanAggregationData.aggregationsPerColumn;
    } catch (error) {
      return error;
    }
  };
  expect(problem({ elementIdX: 404 })).toBe(TavrinErrorCodes.NOT_FOUND);
  expect(problem({ elementIdX: categoryOf('Number').id })).toBe(TavrinErrorCodes.BAD_REQUEST);

  const warn = vi.spyOn(console, 'warn').mockImplementation(() => {});
  const sums: [name: 'Textfield' | 'Number' | 'Link', modus: string][] = [
    ['Link', 'SUM'],
    ['Textfield', 'SUM'],
    ['Number', 'AVG'],
  ];
  for (const [name, aggregateModus] of sums) {
    expect(problem({ aggregateParams: { elementId: categoryOf(name).id, aggregateModus } })).toEqual([]);
  }
  expect(warn.mock.calls).toEqual([
    ['Aggregation element not found.'],
    ['Aggregation elementcategory not supported.'],
    ['Aggregation mode not supported.', 'AVG'],
  ]);
  warn.mockRestore();
});

/* ------------------------------------------------------------------- table */

test('totals of a table', () => {
  const [number, text, checkbox, formula] = (['Number', 'Textfield', 'Checkbox', 'Formula'] as const).map((name) => makeElement(name));
  const entries = [
    makeEntry(1, { Number_number: 2, Textfield_text: 'a', Checkbox_checked: false, Formula_value: '2.5' }),
    makeEntry(2, { Number_number: 4, Textfield_text: '', Checkbox_checked: null, Formula_value: null }),
    makeEntry(3, { Textfield_text: 'b', Checkbox_checked: true }),
    makeEntry(4, { Number_number: 100, ...removed }),
  ];
  const compute = (aggregate: Record<string, string | null>, filter: FilterTree | null = null, more: object = {}) =>
    buildTableAggregations({ ...dataOf(entries, [number, text, checkbox, formula]), aggregate, filter, ...more });

  const none = { [number.uuid]: null, [text.uuid]: null, [checkbox.uuid]: null, [formula.uuid]: null };
  const { SUM, MIN, MAX, AVG } = tableViewNumberAggregations;
  const figures = [SUM, MIN, MAX, AVG].map(({ id }) => compute({ ...none, [number.uuid]: id }).aggregateBefore);
  expect(figures).toEqual([6, 2, 4, 2].map((figure) => ({ [`${number.uuid}_number_agg`]: figure })));
  const least = compute({ ...none, [number.uuid]: MIN.id }, null, { excludeListEntryUUIDs: [entries[0].uuid, entries[1].uuid] });
  expect(least).toMatchObject({ aggregateBefore: {}, aggregatePercent: {}, total: 1 });

  const usual = compute({});
  const [numberKey, textKey] = [`${number.uuid}_number_agg`, `${text.uuid}_agg`];
  expect(usual).toEqual({
    aggregateBefore: { [numberKey]: 6, [textKey]: 2, [`${checkbox.uuid}_agg`]: 1, [`${formula.uuid}_number_agg`]: 2.5 },
    aggregateAfter: usual.aggregateBefore,
    aggregatePercent: { [numberKey]: 100, [textKey]: 100, [`${checkbox.uuid}_agg`]: 100, [`${formula.uuid}_number_agg`]: 100 },
    total: 3,
    filteredTotal: 3,
  });

  // the text field was a number before it was converted
  expect(compute({ [text.uuid]: SUM.id })).toEqual(usual);

  const filtered = compute({ [text.uuid]: tableViewAggregations.EMPTY.id }, atLeast(3));
  expect(filtered).toMatchObject({
    aggregateBefore: { [numberKey]: 6, [textKey]: 1 },
    aggregateAfter: { [numberKey]: 4, [textKey]: 1 },
    aggregatePercent: { [numberKey]: 66.67, [textKey]: 100 },
    filteredTotal: 1,
  });
});

test.each([
  ['TABLE', {}, true],
  ['TABLE', { u: { isHidden: true } }, false],
  ['GANTT', { u: {} }, false],
  ['GANTT', { u: { isHidden: false } }, true],
  ['GANTT', { dateElementShortId: 's' }, true],
  ['KANBAN', { sortByY: 's' }, true],
  ['LIST', { sortByY: 's' }, false],
  ['FORM', { pages: [{}, { controls: [{ elementId: 4 }] }] }, true],
  ['OUTLINE', {}, false],
] as const)('dependsOnElement: a %s view with %j is %s', (type, settings, expected) => {
  const view = { type: CODES.viewTypes[type], settings };
  expect(dependsOnElement(view, { id: 4, shortId: 's', uuid: 'u' }, 'Date')).toBe(expected);
});
