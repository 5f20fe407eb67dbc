import { expect, test, vi } from 'vitest';
import { ObservableValue } from '../../../binding/observableValue';
import { finger, type Point } from '../../../binding/testing/devices';
import { draw, kitInjector } from '../../testing/kit';
import './later';
import './tavrinUiRange.dialogs';

const makeInjector = () =>
  kitInjector({
    EventKeyCodes: { DownArrow: 40, UpArrow: 38, LeftArrow: 37, RightArrow: 39, PageUp: 33, PageDown: 34 },
    TavrinGlobalEventService: {
      getClientX: (event: any) => event.clientX,
      isRightClick: (event: any) => event.button === 2,
    },
  });

/** Presses and moves the pointer at fractions of the bar. */
function makePointer(element: JQLite, block: string) {
  const bar = element.find(`.${block}__bar`)[0].getBoundingClientRect();
  let last = 0;
  const send = (target: EventTarget, type: string, share = last) => {
    last = share;
    target.dispatchEvent(new PointerEvent(type, { clientX: bar.left + share * bar.width, bubbles: true, cancelable: true }));
  };
  return {
    press: (share: number) => send(element.find(`.${block}`)[0], 'pointerdown', share),
    move: (share: number) => send(window, 'pointermove', share),
    release: () => send(window, 'pointerup'),
    cancel: () => send(window, 'pointercancel'),
  };
}

test('a slider follows the pointer until it is released', () => {
  const injector = makeInjector();
  const values = {
    value$: ObservableValue<any>(undefined),
    active$: ObservableValue(false),
    onRelease: vi.fn(),
    maximum$: ObservableValue(1),
  };
  const { element, release } = draw(
    injector,
    `<div style="width: 316px"><tavrin-ui-slider tav-model="value$" max-value="maximum$" active="active$" on-release="onRelease(value)"></tavrin-ui-slider></div>`,
    values,
  );
  const pointer = makePointer(element, 'tavrin-ui-slider');

  pointer.press(0.3711);
  expect([values.value$.getValue(), values.active$.getValue()]).toEqual([0.37, true]);
  pointer.move(-3);
  expect(values.value$.getValue()).toBe(0);
  pointer.move(0.5);
  pointer.release();
  pointer.move(0.9);
  expect([values.value$.getValue(), values.active$.getValue()]).toEqual([0.5, false]);
  expect(values.onRelease.mock.calls).toEqual([[0.5]]);

  values.maximum$.setValue(8);
  values.value$.setValue(7.5);
  const key = (keyCode: number) =>
    element.find('.tavrin-ui-slider')[0].dispatchEvent(new KeyboardEvent('keydown', { keyCode, bubbles: true } as any));
  const pressEach = (...keyCodes: number[]) =>
    keyCodes.map((keyCode) => {
      key(keyCode);
      return Number(values.value$.getValue().toFixed(2));
    });
  expect(pressEach(38, 39, 39, 40, 37)).toEqual([7.9, 8, 8, 7.6, 7.2]);

  element.hide();
  pointer.press(0.1);
  pointer.release();
  expect(values.value$.getValue()).toBeCloseTo(7.2);
  release();
});

test('the keys reach every whole number, and Page Up and Page Down move by a tenth', () => {
  const value$ = ObservableValue(30);
  const markup = '<tavrin-ui-slider integer tav-model="value$" min-value="0" max-value="100"></tavrin-ui-slider>';
  const { element, release } = draw(makeInjector(), markup, { value$ });
  const press = (keyCode: number) => {
    element.find('.tavrin-ui-slider')[0].dispatchEvent(new KeyboardEvent('keydown', { keyCode, bubbles: true } as any));
    return value$.getValue();
  };
  expect([39, 38, 37, 33, 34].map(press)).toEqual([31, 32, 31, 41, 31]);
  release();
});

test('with a range, the nearest knob moves, and the knobs cannot pass each other', () => {
  const injector = makeInjector();
  const values = { lower$: ObservableValue(20), upper$: ObservableValue(40) };
  const { element, release } = draw(
    injector,
    `<div style="width: 316px"><tavrin-ui-range lower="lower$" upper="upper$" integer></tavrin-ui-range></div>`,
    values,
  );
  const pointer = makePointer(element, 'tavrin-ui-range');
  const both = () => [values.lower$.getValue(), values.upper$.getValue()];

  pointer.press(0.35);
  pointer.release();
  expect(both()).toEqual([20, 35]);
  pointer.press(0.1);
  pointer.move(0.5);
  expect(both()).toEqual([10, 35]);
  pointer.move(0.6);
  pointer.release();
  expect(both()).toEqual([10, 60]);
  // browsers report a position before they scroll
  pointer.press(0.2);
  pointer.move(0.7);
  pointer.cancel();
  expect(both()).toEqual([10, 60]);
  release();
});

test('a finger moves the knob sideways or by a tap, and scrolls the page up and down', async () => {
  const value$ = ObservableValue<number | null>(null);
  const markup = `<div id="pane" style="width: 316px; height: 200px; overflow: auto"><div style="height: 600px">
    <tavrin-ui-slider integer tav-model="value$" min-value="0" max-value="10"></tavrin-ui-slider></div></div>`;
  const { element, release } = draw(makeInjector(), markup, { value$ });
  const { left, top, width } = element.find('.tavrin-ui-slider__bar')[0].getBoundingClientRect();
  const pane = document.getElementById('pane')!;
  const swipe = async (...steps: Point[]) => {
    const [first, ...others] = steps.map(([share, down]): Point => [left + share * width, top + down]);
    await finger.down(first);
    for (const step of others) await finger.move(step);
    await finger.up();
  };

  await swipe([0.3, 0]);
  expect(value$.getValue()).toBe(3);
  await swipe([0.3, 0], [0.5, 2], [0.7, 30]);
  expect(value$.getValue()).toBe(7);
  await swipe([0.5, 0], [0.52, -30], [0.6, -60], [0.6, -90]);
  await vi.waitFor(() => expect(pane.scrollTop).toBeGreaterThan(30));
  expect(value$.getValue()).toBe(7);
  release();
});
