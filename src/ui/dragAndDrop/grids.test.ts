import { afterEach, expect, test, vi } from 'vitest';
import { mouse, type Point } from '../../binding/testing/devices';
import { jQuery } from '../../framework/jquery';
import type { Drake } from '../contracts';
import { VirtualScroller } from '../gridVirtualizer/api';
import { drawGrid, removeGrids } from '../gridVirtualizer/testing/drawGrid';
import { makeDrake } from './makeDrake';

let drake: Drake;
afterEach(() => {
  drake.destroy();
  removeGrids();
});

/** Renders two long lists that only contain their visible part. */
async function start() {
  drake = makeDrake([], { isContainer: (element) => element.matches('.virtual-scroller-canvas'), animationDuration: 0 });
  const draw = async (items: string[], left: number) => {
    const container = jQuery('<div>').css({ position: 'fixed', left, top: 0, width: 100, height: 200 }).appendTo(document.body);
    const adapter = VirtualScroller.DragulaRowAdapter({
      drake,
      moveDataOfRow: ({ oldRowIndex, newRowIndex }) => void items.splice(newRowIndex, 0, ...items.splice(oldRowIndex, 1)),
      removeDataOfRow: ({ rowIndex }) => void items.splice(rowIndex, 1),
      addDataOfRow: ({ row, rowIndex }) => void items.splice(rowIndex, 0, row.text()),
    });
    const grid = await drawGrid(
      adapter.attachToConfig({
        container,
        rowCount: items.length,
        rowHeight: 20,
        renderRow: ({ rowIndex }) => jQuery('<div>').text(items[rowIndex]).css('height', 20),
      }),
    );
    return {
      ...grid,
      items,
      check() {
        const shown = grid.rows().filter((row) => row.getClientRects().length > 0);
        expect(shown.map((row) => row.textContent)).toEqual(shown.map((row) => items[Number(row.getAttribute('virtual-scroller-index'))]));
        expect(grid.api.getRowCount()).toBe(items.length);
      },
    };
  };
  const letters = (letter: string) => Array.from({ length: 200 }, (_, index) => `${letter}${index}`);
  return { left: await draw(letters('a'), 0), right: await draw(letters('b'), 120) };
}

test('a row can be dragged within a scrolling list, and to another one', async () => {
  const { left, right } = await start();
  const [x, y]: Point = [50, 105];
  await mouse.down([x, 50]);
  await mouse.move([x, y]);
  expect(left.items.slice(0, 7)).toEqual(['a0', 'a1', 'a3', 'a4', 'a2', 'a5', 'a6']);

  left.api.scrollTo({ rowIndex: 100 });
  await vi.waitFor(() => expect(left.items.indexOf('a2')).toBeGreaterThan(100));
  left.check();
  await mouse.move([170, 45]);
  expect([left.items.indexOf('a2'), right.items.indexOf('a2')]).toEqual([-1, 2]);
  await mouse.up([170, 45]);
  left.check();
  right.check();
});

test('cancelling returns the row to its position, even if that is no longer in view', async () => {
  const { left } = await start();
  const before = [...left.items];
  await mouse.down([50, 50]);
  await mouse.move([50, 105]);
  left.api.scrollTo({ rowIndex: 100 });
  await vi.waitFor(() => expect(left.items.indexOf('a2')).toBeGreaterThan(100));
  drake.cancel(true);
  expect(left.items).toEqual(before);
  left.check();
  await mouse.up([50, 50]);
});
