/*
 * Moves the selection, the focus and single cards around the board in answer to keyboard actions.
 * A key press that passes the checks in the shortcut handler goes to run, which calls makeActions
 * for the board as it is at that moment. The action finds its cell from the focused input or the
 * last selected card, works out a target index, and then selects a card, selects the input for new
 * entries or reorders the card. The pivot and the flag for a running action outlive the key press,
 * so the actions run one at a time.
 */
import { clamp } from 'lodash-es';
import { hasRight } from '../../binding/followRight';
import { getFocused, isTextField } from '../../binding/utils/focus';
import { type Injector, inject } from '../../framework/injectables';
import { jQuery } from '../../framework/jquery';
import { lazyModule } from '../../framework/modules';
import type { ListEntry } from '../../shared/records';
import type { ShortcutAction, ShortcutAmount } from '../../ui/contracts';
import { whenRendered } from './boardContext';
import { getFieldIds, reorderEntry } from './cardDragAndDrop';
import { computeKanbanListChange, getCachePath } from './combinations';
import type { CellValues, KanbanApi, KanbanListApi } from './contracts';

/**
 * What to select on entering a cell that has cards: its first card, or its input for new entries.
 * Without such inputs the second choice ends at the last card.
 */
type Destination = 'SELECT_TOP' | 'SELECT_ADD_ITEM_CONTROL';

/** The card where a selection with Shift began, and the direction that leads back to it. */
interface Pivot {
  uuid: string | null;
  /**
   * Set to 1 or -1 as soon as extendSelection passes the pivot. The initial 0 equals neither
   * direction, so it deselects nothing.
   */
  direction: number;
}

/**
 * A page is one card less than the visible ones, so that one card stays in view as context: 5
 * visible cards give a step of 4. The step is at least 1, even if no card is visible.
 */
function toCardCount(amount: ShortcutAmount | undefined, cell: KanbanListApi) {
  if (amount === 'AMOUNT_AS_MUCH_AS_POSSIBLE') return cell.count();
  return amount === 'AMOUNT_ONE_PAGE' ? Math.max(1, cell.countVisibleCards() - 1) : (amount ?? 1);
}

