/** The geometry of the time grid. One pixel is one minute; x counts from the first day of the day sequence. */
import { clamp, groupBy } from 'lodash-es';
import type { CalendarEvent } from '../contracts';
import { getMinuteOfDay, MINUTES_IN_ONE_DAY, toDayNumber } from '../days';
import { transformMultiDayEvents, transformSingleDayEvents } from '../eventLayout';

export const MULTI_DAY_EVENT_HEIGHT = 34;
export const minEventHeight = 30;
const minColumnWidth = 130;
const snappingStep = 15;

/** A place in the all-day area or in the hour area. */
export interface Slot {
  isMultiDayEvent: boolean;
  startX: number;
  endX: number;
  startY: number;
  endY: number;
}

export interface GridEvent extends Slot {
  event: CalendarEvent;
}

export interface Columns {
  columnWidth: number;
  /** The index of the first visible day. */
  currentIndex: number;
  numberOfColumns: number;
}

export function getColumns(viewportWidth: number, dayMode: boolean): Omit<Columns, 'currentIndex'> {
  const numberOfColumns = dayMode ? 1 : clamp(Math.trunc(viewportWidth / minColumnWidth), 1, 7);
  // Rounded to the 1/64 pixels in which browsers lay out. With other widths, the columns would drift over two years of days.
  return { numberOfColumns, columnWidth: Math.floor((64 * viewportWidth) / numberOfColumns) / 64 };
}

/** Rounds toward zero. */
export const snap = (y: number): number => y - (y % snappingStep);

/** Returns the day at `x` pixels from the grid's left edge, or the nearest visible day if the position is outside. */
export const getHoveredIndex = (x: number, { columnWidth, currentIndex, numberOfColumns }: Columns): number =>
  currentIndex + clamp(Math.floor(x / columnWidth), 0, numberOfColumns - 1);

function toGridEvent(event: CalendarEvent, firstDay: number, columnWidth: number): GridEvent {
  const isMultiDayEvent = !event.hasTime || event.numberOfSpanningDays > 1;
  const startX = (event.startDay - firstDay) * columnWidth;
  const startY = isMultiDayEvent ? 0 : getMinuteOfDay(event.startDate);
  const endsAtMidnight = toDayNumber(event.endDate) > event.startDay;
  const endY = isMultiDayEvent ? 0 : endsAtMidnight ? MINUTES_IN_ONE_DAY : getMinuteOfDay(event.endDate);
  return {
    event,
    isMultiDayEvent,
    startX,
    endX: startX + event.numberOfSpanningDays * columnWidth,
    startY,
    endY: Math.max(endY, startY + minEventHeight),
  };
}

/** `firstDay` is the day number of the first day of the sequence. */
export function layOutTimeGrid(events: readonly CalendarEvent[], firstDay: number, columnWidth: number) {
  const gridEvents = events.map((event) => toGridEvent(event, firstDay, columnWidth));
  const timed = gridEvents.filter(({ isMultiDayEvent }) => !isMultiDayEvent);
  return {
    singleDayEvents: Object.values(groupBy(timed, ({ event }) => event.startDay)).flatMap((day) => transformSingleDayEvents(day)),
    multiDayEvents: transformMultiDayEvents(gridEvents.filter(({ isMultiDayEvent }) => isMultiDayEvent)),
  };
}

type TimeGridLayout = ReturnType<typeof layOutTimeGrid>;

/** Returns the number of all-day rows that the visible days need. */
export function countRowsInViewport(
  bars: TimeGridLayout['multiDayEvents'],
  { columnWidth, currentIndex, numberOfColumns }: Columns,
): number {
  const [left, right] = [currentIndex * columnWidth, (currentIndex + numberOfColumns) * columnWidth];
  return bars.reduce((rows, { startX, endX, rowIndex }) => (startX < right && endX > left ? Math.max(rows, rowIndex + 1) : rows), 1);
}

export function getHourLabel(hour: number, timeFormat: string | null | undefined): string {
  if (timeFormat === 'HH:mm') return `${String(hour % 24).padStart(2, '0')}:00`;
  return `${hour % 12 || 12} ${hour < 12 ? 'AM' : 'PM'}`;
}
