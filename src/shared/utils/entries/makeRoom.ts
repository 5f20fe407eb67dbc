import { listEntryReorderConfig } from '../../constants/lists';

/**
 * Assigns new positions to items that have the same position as the anchor and come after it, so that another item can be inserted.
 * The given items must be complete, with the older ones first. Equal positions occur in copies that have kept the position of another
 * list.
 */
export function makeRoomBehind<Entry extends object>(
  entries: readonly Entry[],
  anchor: Entry | undefined,
  placeOf: (entry: Entry) => number,
): Map<Entry, number> {
  if (!anchor) return new Map();
  const own = placeOf(anchor);
  const equal = entries.slice(entries.indexOf(anchor) + 1).filter((entry) => placeOf(entry) === own);
  if (!equal.length) return new Map();
  const next = entries.reduce((nearest, entry) => (placeOf(entry) > own ? Math.min(nearest, placeOf(entry)) : nearest), Infinity);
  const distance = next === Infinity ? listEntryReorderConfig.step : (next - own) / (equal.length + 1);
  return new Map(equal.map((entry, index) => [entry, own + distance * (index + 1)]));
}
