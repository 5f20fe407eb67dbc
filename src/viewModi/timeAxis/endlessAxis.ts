/** The endless time axis. The canvas stays small: when the user scrolls to one of its ends, its start date changes. */
import { clamp, debounce } from 'lodash-es';
import type { ObservableValue as Observable, ReadOnlyObservableValue } from '../../binding/contracts';
import { followToday } from '../../binding/dates/today';
import { printingEvent } from '../../binding/directives/observeSize';
import { ObservableValue } from '../../binding/observableValue';
import { computed, onScopeEnd } from '../../binding/screen';
import type { Injector } from '../../framework/injectables';
import { moment } from '../../shared/dateTime';
import type { ViewModel } from '../../workspaces/contracts';
import { type Axis, type Day, daysPerColumn, fromDay, getX, type TimeSpan, toDay, type Unit, units } from './days';

export const [MIN_ZOOM, MAX_ZOOM] = [0.2, 1];
const distinct = { distinctUntilChanged: true };
/** In pixels. Days of which less is in view do not count as visible, because nothing can be seen of their bars. */
const leastVisible = 4;

export interface TimeAxisSettings {
  unit?: Unit;
  zoomFactor?: number;
}

interface Options {
  $injector: Injector;
  scope: angular.IScope;
  /** Stores the unit and the zoom in its settings. */
  view: ViewModel;
  defaultUnit: Unit;
  rowHeight: number;
  /** Includes the header. */
  rowCount$: ReadOnlyObservableValue<number>;
  totalWidthOfFixedColumns$: ReadOnlyObservableValue<number>;
  /** Set by the axis once it is attached. */
  viewportWidth$: Observable<number>;
  viewportHeight$: Observable<number>;
}

