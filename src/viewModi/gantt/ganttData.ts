/** The state of one timeline: settings, fields, entries and the rows made of them. */
import { debounce, isEqual, union, without } from 'lodash-es';
import { ObservableValue } from '../../binding/observableValue';
import { computed, followResource, onScopeEnd } from '../../binding/screen';
import type { ListFilter } from '../../collection/contracts';
import type { Injector } from '../../framework/injectables';
import type { CurrentUser, FilterTree, List, ListElement, ListEntry, OrderTerm, TableAggregations, Uuid } from '../../shared/records';
import type { Permission } from '../../shared/roles';
import { getEntryValue } from '../../shared/utils/entryValue';
import { isFilterEmpty, makeFilterTreeBuilder } from '../../shared/utils/filterTrees';
import { makeValueSharing } from '../../shared/utils/shareValues';
import { getListEntrySortingHandler, sortListEntries } from '../../shared/workerUtils/sorting';
import type { EntryChanges } from '../../shell/contracts';
import type { ViewModel } from '../../workspaces/contracts';
import type { Unit } from '../timeAxis/days';

export interface GanttBindings {
  list: List;
  listElements: ListElement[];
  view: ViewModel;
  filter?: ListFilter | null;
}

export type ElementSetting = `${'date' | 'secondaryDate' | 'subentries' | 'assignments' | 'workload'}ElementShortId`;

interface GanttViewSettings extends Partial<Record<ElementSetting, string | null>> {
  unit?: Unit;
  zoomFactor?: number;
  orderBy?: OrderTerm | OrderTerm[] | null;
  showCriticalPaths?: boolean;
  showResourcePlanning?: boolean;
  excludeSaturdays?: boolean;
  excludeSundays?: boolean;
  maxWorkloadPerDayAndUser?: number;
}

export interface GanttContext extends GanttBindings {
  $injector: Injector;
  scope: angular.IScope;
}

const PAGE_SIZE = 500;
export const distinct = { distinctUntilChanged: true };

export function makeGanttFields({ $injector, scope, list, view, listElements }: GanttContext) {
  const TavrinStore = $injector.get('TavrinStore');
  const elementcategories = Object.values(TavrinStore.getEcMap());
  const list$ = followResource(scope, TavrinStore.list({ id: list.id }), list);
  const listElements$ = followResource(scope, TavrinStore.elements({ listId: list.id }), listElements, ({ elements }) => elements);
  const getCategoryName = (element: ListElement) => TavrinStore.getEcMap()[element.elementcategory]?.name;

  const readSettings = (): GanttViewSettings => ({
    ...$injector.get('appConfig').getInContext('getListViewSettings', { view, list, listElements: listElements$.getValue() }),
  });
  const view$ = ObservableValue<ViewModel>(view);
  onScopeEnd(
    scope,
    view.onChange(() => view$.setValue(view)),
  );
  const viewSettings$ = computed(scope, [view$], readSettings);

  const findElement = (category: string, setting?: ElementSetting, { isOptional = false } = {}) =>
    computed(
      scope,
      [listElements$, viewSettings$],
      (elements, settings): ListElement | undefined => {
        const candidates = elements.filter((element) => getCategoryName(element) === category);
        return candidates.find(({ shortId }) => setting && shortId === settings[setting]) ?? (isOptional ? undefined : candidates[0]);
      },
      distinct,
    );

  const visibleListElements$ = ObservableValue.withOptions<ListElement[]>([], distinct);
  let isReadingColumns = false;
  function updateColumns() {
    // Reading stores a configuration for each field that has none, which the view reports as a change.
    if (isReadingColumns || $injector.get('$rootScope').isOnMobilePhone) return;
    isReadingColumns = true;
    const columns = $injector.get('listUserConfigFilter')(view, listElements$.getValue());
    isReadingColumns = false;
    visibleListElements$.setValue(columns);
  }
  onScopeEnd(scope, ObservableValue.stream([listElements$, view$], updateColumns));

  const followPermission = (permission: Permission) =>
    (scope as angular.IRootScopeService).setupObservableValue<boolean>(
      TavrinStore.currentUser().setupObservablePermissions({ listId: list.id, workspaceId: list.workspaceId, permissions: [permission] }),
    );

  /** The store reports a failed save. */
  const saveView = () => void view.save().catch(() => {});

  return {
    list$,
    listElements$,
    elementcategories,
    view$,
    viewSettings$,
    visibleListElements$,
    subentriesElement$: findElement('Subentries', 'subentriesElementShortId'),
    dateElement$: findElement('Date', 'dateElementShortId'),
    secondaryDateElement$: findElement('Date', 'secondaryDateElementShortId', { isOptional: true }),
    assignmentsElement$: findElement('Persons', 'assignmentsElementShortId'),
    workloadElement$: findElement('Number', 'workloadElementShortId', { isOptional: true }),
    dependenciesElement$: findElement('Dependencies'),
    taskData$: computed(
      scope,
      [list$, listElements$],
      (list, listElements) => $injector.get('utils').getTaskData({ list, listElements, elementcategories }),
      distinct,
    ),
    canCreateListEntries$: followPermission('createListEntries'),
    canUpdateListEntries$: followPermission('updateListEntries'),
    canUpdateListViews$: followPermission('updateListViews'),
    getCategoryName,
    getFilterBuilder: () => makeFilterTreeBuilder({ listElements: listElements$.getValue(), elementcategories }),
    saveView,
    saveSettings(settings: GanttViewSettings) {
      view.extendSettings(settings);
      saveView();
    },
  };
}
export type GanttFields = ReturnType<typeof makeGanttFields>;

