/*
 * Builds the table of shortcuts for the current platform and answers whether a key event matches
 * an entry. The global and the fixed scopes are merged, reduced to the variants for this platform
 * and then passed through a function from appConfig; the result, shortcutsByView, serves the views
 * and the checks for global keys alike. It also opens the shortcuts dialog, one at a time.
 */
import { invert, mapValues } from 'lodash-es';
import { detectBrowser } from '../../binding/browser';
import type { KeyPress } from '../../binding/contracts';
import { eventKeyCodes } from '../../binding/values';
import { inject } from '../../framework/injectables';
import { module } from '../../framework/modules';
import type { KeyVariant, ShortcutScope, ShortcutService } from '../contracts';
import { AMOUNT_AS_MUCH_AS_POSSIBLE, AMOUNT_ONE_PAGE, fixedScopes } from './shortcutTable';

type Platform = NonNullable<KeyVariant['platform']>;

/** An iPad has the same keyboard as a Mac. */
function getPlatform(): Platform {
  // An iPhone also reports iOS but is no tablet, so it does not count as a Mac.
  const { system, isTablet } = detectBrowser();
  return { mac: system === 'macOS' || (system === 'iOS' && isTablet) };
}

/**
 * A variant without a platform is kept everywhere. "Mod+Z" gives a Ctrl variant with mac: false
 * and a Cmd variant with mac: true, so a Mac keeps only the second. A shortcut stays in the table
 * even if none of its variants is left.
 */
const keepVariantsOf = (platform: Platform, scope: ShortcutScope): ShortcutScope => ({
  ...scope,
  shortcuts: scope.shortcuts.map((shortcut) => ({
    ...shortcut,
    variants: shortcut.variants.filter((variant) =>
      Object.entries(variant.platform ?? {}).every(([flag, isSet]) => Boolean(platform[flag]) === isSet),
    ),
  })),
});

/**
 * Maps key codes back to their names, for display.
 */
const keyNames = invert(eventKeyCodes);

function eventMatchesShortcutVariant(
  event: KeyPress,
  { keyCode, key, alt = false, ctrl = false, meta = false, shift = false }: KeyVariant,
) {
  // Modifiers that the variant does not mention must be up: Ctrl+Z does not match Ctrl+Alt+Z.
  if (event.altKey !== alt || event.ctrlKey !== ctrl || event.metaKey !== meta) return false;
  // many keyboards need Shift to type this character
  if (key !== undefined) return event.key === key;
  // For key codes Shift has to agree as well, which keeps Cmd+Z apart from Cmd+Shift+Z, undo and
  // redo on a Mac.
  return event.shiftKey === shift && (event.keyCode || event.which || 0) === keyCode;
}

/** Provides the table of keyboard shortcuts, which both the screens and the shortcuts dialog use. */
module('tavrin.shortcut').factory(
  'ShortcutService',
  inject(['$q', 'appConfig', 'GlobalShortcutsService'], ($q, appConfig, { ACTIONS_TYPES, getGlobalShortcuts }): ShortcutService => {
    const platform = getPlatform();
    const allScopes: Record<string, ShortcutScope> = {
      globalScope: { descriptionTranslationId: 'SHORTCUTS.SCOPES.GLOBAL', shortcuts: getGlobalShortcuts() },
      ...fixedScopes,
    };
    // The edition's function receives scopes that are already filtered, and what it returns is
    // final.
    const shortcutsByView = appConfig.get('ShortcutService.transformShortcutScopes')(
      mapValues(allScopes, (scope) => keepVariantsOf(platform, scope)),
    );

    // The edition may have left out the global scope, in which case no key counts as global.
    const getGlobal = () => shortcutsByView.globalScope?.shortcuts ?? [];
    const triggers = (event: KeyPress, variants: readonly KeyVariant[] = []) =>
      variants.some((variant) => eventMatchesShortcutVariant(event, variant));
    // An action that is not in the table has no variants, so its check returns false.
    const isGlobalAction = (name: string) => (event: KeyPress) =>
      triggers(event, getGlobal().find(({ action }) => action === name)?.variants);

    // The promise of the open dialog, or undefined if there is none.
    let whileOpen: angular.IPromise<unknown> | undefined;

    return {
      AMOUNT_ONE_PAGE,
      AMOUNT_AS_MUCH_AS_POSSIBLE,
      shortcutsByView,
      // The modifiers come in a fixed order, followed by the character or the name of the key. A
      // code without a name gives "Unknown".
      getReadableKeysFromVariant: ({ meta, ctrl, alt, shift, key, keyCode }) => [
        ...(meta ? ['Cmd'] : []),
        ...(ctrl ? ['Ctrl'] : []),
        ...(alt ? ['Alt'] : []),
        ...(shift ? ['Shift'] : []),
        key ?? keyNames[keyCode!] ?? 'Unknown',
      ],
      eventMatchesShortcutVariant,
      isGlobalShortcut: (event) => getGlobal().some(({ variants }) => triggers(event, variants)),
      isUndo: isGlobalAction(ACTIONS_TYPES.UNDO),
      isRedo: isGlobalAction(ACTIONS_TYPES.REDO),
      isGlobalSearch: isGlobalAction(ACTIONS_TYPES.SEARCH),
      // Calling this again while the dialog is open returns the same promise instead of opening a
      // second one.
      openDialog() {
        if (whileOpen) return whileOpen;
        const makeDialog = appConfig.getInContext('ShortcutsDialog');
        if (!makeDialog) return $q.reject(new Error('This edition does not show its shortcuts.'));
        const forget = () => {
          whileOpen = undefined;
        };
        // $q.when accepts a dialog as well as a promise for one.
        const opened = $q.when(makeDialog()).then((dialog) => dialog.open() as angular.IPromise<unknown>);
        whileOpen = opened;
        // The promise is forgotten on success and on failure, otherwise the dialog could not be
        // opened again. The caller gets the original promise and still sees a rejection.
        opened.then(forget, forget);
        return opened;
      },
    };
  }),
);
