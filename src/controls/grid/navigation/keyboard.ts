import { ignoreCancel } from '../../../binding/ignoreCancel';
import { type HeldKey, holdLate, record } from '../../../binding/keys/typeAhead';
import { getFocused, isControl, isForInputMethod, isTextField } from '../../../binding/utils/focus';
import type { Injector } from '../../../framework/injectables';
import type { ListElement, ListEntry } from '../../../shared/records';
import type { ShortcutAction } from '../../../ui/contracts';
import type { CellTarget, TableCellControlScope, TableNavigationParameters } from '../../contracts';
import { getPrintableCharacter, readPasted, toClipboardLines } from '../clipboardValues';
import { leavesLine } from '../goOn';
import type { CellCursor } from './cellCursor';
import { getPageSize } from './movement';

/** Handles the shortcuts, typing and clipboard of a table. Returns a clean-up function. */
export function followKeyboard($injector: Injector, table: TableNavigationParameters, cursor: CellCursor) {
  const $rootScope = $injector.get('$rootScope');
  const selection = $injector.get('CollectionServiceSelectedEntries');
  const ShortcutLogic = $injector.get('TavrinShortcutLogic');
  const CellTexts = $injector.get('CellTexts');
  const container = table.domBuilder.getContainer();
  const countSelected = () => selection.countSelectedListEntries({ listId: table.list.id });

  /** The store reports refused changes. The cursor stays where it is. */
  const warn = (reason: unknown) => console.warn('A key in the table had no effect.', reason);

  /** Actions run one after the other, so that each starts from the state that the previous one has left, even if the user types fast. */
  let queue: Promise<unknown> = Promise.resolve();
  let queuedCount = 0;
  let isFindingRow = false;
  function enqueue(event: KeyboardEvent | ClipboardEvent | JQuery.TriggeredEvent, action: (key: HeldKey) => unknown) {
    event.preventDefault();
    queuedCount += 1;
    const play = record(((event as JQuery.TriggeredEvent).originalEvent ?? event) as KeyboardEvent | ClipboardEvent);
    // A step of its own, because a key must follow the one before it closely: that one may have opened an editor.
    if (!isFindingRow && cursor.isRowMissing()) {
      isFindingRow = true;
      queue = queue
        .then(cursor.findRow)
        .catch(warn)
        .finally(() => {
          isFindingRow = false;
        });
    }
    queue = queue
      // if an earlier key has opened an editor, the editor gets this key
      .then(() => holdLate(play) || action(play))
      .catch(warn)
      .finally(() => {
        queuedCount -= 1;
        $rootScope.$applyAsync();
      });
  }

  const isInGrid = () => container[0].contains(getFocused());
  const isOneCellSelected = () =>
    countSelected() === 1 && selection.getSelectedListElementUuids({ listId: table.list.id }).length === 1 && (!getFocused() || isInGrid());
  const isInForeignField = () => isTextField(getFocused()) && !isInGrid();
  const moveDown = () => cursor.move({ x: 0, y: 1 });

  /** The cell whose value is replaced by what the user types. */
  let typedInto: TableCellControlScope | undefined;

  function startEdit(allowBulkAction?: boolean) {
    if (cursor.getFocused() || cursor.isSkippingRow()) return allowBulkAction && moveDown();
    if (allowBulkAction && countSelected() > 1) {
      if (!cursor.mayEdit()) return undefined;
      // Do not block the queue while the dialog is open.
      return void ignoreCancel(
        $injector.get('BulkOperationService').openBulkActionModalForSelectedEntries(cursor.getCursorElement()),
      ).catch(warn);
    }
    typedInto = undefined;
    const cell = cursor.revealSelected();
    return cell && cursor.setFocused(cell);
  }

  /** Calls back with the selected cell, and with a function that opens its editor. */
  function changeCell(change: (target: CellTarget, openEditor: () => PromiseLike<boolean>) => unknown) {
    const cell = cursor.mayEdit() ? cursor.revealSelected() : undefined;
    if (!cell) return;
    change(cell.getTarget(), async () => {
      await cursor.setFocused(cell);
      return cursor.getFocused()?.isEdit ?? false;
    });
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
    else if (type === 'EMPTY_CELL') enqueue(event, () => changeCell(CellTexts.empty));
  }

  function onControlShortcut({ type, direction }: ShortcutAction, event: KeyboardEvent | JQuery.TriggeredEvent) {
    // During IME composition, Enter and Escape belong to the input method.
    if (isForInputMethod(event) || isInForeignField()) return;
    // in a text, Shift+Enter begins a new line
    if (type === 'ACCEPT_EDIT' && direction === -1) {
      if (cursor.getFocused() && !(event as KeyboardEvent).defaultPrevented) enqueue(event, () => cursor.move({ x: 0, y: -1 }));
    } else if (type === 'ACCEPT_EDIT') enqueue(event, () => startEdit(true));
    if (type !== 'ABORT_EDIT') return;
    enqueue(event, () => {
      cursor.getFocused()?.reset();
      cursor.leaveEditNow();
    });
  }

  const tableKeys = ShortcutLogic(
    'tableview',
    () => 'tableViewShortcutScope',
    () => true,
    onTableShortcut,
    // otherwise, Delete archives the selected entries
    (type) => type !== 'EMPTY_CELL' || isOneCellSelected(),
  );
  // Keeps its key access permanently and decides for each key. If access were requested per edit, it would be granted one tick too
  // late, and would take precedence over the dialog that the edit opens.
  const controlKeys = ShortcutLogic(
    'controls-in-table-view',
    // A queued key may be about to start an edit.
    () => (cursor.getFocused() || queuedCount > 0 ? 'controlsInTableViewScope' : null),
    (event) =>
      event.type === 'keydown' &&
      (!cursor.getFocused()?.isEdit || event.key === 'Tab' || leavesLine(event, cursor.getFocused() === typedInto)),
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
    if (!getPrintableCharacter(event) || !isForCell(event) || isControl(event.target)) return;
    enqueue(event, (key) => {
      typedInto = cursor.revealSelected();
      changeCell((target, openEditor) => CellTexts.type(target, key, openEditor));
    });
  }
  function onPaste(event: ClipboardEvent) {
    const readFor = isForCell(event) ? readPasted(event) : undefined;
    if (!readFor) return;
    // keys that are still queued may move the cursor
    enqueue(event, (key) =>
      changeCell((target, openEditor) => {
        const pasted = readFor(target.listElement);
        if (pasted !== undefined) CellTexts.paste(target, key, pasted, openEditor);
      }),
    );
  }
  /** If several rows are selected, returns the texts of their cells in the column. */
  function getSelectedLines(listElement: ListElement) {
    const count = countSelected();
    if (count < 2) return undefined;
    const isSelected = ({ uuid }: ListEntry) => selection.isListEntrySelected({ listId: table.list.id, listEntryUuid: uuid });
    const listEntries = $injector.get('CollectionService').getVisibleEntries().filter(isSelected);
    // Some rows of a large selection may not be loaded.
    if (listEntries.length < count) return undefined;
    return toClipboardLines(listEntries.map((listEntry) => CellTexts.getText({ listEntry, listElement })));
  }
  function onCopy(event: ClipboardEvent) {
    const cell = isForCell(event) && !String(getSelection()) ? cursor.revealSelected() : undefined;
    if (!cell) return;
    const lines = getSelectedLines(cell.element);
    if (lines !== undefined) event.clipboardData?.setData('text/plain', lines);
    else CellTexts.copy(event, cell.getTarget());
    event.preventDefault();
  }
  const forgetTyping = () => {
    typedInto = undefined;
  };
  document.addEventListener('pointerdown', forgetTyping, { signal });
  document.addEventListener('keypress', onKeyPress, { signal });
  document.addEventListener('paste', onPaste, { signal });
  document.addEventListener('copy', onCopy, { signal });

  return () => {
    listeners.abort();
    tableKeys.releaseExclusiveKeyAccess();
    controlKeys.releaseExclusiveKeyAccess();
  };
}
