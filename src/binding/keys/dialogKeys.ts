import { isTextField } from '../utils/focus';
import { holdKeysDuring } from './typeAhead';

/** The maximum time in ms to wait for a dialog to load. Errors are reported elsewhere. */
const longestLoad = 10_000;
/** The maximum time in ms to wait for its field, which is missing if a colleague has just archived the entry, for example. */
const longestWaitForField = 5000;

interface OpeningDialog {
  closed: PromiseLike<unknown>;
  /** Whether the dialog focuses a text field when it opens. */
  hasField: boolean;
  /** Selects the editor, if it opens in the page instead of a dialog. */
  editor?: string;
  /** Called before the delayed keys are dropped, because the dialog could not be loaded. */
  onFailure?(): void;
}

/** Calls back when a message gets the focus, such as the one that a file could not be loaded. The next keys are meant for its buttons. */
export function onMessage(signal: AbortSignal, callback: () => void): void {
  function onFocus({ target }: FocusEvent) {
    // the message gets its role right after the focus
    setTimeout(() => !signal.aborted && (target as Element).closest('[role="alertdialog"]') && callback());
  }
  document.addEventListener('focusin', onFocus, { signal });
}

/**
 * Resolves when the new dialog can handle keys, that is, when its field or, without a field, the dialog itself has the focus.
 * Resolves with false if the dialog has not opened, or if the user has focused another field in the meantime.
 */
const awaitFocus = ({ closed, hasField, editor = '.tavrin-ui-dialog-window', onFailure }: OpeningDialog) =>
  new Promise<boolean>((resolve) => {
    const ended = new AbortController();
    function finish(isReady: boolean) {
      ended.abort();
      clearTimeout(timer);
      resolve(isReady);
    }
    let timer = setTimeout(finish, longestLoad, false);
    function onFocus({ target }: FocusEvent) {
      const isInside = (target as Element).closest(editor) !== null;
      if (isTextField(target as Element)) return finish(isInside);
      if (!isInside) return;
      clearTimeout(timer);
      // a dialog gets the focus right before its content is there
      timer = setTimeout(finish, hasField ? longestWaitForField : 0, true);
    }
    document.addEventListener('focusin', onFocus, { signal: ended.signal });
    if (hasField) {
      onMessage(ended.signal, () => {
        onFailure?.();
        finish(false);
      });
    }
    const end = () => finish(false);
    closed.then(end, end);
  });

/** Resolves with false if the dialog asks something before it closes. */
const awaitClosing = (closed: PromiseLike<unknown>) =>
  new Promise<boolean>((resolve) => {
    const ended = new AbortController();
    function finish(isClosed: boolean) {
      ended.abort();
      resolve(isClosed);
    }
    onMessage(ended.signal, () => finish(false));
    const end = () => finish(true);
    closed.then(end, end);
  });

/** Drops the keys that the user presses before a question has opened, because nobody can answer it yet. */
export const dropKeysBeforeQuestion = (closed: PromiseLike<unknown>) =>
  holdKeysDuring(() => awaitFocus({ closed, hasField: false }).then(() => false));

/**
 * Delays keys that the user presses right after opening a dialog, and replays them in the dialog's field. If Escape has closed it before, the
 * following keys are replayed where the focus returns to.
 */
export function holdKeysForDialog(dialog: OpeningDialog, closeOnEscape?: () => void) {
  const cancel = () => {
    closeOnEscape?.();
    return awaitClosing(dialog.closed);
  };
  holdKeysDuring(() => awaitFocus(dialog), closeOnEscape && cancel);
}
