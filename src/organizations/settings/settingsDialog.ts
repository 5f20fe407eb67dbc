import type { ReadOnlyObservableValue } from '../../binding/contracts';
import { ObservableValue } from '../../binding/observableValue';
import { computed, expose, onScopeEnd } from '../../binding/screen';
import { offerLostTexts } from '../../binding/texts/lostTexts';
import { withoutSecrets } from '../../binding/texts/typedTexts';
import { inject } from '../../framework/injectables';
import { lazyModule } from '../../framework/modules';
import type { OrganizationResources } from '../../shared/records';
import type { TextId } from '../../shared/textIds';
import type { ManagedOrganization } from '../contracts';
import type { SettingsState } from './types';

lazyModule('tavrin.organization.settings')
  /** The main page of the settings. It owns the organization's record and the snapshot of resources, which all pages share. */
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
              [
                '$dialog',
                '$injector',
                '$scope',
                '$translate',
                'globals',
                'tavrinLazyLoad',
                'TavrinStore',
                'TavrinOrganizationService',
                'ToastService',
              ],
              ($dialog, $injector, $scope, $translate, globals, tavrinLazyLoad, TavrinStore, organizations, ToastService) => {
                const organization$ = ObservableValue({ id: organizationId } as ManagedOrganization);
                const state: SettingsState = {
                  organization$: organization$.readOnly(),
                  resources$: ObservableValue<OrganizationResources | null>(null),
                };
                const reloadResources = () => settings.reloadResources(state);
                let lastRequest = 0;
                let shownRequest = 0;

                /** Without the details, the pages show the summary. */
                function loadDetails() {
                  const request = ++lastRequest;
                  const show = (details: ManagedOrganization) => {
                    if (request < shownRequest) return;
                    shownRequest = request;
                    organization$.setValue(details);
                  };
                  TavrinStore.organization({ id: organizationId }).loadDetails().then(show, console.warn);
                }

                let couldManage = false;
                /** Closes the settings when the user loses the role that may see them. */
                function followRole(canManage: boolean) {
                  if (couldManage && !canManage) {
                    const { name } = organization$.getValue();
                    const containers = $injector.get('TavrinUiDialogService').openDialogContainers$.getValue();
                    const first = containers.findIndex(({ containerKey }) => containerKey === $dialog.containerKey);
                    // forms for something new close with the settings, and a name can no longer be saved
                    const typed = containers.slice(first).flatMap(({ controller }) => controller.getTypedTexts(withoutSecrets, true));
                    $dialog.cancel($dialog.reasonsToClose.stateChange);
                    if (!offerLostTexts($injector, name, typed)) {
                      ToastService.create({
                        type: ToastService.WARNING,
                        title: name,
                        message: $translate.instant('USER_TAGS_VIEW.LISTS.ACCESS_DENIED'),
                        showOkayButton: true,
                      });
                    }
                  }
                  couldManage = canManage;
                }

                onScopeEnd(
                  $scope,
                  TavrinStore.currentUser()
                    .hasPermissionsStream({ organizationId, permissions: ['getOrganizationDetails'] })
                    .subscribe(followRole),
                  // reload after every change by another user
                  organizations.organizationsById$.stream((byId) => {
                    organization$.setValue({ ...organization$.getValue(), ...byId[organizationId] });
                    loadDetails();
                  }),
                  TavrinStore.onConnectionChanged(({ onLine }) => onLine && loadDetails()),
                );
                settings.followResources($scope, state);

                interface Further {
                  opensFirst?: boolean;
                  isOpen$?: ReadOnlyObservableValue<boolean>;
                }
                const page = (
                  icon: string,
                  titleId: TextId | ReadOnlyObservableValue<TextId>,
                  getDialog: () => unknown,
                  further?: Further,
                ) => ({
                  iconClassNames: `tvi tvi-${icon}`,
                  titleId$: typeof titleId === 'string' ? ObservableValue(titleId) : titleId,
                  getDialog,
                  ...further,
                });
                const startsWithUsers = initialTab === organizations.organizationSettingTabs.users;
                const usersTitleId$ = computed($scope, [organization$], (organization) =>
                  organizations.isMultiUserOrganization(organization) ? 'USERS' : 'ORGANIZATION_DETAILS.MEMBERS',
                );
                const getUsersPage = () =>
                  organizations.isMultiUserOrganization(organization$.getValue())
                    ? $injector.get('OrganizationUsersDialog')(state)
                    : $injector.get('OrganizationAppUsersDialog')({ ...state, appType: globals.appType });
                const getGeneralPage = () => $injector.get('OrganizationGeneralSettingsDialog')(state);

                expose($scope, {
                  organization$,
                  sections: [
                    [page('settings', 'BUTTONS.SETTINGS', getGeneralPage, { opensFirst: !startsWithUsers })],
                    [
                      page('members-o', usersTitleId$, getUsersPage, { isOpen$: ObservableValue(startsWithUsers) }),
                      page('3members-o', 'GROUPS', () => $injector.get('OrganizationGroupsDialog')(state)),
                      page('folder-closed', 'RESOURCES', () => $injector.get('OrganizationResourcesDialog')(state)),
                      page('mode_widgets', 'APPS', () => $injector.get('OrganizationAppsDialog')(state)),
                    ],
                    [
                      page('private', 'AUTHENTICATION', () => $injector.get('OrganizationAuthenticationDialog')(state)),
                      page('upload-to-cloud-o', 'PROVISIONING', () =>
                        $injector.get('OrganizationProvisioningDialog')({ ...state, reloadResources }),
                      ),
                      page('key', 'PERMISSIONS', () => $injector.get('OrganizationPermissionsDialog')(state)),
                    ],
                    [
                      page('activities', 'AUDIT_LOGS', () => $injector.get('OrganizationAuditDialog')(state)),
                      page('automations-o', 'AUTOMATIONS', () =>
                        tavrinLazyLoad.makeDialog('tavrin.automations', 'OrganizationAutomationsDialog')({ organizationId }),
                      ),
                    ],
                  ],
                });
              },
            ),
          }),
    ),
  );
