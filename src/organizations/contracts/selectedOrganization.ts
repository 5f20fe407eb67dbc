import type { ObservableValue, ReadOnlyObservableValue, Unsubscribe } from '../../binding/contracts';
import type { List, Organization, WorkspaceWithLists } from '../../shared/records';
import type { Permission } from '../../shared/roles';
import type { PermissionQuery } from '../../shell/contracts';
import type { DialogHandle } from '../../ui/contracts';
import type { ById, WorkspaceOrSharedLists } from '../../workspaces/contracts';
import type { OrganizationSettingTab } from './organizations';

/**
 * The organization whose workspaces the navigation, the home screen and the create dialogs show. Its workspaces and lists
 * are those of the live cache, narrowed to it; all of them while none is selected.
 */
export interface SelectedOrganizationService {
  /** Whether the running edition shows one organization at a time. */
  isEnabled(): boolean;
  /** Whether the user may see the workspaces of all organizations at once. */
  isLegacyModeAvailable$: ReadOnlyObservableValue<boolean>;
  selectableOrganizations$: ReadOnlyObservableValue<Organization[]>;
  selectedOrganizationId$: ReadOnlyObservableValue<number | null>;
  selectedOrganization$: ReadOnlyObservableValue<Organization | null>;
  isLoading$: ReadOnlyObservableValue<boolean>;
  workspaces$: ReadOnlyObservableValue<WorkspaceWithLists[]>;
  workspacesById$: ReadOnlyObservableValue<ById<WorkspaceWithLists>>;
  lists$: ReadOnlyObservableValue<List[]>;
  workspacesWithSharedLists$: ReadOnlyObservableValue<WorkspaceOrSharedLists[]>;
  recentLists$: ReadOnlyObservableValue<List[]>;

  /** Null: all organizations. */
  setSelectedOrganizationId(organizationId: number | null | undefined): void;
  /** Follows something that the user has opened or created. */
  setSelectedOrganizationIdIfNeeded(organizationId: number | null | undefined): void;
  getWorkspacesWithLists(): angular.IPromise<WorkspaceWithLists[]>;
  getWorkspacesWithPermissions(parameters: { permissions: readonly Permission[] }): WorkspaceWithLists[];
  getWorkspacesInWhichWeCanCreateLists(): WorkspaceWithLists[];
  /** One line about the organization. */
  getOrganizationInfos(organization: Organization | null | undefined): string;
  /** For `setupObservableValue`: true while the user holds the permissions in the selected organization. */
  setupOrganizationPermissions(
    query: Pick<PermissionQuery, 'permissions' | 'operator' | 'negated'>,
  ): (observable: Pick<ObservableValue<boolean>, 'setValue'>) => Unsubscribe;
  /** Null while no organization is selected. */
  getOrganizationSettingsDialog(parameters?: { initialTab?: OrganizationSettingTab }): angular.IPromise<DialogHandle> | null;
}

declare module '../../framework/injectables' {
  interface Injectables {
    SelectedOrganizationService: SelectedOrganizationService;
    OrganizationSelectionDialog: (parameters: { organizations$: ReadOnlyObservableValue<Organization[]> }) => DialogHandle;
  }
}
