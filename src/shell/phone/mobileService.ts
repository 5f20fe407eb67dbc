import { ObservableValue } from '../../binding/observableValue';
import { isTextField } from '../../binding/utils/focus';
import type { TavrinMobileService } from '../../files/contracts';
import { inject } from '../../framework/injectables';
import { module } from '../../framework/modules';
import { getProviderUrl } from '../authentication/providerUrl';
import { getPhoneShell } from '../contracts/phoneShell';

const isPlatform = (name: string) => getPhoneShell().device?.platform.toLowerCase() === name;
const takesText = (element: JQuery | null): element is JQuery => isTextField(element?.[0] ?? null);

const noAudio = "Native Audio plugin isn't installed";
const noContacts = "Contact plugin isn't installed";
const noWakeLock = 'Plugin is not installed';

module('tavrin.mobile')
  .factory(
    'TavrinMobileService',
    inject(
      ['$injector', '$q', '$timeout', '$window', 'globals', 'tavrinIsInsideAnIframe', 'tavrinIsOnMobile'],
      ($injector, $q, $timeout, $window, { isMobileApp }, isInsideAFrame, isOnMobile): TavrinMobileService => {
        const urls = () => $injector.get('TavrinUrlService');
        /** Resolves or rejects with the result of the plugin. Resolves with undefined if the plugin is missing. */
        const call = <Result>(result: Promise<Result> | undefined, missing: string) =>
          result ? $q.when(result) : ($q.reject(new Error(missing)) as angular.IPromise<Result>);

        let appVersion: string | undefined;
        let hasBrowserTabs = false;
        let isKeyboardOpen = false;
        const accessoryBarIsVisible$ = ObservableValue<boolean>(false);
        let hidingBar: angular.IPromise<void> | undefined;

        if (isOnMobile) {
          $injector.get('TavrinGlobalEventService').focusedElement$.stream((element) => {
            if (!isMobileApp) isKeyboardOpen = takesText(element);
            const wantsBar = takesText(element) && element.closest('[tavrin-mobile-accessory-bar="false"]').length === 0;
            $timeout.cancel(hidingBar);
            if (wantsBar && !isInsideAFrame) accessoryBarIsVisible$.setValue(true);
            // A tap removes the focus before its click. If the page moved up in between, the click would miss its button.
            else hidingBar = $timeout(() => accessoryBarIsVisible$.setValue(false), 100);
          });
        }
        if (isOnMobile && isMobileApp) {
          const followKeyboard = ({ type }: Event) => {
            isKeyboardOpen = type === 'keyboardWillShow';
          };
          for (const event of ['keyboardWillShow', 'keyboardDidHide']) $window.addEventListener(event, followKeyboard);
        }

        const service: TavrinMobileService = {
          isMobileApp: () => isMobileApp,
          isAndroid: () => isPlatform('android'),
          isIOS: () => isPlatform('ios'),
          getAppVersion: () => appVersion ?? '0.0.0',
          hasAppVersion: () => appVersion !== undefined,
          isKeyboardOpen: () => isKeyboardOpen,
          accessoryBarIsVisible$: accessoryBarIsVisible$.readOnly(),

          openBrowserTab(url) {
            const { browserTab } = getPhoneShell();
            if (hasBrowserTabs && browserTab?.open) browserTab.open(url);
            else $window.open(url, '_blank');
          },
          closeBrowserTab: () => getPhoneShell().browserTab?.close(),
          getCustomUrlScheme: () => urls().getCurrentAppProtocol(),
          authenticateThirdParty: (parameters) =>
            $q.resolve(service.openBrowserTab(getProviderUrl(urls(), parameters, `${service.getCustomUrlScheme()}:///login`))),

          isShareAvailable: () => Boolean(getPhoneShell().share),
          share: (options) => call(getPhoneShell().share?.open(options), "Share plugin isn't installed"),
          canPlayAudio: () => Boolean(getPhoneShell().audio),
          preloadAudio: (id, path) => call(getPhoneShell().audio?.preload(id, path), noAudio),
          playAudio: (id) => call(getPhoneShell().audio?.play(id), noAudio),
          unloadAudio: (id) => call(getPhoneShell().audio?.unload(id), noAudio),
          isContactsSupported: () => Boolean(getPhoneShell().contacts?.pick),
          pickContact: () => call(getPhoneShell().contacts?.pick?.(), noContacts),
          getContacts: ({ searchFields = ['*'], multiple = true, ...query } = {}) =>
            call(getPhoneShell().contacts?.find({ searchFields, multiple, ...query }), noContacts),
          canKeepAwake: () => Boolean(getPhoneShell().wakeLock),
          keepAwake: () => call(getPhoneShell().wakeLock?.acquire(), noWakeLock),
          allowSleepAgain: () => call(getPhoneShell().wakeLock?.release(), noWakeLock),

          onDeviceReady() {
            const shell = getPhoneShell();
            shell.appVersion?.get().then((version) => {
              appVersion = version;
            }, console.error);
            shell.browserTab?.isAvailable().then((isAvailable) => {
              hasBrowserTabs = isAvailable;
            }, console.error);
            shell.keyboard?.hideAccessoryBar?.();
          },
        };
        return service;
      },
    ),
  )

  .factory(
    'TavrinMobileHapticFeedbackService',
    inject(['$q', 'globals'], ($q, { isMobileApp }) => ({
      isSupported: () => isMobileApp && isPlatform('ios') && Boolean(getPhoneShell().haptics),
      triggerSelection() {
        const { haptics } = getPhoneShell();
        const tick = !isPlatform('ios')
          ? $q.reject(new Error('Haptic feedback is not supported.'))
          : haptics
            ? $q.when(haptics.selection())
            : $q.reject(new Error("Haptic plugin isn't installed"));
        // Callers do not wait for haptic feedback, and errors do not matter.
        tick.catch(() => {});
        return tick;
      },
    })),
  );
