import { activityTypes, notificationTriggers, notificationTypes } from '../constants/activities';
import type { Notification } from '../records';

type NotificationTriggerId = (typeof notificationTriggers)[keyof typeof notificationTriggers]['id'];

/** Returns the group of notification settings for a notification. */
export function getNotificationTriggerTypeId({
  notificationType,
  activityType,
}: Partial<Pick<Notification, 'notificationType' | 'activityType'>>): NotificationTriggerId {
  const { GENERAL, ACTIVITIES, COMMENTS, MENTIONS, REMINDERS } = notificationTriggers;
  switch (notificationType) {
    case notificationTypes.REMINDER:
      return REMINDERS.id;
    case notificationTypes.MENTION:
      return MENTIONS.id;
    case notificationTypes.SUBSCRIPTION:
      return activityType === activityTypes.TYPE.COMMENT ? COMMENTS.id : ACTIVITIES.id;
    default:
      return GENERAL.id;
  }
}
