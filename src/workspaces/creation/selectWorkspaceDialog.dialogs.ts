import { inject } from '../../framework/injectables';
import { lazyModule } from '../../framework/modules';
import type { Workspace } from '../../shared/records';
import type { DialogHandle } from '../../ui/contracts';

lazyModule('tavrin.dialogs').factory(
  'SelectWorkspaceDialog',
  inject(
    ['appConfig', 'CreateWorkspaceDialog', 'TavrinUiSelectDialog', 'WorkspacesAndListsLiveCache'],
    (appConfig, CreateWorkspaceDialog, TavrinUiSelectDialog, { workspaces$ }) =>
      ({ workspaces, initialWorkspace } = {}) => {
        const options = workspaces ?? workspaces$.getValue().filter(appConfig.get('isWorkspaceFolder'));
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
