import type { Injector } from '../../framework/injectables';
import type { CardScope } from './cardScope';

const isEntryState = ({ name }: { name: string }) => name.endsWith('.entry');

/** Highlights the card of an entry that has just been closed. */
export function followCardRoutes($injector: Injector, cards: Iterable<CardScope>) {
  const className = 'tavrin-badge--background-transition';

  async function light({ element }: CardScope) {
    element.addClass(className);
    await $injector.get('TavrinGlobalEventService').awaitTransitionEnd({ element, maxTransitionTime: 1000 });
    element.removeClass(className);
  }
  return $injector.get('$rootScope').$on('$stateChangeSuccess', (_event, to, _toParams, from, params) => {
    if (!isEntryState(from) || isEntryState(to)) return;
    for (const card of cards) {
      if (params.listShortId !== card.list$.getValue().shortId) continue;
      const { id, shortId, uuid } = card.listEntry$.getValue();
      if ([String(id), shortId, uuid].includes(String(params.entryAllId))) void light(card);
    }
  });
}
