let spare = new Uint32Array(0);

/**
 * A faster `filter` for long lists. The native one copies its result each time it grows, which takes longer than most tests. This one
 * first stores the positions of the matches in a reusable buffer.
 */
export function filterLongList<Element>(list: readonly Element[], test: (element: Element) => unknown): Element[] {
  const places = spare.length < list.length ? new Uint32Array(list.length) : spare;
  // use a new buffer if the test itself filters another list
  spare = new Uint32Array(0);
  let count = 0;
  for (let index = 0; index < list.length; index++) if (test(list[index])) places[count++] = index;
  const matches = list.slice(0, count);
  for (let index = 0; index < count; index++) matches[index] = list[places[index]];
  spare = places;
  return matches;
}

/** Moves an element within an array, in place. */
export function moveInArray<Element>(list: Element[], from: number, to: number): Element[] {
  if (from !== to) list.splice(to, 0, ...list.splice(from, 1));
  return list;
}

interface ArrayDifference<Element> {
  addedArrayElements: Element[];
  removedArrayElements: Element[];
  /** Keyed by identifier. Also contains elements that have only moved to make room for others. */
  changedPositionMap: Record<string, { fromIndex: number; toIndex: number }>;
}

/** Finds the elements that were added, removed or moved between the old and the new list. Ignores elements without an identifier. */
export function diffArrayWithObjects<Element extends object>(
  newList: readonly Element[],
  oldList: readonly Element[],
  identifier: (keyof Element & string) | ((element: Element) => unknown) = 'id' as keyof Element & string,
): ArrayDifference<Element> {
  const identify = (element: Element) => (typeof identifier === 'function' ? identifier(element) : element[identifier]);
  const indexById = (list: readonly Element[]) => {
    const positions = new Map<unknown, number>();
    list.forEach((element, index) => {
      const id = element && identify(element);
      if (id && !positions.has(id)) positions.set(id, index);
    });
    return positions;
  };
  const [newPositions, oldPositions] = [indexById(newList), indexById(oldList)];
  const missingIn = (list: readonly Element[], positions: Map<unknown, number>) =>
    list.filter((element) => {
      const id = element && identify(element);
      return id && !positions.has(id);
    });

  const changedPositionMap: ArrayDifference<Element>['changedPositionMap'] = {};
  oldList.forEach((element, fromIndex) => {
    const id = element && identify(element);
    const toIndex = newPositions.get(id);
    if (toIndex !== undefined && toIndex !== fromIndex) changedPositionMap[String(id)] = { fromIndex, toIndex };
  });

  return {
    addedArrayElements: missingIn(newList, oldPositions),
    removedArrayElements: missingIn(oldList, newPositions),
    changedPositionMap,
  };
}

/**
 * Moves an element directly after the anchor, in place. Moves it to the start if the anchor is -1 or missing. Does nothing if the
 * element itself is missing.
 */
export function moveObjectInArrayInFrontOfAnchor<Element extends object>(
  list: Element[],
  idToMove: unknown,
  anchorId: unknown,
  key: keyof Element & string = 'id' as keyof Element & string,
): void {
  const from = list.findIndex((element) => element[key] === idToMove);
  if (from < 0) return;
  const [moved] = list.splice(from, 1);
  const anchor = anchorId === -1 ? -1 : list.findIndex((element) => element[key] === anchorId);
  list.splice(anchor + 1, 0, moved);
}
