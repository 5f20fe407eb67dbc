/*
 * Checks reordering, nesting and the dependency search on small trees whose uuids are single
 * letters, so that parents and references can be written as short strings.
 */
import { expect, test } from 'vitest';
import type { ListEntry } from '../../shared/records';
import { dependsOn, indent, type NewChildren, outdent, reorderShown } from './links';

const field = { uuid: 'f' };
/**
 * The strings are spread into arrays: 'ra' becomes r, then a. Parents therefore run from the root
 * down to the direct parent, which `outdent` reads from the end.
 */
const entry = (uuid: string, parents: string, references: string) =>
  ({ uuid, f_parents: [...parents], f_references: [...references] }) as unknown as ListEntry;

test('reordering keeps hidden references in their places, and ignores rows that no longer exist', () => {
  // Z is not stored and is dropped. X and Y keep their places, and the other three places take c,
  // a, b in turn.
  expect(reorderShown([...'aXbcY'], [...'cZab']).join('')).toBe('cXabY');
});

// r
// ├ a ─ b ─ c
// └ d ─ e
const root = entry('r', '', 'ad');
const tree = [entry('a', 'r', 'b'), entry('b', 'ra', 'c'), entry('c', 'rab', ''), entry('d', 'r', 'e'), entry('e', 'rd', '')];
const written = (move: NewChildren | undefined) => move && `${move.parent.uuid}: ${move.references.join('')}`;

test.each([
  ['a', undefined, undefined],
  ['b', 'r: abd', undefined],
  ['c', 'a: bc', undefined],
  ['d', undefined, 'a: bd'],
  ['e', 'r: ade', 'b: ce'],
])('subentry %s: outdenting writes %s, indenting %s', (uuid, outdented, indented) => {
  const moved = tree.find((candidate) => candidate.uuid === uuid) as ListEntry;
  expect(written(outdent(moved, root, tree, field))).toBe(outdented);
  expect(written(indent(moved, tree, field))).toBe(indented);
});

test('a dependency is found through a chain, and a stored cycle does not cause an endless search', async () => {
  // b refers back to a, which closes the cycle.
  const entries = [entry('a', '', 'b'), entry('b', '', 'ca'), entry('c', '', ''), entry('d', '', 'a')];
  const load = async (uuids: string[]) => entries.filter(({ uuid }) => uuids.includes(uuid));
  expect(await dependsOn('a', 'c', field, load)).toBe(true);
  expect(await dependsOn('a', 'd', field, load)).toBe(false);
});
