/*
 * Builds the drag-and-drop handler for lists from elements marked by CSS classes and attributes.
 * Ids are read from the DOM, the live cache decides whether a workspace can take the list, and a
 * drop becomes a store action. A drop in the same container reorders at once, while one in another
 * container first asks the user. By then the item has already moved on the page, so refusal and
 * failure both end in onRevert.
 */
import { inject } from '../../framework/injectables';
import { module } from '../../framework/modules';
import type { Drake } from '../../ui/contracts';

const dropzone = 'tavrin-workspaces__dropzone';
const open = 'tavrin-workspaces__dropzone--dragable';

const numberOf = (element: Element | null | undefined, attribute: string) => Number.parseInt(element?.getAttribute(attribute) ?? '', 10);

/** Lets the user reorder lists by dragging, and move them to other workspaces. `onRevert` redraws the lists in their old places. */
module('tavrin.workspaces').factory(
  'makeListDragging',
  inject(
    [
      '$translate',
      'attachDragAndDropScrollingToDrake',
      'handleEscDuringDragAndDrop',
      'makeDrake',
      'TavrinConfirmService',
      'TavrinStore',
      'WorkspacesAndListsLiveCache',
    ],
    (
      $translate,
      attachDragAndDropScrollingToDrake,
      handleEscDuringDragAndDrop,
      makeDrake,
      TavrinConfirmService,
      TavrinStore,
      WorkspacesAndListsLiveCache,
    ) =>
      ({ onRevert }: { onRevert: () => void }): Drake => {
        async function moveToWorkspace(listId: number, from: number, to: number, beforeAnchorId: number) {
          const [source, target] = await Promise.all([from, to].map((id) => WorkspacesAndListsLiveCache.getWorkspace({ id })));
          const list = source.lists.find(({ id }) => id === listId)?.name;
          const isWanted = await TavrinConfirmService.confirmAsBoolean({
            title: $translate.instant('WORKSPACES.MOVE_LIST_CONFIRM.TITLE', { workspace: target.name }),
            text: $translate.instant('WORKSPACES.MOVE_LIST_CONFIRM.MESSAGE', { list, workspace: target.name }),
            okButtonText: $translate.instant('WORKSPACES.MOVE_LIST_CONFIRM.MOVE'),
            okButtonClass: 'tavrin-button-small tavrin-button-primary',
          });
          // Refusing is not an error, so the redraw is called here; a rejected promise reaches it
          // through the catch in dropListItem.
          if (!isWanted) return onRevert();
          return TavrinStore.dispatch(TavrinStore.list({ id: listId }).moveToWorkspace({ workspaceId: to, beforeAnchorId }));
        }

        function dropListItem(item: Element, target: Element, source: Element) {
          const listId = numberOf(item, 'list-id');
          const targetId = numberOf(target, 'workspace-id');
          // The item already stands in its new place, so its neighbour gives the position: dropped
          // after list 7, the anchor is 7.
          const previous = item.previousElementSibling;
          // -1 stands for the first place
          const beforeAnchorId = previous ? numberOf(previous, 'list-id') : -1;
          // The item's workspace-id attribute still names the workspace it came from, while the
          // container names the one it was dropped in.
          const moving =
            target === source
              ? TavrinStore.dispatch(TavrinStore.workspace({ id: targetId }).reorderLists({ toSortId: listId, beforeAnchorId }))
              : moveToWorkspace(listId, numberOf(item, 'workspace-id'), targetId, beforeAnchorId);
          // the global handler for failed changes reports a failure
          Promise.resolve(moving).catch(onRevert);
        }

        // the button for a new list has no next sibling, and always stays last
        const isOpen = (container: Element | null, sibling: Element | null) => Boolean(container?.classList.contains(open) && sibling);
        // No containers are passed in; isContainer recognises them by class, so sections drawn
        // later take part too.
        const drake = makeDrake([], {
          isContainer: (element) => element.classList.contains(dropzone),
          moves: (item, container) => isOpen(container, item.nextElementSibling),
          // The sibling is the element the item would be put before. Null means the very end,
          // behind the button, and is refused before the cache is asked.
          accepts: (item, target, _source, sibling) =>
            isOpen(target, sibling) &&
            WorkspacesAndListsLiveCache.canPlaceList({
              listId: numberOf(item, 'list-id'),
              workspaceId: numberOf(target, 'workspace-id'),
            }),
          direction: 'mixed',
          revertOnSpill: true,
        });
        handleEscDuringDragAndDrop(drake);
        attachDragAndDropScrollingToDrake(drake);
        drake.on('drop', dropListItem);
        return drake;
      },
  ),
);
