import type { Reminder } from '../src/shared/records';
import { table } from './database';

export const reminders = table<Reminder & { id: number }>('reminders', {
  columns: ['uuid', 'userId', 'listId', 'entryId', 'elementId', 'alarmDate'],
});
