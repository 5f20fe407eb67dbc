import { isDraft } from '../../../shared/produceState';
import type { StateTree } from '../../types';

/** The working copy in which a record or list was made: nobody else holds it, so that copy may change it in place. */
const owners = new WeakMap<object, StateTree>();

/** The working copies that have become trees: nothing that they own changes any more. */
const finished = new WeakSet<StateTree>();

/** The tasks that remain before each working copy is finished, by name. */
const completions = new WeakMap<StateTree, Map<string, () => void>>();

/**
 * Puts off what is computed over whole lists until all changes of the step are made, or until `complete` asks for it: once
 * for a hundred changes. Of several tasks with one name only the first is kept. Returns false for other trees, which have
 * no end: there the caller does it at once.
 */
export function completeLater(data: StateTree, name: string, task: () => void): boolean {
  const tasks = completions.get(data);
  if (tasks && !tasks.has(name)) tasks.set(name, task);
  return Boolean(tasks);
}

/** Does now what was put off under names that begin so. */
export function complete(data: StateTree, prefix = '') {
  const tasks = completions.get(data) ?? new Map<string, () => void>();
  for (const [name, task] of tasks) {
    if (!name.startsWith(prefix)) continue;
    tasks.delete(name);
    task();
  }
}

/**
 * A new tree with the changes, or the same when there are none. The resource handlers copy what they write to, once in
 * one step however many changes it has; everything else is shared with the old tree. Large values go in as they are:
 * unlike a general copy-on-write producer, nothing searches 10,000 new entries for drafts.
 */
export function changeTree(tree: StateTree, change: (data: StateTree) => unknown): StateTree {
  const data = { ...tree };
  completions.set(data, new Map());
  change(data);
  complete(data);
  completions.delete(data);
  finished.add(data);
  const keys = Object.keys(data) as (keyof StateTree)[];
  const isSame = keys.length === Object.keys(tree).length && keys.every((key) => key in tree && data[key] === tree[key]);
  return isSame ? tree : data;
}

/** Lets the working copy change the new record or list in place. */
export function own<Value extends object>(data: StateTree, value: Value): Value {
  owners.set(value, data);
  return value;
}

/* ------------------------------------------------------------------ layers */

type Key = string | number;

/**
 * A collection with few changed members on top of the one it came from. Copying the 10,000 entries of a list takes longer
 * than all else that a change needs, and most changes are never followed by a look at the whole list. So the copy is made
 * when somebody reads the collection as a whole; for everybody but `memberOf` and `setMember` it is an ordinary record.
 */
interface Layers {
  base: Record<Key, any>;
  /** Undefined: removed. */
  changes: Map<Key, any>;
  owner: StateTree;
}
/** Each change copies the ones before it, and what asks for the ends of a list walks over them. */
const MOST_CHANGES = 300;
/**
 * One step copies none of its own changes. A long queue is applied in one: once its layers were joined, each further new entry would
 * search the whole list for its place.
 */
const MOST_CHANGES_IN_ONE_STEP = 5000;

const layersOfGetters = new WeakMap<() => unknown, Layers>();
const layeredRecords = new WeakSet<object>();

const layersAt = (record: object, key: Key): Layers | undefined => {
  const getter = layeredRecords.has(record) ? Object.getOwnPropertyDescriptor(record, key)?.get : undefined;
  return getter && layersOfGetters.get(getter);
};

function join({ base, changes }: Layers): Record<Key, any> {
  const whole = { ...base };
  for (const [name, value] of changes) {
    if (value === undefined) delete whole[name];
    else whole[name] = value;
  }
  return whole;
}

type AfterJoin = (whole: Record<Key, any>, layers: Pick<Layers, 'base' | 'changes'>) => void;
const afterJoin: AfterJoin[] = [];
/** For what was computed from a collection and its layers: the joined one holds the same, and is final. */
export const onJoin = (listener: AfterJoin) => void afterJoin.push(listener);

