/*
 * Copies text to the clipboard and, in one variant, tells the user the result in a toast. Outside
 * the mobile app the asynchronous Clipboard API comes first, and a temporary text area takes over
 * when that API is missing or refuses. The variant with the toast builds on the plain one and
 * turns a rejection into false, so its callers test a boolean.
 */
import { inject } from '../../../framework/injectables';
import type { Utils } from '../../contracts';
import { startAttempt } from '../../failureToast';
import { membersOfUtils } from '../utilsService';

/** A fallback for browsers and shells without the Clipboard API. */
function copyThroughTextArea(text: string): boolean {
  const area = document.createElement('textarea');
  area.setAttribute('created-by', 'utils.copyToClipboard');
  Object.assign(area.style, {
    position: 'fixed',
    top: 0,
    left: 0,
    width: '2em',
    height: '2em',
    padding: 0,
    border: 'none',
    outline: 'none',
    boxShadow: 'none',
    background: 'transparent',
  });
  area.value = text;
  // The area must be in the document before it is selected, because the copy command takes the
  // current selection.
  document.body.append(area);
  area.select();
  try {
    return document.execCommand('copy');
  } catch {
    return false;
  } finally {
    // Also runs after a return or an exception, so no text area stays in the page.
    area.remove();
  }
}

membersOfUtils.push(
  inject(['$injector', '$q', 'globals'], ($injector, $q, { isMobileApp }) => {
    const members: Pick<Utils, 'copyToClipboard' | 'copyToClipboardWithToast'> = {
      copyToClipboard(text) {
        if (typeof text !== 'string') return $q.reject(new Error('Can only copy a string to the clipboard'));
        // An empty string is rejected before either way of copying is tried.
        if (text === '') return $q.reject(new Error('The text to copy was empty'));
        const copyOtherwise = () => (copyThroughTextArea(text) ? $q.resolve() : $q.reject(new Error('Copy to clipboard failed')));
        if (isMobileApp || !navigator.clipboard?.writeText) return copyOtherwise();
        // the browser may deny the permission, for example to frames
        return $q.when(navigator.clipboard.writeText(text)).catch(copyOtherwise);
      },

      copyToClipboardWithToast(text) {
        const tellFailure = startAttempt($injector, { textId: 'COPY_TO_CLIPBOARD_FAILED' });
        return members.copyToClipboard(text).then(
          () => {
            const message = $injector.get('$translate').instant('COPY_TO_CLIPBOARD_SUCCESS');
            $injector.get('ToastService').create({ type: 'success', message, timeout: 2500 });
            return true;
          },
          () => {
            tellFailure();
            return false;
          },
        );
      },
    };
    return members;
  }),
);
