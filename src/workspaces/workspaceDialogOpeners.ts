import { inject } from '../framework/injectables';
import { module } from '../framework/modules';
import type { Workspace } from '../shared/records';

const tab = <Id extends string>(id: Id) => ({ id });

module('tavrin.workspaces')
  .constant('TavrinWorkspaceDialogTabs', {
    settings: tab('settings'),
    members: tab('members'),
    activities: tab('activities'),
    lists: tab('lists'),
    apps: tab('apps'),
  })
  .factory(
    'WorkspaceService',
    inject(['$state', 'tavrinLazyLoad'], ($state, tavrinLazyLoad) => ({
      openCreateWorkspaceModal: () =>
        tavrinLazyLoad
          .makeDialog<undefined, Workspace>('tavrin.dialogs', 'CreateWorkspaceDialog')()
          .then((dialog) => dialog.open())
          .then((workspace) => {
            // the new one may stand below all others
            $state.go('index', { scrollDownToWorkspaceById: workspace.id });
            return workspace;
          }),
    })),
  )
  .factory(
    'TavrinWorkspaceSettingsDialogService',
    inject(['tavrinLazyLoad'], (tavrinLazyLoad) => {
      const makeWorkspaceDialog = tavrinLazyLoad.makeDialog('tavrin.dialogs', 'WorkspaceDialog');
      return {
        openWorkspaceSettingsDialogModal: (parameters) =>
          makeWorkspaceDialog(parameters).then((dialog) => dialog.open({ useAsMaster: true })),
      };
    }),
  )
  .component('tavrinWorkspaceSettingsHeaderIcon', {
    template: `<div class="tavrin-workspace-settings-header-icon">
      <tavrin-resource-icon resource="workspace$" resource-type="workspace" big-icon></tavrin-resource-icon>
    </div>`,
    controller: inject(['$attrs', '$scope', 'tavgularComponentBindings'], ($attrs, $scope, tavgularComponentBindings) => {
      Object.assign($scope, tavgularComponentBindings($scope, $attrs, { workspace$: '$' }));
    }),
  })
  .component('tavrinWorkspaceUsersDialogToggle', {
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
        const { workspace$ } = tavgularComponentBindings($scope, $attrs, { workspace$: '$' });
        Object.assign($scope, WorkspaceUsersDialogToggleLogic($scope, workspace$));
      },
    ),
  });
