/*
 * Draws grids in the document, scrolls or changes them through their API and compares the DOM with
 * expected indices and pixel positions. Most expected numbers follow from one geometry: rows are
 * 20 px high, the view is 200 px high, and one extra row is rendered beyond each edge where there
 * is one. At offset 1000, rows 50 to 59 are visible, so 49 to 60 are rendered. Tests that count
 * work call take() beforehand, so that the next take() reports just the rows and cells of the step
 * under test.
 */
import { afterEach, expect, test, vi } from 'vitest';
import { jQuery } from '../../framework/jquery';
import { afterScrolling, drawGrid, nextFrame, range, removeGrids, renderColumn } from './testing/drawGrid';

// The grids live in the shared document and react to window events, so one that is left over could
// disturb the next test.
afterEach(removeGrids);

test('scrolling renders new rows and columns, and does not change the others', async () => {
  const grid = await drawGrid({ useNativeScrollingWhenPossible: false, renderColumn, columnCount: 40, columnWidth: 50 });
  grid.api.scrollTo({ rowIndex: 50 });
  expect(grid.indices()).toEqual(range(49, 60));
  // Discards what was recorded while drawing and jumping to row 50, so that the next take() covers
  // one small step.
  grid.take();

  const kept = grid.row(55);
  const keptCell = kept.children[2];
  const changes = new MutationObserver(() => {});
  changes.observe(grid.canvas, { childList: true, subtree: true });
  // takeRecords() returns the pending mutations at once and empties the queue, so the observer's
  // callback has nothing to do.
  const moved = () => changes.takeRecords().flatMap((record) => [...record.addedNodes, ...record.removedNodes]);

  await afterScrolling();
  grid.api.scrollTop(1020);
  // Offset 1020 shows rows 51 to 60, so with one extra row on both sides the window is 50 to 61:
  // row 49 leaves and row 61 enters.
  expect(grid.indices()).toEqual(range(50, 61));
  expect(grid.take()).toMatchObject({
    rows: [61],
    removedRows: [49],
    removedCells: [],
    cells: range(0, 6).map((column) => `61:${column}`),
  });
  // One row added and one removed. The seven cells of row 61 must already be inside it when it is
  // attached, because the observer watches the subtree and would count later insertions too.
  expect(moved()).toHaveLength(2);

  await afterScrolling();
  grid.api.scrollTop(960);
  // 960 / 20 = 48, so rows 48 to 57 are visible. Scrolling up adds three rows at the top and drops
  // three at the bottom.
  expect(grid.indices()).toEqual(range(47, 58));
  expect(grid.take()).toMatchObject({ rows: [47, 48, 49], removedRows: [59, 60, 61] });

  await afterScrolling();
  grid.api.scrollLeft(100);
  // Columns are 50 px wide, so an offset of 100 makes column 2 the first visible one. Column 1
  // stays as the extra column, and column 0 leaves all twelve rows.
  expect(grid.take()).toMatchObject({ rows: [], removedRows: [], removedCells: range(47, 58).map((row) => `${row}:0`) });
  expect(grid.row(55)).toBe(kept);
  expect(kept.contains(keptCell)).toBe(true);
  expect(grid.indices(kept)).toEqual(range(1, 8));
  // Row 55 starts at 55 * 20 = 1100, which is 140 below the offset 960. Column 2 starts at 100,
  // exactly the horizontal offset.
  expect([grid.topOf(kept), grid.leftOf(keptCell)]).toEqual([140, 0]);

  await afterScrolling();
  grid.api.scrollTop(0);
  expect(grid.indices()).toEqual(range(0, 10));
  expect(grid.topOf(grid.row(3))).toBe(60);
});

