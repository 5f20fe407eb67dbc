/**
 * Shows toasts and desktop notifications for pushed notifications. Both are removed when the notification is read, even on another
 * device.
 */
import { differenceBy } from 'lodash-es';
import { type Injector, inject } from '../../framework/injectables';
import { runBlock } from '../../framework/runBlocks';
import { notificationTriggers, notificationUiTypes } from '../../shared/constants/activities';
import type { Notification as UserNotification } from '../../shared/records';
import { getNotificationTriggerTypeId } from '../../shared/utils/notifications';
import type { Toast } from '../../ui/contracts';
import type { NotificationService } from '../contracts';
import { isClickUsed } from '../isClickUsed';
import { isChannelOn } from './rules';

/**
 * Calls `withdraw` for each notification that has left the list since the last change. If the ids
 * 1, 2 and 3 become 1 and 3, it is called with 2, unless that one was muted.
 */
function onWithdrawn(service: NotificationService, withdraw: (id: number) => void) {
  let previous = service.getNewNotifications();
  service.onChange(() => {
    const current = service.getNewNotifications();
    // those that the settings keep out of the list leave it with the next synchronization, although nobody has read them
    for (const { id, isMuted } of differenceBy(previous, current, 'id')) if (!isMuted) withdraw(id);
    // Without this step, the next change would be compared with an outdated list and report the
    // same ids again.
    previous = current;
  });
}

/** Whether the user has the entry before them, so that a toast would only cover the comment that it announces. */
function isBeforeUser($injector: Injector, { listEntryId, listEntryShortId }: UserNotification) {
  const { name, params } = $injector.get('TavrinUrlService').state$.getValue();
  const isOpen = name === $injector.get('TavrinUrlService').getEntryStateName();
  // The address may contain either the numeric id or the short id, so both are compared as
  // strings: 42 matches "42". A window without focus does not count, even if it shows the entry.
  return isOpen && document.hasFocus() && [String(listEntryId), listEntryShortId].includes(String(params.entryAllId));
}

/** Needed for notifications that the settings keep out of the list of notifications, so that they are never withdrawn from it. */
const onEntryOpened = ($injector: Injector, notification: UserNotification, close: () => void) =>
  $injector.get('TavrinUrlService').state$.onChange(() => isBeforeUser($injector, notification) && close());

runBlock(
  'tavrin.notifications',
  'notificationToasts',
  inject(
    ['$injector', 'AuthenticationService', 'NotificationService', 'ToastService'],
    ($injector, AuthenticationService, NotificationService, ToastService) => {
      // Open toasts by notification id. An entry here prevents a second toast for the same
      // notification and lets `onWithdrawn` find the one to dismiss.
      const toasts = new Map<number, Toast>();

      NotificationService.onNewNotification((notification) => {
        const { id } = notification;
        const trigger = getNotificationTriggerTypeId(notification);
        // reminders have their own toasts
        if (trigger === notificationTriggers.REMINDERS.id || toasts.has(id) || isBeforeUser($injector, notification)) return;
        if (!isChannelOn(AuthenticationService.getUserSettings(), trigger, notificationUiTypes.TOAST.id)) return;
        const toast = ToastService.create({
          ...NotificationService.formatNotification(notification),
          uniqueKey: `notification-toast-${id}`,
          showOkayButton: true,
          // The same click can also reach `onClick`. Preventing the default marks it as used, so
          // `isClickUsed` stops that handler from opening a notification that was only meant to be
          // marked as read.
          onOkayButtonClicked(event) {
            event.preventDefault();
            toast.dismiss();
            void NotificationService.markAsRead({ notificationId: id });
          },
          onClick(event) {
            if (isClickUsed(event)) return;
            toast.dismiss();
            NotificationService.openNotification(notification);
          },
          // Cleans up in one place, whichever way the toast was closed. It relies on `unfollow`,
          // which is assigned after `create` returns, so it must not run during that call.
          onClose() {
            unfollow();
            toasts.delete(id);
          },
        });
        const unfollow = onEntryOpened($injector, notification, () => toast.dismiss());
        toasts.set(id, toast);
      });
      onWithdrawn(NotificationService, (id) => toasts.get(id)?.dismiss());
    },
  ),
);

runBlock(
  'tavrin.notifications',
  'desktopNotifications',
  inject(
    ['$injector', '$translate', 'AuthenticationService', 'NotificationService', 'TavrinUrlService'],
    ($injector, $translate, AuthenticationService, NotificationService, TavrinUrlService) => {
      const open = new Map<number, Notification>();

      async function show(notification: UserNotification) {
        const { id } = notification;
        if (!('Notification' in window) || Notification.permission === 'denied') return;
        // Asks the user only if no decision has been made yet. Anything but a grant ends the
        // attempt silently.
        if (Notification.permission !== 'granted' && (await Notification.requestPermission()) !== 'granted') return;
        // Checked after the wait for permission, because another call for the same notification
        // may have shown it in the meantime.
        if (open.has(id)) return;
        const { title, message } = NotificationService.formatNotification(notification);
        // Without a title the message moves into its place, and the body is left out so that the
        // text does not appear twice.
        const shown = new Notification(title ?? message, {
          body: title ? message : undefined,
          icon: $injector.get('TavrinDesktopService').isDesktopApp() ? undefined : TavrinUrlService.getCurrentAppIconPath(),
          tag: String(id),
          lang: $translate.use(),
        });
        shown.onclick = () => {
          shown.close();
          window.focus();
          NotificationService.openNotification(notification);
        };
        const unfollow = onEntryOpened($injector, notification, () => shown.close());
        // Runs for a click, a withdrawal and an opened entry alike, as these all close the
        // notification. It ends the subscription to the address and frees the id.
        shown.onclose = () => {
          unfollow();
          open.delete(id);
        };
        open.set(id, shown);
      }

      NotificationService.onNewNotification((notification) => {
        const trigger = getNotificationTriggerTypeId(notification);
        // Desktop notifications have a setting of their own, so a user can have them without
        // toasts or the other way round. Unlike for toasts, reminders and entries already in view
        // are not skipped here.
        if (!isChannelOn(AuthenticationService.getUserSettings(), trigger, notificationUiTypes.DESKTOP_NOTIFICATION.id)) return;
        // browsers on phones have this interface, but their constructor throws
        show(notification).catch((error) => console.warn('The desktop notification could not be shown.', error));
      });
      onWithdrawn(NotificationService, (id) => open.get(id)?.close());
    },
  ),
);
