/**
 * Calendar-day arithmetic. A day number counts local days since 1 January 1970 and a minute of the day is wall-clock time, so
 * neither is affected by daylight saving time. Layouts compute with these integers, which is also much faster than with dates.
 */
import type { Moment } from '../../shared/dateTime';
import type { Day } from '../../shared/records';

export const MINUTES_IN_ONE_DAY = 1440;
const millisecondsPerDay = 86_400_000;

/** Rounds the result, because the browser would store each fractional number as a separate object. */
export const toDayNumber = (date: Moment): number =>
  Math.round(new Date(0).setUTCFullYear(date.year(), date.month(), date.date()) / millisecondsPerDay);

/** In the internal date format. */
export const dayNumberToString = (day: number): Day => new Date(day * millisecondsPerDay).toISOString().slice(0, 10);

/** Adds days without changing the time of day. */
export const addDays = (date: Moment, days: number): Moment => date.clone().add(days, 'days');

export const getMinuteOfDay = (date: Moment): number => date.hours() * 60 + date.minutes();

/** Minutes outside 0..1439 lead to a previous or later day. */
export function atMinute(day: Moment, minute: number): Moment {
  const days = Math.floor(minute / MINUTES_IN_ONE_DAY);
  const rest = minute - days * MINUTES_IN_ONE_DAY;
  return addDays(day, days).set({ hour: Math.floor(rest / 60), minute: rest % 60, second: 0, millisecond: 0 });
}

/** Combines the day of one date with the time of another. */
export const withTimeOf = (day: Moment, time: Moment): Moment => atMinute(day, getMinuteOfDay(time)).seconds(time.seconds());

export const isWeekend = (date: Moment): boolean => date.isoWeekday() > 5;
