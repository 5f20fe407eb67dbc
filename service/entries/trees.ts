import { isEqual, maxBy, minBy, pick } from 'lodash-es';
import type { ListElement, Uuid } from '../../src/shared/records';
import { compareInManualOrder } from '../../src/shared/utils/entries/manualOrder';
import { evaluateSubentryPathsForElement } from '../../src/shared/utils/entries/subentries';
import { subentryPathToDepth } from '../../src/shared/utils/entries/subentryPaths';
import { describedFailure, found } from '../http/errors';
import { elementsOf, isOfCategory } from '../lists/elements';
import { entriesOf, getEntry, getEntryByUuid, type StoredEntry, writeEntry, writePaths } from './store';

/** Keys of one Subentries field. `references` is the source of truth: all other values are derived from it. */
const keysOf = ({ uuid }: Pick<ListElement, 'uuid'>) => ({
  children: `${uuid}_references` as const,
  parents: `${uuid}_parents` as const,
  path: `${uuid}_path` as const,
  connected: `${uuid}_connected` as const,
  sortOrder: `${uuid}_sortOrder` as const,
});

export const treesOf = (listId: number) => elementsOf(listId).filter(isOfCategory('Subentries'));

const childrenOf = (entry: StoredEntry, key: `${string}_references`): Uuid[] => entry[key] ?? [];

const isLive = (entry: StoredEntry) => !entry.deprecated_at;

/** The entries that list this one as a child. Besides its parent, these can be archived entries. */
type Holders = ReadonlyMap<Uuid, readonly number[]>;

function findHolders(element: ListElement): Holders {
  const { children } = keysOf(element);
  const holders = new Map<Uuid, number[]>();
  for (const entry of entriesOf(element.listId).values()) {
    for (const uuid of childrenOf(entry, children)) {
      const held = holders.get(uuid);
      if (held) held.push(entry.id);
      else holders.set(uuid, [entry.id]);
    }
  }
  return holders;
}

/** Finds the holders in all trees of a list. The result stays valid as long as entries only leave their parents. */
export const findHoldersInTrees = (listId: number) => new Map(treesOf(listId).map((tree) => [tree, findHolders(tree)]));

/**
 * Repairs trees in which an entry has several places: it stays below the parent where it was last, and circles are broken. Requests can
 * no longer create such trees, but older ones are stored. Returns the children that each affected parent keeps.
 */
function findSurplusChildren(live: readonly StoredEntry[], keys: ReturnType<typeof keysOf>): Map<StoredEntry, Uuid[]> {
  const kept = new Map<StoredEntry, Uuid[]>();
  const childrenKeptBy = (parent: StoredEntry) => kept.get(parent) ?? childrenOf(parent, keys.children);
  const giveUp = (parent: StoredEntry, child: Uuid) =>
    kept.set(
      parent,
      childrenKeptBy(parent).filter((uuid) => uuid !== child),
    );
  const parents = live.filter((entry) => childrenOf(entry, keys.children).length);
  const parentOf = new Map<Uuid, StoredEntry>();
  for (const parent of parents) {
    const children = new Set(childrenOf(parent, keys.children));
    if (children.size < childrenOf(parent, keys.children).length) kept.set(parent, [...children]);
    for (const child of children) {
      const other = parentOf.get(child);
      const isFormerParent = other && getEntryByUuid(child)?.[keys.parents]?.at(-1) === parent.uuid;
      if (other) giveUp(isFormerParent ? other : parent, child);
      if (!other || isFormerParent) parentOf.set(child, parent);
    }
  }
  const checked = new Set<StoredEntry>();
  for (const start of parents) {
    const way = new Set<StoredEntry>();
    for (let step: StoredEntry | undefined = start; step && !checked.has(step); step = parentOf.get(step.uuid)) {
      way.add(step);
      const parent = parentOf.get(step.uuid);
      if (!parent || !way.has(parent)) continue;
      giveUp(parent, step.uuid);
      parentOf.delete(step.uuid);
    }
    for (const step of way) checked.add(step);
  }
  return kept;
}

