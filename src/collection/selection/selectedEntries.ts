/*
 * Keeps the selected entries and elements of each list, with a separate state for archived
 * entries, and tells subscribers about changes. One array of uuids has two meanings: the selected
 * entries or, while "select all" is active, the exceptions. Callers use the service methods, which
 * validate their parameters, look up the state and change it, for entries mostly through
 * `setEntries` or `selectEntry`. Events about added and removed entries take a second path that
 * excludes newcomers, deselects entries that have left and reselects those whose removal was
 * refused. Removal times connect the two events of such a refusal.
 */
import { groupBy, isEqual, partition, without } from 'lodash-es';
import { inject } from '../../framework/injectables';
import { module } from '../../framework/modules';
import type { ListEntry, Uuid } from '../../shared/records';
import { ChangeCallbackMixin } from '../../shared/utils/changeCallback';
import { validateParameters } from '../../shared/utils/validateParameters';
import type { CollectionServiceSelectedEntries } from '../contracts';
import { getMatchingEntries } from './matchingEntries';

/**
 * An entry is selected if exactly one of two things holds: its uuid is named in
 * `selectedEntryUuids`, or `selectAll` is set. `uncountedUuids` must stay a subset of the named
 * uuids, because the count subtracts the difference of their sizes.
 */
interface SelectionState {
  /** In the order of selection. With "select all" active, these are the exceptions. */
  selectedEntryUuids: Uuid[];
  selectAll: boolean;
  /**
   * Independent of the entries: neither "select all" nor a reset of the entry selection touches
   * it.
   */
  selectedElementUuids: Uuid[];
  entrySelectionModeIsActive: boolean;
  /** Exceptions that are not included in the number of filtered entries, because they were removed or do not match the filter. */
  uncountedUuids: Set<Uuid>;
  /** When selected entries were archived or moved away. Forgotten as soon as the user selects others. */
  removalTimes: Map<Uuid, string>;
}

/**
 * Ids come as numbers or strings; `stateOf` maps both to the same key.
 */
const listId = { type: ['string', 'number'] } as const;
const uuid = { type: 'string' } as const;
const flag = { type: 'boolean' } as const;
const off = { type: 'boolean', default: false } as const;
const on = { type: 'boolean', default: true } as const;
const uuids = { type: 'array' } as const;

const ofList = { listId, deprecatedEntries: off } as const;
/**
 * The archive flag is called `isDeprecated` here but `deprecatedEntries` in `stateOf`. Methods for
 * single entries have to translate it, or they would end up in the main state.
 */
const ofEntry = { listId, listEntryUuid: uuid, isDeprecated: off } as const;
const ofElement = { ...ofList, listElementUuid: uuid } as const;

