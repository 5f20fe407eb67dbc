import type { ObservableValue, ReadOnlyObservableValue, Unsubscribe } from '../../binding/contracts';
import type { List, ListEntry, RecentSearchQuery, ViewType, Workspace } from '../../shared/records';
import type { DialogHandle } from '../../ui/contracts';
import type { TavrinWorkspaceDialogTabs, ViewModel } from '../../workspaces/contracts';

/** Knows whether a page transition is running on a phone. */
export interface MobileStateTransitionService {
  inProgress$: ReadOnlyObservableValue<boolean>;
  start(): void;
  done(): void;
}

/** The parameters of the navigation for the current screen. */
export interface NavigationParams {
  title?: string;
  selectedList?: List | null;
  workspace?: Workspace | null;
  /** A view model that notifies observers of its changes. */
  view?: ViewModel | null;
  isUserView?: boolean;
}

export interface NavigationBarParameterService {
  /** Replaces all parameters. Missing ones get their defaults. */
  setParams(params: NavigationParams): NavigationParams;
  /** Only changes the given parameters. */
  updateParams(params: NavigationParams): NavigationParams;
  getParams(): NavigationParams;
  onChange(callback: () => void): Unsubscribe;
  readonly workspace$: ReadOnlyObservableValue<Workspace | null>;
  readonly list$: ReadOnlyObservableValue<List | null>;
  readonly view$: ReadOnlyObservableValue<ViewModel | null>;
  readonly showNavigationBarContainer$: ReadOnlyObservableValue<boolean>;
  readonly showNavigationBarSubHeader$: ReadOnlyObservableValue<boolean>;
  readonly isNavigationDialogVisible$: ObservableValue<boolean>;
  /** The scroll position of the main content. */
  readonly primaryScrollTop$: ObservableValue<number>;
  readonly pretendPrimaryScrollerIsActive$: ObservableValue<boolean>;
  /** Shows the bar as if the content were scrolled, until the returned function is called. */
  pretendPrimaryScrollerIsActive(): () => void;
}

type RememberedState = string | { name?: string; abstract?: boolean };

/** Remembers the last screen, for dialogs and screens that interrupt the user. */
export interface TavrinHistoryService {
  init(): void;
  stop(): void;
  setLastState(state: RememberedState, params?: Record<string, unknown>): void;
  getLastState(): RememberedState | null | undefined;
  getLastStateParams(): Record<string, unknown>;
  goBackToLastState(options?: { forceReload?: boolean; stateFnOptions?: Record<string, unknown> }): unknown;
}

/** For configuration blocks that declare states. */
export interface RouterServiceProvider {
  readonly resolvePartials: Readonly<Record<'forbidIfGuest' | 'setTitle' | 'notAvailableOffline', Record<string, unknown>>>;
  getOrLoadTemplate(params: {
    templateUrl: string;
    $http: angular.IHttpService;
    $templateCache: angular.ITemplateCacheService;
  }): string | angular.IPromise<string>;
  getTemplateUrlForUserViewType(viewType: ViewType): string | null;
  getControllerNameForUserViewType(viewType: ViewType): string | null;
  /** Returns the state for an entry that is opened on top of a page over many lists. Each page needs its own. */
  getDetailsViewSubStateConfigForGlobalView(): Record<string, unknown>;
}

/** Parts of a public page that its owner can hide. */
export type UiElementName = 'filters' | 'views' | 'listUsers' | 'listActivities' | 'listName' | 'workspaceLists' | 'signIn';

export interface UiVisibilityService {
  getUiElements(): Readonly<Record<UiElementName, UiElementName>>;
  getUiVisibilityMap(): Record<UiElementName, boolean>;
  setHiddenUiElements(names: readonly string[]): void;
  getHiddenUiElements(): readonly string[];
  onChange(listener: () => void): Unsubscribe;
}

/** Keeps track of the expanded workspaces in the navigation. */
export interface WorkspaceVisibility {
  readonly map$: ReadOnlyObservableValue<Readonly<Record<number, boolean>>>;
  get(params: { id: number; map?: Readonly<Record<number, boolean>> }): boolean;
  toggle(params: { id: number; event?: Event | JQuery.TriggeredEvent }): void;
}

export interface RecentGlobalSearchQueriesService {
  readonly recentGlobalSearchQueries$: ReadOnlyObservableValue<readonly RecentSearchQuery[]>;
  saveRecentGlobalSearchQuery(query: { value: string }): angular.IPromise<unknown>;
  deleteRecentGlobalSearchQuery(query: { value: string }): angular.IPromise<unknown>;
  deleteAllRecentGlobalSearchQueries(): angular.IPromise<unknown>;
}

declare module '../../framework/injectables' {
  interface Injectables {
    MobileStateTransitionService: MobileStateTransitionService;
    NavigationBarParameterService: NavigationBarParameterService;
    TavrinHistoryService: TavrinHistoryService;
    RouterService: object;
    RouterServiceProvider: RouterServiceProvider;
    UiVisibilityService: UiVisibilityService;
    workspaceVisibility: WorkspaceVisibility;
    NavigationDialog: () => DialogHandle | angular.IPromise<DialogHandle>;

    RecentGlobalSearchQueriesService: RecentGlobalSearchQueriesService;
    /** Searches workspaces, lists and entries. */
    GlobalResourceSearchDialog: () => DialogHandle;
    /** With `resolveWithEntry`, clicking a result closes the dialog and resolves with that entry. */
    GlobalSearchDialog: (params?: { resolveWithEntry?: boolean }) => DialogHandle<ListEntry>;

    WorkspaceService: { openCreateWorkspaceModal(): angular.IPromise<Workspace> };
    TavrinWorkspaceSettingsDialogService: {
      openWorkspaceSettingsDialogModal(params: {
        workspace: Workspace;
        initialTab?: TavrinWorkspaceDialogTabs[keyof TavrinWorkspaceDialogTabs];
      }): angular.IPromise<unknown>;
    };
  }
}
