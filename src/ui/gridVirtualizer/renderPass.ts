/*
 * Brings the DOM of a virtualized grid in line with a scroll position, so that only rows and cells
 * near the view have elements. `render` computes a new window for the canvases in use through
 * `updateState`, whose callbacks refill, create or stand in for items, and `reconcileChildren`
 * then applies the difference between old and new windows to the page. The windows live in the
 * shared `rendered` object: row states by canvas name, cell states by row element, plus the
 * measured sizes that the canvases share. Positioning comes last, because it needs the offsets
 * that the new windows produced. The remaining functions report what is rendered or discard it.
 */
import { getCoveredBottom } from '../../binding/utils/coveredBottom';
import { jQuery } from '../../framework/jquery';
import type { VirtualScrollerViewport as Viewport, Wrapper } from '../contracts/virtualScroller';
import { ATTRIBUTES, CLASSES, type GridConfig, isWrapper } from './config';
import type { Check, Rendered, ScrollPosition, SizeOperations } from './renderManager';
import { type Axis, type AxisState, emptyState, type RenderedItem, updateState } from './renderWindow';
import { Sizes } from './sizes';
import type { Slots } from './slots';
import { validate } from './validate';

/** The sticky items that each canvas shows. The others are placeholders in it. */
const shows = {
  state: { stickyRows: false, stickyColumns: false },
  stickyState: { stickyRows: true, stickyColumns: false },
  stickyColumnState: { stickyRows: false, stickyColumns: true },
  fixedState: { stickyRows: true, stickyColumns: true },
} as const;
/**
 * These names also index the row states in `rendered`, and `empty` walks them, so a new canvas
 * needs an entry in both places.
 */
export type CanvasName = keyof typeof shows;

const renderedItem = { item: { type: 'object', isValid: isWrapper } } as const;

/** Only sets styles that have changed, because unchanged ones then cost nothing. */
function makeStyleWriter() {
  // Maps the first property of a group to its last value. The element is not part of the key, so
  // one writer must serve one element, and a group must be passed with the same first property
  // each time.
  const written = new Map<string, string>();
  return (
    element: HTMLElement,
    properties: readonly ('height' | 'width' | `${'min' | 'max'}-${string}` | 'transform')[],
    value: string,
  ) => {
    if (written.get(properties[0]) === value) return;
    written.set(properties[0], value);
    for (const property of properties) element.style.setProperty(property, value);
  };
}

/**
 * Moves an element directly after its predecessor, or to the start of its parent. Does nothing if it is already there, because it may
 * be dragged.
 */
export function placeAfter(previous: Wrapper | undefined, parent: Element | null, element: Element) {
  // Without a predecessor, the element belongs at the very start, so it is compared with the first
  // child. A missing parent makes the check fail, and the optional call below then does nothing.
  const isInPlace = previous ? previous[0].nextElementSibling === element : parent?.firstElementChild === element;
  if (isInPlace) return;
  if (previous) previous[0].after(element);
  else parent?.prepend(element);
}

const translation = (x: number, y: number) => `translate3d(${x}px, ${y}px, 0)`;

export type RenderPass = ReturnType<typeof makeRenderPass>;

/**
 * Updates the page for a scroll position. Each cell is rendered in exactly one canvas. Placeholders take up its space in the others:
 *
 * | canvas         | rows                                | cells                                       |
 * |----------------|-------------------------------------|---------------------------------------------|
 * | main           | in the window; sticky: placeholders | in the window; sticky: placeholders         |
 * | sticky rows    | the sticky ones                     | in the window; sticky: placeholders         |
 * | sticky columns | in the window; sticky: placeholders | the sticky ones; placeholders in such a row |
 * | fixed          | the sticky ones                     | the sticky ones                             |
 */
