/*
 * Calculates which rows and columns of a large grid are in view, which should be rendered, and
 * where the rendered part lies on the canvas. Sizes, counts and scroll offsets are observables:
 * the canvas size limits the offsets, offsets and sizes give the viewport, and the viewport gives
 * the rendered ranges and their distance from the canvas origin. Streams run once on creation, so
 * each must be set up after those that fill its inputs. The caller moves the view by setting the
 * two offsets, and has to call destroy at the end.
 */
import { ObservableValue } from '../../binding/observableValue';
import { inject } from '../../framework/injectables';
import { module } from '../../framework/modules';
import { validateParameters } from '../../shared/utils/validateParameters';
import type { TransformOptions, VirtualScrollerLogicOptions, VirtualScrollerLogicViewport, VisibleRanges } from '../contracts';

/**
 * Entries that are missing or 0 fall back to the default row height. Without a list, rows are
 * taken to be equally high and positions are found by multiplying instead of adding up.
 */
type RowHeights = readonly (number | undefined)[] | null | undefined;

const observable = { type: 'object', customCheck: ObservableValue.isObservable } as const;
const count = (value: number) => ({ type: 'number', default: value }) as const;
const threshold = { type: ['number', 'undefined'] } as const;

const parameters = {
  viewportWidth$: observable,
  viewportHeight$: observable,
  columnWidth$: observable,
  rowHeight$: observable,
  columnCount$: observable,
  rowCount$: observable,
  rowHeights$: { type: ['object', 'undefined'] },
  preRenderRows: count(0),
  preRenderColumns: count(0),
  preRenderRowsChunkSize: count(1),
  preRenderColumnsChunkSize: count(1),
  cleanUpThresholdRows: threshold,
  cleanUpThresholdColumns: threshold,
} as const;

/** Returns the total height of the rows from the first index (inclusive) to the second (exclusive). */
function sumHeights(from: number, to: number, rowHeight: number, rowHeights: RowHeights): number {
  // With a default of 30 and the heights [10, 0, 50], the first three rows are 10 + 30 + 50 = 90
  // high.
  if (!rowHeights) return (to - from) * rowHeight;
  let sum = 0;
  for (let row = from; row < to; row += 1) sum += rowHeights[row] || rowHeight;
  return sum;
}

/**
 * Both indexes are inclusive, so an empty range has a last index one below the first, as in 0 to
 * -1 with a total of 0.
 */
const range = (firstIndex: number, lastIndex: number) => ({ total: lastIndex - firstIndex + 1, firstIndex, lastIndex });

/** Finds the visible rows or columns when all have the same size. */
export function findVisible(offset: number, room: number, size: number): VisibleRanges {
  // With offset 45, room 100 and size 30, the edges lie at 1.5 and 4.83 rows: rows 2 to 3 fit
  // completely and rows 1 to 4 partly. The number of rows is unknown here, so the last index can
  // lie beyond the end; findRendered limits it.
  return {
    completelyVisible: range(Math.ceil(offset / size), Math.floor((offset + room) / size) - 1),
    partiallyVisible: range(Math.floor(offset / size), Math.ceil((offset + room) / size) - 1),
  };
}

/** Finds the visible rows when they have individual heights. */
function findVisibleRows(
  offset: number,
  room: number,
  rowHeight: number,
  rowHeights: NonNullable<RowHeights>,
  rowCount: number,
): VisibleRanges {
  // The result for equal heights only provides starting values, for when a loop below does not
  // run, as the first one at offset 0.
  const { completelyVisible, partiallyVisible } = findVisible(offset, room, rowHeight);
  let [firstComplete, lastComplete] = [completelyVisible.firstIndex, completelyVisible.lastIndex];
  let [first, last] = [0, partiallyVisible.lastIndex];
  let end = 0;
  let row = 0;
  // Walks down to the row that reaches the offset, where end is the bottom edge of the rows passed
  // so far. With the heights [10, 0, 50], a default of 30 and offset 95, the edges are 10, 40, 90
  // and 120, so row 3 is the first one partly visible and row 4 the first complete one.
  while (end < offset && row < rowCount) {
    first = row;
    end += rowHeights[row] || rowHeight;
    row += 1;
    firstComplete = end < offset ? row - 1 : row;
  }
  // Continues with the same row and edge until the view is filled or the rows run out.
  while (end - offset < room && row < rowCount) {
    lastComplete = row;
    end += rowHeights[row] || rowHeight;
    row += 1;
    last = end - offset < room ? row - 1 : row;
  }
  // a row that fills the whole view is partly visible
  return { completelyVisible: range(firstComplete, lastComplete), partiallyVisible: range(first, Math.max(first, last)) };
}

interface RenderOptions {
  count: number;
  preRender: number;
  chunkSize: number;
  /** Up to this number of rows before the visible ones are kept while the view scrolls. */
  cleanUpThreshold?: number;
  /**
   * The last index of the previous rendering, undefined for the first one.
   */
  previousLast?: number;
}

