import type { MarkdownIt } from 'markdown-it';
import type { ReadOnlyObservableValue } from '../../binding/contracts';
import type { DateFilterModus, Duration, FileRecord, ListElement, ListEntry, Reminder, TextType, Uuid } from '../../shared/records';

/** What a value control needs to know of a field's keys in an entry. */
export interface ControlService {
  /** Compiled views by field id and mode. */
  readonly controlCache: Record<number, Record<string, any>>;
  /** Empties the cache of the given fields. */
  init(listElements: readonly ListElement[]): void;
  getElementKeys(listEntry: Partial<ListEntry>, listElement: ListElement): string[];
  /** The key of the main value. */
  getPrimaryKey(listElement: Pick<ListElement, 'uuid' | 'elementcategory'>): keyof ListEntry & string;
  getKeys(listElement: ListElement): string[];
  getKeysToStore(listElement: ListElement): string[];
  isControlDirty(listElement: ListElement, oldListEntry: Partial<ListEntry>, newListEntry: Partial<ListEntry>): boolean;
  getDisplayStringForHierarchyValue(value: string | null | undefined): string;
}

export type DurationUnit = 'minute' | 'hour' | 'day' | 'week' | 'month' | 'year';
export interface DurationUnitRecord {
  readonly value: DurationUnit;
  readonly translateIds: { readonly singular: string; readonly plural: string };
}

export interface DateValue {
  startDate?: any;
  endDate?: any;
  duration?: Duration | null;
  hasTime?: boolean | null;
}

/** What the user picked in the date dialog: date objects, all null after clearing. */
export interface DateEditResult {
  date: any;
  hasTime: boolean | null;
  endDate: any;
  duration: Duration | null;
  reminder: { offset: Duration } | null;
}

type DateFormat = 'date' | 'time' | 'full';
/** Reminders with what the page adds to them. */
type ReminderOnPage = Partial<Reminder> & Record<string, any>;

export interface DateControlService {
  readonly DURATION_UNITS: { readonly [Unit in Uppercase<DurationUnit>]: DurationUnitRecord };
  isAllDay(...values: any[]): boolean;
  getEndDate(...values: any[]): any;
  getPartOfDurationString(...values: any[]): any;
  getMomentParsePattern(format: DateFormat): string[];
  getPattern(dateFormat?: string): any;
  /** The user's own formats. */
  getFormat(type: DateFormat): string;
  /** Nothing without a start. */
  getDisplayString(value: DateValue & { timeOnly?: boolean; timezone?: string; locale?: string }): string | undefined;
  buildDurationString(number: number, unit: string): Duration;
  getDurationDisplayString(duration: Duration | null | undefined): string;
  getReminderDisplayString(reminder: ReminderOnPage): string;
  getReminderTooltip(reminder: ReminderOnPage): string;
  getReminderTemplateString(reminderTemplate: any): string;
  formatDate(value: any, type: DateFormat): any;
  getDateControlClassNames(parameters: { entry: ListEntry; element: ListElement; now?: any; taskData?: any }): string[];
  getReminderClassNames(parameters: { reminder: ReminderOnPage; now: any }): string[];
  convertDateEditDialogResultToEntryUpdates(parameters: { result: DateEditResult; listElementUUID: Uuid }): Partial<ListEntry>;
}

export interface DateFilterOption {
  name: string;
  dateType: DateFilterModus;
  group: string;
}

export interface TextfieldControlService {
  /** Fails for a text type that it does not know. */
  convertRichText(text: string | null | undefined, fromType: TextType, toType: TextType, keepLinebreaks?: boolean): string;
  convertHtmlToPureMarkdown(html: string): string;
  getTextTypeOptions(): { type: TextType; displayString: string }[];
  /**
   * Until then markdown is shown as it is written. Lists and forms wait for it; what is shown elsewhere waits itself, or follows
   * `isMarkdownReady$`. With a text it also waits for what its formulas and code blocks need.
   */
  loadMarkdown(text?: string | null): angular.IPromise<void>;
  /** Turns true anew when formulas or coloured code have become available: whoever follows it renders again. */
  isMarkdownReady$: ReadOnlyObservableValue<boolean>;
  /** Tells the user that a list without a Files field cannot store the pictures of its texts. */
  reportMissingFilesField(): Error;
  readonly templateUrls: { readonly RICH_TEXT_EDITOR: string };
}

