import { sortBy } from 'lodash-es';
import type { FilterTree, ListEntry, OrderTerm } from '../../records';
import { getListEntrySortingHandler, getListEntrySortingHandlerForSources, sortListEntries, sortUnlessInOrder } from '../entries/sorting';
import type { DoneCriterion } from '../entries/tasks';
import { isFilterEmpty } from '../filters/filterTrees';
import { countLiveMatches, filterEntries, findLiveMatches, type ListData, remember } from './listData';

/** A list with the filter and the sort order for this view. */
export interface ListSource {
  listId: number;
  data: ListData;
  filter?: FilterTree | null;
  orderBy: readonly OrderTerm[];
  taskData: DoneCriterion | null;
}

const elementsOf = ({ data }: ListSource) => Object.values(data.listElementsByUuid);

function sortOne(source: ListSource): readonly ListEntry[] {
  const { data, filter, orderBy, taskData } = source;
  const { elementcategories, currentUser } = data;
  return remember(data, ['source', filter, orderBy, taskData], () => {
    const options = { orderBy, listElements: elementsOf(source), elementcategories, taskData, sourceIndex: 0 };
    const handler = getListEntrySortingHandler({ ...options, timezone: currentUser?.timezone });
    if (!data.sortLive) return sortUnlessInOrder(findLiveMatches(data, filter), handler);
    const sorted = data.sortLive([orderBy, taskData], handler);
    const matches = !filter || isFilterEmpty(filter) ? sorted : filterEntries(data, sorted, filter);
    countLiveMatches(data, filter, matches);
    return matches;
  });
}

function sortTogether(sources: readonly ListSource[]): readonly ListEntry[] {
  const handler = getListEntrySortingHandlerForSources({
    sources,
    listElementsByListId: Object.fromEntries(sources.map((source) => [source.listId, elementsOf(source)])),
    elementcategories: sources[0].data.elementcategories,
    taskDataByListId: Object.fromEntries(sources.map(({ listId, taskData }) => [listId, taskData])),
    timezone: sources[0].data.currentUser?.timezone,
  });
  const all = sortBy(sources, 'listId').flatMap(({ data, filter }) => findLiveMatches(data, filter));
  return sortListEntries(all, handler);
}

/**
 * Returns a page of entries from many lists. Each list is filtered and sorted by its own fields. Equal entries are sorted by list,
 * then by id.
 */
export function getPageOfSources(sources: readonly ListSource[], { skip = 0, limit = 1000 }: { skip?: number; limit?: number }) {
  if (!sources.length) return { listEntries: [], filteredTotal: 0 };
  const sorted = sources.length === 1 ? sortOne(sources[0]) : sortTogether(sources);
  return { listEntries: sorted.slice(skip, skip + limit), filteredTotal: sorted.length };
}
