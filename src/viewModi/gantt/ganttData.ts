/*
 * Turns the bindings of a timeline into observable values that are followed until the scope ends.
 * The fields come first, then the rows, which combine entries, collapsed uuids, filter and order,
 * and last the aggregations, which need both earlier results. User actions do not change the rows
 * directly: they write to the view settings, the persisted uuids or the store, and the rows are
 * computed again from there. Counts and aggregations are requested separately, and a numbered
 * request keeps a late answer from replacing a newer one.
 */
import { followRight } from '../../binding/followRight';
/** Manages the state of a timeline: its settings, fields, entries and rows. */

import { debounce, isEqual, union, without } from 'lodash-es';
import { ObservableValue } from '../../binding/observableValue';
import { computed, followChanges, followResource, onScopeEnd } from '../../binding/screen';
import type { ListFilter } from '../../collection/contracts';
import type { Injector } from '../../framework/injectables';
import type { FilterTree, List, ListElement, ListEntry, OrderTerm, TableAggregations, Uuid } from '../../shared/records';
import { getElementCategoryName } from '../../shared/utils/elementCategoryName';
import { getEntryValue } from '../../shared/utils/entries/entryValue';
import { getListEntrySortingHandler, sortListEntries } from '../../shared/utils/entries/sorting';
import { isFilterEmpty, makeFilterTreeBuilder } from '../../shared/utils/filters/filterTrees';
import { readElementConfig } from '../../shared/utils/views/elementConfig';
import type { SaveOptions, ViewModel } from '../../workspaces/contracts';
import { followCursorRow } from '../entryData/cursorRow';
import type { TimeAxisSettings } from '../timeAxis/endlessAxis';
import type { WorkloadRules } from '../timeAxis/workload';
import { followConnectedEntries } from './connectedEntries';
import type { Slot } from './entryTable';

export interface GanttBindings {
  list: List;
  listElements: ListElement[];
  view: ViewModel;
  filter?: ListFilter | null;
}

/**
 * Names of the settings that hold the shortId of a chosen field, for example dateElementShortId.
 */
export type ElementSetting = `${'date' | 'secondaryDate' | 'subentries' | 'assignments' | 'workload'}ElementShortId`;

interface GanttViewSettings extends TimeAxisSettings, Partial<Record<ElementSetting, string | null>> {
  orderBy?: OrderTerm | OrderTerm[] | null;
  showCriticalPaths?: boolean;
  showResourcePlanning?: boolean;
  /**
   * Where they are undefined, this setting and the next two count as true, true and 8. The
   * defaults are filled in by workloadRules$, not here.
   */
  excludeSaturdays?: boolean;
  excludeSundays?: boolean;
  maxWorkloadPerDayAndUser?: number;
}

export interface GanttContext extends GanttBindings {
  $injector: Injector;
  scope: angular.IScope;
}

export const distinct = { distinctUntilChanged: true };

