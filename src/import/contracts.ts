/** The contracts of the importers, for use by other areas. */
import type { List, TodoImportGroup, TrelloImportData, Uuid, Workspace } from '../shared/records';
import type { DialogHandle } from '../ui/contracts';

export interface ListImporter {
  id: string;
  name: string;
  iconClassNames: string;
  sortOrder: number;
  /** True if the importer needs no target workspace. */
  skipWorkspaceSelection?: boolean;
  getDialogFactory(): (parameters: { workspace: Workspace }) => DialogHandle | PromiseLike<DialogHandle | null>;
}

export type ListImporterKey = 'TRELLO' | 'WUNDERLIST' | 'ASANA' | 'MS_TODO' | 'CALENDAR_SYNC' | 'CSV';

export type TrelloBoard = TrelloImportData['boards'][number] & { existingLists: TrelloImportData['existingListsByBoardId'][string] };

export interface TrelloService {
  checkTrelloToken(): PromiseLike<boolean>;
  /** Resolves once the new token is stored. */
  openTrelloPopup(): PromiseLike<unknown>;
  /** Reports a failure itself, and resolves with nothing. */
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
  /** Returns the workspaces that contain projects. Reports a failure, and rejects. */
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

/** The first two functions report a failure and reject. The imports only reject. */
export interface MSTodoService {
  getAccessToken(): PromiseLike<string>;
  getImportData(parameters: { token: string }): PromiseLike<TodoImportGroup[]>;
  importFolders(parameters: TodoImport & { workspaceShortId: string; folders: readonly { id: string; uuid: Uuid }[] }): PromiseLike<List[]>;
  importGroups(parameters: TodoImport & { groups: readonly (TodoImportGroup & { uuid: Uuid })[] }): PromiseLike<Workspace[]>;
}

/** Returns null if the importer is not available in this edition or on this device. */
type ImporterDialog = (parameters?: { workspace?: Workspace | null }) => DialogHandle | null;
type WorkspaceImporterDialog = (parameters: { workspace: Workspace }) => DialogHandle | null;

declare module '../framework/injectables' {
  interface Injectables {
    // in the lazy module "tavrin.dialogs"
    /** The importers that are available in this edition and on this device. */
    TavrinListImporters: Partial<Record<ListImporterKey, ListImporter>>;
    /** Shows a toast with the number of finished lists until the server has imported all of them. */
    showSpinnerForListImport: (parameters: { title: string; uuidsToWaitFor: readonly Uuid[] }) => void;
    TrelloService: TrelloService;
    AsanaService: AsanaService;
    MSTodoService: MSTodoService;

    ListImportDialog: (parameters?: { workspace?: Workspace | null }) => DialogHandle;
    /** Shown to users who have imported tasks into the general edition. */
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
