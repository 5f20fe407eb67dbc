/*
 * Opens the member dialog of a workspace. The organization is resolved for the controller, which
 * loads the accesses once the user is known to have the right to see them and lets
 * makeMemberSections turn them into what the template shows. Role changes, transfers and
 * invitations are left to other dialogs and services, which receive the workspace as it is at the
 * time of the click.
 */
import { followRight } from '../../binding/followRight';
import { expose, followResource, onScopeEnd } from '../../binding/screen';
import { inject, local } from '../../framework/injectables';
import { lazyModule } from '../../framework/modules';
import { listVisibilityTypes } from '../../shared/constants/lists';
import type { Access, User } from '../../shared/records';
import type { Permission } from '../../shared/roles';
import { findRole } from './accessRules';
import { alreadyReported, followAccesses } from './memberRows';
import { makeMemberSections } from './memberSections';

/** Shows the users and groups of a workspace. Every change is sent at once. */
lazyModule('tavrin.dialogs').factory(
  'WorkspaceAccessDialog',
  inject(
    [
      '$translate',
      'RoleAccessDialog',
      'SharedAppLogic',
      'ShareDialogService',
      'TavrinOrganizationService',
      'TavrinStore',
      'TavrinUiDialogService',
      'TransferOwnershipDialog',
    ],
    (
      $translate,
      RoleAccessDialog,
      SharedAppLogic,
      ShareDialogService,
      TavrinOrganizationService,
      TavrinStore,
      TavrinUiDialogService,
      TransferOwnershipDialog,
    ) =>
      ({ workspace }) => {
        const workspaceId = workspace.id;
        const words = SharedAppLogic.getWorkspaceInterpolateParams(workspace);
        const accessesModel = TavrinStore.workspaceAccesses({ workspaceId });
        // Requested as soon as the factory is called, and injected into the controller by local.
        // The organization can be null, for example after a failed load.
        const resolve = { organization: TavrinOrganizationService.getOrganizationForWorkspace({ workspaceId }) };

        return TavrinUiDialogService.createDialog({
          title: $translate.instant('WORKSPACE_SETTINGS_DIALOG.TABS.MEMBERS'),
          isForm: false,
          templateUrl: '/lazy-modules/tavrin.dialogs/workspace-access-dialog',
          resolve,
          controller: inject(
            ['$dialog', '$injector', '$scope', 'WorkspacesAndListsLiveCache', local(resolve, 'organization')],
            ($dialog, $injector, $scope, liveCache, organization) => {
              const { containerKey } = $dialog;
              // Starts with the passed workspace and then follows the store. Handlers read this
              // observable, since the argument may be outdated by the time they run.
              const workspace$ = followResource($scope, TavrinStore.workspace({ id: workspaceId }), workspace);
              const may = (permission: Permission) => followRight($scope, TavrinStore, { workspaceId }, permission);
              const { accesses$, hasFailed$, load } = followAccesses($scope, accessesModel);
              // Nothing is requested while the right is missing. If it is granted while the dialog
              // is open, the load starts then, and the stream ends with the scope.
              onScopeEnd(
                $scope,
                may('getWorkspaceAccesses').stream((isAllowed) => void (isAllowed && load())),
              );
              // The same observable serves as own and as shown accesses, because this dialog
              // displays just those of the workspace itself.
              const members = makeMemberSections($scope, $injector, {
                resource: 'workspace',
                organization,
                model: accessesModel,
                may,
                ownAccesses$: accesses$,
                shownAccesses$: accesses$,
                // Read at each call, so that a transfer made while the dialog is open is taken
                // into account.
                getCreatorId: () => workspace$.getValue().created_by,
                // This callback uses members, the constant being initialized by this very call, so
                // it must not run before makeMemberSections has returned. Null means that the user
                // may not assign roles and gets no dialog.
                getRoleDialog: (access, holder) =>
                  members.canAssignRoles$.getValue() ? RoleAccessDialog({ access, workspace: workspace$.getValue(), ...holder }) : null,
              });

              // The lists in otherLists are read from the cache once, when the dialog opens, and
              // do not follow later changes. A workspace missing from the cache gives an empty
              // selection.
              expose($scope, {
                ...members,
                otherLists: SharedAppLogic.nameListsOfOtherApps(
                  (liveCache.allWorkspacesById$.getValue()[workspaceId]?.lists ?? []).filter(
                    ({ visibility }) => visibility === listVisibilityTypes.LIST_AND_WORKSPACE_MEMBERS,
                  ),
                ),
                hasFailed$,
                reload: load,
                canTransfer$: may('transferOwnershipOfWorkspace'),
                addMemberText: $translate.instant('SHARE_DIALOG.ACTIONS.ADD_MEMBER_TO_WORKSPACE_TITLE', words),
                // An access without a known role gets an empty subtitle.
                getAccessSubtitle(access?: Access) {
                  const role = findRole(access?.roleId);
                  return role ? $translate.instant(role.translateId, words) : '';
                },
                TransferOwnershipDialog: () => TransferOwnershipDialog({ workspace: workspace$.getValue() }),
                openAddMemberDialog: () =>
                  ShareDialogService.openWorkspaceAddMemberModal({ workspace: workspace$.getValue(), containerKey }).catch(alreadyReported),
                // Only a user whose emailCount is zero or missing is invited; for others the click
                // does nothing.
                openInviteForUser: (user: User) =>
                  user.emailCount ||
                  ShareDialogService.inviteExistingWorkspaceUser({ workspace: workspace$.getValue(), user, containerKey }).catch(
                    alreadyReported,
                  ),
              });
            },
          ),
        });
      },
  ),
);
