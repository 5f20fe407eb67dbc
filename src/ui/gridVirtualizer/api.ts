/*
 * Creates virtual scrollers and the interface through which pages control them. Options are
 * checked and turned into one config object, which the render, scroll and scrollbar managers share
 * and which later calls change in place. Scrolling notifies the subscribed function, which renders
 * again when needed, while most interface methods first update the render manager and then render.
 * The interface is stored in the data of the container, where the static scroll functions find it.
 * After destroy, its guarded methods do nothing but log an error.
 */
import { throttle } from 'lodash-es';
import { uniqueId } from '../../binding/utils/uniqueId';
import { jQuery } from '../../framework/jquery';
import type {
  ScrollerConfig,
  VirtualScrollerApi,
  VirtualScroller as VirtualScrollerConstructor,
  Wrapper,
} from '../contracts/virtualScroller';
import { ATTRIBUTES, CLASSES, configDescription, DATA, EVENTS, frameTime, type GridConfig, iOSDetection } from './config';
import { DataAdapter, DomCacheAdapter } from './dataAdapter';
import { DragulaColumnAdapter, DragulaRowAdapter } from './dragAdapters';
import { makeRenderManager } from './renderManager';
import { makeScrollbarManager } from './scrollbarManager';
import { makeScrollManager } from './scrollManager';
import { validate } from './validate';
import './virtualScroller.css';

/**
 * The limit applies to rows and columns separately, and a count equal to it is accepted.
 */
const MOST_ITEMS = 50_000_000;

/**
 * Has to run before the frame is built: if it throws, the container is still unchanged.
 */
function makeConfig(options: ScrollerConfig): GridConfig {
  const config = validate(options, configDescription) as GridConfig;
  config.scrollerId = uniqueId('scroller-');
  // Sticky rows or columns rule out native scrolling, even if the option allows it.
  config.useNativeScrolling = config.useNativeScrollingWhenPossible && config.stickyRows === 0 && config.stickyColumns === 0;
  // Reads rowHeight at the time of rendering, so default rows follow a later sizeChanged.
  config.renderRow ??= ({ rowIndex }) =>
    jQuery('<div>')
      .text(`Item ${rowIndex + 1}`)
      .css('height', `${config.rowHeight}px`);

  const { rowCount, columnCount } = config;
  // Without columns, columnCount may be undefined and then counts as 0.
  if (rowCount > MOST_ITEMS || (columnCount ?? 0) > MOST_ITEMS) {
    throw new Error(
      `Virtual Scroller: Please keep rowCount and columnCount below ${MOST_ITEMS}. Otherwise the whole page might crash. Passed rowCount: ${rowCount}, passed columnCount: ${columnCount}`,
    );
  }
  return config;
}

/** Creates the canvases. Later ones are above earlier ones. */
function buildFrame(config: GridConfig) {
  const { container, scrollerId, stickyRows, stickyColumns } = config;
  const create = (className?: string): Wrapper => {
    const element = jQuery('<div>').attr(ATTRIBUTES.createdByScroller, scrollerId);
    return className ? element.attr(className, '').addClass(className) : element;
  };

  // A canvas passed in the options is used as it is. It does not get the attribute with the
  // scroller's id here, so destroy empties it but does not remove it by that attribute.
  config.canvas ??= create().appendTo(container);
  config.canvas.addClass(CLASSES.canvas);
  container.addClass(CLASSES.container);
  if (config.useNativeScrolling) container.addClass(CLASSES.nativeScrolling);

  if (stickyRows > 0 || stickyColumns > 0) {
    const sticky = create(CLASSES.stickyCanvasContainer).prependTo(container);
    config.stickyCanvasContainer = sticky;
    if (stickyColumns > 0) config.stickyColumnsCanvas = create(CLASSES.stickyColumnsCanvas).appendTo(sticky);
    if (stickyRows > 0) config.stickyRowsCanvas = create(CLASSES.stickyRowsCanvas).appendTo(sticky);
    // The corner, where sticky rows and sticky columns cross, exists only if there are both.
    if (stickyRows > 0 && stickyColumns > 0) config.fixedCanvas = create(CLASSES.fixedCanvas).appendTo(sticky);
  }
}

/**
 * Compares with undefined because 0 is a valid offset to set.
 */
