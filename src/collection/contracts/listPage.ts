import type { Unsubscribe } from '../../binding/contracts';
import type { ElementCategory, List, ListElement, ListEntry, NewEntry, Uuid, ViewType, Workspace } from '../../shared/records';
import type { ViewModel } from '../../workspaces/contracts';
import type { ListFilter } from './filters';

interface DisplayStringOptions {
  list?: Partial<List> | null;
  maxLength?: number;
  /** Defaults to true. */
  escapeHtmlAndAngular?: boolean;
}

/** The state of the open list page. */
export interface CollectionService {
  getList(): List | null;
  setList(list: List | null): void;
  getView(): ViewModel | null;
  setView(view: ViewModel | null): void;
  getElements(): ListElement[];
  setElements(elements: ListElement[] | null): void;
  getFilter(): ListFilter | null;
  setFilter(filter: ListFilter | null): void;
  /** Returns null if the active filter belongs to another list. */
  getFilterFor(parameters: { listId: number }): ListFilter | null;
  getSavedFilters(): ListFilter[];
  setSavedFilters(filters: ListFilter[] | null): void;
  setCollectionLoadingTo(isLoading: boolean): void;
  isCollectionLoading(): boolean;
  countEntries(): number;
  /** Returns false until the list's entries have been counted. Until then the totals may belong to another list. */
  areEntriesCounted(): boolean;
  setEntriesCount(count: number): void;
  countFilteredEntries(): number;
  setFilteredEntriesCount(count: number): void;
  /** Returns the entries in display order. */
  getVisibleEntries(): ListEntry[];
  /**
   * Sets the loaded entries of the view. `skipped` is the number of entries before them that are not loaded. Views that keep only
   * few entries outside the viewport pass a function, which is called whenever the entries are needed.
   */
  setVisibleEntries(entries: ListEntry[] | (() => ListEntry[]), skipped?: number): void;
  countVisibleEntries(): number;
  /** Returns the index among all entries of the view, including skipped ones. */
  indexOfEntry(entry: Pick<ListEntry, 'id'> | null | undefined): number;
  getNextEntry(entry: Pick<ListEntry, 'id'> | null | undefined): ListEntry | null;
  getPreviousEntry(entry: Pick<ListEntry, 'id'> | null | undefined): ListEntry | null;

  onSelectedListChanged(callback: () => void): Unsubscribe;
  /** Also called when the selected view changes itself. */
  onSelectedViewChanged(callback: (view: ViewModel | null) => void): Unsubscribe;
  /** Also called when the selected filter changes itself. */
  onSelectedFilterChanged(callback: (filter: ListFilter | null) => void): Unsubscribe;
  onSavedFiltersChanged(callback: () => void): Unsubscribe;
  onSelectedListElementsChanged(callback: () => void): Unsubscribe;
  onCollectionIsLoadingChanged(callback: () => void): Unsubscribe;
  onEntryCountsChanged(callback: () => void): Unsubscribe;
  onVisibleEntriesChanged(callback: () => void): Unsubscribe;

  /** Returns the fields for which the entry has a value. */
  getNonEmptyElements(
    elements: readonly ListElement[],
    entry: ListEntry,
    options?: { requireTimeForDate?: boolean; checkReferencesForSubentries?: boolean },
  ): ListElement[];
  getIconClassNamesForElementcategory(elementcategory: Pick<ElementCategory, 'name'> | null | undefined): string;
  getIconClassNamesForListElement(element: Pick<ListElement, 'elementcategory'> | null | undefined): string;
  /** Returns the title of an entry. Without one, returns its list's word for an entry and the entry's id. */
  getDisplayStringContainer(
    displayString: string | null | undefined,
    entryId: number | null | undefined,
    options?: DisplayStringOptions,
  ): { displayString: string; isDefault: boolean };
  getDisplayString(parameters: { listEntry: Pick<ListEntry, 'displayString' | 'id'> } & DisplayStringOptions): string;
  /** Returns the values for a typed title, in which "#name" sets a category. */
  getListEntryUpdateOrCreateParams(parameters: {
    text: string;
    list: List;
    listElements: readonly ListElement[];
    listEntry?: ListEntry | null;
  }): Partial<ListEntry>;
  createEntryForList(
    parameters: { list: List; listElements: readonly ListElement[] },
    initialValues?: Partial<NewEntry>,
  ): angular.IPromise<unknown>;
  createEntry(append?: boolean, initialValues?: Partial<NewEntry>): angular.IPromise<unknown>;
}

