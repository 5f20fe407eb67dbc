/*
 * Turns presses in the week planner into drags that create, move or stretch events by whole days.
 * A press puts a pending drag into `dndState$`; moving the mouse or holding a finger still makes
 * it active, further moves update its days, and the release writes the result through `grid`. Day
 * indices count from the week's first day, and -1 stands for a position over no day. Ending a
 * press and clearing the drag are separate steps, because a drag can outlive its press: while a
 * write is pending, or after a long press has selected an event.
 */
import { clamp } from 'lodash-es';
import { ObservableValue } from '../../../binding/observableValue';
import type { Moment } from '../../../shared/dateTime';
import type { CalendarEvent } from '../contracts';
import { getDayDropChanges } from '../dateWrites';
import { type Box, type DayDrag, dragToDay, getMovedOverlayStyle, isOverUndatedEntries, readDragMode, toPixels } from '../dayDrag';
import { addDays, toDayNumber } from '../days';
import type { GridContext } from '../gridContext';
import {
  claimTouch,
  followPress,
  getPosition,
  hasMoved,
  isInside,
  isPrimaryPress,
  isTouch,
  listenToPresses,
  longPressMilliseconds,
  makeAutoScroll,
  type PointerInput,
  type Position,
} from '../pointer';

interface PlannerDrag extends DayDrag {
  /** The horizontal extent of the scroll container, which an edge drag does not leave. */
  bounds: { left: number; right: number };
}

interface Planner {
  grid: GridContext;
  isOnTouchScreen: boolean;
  isOnMobile: boolean;
  /**
   * Asked for on every use instead of being passed as a value, since the week and the column width
   * can change while the gestures stay attached.
   */
  getStartDateOfWeek(): Moment;
  getColumnWidth(): number;
  findEvent(entryUuid: string | undefined): CalendarEvent | undefined;
}

const minOverlayWidth = 40;
const autoScrollStep = 10;
const autoScrollInterval = 10;

/**
 * A stretched overlay keeps its opposite edge in place and stays at least `minOverlayWidth` wide.
 * With `left` 100 and `width` 200, pulling the right edge to x = 120 gives a width of 40, and
 * pulling the left edge to x = 280 gives `left` 260 and again a width of 40.
 */
export function getOverlayStyle(drag: PlannerDrag, layout: Box) {
  if (drag.dragMode === 'move') return getMovedOverlayStyle(layout, drag);
  const { x } = drag.currentPosition;
  if (drag.dragMode === 'expandRight') {
    return toPixels({ ...layout, width: clamp(x, layout.left + minOverlayWidth, drag.bounds.right) - layout.left });
  }
  const right = layout.left + layout.width;
  const left = Math.min(Math.max(x, drag.bounds.left), right - minOverlayWidth);
  return toPixels({ ...layout, left, width: right - left });
}

