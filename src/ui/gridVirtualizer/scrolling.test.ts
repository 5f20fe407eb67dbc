/*
 * Draws real grids, sends them synthetic wheel, touch and mouse events, and compares the resulting
 * offsets and scroll events. The expected numbers follow from rows 20 pixels high in a view 300
 * wide and 200 high. Tests that depend on timing switch to fake timers after drawing and advance
 * the clock by hand, so momentum and animations give exact values.
 */
import { afterEach, expect, onTestFinished, test, vi } from 'vitest';
import { setCoveredBottom } from '../../binding/utils/coveredBottom';
import { jQuery } from '../../framework/jquery';
import { drawGrid, nextFrame, removeGrids, renderColumn } from './testing/drawGrid';

afterEach(() => {
  vi.useRealTimers();
  removeGrids();
  // The scroll manager checks for this property when a grid is made, so a leftover would switch
  // later grids to touch events.
  Reflect.deleteProperty(window, 'ontouchstart');
});

/**
 * 40 columns of 50 pixels make 2000, which leaves 1700 to scroll horizontally.
 */
const own = { useNativeScrollingWhenPossible: false, renderColumn, columnCount: 40, columnWidth: 50 };

/** Returns whether the grid has prevented the browser's default. */
const wheel = (element: Element, options: WheelEventInit) =>
  !element.dispatchEvent(new WheelEvent('wheel', { bubbles: true, cancelable: true, ...options }));

/**
 * Left comes before top, also in the expected values below.
 */
const offsets = ({ api }: { api: { scrollLeft(): number; scrollTop(): number } }) => [api.scrollLeft(), api.scrollTop()];

/**
 * The returned array keeps growing as events arrive. Events of nested grids bubble up and are
 * recorded too, which is why the id is included.
 */
const follow = (element: Element) => {
  const events: string[] = [];
  jQuery(element).on('virtual-scroller-scroll-start virtual-scroller-scroll-end', ({ type }, id) => {
    events.push(`${type.replace('virtual-scroller-scroll-', '')} ${id}`);
  });
  return events;
};

test('offsets are integers within the limits, and are only published when they change', async () => {
  const grid = await drawGrid(own);
  const onScroll = vi.fn();
  const end = grid.api.onScroll(onScroll);
  // -5 is limited to the current 0 and 11 equals the rounded 10.5, so only two of the four calls
  // publish anything.
  for (const offset of [-5, 10.5, 11, 99_999]) grid.api.scrollTop(offset);
  expect(onScroll.mock.calls).toEqual([[{ scrollLeft: 0, scrollTop: 11 }], [{ scrollLeft: 0, scrollTop: 1800 }]]);
  end();
  // After unsubscribing, the offset still changes, but the number of calls stays at two.
  grid.api.scrollLeft(99_999);
  expect(offsets(grid)).toEqual([1700, 1800]);
  expect(onScroll).toHaveBeenCalledTimes(2);
});

test('the last rows can be scrolled above toasts that cover the lower edge', async () => {
  const grid = await drawGrid(own);
  // Registered before the value is set, because it is shared by all grids and must be reset even
  // if the test fails.
  onTestFinished(() => setCoveredBottom(0));
  setCoveredBottom(60);
  grid.api.scrollTop(99_999);
  // The 60 covered pixels extend the usual maximum of 1800.
  expect(grid.api.scrollTop()).toBe(1860);
  await nextFrame();
  expect(grid.canvas.getBoundingClientRect().bottom).toBe(grid.container[0].getBoundingClientRect().bottom - 60);
});

// Each case starts at 100 on both axes, so that movement is possible in every direction. In the
// last one, 3 lines count as 30 pixels.
test.each([
  ['down', { deltaY: 40 }, [100, 140]],
  ['with the shift key to the right', { deltaY: 40, shiftKey: true }, [140, 100]],
  ['only along the larger axis', { deltaX: 3, deltaY: -2 }, [103, 100]],
  ['on a tie only up and down', { deltaX: 3, deltaY: 3 }, [100, 103]],
  ['by lines', { deltaY: 3, deltaMode: 1 }, [100, 130]],
])('the wheel scrolls %s', async (_, event, expected) => {
  const grid = await drawGrid(own);
  grid.api.scrollTop(100);
  grid.api.scrollLeft(100);
  expect(wheel(grid.canvas, event)).toBe(true);
  expect(offsets(grid)).toEqual(expected);
});

