/** Keyboard shortcuts: a table for the whole client, and a function that handles those of a screen. */

import type { KeyPress } from '../../binding/contracts';
import type { TextId } from '../../shared/textIds';
import type { DialogHandle } from './dialogs';

export type ShortcutAmount = number | 'AMOUNT_ONE_PAGE' | 'AMOUNT_AS_MUCH_AS_POSSIBLE';

/** A key combination, and the fields that shortcut listeners receive for it. It has either a `keyCode` or a `key`. */
export interface KeyVariant {
  keyCode?: number;
  /** Use this for characters whose key codes differ between keyboard layouts. */
  key?: string;
  ctrl?: boolean;
  /** The Cmd key on a Mac. */
  meta?: boolean;
  alt?: boolean;
  shift?: boolean;
  /** Restricts the variant to platforms with these flags. */
  platform?: { mac?: boolean; [flag: string]: boolean | undefined };

  /** -1 is towards the start, and 1 towards the end. In a mind map, this is the side. */
  direction?: -1 | 1 | 'left' | 'right' | 'up' | 'down';
  directionX?: number;
  directionY?: number;
  amount?: ShortcutAmount;
  extend?: boolean;
  tabBehavior?: boolean;
  allowBulkAction?: boolean;
  createNew?: boolean;
  asSibling?: boolean;
  move?: 'up' | 'down';
  zoom?: 'in' | 'out';
}

export interface Shortcut {
  descriptionTranslationId: TextId;
  action: string;
  variants: readonly KeyVariant[];
  /** Hides the shortcut in the shortcuts dialog. */
  isUnlisted?: boolean;
}

export interface ShortcutScope {
  descriptionTranslationId: TextId;
  shortcuts: readonly Shortcut[];
}

/** The object that a shortcut listener receives: the fields of the matched variant, and the shortcut's action as `type`. */
export type ShortcutAction = KeyVariant & { type: string };

export interface ShortcutService {
  readonly AMOUNT_ONE_PAGE: 'AMOUNT_ONE_PAGE';
  readonly AMOUNT_AS_MUCH_AS_POSSIBLE: 'AMOUNT_AS_MUCH_AS_POSSIBLE';
  /** Shortcuts by scope name, in the order of the shortcuts dialog. */
  readonly shortcutsByView: Readonly<Record<string, ShortcutScope>>;
  getReadableKeysFromVariant(variant: KeyVariant): string[];
  eventMatchesShortcutVariant(event: KeyPress, variant: KeyVariant): boolean;
  isGlobalShortcut(event: KeyPress): boolean;
  isUndo(event: KeyPress): boolean;
  isRedo(event: KeyPress): boolean;
  isGlobalSearch(event: KeyPress): boolean;
  /** Opens the dialog with all shortcuts. Resolves or rejects when it is closed. */
  openDialog(): angular.IPromise<unknown>;
}

export interface ShortcutMatcher {
  requestExclusiveKeyAccess(): void;
  releaseExclusiveKeyAccess(): void;
  hasKeyListenerAccess(event?: KeyPress): boolean;
  handleKey(event: KeyPress): void;
}

/**
 * Handles the shortcuts of the scope that `getScope` returns for each key, or none if it returns null. Keys without a shortcut are
 * passed to other listeners, unless `shouldPropagate` is false. In this case, the listener receives them with the type "DEFAULT".
 */
export type TavrinShortcutLogic = (
  accessId: string | number,
  getScope: () => string | null | undefined,
  shouldPropagate: (event: KeyPress) => unknown,
  onShortcut: (action: ShortcutAction, event: KeyPress) => unknown,
  /** Actions that are not available leave their keys to other listeners. */
  isAvailable?: (action: string) => boolean,
) => ShortcutMatcher;

export interface GlobalShortcutsService {
  readonly ACTIONS_TYPES: {
    readonly ADD_ENTRY: 'OPEN_QUICK_ADD';
    readonly SEARCH: 'OPEN_GLOBAL_SEARCH';
    readonly SHORTCUTS_HELP: 'OPEN_SHORTCUT_DIALOG';
    readonly UNDO: 'UNDO';
    readonly REDO: 'REDO';
  };
  isAddEntrySupported(): boolean;
  isSearchSupported(): boolean;
  openAddEntryDialog(): void;
  openSearchDialog(): void;
  getGlobalShortcuts(): Shortcut[];
}

declare module '../../framework/injectables' {
  interface Injectables {
    ShortcutService: ShortcutService;
    TavrinShortcutLogic: TavrinShortcutLogic;
    GlobalShortcutsService: GlobalShortcutsService;
    /** Provided by the lazy module "tavrin.dialogs". Lists all shortcuts by screen. */
    ShortcutsDialog: () => DialogHandle;
  }
}

export interface ItemPosition {
  index: number;
  keyAt(index: number): string | undefined;
}

/**
 * The interface that `tavrin-selection-focus="…"` on the scroll container of a list, board, table or tree requires of its view.
 * Every item inside has a `selection-key` and a selectable role (`row`, `gridcell`, `treeitem`). The container becomes a single Tab
 * stop, the focus follows the selection, and `aria-selected` reflects it. The view still moves the selection with its own shortcuts.
 */
export interface SelectionFocus {
  /** Returns the key of the selected item that has the focus. */
  getCursor(): string | undefined;
  isSelected(key: string): boolean;
  /**
   * Returns the position of an item, and the keys at other positions of the same column or group. Undefined if the view does not show the
   * item. When the selected item leaves its place, the next one is selected.
   */
  locate(key: string): ItemPosition | undefined;
  /**
   * Returns false if nothing is selected in place of an item that has left. For grids: text that is being typed must not go to the next
   * entry because somebody else has archived this one.
   */
  mayReplace?(key: string): boolean;
  /** Called when items were added, removed or moved. */
  onItemsChange(callback: () => void): () => void;
  /** Called when the user has moved the focus to this item by keyboard. Selects only this item, and scrolls to it. */
  select(key: string): void;
  /** Set if the view uses Space as a shortcut, so that it does not toggle the item's checkbox. */
  ownsSpaceKey?: boolean;
  onChange(callback: () => void): () => void;
}
