/*
 * Checks how filter trees are combined, read and built. The trees are small literals made from
 * four shared terms, so each expected result can be compared with its inputs by eye. The last test
 * takes its fields from the real element categories, so a change to their filter keys shows up
 * here.
 */
import { expect, test, vi } from 'vitest';
import { filterOperators, filterTermModi } from '../../constants/filters';
import { ELEMENT_CATEGORIES, type FilterTerm, type FilterTree } from '../../records';
import {
  combineFilterTrees,
  getAllFilterTerms,
  getFilterOperator,
  isFilterEmpty,
  isMultiLevelFilter,
  makeFilterTreeBuilder,
} from './filterTrees';

const [a, b, c, d]: FilterTerm[] = [1, 2, 3, 4].map((elementId) => ({ elementId }));

test('combines two trees, so that both must match', () => {
  const and = (...terms: FilterTerm[]): FilterTree => ({ AND: { TERMS: terms } });
  const or = (...terms: FilterTerm[]): FilterTree => ({ OR: { TERMS: terms } });
  const nested: FilterTree = { AND: { TERMS: [a], OR: { TERMS: [b, c] } } };
  const deep: FilterTree = { AND: { TERMS: [a], AND: { TERMS: [b] } } };

  // Each row holds the two inputs and the expected result. The rows cover empty input, two flat
  // AND trees, two OR trees, different operators in both orders, and AND trees that are already
  // nested.
  const cases: [FilterTree | null, FilterTree | null, FilterTree | null][] = [
    [null, and(), null],
    [and(a), and(b, c), and(a, b, c)],
    [or(a, b), or(c, d), { AND: { OR: { TERMS: [a, b] }, AND: or(c, d) as any } }],
    [and(a), or(b, c), { AND: { ...and(a), ...or(b, c) } }],
    [or(b, c), and(a), { AND: { ...or(b, c), ...and(a) } }],
    [nested, and(d), { AND: { TERMS: [a], OR: { TERMS: [b, c] }, AND: { TERMS: [d] } } }],
    [deep, nested, { AND: { TERMS: [a], AND: { TERMS: [b], AND: nested.AND } } }],
  ];
  for (const [one, other, expected] of cases) {
    // The snapshot proves that combining leaves its inputs untouched, which matters where a nested
    // node is attached.
    const before = structuredClone([one, other]);
    expect(combineFilterTrees(one, other)).toEqual(expected);
    expect([one, other]).toEqual(before);
  }
  // With one side empty the other must come back as the same object, hence the comparison by
  // identity and not by content.
  const tree = and(a);
  expect([combineFilterTrees(null, tree), combineFilterTrees(tree, and())].every((result) => result === tree)).toBe(true);
});

test('the terms and operators of a tree', () => {
  const warn = vi.spyOn(console, 'warn').mockImplementation(() => {});
  // AND stands before TERMS, so the nested term b is collected before a. XOR is an unknown key
  // that must cause a warning and nothing else.
  const tree: any = { OR: { AND: { TERMS: [b] }, TERMS: [a], XOR: {} } };
  expect(getAllFilterTerms(tree)).toEqual([b, a]);
  // This has to come before the next checks, because they walk the same tree again and add further
  // warnings.
  expect(warn.mock.calls).toEqual([['Unexpected key: ', 'XOR']]);
  expect([isFilterEmpty(null), isFilterEmpty({ AND: { OR: {} } }), isFilterEmpty(tree)]).toEqual([true, true, false]);
  expect([isMultiLevelFilter({ AND: { TERMS: [a] } }), isMultiLevelFilter(tree), isMultiLevelFilter({})]).toEqual([false, true, false]);
  expect([getFilterOperator(tree), getFilterOperator({}), getFilterOperator({ XOR: 1 } as any)]).toEqual([
    filterOperators.OR,
    filterOperators.AND,
    filterOperators.AND,
  ]);
});

test('the builder stores values where the server and the evaluation expect them', () => {
  const idOf = (name: string) => ELEMENT_CATEGORIES.find((category) => category.name === name)?.id as number;
  // The ids follow the order of the names: Number is 1, Categories 2, Date 3 and Subentries 4.
  const listElements = ['Number', 'Categories', 'Date', 'Subentries'].map((name, index) => ({
    id: index + 1,
    elementcategory: idOf(name),
  }));
  const builder = makeFilterTreeBuilder({ listElements, elementcategories: ELEMENT_CATEGORIES });
  const { CONTAINS, EQUALS, LESS_OR_EQUAL } = filterTermModi;

  // The same value 5 goes to numberFrom by default and to numberTo for LESS_OR_EQUAL.
  expect(builder.term({ elementId: 1, value: 5 })).toEqual({ elementId: 1, modus: CONTAINS, negated: false, numberFrom: 5 });
  expect(builder.term({ elementId: 1, value: 5, modus: LESS_OR_EQUAL })).toEqual({
    elementId: 1,
    modus: LESS_OR_EQUAL,
    negated: false,
    numberTo: 5,
  });
  expect(builder.term({ elementId: 2, value: [7], modus: EQUALS, negated: true })).toEqual({
    elementId: 2,
    modus: EQUALS,
    negated: true,
    filterCategories: [7],
  });
  expect(() => builder.term({ elementId: 99 })).toThrow('99');
  expect(builder.dateTerm({ elementId: 3 })).toMatchObject({ elementId: 3, modus: null, dateType: 0 });
  // A lower bound of 0 must survive and not be taken for a missing one.
  expect(builder.subentryTerm({ elementId: 4, lower: 0 })).toMatchObject({ modus: EQUALS, lower: 0, connected: null, ancestorUuid: null });

  const terms = [builder.allElementsTerm({ text: 'x' })];
  const baseTree: FilterTree = { AND: { TERMS: [a] } };
  expect(builder.filterTree({ terms, operator: 'OR', baseTree })).toEqual({ OR: { TERMS: terms, AND: { TERMS: [a] } } });
  // A base tree without terms leaves no trace, not even an empty OR node.
  expect(builder.filterTree({ terms, baseTree: { OR: { TERMS: [] } } })).toEqual({ AND: { TERMS: terms } });
});
