import type { Moment } from 'moment';
import type { AppType, ListElement, ListEntry, ViewType } from '../../shared/records';
import type { SharedUtils } from '../../shared/utils';
import type { SharedWorkerUtils } from '../../shared/utils/workerUtils';
import type { AnyEvent } from './globalEvents';

type AnyElement = HTMLElement | JQuery;

/** Positions are character indices in the plain text of the element. */
export interface CaretUtils {
  placeCaretAtStartOfContentEditableElement(element: AnyElement): void;
  placeCaretAtEndOfContentEditableElement(element: AnyElement): void;
  placeCaretAtStartOfInputElement(element: AnyElement): boolean;
  placeCaretAtEndOfInputElement(element: AnyElement): boolean;
  /** In window coordinates. */
  getCaretPositionOnScreen(): { left: number; top: number };
  getCaretPositionInContentEditableElement(element: AnyElement): number;
  setCaretPositionInContentEditableElement(element: AnyElement, position: number): void;
  /** Returns false for input types that do not report a caret position, such as numbers. */
  canGetCaretPositionOfElement(element: AnyElement): boolean;
  getCaretPositionInElement(element: AnyElement): number;
  /** Returns the position in the source text that corresponds to the cursor in the rendered text. */
  getCaretPositionInRawTextForElement(options: { element: JQuery; rawText: string }): number;
  selectTextOfContentEditableElement(element: AnyElement): void;
  getPlainTextValueOfContentEditableElement(options: { element: AnyElement | DocumentFragment; trim?: boolean }): string;
  /** Inserts the text as if it were typed, so that the browser can undo it. */
  insertTextAtCaretPosition(text: string): void;
  insertElementAtCaretPosition(element: AnyElement): void;
  isTextNode(node: Node | JQuery | null | undefined): boolean;
  getTextSelection(): string;
  setTextSelection(options: { element: AnyElement; fromIndex: number; toIndex: number }): void;
  clearTextSelection(): void;
}

/** Times in milliseconds, sizes in pixels. */
interface PageUtils {
  loadScript(url: string): angular.IPromise<void>;
  openPopupCenter(url: string, name: string, width: number, height: number): Window | null;
  /** Resolves with the first text that the pop-up posts. If it is closed before, the error has `isPopupClosed`. */
  openPostMessagePopup(options: {
    url: string;
    popupName: string;
    width: number;
    height: number;
    origin: string;
  }): angular.IPromise<string>;
  scrollIntoView(options: { element: JQuery; container?: JQuery; animationDuration?: number; axis?: 'x' | 'y' }): void;
  scrollDown(options: { element: JQuery; animationDuration?: number }): void;
  copyToClipboard(text: string): angular.IPromise<unknown>;
  /** Never rejects. Resolves with whether the text was copied. */
  copyToClipboardWithToast(text: string): angular.IPromise<boolean>;
  /** Animates a box that moves from one element to the other. */
  transferElement(options: {
    fromElement: JQuery;
    toElement: JQuery;
    fromStyles?: Record<string, string | number>;
    toStyles?: Record<string, string | number>;
    duration?: number;
    className?: string;
  }): angular.IPromise<void>;
}

/** Describes markup as an object. The first non-empty value of `text`, `html` and `children` is used. */
export interface MarkupDescription {
  tag?: string;
  classes?: string | string[];
  attributes?: Record<string, unknown>;
  style?: Record<string, string | number>;
  children?: MarkupDescription[];
  text?: string;
  html?: string;
}

type SortKey = string | ((entry: ListEntry) => unknown);
export type DateLike = Date | string | number | { toDate(): Date };

interface RenderUtils {
  /** Replaces ids by names. */
  getReadableFormulaString(options: { formulaWithIds: string; formula?: string; listElements: ListElement[] }): angular.IPromise<string>;
  renderJson(markup: MarkupDescription | MarkupDescription[]): string;
  hexToRgba(hex: string, alpha?: number): string;
  getIconClassNamesForViewType(viewType: ViewType): string;
  getIconColorForViewType(viewType: ViewType): string;
  /** Extended to whole units of the interval. */
  calculateMinimumAndMaximumDate(
    range: { minimum: DateLike; maximum: DateLike },
    graphInterval: unknown,
  ): { minimumDate: Moment; maximumDate: Moment };
  isDateBetweenMinMax(date: DateLike, minimum?: DateLike | null, maximum?: DateLike | null): boolean;
  findIndexOfListEntryViaSortOrderAndId(options: {
    listEntries: (ListEntry | undefined)[];
    listEntry: ListEntry;
    preSort?: SortKey[];
    postSort?: SortKey[];
  }): number;
  /** Adds a namespace to event names, so that their listeners can be removed together. Without names, returns only the namespace. */
  getNamespaceEventsFn(namespace: string | number): (names?: string | string[]) => string;
}

