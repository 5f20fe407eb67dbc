import { clamp, noop } from 'lodash-es';
import { getFocused } from '../../../binding/utils/focus';
import type { Injector } from '../../../framework/injectables';
import type { ListEntry, Uuid } from '../../../shared/records';
import { getElementCategoryName } from '../../../shared/utils/elementCategoryName';
import type { TableCellControlScope as Cell, TableNavigationParameters } from '../../contracts';
import { isWritten } from '../clipboardValues';
import { type CellIndex, findDestination, type Move } from './movement';

/** Rows and columns can be added and removed, so the cursor stores the UUID. The index is used if that one no longer exists. */
interface Position {
  index: number;
  uuid?: Uuid;
}

type Values = Record<string, unknown>;

/** The most rows that are loaded to find the one of the cursor. More would take seconds. */
const longestSearch = 10_000;

export type CellCursor = ReturnType<typeof makeCellCursor>;

/**
 * The selected cell of one table, its edit and the new-entry row. The selection itself lives in the list page; the cursor
 * writes it, and follows when something else does.
 *
 *     nothing selected ──move, click──▶ selected ──Enter, click, typing──▶ focused
 *            ▲──────selection emptied──────┘ ◀──move, Enter, Esc, scrolled away──┘
 */
export function makeCellCursor($injector: Injector, table: TableNavigationParameters) {
  const $rootScope = $injector.get('$rootScope');
  const selection = $injector.get('CollectionServiceSelectedEntries');
  const TavrinStore = $injector.get('TavrinStore');
  const TavrinUrlService = $injector.get('TavrinUrlService');
  const { virtualScroller, domBuilder, list } = table;
  const ofList = { listId: list.id };

  let row: Position = { index: 0 };
  let column: Position = { index: 0 };
  /** The start of a range selection. */
  let pivot: Position = { index: 0 };
  let hasSelection = false;
  let focused: Cell | undefined;
  let fakeListEntry: ListEntry | undefined;
  /** The entry of the last new row that was dropped. A dialog over one of its cells may save its value afterwards. */
  let droppedListEntry: ListEntry | undefined;
  /** The entries that were created here. */
  const confirmations = new Map<Uuid, PromiseLike<ListEntry>>();
  /** The row that the user has added last. Forgotten as soon as the user edits an entry that was not created here. */
  let latestAdded: Uuid | undefined;
  /** The row of the cursor, if somebody else has removed it. */
  let removedRow: Uuid | undefined;
  /** Whether the user is typing a value for the removed row. It is dropped, and Enter continues with the next row. */
  let isSkippingRow = false;
  let mayEdit = false;
  /** Whether entries can be hidden from the user. An empty one would be, unless the user sees all that they add. */
  let hidesEntries = false;
  let isStopped = false;
  let isWritingSelection = false;
  let latestSelect = 0;

  const categoryNameOf = ({ element }: Cell) => getElementCategoryName(element, TavrinStore.getEcMap());
  const getRowCount = () => virtualScroller.getRowCount() - domBuilder.getStaticRowCount();
  const getColumnCount = () => table.getColumns().length;
  const orNearest = (found: number, { index }: Position, count: number) => (found >= 0 ? found : clamp(index, 0, Math.max(0, count - 1)));
  const locateRow = (position: Position) => orNearest(position.uuid ? table.findRowIndex(position.uuid) : -1, position, getRowCount());
  const findColumnIndex = (uuid?: Uuid) => table.getColumns().findIndex((element) => element.uuid === uuid);
  const locate = (): CellIndex => ({
    rowIndex: locateRow(row),
    columnIndex: orNearest(findColumnIndex(column.uuid), column, getColumnCount()),
  });
  /** Whether the cursor is at the place of a removed row. Nothing is selected there until the cursor moves. */
  const isRowRemoved = () => hasSelection && row.uuid !== undefined && row.uuid === removedRow && table.findRowIndex(row.uuid) < 0;
  /**
   * Returns the selected cell. Undefined if somebody else has removed its row or field, so that typed text does not go to the cell
   * in its place.
   */
  function getSelected() {
    const cell = hasSelection ? domBuilder.getScopeAt(locate()) : undefined;
    const isSame = (position: Position, uuid: Uuid | undefined) => !position.uuid || position.uuid === uuid;
    return cell && isSame(row, cell.listEntry.uuid) && isSame(column, cell.element.uuid) ? cell : undefined;
  }

  function scrollTo({ rowIndex, columnIndex }: CellIndex) {
    virtualScroller.scrollTo({
      rowIndex: domBuilder.getScrollerRowIndexForDataRowIndex(rowIndex),
      columnIndex: domBuilder.getScrollerColumnIndexForDataColumnIndex(columnIndex),
      minimalMovement: true,
    });
    domBuilder.render();
  }

  /** Ends the edit before the value has been saved, so that the next key does not go to an input that is being removed. */
  function leaveEdit(): PromiseLike<unknown> | undefined {
    const cell = focused;
    focused = undefined;
    if (cell && !confirmations.has(cell.listEntry.uuid)) latestAdded = undefined;
    return cell?.setToRead();
  }
  // The store reports refused changes.
  const leaveEditNow = () => void leaveEdit()?.then(undefined, () => {});

  function createConfirmedEntry(listEntry: ListEntry) {
    const { uuid } = listEntry;
    const known = confirmations.get(uuid);
    if (known) return known;
    if (fakeListEntry?.uuid === uuid) fakeListEntry = undefined;
    latestAdded = uuid;
    const created = TavrinStore.dispatch<ListEntry>(TavrinStore.entry({ ...ofList, uuid }).create({ ...listEntry } as Values));
    created.catch(() => $rootScope.$emit('tavrin-collection-fakerow-removed', listEntry));
    confirmations.set(uuid, created);
    return created;
  }

  function dropNewEntryRow() {
    if (!fakeListEntry) return;
    droppedListEntry = fakeListEntry;
    fakeListEntry = undefined;
    $rootScope.$emit('tavrin-collection-fakerow-removed', droppedListEntry);
  }

  function dropAbandonedNewEntryRow() {
    const uuids = selection.getSelectedListEntryUuids(ofList);
    if (uuids.length === 1 && uuids[0] === fakeListEntry?.uuid && !selection.getSelectAllFlag(ofList)) return;
    dropNewEntryRow();
  }

  /**
   * Creates the entry of a new row before it has a value. If an empty entry could be hidden from the user, the row waits for the first value
   * instead, or what is being typed would be lost.
   */
  function startEntry(listEntry: ListEntry, canWait = true): PromiseLike<ListEntry> | undefined {
    if (!hidesEntries || !canWait) return createConfirmedEntry(listEntry);
    if (fakeListEntry !== listEntry) dropNewEntryRow();
    fakeListEntry = listEntry;
    return undefined;
  }

  async function select(cell: CellIndex, pivotIndex = cell.rowIndex) {
    const request = ++latestSelect;
    const start = Math.min(pivotIndex, cell.rowIndex);
    const entries = await table.loadRange({ start, end: Math.max(pivotIndex, cell.rowIndex) });
    const entry = entries[cell.rowIndex - start];
    const element = table.getColumns()[cell.columnIndex];
    if (isStopped || request !== latestSelect || !entry || !element) return;

    row = { index: cell.rowIndex, uuid: entry.uuid };
    column = { index: cell.columnIndex, uuid: element.uuid };
    pivot = { index: pivotIndex, uuid: entries[pivotIndex - start]?.uuid };
    hasSelection = true;
    scrollTo(cell);
    isWritingSelection = true;
    selection.replaceSelection({ ...ofList, selectedUuids: entries.map(({ uuid }) => uuid) });
    selection.replaceElementSelection({ ...ofList, listElementUuids: [element.uuid] });
    isWritingSelection = false;
    dropAbandonedNewEntryRow();

    const focus = getFocused();
    if (!focus || domBuilder.getContainer()[0].contains(focus)) getSelected()?.focusMe();
    if (TavrinUrlService.isEntryOpen() && entries.length === 1 && entry.uuid !== fakeListEntry?.uuid) {
      void TavrinUrlService.goToEntryState({ entryAllId: entry.shortId ?? entry.uuid });
    }
  }

  async function addNewEntryRow(columnIndex: number) {
    if (!mayEdit) return;
    const entry = await table.getFakeListEntry();
    if (isStopped) return;
    fakeListEntry = entry;
    $rootScope.$emit('tavrin-collection-fakerow-added', entry);
    // The row is dropped by any other change of the selection, so select its entry first.
    isWritingSelection = true;
    selection.replaceSelection({ ...ofList, selectedUuids: [entry.uuid] });
    isWritingSelection = false;
    await select({ rowIndex: getRowCount() - 1, columnIndex });
  }

  /** The next row has taken the place of a removed one, so the cursor is between two rows. */
  function findOrigin({ x, y, tabBehavior }: Move): CellIndex {
    const origin = locate();
    const leavesRow = y !== 0 || tabBehavior;
    return isRowRemoved() && leavesRow ? { ...origin, rowIndex: row.index - (x + y > 0 ? 1 : 0) } : origin;
  }

  async function move(by: Move) {
    if (getColumnCount() === 0) return;
    const isFillingIn = !by.extend && Boolean(by.tabBehavior || focused || isSkippingRow);
    if (isRowMissing()) await findRow();
    const origin = locate();
    // End the edit first, because saving a value in the new-entry row creates its entry. Do not wait for the save, which takes
    // seconds while a long list is loading: the next key would have to wait too.
    const saved = leaveEdit();
    isSkippingRow = false;
    // Home and End do not leave the row either
    const isJump = !by.extend && by.y === 0 && Math.abs(by.x) === getColumnCount();
    const nextColumn = isJump ? clamp(by.x, 0, getColumnCount() - 1) : locate().columnIndex + by.x;
    if (isRowRemoved() && (by.tabBehavior || isJump) && table.getColumns()[nextColumn]) {
      column = { index: nextColumn, uuid: table.getColumns()[nextColumn].uuid };
      return;
    }
    const size = { rowCount: getRowCount(), columnCount: getColumnCount(), hasNewEntryRow: fakeListEntry !== undefined };
    const from = findOrigin(by);
    const destination = findDestination(from, by, size);
    // If the user has filled in a new row, and others are below it by now, what is typed next is for another new row. They are entries of
    // somebody else, or the user's own if the rows were sorted again.
    const isOvertaken = isFillingIn && row.uuid !== undefined && row.uuid === latestAdded && destination.rowIndex === from.rowIndex + 1;
    const isNew = destination.rowIndex >= size.rowCount || isOvertaken;
    if (!isNew) await select(destination, by.extend ? locateRow(pivot) : undefined);
    else if (!by.extend) await addNewEntryRow(destination.columnIndex);
    const arrival = latestSelect;
    saved?.then(undefined, () => {
      // Return to the refused value, unless the user has moved on.
      if (latestSelect === arrival && !focused) void select(origin);
    });
  }

  async function selectCellAt(cell: CellIndex) {
    leaveEditNow();
    await select(cell);
  }

  async function setSelected(cell?: Cell) {
    if (cell?.isDestroyed) return;
    if (cell) return selectCellAt({ rowIndex: cell.getTableViewDataRowIndex(), columnIndex: cell.getTableViewDataColumnIndex() });
    leaveEditNow();
    selection.resetElementSelection(ofList);
    selection.resetSelection(ofList);
  }

  async function setFocused(cell: Cell) {
    if (cell === focused) return;
    await setSelected(cell);
    if (!mayEdit) return;
    // the dialogs for people, files and other entries save each change themselves, which needs an entry
    const savesAtEnd = isWritten(categoryNameOf(cell)) || categoryNameOf(cell) === 'Categories';
    if (fakeListEntry?.uuid === cell.listEntry.uuid) await startEntry(fakeListEntry, savesAtEnd);
    // The rows may have been drawn again meanwhile, with other cells.
    const shown = getSelected();
    if (isStopped || shown?.listEntry.uuid !== cell.listEntry.uuid || shown.element.uuid !== cell.element.uuid) return;
    focused = shown;
    shown.setToEdit();
  }

  /** Called with the first character in the selected cell. */
  function startEdit(cell: Cell) {
    if (cell === focused) return;
    leaveEditNow();
    focused = cell;
    // names are looked up in the background, so the row may have been left by then
    if (fakeListEntry?.uuid === cell.listEntry.uuid) void startEntry(fakeListEntry, isWritten(categoryNameOf(cell)));
    if (selection.countSelectedListEntries(ofList) === 1) return;
    pivot = row;
    isWritingSelection = true;
    selection.replaceSelection({ ...ofList, selectedUuids: [cell.listEntry.uuid] });
    isWritingSelection = false;
  }

  const isRowMissing = () => hasSelection && row.uuid !== undefined && row.uuid !== removedRow && table.findRowIndex(row.uuid) < 0;
  /**
   * Loads the missing row of the cursor. After all rows were loaded again, a sorted table may show it far away. What is typed next
   * would otherwise go to the entry in its place.
   */
  async function findRow() {
    await table.loadRange({ start: row.index, end: row.index });
    if (isRowMissing() && getRowCount() <= longestSearch) await table.loadRange({ start: 0, end: getRowCount() - 1 });
    if (isRowMissing()) removedRow = row.uuid;
  }

  /** Returns the selected cell, and scrolls it into view. */
  function revealSelected() {
    if (isRowRemoved()) isSkippingRow = true;
    else if (hasSelection) scrollTo(locate());
    return getSelected();
  }

  let lastSeen = '';
  function followSelection() {
    const uuids = selection.getSelectedListEntryUuids(ofList);
    const [elementUuid] = selection.getSelectedListElementUuids(ofList);
    const isAll = selection.getSelectAllFlag(ofList);
    const seen = [isAll, uuids.length, uuids[0], uuids.at(-1), elementUuid].join();
    const isNew = seen !== lastSeen;
    lastSeen = seen;
    if (isWritingSelection || !isNew) return;

    if (!isAll) hasSelection = uuids.length > 0 || (elementUuid !== undefined && isRowRemoved());
    if (uuids.length > 0 && !isAll) {
      row = { index: row.index, uuid: uuids.at(-1) };
      pivot = { index: pivot.index, uuid: uuids[0] };
      if (elementUuid) column = { index: column.index, uuid: elementUuid };
      const { rowIndex, columnIndex } = locate();
      [row.index, column.index] = [rowIndex, columnIndex];
    }
    if (focused !== getSelected()) leaveEditNow();
    dropAbandonedNewEntryRow();
  }

  const subscriptions = [
    selection.onChange(followSelection),
    TavrinStore.currentUser()
      .hasPermissionsStream({ ...ofList, workspaceId: list.workspaceId, permissions: ['updateListEntries'] })
      .subscribe((isPermitted) => {
        mayEdit = isPermitted;
      }),
  ];
  TavrinStore.access({ ...ofList, workspaceId: list.workspaceId })
    .load()
    .then(({ entryRestrictions, provider }) => {
      hidesEntries = Boolean(entryRestrictions) || provider === 'PUBLIC';
    }, noop);
  followSelection();
  // Save unsaved input when the page is closed. Phones close pages in the background without this event.
  window.addEventListener('beforeunload', leaveEditNow);
  subscriptions.push(() => window.removeEventListener('beforeunload', leaveEditNow));
  if ($injector.get('tavrinIsOnMobile')) {
    const { documentIsVisible$ } = $injector.get('TavrinGlobalEventService');
    subscriptions.push(documentIsVisible$.onChange((isVisible) => isVisible || leaveEditNow()));
  }

  return {
    getRowCount,
    getColumnCount,
    getSelected,
    revealSelected,
    isRowMissing,
    findRow,
    getCursorElement: () => table.getColumns()[locate().columnIndex],
    getFocused: () => focused,
    hasSelection: () => hasSelection,
    mayEdit: () => mayEdit,
    getFakeListEntry: () => fakeListEntry,
    hidesEntries: () => hidesEntries,
    findNewEntry: (uuid: Uuid) =>
      confirmations.has(uuid) ? undefined : [fakeListEntry, droppedListEntry].find((entry) => entry?.uuid === uuid),
    move,
    selectCellAt,
    setSelected,
    setFocused,
    startEdit,
    leaveEditNow,
    isSkippingRow: () => isSkippingRow && isRowRemoved(),
    onRowsRemoved(indices: readonly number[]) {
      if (indices.includes(row.index)) removedRow = row.uuid;
      const rowIndex = row.uuid === undefined ? -1 : table.findRowIndex(row.uuid);
      row.index = rowIndex >= 0 ? rowIndex : row.index - indices.filter((index) => index < row.index).length;
    },
    leaveEditOf(cell: Cell) {
      if (cell !== focused) return;
      isSkippingRow = isRowRemoved();
      leaveEditNow();
    },
    startEntry,
    createConfirmedEntry,
    stop() {
      leaveEditNow();
      isStopped = true;
      for (const unsubscribe of subscriptions) unsubscribe();
      // The entry of the new-entry row was never created, so it must not stay selected in the next view.
      if (fakeListEntry) selection.resetSelection(ofList);
    },
  };
}
