import { type Moment, moment } from '../../shared/dateTime';

/** One text field with its picker. The value may be an invalid date. */
export interface DateField {
  readonly type: 'date' | 'time';
  value: Moment;
  text: string;
  /** The picker offers nothing earlier. */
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

/** The first end that counts: a minute or a day behind the start. */
const getEarliestEnd = (start: Moment, hasTime: boolean) => start.clone().add(1, hasTime ? 'minute' : 'day');

/** Moves the day of an end that lies before the first possible one. A time that is too early is marked, not changed. */
export function moveEndBehindStart({ date }: DateTimeControl, start: Moment, hasTime: boolean): void {
  const earliest = getEarliestEnd(start, hasTime);
  if (!date.value?.isValid() || date.value.isBefore(earliest, 'day')) date.value = earliest;
}

/** The pickers of the end offer what lies behind the start. */
export function limitEndPickers({ date, time }: DateTimeControl, start: Moment, hasTime: boolean): void {
  const earliest = start.isValid() ? getEarliestEnd(start, hasTime) : null;
  date.min = earliest?.clone().startOf('day') ?? null;
  time.min = null;
  if (!earliest || !hasTime || !date.value?.isSame(earliest, 'day') || !time.value?.isValid()) return;
  // times are compared on the day that the field's value happens to have
  const earliestTime = time.value.clone().set({ hour: earliest.hour(), minute: earliest.minute() });
  // a picker would jump from a time that is too early; it is marked instead
  if (!time.value.isBefore(earliestTime)) time.min = earliestTime;
}
