import { castArray, intersection, keyBy } from 'lodash-es';
import { filterEntries, isLive, type ListData } from '../../src/shared/compute/listData';
import { findHits, getPageOfHits, toSearchWords } from '../../src/shared/compute/searchScore';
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
  type Stamp,
  type Uuid,
} from '../../src/shared/records';
import { getEndDate } from '../../src/shared/utils/dates';
import { isFilterEmpty } from '../../src/shared/utils/filterTrees';
import { isOfEdition } from '../../src/shared/utils/isOfEdition';
import { getUniversalMoment } from '../../src/shared/utils/universalMoment';
import { getListEntrySortingHandlerForSources, sortListEntries } from '../../src/shared/workerUtils/sorting';
import { grantOf } from '../access/rights';
import { lists, workspaces } from '../db/tables';
import { caller } from '../http/caller';
import { found } from '../http/errors';
import { findElement, isOfCategory, visibleElements } from '../lists/elements';
import { workspacesWithLists } from '../lists/workspaces';
import { listDataOf, toEntries, visibleOf } from './answers';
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

/** A list of a source; one that the caller cannot read counts as if it were not there. */
function findReadable(id: number): List {
  const list = found(lists.get(id));
  found(grantOf(caller().holder, 'list', id)?.permissions.includes('getListEntries') || null);
  return list;
}

const matching = (data: ListData, filter: FilterTree | Record<string, never> | null | undefined) => {
  const live = data.listEntries.filter(isLive);
  return filter && !isFilterEmpty(filter as FilterTree) ? filterEntries(data, live, filter as FilterTree) : live;
};

/** Entries of many lists as one: each list is filtered and ordered by its own fields. */
export function entriesOfSources(given: readonly EntrySource[], page: Page) {
  const sources = [...new Map(given.map((source) => [source.listId, source])).values()];
  const perList = sources.map(({ listId, filter, orderBy }) => {
    const list = findReadable(listId);
    const data = listDataOf(list);
    const order = orderBy ? castArray(orderBy as OrderTerm[]) : [];
    return { listId, data, task: taskDataOf(list), entries: matching(data, filter), orderBy: order };
  });
  const handler = getListEntrySortingHandlerForSources({
    sources: perList,
    listElementsByListId: Object.fromEntries(perList.map(({ listId, data }) => [listId, Object.values(data.listElementsByUuid)])),
    elementcategories: ELEMENT_CATEGORIES,
    taskDataByListId: Object.fromEntries(perList.map(({ listId, task }) => [listId, task])),
    timezone: caller().user?.timezone,
  });
  const all = perList.sort((one, other) => one.listId - other.listId).flatMap(({ entries }) => entries);
  return { listEntries: pageOf(sortListEntries(all, handler), page), filteredTotal: all.length };
}

/** The live entries of all lists that pass a test, newest change first. */
function findEverywhere(page: Page, makeTest: (list: List) => (entry: StoredEntry) => boolean) {
  const all = readableLists().flatMap((list) => {
    const test = makeTest(list);
    const candidates = [...entriesOf(list.id).values()].filter((entry) => !entry.deprecated_at && test(entry));
    return visibleOf(list.id, candidates);
  });
  const shown = pageOf(
    all.sort((one, other) => (one.updated_at < other.updated_at ? 1 : one.updated_at > other.updated_at ? -1 : one.id - other.id)),
    page,
  );
  const byId = new Map(
    [...new Set(shown.map(({ listId }) => listId))].flatMap((listId) =>
      toEntries(
        listId,
        shown.filter((entry) => entry.listId === listId),
      ).map((entry) => [entry.id, entry] as const),
    ),
  );
  return { listEntries: shown.map(({ id }) => byId.get(id)!), filteredTotal: all.length };
}

export const entriesAssignedTo = (userId: number, page: Page) =>
  findEverywhere(page, (list) => {
    const keys = visibleElements(list.id)
      .filter(isOfCategory('Persons'))
      .map(({ uuid }) => `${uuid}_persons`);
    return (entry) => keys.some((key) => entry[key]?.includes(userId));
  });

