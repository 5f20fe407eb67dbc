/*
 * Drives the global event service with real DOM events and checks what it reports about keys,
 * pointer, focus, transitions, the back button and taps. Most tests share one service, so a test
 * that requests key access also releases it before the next one starts. Tests for phones build
 * their own service, because it decides at creation which listeners to add.
 */
import { expect, test, vi } from 'vitest';
import { jQuery } from '../framework/jquery';
import { testInjector } from '../framework/testing';
import './testing/all';
import { ObservableValue } from './observableValue';

const make = (provide: object = {}) =>
  testInjector({
    modules: ['tavgular', 'kelbro.utils'],
    provide: { globals: { isMobileApp: false }, mobileAppIsPaused$: ObservableValue(false), tavrinIsOnMobile: false, ...provide },
  });
const injector = make();
const service = injector.get('TavrinGlobalEventService');
/**
 * This timer is created after those of the service, so awaiting it normally lets all changes that
 * are already queued take effect.
 */
const nextTurn = () => new Promise((resolve) => setTimeout(resolve));
const enter = { keyCode: 13 } as any;
const letter = { keyCode: 65 } as any;

test('the latest listener that accepts a key receives it, from the next task on', async () => {
  const changed = vi.fn();
  const end = service.onExclusiveKeyListenerAccessChanged(changed);
  const owners = (event?: any) => ['A', 'B'].filter((identifier) => service.hasKeyListenerAccess(identifier, event));
  expect(owners()).toEqual([]);

  service.requestExclusiveKeyListenerAccess('A');
  // B refuses Enter, which has the key code 13, and accepts the other keys.
  const releaseB = service.requestExclusiveKeyListenerAccess('B', ({ keyCode }) => keyCode !== 13);
  expect(owners()).toEqual([]);
  await nextTurn();
  // Without an event the top of the stack counts, which is B. Enter passes B and reaches A below
  // it, while the letter stops at B.
  expect([owners(), owners(enter), owners(letter)]).toEqual([['B'], ['A'], ['B']]);

  // requesting access again moves the listener to the top, with its new filter
  service.requestExclusiveKeyListenerAccess('A', ({ keyCode }) => keyCode === 65);
  await nextTurn();
  // A is now on top but accepts only 65, and B below still refuses 13, so nobody receives Enter.
  expect([owners(), owners(enter), owners(letter)]).toEqual([['A'], [], ['A']]);

  // requests and releases take effect in their order
  releaseB();
  // The queue now holds the release of B, its new request and the release of A. In another order B
  // could end up without access. Until the next task A stays the owner.
  service.requestExclusiveKeyListenerAccess('B');
  service.releaseExclusiveKeyListenerAccess('A');
  expect(owners()).toEqual(['A']);
  await nextTurn();
  expect(owners()).toEqual(['B']);

  changed.mockClear();
  // With `useTimeout: false` the removal happens at once. An identifier that is not in the stack
  // changes nothing, so no listener is notified.
  service.releaseExclusiveKeyListenerAccess('unknown', { useTimeout: false });
  expect(changed).not.toHaveBeenCalled();
  releaseB({ useTimeout: false });
  expect([changed.mock.calls.length, service.isExclusiveKeyListenerAccessRequested()]).toEqual([1, false]);
  expect(() => service.requestExclusiveKeyListenerAccess(undefined)).toThrow('identifier is required');
  end();
});

test('a key or a paste that was held back goes to the new listener, even before the next task', () => {
  for (const event of [new KeyboardEvent('keydown', { key: 'a', bubbles: true }), new ClipboardEvent('paste', { bubbles: true })]) {
    service.requestExclusiveKeyListenerAccess('next');
    // No timer has run yet. The capturing listener on the window applies the waiting request
    // before the event reaches the body.
    document.body.dispatchEvent(event);
    expect(service.hasKeyListenerAccess('next')).toBe(true);
    service.releaseExclusiveKeyListenerAccess('next', { useTimeout: false });
  }
});