/** Returns the range to render: the visible rows or columns and a margin on both sides. */
function findRendered(
  { firstIndex, lastIndex }: VisibleRanges['partiallyVisible'],
  { count, preRender, chunkSize, cleanUpThreshold, previousLast }: RenderOptions,
): [first: number, last: number] {
  let first = firstIndex - preRender;
  let last = lastIndex + preRender;
  // Rounds outwards to whole chunks, so that small scroll steps often leave the range as it is.
  // With chunks of 30, rows 1 to 4 become 0 to 30. A last index that already is a multiple moves
  // on by another chunk, from 30 to 60.
  first -= first % chunkSize;
  last += chunkSize - (last % chunkSize);
  if (cleanUpThreshold !== undefined) {
    // With a threshold of 1000 and a last row of 1200, rows from 200 on stay rendered, even if the
    // margin starts at 1140.
    first = Math.min(first, Math.max(0, last - cleanUpThreshold));
    // When the view moves back up, rows that were already rendered stay, but only up to the index
    // given by the threshold.
    if (previousLast !== undefined) last = Math.max(last, Math.min(previousLast, cleanUpThreshold));
  }
  // With a count of 0 this gives 0 and -1, which is a total of 0.
  return [Math.max(first, 0), Math.min(last, count - 1)];
}

const translate = (x: number, y: number) => `translate(${x}px,${y}px)`;
const xOf = ({ columnIndex, columnWidth, scrollLeft = 0 }: TransformOptions) => columnIndex * columnWidth - scrollLeft;
const yOf = ({ rowIndex, rowHeight, rowHeights, scrollTop = 0 }: TransformOptions) =>
  sumHeights(0, rowIndex, rowHeight, rowHeights) - scrollTop;

/** Creates an offset that is limited to the valid range, even if that shrinks. */
function makeOffset(maximum$: { getValue(): number; onChange(observer: (maximum: number) => void): () => void }) {
  // A maximum that is not a number counts as 0.
  const offset$ = ObservableValue.normalized(0, (offset: number) => Math.min(Math.max(offset, 0), maximum$.getValue() || 0));
  // The limit above is applied only when an offset is set, so a shrinking maximum has to set it
  // again. A growing one leaves the offset where it is.
  const end = maximum$.onChange((maximum) => {
    if (offset$.getValue() > maximum) offset$.setValue(maximum);
  });
  return { offset$, end };
}