export interface SmallUtils {
  /** On phones and tablets, whether the context menu is for selected text or a text cursor. */
  isTextContextMenuEvent(event: AnyEvent): boolean;
  /** The delay in ms before views reload after a filter has changed. */
  debounceValueForReloadingViewsAfterFilterChanged: number;
  isSaturday(date: { isoWeekday(): number }): boolean;
  isSunday(date: { isoWeekday(): number }): boolean;
  createUUID(): string;
  capitaliseFirstLetter(text: string): string;
  /** Removes the trailing slash. */
  normalizePath(path: string): string;
  /** Returns an empty set if nothing matches. */
  selfOrClosest(element: AnyElement, selector?: string): JQuery;
  isElementDisplayed(element?: AnyElement | null): boolean;
  /** Case-insensitive. */
  anyStringMatches(texts: string[], query: string): boolean;
  matchAll(text: string, pattern: RegExp): RegExpMatchArray[];
  /** Returns a function that logs the elapsed time and returns its argument. */
  startPerformanceTest(label: string): <Value>(value: Value) => Value;
  createNumberArray(options: { start?: number; length: number }): number[];
  /** After an error, calls the function again immediately, up to the given number of times. */
  executePromiseFn<Result>(options: { fn: () => PromiseLike<Result>; retries?: number }): angular.IPromise<Result>;
  /** Runs the steps one after the other. */
  waterfall(steps: (() => unknown)[]): angular.IPromise<unknown>;
  /** Whether the entry is a computed occurrence of a recurrence rule that is not stored yet. */
  isVirtualOccurrence(entry: Partial<ListEntry>): boolean;
  getUniqueKeyForVirtualOccurrence(entry: Partial<ListEntry>): string;
  /** True for an attribute without a value, "true" or its own name. */
  isAttributeTruthy(attributes: Readonly<Record<string, unknown>>, name: string): boolean;
  /** Returns the message about the connection's state that the user sees. Empty when the connection works. */
  stringifyConnection(connection: { status: number }): string;
  sanitizeHTML(html: unknown): string;
}

/** Adds the current edition to the parameters, also in the given object. */
type EditionAware<Member extends (parameters: never) => unknown> = (
  parameters: Omit<Parameters<Member>[0], 'appType'> & { appType?: AppType },
) => ReturnType<Member>;

/** Shared functions that use the page's language and edition by default. */
interface EditionAwareUtils {
  getListEntryNameForList(
    parameters?: Omit<NonNullable<Parameters<SharedUtils['getListEntryNameForList']>[0]>, 'defaultName' | 'defaultNamePlural'>,
  ): string;
  isTaskList: EditionAware<SharedUtils['isTaskList']>;
  getTaskData: EditionAware<SharedUtils['getTaskData']>;
  getUserSettingsForAppWithDefaults: EditionAware<SharedUtils['getUserSettingsForAppWithDefaults']>;
}

export type Utils = CaretUtils &
  PageUtils &
  RenderUtils &
  SmallUtils &
  EditionAwareUtils &
  Omit<SharedUtils, keyof EditionAwareUtils | keyof SharedWorkerUtils> &
  SharedWorkerUtils;

declare module '../../framework/injectables' {
  interface Injectables {
    /** The page's functions and the shared utilities. */
    utils: Utils;
    /** The AngularJS filter `highlightMultiple`. Returns escaped HTML in which the search terms are highlighted. */
    highlightMultipleFilter: (
      text: unknown,
      terms?: string | readonly string[] | null,
      options?: { htmlIsAlreadyEscaped?: boolean; truncateAroundTerms?: boolean },
    ) => string;
    /**
     * The AngularJS filter `replaceUrlsWithLinks`. Returns escaped HTML in which URLs are links, or an empty text if the value is no
     * text.
     */
    replaceUrlsWithLinksFilter: (text: unknown, options?: { htmlIsAlreadyEscaped?: boolean }) => string;
    /** The AngularJS filter `shortenHtml`. Shortens HTML to 500 or the given number of characters, without breaking its tags. */
    shortenHtmlFilter: (html: unknown, limit?: number) => string;
  }
}
