import { isEqual } from 'lodash-es';

export interface ColumnChanges {
  /** Indices in the old columns. */
  removed: number[];
  /** Indices in the new columns, ascending. */
  added: number[];
}

/** Returns the steps from the old columns to the new ones. A moved column is removed and added. Returns null if several were moved. */
export function findColumnChanges(before: readonly string[], after: readonly string[]): ColumnChanges | null {
  const indicesOf = (keys: readonly string[], isChanged: (key: string) => boolean) =>
    keys.flatMap((key, index) => (isChanged(key) ? [index] : []));
  const kept = [before.filter((key) => after.includes(key)), after.filter((key) => before.includes(key))];
  const firstDifference = kept[0].findIndex((key, index) => key !== kept[1][index]);

  // The moved column is the first that differs, either in the old order or in the new one.
  for (const moved of firstDifference < 0 ? [undefined] : kept.map((keys) => keys[firstDifference])) {
    const [restBefore, restAfter] = kept.map((keys) => keys.filter((key) => key !== moved));
    if (!isEqual(restBefore, restAfter)) continue;
    return {
      removed: indicesOf(before, (key) => key === moved || !after.includes(key)),
      added: indicesOf(after, (key) => key === moved || !before.includes(key)),
    };
  }
  return null;
}
