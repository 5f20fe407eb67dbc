import type { Point } from './geometry';

interface Handlers {
  /** Called with the distance from the press, in pixels. */
  move(distance: Point): void;
  release?(): void;
  cancel(): void;
}

/**
 * Follows a pressed pointer until it is released, or until Escape or a second finger cancels it. Returns a function that stops without a
 * callback.
 */
export function followDrag(press: PointerEvent, { move, release, cancel }: Handlers): () => void {
  const listeners = new AbortController();
  const options = { signal: listeners.signal, capture: true };
  const stop = () => listeners.abort();
  const endWith = (handler?: () => void) => () => {
    stop();
    handler?.();
  };
  function onKeyDown(event: KeyboardEvent) {
    if (event.key !== 'Escape') return;
    // Otherwise Escape would also close a dialog or clear the selection.
    event.stopImmediatePropagation();
    endWith(cancel)();
  }
  window.addEventListener('pointermove', (event) => move({ x: event.clientX - press.clientX, y: event.clientY - press.clientY }), options);
  window.addEventListener('pointerup', endWith(release), options);
  for (const type of ['pointercancel', 'pointerdown']) window.addEventListener(type, endWith(cancel), options);
  window.addEventListener('keydown', onKeyDown, options);
  // Cards are links, which the browser would otherwise drag itself.
  window.addEventListener('dragstart', (event) => event.preventDefault(), options);
  return stop;
}
