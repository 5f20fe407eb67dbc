import { debounce } from 'lodash-es';
import { ObservableValue } from '../../binding/observableValue';
import { computed, onScopeEnd } from '../../binding/screen';
import type { CollectionServiceSelectedEntries } from '../../collection/contracts';
import type { FilterTree, ListEntry, Uuid } from '../../shared/records';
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

/** The entries to restore or delete. With `isAll`, these are all entries except the given uuids. */
export interface ArchiveTarget {
  isAll: boolean;
  listEntryUuids: Uuid[];
  filter: FilterTree;
  count: number;
}

interface Dependencies {
  listId: number;
  entries: Pick<EntriesModel, 'load' | 'loadAggregationsForTableView' | 'subscribe'>;
  selection: CollectionServiceSelectedEntries;
  /** Finds a loaded entry. */
  findEntry(uuid: Uuid): ListEntry | undefined;
  getFilterTree(): FilterTree;
  onCounted(): void;
}

/** Manages the counts and the selection of a list's archived entries. Cards and actions use the same filter as the counts. */
export function makeArchive(scope: angular.IScope, { listId, entries, selection, findEntry, getFilterTree, onCounted }: Dependencies) {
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

  const deletionCount$ = computed(scope, [selectionIsActive$, selectedCount$, filteredTotal$], (isActive, count, filteredTotal) =>
    isActive ? count : filteredTotal,
  );
  /** How many of the matching entries were moved to another list. They are only restored one by one. */
  let movedTotal = 0;
  const restoralCount$ = ObservableValue<number>(0);
  const resetSelection = () => selection.resetSelection(selected);
  /** Without a selection, actions apply to all entries that match the filter. */
  const getTarget = () => ({
    isAll: !selectionIsActive$.getValue() || selection.getSelectAllFlag(selected),
    listEntryUuids: selection.getSelectedListEntryUuids(selected),
  });
  function getRestoralTarget() {
    const { isAll, listEntryUuids } = getTarget();
    if (!isAll && listEntryUuids.length === 1) return { isAll, listEntryUuids };
    return { isAll, listEntryUuids: listEntryUuids.filter((uuid) => !findEntry(uuid)?.isMoved) };
  }

  function countSelection() {
    const count = selection.countSelectedListEntries({ ...selected, filteredCount: filteredTotal$.getValue() });
    selectedCount$.setValue(count);
    selectionIsActive$.setValue(selection.getSelectAllFlag(selected) || count > 0);
    const { isAll, listEntryUuids } = getRestoralTarget();
    const total = Math.max(0, filteredTotal$.getValue() - movedTotal);
    restoralCount$.setValue(isAll ? total - listEntryUuids.length : listEntryUuids.length);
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
      movedTotal = counted.movedTotal ?? 0;
      countedFilter = filter;
      total$.setValue(total);
      filteredTotal$.setValue(filteredTotal);
      resetSelection();
      countSelection();
      loadingCountData$.setValue(false);
      onCounted();
    } catch (error) {
      console.warn('The archived entries could not be counted.', error);
      if (request === latestRequest) hasFailed$.setValue(true);
    }
  }

  /** The other totals follow the entries that come and go, but these may not be loaded. */
  const countMoved = debounce(async () => {
    const request = latestRequest;
    const counted = await Promise.resolve(countEntries(countedFilter)).catch(() => null);
    if (!counted || request !== latestRequest) return;
    movedTotal = counted.movedTotal ?? 0;
    countSelection();
  }, 300);

  onScopeEnd(
    scope,
    entries.subscribe(countMoved),
    countMoved.cancel,
    selection.onChange(countSelection),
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

    async remove(run: (target: ArchiveTarget) => PromiseLike<unknown>) {
      const count = deletionCount$.getValue();
      if (loadingCountData$.getValue() || !count) return;
      await run({ ...getTarget(), filter: countedFilter, count });
      resetSelection();
    },
    async restore(run: (target: ArchiveTarget) => PromiseLike<unknown>) {
      const count = restoralCount$.getValue();
      if (loadingCountData$.getValue() || !count) return;
      await run({ ...getRestoralTarget(), filter: countedFilter, count });
      resetSelection();
    },
  };
}
