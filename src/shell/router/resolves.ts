import type { Ng1StateDeclaration } from '@uirouter/angularjs';
import { detectBrowser } from '../../binding/browser';
import { inject } from '../../framework/injectables';
import { secondPart } from '../../framework/secondPart';
import type { StateName, TypedStateProvider } from '../../framework/states';

const unsupportedState = 'browserNotSupported';

/** States that render without the second part of the client. */
const firstScreens = ['index', 'login', 'register', unsupportedState];

/** States that a mail leads to. The link takes effect before the setup, which a new user may leave. */
const statesOfMailedLinks = ['verifyEmail', 'register', 'organizationInvite'];

/** Browsers without IndexedDB cannot store any data. Old browsers have it under a prefixed name. */
export function isBrowserSupported({ userAgent, page }: { userAgent: string; page: object }): boolean {
  const browser = detectBrowser(userAgent);
  if (browser.name === 'msie' && browser.version < 10) return false;
  return ['indexedDB', 'mozIndexedDB', 'webkitIndexedDB', 'msIndexedDB'].some((name) => Boolean(page[name as keyof typeof page]));
}

/** Values that every state resolves before it is entered. Each one starts to load as soon as its dependencies are resolved. */
const commonResolves = (stateName: string) => ({
  isAuthenticated: inject(['AuthenticationService'], (AuthenticationService) => AuthenticationService.checkAuthenticated()),
  authenticatedUser: inject(['AuthenticationService', 'isAuthenticated'], (AuthenticationService) =>
    AuthenticationService.requestCurrentUser(),
  ),
  ensureAppIsInstalled: inject(['AuthenticationService', 'SharedAppLogic', 'authenticatedUser'], (AuthenticationService, SharedAppLogic) =>
    statesOfMailedLinks.includes(stateName) || AuthenticationService.isGuest() || AuthenticationService.isCurrentAppInstalled()
      ? null
      : SharedAppLogic.installApp(),
  ),
  forbidIfBrowserNotSupported: inject(['$state', '$window'], ($state, $window) => {
    const isSupported = isBrowserSupported({ userAgent: $window.navigator.userAgent, page: $window });
    if (!isSupported && stateName !== unsupportedState) $state.go(unsupportedState);
    return !isSupported;
  }),
  secondPart: inject(['$injector'], ($injector) => (firstScreens.includes(stateName) ? null : secondPart($injector))),
  translateReady: inject(['TavrinLanguageService'], (TavrinLanguageService) => TavrinLanguageService.isReady()),
});

/** Adds the common resolves to every state that is declared from now on. They override the state's own resolves of the same name. */
export function decorateStateRegistration($stateProvider: TypedStateProvider) {
  const register = $stateProvider.state.bind($stateProvider);
  $stateProvider.state = ((name: StateName, declaration: Ng1StateDeclaration) =>
    register(name, {
      ...declaration,
      resolve: { ...(declaration.resolve as object), ...commonResolves(name) },
    })) as typeof $stateProvider.state;
}
