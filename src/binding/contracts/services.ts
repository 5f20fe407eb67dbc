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
  /** With individual row heights, this is the height of all rows that have none of their own. */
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

/** Which part of a large grid is in view and what to render of it. It draws nothing. */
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
  /** Position of the first rendered row and column on the canvas. */
  canvasOffsetTop$: Size$;
  canvasOffsetLeft$: Size$;
  /** Kept within their limits. */
  scrollTop$: ObservableValue<number>;
  scrollLeft$: ObservableValue<number>;
  maxScrollTop$: Size$;
  maxScrollLeft$: Size$;
  getTransformFollowXY(options: TransformOptions): string;
  getTransformFollowX(options: TransformOptions): string;
  getTransformFollowY(options: TransformOptions): string;
  isRowPartiallyVisible(options: { viewport: VirtualScrollerLogicViewport; rowIndex: number }): boolean;
  /** With `minimalMovement`, a row that is already visible stays where it is. */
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
    /** Prevented by what has failed to load and now loads again. */
    'tavrin-retry-failed-view': [];
  }
}
