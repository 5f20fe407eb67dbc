/*
 * Builds a dialog that changes the role given by one access record of a list or workspace. The
 * factory checks its arguments and derives the offered roles; the controller then keeps the
 * selection in an observable, and no role is sent until the dialog is closed without cancelling.
 * At that point save chooses between removing the access, creating one in the list and updating
 * the existing one. Transferring ownership is a separate path, which ends by cancelling the
 * dialog.
 */
import { v4 as createUuid } from 'uuid';
import { followRight } from '../../binding/followRight';
import { ObservableValue } from '../../binding/observableValue';
import { computed, expose } from '../../binding/screen';
import { inject } from '../../framework/injectables';
import { lazyModule } from '../../framework/modules';
import type { Access, RoleId } from '../../shared/records';
import type { Role } from '../../shared/roles';
import { isOwnerRole, listRolesFor, rolesOfScope } from './accessRules';
import { alreadyReported } from './memberRows';

/** Selects the role of a user or group in a workspace or a list. */
lazyModule('tavrin.dialogs').factory(
  'RoleAccessDialog',
  inject(
    [
      '$translate',
      'removeMember',
      'SharedAppLogic',
      'TavrinOrganizationService',
      'TavrinStore',
      'TavrinUiDialogService',
      'TransferOwnershipService',
    ],
    ($translate, removeMember, SharedAppLogic, { getGroupName }, TavrinStore, TavrinUiDialogService, TransferOwnershipService) =>
      ({ access, user, group, list, workspace }) => {
        // Callers get null instead of a dialog when the holder or the resource is missing, so they
        // have to expect it.
        if (!(user || group) || !(list || workspace)) {
          console.warn(user || group ? 'List or workspace must be passed' : 'User or group must be passed');
          return null;
        }
        const offeredRoles = list ? listRolesFor.user : rolesOfScope('workspace');
        // A current role outside the offered ones becomes null, the same value that stands for no
        // role.
        const initialRoleId = offeredRoles.some(({ id }) => id === access.roleId) ? access.roleId : null;
        const isOwner = isOwnerRole(access.roleId);
        const words = SharedAppLogic.getWorkspaceInterpolateParams(workspace);

        async function createListAccess(listId: number, roleId: RoleId) {
          // The uuid is chosen here so that the new record can be found again in the result. A
          // user takes precedence: groupUUID is then null even if a group was passed too.
          const record = { uuid: createUuid(), roleId, userUUID: user?.uuid ?? null, groupUUID: user ? null : (group?.uuid ?? null) };
          const result = await TavrinStore.dispatch<unknown>(TavrinStore.listAccesses({ listId }).create(record));
          return (Array.isArray(result) && result.find(({ uuid }: Access) => uuid === record.uuid)) || record;
        }

        async function save(roleId: RoleId | null): Promise<unknown> {
          const { uuid, listId, workspaceId, userId } = access;
          if (!roleId) {
            // Only an access that ties a user directly to a list is removed; otherwise choosing no
            // role returns the access unchanged.
            if (!listId || !userId) return access;
            return removeMember(access, user?.fullname ?? '');
          }
          if (roleId === access.roleId) return access;
          // A user was passed but the access does not name one, so it is held by a group. Updating
          // it would change the role of the whole group.
          const isThroughGroup = user !== undefined && !userId;
          // An access with workspaceId 7 and no listId cannot be updated as a list access either,
          // so the holder gets a new one in the list.
          if (list && (isThroughGroup || !listId)) return createListAccess(list.id, roleId);
          if (isThroughGroup) return access;
          const model = listId
            ? TavrinStore.listAccesses({ listId })
            : TavrinStore.workspaceAccesses({ workspaceId: workspaceId as number });
          return TavrinStore.dispatch(model.update({ uuid, roleId }));
        }

        function transfer() {
          if (user && list) return TransferOwnershipService.transferOwnershipOfList({ list, user });
          return user && workspace && TransferOwnershipService.transferOwnershipOfWorkspace({ workspace, user });
        }

        return TavrinUiDialogService.createDialog({
          listId: list?.id,
          about: { listId: list?.id, workspaceId: workspace?.id, permission: list ? 'assignRolesInList' : 'assignRolesInWorkspace' },
          title: user?.fullname ?? getGroupName(group),
          isForm: true,
          isAction: true,
          templateUrl: '/lazy-modules/tavrin.dialogs/role-access-dialog',
          controller: inject(['$dialog', '$scope'], ($dialog, $scope) => {
            const roleId$ = ObservableValue<RoleId | null>(initialRoleId);
            const hasWorkspaceAccess$ = ObservableValue(Boolean(access.workspaceId));
            // A list access does not tell whether its user is also in the workspace, so the
            // members are searched for the user's id. If that fails, the value derived from the
            // access stays.
            if (list && access.listId && access.userId) {
              TavrinStore.workspaceUsers({ workspaceId: list.workspaceId })
                .load()
                .then(
                  (members) => hasWorkspaceAccess$.setValue(members.some(({ id }) => id === access.userId)),
                  // Members of a list may not be allowed to see the members of its workspace.
                  () => {},
                );
            }
            const mayTransfer$ = list
              ? followRight($scope, TavrinStore, { listId: list.id, workspaceId: null }, 'transferOwnershipOfList')
              : followRight($scope, TavrinStore, { workspaceId: workspace?.id }, 'transferOwnershipOfWorkspace');
            // The roles of an owner are locked, and nobody can be given the owner role here,
            // because ownership changes only by transfer.
            const isRoleDisabled = (role?: Role) => isOwner || isOwnerRole(role?.id);

            expose($scope, {
              heading: list
                ? $translate.instant('ROLE_IN_LIST', { list: list.name })
                : $translate.instant('ROLE_IN_WORKSPACE', { ...words, workspace: workspace?.name }),
              words,
              offeredRoles,
              offersNoRole: Boolean(list && user && !access.groupId),
              hasWorkspaceAccess$,
              roleId$,
              isRoleDisabled,
              // A disabled role leaves the selection as it is; calling this without a role selects
              // null.
              selectRole: (role?: Role) => isRoleDisabled(role) || roleId$.setValue(role?.id ?? null),
              canTransfer$: computed($scope, [mayTransfer$], (mayTransfer) => mayTransfer && !access.groupId && !isOwner),
              // Without a user, transfer returns undefined, hence the optional call. Cancelling
              // after a success keeps save from running with the selected role.
              transferOwnership: () => transfer()?.then(() => $dialog.cancel(), alreadyReported),
            });

            // After a failed save neither resolve nor reject is called, and the selection returns
            // to the initial role.
            $dialog.setCloseHandler(({ isCancel, resolve, reject }) =>
              isCancel ? reject() : save(roleId$.getValue()).then(resolve, () => roleId$.setValue(initialRoleId)),
            );
          }),
        });
      },
  ),
);