test('a release takes effect after its request, even if the browser delays timers', async () => {
  // browsers delay deeply nested timers
  for (let depth = 0; depth < 8; depth += 1) await nextTurn();
  // A message is not subject to the delay of nested timers, so the release can be queued while the
  // timer of the request is still waiting. Each timer runs the oldest waiting change, so the
  // request still comes first.
  const { port1, port2 } = new MessageChannel();
  const released = new Promise<void>((resolve) => {
    port1.onmessage = () => {
      service.releaseExclusiveKeyListenerAccess('late');
      resolve();
    };
  });
  service.requestExclusiveKeyListenerAccess('late');
  port2.postMessage(null);
  await released;
  // Leaves enough time for both delayed timers.
  await new Promise((resolve) => setTimeout(resolve, 20));
  expect(service.isExclusiveKeyListenerAccessRequested()).toBe(false);
  port1.close();
});

test('a drag starts after more than five pixels', () => {
  const fire = (type: string, clientX: number) => document.body.dispatchEvent(new MouseEvent(type, { clientX, bubbles: true }));
  // The press is at 100. Moving to 105 is a distance of exactly five and is tolerated, while 106
  // is one pixel too far.
  const didMove = [105, 106].map((x) => {
    fire('mousedown', 100);
    fire('mousemove', x);
    fire('mouseup', x);
    return service.didCursorMoveDuringLastClick();
  });
  expect(didMove).toEqual([false, true]);
  // the next click is caused by a key
  document.body.dispatchEvent(new KeyboardEvent('keydown', { key: ' ' }));
  // No button is pressed, so the key clears the movement left by the last drag. The pointer
  // position stays at 106.
  expect(service.didCursorMoveDuringLastClick()).toBe(false);
  expect(service.clientX$.getValue()).toBe(106);
  // the browser's own drag ends without mouseup, and the pointer continues to move
  fire('mousedown', 100);
  // `dragend` ends the press, so the following move to 300 is not measured against the start at
  // 100.
  fire('dragend', 300);
  fire('mousemove', 300);
  expect(service.didCursorMoveDuringLastClick()).toBe(false);
  fire('mousemove', 106);
  const touch = { type: 'touchmove', originalEvent: { touches: [{ clientX: 7 }, { clientX: 9 }] } } as any;
  expect([service.getClientX(touch), service.isMultiTouchGesture(touch)]).toEqual([7, true]);
  expect(service.getClientX({ type: 'touchend', originalEvent: { touches: [] } } as any)).toBe(undefined);
});

test('tracks the focus, pressed keys and sizes', async () => {
  const field = jQuery('<input>').appendTo(document.body);
  field[0].focus();
  expect(service.focusedElement$.getValue()?.is('input')).toBe(true);
  field[0].blur();
  expect(service.focusedElement$.getValue()).toBe(null);

  // simulate browsers without an event when the focused field is removed with its page
  field[0].addEventListener('focusout', (event) => event.stopPropagation());
  // The service listens on the document, which `focusout` no longer reaches. Only the
  // `$viewContentLoaded` event below makes it look at the focus again.
  field[0].focus();
  field[0].remove();
  injector.get('$rootScope').$emit('$viewContentLoaded');
  expect(service.focusedElement$.getValue()).toBe(null);

  window.dispatchEvent(new KeyboardEvent('keydown', { altKey: true, keyCode: 18 } as any));
  // Some other key is released while Alt is still held: the key code is cleared, but Alt stays
  // pressed until a `keyup` without `altKey`.
  window.dispatchEvent(new KeyboardEvent('keyup', { altKey: true } as any));
  expect([service.isAltKeyPressed(), service.getCurrentKeyCode()]).toEqual([true, null]);
  window.dispatchEvent(new KeyboardEvent('keyup'));
  expect(service.isAltKeyPressed()).toBe(false);

  const resized = vi.fn();
  injector.get('$rootScope').$on('tavrin-resize', (_event, browserEvent) => resized(browserEvent));
  service.triggerResize();
  expect(resized).toHaveBeenCalledWith(null);
  // The browser's event is passed on through `$applyAsync`, so it arrives later, unlike the direct
  // call above.
  window.dispatchEvent(new Event('resize'));
  await vi.waitFor(() => expect(resized).toHaveBeenCalledTimes(2));
});

