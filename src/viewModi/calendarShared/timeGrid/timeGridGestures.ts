/*
 * Follows a press on the grid from start to release and turns it into an overlay, then into an
 * update of the event or a new entry. `onPress` records the drag, `activate` shows the overlay,
 * `onMove` and the auto-scroll update it through `followPointer`, and `onRelease` writes the
 * result. A mouse activates the drag by moving, a finger by a long press. `drag`, `position` and
 * `areas` are shared by these steps, and `areas` must be measured before a position can be
 * located.
 */
import { isEqual } from 'lodash-es';
import { ObservableValue } from '../../../binding/observableValue';
import type { CalendarEvent } from '../contracts';
import type { GridContext } from '../gridContext';
import {
  claimTouch,
  followPress,
  getPosition,
  hasMoved,
  isPrimaryPress,
  isTouch,
  listenToPresses,
  longPressMilliseconds,
  makeAutoScroll,
  type PointerInput,
  type Position,
} from '../pointer';
import {
  type DaySequence,
  DRAG_MODES,
  EVENT_TYPES,
  type GridPointer,
  getDropChanges,
  getSlotDates,
  makeNewSlot,
  type TimeGridDrag,
  updateOverlay,
} from './drag';
import { type Columns, type GridEvent, getHoveredIndex, type Slot, snap } from './geometry';

/**
 * Columns and day sequence are passed as functions, because both can change while a drag scrolls
 * the grid.
 */
interface TimeGrid {
  grid: GridContext;
  isOnMobile: boolean;
  getColumns(): Columns;
  getDaySequence(): DaySequence;
  findEvent(entryUuid: string | undefined): GridEvent | undefined;
}

interface Elements {
  container: HTMLElement;
  allDayArea: HTMLElement;
  hourArea: HTMLElement;
  scrollByColumns(columns: number): void;
}

/** The overlay of a drag. Without an event it is the slot of a new entry. */
interface Overlay {
  slot: Slot;
  event?: CalendarEvent;
}

const edgeBand = 25;
/**
 * The 15 pixels equal one snapping step, so each tick shifts the slot under a resting pointer by a
 * quarter of an hour.
 */
const verticalScroll = { pixels: 15, interval: 100 };
const horizontalScrollInterval = 400;

/**
 * The modes are compared as strings, so a missing attribute matches none. Since `move` is 0,
 * callers must test the result against undefined and not for truthiness.
 */
function readDragMode(target: Element) {
  const value = target.closest('[data-drag-mode]')?.getAttribute('data-drag-mode');
  return Object.values(DRAG_MODES).find((mode) => String(mode) === value);
}

