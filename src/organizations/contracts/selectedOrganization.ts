import type { ObservableValue, ReadOnlyObservableValue, Unsubscribe } from '../../binding/contracts';
import type { List, Organization, WorkspaceWithLists } from '../../shared/records';
import type { Permission } from '../../shared/roles';
import type { PermissionQuery } from '../../shell/contracts';
import type { DialogHandle } from '../../ui/contracts';
import type { ById, WorkspaceOrSharedLists } from '../../workspaces/contracts';
import type { OrganizationSettingTab } from './organizations';

/**
 * The organization whose workspaces the navigation, the home screen and the dialogs for new lists show. Its observables contain the
 * workspaces and lists of the live cache for this organization, or all of them while none is selected.
 */
export interface SelectedOrganizationService {
  /** Returns whether the current edition shows one organization at a time. */
  isEnabled(): boolean;
  selectableOrganizations$: ReadOnlyObservableValue<Organization[]>;
  /** The user's choice, or the only organization. Null while the workspaces of several organizations are shown. */
  selectedOrganizationId$: ReadOnlyObservableValue<number | null>;
  selectedOrganization$: ReadOnlyObservableValue<Organization | null>;
  isLoading$: ReadOnlyObservableValue<boolean>;
  workspaces$: ReadOnlyObservableValue<WorkspaceWithLists[]>;
  workspacesById$: ReadOnlyObservableValue<ById<WorkspaceWithLists>>;
  lists$: ReadOnlyObservableValue<List[]>;
  workspacesWithSharedLists$: ReadOnlyObservableValue<WorkspaceOrSharedLists[]>;
  recentLists$: ReadOnlyObservableValue<List[]>;

  /** Null selects all organizations. */
  setSelectedOrganizationId(organizationId: number | null | undefined): void;
  /** Shows all organizations if the chosen one does not contain what the user has opened or created. */
  setSelectedOrganizationIdIfNeeded(organizationId: number | null | undefined): void;
  getWorkspacesWithLists(): angular.IPromise<WorkspaceWithLists[]>;
  getWorkspacesWithPermissions(parameters: { permissions: readonly Permission[] }): WorkspaceWithLists[];
  getWorkspacesInWhichWeCanCreateLists(): WorkspaceWithLists[];
  /** Returns a one-line description of the organization. */
  getOrganizationInfos(organization: Organization | null | undefined): string;
  /** For `setupObservableValue`. The value is true while the user has the permissions in the selected organization. */
  setupOrganizationPermissions(
    query: Pick<PermissionQuery, 'permissions' | 'operator' | 'negated'>,
  ): (observable: Pick<ObservableValue<boolean>, 'setValue'>) => Unsubscribe;
  /** Returns null while no organization is selected. */
  getOrganizationSettingsDialog(parameters?: { initialTab?: OrganizationSettingTab }): angular.IPromise<DialogHandle> | null;
}

declare module '../../framework/injectables' {
  interface Injectables {
    SelectedOrganizationService: SelectedOrganizationService;
    OrganizationSelectionDialog: (parameters: { organizations$: ReadOnlyObservableValue<Organization[]> }) => DialogHandle;
  }
}
