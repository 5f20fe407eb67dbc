import { expose, onScopeEnd } from '../../binding/screen';
import { drawElement } from '../../binding/utils/drawElement';
import { jQuery } from '../../framework/jquery';
import type { ListEntry } from '../../shared/records';
import type { ScrollerConfig, VirtualScrollerApi, Wrapper } from '../../ui/contracts';
import type { BoardContext } from './boardContext';
import type { Cell } from './cellData';
import type { CardUpdates } from './cellUpdates';

/** Stored on the row, because a dragged row can end up in another cell. */
const CARD_SCOPE = 'tavrin-kanban-view--badge-data--scope';
const ROW_RESIZED = 'tavrin-kanban-view-row-resized';
/** How long a revealed card is kept in view after the last card around it has loaded, while the cards get their real heights. */
const REVEAL_TIME = 500;
/** How many cards below the rendered ones are loaded before they come into view. */
const LOADED_AHEAD = 20;
/** The number of cards that a new cell draws at first. More would be removed again once these have their real heights. */
const FIRST_CARDS = 6;
/** Marks a row that the user has touched. It may have an open menu or other work for its entry, so it is not reused for another. */
const USED = 'tav-no-recycle';

export interface CardScroller {
  api: VirtualScrollerApi;
  reveal(rowIndex: number): void;
}