export function makeTimeGridGestures({ grid, isOnMobile, getColumns, getDaySequence, findEvent }: TimeGrid) {
  /** Present while a gesture is active. */
  const overlay$ = ObservableValue<Overlay>();

  /** Returns a function that detaches the gestures. */
  function attach({ container, allDayArea, hourArea, scrollByColumns }: Elements) {
    const autoScroll = makeAutoScroll();
    let drag: (TimeGridDrag & { event?: CalendarEvent }) | undefined;
    // The last pointer position on the screen. It is kept because auto-scrolling moves the grid
    // under a pointer that sends no events.
    let position: Position;
    /** Also true for touch screens that report a desktop browser, as iPads do. */
    let isByFinger = isOnMobile;
    let longPressTimer: ReturnType<typeof setTimeout> | undefined;
    // Does nothing at first, so that `endPress` can run before any press has been followed.
    let stopFollowing = () => {};

    /** Measured at the press and while auto-scrolling, not on every move. */
    function measure() {
      const { left, right, bottom } = container.getBoundingClientRect();
      const allDay = allDayArea.getBoundingClientRect();
      return { left, right, bottom, top: hourArea.getBoundingClientRect().top, allDayTop: allDay.top, allDayBottom: allDay.bottom };
    }
    let areas: ReturnType<typeof measure>;

    // With the hour area's top at 100 and a scroll offset of 465, a pointer at 300 is at 665,
    // which snaps to 660, or 11:00. The all-day area wins where both areas match, and outside of
    // both `eventType` is undefined.
    function locate({ x, y }: Position): GridPointer {
      const isBetween = (top: number, bottom: number) => areas.left <= x && x <= areas.right && top <= y && y <= bottom;
      const hourType = isBetween(areas.top, areas.bottom) ? EVENT_TYPES.singleDay : undefined;
      return {
        x: x - areas.left,
        y: snap(y + hourArea.scrollTop - areas.top),
        dayIndex: getHoveredIndex(x - areas.left, getColumns()),
        eventType: isBetween(areas.allDayTop, areas.allDayBottom) ? EVENT_TYPES.multiDay : hourType,
      };
    }

    const setScrolling = (isEnabled: boolean) =>
      container.classList.toggle('tavrin-calendar-time-grid__horizontal-scroll--locked', !isEnabled);

    // Drops the gesture's state, whereas `endPress` only stops timers and listeners. They are
    // separate because a selected event and a pending write keep their overlay after the release.
    function reset() {
      drag = undefined;
      overlay$.setValue(undefined);
    }

    function endPress() {
      stopFollowing();
      clearTimeout(longPressTimer);
      autoScroll.stop();
      setScrolling(true);
    }

    // The overlay starts exactly on the dragged slot, so a drop without a change of place yields
    // no changes.
    function activate() {
      if (!drag) return;
      setScrolling(false);
      overlay$.setValue({ slot: drag.draggedEvent, event: drag.event });
    }

    function followPointer() {
      if (!drag) return;
      drag.current = locate(position);
      const overlay = overlay$.getValue();
      const slot = overlay && updateOverlay(overlay.slot, drag, getColumns().columnWidth);
      // Within one snapping step the slot stays equal, and observers are not notified again.
      if (slot && !isEqual(slot, overlay.slot)) overlay$.setValue({ ...overlay, slot });
    }

    // A move scrolls repeatedly while the pointer is in a band inside the hour area. A resize or a
    // new slot scrolls once per pointer event, by the distance the pointer has gone beyond the
    // edge. Vertical edges are tested first, so a corner does not scroll sideways.
    function scrollAtEdges({ x, y }: Position, isMove: boolean) {
      const { top, bottom, left, right } = areas;
      const repeat = (scroll: () => void, interval: number) =>
        autoScroll.start(() => {
          // The order matters: scrolling can shift the areas, and the pointer must be located in
          // the new ones.
          scroll();
          areas = measure();
          followPointer();
        }, interval);
      const scrollHours = (pixels: number) => hourArea.scrollBy(0, pixels);
      // an all-day edge is dragged above the hour area, so it must not scroll the hours
      const resizesHours = !isMove && !drag?.draggedEvent.isMultiDayEvent;

      // With `top` at 200, this applies from 200 to 224. Further up, the pointer may be heading
      // for the all-day area, and the hours stay where they are.
      if (isMove && top <= y && y < top + edgeBand) repeat(() => scrollHours(-verticalScroll.pixels), verticalScroll.interval);
      else if (resizesHours && y < top) scrollHours(y - top);
      else if (isMove && bottom - edgeBand <= y && y < bottom) repeat(() => scrollHours(verticalScroll.pixels), verticalScroll.interval);
      else if (resizesHours && y > bottom) scrollHours(y - bottom);
      else if (x < left) repeat(() => scrollByColumns(-1), horizontalScrollInterval);
      else if (isByFinger ? right - edgeBand <= x && x < right : x > right) repeat(() => scrollByColumns(1), horizontalScrollInterval);
      else autoScroll.stop();
    }

    function onPress(event: PointerInput, target: Element) {
      if (!isTouch(event) && !isPrimaryPress(event)) return;
      // Ends an earlier press but keeps its overlay, which is needed below to recognise a selected
      // event.
      endPress();
      isByFinger = isOnMobile || isTouch(event);
      const dragMode = readDragMode(target);
      if (dragMode === undefined || (dragMode === DRAG_MODES.newEvent && !grid.mayCreate$.getValue())) return reset();

      areas = measure();
      position = getPosition(event);
      const origin = locate(position);
      const pressed =
        dragMode === DRAG_MODES.newEvent ? undefined : findEvent(target.closest<HTMLElement>('[data-entry-uuid]')?.dataset.entryUuid);
      if (!pressed && dragMode !== DRAG_MODES.newEvent) return;
      const { isMultiDayEvent, startX, endX, startY, endY } = pressed ?? makeNewSlot(origin, getColumns().columnWidth);
      // For a new entry `draggedEvent` is the slot at the press, and its `startY` remains the
      // fixed edge while the pointer goes up or down.
      drag = { dragMode, event: pressed?.event, draggedEvent: { isMultiDayEvent, startX, endX, startY, endY }, origin, current: origin };
      stopFollowing = followPress(target, { move: onMove, release: (release) => void onRelease(release), cancel: onCancel });

      // an event that an earlier long press has selected can be dragged at once
      if (isByFinger && pressed && pressed.event.key === overlay$.getValue()?.event?.key) return activate();
      // Pressing anything else removes the earlier selection.
      overlay$.setValue(undefined);
      if (isByFinger) longPressTimer = setTimeout(activate, longPressMilliseconds);
    }

    function onMove(event: PointerInput) {
      if (!drag) return;
      position = getPosition(event);
      scrollAtEdges(position, drag.dragMode === DRAG_MODES.move);
      if (!overlay$.getValue()) {
        // Until the pointer has moved there is no overlay, so a plain click ends in `reset` and
        // writes nothing.
        if (!hasMoved(drag.origin, locate(position))) return;
        // a finger that moves before the long press scrolls
        if (isByFinger) return onCancel();
        activate();
      }
      // Reached only by an active drag; before that, the touch is left to the browser for
      // scrolling.
      claimTouch(event);
      followPointer();
    }

    async function onRelease(event: PointerInput) {
      endPress();
      // Taken before the wait, since a new press can replace `drag` while the write is running.
      const [released, overlay] = [drag, overlay$.getValue()];
      if (!released || !overlay) return reset();
      claimTouch(event);
      // A long press without a move leaves the event selected: overlay and drag stay, and the next
      // press on it activates at once.
      if (isByFinger && released.dragMode === DRAG_MODES.move && !hasMoved(released.origin, released.current)) return;

      // the overlay stays until the write or the dialog has settled
      const days = getDaySequence();
      // The changes are computed from the stored date that `updateEvent` passes in, but with the
      // overlay and day sequence of the release.
      if (released.event) await grid.updateEvent(released.event, (stored) => getDropChanges(stored, released, overlay.slot, days));
      else await grid.createNewListEntry(getSlotDates(overlay.slot, days));
      // If another press has begun meanwhile, `drag` is a different object, and a reset would end
      // that new gesture.
      if (drag === released) reset();
    }

    function onCancel() {
      endPress();
      reset();
    }

    const stopListening = listenToPresses(container, onPress, { suppressContextMenu: isOnMobile });
    // Also ends a press in progress, so that no long-press timer or auto-scroll keeps running
    // afterwards.
    return () => {
      stopListening();
      endPress();
    };
  }

  return { overlay$: overlay$.readOnly(), attach };
}
