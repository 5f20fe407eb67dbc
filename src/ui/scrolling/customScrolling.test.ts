import { afterEach, expect, test } from 'vitest';
import { draw, testInjector } from '../../framework/testing';
import { wait } from '../../shared/utils/wait';
import '../../binding/testing/all';
import '../../framework/styleSheets';
import { ObservableValue } from '../../binding/observableValue';
import { finger, mouse } from '../../binding/testing/devices';
import { getWheelMovement } from './wheel';

const injector = testInjector({
  modules: ['tavgular', 'kelbro.utils'],
  provide: { globals: { isMobileApp: false }, mobileAppIsPaused$: ObservableValue(false), tavrinIsOnMobile: false },
});

/** One pixel on the scroll bar is about ten in the content. */
const near = (value: number, expected: number) => Math.abs(value - expected) < 16;

let release = () => {};
afterEach(() => release());

/** Renders a view of 104 by 100 pixels. Its scroll bar is 4 pixels shorter. */
function open(values: Record<string, unknown> = {}, barAttributes = '') {
  const offsets = { top$: ObservableValue(0), left$: ObservableValue(0), isOff$: ObservableValue(false), canvas$: ObservableValue(1000) };
  const page = draw(
    injector,
    `<div style="position: fixed; left: 0; top: 0; width: 104px; height: 100px; touch-action: none"
      tavrin-custom-scrolling scroll-top="top$" scroll-left="left$" manual-scrolling-disabled="isOff$">
      <tavrin-custom-scrollbar axis="y" viewport-size="100" canvas-size="canvas$" ${barAttributes}></tavrin-custom-scrollbar></div>`,
    { ...offsets, ...values },
  );
  release = page.release;
  const handle = page.element.find('.tavrin-custom-scrollbar__handle')[0];
  return { ...page, ...offsets, handle, at: () => [offsets.left$.getValue(), offsets.top$.getValue()] };
}

test.each<[event: object, movement: [right: number, down: number]]>([
  [{ deltaX: 0, deltaY: 100 }, [0, 100]],
  [{ deltaX: 0, deltaY: 100, shiftKey: true }, [100, 0]],
  // the system has already swapped the axes
  [{ deltaX: 100, deltaY: 0, shiftKey: true }, [100, 0]],
  [{ deltaX: 0, deltaY: 3, deltaMode: 1 }, [0, 30]],
  [{ wheelDeltaX: 0, wheelDeltaY: 120 }, [0, -20]],
  [{ wheelDelta: 120 }, [0, -120]],
])('the wheel event %j moves by %j', (event, [right, down]) => {
  const { x, y } = getWheelMovement(event);
  expect([x + 0, 0 - y]).toEqual([right, down]);
});

test('the wheel scrolls along one axis, and not at all while scrolling is disabled', async () => {
  const { at, isOff$ } = open();
  await mouse.wheel([50, 50], 30, 40);
  await mouse.wheel([50, 50], 70, 40);
  expect(at()).toEqual([70, 40]);
  isOff$.setValue(true);
  await mouse.wheel([50, 50], 0, 40);
  await finger.down([50, 50]);
  await finger.move([50, 20]);
  await finger.up();
  expect(at()).toEqual([70, 40]);
});

test('the content follows the finger and then decelerates until the next touch', async () => {
  const { at, element, top$ } = open({}, '');
  // the touched row is removed during the swipe
  element.append('<p style="position: absolute; inset: 0">row</p>');
  await finger.down([50, 90]);
  await finger.move([48, 70]);
  const duringSwipe = top$.getValue();
  element.find('p').remove();
  await finger.move([50, 50]);
  await finger.up();
  const atEnd = top$.getValue();
  expect([duringSwipe > 10, atEnd > duringSwipe, at()[0]]).toEqual([true, true, 0]);
  await wait(100);
  await finger.down([50, 50]);
  const stopped = top$.getValue();
  expect(stopped).toBeGreaterThan(atEnd);
  await wait(60);
  expect(top$.getValue()).toBe(stopped);
  await finger.up();

  await finger.down([20, 50], [80, 50]);
  await finger.move([20, 20], [80, 20]);
  await finger.up();
  expect(top$.getValue()).toBe(stopped);
});

test('the thumb of the scroll bar shows the position of the view, and can be dragged', async () => {
  const { handle, top$, canvas$, digest } = open();
  const look = () => {
    digest();
    return handle.style.cssText;
  };
  expect(look()).toBe('height: 50px; transform: translateY(0px);');
  top$.setValue(200);
  expect(look()).toBe('height: 50px; transform: translateY(20px);');
  top$.setValue(900);
  expect(look()).toBe('height: 50px; transform: translateY(46px);');

  top$.setValue(0);
  digest();
  await mouse.down([97, 10]);
  await mouse.move([97, 58]);
  await mouse.up([97, 58]);
  await mouse.move([97, 80]);
  expect(near(top$.getValue(), 500)).toBe(true);
  top$.setValue(0);
  digest();
  await mouse.down([97, 90]);
  await mouse.up([97, 90]);
  expect(near(top$.getValue(), 656)).toBe(true);

  canvas$.setValue(100);
  digest();
  expect(handle.offsetParent).toBeNull();
});

test('a scroll bar can count backwards from the end', async () => {
  const { handle, top$, digest } = open({}, 'scroll-offset-is-reversed');
  expect(handle.style.transform).toBe('translateY(46px)');
  top$.setValue(-904);
  digest();
  expect(handle.style.transform).toBe('translateY(0px)');
  await mouse.down([97, 90]);
  await mouse.up([97, 90]);
  expect(near(top$.getValue(), -248)).toBe(true);
});
