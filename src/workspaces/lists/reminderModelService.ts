import { inject } from '../../framework/injectables';
import { module } from '../../framework/modules';
import { path } from '../../shared/urls';

const reminders = 'users/me/reminders';
const templates = `${reminders}/templates`;

/** Manages the user's reminders, and the templates with the default reminder of each date field. */
module('kelbro.models').factory(
  'ReminderModelService',
  inject(['TavrinRest'], (TavrinRest) => ({
    getRemindersForMe: (options) => TavrinRest.get(reminders, options),
    getOverdueReminders: (options) => TavrinRest.get(reminders, { ...options, overdue: true }),
    getReminder: (uuid) => TavrinRest.get(path`reminder/${uuid}`),
    deleteRemindersForMe: (options) => TavrinRest.delete(reminders, undefined, options),
    markRemindersAsDoneForMe: () => TavrinRest.put(reminders, { markAsDone: true }),
    getReminderTemplatesForMe: (options) => TavrinRest.get(templates, options),
    addReminderTemplateForMe: (reminderTemplate, options) => TavrinRest.post(templates, { ...options, reminderTemplate }),
    updateReminderTemplate: (reminderTemplate) => TavrinRest.put(path`reminders/templates/${reminderTemplate.uuid}`, { reminderTemplate }),
    removeReminderTemplate: (uuid) => TavrinRest.delete(path`reminders/templates/${uuid}`),
  })),
);
