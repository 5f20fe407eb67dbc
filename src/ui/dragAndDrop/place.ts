import type { DragOptions } from '../contracts';
import { restingBox } from './makeRoom';
import type { Point } from './press';

const isShown = (element: Element) => element.getClientRects().length > 0;

/** Without floating copies and the places for them. */
export const itemsIn = (container: Element) =>
  [...container.children].filter((child) => !child.matches('.gu-mirror, .tavrin-ui-drag-and-drop-mirror-container'));

/** The elements of the container between which an item can stand. */
export const neighboursIn = (container: Element, item: Element) => itemsIn(container).filter((child) => child !== item && isShown(child));

/** The one before which an item would stand that is let go there; null is the end. */
export function siblingAt(neighbours: Element[], { x, y }: Point, direction: DragOptions['direction'], isRightToLeft: boolean) {
  const isBeforeAcross = (left: number, right: number) => (isRightToLeft ? x > (left + right) / 2 : x < (left + right) / 2);
  const isBefore = (element: Element) => {
    const { left, right, top, bottom } = restingBox(element);
    if (direction === 'horizontal') return isBeforeAcross(left, right);
    if (direction === 'vertical') return y < (top + bottom) / 2;
    // lines of several
    return y < top || (y <= bottom && isBeforeAcross(left, right));
  };
  return neighbours.find(isBefore) ?? null;
}

export interface Home {
  parent: Element;
  isLeft(item: Element): boolean;
  /** Also when rows around it have come and gone since. */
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
