import { rememberTemplatePlace } from '../../binding/directives/dragged';
import { keepRowsInOrder } from '../../binding/directives/lateOrder';
import { inject } from '../../framework/injectables';
import { module } from '../../framework/modules';
import type { DragEventName, DragOptions, Drake } from '../contracts';
import { makeRoom } from './makeRoom';
import { makeMirror } from './mirror';
import { type Home, homeOf, neighboursIn, siblingAt } from './place';
import { type Carrier, carry, letGo, listenToPresses, type Point } from './press';

interface Drag {
  /** The element that the user drags. */
  item: Element;
  /** The element that marks where the item would be dropped: the item itself, or its copy. */
  placeholder: Element;
  isCopy: boolean;
  source: Element;
  home: Home;
  /** The container under the pointer that accepts the item. */
  over?: Element;
  /** The pointer position. On a locked axis, this stays the initial position. */
  point: Point;
  carrier: Carrier;
  end: () => void;
}

const placeholderClass = 'tavrin-ui-drag-placeholder';
/** Marks placeholders of items that are no cards, because cards have their own styles for dragging. */
const plainClass = 'tavrin-ui-drag-placeholder--plain';
const inProgressClass = 'tavrin-ui-dragging';
/**
 * The interval in ms at which the position is checked while the pointer rests, because grids scroll without an event and lists can
 * change.
 */
const lookAgainMilliseconds = 100;

const isTextInput = (element: Element) =>
  element.closest('input, textarea, select') !== null || (element as HTMLElement).isContentEditable === true;

/**
 * Makes items draggable between containers. The item itself marks where it would be dropped, so the code that renders the containers
 * sees an ordinary element move. A copy floats under the pointer.
 */