export function makeGanttFields({ $injector, scope, list, view, listElements }: GanttContext) {
  const TavrinStore = $injector.get('TavrinStore');
  const elementcategories = Object.values(TavrinStore.getEcMap());
  const list$ = followResource(scope, TavrinStore.list({ id: list.id }), list);
  const listElements$ = followResource(scope, TavrinStore.elements({ listId: list.id }), listElements, ({ elements }) => elements);
  const getCategoryName = (element: ListElement) => getElementCategoryName(element, TavrinStore.getEcMap());

  const readSettings = (): GanttViewSettings => ({
    ...$injector.get('appConfig').getInContext('getListViewSettings', { view, list, listElements: listElements$.getValue() }),
  });
  // The value is the same view object after each change, so comparing references cannot show that
  // something in it has changed.
  const view$ = followChanges<ViewModel>(scope, view, () => view);
  const viewSettings$ = computed(scope, [view$], readSettings);

  // Follows the field that a setting names and falls back to the first field of the category,
  // unless the field is optional. With two Date fields and no settings, dateElement$ holds the
  // first one, while secondaryDateElement$ stays undefined until a setting names a field. A
  // setting that names a removed field is treated like a missing one.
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

  // Stays empty while isOnMobilePhone is set, because updateColumns then returns early. As a
  // result isOrderedBySubentriesAscending$ is false there too, since it looks for a primary column
  // in this list.
  const visibleListElements$ = ObservableValue.withOptions<ListElement[]>([], distinct);
  let isReadingColumns = false;
  function updateColumns() {
    // Reading stores a configuration for each field without one, which the view would report as a change.
    if (isReadingColumns || $injector.get('$rootScope').isOnMobilePhone) return;
    isReadingColumns = true;
    const columns = $injector.get('listUserConfigFilter')(view, listElements$.getValue());
    isReadingColumns = false;
    visibleListElements$.setValue(columns);
  }
  onScopeEnd(scope, ObservableValue.stream([listElements$, view$], updateColumns));

  /** The store reports a failed save. */
  const saveView = (options?: SaveOptions) => void view.save(options).catch(() => {});

  const { isOnMobilePhone } = $injector.get('$rootScope');
  return {
    list$,
    listElements$,
    elementcategories,
    view$,
    viewSettings$,
    showResourcePlanning$: computed(scope, [viewSettings$], (settings) => !isOnMobilePhone && Boolean(settings.showResourcePlanning)),
    workloadRules$: computed(
      scope,
      [viewSettings$],
      ({ excludeSaturdays = true, excludeSundays = true, maxWorkloadPerDayAndUser = 8 }): WorkloadRules => ({
        excludeSaturdays,
        excludeSundays,
        maxWorkloadPerDayAndUser,
      }),
      distinct,
    ),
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
    canCreateListEntries$: followRight(scope, TavrinStore, list, 'createListEntries'),
    canUpdateListEntries$: followRight(scope, TavrinStore, list, 'updateListEntries'),
    canUpdateListViews$: followRight(scope, TavrinStore, list, 'updateListViews'),
    getCategoryName,
    // Makes a new builder on each call, so that its terms are based on the current fields. Do not
    // keep one across a change of the fields.
    getFilterBuilder: () => makeFilterTreeBuilder({ listElements: listElements$.getValue(), elementcategories }),
    saveView,
    // The settings are extended before the save starts, so the save includes them. Callers get no
    // promise and cannot tell whether it succeeded.
    saveSettings(settings: GanttViewSettings, options?: SaveOptions) {
      view.extendSettings<GanttViewSettings>(settings);
      saveView(options);
    },
  };
}
export type GanttFields = ReturnType<typeof makeGanttFields>;

/** Lets the page keep `get` after the view has ended, without keeping the view in memory. */
function makeEnding(read: () => ListEntry[]) {
  let current: typeof read | undefined = read;
  return {
    // Once end has been called, this returns an empty array. Clearing the variable also releases
    // everything that the read function closes over.
    get: () => current?.() ?? [],
    end: () => {
      current = undefined;
    },
  };
}

/**
 * Entries are addressed by slot, a number that entries$ assigns, and rows by an index that starts
 * at 1. Filtering and sorting need loaded records, whereas plain tree order works on slots alone,
 * which is why a long list can be shown before its records have arrived.
 */
