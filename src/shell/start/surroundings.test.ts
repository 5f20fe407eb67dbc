/*
 * Tests how the client deals with its surroundings: the classes of the body, the snapshots shown
 * during phone transitions, the messages between frames and the object for external scripts. Each
 * test hands a block and its doubles to `start`, which invokes the block with a new injector. The
 * test then drives it through captured callbacks or sent events and checks the page or the
 * recorded calls. The tests share one document, so those that change it put it back at their end.
 */
import { expect, test, vi } from 'vitest';
import { ObservableValue } from '../../binding/observableValue';
import '../../binding/testing/all';
import { sendEvent, testInjector } from '../../framework/testing';
import { ChangeCallbackMixin } from '../../shared/utils/changeCallback';
import { followBodyClasses, getBrowserClasses } from '../apps/runBodyClasses';
import { slidePages } from '../apps/runPageTransitions';
import '../mobileStateTransitionService';
import { exchangeMessages } from './crossFrameMessages';
import { publishScriptingObject } from './scriptingObject';
import './uiVisibilityService';

/** Runs a block of the start with mocked services. */
function start(block: unknown, doubles: Record<string, unknown>) {
  // do not replace the services of AngularJS itself
  const provide = Object.fromEntries(Object.entries(doubles).filter(([name]) => !name.startsWith('$')));
  // Doubles provided here also reach other services that the injector creates, such as the ones a
  // block depends on.
  const injector = testInjector({ provide });
  // As locals, the doubles take precedence over injected services. A double of `$window` or
  // `$state` therefore reaches this block alone, while the rest of the injector keeps the real
  // one.
  injector.invoke(block as any, undefined, doubles);
  return injector;
}

test('classes of the page describe the browser and the screen', () => {
  const iPhone =
    'Mozilla/5.0 (iPhone; CPU iPhone OS 17_2 like Mac OS X) AppleWebKit/605.1.15 (KHTML, like Gecko) Version/17.2 Mobile/15E148 Safari/604.1';
  expect(getBrowserClasses(iPhone)).toEqual([
    'tavrin-ios',
    'tavrin-browser-safari',
    'tavrin-browser-ios',
    'tavrin-browser-engine-webkit',
    'tavrin-browser-version-17',
  ]);
  // No version can be read from this text, so the number is NaN, and no class for a system,
  // browser or engine is added.
  expect(getBrowserClasses('unheard of')).toEqual(['tavrin-browser-version-NaN']);

  // The body is shared with the other tests, so its classes are restored at the end.
  const before = document.body.className;
  const injector = start(followBodyClasses, {
    globals: {},
    TavrinDesktopService: {},
    tavrinInWindowsStore: false,
    tavrinIsInsideAnIframe: false,
    tavrinIsInsideElectron: false,
    tavrinIsOnMobile: true,
    tavrinIsOnMobilePhone: true,
    tavrinIsOnTablet: false,
  });
  const enter = (name: string) => {
    sendEvent(injector.get('$rootScope'), '$stateChangeSuccess', { name });
    // Leaves out the classes of the device, so that the comparisons below see only what the change
    // of state has caused.
    return [...document.body.classList].filter((className) => /-is-on-|^tavrin-login$/.test(className));
  };
  expect([...document.body.classList]).toEqual(expect.arrayContaining(['tavrin-mobile', 'tavrin-mobile-phone']));
  expect(enter('list.entry')).toEqual(['tavrin-is-on-view']);
  expect(enter('templates.categories')).toEqual(['tavrin-is-on-templates-page', 'tavrin-is-on-inline-dialog-page']);
  // The nested state keeps the class of the inline dialog but loses that of the templates page, so
  // classes of the former state have to be removed on a change.
  expect(enter('templates.categories.template')).toEqual(['tavrin-is-on-inline-dialog-page']);
  expect(enter('login')).toEqual(['tavrin-login']);
  document.body.className = before;
});

test('on a phone the old screen slides out while the new one slides in, and both snapshots are removed', async () => {
  const container = document.createElement('div');
  container.className = 'tavrin-mobile-transition-container';
  container.innerHTML = '<p></p>';
  document.body.append(container);
  const hooks: Record<string, (transition: any) => void> = {};
  // Stores each callback under its name, so the test decides when a transition starts, succeeds or
  // fails.
  const hook = (name: string) => (_criteria: object, callback: (transition: any) => void) => {
    hooks[name] = callback;
  };
  // Read through a closure on each call, so setting it to null later makes the same block run
  // without an animation.
  let slide: object | null = { slide: 'in' };
  const injector = start(slidePages, {
    $transitions: { onStart: hook('start'), onSuccess: hook('success'), onError: hook('error') },
    appConfig: { getInContext: () => () => slide },
    NavigationBarParameterService: { primaryScrollTop$: ObservableValue(0) },
    tavrinIsOnMobilePhone: true,
  });
  const { inProgress$ } = injector.get('MobileStateTransitionService');
  const pictures = () => [...document.querySelectorAll('.tavrin-mobile-transition-container--clone')];
  const transition = { from: () => ({ name: 'index' }), to: () => ({ name: 'list' }) };
  // Gives deferred work 10 ms to run, so that a snapshot added late would still be counted.
  const settle = () => new Promise((resolve) => setTimeout(resolve, 10));

  hooks.start(transition);
  // Only the old screen can be copied at the start, because the new one is not drawn until the
  // transition succeeds.
  expect([pictures().length, inProgress$.getValue()]).toEqual([1, true]);
  hooks.success(transition);
  // The second snapshot does not appear synchronously, so the test polls for it.
  await vi.waitFor(() => expect(pictures()).toHaveLength(2));
  const [leaving, entering] = pictures();
  expect(leaving.className).toContain('slide-out-to-the-left');
  expect(entering.className).toContain('slide-in-from-the-right');
  // The end of an animation inside the page bubbles up to the snapshot. It must not be taken for
  // the end of the slide, so both snapshots are still expected.
  entering.querySelector('p')!.dispatchEvent(new Event('animationend', { bubbles: true }));
  expect(pictures()).toHaveLength(2);
  // This event comes from the entering snapshot itself, which ends the slide and removes both.
  entering.dispatchEvent(new Event('animationend'));
  expect([pictures().length, inProgress$.getValue()]).toEqual([0, false]);

  // A failed transition and then a successful one without an animation: neither may leave a
  // snapshot behind or keep `inProgress$` at true.
  hooks.start(transition);
  hooks.error(transition);
  slide = null;
  hooks.start(transition);
  hooks.success(transition);
  await settle();
  expect([pictures().length, inProgress$.getValue()]).toEqual([0, false]);
  container.remove();
});

