/*
 * Turns a press on a card into a drag whose preview lives in its own observable value, apart from
 * the stored layout. Pointer moves and scrolling both lead to the same update, which derives
 * offsets and target anew from the state at the press. A release hands the last preview to the
 * drop, which saves positions or attaches the node elsewhere; a cancel just discards it. At most
 * one set of listeners is remembered for cleaning up, also when the scope ends.
 */
import { inDigest } from '../../binding/digest';
import { ObservableValue } from '../../binding/observableValue';
import { onScopeEnd } from '../../binding/screen';
import { isTextField } from '../../binding/utils/focus';
import type { Injector } from '../../framework/injectables';
import type { Uuid } from '../../shared/records';
import { followDrag } from './followDrag';
import { findDropTarget, moveBranch, type NodePositions, offsetOf, type Point, ROOT } from './geometry';
import type { MapState } from './mapState';
import { descendantsOf, type MapNode } from './mapTree';
import type { TreeActions } from './treeActions';
import type { Viewport } from './viewport';

/** In map units. A shorter movement counts as a click. */
const THRESHOLD = 5;
const inProgressClass = 'tavrin-mindmap-view-connected-entries-drag-and-drop-in-progress';

export interface NodeDrag {
  uuid: Uuid;
  /** Offsets shown on top of the layout, which changes only on the drop. */
  offsets: NodePositions;
  /** `ROOT` or a node's UUID. */
  target?: string;
}

interface Options {
  $injector: Injector;
  scope: angular.IScope;
  canvas: JQLite;
  map: MapState;
  viewport: Viewport;
  attach: TreeActions['attach'];
}

/** Lets the user drag a node by its card: to a free place, onto a new parent, or onto the root. Returns the state of the drag. */
export function followNodeDrags({ $injector, scope, canvas, map, viewport, attach }: Options) {
  const scrollEvents = $injector.get('TavrinUiDragAndDropScrollInterface').events;
  const drag$ = ObservableValue<NodeDrag | undefined>(undefined);
  let stopFollowing = () => {};

  // Without a target the previewed offsets become the layout. The preview stays until attaching is
  // done, so that the node does not jump back in the meantime.
  async function drop(drag: NodeDrag) {
    const tree = map.tree$.getValue();
    // The root is not an entry, so its parent is undefined. The comparison below maps this and a
    // missing ancestor to ROOT, and dropping a node on its present parent changes nothing.
    const [node, parent] = [tree.get(drag.uuid), drag.target ? tree.get(drag.target) : undefined];
    if (node && !drag.target) map.layout.change({ nodePositions: drag.offsets }, 'now');
    else if (node && (parent?.uuid ?? ROOT) !== (node.ancestors.at(-1) ?? ROOT)) await attach(node, parent);
    // Another drag may have begun while the node was being attached, and its preview must survive.
    if (drag$.getValue() === drag) drag$.setValue(undefined);
  }

  function start(node: MapNode, press: PointerEvent) {
    const zoom = map.zoom$.getValue();
    // Each update moves the branch from these positions, not from the last preview. Otherwise a
    // branch that crosses the root and returns would not get its old shape back.
    const startPositions = map.layout.nodePositions$.getValue();
    const startOffset = offsetOf(startPositions, node.uuid);
    const descendants = descendantsOf(map.tree$.getValue(), node);
    /** Measures from the root, because the canvas may grow during the drag. */
    function getScroll(): Point {
      const [box, center] = [viewport.box$.getValue(), viewport.center$.getValue()];
      return { x: box.x - center.x, y: box.y - center.y };
    }
    const startScroll = getScroll();
    let pointer: Point = { x: 0, y: 0 };
    let drag: NodeDrag | undefined;

    function update() {
      if (!drag) {
        // The longer axis decides: at zoom 0.5, 2 pixels are 4 units and still a click, 3 pixels
        // are 6 and start the drag. Once started, a drag may return to its origin without becoming
        // a click.
        if (Math.max(Math.abs(pointer.x), Math.abs(pointer.y)) / zoom <= THRESHOLD) return;
        canvas.trigger(scrollEvents.start);
        document.body.classList.add(inProgressClass);
      }
      const scroll = getScroll();
      // Scrolling counts like pointer movement. At zoom 0.5, 30 pixels of pointer and 10 of
      // scrolling move the node by 80 units.
      const along = (axis: keyof Point) => Math.round(startOffset[axis] + (pointer[axis] + scroll[axis] - startScroll[axis]) / zoom);
      const offset = { x: along('x'), y: along('y') };
      const [nodes, positions] = [map.visibleNodes$.getValue().values(), map.layout.nodePositions$.getValue()];
      drag = {
        uuid: node.uuid,
        offsets: moveBranch(startPositions, node.uuid, descendants, offset),
        target: findDropTarget(node, offset, nodes, positions, map.heightOf),
      };
      drag$.setValue(drag);
    }

    // When the canvas scrolls under a resting pointer, the node has to keep up although no pointer
    // event arrives.
    const stopScrolling = viewport.box$.onChange(update);
    const stopPointer = followDrag(press, {
      move(distance) {
        pointer = distance;
        update();
      },
      release() {
        stopFollowing();
        // After a mere click there is no drag and nothing to drop.
        inDigest(scope, () => drag && void drop(drag));
      },
      cancel() {
        stopFollowing();
        drag$.setValue(undefined);
      },
    });
    stopFollowing = () => {
      stopPointer();
      stopScrolling();
      // The end is announced only if the start was, that is, once the threshold has been passed.
      if (drag) canvas.trigger(scrollEvents.end);
      document.body.classList.remove(inProgressClass);
    };
  }

  canvas[0].addEventListener('pointerdown', (press) => {
    const target = press.target as Element;
    // Text fields keep their own pointer behaviour, such as selecting text.
    if (press.button !== 0 || !press.isPrimary || !map.mayDrag() || isTextField(target)) return;
    // Only the badge directly inside a node counts as its handle, and the UUID is read from the
    // node around it.
    const uuid = target.closest('.tavrin-mindmap-view-v2__node > .tavrin-badge')?.parentElement?.getAttribute('list-entry-uuid');
    const node = uuid && map.tree$.getValue().get(uuid);
    if (node) start(node, press);
  });
  // Wrapped in a function because each drag replaces stopFollowing.
  onScopeEnd(scope, () => stopFollowing());
  return drag$.readOnly();
}