function putLayers(record: object, key: Key, layers: Layers) {
  const put = (target: object, value: unknown) =>
    Object.defineProperty(target, key, { value, writable: true, enumerable: true, configurable: true });
  let whole: Record<Key, any> | undefined;

  function get(this: object) {
    if (!whole) {
      whole = own(layers.owner, join(layers));
      if (isFinal(whole)) for (const listener of afterJoin) listener(whole, layers);
    }
    put(this, whole);
    return whole;
  }
  function set(this: object, value: unknown) {
    put(this, value);
  }
  layersOfGetters.set(get, layers);
  layeredRecords.add(record);
  Object.defineProperty(record, key, { get, set, enumerable: true, configurable: true });
}

function copyOf(held: any): any {
  if (Array.isArray(held)) return [...held];
  if (!held || !layeredRecords.has(held)) return { ...held };
  const copy = Object.defineProperties({}, Object.getOwnPropertyDescriptors(held));
  layeredRecords.add(copy);
  return copy;
}

/** A collection as `base` with `changes` on top. What is final never changes again, so results computed from it can be kept. */
export interface Layered<Member> {
  base: Readonly<Record<Key, Member>>;
  /** Undefined: removed. */
  changes: ReadonlyMap<Key, Member | undefined>;
  isBaseFinal: boolean;
  areChangesFinal: boolean;
}

const noChanges = new Map<Key, never>();

/** Whether nobody changes this record in place any more, so that results computed from it can be kept. */
export function isFinal(record: object): boolean {
  const owner = owners.get(record);
  return !isDraft(record) && (!owner || finished.has(owner));
}

/** Reads a collection without making the copy that joins its layers. */
export function layersOf<Member>(data: StateTree, collections: keyof StateTree, id: Key): Layered<Member> {
  const record: any = data[collections];
  const layers = record && layersAt(record, id);
  const base = layers ? layers.base : (record?.[id] ?? {});
  const isBaseFinal = isFinal(base);
  const areChangesFinal = isBaseFinal && (!layers || finished.has(layers.owner));
  return { base, changes: layers?.changes ?? noChanges, isBaseFinal, areChangesFinal };
}

/** One member of a collection, such as an entry of a list. */
export function memberOf(data: StateTree, collections: keyof StateTree, id: Key, key: Key): any {
  const record: any = data[collections];
  const layers = record && layersAt(record, id);
  if (!layers) return record?.[id]?.[key];
  return layers.changes.has(key) ? layers.changes.get(key) : layers.base[key];
}

/** Puts a member into a collection of the working copy, or takes it out when there is no value. */
export function setMember(data: StateTree, collections: keyof StateTree, id: Key, key: Key, value: any): void {
  const record = writable(data, collections);
  const layers = layersAt(record, id);
  // what was removed comes back at the end, for which the collection is needed as it is
  const isBack = layers?.changes.has(key) && layers.changes.get(key) === undefined;
  const areMany = layers !== undefined && layers.changes.size >= MOST_CHANGES;
  const isOwn = layers ? layers.owner === data && layers.changes.size >= MOST_CHANGES_IN_ONE_STEP : owners.get(record[id]) === data;

  if (isDraft(record) || isBack || isOwn) {
    const members = writable(data, collections, id);
    if (value === undefined) delete members[key];
    else members[key] = value;
  } else if (layers?.owner === data) {
    layers.changes.set(key, value);
  } else if (!layers || areMany) {
    putLayers(record, id, { base: record[id] ?? {}, changes: new Map([[key, value]]), owner: data });
  } else {
    putLayers(record, id, { base: layers.base, changes: new Map(layers.changes).set(key, value), owner: data });
  }
}

/**
 * The record or list at the path, free to be changed. `data` is a working copy of `changeTree` or a draft, which copies
 * by itself. Missing records are made.
 */
export function writable(data: StateTree, ...path: (string | number)[]): any {
  let container: any = data;
  for (const key of path) {
    const held = container[key];
    if (!held || !(isDraft(held) || owners.get(held) === data)) container[key] = own(data, copyOf(held));
    container = container[key];
  }
  return container;
}
