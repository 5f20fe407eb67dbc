/*
 * Answers questions about the entries of one list: pages, counts, searches, single entries, and
 * the data and totals of list, board and table views. Most methods validate their parameters and
 * then give the shared rules two ways to answer, one computed from the state in memory and one
 * asked from the server. Entries that arrive from the server are usually handed to the optimistic
 * state, so that later offline answers can use them. Boards need more data than the other views
 * and have a stricter reader of their own.
 */
import { chunk, isEmpty, keyBy } from 'lodash-es';
import { TavrinErrorCodes } from '../../shared/errorCodes';
import type {
  BoardData,
  BoardTotals,
  FilterTree,
  ListEntry,
  ListViewData,
  OrderTerm,
  TableAggregations,
  Totals,
  Uuid,
} from '../../shared/records';
import type { DoneCriterion } from '../../shared/utils/entries/tasks';
import { countEntries, filterAndPage, searchEntries } from '../../shared/utils/filters/filterAndPage';
import { tryToMatchEntryForFilter } from '../../shared/utils/filters/filterEntries';
import { isFilterEmpty } from '../../shared/utils/filters/filterTrees';
import { typed, validateParameters } from '../../shared/utils/validateParameters';
import { type BoardOptions, buildKanbanTotals, buildKanbanViewData } from '../../shared/utils/views/kanbanViewData';
import { filterEntries, isLive } from '../../shared/utils/views/listData';
import { buildListViewData } from '../../shared/utils/views/listViewData';
import { type AggregationSettings, buildTableAggregations } from '../../shared/utils/views/tableAggregations';
import { hasAllId } from '../hasAllId';
import { entriesById } from '../runtime/state/entryIndex';
import type { Loaders, LoaderTools } from '../types';
import { askAndStore } from './askAndStore';
import { makeListDataReader } from './listDataReader';
import { makeLoaderRules } from './loaderRules';
import { makeEntriesUtils } from './query/entriesUtils';

const flag = { type: 'boolean', default: false } as const;
/**
 * Number.isInteger also turns down NaN, infinity and fractions such as 2.5, which the type
 * "number" alone would let through.
 */
const integer = (byDefault: number) => ({ type: 'number', customCheck: Number.isInteger, default: byDefault }) as const;
/**
 * Has no default, unlike the integers above, so a board must name the element for its columns.
 */
const requiredInteger = { type: 'number', customCheck: Number.isInteger } as const;
const filter = { ...typed<FilterTree | null>('object', 'null'), default: null };
/** One order term or several. */
const order = { ...typed<readonly OrderTerm[] | OrderTerm | null>('array', 'object', 'null'), default: null };

const scope = {
  filter,
  allowDeprecated: flag,
  onlyDeprecated: flag,
  excludeListEntryUUIDs: typed<readonly Uuid[] | null | undefined>('array', 'null', 'undefined'),
  loadFromCache: flag,
} as const;
/**
 * Shared by the board and its totals, so that both accept the same question. A null elementIdY
 * means a board without a second axis, and only such boards are computed offline.
 */
const board = {
  filter,
  elementIdX: requiredInteger,
  elementIdY: { type: ['number', 'null'], default: null },
  aggregateParams: { ...typed<NonNullable<BoardOptions['aggregateParams']> | null>('object', 'null'), default: null },
  orderBy: order,
} as const;

/**
 * The methods below validate against these shapes and then use only the result, in which the
 * defaults are filled in.
 */
