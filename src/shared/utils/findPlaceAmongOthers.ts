/**
 * The index at which an entry belongs in a partly loaded, ordered array; -1 is the end.
 * An edited entry is in the array already and must not count as its own predecessor.
 */
export const findPlaceAmongOthers = <Entry extends { uuid: string }>(
  entries: readonly (Entry | undefined)[],
  { uuid }: Entry,
  comesLater: (other: Entry) => boolean,
) =>
  Array.from(entries)
    .filter((other) => other?.uuid !== uuid)
    .findIndex((other) => other && comesLater(other));
