/*
 * Offers the actions that add, invite or replace one person, each starting from a dialog. The
 * methods that add somebody pass the chosen user or invite to createPreparedAccesses, which also
 * reports failed invitations and offers a retry. The methods for people who already exist dispatch
 * to the store instead and resolve with null. A cancelled dialog rejects before anything is sent,
 * since each method waits for the answer first.
 */
import { inject } from '../../framework/injectables';
import { lazyModule } from '../../framework/modules';
import type { User } from '../../shared/records';
import { validateParameters } from '../../shared/utils/validateParameters';
import type { AddMemberResult, ShareDialogService } from '../contracts';

/**
 * Describe the accepted types for validateParameters. The optional ones allow null as well as
 * undefined, so callers can pass on an empty value directly.
 */
const record = { type: 'object' } as const;
const optionalRecord = { type: ['object', 'undefined', 'null'] } as const;
const optionalText = { type: ['string', 'undefined', 'null'] } as const;

/** Adds people to a list or workspace. Users get access, and all others an invitation. */
lazyModule('tavrin.dialogs').factory(
  'ShareDialogService',
  inject(
    [
      '$translate',
      'createPreparedAccesses',
      'ListModelService',
      'TavrinConfirmService',
      'tavrinLazyLoad',
      'TavrinStore',
      'ToastService',
      'WorkspaceModelService',
    ],
    (
      $translate,
      createPreparedAccesses,
      ListModelService,
      TavrinConfirmService,
      tavrinLazyLoad,
      TavrinStore,
      ToastService,
      WorkspaceModelService,
    ): ShareDialogService => {
      const makeAddDialog = tavrinLazyLoad.makeDialog('tavrin.dialogs', 'AddMemberDialog');
      const makeInviteDialog = tavrinLazyLoad.makeDialog('tavrin.dialogs', 'InviteMemberDialog');
      // The result seeds a search or a name field, so a missing name becomes an empty text.
      const nameOf = (user: User) => (user.fullname ?? '').trim();

      // Adds a single person by way of the function for many, and unpacks the one result. For a
      // user that is the user, and for an invite the user that the invitation returned.
      const add = async ({ user, invite }: AddMemberResult, target: Parameters<typeof createPreparedAccesses>[1]) => {
        // An invite is dressed up as a prepared person. The fixed id is enough because the array
        // holds just this entry, and createPreparedAccesses reads nothing but the invite from it.
        const prepared = user ?? { id: 'invite', invite: invite!, fullname: invite!.name, isImagePreferred: false as const, initials: '' };
        const [added] = await createPreparedAccesses([prepared], target);
        return added;
      };

      return {
        async resendInvitationEmail(user) {
          const title = $translate.instant('ADD_MEMBER_DIALOG.INVITE_MEMBER_WITH_NAME', { name: user.fullname });
          // If the user does not confirm, this rejects and the method ends before a toast appears
          // or an email is requested.
          await TavrinConfirmService.confirm({
            title,
            text: $translate.instant('RESEND_INVITATION_CONFIRMATION'),
            okButtonText: $translate.instant('ADD_MEMBER_DIALOG.SEND_INVITATION'),
          });
          const toast = ToastService.create({ title, showSpinner: true, onClick: false });
          // Turns the spinner toast into its final state. The same toast is updated, so progress
          // and outcome do not show up as two messages, and from now on a click dismisses it.
          const finish = (type: 'success' | 'error', id: string) =>
            toast.update({
              type,
              message: $translate.instant(id),
              showSpinner: false,
              showOkayButton: true,
              onClick: () => toast.dismiss(),
            });
          try {
            await TavrinStore.resendInvitationEmail({ userId: user.id });
            finish('success', 'LIST_ADD_ONS.EMAIL_TO_LIST.ASSIGNMENT_EXAMPLES.EMAIL_HAS_BEEN_SENT');
            // Only the success message gets this timeout. After a failure the toast is left
            // without one, and the method still resolves because the error was shown here.
            toast.setToastTimeout(5000);
          } catch {
            finish('error', 'LIST_ADD_ONS.EMAIL_TO_LIST.ASSIGNMENT_EXAMPLES.SENDING_EMAIL_FAILED');
          }
        },

        async openListAddMemberModal(options) {
          const { list, initialSearch, containerKey, mode, toggleElement } = validateParameters(options, {
            list: record,
            workspace: optionalRecord,
            containerKey: optionalText,
            mode: optionalText,
            initialSearch: optionalText,
            toggleElement: optionalRecord,
          });
          // The dialog is loaded lazily, so it has to be awaited before it can be opened.
          const dialog = await makeAddDialog({ listId: list.id, initialSearch });
          const result = await dialog.open({ containerKey, mode, toggleElement });
          // Invitations and accesses both go to the list that the dialog was opened for.
          return add(result, {
            invite: (invite) => ListModelService.createInviteForList(list.id, invite),
            createAccess: (access) => TavrinStore.listAccesses({ listId: list.id }).create(access),
          });
        },

        async openWorkspaceAddMemberModal(options) {
          const { workspace, containerKey } = validateParameters(options, {
            workspace: record,
            containerKey: optionalText,
          });
          // Passes a workspace id instead of a list id, and no initial search.
          const dialog = await makeAddDialog({ workspaceId: workspace.id });
          return add(await dialog.open({ containerKey }), {
            invite: (invite) => WorkspaceModelService.createInviteForWorkspace(workspace.id, invite),
            createAccess: (access) => TavrinStore.workspaceAccesses({ workspaceId: workspace.id }).create(access),
          });
        },

        async inviteOrReplaceExistingListUser(options) {
          const { list, user, containerKey } = validateParameters(options, {
            list: record,
            workspace: optionalRecord,
            user: record,
            containerKey: optionalText,
          });
          // Starts the search with the name of the current person, who is disabled because
          // replacing somebody with themselves makes no sense.
          const dialog = await makeAddDialog({
            title: $translate.instant('SHARE_DIALOG.ACTIONS.INVITE_OR_REPLACE'),
            listId: list.id,
            initialSearch: nameOf(user),
            disabledUsers: [user],
          });
          const { user: replacement, invite } = await dialog.open({ containerKey });
          // Picking an existing user replaces the old one in this list: for user 4 and a chosen
          // user 7, the action gets userId 4 and replacementUserId 7. Without a picked user, the
          // invite goes to user 4, whose id stays the same.
          await TavrinStore.dispatch(
            replacement
              ? TavrinStore.listUsers({ listId: list.id }).replace({ userId: user.id, replacementUserId: replacement.id })
              : TavrinStore.user({ id: user.id }).invite(invite),
          );
          return null;
        },

        async inviteExistingWorkspaceUser(options) {
          const { user, containerKey } = validateParameters(options, {
            workspace: record,
            user: record,
            containerKey: optionalText,
          });
          // The name is already known and gets prefilled.
          const dialog = await makeInviteDialog({ user: { name: nameOf(user) } });
          // The dialog is awaited while the action is still being built, so a cancelled dialog
          // dispatches nothing.
          await TavrinStore.dispatch(TavrinStore.user({ id: user.id }).invite(await dialog.open({ containerKey })));
          return null;
        },
      } as ShareDialogService;
    },
  ),
);