const readOrSet = (read: () => number, set: (offset: number) => void) =>
  ((offset?: number) => (offset === undefined ? read() : set(offset))) as VirtualScrollerApi['scrollTop'];

/** Returns the nearest scroll position at which the item is completely visible next to the sticky ones. */
function getMinimalTarget(target: number, current: number, freeExtent: number, itemExtent: number) {
  // With a position of 100, a free extent of 200 and an item extent of 40, a target of 150 is
  // visible already, so the position stays at 100.
  if (target >= current && target + itemExtent <= current + freeExtent) return current;
  // With the same numbers, an item at 290 ends at 330 and needs the position 130, which aligns it
  // with the end of the view. An item at 60 lies before the view and is aligned with its start.
  return target > current ? target - freeExtent + itemExtent : target;
}

/**
 * Allows the parameter to be left out, which callers then see as undefined.
 */
const optionalNumber = { type: ['number', 'absent'] } as const;
const number = { type: 'number' } as const;
const indices = { type: 'array' } as const;

const STATIC_ROWS =
  "Virtual Scroller: You can't update the height of specific rows in static mode. Please set dynamicRowHeight to true in order to do that. Or pass rowHeight if the height of all rows changed.";
const STATIC_COLUMNS =
  "Virtual Scroller: You can't update the width of specific columns in static mode. Please set dynamicColumnWidth to true in order to do that. Or pass columnWidth if the width of all columns changed.";

