/*
 * Checks page snapping twice: first the rounding of a swipe as plain numbers, then touches on a
 * drawn page with five columns of 300 pixels. start() draws that page and returns helpers: swipe()
 * moves a finger in three steps, and restsAt() polls because the snap is animated. The steps of
 * the long test build on each other, since a swipe starts from wherever the one before it has left
 * the container.
 */
import { afterEach, expect, test, vi } from 'vitest';
import { finger, type Point } from '../../../binding/testing/devices';
import { VirtualScroller } from '../../gridVirtualizer/api';
import { draw, kitInjector } from '../../testing/kit';
import './later';
import { pageAfterSwipe } from './tavrinUiScrollSnapping';

/**
 * start() replaces this with the release of its own page. The hook reads the variable when it
 * runs, so tests that draw nothing call a no-op.
 */
let release = () => {};
afterEach(() => release());

test.each([
  ['40 pixels go back', 0, 40, 0],
  ['60 pixels are a page', 0, 60, 1],
  ['a page and a half is one', 0, 450, 1],
  ['two and a half are two', 0, 750, 2],
  ['the other way', 900, -60, 2],
  ['the other way, two', 900, -750, 1],
])('a swipe: %s', (_name, scroll, delta, expected) => {
  // Scroll 900 is page 3. Going 60 back gives 840 / 300 = 2.8, rounded down to 2; going 750 back
  // gives 0.5, rounded up to 1.
  expect(pageAfterSwipe({ page: scroll / 300, scroll, delta, size: 300 })).toBe(expected);
});

const pages = [0, 1, 2, 3, 4]
  .map(
    (index) => `<div tavrin-ui-scroll-snapping-column style="flex: none; width: 300px; height: 200px; overflow: auto">
      <p class="${index ? '' : 'tavrin-badge'}" style="height: 900px; margin: 0">${index}</p></div>`,
  )
  .join('');

function start(provide = {}) {
  const state = { name: 'collection' };
  const page = draw(
    kitInjector({ tavrinIsOnMobile: true, VirtualScroller, $state: { current: state }, ...provide }),
    `<div tavrin-ui-scroll-snapping-pagination style="position: fixed; left: 0; top: 0">
      <div class="pages" tavrin-ui-scroll-snapping style="width: 300px; overflow: auto">
        <div tavrin-ui-scroll-snapping-row style="display: flex; height: 200px">${pages}</div>
      </div>
    </div>`,
  );
  release = page.release;
  const [container] = page.element.find('.pages');
  return {
    ...page,
    state,
    container,
    restsAt: (left: number) => vi.waitFor(() => expect(container.scrollLeft).toBe(left)),
    dot: () => page.element.find('[class*=__dot]').filter('.tavrin-ui-scroll-snapping-pagination__dot--active').index(),
    async swipe(x: number, y = 0) {
      const begin: Point = [200, 150];
      await finger.down(begin);
      for (const share of [0.3, 0.6, 1]) await finger.move([begin[0] + x * share, begin[1] + y * share]);
      // Read before the finger leaves, so it shows the container under the finger and not the snap
      // that follows.
      const during = container.scrollLeft;
      await finger.up();
      return during;
    },
  };
}

test('pages follow the finger and snap into place; the dots show the current page', async () => {
  const { swipe, restsAt, dot, element, state, container } = start();
  expect([element.find('.tavrin-ui-scroll-snapping-pagination__dot').length, dot()]).toEqual([5, 0]);
  expect(await swipe(-100)).toBe(100);
  await restsAt(300);
  expect(dot()).toBe(1);
  // 40 pixels are below the minimum of 50, so the page returns to 300.
  await swipe(-40);
  await restsAt(300);
  await swipe(150);
  await restsAt(0);
  expect(dot()).toBe(0);

  // up and down on a card belongs to its column
  expect(await swipe(-10, -120)).toBe(0);
  await vi.waitFor(() => expect(element.find('.tavrin-badge').parent().scrollTop()).toBeGreaterThan(0));

  angular.element(container).find('p').eq(0).trigger('tavrin-mobile-drag-and-drop:start');
  expect(await swipe(-100)).toBe(0);
  // the drag has scrolled to the third page, but not exactly
  container.scrollLeft = 560;
  // The card was dropped in the third column, so the container goes to 2 × 300 = 600, although 560
  // still lies within the second page.
  angular.element(container).find('p').eq(2).trigger('tavrin-mobile-drag-and-drop:end');
  await restsAt(600);
  expect(dot()).toBe(2);
  // With an entry open, the swipe neither snaps nor tells the dots.
  state.name = 'collection.entry';
  await swipe(-100);
  expect(dot()).toBe(2);
});

test('desktops use normal scrolling', () => {
  expect(start({ tavrinIsOnMobile: false }).container.style.overflow).toBe('auto');
});
