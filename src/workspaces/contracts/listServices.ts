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

/** Makes fields of a list. */
export interface ListElementGenerator {
  /** A new field with a name of its own, unless the user typed one. Nothing is sent. */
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
  /** The list's first field of that category; it is created when there is none and the user may. */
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
  /** The lists that the user opened last, the latest first. */
  recentLists$: ReadOnlyObservableValue<List[]>;
  /** From so many lists on recent ones are shown. */
  getMinNumberOfLists(): number;
  setMostRecentList(parameters: { list: Pick<List, 'shortId'> }): angular.IPromise<unknown>;
}

/** What a user does with a whole list; asks first. */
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

/** What the user chose in the dialog that changes one value of many entries. */
export interface SetValueResult {
  listElement: ListElement;
  mode: BulkOperationMode;
  value: any;
  replaceWith?: any;
}

/** Changes of many entries at once: the named ones, or with the "all" flag every entry of the filter except the named ones. */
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
    valueToSet: any;
    valueToReplace?: any;
    useSelection?: boolean;
  }): angular.IPromise<any>;
  openModalAndSetValues(parameters: {
    filter: FilterOrTree;
    listEntriesFilteredTotal: number;
    availableListElementsInDialog: readonly ListElement[];
    selectedListElementInDialog?: ListElement;
    list: List;
    elementcategories: readonly ElementCategory[];
    useSelection?: boolean;
  }): angular.IPromise<any>;
  /** For the selection of the list page. */
  openBulkActionModalForSelectedEntries(listElement?: ListElement): angular.IPromise<any>;
  deprecateSelectedListEntries(): angular.IPromise<any>;
  deprecateListEntriesViaFilter(parameters: {
    list: List;
    listElements: readonly ListElement[];
    listEntryUuids: readonly Uuid[];
    shouldDeleteAll: boolean;
    filter: FilterOrTree;
  }): angular.IPromise<any>;
  deleteListEntriesViaFilter(parameters: {
    list: List;
    listEntryUuids: readonly Uuid[];
    shouldDeleteAll: boolean;
    filter: FilterOrTree;
    count: number;
  }): angular.IPromise<any>;
  restoreListEntriesViaFilter(parameters: {
    list: List;
    listEntryUuids: readonly Uuid[];
    shouldRestoreAll: boolean;
    filter: FilterOrTree;
    count: number;
  }): angular.IPromise<any>;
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
  /** Instead of loading them. */
  listEntries?: ListEntry[];
}

export interface ListExportService {
  exportAsPdf(options: ListPdfOptions): angular.IPromise<Blob>;
}

/** By the name of the category: the value of an entry as text, empty without a value. Some categories have none. */
export type ElementsTextTemplates = {
  readonly [category: string]:
    | ((parameters: { element: ListElement; listEntry: ListEntry; options?: { includeRichText?: boolean } }) => string)
    | undefined;
};

/** The logic of a workspace's members button. */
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
    /** Lists of the home screen can be dragged until the instance is destroyed. `onRevert` draws them where they were. */
    makeListDragging: (parameters: { onRevert: () => void }) => Drake;
  }
}

/** A group's title, or an entry. Only entries of task lists have `isDone`. */
export type PdfRow = { groupTitle: string } | { title: string; isDone?: boolean; fieldLines: string[] };

declare module '../../framework/injectables' {
  interface Injectables {
    /** Of the lazy module "tavrin.list.export". Its fonts load while the rows do. */
    makeRowsPdf: (options: { title: string; rows: PromiseLike<readonly PdfRow[]> }) => Promise<Blob>;
  }
}