export interface MarkdownService {
  getMarkdownForInlineFile(parameters: { file: Partial<FileRecord> }): string;
  /** Uploads pictures that stand in the text itself and links them. */
  uploadAndReplaceInlinedImages(parameters: {
    text: string;
    uploadFile: (file: File) => PromiseLike<Partial<FileRecord>>;
  }): angular.IPromise<string>;
  extractMarkdownFromClipboard(clipboardData: DataTransfer): string;
}

export interface TavrinEmbedRenderService {
  readonly localResourcesLinkFns: Record<'listBadge' | 'entryBadge' | 'fileBadge', (scope: angular.IScope) => JQLite>;
  readonly localEmbedProviders: readonly {
    name: string;
    urlParser: (url: string) => any;
    contentCreator: (parameters: { parsedUrl: any; scope: angular.IScope }) => any;
  }[];
  findEmbedIdentifier(url: string): string | null;
  /** The text goes into the markup as it is: pass it escaped. */
  buildTavrinInlineAnchorHTML(parameters: { url: string; text?: string | null }): string;
  getEmbedContentForUrl(parameters: { url: string; scope: angular.IScope }): angular.IPromise<any>;
  getEmbedContentUsingProxy(url: string): angular.IPromise<string>;
  /** Puts cards in the place of inline links. */
  renderHtmlContent(parameters: { element: JQLite; scope: angular.IScope }): void;
}

type SplittingStrategy = 'auto' | 'newline' | 'listIndicator' | string;
/** A new entry and its place in a tree. */
export interface SubentryWrapper {
  targetDepth: number;
  entry: Partial<ListEntry>;
}

export interface MultilineTextService {
  readonly splittingStrategies: Readonly<Record<string, SplittingStrategy>>;
  isMultiline(text: string): boolean;
  isMultilineWithListIndicators(text: string): boolean;
  startsWithListIndicator(line: string): boolean;
  getTextAndIndentationPerLine(parameters: {
    text: string;
    splittingStrategy?: SplittingStrategy;
  }): { text: string; indentation: number }[];
  convertTextToSubentryWrappers(parameters: {
    text: string;
    splittingStrategy?: SplittingStrategy;
    baseDepth?: number;
    listId: number;
    primaryKey: string;
    connectedKey: string;
  }): SubentryWrapper[];
}

export interface TavrinTableEditorService {
  /** The second row is the separator row. */
  convertMarkdownTableToArray(parameters: { markdownTable: string }): string[][];
  convertArrayToMarkdownTable(parameters: { array: readonly (readonly (string | null | undefined)[])[] }): string;
  /** Rejected when the user cancels. */
  modifyMarkdownTable(parameters: {
    markdownTable: string;
    initialCell?: { rowIndex: number; columnIndex: number };
  }): angular.IPromise<string>;
}

/** Adds syntax or rules to a markdown parser. */
type MarkdownPlugin<Options extends unknown[] = []> = (parser: MarkdownIt, ...options: Options) => void;

declare module '../../framework/injectables' {
  interface Injectables {
    // of the lazy module "tavrin.markdown.plugins"; texts are converted by `TextfieldControlService`
    TavrinFlavoredMarkdown: MarkdownPlugin;
    TavrinMarkdownMath: MarkdownPlugin<[options?: { delimiter?: string }]>;
    TavrinMarkdownHighlight: MarkdownPlugin;
    TavrinMarkdownTable: MarkdownPlugin;
    /** Fetches the libraries for the formulas and code blocks of a text. Null when none is missing. */
    loadMarkdownExtras: (markdown: string) => Promise<unknown> | null;
    makeMarkdownRenderer: () => { render: (markdown: string) => string };

    ControlService: ControlService;
    DateControlService: DateControlService;
    getDateFilterOptions: () => DateFilterOption[];
    TextfieldControlService: TextfieldControlService;
    convertHtmlTableToMarkdown: (html: string) => string;
    MarkdownService: MarkdownService;
    TavrinEmbedRenderService: TavrinEmbedRenderService;
    MultilineTextService: MultilineTextService;
    TavrinTableEditorService: TavrinTableEditorService;
  }
}
