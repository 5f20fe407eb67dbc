import { type DebouncedFunc, debounce, isEqual, partition } from 'lodash-es';
import type { ReadOnlyObservableValue } from '../../binding/contracts';
import { makeLoadFailure } from '../../binding/failedLoad';
import { ObservableValue } from '../../binding/observableValue';
import { computed, onScopeEnd } from '../../binding/screen';
import { offerLostTexts } from '../../binding/texts/lostTexts';
import type { ListFilter } from '../../collection/contracts';
import type { Injector } from '../../framework/injectables';
import type { FilterTree, List, ListElement, ListEntry, TableAggregations } from '../../shared/records';
import { getElementCategoryName } from '../../shared/utils/elementCategoryName';
import { isFilterEmpty } from '../../shared/utils/filters/filterTrees';
import { readElementConfig } from '../../shared/utils/views/elementConfig';
import type { ViewModel } from '../../workspaces/contracts';
import { followCursorRow } from '../entryData/cursorRow';
import { guardPlaceOfAddEntry } from '../entryData/placeOfAddEntry';
import { makeRemovals } from '../entryData/removals';
import { RANGE_SIZE } from './layout';
import type { TableGrid } from './tableGrid';
import { makeTableRows, type TableRows } from './tableRows';

export interface TableSort {
  listElement: ListElement;
  direction: 'asc' | 'desc';
}

interface Needs {
  $injector: Injector;
  scope: angular.IScope;
  list: List;
  listElements$: ReadOnlyObservableValue<readonly ListElement[]>;
  view$: ReadOnlyObservableValue<ViewModel>;
  sort$: ReadOnlyObservableValue<TableSort | null>;
  /** Called once, when the first rows are loaded. */
  buildGrid(rows: TableRows): TableGrid;
}

export function toFilterTree(filter: ListFilter | null | undefined) {
  const tree = filter?.buildFilterCriteria();
  return tree && !isFilterEmpty(tree) ? tree : null;
}

/**
 * Loads the rows and totals of a table and keeps them up to date. Entry events update single rows in place. Changes of entries that are
 * not loaded only show in the total of the following aggregations. If it differs, the rows are reloaded.
 */
