/*
 * Drives the swipe menu with touches on a drawn list of two rows, each 50 pixels high, in a
 * scrolling pane. start() returns helpers that poll, because state changes and slides are
 * asynchronous: restsAt() compares the row's left edge, and isClosed() waits until the temporary
 * container around a row is gone. A test has to wait for one of them before its next swipe, or the
 * new touch would meet a row that is still moving.
 */
import { afterEach, expect, test, vi } from 'vitest';
import { ObservableValue } from '../../../binding/observableValue';
import { finger, type Point } from '../../../binding/testing/devices';
import '../../../framework/styleSheets';
import { draw, kitInjector } from '../../testing/kit';
import './later';

let release = () => {};
afterEach(() => release());

/** Two rows with 150 pixels of buttons at the right, the first one also at the left. */
async function start({ isOnMobile = true } = {}) {
  const injector = kitInjector({
    globals: { isMobileApp: false },
    mobileAppIsPaused$: ObservableValue(false),
    tavrinIsOnMobile: isOnMobile,
  });
  const rows$ = ObservableValue([{ id: 'a' }, { id: 'b' }]);
  const clicked = vi.fn();
  const page = draw(
    injector,
    `<div tavrin-ui-scrollpane style="position: fixed; inset: 0 auto auto 0; width: 400px; height: 300px; overflow: auto; background: white">
      <div tav-repeat="row$ in rows$ track by row$.id" swipeable id="{{ row$.getValue().id }}" style="height: 50px; background: silver">
        <tavrin-ui-swipe-menu>
          <tavrin-ui-swipe-menu-left tav-if="first$"><button style="width: 100px">x</button></tavrin-ui-swipe-menu-left>
          <tavrin-ui-swipe-menu-right
            ><button style="width: 150px" swipe-menu-delay-deactivation="100" ng-click="clicked()">x</button></tavrin-ui-swipe-menu-right>
        </tavrin-ui-swipe-menu>
      </div>
      <p style="height: 900px"></p>
    </div>`,
    { rows$, clicked },
  );
  release = page.release;
  const row = (id = 'a') => document.getElementById(id)!;
  if (isOnMobile) {
    // The menu's template arrives asynchronously, and a row gets its handle only at the end of
    // linking. Each poll runs a digest, so that the template can be delivered. Desktops never get
    // a handle, so they must not wait here.
    await vi.waitFor(() => {
      page.digest();
      expect(angular.element(row('b')).data('tavrinUiSwipeMenuApi')).toBeTruthy();
    });
  }
  return {
    ...page,
    injector,
    rows$,
    clicked,
    row,
    /** In pixels from its place, once it rests. */
    restsAt: (offset: number, id = 'a') => vi.waitFor(() => expect(row(id).getBoundingClientRect().left).toBe(offset)),
    isClosed: () => vi.waitFor(() => expect(document.querySelector('.tavrin-ui-swipe-menu-container')).toBeNull()),
    async swipe(distance: number, y = 25, down = 0) {
      const begin: Point = [200, y];
      await finger.down(begin);
      for (const share of [0.3, 0.6, 1]) await finger.move([begin[0] + distance * share, y + down * share]);
      await finger.up();
    },
  };
}

test('a row opens if it is swiped far enough; the next touch only closes it', async () => {
  const { swipe, restsAt, isClosed, row, rows$, digest } = await start();
  // The right side is 150 pixels wide, so a row stays open beyond 0.66 × 150 = 99 pixels: 80 falls
  // back and 120 stays.
  await swipe(-80);
  await isClosed();
  await swipe(-120);
  await restsAt(-150);
  await swipe(3, 75);
  await isClosed();
  expect([row().style.transform, row('b').getBoundingClientRect().left]).toEqual(['', 0]);
  await swipe(-120, 75);
  await restsAt(-150, 'b');
  // rows may come and go meanwhile
  rows$.setValue([{ id: 'c' }, { id: 'b' }]);
  digest();
  expect([...document.querySelectorAll('[swipeable]')].map(({ id }) => id)).toEqual(['c', 'b']);
  // Removing the open row itself must take the container away too.
  rows$.setValue([{ id: 'c' }]);
  digest();
  await isClosed();
});

test('a click on a button is handled before the menu closes, and code can wait until it has closed', async () => {
  const { swipe, restsAt, clicked, isClosed, row } = await start();
  const handle = angular.element(row()).data('tavrinUiSwipeMenuApi');
  // Nothing slides yet, so this resolves at once. If it did not, the test would hang here.
  await handle.onSlidingFinished();
  await swipe(-140);
  await restsAt(-150);
  let hasFinished = false;
  handle.onSlidingFinished().then(() => {
    hasFinished = true;
  });
  // The mock records the state at the moment of the click: the row is still fully open and the
  // promise still pending.
  clicked.mockImplementation(() => [row().getBoundingClientRect().left, hasFinished]);
  // The open row has moved 150 pixels to the left in a pane of 400, so x = 330 lies on the
  // uncovered button.
  await finger.down([330, 25]);
  await finger.up();
  await vi.waitFor(() => expect(clicked).toHaveBeenCalledTimes(1));
  expect(clicked).toHaveReturnedWith([-150, false]);
  await isClosed();
  await vi.waitFor(() => expect(hasFinished).toBe(true));
});

test('a drag closes the open menu, and scrolling does not open one', async () => {
  const { swipe, restsAt, isClosed, element, injector } = await start();
  // The left side measures 130 pixels here, so the row stays open beyond 0.66 × 130 = 85.8, and 90
  // is just enough.
  await swipe(90);
  await restsAt(130);
  const $rootScope = injector.get('$rootScope');
  $rootScope.$emit('tavrin-ui-drag-and-drop.drag');
  await isClosed();
  // The drag has not ended yet, so this touch must be ignored.
  await swipe(90);
  expect(document.querySelector('.tavrin-ui-swipe-menu-container')).toBeNull();
  $rootScope.$emit('tavrin-ui-drag-and-drop.dragend');

  // The first step is already 21 pixels up, over the limit of 10, so the touch counts as scrolling
  // although it also goes 12 pixels sideways.
  await swipe(-40, 75, -70);
  expect(document.querySelector('.tavrin-ui-swipe-menu-container')).toBeNull();
  await vi.waitFor(() => expect(element.scrollTop()).toBeGreaterThan(0));
});

test('desktops have no swipe menu', async () => {
  const { element } = await start({ isOnMobile: false });
  expect(element.find('button, tavrin-ui-swipe-menu')).toHaveLength(0);
});
