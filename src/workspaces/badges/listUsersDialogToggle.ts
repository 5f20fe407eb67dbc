import { noop, unionBy } from 'lodash-es';
import type { ReadOnlyObservableValue } from '../../binding/contracts';
import { hasRight } from '../../binding/followRight';
import { ObservableValue } from '../../binding/observableValue';
import { computed, expose, onScopeEnd } from '../../binding/screen';
import { inject } from '../../framework/injectables';
import { module } from '../../framework/modules';
import { TavrinControlsShared } from '../../shared/constants';
import type { List, User } from '../../shared/records';
import { sortUsersByRole } from '../../shared/utils/roleSorting';

const { listVisibilityTypes } = TavrinControlsShared;

/** Shows how many people can see a list, and opens a dialog with their names. */
module('kelbro').component('tavrinListUsersDialogToggle', {
  template: `<button
    type="button"
    class="tavrin-ui-text-button"
    tav-if="hasUsers$"
    translate-attr="::{ title: 'USER_DROPDOWN.TITLE' }"
    tavrin-ui-dialog-toggle="getDialog()"
    mode="dropdown"
    dockable-as="listUsers"
    preferred-dock-mode="innerLeft"
  ><i tav-class="dropdownToggleIcon$"></i><span tav-bind="dropdownToggleText$"></span></button>`,
  controller: inject(
    ['$attrs', '$scope', '$translate', 'tavgularComponentBindings', 'tavrinLazyLoad', 'TavrinStore', 'WorkspacesAndListsLiveCache'],
    ($attrs, $scope, $translate, tavgularComponentBindings, tavrinLazyLoad, TavrinStore, { allWorkspacesById$ }) => {
      const bound = tavgularComponentBindings<{ list$: ReadOnlyObservableValue<List | null | undefined> }>($scope, $attrs, { list$: '$' });
      const list$ = ObservableValue<List | null>(null);
      const listUsers$ = ObservableValue<User[]>([]);
      const workspaceUsers$ = ObservableValue<User[]>([]);
      const areUsersLoaded$ = ObservableValue<boolean>(false);
      const listIsVisibleInWorkspace$ = ObservableValue<boolean>(false);
      const workspace$ = computed(
        $scope,
        [list$, allWorkspacesById$],
        (list, workspacesById) => (list && workspacesById[list.workspaceId]) ?? null,
      );
      const allUsers$ = computed($scope, [listUsers$, workspaceUsers$], (listUsers, workspaceUsers) =>
        sortUsersByRole(unionBy(listUsers, workspaceUsers, 'id')),
      );

      let endUsers = noop;
      function followUsers(list: List | null) {
        endUsers();
        endUsers = noop;
        const isVisibleInWorkspace = list?.visibility === listVisibilityTypes.LIST_AND_WORKSPACE_MEMBERS;
        listIsVisibleInWorkspace$.setValue(isVisibleInWorkspace);
        listUsers$.setValue([]);
        workspaceUsers$.setValue([]);
        areUsersLoaded$.setValue(false);
        if (!list) return;

        const ends: (() => void)[] = [];
        let isCurrent = true;
        endUsers = () => {
          isCurrent = false;
          for (const end of ends) end();
        };
        const listUsers = TavrinStore.listUsers({ listId: list.id });
        ends.push(listUsers.subscribe((users) => listUsers$.setValue(users)));
        const workspaceId = isVisibleInWorkspace ? workspace$.getValue()?.id : undefined;
        let firstWorkspaceUsers: PromiseLike<User[]> | User[] = [];
        if (workspaceId !== undefined) {
          const workspaceUsers = TavrinStore.workspaceUsers({ workspaceId });
          ends.push(workspaceUsers.subscribe((users) => workspaceUsers$.setValue(users)));
          firstWorkspaceUsers = hasRight(TavrinStore, { workspaceId }, 'getWorkspaceAccesses').then((mayRead) =>
            mayRead ? workspaceUsers.load() : [],
          );
        }
        void Promise.all([listUsers.load(), firstWorkspaceUsers])
          .then(([users, others]) => {
            if (!isCurrent) return;
            listUsers$.setValue(users);
            workspaceUsers$.setValue(others);
          }, noop)
          .then(() => {
            if (!isCurrent) return;
            areUsersLoaded$.setValue(true);
            $scope.$applyAsync();
          });
      }

      onScopeEnd(
        $scope,
        bound.list$.stream((list) => list$.setValue(list ?? null)),
      );
      // the workspace may be loaded after the list; other changes of either don't affect the users
      const source$ = computed($scope, [list$, workspace$], (list, workspace) =>
        list ? `${list.id}/${list.visibility}/${workspace?.id}` : null,
      );
      onScopeEnd(
        $scope,
        source$.stream(() => followUsers(list$.getValue())),
      );
      onScopeEnd($scope, () => endUsers());

      const makeDialog = tavrinLazyLoad.makeDialog('tavrin.dialogs', 'ListUsersDialog');
      expose($scope, {
        // visitors of a published list may see no members, and visitors of a form may not even load them
        hasUsers$: computed($scope, [allUsers$, areUsersLoaded$], ({ length }, areLoaded) => length > 0 || !areLoaded),
        dropdownToggleText$: computed($scope, [allUsers$], ({ length }) =>
          length > 1 ? $translate.instant('USER_COUNT', { users: length }) : $translate.instant('USER_DROPDOWN.SHARE'),
        ),
        dropdownToggleIcon$: computed($scope, [list$], (list) =>
          list?.visibility === listVisibilityTypes.LIST_MEMBERS ? 'tvi tvi-members-o' : 'tvi tvi-3members-o',
        ),
        // the button is only shown if there is a list
        getDialog: () =>
          makeDialog({ list$: list$ as ReadOnlyObservableValue<List>, workspace$, users$: allUsers$, listIsVisibleInWorkspace$ }),
      });
    },
  ),
});
