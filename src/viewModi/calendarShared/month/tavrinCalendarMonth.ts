/*
 * Connects the month screen to its data: it measures the columns, keeps the scroll position in
 * step with the week window, publishes the displayed range and offers the template what it draws.
 * The week window decides which weeks are rendered, and the gestures use it to turn pointer
 * positions into day indexes. Once the scroll container exists, connect draws the rows, adds the
 * listeners and, except on phones, attaches the gestures. Subscriptions are bound to the scope and
 * end with it.
 */
import { ObservableValue } from '../../../binding/observableValue';
import { computed, expose, onScopeEnd } from '../../../binding/screen';
import { inject } from '../../../framework/injectables';
import { lazyModule } from '../../../framework/modules';
import { type Moment, moment } from '../../../shared/dateTime';
import { getMovedOverlayStyle } from '../dayDrag';
import type { PlacedEvent } from '../eventCards';
import { type GridInputs, makeGridContext } from '../gridContext';
import type { Position } from '../pointer';
import { makeMonthGestures } from './monthGestures';
import { drawWeekRows } from './weekRows';
import { makeWeekWindow } from './weekWindow';

/** Phones show only some days of the week, wide enough for text. Other screens show the whole week, also beside a docked dialog. */
const minColumnWidth = { onPhones: 150, elsewhere: 60 };

