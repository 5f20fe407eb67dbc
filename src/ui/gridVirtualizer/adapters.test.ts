/*
 * Tests the adapters around the grid, the parameter check and the handling of options. The
 * adapters for rows and columns are driven by a simulated drag-and-drop library, which moves real
 * elements and then emits its events, so that the adapters react to a changed DOM. The list tests
 * log the callbacks and compare the visible rows with an array that those callbacks update.
 * Containers are appended to the document, and removeGrids runs after each test.
 */
import { afterEach, expect, test, vi } from 'vitest';
import { jQuery } from '../../framework/jquery';
import { VirtualScroller } from './api';
import { afterScrolling, drawGrid, removeGrids, renderColumn } from './testing/drawGrid';
import { validate } from './validate';

afterEach(removeGrids);

test('loads items in ranges, each of them once', async () => {
  // The value of an item is its index. The answer has 26 items whatever end is, so for the range
  // from 0 to 3 it is longer than requested.
  const loadRange = vi.fn(async ({ start }: { start: number; end: number }) => Array.from({ length: 26 }, (_, place) => start + place));
  const adapter = new VirtualScroller.DataAdapter({ loadRange });
  // Removes the recorded calls while reading them, so the next check sees just the later ones.
  const asked = () => loadRange.mock.calls.splice(0).map(([{ start, end }]) => [start, end]);

  // Index 30 requests 30 to 55, which also covers 40. Index 29 lies below that range and is loaded
  // downwards as 4 to 29, and 3 gets the rest, cut off at 0.
  expect(await Promise.all([30, 40, 29, 3].map((index) => adapter.get({ index })))).toEqual([30, 40, 29, 3]);
  expect(asked()).toEqual([
    [30, 55],
    [4, 29],
    [0, 3],
  ]);
  // 0 is a falsy value, but no item
  expect(await adapter.get({ index: 0 })).toBeUndefined();
  // Forgets the loaded ranges, otherwise 30 would be answered without a request.
  adapter.reset();
  loadRange.mockRejectedValueOnce(new Error('offline'));
  await expect(adapter.get({ index: 30 })).rejects.toThrow('offline');
  // Index 31 belongs to the range that has just failed. It gets the same error without a second
  // request.
  await expect(adapter.get({ index: 31 })).rejects.toThrow('offline');
  expect(asked()).toEqual([[30, 55]]);
});

test('rows outside of the view are detached and reused', async () => {
  const onBeforeRowRemoved = vi.fn();
  const { getConfig } = VirtualScroller.DomCacheAdapter({
    container: jQuery('<div>').appendTo(document.body),
    // jQuery deletes the data of an element on remove() but keeps it on detach(), so the value
    // shows later which of them was used.
    renderRow: () => jQuery('<div>').css('height', 20).data('scope', 1),
    onBeforeRowRemoved,
  });
  const grid = await drawGrid({ ...getConfig(), useNativeScrollingWhenPossible: false });
  const row = grid.row(0);
  // Row 50 pushes row 0 out of the view, and the way back has to bring in the same element.
  for (const rowIndex of [50, 0]) {
    grid.api.scrollTo({ rowIndex });
    await afterScrolling();
  }
  expect(grid.row(0)).toBe(row);
  expect(jQuery(row).data('scope')).toBe(1);
  expect(onBeforeRowRemoved).toHaveBeenCalledWith(expect.objectContaining({ rowIndex: 0 }));
});

/** Simulates the drag-and-drop library. The dragged element itself is the placeholder. */
function makeDrake() {
  const listeners: Record<string, ((...elements: unknown[]) => void)[]> = {};
  const emit = (name: string, ...elements: unknown[]) => {
    for (const listener of listeners[name] ?? []) listener(...elements);
  };
  return {
    on: (name: string, listener: (...elements: any[]) => void) => (listeners[name] ??= []).push(listener),
    drag(element: Element) {
      // Remembered before the element moves, because parentElement changes as soon as it is over
      // another container.
      const source = element.parentElement!;
      emit('drag', element, source);
      return {
        /** Moves the element before `sibling`, or to the end of the container. */
        over(container: Element, sibling: Element | null) {
          // The DOM changes before the event, so a listener can read the new position from the
          // siblings.
          container.insertBefore(element, sibling);
          emit('shadow', element, container, source);
        },
        drop: () => emit('drop', element, element.parentElement, source, element.nextElementSibling),
        cancel(sibling: Element | null) {
          // A cancelled element is back in its old container before listeners hear of it.
          source.insertBefore(element, sibling);
          emit('cancel', element, source, source);
        },
      };
    },
  };
}

