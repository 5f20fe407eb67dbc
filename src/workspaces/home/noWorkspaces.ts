import { ignoreCancel } from '../../binding/ignoreCancel';
import { computed, expose } from '../../binding/screen';
import { inject } from '../../framework/injectables';
import { module } from '../../framework/modules';

/** Stands where workspaces would: home screen and navigation say the same. */
module('tavrin.workspaces').component('tavrinNoWorkspaces', {
  templateUrl: '/templates/workspaces/tavrin-no-workspaces',
  controller: inject(
    ['$scope', 'SelectedOrganizationService', 'tavrinLazyLoad', 'WorkspaceService'],
    ($scope, { selectableOrganizations$ }, tavrinLazyLoad, WorkspaceService) => {
      const makeSelectionDialog = tavrinLazyLoad.makeDialog('tavrin.dialogs', 'OrganizationSelectionDialog');
      expose($scope, {
        /** Whoever was invited has workspaces, but none in the own organization. */
        hasOtherOrganizations$: computed($scope, [selectableOrganizations$], ({ length }) => length > 1),
        getOrganizationSelectionDialog: () => makeSelectionDialog({ organizations$: selectableOrganizations$ }),
        createWorkspace: () => ignoreCancel(WorkspaceService.openCreateWorkspaceModal()),
      });
    },
  ),
});
