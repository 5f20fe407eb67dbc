import { once } from 'lodash-es';
import type { ReadOnlyObservableValue, Unsubscribe } from '../../binding/contracts';
import { inDigest } from '../../binding/digest';
import { ObservableValue } from '../../binding/observableValue';
import { onScopeEnd } from '../../binding/screen';
import type { ListEntriesDndConfig } from '../../entries/contracts';
import type { Injector } from '../../framework/injectables';
import { jQuery } from '../../framework/jquery';
import type { ListElement, ListEntry } from '../../shared/records';
import { findDepthRange } from '../../shared/utils/entries/subentryDepths';
import { depthOf, hasChildren, INSET_PER_LEVEL, isConnected, type Place, pathOf } from '../entryData/tree';
import type { EntryScroller } from './entryScroller';
import type { RowPool } from './rowPool';
import type { TreeRows } from './treeRows';

const AUTO_OPEN_DELAY_MS = 1000;
/** A row that is dragged in from outside starts four levels left of its own depth, so that it arrives at the lowest allowed depth. */
const ARRIVAL_OFFSET = 100;
const BODY_CLASS = 'tavrin-hierarchy-view-drag-and-drop-in-progress';
const INDICATOR = 'tavrin-hierarchy-view-depth-indicator';

interface Options {
  $injector: Injector;
  scope: angular.IScope;
  pool: RowPool;
  tree: EntryScroller;
  unconnected: EntryScroller;
  selectedElement$: ReadOnlyObservableValue<ListElement>;
  /** The rows of the tree as stored. */
  connectedListEntries$: ReadOnlyObservableValue<TreeRows>;
  mayDrag(): boolean;
  isCollapsed(entry: ListEntry): boolean;
  setCollapsed(entry: ListEntry, isCollapsed: boolean): void;
  move(entry: ListEntry, place: Place): PromiseLike<unknown>;
  toInset(depth: number): string;
}

interface Drag {
  entry: ListEntry;
  startX: number;
  /** The pointer position at which the entry keeps its own depth. */
  referenceX: number;
  startAnchor: string | undefined;
  wasInTree: boolean;
  wasCollapsedForDrag: boolean;
  isCancelled: boolean;
  image?: HTMLElement;
  unfollowPointer: Unsubscribe;
}

function drawDepthIndicator(image: HTMLElement, depth: number, min: number, max: number) {
  jQuery(image).find(`.${INDICATOR}`).remove();
  const levels = Array.from({ length: max + 1 }, (_, level) =>
    jQuery(`<span class="${INDICATOR}__level">`)
      .toggleClass(`${INDICATOR}__level--active`, level === depth)
      .toggleClass(`${INDICATOR}__level--disabled`, level < min),
  );
  jQuery(image)
    .find('.tavrin-badge')
    .append(jQuery(`<span class="${INDICATOR}">`).append(levels));
}

/**
 * Lets the user drag rows within the tree, and between the tree and the unconnected entries. Vertical movement selects the place,
 * horizontal movement the depth.
 */
