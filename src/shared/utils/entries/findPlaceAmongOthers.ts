/**
 * Returns the index at which an entry belongs in a partly loaded, sorted array. An edited entry is already in the array, and must not
 * be treated as its own predecessor.
 */
export function findPlaceAmongOthers<Entry extends { uuid: string }>(
  entries: readonly (Entry | undefined)[],
  { uuid }: Entry,
  comesLater: (other: Entry) => boolean,
) {
  const others = Array.from(entries).filter((other) => other?.uuid !== uuid);
  const index = others.findIndex((other) => other && comesLater(other));
  return index === -1 ? others.length : index;
}
