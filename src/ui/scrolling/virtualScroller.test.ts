/*
 * Checks the scroller's calculations without a DOM, by setting observables and reading the derived
 * ones. Tables of views and offsets cover the visible and the rendered rows, and single tests
 * cover limits, cell positions, notifications and cleaning up. The expected numbers follow from
 * the defaults of make unless a case overrides them.
 */
import { expect, test, vi } from 'vitest';
import { testInjector } from '../../framework/testing';
import '../../binding/testing/all';
import { ObservableValue } from '../../binding/observableValue';

const VirtualScrollerLogic = testInjector({ modules: ['tavgular', 'kelbro.utils'] }).get('VirtualScrollerLogic');

/** By default, 100 rows of 30 pixels and 10 columns of 50 pixels in a view of 100 by 100 pixels. */
function make({ rowCount = 100, rowHeight = 30, height = 100, rowHeights, ...options }: Record<string, any> = {}) {
  // The input observables are returned along with the scroller, so that a test can change them
  // later. Other options, such as preRenderRows, are passed on as they are.
  const given = {
    viewportWidth$: ObservableValue(100),
    viewportHeight$: ObservableValue(height),
    columnWidth$: ObservableValue(50),
    rowHeight$: ObservableValue(rowHeight),
    columnCount$: ObservableValue(10),
    rowCount$: ObservableValue(rowCount),
    rowHeights$: ObservableValue(rowHeights),
  };
  return { ...given, scroller: VirtualScrollerLogic({ ...given, ...options }) };
}
type Scroller = ReturnType<typeof make>['scroller'];

/**
 * Writes the completely visible rows first, then the partly visible ones, such as '2-3 1-4'.
 */
const rowsInView = ({ viewport$ }: Scroller) => {
  const { completelyVisible, partiallyVisible } = viewport$.getValue().rows;
  return [completelyVisible, partiallyVisible].map(({ firstIndex, lastIndex }) => `${firstIndex}-${lastIndex}`).join(' ');
};
const renderedRows = ({ firstRenderedRowIndex$, lastRenderedRowIndex$, totalRenderedRows$ }: Scroller) => [
  firstRenderedRowIndex$.getValue(),
  lastRenderedRowIndex$.getValue(),
  totalRenderedRows$.getValue(),
];

/**
 * These heights equal a rowHeight of 10 but make the scroller walk through the rows instead of
 * dividing.
 */
const tens = Array(100).fill(10);

// At 45, the default view spans 45 to 145: rows 2 and 3 (60 to 120) fit completely, rows 1 and 4
// partly. In the case with [10, 0, 50], the 0 counts as the default 30, so the first three rows
// take 90 pixels and the view at 95 begins within row 3.
test.each<[view: object, scrollTop: number, completelyAndPartially: string]>([
  [{}, 45, '2-3 1-4'],
  [{ rowHeight: 10, height: 25 }, 0, '0-1 0-2'],
  [{ rowHeight: 10, height: 25, rowHeights: tens }, 0, '0-2 0-3'],
  [{ rowHeight: 10, height: 25 }, 10, '1-2 1-3'],
  [{ rowHeight: 10, height: 25, rowHeights: tens }, 10, '1-3 0-4'],
  [{ rowHeights: [10, 0, 50] }, 95, '4-6 3-7'],
  // one row fills the whole view, far below the position that the default height would give
  [{ rowHeights: [...tens, 1000], rowCount: 101 }, 1200, '101-42 100-100'],
])('the visible rows of %j at %i', (view, scrollTop, expected) => {
  const { scroller } = make(view);
  scroller.scrollTop$.setValue(scrollTop);
  expect(rowsInView(scroller)).toBe(expected);
});

