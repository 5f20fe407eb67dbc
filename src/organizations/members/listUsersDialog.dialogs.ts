/*
 * Builds a dialog that lists the people with access to one list and lets the viewer search, add,
 * remove and re-role them. The rows start from users$ and get their access swapped for the
 * narrowed one, then pass through the paged search to the template. Rights are followed as
 * observables, so the template hands their current values to isRemovable, while getRoleDialog
 * reads its right directly. Changes go through removeMember, the share service or lazily loaded
 * dialogs, and failures of adding and removing end in alreadyReported.
 */
import { followRight } from '../../binding/followRight';
import { ObservableValue } from '../../binding/observableValue';
import { computed, expose } from '../../binding/screen';
import { inject } from '../../framework/injectables';
import { lazyModule } from '../../framework/modules';
import type { List, Uuid } from '../../shared/records';
import type { Permission } from '../../shared/roles';
import type { UserWithAccess } from '../../shell/contracts';
import { findRole, valuesOfNarrowed } from '../sharing/accessRules';
import { alreadyReported, followLimitingAccesses, followNarrowedAccesses, withoutAccess } from '../sharing/memberRows';
import { makePagedSearch } from './pagedSearch';

/** The dropdown of a list's member button. Shows who has access, and offers shortcuts to change that. */
lazyModule('tavrin.dialogs').factory(
  'ListUsersDialog',
  inject(
    [
      '$translate',
      'AuthenticationService',
      'removeMember',
      'ShareDialogService',
      'tavrinIsOnMobile',
      'tavrinLazyLoad',
      'TavrinStore',
      'TavrinUiDialogService',
    ],
    (
      $translate,
      AuthenticationService,
      removeMember,
      ShareDialogService,
      tavrinIsOnMobile,
      tavrinLazyLoad,
      TavrinStore,
      TavrinUiDialogService,
    ) =>
      ({ list$, users$, workspace$ = ObservableValue(null) }) =>
        TavrinUiDialogService.createDialog({
          listId: list$.getValue().id,
          title: $translate.instant('USER_DROPDOWN.TITLE'),
          templateUrl: '/lazy-modules/tavrin.dialogs/list-users-dialog',
          controller: inject(['$injector', '$scope'], ($injector, $scope) => {
            // These ids are read once when the dialog opens. The rights, the narrowed accesses and
            // the removal keep using them even if list$ later holds another value.
            const { id: listId, workspaceId } = list$.getValue();
            const may = (permission: Permission) => followRight($scope, TavrinStore, { listId, workspaceId }, permission);
            const canAssignRoles$ = may('assignRolesInList');
            const narrowed$ = followNarrowedAccesses($scope, $injector, listId, TavrinStore.listAccesses({ listId }));
            // Matches each user to a narrowed access by the uuid of the access, not by the user. A
            // user whose access has no narrowed counterpart keeps the original one, and a user
            // without access stays without.
            const members$ = computed($scope, [users$, narrowed$], (users, narrowed) =>
              users.map((user: UserWithAccess) => ({
                ...user,
                access: narrowed.find(({ uuid }) => uuid === user.access?.uuid) ?? user.access,
              })),
            );

            // Looks the access up by user id among the list's accesses instead of using the one on
            // the row, which may have been replaced by a narrowed version. If the user has no
            // access there, nothing is removed and no error is raised.
            async function remove({ id, fullname }: UserWithAccess) {
              const access = (await TavrinStore.listAccesses({ listId }).load()).find(({ userId }) => userId === id);
              if (access) await removeMember(access, fullname);
            }

            expose($scope, {
              listId,
              workspaceId,
              list$,
              users$,
              ...makePagedSearch($scope, members$, ({ fullname, username }) => [fullname, username]),
              isOnMobile: tavrinIsOnMobile,
              canRemoveAccesses$: may('deprecateListAccesses'),
              // A missing access or an unknown role gives an empty text, so the row shows no role
              // instead of a raw translation key.
              getRoleText({ access }: UserWithAccess) {
                const role = findRole(access?.roleId);
                return role ? $translate.instant(role.translateId) : '';
              },
              limitingAccesses$: followLimitingAccesses($scope, TavrinStore),
              // The access must belong to this very list, directly and not through a group, and
              // must not be a limiting one. The creator's row is never removable, not even by the
              // creator. For a list made by user 1, user 2 may remove their own direct access
              // without the right to remove accesses, but needs that right to remove user 3.
              isRemovable: (
                { id, access }: UserWithAccess,
                list: List | null,
                canRemoveAccesses: boolean,
                limitingAccesses: readonly Uuid[],
              ) =>
                list !== null &&
                id !== list.created_by &&
                access?.listId === list.id &&
                !access.groupId &&
                !limitingAccesses.includes(access.uuid) &&
                (canRemoveAccesses || id === AuthenticationService.currentUser?.id),
              remove: (member: UserWithAccess) => remove(member).catch(alreadyReported),
              // An access that names both a list and a user can be edited as it is. Any other,
              // such as one held through a group, is not changed: the second dialog creates a
              // separate list access, with its fields prefilled from the narrowed access. Without
              // the right to assign roles, or without an access, there is no dialog.
              getRoleDialog(member: UserWithAccess) {
                const { access } = member;
                if (!canAssignRoles$.getValue() || !access) return null;
                const parameters = { list: list$.getValue(), user: withoutAccess(member) };
                return access.listId && access.userId
                  ? tavrinLazyLoad.makeDialog('tavrin.dialogs', 'ListAccessDetailsDialog')({ access, ...parameters })
                  : tavrinLazyLoad.makeDialog('tavrin.dialogs', 'CreateListAccessDialog')({ ...parameters, ...valuesOfNarrowed(access) });
              },
              addMember: () =>
                ShareDialogService.openListAddMemberModal({ list: list$.getValue(), workspace: workspace$.getValue() ?? undefined }).catch(
                  alreadyReported,
                ),
              getListDialog: () => tavrinLazyLoad.makeDialog('tavrin.dialogs', 'ListDialog')({ list$, workspace$, initialTab: 'accesses' }),
            });
          }),
        }),
  ),
);