/** Shows weeks as a continuously scrolling list of rows. Only those near the viewport are built. */
lazyModule('tavrin.viewModi.calendarShared').component('tavrinCalendarMonth', {
  templateUrl: '/lazy-modules/tavrin.viewModi.calendarShared/month',
  controller: inject(
    ['$attrs', '$injector', '$scope', 'VirtualScrollerLogic', 'tavgularComponentBindings', 'tavrinIsOnMobilePhone'],
    ($attrs, $injector, $scope, VirtualScrollerLogic, tavgularComponentBindings, tavrinIsOnMobilePhone) => {
      const { inputs } = tavgularComponentBindings<{ inputs: GridInputs }>($scope, $attrs, { inputs: '*' });
      const { selectedDate$, currentRange$, calendarEvents$ } = inputs;
      const grid = makeGridContext($scope, $injector, inputs);

      const scrollContainer$ = ObservableValue<JQLite | null>(null);
      const scrollContainerWidth$ = ObservableValue(0);
      const scrollContainerHeight$ = ObservableValue(0);
      const scrollLeft$ = ObservableValue(0);
      const minWidth = minColumnWidth[tavrinIsOnMobilePhone ? 'onPhones' : 'elsewhere'];
      // A container 390 wide would give columns of about 56, so a phone uses 150 and the week
      // becomes 1050 wide, which scrolls sideways.
      const columnWidth$ = computed($scope, [scrollContainerWidth$], (width) => Math.max(width / 7, minWidth));
      /** Scrolls to the column of the date. A narrow screen shows only some days of the week. */
      function showColumnOf(date: Moment) {
        const container = scrollContainer$.getValue()?.[0];
        // Without a measured width the column positions would be meaningless.
        if (!container || scrollContainerWidth$.getValue() === 0) return;
        const width = columnWidth$.getValue();
        const offset = date.weekday() * width - container.scrollLeft;
        // Scrolls only if the column is not fully visible, and then centers it. With 390 visible,
        // columns of 150 and no scrolling yet, column 3 begins at 450; scrolling by 450 - 120 =
        // 330 puts it at 120.
        if (offset < 0 || offset + width > container.clientWidth) container.scrollLeft += offset - (container.clientWidth - width) / 2;
      }
      const weekWindow = makeWeekWindow({
        scope: $scope,
        VirtualScrollerLogic,
        selectedDate$,
        showColumnOf,
        viewportWidth$: scrollContainerWidth$,
        viewportHeight$: scrollContainerHeight$,
      });
      const { weeksToRender$, scrollTop$ } = weekWindow;

      // Counts days from the first week of the window: the third column of week 2 is 2 * 7 + 2 =
      // 16. Returns -1 beside the seven columns or where the window finds no week.
      function getDayIndexForPosition({ x, y }: Position): number {
        const container = scrollContainer$.getValue()?.[0];
        if (!container) return -1;
        const { left, top } = container.getBoundingClientRect();
        // The horizontal scroll offset is added here, as the week may be wider than the container.
        // The vertical position is passed on relative to the container's top.
        const column = Math.floor((x - left + container.scrollLeft) / columnWidth$.getValue());
        const weekIndex = weekWindow.getWeekIndexAt(y - top);
        return weekIndex === -1 || column < 0 || column > 6 ? -1 : weekIndex * 7 + column;
      }

      const gestures = makeMonthGestures({
        grid,
        getDisplayRangeStart: weekWindow.getDisplayRangeStart,
        getDayIndexForPosition,
        // Changes the scroller's offset rather than the element's; the stream in connect then
        // moves the element.
        scrollBy: (pixels) => scrollTop$.setValue(scrollTop$.getValue() + pixels),
        findEvent: (key) => calendarEvents$.getValue()?.find((event) => event.key === key),
      });
      // A press that has not moved yet stays hidden here, so a plain click shows no overlay and
      // marks no event as dragged.
      const activeDrag$ = computed($scope, [gestures.state$], (drag) => (drag?.active ? drag : undefined));

      /** Keeps the native scroll offset of the element and the offset of the scroller in sync. */
      function connect(container: HTMLElement) {
        // Reading the offset again after rows were added would force a layout.
        let offset = 0;
        // Differences below one pixel are ignored, since an element may round its offset.
        // Otherwise the two sides could keep correcting each other.
        const differs = () => Math.abs(offset - scrollTop$.getValue()) >= 1;
        const onScroll = () => {
          // on paper nothing is scrolled
          if (matchMedia('print').matches) return;
          const { scrollLeft, scrollTop, clientHeight } = container;
          offset = scrollTop;
          scrollLeft$.setValue(scrollLeft);
          // An element without height, such as a hidden one, must not overwrite the scroller's
          // offset.
          if (clientHeight > 0 && differs()) scrollTop$.setValue(offset);
        };
        container.addEventListener('scroll', onScroll, { passive: true });
        // must come first: the canvas needs its height before the offset is set
        const month = { $injector, scope: $scope, grid, weekWindow, selectedDate$, calendarEvents$, columnWidth$, activeDrag$ };
        drawWeekRows(container.firstElementChild as HTMLElement, month);
        // The stream also depends on the container's height, so an offset that could not be
        // applied before is tried again when the height changes.
        onScopeEnd(
          $scope,
          () => container.removeEventListener('scroll', onScroll),
          ObservableValue.stream([scrollTop$, scrollContainerHeight$], (scrollTop) => {
            if (!differs()) return;
            container.scrollTop = scrollTop;
            // Reads back what the browser really set, as it limits the offset to the scrollable
            // height. The scroll event that follows then compares against the true value.
            offset = container.scrollTop;
          }),
        );
        // The column of the selected date can only be shown once there is a width, which may come
        // after the container itself.
        onScopeEnd(
          $scope,
          ObservableValue.when(scrollContainerWidth$, (width) => width && showColumnOf(selectedDate$.getValue())),
        );
        if (!tavrinIsOnMobilePhone) onScopeEnd($scope, gestures.attach(container));
      }

      // Publishes the range from the first day of the first rendered week to the last moment of
      // the last one. The clones matter because endOf changes a moment in place, which would alter
      // the date held by the week.
      onScopeEnd(
        $scope,
        weeksToRender$.stream((weeks) =>
          currentRange$.setValue({
            start: weeks[0].weekDays[0].date.clone(),
            end: weeks[weeks.length - 1].weekDays[6].date.clone().endOf('day'),
          }),
        ),
        activeDrag$.onChange((drag) => grid.draggedKey$.setValue(drag?.calendarEvent?.key)),
        ObservableValue.when(scrollContainer$, (container) => container && connect(container[0])),
      );

      // The floating overlay exists only while a card is moved; creating or stretching an event
      // leaves overlay$ empty. The weekday names begin with the first day of the week in the
      // current locale, matching the columns that weekday() counts.
      expose($scope, {
        grid,
        scrollContainer$,
        scrollContainerWidth$,
        scrollContainerHeight$,
        scrollLeft$,
        columnWidth$,
        weekDayNames: moment.weekdays(true),
        isDragging$: computed($scope, [activeDrag$], Boolean),
        overlay$: computed($scope, [activeDrag$], (drag): PlacedEvent[] =>
          drag?.dragMode === 'move' && drag.overlayLayout
            ? [{ event: drag.calendarEvent, overlay: 'floating', shape: 'line', style: getMovedOverlayStyle(drag.overlayLayout, drag) }]
            : [],
        ),
      });
    },
  ),
});
