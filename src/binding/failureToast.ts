import type { Injector } from '../framework/injectables';
import type { TextId } from '../shared/textIds';
import { describeError } from '../shared/utils/errorOf';
import type { Toast } from '../ui/contracts';

/** The message about the last failure of each action. It outlives the dialog of the action. */
const messages = new Map<string | undefined, Toast>();

/**
 * Tells the user why the latest attempt of a form or button has failed. Call `clear` before the next attempt, because toasts stay until
 * they are clicked, and would contradict its result. The text says what has failed, and is the title if the error gives a reason. It also
 * identifies the action, unless there is a more exact `action`.
 */
export function makeFailureToast($injector: Injector, textId: TextId | undefined, action: string | undefined = textId) {
  function clear() {
    messages.get(action)?.dismiss();
    messages.delete(action);
  }
  return {
    clear,
    show(error?: unknown, title?: string) {
      clear();
      const reason = describeError(error);
      const text = $injector.get('$translate').instant(textId ?? 'ERRORS.UNKNOWN_ERROR.DESCRIPTION');
      const toast = { title: title ?? (textId && reason ? text : undefined), message: reason ?? text };
      messages.set(action, $injector.get('ToastService').create({ type: 'error', ...toast, showOkayButton: true }));
    },
  };
}

interface Attempt {
  /** The title of the message. */
  title?: string;
  /** The id of the text that says what has failed. */
  textId?: TextId;
  /** Identifies what is attempted. Only needed without a title and text. */
  action?: string;
}

/** Starts an attempt: removes the message about the last one. Returns the function that tells the user why this one has failed. */
export function startAttempt($injector: Injector, { title, textId, action = title ?? textId }: Attempt) {
  const failure = makeFailureToast($injector, textId, action);
  failure.clear();
  return (error?: unknown) => failure.show(error, title);
}
