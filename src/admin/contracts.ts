/** The contracts of the operators' console and the developer pages, for use by other areas. */
import type { Chart } from 'chart.js';
import type { ObservableValue, ReadOnlyObservableValue } from '../binding/contracts';
import type { AdminOrganization, Background, CurrentUser, Workspace } from '../shared/records';
import type { DialogHandle } from '../ui/contracts';

export interface AdminChartService {
  loadChartLibrary(): angular.IPromise<typeof Chart>;
  /** Creates an empty bar chart on the canvas once the library has loaded. */
  initializeAdminChart(canvas$: ReadOnlyObservableValue<HTMLCanvasElement | null>): PromiseLike<Chart>;
}

/** Operations that change something show their progress and result in a toast. */
export interface AdminOrganizationService {
  getOrganizations(query: { skip: number; email?: string }): PromiseLike<{ total: number; organizations: AdminOrganization[] }>;
  getOrganization(organizationId: number | string): PromiseLike<AdminOrganization>;
  updateOrganization(parameters: { organizationId: number; organization: Partial<AdminOrganization> }): Promise<AdminOrganization>;
  getUserByEmail(email: string): Promise<CurrentUser>;
  getUser(userId: number): Promise<CurrentUser | null>;
  getWorkspacesForUser(userId: number): Promise<Workspace[]>;
  transferWorkspaceToOrganization(parameters: { workspaceId: number; organizationId: number }): Promise<Workspace>;
  transferUserToOrganization(parameters: { organizationId: number; userId: number }): Promise<AdminOrganization>;
  addUsersFromEmailDomain(parameters: { organizationId: number; domain: string }): Promise<AdminOrganization>;
}

export interface DebugNames {
  firstName: string;
  lastName: string;
}

declare module '../framework/injectables' {
  interface Injectables {
    // in the lazy module "tavrin.admin"
    AdminChartService: AdminChartService;
    AdminOrganizationService: AdminOrganizationService;
    AdminOrganizationsDialog: () => DialogHandle;
    AdminOrganizationDetailsDialog: (parameters: { organization: AdminOrganization }) => DialogHandle;
    AdminOrganizationGeneralDialog: (parameters: { organization$: ObservableValue<AdminOrganization> }) => DialogHandle;
    AdminOrganizationUsersDialog: (parameters: { organization$: ObservableValue<AdminOrganization> }) => DialogHandle;
    AdminRegistrationsDialog: () => DialogHandle;
    /** Creates a background if there is no `id`. Resolves with the server's response. */
    AdminBackgroundEditDialog: (parameters: { background: Partial<Background> }) => DialogHandle<unknown>;

    // in the lazy module "tavrin.debug"
    DebugTavrinIconsDialog: () => DialogHandle;
    DebugConnectionDialog: () => DialogHandle;
    DebugRoutesDialog: () => DialogHandle;
    DebugTestDialog: (data: { testValue: string }) => DialogHandle;
    DebugMasterDialog: () => DialogHandle;
    NameTestDialog: (names: DebugNames) => DialogHandle<DebugNames>;
    LastNameTestDialog: (names: DebugNames) => DialogHandle<DebugNames>;
  }
}