export const parameters = {
  load: { ...scope, limit: { type: 'number', default: 100 }, skip: { type: 'number', default: 0 }, orderBy: order },
  count: { filter, allowDeprecated: flag },
  loadViaUUID: { uuids: typed<readonly Uuid[]>('array'), allowDeprecated: flag },
  loadEntryUsingAllId: { listEntryAllId: { type: ['string', 'number'] } },
  search: { elementId: { type: 'number' }, query: { type: 'string' }, limit: { type: 'number', default: 5 } },
  applyFilter: { listEntries: typed<readonly ListEntry[]>('array'), filter },
  tryToMatchFilter: { listEntry: { type: 'object' }, filter: typed<FilterTree>('object'), userId: { type: ['number', 'undefined'] } },
  loadForListView: {
    filter,
    skip: integer(0),
    limit: integer(100),
    sort: { type: ['object', 'undefined'] },
    taskData: typed<DoneCriterion | null | undefined>('object', 'null', 'undefined'),
  },
  loadForKanbanView: { ...board, skipPerCategory: integer(0), limitPerCategory: integer(100) },
  loadAggregationsForKanbanView: board,
  loadAggregationsForTableView: { ...scope, aggregate: { ...typed<AggregationSettings>('object'), default: {} } },
} as const;

/** Requests with a higher limit read the whole list. Loading the first page from the server would only delay them. */
const LONG_PAGE = 1000;
/** The number of UUIDs that fit into one URL. */
const UUIDS_PER_REQUEST = 1000;

