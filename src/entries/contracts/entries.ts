import type { ObservableValue, ReadOnlyObservableValue } from '../../binding/contracts';
import type { VirtualElement } from '../../collection/contracts';
import type { Moment } from '../../shared/dateTime';
import type {
  Activity,
  ElementCategory,
  FilterTree,
  List,
  ListElement,
  ListEntry,
  Occurrence,
  RecentListEntry,
  RecurrenceRule,
  Uuid,
  WorkspaceWithLists,
} from '../../shared/records';
import type { DialogHandle, DragOptions, Drake } from '../../ui/contracts';

type Observable<Value> = ReadOnlyObservableValue<Value>;

/** The list can be passed under any of the first three names. */
export type CreateEntryDialogParameters = {
  list$?: Observable<List>;
  list?: List;
  listId?: number;
  listElements$?: Observable<ListElement[]>;
  listElements?: readonly ListElement[];
  /** Initial values of the new entry. */
  entryPrototype?: Partial<ListEntry>;
  /** The new entry gets the values that this filter requires. */
  filterTree?: FilterTree | null;
  /** The title of the dialog, if it does not use the list's own name for an entry. */
  title?: string;
};

/** The details load what is missing. */
export type OpenedEntry = Partial<ListEntry> & Pick<ListEntry, 'listId' | 'uuid'>;

export interface EntryService {
  /** Opens the entry details of the running edition. Settles when they close. */
  openEntryModal(parameters: {
    list: List;
    listEntry: OpenedEntry;
    reloadListEntry?: boolean;
    replyToActivity?: Activity | null;
    /** Starts with the cursor in the title if the title is empty. */
    editTitle?: boolean;
  }): angular.IPromise<unknown>;
  /** Resolves to true if archived entries are to be removed from the references to them. */
  openDeprecationConfirmationForEntriesContainingReferences(parameters: {
    list: List;
    listEntriesTotal?: number;
    referencesTotal?: number;
  }): angular.IPromise<boolean>;
  /** Restores an archived entry. If it was moved to another list, the user can open it there instead. */
  restoreEntry(entry: ListEntry): angular.IPromise<unknown>;
  shouldCloseEntryDetailsOnClickOutsideInInlineMode(parameters: { event: JQuery.TriggeredEvent | Event }): boolean;
  useDialogForCreationOfEntriesInList(parameters: { list: List }): boolean;
  getCreateEntryDialogForList(parameters: CreateEntryDialogParameters): angular.IPromise<DialogHandle>;
  openCreateEntryDialogForList(parameters: CreateEntryDialogParameters): angular.IPromise<ListEntry | undefined>;
}

export interface GlobalAddEntryService {
  /** Opens only one dialog at a time. */
  openDialog(parameters?: {
    selectedList?: List | null;
    showListSelection?: boolean;
    closeOnClickOutside?: boolean;
    closeOnEscape?: boolean;
    closeOnStateChange?: boolean;
    openCreatedEntry?: boolean;
  }): angular.IPromise<unknown>;
  openCreatedEntry(entry: ListEntry): angular.IPromise<unknown>;
}

export interface TavrinRecentListEntriesService {
  recentListEntries$: Observable<ListEntry[]>;
  setMostRecentListEntry(parameters: { listEntry: Pick<ListEntry, 'listId' | 'uuid'> }): angular.IPromise<unknown>;
  deleteRecentListEntryByUuid(parameters: RecentListEntry): angular.IPromise<unknown>;
  clearRecentListEntries(): angular.IPromise<unknown>;
}

/** Actions on the selected entries of the list page. Created by `SelectedEntriesLogic`. */
export interface SelectedEntries {
  list$: Observable<List | null>;
  count$: Observable<number>;
  selectionModeActive$: Observable<boolean>;
  moveEntriesDisplayString$: Observable<string>;
  copyEntriesDisplayString$: Observable<string>;
  listEntryNameForCount$: Observable<string>;
  setSelectionModeActive(active: boolean): void;
  getMoveEntriesDialog(parameters?: { copyEntries?: boolean }): angular.IPromise<DialogHandle>;
  resetSelectedListEntries(): void;
  reverseSelectedListEntries(): void;
  copySelectedListEntries(): angular.IPromise<unknown>;
  openBulkActionModalForSelectedEntries(listElement?: ListElement): angular.IPromise<unknown>;
  getPrintEntriesDialog(): angular.IPromise<DialogHandle>;
  getPrintEntriesAsTableDialog(): angular.IPromise<DialogHandle>;
  deprecateSelectedListEntries(): angular.IPromise<unknown>;
  destroy(): void;
}

