/*
 * Checks which classes and overflow a scroll pane gets on different devices, and how scroll
 * positions travel between elements and observables. The panes are drawn in a real layout, where
 * content of 1000 pixels in a box of 50 can scroll.
 */
import { expect, test } from 'vitest';
import { ObservableValue } from '../../../binding/observableValue';
import { draw, kitInjector, wait } from '../../testing/kit';
import './index';

const high = '<div style="height: 1000px"></div>';

// Each row has the attributes, the injected device flags, the exact class attribute and the
// computed overflow for x and y.
test.each<[string, object, string, string]>([
  ['', {}, 'tavrin-panel-scroll', 'auto auto'],
  [
    'scroll-options="{suppressScrollX: true}" always-show-scrollbars',
    {},
    'tavrin-panel-scroll tavrin-ui-scrollpane-show-scrollbars',
    'hidden auto',
  ],
  ['', { tavrinIsOnMobile: true }, 'tavrin-ui-scrollpane-native tavrin-ui-scrollpane-native--both', 'auto auto'],
  [
    'scroll-options="{suppressScrollX: true, suppressScrollY: true}"',
    { tavrinIsOnMobile: true },
    'tavrin-ui-scrollpane-native tavrin-ui-scrollpane-native--y',
    'hidden auto',
  ],
  [
    'use-native-scrollbar-on-touch-screen',
    { tavrinIsOnTouchScreen: true },
    'tavrin-ui-scrollpane-native tavrin-ui-scrollpane-native--both',
    'auto auto',
  ],
  ['use-native-scrollbar-on-mobile="false"', { tavrinIsOnMobile: true }, 'tavrin-panel-scroll', 'auto auto'],
  ['no-scrollbar-on-mobile', { tavrinIsOnMobile: true }, '', 'visible visible'],
])('a pane with %s %j scrolls in the expected directions', (attributes, device, classes, overflow) => {
  const { element, release } = draw(
    kitInjector(device),
    `<div><div tavrin-ui-scrollpane ${attributes} style="height: 50px">${high}</div></div>`,
  );
  // The directive is on the inner element, so the pane is the child of the drawn root.
  const pane = element.children()[0];
  expect(pane.className).toBe(classes);
  expect(`${getComputedStyle(pane).overflowX} ${getComputedStyle(pane).overflowY}`).toBe(overflow);
  release();
});

test('offsets are bound to observables, and a primary pane restores its last position', async () => {
  const injector = kitInjector({
    globals: { isMobileApp: false },
    TavrinUiDialogService: {},
    NavigationBarParameterService: {},
  });
  const primaryScrollTop$ = ObservableValue(0);
  // Has to be set before the first pane is drawn, since the directive reads it from the service
  // once, when it is created.
  (injector.get('NavigationBarParameterService') as any).primaryScrollTop$ = primaryScrollTop$;
  const top$ = ObservableValue(120);
  const open = () =>
    draw(
      injector,
      `<div><div tavrin-ui-primary-scroller remember-scroll-position-as="'home'" style="height: 50px; overflow: auto">${high}</div></div>`,
    );

  const mirrored = draw(injector, `<div style="height: 50px; overflow: auto" tavrin-ui-scroll-position scroll-top="top$">${high}</div>`, {
    top$,
  });
  // elements that are not on the page yet cannot be scrolled
  await wait(20);
  // Fires a scroll event, which writes the new offset to the observable.
  mirrored.element[0].scrollTop = 300;
  await expect.poll(() => top$.getValue()).toBe(300);
  mirrored.release();

  const first = open();
  first.element.children()[0].scrollTop = 200;
  await expect.poll(() => primaryScrollTop$.getValue()).toBe(200);
  first.release();
  // Leaving the screen resets the tracked offset, but the directive still remembers 200 for the
  // key "home".
  expect(primaryScrollTop$.getValue()).toBe(0);
  // Uses the same injector, because the remembered offsets live as long as the directive.
  const second = open();
  await expect.poll(() => [second.element.children()[0].scrollTop, primaryScrollTop$.getValue()]).toEqual([200, 200]);
  second.release();

  // if the user scrolls in the meantime, the position is not restored
  const third = open();
  // The delayed second restore sees 60 instead of the 200 it had set, and leaves the pane alone.
  third.element.children()[0].scrollTop = 60;
  await wait(30);
  expect(third.element.children()[0].scrollTop).toBe(60);
  third.release();
});
