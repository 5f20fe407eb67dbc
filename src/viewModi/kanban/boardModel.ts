/*
 * Holds the state of one board: the cells with their entries and totals, and for each axis the
 * ordered combinations that form its columns or sections. Store changes, stored orders and edited
 * fields arrive through subscriptions made in `start` and wait at the drag gate before they touch
 * that state. An entry change first adds missing columns or sections, then updates the cells, may
 * request new totals and finally publishes entries and counts to CollectionService. The callback
 * `onOrderChanged` runs when an axis has changed. `start` has to run once, after construction,
 * since nothing is followed before it.
 */
import { debounce, isEqual, sumBy } from 'lodash-es';
import { onScopeEnd } from '../../binding/screen';
import type { Injector } from '../../framework/injectables';
import { filterTermModi } from '../../shared/constants/filters';
import type { FilterTree, ListElement, ListEntry } from '../../shared/records';
import { compareEntries, getListEntrySortingHandler, getPrimaryColumn } from '../../shared/utils/entries/sorting';
import { isFilterEmpty, makeFilterTreeBuilder } from '../../shared/utils/filters/filterTrees';
import { COUNT } from '../../shared/utils/views/boards';
import { manualOrder } from '../../shared/utils/views/listData';
import { type Changes, makeCellData } from './cellData';
import { completeSortOrder, filterSortOrder, indexOfCombination, toCombination, valuesToPath } from './combinations';
import type { Axis, BoardOptions, CellValues, Combination } from './contracts';

/**
 * Milliseconds without a further change before totals are reloaded, so a burst of changes leads to
 * one request.
 */
const RELOAD_DELAY = 500;

export type BoardModel = ReturnType<typeof makeBoardModel>;

