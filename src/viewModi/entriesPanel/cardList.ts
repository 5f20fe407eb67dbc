import { debounce } from 'lodash-es';
import type { ReadOnlyObservableValue } from '../../binding/contracts';
import { ObservableValue } from '../../binding/observableValue';
import { computed, onScopeEnd } from '../../binding/screen';
import { getFocused } from '../../binding/utils/focus';
import type { Injector } from '../../framework/injectables';
import type { FilterTree, List, ListElement, ListEntry, OrderTerm } from '../../shared/records';
import { findPlaceAmongOthers } from '../../shared/utils/entries/findPlaceAmongOthers';
import { compareInManualOrder } from '../../shared/utils/entries/manualOrder';
import type { EntriesModel } from '../../shell/contracts';

interface Options {
  $injector: Injector;
  scope: angular.IScope;
  /** The element of the panel, which contains the cards. */
  element: JQLite;
  list: List;
  /** Called for each load. */
  getFilter(): FilterTree;
  /** The observables that the filter depends on. */
  sources: ReadOnlyObservableValue<unknown>[];
  /** Milliseconds to wait after a change of the sources before the panel reloads. */
  delay?: number;
  count?(model: EntriesModel, filter: FilterTree): PromiseLike<{ total: number; filteredTotal: number }>;
  getLoadOptions(): { orderBy: OrderTerm[]; excludeListEntryUUIDs?: string[] };
  /** Returns whether an entry of the list belongs in the panel. */
  isMember(entry: ListEntry, filter: FilterTree): boolean;
  /** Returns whether the other entry comes after this one. */
  isBehind(other: ListEntry, entry: ListEntry): boolean;
  /** Called with the rows after each load and change. Rows that are not loaded are holes. */
  onRowsChanged?(rows: readonly ListEntry[]): void;
}

export type CardList = ReturnType<typeof makeCardList>;

/** Manages the entries of a panel beside a view. They are counted first, and loaded when their cards come into view. */
export function makeCardList({ $injector, scope, element, list, sources, delay = 500, isMember, isBehind, ...options }: Options) {
  const model = $injector.get('TavrinStore').entries({ listId: list.id });
  const count = options.count ?? ((_model, filter) => model.count({ filter }));
  const totals$ = ObservableValue({ total: 0, filteredTotal: 0 });
  const state$ = ObservableValue<'loading' | 'loaded' | 'failed'>('loading');
  let filter: FilterTree = {};
  /** Shared with the column of cards, which inserts and removes entries in place. */
  let rows: ListEntry[] = [];
  let latestRequest = 0;
  /** Incremented by each change. It may be missing in a response that was requested before. */
  let changes = 0;
  const reportRows = () => options.onRowsChanged?.(rows);

  const loadPage = (pageFilter: FilterTree, { skip = 0, limit = 30 } = {}) =>
    model.load({ skip, limit, filter: pageFilter, ...options.getLoadOptions() });

  async function load(nextFilter: FilterTree) {
    const changesBefore = changes;
    const read = () => Promise.all([count(model, nextFilter), loadPage(nextFilter)]);
    let [totals, page] = await read();
    // Read again before the cards are drawn: drawing them again later would interrupt the edit of a title.
    if (changes !== changesBefore) [totals, page] = await read();
    return { totals, page };
  }
  async function reload() {
    const [request, nextFilter] = [++latestRequest, options.getFilter()];
    state$.setValue('loading');
    const loaded = await load(nextFilter).catch((error) => console.warn('The entries beside the view could not be loaded.', error));
    if (request !== latestRequest) return;
    // set both at once: until now the cards of the previous result are shown, and can still be dragged
    [filter, rows] = [nextFilter, [...(loaded?.page ?? [])]];
    totals$.setValue({ total: loaded?.totals.total ?? 0, filteredTotal: loaded?.totals.filteredTotal ?? 0 });
    state$.setValue(loaded ? 'loaded' : 'failed');
    reportRows();
    element.find('tavrin-scrollable-badges').trigger($injector.get('TavrinScrollableBadgesInterface').events.rerender);
  }
  const reloadSoon = debounce(() => void reload(), delay);
  onScopeEnd(
    scope,
    ObservableValue.onChange(sources, reloadSoon),
    model.subscribe(() => changes++),
    reloadSoon.cancel,
    () => latestRequest++,
  );
  void reload();

  /** A changed entry that is not loaded may be new here or not, so the cards count it as new. The store knows the number. */
  async function recount() {
    const request = latestRequest;
    try {
      const totals = await count(model, filter);
      if (request !== latestRequest || totals.filteredTotal === totals$.getValue().filteredTotal) return;
      // drawing the cards again would end the edit of a title, and the rest of what is typed would be lost
      if (getFocused()?.closest('[tavrin-inline-edit]')) recountSoon();
      else await reload();
    } catch (error) {
      console.warn('The entries beside the view could not be counted.', error);
    }
  }
  const recountSoon = debounce(() => void recount(), 500);
  onScopeEnd(scope, recountSoon.cancel);

  return {
    totals$: totals$.readOnly(),
    /** The number of entries that match. */
    count$: computed(scope, [totals$], ({ filteredTotal }) => filteredTotal),
    state$: state$.readOnly(),
    reload,
    reloadSoon,
    findRow: (uuid: string | undefined) => rows.find((row) => row?.uuid === uuid),
    /** The attributes of `tavrin-scrollable-badges`. */
    cards: {
      getListEntries: () => rows,
      async loadListEntries(range: { skip: number; limit: number }) {
        const target = rows;
        const page = await loadPage(filter, range);
        page.forEach((entry, index) => {
          target[range.skip + index] = entry;
        });
        reportRows();
        return page;
      },
      isListEntryValid: (entry: ListEntry) => entry.listId === list.id && isMember(entry, filter),
      findIndexOfListEntry: (entry: ListEntry) => findPlaceAmongOthers(rows, entry, (other) => isBehind(other, entry)),
      /** Also counts an entry that the search hides. */
      onListEntriesTotalChanged(amount: number, matchesFilter = true) {
        const { total, filteredTotal } = totals$.getValue();
        totals$.setValue({ total: total + amount, filteredTotal: filteredTotal + (matchesFilter ? amount : 0) });
        reportRows();
        recountSoon();
      },
      queryFilter: { buildFilterCriteria: () => filter },
    },
  };
}

/** Makes a test that applies the filter to an entry, for panels whose filter is the only condition. */
export const makeFilterTest =
  ($injector: Injector, getListElements: (entry: ListEntry) => readonly ListElement[]) => (entry: ListEntry, filter: FilterTree) => {
    const TavrinStore = $injector.get('TavrinStore');
    const kept = TavrinStore.entries({ listId: entry.listId }).applyFilterSync({
      listEntries: [entry],
      filter,
      listElements: getListElements(entry),
      elementcategories: Object.values(TavrinStore.getEcMap()),
      currentUser: $injector.get('AuthenticationService').currentUser,
    });
    return kept.length > 0;
  };

export const isLaterInManualOrder = (other: ListEntry, entry: ListEntry) => compareInManualOrder(other, entry) > 0;
