import { uniqBy } from 'lodash-es';
import type { Duration, ListElement, Reminder, ReminderTemplate, Stamp } from '../../src/shared/records';
import { normalizeDurationString, splitDurationString } from '../../src/shared/utils/dates/durations';
import { getUniversalMoment } from '../../src/shared/utils/dates/universalMoment';
import { getEntryValue } from '../../src/shared/utils/entries/entryValue';
import { isTaskDone } from '../../src/shared/utils/entries/tasks';
import { grantOf } from '../access/rights';
import { now, table } from '../db/database';
import { lists, type StoredUser, users } from '../db/tables';
import { isVisibleTo, visibleOf } from '../entries/responses';
import { getEntry, type StoredEntry } from '../entries/store';
import { taskDataOf } from '../entries/tasks';
import { nameInSentence } from '../entries/titles';
import { dateRemindersChanged, entryDeleted, entryWritten, reminderFired, taskToggled, timezoneChanged } from '../events';
import { attempt, seenBy } from '../http/caller';
import { describedFailure, failure } from '../http/errors';
import { pushToUser } from '../http/pushes';
import { elements, elementsOf, isOfCategory, isVisible } from '../lists/elements';

/** A reminder as it is stored. Its date is that of the entry, looked up when the reminder is sent to a client. */
export type StoredReminder = Pick<
  Reminder,
  'uuid' | 'userId' | 'listId' | 'entryId' | 'elementId' | 'offset' | 'alarmDate' | 'isPostponement' | 'checked_at'
> & {
  id: number;
  /** The latest alarm that has already gone off. */
  firedFor: Stamp | null;
};

export const reminders = table<StoredReminder>('reminders', {
  columns: ['uuid', 'userId', 'listId', 'entryId', 'elementId', 'alarmDate', 'firedFor', 'checked_at'],
});
/** Reminders that are created for every new date of a field. */
export const reminderTemplates = table<ReminderTemplate & { id: number }>('reminderTemplates', {
  columns: ['uuid', 'userId', 'listId', 'elementId'],
});

/* ------------------------------------------------------------------------- dates */

const dateOf = (entry: StoredEntry | undefined, element: ListElement | undefined): string | null =>
  getEntryValue(entry, element, 'date') ?? null;

/** Returns the time of an alarm, at an offset before a date. Days begin at midnight in the user's time zone. */
function alarmFor(date: string | null, offset: Duration | null, user: StoredUser | undefined): Stamp | null {
  const pair = splitDurationString(offset);
  if (!date || !pair) return null;
  const alarm = getUniversalMoment(user?.timezone)(date).subtract(pair[0], pair[1] as 'day');
  return alarm.isValid() ? alarm.toISOString() : null;
}

const ownAlarm = ({ userId, entryId, elementId, offset }: Pick<StoredReminder, 'userId' | 'entryId' | 'elementId' | 'offset'>) =>
  alarmFor(dateOf(getEntry(entryId), elements.get(elementId)), offset, users.get(userId));

/* --------------------------------------------------------------------- responses */

/** Returns a reminder as its user sees it. The user must be the caller. Null if they can no longer see the entry. */
export function toReminder({ id: _, firedFor: __, ...reminder }: StoredReminder): Reminder | null {
  const [list, entry, element] = [lists.get(reminder.listId), getEntry(reminder.entryId), elements.get(reminder.elementId)];
  const isThere = list && !list.deprecated_at && entry && !entry.deprecated_at && visibleOf(list.id, [entry]).length;
  if (!isThere || (reminder.elementId && !(element && !element.deprecated_at && mayKnow(reminder.userId, element)))) return null;
  return {
    ...reminder,
    appTypes: [...new Set(list.resourceTags.map(({ appType }) => appType))],
    date: element ? dateOf(entry, element) : reminder.alarmDate,
    title: nameInSentence(entry),
    listShortId: list.shortId,
    listEntryShortId: entry.shortId,
  };
}

/** Whether the user can see the field. */
export const mayKnow = (userId: number, element: ListElement) => {
  const grant = grantOf({ userId }, 'list', element.listId);
  return grant !== null && isVisible(element, grant);
};

export const remindersOf = (userId: number): Reminder[] => reminders.where({ userId }).flatMap((reminder) => toReminder(reminder) ?? []);

const pushReminder = (action: 'create' | 'update' | 'delete' | 'activate', reminder: StoredReminder): void => {
  const user = users.get(reminder.userId);
  const shown = user && seenBy(user, () => toReminder(reminder));
  if (shown) pushToUser(reminder.userId, 'reminders', action, shown);
};

/* ---------------------------------------------------------------- making, changing */

/** A change of one reminder of a user: it is new without a former offset, and gone without a new one. */
export interface ReminderOffsets {
  userId: number;
  from?: Duration | null;
  to?: Duration | null;
}

