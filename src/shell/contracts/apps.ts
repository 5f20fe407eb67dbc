import type { Transition } from '@uirouter/angularjs';
import type { ChatInput, NotificationService } from '../../activity/contracts';
import type { AutomationSuggestion } from '../../automations/contracts';
import type { ReadOnlyObservableValue } from '../../binding/contracts';
import type { VirtualElement, VirtualElementsService } from '../../collection/contracts';
import type {
  Activity,
  ElementCategory,
  FilterTerm,
  List,
  ListElement,
  ListEntry,
  Notification,
  User,
  View,
  ViewType,
  Workspace,
  WorkspaceWithLists,
} from '../../shared/records';
import type { DialogHandle, DockSettingsMap } from '../../ui/contracts';
import type { ViewModel } from '../../workspaces/contracts';
import type { OpenerOf } from './lazyLoad';

export type NavigationUserView =
  `USER_${'TODAY' | 'AGENDA' | 'ALL' | 'DONE' | 'WIDGETS' | 'KANBAN' | 'GROUPED_BAR_CHART' | 'GROUPED_PIE_CHART' | 'RESOURCE_PLANNING'}`;

/** Flags that differ between the editions. Read them with `appConfig.get`. Keys are literal strings, including those with dots. */
export interface AppFlags {
  offlineFirst: boolean;
  allEntriesAreTasks: boolean;
  hasMobileAppLandingPage: boolean;
  /** The state to which signed-out users are redirected from the home screen. */
  defaultState: string;
  translationTransformer:
    | ((request: {
        translationId: string;
        interpolateParams?: Record<string, unknown>;
        context?: unknown;
      }) => string | { translateId?: string; interpolateParams?: Record<string, unknown> })
    | null;
  trackEventsAPIUrlPath: string | null;
  offerSwitchingApps: boolean;
  /** The views over many lists to which the navigation and the sidebar link, in this order. */
  navigationUserViews: readonly NavigationUserView[];
  getSyncOptionsForList: (params: { list: List }) => object;
  getSyncOptionsForWorkspace: (params: { workspace: Workspace }) => object;

  supportsListSubscriptions: boolean;
  supportsListEntrySubscriptions: boolean;
  supportsPrivateListViews: boolean;
  supportsListFilters: boolean;
  supportsSavingFiltersInListViews: boolean;
  supportsListEntryBulkActions: boolean;
  supportsMSTeamsIntegration: boolean;
  supportsMovingEntriesBetweenLists: boolean;
  supportsInvitingNewUsers: boolean;
  supportsPasswordAccesses: boolean;
  supportsDashboards: boolean;
  supportsCreatingCustomElements: boolean;
  supportsAutomations: boolean;
  supportsListCSVPrint: boolean;
  supportsGlobalSearchShortcut: boolean;
  supportsGlobalAddEntryShortcut: boolean;
  supportsDesktopWorkspaceListsMenu: boolean;
  'supportsListAddon.tasks': boolean;
  'supportsListAddon.themes': boolean;
  'supportsListAddon.calendarSync': boolean;
  'supportsListAddon.iCalLink': boolean;
  'supportsListAddon.colorfulEntries': boolean;
  'supportsListAddon.emailToList': boolean;

  isListViewTypeSupported: (viewType: ViewType) => boolean;
  supportsListImporter: (importer: { id: string }) => boolean;
  canListBeCloned: (params: { list: List }) => boolean;
  canListBeDeprecated: (params: { list: List }) => boolean;
  canListElementBeDeprecated: (params: { listElement: ListElement }) => boolean;
  useDialogForCreationOfEntriesInList: (params: { list: List }) => boolean;
  isWorkspaceDashboard: (workspace: Workspace) => boolean;
  isWorkspaceFolder: (workspace: Workspace) => boolean;
  'VirtualElementsService.offerToOrderByVirtualElement': (virtualElement: VirtualElement) => boolean;
  'tavrinUiBadge.getCustomSplitElements': (params: { list: List; listEntry: ListEntry }) => ListElement[];

