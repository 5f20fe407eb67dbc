/** Reads dates that were typed, pasted or imported. */
import { moment } from '../../dateTime';
import type { Day } from '../../records';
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
}

const LONGEST = 64;
const yearFirst = /^(\d{4})([./-])(\d{1,2})\2(\d{1,2})$/;
const yearLast = /^(\d{1,2})([./-])(\d{1,2})\2(\d{4}|\d{2})$/;
const timePattern = /^(\d{1,2}):(\d{2})(?::(\d{2})(?:[.,]\d{1,9})?)?(?: ?([ap])\.?m\.?)?(?: ?(z|[+-]\d{2}:?\d{2}))?$/i;

/** Returns year, month and day. */
function splitDay(text: string, order: DateOrder): [number, number, number] | undefined {
  const [, first, , second, third] = yearFirst.exec(text) ?? [];
  if (first) return [Number(first), Number(second), Number(third)];
  const [, start, , middle, end] = yearLast.exec(text) ?? [];
  if (!start || order === 'year') return undefined;
  const year = end.length === 4 ? Number(end) : Number(end) + (Number(end) > 68 ? 1900 : 2000);
  return order === 'day' ? [year, Number(middle), Number(start)] : [year, Number(start), Number(middle)];
}

function splitTime(text: string) {
  const [isTime, hour, minute, second = '0', half, zone] = timePattern.exec(text) ?? [];
  if (!isTime || (half && (Number(hour) < 1 || Number(hour) > 12))) return undefined;
  const hours = half ? (Number(hour) % 12) + (half.toLowerCase() === 'p' ? 12 : 0) : Number(hour);
  return { parts: [hours, Number(minute), Number(second)], zone: zone?.toUpperCase() };
}

function readDate(text: string, { order, timezone }: ReadingOptions) {
  const [dayText = '', ...timeTexts] = text.split(/,?\s|(?<=\d)T/).filter(Boolean);
  const day = splitDay(dayText, order);
  const time = timeTexts.length > 0 ? splitTime(timeTexts.join(' ')) : null;
  if (!day || time === undefined) return undefined;
  const parts = [day[0], day[1] - 1, day[2], ...(time?.parts ?? [])];
  const date = time?.zone ? moment.utc(parts).utcOffset(time.zone, true) : getUniversalMoment(timezone)(parts);
  // the server only stores years with four digits
  if (!date.isValid() || day[0] < 1000) return undefined;
  return { dayText, hasTime: Boolean(time), value: time ? date.toISOString() : date.format('YYYY-MM-DD') };
}

/** Reads a date, or a range as in "2026-03-04 10:00 - 11:30". Returns undefined for any other text. */
export function readWrittenDate(text: string, options: ReadingOptions): WrittenDate | undefined {
  if (text.length > LONGEST) return undefined;
  const [startText, endText, ...rest] = text.split(/\s[-–]\s/);
  const start = readDate(startText, options);
  if (!start || rest.length > 0) return undefined;
  const { dayText, value: date, hasTime } = start;
  if (endText === undefined) return { date, endDate: null, hasTime };
  // an end on the same day is written without a date
  const end = readDate(endText, options) ?? readDate(`${dayText} ${endText.trim()}`, options);
  return end?.hasTime === hasTime ? { date, endDate: end.value, hasTime } : undefined;
}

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

/** Not for ranges, which may end in the next year. */
const withoutYear = /^(\d{1,2})([./])(\d{1,2})\2?(?=$|,?\s)(?!.*\s[-–]\s)/;
export const lacksYear = (text: string) => withoutYear.test(text);

/** At the end of a year, people write dates of the next January and February, but still enter the receipts of the last spring. */
const MONTHS_TO_NEXT_YEAR = 10;

/**
 * Reads a single date as the user writes it. Without a year, it is in the current one, or in the next if that would be long ago. An empty
 * text is no date, and undefined stands for any other text.
 */
export function readDateInput(text: string, dateFormat: string | null | undefined) {
  if (!text) return { date: null, endDate: null, duration: null, hasTime: null };
  const now = moment();
  const readIn = (year: number) => {
    const complete = text.replace(withoutYear, `$1$2$3$2${year}`);
    return readWrittenDate(complete, { order: findDateOrder([complete], dateFormat) });
  };
  const ofThisYear = readIn(now.year());
  const isLongAgo = lacksYear(text) && now.diff(ofThisYear?.date, 'months') >= MONTHS_TO_NEXT_YEAR;
  const date = isLongAgo ? readIn(now.year() + 1) : ofThisYear;
  return date && { ...date, duration: null };
}
