import type { Injector } from '../framework/injectables';
import type { FilterTree, List, ListEntry } from '../shared/records';
import { getAllFilterTerms } from '../shared/utils/filters/filterTrees';

/**
 * Tells the user if the filter hides a new entry. New entries get the values that the filter requires, but a title that does not
 * match would make them disappear without explanation.
 */
export async function reportIfFilterHides($injector: Injector, entry: ListEntry, list: List, filter: FilterTree | null | undefined) {
  const terms = getAllFilterTerms(filter);
  // the tags that such a filter requires are assigned once the server has created the entry
  if (!filter || !terms.length || terms.some(({ type }) => type === 'userTags')) return;
  const shown = await $injector
    .get('TavrinStore')
    .entries({ listId: list.id })
    .applyFilter({ listEntries: [entry], filter });
  if (!shown.length) $injector.get('CollectionServiceFilteredEntries').addedListEntriesDontMatchFilter({ listEntries: [entry], list });
}
