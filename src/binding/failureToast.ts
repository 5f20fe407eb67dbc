import type { Injector } from '../framework/injectables';
import { describeError } from '../shared/utils/errorOf';

/**
 * Tells the user why the latest attempt of a form or button has failed. Call `clear` before the next attempt, because toasts stay until
 * they are clicked, and would contradict its result.
 */
export function makeFailureToast($injector: Injector, fallbackId = 'ERRORS.UNKNOWN_ERROR.DESCRIPTION') {
  let dismiss: (() => void) | undefined;
  function clear() {
    dismiss?.();
    dismiss = undefined;
  }
  return {
    clear,
    show(error: unknown, title?: string) {
      clear();
      const message = describeError(error) ?? $injector.get('$translate').instant(fallbackId);
      dismiss = $injector.get('ToastService').create({ type: 'error', title, message, showOkayButton: true }).dismiss;
    },
  };
}
