import type { ReadOnlyObservableValue as Observable, ObservableValue } from '../../binding/contracts';
import type { Access, FileRecord, List, ListElement, ListEntry, Uuid, Workspace } from '../../shared/records';
import type { TextId } from '../../shared/textIds';
import type { TaskData } from '../../shared/utils/entries/tasks';
import type { ActionParams } from '../../shell/contracts';
import type { DialogHandle } from '../../ui/contracts';

/** Undefined if the list lacks the field, as many lists do that were not created as a notebook. */
type RoleElement$ = Observable<ListElement | undefined>;
type CountPerEntry$ = Observable<ReadonlyMap<Uuid, number>>;
export type EntryValues = Record<`${string}_${string}`, unknown>;

export interface NotebookPermissions {
  workspace: { access?: Access };
  /** Without `access` the user can only read the list. */
  notesList: { access?: Access; updateListEntries: boolean; deprecateListEntries: boolean };
}

export interface QuilloryCurrentNotebookService {
  list$: Observable<List | null>;
  selectedWorkspace$: Observable<Workspace | null>;
  permissions$: Observable<NotebookPermissions>;
  directionOfWriting$: Observable<'ltr' | 'rtl'>;
  mayEdit(): boolean;
  /** Returns whether the user may delete blocks. Contributors may only write them. */
  mayDelete(): boolean;
  /** Makes the services of the edition use this list until the scope ends. */
  open(scope: angular.IScope, list: List): void;
  /** Calls `follow` for every notebook that is opened, with a scope that ends when the notebook is closed. */
  whileOpen(follow: (scope: angular.IScope, list: List) => void): void;
}

/** The pages, blocks and tasks of the open notebook. */
export interface QuilloryEntriesService {
  /** In outline order: every page is followed by its blocks, depth first. */
  connectedListEntries$: Observable<ListEntry[]>;
  connectedListEntriesByUuid$: Observable<ReadonlyMap<Uuid, ListEntry>>;
  connectedListEntriesAreLoading$: Observable<boolean>;
  hasLoadFailed$: Observable<boolean>;
  reload(): void;
  pages$: Observable<ListEntry[]>;
  descendentsPerEntry$: Observable<ReadonlyMap<Uuid, Uuid[]>>;

  listElements$: Observable<ListElement[]>;
  subentriesElement$: RoleElement$;
  primaryElement$: RoleElement$;
  selfReferencingElement$: RoleElement$;
  selfReferencingMirrorElement$: RoleElement$;
  taskElement$: RoleElement$;
  filesElement$: RoleElement$;
  diaryDateElement$: RoleElement$;
  contentVerifiedAtElement$: RoleElement$;

  taskList$: Observable<List | undefined>;
  taskListElements$: Observable<ListElement[]>;
  taskListEntriesByUuid$: Observable<ReadonlyMap<Uuid, ListEntry>>;
  taskListOpenTasksCount$: Observable<number>;
  taskData$: Observable<TaskData | null>;
  openTasksCountPerConnectedEntryIncludingDescendents$: CountPerEntry$;
  notificationCountPerEntry$: CountPerEntry$;
  notificationCountPerEntryIncludingDescendents$: CountPerEntry$;
  statusColorPerEntry$: Observable<ReadonlyMap<Uuid, string>>;

  find(uuid: Uuid | null | undefined): ListEntry | undefined;
  /** Returns the connected entries with these uuids, and leaves out all others. */
  findAll(uuids: readonly Uuid[] | null | undefined): ListEntry[];
  findPageByTitle(title: string): ListEntry | undefined;
  getText(entry: ListEntry): string;
  /** From the page down to the direct parent. */
  getParentUuids(entry: ListEntry): readonly Uuid[];
  getChildUuids(entry: ListEntry): readonly Uuid[];
  getDescendentUuids(entry: ListEntry): readonly Uuid[];
  /** Returns the entries whose texts refer to this one. */
  getReferrerUuids(entry: ListEntry): readonly Uuid[];
  getTaskUuids(entry: ListEntry): readonly Uuid[];
  /** Returns 0 for a page. */
  getDepth(entry: ListEntry): number;
  isListEntryAPage(entry: ListEntry | null | undefined): boolean;
  getPageForEntry(entry: ListEntry | null | undefined): ListEntry | null;
  getTaskTitle(task: ListEntry): string;
  isTaskDone(task: ListEntry): boolean;
}

export interface InTransaction {
  transactionId?: string;
}

/** Writes texts and blocks, and updates their reference values to match the references in their texts. */
export interface OutlineService {
  /** The texts that are being saved. */
  pendingTexts$: Observable<ReadonlyMap<Uuid, string>>;
  /** Resolves once the connected entries contain every text that was saved so far. */
  whenSaved(): Promise<void>;
  /** Returns the text, including one that is still being saved. */
  getLatestText(entry: ListEntry): string;
  /** Returns the text with the title of the task after each task reference. */
  getTextForEditing(entry: ListEntry): string;
  dispatch(action: ActionParams, transactionId?: string, formerValues?: EntryValues): PromiseLike<unknown>;
  updateEntryTitle(parameters: { listEntry: ListEntry; title: string } & InTransaction): Promise<void>;
  /** Resolves to false, and tells the user, if another page has that title. */
  updatePageTitle(parameters: { listEntry: ListEntry; title: string }): Promise<boolean>;
  /** Returns true, and tells the user, if another page has that title. */
  refuseDuplicateTitle(title: string, page?: ListEntry): boolean;
  /** Turns the first mention of the other entry into a reference. */
  replaceDisplayStringWithReference(parameters: { listEntry: ListEntry; listEntryToReference: ListEntry } & InTransaction): Promise<void>;
  /** The following three resolve with the uuid of the new entry. */
  createPage(parameters: { title?: string } & InTransaction): Promise<Uuid>;
  createTask(parameters: { title: string } & InTransaction): Promise<Uuid>;
  /** Without an anchor the block becomes the last child, with `null` the first one. */
  createBlock(parameters: { parentUuid: Uuid; beforeAnchorUuid?: Uuid | null; title?: string } & InTransaction): Promise<Uuid>;
  createBlocks(
    parameters: { parentUuid: Uuid; beforeAnchorUuid?: Uuid; lines: { text: string; depth: number }[] } & InTransaction,
  ): Promise<Uuid[]>;
  /** Moves an entry with its descendants to the place right after the anchor. */
  move(parameters: { listEntry: ListEntry; anchor: ListEntry | null; targetDepth: number } & InTransaction): Promise<void>;
}

