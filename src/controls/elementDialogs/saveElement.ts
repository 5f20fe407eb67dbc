import type { ObservableValue } from '../../binding/contracts';
import type { Injector } from '../../framework/injectables';
import type { ListElement } from '../../shared/records';
import { describeError } from '../../shared/utils/errorOf';
import type { ActionParams } from '../../shell/contracts';

interface Options {
  action: ActionParams;
  hasNewFormula: boolean;
  /** Receives the server's error message for the formula. */
  formulaError$: ObservableValue<string | null>;
}

/**
 * Makes the change, and resolves when the server has saved it, or as soon as there is no connection, which leaves it in the queue. If the
 * server refuses it, the store asks the user what to do. Resolves with undefined if they discard it.
 */
async function saveOrQueue($injector: Injector, change: ActionParams): Promise<ListElement | undefined> {
  const { dispatch, getQueue, isOnline, onConnectionChanged, onQueueChange } = $injector.get('TavrinStore');
  const others = new Set(getQueue().map(({ uuid }) => uuid));
  const saved = await dispatch<ListElement>(change);
  return new Promise((resolve) => {
    let hasFailed = false;
    function follow() {
      const unsaved = getQueue().filter(({ action, uuid }) => action === change.action && !others.has(uuid));
      if (unsaved.length > 0) hasFailed = unsaved.some(({ error }) => error);
      if (unsaved.length > 0 && (hasFailed || isOnline())) return;
      for (const unsubscribe of subscriptions) unsubscribe();
      resolve(hasFailed ? undefined : saved);
    }
    const subscriptions = [onQueueChange(follow), onConnectionChanged(follow)];
    follow();
  });
}

/**
 * Creates or updates a field. Returns undefined on failure, so that the dialog stays open with what was typed. Only the server can check a
 * formula: the dialog then shows its message, and the user can correct it. The store reports other failures.
 */
export async function saveElement(
  $injector: Injector,
  { action, hasNewFormula, formulaError$ }: Options,
): Promise<ListElement | undefined> {
  const TavrinStore = $injector.get('TavrinStore');
  const isChecked = hasNewFormula && TavrinStore.isOnline();
  formulaError$.setValue(null);
  try {
    if (!isChecked) return await saveOrQueue($injector, action);
    return await TavrinStore.dispatch<ListElement>(action, { waitForServerResponse: true, failSilently: true });
  } catch (error) {
    if (isChecked) formulaError$.setValue(describeError(error) ?? $injector.get('$translate').instant('ERRORS.UNKNOWN_ERROR.DESCRIPTION'));
    return undefined;
  }
}
