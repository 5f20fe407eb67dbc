import { textTypes } from '../../shared/constants/texts';
import { mergeTexts } from '../../shared/utils/texts/mergeTexts';
import type { ObservableValue as Observable, ReadOnlyObservableValue } from '../contracts';
import { ObservableValue } from '../observableValue';
import { onScopeEnd } from '../screen';

const toPlainText = (text: string) => ({ text, textType: textTypes.PLAIN });
const mergePlainTexts = (former: string, mine: string, theirs: string) =>
  mergeTexts(toPlainText(former), toPlainText(mine), toPlainText(theirs)).withBoth.text;

interface EditableText {
  text$: Observable<string>;
  /** Saves the text if the user has changed it. */
  commit(): void;
  /** Discards the typed text. */
  reset(): void;
}

/**
 * A text field for one property of a live record. It follows the changes of others until the user types. The text is also saved if a
 * dialog closes while the field has the focus. `save` returns null to reject the text. A long text is merged with what others have saved
 * meanwhile. For all others, the later change wins.
 */
export function editableText<Resource>(
  scope: angular.IScope,
  resource$: ReadOnlyObservableValue<Resource>,
  read: (resource: Resource) => string | null | undefined,
  save: (text: string) => PromiseLike<unknown> | null,
  { isLong = false, isTrimmed = false } = {},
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
    const merged = isLong && former !== null ? mergePlainTexts(former, typed, saved) : typed;
    former = null;
    text$.setValue(merged);
    const saving = save(merged);
    if (!saving) return reset();
    saved = merged;
    sent.push(merged);
    const forget = () => void sent.splice(sent.indexOf(merged), 1);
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
    const before = saved;
    saved = stored;
    if (text$.getValue() === before) reset();
    else former ??= before;
  });
  onScopeEnd(scope, unsubscribe, commit);
  return { text$, commit, reset };
}
