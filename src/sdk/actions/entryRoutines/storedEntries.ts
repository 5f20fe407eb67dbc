import { compact, groupBy } from 'lodash-es';
import type { EntryChange, ListEntry, Uuid } from '../../../shared/records';
import type { ActionDefinition, EntryIdentifiers, InMemoryDb, MarkResourceAsUpdated, PublishType, StateTree } from '../../types';
import type { FamilyTools } from '../actionHandler';
import type { Entry } from './derivedKeys';

type EntryAction = Required<ActionDefinition<EntryIdentifiers, unknown, EntryChange>>;

/** Writes entries to the tree. Every optimistic change of an entry uses this. */
export function makeStoredEntries({ resourceHandlers }: Pick<FamilyTools, 'resourceHandlers'>) {
  const { CURRENT_USER, LIST_ENTRY, LIST_ENTRIES } = resourceHandlers;

  /** Returns all entries of a list. This copies the list, so use `findEntry` for single entries. */
  const entriesOf = (data: StateTree, listId: number): Record<Uuid, Entry> =>
    (LIST_ENTRIES.get(data, { listId }) ?? {}) as Record<Uuid, Entry>;
  const findEntry = (data: StateTree, listId: number, uuid: Uuid): Entry | undefined =>
    LIST_ENTRY.get(data, { listId, uuid }) as Entry | undefined;

  /** Records who changed an entry. Like the server, used for the entry that the user has changed, not for side effects on others. */
  function writtenBy(data: StateTree): Partial<Entry> {
    const user = CURRENT_USER.get(data, {});
    return user ? { updated_by: user.id, updated_by_displayname: user.displayname } : {};
  }

  /** Null removes the entry. */
  const storeEntry = (data: StateTree, { listId, uuid }: EntryIdentifiers, entry: Entry | null): StateTree =>
    LIST_ENTRY.set(data, { listId, uuid }, entry as ListEntry | null);

  /** Replaces all entries of a list. */
  const replaceEntries = (data: StateTree, listId: number, entries: readonly object[]): StateTree =>
    LIST_ENTRIES.set(data, { listId }, entries as ListEntry[]);

  /**
   * Stores a changed entry and marks it as updated, so that the pages are notified. The entry is not copied, so the caller must not
   * change it any more.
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

  /** Like the function above, but copies the entry, which others may still use. */
  const _markListEntryAsUpdated: typeof _markNewVersionAsUpdated = (data, entry, publishType, markResourceAsUpdated) =>
    _markNewVersionAsUpdated(data, { ...entry }, publishType, markResourceAsUpdated);

  /** Stores entries that the server has sent, of any list. */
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
    // update each list in one step, because single writes would copy the list for each entry
    for (const [index, values] of perList.entries()) {
      const isLast = index === perList.length - 1;
      await inMemoryDb.updateMultipleOf({ resource: 'LIST_ENTRY', values, triggerChange: isLast && triggerChange });
    }
  }

  /**
   * Notifies the pages of changed entries. Publishes the versions that the user sees, because further changes of them may still be
   * queued. `first` is published before the others.
   */
  function publishEntriesAsShown(data: StateTree, listId: number, entries: readonly ListEntry[], first?: [PublishType, EntryIdentifiers]) {
    const groups = new Map<PublishType, EntryIdentifiers[]>(first && [[first[0], [first[1]]]]);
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
    const { entry: returned, entries } = serverResponse;
    const entry = returned && ((findEntry(data, returned.listId, returned.uuid) as ListEntry | undefined) ?? returned);
    // a queued change can have removed or restored the entry in the meantime
    const isOvertaken = Boolean(entry?.deprecated_at) !== Boolean(returned?.deprecated_at);
    const isKept = publishType === 'REMOVED' && !returned?.deprecated_at;
    if (entries && entry && (isOvertaken || isKept)) publishEntriesAsShown(data, listId, [entry, ...entries]);
    else if (entries) publishEntriesAsShown(data, listId, entries, entry ? [publishType, entry] : ['REMOVED', { listId, uuid }]);
    // there are too many changes, so the pages reload the list
    else LIST_ENTRIES.publish({ identifiers: { listId }, publishType: 'CHANGED', resource: null });
    return entry;
  };

  return {
    entriesOf,
    findEntry,
    writtenBy,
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
