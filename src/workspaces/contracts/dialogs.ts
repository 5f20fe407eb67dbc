import type { ObservableValue, ReadOnlyObservableValue } from '../../binding/contracts';
import type {
  FilterTree,
  GalleryCategory,
  GalleryTemplate,
  List,
  User,
  Uuid,
  View,
  Workspace,
  WorkspaceWithLists,
} from '../../shared/records';
import type { DialogHandle } from '../../ui/contracts';

type Observable<Value> = ReadOnlyObservableValue<Value>;
/** If the edition replaces the dialog, it is loaded first. */
type ReplaceableDialog = DialogHandle | PromiseLike<DialogHandle>;

/** The tabs with which the dialog of a list can open. */
export interface ListDialogTabs {
  readonly settings: { id: 'settings' };
  readonly accesses: { id: 'accesses' };
  readonly customization: { id: 'customization' };
  readonly listElements: { id: 'listElements' };
  readonly apps: { id: 'apps' };
  readonly automations: { id: 'automations' };
}

/** The tabs with which the dialog of a workspace can open. */
export interface TavrinWorkspaceDialogTabs {
  readonly settings: { id: 'settings' };
  readonly members: { id: 'members' };
  readonly activities: { id: 'activities' };
  readonly lists: { id: 'lists' };
  readonly apps: { id: 'apps' };
}

/** The properties needed to show the lists of a workspace, or lists shared without one. */
export type ListsOfWorkspace = Pick<WorkspaceWithLists, 'id' | 'name' | 'lists'>;

interface SelectListDialogParameters {
  selectedList?: List | ObservableValue<List | null | undefined> | null;
  recentLists?: readonly List[] | Observable<readonly List[]>;
  /** By default, returns all workspaces of the live cache. */
  getWorkspacesWithLists?: () => readonly ListsOfWorkspace[] | PromiseLike<readonly ListsOfWorkspace[]>;
  /** Misspelt, but all callers use this name. */
  isListDiabled?: (list: List) => boolean;
  offerCreation?: boolean;
}

export interface TemplateParameters {
  template: GalleryTemplate;
  currentWorkspace?: Workspace | null;
  userJustLoggedInOrRegistered?: boolean;
}

/** Creates lists and workspaces from templates. Part of the lazy module "tavrin.templates". */
export interface TemplatesService {
  /** Stores a visitor's choice until they have signed in. */
  addTemplateToLocalStorage(template: GalleryTemplate): void;
  removeTemplateFromLocalStorage(): void;
  useTemplate(parameters: TemplateParameters): Promise<void>;
  useListTemplate(parameters: TemplateParameters): Promise<void>;
  cloneWorkspaceTemplate(parameters: TemplateParameters): Promise<void>;
  cloneListTemplate(parameters: { list: Pick<List, 'id' | 'name'>; workspaceId: number }): Promise<void>;
  /** Creates the templates that a visitor has selected before signing in. */
  createCachedTemplates(): Promise<void>;
}

declare module '../../framework/injectables' {
  interface Injectables {
    ListDialogTabs: ListDialogTabs;
    TavrinWorkspaceDialogTabs: TavrinWorkspaceDialogTabs;

    CreateWorkspaceDialog: (parameters?: { initialWorkspaceName?: string }) => DialogHandle<Workspace>;
    WorkspaceListsDialog: (parameters: { workspaceId: number; selectedListId?: number }) => DialogHandle;
    SelectWorkspaceViewDialog: (parameters: {
      workspace$: Observable<Workspace>;
      selectedView$?: Observable<Pick<View, 'uuid'> | null>;
      views$?: Observable<readonly View[]>;
      defaultBeforeAnchorUuid$?: Observable<Uuid | null>;
    }) => DialogHandle;

    // in the lazy module "tavrin.dialogs"
    WorkspaceDialog: (parameters: {
      workspace: Workspace;
      initialTab?: TavrinWorkspaceDialogTabs[keyof TavrinWorkspaceDialogTabs];
    }) => DialogHandle;
    WorkspaceSettingsDialog: (parameters: { workspace$: Observable<Workspace> }) => ReplaceableDialog;
    WorkspaceSettingsListsDialog: (parameters: { workspace$: Observable<Workspace> }) => DialogHandle;
    WorkspaceExportDialog: (parameters: { mode: string; workspace: Workspace; filter?: FilterTree }) => DialogHandle;
    SelectWorkspaceDialog: (parameters?: { workspaces?: readonly Workspace[]; initialWorkspace?: Workspace }) => DialogHandle<Workspace>;
    ChooseHowToCreateListDialog: (parameters: { workspace: Workspace }) => DialogHandle;
    CreateListDialog: (parameters?: {
      workspace?: Workspace | null;
      initialListName?: string;
      showWorkspaces?: boolean;
    }) => DialogHandle<List>;
    CloneListDialog: (parameters: {
      list?: List | null;
      isSingleCollectionTemplate?: boolean;
      isWorkspaceTemplate?: boolean;
      template?: GalleryTemplate;
      displayTemplateTitle?: boolean;
    }) => DialogHandle;
    SelectListDialog: (parameters?: SelectListDialogParameters) => DialogHandle<List>;
    ListContextMenuDialog: (parameters: { list: List; workspace?: Workspace | null }) => DialogHandle;
    ListDialog: (parameters: {
      list$: Observable<List>;
      workspace$?: Observable<Workspace | null | undefined>;
      initialTab?: string | null;
    }) => ReplaceableDialog;
    ListSettingsDialog: (parameters: { listId: number }) => ReplaceableDialog;
    ListArchiveDialog: (parameters: { list: List }) => DialogHandle;
    ListWebhooksDialog: (parameters: { list: List }) => DialogHandle;
    ListAppsDialog: (parameters: { list$: Observable<List> }) => DialogHandle;
    ListUsersDialog: (parameters: {
      list$: Observable<List>;
      workspace$?: Observable<Workspace | null | undefined>;
      users$: Observable<User[]>;
      listIsVisibleInWorkspace$?: Observable<boolean>;
    }) => DialogHandle;

    /** In the lazy module "tavrin.corvano.dialogs". */
    CorvanoCreateDashboardViewDialog: (parameters: { workspace: Workspace }) => DialogHandle<{ view: View }>;

    // in the lazy module "tavrin.templates"
    TemplatesService: TemplatesService;
    TemplatesDialog: (parameters: {
      templates: GalleryTemplate[];
      categories: GalleryCategory[];
      currentWorkspace?: Workspace | null;
    }) => DialogHandle;
    TemplatesCategoryDialog: (parameters: { category?: GalleryCategory; templates: GalleryTemplate[] }) => DialogHandle | null;
    TemplatesDetailsDialog: (parameters: {
      template?: GalleryTemplate;
      categories: GalleryCategory[];
      currentWorkspace?: Workspace | null;
    }) => DialogHandle | null;
  }
}
