import type { ReadOnlyObservableValue, Unsubscribe } from '../../binding/contracts';
import type {
  AppType,
  ElementCategory,
  FilterTree,
  List,
  ListElement,
  ListEntry,
  OrderTerm,
  User,
  Uuid,
  Workspace,
} from '../../shared/records';
import type { DialogHandle, Drake } from '../../ui/contracts';

type ListOfWorkspace = Pick<List, 'id' | 'workspaceId'>;
type GetOrCreateElement = (parameters: {
  list: ListOfWorkspace;
  elementcategories: readonly ElementCategory[];
}) => angular.IPromise<ListElement>;

/** A field that is not stored yet. */
export type NewListElement = Pick<
  ListElement,
  'uuid' | 'elementcategory' | 'name' | 'deprecated_at' | 'isPrimary' | 'businessData' | 'elementData'
> &
  Partial<Pick<ListElement, 'listId' | 'description'>>;

/** Creates fields of a list. */
export interface ListElementGenerator {
  /** Returns a new field with a unique name, unless the user has typed one. Sends nothing to the server. */
  createListElementFor(parameters: {
    elementcategory: ElementCategory;
    listElements: readonly ListElement[];
    name?: string | null;
    description?: string | null;
    listId?: number | null;
    listElementUuid?: Uuid;
  }): NewListElement;
  /** Changes the given field and returns it. */
  setDefaultValuesOfListElementForEC<Element extends Partial<ListElement>>(element: Element, elementcategory: ElementCategory): Element;
  /** Returns the list's first field of that category. Creates one if there is none and the user has the right to. */
  getOrCreateFileElementForList: GetOrCreateElement;
  getOrCreateCategoriesElementForList: GetOrCreateElement;
  getOrCreatePersonElementForList: GetOrCreateElement;
  getOrCreateDateElementForList: GetOrCreateElement;
  getOrCreateSubentriesElementForList: GetOrCreateElement;
}

/** Marks lists as new until the user opens them. */
export interface TavrinNewListsService {
  /** Called once, when the client starts. */
  init(): void;
  isListNew(list: Pick<List, 'shortId'> | null | undefined): boolean;
  onChange(callback: () => void): Unsubscribe;
}

export interface TavrinRecentListsService {
  /** The lists that the user has opened, most recent first. */
  recentLists$: ReadOnlyObservableValue<List[]>;
  /** Returns the number of lists from which on recent lists are shown. */
  getMinNumberOfLists(): number;
  setMostRecentList(parameters: { list: Pick<List, 'shortId'> }): angular.IPromise<unknown>;
}

/** Actions on a whole list. They ask the user for confirmation. */
export interface ListActionsService {
  deprecateList(list: List): angular.IPromise<unknown>;
  deleteList(list: List): angular.IPromise<unknown>;
  removeListFromApp(parameters: { list: List; app: { type: AppType } }): angular.IPromise<unknown>;
  transferListResourceTagsOwnership(parameters: { list: List; app: { type: AppType } }): angular.IPromise<unknown>;
  sendAsEmail(parameters: { list: List; filterTree: FilterTree | null }): angular.IPromise<unknown>;
  print(parameters: { list: List; filterTree: FilterTree | null }): angular.IPromise<unknown>;
}

export interface BulkOperationModi {
  readonly set: 'set';
  readonly add: 'add';
  readonly remove: 'remove';
  readonly replace: 'replace';
}
type BulkOperationMode = keyof BulkOperationModi;

/** A filter tree, or the filter object of a list page. */
export type FilterOrTree = FilterTree | { buildFilterCriteria(): FilterTree };

/** The result of the dialog that changes one value of many entries. */
export interface SetValueResult {
  listElement: ListElement;
  mode: BulkOperationMode;
  value: unknown;
  replaceWith?: unknown;
}

