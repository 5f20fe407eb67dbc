import type { DragOptions } from '../contracts';
import { restingBox } from './makeRoom';
import type { Point } from './press';

const isShown = (element: Element) => element.getClientRects().length > 0;

/** Returns the container's items, without floating copies and the elements that contain them. */
export const itemsIn = (container: Element) =>
  [...container.children].filter((child) => !child.matches('.gu-mirror, .tavrin-ui-drag-and-drop-mirror-container'));

/** Returns the elements of the container between which an item can be dropped. */
export const neighboursIn = (container: Element, item: Element) => itemsIn(container).filter((child) => child !== item && isShown(child));

/** Returns the element before which an item would be dropped at this point. Null means at the end. */
export function siblingAt(neighbours: Element[], { x, y }: Point, direction: DragOptions['direction'], isRightToLeft: boolean) {
  const isBeforeAcross = (left: number, right: number) => (isRightToLeft ? x > (left + right) / 2 : x < (left + right) / 2);
  const isBefore = (element: Element) => {
    const { left, right, top, bottom } = restingBox(element);
    if (direction === 'horizontal') return isBeforeAcross(left, right);
    if (direction === 'vertical') return y < (top + bottom) / 2;
    // for layouts with several items per line
    return y < top || (y <= bottom && isBeforeAcross(left, right));
  };
  return neighbours.find(isBefore) ?? null;
}

export interface Home {
  parent: Element;
  isLeft(item: Element): boolean;
  /** Works even if rows around the item have been added or removed since. */
  bringBack(item: Element): void;
}

export function homeOf(item: Element): Home {
  const parent = item.parentElement!;
  const nodes = [...parent.childNodes];
  const index = nodes.indexOf(item);
  const [before, after] = [nodes.slice(0, index), nodes.slice(index + 1)];
  const isStillThere = (node: Node) => node.parentNode === parent;
  const [previous, next] = [item.previousElementSibling, item.nextElementSibling];

  return {
    parent,
    isLeft: (moved) => moved.parentElement !== parent || (moved.previousElementSibling !== previous && moved.nextElementSibling !== next),
    bringBack(moved) {
      const follower = after.find(isStillThere);
      const predecessor = before.findLast(isStillThere);
      if (follower || !predecessor) parent.insertBefore(moved, follower ?? null);
      else predecessor.parentNode!.insertBefore(moved, predecessor.nextSibling);
    },
  };
}
