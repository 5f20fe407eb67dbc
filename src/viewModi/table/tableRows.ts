import type { ListElement, ListEntry, Uuid } from '../../shared/records';
import { entryValueKey, getEntryValue } from '../../shared/utils/entries/entryValue';

/** Loads a page of the filtered, sorted entries, without the excluded ones. */
export type LoadPage = (page: { skip: number; limit: number; excludeListEntryUUIDs: Uuid[] }) => PromiseLike<ListEntry[]>;

/** The maximum number of entries per request. */
const MOST_PER_REQUEST = 1000;

export type TableRows = ReturnType<typeof makeTableRows>;

/** Manages the data rows of a table: their number, and the entries that are loaded. New entries are appended and never sorted in. */
export function makeTableRows(loadPage: LoadPage, onLoaded: () => void) {
  /** Indexed by data row, with holes for rows that are not loaded. */
  let listEntries: ListEntry[] = [];
  let rowIndices = new Map<Uuid, number>();
  let count = 0;
  /** New entries, shown at the end regardless of the server's order. Requests exclude them, so that no entry has two rows. */
  let appended = new Set<Uuid>();
  /** Incremented whenever rows are renumbered, because the indices of pending responses are then outdated. */
  let version = 0;

  function store(index: number, entry: ListEntry) {
    listEntries[index] = entry;
    rowIndices.set(entry.uuid, index);
  }

  function findHole(start: number, end: number) {
    for (let index = start; index <= end; index++) if (!listEntries[index]) return index;
    return -1;
  }

  async function loadRange({ start, end }: { start: number; end: number }): Promise<ListEntry[]> {
    const getEnd = () => Math.min(end, count - 1);
    for (let skip = findHole(start, getEnd()); skip >= 0; ) {
      const requestedAt = version;
      const limit = Math.min(MOST_PER_REQUEST, getEnd() - skip + 1);
      const entries = await loadPage({ skip, limit, excludeListEntryUUIDs: [...appended] });
      if (requestedAt !== version) {
        skip = findHole(start, getEnd());
        continue;
      }
      // Keep loaded entries, which are up to date, while the response may be older.
      entries.forEach((entry, offset) => {
        if (skip + offset < count && !listEntries[skip + offset] && !rowIndices.has(entry.uuid)) store(skip + offset, entry);
      });
      onLoaded();
      skip = findHole(skip + limit, getEnd());
    }
    const hole = findHole(start, getEnd());
    return listEntries.slice(start, hole < 0 ? getEnd() + 1 : hole);
  }

  return {
    loadRange,
    getCount: () => count,
    getAt: (index: number): ListEntry | undefined => listEntries[index],
    findRowIndex: (uuid: Uuid) => rowIndices.get(uuid) ?? -1,
    /** Returns the loaded entries in order, without holes. */
    getLoaded: () => Object.values(listEntries),

    /** Starts over with a page of entries that is already loaded. */
    reset(newCount: number, { start = 0, entries = [] as readonly ListEntry[] } = {}) {
      version += 1;
      [listEntries, rowIndices, appended, count] = [[], new Map(), new Set(), newCount];
      entries.slice(0, Math.max(0, newCount - start)).forEach((entry, offset) => {
        store(start + offset, entry);
      });
    },

    /** Replaces the loaded entries and appends the others. Returns the indices of the new rows. */
    put(entries: readonly ListEntry[]) {
      const added: number[] = [];
      for (const entry of entries) {
        const index = rowIndices.get(entry.uuid);
        if (index === undefined) {
          appended.add(entry.uuid);
          added.push(count++);
        }
        store(index ?? count - 1, entry);
      }
      return added;
    },

    /** Ignores entries that are not loaded. Returns the previous indices of the removed rows. */
    remove(entries: readonly Pick<ListEntry, 'uuid'>[]) {
      const removed = new Set(entries.flatMap(({ uuid }) => rowIndices.get(uuid) ?? []));
      if (removed.size === 0) return [];
      const before = listEntries;
      [listEntries, rowIndices] = [[], new Map()];
      let shift = 0;
      before.forEach((entry, index) => {
        if (removed.has(index)) {
          shift += 1;
          appended.delete(entry.uuid);
        } else store(index - shift, entry);
      });
      count -= removed.size;
      version += 1;
      return [...removed];
    },

    /** Updates the titles and states of linked entries. Returns whether any row links to one of them. */
    updateReferences(elements: readonly ListElement[], changed: readonly ListEntry[]) {
      const byUuid = new Map(changed.map((entry) => [entry.uuid, entry]));
      let hasChanged = false;
      for (const element of elements) {
        const key = entryValueKey(element, 'references_sort');
        listEntries.forEach((entry, index) => {
          const references = getEntryValue(entry, element, 'references_sort');
          if (!references?.some(({ uuid }) => byUuid.has(uuid))) return;
          store(index, { ...entry, [key]: references.map((reference) => ({ ...reference, ...byUuid.get(reference.uuid) })) });
          hasChanged = true;
        });
      }
      return hasChanged;
    },
  };
}
