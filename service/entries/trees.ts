import { isEqual, maxBy, pick } from 'lodash-es';
import type { ListElement, Uuid } from '../../src/shared/records';
import { subentryPathToDepth } from '../../src/shared/utils/subentryPaths';
import { evaluateSubentryPathsForElement } from '../../src/shared/workerUtils/subentries';
import { failure, found } from '../http/errors';
import { elementsOf, isOfCategory } from '../lists/elements';
import { entriesOf, getEntry, getEntryByUuid, type StoredEntry, writeEntry, writePaths } from './store';

/** Keys of one Subentries field. `references` is the truth: everything else follows from it. */
const keysOf = ({ uuid }: Pick<ListElement, 'uuid'>) => ({
  children: `${uuid}_references`,
  parents: `${uuid}_parents`,
  path: `${uuid}_path` as const,
  connected: `${uuid}_connected`,
  sortOrder: `${uuid}_sortOrder`,
});

export const treesOf = (listId: number) => elementsOf(listId).filter(isOfCategory('Subentries'));

const childrenOf = (entry: StoredEntry, key: string): Uuid[] => entry[key] ?? [];

/** Works the places of all live entries in a tree out anew, and stores what has changed. */
export function arrangeTree(element: ListElement): void {
  const keys = keysOf(element);
  const stored = entriesOf(element.listId);
  const live = [...stored.values()].filter((entry) => !entry.deprecated_at);
  const changed = new Set<StoredEntry>();
  const renumbered = new Set<StoredEntry>();
  // entries are changed in place: copies of the little that counts here are cheap
  const placeOf = (entry: StoredEntry) => ({
    id: entry.id,
    uuid: entry.uuid,
    deprecated_at: entry.deprecated_at,
    [keys.children]: entry[keys.children],
    [keys.parents]: entry[keys.parents],
    [keys.path]: entry[keys.path],
    [keys.connected]: entry[keys.connected] ?? false,
    [keys.sortOrder]: entry[keys.sortOrder],
  });
  evaluateSubentryPathsForElement<any>({
    listElement: element,
    listEntriesByUuid: Object.fromEntries(live.map((entry) => [entry.uuid, placeOf(entry)])),
    markListEntryAsUpdated: (entry, _publishType, renumbering) => (renumbering ? renumbered : changed).add(entry),
    topLevelOrderWasAffected: true,
  });
  writePaths(keys.path, new Map([...renumbered].map((entry) => [found(stored.get(entry.id)), entry[keys.path]])));
  for (const entry of changed) writeEntry(entry.id, pick(entry, [keys.parents, keys.path, keys.connected, keys.sortOrder]));
}

export const arrangeTrees = (listId: number) => treesOf(listId).forEach(arrangeTree);

/** All entries below this one, live or removed, each once. */
export function descendantsOf(entry: StoredEntry, element: ListElement): StoredEntry[] {
  const { children } = keysOf(element);
  if (!childrenOf(entry, children).length) return [];
  const byUuid = new Map([...entriesOf(element.listId).values()].map((candidate) => [candidate.uuid, candidate]));
  const below = new Set<StoredEntry>();
  const collect = (parent: StoredEntry) => {
    for (const uuid of childrenOf(parent, children)) {
      const child = byUuid.get(uuid);
      if (!child || child.id === entry.id || below.has(child)) continue;
      below.add(child);
      collect(child);
    }
  };
  collect(entry);
  return [...below];
}

export const parentIn = (entry: StoredEntry, element: ListElement) => getEntryByUuid(entry[keysOf(element).parents]?.at(-1) ?? '');

/** Takes an entry out of its parent's children. */
export function leaveParent(entry: StoredEntry, element: ListElement): void {
  const { children } = keysOf(element);
  const parent = parentIn(entry, element);
  if (!parent || !childrenOf(parent, children).includes(entry.uuid)) return;
  writeEntry(parent.id, { [children]: childrenOf(parent, children).filter((uuid) => uuid !== entry.uuid) });
}

