/*
 * Supplies the text and the dialog for a button that shows a workspace's users. The workspace's id
 * drives a stream that subscribes to the users of the current workspace and loads them if the
 * right allows it. Their number then decides the text: 3 users give the count, 1 or none the text
 * for sharing.
 */
import { noop } from 'lodash-es';
import { hasRight } from '../../binding/followRight';
import { computed } from '../../binding/screen';
import { inject } from '../../framework/injectables';
import { module } from '../../framework/modules';
import type { User } from '../../shared/records';

module('tavrin.workspaces').factory(
  'WorkspaceUsersDialogToggleLogic',
  inject(['$translate', 'tavrinLazyLoad', 'TavrinStore'], ($translate, tavrinLazyLoad, TavrinStore) => (scope, workspace$) => {
    const makeDialog = tavrinLazyLoad.makeDialog('tavrin.dialogs', 'WorkspaceAccessDialog');
    const workspaceId$ = computed(scope, [workspace$], (workspace) => workspace?.id);

    const workspaceUsers$ = (scope as angular.IRootScopeService).setupObservableValue<User[]>((users$) => {
      let endPrevious = noop;
      const endFollowing = workspaceId$.stream((workspaceId) => {
        endPrevious();
        endPrevious = noop;
        // Otherwise the count of the former workspace would remain until the next users arrive.
        users$.setValue([]);
        if (workspaceId === undefined) return;
        const model = TavrinStore.workspaceUsers({ workspaceId });
        endPrevious = model.subscribe((users) => users$.setValue(users));
        hasRight(TavrinStore, { workspaceId }, 'getWorkspaceAccesses')
          .then((mayRead) => (mayRead ? model.load() : []))
          .then((users) => {
            // An answer for workspace 1 that arrives after the switch to workspace 2 is dropped,
            // or it would replace the users of 2.
            if (workspaceId$.getValue() === workspaceId) users$.setValue(users);
          })
          .catch(noop);
      });
      // Wrapped in a function, because endPrevious is replaced with each workspace and the latest
      // one has to be called.
      return [endFollowing, () => endPrevious()];
    });

    return {
      getWorkspaceUsersDialog: () => makeDialog({ workspace: workspace$.getValue()! }),
      workspaceUsers$,
      dropdownToggleText$: computed(scope, [workspaceUsers$], (users) =>
        users?.length > 1 ? $translate.instant('USER_COUNT', { users: users.length }) : $translate.instant('USER_DROPDOWN.SHARE'),
      ),
    };
  }),
);
