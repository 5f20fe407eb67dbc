import { compact, groupBy } from 'lodash-es';
import type { EntryChange, ListEntry, Uuid } from '../../../shared/records';
import type { ActionDefinition, EntryIdentifiers, InMemoryDb, MarkResourceAsUpdated, PublishType, StateTree } from '../../types';
import type { FamilyTools } from '../actionHandler';
import type { Entry } from './derivedKeys';

type EntryAction = Required<ActionDefinition<EntryIdentifiers>>;

/** Every optimistic change of an entry goes through here. */
export function makeStoredEntries({ resourceHandlers }: Pick<FamilyTools, 'resourceHandlers'>) {
  const { LIST_ENTRY, LIST_ENTRIES } = resourceHandlers;

  /** The whole list, which then has to be copied: single entries are read by themselves. */
  const entriesOf = (data: StateTree, listId: number): Record<Uuid, Entry> => LIST_ENTRIES.get(data, { listId }) ?? {};
  const findEntry = (data: StateTree, listId: number, uuid: Uuid): Entry | undefined => LIST_ENTRY.get(data, { listId, uuid });

  /** Null removes. */
  const storeEntry = (data: StateTree, { listId, uuid }: EntryIdentifiers, entry: Entry | null): StateTree =>
    LIST_ENTRY.set(data, { listId, uuid }, entry as ListEntry | null);

  /** Replaces all entries of a list. */
  const replaceEntries = (data: StateTree, listId: number, entries: readonly Entry[]): StateTree =>
    LIST_ENTRIES.set(data, { listId }, entries as ListEntry[]);

  /**
   * Stores the changed entry and names it to those who tell the pages. The caller has just made the entry and changes it no more, so
   * it is not copied again.
   */
  function _markNewVersionAsUpdated(
    data: StateTree,
    entry: Entry,
    publishType: PublishType,
    markResourceAsUpdated: MarkResourceAsUpdated,
  ): StateTree {
    const identifiers = { listId: entry.listId, uuid: entry.uuid };
    markResourceAsUpdated({ resource: 'LIST_ENTRY', identifiers, publishType });
    entry.updated_at = new Date().toISOString();
    return storeEntry(data, identifiers, entry);
  }

  /** The same for an entry that others may hold. */
  const _markListEntryAsUpdated: typeof _markNewVersionAsUpdated = (data, entry, publishType, markResourceAsUpdated) =>
    _markNewVersionAsUpdated(data, { ...entry }, publishType, markResourceAsUpdated);

  /** Entries that the server has sent, of any list. */
  async function updateEveryEntrySeperately({
    listEntries,
    inMemoryDb,
    triggerChange = true,
  }: {
    listEntries?: readonly (ListEntry | null | undefined)[] | null;
    inMemoryDb: InMemoryDb;
    triggerChange?: boolean;
  }): Promise<void> {
    const perList = Object.values(groupBy(compact(listEntries), 'listId'));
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
    for (const [publishType, resource] of groups)
      LIST_ENTRIES.publish({ identifiers: { listId }, publishType, resource: resource as ListEntry[] });
  }

  /** For responses that also contain the other entries that changed. */
  const publishEveryEntryInResponseAndReturnMainEntry: EntryAction['publishServerResponseAndReturnResource'] = ({
    data,
    identifiers: { listId, uuid },
    publishType,
    serverResponse,
  }) => {
    const { entry: answered, entries } = serverResponse as EntryChange;
    const entry = answered && ((findEntry(data, answered.listId, answered.uuid) as ListEntry | undefined) ?? answered);
    // a change that still waits can have removed the entry, or brought it back
    const isOvertaken = Boolean(entry?.deprecated_at) !== Boolean(answered?.deprecated_at);
    if (entries && entry && isOvertaken) publishEntriesAsShown(data, listId, [entry, ...entries]);
    else if (entries) publishEntriesAsShown(data, listId, entries, entry ? [publishType, entry] : ['REMOVED', { listId, uuid }]);
    // too many: the pages read the list again
    else LIST_ENTRIES.publish({ identifiers: { listId }, publishType: 'CHANGED', resource: null });
    return entry;
  };

  return {
    entriesOf,
    findEntry,
    storeEntry,
    replaceEntries,
    _markNewVersionAsUpdated,
    _markListEntryAsUpdated,
    updateEveryEntrySeperately,
    publishEntriesAsShown,
    publishEveryEntryInResponseAndReturnMainEntry,
  };
}

export type StoredEntries = ReturnType<typeof makeStoredEntries>;
