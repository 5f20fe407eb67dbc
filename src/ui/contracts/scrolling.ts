/** Scrollable areas. */
import type { ObservableValue, ReadOnlyObservableValue } from '../../binding/contracts';

export interface ScrollOptions {
  suppressScrollX?: boolean;
  suppressScrollY?: boolean;
  /** The number of pixels by which the content may be larger without being scrollable. */
  scrollXMarginOffset?: number;
  scrollYMarginOffset?: number;
  useKeyboard?: boolean;
}

/** Class names, event names and durations (in milliseconds) shared by the directives for custom scrollbars. */
export interface TavrinPerfectScrollbarInterface {
  readonly classes: Readonly<Record<'xContainer' | 'yContainer' | 'scrolling', string>>;
  readonly events: Readonly<
    Record<'namespace' | 'scrollXStart' | 'scrollYStart' | 'scrollX' | 'scrollY' | 'scrollXEnd' | 'scrollYEnd', string>
  >;
  readonly durations: Readonly<Record<'scrollEnd' | 'scrollRate', number>>;
}

interface VisibleRange {
  total: number;
  firstIndex: number;
  lastIndex: number;
}

export interface VisibleRanges {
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

export interface TransformOptions {
  scrollLeft?: number;
  scrollTop?: number;
  columnIndex: number;
  columnWidth: number;
  rowIndex: number;
  rowHeight: number;
  rowHeights?: readonly (number | undefined)[] | null;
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
    TavrinPerfectScrollbarInterface: TavrinPerfectScrollbarInterface;
    VirtualScrollerLogic: (options: VirtualScrollerLogicOptions) => VirtualScrollerLogic;
    /** Makes an element scrollable until the scope is destroyed, like the attribute `tavrin-ui-scrollpane`. */
    tavrinUiScrollpaneInit: (options: {
      scope: angular.IScope;
      element: JQLite;
      attributes: Readonly<Record<string, string>> | angular.IAttributes;
    }) => void;
  }
}
