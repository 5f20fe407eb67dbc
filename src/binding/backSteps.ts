import type { ReadOnlyObservableValue, Unsubscribe } from './contracts';
import { ObservableValue } from './observableValue';

/** The browser's Back button calls the newest of these functions instead of leaving the page. */
export const backSteps$ = ObservableValue<readonly (() => void)[]>([]);

/** Lets Back end a mode of the page, such as a selection on a phone, for as long as it is active. */
export function endOnBack(isActive$: ReadOnlyObservableValue<boolean>, end: () => void): Unsubscribe {
  const remove = () => backSteps$.setValue(backSteps$.getValue().filter((step) => step !== end));
  const stop = isActive$.stream((isActive) => {
    remove();
    if (isActive) backSteps$.setValue([...backSteps$.getValue(), end]);
  });
  return () => {
    stop();
    remove();
  };
}
