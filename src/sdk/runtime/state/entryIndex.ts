import { chunk } from 'lodash-es';
import type { ListEntry, Uuid } from '../../../shared/records';
import { placeOf } from '../../../shared/utils/entries/manualOrder';
import type { StateTree } from '../../types';
import { type Layered, layersOf, onJoin, writable } from './workingCopy';

/**
 * Caches values that are computed from all entries of a list. The cache belongs to the large collection below the layers, which
 * rarely changes. The few changes in the layers are applied to the cached value, so that an edit neither iterates over the list nor
 * copies it.
 */

type Entries = Layered<ListEntry>;

function cached<Value>(cache: WeakMap<object, Value>, key: object, isFinal: boolean, compute: () => Value): Value {
  if (!isFinal) return compute();
  if (!cache.has(key)) cache.set(key, compute());
  return cache.get(key) as Value;
}

/** Entries without an id from the server come last. */
const idOf = ({ id }: ListEntry) => id ?? Number.MAX_SAFE_INTEGER;
const byId = (one: ListEntry, other: ListEntry) => idOf(one) - idOf(other);

const basesById = new WeakMap<object, readonly ListEntry[]>();
const listsById = new WeakMap<object, readonly ListEntry[]>();

const baseById = ({ base, isBaseFinal }: Entries) => cached(basesById, base, isBaseFinal, () => Object.values(base).sort(byId));

function positionOf(sorted: readonly ListEntry[], entry: ListEntry): number {
  let [low, high] = [0, sorted.length];
  while (low < high) {
    const middle = (low + high) >> 1;
    if (byId(sorted[middle], entry) < 0) low = middle + 1;
    else high = middle;
  }
  return sorted.indexOf(entry, low);
}

function applyChanges(entries: Entries): readonly ListEntry[] {
  const before = baseById(entries);
  const patched: (ListEntry | undefined)[] = before.slice();
  const added: ListEntry[] = [];
  let hasGaps = false;
  for (const [uuid, entry] of entries.changes) {
    const former = entries.base[uuid];
    const staysInPlace = former && entry && former.id === entry.id;
    if (former) patched[positionOf(before, former)] = staysInPlace ? entry : undefined;
    if (entry && !staysInPlace) added.push(entry);
    hasGaps ||= former && !staysInPlace;
  }
  const kept = (hasGaps ? patched.filter(Boolean) : patched) as ListEntry[];
  if (!added.length) return kept;
  const all = kept.concat(added.sort(byId));
  return kept.length && byId(kept[kept.length - 1], added[0]) > 0 ? all.sort(byId) : all;
}

const entriesIn = (data: StateTree, listId: number): Entries => layersOf(data, 'entriesPerList', listId);

/**
 * Returns all entries of a list, ordered by id, including removed ones. Returns the same array until one of them changes, so do not
 * modify it.
 */
export function entriesById(data: StateTree, listId: number): readonly ListEntry[] {
  const entries = entriesIn(data, listId);
  if (!entries.changes.size) return baseById(entries);
  return cached(listsById, entries.changes, entries.areChangesFinal, () => applyChanges(entries));
}

/** Returns the result of `summarize` for the entries below the layers, which is cached until they change, and the changes in the layers. */
export function summarizeEntries<Summary>(
  data: StateTree,
  listId: number,
  cache: WeakMap<object, Summary>,
  summarize: (entries: readonly ListEntry[]) => Summary,
) {
  const { base, changes, isBaseFinal } = entriesIn(data, listId);
  return { summary: cached(cache, base, isBaseFinal, () => summarize(Object.values(base))), base, changes };
}

/** `lowest` is Infinity if no entry has a position. */
interface PlaceRange {
  lowest: number;
  highest: number;
}

/** Also contains an entry at each end. While these do not move, the range can only grow. */
interface HeldRange extends PlaceRange {
  lowestUuid?: Uuid;
  highestUuid?: Uuid;
}

function extend(range: HeldRange, entry: ListEntry) {
  const place = placeOf(entry);
  if (place < range.lowest) {
    range.lowest = place;
    range.lowestUuid = entry.uuid;
  }
  if (place > range.highest && place < Infinity) {
    range.highest = place;
    range.highestUuid = entry.uuid;
  }
}

function rangeOf(entries: readonly ListEntry[]): HeldRange {
  const range: HeldRange = { lowest: Infinity, highest: -Infinity };
  for (const entry of entries) extend(range, entry);
  return range;
}

const rangesOfBases = new WeakMap<object, HeldRange>();

