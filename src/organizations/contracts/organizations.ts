import type { ObservableValue, ReadOnlyObservableValue, Unsubscribe } from '../../binding/contracts';
import type {
  Access,
  AppType,
  Organization,
  OrganizationDetails,
  OrganizationGroup,
  OrganizationResources,
  OrganizationSettings,
  OrganizationUser,
  ShortId,
  UserImportResult,
} from '../../shared/records';
import type { DialogHandle } from '../../ui/contracts';

/** The URL at which the organization's identity provider signs users in. */
interface SamlUrl {
  samlUrl: string;
}
export type SamlConfig = Partial<
  Pick<OrganizationDetails, 'samlIsEnabled' | 'samlLoginUrl' | 'samlEntityId' | 'samlCertificate' | 'samlProvisionUsers'>
>;
/** Determines what members may do with their own account, and whether users and groups can be created manually. */
export type OrganizationPermissions = Partial<
  Pick<
    OrganizationDetails,
    | 'allowManualProvisioning'
    | 'canUsersDeleteThemselves'
    | 'canUsersChangeTheirEmails'
    | 'canUsersChangeTheirNames'
    | 'canUsersChangeTheirUsernames'
    | 'canUsersLoginWithPassword'
    | 'canUsersLoginWithGoogle'
    | 'canUsersLoginWithFacebook'
    | 'canUsersLoginWithMicrosoft'
    | 'canUsersLoginWithTrello'
  >
>;

/** An organization in its settings. Contains the summary, and the details once they are loaded. */
export type ManagedOrganization = Organization & Partial<OrganizationDetails>;

type InOrganization<More = unknown> = { organizationId: number } & More;
export type OrganizationSettingTab = 'users';

/** The signed-in user's organizations, and REST requests about organizations. */
export interface TavrinOrganizationService {
  readonly organizationSettingTabs: { readonly users: 'users' };
  organizationsById$: ReadOnlyObservableValue<Readonly<Record<number, Organization>>>;
  /** The user's own organization. */
  primaryOrganizationId$: ReadOnlyObservableValue<number | null | undefined>;
  organizationOfCurrentUser$: ReadOnlyObservableValue<Organization | null>;
  /** True until the organizations have been loaded for the first time. */
  isLoading$: ReadOnlyObservableValue<boolean>;
  readonly stateIsLoaded: boolean;
  onChange(
    observer: (organizationsById: Record<number, Organization>, before: Record<number, Organization> | undefined) => void,
  ): Unsubscribe;

  getOrganizationOfCurrentUser(): angular.IPromise<Organization | null>;
  getGroupsForOrganizationOfCurrentUser(): angular.IPromise<OrganizationGroup[]>;
  getOrganizationForWorkspace(parameters: { workspaceId: number }): angular.IPromise<Organization | null>;
  getOrganizationForList(parameters: { listId: number }): angular.IPromise<Organization | null>;
  doesCurrentUserOwnOrganization(organization: Pick<Organization, 'id'> | null | undefined): angular.IPromise<boolean>;
  canCurrentUserManageOrganization(parameters: InOrganization): angular.IPromise<boolean>;
  /** Resolves when the dialog closes. If the user may not manage the organization, resolves with null without opening it. */
  openOrganizationSettingsDialog(parameters: InOrganization<{ initialTab?: OrganizationSettingTab }>): angular.IPromise<unknown>;
  openPrimaryOrganizationSettingsDialog(parameters?: { initialTab?: OrganizationSettingTab }): angular.IPromise<unknown>;

  getOrganizationDisplayName(parameters: { organization: Organization }): string;
  isUserGuest(user: Partial<OrganizationUser> | null | undefined): boolean;
  isUserImported(user: Partial<OrganizationUser> | null | undefined): boolean;
  isMultiUserOrganization(organization: Partial<Organization> | null | undefined): boolean;
  isAppInstallableForOrganization(parameters: { organization: Partial<Organization> | null | undefined; appType: AppType }): boolean;