const noteChange = ({ elementId, entryId, userId }: StoredReminder, offsets: Omit<ReminderOffsets, 'userId'>): void => {
  if (elementId) dateRemindersChanged.emit(elementId, entryId, { userId, ...offsets });
};

type NewReminder = Pick<StoredReminder, 'uuid' | 'listId' | 'entryId' | 'elementId' | 'offset' | 'alarmDate'>;

/** Unlike `now`, it does not stay in the future for days after the clock of the machine was wrong for a moment. */
export const currentTime = (): Stamp => new Date().toISOString();

const demandFuture = (alarmDate: Stamp | null): Stamp | null => {
  if (alarmDate && alarmDate <= currentTime()) throw describedFailure('REMINDER_ALARM_DATE_IN_PAST', 'ERRORS.REMINDER_IN_PAST');
  return alarmDate;
};

export function makeReminder(userId: number, given: NewReminder): StoredReminder {
  const offset = given.elementId ? normalizeDurationString(given.offset) : null;
  if (given.elementId ? !offset : !given.alarmDate)
    throw failure('API_VALIDATION_FAILED', 'A reminder needs a field and an offset, or a time.');
  const values = { ...given, userId, offset };
  const reminder = reminders.insert({
    ...values,
    alarmDate: demandFuture(given.elementId ? ownAlarm(values) : given.alarmDate),
    isPostponement: false,
    checked_at: null,
    firedFor: null,
  });
  pushReminder('create', reminder);
  noteChange(reminder, { to: offset });
  return reminder;
}

const seesDate = (userId: number, entry: StoredEntry, element?: ListElement): boolean =>
  isVisibleTo(userId, entry) && (!element || mayKnow(userId, element));

/** Copies the reminders of an entry that moves to another list, for everybody who can open it there. */
export function copyReminders(
  entry: StoredEntry,
  copy: StoredEntry,
  fieldFor: (elementId: number | null) => ListElement | undefined,
): void {
  for (const { id: _, uuid: __, ...reminder } of reminders.where({ entryId: entry.id })) {
    const { userId, offset } = reminder;
    const element = fieldFor(reminder.elementId);
    if ((reminder.elementId && !element) || !seesDate(userId, copy, element)) continue;
    const elementId = element?.id ?? null;
    // the other list can have a reminder for every new date
    if (element && reminders.first({ userId, entryId: copy.id, elementId })?.offset === offset) continue;
    pushReminder('create', reminders.insert({ ...reminder, uuid: crypto.randomUUID(), listId: copy.listId, entryId: copy.id, elementId }));
  }
}

export interface ReminderChange {
  reminder?: Partial<Pick<StoredReminder, 'offset' | 'alarmDate' | 'isPostponement' | 'checked_at'>>;
  timeToPostpone?: Duration | 'forever';
  buildAlarmDates?: boolean;
  alarmDate?: Stamp;
}

function postponed(time: string, { timezone }: StoredUser): Pick<StoredReminder, 'alarmDate' | 'isPostponement'> {
  if (time === 'forever') return { alarmDate: null, isPostponement: true };
  const pair = splitDurationString(time);
  if (!pair) throw failure('API_VALIDATION_FAILED', '"timeToPostpone" must be a duration such as "1 hour".');
  const alarm = getUniversalMoment(timezone)(currentTime()).add(pair[0], pair[1] as 'day');
  return { alarmDate: demandFuture(alarm.toISOString()), isPostponement: true };
}

export function changeReminder(held: StoredReminder, user: StoredUser, change: ReminderChange): StoredReminder {
  const { reminder: { alarmDate: given, offset, ...values } = {}, timeToPostpone, buildAlarmDates = true } = change;
  const changes: Partial<StoredReminder> = { ...values };
  if (held.elementId && offset && normalizeDurationString(offset) !== held.offset) {
    changes.offset = normalizeDurationString(offset);
    // a completed or postponed reminder is active again, as when its date moves
    if (buildAlarmDates) {
      Object.assign(changes, {
        alarmDate: demandFuture(ownAlarm({ ...held, offset: changes.offset })),
        isPostponement: false,
        checked_at: null,
      });
    }
  }
  const wanted = change.alarmDate ?? (held.elementId ? undefined : given);
  if (wanted && wanted !== held.alarmDate) changes.alarmDate = demandFuture(wanted);
  if (timeToPostpone) Object.assign(changes, postponed(timeToPostpone, user));
  const changed = reminders.update(held.id, changes);
  pushReminder('update', changed);
  if (changed.offset !== held.offset) noteChange(changed, { from: held.offset, to: changed.offset });
  return changed;
}