/** Changes many entries at once: the given ones, or with the "all" flag all entries that match the filter except the given ones. */
export interface BulkOperationService {
  openSetValueDialog(parameters: {
    list?: List;
    listElements: readonly ListElement[];
    selectedListElement?: ListElement;
    filteredItemCount: number;
    numberOfSelectedListEntries: number;
  }): angular.IPromise<SetValueResult>;
  setValuesOfListEntriesViaFilter(parameters: {
    filter: FilterOrTree;
    returnLimit?: number;
    bulkOperationMode: BulkOperationMode;
    list: List;
    listElement: ListElement;
    valueToSet: unknown;
    valueToReplace?: unknown;
    useSelection?: boolean;
    /** Entries that stay as they are. With `useSelection`, the selection knows them. */
    leftOut?: readonly Uuid[];
  }): angular.IPromise<unknown>;
  openModalAndSetValues(parameters: {
    filter: FilterOrTree;
    listEntriesFilteredTotal: number;
    availableListElementsInDialog: readonly ListElement[];
    selectedListElementInDialog?: ListElement;
    list: List;
    elementcategories: readonly ElementCategory[];
    useSelection?: boolean;
  }): angular.IPromise<unknown>;
  /** Applies to the selection of the list page. */
  openBulkActionModalForSelectedEntries(listElement?: ListElement): angular.IPromise<unknown>;
  deprecateSelectedListEntries(): angular.IPromise<unknown>;
  deprecateListEntriesViaFilter(parameters: {
    list: List;
    listElements: readonly ListElement[];
    listEntryUuids: readonly Uuid[];
    shouldDeleteAll: boolean;
    filter: FilterOrTree;
  }): angular.IPromise<unknown>;
  deleteListEntries(parameters: { list: List; listEntryUuids: readonly Uuid[] }): angular.IPromise<unknown>;
  restoreListEntries(parameters: { list: List; listEntryUuids: readonly Uuid[] }): angular.IPromise<unknown>;
}

export interface ListPdfOptions {
  listId: number;
  includeChecklists?: boolean;
  includeComments?: boolean;
  includeRichText?: boolean;
  elementOrder?: Uuid[];
  hiddenElements?: Uuid[];
  includeDeprecatedEntries?: boolean;
  filter?: FilterTree;
  orderBy?: OrderTerm[] | null;
  /** Uses these entries instead of loading them. */
  listEntries?: ListEntry[];
}

export interface ListExportService {
  exportAsPdf(options: ListPdfOptions): angular.IPromise<Blob>;
}

/** Functions that return the value of an entry as text, keyed by the name of the category. Some categories have none. */
export type ElementsTextTemplates = {
  readonly [category: string]:
    | ((parameters: { element: ListElement; listEntry: ListEntry; options?: { includeRichText?: boolean } }) => string)
    | undefined;
};

/** Provides the data for the members button of a workspace. */
export type WorkspaceUsersDialogToggleLogic = (
  scope: angular.IScope,
  workspace$: ReadOnlyObservableValue<Workspace | null | undefined>,
) => {
  getWorkspaceUsersDialog(): angular.IPromise<DialogHandle | null>;
  workspaceUsers$: ReadOnlyObservableValue<User[]>;
  dropdownToggleText$: ReadOnlyObservableValue<string>;
};

declare module '../../framework/injectables' {
  interface Injectables {
    ListElementGenerator: ListElementGenerator;
    TavrinNewListsService: TavrinNewListsService;
    TavrinRecentListsService: TavrinRecentListsService;
    ListActionsService: ListActionsService;
    BulkOperationModi: BulkOperationModi;
    BulkOperationService: BulkOperationService;
    ListExportService: ListExportService;
    ElementsTextTemplates: ElementsTextTemplates;
    WorkspaceUsersDialogToggleLogic: WorkspaceUsersDialogToggleLogic;
    /** Lets the user drag lists on the home screen until the instance is destroyed. `onRevert` redraws them in their old places. */
    makeListDragging: (parameters: { onRevert: () => void }) => Drake;
  }
}

/** The title of a group, or an entry. `isDone` is only set for entries of task lists. */
export type PdfRow = { groupTitle: string } | { title: string; isDone?: boolean; fieldLines: string[] };

declare module '../../framework/injectables' {
  interface Injectables {
    /** In the lazy module "tavrin.list.export". Loads the fonts and the rows at the same time. */
    makeRowsPdf: (options: { title: string; rows: PromiseLike<readonly PdfRow[]>; layout?: 'normal' | 'compact' }) => Promise<Blob>;
  }
}
