import { groupBy } from 'lodash-es';
import type { EntryChange, ListEntry, Uuid } from '../../../shared/records';
import type { ActionHandler, Identifiers, InMemoryDb, MarkResourceAsUpdated, PublishType, StateTree } from '../../types';
import type { FamilyTools } from '../actionHandler';
import type { Entry } from './derivedKeys';

/** The ends of a list in its manual order. */
interface Ends {
  /** Without places that are 0 or no number. */
  lowest: number;
  highest: number;
  /** With them, as 0; minus infinity in an empty list. */
  highestOfAll: number;
}
const noEnds: Ends = { lowest: Infinity, highest: -Infinity, highestOfAll: -Infinity };

const withPlace = (ends: Ends, { sortOrder }: Entry): Ends => {
  const place = Number.parseFloat(sortOrder) || 0;
  const highestOfAll = Math.max(ends.highestOfAll, place);
  return place ? { lowest: Math.min(ends.lowest, place), highest: Math.max(ends.highest, place), highestOfAll } : { ...ends, highestOfAll };
};

/** By tree and list: within one step, a hundred new entries read the list once. */
const endsOfLists = new WeakMap<StateTree, Map<number, Ends>>();

/** Every optimistic change of an entry goes through here. */
export function makeStoredEntries({ resourceHandlers }: Pick<FamilyTools, 'resourceHandlers'>) {
  const { LIST_ENTRY, LIST_ENTRIES } = resourceHandlers;

  /** The whole list, which then has to be copied: single entries are read by themselves. */
  const entriesOf = (data: StateTree, listId: number): Record<Uuid, Entry> => LIST_ENTRIES.get(data, { listId }) ?? {};
  const findEntry = (data: StateTree, listId: number, uuid: Uuid): Entry | undefined => LIST_ENTRY.get(data, { listId, uuid });

  /** Null removes. */
  function storeEntry(data: StateTree, { listId, uuid }: Identifiers, entry: Entry | null): StateTree {
    const ends = endsOfLists.get(data)?.get(listId);
    if (ends) {
      const held = findEntry(data, listId, uuid);
      if (!held && entry) endsOfLists.get(data)?.set(listId, withPlace(ends, entry));
      else if (held?.sortOrder !== entry?.sortOrder) endsOfLists.get(data)?.delete(listId);
    }
    return LIST_ENTRY.set(data, { listId, uuid }, entry);
  }

  /** All entries of a list anew. */
  function replaceEntries(data: StateTree, listId: number, entries: readonly Entry[]): StateTree {
    endsOfLists.get(data)?.delete(listId);
    return LIST_ENTRIES.set(data, { listId }, entries);
  }

  /** Stores the changed entry and names it to those who tell the pages. */
  function _markListEntryAsUpdated(
    data: StateTree,
    entry: Entry,
    publishType: PublishType,
    markResourceAsUpdated: MarkResourceAsUpdated,
  ): StateTree {
    const identifiers = { listId: entry.listId, uuid: entry.uuid };
    markResourceAsUpdated({ resource: 'LIST_ENTRY', identifiers, publishType });
    return storeEntry(data, identifiers, { ...entry, updated_at: new Date().toISOString() });
  }

  /** Entries that the service has sent, of any list. */
  async function updateEveryEntrySeperately({
    listEntries,
    inMemoryDb,
    triggerChange = true,
  }: {
    listEntries?: readonly (ListEntry | null | undefined)[] | null;
    inMemoryDb: InMemoryDb;
    triggerChange?: boolean;
  }): Promise<void> {
    const perList = Object.values(groupBy((listEntries ?? []).filter(Boolean), 'listId'));
    // a step for each list: single writes would copy the list for each entry
    for (const [index, values] of perList.entries()) {
      const isLast = index === perList.length - 1;
      await inMemoryDb.updateMultipleOf({ resource: 'LIST_ENTRY', values, triggerChange: isLast && triggerChange });
    }
  }

  /**
   * Tells the pages what has become of the entries, as they see them: another change of one of these may still wait in the
   * queue. `first` goes before them.
   */
  function publishEntriesAsShown(data: StateTree, listId: number, entries: readonly Entry[], first?: [PublishType, Entry]) {
    const groups = new Map<PublishType, Entry[]>(first && [[first[0], [first[1]]]]);
    for (const entry of entries) {
      const shown = findEntry(data, entry.listId, entry.uuid) ?? entry;
      const type = shown.deprecated_at ? 'REMOVED' : 'CHANGED';
      groups.set(type, [...(groups.get(type) ?? []), shown]);
    }
    for (const [publishType, resource] of groups) LIST_ENTRIES.publish({ identifiers: { listId }, publishType, resource });
  }

  /** Of an answer that names the other entries that changed with the one. */
  const publishEveryEntryInResponseAndReturnMainEntry: ActionHandler['publishServerResponseAndReturnResource'] = ({
    data,
    identifiers: { listId, uuid },
    publishType,
    serverResponse,
  }) => {
    const { entry, entries } = serverResponse as EntryChange;
    if (entries) publishEntriesAsShown(data, listId, entries, entry ? [publishType, entry] : ['REMOVED', { listId, uuid }]);
    // too many: the pages read the list again
    else LIST_ENTRIES.publish({ identifiers: { listId }, publishType: 'CHANGED', resource: null });
    return entry;
  };

  return {
    entriesOf,
    findEntry,
    storeEntry,
    replaceEntries,
    _markListEntryAsUpdated,
    updateEveryEntrySeperately,
    publishEntriesAsShown,
    publishEveryEntryInResponseAndReturnMainEntry,

    getEndsOfList(data: StateTree, listId: number): Ends {
      const known = endsOfLists.get(data) ?? new Map<number, Ends>();
      const ends = known.get(listId) ?? Object.values(entriesOf(data, listId)).reduce<Ends>(withPlace, noEnds);
      endsOfLists.set(data, known.set(listId, ends));
      return ends;
    },
  };
}

export type StoredEntries = ReturnType<typeof makeStoredEntries>;
