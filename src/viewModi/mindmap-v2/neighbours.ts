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
