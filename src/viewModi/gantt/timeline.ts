/** Manages the time axis beside the field columns. */
import { sum } from 'lodash-es';
import { ObservableValue } from '../../binding/observableValue';
import { computed } from '../../binding/screen';
import type { ListElement, Uuid } from '../../shared/records';
import { makeEndlessAxis } from '../timeAxis/endlessAxis';
import { distinct, type GanttContext, type GanttFields, type GanttRows } from './ganttData';
import { ROW_HEIGHT } from './geometry';

export function makeTimeline({ $injector, scope, view }: GanttContext, fields: GanttFields, rows: GanttRows) {
  const { isOnMobilePhone } = $injector.get('$rootScope');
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

  const viewportHeight$ = ObservableValue(0);
  const axis = makeEndlessAxis({
    $injector,
    scope,
    view,
    defaultUnit: 'week',
    rowHeight: ROW_HEIGHT,
    rowCount$: computed(scope, [rows.rows$, fields.canCreateListEntries$], ({ length }, canCreate) => length + (canCreate ? 2 : 1)),
    totalWidthOfFixedColumns$,
    viewportWidth$: ObservableValue(0),
    viewportHeight$,
  });
  const { scrollTop$ } = axis.scrollerLogic;

  function ensureVisibilityOfListEntryRow(uuid: Uuid) {
    const rowIndex = rows.getRowIndex(uuid);
    if (!rowIndex) return;
    const lowest = (rowIndex + 1) * ROW_HEIGHT - viewportHeight$.getValue();
    // The header covers one row.
    scrollTop$.setValue(Math.min(Math.max(scrollTop$.getValue(), lowest), (rowIndex - 1) * ROW_HEIGHT));
  }

  return { ...axis, columns$, resizedColumn$, totalWidthOfFixedColumns$, ensureVisibilityOfListEntryRow };
}
export type Timeline = ReturnType<typeof makeTimeline>;

/** The state that the drawing code and the gestures of a view share. */
export interface Gantt extends GanttContext {
  element: HTMLElement;
  scroller: HTMLElement;
  fields: GanttFields;
  rows: GanttRows;
  timeline: Timeline;
}
