/*
 * Checks the pure functions that decide what the navigation shows. Small helpers build records
 * with only the fields these functions read, and the ids tell the lists apart in the results.
 * `shape` cuts workspaces down to names and list ids, so that the expectations cover membership
 * and order alone.
 */
import { expect, test } from 'vitest';
import { findByName, getForeignLists, getOwnContent, mergeOrder } from './navigationContent';

const tags = (...owners: string[]) => owners.map((appType) => ({ appType, tag: 'any', isOwner: true }));
const list = (id: number, owner?: string) => ({ id, name: `List ${id}`, resourceTags: owner ? tags(owner) : [] }) as any;
const workspace = (name: string, owner: string | undefined, lists: unknown[]) =>
  ({ name, resourceTags: owner ? tags(owner) : [], lists }) as any;
const shape = (workspaces: readonly any[]) => workspaces.map(({ name, lists }) => [name, lists.map(({ id }: any) => id)]);

test('the edition shows its own workspaces, and others only for its own lists in them', () => {
  // This tag names fendra but lacks `isOwner`, so list 5 counts as owned by nobody and cannot
  // bring its workspace into the result.
  const connectedOnly = { ...list(5), resourceTags: [{ appType: 'fendra', tag: 'any' }] };
  const workspaces = [
    workspace('own and empty', 'fendra', [list(1, 'pemmo')]),
    workspace('foreign with an own list', 'pemmo', [list(2, 'pemmo'), list(3, 'fendra')]),
    workspace('foreign', 'pemmo', [list(4, 'pemmo'), connectedOnly]),
  ];
  expect(shape(getOwnContent(workspaces, 'fendra'))).toEqual([
    ['own and empty', []],
    ['foreign with an own list', [3]],
  ]);
});

test('lists of other editions are grouped by the edition that owns them', () => {
  // List 2 has no owner and list 3 belongs to the asking edition, so neither may appear in a
  // group.
  const lists = [list(1, 'pemmo'), list(2), list(3, 'fendra'), list(4, 'murmo'), list(5, 'pemmo')];
  const found = getForeignLists(lists, 'fendra');
  expect(Object.fromEntries(Object.entries(found).map(([type, items]) => [type, items.map(({ id }) => id)]))).toEqual({
    pemmo: [1, 5],
    murmo: [4],
  });
});

test('a search finds lists by their name, and whole workspaces by theirs', () => {
  const workspaces = [workspace('Museum', 'fendra', [list(1), list(2)]), workspace('House', 'fendra', [list(21)])];
  expect(shape(findByName(workspaces, ' MUSEUM '))).toEqual([['Museum', [1, 2]]]);
  // "list 2" is also part of "List 21", while neither workspace name contains it, so each
  // workspace is cut down to its match.
  expect(shape(findByName(workspaces, 'list 2'))).toEqual([
    ['Museum', [2]],
    ['House', [21]],
  ]);
});

test('hidden workspaces keep their positions', () => {
  // The new order comes first. The hidden ids 9 and 8 follow in their saved order.
  expect(mergeOrder([3, 1], [9, 1, 8, 3])).toEqual([3, 1, 9, 8]);
});
