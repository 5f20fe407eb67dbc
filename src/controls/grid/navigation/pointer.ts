import { ignoreCancel } from '../../../binding/ignoreCancel';
import type { Injector } from '../../../framework/injectables';
import type { TableCellControlScope, TableNavigationParameters } from '../../contracts';
import type { CellCursor } from './cellCursor';

/** Handles clicks on cells, on the link that opens an entry, and outside the table. Returns a clean-up function. */
export function followPointer($injector: Injector, table: TableNavigationParameters, cursor: CellCursor, isPaused: () => boolean) {
  const selection = $injector.get('CollectionServiceSelectedEntries');
  const { list, domBuilder } = table;
  const ofList = { listId: list.id };
  const container = domBuilder.getContainer()[0];
  const opensEntry = $injector.get('tavrinIsOnMobile')
    ? '.tavrin-collection-details, .virtual-scroller-sticky-columns-canvas > .tavrin-collection-row-container'
    : '.tavrin-collection-details';

  let pressedCell: TableCellControlScope | undefined;
  /** Whether the next press outside clears the selection. */
  let isArmed = false;

  function onPressOutside(target: Element) {
    if (target.closest('.tavrin-entry-detail-popup')) return cursor.leaveEditNow();
    if (target.closest('.tavrin-ui-dialog-window, .virtual-scroller-scrollbar-rail-x, .virtual-scroller-scrollbar-rail-y')) return;
    cursor.leaveEditNow();
    const wasArmed = isArmed;
    isArmed = Boolean(target.closest('.tavrin-collection-select-field'));

    const fakeListEntry = cursor.getFakeListEntry();
    if (fakeListEntry && target.closest('.tavrin-collection-row--add-entry, .tavrin-collection-edit-button-field')) {
      void cursor.startEntry(fakeListEntry);
    }
    const isInRow = container.contains(target) && target.closest('[list-entry-uuid]');
    const isKept = selection.countSelectedListEntries(ofList) > 1 || selection.isEntrySelectionModeActive(ofList);
    if (wasArmed && !isArmed && !isInRow && !isKept) void cursor.setSelected();
  }

  function onMouseDown(event: MouseEvent) {
    const target = event.target as Element;
    pressedCell = event.button === 0 ? domBuilder.getScopeOf(target) : undefined;
    if (event.button !== 2 && !pressedCell && !isPaused() && target.isConnected) onPressOutside(target);
  }

  async function openEntry(uuid: string) {
    const rowIndex = table.findRowIndex(uuid);
    if (rowIndex < 0) return;
    const fakeListEntry = cursor.getFakeListEntry();
    if (fakeListEntry?.uuid === uuid) await cursor.createConfirmedEntry(fakeListEntry);
    const [listEntry] = await table.loadRange({ start: rowIndex, end: rowIndex });
    if (listEntry.shortId) await $injector.get('TavrinUrlService').goToEntryState({ entryAllId: listEntry.shortId });
    else await ignoreCancel($injector.get('EntryService').openEntryModal({ list, listEntry }));
  }

  function onClick(event: MouseEvent) {
    const cell = pressedCell;
    pressedCell = undefined;
    const report = (error: unknown) => console.warn('A click in the table had no effect.', error);
    if (cell) {
      isArmed = true;
      // Dragging over several rows and clicking buttons in a cell prevent the default.
      if (!event.defaultPrevented) cursor.setFocused(cell).catch(report);
      return;
    }
    const target = event.target as Element;
    const uuid = container.contains(target) && target.closest(opensEntry)?.closest('[list-entry-uuid]')?.getAttribute('list-entry-uuid');
    if (uuid) openEntry(uuid).catch(report);
  }

  const listeners = new AbortController();
  // Use the capture phase, so that the edit ends before other handlers change the selection.
  document.addEventListener('mousedown', onMouseDown, { signal: listeners.signal, capture: true });
  document.addEventListener('click', onClick, { signal: listeners.signal });
  return () => listeners.abort();
}
