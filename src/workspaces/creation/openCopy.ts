import type { Injector } from '../../framework/injectables';
import type { List } from '../../shared/records';

/** Opens a list that was made from a template, unless the user has left the home screen meanwhile. */
export function openCopy($injector: Injector, { shortId }: Pick<List, 'shortId'>) {
  const TavrinUrlService = $injector.get('TavrinUrlService');
  TavrinUrlService.runAfterCurrentStateTransition(() => {
    if ($injector.get('$state').is('index')) TavrinUrlService.goToListState({ listShortId: shortId });
  });
}
