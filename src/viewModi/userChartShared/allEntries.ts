/** Loads all entries of a view's lists in pages, and keeps them up to date. */
import { debounce, memoize, uniq, uniqBy } from 'lodash-es';
import type { ReadOnlyObservableValue } from '../../binding/contracts';
import { onNewDay } from '../../binding/dates/newDay';
import { inDigest } from '../../binding/digest';
import { ObservableValue } from '../../binding/observableValue';
import { computed, onScopeEnd } from '../../binding/screen';
import type { EntrySource, FilterTree, List, ListElement, ListEntry, Uuid } from '../../shared/records';
import { placeOf } from '../../shared/utils/entries/manualOrder';
import { dependsOnDay, getAllFilterTerms, isFilterEmpty } from '../../shared/utils/filters/filterTrees';
import { toExcerpts } from '../../shared/utils/views/valueColumns';
import { makeFilterTest } from '../entriesPanel/cardList';
import { distinct, holdUserEntriesRoom, type ListWithElements, type Screen, type UserViewFrame } from '../userViewShared/userViewFrame';

const PAGE_SIZE = 1000;
/** The page size for entries that contain only the few values that a chart reads. */
const EXCERPT_PAGE_SIZE = 50_000;
const RELOAD_DELAY = 300;

export type ElementsByListId = Readonly<Record<number, ListElement[] | undefined>>;

/** Returns the keys of all entry values that a view reads in a list. */
export type GetValueKeys = (list: ListWithElements) => string[];

/** Leaves out lists to which the filter cannot be applied. */
export function buildSources(
  lists: readonly List[],
  elementsByListId: ElementsByListId,
  getFilter: (list: ListWithElements) => FilterTree,
  getValueKeys?: GetValueKeys,
) {
  return lists.flatMap((list): EntrySource[] => {
    const listElements = elementsByListId[list.id];
    if (!listElements) return [];
    try {
      const filter = getFilter({ list, listElements });
      const valueKeys = getValueKeys && uniq(getValueKeys({ list, listElements }));
      return [{ listId: list.id, filter: isFilterEmpty(filter) ? {} : filter, valueKeys }];
    } catch {
      return []; // it lacks a field or a category that the filter names
    }
  });
}

/** Combines the view's lists with its filter. Null until the fields are loaded. */
export function followViewSources(
  $scope: angular.IScope,
  frame: UserViewFrame,
  elementsByListId$: ReadOnlyObservableValue<ElementsByListId | null>,
  getValueKeys: GetValueKeys,
) {
  return computed(
    $scope,
    [frame.lists$, elementsByListId$, frame.virtualElements$, frame.filterLogic.debouncedVirtualFilterTree$],
    (lists, elementsByListId, virtualElements) =>
      elementsByListId && virtualElements ? buildSources(lists, elementsByListId, frame.concretizeFilter, getValueKeys) : null,
    distinct,
  );
}

/** Caches results by entry object. A change replaces only one entry, so the results for all others stay valid. */
export const memoizePerEntry = <Result>(read: (entry: ListEntry) => Result) => Object.assign(memoize(read), { cache: new WeakMap() });

/** An entry with its `sortOrder` as a number. Entries without one are last. */
interface Placed {
  entry: ListEntry;
  position: number;
}
const place = (entry: ListEntry): Placed => ({ entry, position: placeOf(entry) });
const compare = (one: Placed, other: Placed) => one.position - other.position || (one.entry.uuid < other.entry.uuid ? -1 : 1);

const readsFewValues = (sources: EntrySource[]) => sources.every(({ valueKeys }) => valueKeys);

type LoadPage = (sources: EntrySource[], page: { skip: number; limit: number }) => PromiseLike<ListEntry[]>;

/**
 * Loads everything in one request if possible. Otherwise loads list by list, because each page over several lists would sort all
 * their entries again. `isWanted` stops loading further pages if a newer request has started.
 */
export async function loadAllListEntries(sources: EntrySource[], loadPage: LoadPage, isWanted: () => boolean) {
  const limit = readsFewValues(sources) ? EXCERPT_PAGE_SIZE : PAGE_SIZE;
  const firstPage = sources.length > 0 ? await loadPage(sources, { skip: 0, limit }) : [];
  if (firstPage.length < limit) return firstPage;

  async function loadList(source: EntrySource) {
    const pages = sources.length === 1 ? [firstPage] : [];
    while (isWanted() && (pages.at(-1)?.length ?? limit) === limit)
      pages.push(await loadPage([source], { skip: pages.length * limit, limit }));
    return pages.flat();
  }
  return uniqBy((await Promise.all(sources.map(loadList))).flat(), 'uuid');
}

