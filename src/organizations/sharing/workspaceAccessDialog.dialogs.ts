import { ObservableValue } from '../../binding/observableValue';
import { computed, expose, followResource, onScopeEnd } from '../../binding/screen';
import { inject, local } from '../../framework/injectables';
import { lazyModule } from '../../framework/modules';
import type { Access, OrganizationGroup, User } from '../../shared/records';
import { canRemove, findRole } from './accessRules';
import { alreadyReported, followAccesses, followMembers, followRights, type Member, withoutAccess } from './memberRows';

/** The users and groups of a workspace. Every change is sent at once. */
lazyModule('tavrin.dialogs').factory(
  'WorkspaceAccessDialog',
  inject(
    [
      '$translate',
      'AuthenticationService',
      'confirmMemberRemoval',
      'RoleAccessDialog',
      'SelectOrganizationGroupDialog',
      'SharedAppLogic',
      'ShareDialogService',
      'TavrinOrganizationService',
      'TavrinStore',
      'TavrinUiDialogService',
      'TransferOwnershipDialog',
      'utils',
    ],
    (
      $translate,
      AuthenticationService,
      confirmMemberRemoval,
      RoleAccessDialog,
      SelectOrganizationGroupDialog,
      SharedAppLogic,
      ShareDialogService,
      TavrinOrganizationService,
      TavrinStore,
      TavrinUiDialogService,
      TransferOwnershipDialog,
      utils,
    ) =>
      ({ workspace }) => {
        const workspaceId = workspace.id;
        const words = SharedAppLogic.getWorkspaceInterpolateParams(workspace);
        const accessesModel = TavrinStore.workspaceAccesses({ workspaceId });
        const removeMember = (name: string, { uuid }: Access) =>
          confirmMemberRemoval('workspace', name)
            .then(() => TavrinStore.dispatch(accessesModel.delete({ uuid })))
            .catch(alreadyReported);
        const resolve = { organization: TavrinOrganizationService.getOrganizationForWorkspace({ workspaceId }) };

        return TavrinUiDialogService.createDialog({
          title: $translate.instant('WORKSPACE_SETTINGS_DIALOG.TABS.MEMBERS'),
          isForm: false,
          templateUrl: '/lazy-modules/tavrin.dialogs/workspace-access-dialog',
          resolve,
          controller: inject(['$dialog', '$scope', local(resolve, 'organization')], ($dialog, $scope, organization) => {
            const { containerKey } = $dialog;
            const workspace$ = followResource($scope, TavrinStore.workspace({ id: workspaceId }), workspace);
            const may = followRights($scope, TavrinStore, { workspaceId });
            const canAssignRoles$ = may('assignRolesInWorkspace');
            const { accesses$, hasFailed$, load } = followAccesses($scope, accessesModel);
            onScopeEnd(
              $scope,
              may('getWorkspaceAccesses').stream((isAllowed) => void (isAllowed && load())),
            );
            const { users$, groups$ } = followMembers($scope, TavrinStore, accesses$, { withGroups: organization !== null });
            const groupIds$ = computed($scope, [accesses$], (held) => held.flatMap(({ groupId }) => groupId ?? []));

            const getRoleDialog = (access: Access, holder: { user?: User; group?: OrganizationGroup }) =>
              canAssignRoles$.getValue() ? RoleAccessDialog({ access, workspace: workspace$.getValue(), ...holder }) : null;

            expose($scope, {
              organization,
              words,
              hasFailed$,
              reload: load,
              usersToShow$: users$,
              groupsToShow$: groups$,
              canAssignRoles$,
              canCreateAccesses$: may('createWorkspaceAccesses'),
              canRemoveAccesses$: may('deprecateWorkspaceAccesses'),
              canTransfer$: may('transferOwnershipOfWorkspace'),
              canAccessBeRemoved: (access: Access | undefined, canRemoveAccesses: boolean) =>
                canRemove(access, AuthenticationService.currentUser?.id, canRemoveAccesses),

              getRoleText(roleId: string) {
                const role = findRole(roleId);
                return role ? $translate.instant(role.translateId, words) : '';
              },
              getGroupName: TavrinOrganizationService.getGroupName,
              getGroupMembershipSummary: TavrinOrganizationService.getGroupMembershipSummary,

              UserRoleAssignmentDialog: (user: Member<User>) => getRoleDialog(user.access, { user: withoutAccess(user) }),
              GroupRoleAssignmentDialog: (group: Member<OrganizationGroup>) => getRoleDialog(group.access, { group: withoutAccess(group) }),
              getOrganizationGroupDialog: TavrinOrganizationService.getOrganizationGroupDialog,
              TransferOwnershipDialog: () => TransferOwnershipDialog({ workspace: workspace$.getValue() }),
              WorkspaceAddGroupDialog: () =>
                organization &&
                SelectOrganizationGroupDialog({ organization$: ObservableValue(organization), disabledGroupIds$: groupIds$ }),

              openWorkspaceAddMemberDialog: () =>
                ShareDialogService.openWorkspaceAddMemberModal({ workspace: workspace$.getValue(), containerKey }).catch(alreadyReported),
              openInviteForUser: (user: User) =>
                user.emailCount ||
                ShareDialogService.inviteExistingWorkspaceUser({ workspace: workspace$.getValue(), user, containerKey }).catch(
                  alreadyReported,
                ),
              resendInvitationEmail: (user: User) => ShareDialogService.resendInvitationEmail(user).catch(alreadyReported),
              addGroupToWorkspace: ({ uuid }: OrganizationGroup) =>
                TavrinStore.dispatch(accessesModel.create({ uuid: utils.createUUID(), groupUUID: uuid })).catch(alreadyReported),
              removeUserFromWorkspace: ({ id, fullname, access }: Member<User>) =>
                id === workspace$.getValue().created_by || removeMember(fullname, access),
              removeGroupFromWorkspace: (group: Member<OrganizationGroup>) =>
                removeMember(TavrinOrganizationService.getGroupName(group), group.access),
            });
          }),
        });
      },
  ),
);
