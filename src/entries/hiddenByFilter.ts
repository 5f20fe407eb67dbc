import type { Injector } from '../framework/injectables';
import type { FilterTree, List, ListEntry } from '../shared/records';
import { getAllFilterTerms } from '../shared/utils/filters/filterTrees';

/** A new entry takes the values that the filter asks for, but no title: one that does not fit would vanish without a word. */
export async function reportIfFilterHides($injector: Injector, entry: ListEntry, list: List, filter: FilterTree | null | undefined) {
  const terms = getAllFilterTerms(filter);
  // the tags that such a filter asks for are assigned once the server knows the entry
  if (!filter || !terms.length || terms.some(({ type }) => type === 'userTags')) return;
  const shown = await $injector
    .get('TavrinStore')
    .entries({ listId: list.id })
    .applyFilter({ listEntries: [entry], filter });
  if (!shown.length) $injector.get('CollectionServiceFilteredEntries').addedListEntriesDontMatchFilter({ listEntries: [entry], list });
}
