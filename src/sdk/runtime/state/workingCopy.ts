import { isDraft } from '../../../shared/produceState';
import type { StateTree } from '../../types';

/** The working copy in which a record or list was made: nobody else holds it, so that copy may change it in place. */
const owners = new WeakMap<object, StateTree>();

/**
 * A new tree with the changes, or the same when there are none. The resource handlers copy what they write to, once in
 * one step however many changes it has; everything else is shared with the old tree. Large values go in as they are:
 * unlike a general copy-on-write producer, nothing searches 10,000 new entries for drafts.
 */
export function changeTree(tree: StateTree, change: (data: StateTree) => unknown): StateTree {
  const data = { ...tree };
  change(data);
  const keys = Object.keys(data) as (keyof StateTree)[];
  const isSame = keys.length === Object.keys(tree).length && keys.every((key) => key in tree && data[key] === tree[key]);
  return isSame ? tree : data;
}

/** Lets the working copy change the new record or list in place. */
export function own<Value extends object>(data: StateTree, value: Value): Value {
  owners.set(value, data);
  return value;
}

/**
 * The record or list at the path, free to be changed. `data` is a working copy of `changeTree` or a draft, which copies
 * by itself. Missing records are made.
 */
export function writable(data: StateTree, ...path: (string | number)[]): any {
  let container: any = data;
  for (const key of path) {
    const held = container[key];
    if (!held || !(isDraft(held) || owners.get(held) === data)) {
      container[key] = own(data, Array.isArray(held) ? [...held] : { ...held });
    }
    container = container[key];
  }
  return container;
}