/** Keeps the order of the entries, which is mostly that of the rows already. */
function mergeEntryChanges(entries: readonly ListEntry[], changes: readonly EntryChanges[], tree: ListElement | undefined) {
  const byUuid = new Map(entries.map((entry) => [entry.uuid, entry]));
  for (const { added, changed, removed, deleted } of changes) {
    for (const entry of [...(changed ?? []), ...(added ?? [])]) byUuid.set(entry.uuid, entry);
    for (const { uuid } of [...(removed ?? []), ...(deleted ?? [])]) byUuid.delete(uuid);
  }
  return [...byUuid.values()].filter((entry) => !entry.deprecated_at && getEntryValue(entry, tree, 'connected'));
}

/** Loads every connected entry, and keeps them up to date. */
function followConnectedEntries({ $injector, scope, list }: GanttContext, { subentriesElement$, getFilterBuilder }: GanttFields) {
  const model = $injector.get('TavrinStore').entries({ listId: list.id });
  const loadedListEntries$ = ObservableValue<ListEntry[]>([]);
  const loadState$ = ObservableValue<'loading' | 'loaded' | 'failed'>('loading');
  /** What changes while pages load may be newer than they are. */
  let changesDuringLoad: EntryChanges[] = [];
  let latestLoad = 0;

  async function reload() {
    const tree = subentriesElement$.getValue();
    if (!tree) return;
    const load = ++latestLoad;
    const builder = getFilterBuilder();
    const filter = builder.filterTree({ terms: [builder.subentryTerm({ elementId: tree.id, connected: true })] });
    const orderBy: OrderTerm[] = [
      { elementId: tree.id, direction: 'asc' },
      { column: 'id', direction: 'asc' },
    ];
    const entries: ListEntry[] = [];
    const shareValues = makeValueSharing();
    changesDuringLoad = [];
    loadState$.setValue('loading');
    try {
      for (let skip = 0; entries.length === skip; skip += PAGE_SIZE) {
        entries.push(...shareValues(await model.load({ filter, orderBy, skip, limit: PAGE_SIZE, loadFromCache: false })));
        if (load !== latestLoad) return;
        // The top of a long tree shows while the rest loads.
        const isFirstOfMany = entries.length === PAGE_SIZE && loadedListEntries$.getValue().length === 0;
        if (isFirstOfMany) loadedListEntries$.setValue(mergeEntryChanges(entries, changesDuringLoad, tree));
      }
    } catch (error) {
      console.warn('The timeline could not be loaded.', error);
      if (load === latestLoad) loadState$.setValue('failed');
      return;
    }
    loadedListEntries$.setValue(mergeEntryChanges(entries, changesDuringLoad.splice(0), tree));
    loadState$.setValue('loaded');
  }

  onScopeEnd(
    scope,
    model.subscribe((changes) => {
      if (loadState$.getValue() === 'loading') changesDuringLoad.push(changes);
      if (loadState$.getValue() !== 'loaded' && loadedListEntries$.getValue().length === 0) return;
      loadedListEntries$.setValue(mergeEntryChanges(loadedListEntries$.getValue(), [changes], subentriesElement$.getValue()));
    }),
    model.onReloadNeeded(() => void reload()),
    computed(scope, [subentriesElement$], (tree) => tree?.uuid, distinct).stream(() => void reload()),
    () => latestLoad++,
  );
  return { loadedListEntries$, loadState$, reload };
}

