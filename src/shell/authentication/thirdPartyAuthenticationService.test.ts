/*
 * Tests how a third-party sign-in starts on each platform. The setup function builds the service
 * with a replaced window location and a single mock shared by the mobile and desktop services. A
 * test then checks either the address the page was sent to or the request handed to the app.
 */
import { expect, test, vi } from 'vitest';
import { testInjector } from '../../framework/testing';
import { windowAt } from '../testing/windowAt';
import './thirdPartyAuthenticationService';

function open({ isMobileApp = false, oAuthSupported = false } = {}) {
  const authenticateThirdParty = vi.fn();
  const page = { href: '' };
  // Assigning href on the real location would navigate, so a plain object records it instead.
  // Other properties still come from the underlying window.
  const $window = new Proxy(windowAt({}), { get: (target, name) => (name === 'location' ? page : Reflect.get(target, name)) });
  const service = testInjector({
    modules: ['kelbro.authentication'],
    provide: {
      $window,
      globals: { isMobileApp },
      TavrinDesktopService: { oAuthSupported: () => oAuthSupported, authenticateThirdParty },
      TavrinMobileService: { authenticateThirdParty },
      TavrinLanguageService: { getSelectedLanguage: () => ({ key: 'de' }) },
      TavrinUrlService: {
        getAbsolutePath: (path: string) => `https://tavrin.test${path}`,
        // Without entries there is no question mark, so the return address stays a bare /login.
        stringifyQuery: (query: Record<string, string>) => (Object.keys(query).length ? `?${new URLSearchParams(query)}` : ''),
      },
    },
  }).get('ThirdPartyAuthenticationService');
  return { service, page, authenticateThirdParty };
}

test('a browser is redirected to the provider and returns to the sign-in page', () => {
  const { service, page } = open();
  service.authenticate({ provider: service.providers.GOOGLE, isLogin: true });
  expect(page.href).toBe('https://tavrin.test/api/v1/auth/google?redirectUrl=https%3A%2F%2Ftavrin.test%2Flogin&language=de');
  service.authenticate({ provider: service.providers.APPLE, isLogin: false, nextState: 'list' });
  // Reading the parameter decodes one level, which shows that nextState is nested inside the
  // return address and not a parameter of its own.
  expect(new URL(page.href).searchParams.get('redirectUrl')).toBe('https://tavrin.test/login?nextState=list');
  expect(() => service.authenticate({ isLogin: true } as any)).toThrow('provider');
});

test.each([{ isMobileApp: true }, { oAuthSupported: true }])('apps do not redirect the page: %o', (surroundings) => {
  const { service, page, authenticateThirdParty } = open(surroundings);
  service.authenticate({ provider: service.providers.TRELLO, isLogin: true, nextState: 'list' });
  // The request carries no redirectUrl, and the empty href shows that the page stayed where it
  // was.
  const request = { url: 'https://tavrin.test/api/v1/auth/trello', query: { language: 'de' }, nextState: 'list' };
  expect([page.href, authenticateThirdParty.mock.calls]).toEqual(['', [[request]]]);
});
