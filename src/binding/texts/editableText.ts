import type { ObservableValue as Observable, ReadOnlyObservableValue } from '../contracts';
import { ObservableValue } from '../observableValue';
import { onScopeEnd } from '../screen';

export interface EditableText {
  text$: Observable<string>;
  /** Saves the text if the user has changed it. */
  commit(): void;
  /** Discards the typed text. */
  reset(): void;
}

/**
 * A text of one line in a live record, such as its name. The field follows the changes of others until the user types. Then the later
 * change wins. The text is also saved if a dialog closes or the page is reloaded while the field has the focus. `save` returns null to
 * reject the text.
 */
export function editableText<Resource>(
  scope: angular.IScope,
  resource$: ReadOnlyObservableValue<Resource>,
  read: (resource: Resource) => string | null | undefined,
  save: (text: string) => PromiseLike<unknown> | null,
  { isTrimmed = false, beforePageEnds }: { isTrimmed?: boolean; beforePageEnds?(): void } = {},
): EditableText {
  const readStored = () => read(resource$.getValue()) ?? '';
  let stored = readStored();
  /** The last saved text. Differs from `stored` until the SDK has published the change. */
  let saved = stored;
  /** Texts that are being saved. The SDK publishes each of them, while the user may continue typing. */
  const sent: string[] = [];
  const text$ = ObservableValue<string>(stored);
  /** The text that the user began to edit, if others have changed it since. */
  let former: string | null = null;
  function reset() {
    former = null;
    text$.setValue(saved);
  }

  function commit() {
    const text = text$.getValue() ?? '';
    const typed = isTrimmed ? text.trim() : text;
    if (typed === saved || typed === former) return reset();
    former = null;
    text$.setValue(typed);
    const saving = save(typed);
    if (!saving) return reset();
    saved = typed;
    sent.push(typed);
    const forget = () => void sent.splice(sent.indexOf(typed), 1);
    saving.then(forget, () => {
      forget();
      // The user has discarded the change, or was offered its text. Keep only what was typed since.
      if (saved !== typed) return;
      saved = stored;
      if (text$.getValue() === typed) reset();
    });
  }

  const unsubscribe = resource$.onChange(() => {
    if (readStored() === stored) return;
    stored = readStored();
    if (stored === saved || sent.includes(stored)) return;
    const before = saved;
    saved = stored;
    if (text$.getValue() === before) reset();
    else former ??= before;
  });
  const listeners = new AbortController();
  const { signal } = listeners;
  const endPage = beforePageEnds ?? commit;
  // phones may end a hidden page while the field still has the focus
  document.addEventListener('visibilitychange', () => document.hidden && endPage(), { signal });
  addEventListener('beforeunload', endPage, { signal });
  onScopeEnd(scope, unsubscribe, commit, () => listeners.abort());

  return { text$, commit, reset };
}

/** The same for the name of a record, which is never empty. */
export const editableName = (
  scope: angular.IScope,
  record$: ReadOnlyObservableValue<{ name: string }>,
  save: (changes: { name: string }) => PromiseLike<unknown>,
) =>
  editableText(
    scope,
    record$,
    (record) => record.name,
    (name) => (name ? save({ name }) : null),
    { isTrimmed: true },
  );
