import { minBy, sortBy } from 'lodash-es';
import { type NodePositions, offsetOf } from './geometry';
import { childrenOf, type MapNode, type MapTree, parentOf } from './mapTree';

export type Direction = 'left' | 'right' | 'up' | 'down';

/** Returns the node that an arrow key leads to, starting at the pivot or else at the root. */
export function findNeighbour(tree: MapTree, positions: NodePositions, pivot: MapNode | undefined, direction: Direction) {
  const xOf = ({ uuid }: MapNode) => offsetOf(positions, uuid).x;
  const yOf = ({ uuid }: MapNode) => offsetOf(positions, uuid).y;
  const towardsDirection = (node: MapNode) => (direction === 'down' ? -yOf(node) : yOf(node));
  const topLevel = childrenOf(tree);
  if (!pivot) {
    const isOnPreferredSide = (node: MapNode) => (direction === 'left' ? xOf(node) <= 0 : xOf(node) > 0);
    return sortBy(topLevel, [(node) => !isOnPreferredSide(node), towardsDirection]).at(0);
  }

  const parent = parentOf(tree, pivot);
  const isOnPivotSide = (node: MapNode) => Math.sign(xOf(node)) === Math.sign(xOf(pivot));
  if (direction === 'up' || direction === 'down') {
    const siblings = sortBy(parent ? childrenOf(tree, parent) : topLevel.filter(isOnPivotSide), towardsDirection);
    const index = siblings.findIndex(({ uuid }) => uuid === pivot.uuid);
    return index > 0 ? siblings[index - 1] : undefined;
  }
  const outwards = xOf(pivot) > 0 ? 'right' : 'left';
  if (direction === outwards) return minBy(childrenOf(tree, pivot), yOf);
  const otherSide = topLevel.filter((node) => !isOnPivotSide(node));
  return parent ?? minBy(otherSide, yOf);
}

/**
 * Returns the node and those that can take its place when it leaves: its siblings on the same side from there downwards, then upwards, then
 * those on the other side, and last its parent.
 */
export function findFamily(tree: MapTree, positions: NodePositions, node: MapNode): MapNode[] {
  const parent = parentOf(tree, node);
  const { x, y } = offsetOf(positions, node.uuid);
  const siblings = childrenOf(tree, parent).filter(({ uuid }) => uuid !== node.uuid);
  const distanceTo = ({ uuid }: MapNode) => offsetOf(positions, uuid).y - y;
  const nearestFirst = sortBy(siblings, [
    ({ uuid }) => Math.sign(offsetOf(positions, uuid).x) !== Math.sign(x),
    (sibling) => distanceTo(sibling) < 0,
    (sibling) => Math.abs(distanceTo(sibling)),
  ]);
  return [node, ...nearestFirst, ...(parent ? [parent] : [])];
}
