/*
 * Answers questions that span many lists: pages of entries, chart columns, calendar days, tags,
 * assignments and searches. The page and column loaders drop write-only lists, then hand
 * `rules.offlineWhenAvailable` both a local and a server way to get the result; the calendar, tags
 * and assignment loaders ask the server directly. Responses with whole entries go through `keep`,
 * which files them per list in the optimistic state, while columns and calendar aggregations
 * bypass it. The loaders found in the folder are built with the same tools and spread in last, so
 * one of them would replace a loader of the same name above.
 */
import { castArray, groupBy, pick } from 'lodash-es';
import type { Access, CalendarSource, EntrySource, FilterTree, ListEntry, ValueColumns } from '../../shared/records';
import { roles } from '../../shared/roles';
import { getTaskData } from '../../shared/utils/entries/tasks';
import { type ParametersFor, typed, validateParameters } from '../../shared/utils/validateParameters';
import { getPageOfSources, type ListSource } from '../../shared/utils/views/pageOfSources';
import { makeColumnReader } from '../../shared/utils/views/valueColumns';
import type { Loader, Loaders, LoaderTools } from '../types';
import { makeListDataReader } from './listDataReader';
import { makeLoaderRules } from './loaderRules';
import { makeEntriesUtils, type Search } from './query/entriesUtils';
import { makeGlobalSearch } from './query/globalSearch';

const number = (byDefault: number) => ({ type: 'number', default: byDefault }) as const;
/**
 * Validates the calendar question as a whole. The items of `sources` are checked one by one in
 * `readCalendarQuestion`, because their defaults belong to each source.
 */
export const calendarParameters = {
  range: typed<Record<'start' | 'end', { toISOString(): string } | string>>('object'),
  limitPerDay: number(1000),
  skipPerDay: number(0),
  sources: { ...typed<readonly (CalendarSource & { visible?: boolean })[]>('array'), default: [] },
} as const;
/**
 * A source that leaves out `visible` counts as shown, and one without a filter gets null.
 */
const calendarSourceParameters = {
  listId: { type: 'number' },
  dateElementId: { type: 'number' },
  filter: { ...typed<FilterTree | null>('object', 'null'), default: null },
  color: { type: ['string', 'null', 'undefined'] },
  visible: { type: 'boolean', default: true },
} as const;
/**
 * The default limit has a second use: `load` compares the requested limit with it to decide
 * whether a request reads the lists completely.
 */
export const pageParameters = { sources: typed<readonly EntrySource[]>('array'), skip: number(0), limit: number(1000) } as const;

/**
 * The time in ms before the entries are also read locally. The server usually responds first, and reading all entries would block the
 * worker when its response arrives.
 */
const HEAD_START = 2000;

/**
 * Has the fields of both calendar answers, so the entry loader and the aggregation loader can
 * share it. A new object is made per call, so callers can't change each other's result.
 */
const emptyCalendar = () => ({ listEntries: [], listEntriesTotalPerDay: {}, listEntriesFilteredTotalPerDay: {} });
const toStamp = (date: { toISOString(): string } | string) => (typeof date === 'string' ? date : date.toISOString());

/** Loaders of statistics over many lists, for the home screens of the editions: one per default export in the folder. */
const overviews = import.meta.glob(['./globalEntries/*.ts', '!./globalEntries/*.test.ts'], { eager: true }) as Record<
  string,
  { default?: (tools: LoaderTools) => Partial<Loader<'GLOBAL_ENTRIES'>> }
>;

/**
 * The glob types its modules as partial loaders, so this cast is what tells the compiler that
 * these two exist. It is not checked: removing or renaming such a loader in the folder causes no
 * type error here.
 */
type Overviews = Pick<Loader<'GLOBAL_ENTRIES'>, 'loadAggregationsForCorvanoDashboard' | 'loadVirtualCategories'>;

