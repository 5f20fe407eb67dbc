/*
 * Runs hand-built query trees through the leaf comparisons and both compiled filters. `optionsFor`
 * gives each tree two fields: a primary text field that implicit terms search, and a second one
 * that the name `title` reaches through its tag. The first test calls the leaf filters directly,
 * the next two compile trees for single entries and for pages, and the last expects compilation
 * itself to throw. `console.warn` is mocked throughout, because unresolved fields are reported
 * there instead of thrown.
 */
import { keyBy } from 'lodash-es';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { ELEMENT_CATEGORIES, type ElementCategoryName } from '../../records';
import { makeElement, makeEntry } from '../../testing/listFixture';
import { makeLuceneFilterForElements, makeLuceneMultiFilterForElements } from './luceneElementFilters';
import { makeLuceneUtils, type QueryTreeNode } from './luceneUtils';

const utils = makeLuceneUtils();
const field = 'title';
const otherField = 'notes';

const warn = vi.spyOn(console, 'warn');
// `void` matters: Vitest runs a function returned from `beforeEach` as cleanup, and the mock is
// itself a function. The reset drops the implementation too, so the silent one is installed again.
beforeEach(() => void warn.mockReset().mockImplementation(() => {}));
afterEach(() => vi.clearAllMocks());

const optionsFor = (query: QueryTreeNode | null, tagged: ElementCategoryName = 'Link') => ({
  query,
  elementsByUUID: keyBy(
    [makeElement('Textfield'), makeElement(tagged, { isPrimary: false, resourceTags: [{ appType: 'pemmo', tag: 'title' }] })],
    'uuid',
  ),
  elementcategoriesById: keyBy(ELEMENT_CATEGORIES, 'id'),
  appType: 'pemmo' as const,
});
const leaf = (term: string, name = '<implicit>'): QueryTreeNode => ({ field: name, term });
const join = (left: QueryTreeNode, operator: string, right: QueryTreeNode): QueryTreeNode => ({ left, operator, right });

test('the comparison depends on the type of the value', () => {
  const { getLuceneStringFilter: text, getLuceneBooleanFilter: boolean, getLuceneNumberFilter: number, getLuceneDateFilter: date } = utils;
  // Omitted flags stay undefined, which is not the same as false on one side: a range with only
  // `inclusive_min` set excludes both limits.
  const range = (term_min: string, term_max: string, inclusive_min?: boolean, inclusive_max?: boolean) => ({
    term_min,
    term_max,
    inclusive_min,
    inclusive_max,
  });
  // Each row lists values that must match and values that must not. An asterisk is special only at
  // the ends, so `mi*lk` is literal, and `*` leaves an empty text that even a missing value
  // contains. Numbers are read with `parseFloat`: `5kg` is 5, while `==5` loses one sign and
  // leaves `=5`, which is not a number and never matches. A date without a time means midnight
  // UTC, so one second later already differs.
  const cases: [typeof text, string | QueryTreeNode, matching: unknown[], others: unknown[]][] = [
    [text, 'milk', ['Oat MILK', 'milkshake'], ['tea', null]],
    [text, 'Milk*', ['milkshake'], ['oat milk']],
    [text, '*milk', ['oat milk'], ['milkshake']],
    [text, '*milk*', ['oat milk', 'milkshake'], ['tea']],
    [text, 'mi*lk', ['a mi*lk'], ['milk']],
    [text, '*', ['x', undefined], []],
    [text, '', [], ['x', '']],
    [text, '>5', ['a >5'], ['6']],
    [text, range('a', 'b', true, true), [], ['a']],
    [boolean, 'TRUE', [true], [false, undefined, 'true']],
    [boolean, 'false', [false], [true, undefined]],
    [boolean, 'yes', [], [true, false]],
    [number, '5', [5, '5.0'], [6, null, undefined]],
    [number, '=5.0', [5], [6]],
    [number, '>=5', [5, 7], [4]],
    [number, '<5', [4.5], [5, null]],
    [number, '5kg', [5], [6]],
    [number, '==5', [], [5]],
    [number, 'abc', [], [5, null]],
    [number, range('1', '5', true, true), [1, 5], [0.9, 5.1, null]],
    [number, range('1', '5', false, false), [3], [1, 5]],
    [number, range('1', '5', true, false), [1], [5]],
    [number, range('1', '5', false, true), [5], [1]],
    [number, range('1', '5', true), [3], [1, 5]],
    [number, range('*', '5', true, true), [], [1]],
    [date, '2024-03-01', ['2024-03-01T00:00:00.000Z', '2024-03-01'], ['2024-03-01T00:00:01.000Z', null]],
    [date, '>2024-03-01', ['2024-03-01T00:00:00.001Z'], ['2024-03-01T00:00:00.000Z']],
  ];
  for (const [makeFilter, query, matching, others] of cases) {
    const matches = makeFilter(typeof query === 'string' ? { term: query } : query);
    expect([matching.filter(matches), others.filter(matches)], JSON.stringify(query)).toEqual([matching, []]);
  }
});

