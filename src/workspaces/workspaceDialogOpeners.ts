/*
 * Registers the tabs of the list and workspace dialogs as constants, two services that open
 * workspace dialogs, and a component for the icon in the settings header. The dialogs are
 * requested through `tavrinLazyLoad`, so opening one takes two steps: wait for the dialog, then
 * call its `open`. Callers get a promise for both steps.
 */
import type { ReadOnlyObservableValue } from '../binding/contracts';
import { ignoreCancel } from '../binding/ignoreCancel';
import { expose } from '../binding/screen';
import { inject } from '../framework/injectables';
import { module } from '../framework/modules';
import type { Workspace } from '../shared/records';

/**
 * The type parameter keeps the literal: `tab('apps')` has the type `{ id: 'apps' }` and not `{ id:
 * string }`.
 */
const tab = <Id extends string>(id: Id) => ({ id });

// A constant is the same object wherever it is injected, so its tabs can also be compared by
// identity.
module('kelbro.list').constant('ListDialogTabs', {
  settings: tab('settings'),
  accesses: tab('accesses'),
  customization: tab('customization'),
  listElements: tab('listElements'),
  apps: tab('apps'),
  automations: tab('automations'),
});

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
      // `open` resolves with the new workspace. If it rejects, the navigation is skipped and the
      // rejection reaches the caller, as there is no `ignoreCancel` here.
      openCreateWorkspaceModal: () =>
        tavrinLazyLoad
          .makeDialog('tavrin.dialogs', 'CreateWorkspaceDialog')()
          .then((dialog) => dialog.open())
          .then((workspace) => {
            // the new workspace may be below all others
            $state.go('index', { scrollDownToWorkspaceById: workspace.id });
            // Returned without waiting for the navigation to end.
            return workspace;
          }),
    })),
  )
  .factory(
    'TavrinWorkspaceSettingsDialogService',
    inject(['tavrinLazyLoad'], (tavrinLazyLoad) => {
      // Prepared once for the service, while the parameters differ with each call below.
      const makeWorkspaceDialog = tavrinLazyLoad.makeDialog('tavrin.dialogs', 'WorkspaceDialog');
      return {
        openWorkspaceSettingsDialogModal: (parameters) =>
          makeWorkspaceDialog(parameters).then((dialog) => ignoreCancel(dialog.open({ useAsMaster: true }))),
      };
    }),
  )
  .component('tavrinWorkspaceSettingsHeaderIcon', {
    template: `<div class="tavrin-workspace-settings-header-icon">
      <tavrin-resource-icon resource="workspace$" resource-type="workspace" big-icon></tavrin-resource-icon>
    </div>`,
    controller: inject(['$attrs', '$scope', 'tavgularComponentBindings'], ($attrs, $scope, tavgularComponentBindings) => {
      // Puts the bindings on the scope as they are, since the template reads `workspace$` from
      // there.
      expose($scope, tavgularComponentBindings<{ workspace$: ReadOnlyObservableValue<Workspace> }>($scope, $attrs, { workspace$: '$' }));
    }),
  });
