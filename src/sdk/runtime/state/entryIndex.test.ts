/*
 * Compares the index by id and the range of positions with a plain Map that receives the same
 * random changes. Each of the 300 steps derives a new tree from the last one and checks it
 * afterwards, and at random also between the changes of a step.
 */
import { sortBy } from 'lodash-es';
import { expect, test } from 'vitest';
import type { ListEntry } from '../../../shared/records';
import type { StateTree } from '../../types';
import { entriesById, getPlaceRange } from './entryIndex';
import { makeFreshTree } from './freshTree';
import { changeTree, setMember } from './workingCopy';

test('the index by id and the range of positions are updated by every change, during and after a step', () => {
  // A fixed seed repeats the same sequence in each run, so a failure can be reproduced. The
  // products stay below 2^53 and are therefore exact.
  let seed = 1;
  const random = (limit: number) => {
    seed = (seed * 48_271) % 2_147_483_647;
    return seed % limit;
  };
  const plain = new Map<string, ListEntry>();
  function check(data: StateTree) {
    const expected = [...plain.values()];
    // Skips entries without a position but keeps 0. Without positions, the expected range is
    // Infinity to -Infinity.
    const places = expected.flatMap(({ sortOrder }) => sortOrder ?? []);
    const found = entriesById(data, 1);
    expect(found.map(({ id }) => id)).toEqual(sortBy(expected, 'id').map(({ id }) => id));
    // Compares by identity: the index must return the stored objects, not copies.
    expect(found.every((entry) => plain.get(entry.uuid) === entry)).toBe(true);
    expect(getPlaceRange(data, 1)).toEqual({ lowest: Math.min(...places), highest: Math.max(...places) });
  }

  let tree = makeFreshTree();
  for (let step = 0; step < 300; step++) {
    tree = changeTree(tree, (data) => {
      // Makes one to four changes, as random(4) yields 0 to 3.
      for (let change = random(4); change >= 0; change--) {
        // Just 25 ids, so that many changes replace or remove an existing entry.
        const id = random(25);
        const uuid = `entry-${id}`;
        const entry = { uuid, id: random(5) ? id : undefined, sortOrder: random(8) ? random(40) : undefined } as ListEntry;
        if (random(5)) plain.set(uuid, entry);
        else plain.delete(uuid);
        setMember(data, 'entriesPerList', 1, uuid, plain.get(uuid));
        // Reading the whole collection merges its layers.
        if (!random(10)) Object.keys(data.entriesPerList[1]);
        if (!random(2)) check(data);
      }
    });
    check(tree);
    // Without a change in between, the same array must come back.
    expect(entriesById(tree, 1)).toBe(entriesById(tree, 1));
  }
});
