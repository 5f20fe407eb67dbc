import { jQuery } from '../../framework/jquery';
import type { ScrollerConfig, Wrapper } from '../contracts/virtualScroller';
import type { Description } from './validate';

export const CLASSES = {
  container: 'virtual-scroller-container',
  nativeScrolling: 'virtual-scroller-container--native-scrolling',
  nativeScrollingDisabled: 'virtual-scroller-container--native-scrolling--disabled',
  canvas: 'virtual-scroller-canvas',
  stickyCanvasContainer: 'virtual-scroller-sticky-canvas-container',
  stickyRowsCanvas: 'virtual-scroller-sticky-rows-canvas',
  stickyColumnsCanvas: 'virtual-scroller-sticky-columns-canvas',
  fixedCanvas: 'virtual-scroller-fixed-canvas',
  scrollableX: 'virtual-scroller-scrollable-x',
  scrollableY: 'virtual-scroller-scrollable-y',
  scrolledX: 'virtual-scroller-scrolled-x',
  scrolledY: 'virtual-scroller-scrolled-y',
  scrollbarX: 'virtual-scroller-scrollbar-x',
  scrollbarRailX: 'virtual-scroller-scrollbar-rail-x',
  scrollbarY: 'virtual-scroller-scrollbar-y',
  scrollbarRailY: 'virtual-scroller-scrollbar-rail-y',
  scrollbarXIsBeingDragged: 'virtual-scroller-scrollbar-x-is-being-dragged',
  scrollbarYIsBeingDragged: 'virtual-scroller-scrollbar-y-is-being-dragged',
  hiddenDuringDragAndDrop: 'virtual-scroller--dragula-adapter__hidden-during-drag-and-drop',
} as const;

export const ATTRIBUTES = {
  /** Marks the elements that the grid has created for its frame with the grid's id. */
  createdByScroller: 'created-by-virtual-scroller',
  /** The row index of rows, and the column index of cells. */
  index: 'virtual-scroller-index',
} as const;

/** Triggered on the container with the grid's id. They bubble. */
export const EVENTS = {
  scrollStart: 'virtual-scroller-scroll-start',
  scrollEnd: 'virtual-scroller-scroll-end',
  activeStart: 'virtual-scroller-active-start',
  activeEnd: 'virtual-scroller-active-end',
} as const;

export const DATA = { API: 'VirtualScrollerApi' } as const;

/**
 * The options with their defaults, and the elements of the frame. All parts of a grid share this object, because counts and sizes can
 * change.
 */
export interface GridConfig extends Required<Omit<ScrollerConfig, Absent>>, Pick<ScrollerConfig, Absent> {
  canvas: Wrapper;
  scrollerId: string;
  /** If true, the browser scrolls the container. Otherwise, the grid moves its canvases and renders its own scroll bars. */
  useNativeScrolling: boolean;
  stickyCanvasContainer?: Wrapper;
  stickyColumnsCanvas?: Wrapper;
  stickyRowsCanvas?: Wrapper;
  fixedCanvas?: Wrapper;
}
type Absent =
  | 'canvas'
  | 'columnCount'
  | 'columnWidth'
  | 'columnCanvasSelector'
  | 'getDynamicRowHeight'
  | 'getDynamicColumnWidth'
  | 'renderColumn'
  | 'refillRow';

export const isWrapper = (value: unknown): value is Wrapper => value instanceof jQuery;

const nothing = () => {};
const yes = () => true;

export const configDescription = {
  container: { type: 'object', isValid: isWrapper },
  canvas: { type: ['object', 'absent'], isValid: (canvas) => canvas === undefined || isWrapper(canvas) },
  rowCount: { type: 'number', default: 1000 },
  columnCount: { type: ['number', 'absent'] },
  rowHeight: { type: 'number', default: 50 },
  columnWidth: { type: ['number', 'absent'] },
  columnCanvasSelector: { type: ['string', 'absent'] },
  preRenderRows: { type: 'number', default: 1 },
  preRenderColumns: { type: 'number', default: 1 },
  stickyRows: { type: 'number', default: 0 },
  stickyColumns: { type: 'number', default: 0 },
  onBeforeRowRemoved: { type: 'function', default: yes },
  onBeforeColumnRemoved: { type: 'function', default: yes },
  onAfterIndicesChanged: { type: 'function', default: nothing },
  onAfterRowCountChanged: { type: 'function', default: nothing },
  onAfterColumnCountChanged: { type: 'function', default: nothing },
  onAfterRender: { type: 'function', default: nothing },
  dynamicRowHeight: { type: 'boolean', default: false },
  dynamicColumnWidth: { type: 'boolean', default: false },
  getDynamicRowHeight: { type: ['function', 'absent'] },
  getDynamicColumnWidth: { type: ['function', 'absent'] },
  skipParameterValidation: { type: 'boolean', default: false },
  rowHeightIsAccurate: { type: 'boolean', default: false },
  columnWidthIsAccurate: { type: 'boolean', default: false },
  // set by the grid, because it depends on the row height
  renderRow: { type: ['function', 'absent'] },
  renderColumn: { type: ['function', 'absent'] },
  refillRow: { type: ['function', 'absent'] },
  fps: { type: 'number', default: 30 },
  showScrollbars: { type: 'boolean', default: true },
  minHeightScrollbarY: { type: 'number', default: 50 },
  minWidthScrollbarX: { type: 'number', default: 50 },
  useNativeScrollingWhenPossible: { type: 'boolean', default: true },
  paddingScrollbarRailY: { type: 'number', default: 2 },
  paddingScrollbarRailX: { type: 'number', default: 2 },
  reduceToOneScrollDirection: { type: 'boolean', default: true },
} satisfies { [Name in keyof Required<ScrollerConfig>]: Description };

/** The interval in ms between two renders, and between two steps of the movement after a swipe. */
export const frameTime = (config: GridConfig) => Math.round(1000 / config.fps);

export const iOSDetection = () => /iPad|iPhone|iPod/.test(navigator.userAgent) && !('MSStream' in window);
