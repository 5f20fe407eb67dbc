import type { ObservableValue, Unsubscribe } from '../../binding/contracts';
import type { LoaderParameters } from '../../sdk/contracts';
import type { Access, ActivityPage, Background, CurrentUser, LatestActivities, User } from '../../shared/records';
import type { Permission } from '../../shared/roles';
import type { Builds, Load, Subscribe } from './modelParts';

type Id = number | null;

/** Where permissions apply. Those in a list may come from its workspace, so a list is only complete with it. */
export type PermissionPlace = ({ listId: Id | undefined; workspaceId: Id | undefined } | { listId?: undefined; workspaceId?: Id }) & {
  organizationId?: Id;
};

/** A resource and the required permissions. */
export type PermissionQuery = PermissionPlace & {
  permissions: readonly Permission[];
  /** With "and" (the default) the user needs all permissions, otherwise one of them. */
  operator?: string;
  negated?: boolean;
  /** The user also has to see all fields and entries of the list. */
  seesAll?: boolean;
};

/** Permission checks based on the user's own accesses, without a request to the server. */
export interface PermissionChecks {
  /** Resolves if the user has the permission, and rejects otherwise. */
  checkPermissions(query: PermissionQuery): angular.IPromise<void>;
  hasPermissions(query: PermissionQuery): angular.IPromise<boolean>;
  /** Emits the current result and every change of it. */
  hasPermissionsStream(query: PermissionQuery): { subscribe: Subscribe<boolean> };
  /** For `setupObservableValue` of a scope: keeps the observable up to date with the result. */
  setupObservablePermissions(query: PermissionQuery): (observable: Pick<ObservableValue<boolean>, 'setValue'>) => Unsubscribe;
}

export interface CurrentUserModel extends PermissionChecks {
  load: Load<CurrentUser>;
  loadMatchingAccesses: Load<{ workspaceIds: number[]; listIds: number[] }, LoaderParameters['CURRENT_USER.loadMatchingAccesses']>;
  loadNewsletterStatus: Load;
  loadUserCalendarView: Load;
  loadUserTagsView: Load;
  loadUserAssignmentsView: Load;
  loadActivities: Load<ActivityPage, LoaderParameters['CURRENT_USER.loadActivities']>;
  loadActivityEnrichments: Load<unknown, LoaderParameters['CURRENT_USER.loadActivityEnrichments']>;
  loadLatestActivities: Load<LatestActivities, LoaderParameters['CURRENT_USER.loadLatestActivities']>;
  loadAllListViews: Load<unknown, LoaderParameters['CURRENT_USER.loadAllListViews']>;
  luceneSearchComments: Load<unknown, LoaderParameters['CURRENT_USER.luceneSearchComments']>;
  loadBackgrounds: Load<Background[]>;
  /** Passes null after signing out. */
  subscribe: Subscribe<CurrentUser | null>;
  installApp: Builds<'INSTALL_APP'>;
  uninstallApp: Builds<'UNINSTALL_APP'>;
  update: Builds<'UPDATE_CURRENT_USER'>;
  updateSettings: Builds<'UPDATE_USER_SETTINGS'>;
  uploadFile: Builds<'UPLOAD_USER_FILE'>;
  uploadProfileImage: Builds<'UPLOAD_PROFILE_IMAGE'>;
  uploadCoverImage: Builds<'UPLOAD_CURRENT_USER_COVER_IMAGE'>;
  deleteCoverImage: Builds<'DELETE_CURRENT_USER_COVER_IMAGE'>;
  updateBackground: Builds<'UPDATE_CURRENT_USER_BACKGROUND'>;
  delete: Builds<'DELETE_CURRENT_USER'>;
  createEmail: Builds<'CREATE_EMAIL'>;
  deprecateEmail: Builds<'DEPRECATE_EMAIL'>;
  changeApiKey: Builds<'CHANGE_API_KEY'>;
  disable2FA: Builds<'DISABLE_2FA'>;
  deprecateProvider: Builds<'DEPRECATE_PROVIDER'>;
  resetOnboarding: Builds<'RESET_ONBOARDING'>;
  acceptPrivacyPolicy: Builds<'ACCEPT_PRIVACY_POLICY'>;
}

export interface AccessTokenModel {
  load: Load<string | null>;
  subscribe: Subscribe<string | null>;
  /** Returns the last token that the SDK has reported. */
  get(): string | null;
  /** Whether the token of this page is gone, because the user has signed out or the session has ended. */
  hasEnded(): boolean;
  getBearer(): string | null;
  getAuthorizationHeader(): { authorization?: string };
}

/** A user with their access to the resource. */
export type UserWithAccess = User & { access?: Access };

export interface UsersModel {
  load: Load<User[]>;
  filter: Load<User[], LoaderParameters['USERS.filter']>;
  count: Load<number>;
  search: Load<User[], LoaderParameters['USERS.search']>;
  loadSuggestionsForAssignmentsView: Load<User[], LoaderParameters['USERS.loadSuggestionsForAssignmentsView']>;
  loadAllCollaborators: Load<User[]>;
  loadByIds(ids: readonly number[]): angular.IPromise<User[]>;
}

export interface AccessesModel<Owner extends 'LIST' | 'WORKSPACE' | 'ORGANIZATION'> {
  load: Load<Access[]>;
  subscribe: Subscribe<Access[]>;
  create: Builds<`CREATE_${Owner}_ACCESS`>;
  update: Builds<`UPDATE_${Owner}_ACCESS`>;
  delete: Builds<`DELETE_${Owner}_ACCESS`>;
}

export interface MembersModel {
  load: Load<UserWithAccess[]>;
  loadRegistered: Load<UserWithAccess[]>;
  subscribe: Subscribe<UserWithAccess[]>;
}
