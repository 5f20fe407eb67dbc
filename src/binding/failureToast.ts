import type { Injector } from '../framework/injectables';
import { describeError } from '../shared/utils/errorOf';
import type { Toast } from '../ui/contracts';

/** The message about the last failure of each action. It outlives the dialog of the action. */
const messages = new Map<string | undefined, Toast>();

/**
 * Tells the user why the latest attempt of a form or button has failed. Call `clear` before the next attempt, because toasts stay until
 * they are clicked, and would contradict its result. The text identifies the action, unless there is a more exact `action`.
 */
export function makeFailureToast($injector: Injector, fallbackId: string | undefined, action = fallbackId) {
  function clear() {
    messages.get(action)?.dismiss();
    messages.delete(action);
  }
  return {
    clear,
    show(error?: unknown, title?: string) {
      clear();
      const message = describeError(error) ?? $injector.get('$translate').instant(fallbackId ?? 'ERRORS.UNKNOWN_ERROR.DESCRIPTION');
      messages.set(action, $injector.get('ToastService').create({ type: 'error', title, message, showOkayButton: true }));
    },
  };
}

interface Attempt {
  /** The title of the message. */
  title?: string;
  /** The id of the text for errors that do not describe themselves. */
  textId?: string;
  /** Identifies what is attempted. Only needed without a title and text. */
  action?: string;
}

/** Starts an attempt: removes the message about the last one. Returns the function that tells the user why this one has failed. */
export function startAttempt($injector: Injector, { title, textId, action = title ?? textId }: Attempt) {
  const failure = makeFailureToast($injector, textId, action);
  failure.clear();
  return (error?: unknown) => failure.show(error, title);
}
