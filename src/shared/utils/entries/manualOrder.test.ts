/*
 * Checks moves in the manual order by applying each plan to the entries and sorting them again.
 * The tests compare the resulting order, and the table also lists which other entries had to get
 * new positions.
 */
import { expect, test } from 'vitest';
import { compareInManualOrder, planMove } from './manualOrder';

type Places = Record<string, number | string>;
const toEntries = (places: Places) => Object.entries(places).map(([uuid, sortOrder]) => ({ uuid, sortOrder }));

/** Moves an entry behind another one, and returns the order afterwards. */
function move(entries: { uuid: string; sortOrder: number | string }[], uuid: string, beforeAnchorUuid: string) {
  const plan = planMove(entries, uuid, { beforeAnchorUuid, shouldBeLastInGroup: false })!;
  // The shifted positions are keyed by the entry objects, so they must be looked up with the same
  // objects that were planned with, not with copies.
  const moved = entries.map((entry) => ({
    ...entry,
    sortOrder: entry.uuid === uuid ? plan.sortOrder : (plan.shifted.get(entry) ?? entry.sortOrder),
  }));
  return { moved: moved.sort(compareInManualOrder), shifted: [...plan.shifted.keys()].map((entry) => entry.uuid) };
}

// In the last case, the midpoint of 1 and the next larger number rounds to 1, so b has to move.
// The gap from 1 to 2 is then split in three: d gets about 1.33 and b about 1.67.
test.each<[string, Places, string, string, string, string[]]>([
  ['between two places', { a: 1, b: '2', c: 3 }, 'c', 'a', 'acb', []],
  ['behind the first of equal ones', { a: 1, b: 1, c: 1, d: 2 }, 'd', 'a', 'adbc', ['b', 'c']],
  ['behind the last of equal ones', { a: 1, b: 1, c: 1, d: 2 }, 'a', 'c', 'bcad', []],
  ['among equal ones at the end', { a: 1, b: 1, c: 1 }, 'a', 'b', 'bac', ['c']],
  ['where the numbers are used up', { a: 1, b: 1 + Number.EPSILON, c: 2, d: 3 }, 'd', 'a', 'adbc', ['b']],
])('moves an entry %s', (_case, places, uuid, anchor, order, shifted) => {
  const result = move(toEntries(places), uuid, anchor);
  expect([result.moved.map((entry) => entry.uuid).join(''), result.shifted]).toEqual([order, shifted]);
});

test('an entry can always be moved below the same one', () => {
  let entries = toEntries({ a: 1, b: 2, c: 3, d: 4 });
  // Each round halves the gap behind a until no number is left in between, long before 200 rounds,
  // so this also covers making room repeatedly.
  for (let count = 0; count < 200; count++) {
    const last = entries.at(-1)!.uuid;
    entries = move(entries, last, 'a').moved as typeof entries;
    expect(entries.slice(0, 2).map(({ uuid }) => uuid)).toEqual(['a', last]);
  }
});
