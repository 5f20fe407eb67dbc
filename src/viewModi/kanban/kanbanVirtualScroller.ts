/*
 * Draws the board in a virtual scroller and returns the interface through which the keyboard and
 * other features reach its cells. The model supplies the sort orders and cells, renderColumn turns
 * a position into the cell for its values, and built cells are kept in a map, so that scrolling or
 * reordering reattaches them instead of building them again. Changes of the model or of the
 * permissions lead to rerender, while changes of size are collected for the next animation frame.
 * The scroller has to exist before sizes are applied and the model is started, and the end of the
 * scope takes everything down.
 */
import { memoize, once } from 'lodash-es';
import { followRight } from '../../binding/followRight';
import { ObservableValue } from '../../binding/observableValue';
import { onScopeEnd } from '../../binding/screen';
import { drawElement } from '../../binding/utils/drawElement';
import { focusWithoutScrolling, getFocused } from '../../binding/utils/focus';
import { type Injector, inject } from '../../framework/injectables';
import { jQuery } from '../../framework/jquery';
import { lazyModule } from '../../framework/modules';
import type { ScrollerConfig, VirtualScrollerApi } from '../../ui/contracts';
import { drawAddControl } from './addColumn';
import { placeOfNewCard } from './addItemControl';
import { type BoardContext, classes } from './boardContext';
import { makeBoardModel } from './boardModel';
import { type Cell, indexOfEntry } from './cellData';
import { type BuiltCell, buildCell, drawColumn } from './cellElement';
import { makeCellUpdates } from './cellUpdates';
import { indexOfCombination, valuesToPath } from './combinations';
import type { Axis, BoardOptions, CellPosition, CellValues, Combination, KanbanApi, KanbanListApi } from './contracts';
import { getColumnWidth, getDynamicRowHeight, getMaxRowHeight } from './geometry';
import { attachHeaderDragAndDrop } from './headerDragAndDrop';
import { makeHeaderObjectsHandler } from './headerObjects';
import { printLoadedCards } from './printedBoard';

function compileTemplates($injector: Injector): BoardContext['link'] {
  const compile = (key: string) => $injector.get('$compile')($injector.get('$templateCache').get<string>(key)?.trim() ?? '');
  return {
    card: compile('/lazy-modules/tavrin.viewModi.kanban/kanban-card'),
    header: compile('/lazy-modules/tavrin.viewModi.kanban/kanban-cell-header'),
    addItemControl: compile('/lazy-modules/tavrin.viewModi.kanban/kanban-add-item-control'),
    placeholder: compile('/lazy-modules/tavrin.viewModi.kanban/kanban-empty-cell'),
  };
}

/**
 * Without the right to create entries, or if the list creates them in a dialog, the cells offer no
 * input. In the dialog case the value stays false for the life of the board.
 */
function followInlineCreation($injector: Injector, { scope, list$ }: BoardOptions) {
  const list = list$.getValue();
  return $injector.get('EntryService').useDialogForCreationOfEntriesInList({ list })
    ? ObservableValue(false).readOnly()
    : followRight(scope, $injector.get('TavrinStore'), list, 'createListEntries');
}

