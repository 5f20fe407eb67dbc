/*
 * Lets the user choose Microsoft To Do folders and imports them, either into a given workspace or
 * as whole groups. The token request starts while the dialog is being created, and the controller
 * receives its result through `resolve`. The controller then loads the groups, which feed the
 * selection, and on submit combines the selected ids with the loaded groups to build the request.
 */
import { v4 as createUuid } from 'uuid';
import { ObservableValue } from '../../binding/observableValue';
import { computed, expose } from '../../binding/screen';
import { inject, local } from '../../framework/injectables';
import { lazyModule } from '../../framework/modules';
import type { TodoImportGroup } from '../../shared/records';
import { type ListGroup, makeSelection } from './selection';

/**
 * Gives the folders the form that `makeSelection` expects. The groups themselves stay unchanged in
 * `groups$`, from which the request is built.
 */
const toListGroup = ({ id, name, folders }: TodoImportGroup): ListGroup => ({
  id,
  name,
  lists: folders.map((folder) => ({ ...folder, iconClassNames: 'tvi tvi-enumeration' })),
});

lazyModule('tavrin.dialogs').factory(
  'MSTodoImportDialog',
  inject(
    ['$q', 'ImportLogic', 'MSTodoService'],
    ($q, logic, MSTodoService) =>
      ({ workspace } = {}) =>
        logic.createDialog('MS_TODO', () => {
          // Do this immediately, because browsers only allow a pop-up shortly after a click. The service reports a failure, which then
          // counts as a cancel.
          const tokenRequest = $q.when(MSTodoService.getAccessToken()).catch(() => $q.reject());
          // Returns the request that is already running. Starting it in this function could be too
          // late for the pop-up.
          const resolve = { token: () => tokenRequest };
          // The uuid comes after the spread, so it replaces one that the source may carry. Each
          // call makes a new one.
          const withUuid = <Source>(source: Source) => ({ ...source, uuid: createUuid() });

          return {
            templateUrl: '/lazy-modules/tavrin.dialogs/tavrin-ms-todo-import-dialog',
            resolve,
            controller: inject(['$dialog', '$scope', local(resolve, 'token')], ($dialog, $scope, token) => {
              const groups$ = ObservableValue<TodoImportGroup[]>([]);
              const isLoading$ = ObservableValue<boolean>(true);
              // Gets a computed value, so the selection follows `groups$` when the folders arrive
              // later.
              const selection = makeSelection(
                $scope,
                computed($scope, [groups$], (groups) => groups.map(toListGroup)),
              );
              expose($scope, { groups$, isLoading$, selection });

              MSTodoService.getImportData({ token }).then(
                (groups) => {
                  groups$.setValue(groups);
                  isLoading$.setValue(false);
                },
                // the service has shown the failure
                () => $dialog.cancel(),
              );

              logic.importOnSubmit($dialog, () => {
                const ids = selection.ids$.getValue();
                // Nothing is selected, so no request is made.
                if (!ids.length) return null;
                // The selection stores whether to leave out completed tasks, while the server is
                // asked whether to include them, hence the negation.
                const options = { token, includeCompletedTasks: !selection.excludeCompletedTasks$.getValue() };
                if (workspace) {
                  const all = groups$.getValue().flatMap((group) => group.folders);
                  // Starts from the ids, so the folders keep the order of selection: ids 7 and 3
                  // give folder 7 first. An id without a folder adds nothing, because `flatMap`
                  // drops the empty array.
                  const folders = ids.flatMap((id) => all.find((folder) => folder.id === id) ?? []).map(withUuid);
                  return MSTodoService.importFolders({ ...options, workspaceShortId: workspace.shortId, folders });
                }
                // Here the loaded order counts and the group structure is kept. Each group gets a
                // uuid but its folders do not, and groups without a selected folder are left out.
                const groups = groups$
                  .getValue()
                  .map((group) => withUuid({ ...group, folders: group.folders.filter(({ id }) => ids.includes(id)) }))
                  .filter(({ folders }) => folders.length > 0);
                return MSTodoService.importGroups({ ...options, groups });
              });
            }),
          };
        }),
  ),
);
