/*
 * Passes the ownership of a list or workspace to another user. The service checks the current
 * owner and the recipient, asks for confirmation, and only then dispatches the change. The dialog
 * gathers the registered users of the resource, hands the selected one to the service and submits
 * itself once the transfer has succeeded. Refusals and failures reach the callers as rejections,
 * which they have to handle.
 */
import { unionBy } from 'lodash-es';
import { announceWhenSaved } from '../../binding/announceWhenSaved';
import { ObservableValue } from '../../binding/observableValue';
import { computed, expose, onScopeEnd } from '../../binding/screen';
import { inject } from '../../framework/injectables';
import { lazyModule } from '../../framework/modules';
import { TavrinErrorCodes } from '../../shared/errorCodes';
import type { List, User, Workspace } from '../../shared/records';
import type { TextId } from '../../shared/textIds';
import type { ActionParams } from '../../shell/contracts';
import { alreadyReported } from './memberRows';

lazyModule('tavrin.dialogs')
  .factory(
    'TransferOwnershipService',
    inject(
      ['$injector', '$q', '$translate', 'AuthenticationService', 'SharedAppLogic', 'TavrinConfirmService', 'TavrinStore', 'ToastService'],
      ($injector, $q, $translate, AuthenticationService, SharedAppLogic, TavrinConfirmService, TavrinStore, ToastService) => {
        const showToast = (id: string, type?: 'error' | 'success') =>
          ToastService.create({ ...(type && { type }), message: $translate.instant(id), showOkayButton: true });

        // Both checks come before the confirmation, so that nobody is asked to confirm a transfer
        // that is then refused.
        async function transfer({ created_by, name }: List | Workspace, user: User, action: ActionParams, textId: TextId, words = {}) {
          // Without a signed-in user the right side is undefined, which does not match a creator's
          // id, so the transfer is refused as well.
          if (created_by !== AuthenticationService.currentUser?.id) {
            showToast('TRANSFER_OWNERSHIP_DIALOG.ERROR_MESSAGES.NOT_OWNER', 'error');
            // The user has already seen the message; throwing keeps callers from treating the
            // transfer as done.
            throw TavrinErrorCodes.MISSING_PERMISSIONS;
          }
          if (created_by === user.id) {
            showToast('TRANSFER_OWNERSHIP_DIALOG.ERROR_MESSAGES.SAME_USER');
            throw TavrinErrorCodes.NOT_ELIGIBLE;
          }
          // A rejection here leaves the function before anything is dispatched.
          await TavrinConfirmService.confirm({
            title: $translate.instant('TRANSFER_OWNERSHIP_DIALOG.HEADING'),
            text: $translate.instant(textId, { ...words, name, user: user.displayname, isYours: true }),
          });
          await announceWhenSaved(
            $injector,
            () => TavrinStore.dispatch(action),
            () => showToast('TRANSFER_OWNERSHIP_DIALOG.SUCCESS', 'success'),
          );
        }

        return {
          transferOwnershipOfList({ list, user }) {
            // This only prepares the action. It is dispatched in transfer, after the checks and
            // the confirmation.
            const action = TavrinStore.list({ id: list.id }).transferOwnership({ userId: user.id });
            // The async function returns a native promise, which $q.when turns into one of the
            // framework's own.
            return $q.when(transfer(list, user, action, 'TRANSFER_OWNERSHIP_DIALOG.CONFIRM_LIST'));
          },
          transferOwnershipOfWorkspace({ workspace, user }) {
            const action = TavrinStore.workspace({ id: workspace.id }).transferOwnership({ userId: user.id });
            // A recipient from organization 5 and a workspace of organization 3 give true. The
            // flag goes only into the words of the confirmation and is not part of the action.
            const mayMove = user.organizationId !== workspace.organizationId;
            const words = { ...SharedAppLogic.getWorkspaceInterpolateParams(workspace), mayMove };
            return $q.when(transfer(workspace, user, action, 'TRANSFER_OWNERSHIP_DIALOG.CONFIRM_WORKSPACE', words));
          },
        };
      },
    ),
  )

  /** Lets the owner select the next owner among the registered members. */
  .factory(
    'TransferOwnershipDialog',
    inject(['$translate', 'TavrinUiDialogService'], ($translate, TavrinUiDialogService) => ({ list, workspace }) => {
      const resource = list ?? workspace;
      if (!resource) throw new Error('TransferOwnershipDialog requires a list or a workspace.');

      return TavrinUiDialogService.createDialog({
        title: $translate.instant('TRANSFER_OWNERSHIP_DIALOG.HEADING'),
        isForm: true,
        templateUrl: '/lazy-modules/tavrin.dialogs/transfer-ownership-dialog',
        controller: inject(
          [
            '$dialog',
            '$q',
            '$scope',
            'AuthenticationService',
            'SharedAppLogic',
            'ShareDialogService',
            'TavrinStore',
            'TransferOwnershipService',
          ],
          ($dialog, $q, $scope, AuthenticationService, SharedAppLogic, ShareDialogService, TavrinStore, TransferOwnershipService) => {
            const userIsOwner = resource.created_by === AuthenticationService.currentUser?.id;
            // Only the owner triggers a load, so for others this has to start as false; nothing
            // would ever reset it.
            const isLoading$ = ObservableValue(userIsOwner);
            const workspaceUsers$ = ObservableValue<User[]>([]);
            const listUsers$ = ObservableValue<User[]>([]);
            // Each model is paired with the observable that receives its users. A resource that
            // was not passed yields undefined and is filtered out.
            const sources = [
              workspace && { model: TavrinStore.workspaceUsers({ workspaceId: workspace.id }), users$: workspaceUsers$ },
              list && { model: TavrinStore.listUsers({ listId: list.id }), users$: listUsers$ },
            ].filter((source) => source !== undefined);

            if (userIsOwner) {
              const loads = sources.map(({ model, users$ }) => {
                // Subscribing before the load keeps changes that arrive meanwhile. The
                // subscription can deliver unregistered users too, hence the filter, whereas
                // loadRegistered is used as it comes.
                onScopeEnd(
                  $scope,
                  model.subscribe((users) => users$.setValue(users.filter(({ registered_at }) => registered_at))),
                );
                return model.loadRegistered().then((users) => users$.setValue(users));
              });
              // The first failure ends the loading state with a warning. Users from a source that
              // did load stay available.
              $q.all(loads)
                .catch((error) => console.warn('The members could not be loaded.', error))
                .finally(() => isLoading$.setValue(false));
            }

            // In users$, somebody who is in both the workspace and the list appears once: ids 1, 2
            // and 2, 3 become 1, 2, 3, with the workspace's version of user 2.
            expose($scope, {
              resource,
              userIsOwner,
              isLoading$,
              addMemberText: list
                ? $translate.instant('SHARE_DIALOG.ACTIONS.ADD_MEMBER_TO_LIST')
                : $translate.instant(
                    'SHARE_DIALOG.ACTIONS.ADD_MEMBER_TO_WORKSPACE_TITLE',
                    SharedAppLogic.getWorkspaceInterpolateParams(workspace),
                  ),
              users$: computed($scope, [workspaceUsers$, listUsers$], (ofWorkspace, ofList) => unionBy(ofWorkspace, ofList, 'id')),
              transferOwnershipToUser(user: User) {
                const transfer = list
                  ? TransferOwnershipService.transferOwnershipOfList({ list, user })
                  : TransferOwnershipService.transferOwnershipOfWorkspace({ workspace: resource as Workspace, user });
                // After a refusal or failure the dialog is not submitted, so another user can be
                // selected.
                transfer.then(() => $dialog.submit(), alreadyReported);
              },
              addMember() {
                const { containerKey } = $dialog;
                const adding = list
                  ? ShareDialogService.openListAddMemberModal({ list, containerKey })
                  : ShareDialogService.openWorkspaceAddMemberModal({ workspace: resource as Workspace, containerKey });
                // The result of adding is not used here; a new member can appear in users$ through
                // the subscriptions above.
                adding.catch(alreadyReported);
              },
            });
          },
        ),
      });
    }),
  );
