/*
 * Checks that adding, removing and moving rows or columns changes the drawn elements in place
 * instead of drawing the visible ones again. The tests empty the record of hook calls with `take`,
 * change the grid, and compare the hooks that ran with the elements in the canvas. An element's
 * `data-row` name stays as it was when it was rendered, while its index attribute follows its
 * position, so the two together show which elements were reused.
 */
import { afterEach, expect, test, vi } from 'vitest';
import { jQuery } from '../../framework/jquery';
import { afterScrolling, drawGrid, nextFrame, range, removeGrids, renderColumn } from './testing/drawGrid';

afterEach(removeGrids);

const names = (elements: Iterable<Element>) => [...elements].map((element) => element.getAttribute('data-row'));

/** Renders rows that are named after their first index, to check which elements are reused. */
async function drawRows(options: Parameters<typeof drawGrid>[0] = {}) {
  const onAfterIndicesChanged = vi.fn();
  const onAfterRowCountChanged = vi.fn();
  const grid = await drawGrid({
    rowCount: 10,
    useNativeScrollingWhenPossible: false,
    onAfterIndicesChanged,
    onAfterRowCountChanged,
    ...options,
  });
  grid.take();
  return { ...grid, onAfterIndicesChanged, onAfterRowCountChanged };
}

test('removing a row removes its element and renumbers the others', async () => {
  const grid = await drawRows();
  grid.api.removeRowAt({ rowIndex: 3 });
  expect(grid.take()).toMatchObject({ rows: [], removedRows: [3] });
  expect(names(grid.rows())).toEqual(['0', '1', '2', '4', '5', '6', '7', '8', '9']);
  expect(grid.indices()).toEqual(range(0, 8));
  expect(grid.onAfterRowCountChanged.mock.calls).toEqual([[{ oldRowCount: 10, newRowCount: 9 }]]);
  // The main canvas and the one for sticky columns are renumbered separately, so one removal calls
  // the hook twice, even without sticky columns.
  expect(grid.onAfterIndicesChanged).toHaveBeenCalledTimes(2);

  const error = vi.spyOn(console, 'error').mockImplementation(() => {});
  // Nine rows are left, so 9 is just out of bounds. This is logged, but the count still drops to 8
  // and the last element goes.
  grid.api.removeRowAt({ rowIndex: 9 });
  expect(error).toHaveBeenCalledOnce();
  expect([grid.api.getRowCount(), grid.take().removedRows]).toEqual([8, [8]]);
  error.mockRestore();

  grid.api.removeRows({ rowIndices: [2, 7, 4] });
  // The highest index goes first, so that the lower ones still mean the same rows. Here the rows
  // at 7, 4 and 2 are those named 8, 5 and 2.
  expect(grid.take().removedRows).toEqual([7, 4, 2]);
  expect(names(grid.rows())).toEqual(['0', '1', '4', '6', '7']);
});

test('adding rows in the view, at its start, above it and below it', async () => {
  const grid = await drawRows({ rowCount: 100 });
  grid.api.addRowAt({ rowIndex: 5 });
  expect(grid.take().rows).toEqual([5]);
  // The new row is named 5, and the former row 5 keeps its name at index 6.
  expect(names(grid.rows()).slice(0, 8)).toEqual(['0', '1', '2', '3', '4', '5', '5', '6']);
  grid.api.addRowAt({ rowIndex: 0 });
  expect(grid.take().rows).toEqual([0]);
  expect(names(grid.rows()).slice(0, 3)).toEqual(['0', '0', '1']);
  expect(grid.indices()).toEqual(range(0, 10));

  grid.api.scrollTo({ rowIndex: 50 });
  await afterScrolling();
  const row = grid.row(55);
  grid.take();
  // Row 50 starts at 50 * 20 = 1000 pixels. The row added above raises the scroll position to
  // 1020, and the former row 55 is now row 56, at 56 * 20 - 1020 = 100 pixels.
  grid.api.addRowAt({ rowIndex: 10 });
  await afterScrolling();
  // the visible rows do not move
  expect([grid.api.scrollTop(), grid.row(56) === row, grid.topOf(row)]).toEqual([1020, true, 100]);
  expect(grid.take().rows).not.toContain(10);

  // Three rows have been added to the 100, so 103 is the place after the last row. It is below the
  // view and is not rendered.
  grid.api.addRowAt({ rowIndex: 103 });
  expect([grid.take().rows, grid.api.scrollTop(), grid.api.getRowCount()]).toEqual([[], 1020, 104]);
});

test('an empty list receives its first rows, and rows that are added together have their final positions', async () => {
  const grid = await drawRows({ rowCount: 0 });
  expect(grid.rows()).toEqual([]);
  grid.api.addRows({ rowIndices: [1, 0, 2] });
  // The names equal the positions, so each row was rendered with its final index although the
  // given indices are not in order.
  expect(names(grid.rows())).toEqual(['0', '1', '2']);
  expect(grid.indices()).toEqual([0, 1, 2]);
});

