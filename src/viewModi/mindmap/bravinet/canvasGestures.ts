/** Canvas listeners that need nothing but the pointer. Aborting the signal removes them. */
import { config, isOnTouchScreen } from './config';

const HOVER_CLASS = 'node-container--hovered';
/** Long enough to move the pointer to the buttons, which are outside the node. */
const HOVER_LINGER_MS = 300;

/** Marks only the node under the pointer. Containers are nested, so `:hover` would match its ancestors too. */
export function markHoveredNode(drawingArea: HTMLElement, signal: AbortSignal) {
  let marked: Element | undefined;
  let timer: ReturnType<typeof setTimeout> | undefined;
  function mark(container?: Element) {
    clearTimeout(timer);
    marked?.classList.remove(HOVER_CLASS);
    marked = container;
    marked?.classList.add(HOVER_CLASS);
  }
  function onCrossing({ type, target }: MouseEvent) {
    const container = (target as Element).closest('.node-container');
    if (!container) return;
    clearTimeout(timer);
    if (type === 'mouseover') mark(container);
    else timer = setTimeout(() => mark(), HOVER_LINGER_MS);
  }
  for (const name of ['mouseover', 'mouseout'] as const) drawingArea.addEventListener(name, onCrossing, { signal });
}

/** Detects pinches in browsers without events for them. Zooms one step for each tenth of the way to half or double the distance. */
function measurePinches({ signal, container, zoomBy }: { signal: AbortSignal; container: HTMLElement; zoomBy(direction: 1 | -1): void }) {
  let startDistance = 0;
  let steps = 0;
  const distanceOf = ([one, other]: TouchList) => Math.hypot(one.clientX - other.clientX, one.clientY - other.clientY);
  function onTouch({ type, touches }: TouchEvent) {
    if (touches.length !== 2) return;
    if (type === 'touchstart') [startDistance, steps] = [distanceOf(touches), 0];
    const wanted = Math.round(10 * Math.log2(distanceOf(touches) / startDistance));
    for (; steps < wanted; steps++) zoomBy(1);
    for (; steps > wanted; steps--) zoomBy(-1);
  }
  for (const name of ['touchstart', 'touchmove'] as const) container.addEventListener(name, onTouch, { signal, passive: true });
}

export function listenToZoomGestures(
  container: HTMLElement,
  signal: AbortSignal,
  view: { mouseWheeled?(delta: number): void; pinchToZoom?(scale: number): void },
) {
  const options = { signal, passive: false };
  function onWheel(event: WheelEvent) {
    if (!event.shiftKey) return;
    event.preventDefault();
    event.stopImmediatePropagation();
    // Some systems report a horizontal wheel movement while Shift is held.
    view.mouseWheeled?.(event.deltaY || event.deltaX);
  }
  if (config.scrollToZoom) container.addEventListener('wheel', onWheel, options);
  if (!isOnTouchScreen) return;
  if ('ongesturechange' in window) {
    container.addEventListener('gesturechange', (event) => view.pinchToZoom?.((event as Event & { scale: number }).scale), options);
  } else measurePinches({ signal, container, zoomBy: (direction) => view.mouseWheeled?.(direction) });
  container.addEventListener('touchstart', (event) => event.touches.length > 1 && event.preventDefault(), options);
}
