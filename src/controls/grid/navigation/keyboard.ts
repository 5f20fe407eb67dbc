import { ignoreCancel } from '../../../binding/ignoreCancel';
import { holdLate, record } from '../../../binding/keys/typeAhead';
import { getFocused, isControl, isForInputMethod, isTextField } from '../../../binding/utils/focus';
import type { Injector } from '../../../framework/injectables';
import type { ListElement, ListEntry } from '../../../shared/records';
import { getElementCategoryName } from '../../../shared/utils/elementCategoryName';
import type { ShortcutAction } from '../../../ui/contracts';
import type { TableNavigationParameters } from '../../contracts';
import { copyCell, getPrintableCharacter, readPasted, toClipboardLines, toClipboardText } from '../clipboardValues';
import type { CellCursor } from './cellCursor';
import { getPageSize } from './movement';

/** Returns whether the key moves the cursor out of an input. All other keys stay in the input. */
const leavesInput = ({ key = '' }: { key?: string }) => ['Tab', 'ArrowUp', 'ArrowDown'].includes(key);

/** Handles the shortcuts, typing and clipboard of a table. Returns a clean-up function. */
export function followKeyboard($injector: Injector, table: TableNavigationParameters, cursor: CellCursor) {
  const $rootScope = $injector.get('$rootScope');
  const selection = $injector.get('CollectionServiceSelectedEntries');
  const ShortcutLogic = $injector.get('TavrinShortcutLogic');
  const getFormats = () => ({
    getFormat: $injector.get('DateControlService').getFormat,
    decimalFormat: $injector.get('AuthenticationService').getUserSettings().decimalFormat,
  });
  const container = table.domBuilder.getContainer();
  const countSelected = () => selection.countSelectedListEntries({ listId: table.list.id });

  /** The store reports refused changes. The cursor stays where it is. */
  const warn = (reason: unknown) => console.warn('A key in the table had no effect.', reason);

  /** Actions run one after the other, so that each starts from the state that the previous one has left, even if the user types fast. */
  let queue: Promise<unknown> = Promise.resolve();
  let queuedCount = 0;
  function enqueue(event: KeyboardEvent | ClipboardEvent | JQuery.TriggeredEvent, action: () => unknown) {
    event.preventDefault();
    queuedCount += 1;
    const play = record(((event as JQuery.TriggeredEvent).originalEvent ?? event) as KeyboardEvent | ClipboardEvent);
    queue = queue
      // if an earlier key has opened a dialog, the dialog gets this key
      .then(() => holdLate(play) || action())
      .catch(warn)
      .finally(() => {
        queuedCount -= 1;
        $rootScope.$applyAsync();
      });
  }

  const isInGrid = () => container[0].contains(getFocused());
  const isInForeignField = () => isTextField(getFocused()) && !isInGrid();
  const moveDown = () => cursor.move({ x: 0, y: 1 });

  function startEdit(allowBulkAction?: boolean) {
    // The edit was started by a character that was still queued when Enter was pressed.
    if (cursor.getFocused() || cursor.isSkippingRow()) return allowBulkAction && moveDown();
    if (allowBulkAction && countSelected() > 1) {
      if (!cursor.mayEdit()) return undefined;
      // Do not block the queue while the dialog is open.
      return void ignoreCancel(
        $injector.get('BulkOperationService').openBulkActionModalForSelectedEntries(cursor.getCursorElement()),
      ).catch(warn);
    }
    const cell = cursor.revealSelected();
    return cell && cursor.setFocused(cell);
  }

  function onTableShortcut(action: ShortcutAction, event: KeyboardEvent | JQuery.TriggeredEvent) {
    const { type, directionX = 0, directionY = 0, tabBehavior, extend, amount } = action;
    const direction = Number(action.direction);
    if ((event as KeyboardEvent).defaultPrevented || isInForeignField()) return;
    const isOnControl = isControl(event.target) && !cursor.getFocused();
    // If no cell is selected, Tab leaves the table. So Escape lets keyboard users leave it.
    if (tabBehavior && (!cursor.hasSelection() || isOnControl || (getFocused() && !isInGrid()))) return;

    if (type === 'SELECT') {
      const rows = amount === 'AMOUNT_ONE_PAGE' ? getPageSize(container.height(), table.rowHeight) : 1;
      enqueue(event, () => cursor.move({ x: directionX, y: directionY * rows, tabBehavior, extend }));
    } else if (type === 'JUMP_X') enqueue(event, () => cursor.move({ x: direction * cursor.getColumnCount(), y: 0, extend }));
    else if (type === 'JUMP_Y') enqueue(event, () => cursor.move({ x: 0, y: direction * cursor.getRowCount(), extend }));
    else if (type === 'START_EDIT' && !isOnControl) enqueue(event, () => startEdit(action.allowBulkAction));
    else if (type === 'REPLACE_EDIT' && countSelected() === 1) enqueue(event, () => cursor.pipeInput(null, true));
  }

  function onControlShortcut({ type }: ShortcutAction, event: KeyboardEvent | JQuery.TriggeredEvent) {
    // During IME composition, Enter and Escape belong to the input method.
    if (isForInputMethod(event) || isInForeignField()) return;
    if (type === 'ACCEPT_EDIT') enqueue(event, () => startEdit(true));
    if (type !== 'ABORT_EDIT') return;
    enqueue(event, async () => {
      await cursor.getEdited()?.reset();
      cursor.leaveEditNow();
    });
  }

  const tableKeys = ShortcutLogic(
    'tableview',
    () => 'tableViewShortcutScope',
    () => true,
    onTableShortcut,
  );
  // Keeps its key access permanently and decides for each key. If access were requested per edit, it would be granted one tick too
  // late, and would take precedence over the dialog that the edit opens.
  const controlKeys = ShortcutLogic(
    'controls-in-table-view',
    // A queued key may be about to start an edit.
    () => (cursor.getEdited() || queuedCount > 0 ? 'controlsInTableViewScope' : null),
    (event) => event.type === 'keydown' && (!cursor.getFocused()?.isEdit || leavesInput(event)),
    onControlShortcut,
  );

  const listeners = new AbortController();
  const { signal } = listeners;
  tableKeys.requestExclusiveKeyAccess();
  controlKeys.requestExclusiveKeyAccess();
  // Use a single listener for both. With two, Enter would start an edit in the first one and end it in the second.
  window.addEventListener('keydown', (event) => (controlKeys.hasKeyListenerAccess(event) ? controlKeys : tableKeys).handleKey(event), {
    signal,
  });

  /** Returns whether typed or pasted text is meant for the selected cell, and not for an input or dialog. */
  const isForCell = (event: Event) =>
    cursor.hasSelection() &&
    !cursor.getFocused()?.isEdit &&
    !isTextField(getFocused()) &&
    !getFocused()?.closest('.tavrin-ui-dialog-window') &&
    controlKeys.hasKeyListenerAccess(event as KeyboardEvent);

  function onKeyPress(event: KeyboardEvent) {
    const character = getPrintableCharacter(event);
    if (character && isForCell(event) && !isControl(event.target)) enqueue(event, () => cursor.pipeInput(character, false));
  }
  function onPaste(event: ClipboardEvent) {
    const readFor = isForCell(event) ? readPasted(event) : undefined;
    if (!readFor) return;
    // keys that are still queued may move the cursor
    enqueue(event, () => {
      const text = readFor(cursor.revealSelected()?.element);
      return text !== undefined && cursor.pipeInput(text, true);
    });
  }
  const toCell = (listEntry: ListEntry, listElement: ListElement) => ({
    listEntry,
    listElement,
    categoryName: getElementCategoryName(listElement, $injector.get('TavrinStore').getEcMap()),
  });
  /** If several rows are selected, returns the texts of their cells in the column. */
  function getSelectedLines(listElement: ListElement) {
    const count = countSelected();
    if (count < 2) return undefined;
    const isSelected = ({ uuid }: ListEntry) => selection.isListEntrySelected({ listId: table.list.id, listEntryUuid: uuid });
    const listEntries = $injector.get('CollectionService').getVisibleEntries().filter(isSelected);
    // Some rows of a large selection may not be loaded.
    if (listEntries.length < count) return undefined;
    return toClipboardLines(
      listEntries.map((listEntry) => toCell(listEntry, listElement)),
      getFormats(),
    );
  }
  function onCopy(event: ClipboardEvent) {
    const cell = isForCell(event) && !String(getSelection()) ? cursor.revealSelected() : undefined;
    if (!cell) return;
    const lines = getSelectedLines(cell.element);
    if (lines !== undefined) event.clipboardData?.setData('text/plain', lines);
    else {
      const own = toCell(cell.listEntry, cell.element);
      copyCell(event.clipboardData, own, cell.getCopyText() ?? toClipboardText(own, getFormats()));
    }
    event.preventDefault();
  }
  document.addEventListener('keypress', onKeyPress, { signal });
  document.addEventListener('paste', onPaste, { signal });
  document.addEventListener('copy', onCopy, { signal });

  return () => {
    listeners.abort();
    tableKeys.releaseExclusiveKeyAccess();
    controlKeys.releaseExclusiveKeyAccess();
  };
}