export function makeGanttRows(context: GanttContext, fields: GanttFields) {
  const { $injector, scope, list } = context;
  const { subentriesElement$, listElements$, elementcategories } = fields;
  const [TavrinStore, CollectionService] = [$injector.get('TavrinStore'), $injector.get('CollectionService')];
  const model = TavrinStore.entries({ listId: list.id });
  const connected = followConnectedEntries(context, fields);
  const { entries$ } = connected;

  const selectedFilterTree$ = ObservableValue.withOptions<FilterTree>(context.filter?.buildFilterCriteria() ?? {}, distinct);
  const { currentUser$ } = $injector.get('AuthenticationService');
  // The key contains the list and not the view, so timelines of the same list share their
  // collapsed entries.
  const collapsedEntryUuids$ = (scope as angular.IRootScopeService).PersistedObservableValue<Uuid[]>({
    key: `tavrin-collapsed-entry-uuids--list-${list.id}`,
    value: [],
  });
  const collapsed$ = computed(scope, [collapsedEntryUuids$], (uuids) => new Set(uuids));

  const orderBy$ = computed(
    scope,
    [fields.viewSettings$, subentriesElement$, listElements$],
    ({ orderBy }, tree, elements): OrderTerm[] => {
      // The setting may be one term, an array or null, and flat turns each of these into an array.
      // Terms for fields that no longer exist are dropped, while terms for columns have no
      // elementId and stay.
      const terms = [orderBy ?? []].flat().filter(({ elementId }) => !elementId || elements.some(({ id }) => id === elementId));
      // Without a usable term, the rows follow the subentries field, or the sortOrder column if
      // there is no such field. The list is therefore never empty, and others may read its first
      // term without a check.
      if (terms.length === 0) terms.push({ ...(tree ? { elementId: tree.id } : { column: 'sortOrder' }), direction: 'asc' });
      // The id decides between entries with equal values, so that their order is fixed. A null
      // setting with a subentries field 7 gives field 7 ascending, then id ascending.
      return terms.some(({ column }) => column === 'id') ? terms : [...terms, { column: 'id', direction: 'asc' }];
    },
    distinct,
  );
  // Only the first term counts, and it must have exactly these two keys. The fallback to sortOrder
  // has a column instead of an elementId, so a list without a subentries field is not in tree
  // order.
  const isInTreeOrder$ = computed(scope, [orderBy$, subentriesElement$], ([first], tree) =>
    isEqual(first, { elementId: tree?.id, direction: 'asc' }),
  );
  // Stricter than isInTreeOrder$: the primary column must be visible too.
  const isOrderedBySubentriesAscending$ = computed(
    scope,
    [isInTreeOrder$, fields.visibleListElements$],
    (isInTreeOrder, columns) => isInTreeOrder && columns.some(({ isPrimary }) => isPrimary),
  );
  /** True if rows or bars depend on values of entries out of view. */
  const needsAllRecords$ = computed(
    scope,
    [selectedFilterTree$, isInTreeOrder$, fields.showResourcePlanning$],
    (filter, isInTreeOrder, showsWorkload) => !isFilterEmpty(filter) || !isInTreeOrder || showsWorkload,
  );

  // Kept outside rows$ so that the previous rows are still available when a computation cannot
  // produce new ones yet.
  let shown: ArrayLike<Slot> = [];
  let shownFilter: FilterTree | undefined;
  // An input of rows$ whose value is not read there. Setting it causes the rows to be computed
  // again, which reconsiders the row that was kept for the cursor.
  const leftRow$ = ObservableValue<Uuid | undefined>(undefined);
  const cursorRow = followCursorRow($injector, scope, list, leftRow$.setValue);
  /** Adds the row of the cursor to the matching ones, unless the filter is new. */
  function keepCursorRow(open: Int32Array, filter: FilterTree, entries: ReturnType<typeof entries$.getValue>) {
    const matching = findMatching(open);
    // Filters are compared by reference. A new one gives slot -1, which is not among the open
    // slots, so no row is kept.
    const slot = filter === shownFilter ? entries.find(cursorRow.find()) : -1;
    // The row stays only if it was shown before and is not below a collapsed entry. An entry
    // edited so that it no longer matches the filter thus remains in place under the cursor.
    const entry = open.includes(slot) && Array.from(shown).includes(slot) ? entries.getRecord(slot) : undefined;
    const staying = entry && !matching.includes(entry) ? [entry] : [];
    cursorRow.keep(staying[0]?.uuid);
    shownFilter = filter;
    // The kept entry is simply appended, as the caller sorts the result.
    return [...matching, ...staying];
  }

  /** Returns the records of the entries that match the filter. */
  function findMatching(slots: ArrayLike<Slot>): readonly ListEntry[] {
    // Slots without a loaded record are left out, so the result is complete only once entries$ is
    // whole.
    const [entries, filter] = [entries$.getValue(), selectedFilterTree$.getValue()];
    const records = Array.from(slots).flatMap((slot) => entries.getRecord(slot) ?? []);
    if (isFilterEmpty(filter)) return records;
    const [listElements, currentUser] = [listElements$.getValue(), currentUser$.getValue()];
    return model.applyFilterSync({ listEntries: records, filter, listElements, elementcategories, currentUser });
  }

  const rows$ = computed(
    scope,
    [entries$, collapsed$, selectedFilterTree$, orderBy$, listElements$, currentUser$, leftRow$],
    (entries, collapsed, filter, orderBy, listElements) => {
      const visibleAncestors = entries.findVisibleAncestors(collapsed);
      // An entry is open if it is its own visible ancestor. For one below a collapsed entry, the
      // array holds the slot of an ancestor instead.
      const open = entries.getSlots().filter((slot) => visibleAncestors[slot] === slot);
      // Without a filter the open slots are already in tree order, so neither records nor sorting
      // are needed.
      if (isFilterEmpty(filter) && isInTreeOrder$.getValue()) shown = open;
      // The rows stay as they are until all records are loaded.
      else if (entries.isWhole()) {
        const sorted = sortListEntries(
          keepCursorRow(open, filter, entries),
          getListEntrySortingHandler({ orderBy, listElements, elementcategories }),
        );
        shown = sorted.map(({ uuid }) => entries.find(uuid));
      }
      // The array starts with zeros, and 0 means that an entry has no row. If slots 4 and 2 are
      // shown in this order, indices[4] is 1 and indices[2] is 2. For an entry without a row,
      // visibleAncestors can lead to the row that stands for it.
      const indices = new Int32Array(visibleAncestors.length);
      for (let index = 0; index < shown.length; index += 1) indices[shown[index]] = index + 1;
      return { slots: shown, length: shown.length, indices, visibleAncestors };
    },
  );
  /** Returns row 0, which is the header, for an unknown entry. */
  const getRowIndex = (uuid: Uuid | null | undefined): number => rows$.getValue().indices[entries$.getValue().find(uuid)] ?? 0;
  // Rows count from 1 and slots from 0, so the header and rows past the end look up an undefined
  // slot. The lookup in findRow relies on this for entries without a row.
  const getRecordOfRow = (rowIndex: number): ListEntry | undefined => entries$.getValue().getRecord(rows$.getValue().slots[rowIndex - 1]);
  /** The record of a row can be missing for a moment after the row has come into view. */
  function getRows(first: number, last: number) {
    const [entries, { slots, length }] = [entries$.getValue(), rows$.getValue()];
    const found: { key: Uuid; slot: Slot; rowIndex: number; listEntry: ListEntry | undefined }[] = [];
    // The range includes both ends and is cut to the existing rows. With 12 rows, a request for 0
    // to 30 returns rows 1 to 12.
    for (let rowIndex = Math.max(1, first); rowIndex <= Math.min(last, length); rowIndex += 1) {
      const slot = slots[rowIndex - 1];
      found.push({ key: entries.getUuid(slot), slot, rowIndex, listEntry: entries.getRecord(slot) });
    }
    return found;
  }

  let listed: ListEntry[] | undefined;
  /** Returns the entries in the order of the rows for other parts of the page. Entries out of view have only their identifiers. */
  function listEntries(): ListEntry[] {
    if (listed) return listed;
    const entries = entries$.getValue();
    listed = Array.from(rows$.getValue().slots, (slot) => {
      const identifiers = { id: entries.getId(slot), uuid: entries.getUuid(slot), listId: list.id };
      return entries.getRecord(slot) ?? (identifiers as ListEntry);
    });
    // The array is shared by calls that follow one another directly and dropped soon after.
    // Records can arrive without a change of the rows, so keeping it longer would leave bare
    // identifiers in it.
    setTimeout(() => {
      listed = undefined;
    });
    return listed;
  }

  const visibleEntries = makeEnding(listEntries);

  // The number of the newest request. An answer is used only if its request is still the newest,
  // because answers can arrive in a different order.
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
    // Runs after a failure too, so that the loading state does not last forever. An outdated
    // request leaves it to the newer one.
    if (request === latestCount) CollectionService.setCollectionLoadingTo(false);
  }
  const countSoon = debounce(() => void count(), 500);
  CollectionService.setCollectionLoadingTo(true);
  void count();

  // The arguments are functions that run when the scope ends, mostly those that stop a
  // subscription. At the end, cancel drops a waiting count, and raising latestCount makes a
  // running one outdated, so that it no longer writes to the CollectionService.
  onScopeEnd(
    scope,
    CollectionService.onSelectedFilterChanged((selected) => selectedFilterTree$.setValue(selected?.buildFilterCriteria() ?? {})),
    rows$.stream(() => {
      // Must happen before the getter is passed on, or a reader that calls it at once would get
      // the former rows.
      listed = undefined;
      CollectionService.setVisibleEntries(visibleEntries.get);
    }),
    visibleEntries.end,
    needsAllRecords$.onChange((needsAll) => needsAll && !entries$.getValue().isWhole() && void connected.reload()),
    selectedFilterTree$.onChange(countSoon),
    model.subscribe(({ added, removed }) => (added?.length || removed?.length) && countSoon()),
    countSoon.cancel,
    () => latestCount++,
  );

  const hasChildren = (entry: ListEntry) => Boolean(getEntryValue(entry, subentriesElement$.getValue(), 'references')?.length);
  // Collapsing is only visible in tree order, so this also saves that order unless it already
  // applies and the primary column is shown.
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
    needsAllRecords$,
    rows$,
    getRows,
    getRowIndex,
    getRecordOfRow,
    /** Returns all entries of the timeline that match the filter, also those below collapsed ones. */
    getMatchingEntries: () => findMatching(entries$.getValue().getSlots()),
    /** Returns the record of an entry that has a row. */
    findRow: (uuid: Uuid | null | undefined): ListEntry | undefined => getRecordOfRow(getRowIndex(uuid)),
    hasChildren,
    isListEntryCollapsed: (uuid: Uuid) => collapsed$.getValue().has(uuid),
    // Here union adds a uuid only once, even if the entry is already collapsed. Like without in
    // the next method, it returns a new array and leaves the stored one as it is.
    collapseListEntry: (uuid: Uuid) => collapsedEntryUuids$.setValue(union(collapsedEntryUuids$.getValue(), [uuid])),
    openCollapsedListEntry: (uuid: Uuid) => collapsedEntryUuids$.setValue(without(collapsedEntryUuids$.getValue(), uuid)),
    openAllEntries: () => collapseInTreeOrder([]),
    collapseAllEntries() {
      const entries = entries$.getValue();
      // Includes parents at every depth, so opening one of them shows its children still
      // collapsed. Both methods are passed without their object and must therefore work without
      // this.
      collapseInTreeOrder(Array.from(entries.getSlots().filter(entries.hasChildren), entries.getUuid));
    },
    /** Orders by the field ascending, then descending, then as a tree again. */
    orderByListElement({ id }: ListElement) {
      const [first] = orderBy$.getValue();
      const direction = first.elementId === id ? first.direction : undefined;
      // For field 5, the first call saves ascending and the second descending. The third saves
      // null, from which orderBy$ derives its default order.
      fields.saveSettings({ orderBy: direction === 'desc' ? null : [{ elementId: id, direction: direction ? 'desc' : 'asc' }] });
    },
    /** Resolves with the updated entry. The store reports a failure and reverts the change. */
    updateEntry: ({ uuid }: ListEntry, values: Partial<ListEntry>): PromiseLike<ListEntry | undefined> =>
      TavrinStore.dispatch<ListEntry>(TavrinStore.entry({ listId: list.id, uuid }).update(values)).catch(() => undefined),
  };
}
export type GanttRows = ReturnType<typeof makeGanttRows>;

