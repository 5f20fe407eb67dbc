/** The contracts of the operators' console and the developer pages: what other areas may use. */
import type { AdminOrganization, AppType } from '../shared/records';
import type { DialogHandle } from '../ui/contracts';

declare module '../framework/injectables' {
  interface Injectables {
    // of the lazy module "tavrin.admin"
    AdminOrganizationService: { getOrganization(organizationId: number): angular.IPromise<AdminOrganization> };
    AdminOrganizationsDialog: () => DialogHandle;
    AdminOrganizationDetailsDialog: (parameters: { organization: AdminOrganization; initialAppType?: AppType }) => DialogHandle;
    AdminRegistrationsDialog: () => DialogHandle;

    // of the lazy module "tavrin.debug"
    DebugTavrinIconsDialog: () => DialogHandle;
    DebugConnectionDialog: () => DialogHandle;
    DebugRoutesDialog: () => DialogHandle;
  }
}
