/*
 * Turns presses on the month grid into drags that create, move, stretch or unschedule entries. A
 * press stores an inactive drag in state$; once the pointer has moved far enough, each move
 * replaces it with a copy that holds the new position and days. Releasing an active drag hands it
 * to drop, which writes through the grid context. Days are counted from the first displayed day,
 * so dividing by 7 gives the week row. Near the upper or lower edge a timer scrolls the grid and
 * updates the same state.
 */
import { ObservableValue } from '../../../binding/observableValue';
import type { Moment } from '../../../shared/dateTime';
import type { CalendarEvent } from '../contracts';
import { getDayDropChanges } from '../dateWrites';
import { type Box, type DayDrag, dragToDay, isOverUndatedEntries, readDragMode } from '../dayDrag';
import { addDays, toDayNumber } from '../days';
import type { GridContext } from '../gridContext';
import {
  followPress,
  getPosition,
  hasMoved,
  isInside,
  isPrimaryPress,
  listenToPresses,
  makeAutoScroll,
  type PointerInput,
  type Position,
} from '../pointer';
import { rowHeight } from '../weekCards';

export const weekDayHeaderHeight = 30;

export interface MonthDrag extends DayDrag {
  /** Pixels from the top of the pressed card's week row to the card. */
  originEventTopPosition: number;
  /** The pointer's distance from the left edge of the first column. */
  contentX: number;
}

/**
 * What the gestures need from the month screen. Positions and scrolling go through these
 * functions, so this code does not need to know which weeks are built.
 */
interface Month {
  grid: GridContext;
  getDisplayRangeStart(): Moment;
  /** Returns -1 outside of all days. */
  getDayIndexForPosition(position: Position): number;
  scrollBy(pixels: number): void;
  findEvent(key: string | undefined): CalendarEvent | undefined;
}

/**
 * Keeps a bar visible when its edge is dragged onto or past the opposite edge.
 */
const minPreviewWidth = 20;
const autoScrollStep = 10;
const autoScrollInterval = 10;
/** The distance from the window's edge at which the grid starts to scroll. If it ends there, the pointer cannot leave it. */
const windowEdge = 25;

/**
 * Rounding down matters for events that start before the displayed range: day -3 belongs to week
 * -1, not to week 0.
 */
const getWeekIndex = (dayIndex: number) => Math.floor(dayIndex / 7);

/** Returns the preview bar of an edge drag in one week row, or null if the event does not reach that row. */
export function getEdgePreview(drag: MonthDrag, weekIndex: number, columnWidth: number): Box | null {
  const { dragMode, currentDays, originDays, contentX } = drag;
  const [firstWeek, lastWeek] = [getWeekIndex(currentDays.start), getWeekIndex(currentDays.end)];
  if ((dragMode !== 'expandLeft' && dragMode !== 'expandRight') || weekIndex < firstWeek || weekIndex > lastWeek) return null;

  const startPixel = (currentDays.start - 7 * firstWeek) * columnWidth;
  const endPixel = (currentDays.end - 7 * lastWeek + 1) * columnWidth;
  // The dragged edge follows the pointer while the other stays on a day border. With columns of
  // 100, days 2 to 8 start at 200 in their first row and end at 200 in their last.
  const [leftEdge, rightEdge] = dragMode === 'expandLeft' ? [Math.max(contentX, 0), endPixel] : [startPixel, contentX];
  // Rows between the first and the last week are filled over their whole width.
  const startX = weekIndex === firstWeek ? leftEdge : 0;
  const endX = weekIndex === lastWeek ? rightEdge : 7 * columnWidth;
  // In rows the event already occupied, the bar stays level with the pressed card. In the others
  // it sits right below the weekday header.
  const isOriginRow = getWeekIndex(originDays.start) <= weekIndex && weekIndex <= getWeekIndex(originDays.end);
  const vertical = { top: isOriginRow ? drag.originEventTopPosition : weekDayHeaderHeight, height: rowHeight };
  // Only a bar within a single row has a minimum width. Stretching the left edge to 395 when the
  // end is at 400 gives left 380 and width 20, so the bar does not stick out past its end.
  return firstWeek === lastWeek
    ? { ...vertical, left: Math.min(startX, endPixel - minPreviewWidth), width: Math.max(endX - startX, minPreviewWidth) }
    : { ...vertical, left: startX, width: Math.max(endX - startX, 0) };
}

