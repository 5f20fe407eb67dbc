import type { ReadOnlyObservableValue } from '../../binding/contracts';
import type { Organization } from '../../shared/records';
import type { Role } from '../../shared/roles';
import type { DialogHandle } from '../../ui/contracts';

/** Without a role, the user is a guest in the organization. */
export type OrganizationOfUser = Organization & { role?: Role; isPrimary: boolean };

declare module '../../framework/injectables' {
  interface Injectables {
    // in the lazy module "tavrin.dialogs"
    /** Shows archived lists, workspaces and entries. */
    UserArchiveDialog: (
      options?: Partial<Record<'hideEntriesTab' | 'hideListsTab' | 'hideWorkspacesTab' | 'hideDashboardsTab', boolean>>,
    ) => DialogHandle;
    UserProfileDialog: (parameters?: {
      initialTab?: { id: string } | null;
      ignoreInitialTabIfThereIsNotEnoughSpace?: boolean;
    }) => DialogHandle;
    GuestProfileDialog: () => DialogHandle;
    UserProfileSettingsDialog: () => DialogHandle;
    ProfileAuthenticationDialog: () => DialogHandle;
    ProfileIntegrationsDialog: () => DialogHandle;
    /** Resolves with the password once the server has accepted it. Always rejects for users without a password. */
    PasswordVerificationDialog: () => DialogHandle<string>;
    /** Asks for the password first. */
    TwoFactorAuthenticationDialog: () => DialogHandle;
    UserOrganizationsDialog: () => DialogHandle;
    /** Closes if the user is no longer in the organization. */
    UserOrganizationDialog: (parameters: { organization$: ReadOnlyObservableValue<OrganizationOfUser | undefined> }) => DialogHandle;

    // in the lazy module "tavrin.user.profile"
    AccountDeletionDialog: () => DialogHandle;
  }
}
