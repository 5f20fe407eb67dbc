/*
 * Checks the order of columns, which ones are shown, and moves from cell to cell.
 */
import { expect, test } from 'vitest';
import { completeSortOrder, computeKanbanListChange, filterSortOrder } from './combinations';

test('the column without a value is visible if it has entries or is the only one', () => {
  expect(filterSortOrder([[], [40, 12]], false)).toEqual([[12, 40]]);
  expect(filterSortOrder([[], [12]], true)).toEqual([[], [12]]);
  expect(filterSortOrder([[]], false)).toEqual([[]]);
});

test('columns that are missing in a stored order are kept', () => {
  expect(completeSortOrder([[2], [1]], [[1], [1, 2], []])).toEqual([[], [2], [1], [1, 2]]);
});

test('moving between cells stops at the edges of the board', () => {
  const orders = { x: [[1], [2]], y: [[], [7]] };
  // Five columns to the right is clamped to the last index, 1, which gives `[2]`.
  expect(computeKanbanListChange(orders, { valuesX: [1], valuesY: [] }, { x: 5, y: 1 })).toEqual({ valuesX: [2], valuesY: [7] });
  expect(computeKanbanListChange(orders, { valuesX: [1], valuesY: [] }, { x: -1, y: -1 })).toBeNull();
  // Without sections `valuesY` is undefined, so the vertical step is ignored and the cell stays
  // the same.
  expect(computeKanbanListChange(orders, { valuesX: [2] }, { x: 0, y: 1 })).toBeNull();
});
