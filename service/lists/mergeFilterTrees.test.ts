import { expect, test } from 'vitest';
import type { FilterTerm } from '../../src/shared/records';
import { mergeFilterTrees } from './mergeFilterTrees';

const on = (elementId: number, text: string): FilterTerm => ({ elementId, text });
const all = (...TERMS: FilterTerm[]) => ({ AND: { TERMS } });
const [a1, a2, a3, b1, b2, c1] = [on(1, 'a'), on(1, 'b'), on(1, 'c'), on(2, 'a'), on(2, 'b'), on(3, 'a')];

test.each([
  ['different terms were edited', all(a1, b1), all(a2, b1), all(a1, b2), all(a2, b2)],
  ['both have edited the same term', all(a1), all(a2), all(a3), all(a2)],
  ['one was added, another removed', all(a1, b1), all(a1, b1, c1), all(b1), all(b1, c1)],
  ['the first of two terms on a field was removed', all(a1, a2), all(a2), all(a1, a2, b1), all(a2, b1)],
  ['both have added a term on the same field', all(b1), all(b1, a1), all(b1, a2), all(b1, a2, a1)],
  ['both have added the same term', all(), all(a1), all(a1), all(a1)],
  ['the operator was changed', all(a1, b1), { OR: { TERMS: [a1, b1] } }, all(a1, b2), { OR: { TERMS: [a1, b2] } }],
])('filters are merged when %s', (_case, former, mine, theirs, expected) => {
  expect(mergeFilterTrees(former, mine, theirs)).toEqual(expected);
});
