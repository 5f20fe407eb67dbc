import { setImmediate as letOthersRun } from 'node:timers/promises';
import type { Database, Table } from '../db/database';
import { canWaitFor, ListNotRead } from '../http/caller';
import type { StoredEntry } from './store';

/** Shorter lists are read in one go, in about 20 ms. */
const FEW_ENTRIES = 1000;
const SLICE = 250;
const MAXIMAL_CACHED_LISTS = 50;
/** After changes to more entries than this, results computed from the list are recomputed from scratch. */
const MAXIMAL_WRITES = 100;
/** A rolled back write to the list makes its reading start again, so the attempts are limited. */
const MAXIMAL_ATTEMPTS = 5;

interface Reading {
  ofList: Map<number, StoredEntry>;
  /** The id up to which the list has been read. */
  last: number;
}

/** The latest writes to a list. */
interface Writes {
  /** The version of the list before them. */
  since: number;
  /** The version that the last write to an entry made, by its id. */
  versions: Map<number, number>;
}

type Change = (ofList: Map<number, StoredEntry>, entry: StoredEntry) => void;
const put: Change = (ofList, entry) => ofList.set(entry.id, entry);

/** Caches whole lists, since many clients read them repeatedly, for as long as nobody else writes to the table. */
export function makeCachedLists(entries: Table<StoredEntry>) {
  let cached = new Map<number, ReadonlyMap<number, StoredEntry>>();
  let readings = new Map<number, Reading>();
  let cachedFor = -1;
  /** Versions of the lists that were written to since `cachedSince`. */
  let versions = new Map<number, number>();
  let cachedSince = -1;
  let writes = new Map<number, Writes>();

  function forgetWhatOthersChanged(): void {
    if (cachedFor === entries.version()) return;
    cached = new Map();
    readings = new Map();
    versions = new Map();
    writes = new Map();
    cachedFor = cachedSince = entries.version();
  }

  /** After a rollback, drops only the lists that were written to, or all if somebody else has written too: then the versions differ. */
  entries.onRollback((before, last) => {
    if (cachedSince > before || cachedFor !== last) return;
    cachedFor = entries.version();
    for (const [listId, version] of versions) {
      if (version <= before) continue;
      cached.delete(listId);
      readings.delete(listId);
      writes.delete(listId);
      versions.set(listId, cachedFor);
    }
  });

  function noteWrite({ id, listId }: StoredEntry) {
    const known = writes.get(listId) ?? { since: versions.get(listId) ?? cachedSince, versions: new Map<number, number>() };
    cachedFor = entries.version();
    versions.set(listId, cachedFor);
    known.versions.set(id, cachedFor);
    if (known.versions.size > MAXIMAL_WRITES) writes.delete(listId);
    else writes.set(listId, known);
  }

  function keep(listId: number, ofList: ReadonlyMap<number, StoredEntry>) {
    cached.delete(listId);
    cached.set(listId, ofList);
    if (cached.size > MAXIMAL_CACHED_LISTS) cached.delete(cached.keys().next().value!);
    return ofList;
  }

  function readAtOnce(listId: number) {
    const isLong = () => entries.value<number>('count(*)', '"listId" = ?', listId) > FEW_ENTRIES;
    if (canWaitFor(listId) && isLong()) throw new ListNotRead(listId);
    return new Map(entries.where({ listId }).map((entry) => [entry.id, entry]));
  }

  /** Returns false once everything has been read. */
  function readSlice(listId: number, reading: Reading): boolean {
    const slice = entries.select('"listId" = ? AND id > ? ORDER BY id LIMIT ?', listId, reading.last, SLICE);
    for (const entry of slice) reading.ofList.set(entry.id, entry);
    reading.last = slice.at(-1)?.id ?? reading.last;
    return slice.length === SLICE;
  }

  async function readInSlices(listId: number, transaction: Database['transaction']): Promise<void> {
    let reading: Reading | undefined;
    for (let attempts = 0; ; await letOthersRun()) {
      const isOver = transaction(() => {
        forgetWhatOthersChanged();
        if (cached.has(listId)) return readings.delete(listId) || true;
        if (!reading || readings.get(listId) !== reading) {
          if (attempts++ === MAXIMAL_ATTEMPTS) return true;
          reading = { ofList: new Map(), last: 0 };
          readings.set(listId, reading);
        }
        if (readSlice(listId, reading)) return false;
        readings.delete(listId);
        keep(listId, reading.ofList);
        return true;
      });
      if (isOver) return;
    }
  }
  /** Requests that need the same list share one reading. */
  const underWay = new Map<number, Promise<void>>();

  function versionOf(listId: number): number {
    forgetWhatOthersChanged();
    return versions.get(listId) ?? cachedSince;
  }

  return {
    /** Changes with every write to the entries of this list, and rarely with writes to other lists. */
    versionOf,

    /** Returns the ids of entries written since the list had that version, or null if that is too long ago. */
    writtenSince(listId: number, version: number): number[] | null {
      if (version === versionOf(listId)) return [];
      const known = writes.get(listId);
      if (!known || version < known.since) return null;
      return [...known.versions].flatMap(([id, written]) => (written > version ? [id] : []));
    },

    /** Returns all entries of a list by id, removed ones included. Do not change them in place. */
    entriesOf(listId: number): ReadonlyMap<number, StoredEntry> {
      forgetWhatOthersChanged();
      return keep(listId, cached.get(listId) ?? readAtOnce(listId));
    },

    /** Like `entriesOf`, but returns undefined if the list is not in memory. */
    findCached(listId: number): ReadonlyMap<number, StoredEntry> | undefined {
      forgetWhatOthersChanged();
      return cached.get(listId);
    },

    /** Reads the list that a `ListNotRead` has named. */
    readList(listId: number, transaction: Database['transaction']): Promise<void> {
      const reading = underWay.get(listId) ?? readInSlices(listId, transaction).finally(() => underWay.delete(listId));
      underWay.set(listId, reading);
      return reading;
    },

    /** Applies writes to the cache. `before` is the version of the table before them. */
    keepInStep(before: number, written: readonly StoredEntry[], change: Change = put): void {
      if (before !== cachedFor) return;
      for (const entry of written) {
        const { id, listId } = entry;
        const reading = readings.get(listId);
        // entries that have not been read yet come with their slice
        const ofList = cached.get(listId) ?? (reading && id <= reading.last ? reading.ofList : undefined);
        if (ofList) change(ofList as Map<number, StoredEntry>, entry);
        noteWrite(entry);
      }
    },
  };
}
