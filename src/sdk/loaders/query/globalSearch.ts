/*
 * Finds entries by words and returns one page of hits, with their lists, fields and workspaces if
 * wanted. Validated parameters lead to one of two routes, chosen by rules.byConnection: a plain
 * server request whose result goes to keep, or searchHere, which scans the entries held in memory.
 * While it scans, searchHere has the server look through the lists that are not held here, then
 * merges both sets of hits before it cuts out the page. Both sets are scored by findHits, so they
 * share one ranking.
 */
import { keyBy, omit, sortBy, uniq, uniqBy } from 'lodash-es';
import { TavrinErrorCodes } from '../../../shared/errorCodes';
import type { List, ListElement, ListEntry, SearchResult, Uuid, Workspace, WorkspaceWithLists } from '../../../shared/records';
import { findHits, getPageOfHits, toSearchWords } from '../../../shared/utils/filters/searchScore';
import { isOfEdition } from '../../../shared/utils/isOfEdition';
import { flag, type ParametersFor, typed, validateParameters } from '../../../shared/utils/validateParameters';
import type { LoaderTools } from '../../types';
import { makeLoaderRules } from '../loaderRules';

export const parameters = {
  query: { type: 'string' },
  listIds: typed<readonly number[] | undefined>('array', 'undefined'),
  /** Lists whose results come first. */
  preferredListIds: { ...typed<readonly number[]>('array'), default: [] },
  searchInArchive: flag(false),
  searchInAllApps: flag(false),
  /** Entries that are already shown. */
  excludeListEntryUUIDs: { ...typed<readonly Uuid[]>('array'), default: [] },
  includeRelatedLists: flag(true),
  includeRelatedWorkspaces: flag(true),
  includeRelatedListElements: flag(true),
  limit: { type: 'number', default: 20 },
  skip: { type: 'number', default: 0 },
  loadFromCache: flag(false),
  /** A newer search with the same key aborts older ones. */
  abortKey: { type: ['string', 'null'], default: null },
} as const;

/** The interval in ms at which a search checks whether a newer one has started. */
const patience = 10;
/** The time in ms after which a search checks whether the server can still be reached. */
const SERVER_PATIENCE = 2000;
/**
 * Resolves in a later task, so that waiting events such as the call of a newer search get their
 * turn. Awaiting a settled promise would not let them in.
 */
const nextTurn = () => new Promise((resolve) => setTimeout(resolve));

/**
 * Searches for words in the entries of all lists, either on the server or in the local data. While online, results from lists that
 * are not available offline are loaded from the server and added.
 */
