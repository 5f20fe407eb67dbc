/*
 * Answers reads of three services with empty lists, 0 or undefined; the fourth,
 * `ReminderToastService`, has no methods.
 */
import type { EarlyServices } from '../framework/earlyServices';

export default {
  NotificationService: () => ({ getNewNotifications: () => [], getNewNotificationsCount: () => 0 }),
  ReminderService: () => ({ getReminders: () => [] }),
  ReminderToastService: () => ({}),
  ReminderTemplateService: () => ({ getReminderTemplate: () => undefined }),
} satisfies EarlyServices;
