/*
 * Describes, for injectables of this area, what holds while they are pending, and for most of them
 * how to make an inert replacement. The replacements return empty results and hold no state, so
 * callers need no special case.
 */
import type { Pending } from '../framework/standIns';

export default {
  NotificationService: {
    meanwhile: 'There are no notifications.',
    make: () => ({
      getNewNotificationsCount: () => 0,
      getNewNotifications: () => [],
      markAsRead: () => Promise.resolve() as any,
      // Returns a function like a real subscription does, so that callers can unsubscribe as
      // usual.
      onChange: () => () => {},
    }),
  },
  ReminderService: {
    meanwhile: 'There are no reminders.',
    make: () => ({ init() {}, getReminders: () => [], onChange: () => () => {}, buildActionForReminderUpdate: () => null }) as any,
  },
  ReminderToastService: { meanwhile: 'There are no reminders.', make: () => ({ init() {} }) },
  ReminderTemplateService: {
    meanwhile: 'There are no reminders.',
    make: () => ({ init() {}, getReminderTemplate: () => null, onChange: () => () => {} }) as any,
  },
  ListEntryRemindersLogic: { meanwhile: 'There are no reminders, and entries say nothing of them.', make: () => () => null as any },
  NotificationSettingsDialog: { meanwhile: 'Everybody gets the same notifications.' },
  NotificationDialog: { meanwhile: 'There are no notifications.' },
} satisfies Pending;
