import { jQuery } from '../../../framework/jquery';
import { nextFrame } from '../../../framework/testing';
import type { ScrollerConfig, Wrapper } from '../../contracts/virtualScroller';
import { VirtualScroller } from '../api';
import { ATTRIBUTES } from '../config';

export { nextFrame };

/** The numbers from the first to the last. */
export const range = (first: number, last: number) => Array.from({ length: last - first + 1 }, (_, place) => first + place);

/** Waits until the grid has rendered. It is notified of scrolling in one frame, and may render in the next. */
export async function afterScrolling() {
  await new Promise((resolve) => setTimeout(resolve, 40));
  await nextFrame();
  await nextFrame();
}

const drawn: { container: Wrapper; api: ReturnType<typeof VirtualScroller> }[] = [];

/** For `afterEach`: removes the test's grids from the page. */
export function removeGrids() {
  for (const { container, api } of drawn.splice(0)) {
    if (!api.isDestroyed()) api.destroy({ clearDOM: false });
    container.remove();
  }
}

/** Renders a grid of 300 by 200 pixels with rows of 20 pixels, and records the calls of its hooks. */
export async function drawGrid({ container: given, ...options }: Partial<ScrollerConfig> = {}) {
  const container: Wrapper = given ?? jQuery('<div>').appendTo(document.body);
  container.css({ width: 300, height: 200 });
  const calls = { rows: [] as number[], cells: [] as string[], removedRows: [] as number[], removedCells: [] as string[] };
  const config: ScrollerConfig = {
    container,
    rowCount: 100,
    rowHeight: 20,
    onBeforeRowRemoved: ({ rowIndex }) => void calls.removedRows.push(rowIndex),
    onBeforeColumnRemoved: ({ rowIndex, columnIndex }) => void calls.removedCells.push(`${rowIndex}:${columnIndex}`),
    ...options,
  };
  const renderRow = config.renderRow ?? (({ rowIndex }) => jQuery('<div>').attr('data-row', rowIndex).css('height', config.rowHeight!));
  config.renderRow = (row) => {
    calls.rows.push(row.rowIndex);
    return renderRow(row);
  };
  const { renderColumn } = config;
  if (renderColumn) {
    config.renderColumn = (cell) => {
      calls.cells.push(`${cell.rowIndex}:${cell.columnIndex}`);
      return renderColumn(cell);
    };
  }
  const api = VirtualScroller(config);
  drawn.push({ container, api });
  await nextFrame();

  const canvas: HTMLElement = container.find('.virtual-scroller-canvas')[0];
  const indexOf = (element: Element) => Number(element.getAttribute(ATTRIBUTES.index));
  return {
    api,
    container,
    canvas,
    config,
    calls,
    /** Returns the calls that the grid has made since the last `take`. */
    take() {
      const taken = { ...calls };
      Object.assign(calls, { rows: [], cells: [], removedRows: [], removedCells: [] });
      return taken;
    },
    rows: () => [...canvas.children] as HTMLElement[],
    indices: (parent: Element = canvas) => [...parent.children].map(indexOf),
    row: (index: number) => [...canvas.children].find((row) => indexOf(row) === index) as HTMLElement,
    /** Distance in pixels from the container's top to the element. */
    topOf: (element: Element) => element.getBoundingClientRect().top - container[0].getBoundingClientRect().top,
    leftOf: (element: Element) => element.getBoundingClientRect().left - container[0].getBoundingClientRect().left,
  };
}

/** Renders cells of 50 pixels that contain their row and column. */
export const renderColumn: ScrollerConfig['renderColumn'] = ({ rowIndex, columnIndex }) =>
  jQuery('<div>').text(`${rowIndex}:${columnIndex}`).css('width', 50);
