import type { FilterTree, ListEntry, OrderTerm } from '../../records';
import { filterLongList } from '../arrays';
import { type EntrySortingHandler, getListEntrySortingHandler, sortUnlessInOrder } from '../entries/sorting';
import { type EntryTest, type FilterContext, makeFilterTest } from '../filters/entryMatchers';
import { isFilterEmpty } from '../filters/filterTrees';

/**
 * The data for queries on the entries of a list. The data SDK reads it from its offline state and the server from its database, so
 * that both return the same results.
 */
export interface ListData extends FilterContext {
  /** All entries of the list by id, including removed ones. */
  listEntries: readonly ListEntry[];
  /** Results by query, with the most recently used last. Callers must discard the cache if any other property changes. */
  cache?: Map<string, unknown>;
  /** Returns all live entries in the given order. Provided if the caller keeps them sorted. */
  sortLive?(order: unknown, handler: EntrySortingHandler): readonly ListEntry[];
}

/** A view needs a few results at the same time: its matches, their order, and counts. */
const MOST_CACHED = 8;

/** Caches a result for the following pages and counts. Do not modify it. */
export function remember<Result>({ cache }: Pick<ListData, 'cache'>, query: unknown[], compute: () => Result): Result {
  if (!cache) return compute();
  const key = JSON.stringify(query);
  const result = cache.has(key) ? (cache.get(key) as Result) : compute();
  cache.delete(key);
  cache.set(key, result);
  if (cache.size > MOST_CACHED) cache.delete(cache.keys().next().value as string);
  return result;
}

export const isLive = ({ deprecated_at }: Pick<ListEntry, 'deprecated_at'>): boolean => !deprecated_at;
export const isInArchive = (entry: Pick<ListEntry, 'deprecated_at' | 'isErased'>): boolean => !isLive(entry) && !entry.isErased;

/** Returns a function that checks whether an entry matches the filter. An empty filter matches all entries. */
export const makeMatcher = (context: FilterContext, filter: FilterTree | null | undefined): EntryTest =>
  !filter || isFilterEmpty(filter)
    ? () => true
    : makeFilterTest(filter, { ...context, userTagAssignments: context.userTagAssignments ?? [] });

export const filterEntries = (
  context: FilterContext,
  listEntries: readonly ListEntry[],
  filter: FilterTree | null | undefined,
): ListEntry[] => filterLongList(listEntries, makeMatcher(context, filter));

/** Returns the matching live entries, ordered by id. */
export function findLiveMatches(data: ListData, filter?: FilterTree | null): readonly ListEntry[] {
  if (!filter || isFilterEmpty(filter)) return remember(data, ['live'], () => filterLongList(data.listEntries, isLive));
  return remember(data, ['matches', filter], () => {
    const matches = makeMatcher(data, filter);
    return filterLongList(data.listEntries, (entry) => !entry.deprecated_at && matches(entry));
  });
}

/** Counts the matching live entries. Pass `found` if they are already known. */
export const countLiveMatches = (data: ListData, filter?: FilterTree | null, found?: readonly ListEntry[]): number =>
  remember(data, ['total', filter], () => (found ?? findLiveMatches(data, filter)).length);

/** Sorts equal entries by id, so that consecutive pages neither repeat nor skip entries. */
export function sortEntries(
  { listElementsByUuid, elementcategories, currentUser }: FilterContext,
  listEntries: readonly ListEntry[],
  orderBy: readonly OrderTerm[],
): readonly ListEntry[] {
  const handler = getListEntrySortingHandler({
    orderBy: [...orderBy, { column: 'id', direction: 'asc' }],
    listElements: Object.values(listElementsByUuid),
    elementcategories,
    timezone: currentUser?.timezone,
  });
  return sortUnlessInOrder(listEntries, handler);
}

/** The order that users define by dragging. */
export const manualOrder: readonly OrderTerm[] = [{ column: 'sortOrder', direction: 'asc' }];
