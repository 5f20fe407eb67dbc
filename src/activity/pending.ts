import type { Pending } from '../framework/standIns';
import { makePlainChatInput } from './plainComments/plainChatInput';

export default {
  NotificationService: {
    meanwhile: 'There are no notifications.',
    make: () => ({
      getNewNotificationsCount: () => 0,
      markAsRead: () => Promise.resolve() as any,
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
  ChatInputLogic: { meanwhile: 'Comments on entries are plain texts, without files and answers.', make: makePlainChatInput },
  SharedChatService: { meanwhile: 'Nobody can comment.' },
  NotificationSettingsDialog: { meanwhile: 'Everybody gets the same notifications.' },
  UserActivitiesDialog: { meanwhile: 'Activities are not shown.' },
  ListActivitiesDialog: { meanwhile: 'Activities are not shown.' },
  NotificationDialog: { meanwhile: 'There are no notifications.' },
} satisfies Pending;
