/*
 * Turns the measured viewport width and the scroll position into columns, lays the events out in
 * pixels, and exposes the resulting cards, day columns and time line to the template. The width
 * drives `columnWidth$`; the day strip owns `position$`, and layout, rendered range and time line
 * are derived from both. Nothing is attached until the width is known, because `startUp` needs the
 * containers that the template registers. During a drag the gestures publish an overlay, which is
 * drawn as an extra card beside the laid-out events.
 */
import { range } from 'lodash-es';
import { ObservableValue } from '../../../binding/observableValue';
import { computed, expose, onScopeEnd } from '../../../binding/screen';
import { inject } from '../../../framework/injectables';
import { lazyModule } from '../../../framework/modules';
import type { Moment } from '../../../shared/dateTime';
import { toPixels } from '../dayDrag';
import { addDays, atMinute, getMinuteOfDay, toDayNumber } from '../days';
import type { PlacedEvent } from '../eventCards';
import { type GridInputs, makeGridContext } from '../gridContext';
import { makeGridDay } from '../gridDays';
import { dayCount, makeDayStrip } from './dayStrip';
import { DRAG_MODES, getSlotDates } from './drag';
import { countRowsInViewport, getColumns, layOutTimeGrid, MULTI_DAY_EVENT_HEIGHT, type Slot, snap } from './geometry';
import type { SharedScrollTop } from './tavrinCalendarHoursGrid';
import { makeTimeGridGestures } from './timeGridGestures';

/** The grid opens on the working hours, just above the label of 08:00. */
const initialScrollTop = 465;
/** Events that are less high have room for one line only. */
const minBlockHeight = 45;
const fullscreenClass = 'tavrin-calendar-view-fullscreen';

const timedDragModes = { body: DRAG_MODES.move, top: DRAG_MODES.expandUp, bottom: DRAG_MODES.expandDown };
const allDayDragModes = { body: DRAG_MODES.move, left: DRAG_MODES.expandLeft, right: DRAG_MODES.expandRight };

/**
 * One pixel is one minute, so an event from 09:00 to 09:30 gets top 540 and height 30 and is drawn
 * as a line; from 45 minutes on it is a block.
 */
const placeInHours = ({ startY, endY }: Slot, left: number, width: number): PlacedEvent => ({
  shape: endY - startY < minBlockHeight ? 'line' : 'block',
  style: toPixels({ top: startY, height: endY - startY, left, width }),
});

/**
 * The indent stops one column before the bar's end. A bar of three days with columns of 200 px
 * gets 600 - 200 = 400 px, and a bar of one day gets 0.
 */
const placeInAllDayArea = ({ startX, endX }: Slot, top: number, columnWidth: number): PlacedEvent => ({
  shape: 'line',
  style: {
    ...toPixels({ top, height: MULTI_DAY_EVENT_HEIGHT, left: startX, width: endX - startX }),
    // the style sheet keeps the title in view when the bar starts left of the visible days
    '--start-x': `${startX}px`,
    '--max-indent': `${endX - startX - columnWidth}px`,
  },
});

/** Lets the grid fill the screen of a phone in landscape. Returns a function that ends this. */
function followOrientation() {
  const portrait = matchMedia('(orientation: portrait)');
  // The second argument forces the class on or off, so repeated calls cannot invert the state.
  const update = () => document.body.classList.toggle(fullscreenClass, !portrait.matches);
  update();
  portrait.addEventListener('change', update);
  return () => {
    portrait.removeEventListener('change', update);
    // The class sits on the body, which outlives this component, so it has to be removed here.
    document.body.classList.remove(fullscreenClass);
  };
}

