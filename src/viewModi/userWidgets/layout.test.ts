/*
 * Checks how widgets are arranged in the dashboard grid, and the scales and daily counts behind
 * the figures. The tests that move or resize widgets share one small grid. Layouts are mostly
 * compared by their tops, in the order in which the widgets were passed in.
 */
import { expect, test } from 'vitest';
import { countPerDay, getScale } from './figures';
import { arrange, compact, move, nudge, type Place, resize } from './layout';
import type { WidgetEntry } from './widgetData';

const place = (uuid: string, offsetColumns: number, offsetTop: number, columns = 6, height = 300) => ({
  uuid,
  offsetColumns,
  offsetTop,
  columns,
  height,
});
const tops = (places: Place[]) => places.map(({ offsetTop }) => offsetTop);
/** Two widgets on top of each other on the left, and one on the right. */
const grid = [place('a', 0, 0), place('b', 0, 300), place('c', 6, 0)];
const [a, b, c] = grid;

// In reading order, d follows a and shares its columns, so it lands at 300. b shares columns only
// with a, and c with none.
test('compacting closes gaps and separates widgets that overlap', () => {
  expect(tops(compact([place('a', 0, 90), place('b', 3, 900), place('c', 9, 600, 3), place('d', 0, 120, 2)]))).toEqual([0, 300, 0, 300]);
});

// The middle of b is at 450. Moved by 90, a ends at 390 and snaps back. Moved by 180, it ends at
// 480 and has passed b.
test.each<[string, Place, boolean, number[]]>([
  ['a little down snaps back', move(a, { columns: 0, pixels: 90 }), true, [0, 300, 0]],
  ['down past the middle of the next swaps them', move(a, { columns: 0, pixels: 180 }), true, [300, 0, 0]],
  ['up past the middle of the one above swaps them', move(b, { columns: 0, pixels: -180 }), true, [300, 0, 0]],
  ['sideways pushes a column down', move(c, { columns: -6, pixels: 0 }), true, [300, 600, 0]],
  ['taller pushes down', resize(a, { columns: 0, pixels: 60 }), true, [0, 360, 0]],
  ['wider pushes the neighbour down', resize(a, { columns: 1, pixels: 0 }), true, [0, 300, 300]],
  ['without compacting it stays where it is put', move(a, { columns: 0, pixels: 90 }), false, [90, 390, 0]],
])('a widget that goes %s', (_name, changed, isCompacting, expected) => {
  expect(tops(arrange(grid, changed, isCompacting))).toEqual(expected);
});

// Moving a down first has an effect at the sixth step of 30, when its bottom passes 450. Nothing
// lies below c, so each step is reverted and nudge returns the very array it was given.
test('widgets stay inside the grid and keep a usable size; a key press always has an effect where one is possible', () => {
  expect(move(b, { columns: 20, pixels: -999 })).toMatchObject({ offsetColumns: 6, offsetTop: 0 });
  expect(resize(c, { columns: 3, pixels: -999 })).toMatchObject({ columns: 6, height: 180 });
  expect(tops(nudge(grid, a, move, [0, 1], true))).toEqual([300, 0, 0]);
  expect(nudge(grid, c, move, [0, 1], true)).toBe(grid);
});

// For 26, five steps of 5 reach only 25, so the step becomes 10.
test.each<[number, boolean, number[]]>([
  [0, true, [0, 1]],
  [2, true, [0, 1, 2]],
  [26, true, [0, 10, 20, 30]],
  [0.3, false, [0, 0.1, 0.2, 0.3]],
])('the scale for %d', (largest, isWhole, lines) => {
  expect(getScale(largest, isWhole)).toEqual(lines);
});

test('an entry counts on each of its days that are shown', () => {
  const entry = (start: number, end: number, status: string) =>
    ({ timeSpan: { start, end }, completionStatus_categories: [status] }) as WidgetEntry;
  // Only days 10 and 11 are shown. The first entry ends on day 10, the second covers both days,
  // and the third lies outside.
  expect(countPerDay([entry(0, 10, 'done'), entry(10, 99, 'overdue'), entry(12, 12, 'open')], 10, 2)).toEqual([
    { total: 2, done: 1, overdue: 1 },
    { total: 1, done: 0, overdue: 1 },
  ]);
});
