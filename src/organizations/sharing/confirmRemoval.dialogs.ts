import { partition } from 'lodash-es';
import { ObservableValue } from '../../binding/observableValue';
import { inject } from '../../framework/injectables';
import { lazyModule } from '../../framework/modules';
import type { Access, AccessesResponse, KeptAccess } from '../../shared/records';
import { path } from '../../shared/urls';
import { findRole, isOwnerRole } from './accessRules';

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
      const removeFromWorkspace = ({ workspaceId, uuid }: Access, alsoFromLists = false) =>
        TavrinStore.workspaceAccesses({ workspaceId: workspaceId! }).delete({ uuid, alsoFromLists });

      return async (access, name) => {
        const kept = await loadKept(access);
        const [owned, others] = partition(kept?.accesses, ({ roleId }) => isOwnerRole(roleId));
        const role = findRole(kept?.roleId);
        const [title, textOfPerson, textOfRole] = texts[access.listId ? 'list' : 'workspace'];
        const text = access.listId && access.groupId ? 'SHARE_DIALOG.CONFIRM_REMOVING_ACCESS_TO_LIST' : textOfPerson;
        const endsOthers$ = ObservableValue(!access.listId);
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
        const endsOthers = others.length > 0 && endsOthers$.getValue();
        const { listId, uuid } = access;
        const removal = listId ? TavrinStore.listAccesses({ listId }).delete({ uuid }) : removeFromWorkspace(access, endsOthers);
        if (!listId || !endsOthers) return TavrinStore.dispatch(removal);
        const removals = [removal, ...others.map((one) => removeFromWorkspace(one))];
        return TavrinStore.runInTransaction(({ transactionId }) =>
          Promise.all(removals.map((one) => TavrinStore.dispatch(one, { transactionId }))),
        );
      };
    },
  ),
);
