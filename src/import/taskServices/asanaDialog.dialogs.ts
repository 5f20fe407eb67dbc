/*
 * Lets the user pick one Asana project and imports it as a list into the given workspace. The
 * controller loads the Asana workspaces when the dialog opens, and on submit passes the selected
 * project to `importProject`. That function announces a placeholder list first and sends the
 * request afterwards, so the list appears without waiting for the server.
 */
import { v4 as createUuid } from 'uuid';
import { ObservableValue } from '../../binding/observableValue';
import { expose } from '../../binding/screen';
import { inject } from '../../framework/injectables';
import { lazyModule } from '../../framework/modules';
import type { List } from '../../shared/records';
import { validateParameters } from '../../shared/utils/validateParameters';
import type { AsanaProject, AsanaWorkspace } from '../contracts';

lazyModule('tavrin.dialogs').factory(
  'CreateListFromAsanaDialog',
  inject(
    ['$rootScope', 'AsanaService', 'ImportLogic'],
    ($rootScope, AsanaService, logic) => (parameters) =>
      logic.createDialog('ASANA', () => {
        const { workspace } = validateParameters(parameters, { workspace: { type: 'object' } });

        async function importProject({ gid, name }: AsanaProject) {
          // Used for both the placeholder and the request. If the two differed, the server's list
          // could not take the placeholder's place.
          const uuid = createUuid();
          // shown on the home screen until the server's list with the same uuid replaces it
          const list = { name, uuid, workspaceId: workspace.id, isBuilding: true } as List;
          // `isBuilding` marks the list as unfinished, so code that waits for finished lists does
          // not count it yet.
          $rootScope.$emit('tavrin-list-added', { list });
          try {
            return await AsanaService.importAsana({ asanaProjects: [{ gid, uuid }], workspaceShortId: workspace.shortId });
          } catch (error) {
            // Takes the placeholder away again, as no list from the server will replace it. The
            // error goes on to the caller.
            $rootScope.$emit('tavrin-list-removed', { list });
            throw error;
          }
        }

        return {
          templateUrl: '/lazy-modules/tavrin.dialogs/tavrin-create-list-from-asana',
          controller: inject(['$dialog', '$scope'], ($dialog, $scope) => {
            const { workspaces$, isLoading$, selectedProject$ } = expose($scope, {
              workspaces$: ObservableValue<AsanaWorkspace[]>([]),
              isLoading$: ObservableValue<boolean>(true),
              selectedProject$: ObservableValue<AsanaProject | null>(null),
            });

            AsanaService.getAsanaWorkspaces().then(
              (workspaces) => {
                workspaces$.setValue(workspaces);
                // Set after the workspaces, so that the dialog does not look loaded while it is
                // still empty.
                isLoading$.setValue(false);
              },
              // the service has shown the failure
              () => $dialog.cancel(),
            );

            logic.importOnSubmit($dialog, () => {
              const project = selectedProject$.getValue();
              // Without a selected project this returns null and no request is sent.
              return project && importProject(project);
            });
          }),
        };
      }),
  ),
);