export function makePlannerGestures({ grid, isOnTouchScreen, isOnMobile, getStartDateOfWeek, getColumnWidth, findEvent }: Planner) {
  const dndState$ = ObservableValue<PlannerDrag>();
  const reset = () => dndState$.setValue(undefined);

  function updateState(changes: Partial<PlannerDrag>) {
    const drag = dndState$.getValue();
    if (drag) dndState$.setValue({ ...drag, ...changes });
  }

  /** The overlay and the highlighted days stay until the write or the dialog has settled. */
  async function resetAfter(settled: Promise<void>) {
    // Each state change stores a new object, so comparing identity tells whether another press has
    // replaced the drag during the wait. Without the check, a finished write would clear that
    // newer drag.
    const drag = dndState$.getValue();
    await settled;
    if (dndState$.getValue() === drag) reset();
  }

  // Returns a promise in every case, which `resetAfter` waits for. A move or stretch is written as
  // a difference in days: grabbed on day 2 and dropped on day 4 gives 2, while a difference of 0
  // writes nothing.
  function drop({ dragMode, calendarEvent, currentDays: { start, end }, originDayIndex, currentDayIndex }: PlannerDrag) {
    const dayOf = (index: number) => addDays(getStartDateOfWeek(), index);
    if (dragMode === 'new') return grid.createNewListEntry({ date: dayOf(start), endDate: end === start ? undefined : dayOf(end) });
    const delta = currentDayIndex - originDayIndex;
    if (!calendarEvent || delta === 0) return Promise.resolve();
    return grid.updateEvent(calendarEvent, (stored) => getDayDropChanges(stored, dragMode, delta));
  }

  /** Returns a function that detaches the gestures. */
  function attach(container: HTMLElement) {
    const autoScroll = makeAutoScroll();
    let longPressTimer: ReturnType<typeof setTimeout> | undefined;
    let stopFollowing = () => {};

    function setScrolling(isEnabled: boolean) {
      // not on a desktop, where the scrollbars would disappear and shift the columns; the mouse does not scroll by dragging anyway
      if (isOnMobile) container.style.overflow = isEnabled ? '' : 'hidden';
    }

    // Adds the scrolled distance, since columns can lie outside the visible part. With columns 100
    // wide, the container at 20 and scrolled by 150, x = 90 gives (70 + 150) / 100, so day 2.
    function getWeekDayIndexForPosition({ x }: Position): number {
      const offset = x - container.getBoundingClientRect().left;
      const index = Math.floor((offset + container.scrollLeft) / getColumnWidth());
      return offset < 0 || offset > container.clientWidth || index > 6 ? -1 : index;
    }

    function endPress() {
      stopFollowing();
      clearTimeout(longPressTimer);
      autoScroll.stop();
      setScrolling(true);
    }

    /** Finds the event or day that a press starts to drag. Undefined if it starts no drag. */
    function grab(target: Element, dragMode: PlannerDrag['dragMode'], dayIndex: number) {
      const held = dndState$.getValue();
      if (held?.active) {
        if (!target.closest('[data-is-overlay]')) return undefined;
        // For a selected event, a stretch counts from the day of the edge itself, not from the day
        // under the finger, so the edge lands on the day where it is released.
        const edges = { expandLeft: held.originDays.start, expandRight: held.originDays.end, move: dayIndex, new: dayIndex };
        return { ...held, originDayIndex: edges[dragMode] };
      }
      const pending = { active: false, originDayIndex: dayIndex };
      if (dayIndex === -1) return undefined;
      if (dragMode === 'new') {
        return isOnTouchScreen || !grid.mayCreate$.getValue() ? undefined : { ...pending, originDays: { start: dayIndex, end: dayIndex } };
      }
      const card = target.closest<HTMLElement>('[data-entry-uuid]');
      const calendarEvent = card && findEvent(card.dataset.entryUuid);
      if (!calendarEvent) return undefined;
      const firstDay = toDayNumber(getStartDateOfWeek());
      const { top, left, width, height } = card.getBoundingClientRect();
      // These may lie outside 0..6: an event that began two days before this week starts at -2.
      const originDays = { start: calendarEvent.startDay - firstDay, end: calendarEvent.endDay - firstDay };
      return { ...pending, calendarEvent, originDays, overlayLayout: { top, left, width, height } };
    }

    function onPress(event: PointerInput, target: Element) {
      if (isTouch(event) ? !isOnTouchScreen : !isPrimaryPress(event)) return;
      // Stops the followers and the timer of an earlier press, so that they cannot act on the new
      // drag.
      endPress();
      const position = getPosition(event);
      const dragMode = readDragMode(target);
      const grabbed = dragMode && grab(target, dragMode, getWeekDayIndexForPosition(position));
      if (!grabbed) return reset();

      const { left } = container.getBoundingClientRect();
      dndState$.setValue({
        ...grabbed,
        dragMode,
        invalid: false,
        originPosition: position,
        currentPosition: position,
        currentDayIndex: grabbed.originDayIndex,
        currentDays: grabbed.originDays,
        bounds: { left, right: left + container.clientWidth },
      });
      // An event that is already selected can be dragged at once; otherwise a touch has to wait
      // for the long press, and the container can still scroll until then.
      if (grabbed.active) setScrolling(false);
      else if (isOnTouchScreen) longPressTimer = setTimeout(onLongPress, longPressMilliseconds);
      stopFollowing = followPress(target, { move: onMove, release: onRelease, cancel: onCancel });
    }

    function onLongPress() {
      setScrolling(false);
      updateState({ active: true });
    }

    function onMove(event: PointerInput) {
      const drag = dndState$.getValue();
      const position = getPosition(event);
      if (!drag) return;
      if (!drag.active) {
        if (!hasMoved(drag.originPosition, position)) return;
        // a finger that moves before the long press scrolls
        if (isTouch(event)) return onCancel();
      }
      claimTouch(event);

      const box = container.getBoundingClientRect();
      if (drag.dragMode === 'move' && (position.x < box.left || position.x > box.right)) {
        const step = position.x < box.left ? -autoScrollStep : autoScrollStep;
        autoScroll.start(() => container.scrollBy(step, 0), autoScrollInterval);
      } else autoScroll.stop();

      // Outside the container only the position is updated, and the days keep their last value.
      // `onRelease` does not write them while `invalid` is set.
      const moved = { ...drag, active: true, currentPosition: position, invalid: !isInside(position, box) };
      dndState$.setValue(moved.invalid ? moved : dragToDay(moved, getWeekDayIndexForPosition(position)));
    }

    function onRelease(event: PointerInput) {
      endPress();
      const drag = dndState$.getValue();
      if (!drag?.active) return reset();
      claimTouch(event);
      if (drag.invalid) {
        // Outside the grid, only an event moved by mouse onto the undated entries has an effect:
        // it loses its date. Any other drop there is discarded.
        const entry =
          drag.dragMode === 'move' && !isTouch(event) && isOverUndatedEntries(getPosition(event)) && drag.calendarEvent?.listEntry;
        return entry ? void resetAfter(grid.unscheduleListEntry(entry)) : reset();
      }
      // after a long press the event stays selected, for a second touch to move or stretch it
      if (isOnTouchScreen && !hasMoved(drag.originPosition, drag.currentPosition)) return;
      void resetAfter(drop(drag));
    }

    function onCancel() {
      endPress();
      reset();
    }

    const stopListening = listenToPresses(container, onPress, { suppressContextMenu: isOnMobile });
    return () => {
      stopListening();
      endPress();
    };
  }

  return { dndState$: dndState$.readOnly(), reset, attach };
}
