import type { ObservableValue as Observable, ReadOnlyObservableValue } from '../binding/contracts';
import { ObservableValue } from '../binding/observableValue';
import { onScopeEnd } from '../binding/screen';

interface EditableText {
  text$: Observable<string>;
  /** Saves the text if the user has changed it. */
  commit(): void;
  /** Discards the typed text. */
  reset(): void;
}

/**
 * A text field for one property of a live record. Only a change of the same property replaces the typed text. The text is also saved if
 * a dialog closes while the field has the focus. `save` returns null to reject the text.
 */
export function editableText<Resource>(
  scope: angular.IScope,
  resource$: ReadOnlyObservableValue<Resource>,
  read: (resource: Resource) => string | null | undefined,
  save: (text: string) => PromiseLike<unknown> | null,
): EditableText {
  const readStored = () => read(resource$.getValue()) ?? '';
  let stored = readStored();
  /** The last saved text. Differs from `stored` until the SDK has published the change. */
  let saved = stored;
  /** Texts that are being saved. The SDK publishes each of them, while the user may continue typing. */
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
      // The SDK has reported the failure. Keep the text, so that leaving the field again retries.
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