export function makeGlobalSearch(tools: LoaderTools, keep: (result: SearchResult) => Promise<unknown>) {
  const { connectionChecker, globals, inMemoryDb, tavrinFetch } = tools;
  const rules = makeLoaderRules(tools);

  // The store keeps fields as a record, whose key order is not the field order. A list without
  // cached fields gives an empty array.
  const readElements = (listId: number): ListElement[] => sortBy(Object.values(rules.peek('LIST_ELEMENTS', { listId }) ?? {}), 'sortOrder');

  return async (_identifiers: unknown, params: ParametersFor<typeof parameters>): Promise<SearchResult> => {
    // loadFromCache and abortKey only steer this loader. The remaining parameters form the
    // question that is sent to the server.
    const { loadFromCache, abortKey, ...question } = validateParameters({ ...params }, parameters);
    const query = question.query.trim();

    // The changes are spread last, so searchHere can replace the caller's listIds, skip and limit.
    const askServer = (changes: object = {}) =>
      rules.askAndStore(
        (): Promise<SearchResult> => tavrinFetch.get('entries/search', { query: { ...question, query, ...changes } }),
        keep,
      );

    /** A connection that is lost without an error leaves requests pending for a long time. */
    async function unlessOffline<Result>(response: Promise<Result>): Promise<Result | { error: unknown }> {
      let end = () => {};
      // A loss resolves with an error instead of rejecting, so that searchHere can still return
      // its local hits.
      const loss = new Promise<{ error: unknown }>((resolve) => {
        end = connectionChecker.onConnectionChanged(({ onLine }) => {
          if (!onLine) resolve({ error: TavrinErrorCodes.NOT_AVAILABLE_OFFLINE });
        });
      });
      // A slow answer only triggers a connection check. The wait goes on unless the listener above
      // then reports a loss.
      const timer = setTimeout(connectionChecker.checkConnection, SERVER_PATIENCE);
      return Promise.race([response, loss]).finally(() => {
        clearTimeout(timer);
        end();
      });
    }

    async function searchHere(checkpoint: () => void): Promise<SearchResult> {
      const workspaces: WorkspaceWithLists[] = rules.peek('WORKSPACES_WITH_LISTS') ?? [];
      const workspacesById: Record<number, Workspace> = keyBy(
        workspaces.map((workspace) => omit(workspace, 'lists')),
        'id',
      );
      const listsById = keyBy(
        workspaces.flatMap(({ lists }) => lists ?? []),
        'id',
      );
      // Without listIds each id passes the first test, while an empty array lets none through.
      const isWanted = (id: number) =>
        (question.listIds?.includes(id) ?? true) && (question.searchInAllApps || isOfEdition(listsById[id], globals.appType));
      const listIds = Object.keys(inMemoryDb.getActiveListSynchronizations())
        .map(Number)
        .filter(isWanted)
        .sort((one, other) => one - other);
      // Lists that are not (or not yet) available offline. Only the server has all their entries.
      const listIdsElsewhere = Object.keys(listsById)
        .map(Number)
        .filter((id) => isWanted(id) && !inMemoryDb.isListAvailableOffline({ listId: id }));

      const words = {
        ...toSearchWords(query, rules.peek('CURRENT_USER')?.settings),
        searchInArchive: question.searchInArchive,
        excluded: new Set(question.excludeListEntryUUIDs),
      };
      const elementcategoriesById = keyBy(rules.peek('ELEMENTCATEGORIES'), 'id');
      const hits: ReturnType<typeof findHits> = [];
      // The request starts before the local scan so that both overlap. It asks from the first
      // result on, because the page is cut after merging: skip 20 and limit 20 request 41 entries,
      // one more than the page needs, to show that others follow. The fields are requested in any
      // case, as findHits needs them. Turning a failure into a value here avoids an unhandled
      // rejection during the scan.
      const searchElsewhere =
        words.lowerQuery && listIdsElsewhere.length > 0 && connectionChecker.isOnline()
          ? askServer({
              listIds: listIdsElsewhere,
              skip: 0,
              limit: question.skip + question.limit + 1,
              includeRelatedListElements: true,
            }).then(
              ({ response }) => ({ response }),
              (error: unknown) => ({ error }),
            )
          : undefined;
      let lastTurn = performance.now();
      for (const listId of words.lowerQuery ? listIds : []) {
        // A long scan would block the thread, and a newer search could not start before this one
        // ends.
        if (performance.now() - lastTurn > patience) {
          await nextTurn();
          lastTurn = performance.now();
        }
        checkpoint();
        // peek reads what is in memory without waiting, so the state must be loaded first.
        await inMemoryDb.ensureListStateIsLoaded({ listId });
        const entries: ListEntry[] = Object.values(rules.peek('LIST_ENTRIES', { listId }) ?? {});
        // Empty lists leave here, before missing fields could cause the warning below.
        if (entries.length === 0) continue;
        const elements = readElements(listId);
        if (elements.length === 0) console.warn('Fields not cached.', listId);
        else {
          const isPreferred = question.preferredListIds.includes(listId);
          hits.push(...findHits({ entries, elements, elementcategoriesById, isPreferred }, words));
        }
      }

      const elsewhere = searchElsewhere && (await unlessOffline(searchElsewhere));
      checkpoint();
      // A failed request matters only if there are no local hits, in which case its error is
      // thrown. Otherwise the local hits are returned alone.
      if (elsewhere && 'response' in elsewhere) {
        const { listEntries, listElements = [] } = elsewhere.response;
        for (const listId of uniq(listEntries.map((entry) => entry.listId))) {
          const entries = listEntries.filter((entry) => entry.listId === listId);
          const elements = listElements.filter((element) => element.listId === listId);
          const isPreferred = question.preferredListIds.includes(listId);
          hits.push(...findHits({ entries, elements, elementcategoriesById, isPreferred }, words));
        }
      } else if (elsewhere && hits.length === 0) throw elsewhere.error;

      // A list that is synchronizing but not yet available offline is searched in both places.
      // uniqBy keeps the first hit for an entry, which is the local one.
      const page = getPageOfHits(
        uniqBy(hits, ({ entry }) => entry.uuid),
        question,
      );
      const related = uniq(page.listEntries.map(({ listId }) => listId)).flatMap((id): List | [] => listsById[id] ?? []);
      // Spreading false adds nothing, so an unwanted group is absent from the result instead of
      // empty.
      return {
        ...page,
        ...(question.includeRelatedLists && { lists: related }),
        ...(question.includeRelatedListElements && { listElements: related.flatMap(({ id }) => readElements(id)) }),
        ...(question.includeRelatedWorkspaces && {
          workspaces: uniq(related.map(({ workspaceId }) => workspaceId)).flatMap((id) => workspacesById[id] ?? []),
        }),
      };
    }

    return rules.byConnection<SearchResult>({
      loadFromCache,
      offline: () => rules.abortable({ name: 'loadGlobalSearchResultsFromCache', abortKey }, searchHere),
      server: async () => (await askServer()).response,
    });
  };
}
