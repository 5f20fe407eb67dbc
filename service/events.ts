import type { StoredActivity } from './activity/activities';
import type { ReminderOffsets, StoredReminder } from './activity/reminders';
import type { StoredEntry } from './entries/store';

/**
 * Lets a module react to one that it depends on, without an import cycle. Listeners run synchronously inside the request's
 * database transaction, so one that throws rolls the whole request back. They are added at import time and are shared by all
 * servers of a process: they must keep no state outside the database.
 */
function makeEvent<Arguments extends unknown[]>() {
  const listeners: ((...values: Arguments) => void)[] = [];
  return {
    listen(listener: (...values: Arguments) => void): void {
      listeners.push(listener);
    },
    emit(...values: Arguments): void {
      for (const listener of listeners) listener(...values);
    },
  };
}

/** An entry was inserted (no `before`) or updated, by a request or as a consequence of one. */
export const entryWritten = makeEvent<[entry: StoredEntry, before?: StoredEntry]>();
/** A request begins that undoes the change with this idempotency key. */
export const undoStarted = makeEvent<[undone: string]>();
/** The changes of a request or of an automation's action have been made. What follows from all of them together can be added. */
export const changesMade = makeEvent<[]>();
/** A change has been made that can be undone by its idempotency key. */
export const stepEnded = makeEvent<[key: string]>();
/** An entry was deleted for good. Archiving is a write. */
export const entryDeleted = makeEvent<[entry: StoredEntry]>();
/** A task was finished or reopened. */
export const taskToggled = makeEvent<[entry: StoredEntry, isDone: boolean]>();
/** A user follows an entry from now on, because of an assignment. */
export const assigneeFollowed = makeEvent<[userId: number, entry: { listId: number; listEntryId: number }]>();
/** A change was logged, or a comment written. */
export const activityAdded = makeEvent<[activity: StoredActivity]>();
/** The alarm of an entry that is not archived went off. */
export const reminderFired = makeEvent<[reminder: StoredReminder]>();
/** The reminders before the dates of a field have changed: one of an entry, or the default ones. */
export const dateRemindersChanged = makeEvent<[elementId: number, entryId?: number, change?: ReminderOffsets]>();
/** Days begin at another time for the user. */
export const timezoneChanged = makeEvent<[userId: number]>();
/** A user's account is being deleted: whatever acts for the user has to end. */
export const accountDeleted = makeEvent<[userId: number]>();
/** A user has taken over the place of an invited person whose account an organization would have managed. */
export const managedPersonJoined = makeEvent<[organizationId: number, userId: number]>();
/** Revokes the access of everything that acts for the user without their password. */
export const keysEnded = makeEvent<[userId: number]>();

/** An OAuth client may no longer act for a user. */
export const consentEnded = makeEvent<[userId: number, clientId: number]>();

/** Runs a change, which the user can undo if it has a key, or which undoes another one. */
export function runStep<Result>(key: string | undefined, undone: string | undefined, change: () => Result): Result {
  if (undone) undoStarted.emit(undone);
  const result = change();
  changesMade.emit();
  if (key) stepEnded.emit(key);
  return result;
}
