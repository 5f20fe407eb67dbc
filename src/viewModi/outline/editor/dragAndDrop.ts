/*
 * Connects the rows of the outline with the shared drag-and-drop logic for subentries. The logic
 * gets the visible blocks, the root, the width and the direction of writing, and the config tells
 * the drag instance which rows may move and where they may land. During a drag the logic holds the
 * target depth, from which the dragged row takes its inset.
 */
import type { ReadOnlyObservableValue as Observable } from '../../../binding/contracts';
import { onScopeEnd } from '../../../binding/screen';
import type { ListEntriesDndConfig } from '../../../entries/contracts';
import type { Injector } from '../../../framework/injectables';
import type { ListEntry } from '../../../shared/records';
import type { Drake } from '../../../ui/contracts';
import type { Blocks } from './blocks';
import { INSET_PER_LEVEL, names } from './names';

interface Options {
  $injector: Injector;
  scope: angular.IScope;
  element: JQLite;
  blocks: Blocks;
  availableWidth$: Observable<number>;
}

export type DragAndDrop = ReturnType<typeof makeDragAndDrop>;

/** Lets the user drag blocks by their bullets: vertically to another place, horizontally to another depth. */
export function makeDragAndDrop({ $injector, scope, element, blocks, availableWidth$ }: Options) {
  const entries = $injector.get('QuilloryEntriesService');
  const { directionOfWriting$, mayEdit } = $injector.get('QuilloryCurrentNotebookService');
  const { events: scrolling } = $injector.get('TavrinUiDragAndDropScrollInterface');

  const logic = $injector.get('SubentriesDragAndDropLogic')({
    listEntries$: blocks.visibleListEntries$,
    subentriesElement$: entries.subentriesElement$,
    parentListEntry$: blocks.rootEntry$,
    availableWidth$,
    directionOfWriting$,
    insetPerLevel: INSET_PER_LEVEL,
    minWidthOfDomElements: $injector.get('tavrinIsOnMobile') ? 250 : 300,
    getListEntryForDomElement: (row) => entries.find(row.getAttribute(names.uuid)),
    applyInsetToDomElementClone({ clone, inset }) {
      const copy = clone as HTMLElement;
      // Set the direction, because the copy is dragged outside the outline.
      copy.dir = directionOfWriting$.getValue();
      // This property follows the direction set above: the inset is on the left in left-to-right
      // text, and on the right otherwise.
      copy.style.setProperty('padding-inline-start', inset);
    },
    isListEntryCollapsed: blocks.isListEntryCollapsed,
    collapseListEntry: blocks.collapseListEntry,
    openCollapsedListEntry: blocks.openCollapsedListEntry,
  });
  onScopeEnd(scope, logic.destroy);

  const config: ListEntriesDndConfig = {
    listEntryElementSelector: '[subentries-dnd-item]',
    listEntryElementHandleSelector: '[subentries-dnd-item-handle]',
    dragConfig: {
      axis: 'y',
      direction: 'vertical',
      // With a filter, rows that look adjacent may have hidden blocks between them, so their order
      // does not show the real place in the tree. A root block has a row too, but it has to stay
      // where it is.
      moves: (row: Element) => mayEdit() && !blocks.hasFilter() && !blocks.isRoot({ uuid: row.getAttribute(names.uuid) ?? '' }),
      accepts: logic.dragConfigAccepts,
    },
    onDragInstanceReady({ dragInstance }: { dragInstance: Drake }) {
      dragInstance.on('drag', () => element.trigger(scrolling.start)).on('dragend', () => element.trigger(scrolling.end));
      logic.onDragInstanceReady({ dragInstance });
    },
  };

  function getShownDepth(entry: ListEntry) {
    const target = logic.dndListEntry$.getValue()?.uuid === entry.uuid ? logic.dndTargetDepth$.getValue() : null;
    // Counts from the first level that has rows. Below a page of depth 0, a block of depth 1 is
    // shown at 0. With a root block of depth 3, the root is shown at 0 and its children at 1.
    const depth = entries.getDepth(entry) - Math.max(blocks.getRootDepth(), 1);
    // A target depth of 0 counts as well, since only null or undefined falls through to the
    // block's own depth. That depth is capped once the width is known: with a maximum of 4, a
    // block at 6 is drawn at 4. While the width is 0, there is no cap.
    return target ?? (availableWidth$.getValue() ? Math.min(depth, logic.maxVisualDepth$.getValue()) : depth);
  }

  return { logic, config, getShownDepth };
}
