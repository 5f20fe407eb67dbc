/*
 * Keeps the rendered rows and cells together with their known sizes, and combines the functions
 * that work on them into one render manager. A single Rendered object is created here and handed
 * to the size functions, the render pass and the structure functions, so a change made by one is
 * seen by the others. Size lookups prefer a stored size, then ask the configured callback, and
 * finally use the configured default. The container size is read from the DOM on first use and
 * kept until it is reset.
 */
import type { VirtualScrollerViewport as Viewport, Wrapper } from '../contracts/virtualScroller';
import type { GridConfig } from './config';
import { makeRenderPass } from './renderPass';
import { type AxisState, emptyState, measureVisibleItems } from './renderWindow';
import { Sizes } from './sizes';
import { makeStructure } from './structure';
import { type Descriptions, type Parameters, validate } from './validate';

/** The grid's scroll position. */
export interface ScrollPosition {
  getScrollTop(): number;
  getScrollLeft(): number;
}

/** The rendered rows and cells with their sizes. All parts of the render manager share this object. */
export interface Rendered {
  /** The rows of each canvas. In the main canvas and the sticky columns canvas, sticky rows are placeholders. */
  state: AxisState;
  stickyState: AxisState;
  stickyColumnState: AxisState;
  fixedState: AxisState;
  /** The cells of a rendered row, by the element of the row. */
  cells: WeakMap<Element, AxisState>;
  rowSizes: Sizes;
  columnSizes: Sizes;
  /** Undefined until it is measured. */
  containerHeight?: number;
  containerWidth?: number;
}

/** Validates the parameters of a grid's functions. The configuration can disable this. */
export type Check = <const All extends Descriptions>(given: object | undefined, descriptions: All) => Parameters<All>;

/**
 * Index 0 is valid. This runs only if parameter validation is enabled.
 */
const atLeastZero = (index: number) => index >= 0;

export type SizeOperations = ReturnType<typeof makeSizeOperations>;

function makeSizeOperations(config: GridConfig, rendered: Rendered, check: Check) {
  // A measured 0 is kept as well, because ??= only replaces null and undefined. jQuery returns
  // undefined for an empty set, which counts as 0.
  const getContainerHeight = () => (rendered.containerHeight ??= config.container.height() ?? 0);
  const getContainerWidth = () => (rendered.containerWidth ??= config.container.width() ?? 0);

  // Only forgets the values. The DOM is read again when a size is next needed.
  function reevaluateContainerSize() {
    rendered.containerHeight = undefined;
    rendered.containerWidth = undefined;
  }

  /** Returns the cells of the first or last row that has cells. */
  function getCells(which: 'first' | 'last'): AxisState | undefined {
    // Entries can lack cells, so the search skips them. The place found is relative to the first
    // rendered row: with start 49, place 2 means row 51.
    const { start, items } = rendered.state.children;
    const hasCells = (row: Wrapper | undefined) => row !== undefined && rendered.cells.has(row[0]);
    const place = which === 'first' ? items.findIndex(hasCells) : items.findLastIndex(hasCells);
    return place < 0 ? undefined : rendered.cells.get(rendered.state.children.get(start + place)![0]);
  }

  // Asks only in dynamic mode. The answer is returned to the caller and not stored here.
  const askForHeight = (rowIndex: number) => (config.dynamicRowHeight ? config.getDynamicRowHeight?.({ rowIndex }) : undefined);
  const askForWidth = (columnIndex: number) => (config.dynamicColumnWidth ? config.getDynamicColumnWidth?.({ columnIndex }) : undefined);

  // The callback takes precedence over the DOM. Without it, a row that is not rendered yields
  // undefined. outerHeight() includes padding and border, but no margin.
  const measureRow = (rowIndex: number) =>
    config.getDynamicRowHeight ? config.getDynamicRowHeight({ rowIndex }) : rendered.state.children.get(rowIndex)?.outerHeight();
  // The cells can be passed in, so that measuring many columns searches for a suitable row once.
  const measureColumn = (columnIndex: number, cells = getCells('last')) =>
    config.getDynamicColumnWidth ? config.getDynamicColumnWidth({ columnIndex }) : cells?.children.get(columnIndex)?.outerWidth();

  function reevaluateRowSizeAtIndex(parameters: { rowIndex: number }) {
    const { rowIndex } = check(parameters, { rowIndex: { type: 'number' } });
    // A row outside the rendered window is ignored, even if the callback could give its height.
    if (!config.dynamicRowHeight || !rendered.state.children.get(rowIndex)) return;
    const height = measureRow(rowIndex);
    // An unknown height leaves the stored one as it is, whereas 0 is a valid measurement.
    if (height !== undefined) rendered.rowSizes.set(rowIndex, height);
  }

  function reevaluateColumnSizeAtIndex(parameters: { columnIndex: number; rowIndex?: number }) {
    const { columnIndex } = check(parameters, { columnIndex: { type: 'number' }, rowIndex: { type: ['number', 'absent'] } });
    if (!config.dynamicColumnWidth) return;
    // Without a callback, the cell in the last row that has cells determines the width of the
    // whole column.
    const width = measureColumn(columnIndex);
    if (width !== undefined) rendered.columnSizes.set(columnIndex, width);
  }

  function reevaluateAllSizes() {
    if (config.dynamicRowHeight) rendered.rowSizes.remeasure(measureRow);
    // Looked up once before the loop over the columns. All widths then come from the same row.
    const cells = getCells('last');
    if (config.dynamicColumnWidth) rendered.columnSizes.remeasure((columnIndex) => measureColumn(columnIndex, cells));
    reevaluateContainerSize();
  }

  function getViewport(position: ScrollPosition): Viewport {
    const rows = {
      sizes: rendered.rowSizes,
      itemSize: config.rowHeight,
      scrollOffset: position.getScrollTop(),
      containerSize: getContainerHeight(),
    };
    const viewport: Viewport = {
      rows: { completelyVisible: measureVisibleItems(rows, false), partiallyVisible: measureVisibleItems(rows, true) },
    };
    // Without renderColumn the grid is a plain list, and the viewport has no columns entry.
    // columnWidth is optional in the configuration, so it must not be relied on outside this
    // branch.
    if (config.renderColumn) {
      const columns = {
        sizes: rendered.columnSizes,
        itemSize: config.columnWidth!,
        scrollOffset: position.getScrollLeft(),
        containerSize: getContainerWidth(),
      };
      viewport.columns = { completelyVisible: measureVisibleItems(columns, false), partiallyVisible: measureVisibleItems(columns, true) };
    }
    return viewport;
  }

  return {
    getContainerHeight,
    getContainerWidth,
    reevaluateContainerSize,
    getCells,
    // A stored height wins over the callback, so a changed answer takes effect only after the row
    // is measured again. A stored 0 counts as known.
    getRowHeightAtIndex: (rowIndex: number) => rendered.rowSizes.get(rowIndex) ?? askForHeight(rowIndex) ?? config.rowHeight,
    getColumnWidthAtIndex: (columnIndex: number) =>
      rendered.columnSizes.get(columnIndex) ?? askForWidth(columnIndex) ?? config.columnWidth!,
    // The configured height stands in for sticky rows that have no stored height.
    getHeightOfStickyRows: () => rendered.rowSizes.sum(0, config.stickyRows, config.rowHeight),
    getWidthOfStickyColumns: () => rendered.columnSizes.sum(0, config.stickyColumns, config.columnWidth!),

    /** Returns the offset at which the row is directly below the sticky rows. */
    getScrollTopForRowIndex(parameters: { rowIndex: number }) {
      const { rowIndex } = check(parameters, { rowIndex: { type: 'number', isValid: atLeastZero } });
      // The sticky rows cover the top of the view, so their heights are left out. With one sticky
      // row and 20 px rows, row 30 gives 29 * 20 = 580. The row starts at 600 and so appears at
      // 20, right below the sticky one. The result is not limited to the scroll range here.
      return rendered.rowSizes.sum(config.stickyRows, rowIndex - config.stickyRows, config.rowHeight);
    },

    getScrollLeftForColumnIndex(parameters: { rowIndex?: number; columnIndex: number }) {
      const { columnIndex } = check(parameters, {
        rowIndex: { type: 'number', default: 0, isValid: atLeastZero },
        columnIndex: { type: 'number', isValid: atLeastZero },
      });
      // Works like the rows: with two sticky columns of 50 px, column 10 gives 8 * 50 = 400 and
      // appears at 100.
      return rendered.columnSizes.sum(config.stickyColumns, columnIndex - config.stickyColumns, config.columnWidth!);
    },

    reevaluateRowSizeAtIndex,
    reevaluateColumnSizeAtIndex,
    reevaluateAllSizes,
    getViewport,
  };
}

