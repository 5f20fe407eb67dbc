import type { ReadOnlyObservableValue } from '../../binding/contracts';
import { expose } from '../../binding/screen';
import { inject } from '../../framework/injectables';
import { module } from '../../framework/modules';
import type { Workspace } from '../../shared/records';

module('tavrin.workspaces').component('tavrinWorkspaceUsersDialogToggle', {
  template: `<button
      type="button"
      class="tavrin-ui-text-button"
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
    ['$attrs', '$scope', 'tavgularComponentBindings', 'WorkspaceUsersDialogToggleLogic'],
    ($attrs, $scope, tavgularComponentBindings, WorkspaceUsersDialogToggleLogic) => {
      const { workspace$ } = tavgularComponentBindings<{ workspace$: ReadOnlyObservableValue<Workspace> }>($scope, $attrs, {
        workspace$: '$',
      });
      expose($scope, WorkspaceUsersDialogToggleLogic($scope, workspace$));
    },
  ),
});
