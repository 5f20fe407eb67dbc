/** Manages the six years of week rows in the month grid, and keeps the scroll offset and the selected date in sync. */
import { range } from 'lodash-es';
import type { ObservableValue as Observable, ReadOnlyObservableValue } from '../../../binding/contracts';
import { inDigest } from '../../../binding/digest';
import { printingEvent } from '../../../binding/directives/observeSize';
import { ObservableValue } from '../../../binding/observableValue';
import { computed, onScopeEnd } from '../../../binding/screen';
import type { Injectables } from '../../../framework/injectables';
import type { Moment } from '../../../shared/dateTime';
import { addDays, toDayNumber } from '../days';
import { type GridDay, makeGridDay } from '../gridDays';
import { weekDayIndices } from '../weekLayout';

export interface Week {
  weekIndex: number;
  weekDays: GridDay[];
}

interface Options {
  scope: angular.IScope;
  VirtualScrollerLogic: Injectables['VirtualScrollerLogic'];
  selectedDate$: Observable<Moment>;
  viewportWidth$: ReadOnlyObservableValue<number>;
  viewportHeight$: ReadOnlyObservableValue<number>;
  /** Called for a date that the user has chosen, but not for one reached by scrolling. */
  showColumnOf: (date: Moment) => void;
}

const weekCount = 313;
const yearsBeforeCentre = 3;
export const minWeekHeight = 150;
const preRenderRows = 4;
/** In pixels. A week with many events can be several screens high, which puts the weeks next to it out of reach. */
const preRenderDistance = preRenderRows * minWeekHeight;
/** In pixels. Within such a week, only events this close to the viewport are drawn. */
const eventDistance = 300;
/** In pixels. Scrolling draws events in steps of this size, which is cheaper than drawing a few in every frame. */
const eventStep = 150;

const getWindowStart = (centre: Moment) => centre.clone().subtract(yearsBeforeCentre, 'years').startOf('week');
const makeRowHeights = () => Array<number>(weekCount).fill(minWeekHeight);

