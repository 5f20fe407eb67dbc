/** The endless time axis. The canvas stays small: when scrolling reaches one of its ends, its start date moves. */
import { clamp, debounce, sum } from 'lodash-es';
import { ObservableValue } from '../../binding/observableValue';
import { computed, onScopeEnd } from '../../binding/screen';
import { moment } from '../../shared/dateTime';
import type { ListElement, Uuid } from '../../shared/records';
import { distinct, type GanttContext, type GanttFields, type GanttRows } from './ganttData';
import { type Axis, type Day, daysPerColumn, fromDay, getX, ROW_HEIGHT, type TimeSpan, toDay, type Unit, units } from './geometry';

export const [MIN_ZOOM, MAX_ZOOM] = [0.2, 1];

export function makeTimeline({ $injector, scope, view }: GanttContext, fields: GanttFields, rows: GanttRows) {
  const { isOnMobile, isOnMobilePhone } = $injector.get('$rootScope');
  const settings = fields.viewSettings$.getValue();
  const unit$ = ObservableValue<Unit>(units.find((unit) => unit === settings.unit) ?? 'week');
  const zoom$ = ObservableValue.normalized(settings.zoomFactor || 0.5, (zoom: number) => clamp(zoom, MIN_ZOOM, MAX_ZOOM));

  const resizedColumn$ = ObservableValue<{ uuid: Uuid; width: number } | null>(null);
  const getStoredWidth = (element: ListElement) =>
    Math.max(0, Number.parseInt(view.getWidthOfElement(element) ?? '', 10)) ||
    (element.isPrimary ? 350 : fields.getCategoryName(element) === 'Subentries' ? 100 : 150);
  const columns$ = computed(
    scope,
    [fields.visibleListElements$, resizedColumn$, fields.view$],
    (elements, resized) =>
      elements.map((listElement) => ({
        listElement,
        width: resized?.uuid === listElement.uuid ? resized.width : getStoredWidth(listElement),
      })),
    distinct,
  );
  const totalWidthOfFixedColumns$ = computed(scope, [columns$], (columns) =>
    isOnMobilePhone ? 0 : 50 + sum(columns.map(({ width }) => width)),
  );

  function makeAxis(firstDay: Day): Axis {
    const unit = unit$.getValue();
    const columnWidth = Math.round(zoom$.getValue() * (unit === 'day' ? 400 : 1000));
    const startOfTimeline = toDay(fromDay(firstDay).startOf(unit));
    return { unit, startOfTimeline, columnWidth, widthPerDay: columnWidth / daysPerColumn[unit], minTimeSpanWidth: isOnMobile ? 50 : 30 };
  }
  const axis$ = ObservableValue(makeAxis(toDay(moment())));
  const [viewportWidth$, viewportHeight$] = [ObservableValue(0), ObservableValue(0)];
  const columnCount$ = computed(scope, [axis$, viewportWidth$], ({ unit, columnWidth }, width) =>
    unit === 'day' ? Math.max(60, Math.ceil(width / columnWidth) + 10) : Math.max(20, Math.ceil(width / columnWidth) + 5),
  );
  const scrollerLogic = $injector.get('VirtualScrollerLogic')({
    viewportWidth$,
    viewportHeight$,
    rowHeight$: ObservableValue(ROW_HEIGHT),
    columnWidth$: computed(scope, [axis$], ({ columnWidth }) => columnWidth),
    rowCount$: computed(scope, [rows.listEntries$, fields.canCreateListEntries$], ({ length }, canCreate) => length + (canCreate ? 2 : 1)),
    columnCount$,
    preRenderRowsChunkSize: 30,
  });
  const { scrollLeft$, scrollTop$ } = scrollerLogic;

  const dateSections$ = computed(scope, [axis$, columnCount$], ({ startOfTimeline, unit }, length): TimeSpan[] => {
    const getStart = (index: number) => toDay(fromDay(startOfTimeline).add(index, unit));
    return Array.from({ length }, (_, index) => ({ start: getStart(index), end: getStart(index + 1) - 1 }));
  });

  /** The fractional day at a distance from the left edge of the scroll container. */
  const getDayAt = (x: number, axis = axis$.getValue()) => axis.startOfTimeline + (scrollLeft$.getValue() + x) / axis.widthPerDay;
  /** Between the fixed columns and the right edge. */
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
    const { startOfTimeline, unit, columnWidth } = axis$.getValue();
    const columns =
      direction * Math.round((columnCount$.getValue() - scrollerLogic.viewport$.getValue().columns.completelyVisible.total) / 2);
    axis$.setValue(makeAxis(toDay(fromDay(startOfTimeline).add(columns, unit))));
    scrollLeft$.setValue(offset - columns * columnWidth);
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
      // The size comes first: the browser limits the offsets to it.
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

  const saveSoon = debounce(fields.saveView, 500);
  onScopeEnd(
    scope,
    ObservableValue.onChange([unit$, zoom$], (unit, zoomFactor) => {
      centerOn(getDayAt(getMiddleX()));
      view.extendSettings({ unit, zoomFactor });
      saveSoon();
    }),
    saveSoon.flush,
    scrollerLogic.destroy,
  );

  function ensureVisibilityOfListEntryRow(uuid: Uuid) {
    const rowIndex = rows.rowIndices$.getValue().get(uuid);
    if (!rowIndex) return;
    const lowest = (rowIndex + 1) * ROW_HEIGHT - viewportHeight$.getValue();
    // The header covers one row.
    scrollTop$.setValue(Math.min(Math.max(scrollTop$.getValue(), lowest), (rowIndex - 1) * ROW_HEIGHT));
  }

  const visibleDays$ = computed(
    scope,
    [axis$, totalWidthOfFixedColumns$, viewportWidth$, scrollLeft$],
    (axis, fixedWidth, width): TimeSpan => ({ start: Math.floor(getDayAt(fixedWidth, axis)), end: Math.floor(getDayAt(width, axis)) }),
    distinct,
  );

  return {
    unit$,
    zoom$,
    axis$,
    columns$,
    resizedColumn$,
    totalWidthOfFixedColumns$,
    scrollerLogic,
    visibleDays$,
    /** With one more on each side, so that scrolling shows no gap. */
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
    ensureVisibilityOfListEntryRow,
  };
}
export type Timeline = ReturnType<typeof makeTimeline>;

/** What the drawing and the gestures of one view share. */
export interface Gantt extends GanttContext {
  element: HTMLElement;
  scroller: HTMLElement;
  fields: GanttFields;
  rows: GanttRows;
  timeline: Timeline;
}
