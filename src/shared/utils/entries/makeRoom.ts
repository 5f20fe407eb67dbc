import { listEntryReorderConfig } from '../../constants/lists';

/**
 * New places for what shares the place of the anchor and comes after it: nothing can be put between equal places. The given ones
 * are all that count, the older first. Lists have such places from copies that kept the place of another list.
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