function createScroller(options: ScrollerConfig): VirtualScrollerApi {
  const config = makeConfig(options);
  const { container, scrollerId } = config;
  const element: HTMLElement = container[0];
  // Contains the id, so that destroy removes the handlers of this scroller and leaves those of
  // others on the shared window alone.
  const namespace = `.VirtualScroller-${scrollerId}`;
  let isDestroyed = false;

  buildFrame(config);
  if (!config.useNativeScrolling) {
    // The browser can scroll the container by itself, for example to reveal a focused field. That
    // offset would add to the one the grid manages, so it is set back to 0.
    container.on(`scroll${namespace}`, () => {
      element.scrollTop = 0;
      element.scrollLeft = 0;
    });
    container.on(`touchmove${namespace}`, (event) => event.preventDefault());
  }

  // The scroll manager needs the render manager when it is created. The other direction is solved
  // by passing the scroll manager to the calls that need it.
  const renderManager = makeRenderManager(config);
  const scrollManager = makeScrollManager(config, renderManager);
  const render = () => renderManager.render(scrollManager);
  // For renders that run later, in an animation frame, after throttling or when the caller of
  // measure wants it. The scroller may be gone by then.
  const renderUnlessDestroyed = () => {
    if (!isDestroyed) render();
  };

  const renderThrottled = throttle(renderUnlessDestroyed, frameTime(config));
  const lastRender = { scrollLeft: 0, scrollTop: 0 };
  /** The browser scrolls the rendered part, and the grid renders more when its end is near. */
  const renderAfterNativeScrolling = (scrollLeft: number, scrollTop: number) => {
    if (isDestroyed) return;
    // With a row height of 25 and a last render at 100, scrolling to 130 renders at once. At 120
    // it depends on whether the rendered part still covers the view.
    const movedFar =
      Math.abs(scrollTop - lastRender.scrollTop) > config.rowHeight ||
      (config.renderColumn !== undefined && Math.abs(scrollLeft - lastRender.scrollLeft) > config.columnWidth!);
    if (!movedFar && renderManager.coversView(scrollManager)) return;
    render();
    Object.assign(lastRender, { scrollLeft, scrollTop });
  };
  // Without native scrolling nothing moves until the grid renders, so there is no check of the
  // distance, just a limit on the frequency.
  scrollManager.subscribe(config.useNativeScrolling ? renderAfterNativeScrolling : () => renderThrottled());
  // The first render waits for the next frame, so the caller has the interface before any row is
  // drawn.
  requestAnimationFrame(renderUnlessDestroyed);

  const onResize = throttle(() => {
    requestAnimationFrame(() => {
      // Checked inside the frame, because the scroller can be destroyed or its container detached
      // after the resize event. A detached container has no size to measure.
      if (isDestroyed || !element.isConnected) return;
      renderManager.reevaluateAllSizes();
      render();
    });
  }, frameTime(config));
  jQuery(window).on(`resize${namespace}`, onResize);

  // Counts that are not passed keep their current value.
  const storeCounts = (parameters: object | undefined) => {
    const { newRowCount, newColumnCount } = validate(parameters, {
      newRowCount: { type: 'number', default: config.rowCount },
      newColumnCount: { type: ['number', 'absent'], default: config.columnCount },
    });
    config.rowCount = newRowCount;
    config.columnCount = newColumnCount;
  };

  const scrollTo: VirtualScrollerApi['scrollTo'] = (parameters) => {
    const { rowIndex, columnIndex, animationDuration, minimalMovement } = validate(parameters, {
      rowIndex: { type: 'number', default: 0 },
      columnIndex: { type: 'number', default: 0 },
      animationDuration: { type: 'number', default: 0 },
      minimalMovement: { type: 'boolean', default: false },
    });
    let scrollTop = renderManager.getScrollTopForRowIndex({ rowIndex });
    // Without renderColumn there are no columns to look up, and the horizontal target is 0.
    let scrollLeft = config.renderColumn ? renderManager.getScrollLeftForColumnIndex({ rowIndex, columnIndex }) : 0;
    if (minimalMovement) {
      // Sticky rows cover a part of the container, so an item is visible only in what remains. The
      // width below follows the same rule.
      const height = renderManager.getContainerHeight() - renderManager.getHeightOfStickyRows();
      scrollTop = getMinimalTarget(scrollTop, scrollManager.getScrollTop(), height, renderManager.getRowHeightAtIndex(rowIndex));
      if (config.renderColumn) {
        const width = renderManager.getContainerWidth() - renderManager.getWidthOfStickyColumns();
        scrollLeft = getMinimalTarget(scrollLeft, scrollManager.getScrollLeft(), width, renderManager.getColumnWidthAtIndex(columnIndex));
      }
    }
    if (animationDuration > 0) {
      scrollManager.animatedScrolling({ scrollTop, scrollLeft, duration: animationDuration });
    } else {
      scrollManager.setScrollLeft(scrollLeft);
      scrollManager.setScrollTop(scrollTop);
    }
  };

  function destroy(parameters?: { clearDOM?: boolean }) {
    // With clearDOM set to false, the rendered elements and the classes stay, but handlers, timers
    // and managers still end.
    const { clearDOM } = validate(parameters, { clearDOM: { type: 'boolean', default: true } });
    // call the hooks of the rows first, while their elements still have their data
    renderManager.resetState({ clearDOM });
    if (clearDOM) {
      config.canvas.empty();
      // Finds the canvases created here and the scrollbar rails, which all carry this id. Elements
      // of a nested scroller have another id and are not matched by it.
      container.find(`[${ATTRIBUTES.createdByScroller}="${scrollerId}"]`).remove();
      container.removeClass([CLASSES.scrolledX, CLASSES.scrolledY, CLASSES.scrollableX, CLASSES.scrollableY]);
    }
    container.off(namespace);
    jQuery(window).off(namespace);
    // A throttled call may still be pending and would otherwise run after the cleanup.
    onResize.cancel();
    renderThrottled.cancel();
    scrollManager.destroy();
    // Set last, so that hooks called by resetState above still reach the methods of the interface.
    isDestroyed = true;
  }

  // The two omitted members are added later without the guard, because they must also answer after
  // destroy.
  const members: Omit<VirtualScrollerApi, 'isDestroyed' | 'getId'> = {
    sizeChanged(parameters) {
      const { rowHeight, columnWidth, rowIndex, columnIndex } = validate(parameters, {
        rowHeight: optionalNumber,
        columnWidth: optionalNumber,
        rowIndex: optionalNumber,
        columnIndex: optionalNumber,
      });
      if (rowHeight !== undefined) config.rowHeight = rowHeight;
      if (columnWidth !== undefined) config.columnWidth = columnWidth;
      // If both indices are passed, the column is the one measured again and the row index is
      // handed on as a hint of where.
      if (columnIndex !== undefined) {
        if (!config.dynamicColumnWidth) throw new Error(STATIC_COLUMNS);
        renderManager.reevaluateColumnSizeAtIndex({ columnIndex, rowIndex });
      } else if (rowIndex !== undefined) {
        if (!config.dynamicRowHeight) throw new Error(STATIC_ROWS);
        renderManager.reevaluateRowSizeAtIndex({ rowIndex });
      }
      const allChanged = rowHeight !== undefined || columnWidth !== undefined;
      // A new general size affects all items, and a call without parameters means that anything
      // may have changed. With just a rowIndex of 3, the others are not measured again here.
      if (allChanged || (rowIndex === undefined && columnIndex === undefined)) renderManager.reevaluateAllSizes();
      render();
    },

    // Separates measuring from rendering. The caller gets the render function and can measure
    // several scrollers before any of them changes the page, which avoids repeated layouts.
    measure() {
      renderManager.reevaluateAllSizes();
      renderManager.getContainerHeight();
      renderManager.getContainerWidth();
      return renderUnlessDestroyed;
    },

    getSize(parameters) {
      const { rowIndex, columnIndex } = validate(parameters, { rowIndex: optionalNumber, columnIndex: optionalNumber });
      // The column takes precedence if both indices are given, and without any index the result is
      // undefined. Static sizes come from the config without looking at the index.
      if (columnIndex !== undefined) {
        return config.dynamicColumnWidth ? renderManager.getKnownColumnWidth(columnIndex) : config.columnWidth;
      }
      if (rowIndex === undefined) return undefined;
      return config.dynamicRowHeight ? renderManager.getKnownRowHeight(rowIndex) : config.rowHeight;
    },

    removeRowAt(parameters) {
      const { rowIndex } = validate(parameters, { rowIndex: number });
      renderManager.removeItemAt({ rowIndex });
      render();
    },
    removeRows(parameters) {
      const { rowIndices } = validate(parameters, { rowIndices: indices });
      // Removes from the end, so the remaining indices stay valid. For 2 and 5, removing 2 first
      // would turn row 5 into row 4. The array of the caller is not reordered.
      for (const rowIndex of rowIndices.toSorted((a, b) => b - a)) renderManager.removeItemAt({ rowIndex });
      render();
    },
    removeColumnAt(parameters) {
      const { columnIndex } = validate(parameters, { columnIndex: number });
      renderManager.removeItemAt({ columnIndex });
      render();
    },
    removeColumns(parameters) {
      const { columnIndices } = validate(parameters, { columnIndices: indices });
      // From the end as well, for the same reason as with rows.
      for (const columnIndex of columnIndices.toSorted((a, b) => b - a)) renderManager.removeItemAt({ columnIndex });
      render();
    },
    addRowAt(parameters) {
      const { rowIndex } = validate(parameters, { rowIndex: number });
      renderManager.addItemAt({ rowIndex, scrollManager });
    },
    addRows(parameters) {
      const { rowIndices } = validate(parameters, { rowIndices: indices });
      // Adds from the start, so the indices are positions in the final list. For 2 and 5, adding 5
      // first would push it to 6 when 2 is added.
      for (const rowIndex of rowIndices.toSorted((a, b) => a - b)) renderManager.addItemAt({ rowIndex, scrollManager });
    },
    addColumnAt(parameters) {
      const { columnIndex } = validate(parameters, { columnIndex: number });
      renderManager.addItemAt({ columnIndex, scrollManager });
    },
    addColumns(parameters) {
      const { columnIndices } = validate(parameters, { columnIndices: indices });
      // Ascending like the rows, so an added column is not shifted by a later one.
      for (const columnIndex of columnIndices.toSorted((a, b) => a - b)) renderManager.addItemAt({ columnIndex, scrollManager });
    },
    moveRow(parameters) {
      renderManager.moveRow({ ...validate(parameters, { oldRowIndex: number, newRowIndex: number }), scrollManager });
    },
    rowWasMovedInDom: renderManager.rowWasMovedInDom,
    columnWasMovedInDom: renderManager.columnWasMovedInDom,

    getFirstRenderedRowIndex: renderManager.getFirstRenderedRowIndex,
    getFirstRenderedColumnIndex: renderManager.getFirstRenderedColumnIndex,
    isRowRendered: renderManager.isRowRendered,
    isColumnRendered: renderManager.isColumnRendered,
    getViewport: () => renderManager.getViewport(scrollManager),
    getRowCount: () => config.rowCount,
    getColumnCount: () => config.columnCount,

    scrollTo,
    scrollTop: readOrSet(scrollManager.getScrollTop, scrollManager.setScrollTop),
    scrollLeft: readOrSet(scrollManager.getScrollLeft, scrollManager.setScrollLeft),
    getMaxScrollTop: scrollManager.getMaxScrollTop,
    getMaxScrollLeft: scrollManager.getMaxScrollLeft,
    isScrolling: scrollManager.isScrolling,
    // Subscribers get two numbers internally, and callers of the interface get one object.
    onScroll: (callback) => scrollManager.subscribe((scrollLeft, scrollTop) => callback({ scrollLeft, scrollTop })),
    disableManualScrolling: scrollManager.stop,
    enableManualScrolling: scrollManager.start,

    rerender(parameters) {
      storeCounts(parameters);
      // before scrolling, which would otherwise render rows that are about to be removed
      renderManager.resetState();
      // Without parameters this jumps to row 0 and column 0 without animation.
      scrollTo();
      render();
    },
    rerenderViewport(parameters) {
      // Unlike rerender, this does not scroll back to the start.
      storeCounts(parameters);
      renderManager.resetRenderedState();
      render();
    },
    destroy,
  };

  // Wraps the members, so that a late call logs an error and returns undefined instead of using
  // cleaned-up managers. This includes a second destroy. One parameter is passed on, so a member
  // must not expect more.
  const guarded = Object.entries(members).map(([name, member]) => [
    name,
    (parameter?: never) => {
      if (!isDestroyed) return (member as (parameter?: never) => unknown)(parameter);
      console.error('This scroller instance has already been cleaned up. Scroller id: ', scrollerId);
      return undefined;
    },
  ]);
  const api = { ...Object.fromEntries(guarded), isDestroyed: () => isDestroyed, getId: () => scrollerId } as VirtualScrollerApi;

  // Native scrolling brings the browser's own scrollbars, so rails are created only without it.
  if (!config.useNativeScrolling && config.showScrollbars) {
    for (const rail of makeScrollbarManager(config, renderManager, scrollManager).createScrollbars()) {
      rail.attr(ATTRIBUTES.createdByScroller, scrollerId).appendTo(container);
    }
  }
  // Static scrollTop and scrollLeft read this entry to tell a grid from a normal element.
  container.data(DATA.API, api);
  return api;
}

