import type { FilterTree, ListEntry, OrderTerm } from '../../records';
import { filterLongList } from '../arrays';
import { type EntrySortingHandler, getListEntrySortingHandler, sortUnlessInOrder } from '../entries/sorting';
import { type EntryTest, type FilterContext, makeFilterTest } from '../filters/entryMatchers';
import { isFilterEmpty } from '../filters/filterTrees';

/**
 * The data for queries on the entries of one list. The data SDK takes it from its offline state and the server from its
 * database, so that both return the same results.
 */
export interface ListData extends FilterContext {
  /** All of the list by id, removed ones too. */
  listEntries: readonly ListEntry[];
  /** Results by query, least recently used first. Callers that pass a cache must drop it when anything else here changes. */
  cache?: Map<string, unknown>;
  /** All live entries in an order, `order` being what the handler sorts by. Given where that order is kept up to date. */
  sortLive?(order: unknown, handler: EntrySortingHandler): readonly ListEntry[];
}

/** A view needs a few at a time: its matches, their order, and counts. */
const MOST_CACHED = 8;

/** Computes a result once for the pages and counts that follow. Nobody may change it. */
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

/** Whether an entry satisfies the filter; all do when it is empty. Without assignments nobody has tagged anything. */
export const makeMatcher = (context: FilterContext, filter: FilterTree | null | undefined): EntryTest =>
  !filter || isFilterEmpty(filter)
    ? () => true
    : makeFilterTest(filter, { ...context, userTagAssignments: context.userTagAssignments ?? [] });

export const filterEntries = (
  context: FilterContext,
  listEntries: readonly ListEntry[],
  filter: FilterTree | null | undefined,
): ListEntry[] => filterLongList(listEntries, makeMatcher(context, filter));

/** The live entries that match, by id. */
export function findLiveMatches(data: ListData, filter?: FilterTree | null): readonly ListEntry[] {
  if (!filter || isFilterEmpty(filter)) return remember(data, ['live'], () => filterLongList(data.listEntries, isLive));
  return remember(data, ['matches', filter], () => {
    const matches = makeMatcher(data, filter);
    return filterLongList(data.listEntries, (entry) => !entry.deprecated_at && matches(entry));
  });
}

/** Counts the live entries that match. Pass `found` if they are known already. */
export const countLiveMatches = (data: ListData, filter?: FilterTree | null, found?: readonly ListEntry[]): number =>
  remember(data, ['total', filter], () => (found ?? findLiveMatches(data, filter)).length);

/** Sorts ties by id, so that consecutive pages neither repeat nor skip entries. */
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

/** The order that users give a list by hand. */
export const manualOrder: readonly OrderTerm[] = [{ column: 'sortOrder', direction: 'asc' }];
