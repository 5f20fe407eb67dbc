import { noop } from 'lodash-es';
import type { ReadOnlyObservableValue } from '../../binding/contracts';
import type { Injector } from '../../framework/injectables';
import { readTokenCookie, writeTokenCookie } from './tokenCookie';

interface Options {
  /** The token is already known when this is called. */
  token$: ReadOnlyObservableValue<string | null | undefined>;
  firstLoad: angular.IPromise<unknown>;
  isRefused(token: string | null): boolean;
  signIn(token: string): angular.IPromise<unknown>;
  isSignedIn(): boolean;
}

/**
 * Keeps the access token and the cookie in sync. Normal pages follow the cookie, which other pages of the site may change. The
 * desktop app and frames in Teams write the cookie.
 */
export function keepCookieInStep($injector: Injector, { token$, firstLoad, isRefused, signIn, isSignedIn }: Options) {
  const { documentHasFocus$ } = $injector.get('TavrinGlobalEventService');
  const globals = $injector.get('globals');
  const isInsideAFrame = $injector.get('tavrinIsInsideAnIframe');
  const isInDesktopShell = $injector.get('tavrinIsInsideElectron');
  const { host, hostname } = $injector.get('$window').location;
  const isLocalHost = host.startsWith('192.168') || hostname === 'localhost';
  const isOrdinaryPage = !globals.isMobileApp && !$injector.get('TavrinUrlService').isPublicSubdomain();
  const onFocus = (callback: () => void) => documentHasFocus$.onChange((hasFocus) => hasFocus && callback());

  /** If another page has its own data SDK, signing in or out there only changes the cookie. */
  function followCookie() {
    const cookie = readTokenCookie();
    if (cookie === token$.getValue() || isRefused(cookie)) return;
    // the watcher must treat this as a change that was made elsewhere
    if (cookie) signIn(cookie).catch(noop);
    else if (isSignedIn()) $injector.get('TavrinStore').internalLogout({ keepsChanges: true }).catch(noop);
  }

  if (isOrdinaryPage && !isLocalHost && !isInsideAFrame && !isInDesktopShell) {
    void firstLoad.catch(noop).then(followCookie);
    onFocus(followCookie);
  }
  if (isOrdinaryPage && isInsideAFrame && $injector.get('appConfig').get('supportsMSTeamsIntegration')) {
    token$.stream((token) => writeTokenCookie(token ?? null, '; Secure; SameSite=None'));
  }
  if (isInDesktopShell) {
    const secure = globals.environment === 'development' ? '' : '; Secure';
    const write = () => {
      const token = token$.getValue() ?? null;
      if (token !== readTokenCookie()) writeTokenCookie(token, `; SameSite=Strict${secure}`);
    };
    token$.stream(write);
    onFocus(write);
  }
}
