import type { StateDeclaration, Transition } from '@uirouter/angularjs';
import type { Injectables } from '../../framework/injectables';
import type {
  AdminOrganization,
  CurrentUser,
  ElementCategory,
  Gallery,
  List,
  ListElement,
  ListEntry,
  OAuthRequest,
  View,
  Workspace,
} from '../../shared/records';
import type { ViewModel, WorkspaceOrSharedLists, WorkspacesAndListsLiveCache } from '../../workspaces/contracts';
import type { ShownError } from './errors';

type WorkspaceWithLists = Awaited<ReturnType<WorkspacesAndListsLiveCache['getWorkspace']>>;

/** The URL parameters for the sign-in and sign-up dialogs. */
export interface SignInParams {
  email?: string | null;
  nextState?: string | null;
  /** A code of `TavrinErrorCodes` if signing in with another provider has failed. */
  errorCode?: string | null;
  /** These three are part of invitation links. */
  verify?: string | null;
  hash?: string | null;
  timestamp?: string | null;
}

/** The values that a state resolves before its screen is shown. The screen's controller injects them by name. */
interface StateValues {
  $transition$: Transition;
  $state$: StateDeclaration;

  // in every state
  isAuthenticated: boolean;
  authenticatedUser: CurrentUser | null;
  /** Has no value. Resolves that depend on it wait until the second part of the client is loaded. */
  secondPart: unknown;
  ensureAppIsInstalled: unknown;
  forbidIfBrowserNotSupported: boolean;
  translateReady: unknown;

  // only in states that declare them
  lazyLoad: unknown;
  initialElementcategories: ElementCategory[];
  initialList: List;
  initialWorkspaceWithLists: WorkspaceWithLists;
  /** Resolves if the list is neither archived nor unavailable offline. */
  checkAvailability: true;
  initialListElements: ListElement[];
  initialListEntry: ListEntry;
  initialListView: View;
  initialWorkspace: WorkspaceWithLists;
  initialWorkspacesWithLists: WorkspaceOrSharedLists[];
  initialView: ViewModel | null;
  initialTemplateData: { templates: Gallery['templates']; categories: Gallery['categoryDetails']; currentWorkspace: Workspace | null };
  templatesDialogContainerKey: string;
  /** Resolves when the master dialog of the page is open. */
  mainDialogDeferred: angular.IDeferred<void>;
  organization: AdminOrganization;
  checkSuperAdmin: true;
  checkAuthenticatedUser: unknown;
  supportsMSTeamsIntegration: unknown;
  acquisitionData: Parameters<Injectables['OrganizationAcquisitionDialog']>[0];
  requestData: Partial<OAuthRequest> & { error?: ShownError };
  hasAccess: boolean;
  /** The user who was already signed in, or has just signed in. */
  attemptLogin: CurrentUser | null;
  passedUrlParams: SignInParams;
}

declare module '../../framework/injectables' {
  interface Injectables extends StateValues {}
}
