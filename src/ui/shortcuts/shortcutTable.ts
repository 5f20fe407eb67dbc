/*
 * Describes which keys trigger which action on which screen, as plain data for the matcher and the
 * shortcuts dialog. A row pairs an action type and a translation id with a map from key
 * combinations to parameters, and an optional last argument holds the parameters that the row's
 * keys have in common. The action that a view receives combines both: Alt+Home on a kanban board
 * under Windows gives type REORDER, directionX 0, directionY -1 and AMOUNT_AS_MUCH_AS_POSSIBLE.
 * Rows that several screens need are built once and then placed in the scopes, so editing such a
 * row changes each screen that includes it.
 */
import type { ShortcutScope } from '../contracts';
import { type Parameters, shortcut } from './keys';

/**
 * Stands in the `amount` field where other rows have a number, because the table cannot know how
 * many entries fit on a page. PageDown in a list gives direction 1 and this string, so a handler
 * must test for it before it calculates: -1 * 'AMOUNT_ONE_PAGE' would be NaN.
 */
export const AMOUNT_ONE_PAGE = 'AMOUNT_ONE_PAGE';
/**
 * The second non-numeric `amount`, for keys that go to the first or last position, such as Home
 * and End in a list. The Gantt view uses it with SELECT, while the table view has the separate
 * actions JUMP_X and JUMP_Y, which carry no amount. The tests compare the literal text, so the
 * value is part of what handlers receive.
 */
export const AMOUNT_AS_MUCH_AS_POSSIBLE = 'AMOUNT_AS_MUCH_AS_POSSIBLE';

/**
 * Parameters for one-dimensional movement, where only the sign matters. The same object serves
 * UpArrow, PageUp and Home in lists, but also LeftArrow in the outline and Shift+Enter when an
 * edit is accepted, so the handler of the action decides what "back" means. Since many rows refer
 * to this one object, a property added here would reach them all.
 */
const back: Parameters = { direction: -1 };
/**
 * The counterpart with the opposite sign. Multiplied by a numeric amount it gives a signed step:
 * Alt+DownArrow in a list has direction 1 and amount 1, thus +1, and Alt+UpArrow gives -1.
 */
const on: Parameters = { direction: 1 };
/**
 * Two-dimensional movement names both axes, with an explicit 0 for the one that stays put. The
 * jump rows of the Gantt view differ on purpose of their data: they give just directionX or just
 * directionY, so a handler there finds the other one undefined instead of 0.
 */
const left: Parameters = { directionX: -1, directionY: 0 };
/**
 * Also used for Tabulator in tables, with `left` for Shift+Tabulator. RightArrow and Tabulator
 * then give the same directionX 1, directionY 0, extend false and amount 1; `tabBehavior` is the
 * one property by which a handler can tell them apart.
 */
const right: Parameters = { directionX: 1, directionY: 0 };
/**
 * Y grows downwards, as in screen coordinates, so up is -1. Page keys in tables use this object as
 * well, together with AMOUNT_ONE_PAGE, which is why their rows move vertically and leave the
 * column at directionX 0.
 */
const up: Parameters = { directionX: 0, directionY: -1 };
/**
 * The amount that goes with it depends on the row: Alt+DownArrow reorders a kanban card with
 * amount 1, but moves a mind map node with amount 20. The direction itself must therefore stay a
 * plain unit of 1.
 */
const down: Parameters = { directionX: 0, directionY: 1 };

/**
 * An empty object means that the key adds no parameters, so the action consists of its type. `Mod`
 * is Ctrl on Windows and Cmd on Mac and iPad, as the tests show. Mind maps do not use this row:
 * theirs lists Ctrl+A and Cmd+A separately, and so accepts either one on both platforms.
 */
const selectAll = shortcut('SELECT_ALL', 'SHORTCUTS.SELECT_ALL', { 'Mod+A': {} });

