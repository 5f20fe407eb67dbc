import { memoize } from 'lodash-es';
import { moment } from '../../src/shared/dateTime';
import type { ListElement, ListEntry, Stamp } from '../../src/shared/records';
import { getLastMoment } from '../../src/shared/utils/dates/dates';
import { splitDurationString } from '../../src/shared/utils/dates/durations';
import { getUniversalMoment } from '../../src/shared/utils/dates/universalMoment';
import { isLive } from '../../src/shared/utils/views/listData';

export interface Span {
  dateFrom: Stamp;
  dateTo: Stamp;
}

const DAY = 86_400_000;
/** More than the error that time zones can cause in a rough comparison. */
const MARGIN = 2 * DAY;
const MOST_DAYS = 1000;

const keysOf = ({ uuid }: Pick<ListElement, 'uuid'>) =>
  ['date', 'endDate', 'duration', 'hasTime'].map((suffix) => `${uuid}_${suffix}` as keyof ListEntry);

/** Counts days as if every month had 31. That is enough for comparisons, and much faster than parsing a date. */
function toRoughDay(date: string): number {
  const digit = (index: number) => date.charCodeAt(index) - 48;
  const year = digit(0) * 1000 + digit(1) * 100 + digit(2) * 10 + digit(3);
  return (year * 12 + digit(5) * 10 + digit(6)) * 31 + digit(8) * 10 + digit(9);
}
/** Converts a duration to rough days, rounded up generously. */
function toRoughDays(duration: string): number {
  const pair = splitDurationString(duration);
  return pair ? Math.max(0, moment.duration(pair[0], pair[1] as 'day').asDays() * 1.02 + 10) : 0;
}

/**
 * Finds the live entries near a span, in their order. A calendar asks for one month after the other, so the dates of a long list are
 * read once for all of them.
 */
export function makeSpanFinder(listElement: Pick<ListElement, 'uuid'>, entries: readonly ListEntry[]) {
  const [startKey, endKey, durationKey] = keysOf(listElement);
  const dated = entries.filter((entry) => isLive(entry) && entry[startKey]);
  const [firstDays, lastDays] = [new Float64Array(dated.length), new Float64Array(dated.length)];
  const lengthOf = memoize(toRoughDays);
  for (let index = 0; index < dated.length; index++) {
    const entry = dated[index];
    const [start, end, duration] = [entry[startKey], entry[endKey], entry[durationKey]] as [string, string | null, string | null];
    firstDays[index] = toRoughDay(start);
    lastDays[index] = Math.max(toRoughDay(end || start), duration ? firstDays[index] + lengthOf(duration) : 0);
  }
  const roughDayAt = (time: number) => toRoughDay(new Date(Math.min(Math.max(time, Date.UTC(1000)), Date.UTC(9999))).toISOString());

  return ({ dateFrom, dateTo }: Span): readonly ListEntry[] => {
    const [first, last] = [roughDayAt(Date.parse(dateFrom) - MARGIN), roughDayAt(Date.parse(dateTo) + MARGIN)];
    const near: ListEntry[] = [];
    for (let index = 0; index < dated.length; index++) if (firstDays[index] <= last && lastDays[index] >= first) near.push(dated[index]);
    return near;
  };
}

/** The days of a span that an entry with a date touches. Each date is parsed once. */
export function makeDaysReader(listElement: ListElement, { dateFrom, dateTo }: Span, timezone: string | null | undefined) {
  const makeDate = getUniversalMoment(timezone);
  const keys = keysOf(listElement);
  const spanEnd = makeDate(dateTo);

  function computeDays(listEntry: ListEntry): readonly string[] {
    const start = listEntry[keys[0]] as string;
    const last = getLastMoment({ listEntry, listElement, timezone });
    const lastDay = last.isBefore(spanEnd) ? last : spanEnd;
    const days: string[] = [];
    const day = makeDate(start > dateFrom ? start : dateFrom).startOf('day');
    for (; !day.isAfter(lastDay) && days.length < MOST_DAYS; day.add(1, 'day')) days.push(day.format('YYYY-MM-DD'));
    return days;
  }
  return memoize(computeDays, (entry) => keys.map((key) => entry[key]).join());
}