// Covers a reuse that succeeds, one that is refused, a jump that replaces the whole window, and a
// step back up, where reused rows must be placed before the remaining ones.
test('rows that leave the view are reused for new ones, in order and with their cells', async () => {
  const refilled: number[] = [];
  const grid = await drawGrid({
    useNativeScrollingWhenPossible: false,
    renderColumn,
    columnCount: 3,
    columnWidth: 50,
    refillRow({ row, rowIndex }) {
      // Returning false refuses the reuse. The grid then has to remove this row and create another
      // one.
      if (row[0].matches('[data-keep]')) return false;
      for (const [columnIndex, cell] of [...row[0].children].entries()) cell.textContent = `${rowIndex}:${columnIndex}`;
      refilled.push(rowIndex);
      return true;
    },
  });
  // Row 0 is marked because it leaves the view in the first step.
  grid.row(0).dataset.keep = '';
  grid.take();
  const shown = (rowIndex: number) => [...grid.row(rowIndex).children].map(({ textContent }) => textContent);

  // The first step changes the window from 0-10 to 2-13, so rows 0 and 1 leave while 11, 12 and 13
  // enter. Row 1 is refilled, row 0 refuses, and two rows are created. From then on the window has
  // twelve rows, so the steps to 50 and 47 need no new elements.
  for (const rowIndex of [3, 50, 47]) {
    await afterScrolling();
    grid.api.scrollTo({ rowIndex });
    expect(grid.indices()).toEqual(range(rowIndex - 1, rowIndex + 10));
    for (const index of grid.indices()) expect(shown(index)).toEqual(range(0, 2).map((column) => `${index}:${column}`));
  }
  // the row that could not be reused was removed, and a new one was created
  expect(grid.take()).toMatchObject({ removedRows: [0], rows: [expect.any(Number), expect.any(Number)] });
  expect(refilled).toContain(47);
});

test('a list with native scrolling always fills the view, and changes no styles unnecessarily', async () => {
  const grid = await drawGrid({ container: jQuery('<div>').css('font-size', 10).appendTo(document.body) });
  // 100 rows of 20 px. The browser's scroll range has to match the whole list although few rows
  // exist.
  expect(grid.container[0].scrollHeight).toBe(2000);

  // never more than one row at a time, and not in multiples of the row height
  for (let scrollTop = 0; scrollTop <= 119; scrollTop += 17) {
    grid.container[0].scrollTop = scrollTop;
    // The browser reports a new scrollTop asynchronously, so the grid can't have reacted directly
    // after the assignment.
    await nextFrame();
    await nextFrame();
    const rows = grid.rows();
    expect(grid.topOf(rows[0])).toBeLessThanOrEqual(0);
    // The top of the last row plus its 20 px is its lower edge, which must reach the end of the
    // 200 px view.
    expect(grid.topOf(rows.at(-1)!) + 20).toBeGreaterThanOrEqual(200);
  }
  expect(grid.api.scrollTop()).toBe(119);

  const styles = new MutationObserver(() => {});
  styles.observe(grid.container[0], { attributes: true, subtree: true });
  grid.api.sizeChanged();
  // Nothing has changed its size, so no attribute in the grid may be written.
  expect(styles.takeRecords()).toEqual([]);

  grid.api.scrollTop(5000);
  await nextFrame();
  // The browser limits 5000 to 2000 - 200 = 1800. Rows 90 to 99 are visible, and only the upper
  // side has an extra row.
  expect(grid.indices()).toEqual(range(89, 99));
  expect(grid.topOf(grid.row(99))).toBe(180);
  expect(grid.container[0].scrollHeight).toBe(2000);
});

test('the time for a step does not depend on the number of rows', async () => {
  const work: unknown[] = [];
  for (const rowCount of [1000, 50_000_000]) {
    const grid = await drawGrid({ rowCount, useNativeScrollingWhenPossible: false, renderColumn, columnCount: 100, columnWidth: 50 });
    // The index is one past the last row. The grid must stop where the last row ends at the lower
    // edge, so its top is at 200 - 20 = 180.
    grid.api.scrollTo({ rowIndex: rowCount });
    await nextFrame();
    const last = grid.row(rowCount - 1);
    expect(grid.topOf(last)).toBe(180);
    grid.take();
    const start = performance.now();
    for (let step = 0; step < 200; step++) grid.api.rerenderViewport();
    // iterating over all rows would take minutes
    expect(performance.now() - start).toBeLessThan(20_000);
    const { rows, cells } = grid.take();
    work.push([rows.length, cells.length]);
  }
  // Compares counts instead of durations: 200 rerenders must create the same number of rows and
  // cells for both list lengths.
  expect(work[0]).toEqual(work[1]);
});