/** The keys are reserved, but do not do what the description says. */
const unlisted = (row: ShortcutScope['shortcuts'][number]) => ({ ...row, isUnlisted: true });

/** Shortcuts of views that show entries as a vertical list. */
const lines = {
  move: shortcut('SELECT', 'SHORTCUTS.MOVE_SELECTION', { UpArrow: back, DownArrow: on }, { extend: false, amount: 1 }),
  movePage: shortcut(
    'SELECT',
    'SHORTCUTS.MOVE_SELECTION_MULTIPLE',
    { PageUp: back, PageDown: on },
    { extend: false, amount: AMOUNT_ONE_PAGE },
  ),
  extend: shortcut('SELECT', 'SHORTCUTS.EXTEND_SELECTION', { 'Shift+UpArrow': back, 'Shift+DownArrow': on }, { extend: true, amount: 1 }),
  extendPage: shortcut(
    'SELECT',
    'SHORTCUTS.EXTEND_SELECTION_MULTIPLE',
    { 'Shift+PageUp': back, 'Shift+PageDown': on },
    { extend: true, amount: AMOUNT_ONE_PAGE },
  ),
  moveToEnds: shortcut(
    'SELECT',
    'SHORTCUTS.LIST_VIEW.MOVE_SELECTION_START_END',
    { Home: back, End: on, 'Mod+UpArrow': back, 'Mod+DownArrow': on },
    { extend: false, amount: AMOUNT_AS_MUCH_AS_POSSIBLE },
  ),
  extendToEnds: shortcut(
    'SELECT',
    'SHORTCUTS.LIST_VIEW.SELECT_START_END',
    { 'Shift+Home': back, 'Shift+End': on, 'Mod+Shift+UpArrow': back, 'Mod+Shift+DownArrow': on },
    { extend: true, amount: AMOUNT_AS_MUCH_AS_POSSIBLE },
  ),
  reorder: shortcut('REORDER', 'SHORTCUTS.REORDER_ITEM', { 'Alt+UpArrow': back, 'Alt+DownArrow': on }, { amount: 1 }),
  reorderPage: shortcut('REORDER', 'SHORTCUTS.REORDER_MULTIPLE', { 'Alt+PageUp': back, 'Alt+PageDown': on }, { amount: AMOUNT_ONE_PAGE }),
  reorderToEnds: shortcut(
    'REORDER',
    'SHORTCUTS.LIST_VIEW.REORDER_START_END',
    { 'Alt+Home': back, 'Alt+End': on, 'Mod+Alt+UpArrow': back, 'Mod+Alt+DownArrow': on },
    { amount: AMOUNT_AS_MUCH_AS_POSSIBLE },
  ),
};

/**
 * Shared by the hierarchy and both mind map scopes. It can stand next to their other arrow rows
 * because the modifier differs: plain LeftArrow selects in a mind map, Alt+LeftArrow moves a node
 * there or changes the depth in a hierarchy, and Mod+LeftArrow arrives here with direction -1. A
 * new arrow row in those scopes has to avoid the Mod+Left and Mod+Right combinations, or the order
 * of the rows decides.
 */
const fold = shortcut('FOLD', 'SHORTCUTS.MINDMAP_VIEW.FOLD_UNFOLD', { 'Mod+LeftArrow': back, 'Mod+RightArrow': on });

