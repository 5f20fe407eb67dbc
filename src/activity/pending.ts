import type { Pending } from '../framework/standIns';

export default {
  NotificationService: {
    meanwhile: 'There are no notifications.',
    make: () => ({
      getNewNotificationsCount: () => 0,
      markAsRead: () => Promise.resolve() as any,
      onChange: () => () => {},
    }),
  },
  SubscriptionService: {
    meanwhile: 'Nothing can be followed.',
    make: () => {
      const isSubscribed = () => Promise.resolve(false);
      return {
        isUserSubscribedToList: isSubscribed,
        isUserSubscribedToEntry: isSubscribed,
        isUserSubscribedToFilter: isSubscribed,
        onChange: () => () => {},
      } as any;
    },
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
  ListEntryRemindersLogic: { meanwhile: 'There are no reminders.' },
  TavrinActivityService: { meanwhile: 'Activities are not shown.' },
  ChatInputLogic: { meanwhile: 'Nobody can comment.' },
  SharedChatService: { meanwhile: 'Nobody can comment.' },
  NotificationSettingsDialog: { meanwhile: 'Everybody gets the same notifications.' },
  UserActivitiesDialog: { meanwhile: 'Activities are not shown.' },
  ListActivitiesDialog: { meanwhile: 'Activities are not shown.' },
  NotificationDialog: { meanwhile: 'There are no notifications.' },
} satisfies Pending;
