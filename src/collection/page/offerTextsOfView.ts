import { offerLostTexts } from '../../binding/texts/lostTexts';
import { readTyped } from '../../binding/texts/readTyped';
import type { Injector } from '../../framework/injectables';
import type { View } from '../../shared/records';
import { isTextOf } from '../../shared/utils/texts/textPlace';

/** Offers what the user has typed in a view that somebody else has deleted, such as the questions of a form. */
export function offerTextsOfView($injector: Injector, view: Pick<View, 'name' | 'uuid'>) {
  // open editors offer their texts themselves
  $injector.get('$rootScope').$broadcast('tavrin-view-deleted', view);
  const TextDrafts = $injector.get('TextDrafts');
  for (const key of TextDrafts.getKeys().filter((candidate) => isTextOf(candidate, view.uuid))) {
    offerLostTexts($injector, view.name, readTyped(TextDrafts.get(key)), view.uuid);
    TextDrafts.remove(key);
  }
}
