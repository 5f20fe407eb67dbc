/*
 * Hands entries that the caller already holds to the store's synchronous filter, together with the
 * state of the open page.
 */
import type { Injectables } from '../../framework/injectables';
import type { ListEntry } from '../../shared/records';

/** Returns the entries that match the filter of the open list page. */
export function getMatchingEntries(
  entries: readonly ListEntry[],
  listId: number,
  {
    CollectionService,
    TavrinStore,
    AuthenticationService,
  }: Pick<Injectables, 'CollectionService' | 'TavrinStore' | 'AuthenticationService'>,
): readonly ListEntry[] {
  // Filter and fields come from the open page, not from `listId`, so the two must belong together.
  // Without a filter, the criteria are null.
  return TavrinStore.entries({ listId }).applyFilterSync({
    listEntries: entries,
    filter: CollectionService.getFilter()?.buildFilterCriteria() ?? null,
    listElements: CollectionService.getElements(),
    elementcategories: Object.values(TavrinStore.getEcMap()),
    currentUser: AuthenticationService.currentUser,
  });
}
