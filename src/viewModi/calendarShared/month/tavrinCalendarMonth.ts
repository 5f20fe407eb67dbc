import { ObservableValue } from '../../../binding/observableValue';
import { computed, expose, onScopeEnd } from '../../../binding/screen';
import { inject } from '../../../framework/injectables';
import { lazyModule } from '../../../framework/modules';
import { type Moment, moment } from '../../../shared/dateTime';
import { getMovedOverlayStyle, isDayHighlighted, toPixels } from '../dayDrag';
import type { PlacedEvent } from '../eventCards';
import { type GridBindings, makeGridContext } from '../gridContext';
import type { Position } from '../pointer';
import { placeBar, placeInDay, rowHeight } from '../weekCards';
import { layOutWeek } from '../weekLayout';
import { getEdgePreview, makeMonthGestures, weekDayHeaderHeight } from './monthGestures';
import { makeWeekWindow } from './weekWindow';

const minColumnWidth = 150;

const getMonthNumber = (date: Moment) => date.year() * 12 + date.month();

/** A continuously scrolling list of week rows; only those near the viewport are built. */
lazyModule('tavrin.viewModi.calendarShared').component('tavrinCalendarMonth', {
  templateUrl: '/lazy-modules/tavrin.viewModi.calendarShared/month',
  controller: inject(
    ['$attrs', '$injector', '$scope', 'VirtualScrollerLogic', 'tavgularComponentBindings', 'tavrinIsOnMobilePhone'],
    ($attrs, $injector, $scope, VirtualScrollerLogic, tavgularComponentBindings, tavrinIsOnMobilePhone) => {
      const bindings = tavgularComponentBindings<GridBindings>($scope, $attrs, {
        selectedDate$: '=',
        currentRange$: '=',
        calendarEvents$: '<',
        aggregations$: '<',
        filterIsActive$: '?$',
        dateElementsByListId$: '<',
        listElementsByListId$: '<',
        sources$: '<',
        externalCalendars$: '<',
        badgeConfig$: '<',
        localCalendar: '!',
      });
      const { selectedDate$, currentRange$, calendarEvents$ } = bindings;
      const grid = makeGridContext($scope, $injector, bindings);

      const scrollContainer$ = ObservableValue<JQLite | null>(null);
      const scrollContainerWidth$ = ObservableValue(0);
      const scrollContainerHeight$ = ObservableValue(0);
      const scrollLeft$ = ObservableValue(0);
      const columnWidth$ = computed($scope, [scrollContainerWidth$], (width) => Math.max(width / 7, minColumnWidth));
      const weekWindow = makeWeekWindow({
        scope: $scope,
        VirtualScrollerLogic,
        selectedDate$,
        viewportWidth$: scrollContainerWidth$,
        viewportHeight$: scrollContainerHeight$,
      });
      const { weeksToRender$, scrollTop$ } = weekWindow;

      /** Bars by week index, the events of single days by day index. */
      const layout$ = computed($scope, [calendarEvents$, columnWidth$], (events, columnWidth) => {
        const bars: Record<number, PlacedEvent[]> = {};
        const days: Record<number, { events: PlacedEvent[]; style: object }> = {};
        for (const { weekIndex, weekDays } of weeksToRender$.getValue()) {
          const week = layOutWeek(events ?? [], weekDays[0].dayNumber);
          bars[weekIndex] = week.bars.map((bar) => placeBar(bar, columnWidth, weekDayHeaderHeight));
          weekDays.forEach(({ dayIndex }, column) => {
            const placed = week.singleDayEvents[column].map((event) => placeInDay(event, 'line'));
            // with its height given, the browser can skip the layout of a list that is out of view
            const style = { marginTop: `${week.maxRowPerDayIndex[column] * rowHeight}px`, height: `${placed.length * rowHeight}px` };
            days[dayIndex] = { events: placed, style };
          });
        }
        return { bars, days };
      });

      function getDayIndexForPosition({ x, y }: Position): number {
        const container = scrollContainer$.getValue()?.[0];
        if (!container) return -1;
        const { left, top } = container.getBoundingClientRect();
        const column = Math.floor((x - left + container.scrollLeft) / columnWidth$.getValue());
        const weekIndex = weekWindow.getWeekIndexAt(y - top);
        return weekIndex === -1 || column < 0 || column > 6 ? -1 : weekIndex * 7 + column;
      }

      const gestures = makeMonthGestures({
        grid,
        getDisplayRangeStart: weekWindow.getDisplayRangeStart,
        getDayIndexForPosition,
        scrollBy: (pixels) => scrollTop$.setValue(scrollTop$.getValue() + pixels),
        findEvent: (key) => calendarEvents$.getValue()?.find((event) => event.key === key),
      });
      const activeDrag$ = computed($scope, [gestures.state$], (drag) => (drag?.active ? drag : undefined));

      /** The element scrolls natively; its offset and the scroller's follow each other. */
      function connect(container: HTMLElement) {
        const differs = () => Math.abs(container.scrollTop - scrollTop$.getValue()) >= 1;
        const onScroll = () => {
          scrollLeft$.setValue(container.scrollLeft);
          if (container.clientHeight > 0 && differs()) scrollTop$.setValue(container.scrollTop);
        };
        container.addEventListener('scroll', onScroll, { passive: true });
        onScopeEnd(
          $scope,
          () => container.removeEventListener('scroll', onScroll),
          // not bound in the template: the canvas must have its height before the offset is set
          weekWindow.canvasHeight$.stream((height) =>
            (container.firstElementChild as HTMLElement).style.setProperty('height', `${height}px`),
          ),
          ObservableValue.stream([scrollTop$, scrollContainerHeight$], (scrollTop) => {
            if (differs()) container.scrollTop = scrollTop;
          }),
        );
        if (!tavrinIsOnMobilePhone) onScopeEnd($scope, gestures.attach(container));
      }

      onScopeEnd(
        $scope,
        weeksToRender$.stream((weeks) =>
          currentRange$.setValue({ start: weeks[0].weekDays[0].date.clone(), end: weeks[weeks.length - 1].weekDays[6].date.clone() }),
        ),
        activeDrag$.onChange((drag) => grid.draggedKey$.setValue(drag?.calendarEvent?.key)),
        ObservableValue.when(scrollContainer$, (container) => container && connect(container[0])),
      );

      expose($scope, {
        grid,
        scrollContainer$,
        scrollContainerWidth$,
        scrollContainerHeight$,
        scrollLeft$,
        columnWidth$,
        weeksToRender$,
        layout$,
        canvasOffsetTop$: weekWindow.canvasOffsetTop$,
        onWeekHeightChanged: weekWindow.onWeekHeightChanged,
        weekDayNames: moment.weekdays(true),
        getMonthNumber,
        currentMonth$: computed($scope, [selectedDate$], getMonthNumber),
        isDayHighlighted,
        isDragging$: computed($scope, [activeDrag$], Boolean),
        highlightedDays$: computed($scope, [activeDrag$], (drag) => drag?.currentDays ?? null, { distinctUntilChanged: true }),
        overlay$: computed($scope, [activeDrag$], (drag): PlacedEvent[] =>
          drag?.dragMode === 'move' && drag.overlayLayout
            ? [{ event: drag.calendarEvent, overlay: 'floating', shape: 'line', style: getMovedOverlayStyle(drag.overlayLayout, drag) }]
            : [],
        ),
        overlayEventsByWeekIndex$: computed($scope, [activeDrag$, weeksToRender$], (drag, weeks) => {
          const previews: Record<number, PlacedEvent[]> = {};
          for (const { weekIndex } of weeks) {
            const box = drag && getEdgePreview(drag, weekIndex, columnWidth$.getValue());
            if (box) previews[weekIndex] = [{ event: drag.calendarEvent, overlay: 'inline', shape: 'line', style: toPixels(box) }];
          }
          return previews;
        }),
      });
    },
  ),
});
