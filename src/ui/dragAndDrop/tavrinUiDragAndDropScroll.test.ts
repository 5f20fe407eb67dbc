import { expect, test, vi } from 'vitest';
import { ObservableValue } from '../../binding/observableValue';
import { VirtualScroller } from '../gridVirtualizer/api';
import { draw, kitInjector } from '../testing/kit';
import './index';

const names = { start: 'tavrin-ui-drag-and-drop-scroll-start', end: 'tavrin-ui-drag-and-drop-scroll-end' };

test('areas scroll faster the further the pointer is beyond their edges, together with their parents', () => {
  vi.useFakeTimers();
  const [clientX$, clientY$] = [ObservableValue(0), ObservableValue(0)];
  const { element, release } = draw(
    kitInjector({
      VirtualScroller,
      DimensionsService: { app$: ObservableValue({ width: 1280, height: 800 }) },
      TavrinGlobalEventService: { clientX$, clientY$ },
    }),
    `<div tavrin-ui-drag-and-drop-scroll style="position: fixed; left: 100px; top: 100px; width: 500px; height: 300px; overflow: auto">
      <div tavrin-ui-drag-and-drop-scroll="y" container-selector=".inner" style="width: 2000px; height: 2000px">
        <div class="inner" style="height: 300px; overflow: auto"><p style="width: 3000px; height: 3000px"></p></div>
      </div>
    </div>`,
  );
  const [inner] = element.find('.inner');
  const read = () => [element[0].scrollLeft, element[0].scrollTop, inner.scrollLeft, inner.scrollTop];
  /** Returns the distance that is scrolled in one interval, with the pointer at this position. */
  function tick(x: number, y: number) {
    clientX$.setValue(x);
    clientY$.setValue(y);
    const before = read();
    vi.advanceTimersByTime(100);
    return read().map((offset, index) => offset - before[index]);
  }

  element.find('p').trigger(names.start, ['tasks-move']);
  expect(element.find('.inner').hasClass('tavrin-ui-drag-in-progress')).toBe(true);
  expect(tick(300, 250)).toEqual([0, 0, 0, 0]);
  expect(tick(540, 250)).toEqual([20, 0, 0, 0]);
  expect(tick(300, 440)).toEqual([0, 20, 0, 20]);
  expect(tick(140, 80)).toEqual([-20, -10, 0, -10]);
  expect(tick(300, 40)).toEqual([0, -10, 0, -10]);

  element.find('p').trigger(names.start, [{ direction: 'x' }]);
  expect(tick(540, 440)).toEqual([20, 0, 0, 0]);
  element.find('p').trigger(names.end);
  expect(tick(540, 440)).toEqual([0, 0, 0, 0]);
  expect(element.find('.tavrin-ui-drag-in-progress')).toHaveLength(0);
  release();
  vi.useRealTimers();
});
