import { memoize } from 'lodash-es';
import { dateFormats, internalDateFormat, timeFormats } from '../../constants/formats';
import { languages } from '../../constants/languages';
import { type Moment, type MomentInput, moment, type unitOfTime } from '../../dateTime';
import type { Day, DependencyTag, Duration, ListElement, ListEntry, UserSettings } from '../../records';
import { getEntryValue } from '../entries/entryValue';
import { validateParameters } from '../validateParameters';
import { type DurationPair, splitDurationString } from './durations';
import { getUniversalMoment } from './universalMoment';

/** The values of an entry by their keys. */
type EntryValues = Partial<ListEntry> | Readonly<Record<string, unknown>>;
type DateElement = Pick<ListElement, 'uuid'>;
interface DateOfEntry {
  listEntry: EntryValues;
  listElement: DateElement;
}

interface DateValue {
  date: string | null;
  endDate: string | null;
  duration: Duration | null;
  /** Any value except true means whole days. */
  hasTime: unknown;
}

function getDateValue({ listEntry, listElement }: DateOfEntry): DateValue {
  const valueOf = <Part extends keyof DateValue>(part: Part) => getEntryValue(listEntry, listElement, part) ?? null;
  return { date: valueOf('date'), endDate: valueOf('endDate'), duration: valueOf('duration'), hasTime: valueOf('hasTime') };
}

/* -------------------------------------------------------------------- days */

const getMonthFormat = memoize(
  (locale: string, month: 'long' | 'short') => new Intl.DateTimeFormat(locale, { month, year: 'numeric', timeZone: 'UTC' }),
  (...key) => key.join(),
);

/** "December 2026", "diciembre de 2026", "2026年12月". */
export const formatMonthAndYear = (date: Moment, month: 'long' | 'short' = 'long'): string =>
  getMonthFormat(date.locale(), month).format(Date.UTC(date.year(), date.month(), 15));

/** "02. March 2027", "2 de marzo de 2027", "2027年3月2日". */
export const formatLongDay = (date: Moment): string => date.format(date.locale().startsWith('en') ? 'DD. MMMM YYYY' : 'LL');

/** "2 Mar", "2. März", "3月2日". */
export function formatDayAndMonth(date: Moment): string {
  if (date.locale().startsWith('en')) return date.format('D MMM');
  const withYear = date.localeData().longDateFormat('ll');
  return date.format(
    withYear
      .replace(/\[[^\]]*\]/g, '')
      .replace(/YYYY(年|년| г\.)?/, '')
      .replace(/\s+/g, ' ')
      .trim(),
  );
}

/** Whether a value is a day without time. */
export const isDayDate = (value: unknown): value is Day =>
  typeof value === 'string' && value.length === internalDateFormat.length && moment(value, internalDateFormat, true).isValid();

const getDistanceFormat = memoize((locale: string) => new Intl.RelativeTimeFormat(locale, { numeric: 'auto' }));

/** Says in the middle of a sentence when something is due, such as "in 2 hours". A day without time is "today" until it ends. */
export function describeDueDate(due: MomentInput, makeDate = getUniversalMoment()): { text: string; isOverdue: boolean } {
  const date = makeDate(due);
  if (!isDayDate(due)) return { text: date.fromNow(), isOverdue: date.isBefore() };
  const days = date.diff(makeDate().startOf('day'), 'days');
  return { text: getDistanceFormat(date.locale()).format(days, 'day'), isOverdue: days < 0 };
}

/** Returns the day in the time zone of the device. */
export const toDayString = (date: MomentInput): Day => moment(date).local().format(internalDateFormat);

/** Returns the start of the day in UTC. */
const fromDayString = (day: Day): Date => moment.utc(day, internalDateFormat).toDate();

export const toDayDate = (date: MomentInput): Date => fromDayString(toDayString(date));

/** Whether two dates differ, compared by the unit if one is given. Two missing dates are equal. */
export function hasDateChanged(one: MomentInput, other: MomentInput, unit?: unitOfTime.StartOf): boolean {
  // moment interprets undefined as the current time
  const [first, second] = [moment(one ?? null), moment(other ?? null)];
  return (first.isValid() || second.isValid()) && !first.isSame(second, unit);
}

