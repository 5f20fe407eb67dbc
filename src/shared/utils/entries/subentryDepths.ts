import { baseLengthOfHierarchyValue } from '../../constants/filters';

/** A row next to the position where an entry is dropped. Depths are those on the screen. */
export interface Neighbour {
  depth: number;
  path: string | undefined;
  /** Set if the row is collapsed and has children. A new child would not be visible. */
  hidesChildren: boolean;
}

interface DepthRange {
  min: number;
  max: number;
}

const firstSegment = '1'.padStart(baseLengthOfHierarchyValue, '0');

/** Returns the possible depths for an entry between two rows, so that it does not take over the children of another entry. */
export function findDepthRange(draggedDepth: number, previous: Neighbour | undefined, next: Neighbour | undefined): DepthRange {
  if (!previous) return { min: 0, max: 0 };
  const childDepth = previous.depth + (previous.hidesChildren ? 0 : 1);
  if (!next) return { min: 0, max: childDepth };
  const isBeforeSibling = draggedDepth > 0 && previous.depth < draggedDepth && next.depth === draggedDepth;
  const isBeforeFirstChild = next.depth > 0 && next.path === `${previous.path}.${firstSegment}`;
  return { min: next.depth, max: isBeforeSibling || isBeforeFirstChild ? next.depth : Math.max(next.depth, childDepth) };
}