export function entriesWithTags(
  assignments: readonly { listEntryId: number; tagIds: number[] }[],
  tagIds: readonly number[] | undefined,
  page: Page,
) {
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

export interface Span {
  dateFrom: Stamp;
  dateTo: Stamp;
}

/** The days of a span that an entry touches. */
function daysOf(entry: ListEntry, dateElement: { uuid: Uuid }, { dateFrom, dateTo }: Span): string[] {
  const timezone = caller().user?.timezone;
  const makeDate = getUniversalMoment(timezone);
  const start = (entry as Record<string, any>)[`${dateElement.uuid}_date`];
  if (!start) return [];
  const end = getEndDate({ listEntry: entry, listElement: dateElement as never, timezone });
  const day = makeDate(start > dateFrom ? start : dateFrom).startOf('day');
  const lastDay = end.isBefore(makeDate(dateTo)) ? end : makeDate(dateTo);
  const days: string[] = [];
  for (; !day.isAfter(lastDay) && days.length < 1000; day.add(1, 'day')) days.push(day.format('YYYY-MM-DD'));
  return days;
}

/** What lies in a span of days, by the dates of one field of each list. */
export function calendarData(sources: readonly CalendarSource[], span: Span, { skip = 0, limit = 1000 }: Page) {
  const totals: CalendarTotals = { listEntriesTotalPerDay: {}, listEntriesFilteredTotalPerDay: {} };
  const count = (counts: Record<string, number>, day: string) => {
    counts[day] = (counts[day] ?? 0) + 1;
    return counts[day];
  };
  const shown = new Map<number, ListEntry>();
  for (const { listId, dateElementId, filter } of sources) {
    const data = listDataOf(findReadable(listId));
    const element = findElement(listId, dateElementId);
    if (!data.listElementsByUuid[element.uuid]) continue;
    const fitting = new Set(matching(data, filter));
    for (const entry of data.listEntries.filter(isLive)) {
      for (const day of daysOf(entry, element, span)) {
        count(totals.listEntriesTotalPerDay, day);
        if (!fitting.has(entry)) continue;
        const place = count(totals.listEntriesFilteredTotalPerDay, day);
        if (place > skip && place <= skip + limit) shown.set(entry.id, entry);
      }
    }
  }
  return { ...totals, listEntries: [...shown.values()] };
}

/* ------------------------------------------------------------------- search */

export interface SearchOptions extends Page {
  query: string;
  listIds?: readonly number[];
  preferredListIds?: readonly number[];
  searchInArchive?: boolean;
  searchInAllApps?: boolean;
  excludeListEntryUUIDs?: readonly Uuid[];
  includeRelatedLists?: boolean;
  includeRelatedWorkspaces?: boolean;
  includeRelatedListElements?: boolean;
}

const categoriesById = keyBy(ELEMENT_CATEGORIES, 'id');

/** Finds entries in all lists, best first. */
export function searchEverywhere(options: SearchOptions): SearchResult {
  const { query, listIds, preferredListIds = [], searchInArchive = false, searchInAllApps = false, skip = 0, limit = 20 } = options;
  const words = toSearchWords(query);
  const excluded = new Set(options.excludeListEntryUUIDs);
  const { appType } = caller();
  const candidates = readableLists()
    .filter(({ id, resourceTags }) => (!listIds || listIds.includes(id)) && (searchInAllApps || isOfEdition({ resourceTags }, appType)))
    .sort((one, other) => one.id - other.id);

  const hits = (words.lowerQuery ? candidates : []).flatMap((list) => {
    const { listEntries: entries, listElementsByUuid } = listDataOf(list);
    const isPreferred = preferredListIds.includes(list.id);
    return findHits(
      { entries, elements: Object.values(listElementsByUuid), elementcategoriesById: categoriesById, isPreferred },
      { ...words, searchInArchive, excluded },
    );
  });
  const { listEntries, thereAreMoreResults } = getPageOfHits(hits, { skip, limit });
  const related = [...new Set(listEntries.map(({ listId }) => listId))].flatMap((id) => lists.get(id) ?? []);
  return {
    listEntries,
    thereAreMoreResults,
    ...(options.includeRelatedLists === false ? {} : { lists: related }),
    ...(options.includeRelatedListElements === false ? {} : { listElements: related.flatMap(({ id }) => visibleElements(id)) }),
    ...(options.includeRelatedWorkspaces === false
      ? {}
      : { workspaces: [...new Set(related.map(({ workspaceId }) => workspaceId))].flatMap((id) => workspaces.get(id) ?? []) }),
  };
}
