import type { KeyPress, ReadOnlyObservableValue } from '../binding/contracts';
import { onScopeEnd } from '../binding/screen';
import type { Injector } from '../framework/injectables';

/** Undo and redo in a line for something new only apply to its text once the user has typed there since something was added. */
export function followAdding($injector: Injector, scope: angular.IScope, text$: ReadOnlyObservableValue<string>) {
  const { isUndo, isRedo } = $injector.get('ShortcutService');
  let hasTyped = text$.getValue() !== '';
  onScopeEnd(
    scope,
    text$.onChange((text) => {
      hasTyped ||= text !== '';
    }),
  );
  return {
    onAdded() {
      hasTyped = false;
    },
    isForPage: (event: KeyPress) => !hasTyped && (isUndo(event) || isRedo(event)),
  };
}