  'tavrinUiBadge.splitElementsFilter': ((params: { list: List; listElement: ListElement; listEntry: ListEntry }) => boolean) | null;
  'GlobalAddEntryDialog.templateUrl': string | null;
  'EntryDetailsDialog.collapsed': boolean;
  'EntryDetailsDialog.scrollDownInitially': boolean;
  'TavrinUiDialogService.defaultDockSettings': DockSettingsMap;
  'TavrinUiDialogService.dockSettingsMiddleware': <Settings>(settings: Settings) => Settings;
  'WorkspaceDialog.showLists': boolean;
  'CreateWorkspaceDialog.workspaceIconClassNames': string;
  'ShortcutService.transformShortcutScopes': <Scopes>(scopes: Scopes) => Scopes;
  showActivitiesInWorkspaceDialog: boolean;
  'TavrinUiFilePreviewDialog.renderEntryAsBadge': boolean;
  'LoginAndRegisterDialog.showThirdPartyOptions': boolean;
  'LoginDialog.showRegisterButton': boolean;
  'tavrinHomeScreenWorkspaceLists.showCreateListButton': boolean;
  'InviteToOrganizationResourceDialog.offerListAccesses': boolean;
  'SelectedOrganizationService.isEnabled': boolean;

  supportsCustomEntryNames: boolean;
  supportsDefaultListView: boolean;
  supportsPrivateLists: boolean;
  supportsWebhooks: boolean;
  supportsEditingElements: boolean;
  supportsListNotificationsDialog: boolean;
  supportsNewsletter: boolean;
  supportsListCSVExport: boolean;
  supportsSimpleExport: boolean;
  supportsWorkspaceJSONExport: boolean;
  supportsListJSONExport: boolean;
  supportsPublicListAccess: boolean;
  supportsOtherUsersInUserAssignmentsView: boolean;
  canListBeRenamed: (params: { list: List }) => boolean;
  canListHaveCustomIcon: (params: { list: List }) => boolean;
  canListBeMoved: (params: { list: List }) => boolean;
  canWorkspaceHaveCustomIcon: (params: { workspace: Workspace }) => boolean;
  showActivitiesInListDialog: boolean;
  'UsernavigationDirective.showBookDemoButton': boolean;
  'OrganizationAppUsersDialog.showInviteToOrganizationResourceDialog': boolean;
}

/** Content that another app on the phone has shared. */
export interface SharedContent {
  items: ({ text: string } | { uri: string; name: string; type: string })[];
}

/**
 * Dialogs, functions and values that an edition may replace. `appConfig.getInContext` returns the result, or null if the edition has
 * none.
 */
export interface ContextGetters {
  WelcomeDialog: OpenerOf<'FendraWelcomeDialog'>;
  NavigationDialog: OpenerOf<'NavigationDialog'>;
  ChooseHowToCreateListDialog: OpenerOf<'ChooseHowToCreateListDialog'>;
  EntryDetailsDialog: OpenerOf<'EntryDetailsDialog'>;
  HelpDialog: OpenerOf<'FendraHelpDialog'>;
  MSTeamsTabConfigDialog: OpenerOf<'MSTeamsTabConfigDialog'>;
  NotificationSettingsDialog: OpenerOf<'NotificationSettingsDialog'>;
  GlobalAddEntryDialog: OpenerOf<'GlobalAddEntryDialog'>;
  OwnershipTransferBeforeUninstallingAppDialog: OpenerOf<'OwnershipTransferBeforeUninstallingAppDialog'>;
  WorkspaceSettingsDialog: OpenerOf<'WorkspaceSettingsDialog'>;
  WorkspaceAppsDialog: (parameters: { workspace$: ReadOnlyObservableValue<Workspace> }) => angular.IPromise<DialogHandle>;
  ShortcutsDialog: OpenerOf<'ShortcutsDialog'>;
  ListDialog: OpenerOf<'ListDialog'>;
  ListSettingsDialog: OpenerOf<'ListSettingsDialog'>;
  PublishListDialog: OpenerOf<'PublishListDialog'>;
  IntegrateWorkspaceIntoAppDialog: OpenerOf<'IntegrateWorkspaceIntoAppDialog'>;
  IntegrateListIntoAppDialog: OpenerOf<'IntegrateListIntoAppDialog'>;
  SelectListDialog: OpenerOf<'SelectListDialog'>;

