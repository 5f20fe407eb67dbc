import type { Wrapper } from '../contracts/virtualScroller';
import { ATTRIBUTES } from './config';
import type { Sizes } from './sizes';
import { Slots } from './slots';

/** The rendered items along one axis: the rows of a canvas, or the cells of a row. */
export interface AxisState {
  children: Slots<Wrapper>;
  /** The total size of all items before the first rendered one. */
  offset: number;
  /** The scroll position for which the window was computed, after it was limited and adjusted. */
  scrollOffset: number;
  /**
   * The difference between the measured and the estimated size of the items rendered above the visible part. It prevents visible
   * items from moving.
   */
  adjustedScrollOffsetBy: number;
  /** The total size of all items. */
  canvasSize: number;
}

export const emptyState = (): AxisState => ({
  children: new Slots(),
  offset: 0,
  scrollOffset: 0,
  adjustedScrollOffsetBy: 0,
  canvasSize: 0,
});

/** The items along one axis, with the values that are needed for the computation. */
export interface Axis {
  sizes: Sizes;
  /** The size of every item. For items with individual sizes, the estimate. */
  itemSize: number;
  dynamicItemSize: boolean;
  itemCount: number;
  /** The number of items to render beyond each edge. */
  preRender: number;
  scrollOffset: number;
  containerSize: number;
  /** Additional space after the last item. */
  roomBehind?: number;
}

export interface RenderedItem {
  item: Wrapper;
  /**
   * Only needed for individual sizes. Functions are called after all new items were added to the page, so that there is only one
   * layout.
   */
  size?: number | (() => number);
}

/**
 * Determines which items to render. With fixed sizes, an item that is cut off at the start counts as visible. With individual sizes,
 * it does not, and is only rendered because of `preRender`.
 */
export function computeRenderWindow({ sizes, itemSize, dynamicItemSize, itemCount, preRender, scrollOffset, containerSize }: Axis) {
  const itemsBefore = dynamicItemSize ? sizes.countThatFit(0, scrollOffset, itemSize) : Math.floor(scrollOffset / itemSize);
  const itemsThatFit = dynamicItemSize
    ? sizes.countThatFit(itemsBefore, containerSize, itemSize)
    : Math.ceil(Math.max(0, containerSize) / itemSize);
  const itemsInView = Math.min(itemsThatFit, Math.max(0, itemCount - itemsBefore));
  const preRenderTop = Math.min(preRender, itemsBefore);
  const preRenderBottom = Math.min(preRender, itemCount - itemsBefore - itemsInView);
  return {
    numberOfItemsToRender: itemsInView + preRenderTop + preRenderBottom,
    numberOfItemsNotToRender: itemsBefore - preRenderTop,
    preRenderTop,
    preRenderBottom,
  };
}

/**
 * Updates the window along one axis for a scroll position. Remaining items keep their elements, and are neither rendered nor measured
 * again. `renderItem` creates new items, and may reuse the elements of old ones. Does not change the page.
 */
export function updateState(oldState: AxisState, axis: Axis, renderItem: (index: number, leaving: Wrapper[]) => RenderedItem): AxisState {
  const { sizes, itemSize, dynamicItemSize, itemCount, containerSize } = axis;
  const extent = (amount: number) => (dynamicItemSize ? sizes.sum(0, amount, itemSize) : amount * itemSize);

  const scrollOffset = Math.max(0, Math.min(extent(itemCount) + (axis.roomBehind ?? 0) - containerSize, axis.scrollOffset));
  const { numberOfItemsToRender: count, numberOfItemsNotToRender: first, preRenderTop } = computeRenderWindow({ ...axis, scrollOffset });

  const old = oldState.children;
  const isSameWindow = old.start === first && old.items.length === count && !old.items.includes(undefined);
  let children = old;
  let adjustment = 0;
  if (!isSameWindow) {
    const estimatedAbove: number[] = [];
    for (let index = first; dynamicItemSize && index < first + preRenderTop; index++) {
      if (!sizes.get(index)) estimatedAbove.push(index);
    }

    const items: Wrapper[] = [];
    const leaving = old.items.filter(
      (item, place) => item && (old.start + place < first || old.start + place >= first + count),
    ) as Wrapper[];
    const entered: [index: number, size: RenderedItem['size']][] = [];
    for (let index = first; index < first + count; index++) {
      let item = old.get(index);
      if (!item) {
        const rendered = renderItem(index, leaving);
        item = rendered.item;
        item[0].setAttribute(ATTRIBUTES.index, String(index));
        entered.push([index, rendered.size]);
      }
      items.push(item);
    }
    children = new Slots(first, items);

    if (dynamicItemSize) {
      for (const [index, size = itemSize] of entered) sizes.set(index, typeof size === 'function' ? size() : size);
      for (const index of estimatedAbove) adjustment += (sizes.get(index) || itemSize) - itemSize;
    }
  }

  return {
    children,
    offset: extent(first),
    scrollOffset: scrollOffset + adjustment,
    adjustedScrollOffsetBy: adjustment,
    canvasSize: extent(itemCount),
  };
}

/**
 * Returns the items that are completely or partly visible. Ignores the number of items: if they end within the visible part, the
 * range continues with estimated sizes.
 */
export function measureVisibleItems(
  { sizes, itemSize, scrollOffset, containerSize }: Pick<Axis, 'sizes' | 'itemSize' | 'scrollOffset' | 'containerSize'>,
  includePartiallyVisibleItems: boolean,
) {
  const firstIndex = sizes.countThatFit(0, scrollOffset, itemSize, !includePartiallyVisibleItems);
  const extent = scrollOffset + containerSize - sizes.sum(0, firstIndex, itemSize);
  const total = sizes.countThatFit(firstIndex, extent, itemSize, includePartiallyVisibleItems);
  return { firstIndex, lastIndex: firstIndex + total - 1, total };
}