function makeVirtualScroller(options: VirtualScrollerLogicOptions) {
  const given = validateParameters(options, parameters);
  const { viewportWidth$, viewportHeight$, columnWidth$, rowHeight$, columnCount$, rowCount$ } = given;
  // Without individual heights, an observable of null keeps the streams below the same for both
  // cases.
  const rowHeights$ = given.rowHeights$ ?? ObservableValue(null);
  const sumOfRows = (from: number, to: number) => sumHeights(from, to, rowHeight$.getValue(), rowHeights$.getValue());

  const canvasHeight$ = ObservableValue(0);
  const canvasWidth$ = ObservableValue(0);
  const maxScrollTop$ = ObservableValue(0);
  const maxScrollLeft$ = ObservableValue(0);
  // The canvas is at least as high as the view, so a list without rows in a view of 100 has a
  // canvas of 100 and nothing to scroll.
  const ends = [
    ObservableValue.stream([rowCount$, rowHeight$, viewportHeight$, rowHeights$], (rowCount, _rowHeight, viewportHeight) =>
      canvasHeight$.setValue(Math.max(sumOfRows(0, rowCount), viewportHeight)),
    ),
    ObservableValue.stream([columnCount$, columnWidth$], (columnCount, columnWidth) => canvasWidth$.setValue(columnCount * columnWidth)),
    ObservableValue.stream([canvasHeight$, viewportHeight$], (canvas, viewport) => maxScrollTop$.setValue(Math.max(canvas - viewport, 0))),
    ObservableValue.stream([canvasWidth$, viewportWidth$], (canvas, viewport) => maxScrollLeft$.setValue(Math.max(canvas - viewport, 0))),
  ];
  const { offset$: scrollTop$, end: endTop } = makeOffset(maxScrollTop$);
  const { offset$: scrollLeft$, end: endLeft } = makeOffset(maxScrollLeft$);

  // this and the rendered ranges are set immediately by the streams below
  const viewport$ = ObservableValue.withOptions<VirtualScrollerLogicViewport>(undefined!, { distinctUntilChanged: true });
  // Each run creates a new object, but equal ranges are not passed on. Scrolling within the same
  // rows therefore does not calculate the rendered ranges again.
  const endViewport = ObservableValue.stream(
    [viewportWidth$, viewportHeight$, scrollLeft$, scrollTop$, rowHeight$, columnWidth$, rowHeights$, rowCount$],
    (width, height, left, top, rowHeight, columnWidth, rowHeights, rowCount) =>
      viewport$.setValue({
        rows: rowHeights ? findVisibleRows(top, height, rowHeight, rowHeights, rowCount) : findVisible(top, height, rowHeight),
        columns: findVisible(left, width, columnWidth),
      }),
  );

  const makeRendered = () => ({
    first$: ObservableValue<number>(undefined!),
    last$: ObservableValue<number>(undefined!),
    total$: ObservableValue<number>(undefined!),
  });
  const [renderedRows, renderedColumns] = [makeRendered(), makeRendered()];
  function render({ first$, last$, total$ }: typeof renderedRows, visible: VisibleRanges, renderOptions: RenderOptions) {
    // The previous last index has to be read before it is overwritten below.
    const [first, last] = findRendered(visible.partiallyVisible, { ...renderOptions, previousLast: last$.getValue() });
    first$.setValue(first);
    last$.setValue(last);
    total$.setValue(last - first + 1);
  }
  // The counts are inputs of their own, because with equal heights a changed count leaves the
  // viewport as it is but can still limit the range.
  const endRendered = ObservableValue.stream([viewport$, rowCount$, columnCount$], ({ rows, columns }, rowCount, columnCount) => {
    render(renderedRows, rows, {
      count: rowCount,
      preRender: given.preRenderRows,
      chunkSize: given.preRenderRowsChunkSize,
      cleanUpThreshold: given.cleanUpThresholdRows,
    });
    render(renderedColumns, columns, {
      count: columnCount,
      preRender: given.preRenderColumns,
      chunkSize: given.preRenderColumnsChunkSize,
      cleanUpThreshold: given.cleanUpThresholdColumns,
    });
  });

  // The size of what is left out before the rendered part. If row 6 is the first one and the
  // heights are [10, 20] with a default of 30, it is 10 + 20 + 4 * 30 = 150.
  const canvasOffsetTop$ = ObservableValue(0);
  const canvasOffsetLeft$ = ObservableValue(0);
  ends.push(
    endTop,
    endLeft,
    endViewport,
    endRendered,
    ObservableValue.stream([renderedRows.first$, rowHeight$, rowHeights$], (first) => canvasOffsetTop$.setValue(sumOfRows(0, first))),
    ObservableValue.stream([renderedColumns.first$, columnWidth$], (first, width) => canvasOffsetLeft$.setValue(first * width)),
  );

  // The two offsets stay writable, since setting them is how the view is scrolled. Derived values
  // are read-only.
  return {
    viewport$,
    firstRenderedRowIndex$: renderedRows.first$.readOnly(),
    lastRenderedRowIndex$: renderedRows.last$.readOnly(),
    totalRenderedRows$: renderedRows.total$.readOnly(),
    firstRenderedColumnIndex$: renderedColumns.first$.readOnly(),
    lastRenderedColumnIndex$: renderedColumns.last$.readOnly(),
    totalRenderedColumns$: renderedColumns.total$.readOnly(),
    canvasWidth$: canvasWidth$.readOnly(),
    canvasHeight$: canvasHeight$.readOnly(),
    canvasOffsetTop$: canvasOffsetTop$.readOnly(),
    canvasOffsetLeft$: canvasOffsetLeft$.readOnly(),
    scrollTop$,
    scrollLeft$,
    maxScrollTop$: maxScrollTop$.readOnly(),
    maxScrollLeft$: maxScrollLeft$.readOnly(),
    viewportWidth$,
    viewportHeight$,
    rowHeight$,
    columnWidth$,
    rowCount$,
    columnCount$,

    getTransformFollowXY: (transform: TransformOptions) => translate(xOf(transform), yOf(transform)),
    // Leaves out scrollTop and rowHeights: row 2 with a rowHeight of 30 is placed at 60.
    getTransformFollowX: (transform: TransformOptions) => translate(xOf(transform), transform.rowIndex * transform.rowHeight),
    getTransformFollowY: (transform: TransformOptions) => translate(transform.columnIndex * transform.columnWidth, yOf(transform)),

    isRowPartiallyVisible({ viewport, rowIndex }: { viewport: VirtualScrollerLogicViewport; rowIndex: number }) {
      const { firstIndex, lastIndex } = viewport.rows.partiallyVisible;
      return firstIndex <= rowIndex && rowIndex <= lastIndex;
    },

    getScrollTopForRow({ rowIndex, minimalMovement }: { rowIndex: number; minimalMovement?: boolean }) {
      const top = sumOfRows(0, rowIndex);
      if (minimalMovement !== true) return top;
      const current = scrollTop$.getValue();
      // The view starts below the top of the row, so it has to move up to it.
      if (current > top) return top;
      // Moves down just far enough to show the bottom of the row, or stays. For row 10 with
      // heights of 30 and a view of 100, the least offset is 300 - 100 + 30 = 230.
      return Math.max(current, top - viewportHeight$.getValue() + sumOfRows(rowIndex, rowIndex + 1));
    },

    destroy() {
      for (const end of ends) end();
    },
  };
}

// The injected value is the function itself, and each call creates an independent scroller.
module('kelbro.utils').factory(
  'VirtualScrollerLogic',
  inject([], () => makeVirtualScroller),
);
