import { ObservableValue } from '../../binding/observableValue';
import { onScopeEnd } from '../../binding/screen';
import { offerUnsavedText } from '../../binding/texts/offerUnsavedText';
import type { Injector } from '../../framework/injectables';
import { TavrinErrorCodes } from '../../shared/errorCodes';
import { entryValueKey } from '../../shared/utils/entries/entryValue';
import { errorOf } from '../../shared/utils/errorOf';
import { shorten } from '../../shared/utils/text';

/**
 * Offers texts that were typed before the page ended, and whose block or page was removed since. The same holds if the user may no longer
 * edit the notebook. Other drafts are continued where their block is shown.
 */
export function offerLostDrafts($injector: Injector, scope: angular.IScope, listId: number) {
  const TextDrafts = $injector.get('TextDrafts');
  const TavrinStore = $injector.get('TavrinStore');
  const entries = $injector.get('QuilloryEntriesService');
  const notebook = $injector.get('QuilloryCurrentNotebookService');

  /** An entry that is not part of the outline may still exist. */
  const isRemoved = async (uuid: string) =>
    !entries.find(uuid) &&
    TavrinStore.entry({ listId, uuid })
      .load()
      .then(
        (entry) => Boolean(entry.deprecated_at),
        (error) => errorOf(error)?.code === TavrinErrorCodes.NOT_FOUND.code,
      );

  async function offer(key: string, uuid: string) {
    if (notebook.mayEdit() && !(await isRemoved(uuid))) return;
    const text = TextDrafts.get(key)?.text ?? '';
    if (scope.$$destroyed || !text) return;
    TextDrafts.remove(key);
    offerUnsavedText($injector, shorten(text), [text]);
  }

  let isDone = false;
  onScopeEnd(
    scope,
    ObservableValue.stream([entries.connectedListEntriesAreLoading$, notebook.permissions$], (isLoading, { notesList }) => {
      const element = entries.primaryElement$.getValue();
      if (isDone || isLoading || !notesList.access || !element) return;
      isDone = true;
      const ending = `_${entryValueKey(element, 'text')}`;
      for (const key of TextDrafts.getKeys()) if (key.endsWith(ending)) void offer(key, key.split('_')[0]);
    }),
  );
}