module('tavrin.collection').factory(
  'CollectionServiceSelectedEntries',
  inject(['$rootScope', '$injector', 'CollectionService'], ($rootScope, $injector, CollectionService): CollectionServiceSelectedEntries => {
    /** By list, separately for archived entries. */
    const states = new Map<string, SelectionState>();
    const { onChange, triggerChange } = ChangeCallbackMixin();

    // Creates the state on first access, even if the caller only reads. The returned object is the
    // live one, and callers change it in place. Do not hold on to it for long:
    // `replaceSelectionGlobally` empties the map, and later lookups then get a new object.
    function stateOf({ listId, deprecatedEntries }: { listId: number | string; deprecatedEntries?: boolean }): SelectionState {
      // 12 and '12' both give '12/main', and '12/deprecated' for the archive.
      const key = `${Number.parseInt(String(listId), 10)}/${deprecatedEntries ? 'deprecated' : 'main'}`;
      let state = states.get(key);
      if (!state) {
        state = {
          selectedEntryUuids: [],
          selectAll: false,
          selectedElementUuids: [],
          entrySelectionModeIsActive: false,
          uncountedUuids: new Set(),
          removalTimes: new Map(),
        };
        states.set(key, state);
      }
      return state;
    }

    /** Replaces the selected entries, or with "select all" active, the exceptions. */
    function setEntries(state: SelectionState, selectAll: boolean, uuids: readonly Uuid[]) {
      state.selectAll = selectAll;
      // Copied, so that later changes to the caller's array do not reach the state.
      state.selectedEntryUuids = [...uuids];
      // Must not happen before the new uuids are computed, since `withoutUncounted` still needs
      // the old set. Callers pass its result as an argument, which is evaluated first.
      state.uncountedUuids.clear();
    }

    /** Returns the exceptions without those that were removed or filtered out, which must not become selected. */
    const withoutUncounted = ({ selectedEntryUuids, uncountedUuids }: SelectionState) => without(selectedEntryUuids, ...uncountedUuids);

    // Selects or deselects one entry by adding or removing its name. It leaves the removal times
    // alone, so that the event handlers can use it; methods called for the user clear them first.
    function selectEntry(state: SelectionState, uuid: Uuid, isSelected: boolean, isCounted = true) {
      const others = without(state.selectedEntryUuids, uuid);
      const isNamed = others.length < state.selectedEntryUuids.length;
      // With "select all" active, deselecting 'a' names it as an exception and selecting it
      // removes the name. Without it, the reverse applies.
      const shouldBeNamed = isSelected !== state.selectAll;
      // Has to be read before the set is changed below, or the comparison at the end would not
      // notice an entry that starts or stops being counted.
      const wasCounted = !state.uncountedUuids.has(uuid);
      state.selectedEntryUuids = shouldBeNamed ? [...others, uuid] : others;
      // An uncounted mark exists only together with a name, so it is dropped as soon as the name
      // goes.
      if (shouldBeNamed && !isCounted) state.uncountedUuids.add(uuid);
      else state.uncountedUuids.delete(uuid);
      // selecting an entry again only makes it the latest one
      if (!shouldBeNamed || !isNamed || wasCounted !== isCounted) triggerChange();
    }

    /** Excludes entries that are added or removed while "select all" is active. */
    function leaveOut(entries: readonly ListEntry[], isCounted: (entry: ListEntry, isArchive: boolean) => boolean) {
      const list = CollectionService.getList();
      if (!list) return;
      // One event can concern both states: an entry that is archived leaves the main list and
      // arrives in the archive. `isCounted` decides separately for each.
      for (const isArchive of [false, true]) {
        if (!stateOf({ listId: list.id, deprecatedEntries: isArchive }).selectAll) continue;
        for (const entry of entries) {
          const state = stateOf({ listId: entry.listId, deprecatedEntries: isArchive });
          // As "select all" is active, deselecting means naming the entry as an exception.
          selectEntry(state, entry.uuid, false, isCounted(entry, isArchive));
        }
      }
    }

    /**
     * Deselects entries that leave the list or the archive. Otherwise they would still be counted and included in bulk actions. Waits
     * until the views have handled the event: a table offers to copy the text that was being typed into a removed row.
     */
    async function deselect(entries: readonly ListEntry[], deprecatedEntries: boolean) {
      await null;
      for (const { listId, uuid } of entries) {
        // Looked up after the wait, because the states may have been replaced in the meantime.
        const state = stateOf({ listId, deprecatedEntries });
        // With "select all" active, `leaveOut` has already made the entry an exception, and a
        // second call would mark it as counted again. The check for the name avoids notifying
        // subscribers about entries that were not selected.
        if (!state.selectAll && state.selectedEntryUuids.includes(uuid)) selectEntry(state, uuid, false);
      }
    }

    // Has to run before the entry is deselected or excluded, since it remembers only entries that
    // are still selected.
    function rememberRemoval({ listId, uuid, deprecated_at }: ListEntry) {
      if (deprecated_at && service.isListEntrySelected({ listId, listEntryUuid: uuid }))
        stateOf({ listId }).removalTimes.set(uuid, deprecated_at);
    }
    /** If the server refuses a removal, the entry returns as it was before. An entry that is restored is newer. */
    function isRemovalRefused({ listId, uuid, updated_at }: ListEntry) {
      const { removalTimes } = stateOf({ listId });
      const removedAt = removalTimes.get(uuid);
      // A removal time is used once, whatever the outcome, so that a later event for the same
      // entry is not mistaken for a refusal.
      removalTimes.delete(uuid);
      // Compares strings, so both times need a format that sorts by time. With a removal at
      // '2027-01-02', an update at '2027-01-01' means refused and one at '2027-01-03' means
      // restored. Equal times do not count as a refusal.
      return removedAt !== undefined && updated_at < removedAt;
    }

    function selectReturned(entries: readonly ListEntry[]) {
      // Grouping turns the list ids into string keys, which `stateOf` parses again.
      for (const [listId, returned] of Object.entries(groupBy(entries, 'listId'))) {
        const state = stateOf({ listId });
        // at most the entry that took their place has been selected since
        if (!state.selectAll) setEntries(state, false, []);
        // With "select all" active, this takes back the exception made at the removal; otherwise
        // it names the entry again.
        for (const { uuid } of returned) selectEntry(state, uuid, true);
      }
    }

    const matchesFilter = (entry: ListEntry) =>
      getMatchingEntries([entry], entry.listId, {
        CollectionService,
        TavrinStore: $injector.get('TavrinStore'),
        AuthenticationService: $injector.get('AuthenticationService'),
      }).length > 0;

    const service: CollectionServiceSelectedEntries = {
      onChange,

      resetSelection(parameters) {
        // Keeps the removal times, which is why the filter handler below clears them itself.
        setEntries(stateOf(validateParameters(parameters, ofList)), false, []);
        triggerChange();
      },
      reverseSelection(parameters) {
        const state = stateOf(validateParameters(parameters, ofList));
        state.removalTimes.clear();
        // Flipping the flag is enough to invert the selection, because the same names change their
        // meaning: three selected out of 10 become three exceptions, which leaves 7.
        setEntries(state, !state.selectAll, withoutUncounted(state));
        triggerChange();
      },
      replaceSelection(parameters) {
        const { selectedUuids, isAfterRemoval, ...list } = validateParameters(parameters, {
          ...ofList,
          selectedUuids: uuids,
          isAfterRemoval: off,
        });
        const state = stateOf(list);
        // The flag is for a selection that merely follows a removal, such as the next entry taking
        // the place of the removed one. A refused removal can then still be undone.
        if (!isAfterRemoval) state.removalTimes.clear();
        // The order counts: ['b', 'a'] replaces ['a', 'b'] and notifies.
        if (!state.selectAll && isEqual(state.selectedEntryUuids, selectedUuids)) return;
        setEntries(state, false, selectedUuids);
        triggerChange();
      },
      replaceSelectionGlobally(selections = []) {
        // Validates all selections before anything is cleared, so that an exception here leaves
        // the present states intact.
        const valid = selections.map((selection) => validateParameters(selection, { ...ofList, selectedUuids: uuids }));
        // Also drops the element selections, the selection modes and the removal times of all
        // lists.
        states.clear();
        for (const { selectedUuids, ...list } of valid) stateOf(list).selectedEntryUuids = [...selectedUuids];
        triggerChange();
      },

      setSelectionOfListEntryByUuid(parameters) {
        const { listId, listEntryUuid, isSelected, isDeprecated } = validateParameters(parameters, { ...ofEntry, isSelected: flag });
        const state = stateOf({ listId, deprecatedEntries: isDeprecated });
        state.removalTimes.clear();
        selectEntry(state, listEntryUuid, isSelected);
      },
      isListEntrySelected(parameters) {
        const { listId, listEntryUuid, isDeprecated } = validateParameters(parameters, ofEntry);
        const { selectedEntryUuids, selectAll } = stateOf({ listId, deprecatedEntries: isDeprecated });
        // With "select all" active, a named entry gives true !== true, so it is not selected.
        return selectedEntryUuids.includes(listEntryUuid) !== selectAll;
      },
      toggleListEntrySelected(parameters) {
        service.setSelectionOfListEntryByUuid({ ...parameters, isSelected: !service.isListEntrySelected(parameters) });
      },

      getSelectedListEntryUuids: (parameters) => [...stateOf(validateParameters(parameters, ofList)).selectedEntryUuids],
      countSelectedListEntries(parameters) {
        const { filteredCount, ...list } = validateParameters(parameters, {
          ...ofList,
          filteredCount: { type: 'number', default: CollectionService.countFilteredEntries() },
        });
        const { selectAll, selectedEntryUuids, uncountedUuids } = stateOf(list);
        // Only exceptions that are part of the filtered count may be subtracted. With 10 filtered
        // entries and three exceptions, two of them uncounted, the result is 10 - (3 - 2) = 9.
        return selectAll ? filteredCount - (selectedEntryUuids.length - uncountedUuids.size) : selectedEntryUuids.length;
      },
      areAllListEntriesSelected(parameters) {
        const { selectAll, selectedEntryUuids } = stateOf(validateParameters(parameters, ofList));
        // Entries that were all selected one by one do not count as "all", since only the flag is
        // consulted.
        return selectAll && selectedEntryUuids.length === 0;
      },
      setSelectAllFlag(parameters) {
        const { selectAll, resetSelection, ...list } = validateParameters(parameters, { ...ofList, selectAll: flag, resetSelection: on });
        const state = stateOf(list);
        state.removalTimes.clear();
        if (resetSelection) setEntries(state, selectAll, []);
        else if (selectAll !== state.selectAll) setEntries(state, selectAll, withoutUncounted(state));
        triggerChange();
      },
      getSelectAllFlag: (parameters) => stateOf(validateParameters(parameters, ofList)).selectAll,

      // Treats the entries as uncounted in both states, so excluding them does not lower the
      // count.
      listEntriesAddedOrRemovedHandler: (entries) => leaveOut(entries ?? [], () => false),

      isEntrySelectionModeActive: (parameters) => stateOf(validateParameters(parameters, ofList)).entrySelectionModeIsActive,
      setEntrySelectionModeActive(parameters) {
        const { active, ...list } = validateParameters(parameters, { ...ofList, active: flag });
        stateOf(list).entrySelectionModeIsActive = active;
        triggerChange();
      },

      resetElementSelection(parameters) {
        stateOf(validateParameters(parameters, ofList)).selectedElementUuids = [];
        triggerChange();
      },
      replaceElementSelection(parameters) {
        const { listElementUuids, ...list } = validateParameters(parameters, { ...ofList, listElementUuids: uuids });
        stateOf(list).selectedElementUuids = [...listElementUuids];
        triggerChange();
      },
      setSelectionOfListElement(parameters) {
        const { listElementUuid, isSelected, ...list } = validateParameters(parameters, { ...ofElement, isSelected: flag });
        const state = stateOf(list);
        // Unlike with entries, selecting an element again keeps its position.
        if (isSelected && state.selectedElementUuids.includes(listElementUuid)) return;
        const others = without(state.selectedElementUuids, listElementUuid);
        state.selectedElementUuids = isSelected ? [...others, listElementUuid] : others;
        triggerChange();
      },
      getSelectedListElementUuids: (parameters) => [...stateOf(validateParameters(parameters, ofList)).selectedElementUuids],
      isListElementSelected(parameters) {
        const { listElementUuid, ...list } = validateParameters(parameters, ofElement);
        return stateOf(list).selectedElementUuids.includes(listElementUuid);
      },
    };

    $rootScope.$on('tavrin-collection-listentries-added', (_event, entries: ListEntry[]) => {
      // `isRemovalRefused` also deletes the removal time, so it must run exactly once per entry.
      const [returned, added] = partition(entries, isRemovalRefused);
      leaveOut(added, (entry, isArchive) => !isArchive && matchesFilter(entry));
      selectReturned(returned);
      // An entry that appears in the main list has left the archive, so it is deselected there.
      void deselect(entries, true);
    });
    $rootScope.$on('tavrin-collection-listentries-removed', (_event, entries: ListEntry[]) => {
      // Comes first, because the next step already ends the selection of these entries if "select
      // all" is active.
      entries.forEach(rememberRemoval);
      // An archived entry adds to the count of the archive, so its exception is subtracted there,
      // but it is gone from the count of the main list.
      leaveOut(entries, (entry, isArchive) => isArchive && Boolean(entry.deprecated_at));
      void deselect(entries, false);
    });

    CollectionService.onSelectedFilterChanged(() => {
      const list = CollectionService.getList();
      if (!list) return;
      // the new filter may hide entries that return
      stateOf({ listId: list.id }).removalTimes.clear();
      service.resetSelection({ listId: list.id });
    });
    // With "select all" active, the number of selected entries depends on the filtered count, so
    // subscribers have to read it again.
    CollectionService.onEntryCountsChanged(triggerChange);

    let lastList = CollectionService.getList();
    CollectionService.onSelectedListChanged(() => {
      const list = CollectionService.getList();
      // Changes that keep the same list open must not end its selection mode.
      if (list?.id === lastList?.id) return;
      if (lastList) service.setEntrySelectionModeActive({ listId: lastList.id, active: false });
      lastList = list;
    });
    return service;
  }),
);
