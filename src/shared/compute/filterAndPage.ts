import { castArray } from 'lodash-es';
import { filterTermModi } from '../constants/filters';
import type { FilterTree, ListEntry, OrderTerm, Totals, Uuid } from '../records';
import { type EntryTest, makeSearchTest } from '../utils/entryMatchers';
import { filterEntries, isLive, type ListData, makeMatcher, manualOrder, sortEntries } from './listData';

/** Which entries of a list are considered before any filter. */
export interface EntryScope {
  /** Removed entries too. */
  allowDeprecated?: boolean;
  /** Removed entries alone; only together with `allowDeprecated`. */
  onlyDeprecated?: boolean;
  excludeListEntryUUIDs?: readonly Uuid[] | null;
}

export function makeScopeTest({ allowDeprecated = false, onlyDeprecated = false, excludeListEntryUUIDs }: EntryScope): EntryTest {
  const isInScope = allowDeprecated ? (entry: ListEntry) => !onlyDeprecated || !isLive(entry) : isLive;
  const excluded = new Set(excludeListEntryUUIDs);
  return excluded.size > 0 ? (entry) => isInScope(entry) && !excluded.has(entry.uuid) : isInScope;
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
  const isInScope = makeScopeTest(data);
  const matches = makeMatcher(data, filter);
  const matching = data.listEntries.filter((entry) => isInScope(entry) && matches(entry));
  return sortEntries(data, matching, orderBy ? castArray(orderBy as OrderTerm[]) : []).slice(skip, skip + limit);
}

export function countEntries({ filter, ...data }: ListData & EntryScope & { filter?: FilterTree | null }): Totals {
  const considered = data.listEntries.filter(makeScopeTest(data));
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
