import { ignoreCancel } from '../../../binding/ignoreCancel';
import { holdKeysDuring, runEditCommand } from '../../../binding/keys/typeAhead';
import { getFocused, handFocusBack, isControl, isTextField, isWaitingInput } from '../../../binding/utils/focus';
import type { Injector } from '../../../framework/injectables';
import type { ListElement, ListEntry } from '../../../shared/records';
import type { ShortcutAction } from '../../../ui/contracts';
import type { CellTarget, TableNavigationParameters } from '../../contracts';
import { getPrintableCharacter, readPasted, toClipboardLines } from '../clipboardValues';
import type { CellCursor } from './cellCursor';
import { getPageSize } from './movement';

/** Handles the shortcuts, typing and clipboard of a table. Returns a clean-up function. */
export function followKeyboard($injector: Injector, table: TableNavigationParameters, cursor: CellCursor) {
  const $rootScope = $injector.get('$rootScope');
  const selection = $injector.get('CollectionServiceSelectedEntries');
  const ShortcutLogic = $injector.get('TavrinShortcutLogic');
  const CellInputs = $injector.get('CellInputs');
  const CellTexts = $injector.get('CellTexts');
  const container = table.domBuilder.getContainer();
  const countSelected = () => selection.countSelectedListEntries({ listId: table.list.id });

  /** The store reports refused changes. The cursor stays where it is. */
  const warn = (reason: unknown) => console.warn('A key in the table had no effect.', reason);

  /**
   * Actions run one after the other, so that each starts from the state that the previous one has left. The following keys wait, because a
   * row may have to be loaded first.
   */
  let queue: Promise<unknown> = Promise.resolve();
  function enqueue(event: Event | JQuery.TriggeredEvent, action: () => unknown) {
    event.preventDefault();
    async function run() {
      if (cursor.isRowMissing()) await cursor.findRow();
      await action();
    }
    queue = queue
      .then(run)
      .catch(warn)
      .finally(() => $rootScope.$applyAsync());
    holdKeysDuring(() => queue);
  }

  const isInGrid = () => container[0].contains(getFocused());
  const isOneCellSelected = () =>
    countSelected() === 1 && selection.getSelectedListElementUuids({ listId: table.list.id }).length === 1 && (!getFocused() || isInGrid());
  const isInForeignField = () => isTextField(getFocused()) && !isInGrid();
  const moveDown = () => cursor.move({ x: 0, y: 1 });

  function startEdit(allowBulkAction?: boolean) {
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

  function changeCell(change: (target: CellTarget) => unknown) {
    const cell = cursor.mayEdit() ? cursor.revealSelected() : undefined;
    return cell && change(cell.getTarget());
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
    else if (type === 'EMPTY_CELL') enqueue(event, () => changeCell((target) => CellTexts.empty(target) || startEdit()));
  }

  const tableKeys = ShortcutLogic(
    'tableview',
    () => 'tableViewShortcutScope',
    // pasted text and characters also belong to the table, unless a dialog is open
    ({ type }) => type === 'keydown',
    onTableShortcut,
    // otherwise, Delete archives the selected entries
    (type) => type !== 'EMPTY_CELL' || isOneCellSelected(),
  );
  const listeners = new AbortController();
  const { signal } = listeners;
  tableKeys.requestExclusiveKeyAccess();
  window.addEventListener('keydown', tableKeys.handleKey, { signal });

  /** When the selected cell gets the focus, such as after scrolling or from a dialog, the user can type into it. */
  container[0].addEventListener(
    'focusin',
    ({ target }) => {
      const cell = cursor.getSelected();
      if ((target as Element).role === 'gridcell' && cell && cell === table.domBuilder.getScopeOf(target as Element)) cell.focusMe();
    },
    { signal },
  );
  const unsubscribe = selection.onChange(() => {
    const focused = getFocused();
    if (!cursor.hasSelection() && isWaitingInput(focused) && isInGrid()) handFocusBack(focused!.parentElement!);
  });

  /** Returns whether typed or pasted text is meant for the selected cell, and not for an input or dialog. */
  const isForCell = (event: Event) =>
    cursor.hasSelection() &&
    !cursor.getFocused()?.isEdit &&
    !isTextField(getFocused()) &&
    !getFocused()?.closest('.tavrin-ui-dialog-window') &&
    tableKeys.hasKeyListenerAccess(event as KeyboardEvent);

  function onKeyPress(event: KeyboardEvent) {
    const character = getPrintableCharacter(event);
    // the input of the selected cell takes the character itself, if it is in view
    if (!character || isWaitingInput(event.target) || !isForCell(event) || isControl(event.target)) return;
    enqueue(event, () =>
      changeCell((target) => {
        if (!CellInputs.isTypedInto(target)) return character === ' ' && CellTexts.tick(target);
        cursor.getSelected()?.focusMe({ isTyping: true });
        runEditCommand('insertText', character);
      }),
    );
  }
  function onPaste(event: ClipboardEvent) {
    const readFor = isForCell(event) ? readPasted(event) : undefined;
    if (!readFor) return;
    // keys that are still queued may move the cursor
    enqueue(event, () =>
      changeCell((target) => {
        const pasted = readFor(target.listElement);
        if (pasted !== undefined) CellTexts.paste(target, pasted);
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
  document.addEventListener('keypress', onKeyPress, { signal });
  document.addEventListener('paste', onPaste, { signal });
  document.addEventListener('copy', onCopy, { signal });

  return () => {
    listeners.abort();
    unsubscribe();
    tableKeys.releaseExclusiveKeyAccess();
  };
}
