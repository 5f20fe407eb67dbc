import { isEqual } from 'lodash-es';
import type { ReadOnlyObservableValue } from '../../binding/contracts';
import { printingEvent } from '../../binding/directives/observeSize';
import { followRight } from '../../binding/followRight';
import { ObservableValue } from '../../binding/observableValue';
import { onScopeEnd } from '../../binding/screen';
import type { OpenValueDialog } from '../../controls/contracts';
import type { Injector } from '../../framework/injectables';
import type { List, ListElement, User } from '../../shared/records';
import { getElementCategoryName } from '../../shared/utils/elementCategoryName';
import { assignUser } from './cells/dialogEditors';
import { makeCellEditors } from './cells/editors';
import { findColumnChanges } from './columnChanges';
import { makeDomBuilder } from './domBuilder';
import { makeHeaderCells } from './headerCells';
import { ADD_FIELD_COLUMN_WIDTH, getDataIndexOf, LEFT_COLUMN_WIDTHS, LEFT_COLUMNS, RANGE_SIZE, STATIC_ROWS, TOP_ROWS } from './layout';
import { getFakeListEntry } from './newEntry';
import { makeSelectionMarks } from './selectionMarks';
import type { TableRows } from './tableRows';

interface Needs {
  $injector: Injector;
  scope: angular.IScope;
  element: JQLite;
  list: List;
  rows: TableRows;
  columns$: ReadOnlyObservableValue<readonly ListElement[]>;
  getWidth(element: ListElement): number;
}

/** The interval in milliseconds for checking the date, because dates change their colour at midnight. */
const CLOCK_INTERVAL = 10_000;

export type TableGrid = ReturnType<typeof initTableVirtualScroller>;

/**
 * Creates the virtual grid of a table with its keyboard navigation. It updates itself for columns and selection; the caller reports changed
 * rows.
 */
