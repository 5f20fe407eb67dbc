import { baseLengthOfHierarchyValue } from '../../constants/filters';

/** A row beside the place where an entry would be dropped. Depths are those on screen. */
export interface Neighbour {
  depth: number;
  path: string | undefined;
  /** Collapsed, with children: a new child would vanish in it. */
  hidesChildren: boolean;
}

interface DepthRange {
  min: number;
  max: number;
}

const firstSegment = '1'.padStart(baseLengthOfHierarchyValue, '0');

/** The depths at which an entry can stand between two rows without taking another entry's children. */
export function findDepthRange(draggedDepth: number, previous: Neighbour | undefined, next: Neighbour | undefined): DepthRange {
  if (!previous) return { min: 0, max: 0 };
  const childDepth = previous.depth + (previous.hidesChildren ? 0 : 1);
  if (!next) return { min: 0, max: childDepth };
  const isBeforeSibling = draggedDepth > 0 && previous.depth < draggedDepth && next.depth === draggedDepth;
  const isBeforeFirstChild = next.depth > 0 && next.path === `${previous.path}.${firstSegment}`;
  return { min: next.depth, max: isBeforeSibling || isBeforeFirstChild ? next.depth : Math.max(next.depth, childDepth) };
}
