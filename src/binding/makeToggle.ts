import type { ReadOnlyObservableValue } from './contracts';
import { ObservableValue } from './observableValue';
import { onScopeEnd } from './screen';

/** Creates a switch that changes immediately, although saving takes a moment. A second click reverts the first one. */
export function makeToggle(
  scope: angular.IScope,
  stored$: ReadOnlyObservableValue<boolean | undefined>,
  save: (isOn: boolean) => PromiseLike<unknown>,
) {
  const isOn$ = ObservableValue(stored$.getValue());
  let saving: Promise<void> | undefined;
  const follow = () => saving || isOn$.setValue(stored$.getValue());
  onScopeEnd(scope, stored$.onChange(follow));

  async function saveAfter(former: Promise<void> | undefined, isOn: boolean) {
    await former;
    // the save function reports its own errors
    await Promise.resolve(save(isOn)).catch(() => {});
  }

  return {
    isOn$: isOn$.readOnly(),
    async toggle() {
      // the stored state is not known yet
      if (isOn$.getValue() === undefined) return;
      const isOn = !isOn$.getValue();
      isOn$.setValue(isOn);
      const current = saveAfter(saving, isOn);
      saving = current;
      await current;
      if (saving !== current) return;
      saving = undefined;
      follow();
    },
  };
}
