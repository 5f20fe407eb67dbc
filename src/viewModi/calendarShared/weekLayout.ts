/** Computes the layout of a week without hours, for the week planner and the month grid. */
import type { CalendarEvent } from './contracts';

/** The part of an event that lies in one week. Day indices count from the week's first day. */
interface WeekEvent {
  event: CalendarEvent;
  /** Outside 0..6 if the event extends into other weeks. */
  originalStartDayIndex: number;
  originalEndDayIndex: number;
  /** Within 0..6. */
  startDayIndex: number;
  endDayIndex: number;
  startsInCurrentWeek: boolean;
  endsInCurrentWeek: boolean;
}

export interface Bar extends WeekEvent {
  rowIndex: number;
}

interface WeekLayout {
  bars: Bar[];
  /** The number of bar rows in use on each of the seven days. */
  maxRowPerDayIndex: number[];
  /** For each of the seven days, ordered by start time. */
  singleDayEvents: CalendarEvent[][];
}

export const weekDayIndices = [0, 1, 2, 3, 4, 5, 6];

/** Assigns bars to rows, so that no two bars in a row share a day. */
function packBars(events: WeekEvent[]): Bar[] {
  const lastDayOfRows: number[] = [];
  return events
    .sort((one, other) => one.startDayIndex - other.startDayIndex)
    .map((event) => {
      let rowIndex = lastDayOfRows.findIndex((lastDay) => lastDay < event.startDayIndex);
      if (rowIndex === -1) rowIndex = lastDayOfRows.length;
      lastDayOfRows[rowIndex] = event.endDayIndex;
      return { ...event, rowIndex };
    });
}

/** Leaves out events outside the week. `firstDay` is the day number of the week's first day. */
export function layOutWeek(events: readonly CalendarEvent[], firstDay: number): WeekLayout {
  const singleDayEvents = weekDayIndices.map((): CalendarEvent[] => []);
  const multiDayEvents: WeekEvent[] = [];
  for (const event of events) {
    const [start, end] = [event.startDay - firstDay, event.endDay - firstDay];
    if (end < 0 || start > 6) continue;
    if (start === end) {
      singleDayEvents[start].push(event);
      continue;
    }
    multiDayEvents.push({
      event,
      originalStartDayIndex: start,
      originalEndDayIndex: end,
      startDayIndex: Math.max(start, 0),
      endDayIndex: Math.min(end, 6),
      startsInCurrentWeek: start >= 0,
      endsInCurrentWeek: end <= 6,
    });
  }
  for (const day of singleDayEvents) day.sort((one, other) => one.startDate.unix() - other.startDate.unix());

  const bars = packBars(multiDayEvents);
  const maxRowPerDayIndex = weekDayIndices.map(() => 0);
  for (const { startDayIndex, endDayIndex, rowIndex } of bars) {
    for (let day = startDayIndex; day <= endDayIndex; day += 1) maxRowPerDayIndex[day] = Math.max(maxRowPerDayIndex[day], rowIndex + 1);
  }
  return { bars, maxRowPerDayIndex, singleDayEvents };
}