/** Positions of entries at the top of a tree, by id. */
type TopPlaces = ReadonlyMap<number, { connected: boolean; sortOrder: number }>;

/** Recomputes the places of all live entries in a tree, and stores what has changed. */
export function arrangeTree(element: ListElement, topPlaces?: TopPlaces): void {
  const keys = keysOf(element);
  for (const [parent, children] of findSurplusChildren([...entriesOf(element.listId).values()].filter(isLive), keys)) {
    writeEntry(parent.id, { [keys.children]: children });
  }
  const stored = entriesOf(element.listId);
  const live = [...stored.values()].filter(isLive);
  const changed = new Set<StoredEntry>();
  const renumbered = new Set<StoredEntry>();
  // entries are changed in place, so copy the few values that are compared
  const placeOf = (entry: StoredEntry): object => ({
    id: entry.id,
    uuid: entry.uuid,
    deprecated_at: entry.deprecated_at,
    [keys.children]: entry[keys.children],
    [keys.parents]: entry[keys.parents],
    [keys.path]: entry[keys.path],
    [keys.connected]: topPlaces?.get(entry.id)?.connected ?? entry[keys.connected] ?? false,
    [keys.sortOrder]: topPlaces?.get(entry.id)?.sortOrder ?? entry[keys.sortOrder],
  });
  evaluateSubentryPathsForElement<StoredEntry>({
    listElement: element,
    listEntriesByUuid: Object.fromEntries(live.map((entry) => [entry.uuid, placeOf(entry) as StoredEntry])),
    markListEntryAsUpdated: (entry, _publishType, renumbering) => (renumbering ? renumbered : changed).add(entry),
    topLevelOrderWasAffected: true,
  });
  writePaths(keys.path, new Map([...renumbered].map((entry) => [found(stored.get(entry.id)), entry[keys.path] ?? ''])));
  for (const entry of changed) writeEntry(entry.id, pick(entry, [keys.parents, keys.path, keys.connected, keys.sortOrder]));
}

/** Connects the existing entries of the list, in their order. Otherwise its first timeline or mind map would be empty. */
export function arrangeNewTree(element: ListElement): void {
  const inOrder = [...entriesOf(element.listId).values()].filter(isLive).sort(compareInManualOrder);
  arrangeTree(element, new Map(inOrder.map(({ id }, index) => [id, { connected: true, sortOrder: index + 1 }])));
}

export function arrangeTrees(listId: number): void {
  for (const tree of treesOf(listId)) arrangeTree(tree);
}

/** Returns all descendants of an entry, live or removed, each once. Skips entries that `isShown` rejects, with everything below them. */
export function descendantsOf(entry: StoredEntry, element: ListElement, isShown = (_: StoredEntry) => true): StoredEntry[] {
  const { children } = keysOf(element);
  if (!childrenOf(entry, children).length) return [];
  const byUuid = new Map([...entriesOf(element.listId).values()].map((candidate) => [candidate.uuid, candidate]));
  const below = new Set<StoredEntry>();
  const collect = (parent: StoredEntry) => {
    for (const uuid of childrenOf(parent, children)) {
      const child = byUuid.get(uuid);
      if (!child || child.id === entry.id || below.has(child) || !isShown(child)) continue;
      below.add(child);
      collect(child);
    }
  };
  collect(entry);
  return [...below];
}

export const parentIn = (entry: StoredEntry, element: ListElement) => getEntryByUuid(entry[keysOf(element).parents]?.at(-1) ?? '');

/**
 * Removes an entry from the children of all its holders. An archived parent, to which an offline client has added it, would otherwise
 * claim it again when restored.
 */
export function leaveParents(entry: StoredEntry, element: ListElement, holders: Holders): void {
  const { children } = keysOf(element);
  for (const id of holders.get(entry.uuid) ?? []) {
    const held = childrenOf(found(getEntry(id)), children);
    if (held.includes(entry.uuid)) writeEntry(id, { [children]: held.filter((uuid) => uuid !== entry.uuid) });
  }
}

