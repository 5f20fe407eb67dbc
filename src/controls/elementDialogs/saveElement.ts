import type { ObservableValue } from '../../binding/contracts';
import type { Injector } from '../../framework/injectables';
import type { ListElement } from '../../shared/records';
import { describeError } from '../../shared/utils/errorOf';
import type { ActionParams } from '../../shell/contracts';

interface Options {
  action: ActionParams;
  /** The values that were edited. Others may have changed them since. */
  formerValues?: Partial<ListElement>;
  hasNewFormula: boolean;
  /** Receives the server's error message for the formula. */
  formulaError$: ObservableValue<string | null>;
}

/**
 * Creates or updates a field. Returns undefined on failure, so that the dialog stays open with what was typed. Only the server can check a
 * formula: the dialog then shows its message, and the user can correct it. The store reports other failures.
 */
export async function saveElement(
  $injector: Injector,
  { action, formerValues, hasNewFormula, formulaError$ }: Options,
): Promise<ListElement | undefined> {
  const TavrinStore = $injector.get('TavrinStore');
  const isChecked = hasNewFormula && TavrinStore.isOnline();
  formulaError$.setValue(null);
  try {
    const options = { waitForServerResponse: 'whileOnline', failSilently: isChecked, formerValues } as const;
    return await TavrinStore.dispatch<ListElement>(action, options);
  } catch (error) {
    if (isChecked) formulaError$.setValue(describeError(error) ?? $injector.get('$translate').instant('ERRORS.UNKNOWN_ERROR.DESCRIPTION'));
    return undefined;
  }
}