/** For views with rows and columns. */
const cells = {
  move: shortcut(
    'SELECT',
    'SHORTCUTS.TABLE_VIEW.MOVE_CELL_SELECTION',
    { LeftArrow: left, RightArrow: right, UpArrow: up, DownArrow: down },
    { extend: false, tabBehavior: false, amount: 1 },
  ),
  extend: shortcut(
    'SELECT',
    'SHORTCUTS.TABLE_VIEW.EXTEND_CELL_SELECTION',
    { 'Shift+LeftArrow': left, 'Shift+RightArrow': right, 'Shift+UpArrow': up, 'Shift+DownArrow': down },
    { extend: true, tabBehavior: false, amount: 1 },
  ),
  cycle: shortcut(
    'SELECT',
    'SHORTCUTS.TABLE_VIEW.CYCLE_THROUGH_CELLS',
    { Tabulator: right, 'Shift+Tabulator': left },
    { extend: false, tabBehavior: true, amount: 1 },
  ),
  movePage: shortcut(
    'SELECT',
    'SHORTCUTS.TABLE_VIEW.MOVE_CELL_SELECTION_MULTIPLE',
    { PageUp: up, PageDown: down },
    { extend: false, tabBehavior: false, amount: AMOUNT_ONE_PAGE },
  ),
  extendPage: shortcut(
    'SELECT',
    'SHORTCUTS.TABLE_VIEW.EXTEND_CELL_SELECTION_MULTIPLE',
    { 'Shift+PageUp': up, 'Shift+PageDown': down },
    { extend: true, tabBehavior: false, amount: AMOUNT_ONE_PAGE },
  ),
  editSelected: shortcut('START_EDIT', 'SHORTCUTS.TABLE_VIEW.EDIT_SELECTED', { F2: {} }, { allowBulkAction: false }),
  startEdit: shortcut('START_EDIT', 'SHORTCUTS.TABLE_VIEW.START_EDIT', { Enter: {} }, { allowBulkAction: true }),
  empty: shortcut('EMPTY_CELL', 'SHORTCUTS.TABLE_VIEW.EMPTY_CELL', { Backspace: {}, Delete: {} }),
};

/**
 * Rows for the two mind map scopes, whose lists differ by the DELETE_NODE row alone. Here SELECT
 * carries a word such as 'left' in `direction`, whereas lists send -1 or 1 and tables send
 * directionX and directionY, so a SELECT handler cannot be shared between these screens unchanged.
 * Moving a node still uses the numeric axes: Alt+LeftArrow gives directionX -1, directionY 0 and
 * amount 20. In the zoom row, the inner quotes mark the plus and minus characters as keys, apart
 * from the plus that joins the names of a combination.
 */
const nodes = {
  move: shortcut(
    'SELECT',
    'SHORTCUTS.MOVE_SELECTION',
    {
      LeftArrow: { direction: 'left' },
      RightArrow: { direction: 'right' },
      UpArrow: { direction: 'up' },
      DownArrow: { direction: 'down' },
    },
    { extend: false },
  ),
  extend: shortcut(
    'SELECT',
    'SHORTCUTS.EXTEND_SELECTION',
    {
      'Shift+LeftArrow': { direction: 'left' },
      'Shift+RightArrow': { direction: 'right' },
      'Shift+UpArrow': { direction: 'up' },
      'Shift+DownArrow': { direction: 'down' },
    },
    { extend: true },
  ),
  selectAll: shortcut('SELECT_ALL', 'SHORTCUTS.MINDMAP_VIEW.SELECT_ALL', { 'Ctrl+A': {}, 'Cmd+A': {} }),
  reposition: shortcut(
    'MOVE_NODE',
    'SHORTCUTS.MINDMAP_VIEW.MOVE_ITEM',
    { 'Alt+UpArrow': up, 'Alt+DownArrow': down, 'Alt+LeftArrow': left, 'Alt+RightArrow': right },
    { amount: 20 },
  ),
  addChild: shortcut('ADD_NODE', 'SHORTCUTS.MINDMAP_VIEW.ADD_CHILD', { Tabulator: {} }, { createNew: true, asSibling: false }),
  addSibling: shortcut('ADD_NODE', 'SHORTCUTS.MINDMAP_VIEW.ADD_SIBLING', { Space: {} }, { createNew: true, asSibling: true }),
  zoom: shortcut('ZOOM', 'SHORTCUTS.MINDMAP_VIEW.ZOOM', { 'Mod+"+"': { zoom: 'in' }, 'Mod+"-"': { zoom: 'out' } }),
};

