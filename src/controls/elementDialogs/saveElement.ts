import type { ObservableValue } from '../../binding/contracts';
import type { Injector } from '../../framework/injectables';
import type { ListElement } from '../../shared/records';
import type { ActionParams } from '../../shell/contracts';

interface Options {
  action: ActionParams;
  hasNewFormula: boolean;
  /** Gets what the server finds wrong with that formula. */
  formulaError$: ObservableValue<string | null>;
}

/**
 * Creates or updates a field; undefined when that failed. Only the server can check a formula, so a new one waits for it: a typo
 * is then shown in the dialog, where it can be corrected. Other failures are reported by the store.
 */
export async function saveElement(
  $injector: Injector,
  { action, hasNewFormula, formulaError$ }: Options,
): Promise<ListElement | undefined> {
  const TavrinStore = $injector.get('TavrinStore');
  const isChecked = hasNewFormula && TavrinStore.isOnline();
  formulaError$.setValue(null);
  try {
    return await TavrinStore.dispatch<ListElement>(action, isChecked ? { waitForServerResponse: true, failSilently: true } : undefined);
  } catch (error) {
    const { description = $injector.get('$translate').instant('ERRORS.UNKNOWN_ERROR.DESCRIPTION') } = (error ?? {}) as {
      description?: string;
    };
    if (isChecked) formulaError$.setValue(description);
    return undefined;
  }
}
