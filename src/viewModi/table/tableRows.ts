import type { ListElement, ListEntry, Uuid } from '../../shared/records';
import { entryValueKey, getEntryValue } from '../../shared/utils/entries/entryValue';

/** Loads a page of the filtered, sorted entries, without the excluded ones. */
export type LoadPage = (page: { skip: number; limit: number; excludeListEntryUUIDs: Uuid[] }) => PromiseLike<ListEntry[]>;

/** The most entries that one request asks for. */
const MOST_PER_REQUEST = 1000;

export type TableRows = ReturnType<typeof makeTableRows>;

/** The data rows of a table: how many there are, and the entries that are loaded. An entry is appended, never sorted in. */
export function makeTableRows(loadPage: LoadPage, onLoaded: () => void) {
  /** By data row; it has holes. */
  let listEntries: ListEntry[] = [];
  let rowIndices = new Map<Uuid, number>();
  let count = 0;
  /** They stand at the end, wherever the server sorts them. Requests leave them out, so that no entry has two rows. */
  let appended = new Set<Uuid>();
  /** Grows whenever the rows are renumbered: a response from before no longer fits its indices. */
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
      // A loaded entry has followed every change; the response may be older.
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
    /** In their order, without the holes. */
    getLoaded: () => Object.values(listEntries),

    /** Starts over, with a page that is loaded already. */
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

    /** Entries that are not loaded are ignored. Returns the indices that the rows had. */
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

    /** Brings the titles and states of linked entries up to date. Returns whether any row links to one of them. */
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