export function makeEndlessAxis(options: Options) {
  const { $injector, scope, view, defaultUnit, rowHeight, rowCount$ } = options;
  const { totalWidthOfFixedColumns$, viewportWidth$, viewportHeight$ } = options;
  const { isOnMobile } = $injector.get('$rootScope');
  const settings = view.getSettings<TimeAxisSettings>();
  const unit$ = ObservableValue<Unit>(units.find((unit) => unit === settings.unit) ?? defaultUnit);
  const zoom$ = ObservableValue.normalized(settings.zoomFactor || 0.5, (zoom: number) => clamp(zoom, MIN_ZOOM, MAX_ZOOM));

  function makeAxis(firstDay: Day): Axis {
    const unit = unit$.getValue();
    const columnWidth = Math.round(zoom$.getValue() * (unit === 'day' ? 400 : 1000));
    const startOfTimeline = toDay(fromDay(firstDay).startOf(unit));
    return { unit, startOfTimeline, columnWidth, widthPerDay: columnWidth / daysPerColumn[unit], minTimeSpanWidth: isOnMobile ? 50 : 30 };
  }
  const axis$ = ObservableValue(makeAxis(toDay(moment())));
  const columnCount$ = computed(scope, [axis$, viewportWidth$], ({ unit, columnWidth }, width) =>
    unit === 'day' ? Math.max(60, Math.ceil(width / columnWidth) + 10) : Math.max(20, Math.ceil(width / columnWidth) + 5),
  );
  const scrollerLogic = $injector.get('VirtualScrollerLogic')({
    viewportWidth$,
    viewportHeight$,
    rowHeight$: ObservableValue(rowHeight),
    columnWidth$: computed(scope, [axis$], ({ columnWidth }) => columnWidth),
    rowCount$,
    columnCount$,
    preRenderRowsChunkSize: 30,
  });
  const { scrollLeft$, scrollTop$ } = scrollerLogic;

  const dateSections$ = computed(scope, [axis$, columnCount$], ({ startOfTimeline, unit }, length): TimeSpan[] => {
    const getStart = (index: number) => toDay(fromDay(startOfTimeline).add(index, unit));
    return Array.from({ length }, (_, index) => ({ start: getStart(index), end: getStart(index + 1) - 1 }));
  });

  /** Returns the day, with fractions, at a distance from the left edge of the scroll container. */
  const getDayAt = (x: number, axis = axis$.getValue()) => axis.startOfTimeline + (scrollLeft$.getValue() + x) / axis.widthPerDay;
  /** Returns the middle between the fixed columns and the right edge. */
  const getMiddleX = () => (Math.min(totalWidthOfFixedColumns$.getValue(), viewportWidth$.getValue()) + viewportWidth$.getValue()) / 2;

  function centerOn(day: number) {
    const axis = makeAxis(day);
    axis$.setValue(axis);
    const columnsBefore = Math.round(columnCount$.getValue() / 2);
    axis$.setValue(makeAxis(toDay(fromDay(axis.startOfTimeline).subtract(columnsBefore, axis.unit))));
    scrollLeft$.setValue(Math.round(getX(axis$.getValue(), day) - getMiddleX()));
  }
  const showDate = (day: Day) => centerOn(day + 0.5);
  const showToday = () => showDate(toDay(moment()));

  function shiftAtEdges() {
    const offset = scrollLeft$.getValue();
    // Browsers round the offset, so the right end may be missed by a fraction.
    const direction = offset <= 0 ? -1 : offset >= scrollerLogic.maxScrollLeft$.getValue() - 1 ? 1 : 0;
    if (direction === 0) return;
    const former = axis$.getValue();
    const columns =
      direction * Math.round((columnCount$.getValue() - scrollerLogic.viewport$.getValue().columns.completelyVisible.total) / 2);
    axis$.setValue(makeAxis(toDay(fromDay(former.startOfTimeline).add(columns, former.unit))));
    // by days and not by columns, because months differ in length
    scrollLeft$.setValue(Math.round(offset - getX(former, axis$.getValue().startOfTimeline)));
  }

  function attach(scroller: HTMLElement, canvas: HTMLElement) {
    function measure() {
      const isFirst = viewportWidth$.getValue() === 0;
      viewportWidth$.setValue(scroller.clientWidth);
      viewportHeight$.setValue(scroller.clientHeight);
      if (isFirst) showToday();
    }
    const observer = new ResizeObserver(measure);
    observer.observe(scroller);
    addEventListener(printingEvent, measure);

    let isReadingOffsets = false;
    scroller.addEventListener('scroll', () => {
      isReadingOffsets = true;
      const { scrollLeft, scrollTop } = scroller;
      scrollLeft$.setValue(scrollLeft);
      scrollTop$.setValue(scrollTop);
      isReadingOffsets = false;
      shiftAtEdges();
    });
    onScopeEnd(
      scope,
      () => observer.disconnect(),
      () => removeEventListener(printingEvent, measure),
      // Set the size first, because the browser limits the offsets to it.
      ObservableValue.stream(
        [scrollerLogic.canvasWidth$, scrollerLogic.canvasHeight$, scrollLeft$, scrollTop$],
        (width, height, left, top) => {
          if (isReadingOffsets) return;
          Object.assign(canvas.style, { width: `${width}px`, height: `${height}px` });
          scroller.scrollTo(left, top);
        },
      ),
    );
  }

  // The store reports a failed save. Undo is for changes of the content, so it skips the zoom.
  const saveSoon = debounce(() => void view.save({ addToUndoStack: false }).catch(() => {}), 500);
  onScopeEnd(
    scope,
    ObservableValue.onChange([unit$, zoom$], (unit, zoomFactor) => {
      centerOn(getDayAt(getMiddleX()));
      view.extendSettings<TimeAxisSettings>({ unit, zoomFactor });
      saveSoon();
    }),
    // columns of weeks begin on the user's first day of the week
    $injector.get('TavrinLanguageService').dateLocale$.onChange(() => centerOn(getDayAt(getMiddleX()))),
    saveSoon.flush,
    scrollerLogic.destroy,
  );

  const visibleDays$ = computed(
    scope,
    [axis$, totalWidthOfFixedColumns$, viewportWidth$, scrollLeft$],
    (axis, fixedWidth, width): TimeSpan => ({
      start: Math.floor(getDayAt(fixedWidth + leastVisible, axis)),
      end: Math.floor(getDayAt(width - leastVisible, axis)),
    }),
    distinct,
  );

  /** On a page that stays open overnight, the current day keeps its place, unless the user is looking at another time. */
  followToday(scope).onChange((today, before) => {
    const [day, lastDay] = [toDay(today), toDay(before ?? today)];
    const { start, end } = visibleDays$.getValue();
    if (lastDay >= start && lastDay <= end) scrollLeft$.setValue(scrollLeft$.getValue() + (day - lastDay) * axis$.getValue().widthPerDay);
  });

  return {
    unit$,
    zoom$,
    axis$,
    scrollerLogic,
    visibleDays$,
    /** Includes one more section on each side, so that scrolling shows no gap. */
    visibleSections$: computed(
      scope,
      [dateSections$, visibleDays$],
      (sections, visible) =>
        sections.filter(({ start, end }) => 2 * end - start + 1 >= visible.start && 2 * start - end - 1 <= visible.end),
      distinct,
    ),
    attach,
    getDayAt,
    showDate,
    showToday,
  };
}
export type EndlessAxis = ReturnType<typeof makeEndlessAxis>;
