import type { Injector } from '../../framework/injectables';
import type { TextKey } from '../../shared/utils/texts/textPlace';
import type { TextEdit } from '../../ui/contracts';
import type { ReadOnlyObservableValue } from '../contracts';
import { ObservableValue } from '../observableValue';
import { computed, onScopeEnd } from '../screen';
import { offerLostTexts } from './lostTexts';
import { replaceText } from './replaceText';

interface Options {
  /** The field of a text of several lines. If the page ends, its draft remains. */
  findField?(): JQLite;
  /** The place of the draft of a line that cannot be saved when the page ends. */
  draftKey?: TextKey;
}

/**
 * Edits a text of a record in a field that is always there, such as the name of a list. The text is saved when the user leaves the field, and
 * a line also when the page ends. `save` returns null to reject the text.
 */
export function editRecordText<Part extends string>(
  scope: angular.IScope,
  $injector: Injector,
  record$: ReadOnlyObservableValue<{ uuid: string; name: string } & { [part in Part]?: string | null }>,
  part: Part,
  save: (text: string, former: string) => PromiseLike<unknown> | null,
  { findField, draftKey }: Options = {},
) {
  const TextEditing = $injector.get('TextEditing');
  const getKey = () => draftKey ?? `${record$.getValue().uuid}_${part}`;
  const stored$ = computed(scope, [record$], (record) => record[part] ?? '');
  /** The stored text, or the one that was saved last until the store has published it. */
  const saved$ = ObservableValue<string>(stored$.getValue());
  const text$ = ObservableValue<string>(saved$.getValue());
  let edit: TextEdit | undefined;

  function offerText(text: string) {
    const { name, uuid } = record$.getValue();
    offerLostTexts($injector, name, text, uuid);
  }

  function start() {
    edit = TextEditing.start(scope, {
      key: getKey(),
      stored$: saved$,
      isOneLine: !findField,
      show({ text }) {
        if (findField) replaceText($injector.get('utils'), findField(), text);
        text$.setValue(text);
      },
      // does not wait, since the field may be left and used again before the server has responded
      save({ text }, former) {
        const saving = save(text, former.text);
        if (!saving) return;
        saved$.setValue(text);
        saving.then(undefined, () => {
          offerText(text);
          if (saved$.getValue() === text) saved$.setValue(stored$.getValue());
        });
      },
    });
    text$.setValue(edit.getText().text);
  }

  async function stop(how: 'end' | 'escape') {
    const stopping = edit;
    if (!stopping) return true;
    const hasEnded = await stopping[how]();
    if (!hasEnded) findField?.().trigger('focus');
    else if (edit === stopping) start();
    return hasEnded;
  }
  const end = () => stop('end');
  function discard() {
    if (!edit) return;
    edit.discard();
    start();
  }

  const listeners = new AbortController();
  if (!findField && !draftKey) {
    const { signal } = listeners;
    // phones may end a hidden page while the field still has the focus
    document.addEventListener('visibilitychange', () => document.hidden && end(), { signal });
    addEventListener('beforeunload', end, { signal });
  }
  onScopeEnd(
    scope,
    () => void end(),
    () => listeners.abort(),
    stored$.onChange(saved$.setValue),
    text$.onChange((text) => edit?.setText({ text })),
    // an organization may still be loading
    ObservableValue.when(
      record$,
      ({ uuid }) => Boolean(uuid),
      () => {
        start();
        if (findField) return TextEditing.resume(getKey(), saved$.getValue(), () => findField().trigger('focus'));
        if (!edit!.isChanged()) return;
        // The browser has crashed. Closing the dialog would save a line that nobody looks at.
        offerText(text$.getValue());
        discard();
      },
    ),
  );

  return {
    text$,
    /** Saves the text if the user has changed it. Resolves to false if the user continues writing. */
    end,
    /** The same for Escape in a text of several lines, which asks first. */
    escape: () => stop('escape'),
    /** Shows the stored text again. */
    discard,
  };
}

/** The same for the name of a record, which is never empty. */
export const editName = (
  scope: angular.IScope,
  $injector: Injector,
  record$: ReadOnlyObservableValue<{ uuid: string; name: string }>,
  rename: (changes: { name: string }) => PromiseLike<unknown>,
  options?: Options,
) =>
  editRecordText(
    scope,
    $injector,
    record$,
    'name',
    (text, former) => {
      const name = text.trim();
      return name && name !== former ? rename({ name }) : null;
    },
    options,
  );
