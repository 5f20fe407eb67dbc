/*
 * Registers two lazily loaded pages of the organization settings: one that switches apps on or off
 * for an organization, and one that manages the users of a single app. Both are built by
 * createPage and derive their rows or sections from observables, so the view follows new data
 * instead of being changed by the click handlers. The first page sends changed settings through
 * one shared update function. The second runs its user actions through a common sequence of check,
 * optional confirmation, request and reload.
 */
import { sortBy } from 'lodash-es';
import { computed, expose } from '../../binding/screen';
import { inject } from '../../framework/injectables';
import { lazyModule } from '../../framework/modules';
import { apps } from '../../shared/editions';
import type { AppType, OrganizationSettings, OrganizationUser } from '../../shared/records';
import type { ManagedOrganization } from '../contracts';
import { handled, type SwitchRow } from './pageHelpers';
import { getPrimaryEmail, groupAppUsers, noResources } from './resourceRules';

lazyModule('tavrin.organization.settings')
  .factory(
    'OrganizationAppsDialog',
    inject(
      ['OrganizationSettingsService'],
      (settings) =>
        ({ organization$ }) =>
          settings.createPage({
            titleId: 'APPS',
            templateUrl: '/lazy-modules/tavrin.organization.settings/apps-page',
            controller: inject(['$scope', 'globals', 'TavrinOrganizationService'], ($scope, globals, organizations) => {
              // The organization id is read when a change is sent, not when the page is created.
              // Callers pass just the settings they change.
              const update = settings.withError((changes: OrganizationSettings) =>
                organizations.updateSettings({ organizationId: organization$.getValue().id, settings: changes }),
              );
              // Missing settings count as false, so the selector is treated as visible until it is
              // explicitly hidden.
              const hidesSelector$ = computed($scope, [organization$], (organization) => organization.settings?.hideAppSelector === true);

              function toRow(organization: ManagedOrganization, appType: AppType): SwitchRow {
                const { name, iconClassNames } = settings.toEdition(appType);
                const isOn = organizations.isAppInstallableForOrganization({ organization, appType });
                return {
                  id: appType,
                  title: name,
                  iconClassNames,
                  isOn,
                  // Sends the opposite of the state this row was built with, for this app alone: a
                  // row that is on sends false. The row itself changes only when organization$
                  // delivers new data and the rows are computed again.
                  toggle: () => update({ installableApps: { [appType]: !isOn } }),
                };
              }

              expose($scope, {
                hidesSelector$,
                toggleSelector: () => update({ hideAppSelector: !hidesSelector$.getValue() }),
                rows$: computed($scope, [organization$], (organization) => {
                  // An app hidden from the selection is still listed if the organization has usage
                  // for it or if it is the app now running, so that its switch stays reachable.
                  const offered = Object.values(apps).filter(
                    ({ type, hiddenInAppSelection }) =>
                      organization.apps?.[type]?.usage || type === globals.appType || !hiddenInAppSelection,
                  );
                  return sortBy(
                    offered.map(({ type }) => toRow(organization, type)),
                    'title',
                  );
                }),
              });
            }),
          }),
    ),
  )

  .factory(
    'OrganizationAppUsersDialog',
    inject(
      ['OrganizationSettingsService'],
      (settings) =>
        ({ appType, ...state }) =>
          settings.createPage({
            titleId: 'ORGANIZATION_DETAILS.MEMBERS',
            templateUrl: '/lazy-modules/tavrin.organization.settings/app-users-page',
            controller: inject(
              ['$scope', 'appConfig', 'InviteToOrganizationResourceDialog', 'TavrinOrganizationService'],
              ($scope, appConfig, InviteToOrganizationResourceDialog, organizations) => {
                // Owners are excluded from both kinds of removal below, from the app's resources
                // and from the organization.
                const isOwner = ({ roleId }: OrganizationUser) => roleId === 'organizationOwner';
                const canLeaveOrganization = (user: OrganizationUser) => !isOwner(user) && !organizations.isUserGuest(user);
                // Builds a handler for one user. The order matters: a disallowed user ends it
                // before any question is asked, a rejected confirmation prevents the request, and
                // the resources are reloaded only after the request has succeeded.
                const action = (
                  isAllowed: (user: OrganizationUser) => boolean,
                  send: (target: { organizationId: number; userId: number }) => PromiseLike<unknown>,
                  confirm?: (user: OrganizationUser) => Promise<void>,
                ) =>
                  handled(async (user: OrganizationUser) => {
                    if (!isAllowed(user)) return;
                    await confirm?.(user);
                    // The organization id is read after the confirmation, so it is the one current
                    // when the request is sent.
                    await send({ organizationId: state.organization$.getValue().id, userId: user.id });
                    await settings.reloadResources(state);
                  });

                expose($scope, {
                  sections$: computed($scope, [state.resources$], (resources) => {
                    // Until resources are present the empty set is grouped instead, and the
                    // sections are computed again once they arrive.
                    const { appUsers, pendingUsers, organizationUsers } = groupAppUsers(
                      resources ?? noResources,
                      appType,
                      organizations.isUserImported,
                    );
                    // The order here is the order on the page. Sections without users are left
                    // out, so with no pending users the page goes straight from those with access
                    // to the others.
                    return [
                      { titleId: 'ORGANIZATION_APP_USERS.WITH_ACCESS', users: appUsers },
                      { titleId: 'ORGANIZATION_APP_USERS.PENDING', users: pendingUsers },
                      { titleId: 'ORGANIZATION_APP_USERS.OTHERS', users: organizationUsers },
                    ].filter(({ users }) => users.length);
                  }),
                  offersInvitation: appConfig.get('OrganizationAppUsersDialog.showInviteToOrganizationResourceDialog'),
                  // The invitation receives the same state as this page, with the app type put
                  // back in because it was split off from the parameters above.
                  getInvitationDialog: () => InviteToOrganizationResourceDialog({ ...state, appType }),
                  // A user who has not registered is shown by the primary email. The full name is
                  // used for registered users and also when no email is found.
                  getTitle: (user: OrganizationUser) => (!user.registered_at && getPrimaryEmail(user)) || user.fullname,
                  getRoleTitle: settings.getUserRoleTitle,
                  isOwner,
                  canLeaveOrganization,
                  isGuest: organizations.isUserGuest,
                  addToOrganization: action(organizations.isUserGuest, organizations.addUserToOrganization),
                  removeFromResources: action(
                    (user) => !isOwner(user),
                    (target) => organizations.removeUserFromResourcesOfApp({ ...target, appType }),
                    (user) => settings.confirmRemoval(state, user, appType),
                  ),
                  removeFromOrganization: action(canLeaveOrganization, organizations.removeUserFromOrganization, () =>
                    settings.confirm(['REMOVE_USER_FROM_ORGANIZATION', 'REMOVE_USER_FROM_ORGANIZATION_MESSAGE', 'BUTTONS.REMOVE'], {
                      isDanger: true,
                    }),
                  ),
                });
              },
            ),
          }),
    ),
  );
