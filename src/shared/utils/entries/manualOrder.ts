import { listEntryReorderConfig } from '../../constants/lists';
import type { Uuid } from '../../records';

const { defaultStart, step } = listEntryReorderConfig;

interface Placed {
  uuid: Uuid;
  sortOrder?: number | string | null;
  deprecated_at?: unknown;
}

/** Returns the position of an entry in the manual order. Entries without a position come last. */
export function placeOf({ sortOrder }: Pick<Placed, 'sortOrder'>): number {
  const place = typeof sortOrder === 'number' ? sortOrder : Number.parseFloat(sortOrder ?? '');
  return Number.isNaN(place) ? Infinity : place;
}

/** Compares entries in the manual order. Entries with equal positions are ordered by uuid, so that every device shows the same order. */
export function compareInManualOrder(one: Placed, other: Placed): number {
  const [place, otherPlace] = [placeOf(one), placeOf(other)];
  if (place !== otherPlace) return place < otherPlace ? -1 : 1;
  return one.uuid === other.uuid ? 0 : one.uuid < other.uuid ? -1 : 1;
}

/** Returns the position between an entry and the next one, or one step after it if it is the last. */
export const findPlaceBetween = (own: number, next = Infinity): number => (next === Infinity ? own + step : (own + next) / 2);

/** Returns a position of its own for each entry, in the same order. */
export function separatePlaces<Entry extends Placed>(entries: readonly Entry[]): Map<Entry, number> {
  const places = new Map<Entry, number>();
  let last = -Infinity;
  for (const entry of entries.toSorted(compareInManualOrder)) {
    last = placeOf(entry) > last ? placeOf(entry) : last + step;
    places.set(entry, last);
  }
  return places;
}

export interface WantedPlace {
  /** The entry directly before. */
  beforeAnchorUuid: Uuid | null;
  shouldBeLastInGroup: boolean;
}

interface Move<Entry> {
  sortOrder: number;
  /** New positions of entries that have to make room. Usually empty. */
  shifted: ReadonlyMap<Entry, number>;
}

const nothingShifted: ReadonlyMap<never, number> = new Map<never, number>();

/**
 * Finds the position of an entry that is moved behind another one, or to the start or end of the list. The position of a removed entry
 * is not used again, because it may be restored. Returns undefined if the anchor is missing.
 */
export function planMove<Entry extends Placed>(
  entries: Iterable<Entry>,
  uuid: Uuid,
  { beforeAnchorUuid, shouldBeLastInGroup }: WantedPlace,
): Move<Entry> | undefined {
  const live: Entry[] = [];
  const taken = new Set<number>();
  let anchor: Entry | undefined;
  for (const entry of entries) {
    if (entry.uuid === beforeAnchorUuid) anchor = entry;
    if (entry.uuid === uuid || placeOf(entry) === Infinity) continue;
    if (entry.deprecated_at) taken.add(placeOf(entry));
    else live.push(entry);
  }
  if (beforeAnchorUuid && !anchor) return undefined;

  /** Halves the distance to the neighbour until the position is free. */
  const between = (neighbour: number, place: number): Move<Entry> => {
    let free = place;
    // each position is tried once, so this ends where the numbers cannot be halved any more
    while (taken.delete(free)) free = (neighbour + free) / 2;
    return { sortOrder: free, shifted: nothingShifted };
  };

  // The server assigns the last position to a new subentry, which has none until then.
  if (!anchor || placeOf(anchor) === Infinity) {
    const isLast = shouldBeLastInGroup || anchor !== undefined;
    if (!live.length) return between(defaultStart - step, defaultStart);
    const outermost = live.reduce(
      (place, entry) => (isLast ? Math.max(place, placeOf(entry)) : Math.min(place, placeOf(entry))),
      placeOf(live[0]),
    );
    return between(outermost, outermost + (isLast ? step : -step));
  }

  const own = placeOf(anchor);
  const behind = live.filter((entry) => compareInManualOrder(anchor, entry) < 0);
  const next = behind.reduce((nearest, entry) => Math.min(nearest, placeOf(entry)), Infinity);
  const place = findPlaceBetween(own, next);
  return own < place && place < next ? between(own, place) : makeRoom(own, behind.sort(compareInManualOrder));
}

/**
 * Moves as few of the next entries as possible, so that another one fits in front of them. This is necessary if they have the same
 * position as the anchor, or if the numbers in between are used up.
 */
function makeRoom<Entry extends Placed>(own: number, behind: readonly Entry[]): Move<Entry> {
  const firstOther = behind.findIndex((entry) => placeOf(entry) > own);
  let count = firstOther === -1 ? behind.length : firstOther;
  const distanceFor = (moved: number) => (moved < behind.length ? (placeOf(behind[moved]) - own) / (moved + 2) : step);
  while (count < behind.length && distanceFor(count) <= 4 * Number.EPSILON * Math.abs(placeOf(behind[count]))) count += 1;
  const distance = distanceFor(count);
  return {
    sortOrder: own + distance,
    shifted: new Map(behind.slice(0, count).map((entry, index) => [entry, own + distance * (index + 2)])),
  };
}
