/*
 * Holds the rules for checking recurrence rules and putting them into words, free of any service.
 * The weekday codes are the common base: their position gives the ISO number, from which moment
 * derives names and the order of the locale. stringifyRule gets its translate function from the
 * caller, so it can run without the app.
 */
import { sortBy } from 'lodash-es';
import { type MomentInput, moment } from '../../shared/dateTime';
import { CODES, type RecurrenceRule } from '../../shared/records';

export type Weekday = NonNullable<RecurrenceRule['byDay']>[number]['weekday'];
type Translate = (id: string, values?: Record<string, unknown>) => string;

/**
 * The order must stay Monday to Sunday, as index + 1 is used as the ISO weekday.
 */
export const weekdayCodes: readonly Weekday[] = ['MO', 'TU', 'WE', 'TH', 'FR', 'SA', 'SU'];
const frequenciesByUnit: Record<string, RecurrenceRule['frequency']> = { day: 'daily', week: 'weekly', month: 'monthly', year: 'yearly' };

/**
 * MO gives 1 and SU gives 7. An unknown code gives 0, which is no ISO weekday.
 */
export const getISOWeekday = (code: string) => weekdayCodes.indexOf(code as Weekday) + 1;
/**
 * normalizeUnits accepts plurals and short forms, so "weeks" and "w" both lead to weekly.
 */
export const getFrequencyForUnit = (unit: string) => frequenciesByUnit[moment.normalizeUnits(unit as 'day')];
/**
 * Numeric text such as "2" passes, while undefined becomes NaN and fails.
 */
export const isValidInterval = (interval: unknown) => Number(interval) >= 1;
export const isValidFrequency = (frequency: unknown) => Object.values<unknown>(CODES.recurrence.frequencies).includes(frequency);
export const isValidDateTimeStart = (date: unknown) => !date || moment(date as MomentInput).isValid();
/**
 * The start may be null, but its key has to be present.
 */
export const isValidRule = (rule: Partial<RecurrenceRule>) =>
  'dateTimeStart' in rule && isValidDateTimeStart(rule.dateTimeStart) && isValidFrequency(rule.frequency) && isValidInterval(rule.interval);

/** Returns the weekdays in the order of the locale. */
export function getWeekdays() {
  const days = weekdayCodes.map((unit, index) => ({ unit, day: moment().isoWeekday(index + 1) }));
  // weekday() counts from the first day of the locale, so Sunday is 0 where weeks start on Sunday
  // and 6 where they start on Monday.
  return sortBy(days, ({ day }) => day.weekday()).map(({ unit, day }) => ({
    unit,
    iso: day.isoWeekday(),
    short: day.format('dd'),
    long: day.format('dddd'),
  }));
}

/** Returns a text such as "Every 2 weeks on Monday, until 3 May 2027". */
export function stringifyRule(rule: Partial<RecurrenceRule> | null | undefined, translate: Translate): string {
  if (!rule?.frequency) return translate('RECURRENCE.INVALID_RULE');
  const { count, until, frequency, interval = 1, byDay, dateTimeStart, timezone } = rule;
  const text = (id: string, values?: Record<string, unknown>) => translate(`RECURRENCE.RULE_TO_TEXT.${id}`, values);
  // A single occurrence does not repeat, so frequency and end are left out.
  if (count === 1) return text('COUNT_ONCE');

  const ends: string[] = [];
  // A count takes precedence over an end date.
  if (Number.isInteger(count)) ends.push(text('COUNT_MULTIPLE', { count }));
  else if (until) {
    // Naming the format makes other text, such as "never", invalid instead of leaving it to the
    // date parser of the browser.
    const date = moment(until, moment.ISO_8601);
    if (!date.isValid()) return translate('RECURRENCE.INVALID_RULE');
    ends.push(text('UNTIL_DATE', { date: date.format('ll') }));
  }
  // The moments serve just to get weekday names. Without byDay the start decides, read in the time
  // zone of the rule because the UTC date may fall on another day.
  const days = byDay?.length
    ? byDay.map(({ weekday }) => moment().isoWeekday(getISOWeekday(weekday)))
    : [moment.tz(dateTimeStart, timezone || 'UTC')];
  const weekdays = frequency === 'weekly' ? days.map((day) => day.format('dddd')).join(', ') : undefined;
  // A weekly rule with an interval of 2 uses WEEKLY_INTERVAL, with an interval of 1 WEEKLY. The
  // end, if there is one, follows after a comma.
  return [text(`${frequency.toUpperCase()}${interval > 1 ? '_INTERVAL' : ''}`, { weekdays, interval }), ...ends].join(', ');
}
