import { getFocused, isTextField } from './focus';

/** Milliseconds. A dialog may have no field that takes the focus. */
const patience = 10_000;

/**
 * What is typed right behind the key or the click that opens a dialog is meant for its field, which may have to be loaded first.
 * The returned function ends the wait when the dialog does not come. This is the small form of `typeAhead` for the first screens: it
 * holds text only.
 */
export function holdTextForDialog(): () => void {
  // that one may be the dialog itself, which is open already
  if (getFocused()?.closest('.tavrin-ui-dialog-window:not(.tavrin-ui-dialog-window--inline)')) return () => {};
  const holding = new AbortController();
  const options = { capture: true, signal: holding.signal };
  const stop = () => holding.abort();
  let text = '';

  function onKeyDown(event: KeyboardEvent) {
    const { key, ctrlKey, metaKey, altKey, isComposing } = event;
    const isCharacter = [...key].length === 1 && ((!ctrlKey && !metaKey && !altKey) || event.getModifierState('AltGraph'));
    if (isComposing || !(isCharacter || key === 'Backspace' || key === 'Enter')) return;
    event.preventDefault();
    event.stopImmediatePropagation();
    if (isCharacter) text += key;
    if (key === 'Backspace') text = text.slice(0, -1);
  }
  function onFocus({ target }: FocusEvent) {
    if (!isTextField(target as Element)) return;
    stop();
    if (text && (target as Element).closest('.tavrin-ui-dialog-window')) document.execCommand('insertText', false, text);
  }
  window.addEventListener('keydown', onKeyDown, options);
  window.addEventListener('focusin', onFocus, options);
  window.addEventListener('pointerdown', stop, options);
  setTimeout(stop, patience);
  return stop;
}
