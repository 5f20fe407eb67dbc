/*
 * Translates keyboard actions into operations on the map and the selection. The undo and redo keys
 * get their own listener on the window, while the returned handler serves the other actions. Both
 * look up the map on each key press, because it can be absent or replaced during the life of the
 * view.
 */
import { onScopeEnd } from '../../binding/screen';
import { isControl, isTextField } from '../../binding/utils/focus';
import type { Injector } from '../../framework/injectables';
import type { ShortcutAction } from '../../ui/contracts';
import type { HostInterface } from './bravinet/applicationController';
import type { Node } from './bravinet/model';
import type { Direction } from './neighbours';
import { type NodeSelection, SCROLL_MS } from './selection';

interface Options {
  $injector: Injector;
  scope: angular.IScope;
  selection: NodeSelection;
  zoomHandler: { zoomIn(): void; zoomOut(): void };
  getMap(): HostInterface | undefined;
  getHistory(): { canUndo: boolean; canRedo: boolean };
  mayEdit(): boolean;
  mayAdd(): boolean;
  confirmRemoval(nodes: Node[]): Promise<boolean>;
}

/** Uses the undo keys for the map as long as it has steps to undo. Otherwise they undo changes in the whole client. */
function claimUndoKeys({ $injector, scope, getMap, getHistory }: Options) {
  const [shortcuts, keys] = [$injector.get('ShortcutService'), $injector.get('TavrinGlobalEventService')];
  // The scope's id keeps the claims of several views apart, so that each releases only its own.
  const accessKey = `mindmap-history-${scope.$id}`;
  const isUndo = (event: KeyboardEvent) => shortcuts.isUndo(event) && getHistory().canUndo;
  const accepts = (event: KeyboardEvent) => isUndo(event) || (shortcuts.isRedo(event) && getHistory().canRedo);
  const onKey = (event: KeyboardEvent) => {
    // A focused text field keeps its own undo.
    if (isTextField(document.activeElement) || !keys.hasKeyListenerAccess(accessKey, event)) return;
    event.preventDefault();
    // `accepts` admits only undo and redo, so an event that is not an undo counts as a redo.
    getMap()?.[isUndo(event) ? 'undo' : 'redo']();
  };
  keys.requestExclusiveKeyListenerAccess(accessKey, accepts);
  window.addEventListener('keydown', onKey);
  // Without this, the keys would stay claimed and the listener would keep acting after the view
  // has closed.
  onScopeEnd(
    scope,
    () => window.removeEventListener('keydown', onKey),
    () => keys.releaseExclusiveKeyListenerAccess(accessKey),
  );
}

export function makeShortcuts(options: Options) {
  const { scope, selection, zoomHandler, getMap, mayEdit, mayAdd, confirmRemoval } = options;
  claimUndoKeys(options);

  async function deleteSelected() {
    // The root is left out, so selecting it together with a child deletes just the child.
    const nodes = selection.getNodes().filter((node) => !node.isRoot());
    // The user is asked last, and only if there is something to delete and the right to do so.
    if (nodes.length === 0 || !mayEdit() || !(await confirmRemoval(nodes))) return;
    // `nodes` was read beforehand, because this call clears the selection before it runs the
    // callback.
    selection.selectPreviousAfter(() => {
      getMap()?.asGesture(() => {
        for (const node of nodes) getMap()?.deleteNode(node);
      });
    });
  }

  /** `node` is set if exactly one node is selected. */
  const handlers: Record<string, (action: ShortcutAction, map: HostInterface, node?: Node) => unknown> = {
    SELECT: ({ direction, extend = false }) => selection.move(direction as Direction, extend),
    SELECT_ALL: selection.selectAll,
    DELETE_NODE: deleteSelected,
    ZOOM: ({ zoom }) => (zoom === 'in' ? zoomHandler.zoomIn() : zoomHandler.zoomOut()),
    ADD_NODE({ createNew, asSibling }, map, node) {
      // A sibling is a new child of the same parent. The root has no parent, so there the new node
      // becomes a child of the root itself.
      const created = node && createNew && mayAdd() && map.createNode((asSibling && node.parent) || node);
      if (!created) return;
      // Wait until its card has a size.
      setTimeout(() => {
        // The map may have been replaced in the meantime, and `created` would belong to the old
        // one.
        if (getMap() !== map) return;
        map.scrollToNode(created, SCROLL_MS);
        selection.select(created);
      });
    },
    MOVE_NODE({ directionX = 0, directionY = 0, amount }, map, node) {
      if (!node?.parent) return;
      // The offset is changed one axis at a time or both together: from x 100, a `directionX` of
      // -1 and an `amount` of 10 lead to x 90, while y stays as it is.
      map.moveNodeTo(node, { x: node.offset.x + directionX * Number(amount), y: node.offset.y + directionY * Number(amount) });
      map.scrollToNode(node, SCROLL_MS);
    },
    FOLD({ direction }, map, node) {
      // An arrow towards the root folds, and one away from it unfolds. For a node on the left with
      // offset -120, direction 1 gives -120 and folds, while -1 gives 120 and unfolds.
      if (node?.parent && !node.isLeaf() && mayEdit()) map.setNodeFolding(node, Number(direction) * node.offset.x < 0);
    },
  };

  return function onShortcut(action: ShortcutAction, event: KeyboardEvent) {
    const [map, handle, node, focused] = [getMap(), handlers[action.type], selection.getSingleNode(), document.activeElement];
    if (!map || !handle || isTextField(focused)) return;
    // Tab must be able to leave the map, and Space must press a focused button.
    if (action.type === 'ADD_NODE' && (!node || !mayAdd() || (isControl(focused) && !focused?.matches('.tavrin-badge')))) return;
    // Comes after the checks, so that a key that is not handled keeps its usual effect in the
    // browser.
    event.preventDefault();
    handle(action, map, node);
    scope.$applyAsync();
  };
}
