/*
 * Builds a dialog in which the user picks one workspace or creates a new one. The caller may pass
 * the choices and the preselected workspace, and defaults fill in whatever is left out.
 */
import { inject } from '../../framework/injectables';
import { lazyModule } from '../../framework/modules';
import type { Workspace } from '../../shared/records';
import type { DialogHandle } from '../../ui/contracts';

lazyModule('tavrin.dialogs').factory(
  'SelectWorkspaceDialog',
  inject(
    ['CreateWorkspaceDialog', 'TavrinUiSelectDialog', 'WorkspacesAndListsLiveCache'],
    (CreateWorkspaceDialog, TavrinUiSelectDialog, { getWorkspacesInWhichWeCanCreateLists }) =>
      ({ workspaces, initialWorkspace } = {}) => {
        // Read at each call, not once in the factory. An empty array from the caller is kept,
        // since `??` replaces only null and undefined.
        const options = workspaces ?? getWorkspacesInWhichWeCanCreateLists();
        return TavrinUiSelectDialog<Workspace>({
          options,
          key: 'uuid',
          displayKey: 'name',
          titleTranslateId: 'WORKSPACE',
          initialOption: initialWorkspace ?? options[0],
          getIconClassNamesForOption: () => 'tvi tvi-folder-open',
          createOptionButtonTranslateId: 'CLONE_LIST_DIALOG.NEW_WORKSPACE_OPTION',
          createOption: () => CreateWorkspaceDialog().open(),
        }) as DialogHandle<Workspace>;
      },
  ),
);