type OfList = { listId: number | string; deprecatedEntries?: boolean };
type OfEntry = { listId: number | string; listEntryUuid: Uuid; isDeprecated?: boolean };

/** The selected entries and fields of all lists. With "select all" active, the UUIDs are the exceptions. */
export interface CollectionServiceSelectedEntries {
  onChange(callback: () => void): Unsubscribe;
  resetSelection(parameters: OfList): void;
  reverseSelection(parameters: OfList): void;
  /** With `isAfterRemoval`, removed entries replace this selection if the server refuses to remove them. */
  replaceSelection(parameters: OfList & { selectedUuids: readonly Uuid[]; isAfterRemoval?: boolean }): void;
  /** Clears the selections of all lists first. */
  replaceSelectionGlobally(selections?: readonly (OfList & { selectedUuids: readonly Uuid[] })[]): void;
  setSelectionOfListEntryByUuid(parameters: OfEntry & { isSelected: boolean }): void;
  isListEntrySelected(parameters: OfEntry): boolean;
  toggleListEntrySelected(parameters: OfEntry): void;
  getSelectedListEntryUuids(parameters: OfList): Uuid[];
  countSelectedListEntries(parameters: OfList & { filteredCount?: number }): number;
  areAllListEntriesSelected(parameters: OfList): boolean;
  setSelectAllFlag(parameters: OfList & { selectAll: boolean; resetSelection?: boolean }): void;
  getSelectAllFlag(parameters: OfList): boolean;
  listEntriesAddedOrRemovedHandler(entries: readonly ListEntry[] | null | undefined): void;
  isEntrySelectionModeActive(parameters: OfList): boolean;
  setEntrySelectionModeActive(parameters: OfList & { active: boolean }): void;
  resetElementSelection(parameters: OfList): void;
  replaceElementSelection(parameters: OfList & { listElementUuids: readonly Uuid[] }): void;
  setSelectionOfListElement(parameters: OfList & { listElementUuid: Uuid; isSelected: boolean }): void;
  getSelectedListElementUuids(parameters: OfList): Uuid[];
  isListElementSelected(parameters: OfList & { listElementUuid: Uuid }): boolean;
}

/** Tells the user when entries that they have changed or added are hidden by the filter. */
export interface CollectionServiceFilteredEntries {
  changedListEntriesDontMatchFilter(parameters: { listEntries: readonly ListEntry[]; list: List }): void;
  addedListEntriesDontMatchFilter(parameters: { listEntries: readonly ListEntry[]; list: List }): void;
}

export interface TavrinDisplayStringDomInterface {
  readonly classes: { readonly displayString: 'tavrin-displaystring'; readonly displayStringDefault: 'tavrin-displaystring-default' };
}

/** A view type, with its name and settings. */
export interface ListViewMode {
  type: ViewType;
  defaultName: string;
  iconClassNames: string;
  isSupported: boolean;
  description?: string;
  showFilter?: boolean;
  [key: string]: unknown;
}

/** An AngularJS filter that returns the fields of a view in display order. */
export type FieldsOfView = (view: ViewModel | null | undefined, elements: readonly ListElement[]) => ListElement[];

declare module '../../framework/injectables' {
  interface Injectables {
    /** Rejects an operation that repeats endlessly. All guards with the same key count together. */
    EndlessLoopPrevention: (options: {
      key: string;
      /** The maximum number of calls in a burst. */
      max?: number;
      /** A burst ends after this many milliseconds without a call. */
      timeout?: number;
    }) => <Result>(operation: () => Result) => Result | angular.IPromise<never>;
    /** Updates the open list or workspace after the connection was lost. Returns a function that stops this. */
    AutoSynchronizationLogic: (options: { list?: List; workspace?: Workspace }) => () => void;
    CollectionService: CollectionService;
    CollectionServiceSelectedEntries: CollectionServiceSelectedEntries;
    CollectionServiceFilteredEntries: CollectionServiceFilteredEntries;
    TavrinDisplayStringDomInterface: TavrinDisplayStringDomInterface;
    getTranslatedListViewModes: () => ListViewMode[];
    /** Excludes hidden fields. */
    listUserConfigFilter: FieldsOfView;
    listUserConfigWithHiddenFilter: FieldsOfView;
  }
}
