import { clamp } from 'lodash-es';
import type { CellMove } from '../../contracts';

export interface CellIndex {
  rowIndex: number;
  columnIndex: number;
}

export interface Move extends CellMove {
  extend?: boolean;
}

interface GridSize {
  /** Includes the new-entry row. */
  rowCount: number;
  columnCount: number;
  hasNewEntryRow: boolean;
}

/** Returns the destination of a move. The row index `rowCount` requests a new-entry row, except when extending the selection. */
export function findDestination(from: CellIndex, { x, y, tabBehavior, extend }: Move, size: GridSize): CellIndex {
  const lastRow = size.hasNewEntryRow || extend ? size.rowCount - 1 : size.rowCount;
  const lastColumn = size.columnCount - 1;
  let rowIndex = from.rowIndex + y;
  let columnIndex = from.columnIndex + x;
  if (tabBehavior && columnIndex > lastColumn) [rowIndex, columnIndex] = [rowIndex + 1, 0];
  else if (tabBehavior && columnIndex < 0) [rowIndex, columnIndex] = [rowIndex - 1, lastColumn];
  return { rowIndex: clamp(rowIndex, 0, Math.max(0, lastRow)), columnIndex: clamp(columnIndex, 0, lastColumn) };
}

/** Returns the number of rows by which PageUp and PageDown move. */
export function getPageSize(containerHeight: number | undefined, rowHeight: number) {
  const visibleRows = Math.ceil((containerHeight ?? Number.NaN) / rowHeight);
  return Math.max(1, (Number.isFinite(visibleRows) ? visibleRows : 25) - 1);
}
