/*
 * Supplies the dialog for notification settings, the dialog for the channels of one trigger, and a
 * section on mobile push support. Both dialogs read the observable user settings and write through
 * save, without keeping a copy of their own, so a change made in one appears in the other. The
 * push section is independent of them and asks the mobile push service instead.
 */
import { pick } from 'lodash-es';
import { ObservableValue } from '../../binding/observableValue';
import { computed, expose } from '../../binding/screen';
import { inject } from '../../framework/injectables';
import { lazyModule } from '../../framework/modules';
import { notificationTriggers, notificationUiTypes } from '../../shared/constants/activities';
import type { NotificationChannel, UserSettings } from '../../shared/records';
import { getUserSettingsForAppWithDefaults } from '../../shared/utils/settings';
import type { AuthenticationService } from '../../shell/contracts';
import type { NotificationTrigger } from '../contracts';
import { isChannelOn } from './rules';

const { GENERAL, REMINDERS, MENTIONS, ACTIVITIES, COMMENTS } = notificationTriggers;
const uiTypes = Object.values(notificationUiTypes);

// the store reports failures
const save = (service: AuthenticationService, settings: Partial<UserSettings>) => void service.updateUserSettings(settings).catch(() => {});

lazyModule('tavrin.dialogs')
  .factory(
    'NotificationSettingsDialog',
    inject(
      ['$translate', 'TavrinUiDialogService'],
      ($translate, TavrinUiDialogService) => () =>
        TavrinUiDialogService.createDialog({
          title: $translate.instant('PROFILE.TABS.NOTIFICATIONS'),
          templateUrl: '/lazy-modules/tavrin.dialogs/tavrin-notification-settings-dialog',
          isForm: false,
          controller: inject(
            ['$dialog', '$scope', 'AuthenticationService', 'appConfig', 'globals', 'tavrinLazyLoad'],
            ($dialog, $scope, AuthenticationService, appConfig, { appType }, { makeDialog }) => {
              const { userSettings$ } = AuthenticationService;
              // Separates what concerns the user directly from what happens in things the user
              // follows. One app type shows these as two groups, the second with a title; the
              // others show one group with the triggers in the same order.
              const [own, followed] = [
                [GENERAL, REMINDERS, MENTIONS],
                [ACTIVITIES, COMMENTS],
              ];
              // Read once when the dialog opens. Support for entries alone is enough for
              // supportsSubscriptions below; support for lists alone sets that flag but not this
              // one.
              const supportsEntrySubscriptions = appConfig.get('supportsListEntrySubscriptions');
              // An unset value counts as off, so the first toggle stores true.
              const followsWhenAssigned$ = computed($scope, [userSettings$], (settings) =>
                Boolean(settings.createEntrySubscriptionWhenAssigned),
              );

              expose($scope, {
                userSettings$,
                containerKey: $dialog.containerKey,
                groups:
                  appType === 'fendra'
                    ? [
                        { id: 1, triggers: own },
                        { id: 2, title: $translate.instant('SUBSCRIPTIONS'), triggers: followed },
                      ]
                    : [{ id: 1, triggers: [...own, ...followed] }],
                // Joins the names of the channels that are on, in the order of uiTypes. A channel
                // that is off contributes an empty array, which flatMap drops, so two active
                // channels of three give two names and one comma, and none gives an empty string.
                describeChannels: (settings: UserSettings, trigger: NotificationTrigger) =>
                  uiTypes
                    .flatMap(({ id, translateId }) => (isChannelOn(settings, trigger.id, id) ? $translate.instant(translateId) : []))
                    .join(', '),
                supportsEntrySubscriptions,
                supportsSubscriptions: supportsEntrySubscriptions || appConfig.get('supportsListSubscriptions'),
                followsWhenAssigned$,
                toggleFollowWhenAssigned: () =>
                  save(AuthenticationService, { createEntrySubscriptionWhenAssigned: !followsWhenAssigned$.getValue() }),
                restoreDefaults() {
                  // Passing empty settings yields the bare defaults for this app type. Just the
                  // two values that belong to this dialog are picked from them, so that restoring
                  // does not reset the user's other settings.
                  const defaults = getUserSettingsForAppWithDefaults({ userSettings: {}, appType });
                  save(AuthenticationService, pick(defaults, 'notificationSettings', 'createEntrySubscriptionWhenAssigned'));
                },
                NotificationTriggerDetailsDialog: makeDialog('tavrin.dialogs', 'NotificationTriggerDetailsDialog'),
                ManageSubscriptionsDialog: makeDialog('tavrin.dialogs', 'ManageSubscriptionsDialog'),
              });
            },
          ),
        }),
    ),
  )
  .factory(
    'NotificationTriggerDetailsDialog',
    inject(
      ['$translate', 'TavrinUiDialogService'],
      ($translate, TavrinUiDialogService) =>
        ({ trigger }) =>
          TavrinUiDialogService.createDialog({
            title: $translate.instant(trigger.translateId),
            templateUrl: '/lazy-modules/tavrin.dialogs/tavrin-notification-settings-trigger-dialog',
            isForm: false,
            controller: inject(['$scope', 'AuthenticationService'], ($scope, AuthenticationService) => {
              const { userSettings$ } = AuthenticationService;
              expose($scope, {
                types: uiTypes.map((type) => ({
                  ...type,
                  isOn$: computed($scope, [userSettings$], (settings) => isChannelOn(settings, trigger.id, type.id)),
                })),
                toggleType(id: NotificationChannel) {
                  // The spreads keep the other triggers and the other channels of this trigger. If
                  // nothing is stored yet, the old value is undefined, its negation is true, and
                  // the result holds this trigger with this one channel switched on.
                  const all = userSettings$.getValue().notificationSettings ?? {};
                  save(AuthenticationService, {
                    notificationSettings: { ...all, [trigger.id]: { ...all[trigger.id], [id]: !all[trigger.id]?.[id] } },
                  });
                },
              });
            }),
          }),
    ),
  )
  .component('tavrinMobilePushNotificationSupportSection', {
    templateUrl: '/templates/notifications/tavrin-mobile-push-notification-support-section',
    controller: inject(['$injector', '$scope', 'globals'], ($injector, $scope, { isMobileApp }) => {
      // The service is requested only inside the mobile app; elsewhere push stays undefined, and
      // both flags below are false.
      const push = isMobileApp ? $injector.get('TavrinMobilePushNotificationService') : undefined;
      const isSupported = Boolean(push?.isSupported());
      // Where push is supported it counts as enabled until the service answers, so no notice about
      // disabled push flashes up meanwhile.
      const isEnabled$ = ObservableValue(isSupported);
      // A failed query counts as disabled.
      if (isSupported) push?.isEnabled().then(isEnabled$.setValue, () => isEnabled$.setValue(false));
      expose($scope, {
        isMobileApp,
        isMobilePushNotificationsSupported: isSupported,
        isMobilePushNotificationsEnabled$: isEnabled$.readOnly(),
      });
    }),
  });
