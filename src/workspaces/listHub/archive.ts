import { debounce, difference } from 'lodash-es';
import { ObservableValue } from '../../binding/observableValue';
import { onScopeEnd } from '../../binding/screen';
import type { CollectionServiceSelectedEntries } from '../../collection/contracts';
import type { FilterTree, ListEntry, TableAggregations, Uuid } from '../../shared/records';
import type { EntriesModel } from '../../shell/contracts';

type Archived = Pick<ListEntry, 'uuid' | 'deprecated_at'>;

/**
 * Returns the position of an entry in the archive, newest first. With equal times, it goes first. The array has holes for entries that
 * are not loaded.
 */
export function findArchivePosition(entries: readonly (Archived | undefined)[], { uuid, deprecated_at }: Archived) {
  const own = entries.findIndex((entry) => entry?.uuid === uuid);
  if (own !== -1) return own;
  const index = entries.findIndex((entry) => entry && entry.deprecated_at! <= deprecated_at!);
  return index === -1 ? entries.length : index;
}

interface Dependencies {
  listId: number;
  entries: Pick<EntriesModel, 'load' | 'loadAggregationsForTableView' | 'subscribe'>;
  selection: CollectionServiceSelectedEntries;
  getFilterTree(): FilterTree;
  onCounted(): void;
}

/** Manages the counts and the selection of a list's archived entries. Cards and actions use the same filter as the counts. */
export function makeArchive(scope: angular.IScope, { listId, entries, selection, getFilterTree, onCounted }: Dependencies) {
  const selected = { listId, deprecatedEntries: true };
  const onlyArchived = { allowDeprecated: true, onlyDeprecated: true };
  const total$ = ObservableValue<number>(0);
  const filteredTotal$ = ObservableValue<number>(0);
  const loadingCountData$ = ObservableValue<boolean>(true);
  const hasFailed$ = ObservableValue<boolean>(false);
  const selectedCount$ = ObservableValue<number>(0);
  const selectionIsActive$ = ObservableValue<boolean>(false);
  let countedFilter = getFilterTree();
  let latestRequest = 0;

  const deletionCount$ = ObservableValue<number>(0);
  const restoralCount$ = ObservableValue<number>(0);
  const resetSelection = () => selection.resetSelection(selected);

  /**
   * The entries that match the filter. Actions name each of them, because others may archive more before the user has confirmed, or before a
   * failed request is repeated.
   */
  let archivedUuids: readonly Uuid[] = [];
  /** Those of them that were moved to another list. They are only restored one by one. */
  let movedUuids: readonly Uuid[] = [];
  function takeUuids(counted: TableAggregations) {
    archivedUuids = counted.archivedUuids ?? [];
    movedUuids = counted.movedUuids ?? [];
  }

  /** Without a selection, actions apply to all entries that match the filter. */
  function findTargets(): Uuid[] {
    const uuids = selection.getSelectedListEntryUuids(selected);
    const isAll = !selectionIsActive$.getValue() || selection.getSelectAllFlag(selected);
    return isAll ? difference(archivedUuids, uuids) : uuids;
  }
  function findRestorable(): Uuid[] {
    const targets = findTargets();
    return targets.length === 1 ? targets : difference(targets, movedUuids);
  }

  function countSelection() {
    const count = selection.countSelectedListEntries({ ...selected, filteredCount: filteredTotal$.getValue() });
    selectedCount$.setValue(count);
    selectionIsActive$.setValue(selection.getSelectAllFlag(selected) || count > 0);
  }
  function countTargets() {
    countSelection();
    deletionCount$.setValue(findTargets().length);
    restoralCount$.setValue(findRestorable().length);
  }

  const countEntries = (filter: FilterTree) => entries.loadAggregationsForTableView({ ...onlyArchived, filter });

  async function reload() {
    const request = ++latestRequest;
    const filter = getFilterTree();
    loadingCountData$.setValue(true);
    hasFailed$.setValue(false);
    try {
      const counted = await countEntries(filter);
      if (request !== latestRequest) return;
      const { total, filteredTotal } = counted;
      takeUuids(counted);
      countedFilter = filter;
      total$.setValue(total);
      filteredTotal$.setValue(filteredTotal);
      resetSelection();
      countTargets();
      loadingCountData$.setValue(false);
      onCounted();
    } catch (error) {
      console.warn('The archived entries could not be counted.', error);
      if (request === latestRequest) hasFailed$.setValue(true);
    }
  }

  let latestSearch = 0;
  /** Follows the entries that come and go, which may not be loaded. There can be thousands at once. */
  const findUuids = debounce(async () => {
    const [request, search] = [latestRequest, ++latestSearch];
    const counted = await Promise.resolve(countEntries(getFilterTree())).catch(() => null);
    if (!counted || request !== latestRequest || search !== latestSearch) return;
    takeUuids(counted);
    countTargets();
  }, 300);

  async function act(listEntryUuids: Uuid[], run: (listEntryUuids: Uuid[]) => PromiseLike<unknown>) {
    if (loadingCountData$.getValue() || !listEntryUuids.length) return;
    await run(listEntryUuids);
    resetSelection();
  }

  onScopeEnd(
    scope,
    entries.subscribe(findUuids),
    findUuids.cancel,
    selection.onChange(countTargets),
    resetSelection,
    () => latestRequest++,
  );

  return {
    total$,
    filteredTotal$,
    loadingCountData$,
    hasFailed$,
    selectedCount$,
    selectionIsActive$,
    deletionCount$,
    restoralCount$,
    reload,
    resetSelection,
    selectAll: () => selection.setSelectAllFlag({ ...selected, selectAll: true, resetSelection: true }),
    reverseSelection: () => selection.reverseSelection(selected),

    loadEntries: (skip: number, limit: number) =>
      entries.load({ ...onlyArchived, filter: countedFilter, skip, limit, orderBy: [{ column: 'deprecated_at', direction: 'DESC' }] }),

    /** Called when entries were archived, or with a negative amount when they have left the archive. */
    changeTotal(amount: number, matchesFilter: boolean) {
      if (amount === 0) return;
      total$.setValue(total$.getValue() + amount);
      if (matchesFilter) filteredTotal$.setValue(filteredTotal$.getValue() + amount);
      else resetSelection();
      countSelection();
    },

    remove: (run: (listEntryUuids: Uuid[]) => PromiseLike<unknown>) => act(findTargets(), run),
    restore: (run: (listEntryUuids: Uuid[]) => PromiseLike<unknown>) => act(findRestorable(), run),
  };
}