test('sticky rows and columns: renders every cell once, in its canvas', async () => {
  const grid = await drawGrid({ stickyRows: 1, stickyColumns: 2, renderColumn, columnCount: 40, columnWidth: 50 });
  const canvasOf = (text: string) => {
    const cells = [...grid.container[0].querySelectorAll('[virtual-scroller-index]')].filter(
      (cell) => cell.textContent === text && !cell.children.length,
    );
    expect(cells, text).toHaveLength(1);
    // The parent of a cell is its row, and the parent of the row is the canvas, whose first class
    // identifies it.
    return { cell: cells[0], canvas: cells[0].parentElement!.parentElement!.className.split(' ')[0] };
  };
  const { rows, cells } = grid.take();
  expect(new Set(cells).size).toBe(cells.length);
  // each row exists in two canvases
  expect(rows.toSorted((a, b) => a - b)).toEqual(range(0, 10).flatMap((row) => [row, row]));

  grid.api.scrollTop(200);
  grid.api.scrollLeft(100);
  await afterScrolling();
  // Text, canvas, left and top at the offsets 200 and 100. Cell 11:4 is at 4 * 50 - 100 = 100 and
  // 11 * 20 - 200 = 20. A sticky row ignores the vertical offset and a sticky column the
  // horizontal one, so 0:1 stays at 50 and 0.
  const expected = [
    ['0:1', 'virtual-scroller-fixed-canvas', 50, 0],
    ['0:4', 'virtual-scroller-sticky-rows-canvas', 100, 0],
    ['11:1', 'virtual-scroller-sticky-columns-canvas', 50, 20],
    ['11:4', 'virtual-scroller-canvas', 100, 20],
  ] as const;
  for (const [text, canvas, left, top] of expected) {
    const found = canvasOf(text);
    expect([text, found.canvas, grid.leftOf(found.cell), grid.topOf(found.cell)]).toEqual([text, canvas, left, top]);
    // the pointer must reach this cell, and not a placeholder above it
    const { left: x, top: y } = found.cell.getBoundingClientRect();
    expect(document.elementFromPoint(x + 5, y + 5)).toBe(found.cell);
  }
  expect(grid.container.is('.virtual-scroller-scrolled-x.virtual-scroller-scrolled-y')).toBe(true);

  // the row is directly below the sticky one
  grid.api.scrollTo({ rowIndex: 30, columnIndex: 10 });
  await afterScrolling();
  const { cell } = canvasOf('30:10');
  // Two sticky columns take 100 px and one sticky row takes 20 px, so the target cell starts
  // exactly behind them.
  expect([grid.leftOf(cell), grid.topOf(cell)]).toEqual([100, 20]);
});

test('rows with individual heights are measured once, and visible rows do not jump', async () => {
  const measured = await drawGrid({
    useNativeScrollingWhenPossible: false,
    dynamicRowHeight: true,
    renderRow: ({ rowIndex }) => jQuery('<div>').css('height', 20 + (rowIndex % 3) * 10),
  });
  // Row 90 has not been rendered, so it has no measured height.
  expect([0, 1, 2, 90].map((rowIndex) => measured.api.getSize({ rowIndex }))).toEqual([20, 30, 40, undefined]);
  measured.row(1).style.height = '70px';
  measured.api.sizeChanged({ rowIndex: 1 });
  expect(measured.api.getSize({ rowIndex: 1 })).toBe(70);
  // Row 2 starts after row 0 with 20 px and row 1 with its new 70 px.
  expect(measured.topOf(measured.row(2))).toBe(90);

  measured.row(1).style.height = '30px';
  // measure() reads the heights now, and the function it returns applies them later. The change to
  // 50px in between must not be picked up, so the result is 30.
  const render = measured.api.measure();
  measured.row(1).style.height = '50px';
  render();
  expect(measured.api.getSize({ rowIndex: 1 })).toBe(30);

  const asked = vi.fn(({ rowIndex }: { rowIndex: number }) => 20 + rowIndex);
  const grid = await drawGrid({ useNativeScrollingWhenPossible: false, dynamicRowHeight: true, getDynamicRowHeight: asked });
  const calls = asked.mock.calls.length;
  grid.api.rerenderViewport({ newRowCount: 3 });
  // One question per remaining row, even though several calculations need the heights.
  expect(asked.mock.calls.length - calls).toBe(3);
  expect(grid.indices()).toEqual([0, 1, 2]);
});

test('measures a column in a row that was not rendered before', async () => {
  const grid = await drawGrid({
    useNativeScrollingWhenPossible: false,
    dynamicColumnWidth: true,
    columnCount: 4,
    columnWidth: 50,
    renderColumn: () => jQuery('<div><div style="width: 80px"></div></div>'),
  });
  // The content is 80 px wide while the configured width is 50, so column 2 has to start at 2 * 80
  // = 160.
  expect(grid.api.getSize({ columnIndex: 1 })).toBe(80);
  expect(grid.leftOf(grid.row(0).children[2])).toBe(160);
});

