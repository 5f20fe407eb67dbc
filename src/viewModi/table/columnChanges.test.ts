import { expect, test } from 'vitest';
import { findColumnChanges } from './columnChanges';

test.each([
  ['abcd', 'abcd', { removed: [], added: [] }],
  ['abcd', 'ac', { removed: [1, 3], added: [] }],
  ['ac', 'xabc', { removed: [], added: [0, 2] }],
  ['abcd', 'bcad', { removed: [0], added: [2] }],
  ['abcd', 'adbc', { removed: [3], added: [1] }],
  ['abcd', 'cabx', { removed: [2, 3], added: [0, 3] }],
  ['abcd', 'badc', null],
])('findColumnChanges from %s to %s', (before, after, expected) => {
  expect(findColumnChanges([...before], [...after])).toEqual(expected);
});
