/** Reads dates that were typed, pasted or imported. */
import { type Moment, type MomentInput, moment } from '../../dateTime';
import type { Day, Duration } from '../../records';
import { toHalfWidth } from '../texts/toHalfWidth';
import { getUniversalMoment } from './universalMoment';

/** Which part of a date comes first. Dates that begin with the year are read in every order. */
export type DateOrder = 'day' | 'month' | 'year';

export interface WrittenDate {
  /** A day, or a timestamp if there is a time. */
  date: Day | string;
  endDate: Day | string | null;
  hasTime: boolean;
}

interface ReadingOptions {
  order: DateOrder;
  timezone?: string | null;
  /** A day without a year is the first one since then. Without this, such a day is no date. */
  since?: Moment;
}

/* ------------------------------------------------------- what a text names */

/** The numbers of a day in the order in which they are written. */
interface NamedDay {
  first: number;
  second: number;
  separator: string;
  year?: number;
  isYearFirst?: boolean;
}

interface NamedTime {
  hour: number;
  minute: number;
  second: number;
  /** "a" or "p" if it is written with a.m. or p.m. */
  half?: string;
  /** Such as "+05:30" or "Z". */
  zone?: string;
}

/** A point in time. At least one part is there. */
interface Named {
  day?: NamedDay;
  time?: NamedTime;
}

const LONGEST = 64;
const yearFirst = /^(\d{4})([./-])(\d{1,2})\2(\d{1,2})$/;
const yearLast = /^(\d{1,2})([./-])(\d{1,2})\2(\d{4}|\d{2})$/;
const withoutYear = /^(\d{1,2})([./])(\d{1,2})\2?$/;
const timePattern =
  /^(\d{1,2}?)(?:([:.]?)(\d{2}))?(?::(\d{2})(?:[.,]\d{1,9})?)?(?: ?(uhr|[h時分]|[ap]\.?m?\.?))?(?: ?(z|[+-]\d{2}:?\d{2}))?$/i;

/** People write the birthdays of the last 80 years with two digits, and the dates of the next 20. */
function completeYear(digits: string): number {
  const latest = moment().year() + 20;
  return digits.length === 4 ? Number(digits) : latest - ((latest - Number(digits)) % 100);
}

function readDay(text: string): NamedDay | undefined {
  const [, year, dash, month, date] = yearFirst.exec(text) ?? [];
  if (year) return { first: Number(month), second: Number(date), separator: dash, year: Number(year), isYearFirst: true };
  const [, first, separator, second, digits] = yearLast.exec(text) ?? withoutYear.exec(text) ?? [];
  return first ? { first: Number(first), second: Number(second), separator, ...(digits && { year: completeYear(digits) }) } : undefined;
}

/** Reads "9:30", "9.30 Uhr" and "2:30 pm". Only where nothing but a time is expected, "930", "9" and "9h" are times too. */
function readTime(text: string, { isExpected = false, isAfterT = false } = {}): NamedTime | undefined {
  const [isTime, hours, separator, minutes = '0', seconds, mark, zone] = timePattern.exec(text) ?? [];
  if (!isTime || !(isExpected || separator === ':' || /uhr|m/i.test(mark ?? ''))) return undefined;
  // without seconds, "10:00-11:30" is a range
  if (zone?.startsWith('-') && !seconds && !isAfterT) return undefined;
  const half = /^[ap]/i.exec(mark ?? '')?.[0].toLowerCase();
  const [hour, minute, second] = [hours, minutes, seconds ?? 0].map(Number);
  // a day ends at 24:00
  if (hour * 60 + minute > 24 * 60 || minute > 59 || second > 59 || (half && (hour < 1 || hour > 12))) return undefined;
  return { hour: half ? (hour % 12) + (half === 'p' ? 12 : 0) : hour, minute, second, half, zone: zone?.toUpperCase() };
}

function readNamed(text: string): Named | undefined {
  const [dayText = '', ...timeTexts] = text.split(/,?\s|(?<=\d)T/).filter(Boolean);
  const timeAlone = readTime([dayText, ...timeTexts].join(' '));
  if (timeAlone) return { time: timeAlone };
  const day = readDay(dayText);
  if (!day || timeTexts.length === 0) return day && { day };
  const time = readTime(timeTexts.join(' '), { isAfterT: /\dT/.test(text) });
  return time && { day, time };
}

/** In "2:00-4:00 pm" both times are in the afternoon, but "11:00-1:00 pm" begins before noon. */
function shareHalf({ day, time }: Named, { time: end }: Named): Named {
  if (!time || !end?.half || time.half || time.hour < 1 || time.hour > 12) return { day, time };
  const hour = (time.hour % 12) + (end.half === 'p' ? 12 : 0);
  const isBeforeEnd = hour * 60 + time.minute < end.hour * 60 + end.minute;
  return { day, time: { ...time, hour: isBeforeEnd ? hour : (hour + 12) % 24 } };
}

