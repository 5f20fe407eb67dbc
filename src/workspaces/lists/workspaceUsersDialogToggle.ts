/*
 * Renders the button that opens the dialog with a workspace's users, as a dropdown or, on mobile,
 * as a modal. The bound workspace feeds both the logic factory, which supplies the text and the
 * dialog, and the followed right, which decides whether the button is shown.
 */
import type { ReadOnlyObservableValue } from '../../binding/contracts';
import { followRight } from '../../binding/followRight';
import { computed, expose } from '../../binding/screen';
import { inject } from '../../framework/injectables';
import { module } from '../../framework/modules';
import type { Workspace } from '../../shared/records';

module('tavrin.workspaces').component('tavrinWorkspaceUsersDialogToggle', {
  template: `<button
      type="button"
      class="tavrin-ui-text-button"
      tav-if="maySeeMembers$"
      translate-attr="::{ title: 'USER_DROPDOWN.TITLE' }"
      tavrin-ui-dialog-toggle="getWorkspaceUsersDialog()"
      mode="dropdown"
      mode-on-mobile="modal"
      dockable-as="workspaceUsers"
      preferred-dock-mode="innerLeft"
    >
      <i class="tvi tvi-3members-o"></i><span tav-bind="dropdownToggleText$"></span>
    </button>`,
  controller: inject(
    ['$attrs', '$scope', 'tavgularComponentBindings', 'TavrinStore', 'WorkspaceUsersDialogToggleLogic'],
    ($attrs, $scope, tavgularComponentBindings, TavrinStore, WorkspaceUsersDialogToggleLogic) => {
      const { workspace$ } = tavgularComponentBindings<{ workspace$: ReadOnlyObservableValue<Workspace> }>($scope, $attrs, {
        workspace$: '$',
      });
      // A missing workspace is passed on as it is, because reading its id would throw; one with id
      // 7 gives { workspaceId: 7 }.
      const place$ = computed($scope, [workspace$], (workspace) => workspace && { workspaceId: workspace.id });
      // The template finds getWorkspaceUsersDialog and dropdownToggleText$ by name through the
      // spread, so they must keep these names in the factory.
      expose($scope, {
        ...WorkspaceUsersDialogToggleLogic($scope, workspace$),
        maySeeMembers$: followRight($scope, TavrinStore, place$, 'getWorkspaceAccesses'),
      });
    },
  ),
});
