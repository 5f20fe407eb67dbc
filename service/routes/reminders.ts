import { now } from '../database';
import { boolean, integer, optional } from '../parameters';
import { reminders } from '../reminders';
import { route } from '../route';

export default [
  route('GET /api/v1/users/me/reminders', 'user', {
    query: { overdue: optional(boolean), skip: optional(integer), limit: optional(integer) },
    handle({ user, query: { overdue = false, skip = 0, limit = 1000 } }) {
      if (!overdue) return reminders.where({ userId: user.id });
      const due = reminders.select('"userId" = ? AND "alarmDate" <= ? ORDER BY "alarmDate", id', user.id, now());
      const open = due.filter((reminder) => !reminder.checked_at);
      return { reminders: open.slice(skip, skip + limit), remainingReminderCount: Math.max(0, open.length - skip - limit) };
    },
  }),
];
