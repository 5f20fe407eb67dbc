import { afterEach, expect, test, vi } from 'vitest';
import { ObservableValue } from '../../binding/observableValue';
import { jQuery } from '../../framework/jquery';
import { afterSecondPart } from '../../framework/secondPart';
import { testInjector } from '../../framework/testing';
import type { PhoneShell } from '../contracts/phoneShell';
import '../../binding/testing/all';
import '../shareService';
import './index';
import { keepCaretInView } from './runIosTextInputs';

const page = window as { tavrinPhone?: PhoneShell };
afterEach(() => {
  delete page.tavrinPhone;
});

const make = (provide: object) =>
  testInjector({ modules: ['tavgular', 'tavrin.mobile', 'tavrin.share'], provide: { globals: { isMobileApp: true }, ...provide } });

test('the app knows when it is in the background; a browser page is never in the background', () => {
  const states = [true, false].map((isMobileApp) => make({ globals: { isMobileApp } }).get('mobileAppIsPaused$'));
  const read = (event: string) => {
    document.dispatchEvent(new Event(event));
    return states.map((state$) => state$.getValue());
  };
  expect([read('pause'), read('resume')]).toEqual([
    [true, false],
    [false, false],
  ]);
});

test('all listeners receive the first and later intents, even if one of them fails', async () => {
  const error = vi.spyOn(console, 'error').mockImplementation(() => {});
  const onNewIntent = vi.fn();
  page.tavrinPhone = { intents: { getIntent: async () => 'first' as any, onNewIntent } };
  const service = make({ TavrinMobileService: { isAndroid: () => true } }).get('TavrinMobileIntentService');
  const heard: unknown[] = [];
  service.registerListener(() => {
    throw new Error('broken');
  });
  service.registerListener((intent) => heard.push(intent));
  await vi.waitFor(() => expect(heard).toEqual(['first']));
  expect(onNewIntent).toHaveBeenCalledOnce();
  onNewIntent.mock.lastCall![0]('second');
  expect(heard).toEqual(['first', 'second']);
  error.mockRestore();
});

test.each([
  [true, 'in the app'],
  [false, 'in the store'],
])('if the device supports in-app ratings (%s), the user rates %s', async (isInAppRatingSupported, where) => {
  page.tavrinPhone = {
    ratings: {
      isInAppRatingSupported: () => isInAppRatingSupported,
      rateInApp: async () => 'in the app',
      openStorePage: async () => 'in the store',
    },
  };
  const service = make({}).get('TavrinMobileRatingService');
  expect(await service.openRatings()).toBe(where);
  delete page.tavrinPhone;
  expect(service.isSupported()).toBe(false);
  await expect(service.openRatings()).rejects.toThrow('not installed');
});

test.each([
  ['a phone', { tavrinIsOnMobile: true, tavrinIsInsideAnIframe: false }, [true, true], [true, false]],
  ['a phone in a frame', { tavrinIsOnMobile: true, tavrinIsInsideAnIframe: true }, [true, false], [true, false]],
  ['a desktop', { tavrinIsOnMobile: false, tavrinIsInsideAnIframe: false }, [false, false], [false, false]],
])('in the browser of %s the keyboard and its accessory bar follow the focus', async (_device, flags, inInput, inMarkedInput) => {
  const focusedElement$ = ObservableValue<JQuery | null>(null);
  const phone = make({ globals: { isMobileApp: false }, TavrinGlobalEventService: { focusedElement$ }, ...flags }).get(
    'TavrinMobileService',
  );
  const see = () => [phone.isKeyboardOpen(), phone.accessoryBarIsVisible$.getValue()];
  const focus = (markup: string) => focusedElement$.setValue(jQuery(markup).children());
  focus('<p><input></p>');
  expect(see()).toEqual(inInput);
  focus('<p><button></button></p>');
  // the bar stays until the tap that has removed the focus is over, so that the page does not move under the finger
  expect(see()).toEqual([false, inInput[1]]);
  await vi.waitFor(() => expect(see()).toEqual([false, false]));
  focus('<p><input type="checkbox"></p>');
  expect(see()).toEqual([false, false]);
  focus('<p tavrin-mobile-accessory-bar="false"><input></p>');
  expect(see()).toEqual(inMarkedInput);
});

test('a link is shared on phones and copied elsewhere, and the user is notified', async () => {
  const share = vi.fn(async () => 'shared');
  const create = vi.fn();
  let isRefused = false;
  const provide = (isShareAvailable: boolean) => ({
    $translate: { instant: (id: string) => id },
    TavrinMobileService: { isShareAvailable: () => isShareAvailable, share },
    ToastService: { SUCCESS: 'success', ERROR: 'error', create },
    utils: { copyToClipboard: () => (isRefused ? Promise.reject(new Error('no')) : Promise.resolve()) },
  });
  await make(provide(true)).get('TavrinShareService').shareLink({ link: 'https://a.example', text: 'A' });
  expect(share).toHaveBeenCalledExactlyOnceWith({ url: 'https://a.example', subject: 'A' });
  expect(create).not.toHaveBeenCalled();

  const { shareLink } = make(provide(false)).get('TavrinShareService');
  await shareLink({ link: 'https://a.example' });
  expect(create).toHaveBeenLastCalledWith({ type: 'success', message: 'COPY_LINK_TO_CLIPBOARD_SUCCESS', timeout: 2500 });
  isRefused = true;
  await shareLink({ link: 'https://a.example' });
  expect(create).toHaveBeenLastCalledWith({ type: 'error', message: 'COPY_LINK_TO_CLIPBOARD_FAILED', showOkayButton: true });
});

test('the keyboard of an iPhone does not cover the line that is being edited', async () => {
  const pane = jQuery('<div tavrin-ui-scrollpane style="height: 100px; overflow: auto"><div style="height: 900px"><input></div></div>');
  pane.appendTo(document.body);
  const userAgent = 'Mozilla/5.0 (iPhone; CPU iPhone OS 17_2 like Mac OS X) AppleWebKit/605.1.15 Version/17.2 Mobile/15E148 Safari/604.1';
  const caret = { top: 300 };
  const doubles = {
    $window: { navigator: { userAgent }, visualViewport: { height: 400 } },
    TavrinGlobalEventService: { focusedElement$: ObservableValue(pane.find('input')) },
    TavrinMobileService: { isMobileApp: () => false },
    tavrinIsOnMobilePhone: true,
    utils: { getCaretPositionOnScreen: () => caret },
  };
  make({}).invoke(keepCaretInView as any, undefined, doubles);
  const type = () => pane.find('input')[0]!.dispatchEvent(new InputEvent('input', { bubbles: true }));
  caret.top = 430;
  await afterSecondPart();
  type();
  await vi.waitFor(() => expect(pane.scrollTop()).toBe(110));
  jQuery(document.body as HTMLElement).off('input');
  pane.remove();
});