test('waits for the end of a transition, but no longer than the given time', async () => {
  const element = jQuery('<p>');
  const ended: string[] = [];
  const wait = (name: string, options: object) => service.awaitTransitionEnd({ element, ...options }).then(() => ended.push(name));
  wait('first', {});
  // Its filter refuses the event and it has no time limit, so this promise stays pending. The next
  // one is refused too, but its timer ends it after 20 milliseconds.
  wait('filtered', { eventFilter: () => false });
  wait('late', { eventFilter: () => false, maxTransitionTime: 20 });
  element.trigger('transitionend');
  await vi.waitFor(() => expect(ended).toEqual(['first', 'late']));
});

test('the back button of Android calls the latest handler first, and closes the app on the home screen', () => {
  // Must come before `make`, since the service reads the user agent once, when it is created.
  const agent = vi.spyOn(navigator, 'userAgent', 'get').mockReturnValue('Android');
  const warned = vi.spyOn(console, 'warn').mockImplementation(() => {});
  const exitApp = vi.fn();
  (navigator as any).app = { exitApp };
  const $state = { current: { name: 'list' }, go: vi.fn() };
  const phone = make({ globals: { isMobileApp: true }, $state }).get('TavrinGlobalEventService');
  const press = () => document.dispatchEvent(new Event('backbutton'));
  const asked: string[] = [];
  // `push` returns the new length, which is at least 1, so the handler returns `result`.
  const handler = (name: string, result: any) => phone.registerAndroidBackbuttonHandler(() => asked.push(name) && result);

  handler('oldest', true);
  handler('silent', undefined);
  const end = handler('newest', false);
  press();
  // Handlers are asked from newest to oldest until one returns true. The undefined result causes
  // the single warning and counts as not handled. The oldest handles the press, so there is no
  // navigation.
  expect([asked, warned.mock.calls.length, $state.go.mock.calls.length]).toEqual([['newest', 'silent', 'oldest'], 1, 0]);
  end();
  $state.current.name = 'register';
  press();
  // On `register` the app closes before any handler is asked, so the count stays at three.
  expect([asked.length, exitApp.mock.calls.length]).toEqual([3, 1]);
  agent.mockRestore();
  warned.mockRestore();
});

test('on a phone a second tap at the same place does not zoom, and one elsewhere or on a button is still a click', () => {
  make({ tavrinIsOnMobile: true }).get('TavrinGlobalEventService');
  const now = vi.spyOn(Date, 'now');
  const isPrevented = (time: number, clientY: number, target: Element = document.body) => {
    now.mockReturnValue(time);
    const changedTouches = [new Touch({ identifier: 1, target, clientX: 20, clientY })];
    // `dispatchEvent` returns false if a listener prevented the default.
    return !target.dispatchEvent(new TouchEvent('touchend', { changedTouches, bubbles: true, cancelable: true }));
  };
  // The second tap comes 300 milliseconds and 4 pixels after the first, so it is prevented. The
  // third comes 301 milliseconds later, which is too late. The fourth is quick, but 46 pixels away
  // and thus beyond the limit of 24.
  expect([isPrevented(5000, 100), isPrevented(5300, 104), isPrevented(5601, 104), isPrevented(5700, 150)]).toEqual([
    false,
    true,
    false,
    false,
  ]);
  const button = document.createElement('button');
  document.body.append(button);
  // Time and place would make this a double tap, but both taps on a button must remain clicks.
  expect([isPrevented(7000, 100, button), isPrevented(7100, 100, button)]).toEqual([false, false]);
  button.remove();
  now.mockRestore();
});