export function makeMonthGestures({ grid, getDisplayRangeStart, getDayIndexForPosition, scrollBy, findEvent }: Month) {
  const state$ = ObservableValue<MonthDrag>();
  const reset = () => state$.setValue(undefined);

  // Starts the write or dialog that fits the drag, and returns undefined if there is nothing to
  // do.
  function drop(drag: MonthDrag, position: Position): Promise<void> | undefined {
    const { dragMode, calendarEvent, currentDays } = drag;
    const dayOf = (index: number) => addDays(getDisplayRangeStart(), index);
    // Outside the grid only one drop counts: moving an event that has a list entry onto the
    // undated entries. A new or stretched event is dropped without effect there.
    if (drag.invalid) {
      const entry = dragMode === 'move' && isOverUndatedEntries(position) && calendarEvent?.listEntry;
      return entry ? grid.unscheduleListEntry(entry) : undefined;
    }
    if (dragMode === 'new')
      return grid.createNewListEntry({ date: dayOf(currentDays.start), endDate: dayOf(currentDays.end), preselectList: true });
    // The shift is measured from the pressed day, not from the event's start. Grabbing the middle
    // of a long event on day 9 and dropping it on day 11 moves it by 2, and a shift of 0 writes
    // nothing.
    const delta = drag.currentDayIndex - drag.originDayIndex;
    if (!calendarEvent || delta === 0) return undefined;
    return grid.updateEvent(calendarEvent, (stored) => getDayDropChanges(stored, dragMode, delta));
  }

  /** Finds the event or day that a press starts to drag. Undefined if it starts no drag. */
  function grab(target: Element, dragMode: MonthDrag['dragMode'], dayIndex: number) {
    if (dayIndex === -1) return undefined;
    if (dragMode === 'new')
      return grid.mayCreate$.getValue() ? { originDays: { start: dayIndex, end: dayIndex }, originEventTopPosition: 0 } : undefined;
    const card = target.closest<HTMLElement>('[data-event-key]');
    const week = target.closest('.tavrin-calendar-month__week');
    const calendarEvent = card && findEvent(card.dataset.eventKey);
    if (!calendarEvent || !week) return undefined;
    // Makes the event's absolute day numbers relative to the displayed range, like the indexes
    // from getDayIndexForPosition.
    const firstDay = toDayNumber(getDisplayRangeStart());
    const { top, left, width, height } = card.getBoundingClientRect();
    return {
      calendarEvent,
      originDays: { start: calendarEvent.startDay - firstDay, end: calendarEvent.endDay - firstDay },
      originEventTopPosition: top - week.getBoundingClientRect().top,
      overlayLayout: { top, left, width, height },
    };
  }

  /** Returns a function that detaches the gestures. */
  function attach(container: HTMLElement) {
    const autoScroll = makeAutoScroll();
    // Does nothing at first, so endPress can be called before any press was followed.
    let stopFollowing = () => {};

    function endPress() {
      stopFollowing();
      autoScroll.stop();
    }

    function onPress(event: PointerInput, target: Element) {
      if (!isPrimaryPress(event)) return;
      const position = getPosition(event);
      const dayIndex = getDayIndexForPosition(position);
      const dragMode = readDragMode(target);
      const grabbed = dragMode && grab(target, dragMode, dayIndex);
      if (!grabbed) return;
      // Stops whatever an earlier press left running before its state is replaced.
      endPress();
      state$.setValue({
        ...grabbed,
        dragMode,
        active: false,
        invalid: false,
        originPosition: position,
        currentPosition: position,
        originDayIndex: dayIndex,
        currentDayIndex: dayIndex,
        currentDays: grabbed.originDays,
        contentX: 0,
      });
      stopFollowing = followPress(target, { move: onMove, release: (release) => void onRelease(release), cancel: onCancel });
    }

    function onMove(event: PointerInput) {
      const drag = state$.getValue();
      const position = getPosition(event);
      // The distance only matters until the drag is active; after that, returning to the origin
      // still updates it.
      if (!drag || (!drag.active && !hasMoved(drag.originPosition, position))) return;

      const box = container.getBoundingClientRect();
      // The lower limit is whichever comes first: with the box ending at 900 in a window 800 high,
      // scrolling starts below 775.
      const isBelow = position.y > Math.min(box.bottom, window.innerHeight - windowEdge);
      const step = position.y < box.top ? -autoScrollStep : isBelow ? autoScrollStep : 0;
      // auto-scroll keeps a running interval, so it must stop before it can change direction
      autoScroll.stop();
      if (step) {
        autoScroll.start(() => {
          scrollBy(step);
          // Read anew at each tick, because moves replace the state object. The pointer may rest
          // while the weeks pass beneath it, so the day under it has to be found again.
          const current = state$.getValue();
          if (current) follow(current, current.currentPosition);
        }, autoScrollInterval);
      }
      follow(drag, position);
    }

    function follow(drag: MonthDrag, position: Position) {
      const box = container.getBoundingClientRect();
      const contentX = position.x - box.left + container.scrollLeft;
      const moved = { ...drag, active: true, currentPosition: position, contentX, invalid: !isInside(position, box) };
      // Outside the box the drag keeps the last days it had inside.
      state$.setValue(moved.invalid ? moved : dragToDay(moved, getDayIndexForPosition(position)));
    }

    function onCancel() {
      endPress();
      reset();
    }

    async function onRelease(event: PointerInput) {
      // Scrolling has to end before the state is read: a later tick would replace the object, and
      // the comparison below would no longer match.
      endPress();
      const drag = state$.getValue();
      // the overlay and the highlighted days stay until the write or the dialog has settled
      if (drag?.active) await drop(drag, getPosition(event));
      // During the wait a new press may have stored its own drag, which must not be cleared.
      if (state$.getValue() === drag) reset();
    }

    const stopListening = listenToPresses(container, onPress);
    return () => {
      stopListening();
      endPress();
    };
  }

  return { state$: state$.readOnly(), attach };
}
