import { isDraft } from '../../../shared/produceState';
import type { StateTree } from '../../types';

/** Maps new records and lists to the working copy that has created them. Only this copy may change them in place. */
const owners = new WeakMap<object, StateTree>();

/** The working copies that are finished. Nothing in them may be changed any more. */
const finished = new WeakSet<StateTree>();

/** The tasks that must run before each working copy is finished, by name. */
const completions = new WeakMap<StateTree, Map<string, () => void>>();

/**
 * Postpones a computation over whole lists until all changes of the step are made, or until `complete` is called. So it only runs
 * once for a hundred changes. If there are several tasks with the same name, only the first runs. Returns false if the tree is not a
 * working copy: the caller then has to do the work immediately.
 */
export function completeLater(data: StateTree, name: string, task: () => void): boolean {
  const tasks = completions.get(data);
  if (tasks && !tasks.has(name)) tasks.set(name, task);
  return Boolean(tasks);
}

/** Runs the postponed tasks whose names start with the prefix. */
export function complete(data: StateTree, prefix = '') {
  const tasks = completions.get(data) ?? new Map<string, () => void>();
  for (const [name, task] of tasks) {
    if (!name.startsWith(prefix)) continue;
    tasks.delete(name);
    task();
  }
}

/**
 * Returns a new tree with the changes, or the same tree if there are none. The resource handlers copy each object once per step
 * before they write to it, and share everything else with the old tree. Unlike Immer, this does not search large values, such as
 * 10,000 new entries, for drafts.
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

/** Allows the working copy to change the new record or list in place. */
export function own<Value extends object>(data: StateTree, value: Value): Value {
  owners.set(value, data);
  return value;
}

/* ------------------------------------------------------------------ layers */

type Key = string | number;
type Records = Record<Key, unknown>;

/** The keys of the tree that contain a collection of records for each list or workspace. */
export type CollectionKey =
  `${'entries' | 'elements' | 'filters' | 'views' | 'activities' | 'recurrenceRules'}PerList` | `${'views' | 'activities'}PerWorkspace`;
type ValueOf<Collection> = Collection[keyof Collection];
type Members = { [Tree in CollectionKey]: ValueOf<StateTree[Tree][number]> };
export type Member<Tree extends CollectionKey> = Members[Tree];

/**
 * A large collection with a few changes on top. Copying the 10,000 entries of a list takes longer than everything else in a change,
 * and most changes do not need the whole list. So the copy is only made when the collection is read as a whole. For all code except
 * `memberOf` and `setMember`, it is a normal object.
 */
interface Layers {
  base: Records;
  /** Undefined means removed. */
  changes: Map<Key, unknown>;
  owner: StateTree;
}
/** The limit keeps the layers small, because each change copies the previous ones. */
const MOST_CHANGES = 300;
/**
 * Within one step, the changes are not copied, so there can be more. This matters for a long queue, which is applied in one step. If
 * the layers were merged in between, each further new entry would search the whole list for its position.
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
/** Registers a listener that can transfer results to the merged collection, which has the same content and is final. */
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

/** A collection as `base` with `changes` on top. Final collections never change, so results that are computed from them can be cached. */
export interface Layered<Member> {
  base: Readonly<Record<Key, Member>>;
  /** Undefined means removed. */
  changes: ReadonlyMap<Key, Member | undefined>;
  isBaseFinal: boolean;
  areChangesFinal: boolean;
}

const noChanges = new Map<Key, never>();

/** Whether the record can no longer be changed in place, so that results computed from it can be cached. */
export function isFinal(record: object): boolean {
  const owner = owners.get(record);
  return !isDraft(record) && (!owner || finished.has(owner));
}

/** Reads a collection without merging its layers. */
export function layersOf<Tree extends CollectionKey>(data: StateTree, collections: Tree, id: number): Layered<Member<Tree>> {
  // trees in tests may lack the key
  const record: StateTree[Tree] | undefined = data[collections];
  const layers = record && layersAt(record, id);
  const base = layers ? layers.base : (record?.[id] ?? {});
  const isBaseFinal = isFinal(base);
  const areChangesFinal = isBaseFinal && (!layers || finished.has(layers.owner));
  return { base, changes: layers?.changes ?? noChanges, isBaseFinal, areChangesFinal } as Layered<Member<Tree>>;
}

/** Returns one member of a collection, such as an entry of a list. */
export function memberOf<Tree extends CollectionKey>(data: StateTree, collections: Tree, id: number, key: Key): Member<Tree> | undefined {
  const record: Record<number, Records> | undefined = data[collections];
  const layers = record && layersAt(record, id);
  const member = layers?.changes.has(key) ? layers.changes.get(key) : (layers?.base ?? record?.[id])?.[key];
  return member as Member<Tree> | undefined;
}

/** Sets a member of a collection in the working copy. Removes it if the value is undefined. */
export function setMember<Tree extends CollectionKey>(
  data: StateTree,
  collections: Tree,
  id: number,
  key: Key,
  value: Member<Tree> | undefined,
): void {
  const record: Record<number, Records> = writable(data, collections);
  const layers = layersAt(record, id);
  // A removed member that is added again comes last, which requires merging the layers.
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
 * Returns the record or list at the path, ready to be changed. `data` is a working copy of `changeTree` or a draft. Missing records
 * are created.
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
