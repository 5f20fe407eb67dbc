/*
 * Decides whether a channel is on and whether a notification is shown to a user in an app; an
 * unset channel is off, and missing appTypes hide the notification.
 */
import type { AppType, Notification, NotificationChannel, NotificationTriggerId, UserSettings } from '../../shared/records';

export const isChannelOn = (
  { notificationSettings }: UserSettings,
  trigger: NotificationTriggerId,
  channel: NotificationChannel,
): boolean => notificationSettings?.[trigger]?.[channel] === true;

export const isShownTo = ({ receiverId, isMuted, appTypes }: Notification, userId: number | undefined, appType: AppType): boolean =>
  receiverId === userId && isMuted !== true && Boolean(appTypes?.includes(appType));
