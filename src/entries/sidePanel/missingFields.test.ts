/*
 * Runs the reduction on small trees for a list that has a title but neither tags nor a due date.
 */
import { expect, test } from 'vitest';
import { dateTimeFilterModi as dates, filterTermModi as modi } from '../../shared/constants/filters';
import type { FilterTerm, FilterTree } from '../../shared/records';
import { withoutMissingFields } from './missingFields';

test('lists without the field match terms that require an empty value, but no others', () => {
  const noTag: FilterTerm = { elementKey: 'tags', modus: modi.EQUALS, filterCategories: [] };
  const [undated, overdue] = [dates.EMPTY, dates.OVERDUE].map((dateType): FilterTerm => ({ elementKey: 'due', modus: null, dateType }));
  const title: FilterTerm = { elementKey: 'title', modus: modi.CONTAINS, text: 'a' };
  const reduce = (tree: FilterTree) => withoutMissingFields(tree, (key) => key !== 'title');
  // The undated term matches every entry here, so the OR is true whatever the overdue term says,
  // and is dropped whole.
  expect(reduce({ AND: { TERMS: [noTag, title], OR: { TERMS: [undated, overdue] } } })).toEqual({ AND: { TERMS: [title] } });
  expect(reduce({ AND: { TERMS: [undated] } })).toEqual({});
  // Nothing is overdue without a due field, and the negated term asks for a tag, so neither may be
  // dropped.
  for (const kept of [{ OR: { TERMS: [overdue, title] } }, { AND: { TERMS: [{ ...noTag, negated: true }, overdue] } }]) {
    expect(reduce(kept)).toEqual(kept);
  }
});
