/*
 * Checks the window calculation without a page layout: which items get rendered, where the window
 * starts and how the scroll offset is corrected. Element sizes come from a callback, so measured
 * heights are plain numbers. The table covers single updates from an empty state, and a separate
 * test chains two updates over shared sizes. The last test compares `Sizes` with a simple array
 * through a long series of changes.
 */
import { expect, test } from 'vitest';
import { jQuery } from '../../framework/jquery';
import { type Axis, type AxisState, emptyState, measureVisibleItems, updateState } from './renderWindow';
import { Sizes } from './sizes';

/**
 * Holds sizes that count as measured before the update starts.
 */
const makeSizes = (known: Record<number, number> = {}) => {
  const sizes = new Sizes();
  for (const [index, size] of Object.entries(known)) sizes.set(Number(index), size);
  return sizes;
};

/** Updates a window of 100 px over 100 items of 20 px. `measure` returns the size of each element. */
function update(options: Partial<Axis> & { oldState?: AxisState; measure?: (index: number) => number }) {
  const { oldState = emptyState(), measure = () => 20, ...axis } = options;
  const rendered: number[] = [];
  const state = updateState(
    oldState,
    {
      sizes: new Sizes(),
      itemSize: 20,
      dynamicItemSize: false,
      itemCount: 100,
      preRender: 0,
      scrollOffset: 0,
      containerSize: 100,
      ...axis,
    },
    (index) => {
      // Records the indexes that were requested, which shows whether an item was created or taken
      // over from the old state.
      rendered.push(index);
      return { item: jQuery('<div>'), size: () => measure(index) };
    },
  );
  const { children, ...numbers } = state;
  return { state, rendered, ...numbers, first: children.firstIndex(), last: children.lastIndex() };
}

/**
 * Gives items 0 to 4 the sizes 10 to 50, 150 px together. With 95 estimates of 20 px, the canvas
 * is 2050 px.
 */
const tens = (index: number) => 10 * (index + 1);
/**
 * Fixes the sizes inside the view, so that only the pre-rendered neighbours 4 and 10 get measured.
 * Item 4 turns out 10 px larger than estimated, and the scroll offset moves from 100 to 110 to
 * keep the view still.
 */
const known20 = { 5: 20, 6: 20, 7: 20, 8: 20, 9: 20 };

// Offset 5000 is reduced to 1900, the canvas of 2000 px minus the view, and pre-rendering then
// moves the start from 95 to 94. At offset 10, fixed sizes round the start down to item 0, while
// individual sizes start at the first whole item, 1.
test.each<[string, Parameters<typeof update>[0], object]>([
  ['the top', {}, { first: 0, last: 4, offset: 0, canvasSize: 2000 }],
  ['scrolled', { scrollOffset: 100 }, { first: 5, last: 9, offset: 100, canvasSize: 2000 }],
  ['pre-rendered at the top', { preRender: 2 }, { first: 0, last: 6 }],
  ['pre-rendered on both sides', { preRender: 2, scrollOffset: 100 }, { first: 3, last: 11, offset: 60 }],
  ['measured', { dynamicItemSize: true, measure: tens }, { first: 0, last: 4, offset: 0, canvasSize: 2050 }],
  ['measured, scrolled', { dynamicItemSize: true, measure: tens, scrollOffset: 100 }, { first: 5, last: 9, offset: 100, canvasSize: 2300 }],
  [
    'known sizes',
    { dynamicItemSize: true, sizes: makeSizes({ 0: 10, 1: 20, 2: 30, 3: 40, 4: 50 }), measure: tens },
    { first: 0, last: 3, offset: 0, canvasSize: 2050 },
  ],
  [
    'an item above the view that is larger than its estimate',
    { dynamicItemSize: true, sizes: makeSizes(known20), preRender: 1, scrollOffset: 100, measure: () => 30 },
    { first: 4, last: 10, offset: 80, scrollOffset: 110, adjustedScrollOffsetBy: 10 },
  ],
  ['no items', { itemCount: 0, scrollOffset: 50 }, { first: -1, last: -1, offset: 0, canvasSize: 0 }],
  ['fewer items than fit', { itemCount: 3, scrollOffset: 50 }, { first: 0, last: 2, scrollOffset: 0 }],
  ['beyond the end', { preRender: 1, scrollOffset: 5000 }, { first: 94, last: 99, offset: 1880, scrollOffset: 1900 }],
  ['an item larger than the view', { itemSize: 300, itemCount: 10, scrollOffset: 150 }, { first: 0, last: 0, offset: 0 }],
  ['a cut item, fixed sizes', { scrollOffset: 10 }, { first: 0, last: 4 }],
  ['a cut item, individual sizes', { dynamicItemSize: true, scrollOffset: 10 }, { first: 1, last: 5, offset: 20 }],
  [
    'a known size of 0 is no size',
    { dynamicItemSize: true, sizes: makeSizes({ 0: 0, 1: 0 }), scrollOffset: 40 },
    { first: 2, last: 6, offset: 40 },
  ],
])('render window: %s', (_, options, expected) => {
  // Compares only the listed properties, so a case can leave out numbers that do not matter to it.
  expect(update(options)).toMatchObject(expected);
});

