import { moment } from '../../dateTime';
import type { Duration } from '../../records';

/** The number and the singular name of the unit. */
export type DurationPair = [amount: number, unit: string];

// The names of each unit that moment accepts. Names are first searched case-sensitively, so "M" is a month, "m" a minute and "D" the day of
// a month.
const words = {
  millisecond: 'millisecond milliseconds ms',
  second: 'second seconds s',
  minute: 'minute minutes m',
  hour: 'hour hours h',
  day: 'day days d',
  week: 'week weeks w',
  month: 'month months M',
  quarter: 'quarter quarters Q',
  year: 'year years y',
  date: 'date dates D',
  dayOfYear: 'dayofyear dayofyears DDD',
  weekday: 'weekday weekdays e',
  isoWeekday: 'isoweekday isoweekdays E',
  isoWeek: 'isoweek isoweeks W',
  weekYear: 'weekyear weekyears gg',
  isoWeekYear: 'isoweekyear isoweekyears GG',
};
const unitByWord = new Map(Object.entries(words).flatMap(([unit, list]) => list.split(' ').map((word) => [word, unit] as const)));
const findUnit = (word: string) => unitByWord.get(word) ?? unitByWord.get(word.toLowerCase());

/** Converts "-2 weeks" to [-2, "week"]. Returns null if the text is no duration. Only supports whole numbers. */
export function splitDurationString(text: string | null | undefined): DurationPair | null {
  const match = /(?<![\s-])([\s-]*)(\d+)\s*(\w+)/.exec(text ?? '');
  const unit = match && findUnit(match[3]);
  if (!unit) return null;
  const amount = Number(match[2]);
  const isNegative = match[1].replace(/\s/g, '').length % 2 === 1;
  return [isNegative && amount !== 0 ? -amount : amount, unit];
}

/** Converts the text to the format of the server, for example "3 day". Returns an empty text if it is no duration. */
export function normalizeDurationString(text: string | null | undefined): Duration {
  return splitDurationString(text)?.join(' ') ?? '';
}

export function getPartOfDurationString(text: string, part: 'number' | 'unit'): string {
  if (part !== 'number' && part !== 'unit') return text;
  const pair = splitDurationString(text);
  return pair ? String(pair[part === 'number' ? 0 : 1]) : '';
}

const DAY = 24 * 60;
// exact lengths, because moment rounds a month to whole days
const minutesPer: Record<string, number> = {
  millisecond: 1 / 60_000,
  second: 1 / 60,
  minute: 1,
  hour: 60,
  day: DAY,
  week: 7 * DAY,
  month: 30.436875 * DAY,
  quarter: 3 * 30.436875 * DAY,
  year: 12 * 30.436875 * DAY,
};

/** Formats the duration in the largest unit that gives a whole number. */
export function formatDuration(amount: number, unit: string): Duration {
  const minutes = amount * minutesPer[findUnit(unit) ?? ''];
  if (!Number.isFinite(minutes) || Math.round(minutes) === 0) return '0 minute';
  // compare with rounding errors in mind
  const whole = ['year', 'week', 'day', 'hour'].find((larger) => Number.isInteger(roundNoise(minutes / minutesPer[larger])));
  return `${Math.round(minutes / minutesPer[whole ?? 'minute'])} ${whole ?? 'minute'}`;
}

const roundNoise = (value: number) => Math.round(value * 1e9) / 1e9;

/** Returns the first date minus the second. */
export function getOffsetBetweenDates(date: moment.MomentInput, anchor: moment.MomentInput): Duration {
  return formatDuration(moment.utc(date).diff(anchor, 'minutes'), 'minutes');
}
