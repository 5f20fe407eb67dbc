/*
 * Connects a files view to the lists that its source filter selects, and lets the user upload into
 * one of them. The followed view and the cached workspaces together determine the lists, which are
 * computed again when either changes. An upload first asks for a target list and may then
 * broadcast a reload on the scope.
 */
import '/templates/viewModi/userFiles/user-files-view.html';
import { ignoreCancel } from '../../binding/ignoreCancel';
import { computed, expose, onScopeEnd } from '../../binding/screen';
import { inject } from '../../framework/injectables';
import { lazyModule } from '../../framework/modules';
import { userAddons } from '../../shared/constants/addons';
import { makeFilesOption, uploadIntoList } from '../genericFilesView/filesTools';
import { distinct, followView, leaveWithAddon, leaveWithView } from '../userViewShared/userViewFrame';

/** Shows the files of all the view's lists. */
lazyModule('tavrin.viewModi.userFiles').controller(
  'UserFilesViewController',
  inject(
    [
      '$injector',
      '$scope',
      'appConfig',
      'globals',
      'NavigationBarParameterService',
      'UserViewSourceSelectionService',
      'WorkspacesAndListsLiveCache',
      'initialView',
    ],
    ($injector, $scope, appConfig, globals, NavigationBarParameterService, sources, { workspaces$ }, initialView) => {
      const { view, view$ } = followView($scope, initialView!);
      leaveWithAddon({ $injector, $scope }, userAddons.USER_FILES.key);
      leaveWithView({ $injector, $scope }, view);
      // The call runs at once, and what it returns is kept for the end of the scope.
      onScopeEnd($scope, NavigationBarParameterService.pretendPrimaryScrollerIsActive());
      // the notes edition does not show lists to the user
      const showsLists = globals.appType !== 'quillory';

      // The callback of lists$ reads view directly, but view$ must stay among its sources, or a
      // changed source filter would not update the lists. Without visible lists, both the source
      // filter and the grouping by list are dropped.
      expose($scope, {
        view,
        view$,
        showSourceFilter: showsLists,
        lists$: computed(
          $scope,
          [workspaces$, view$],
          (workspaces) => sources.extractListsThatMatchSourceFilterInView({ workspaces, view }),
          distinct,
        ),
        moreGroupOptions: [
          makeFilesOption($injector, 'workspaceId', 'WORKSPACE', 'tvi tvi-folder-closed'),
          ...(showsLists ? [makeFilesOption($injector, 'listId', 'LIST', 'tvi tvi-collection-two')] : []),
        ],
        async uploadFiles(files: readonly File[]) {
          const dialog = await appConfig.getInContext('SelectListDialog')?.();
          // Without a dialog or a chosen list, nothing is uploaded.
          const list = dialog && (await ignoreCancel(dialog.open({ mode: 'modal' })));
          const results = list ? await uploadIntoList($injector, list.id, files) : [];
          if (results.every(({ status }) => status === 'fulfilled')) $scope.$broadcast('tavrin-files-view:reload-files');
        },
      });
    },
  ),
);
