import { internalDateFormat } from '../../shared/constants/formats';
import { type Moment, moment } from '../../shared/dateTime';
import type { ListElement, ListEntry } from '../../shared/records';
import { getEndDate } from '../../shared/utils/dates/dates';
import { getEntryValue, toEntryValues } from '../../shared/utils/entries/entryValue';
import { formatDate } from '../calendarShared/dateWrites';
import type { DndState } from './geometry';

/** Returns the values to store when a bar is dropped. The end is never before the start. */
export function getUpdateParamsForDndState(dateElement: ListElement, dndState: Omit<DndState, 'clientXDelta'>) {
  const { listEntry, dragMode, sourceDurationInDays, startDateDelta, endDateDelta } = dndState;
  const changes: { date?: string; endDate?: string | null; duration?: string | null } = {};
  if (startDateDelta === 0 && endDateDelta === 0) return {};

  const hasTime = Boolean(getEntryValue(listEntry, dateElement, 'hasTime'));
  const storedEnd = getEntryValue(listEntry, dateElement, 'endDate');
  const start = moment(getEntryValue(listEntry, dateElement, 'date')).add(startDateDelta, 'days');
  if (startDateDelta !== 0) changes.date = formatDate(start, hasTime);

  if (storedEnd) {
    const end = moment(storedEnd).add(endDateDelta, 'days');
    if (end.isBefore(start)) changes.endDate = null;
    else if (endDateDelta !== 0) changes.endDate = hasTime || end.isAfter(start, 'day') ? formatDate(end, hasTime) : null;
  }

  // A duration takes precedence over a stored end date, so a value that has both needs both updated.
  const usesDuration = !storedEnd || Boolean(getEntryValue(listEntry, dateElement, 'duration'));
  if (usesDuration && !hasTime) {
    const days = sourceDurationInDays + endDateDelta - startDateDelta;
    changes.duration = days > 1 ? `${days} days` : null;
  } else if (usesDuration && dragMode !== 'both') {
    // as in the calendar: a call of 90 minutes would otherwise take 2970 minutes
    const end = getEndDate({ listEntry, listElement: dateElement }).add(endDateDelta, 'days');
    changes.duration = null;
    changes.endDate = end.isAfter(start) ? formatDate(end, hasTime) : null;
  }
  return toEntryValues(dateElement, changes);
}

/** Returns the first day of an undated entry, which may still have an old end. With a time, it would be another day elsewhere. */
export function getUpdateParamsForNewStart(dateElement: ListElement, listEntry: ListEntry, start: Moment) {
  const storedEnd = getEntryValue(listEntry, dateElement, 'endDate');
  return toEntryValues(dateElement, {
    date: start.format(internalDateFormat),
    ...(getEntryValue(listEntry, dateElement, 'hasTime') ? { hasTime: false } : {}),
    ...(storedEnd && start.isAfter(storedEnd, 'day') ? { endDate: null } : {}),
  });
}
