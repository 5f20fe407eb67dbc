import type { Unsubscribe } from '../../binding/contracts';
import type { ElementCategory, List, ListElement, ListEntry, NewEntry, Uuid, ViewType, Workspace } from '../../shared/records';
import type { ViewModel } from '../../workspaces/contracts';
import type { ListFilter } from './filters';

interface DisplayStringOptions {
  list?: Partial<List> | null;
  maxLength?: number;
  /** True by default. */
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
  /** Null when the active filter belongs to another list. */
  getFilterFor(parameters: { listId: number }): ListFilter | null;
  getSavedFilters(): ListFilter[];
  setSavedFilters(filters: ListFilter[] | null): void;
  setCollectionLoadingTo(isLoading: boolean): void;
  isCollectionLoading(): boolean;
  countEntries(): number;
  /** False until the list's entries have been counted: the numbers are those of another list, or none. */
  areEntriesCounted(): boolean;
  setEntriesCount(count: number): void;
  countFilteredEntries(): number;
  setFilteredEntriesCount(count: number): void;
  /** In the order in which the view shows them. */
  getVisibleEntries(): ListEntry[];
  /**
   * `skipped` entries stand before them in the view, and are not loaded. A view that holds little of what is out of sight gives
   * a function, which is called whenever they are asked for.
   */
  setVisibleEntries(entries: ListEntry[] | (() => ListEntry[]), skipped?: number): void;
  countVisibleEntries(): number;
  /** Among all entries of the view, also the skipped ones. */
  indexOfEntry(entry: Pick<ListEntry, 'id'> | null | undefined): number;
  getNextEntry(entry: Pick<ListEntry, 'id'> | null | undefined): ListEntry | null;
  getPreviousEntry(entry: Pick<ListEntry, 'id'> | null | undefined): ListEntry | null;

  onSelectedListChanged(callback: () => void): Unsubscribe;
  /** Also on changes of the view itself. */
  onSelectedViewChanged(callback: (view: ViewModel | null) => void): Unsubscribe;
  /** Also on changes of the filter itself. */
  onSelectedFilterChanged(callback: (filter: ListFilter | null) => void): Unsubscribe;
  onSavedFiltersChanged(callback: () => void): Unsubscribe;
  onSelectedListElementsChanged(callback: () => void): Unsubscribe;
  onCollectionIsLoadingChanged(callback: () => void): Unsubscribe;
  onEntryCountsChanged(callback: () => void): Unsubscribe;
  onVisibleEntriesChanged(callback: () => void): Unsubscribe;

  /** The fields that hold a value in the entry. */
  getNonEmptyElements(
    elements: readonly ListElement[],
    entry: ListEntry,
    options?: { requireTimeForDate?: boolean; checkReferencesForSubentries?: boolean },
  ): ListElement[];
  getIconClassNamesForElementcategory(elementcategory: Pick<ElementCategory, 'name'> | null | undefined): string;
  getIconClassNamesForListElement(element: Pick<ListElement, 'elementcategory'> | null | undefined): string;
  /** An entry without a title is called by its list's word for an entry and its id. */
  getDisplayStringContainer(
    displayString: string | null | undefined,
    entryId: number | null | undefined,
    options?: DisplayStringOptions,
  ): { displayString: string; isDefault: boolean };
  getDisplayString(parameters: { listEntry: Pick<ListEntry, 'displayString' | 'id'> } & DisplayStringOptions): string;
  /** The values of a typed title; "#name" sets a category. */
  getListEntryUpdateOrCreateParams(parameters: {
    text: string;
    list: List;
    listElements: readonly ListElement[];
    listEntry?: ListEntry | null;
  }): Partial<ListEntry>;
  createEntryForList(
    parameters: { list: List; listElements: readonly ListElement[] },
    initialValues?: Partial<NewEntry>,
  ): angular.IPromise<any>;
  createEntry(append?: boolean, initialValues?: Partial<NewEntry>): angular.IPromise<any>;
}

type OfList = { listId: number | string; deprecatedEntries?: boolean };
type OfEntry = { listId: number | string; listEntryUuid: Uuid; isDeprecated?: boolean };

/** The selected entries and fields of every list. With select-all on, the named entries are those left out. */
export interface CollectionServiceSelectedEntries {
  onChange(callback: () => void): Unsubscribe;
  resetSelection(parameters: OfList): void;
  reverseSelection(parameters: OfList): void;
  replaceSelection(parameters: OfList & { selectedUuids: readonly Uuid[] }): void;
  /** Drops the selections of all lists first. */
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

/** Tells the user when entries that he changed or added are hidden by the filter. */
export interface CollectionServiceFilteredEntries {
  changedListEntriesDontMatchFilter(parameters: { listEntries: readonly ListEntry[]; list: List }): void;
  addedListEntriesDontMatchFilter(parameters: { listEntries: readonly ListEntry[]; list: List }): void;
}

export interface TavrinDisplayStringDomInterface {
  readonly classes: { readonly displayString: 'tavrin-displaystring'; readonly displayStringDefault: 'tavrin-displaystring-default' };
}

/** One way of showing a list. */
export interface ListViewMode {
  type: ViewType;
  defaultName: string;
  iconClassNames: string;
  isSupported: boolean;
  description?: string;
  showFilter?: boolean;
  [key: string]: any;
}

/** The AngularJS filter that gives a view's fields in the order in which they are shown. */
export type FieldsOfView = (view: ViewModel | null | undefined, elements: readonly ListElement[]) => ListElement[];

declare module '../../framework/injectables' {
  interface Injectables {
    /** Refuses an operation that repeats itself without end; guards of the same key count together. */
    EndlessLoopPrevention: (options: {
      key: string;
      /** Runs in one burst. */
      max?: number;
      /** Milliseconds of quiet that end the burst. */
      timeout?: number;
    }) => <Result>(operation: () => Result) => Result | angular.IPromise<never>;
    /** Keeps the open list or workspace current after the connection was lost. Returns the function that ends it. */
    AutoSynchronizationLogic: (options: { list?: List; workspace?: Workspace }) => () => void;
    CollectionService: CollectionService;
    CollectionServiceSelectedEntries: CollectionServiceSelectedEntries;
    CollectionServiceFilteredEntries: CollectionServiceFilteredEntries;
    TavrinDisplayStringDomInterface: TavrinDisplayStringDomInterface;
    getTranslatedListViewModes: () => ListViewMode[];
    /** Without hidden fields. */
    listUserConfigFilter: FieldsOfView;
    listUserConfigWithHiddenFilter: FieldsOfView;
  }
}
