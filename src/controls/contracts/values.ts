import type { MarkdownIt } from 'markdown-it';
import type { ReadOnlyObservableValue } from '../../binding/contracts';
import type { Moment, MomentInput } from '../../shared/dateTime';
import type {
  DateFilterModus,
  Duration,
  FileRecord,
  ListElement,
  ListEntry,
  Reminder,
  ReminderTemplate,
  TextType,
  Uuid,
} from '../../shared/records';
import type { getEndDate, isAllDay } from '../../shared/utils/dates/dates';
import type { getPartOfDurationString } from '../../shared/utils/dates/durations';
import type { DoneCriterion } from '../../shared/utils/entries/tasks';
import type { TextValue } from '../../shared/utils/texts/mergeTexts';

/** Knows the keys under which the values of fields are stored in an entry. */
export interface ControlService {
  /** Compiled views by field id and mode. */
  readonly controlCache: Record<number, Record<string, unknown>>;
  /** Clears the cache of the given fields. */
  init(listElements: readonly ListElement[]): void;
  getElementKeys(listEntry: Partial<ListEntry>, listElement: ListElement): string[];
  /** Returns the key of the main value. */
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
  startDate?: MomentInput;
  endDate?: MomentInput;
  duration?: Duration | null;
  hasTime?: boolean | null;
}

/** The result of the date dialog as date objects, or null for all values if the date was cleared. */
export interface DateEditResult {
  date: Moment | null;
  hasTime: boolean | null;
  endDate: Moment | null;
  duration: Duration | null;
  reminder: { offset: Duration } | null;
  /** No part of the stored date was changed. It is not written, since somebody else may have moved it in the meantime. */
  isDateKept?: boolean;
}

/** Like the result of the dialog, but the dates can have any form that Moment.js reads. */
type EnteredDate = Omit<DateEditResult, 'date' | 'endDate'> & { date: MomentInput; endDate: MomentInput };

export type DateFormat = 'date' | 'time' | 'full';
/** What is shown of a reminder. */
type ShownReminder = Partial<Pick<Reminder, 'offset' | 'alarmDate' | 'isPostponement' | 'checked_at'>>;

export interface DateControlService {
  readonly DURATION_UNITS: { readonly [Unit in Uppercase<DurationUnit>]: DurationUnitRecord };
  isAllDay: typeof isAllDay;
  getEndDate: typeof getEndDate;
  getPartOfDurationString: typeof getPartOfDurationString;
  /** Returns the user's own date or time format. */
  getFormat(type: DateFormat): string;
  /** Returns undefined without a start date. */
  getDisplayString(value: DateValue & { timeOnly?: boolean; timezone?: string; locale?: string }): string | undefined;
  buildDurationString(number: number, unit: string): Duration;
  getDurationDisplayString(duration: Duration | null | undefined): string;
  getReminderDisplayString(reminder: ShownReminder): string;
  getReminderTooltip(reminder: ShownReminder): string;
  getReminderTemplateString(reminderTemplate: Pick<ReminderTemplate, 'offset'>): string;
  formatDate(value: Moment | Date, type: DateFormat): Moment;
  /** Returns texts that are not a date unchanged. */
  formatDate(value: MomentInput, type: DateFormat): MomentInput;
  getDateControlClassNames(parameters: { entry: ListEntry; element: ListElement; now?: Moment; taskData?: DoneCriterion | null }): string[];
  getReminderClassNames(parameters: { reminder: ShownReminder | null | undefined; now?: Moment }): string[];
  convertDateEditDialogResultToEntryUpdates(parameters: { result: EnteredDate; listElementUUID: Uuid }): Partial<ListEntry>;
}

export interface DateFilterOption {
  name: string;
  dateType: DateFilterModus;
  group: string;
}

/** Something pasted that arrives after its editor has been removed, such as an image that took longer to upload. */
export interface LateText {
  markdown: string;
  /** Where it was pasted in the text of the editor. Without it, the text ends with it. */
  place?: TextValue & { position: number };
}

export interface TextfieldControlService {
  /** Throws for an unknown text type. */
  convertRichText(text: string | null | undefined, fromType: TextType, toType: TextType, keepLinebreaks?: boolean): string;
  convertHtmlToPureMarkdown(html: string): string;
  /** Returns the text with what was pasted, in the text's own type. */
  addLateText(to: TextValue, late: LateText): Promise<string>;
  getTextTypeOptions(): { type: TextType; displayString: string }[];
  /**
   * Loads the Markdown renderer. Until then Markdown is shown as plain text. Lists and forms wait for it, and other places have to
   * wait themselves or follow `isMarkdownReady$`. If a text is given, the libraries for its formulas and code blocks are loaded as
   * well.
   */
  loadMarkdown(text?: string | null): angular.IPromise<void>;
  /** Notifies again when formulas or highlighted code have become available, so that subscribers render their texts again. */
  isMarkdownReady$: ReadOnlyObservableValue<boolean>;
  /** Tells the user that images in texts cannot be stored because the list has no Files field. */
  reportMissingFilesField(): Error;
  readonly templateUrls: { readonly RICH_TEXT_EDITOR: string };
}

export interface MarkdownService {
  getMarkdownForInlineFile(parameters: { file: Partial<FileRecord> }): string;
  /** Uploads images that are embedded in the text, and replaces them by links. */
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
    urlParser: (url: string) => Record<string, string> | null | undefined;
    contentCreator: (parameters: {
      parsedUrl: Record<string, string>;
      scope: angular.IScope;
    }) => string | JQLite | PromiseLike<string | JQLite>;
  }[];
  findEmbedIdentifier(url: string): string | null;
  /** The text is inserted into the markup as it is, so it must be escaped already. */
  buildTavrinInlineAnchorHTML(parameters: { url: string; text?: string | null }): string;
  getEmbedContentForUrl(parameters: { url: string; scope: angular.IScope }): angular.IPromise<string | JQLite>;
  getEmbedContentUsingProxy(url: string): angular.IPromise<string>;
  /** Replaces inline links by cards. */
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
  /** Rejects if the user cancels. */
  modifyMarkdownTable(parameters: {
    markdownTable: string;
    initialCell?: { rowIndex: number; columnIndex: number };
    /** Receives the table after every change, for a draft. */
    onChange?: (markdownTable: string) => void;
    /** Receives a function that shows a table that others have changed. */
    onOpen?: (show: (markdownTable: string) => void) => void;
  }): angular.IPromise<string>;
}

/** Adds syntax or rules to a Markdown parser. */
type MarkdownPlugin<Options extends unknown[] = []> = (parser: MarkdownIt, ...options: Options) => void;

declare module '../../framework/injectables' {
  interface Injectables {
    // In the lazy module "tavrin.markdown.plugins". Use `TextfieldControlService` to convert texts.
    TavrinFlavoredMarkdown: MarkdownPlugin;
    TavrinMarkdownMath: MarkdownPlugin<[options?: { delimiter?: string }]>;
    TavrinMarkdownHighlight: MarkdownPlugin;
    TavrinMarkdownTable: MarkdownPlugin;
    /** Loads the libraries for the formulas and code blocks of a text. Returns null if they are loaded already. */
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
