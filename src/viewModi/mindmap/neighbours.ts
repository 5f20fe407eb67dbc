/**
 * Finds the nodes that arrow keys lead to. The root is in column 0, and each node is one column further out than its parent, on its own
 * side.
 */
import { minBy, sortBy } from 'lodash-es';
import type { Node } from './bravinet/model';

export type Direction = 'left' | 'right' | 'up' | 'down';

export const columnOf = (node: Node): number => (node.parent ? columnOf(node.parent) + Math.sign(node.offset.x) : 0);

const listVisible = (node: Node): Node[] => [node, ...(node.foldChildren ? [] : node.getChildren().flatMap(listVisible))];

/** `lastVisited` contains a node id per column, so that moving back and forth follows the same path. */
export function findNeighbour(pivot: Node, direction: Direction, lastVisited: ReadonlyMap<number, string>): Node | undefined {
  const sign = direction === 'left' || direction === 'up' ? -1 : 1;
  const isVertical = direction === 'up' || direction === 'down';
  const column = columnOf(pivot) + (isVertical ? 0 : sign);
  const nodes = listVisible(pivot.getRoot()).filter((node) => columnOf(node) === column);
  const distanceOf = (node: Node) => sign * (node.getPosition().y - pivot.getPosition().y);

  if (isVertical) {
    const ahead = nodes.filter((node) => distanceOf(node) > 0);
    return minBy(ahead, distanceOf);
  }
  const related = nodes.filter((node) => node === pivot.parent || node.parent === pivot);
  return related.find(({ id }) => id === lastVisited.get(column)) ?? sortBy(related, (node) => Math.abs(distanceOf(node)))[0];
}
