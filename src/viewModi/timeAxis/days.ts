/** Computes positions on the timeline. Days are numbers, so that drawing needs no date objects and ignores daylight saving time. */
import { type Moment, moment } from '../../shared/dateTime';
import type { ListElement, ListEntry } from '../../shared/records';
import { getTimeSpanInDays } from '../../shared/utils/dates/dates';
import { entryValueKey } from '../../shared/utils/entries/entryValue';

export const units = ['day', 'week', 'month', 'quarter', 'year'] as const;
export type Unit = (typeof units)[number];
export const daysPerColumn: Record<Unit, number> = { day: 1, week: 7, month: 30, quarter: 90, year: 365 };

/** A day of the local calendar, counted from 1970-01-01. */
export type Day = number;
export const toDay = (date: Moment): Day => Date.UTC(date.year(), date.month(), date.date()) / 86_400_000;
export const fromDay = (day: Day): Moment => moment(new Date(1970, 0, 1 + Math.floor(day)));
export const getIsoWeekday = (day: Day) => ((((day + 3) % 7) + 7) % 7) + 1;

/** Both days are inclusive. */
export interface TimeSpan {
  start: Day;
  end: Day;
}

/** Returns the keys of the entry values that `getTimeSpan` reads. */
export const getTimeSpanKeys = (listElement: ListElement): string[] =>
  (['date', 'endDate', 'hasTime', 'duration'] as const).map((part) => entryValueKey(listElement, part));

export function getTimeSpan(listEntry: ListEntry, listElement: ListElement | undefined): TimeSpan | undefined {
  const span = listElement && getTimeSpanInDays({ listEntry, listElement });
  return span?.start?.isValid() && span.end.isValid() ? { start: toDay(span.start), end: toDay(span.end) } : undefined;
}

/**
 * Caches results that only depend on an entry's date and not on its field. Thousands of entries share a few hundred dates, and each
 * date takes several date objects to read.
 */
export function memoizePerDate<Result>(read: (entry: ListEntry, listElement: ListElement) => Result) {
  const results = new Map<string, Result>();
  return function makeReader(listElement: ListElement) {
    const keys = getTimeSpanKeys(listElement);
    return (entry: ListEntry): Result => {
      const value = keys.map((key) => Reflect.get(entry, key)).join();
      if (!results.has(value)) results.set(value, read(entry, listElement));
      return results.get(value) as Result;
    };
  };
}

export interface Axis {
  unit: Unit;
  startOfTimeline: Day;
  columnWidth: number;
  widthPerDay: number;
  minTimeSpanWidth: number;
}

export const getX = (axis: Axis, day: Day) => (day - axis.startOfTimeline) * axis.widthPerDay;

export interface Box {
  left: number;
  top: number;
  width: number;
  height: number;
}