export function followAggregations({ $injector, scope, list, view }: GanttContext, fields: GanttFields, rows: GanttRows) {
  const aggregations$ = ObservableValue<Partial<TableAggregations>>({});
  // Works like latestCount: load discards an answer if a newer request has begun or the scope has
  // ended.
  let latestRequest = 0;

  async function load() {
    const request = ++latestRequest;
    const [tree, baseTree] = [fields.subentriesElement$.getValue(), rows.selectedFilterTree$.getValue()];
    // The request number has already been raised here, so an earlier request that is still running
    // cannot fill the emptied aggregations again.
    if (!tree || rows.entries$.getValue().getSize() === 0) return aggregations$.setValue({});
    const builder = fields.getFilterBuilder();
    // The term narrows the aggregations to entries connected through the subentries field, and the
    // selected filter is added as the base tree.
    const terms = [builder.subentryTerm({ elementId: tree.id, connected: true })];
    // Pairs of field uuid and aggregationId. Fields without an aggregation have undefined here and
    // are removed before the request.
    const choices = fields.listElements$
      .getValue()
      .map((element) => [element.uuid, readElementConfig(view.getSettings(), element)?.aggregationId]);
    try {
      const response = await $injector
        .get('TavrinStore')
        .entries({ listId: list.id })
        .loadAggregationsForTableView({
          loadFromCache: true,
          filter: builder.filterTree({ terms, baseTree }),
          aggregate: Object.fromEntries(choices.filter(([, aggregationId]) => aggregationId !== undefined)),
        });
      if (request === latestRequest) aggregations$.setValue(response);
    } catch (error) {
      // The aggregations keep their values until the next change.
      console.info(error);
    }
  }

  const loadSoon = debounce(() => void load(), 500);
  // On a mobile phone the value stays an empty object, and nothing is requested or followed.
  if ($injector.get('$rootScope').isOnMobilePhone) return aggregations$;
  // Changes are gathered for 500 ms before a request, but the arrival of entries in an empty
  // timeline loads at once.
  onScopeEnd(
    scope,
    ObservableValue.onChange([rows.selectedFilterTree$, fields.listElements$, fields.view$, rows.entries$], loadSoon),
    ObservableValue.when(
      rows.entries$,
      (entries) => entries.getSize() > 0,
      () => void load(),
    ),
    loadSoon.cancel,
    () => latestRequest++,
  );
  return aggregations$;
}
