import type { ListEntry, Uuid } from '../../shared/records';

/**
 * The entries by display position, with holes where nothing is loaded yet. The host owns the array, and the column changes it in
 * place.
 */
export type Slots = (ListEntry | undefined)[];

export interface CardColumnHost {
  getSlots(): Slots;
  getFilteredTotal(): number;
  loadListEntries(range: { skip: number; limit: number }): PromiseLike<ListEntry[]>;
  isListEntryValid(listEntry: ListEntry): boolean;
  matchesFilter(listEntry: ListEntry): boolean;
  /** Returns -1 for the end. */
  findIndex(listEntry: ListEntry): number;
  /** If `matchesFilter` is false, only the total of valid entries has changed, and no row. */
  onTotalChanged(amount: number, matchesFilter: boolean): void;
  /** Whether the column shows archived entries. It then adds the entries that are removed from the list. */
  isArchive: boolean;
  listId: number | undefined;
}

export interface CardColumnRows {
  add(index: number): void;
  remove(index: number): void;
  update(index: number, listEntry: ListEntry): void;
  /** Shows the host's current total. Only rows from this index on may have changed. */
  redraw(from: number): void;
  /** Discards the ranges requested so far, since their positions no longer refer to the same entries. */
  forgetRanges(): void;
}

/**
 * Restoring an entry and creating one both arrive as "added". Entries younger than this were created, so they have not left the
 * archive.
 */
const NEW_ENTRY_AGE_MS = 5000;