export function isDateBetween({
  date,
  from,
  to,
  unit,
  inclusive = false,
}: {
  date: Moment;
  from: MomentInput;
  to: MomentInput;
  unit?: unitOfTime.StartOf;
  inclusive?: boolean;
}): boolean {
  return date.isBetween(from, to, unit, inclusive ? '[]' : '()');
}

/** Returns the local time as if it were UTC, in which every day has 24 hours. */
function toWallClock(date: Date): number {
  const utc = new Date(
    Date.UTC(
      date.getFullYear(),
      date.getMonth(),
      date.getDate(),
      date.getHours(),
      date.getMinutes(),
      date.getSeconds(),
      date.getMilliseconds(),
    ),
  );
  // `Date.UTC` interprets years below 100 as 1900 to 1999
  return utc.setUTCFullYear(date.getFullYear());
}

const isDateTime = { customCheck: (value: unknown) => moment.isMoment(value) };

/** Returns the number of calendar days from the right date to the left one, regardless of daylight saving time. */
export function differenceInCalendarDays(dateLeft: Moment, dateRight: Moment): number {
  validateParameters({ dateLeft, dateRight }, { dateLeft: { ...isDateTime }, dateRight: { ...isDateTime } });
  const [left, right] = [dateLeft, dateRight].map((date) => toWallClock(date.clone().startOf('day').toDate()));
  return Math.round((left - right) / 86_400_000);
}

/* ------------------------------------------------------------------- texts */

export function getDateFormat(
  type: 'date' | 'time' | 'full',
  { dateFormat, timeFormat }: Pick<UserSettings, 'dateFormat' | 'timeFormat'>,
): string {
  if (type === 'date') return dateFormat ?? dateFormats.MDY_SLASH;
  if (type === 'time') return timeFormat ?? timeFormats.CLOCK_12;
  return `${getDateFormat('date', { dateFormat })} ${getDateFormat('time', { timeFormat })}`;
}

interface DateDisplay {
  startDate: MomentInput;
  endDate?: MomentInput;
  duration?: Duration | null;
  hasTime?: boolean | null;
  /** Omits the day. */
  timeOnly?: boolean;
  timezone?: string | null;
  /** The locale of the date library, used for durations in words. By default that of the user's language. */
  locale?: string;
  userSettings: Pick<UserSettings, 'dateFormat' | 'timeFormat' | 'language'>;
}

/** Formats the date for display. Returns an empty text if there is no start. */
export function getDateDisplayString(display: DateDisplay): string | undefined {
  const { startDate, endDate, duration, hasTime, timeOnly = false, timezone, userSettings } = display;
  const { locale = languages[userSettings.language ?? '']?.momentKey } = display;
  if (!startDate) return undefined;

  const makeDate = getUniversalMoment(timezone);
  const start = makeDate(startDate);
  const format = (type: 'date' | 'time' | 'full') => getDateFormat(type, userSettings);

  let text = ' ';
  if (hasTime) text = start.format(format(timeOnly ? 'time' : 'full'));
  else if (!timeOnly) text = start.format(format('date'));

  if (endDate && (hasTime || !timeOnly)) {
    const end = makeDate(endDate);
    const isOneDay = end.isSame(start, 'day');
    const endFormat = hasTime ? format(timeOnly || isOneDay ? 'time' : 'full') : format('date');
    // calendars store the last day also if it is the first one
    if (hasTime || !isOneDay) text += ` - ${end.format(endFormat)}`;
  } else if (!timeOnly) {
    const pair = splitDurationString(duration);
    if (pair) text += ` - ${inWords(pair, locale)}`;
  }

  text = text.trim();
  return text.charAt(0).toUpperCase() + text.slice(1);
}

/** Moment's keys for each unit: singular and plural. */
const unitsInWords: Partial<Record<string, readonly ['m' | 'h' | 'd' | 'w' | 'M' | 'y', 'mm' | 'hh' | 'dd' | 'ww' | 'MM' | 'yy']>> = {
  minute: ['m', 'mm'],
  hour: ['h', 'hh'],
  day: ['d', 'dd'],
  week: ['w', 'ww'],
  month: ['M', 'MM'],
  year: ['y', 'yy'],
};

