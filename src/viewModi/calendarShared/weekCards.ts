/** Shared by the week planner and the month grid to draw the layout of a week. */
import type { CalendarEvent } from './contracts';
import { dragModes, toPixels } from './dayDrag';
import type { PlacedEvent } from './eventCards';
import type { Bar } from './weekLayout';

/** The height of a bar, and of a row of bars. */
export const rowHeight = 30;

const allDragModes = { body: dragModes.move, left: dragModes.expandLeft, right: dragModes.expandRight };

/** Returns the drag handles of a bar. An edge in another week has none. */
export const getDragModes = (startsInCurrentWeek: boolean, endsInCurrentWeek: boolean): PlacedEvent['dragModes'] => ({
  body: dragModes.move,
  left: startsInCurrentWeek ? dragModes.expandLeft : undefined,
  right: endsInCurrentWeek ? dragModes.expandRight : undefined,
});

export const placeInDay = (event: CalendarEvent, shape: PlacedEvent['shape']): PlacedEvent => ({ event, shape, dragModes: allDragModes });

export const placeBar = (bar: Bar, columnWidth: number, firstRowOffset: number): PlacedEvent => ({
  event: bar.event,
  shape: 'line',
  dragModes: getDragModes(bar.startsInCurrentWeek, bar.endsInCurrentWeek),
  time: bar.startsInCurrentWeek ? undefined : null,
  style: toPixels({
    top: firstRowOffset + bar.rowIndex * rowHeight,
    left: bar.startDayIndex * columnWidth,
    width: (bar.endDayIndex - bar.startDayIndex + 1) * columnWidth,
    height: rowHeight,
  }),
});