export function makeGanttRows(context: GanttContext, fields: GanttFields) {
  const { $injector, scope, list } = context;
  const { subentriesElement$, listElements$, elementcategories } = fields;
  const [TavrinStore, CollectionService] = [$injector.get('TavrinStore'), $injector.get('CollectionService')];
  const model = TavrinStore.entries({ listId: list.id });
  const connected = followConnectedEntries(context, fields);
  const { loadedListEntries$ } = connected;

  const selectedFilterTree$ = ObservableValue.withOptions<FilterTree>(context.filter?.buildFilterCriteria() ?? {}, distinct);
  const currentUser$ = ObservableValue.fromPromise<CurrentUser>(TavrinStore.currentUser().load());
  const collapsedEntryUuids$ = (scope as angular.IRootScopeService).PersistedObservableValue<Uuid[]>({
    key: `tavrin-collapsed-entry-uuids--list-${list.id}`,
    value: [],
  });
  const collapsed$ = computed(scope, [collapsedEntryUuids$], (uuids) => new Set(uuids));

  const orderBy$ = computed(
    scope,
    [fields.viewSettings$, subentriesElement$, listElements$],
    ({ orderBy }, tree, elements): OrderTerm[] => {
      const terms = [orderBy ?? []].flat().filter(({ elementId }) => !elementId || elements.some(({ id }) => id === elementId));
      if (terms.length === 0) terms.push({ ...(tree ? { elementId: tree.id } : { column: 'sortOrder' }), direction: 'asc' });
      return terms.some(({ column }) => column === 'id') ? terms : [...terms, { column: 'id', direction: 'asc' }];
    },
    distinct,
  );
  const isOrderedBySubentriesAscending$ = computed(
    scope,
    [orderBy$, subentriesElement$, fields.visibleListElements$],
    ([first], tree, columns) => isEqual(first, { elementId: tree?.id, direction: 'asc' }) && columns.some(({ isPrimary }) => isPrimary),
  );

  const listEntries$ = computed(
    scope,
    [loadedListEntries$, collapsed$, subentriesElement$, selectedFilterTree$, orderBy$, listElements$, currentUser$],
    (loaded, collapsed, tree, filter, orderBy, listElements, currentUser): ListEntry[] => {
      const open = loaded.filter((entry) => !getEntryValue(entry, tree, 'parents')?.some((uuid) => collapsed.has(uuid)));
      const matching = isFilterEmpty(filter)
        ? open
        : model.applyFilterSync({ listEntries: open, filter, listElements, elementcategories, currentUser });
      return sortListEntries(matching, getListEntrySortingHandler({ orderBy, listElements, elementcategories }));
    },
  );
  /** The header is row 0. */
  const rowIndices$ = computed(scope, [listEntries$], (entries) => new Map(entries.map(({ uuid }, index) => [uuid, index + 1])));

  let latestCount = 0;
  async function count() {
    const request = ++latestCount;
    try {
      const { total, filteredTotal } = await model.count({ filter: selectedFilterTree$.getValue() });
      if (request !== latestCount) return;
      CollectionService.setEntriesCount(total);
      CollectionService.setFilteredEntriesCount(filteredTotal);
    } catch (error) {
      console.warn('The entries could not be counted.', error);
    }
    if (request === latestCount) CollectionService.setCollectionLoadingTo(false);
  }
  const countSoon = debounce(() => void count(), 500);
  CollectionService.setCollectionLoadingTo(true);
  void count();

  onScopeEnd(
    scope,
    CollectionService.onSelectedFilterChanged((selected) => selectedFilterTree$.setValue(selected?.buildFilterCriteria() ?? {})),
    listEntries$.stream((entries) => CollectionService.setVisibleEntries(entries)),
    selectedFilterTree$.onChange(countSoon),
    model.subscribe(({ added, removed }) => (added?.length || removed?.length) && countSoon()),
    countSoon.cancel,
    () => latestCount++,
  );

  const hasChildren = (entry: ListEntry) => Boolean(getEntryValue(entry, subentriesElement$.getValue(), 'references')?.length);
  function collapseInTreeOrder(uuids: Uuid[]) {
    collapsedEntryUuids$.setValue(uuids);
    if (isOrderedBySubentriesAscending$.getValue()) return;
    fields.saveSettings({ orderBy: [{ elementId: subentriesElement$.getValue()?.id, direction: 'asc' }] });
  }

  return {
    ...connected,
    selectedFilterTree$,
    collapsed$,
    orderBy$,
    isOrderedBySubentriesAscending$,
    listEntries$,
    rowIndices$,
    hasChildren,
    findRow: (uuid: Uuid | null | undefined): ListEntry | undefined =>
      listEntries$.getValue()[(rowIndices$.getValue().get(uuid ?? '') ?? 0) - 1],
    isListEntryCollapsed: (uuid: Uuid) => collapsed$.getValue().has(uuid),
    collapseListEntry: (uuid: Uuid) => collapsedEntryUuids$.setValue(union(collapsedEntryUuids$.getValue(), [uuid])),
    openCollapsedListEntry: (uuid: Uuid) => collapsedEntryUuids$.setValue(without(collapsedEntryUuids$.getValue(), uuid)),
    openAllEntries: () => collapseInTreeOrder([]),
    collapseAllEntries: () =>
      collapseInTreeOrder(
        loadedListEntries$
          .getValue()
          .filter(hasChildren)
          .map(({ uuid }) => uuid),
      ),
    /** Ascending, then descending, then as a tree. */
    orderByListElement({ id }: ListElement) {
      const [first] = orderBy$.getValue();
      const direction = first.elementId === id ? first.direction : undefined;
      fields.saveSettings({ orderBy: direction === 'desc' ? null : [{ elementId: id, direction: direction ? 'desc' : 'asc' }] });
    },
    /** Resolves with the updated entry. The store reports a failure and takes the change back. */
    updateEntry: ({ uuid }: ListEntry, values: Partial<ListEntry>): PromiseLike<ListEntry | undefined> =>
      TavrinStore.dispatch(TavrinStore.entry({ listId: list.id, uuid }).update(values)).catch(() => undefined),
  };
}
export type GanttRows = ReturnType<typeof makeGanttRows>;