/** Works with grids and normal scroll containers. */
const makeScrollOffset = (name: 'scrollTop' | 'scrollLeft') =>
  ((element: Wrapper, offset?: number) => {
    const api: VirtualScrollerApi | undefined = element.data(DATA.API);
    // Without an offset the call reads the position. An offset of 0 must still scroll to the
    // start.
    if (offset === undefined) return api ? api[name]() : element[name]();
    if (api) api[name](offset);
    else element[name](offset);
    // Returns the element after setting, as the jQuery setters do, so calls can be chained.
    return element;
  }) as VirtualScrollerConstructor[typeof name];

/**
 * Fixes the root element in place on iOS and does nothing elsewhere. The attribute tells anyone
 * inspecting the page where the inline styles come from.
 */
function preventBodyScrollingOnIOS() {
  if (!iOSDetection()) return;
  jQuery(document.documentElement)
    .css({ width: '100%', position: 'fixed', overflow: 'hidden' })
    .attr('inline-styles-were-set-by', 'VirtualScroller.preventBodyScrollingOnIOS');
}

// because it returns an object, it can also be called with `new`
function makeVirtualScroller(options: ScrollerConfig) {
  return createScroller(options);
}

/**
 * The members are put on the function itself, so it can be called and also serves as namespace.
 * DragulaAdapter is a second name for the row adapter.
 */
export const VirtualScroller = Object.assign(makeVirtualScroller, {
  CLASSES,
  ATTRIBUTES,
  EVENTS,
  DATA,
  scrollTop: makeScrollOffset('scrollTop'),
  scrollLeft: makeScrollOffset('scrollLeft'),
  preventBodyScrollingOnIOS,
  DataAdapter,
  DomCacheAdapter,
  DragulaRowAdapter,
  DragulaColumnAdapter,
  DragulaAdapter: DragulaRowAdapter,
}) as VirtualScrollerConstructor;
