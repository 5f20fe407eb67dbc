/*
 * Manages the caller's reminders and the templates from which reminders for a date field are made.
 * Single reminders and templates are looked up by uuid and then compared with the caller's id,
 * whereas bulk routes select by user id from the start. Creating either also requires the right to
 * read the list, and a named field must be a visible date field. Changes to templates and the
 * removal of a field's reminders follow one order: write the table, emit dateRemindersChanged,
 * then push to the user.
 */
import { demand, type Grant } from '../access/rights';
import {
  applyToExisting,
  changeReminder,
  currentTime,
  fireReminders,
  makeReminder,
  reminders,
  remindersOf,
  reminderTemplates,
  removeReminder,
  toReminder,
} from '../activity/reminders';
import { now } from '../db/database';
import { lists, type StoredUser } from '../db/tables';
import { findReachable } from '../entries/responses';
import { entriesOf } from '../entries/store';
import { dateRemindersChanged } from '../events';
import { failure, found } from '../http/errors';
import { amount, boolean, fields, integer, listOf, optional, orNull, stamp, text, uuid } from '../http/parameters';
import { pushToUser } from '../http/pushes';
import { route } from '../http/route';
import { findVisibleElement, isOfCategory } from '../lists/elements';

/**
 * The uuid comes from the client and is required here, unlike in a template, where the server can
 * supply one.
 */
const newReminder = fields({
  uuid,
  listId: integer,
  entryId: integer,
  elementId: optional(orNull(integer)),
  offset: optional(orNull(text)),
  alarmDate: optional(orNull(stamp)),
});
const template = fields({ uuid: optional(uuid), offset: text, listId: integer, elementId: integer });

/** Finds one of the caller's own reminders. */
function findOwn(user: StoredUser, uuid: string) {
  const reminder = found(reminders.first({ uuid }));
  // Someone else's reminder is reported as not found rather than forbidden, so the answer does not
  // confirm that it exists.
  if (reminder.userId !== user.id) throw failure('NOT_FOUND');
  return reminder;
}

/**
 * Keeps the same ownership rule as findOwn, for templates. Both routes that change a template by
 * its uuid go through it.
 */
function findOwnTemplate(user: StoredUser, uuid: string) {
  const held = found(reminderTemplates.first({ uuid }));
  if (held.userId !== user.id) throw failure('NOT_FOUND');
  return held;
}

/**
 * Returns the grant together with the list, because the later lookups of entries and fields need
 * it to decide what the caller may see.
 */
const readableList = (listId: number) => {
  const grant = demand('getListEntries', 'list', listId);
  return { list: found(lists.get(listId)), grant };
};

/** Throws unless this is a date field that the caller may see. */
function demandDate(listId: number, grant: Grant, elementId: number): void {
  if (!isOfCategory('Date')(findVisibleElement(listId, elementId, grant)))
    throw failure('API_VALIDATION_FAILED', 'Reminders follow dates.');
}

/**
 * Returns a copy of the row without its numeric id, so clients address templates by uuid alone.
 */
const withoutId = <Row extends { id: number }>({ id: _, ...row }: Row) => row;

/** Runs every second, also without a request. */
export const due = fireReminders;