  'ListSettingsDialog.showFormViewSelection': boolean;
  canListBeShared: boolean;
  getAutomationSuggestionsForList: (params: { listId: number }) => AutomationSuggestion[];
  'TaskDetailsDialog.showAssignmentsControl': boolean;
  transformWorkspacesWithLists: WorkspaceWithLists[] | PromiseLike<WorkspaceWithLists[]>;
  transformListElementsForSimpleListExport: ListElement[];
  loadPreferredListViewParams: { viewType: string; autoCreatePreferredViewType: boolean; similarViewAllId?: string | number | null };
  getListViewSettings: View['settings'];
  additionalFilterTerms: FilterTerm[];
  isElementMappingPerfect: boolean;
  notificationClickHandler: NotificationService['openNotification'];
  foregroundPushNotificationHandler: (params: { notification: Notification }) => unknown;
  mobileShareHandler: (shared: SharedContent) => unknown;
  getAnimationParamsForStateTransitionOnMobilePhone: (transition: Transition) => { slide: 'in' | 'out' } | null;
  'tavrinChatContent.convertCommentToTaskLogic': (comment: Activity) => unknown;
  'tavrinChatContent.openPrivateChat': (comment: Activity) => unknown;
  'BackgroundsService.transparentByDefault': boolean;
  getEntryInterpolateParamsForList: (list?: List | null) => EntryWords;
  getWorkspaceInterpolateParams: (workspace?: Workspace | null) => Record<string, unknown>;
  getCreateEntryDialogForList: angular.IPromise<DialogHandle<ListEntry>>;
  'tavrinUiBadge.isEntryValueEditable': boolean;
  'tavrinUiBadge.getEntryDisplayString': string;
  'tavrinUiBadge.getEntryDisplayStringClassNames': string;
  renderEntryAsHtmlForPrint: string;
  'VirtualElementsService.setupVirtualElementsForUserView': ReturnType<VirtualElementsService['setupVirtualElementsForUserView']>;
  'VirtualElementsService.concretizeVirtualElement': ReturnType<VirtualElementsService['concretizeVirtualElement']>;
  'VirtualElementsService.concretizeVirtualCategoryKeys': ReturnType<VirtualElementsService['concretizeVirtualCategoryKeys']>;
  'VirtualElementsService.virtualizeConcreteCategoryIds': ReturnType<VirtualElementsService['virtualizeConcreteCategoryIds']>;
  supportedRecurrenceRuleTypes: string[];
  installApp: () => angular.IPromise<unknown>;
}

/** Replaces a virtual field or option by the one that a specific list has. The fallback is the general result. */
type VirtualMapping<Name extends 'concretizeVirtualElement' | 'concretizeVirtualCategoryKeys' | 'virtualizeConcreteCategoryIds'> =
  Parameters<VirtualElementsService[Name]>[0] & { fallback(): ReturnType<VirtualElementsService[Name]> };

/** The context of each getter. Getters that are not listed have none. */
export interface GetterContexts {
  EntryDetailsDialog: { list: List };
  PublishListDialog: { list: List };
  IntegrateListIntoAppDialog: { list: List };
  canListBeShared: { list: List };
  transformWorkspacesWithLists: { workspaces: readonly WorkspaceWithLists[] };
  transformListElementsForSimpleListExport: { listElements: ListElement[] };
  loadPreferredListViewParams: { list: List; similarViewAllId?: string | number };
  getListViewSettings: { view: Pick<View, 'settings'>; list: List; listElements: readonly ListElement[] };
  additionalFilterTerms: {
    list: List;
    listElements: readonly ListElement[];
    elementcategories: readonly ElementCategory[];
    view: ViewModel;
  };
  isElementMappingPerfect: { sourceList: List; targetList: List };
  getCreateEntryDialogForList: {
    list$: ReadOnlyObservableValue<List>;
    listElements$: ReadOnlyObservableValue<ListElement[]>;
    entryPrototype: Partial<ListEntry>;
    title?: string;
  };
  'tavrinUiBadge.isEntryValueEditable': { list: List; listElement: ListElement; listEntry: ListEntry };
  'tavrinUiBadge.getEntryDisplayString': { list?: List | null; listEntry: ListEntry };
  'tavrinUiBadge.getEntryDisplayStringClassNames': { list?: List | null; listEntry: ListEntry };
  'tavrinChatContent.convertCommentToTaskLogic': Pick<ChatInput, 'listEntry$' | 'list$' | 'workspace$'>;
  renderEntryAsHtmlForPrint: { listEntry: ListEntry };
  supportedRecurrenceRuleTypes: { list: List };
  'VirtualElementsService.setupVirtualElementsForUserView': Parameters<VirtualElementsService['setupVirtualElementsForUserView']>[0] & {
    fallback(): VirtualElement[];
  };
  'VirtualElementsService.concretizeVirtualElement': VirtualMapping<'concretizeVirtualElement'>;
  'VirtualElementsService.concretizeVirtualCategoryKeys': VirtualMapping<'concretizeVirtualCategoryKeys'>;
  'VirtualElementsService.virtualizeConcreteCategoryIds': VirtualMapping<'virtualizeConcreteCategoryIds'>;
}
type ContextOf<Key> = Key extends keyof GetterContexts ? [GetterContexts[Key]] : [];