/**
 * The keyboard shortcuts of all screens. The shortcuts dialog displays them in this order. If several rows match a key, the first one
 * is used.
 */
export const fixedScopes = {
  globalListScope: {
    descriptionTranslationId: 'SHORTCUTS.SCOPES.ANY_LIST_VIEW',
    shortcuts: [
      selectAll,
      shortcut('CLEAR', 'SHORTCUTS.CLEAR_SELECTION', { ESC: {} }),
      shortcut('INLINE_EDIT_OR_BULK_ACTION', 'SHORTCUTS.EDIT_OR_BULK_ACTION', { Enter: {} }),
      shortcut('OPEN_DETAILS_VIEW', 'SHORTCUTS.OPEN_DETAILS_VIEW', { 'Alt+Enter': {} }),
      shortcut('DELETE', 'SHORTCUTS.ARCHIVE_SELECTED', { Delete: {} }),
      shortcut('PRINT_LIST', 'SHORTCUTS.PRINT_LIST', { 'Mod+P': {} }),
    ],
  },
  listViewShortcutScope: {
    descriptionTranslationId: 'SHORTCUTS.SCOPES.LIST_VIEW',
    // a list selects one entry at a time, and moves it by one position
    shortcuts: [
      lines.move,
      lines.movePage,
      unlisted(lines.extend),
      unlisted(lines.extendPage),
      lines.moveToEnds,
      unlisted(lines.extendToEnds),
      lines.reorder,
      unlisted(lines.reorderPage),
      unlisted(lines.reorderToEnds),
    ],
  },
  hierarchyViewShortcutScope: {
    descriptionTranslationId: 'SHORTCUTS.SCOPES.HIERARCHY_VIEW',
    shortcuts: [
      lines.move,
      lines.movePage,
      lines.moveToEnds,
      lines.extendToEnds,
      lines.reorder,
      lines.reorderToEnds,
      shortcut('CHANGE_DEPTH', 'SHORTCUTS.CHANGE_DEPTH', { 'Alt+LeftArrow': back, 'Alt+RightArrow': on }, { amount: 1 }),
      fold,
    ],
  },
  ganttViewShortcutScope: {
    descriptionTranslationId: 'SHORTCUTS.SCOPES.GANTT_VIEW',
    shortcuts: [
      cells.move,
      cells.extend,
      cells.cycle,
      cells.movePage,
      cells.extendPage,
      shortcut(
        'SELECT',
        'SHORTCUTS.TABLE_VIEW.JUMP_START_END_X',
        {
          Home: { directionX: -1 },
          End: { directionX: 1 },
          'Mod+LeftArrow': { directionX: -1 },
          'Mod+RightArrow': { directionX: 1 },
        },
        { amount: AMOUNT_AS_MUCH_AS_POSSIBLE },
      ),
      shortcut(
        'SELECT',
        'SHORTCUTS.TABLE_VIEW.JUMP_START_END_Y',
        { 'Mod+UpArrow': { directionY: -1 }, 'Mod+DownArrow': { directionY: 1 } },
        { extend: false, amount: AMOUNT_AS_MUCH_AS_POSSIBLE },
      ),
      shortcut(
        'SELECT',
        'SHORTCUTS.TABLE_VIEW.EXTEND_JUMP_START_END_Y',
        { 'Mod+Shift+UpArrow': { directionY: -1 }, 'Mod+Shift+DownArrow': { directionY: 1 } },
        { extend: true, amount: AMOUNT_AS_MUCH_AS_POSSIBLE },
      ),
      cells.editSelected,
      cells.startEdit,
      cells.empty,
    ],
  },
  kanbanViewScope: {
    descriptionTranslationId: 'SHORTCUTS.SCOPES.KANBAN_VIEW',
    shortcuts: [
      lines.move,
      lines.movePage,
      lines.extend,
      lines.extendPage,
      lines.moveToEnds,
      lines.extendToEnds,
      shortcut(
        'SELECT_SECTION',
        'SHORTCUTS.KANBAN_VIEW.MOVE_SECTION_SELECTION',
        { RightArrow: right, LeftArrow: left },
        { extend: false, amount: 1 },
      ),
      shortcut(
        'REORDER',
        'SHORTCUTS.KANBAN_VIEW.REORDER_ACROSS_COLUMNS',
        { 'Alt+LeftArrow': left, 'Alt+RightArrow': right },
        { amount: 1 },
      ),
      shortcut('REORDER', 'SHORTCUTS.REORDER_ITEM', { 'Alt+UpArrow': up, 'Alt+DownArrow': down }, { amount: 1 }),
      shortcut('REORDER', 'SHORTCUTS.REORDER_MULTIPLE', { 'Alt+PageUp': up, 'Alt+PageDown': down }, { amount: AMOUNT_ONE_PAGE }),
      shortcut(
        'REORDER',
        'SHORTCUTS.KANBAN_VIEW.REORDER_START_END',
        { 'other: Alt+Home': up, 'other: Alt+End': down, 'mac: Cmd+Alt+UpArrow': up, 'mac: Cmd+Alt+DownArrow': down },
        { amount: AMOUNT_AS_MUCH_AS_POSSIBLE },
      ),
    ],
  },
  tableViewShortcutScope: {
    descriptionTranslationId: 'SHORTCUTS.SCOPES.TABLE_VIEW',
    shortcuts: [
      cells.move,
      cells.extend,
      cells.cycle,
      cells.movePage,
      cells.extendPage,
      shortcut('JUMP_X', 'SHORTCUTS.TABLE_VIEW.JUMP_START_END_X', {
        Home: back,
        End: on,
        'Mod+LeftArrow': back,
        'Mod+RightArrow': on,
      }),
      shortcut('JUMP_Y', 'SHORTCUTS.TABLE_VIEW.JUMP_START_END_Y', { 'Mod+UpArrow': back, 'Mod+DownArrow': on }, { extend: false }),
      shortcut(
        'JUMP_Y',
        'SHORTCUTS.TABLE_VIEW.EXTEND_JUMP_START_END_Y',
        { 'Mod+Shift+UpArrow': back, 'Mod+Shift+DownArrow': on },
        { extend: true },
      ),
      cells.editSelected,
      cells.startEdit,
      cells.empty,
    ],
  },
  controlsInTableViewScope: {
    descriptionTranslationId: 'SHORTCUTS.SCOPES.CONTROLS_IN_TABLE_VIEW',
    shortcuts: [
      shortcut('ACCEPT_EDIT', 'SHORTCUTS.CONTROLS_IN_TABLE_VIEW.ACCEPT_EDIT', { Enter: on, 'Shift+Enter': back }),
      shortcut('ABORT_EDIT', 'SHORTCUTS.CONTROLS_IN_TABLE_VIEW.ABORT_EDIT', { ESC: {} }),
    ],
  },
  mindmapViewShortcutScope: {
    descriptionTranslationId: 'SHORTCUTS.SCOPES.MINDMAP_VIEW',
    shortcuts: [
      nodes.move,
      nodes.extend,
      nodes.selectAll,
      nodes.reposition,
      nodes.addChild,
      nodes.addSibling,
      shortcut('DELETE_NODE', 'SHORTCUTS.MINDMAP_VIEW.DELETE', { Delete: {} }),
      fold,
      nodes.zoom,
    ],
  },
  mindmapViewShortcutScopeV2: {
    descriptionTranslationId: 'SHORTCUTS.SCOPES.MINDMAP_VIEW',
    shortcuts: [nodes.move, nodes.extend, nodes.selectAll, nodes.reposition, nodes.addChild, nodes.addSibling, fold, nodes.zoom],
  },
  outlineViewShortcutScope: {
    descriptionTranslationId: 'SHORTCUTS.SCOPES.OUTLINE_VIEW',
    shortcuts: [
      shortcut('DELETE', 'SHORTCUTS.OUTLINE_VIEW.DELETE', { Delete: {}, Backspace: {} }),
      shortcut('TABULATOR', 'SHORTCUTS.OUTLINE_VIEW.TABULATOR', { Tabulator: { amount: 1 }, 'Shift+Tabulator': { amount: -1 } }),
      shortcut('MOVE_SELECTED_ENTRIES', 'SHORTCUTS.OUTLINE_VIEW.MOVE_SELECTED_ENTRIES', {
        'Alt+Shift+UpArrow': { move: 'up' },
        'Alt+Shift+DownArrow': { move: 'down' },
      }),
      selectAll,
      shortcut('SELECT_ALL_DURING_EDIT', 'SHORTCUTS.OUTLINE_VIEW.SELECT_ALL_DURING_EDIT', { 'Mod+Shift+A': {} }),
      // the editor of a block handles this key
      shortcut('BLOCK_ACTIONS', 'OUTLINE.BLOCK_ACTIONS', { 'Alt+Enter': {} }),
      shortcut('PRINT', 'SHORTCUTS.OUTLINE_VIEW.PRINT_WORKSPACE', { 'Mod+P': {} }),
      shortcut('PAGE_NAVIGATION', 'SHORTCUTS.MOVE_SELECTION', { LeftArrow: back, RightArrow: on }),
    ],
  },
  detailsViewPopupOrModalScope: {
    descriptionTranslationId: 'SHORTCUTS.SCOPES.DETAILS_VIEW_POPUP_OR_MODAL',
    shortcuts: [
      shortcut('SWITCH_ITEM', 'SHORTCUTS.DETAILS_VIEW.FLIP_THROUGH_ITEMS', { LeftArrow: back, RightArrow: on }),
      shortcut('TOGGLE_MODE', 'SHORTCUTS.DETAILS_VIEW.SWITCH_TO_SIDEPANEL_MODE', { 'Mod+M': {} }),
      shortcut('PRINT_ENTRY', 'SHORTCUTS.DETAILS_VIEW.PRINT', { 'Mod+P': {} }),
    ],
  },
  controlsInDetailsViewScope: {
    descriptionTranslationId: 'SHORTCUTS.SCOPES.CONTROLS_IN_DETAILS_VIEW',
    shortcuts: [
      shortcut('ACCEPT_CONTROL', 'SHORTCUTS.CONTROLS_IN_DETAILS_VIEW.ACCEPT', { Enter: {}, 'Mod+Enter': {} }),
      shortcut('CLOSE', 'SHORTCUTS.CONTROLS_IN_DETAILS_VIEW.ABORT', { ESC: {} }),
    ],
  },
  modalScope: {
    descriptionTranslationId: 'SHORTCUTS.SCOPES.MODALS',
    shortcuts: [shortcut('CLOSE', 'SHORTCUTS.MODALS.CLOSE', { ESC: {} })],
  },
  // the last two are only listed in the shortcuts dialog
  dropdownMenuScope: {
    descriptionTranslationId: 'SHORTCUTS.SCOPES.DROPDOWN_MENUS',
    shortcuts: [shortcut('CLOSE', 'SHORTCUTS.DROPDOWN_MENU.CLOSE', { ESC: {} })],
  },
  globalFilterPopupScope: {
    descriptionTranslationId: 'SHORTCUTS.SCOPES.FILTER',
    shortcuts: [unlisted(shortcut('OPEN_FILTER_DROPDOWN', 'SHORTCUTS.FILTER.OPEN', { 'Mod+Alt+F': {} }))],
  },
} satisfies Record<string, ShortcutScope>;
