import { castArray } from 'lodash-es';
import { filterTermModi } from '../constants/filters';
import type { FilterTree, ListEntry, OrderTerm, Totals, Uuid } from '../records';
import { makeSearchTest } from '../utils/entryTests';
import { filterEntries, isLive, type ListData, manualOrder, sortEntries } from './listData';

/** Which entries of a list are considered before any filter. */
export interface EntryScope {
  /** Removed entries too. */
  allowDeprecated?: boolean;
  /** Removed entries alone; only together with `allowDeprecated`. */
  onlyDeprecated?: boolean;
  excludeListEntryUUIDs?: readonly Uuid[] | null;
}

export function getEntriesInScope(
  listEntries: readonly ListEntry[],
  { allowDeprecated = false, onlyDeprecated = false, excludeListEntryUUIDs }: EntryScope,
): ListEntry[] {
  const excluded = new Set(excludeListEntryUUIDs);
  return listEntries.filter(
    (entry) => (isLive(entry) ? !(allowDeprecated && onlyDeprecated) : allowDeprecated) && !excluded.has(entry.uuid),
  );
}

/** One page of the entries that match. By id when no order is given. */
export function filterAndPage({
  filter,
  orderBy,
  skip = 0,
  limit = 100,
  ...data
}: ListData &
  EntryScope & {
    filter?: FilterTree | null;
    orderBy?: readonly OrderTerm[] | OrderTerm | null;
    skip?: number;
    limit?: number;
  }): ListEntry[] {
  const matching = filterEntries(data, getEntriesInScope(data.listEntries, data), filter);
  return sortEntries(data, matching, orderBy ? castArray(orderBy as OrderTerm[]) : []).slice(skip, skip + limit);
}

export function countEntries({ filter, ...data }: ListData & EntryScope & { filter?: FilterTree | null }): Totals {
  const considered = getEntriesInScope(data.listEntries, data);
  return { total: considered.length, filteredTotal: filterEntries(data, considered, filter).length };
}

/** The first live entries with the text in any field, or in the given one. */
export function searchEntries({
  query,
  elementId,
  limit = 5,
  ...data
}: ListData & { query: string; elementId?: number; limit?: number }): ListEntry[] {
  const elements = Object.entries(data.listElementsByUuid).filter(([, { id }]) => elementId === undefined || id === elementId);
  const matches = makeSearchTest(query, filterTermModi.CONTAINS, { ...data, listElementsByUuid: Object.fromEntries(elements) });
  const found = data.listEntries.filter((entry) => isLive(entry) && (!query || matches(entry)));
  return sortEntries(data, found, manualOrder).slice(0, limit);
}
