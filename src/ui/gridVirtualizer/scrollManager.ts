/*
 * Holds a grid's two scroll offsets and changes them on wheel, touch, native scroll events or
 * calls from code. Wheel and touch input becomes a distance that `scrollBy` hands to the setters,
 * which limit it and notify the subscribers. With native scrolling the browser moves the element
 * instead, and the offsets are read back in the next frame. Scroll start and end are tracked
 * separately, and `activeScrollerId` is shared by all grids so that one gesture stays with one
 * grid. The manager starts itself when it is made, `stop` can be undone with `start`, and
 * `destroy` is final.
 */
import { getCoveredBottom } from '../../binding/utils/coveredBottom';
import { alongOneAxis, getWheelMovement, type Movement, wheelEventName } from '../scrolling/wheel';
import { CLASSES, EVENTS, frameTime, type GridConfig, iOSDetection } from './config';
import type { RenderManager } from './renderManager';
import { validate } from './validate';

/** The grid that is currently scrolling. In nested grids, a gesture only scrolls one of them. */
let activeScrollerId: string | undefined;

/**
 * Milliseconds without a further wheel or native scroll event after which scrolling counts as
 * ended. Touch gestures end through `onEnd` and `runOut` instead.
 */
const END_OF_SCROLLING = 100;
/** The speed in pixels per millisecond below which the movement after a swipe ends. */
const SLOWEST = 0.01;
/**
 * Multiplied by the speed in pixels per millisecond, this gives the distance of one momentum tick,
 * however long the tick really took.
 */
const MOMENTUM_STEP = 30;
const MOMENTUM_LOSS = 0.85;

interface TouchPoint {
  screenX: number;
  screenY: number;
}

export type ScrollManager = ReturnType<typeof makeScrollManager>;

