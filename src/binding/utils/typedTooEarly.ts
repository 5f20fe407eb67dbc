import { getFocused, isTextField } from './focus';

/** Milliseconds. */
const longestLoad = 10_000;
/** Limits the wait, because a dialog may have no field that takes the focus. */
const longestWaitForField = 5000;

const openDialog = '.tavrin-ui-dialog-window:not(.tavrin-ui-dialog-window--inline)';

let endLast = () => {};

/**
 * Holds back what the user types right after the key or click that opens a dialog, and passes it to the dialog's field, which may
 * have to load first. Call the returned function to stop waiting when the dialog does not open. This is a small version of
 * `typeAhead` for the first screens: it holds text only.
 */
export function holdTextForDialog(): () => void {
  const opener = getFocused();
  // that one may be the dialog itself, which is open already, or a field that keeps the focus while it shows suggestions
  if (isTextField(opener) && opener!.closest(`${openDialog}, [tavrin-ui-dialog-toggle]`)) return () => {};
  const holding = new AbortController();
  const options = { capture: true, signal: holding.signal };
  let text = '';
  function stop() {
    holding.abort();
    // it may be a password
    text = '';
  }
  // a menu that was opened by a key has been left for this dialog
  endLast();
  endLast = stop;

  function onKeyDown(event: KeyboardEvent) {
    const { key, ctrlKey, metaKey, altKey, isComposing } = event;
    const isCharacter = [...key].length === 1 && ((!ctrlKey && !metaKey && !altKey) || event.getModifierState('AltGraph'));
    if (isComposing || !(isCharacter || key === 'Backspace' || key === 'Enter')) return;
    // a dialog without a field has its own use for them
    if ((key === ' ' || !isCharacter) && !text && getFocused() !== opener) return;
    event.preventDefault();
    event.stopImmediatePropagation();
    if (isCharacter) text += key;
    if (key === 'Backspace') text = text.slice(0, -1);
  }
  function onFocus({ target }: FocusEvent) {
    const isInDialog = (target as Element).closest('.tavrin-ui-dialog-window') !== null;
    const typed = text;
    // back at the opener: the dialog has closed
    if (target === opener || isTextField(target as Element)) stop();
    else if (isInDialog) setTimeout(stop, longestWaitForField);
    // the code that focuses the field may select its content, which the typed text then replaces
    if (typed && isInDialog && isTextField(target as Element)) queueMicrotask(() => document.execCommand('insertText', false, typed));
  }
  window.addEventListener('keydown', onKeyDown, options);
  window.addEventListener('focusin', onFocus, options);
  window.addEventListener('pointerdown', stop, options);
  setTimeout(stop, longestLoad);
  return stop;
}
