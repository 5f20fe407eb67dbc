/** Computes where the overlay of a drag in the time grid goes, and what its drop writes. */
import { isEqual } from 'lodash-es';
import type { Moment } from '../../../shared/dateTime';
import { type DateChanges, getDayDropChanges, moveByDays, type ScheduledDate } from '../dateWrites';
import { addDays, atMinute, MINUTES_IN_ONE_DAY } from '../days';
import { minEventHeight, type Slot } from './geometry';

export const DRAG_MODES = { move: 0, expandDown: 1, expandUp: 2, expandLeft: 3, expandRight: 4, newEvent: 5 } as const;
export const EVENT_TYPES = { multiDay: 0, singleDay: 1 } as const;

export type TimeGridDragMode = (typeof DRAG_MODES)[keyof typeof DRAG_MODES];

/** The pointer position in the coordinates of the grid. */
export interface GridPointer {
  /** Relative to the hour area's content; `y` is snapped. */
  x: number;
  y: number;
  dayIndex: number;
  /** The area under the pointer. */
  eventType?: (typeof EVENT_TYPES)[keyof typeof EVENT_TYPES];
}

export interface TimeGridDrag {
  dragMode: TimeGridDragMode;
  /** The dragged event as it was at the press. */
  draggedEvent: Slot;
  origin: GridPointer;
  current: GridPointer;
}

const resizeThreshold = 15;
/** Minutes that an all-day event gets when it is dropped into the hour area. */
const defaultLength = 60;

export const makeNewSlot = ({ y, dayIndex, eventType }: GridPointer, columnWidth: number): Slot => ({
  isMultiDayEvent: eventType === EVENT_TYPES.multiDay,
  startX: dayIndex * columnWidth,
  endX: (dayIndex + 1) * columnWidth,
  startY: y,
  endY: y + minEventHeight,
});

function moveOverlay(overlay: Slot, { draggedEvent: dragged, origin, current }: TimeGridDrag, columnWidth: number): Slot {
  const { eventType, dayIndex } = current;
  const isMultiDayEvent = eventType === undefined ? overlay.isMultiDayEvent : eventType === EVENT_TYPES.multiDay;
  if (isMultiDayEvent) {
    const shift = (dayIndex - origin.dayIndex) * columnWidth;
    return { ...overlay, isMultiDayEvent, startX: dragged.startX + shift, endX: dragged.endX + shift };
  }
  const inColumn = { ...overlay, isMultiDayEvent, startX: dayIndex * columnWidth, endX: (dayIndex + 1) * columnWidth };
  if (eventType === undefined) return inColumn;
  if (dragged.isMultiDayEvent) return { ...inColumn, startY: current.y, endY: current.y + defaultLength };
  return { ...inColumn, startY: dragged.startY + current.y - origin.y, endY: dragged.endY + current.y - origin.y };
}

/** Returns the overlay after the pointer has moved. An edge that gets too close to the opposite one keeps its last position. */
export function updateOverlay(overlay: Slot, drag: TimeGridDrag, columnWidth: number): Slot {
  const { y, dayIndex } = drag.current;
  const [top, bottom] = [Math.max(y, 0), Math.min(y, MINUTES_IN_ONE_DAY)];
  const [left, right] = [dayIndex * columnWidth, (dayIndex + 1) * columnWidth];
  switch (drag.dragMode) {
    case DRAG_MODES.move:
      return moveOverlay(overlay, drag, columnWidth);
    case DRAG_MODES.expandUp:
      return overlay.endY - y > resizeThreshold ? { ...overlay, startY: top } : overlay;
    case DRAG_MODES.expandDown:
      return y - overlay.startY > resizeThreshold ? { ...overlay, endY: bottom } : overlay;
    case DRAG_MODES.expandLeft:
      return left < overlay.endX ? { ...overlay, startX: left } : overlay;
    case DRAG_MODES.expandRight:
      return overlay.startX < right ? { ...overlay, endX: right } : overlay;
    case DRAG_MODES.newEvent: {
      if (overlay.isMultiDayEvent) return { ...overlay, startX: left, endX: right };
      const pressY = drag.draggedEvent.startY;
      if (y <= pressY - minEventHeight) return { ...overlay, startY: top, endY: pressY };
      return y >= pressY + minEventHeight ? { ...overlay, startY: pressY, endY: bottom } : overlay;
    }
  }
}

/** The day sequence: its first day at 00:00, and the pixels per day. */
export interface DaySequence {
  firstDate: Moment;
  columnWidth: number;
}

const getFirstDay = ({ startX }: Slot, { firstDate, columnWidth }: DaySequence) => addDays(firstDate, Math.round(startX / columnWidth));

function moveIntoHours(stored: ScheduledDate, overlay: Slot, days: DaySequence): DateChanges {
  const date = atMinute(getFirstDay(overlay, days), overlay.startY);
  if (!stored.end && !stored.hasDuration) return { date, hasTime: true };
  // use the real length and not the overlay's, since short events are drawn taller than they are
  const milliseconds = stored.hasTime ? stored.effectiveEnd.diff(stored.start) : defaultLength * 60_000;
  return { date, endDate: date.clone().add(milliseconds), hasTime: true, ...(stored.hasDuration && { duration: null }) };
}

function moveIntoAllDayArea(stored: ScheduledDate, { draggedEvent, origin, current }: TimeGridDrag): DateChanges {
  const moved = moveByDays(stored, current.dayIndex - origin.dayIndex);
  // an event of a few hours takes one whole day
  return draggedEvent.isMultiDayEvent ? moved : { date: moved.date, endDate: null, duration: null, hasTime: false };
}

/** Returns the changes for dropping an existing event, or null if it has not moved. */
export function getDropChanges(stored: ScheduledDate, drag: TimeGridDrag, overlay: Slot, days: DaySequence): DateChanges | null {
  const { draggedEvent: dragged } = drag;
  const place = ({ isMultiDayEvent, startX, endX, startY, endY }: Slot) => (isMultiDayEvent ? [startX, endX] : [startX, startY, endY]);
  if (isEqual(place(overlay), place(dragged))) return null;

  const end = stored.hasDuration ? null : stored.end;
  const dropDuration = stored.hasDuration ? { duration: null } : {};
  switch (drag.dragMode) {
    case DRAG_MODES.move:
      return overlay.isMultiDayEvent ? moveIntoAllDayArea(stored, drag) : moveIntoHours(stored, overlay, days);
    case DRAG_MODES.expandDown:
      return { endDate: atMinute(stored.start, overlay.endY), ...dropDuration };
    case DRAG_MODES.expandUp: {
      const endDate = stored.hasDuration ? stored.effectiveEnd : atMinute(stored.start, overlay.endY);
      return { date: atMinute(stored.start, overlay.startY), ...(!end && { endDate }), ...dropDuration };
    }
    case DRAG_MODES.expandRight:
      return getDayDropChanges(stored, 'expandRight', Math.round((overlay.endX - dragged.endX) / days.columnWidth));
    case DRAG_MODES.expandLeft:
      return getDayDropChanges(stored, 'expandLeft', Math.round((overlay.startX - dragged.startX) / days.columnWidth));
    default:
      return null;
  }
}

/** Returns the dates that a slot represents. */
export function getSlotDates(slot: Slot, days: DaySequence): { date: Moment; endDate: Moment; hasTime: boolean } {
  const day = getFirstDay(slot, days);
  if (slot.isMultiDayEvent) return { date: day, endDate: day.clone(), hasTime: false };
  return { date: atMinute(day, slot.startY), endDate: atMinute(day, slot.endY), hasTime: true };
}
