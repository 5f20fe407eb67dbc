/** Handles mouse and touch events for the gestures of the grids. */

export interface Position {
  x: number;
  y: number;
}

export type PointerInput = MouseEvent | TouchEvent;

export const longPressMilliseconds = 1000;
const dragThreshold = 5;

export const isTouch = (event: PointerInput): event is TouchEvent => 'changedTouches' in event;

export function getPosition(event: PointerInput): Position {
  const { clientX, clientY } = isTouch(event) ? (event.touches[0] ?? event.changedTouches[0]) : event;
  return { x: clientX, y: clientY };
}

export const hasMoved = (origin: Position, current: Position): boolean =>
  Math.abs(current.x - origin.x) > dragThreshold || Math.abs(current.y - origin.y) > dragThreshold;

export const isPrimaryPress = (event: PointerInput): boolean => !isTouch(event) && event.button === 0 && !event.ctrlKey;

/** Points on the right or bottom edge count as outside. */
export const isInside = ({ x, y }: Position, { left, right, top, bottom }: DOMRect): boolean =>
  left <= x && x < right && top <= y && y < bottom;

/** Returns a function that removes the listeners. */
export function listenToPresses(
  container: HTMLElement,
  onPress: (event: PointerInput, target: Element) => void,
  { suppressContextMenu = false } = {},
): () => void {
  const listeners = new AbortController();
  const { signal } = listeners;
  const press = (event: PointerInput) => {
    const target = event.target as HTMLElement;
    // ignore presses on a title that is being edited, and on the controls of a card
    if (!target.isContentEditable && !target.closest('button, input, textarea')) onPress(event, target);
  };
  container.addEventListener('mousedown', press, { signal });
  // not passive, because only then can a later touchmove of this touch prevent the page from scrolling
  container.addEventListener('touchstart', press, { signal, passive: false });
  // cards are links, which the browser would drag by itself
  container.addEventListener('dragstart', (event) => event.preventDefault(), { signal });
  if (suppressContextMenu) container.addEventListener('contextmenu', (event) => event.preventDefault(), { signal });
  return () => listeners.abort();
}

interface PointerHandlers {
  move(event: PointerInput): void;
  release(event: PointerInput): void;
  /** Called when the browser has taken over the touch, or Escape was pressed. */
  cancel(): void;
}

/** Follows one press until the returned function is called. */
export function followPress(target: Element, { move, release, cancel }: PointerHandlers): () => void {
  const listeners = new AbortController();
  const options = { signal: listeners.signal, passive: false };
  document.addEventListener('mousemove', move, options);
  document.addEventListener('mouseup', release, options);
  const onKey = (event: KeyboardEvent) => {
    if (event.key !== 'Escape') return;
    // otherwise Escape would also deselect or close what lies behind
    event.stopImmediatePropagation();
    cancel();
  };
  window.addEventListener('keydown', onKey, { signal: listeners.signal, capture: true });
  // touch events go to the touched element even after a redraw has removed it, and then no longer reach the document
  const touched = target as HTMLElement;
  touched.addEventListener('touchmove', move, options);
  touched.addEventListener('touchend', release, options);
  touched.addEventListener('touchcancel', cancel, options);
  return () => listeners.abort();
}

/** Prevents a dragging finger from scrolling the page, and its release from being a click. */
export function claimTouch(event: PointerInput) {
  if (isTouch(event) && event.cancelable) event.preventDefault();
}

/** Runs one interval at a time. Starting again does not replace a running one. */
export function makeAutoScroll() {
  let timer: ReturnType<typeof setInterval> | undefined;
  return {
    start(step: () => void, milliseconds: number) {
      timer ??= setInterval(step, milliseconds);
    },
    stop() {
      clearInterval(timer);
      timer = undefined;
    },
  };
}
