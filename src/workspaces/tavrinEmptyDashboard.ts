/*
 * Gives the template a picture that suits the current background, a dialog for creating a
 * dashboard view, and a way to open a view. The workspace comes in as an observable binding and is
 * read when the dialog is requested, so a change of workspace in the meantime is respected.
 */
import type { ReadOnlyObservableValue } from '../binding/contracts';
import { computed, expose } from '../binding/screen';
import { inject } from '../framework/injectables';
import { module } from '../framework/modules';
import type { View, Workspace } from '../shared/records';

/** Shown for a workspace of the project edition that has no dashboard yet. */
module('tavrin.workspaces').component('tavrinEmptyDashboard', {
  templateUrl: '/templates/workspaces/tavrin-empty-dashboard',
  controller: inject(
    ['$attrs', '$scope', '$state', 'BackgroundsService', 'tavgularComponentBindings', 'tavrinLazyLoad', 'TavrinUrlService'],
    ($attrs, $scope, $state, BackgroundsService, tavgularComponentBindings, tavrinLazyLoad, TavrinUrlService) => {
      const { workspace$ } = tavgularComponentBindings<{ workspace$: ReadOnlyObservableValue<Workspace> }>($scope, $attrs, {
        workspace$: '$',
      });
      // Names the module and the dialog once; the returned function is called with the parameters
      // for each dialog.
      const makeDialog = tavrinLazyLoad.makeDialog('tavrin.corvano.dialogs', 'CorvanoCreateDashboardViewDialog');
      // `activeBackground$` is a dependency although its value is not passed on: it causes the
      // path to be computed again when the background changes. A dark background gives
      // `images/user-views/dark/teamspace.png`.
      expose($scope, {
        workspace$,
        imagePath$: computed($scope, [BackgroundsService.activeBackground$], () =>
          TavrinUrlService.getStaticPath(
            `images/user-views/${BackgroundsService.isActiveBackgroundDark() ? 'dark' : 'light'}/teamspace.png`,
          ),
        ),
        getCreationDialog: () => makeDialog({ workspace: workspace$.getValue() }),
        // The state identifies the view by its short id in the parameter `v`, not by `id` or
        // `uuid`.
        openView: ({ view }: { view: View }) => $state.go('workspace', { v: view.shortId }),
      });
    },
  ),
});