/** Updates the tree after an entry's children have changed: added ones leave their former parent, removed ones move to the top level. */
export function adoptChildren(after: StoredEntry, before: StoredEntry, element: ListElement): void {
  const keys = keysOf(element);
  const [held, former] = [childrenOf(after, keys.children), childrenOf(before, keys.children)];
  const ancestors = new Set([after.uuid, ...((after[keys.parents] as Uuid[] | undefined) ?? [])]);
  if (held.some((uuid) => ancestors.has(uuid))) throw describedFailure('API_VALIDATION_FAILED', 'ERRORS.ENTRY_BELOW_ITSELF');
  for (const uuid of former) {
    const child = held.includes(uuid) ? undefined : getEntryByUuid(uuid);
    if (child) writeEntry(child.id, { [keys.connected]: false });
  }
  const added = held.filter((uuid) => !former.includes(uuid));
  const holders = added.length ? findHolders(element) : new Map<Uuid, number[]>();
  for (const uuid of added) {
    const child = getEntryByUuid(uuid);
    const others = (holders.get(uuid) ?? []).filter((id) => id !== after.id);
    if (child) leaveParents(child, element, new Map([[uuid, others]]));
  }
  const isSame =
    isEqual(held, former) && after[keys.connected] === before[keys.connected] && after[keys.sortOrder] === before[keys.sortOrder];
  if (!isSame) arrangeTree(element);
}

/** Inserts entries below a parent: after a sibling, first (null) or last (undefined). */
export function insertChildren(parentId: number, element: ListElement, added: readonly Uuid[], anchor?: Uuid | null): void {
  const { children } = keysOf(element);
  const held = childrenOf(found(getEntry(parentId)), children);
  const index = anchor === undefined ? held.length : held.indexOf(anchor ?? '') + 1;
  writeEntry(parentId, { [children]: [...held.slice(0, index), ...added, ...held.slice(index)] });
}

/** Connects entries at the top level, in this order behind another one. `arrangeTree` must follow. */
export function connectBehind(anchor: StoredEntry, element: ListElement, added: readonly Uuid[]): void {
  const keys = keysOf(element);
  const start = anchor[keys.sortOrder] ?? 0;
  const isLater = (entry: StoredEntry) => isLive(entry) && entry[keys.connected] && (entry[keys.sortOrder] ?? 0) > start;
  const next = minBy([...entriesOf(element.listId).values()].filter(isLater), keys.sortOrder)?.[keys.sortOrder] ?? start + 1;
  added.forEach((uuid, index) => {
    const sortOrder = start + ((next - start) * (index + 1)) / (added.length + 1);
    writeEntry(found(getEntryByUuid(uuid)).id, { [keys.connected]: true, [keys.sortOrder]: sortOrder });
  });
}

const GAP = 0.0000001;
const first = (path: string, segments: number) => path.split('.').slice(0, segments).join('.');

export interface TreePlace {
  /** The entry directly above the new place. */
  anchor: StoredEntry | null;
  /** 0 is the top level. */
  depth: number;
  connected: boolean;
}

/** Finds the nearest remaining place for a move whose anchor was removed in the meantime. */
export function findRemainingPlace(entry: StoredEntry, element: ListElement, place: TreePlace): TreePlace {
  const { anchor, depth, connected } = place;
  if (!anchor?.deprecated_at) return place;
  const keys = keysOf(element);
  const way = [...((anchor[keys.parents] as Uuid[] | undefined) ?? []).map(getEntryByUuid), anchor];
  // Entries below a removed entry are removed too.
  const removedDepth = way.findIndex((step) => !step || step.deprecated_at);
  const [parent = null, removed] = removedDepth ? way.slice(removedDepth - 1) : [null, way[0]];
  if (depth < removedDepth) return { anchor: parent, depth, connected };

  const isBefore = (other: StoredEntry) =>
    !other.deprecated_at &&
    other.id !== entry.id &&
    other[keys.parents]?.at(-1) === parent?.uuid &&
    (parent || Boolean(other[keys.connected]) === Boolean(removed?.[keys.connected])) &&
    (other[keys.path] ?? '') < (removed?.[keys.path] ?? '');
  const sibling = maxBy([...entriesOf(element.listId).values()].filter(isBefore), keys.path);
  return { anchor: sibling ?? parent, depth: removedDepth, connected: removed?.[keys.connected] ?? connected };
}