const fillIn = (given: object | undefined, descriptions: Descriptions) => {
  // Works on a copy, so the caller's object stays unchanged. A parameter that is explicitly
  // undefined gets its default too. Types and isValid are not checked, so a negative index gets
  // through.
  const parameters: Record<string, unknown> = { ...given };
  for (const name of Object.keys(descriptions)) {
    if (parameters[name] === undefined) parameters[name] = descriptions[name].default;
  }
  return parameters;
};

export type RenderManager = ReturnType<typeof makeRenderManager>;

/** Determines which rows and cells are in the DOM, and positions the canvases. */
export function makeRenderManager(config: GridConfig) {
  // Chosen once when the grid is created. Changing the option later has no effect on this grid.
  const check = (config.skipParameterValidation ? fillIn : validate) as Check;
  const rendered: Rendered = {
    state: emptyState(),
    stickyState: emptyState(),
    stickyColumnState: emptyState(),
    fixedState: emptyState(),
    cells: new WeakMap(),
    rowSizes: new Sizes(),
    columnSizes: new Sizes(),
  };
  // The order matters: the render pass needs the size functions, and the structure functions need
  // both. All of them hold the same rendered object, so its fields may be replaced, but the object
  // itself may not.
  const sizes = makeSizeOperations(config, rendered, check);
  const pass = makeRenderPass(config, rendered, sizes, check);
  const structure = makeStructure(config, rendered, sizes, pass, check);

  return {
    ...sizes,
    ...structure,
    render: pass.render,
    coversView: pass.coversView,
    isRowRendered: pass.isRowRendered,
    isColumnRendered: pass.isColumnRendered,
    getFirstRenderedRowIndex: pass.getFirstRenderedRowIndex,
    getFirstRenderedColumnIndex: pass.getFirstRenderedColumnIndex,
    resetState: pass.resetState,
    resetRenderedState: pass.resetRenderedState,
    /** The total size of all rows or columns. 0 while nothing is rendered. */
    getCanvasHeight: () => rendered.state.canvasSize,
    // Undefined if no rendered row has cells, as in a list without columns.
    getCanvasWidth: (which: 'first' | 'last') => sizes.getCells(which)?.canvasSize,
    /** Undefined until it is measured. */
    getKnownContainerSize: () => ({ height: rendered.containerHeight, width: rendered.containerWidth }),
    // Has no fallback, unlike getRowHeightAtIndex, so callers can tell a known height from an
    // assumed one.
    getKnownRowHeight: (rowIndex: number) => rendered.rowSizes.get(rowIndex),
    getKnownColumnWidth: (columnIndex: number) => rendered.columnSizes.get(columnIndex),
  };
}
