import type { ObservableValue, ReadOnlyObservableValue, Unsubscribe } from '../../binding/contracts';
import type { List, ListEntry, ViewType, Workspace } from '../../shared/records';
import type { DialogHandle } from '../../ui/contracts';
import type { SharedListsWorkspace, TavrinWorkspaceDialogTabs, ViewModel } from '../../workspaces/contracts';

/** Tells whether one page is sliding over another on a phone. */
export interface MobileStateTransitionService {
  inProgress$: ReadOnlyObservableValue<boolean>;
  start(): void;
  done(): void;
}

/** Parameters of the navigation around the current screen. */
export interface NavigationParams {
  title?: string;
  selectedList?: List | null;
  workspace?: Workspace | SharedListsWorkspace | null;
  /** A view model with its change notification. */
  view?: ViewModel | null;
  isUserView?: boolean;
}

export interface NavigationBarParameterService {
  /** Replaces the parameters: the defaults with the given ones over them. */
  setParams(params: NavigationParams): NavigationParams;
  /** Changes only the given ones. */
  updateParams(params: NavigationParams): NavigationParams;
  getParams(): NavigationParams;
  onChange(callback: () => void): Unsubscribe;
  readonly workspace$: ReadOnlyObservableValue<Workspace | SharedListsWorkspace | null>;
  readonly list$: ReadOnlyObservableValue<List | null>;
  readonly view$: ReadOnlyObservableValue<ViewModel | null>;
  readonly showNavigationBarContainer$: ReadOnlyObservableValue<boolean>;
  readonly showNavigationBarSubHeader$: ReadOnlyObservableValue<boolean>;
  readonly isNavigationDialogVisible$: ObservableValue<boolean>;
  /** Scroll offset of the main content, written by its scroller. */
  readonly primaryScrollTop$: ObservableValue<number>;
  readonly pretendPrimaryScrollerIsActive$: ObservableValue<boolean>;
  /** The bar looks as if the content were scrolled, until the returned function is called. */
  pretendPrimaryScrollerIsActive(): () => void;
}

type RememberedState = string | { name?: string; abstract?: boolean };

/** The last screen, for flows that interrupt the user. */
export interface TavrinHistoryService {
  init(): void;
  stop(): void;
  setLastState(state: RememberedState, params?: Record<string, unknown>): void;
  getLastState(): RememberedState | null | undefined;
  getLastStateParams(): Record<string, unknown>;
  goBackToLastState(options?: { forceReload?: boolean; stateFnOptions?: Record<string, unknown> }): unknown;
}

/** For config blocks that declare states. */
export interface RouterServiceProvider {
  readonly resolvePartials: Readonly<Record<'forbidIfGuest' | 'setTitle' | 'notAvailableOffline', Record<string, unknown>>>;
  getOrLoadTemplate(params: {
    templateUrl: string;
    $http: angular.IHttpService;
    $templateCache: angular.ITemplateCacheService;
  }): string | angular.IPromise<string>;
  getTemplateUrlForUserViewType(viewType: ViewType): string | null;
  getControllerNameForUserViewType(viewType: ViewType): string | null;
  /** The state of an entry that is opened over a cross-list page; a new one for each page. */
  getDetailsViewSubStateConfigForGlobalView(): Record<string, unknown>;
}

/** Parts of a public page that its owner can hide. */
export type UiElementName = 'filters' | 'views' | 'listUsers' | 'listActivities' | 'listName' | 'workspaceLists';

export interface UiVisibilityService {
  getUiElements(): Readonly<Record<UiElementName, UiElementName>>;
  getUiVisibilityMap(): Record<UiElementName, boolean>;
  setHiddenUiElements(names: readonly string[]): void;
  getHiddenUiElements(): readonly string[];
  onChange(listener: () => void): Unsubscribe;
}

/** Which workspaces are unfolded in the side navigation. */
export interface WorkspaceVisibility {
  readonly map$: ReadOnlyObservableValue<Readonly<Record<number, boolean>>>;
  get(params: { id: number; map?: Readonly<Record<number, boolean>> }): boolean;
  toggle(params: { id: number; event?: Event | JQuery.TriggeredEvent }): void;
}

export interface RecentSearchQuery {
  value: string;
  created_at: string;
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
    /** Workspaces, lists and entries in one search. */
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