test('items that stay in the window are neither rendered nor measured again', () => {
  const sizes = new Sizes();
  // The first update expects 20 px per item and renders five. Once they are known to be 300 px,
  // item 0 alone fills the view.
  const shared = { dynamicItemSize: true, itemCount: 10, sizes, measure: () => 300 };
  const before = update(shared);
  expect(before.rendered).toEqual([0, 1, 2, 3, 4]);
  // A second measurement would store 1, so the 300 expected below proves that none took place.
  const after = update({ ...shared, oldState: before.state, measure: () => 1 });
  expect(after).toMatchObject({ rendered: [], first: 0, last: 0 });
  expect(after.state.children.get(0)).toBe(before.state.children.get(0));
  expect(sizes.get(0)).toBe(300);
});

// At 10 the view spans 10 to 110, which touches items 0 to 5 but contains only 1 to 4. At 20 its
// edges fall on item borders, so both counts agree.
test.each([
  [10, 100, { firstIndex: 0, lastIndex: 5, total: 6 }, { firstIndex: 1, lastIndex: 4, total: 4 }],
  [20, 100, { firstIndex: 1, lastIndex: 5, total: 5 }, { firstIndex: 1, lastIndex: 5, total: 5 }],
  // the range continues after the last item
  [0, 500, { firstIndex: 0, lastIndex: 24, total: 25 }, { firstIndex: 0, lastIndex: 24, total: 25 }],
])('the visible items at %d in a view of %d', (scrollOffset, containerSize, partially, completely) => {
  const axis = { sizes: new Sizes(), itemSize: 20, scrollOffset, containerSize };
  expect(measureVisibleItems(axis, true)).toEqual(partially);
  expect(measureVisibleItems(axis, false)).toEqual(completely);
});

test('sums and counts equal those of a plain list after any changes', () => {
  const sizes = new Sizes();
  const plain: (number | undefined)[] = Array(60).fill(undefined);
  let seed = 7;
  // The fixed seed makes every run repeat the same sequence, so a failure can be reproduced.
  const random = (below: number) => (seed = (seed * 48271) % 2147483647) % below;
  const estimate = 20;

  for (let step = 0; step < 500; step++) {
    const index = random(60);
    // One of the four possible sizes is 0, which must count as unknown in sums but still be
    // returned by `remove`.
    const size = random(4) * 15;
    const change = random(4);
    if (change === 0) {
      sizes.insert(index, size);
      plain.splice(index, 0, size);
    } else if (change === 1) {
      expect(sizes.remove(index)).toBe(plain.splice(index, 1)[0]);
      // Refills the end, so that a removal does not shorten the plain list.
      plain.push(undefined);
    } else {
      sizes.set(index, size);
      plain[index] = size;
    }

    const start = random(60);
    const amount = random(70);
    const from = plain.slice(start, start + amount).map((known) => known || estimate);
    // A range may reach past the end of the list. The items missing there count with the estimate.
    const sum = from.reduce((total, known) => total + known, 0) + (amount - from.length) * estimate;
    expect(sizes.sum(start, amount, estimate)).toBe(sum);

    const extent = random(900);
    let count = 0;
    // An item that is cut off at the end still counts: an extent of 50 with items of 20 px gives
    // 3, and an extent of 0 gives 0.
    for (let filled = 0; filled < extent; count++) filled += plain[start + count] || estimate;
    expect(sizes.countThatFit(start, extent, estimate)).toBe(count);
  }
});