/** Manages the scroll position of a grid. All scrolling uses this, and all subscribers are notified. */
export function makeScrollManager(config: GridConfig, renderManager: RenderManager) {
  const { container, scrollerId, useNativeScrolling } = config;
  const element: HTMLElement = container[0];
  // Contains the id so that `off` removes only the listeners of this manager. Listeners that live
  // for one touch gesture get `.touch` in addition.
  const namespace = `.scrollManager.${scrollerId}`;

  let scrollLeft = 0;
  let scrollTop = 0;
  let subscriptions: ((scrollLeft: number, scrollTop: number) => void)[] = [];
  // Stays false with native scrolling, because `start` returns before setting it.
  let isActive = false;
  let isScrolling = false;
  let endTimer: number | undefined;
  let pendingFrame: number | undefined;
  // An empty object that serves as the identity of the newest animation. Older ones notice by
  // comparison that they were replaced.
  let currentAnimation: object | undefined;

  // Loops over a copy, so a callback that subscribes another one does not extend the running loop.
  const notify = () => {
    for (const subscriber of [...subscriptions]) subscriber(scrollLeft, scrollTop);
  };

  // ---- offsets

  const getMaxScrollTop = () =>
    Math.max(0, renderManager.getCanvasHeight() + getCoveredBottom() - (renderManager.getKnownContainerSize().height ?? Infinity));
  // An unknown container size counts as infinite, which makes the maximum 0 and keeps the offset
  // at 0. A canvas of 2000 pixels in a container of 300 gives 1700.
  const getMaxScrollLeft = () =>
    Math.max(0, (renderManager.getCanvasWidth('last') ?? 0) - (renderManager.getKnownContainerSize().width ?? Infinity));

  const limit = (offset: number, maximum: number) => Math.max(0, Math.min(maximum, Math.round(offset)));

  // Compares after limiting, so a request beyond the edge or for the current offset notifies
  // nobody. The offset is stored before `notify`, so subscribers that read it get the new value.
  // With native scrolling, moving the element also leads to a scroll event and thus to
  // `onNativeScroll`.
  function setScrollTop(offset: number) {
    const next = limit(offset, getMaxScrollTop());
    if (next === scrollTop) return;
    scrollTop = next;
    if (useNativeScrolling) element.scrollTop = next;
    notify();
  }

  function setScrollLeft(offset: number) {
    const next = limit(offset, getMaxScrollLeft());
    if (next === scrollLeft) return;
    scrollLeft = next;
    if (useNativeScrolling) element.scrollLeft = next;
    notify();
  }

  /** Scrolls by the given distance. Returns whether the position has changed. */
  function scrollBy({ x, y }: Movement) {
    // The setters may cut the distance down to nothing, so only a comparison shows whether the
    // grid moved. Callers use the result to claim a gesture only when there was room to scroll. A
    // diagonal movement notifies twice, first with the new left and the old top offset.
    const before = { scrollLeft, scrollTop };
    setScrollLeft(scrollLeft + x);
    setScrollTop(scrollTop + y);
    return before.scrollLeft !== scrollLeft || before.scrollTop !== scrollTop;
  }

  const reduce = (movement: Movement) => (config.reduceToOneScrollDirection ? alongOneAxis(movement) : movement);

  // ---- the scrolling state

  const anotherIsActive = () => activeScrollerId !== undefined && activeScrollerId !== scrollerId;

  function setScrolling(next: boolean) {
    // Ensures that start and end events alternate, however often the callers report the same
    // state.
    if (next === isScrolling) return;
    isScrolling = next;
    if (next) {
      activeScrollerId = scrollerId;
    } else {
      // `onNativeScroll` claims the gesture without asking, so another grid may have taken over in
      // the meantime. Its claim must not be cleared.
      if (activeScrollerId === scrollerId) activeScrollerId = undefined;
      clearTimeout(endTimer);
    }
    // The event bubbles to the containers of outer grids, so the id tells listeners which grid it
    // belongs to.
    container.trigger(next ? EVENTS.scrollStart : EVENTS.scrollEnd, [scrollerId]);
  }

  function restartEndTimer() {
    clearTimeout(endTimer);
    endTimer = window.setTimeout(() => setScrolling(false), END_OF_SCROLLING);
  }

  // ---- native scrolling

  function onNativeScroll() {
    setScrolling(true);
    restartEndTimer();
    // Several scroll events before the next frame lead to a single read and a single notification.
    if (pendingFrame !== undefined) cancelAnimationFrame(pendingFrame);
    pendingFrame = requestAnimationFrame(() => {
      pendingFrame = undefined;
      scrollTop = element.scrollTop;
      // Without columns the left offset is not taken from the element.
      if (config.renderColumn) scrollLeft = element.scrollLeft;
      notify();
    });
  }
  if (useNativeScrolling) container.on(`scroll${namespace}`, onNativeScroll);

  // ---- wheel

  function onWheel(event: JQuery.TriggeredEvent) {
    // Leaves the event untouched, so that the grid that owns the gesture handles it alone.
    if (anotherIsActive()) return;
    const { x, y } = reduce(getWheelMovement(event.originalEvent ?? event));
    // `y` is positive for upward movement, while offsets grow downwards.
    if (scrollBy({ x, y: -y })) setScrolling(true);
    // Also restarted when nothing moved, so a grid that has reached its edge keeps the gesture
    // until the wheel rests.
    restartEndTimer();
    event.preventDefault();
  }

  // ---- touch

  const hasTouchEvents = 'ontouchstart' in window;
  // Only one family is used, because a touch can produce both kinds of events and would then
  // scroll twice. This is decided once, when the manager is made.
  const touchEvents = hasTouchEvents
    ? { start: 'touchstart', move: 'touchmove', ends: ['touchend', 'touchcancel'] }
    : { start: 'pointerdown', move: 'pointermove', ends: ['pointerup', 'pointercancel'] };

  let momentum: number | undefined;
  let endTouch: (() => void) | undefined;

  /** Returns the position of a touch with one finger. Undefined for all other gestures and for the mouse. */
  function getTouchPoint(event: Event | undefined): TouchPoint | undefined {
    // A second finger on the same element makes the result undefined, so such moves are skipped.
    const { targetTouches, pointerType } = event as Partial<TouchEvent & PointerEvent>;
    if (targetTouches) return targetTouches.length === 1 ? targetTouches[0] : undefined;
    return pointerType && pointerType !== 'mouse' ? (event as PointerEvent) : undefined;
  }

  // Continues a swipe with decreasing speed. At 1 pixel per millisecond, the first tick scrolls 30
  // pixels and the second 25.5, which takes an offset of 200 to 230 and then, rounded, to 256. A
  // tap has speed 0 and ends at the first tick without having scrolled.
  function runOut(speed: Movement) {
    momentum = window.setInterval(() => {
      // `stop` does not clear the interval. It ends here at its next tick.
      if (!isActive || (Math.abs(speed.x) < SLOWEST && Math.abs(speed.y) < SLOWEST)) {
        clearInterval(momentum);
        setScrolling(false);
        return;
      }
      scrollBy({ x: speed.x * MOMENTUM_STEP, y: speed.y * MOMENTUM_STEP });
      speed = { x: speed.x * MOMENTUM_LOSS, y: speed.y * MOMENTUM_LOSS };
    }, frameTime(config));
  }

  function onTouchStart(event: JQuery.TriggeredEvent) {
    const start = getTouchPoint(event.originalEvent);
    if (!start) return;
    // Removes the listeners of a gesture that never ended. Otherwise each move would be handled
    // twice.
    endTouch?.();
    clearInterval(momentum);
    const speedFactor = iOSDetection() ? 1.9 : 1;
    let last = start;
    let lastTime = Date.now();
    let speed: Movement = { x: 0, y: 0 };

    const onMove = (moveEvent: Event) => {
      if (!isActive || anotherIsActive()) {
        setScrolling(false);
        return;
      }
      const point = getTouchPoint(moveEvent);
      if (!point) return;
      const movement = reduce({ x: (point.screenX - last.screenX) * speedFactor, y: (point.screenY - last.screenY) * speedFactor });
      last = point;
      // The content follows the finger: moving up from 500 to 400 raises the top offset by 100.
      if (scrollBy({ x: -movement.x, y: -movement.y })) setScrolling(true);

      const elapsed = Date.now() - lastTime;
      // Two moves within the same millisecond would divide by zero, so the earlier speed is kept.
      if (elapsed <= 0) return;
      speed = { x: (-movement.x / elapsed) * speedFactor, y: (-movement.y / elapsed) * speedFactor };
      lastTime = Date.now();
    };

    const onEnd = () => {
      endTouch?.();
      clearInterval(momentum);
      if (isActive && !anotherIsActive()) runOut(speed);
      else setScrolling(false);
    };

    // The touched row may be removed while it scrolls. Touch events are then still sent to this element, but no longer reach the container,
    // so listen on the element.
    const target = event.target as HTMLElement;
    const onLostMove = (moveEvent: Event) => {
      // While the element is still in the grid, the event bubbles to the container and is handled
      // there.
      if (element.contains(target)) return;
      moveEvent.preventDefault();
      onMove(moveEvent);
    };
    const onLostEnd = () => {
      if (!element.contains(target)) onEnd();
    };
    const ends = touchEvents.ends.map((name) => `${name}${namespace}.touch`).join(' ');
    container.on(`${touchEvents.move}${namespace}.touch`, (moveEvent) => onMove(moveEvent.originalEvent));
    container.on(ends, onEnd);
    if (hasTouchEvents) {
      // `preventDefault` in `onLostMove` has no effect in a passive listener.
      target.addEventListener(touchEvents.move, onLostMove, { passive: false });
      for (const name of touchEvents.ends) target.addEventListener(name, onLostEnd);
    }

    endTouch = () => {
      // Cleared first, so repeated calls through `endTouch?.()` do nothing. The wheel and start
      // listeners lack `.touch` and stay.
      endTouch = undefined;
      container.off(`${namespace}.touch`);
      target.removeEventListener(touchEvents.move, onLostMove);
      for (const name of touchEvents.ends) target.removeEventListener(name, onLostEnd);
    };
  }

  // ---- on and off

  function start() {
    // A second call would attach the listeners twice, and each wheel event would scroll double the
    // distance.
    if (isActive) return;
    if (useNativeScrolling) {
      container.removeClass(CLASSES.nativeScrollingDisabled);
      return;
    }
    isActive = true;
    container.on(`${wheelEventName()}${namespace}`, onWheel);
    container.on(`${touchEvents.start}${namespace}`, onTouchStart);
  }

  function stop() {
    // Comes first so that a running scroll still triggers its end event and frees the gesture for
    // other grids.
    setScrolling(false);
    endTouch?.();
    if (useNativeScrolling) container.addClass(CLASSES.nativeScrollingDisabled);
    else container.off(namespace);
    isActive = false;
  }

  start();

  return {
    getScrollTop: () => scrollTop,
    getScrollLeft: () => scrollLeft,
    isScrolling: () => isScrolling,
    getMaxScrollTop,
    getMaxScrollLeft,
    setScrollTop,
    setScrollLeft,

    /** Scrolls at a constant speed. A new animation completes the current one immediately. */
    animatedScrolling(parameters: { scrollTop?: number; scrollLeft?: number; duration?: number; callback?: () => void }) {
      const target = validate(parameters, {
        scrollTop: { type: ['number', 'absent'] },
        scrollLeft: { type: ['number', 'absent'] },
        duration: { type: 'number', default: 300 },
        callback: { type: 'function', default: () => {} },
      });
      const from = { scrollLeft, scrollTop };
      const startTime = Date.now();
      const animation = {};
      // Set before the first tick. The previous animation sees the change in its next frame, jumps
      // to its target and calls its callback.
      currentAnimation = animation;

      const moveTo = (share: number) => {
        if (target.scrollLeft !== undefined) setScrollLeft(from.scrollLeft + (target.scrollLeft - from.scrollLeft) * share);
        if (target.scrollTop !== undefined) setScrollTop(from.scrollTop + (target.scrollTop - from.scrollTop) * share);
      };
      const tick = () => {
        const elapsed = Date.now() - startTime;
        // An axis without a target is compared with itself and counts as reached. A target beyond
        // the limit is never reached, so there only the duration ends the animation.
        const isThere = (target.scrollLeft ?? scrollLeft) === scrollLeft && (target.scrollTop ?? scrollTop) === scrollTop;
        if (elapsed < target.duration && !isThere && currentAnimation === animation) {
          moveTo(elapsed / target.duration);
          requestAnimationFrame(tick);
          return;
        }
        moveTo(1);
        target.callback();
        // The callback may already have started another animation, which must stay the current
        // one.
        if (currentAnimation === animation) currentAnimation = undefined;
      };
      tick();
    },

    subscribe(callback: (scrollLeft: number, scrollTop: number) => void) {
      subscriptions.push(callback);
      return () => {
        // Removes every entry of this function, even if it was subscribed more than once.
        subscriptions = subscriptions.filter((subscriber) => subscriber !== callback);
      };
    },

    start,
    stop,

    /** Called when the grid is removed. `stop` does not remove the listener for native scrolling. */
    destroy() {
      stop();
      container.off(namespace);
      // Otherwise subscribers would still be notified after the grid is gone.
      if (pendingFrame !== undefined) cancelAnimationFrame(pendingFrame);
    },
  };
}