/** Matches "27/01/15" where dates begin with the year. With dots, the day comes first everywhere. */
const shortYearFirst = /(?<!\d)(\d\d)([/-])(0?[1-9]|1[0-2])\2(0?[1-9]|[12]\d|3[01])(?!\d)/g;

/** Reads a point in time or a range, whose end is undefined if there is none. */
function readRange(text: string, dateFormat?: string | null): [start: Named, end?: Named] | undefined {
  let plain = toHalfWidth(text).trim();
  if (plain.length > LONGEST) return undefined;
  if (dateFormat?.startsWith('Y')) {
    plain = plain.replace(shortYearFirst, (_, year, dash, month, day) => [completeYear(year), month, day].join(dash));
  }
  const single = readNamed(plain);
  if (single) return [single];
  // dates can contain dashes themselves
  for (const { index, 0: dash } of plain.matchAll(/[-–]/g)) {
    const [start, end] = [plain.slice(0, index), plain.slice(index + dash.length)].map(readNamed);
    if (start && end) return [shareHalf(start, end), end];
  }
  return undefined;
}

/* ---------------------------------------------------------------- its dates */

function toDay({ first, second, year, isYearFirst }: NamedDay, { order, timezone, since }: ReadingOptions): Moment | undefined {
  if (order === 'year' && !isYearFirst) return undefined;
  const [month, date] = order === 'day' && !isYearFirst ? [second, first] : [first, second];
  const years = year === undefined ? (since ? [since.year(), since.year() + 1] : []) : [year];
  return (
    years
      .map((candidate) => getUniversalMoment(timezone)([candidate, month - 1, date]))
      // the server only stores years with four digits
      .find((day) => day.isValid() && day.year() >= 1000 && (year !== undefined || !day.isBefore(since, 'day')))
  );
}

function withTime(day: Moment, { hour, minute, second, zone }: NamedTime): Moment {
  const time = { hour, minute, second };
  return zone ? moment.utc([day.year(), day.month(), day.date()]).set(time).utcOffset(zone, true) : day.clone().set(time);
}

const toStored = (date: Moment, hasTime: boolean) => (hasTime ? date.toISOString() : date.format('YYYY-MM-DD'));

/** Returns the dates of a range that begins with a day. The end is on the same day if it is written without one. */
function toDates([start, end]: [Named, Named?], options: ReadingOptions): WrittenDate | undefined {
  const hasTime = Boolean(start.time);
  if (!start.day || (end && Boolean(end.time) !== hasTime)) return undefined;
  // "28.12. - 3.1.2027" begins in the year before its end
  const endOfYear = options.since && end?.day?.year ? toDay(end.day, options) : undefined;
  const firstDay = toDay(start.day, endOfYear ? { ...options, since: endOfYear.subtract(1, 'year').add(1, 'day') } : options);
  const lastDay = end?.day ? toDay(end.day, options.since ? { ...options, since: firstDay } : options) : firstDay;
  if (!firstDay || !lastDay) return undefined;
  const from = start.time ? withTime(firstDay, start.time) : firstDay;
  const to = end?.time ? withTime(lastDay, end.time) : lastDay;
  // an evening can end after midnight
  if (!end?.day && to.isBefore(from)) to.add(1, 'day');
  return { date: toStored(from, hasTime), endDate: end ? toStored(to, hasTime) : null, hasTime };
}

/** Reads a date, or a range as in "2026-03-04 10:00 - 11:30". Returns undefined for any other text. */
export function readWrittenDate(text: string, options: ReadingOptions): WrittenDate | undefined {
  const named = readRange(text);
  return named && toDates(named, options);
}

/* ----------------------------------------------------- the order of day and month */

const dayAndMonth = /(?<![\d./-])(\d{1,2})([./-])(\d{1,2})\2(?:\d{4}|\d{2})(?!\d)/g;

/**
 * Returns the order of day and month that holds for a whole column of dates: that of the dates which are only valid in one order,
 * such as 13/03/2026, or else the user's own. Dates with dots begin with the day.
 */
export function findDateOrder(texts: Iterable<string>, dateFormat: string | null | undefined): 'day' | 'month' {
  let balance = 0;
  let hasDots = false;
  for (const text of texts) {
    for (const [, first, separator, second] of text.matchAll(dayAndMonth)) {
      hasDots ||= separator === '.';
      balance += Number(Number(first) > 12) - Number(Number(second) > 12);
    }
  }
  if (balance !== 0) return balance > 0 ? 'day' : 'month';
  return hasDots || dateFormat?.startsWith('D') ? 'day' : 'month';
}

