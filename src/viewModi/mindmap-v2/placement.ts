/** Finds free places for nodes. */
import { sortBy } from 'lodash-es';
import type { Uuid } from '../../shared/records';
import { absoluteOffsetOf, type HeightOf, NODE_WIDTH, type NodePositions, offsetOf, type Point } from './geometry';
import { childrenOf, type MapNode, type MapTree, parentOf } from './mapTree';

const COLUMN_DISTANCE = 400;
export const ROW_DISTANCE = 100;
/** Two boxes are too close when they come within this distance on both axes. */
const GAP = 50;
/** If that leads farther away than this, a new node comes closer to others instead. */
const FAR = 500;
const SMALL_GAP = 20;

export interface PlacementContext {
  tree: MapTree;
  /** Only nodes that have an offset here are obstacles. */
  positions: NodePositions;
  heightOf: HeightOf;
}

/** Cards that were never in view may be as high as any other. Only a new entry has little more than its title. */
export function estimateHeights(measured: ReadonlyMap<Uuid, number>, positions: NodePositions, minHeight: number): HeightOf {
  const tallest = Math.max(minHeight, ...measured.values());
  return (uuid) => measured.get(uuid) ?? (positions[uuid] ? tallest : minHeight);
}

/** Sorts entries without an id last, since the server has not stored them yet. */
const inOrderOfCreation = (nodes: readonly MapNode[]) => sortBy(nodes, ({ id }) => id || Number.POSITIVE_INFINITY);

/**
 * Returns the nearest free offset from the parent or the root. Children are placed on their parent's side. The place is also free for
 * descendants that come along, which are mirrored if their node changes sides.
 */
function findFreePosition(
  uuid: Uuid,
  parent: MapNode | undefined,
  { tree, positions, heightOf }: PlacementContext,
  gap = GAP,
  descendants: readonly MapNode[] = [],
): Point {
  const origin = parent ? absoluteOffsetOf(positions, parent) : { x: 0, y: 0 };
  /** Keyed by UUID, with the offset from the node. */
  const cards = new Map<Uuid, Point>([[uuid, { x: 0, y: 0 }]]);
  for (const descendant of descendants) {
    const path = descendant.ancestors.slice(descendant.ancestors.indexOf(uuid) + 1);
    cards.set(descendant.uuid, absoluteOffsetOf(positions, { ...descendant, ancestors: path }));
  }
  const formerSide = offsetOf(positions, uuid).x < 0 ? -1 : 1;
  // Candidates form two columns, so a single pass over the obstacles finds all occupied rows.
  const takenRows = new Map([-1, 1].map((side) => [side, new Set<number>()]));
  for (const other of tree.values()) {
    if (cards.has(other.uuid) || !positions[other.uuid]) continue;
    const { x, y } = absoluteOffsetOf(positions, other);
    for (const [side, rows] of takenRows) {
      for (const [card, offset] of cards) {
        if (Math.abs(x - origin.x - side * (COLUMN_DISTANCE + formerSide * offset.x)) > NODE_WIDTH + gap) continue;
        const distance = y - origin.y - offset.y;
        const last = (distance + heightOf(other.uuid) + gap) / ROW_DISTANCE;
        for (let row = Math.ceil((distance - heightOf(card) - gap) / ROW_DISTANCE); row <= last; row++) rows.add(row);
      }
    }
  }
  for (let index = 0; ; index++) {
    const row = (Math.floor(index / 4) + 1) * (index % 2 === 0 ? -1 : 1);
    const isLeft = parent ? offsetOf(positions, parent.uuid).x < 0 : index % 3 === 0 || index % 4 === 0;
    const side = isLeft ? -1 : 1;
    if (!takenRows.get(side)?.has(row)) return { x: side * COLUMN_DISTANCE, y: row * ROW_DISTANCE };
  }
}

/** Returns an offset for a node that joins the map, near its siblings even if the map is full. */
export function findPositionForEntry(
  uuid: Uuid,
  parent: MapNode | undefined,
  context: PlacementContext,
  descendants?: readonly MapNode[],
): Point {
  const position = findFreePosition(uuid, parent, context, GAP, descendants);
  return Math.abs(position.y) > FAR ? findFreePosition(uuid, parent, context, SMALL_GAP, descendants) : position;
}

/** Returns new offsets for everything below the anchor, or for the whole map. Ignores nodes outside. */
export function arrangeChildren(anchor: MapNode | undefined, { tree, positions, heightOf }: PlacementContext): NodePositions {
  const arranged: Record<Uuid, Point> = anchor ? { [anchor.uuid]: offsetOf(positions, anchor.uuid) } : {};
  function arrange(parent?: MapNode) {
    const children = inOrderOfCreation(childrenOf(tree, parent)).filter(({ uuid }) => !arranged[uuid]);
    for (const { uuid } of children) arranged[uuid] = findFreePosition(uuid, parent, { tree, positions: arranged, heightOf });
    for (const child of children) arrange(child);
  }
  arrange(anchor);
  return arranged;
}

/** Returns offsets for the nodes that have none. */
export function placeNewNodes({ tree, positions, heightOf }: PlacementContext): NodePositions {
  const placed: Record<Uuid, Point> = {};
  const all = { ...positions };
  for (const node of inOrderOfCreation([...tree.values()].filter(({ uuid }) => !positions[uuid]))) {
    placed[node.uuid] = findPositionForEntry(node.uuid, parentOf(tree, node), { tree, positions: all, heightOf });
    all[node.uuid] = placed[node.uuid];
  }
  return placed;
}
