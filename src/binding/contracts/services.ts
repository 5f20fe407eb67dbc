import type { ChangeCallbackMixin } from '../../shared/utils/changeCallback';
import type { ObservableValue, ReadOnlyObservableValue } from './observables';

export interface DimensionsService {
  /** The size of the window in pixels. */
  app$: ReadOnlyObservableValue<{ width: number; height: number }>;
  /** Starts tracking the window size. */
  init(): void;
}

interface VisibleRange {
  total: number;
  firstIndex: number;
  lastIndex: number;
}

interface VisibleRanges {
  completelyVisible: VisibleRange;
  partiallyVisible: VisibleRange;
}

export interface VirtualScrollerLogicViewport {
  rows: VisibleRanges;
  columns: VisibleRanges;
}

type Size$ = ReadOnlyObservableValue<number>;

export interface VirtualScrollerLogicOptions {
  viewportWidth$: Size$;
  viewportHeight$: Size$;
  columnWidth$: Size$;
  /** If rows have individual heights, this is the default for all others. */
  rowHeight$: Size$;
  rowHeights$?: ReadOnlyObservableValue<(number | undefined)[] | null | undefined>;
  columnCount$: Size$;
  rowCount$: Size$;
  preRenderRows?: number;
  preRenderColumns?: number;
  preRenderRowsChunkSize?: number;
  preRenderColumnsChunkSize?: number;
  cleanUpThresholdRows?: number;
  cleanUpThresholdColumns?: number;
}

interface TransformOptions {
  scrollLeft?: number;
  scrollTop?: number;
  columnIndex: number;
  columnWidth: number;
  rowIndex: number;
  rowHeight: number;
  rowHeights?: (number | undefined)[] | null;
}

/** Determines which part of a large grid is visible, and which rows and columns have to be rendered. It does not render anything. */
export interface VirtualScrollerLogic
  extends Pick<
    VirtualScrollerLogicOptions,
    'viewportWidth$' | 'viewportHeight$' | 'rowHeight$' | 'columnWidth$' | 'rowCount$' | 'columnCount$'
  > {
  viewport$: ReadOnlyObservableValue<VirtualScrollerLogicViewport>;
  firstRenderedRowIndex$: Size$;
  lastRenderedRowIndex$: Size$;
  totalRenderedRows$: Size$;
  firstRenderedColumnIndex$: Size$;
  lastRenderedColumnIndex$: Size$;
  totalRenderedColumns$: Size$;
  canvasWidth$: Size$;
  canvasHeight$: Size$;
  /** The position of the first rendered row and column on the canvas. */
  canvasOffsetTop$: Size$;
  canvasOffsetLeft$: Size$;
  /** Limited to the valid range. */
  scrollTop$: ObservableValue<number>;
  scrollLeft$: ObservableValue<number>;
  maxScrollTop$: Size$;
  maxScrollLeft$: Size$;
  getTransformFollowXY(options: TransformOptions): string;
  getTransformFollowX(options: TransformOptions): string;
  getTransformFollowY(options: TransformOptions): string;
  isRowPartiallyVisible(options: { viewport: VirtualScrollerLogicViewport; rowIndex: number }): boolean;
  /** With `minimalMovement`, the offset does not change if the row is already visible. */
  getScrollTopForRow(options: { rowIndex: number; minimalMovement?: boolean }): number;
  destroy(): void;
}

declare module '../../framework/injectables' {
  interface Injectables {
    TavrinChangeCallbackMixin: typeof ChangeCallbackMixin;
    DimensionsService: DimensionsService;
    convertHtmlToMarkdown: (html: string) => string;
    VirtualScrollerLogic: (options: VirtualScrollerLogicOptions) => VirtualScrollerLogic;
  }
}

declare module '../../framework/rootScope' {
  interface RootScopeEvents {
    /** A view that failed to load calls `preventDefault` and loads again. */
    'tavrin-retry-failed-view': [];
  }
}