export function followTableData({ $injector, scope, list, listElements$, view$, sort$, buildGrid }: Needs) {
  const $rootScope = $injector.get('$rootScope');
  const CollectionService = $injector.get('CollectionService');
  const navigation = $injector.get('ControlServiceArrowNavigation');
  const TavrinStore = $injector.get('TavrinStore');
  const utils = $injector.get('utils');
  const model = TavrinStore.entries({ listId: list.id });
  const delay = utils.debounceValueForReloadingViewsAfterFilterChanged;
  const categoryNameOf = (element: ListElement) => getElementCategoryName(element, TavrinStore.getEcMap());

  const aggregations$ = ObservableValue<TableAggregations | null>(null);
  const sortOrderIsInconsistent$ = ObservableValue.withOptions(false, { distinctUntilChanged: true });
  /** The filter that the user has set, and the filter of the displayed rows. */
  let wantedFilter = toFilterTree(CollectionService.getFilter());
  let shownFilter = wantedFilter;
  let grid: TableGrid | undefined;
  let hasEnded = false;
  const removals = makeRemovals($injector);
  /** Incremented by each entry event. An older count may be wrong. */
  let eventCount = 0;

  function loadPage(page: { skip: number; limit: number }, filter: FilterTree | null) {
    const sort = sort$.getValue();
    return model.load({ ...page, filter, orderBy: sort && { elementId: sort.listElement.id, direction: sort.direction } });
  }
  const publishRows = () => CollectionService.setVisibleEntries(rows.getLoaded());
  const rows = makeTableRows(
    (page) => loadPage(page, shownFilter),
    () => {
      if (hasEnded) return;
      publishRows();
      grid?.refresh();
    },
  );

  const failure = makeLoadFailure(scope, $injector, () => reloadRows({ waitsForEdits: true }));
  function showFailure() {
    const entryNamePlural = utils.getListEntryNameForList({ list, plural: true });
    const message = $injector.get('$translate').instant('LIST_ENTRIES.ERRORS.LOADING_FAILED', { entryNamePlural });
    failure.show({ message, uniqueKey: 'tavrin-table-view-failed' });
  }

  const cursorRow = followCursorRow($injector, scope, list, () => {
    const entry = getUnmatchedEntry();
    if (entry) showWritten([entry]);
  });
  function getUnmatchedEntry() {
    const kept = cursorRow.getKept();
    return kept ? rows.getAt(rows.findRowIndex(kept)) : undefined;
  }
  /** Whether the row of the cursor is new, and the server will know it in a moment. */
  function isCreatingRow() {
    const entry = rows.getAt(rows.findRowIndex(cursorRow.find() ?? ''));
    return TavrinStore.isOnline() && entry !== undefined && !entry.id && entry.uuid !== navigation.getCurrentFakeListEntry()?.uuid;
  }
  /** Reloads have to wait meanwhile: a response may lack a new row, and a row that no longer matches the filter would move to the end. */
  const isFillingIn = () => navigation.isEditing() || isCreatingRow() || getUnmatchedEntry() !== undefined;

  const showLostText = (text: string) => void offerLostTexts($injector, list.name, text);

  /* ---------------------------------------------------------------- rows */

  let latestReload = 0;
  let isReloading = false;

  /**
   * Keeps the old rows until the new ones are loaded. A correction is dropped if the user has started to edit meanwhile. With
   * `waitsForEdits`, a reload that the user has not requested does not interrupt an edit either.
   */
  async function reloadRows({ isCorrection = false, waitsForEdits = false } = {}) {
    const request = ++latestReload;
    const [filter, eventsBefore] = [wantedFilter, eventCount];
    const start = Math.max(0, (grid?.getFirstVisibleRow() ?? 0) - RANGE_SIZE / 4);
    const isStale = () => hasEnded || request !== latestReload;
    isReloading = true;
    try {
      const [entries, totals] = await $injector
        .get('$q')
        .all([loadPage({ skip: start, limit: RANGE_SIZE }, filter), model.count({ filter })]);
      if (isStale()) return;
      if (isCorrection && (isFillingIn() || eventsBefore !== eventCount)) return reloadAggregationsDebounced();
      // a row that the user has added meanwhile would disappear under the cursor
      if (waitsForEdits && (isFillingIn() || eventsBefore !== eventCount)) return reloadValues();

      failure.clear();
      const keptEntries = [grid && navigation.getCurrentFakeListEntry(), filter === shownFilter && getUnmatchedEntry()];
      shownFilter = filter;
      rows.reset(totals.filteredTotal, { start, entries });
      rows.put(keptEntries.flatMap((entry) => entry || []));
      sortOrderIsInconsistent$.setValue(false);
      publishRows();
      if (grid) grid.rebuild();
      else grid = buildGrid(rows);
      CollectionService.setEntriesCount(totals.total);
      CollectionService.setFilteredEntriesCount(totals.filteredTotal);
      // An event that arrived during the load is newer than the response.
      if (eventsBefore !== eventCount) void reloadRows({ isCorrection: true });
      else if (!isCorrection) void reloadAggregations();
    } catch (error) {
      console.warn('The table could not be loaded.', error);
      if (!isStale() && !isCorrection) showFailure();
    } finally {
      if (!isStale()) {
        isReloading = false;
        CollectionService.setCollectionLoadingTo(false);
      }
    }
  }

  /* ---------------------------------------------------------------- aggregations */

  const aggregate$ = computed(
    scope,
    [listElements$, view$],
    (elements, view) =>
      Object.fromEntries(
        elements.map((element) => [element.uuid, [element.elementcategory, readElementConfig(view.getSettings(), element)?.aggregationId]]),
      ),
    { distinctUntilChanged: true },
  );
  let latestAggregations = 0;

  async function reloadAggregations() {
    const request = ++latestAggregations;
    const [filter, eventsBefore] = [shownFilter, eventCount];
    const choices = Object.entries(aggregate$.getValue()).map(([uuid, [, aggregationId]]) => [uuid, aggregationId]);
    const aggregate = Object.fromEntries(choices.filter(([, aggregationId]) => aggregationId !== undefined));
    try {
      const response = await model.loadAggregationsForTableView({ filter, aggregate });
      if (hasEnded || request !== latestAggregations || filter !== shownFilter) return;
      aggregations$.setValue(response);
      if (eventsBefore === eventCount && !isReloading) checkTotal(response);
    } catch (error) {
      // Keep the aggregations until the next change.
      console.info(error);
    }
  }
  const reloadAggregationsDebounced = debounce(() => void reloadAggregations(), delay);

  function checkTotal(response: TableAggregations) {
    const keptCount = [navigation.getCurrentFakeListEntry(), getUnmatchedEntry()].filter(Boolean).length;
    if (response.filteredTotal + keptCount === rows.getCount()) return;
    // The server may not have counted our own changes yet, and new rows would interrupt an edit.
    const isSaving =
      TavrinStore.isOnline() && TavrinStore.getQueue().some(({ identifiers, error }) => identifiers.listId === list.id && !error);
    if (isSaving || isFillingIn()) checkTotalLater(response, eventCount);
    else void reloadRows({ isCorrection: true });
  }
  const checkTotalLater = debounce((response: TableAggregations, eventsBefore: number) => {
    if (eventsBefore !== eventCount) return;
    if (isFillingIn()) checkTotalLater(response, eventsBefore);
    else void reloadAggregations();
  }, delay);

  /* ---------------------------------------------------------------- entry events */

  function put(entries: readonly ListEntry[]) {
    const added = rows.put(entries);
    if (added.length > 0) grid?.addRows(added);
    else grid?.refresh();
    publishRows();
    return added;
  }

  function remove(entries: readonly ListEntry[]) {
    const removed = rows.remove(entries);
    if (removed.length === 0) return;
    grid?.removeRows(removed);
    publishRows();
  }

  const placeOfAddEntry = guardPlaceOfAddEntry($injector);

  function showWritten(entries: readonly ListEntry[]) {
    const listEntries = entries.filter(({ deprecated_at }) => !deprecated_at);
    const matching = new Set(
      shownFilter
        ? model.applyFilterSync({
            listEntries,
            filter: shownFilter,
            listElements: listElements$.getValue(),
            elementcategories: Object.values(TavrinStore.getEcMap()),
            currentUser: $injector.get('AuthenticationService').currentUser,
          })
        : listEntries,
    );
    const selected = cursorRow.find();
    const staying = listEntries.find((entry) => entry.uuid === selected && !matching.has(entry) && rows.findRowIndex(selected) !== -1);
    if (staying || listEntries.some(({ uuid }) => uuid === cursorRow.getKept())) cursorRow.keep(staying?.uuid);
    const [passing, failing] = partition(listEntries, (entry) => matching.has(entry) || entry === staying);
    const userId = $injector.get('AuthenticationService').getCurrentUserId();
    const ownRows = failing.filter(({ uuid, updated_by }) => updated_by === userId && rows.findRowIndex(uuid) !== -1);
    removals.noteChanged(failing);
    remove(failing);
    if (ownRows.length > 0) {
      $injector.get('CollectionServiceFilteredEntries').changedListEntriesDontMatchFilter({ listEntries: ownRows, list });
    }
    if (passing.length === 0) return;
    const first = rows.getAt(put(passing)[0]);
    if (first) placeOfAddEntry.noteRow(first);
    const sort = sort$.getValue();
    const appendsInOrder = !sort || (categoryNameOf(sort.listElement) === 'Created_at' && sort.direction === 'asc');
    if (!appendsInOrder || shownFilter) sortOrderIsInconsistent$.setValue(true);
  }

  /** An unsorted table is ordered by id. A restored entry returns to its old place, which only a reload can find. */
  function onEntriesWritten(entries: readonly ListEntry[]) {
    const isEndLoaded = rows.getAt(rows.getCount() - 1) !== undefined;
    const isHigherUp = ({ uuid, id, created_at, updated_at }: ListEntry) =>
      rows.findRowIndex(uuid) === -1 && (rows.getLoaded().some((other) => other.id > id) || (!isEndLoaded && created_at !== updated_at));
    const needsReload = !sort$.getValue() && entries.some(isHigherUp);
    showWritten(entries);
    if (needsReload) reloadValues();
  }

  function onEntriesRemoved(entries: readonly ListEntry[]) {
    const lostTexts = grid?.dropChangesOf(entries) ?? [];
    removals.noteGone(entries);
    remove(entries);
    if (lostTexts.length > 0) showLostText(lostTexts.join('\n'));
  }

  const listen = (handle: (entries: ListEntry[]) => void) => (_event: unknown, entries: ListEntry[] | null) => {
    if (!entries) return;
    const own = entries.filter(({ listId }) => listId === list.id);
    if (own.length > 0) eventCount += 1;
    if (!grid) return;
    if (own.length > 0) {
      handle(own);
      reloadAggregationsDebounced();
    }
    const linking = listElements$
      .getValue()
      .filter((element) => ['References', 'Subentries', 'Dependencies'].includes(categoryNameOf(element)));
    if (linking.length > 0 && rows.updateReferences(linking, entries)) grid.refresh();
  };

  const reloadValues: DebouncedFunc<() => void> = debounce(
    () => (isFillingIn() ? reloadValues() : void reloadRows({ waitsForEdits: true })),
    100,
  );

  const applyFilter = debounce(() => {
    wantedFilter = toFilterTree(CollectionService.getFilter());
    if (isEqual(wantedFilter, shownFilter) && !isReloading) return;
    CollectionService.setCollectionLoadingTo(true);
    void reloadRows();
  }, delay);

  onScopeEnd(
    scope,
    () => {
      hasEnded = true;
      for (const debounced of [applyFilter, reloadAggregationsDebounced, checkTotalLater, reloadValues]) debounced.cancel();
    },
    CollectionService.onSelectedFilterChanged(applyFilter),
    aggregate$.onChange(() => void (grid && reloadAggregations())),
    $rootScope.$on('tavrin-collection-listentries-added', listen(onEntriesWritten)),
    $rootScope.$on('tavrin-collection-listentries-changed', listen(onEntriesWritten)),
    $rootScope.$on('tavrin-collection-listentries-removed', listen(onEntriesRemoved)),
    $rootScope.$on('tavrin-collection-fakerow-added', (_event, entry) => put([entry])),
    $rootScope.$on('tavrin-collection-fakerow-removed', (_event, entry) => remove([entry])),
  );
  void reloadRows();

  return {
    rows,
    aggregations$: aggregations$.readOnly(),
    sortOrderIsInconsistent$: sortOrderIsInconsistent$.readOnly(),
    isRemovedByUser: removals.isRemovedByUser,
    placeOfAddEntry,
    /** Shows a new entry, which is not created yet, as the last row. */
    append: (entry: ListEntry) => put([entry]),
    /** Called after the user has sorted the rows. */
    reload: () => void reloadRows(),
    /** Called after changes to fields that also change values or the order of the rows. Waits for the end of an edit. */
    reloadValues,
  };
}
