import { noop } from 'lodash-es';
import type { ListEntry } from '../../../shared/records';
import { keepNewer } from '../../isOutdated';
import type { InMemoryDb, StorageHandler } from '../../types';
import { prepareEntries, putPreparedEntries } from './entryIndex';
import type { ReadPriority } from './readPriority';
import type { Reading } from './readTracker';
import type { StateTools } from './stateTools';

/** Loading up to this number of entries from the store takes about as long as a page from the server. */
const FEW_ENTRIES = 2000;

interface Dependencies extends StateTools {
  readPriority: ReadPriority;
}

export type EntryLoading = Pick<InMemoryDb, 'areEntriesLoaded' | 'areEntriesSlowToLoad' | 'ensureEntryIsLoaded' | 'markEntriesAsLoaded'> & {
  /** `isWanted` is called after they are read. Once `otherResponse` resolves, the caller no longer needs the entries. */
  loadEntries(params: { listId: number; isWanted(): boolean; otherResponse?: Promise<unknown> }): Promise<void>;
};

/** Loads entries from the store, either all entries of a list or a single one. */
export function makeEntryLoading({
  resourceHandlers: { LIST_ENTRIES, LIST_ENTRY },
  storageHandlers,
  tavrinIndexedDB: store,
  history,
  reads,
  readPriority,
  writes,
  whenReady,
  triggerChange,
}: Dependencies): EntryLoading {
  const getData = history.getTree;
  const areEntriesLoaded = ({ listId }: { listId: number }) => reads.isRead('entriesOfList', listId);

  async function readEntries(listId: number, { waiting, writtenMeanwhile }: Reading, isWanted: () => boolean): Promise<boolean> {
    const isReplaced = history.watchForReplacement();
    await writes.latest;
    const pause = () => readPriority.pause(listId, () => waiting.length > 0);
    const stored = await (storageHandlers.LIST_ENTRIES as StorageHandler).load({ listId }, { pause });
    const entries = await prepareEntries((stored ?? []) as ListEntry[]);
    if (isReplaced() || !isWanted()) return false;
    // without a store, all data is in the tree
    const isOnlyInTree = store.isSupported === false && LIST_ENTRIES.get(getData(), { listId }) != null;
    history.change((data) => {
      const newer = [...writtenMeanwhile].flatMap((uuid) => LIST_ENTRY.get(data, { listId, uuid }) || []);
      if (!isOnlyInTree) putPreparedEntries(data, listId, entries);
      for (const entry of newer) {
        const target = { listId: entry.listId, uuid: entry.uuid };
        LIST_ENTRY.set(data, target, keepNewer(entry, LIST_ENTRY.get(data, target)));
      }
    });
    return true;
  }

  /** Caches which lists are long, because every page asks, and counting is slow while entries are being loaded. */
  const longLists = new Set<number>();

  return {
    areEntriesLoaded,

    async loadEntries({ listId, isWanted, otherResponse }) {
      const endNeed = readPriority.need(listId);
      otherResponse?.then(endNeed, noop);
      await reads.readOnce('entriesOfList', listId, (reading) => readEntries(listId, reading, isWanted)).finally(endNeed);
    },

    async ensureEntryIsLoaded(identifiers) {
      await whenReady();
      const isHeld = () => Boolean(LIST_ENTRY.get(getData(), identifiers));
      if (isHeld() || areEntriesLoaded(identifiers)) return;
      const isReplaced = history.watchForReplacement();
      let stored: ListEntry | null;
      let before: Promise<unknown>;
      do {
        before = writes.latest;
        await before;
        stored = (await (storageHandlers.LIST_ENTRY as StorageHandler).load(identifiers)) as ListEntry | null;
        // it may have been removed in the meantime
      } while (before !== writes.latest);
      if (!stored || isHeld() || isReplaced()) return;
      history.change((data) => LIST_ENTRY.set(data, identifiers, stored));
      triggerChange();
    },

    async areEntriesSlowToLoad({ listIds }) {
      const unread = listIds.filter((listId) => !areEntriesLoaded({ listId }));
      if (unread.some((listId) => longLists.has(listId))) return true;
      // Count one list after the other, because the first lists may already reach the limit.
      let count = 0;
      for (const listId of unread) {
        const found = await store.countFor(store.OBJECT_STORES.LIST_ENTRIES, listId, FEW_ENTRIES + 1 - count);
        if (found > FEW_ENTRIES) longLists.add(listId);
        count += found;
        if (count > FEW_ENTRIES) return true;
      }
      return false;
    },

    markEntriesAsLoaded: ({ listId }) => reads.markAsRead('entriesOfList', listId),
  };
}
