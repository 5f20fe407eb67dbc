/*
 * These tests measure how far areas scroll in one interval for a given pointer position. Fake
 * timers replace the clock and two observables replace the pointer, so each distance can be worked
 * out exactly. Each test has to call the returned release at its end to bring back real timers.
 */
import { expect, test, vi } from 'vitest';
import { ObservableValue } from '../../binding/observableValue';
import { VirtualScroller } from '../gridVirtualizer/api';
import { draw, kitInjector } from '../testing/kit';
import './index';

const names = { start: 'tavrin-ui-drag-and-drop-scroll-start', end: 'tavrin-ui-drag-and-drop-scroll-end' };

/** Draws areas, and returns a function that moves the pointer and measures how far they scroll in one interval. */
function drawAreas(markup: string, read: (element: JQLite) => number[]) {
  // The fake clock must be in place before an area starts its interval, or advancing the time
  // would not reach it.
  vi.useFakeTimers();
  const [clientX$, clientY$] = [ObservableValue(0), ObservableValue(0)];
  const { element, release } = draw(
    kitInjector({
      VirtualScroller,
      DimensionsService: { app$: ObservableValue({ width: 1280, height: 800 }) },
      TavrinGlobalEventService: { clientX$, clientY$ },
    }),
    markup,
  );
  return {
    element,
    tick(x: number, y: number) {
      clientX$.setValue(x);
      clientY$.setValue(y);
      const before = read(element);
      // This is the length of one scrolling interval, so exactly one step is measured.
      vi.advanceTimersByTime(100);
      return read(element).map((offset, index) => offset - before[index]);
    },
    release() {
      release();
      vi.useRealTimers();
    },
  };
}

test('areas scroll faster the further the pointer is beyond their edges, together with their parents', () => {
  const { element, tick, release } = drawAreas(
    `<div tavrin-ui-drag-and-drop-scroll style="position: fixed; left: 100px; top: 100px; width: 500px; height: 300px; overflow: auto">
      <div tavrin-ui-drag-and-drop-scroll="y" container-selector=".inner" style="width: 2000px; height: 2000px">
        <div class="inner" style="height: 300px; overflow: auto"><p style="width: 3000px; height: 3000px"></p></div>
      </div>
    </div>`,
    (element) => [element[0], element.find('.inner')[0]].flatMap(({ scrollLeft, scrollTop }) => [scrollLeft, scrollTop]),
  );

  // Results are in the order outer left, outer top, inner left, inner top. The event reaches the
  // inner area first, which starts the outer one.
  element.find('p').trigger(names.start, ['tasks-move']);
  expect(element.find('.inner').hasClass('tavrin-ui-drag-in-progress')).toBe(true);
  expect(tick(300, 250)).toEqual([0, 0, 0, 0]);
  // The right zone runs from 500 to 600, so 540 is 40 pixels into it, and half of that is
  // scrolled.
  expect(tick(540, 250)).toEqual([20, 0, 0, 0]);
  expect(tick(300, 440)).toEqual([0, 20, 0, 20]);
  // The push to the left is 60 / 2 = 30, but the area had scrolled just 20 and stops at 0.
  expect(tick(140, 80)).toEqual([-20, -10, 0, -10]);
  expect(tick(300, 40)).toEqual([0, -10, 0, -10]);

  // A direction given with the event overrides the inner area's own "y".
  element.find('p').trigger(names.start, [{ direction: 'x' }]);
  expect(tick(540, 440)).toEqual([20, 0, 0, 0]);
  element.find('p').trigger(names.end);
  expect(tick(540, 440)).toEqual([0, 0, 0, 0]);
  expect(element.find('.tavrin-ui-drag-in-progress')).toHaveLength(0);
  release();
});

test('in an area with narrow side zones, scrolling starts later, but is as fast at the edges', () => {
  const { element, tick, release } = drawAreas(
    `<div tavrin-ui-drag-and-drop-scroll tavrin-ui-drag-and-drop-scroll-side-zone="20"
      style="position: fixed; left: 100px; top: 100px; width: 500px; height: 300px; overflow: auto"><p style="width: 3000px"></p></div>`,
    ([{ scrollLeft }]) => [scrollLeft],
  );
  element.trigger(names.start);
  // With a zone of 20 before the edge at 600, 590 gives (100 - 10 * 5) / 2 = 25 and 600 gives 100
  // / 2 = 50. At 575 the zone has not begun.
  const distances = [575, 590, 600, 640, 125, 110, 100, 60].map((x) => tick(x, 250)[0]);
  expect(distances).toEqual([0, 25, 50, 70, 0, -25, -50, -70]);
  release();
});