test('one gesture moves only one of several nested grids', async () => {
  const outer = await drawGrid({ useNativeScrollingWhenPossible: false });
  // 12 rows are 240 pixels high and leave only 40 to scroll.
  const inner = await drawGrid({
    useNativeScrollingWhenPossible: false,
    rowCount: 12,
    container: jQuery('<div>').appendTo(jQuery(outer.row(1)).css('overflow', 'visible')),
  });
  vi.useFakeTimers();
  const events = follow(outer.container[0]);
  const tops = () => [inner.api.scrollTop(), outer.api.scrollTop()];

  wheel(inner.canvas, { deltaY: 30 });
  wheel(inner.canvas, { deltaY: 30 });
  wheel(inner.canvas, { deltaY: 30 });
  // The second event is cut to 10 pixels and the third moves nothing. The inner grid still owns
  // the gesture, so the outer one does not take over.
  expect(tops()).toEqual([40, 0]);
  // Exactly the pause after which the wheel gesture ends and the inner grid releases it.
  vi.advanceTimersByTime(100);
  // at its end, the inner grid leaves the gesture to the outer one, which keeps it
  wheel(inner.canvas, { deltaY: 30 });
  wheel(inner.canvas, { deltaY: -30 });
  // The outer grid went to 30 and back to 0. The inner one ignored the upward event although it
  // had room, because the gesture was not its own.
  expect(tops()).toEqual([40, 0]);
  expect(outer.api.isScrolling()).toBe(true);
  vi.advanceTimersByTime(100);
  wheel(inner.canvas, { deltaY: -30 });
  expect(tops()).toEqual([10, 0]);
  const [innerId, outerId] = [inner.api.getId(), outer.api.getId()];
  expect(events).toEqual([`start ${innerId}`, `end ${innerId}`, `start ${outerId}`, `end ${outerId}`, `start ${innerId}`]);
});

test('scrolling decelerates after a flick, even if the touched row was removed', async () => {
  for (const kind of ['pointer', 'touch']) {
    // Must happen before the grid is drawn. Only the presence of the property counts, so null is
    // enough.
    if (kind === 'touch') Object.assign(window, { ontouchstart: null });
    const grid = await drawGrid(own);
    vi.useFakeTimers();
    const events = follow(grid.container[0]);
    const target = grid.row(1).children[0];
    const fire = (name: string, screenY: number) => {
      const point = { identifier: 1, target, screenX: 50, screenY };
      const event =
        kind === 'pointer'
          ? new PointerEvent(`pointer${name}`, { bubbles: true, cancelable: true, pointerType: 'touch', ...point })
          : new TouchEvent(`touch${{ down: 'start', move: 'move', up: 'end' }[name]}`, {
              bubbles: true,
              cancelable: true,
              targetTouches: name === 'up' ? [] : [new Touch(point)],
            });
      // if the element was removed, a mouse event reaches the next one, but a touch event is still sent to the same element
      (target.isConnected || kind === 'touch' ? target : grid.canvas).dispatchEvent(event);
    };

    // A tap without movement must not report any scrolling.
    fire('down', 500);
    fire('up', 500);
    vi.advanceTimersByTime(100);
    expect(events).toEqual([]);

    // 100 pixels in 100 milliseconds give a speed of 1, on which the momentum values below are
    // based.
    fire('down', 500);
    vi.advanceTimersByTime(100);
    fire('move', 400);
    expect(grid.api.scrollTop()).toBe(100);
    vi.advanceTimersByTime(100);
    // At an offset of 100 the touched row is out of view and gets removed. The rest of the gesture
    // has to work without it.
    expect(target.isConnected).toBe(false);
    fire('move', 300);
    fire('up', 300);
    expect(grid.api.scrollTop()).toBe(200);
    // One momentum tick of 30 pixels. The next adds 25.5, and 255.5 is rounded to 256.
    vi.advanceTimersByTime(33);
    expect(grid.api.scrollTop()).toBe(230);
    vi.advanceTimersByTime(33);
    expect(grid.api.scrollTop()).toBe(256);
    vi.advanceTimersByTime(2000);
    expect(events.map((event) => event.split(' ')[0])).toEqual(['start', 'end']);
    const end = grid.api.scrollTop();
    // Confirms that the interval has really ended and does not move the grid any further.
    vi.advanceTimersByTime(2000);
    expect(grid.api.scrollTop()).toBe(end);
    // The next round draws its grid with real timers again.
    vi.useRealTimers();
  }
});

