import { v4 as createUuid } from 'uuid';
import { type Moment, moment } from '../../shared/dateTime';
import type { ListElement, ListEntry } from '../../shared/records';
import { getEndDate } from '../../shared/utils/dates/dates';
import { getEntryValue } from '../../shared/utils/entries/entryValue';
import { getEntryKey, isVirtualOccurrence } from '../../shared/utils/entries/occurrences';
import type { CalendarAggregations, CalendarEvent, DateRange, ExternalEvent } from './contracts';
import { dayNumberToString, toDayNumber } from './days';

type EventDates = Pick<CalendarEvent, 'startDate' | 'endDate' | 'startDay' | 'endDay' | 'numberOfSpanningDays'>;
type DateField = Pick<ListElement, 'uuid'>;

function countDays(startDate: Moment, endDate: Moment, hasTime: boolean) {
  const startDay = toDayNumber(startDate);
  // like `getLastMoment`, also for external events
  const lastMoment = hasTime ? endDate.clone().subtract(1, 'ms') : endDate;
  const endDay = Math.max(startDay, toDayNumber(lastMoment));
  return { startDay, endDay, numberOfSpanningDays: endDay - startDay + 1 };
}

/** Parses equal date values once and shares their date objects, since a calendar can hold thousands of all-day events. */
export function makeDateReader() {
  const dates = new Map<number, Moment>();
  const wholeDays = new Map<string, EventDates>();

  function share(date: Moment): Moment {
    const time = date.valueOf();
    // created from the number, because a parsed moment also keeps its parsing details, which take more memory than the date
    const shared = dates.get(time) ?? moment(time);
    dates.set(time, shared);
    return shared;
  }

  function read(listEntry: ListEntry, listElement: DateField): EventDates {
    const startDate = share(moment(getEntryValue(listEntry, listElement, 'date')));
    const endDate = share(getEndDate({ listEntry, listElement }));
    return { startDate, endDate, ...countDays(startDate, endDate, Boolean(getEntryValue(listEntry, listElement, 'hasTime'))) };
  }

  return (listEntry: ListEntry, listElement: DateField): EventDates => {
    if (getEntryValue(listEntry, listElement, 'hasTime')) return read(listEntry, listElement);
    const key = (['date', 'endDate', 'duration'] as const).map((name) => getEntryValue(listEntry, listElement, name)).join();
    const known = wholeDays.get(key) ?? read(listEntry, listElement);
    wholeDays.set(key, known);
    return known;
  };
}

/** Null for an entry without a date. */
export function toCalendarEvent(listEntry: ListEntry, listElement: DateField, readDates = makeDateReader()): CalendarEvent | null {
  if (!getEntryValue(listEntry, listElement, 'date')) return null;
  return {
    key: getEntryKey(listEntry),
    listEntry,
    ...readDates(listEntry, listElement),
    isVirtualOccurrence: isVirtualOccurrence(listEntry),
    isExternal: false,
    hasTime: Boolean(getEntryValue(listEntry, listElement, 'hasTime')),
  };
}

export function externalToCalendarEvent(externalEvent: ExternalEvent): CalendarEvent {
  const { startDate, endDate, hasTime } = externalEvent;
  return {
    key: createUuid(),
    externalEvent,
    startDate,
    endDate,
    ...countDays(startDate, endDate, hasTime),
    isVirtualOccurrence: false,
    isExternal: true,
    hasTime,
  };
}

/** Both ends are inclusive. An event that ends before it starts is never selected. */
export function selectEventsInRange(events: readonly CalendarEvent[], range: DateRange): CalendarEvent[] {
  const [start, end] = [range.start.unix(), range.end.unix()];
  return events.filter(({ startDate, endDate }) => Math.max(startDate.unix(), start) <= Math.min(endDate.unix(), end));
}

/** A mistyped year can make an entry span centuries, so days further than this from the range are not counted. */
const countedDaysAroundRange = 1000;

export function countEventsPerDay(
  allEvents: readonly CalendarEvent[],
  visibleEvents: readonly CalendarEvent[],
  range: DateRange | undefined,
): CalendarAggregations {
  const firstDay = toDayNumber(range?.start ?? moment()) - countedDaysAroundRange;
  const lastDay = toDayNumber(range?.end ?? moment()) + countedDaysAroundRange;
  function count(events: readonly CalendarEvent[]) {
    const counts = new Map<number, number>();
    for (const { startDay, numberOfSpanningDays } of events) {
      const endDay = Math.min(startDay + numberOfSpanningDays - 1, lastDay);
      for (let day = Math.max(startDay, firstDay); day <= endDay; day += 1) counts.set(day, (counts.get(day) ?? 0) + 1);
    }
    return counts;
  }
  const filtered = count(visibleEvents);
  return Object.fromEntries(
    [...count(allEvents)].map(([day, total]) => [dayNumberToString(day), { total, filteredTotal: filtered.get(day) }]),
  );
}
