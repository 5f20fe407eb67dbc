/** Draws the week rows of the month grid without a template, since scrolling adds a row in almost every frame. */
import { clamp } from 'lodash-es';
import type { ReadOnlyObservableValue } from '../../../binding/contracts';
import { inDigest } from '../../../binding/digest';
import { ObservableValue } from '../../../binding/observableValue';
import { onScopeEnd } from '../../../binding/screen';
import { drawElement, drawIcon } from '../../../binding/utils/drawElement';
import type { Injector } from '../../../framework/injectables';
import type { Moment } from '../../../shared/dateTime';
import { formatDayAndMonth } from '../../../shared/utils/dates/dates';
import type { CalendarEvent } from '../contracts';
import { isDayHighlighted, toPixels } from '../dayDrag';
import type { EventCards, PlacedEvent } from '../eventCards';
import type { GridContext } from '../gridContext';
import type { GridDay } from '../gridDays';
import { placeBar, placeInDay, rowHeight } from '../weekCards';
import { layOutWeek } from '../weekLayout';
import { getEdgePreview, type MonthDrag, weekDayHeaderHeight } from './monthGestures';
import { minWeekHeight, type Week, type WeekWindow } from './weekWindow';

interface Month {
  $injector: Injector;
  scope: angular.IScope;
  grid: GridContext;
  weekWindow: WeekWindow;
  selectedDate$: ReadOnlyObservableValue<Moment>;
  calendarEvents$: ReadOnlyObservableValue<CalendarEvent[] | null | undefined>;
  columnWidth$: ReadOnlyObservableValue<number>;
  /**
   * Undefined while nothing is dragged, in which case each row renders an empty preview.
   */
  activeDrag$: ReadOnlyObservableValue<MonthDrag | undefined>;
}

const block = 'tavrin-calendar-month__';
/** In pixels: the padding of a day and the line below its week. */
const spaceBelowEvents = 7;

/**
 * Headers, events and marks of a row are drawn separately, so that a change of one observable
 * redraws only the part that depends on it. Nothing is returned, because the rows live until the
 * scope ends.
 */