/** Extends the range by the changes since it was computed. Returns undefined if the first or last entry has moved. */
function widen(range: HeldRange, changes: Entries['changes']): HeldRange | undefined {
  const hasLeft = (uuid: Uuid | undefined, place: number) => {
    if (uuid === undefined || !changes.has(uuid)) return false;
    const entry = changes.get(uuid);
    return !entry || placeOf(entry) !== place;
  };
  if (hasLeft(range.lowestUuid, range.lowest) || hasLeft(range.highestUuid, range.highest)) return undefined;
  const widened = { ...range };
  // This runs for each new entry, so do not copy the changes, which may be hundreds.
  changes.forEach((entry) => {
    if (entry) extend(widened, entry);
  });
  return widened;
}

function findRange(data: StateTree, listId: number): HeldRange {
  const { base, changes, isBaseFinal } = entriesIn(data, listId);
  const range = cached(rangesOfBases, base, isBaseFinal, () => rangeOf(basesById.get(base) ?? Object.values(base)));
  return widen(range, changes) ?? rangeOf(entriesById(data, listId));
}

/** Returns the first and last position in the manual order, including removed entries. */
export function getPlaceRange(data: StateTree, listId: number): PlaceRange {
  const { lowest, highest } = findRange(data, listId);
  return { lowest, highest };
}

// The layers of a list are merged after every few hundred changes. Updates the caches at that point, or the next edit would have to sort
// and search all entries.
onJoin((whole, { base, changes: joined }) => {
  // the caches below only contain entries
  const changes = joined as Map<string | number, ListEntry | undefined>;
  if (basesById.has(base)) {
    const entries = { base: base as Record<Uuid, ListEntry>, changes, isBaseFinal: true, areChangesFinal: true };
    basesById.set(whole, listsById.get(changes) ?? applyChanges(entries));
  }
  const range = rangesOfBases.get(base);
  const widened = range && widen(range, changes);
  if (widened) rangesOfBases.set(whole, widened);
});

/**
 * Replaces many entries, which are given with their former positions in the manual order. The new collection is final: later changes
 * in the same step create a layer.
 */
export function replaceMany(data: StateTree, listId: number, versionOf: (entry: ListEntry) => ListEntry): Record<Uuid, ListEntry> {
  const { base, changes } = entriesIn(data, listId);
  const range = findRange(data, listId);
  const replaced: Record<Uuid, ListEntry> = {};
  for (const entry of Object.values(base)) if (!changes.has(entry.uuid)) replaced[entry.uuid] = versionOf(entry);
  for (const entry of changes.values()) if (entry) replaced[entry.uuid] = versionOf(entry);
  rangesOfBases.set(replaced, range);
  writable(data, 'entriesPerList')[listId] = replaced;
  return replaced;
}

/** Fills the caches after many entries have arrived, so that the user's first edit does not have to wait for that. */
export function indexEntries(data: StateTree, listId: number): void {
  // Reading the whole collection merges its layers.
  if (!data.entriesPerList[listId]) return;
  baseById(entriesIn(data, listId));
  getPlaceRange(data, listId);
}

/** Inserting and sorting this many entries takes about 3 ms. */
const SLICE = 5000;
const letOthersRun = () => new Promise((resolve) => setTimeout(resolve));

export interface PreparedEntries {
  byUuid: Record<Uuid, ListEntry>;
  byId: readonly ListEntry[];
}

/**
 * Prepares the entries of a list from the store for the state. This takes 150 ms for 50,000 entries, but requests are handled in
 * between.
 */
export async function prepareEntries(entries: readonly ListEntry[]): Promise<PreparedEntries> {
  const byUuid: Record<Uuid, ListEntry> = {};
  let runs: ListEntry[][] = [];
  for (const slice of chunk(entries, SLICE)) {
    if (runs.length) await letOthersRun();
    for (const entry of slice) byUuid[entry.uuid] = entry;
    runs.push(slice.sort(byId));
  }
  while (runs.length > 1) {
    const merged: ListEntry[][] = [];
    for (const pair of chunk(runs, 2)) {
      await letOthersRun();
      // the sort algorithm recognizes the two sorted parts and only merges them
      merged.push(pair.flat().sort(byId));
    }
    runs = merged;
  }
  return { byUuid, byId: runs[0] ?? [] };
}

export function putPreparedEntries(data: StateTree, listId: number, { byUuid, byId: sorted }: PreparedEntries): void {
  // mark it as final, so that later changes in the same step create a layer
  writable(data, 'entriesPerList')[listId] = byUuid;
  basesById.set(byUuid, sorted);
}
