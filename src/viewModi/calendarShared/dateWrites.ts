/** Computes the date values that a drop writes into an entry. */
import { internalDateFormat } from '../../shared/constants/formats';
import { type Moment, moment } from '../../shared/dateTime';
import type { ListElement, ListEntry } from '../../shared/records';
import { getEndDate } from '../../shared/utils/dates/dates';
import { limitDate } from '../../shared/utils/dates/readDates';
import { getEntryValue, type ValuePart } from '../../shared/utils/entries/entryValue';
import { addDays, atMinute, toDayNumber, withTimeOf } from './days';

type DateElement = Pick<ListElement, 'uuid'>;

/** A date field's value as stored. */
export interface StoredDate {
  start: Moment | null;
  end: Moment | null;
  /** A duration takes precedence over `end`. */
  hasDuration: boolean;
  hasTime: boolean;
  /** The end that the calendar shows: computed from the duration if there is one, else `end`, else the start. */
  effectiveEnd: Moment;
}
export type ScheduledDate = StoredDate & { start: Moment };

/** Missing keys are not written. */
export interface DateChanges {
  date?: Moment | null;
  endDate?: Moment | null;
  duration?: null;
  hasTime?: boolean | null;
}

export const unscheduled: DateChanges = { date: null, endDate: null, duration: null, hasTime: null };

export function readStoredDate(listEntry: ListEntry, listElement: DateElement): StoredDate {
  const read = <Part extends ValuePart>(part: Part) => getEntryValue(listEntry, listElement, part);
  const readDate = (part: 'date' | 'endDate') => (read(part) ? moment(read(part)) : null);
  return {
    start: readDate('date'),
    end: readDate('endDate'),
    hasDuration: Boolean(read('duration')),
    hasTime: Boolean(read('hasTime')),
    effectiveEnd: getEndDate({ listEntry, listElement }),
  };
}

export const isScheduled = (stored: StoredDate): stored is ScheduledDate => stored.start !== null;

/** Stores an all-day date without a time, like the date editor. A timestamp would be another day in other time zones. */
export const formatDate = (date: Moment, hasTime: boolean): string => limitDate(date).format(hasTime ? undefined : internalDateFormat);

/** Returns the payload of the entry update. Never puts the end before the start, which would hide the entry from every calendar. */
export function toUpdate(stored: StoredDate, changes: DateChanges, { uuid }: DateElement): Record<string, string | boolean | null> {
  const { date = stored.start, endDate = stored.end, hasTime = stored.hasTime } = changes;
  const checked = date && endDate?.isBefore(date) ? { ...changes, endDate: null } : changes;
  return Object.fromEntries(
    Object.entries(checked).map(([suffix, value]) => [
      `${uuid}_${suffix}`,
      moment.isMoment(value) ? formatDate(value, Boolean(hasTime)) : value,
    ]),
  );
}

/** Moves both ends and keeps their times of day. A duration keeps its length without being written. */
export function moveByDays({ start, end }: ScheduledDate, days: number): DateChanges {
  const date = addDays(start, days);
  if (!end) return { date };
  const endDate = addDays(end, days);
  // a start in the hour that daylight saving time skips moves forward, possibly past the end
  return { date, endDate: endDate.isAfter(date) ? endDate : date.clone().add(end.diff(start)) };
}

/** Returns the changes for moving an event, or one of its edges, by whole days. An edge keeps its time of day. */
export function getDayDropChanges(stored: ScheduledDate, dragMode: 'move' | 'expandLeft' | 'expandRight', days: number): DateChanges {
  if (dragMode === 'move') return moveByDays(stored, days);
  const [date, endDate] = [addDays(stored.start, days), addDays(stored.effectiveEnd, days)];
  const isEndStored = stored.end && !stored.hasDuration;
  if (dragMode === 'expandLeft') return isEndStored ? { date } : { date, endDate: stored.effectiveEnd, duration: null };
  return isEndStored ? { endDate } : { endDate, duration: null };
}

/** Returns the changes for a drop from the entries panel onto a day or, with `minute`, onto a time of that day. */
export function getPanelDropChanges({ start, end }: StoredDate, day: Moment, minute?: number): DateChanges {
  let changes: DateChanges & { date: Moment };
  if (minute !== undefined) changes = { date: atMinute(day, minute), hasTime: true };
  else if (start) changes = { date: withTimeOf(day, start) };
  else changes = { date: day, hasTime: false };

  if (!end?.isBefore(changes.date)) return changes;
  return { ...changes, endDate: start && addDays(end, toDayNumber(changes.date) - toDayNumber(start)) };
}
