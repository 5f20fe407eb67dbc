import { sortBy, sumBy } from 'lodash-es';
import { baseLengthOfHierarchyValue } from '../../constants/filters';
import type { EntryColumns, ListElement, ListEntry, Uuid, ValuesByKey } from '../../records';
import { entryValueKey, getEntryValue } from './entryValue';

/** Says how an entry has changed after its position in the tree was recomputed. */
type SubentryPublishType = 'ADDED' | 'CHANGED' | 'REMOVED';

/** An entry that may lack some columns. */
type Values = Partial<EntryColumns> & Pick<EntryColumns, 'uuid'> & ValuesByKey & Record<string, unknown>;

const segments: string[] = [];
function toSegment(index: number): string {
  segments[index] ??= String(index + 1).padStart(baseLengthOfHierarchyValue, '0');
  return segments[index];
}

/** Entries without a value come first, then connected ones. */
const rankOf = (connected: unknown) => (connected === true ? 1 : connected === false ? 2 : 0);
/** Missing values come last. */
const toNumber = (value: unknown) => (value === undefined || value === null || Number.isNaN(Number(value)) ? Infinity : Number(value));

const topKeysOf = (tree: Pick<ListElement, 'uuid'>) => ({
  connected: entryValueKey(tree, 'connected'),
  sortOrder: entryValueKey(tree, 'sortOrder'),
});
type TopKeys = ReturnType<typeof topKeysOf>;

/** Sorts by the position that an entry gets below. Otherwise the next evaluation would move it again. */
const orderAtTop = (entry: Values, keys: TopKeys) =>
  [rankOf(entry[keys.connected]), toNumber(entry[keys.sortOrder] || entry.id), toNumber(entry.id)] as const;
type Order = ReturnType<typeof orderAtTop>;

function compareOrders(one: Order, other: Order): number {
  for (const part of [0, 1, 2] as const) if (one[part] !== other[part]) return one[part] - other[part];
  return 0;
}

/** The data that is needed to position a new entry at the top level of a tree. */
export interface TopLevel {
  /** Keyed by uuid. */
  orders: ReadonlyMap<Uuid, Order>;
  /** The number of all live entries, including descendants. */
  count: number;
}

/** Returns undefined if the tree has not been evaluated yet. */
export function findTopLevel(tree: Pick<ListElement, 'uuid'>, entries: Iterable<Partial<ListEntry>>): TopLevel | undefined {
  const keys = topKeysOf(tree);
  const orders = new Map<Uuid, Order>();
  let count = 0;
  for (const entry of entries as Iterable<object> as Iterable<Values>) {
    if (entry.deprecated_at) continue;
    const parents = getEntryValue(entry, tree, 'parents');
    if (!parents) return undefined;
    if (parents.length === 0) orders.set(entry.uuid, orderAtTop(entry, keys));
    count += 1;
  }
  return { orders, count };
}

/** Returns the top-level entries in their order, each with its new path. */
export function arrangeTopLevel(orders: TopLevel['orders']) {
  const sorted = new Map([...orders].sort(([, one], [, other]) => compareOrders(one, other)));
  return { sorted, paths: new Map([...sorted.keys()].map((uuid, index) => [uuid, toSegment(index)])) };
}

/**
 * Returns the path of a new connected entry without children at the top level. This is much faster than computing the paths after it.
 * Only entries of `topLevel` that have not changed since are considered. Returns undefined if a full evaluation is needed, or if
 * fewer than `least` entries may move.
 */
export function findPathAtTop(
  tree: Pick<ListElement, 'uuid'>,
  entry: Partial<ListEntry>,
  others: { topLevel: TopLevel | undefined; changed: TopLevel | undefined; isChanged(uuid: Uuid): boolean },
  least: number,
): string | undefined {
  const keys = topKeysOf(tree);
  const added = entry as object as Values;
  if (added[keys.connected] !== true || !added[keys.sortOrder] || getEntryValue(added, tree, 'references')?.length) return undefined;
  const { topLevel, changed, isChanged } = others;
  if (!topLevel || !changed) return undefined;
  const order = orderAtTop(added, keys);
  let before = 0;
  for (const [other, orderOfOther] of topLevel.orders) if (!isChanged(other) && compareOrders(orderOfOther, order) < 0) before += 1;
  for (const [other, orderOfOther] of changed.orders) if (other !== added.uuid && compareOrders(orderOfOther, order) < 0) before += 1;
  return topLevel.count - before < least ? undefined : toSegment(before);
}

/** The values that determine the position of an entry. */
type Place = Record<string, unknown>;

/** Compares texts, numbers, and arrays of them. */
const isSame = (one: unknown, other: unknown): boolean =>
  one === other ||
  (Array.isArray(one) && Array.isArray(other) && one.length === other.length && one.every((value, index) => value === other[index]));

/** Says that only the path has changed, either of the entry itself or because the path of its parent has changed. */
export type Renumbered = 'itself' | 'with parent';

interface Parameters<Entry> {
  listElement: Pick<ListElement, 'uuid'>;
  listEntriesByUuid: Record<Uuid, Entry>;
  /** Excludes entries from the tree. */
  isPartOfTree?: (listEntry: Entry) => boolean;
  markListEntryAsUpdated?: (listEntry: Entry, publishType: SubentryPublishType, renumbering: Renumbered | undefined) => void;
  /** Returns the copy to change, if the entries are shared. */
  copyBeforeChange?: (listEntry: Entry) => Entry;
  topLevelOrderWasAffected: boolean;
}

