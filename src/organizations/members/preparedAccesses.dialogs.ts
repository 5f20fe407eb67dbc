import { inject } from '../../framework/injectables';
import { lazyModule } from '../../framework/modules';
import type { User } from '../../shared/records';
import type { ActionParams } from '../../shell/contracts';
import type { Invite } from '../../workspaces/contracts';
import type { PreparedAccessUser } from '../contracts';

interface Target {
  invite(invite: Invite): PromiseLike<unknown>;
  createAccess(access: { uuid: string; userUUID: string }): ActionParams;
}

/** Gives everybody access at once. An invitation that fails is told, and keeps nobody else out. */
lazyModule('tavrin.dialogs')
  .factory(
    'createPreparedAccesses',
    inject(
      ['$q', '$translate', 'TavrinStore', 'ToastService', 'utils'],
      ($q, $translate, TavrinStore, ToastService, utils) =>
        (users: readonly PreparedAccessUser[], { invite, createAccess }: Target) =>
          $q.all(
            users.map((user) =>
              user.invite
                ? $q.when(invite(user.invite)).catch((error) => {
                    ToastService.create({
                      type: ToastService.ERROR,
                      message: $translate.instant('SHARE_DIALOG.ERROR_MESSAGES.ADD_MEMBER_FAILED'),
                      showOkayButton: true,
                    });
                    return $q.reject(error);
                  })
                : TavrinStore.dispatch(createAccess({ uuid: utils.createUUID(), userUUID: (user as User).uuid })).then(() => user),
            ),
          ),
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
            invite: (invite) => WorkspaceModelService.createInviteForWorkspace(workspace.id, invite),
            createAccess: (access) => TavrinStore.workspaceAccesses({ workspaceId: workspace.id }).create(access),
          }),
    ),
  );
