/*
 * Changes the number or order of rows and columns by editing what is already drawn: the slots of
 * each canvas, the elements in the DOM, the measured sizes and the counts in `config`, which have
 * to stay in step. A change that touches a sticky row or column discards the rendered state
 * instead, because other items then become sticky. Adding and `moveRow` end with a render that
 * fills the gaps, whereas removing and the two functions for moves in the DOM leave rendering to
 * the caller.
 */
import type { Wrapper } from '../contracts/virtualScroller';
import { ATTRIBUTES, type GridConfig, isWrapper } from './config';
import type { Check, Rendered, ScrollPosition, SizeOperations } from './renderManager';
import { type CanvasName, placeAfter, type RenderPass } from './renderPass';
import { computeRenderWindow } from './renderWindow';
import type { Slots } from './slots';

/** The part of the scroll manager that is needed to add a row. */
interface Scrollable extends ScrollPosition {
  setScrollTop(offset: number): void;
}

const atLeastZero = (index: number | undefined) => index === undefined || index >= 0;

/** Either a row or a column. */
const place = {
  rowIndex: { type: ['number', 'absent'], default: undefined, isValid: atLeastZero },
  columnIndex: {
    type: ['number', 'absent'],
    default: undefined,
    // Exactly one of the two must be given: `{ rowIndex: 3 }` passes, but an empty object and one
    // with both indices do not.
    isValid: (columnIndex: number | undefined, { rowIndex }: Record<string, unknown>) =>
      (columnIndex === undefined) !== (rowIndex === undefined) && atLeastZero(columnIndex),
  },
} as const;

type Place = { rowIndex: number; columnIndex?: undefined } | { columnIndex: number; rowIndex?: undefined };

