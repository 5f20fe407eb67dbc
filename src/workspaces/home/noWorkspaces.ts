import { noop } from 'lodash-es';
import { ignoreCancel } from '../../binding/ignoreCancel';
import { ObservableValue } from '../../binding/observableValue';
import { computed, expose } from '../../binding/screen';
import { inject } from '../../framework/injectables';
import { module } from '../../framework/modules';

/** Stands where workspaces would: home screen and navigation say the same. */
module('tavrin.workspaces').component('tavrinNoWorkspaces', {
  templateUrl: '/templates/workspaces/tavrin-no-workspaces',
  controller: inject(
    ['$scope', 'SelectedOrganizationService', 'tavrinLazyLoad', 'TavrinStore', 'WorkspaceService'],
    ($scope, { selectableOrganizations$ }, tavrinLazyLoad, TavrinStore, WorkspaceService) => {
      const isBlocked$ = ObservableValue(false);
      // Without a response the plain text stands.
      TavrinStore.getCurrentIP().then(({ isBlocked }) => isBlocked$.setValue(isBlocked), noop);
      const makeSelectionDialog = tavrinLazyLoad.makeDialog('tavrin.dialogs', 'OrganizationSelectionDialog');
      expose($scope, {
        /** An organization of the user does not admit this IP address, so its workspaces are missing. */
        isBlocked$,
        /** Whoever was invited has workspaces, but none in the own organization. */
        hasOtherOrganizations$: computed($scope, [selectableOrganizations$], ({ length }) => length > 1),
        getOrganizationSelectionDialog: () => makeSelectionDialog({ organizations$: selectableOrganizations$ }),
        createWorkspace: () => ignoreCancel(WorkspaceService.openCreateWorkspaceModal()),
      });
    },
  ),
});
