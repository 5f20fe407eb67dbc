/*
 * Saves where a list was dropped in the navigation. Within the same workspace the lists are
 * reordered at once; for another workspace the user has to confirm first. Both ways describe the
 * position by the list that now precedes the dropped one. Any failure becomes false, which tells
 * the caller that the old position still holds.
 */
import { inject } from '../../framework/injectables';
import { module } from '../../framework/modules';
import type { List } from '../../shared/records';
import type { ModelDrop } from '../../ui/contracts';

/**
 * The target is the array after the drop: it already contains the list at targetIndex.
 */
interface DroppedList extends Pick<ModelDrop<List>, 'target' | 'targetIndex'> {
  targetWorkspaceId: number;
}

declare module '../../framework/injectables' {
  interface Injectables {
    /** Saves the new position of a list that was dropped in the navigation. Resolves with false if the list keeps its old position. */
    moveDroppedList: (drop: DroppedList) => Promise<boolean>;
  }
}

module('kelbro').factory(
  'moveDroppedList',
  inject(
    ['$translate', 'TavrinConfirmService', 'TavrinStore', 'WorkspacesAndListsLiveCache'],
    ($translate, TavrinConfirmService, TavrinStore, WorkspacesAndListsLiveCache) => {
      // Resolves only if the user agrees. It also rejects if the workspace cannot be loaded, in
      // which case no dialog appears.
      async function confirmMove(list: List, workspaceId: number) {
        const workspace = await WorkspacesAndListsLiveCache.getWorkspace({ id: workspaceId });
        const names = { list: list.name, workspace: workspace.name };
        await TavrinConfirmService.confirm({
          title: $translate.instant('WORKSPACES.MOVE_LIST_CONFIRM.TITLE', names),
          text: $translate.instant('WORKSPACES.MOVE_LIST_CONFIRM.MESSAGE', names),
          okButtonText: $translate.instant('WORKSPACES.MOVE_LIST_CONFIRM.MOVE'),
          okButtonClass: 'tavrin-button-small tavrin-button-primary',
        });
      }

      return async ({ target, targetIndex, targetWorkspaceId }) => {
        const list = target[targetIndex];
        // The id of the list above, or -1 at the top. With the ids 42 and 7 in the target and 7
        // dropped at index 1, it is 42; at index 0 it is -1.
        const beforeAnchorId = target[targetIndex - 1]?.id ?? -1;
        try {
          // The record of the list still names the workspace it came from, which is how a move to
          // another one is recognized.
          if (list.workspaceId === targetWorkspaceId) {
            const workspace = TavrinStore.workspace({ id: targetWorkspaceId });
            await TavrinStore.dispatch(workspace.reorderLists({ toSortId: list.id, beforeAnchorId }));
          } else {
            await confirmMove(list, targetWorkspaceId);
            await TavrinStore.dispatch(
              TavrinStore.list({ id: list.id }).moveToWorkspace({ workspaceId: targetWorkspaceId, beforeAnchorId }),
            );
          }
          return true;
        } catch {
          // the user has cancelled, or the server has refused it, which the data SDK reports
          return false;
        }
      };
    },
  ),
);
