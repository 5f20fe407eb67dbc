import type { ReadOnlyObservableValue } from '../../binding/contracts';
import { computed, expose } from '../../binding/screen';
import { inject } from '../../framework/injectables';
import { lazyModule } from '../../framework/modules';
import type { Organization } from '../../shared/records';

lazyModule('tavrin.dialogs').factory(
  'OrganizationSelectionDialog',
  inject(
    ['$state', '$translate', 'SelectedOrganizationService', 'TavrinOrganizationService', 'TavrinUiDialogService', 'tavrinIsOnMobilePhone'],
    ($state, $translate, SelectedOrganizationService, TavrinOrganizationService, TavrinUiDialogService, tavrinIsOnMobilePhone) => {
      const controller = (organizations$: ReadOnlyObservableValue<Organization[]>) =>
        inject(['$scope', '$dialog'], ($scope, $dialog) => {
          const { selectedOrganization$, selectedOrganizationId$, isLegacyModeAvailable$ } = SelectedOrganizationService;

          expose($scope, {
            selectedOrganization$,
            otherOrganizations$: computed($scope, [organizations$, selectedOrganizationId$], (organizations, selectedId) =>
              organizations.filter(({ id }) => id !== selectedId),
            ),
            offerAllOrganizations$: computed(
              $scope,
              [isLegacyModeAvailable$, selectedOrganizationId$],
              (isAvailable, selectedId) => isAvailable && selectedId !== null,
            ),
            canManageMembers$: $scope.setupObservableValue(
              SelectedOrganizationService.setupOrganizationPermissions({ permissions: ['getOrganizationDetails'] }),
            ),
            getOrganizationInfos: SelectedOrganizationService.getOrganizationInfos,
            getOrganizationSettingsDialog: SelectedOrganizationService.getOrganizationSettingsDialog,
            getMembersDialog: () =>
              SelectedOrganizationService.getOrganizationSettingsDialog({
                initialTab: TavrinOrganizationService.organizationSettingTabs.users,
              }),

            /** Without an argument, selects all organizations. */
            selectOrganization(organization?: Organization) {
              const id = organization?.id ?? null;
              if (id !== selectedOrganizationId$.getValue()) {
                SelectedOrganizationService.setSelectedOrganizationId(id);
                if (!tavrinIsOnMobilePhone) $state.go('index');
              }
              $dialog.submit();
            },
          });
        });

      return ({ organizations$ }) =>
        TavrinUiDialogService.createDialog({
          title: $translate.instant('ORGANIZATION'),
          templateUrl: '/templates/organizations/tavrin-organization-selection-dialog',
          dialogClassNames: ['tavrin-ui-dialog--medium'],
          controller: controller(organizations$),
        });
    },
  ),
);