/** Renders a grid for an array that the adapter updates. */
async function drawList(drake: ReturnType<typeof makeDrake>, items: string[]) {
  const log: string[] = [];
  const container = jQuery('<div>').appendTo(document.body);
  const adapter = VirtualScroller.DragulaRowAdapter({
    drake,
    moveDataOfRow({ row, oldRowIndex, newRowIndex }) {
      log.push(`move ${oldRowIndex} ${newRowIndex}`);
      // Removes before inserting, so newRowIndex counts in the list without the moved item. With
      // four items, moving 1 to 3 puts it at the end.
      items.splice(oldRowIndex, 1);
      items.splice(newRowIndex, 0, row.text());
    },
    removeDataOfRow({ rowIndex }) {
      log.push(`remove ${rowIndex}`);
      items.splice(rowIndex, 1);
    },
    addDataOfRow({ row, rowIndex }) {
      log.push(`add ${rowIndex}`);
      items.splice(rowIndex, 0, row.text());
    },
    onDrop: ({ oldRowIndex, newRowIndex }) => void log.push(`drop ${oldRowIndex} ${newRowIndex}`),
  });
  const config = adapter.attachToConfig({
    container,
    rowCount: items.length,
    useNativeScrollingWhenPossible: false,
    renderRow: ({ rowIndex }) => jQuery('<div>').text(items[rowIndex]).css('height', 20),
  });
  const grid = await drawGrid(config);
  const check = () => {
    // A dragged row may stay in the DOM while hidden. It has no client rects then and is left out
    // of the comparison.
    const shown = grid.rows().filter((row) => row.getClientRects().length > 0);
    expect(shown.map((row) => row.textContent)).toEqual(shown.map((row) => items[Number(row.getAttribute('virtual-scroller-index'))]));
    expect(grid.api.getRowCount()).toBe(items.length);
  };
  return { ...grid, adapter, items, check, takeLog: () => log.splice(0) };
}

const letters = (count: number, prefix = '') => Array.from({ length: count }, (_, place) => `${prefix}${place}`);

test('a row that is dragged within its list moves its data with it, and back if the drag is cancelled', async () => {
  const drake = makeDrake();
  const list = await drawList(drake, letters(10));
  const drag = drake.drag(list.row(5));
  // Before row 7 means index 6, because the dragged row has left its place at 5. The next two
  // steps lead to 7 and 8.
  for (const index of [7, 8, 9]) drag.over(list.canvas, list.row(index));
  expect(list.adapter.getDragIndex()).toBe(8);
  drag.drop();
  expect(list.takeLog()).toEqual(['move 5 6', 'move 6 7', 'move 7 8', 'drop 5 8']);
  list.check();

  const second = drake.drag(list.row(2));
  second.over(list.canvas, list.row(0));
  second.cancel(list.row(3));
  // Cancelling is reported as a move in the opposite direction, so the array gets its old order
  // back without a separate callback.
  expect(list.takeLog()).toEqual(['move 2 0', 'move 0 2']);
  expect(list.adapter.getDragIndex()).toBe(-1);
  list.check();
});

test('a row that is dragged to another list is removed from the first one', async () => {
  const drake = makeDrake();
  // drag the last rendered row, whose index is then used by another one
  const from = await drawList(drake, letters(40, 'a'));
  const to = await drawList(drake, letters(3, 'b'));
  const row = from.rows().at(-1)!;
  const index = Number(row.getAttribute('virtual-scroller-index'));
  const drag = drake.drag(row);
  drag.over(to.canvas, to.row(1));
  expect(row.parentElement).toBe(to.canvas);
  expect(from.takeLog()).toEqual([`remove ${index}`]);
  expect(to.takeLog()).toEqual(['add 1']);
  // Without a sibling the row goes behind b2, from index 1 to 3.
  drag.over(to.canvas, null);
  drag.drop();
  expect(to.takeLog()).toEqual(['move 1 3', 'drop 1 3']);
  // Both lists listen to the same drake. The first one no longer has the row and reports -1 for
  // both indices.
  expect(from.takeLog()).toEqual(['drop -1 -1']);
  expect(to.items).toEqual(['b0', 'b1', 'b2', row.textContent]);
  from.check();
  to.check();

  // An empty list has no row that could serve as sibling, but must still accept one.
  const empty = await drawList(drake, []);
  drake.drag(to.row(0)).over(empty.canvas, null);
  expect(empty.items).toEqual(['b0']);
  empty.check();
});