export function removeReminder(reminder: StoredReminder): void {
  pushReminder('delete', reminder);
  reminders.remove(reminder.id);
  noteChange(reminder, { from: reminder.offset });
}

/* ------------------------------------------------------------- repeating entries */

/**
 * Returns the reminders of the entry that comes after this one in a series: the same, and the default ones of users who have none there.
 * Reminders at a fixed time are not repeated.
 */
function repeatedReminders(model: StoredEntry, elementId: number): Pick<StoredReminder, 'userId' | 'offset'>[] {
  const element = elements.get(elementId);
  const own = reminders.where({ entryId: model.id, elementId });
  const defaults = reminderTemplates
    .where({ elementId })
    .filter(({ userId }) => !own.some((reminder) => reminder.userId === userId))
    .map(({ userId, offset }) => ({ userId, offset: normalizeDurationString(offset) }));
  return uniqBy([...own, ...defaults], ({ userId, offset }) => `${userId} ${offset}`).filter(({ userId }) =>
    seesDate(userId, model, element),
  );
}

/** Returns when the first reminder of the next entry in a series goes off, if it has any. */
export const firstAlarmOf = (model: StoredEntry, elementId: number, date: string): Stamp | undefined =>
  repeatedReminders(model, elementId)
    .flatMap(({ userId, offset }) => alarmFor(date, offset, users.get(userId)) ?? [])
    .sort()[0];

type RepeatedReminder = Pick<StoredReminder, 'userId' | 'offset' | 'listId' | 'entryId' | 'elementId'>;

/** One that was due before `since` does not go off any more. */
function addRepeated(values: RepeatedReminder, since: Stamp): void {
  const alarmDate = ownAlarm(values);
  const checked_at = alarmDate && alarmDate <= since ? now() : null;
  pushReminder(
    'create',
    reminders.insert({ ...values, uuid: crypto.randomUUID(), alarmDate, checked_at, isPostponement: false, firedFor: null }),
  );
}

/** Makes the same change of a user's reminders for a coming entry of the series, unless that has others. */
export function repeatReminderChange(entry: StoredEntry, elementId: number, { userId, from, to }: ReminderOffsets): void {
  const { id: entryId, listId } = entry;
  const held = reminders.where({ userId, entryId, elementId });
  const former = held.find(({ offset }) => offset === from);
  if ((from && !former) || !seesDate(userId, entry, elements.get(elementId))) return;
  if (former) {
    pushReminder('delete', former);
    reminders.remove(former.id);
  }
  if (to && !held.some(({ offset }) => offset === to)) addRepeated({ userId, offset: to, listId, entryId, elementId }, now());
}

/** Gives an entry the reminders of the one before it in a series. Those that were due before `since` do not go off any more. */
export function repeatReminders(model: StoredEntry, entry: StoredEntry, elementId: number, since: Stamp): void {
  const wanted = repeatedReminders(model, elementId);
  const held = reminders.where({ entryId: entry.id, elementId });
  const isSame = (one: (typeof wanted)[number]) => (other: typeof one) => one.userId === other.userId && one.offset === other.offset;
  // a new entry already has the default ones, also of users who have chosen others for the series
  const isNew = entry.created_at === now();
  for (const reminder of isNew ? held : []) {
    if (wanted.some(isSame(reminder))) continue;
    pushReminder('delete', reminder);
    reminders.remove(reminder.id);
  }
  for (const { userId, offset } of wanted) {
    if (held.some(isSame({ userId, offset }))) continue;
    addRepeated({ userId, offset, listId: entry.listId, entryId: entry.id, elementId }, since);
  }
}

/* --------------------------------------------------------- following the entries */

/** The reminder of a template for one entry, unless its time has passed or the user has one already. */
function applyTemplate({ userId, listId, elementId, offset }: ReminderTemplate, entry: StoredEntry): void {
  const [user, element] = [users.get(userId), elements.get(elementId)];
  if (!user || !element || reminders.first({ userId, entryId: entry.id, elementId })) return;
  const alarmDate = alarmFor(dateOf(entry, element), offset, user);
  if (!alarmDate || alarmDate <= currentTime() || !seesDate(userId, entry, element)) return;
  makeReminder(userId, { uuid: crypto.randomUUID(), listId, entryId: entry.id, elementId, offset, alarmDate });
}

export function applyToExisting(template: ReminderTemplate, entries: Iterable<StoredEntry>): void {
  for (const entry of entries) if (!entry.deprecated_at) applyTemplate(template, entry);
}