/** Builds the board as a virtual scroller with a row for each section. Cells belong to their values and not to their positions. */
function buildBoard($injector: Injector, link: BoardContext['link'], options: BoardOptions): KanbanApi {
  const { scope, scrollContainer, cardDrake } = options;
  const VirtualScroller = $injector.get('VirtualScroller');
  const isOnMobile = $injector.get('tavrinIsOnMobile');
  const isOnPhone = $injector.get('tavrinIsOnMobilePhone');
  const { id: listId, workspaceId } = options.list$.getValue();

  // The function rerender is hoisted, but it uses the scroller, which is assigned further down. It
  // must not be called before that.
  const model = makeBoardModel($injector, options, rerender);
  const { cells, orders } = model;
  const hasSections = model.getElementY() !== undefined;
  const useDynamicRowHeight = hasSections && !isOnMobile;
  // Keyed by the cell object, so a column keeps its element when its position changes. It also
  // holds cells that are currently detached from the page, and the cleanup relies on it to find
  // them.
  const builtCells = new Map<Cell, BuiltCell>();
  // Used up by the first new cell that is rendered at this position, so that scrolling back later
  // does not take the focus again.
  let autofocusTarget: CellPosition | null = options.autofocusFirstAddItemControlIfKanbanListIsEmpty
    ? { rowIndex: 0, columnIndex: 0 }
    : null;

  const context: BoardContext = {
    ...options,
    $injector,
    model,
    cellUpdates: makeCellUpdates(scope),
    link,
    headerObjectsHandler: makeHeaderObjectsHandler($injector, options, model),
    offerInlineCreationOfEntries$: followInlineCreation($injector, options),
    valuesOfFocusedAddItemControl: null,
    focusNextAddedKanbanList(axis) {
      // The first option of a field replaces its empty placeholder.
      const next = axis && orders[axis].filter((values) => values.length > 0 || cells.hasEntries(axis, values)).length;
      autofocusTarget = next === null ? null : axis === 'x' ? { rowIndex: 0, columnIndex: next } : { rowIndex: next, columnIndex: 0 };
    },
  };

  /* ---------------------------------------------------------------------- geometry */

  function mayExtend(axis: Axis) {
    const element = model.getElement(axis);
    if (!element) return false;
    const isOfLabels = model.categoryOf(element).name === 'Categories';
    return (isOfLabels ? options.hasPermissionsToAddCategories$ : options.hasPermissionsToAddListUsers$).getValue();
  }
  // The additional row or column holds the control for adding one. It exists only in the
  // scroller's counts and not in the orders, so indexes have to be checked against the orders
  // before they are used there.
  const countAlong = (axis: Axis) => orders[axis].length + (mayExtend(axis) ? 1 : 0);
  const measureRoom = () => ({ height: scrollContainer.height() ?? 0, width: document.body.clientWidth });
  // Kept between measurements, so that all sizes are computed from the same room until
  // applySizesSoon replaces it.
  let room = measureRoom();
  const maxRowHeight = () => getMaxRowHeight(isOnPhone, room.height, countAlong('y'));
  const columnWidth = () => getColumnWidth(isOnPhone, room.width);

  // A section is as high as its cells need, within the limits passed to getDynamicRowHeight. Only
  // cells that were already built and have a canvas height count, so the height can change when
  // another column scrolls into view.
  function getRowHeight({ rowIndex }: { rowIndex: number }) {
    if (!useDynamicRowHeight) return maxRowHeight();
    const path = valuesToPath(orders.y[rowIndex]);
    const heights = [...builtCells].flatMap(([{ valuesY }, { canvasHeight }]) =>
      valuesToPath(valuesY) === path ? (canvasHeight ?? []) : [],
    );
    return getDynamicRowHeight(heights, $injector.get('TavrinBadgeUtils').getMinHeightForWrapper(), maxRowHeight());
  }

  // Rows that are already drawn do not follow the scroller's settings by themselves, so their
  // heights are set here, and the scroller is told afterwards.
  function applySizes() {
    for (const row of scrollContainer.find(`.${classes.row}`)) {
      row.style.height = `${getRowHeight({ rowIndex: Number(row.getAttribute(VirtualScroller.ATTRIBUTES.index)) })}px`;
    }
    scrollContainer[0].style.setProperty('--kanban-column-width', `${columnWidth()}px`);
    scroller.sizeChanged({ rowHeight: maxRowHeight(), columnWidth: columnWidth() });
  }

  let sizeFrame: number | undefined;
  function applySizesSoon() {
    // Several requests within one frame share a single callback. The handle is cleared first, so
    // that a change caused by applySizes can ask for another frame.
    sizeFrame ??= requestAnimationFrame(() => {
      sizeFrame = undefined;
      // Ignore the on-screen keyboard, which covers half of the screen only for a while.
      if (!$injector.get('TavrinMobileService').isKeyboardOpen()) room = measureRoom();
      applySizes();
    });
  }

  /* --------------------------------------------------------------------- rendering */

  function getBuiltCell(cell: Cell) {
    // With dynamic heights, a cell gets a callback with which it can have the rows resized.
    const built = builtCells.get(cell) ?? buildCell(context, cell, useDynamicRowHeight ? applySizesSoon : undefined);
    builtCells.set(cell, built);
    return built;
  }

  const drawAddCell = (...controls: HTMLElement[]) => drawColumn(...controls).addClass('tavrin-kanban-view__column--add');
  /** Built once, since they may hold a name that the user is typing. */
  const getAddCell = memoize((axis: Axis) => drawAddCell(drawAddControl(context, axis)));
  // The control appears only once along each edge. With 3 columns and 2 sections, the one for
  // columns is at row 0, column 3, and the one for sections at row 2, column 0. The other places
  // along these edges get an empty column as filler.
  function renderAddCell({ rowIndex, columnIndex }: CellPosition) {
    if (rowIndex === 0 && columnIndex === orders.x.length) return getAddCell('x');
    return columnIndex === 0 && rowIndex === orders.y.length ? getAddCell('y') : drawAddCell();
  }

  function renderColumn(position: CellPosition) {
    const { rowIndex, columnIndex } = position;
    if (columnIndex >= orders.x.length || rowIndex >= orders.y.length) return renderAddCell(position);
    const cell = cells.getCell({ valuesX: orders.x[columnIndex], valuesY: hasSections ? orders.y[rowIndex] : undefined });
    // Has to be read before getBuiltCell, which adds the cell to the map.
    const isNew = !builtCells.has(cell);
    const built = getBuiltCell(cell);
    // A natively scrolled element loses its offset when it is removed from the page.
    if (!isNew && isOnMobile) built.scroller.api.scrollTop(0);
    if (isNew && autofocusTarget?.rowIndex === rowIndex && autofocusTarget.columnIndex === columnIndex) {
      // Cleared even if the cell has entries and gets no focus, since the request was meant for
      // this one rendering.
      autofocusTarget = null;
      if (cell.filteredTotal === 0) built.focusAddItemControl();
    }
    return built.column;
  }

  function rerender() {
    // Both are read before the viewport is redrawn, because an element that is detached loses the
    // focus. If the same element is back on the page, it is focused again. Otherwise the input is
    // looked up by its values, which also works if its cell has moved out of view.
    const focused = getFocused();
    const typedIn = context.valuesOfFocusedAddItemControl;
    scroller.rerenderViewport({ newColumnCount: countAlong('x'), newRowCount: countAlong('y') });
    applySizes();
    // Cells lose the focus when they are removed from the page.
    if (focused?.isConnected && !getFocused()) focusWithoutScrolling(focused);
    else if (typedIn && !getFocused()) listApi(typedIn).selectAddItemControl();
    options.updateMobileScrollSnappingState({ columnCount: countAlong('x'), userHasPermissionsToAddColumn: mayExtend('x') });
  }

  const config: ScrollerConfig = {
    skipParameterValidation: true,
    container: scrollContainer,
    useNativeScrollingWhenPossible: isOnMobile,
    rowCount: countAlong('y'),
    rowHeight: maxRowHeight(),
    dynamicRowHeight: useDynamicRowHeight,
    getDynamicRowHeight: useDynamicRowHeight ? getRowHeight : undefined,
    columnCount: countAlong('x'),
    columnWidth: columnWidth(),
    renderRow: (position) =>
      jQuery(drawElement('div', classes.row)).attr('tavrin-ui-scroll-snapping-row', '').css('height', getRowHeight(position)),
    renderColumn,
    onBeforeColumnRemoved({ column }) {
      // Unlike remove(), detach() keeps jQuery's event handlers and data, so the column still
      // works when it is rendered again.
      column.detach();
      return false;
    },
    // The row itself is thrown away, so its columns are taken out first to keep their handlers.
    onBeforeRowRemoved: ({ row }) => void row.children(`.${classes.column}`).detach(),
  };
  // The callbacks given here use the scroller, which is created only afterwards, so they may run
  // only in response to later events.
  attachHeaderDragAndDrop(context, config, {
    rerender,
    scrollIntoView: (position) =>
      scroller.isDestroyed() || scroller.scrollTo({ ...position, animationDuration: 200, minimalMovement: true }),
  });
  const scroller: VirtualScrollerApi = VirtualScroller(config);

  /* ------------------------------------------------------------------------ events */

  /** Ignore hovering while cards scroll past the pointer. */
  function onScrolling({ type }: JQuery.TriggeredEvent, scrollerId: string) {
    // Scroll events that carry the id of another scroller do not concern the board's canvas.
    if (scrollerId !== scroller.getId()) return;
    const canvas = scrollContainer.children(`.${VirtualScroller.CLASSES.canvas}`);
    canvas.css('pointer-events', type === VirtualScroller.EVENTS.scrollStart ? 'none' : '');
  }
  const scrollEvents = `${VirtualScroller.EVENTS.scrollStart} ${VirtualScroller.EVENTS.scrollEnd}`;
  if (!isOnMobile) scrollContainer.on(scrollEvents, onScrolling);

  const onCardDrag = (row: Element) => cells.drag.start(row.getAttribute('list-entry-uuid') ?? '');
  cardDrake.on('drag', onCardDrag).on('dragend', cells.drag.end);
  // Observe the size, since docked panels change it as well.
  const observer = new ResizeObserver(applySizesSoon);
  observer.observe(scrollContainer[0]);

  // The callback runs at the time of printing, so it sees the current orders. A board without
  // sections yields a single row. Cells built for it go into the same map and are removed with the
  // others.
  printLoadedCards(context, () =>
    (hasSections ? orders.y : [undefined]).map((valuesY) =>
      orders.x.map((valuesX) => {
        const cell = cells.getCell({ valuesX, valuesY });
        return { cell, column: getBuiltCell(cell).column };
      }),
    ),
  );

  const { hasPermissionsToAddCategories$, hasPermissionsToAddListUsers$ } = options;
  onScopeEnd(scope, ObservableValue.onChange([hasPermissionsToAddCategories$, hasPermissionsToAddListUsers$], rerender), () => {
    observer.disconnect();
    // A frame that is still pending would otherwise apply sizes to a destroyed scroller.
    if (sizeFrame !== undefined) cancelAnimationFrame(sizeFrame);
    cardDrake.off('drag', onCardDrag).off('dragend', cells.drag.end);
    scrollContainer.off(scrollEvents, onScrolling);
    scroller.destroy();
    // Columns out of view are not in the container, so destroying the scroller cannot reach them.
    // Here remove() is right, as nothing will show them again.
    for (const { column } of builtCells.values()) column.remove();
  });

  applySizes();
  // Comes after the scroller is created and sized, because from here on the model may ask for a
  // new rendering.
  model.start();
  options.updateMobileScrollSnappingState({ columnCount: countAlong('x'), activeIndex: 0, userHasPermissionsToAddColumn: mayExtend('x') });
  // Measure the first cards now instead of in the next frame.
  context.cellUpdates.measure();

  /* ---------------------------------------------------------------------- keyboard */

  function listApi(values: CellValues): KanbanListApi {
    const cell = cells.getCell(values);
    /** Renders the cell if it is out of view, since the keyboard can also reach cells that were never rendered. */
    function show() {
      const columnIndex = indexOfCombination(orders.x, cell.valuesX);
      if (columnIndex === -1 || scroller.isDestroyed()) return undefined;
      // A board without sections has no matching section, so the index of -1 becomes row 0.
      scroller.scrollTo({ columnIndex, rowIndex: Math.max(0, indexOfCombination(orders.y, cell.valuesY)), minimalMovement: true });
      // Render now instead of in the scroller's next frame.
      if (!builtCells.get(cell)?.column[0].isConnected) scroller.sizeChanged();
      return getBuiltCell(cell);
    }
    return {
      valuesX: cell.valuesX,
      valuesY: cell.valuesY,
      count: () => cell.filteredTotal,
      // Takes the two ends in either order and includes both. From 5 to 3 it skips 3 entries and
      // loads 3, which are those at 3, 4 and 5.
      loadRange: (one, other) => cells.loadListEntries(cell, { skip: Math.min(one, other), limit: Math.abs(one - other) + 1 }),
      indexOf: (uuid) => indexOfEntry(cell, uuid),
      countVisibleCards: () => show()?.scroller.api.getViewport().rows.partiallyVisible.total ?? 0,
      reveal: (rowIndex) => show()?.scroller.reveal(rowIndex),
      selectAddItemControl: () => show()?.focusAddItemControl(),
    };
  }

  return {
    listId,
    workspaceId,
    kanbanListScroller: scroller,
    listApi,
    getSortOrderForElementX: () => orders.x,
    getSortOrderForElementY: () => orders.y,
    getElementX: model.getElementX,
    getElementY: model.getElementY,
    offersAddItemControls: () => context.offerInlineCreationOfEntries$.getValue(),
    getValuesOfFocusedAddItemControl: () => context.valuesOfFocusedAddItemControl,
    // Finds only entries that are present in the cells. For a position without a loaded entry,
    // keyAt gives undefined.
    locate(uuid) {
      const found = cells.locate(uuid);
      return found && { index: found.index, keyAt: (position) => found.cell.entries[position]?.uuid };
    },
    // Looks among the loaded cells first. A card that is not there is loaded from the store, and
    // its cell is derived from its values.
    getValuesXYForListEntryUuid: async (uuid) =>
      cells.locate(uuid)?.cell ?? cells.valuesOf(await $injector.get('TavrinStore').entry({ listId, uuid }).load()),
    deselectAllItemControls() {
      scrollContainer.find('.tavrin-add-item-control :focus')[0]?.blur();
      scrollContainer.find(`.${classes.focusedColumn}`).removeClass(classes.focusedColumn);
    },
    // Carries a new card that was begun in one cell over to this board. If its column or section
    // no longer exists, the first one takes its place.
    continueNewCard(begunIn) {
      const nearest = (axis: Axis, values?: Combination) => orders[axis][Math.max(0, indexOfCombination(orders[axis], values))];
      const cell = { valuesX: nearest('x', begunIn.valuesX), valuesY: hasSections ? nearest('y', begunIn.valuesY) : undefined };
      const TextDrafts = $injector.get('TextDrafts');
      const draft = TextDrafts.get(placeOfNewCard(listId, begunIn));
      // Removed before it is stored again, because both places can be the same, and the draft
      // would otherwise be lost.
      TextDrafts.remove(placeOfNewCard(listId, begunIn));
      if (draft) TextDrafts.set(placeOfNewCard(listId, cell), draft);
      // Draw the input with this draft before the next key press.
      scope.$digest();
      listApi(cell).selectAddItemControl();
    },
  };
}

lazyModule('tavrin.viewModi.kanban').factory(
  'KanbanVirtualScroller',
  inject(['$injector'], ($injector) => {
    // The templates are compiled for the first board and shared by later ones. Each card or header
    // is then linked with its own scope.
    const getTemplates = once(() => compileTemplates($injector));
    return (options) => buildBoard($injector, getTemplates(), options);
  }),
);