export function initTableVirtualScroller({ $injector, scope, element, list, rows, columns$, getWidth }: Needs) {
  const navigation = $injector.get('ControlServiceArrowNavigation');
  const selection = $injector.get('CollectionServiceSelectedEntries');
  const TavrinStore = $injector.get('TavrinStore');
  const VirtualScroller = $injector.get('VirtualScroller');
  const { highlightedFilterStrings$ } = $injector.get('ListFilterService');
  const { instant } = $injector.get('$translate');
  const isOnMobile = $injector.get('tavrinIsOnMobile');

  const container = element.find('.tavrin-collection-body-container');
  const footer = element.find('.tavrin-table-view-aggregations-row__cells')[0];
  const rowHeight = isOnMobile ? 42 : 32;
  const rightColumns = $injector.get('AuthenticationService').currentUser ? 1 : 0;
  /** The fields as the grid knows them. They differ from `columns$` during a column update. */
  let columns = columns$.getValue();
  const getColumns = () => columns;
  const getGridColumnCount = () => LEFT_COLUMNS + columns.length + rightColumns;
  const mayEdit$ = followRight(scope, TavrinStore, list, 'updateListEntries');
  const mayReadComments$ = followRight(scope, TavrinStore, list, 'getListActivities');
  const openDialogs = new Set<OpenValueDialog>();

  const dataAdapter = VirtualScroller.DataAdapter({
    rangeSize: RANGE_SIZE - 1,
    loadRange: (range) =>
      rows.loadRange(range).catch((error) => {
        // The rows keep their placeholders, and are requested again after the next reset.
        console.warn('Rows of the table could not be loaded.', error);
        return [];
      }),
  });
  /** Loads the range that contains the row. Ranges start at multiples of their size, so they never overlap. */
  const requestRangeOf = (index: number) => dataAdapter.get({ index: index - (index % RANGE_SIZE) });
  const marks = makeSelectionMarks(selection, list.id);
  marks.read();
  const staticCells = element.find('.tavrin-table-view__static-header-cells').children();
  const headerCells = makeHeaderCells({ scope, $compile: $injector.get('$compile'), staticCells, getColumns });

  const domBuilder = makeDomBuilder({
    container: container[0],
    headerCells,
    marks,
    getColumns,
    getGridColumnCount,
    getGridRowCount: (): number => grid.getRowCount(),
    getEditor: makeCellEditors($injector),
    getEntry(index) {
      const entry = rows.getAt(index);
      if (!entry) void requestRangeOf(index);
      return entry;
    },
    mayReadComments: mayReadComments$.getValue,
    texts: {
      openEntry: instant('TABLE_VIEW.OPEN_ENTRY'),
      addEntry: instant('LIST_ENTRIES.ADD_ENTRY', $injector.get('SharedAppLogic').getEntryInterpolateParamsForList(list)),
    },
    cellContext: {
      $injector,
      list,
      navigation,
      openDialogs,
      saves: new Map(),
      getDataIndexOf,
      drawCellValue: $injector.get('drawCellValue'),
      mayEdit: mayEdit$.getValue,
      getHighlights: ({ id }) => highlightedFilterStrings$.getValue()[id],
    },
  });

  /** Loads the neighbouring ranges before they come into view, because a row that is first drawn empty is drawn twice. */
  function loadAhead(scrollTop: number, height: number) {
    const [first, perPage] = [Math.floor(scrollTop / rowHeight), Math.ceil(height / rowHeight)];
    for (let distance = 0; distance < 3 * perPage; distance++) {
      for (const index of [first + perPage + distance, first - distance]) {
        if (index >= 0 && index < rows.getCount() && !rows.getAt(index)) return void requestRangeOf(index);
      }
    }
  }

  let mayHaveDraft = $injector.get('TextDrafts').getKeys().length > 0;
  /** Continues the edit of a text that was not saved when the page ended, if it is in view. */
  function resumeDraft() {
    const cells = mayHaveDraft && mayEdit$.getValue() ? container[0].querySelectorAll('.tavrin-collection-control') : [];
    if (cells.length === 0) return;
    mayHaveDraft = false;
    for (const node of cells) {
      if (domBuilder.getScopeOf(node)?.resumeDraft()) return;
    }
  }

  const grid = VirtualScroller({
    container,
    canvas: container.find('.tavrin-table-view-canvas'),
    skipParameterValidation: true,
    // The grid moves its canvases only when it renders. On touch screens the rate also paces a flick.
    fps: isOnMobile ? 30 : 120,
    stickyRows: TOP_ROWS,
    stickyColumns: LEFT_COLUMNS,
    rowHeightIsAccurate: true,
    columnWidthIsAccurate: true,
    rowCount: rows.getCount() + STATIC_ROWS,
    rowHeight,
    preRenderRows: 5,
    columnCount: getGridColumnCount(),
    columnWidth: 35,
    preRenderColumns: 1,
    dynamicColumnWidth: true,
    getDynamicColumnWidth({ columnIndex }) {
      const column = columns[columnIndex - LEFT_COLUMNS];
      return column ? getWidth(column) : (LEFT_COLUMN_WIDTHS[columnIndex] ?? ADD_FIELD_COLUMN_WIDTH);
    },
    columnCanvasSelector: '.tavrin-collection-row',
    renderRow: domBuilder.renderRow,
    renderColumn: domBuilder.renderColumn,
    refillRow: domBuilder.refillRow,
    onBeforeRowRemoved: domBuilder.onBeforeRowRemoved,
    onBeforeColumnRemoved: domBuilder.onBeforeColumnRemoved,
    onAfterRender({ scrollLeft, scrollTop, containerHeight }) {
      footer.style.transform = `translateX(${-scrollLeft}px)`;
      loadAhead(scrollTop, containerHeight);
      if (mayHaveDraft) setTimeout(resumeDraft);
    },
  });

  /** Corrects the scroll offsets after the grid has shrunk, because they may be beyond its end. */
  function settle() {
    grid.scrollTop(grid.scrollTop());
    grid.scrollLeft(grid.scrollLeft());
    container.attr({ 'aria-rowcount': grid.getRowCount(), 'aria-colcount': getGridColumnCount() });
    domBuilder.refresh();
  }

  /** The keyboard of a phone makes the window lower. An edit ends when its row is no longer drawn, so scroll before the grid renders. */
  function keepCellInView() {
    const cell = navigation.getSelected();
    if (!cell || !(navigation.isEditing() || container[0].contains(document.activeElement))) return;
    grid.measure();
    grid.scrollTo({
      rowIndex: cell.getTableViewDataRowIndex() + TOP_ROWS,
      columnIndex: cell.getTableViewDataColumnIndex() + LEFT_COLUMNS,
      minimalMovement: true,
    });
  }

  function measure() {
    // The grid only estimates columns that it has not measured, and would not scroll far enough to reach them.
    grid.sizeChanged({ columnIndex: getGridColumnCount() - 1 });
    grid.sizeChanged();
    settle();
  }

  function updateColumns(next: readonly ListElement[]) {
    const [before, after] = [columns, next].map((elements) => elements.map(({ uuid }) => uuid));
    const changes = findColumnChanges(before, after);
    const scrollLeft = grid.scrollLeft();
    if (changes) {
      columns = columns.filter((_column, index) => !changes.removed.includes(index));
      grid.removeColumns({ columnIndices: changes.removed.map((index) => index + LEFT_COLUMNS) });
      for (const index of changes.added) {
        columns = columns.toSpliced(index, 0, next[index]);
        grid.addColumnAt({ columnIndex: index + LEFT_COLUMNS });
      }
    }
    columns = next;
    if (!changes) grid.rerenderViewport({ newColumnCount: getGridColumnCount() });
    headerCells.keepOnly(columns);
    if (isEqual(before, after)) return domBuilder.refresh();
    measure();
    grid.scrollLeft(scrollLeft);
  }

  const isOfCategory = (pattern: RegExp) => (element: ListElement) => pattern.test(getElementCategoryName(element, TavrinStore.getEcMap()));
  const redrawDates = () => domBuilder.redraw(isOfCategory(/^Date$|_at$/));
  const clock = setInterval(redrawDates, CLOCK_INTERVAL);
  const resizeObserver = new ResizeObserver(measure);
  resizeObserver.observe(container[0]);
  addEventListener('resize', keepCellInView);
  addEventListener(printingEvent, measure);

  container[0].addEventListener('click', (event) => {
    const cell = domBuilder.getScopeOf(event.target as Element);
    cell?.editor.onClick?.(cell, event);
  });
  container.on('tavrin-assign-user', ({ target }, user: User) => {
    const cell = domBuilder.getScopeOf(target);
    if (cell) assignUser(cell, user);
  });

  measure();
  onScopeEnd(
    scope,
    navigation.start({
      virtualScroller: grid,
      list,
      rowHeight,
      getColumns,
      getFakeListEntry: () => getFakeListEntry($injector, list),
      findRowIndex: rows.findRowIndex,
      loadRange: rows.loadRange,
      domBuilder: {
        getContainer: () => container,
        getStaticRowCount: () => STATIC_ROWS,
        getScrollerRowIndexForDataRowIndex: (index) => index + TOP_ROWS,
        getScrollerColumnIndexForDataColumnIndex: (index) => index + LEFT_COLUMNS,
        getScopeAt: domBuilder.getScopeAt,
        getScopeOf: domBuilder.getScopeOf,
        // Measures one column with a known width, because that is the fastest way to make the grid render.
        render: () => grid.sizeChanged({ columnIndex: 0 }),
      },
    }),
    columns$.onChange(updateColumns),
    selection.onChange(() => {
      marks.read();
      domBuilder.refresh();
    }),
    $injector.get('ReminderService').onChange(redrawDates),
    $injector
      .get('$rootScope')
      .$on('tavrin-unsaved-cell-text-changed', (_event, elementUuid) => domBuilder.redraw(({ uuid }) => uuid === elementUuid)),
    $injector.get('TextfieldControlService').isMarkdownReady$.onChange(() => domBuilder.redraw()),
    ObservableValue.onChange([mayEdit$, mayReadComments$], () => {
      domBuilder.refresh();
      resumeDraft();
      domBuilder.redraw(isOfCategory(/^(Textfield|Files)$/));
    }),
    () => {
      clearInterval(clock);
      resizeObserver.disconnect();
      removeEventListener('resize', keepCellInView);
      removeEventListener(printingEvent, measure);
      for (const dialog of openDialogs) dialog.abandon();
      grid.destroy();
    },
  );

  return {
    container,
    marks,
    measure,
    virtualScroller: grid,
    refresh: () => void (grid.isDestroyed() || domBuilder.refresh()),
    dropChangesOf: domBuilder.dropChangesOf,
    getFirstVisibleRow: () => Math.floor(grid.scrollTop() / rowHeight),

    /** Called when all rows were replaced. */
    rebuild() {
      dataAdapter.reset();
      navigation.onRowsRemoved([]);
      grid.rerenderViewport({ newRowCount: rows.getCount() + STATIC_ROWS });
      settle();
    },
    addRows(indices: readonly number[]) {
      grid.addRows({ rowIndices: indices.map((index) => index + TOP_ROWS) });
      settle();
    },
    removeRows(indices: readonly number[]) {
      const scrollTop = grid.scrollTop();
      dataAdapter.reset();
      navigation.onRowsRemoved(indices);
      // Keep the scroll position relative to the rows in view.
      const above = indices.filter((index) => (index + 1) * rowHeight <= scrollTop).length;
      grid.removeRows({ rowIndices: indices.map((index) => index + TOP_ROWS) });
      grid.scrollTop(scrollTop - above * rowHeight);
      settle();
    },
  };
}