test('measured heights move with their rows', async () => {
  const heights = [20, 30, 40, 50];
  const grid = await drawRows({
    rowCount: 4,
    dynamicRowHeight: true,
    // The height depends on the index at the time of rendering. After row 1 is removed, measuring
    // newly rendered rows would give 20, 30, 40 instead of the expected 20, 40, 50.
    renderRow: ({ rowIndex }) => jQuery('<div>').css('height', heights[rowIndex] ?? 10),
  });
  const sizes = () => range(0, grid.api.getRowCount() - 1).map((rowIndex) => grid.api.getSize({ rowIndex }));
  grid.api.removeRowAt({ rowIndex: 1 });
  expect(sizes()).toEqual([20, 40, 50]);
  grid.api.moveRow({ oldRowIndex: 0, newRowIndex: 1 });
  expect(sizes()).toEqual([40, 20, 50]);
  grid.api.addRowAt({ rowIndex: 1 });
  expect(sizes()).toEqual([40, 30, 20, 50]);
  // The rows above it are 40 + 30 + 20 pixels high.
  expect(grid.topOf(grid.row(3))).toBe(90);
});

test('moving a row keeps its element while it is in view', async () => {
  const grid = await drawRows();
  const row = grid.row(2);
  grid.api.moveRow({ oldRowIndex: 2, newRowIndex: 5 });
  expect(grid.row(5)).toBe(row);
  expect(names(grid.rows())).toEqual(['0', '1', '3', '4', '5', '2', '6', '7', '8', '9']);
  expect(grid.take()).toMatchObject({ rows: [], removedRows: [] });

  const long = await drawRows({ rowCount: 100 });
  // Row 60 is not rendered, so there is no element to keep. The move becomes a removal and an
  // addition, which report 99 and then 100 rows.
  long.api.moveRow({ oldRowIndex: 60, newRowIndex: 3 });
  expect(long.take().rows).toEqual([3]);
  expect(long.onAfterRowCountChanged.mock.calls.map(([change]) => change.newRowCount)).toEqual([99, 100]);
});

test('columns can be added and removed in every row, including sticky ones', async () => {
  const grid = await drawGrid({ rowCount: 3, stickyRows: 1, stickyColumns: 1, columnCount: 20, columnWidth: 50, renderColumn });
  const text = (row: Element) => [...row.children].map((cell) => cell.textContent);
  const header = grid.container.find('.virtual-scroller-sticky-rows-canvas').children()[0];
  grid.take();
  grid.api.addColumnAt({ columnIndex: 2 });
  expect(grid.take().cells).toEqual(['0:2', '1:2', '2:2']);
  // The empty first entry is the place of the sticky column, whose content is in another canvas.
  expect(text(grid.row(1))).toEqual(['', '1:1', '1:2', '1:2', '1:3', '1:4', '1:5']);
  expect(text(header)).toEqual(['', '0:1', '0:2', '0:2', '0:3', '0:4', '0:5']);
  expect(grid.indices(header)).toEqual(range(0, 6));

  grid.api.removeColumnAt({ columnIndex: 1 });
  // Row 0 is reported twice, because it has cells both in the canvas of the sticky rows and in the
  // main one.
  expect(grid.take().removedCells.filter((cell) => cell.endsWith(':1'))).toEqual(['0:1', '0:1', '1:1', '2:1']);
  expect(text(grid.row(1)).slice(0, 3)).toEqual(['', '1:2', '1:2']);

  // columns to the left of the visible part are not rendered, and the others keep their content
  grid.api.scrollTo({ columnIndex: 12 });
  await afterScrolling();
  const cell = grid.row(1).children[3];
  const index = Number(cell.getAttribute('virtual-scroller-index'));
  grid.api.addColumnAt({ columnIndex: 3 });
  expect(Number(cell.getAttribute('virtual-scroller-index'))).toBe(index + 1);

  // if a sticky column is removed, everything is rendered again, so that the columns of all canvases match
  grid.api.removeColumnAt({ columnIndex: 0 });
  expect(grid.api.getColumnCount()).toBe(20);
  expect(grid.container.find('.virtual-scroller-fixed-canvas').text()).toBe('0:0');
  expect(grid.indices(grid.row(2))).toEqual(grid.indices(grid.container.find('.virtual-scroller-sticky-rows-canvas').children()[0]));
});

test('a row that was moved in the DOM gets the index of its new position', async () => {
  const grid = await drawRows({ rowCount: 100 });
  grid.api.scrollTop(200);
  await nextFrame();
  const row = grid.row(12);
  // Rendering starts at row 9, so the sixth element is row 14. Behind it, row 12 is at position 5
  // and gets the index 5 + 9 = 14.
  grid.rows()[5].after(row);
  grid.api.rowWasMovedInDom({ row: jQuery(row) });
  expect(row.getAttribute('virtual-scroller-index')).toBe('14');
  expect(grid.indices()).toEqual(range(9, 20));

  const error = vi.spyOn(console, 'error').mockImplementation(() => {});
  // This element has neither an index attribute nor a parent, so no move can be derived from it.
  grid.api.rowWasMovedInDom({ row: jQuery('<div>') });
  expect(error).toHaveBeenCalledWith('renderManager.rowWasMovedInDom failed.', expect.anything());
  error.mockRestore();
});
