/*
 * Creates a dialog that starts with the given workspace and list and then follows the navigation.
 * Each list reported by the navigation bar updates two observed ids; the workspace, the place for
 * the rights and the template's values are derived from them. The live cache supplies the current
 * workspace record and also tells when the dialog has to close because its workspace is gone.
 */
import { followRight } from '../../binding/followRight';
import { ObservableValue } from '../../binding/observableValue';
import { computed, expose, onScopeEnd } from '../../binding/screen';
import { inject, local } from '../../framework/injectables';
import { lazyModule } from '../../framework/modules';

/** Lets the user switch between the lists of a workspace. */
lazyModule('tavrin.dialogs').factory(
  'WorkspaceListsDialog',
  inject(
    ['TavrinUiDialogService', 'WorkspacesAndListsLiveCache'],
    (TavrinUiDialogService, WorkspacesAndListsLiveCache) =>
      ({ workspaceId, selectedListId }) => {
        // The controller receives this value through local(resolve, 'initialWorkspace'), so the
        // key and that name must match.
        const resolve = { initialWorkspace: WorkspacesAndListsLiveCache.getWorkspace({ id: workspaceId }) };
        return TavrinUiDialogService.createDialog({
          isForm: false,
          templateUrl: '/templates/workspaces/workspace-lists-dialog',
          resolve,
          controller: inject(
            [
              '$dialog',
              '$scope',
              'appConfig',
              'NavigationBarParameterService',
              'TavrinStore',
              'TavrinWorkspaceSettingsDialogService',
              local(resolve, 'initialWorkspace'),
            ],
            (
              $dialog,
              $scope,
              appConfig,
              NavigationBarParameterService,
              TavrinStore,
              TavrinWorkspaceSettingsDialogService,
              initialWorkspace,
            ) => {
              const workspaceId$ = ObservableValue<number>(workspaceId);
              const selectedListId$ = ObservableValue<number | undefined>(selectedListId);
              // when docked, the dialog stays open while the user switches between lists
              onScopeEnd(
                $scope,
                NavigationBarParameterService.list$.onChange((list) => {
                  // Without a current list, the dialog keeps the last workspace and selection.
                  if (!list) return;
                  workspaceId$.setValue(list.workspaceId);
                  selectedListId$.setValue(list.id);
                }),
              );
              onScopeEnd(
                $scope,
                WorkspacesAndListsLiveCache.allWorkspacesById$.onChange((byId, former) => {
                  // Requires that the workspace was known before. If the dialog was opened for
                  // workspace 5, a change from a map with 5 to one without it counts as a removal,
                  // but a map that never had 5 does not.
                  const isRemoved = former?.[workspaceId] && !byId[workspaceId];
                  // A docked dialog stays open, because it may have moved on to a list of another
                  // workspace.
                  if (isRemoved && !$dialog.docked$.getValue()) $dialog.cancel();
                }),
              );
              // Looks the workspace up again whenever the map or the id changes, and falls back to
              // the one read at opening if the map has no entry.
              const workspace$ = computed(
                $scope,
                [WorkspacesAndListsLiveCache.workspacesById$, workspaceId$],
                (workspacesById, id) => workspacesById[id] ?? initialWorkspace,
              );
              // Derived from the observed id and not from the argument, so that both rights below
              // are those of the workspace the user has moved to.
              const place$ = computed($scope, [workspaceId$], (id) => ({ workspaceId: id }));
              expose($scope, {
                workspace$,
                mayOpenSettings$: followRight($scope, TavrinStore, place$, 'getWorkspace'),
                mayCreateLists$: followRight($scope, TavrinStore, place$, 'createListsInWorkspace'),
                selectedListId$,
                ChooseHowToCreateListDialog: appConfig.getInContext('ChooseHowToCreateListDialog'),
                openWorkspaceSettingsDialog() {
                  // Read at the click, so the settings opened are those of the workspace shown at
                  // that moment.
                  const workspace = workspace$.getValue();
                  if (workspace) void TavrinWorkspaceSettingsDialogService.openWorkspaceSettingsDialogModal({ workspace });
                },
              });
            },
          ),
        });
      },
  ),
);
