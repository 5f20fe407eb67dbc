/** All entries of a view's lists, loaded in pages and kept current. */
import { debounce, sortBy } from 'lodash-es';
import type { ReadOnlyObservableValue } from '../../binding/contracts';
import { inDigest } from '../../binding/digest';
import { ObservableValue } from '../../binding/observableValue';
import { computed, onScopeEnd } from '../../binding/screen';
import type { EntrySource, FilterTree, List, ListElement, ListEntry, Uuid } from '../../shared/records';
import { isFilterEmpty } from '../../shared/utils/filterTrees';
import { holdUserEntriesRoom, type ListWithElements, type Screen, type UserViewFrame } from '../userViewShared/userViewFrame';

const PAGE_SIZE = 1000;
const RELOAD_DELAY = 300;

export type ElementsByListId = Readonly<Record<number, ListElement[] | undefined>>;

/** A list that cannot serve its filter is left out. */
export function buildSources(
  lists: readonly List[],
  elementsByListId: ElementsByListId,
  getFilter: (list: ListWithElements) => FilterTree,
) {
  return lists.flatMap((list): EntrySource[] => {
    const listElements = elementsByListId[list.id];
    if (!listElements) return [];
    try {
      const filter = getFilter({ list, listElements });
      return [{ listId: list.id, orderBy: [{ column: 'uuid', direction: 'asc' }], filter: isFilterEmpty(filter) ? {} : filter }];
    } catch {
      return []; // it lacks a field or a category that the filter names
    }
  });
}

/** The view's lists with its filter. Null until the fields are known. */
export function followViewSources(
  $scope: angular.IScope,
  frame: UserViewFrame,
  elementsByListId$: ReadOnlyObservableValue<ElementsByListId | null>,
) {
  return computed(
    $scope,
    [frame.lists$, elementsByListId$, frame.virtualElements$, frame.filterLogic.debouncedVirtualFilterTree$],
    (lists, elementsByListId, virtualElements) =>
      elementsByListId && virtualElements ? buildSources(lists, elementsByListId, frame.concretizeFilter) : null,
  );
}

const getPosition = ({ sortOrder }: ListEntry) => {
  const position = Number.parseFloat(String(sortOrder));
  return Number.isNaN(position) ? Number.POSITIVE_INFINITY : position;
};

/** Live changes are not tested against the sources' filters: an entry that no longer matches leaves with the next reload. */
export function followAllEntries(screen: Screen, sources$: ReadOnlyObservableValue<EntrySource[] | null>) {
  const { $injector, $scope } = screen;
  const TavrinStore = $injector.get('TavrinStore');
  /** Undefined until the first load has succeeded. */
  const listEntries$ = ObservableValue<ListEntry[]>();
  const hasFailed$ = ObservableValue(false);
  let byUuid = new Map<Uuid, ListEntry>();
  /** What changed while pages were read may be missing from them. Null stands for a removed entry. */
  let changedSinceRequest: Map<Uuid, ListEntry | null> | null = null;
  let latestRequest = 0;

  function publish(changes: Iterable<readonly [Uuid, ListEntry | null]>) {
    for (const [uuid, entry] of changes) {
      if (entry) byUuid.set(uuid, entry);
      else byUuid.delete(uuid);
    }
    inDigest($scope, () => listEntries$.setValue(sortBy([...byUuid.values()], getPosition, 'uuid')));
  }

  async function reload() {
    const sources = sources$.getValue();
    if (!sources) return;
    const request = ++latestRequest;
    const changes = new Map<Uuid, ListEntry | null>();
    changedSinceRequest = changes;
    const loaded = new Map<Uuid, ListEntry>();
    try {
      for (let skip = 0, hasMore = sources.length > 0; hasMore; skip += PAGE_SIZE) {
        const { listEntries } = await TavrinStore.globalEntries().load({ sources, skip, limit: PAGE_SIZE });
        if (request !== latestRequest) return;
        for (const entry of listEntries) loaded.set(entry.uuid, entry);
        hasMore = listEntries.length === PAGE_SIZE;
      }
    } catch (error) {
      if (request !== latestRequest) return;
      console.error('The entries of the view could not be loaded.', error);
      changedSinceRequest = null;
      return hasFailed$.setValue(true);
    }
    byUuid = loaded;
    changedSinceRequest = null;
    hasFailed$.setValue(false);
    publish(changes);
  }
  const reloadSoon = debounce(() => void reload(), RELOAD_DELAY);

  const onEvent = (kind: 'added' | 'changed' | 'removed' | 'deleted') =>
    $injector.get('$rootScope').$on(`tavrin-collection-listentries-${kind}`, (_event, entries: ListEntry[]) => {
      const isGone = kind === 'removed' || kind === 'deleted';
      const changes = entries.map((entry) => [entry.uuid, isGone || entry.deprecated_at ? null : entry] as const);
      for (const [uuid, entry] of changes) changedSinceRequest?.set(uuid, entry);
      if (listEntries$.getValue()) publish(changes);
    });

  // Changes of very many entries come as one request to reload.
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
    unsubscribe,
    reloadSoon.cancel,
    () => latestRequest++,
  );
  return { listEntries$: listEntries$.readOnly(), hasFailed$: hasFailed$.readOnly(), reload };
}