test('a removed row that the caller keeps can be rendered again, without its old cells', async () => {
  const kept = new Map<number, any>();
  const grid = await drawGrid({
    useNativeScrollingWhenPossible: false,
    columnCount: 3,
    columnWidth: 50,
    renderColumn,
    renderRow: ({ rowIndex }) => kept.get(rowIndex) ?? jQuery('<div>').css('height', 20),
    onBeforeRowRemoved: ({ row, rowIndex }) => {
      kept.set(rowIndex, row.detach());
      // Returning false tells the grid that the caller has taken care of the row. detach() keeps
      // the element's jQuery data, which remove() would delete.
      return false;
    },
  });
  const first = grid.row(0);
  grid.api.scrollTop(1000);
  await afterScrolling();
  expect(first.isConnected).toBe(false);
  grid.api.scrollTop(0);
  await afterScrolling();
  expect(grid.row(0)).toBe(first);
  // The row comes back with the cells of its first use still inside unless the grid clears them,
  // which would show up here as duplicates.
  expect([...first.children].map((cell) => cell.textContent)).toEqual(['0:0', '0:1', '0:2']);
});

test('rerenders everything from the top with new measurements, or only the visible rows', async () => {
  const heights = { row: 20 };
  const grid = await drawGrid({
    useNativeScrollingWhenPossible: false,
    dynamicRowHeight: true,
    renderRow: () => jQuery('<div>').css('height', heights.row),
  });
  grid.api.scrollTop(400);
  await afterScrolling();
  const shown = grid.indices();
  grid.take();
  grid.api.rerenderViewport();
  expect(grid.take()).toMatchObject({ rows: shown, removedRows: shown });
  // rerenderViewport() replaces the elements but keeps the offset and the heights measured so far.
  expect([grid.api.scrollTop(), grid.api.getSize({ rowIndex: 0 })]).toEqual([400, 20]);

  heights.row = 40;
  grid.api.rerender({ newRowCount: 50 });
  expect(grid.take()).toMatchObject({ rows: range(0, 10), removedRows: expect.arrayContaining(shown) });
  // Row 25 was measured while the offset was 400. It is undefined now because rerender() discards
  // old measurements, and row 0 has its new height.
  expect([grid.api.scrollTop(), grid.api.getSize({ rowIndex: 0 }), grid.api.getSize({ rowIndex: 25 })]).toEqual([0, 40, undefined]);
});

test('applies a new window size and new sizes for all rows; rejects new sizes for single rows if the height is fixed', async () => {
  const grid = await drawGrid({ useNativeScrollingWhenPossible: false });
  grid.container.css('height', 300);
  window.dispatchEvent(new Event('resize'));
  await nextFrame();
  // 300 / 20 = 15 visible rows plus one below.
  expect(grid.rows()).toHaveLength(16);
  grid.api.sizeChanged({ rowHeight: 50 });
  // 300 / 50 = 6 visible rows plus one below.
  expect([grid.rows().length, grid.api.getSize({ rowIndex: 3 })]).toEqual([7, 50]);
  expect(() => grid.api.sizeChanged({ rowIndex: 3 })).toThrow("You can't update the height of specific rows in static mode");
});

test('destroying a grid releases every row before its element loses its data', async () => {
  const released: unknown[] = [];
  const grid = await drawGrid({
    stickyRows: 1,
    renderRow: ({ rowIndex }) => jQuery('<div>').css('height', 20).data('scope', rowIndex),
    // void makes the callback return undefined instead of the new array length, so it does not
    // claim the row by returning false.
    onBeforeRowRemoved: ({ row }) => void released.push(row.data('scope')),
  });
  grid.api.scrollTop(300);
  const error = vi.spyOn(console, 'error').mockImplementation(() => {});
  grid.api.destroy();
  // jQuery deletes an element's data when it removes the element, so these values arrive only if
  // the callback runs first. Row 0 is the sticky one; 15 and 20 come from the scrolled part.
  expect(released).toEqual(expect.arrayContaining([0, 15, 20]));
  expect(grid.container.children()).toHaveLength(0);
  expect(grid.container.attr('class')).toBe('virtual-scroller-container');

  // Calls after destroy() must log an error and return undefined instead of throwing.
  expect(grid.api.scrollTo({ rowIndex: 3 })).toBeUndefined();
  expect(error).toHaveBeenCalledWith(expect.stringContaining('already been cleaned up'), grid.api.getId());
  expect(grid.api.isDestroyed()).toBe(true);
  error.mockRestore();
});
