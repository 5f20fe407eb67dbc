/** Computes the positions of bars on the timeline. */
import type { ListEntry, Uuid } from '../../shared/records';
import { type Axis, type Box, getX, type TimeSpan } from '../timeAxis/days';

export const ROW_HEIGHT = 34;

export const joinTimeSpans = (a: TimeSpan | undefined, b: TimeSpan | undefined) =>
  a && b ? { start: Math.min(a.start, b.start), end: Math.max(a.end, b.end) } : (a ?? b);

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
  /** The entry as it was when the drag started. */
  listEntry: ListEntry;
  dragMode: DragMode;
  sourceDurationInDays: number;
  startDateDelta: number;
  endDateDelta: number;
  clientXDelta: number;
}

/** A handle moves outwards from the first pixel, but inwards only after a whole day. A bar keeps at least one day. */
export function getDateDeltas(dragMode: DragMode, days: number, sourceDurationInDays: number) {
  const slack = sourceDurationInDays - 1;
  if (dragMode === 'start-date') return { startDateDelta: Math.min(Math.floor(days), slack) || 0, endDateDelta: 0 };
  if (dragMode === 'end-date') return { startDateDelta: 0, endDateDelta: Math.max(Math.ceil(days), -slack) || 0 };
  return { startDateDelta: Math.round(days) || 0, endDateDelta: Math.round(days) || 0 };
}

/** Moves the dragged bar with the pointer, pixel by pixel. */
export function applyDndStateToTimeSpanStyles(axis: Axis, box: Box, uuid: Uuid, dndState: DndState | null): Box {
  if (dndState?.listEntry.uuid !== uuid) return box;
  const { dragMode, clientXDelta } = dndState;
  if (dragMode === 'both') return { ...box, left: box.left + clientXDelta };
  const width = Math.max(axis.minTimeSpanWidth, box.width + (dragMode === 'end-date' ? clientXDelta : -clientXDelta));
  return { ...box, width, left: dragMode === 'end-date' ? box.left : box.left + box.width - width };
}
