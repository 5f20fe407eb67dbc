/*
 * Reads entries across many lists: filtered and sorted pages, entries by person or tag, calendar
 * days and a word search. Lists are first checked against what the caller may read, then entries
 * are picked, cut to a page and turned into responses. The current user is read through caller()
 * rather than passed in, so the same arguments can give different users different results.
 */
import { castArray, intersection, keyBy } from 'lodash-es';
import {
  type CalendarSource,
  type CalendarTotals,
  ELEMENT_CATEGORIES,
  type EntrySource,
  type FilterTree,
  type List,
  type ListEntry,
  type OrderTerm,
  type SearchResult,
  type Uuid,
} from '../../src/shared/records';
import { entryValueKey } from '../../src/shared/utils/entries/entryValue';
import { findHits, getPageOfHits, toSearchWords } from '../../src/shared/utils/filters/searchScore';
import { isOfEdition } from '../../src/shared/utils/isOfEdition';
import { makeMatcher, remember } from '../../src/shared/utils/views/listData';
import { getPageOfSources } from '../../src/shared/utils/views/pageOfSources';
import { makeColumnReader } from '../../src/shared/utils/views/valueColumns';
import { asSeenBy, grantOf } from '../access/rights';
import { lists, workspaces } from '../db/tables';
import { caller } from '../http/caller';
import { found } from '../http/errors';
import { findElement, isOfCategory, visibleElements } from '../lists/elements';
import { workspacesWithLists } from '../lists/workspaces';
import { makeDaysReader, makeSpanFinder, type Span } from './calendarDays';
import { listRowsOf, toEntriesOfLists, toResponses, visibleOf } from './responses';
import { entriesOf, type StoredEntry } from './store';
import { taskDataOf } from './tasks';

export interface Page {
  skip?: number;
  limit?: number;
}
const pageOf = <Item>(items: readonly Item[], { skip = 0, limit = 1000 }: Page) => items.slice(skip, skip + limit);

/** The lists whose entries the caller may read. */
const readableLists = (): List[] =>
  workspacesWithLists(caller().holder)
    .flatMap((workspace) => workspace.lists)
    .filter(({ id }) => grantOf(caller().holder, 'list', id)?.permissions.includes('getListEntries'));

/** Finds a list of a source. Throws NOT_FOUND also if the caller cannot read it. */
function findReadable(id: number): List {
  const list = found(lists.get(id));
  // The grant may be missing or may lack the permission. The second case gives false, which
  // becomes null here, so both reach found as an absent value, just like a list that doesn't
  // exist.
  found(grantOf(caller().holder, 'list', id)?.permissions.includes('getListEntries') || null);
  return list;
}

/** Returns entries of many lists as one. Each list is filtered and sorted by its own fields. */
export function entriesOfSources(given: readonly EntrySource[], page: Page) {
  // A list may be given twice. The map keeps the place of its first mention but the values of its
  // last, so A with filter 1, B, A with filter 2 becomes A with filter 2, then B.
  const sources = [...new Map(given.map((source) => [source.listId, source])).values()].map(({ listId, filter, orderBy }) => {
    const list = findReadable(listId);
    const order = orderBy ? castArray(orderBy as OrderTerm[]) : [];
    return { listId, data: listRowsOf(list), filter: filter as FilterTree, orderBy: order, taskData: taskDataOf(list) };
  });
  const { listEntries, filteredTotal } = getPageOfSources(sources, page);
  const readColumns = makeColumnReader(given);
  return readColumns ? { columns: readColumns(listEntries), filteredTotal } : { listEntries: toResponses(listEntries), filteredTotal };
}

/** Returns the live entries of all lists that pass a test, latest change first. */
function findEverywhere(page: Page, makeTest: (list: List) => (entry: StoredEntry) => boolean) {
  // makeTest runs once for each list, so work that depends only on the list's fields isn't
  // repeated for each entry.
  const all = readableLists().flatMap((list) => {
    const test = makeTest(list);
    const candidates = [...entriesOf(list.id).values()].filter((entry) => !entry.deprecated_at && test(entry));
    return visibleOf(list.id, candidates);
  });
  // Entries changed at the same time are ordered by ascending id. The order is thus complete, and
  // successive pages neither repeat nor skip entries while the data stays the same.
  const shown = pageOf(
    all.sort((one, other) => (one.updated_at < other.updated_at ? 1 : one.updated_at > other.updated_at ? -1 : one.id - other.id)),
    page,
  );
  return { listEntries: toEntriesOfLists(shown), filteredTotal: all.length };
}

export const entriesAssignedTo = (userId: number, page: Page) =>
  findEverywhere(page, (list) => {
    // A list without such fields gets no keys, and some() on an empty array is false, so none of
    // its entries match.
    const keys = visibleElements(list.id)
      .filter(isOfCategory('Persons'))
      .map((element) => entryValueKey(element, 'persons'));
    return (entry) => keys.some((key) => entry[key]?.includes(userId));
  });