/** Moves alarms when the dates of an entry change. A checked or postponed reminder is active again if its date moves into the future. */
function followDates(entry: StoredEntry, before?: StoredEntry): void {
  for (const element of elementsOf(entry.listId).filter(isOfCategory('Date'))) {
    const date = dateOf(entry, element);
    if (date === dateOf(before, element)) continue;
    for (const reminder of reminders.where({ entryId: entry.id, elementId: element.id })) {
      const alarmDate = ownAlarm(reminder);
      const isAhead = alarmDate !== null && alarmDate > currentTime();
      pushReminder('update', reminders.update(reminder.id, { alarmDate, isPostponement: false, ...(isAhead ? { checked_at: null } : {}) }));
    }
    if (date) for (const template of reminderTemplates.where({ elementId: element.id })) applyTemplate(template, entry);
  }
}

/** Moves the coming alarms of days to the user's new time zone. */
function followTimezone(userId: number): void {
  for (const reminder of reminders.where({ userId })) {
    const { alarmDate: former, isPostponement, elementId } = reminder;
    if (!elementId || isPostponement || !former || former <= currentTime()) continue;
    const alarmDate = ownAlarm(reminder);
    if (alarmDate !== former) pushReminder('update', reminders.update(reminder.id, { alarmDate }));
  }
}

/** Reminders of an archived entry are hidden, also where they have gone off already. */
const syncReminders = (userId: number): void => pushToUser(userId, 'reminders', 'update', null, { toSender: true });

entryWritten.listen(followDates);
timezoneChanged.listen(followTimezone);
entryWritten.listen((entry, before) => {
  if (!before || Boolean(entry.deprecated_at) === Boolean(before.deprecated_at)) return;
  for (const { userId } of reminders.where({ entryId: entry.id })) syncReminders(userId);
});
entryDeleted.listen(({ id: entryId }) => {
  for (const { id, userId } of reminders.where({ entryId })) {
    reminders.remove(id);
    syncReminders(userId);
  }
});

/* ------------------------------------------------------------------- going off */

/** Whether the reminder's entry is a finished task in any edition that shows it. */
function isDone({ listId, entryId }: StoredReminder): boolean {
  const [list, entry] = [lists.get(listId), getEntry(entryId)];
  return Boolean(
    entry &&
      list?.resourceTags.some(({ appType }) => {
        const task = taskDataOf(list, appType);
        return task && isTaskDone(entry, task);
      }),
  );
}

/** Completes reminders that have gone off and are not needed any more. They would be shown again on every page. */
function completeFired(outdated: readonly StoredReminder[]): void {
  for (const { id, alarmDate, checked_at } of outdated) {
    if (alarmDate && alarmDate <= currentTime() && !checked_at) pushReminder('update', reminders.update(id, { checked_at: now() }));
  }
}

taskToggled.listen(({ id: entryId }, isDone) => {
  if (isDone) completeFired(reminders.where({ entryId }).filter(({ elementId }) => elementId));
});

/** The reminder of an entry in a series replaces those of earlier ones whose date is over. */
function completeEarlier({ userId, elementId, entryId }: StoredReminder): void {
  const [element, occurrence] = [elements.get(elementId), getEntry(entryId)?.occurrence];
  if (!element || !occurrence) return;
  const isOver = (date: string | null) => date !== null && date < currentTime().slice(0, date.length);
  const earlier = reminders.where({ userId, elementId }).filter((reminder) => {
    const entry = getEntry(reminder.entryId);
    const isOfSeries = entry?.occurrence?.ruleId === occurrence.ruleId && entry.occurrence.sequence < occurrence.sequence;
    return isOfSeries && isOver(dateOf(entry, element));
  });
  completeFired(earlier);
}

/** Other requests wait during a turn. All other reminders go off a second later. */
const MILLISECONDS_PER_TURN = 200;

/**
 * Fires every alarm that is due, once. The date of a finished task needs no reminder any more, but a time that the user has set does. Somebody
 * with thousands of reminders does not keep others waiting: the first one of each user comes first.
 */
export function fireReminders(): void {
  const deadline = performance.now() + MILLISECONDS_PER_TURN;
  const due = reminders.select(
    `"alarmDate" <= ? AND "checked_at" IS NULL AND "firedFor" IS NOT "alarmDate"
      ORDER BY row_number() OVER (PARTITION BY "userId" ORDER BY "alarmDate", id), "alarmDate", id LIMIT 1000`,
    currentTime(),
  );
  for (const reminder of due) {
    if (performance.now() > deadline) return;
    const fired = reminders.update(reminder.id, { firedFor: reminder.alarmDate });
    attempt(`Reminder ${reminder.id} of user ${reminder.userId}`, () => {
      if (reminder.elementId && isDone(reminder)) return pushReminder('update', reminders.update(reminder.id, { checked_at: now() }));
      completeEarlier(reminder);
      pushReminder('activate', fired);
      if (getEntry(reminder.entryId)?.deprecated_at === null) reminderFired.emit(reminder);
    });
  }
}