type OfRule = { listId: number; ruleId: number };

export interface RecurrenceService {
  isValidRule(rule: Partial<RecurrenceRule>): boolean;
  isValidInterval(interval: unknown): boolean;
  isValidFrequency(frequency: unknown): boolean;
  isValidDateTimeStart(date: unknown): boolean;
  getFrequencyForUnit(unit: string): RecurrenceRule['frequency'] | undefined;
  /** Returns 1 (Monday) to 7 (Sunday). */
  getISOWeekday(unit: string): number;
  /** Returns the weekdays in the order of the user's locale. */
  getWeekdays(): { unit: string; iso: number; short: string; long: string }[];
  getRecurrenceRule(parameters: OfRule): angular.IPromise<RecurrenceRule>;
  createRecurrenceRule(parameters: {
    listId: number;
    elementId: number;
    entryId: number;
    rule: Partial<RecurrenceRule>;
  }): angular.IPromise<unknown>;
  deleteRecurrenceRule(parameters: OfRule & { deprecateEntries?: boolean }): angular.IPromise<unknown>;
  createOccurrenceForSequence(parameters: OfRule & { sequence: number }): angular.IPromise<ListEntry>;
  deleteOccurrence(parameters: OfRule & { occurrenceId: number }): angular.IPromise<unknown>;
  /** The misspelled name is kept because all callers use it. */
  stringifyRecurreceRule(rule: RecurrenceRule): string;
  getNextOccurrenceMoment(rule: RecurrenceRule, from: Moment, included: boolean): angular.IPromise<Moment>;
  getRecurrenceDialog(parameters: { list: List; rule: RecurrenceRule; entry: ListEntry }): angular.IPromise<DialogHandle>;
}

/** A click that a control around the recurrence may have handled already. */
type ClickEvent = { defaultPrevented?: boolean; isDefaultPrevented?(): boolean; preventDefault(): void };

/** The recurrence of one entry. Created by `ListEntryRecurrenceLogic`. */
export interface ListEntryRecurrence {
  rule$: Observable<RecurrenceRule | null>;
  ruleIsLoading$: Observable<boolean>;
  ruleAsText$: Observable<string | null>;
  errorMessage$: Observable<string | null>;
  getCreateRuleDialog(parameters?: { dateElement?: ListElement }): angular.IPromise<DialogHandle | undefined>;
  getRecurrenceDialog(parameters?: { event?: ClickEvent; [more: string]: unknown }): angular.IPromise<DialogHandle> | undefined;
  deleteRecurrenceRule(parameters?: { event?: ClickEvent; deprecateEntries?: boolean }): angular.IPromise<unknown>;
  deleteOccurrence(parameters?: { event?: ClickEvent; occurrence?: Occurrence }): angular.IPromise<unknown> | undefined;
  isOccurrenceDone(occurrence: Occurrence | null | undefined): boolean;
  destroy(): void;
}

export interface SubentriesDragAndDropParameters {
  /** In display order. */
  listEntries$: Observable<ListEntry[]>;
  subentriesElement$: Observable<ListElement | null | undefined>;
  availableWidth$: Observable<number>;
  /** The entry whose subentries are shown. The whole tree is shown if it is missing. */
  parentListEntry$?: Observable<ListEntry | null | undefined>;
  directionOfWriting$?: Observable<string>;
  getListEntryForDomElement(element: Element): ListEntry | null | undefined;
  applyInsetToDomElementClone(parameters: {
    clone: Element;
    /** A CSS length in pixels, such as "32px". */
    inset: string;
    insetPerLevel: number;
    dndTargetDepth: number;
    dndMaxTargetDepth: number;
    dndMinTargetDepth: number;
  }): void;
  isListEntryCollapsed(uuid: Uuid): boolean;
  collapseListEntry(uuid: Uuid): void;
  openCollapsedListEntry(uuid: Uuid): void;
  minWidthOfDomElements?: number;
  insetPerLevel?: number;
  paddingLeft?: number;
}

