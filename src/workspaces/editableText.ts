import type { ObservableValue as Observable, ReadOnlyObservableValue } from '../binding/contracts';
import { ObservableValue } from '../binding/observableValue';
import { onScopeEnd } from '../binding/screen';

interface EditableText {
  text$: Observable<string>;
  /** Saves the text if the user has changed it. */
  commit(): void;
  /** Drops what was typed. */
  reset(): void;
}

/**
 * A text field for one property of a live record. Only a change of that very property replaces what is being typed, and a
 * dialog that closes while the field has the focus still saves. `save` returns null to refuse the text.
 */
export function editableText<Resource>(
  scope: angular.IScope,
  resource$: ReadOnlyObservableValue<Resource>,
  read: (resource: Resource) => string | null | undefined,
  save: (text: string) => PromiseLike<unknown> | null,
): EditableText {
  const readStored = () => read(resource$.getValue()) ?? '';
  let stored = readStored();
  /** Runs ahead of `stored` until the SDK has published the change. */
  let saved = stored;
  /** On their way to the SDK, which tells of each: the user may have typed on. */
  const sent: string[] = [];
  const text$ = ObservableValue<string>(stored);
  const reset = () => text$.setValue(saved);

  function commit() {
    const text = text$.getValue() ?? '';
    if (text === saved) return;
    const saving = save(text);
    if (!saving) return reset();
    saved = text;
    sent.push(text);
    const forget = () => void sent.splice(sent.indexOf(text), 1);
    saving.then(forget, () => {
      forget();
      // The SDK has shown the failure. The text stays in the field, and leaving the field again retries.
      saved = stored;
    });
  }

  const unsubscribe = resource$.onChange(() => {
    if (readStored() === stored) return;
    stored = readStored();
    if (stored === saved || sent.includes(stored)) return;
    saved = stored;
    reset();
  });
  onScopeEnd(scope, unsubscribe, commit);
  return { text$, commit, reset };
}
