/** Types that the pages of the organization settings share. Other areas only open the main page and the group page. */

import type { ObservableValue, ReadOnlyObservableValue } from '../../binding/contracts';
import type { AppType, OrganizationGroup, OrganizationResources, OrganizationUser, ResourceTag } from '../../shared/records';
import type { TextId } from '../../shared/textIds';
import type { ActionParams } from '../../shell/contracts';
import type { DialogHandle, DialogOptions } from '../../ui/contracts';
import type { ManagedOrganization } from '../contracts';
import type { AccessValues } from '../sharing/accessRules';

interface WithOrganization {
  organization$: ReadOnlyObservableValue<ManagedOrganization>;
}
export interface WithResources {
  /** Null until the resources have been loaded. */
  resources$: ObservableValue<OrganizationResources | null>;
}
export type SettingsState = WithOrganization & WithResources;

export interface Tagged {
  resourceTags?: readonly Pick<ResourceTag, 'appType'>[] | null;
}
export interface Edition {
  type: AppType;
  name: string;
  iconClassNames: string;
}

export interface OrganizationSettingsService {
  createPage<Result = unknown>(options: DialogOptions & { titleId?: TextId }): DialogHandle<Result>;
  /** Never rejects. A failure is shown as a toast and keeps the last snapshot. */
  reloadResources(state: SettingsState): Promise<void>;
  /** Loads the resources, and reloads them after every change by another user. */
  followResources(scope: angular.IScope, state: SettingsState): void;
  /** Waits for the server, then reloads the resources. */
  save(state: SettingsState, action: ActionParams): Promise<void>;
  /** Rejects if the user cancels. */
  confirm(
    textIds: [title: TextId, text: TextId, okButton?: TextId],
    options?: { values?: object; isDanger?: boolean; furtherText?: string },
  ): Promise<void>;
  /** Asks before a user is removed from all workspaces and lists, or from those of an edition. Says who will own what the user owned. */
  confirmRemoval(state: SettingsState, user: OrganizationUser, appType?: AppType): Promise<void>;
  /** Tells the user what has failed, which is the title, and why. The message stays until the next attempt of any change. */
  showError(error: unknown, titleId: TextId): void;
  /** Wraps a click handler whose requests do not report failures themselves. Cancelling a question changes nothing. */
  withError<Parameters extends unknown[]>(action: (...parameters: Parameters) => PromiseLike<unknown>): (...parameters: Parameters) => void;
  /** Also names the parts of a list to which the access is restricted. */
  getRoleTitle(roleId: string | null | undefined, restrictions?: Partial<AccessValues>): string;
  /** Returns the role in the organization, or "Guest". */
  getUserRoleTitle(user: { roleId?: string | null }): string;
  toEdition(type: AppType): Edition;
  /** Returns the editions to which the resources belong, sorted by name and without duplicates. */
  getEditions(...resources: Tagged[]): Edition[];
}

interface ResourceSelection<Resource> {
  title?: string;
  resources: readonly Resource[];
  selectedResources?: readonly Resource[];
  getResourceTitle?: (resource: Resource) => string;
  getResourceSubTitle?: (resource: Resource) => string;
  isResourceSelectedIndirectly?: (resource: Resource) => boolean;
}

type Page<Parameters, Result = unknown> = (parameters: Parameters) => DialogHandle<Result>;

declare module '../../framework/injectables' {
  interface Injectables {
    OrganizationSettingsService: OrganizationSettingsService;
    OrganizationGeneralSettingsDialog: Page<WithOrganization>;
    OrganizationPermissionsDialog: Page<WithOrganization>;
    OrganizationAuditDialog: Page<WithOrganization>;
    OrganizationUsersDialog: Page<SettingsState>;
    OrganizationUserDialog: Page<SettingsState & { user$: ReadOnlyObservableValue<OrganizationUser> }>;
    AddOrganizationUserDialog: Page<WithOrganization & { group: OrganizationGroup | ReadOnlyObservableValue<OrganizationGroup> }>;
    CreateOrganizationUserDialog: Page<WithOrganization, OrganizationUser>;
    SelectOrganizationUserDialog: Page<{ users$: ReadOnlyObservableValue<readonly OrganizationUser[]>; title: string }, OrganizationUser>;
    OrganizationGroupsDialog: Page<SettingsState>;
    OrganizationResourcesDialog: Page<SettingsState>;
    OrganizationWorkspaceResourceDialog: Page<SettingsState & { workspaceId: number }>;
    OrganizationListResourceDialog: Page<SettingsState & { listId: number }>;
    ImportOrganizationUsersDialog: Page<WithOrganization>;
    ExportOrganizationUsersDialog: Page<WithResources>;
    ExportOrganizationGroupsDialog: Page<WithResources>;
    OrganizationAuthenticationDialog: Page<WithOrganization>;
    ThirdPartyAuthenticationDialog: Page<WithOrganization>;
    OrganizationSAMLDialog: Page<WithOrganization>;
    OrganizationIPRestrictionsDialog: Page<WithOrganization>;
    OrganizationProvisioningDialog: Page<WithOrganization & { reloadResources(): unknown }>;
    OrganizationSCIMDialog: Page<WithOrganization>;
    OrganizationAppsDialog: Page<WithOrganization>;
    OrganizationAppUsersDialog: Page<SettingsState & { appType: AppType }>;
    InviteToOrganizationResourceDialog: Page<SettingsState & { appType?: AppType }>;
    TavrinResourceSelectionDialog: <Resource extends { id: number; name: string }>(
      parameters: ResourceSelection<Resource>,
    ) => DialogHandle<Resource[]>;
  }
}
