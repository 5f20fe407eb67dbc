import type { Coordinates } from './model';

export type PointerInput = MouseEvent | TouchEvent;

/** A press that moves further does not count as a click. */
export const CLICK_TOLERANCE = 5;

const eventNames = {
  press: ['mousedown', 'touchstart'],
  move: ['mousemove', 'touchmove'],
  release: ['mouseup', 'touchend', 'touchcancel'],
};

/** Listens to both mouse and touch events, until the signal is aborted. */
export function onPointer(
  target: EventTarget,
  phase: keyof typeof eventNames,
  signal: AbortSignal,
  listener: (event: PointerInput) => void,
) {
  for (const name of eventNames[phase])
    target.addEventListener(name, (event) => listener(event as PointerInput), { signal, passive: false });
}

/** Returns the position of the mouse or of the first finger. */
export function getClientPoint(event: PointerInput): Coordinates {
  const { clientX, clientY } = 'touches' in event ? (event.touches[0] ?? event.changedTouches[0]) : event;
  return { x: clientX, y: clientY };
}

/** Returns true for the main mouse button or a single finger. */
export const isPrimary = (event: PointerInput) => ('touches' in event ? event.touches.length <= 1 : event.button === 0);

export const isBeyondClick = (from: Coordinates, to: Coordinates) =>
  Math.max(Math.abs(to.x - from.x), Math.abs(to.y - from.y)) > CLICK_TOLERANCE;

/** Ignores the click that the browser sends right after the release that ends a drag. */
export function swallowNextClick(element: Element) {
  const swallow = (event: MouseEvent) => {
    event.preventDefault();
    event.stopImmediatePropagation();
  };
  element.addEventListener('click', swallow as EventListener, { capture: true, once: true, signal: AbortSignal.timeout(100) });
}
