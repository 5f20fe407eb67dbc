import type { Moment } from 'moment';
import type { AppType, ListElement, ListEntry, ViewType } from '../../shared/records';
import type { SharedUtils } from '../../shared/utils';
import type { SharedWorkerUtils } from '../../shared/utils/workerUtils';
import type { AnyEvent } from './globalEvents';

type AnyElement = HTMLElement | JQuery;

/** Positions count the characters of the element's plain text. */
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
  /** The position in the source text that the element shows rendered. */
  getCaretPositionInRawTextForElement(options: { element: JQuery; rawText: string }): number;
  selectTextOfContentEditableElement(element: AnyElement): void;
  getPlainTextValueOfContentEditableElement(options: { element: AnyElement | DocumentFragment; trim?: boolean }): string;
  /** As typing would, with the browser's own undo. */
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
  /** The text that the pop-up posts first. */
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
  /** Always resolves. */
  copyToClipboardWithToast(text: string): angular.IPromise<void>;
  /** A box flies from one element to the other. */
  transferElement(options: {
    fromElement: JQuery;
    toElement: JQuery;
    fromStyles?: Record<string, string | number>;
    toStyles?: Record<string, string | number>;
    duration?: number;
    className?: string;
  }): angular.IPromise<void>;
}

/** Markup as a record: of `text`, `html` and `children` the first that is not empty counts. */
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
  /** Puts names in the places of ids. */
  getReadableFormulaString(options: { formulaWithIds: string; formula?: string; listElements: ListElement[] }): angular.IPromise<string>;
  renderJson(markup: MarkupDescription | MarkupDescription[]): string;
  hexToRgba(hex: string, alpha?: number): string;
  getIconClassNamesForViewType(viewType: ViewType): string;
  getIconColorForViewType(viewType: ViewType): string;
  /** Widened to whole units of the interval. */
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
  /** Names events so that listeners can be removed together; without names, the namespace alone. */
  getNamespaceEventsFn(namespace: string | number): (names?: string | string[]) => string;
}

export interface SmallUtils {
  /** On phones and tablets: the context menu belongs to selected text or a caret. */
  isTextContextMenuEvent(event: AnyEvent): boolean;
  /** Milliseconds until views load again after a filter has changed. */
  debounceValueForReloadingViewsAfterFilterChanged: number;
  isSaturday(date: { isoWeekday(): number }): boolean;
  isSunday(date: { isoWeekday(): number }): boolean;
  createUUID(): string;
  capitaliseFirstLetter(text: string): string;
  /** Removes the trailing slash. */
  normalizePath(path: string): string;
  /** An empty set when nothing matches. */
  selfOrClosest(element: AnyElement, selector?: string): JQuery;
  isElementDisplayed(element?: AnyElement | null): boolean;
  /** Letter case does not count. */
  anyStringMatches(texts: string[], query: string): boolean;
  matchAll(text: string, pattern: RegExp): RegExpMatchArray[];
  /** Returns the function that logs the time and hands its value on. */
  startPerformanceTest(label: string): <Value>(value: Value) => Value;
  createNumberArray(options: { start?: number; length: number }): number[];
  /** Calls again at once after a failure, that many times. */
  executePromiseFn<Result>(options: { fn: () => PromiseLike<Result>; retries?: number }): angular.IPromise<Result>;
  /** Runs the steps one after another. */
  waterfall(steps: (() => unknown)[]): angular.IPromise<unknown>;
  /** An occurrence of a recurrence rule that is computed, not stored. */
  isVirtualOccurrence(entry: Partial<ListEntry>): boolean;
  getUniqueKeyForVirtualOccurrence(entry: Partial<ListEntry>): string;
  /** Present without a value, "true" or its own name. */
  isAttributeTruthy(attributes: Readonly<Record<string, unknown>>, name: string): boolean;
  /** Returns the message about the connection's state that the user sees. Empty when the connection works. */
  stringifyConnection(connection: { status: number }): string;
  sanitizeHTML(html: unknown): string;
}

/** The running edition is filled in, also in the record that was given. */
type EditionAware<Member extends (parameters: never) => unknown> = (
  parameters: Omit<Parameters<Member>[0], 'appType'> & { appType?: AppType },
) => ReturnType<Member>;

/** Shared members that know the page's language and edition. */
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
    /** The page's functions together with the shared utility library. */
    utils: Utils;
    /** The AngularJS filter `highlightMultiple`: escaped HTML in which the search terms are marked. */
    highlightMultipleFilter: (
      text: unknown,
      terms?: string | readonly string[] | null,
      options?: { htmlIsAlreadyEscaped?: boolean; truncateAroundTerms?: boolean },
    ) => string;
    /** The AngularJS filter `replaceUrlsWithLinks`: escaped HTML in which URLs are links. Nothing for what is no text. */
    replaceUrlsWithLinksFilter: (text: unknown, options?: { htmlIsAlreadyEscaped?: boolean }) => string;
    /** The AngularJS filter `shortenHtml`: at most 500 or that many characters with the markup around them. */
    shortenHtmlFilter: (html: unknown, limit?: number) => string;
  }
}
