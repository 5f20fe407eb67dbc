/** Where things lie on the timeline. Days are numbered, so that drawing needs no date objects and clock changes do not matter. */
import { type Moment, moment } from '../../shared/dateTime';
import type { ListElement, ListEntry, Uuid } from '../../shared/records';
import { getTimeSpanInDays } from '../../shared/utils/dates';

export const ROW_HEIGHT = 34;
export const units = ['day', 'week', 'month', 'quarter', 'year'] as const;
export type Unit = (typeof units)[number];
export const daysPerColumn: Record<Unit, number> = { day: 1, week: 7, month: 30, quarter: 90, year: 365 };

/** A day of the local calendar, counted from 1970-01-01. */
export type Day = number;
export const toDay = (date: Moment): Day => Date.UTC(date.year(), date.month(), date.date()) / 86_400_000;
export const fromDay = (day: Day): Moment => moment(new Date(1970, 0, 1 + Math.floor(day)));
export const getIsoWeekday = (day: Day) => ((((day + 3) % 7) + 7) % 7) + 1;

/** Both days belong to it. */
export interface TimeSpan {
  start: Day;
  end: Day;
}

export function getTimeSpan(listEntry: ListEntry, listElement: ListElement | undefined): TimeSpan | undefined {
  const span = listElement && getTimeSpanInDays({ listEntry, listElement });
  return span?.start?.isValid() && span.end.isValid() ? { start: toDay(span.start), end: toDay(span.end) } : undefined;
}

export const joinTimeSpans = (a: TimeSpan | undefined, b: TimeSpan | undefined) =>
  a && b ? { start: Math.min(a.start, b.start), end: Math.max(a.end, b.end) } : (a ?? b);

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

/** `rowIndex` counts the header as row 0. */
export function getStylesForTimeSpan(
  axis: Axis,
  { start, end }: TimeSpan,
  rowIndex: number,
  { minWidth = axis.minTimeSpanWidth, insetY = 3, insetXInDayMode = 10, insetXInWeekMode = 2 } = {},
): Box {
  const insetX = axis.unit === 'day' ? insetXInDayMode : axis.unit === 'week' ? insetXInWeekMode : 0;
  return {
    left: getX(axis, start) + insetX,
    top: ROW_HEIGHT * rowIndex + insetY,
    width: Math.max((end - start + 1) * axis.widthPerDay - 2 * insetX, minWidth),
    height: ROW_HEIGHT - 2 * insetY,
  };
}

export type DragMode = 'both' | 'start-date' | 'end-date';

export interface DndState {
  /** As it was when the drag started. */
  listEntry: ListEntry;
  dragMode: DragMode;
  sourceDurationInDays: number;
  startDateDelta: number;
  endDateDelta: number;
  clientXDelta: number;
}

/** A handle moves outwards with the first pixel, and inwards only after a whole day. A bar keeps at least one day. */
export function getDateDeltas(dragMode: DragMode, days: number, sourceDurationInDays: number) {
  const slack = sourceDurationInDays - 1;
  if (dragMode === 'start-date') return { startDateDelta: Math.min(Math.floor(days), slack) || 0, endDateDelta: 0 };
  if (dragMode === 'end-date') return { startDateDelta: 0, endDateDelta: Math.max(Math.ceil(days), -slack) || 0 };
  return { startDateDelta: Math.round(days) || 0, endDateDelta: Math.round(days) || 0 };
}

/** The dragged bar follows the pointer by pixels. */
export function applyDndStateToTimeSpanStyles(axis: Axis, box: Box, uuid: Uuid, dndState: DndState | null): Box {
  if (dndState?.listEntry.uuid !== uuid) return box;
  const { dragMode, clientXDelta } = dndState;
  if (dragMode === 'both') return { ...box, left: box.left + clientXDelta };
  const width = Math.max(axis.minTimeSpanWidth, box.width + (dragMode === 'end-date' ? clientXDelta : -clientXDelta));
  return { ...box, width, left: dragMode === 'end-date' ? box.left : box.left + box.width - width };
}