// In the last case, scrolling to 11650 renders up to row 1200. Back at 0, rows up to the threshold
// of 1000 are kept, although the view and its margin need only 35.
test.each<[view: object, scrollTops: number[], rendered: number[]]>([
  [{ rowCount: 0 }, [0], [0, -1, 0]],
  [{ preRenderRows: 25 }, [45], [0, 30, 31]],
  [{ preRenderRowsChunkSize: 30 }, [45], [0, 30, 31]],
  [{ rowCount: 2000, rowHeight: 10, preRenderRows: 25, cleanUpThresholdRows: 1000, height: 110 }, [5000], [0, 536, 537]],
  [{ rowCount: 2000, rowHeight: 10, preRenderRows: 25, cleanUpThresholdRows: 1000 }, [11_650, 0], [0, 1000, 1001]],
])('the rendered rows of %j after %j', (view, scrollTops, expected) => {
  const { scroller } = make(view);
  for (const scrollTop of scrollTops) scroller.scrollTop$.setValue(scrollTop);
  expect(renderedRows(scroller)).toEqual(expected);
});

test('the canvas is as large as its rows, and limits the offsets', () => {
  const { scroller, rowCount$ } = make({ rowHeights: [10, 20] });
  const { canvasHeight$, canvasOffsetTop$, maxScrollTop$, maxScrollLeft$, scrollTop$, scrollLeft$ } = scroller;
  // The height is 10 + 20 + 98 * 30 = 2970, and 100 less can be scrolled.
  expect([canvasHeight$, maxScrollTop$, maxScrollLeft$].map(({ getValue }) => getValue())).toEqual([2970, 2870, 400]);

  scrollTop$.setValue(-50);
  scrollLeft$.setValue(9999);
  expect([scrollTop$.getValue(), scrollLeft$.getValue()]).toEqual([0, 400]);
  scrollTop$.setValue(9999);
  rowCount$.setValue(10);
  // Ten rows are 270 high, which leaves 170 to scroll. Row 6 is the first one in view and starts
  // at 150.
  expect([scrollTop$.getValue(), canvasOffsetTop$.getValue()]).toEqual([170, 150]);
  rowCount$.setValue(0);
  expect([canvasHeight$.getValue(), scrollTop$.getValue()]).toEqual([100, 0]);

  scroller.destroy();
  // A second call must not throw, and the row count set afterwards must no longer change the
  // canvas.
  scroller.destroy();
  rowCount$.setValue(100);
  expect(canvasHeight$.getValue()).toBe(100);
});

// Row 10 spans 300 to 330, so 230 is the smallest offset that shows it completely in a view of
// 100, and 300 puts it at the top.
test.each<[scrollTop: number, minimalMovement: boolean, expected: number]>([
  [0, true, 230],
  [250, true, 250],
  [320, true, 300],
  [250, false, 300],
])('from %i row 10 is shown (minimal movement: %s) at %i', (scrollTop, minimalMovement, expected) => {
  const { scroller } = make();
  scroller.scrollTop$.setValue(scrollTop);
  expect(scroller.getScrollTopForRow({ rowIndex: 10, minimalMovement })).toBe(expected);
});

test('positions cells, and notifies only when other rows become visible', () => {
  const { scroller } = make({ rowHeights: [10] });
  const cell = { scrollLeft: 5, scrollTop: 7, columnIndex: 2, columnWidth: 50, rowIndex: 2, rowHeight: 30, rowHeights: [10] };
  expect([scroller.getTransformFollowXY(cell), scroller.getTransformFollowX(cell), scroller.getTransformFollowY(cell)]).toEqual([
    'translate(95px,33px)',
    'translate(95px,60px)',
    'translate(100px,33px)',
  ]);
  const origin = { scrollLeft: 0, scrollTop: 0, columnIndex: 0, columnWidth: 50, rowIndex: 0, rowHeight: 30 };
  expect(scroller.getTransformFollowXY(origin)).toBe('translate(0px,0px)');

  scroller.scrollTop$.setValue(45);
  const changed = vi.fn();
  scroller.viewport$.onChange(changed);
  // Both 45 and 46 lie within row 2, so the ranges stay equal and observers are not called.
  scroller.scrollTop$.setValue(46);
  expect(changed).not.toHaveBeenCalled();
  expect([0, 1, 4, 9].map((rowIndex) => scroller.isRowPartiallyVisible({ viewport: scroller.viewport$.getValue(), rowIndex }))).toEqual([
    false,
    false,
    true,
    false,
  ]);
});

test('throws if a parameter is missing', () => {
  const log = vi.spyOn(console, 'error').mockImplementation(() => {});
  expect(() => VirtualScrollerLogic({} as any)).toThrow();
  log.mockRestore();
});
