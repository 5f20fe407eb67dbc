export const wheelEventName = () => ['wheel', 'mousewheel'].find((name) => `on${name}` in document.body) ?? 'DOMMouseScroll';

/** A distance in pixels, or a speed in pixels per millisecond. */
export interface Movement {
  x: number;
  y: number;
}

/** Keeps only the longer direction. */
export const alongOneAxis = ({ x, y }: Movement): Movement => (Math.abs(x) > Math.abs(y) ? { x, y: 0 } : { x: 0, y });

/** Includes the names of older browsers. */
type WheelLike = WheelEvent & { wheelDelta?: number; wheelDeltaX?: number; wheelDeltaY?: number };

/** Returns the scroll distance of a wheel event in pixels, to the right and to the top. */
export function getWheelMovement(wheel: object): Movement {
  const event = wheel as WheelLike;
  let x: number = event.deltaX;
  let y: number = -event.deltaY;
  if (event.deltaX === undefined || event.deltaY === undefined) {
    x = -Number(event.wheelDeltaX) / 6;
    y = Number(event.wheelDeltaY) / 6;
  }
  if (event.deltaMode === 1) {
    x *= 10;
    y *= 10;
  }
  if (Number.isNaN(x) && Number.isNaN(y)) {
    x = 0;
    y = event.wheelDelta ?? 0;
  }
  // with Shift, the wheel scrolls horizontally, but some systems have already swapped the axes
  return event.shiftKey && Math.abs(y) >= Math.abs(x) ? { x: -y, y: -x } : { x, y };
}
