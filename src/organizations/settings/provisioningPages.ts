import { computed, expose } from '../../binding/screen';
import { inject } from '../../framework/injectables';
import { lazyModule } from '../../framework/modules';

lazyModule('tavrin.organization.settings')
  .factory(
    'OrganizationProvisioningDialog',
    inject(
      ['OrganizationSettingsService'],
      (settings) =>
        ({ organization$, reloadResources }) =>
          settings.createPage({
            titleId: 'PROVISIONING',
            templateUrl: '/lazy-modules/tavrin.organization.settings/provisioning-page',
            controller: inject(
              [
                '$scope',
                'CreateOrganizationUserDialog',
                'ImportOrganizationUsersDialog',
                'OrganizationSCIMDialog',
                'TavrinOrganizationService',
              ],
              ($scope, CreateOrganizationUserDialog, ImportOrganizationUsersDialog, OrganizationSCIMDialog, organizations) => {
                const organizationId = organization$.getValue().id;
                const isManual$ = computed($scope, [organization$], ({ allowManualProvisioning }) => allowManualProvisioning !== false);
                const provisionsWithSaml$ = computed($scope, [organization$], ({ samlProvisionUsers }) => samlProvisionUsers === true);
                expose($scope, {
                  organization$,
                  organizationId,
                  isManual$,
                  provisionsWithSaml$,
                  reloadResources,
                  toggleManual: settings.withError(() =>
                    organizations.updatePermissions({ organizationId, permissions: { allowManualProvisioning: !isManual$.getValue() } }),
                  ),
                  toggleSaml: settings.withError(async () => {
                    if (organization$.getValue().samlIsEnabled !== true) return;
                    await organizations.updateSAMLConfig({
                      organizationId,
                      config: { samlProvisionUsers: !provisionsWithSaml$.getValue() },
                    });
                  }),
                  getCreationDialog: () => CreateOrganizationUserDialog({ organization$ }),
                  getImportPage: () => ImportOrganizationUsersDialog({ organization$ }),
                  getScimPage: () => OrganizationSCIMDialog({ organization$ }),
                });
              },
            ),
          }),
    ),
  )

  .factory(
    'OrganizationSCIMDialog',
    inject(
      ['OrganizationSettingsService'],
      (settings) =>
        ({ organization$ }) =>
          settings.createPage({
            title: 'SCIM 2.0',
            templateUrl: '/lazy-modules/tavrin.organization.settings/scim-page',
            controller: inject(['$scope', 'TavrinUrlService', 'TavrinOrganizationService'], ($scope, TavrinUrlService, organizations) => {
              const organizationId = organization$.getValue().id;
              const isEnabled$ = computed($scope, [organization$], ({ scimIsEnabled }) => scimIsEnabled === true);
              expose($scope, {
                isEnabled$,
                rootUrl: TavrinUrlService.getAbsolutePath(`api/scim/v2/organizations/${organizationId}/`),
                secret$: computed($scope, [organization$], ({ scimSecret }) => scimSecret ?? ''),
                toggle: settings.withError(() =>
                  organizations.updateSCIMConfig({ organizationId, config: { scimIsEnabled: !isEnabled$.getValue() } }),
                ),
                resetSecret: settings.withError(async () => isEnabled$.getValue() && organizations.generateSCIMSecret({ organizationId })),
              });
            }),
          }),
    ),
  );