/** Keeps the cells and the order of columns and sections in sync with the store. */
export function makeBoardModel($injector: Injector, options: BoardOptions, onOrderChanged: () => void) {
  const { scope, view, loaded, parameters, listElements$, dragGate } = options;
  const $rootScope = $injector.get('$rootScope');
  const CollectionService = $injector.get('CollectionService');
  const TavrinStore = $injector.get('TavrinStore');
  const { currentUser } = $injector.get('AuthenticationService');
  const listId = options.list$.getValue().id;
  const entriesModel = TavrinStore.entries({ listId });
  const elementcategories = Object.values(TavrinStore.getEcMap());
  const isFiltered = !isFilterEmpty(parameters.filter);
  let isDestroyed = false;
  // Checks for destruction when the work finally runs, not when it is queued, so work still
  // waiting when the scope ends is dropped.
  const whenIdle = (run: () => void) => dragGate.whenIdle(() => isDestroyed || run());

  /* ------------------------------------------------------------------------ fields */

  const latest = (element: ListElement) => listElements$.getValue().find(({ id }) => id === element.id) ?? element;
  // Looked up again on each call, so callers see later edits to the field. If the field has left
  // the list, the element loaded with the board is used.
  const getElementX = () => latest(loaded.elementX);
  const getElementY = () => (loaded.elementY ? latest(loaded.elementY) : undefined);
  const getElement = (axis: Axis) => (axis === 'x' ? getElementX() : getElementY());
  const categoryOf = (element: ListElement) => TavrinStore.getEcMap()[element.elementcategory];
  const keyOf = (listElement: ListElement) => getPrimaryColumn({ listElement, elementcategory: categoryOf(listElement) });
  const axes: Axis[] = loaded.elementY ? ['x', 'y'] : ['x'];

  // Adds one equality term per axis to the filter of the board. On a board with sections, missing
  // `valuesY` becomes `[]`, the section of entries without a value: `valuesX` [3] alone gives the
  // terms X = [3] and Y = [].
  function buildFilterTree({ valuesX, valuesY }: CellValues): FilterTree {
    const { elementX, elementY } = loaded;
    const builder = makeFilterTreeBuilder({ listElements: elementY ? [elementX, elementY] : [elementX], elementcategories });
    const equals = ({ id }: ListElement, value: Combination) => builder.term({ elementId: id, modus: filterTermModi.EQUALS, value });
    const terms = [equals(elementX, valuesX), ...(elementY ? [equals(elementY, valuesY ?? [])] : [])];
    return builder.filterTree({ terms, baseTree: parameters.filter ?? {} });
  }

  /* ------------------------------------------------------------------------- cells */

  const orderBy = parameters.orderBy ?? [...manualOrder];
  const makeSorting = () =>
    getListEntrySortingHandler({ orderBy, listElements: listElements$.getValue(), elementcategories, timezone: currentUser?.timezone });
  // Replaced when the fields change. `compare` reads this variable on each call, so the cells,
  // which receive `compare` only once, pick up the new sorting without being rebuilt.
  let sorting = makeSorting();

  const compare = (one: ListEntry, other: ListEntry) => compareEntries(one, other, sorting);

  // Tests a single entry locally, so a change from the store can be judged without a request.
  // Fields and user tags are read at call time, because both can change while the board is open.
  function matchesFilter(listEntry: ListEntry) {
    if (!isFiltered) return true;
    const query = { filter: parameters.filter, listElements: listElements$.getValue(), elementcategories, currentUser };
    const userTagAssignments = $injector.get('TavrinUserTagsService').tagAssignments$.getValue();
    return entriesModel.applyFilterSync({ ...query, userTagAssignments, listEntries: [listEntry] }).length > 0;
  }

  const cells = makeCellData({
    loaded,
    keyX: keyOf(loaded.elementX),
    keyY: loaded.elementY ? keyOf(loaded.elementY) : undefined,
    compare,
    matchesFilter,
    // Requests use the same `orderBy` as `compare`. With different orders, the position of a
    // loaded range would not match the place where a changed entry is sorted in.
    loadEntries: (cell, range) => entriesModel.load({ ...range, filter: buildFilterTree(cell), orderBy }),
    onCountsChanged: () => $rootScope.$emit('tavrin-kanban-view-aggregations-or-count-changed'),
  });

  /* ------------------------------------------------------------ columns and sections */

  const filterOrder = (axis: Axis, order: readonly Combination[]) => filterSortOrder(order, cells.hasEntries(axis, []));
  // A field without options still has the column for entries without a value.
  const startOrder = (axis: Axis, order: Combination[]) => (order.length > 0 ? filterOrder(axis, order) : [[]]);
  // An axis loaded without any order becomes `[[]]`, one combination without values. That lets the
  // nested loop in `publishEntries` visit each column once when there are no sections.
  const orders: Record<Axis, Combination[]> = {
    x: startOrder('x', loaded.kanbanSortedCategoryIdsX),
    y: startOrder('y', loaded.kanbanSortedCategoryIdsY),
  };

  // Takes a complete new order for the axis. It is filtered like the initial one, and an equal
  // result ends here, so that repeated notifications do not cause a redraw.
  function updateSortOrder(axis: Axis, order: readonly Combination[]) {
    const filtered = startOrder(axis, [...order]);
    if (isEqual(filtered, orders[axis])) return;
    orders[axis] = filtered;
    onOrderChanged();
  }

  /** Returns whether any column or section was added. */
  function appendMissing({ valuesX, valuesY }: CellValues) {
    const missing = axes
      .map((axis) => ({ axis, values: (axis === 'x' ? valuesX : valuesY) ?? [] }))
      .filter(({ axis, values }) => indexOfCombination(orders[axis], values) === -1);
    // Extends the order in place and does not report it. `applyChanges` calls `onOrderChanged`
    // once for the whole batch, after the cells have been updated.
    for (const { axis, values } of missing) orders[axis].push(values);
    return missing.length > 0;
  }

  const getCategoryIds = (axis: Axis) =>
    (getElement(axis)?.elementData?.predefinedCategories ?? []).filter(({ id, deprecated_at }) => id && !deprecated_at).map(({ id }) => id);

  // Keeps one axis up to date from three sources: the order in the store, the options of the
  // field, and the header's request to hide a column or section. The first two share
  // `categoryIds`, which `takeCategories` replaces and `takeStoredOrder` reads.
  function followAxis(axis: Axis, element: ListElement) {
    let categoryIds = getCategoryIds(axis);

    function takeStoredOrder(stored: Combination[]) {
      if (stored.length === 0 || isEqual(stored, [[]])) return;
      // Present combinations that the stored order may lack but that must not vanish: those with
      // entries, and single options that still exist. An empty combination of several options may
      // go.
      const isRequired = (values: Combination) =>
        cells.hasEntries(axis, values) || (values.length === 1 && categoryIds.includes(values[0]));
      updateSortOrder(axis, completeSortOrder(stored.map(toCombination), orders[axis].filter(isRequired)));
    }

    // Compares the options with the former ones. If [1, 2, 3] becomes [1, 3, 4] and nothing has
    // the value 2, the order [[1], [2], [3]] becomes [[1], [3], [4]] before filtering. A
    // combination with a removed option stays while it has entries, and `[]` is not dropped here
    // because it contains no option.
    function takeCategories() {
      const formerIds = categoryIds;
      categoryIds = getCategoryIds(axis);
      if (isEqual(formerIds, categoryIds)) return;
      const isGone = (values: Combination) => values.some((id) => !categoryIds.includes(id)) && !cells.hasEntries(axis, values);
      const added = categoryIds.filter((id) => !formerIds.includes(id)).map((id) => [id]);
      updateSortOrder(axis, [...orders[axis].filter((values) => !isGone(values)), ...added]);
    }

    onScopeEnd(
      scope,
      TavrinStore.categorySortOrder({ listId, elementId: element.id }).subscribe(({ sortedCategoryIds }) =>
        whenIdle(() => takeStoredOrder(sortedCategoryIds ?? [])),
      ),
      listElements$.onChange(() => whenIdle(takeCategories)),
      $rootScope.$on('tavrin-kanban-list-header--hide-column-or-section', (_event, { uuid }, hidden) => {
        // The event goes through the root scope and reaches the listeners of both axes, so each
        // one reacts only to its own field.
        if (uuid !== element.uuid) return;
        const path = valuesToPath(hidden);
        whenIdle(() =>
          updateSortOrder(
            axis,
            orders[axis].filter((values) => valuesToPath(values) !== path),
          ),
        );
      }),
    );
  }

  /* --------------------------------------------------------------- changes and totals */

  function publishEntries() {
    // Collects the entries section by section, then column by column. Positions that have not been
    // loaded are undefined and are left out, whereas the counts below come from the totals of all
    // cells, including those not in the current order.
    const shown = orders.y.flatMap((valuesY) =>
      orders.x.map((valuesX) => cells.getCell({ valuesX, valuesY: loaded.elementY ? valuesY : undefined })),
    );
    CollectionService.setVisibleEntries(shown.flatMap(({ entries }) => entries.filter((entry) => entry !== undefined)));
    CollectionService.setEntriesCount(sumBy(cells.getCells(), 'total'));
    CollectionService.setFilteredEntriesCount(sumBy(cells.getCells(), 'filteredTotal'));
  }

  // Stays set until a current response has delivered full totals. A failed or outdated request
  // therefore leaves the recount pending.
  let needsRecount = false;
  /** Counts every change and request, to detect outdated responses. */
  let totalsVersion = 0;

  async function reloadTotals() {
    const version = ++totalsVersion;
    try {
      const { aggregateParams } = options.buildKanbanApiParameters();
      const totals = await entriesModel.loadAggregationsForKanbanView({ ...parameters, aggregateParams });
      whenIdle(() => {
        // Compared only once the gate is open, since changes can arrive during the request or the
        // wait. A request with version 5 is ignored if a change has raised the counter to 6.
        if (version !== totalsVersion) return;
        // Without a recount only the sums are taken over, so the counts kept by the cells are not
        // overwritten.
        cells.setTotals(needsRecount ? totals : { kanbanAggregationData: totals.kanbanAggregationData });
        needsRecount = false;
        publishEntries();
      });
    } catch (error) {
      console.error('The totals of the board could not be loaded.', error);
      if (!isDestroyed) options.onLoadFailed();
    }
  }
  const reloadTotalsSoon = debounce(reloadTotals, RELOAD_DELAY);

  let aggregateBy: string | null | undefined = view.getSettings().aggregateBy;
  // Counts are kept by the cells, so only other aggregations need a request after each change.
  const showsSums = () => Boolean(aggregateBy) && aggregateBy !== COUNT;

  function onViewChanged() {
    if (aggregateBy === view.getSettings().aggregateBy) return;
    aggregateBy = view.getSettings().aggregateBy;
    if (showsSums()) void reloadTotals();
    else cells.setTotals({});
  }

  function applyChanges(changes: Changes) {
    const live = [...(changes.added ?? []), ...(changes.changed ?? [])].filter(({ deprecated_at }) => !deprecated_at);
    // Uses `map` and not `some`, which would stop at the first new column and leave those of later
    // entries missing.
    const hasGrown = live.map((entry) => appendMissing(cells.valuesOf(entry))).includes(true);
    // The cells do not contain entries that the filter hides, but their totals include them.
    if (cells.applyChanges(changes).needsRecount || isFiltered) needsRecount = true;
    // Reported after the cells have taken the changes, so a redraw already finds the new entries
    // in them.
    if (hasGrown) onOrderChanged();
    options.scrollContainer.find('.tavrin-badge--recently-dropped').removeClass('tavrin-badge--recently-dropped');
    // Invalidates a response still under way, because it may not include these changes.
    totalsVersion += 1;
    if (needsRecount || showsSums()) void reloadTotalsSoon();
    publishEntries();
  }

  /** Called once the board is on screen. */
  function start() {
    followAxis('x', loaded.elementX);
    if (loaded.elementY) followAxis('y', loaded.elementY);
    onScopeEnd(
      scope,
      entriesModel.subscribe((changes) => whenIdle(() => applyChanges(changes))),
      view.onChange(onViewChanged),
      listElements$.onChange(() => {
        sorting = makeSorting();
      }),
      () => {
        isDestroyed = true;
        // Cancels a reload that has not started. The response of one already running is dropped by
        // `whenIdle`.
        reloadTotalsSoon.cancel();
      },
    );
    publishEntries();
    // It is unknown whether the load has counted these.
    needsRecount = options.missedChanges.length > 0;
    // Changes that arrived while the board was loading, replayed in their order and without
    // waiting at the gate.
    for (const changes of options.missedChanges) applyChanges(changes);
    // The aggregation setting may have changed since the parameters of the load were built, in
    // which case the loaded sums belong to another field.
    if (!isEqual(parameters.aggregateParams, options.buildKanbanApiParameters().aggregateParams)) void reloadTotals();
  }

  return { cells, orders, getElement, getElementX, getElementY, categoryOf, buildFilterTree, publishEntries, start };
}