export function followAggregations({ $injector, scope, list, view }: GanttContext, fields: GanttFields, rows: GanttRows) {
  const aggregations$ = ObservableValue<Partial<TableAggregations>>({});
  let latestRequest = 0;

  async function load() {
    const request = ++latestRequest;
    const [tree, baseTree] = [fields.subentriesElement$.getValue(), rows.selectedFilterTree$.getValue()];
    if (!tree || rows.loadedListEntries$.getValue().length === 0) return aggregations$.setValue({});
    const builder = fields.getFilterBuilder();
    const terms = [builder.subentryTerm({ elementId: tree.id, connected: true })];
    const choices = fields.listElements$.getValue().map(({ uuid }) => [uuid, view.getSettings()[uuid]?.aggregationId]);
    try {
      const response = await $injector
        .get('TavrinStore')
        .entries({ listId: list.id })
        .loadAggregationsForTableView({
          loadFromCache: true,
          filter: isFilterEmpty(baseTree) ? {} : builder.filterTree({ terms, baseTree }),
          aggregate: Object.fromEntries(choices.filter(([, aggregationId]) => aggregationId !== undefined)),
        });
      if (request === latestRequest) aggregations$.setValue(response);
    } catch (error) {
      // The figures stay until the next change.
      console.info(error);
    }
  }

  const loadSoon = debounce(() => void load(), 500);
  if ($injector.get('$rootScope').isOnMobilePhone) return aggregations$;
  onScopeEnd(
    scope,
    ObservableValue.onChange([rows.selectedFilterTree$, fields.listElements$, fields.view$, rows.loadedListEntries$], loadSoon),
    ObservableValue.when(
      rows.loadedListEntries$,
      ({ length }) => length > 0,
      () => void load(),
    ),
    loadSoon.cancel,
    () => latestRequest++,
  );
  return aggregations$;
}
