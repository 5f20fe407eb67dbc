import { ObservableValue } from '../binding/observableValue';
import type { Pending } from '../framework/standIns';
import type { ChatInput, TavrinActivityService } from './contracts';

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
  TavrinActivityService: {
    meanwhile: 'Only comments are shown.',
    make: () =>
      ({
        areSystemActivitiesHiddenInModeForOrganization: () => true,
        isActivityTimestampHiddenForOrganization: () => false,
        getActivityFilterSettingsKey: () => 'listEntryActivityFilter',
        updateActivityFilterSettings: () => Promise.resolve() as any,
      }) as Partial<TavrinActivityService> as TavrinActivityService,
  },
  ChatInputLogic: {
    meanwhile: 'Nobody can comment.',
    make: () => (): ChatInput => ({
      replyTo$: ObservableValue(null) as any,
      enrichments$: ObservableValue([]) as any,
      audioRecorder$: ObservableValue(null),
      onCommentCreated: () => () => {},
    }),
  },
  SharedChatService: { meanwhile: 'Nobody can comment.' },
  NotificationSettingsDialog: { meanwhile: 'Everybody gets the same notifications.' },
  UserActivitiesDialog: { meanwhile: 'Activities are not shown.' },
  ListActivitiesDialog: { meanwhile: 'Activities are not shown.' },
  NotificationDialog: { meanwhile: 'There are no notifications.' },
} satisfies Pending;
