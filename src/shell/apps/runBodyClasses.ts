/*
 * Keeps classes on the body in step with where the app runs and which screen is open. Classes for
 * the device and the browser are added once at the start, while the full-screen class follows an
 * observable of the desktop service. After each successful state change, the state's name is run
 * through the checks in stateClasses, and these decide which screen classes stay.
 */
import { detectBrowser } from '../../binding/browser';
import { inject } from '../../framework/injectables';
import { runBlock } from '../../framework/runBlocks';

/** Returns the CSS classes for the current browser and operating system. */
export function getBrowserClasses(userAgent: string): string[] {
  const { name, version, engine, system } = detectBrowser(userAgent);
  // The set prevents a duplicate class when the browser's own name equals one of the added system
  // names. On iOS the result holds both 'tavrin-ios' and 'tavrin-browser-ios'.
  const names = new Set([name, system === 'Android' && 'android', system === 'iOS' && 'ios']);
  // Conditions that do not hold leave false or undefined in the array. The filter has to drop
  // them, since classList.add would turn them into classes named 'false' or 'undefined'.
  return [
    system === 'macOS' && 'tavrin-mac-os',
    system === 'iOS' && 'tavrin-ios',
    ...[...names].map((name) => name && `tavrin-browser-${name}`),
    engine && `tavrin-browser-engine-${engine}`,
    `tavrin-browser-version-${version}`,
  ].filter((name) => typeof name === 'string');
}

/**
 * Compares whole state names, so child states must be listed themselves: oneOf('templates') does
 * not match 'templates.details'.
 */
const oneOf =
  (...names: string[]) =>
  (state: string) =>
    names.includes(state);

/**
 * Compares beginnings, so child states are included: startsWith('templates') matches
 * 'templates.details', but also any other name that begins with these letters.
 */
const startsWith =
  (...starts: string[]) =>
  (state: string) =>
    starts.some((start) => state.startsWith(start));

/** Maps each class to a function that checks whether the body has it in a state. */
const stateClasses: Record<string, (state: string) => boolean> = {
  'tavrin-is-on-homescreen': oneOf('index'),
  'tavrin-is-on-view': (state) => oneOf('list', 'userView')(state) || state.startsWith('list.'),
  'tavrin-is-on-user-view': oneOf('userView'),
  'tavrin-login': oneOf('login'),
  'tavrin-sso-login': oneOf('ssoLogin'),
  'tavrin-register': oneOf('register'),
  'tavrin-is-on-mobile-app-landing-page': oneOf('mobileAppLandingPage'),
  'tavrin-is-on-templates-page': oneOf('templates', 'templates.details', 'templates.categories'),
  'tavrin-is-on-integration-config-page': startsWith('msteams'),
  'tavrin-is-on-inline-dialog-page': (state) =>
    oneOf('oauthClients', 'debug.tavrinIcons', 'debug.connection', 'debug.routes')(state) ||
    startsWith('apiDocumentation', 'templates')(state),
  'tavrin-keep-navigation-bar-background': oneOf(
    'login',
    'register',
    'desktopAppLandingPage',
    'desktopAppFeatures',
    'verifyEmail',
    'organizationInvite',
  ),
};

/** Sets the body classes that let styles distinguish devices, shells, browsers and screens. */
export const followBodyClasses = inject(
  [
    '$rootScope',
    'globals',
    'TavrinDesktopService',
    'tavrinInWindowsStore',
    'tavrinIsInsideAnIframe',
    'tavrinIsInsideElectron',
    'tavrinIsOnMobile',
    'tavrinIsOnMobilePhone',
    'tavrinIsOnTablet',
  ],
  (
    $rootScope,
    { isMobileApp },
    TavrinDesktopService,
    isFromWindowsStore,
    isInsideAFrame,
    isInsideElectron,
    isOnMobile,
    isOnMobilePhone,
    isOnTablet,
  ) => {
    const { classList } = document.body;
    // These values are injected and do not change while the page is open, so the classes are never
    // removed again. Exactly one of 'tavrin-mobile' and 'tavrin-desktop' applies.
    const deviceClasses = {
      'tavrin-mobile': isOnMobile,
      'tavrin-desktop': !isOnMobile,
      'tavrin-mobile-app': isMobileApp,
      'tavrin-electron': isInsideElectron,
      'tavrin-windows-store': isFromWindowsStore,
      'tavrin-inside-iframe': isInsideAFrame,
      'tavrin-mobile-phone': isOnMobilePhone,
      'tavrin-tablet': isOnTablet,
    };
    classList.add(...Object.keys(deviceClasses).filter((name) => deviceClasses[name as keyof typeof deviceClasses]));
    classList.add(...getBrowserClasses(navigator.userAgent));
    if (isInsideElectron) {
      TavrinDesktopService.isFullScreen$.stream((isFullScreen) => classList.toggle('tavrin-electron--fullscreen', isFullScreen));
    }

    // Toggling every class with an explicit boolean also removes those of the previous screen.
    // Going from 'login' to 'list' takes away 'tavrin-login' and adds 'tavrin-is-on-view'.
    $rootScope.$on('$stateChangeSuccess', (_event, { name = '' }: { name?: string }) => {
      for (const [className, isShown] of Object.entries(stateClasses)) classList.toggle(className, isShown(name));
    });
  },
);

runBlock('kelbro', 'bodyClasses', followBodyClasses);
