import Bowser from 'bowser';
import { inject } from '../../framework/injectables';
import { runBlock } from '../../framework/runBlocks';

/** Maps the detected browser names to those in the CSS classes. */
const browserNames: Record<string, string> = {
  Chrome: 'chrome',
  Chromium: 'chrome',
  Firefox: 'firefox',
  'Internet Explorer': 'msie',
  'Microsoft Edge': 'msedge',
  Safari: 'safari',
  'Android Browser': 'android',
  Opera: 'opera',
  'Opera Touch': 'opera',
  'Opera Coast': 'opera',
  'Samsung Internet for Android': 'samsungBrowser',
  PhantomJS: 'phantom',
  BlackBerry: 'blackberry',
  'WebOS Browser': 'webos',
  'Amazon Silk': 'silk',
  Bada: 'bada',
  Tizen: 'tizen',
  SeaMonkey: 'seamonkey',
  Sailfish: 'sailfish',
  'UC Browser': 'ucbrowser',
  QupZilla: 'qupzilla',
  Vivaldi: 'vivaldi',
  Sleipnir: 'sleipnir',
  'K-Meleon': 'kMelon',
};

/** These systems also get a browser class. */
const systemNames: Record<string, string> = { Android: 'android', iOS: 'ios' };
const engineNames: Record<string, string> = { Gecko: 'gecko', WebKit: 'webkit', Blink: 'blink', Trident: 'msie', EdgeHTML: 'msedge' };

/** Returns the CSS classes for the current browser and operating system. */
export function getBrowserClasses(userAgent: string): string[] {
  const { browser, os, engine } = Bowser.parse(userAgent);
  const names = new Set([browserNames[browser.name ?? ''], systemNames[os.name ?? '']]);
  return [
    os.name === 'macOS' && 'tavrin-mac-os',
    os.name === 'iOS' && 'tavrin-ios',
    ...[...names].map((name) => name && `tavrin-browser-${name}`),
    engineNames[engine.name ?? ''] && `tavrin-browser-engine-${engineNames[engine.name ?? '']}`,
    `tavrin-browser-version-${Number.parseInt(browser.version ?? '', 10)}`,
  ].filter((name) => typeof name === 'string');
}

const oneOf =
  (...names: string[]) =>
  (state: string) =>
    names.includes(state);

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

    $rootScope.$on('$stateChangeSuccess', (_event, { name = '' }: { name?: string }) => {
      for (const [className, isShown] of Object.entries(stateClasses)) classList.toggle(className, isShown(name));
    });
  },
);

runBlock('kelbro', 'bodyClasses', followBodyClasses);