export function drawWeekRows(canvas: HTMLElement, month: Month) {
  const { $injector, scope, grid, weekWindow, selectedDate$, calendarEvents$, columnWidth$, activeDrag$ } = month;
  const [$translate, drawCalendarEvents] = [$injector.get('$translate'), $injector.get('drawCalendarEvents')];

  /** Creates cards only for a day with events, since most days are empty. */
  function makeEventList(className: string) {
    const node = drawElement('div', block + className);
    let cards: EventCards | undefined;
    return {
      node,
      render(events: PlacedEvent[]) {
        if (events.length > 0) cards ??= drawCalendarEvents(scope, node, grid);
        // Cards that exist are kept when the list becomes empty, and have to receive the empty
        // list to clear what they showed before.
        cards?.render(events);
      },
      destroy: () => cards?.destroy(),
    };
  }

  function makeAddButton(date: Moment) {
    const button = drawElement('button', 'tavrin-ui-icon-button tavrin-calendar-add-button', drawIcon('tvi tvi-add'));
    Object.assign(button, {
      type: 'button',
      tabIndex: -1,
      title: $translate.instant('CALENDAR_VIEW.ADD_ON_DAY', { day: date.format('LL') }),
    });
    button.addEventListener('click', () =>
      inDigest(scope, () => void grid.createNewListEntry({ date, toggleElement: button, preselectList: true })),
    );
    return button;
  }

  function makeDay({ date, dateString, dayNumber, dayIndex }: GridDay) {
    const [count, events] = [drawElement('span', `${block}day-count`), makeEventList('events')];
    const number = drawElement('span', `${block}day-number`, date.date() === 1 ? formatDayAndMonth(date) : date.format('D'));
    const node = drawElement('div', `${block}day`, number, count, events.node);
    node.setAttribute('tavrin-calendar-view-date', dateString);
    node.setAttribute('tavrin-calendar-view-undated-entries-drop-target', '');
    node.dataset.dragMode = 'new';
    let addButton: HTMLElement | undefined;
    return {
      node,
      events,
      drawHeader() {
        const text = String(grid.getCount$.getValue()(date, dateString));
        if (count.textContent !== text) count.textContent = text;
        // Continues only if the permission and the button disagree. Then either the button exists
        // and is removed, or it is missing and is made.
        if (grid.mayCreate$.getValue() === Boolean(addButton)) return;
        addButton?.remove();
        addButton = addButton ? undefined : makeAddButton(date);
        if (addButton) count.after(addButton);
      },
      drawMarks() {
        const selected = selectedDate$.getValue();
        // The year counts too: with January 2024 selected, a day in January 2025 belongs to
        // another month.
        node.classList.toggle(`${block}day--other-month`, date.month() !== selected.month() || date.year() !== selected.year());
        node.classList.toggle(`${block}day--today`, dayNumber === grid.today$.getValue());
        node.classList.toggle('tavrin-calendar-day--highlighted', isDayHighlighted(activeDrag$.getValue()?.currentDays ?? null, dayIndex));
      },
    };
  }

  // The closure holds the state of the row. `layOut` updates its events, layout and expected
  // height, and `drawEvents` then draws the part within reach. After a change of events, `layOut`
  // must therefore run first.
  function makeRow({ weekIndex, weekDays }: Week) {
    const [bars, preview, days] = [makeEventList('bars'), makeEventList('bars'), weekDays.map(makeDay)];
    const node = drawElement('div', `${block}week`, bars.node, ...days.map((day) => day.node), preview.node);
    const firstDay = weekDays[0].dayNumber;
    let events: CalendarEvent[] = [];
    let layout = layOutWeek(events, firstDay);
    let rowCount = 0;
    let height = minWeekHeight;
    // What the last drawing was based on. The layout is compared by identity, which works because
    // `layOut` assigns a new object instead of changing the old one.
    let drawn: unknown[] = [layout, 0, 0, 0];
    // Reports the height that the browser gave the row, as `layOut` can only calculate it in
    // advance. All rows are drawn afterwards, since a different height also shifts the weeks below
    // and thereby the part of them within reach.
    const observer = new ResizeObserver(([{ borderBoxSize }]) => {
      weekWindow.onWeekHeightsChanged([[weekIndex, borderBoxSize[0].blockSize]]);
      drawEventsOfAllRows();
    });
    observer.observe(node);

    /** Returns the row's new height if it changes. */
    function layOut(): number | undefined {
      // Both ends are inclusive. With `firstDay` 12, an event from day 10 to 12 is kept and one
      // that starts on day 19 is not. While the events are null, the week counts as empty.
      const next = (calendarEvents$.getValue() ?? []).filter(({ startDay, endDay }) => endDay >= firstDay && startDay <= firstDay + 6);
      // The same event objects in the same order keep the old layout, so that `drawEvents` can
      // skip the row. An event changed in place would go unnoticed here.
      if (next.length === events.length && next.every((event, index) => event === events[index])) return undefined;
      events = next;
      layout = layOutWeek(events, firstDay);
      const former = height;
      // In each column, the single-day events are stacked below the rows taken by bars. A day with
      // 2 bar rows and 3 events of its own needs 5 rows, and the fullest day decides for the week.
      rowCount = Math.max(...days.map((_, column) => layout.maxRowPerDayIndex[column] + layout.singleDayEvents[column].length));
      height = Math.max(minWeekHeight, weekDayHeaderHeight + rowCount * rowHeight + spaceBelowEvents);
      return height === former ? undefined : height;
    }

    /** Returns the event rows near the viewport. The end is exclusive. */
    function findRowsInReach(): [first: number, end: number] {
      // Rounding outwards includes rows that are only partly in reach: with 5 rows, -2.3 and 3.2
      // become 0 and 4. For a week entirely out of reach, clamping makes both ends equal, so
      // further scrolling there causes no redraw.
      const [top, bottom] = weekWindow.getReach(weekIndex).map((y) => (y - weekDayHeaderHeight) / rowHeight);
      return [clamp(Math.floor(top), 0, rowCount), clamp(Math.ceil(bottom), 0, rowCount)];
    }

    return {
      node,
      drawHeaders() {
        for (const day of days) day.drawHeader();
      },
      layOut,
      drawEvents() {
        const columnWidth = columnWidth$.getValue();
        const [first, end] = findRowsInReach();
        const next = [layout, columnWidth, first, end];
        if (next.every((value, index) => value === drawn[index])) return;
        drawn = next;
        const barsInReach = layout.bars.filter(({ rowIndex }) => first <= rowIndex && rowIndex < end);
        bars.render(barsInReach.map((bar) => placeBar(bar, columnWidth, weekDayHeaderHeight)));
        for (const [column, day] of days.entries()) {
          const [all, firstRow] = [layout.singleDayEvents[column], layout.maxRowPerDayIndex[column]];
          // Counts the events above the reach, which are replaced by margin. With `firstRow` 2, 10
          // events and a reach from 6 to 9, 4 are skipped, the margin is 6 rows and the height is
          // 6 rows. Margin and height always add up to `firstRow + all.length` rows, here 12, so
          // scrolling does not change the space that the list takes up.
          const skipped = clamp(first - firstRow, 0, all.length);
          // with a fixed height, the browser can skip the layout of a list that is out of view
          const style = { marginTop: `${(firstRow + skipped) * rowHeight}px`, height: `${(all.length - skipped) * rowHeight}px` };
          Object.assign(day.events.node.style, style);
          // In the example above, this draws the events 4 to 6. The lower limit of 0 matters when
          // the reach ends above `firstRow`, because `slice` would count a negative end from the
          // back and return events that are out of reach.
          day.events.render(all.slice(skipped, Math.max(end - firstRow, 0)).map((event) => placeInDay(event, 'line')));
        }
      },
      drawMarks() {
        for (const day of days) day.drawMarks();
        const drag = activeDrag$.getValue();
        const box = drag && getEdgePreview(drag, weekIndex, columnWidth$.getValue());
        // Rendering an empty list removes the preview once the drag has ended or no longer touches
        // this week.
        preview.render(box ? [{ event: drag.calendarEvent, overlay: 'inline', shape: 'line', style: toPixels(box) }] : []);
      },
      destroy() {
        observer.disconnect();
        // remove the node first: otherwise the page is updated for each card that is removed from it
        node.remove();
        for (const list of [bars, preview, ...days.map((day) => day.events)]) list.destroy();
      },
    };
  }

  // Keyed by the identity of the week. The week window returns the same object for an index until
  // its range of years moves, after which even an equal index gets a new row.
  const rows = new Map<Week, ReturnType<typeof makeRow>>();
  /** Returns the rows that stay. Rows that are about to be removed have already lost their events. */
  const getRowsToStay = () => {
    const weeks = weekWindow.weeksToRender$.getValue();
    return [...rows].flatMap(([week, row]) => (weeks.includes(week) ? { ...week, row } : []));
  };
  const forAllRows = (operation: 'drawHeaders' | 'drawEvents' | 'drawMarks') => () => {
    for (const { row } of getRowsToStay()) row[operation]();
  };
  const drawEventsOfAllRows = forAllRows('drawEvents');

  /** A week with many events can push those behind it out of reach. They are removed before any cards are made for them. */
  function layOutEvents() {
    // All rows are laid out before any height is reported, so that the grid adjusts its scroll
    // offset once for all of them. An undefined height means no change and is ignored there.
    const heights = getRowsToStay().map(({ weekIndex, row }) => [weekIndex, row.layOut()] as const);
    // while a calendar reloads it is empty for a moment, during which the view should not move
    if (calendarEvents$.getValue()) weekWindow.onWeekHeightsChanged(heights);
    // Looks up the staying rows again, because the new heights may have changed the weeks. It also
    // runs during a reload, to clear the cards while the heights stay.
    drawEventsOfAllRows();
  }

  function drawRows(weeks: Week[]) {
    // Old rows go first, since the position of a new row is looked up among the children of the
    // canvas.
    for (const [week, row] of rows) {
      if (weeks.includes(week)) continue;
      row.destroy();
      rows.delete(week);
    }
    const added = weeks.filter((week) => !rows.has(week));
    for (const week of added) {
      const row = makeRow(week);
      rows.set(week, row);
      row.drawHeaders();
      row.drawMarks();
      // Weeks are added in ascending order, so the index in `weeks` is also the index among the
      // children. If the rows 5 and 6 exist and 4 to 7 are wanted, 4 goes before child 0. For 7
      // there is no child 3, and `insertBefore` with null appends it.
      canvas.insertBefore(row.node, canvas.children.item(weeks.indexOf(week)));
    }
    if (added.length > 0) layOutEvents();
  }

  // The last function draws an empty list of weeks, which destroys each remaining row with its
  // observer and cards.
  onScopeEnd(
    scope,
    weekWindow.canvasHeight$.stream((height) => canvas.style.setProperty('height', `${height}px`)),
    weekWindow.canvasOffsetTop$.stream((offset) => canvas.style.setProperty('padding-top', `${offset}px`)),
    // read the current value instead of the observer's, because drawing may have changed the weeks meanwhile
    weekWindow.weeksToRender$.stream(() => drawRows(weekWindow.weeksToRender$.getValue())),
    ObservableValue.onChange([grid.getCount$, grid.mayCreate$], forAllRows('drawHeaders')),
    calendarEvents$.onChange(layOutEvents),
    columnWidth$.onChange(drawEventsOfAllRows),
    weekWindow.onReachChanged(drawEventsOfAllRows),
    ObservableValue.onChange([selectedDate$, grid.today$, activeDrag$], forAllRows('drawMarks')),
    () => drawRows([]),
  );
}
