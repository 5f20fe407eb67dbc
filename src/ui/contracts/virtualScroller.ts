import type { DragEventName, DragEvents } from './dragAndDrop';
import type { VisibleRanges } from './scrolling';

/** A jQuery set of elements. The grid uses the first one. */
export type Wrapper = JQuery;

interface RowIndex {
  rowIndex: number;
}

interface ColumnIndex {
  columnIndex: number;
}

export interface VirtualScrollerViewport {
  rows: VisibleRanges;
  columns?: VisibleRanges;
}

/** Sizes in pixels. */
export interface ScrollerConfig {
  container: JQuery;
  /** The element that contains the rows. Created if missing. */
  canvas?: JQuery;
  /** Including sticky rows. */
  rowCount?: number;
  columnCount?: number;
  /** With dynamic heights, this is the estimate for rows that have not been measured yet. */
  rowHeight?: number;
  columnWidth?: number;
  /** The element inside of a row that contains its cells. */
  columnCanvasSelector?: string;
  /** The number of rows to render beyond each edge of the visible area. */
  preRenderRows?: number;
  preRenderColumns?: number;
  /** The number of rows at the top that do not scroll. */
  stickyRows?: number;
  stickyColumns?: number;
  /** Return false to keep the element in the DOM. The caller is then responsible for it. */
  onBeforeRowRemoved?(options: RowIndex & { row: Wrapper }): unknown;
  onBeforeColumnRemoved?(options: RowIndex & ColumnIndex & { column: Wrapper }): unknown;
  onAfterIndicesChanged?(): void;
  onAfterRowCountChanged?(options: { oldRowCount: number; newRowCount: number }): void;
  onAfterColumnCountChanged?(options: { oldColumnCount: number; newColumnCount: number }): void;
  onAfterRender?(options: {
    containerHeight: number;
    scrollTop: number;
    canvasHeight: number;
    containerWidth: number;
    scrollLeft: number;
    /** Only defined if the grid has columns. */
    canvasWidth: number | undefined;
  }): void;
  dynamicRowHeight?: boolean;
  dynamicColumnWidth?: boolean;
  /** Called instead of measuring the row. */
  getDynamicRowHeight?(options: RowIndex): number;
  getDynamicColumnWidth?(options: ColumnIndex): number;
  skipParameterValidation?: boolean;
  /** Set if new elements can be measured before they are added to the page. */
  rowHeightIsAccurate?: boolean;
  columnWidthIsAccurate?: boolean;
  renderRow?(options: RowIndex & { viewport: VirtualScrollerViewport }): Wrapper;
  /** If given, the grid also has columns. */
  renderColumn?(options: RowIndex & ColumnIndex & { viewport: VirtualScrollerViewport }): Wrapper;
  /** Updates a row that was scrolled out of view, with its cells, for another index. Returns false if the row cannot be reused. */
  refillRow?(options: RowIndex & { row: Wrapper }): boolean;
  fps?: number;
  showScrollbars?: boolean;
  minHeightScrollbarY?: number;
  minWidthScrollbarX?: number;
  /** Only possible without sticky rows and columns. */
  useNativeScrollingWhenPossible?: boolean;
  paddingScrollbarRailY?: number;
  paddingScrollbarRailX?: number;
  reduceToOneScrollDirection?: boolean;
}

interface NewCounts {
  newRowCount?: number;
  newColumnCount?: number;
}

interface ScrollOffset {
  (): number;
  (offset: number): void;
}

/** Controls a grid. The container has it as element data under `DATA.API`. */
export interface VirtualScrollerApi {
  /** Measures everything, a single row or column, or sets new sizes for all. */
  sizeChanged(options?: { rowHeight?: number; columnWidth?: number; rowIndex?: number; columnIndex?: number }): void;
  /** Measures everything immediately, and renders when the returned function is called, so that several grids can share one layout. */
  measure(): () => void;
  getSize(options: { rowIndex?: number; columnIndex?: number }): number | undefined;
  removeRowAt(options: RowIndex): void;
  /** The indices before the removal. */
  removeRows(options: { rowIndices: number[] }): void;
  removeColumnAt(options: ColumnIndex): void;
  removeColumns(options: { columnIndices: number[] }): void;
  moveRow(options: { oldRowIndex: number; newRowIndex: number }): void;
  addRowAt(options: RowIndex): void;
  /** The indices after the insertion. */
  addRows(options: { rowIndices: number[] }): void;
  addColumnAt(options: ColumnIndex): void;
  addColumns(options: { columnIndices: number[] }): void;
  /** Call this after other code has moved a row's element in the DOM. The row gets the index of its new position. */
  rowWasMovedInDom(options: { row: Wrapper }): void;
  columnWasMovedInDom(options: RowIndex & { column: Wrapper }): void;
  /** Returns -1 if there is none. */
  getFirstRenderedRowIndex(): number;
  getFirstRenderedColumnIndex(): number;
  getViewport(): VirtualScrollerViewport;
  /** With `minimalMovement`, scrolls only as far as needed. */
  scrollTo(options?: { rowIndex?: number; columnIndex?: number; animationDuration?: number; minimalMovement?: boolean }): void;
  scrollTop: ScrollOffset;
  scrollLeft: ScrollOffset;
  getMaxScrollTop(): number;
  getMaxScrollLeft(): number;
  isScrolling(): boolean;
  onScroll(callback: (offsets: { scrollLeft: number; scrollTop: number }) => void): () => void;
  /** Renders and measures everything again. */
  rerender(options?: NewCounts): void;
  /** Renders again, but keeps the scroll position and the sizes. */
  rerenderViewport(options?: NewCounts): void;
  disableManualScrolling(): void;
  enableManualScrolling(): void;
  destroy(options?: { clearDOM?: boolean }): void;
  isRowRendered(options: RowIndex): boolean;
  isColumnRendered(options: ColumnIndex & { rowIndex?: number }): boolean;
  getRowCount(): number;
  getColumnCount(): number | undefined;
  isDestroyed(): boolean;
  getId(): string;
}

