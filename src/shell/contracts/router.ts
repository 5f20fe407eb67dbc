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

/** Parameters of the URL, for the dialogs of signing in and up. */
export interface SignInParams {
  email?: string | null;
  nextState?: string | null;
  /** A code of `TavrinErrorCodes`, when signing in elsewhere has failed. */
  errorCode?: string | null;
  /** These three are of the link in an invitation. */
  verify?: string | null;
  hash?: string | null;
  timestamp?: string | null;
}

/** Values that a state resolves before its screen shows. The screen's controller injects them by name. */
interface StateValues {
  $transition$: Transition;
  $state$: StateDeclaration;

  // in every state
  isAuthenticated: boolean;
  authenticatedUser: CurrentUser | null;
  /** Has no value. Resolves that depend on it wait for the second part of the client. */
  secondPart: unknown;
  ensureAppIsInstalled: unknown;
  forbidIfBrowserNotSupported: boolean;
  translateReady: unknown;

  // only in states that declare them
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
  initialTemplateData: { templates: Gallery['templates']; categories: Gallery['categoryDetails']; currentWorkspace: Workspace | null };
  templatesDialogContainerKey: string;
  /** Resolved once the master dialog of the page is open. */
  mainDialogDeferred: angular.IDeferred<void>;
  organization: AdminOrganization;
  checkSuperAdmin: true;
  checkAuthenticatedUser: unknown;
  supportsMSTeamsIntegration: unknown;
  acquisitionData: Parameters<Injectables['OrganizationAcquisitionDialog']>[0];
  requestData: Partial<OAuthRequest> & { error?: ShownError };
  hasAccess: boolean;
  /** The user who was already signed in or has just been signed in. */
  attemptLogin: CurrentUser | null;
  passedUrlParams: SignInParams;
}

declare module '../../framework/injectables' {
  interface Injectables extends StateValues {}
}
