import { claimPress, releasePress } from '../../binding/directives/press';

export interface Point {
  x: number;
  y: number;
}

/** Callbacks for the code that moves the dragged item. */
export interface Carrier {
  move(point: Point): void;
  release(): void;
  /** Called if the browser cancels the pointer events. */
  abort(): void;
}

interface Grabber {
  /** Returns the item that would be dragged from this element. */
  find(target: Element): Element | undefined;
  lift(item: Element, point: Point): Carrier | undefined;
}

interface Press {
  pointerId: number | undefined;
  begin: Point;
  target: Element | undefined;
  carrier?: Carrier;
  /** Whether the item has left its place. */
  isMoved: boolean;
  lift?: () => void;
  end: () => void;
}

/** The distance in pixels after which a press is no longer a click. */
const mouseTolerance = 5;
/** The time in ms before a touch starts a drag. If the finger moves earlier, it scrolls. */
const holdMilliseconds = 300;
const fingerTolerance = 8;

const grabbers = new Set<Grabber>();
let press: Press | undefined;

const pointOf = ({ clientX, clientY }: PointerEvent): Point => ({ x: clientX, y: clientY });
const isFar = (from: Point, to: Point, tolerance: number) => Math.abs(to.x - from.x) > tolerance || Math.abs(to.y - from.y) > tolerance;
const prevent = (event: Event) => event.preventDefault();

/** Suppresses the click that browsers fire after the release, so that it does not reach the element under the item. */
function swallowClick() {
  const swallow = (event: MouseEvent) => {
    // do not block clicks by keyboard or script
    if (event.detail === 0) return;
    event.preventDefault();
    event.stopImmediatePropagation();
  };
  window.addEventListener('click', swallow, true);
  window.addEventListener('pointerdown', () => window.removeEventListener('click', swallow, true), { capture: true, once: true });
}

/** Keeps touches from scrolling while an item is dragged. Browsers respect this only if the listener existed before the touch. */
function holdPage(event: TouchEvent) {
  if (press?.carrier && event.cancelable) event.preventDefault();
}

function follow(pointerId: number | undefined, begin: Point, target?: Element): Press {
  const onMove = (event: PointerEvent) => {
    if (pointerId !== undefined && event.pointerId !== pointerId) return;
    // the button was released outside the window
    if (event.pointerType === 'mouse' && event.buttons === 0 && pointerId !== undefined) return onRelease(event);
    const point = pointOf(event);
    following.isMoved ||= isFar(begin, point, fingerTolerance);
    if (following.carrier) following.carrier.move(point);
    else if (event.pointerType !== 'mouse') {
      if (isFar(begin, point, fingerTolerance)) following.end();
    } else if (isFar(begin, point, mouseTolerance)) {
      following.lift?.();
      (following.carrier as Carrier | undefined)?.move(point);
    }
  };
  const onRelease = (event: PointerEvent) => {
    if (pointerId !== undefined && event.pointerId !== pointerId) return;
    const { carrier, isMoved } = following;
    following.end();
    if (!carrier) return;
    // a slow tap, which the browser still reports as a click
    if (!isMoved && event.pointerType !== 'mouse') {
      releasePress();
      return carrier.abort();
    }
    swallowClick();
    if (event.type === 'pointercancel') carrier.abort();
    else carrier.release();
  };
  const listeners = {
    pointermove: onMove,
    pointerup: onRelease,
    pointercancel: onRelease,
    // prevents the browser from selecting text, dragging an image or opening a context menu
    selectstart: prevent,
    dragstart: prevent,
    contextmenu: (event: Event) => following.carrier && event.preventDefault(),
  } as Record<string, (event: unknown) => void>;

  const following: Press = {
    pointerId,
    begin,
    target,
    isMoved: false,
    end() {
      for (const [name, listener] of Object.entries(listeners)) window.removeEventListener(name, listener, true);
      // touch events are sent to the element where they started, even if it was removed
      target?.removeEventListener('touchmove', holdPage as EventListener);
      if (press === following) press = undefined;
    },
  };
  for (const [name, listener] of Object.entries(listeners)) window.addEventListener(name, listener, true);
  target?.addEventListener('touchmove', holdPage as EventListener, { passive: false });
  press = following;
  return following;
}

function onPress(event: PointerEvent) {
  const isOther = event.button !== 0 || event.ctrlKey || event.metaKey || !event.isPrimary;
  if (press || isOther || event.defaultPrevented || !(event.target instanceof Element)) return;
  const { target } = event;

  // containers can be nested, so choose the innermost item
  const found = [...grabbers].flatMap((grabber) => {
    const item = grabber.find(target);
    return item ? [{ grabber, item }] : [];
  });
  const innermost = found.find(({ item }) => !found.some((other) => other.item !== item && item.contains(other.item)));
  if (!innermost) return;
  const { grabber, item } = innermost;

  const following = follow(event.pointerId, pointOf(event), target);
  following.lift = () => {
    if (item.isConnected) following.carrier = grabber.lift(item, following.begin);
    if (following.carrier) claimPress(item);
    else following.end();
  };
  if (event.pointerType === 'mouse') return;
  const timer = setTimeout(following.lift, holdMilliseconds);
  const { end } = following;
  following.end = () => {
    clearTimeout(timer);
    end();
  };
}

/** Starts a drag if `grabber` finds an item for a press. Returns a function that removes the listener. */
export function listenToPresses(grabber: Grabber) {
  if (grabbers.size === 0) {
    document.addEventListener('pointerdown', onPress);
    document.addEventListener('touchmove', holdPage, { passive: false });
  }
  grabbers.add(grabber);
  return () => {
    grabbers.delete(grabber);
    if (grabbers.size > 0) return;
    document.removeEventListener('pointerdown', onPress);
    document.removeEventListener('touchmove', holdPage);
  };
}

/** Moves an item with the pointer after code has started the drag. */
export function carry(carrier: Carrier) {
  press?.end();
  Object.assign(follow(undefined, { x: 0, y: 0 }), { carrier, isMoved: true });
}

/** Ends a drag without a mouseup or touchend event. */
export function letGo(carrier: Carrier) {
  if (press?.carrier !== carrier) return;
  press.end();
  swallowClick();
}