/** Drag-and-drop of nested entries. Created by `SubentriesDragAndDropLogic`. */
export interface SubentriesDragAndDrop {
  dndListEntry$: Observable<ListEntry | null>;
  dndTargetDepth$: Observable<number | null>;
  dndMinTargetDepth$: Observable<number | null>;
  dndMaxTargetDepth$: Observable<number | null>;
  parentListEntry$: Observable<ListEntry | null | undefined>;
  subentriesElement$: Observable<ListElement | null | undefined>;
  maxVisualDepth$: Observable<number>;
  onDragInstanceReady(parameters: { dragInstance: Drake }): void;
  dragConfigAccepts(element: Element, target: Element, source: Element, sibling: Element | null): boolean;
  getInsetForEntry(parameters: {
    listEntry: ListEntry;
    listElement: ListElement;
    parentListEntry?: ListEntry | null;
    maxVisualDepth: number;
    dndTargetDepth?: number | null;
    dndListEntry?: ListEntry | null;
  }): string;
  getVisualDepthForListEntry(parameters: { listEntry: ListEntry; listElement: ListElement; parentListEntry?: ListEntry | null }): number;
  destroy(): void;
}

/** The event that the directive `tavrin-list-entries-dnd` sends on a drop. */
export interface ListEntriesDropEvent {
  listEntryIdentifier: string | undefined;
  listEntryElement: Element;
  previousListEntryIdentifier: string | undefined;
  previousListEntryElement: Element | null;
  nextListEntryIdentifier: string | undefined;
  nextListEntryElement: Element | null;
  targetElement: Element;
  sourceElement: Element;
}

export interface ListEntriesDndConfig {
  /** Defaults to the element itself. */
  containerSelector?: string | null;
  listEntryElementSelector: string;
  listEntryElementHandleSelector?: string;
  /** Defaults to "list-entry-uuid". */
  listEntryIdentifierAttribute?: string;
  /** Options of the drag-and-drop library. */
  dragConfig?: DragOptions;
  getMinDropzoneHeightDuringDragAndDrop?: () => number;
  onDragInstanceReady?: (parameters: { dragInstance: Drake }) => void;
  drop?: (event: ListEntriesDropEvent) => void;
}

/** The value of a field, with what its printed form needs. */
export interface PrintedValue {
  list: List;
  listEntry: ListEntry;
  element: ListElement;
  ecMap: Readonly<Record<number, ElementCategory>>;
  elements: readonly ListElement[];
}

declare module '../../framework/injectables' {
  interface Injectables {
    EntryService: EntryService;
    GlobalAddEntryService: GlobalAddEntryService;
    TavrinRecentListEntriesService: TavrinRecentListEntriesService;
    SelectedEntriesLogic: () => SelectedEntries;
    RecurrenceService: RecurrenceService;
    ListEntryRecurrenceLogic: (parameters: {
      list$: Observable<List>;
      elements$: Observable<ListElement[]>;
      entry$: Observable<ListEntry | null | undefined>;
    }) => ListEntryRecurrence;
    SubentriesDragAndDropLogic: (parameters: SubentriesDragAndDropParameters) => SubentriesDragAndDrop;
    /** Renders an entry for printing. */
    exportListEntryToHtml: (parameters: {
      list: List;
      listEntry: ListEntry;
      options?: { includeComments?: boolean };
    }) => angular.IPromise<string>;
    /** Functions that render a value for printing, by element category. */
    ElementsHTMLTemplates: { readonly [category: string]: ((parameters: PrintedValue) => string | PromiseLike<string>) | undefined };
    /** The side panel with entries of many lists. */
    GlobalEntriesSidepanel: (parameters: {
      restrictToListIds$: ObservableValue<number[] | null>;
      virtualFilter$: ObservableValue<FilterTree | null>;
      virtualElements$: Observable<VirtualElement[] | undefined>;
      organizationId$: Observable<number | null | undefined>;
      workspace$?: Observable<WorkspaceWithLists | null | undefined>;
      restrictSourcesToWorkspace?: boolean;
    }) => DialogHandle;
  }
}