test('a dragged row that scrolls out of view is hidden, not lost', async () => {
  const drake = makeDrake();
  const list = await drawList(drake, letters(100));
  const row = list.row(4);
  drake.drag(row);
  for (const [rowIndex, isShown] of [
    [50, false],
    [0, true],
  ] as const) {
    list.api.scrollTo({ rowIndex });
    await afterScrolling();
    // The row has to stay connected in both positions, but may have a visible box only when its
    // index is in view.
    expect([row.isConnected, row.getClientRects().length > 0]).toEqual([true, isShown]);
    list.check();
  }
  expect(list.row(4)).toBe(row);
  // Being hidden must not count as removal, so the grid may not have reported row 4 as removed.
  expect(list.calls.removedRows).not.toContain(4);
});

test('a header that is dragged to the right moves its column by one position at a time', async () => {
  const drake = makeDrake();
  const log: string[] = [];
  const config = VirtualScroller.DragulaColumnAdapter({
    rowIndex: 0,
    drake,
    moveDataOfColumn: ({ oldColumnIndex, newColumnIndex }) => void log.push(`move ${oldColumnIndex} ${newColumnIndex}`),
    onDrop: ({ oldColumnIndex, newColumnIndex }) => void log.push(`drop ${oldColumnIndex} ${newColumnIndex}`),
  }).attachToConfig({
    container: jQuery('<div>').appendTo(document.body),
    useNativeScrollingWhenPossible: false,
    columnCount: 40,
    columnWidth: 50,
    renderColumn,
  });
  const grid = await drawGrid(config);
  const header = grid.row(0);
  const cell = header.children[1];
  const drag = drake.drag(cell);
  // Before the column at 3 means index 2, because the cell has left its place at 1.
  drag.over(header, header.children[3]);
  // The columns are now in the order 0, 2, 1, 3, 4. Inserting before the last of these puts the
  // cell at index 3.
  drag.over(header, header.children[4]);

  // scroll out of view and back: only the dragged cell is kept, and it stays in its row
  for (const columnIndex of [20, 0]) {
    grid.api.scrollTo({ columnIndex });
    await afterScrolling();
    expect(cell.parentElement).toBe(header);
  }
  expect(grid.indices(header)).toEqual(grid.indices(grid.row(1)));
  // The callback only logs and moves no data, so place 3 of the other row shows the content for
  // column 3.
  expect(grid.row(1).children[3].textContent).toBe('1:3');
  drag.drop();
  expect(log).toEqual(['move 1 2', 'move 2 3', 'drop 1 3']);
});

// A string in the last column is part of the expected error message, anything else is the expected
// result.
test.each<[string, object, object, object | string]>([
  ['defaults', {}, { size: { type: 'number', default: 25 } }, { size: 25 }],
  ['not a number is a number', { size: Number.NaN }, { size: { type: 'Number' } }, { size: Number.NaN }],
  ['lists and functions are objects', { a: [], b: Object }, { a: { type: 'object' }, b: { type: 'object' } }, { a: [], b: Object }],
  ['null is none', { a: null }, { a: { type: ['object', 'string'] } }, 'a is not of type object or string'],
  ['without type and default', {}, { a: { isValid: () => true } }, 'a is required'],
  ['a check that says nothing', { a: 1 }, { a: { isValid: () => undefined } }, { a: 1 }],
  ['a check that refuses', { a: 1 }, { a: { isValid: () => false } }, 'a did not pass custom check'],
  ['an unknown type', { a: 1 }, { a: { type: 'date' } }, 'Unsupported type: date'],
])('parameters: %s', (_, given, descriptions, expected) => {
  const error = vi.spyOn(console, 'error').mockImplementation(() => {});
  const check = () => validate(given, descriptions as any);
  if (typeof expected === 'string') expect(check).toThrow(expected);
  else expect(check()).toEqual(expected);
  error.mockRestore();
});

test('options: an unknown one only logs a warning, and too many rows are rejected before rendering', () => {
  const warn = vi.spyOn(console, 'warn').mockImplementation(() => {});
  const container = jQuery('<div>').appendTo(document.body);
  // Exactly 50,000,000 rows are still accepted, and one more is refused below.
  const most = { container, rowCount: 50_000_000, colour: 'red' };
  VirtualScroller(most).destroy();
  expect(warn.mock.calls.map(([, name]) => name)).toEqual(['colour']);
  container.remove();

  const other = jQuery('<div>');
  expect(() => VirtualScroller({ container: other, rowCount: 50_000_001 })).toThrow('rowCount: 50000001, passed columnCount: undefined');
  // The container has no class yet, which shows that the error came before the frame was built.
  expect(other.attr('class')).toBeUndefined();
  warn.mockRestore();
});
