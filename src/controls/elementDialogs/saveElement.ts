import type { ObservableValue } from '../../binding/contracts';
import type { Injector } from '../../framework/injectables';
import type { ListElement } from '../../shared/records';
import { describeError } from '../../shared/utils/errorOf';
import type { ActionParams } from '../../shell/contracts';

interface Options {
  action: ActionParams;
  hasNewFormula: boolean;
  /** Whether the dialog stays open until the server has accepted the change, so that nothing typed is lost if it refuses. */
  waitForServer?: boolean;
  /** Receives the server's error message for the formula. */
  formulaError$: ObservableValue<string | null>;
}

/**
 * Creates or updates a field. Returns undefined on failure. Only the server can check a formula, so wait for its response: the
 * dialog then shows an invalid formula, and the user can correct it. The store reports other failures.
 */
export async function saveElement(
  $injector: Injector,
  { action, hasNewFormula, waitForServer, formulaError$ }: Options,
): Promise<ListElement | undefined> {
  const TavrinStore = $injector.get('TavrinStore');
  const isChecked = hasNewFormula && TavrinStore.isOnline();
  const waitForServerResponse = isChecked || (waitForServer && TavrinStore.isOnline()) || undefined;
  formulaError$.setValue(null);
  try {
    return await TavrinStore.dispatch<ListElement>(action, { waitForServerResponse, failSilently: isChecked || undefined });
  } catch (error) {
    if (isChecked) formulaError$.setValue(describeError(error) ?? $injector.get('$translate').instant('ERRORS.UNKNOWN_ERROR.DESCRIPTION'));
    return undefined;
  }
}
