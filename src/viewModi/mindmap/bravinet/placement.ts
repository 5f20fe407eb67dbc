/** Positions new nodes, and determines when the drawing area must grow. */
import { config } from './config';
import { type Coordinates, type Node, Point } from './model';

/** Returns a colour for a branch that starts at the root. */
export const randomColor = () =>
  config.getNextBranchColor?.() ??
  `#${Math.floor(Math.random() * 2 ** 24)
    .toString(16)
    .padStart(6, '0')}`;

/** Nodes that are closer than this would cover each other. */
const HEIGHT_PER_NODE = 100;

/** Returns a position for a child of the root, next to its siblings. */
export function randomAutoPosition(siblings: readonly Node[]) {
  const [signX, signY] = [Math.random(), Math.random()].map((value) => (value > 0.49 ? 1 : -1));
  const [width, height] = [250 * Math.random(), 250 * Math.random()];
  const x = signX * (100 + (config.estimatedNodeWidth || width));
  const taken = siblings.filter(({ offset }) => sideOf(offset.x) === sideOf(x)).map(({ offset }) => offset.y);
  let y = signY * height;
  // each step passes at least one sibling, even if its sum is rounded
  for (let other: number | undefined; ; y = other + signY * HEIGHT_PER_NODE) {
    other = taken.find((place) => Math.abs(place - y) < HEIGHT_PER_NODE - 1);
    if (other === undefined) return new Point(x, y);
  }
}

export const sideOf = (x: number) => (x > 0 ? 'right' : 'left');

export function findOffsetForChild(parent: Node) {
  if (parent.isRoot()) return randomAutoPosition(parent.getChildren());
  const distance = 150 + (config.estimatedNodeWidth ?? 0);
  const y = parent.isLeaf() ? 0 : 100 + Math.max(...parent.getChildren().map(({ offset }) => offset.y));
  return new Point(parent.offset.x > 0 ? distance : -distance, y);
}

/** Returns how much the area must grow to contain the boxes, which are positioned relative to its middle. It keeps its aspect ratio. */
export function findGrowth(area: Coordinates, boxes: readonly (Coordinates & { width: number; height: number })[]): Coordinates {
  const overhang = (start: number, size: number, length: number) => Math.max(-start - length / 2, start + size - length / 2);
  const x = 4 * Math.max(0, ...boxes.map((box) => overhang(box.x, box.width, area.x)));
  const y = 4 * Math.max(0, ...boxes.map((box) => overhang(box.y, box.height, area.y)));
  const ratio = area.x > 0 && area.y > 0 ? area.x / area.y : 1;
  return x ? { x, y: x / ratio } : { x: y * ratio, y };
}
