/*
 * Turns prepared people into real accesses, for a list or for a workspace. The shared factory
 * sends an invitation for each entry that has an invite and dispatches a new access for each of
 * the others. The two public factories differ just in the target they pass, which says how to
 * invite and which action creates an access. The returned promise yields the users in the order
 * given, or rejects with the first failure.
 */
import { noop } from 'lodash-es';
import { v4 as createUuid } from 'uuid';
import { inject } from '../../framework/injectables';
import { lazyModule } from '../../framework/modules';
import type { User } from '../../shared/records';
import type { ActionParams } from '../../shell/contracts';
import type { Invite } from '../../workspaces/contracts';
import type { PreparedAccessUser } from '../contracts';

/**
 * The two members behave differently: invite starts the request itself, while createAccess merely
 * builds an action that still has to be dispatched.
 */
interface Target {
  invite(invite: Invite): PromiseLike<User>;
  createAccess(access: { uuid: string; userUUID: string }): ActionParams;
}

/** Grants access to all people at once. Reports a failed invitation, which does not affect the others. */
lazyModule('tavrin.dialogs')
  .factory(
    'createPreparedAccesses',
    inject(
      ['$q', '$translate', 'TavrinStore', 'ToastService'],
      ($q, $translate, TavrinStore, ToastService) => (users: readonly PreparedAccessUser[], target: Target) => {
        // Wrapping the request with $q.when makes the outcome arrive within a digest, so the toast
        // is drawn without further help.
        const send = (invite: Invite): angular.IPromise<User> =>
          $q.when(target.invite(invite)).catch((error) => {
            ToastService.create({
              type: ToastService.ERROR,
              title: `${invite.name} (${invite.email})`,
              message: $translate.instant('SHARE_DIALOG.ERROR_MESSAGES.ADD_MEMBER_FAILED'),
              showOkayButton: true,
              // offer to retry, because the dialog with the name and the email address has closed
              showCustomButton: true,
              customButtonText: $translate.instant('BUTTONS.RETRY'),
              // Sends the same invitation again. The promise of the original call has already been
              // rejected by then, so a successful retry does not reach that caller.
              onCustomButtonClicked(_event, toast) {
                toast.dismiss();
                // another failure is reported again
                send(invite).catch(noop);
              },
            });
            // Rejects again after reporting, so the caller does not take the failed invitation for
            // a success.
            return $q.reject(error);
          });
        // All requests have started before the first one can fail. With one bad invitation among
        // three people, the promise rejects, but the other two requests still run to their end.
        // For an existing user the result is the given entry, not what the dispatch returned.
        return $q.all(
          users.map((user) =>
            user.invite
              ? send(user.invite)
              : TavrinStore.dispatch(target.createAccess({ uuid: createUuid(), userUUID: user.uuid })).then((): User => user),
          ),
        );
      },
    ),
  )
  .factory(
    'CreatePreparedAccessesForList',
    inject(
      ['createPreparedAccesses', 'ListModelService', 'TavrinStore'],
      (createPreparedAccesses, ListModelService, TavrinStore) =>
        ({ list, users }) =>
          createPreparedAccesses(users, {
            invite: (invite) => ListModelService.createInviteForList(list.id, invite),
            createAccess: (access) => TavrinStore.listAccesses({ listId: list.id }).create(access),
          }),
    ),
  )
  .factory(
    'CreatePreparedAccessesForWorkspace',
    inject(
      ['createPreparedAccesses', 'TavrinStore', 'WorkspaceModelService'],
      (createPreparedAccesses, TavrinStore, WorkspaceModelService) =>
        ({ workspace, users }) =>
          createPreparedAccesses(users, {
            // Same as for lists, but with the workspace's own invitation service and accesses.
            invite: (invite) => WorkspaceModelService.createInviteForWorkspace(workspace.id, invite),
            createAccess: (access) => TavrinStore.workspaceAccesses({ workspaceId: workspace.id }).create(access),
          }),
    ),
  );
