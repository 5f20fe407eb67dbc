/*
 * Sends bare DOM events to a small tree and steps a fake clock across the delays of the pressed
 * look: 75 milliseconds until it appears, 200 after a click and 300 after a touch without a click.
 * The clock runs on through the whole test, so each block has to leave the element unpressed for
 * the next one.
 */
import { afterEach, expect, test, vi } from 'vitest';
import { jQuery } from '../../../framework/jquery';
import { showTaps } from './tappedClass';

const page = jQuery('<div>') as JQuery<any>;
afterEach(() => {
  vi.useRealTimers();
  page.remove();
});

test('a tapped element looks pressed until the click was handled, but not after scrolling', () => {
  vi.useFakeTimers();
  page.appendTo(document.body).html(`<div id="row" tavrin-ui-mobile-tapped-class><b>x</b><a>link</a>
    <i tavrin-ui-mobile-tapped-class-ignore>x</i></div><p id="kept" tavrin-ui-mobile-tapped-class keep-tapped-class></p>`);
  showTaps(page);
  // The events must bubble, because the listeners sit on the page and not on the elements.
  const send = (selector: string, ...types: string[]) => {
    for (const type of types) page.find(selector)[0].dispatchEvent(new Event(type, { bubbles: true }));
  };
  const isTapped = (after = 0, selector = '#row') => {
    vi.advanceTimersByTime(after);
    return page.find(selector).hasClass('tavrin-ui-mobile-tapped');
  };

  send('b', 'touchstart');
  // 70 milliseconds are too short, and 10 more pass the limit of 75.
  expect([isTapped(70), isTapped(10)]).toEqual([false, true]);
  send('b', 'touchend', 'click');
  expect([isTapped(190), isTapped(20)]).toEqual([true, false]);

  send('b', 'touchstart');
  expect(isTapped(80)).toBe(true);
  send('b', 'touchmove');
  expect([isTapped(), isTapped(500)]).toEqual([false, false]);

  send('b', 'touchstart', 'touchend');
  // The finger leaves at once, yet the look appears at 75. At 310 the wait of 300 for a click is
  // over.
  expect([isTapped(100), isTapped(210)]).toEqual([true, false]);

  for (const selector of ['a', 'i']) {
    send(selector, 'touchstart');
    expect(isTapped(100)).toBe(false);
  }
  // The click presses the element without waiting for the 75 milliseconds, and the attribute keeps
  // it pressed.
  send('#kept', 'touchstart', 'touchend', 'click');
  expect(isTapped(1000, '#kept')).toBe(true);
});
