import { offerLostText } from '../../binding/offerLostText';
import type { Injector } from '../../framework/injectables';
import type { View } from '../../shared/records';
import { readTyped } from './readTyped';

/** Offers what the user has typed in a view that somebody else has deleted, such as the questions of a form. */
export function offerTextsOfView($injector: Injector, view: Pick<View, 'name' | 'uuid'>) {
  // open editors offer their texts themselves
  $injector.get('$rootScope').$broadcast('tavrin-view-deleted', view);
  const TextDrafts = $injector.get('TextDrafts');
  for (const key of TextDrafts.getKeys().filter((candidate) => candidate.includes(view.uuid))) {
    const typed = readTyped(TextDrafts.get(key));
    const title = $injector.get('$translate').instant('DETAILS_VIEW.EDITED_PLACE_REMOVED', { name: view.name });
    if (typed) offerLostText($injector, title, typed);
    TextDrafts.remove(key);
  }
}
