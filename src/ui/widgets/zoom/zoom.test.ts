/*
 * Checks the zoom container and the pinch directive in a real layout, by sending input and
 * measuring the content's box. The expected numbers follow from the zoom step of 1/17 of the scale
 * per wheel event. Mouse and finger tests share the start function, whose page is released after
 * the test; the directive's test draws and releases its own elements.
 */
import { afterEach, expect, test, vi } from 'vitest';
import { ObservableValue } from '../../../binding/observableValue';
import { finger, mouse, type Point } from '../../../binding/testing/devices';
import '../../../framework/styleSheets';
import { draw, kitInjector } from '../../testing/kit';
import './tavrinUiPinchToZoom.dialogs';
import './tavrinUiZoomContainer.dialogs';
import './tavrinZoomLogic.dialogs';

let release = () => {};
afterEach(() => {
  vi.useRealTimers();
  release();
});

/**
 * The box starts 100 pixels from the left and is 400 wide, so a pointer at x = 250 is 150 pixels
 * into the content. The wheel events carry Ctrl, without which the container ignores them.
 */
function start() {
  const page = draw(
    kitInjector(),
    `<div style="position: fixed; left: 100px; top: 50px; width: 400px; height: 300px">
      <tavrin-ui-zoom-container><p style="margin: 0; width: 400px; height: 300px"></p></tavrin-ui-zoom-container>
    </div>`,
  );
  release = page.release;
  const [content] = page.element.find('p');
  const wheel = (deltaY: number, [clientX, clientY]: Point) =>
    content.dispatchEvent(new WheelEvent('wheel', { deltaY, clientX, clientY, ctrlKey: true, bubbles: true, cancelable: true }));
  return { ...page, content, wheel, box: () => content.getBoundingClientRect() };
}

test('the wheel zooms in at the pointer, and the enlarged image can be moved', async () => {
  const { wheel, box } = start();
  const [x, y]: Point = [250, 100];
  const before = box();
  // At scale 1 a drag must not move anything.
  await mouse.down([200, 100]);
  await mouse.move([260, 100]);
  await mouse.up([260, 100]);
  expect(box()).toEqual(before);

  // Each step multiplies the scale by 18/17, so ten give about 1.77 and a width of about 708.
  for (const _step of Array(10)) wheel(-1, [x, y]);
  const scale = (18 / 17) ** 10;
  expect(box().width).toBeCloseTo(400 * scale, 1);
  // the point under the pointer was 150 pixels from the left
  expect(box().left).toBeCloseTo(x - 150 * scale, 1);
  // and so does the next one, with another origin
  const other = (350 - box().left) / scale;
  wheel(-1, [350, 200]);
  expect(box().left).toBeCloseTo(350 - (other * scale * 18) / 17, 1);

  const { left } = box();
  await mouse.down([200, 100]);
  await mouse.move([230, 100]);
  // the button may be released beside it
  await mouse.move([800, 100]);
  await mouse.up([800, 100]);
  // The drag covers 600 pixels; the threshold of 500 leaves some room. Polling allows for input
  // that arrives late.
  await vi.waitFor(() => expect(box().left).toBeGreaterThan(left + 500));
  const rest = box().left;
  // After the button is released, moving the mouse must no longer pan.
  await mouse.move([300, 100]);
  expect(box().left).toBeCloseTo(rest, 0);
});

test('zooming out too far springs back to the minimum; the limits apply', async () => {
  const { wheel, box } = start();
  // One step out gives 16/17 of the size, about 376 pixels, until the wheel pause ends the zoom
  // and the content returns to 400.
  wheel(1, [250, 100]);
  expect(box().width).toBeLessThan(400);
  await vi.waitFor(() => expect(box().width).toBe(400));
  // The upper limit of 30 is reached after about 60 steps; the rest must change nothing.
  for (const _step of Array(100)) wheel(-1, [250, 100]);
  expect(box().width).toBeCloseTo(400 * 30, 0);
});

test('two fingers zoom, one finger moves, and a double tap resets', async () => {
  const { box } = start();
  // two taps are a double one on a slow machine too
  vi.useFakeTimers({ toFake: ['Date'] });
  await finger.down([200, 150]);
  // The fingers go from 40 to 80 pixels apart, so the scale becomes 1 + 6/17, about 1.35.
  await finger.down([200, 150], [240, 150]);
  await finger.move([180, 150], [260, 150]);
  await expect.poll(() => box().width).toBeCloseTo(400 * (1 + (0.15 * 40) / 17), 0);
  await finger.up();
  // The faked clock stands still by itself. Moving it on by 320 ms, past the 300 ms limit, keeps
  // the next touch from forming a double tap with the first one.
  vi.advanceTimersByTime(320);
  const { left } = box();
  await finger.down([200, 150]);
  await finger.move([230, 150]);
  await expect.poll(() => box().left).toBeCloseTo(left + 30, 0);
  await finger.up();
  // No time has passed on the faked clock since the panning touch, so this one completes a double
  // tap.
  await finger.down([200, 150]);
  await finger.up();
  await expect.poll(() => [box().width, box().left]).toEqual([400, 100]);
});

test('the zoom factor of a view', () => {
  const factor$ = ObservableValue(1);
  const markup = '<div tavrin-ui-pinch-to-zoom="factor$"></div>';
  const desktop = draw(kitInjector(), markup, { factor$ });
  // Five steps of 0.025 lead from 1 to 0.875; the sixth event has no Ctrl and must be ignored.
  for (const ctrlKey of [true, true, true, true, true, false]) {
    desktop.element[0].dispatchEvent(new WheelEvent('wheel', { deltaY: 10, ctrlKey, cancelable: true }));
  }
  expect(factor$.getValue()).toBeCloseTo(0.875);
  desktop.release();

  const phone = draw(kitInjector({ tavrinIsOnMobile: true }), markup, { factor$ });
  const send = (type: string, scale?: number) => phone.element[0].dispatchEvent(Object.assign(new Event(type), { scale }));
  // Starting at 2, the scale of 1.5 gives 3. The value that is not a number is skipped, and the 4
  // comes after the gesture's end, when nothing listens any more.
  factor$.setValue(2);
  send('gesturestart');
  send('gesturechange', 1.5);
  send('gesturechange', Number.NaN);
  send('gestureend');
  send('gesturechange', 4);
  expect(factor$.getValue()).toBe(3);
  phone.release();
});
