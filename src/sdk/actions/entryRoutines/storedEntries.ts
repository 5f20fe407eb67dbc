import { groupBy } from 'lodash-es';
import type { EntryChange, ListEntry } from '../../../shared/records';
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

/** By the entries of a list as one tree holds them, so that a hundred new entries do not read the list a hundred times. */
const endsOfLists = new WeakMap<object, Ends>();

/** Every optimistic change of an entry goes through here. */
export function makeStoredEntries({ resourceHandlers }: Pick<FamilyTools, 'resourceHandlers'>) {
  const { LIST_ENTRY, LIST_ENTRIES } = resourceHandlers;
  const entriesOf = (data: StateTree, listId: number): Record<string, Entry> => LIST_ENTRIES.get(data, { listId }) ?? {};

  function storeEntry(data: StateTree, identifiers: Identifiers, entry: Entry | null) {
    const before = entriesOf(data, identifiers.listId);
    const held = before[identifiers.uuid];
    const ends = endsOfLists.get(before);
    LIST_ENTRY.set(data, identifiers, entry);
    const after = entriesOf(data, identifiers.listId);
    if (ends && entry && (!held || held.sortOrder === entry.sortOrder)) endsOfLists.set(after, held ? ends : withPlace(ends, entry));
    else endsOfLists.delete(after);
    return data;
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
   * Tells the pages of a changed entry and of the others that changed with it, as they see them: another change of one of
   * these may still wait in the queue.
   */
  const publishEveryEntryInResponseAndReturnMainEntry: ActionHandler['publishServerResponseAndReturnResource'] = ({
    data,
    identifiers: { listId, uuid },
    publishType,
    serverResponse,
  }) => {
    const { entry, entries } = serverResponse as EntryChange;
    const publish = (type: PublishType, resource: unknown) =>
      LIST_ENTRIES.publish({ identifiers: { listId }, publishType: type, resource });
    if (!entries) {
      publish('CHANGED', null);
      return entry;
    }

    const groups = new Map<PublishType, Entry[]>([entry ? [publishType, [entry]] : ['REMOVED', [{ listId, uuid }]]]);
    for (const other of entries) {
      const shown: Entry = LIST_ENTRY.get(data, { listId: other.listId, uuid: other.uuid }) ?? other;
      const type = shown.deprecated_at ? 'REMOVED' : 'CHANGED';
      groups.set(type, [...(groups.get(type) ?? []), shown]);
    }
    for (const [type, group] of groups) publish(type, group);
    return entry;
  };

  return {
    entriesOf,
    storeEntry,
    _markListEntryAsUpdated,
    updateEveryEntrySeperately,
    publishEveryEntryInResponseAndReturnMainEntry,

    getEndsOfList(data: StateTree, listId: number): Ends {
      const entries = entriesOf(data, listId);
      const known = endsOfLists.get(entries) ?? Object.values(entries).reduce(withPlace, noEnds);
      endsOfLists.set(entries, known);
      return known;
    },
  };
}

export type StoredEntries = ReturnType<typeof makeStoredEntries>;
