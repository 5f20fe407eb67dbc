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
type Records = Record<Key, unknown>;

/** The keys of the tree under which each list or workspace has a collection of records. */
export type CollectionKey =
  `${'entries' | 'elements' | 'filters' | 'views' | 'activities' | 'recurrenceRules'}PerList` | `${'views' | 'activities'}PerWorkspace`;
type ValueOf<Collection> = Collection[keyof Collection];
type Members = { [Tree in CollectionKey]: ValueOf<StateTree[Tree][number]> };
export type Member<Tree extends CollectionKey> = Members[Tree];

/**
 * A collection with few changed members on top of the one it came from. Copying the 10,000 entries of a list takes longer
 * than all else that a change needs, and most changes are never followed by a look at the whole list. So the copy is made
 * when somebody reads the collection as a whole; for everybody but `memberOf` and `setMember` it is an ordinary record.
 */
interface Layers {
  base: Records;
  /** Undefined: removed. */
  changes: Map<Key, unknown>;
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

function join({ base, changes }: Layers): Records {
  const whole = { ...base };
  for (const [name, value] of changes) {
    if (value === undefined) delete whole[name];
    else whole[name] = value;
  }
  return whole;
}

type AfterJoin = (whole: object, layers: Pick<Layers, 'base' | 'changes'>) => void;
const afterJoin: AfterJoin[] = [];
/** For what was computed from a collection and its layers: the joined one holds the same, and is final. */
export const onJoin = (listener: AfterJoin) => void afterJoin.push(listener);

function putLayers(record: object, key: Key, layers: Layers) {
  const put = (target: object, value: unknown) =>
    Object.defineProperty(target, key, { value, writable: true, enumerable: true, configurable: true });
  let whole: Records | undefined;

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

function copyOf(held: object | null | undefined): object {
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
export function layersOf<Tree extends CollectionKey>(data: StateTree, collections: Tree, id: number): Layered<Member<Tree>> {
  // a tree in a test may lack the key
  const record: StateTree[Tree] | undefined = data[collections];
  const layers = record && layersAt(record, id);
  const base = layers ? layers.base : (record?.[id] ?? {});
  const isBaseFinal = isFinal(base);
  const areChangesFinal = isBaseFinal && (!layers || finished.has(layers.owner));
  return { base, changes: layers?.changes ?? noChanges, isBaseFinal, areChangesFinal } as Layered<Member<Tree>>;
}

/** One member of a collection, such as an entry of a list. */
export function memberOf<Tree extends CollectionKey>(data: StateTree, collections: Tree, id: number, key: Key): Member<Tree> | undefined {
  const record: Record<number, Records> | undefined = data[collections];
  const layers = record && layersAt(record, id);
  const member = layers?.changes.has(key) ? layers.changes.get(key) : (layers?.base ?? record?.[id])?.[key];
  return member as Member<Tree> | undefined;
}

/** Puts a member into a collection of the working copy, or takes it out when there is no value. */
export function setMember<Tree extends CollectionKey>(
  data: StateTree,
  collections: Tree,
  id: number,
  key: Key,
  value: Member<Tree> | undefined,
): void {
  const record: Record<number, Records> = writable(data, collections);
  const layers = layersAt(record, id);
  // what was removed comes back at the end, for which the collection is needed as it is
  const isBack = layers?.changes.has(key) && layers.changes.get(key) === undefined;
  const areMany = layers !== undefined && layers.changes.size >= MOST_CHANGES;
  const isOwn = layers ? layers.owner === data && layers.changes.size >= MOST_CHANGES_IN_ONE_STEP : owners.get(record[id]) === data;

  if (isDraft(record) || isBack || isOwn) {
    const members: Records = writable(data, collections, id);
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

type ContainerKey = { [Tree in keyof StateTree]-?: NonNullable<StateTree[Tree]> extends object ? Tree : never }[keyof StateTree];
type Containers = { [Tree in ContainerKey]: NonNullable<StateTree[Tree]> };
type Inner = { [Tree in ContainerKey]: Containers[Tree][number & keyof Containers[Tree]] };

/**
 * The record or list at the path, free to be changed. `data` is a working copy of `changeTree` or a draft, which copies
 * by itself. Missing records are made.
 */
export function writable<Tree extends ContainerKey>(data: StateTree, tree: Tree): Containers[Tree];
export function writable<Tree extends ContainerKey>(data: StateTree, tree: Tree, id: number): Inner[Tree];
export function writable(data: StateTree, ...path: Key[]): object {
  let container: object = data;
  for (const key of path) {
    const record = container as Record<Key, object | null | undefined>;
    const held = record[key];
    container = held && (isDraft(held) || owners.get(held) === data) ? held : own(data, copyOf(held));
    if (container !== held) record[key] = container;
  }
  return container;
}
