import type { StateDeclaration, Transition } from '@uirouter/angularjs';
import type { AdminOrganization, CurrentUser, ElementCategory, List, ListElement, ListEntry, View } from '../../shared/records';
import type { ViewModel, WorkspaceOrSharedLists, WorkspacesAndListsLiveCache } from '../../workspaces/contracts';

type WorkspaceWithLists = Awaited<ReturnType<WorkspacesAndListsLiveCache['getWorkspace']>>;

/** What states load before they show their screens. Controllers of the screens ask for it by name. */
interface StateValues {
  $transition$: Transition;
  $state$: StateDeclaration;

  // in every state
  isAuthenticated: boolean;
  authenticatedUser: CurrentUser | null;
  /** Nothing: who names it is made when the second part of the client is there. */
  secondPart: unknown;
  ensureAppIsInstalled: unknown;
  forbidIfBrowserNotSupported: boolean;
  translateReady: unknown;

  // of the state that asks
  lazyLoad: unknown;
  initialElementcategories: ElementCategory[];
  initialList: List;
  initialWorkspaceWithLists: WorkspaceWithLists;
  initialListElements: ListElement[];
  initialListEntry: ListEntry;
  initialListView: View;
  initialWorkspace: WorkspaceWithLists;
  initialWorkspacesWithLists: WorkspaceOrSharedLists[];
  initialView: ViewModel | null;
  initialTemplateData: any;
  templatesDialogContainerKey: string;
  /** Resolved once the master dialog of the page is open. */
  mainDialogDeferred: angular.IDeferred<void>;
  organization: AdminOrganization;
  checkSuperAdmin: true;
  checkAuthenticatedUser: unknown;
  supportsMSTeamsIntegration: unknown;
  acquisitionData: any;
  requestData: any;
  hasAccess: boolean;
  /** Who has been or was signed in. */
  attemptLogin: CurrentUser | null;
  /** Parameters of the URL, for the dialogs of signing in and up. */
  passedUrlParams: Record<string, any>;
}

declare module '../../framework/injectables' {
  interface Injectables extends StateValues {}
}
