import { difference } from 'lodash-es';
import { offerLostText } from '../../binding/offerLostText';
import type { Injector } from '../../framework/injectables';
import type { View } from '../../shared/records';
import { textsIn } from '../../shared/utils/texts/textsIn';
import type { TextDraft } from '../../ui/contracts';

/** Returns the texts in a draft. The dialogs of a form keep their values as JSON. */
function readTexts(draft: TextDraft | null | undefined): string[] {
  if (draft?.text.startsWith('{')) {
    try {
      return textsIn(JSON.parse(draft.text));
    } catch {
      // the text itself begins with a brace
    }
  }
  return textsIn({ text: draft?.text, textType: draft?.textType });
}

/** Offers what the user has typed in a view that somebody else has deleted, such as the questions of a form. */
export function offerTextsOfView($injector: Injector, view: Pick<View, 'name' | 'uuid'>) {
  // open editors offer their texts themselves
  $injector.get('$rootScope').$broadcast('tavrin-view-deleted', view);
  const TextDrafts = $injector.get('TextDrafts');
  for (const key of TextDrafts.getKeys().filter((candidate) => candidate.includes(view.uuid))) {
    const draft = TextDrafts.get(key);
    const typed = difference(readTexts(draft), readTexts(draft?.former)).join('\n');
    const title = $injector.get('$translate').instant('DETAILS_VIEW.EDITED_PLACE_REMOVED', { name: view.name });
    if (typed) offerLostText($injector, title, typed);
    TextDrafts.remove(key);
  }
}
