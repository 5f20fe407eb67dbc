/*
 * Provides a dialog that lists the user's organizations and a second one for the details of a
 * single organization. The list joins the organizations with the user's accesses, which supply the
 * roles, and with the current user, who determines the primary one. It hands the second dialog an
 * observable instead of a plain object, so the details follow later changes. When the organization
 * drops out of the list, that observable becomes empty and the detail dialog closes itself.
 */
import { sortBy } from 'lodash-es';
import { ignoreCancel } from '../../binding/ignoreCancel';
import { computed, expose, loadResource, onScopeEnd } from '../../binding/screen';
import { inject } from '../../framework/injectables';
import { lazyModule } from '../../framework/modules';
import { type Access, CODES } from '../../shared/records';
import { roles } from '../../shared/roles';
import type { OrganizationOfUser } from '../contracts';

/**
 * An organization without a role, which means that no matching access was found, is labelled as a
 * guest membership.
 */
const roleIdOf = ({ role }: OrganizationOfUser) => role?.translateId ?? 'ORGANIZATION_GUEST';

const listController = inject(
  ['$scope', '$translate', 'AuthenticationService', 'TavrinOrganizationService', 'TavrinStore', 'UserOrganizationDialog'],
  ($scope, $translate, { currentUser$ }, { organizationsById$ }, TavrinStore, UserOrganizationDialog) => {
    const model = TavrinStore.accesses();
    const { value$: accesses$, hasFailed$ } = loadResource<Access[]>($scope, model, () => model.load());
    const organizations$ = computed($scope, [accesses$, currentUser$, organizationsById$], (accesses, user, byId): OrganizationOfUser[] => {
      // without the accesses, the user would appear as a guest everywhere
      if (!accesses) return [];
      const shown = Object.values(byId).map((organization) => {
        // The type is compared as well as the id, because the id alone could match an access to
        // another kind of resource.
        const access = accesses.find(
          ({ resourceType, resourceId }) => resourceType === CODES.accessTypes.ORGANIZATION && resourceId === organization.id,
        );
        // `role` stays undefined if there is no access or if `roles` has no entry for its id. The
        // later code relies on this to recognize guests.
        return { ...organization, role: access && roles[access.roleId], isPrimary: organization.id === user?.organizationId };
      });
      // False sorts before true, so `!isPrimary` puts the primary organization first. Then lower
      // `sortOrder` values win, and organizations without a role come last. A primary one with
      // order 3, another with order 1 and one without a role appear in exactly this sequence. The
      // name and the id settle ties.
      return sortBy(shown, [({ isPrimary }) => !isPrimary, ({ role }) => role?.sortOrder ?? Number.POSITIVE_INFINITY, 'name', 'id']);
    });
    expose($scope, {
      organizations$,
      hasFailed$,
      // A missing or empty list of user ids is shown as one user.
      getSubTitle: (organization: OrganizationOfUser) =>
        `${$translate.instant('USER_COUNT', { users: organization.volumeDetails?.userIds?.length || 1 })} · ${$translate.instant(roleIdOf(organization))}`,
      // Looks the organization up by id on each change, because `organizations$` builds new
      // objects whenever it is recomputed. The result is undefined once the id is gone.
      getDialog: (id: number) =>
        UserOrganizationDialog({
          organization$: computed($scope, [organizations$], (all) => all.find((organization) => organization.id === id)),
        }),
    });
  },
);

lazyModule('tavrin.dialogs')
  .factory(
    'UserOrganizationsDialog',
    inject(
      ['$translate', 'TavrinUiDialogService'],
      ($translate, { createDialog }) =>
        () =>
          createDialog({
            title: $translate.instant('ORGANIZATIONS.ORGANIZATIONS'),
            isForm: false,
            templateUrl: '/templates/authentication/profile/user-organizations-dialog',
            controller: listController,
          }),
    ),
  )
  .factory(
    'UserOrganizationDialog',
    inject(
      [
        '$translate',
        'AuthenticationService',
        'TavrinConfirmService',
        'TavrinOrganizationService',
        'TavrinUiDialogService',
        'WorkspacesAndListsLiveCache',
      ],
      ($translate, AuthenticationService, TavrinConfirmService, organizations, { createDialog }, { allWorkspaces$ }) =>
        ({ organization$ }) =>
          createDialog({
            title: organization$.getValue()?.name,
            isForm: false,
            templateUrl: '/templates/authentication/profile/user-organization-dialog',
            controller: inject(['$dialog', '$scope'], ($dialog, $scope) => {
              // Read once when the dialog starts, so `organization$` must hold a value by then.
              // The actions below keep using these ids even if the observable becomes empty later.
              const target = { organizationId: organization$.getValue()!.id, userId: AuthenticationService.getCurrentUserId()! };
              // Expects the text ids in the order title, text, button. `remove` is called without
              // its service as `this`. A failed removal is caught here, so the returned promise
              // resolves in that case too.
              async function afterConfirmation(ids: string[], remove: (who: typeof target) => angular.IPromise<unknown>) {
                const [title, text, okButtonText] = ids.map((id) => $translate.instant(id));
                const isConfirmed = await TavrinConfirmService.confirmAsBoolean({
                  title,
                  text,
                  okButtonText,
                  okButtonClass: 'tavrin-button-danger',
                });
                // the organization service shows a failure in a toast
                if (isConfirmed) await remove(target).catch(console.warn);
              }
              // A guest may neither manage nor leave, since both checks need a role. An owner may
              // not leave either. Managing depends on the permission 'getOrganizationDetails' and
              // not on a particular role.
              expose($scope, {
                organization$,
                roleName$: computed($scope, [organization$], (organization) => organization && $translate.instant(roleIdOf(organization))),
                mayManage$: computed($scope, [organization$], (organization) =>
                  Boolean(organization?.role?.permissions.includes('getOrganizationDetails')),
                ),
                mayLeave$: computed($scope, [organization$], (organization) =>
                  Boolean(organization?.role && organization.role.id !== 'organizationOwner'),
                ),
                workspaces$: computed($scope, [allWorkspaces$], (all) =>
                  all
                    .filter(({ organizationId }) => organizationId === target.organizationId)
                    .map(({ id, name, lists }) => ({ id, name, listNames: lists.map((list) => list.name).join(', ') })),
                ),
                openSettings: () => ignoreCancel(organizations.openOrganizationSettingsDialog(target)),
                // Does not close the dialog itself. That happens through the listener below, once
                // the organization has disappeared from the list.
                leave: () =>
                  afterConfirmation(
                    ['LEAVE_ORGANIZATION', 'LEAVE_ORGANIZATION_MESSAGE', 'BUTTONS.LEAVE'],
                    organizations.removeUserFromOrganization,
                  ),
                removeAccesses: () =>
                  afterConfirmation(
                    ['REMOVE_ORGANIZATION_RESOURCES_ACCESSES', 'REMOVE_ORGANIZATION_RESOURCES_ACCESSES_MESSAGE', 'BUTTONS.REMOVE'],
                    organizations.removeUserFromResourcesOfAllApps,
                  ),
              });
              // The listener is removed with the scope. It cancels the dialog as soon as the
              // observable has no organization any more.
              onScopeEnd(
                $scope,
                organization$.onChange(() => organization$.getValue() || $dialog.cancel()),
              );
            }),
          }),
    ),
  );
