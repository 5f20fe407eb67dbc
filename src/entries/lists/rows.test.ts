/*
 * Checks the row calculations with plain numbers and without a DOM. Two tables cover which rows to
 * draw and which to load, and the last test replays successive states of one list, each compared
 * with the one before.
 */
import { expect, test } from 'vitest';
import { buildRows, findRenderedRows, noteMoves, planLoading } from './rows';

const range = ([first, last]: number[]) => ({ first, last });

// The columns are visible, rendered, keepsRendered and expected. For example, visible rows 11 to
// 31 need 3 to 39 with eight on each side. Row 39 is not drawn yet, so ten more follow and the
// range becomes 3 to 49.
test.each([
  ['the first rows', [0, 20], undefined, false, [0, 38]],
  ['a small move changes nothing', [10, 30], [0, 38], false, [0, 38]],
  ['downwards a batch comes, and rows above go', [11, 31], [0, 38], false, [3, 49]],
  ['upwards the batch comes above', [100, 120], [93, 140], false, [82, 128]],
  ['a jump keeps nothing', [980, 999], [0, 38], false, [972, 999]],
  ['during a drag no row goes', [100, 120], [0, 110], true, [0, 138]],
])('findRenderedRows: %s', (_name, visible, rendered, keepsRendered, expected) => {
  expect(findRenderedRows(range(visible), rendered && range(rendered), 1000, { keepsRendered })).toEqual(range(expected));
});

// For rows 90 to 110, loading should reach 260. That is 11 more than 249, rounded up to one page
// of 250.
test.each([
  ['nothing while enough is loaded', [0, 20], [0, 249], undefined],
  ['the next page ahead of the user', [90, 110], [0, 249], { limit: 250 }],
  ['the pages on a short way together', [900, 920], [0, 249], { limit: 1000 }],
  ['only the surroundings after a far jump', [30_000, 30_020], [0, 249], { skip: 29_850, limit: 370 }],
  ['a new range before the user reaches its top', [29_890, 29_910], [29_850, 30_219], { skip: 29_740, limit: 370 }],
  ['from the start near the top', [60, 80], [40, 400], { skip: 0, limit: 280 }],
  ['nothing at the end', [49_980, 49_999], [49_830, 49_999], undefined],
])('planLoading: %s', (_name, visible, loaded, expected) => {
  expect(planLoading(range(visible), range(loaded), 50_000)).toEqual(expected);
});

test('notes which rows somebody else has just moved', () => {
  let last = buildRows([]);
  /** Returns when each row was moved by others. */
  const show = (names: string, time?: number, skipped = 0) => {
    const rows = buildRows([{ id: null, listEntries: [...names].map((uuid) => ({ uuid })) as never }], skipped);
    noteMoves(rows, last, time);
    // The next call compares with these rows and takes over their times, so the steps below depend
    // on their order.
    last = rows;
    return rows.map(({ movedAt }) => movedAt);
  };
  expect(show('abcd')).toEqual([undefined, undefined, undefined, undefined]);
  expect(show('acd', 5), 'somebody removes b').toEqual([undefined, 5, 5]);
  expect(show('acdx', 7), 'and adds x at the end').toEqual([undefined, 5, 5, 7]);
  expect(show('acx'), 'the user removes d').toEqual([undefined, 5, undefined]);
  // Skipping one entry leaves c at index 1, so it keeps its 5.
  expect(show('cxe', undefined, 1), 'the user jumps to a later part of the list').toEqual([5, undefined, undefined]);
});
