/*
 * Keeps the canvas at the size of the map times the zoom and tracks which part of it the scroller
 * shows. A new map size or zoom changes `canvasSize$`, which resizes the canvas and shifts the
 * scroll offsets. Programmatic scrolling goes through `scrollTo`, which refreshes `box$`;
 * scrolling by the user refreshes it through the scroll event.
 */
import type { ReadOnlyObservableValue } from '../../binding/contracts';
import { ObservableValue } from '../../binding/observableValue';
import { computed, onScopeEnd } from '../../binding/screen';
import { type Box, getCenter, type Point, type Size } from './geometry';

const distinct = { distinctUntilChanged: true };

interface Options {
  scope: angular.IScope;
  scroller: HTMLElement;
  canvas: HTMLElement;
  /** The size at zoom 1. */
  mapSize$: ReadOnlyObservableValue<Size>;
  zoom$: ReadOnlyObservableValue<number>;
  rootHeight: number;
}

export type Viewport = ReturnType<typeof followViewport>;

/** Sizes and scrolls the canvas. All values are in pixels. */
export function followViewport({ scope, scroller, canvas, mapSize$, zoom$, rootHeight }: Options) {
  const box$ = ObservableValue.withOptions<Box>({ x: 0, y: 0, width: 0, height: 0 }, distinct);
  const canvasSize$ = computed(
    scope,
    [mapSize$, zoom$],
    ({ width, height }, zoom): Size => ({ width: Math.round(width * zoom), height: Math.round(height * zoom) }),
    distinct,
  );
  // The pending animation frame. Centring, resizing and the end of the scope cancel it, so two
  // animations never compete for the offsets.
  let frame = 0;
  /** Keeps the root in the middle while side panels dock, until the user scrolls or drags. */
  let staysCentered = true;

  const measure = () =>
    box$.setValue({ x: scroller.scrollLeft, y: scroller.scrollTop, width: scroller.clientWidth, height: scroller.clientHeight });

  function scrollTo({ x, y }: Point) {
    scroller.scrollTo(x, y);
    // Scroll events arrive later, but callers need `box$` now. Measuring also picks up the offsets
    // as the browser has limited them.
    measure();
  }

  function centerOn(point: Point, duration = 0) {
    cancelAnimationFrame(frame);
    const from = { x: scroller.scrollLeft, y: scroller.scrollTop };
    // For the point (1000, 600) in a scroller of 800 by 400, the target offset is (600, 400).
    const to = { x: point.x - scroller.clientWidth / 2, y: point.y - scroller.clientHeight / 2 };
    const isAnimated = duration > 0 && !matchMedia('(prefers-reduced-motion: reduce)').matches;
    const start = performance.now();
    function step() {
      const progress = isAnimated ? Math.min(1, (performance.now() - start) / duration) : 1;
      // Starts and ends slowly: a progress of 0.25 gives about 0.15, 0.5 gives 0.5 and 1 gives 1.
      const eased = (1 - Math.cos(progress * Math.PI)) / 2;
      scrollTo({ x: from.x + (to.x - from.x) * eased, y: from.y + (to.y - from.y) * eased });
      if (progress < 1) frame = requestAnimationFrame(step);
    }
    step();
  }

  function scrollToCenter(duration = 0) {
    const { width, height } = canvasSize$.getValue();
    centerOn({ x: width / 2, y: height / 2 }, duration);
  }

  /** Resizes the canvas and keeps the root, which is in its middle, at the same place on the screen. */
  function resizeCanvas(size: Size, former = size) {
    // Read the offsets first, because a smaller canvas limits them.
    const { scrollLeft, scrollTop } = scroller;
    cancelAnimationFrame(frame);
    Object.assign(canvas.style, { width: `${size.width}px`, height: `${size.height}px` });
    // Half of the growth is added to the offset. If the width goes from 2000 to 3000 at offset
    // 600, the new offset is 1100 and the middle stays 400 pixels from the left edge. Without a
    // former size nothing shifts.
    scrollTo({ x: scrollLeft + (size.width - former.width) / 2, y: scrollTop + (size.height - former.height) / 2 });
  }

  const listeners = new AbortController();
  const { signal } = listeners;
  scroller.addEventListener('scroll', measure, { signal, passive: true });
  const stopCentering = () => {
    staysCentered = false;
  };
  for (const type of ['pointerdown', 'wheel', 'keydown']) {
    // Listens in the capture phase, so a handler that stops the event further down cannot hide it.
    window.addEventListener(type, stopCentering, { signal, capture: true, passive: true, once: true });
  }
  // A last measured width of 0 means that nothing was visible yet, so the map is centred even if
  // the user has already pressed a key or a button elsewhere.
  const resizeObserver = new ResizeObserver(() => (staysCentered || box$.getValue().width === 0 ? scrollToCenter() : measure()));
  resizeObserver.observe(scroller);
  onScopeEnd(scope, canvasSize$.stream(resizeCanvas), () => {
    listeners.abort();
    resizeObserver.disconnect();
    cancelAnimationFrame(frame);
  });

  return {
    box$: box$.readOnly(),
    canvasSize$,
    center$: computed(scope, [canvasSize$, zoom$], (size, zoom) => getCenter(size, rootHeight, zoom), distinct),
    scrollTo,
    centerOn,
    scrollToCenter,
  };
}
