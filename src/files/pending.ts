/*
 * Provides minimal phone and desktop services with which the page acts as it does in a browser.
 * Checks for an app answer no, so callers such as the file service take their browser path, and
 * actions that need an app reject. `make` builds the service, and `meanwhile` states the effect in
 * words.
 */
import { ObservableValue } from '../binding/observableValue';
import type { Pending } from '../framework/standIns';

/**
 * Rejects instead of throwing, so callers handle it like any failed action. The `any` type lets it
 * fill methods with different results.
 */
const never = () => Promise.reject(new Error('Only the phone or desktop app can do this.')) as any;

export default {
  TavrinMobileService: {
    meanwhile: 'The page counts as running in a browser.',
    make: () => ({
      isMobileApp: () => false,
      isAndroid: () => false,
      isIOS: () => false,
      hasAppVersion: () => false,
      getAppVersion: () => '',
      isKeyboardOpen: () => false,
      accessoryBarIsVisible$: ObservableValue(false).readOnly(),
      authenticateThirdParty: never,
      canPlayAudio: () => false,
      preloadAudio: never,
      playAudio: never,
      canKeepAwake: () => false,
      keepAwake: never,
      allowSleepAgain: never,
      isShareAvailable: () => false,
      share: never,
    }),
  },
  TavrinMobileFileService: { meanwhile: 'The phone app reaches no files.' },
  TavrinMobileHapticFeedbackService: {
    meanwhile: 'The phone gives no ticks.',
    // Does nothing instead of rejecting, so it may be called without asking `isSupported`.
    make: () => ({ isSupported: () => false, triggerSelection() {} }),
  },
  TavrinMobilePushNotificationService: {
    meanwhile: 'The phone gets no messages.',
    make: () => ({ getDevice: () => null, isSupported: () => false, isEnabled: async () => false }),
  },
  TavrinDesktopService: {
    meanwhile: 'The page counts as running in a browser.',
    make: () => ({
      isDesktopApp: () => false,
      isMacOS: () => false,
      getAppVersion: () => '0.0.0',
      isLatestVersion: () => true,
      isFullScreen$: ObservableValue(false).readOnly(),
      closeOtherWindows() {},
      openPopup: never,
      // `getPreviewMode` asks this only after `isDesktopApp` has returned true.
      canPreviewPDFInIframe: () => true,
      downloadFile: never,
      oAuthSupported: () => false,
      authenticateThirdParty: never,
      isAppInstalled: () => false,
      openUrlInApp: never,
    }),
  },
} satisfies Pending;
