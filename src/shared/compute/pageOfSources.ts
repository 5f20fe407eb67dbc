import { sortBy } from 'lodash-es';
import type { EntrySource, FilterTree, ListEntry, OrderTerm } from '../records';
import type { DoneCriterion } from '../utils/tasks';
import {
  getListEntrySortingHandler,
  getListEntrySortingHandlerForSources,
  sortListEntries,
  sortUnlessInOrder,
} from '../workerUtils/sorting';
import { findLiveMatches, type ListData, remember } from './listData';

/** A list with the filter and the order that a view has for it. */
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
    return sortUnlessInOrder(findLiveMatches(data, filter), getListEntrySortingHandler({ ...options, timezone: currentUser?.timezone }));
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

/** Null unless every source says which values it reads: a chart reads a few of very many entries, and so does without the others. */
export function makeExcerpt(sources: readonly EntrySource[]): ((entry: ListEntry) => ListEntry) | null {
  if (sources.some(({ valueKeys }) => !valueKeys)) return null;
  const keysByListId = new Map(sources.map(({ listId, valueKeys }) => [listId, valueKeys ?? []]));
  return (entry) => {
    const { id, uuid, listId, sortOrder } = entry;
    const excerpt: Record<string, unknown> = { id, uuid, listId, sortOrder };
    for (const key of keysByListId.get(listId) ?? []) {
      const value = Reflect.get(entry, key);
      if (value !== null && value !== undefined) excerpt[key] = value;
    }
    return excerpt as unknown as ListEntry;
  };
}

/** Entries of many lists as one: each list is filtered and ordered by its own fields. Ties are by list, then by id. */
export function getPageOfSources(sources: readonly ListSource[], { skip = 0, limit = 1000 }: { skip?: number; limit?: number }) {
  if (!sources.length) return { listEntries: [], filteredTotal: 0 };
  const sorted = sources.length === 1 ? sortOne(sources[0]) : sortTogether(sources);
  return { listEntries: sorted.slice(skip, skip + limit), filteredTotal: sorted.length };
}
