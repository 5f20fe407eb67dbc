import type { KeyPress } from '../../binding/contracts';
import { inject } from '../../framework/injectables';
import { module } from '../../framework/modules';
import type { ShortcutAction, TavrinShortcutLogic } from '../contracts';

const isDefaultPrevented = (event: KeyPress) =>
  'isDefaultPrevented' in event ? event.isDefaultPrevented() : (event as KeyboardEvent).defaultPrevented;

/**
 * Whether a key that moves or scrolls belongs to the focused element: to a control that has used it, such as a tab, or to the panel
 * beside the view, which it scrolls. A docked panel that has just opened has the focus itself. It uses only Page Up and Page Down: the other
 * keys still belong to the view.
 */
function isUsedByFocus(event: KeyPress): boolean {
  if (!/^(Arrow|Page|Home$|End$)/.test(event.key ?? '')) return false;
  const panel = (event.target as Element | null)?.closest?.('.tavrin-ui-dockable-dialogs-container [role="region"]');
  return isDefaultPrevented(event) || Boolean(panel && (panel !== event.target || event.key?.startsWith('Page')));
}

/** Connects a view to its keyboard shortcuts. If several views listen, the topmost one that accepts a key handles it. */
module('tavrin.shortcut').factory(
  'TavrinShortcutLogic',
  inject(
    ['ShortcutService', 'TavrinGlobalEventService'],
    (ShortcutService, TavrinGlobalEventService): TavrinShortcutLogic =>
      (accessId, getScope, shouldPropagate, onShortcut, isAvailable = () => true) => {
        const accessKey = `shortcuts-${accessId}`;

        function getShortcuts() {
          const name = getScope();
          if (name === null || name === undefined) return [];
          const scope = ShortcutService.shortcutsByView[name];
          if (!scope) console.warn('There are no shortcuts configured for this view:', name);
          return scope?.shortcuts ?? [];
        }

        /** Returns the first shortcut in the table that matches the key. */
        function match(event: KeyPress): ShortcutAction | undefined {
          for (const { action, variants } of getShortcuts()) {
            const variant = variants.find((candidate) => ShortcutService.eventMatchesShortcutVariant(event, candidate));
            if (variant && isAvailable(action)) return { ...variant, type: action };
          }
          return undefined;
        }

        const takesEveryKey = (event: KeyPress) => shouldPropagate(event) === false;
        const hasKeyListenerAccess = (event?: KeyPress) => TavrinGlobalEventService.hasKeyListenerAccess(accessKey, event);

        return {
          requestExclusiveKeyAccess: () =>
            void TavrinGlobalEventService.requestExclusiveKeyListenerAccess(
              accessKey,
              (event) => takesEveryKey(event) || match(event) !== undefined,
            ),
          releaseExclusiveKeyAccess: () => void TavrinGlobalEventService.releaseExclusiveKeyListenerAccess(accessKey),
          hasKeyListenerAccess,
          handleKey(event) {
            if (isUsedByFocus(event) || !hasKeyListenerAccess(event)) return;
            const action = match(event) ?? (takesEveryKey(event) ? { type: 'DEFAULT' } : undefined);
            if (action) onShortcut(action, event);
          },
        };
      },
  ),
);
