import { isTextField } from '../../binding/focus';

const longestLoad = 3000;
/** A dialog may have no field that the user can edit. */
const longestWaitForField = 1500;

/**
 * Resolves when a dialog that is about to open can take keys: when its field has the focus or, without a field, the dialog itself.
 * False means that it has not opened, or that the user has gone to another field meanwhile.
 */
export const awaitFocus = ({ closed, hasField }: { closed: PromiseLike<void>; hasField: boolean }) =>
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
    void closed.then(() => finish(false));
  });
