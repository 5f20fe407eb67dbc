import { afterEach, expect, test } from 'vitest';
import { angular } from '../../framework/angular';
import { dialogKit } from '../testing/dialogs';
import '../testing/allWidgets';
import '../shortcuts';
import './index';

afterEach(() => document.body.replaceChildren());

async function start(isKeyboardOpen = false) {
  const kit = dialogKit({ tavrinIsOnMobile: true, tavrinIsOnMobilePhone: true, tavrinIsOnTouchScreen: true });
  kit.injector.get('TavrinMobileService').isKeyboardOpen = () => isKeyboardOpen;
  const dialog = kit.open({
    template: '<tavrin-ui-dialog-content style="max-height:100px"><p style="height:400px">text</p></tavrin-ui-dialog-content>',
  });
  await kit.settle();
  const content = kit.boxes().find('.tavrin-ui-dialog__content')[0];
  /** Simulates a swipe through these vertical positions. Returns how far the dialog has moved at the end. */
  const swipe = async (...places: (number | 'drag')[]) => {
    const touch = (type: string, clientY: number) => {
      const finger = new Touch({ identifier: 1, target: content, clientX: 100, clientY });
      const touches = type === 'touchend' ? [] : [finger];
      content.dispatchEvent(new TouchEvent(type, { bubbles: true, touches, changedTouches: [finger] }));
    };
    touch('touchstart', Number(places[0]));
    for (const place of places.slice(1)) {
      // a long press has started to drag a row
      if (place === 'drag') angular.element(content).find('p').trigger('tavrin-mobile-drag-and-drop:start');
      else touch('touchmove', place);
    }
    const moved = kit.boxes()[0].style.transform;
    touch('touchend', Number(places.at(-1)));
    await kit.settle();
    return moved;
  };
  return { ...kit, dialog, content, swipe };
}

test('swiping down by more than 100 pixels closes the dialog, otherwise it returns to its position', async () => {
  const { swipe, dialog, boxes } = await start();
  expect(await swipe(200, 205)).toBe('');
  expect(await swipe(200, 250, 300)).toBe('translateY(100px)');
  expect([dialog.outcome, boxes()[0].style.transform]).toEqual([{}, '']);
  expect(await swipe(200, 210, 192)).toBe('translateY(-6px)');
  // the swipe has started upwards, so it does not close the dialog
  expect(await swipe(200, 149, 400)).toBe('');
  expect(dialog.outcome).toEqual({});
  await swipe(200, 250, 301);
  expect(dialog.outcome).toEqual({ reason: 'swipe to dismiss' });
});

test('scrolling up takes precedence', async () => {
  const { swipe, content, dialog } = await start();
  content.scrollTop = 50;
  expect(await swipe(200, 400)).toBe('');
  expect(dialog.outcome).toEqual({});
});

test('an open keyboard takes precedence', async () => {
  const { swipe, dialog } = await start(true);
  expect(await swipe(200, 400)).toBe('');
  expect(dialog.outcome).toEqual({});
});

test('dragging a row down does not move its dialog', async () => {
  const { swipe, dialog } = await start();
  expect(await swipe(200, 207, 'drag', 400)).toBe('');
  expect(dialog.outcome).toEqual({});
});

test('dragging a slider does not move its dialog', async () => {
  const { swipe, content, dialog } = await start();
  content.classList.add('tavrin-ui-slider');
  expect(await swipe(200, 400)).toBe('');
  expect(dialog.outcome).toEqual({});
});
