import { ObservableValue } from '../../binding/observableValue';
import { onScopeEnd } from '../../binding/screen';
import { offerLostTexts } from '../../binding/texts/lostTexts';
import type { Injector } from '../../framework/injectables';
import { entryValueKey } from '../../shared/utils/entries/entryValue';
import { shorten } from '../../shared/utils/text';

/**
 * Offers texts that were typed before the page ended, if the user may no longer edit the notebook. Otherwise they are continued where their
 * block is shown. Those of removed blocks are offered like the texts of all removed entries (`offerDraftsWithoutPlace.ts`).
 */
export function offerDraftsWithoutRight($injector: Injector, scope: angular.IScope) {
  const TextDrafts = $injector.get('TextDrafts');
  const entries = $injector.get('QuilloryEntriesService');
  const notebook = $injector.get('QuilloryCurrentNotebookService');

  let isDone = false;
  onScopeEnd(
    scope,
    ObservableValue.stream([entries.connectedListEntriesAreLoading$, notebook.permissions$], (isLoading, { notesList }) => {
      const element = entries.primaryElement$.getValue();
      if (isDone || isLoading || !notesList.access || !element) return;
      isDone = true;
      if (notebook.mayEdit()) return;
      for (const key of TextDrafts.getKeys()) {
        const text = key.endsWith(entryValueKey(element, 'text')) && TextDrafts.get(key)?.text;
        if (text && offerLostTexts($injector, shorten(text), text)) TextDrafts.remove(key);
      }
    }),
  );
}
