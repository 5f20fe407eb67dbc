/** The entries of a mind map as a tree. The SDK and the server maintain the keys that it is read from. */
import type { ListElement, ListEntry, Uuid } from '../../shared/records';
import { getEntryValue } from '../../shared/utils/entryValue';

export interface MapNode {
  uuid: Uuid;
  entry: ListEntry;
  /** The top-level ancestor first, the parent last. */
  ancestors: readonly Uuid[];
  children: readonly Uuid[];
}

/** In the order of the UUIDs, which no edit changes. */
export type MapTree = ReadonlyMap<Uuid, MapNode>;

export function toNode(entry: ListEntry, field: Pick<ListElement, 'uuid'>): MapNode {
  const read = (suffix: 'parents' | 'references') => getEntryValue(entry, field, suffix) ?? [];
  return { uuid: entry.uuid, entry, ancestors: read('parents'), children: read('references') };
}

export function toTree(entries: readonly ListEntry[], field: Pick<ListElement, 'uuid'>): MapTree {
  const sorted = [...entries].sort((one, other) => (one.uuid < other.uuid ? -1 : 1));
  return new Map(sorted.map((entry) => [entry.uuid, toNode(entry, field)]));
}

export const branchOf = ({ uuid, ancestors }: MapNode) => ancestors[0] ?? uuid;

export const parentOf = (tree: MapTree, { ancestors }: MapNode) => tree.get(ancestors[ancestors.length - 1]);

/** Without a node, the children of the root. */
export const childrenOf = (tree: MapTree, node?: MapNode): MapNode[] =>
  node ? node.children.flatMap((uuid) => tree.get(uuid) ?? []) : [...tree.values()].filter(({ ancestors }) => ancestors.length === 0);

export const descendantsOf = (tree: MapTree, { uuid }: MapNode) => [...tree.values()].filter(({ ancestors }) => ancestors.includes(uuid));

export const findVisibleNodes = (tree: MapTree, collapsed: ReadonlySet<Uuid>) =>
  [...tree.values()].filter(({ ancestors }) => !ancestors.some((uuid) => collapsed.has(uuid)));
