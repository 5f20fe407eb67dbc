import { sortBy, sumBy } from 'lodash-es';
import { baseLengthOfHierarchyValue } from '../../constants/filters';
import type { EntryColumns, ListElement, ListEntry, Uuid, ValuesByKey } from '../../records';

/** Tells how an entry changed when its position in the tree was recomputed. */
type SubentryPublishType = 'ADDED' | 'CHANGED' | 'REMOVED';

/** An entry, of which some columns may be missing. */
type Values = Partial<EntryColumns> & Pick<EntryColumns, 'uuid'> & ValuesByKey & Record<string, unknown>;

const segments: string[] = [];
function toSegment(index: number): string {
  segments[index] ??= String(index + 1).padStart(baseLengthOfHierarchyValue, '0');
  return segments[index];
}

/** Entries without a value come first, then those that are connected. */
const rankOf = (connected: unknown) => (connected === true ? 1 : connected === false ? 2 : 0);
/** Missing values sort last. */
const toNumber = (value: unknown) => (value === undefined || value === null || Number.isNaN(Number(value)) ? Infinity : Number(value));

interface TopKeys {
  connected: `${Uuid}_connected`;
  sortOrder: `${Uuid}_sortOrder`;
}
/** By the place that an entry gets below, else the next evaluation would move it once more. */
const orderAtTop = (entry: Values, keys: TopKeys) =>
  [rankOf(entry[keys.connected]), toNumber(entry[keys.sortOrder] || entry.id), toNumber(entry.id)] as const;
type Order = ReturnType<typeof orderAtTop>;

function compareOrders(one: Order, other: Order): number {
  for (const part of [0, 1, 2] as const) if (one[part] !== other[part]) return one[part] - other[part];
  return 0;
}

/** The data needed to place a new entry at the top level of a tree. */
export interface TopLevel {
  /** By uuid. */
  orders: ReadonlyMap<Uuid, Order>;
  /** The number of all live entries, including those further down. */
  count: number;
}

/** Undefined when the tree has not been evaluated yet. */
export function findTopLevel({ uuid }: Pick<ListElement, 'uuid'>, entries: Iterable<Partial<ListEntry>>): TopLevel | undefined {
  const keys = { connected: `${uuid}_connected`, sortOrder: `${uuid}_sortOrder` } as const;
  const orders = new Map<Uuid, Order>();
  let count = 0;
  for (const entry of entries as Iterable<object> as Iterable<Values>) {
    if (entry.deprecated_at) continue;
    const parents = entry[`${uuid}_parents`];
    if (!parents) return undefined;
    if (parents.length === 0) orders.set(entry.uuid, orderAtTop(entry, keys));
    count += 1;
  }
  return { orders, count };
}

/** The top-level entries in their order, and the path that each gets there. */
export function arrangeTopLevel(orders: TopLevel['orders']) {
  const sorted = new Map([...orders].sort(([, one], [, other]) => compareOrders(one, other)));
  return { sorted, paths: new Map([...sorted.keys()].map((uuid, index) => [uuid, toSegment(index)])) };
}

/**
 * The path that a new connected entry without children gets at the top, from the present places of the others: known long
 * before the paths behind it. Of `topLevel` those count that have not changed since. Undefined when it takes an evaluation to tell, or when fewer than `least` entries may move.
 */
export function findPathAtTop(
  { uuid }: Pick<ListElement, 'uuid'>,
  entry: Partial<ListEntry>,
  others: { topLevel: TopLevel | undefined; changed: TopLevel | undefined; isChanged(uuid: Uuid): boolean },
  least: number,
): string | undefined {
  const keys = { connected: `${uuid}_connected`, sortOrder: `${uuid}_sortOrder` } as const;
  const added = entry as object as Values;
  if (added[keys.connected] !== true || !added[keys.sortOrder] || added[`${uuid}_references`]?.length) return undefined;
  const { topLevel, changed, isChanged } = others;
  if (!topLevel || !changed) return undefined;
  const order = orderAtTop(added, keys);
  let before = 0;
  for (const [other, orderOfOther] of topLevel.orders) if (!isChanged(other) && compareOrders(orderOfOther, order) < 0) before += 1;
  for (const [other, orderOfOther] of changed.orders) if (other !== added.uuid && compareOrders(orderOfOther, order) < 0) before += 1;
  return topLevel.count - before < least ? undefined : toSegment(before);
}

/** The values that say where an entry stands. */
type Place = Record<string, unknown>;

/** Compares texts, numbers, and lists of them. */
const isSame = (one: unknown, other: unknown): boolean =>
  one === other ||
  (Array.isArray(one) && Array.isArray(other) && one.length === other.length && one.every((value, index) => value === other[index]));

/** Only the path has changed: by itself, or because that of the parent has. */
export type Renumbered = 'itself' | 'with parent';

interface Parameters<Entry> {
  listElement: Pick<ListElement, 'uuid'>;
  listEntriesByUuid: Record<Uuid, Entry>;
  /** Leaves entries out, as if they were not among the given ones. */
  isPartOfTree?: (listEntry: Entry) => boolean;
  markListEntryAsUpdated?: (listEntry: Entry, publishType: SubentryPublishType, renumbering: Renumbered | undefined) => void;
  /** Where the entries are shared: the copy that takes the new place. */
  copyBeforeChange?: (listEntry: Entry) => Entry;
  topLevelOrderWasAffected: boolean;
}

/**
 * Computes the tree keys of all entries again from their lists of children: path, ancestors, order. Entries change in
 * place, each change is reported; without `markListEntryAsUpdated` nothing changes. Removal passes down the tree, and
 * a removed entry below one that is there comes back. It runs over whole lists, mostly to find that nothing changes.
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

  /** Whether the entry can at most get another number: so it is with nearly all, which decides how long a whole list takes. */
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

/** In this order, entries that are removed or restored together stay together: what is below one goes with it. */
export const putParentsFirst = <Entry extends object>(entries: readonly Entry[], trees: readonly Pick<ListElement, 'uuid'>[]): Entry[] =>
  sortBy(entries, (entry) => sumBy(trees, ({ uuid }) => (entry as object as Values)[`${uuid}_parents`]?.length ?? 0));