/** The tree follows new children of an entry: added ones leave their former parent, removed ones go to the top. */
export function adoptChildren(after: StoredEntry, before: StoredEntry, element: ListElement): void {
  const keys = keysOf(element);
  const [held, former] = [childrenOf(after, keys.children), childrenOf(before, keys.children)];
  const ancestors = new Set([after.uuid, ...((after[keys.parents] as Uuid[] | undefined) ?? [])]);
  if (held.some((uuid) => ancestors.has(uuid))) throw failure('API_VALIDATION_FAILED', 'An entry cannot be below itself.');
  for (const uuid of former) {
    const child = held.includes(uuid) ? undefined : getEntryByUuid(uuid);
    if (child) writeEntry(child.id, { [keys.connected]: false });
  }
  for (const uuid of held) {
    const child = former.includes(uuid) ? undefined : getEntryByUuid(uuid);
    if (child && child[keys.parents]?.at(-1) !== after.uuid) leaveParent(child, element);
  }
  const isSame =
    isEqual(held, former) && after[keys.connected] === before[keys.connected] && after[keys.sortOrder] === before[keys.sortOrder];
  if (!isSame) arrangeTree(element);
}

/** Puts entries below a parent: behind a sibling, first (null) or last (undefined). */
export function insertChildren(parentId: number, element: ListElement, added: readonly Uuid[], anchor?: Uuid | null): void {
  const { children } = keysOf(element);
  const held = childrenOf(found(getEntry(parentId)), children);
  const index = anchor === undefined ? held.length : held.indexOf(anchor ?? '') + 1;
  writeEntry(parentId, { [children]: [...held.slice(0, index), ...added, ...held.slice(index)] });
}

const GAP = 0.0000001;
const first = (path: string, segments: number) => path.split('.').slice(0, segments).join('.');

export interface TreePlace {
  /** The entry directly above the new place. */
  anchor: StoredEntry | null;
  /** 0: the top. */
  depth: number;
  connected: boolean;
}

/** For a move whose anchor was removed in the meantime: the nearest place that is left. */
export function findRemainingPlace(entry: StoredEntry, element: ListElement, place: TreePlace): TreePlace {
  const { anchor, depth, connected } = place;
  if (!anchor?.deprecated_at) return place;
  const keys = keysOf(element);
  const way = [...((anchor[keys.parents] as Uuid[] | undefined) ?? []).map(getEntryByUuid), anchor];
  // What is below a removed entry is removed too.
  const removedDepth = way.findIndex((step) => !step || step.deprecated_at);
  const [parent = null, removed] = removedDepth ? way.slice(removedDepth - 1) : [null, way[0]];
  if (depth < removedDepth) return { anchor: parent, depth, connected };

  const isBefore = (other: StoredEntry) =>
    !other.deprecated_at &&
    other.id !== entry.id &&
    other[keys.parents]?.at(-1) === parent?.uuid &&
    (parent || Boolean(other[keys.connected]) === Boolean(removed?.[keys.connected])) &&
    other[keys.path] < removed?.[keys.path];
  const sibling = maxBy([...entriesOf(element.listId).values()].filter(isBefore), keys.path);
  return { anchor: sibling ?? parent, depth: removedDepth, connected: removed?.[keys.connected] ?? connected };
}

/**
 * Moves an entry with all below it.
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
  if (isInside) throw failure('API_VALIDATION_FAILED', 'An entry cannot be moved below itself.');

  if (depth <= 0 || !anchor) {
    const topUuid = anchor?.[keys.parents]?.[0] ?? anchor?.uuid;
    const top = live
      .filter((candidate) => !candidate[keys.parents]?.length)
      .sort((one, other) => (one[keys.sortOrder] ?? Number.POSITIVE_INFINITY) - (other[keys.sortOrder] ?? Number.POSITIVE_INFINITY));
    const above = top.find(({ uuid }) => uuid === topUuid);
    const start = above?.[keys.sortOrder] ?? Number.NEGATIVE_INFINITY;
    const next = top.find((candidate) => candidate.id !== entry.id && candidate[keys.sortOrder] > start);
    const [low, high] = [above?.[keys.sortOrder], next?.[keys.sortOrder]];
    const sortOrder = low == null ? (high == null ? 1 : high - GAP) : high == null ? low + GAP : (low + high) / 2;
    leaveParent(entry, element);
    writeEntry(entry.id, { [keys.parents]: [], [keys.sortOrder]: sortOrder, [keys.connected]: above ? above[keys.connected] : connected });
    arrangeTree(element);
    return;
  }

  const path: string = anchor[keys.path];
  const at = (wanted: string) => found(live.find((candidate) => candidate[keys.path] === wanted));
  const isBelowAnchor = depth > subentryPathToDepth(path);
  const parent = isBelowAnchor ? anchor : at(first(path, depth));
  const sibling = isBelowAnchor ? null : at(first(path, depth + 1));
  leaveParent(entry, element);
  insertChildren(parent.id, element, [entry.uuid], sibling?.uuid ?? null);
  arrangeTree(element);
}
