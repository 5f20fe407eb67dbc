import { sortedIndex, sortedLastIndex } from 'lodash-es';

/** Returns the top of each row, followed by the bottom of the last one. */
export function toOffsets(heights: readonly number[]): number[] {
  const offsets = [0];
  for (const height of heights) offsets.push(offsets[offsets.length - 1] + height);
  return offsets;
}

/** Updates the offsets of all rows below. */
export function changeHeight(offsets: number[], row: number, height: number) {
  const change = height - (offsets[row + 1] - offsets[row]);
  for (let index = row + 1; change !== 0 && index < offsets.length; index += 1) offsets[index] += change;
}

/** Returns the rows that overlap the range. `end` is exclusive. */
export function findRowsBetween(offsets: readonly number[], from: number, to: number) {
  const count = offsets.length - 1;
  const first = Math.min(Math.max(sortedLastIndex(offsets, from) - 1, 0), count);
  return { first, end: Math.max(first, Math.min(sortedIndex(offsets, to), count)) };
}

/**
 * Makes the wanted elements the children of the container, in this order. Never moves `fixed`, because it would lose the focus, nor
 * `ignored`, which is being dragged.
 */
export function arrangeChildren(container: Element, wanted: readonly Element[], { fixed, ignored }: Record<string, Element | undefined>) {
  let cursor = container.firstElementChild;
  for (const element of wanted) {
    if (element === ignored) continue;
    if (cursor && cursor === ignored) cursor = cursor.nextElementSibling;
    if (element === cursor || (element === fixed && element.parentNode === container)) cursor = element.nextElementSibling;
    else container.insertBefore(element, cursor);
  }
}
