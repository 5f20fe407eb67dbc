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
  entries: Pick<EntriesModel, 'load' | 'loadAggregationsForTableView'>;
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

  const actionCount$ = computed(scope, [selectionIsActive$, selectedCount$, filteredTotal$], (isActive, count, filteredTotal) =>
    isActive ? count : filteredTotal,
  );
  const canAct$ = computed(scope, [loadingCountData$, actionCount$], (isLoading, count) => !isLoading && count > 0);
  const resetSelection = () => selection.resetSelection(selected);

  function countSelection() {
    const count = selection.countSelectedListEntries({ ...selected, filteredCount: filteredTotal$.getValue() });
    selectedCount$.setValue(count);
    selectionIsActive$.setValue(selection.getSelectAllFlag(selected) || count > 0);
  }

  async function reload() {
    const request = ++latestRequest;
    const filter = getFilterTree();
    loadingCountData$.setValue(true);
    hasFailed$.setValue(false);
    try {
      const { total, filteredTotal } = await entries.loadAggregationsForTableView({ ...onlyArchived, filter });
      if (request !== latestRequest) return;
      countedFilter = filter;
      total$.setValue(total);
      filteredTotal$.setValue(filteredTotal);
      resetSelection();
      loadingCountData$.setValue(false);
      onCounted();
    } catch (error) {
      console.warn('The archived entries could not be counted.', error);
      if (request === latestRequest) hasFailed$.setValue(true);
    }
  }

  onScopeEnd(scope, selection.onChange(countSelection), resetSelection, () => latestRequest++);

  return {
    total$,
    filteredTotal$,
    loadingCountData$,
    hasFailed$,
    selectedCount$,
    selectionIsActive$,
    actionCount$,
    canAct$,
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

    /** Without a selection, applies to all entries that match the filter. */
    async act(run: (target: ArchiveTarget) => PromiseLike<unknown>) {
      if (!canAct$.getValue()) return;
      await run({
        isAll: !selectionIsActive$.getValue() || selection.getSelectAllFlag(selected),
        listEntryUuids: selection.getSelectedListEntryUuids(selected),
        filter: countedFilter,
        count: actionCount$.getValue(),
      });
      resetSelection();
    },
  };
}
