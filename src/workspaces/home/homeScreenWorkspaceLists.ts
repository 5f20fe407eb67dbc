/*
 * Supplies a home screen section with the lists of one workspace, followed by an entry for
 * creating a list where that is offered. The bound workspace is the source: when it changes,
 * lists$ is computed again. The section for shared lists gets no creation entry.
 */
import { uniqueId } from 'lodash-es';
import type { ReadOnlyObservableValue } from '../../binding/contracts';
import { computed, expose } from '../../binding/screen';
import { inject } from '../../framework/injectables';
import { module } from '../../framework/modules';
import type { List } from '../../shared/records';
import type { WorkspaceOrSharedLists } from '../contracts';

interface Bindings {
  workspace$: ReadOnlyObservableValue<WorkspaceOrSharedLists | undefined>;
}

/** The button for a new list, shown after the lists of a workspace. */
interface CreateListItem {
  id: string;
  isCreateListButton: true;
}

module('tavrin.workspaces').component('tavrinHomeScreenWorkspaceLists', {
  templateUrl: '/templates/workspaces/tavrin-home-screen-workspace-lists',
  controller: inject(
    ['$attrs', '$scope', 'appConfig', 'tavgularComponentBindings'],
    ($attrs, $scope, appConfig, tavgularComponentBindings) => {
      const { workspace$ } = tavgularComponentBindings<Bindings>($scope, $attrs, { workspace$: '$' });
      // Made once per section, so recomputing the lists hands out the same object and id instead
      // of a new button each time.
      const createListItem: CreateListItem = { id: uniqueId('new-list-button-'), isCreateListButton: true };

      expose($scope, {
        workspace$,
        workspaceId: workspace$.getValue()?.id,
        lists$: computed($scope, [workspace$], (workspace: WorkspaceOrSharedLists | undefined): (List | CreateListItem)[] => {
          if (!workspace) return [];
          // Only an explicit false hides the button; a missing setting shows it. A workspace with
          // two lists then yields three entries.
          const offersCreation =
            !workspace.isSharedListsWorkspace && appConfig.get('tavrinHomeScreenWorkspaceLists.showCreateListButton') !== false;
          return [...(workspace.lists ?? []), ...(offersCreation ? [createListItem] : [])];
        }),
        ChooseHowToCreateListDialog: appConfig.getInContext('ChooseHowToCreateListDialog'),
        permissionClassMap: { reorderListsInWorkspace: 'tavrin-workspaces__dropzone--dragable' },
      });
    },
  ),
});
