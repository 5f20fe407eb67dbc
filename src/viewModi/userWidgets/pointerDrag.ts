/** A movement of fewer pixels counts as a click. */
const THRESHOLD = 4;

interface Handlers {
  onStart(): void;
  /** Called with the distance from the start of the drag. */
  onMove(x: number, y: number): void;
  onEnd(isDropped: boolean): void;
}

/** Follows a pressed pointer within `area`, even while that scrolls. Escape and the returned function cancel the drag. */
export function followPointerDrag(down: PointerEvent, area: Element, { onStart, onMove, onEnd }: Handlers) {
  const listening = new AbortController();
  let [pointer, hasStarted] = [down, false];
  function getPosition() {
    const { left, top } = area.getBoundingClientRect();
    return [pointer.clientX - left, pointer.clientY - top];
  }
  const [startX, startY] = getPosition();

  function report() {
    const [x, y] = getPosition();
    if (!hasStarted) {
      if (Math.hypot(x - startX, y - startY) < THRESHOLD) return;
      hasStarted = true;
      onStart();
    }
    onMove(x - startX, y - startY);
  }
  function end(isDropped: boolean) {
    if (listening.signal.aborted) return;
    listening.abort();
    if (hasStarted) onEnd(isDropped);
  }
  function onPointerMove(event: PointerEvent) {
    if (event.pointerId !== down.pointerId) return;
    pointer = event;
    report();
  }
  function onKey(event: KeyboardEvent) {
    if (event.key !== 'Escape') return;
    event.stopPropagation();
    end(false);
  }

  if (down.button === 0) {
    const options = { signal: listening.signal, capture: true };
    window.addEventListener('pointermove', onPointerMove, options);
    window.addEventListener('scroll', report, options);
    window.addEventListener('pointerup', () => end(true), options);
    window.addEventListener('pointercancel', () => end(false), options);
    window.addEventListener('keydown', onKey, options);
  }
  return () => end(false);
}
