/*
 * Tests the working copies against plain objects that undergo the same changes. Entries are set
 * and removed inside `changeTree`, then content, key order and object identity are compared in the
 * new tree and in former ones, which must not change. Reading a whole list merges its layers, so
 * it matters when the tests read. The last test follows postponed tasks by name.
 */
import { expect, it } from 'vitest';
import type { StateTree } from '../../types';
import { makeFreshTree } from './freshTree';
import { changeTree, complete, completeLater, memberOf, setMember, writable } from './workingCopy';

/** Returns a pseudo-random generator that always produces the same numbers. */
function makeRandom(seed: number) {
  let state = seed;
  return (below: number) => {
    // With the seed 7, the first state is 337897, so `random(4)` gives 1. Results run from 0 to
    // `below - 1`. The seed must not be 0, which would yield only zeros.
    state = (state * 48271) % 2147483647;
    return state % below;
  };
}

/** In these tests, entries are numbers. */
const put = setMember as (data: StateTree, tree: 'entriesPerList', id: number, key: string, value: unknown) => void;

const entriesOf = (tree: StateTree) => JSON.stringify(tree.entriesPerList);

it('equals plain copies in content and order, also in all former versions', () => {
  const random = makeRandom(7);
  let tree = makeFreshTree();
  let plain: Record<string, Record<string, any>> = {};
  const history: [StateTree, string][] = [];

  for (let step = 0; step < 2000; step++) {
    plain = structuredClone(plain);
    tree = changeTree(tree, (data) => {
      // The limit is drawn anew for each check, and 0 passes for any draw, so a step makes one to
      // four changes.
      for (let change = 0; change <= random(4); change++) {
        const [listId, uuid] = [random(3), `entry-${random(40)}`];
        plain[listId] ??= {};
        if (random(4) === 0) {
          delete plain[listId][uuid];
          put(data, 'entriesPerList', listId, uuid, undefined);
        } else {
          plain[listId][uuid] = step;
          put(data, 'entriesPerList', listId, uuid, step);
        }
        // sometimes read the whole list in between, which merges its layers, and sometimes write to it
        if (random(10) === 0) expect(data.entriesPerList[listId]).toEqual(plain[listId]);
        if (random(30) === 0) {
          writable(data, 'entriesPerList')[listId] = { first: step as never };
          plain[listId] = { first: step };
        }
        expect(memberOf(data, 'entriesPerList', listId, uuid)).toBe(plain[listId][uuid]);
      }
    });
    if (random(3) === 0) expect(entriesOf(tree)).toBe(JSON.stringify(plain));
    // Pushes the tree itself, not its text, so versions that were not read above can still have
    // layers when they are compared at the end.
    history.push([tree, JSON.stringify(plain)]);
  }
  for (const [former, expected] of history) expect(entriesOf(former)).toBe(expected);
});

it('contains the result of thousands of changes in one step, before and after the next one', () => {
  const first = changeTree(makeFreshTree(), (data) => put(data, 'entriesPerList', 1, 'old', 0));
  const plain: Record<string, number> = { old: 0 };
  const second = changeTree(first, (data) => {
    // 6000 exceeds the 5000 changes that one step keeps in layers, so `entry-5000` makes
    // `setMember` merge them, and the rest is written in place. Every seventh change also removes
    // an entry: 49 removes `entry-7`, and 0 removes the one it has just added.
    for (let change = 0; change < 6000; change++) {
      const key = `entry-${change}`;
      put(data, 'entriesPerList', 1, key, change);
      plain[key] = change;
      if (change % 7) continue;
      put(data, 'entriesPerList', 1, `entry-${change / 7}`, undefined);
      delete plain[`entry-${change / 7}`];
    }
  });
  const third = changeTree(second, (data) => put(data, 'entriesPerList', 1, 'new', 1));
  expect(entriesOf(third)).toBe(JSON.stringify({ 1: { ...plain, new: 1 } }));
  expect([second, first].map(entriesOf)).toEqual([JSON.stringify({ 1: plain }), '{"1":{"old":0}}']);
});

it('keeps the identity of a collection while nothing in it changes', () => {
  const first = changeTree(makeFreshTree(), (data) => put(data, 'entriesPerList', 1, 'a', {}));
  const second = changeTree(first, (data) => put(data, 'entriesPerList', 2, 'b', {}));
  // Both versions share one getter for list 1, which merges once and then returns the same object.
  expect(second.entriesPerList[1]).toBe(first.entriesPerList[1]);
  expect(first.entriesPerList[2]).toBe(undefined);
});

it('runs postponed work once, at the end of the step or when its result is requested', () => {
  const done: string[] = [];
  const tree = makeFreshTree();
  const changed = changeTree(tree, (data) => {
    const later = (name: string) =>
      completeLater(data, name, () => {
        done.push(name);
        put(data, 'entriesPerList', 1, name, done.length);
      });
    // The second `a 1` returns true although its task is dropped. `complete` then frees the name
    // `b 1`, so it can be registered again and runs a second time, after `a 1`.
    expect(['a 1', 'a 1', 'b 1'].map(later)).toEqual([true, true, true]);
    complete(data, 'b');
    expect(done).toEqual(['b 1']);
    later('b 1');
  });
  expect([done, changed.entriesPerList[1]]).toEqual([['b 1', 'a 1', 'b 1'], { 'b 1': 3, 'a 1': 2 }]);
  // the working copy is already finished
  expect(completeLater(changed, 'c', () => done.push('never'))).toBe(false);
});
