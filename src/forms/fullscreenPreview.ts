/*
 * Follows the current preview dialog and, while there is one, shows a cancel button on the page
 * and marks the body as fullscreen. The returned function ends both.
 */
import type { ReadOnlyObservableValue, Unsubscribe } from '../binding/contracts';
import { drawElement, drawIcon } from '../binding/utils/drawElement';
import type { DialogHandle } from '../ui/contracts';

const fullscreenClass = 'tavrin-show-form-in-fullscreen';

export function setupFullscreenPreviewDialog(dialog$: ReadOnlyObservableValue<DialogHandle | null>, label: string): Unsubscribe {
  let button: HTMLElement | undefined;

  function leave() {
    if (!button) return;
    button.remove();
    button = undefined;
    document.body.classList.remove(fullscreenClass);
  }

  const unsubscribe = dialog$.onChange((dialog) => {
    // Clears up first, so that one dialog replacing another doesn't leave two buttons behind.
    leave();
    if (!dialog) return;
    button = drawElement('button', 'tavrin-form-view__cancel-preview-dialog tavrin-button', drawIcon('tvi tvi-back-ios'), label);
    button.toggleAttribute('keep-dialogs-open-on-click');
    button.toggleAttribute('stays-above-dialogs');
    button.addEventListener('click', () => dialog.cancel('formView: cancel preview'));
    document.body.append(button);
    document.body.classList.add(fullscreenClass);
  });

  return () => {
    // Unsubscribes first, so no later dialog can bring the button back.
    unsubscribe();
    leave();
  };
}