function makeActions($injector: Injector, board: KanbanApi, pivot: Pivot) {
  const selection = $injector.get('CollectionServiceSelectedEntries');
  const TavrinUrlService = $injector.get('TavrinUrlService');
  const { listId, workspaceId } = board;
  const orders = { x: board.getSortOrderForElementX(), y: board.getSortOrderForElementY() };
  // The last selected card acts as the cursor. There is none while everything is selected by the
  // flag.
  const getCursor = () => (selection.getSelectAllFlag({ listId }) ? undefined : selection.getSelectedListEntryUuids({ listId }).at(-1));
  const focusedControl = board.getValuesOfFocusedAddItemControl();

  /** Moves the focus to the selected card. Once it is on the board, the focus follows the selection by itself. */
  function takeFocus() {
    board.deselectAllItemControls();
    const findCursor = () =>
      document.querySelector<HTMLElement>(`[role="row"][selection-key="${CSS.escape(getCursor() ?? '')}"]`) ?? undefined;
    // The row may not be drawn yet after a jump, so this waits for it. An element that has gained
    // the focus in the meantime keeps it.
    whenRendered(findCursor, (row) => getFocused() || row.focus({ preventScroll: true }));
  }

  async function selectCard(cell: KanbanListApi, index: number) {
    const [entry] = await cell.loadRange(index, index);
    if (!entry) return;
    selection.replaceSelection({ listId, selectedUuids: [entry.uuid] });
    cell.reveal(index);
    takeFocus();
    // If an entry is open, open the selected one instead.
    if (TavrinUrlService.isEntryOpen()) TavrinUrlService.goToEntryState({ entryAllId: entry.shortId ?? entry.uuid });
  }

  function selectAddItemControl(cell: KanbanListApi) {
    selection.replaceSelection({ listId, selectedUuids: [] });
    board.deselectAllItemControls();
    cell.selectAddItemControl();
  }

  // Skips cells that offer nothing to select: moveSelection calls this again with the next cell in
  // the same direction, until one has a card or an input, or until there is no further cell and
  // values is null.
  async function enterCell(values: CellValues | null, by: { x: number; y: number }, destination: Destination): Promise<void> {
    if (!values) return;
    const cell = board.listApi(values);
    if (cell.count() > 0 && destination === 'SELECT_TOP') return selectCard(cell, 0);
    if (board.offersAddItemControls()) return selectAddItemControl(cell);
    // Without the inputs for new entries, only cards can be selected.
    return cell.count() > 0 ? selectCard(cell, cell.count() - 1) : moveSelection(values, by, destination);
  }

  const moveSelection = (from: CellValues, by: { x: number; y: number }, destination: Destination) =>
    enterCell(computeKanbanListChange(orders, from, by), by, destination);

  // Used when nothing is selected. The step to the right makes an empty first cell without inputs
  // pass the search on to the next column.
  const enterFirstCell = () =>
    enterCell({ valuesX: orders.x[0], valuesY: board.getElementY() && orders.y[0] }, { x: 1, y: 0 }, 'SELECT_TOP');

  async function findCurrentCell() {
    const cursor = getCursor();
    const values = focusedControl ?? (cursor && (await board.getValuesXYForListEntryUuid(cursor)));
    return values ? board.listApi(values) : undefined;
  }

  /** Moving towards the pivot reduces the selection, moving away extends it. */
  async function extendSelection(cell: KanbanListApi, from: number, to: number) {
    // The range comes in board order, so it is reversed for moving up. The walk then begins at the
    // old cursor and ends at the new one. With the pivot at 2 and the cursor at 5, moving to 3
    // visits 5, 4 and 3. It deselects 5 and 4 and keeps 3, because the last entry stays selected.
    const direction = from > to ? -1 : 1;
    const entries: ListEntry[] = await cell.loadRange(from, to);
    if (direction === -1) entries.reverse();
    for (const entry of entries) {
      // Crossing the pivot turns the way back around, so a single jump can first shrink the
      // selection and then extend it on the other side.
      if (entry.uuid === pivot.uuid) pivot.direction = -direction;
      const isSelected = direction !== pivot.direction || entry === entries.at(-1);
      selection.setSelectionOfListEntryByUuid({ listId, listEntryUuid: entry.uuid, isSelected });
    }
    cell.reveal(to);
    takeFocus();
  }

  async function SELECT({ direction, amount, extend }: ShortcutAction) {
    const cell = await findCurrentCell();
    if (!cell) return enterFirstCell();
    const last = cell.count() - 1;
    // An input cannot be part of a selection of cards, so extending from it starts with the last
    // card, or does nothing in an empty cell.
    if (extend && focusedControl) {
      pivot.uuid = null;
      return last < 0 ? undefined : selectCard(cell, last);
    }

    const cursor = getCursor() ?? '';
    // A pivot is valid only within its own cell. If its card is now in another cell, the selection
    // is extended from the cursor instead.
    if (!extend) pivot.uuid = null;
    else if (!pivot.uuid || getCachePath(await board.getValuesXYForListEntryUuid(pivot.uuid)) !== getCachePath(cell)) pivot.uuid = cursor;

    // The input counts as the position after the last card. With 3 cards it is at 3, so one step
    // up reaches index 2.
    const from = focusedControl ? cell.count() : cell.indexOf(cursor);
    if (from === -1) return selectCard(cell, 0);
    const wanted = from + Number(direction) * toCardCount(amount, cell);
    // Jumps by a page or to the end stop at the edge of the cell, and so does extending, since a
    // range lies within one cell.
    const maySwitchCells = !extend && typeof amount === 'number';
    if (maySwitchCells && wanted < 0) return moveSelection(cell, { x: 0, y: -1 }, 'SELECT_ADD_ITEM_CONTROL');
    if (maySwitchCells && wanted > last) {
      // Moving down from the last card stops at the input first. The next step down leaves the
      // cell.
      const stopsAtControl = !focusedControl && board.offersAddItemControls();
      return stopsAtControl ? selectAddItemControl(cell) : moveSelection(cell, { x: 0, y: 1 }, 'SELECT_TOP');
    }
    if (last < 0) return;
    const to = clamp(wanted, 0, last);
    return extend ? extendSelection(cell, from, to) : selectCard(cell, to);
  }

  async function SELECT_SECTION({ directionX = 0, amount }: ShortcutAction) {
    const cell = await findCurrentCell();
    if (!cell) return enterFirstCell();
    return moveSelection(cell, { x: directionX * Number(amount), y: 0 }, focusedControl ? 'SELECT_ADD_ITEM_CONTROL' : 'SELECT_TOP');
  }

  // The card is placed behind the anchor. A negative anchorIndex means that there is no card
  // before it, so it goes to the top.
  async function moveCard(uuid: string, cell: KanbanListApi, anchorIndex: number, newIndex: number) {
    const [anchor] = anchorIndex < 0 ? [] : await cell.loadRange(anchorIndex, anchorIndex);
    const { valuesX, valuesY } = cell;
    await reorderEntry($injector, getFieldIds(board), { uuid, valuesX, valuesY, beforeAnchorUuid: anchor?.uuid });
    cell.reveal(newIndex);
  }

  async function REORDER({ directionX = 0, directionY = 0, amount }: ShortcutAction) {
    const uuid = getCursor();
    // Reordering needs exactly one selected card, since the steps are counted from its position.
    if (!uuid || selection.countSelectedListEntries({ listId }) !== 1) return;
    if (!(await hasRight($injector.get('TavrinStore'), { listId, workspaceId }, 'updateListEntries'))) return;

    const cell = board.listApi(await board.getValuesXYForListEntryUuid(uuid));
    const from = cell.indexOf(uuid);
    if (from === -1) return selectCard(cell, 0);
    const wanted = from + directionY * toCardCount(amount, cell);
    const to = clamp(wanted, 0, cell.count() - 1);
    // The sign of the part that was cut off tells which section comes next. Moving up by 1 from
    // index 0 gives wanted -1 and to 0, hence -1.
    const sections = wanted !== to && typeof amount === 'number' ? Math.sign(wanted - to) : 0;

    const otherCell = computeKanbanListChange(orders, cell, { x: directionX, y: sections });
    if (otherCell) {
      const target = board.listApi(otherCell);
      // A card that moves up into another section arrives at its end, otherwise at the top.
      const index = sections === -1 ? target.count() : 0;
      return moveCard(uuid, target, index - 1, index);
    }
    // Moving down, the card leaves a gap above its target, so the anchor is the card at the target
    // itself. From 2 to 4 the anchor is card 4, from 4 to 2 it is card 1.
    if (to !== from) return moveCard(uuid, cell, directionY > 0 ? to : to - 1, to);
  }

  return { SELECT, SELECT_SECTION, REORDER };
}

