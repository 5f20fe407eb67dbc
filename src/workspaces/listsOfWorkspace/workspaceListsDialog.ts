import { inject } from '../../framework/injectables';
import { module } from '../../framework/modules';
import type { WorkspaceWithLists } from '../../shared/records';

/** From one list of a workspace to the next. */
module('tavrin.workspaces').factory(
  'WorkspaceListsDialog',
  inject(
    ['TavrinUiDialogService', 'WorkspacesAndListsLiveCache'],
    (TavrinUiDialogService, WorkspacesAndListsLiveCache) =>
      ({ workspaceId, selectedListId }) =>
        TavrinUiDialogService.createDialog({
          isForm: false,
          templateUrl: '/templates/workspaces/workspace-lists-dialog',
          resolve: { initialWorkspace: WorkspacesAndListsLiveCache.getWorkspace({ id: workspaceId }) },
          controller: inject(
            ['$scope', 'appConfig', 'TavrinWorkspaceSettingsDialogService', 'initialWorkspace' as '$scope'],
            ($scope, appConfig, TavrinWorkspaceSettingsDialogService, initialWorkspace) => {
              const workspace$ = $scope.ComputedObservableValue(
                [WorkspacesAndListsLiveCache.workspacesById$],
                (workspacesById) => workspacesById[workspaceId] ?? (initialWorkspace as unknown as WorkspaceWithLists),
              );
              Object.assign($scope, {
                workspace$,
                selectedListId,
                ChooseHowToCreateListDialog: appConfig.getInContext('ChooseHowToCreateListDialog'),
                openWorkspaceSettingsDialog() {
                  const workspace = workspace$.getValue();
                  if (workspace) TavrinWorkspaceSettingsDialogService.openWorkspaceSettingsDialogModal({ workspace });
                },
              });
            },
          ),
        }),
  ),
);
