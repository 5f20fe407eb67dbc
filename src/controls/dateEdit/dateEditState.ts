import { type Moment, moment } from '../../shared/dateTime';
import { moveEnd } from '../../shared/utils/dates/readDates';

/** A text input with its picker. The value can be an invalid date. */
export interface DateField {
  readonly type: 'date' | 'time';
  value: Moment;
  text: string;
  /** The picker offers no earlier values. */
  min: Moment | null;
}

interface DateTimeControl {
  date: DateField;
  time: DateField;
}

const makeField = (type: DateField['type'], value: Moment): DateField => ({
  type,
  value: value.clone(),
  text: '',
  min: null,
});

export const makeDateTimeControl = (day: Moment, time = day): DateTimeControl => ({
  date: makeField('date', day),
  time: makeField('time', time),
});

/**
 * Combines the day of one field with the time of the other, or with midnight. Returns an invalid date if a required field is empty
 * or invalid.
 */
export function readDateTime({ date, time }: DateTimeControl, hasTime: boolean): Moment {
  if (!date.value?.isValid() || (hasTime && !time.value?.isValid())) return moment.invalid();
  const day = date.value.clone().startOf('day');
  return hasTime ? day.set({ hour: time.value.hour(), minute: time.value.minute() }) : day;
}

/** Whether a value ends when it starts, so that it has no end of its own. Calendars store such an end for each whole day. */
export const isWithoutEnd = (start: Moment, end: Moment, hasTime: boolean) => end.isSame(start, hasTime ? 'minute' : 'day');

/** Every end is valid while the start is invalid, since the user has to correct the start first. */
export function isEndValid(start: Moment, end: Moment, hasTime: boolean): boolean {
  if (!end.isValid()) return false;
  return !start.isValid() || (hasTime ? end.isAfter(start, 'minute') : !end.isBefore(start, 'day'));
}

/** Returns the earliest valid end: a minute after the start, or its day. */
const getEarliestEnd = (start: Moment, hasTime: boolean) => start.clone().add(hasTime ? 1 : 0, 'minute');

/** Moves the day of an end that is too early. A time that is too early is shown as invalid instead. */
function moveEndBehindStart({ date }: DateTimeControl, start: Moment, hasTime: boolean): void {
  const earliest = getEarliestEnd(start, hasTime);
  if (!date.value?.isValid() || date.value.isBefore(earliest, 'day')) date.value = earliest;
}

/** Moves the end by as much as the start has moved. An end that was invalid only moves if it is before the new start. */
export function moveEndWithStart(end: DateTimeControl, former: Moment, start: Moment, hasTime: boolean): void {
  if (!isEndValid(former, readDateTime(end, hasTime), hasTime)) {
    moveEndBehindStart(end, start, hasTime);
    return;
  }
  const moved = moveEnd(readDateTime(end, hasTime), former, start);
  end.date.value = moved;
  if (hasTime) end.time.value = moved.clone();
}

/** Limits the pickers of the end to values after the start. */
export function limitEndPickers({ date, time }: DateTimeControl, start: Moment, hasTime: boolean): void {
  const earliest = start.isValid() ? getEarliestEnd(start, hasTime) : null;
  date.min = earliest?.clone().startOf('day') ?? null;
  time.min = null;
  if (!earliest || !hasTime || !date.value?.isSame(earliest, 'day') || !time.value?.isValid()) return;
  // compare the times on the day of the field's value
  const earliestTime = time.value.clone().set({ hour: earliest.hour(), minute: earliest.minute() });
  // the picker would change a time that is too early, so keep that time and show it as invalid
  if (!time.value.isBefore(earliestTime)) time.min = earliestTime;
}