/** Updates a partly loaded, ordered array of entries from the store's events, and counts each entry once. */
export function makeCardColumn(host: CardColumnHost, rows: CardColumnRows) {
  const { isArchive } = host;
  const added = new Set<Uuid>();
  const removed = new Set<Uuid>();
  /** Entries added where nothing is loaded yet. The range load will return them. */
  const waiting = new Set<Uuid>();
  /** Incremented whenever positions shift, which makes the ranges that are being loaded outdated. */
  let version = 0;

  function shifted() {
    version += 1;
    rows.forgetRanges();
  }
  const indexOf = ({ uuid, listId }: ListEntry) => host.getSlots().findIndex((entry) => entry?.uuid === uuid && entry.listId === listId);
  function report(amount: number, matchesFilter: boolean) {
    if (amount !== 0) host.onTotalChanged(amount, matchesFilter);
  }
  function putAt(index: number, entry: ListEntry | undefined) {
    const slots = host.getSlots();
    slots.length = Math.max(slots.length, index);
    slots.splice(index, 0, entry);
  }
  function markAdded({ uuid }: ListEntry) {
    added.add(uuid);
    removed.delete(uuid);
  }
  function markRemoved({ uuid }: ListEntry) {
    removed.add(uuid);
    added.delete(uuid);
    waiting.delete(uuid);
  }

  /** Both `start` and `end` are included. */
  async function loadRange({ start, end }: { start: number; end: number }): Promise<Slots> {
    const total = host.getFilteredTotal();
    const limit = Math.min(end + 1, total) - start;
    if (limit <= 0) return [];
    const read = () => Array.from({ length: limit }, (_, offset) => host.getSlots()[start + offset]);
    if (read().every(Boolean)) return read();

    const requested = version;
    const entries = await host.loadListEntries({ skip: start, limit });
    if (requested !== version) return loadRange({ start, end });
    const slots = host.getSlots();
    entries.forEach((entry, offset) => {
      slots[start + offset] = entry;
      waiting.delete(entry.uuid);
    });
    // An edited entry that was not loaded is counted as new, although it may have been there already. In that case its spare row is
    // removed again.
    const spare = start + limit === total ? Math.min(limit - entries.length, added.size) : 0;
    if (spare > 0) {
      slots.length = Math.min(slots.length, total - spare);
      shifted();
      report(-spare, true);
      rows.redraw(slots.length);
    }
    return read();
  }

  function update(from: number, entry: ListEntry) {
    const slots = host.getSlots();
    slots[from] = entry;
    const found = host.findIndex(entry);
    const to = found === -1 ? slots.length - 1 : Math.min(found, slots.length - 1);
    if (to === from) {
      rows.update(from, entry);
      return;
    }
    slots.splice(from, 1);
    putAt(to, entry);
    shifted();
    rows.remove(from);
    rows.add(to);
  }

  function insertOrUpdate(entry: ListEntry) {
    const loadedAt = indexOf(entry);
    if (loadedAt !== -1) {
      update(loadedAt, entry);
      return;
    }
    if (waiting.has(entry.uuid) || added.has(entry.uuid)) return;
    const slots = host.getSlots();
    const total = host.getFilteredTotal();
    const found = host.findIndex(entry);
    const index = Math.min(found === -1 ? slots.length : found, total);
    const isInGap = index < total && !slots[index];
    if (isInGap) waiting.add(entry.uuid);
    putAt(index, isInGap ? undefined : entry);
    markAdded(entry);
    shifted();
    // Report the total before adding the row, because the row's range is limited by the total. A scroller that is created by this
    // report already includes the row.
    report(1, true);
    rows.add(index);
  }

  function removeRow(index: number, entry: ListEntry) {
    markRemoved(entry);
    host.getSlots().splice(index, 1);
    shifted();
    report(-1, true);
    rows.remove(index);
  }

  /** The entry was somewhere in a gap, so all positions after the first gap are unknown now. */
  function removeUnloaded(count: number) {
    const slots = host.getSlots();
    const firstGap = slots.findIndex((entry) => !entry);
    if (firstGap !== -1) slots.length = firstGap;
    const unloaded = Math.min(count, host.getFilteredTotal() - slots.length);
    if (unloaded <= 0) return;
    shifted();
    report(-unloaded, true);
    rows.redraw(slots.length);
  }

  function takeIn(entries: readonly ListEntry[]) {
    let filteredOut = 0;
    for (const entry of entries) {
      if ((!isArchive && entry.deprecated_at) || !host.isListEntryValid(entry)) continue;
      if (host.matchesFilter(entry)) insertOrUpdate(entry);
      else if (!added.has(entry.uuid)) {
        markAdded(entry);
        filteredOut += 1;
      }
    }
    report(filteredOut, false);
  }

  function takeOut(entries: readonly ListEntry[]) {
    const isCandidate = (entry: ListEntry) =>
      isArchive
        ? entry.listId === host.listId && !(Date.now() - Date.parse(entry.created_at) < NEW_ENTRY_AGE_MS)
        : host.isListEntryValid(entry);
    let unloaded = 0;
    let filteredOut = 0;
    for (const entry of entries) {
      if (removed.has(entry.uuid)) continue;
      const index = indexOf(entry);
      if (index !== -1 && (!isArchive || isCandidate(entry))) removeRow(index, entry);
      else if (isCandidate(entry)) {
        markRemoved(entry);
        if (host.matchesFilter(entry)) unloaded += 1;
        else filteredOut += 1;
      }
    }
    if (unloaded > 0) removeUnloaded(unloaded);
    report(-filteredOut, false);
  }

  return {
    loadRange,
    onAdded: isArchive ? takeOut : takeIn,
    onRemoved: isArchive ? takeIn : takeOut,
    /** An entry that no longer matches the filter keeps its row, so that it does not disappear while the user edits it. */
    onChanged(entries: readonly ListEntry[]) {
      for (const entry of entries) {
        if (!host.isListEntryValid(entry)) {
          const index = indexOf(entry);
          if (index !== -1) removeRow(index, entry);
        } else if (host.matchesFilter(entry)) insertOrUpdate(entry);
      }
    },
    /** Called when the host has a new array and new totals, which include all changes so far. */
    restart() {
      waiting.clear();
      shifted();
    },

    // During a drag, the scroller moves its rows itself.
    dragWithin(from: number, to: number) {
      putAt(to, host.getSlots().splice(from, 1)[0]);
      shifted();
    },
    dragOut(index: number) {
      const [entry] = host.getSlots().splice(index, 1);
      if (entry) markRemoved(entry);
      shifted();
      report(-1, true);
    },
    dragIn(index: number, entry: ListEntry) {
      putAt(index, entry);
      markAdded(entry);
      shifted();
      report(1, true);
    },
  };
}
