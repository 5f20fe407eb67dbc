/*
 * Runs the filter class with the imported term, modus and service modules, while the page and the
 * store are stubs. Most tests build a stored tree with `term`, turn it into a filter with `read`
 * and compare what the filter writes or counts. `openFilter` and `filterChanged` play the page's
 * part for the highlighting.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import '../../binding/testing/all';
import { testInjector } from '../../framework/testing';
import { CODES, type FilterTree, type ListElement } from '../../shared/records';
import { categoryOf, makeElement } from '../../shared/testing/listFixture';
import type { ListFilter } from '../contracts';
import './listFilter';
import './listFilterService';
import './listFilterTerm';
import './modi';

const { allElementsFilterId, filterTermModi: modi } = CODES;
const [title, amount, done, people, date] = ['Textfield', 'Number', 'Checkbox', 'Persons', 'Date'].map((name) => makeElement(name as any));
const listElements = [title, amount, done, people, date];

let openFilter: ListFilter | null = null;
/**
 * Does nothing until a subscriber registers through the stub below; then a test calls it to report
 * a change.
 */
let filterChanged = () => {};
/**
 * The translation of the new filter's name is empty here, which makes the class fall back to its
 * built-in English name.
 */
const injector = testInjector({
  modules: ['tavrin.collection', 'tavgular'],
  provide: {
    $translate: { instant: (id: string) => (id === 'FILTERS.NEW_FILTER' ? '' : id) },
    TavrinStore: { getEcMap: () => Object.fromEntries(listElements.map(({ id, name }) => [id, categoryOf(name as any)])) },
    CollectionService: {
      getFilter: () => openFilter,
      getElements: () => listElements,
      onSelectedFilterChanged(callback: () => void) {
        filterChanged = callback;
      },
    },
  },
});
const ListFilterClass = injector.get('ListFilter');
const service = injector.get('ListFilterService');
service.initFilterAllElements(categoryOf('Textfield'));

/**
 * Without an id in `more`, the result is an unsaved filter. The assertion holds because reading
 * returns null only for missing JSON.
 */
const read = (filterTree: FilterTree, more = {}) =>
  ListFilterClass.deserializeFromJSON({ filterAsJSON: { listId: 1, filterTree, ...more }, listElements })!;
/**
 * Takes just an id, so that terms can also be built for elements outside the list, such as the
 * unknown 999.
 */
const term = (element: Pick<ListElement, 'id'>, more = {}) => ({ elementId: element.id, modus: modi.CONTAINS, negated: false, ...more });
const noDate = { elementId: date.id, modus: null, negated: false };

beforeEach(() => {
  openFilter = null;
});

test('a stored tree is restored completely, including unfinished terms and null keys; only active terms are evaluated', () => {
  // One term is active, since EMPTY needs no value, and one is unfinished. The null key has to
  // survive the round trip.
  const inner = { TERMS: [term(people, { modus: modi.EMPTY, negated: true, filterPersons: [] }), { ...noDate, dateFrom: null }] };
  const tree: FilterTree = {
    AND: {
      OR: inner,
      TERMS: [
        term(title, { text: '' }),
        term(title, { text: 'a', negated: true }),
        term(amount, { modus: modi.LESS_OR_EQUAL, numberFrom: null, numberTo: 0 }),
        term({ id: allElementsFilterId }, { text: 'b' }),
      ],
    },
  };
  // The empty description is expected back as null, because writing treats both alike.
  const filter = read(tree, { id: 7, shortId: 's', uuid: 'u', userId: 3, name: 'Mine', description: '', isPublic: false });
  expect(filter.serializeToJSON()).toEqual({
    ...{ listId: 1, id: 7, shortId: 's', uuid: 'u', userId: 3, name: 'Mine', description: null, isPublic: false },
    filterTree: tree,
  });
  // `toEqual` ignores the order of keys, so the order is checked on its own.
  expect(Object.keys(filter.serializeToJSON().filterTree!.AND!)).toEqual(['OR', 'TERMS']);
  // Two unfinished terms are missing: the date in the inner node and the empty text, which
  // `slice(1)` skips. The number term stays, as 0 is a value.
  expect(filter.buildFilterCriteria()).toEqual({ AND: { OR: { TERMS: [inner.TERMS[0]] }, TERMS: tree.AND!.TERMS!.slice(1) } });
  // The two fours differ in origin: `termCount` is the four terms of the outer node, finished or
  // not, while the total is three active outer terms plus one inner. All six terms are found.
  expect([filter.termCount, filter.getTotal(), filter.findTerms().length, filter.isStatic]).toEqual([4, 4, 6, false]);
  expect(filter.getActiveTermStrings()).toEqual(['a', 'b']);
});

