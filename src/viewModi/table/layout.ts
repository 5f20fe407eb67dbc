/**
 * The grid around the data:
 *
 *     | select all | add entry  | field headers … | add field |   sticky
 *     | row number | open entry | values …        |           |   one for each entry
 *     |            | add entry                                |
 */
import type { ListElement } from '../../shared/records';

export const TOP_ROWS = 1;
export const STATIC_ROWS = 2;
export const LEFT_COLUMN_WIDTHS = [40, 35];
export const LEFT_COLUMNS = LEFT_COLUMN_WIDTHS.length;
export const ADD_FIELD_COLUMN_WIDTH = 175;
/** The number of rows per request. */
export const RANGE_SIZE = 100;

/** Returns the class of all cells in a field's column. One style rule sets their width. */
export const getColumnClass = ({ uuid }: ListElement) => `tavrin-collection-cell-${uuid}`;

/** Returns the grid index of a row or a cell. */
export const getIndexOf = (node: Element | null) => Number(node?.getAttribute('virtual-scroller-index') ?? Number.NaN);

export const getDataIndexOf = (node: Element) => ({
  rowIndex: getIndexOf(node.closest('.tavrin-collection-row-container')) - TOP_ROWS,
  columnIndex: getIndexOf(node.closest('.tavrin-collection-cell')) - LEFT_COLUMNS,
});