/** Loads the entries of one list: pages of them, and all data for its views. */
export default (tools: LoaderTools): Loaders => {
  const { loaders, inMemoryDb, optimisticState, tavrinFetch } = tools;
  const rules = makeLoaderRules(tools);
  const { readContext, readListData } = makeListDataReader(tools);
  const entriesUtils = makeEntriesUtils(tools);

  const urlIn = (listId: number, path: string) => tavrinFetch.buildUrl(`lists/:listAllId/${path}`, { listAllId: listId });
  const post = <Result>(listId: number, path: string, body: object): Promise<Result> => tavrinFetch.post(urlIn(listId, path), body);

  // Takes the list first and returns the callback that receives the response. The entries go
  // through the optimistic state and not directly into the database, and publishing is switched
  // off for them.
  const keep = (listId: number) => (listEntries: ListEntry[]) =>
    optimisticState.onListEntriesArrived({ listId, listEntries, publishChanges: false });

  /** Returns the response with the user's changes that the server may not have received yet. Waits for the state, but not for the store. */
  async function askForShownEntries(listId: number, ask: () => Promise<ListEntry[]>): Promise<ListEntry[]> {
    // Checked before the request, because a change may leave the queue while the request is under
    // way and still be absent from its response.
    let mayLackChanges = !optimisticState.isQueueEmpty();
    const { response } = await askAndStore(inMemoryDb, ask, async (listEntries) => {
      // Settles at whichever comes first: the state holds the entries, or the whole operation has
      // ended. The second covers an operation that ends without calling onHeld, and passes on its
      // failure. Later calls of resolve or reject have no effect.
      const held = new Promise<unknown>((resolve, reject) => {
        optimisticState
          .onListEntriesArrived({ listId, listEntries, publishChanges: false, onHeld: () => resolve(null) })
          .then(resolve, reject);
      });
      // Catches a change that was queued while the request was under way. Once true, the flag
      // stays true.
      mayLackChanges ||= !optimisticState.isQueueEmpty();
      // The state is read below only if changes may be lacking, so only then is it worth waiting.
      // Otherwise the response is returned as it is, and a failure to keep it must not surface as
      // an unhandled rejection.
      if (mayLackChanges) await held;
      else held.catch(() => {});
    });
    // Keeps the order and length of the response and swaps in the held version of each entry. An
    // entry that the state does not hold is returned as the server sent it.
    return mayLackChanges ? response.map((entry) => rules.peek('LIST_ENTRY', { listId, uuid: entry.uuid }) ?? entry) : response;
  }

  const isAvailableOffline = (listId: number) => inMemoryDb.isListAvailableOffline({ listId });

  /** Reads the data for boards. Throws if any of it is missing, because an empty board would look like an empty list. */
  async function readBoardData(listId: number) {
    // The list has to be in memory first, because its record tells which workspace to load further
    // down.
    await inMemoryDb.ensureListStateIsLoaded({ listId });
    const list = rules.read('LIST', { id: listId });
    // The result is not used. The call is here to throw if the fields are missing, and so is the
    // one for the categories below.
    rules.read('LIST_ELEMENTS', { listId });
    // Tests for the key and not for its content: a loaded list without entries passes, a list
    // whose entries were not loaded does not.
    if (!(listId in optimisticState.getData().entriesPerList)) throw TavrinErrorCodes.NOT_FOUND;
    rules.read('ELEMENTCATEGORIES');
    await inMemoryDb.ensureWorkspaceStateIsLoaded({ workspaceId: list.workspaceId });
    // Sort orders and accesses may be absent without harm to the meaning of the board, so they
    // become empty arrays and do not throw.
    return {
      ...(await readListData(listId)),
      list,
      categorySortOrders: rules.peek('CATEGORY_SORT_ORDERS_PER_LIST', { listId }) ?? [],
      listAccesses: rules.peek('ACCESSES_PER_LIST', { listId }) ?? [],
      workspaceAccesses: rules.peek('ACCESSES_PER_WORKSPACE', { workspaceId: list.workspaceId }) ?? [],
    };
  }

  const keepColumnOrder = (listId: number, elementId: number, sortedCategoryIds: number[][]) =>
    inMemoryDb.update('CATEGORY_SORT_ORDER', { listId, elementId }, { listId, elementId, sortedCategoryIds });

  return {
    LIST_ENTRIES: {
      async load({ listId }, params) {
        // loadFromCache only steers the choice between offline and server, so it is taken out of
        // the question that is posted.
        const { loadFromCache, ...question } = validateParameters(params, parameters.load);
        // A function, so that availability is determined when it is needed. A question for removed
        // entries only is not treated as available offline.
        const isHeld = () => !question.onlyDeprecated && isAvailableOffline(listId);
        // The limit has to be below 1000 for the list to be named here: the default of 100 gives
        // the list's id, exactly 1000 gives an empty array.
        const entriesOf = question.limit < LONG_PAGE ? [listId] : [];
        const ask = () => post<ListEntry[]>(listId, 'entries/filter', question);
        // Without a filter and an order, a queued value cannot change which entries match or how
        // they are sorted, only what they show.
        const allowsQueuedValues = isFilterEmpty(question.filter) && isEmpty(question.orderBy);
        return rules.offlineWhenAvailable<ListEntry[]>(
          { loadFromCache, isAvailableOffline: isHeld, atOnce: true, entriesOf, allowsQueuedValues },
          {
            offline: async () => filterAndPage({ ...(await readListData(listId)), ...question }),
            // Merging queued changes into the response makes sense only for a plain page of a list
            // that is held. Other responses are kept and returned as they came.
            server: () => (allowsQueuedValues && isHeld() ? askForShownEntries(listId, ask) : rules.askAndKeep(ask, keep(listId))),
          },
        );
      },

      async count({ listId }, params) {
        const question = validateParameters(params, parameters.count);
        // Only an empty filter tolerates queued values, because with a filter they could change
        // the number of matches.
        return rules.offlineWhenAvailable<Totals>(
          { listId, entriesOf: [listId], allowsQueuedValues: isFilterEmpty(question.filter) },
          {
            offline: async () => countEntries({ ...(await readListData(listId)), ...question }),
            server: () => post(listId, 'entries/filter/total', question),
          },
        );
      },

      async loadViaUUID({ listId }, params) {
        const { uuids, allowDeprecated } = validateParameters(params, parameters.loadViaUUID);
        const askFor = (some: Uuid[]): Promise<ListEntry[]> =>
          tavrinFetch.get(urlIn(listId, 'entriesViaUUIDs'), { query: { uuids: some, allowDeprecated } });
        // 2500 UUIDs become three parallel requests of 1000, 1000 and 500, joined in the order of
        // the UUIDs' chunks. If one of them fails, the whole call fails and none of the entries
        // are kept. No UUIDs means no request.
        const askForAll = () =>
          rules.askAndKeep(async () => (await Promise.all(chunk(uuids, UUIDS_PER_REQUEST).map(askFor))).flat(), keep(listId));
        return rules.offlineWhenAvailable<ListEntry[]>(
          { listId, entriesOf: [listId] },
          {
            // Follows the order of the given UUIDs and skips those that are not held. Removed
            // entries are skipped too, unless allowed. If they are allowed and even one entry is
            // missing, the whole set is asked from the server, not just the gap.
            async offline() {
              await inMemoryDb.ensureListStateIsLoaded({ listId });
              const found = uuids.flatMap((uuid: Uuid): ListEntry | [] => {
                const entry: ListEntry | undefined = rules.peek('LIST_ENTRY', { listId, uuid });
                return entry && (allowDeprecated || isLive(entry)) ? entry : [];
              });
              // removed entries are not always available offline
              return allowDeprecated && found.length < uuids.length ? askForAll() : found;
            },
            server: askForAll,
          },
        );
      },

      async loadEntryUsingAllId({ listId }, params) {
        const { listEntryAllId } = validateParameters(params, parameters.loadEntryUsingAllId);
        // Availability is read further down, when the place is built, and would be judged too
        // early without this.
        await optimisticState.initialLoad;
        const server = () => entriesUtils.loadEntryFromServerUsingAllId(listId, listEntryAllId);
        // Finds the entry by whichever id was given and then loads it by its UUID through the
        // entry's own loader. If the list's state does not contain it, the server is asked.
        async function offline() {
          await inMemoryDb.ensureListStateIsLoaded({ listId });
          // the number 17 is an id, and the text "17" a short id
          const entry = entriesById(optimisticState.getData(), listId).find((candidate) => hasAllId(candidate, listEntryAllId));
          return entry ? loaders.LIST_ENTRY.load({ listId, uuid: entry.uuid }) : server();
        }
        // an entry that is loaded is returned even if its list is not available offline
        const place = { isAvailableOffline: () => true, entriesOf: isAvailableOffline(listId) ? [listId] : [] };
        return rules.offlineWhenAvailable<ListEntry>(place, { offline, server });
      },

      async search({ listId }, params) {
        const { elementId, query, limit } = validateParameters(params, parameters.search);
        return rules.offlineWhenAvailable<ListEntry[]>(
          { listId, entriesOf: [listId] },
          {
            offline: async () => searchEntries({ ...(await readListData(listId)), query, limit }),
            server: () =>
              rules.askAndKeep<ListEntry[]>(
                () => tavrinFetch.get(urlIn(listId, 'entries/search'), { query: { limit, query, elementId } }),
                keep(listId),
              ),
          },
        );
      },

      async luceneSearch({ listId }, { query, limit }) {
        const { entries } = await entriesUtils.luceneSearch({ query, limit, restrictToListIds: [listId] });
        return { entries };
      },

      async luceneSearchSubentries({ listId }, { query, limit, restrictToEntryUUIDs }) {
        const restrictToListIds = [listId];
        const result = await entriesUtils.luceneSearchSubentries({ query, limit, restrictToEntryUUIDs, restrictToListIds });
        // The matches are grouped by list. Only this list was searched, so its group is taken out,
        // or an empty object if there is none.
        return { entries: result.entries, matchedEntries: result.matchedEntries[listId] ?? {} };
      },

      /** For entries that the page already has, such as new ones. */
      async applyFilter({ listId }, params) {
        const { listEntries, filter } = validateParameters(params, parameters.applyFilter);
        // Nothing to filter by, or nothing to filter: the given array itself is returned.
        if (isFilterEmpty(filter) || !listEntries.length) return listEntries;
        // Filtering in memory needs both the categories and the fields. If either is not held, the
        // server decides by the entries' ids.
        if (rules.peek('ELEMENTCATEGORIES') && rules.peek('LIST_ELEMENTS', { listId })) {
          return filterEntries(readContext(listId), listEntries, filter);
        }
        const byId = keyBy(listEntries, 'id');
        // Entries without an id cannot be named to the server and drop out. Entries with the ids
        // 4, none and 9 are sent as 4 and 9, and if the answer is 9, only that entry is returned.
        const listEntryIds = listEntries.flatMap(({ id }) => id ?? []);
        if (!listEntryIds.length) return [];
        const matching: number[] = await post(listId, 'filter/listEntryIds', { listEntryIds, filter });
        return matching.map((id) => byId[id]);
      },

      async tryToMatchFilter({ listId }, params) {
        const { listEntry, filter, userId } = validateParameters(params, parameters.tryToMatchFilter);
        // keyBy turns missing fields or categories into empty objects, so this call does not fail
        // when they are not held.
        return tryToMatchEntryForFilter({
          entry: listEntry,
          filter,
          elementsById: keyBy(rules.peek('LIST_ELEMENTS', { listId }), 'id'),
          elementcategoriesById: keyBy(rules.peek('ELEMENTCATEGORIES'), 'id'),
          userId,
        });
      },

      async loadForListView({ listId }, params) {
        // The server is told only whether the task style applies, while the offline builder
        // receives the criterion itself.
        const { sort, taskData, ...question } = validateParameters(params, parameters.loadForListView);
        return rules.offlineWhenAvailable<ListViewData>(
          { listId, entriesOf: [listId] },
          {
            offline: async () => buildListViewData({ ...(await readListData(listId)), ...question, taskData }),
            server: () =>
              rules.askAndKeep<ListViewData>(
                () => post(listId, 'entries/filter/list', { ...question, sort, taskStyle: Boolean(taskData) }),
                ({ listEntries }) => keep(listId)(listEntries),
              ),
          },
        );
      },

      async loadForKanbanView({ listId }, params) {
        const question = validateParameters(params, parameters.loadForKanbanView);
        const { elementIdX, elementIdY } = question;
        // A board with a second axis goes to the server even if the list is held. Only a null
        // elementIdY allows the offline path.
        return rules.offlineWhenAvailable<BoardData>(
          { isAvailableOffline: () => elementIdY === null && isAvailableOffline(listId), entriesOf: [listId] },
          {
            offline: async () => buildKanbanViewData({ ...(await readBoardData(listId)), ...question }),
            server: () =>
              rules.askAndKeep<BoardData>(
                () => post(listId, 'entries/filter/kanban', question),
                ({ kanbanData, kanbanSortedCategoryIdsX, kanbanSortedCategoryIdsY }) =>
                  Promise.all([
                    keep(listId)(kanbanData),
                    keepColumnOrder(listId, elementIdX, kanbanSortedCategoryIdsX),
                    elementIdY && keepColumnOrder(listId, elementIdY, kanbanSortedCategoryIdsY),
                  ]),
              ),
          },
        );
      },

      async loadAggregationsForKanbanView({ listId }, params) {
        // The order is kept out of the posted question and is given to the offline computation
        // alone.
        const { orderBy, ...question } = validateParameters(params, parameters.loadAggregationsForKanbanView);
        return rules.offlineWhenAvailable<BoardTotals>(
          { isAvailableOffline: () => question.elementIdY === null && isAvailableOffline(listId), entriesOf: [listId] },
          {
            offline: async () => buildKanbanTotals({ ...(await readBoardData(listId)), ...question, orderBy }),
            server: () => post(listId, 'entries/filter/kanban-aggregations', question),
          },
        );
      },

      async loadAggregationsForTableView({ listId }, params) {
        const { loadFromCache, ...question } = validateParameters(params, parameters.loadAggregationsForTableView);
        // As with pages of entries, a question for removed entries only does not count as
        // available offline.
        return rules.offlineWhenAvailable<TableAggregations>(
          { loadFromCache, isAvailableOffline: () => !question.onlyDeprecated && isAvailableOffline(listId), entriesOf: [listId] },
          {
            offline: async () => buildTableAggregations({ ...(await readListData(listId)), ...question }),
            server: () => post(listId, 'entries/filter/table-aggregations', question),
          },
        );
      },
    },
  };
};