  // groups
  getGroupName(group: Partial<OrganizationGroup> | null | undefined): string;
  getGroupMembershipSummary(group: OrganizationGroup): string;
  getResourceAccessSummary(accesses: readonly Access[]): string;
  getOrganizationGroupDialog(parameters: InOrganization<{ groupId: number }>): angular.IPromise<DialogHandle | null>;
  /** Returns the groups that contain the user, directly or through other groups. */
  resolveGroupMembershipsForUser(parameters: { userId: number; groups: readonly OrganizationGroup[] }): number[];
  /** Returns the groups that contain the group, directly or through other groups. */
  resolveGroupMembershipsForGroup(parameters: { groupId: number; groups: readonly OrganizationGroup[] }): number[];

  // members; failures are shown as a toast
  addUserToOrganization(parameters: InOrganization<{ userId: number }>): angular.IPromise<void>;
  inviteUserToOrganization(parameters: InOrganization<{ email: string; name: string }>): angular.IPromise<{ user: OrganizationUser }>;
  removeUserFromOrganization(parameters: InOrganization<{ userId: number }>): angular.IPromise<void>;
  acquireUser(parameters: InOrganization<{ userId: number }>): angular.IPromise<null>;
  removeUserFromResourcesOfApp(parameters: InOrganization<{ userId: number; appType: AppType }>): angular.IPromise<unknown>;
  removeUserFromResourcesOfAllApps(parameters: InOrganization<{ userId: number }>): angular.IPromise<unknown>;

  // these only reject on failure
  installAppForUser(parameters: InOrganization<{ userId: number; appType: AppType }>): angular.IPromise<unknown>;
  uninstallAppForUser(parameters: InOrganization<{ userId: number; appType: AppType }>): angular.IPromise<unknown>;
  updatePermissions(parameters: InOrganization<{ permissions: OrganizationPermissions }>): angular.IPromise<unknown>;
  updateSettings(parameters: InOrganization<{ settings: Partial<OrganizationSettings> }>): angular.IPromise<unknown>;
  updateSAMLConfig(parameters: InOrganization<{ config: SamlConfig }>): angular.IPromise<SamlConfig>;
  updateSCIMConfig(parameters: InOrganization<{ config: { scimIsEnabled: boolean } }>): angular.IPromise<unknown>;
  generateSCIMSecret(parameters: InOrganization): angular.IPromise<unknown>;
  importOrganizationUsers(parameters: InOrganization<{ users: { email: string; name: string }[] }>): angular.IPromise<UserImportResult>;
  getSAMLUrlsForUser(parameters: { emailOrUsername: string }): angular.IPromise<SamlUrl[]>;
  getOrganizationDetails(): angular.IPromise<OrganizationDetails>;
  /** Starts single sign-on, which leaves the page. */
  authenticateWithSAMLUrl(parameters: { samlUrl: string }): angular.IPromise<unknown> | undefined;
}

declare module '../../framework/injectables' {
  interface Injectables {
    TavrinOrganizationService: TavrinOrganizationService;

    // in the lazy module "tavrin.dialogs"
    OrganizationInviteDialog: (parameters: { userShortId: ShortId; hash: string }) => DialogHandle;
    OrganizationAcquisitionDialog: (parameters: { hash: string; organization: Pick<Organization, 'id' | 'name'> }) => DialogHandle;
    SelectOrganizationGroupDialog: (parameters: {
      organization$: ReadOnlyObservableValue<Organization>;
      disabledGroupIds$?: ReadOnlyObservableValue<readonly number[]>;
      includeAllUsersGroup?: boolean;
      title?: string;
    }) => DialogHandle<OrganizationGroup>;
    CreateOrganizationGroupDialog: (parameters: {
      organization$: ReadOnlyObservableValue<Organization>;
    }) => DialogHandle<{ group: OrganizationGroup; access: Access }>;

    // in the lazy module "tavrin.organization.settings"
    OrganizationSettingsDialog: (parameters: InOrganization<{ initialTab?: OrganizationSettingTab }>) => DialogHandle;
    OrganizationGroupDialog: (parameters: {
      resources$: ObservableValue<OrganizationResources | null>;
      group$: ReadOnlyObservableValue<OrganizationGroup>;
      organization$: ReadOnlyObservableValue<Organization>;
      /** True if no settings dialog is open behind this page, which would keep the resources up to date. */
      isOpenedAlone?: boolean;
    }) => DialogHandle;
  }
}
