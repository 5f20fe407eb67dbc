import { clamp } from 'lodash-es';
import { getExtends, minimalTranslationVector } from './geometry';
import { getClientPoint, isBeyondClick, isPrimary, onPointer, type PointerInput, swallowNextClick } from './pointer';

const SCROLL_MARGIN = 20;

/** In pixels. */
export interface Position {
  left: number;
  top: number;
}

export interface DragState {
  position: Position;
  /** False while the press still counts as a click. */
  hasMoved: boolean;
  /** True if `cancel`, the system or the removal of the element has ended the drag. */
  isCancelled: boolean;
}

interface Options {
  /** Returning false prevents the drag. */
  start?(event: PointerInput): boolean | void;
  drag?(event: PointerInput, state: DragState): void;
  stop?(event: PointerInput, state: DragState): void;
  /** Moves the element back to its starting point. */
  revert?: boolean;
  /** Starts from the element's layout position instead of its inline style. */
  usePosition?: boolean;
  scrollContainer?: HTMLElement;
  /** Scrolls the container while the pointer is near its edges. */
  scrollOnDrag?: boolean;
  containment?: 'parent';
}

/** Only one drag runs at a time. Node containers are nested, so a press reaches several draggable elements. */
let running: { element: HTMLElement; cancel(): void } | undefined;

/** Cancels the current drag if its element is inside `parent`. */
export function cancelDragIn(parent: Element) {
  if (running && parent.contains(running.element)) running.cancel();
}

/** Returns pixels per frame. */
const toScrollStep = (overshoot: number) => Math.sign(overshoot) * 2 * Math.log2(Math.max(1, Math.abs(overshoot)));

function findLimits(element: HTMLElement): Position {
  const { clientWidth, clientHeight } = element.parentElement!;
  const style = getComputedStyle(element);
  const margins = (one: string, other: string) => Number.parseFloat(one) + Number.parseFloat(other);
  return {
    left: Math.max(0, clientWidth - element.offsetWidth - margins(style.marginLeft, style.marginRight)),
    top: Math.max(0, clientHeight - element.offsetHeight - margins(style.marginTop, style.marginBottom)),
  };
}

function runDrag(element: HTMLElement, press: PointerInput, options: Options) {
  const { scrollContainer, usePosition } = options;
  const listeners = new AbortController();
  const { signal } = listeners;
  const readScroll = () => ({ x: scrollContainer?.scrollLeft ?? 0, y: scrollContainer?.scrollTop ?? 0 });
  const [origin, scrollOrigin] = [getClientPoint(press), readScroll()];
  const start: Position = usePosition
    ? { left: element.offsetLeft, top: element.offsetTop }
    : { left: Number.parseInt(element.style.left, 10) || 0, top: Number.parseInt(element.style.top, 10) || 0 };
  const limits = options.containment && findLimits(element);
  const state: DragState = { position: start, hasMoved: false, isCancelled: false };
  let lastEvent = press;

  const place = ({ left, top }: Position) => Object.assign(element.style, { left: `${left}px`, top: `${top}px` });

  /** Scrolling counts as movement, so that the element stays under the pointer. */
  function follow() {
    const [pointer, scroll] = [getClientPoint(lastEvent), readScroll()];
    const point = { x: pointer.x + scroll.x - scrollOrigin.x, y: pointer.y + scroll.y - scrollOrigin.y };
    const [left, top] = [start.left + point.x - origin.x, start.top + point.y - origin.y];
    state.hasMoved ||= isBeyondClick(origin, point);
    state.position = limits ? { left: clamp(left, 0, limits.left), top: clamp(top, 0, limits.top) } : { left, top };
    place(state.position);
    options.drag?.(lastEvent, { ...state });
  }

  function end(event: PointerInput, isCancelled: boolean) {
    listeners.abort();
    running = undefined;
    if (options.revert) place(start);
    if (state.hasMoved) swallowNextClick(element);
    options.stop?.(event, { ...state, isCancelled });
  }

  running = { element, cancel: () => end(lastEvent, true) };
  onPointer(window, 'move', signal, (event) => {
    if ('touches' in event && !isPrimary(event)) return;
    if (event.type === 'mousemove') event.preventDefault();
    lastEvent = event;
    follow();
  });
  onPointer(window, 'release', signal, (event) => end(event, event.type === 'touchcancel'));
  scrollContainer?.addEventListener('scroll', follow, { signal });

  if (!scrollContainer || !options.scrollOnDrag) return;
  const edges = getExtends(scrollContainer);
  requestAnimationFrame(function scrollAtEdges() {
    if (signal.aborted) return;
    const { x, y } = minimalTranslationVector(SCROLL_MARGIN, getClientPoint(lastEvent), edges);
    // Don't scroll for a click on a node near the edge.
    if (state.hasMoved && (x || y)) scrollContainer.scrollBy(toScrollStep(x), toScrollStep(y));
    requestAnimationFrame(scrollAtEdges);
  });
}

/** Lets the user move the element by mouse or touch, by changing its `left` and `top`. */
export function draggable(element: HTMLElement, options: Options) {
  const onPress = (event: PointerInput) => {
    if (!running && isPrimary(event) && options.start?.(event) !== false) runDrag(element, event, options);
  };
  element.addEventListener('mousedown', onPress);
  element.addEventListener('touchstart', onPress, { passive: true });
}
