/*
 * Checks the tree functions on one small set of rows. The planning tests expect an anchor, below
 * whose row the entry lands, and the depth it gets there; undefined means that nothing moves.
 */
import { expect, test } from 'vitest';
import type { ListEntry } from '../../shared/records';
import { collapseAround, indexOfUuid, planDepthChange, planReorder, sortByPath } from './tree';

const field = { uuid: 'tree' };
/** The names show the structure: "ab" is the second child of "a". */
const rows = ['a', 'aa', 'aaa', 'ab', 'ac', 'b', 'c'].map(
  (uuid, id) =>
    ({
      id,
      uuid,
      tree_path: [...uuid].join('.'),
      tree_parents: [...uuid].slice(1).map((_, index) => uuid.slice(0, index + 1)),
    }) as unknown as ListEntry,
);
const place = (anchor: string | null, targetDepth: number) => ({ beforeAnchorAllId: anchor, targetDepth, connected: true });

test('entries are in path order', () => {
  expect(sortByPath([...rows].reverse(), field)).toEqual(rows);
});

// The match aaa lies below a and aa, so these two stay open. The match itself is collapsed too.
test('a filter keeps only the paths to its matches expanded', () => {
  expect(collapseAround(rows, [rows[2]], field)).toEqual(['aaa', 'ab', 'ac', 'b', 'c']);
});

test.each([
  ['aa', 1, undefined],
  ['b', -1, undefined],
  ['ab', 1, place('aaa', 2)],
  ['aa', -1, place('a', 0)],
])('the depth of %s changes by %i', (uuid, amount, expected) => {
  const index = indexOfUuid(rows, uuid);
  expect(planDepthChange(rows[index - 1], rows[index], amount, field)).toEqual(expected);
});

// For ac the candidates are a, aa, ab and ac. One step back targets index 2, so the anchor is aa
// at index 1. A step of -99 is clamped to 0, the place of the parent, and gives undefined.
test.each([
  ['a', -1, undefined],
  ['aa', -1, undefined],
  ['ac', 1, undefined],
  ['ac', -99, undefined],
  ['ab', -1, place('a', 1)],
  ['ac', -1, place('aa', 1)],
  ['aa', 99, place('ac', 1)],
  ['a', 1, place('b', 0)],
  ['c', -99, place(null, 0)],
])('%s moves by %i among its siblings', (uuid, steps, expected) => {
  expect(planReorder(rows, rows[indexOfUuid(rows, uuid)], steps, field)).toEqual(expected);
});
