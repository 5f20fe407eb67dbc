import type { Wrapper } from '../contracts/virtualScroller';
import { ATTRIBUTES } from './config';
import type { Sizes } from './sizes';
import { Slots } from './slots';

/** The rendered items along one axis: the rows of a canvas, or the cells of one of its rows. */
export interface AxisState {
  children: Slots<Wrapper>;
  /** The extent of all items before the first rendered one. */
  offset: number;
  /** The scroll offset that the window was computed for, after limiting and adjusting it. */
  scrollOffset: number;
  /** How much the items rendered above the view differ from their estimates: it keeps what is in view in place. */
  adjustedScrollOffsetBy: number;
  /** The extent of all items. */
  canvasSize: number;
}

export const emptyState = (): AxisState => ({
  children: new Slots(),
  offset: 0,
  scrollOffset: 0,
  adjustedScrollOffsetBy: 0,
  canvasSize: 0,
});

/** Items of one axis, as far as the arithmetic needs to know them. */
export interface Axis {
  sizes: Sizes;
  /** The size of every item, or with individual sizes the estimate. */
  itemSize: number;
  dynamicItemSize: boolean;
  itemCount: number;
  /** Number of items to render beyond each edge. */
  preRender: number;
  scrollOffset: number;
  containerSize: number;
  /** Empty space behind the last item that can be scrolled into view. */
  roomBehind?: number;
}

export interface RenderedItem {
  item: Wrapper;
  /** Only asked for with individual sizes. A function is called once all new items are in the page, so that one layout serves all. */
  size?: number | (() => number);
}

/**
 * Which items to render. With fixed sizes the item that the leading edge cuts counts as visible; with individual sizes it
 * counts as before the view, and only pre-rendering shows it.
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
 * Moves the window of one axis to a scroll offset. Items that stay in it keep their elements and are neither rendered nor
 * measured again; `renderItem` makes those that enter, and may take the elements of those that leave. Leaves the page alone.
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
 * The items that can be seen, completely or also in part. Not bounded by the number of items: when they end inside the
 * view, the range runs on with estimated ones.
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