export function makeWeekWindow({ scope, VirtualScrollerLogic, selectedDate$, viewportWidth$, viewportHeight$, showColumnOf }: Options) {
  let displayRangeStart = getWindowStart(selectedDate$.getValue());
  const weekRecords = new Map<number, Week>();
  const weeksToRender$ = ObservableValue<Week[]>([]);
  const canvasOffsetTop$ = ObservableValue(0);
  const rowHeights$ = ObservableValue(makeRowHeights());
  const scroller = VirtualScrollerLogic({
    viewportWidth$,
    viewportHeight$,
    columnWidth$: viewportWidth$,
    columnCount$: ObservableValue(1),
    rowHeight$: ObservableValue(minWeekHeight),
    rowHeights$,
    rowCount$: ObservableValue(weekCount),
    preRenderRows,
  });
  const { scrollTop$ } = scroller;

  /** True while the grid scrolls by itself. This does not choose a date, and the intermediate states are not rendered. */
  let skipUpdate = false;
  /** The last date that was selected by scrolling, which therefore must not scroll the grid. */
  let reachedDate: Moment | undefined;

  function getWeek(weekIndex: number): Week {
    const known = weekRecords.get(weekIndex);
    if (known) return known;
    const weekDays = weekDayIndices.map((column) => makeGridDay(displayRangeStart, weekIndex * 7 + column));
    const week = { weekIndex, weekDays };
    weekRecords.set(weekIndex, week);
    return week;
  }

  /** Returns the weeks within reach, out of those that the scroller would render. */
  function findWeeksToRender(): number[] {
    const weekIndices = range(scroller.firstRenderedRowIndex$.getValue(), scroller.lastRenderedRowIndex$.getValue() + 1);
    let bottom = scroller.getScrollTopForRow({ rowIndex: weekIndices[0] }) - scrollTop$.getValue();
    return weekIndices.filter((weekIndex) => {
      const top = bottom;
      bottom += rowHeights$.getValue()[weekIndex];
      return bottom > -preRenderDistance && top < viewportHeight$.getValue() + preRenderDistance;
    });
  }

  const getSteadyTop = (scrollTop = scrollTop$.getValue()) => scrollTop - (scrollTop % eventStep);
  const steadyTop$ = computed(scope, [scrollTop$], getSteadyTop, { distinctUntilChanged: true });

  /** Returns the part of a week, in pixels from its top, whose events are drawn. */
  function getReach(weekIndex: number): [top: number, bottom: number] {
    // read directly, because rows are added before the observable is updated
    const top = getSteadyTop() - scroller.getScrollTopForRow({ rowIndex: weekIndex });
    return [top - eventDistance, top + eventStep + viewportHeight$.getValue() + eventDistance];
  }

  function render() {
    if (skipUpdate) return;
    const weeks = findWeeksToRender().map(getWeek);
    const rendered = weeksToRender$.getValue();
    canvasOffsetTop$.setValue(scroller.getScrollTopForRow({ rowIndex: weeks[0].weekIndex }));
    if (weeks[0] === rendered[0] && weeks.length === rendered.length) return;
    weeksToRender$.setValue(weeks);
  }

  function moveSelf(move: () => void) {
    skipUpdate = true;
    move();
    skipUpdate = false;
    render();
  }

  const getWeekIndexOfDate = (date: Moment) => Math.floor((toDayNumber(date) - toDayNumber(displayRangeStart)) / 7);

  /** `y` counts from the top of the viewport. Returns -1 outside the rows. */
  function getWeekIndexAt(y: number): number {
    let rest = y + scrollTop$.getValue();
    if (rest < 0) return -1;
    return rowHeights$.getValue().findIndex((height) => {
      rest -= height;
      return rest < 0;
    });
  }

  function scrollToDate(date: Moment) {
    if (date === reachedDate) return;
    moveSelf(() => {
      const weekIndex = getWeekIndexOfDate(date);
      if (weekIndex < 0 || weekIndex >= weekCount) {
        displayRangeStart = getWindowStart(date);
        weekRecords.clear();
        rowHeights$.setValue(makeRowHeights());
      }
      scrollTop$.setValue(scroller.getScrollTopForRow({ rowIndex: getWeekIndexOfDate(date) }));
    });
    showColumnOf(date);
  }

  function onScrolled() {
    if (skipUpdate) return;
    const date = addDays(displayRangeStart, getWeekIndexAt(viewportHeight$.getValue() / 2) * 7);
    const former = selectedDate$.getValue();
    if (date.isSame(former)) return;
    reachedDate = date;
    // Browsers delay timers during a scroll, and with them the digest that shows the new month in the header. So run one at once.
    if (!date.isSame(former, 'month')) inDigest(scope, () => selectedDate$.setValue(date));
    else selectedDate$.setValue(date);
  }

  function onWeekHeightsChanged(changes: readonly (readonly [weekIndex: number, height: number | undefined])[]) {
    const heights = [...rowHeights$.getValue()];
    const firstIndex = scroller.viewport$.getValue().rows.partiallyVisible.firstIndex;
    let growthAbove = 0;
    let hasChanged = false;
    for (const [weekIndex, height] of changes) {
      // a row that is hidden or being removed reports 0
      if (!height || height === heights[weekIndex]) continue;
      if (weekIndex <= firstIndex) growthAbove += height - heights[weekIndex];
      heights[weekIndex] = height;
      hasChanged = true;
    }
    if (!hasChanged) return;
    const scrollTop = scrollTop$.getValue() + growthAbove;
    moveSelf(() => {
      rowHeights$.setValue(heights);
      scrollTop$.setValue(scrollTop);
    });
  }

  let scrollTopOnScreen: number | undefined;
  /** A sheet shows the whole month of the header, whose first weeks may be out of reach. */
  function showMonthOnPaper() {
    if (document.documentElement.matches('.tavrin-is-drawn-for-paper')) {
      scrollTopOnScreen ??= scrollTop$.getValue();
      const rowIndex = getWeekIndexOfDate(selectedDate$.getValue().clone().startOf('month'));
      moveSelf(() => scrollTop$.setValue(scroller.getScrollTopForRow({ rowIndex })));
    } else if (scrollTopOnScreen !== undefined) {
      const scrollTop = scrollTopOnScreen;
      scrollTopOnScreen = undefined;
      moveSelf(() => scrollTop$.setValue(scrollTop));
    }
  }
  addEventListener(printingEvent, showMonthOnPaper);

  onScopeEnd(
    scope,
    () => removeEventListener(printingEvent, showMonthOnPaper),
    selectedDate$.stream(scrollToDate),
    scrollTop$.onChange(onScrolled),
    // subscribed after the scroller's own observers, so that its rendered rows are up to date
    scroller.viewport$.onChange(render),
    scroller.destroy,
  );

  return {
    weeksToRender$: weeksToRender$.readOnly(),
    canvasOffsetTop$: canvasOffsetTop$.readOnly(),
    canvasHeight$: scroller.canvasHeight$,
    scrollTop$,
    getDisplayRangeStart: () => displayRangeStart,
    getWeekIndexAt,
    getReach,
    onReachChanged: (draw: () => void) => ObservableValue.onChange([steadyTop$, viewportHeight$], draw),
    onWeekHeightsChanged,
  };
}

export type WeekWindow = ReturnType<typeof makeWeekWindow>;