/** Keeps the selected unit, because moment would round 90 minutes to 2 hours. */
function inWords([amount, unit]: DurationPair, locale?: string): string {
  const keys = unitsInWords[unit];
  if (!keys || !amount) {
    const length = moment.duration(amount, unit as unitOfTime.DurationConstructor);
    return (locale ? length.locale(locale) : length).humanize();
  }
  const count = Math.abs(amount);
  return moment.localeData(locale).relativeTime(count, true, keys[count === 1 ? 0 : 1], amount > 0);
}

/* ------------------------------------------------------- dates of an entry */

const entryParameters = { listEntry: { type: 'object' }, listElement: { type: 'object' } } as const;
const endDateParameters = {
  listEntry: { type: 'object' },
  listElement: { type: 'object' },
  timezone: { type: ['string', 'undefined', 'null'] },
} as const;

const diffParameters = {
  listEntry: { type: 'object' },
  listElement: { type: 'object' },
  unit: { type: 'string', default: 'ms' },
} as const;

const wholeDayUnits = new Set(['day', 'week', 'month', 'quarter', 'year']);

/** Returns the end of the entry's date. Returns an invalid date if it has no start. The duration takes precedence over the end. */
export function getEndDate(parameters: DateOfEntry & { timezone?: string | null }): Moment {
  const { listEntry, listElement, timezone } = validateParameters(parameters, endDateParameters);
  const { date, endDate, duration, hasTime } = getDateValue({ listEntry, listElement });
  if (!date) return moment.invalid();

  const makeDate = getUniversalMoment(timezone);
  const pair = splitDurationString(duration);
  if (!pair) return makeDate(endDate || date);

  const [amount, unit] = pair;
  const end = makeDate(date).add(amount, unit as unitOfTime.DurationConstructor);
  // the start is already the first of these days
  return amount !== 0 && hasTime !== true && wholeDayUnits.has(unit) ? end.subtract(1, 'day') : end;
}

/** Returns the last moment of the entry's date. A timed entry that ends at midnight does not extend into the next day. */
export function getLastMoment(parameters: DateOfEntry & { timezone?: string | null }): Moment {
  const end = getEndDate(parameters);
  const { date, hasTime } = getDateValue(parameters);
  return hasTime === true && end.isAfter(date) ? end.subtract(1, 'ms') : end;
}

/** Returns the difference between end and start in whole units, or NaN without a start. */
export function getDurationDiff(parameters: DateOfEntry & { unit?: unitOfTime.Diff }): number {
  const { listEntry, listElement, unit } = validateParameters(parameters, diffParameters);
  const start = getUniversalMoment()(getDateValue({ listEntry, listElement }).date);
  return getEndDate({ listEntry, listElement }).diff(start, unit as unitOfTime.Diff);
}

/** Returns the number of calendar days that the entry overlaps, or 0 without a start. */
export function getNumberOfSpanningDays(parameters: DateOfEntry & { timezone?: string | null }): number {
  const { listEntry, listElement, timezone } = validateParameters(parameters, endDateParameters);
  const { date } = getDateValue({ listEntry, listElement });
  if (!date) return 0;

  const start = getUniversalMoment(timezone)(date);
  const last = getLastMoment({ listEntry, listElement, timezone });
  return last.isSame(start, 'day') ? 1 : Math.max(1, last.endOf('day').diff(start.startOf('day'), 'days') + 1);
}

/** Returns the first and the last day that the entry overlaps. */
export function getTimeSpanInDays(
  value: DateOfEntry & { timezone?: string | null },
): { start: Moment; end: Moment } | { start: null; end: null } {
  const { date } = getDateValue(value);
  if (!date) return { start: null, end: null };
  const start = getUniversalMoment(value.timezone)(date).startOf('day');
  return { start, end: start.clone().add(getNumberOfSpanningDays(value) - 1, 'days') };
}

/** Whether the entry has whole days and an explicit end. */
export function isAllDay(parameters: DateOfEntry): boolean {
  const { hasTime, endDate } = getDateValue(validateParameters(parameters, entryParameters));
  return !hasTime && Boolean(endDate);
}

/* ------------------------------------------------------------ dependencies */

export const getDefaultDependencyTag = (): DependencyTag => ({ type: 'sf', lag: '0 day', text: '' });

/** Returns the minimum number of whole days between the two points of a dependency. */
export const getMinDiffForDependencyType = (type: DependencyTag['type']): number => (type === 'ss' || type === 'ff' ? 0 : 1);
