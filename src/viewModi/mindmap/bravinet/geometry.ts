import type { Coordinates } from './model';

export type Edges = Pick<DOMRect, 'left' | 'top' | 'right' | 'bottom'>;
export type Rectangle = Pick<DOMRect, 'x' | 'y' | 'width' | 'height'>;

export const distance = (dx: number, dy: number) => Math.hypot(dx, dy);

/** Returns the element's box in client coordinates, like those of the pointer. */
export const getExtends = (element: Element): Edges => element.getBoundingClientRect();

/** Rectangles that only touch count as overlapping. */
export const overlaps = (one: Rectangle, other: Rectangle) =>
  one.x <= other.x + other.width && other.x <= one.x + one.width && one.y <= other.y + other.height && other.y <= one.y + one.height;

/** Returns how far the window from `low` to `high` must move to contain the interval with the margin. */
export function minimalTranslationInterval(margin: number, start: number, end: number, low: number, high: number) {
  const [before, beyond] = [Math.min(0, start - (low + margin)), Math.max(0, end - (high - margin))];
  return before && beyond ? 0 : before + beyond;
}

export const minimalTranslation = (margin: number, value: number, low: number, high: number) =>
  minimalTranslationInterval(margin, value, value, low, high);

export const minimalTranslationVector = (margin: number, { x, y }: Coordinates, window: Edges): Coordinates => ({
  x: minimalTranslation(margin, x, window.left, window.right),
  y: minimalTranslation(margin, y, window.top, window.bottom),
});

export const minimalTranslationVectorBox = (margin: number, box: Edges, window: Edges): Coordinates => ({
  x: minimalTranslationInterval(margin, box.left, box.right, window.left, window.right),
  y: minimalTranslationInterval(margin, box.top, box.bottom, window.top, window.bottom),
});
