/*
 * Checks the layout functions with worked numbers, and the paged loading with a fake loader. In
 * the last test the order of calls matters, because each request takes the next prepared page.
 */
import { expect, test, vi } from 'vitest';
import type { FileRecord } from '../../shared/records';
import { buildRows, estimateRowCount, layOutTiles, toOrderTerms } from './layout';
import { makePagedFiles } from './pagedFiles';

const defaults = { width: 150, height: 150 };
const filesOf = (...ids: number[]) => ids.map((id) => ({ id }) as FileRecord);

// The width is limited to the row while the height follows the chosen size, so 300 px in a row of
// 200 px gives 200 by 300.
test.each([
  [undefined, 940, { width: 150, height: 150, columnCount: 6, isMinimal: false, iconSize: 30 }],
  [70, 940, { width: 70, height: 70, isMinimal: true, iconSize: 23 }],
  [300, 200, { width: 200, height: 300, columnCount: 1 }],
  [150, -60, { width: 0, columnCount: 0 }],
])('tiles of %s px in a row of %i px', (chosen, innerWidth, expected) => {
  expect(layOutTiles(defaults, chosen, innerWidth)).toMatchObject(expected);
});

test('each group starts a row, ids come first, and unloaded files count towards the height', () => {
  const keys = [null, 9, 4, 9, 9];
  const rows = buildRows(filesOf(0, 1, 2, 3, 4), layOutTiles(defaults, 150, 300), { keyOf: ({ id }) => keys[id], titleOf: String });
  expect(rows.map(({ title, files }) => title ?? files.map(({ id }) => id))).toEqual(['4', [2], '9', [1, 3], [4], 'null', [0]]);
  // Five files need 3 rows of two plus 3 titles, but 7 rows exist already. A hundred files need 50
  // plus 3.
  expect([estimateRowCount(rows, 5, 2), estimateRowCount(rows, 100, 2)]).toEqual([7, 53]);
});

test('the group column is sent first, unless it is the order column', () => {
  const newest = { column: 'created_at', direction: 'desc' } as const;
  expect(toOrderTerms({ column: 'created_at' }, newest)).toEqual([newest]);
  expect(toOrderTerms({ column: 'type' }, newest)).toEqual([{ column: 'type', direction: 'asc' }, newest]);
});

test('paged files repeat an outdated load, append pages, and stop at an empty page', async () => {
  const pages = [filesOf(99), filesOf(1, 2), filesOf(3), []];
  const load = vi.fn(async (_page: object) => ({ files: pages.shift() ?? [], total: 10 }));
  const paged = makePagedFiles({ load, onFailure: vi.fn() });
  const loaded = () => vi.waitFor(() => expect(paged.state$.getValue()).toBe('loaded'));
  paged.reload();
  // The first request is still running here, so its page with file 99 is dropped and a second
  // request fetches files 1 and 2.
  paged.reload();
  await loaded();
  paged.loadUpTo(5);
  await loaded();
  expect(load).toHaveBeenLastCalledWith({ skip: 2, limit: 1000 });
  expect(paged.files$.getValue()).toEqual(filesOf(1, 2, 3));
  paged.loadUpTo(5);
  await loaded();
  // The empty page has lowered the total to the 3 loaded files, so this call requests nothing.
  paged.loadUpTo(5);
  expect(load).toHaveBeenCalledTimes(4);
});
