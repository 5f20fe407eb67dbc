import { ObservableValue } from '../../binding/observableValue';
import { computed, expose, onScopeEnd } from '../../binding/screen';
import { inject } from '../../framework/injectables';
import { lazyModule } from '../../framework/modules';
import type { OrganizationResources } from '../../shared/records';
import type { ManagedOrganization } from '../contracts';
import type { SettingsState } from './types';

lazyModule('tavrin.organization.settings')
  /** The master page. It owns the organization record and the snapshot of resources that all pages share. */
  .factory(
    'OrganizationSettingsDialog',
    inject(
      ['OrganizationSettingsService'],
      (settings) =>
        ({ organizationId, initialTab }) =>
          settings.createPage({
            titleId: 'ORGANIZATION_SETTINGS.TITLE',
            useAsMaster: true,
            dialogClassNames: ['tavrin-ui-dialog--large'],
            templateUrl: '/lazy-modules/tavrin.organization.settings/settings-dialog',
            controller: inject(
              ['$injector', '$scope', 'globals', 'tavrinLazyLoad', 'TavrinStore', 'TavrinOrganizationService'],
              ($injector, $scope, globals, tavrinLazyLoad, TavrinStore, organizations) => {
                const organization$ = ObservableValue({ id: organizationId } as ManagedOrganization);
                const state: SettingsState = {
                  organization$: organization$.readOnly(),
                  resources$: ObservableValue<OrganizationResources | null>(null),
                };
                const reloadResources = () => settings.reloadResources(state);
                let lastRequest = 0;
                let shownRequest = 0;

                async function loadDetails() {
                  const request = ++lastRequest;
                  const details = await TavrinStore.organization({ id: organizationId }).loadDetails();
                  if (request < shownRequest) return;
                  shownRequest = request;
                  organization$.setValue(details);
                }

                onScopeEnd(
                  $scope,
                  organizations.organizationsById$.stream((byId) => {
                    organization$.setValue({ ...organization$.getValue(), ...byId[organizationId] });
                    // without the details the pages show the summary
                    loadDetails().catch(console.warn);
                  }),
                );
                void reloadResources();

                expose($scope, {
                  organization$,
                  isUsersDialogOpen$: ObservableValue(initialTab === organizations.organizationSettingTabs.users),
                  startsWithGeneral: initialTab !== organizations.organizationSettingTabs.users,
                  isMultiUserOrganization$: computed($scope, [organization$], organizations.isMultiUserOrganization),
                  getGeneralPage: () => $injector.get('OrganizationGeneralSettingsDialog')(state),
                  getUsersPage: () =>
                    organizations.isMultiUserOrganization(organization$.getValue())
                      ? $injector.get('OrganizationUsersDialog')(state)
                      : $injector.get('OrganizationAppUsersDialog')({ ...state, appType: globals.appType }),
                  getGroupsPage: () => $injector.get('OrganizationGroupsDialog')(state),
                  getResourcesPage: () => $injector.get('OrganizationResourcesDialog')(state),
                  getAppsPage: () => $injector.get('OrganizationAppsDialog')(state),
                  getAuthenticationPage: () => $injector.get('OrganizationAuthenticationDialog')(state),
                  getProvisioningPage: () => $injector.get('OrganizationProvisioningDialog')({ ...state, reloadResources }),
                  getPermissionsPage: () => $injector.get('OrganizationPermissionsDialog')(state),
                  getAuditPage: () => $injector.get('OrganizationAuditDialog')(state),
                  getAutomationsPage: () =>
                    tavrinLazyLoad.makeDialog('tavrin.automations', 'OrganizationAutomationsDialog')({ organizationId }),
                });
              },
            ),
          }),
    ),
  );
