import { expect, test, vi } from 'vitest';
import { testInjector } from '../../framework/testing';
import '../start/uiVisibilityService';
import { followVersions, isGoodMomentToReload } from './runUpdates';

const place = (name: string, params = {}) => ({ state: { name }, params });

test('navigation during which the page can be reloaded', () => {
  const cases = [
    ['list', { listShortId: 'a' }, 'list', { listShortId: 'b' }, true],
    ['list', { listShortId: 'a' }, 'list.entry', { listShortId: 'a' }, false],
    ['list', { listShortId: 'a' }, 'index', {}, true],
    ['workspace', {}, 'list', { listShortId: 'a' }, false],
  ] as const;
  for (const [from, fromParams, to, toParams, expected] of cases) {
    expect([from, to, isGoodMomentToReload(place(from, fromParams), place(to, toParams))]).toEqual([from, to, expected]);
  }
});

function setUp({ isPublic = false, stored = null as string | null } = {}) {
  const listeners: Record<string, (event?: any) => void> = {};
  const worker = { state: 'installing', addEventListener: (_name: string, listener: () => void) => (listeners.statechange = listener) };
  const location = { href: '', reload: vi.fn() };
  const document = {
    hidden: false,
    addEventListener: (name: string, listener: () => void) => (listeners[name] = listener),
  };
  const storage = new Map(stored ? [['tavrin-show-new-version-toast', stored]] : []);
  const create = vi.fn();
  const injector = testInjector({
    modules: ['kelbro.utils'],
    provide: {
      $window: {
        document,
        location,
        navigator: {
          serviceWorker: {
            controller: {},
            register: async () => ({
              installing: worker,
              addEventListener: (name: string, found: () => void) => (listeners[name] = found),
            }),
          },
        },
      },
      $state: { href: (name: string, { listShortId = '' }: any) => `/${name}/${listShortId}` },
      $translate: { instant: (id: string) => id },
      globals: { environment: 'production', isMobileApp: false, version: '2.0.0' },
      LocalStorageService: {
        getItem: (key: string) => storage.get(key) ?? null,
        setItem: (key: string, value: string) => storage.set(key, value),
        removeItem: (key: string) => storage.delete(key),
      },
      SharedAppLogic: { getCurrentAppName: () => 'Tavrin' },
      TavrinDesktopService: {},
      TavrinLanguageService: { isReady: async () => true },
      TavrinUrlService: { isPublicSubdomain: () => isPublic, openInNewTab() {} },
      ToastService: { create },
      tavrinIsInsideElectron: false,
      tavrinIsInLegacyBrowser: false,
      utils: {},
    },
  });
  injector.invoke(followVersions as any);
  const $rootScope = injector.get('$rootScope');
  const go = (to: string, toParams: Record<string, unknown>, from: string, fromParams: Record<string, unknown>) =>
    $rootScope.$broadcast('$stateChangeStart', { name: to }, toParams, { name: from }, fromParams).defaultPrevented;
  const settle = () => new Promise((resolve) => setTimeout(resolve));
  const installNewVersion = async () => {
    await settle();
    listeners.updatefound();
    worker.state = 'installed';
    listeners.statechange();
  };
  return { $rootScope, create, document, go, installNewVersion, listeners, location, settle, storage };
}

test('after an update, the next navigation reloads the page and shows a message once', async () => {
  const page = setUp();
  const endQuestion = page.$rootScope.$on('$stateChangeStart', (event) => event.preventDefault());
  await page.installNewVersion();
  page.go('list.entry', { listShortId: 'a' }, 'list', { listShortId: 'a' });
  expect(page.location.href, 'the page stays while the user is asked whether to save a text').toBe('');
  endQuestion();
  expect(page.go('list.entry', { listShortId: 'a' }, 'list', { listShortId: 'a' })).toBe(true);
  expect(page.location.href).toBe('/list.entry/a');
  expect(page.storage.size).toBe(1);
  // the page is already being reloaded
  expect(page.$rootScope.$emit('tavrin-lazy-load-start').defaultPrevented).toBe(false);

  const next = setUp({ stored: 'yes' });
  await next.settle();
  expect(next.create).toHaveBeenCalledWith(expect.objectContaining({ type: 'success', customButtonText: '2.0.0' }));
  expect(next.storage.size).toBe(0);

  const embedded = setUp({ isPublic: true });
  await embedded.installNewVersion();
  expect(embedded.$rootScope.$emit('tavrin-lazy-load-start').defaultPrevented).toBe(true);
  expect(embedded.location.reload).toHaveBeenCalledTimes(1);
  expect(embedded.storage.size).toBe(0);
});

test('after six hours of inactivity, opening another list reloads the page', () => {
  vi.useFakeTimers();
  const page = setUp();
  const beAwayFor = (hours: number) => {
    page.document.hidden = true;
    page.listeners.visibilitychange();
    vi.advanceTimersByTime(hours * 60 * 60 * 1000);
    page.document.hidden = false;
    page.listeners.visibilitychange();
  };
  const toNextList = () => page.go('list', { listShortId: 'b' }, 'list', { listShortId: 'a' });
  beAwayFor(5.5);
  expect(toNextList()).toBe(false);
  beAwayFor(6);
  expect(toNextList()).toBe(true);
  expect([page.location.href, page.storage.size]).toEqual(['/list/b', 0]);
  vi.useRealTimers();
});