/** Loads the items of a long list in ranges. */
export interface DataAdapter<Item> {
  get(options: { index: number }): PromiseLike<Item | undefined>;
  /** Clears the rendered ranges, so that they are requested again. */
  reset(): void;
}

interface DragHooks {
  /** The instance of the drag-and-drop library. */
  drake: { on<Name extends DragEventName>(name: Name, listener: (...values: DragEvents[Name]) => void): unknown };
}

export interface DragAdapter {
  /** Call this before you create the scroller with the configuration. */
  attachToConfig<Config extends ScrollerConfig>(config: Config): Config;
  /** Returns the current index of the dragged item, or -1 if there is none. */
  getDragIndex(): number;
  setDragIndex(index: number): void;
}

export interface DragulaRowAdapterConfig extends DragHooks {
  moveDataOfRow(options: { scrollContainer: Wrapper; row: Wrapper; oldRowIndex: number; newRowIndex: number }): void;
  removeDataOfRow?(options: RowIndex & { row: Wrapper; scrollContainer: Wrapper }): void;
  addDataOfRow?(options: RowIndex & { scrollContainer: Wrapper; row: Wrapper }): void;
  onDrop?(options: {
    row: Wrapper;
    oldScrollContainer: Wrapper;
    newScrollContainer: Wrapper;
    oldRowIndex: number;
    newRowIndex: number;
  }): void;
}

export interface DragulaColumnAdapterConfig extends DragHooks, RowIndex {
  moveDataOfColumn(options: { scrollContainer: Wrapper; column: Wrapper; oldColumnIndex: number; newColumnIndex: number }): void;
  removeDataOfColumn?(options: ColumnIndex & { column: Wrapper; scrollContainer: Wrapper }): void;
  addDataOfColumn?(options: ColumnIndex & { scrollContainer: Wrapper; column: Wrapper }): void;
  onDrop?(options: {
    column: Wrapper;
    oldScrollContainer: Wrapper;
    newScrollContainer: Wrapper;
    oldColumnIndex: number;
    newColumnIndex: number;
  }): void;
}

export interface DataAdapterConfig<Item> {
  /** Both ends are inclusive. The end may be after the last item. */
  loadRange(range: { start: number; end: number }): PromiseLike<Item[]>;
  rangeSize?: number;
}

type MakeAdapter<Config, Adapter> = { (config: Config): Adapter; new (config: Config): Adapter };

/** Reads or sets the scroll position of an element, with or without a grid. Setting it returns the element. */
interface ScrollOffsetOf {
  (element: JQuery): number;
  (element: JQuery, offset: number): JQuery;
}

type ClassKey =
  | 'container'
  | 'nativeScrolling'
  | 'nativeScrollingDisabled'
  | 'canvas'
  | 'stickyCanvasContainer'
  | 'stickyRowsCanvas'
  | 'stickyColumnsCanvas'
  | 'fixedCanvas'
  | 'scrollableX'
  | 'scrollableY'
  | 'scrolledX'
  | 'scrolledY'
  | 'scrollbarX'
  | 'scrollbarRailX'
  | 'scrollbarY'
  | 'scrollbarRailY'
  | 'scrollbarXIsBeingDragged'
  | 'scrollbarYIsBeingDragged'
  | 'hiddenDuringDragAndDrop';

/** A grid that only renders its visible part. */
export interface VirtualScroller {
  (config: ScrollerConfig): VirtualScrollerApi;
  new (config: ScrollerConfig): VirtualScrollerApi;
  scrollTop: ScrollOffsetOf;
  scrollLeft: ScrollOffsetOf;
  preventBodyScrollingOnIOS(): void;
  readonly CLASSES: Readonly<Record<ClassKey, string>>;
  readonly ATTRIBUTES: Readonly<Record<'createdByScroller' | 'index', string>>;
  readonly EVENTS: Readonly<Record<'scrollStart' | 'scrollEnd' | 'activeStart' | 'activeEnd', string>>;
  readonly DATA: Readonly<Record<'API', string>>;
  DataAdapter: {
    <Item>(config: DataAdapterConfig<Item>): DataAdapter<Item>;
    new <Item>(config: DataAdapterConfig<Item>): DataAdapter<Item>;
  };
  /** Rows that are scrolled out of view are kept in memory and reused. */
  DomCacheAdapter: MakeAdapter<ScrollerConfig, { getConfig(): ScrollerConfig; reset(): void }>;
  DragulaAdapter: MakeAdapter<DragulaRowAdapterConfig, DragAdapter>;
  DragulaRowAdapter: MakeAdapter<DragulaRowAdapterConfig, DragAdapter>;
  DragulaColumnAdapter: MakeAdapter<DragulaColumnAdapterConfig, DragAdapter>;
}

declare module '../../framework/injectables' {
  interface Injectables {
    VirtualScroller: VirtualScroller;
  }
}
