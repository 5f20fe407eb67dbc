import { type Moment, moment } from '../../shared/dateTime';

/** One text field with its picker. The value may be an invalid date. */
export interface DateField {
  readonly type: 'date' | 'time';
  value: Moment;
  text: string;
  /** The picker offers nothing earlier. */
  min: Moment | null;
}

export interface DateTimeControl {
  date: DateField;
  time: DateField;
}

const makeField = (type: DateField['type'], value: Moment): DateField => ({
  type,
  value: value.clone(),
  text: '',
  min: null,
});

export const makeDateTimeControl = (value: Moment): DateTimeControl => ({ date: makeField('date', value), time: makeField('time', value) });

/** The day of one field and the time of the other, or midnight; an invalid date when a field that counts holds none. */
export function readDateTime({ date, time }: DateTimeControl, hasTime: boolean): Moment {
  if (!date.value?.isValid() || (hasTime && !time.value?.isValid())) return moment.invalid();
  const day = date.value.clone().startOf('day');
  return hasTime ? day.set({ hour: time.value.hour(), minute: time.value.minute() }) : day;
}

/** Against an invalid start every end is fine: the start is what the user has to mend. */
export function isEndValid(start: Moment, end: Moment, hasTime: boolean): boolean {
  if (!end.isValid()) return false;
  return !start.isValid() || end.isAfter(start, hasTime ? 'minute' : 'day');
}

/** Moves the day of an end that lies before the first possible one. A time that is too early is marked, not changed. */
export function limitEnd(end: DateTimeControl, start: Moment, hasTime: boolean): void {
  if (!start.isValid()) return;
  const earliest = start.clone().add(1, hasTime ? 'minute' : 'day');
  end.date.min = earliest.clone().startOf('day');
  if (!end.date.value?.isValid() || end.date.value.isBefore(earliest, 'day')) end.date.value = earliest.clone();
  const isFirstDay = end.date.value.isSame(earliest, 'day');
  // times are compared on the day that the field's value happens to have
  end.time.min =
    hasTime && isFirstDay && end.time.value?.isValid()
      ? end.time.value.clone().set({ hour: earliest.hour(), minute: earliest.minute() })
      : null;
}