/**
 * Keeps the parent that the user saw. The place only contains a depth, which means another parent if the entry above has moved
 * meanwhile.
 */
export function keepSeenParent(entry: StoredEntry, element: ListElement, place: TreePlace, parent: StoredEntry): TreePlace {
  const { parents } = keysOf(element);
  const ancestorsOf = (other: StoredEntry | null): Uuid[] => other?.[parents] ?? [];
  const isInside = parent.id === entry.id || ancestorsOf(parent).includes(entry.uuid);
  if (place.depth <= 0 || isInside || parent.deprecated_at) return place;
  const isAbovePlace = place.anchor?.id === parent.id || ancestorsOf(place.anchor).includes(parent.uuid);
  return { ...place, anchor: isAbovePlace ? place.anchor : parent, depth: ancestorsOf(parent).length + 1 };
}

/**
 * Moves an entry with all its descendants.
 *
 * | depth | place |
 * |---|---|
 * | 0 | behind the top ancestor of the anchor; first without an anchor |
 * | that of the anchor or less | behind that ancestor of the anchor which has this depth |
 * | more | first child of the anchor |
 */
export function moveInTree(entry: StoredEntry, element: ListElement, { anchor, depth, connected }: TreePlace): void {
  const keys = keysOf(element);
  const live = [...entriesOf(element.listId).values()].filter((candidate) => !candidate.deprecated_at);
  const isInside = anchor && (anchor.id === entry.id || anchor[keys.parents]?.includes(entry.uuid));
  if (isInside) throw describedFailure('API_VALIDATION_FAILED', 'ERRORS.ENTRY_BELOW_ITSELF');

  if (depth <= 0 || !anchor) {
    const topUuid = anchor?.[keys.parents]?.[0] ?? anchor?.uuid;
    const top = live
      .filter((candidate) => !candidate[keys.parents]?.length)
      .sort((one, other) => (one[keys.sortOrder] ?? Number.POSITIVE_INFINITY) - (other[keys.sortOrder] ?? Number.POSITIVE_INFINITY));
    const above = top.find(({ uuid }) => uuid === topUuid);
    const start = above?.[keys.sortOrder] ?? Number.NEGATIVE_INFINITY;
    const next = top.find((candidate) => candidate.id !== entry.id && (candidate[keys.sortOrder] ?? Number.NaN) > start);
    const [low, high] = [above?.[keys.sortOrder], next?.[keys.sortOrder]];
    const sortOrder = low == null ? (high == null ? 1 : high - GAP) : high == null ? low + GAP : (low + high) / 2;
    leaveParents(entry, element, findHolders(element));
    writeEntry(entry.id, { [keys.parents]: [], [keys.sortOrder]: sortOrder, [keys.connected]: above ? above[keys.connected] : connected });
    arrangeTree(element);
    return;
  }

  const path = anchor[keys.path] ?? '';
  const at = (wanted: string) => found(live.find((candidate) => candidate[keys.path] === wanted));
  const isBelowAnchor = depth > subentryPathToDepth(path);
  const parent = isBelowAnchor ? anchor : at(first(path, depth));
  const sibling = isBelowAnchor ? null : at(first(path, depth + 1));
  leaveParents(entry, element, findHolders(element));
  insertChildren(parent.id, element, [entry.uuid], sibling?.uuid ?? null);
  arrangeTree(element);
}