test('combines terms of the same entry with operators', () => {
  // The index becomes the id. Entry 3 has an empty text and, through `&&`, an empty link, so only
  // negation or an empty query can select it.
  const entries = ['a', 'b', 'a b', ''].map((text, id) => makeEntry(id, { Textfield_searchText: text, Link_link: text && 'x' }));
  const [a, b] = [leaf('a'), leaf('b')];
  // For `a OR NOT b`, entry 1 fails because it has only `b`, and entry 3 passes because it has
  // neither. A node with `left` but no operator counts as its child.
  const cases: [QueryTreeNode | null, number[]][] = [
    [null, [0, 1, 2, 3]],
    [{}, [0, 1, 2, 3]],
    [{ left: a, other: 1 }, [0, 2]],
    [join(a, '<implicit>', b), [2]],
    [join(a, 'AND', b), [2]],
    [join(a, 'OR', b), [0, 1, 2]],
    [join(a, 'NOT', b), [0]],
    [join(a, 'AND NOT', b), [0]],
    [join(a, 'OR NOT', b), [0, 2, 3]],
    [join(leaf('*'), 'NOT', a), [1, 3]],
    [leaf('x', field), [0, 1, 2]],
    [join(leaf('x', otherField), 'OR', b), [1, 2]],
    [leaf('x', 'constructor'), []],
  ];
  for (const [query, expected] of cases) {
    expect(
      entries.filter(makeLuceneFilterForElements(optionsFor(query))).map(({ id }) => id),
      JSON.stringify(query),
    ).toEqual(expected);
  }
  // Fields are looked up during compilation, so each unknown name warns once although four entries
  // are filtered. `constructor` must not be found as an inherited property.
  expect(warn.mock.calls).toEqual([otherField, 'constructor'].map((name) => ['Did not find any element for field: ', name]));

  expect(entries.some(makeLuceneFilterForElements(optionsFor(leaf('x', field), 'Persons')))).toBe(false);
  expect(warn).toHaveBeenLastCalledWith('Unsupported elementcategory: ', 'Persons');
});

test('different blocks of a page can match the parts of a query', () => {
  const page = ['b', 'a', 'c'].map((text, id) => makeEntry(id, { Textfield_searchText: text }));
  const [a, b, none] = ['a', 'b', 'none'].map((term) => leaf(term));
  // Ids are in result order: matches of the left side come first, so `a AND b` gives 1 before 0.
  // `a OR a` finds entry 1 twice but returns it once. `none OR NOT none` holds logically, yet has
  // no matching entries to return.
  const cases: [QueryTreeNode | null, number[]][] = [
    [null, [0, 1, 2]],
    [join(a, '<implicit>', b), [1, 0]],
    [join(a, 'AND', none), []],
    [join(a, 'OR', a), [1]],
    [join(a, 'NOT', b), []],
    [join(a, 'NOT', none), [1]],
    [join(a, 'OR NOT', b), [1, 0]],
    [join(none, 'OR NOT', none), []],
  ];
  for (const [query, expected] of cases) {
    const select = makeLuceneMultiFilterForElements(optionsFor(query));
    expect(
      select(page).map(({ id }) => id),
      JSON.stringify(query),
    ).toEqual(expected);
  }
});

test('rejects an invalid tree as a whole, also if the invalid part would not be evaluated', () => {
  for (const make of [makeLuceneFilterForElements, makeLuceneMultiFilterForElements]) {
    // Evaluation would stop at `none`, so the error can only come from compiling the right side.
    const faulty = join(leaf('none'), 'AND', join(leaf('a'), 'constructor', leaf('b')));
    expect(() => make(optionsFor(faulty))).toThrow('Invalid operator: constructor');
    expect(() => make(optionsFor({ term: 'a' }))).toThrow('Invalid query expression');
  }
});