export default [
  route('GET /api/v1/users/me/reminders', 'user', {
    query: { overdue: optional(boolean), skip: optional(amount), limit: optional(amount) },
    handle({ user, query: { overdue = false, skip = 0, limit = 1000 } }) {
      const all = remindersOf(user.id);
      // Without overdue the whole collection is returned as it is, and skip and limit have no
      // effect. With it the answer is an object holding one page and a count.
      if (!overdue) return all;
      // Overdue means the alarm time has been reached and the reminder is not checked off. Dates
      // are compared as strings, which gives the order in time only while both sides use the same
      // format.
      const open = all
        .filter(({ alarmDate, checked_at }) => alarmDate && alarmDate <= currentTime() && !checked_at)
        .sort((one, other) => one.alarmDate!.localeCompare(other.alarmDate!));
      // The count covers what follows this page. With 25 open, skip 10 and limit 10 return ten
      // reminders and leave 5; skip 20 would give -5, which is raised to 0.
      return { reminders: open.slice(skip, skip + limit), remainingReminderCount: Math.max(0, open.length - skip - limit) };
    },
  }),
  route('POST /api/v1/users/me/reminders', 'user', {
    body: { reminders: listOf(newReminder) },
    // Omitted members become null here, so makeReminder receives the same shape whether a client
    // left them out or sent null.
    handle: ({ user, body }) =>
      body.reminders.map(({ elementId = null, offset = null, alarmDate = null, ...given }) => {
        const { list, grant } = readableList(given.listId);
        findReachable(list, grant, given.entryId);
        // A reminder without a field skips this check, since it has no date field to follow.
        if (elementId) demandDate(list.id, grant, elementId);
        return toReminder(makeReminder(user.id, { ...given, elementId, offset, alarmDate }));
      }),
  }),
  // affects only reminders that have gone off, so that nobody loses a future alarm
  route('PUT /api/v1/users/me/reminders', 'user', {
    body: { markAsDone: boolean },
    handle({ user, body }) {
      // False is accepted but changes nothing; it does not reopen reminders.
      if (!body.markAsDone) return;
      const open = reminders
        .where({ userId: user.id })
        .filter(({ alarmDate, checked_at }) => alarmDate && alarmDate <= currentTime() && !checked_at);
      // The rows are updated one by one, but the user gets a single push after the loop.
      for (const { id } of open) reminders.update(id, { checked_at: now() });
      pushToUser(user.id, 'reminders', 'update', null);
    },
  }),
  route('DELETE /api/v1/users/me/reminders', 'user', {
    query: { elementId: integer },
    // The filter includes the caller's id, so other users keep their reminders for the same field.
    handle({ user, query }) {
      for (const { id } of reminders.where({ userId: user.id, elementId: query.elementId })) reminders.remove(id);
      dateRemindersChanged.emit(query.elementId);
      pushToUser(user.id, 'reminders', 'delete', null);
    },
  }),

  route('GET /api/v1/reminder/:uuid', 'user', { handle: ({ user, params }) => found(toReminder(findOwn(user, params.uuid))) }),
  route('PUT /api/v1/reminders/:uuid', 'user', {
    body: {
      reminder: optional(
        fields({
          offset: optional(orNull(text)),
          alarmDate: optional(orNull(stamp)),
          isPostponement: optional(boolean),
          checked_at: optional(orNull(stamp)),
        }),
      ),
      timeToPostpone: optional(text),
      buildAlarmDates: optional(boolean),
      alarmDate: optional(stamp),
    },
    // Ownership is settled before changeReminder sees the body, so a foreign uuid fails without a
    // change.
    handle: ({ user, params, body }) => toReminder(changeReminder(findOwn(user, params.uuid), user, body)),
  }),
  route('DELETE /api/v1/reminders/:uuid', 'user', {
    handle({ user, params }) {
      const reminder = findOwn(user, params.uuid);
      // Built before the removal, so the answer describes the reminder as it was.
      const response = toReminder(reminder);
      removeReminder(reminder);
      return response;
    },
  }),

  route('GET /api/v1/users/me/reminders/templates', 'user', {
    handle: ({ user }) => reminderTemplates.where({ userId: user.id }).map(withoutId),
  }),
  route('POST /api/v1/users/me/reminders/templates', 'user', {
    body: { reminderTemplate: template, createReminderForExisting: optional(boolean) },
    handle({ user, body: { reminderTemplate: given, createReminderForExisting } }) {
      const { list, grant } = readableList(given.listId);
      demandDate(list.id, grant, given.elementId);
      // The order of the spread matters: a uuid sent by the client replaces the random one, while
      // userId comes last and cannot be set through the body.
      const made = withoutId(reminderTemplates.insert({ uuid: crypto.randomUUID(), ...given, userId: user.id }));
      // On request the template is also applied to the entries already in the list. The push about
      // reminders is sent only in this case; the one about templates follows either way.
      if (createReminderForExisting) {
        applyToExisting(made, entriesOf(list.id).values());
        pushToUser(user.id, 'reminders', 'create', null);
      }
      dateRemindersChanged.emit(made.elementId);
      pushToUser(user.id, 'remindertemplates', 'update', null);
      return made;
    },
  }),
  route('PUT /api/v1/reminders/templates/:uuid', 'user', {
    body: { reminderTemplate: fields({ offset: text }) },
    handle({ user, params, body }) {
      const { id } = findOwnTemplate(user, params.uuid);
      // Only the offset can change. A template stays with its list and field, so the readable-list
      // and date checks made at its creation are not repeated.
      const changed = withoutId(reminderTemplates.update(id, { offset: body.reminderTemplate.offset }));
      dateRemindersChanged.emit(changed.elementId);
      pushToUser(user.id, 'remindertemplates', 'update', null);
      return changed;
    },
  }),
  route('DELETE /api/v1/reminders/templates/:uuid', 'user', {
    handle({ user, params }) {
      // The field id is taken before the row goes, because the event after the removal still needs
      // it.
      const { id, elementId } = findOwnTemplate(user, params.uuid);
      reminderTemplates.remove(id);
      dateRemindersChanged.emit(elementId);
      pushToUser(user.id, 'remindertemplates', 'update', null);
    },
  }),
];