export function followAllEntries(
  screen: Screen,
  sources$: ReadOnlyObservableValue<EntrySource[] | null>,
  elementsByListId$: ReadOnlyObservableValue<ElementsByListId | null>,
) {
  const { $injector, $scope } = screen;
  const TavrinStore = $injector.get('TavrinStore');
  /** Undefined until the entries have been loaded. */
  const listEntries$ = ObservableValue<ListEntry[]>();
  const hasFailed$ = ObservableValue(false);
  let sorted: Placed[] = [];
  /** Changes made while pages are loading, which the pages may not include. Null stands for a removed entry. */
  let changedSinceRequest: Map<Uuid, ListEntry | null> | null = null;
  let latestRequest = 0;

  function publish(changes: ReadonlyMap<Uuid, ListEntry | null>) {
    const incoming = [...changes.values()].filter((entry) => entry !== null).map(place);
    sorted = [...sorted.filter(({ entry }) => !changes.has(entry.uuid)), ...incoming].sort(compare);
    inDigest($scope, () => listEntries$.setValue(sorted.map(({ entry }) => entry)));
  }
  const loadPage: LoadPage = async (sources, page) => {
    const entries = TavrinStore.globalEntries();
    if (!readsFewValues(sources)) return (await entries.load({ sources, ...page })).listEntries;
    return toExcerpts((await entries.loadColumns({ sources, ...page })).columns);
  };

  async function reload() {
    const sources = sources$.getValue();
    if (!sources) return;
    const request = ++latestRequest;
    const changes = new Map<Uuid, ListEntry | null>();
    changedSinceRequest = changes;
    try {
      const loaded = await loadAllListEntries(sources, loadPage, () => request === latestRequest);
      if (request !== latestRequest) return;
      sorted = loaded.map(place);
    } catch (error) {
      if (request !== latestRequest) return;
      console.error('The entries of the view could not be loaded.', error);
      changedSinceRequest = null;
      return hasFailed$.setValue(true);
    }
    changedSinceRequest = null;
    hasFailed$.setValue(false);
    publish(changes);
  }
  const reloadSoon = debounce(() => void reload(), RELOAD_DELAY);

  const passesFilter = makeFilterTest($injector, ({ listId }) => elementsByListId$.getValue()?.[listId] ?? []);
  /** A list to which the filter cannot be applied is no source, and shows no entries. */
  function isShown(entry: ListEntry) {
    const source = sources$.getValue()?.find(({ listId }) => listId === entry.listId);
    return source !== undefined && !entry.deprecated_at && passesFilter(entry, source.filter ?? {});
  }

  const onEvent = (kind: 'added' | 'changed' | 'removed' | 'deleted') =>
    $injector.get('$rootScope').$on(`tavrin-collection-listentries-${kind}`, (_event, entries: ListEntry[]) => {
      const isGone = kind === 'removed' || kind === 'deleted';
      const changes = entries.map((entry) => [entry.uuid, !isGone && isShown(entry) ? entry : null] as const);
      for (const [uuid, entry] of changes) changedSinceRequest?.set(uuid, entry);
      if (listEntries$.getValue()) publish(new Map(changes));
    });

  // Changes to very many entries arrive as a single request to reload.
  let subscriptions: (() => void)[] = [];
  const unsubscribe = () => {
    for (const stop of subscriptions) stop();
  };

  holdUserEntriesRoom(screen);
  onScopeEnd(
    $scope,
    ...(['added', 'changed', 'removed', 'deleted'] as const).map(onEvent),
    sources$.stream((sources) => {
      unsubscribe();
      subscriptions = (sources ?? []).map(({ listId }) => TavrinStore.entries({ listId }).onReloadNeeded(reloadSoon));
      if (latestRequest === 0) void reload();
      else reloadSoon();
    }),
    onNewDay(() => {
      if (sources$.getValue()?.some(({ filter }) => dependsOnDay(getAllFilterTerms(filter)))) reloadSoon();
    }),
    unsubscribe,
    reloadSoon.cancel,
    () => latestRequest++,
  );
  return { listEntries$: listEntries$.readOnly(), hasFailed$: hasFailed$.readOnly(), reload };
}
