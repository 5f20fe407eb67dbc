/** The contracts of the importers: what other areas may use. */
import type { List, TodoImportGroup, TrelloImportData, Uuid, Workspace } from '../shared/records';
import type { DialogHandle } from '../ui/contracts';

export interface ListImporter {
  id: string;
  name: string;
  iconClassNames: string;
  sortOrder: number;
  /** The importer needs no workspace to import into. */
  skipWorkspaceSelection?: boolean;
  getDialogFactory(): (parameters: { workspace: Workspace }) => DialogHandle | PromiseLike<DialogHandle | null>;
}

export type ListImporterKey = 'TRELLO' | 'WUNDERLIST' | 'ASANA' | 'MS_TODO' | 'CALENDAR_SYNC' | 'CSV';

export type TrelloBoard = TrelloImportData['boards'][number] & { existingLists: TrelloImportData['existingListsByBoardId'][string] };

export interface TrelloService {
  checkTrelloToken(): PromiseLike<boolean>;
  /** Resolves once the new token is stored. */
  openTrelloPopup(): PromiseLike<unknown>;
  /** Reports a failure itself, and then resolves with nothing. */
  getTrelloBoards(): PromiseLike<TrelloBoard[] | undefined>;
  /** Reports a failure, and rejects. */
  importTrello(workspaceAllId: number | string, boards: readonly TrelloBoard[]): PromiseLike<unknown>;
}

export interface AsanaProject {
  gid: string;
  name: string;
}

export interface AsanaWorkspace {
  gid: string;
  name: string;
  projects: AsanaProject[];
}

export interface AsanaService {
  checkAsanaToken(): PromiseLike<boolean>;
  /** Resolves with the new token once it is stored. */
  openAsanaPopup(): PromiseLike<string>;
  /** Those with projects. Reports a failure, and rejects. */
  getAsanaWorkspaces(): PromiseLike<AsanaWorkspace[]>;
  importAsana(parameters: {
    asanaProjects: readonly { gid: string; uuid: Uuid }[];
    workspaceShortId?: string | null;
  }): PromiseLike<unknown>;
}

interface TodoImport {
  token: string;
  includeCompletedTasks: boolean;
}

/** The first two report a failure, and reject; the imports only reject. */
export interface MSTodoService {
  getAccessToken(): PromiseLike<string>;
  getImportData(parameters: { token: string }): PromiseLike<TodoImportGroup[]>;
  importFolders(parameters: TodoImport & { workspaceShortId: string; folders: readonly { id: string; uuid: Uuid }[] }): PromiseLike<List[]>;
  importGroups(parameters: TodoImport & { groups: readonly (TodoImportGroup & { uuid: Uuid })[] }): PromiseLike<Workspace[]>;
}

/** Null when the edition or the device does not offer the importer. */
type ImporterDialog = (parameters?: { workspace?: Workspace | null }) => DialogHandle | null;
type WorkspaceImporterDialog = (parameters: { workspace: Workspace }) => DialogHandle | null;

declare module '../framework/injectables' {
  interface Injectables {
    // of the lazy module "tavrin.dialogs"
    /** Those that the running edition offers on this device. */
    TavrinListImporters: Partial<Record<ListImporterKey, ListImporter>>;
    /** Shows a toast that counts the lists until the server has filled them all. */
    showSpinnerForListImport: (parameters: { title: string; uuidsToWaitFor: readonly Uuid[] }) => void;
    TrelloService: TrelloService;
    AsanaService: AsanaService;
    MSTodoService: MSTodoService;

    ListImportDialog: (parameters?: { workspace?: Workspace | null }) => DialogHandle;
    /** For those who brought tasks into the general edition. */
    PitchPemmoAppDialog: () => DialogHandle;
    CreateListFromTrelloDialog: WorkspaceImporterDialog;
    CreateListFromAsanaDialog: WorkspaceImporterDialog;
    MSTodoImportDialog: ImporterDialog;
    WunderlistImportDialog: ImporterDialog;
    CreateListFromCsvDialog: WorkspaceImporterDialog;
    CreateListFromCalendarSyncDialog: (parameters: {
      workspace: Workspace;
      onCreationComplete: (result: { list: List }) => unknown;
      onCancel: () => unknown;
    }) => DialogHandle<List> | null;
    CSVEntriesImportDialog: (parameters: { listId: number }) => DialogHandle;
  }
}
