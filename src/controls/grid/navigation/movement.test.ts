import { expect, test } from 'vitest';
import { findDestination, getPageSize, type Move } from './movement';

const tab = (x: number): Move => ({ x, y: 0, tabBehavior: true });

test.each<[string, [number, number], Move, boolean, [number, number]]>([
  ['Right stops at the last column', [1, 2], { x: 1, y: 0 }, false, [1, 2]],
  ['Tab wraps to the next row', [1, 2], tab(1), false, [2, 0]],
  ['Shift+Tab wraps to the previous row', [1, 0], tab(-1), false, [0, 2]],
  ['Shift+Tab in the first cell stays in its row', [0, 0], tab(-1), false, [0, 2]],
  ['Down on the last entry asks for a new-entry row', [3, 1], { x: 0, y: 1 }, false, [4, 1]],
  ['an extending move stops at the last entry', [1, 2], { x: 0, y: 20, extend: true }, false, [3, 2]],
  ['Tab at the end of the new-entry row goes to its start', [3, 2], tab(1), true, [3, 0]],
])('findDestination: %s', (_name, [rowIndex, columnIndex], move, hasNewEntryRow, expected) => {
  const destination = findDestination({ rowIndex, columnIndex }, move, { rowCount: 4, columnCount: 3, hasNewEntryRow });
  expect([destination.rowIndex, destination.columnIndex]).toEqual(expected);
});

test('getPageSize is one row less than the number of visible rows, and at least one', () => {
  expect([330, 10, undefined].map((height) => getPageSize(height, 32))).toEqual([10, 1, 24]);
});
