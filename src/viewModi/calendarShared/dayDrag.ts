/** Drag logic that the week planner and the month grid share. Both move events by whole days. */
import type { CalendarEvent } from './contracts';
import type { Position } from './pointer';

export const dragModes = { move: 'move', expandLeft: 'expandLeft', expandRight: 'expandRight', new: 'new' } as const;
export type DragMode = keyof typeof dragModes;

export interface Box {
  top: number;
  left: number;
  width: number;
  height: number;
}

/** Day indices count from the grid's first day; both ends are inclusive. */
interface DayRange {
  start: number;
  end: number;
}

export interface DayDrag {
  /** True once the pointer has moved far enough, or the long press has fired. */
  active: boolean;
  /** True while the pointer is outside the grid. */
  invalid: boolean;
  dragMode: DragMode;
  originPosition: Position;
  currentPosition: Position;
  originDayIndex: number;
  /** The day under the pointer at the last accepted move. */
  currentDayIndex: number;
  originDays: DayRange;
  /** The days that the event would cover if it were dropped now. */
  currentDays: DayRange;
  /** The dragged event and its card's rectangle in the window; absent in mode "new". */
  calendarEvent?: CalendarEvent;
  overlayLayout?: Box;
}

export function readDragMode(target: Element): DragMode | undefined {
  if (target.closest('[data-is-draggable="false"]')) return undefined;
  const name = target.closest('[data-drag-mode]')?.getAttribute('data-drag-mode');
  return Object.values(dragModes).find((mode) => mode === name);
}

/** Moves the drag to the day under the pointer (-1 for none). An edge cannot be dragged past the opposite edge. */
export function dragToDay<Drag extends DayDrag>(drag: Drag, dayIndex: number): Drag {
  const { dragMode, originDayIndex, originDays } = drag;
  if (dayIndex === -1 || dayIndex === drag.currentDayIndex) return drag;
  const delta = dayIndex - originDayIndex;
  const currentDays =
    dragMode === 'new'
      ? { start: Math.min(originDayIndex, dayIndex), end: Math.max(originDayIndex, dayIndex) }
      : {
          start: originDays.start + (dragMode === 'expandRight' ? 0 : delta),
          end: originDays.end + (dragMode === 'expandLeft' ? 0 : delta),
        };
  return currentDays.start > currentDays.end ? drag : { ...drag, currentDayIndex: dayIndex, currentDays };
}

export const isDayHighlighted = (days: DayRange | null, dayIndex: number): boolean =>
  days !== null && days.start <= dayIndex && dayIndex <= days.end;

export const toPixels = ({ top, left, width, height }: Box) => ({
  top: `${top}px`,
  left: `${left}px`,
  width: `${width}px`,
  height: `${height}px`,
});

/** Returns the position of the pressed card, moved with the pointer. */
export function getMovedOverlayStyle(layout: Box, { originPosition, currentPosition }: DayDrag) {
  const [x, y] = [currentPosition.x - originPosition.x, currentPosition.y - originPosition.y];
  return { ...toPixels(layout), transform: `translate3d(${x}px, ${y}px, 0)` };
}

/** Returns whether the position is on the entries panel while that lists the undated entries. */
export function isOverUndatedEntries({ x, y }: Position): boolean {
  const panel = document.querySelector('[data-calendar-entries-dialog-mode-id="undated"]')?.getBoundingClientRect();
  return panel !== undefined && panel.left <= x && x <= panel.right && panel.top <= y && y <= panel.bottom;
}
