/*
 * Draws one week as seven columns, with multi-day events as bars above the cards of single days,
 * and connects the drag gestures to them. The selected date determines the week; its first day and
 * the events feed `layOutWeek`, whose result is combined with the measured column width to place
 * the bars. The gestures are attached once the scroll container is known, and their state flows
 * back as highlighted days and a floating overlay. Changing the week collapses the columns, drops
 * the current drag and reports the new range through `currentRange$`.
 */
import { ObservableValue } from '../../../binding/observableValue';
import { computed, expose, onScopeEnd } from '../../../binding/screen';
import { inject } from '../../../framework/injectables';
import { lazyModule } from '../../../framework/modules';
import { isDayHighlighted } from '../dayDrag';
import { toDayNumber } from '../days';
import type { PlacedEvent } from '../eventCards';
import { type GridInputs, makeGridContext } from '../gridContext';
import { makeGridDay } from '../gridDays';
import { getDragModes, placeBar, placeInDay, rowHeight } from '../weekCards';
import { layOutWeek, weekDayIndices } from '../weekLayout';
import { getOverlayStyle, makePlannerGestures } from './plannerGestures';

/** The height of the day headers, below which the bars start. */
const firstRowOffset = 40;
const maxNumberOfSingleDayEventsPerDay = 20;

/** One week as seven columns of cards, without hours. */
lazyModule('tavrin.viewModi.calendarShared').component('tavrinCalendarWeekPlanner', {
  templateUrl: '/lazy-modules/tavrin.viewModi.calendarShared/week-planner',
  controller: inject(
    ['$attrs', '$injector', '$scope', 'tavgularComponentBindings', 'tavrinIsOnMobile', 'tavrinIsOnTouchScreen'],
    ($attrs, $injector, $scope, tavgularComponentBindings, isOnMobile, isOnTouchScreen) => {
      const { inputs } = tavgularComponentBindings<{ inputs: GridInputs }>($scope, $attrs, { inputs: '*' });
      const { selectedDate$, currentRange$, calendarEvents$ } = inputs;
      const grid = makeGridContext($scope, $injector, inputs);

      const scrollContainer$ = ObservableValue<JQLite | null>(null);
      const weekDaysContainerWidth$ = ObservableValue(0);
      const columnWidth$ = computed($scope, [weekDaysContainerWidth$], (width) => width / 7);
      const showMore$ = ObservableValue(false);

      // `startOf` changes a moment in place, so the clone keeps the selected date intact.
      const getStartDateOfWeek = () => selectedDate$.getValue().clone().startOf('week');
      const firstDay$ = computed($scope, [selectedDate$], () => toDayNumber(getStartDateOfWeek()));
      const weekDays$ = computed($scope, [firstDay$], () => weekDayIndices.map((index) => makeGridDay(getStartDateOfWeek(), index)));
      const layout$ = computed($scope, [calendarEvents$, firstDay$], (events, firstDay) => layOutWeek(events ?? [], firstDay));

      const gestures = makePlannerGestures({
        grid,
        isOnMobile,
        isOnTouchScreen,
        getStartDateOfWeek,
        getColumnWidth: columnWidth$.getValue,
        findEvent: (uuid) => calendarEvents$.getValue()?.find(({ key }) => key === uuid),
      });
      // Hides a pending drag, so a mere click or the wait for a long press shows no overlay and
      // sets no dragged key.
      const activeDrag$ = computed($scope, [gestures.dndState$], (drag) => (drag?.active ? drag : undefined));

      /** Scrolls to the selected day on a screen that is too narrow for the whole week. */
      function revealSelectedDay() {
        const container = scrollContainer$.getValue()?.[0];
        // With columns 100 wide in a container of 350, day 4 ends at 500 and is scrolled to 400,
        // whereas day 2 ends at 300 and the container returns to 0.
        const left = (toDayNumber(selectedDate$.getValue()) - firstDay$.getValue()) * columnWidth$.getValue();
        container?.scrollTo({ left: left + columnWidth$.getValue() > container.clientWidth ? left : 0 });
      }

      onScopeEnd(
        $scope,
        weekDays$.stream((days) => {
          showMore$.setValue(false);
          // The day indices of a drag are relative to the week in which it began, so they would
          // point to wrong dates in another one.
          gestures.reset();
          currentRange$.setValue({ start: days[0].date.clone(), end: days[6].date.clone().endOf('day') });
        }),
        activeDrag$.onChange((drag) => grid.draggedKey$.setValue(drag?.calendarEvent?.key)),
        ObservableValue.when(scrollContainer$, (container) => container && onScopeEnd($scope, gestures.attach(container[0]))),
        ObservableValue.when(columnWidth$, revealSelectedDay),
        selectedDate$.onChange(revealSelectedDay),
      );

      expose($scope, {
        grid,
        scrollContainer$,
        weekDaysContainerWidth$,
        weekDays$,
        showMore$,
        isDayHighlighted,
        isDragging$: computed($scope, [activeDrag$], Boolean),
        highlightedDays$: computed($scope, [activeDrag$], (drag) => (drag && !drag.invalid ? drag.currentDays : null), {
          distinctUntilChanged: true,
        }),
        calendarMultiDayEvents$: computed($scope, [layout$, columnWidth$], ({ bars }, width) =>
          bars.map((bar) => placeBar(bar, width, firstRowOffset)),
        ),
        columns$: computed($scope, [layout$, showMore$], ({ singleDayEvents, maxRowPerDayIndex }, showMore) =>
          singleDayEvents.map((events, index) => {
            // Of 25 events, 20 are shown and `hiddenCount` is 5. The top margin reserves room for
            // the bars over this day: two rows of 30 make 60px.
            const shown = showMore ? events : events.slice(0, maxNumberOfSingleDayEventsPerDay);
            return {
              events: shown.map((event) => placeInDay(event, 'card')),
              hiddenCount: events.length - shown.length,
              style: { marginTop: `${maxRowPerDayIndex[index] * rowHeight}px` },
            };
          }),
        ),
        overlay$: computed($scope, [activeDrag$], (drag): PlacedEvent[] => {
          // Dragging out a new entry has no card to copy and therefore no layout; only the
          // highlighted days show it. For an existing event, the handles follow its original days,
          // so an edge in another week gets none.
          if (!drag?.overlayLayout) return [];
          const { start, end } = drag.originDays;
          return [
            {
              event: drag.calendarEvent,
              overlay: 'floating',
              shape: start === end ? 'block' : 'line',
              dragModes: getDragModes(start >= 0, end <= 6),
              style: getOverlayStyle(drag, drag.overlayLayout),
            },
          ];
        }),
      });
    },
  ),
});