export function makeDrake(initialContainers: Element[] = [], options: DragOptions = {}): Drake {
  const { moves, accepts, invalid, isContainer, direction = 'vertical', axis, copy = false, copySortSource = false } = options;
  const { revertOnSpill = false, removeOnSpill = false, animationDuration = 200, ignoreInputTextSelection = true } = options;
  const listeners = new Map<DragEventName, Set<(...values: never) => void>>();
  let drag: Drag | undefined;

  const takesDrops = (element: Element) => drake.containers.includes(element) || isContainer?.(element) === true;

  function find(target: Element): Element | undefined {
    if (ignoreInputTextSelection && isTextInput(target)) return undefined;
    let item: Element | null = target;
    while (item?.parentElement && !takesDrops(item.parentElement)) item = item.parentElement;
    const source = item?.parentElement;
    if (!item || !source || invalid?.(item, target)) return undefined;
    return moves?.(item, source, target, item.nextElementSibling) === false ? undefined : item;
  }

  function moveTo(container: Element, move: (placeholder: Element) => void) {
    const { placeholder, source } = drag!;
    rememberTemplatePlace(placeholder);
    const affected = new Set([...container.children, ...(placeholder.parentElement?.children ?? [])]);
    affected.delete(placeholder);
    makeRoom(affected, animationDuration, () => {
      move(placeholder);
      drake.emit('shadow', placeholder, container, source);
    });
  }

  /** Moves the item back to its original position. */
  function bringHome() {
    const { item, placeholder, home, isCopy } = drag!;
    if (isCopy) placeholder.remove();
    // if the owner has removed the item, it stays removed
    else if (item.isConnected && home.isLeft(placeholder)) moveTo(home.parent, home.bringBack);
  }

  /** Finds the innermost container under the pointer that accepts the item at that position. */
  function findPlace() {
    const { item, placeholder, source, isCopy, point } = drag!;
    const under = document.elementsFromPoint(point.x, point.y).find((element) => !element.closest('.gu-mirror'));
    for (let container = under; container; container = container.parentElement ?? undefined) {
      if (!takesDrops(container) || item.contains(container) || placeholder.contains(container)) continue;
      if (isCopy && container === source && !copySortSource) continue;
      const neighbours = neighboursIn(container, placeholder);
      const isRightToLeft = getComputedStyle(container).direction === 'rtl';
      const sibling = siblingAt(neighbours, point, direction, isRightToLeft);
      if (accepts?.(placeholder, container, source, sibling) !== false) return { container, sibling, neighbours };
      // the item cannot be dropped there, but it may keep its current position in this container
      if (container === drag!.over && placeholder.parentElement === container) return { container };
      if (container === source) bringHome();
    }
    return undefined;
  }

  function look() {
    if (!drag) return;
    const { placeholder, source } = drag;
    // the code that renders the item has removed it
    if (!drag.item.isConnected) return drake.cancel(true);

    const found = findPlace();
    if (found?.container !== drag.over) {
      const left = drag.over;
      drag.over = found?.container;
      if (left) drake.emit('out', placeholder, left, source);
      if (found && drag) drake.emit('over', placeholder, found.container, source);
    }
    if (!drag) return;
    if (!found) {
      if (drag.isCopy || revertOnSpill) bringHome();
      return;
    }
    const { container, sibling, neighbours } = found;
    if (sibling === undefined) return;
    const current = placeholder.parentElement === container && placeholder.getClientRects().length > 0;
    const next = neighbours.find((neighbour) => placeholder.compareDocumentPosition(neighbour) & Node.DOCUMENT_POSITION_FOLLOWING) ?? null;
    if (!current || next !== sibling) moveTo(container, (moved) => container.insertBefore(moved, sibling));
  }

  function lift(item: Element, begin?: Point): Carrier | undefined {
    const source = item.parentElement;
    if (!source) return undefined;
    drake.cancel(true);
    const releaseRows = keepRowsInOrder(item);

    const box = item.getBoundingClientRect();
    let from = begin;
    const isCopy = typeof copy === 'function' ? copy(item, source) : copy;
    const placeholder = isCopy ? (item.cloneNode(true) as Element) : item;
    const home = homeOf(item);
    const place = typeof options.mirrorContainer === 'function' ? options.mirrorContainer(source) : options.mirrorContainer;
    const mirror = makeMirror(item, place?.isConnected ? place : document.body, begin ?? { x: 0, y: 0 }, axis);
    const timer = setInterval(look, lookAgainMilliseconds);

    const carrier: Carrier = {
      move(point) {
        if (!drag) return;
        // if code started the drag, the first movement sets the start position
        from ??= point;
        mirror.moveTo({ x: point.x - from.x + (begin?.x ?? 0), y: point.y - from.y + (begin?.y ?? 0) });
        drag.point = { x: axis === 'y' ? from.x : point.x, y: axis === 'x' ? from.y : point.y };
        look();
      },
      release: () => drake.end(),
      abort: () => drake.cancel(true),
    };
    drag = {
      item,
      placeholder,
      isCopy,
      source,
      home,
      carrier,
      point: begin ?? { x: (box.left + box.right) / 2, y: (box.top + box.bottom) / 2 },
      end() {
        clearInterval(timer);
        releaseRows();
        mirror.remove();
        placeholder.classList.remove(placeholderClass, plainClass);
        document.body.classList.remove(inProgressClass);
        letGo(carrier);
      },
    };
    placeholder.classList.add(placeholderClass);
    placeholder.classList.toggle(plainClass, !placeholder.matches('.tavrin-badge, :has(.tavrin-badge)'));
    document.body.classList.add(inProgressClass);
    document.getSelection()?.removeAllRanges();

    drake.emit('drag', item, source);
    if (isCopy) drake.emit('cloned', placeholder, item, 'copy');
    drake.emit('cloned', mirror.element, item, 'mirror');
    return drag?.carrier === carrier ? carrier : undefined;
  }

  /** Notifies the listeners of the end of the drag, after the elements were moved. */
  function finish(name: 'cancel' | 'drop' | 'remove') {
    const { item, placeholder, source, over, end } = drag!;
    drag = undefined;
    end();
    if (over) drake.emit('out', placeholder, over, source);
    if (name === 'drop') drake.emit('drop', placeholder, placeholder.parentElement, source, placeholder.nextElementSibling);
    else drake.emit(name, placeholder, source, source);
    drake.emit('dragend', item);
  }

  const drake: Drake = {
    containers: initialContainers,
    get dragging() {
      return drag !== undefined;
    },
    canMove: (item) => Boolean(item.parentElement && takesDrops(item.parentElement)) && find(item) === item,

    start(item) {
      const carrier = lift(item);
      if (carrier) carry(carrier);
    },
    end() {
      look();
      if (!drag) return;
      if (!drag.over && removeOnSpill) drake.remove();
      else drake.cancel(!drag.over && (drag.isCopy || revertOnSpill));
    },
    cancel(revert = revertOnSpill) {
      if (!drag) return;
      if (revert) bringHome();
      const { placeholder, home, isCopy } = drag;
      const isPlaced = !revert && placeholder.isConnected && (isCopy || home.isLeft(placeholder));
      finish(isPlaced ? 'drop' : 'cancel');
    },
    remove() {
      if (!drag) return;
      if (!drag.isCopy) rememberTemplatePlace(drag.placeholder);
      drag.placeholder.remove();
      finish(drag.isCopy ? 'cancel' : 'remove');
    },
    destroy() {
      drake.cancel(true);
      endListening();
      listeners.clear();
    },

    on(name, listener) {
      listeners.set(name, (listeners.get(name) ?? new Set()).add(listener));
      return drake;
    },
    off(name, listener) {
      listeners.get(name)?.delete(listener);
      return drake;
    },
    emit(name, ...values) {
      for (const listener of [...(listeners.get(name) ?? [])]) {
        try {
          listener(...(values as never));
        } catch (error) {
          // the other listeners must still be notified that the drag has ended
          console.error(error);
        }
      }
      return drake;
    },
  };
  const endListening = listenToPresses({ find, lift });
  return drake;
}

module('tavrin.ui').factory(
  'makeDrake',
  inject([], () => makeDrake),
);