test('reading terms that are no longer valid', () => {
  // Pairs a stored term with what is left of it, where undefined means that the term is dropped.
  // Keys foreign to the field vanish, and a modus that no longer fits is replaced.
  const cases: [stored: object, kept: object | undefined][] = [
    [term({ id: 999 }, { text: 'of a deleted field' }), undefined],
    [term(amount, { modus: modi.IN_RANGE, numberFrom: 1 }), { modus: modi.LESS_OR_EQUAL, numberFrom: 1 }],
    [term(title, { modus: 'unknown', text: 'a', link: 'no key of this field' }), { modus: modi.CONTAINS, text: 'a' }],
    [
      { ...noDate, dateType: 10, modus: modi.EQUALS },
      { modus: null, dateType: 10 },
    ],
  ];
  for (const [stored, kept] of cases) {
    // The null entry checks that reading skips gaps in the stored terms.
    const [found] = read({ OR: { TERMS: [stored as any, null as any] } }).findTerms();
    expect(found?.serializeToJSON()).toEqual(kept && { elementId: (stored as any).elementId, negated: false, ...kept });
  }
  expect(read({}).serializeToJSON().filterTree).toEqual({ AND: { TERMS: [] } });
  expect(ListFilterClass.deserializeFromJSON({ filterAsJSON: null, listElements })).toBeNull();
});

test('a term becomes active as soon as it has a value or needs none', () => {
  // 0 counts as a value; null, an empty text and an empty selection do not.
  const cases: [object, boolean][] = [
    [term(title), false],
    [term(title, { text: '' }), false],
    [term(title, { modus: modi.EMPTY }), true],
    [term(amount, { modus: modi.EQUALS, numberFrom: 0, numberTo: 0 }), true],
    [term(amount, { modus: modi.EQUALS, numberFrom: null }), false],
    [term(done, { modus: modi.EQUALS, checked: 'notSelected' }), true],
    [term(people, { modus: modi.CONTAINS_CURRENT_USER }), true],
    [term(people, { filterPersons: [] }), false],
  ];
  for (const [stored, active] of cases) {
    // The stored term is on both sides so that a failure shows which case it was.
    expect([stored, read({ AND: { TERMS: [stored as any] } }).findTerms()[0].active]).toEqual([stored, active]);
  }
});

test('the default filter has an unfinished term on the title and does not restrict the entries', () => {
  // The title comes second in the list, so the term cannot have been chosen by position.
  const filter = injector.get('DefaultListFilter')({ id: 3 }, { id: 1 }, [amount, title]);
  expect(filter).toMatchObject({ name: 'New Filter', isStatic: true, isPublic: true, userId: 3, termCount: 1 });
  expect(filter.buildFilterCriteria()).toEqual({ AND: { TERMS: [] } });
  expect(filter.serializeToJSON().filterTree).toEqual({ AND: { TERMS: [term(title)] } });
  expect(new ListFilterClass(1).name).toBe('New Filter');
});

test('terms can be added and removed in all nodes, also by a copy of the filter; subscribers are notified on request', () => {
  const filter = read({ AND: { TERMS: [term(title, { text: 'a' })], OR: { TERMS: [term(title, { text: 'a' })] } } });
  const changed = vi.fn();
  filter.onChange(changed);
  const copy = filter.clone();
  expect(copy.equals(filter)).toBe(true);

  const [outer, inner] = filter.findTerms();
  // Both terms have the same content, yet only the copy of `inner` is removed. The original filter
  // keeps its two terms.
  copy.removeTerm(inner);
  expect([copy.findTerms().length, filter.findTerms().length, copy.equals(filter)]).toEqual([1, 2, false]);
  // After this change the copy's term no longer equals `outer`, so removing `outer` from the copy
  // has no effect.
  outer.text = 'changed';
  copy.removeTerm(outer);
  expect(copy.findTerms()).toHaveLength(1);

  filter.addTerm(amount);
  // Adding is silent: the count rises from 1 to 2, but no subscriber has been called.
  expect([filter.termCount, changed.mock.calls.length]).toEqual([2, 0]);
  filter.removeTerms();
  // The nodes stay when their terms are removed.
  expect(filter.serializeToJSON().filterTree).toEqual({ AND: { OR: { TERMS: [] }, TERMS: [] } });
  filter.setTermTree(copy.getTermTree());
  expect([filter.termCount, changed.mock.calls.length]).toEqual([1, 1]);

  // Silences the one message that is logged before the expected error.
  vi.spyOn(console, 'error').mockImplementationOnce(() => {});
  expect(() => filter.addTerm(undefined as any)).toThrow('ListFilter: Error (see logs)');
});

test('views highlight the search texts of the open filter: in the field of the term, or in all fields', () => {
  openFilter = read({ AND: { TERMS: [term(title, { text: 'a' }), term({ id: allElementsFilterId }, { text: 'b' })] } });
  filterChanged();
  // The term on all elements adds 'b' to each field, while 'a' stays with the title.
  expect(service.highlightedFilterStrings$.getValue()).toMatchObject({ [title.id]: ['a', 'b'], [amount.id]: ['b'] });
  // The filter is emptied in place, so the service learns of it only through the callback.
  openFilter.removeTerms();
  filterChanged();
  expect(service.highlightedFilterStrings$.getValue()).toEqual({});
});