/** Created once for the view. A board that is rebuilt behind the filter dialog must not take the keyboard away from that dialog. */
lazyModule('tavrin.viewModi.kanban').factory(
  'KanbanShortcutsFactory',
  inject(['$injector', '$rootScope', 'TavrinShortcutLogic'], ($injector, $rootScope, TavrinShortcutLogic) => (getBoard) => {
    const pivot: Pivot = { uuid: null, direction: 0 };
    let actionActive = false;

    async function run(board: KanbanApi, action: ShortcutAction) {
      // Actions wait for loaded entries, and a second one would start from a selection that is
      // still changing. Repeated keys are therefore dropped and not queued.
      if (actionActive) return console.warn('Too many shortcut actions active, dropped one');
      actionActive = true;
      try {
        await makeActions($injector, board, pivot)[action.type as 'SELECT' | 'SELECT_SECTION' | 'REORDER'](action);
      } catch (error) {
        console.error(error);
      }
      actionActive = false;
      // The awaited steps end outside of AngularJS's digest, so the views need one to show the
      // result.
      $rootScope.$applyAsync();
    }

    const shortcutLogic = TavrinShortcutLogic(
      'kanban-shortcut-scope',
      () => 'kanbanViewScope',
      () => true,
      (action, event) => {
        // Asked for at each key press, because the board may have been rebuilt since the last one.
        const board = getBoard();
        if (!board || !['SELECT', 'SELECT_SECTION', 'REORDER'].includes(action.type)) return;
        // Text fields keep their keys, except for the input for new entries, from which the
        // selection can move on.
        if (isTextField(getFocused()) && !board.getValuesOfFocusedAddItemControl()) return;
        event.preventDefault();
        void run(board, action);
      },
    );
    shortcutLogic.requestExclusiveKeyAccess();
    const onKeyDown = (event: JQuery.TriggeredEvent) => shortcutLogic.handleKey(event);
    jQuery(window).on('keydown.kanban-shortcut-scope', onKeyDown);

    return {
      destroy() {
        jQuery(window).off('keydown.kanban-shortcut-scope', onKeyDown);
        shortcutLogic.releaseExclusiveKeyAccess();
      },
    };
  }),
);
