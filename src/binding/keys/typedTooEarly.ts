import { getFocused, isForInputMethod, isTextField } from '../utils/focus';

/** In milliseconds. */
const longestLoad = 10_000;
/** In milliseconds. A dialog may have no field that receives the focus. */
const longestWaitForField = 5000;

const dialogWindow = '.tavrin-ui-dialog-window';
const openDialog = `${dialogWindow}:not(.tavrin-ui-dialog-window--inline)`;

const findDialog = (target: EventTarget | null) => (target as Element).closest(dialogWindow);

let endLast = () => {};

/**
 * Holds back text that the user types right after opening a dialog, and inserts it into the dialog's field, which may have to load
 * first. Call the returned function to stop waiting if the dialog does not open. As soon as `isWithdrawn` returns true, keys are no longer
 * held back.
 *
 * Use this where the dialog may have no field, or open another one: unlike `holdKeysForDialog`, it never replays Enter, which could press a
 * button, and does not delay the arrow keys of a menu. It also keeps the text if the user clicks elsewhere while the dialog is loading.
 */
export function holdTextForDialog(isWithdrawn = () => false): () => void {
  const opener = getFocused();
  // The focused element may already be in the dialog, or it is a field that keeps the focus while it shows suggestions.
  if (isTextField(opener) && opener!.closest(`${openDialog}, [tavrin-ui-dialog-toggle]`)) return () => {};
  const holding = new AbortController();
  const options = { capture: true, signal: holding.signal };
  let text = '';
  /** The dialogs that were open when the user clicked elsewhere. From then on, keys are no longer held back. */
  let dialogsAtClick: Element[] | undefined;
  const isNew = (dialog: Element | null) => dialog && dialogsAtClick && !dialogsAtClick.includes(dialog);
  function stop() {
    holding.abort();
    // do not keep it, because it may be a password
    text = '';
  }
  // this dialog replaces a menu that was opened by a key
  endLast();
  endLast = stop;

  function onKeyDown(event: KeyboardEvent) {
    if (isWithdrawn()) return stop();
    if (dialogsAtClick) return;
    const { key, ctrlKey, metaKey, altKey } = event;
    const isCharacter = [...key].length === 1 && ((!ctrlKey && !metaKey && !altKey) || event.getModifierState('AltGraph'));
    if (isForInputMethod(event) || !(isCharacter || key === 'Backspace' || key === 'Enter')) return;
    // a dialog without a field handles these keys itself
    if ((key === ' ' || !isCharacter) && !text && getFocused() !== opener) return;
    event.preventDefault();
    event.stopImmediatePropagation();
    if (isCharacter) text += key;
    if (key === 'Backspace') text = text.slice(0, -1);
  }
  function onFocus({ target }: FocusEvent) {
    const dialog = findDialog(target);
    if (dialogsAtClick && !isNew(dialog)) return;
    const isField = isTextField(target as Element);
    const typed = text;
    // the focus has returned to the opener, so the dialog was closed
    if (target === opener || isField) stop();
    else if (dialog) setTimeout(stop, longestWaitForField);
    // The code that focuses the field may select its content, which the typed text would then replace.
    if (typed && dialog && isField) queueMicrotask(() => document.execCommand('insertText', false, typed));
  }
  function onPointerDown({ target, button }: PointerEvent) {
    // a field that the user has chosen, or a context menu, is not what the text was meant for
    if (!text || button || isNew(findDialog(target))) stop();
    else dialogsAtClick ??= [...document.querySelectorAll(dialogWindow)];
  }
  window.addEventListener('keydown', onKeyDown, options);
  window.addEventListener('focusin', onFocus, options);
  window.addEventListener('pointerdown', onPointerDown, options);
  setTimeout(stop, longestLoad);
  return stop;
}
