/*
 * Computes the settings of the row for adding entries, and the workspaces offered in it. The
 * host's config is merged over defaults made here, and the result is null as long as the row must
 * not appear. The workspaces are derived from that merged config, the sources of the view and the
 * live cache. The default functions are returned too, so that callers can also use them directly.
 */
import type { ReadOnlyObservableValue } from '../../binding/contracts';
import { ObservableValue } from '../../binding/observableValue';
import { computed } from '../../binding/screen';
import type { Injector } from '../../framework/injectables';
import type { FilterTree, List, ListElement, WorkspaceWithLists } from '../../shared/records';
import { validateParameters } from '../../shared/utils/validateParameters';
import type { AddItemControlConfig } from '../contracts';
import type { Source } from './sources';

const prototypeParameters = { list: { type: 'object' }, text: { type: 'string' }, indexInBuffer: { type: 'number' } } as const;

/**
 * Keyed by list id. Readers have to expect null for the whole record as well as a list that is not
 * in it.
 */
type PerList<Value> = ReadOnlyObservableValue<Record<number, Value> | null>;

interface Options {
  scope: angular.IScope;
  $injector: Injector;
  /** Settings of the host. Without them there is no row for adding entries. */
  config$?: ReadOnlyObservableValue<Partial<AddItemControlConfig> | null | undefined>;
  lists$: ReadOnlyObservableValue<List[]>;
  listsById$: ReadOnlyObservableValue<Record<number, List>>;
  listElementsPerList$: PerList<ListElement[]>;
  createPermissions$: PerList<boolean>;
  initialLoadInProgress$: ReadOnlyObservableValue<boolean>;
  sources$: ReadOnlyObservableValue<Source[]>;
  getFilter(parameters: { list: List; listElements: ListElement[] }): FilterTree;
}

/** Decides for which lists the row for adding entries is shown, and how new entries get values that match the filter. */
export function makeAddLineConfig(options: Options) {
  const { scope, $injector, config$, lists$, listsById$, listElementsPerList$, createPermissions$ } = options;
  const { initialLoadInProgress$, sources$, getFilter } = options;
  const liveCache = $injector.get('WorkspacesAndListsLiveCache');

  // Elements that the view already has are used first; the store is asked only if the list has
  // none there.
  const elementsOf = async ({ id: listId }: List) =>
    listElementsPerList$.getValue()?.[listId] ?? $injector.get('TavrinStore').elements({ listId }).load();

  async function defaultCreateListEntryPrototype(parameters: { list: List; text: string; indexInBuffer: number }) {
    const { list, text } = validateParameters(parameters, prototypeParameters);
    return $injector.get('CollectionService').getListEntryUpdateOrCreateParams({ text, list, listElements: await elementsOf(list) });
  }
  // A source for the list brings its own filter, which is returned directly. For another list the
  // filter is built from its elements, which may have to be loaded, so the result is a promise.
  // Callers have to cope with both.
  function defaultGetFilter({ list }: { list: List }) {
    const source = sources$.getValue().find(({ listId }) => listId === list.id);
    return source ? source.filter : elementsOf(list).then((listElements) => getFilter({ list, listElements }));
  }
  const addItemControlConfig$: ReadOnlyObservableValue<AddItemControlConfig | null> = computed(
    scope,
    [config$, createPermissions$, initialLoadInProgress$],
    (config: AddItemControlConfig | null | undefined, permissions, isLoading) => {
      // Without a permission record there is no row. An empty record allows it, and otherwise one
      // permitted list is enough: { 1: false, 2: true } shows the row, { 1: false } does not.
      const allowed = Object.values(permissions ?? {});
      const mayCreate = permissions && (allowed.length === 0 || allowed.includes(true));
      if (!mayCreate || !config || isLoading) return null;
      // The first list found wins: the first of the host's recent lists, the list of the first
      // source, the first list of the view, and last the first list of a workspace that has any.
      const initialList =
        config.getRecentLists?.({ listsById: listsById$.getValue() }).at(0) ??
        listsById$.getValue()[sources$.getValue()[0]?.listId] ??
        lists$.getValue()[0] ??
        liveCache.workspaces$.getValue().find(({ lists }) => lists.length > 0)?.lists[0];
      // new users have no list yet
      if (!config.initialList && !initialList) return null;
      // The host's config is spread last, so each key it contains replaces the default above it,
      // including initialList and getFilter.
      return {
        initialList,
        createListEntryPrototype: defaultCreateListEntryPrototype,
        getFilter: defaultGetFilter,
        getRecentLists: () => [],
        onListSelected() {},
        showListSelection: true,
        ...config,
      };
    },
  );
  const workspacesForAddItemControl$ = computed(
    scope,
    [addItemControlConfig$, sources$, liveCache.allWorkspaces$],
    (config, sources, workspaces) => {
      // Workspaces from the host are used without filtering them by source, whether they come as
      // an observable or as a plain value.
      const given = config?.workspaces;
      if (given) return ObservableValue.isObservable(given) ? given.getValue() : given;
      const ids = new Set(sources.map(({ listId }) => listId));
      // Only lists that are a source of the view remain, in a copy of the workspace, so the cached
      // object keeps its full list. With sources for lists 1 and 2, a workspace with lists 1 and 3
      // keeps list 1, while one with only list 3 yields an empty array, which flatMap drops.
      return workspaces.flatMap((workspace: WorkspaceWithLists) => {
        const lists = workspace.lists.filter(({ id }) => ids.has(id));
        return lists.length > 0 ? { ...workspace, lists } : [];
      });
    },
  );

  return { addItemControlConfig$, workspacesForAddItemControl$, defaultCreateListEntryPrototype, defaultGetFilter };
}