export interface TitleOptions {
  listEntry: ListEntry;
  showPlaceholderForUntitled?: boolean;
  renderLinks?: boolean;
  renderMarkdown?: boolean;
  renderLatex?: boolean;
  highlightTerms?: readonly string[] | null;
}

export interface OutlineRenderService {
  /** Incremented when the code for formulas or syntax highlighting has loaded. */
  version$: Observable<number>;
  /** Returns sanitized HTML. */
  getHtmlTitleForListEntry(options: TitleOptions): string;
  getPlainDisplayStringForEntry(parameters: { entry: ListEntry }): string;
  /** Returns the title as plain text, or the placeholder of an untitled page. */
  getName(entry: ListEntry): string;
  /** Returns the path before a title, followed by a space, if the list shows paths. */
  getPathPrefix(entry: ListEntry): string;
  getHref(entry: ListEntry, options?: { absolute?: boolean }): string;
}

/** Operations on a whole page or block. */
export interface QuilloryPageService {
  openPage(entry: Pick<ListEntry, 'uuid'> & Partial<ListEntry>): void;
  openTask(task: ListEntry): void;
  toggleTask(task: ListEntry): Promise<void>;
  findOrCreateNewPage(): Promise<Uuid>;
  duplicatePage(parameters: { listEntry: ListEntry }): Promise<Uuid>;
  deprecateListEntry(parameters: { listId: number; uuid: Uuid } & InTransaction): Promise<void>;
  deprecateListEntries(parameters: { listId: number; listEntryUuids: Uuid[] }): Promise<void>;
  convertBlockToPage(parameters: { listEntry: ListEntry }): Promise<void>;
  convertBlockToTask(parameters: { listEntry: ListEntry }): Promise<void>;
  moveBlock(parameters: { listEntry: ListEntry }): Promise<void>;
}

export interface PageOrderBy {
  key: string;
  direction: 'asc' | 'desc';
}

export interface PageViewOption {
  id: 'pages' | 'rows';
}

export interface PageRow {
  listEntry: ListEntry;
  children: ListEntry[];
}

export interface PageColumn {
  /** "path" sorts by the order in the outline. */
  key: string;
  titleTranslateId: TextId;
  defaultOrderByDirection: PageOrderBy['direction'];
  getValue(row: PageRow): string | number;
  getText(row: PageRow): string;
}

export interface OutlineTableService {
  preferredPageViewMode$: ObservableValue<PageViewOption>;
  getPageViewOptions(): Record<PageViewOption['id'], PageViewOption>;
  buildOrderByObservable(parameters: { scope: angular.IScope; listId: number }): Observable<PageOrderBy>;
  setOrderByForList(parameters: { listId: number; orderBy: PageOrderBy }): void;
}

declare module '../../framework/injectables' {
  interface Injectables {
    QuilloryCurrentNotebookService: QuilloryCurrentNotebookService;
    QuilloryEntriesService: QuilloryEntriesService;
    QuilloryPageService: QuilloryPageService;
    OutlineService: OutlineService;
    OutlineRenderService: OutlineRenderService;
    OutlineTableService: OutlineTableService;
    QuilloryService: { getSortingColumnsForPages(parameters: { restrictColumnsForReadOnlyMode: boolean }): PageColumn[] };
    QuilloryDockedSidebarService: { addEntryToSidebar(uuid: Uuid): void };
    QuillorySearchService: { queryString$: ObservableValue<string>; termsToHighlight$: Observable<string[]> };
    QuilloryPageExpirationService: { verifyContentOfListEntries(parameters: { listEntryUuids: readonly Uuid[] }): Promise<void> };
    QuilloryExportService: { isExportSupported(): boolean };
    QuilloryMobileNavigationService: { previousEntry$: ObservableValue<ListEntry | null> };

    // The dialogs of the lazy module "tavrin.quillory.dialogs". Without an entry, they apply to the whole notebook.
    QuilloryPDFExportDialog: (parameters: { entry?: ListEntry | null }) => DialogHandle;
    QuilloryEntryMarkdownExportDialog: (parameters: { entry?: ListEntry | null }) => DialogHandle;
    QuilloryTasksDialog: (parameters: { entry?: ListEntry | null }) => DialogHandle;
    QuilloryCommentsDialog: (parameters: { entry: ListEntry }) => DialogHandle;
    QuilloryFavoritesDialog: (parameters: { entry?: ListEntry | null }) => DialogHandle;
    QuilloryFileUploadDialog: (parameters: { listEntry: ListEntry }) => DialogHandle<FileRecord>;
    /** Resolves with markdown. */
    QuilloryWordImportDialog: (parameters: { listEntry: ListEntry }) => DialogHandle<string>;
  }
}