export function makeDragAndDrop({ $injector, scope, pool, tree, unconnected, selectedElement$, connectedListEntries$, ...view }: Options) {
  const $timeout = $injector.get('$timeout');
  const { clientX$, getCurrentKeyCode } = $injector.get('TavrinGlobalEventService');
  const scrollEvents = $injector.get('TavrinUiDragAndDropScrollInterface').events;
  /** Both stay set after the drop until the store has moved the entry. */
  const dndListEntry$ = ObservableValue<ListEntry | null>(null);
  const dndTargetDepth$ = ObservableValue.withOptions<number | null>(null, { distinctUntilChanged: true });
  let drag: Drag | undefined;
  let autoOpenTimer: angular.IPromise<void> | undefined;

  function locate(entry: ListEntry): { isInTree: boolean; above?: ListEntry; below?: ListEntry } {
    const isInTree = tree.getRows().indexOf(entry.uuid) !== -1;
    const rows = (isInTree ? tree : unconnected).getRows();
    const index = rows.indexOf(entry.uuid);
    return { isInTree, above: rows.at(index - 1), below: rows.at(index + 1) };
  }

  function cancelAutoOpen() {
    $timeout.cancel(autoOpenTimer);
    autoOpenTimer = undefined;
  }
  function openEntryAbove() {
    autoOpenTimer = undefined;
    const above = drag && locate(drag.entry).above;
    if (above && view.isCollapsed(above)) view.setCollapsed(above, false);
  }

  function updateTargetDepth() {
    const x = clientX$.getValue();
    // Without a position the finger has left the screen. Keep the depth for the drop.
    if (!drag || x === undefined) return;
    const field = selectedElement$.getValue();
    const { isInTree, above, below } = locate(drag.entry);
    if (isInTree && !drag.wasInTree) drag.referenceX = isConnected(drag.entry, field) ? drag.startX : x + ARRIVAL_OFFSET;
    drag.wasInTree = isInTree;

    const describe = (entry?: ListEntry) =>
      entry && {
        depth: depthOf(entry, field),
        path: pathOf(entry, field),
        hidesChildren: view.isCollapsed(entry) && hasChildren(entry, field),
      };
    const ownDepth = depthOf(drag.entry, field);
    const { min, max } = isInTree ? findDepthRange(ownDepth, describe(above), describe(below)) : { min: 0, max: 0 };
    const desired = isInTree ? ownDepth + Math.round((x - drag.referenceX) / INSET_PER_LEVEL) : 0;
    if (desired <= max) cancelAutoOpen();
    else autoOpenTimer ??= $timeout(openEntryAbove, AUTO_OPEN_DELAY_MS);

    const depth = Math.max(min, Math.min(desired, max));
    if (depth !== dndTargetDepth$.getValue()) inDigest(scope, () => dndTargetDepth$.setValue(depth));
    if (!drag.image) return;
    jQuery(drag.image)
      .find('.tavrin-hierarchy-view-row')
      .css('--inset', isInTree ? view.toInset(depth) : '0px')
      // Within the tree, the inset shows the horizontal movement, so the dragged image stays in its column.
      .css('translate', isInTree && drag.referenceX === drag.startX ? `${drag.startX - x}px` : 'none');
    drawDepthIndicator(drag.image, depth, min, isInTree ? max : -1);
  }

  /** Shows the rows again after one was collapsed or expanded, and keeps the dragged row below the same row. */
  function refreshRows() {
    if (!drag) return;
    const { uuid } = drag.entry;
    const { isInTree, above } = locate(drag.entry);
    const shown = connectedListEntries$.getValue();
    const former = shown.indexOf(uuid);
    const others = former === -1 ? shown : shown.without(former);
    const index = others.indexOf(above?.uuid) + 1;
    tree.show(isInTree ? others.inserted(index, drag.entry) : others, isInTree ? index : undefined);
    updateTargetDepth();
  }

  function setDragging(isDragging: boolean) {
    document.body.classList.toggle(BODY_CLASS, isDragging);
    jQuery('.tavrin-hierarchy-view__scroller').trigger(isDragging ? scrollEvents.start : scrollEvents.end);
  }

  function onDrag(row: Element) {
    const entry = pool.entryOf(row);
    if (!entry) return;
    const { isInTree, above } = locate(entry);
    const startX = clientX$.getValue() ?? 0;
    // The subtree is dragged as a single row.
    const wasCollapsedForDrag = isInTree && hasChildren(entry, selectedElement$.getValue()) && !view.isCollapsed(entry);
    drag = {
      entry,
      startX,
      referenceX: startX,
      startAnchor: above?.uuid,
      wasInTree: isInTree,
      wasCollapsedForDrag,
      isCancelled: false,
      unfollowPointer: clientX$.onChange(updateTargetDepth),
    };
    setDragging(true);
    dndListEntry$.setValue(entry);
    if (wasCollapsedForDrag) view.setCollapsed(entry, true);
    updateTargetDepth();
  }

  function stopDrag() {
    if (!drag) return;
    drag.unfollowPointer();
    drag = undefined;
    cancelAutoOpen();
    setDragging(false);
  }
  onScopeEnd(scope, stopDrag);

  /** Returns undefined if the drag changes nothing. */
  function findPlace({ entry, isCancelled, startAnchor }: Drag): Place | undefined {
    const field = selectedElement$.getValue();
    const { isInTree, above } = locate(entry);
    const targetDepth = dndTargetDepth$.getValue() ?? 0;
    const isUnmoved = isInTree
      ? isConnected(entry, field) && above?.uuid === startAnchor && targetDepth === depthOf(entry, field)
      : !isConnected(entry, field);
    return isCancelled || isUnmoved ? undefined : { beforeAnchorAllId: above?.uuid ?? null, targetDepth, connected: isInTree };
  }

  function onDragEnd() {
    if (!drag) return;
    const { entry, wasCollapsedForDrag } = drag;
    const place = findPlace(drag);
    stopDrag();
    const finish = once(() => {
      unfollowRows();
      dndTargetDepth$.setValue(null);
      dndListEntry$.setValue(null);
      if (wasCollapsedForDrag) view.setCollapsed(entry, false);
    });
    // Wait only for the optimistic update. When offline, the response can take hours.
    const unfollowRows = connectedListEntries$.onChange(() => scope.$evalAsync(finish));
    if (place) view.move(entry, place).then(finish, finish);
    else finish();
  }

  const config: ListEntriesDndConfig = {
    containerSelector:
      ':is(.tavrin-hierarchy-view__scroller, .tavrin-hierarchy-view-unconnected-entries .tavrin-entries-panel__rows) > .virtual-scroller-canvas',
    listEntryElementSelector: '[virtual-scroller-index]',
    dragConfig: {
      moves: () => view.mayDrag() && !dndListEntry$.getValue(),
      // Users cannot reorder the unconnected entries, but they can drag a row back to them.
      accepts: (row: Element, target: Element, source: Element) => !(target === source && unconnected.contains(row)),
    },
    onDragInstanceReady({ dragInstance }) {
      // Register this first, so that the handlers below see the rows where the drag has put them.
      tree.followDrags(dragInstance);
      unconnected.followDrags(dragInstance);
      dragInstance
        .on('drag', (row: Element) => inDigest(scope, () => onDrag(row)))
        .on('cloned', (image: HTMLElement) => {
          if (drag) drag.image = image;
          updateTargetDepth();
        })
        .on('shadow', () => {
          cancelAutoOpen();
          updateTargetDepth();
        })
        .on('cancel', () => {
          // The drag library also reports a drop in the same place as a cancel, but at another depth it is a move.
          if (drag) drag.isCancelled = getCurrentKeyCode() === $injector.get('EventKeyCodes').ESC;
        })
        .on('dragend', () => inDigest(scope, onDragEnd));
    },
  };
  return { config, dndListEntry$, dndTargetDepth$, refreshRows };
}
