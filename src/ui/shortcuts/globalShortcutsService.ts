/*
 * Decides which global shortcuts this edition offers and opens what two of them stand for. Two
 * settings from appConfig control both the list of shortcuts and the methods that open something,
 * so a shell that calls a method directly meets the same limits as the keyboard.
 */
import { ignoreCancel } from '../../binding/ignoreCancel';
import { holdTextForDialog } from '../../binding/keys/typedTooEarly';
import { inject } from '../../framework/injectables';
import { module } from '../../framework/modules';
import type { GlobalShortcutsService } from '../contracts';
import { shortcut } from './keys';

/**
 * These values are also the keys of the handlers in bindGlobalShortcuts. An action without a
 * handler of the same name does nothing there.
 */
const ACTIONS_TYPES = {
  ADD_ENTRY: 'OPEN_QUICK_ADD',
  SEARCH: 'OPEN_GLOBAL_SEARCH',
  SHORTCUTS_HELP: 'OPEN_SHORTCUT_DIALOG',
  UNDO: 'UNDO',
  REDO: 'REDO',
} as const;

/** Shortcuts that work on every screen, if the edition supports them. The menus of the phone and desktop shells call them too. */
module('tavrin.shortcut').factory(
  'GlobalShortcutsService',
  inject(['$injector', 'appConfig'], ($injector, appConfig): GlobalShortcutsService => {
    const canAddEntries = appConfig.get('supportsGlobalAddEntryShortcut');
    const canSearch = appConfig.get('supportsGlobalSearchShortcut');

    return {
      ACTIONS_TYPES,
      isAddEntrySupported: () => canAddEntries,
      isSearchSupported: () => canSearch,
      openAddEntryDialog() {
        if (!canAddEntries) return;
        // Holding starts before the dialog is requested and ends when its promise settles, whether
        // it succeeds or fails.
        const stopHolding = holdTextForDialog();
        void ignoreCancel($injector.get('GlobalAddEntryService').openDialog()).finally(stopHolding);
      },
      openSearchDialog() {
        if (canSearch) $injector.get('GlobalSearchService').handleShortcut();
      },
      // Without support for adding and searching, three shortcuts remain: help, undo and redo.
      // Redo needs separate combinations because its letter differs between systems, which "Mod"
      // cannot express.
      getGlobalShortcuts: () => [
        ...(canAddEntries ? [shortcut(ACTIONS_TYPES.ADD_ENTRY, 'SHORTCUTS.QUICK_ADD.OPEN', { 'Mod+Shift+Space': {} })] : []),
        shortcut(ACTIONS_TYPES.SHORTCUTS_HELP, 'SHORTCUTS.SHORTCUT_MODAL.OPEN', { 'Mod+K': {} }),
        ...(canSearch ? [shortcut(ACTIONS_TYPES.SEARCH, 'SHORTCUTS.GLOBAL_SEARCH.OPEN', { 'Mod+F': {} })] : []),
        shortcut(ACTIONS_TYPES.UNDO, 'RICH_TEXT_EDITOR.BUTTON_BAR.UNDO', { 'Mod+Z': {} }),
        shortcut(ACTIONS_TYPES.REDO, 'RICH_TEXT_EDITOR.BUTTON_BAR.REDO', { 'other: Ctrl+Y': {}, 'mac: Cmd+Shift+Z': {} }),
      ],
    };
  }),
);
