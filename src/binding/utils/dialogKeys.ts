import { isTextField } from './focus';
import { holdKeysDuring } from './typeAhead';

/** Loading reports its own errors. This timeout only ends the wait for a response that never comes. */
const longestLoad = 10_000;
/** A dialog may have no field that the user can edit. */
const longestWaitForField = 1500;

interface OpeningDialog {
  closed: PromiseLike<unknown>;
  /** Whether the dialog focuses a text field when it opens. */
  hasField: boolean;
}

/**
 * Resolves when a dialog that is about to open can take keys: when its field has the focus or, without a field, the dialog itself.
 * False means that it has not opened, or that the user has gone to another field meanwhile.
 */
const awaitFocus = ({ closed, hasField }: OpeningDialog) =>
  new Promise<boolean>((resolve) => {
    const ended = new AbortController();
    function finish(isReady: boolean) {
      ended.abort();
      clearTimeout(timer);
      resolve(isReady);
    }
    let timer = setTimeout(finish, longestLoad, false);
    function onFocus({ target }: FocusEvent) {
      const isInside = (target as Element).closest('.tavrin-ui-dialog-window') !== null;
      if (isTextField(target as Element) || (isInside && !hasField)) return finish(isInside);
      if (!isInside) return;
      clearTimeout(timer);
      timer = setTimeout(finish, longestWaitForField, true);
    }
    document.addEventListener('focusin', onFocus, { signal: ended.signal });
    const end = () => finish(false);
    closed.then(end, end);
  });

/** Holds back what the user types right after the key that opens a dialog, and replays it in the dialog's field. */
export const holdKeysForDialog = (dialog: OpeningDialog, onEscape?: () => void) => holdKeysDuring(() => awaitFocus(dialog), onEscape);