/**
 * Recomputes the tree values of all entries from their lists of children: path, ancestors and order. Entries are changed in place,
 * and each change is reported. Without `markListEntryAsUpdated`, nothing is changed. Removing an entry also removes its descendants,
 * and a removed entry below a live one is restored. This runs over whole lists, usually without finding a change.
 */
export function evaluateSubentryPathsForElement<Entry extends Partial<ListEntry>>({
  listElement: { uuid },
  listEntriesByUuid,
  isPartOfTree = () => true,
  markListEntryAsUpdated,
  copyBeforeChange = (listEntry) => listEntry,
  topLevelOrderWasAffected,
}: Parameters<Entry>): Record<Uuid, Entry> {
  const keys = {
    children: `${uuid}_references`,
    parents: `${uuid}_parents`,
    path: `${uuid}_path`,
    connected: `${uuid}_connected`,
    sortOrder: `${uuid}_sortOrder`,
  } as const;
  const entries = Object.values(listEntriesByUuid).filter(isPartOfTree) as object[] as Values[];
  const partsOfTree = new Set(entries.map((entry) => entry.uuid));
  const visited = new Set<Uuid>();

  function placeBelow(parent: Values, ancestors: Uuid[], entry: Values, segment: string): [Place, SubentryPublishType] {
    const place = {
      [keys.path]: `${parent[keys.path]}.${segment}`,
      [keys.connected]: parent[keys.connected],
      [keys.sortOrder]: null,
      [keys.parents]: isSame(ancestors, entry[keys.parents]) ? entry[keys.parents] : [...ancestors],
    };
    if (parent.deprecated_at) return [{ ...place, deprecated_at: entry.deprecated_at || parent.deprecated_at }, 'REMOVED'];
    return entry.deprecated_at ? [{ ...place, deprecated_at: null }, 'ADDED'] : [place, 'CHANGED'];
  }

  function placeAtTop(entry: Values, index: number): [Place, SubentryPublishType] {
    if (!topLevelOrderWasAffected) return [{}, 'CHANGED'];
    const sortOrder = entry[keys.sortOrder] || (entry.id ?? 1_000_000 + index);
    return [{ [keys.path]: toSegment(index), [keys.parents]: [], [keys.sortOrder]: sortOrder }, 'CHANGED'];
  }

  /**
   * Whether at most the number of the entry can change. This is true for almost all entries, so it determines the speed for a whole
   * list.
   */
  const staysInPlace = (entry: Values, parent: Values | undefined, ancestors: Uuid[]) =>
    parent
      ? !entry.deprecated_at &&
        !parent.deprecated_at &&
        entry[keys.sortOrder] === null &&
        entry[keys.connected] === parent[keys.connected] &&
        isSame(ancestors, entry[keys.parents])
      : topLevelOrderWasAffected && Boolean(entry[keys.sortOrder]) && entry[keys.parents]?.length === 0;

  function visit(entry: Values, index: number, parent?: Values, ancestors: Uuid[] = [], isParentRenumbered = false): void {
    if (visited.has(entry.uuid)) throw new Error('Cyclic hierarchy detected');
    visited.add(entry.uuid);

    let placed = entry;
    let isRenumbered = false;
    if (markListEntryAsUpdated && staysInPlace(entry, parent, ancestors)) {
      const segment = toSegment(index);
      const path = parent ? `${parent[keys.path]}.${segment}` : segment;
      isRenumbered = path !== entry[keys.path];
      if (isRenumbered) {
        const keepsSegment = isParentRenumbered && entry[keys.path]?.endsWith(`.${segment}`);
        placed = copyBeforeChange(entry as object as Entry) as object as Values;
        placed[keys.path] = path;
        markListEntryAsUpdated(placed as object as Entry, 'CHANGED', keepsSegment ? 'with parent' : 'itself');
      }
    } else if (markListEntryAsUpdated) {
      const [place, publishType] = parent ? placeBelow(parent, ancestors, entry, toSegment(index)) : placeAtTop(entry, index);
      const changedKeys = Object.keys(place).filter((key) => !isSame(place[key], entry[key]));
      isRenumbered = changedKeys.length === 1 && changedKeys[0] === keys.path;
      if (changedKeys.length > 0) {
        placed = Object.assign(copyBeforeChange(entry as object as Entry), place) as object as Values;
        markListEntryAsUpdated(placed as object as Entry, publishType, isRenumbered ? 'itself' : undefined);
      }
    }
    const children: Uuid[] = entry[keys.children] ?? [];
    if (children.length === 0) return;
    const ancestorsOfChildren = [...(placed[keys.parents] ?? []), placed.uuid];
    for (const [childIndex, childUuid] of children.entries()) {
      const child = listEntriesByUuid[childUuid] as object as Values | undefined;
      if (child && partsOfTree.has(childUuid)) visit(child, childIndex, placed, ancestorsOfChildren, isRenumbered);
    }
  }

  const allChildren = new Set<Uuid>();
  for (const entry of entries) for (const child of entry[keys.children] ?? []) allChildren.add(child);

  const topLevel = entries.filter((entry) => !allChildren.has(entry.uuid)).map((entry) => ({ entry, order: orderAtTop(entry, keys) }));
  topLevel.sort((one, other) => compareOrders(one.order, other.order));
  for (const [index, { entry }] of topLevel.entries()) visit(entry, index);
  return listEntriesByUuid;
}

/** Sorts parents before their children, so that entries that are removed or restored together keep their structure. */
export const putParentsFirst = <Entry extends object>(entries: readonly Entry[], trees: readonly Pick<ListElement, 'uuid'>[]): Entry[] =>
  sortBy(entries, (entry) => sumBy(trees, (tree) => getEntryValue(entry, tree, 'parents')?.length ?? 0));
