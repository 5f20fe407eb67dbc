import { keyBy } from 'lodash-es';
import { expect, test, vi } from 'vitest';
import { ELEMENT_CATEGORIES, type ElementCategoryName, type ListElement, type ListEntry, type OrderTerm } from '../../records';
import { categoryOf, makeElement, makeEntry, makeUuid, oneElementOfEachType } from '../../testing/listFixture';
import { extractListsThatMatchSourceFilter } from '../filters/sources';
import { getEntryDefaultsForElement, toISODateString } from './entryDefaults';
import { compareSortKeys, getListEntrySortingHandler, getListEntrySortingHandlerForSources, sortListEntries } from './sorting';
import { evaluateSubentryPathsForElement } from './subentries';

const idsSortedBy = (entries: ListEntry[], orderBy?: OrderTerm | OrderTerm[], listElements: ListElement[] = oneElementOfEachType) =>
  sortListEntries(entries, getListEntrySortingHandler({ orderBy, listElements, elementcategories: ELEMENT_CATEGORIES })).map(
    ({ id }) => id,
  );

test('sorts by the values of fields, empty ones last in both directions', () => {
  const categories = makeElement('Categories', { elementData: { predefinedCategories: [{ id: 30 }, { id: 20 }, { id: 10 }] as any } });
  const named = (...names: string[]) => names.map((displayString) => ({ displayString }));
  // the values of the entries 1, 2 and so on in ascending order; the last ones are empty
  const cases: [ElementCategoryName, rows: Record<string, unknown>[]][] = [
    ['Textfield', [{ text: 'Ant' }, { text: 'bee' }, { text: 'éclair' }, { text: '' }, {}]],
    ['Number', [{ number: -3 }, { number: 0 }, { number: 10 }, { number: null }, {}]],
    ['Date', [{ date: '2024-03-05' }, { date: '2024-03-06T12:00:00.000Z' }, { date: '2024-03-08' }, { date: '' }, { date: null }]],
    [
      'Categories',
      [{ categories: [30] }, { categories: [20, 30] }, { categories: [10, 30] }, { categories: [10, 20] }, { categories: [] }],
    ],
    ['Persons', [{ persons: [1] }, { persons: [2] }, { persons: [1, 3] }, { persons: [] }, {}]],
    [
      'References',
      [
        { references: ['x'], references_sort: named('Ant') },
        { references: ['y', 'z'], references_sort: named('Bee', 'ant') },
        { references: ['z'], references_sort: named('cat') },
        { references: [] },
        {},
      ],
    ],
    ['Subentries', [{ path: '000001' }, { path: '000001.000002' }, { path: '000010' }, {}]],
  ];
  for (const [name, rows] of cases) {
    const entries = rows.map((row, index) =>
      makeEntry(index + 1, Object.fromEntries(Object.entries(row).map(([suffix, value]) => [`${name}_${suffix}`, value]))),
    );
    const mixed = [3, 1, 4, 2, 0].filter((index) => index < entries.length).map((index) => entries[index]);
    const sorted = (direction: 'asc' | 'DESC') =>
      idsSortedBy(mixed, [{ elementId: categoryOf(name).id, direction }, { column: 'id' }], [makeElement(name), categories]);
    const filled = rows.filter((row) =>
      Object.values(row).some((value) => (Array.isArray(value) ? value.length > 0 : value || value === 0)),
    );
    const empty = entries.slice(filled.length).map(({ id }) => id);
    const ids = entries.slice(0, filled.length).map(({ id }) => id);
    expect(sorted('asc'), name).toEqual([...ids, ...empty]);
    expect(sorted('DESC'), name).toEqual([...ids.reverse(), ...empty]);
  }
});

test('sorts keys of different types', () => {
  const keys = [Number.NEGATIVE_INFINITY, false, true, -1, 2, '', 'a', '\uffff', Number.POSITIVE_INFINITY, null];
  for (const [index, key] of keys.entries()) {
    for (const [otherIndex, other] of keys.entries()) {
      expect(Math.sign(compareSortKeys(key, other)), `${String(key)} ${String(other)}`).toBe(Math.sign(index - otherIndex));
    }
  }
});