/** Parameters for translations that contain the words for a list's entries. */
export type EntryWords =
  { entryType: 'custom'; entryName: string; entryNamePlural: string } | { entryType: 'task' } | { entryType: 'generic' };

/** The configuration of the current edition. It only changes while the client is being configured. */
export interface AppConfig {
  get<Key extends keyof AppFlags>(key: Key): AppFlags[Key];
  /** Calls the edition's getter with the given context. The result is not cached. */
  getInContext<Key extends keyof ContextGetters>(key: Key, ...context: ContextOf<Key>): ContextGetters[Key] | null;
  /** Returns the component that the edition shows instead of this one. Null means none. */
  getComponent(name: string, context?: Record<string, unknown>): string | null | angular.IPromise<string | null>;
}

/** A function with `inject`. It runs again on every call, and can inject its context with `contextOf`. */
export type Getter<Result> = angular.Injectable<(...values: never[]) => Result>;

/** Returns the name of the component that the edition shows, or null. It can inject `context`. */
export type ComponentTransform = Getter<ReturnType<AppConfig['getComponent']>>;

/** The provider of `appConfig`, with which an edition configures the client. */
export interface AppConfigProvider {
  set<Key extends keyof AppFlags>(key: Key, value: AppFlags[Key]): void;
  assign(flags: Partial<AppFlags>): void;
  setInContext<Key extends keyof ContextGetters>(key: Key, getter: Getter<ContextGetters[Key] | null> | null): void;
  transformComponent(name: string, transform: ComponentTransform): void;
}

/** The names and words of an edition, and its workspaces and lists. */
export interface SharedAppLogic {
  isPrivateChatWorkspace(workspace: Workspace): boolean;
  getPrivateChatUser(workspace: Workspace): User | undefined;
  isOrganizationGroupChatWorkspace(workspace: Workspace): boolean;
  isGeneratedChatTaskList(list: List): boolean;
  /** Whether the workspace represents the list, so that its name is displayed. */
  shouldDisplayWorkspaceForList(list: List): boolean;
  getWorkspaceName(workspace?: Workspace | null): string;
  getListName(list?: List | null): string;
  /** Names those of a workspace's lists that the current edition does not show, although deleting and sharing it concern them as well. */
  nameListsOfOtherApps(lists: readonly List[]): string;
  getAppName(type: string): string;
  getCurrentAppName(): string;
  getAppShortName(type: string): string;
  getCurrentAppShortName(): string;
  getAppDescription(type: string): string;
  getCurrentAppDescription(): string;
  getAppIconClassNames(type: string): string;
  getCurrentAppIconClassNames(): string;
  getEntryInterpolateParamsForList(list?: List | null): EntryWords;
  getWorkspaceInterpolateParams(workspace?: Workspace | null): Record<string, unknown>;
  /** Returns the keys for a stable sort: the user's own order, then the name, then the id. */
  getSortCriteriaForWorkspaces(sortedWorkspaceIds?: readonly number[] | null): ((workspace: Workspace) => string | number)[];
  transformWorkspacesWithLists(workspaces: readonly WorkspaceWithLists[]): angular.IPromise<WorkspaceWithLists[]>;
  installApp(): angular.IPromise<unknown>;
}

declare module '../../framework/injectables' {
  interface Injectables {
    appConfig: AppConfig;
    appConfigProvider: AppConfigProvider;
    /** The values that were passed to `appConfig.getComponent`. */
    context: Readonly<Record<string, unknown>>;
    SharedAppLogic: SharedAppLogic;

    // from the lazy module "tavrin.dialogs"
    /** Opens the edition's own dialog if it has one. It resolves once the list belongs to the edition. */
    IntegrateListIntoAppDialog: (parameters: { list: List }) => DialogHandle | PromiseLike<DialogHandle>;
    IntegrateWorkspaceIntoAppDialog: (parameters?: { workspace?: Workspace }) => DialogHandle;
  }
}
