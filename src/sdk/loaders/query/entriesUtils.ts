import { keyBy, orderBy } from 'lodash-es';
import type { List, ListElement, ListEntry, Uuid, WorkspaceWithLists } from '../../../shared/records';
import { getElementCategoryName } from '../../../shared/utils/elementCategoryName';
import { getEntryValue } from '../../../shared/utils/entries/entryValue';
import { makeLuceneFilterForElements, makeLuceneMultiFilterForElements } from '../../../shared/utils/filters/luceneElementFilters';
import type { QueryTreeNode } from '../../../shared/utils/filters/luceneUtils';
import { isOfEdition } from '../../../shared/utils/isOfEdition';
import type { LoaderTools, StateTree } from '../../types';

type Tools = Pick<LoaderTools, 'globals' | 'tavrinFetch' | 'optimisticState' | 'resourceHandlers'>;

export interface Search {
  query: QueryTreeNode;
  /** The maximum number of entries or pages. If absent, all are returned. */
  limit?: number;
  /** Null includes all lists of the edition. */
  restrictToListIds?: readonly number[] | null;
}

/** An entry with its subentries: a page of notes and its blocks. */
interface Page {
  source: { list: List; elements: Record<Uuid, ListElement>; findMatching: (entries: ListEntry[]) => ListEntry[] };
  rootEntry: ListEntry;
  entries: ListEntry[];
  /** The time of the latest change to the page or one of its blocks. */
  updatedAt: string;
}

export interface SubentrySearchResult {
  /** The root entries of the pages. */
  entries: ListEntry[];
  lists: List[];
  /** The matching entries, by list and root entry. */
  matchedEntries: Record<number, Record<Uuid, ListEntry[]>>;
  elements: Record<number, Record<Uuid, ListElement>>;
}

/** Helpers for loaders of entries: search the local data with a query tree, and read one entry from the server. */
export function makeEntriesUtils({ globals: { appType }, tavrinFetch, optimisticState, resourceHandlers }: Tools) {
  function findSearchableLists(data: StateTree, restrictToListIds: Search['restrictToListIds']): List[] {
    const workspaces: WorkspaceWithLists[] = resourceHandlers.WORKSPACES_WITH_LISTS.get(data, {}) ?? [];
    const all = workspaces.flatMap(({ lists }) => lists ?? []);
    const byId = keyBy(all, 'id');
    const lists = restrictToListIds ? restrictToListIds.flatMap((id) => byId[id] ?? []) : all.filter((list) => isOfEdition(list, appType));
    return lists.filter(({ id }) => optimisticState.isListAvailableOffline({ listId: id }));
  }

  /** Yields the data that a search needs for each list. Skips lists without live entries, so that their state is not read. */
  function* searchLists({ query, restrictToListIds }: Search) {
    const data = optimisticState.getData();
    const elementcategoriesById = keyBy(resourceHandlers.ELEMENTCATEGORIES.get(data, {}), 'id');
    for (const list of findSearchableLists(data, restrictToListIds)) {
      const entriesByUuid: Record<Uuid, ListEntry> = resourceHandlers.LIST_ENTRIES.get(data, { listId: list.id }) ?? {};
      const entries = Object.values(entriesByUuid).filter(({ deprecated_at }) => !deprecated_at);
      const elementsByUUID: Record<Uuid, ListElement> = resourceHandlers.LIST_ELEMENTS.get(data, { listId: list.id }) ?? {};
      if (entries.length) yield { list, entries, entriesByUuid, options: { query, elementsByUUID, elementcategoriesById, appType } };
    }
  }

  return {
    makeLuceneFilterForElements,
    makeLuceneMultiFilterForElements,

    async loadEntryFromServerUsingAllId(listId: number, listEntryAllId: string | number): Promise<ListEntry> {
      const path = tavrinFetch.buildUrl('lists/:listAllId/entries/:entryAllId', { listAllId: listId, entryAllId: listEntryAllId });
      const entry: ListEntry = await tavrinFetch.get(path);
      await optimisticState.onListEntriesArrived({ listId, listEntries: [entry], publishChanges: false });
      const shown = resourceHandlers.LIST_ENTRY.get(optimisticState.getData(), { listId: entry.listId, uuid: entry.uuid });
      return shown ?? entry;
    },

    /** Returns the matching entries. */
    async luceneSearch({ limit = Number.POSITIVE_INFINITY, ...search }: Search): Promise<{ entries: ListEntry[]; lists: List[] }> {
      const found: ListEntry[] = [];
      const lists: List[] = [];
      await optimisticState.initialLoad;
      for (const { list, entries, options } of searchLists(search)) {
        if (found.length >= limit) break;
        const matches = makeLuceneFilterForElements(options);
        const before = found.length;
        for (const entry of entries) {
          if (found.length >= limit) break;
          if (matches(entry)) found.push(entry);
        }
        if (found.length > before) lists.push(list);
      }
      return { entries: found, lists };
    },

    /** Returns the pages that match as a whole, the last changed ones first. */
    async luceneSearchSubentries({
      limit = Number.POSITIVE_INFINITY,
      restrictToEntryUUIDs,
      ...search
    }: Search & { restrictToEntryUUIDs?: readonly Uuid[] | null }): Promise<SubentrySearchResult> {
      const pages = new Map<Uuid, Page>();
      await optimisticState.initialLoad;
      for (const { list, entries, entriesByUuid, options } of searchLists(search)) {
        const { elementsByUUID, elementcategoriesById } = options;
        const source = { list, elements: elementsByUUID, findMatching: makeLuceneMultiFilterForElements(options) };
        const subentries = Object.values(elementsByUUID).find(
          (element) => getElementCategoryName(element, elementcategoriesById) === 'Subentries',
        );
        for (const entry of entries) {
          const path = [...(getEntryValue(entry, subentries, 'parents') ?? []), entry.uuid];
          if (restrictToEntryUUIDs && !path.some((uuid) => restrictToEntryUUIDs.includes(uuid))) continue;
          // ancestors that are not loaded cannot be shown, so the page starts below them
          const rootEntry = entriesByUuid[path.find((uuid) => entriesByUuid[uuid]) as Uuid];
          const page = pages.get(rootEntry.uuid) ?? { source, rootEntry, entries: [], updatedAt: rootEntry.updated_at ?? '' };
          pages.set(rootEntry.uuid, page);
          page.entries.push(entry);
          if (entry.updated_at > page.updatedAt) page.updatedAt = entry.updated_at;
        }
      }

      const result: SubentrySearchResult = { entries: [], lists: [], matchedEntries: {}, elements: {} };
      for (const { source, rootEntry, entries } of orderBy([...pages.values()], ['updatedAt', 'rootEntry.uuid'], ['desc', 'asc'])) {
        if (result.entries.length >= limit) break;
        const matching = source.findMatching(entries);
        if (!matching.length) continue;
        const { list, elements } = source;
        result.entries.push(rootEntry);
        if (!result.matchedEntries[list.id]) {
          result.lists.push(list);
          result.matchedEntries[list.id] = {};
          result.elements[list.id] = elements;
        }
        result.matchedEntries[list.id][rootEntry.uuid] = matching;
      }
      return result;
    },
  };
}