test('sort orders: defaults, columns, tasks, and deleted fields', () => {
  const warn = vi.spyOn(console, 'warn').mockImplementation(() => {});
  const entries = [makeEntry(1, { sortOrder: '10' }), makeEntry(2, { sortOrder: '9' }), makeEntry(3, { sortOrder: 9 })];
  expect(idsSortedBy(entries)).toEqual([2, 3, 1]);
  expect(idsSortedBy(entries, [])).toEqual([1, 2, 3]);
  expect(
    idsSortedBy(entries, [
      { elementId: 404, direction: 'asc' },
      { column: 'id', direction: 'desc' },
    ]),
  ).toEqual([3, 2, 1]);
  expect(warn).toHaveBeenCalledWith('Field not found.', { elementId: 404, direction: 'asc' });

  const created = [makeEntry(1, { created_at: '2024-01-02T00:00:00.000Z' }), makeEntry(2, { created_at: '2024-01-03T00:00:00.000Z' })];
  (created[1] as any).origin_created_at = '2024-01-01T00:00:00.000Z';
  expect(idsSortedBy(created, { elementShortId: makeElement('Created_at').shortId })).toEqual([2, 1]);

  const options = { listElements: [], elementcategories: ELEMENT_CATEGORIES, orderBy: { column: 'taskIsDone' } };
  const taskData = { listElementKey: 'x_categories' as const, done: { id: 5 } };
  const tasks = [[5], [5, 6], undefined].map((x_categories, id) => makeEntry(id, { x_categories }));
  const [isDone] = getListEntrySortingHandler({ ...options, taskData }).functions;
  expect(tasks.map(isDone)).toEqual([true, false, false]);
  expect(getListEntrySortingHandler(options).functions.map((getKey) => getKey(tasks[0]))).toEqual([false]);
  warn.mockRestore();
});

test('entries of several lists are sorted by as many criteria as the longest order has, each by its own fields', () => {
  const [text, number] = [makeElement('Textfield'), makeElement('Number')];
  const { functions, directions } = getListEntrySortingHandlerForSources({
    sources: [
      { listId: 1, orderBy: [{ elementId: text.id }] },
      { listId: 2, orderBy: [{ elementId: number.id, direction: 'DESC' }, { column: 'sourceIndex' }] },
    ],
    listElementsByListId: { 1: [text], 2: [number] },
    elementcategories: ELEMENT_CATEGORIES,
  });
  expect(directions).toEqual(['desc', '']);
  const entries = [makeEntry(1, { Textfield_text: 'A' }), makeEntry(2, { listId: 2, Number_number: 4 }), makeEntry(3, { listId: 3 })];
  expect(entries.map((entry) => functions.map((getKey) => getKey(entry)))).toEqual([
    ['a', -1],
    [4, 1],
    [-1, -1],
  ]);
  const none = { sources: [], listElementsByListId: {}, elementcategories: [] };
  expect(getListEntrySortingHandlerForSources(none)).toEqual({ functions: [], directions: [] });
});