/** Shows the cards of one cell. Rows start as placeholders and are filled when their entries have loaded. */
export function makeCardScroller(context: BoardContext, scope: angular.IScope, container: JQLite, cell: Cell): CardScroller {
  const { $injector, model, cardDrake, cellUpdates, headerObjectsHandler } = context;
  const { badgeConfig$ } = context.viewSettingsHandler;
  const TavrinBadgeUtils = $injector.get('TavrinBadgeUtils');
  const VirtualScroller = $injector.get('VirtualScroller');
  const isOnMobile = $injector.get('tavrinIsOnMobile');
  const rowHeight = TavrinBadgeUtils.getMinHeightForWrapper();
  const canvas = jQuery(drawElement('div', '')).appendTo(container);
  const { index } = VirtualScroller.ATTRIBUTES;
  const indexOf = (row: Wrapper) => Number(row.attr(index));

  const dataAdapter = VirtualScroller.DataAdapter({
    async loadRange({ start, end }) {
      const entries = await model.cells.loadListEntries(cell, { skip: start, limit: end - start + 1 });
      if (!api.isDestroyed() && !context.dragGate.isDragging()) model.publishEntries();
      return entries;
    },
  });

  /* --------------------------------------------------------------------- measuring */

  /** Linked cards, which replace their placeholders in the next frame. */
  const linkedCards = new Map<Wrapper, HTMLElement>();
  let revealed: { rowIndex: number; until: number } | undefined;

  function scrollToRevealed() {
    if (!revealed || performance.now() > revealed.until || cell.filteredTotal === 0) return;
    api.scrollTo({ rowIndex: Math.min(revealed.rowIndex, cell.filteredTotal - 1), minimalMovement: true });
  }

  /**
   * The heights of the rendered rows, while the scroller applies them. Reading them one by one between its changes would force a layout
   * each time.
   */
  let heights: Map<number, number> | undefined;

  function place() {
    // Cards that load late still move the revealed one.
    if (revealed && (linkedCards.size > 0 || emptyRows.size > 0)) revealed.until = performance.now() + REVEAL_TIME;
    for (const [row, card] of linkedCards) row.attr('role', 'row')[0].replaceChildren(card);
    linkedCards.clear();
  }

  function measure() {
    // A cell out of view has no layout. The observer below reports when it is back.
    if (!container[0].isConnected) return undefined;
    const rows = [...canvas[0].children].map((row) => [Number(row.getAttribute(index)), row.getBoundingClientRect().height] as const);
    heights = new Map(rows);
    const render = api.measure();
    heights = undefined;
    return () => {
      render();
      scrollToRevealed();
    };
  }

  function measureSoon() {
    if (!api.isDestroyed()) cellUpdates.measureSoon(updates);
  }

  /** Makes the container as high as its cards, up to the height of the column, regardless of how many are rendered. */
  function reserveHeight(height: number) {
    if (!isOnMobile) canvas.css('min-height', Math.min(height, window.innerHeight));
  }

  /* -------------------------------------------------------------------------- rows */

  const emptyRows = new Set<Wrapper>();
  /** Rows that are being reused for other entries. */
  const reusedRows = new Map<Wrapper, ListEntry>();
  let hasCards = false;

  const setEntryOfRow = (row: Wrapper, { uuid, listId }: ListEntry) =>
    row.attr({ 'list-entry-uuid': uuid, 'list-id': listId, 'selection-key': uuid });

  function linkCard(row: Wrapper, listEntry: ListEntry) {
    emptyRows.delete(row);
    const cardScope = scope.$new();
    expose(cardScope, { listEntry, badgeConfig$, headerObjectsHandler });
    cardScope.$on($injector.get('TavrinBadgeEvents').rendered, () => row.trigger(ROW_RESIZED));
    setEntryOfRow(row, listEntry).data(CARD_SCOPE, cardScope);

    const card = drawElement('div', '');
    card.role = 'gridcell';
    context.link.card(cardScope, (clone) => clone?.appendTo(card));
    linkedCards.set(row, card);
    measureSoon();
  }

  function showOtherEntry(row: Wrapper, listEntry: ListEntry) {
    const cardScope = row.data(CARD_SCOPE);
    cardScope.listEntry = listEntry;
    cardScope.$broadcast($injector.get('TavrinBadgeEvents').rerender, listEntry);
  }

  /** Returns whether the load has succeeded. */
  async function load(rowIndex: number) {
    try {
      await dataAdapter.get({ index: rowIndex });
      return true;
    } catch (error) {
      console.error('The cards could not be loaded.', error);
      dataAdapter.reset();
      if (!api.isDestroyed()) context.onLoadFailed();
      return false;
    }
  }

  function loadAhead() {
    const rowIndex = Math.max(0, api.getFirstRenderedRowIndex()) + canvas[0].childElementCount + LOADED_AHEAD;
    if (rowIndex < cell.filteredTotal && !cell.entries[rowIndex]) void load(rowIndex);
  }

  async function loadRow(row: Wrapper) {
    const { version } = cell;
    if (!(await load(indexOf(row))) || !emptyRows.has(row)) return;
    if (cell.entries[indexOf(row)] || cell.version !== version) fillSoon();
    else console.error('ListEntry not found');
  }

  function fill() {
    if (reusedRows.size > 0) measureSoon();
    for (const [row, listEntry] of reusedRows) showOtherEntry(row, listEntry);
    reusedRows.clear();
    const isFirst = !hasCards;
    for (const row of isFirst ? [...emptyRows].slice(0, FIRST_CARDS) : emptyRows) {
      const listEntry = cell.entries[indexOf(row)];
      if (listEntry) linkCard(row, listEntry);
      else void loadRow(row);
    }
    hasCards ||= linkedCards.size > 0;
    if (isFirst && hasCards) requestAnimationFrame(fillSoon);
    return isFirst && hasCards;
  }

  const updates: CardUpdates = { fill, place, measure };
  function fillSoon() {
    if (emptyRows.size > 0 || reusedRows.size > 0) cellUpdates.fillSoon(updates);
  }

  const config: ScrollerConfig = {
    skipParameterValidation: true,
    container,
    canvas,
    useNativeScrollingWhenPossible: isOnMobile,
    rowCount: cell.filteredTotal,
    preRenderRows: 5,
    rowHeight,
    dynamicRowHeight: true,
    getDynamicRowHeight: ({ rowIndex }) => heights?.get(rowIndex) || api.getSize({ rowIndex }) || rowHeight,
    paddingScrollbarRailY: 3,
    minHeightScrollbarY: 20,
    renderRow({ rowIndex }) {
      const row = TavrinBadgeUtils.getPlaceholder({ rowHeight: api.getSize({ rowIndex }) || rowHeight });
      emptyRows.add(row.addClass('tavrin-kanban-view__entry'));
      fillSoon();
      return row;
    },
    refillRow({ row, rowIndex }) {
      const listEntry = cell.entries[rowIndex];
      const isReady = row.data(CARD_SCOPE) && !linkedCards.has(row) && !row[0].hasAttribute(USED) && !context.dragGate.isDragging();
      if (!listEntry || !isReady) return false;
      reusedRows.set(setEntryOfRow(row, listEntry), listEntry);
      fillSoon();
      return true;
    },
    onBeforeRowRemoved({ row }) {
      emptyRows.delete(row);
      reusedRows.delete(row);
      linkedCards.delete(row);
      row.data(CARD_SCOPE)?.$destroy();
    },
    onAfterRender({ canvasHeight }) {
      reserveHeight(canvasHeight);
      loadAhead();
    },
    onAfterRowCountChanged({ newRowCount }) {
      if (newRowCount === 0) reserveHeight(0);
    },
  };

  /** Positions have shifted, so ranges that were requested before are outdated. */
  const shifting =
    <Parameters extends unknown[]>(change: (...parameters: Parameters) => void) =>
    (...parameters: Parameters) => {
      dataAdapter.reset();
      change(...parameters);
      measureSoon();
    };

  const { drag } = model.cells;
  const dragAdapter = VirtualScroller.DragulaRowAdapter({
    // Removed here, because the drake belongs to the view and outlives this board.
    drake: {
      on(name, listener) {
        cardDrake.on(name, listener);
        onScopeEnd(scope, () => cardDrake.off(name, listener));
      },
    },
    moveDataOfRow: shifting(({ oldRowIndex, newRowIndex }) => drag.move(cell, oldRowIndex, newRowIndex)),
    removeDataOfRow: shifting(({ rowIndex }) => drag.leave(cell, rowIndex)),
    addDataOfRow: shifting(({ rowIndex }) => drag.enter(cell, rowIndex)),
  });

  reserveHeight(cell.filteredTotal * rowHeight);
  const api: VirtualScrollerApi = VirtualScroller(dragAdapter.attachToConfig(config));
  cell.rows = {
    add: shifting((rowIndex) => api.addRowAt({ rowIndex })),
    remove: shifting((rowIndex) => api.removeRowAt({ rowIndex })),
    move: shifting((oldRowIndex, newRowIndex) => api.moveRow({ oldRowIndex, newRowIndex })),
    update: measureSoon,
    redraw: shifting(() => {
      if (cell.filteredTotal === 0) reserveHeight(0);
      api.rerenderViewport({ newRowCount: cell.filteredTotal });
    }),
  };

  const markAsUsed = ({ target }: Event) => (target as Element).closest('.tavrin-kanban-view__entry')?.setAttribute(USED, '');
  for (const type of ['pointerdown', 'touchstart', 'focusin', 'drop'])
    container[0].addEventListener(type, markAsUsed, { capture: true, passive: true });
  const observer = new ResizeObserver(measureSoon);
  observer.observe(container[0]);
  measureSoon();
  container.on(ROW_RESIZED, measureSoon).on('wheel touchstart pointerdown', () => {
    revealed = undefined;
  });
  if (isOnMobile) $injector.get('tavrinUiScrollpaneInit')({ scope, element: container, attributes: {} as angular.IAttributes });
  onScopeEnd(scope, badgeConfig$.onChange(measureSoon), () => {
    observer.disconnect();
    cellUpdates.forget(updates);
    emptyRows.clear();
    reusedRows.clear();
    cell.rows = undefined;
    api.destroy({ clearDOM: false });
  });

  return {
    api,
    reveal(rowIndex) {
      revealed = { rowIndex, until: performance.now() + REVEAL_TIME };
      scrollToRevealed();
      measureSoon();
    },
  };
}
