/*
 * Scrolls the container along with the pointer from a press until its release. At most one pan
 * runs at a time: `pan` holds its controller, and a press is ignored while it is set. Aborting
 * that controller removes the move and release listeners. `disable` and the outer signal both end
 * a running pan too.
 */
import { isTextField } from '../../../binding/utils/focus';
import { config } from './config';
import { CLICK_TOLERANCE, getClientPoint, isBeyondClick, isPrimary, onPointer, type PointerInput, swallowNextClick } from './pointer';

const ACTIVE_CLASS = 'bravinet-dragscrollable-active';

export interface Panning {
  enable(): void;
  disable(): void;
}

/** Scrolls the container when the user drags the background or the root. */
export function makePanning(container: HTMLElement, drawingArea: HTMLElement, signal: AbortSignal): Panning {
  let isEnabled = true;
  let pan: AbortController | undefined;

  function endPan() {
    pan?.abort();
    pan = undefined;
    container.classList.remove(ACTIVE_CLASS);
  }

  function startPan(press: PointerInput, target: Element) {
    const origin = getClientPoint(press);
    let last = origin;
    // Turns false after one quick step. `isBeyondClick` compares only the start and the end, so
    // without this flag a fast sweep back to the start would count as a background click.
    let isClick = true;
    // Otherwise the browser drags the link.
    if (press.type === 'mousedown' && target.closest('a')) press.preventDefault();
    container.classList.add(ACTIVE_CLASS);
    pan = new AbortController();

    // Listening on the window keeps the pan going when the pointer leaves the container.
    onPointer(window, 'move', pan.signal, (event) => {
      // Ignore two fingers, which zoom.
      if ('touches' in event && !isPrimary(event)) return;
      const point = getClientPoint(event);
      const [dx, dy] = [point.x - last.x, point.y - last.y];
      if (Math.abs(dx) + Math.abs(dy) > CLICK_TOLERANCE) isClick = false;
      // The signs are reversed so that the content follows the pointer: moving 10 pixels right
      // scrolls 10 pixels left.
      container.scrollBy(-dx, -dy);
      last = point;
    });
    onPointer(window, 'release', pan.signal, () => {
      endPan();
      if (isBeyondClick(origin, last)) swallowNextClick(container);
      else if (isClick && target === drawingArea) config.onClickBackground?.();
    });
  }

  onPointer(container, 'press', signal, (event) => {
    const target = event.target as Element;
    const isOnNode = target.closest('.mindmap-not-dragscrollable') || target.matches('.node-container:not(.root)');
    if (isEnabled && !pan && isPrimary(event) && !isOnNode && !isTextField(target)) startPan(event, target);
  });
  signal.addEventListener('abort', endPan);

  return {
    enable() {
      isEnabled = true;
    },
    disable() {
      isEnabled = false;
      endPan();
    },
  };
}
