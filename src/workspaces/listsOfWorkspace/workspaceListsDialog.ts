/*
 * Creates a dialog for one workspace and keeps it in step with the navigation. The arguments only
 * set the starting point: a listener on the navigation bar's list replaces both ids, and the
 * workspace is looked up in the live cache from the current id. The template reads the results
 * from the scope.
 */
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
            [
              '$scope',
              'appConfig',
              'NavigationBarParameterService',
              'ObservableValue',
              'TavrinWorkspaceSettingsDialogService',
              'initialWorkspace' as '$scope',
            ],
            ($scope, appConfig, NavigationBarParameterService, ObservableValue, TavrinWorkspaceSettingsDialogService, initialWorkspace) => {
              // Changes with the navigation, unlike the argument: opened for workspace 5, it
              // becomes 8 once a list of workspace 8 is current.
              const workspaceId$ = ObservableValue<number>(workspaceId);
              const selectedListId$ = ObservableValue<number | undefined>(selectedListId);
              // docked, it stays while the user goes from list to list
              $scope.$on(
                '$destroy',
                NavigationBarParameterService.list$.onChange((list) => {
                  // The navigation bar may report no list; the last ids then stay, so the dialog
                  // does not lose its workspace.
                  if (!list) return;
                  workspaceId$.setValue(list.workspaceId);
                  selectedListId$.setValue(list.id);
                }),
              );
              // The workspace read at opening fills in while the map has no entry for the id, so
              // the template still has a record to show.
              const workspace$ = $scope.ComputedObservableValue(
                [WorkspacesAndListsLiveCache.workspacesById$, workspaceId$],
                (workspacesById, id) => workspacesById[id] ?? (initialWorkspace as unknown as WorkspaceWithLists),
              );
              Object.assign($scope, {
                workspace$,
                selectedListId$,
                ChooseHowToCreateListDialog: appConfig.getInContext('ChooseHowToCreateListDialog'),
                openWorkspaceSettingsDialog() {
                  // Read at the click and not when the dialog is created, because the workspace
                  // may have changed since then.
                  const workspace = workspace$.getValue();
                  if (workspace) TavrinWorkspaceSettingsDialogService.openWorkspaceSettingsDialogModal({ workspace });
                },
              });
            },
          ),
        }),
  ),
);
