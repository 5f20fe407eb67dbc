import type { SelectionFocus } from '../../contracts';

/** An item with the keys of its neighbours, the nearest first. */
export interface Place {
  key: string;
  after: string[];
  before: string[];
}

/** The number of neighbours to remember on each side, because several items may leave at once. */
const reach = 10;

export function findPlace(key: string, { locate }: Pick<SelectionFocus, 'locate'>): Place | undefined {
  const position = locate(key);
  if (!position) return undefined;
  function walk(distance: number) {
    const keys: string[] = [];
    for (let steps = distance; keys.length < reach; steps += Math.sign(distance)) {
      const neighbour = position!.keyAt(position!.index + steps);
      if (neighbour === undefined) break;
      keys.push(neighbour);
    }
    return keys;
  }
  const beside = { key, after: walk(1), before: walk(-1) };
  // An item that is alone has the groups before and after it as neighbours, behind their titles.
  return beside.after.length + beside.before.length > 0 ? beside : { key, after: walk(2), before: walk(-2) };
}

/** Whether the item is still next to some of its neighbours. Others may have been added, removed or moved by a few positions. */
export const isSamePlace = (one: Place, other: Place) =>
  one.after.some((key) => other.after.includes(key)) ||
  one.before.some((key) => other.before.includes(key)) ||
  one.after.length + one.before.length === 0;

/** Returns the item that takes the place of the one that has left: the next one, or the previous one at the end. */
export const findSuccessor = ({ after, before }: Place, { locate }: Pick<SelectionFocus, 'locate'>) =>
  [...after, ...before].find((key) => locate(key) !== undefined);