export function entriesWithTags(
  assignments: readonly { listEntryId: number; tagIds: number[] }[],
  tagIds: readonly number[] | undefined,
  page: Page,
) {
  // Without tagIds, an assignment needs at least one tag. With them, one shared tag is enough: [5,
  // 9] against [3, 5] leaves [5] and is kept. An empty tagIds array differs from none, as it
  // matches nothing.
  const tagged = assignments.filter((assignment) => (tagIds ? intersection(assignment.tagIds, tagIds).length : assignment.tagIds.length));
  const ids = new Set(tagged.map(({ listEntryId }) => listEntryId));
  return findEverywhere(
    page,
    () =>
      ({ id }) =>
        ids.has(id),
  );
}

/* ----------------------------------------------------------------- calendar */

/** Returns the entries in a span of days, by the dates of one field of each list. */
export function calendarData(sources: readonly CalendarSource[], span: Span, { skip = 0, limit = 1000 }: Page) {
  const totals: CalendarTotals = { listEntriesTotalPerDay: {}, listEntriesFilteredTotalPerDay: {} };
  const count = (counts: Record<string, number>, day: string) => {
    counts[day] = (counts[day] ?? 0) + 1;
    return counts[day];
  };
  // Keyed by id, so an entry that covers several days is returned once.
  const shown = new Map<number, ListEntry>();
  for (const { listId, dateElementId, filter } of sources) {
    const data = listRowsOf(findReadable(listId));
    const element = findElement(listId, dateElementId);
    if (!data.listElementsByUuid[element.uuid]) continue;
    const matches = makeMatcher(data, filter as FilterTree);
    const daysOf = makeDaysReader(element, span, caller().user?.timezone);
    // The finder is built from the field and the entries but not from the span, which is passed to
    // it below, so the remembered one can serve other spans too.
    const findAround = remember(data, ['days', element.uuid], () => makeSpanFinder(element, data.listEntries));
    for (const entry of findAround(span)) {
      const days = daysOf(entry);
      const isMatch = days.length > 0 && matches(entry);
      for (const day of days) {
        count(totals.listEntriesTotalPerDay, day);
        if (!isMatch) continue;
        // Paging applies to each day on its own, counted across all sources. With skip 0 and limit
        // 2, the third match of a day raises the total but isn't added for that day, though
        // another day may still add it. The result can thus hold more entries than limit.
        const place = count(totals.listEntriesFilteredTotalPerDay, day);
        if (place > skip && place <= skip + limit) shown.set(entry.id, entry);
      }
    }
  }
  return { ...totals, listEntries: toResponses([...shown.values()]) };
}

/* ------------------------------------------------------------------- search */

export interface SearchOptions extends Page {
  query: string;
  listIds?: readonly number[];
  preferredListIds?: readonly number[];
  searchInArchive?: boolean;
  searchInAllApps?: boolean;
  excludeListEntryUUIDs?: readonly Uuid[];
  /**
   * The three include options count as true when left out; only an explicit false drops that part
   * of the result.
   */
  includeRelatedLists?: boolean;
  includeRelatedWorkspaces?: boolean;
  includeRelatedListElements?: boolean;
}

const categoriesById = keyBy(ELEMENT_CATEGORIES, 'id');

/** Searches the entries of all lists, best matches first. */
export function searchEverywhere(options: SearchOptions): SearchResult {
  const { query, listIds, preferredListIds = [], searchInArchive = false, searchInAllApps = false, skip = 0, limit = 20 } = options;
  const words = toSearchWords(query, caller().user?.settings);
  const excluded = new Set(options.excludeListEntryUUIDs);
  const { appType } = caller();
  const candidates = readableLists()
    .filter(({ id, resourceTags }) => (!listIds || listIds.includes(id)) && (searchInAllApps || isOfEdition({ resourceTags }, appType)))
    .sort((one, other) => one.id - other.id);

  // An empty query finds nothing rather than everything.
  const hits = (words.lowerQuery ? candidates : []).flatMap((list) => {
    const { listEntries: entries, listElementsByUuid } = listRowsOf(list);
    const isPreferred = preferredListIds.includes(list.id);
    return findHits(
      { entries, elements: Object.values(listElementsByUuid), elementcategoriesById: categoriesById, isPreferred },
      { ...words, searchInArchive, excluded },
    );
  });
  const { listEntries, thereAreMoreResults } = getPageOfHits(hits, { skip, limit });
  // Only lists with an entry on this page are sent along, each once; an id without a stored list
  // is left out.
  const related = [...new Set(listEntries.map(({ listId }) => listId))].flatMap((id) => lists.get(id) ?? []);
  const around = [...new Set(related.map(({ workspaceId }) => workspaceId))].flatMap((id) => workspaces.get(id) ?? []);
  return {
    listEntries: toResponses(listEntries),
    thereAreMoreResults,
    ...(options.includeRelatedLists === false ? {} : { lists: related }),
    ...(options.includeRelatedListElements === false ? {} : { listElements: related.flatMap(({ id }) => visibleElements(id)) }),
    ...(options.includeRelatedWorkspaces === false ? {} : { workspaces: around.map((workspace) => asSeenBy(caller().holder, workspace)) }),
  };
}
