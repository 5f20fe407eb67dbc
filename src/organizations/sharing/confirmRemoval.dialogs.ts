/*
 * Provides `removeMember`, which asks for confirmation and then deletes an access to a list or
 * workspace. It first loads what the person would still hold afterwards, builds the question from
 * that, and offers a box for ending the remaining accesses that aren't ownerships. The tick is
 * read after the confirmation and determines which accesses end. If one of them belongs to a
 * workspace, a single request to that workspace covers the lists as well.
 */
import { partition } from 'lodash-es';
import { ObservableValue } from '../../binding/observableValue';
import { inject } from '../../framework/injectables';
import { lazyModule } from '../../framework/modules';
import type { Access, AccessesResponse, KeptAccess } from '../../shared/records';
import { path } from '../../shared/urls';
import { findRole, isOwnerRole } from './accessRules';

/**
 * The entries are read by position: title, question, and the sentence about the role that remains.
 * Both tuples must keep this order.
 */
const texts = {
  list: [
    'SHARE_DIALOG.ACTIONS.REMOVE_MEMBER_FROM_LIST',
    'SHARE_DIALOG.CONFIRM_REMOVING_MEMBER_FROM_LIST',
    'SHARE_DIALOG.MEMBER_KEEPS_ROLE',
  ],
  workspace: [
    'SHARE_DIALOG.ACTIONS.REMOVE_MEMBER_FROM_WORKSPACE',
    'SHARE_DIALOG.CONFIRM_REMOVING_MEMBER_FROM_WORKSPACE',
    'SHARE_DIALOG.MEMBER_KEEPS_ROLE_OF_GROUP',
  ],
} as const;

/** Asks before a member of a list or workspace is removed. The question says what the person keeps, and can end that too. */
lazyModule('tavrin.dialogs').factory(
  'removeMember',
  inject(
    ['$translate', 'AuthenticationService', 'TavrinConfirmService', 'TavrinRest', 'TavrinStore'],
    ($translate, AuthenticationService, TavrinConfirmService, TavrinRest, TavrinStore) => {
      // Gives undefined without a request for groups and for the current user's own access, so
      // their question mentions nothing that is kept.
      async function loadKept({ listId, workspaceId, userId }: Access) {
        if (!userId || userId === AuthenticationService.currentUser?.id) return undefined;
        const url = listId ? path`lists/${listId}/accesses` : path`workspaces/${workspaceId!}/accesses`;
        // offline, the question is asked without it
        return TavrinRest.get<AccessesResponse>(url, { keptBy: userId }).then(
          ({ kept }) => kept,
          () => undefined,
        );
      }
      const nameLists = (held: KeptAccess['accesses']) => held.map(({ listName }) => listName).join(', ');

      return async (access, name) => {
        const kept = await loadKept(access);
        // Ownerships are only mentioned in the question and never join the accesses that can be
        // ended. If nothing was loaded, `partition` returns two empty arrays.
        const [owned, others] = partition(kept?.accesses, ({ roleId }) => isOwnerRole(roleId));
        const role = findRole(kept?.roleId);
        const [title, textOfPerson, textOfRole] = texts[access.listId ? 'list' : 'workspace'];
        const text = access.listId && access.groupId ? 'SHARE_DIALOG.CONFIRM_REMOVING_ACCESS_TO_LIST' : textOfPerson;
        // The box starts ticked when leaving a workspace and unticked when leaving a list. If
        // `others` is empty no box is shown, and the value has no effect.
        const endsOthers$ = ObservableValue(!access.listId);
        // A rejected confirmation stops here, before anything is deleted. Parts of the text that
        // don't apply are undefined, false or 0, and the filter removes them before joining.
        await TavrinConfirmService.confirmDelete({
          title: $translate.instant(title),
          text: [
            $translate.instant(text, { user: name }),
            role && $translate.instant(textOfRole, { user: name, role: $translate.instant(role.translateId) }),
            !access.listId &&
              owned.length &&
              $translate.instant('SHARE_DIALOG.MEMBER_KEEPS_LISTS', { user: name, lists: nameLists(owned) }),
          ]
            .filter(Boolean)
            .join('\n'),
          okButtonText: $translate.instant('BUTTONS.REMOVE'),
          ...(others.length && {
            box: {
              text: access.listId
                ? $translate.instant('SHARE_DIALOG.ALSO_REMOVE_FROM_WORKSPACE')
                : $translate.instant('SHARE_DIALOG.ALSO_REMOVE_FROM_LISTS', { lists: nameLists(others) }),
              isTicked$: endsOthers$,
            },
          }),
        });
        const ended = [access, ...(endsOthers$.getValue() ? others : [])];
        // The workspace access may be the one passed in or one added by the tick. Say the access
        // is to list 3 and the ticked others hold one to workspace 8: the request then deletes the
        // `uuid` of the latter, with `alsoFromLists` [3].
        const ofWorkspace = ended.find(({ workspaceId }) => workspaceId);
        if (!ofWorkspace) return TavrinStore.dispatch(TavrinStore.listAccesses({ listId: access.listId! }).delete({ uuid: access.uuid }));
        const { workspaceId, uuid } = ofWorkspace;
        // one request, so that what these accesses hid in the lists stays hidden if a group still gives the workspace
        const alsoFromLists = ended.flatMap(({ listId }) => listId ?? []);
        return TavrinStore.dispatch(TavrinStore.workspaceAccesses({ workspaceId: workspaceId! }).delete({ uuid, alsoFromLists }));
      };
    },
  ),
);
