/** Where new nodes go, and when the drawing area has to grow. */
import { config } from './config';
import { type Coordinates, type Node, Point } from './model';

/** For a branch that starts at the root. */
export const randomColor = () =>
  config.getNextBranchColor?.() ??
  `#${Math.floor(Math.random() * 2 ** 24)
    .toString(16)
    .padStart(6, '0')}`;

/** A node nearer to another one would hide it. */
const HEIGHT_PER_NODE = 100;

/** For a child of the root, beside its siblings. */
export function randomAutoPosition(siblings: readonly Node[]) {
  const [signX, signY] = [Math.random(), Math.random()].map((value) => (value > 0.49 ? 1 : -1));
  const [width, height] = [250 * Math.random(), 250 * Math.random()];
  const x = signX * (100 + (config.estimatedNodeWidth || width));
  const taken = siblings.filter(({ offset }) => sideOf(offset.x) === sideOf(x)).map(({ offset }) => offset.y);
  let y = signY * height;
  // each step leaves at least one sibling behind, also when its sum is rounded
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

/** By how much the area grows so that it holds the boxes, which are placed from its middle. It keeps its aspect ratio. */
export function findGrowth(area: Coordinates, boxes: readonly (Coordinates & { width: number; height: number })[]): Coordinates {
  const overhang = (start: number, size: number, length: number) => Math.max(-start - length / 2, start + size - length / 2);
  const x = 4 * Math.max(0, ...boxes.map((box) => overhang(box.x, box.width, area.x)));
  const y = 4 * Math.max(0, ...boxes.map((box) => overhang(box.y, box.height, area.y)));
  const ratio = area.x > 0 && area.y > 0 ? area.x / area.y : 1;
  return x ? { x, y: x / ratio } : { x: y * ratio, y };
}
