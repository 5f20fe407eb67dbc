import type { DragEventName, DragEvents } from '../../ui/contracts';
/** A set of page elements; a grid works with the first one. */
export type Wrapper = JQuery;

interface RowIndex {
  rowIndex: number;
}

interface ColumnIndex {
  columnIndex: number;
}

interface VisibleItems {
  total: number;
  firstIndex: number;
  lastIndex: number;
}

interface VisibleParts {
  completelyVisible: VisibleItems;
  partiallyVisible: VisibleItems;
}

export interface VirtualScrollerViewport {
  rows: VisibleParts;
  columns?: VisibleParts;
}

/** Sizes in pixels. */
export interface ScrollerConfig {
  container: JQuery;
  /** The element that contains the rows. Created if missing. */
  canvas?: JQuery;
  /** Sticky ones included. */
  rowCount?: number;
  columnCount?: number;
  /** With dynamic heights, this is the estimate for rows that have not been measured yet. */
  rowHeight?: number;
  columnWidth?: number;
  /** The element of a row that holds its cells. */
  columnCanvasSelector?: string;
  /** Beyond each edge of the visible area. */
  preRenderRows?: number;
  preRenderColumns?: number;
  /** Leading ones that stay in view. */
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
    /** Defined only in a grid with columns. */
    canvasWidth: number | undefined;
  }): void;
  dynamicRowHeight?: boolean;
  dynamicColumnWidth?: boolean;
  /** Asked instead of measuring. */
  getDynamicRowHeight?(options: RowIndex): number;
  getDynamicColumnWidth?(options: ColumnIndex): number;
  skipParameterValidation?: boolean;
  /** New elements can be measured before they are in the page. */
  rowHeightIsAccurate?: boolean;
  columnWidthIsAccurate?: boolean;
  renderRow?(options: RowIndex & { viewport: VirtualScrollerViewport }): Wrapper;
  /** Makes the grid two-dimensional. */
  renderColumn?(options: RowIndex & ColumnIndex & { viewport: VirtualScrollerViewport }): Wrapper;
  /** Fills a row that leaves the view, and its cells, for another index. False: this row must go. */
  refillRow?(options: RowIndex & { row: Wrapper }): boolean;
  fps?: number;
  showScrollbars?: boolean;
  minHeightScrollbarY?: number;
  minWidthScrollbarX?: number;
  /** Possible when nothing is sticky. */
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

/** Drives one grid; the container holds it as element data under `DATA.API`. */
export interface VirtualScrollerApi {
  /** Measures again: everything, one row or column, or with new sizes for all. */
  sizeChanged(options?: { rowHeight?: number; columnWidth?: number; rowIndex?: number; columnIndex?: number }): void;
  /** Measures everything now, and renders when the returned function is called: several grids can share one layout. */
  measure(): () => void;
  getSize(options: { rowIndex?: number; columnIndex?: number }): number | undefined;
  removeRowAt(options: RowIndex): void;
  /** Indices of the numbering before the call. */
  removeRows(options: { rowIndices: number[] }): void;
  removeColumnAt(options: ColumnIndex): void;
  removeColumns(options: { columnIndices: number[] }): void;
  moveRow(options: { oldRowIndex: number; newRowIndex: number }): void;
  addRowAt(options: RowIndex): void;
  /** Indices of the numbering after the call. */
  addRows(options: { rowIndices: number[] }): void;
  addColumnAt(options: ColumnIndex): void;
  addColumns(options: { columnIndices: number[] }): void;
  /** Call this after other code has moved a row's element in the DOM. The row gets the index of its new position. */
  rowWasMovedInDom(options: { row: Wrapper }): void;
  columnWasMovedInDom(options: RowIndex & { column: Wrapper }): void;
  /** -1 when there is none. */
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
  /** Renders everything from scratch and measures it again. */
  rerender(options?: NewCounts): void;
  /** Keeps the scroll offsets and the sizes. */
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
  /** The drag-and-drop kit's instance. */
  drake: { on<Name extends DragEventName>(name: Name, listener: (...values: DragEvents[Name]) => void): unknown };
}

export interface DragAdapter {
  /** Before the scroller is made of the configuration. */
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
  /** Both ends belong to the range; the end may lie past the last item. */
  loadRange(range: { start: number; end: number }): PromiseLike<Item[]>;
  rangeSize?: number;
}

type MakeAdapter<Config, Adapter> = { (config: Config): Adapter; new (config: Config): Adapter };

/** Reads or sets the scroll offset of an element, with or without a grid. Setting it returns the element. */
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

/** A grid of which only the part in view is in the page. */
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
  /** Rows out of view stay detached and come back. */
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