/** Adds, removes and moves rows and columns without rendering the other visible ones again. */
export function makeStructure(config: GridConfig, rendered: Rendered, sizes: SizeOperations, pass: RenderPass, check: Check) {
  const isSticky = (index: number, count: number) => index >= 0 && index < count;

  // The slots know an item's index by its place, but the attribute has to be rewritten after each
  // shift, because `takeOverMove` reads the old index from it. The hook runs once per call, even
  // if no item is drawn.
  function renumberIndexAttributes(children: Slots<Wrapper>) {
    children.forEach((item, index) => {
      item[0].setAttribute(ATTRIBUTES.index, String(index));
    });
    config.onAfterIndicesChanged();
  }

  // Changes the count at once, but returns the report as a function, so that the caller can run
  // the hook after the slots and sizes have been updated.
  function changeRowCount(by: number) {
    const oldRowCount = config.rowCount;
    config.rowCount += by;
    return () => config.onAfterRowCountChanged({ oldRowCount, newRowCount: oldRowCount + by });
  }

  function changeColumnCount(by: number) {
    const oldColumnCount = config.columnCount ?? 0;
    config.columnCount = oldColumnCount + by;
    return () => config.onAfterColumnCountChanged({ oldColumnCount, newColumnCount: oldColumnCount + by });
  }

  const reportOutOfBounds = (index: number, count: number) => {
    if (index < 0 || index >= count) console.error('VirtualScroller::RenderManager::removeItemAt: Index out of bounds.', index);
  };

  function removeRow(rowIndex: number) {
    // Must come before the count is lowered. Otherwise removing the last of 9 rows, index 8, would
    // be reported as out of bounds.
    reportOutOfBounds(rowIndex, config.rowCount);
    const reportCount = changeRowCount(-1);
    if (isSticky(rowIndex, config.stickyRows)) {
      // the first row after the sticky ones becomes sticky in all canvases
      pass.resetRenderedState();
    } else {
      for (const { children } of [rendered.state, rendered.stickyColumnState]) {
        const row = children.get(rowIndex);
        if (row) pass.removeItemElement(row, rowIndex);
        // Also needed if the row is not drawn: with slots that start at 9, removing row 3 makes
        // them start at 8, so the drawn rows get the right indices.
        children.remove(rowIndex);
        renumberIndexAttributes(children);
      }
    }
    if (config.dynamicRowHeight) rendered.rowSizes.remove(rowIndex);
    reportCount();
  }

  /** Calls the function for each row of the canvases with scrolling columns. */
  function forEachRow(visit: (row: Wrapper, rowIndex: number, name: CanvasName) => void) {
    for (const name of ['stickyState', 'state'] as const) {
      rendered[name].children.forEach((row, rowIndex) => {
        // Rows without recorded cells are skipped, so callers can rely on finding an entry in
        // `rendered.cells`.
        if (rendered.cells.has(row[0])) visit(row, rowIndex, name);
      });
    }
  }

  function removeColumn(columnIndex: number) {
    reportOutOfBounds(columnIndex, config.columnCount ?? 0);
    const reportCount = changeColumnCount(-1);
    if (isSticky(columnIndex, config.stickyColumns)) {
      pass.resetRenderedState();
    } else {
      forEachRow((row, rowIndex) => {
        const { children } = rendered.cells.get(row[0])!;
        const cell = children.get(columnIndex);
        if (cell) pass.removeItemElement(cell, rowIndex, columnIndex);
        children.remove(columnIndex);
        // Each row has its own slots for cells, so the hook for changed indices runs once per
        // visited row.
        renumberIndexAttributes(children);
      });
    }
    if (config.dynamicColumnWidth) rendered.columnSizes.remove(columnIndex);
    reportCount();
  }

  function addRow(rowIndex: number, scrollManager: Scrollable) {
    const reportCount = changeRowCount(1);
    if (isSticky(rowIndex, config.stickyRows)) {
      pass.resetRenderedState();
      if (config.dynamicRowHeight) rendered.rowSizes.insert(rowIndex);
      reportCount();
      pass.render(scrollManager);
      return;
    }

    const viewport = sizes.getViewport(scrollManager);
    // The row is only drawn here if it takes the place of a drawn one. This is read before the
    // loop, because inserting changes these slots. A row added after the last one is left to
    // `render`.
    const isInWindow = rendered.state.children.get(rowIndex) !== undefined;
    const targets = [
      { name: 'state', canvas: config.canvas, columns: () => pass.columnAxis(scrollManager.getScrollLeft()) },
      { name: 'stickyColumnState', canvas: config.stickyColumnsCanvas, columns: pass.stickyColumnAxis },
    ] as const;
    for (const { name, canvas, columns } of targets) {
      if (!canvas) continue;
      const { children } = rendered[name];
      const row = isInWindow ? pass.renderRow(name, rowIndex, viewport).item : undefined;
      // Without a row, this only shifts the indices: slots that start at 45 start at 46 after row
      // 10 was added.
      children.insert(rowIndex, row);
      renumberIndexAttributes(children);
      if (!row) continue;
      // Row 0 has no predecessor, so the canvas is passed as well, and the row becomes its first
      // child.
      placeAfter(children.get(rowIndex - 1), canvas[0], row[0]);
      if (config.renderColumn) pass.renderCells(name, rowIndex, row, columns(), viewport);
    }
    if (config.dynamicRowHeight) {
      // The size is inserted before measuring, which would otherwise overwrite the height of the
      // row that was at this index. The loop above has already drawn the element to measure.
      rendered.rowSizes.insert(rowIndex);
      sizes.reevaluateRowSizeAtIndex({ rowIndex });
    }
    reportCount();
    pass.render(scrollManager);

    // the row is above the visible part, which must not move
    if (!isInWindow && rowIndex < pass.getFirstRenderedRowIndex())
      scrollManager.setScrollTop(scrollManager.getScrollTop() + config.rowHeight);
  }

  function addColumn(columnIndex: number, scrollManager: Scrollable) {
    const reportCount = changeColumnCount(1);
    if (isSticky(columnIndex, config.stickyColumns)) {
      pass.resetRenderedState();
    } else if (columnIndex < config.columnCount! - 1) {
      // The count is already raised, so a new last column does not get here: with 20 columns,
      // index 20 is not below 21 - 1. It shifts no cells, and `render` draws it if needed.
      const viewport = sizes.getViewport(scrollManager);
      forEachRow((row, rowIndex, name) => {
        const { children } = rendered.cells.get(row[0])!;
        // Undefined if this row has no cell at the index. Inserting it then only shifts the later
        // cells.
        const cell = children.get(columnIndex) && pass.renderCell(name, rowIndex, columnIndex, row, viewport).item;
        children.insert(columnIndex, cell);
        renumberIndexAttributes(children);
        if (cell) placeAfter(children.get(columnIndex - 1), pass.getCellContainer(row), cell[0]);
      });
    }
    if (config.dynamicColumnWidth) {
      rendered.columnSizes.insert(columnIndex);
      if (sizes.getCells('last')?.children.get(columnIndex)) sizes.reevaluateColumnSizeAtIndex({ columnIndex });
    }
    reportCount();
    pass.render(scrollManager);
  }

  /** Updates the index of an item that other code has moved within its parent. */
  function takeOverMove(item: Wrapper, children: Slots<Wrapper>, numberOfItemsNotToRender: number, message: string) {
    const oldIndex = Number.parseInt(item.attr(ATTRIBUTES.index) ?? '', 10);
    // An element without a parent has no position. NaN makes the check below fail.
    const position = item[0].parentElement ? item.index() : Number.NaN;
    let newIndex = position + numberOfItemsNotToRender;
    // The item's old place is no longer drawn, so its removal shifts all drawn items. With slots
    // from 9 on, item 3 at position 5 follows items 9 to 13. These become 8 to 12, so its index is
    // 13, not 14.
    if (newIndex > oldIndex && !children.get(oldIndex)) newIndex -= 1;
    // Written as a negation because comparisons with NaN are false, so a missing index is refused
    // like a negative one.
    if (!(oldIndex >= 0 && newIndex >= 0)) {
      console.error(message, { oldIndex, newIndex });
      return undefined;
    }
    if (oldIndex === newIndex) return undefined;
    // The new index counts without the item, so it must be removed before it is inserted.
    children.remove(oldIndex);
    children.insert(newIndex, item);
    return { oldIndex, newIndex };
  }

  return {
    /** Does not render, because the caller may remove several items. */
    removeItemAt(parameters: Place) {
      const { rowIndex, columnIndex } = check(parameters, place);
      if (rowIndex !== undefined) removeRow(rowIndex);
      else removeColumn(columnIndex!);
    },

    addItemAt(parameters: Place & { scrollManager: Scrollable }) {
      const { rowIndex, columnIndex, scrollManager } = check(parameters, { scrollManager: { type: 'object' }, ...place });
      if (rowIndex !== undefined) addRow(rowIndex, scrollManager as Scrollable);
      else addColumn(columnIndex!, scrollManager as Scrollable);
    },

    /** In a grid with sticky columns, this only updates the main canvas. Call `rerenderViewport` afterwards. */
    moveRow(parameters: { oldRowIndex: number; newRowIndex: number; scrollManager: Scrollable }) {
      const { oldRowIndex, newRowIndex, scrollManager } = check(parameters, {
        oldRowIndex: { type: 'number' },
        newRowIndex: { type: 'number' },
        scrollManager: { type: 'object' },
      }) as typeof parameters;

      // There is no element to keep, so the row is removed and added anew. This reports two
      // changes of the row count.
      if (!pass.isRowRendered({ rowIndex: oldRowIndex })) {
        removeRow(oldRowIndex);
        addRow(newRowIndex, scrollManager);
        return;
      }
      if (Math.min(oldRowIndex, newRowIndex) < config.stickyRows) {
        pass.resetRenderedState();
      } else {
        const { children } = rendered.state;
        const row = children.remove(oldRowIndex)!;
        // Read after the removal. If row 2 of 10 moves to 5, this is the former row 6, and the
        // order becomes 0, 1, 3, 4, 5, 2, 6.
        const following = children.get(newRowIndex);
        if (following) following[0].before(row[0]);
        else pass.removeItemElement(row, newRowIndex);
        // Without a following row, the target is outside the drawn rows or at their end. The
        // element was removed above, so its slot must stay empty too, and `render` draws the row
        // again if it is needed.
        children.insert(newRowIndex, following && row);
        renumberIndexAttributes(children);
      }
      if (config.dynamicRowHeight) rendered.rowSizes.move(oldRowIndex, newRowIndex);
      pass.render(scrollManager);
    },

    rowWasMovedInDom(parameters: { row: Wrapper }) {
      const { row } = check(parameters, { row: { type: 'object', isValid: isWrapper } }) as typeof parameters;
      const { children, scrollOffset } = rendered.state;
      // Uses the scroll position of the last rendering, not the current one, because the elements
      // in the DOM belong to that rendering. The rows left out before them turn a position into an
      // index.
      const { numberOfItemsNotToRender } = computeRenderWindow(pass.rowAxis(scrollOffset));
      const move = takeOverMove(row, children, numberOfItemsNotToRender, 'renderManager.rowWasMovedInDom failed.');
      if (!move) return;
      if (config.dynamicRowHeight) rendered.rowSizes.move(move.oldIndex, move.newIndex);
      renumberIndexAttributes(children);
    },

    columnWasMovedInDom(parameters: { rowIndex: number; column: Wrapper }) {
      const { rowIndex, column } = check(parameters, {
        rowIndex: { type: 'number' },
        column: { type: 'object', isValid: isWrapper },
      }) as typeof parameters;
      if (config.dynamicColumnWidth) {
        console.error('Using renderManager.columnWasMovedInDom with config.dynamicColumnWidth is not supported');
      }
      // Only the cells of this row in this canvas are renumbered. If the row is not drawn or has
      // no cells, nothing happens.
      const row = (rowIndex < config.stickyRows ? rendered.stickyState : rendered.state).children.get(rowIndex);
      const cells = row && rendered.cells.get(row[0]);
      if (!cells) return;
      const { numberOfItemsNotToRender } = computeRenderWindow(pass.columnAxis(cells.scrollOffset));
      const move = takeOverMove(column, cells.children, numberOfItemsNotToRender, 'renderManager.columnWasMovedInDom failed.');
      if (move) renumberIndexAttributes(cells.children);
    },
  };
}
