import { noop } from 'lodash-es';
import { ignoreCancel } from '../../binding/ignoreCancel';
import { ObservableValue } from '../../binding/observableValue';
import { computed, expose } from '../../binding/screen';
import { inject } from '../../framework/injectables';
import { module } from '../../framework/modules';

/** Shown instead of workspaces, both on the home screen and in the navigation. */
module('tavrin.workspaces').component('tavrinNoWorkspaces', {
  templateUrl: '/templates/workspaces/tavrin-no-workspaces',
  controller: inject(
    ['$scope', 'SelectedOrganizationService', 'tavrinLazyLoad', 'TavrinStore', 'WorkspacesAndListsLiveCache', 'WorkspaceService'],
    ($scope, { selectableOrganizations$ }, tavrinLazyLoad, TavrinStore, { hasFailed$, retry }, WorkspaceService) => {
      const isBlocked$ = ObservableValue(false);
      // If the request fails, show the plain text.
      TavrinStore.getCurrentIP().then(({ isBlocked }) => isBlocked$.setValue(isBlocked), noop);
      const makeSelectionDialog = tavrinLazyLoad.makeDialog('tavrin.dialogs', 'OrganizationSelectionDialog');
      expose($scope, {
        hasFailed$,
        retry,
        /** True if an organization of the user does not allow this IP address, so that its workspaces are missing. */
        isBlocked$,
        /** True for users who were invited by another organization and have no workspaces in their own. */
        hasOtherOrganizations$: computed($scope, [selectableOrganizations$], ({ length }) => length > 1),
        getOrganizationSelectionDialog: () => makeSelectionDialog({ organizations$: selectableOrganizations$ }),
        createWorkspace: () => ignoreCancel(WorkspaceService.openCreateWorkspaceModal()),
      });
    },
  ),
});