/** Days as columns on a time axis, with an all-day area above the hours. */
lazyModule('tavrin.viewModi.calendarShared').component('tavrinCalendarTimeGrid', {
  templateUrl: '/lazy-modules/tavrin.viewModi.calendarShared/time-grid',
  controller: inject(
    ['$attrs', '$injector', '$scope', 'tavgularComponentBindings', 'tavrinIsOnMobile', 'tavrinIsOnMobilePhone'],
    ($attrs, $injector, $scope, tavgularComponentBindings, isOnMobile, isOnMobilePhone) => {
      const { inputs, dayMode } = tavgularComponentBindings<{ inputs: GridInputs; dayMode: boolean }>($scope, $attrs, {
        inputs: '*',
        dayMode: '!',
      });
      const { selectedDate$, currentRange$, calendarEvents$ } = inputs;
      const grid = makeGridContext($scope, $injector, inputs);
      /** Days rendered on each side of the first visible one. */
      const PRERENDER = dayMode ? 1 : 10;

      const horizontalScrollContainer$ = ObservableValue<JQLite | null>(null);
      const verticalScrollContainer$ = ObservableValue<JQLite | null>(null);
      const multiDayEventContainer$ = ObservableValue<JQLite | null>(null);
      const horizontalScrollViewportWidth$ = ObservableValue(0);
      const scrollTop$ = ObservableValue<SharedScrollTop>({ value: 0 });

      // This is 0 until the viewport has been measured. It is kept apart from `columns$`, which
      // also changes with every column scrolled, so that the layout need not depend on the scroll
      // position.
      const columnWidth$ = computed($scope, [horizontalScrollViewportWidth$], (width) => getColumns(width, dayMode).columnWidth);
      // On a wide screen the week of the selected date opens, so the selected day itself need not
      // be the leftmost column.
      const initialDay = selectedDate$
        .getValue()
        .clone()
        .startOf(isOnMobile || dayMode ? 'day' : 'week');
      const strip = makeDayStrip({ scope: $scope, selectedDate$, initialDay, columnWidth$ });
      const { position$ } = strip;
      // Combines the width with the scroll index, for code that must know which days are visible.
      const columns$ = computed($scope, [horizontalScrollViewportWidth$, position$], (width, { currentIndex }) => ({
        ...getColumns(width, dayMode),
        currentIndex,
      }));
      const firstDay$ = computed($scope, [position$], ({ firstDate }) => toDayNumber(firstDate));
      // Both ends are clamped to the sequence. With 10 days on each side, index 366 gives 356 to
      // 376, and index 4 gives 0 to 14. The day columns below leave out `end` itself, unless it is
      // the last day of the sequence.
      const range$ = computed($scope, [position$], ({ firstDate, currentIndex }) => ({
        firstDate,
        start: Math.max(currentIndex - PRERENDER, 0),
        end: Math.min(currentIndex + PRERENDER, dayCount - 1),
      }));

      // Without a column width every x would be 0, so nothing is laid out before the measurement.
      // Events that have not been loaded yet count as an empty list.
      const layout$ = computed($scope, [calendarEvents$, firstDay$, columnWidth$], (events, firstDay, columnWidth) =>
        layOutTimeGrid(columnWidth > 0 ? (events ?? []) : [], firstDay, columnWidth),
      );

      /** Only changes while the grid is at rest, so that the hours do not jump during a scroll. */
      const allDayArea$ = ObservableValue.withOptions({ rows: 1, firstX: 0 }, { distinctUntilChanged: true });
      // Runs on each change of layout, columns or scrolling state. Calls during a scroll are
      // dropped, and the change of `isScrolling$` to false makes up for them.
      function updateAllDayArea() {
        const columns = columns$.getValue();
        if (strip.isScrolling$.getValue()) return;
        // `firstX` is the left edge of the first visible day: index 366 with columns of 200 px
        // gives 73200. At least one row is kept even if no bar is in view.
        allDayArea$.setValue({
          rows: countRowsInViewport(layout$.getValue().multiDayEvents, columns),
          firstX: columns.currentIndex * columns.columnWidth,
        });
      }

      // Read at each call, because selecting a date outside the two years replaces `firstDate`,
      // and pixels only mean a date together with the sequence they were measured in.
      const getDaySequence = () => ({ firstDate: position$.getValue().firstDate, columnWidth: columnWidth$.getValue() });
      const gestures = makeTimeGridGestures({
        grid,
        isOnMobile,
        getColumns: columns$.getValue,
        getDaySequence,
        // The argument is compared with the event's `key`. The result is undefined if the event is
        // no longer in the layout.
        findEvent(uuid) {
          const { singleDayEvents, multiDayEvents } = layout$.getValue();
          return [...singleDayEvents, ...multiDayEvents].find(({ event }) => event.key === uuid);
        },
      });

      // The strip is attached first, since it sizes the canvas and supplies `scrollByColumns`,
      // which the gestures need for scrolling at the edges.
      function startUp() {
        const [container, allDayArea, hourArea] = [horizontalScrollContainer$, multiDayEventContainer$, verticalScrollContainer$].map(
          (element$) => element$.getValue()?.[0],
        );
        if (!container || !allDayArea || !hourArea) return;
        const { scrollByColumns } = strip.attach(container);
        onScopeEnd($scope, gestures.attach({ container, allDayArea, hourArea, scrollByColumns }));
        // There is no `updatedBy`, so no synchronised container takes this for its own scroll and
        // each one moves to the offset.
        scrollTop$.setValue({ value: initialScrollTop });
      }

      // The first stream reports the rendered days to the owner of the inputs. The overlay's key
      // goes to the grid context as the dragged event, and becomes undefined when the overlay ends
      // or belongs to a new entry.
      onScopeEnd(
        $scope,
        range$.stream(({ firstDate, start, end }) =>
          currentRange$.setValue({ start: addDays(firstDate, start), end: addDays(firstDate, end) }),
        ),
        ObservableValue.stream([layout$, columns$, strip.isScrolling$], updateAllDayArea),
        gestures.overlay$.onChange((overlay) => grid.draggedKey$.setValue(overlay?.event?.key)),
        // the template has registered its containers by the time it is measured
        ObservableValue.when(columnWidth$, startUp),
      );
      // The call takes effect at once; only the function it returns waits for the end of the
      // scope.
      if (isOnMobilePhone) onScopeEnd($scope, followOrientation());

      expose($scope, {
        grid,
        horizontalScrollContainer$,
        verticalScrollContainer$,
        multiDayEventContainer$,
        horizontalScrollViewportWidth$,
        scrollTop$,
        columnWidth$,
        allDayArea$,
        newEventMode: DRAG_MODES.newEvent,
        dayPlaceholders$: computed($scope, [range$, columnWidth$], ({ firstDate, start, end }, width) =>
          // the last day of the sequence can be visible, and there is no day after it
          range(start, end === dayCount - 1 ? dayCount : end).map((index) => ({
            ...makeGridDay(firstDate, index),
            style: { left: `${index * width}px`, width: `${width}px` },
          })),
        ),
        calendarSingleDayEvents$: computed($scope, [layout$], ({ singleDayEvents }) =>
          singleDayEvents.map((slot): PlacedEvent => {
            // Overlapping events share the day's width. In a column of 200 px, a `widthPercentage`
            // of 50 gives 100 px, and `columnIndex` 1 then starts 100 px from the column's left
            // edge.
            const width = ((slot.endX - slot.startX) * slot.widthPercentage) / 100;
            const place = placeInHours(slot, slot.startX + slot.columnIndex * width, width);
            return { ...place, event: slot.event, dragModes: timedDragModes, offersUnschedule: true };
          }),
        ),
        calendarMultiDayEvents$: computed($scope, [layout$], ({ multiDayEvents }) =>
          multiDayEvents.map((slot): PlacedEvent => {
            // Row 2 starts at 68 px. The column width is not a dependency here, because `layout$`
            // is already recomputed when it changes.
            const place = placeInAllDayArea(slot, slot.rowIndex * MULTI_DAY_EVENT_HEIGHT, columnWidth$.getValue());
            return { ...place, event: slot.event, dragModes: allDayDragModes, offersUnschedule: true };
          }),
        ),
        singleDayOverlay$: computed($scope, [gestures.overlay$], (overlay): PlacedEvent[] => {
          if (!overlay || overlay.slot.isMultiDayEvent) return [];
          // The slot is converted back to dates, so the card shows the time that a drop at this
          // place stands for.
          const { date, endDate } = getSlotDates(overlay.slot, getDaySequence());
          // The overlay takes the full column, even if the event shares its day with others.
          const place = placeInHours(overlay.slot, overlay.slot.startX, columnWidth$.getValue());
          return [{ ...place, event: overlay.event, overlay: 'inline', time: { start: date, end: endDate } }];
        }),
        multiDayOverlay$: computed($scope, [gestures.overlay$], (overlay): PlacedEvent[] => {
          if (!overlay?.slot.isMultiDayEvent) return [];
          // The current scroll offset is used as the top, so the bar appears at the upper edge of
          // the all-day area however far its rows are scrolled.
          const place = placeInAllDayArea(overlay.slot, multiDayEventContainer$.getValue()?.[0].scrollTop ?? 0, columnWidth$.getValue());
          return [{ ...place, event: overlay.event, overlay: 'inline', time: null }];
        }),
        currentTimeline$: computed($scope, [grid.currentTime$, firstDay$, columns$], (now, firstDay, columns) => {
          const { columnWidth, currentIndex, numberOfColumns } = columns;
          // With `currentIndex` 366 and 7 columns, the line is opaque for indexes 366 to 372. The
          // ball is placed by the index alone and moves with the canvas.
          const index = toDayNumber(now) - firstDay;
          return {
            line: { top: `${getMinuteOfDay(now)}px`, opacity: index >= currentIndex && index < currentIndex + numberOfColumns ? 1 : 0 },
            ball: { left: `${index * columnWidth}px`, width: `${columnWidth}px` },
          };
        }),

        onDoubleClick({ date, hasTime, event }: { date: Moment; hasTime: boolean; event: JQuery.DoubleClickEvent }) {
          // The rectangle of the clicked element already reflects the scroll offset, so the
          // difference is the minute of the day when the element starts at 00:00: 487 px snaps to
          // 480, which is 08:00. For an all-day entry the value is not used.
          const minute = snap(event.clientY - (event.currentTarget as Element).getBoundingClientRect().top);
          void grid.createNewListEntry({ date: hasTime ? atMinute(date, minute) : date.clone(), hasTime });
        },
      });
    },
  ),
});
