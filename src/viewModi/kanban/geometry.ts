const COLUMN_GAP = 8;
const HEADER_HEIGHT = 38;
const ADD_ITEM_CONTROL_HEIGHT = 40;
/** The height in pixels of the next section that stays visible below a full one. */
const NEXT_SECTION_PEEK = 50;

export const getColumnWidth = (isOnPhone: boolean, bodyWidth: number) => (isOnPhone ? Math.min(bodyWidth - 30, 370) : 300) + COLUMN_GAP;

export const getMaxRowHeight = (isOnPhone: boolean, containerHeight: number, rowCount: number) =>
  Math.max(HEADER_HEIGHT, isOnPhone || rowCount <= 1 ? containerHeight : containerHeight - NEXT_SECTION_PEEK);

/** Returns the height of a section: that of its highest cell, with space for one more card. */
export function getDynamicRowHeight(canvasHeights: readonly number[], cardHeight: number, maxRowHeight: number) {
  if (canvasHeights.length === 0) return maxRowHeight;
  return Math.min(maxRowHeight, Math.max(...canvasHeights) + ADD_ITEM_CONTROL_HEIGHT + HEADER_HEIGHT + cardHeight);
}