test('only a page of this server that embeds a published list can hide parts of it, and receives its URL', () => {
  const { onChange, triggerChange } = ChangeCallbackMixin<any>();
  // While no view is open, nothing is posted to the embedding page, as the first expectation
  // checks.
  let view: object | null = null;
  let receive: (message: object) => void = () => {};
  const postMessage = vi.fn();
  // The double of the window keeps the registered listener in `receive`, so the test can deliver
  // messages with an origin of its choice.
  const injector = start(exchangeMessages, {
    $window: { addEventListener: (_name: string, listener: typeof receive) => (receive = listener), parent: { postMessage } },
    globals: { serverUrl: 'https://public.tavrin.example' },
    tavrinIsInsideAnIframe: true,
    TavrinUiDialogService: { dockSettings$: ObservableValue({}) },
    CollectionService: {
      getList: () => ({ shortId: 'abc', name: 'Lectures' }),
      getView: () => view,
      onSelectedListChanged: () => () => {},
      onSelectedViewChanged: onChange,
    },
    TavrinUrlService: {
      convertToNonPublicHref: (url: string) => url.replace('public.', 'fendra.'),
      // A template string joins an array with commas, so `['views', 'x']` gives `abc/vw/views,x`,
      // and an empty array gives `abc/vw/`.
      getPublicListUrl: ({ listShortId, viewShortId, hide }: any) => `${listShortId}/${viewShortId}/${hide}`,
    },
  });
  expect(postMessage).not.toHaveBeenCalled();
  view = { shortId: 'vw' };
  triggerChange(view);

  const hide = (origin: string, data: object) =>
    receive({
      origin,
      data: { tavrinCrossDomainWorkaround: true, fn: 'UiVisibilityService.setHiddenUiElements', hiddenUiElements: ['views', 'x'], ...data },
    });
  // The first message has a foreign origin, and the second a marker that is 1 instead of true.
  // Neither may hide anything.
  hide('https://evil.example', {});
  hide('https://fendra.tavrin.example', { tavrinCrossDomainWorkaround: 1 });
  expect(injector.get('UiVisibilityService').getHiddenUiElements()).toEqual([]);
  hide('https://fendra.tavrin.example', {});
  expect(injector.get('UiVisibilityService').getUiVisibilityMap()).toMatchObject({ views: false, filters: true });
  // One message follows the selected view and one the hidden parts, so the two rejected messages
  // have caused none.
  expect(postMessage.mock.calls.map(([{ url }, origin]) => [url, origin])).toEqual([
    ['abc/vw/', 'https://fendra.tavrin.example'],
    ['abc/vw/views,x', 'https://fendra.tavrin.example'],
  ]);
});

test('scripts outside of the client can observe and delay changes of the screen', async () => {
  const page: any = {};
  const injector = start(publishScriptingObject, {
    $window: page,
    $state: {},
    AuthenticationService: {},
    NotificationService: {},
    TavrinStore: { isOnline: () => true },
    TavrinUrlService: {},
    utils: {},
  });
  const { router, store, ui } = page.tavrinApi;
  expect([store.isOnline(), await store.getSharedLists()]).toEqual([true, []]);

  const callback = vi.fn();
  const stop = router.onStateChangeStart({ callback, preventStateChange: true });
  // `defaultPrevented` tells whether a listener has cancelled the change.
  const change = () => sendEvent(injector.get('$rootScope'), '$stateChangeStart', { name: 'list' }).defaultPrevented;
  expect(change()).toBe(true);
  stop();
  // After `stop` the second change passes, and the callback still has its single call from the
  // first.
  expect([change(), callback.mock.calls.length]).toEqual([false, 1]);
  // A missing callback is reported at registration, not at the next change of state.
  expect(() => router.onStateChangeStart({})).toThrow();

  // The number 120 becomes `120px`, and the measured box confirms that the styles take effect in
  // the page.
  expect(ui.horizontalLine(120).getBoundingClientRect()).toMatchObject({ top: 120, height: 1 });
  ui.clearLines();
  expect(document.querySelectorAll('.tavrin-debug-ui-line')).toHaveLength(0);
});
