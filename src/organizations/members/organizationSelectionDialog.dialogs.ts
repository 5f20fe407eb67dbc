/*
 * Lets the user switch between organizations, or to all of them at once, and reach the settings of
 * those they manage. The current choice lives in SelectedOrganizationService, where null stands
 * for all organizations. What the template can offer is computed from that choice, the given
 * organizations$ and a list of manageable organizations that is filled in asynchronously. Choosing
 * an entry updates the service, may go to the home screen and closes the dialog.
 */
import type { ReadOnlyObservableValue } from '../../binding/contracts';
import { ignoreCancel } from '../../binding/ignoreCancel';
import { ObservableValue } from '../../binding/observableValue';
import { computed, expose, onScopeEnd } from '../../binding/screen';
import { inject } from '../../framework/injectables';
import { lazyModule } from '../../framework/modules';
import type { Organization } from '../../shared/records';

lazyModule('tavrin.dialogs').factory(
  'OrganizationSelectionDialog',
  inject(
    [
      '$state',
      '$translate',
      'SelectedOrganizationService',
      'TavrinOrganizationService',
      'TavrinUiDialogService',
      'tavrinIsOnMobilePhone',
      'tavrinLazyLoad',
    ],
    (
      $state,
      $translate,
      SelectedOrganizationService,
      TavrinOrganizationService,
      TavrinUiDialogService,
      tavrinIsOnMobilePhone,
      tavrinLazyLoad,
    ) => {
      const makeSelectDialog = tavrinLazyLoad.makeDialog('tavrin.dialogs', 'TavrinUiSelectDialog');

      const controller = (organizations$: ReadOnlyObservableValue<Organization[]>) =>
        inject(['$scope', '$dialog'], ($scope, $dialog) => {
          const { selectedOrganization$, selectedOrganizationId$ } = SelectedOrganizationService;

          const manageableOrganizations$ = ObservableValue<Organization[]>([]);
          // Asks about all organizations at once. The answers come back in the order of the
          // organizations, so the index links each answer to its organization. If one question
          // fails, the whole call rejects and the previous list stays.
          const findManageableOrganizations = async (organizations: Organization[]) => {
            const canManage = await Promise.all(
              organizations.map(({ id }) => TavrinOrganizationService.canCurrentUserManageOrganization({ organizationId: id })),
            );
            // The organizations may have changed while the answers were on their way. Comparing
            // the array itself drops an outdated answer, which could otherwise overwrite the
            // result for the newer organizations.
            if (organizations === organizations$.getValue())
              manageableOrganizations$.setValue(organizations.filter((_, index) => canManage[index]));
          };
          // Runs the search for the values of organizations$ and stops with the scope, so a closed
          // dialog no longer asks for permissions.
          onScopeEnd($scope, organizations$.stream(findManageableOrganizations));

          // With organizations 8 and 3 and 8 selected, the others are just 3, and the entry for
          // all is offered. With null selected, both appear among the others and that entry is
          // gone. A single organization never gets the entry, as it would change nothing.
          expose($scope, {
            selectedOrganization$,
            otherOrganizations$: computed($scope, [organizations$, selectedOrganizationId$], (organizations, selectedId) =>
              organizations.filter(({ id }) => id !== selectedId),
            ),
            offerAllOrganizations$: computed(
              $scope,
              [organizations$, selectedOrganizationId$],
              ({ length }, selectedId) => length > 1 && selectedId !== null,
            ),
            canManageMembers$: $scope.setupObservableValue(
              SelectedOrganizationService.setupOrganizationPermissions({ permissions: ['getOrganizationDetails'] }),
            ),
            getOrganizationInfos: SelectedOrganizationService.getOrganizationInfos,
            getOrganizationSettingsDialog: SelectedOrganizationService.getOrganizationSettingsDialog,
            // Opens the same settings dialog as above, but starting on the users tab.
            getMembersDialog: () =>
              SelectedOrganizationService.getOrganizationSettingsDialog({
                initialTab: TavrinOrganizationService.organizationSettingTabs.users,
              }),

            /** While all organizations are shown, the user chooses the one whose settings to open. */
            canOpenSettings$: computed(
              $scope,
              [manageableOrganizations$, selectedOrganizationId$],
              ({ length }, selectedId) => length > 0 && selectedId === null,
            ),
            // The choice is limited to organizations the user can manage, so it can be shorter
            // than the list in this dialog.
            getSettingsChoice: () =>
              makeSelectDialog({
                key: 'id',
                displayKey: 'name',
                title: $translate.instant('OPEN_ORGANIZATION_SETTINGS'),
                options: manageableOrganizations$,
                submitOnSelect: true,
              }),
            // The user may simply close the settings, and that cancellation must not surface as an
            // unhandled rejection.
            openSettings: ({ id }: Organization) =>
              ignoreCancel(TavrinOrganizationService.openOrganizationSettingsDialog({ organizationId: id })),

            /** Without an argument, selects all organizations. */
            selectOrganization(organization?: Organization) {
              // A missing organization becomes null, the value that the service and the computed
              // values above use for all organizations.
              const id = organization?.id ?? null;
              // Choosing what is already selected changes nothing and does not navigate, but still
              // closes the dialog below.
              if (id !== selectedOrganizationId$.getValue()) {
                SelectedOrganizationService.setSelectedOrganizationId(id);
                // On a phone, the current screen stays open after the switch.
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