test('animated scrolling is linear, and a new animation replaces the previous one', async () => {
  const grid = await drawGrid(own);
  vi.useFakeTimers();
  grid.api.scrollTo({ rowIndex: 30, animationDuration: 320 });
  // Half of the duration gives half of the 600 pixels to row 30.
  vi.advanceTimersByTime(160);
  expect(grid.api.scrollTop()).toBe(300);
  vi.advanceTimersByTime(200);
  expect(grid.api.scrollTop()).toBe(600);

  grid.api.scrollTo({ rowIndex: 10, animationDuration: 320 });
  vi.advanceTimersByTime(16);
  // Replaces the animation to row 10 after one frame. That one still jumps to its own target, but
  // the new one computes from its own start and ends at row 60.
  grid.api.scrollTo({ rowIndex: 60, animationDuration: 320 });
  vi.advanceTimersByTime(400);
  expect(grid.api.scrollTop()).toBe(1200);
});

test('scrolls as little as possible: not at all, to the bottom, or to the top', async () => {
  const grid = await drawGrid({ stickyRows: 1 });
  const show = (rowIndex: number) => {
    grid.api.scrollTo({ rowIndex, minimalMovement: true });
    return grid.api.scrollTop();
  };
  // Row 5 is already visible. Row 20 ends at 420, which needs 220 in a view of 200, and row 15 is
  // then visible as well. Row 3 starts at 60, but must clear the sticky row of 20, hence 40.
  expect([show(5), show(20), show(15), show(3)]).toEqual([0, 220, 220, 40]);
});

test('the thumb follows the view, and the view follows the thumb and clicks on its track', async () => {
  const grid = await drawGrid({ ...own, rowCount: 200, minHeightScrollbarY: 50 });
  grid.container.css('height', 400);
  grid.api.sizeChanged();
  const rail = grid.container.children('.virtual-scroller-scrollbar-rail-y')[0];
  const thumb = rail.children[0] as HTMLElement;
  const { top, left } = rail.getBoundingClientRect();
  const press = (element: Element, name: string, clientY: number) =>
    element.dispatchEvent(new MouseEvent(name, { bubbles: true, clientX: left, clientY }));

  // In proportion, the thumb would be 40 pixels long: 400 of 4000 on a bar of 400. The configured
  // minimum applies.
  expect(thumb.offsetHeight).toBe(50);
  press(rail, 'mousedown', top + 200);
  // Half of the thumb is subtracted from the 200 pixels, and the remaining 175 are scaled by 10.
  expect(grid.api.scrollTop()).toBe(1750);
  await nextFrame();
  expect(thumb.getBoundingClientRect().top - top).toBeCloseTo(173, 0);

  press(thumb, 'mousedown', top + 200);
  press(document.body, 'mousemove', top + 180);
  // 20 pixels upwards on the bar are 200 in the content.
  expect(grid.api.scrollTop()).toBe(1550);
  expect(document.body.className).toContain('scrollbar-y-is-being-dragged');
  press(document.body, 'mouseup', top + 180);
  press(document.body, 'mousemove', top + 100);
  // After the button is released, moving the mouse has no effect.
  expect([grid.api.scrollTop(), document.body.className]).toEqual([1550, '']);
});

test('a grid with disabled scrolling can only be scrolled by code', async () => {
  const grid = await drawGrid(own);
  grid.api.disableManualScrolling();
  // Without a listener nothing prevents the default, so the page can scroll instead.
  expect(wheel(grid.canvas, { deltaY: 40 })).toBe(false);
  expect(grid.api.scrollTop()).toBe(0);
  grid.api.enableManualScrolling();
  wheel(grid.canvas, { deltaY: 40 });
  expect(grid.api.scrollTop()).toBe(40);

  // Native scrolling is switched off through a style, which must keep the offset that was reached.
  const native = await drawGrid();
  native.api.scrollTop(100);
  native.api.disableManualScrolling();
  expect(getComputedStyle(native.container[0]).overflowY).toBe('hidden');
  expect(native.container[0].scrollTop).toBe(100);
  native.api.enableManualScrolling();
  expect(getComputedStyle(native.container[0]).overflowY).toBe('auto');
});
