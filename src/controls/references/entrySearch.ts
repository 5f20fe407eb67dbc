import { uniqBy } from 'lodash-es';
import type { Injector } from '../../framework/injectables';
import { filterTermModi } from '../../shared/constants/filters';
import type { FilterTree, List, ListElement, ListEntry, OrderTerm, ReferencedEntry, Uuid } from '../../shared/records';
import { describedError } from '../../shared/utils/errorOf';
import { makeFilterTreeBuilder } from '../../shared/utils/filters/filterTrees';
import { findMeant, type Meant } from '../../shared/utils/findMeant';
import { foldText, isFoundBy } from '../../shared/utils/foldText';

const LIMIT = 25;
const newestFirst: OrderTerm[] = [{ column: 'created_at', direction: 'desc' }];

interface EntrySearch {
  list: Pick<List, 'id'>;
  filter?: FilterTree | null;
  loadElements(): PromiseLike<readonly ListElement[]>;
}

/** Searches the entries of a list that can be referred to. Without a query, the newest ones are returned. */
export function makeEntrySearch($injector: Injector, { list: { id: listId }, filter, loadElements }: EntrySearch) {
  const TavrinStore = $injector.get('TavrinStore');

  async function withTitle(baseTree: FilterTree, value: string) {
    const listElements = await loadElements();
    const builder = makeFilterTreeBuilder({ listElements, elementcategories: Object.values(TavrinStore.getEcMap()) });
    const elementId = listElements.find(({ isPrimary }) => isPrimary)?.id as number;
    return builder.filterTree({ terms: [builder.term({ elementId, modus: filterTermModi.CONTAINS, value })], baseTree });
  }

  return async (query: string, excluded: readonly Uuid[] = []): Promise<ListEntry[]> => {
    const range = { limit: LIMIT, excludeListEntryUUIDs: [...excluded] };
    if (!query || filter) {
      const shown = query && filter ? await withTitle(filter, query) : filter;
      return TavrinStore.entries({ listId }).load({ ...range, orderBy: newestFirst, filter: shown });
    }
    // offline, the search skips lists that are not on this device
    if (!TavrinStore.isOnline() && !(await TavrinStore.isListAvailableOffline({ listId })))
      throw describedError($injector.get('$translate').instant('LISTS.ERRORS.NOT_AVAILABLE_OFFLINE'));
    const { listEntries } = await TavrinStore.globalEntries().search({
      ...range,
      query,
      listIds: [listId],
      loadFromCache: $injector.get('appConfig').get('offlineFirst'),
      includeRelatedLists: false,
      includeRelatedWorkspaces: false,
      includeRelatedListElements: false,
    });
    return listEntries;
  };
}

/** Returns the entry that is meant by its title. `others` are entries that the search does not return. */
export function findMeantEntry<Entry extends ReferencedEntry>(
  found: readonly Entry[],
  others: readonly Entry[],
  text: string,
): Meant<Entry> {
  const { taken, isNew } = findMeant(uniqBy([...found, ...others], 'uuid'), text, ({ displayString = '' }) => displayString);
  // Whole names are found first. Another name that begins with the text may be among those that were not loaded.
  const isWholeName = taken && foldText(taken.displayString ?? '').trim() === foldText(text).trim();
  if (found.length < LIMIT || isWholeName) return { taken, isNew };
  // Names with the whole text come before those that only have a word of it.
  return { isNew: isNew && !found.some(({ displayString }) => isFoundBy(text, displayString)) };
}