test('computes the keys of a tree from the lists of subentries', () => {
  const subentries = makeElement('Subentries');
  const make = (id: number, children: number[], values: Record<string, unknown> = {}) =>
    makeEntry(id, { Subentries_references: children.map((child) => makeUuid(1000 + child)), ...values });
  const evaluate = (entries: ListEntry[], topLevelOrderWasAffected = true) => {
    const changes: [number, string][] = [];
    evaluateSubentryPathsForElement({
      listElement: subentries,
      listEntriesByUuid: keyBy(entries, 'uuid'),
      markListEntryAsUpdated: ({ id }, type) => changes.push([id, type]),
      topLevelOrderWasAffected,
    });
    return changes;
  };
  const pathsOf = (entries: ListEntry[]) => entries.map((entry) => (entry as any)[`${subentries.uuid}_path`]);

  const removed = '2024-01-01T00:00:00.000Z';
  // entry 99 does not exist, but keeps its position
  const entries = [make(1, []), make(2, [4, 99, 3]), make(3, [5]), make(4, [], { deprecated_at: removed }), make(5, [])];
  expect(evaluate(entries)).toEqual([
    [1, 'CHANGED'],
    [2, 'CHANGED'],
    [4, 'ADDED'],
    [3, 'CHANGED'],
    [5, 'CHANGED'],
  ]);
  expect(pathsOf(entries)).toEqual(['000001', '000002', '000002.000003', '000002.000001', '000002.000003.000001']);
  expect(entries[4]).toMatchObject({
    [`${subentries.uuid}_parents`]: [makeUuid(1002), makeUuid(1003)],
    [`${subentries.uuid}_sortOrder`]: null,
  });
  expect(evaluate(entries)).toEqual([]);

  entries[1].deprecated_at = removed;
  expect(evaluate(entries, false).map(([, type]) => type)).toEqual(['REMOVED', 'REMOVED', 'REMOVED']);
  expect(entries[4].deprecated_at).toBe(removed);

  const connected = [make(1, [], { Subentries_connected: false }), make(2, [], { Subentries_connected: true }), make(3, [])];
  evaluate(connected);
  expect(pathsOf(connected)).toEqual(['000003', '000002', '000001']);
  const withoutPlace = [make(1, [], { Subentries_sortOrder: 0 }), make(2, [], { id: undefined })];
  evaluate(withoutPlace);
  expect(withoutPlace.map((entry) => (entry as any)[`${subentries.uuid}_sortOrder`])).toEqual([1, 1_000_001]);
  // an entry that has left its parent gets its position immediately
  const family = [make(1, [2]), make(2, []), make(3, [])];
  evaluate(family);
  Object.assign(family[0], { [`${subentries.uuid}_references`]: [] });
  expect([evaluate(family).length, pathsOf(family), evaluate(family)]).toEqual([2, ['000001', '000002', '000003'], []]);
  expect(() => evaluate([make(1, [3]), make(2, [3]), make(3, [])])).toThrow('Cyclic hierarchy detected');
  expect(evaluate([make(1, [2]), make(2, [1])])).toEqual([]);
});

test('the lists that a source filter selects', () => {
  const list = (id: number, isBuilding = false) => ({ id, isBuilding });
  const workspaces = [
    { id: 1, organizationId: 10, lists: [list(1), list(2, true), list(3)] },
    { id: 2, organizationId: 10, lists: [list(4)] },
    { id: 3, organizationId: 20, lists: [list(5)] },
  ];
  const cases: [Parameters<typeof extractListsThatMatchSourceFilter>[0]['sourceFilter'], number[]][] = [
    [{ mode: 'denyList' }, [1, 3, 4, 5]],
    [{ mode: 'denyList', organizationIds: [20], workspaceIds: [2], listIds: [3] }, [1]],
    [{ mode: 'allowList', organizationIds: [10] }, [1, 3, 4]],
    [{ mode: 'allowList', workspaceIds: [2], listIds: [5, 2] }, [4, 5]],
    [{ mode: 'allowList' }, []],
    [{}, [1, 3, 4, 5]],
  ];
  for (const [sourceFilter, expected] of cases) {
    expect(extractListsThatMatchSourceFilter({ workspaces, sourceFilter }).map(({ id }) => id)).toEqual(expected);
  }
});

test('default values of a new entry', () => {
  vi.useFakeTimers({ now: new Date(2024, 2, 5, 23, 30) });
  const businessData = { date: 'now', hasTime: false, tags: { a: 1 } };
  const defaults = getEntryDefaultsForElement({ uuid: 'u', businessData });
  expect(defaults).toEqual({ u_date: '2024-03-05', u_hasTime: false, u_tags: { a: 1 } });
  expect(defaults.u_tags).not.toBe(businessData.tags);
  expect(toISODateString({ date: new Date(), hasTime: true })).toBe(new Date().toISOString());
  vi.useRealTimers();
});