/** Loads entries of many lists at once. */
export default (tools: LoaderTools): Loaders => {
  const { globals, inMemoryDb, optimisticState, tavrinFetch } = tools;
  const rules = makeLoaderRules(tools);
  const { readListData } = makeListDataReader(tools);
  const entriesUtils = makeEntriesUtils(tools);

  // The state is stored per list, so a mixed response is split first. `groupBy` turns the ids into
  // object keys, hence the conversion back to numbers.
  async function keep({ listEntries }: { listEntries: ListEntry[] }) {
    const perList = Object.entries(groupBy(listEntries, 'listId'));
    await Promise.all(
      perList.map(([listId, entries]) =>
        optimisticState.onListEntriesArrived({ listId: Number(listId), listEntries: entries, publishChanges: false }),
      ),
    );
  }
  // A search result also brings the fields of the lists it found, and these are stored alongside
  // the entries.
  const search = makeGlobalSearch(tools, async (result) => {
    const perList = Object.entries(groupBy(result.listElements, 'listId'));
    await Promise.all([
      keep(result),
      ...perList.map(([listId, listElements]) =>
        optimisticState.onListElementsArrived({ listId: Number(listId), listElements, publishChanges: false }),
      ),
    ]);
  });
  const ask = (path: string, body?: object) => rules.askAndKeep<{ listEntries: ListEntry[] }>(() => tavrinFetch.post(path, body), keep);

  /** Users see no entries of lists that they may only add to, and the server would refuse the whole request. */
  function withoutWriteOnlyLists(params: { sources: readonly EntrySource[]; limit?: number }) {
    const accesses: Access[] = rules.peek('ACCESSES') ?? [];
    const listIds = accesses.filter(({ roleId }) => roleId === roles.writeOnlyListUser.id).map(({ resourceId }) => resourceId);
    // Without write-only lists, the same params object is returned; otherwise a copy with fewer
    // sources, so the caller's object stays unchanged.
    return listIds.length > 0 ? { ...params, sources: params.sources.filter(({ listId }) => !listIds.includes(listId)) } : params;
  }

  function findLists({ sources = [] }: { sources?: readonly EntrySource[] }) {
    // Availability is a function, so it is evaluated when the rules call it and not here. With no
    // sources, `every` yields true and the question counts as available offline.
    const listIds = sources.map(({ listId }) => listId);
    return { listIds, isAvailableOffline: () => listIds.every((listId) => inMemoryDb.isListAvailableOffline({ listId })) };
  }

  /** Each list is filtered and ordered by its own fields. */
  async function readPage(params: ParametersFor<typeof pageParameters>) {
    const { sources, skip, limit } = validateParameters(params, pageParameters);
    // Keyed by list, so a list that is named twice is read once, with the filter and order of its
    // last mention.
    const perListId = new Map(sources.map((source) => [source.listId, source]));
    // Must finish before the lists are read below, since `readListData` and `rules.read` work on
    // the loaded states.
    await inMemoryDb.ensureStatesAreLoaded({ listIds: [...perListId.keys()] });

    const lists = [...perListId.values()].map(async ({ listId, filter, orderBy }): Promise<ListSource> => {
      const data = await readListData(listId);
      const { elementcategories } = data;
      const listElements = Object.values(data.listElementsByUuid);
      const taskData = getTaskData({ list: rules.read('LIST', { id: listId }), listElements, elementcategories, appType: globals.appType });
      // `castArray(undefined)` would give `[undefined]`, so a missing order becomes an empty array
      // explicitly.
      return { listId, data, filter, orderBy: orderBy ? castArray(orderBy) : [], taskData };
    });
    // Skip and limit apply to the combined result and not to each list, so the lists must all be
    // read before the page is cut.
    return getPageOfSources(await Promise.all(lists), { skip, limit });
  }

  function readCalendarQuestion(params: ParametersFor<typeof calendarParameters>) {
    const { range, sources, ...page } = validateParameters(params, calendarParameters);
    const visible = sources.map((source) => validateParameters(source, calendarSourceParameters)).filter((source) => source.visible);
    // Paging is kept apart from the question because the aggregations cover whole days and send
    // the question alone. `pick` leaves out `color` and `visible`, which only matter for display.
    return {
      page,
      question: {
        sources: visible.map((source) => pick(source, ['listId', 'dateElementId', 'filter'])),
        dateFrom: toStamp(range.start),
        dateTo: toStamp(range.end),
      },
    };
  }

  return {
    GLOBAL_ENTRIES: {
      search,

      luceneSearch: (_identifiers, params: Search) => entriesUtils.luceneSearch(pick(params, ['query', 'limit', 'restrictToListIds'])),
      luceneSearchSubentries: (_identifiers, params: Search) =>
        entriesUtils.luceneSearchSubentries(pick(params, ['query', 'limit', 'restrictToListIds'])),

      load(_identifiers, given) {
        const params = withoutWriteOnlyLists(given);
        const { listIds, isAvailableOffline } = findLists(params);
        // If every list is read completely, loading the first page from the server would only delay this.
        const readsAll = listIds.length > 1 && (params.limit ?? pageParameters.limit.default) >= pageParameters.limit.default;
        // Two lists without a limit give 1000 >= 1000, so `entriesOf` is empty; with a limit of
        // 50, or with a single list, it names the lists.
        return rules.offlineWhenAvailable(
          { isAvailableOffline, entriesOf: readsAll ? [] : listIds },
          { offline: () => readPage(params), server: () => ask('users/me/entries', params) },
        );
      },
      /** Loads a few values of very many entries, for charts. They are not stored, because the entries are incomplete. */
      loadColumns(_identifiers, given) {
        const params = withoutWriteOnlyLists(given);
        const { listIds, isAvailableOffline } = findLists(params);
        const readColumns = makeColumnReader(params.sources ?? []);
        // Checked before anything is requested, because the local way can't build columns without
        // this reader.
        if (!readColumns) throw new Error('Every source names the values that are read.');
        return rules.offlineWhenAvailable<{ columns: ValueColumns[] }>(
          { isAvailableOffline, entriesOf: listIds, headStart: HEAD_START },
          {
            // Reads the same page as `load` would, then reduces its entries to the requested
            // values.
            offline: async () => ({ columns: readColumns((await readPage(params)).listEntries) }),
            server: () => tavrinFetch.post('users/me/entries', params),
          },
        );
      },

      async loadForCalendarView(_identifiers, params) {
        const { question, page } = readCalendarQuestion(params);
        // If no source is visible, the answer is known to be empty and no request is made.
        return question.sources.length > 0 ? ask('users/me/entries/calendar', { ...question, ...page }) : emptyCalendar();
      },
      async loadAggregationsForCalendarView(_identifiers, params) {
        const { question } = readCalendarQuestion(params);
        return question.sources.length > 0 ? tavrinFetch.post('users/me/entries/calendar-aggregations', question) : emptyCalendar();
      },

      loadForTagsView: (_identifiers, params) => ask('users/me/entries/tags', params),
      loadForAssignmentsView: (_identifiers, params) => {
        // The user goes into the path, and only the paging fields are sent as the body.
        const { assignedToUserAllId, ...page } = params;
        const path = tavrinFetch.buildUrl('users/me/entries/assigned-to/:assignedToUserAllId', { assignedToUserAllId });
        return ask(path, pick(page, ['limit', 'skip']));
      },

      ...(Object.assign({}, ...Object.values(overviews).map(({ default: make }) => make?.(tools))) as Overviews),
    },
  };
};
