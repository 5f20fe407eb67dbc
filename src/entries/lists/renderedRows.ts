import { isEqual } from 'lodash-es';
import type { ReadOnlyObservableValue } from '../../binding/contracts';
import { inDigest } from '../../binding/digest';
import { ObservableValue } from '../../binding/observableValue';
import { onScopeEnd } from '../../binding/scopeEnd';
import { computed } from '../../binding/screen';
import type { Injector } from '../../framework/injectables';
import type { Uuid } from '../../shared/records';
import { type EntryRow, findRenderedRows } from './rows';

const titleHeight = 44;

interface Options {
  scope: angular.IScope;
  $injector: Injector;
  element: JQLite;
  rows$: ReadOnlyObservableValue<EntryRow[]>;
  /** The number of rows, loaded or not. */
  rowCount$: ReadOnlyObservableValue<number>;
  /** Returns the number of rows before the first loaded one. */
  getSkipped(): number;
}

/** Draws the rows near the viewport. Each row can have its own height. */
export function makeRenderedRows({ scope, $injector, element, rows$, rowCount$, getSkipped }: Options) {
  const follow = (end: () => void) => onScopeEnd(scope, end);
  /** Returns the index after the last loaded row. */
  const endOf = (rows: readonly EntryRow[]) => getSkipped() + rows.length;
  const rowHeight = $injector.get('tavrinIsOnMobile') ? 50 : 38;
  const heights = new Map<Uuid, number>();
  const heightsChanged$ = ObservableValue(0);
  const viewportWidth$ = ObservableValue(0);
  const viewportHeight$ = ObservableValue(0);
  const heightOf = ({ type, key }: EntryRow) => (type === 'title' ? Math.max(titleHeight, rowHeight) : heights.get(key as Uuid));
  const scroller = $injector.get('VirtualScrollerLogic')({
    viewportWidth$,
    viewportHeight$,
    columnWidth$: viewportWidth$,
    rowHeight$: ObservableValue(rowHeight),
    // no sums are needed if all rows have the same height
    rowHeights$: computed(scope, [rows$, heightsChanged$], (rows) =>
      heights.size > 0 || rows.some(({ type }) => type === 'title')
        ? new Array<number | undefined>(getSkipped()).concat(rows.map(heightOf))
        : null,
    ),
    columnCount$: ObservableValue(1),
    rowCount$,
  });
  follow(scroller.destroy);

  const visibleRows$ = ObservableValue<EntryRow[]>([]);
  const offsetTop$ = ObservableValue(0);
  let rendered: ReturnType<typeof findRenderedRows> | undefined;
  let isDragging = false;
  // also called when the host handles the dragging itself, as boards do
  const setDragging = (isOn: boolean) => {
    isDragging = isOn;
  };
  follow(scope.$root.$on('tavrin-list-entries-dnd:drag', (_event, _scrollerId, item: Element) => setDragging(element[0].contains(item))));
  follow(scope.$root.$on('tavrin-list-entries-dnd:dragend', () => setDragging(false)));
  const isSameRow = (one: EntryRow, other: EntryRow | undefined) =>
    one.key === other?.key && one.index === other?.index && one.listEntry === other?.listEntry && one.title === other?.title;

  function findRowsToRender() {
    const { firstIndex: first, lastIndex: last } = scroller.viewport$.getValue().rows.partiallyVisible;
    return findRenderedRows({ first, last }, rendered, endOf(rows$.getValue()), { keepsRendered: isDragging });
  }
  function renderRows({ isForced = false } = {}) {
    const skipped = getSkipped();
    const rowsOf = ({ first, last }: NonNullable<typeof rendered>) =>
      rows$.getValue().slice(Math.max(0, first - skipped), Math.max(0, last + 1 - skipped));
    const next = findRowsToRender();
    let rows = rowsOf(next);
    // After a jump, the current rows stay until the page has loaded. They are then reused instead of creating new ones.
    if (rows.length === 0 && rendered) rows = rowsOf(rendered);
    else rendered = next;
    offsetTop$.setValue(scroller.getScrollTopForRow({ rowIndex: rows[0]?.index ?? 0 }));
    const shown = visibleRows$.getValue();
    if (!isForced && rows.length === shown.length && rows.every((row, index) => isSameRow(row, shown[index]))) return;
    visibleRows$.setValue(rows);
  }
  let isWaiting = false;
  const renderSoon = () => {
    if (isWaiting) return;
    isWaiting = true;
    scope.$evalAsync(() => {
      isWaiting = false;
      renderRows();
    });
  };
  for (const source of [rows$, heightsChanged$]) follow(source.onChange(renderSoon));
  // scrolling among rows that are already drawn needs no digest
  follow(scroller.viewport$.onChange(() => isEqual(findRowsToRender(), rendered) || renderSoon()));
  const forceRerender = () => inDigest(scope, () => renderRows({ isForced: true }));

  return {
    scroller,
    endOf,
    forceRerender,
    /** Used by the template. */
    shown: {
      visibleRows$,
      canvasHeight$: scroller.canvasHeight$,
      offsetTop$,
      /** The position where the loaded rows end. Null if all rows are loaded. */
      loadedHeight$: computed(scope, [rows$, rowCount$, heightsChanged$], (rows, rowCount) =>
        endOf(rows) < rowCount ? scroller.getScrollTopForRow({ rowIndex: endOf(rows) }) : null,
      ),
      /** The total height of the rows before the loaded ones. */
      skippedHeight$: computed(scope, [rows$], () => getSkipped() * rowHeight),
      viewportWidth$,
      viewportHeight$,
      getStylesForRow: (row: EntryRow) => (row.type === 'title' ? { height: `${heightOf(row)}px` } : { minHeight: `${rowHeight}px` }),

      /** Scrolling is native. Rows that come into view are drawn before the next paint. */
      onScroll(container: HTMLElement) {
        scroller.scrollTop$.setValue(container.scrollTop);
        if (isWaiting && !scope.$root.$$phase) scope.$digest();
      },
      /** Each change moves all rows below, so rows that were measured together cause only one update. */
      onHeightsMeasured(measured: { row: EntryRow; height: number }[]) {
        const changed = measured.filter(
          ({ row, height }) => row.type === 'listEntry' && Math.abs((heightOf(row) ?? rowHeight) - height) >= 0.5,
        );
        for (const { row, height } of changed) heights.set(row.key as Uuid, height);
        if (changed.length > 0) heightsChanged$.setValue(heightsChanged$.getValue() + 1);
      },
    },
  };
}
