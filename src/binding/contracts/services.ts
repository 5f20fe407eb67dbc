import type { SyncStatus } from '../../sdk/types';
import type { List, ListElement, PredefinedCategory, Workspace } from '../../shared/records';
import type { ChangeCallbackMixin } from '../../shared/utils/changeCallback';
import type { QueryTreeNode } from '../../shared/utils/filters/luceneUtils';
import type { ObservableValue, ReadOnlyObservableValue, Unsubscribe } from './observables';

export interface SynchronizationService {
  syncStatus$: ReadOnlyObservableValue<SyncStatus | undefined>;
  /** True only for synchronizations that take longer than a second. */
  showSyncStatus$: ReadOnlyObservableValue<boolean>;
}

export interface DimensionsService {
  /** The size of the window in pixels. */
  app$: ReadOnlyObservableValue<{ width: number; height: number }>;
  /** Starts tracking the window size. */
  init(): void;
}

/** Sets the title of the browser tab. */
export interface TavrinTitleService {
  /** The name of the running edition. */
  readonly appTitle: string;
  /** The title of the current screen. */
  readonly currentTitle: string;
  /** The most specific part first; without parts, the app's name alone is shown. */
  setTitle(...parts: string[]): void;
  onChange(callback: () => void): Unsubscribe;
}

export interface GlobalSearchService {
  isDialogOpen$: ObservableValue<boolean>;
  readonly FOCUS_INPUT_EVENT: 'tavrin-global-search-focus-input';
  emitFocusInputEvent(): void;
  /** Opens the search, or puts the cursor back into its field. */
  handleShortcut(): void;
}

export interface ChatScrollPositionCache {
  has(key: string): boolean;
  /** 0 when there is none. */
  get(key: string): number;
  set(key: string, position: number): void;
  unset(key: string): void;
}

type FromClipboard<Options = object> = (options: { clipboardData: DataTransfer } & Options) => boolean;

/** Tells where a paste comes from. */
export interface ClipboardService {
  wasPastedFromMSOfficeDesktopApp: FromClipboard<{ appName?: 'word' | 'excel' }>;
  wasPastedFromMSWord: FromClipboard;
  wasPastedFromMSExcel: FromClipboard;
  wasPastedFromVSCode: FromClipboard<{ mode?: string }>;
}

export interface AudioRecorder {
  /** The recording, or the cancellation as an error. */
  promise: angular.IPromise<Blob>;
  start(): void;
  stop(): void;
  cancel(): void;
}

export interface SoundService {
  isRecording$: ReadOnlyObservableValue<boolean>;
  /** Ask before playing. */
  isSoundEnabled(): boolean;
  playTaskCompleteSound(): unknown;
  playMessageReceivedSound(): unknown;
  playMessageSentSound(): unknown;
  canRecordAudio(): boolean;
  makeRecorder(): angular.IPromise<AudioRecorder>;
  /** Formats a number of seconds, for example as "1:05". */
  formatDuration(seconds: number): string;
  isErrorAboutRecordingBeingCanceled(error: any): boolean;
}

export interface CsvDelimiter {
  id: string;
  /** Null means that the parser detects the delimiter. */
  delimiter: string | null;
  translateId: string;
  descriptionTranslateId?: string;
}

export interface CsvParseResult {
  data: string[][];
  errors: any[];
}

export interface CsvOptions {
  /** Detected if missing or null. */
  delimiter?: string | null;
  /** Encoding of the file. Detected by default. */
  encoding?: string;
  /** Parses in a web worker, so that the page stays responsive. */
  worker?: boolean;
  /** Any other option of the CSV parser. */
  [name: string]: any;
}

interface CsvWriteOptions {
  /** Cells that match get a leading apostrophe, so that a spreadsheet does not run them as formulas. */
  escapeFormulae?: boolean | RegExp;
  delimiter?: string;
  /** Writes the titles as the first line. */
  header?: boolean;
  newline?: string;
}

export interface CsvParser {
  parse(input: Blob | string, options?: CsvOptions): Promise<CsvParseResult>;
  unparse(table: { fields: string[]; data: unknown[][] }, options?: CsvWriteOptions): string;
}

/** The parser and writer load on first use. */
export interface TavrinCSVService {
  lazyLoad(): angular.IPromise<CsvParser>;
  parse(input: Blob | string, options?: CsvOptions): angular.IPromise<CsvParseResult>;
  stringify(table: { fields: string[]; data: unknown[][] }, options?: CsvWriteOptions): angular.IPromise<string>;
  getParseDelimiters(): CsvDelimiter[];
  getExportDelimiters(): CsvDelimiter[];
  /** Returns the dialog. Opening it resolves with the selected delimiter. */
  getDelimiterSelectionDialog(options: { delimiters: CsvDelimiter[]; selectedDelimiter: CsvDelimiter }): angular.IPromise<any>;
  getDefaultExportDelimiter(): CsvDelimiter;
  makeCSVBlob(text: string): Blob;
}

export interface TavrinLuceneService {
  /** Fetches the parser. */
  preload(): angular.IPromise<(query: string) => QueryTreeNode>;
  /** A text that is no valid query becomes a search for the whole text. */
  parseQueryString(query: string): angular.IPromise<QueryTreeNode>;
  getHighlightTermsForQuery(query?: QueryTreeNode | null): string[];
  getTermsForQuery(query?: QueryTreeNode | null): string[];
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
    /** Refuses an operation that repeats itself without end; guards of the same key count together. */
    EndlessLoopPrevention: (options: {
      key: string;
      /** Runs in one burst. */
      max?: number;
      /** Milliseconds of quiet that end the burst. */
      timeout?: number;
    }) => <Result>(operation: () => Result) => Result | angular.IPromise<never>;
    /** Adds a category to the field and resolves with it as it was stored. */
    createCategoryForListElement: (options: { listElement: ListElement; name?: string }) => angular.IPromise<PredefinedCategory>;
    ChatScrollPositionCache: ChatScrollPositionCache;
    SynchronizationService: SynchronizationService;
    DimensionsService: DimensionsService;
    TavrinTitleService: TavrinTitleService;
    GlobalSearchService: GlobalSearchService;
    convertHtmlToMarkdown: (html: string) => string;
    /** Keeps the open list or workspace current after the connection was lost. Returns the function that ends it. */
    AutoSynchronizationLogic: (options: { list?: List; workspace?: Workspace }) => () => void;
    ClipboardService: ClipboardService;
    SoundService: SoundService;
    TavrinCSVService: TavrinCSVService;
    TavrinLuceneService: TavrinLuceneService;
    VirtualScrollerLogic: (options: VirtualScrollerLogicOptions) => VirtualScrollerLogic;
    /** Returns the other editions in which a list or workspace can be opened. */
    getOpenInAppOptions: (options: { list?: List | null; workspace?: Workspace | null; user?: any }) => any[];
  }
}

declare module '../../framework/rootScope' {
  interface RootScopeEvents {
    'tavrin-audio-player-playing': [player: { id: number }];
    'tavrin-global-search-focus-input': [];
    /** Prevented by what has failed to load and now loads again. */
    'tavrin-retry-failed-view': [];
  }
}
