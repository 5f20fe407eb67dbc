/*
 * Runs handlers for key combinations pressed anywhere in the document. Each combination has its
 * own listener per event type, and `bindings` holds the controller that removes it, under a key
 * such as "keydown.meta+z". Registering the same text again replaces the earlier handler. The text
 * is compared as written, so "ctrl+shift+z" and "shift+ctrl+z" are separate bindings.
 */
import { castArray } from 'lodash-es';
import { isTextField } from '../../../binding/utils/focus';
import { config } from './config';

type KeyEventType = 'keydown' | 'keyup';

const keyNames: Record<string, string> = { del: 'delete', return: 'enter', space: ' ' };

/** Combinations are written like "meta+shift+z". Modifiers that are not named must not be pressed. */
function matches(event: KeyboardEvent, combination: string) {
  // For "shift+del", `key` becomes "del" and `parts` keeps "shift". The event must then report
  // "delete" with Shift down and Ctrl, Meta and Alt up.
  const parts = combination.toLowerCase().split('+');
  const key = parts.pop()!;
  const modifiers = { ctrl: event.ctrlKey, meta: event.metaKey, alt: event.altKey, shift: event.shiftKey };
  return (
    event.key.toLowerCase() === (keyNames[key] ?? key) &&
    Object.entries(modifiers).every(([name, isDown]) => isDown === parts.includes(name))
  );
}

/** Binds key combinations on the whole page. */
export class ShortcutController {
  private readonly bindings = new Map<string, AbortController>();

  register(shortcut: string | readonly string[], handler: () => void, type: KeyEventType = 'keydown') {
    if (!config.supportShortcuts) return;
    this.unregister(shortcut, type);
    for (const combination of castArray(shortcut)) {
      const binding = new AbortController();
      this.bindings.set(`${type}.${combination}`, binding);
      const onKey = (event: KeyboardEvent) => {
        // Backspace in a caption must not delete its node.
        if (isTextField(event.target instanceof Element ? event.target : null) || !matches(event, combination)) return;
        // Keeps listeners added to the document later from handling the same key press.
        event.stopImmediatePropagation();
        event.preventDefault();
        handler();
      };
      document.addEventListener(type, onKey, { signal: binding.signal });
    }
  }

  unregister(shortcut: string | readonly string[], type: KeyEventType = 'keydown') {
    for (const combination of castArray(shortcut)) {
      this.bindings.get(`${type}.${combination}`)?.abort();
      this.bindings.delete(`${type}.${combination}`);
    }
  }

  unregisterAll() {
    for (const binding of this.bindings.values()) binding.abort();
    this.bindings.clear();
  }
}