/* ------------------------------------------------------------ what users type */

/** The stored value of a date field. */
interface DateValue {
  date: Day | string | null;
  endDate?: Day | string | null;
  duration?: Duration | null;
  hasTime?: boolean | null;
}

const noDate = { date: null, endDate: null, duration: null, hasTime: null };

/**
 * Returns the first day that a text without a year can mean, if it replaces this value. A new date is of this year, or of the next if that
 * was more than three months ago. In January and February, people still enter the receipts of December.
 */
export function findFirstMeant(value?: MomentInput): Moment {
  const threeMonthsAgo = moment(value ?? undefined).subtract(3, 'months');
  if (value) return threeMonthsAgo;
  const startOfYear = moment().startOf('year');
  return moment.max(threeMonthsAgo, moment().month() < 2 ? startOfYear.subtract(1, 'month') : startOfYear);
}

const orderOf = (named: readonly (Named | undefined)[], dateFormat: string | null | undefined) =>
  findDateOrder(
    named.flatMap((part) => (part?.day && !part.day.isYearFirst ? [part.day.first, part.day.second, 2000].join(part.day.separator) : [])),
    dateFormat,
  );

/** Reads a whole date or range as the user writes it. An empty text is no date, and undefined stands for any other text. */
export function readDateInput(text: string, dateFormat: string | null | undefined, since = findFirstMeant()) {
  if (!text) return noDate;
  const named = readRange(text, dateFormat);
  const date = named && toDates(named, { order: orderOf(named, dateFormat), since });
  return date && (!date.endDate || !moment(date.endDate).isBefore(date.date)) ? { ...date, duration: null } : undefined;
}

/** There are no dates after the year 9999, so its last day stands for an open end. Moving that changes nothing. */
export const limitDate = (date: Moment): Moment => moment.min(date, moment('9999-12-31'));

/** Returns the end of something that is moved to another start. On the clock it stays as long, also if a day has 23 or 25 hours. */
export function moveEnd(end: Moment, former: Moment, start: Moment): Moment {
  const days = Math.round(start.clone().startOf('day').diff(former.clone().startOf('day'), 'days', true));
  const minutesOf = (date: Moment) => date.hour() * 60 + date.minute();
  const moved = end.clone().add(days, 'days');
  return limitDate(moved.add(minutesOf(start) - minutesOf(former), 'minutes'));
}

const toNamedDay = (date: Moment): NamedDay => ({
  first: date.month() + 1,
  second: date.date(),
  separator: '-',
  year: date.year(),
  isYearFirst: true,
});
const toNamedTime = (date: Moment): NamedTime => ({ hour: date.hour(), minute: date.minute(), second: date.second() });

/**
 * Reads what is typed over a date. What the text does not name stays as it is: a day moves the entry to that day and keeps its time and
 * length, "14:00" moves it within its day, and "14:00-16:00" sets its start and end.
 */
export function readTypedDate(text: string, dateFormat: string | null | undefined, value: DateValue) {
  const named = readRange(text, dateFormat);
  if (!named || !value.date) return readDateInput(text, dateFormat);
  const [start, end] = named;
  const former = moment(value.date);
  const formerEnd = value.endDate ? moment(value.endDate) : null;
  const fill = ({ day, time }: Named, date: Moment): Named => ({ day, time: time ?? (value.hasTime ? toNamedTime(date) : undefined) });
  const filled: [Named, Named?] = [{ ...fill(start, former), day: start.day ?? toNamedDay(former) }];
  if (end && Boolean(end.time) !== Boolean(start.time)) return undefined;
  if (end) filled.push(fill(end, formerEnd ?? former));
  const date = toDates(filled, { order: orderOf(named, dateFormat), since: findFirstMeant(former) });
  if (!date || (date.endDate && moment(date.endDate).isBefore(date.date))) return undefined;
  if (end) return { ...date, duration: null };
  const movedEnd = formerEnd && moveEnd(formerEnd, former, moment(date.date));
  // calendars store the end of a whole day on the same day
  const hasEnd = movedEnd && !movedEnd.isSame(date.date);
  return { ...date, endDate: hasEnd ? toStored(movedEnd, date.hasTime) : null, duration: value.duration ?? null };
}

/** Reads a time where nothing else is expected, such as "9", "930", "14h30", "14 30" or "2:30 pm". */
export function readTimeInput(text: string): Moment | undefined {
  const plain = toHalfWidth(text).trim();
  const time = readTime(plain.replace(/^(\d{1,2})(?: ?(?:[,h時]|uhr) ?| )(?=\d\d)/i, '$1:'), { isExpected: true });
  return time && !time.zone ? moment({ hour: time.hour % 24, minute: time.minute }) : undefined;
}
