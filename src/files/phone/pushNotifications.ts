/*
 * Connects the phone shell's push channel to the store and the notification service. The channel
 * opens at a sign-in and stays in a shared variable beside the device token, so a later sign-in
 * registers the device again instead of opening another channel. Messages reach the store from two
 * paths: single pushes, and delivered ones collected at the start and on resume. Nothing begins
 * until onDeviceReady starts watching the sign-in state.
 */
import { compact, isEmpty, once } from 'lodash-es';
import { type Injectables, inject } from '../../framework/injectables';
import { module } from '../../framework/modules';
import type { Notification } from '../../shared/records';
import { getPhoneShell, type PushChannel, type PushMessage } from '../../shell/contracts/phoneShell';

const pluginSettings = { android: { sound: true, icon: 'ic_notification' }, ios: { alert: true, badge: true, sound: true } };

/** Push notifications work in the background, so failures are only logged. */
const log = (error: unknown) => console.error('Push notifications:', error);

/**
 * Other platforms give null, which makes getDevice return null and isSupported return false.
 */
function getOperatingSystem() {
  const platform = getPhoneShell().device?.platform;
  return platform === 'iOS' || platform === 'Android' ? platform : null;
}

module('tavrin.mobile').factory(
  'TavrinMobilePushNotificationService',
  inject(
    ['$injector', '$q', 'appConfig', 'AuthenticationService', 'TavrinMobileService', 'TavrinStore', 'TavrinUrlService'],
    (
      $injector,
      $q,
      appConfig,
      AuthenticationService,
      TavrinMobileService,
      TavrinStore,
      TavrinUrlService,
    ): Injectables['TavrinMobilePushNotificationService'] => {
      const notifications = () => $injector.get('NotificationService');
      let deviceToken: string | undefined;
      let channel: PushChannel | undefined;

      function getDevice() {
        const operatingSystem = getOperatingSystem();
        return deviceToken && operatingSystem ? ({ deviceToken, operatingSystem } as const) : null;
      }

      // The token may arrive before or after a sign-in, so both events call this. Until the token,
      // a known platform and a signed-in user are all present, nothing is sent.
      function ensureRegistration() {
        const device = getDevice();
        if (device && !AuthenticationService.isGuest()) TavrinStore.registerDevice(device).catch(log);
      }

      const showUnreadCount = () => channel?.setIconNumber(notifications().getNewNotificationsCount({ isMuted: false })).catch(log);

      // The two lists are compacted separately, so their positions don't correspond: two messages
      // of which only the second has an activity give one activity.
      const passToSdk = (messages: PushMessage[]) =>
        TavrinStore.handlePushNotificationData({
          notifications: compact(messages.map(({ additionalData }) => additionalData?.tavrinNotification)),
          activities: compact(messages.map(({ additionalData }) => additionalData?.tavrinActivity)),
        });

      async function syncDelivered() {
        const messages = (await channel?.getDelivered?.()) ?? [];
        // A rejection here skips clearAll, so messages that the store failed to take are not
        // cleared.
        if (messages.length > 0) await passToSdk(messages);
        if (TavrinMobileService.isIOS()) return;
        await channel?.clearAll();
        await showUnreadCount();
      }

      function handlePush(message: PushMessage) {
        const { foreground, tavrinNotification } = message.additionalData ?? {};
        const notification = tavrinNotification as Notification;
        passToSdk([message]).catch(log);
        // Covers a missing notification as well as an empty object; the store has been given the
        // message by then.
        if (isEmpty(notification)) return;
        if (foreground) appConfig.getInContext('foregroundPushNotificationHandler')?.({ notification });
        else TavrinUrlService.runAfterCurrentStateTransition(() => notifications().openNotification(notification));
      }

      function initialize() {
        // The plugin and its handlers stay active after a sign-out.
        if (channel) return ensureRegistration();
        channel = getPhoneShell().push?.init?.(pluginSettings);
        // The variable stays undefined without a plugin, so the next sign-in tries again.
        if (!channel) return;
        channel.onRegistration(({ registrationId }) => {
          deviceToken = registrationId;
          ensureRegistration();
        });
        const sync = () => void syncDelivered().catch(log);
        sync();
        document.addEventListener('resume', sync);
        channel.onPush(handlePush);
        void showUnreadCount();
        notifications().onChange(showUnreadCount);
      }

      return {
        getDevice,
        isSupported: () => Boolean(getPhoneShell().push && getOperatingSystem()),
        isEnabled() {
          const { push } = getPhoneShell();
          if (!push) return $q.reject(new Error("Push plugin isn't installed"));
          return $q.when(push.hasPermission()).then(({ isEnabled }) => Boolean(isEnabled));
        },
        onDeviceReady: once(() => {
          // Only the change from guest to signed-in initializes. The states guest, signed in,
          // signed in, guest, signed in call initialize twice, at the second and the fifth.
          let wasSignedIn = false;
          function check() {
            const isSignedIn = !AuthenticationService.isGuest();
            if (isSignedIn && !wasSignedIn) initialize();
            wasSignedIn = isSignedIn;
          }
          check();
          AuthenticationService.onChange(check);
        }),
      };
    },
  ),
);