export function makeRenderPass(config: GridConfig, rendered: Rendered, sizes: SizeOperations, check: Check) {
  const emptyElement = document.createElement('div');
  emptyElement.className = 'virtual-scroller-placeholder';

  // The sticky rows canvas moves only along x and the sticky columns canvas only along y, while
  // the main canvas follows both. The fixed canvas is absent because it never moves.
  const follow = { both: config.canvas, y: config.stickyColumnsCanvas, x: config.stickyRowsCanvas };
  for (const [axis, canvas] of Object.entries(follow)) canvas?.addClass(`virtual-scroller-follow-${axis}-${config.scrollerId}`);

  // ---- elements come and go

  function makePlaceholder(dimension: 'height' | 'width', size: number): RenderedItem {
    const element = emptyElement.cloneNode() as HTMLElement;
    element.style[dimension] = `${size}px`;
    return { item: jQuery(element), size };
  }

  /** Reuses a row that was scrolled out of view for another index, with its cells. Updating them is much faster than creating them. */
  function reuseRow(rowIndex: number, leaving: Wrapper[]) {
    if (!config.refillRow) return undefined;
    // Rows that `refillRow` refuses are popped as well, so they are not offered again for the next
    // index. The array belongs to the caller and shrinks here.
    for (let row = leaving.pop(); row; row = leaving.pop()) if (config.refillRow({ row, rowIndex })) return row;
    return undefined;
  }

  function makeRow(rowIndex: number, viewport: Viewport) {
    const { item } = check({ item: config.renderRow({ rowIndex, viewport }) }, renderedItem) as { item: Wrapper };
    // The owner may hand out an element that it has used before. Its old cell state would
    // otherwise be taken as the starting point for the new cells.
    if (config.renderColumn) releaseFormerCells(item, rowIndex);
    return item;
  }

  // The returned size takes three forms: absent when all rows share one height, a number when the
  // owner knows it, or a function that measures the element. With 2 sticky rows, row 1 is a
  // placeholder in `state` but a real row in `stickyState`.
  function renderRow(name: CanvasName, rowIndex: number, viewport: Viewport, leaving: Wrapper[] = []): RenderedItem {
    if (rowIndex < config.stickyRows && !shows[name].stickyRows) return makePlaceholder('height', sizes.getRowHeightAtIndex(rowIndex));

    const item = reuseRow(rowIndex, leaving) ?? makeRow(rowIndex, viewport);
    if (!config.dynamicRowHeight) return { item };
    if (config.getDynamicRowHeight) return { item, size: config.getDynamicRowHeight({ rowIndex }) };
    // An element has no height before it is in the page, so it goes into the main canvas for
    // measuring, even if it belongs to another one. `reconcileChildren` later moves it or finds it
    // already in place.
    if (!config.rowHeightIsAccurate) config.canvas[0].append(item[0]);
    return { item, size: () => item.outerHeight() ?? 0 };
  }

  // A cell is a placeholder if either its row or its column is sticky and this canvas does not
  // show that kind. In `stickyColumnState`, for instance, a cell in a sticky row is a placeholder
  // although its column is shown.
  function renderCell(name: CanvasName, rowIndex: number, columnIndex: number, row: Wrapper, viewport: Viewport): RenderedItem {
    const isPlaceholder =
      (rowIndex < config.stickyRows && !shows[name].stickyRows) || (columnIndex < config.stickyColumns && !shows[name].stickyColumns);
    if (isPlaceholder) return makePlaceholder('width', sizes.getColumnWidthAtIndex(columnIndex));

    const { item } = check({ item: config.renderColumn!({ rowIndex, columnIndex, viewport }) }, renderedItem) as { item: Wrapper };
    if (!config.dynamicColumnWidth) return { item };
    if (config.getDynamicColumnWidth) return { item, size: config.getDynamicColumnWidth({ columnIndex }) };
    if (!config.columnWidthIsAccurate) {
      // a new row has no layout before it is added to the page
      if (!row[0].isConnected) config.canvas[0].append(row[0]);
      // The cell is measured inside its own row, so that styles depending on the row apply. If the
      // selector finds no container, the row itself takes the cell.
      (getCellContainer(row) ?? row[0]).append(item[0]);
    }
    return { item, size: () => item.outerWidth() ?? 0 };
  }

  /** Calls the owner's hook first, which may keep the element. Cells have a column index. */
  function removeItemElement(item: Wrapper, rowIndex: number, columnIndex?: number) {
    // A hook that returns false keeps the element in the page. An omitted column index selects the
    // row hook, so callers that remove cells must pass it even when it is 0.
    const result =
      columnIndex === undefined
        ? config.onBeforeRowRemoved({ row: item, rowIndex })
        : config.onBeforeColumnRemoved({ column: item, rowIndex, columnIndex });
    // if the hook has detached the element, it belongs to the owner, with its data and listeners
    if (result !== false && item[0].parentNode) item.remove();
  }

  /**
   * Removes the old items from the page and inserts the new ones. Remaining elements are never moved, because they would lose their
   * focus, their scroll position or a drag.
   */
  function reconcileChildren(
    target: Element | null | undefined,
    children: Slots<Wrapper>,
    oldChildren: Slots<Wrapper>,
    remove: (item: Wrapper, index: number) => void,
  ) {
    // An unchanged window keeps the same `children` object, so comparing identities is enough to
    // skip all work.
    if (children === oldChildren) return;
    const firstOld = oldChildren.firstIndex();
    let kept: Set<Element | undefined> | undefined;
    oldChildren.forEach((item, index) => {
      if (children.get(index)?.[0] === item[0]) return;
      // A refilled row appears again under another index. The set finds such elements, so they are
      // not removed while still in use. It is built only once something has left its index.
      kept ??= new Set(children.items.map((child) => child?.[0]));
      if (!kept.has(item[0])) remove(item, index);
    });
    // Without a target there is nothing to insert into, but the old items above have still been
    // removed and their hooks called.
    if (!target) return;

    // Collects items to append in one call. When the window moves from 5–9 to 7–11, items 10 and
    // 11 land here. When it moves to 3–7, items 3 and 4 are placed one by one instead: 3 at the
    // start, then 4 after it.
    const following: Element[] = [];
    children.forEach((item, index) => {
      const old = oldChildren.get(index);
      if (old?.[0] === item[0]) return;
      if (old || index >= firstOld) {
        following.push(item[0]);
        return;
      }
      placeAfter(children.get(index - 1), target, item[0]);
    });
    // items that were measured in the page may already be in place
    let last = target.lastElementChild;
    // Compares backwards from the last child. If `following` is 10 and 11 and the target already
    // ends with both, `place` reaches -1 and nothing is touched. One mismatch appends the whole
    // list, which restores its order.
    let place = following.length - 1;
    for (; place >= 0 && last === following[place]; place--) last = last.previousElementSibling;
    if (place >= 0) target.append(...following);
  }

  // ---- rows and their cells

  const reconcileRows = (canvas: Wrapper, next: AxisState, last: AxisState) =>
    reconcileChildren(canvas[0], next.children, last.children, removeItemElement);

  // The result is null if a selector is configured but matches nothing in the row.
  const getCellContainer = (row: Wrapper): Element | null =>
    config.columnCanvasSelector ? row[0].querySelector(config.columnCanvasSelector) : row[0];

  /** If the same element is used for a row again, its old cells are removed first. */
  function releaseFormerCells(row: Wrapper, rowIndex: number) {
    // Cells that the owner has already taken out of the row are skipped, so their removal hook is
    // not called.
    rendered.cells.get(row[0])?.children.forEach((cell, columnIndex) => {
      if (row[0].contains(cell[0])) removeItemElement(cell, rowIndex, columnIndex);
    });
    rendered.cells.delete(row[0]);
  }

  /** Updates the cells of a row for the visible columns. */
  function renderCells(name: CanvasName, rowIndex: number, row: Wrapper, axis: Axis, viewport: Viewport) {
    // Cell states are keyed by the row element, not by its index. A refilled row therefore keeps
    // its cells, and only the difference to the new columns is rendered.
    let last = rendered.cells.get(row[0]);
    if (!last) {
      last = emptyState();
      getCellContainer(row)?.classList.add('virtual-scroller-cells');
    }
    const next = updateState(last, axis, (columnIndex) => renderCell(name, rowIndex, columnIndex, row, viewport));
    // Stored even if the children are the same, because the offsets in the state can change
    // without them.
    rendered.cells.set(row[0], next);
    if (next.children === last.children) return;
    reconcileChildren(getCellContainer(row), next.children, last.children, (cell, columnIndex) =>
      removeItemElement(cell, rowIndex, columnIndex),
    );
  }

  // Built anew for each use, because `resetState` replaces `rendered.rowSizes` and a stored axis
  // would keep reading the old sizes.
  const rowAxis = (scrollOffset: number): Axis => ({
    sizes: rendered.rowSizes,
    itemSize: config.rowHeight,
    dynamicItemSize: config.dynamicRowHeight,
    itemCount: config.rowCount,
    preRender: config.preRenderRows,
    scrollOffset,
    containerSize: sizes.getContainerHeight(),
    roomBehind: getCoveredBottom(),
  });
  // Covers exactly the sticky rows: the offset is fixed at 0, the item count ends the window after
  // them, and nothing is rendered in advance.
  const stickyRowAxis = (): Axis => ({
    ...rowAxis(0),
    itemCount: config.stickyRows,
    preRender: 0,
    containerSize: sizes.getHeightOfStickyRows(),
  });
  const columnAxis = (scrollOffset: number): Axis => ({
    sizes: rendered.columnSizes,
    itemSize: config.columnWidth!,
    dynamicItemSize: config.dynamicColumnWidth,
    itemCount: config.columnCount ?? 0,
    preRender: config.preRenderColumns,
    scrollOffset,
    containerSize: sizes.getContainerWidth(),
  });
  const stickyColumnAxis = (): Axis => ({
    ...columnAxis(0),
    itemCount: config.stickyColumns,
    preRender: 0,
    containerSize: sizes.getWidthOfStickyColumns(),
  });

  // ---- canvases

  const writeCanvas = makeStyleWriter();
  // The canvases and thumbs need separate writers. With a shared one, a transform written to one
  // element would suppress the same value for the next.
  const writeStickyRows = makeStyleWriter();
  const writeStickyColumns = makeStyleWriter();
  const writeStickyContainer = makeStyleWriter();
  const writeThumbX = makeStyleWriter();
  const writeThumbY = makeStyleWriter();

  function placeInNativeMode(cells: AxisState | undefined) {
    const { state } = rendered;
    const canvas = config.canvas[0];
    writeCanvas(canvas, ['transform'], translation(cells?.offset ?? 0, state.offset));
    // Shifting the canvas by the offset would lengthen the scrollable area, so the height shrinks
    // by the same amount. With an offset of 100 and a canvas size of 2000, the height is 1900px
    // and the end stays at 2000.
    writeCanvas(canvas, ['height', 'max-height', 'min-height'], `${state.canvasSize - state.offset}px`);
    if (cells) writeCanvas(canvas, ['width', 'max-width', 'min-width'], `${cells.canvasSize - cells.offset}px`);
  }

  // Looks only at direct children that carry this scroller's id, so the rails of a grid nested in
  // a cell are not picked up.
  const findThumb = (rail: string, thumb: string) =>
    config.container.children(`.${rail}[${ATTRIBUTES.createdByScroller}="${config.scrollerId}"]`).children(`.${thumb}`)[0] as
      | HTMLElement
      | undefined;
  let thumbs: { x?: HTMLElement; y?: HTMLElement } = {};

  // The thumb takes the share of the view in the canvas, but at least the minimum. A view and rail
  // of 100 over a canvas of 2000 give 5, raised to a minimum of 20. At scroll offset 1900 the
  // position would be 95, and the clamp to 80 keeps the thumb inside the rail.
  const measureThumb = ({ canvasSize, scrollOffset }: AxisState, containerSize: number, railLength: number, minimum: number) => {
    const length = Math.max(minimum, Math.round((containerSize / canvasSize) * containerSize));
    const position = Math.max(0, Math.min(railLength - length, Math.round((scrollOffset / canvasSize) * railLength)));
    return { length, position };
  };

  const flags: Record<string, boolean> = {};
  function applyFlags(next: Record<string, boolean>) {
    // A name that was never set counts as false, so the first pass does not touch the class list
    // for flags that are off.
    const changed = Object.keys(next).filter((name) => next[name] !== (flags[name] ?? false));
    const { classList } = config.container[0];
    classList.add(...changed.filter((name) => next[name]));
    classList.remove(...changed.filter((name) => !next[name]));
    Object.assign(flags, next);
  }

  /** Without native scrolling, moves the canvases and the scroll bars in the same frame in which the rows are updated. */
  function applyScrollPosition(x: number, y: number) {
    let scrollableX = false;
    let scrollableY = false;
    if (config.showScrollbars) {
      // The search is repeated in each pass until the vertical thumb exists. After that, both
      // results are kept.
      if (!thumbs.y) {
        thumbs = {
          x: findThumb(CLASSES.scrollbarRailX, CLASSES.scrollbarX),
          y: findThumb(CLASSES.scrollbarRailY, CLASSES.scrollbarY),
        };
      }
      const height = sizes.getContainerHeight();
      const railY = height - 2 * config.paddingScrollbarRailY;
      const thumbY = measureThumb(rendered.state, height, railY, config.minHeightScrollbarY);
      scrollableY = thumbY.length < railY && config.rowCount > 0;
      if (thumbs.y) {
        writeThumbY(thumbs.y, ['transform'], translation(0, thumbY.position));
        writeThumbY(thumbs.y, ['height'], `${thumbY.length}px`);
      }

      const cells = sizes.getCells('first');
      if (cells) {
        const width = sizes.getContainerWidth();
        const thumbX = measureThumb(cells, width, width - 2 * config.paddingScrollbarRailX, config.minWidthScrollbarX);
        scrollableX = thumbX.length < width && (config.columnCount ?? 0) > 0;
        if (thumbs.x) {
          writeThumbX(thumbs.x, ['transform'], translation(thumbX.position, 0));
          writeThumbX(thumbs.x, ['width'], `${thumbX.length}px`);
        }
      }
    }

    // The shift is the window's offset minus the scroll offset. A window that starts at 60 in a
    // view scrolled to 100 gives -40, which puts the pre-rendered rows above the visible edge.
    writeCanvas(config.canvas[0], ['transform'], translation(x, y));
    if (config.stickyRowsCanvas) writeStickyRows(config.stickyRowsCanvas[0], ['transform'], translation(x, 0));
    if (config.stickyColumnsCanvas) writeStickyColumns(config.stickyColumnsCanvas[0], ['transform'], translation(0, y));
    applyFlags({
      [CLASSES.scrolledX]: x !== 0,
      [CLASSES.scrolledY]: y !== 0,
      [CLASSES.scrollableX]: scrollableX,
      [CLASSES.scrollableY]: scrollableY,
    });
  }

  // ---- the pass

  function render(position: ScrollPosition) {
    // Without rows, the pass ends before any state or element changes, and `onAfterRender` is not
    // called.
    if (config.rowCount <= 0) return;
    const viewport = sizes.getViewport(position);
    // Read this before anything changes. Later, it would cause another layout.
    const containerWidth = sizes.getContainerWidth();
    const scrollTop = position.getScrollTop();
    const scrollLeft = config.renderColumn ? position.getScrollLeft() : 0;
    const { stickyRowsCanvas, stickyColumnsCanvas, fixedCanvas } = config;

    /** Stores the new rows of a canvas and returns the old ones. */
    const updateRows = (name: CanvasName, axis: Axis) => {
      // The old state has to be returned, because `reconcileRows` needs it for the comparison
      // after `rendered` already holds the new one.
      const last = rendered[name];
      rendered[name] = updateState(last, axis, (rowIndex, leaving) => renderRow(name, rowIndex, viewport, leaving));
      return last;
    };
    const updateCells = (name: CanvasName, axis: Axis) =>
      rendered[name].children.forEach((row, rowIndex) => {
        renderCells(name, rowIndex, row, axis, viewport);
      });

    if (stickyRowsCanvas) {
      const last = updateRows('stickyState', stickyRowAxis());
      reconcileRows(stickyRowsCanvas, rendered.stickyState, last);
    }
    // The new rows of the main canvas are only stored here. They are inserted near the end, after
    // their cells were added, so that rows not yet in the page arrive there complete.
    const lastState = updateRows('state', rowAxis(scrollTop));

    if (config.renderColumn) {
      if (stickyColumnsCanvas) {
        const last = updateRows('stickyColumnState', rowAxis(scrollTop));
        reconcileRows(stickyColumnsCanvas, rendered.stickyColumnState, last);
        updateCells('stickyColumnState', stickyColumnAxis());
      }
      if (stickyRowsCanvas) updateCells('stickyState', columnAxis(scrollLeft));
      if (fixedCanvas) {
        const last = updateRows('fixedState', stickyRowAxis());
        // As in the main canvas, the cells are filled in before the rows are inserted.
        updateCells('fixedState', stickyColumnAxis());
        reconcileRows(fixedCanvas, rendered.fixedState, last);
      }
      updateCells('state', columnAxis(scrollLeft));
    }
    // Read after the cells were updated, since the canvas width can change when columns are
    // measured.
    const cells = sizes.getCells('last');
    if (cells) {
      const width = `${cells.canvasSize}px`;
      if (stickyRowsCanvas) writeStickyRows(stickyRowsCanvas[0], ['width'], width);
      if (config.stickyCanvasContainer) writeStickyContainer(config.stickyCanvasContainer[0], ['width'], width);
    }
    reconcileRows(config.canvas, rendered.state, lastState);

    const { state } = rendered;
    // Uses the scroll offsets from the states instead of the requested ones, because `updateState`
    // may have corrected them, for example when the position was beyond the end.
    if (config.useNativeScrolling) placeInNativeMode(cells);
    else applyScrollPosition(cells ? cells.offset - cells.scrollOffset : 0, state.offset - state.scrollOffset);

    config.onAfterRender({
      containerHeight: sizes.getContainerHeight(),
      scrollTop,
      canvasHeight: state.canvasSize,
      containerWidth,
      scrollLeft,
      canvasWidth: cells?.canvasSize,
    });
  }

  /** Whether everything that is visible at this scroll position is rendered. */
  function coversView(position: ScrollPosition) {
    // A window at offset 60 with nine rows of 20 px reaches 240. It covers a view of 100 px at
    // 100, which ends at 200, but not at 150, which ends at 250. The minimum with the canvas size
    // keeps a view longer than the content from counting as uncovered.
    const covers = ({ children, offset, canvasSize }: AxisState, axis: Axis) => {
      const extent = axis.sizes.sum(children.start, children.items.length, axis.itemSize);
      return offset <= axis.scrollOffset && Math.min(canvasSize, axis.scrollOffset + axis.containerSize) <= offset + extent;
    };
    const cells = sizes.getCells('last');
    return covers(rendered.state, rowAxis(position.getScrollTop())) && (!cells || covers(cells, columnAxis(position.getScrollLeft())));
  }

  // ---- resets and queries

  const removeRow = (row: Wrapper, rowIndex: number) => {
    // Passes on just two arguments, so that nothing else handed over by an iteration can be
    // mistaken for a column index.
    removeItemElement(row, rowIndex);
  };

  // Only rows are passed to the removal hook. Their cells leave the page inside them, without
  // `onBeforeColumnRemoved`.
  function empty(clearDOM: boolean) {
    for (const name of Object.keys(shows) as CanvasName[]) {
      const { children } = rendered[name];
      if (clearDOM) children.forEach(removeRow);
      rendered[name] = emptyState();
    }
  }

  return {
    render,
    coversView,
    renderRow,
    renderCell,
    renderCells,
    getCellContainer,
    removeItemElement,
    rowAxis,
    columnAxis,
    stickyColumnAxis,

    isRowRendered(parameters: { rowIndex: number }) {
      const { rowIndex } = check(parameters, { rowIndex: { type: 'number' } });
      // Sticky rows count as rendered at any scroll position, even before the first pass.
      return rowIndex < config.stickyRows || rendered.state.children.get(rowIndex) !== undefined;
    },

    isColumnRendered(parameters: { rowIndex?: number; columnIndex: number }) {
      const { rowIndex, columnIndex } = check(parameters, {
        rowIndex: { type: ['number', 'absent'] },
        columnIndex: { type: 'number' },
      });
      if (columnIndex < config.stickyColumns) return true;
      const row = rowIndex === undefined ? undefined : rendered.state.children.get(rowIndex);
      // Without a row index, the cells of one rendered row answer for the whole grid. With the
      // index of a row that is not rendered, the result is false, except for sticky columns.
      const cells = rowIndex === undefined ? sizes.getCells('first') : row && rendered.cells.get(row[0]);
      return cells?.children.get(columnIndex) !== undefined;
    },

    getFirstRenderedRowIndex: () => rendered.state.children.firstIndex(),
    // Returns -1 if there are no cells, for example in a grid without `renderColumn`.
    getFirstRenderedColumnIndex: () => sizes.getCells('first')?.children.firstIndex() ?? -1,

    /** Resets everything, including measurements. Without `clearDOM`, the elements are kept and no hooks are called. */
    resetState(parameters?: { clearDOM?: boolean }) {
      const { clearDOM } = validate(parameters, { clearDOM: { type: 'boolean', default: true } });
      empty(clearDOM);
      // New instances drop all measurements, so the next pass starts from the configured estimates
      // again. `resetRenderedState` below keeps them.
      rendered.rowSizes = new Sizes();
      rendered.columnSizes = new Sizes();
      sizes.reevaluateContainerSize();
    },

    resetRenderedState: () => empty(true),
  };
}
