import { memoize } from 'lodash-es';
import { moment } from '../../src/shared/dateTime';
import type { ListElement, ListEntry, Stamp } from '../../src/shared/records';
import { getEndDate } from '../../src/shared/utils/dates';
import { splitDurationString } from '../../src/shared/utils/durations';
import { getUniversalMoment } from '../../src/shared/utils/universalMoment';

export interface Span {
  dateFrom: Stamp;
  dateTo: Stamp;
}

const DAY = 86_400_000;
/** More than time zones and the lengths of months can make a rough comparison err by. */
const MARGIN = 5 * DAY;
const MOST_DAYS = 1000;
const none: readonly string[] = [];

/** The days of a span that an entry touches. Parsing a date is slow, so only those near the span are parsed, and each once. */
export function makeDaysReader(listElement: ListElement, { dateFrom, dateTo }: Span, timezone: string | null | undefined) {
  const makeDate = getUniversalMoment(timezone);
  const keyOf = (suffix: string) => `${listElement.uuid}_${suffix}` as keyof ListEntry;
  const [startKey, endKey, durationKey, hasTimeKey] = ['date', 'endDate', 'duration', 'hasTime'].map(keyOf);
  const earliest = Date.parse(dateFrom) - MARGIN;
  const isoOf = (time: number) => new Date(Math.min(Math.max(time, Date.UTC(1000)), Date.UTC(9999))).toISOString();
  const [earliestEnd, latestStart] = [isoOf(earliest), isoOf(Date.parse(dateTo) + MARGIN)];
  const earliestStartFor = memoize((duration: string) => {
    const pair = splitDurationString(duration);
    return pair && isoOf(earliest - Math.max(0, moment.duration(pair[0], pair[1] as 'day').asMilliseconds()));
  });
  const spanEnd = makeDate(dateTo);
  const known = new Map<string, readonly string[]>();

  function computeDays(listEntry: ListEntry, start: string): string[] {
    const end = getEndDate({ listEntry, listElement, timezone });
    const lastDay = end.isBefore(spanEnd) ? end : spanEnd;
    const days: string[] = [];
    const day = makeDate(start > dateFrom ? start : dateFrom).startOf('day');
    for (; !day.isAfter(lastDay) && days.length < MOST_DAYS; day.add(1, 'day')) days.push(day.format('YYYY-MM-DD'));
    return days;
  }

  return (entry: ListEntry): readonly string[] => {
    const start = entry[startKey] as string | null;
    if (!start || start > latestStart) return none;
    const [end, duration] = [entry[endKey], entry[durationKey]] as (string | null)[];
    const earliestStart = duration && earliestStartFor(duration);
    if (earliestStart ? start < earliestStart : (end || start) < earliestEnd) return none;
    const key = [start, end, duration, entry[hasTimeKey]].join();
    if (!known.has(key)) known.set(key, computeDays(entry, start));
    return known.get(key) ?? none;
  };
}
