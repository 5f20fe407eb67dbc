/*
 * Two independent helpers for a single card, both ended with its scope. One emits an event up the
 * scopes after changes that can affect the card's height, the other marks the card for a moment
 * when its entry is closed.
 */
import { debounce } from 'lodash-es';
import { onScopeEnd } from '../../binding/scopeEnd';
import type { Injector } from '../../framework/injectables';
import type { CardScope } from './cardScope';

/** For views that place cards by their height. */
export function tellWhenRendered({ scope, element, event }: { scope: CardScope; element: JQLite; event: string }) {
  // Changes at 0, 60 and 120 ms lead to one event at about 220 ms. A card without a uuid or
  // outside the page sends none.
  const tell = debounce(() => {
    const listEntryUuid = scope.listEntry$.getValue()?.uuid;
    if (!listEntryUuid || !element[0].isConnected) return;
    scope.$emit(event, { listId: scope.list$.getValue().id, listEntryUuid, element });
  }, 100);
  const sources = [
    scope.listEntry$,
    scope.splitElements$,
    scope.notificationCount$,
    scope.userTags$,
    scope.userTagsAddon$,
    scope.badgeImageState$,
    scope.imagePosition$,
  ];
  for (const source of sources) onScopeEnd(scope, source.onChange(tell));
  // Announces the first drawing, even if no source changes afterwards.
  tell();
  onScopeEnd(scope, tell.cancel);
}

const isEntryState = ({ name }: { name: string }) => name.endsWith('.entry');

/** Whoever closes an entry sees which card it was. */
export function followCardRoute({ $injector, scope, element }: { $injector: Injector; scope: CardScope; element: JQLite }) {
  const className = 'tavrin-badge--background-transition';
  const end = $injector.get('$rootScope').$on('$stateChangeSuccess', async (_event, to, _toParams, from, params) => {
    // Moving from one entry to another does not count as closing.
    if (!isEntryState(from) || isEntryState(to) || params.listShortId !== scope.list$.getValue().shortId) return;
    const { id, shortId, uuid } = scope.listEntry$.getValue();
    // The route may name the entry by any of its three identifiers; the id becomes text so that 17
    // matches "17".
    if (![String(id), shortId, uuid].includes(String(params.entryAllId))) return;
    element.addClass(className);
    await $injector.get('TavrinGlobalEventService').awaitTransitionEnd({ element, maxTransitionTime: 1000 });
    element.removeClass(className);
  });
  onScopeEnd(scope, end);
}
