/*
 * Registers two run blocks that do nothing outside the mobile app. The first starts the phone
 * services once the device is ready, then routes links between the app, the system browser and the
 * shell. The second mirrors the access token into a cookie and follows its changes. Services are
 * looked up when needed through the injector, mostly inside the device-ready callbacks.
 */
import { type Injector, inject } from '../../framework/injectables';
import { runBlock } from '../../framework/runBlocks';
import { getPhoneShell, onDeviceReady, type PhoneLink } from '../../shell/contracts/phoneShell';

const updateToasts = [
  ['readyToInstall', 'Update is ready to install', ''],
  ['loadFailed', 'Update load failed', 'error'],
  ['installFailed', 'Update install failed', 'error'],
] as const;

/** Opens external links in the system browser, and handles links from the app's URL scheme and web domains. */
function routeLinks($injector: Injector) {
  const shell = getPhoneShell();
  const { closeBrowserTab } = $injector.get('TavrinMobileService');

  function goTo({ path, params, hash }: PhoneLink) {
    closeBrowserTab();
    // Shell callbacks arrive outside AngularJS's digest, so the change is queued for one. The
    // fallbacks matter for the chain: path(undefined) would act as a getter and return a string
    // instead of $location.
    $injector.get('$rootScope').$evalAsync(() => {
      $injector
        .get('$location')
        .path(path || '/')
        .search(params ?? {})
        .hash(hash ?? '');
    });
  }

  if (shell.systemBrowser?.open) {
    // Callers interpret a missing return value as a blocked pop-up.
    const open = (url: unknown) => {
      shell.systemBrowser?.open?.(String(url));
      return true;
    };
    Object.assign(window, { open });
  }
  shell.handleOpenUrl = (url) => {
    const parsed = $injector.get('TavrinUrlService').parseUrl(url);
    // A URL that cannot be parsed, or whose protocol ends with "share:", closes the browser tab
    // without changing the location.
    if (!parsed || parsed.protocol.endsWith('share:')) closeBrowserTab();
    else goTo({ path: parsed.pathname, params: parsed.params, hash: parsed.hash });
  };
  shell.universalLinks?.subscribe(goTo);
}

const mobileDeviceReadyRun = inject(['$injector', 'globals'], ($injector, { isMobileApp, environment }) => {
  if (!isMobileApp) return;
  onDeviceReady(() => {
    $injector.get('TavrinMobilePushNotificationService').onDeviceReady();
    $injector.get('TavrinMobileStatusBarService').onDeviceReady();
    void $injector.get('TavrinMobileUpdateService').onDeviceReady();
    $injector.get('TavrinMobileService').onDeviceReady();
    routeLinks($injector);

    // The toasts below report update events only outside production; everything above runs in each
    // environment.
    if (environment === 'production') return;
    for (const [event, message, type] of updateToasts) {
      getPhoneShell().updates?.on(event, () =>
        $injector.get('ToastService').create({ title: 'Mobile Update', message, type, showOkayButton: true, uniqueKey: message }),
      );
    }
  });
  document.addEventListener('resume', () => $injector.get('TavrinMobileUpdateService').updateOnResume());
});

/** Images and frames cannot send the token as a header, so it is also stored as a cookie. */
const mobileAccessTokenCookieRun = inject(['$injector', 'globals'], ($injector, { isMobileApp, serverUrl }) => {
  if (!isMobileApp) return;
  onDeviceReady(() => {
    const { cookies } = getPhoneShell();
    if (!cookies) return;
    const accessToken = $injector.get('TavrinStore').accessToken();

    async function updateCookie() {
      const value = await accessToken.load();
      // The leading dot marks the cookie as valid for subdomains too. SameSite=None is accepted by
      // browsers only together with Secure, so those two options belong together.
      const domain = `.${$injector.get('TavrinUrlService').getBaseHostname()}`;
      const updating = value
        ? cookies?.set?.({ url: serverUrl.replace(/\/$/, ''), name: 'access_token', value, domain, secure: true, sameSite: 'None' })
        : cookies?.clearAll?.();
      // Optional calls yield undefined if the plugin lacks the method. Throwing turns that into
      // the logged error in update.
      if (!updating) throw new Error('Cookie plugin is not installed!');
      await updating;
    }
    const update = () => void updateCookie().catch((error) => console.error('Failed to update the access token cookie:', error));
    update();
    accessToken.subscribe(update);
  });
});

runBlock('tavrin.mobile', 'phonePlugins', mobileDeviceReadyRun);
runBlock('tavrin.mobile', 'accessTokenCookie', mobileAccessTokenCookieRun);
