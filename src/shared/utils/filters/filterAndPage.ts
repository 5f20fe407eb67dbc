import { castArray } from 'lodash-es';
import { filterTermModi } from '../../constants/filters';
import type { FilterTree, ListEntry, OrderTerm, Totals, Uuid } from '../../records';
import {
  countLiveMatches,
  findLiveMatches,
  isInArchive,
  isLive,
  type ListData,
  makeMatcher,
  manualOrder,
  remember,
  sortEntries,
} from '../views/listData';
import { type EntryTest, makeSearchTest } from './entryMatchers';

/** Selects the entries of a list before the filter is applied. */
export interface EntryScope {
  /** Includes removed entries. */
  allowDeprecated?: boolean;
  /** Only includes removed entries. Needs `allowDeprecated` as well. */
  onlyDeprecated?: boolean;
  excludeListEntryUUIDs?: readonly Uuid[] | null;
}

function makeScopeTest({ allowDeprecated = false, onlyDeprecated = false, excludeListEntryUUIDs }: EntryScope): EntryTest {
  const isInScope = allowDeprecated ? (entry: ListEntry) => isInArchive(entry) || (!onlyDeprecated && isLive(entry)) : isLive;
  const excluded = new Set(excludeListEntryUUIDs);
  return excluded.size > 0 ? (entry) => isInScope(entry) && !excluded.has(entry.uuid) : isInScope;
}

const isAboutLive = ({ allowDeprecated, excludeListEntryUUIDs }: EntryScope) => !allowDeprecated && !excludeListEntryUUIDs?.length;

/** Returns the matching entries, ordered by id. */
export function findMatches(data: ListData & EntryScope, filter: FilterTree | null | undefined): readonly ListEntry[] {
  if (isAboutLive(data)) return findLiveMatches(data, filter);
  const isInScope = makeScopeTest(data);
  const matches = makeMatcher(data, filter);
  return data.listEntries.filter((entry) => isInScope(entry) && matches(entry));
}

/** Returns one page of the matching entries. The default order is by id. */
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
  const order = orderBy ? castArray(orderBy as OrderTerm[]) : [];
  const query = ['page', filter, order, data.allowDeprecated, data.onlyDeprecated, data.excludeListEntryUUIDs];
  return remember(data, query, () => sortEntries(data, findMatches(data, filter), order)).slice(skip, skip + limit);
}

export function countEntries({ filter, ...data }: ListData & EntryScope & { filter?: FilterTree | null }): Totals {
  const count = (given?: FilterTree | null) => (isAboutLive(data) ? countLiveMatches(data, given) : findMatches(data, given).length);
  return { total: count(), filteredTotal: count(filter) };
}

/** Returns the first live entries that contain the text in any field, or in the given one. */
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
