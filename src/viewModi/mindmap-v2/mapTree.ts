/** Stores the entries of a mind map as a tree. The SDK and the server maintain the values from which it is built. */
import { sortedIndexOf } from 'lodash-es';
import type { ListElement, ListEntry, Uuid } from '../../shared/records';
import { getEntryValue } from '../../shared/utils/entries/entryValue';

export interface MapNode {
  uuid: Uuid;
  /** Undefined until the server has stored the entry. */
  id: number;
  /** From the top-level ancestor to the parent. */
  ancestors: readonly Uuid[];
  children: readonly Uuid[];
}

/** Nodes are ordered by UUID, which no edit changes. They may be created on each access, so compare their UUIDs. */
export interface MapTree {
  readonly size: number;
  has(uuid: Uuid): boolean;
  get(uuid: Uuid): MapNode | undefined;
  values(): Iterable<MapNode>;
}

const none: readonly Uuid[] = [];

export function toNode(entry: ListEntry, field: Pick<ListElement, 'uuid'>): MapNode {
  const read = (suffix: 'parents' | 'references') => getEntryValue(entry, field, suffix) ?? none;
  return { uuid: entry.uuid, id: entry.id, ancestors: read('parents'), children: read('references') };
}

/** Stores the nodes in columns, which take a fraction of the memory of one object per node. */
class PackedTree implements MapTree {
  readonly size: number;
  readonly #uuids: Uuid[];
  readonly #ids: number[];
  readonly #ancestors: (readonly Uuid[])[];
  readonly #children: (readonly Uuid[])[];

  constructor(sorted: readonly MapNode[]) {
    this.size = sorted.length;
    this.#uuids = sorted.map(({ uuid }) => uuid);
    this.#ids = sorted.map(({ id }) => id);
    this.#ancestors = sorted.map(({ ancestors }) => ancestors);
    this.#children = sorted.map(({ children }) => children);
  }

  #at(index: number): MapNode {
    return { uuid: this.#uuids[index], id: this.#ids[index], ancestors: this.#ancestors[index], children: this.#children[index] };
  }
  has(uuid: Uuid) {
    return sortedIndexOf(this.#uuids, uuid) !== -1;
  }
  get(uuid: Uuid) {
    const index = sortedIndexOf(this.#uuids, uuid);
    return index === -1 ? undefined : this.#at(index);
  }
  *values() {
    for (let index = 0; index < this.size; index += 1) yield this.#at(index);
  }
}

export const toTree = (nodes: Iterable<MapNode>): MapTree =>
  new PackedTree([...nodes].sort((one, other) => (one.uuid < other.uuid ? -1 : 1)));

export const filterTree = (tree: MapTree, isKept: (node: MapNode) => boolean): MapTree => toTree([...tree.values()].filter(isKept));

export const branchOf = ({ uuid, ancestors }: MapNode) => ancestors[0] ?? uuid;

export const parentOf = (tree: MapTree, { ancestors }: MapNode) => {
  const parentUuid = ancestors.at(-1);
  return parentUuid ? tree.get(parentUuid) : undefined;
};

/** Returns the children of the root if there is no node. */
export const childrenOf = (tree: MapTree, node?: MapNode): MapNode[] =>
  node ? node.children.flatMap((uuid) => tree.get(uuid) ?? []) : [...tree.values()].filter(({ ancestors }) => ancestors.length === 0);

export const descendantsOf = (tree: MapTree, { uuid }: MapNode) => [...tree.values()].filter(({ ancestors }) => ancestors.includes(uuid));

export const findVisibleNodes = (tree: MapTree, collapsed: ReadonlySet<Uuid>): MapTree =>
  collapsed.size === 0 ? tree : filterTree(tree, ({ ancestors }) => !ancestors.some((uuid) => collapsed.has(uuid)));
