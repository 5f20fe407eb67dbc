/** Computes positions on a mind map. Lengths are in map units, which are pixels at zoom 1, unless a function takes the zoom. */
import type { Uuid } from '../../shared/records';
import { getLighterColor } from '../../shared/utils/colors';
import { branchOf, type MapNode, type MapTree } from './mapTree';

export interface Point {
  x: number;
  y: number;
}
export interface Size {
  width: number;
  height: number;
}
export type Box = Point & Size;

/** Offsets from the top-left corner of the parent's box to that of the node's box. */
export type NodePositions = Readonly<Record<Uuid, Point>>;
/** Keyed by the UUID of the top-level node. */
export type BranchColors = Readonly<Record<Uuid, string>>;
export type HeightOf = (uuid: Uuid) => number;
export type Curve = readonly [start: Point, firstHandle: Point, secondHandle: Point, end: Point];

export const NODE_WIDTH = 200;
export const LINE_WIDTH = 6;
export const DEFAULT_OFFSET: Point = { x: 400, y: 100 };
/** Higher than most cards, so that culling rather keeps a node too many. */
const ASSUMED_NODE_HEIGHT = 200;
const LINE_MARGIN = 100;
/** Larger than the margin of lines, because a card takes a moment to appear. */
const CARD_MARGIN = 300;
const CANVAS_STEP = 1000;

export const offsetOf = (positions: NodePositions, uuid: Uuid): Point => positions[uuid] ?? DEFAULT_OFFSET;

/** Returns the offset from the root's box. */
export function absoluteOffsetOf(positions: NodePositions, { uuid, ancestors }: MapNode): Point {
  let { x, y } = offsetOf(positions, uuid);
  for (const ancestor of ancestors) {
    const offset = offsetOf(positions, ancestor);
    x += offset.x;
    y += offset.y;
  }
  return { x, y };
}

export function colorOf(colors: BranchColors, node: MapNode): string {
  const color = colors[branchOf(node)] ?? '#000000';
  const depth = node.ancestors.length;
  return depth > 1 ? getLighterColor(color, 0.04 * depth) : color;
}

/** Boxes that only touch also count as overlapping. */
export const overlaps = (one: Box, other: Box) =>
  one.x <= other.x + other.width && other.x <= one.x + one.width && one.y <= other.y + other.height && other.y <= one.y + one.height;

export function curveBetween(start: Point, end: Point): Curve {
  const pull = (Math.abs(start.x - end.x) / 3) * (end.x < 0 ? -1 : 1);
  return [start, { x: start.x + pull, y: start.y }, { x: end.x - pull, y: end.y }, end];
}

interface Connection {
  offset: Point;
  /** The height of the parent's card minus that of the node's. */
  heightDifference: number;
  isTopLevel: boolean;
  zoom: number;
}

/** Returns the SVG path from a node's underline to its parent's. The origin is the top-left corner of the node's underline. */
export function getConnectionPath({ offset, heightDifference, isTopLevel, zoom }: Connection): string {
  const isLeft = offset.x < 0;
  const middle = LINE_WIDTH / 2;
  // The root has no underline.
  const endY = middle - offset.y + heightDifference - (isTopLevel ? LINE_WIDTH : 0);
  const start = { x: (isLeft ? NODE_WIDTH : 0) * zoom, y: middle * zoom };
  const end = { x: ((isLeft ? 0 : NODE_WIDTH) - offset.x) * zoom, y: endY * zoom };
  const [first, ...rest] = curveBetween(start, end).map(({ x, y }) => `${x},${y}`);
  return `M${first} C${rest.join(' ')}`;
}

/** Returns the top-left corner of the root's box on a canvas of that size in pixels. */
export const getCenter = (canvas: Size, rootHeight: number, zoom: number): Point => ({
  x: Math.floor(canvas.width / 2) - (NODE_WIDTH / 2) * zoom,
  y: Math.floor(canvas.height / 2) - (rootHeight / 2) * zoom,
});

export const toCanvas = ({ x, y }: Point, center: Point, zoom: number): Point => ({
  x: center.x + Math.round(x * zoom),
  y: center.y + Math.round(y * zoom),
});

/** Enlarges the canvas beyond its configured size if necessary, since users cannot scroll to a node outside it. */
export function fitCanvas(minimum: Size, tree: MapTree, positions: NodePositions): Size {
  let [width, height] = [0, 0];
  for (const node of tree.values()) {
    const { x, y } = absoluteOffsetOf(positions, node);
    width = Math.max(width, 2 * (Math.abs(x) + NODE_WIDTH));
    height = Math.max(height, 2 * (Math.abs(y) + ASSUMED_NODE_HEIGHT));
  }
  const grow = (given: number, needed: number) => (needed <= given ? given : Math.ceil(needed / CANVAS_STEP) * CANVAS_STEP);
  return { width: grow(minimum.width, width), height: grow(minimum.height, height) };
}

const enlarge = ({ x, y, width, height }: Box, margin: number): Box => ({
  x: x - margin,
  y: y - margin,
  width: width + 2 * margin,
  height: height + 2 * margin,
});

function enclose(one: Box, other: Box): Box {
  const [x, y] = [Math.min(one.x, other.x), Math.min(one.y, other.y)];
  const [right, bottom] = [Math.max(one.x + one.width, other.x + other.width), Math.max(one.y + one.height, other.y + other.height)];
  return { x, y, width: right - x, height: bottom - y };
}

interface Culling {
  positions: NodePositions;
  viewport: Box;
  center: Point;
  zoom: number;
  rootHeight: number;
}

/** Returns the nodes whose line may cross the viewport, and those of them that are near enough to need a card. */
export function cull(nodes: Iterable<MapNode>, { positions, viewport, center, zoom, rootHeight }: Culling) {
  const [lineArea, cardArea] = [enlarge(viewport, LINE_MARGIN), enlarge(viewport, CARD_MARGIN)];
  const rootBox = { ...center, width: NODE_WIDTH, height: rootHeight };
  const boxAt = (offset: Point): Box => ({ ...toCanvas(offset, center, zoom), width: NODE_WIDTH, height: ASSUMED_NODE_HEIGHT });
  const [lines, cards]: Uuid[][] = [[], []];
  for (const node of nodes) {
    const [{ x, y }, offset] = [absoluteOffsetOf(positions, node), offsetOf(positions, node.uuid)];
    const box = boxAt({ x, y });
    const parentBox = node.ancestors.length > 0 ? boxAt({ x: x - offset.x, y: y - offset.y }) : rootBox;
    if (!overlaps(enclose(box, parentBox), lineArea)) continue;
    lines.push(node.uuid);
    if (overlaps(box, cardArea)) cards.push(node.uuid);
  }
  return { lines, cards };
}

export const ROOT = 'root';

/** Returns the drop target for a node dragged to that offset: `ROOT`, the UUID of a node outside its own branch, or undefined. */
export function findDropTarget(
  dragged: MapNode,
  offset: Point,
  nodes: Iterable<MapNode>,
  positions: NodePositions,
  heightOf: HeightOf,
): string | undefined {
  const boxOf = (node: MapNode): Box => ({ ...absoluteOffsetOf(positions, node), width: NODE_WIDTH, height: heightOf(node.uuid) });
  const [box, former] = [boxOf(dragged), offsetOf(positions, dragged.uuid)];
  box.x += offset.x - former.x;
  box.y += offset.y - former.y;
  if (overlaps(box, { x: 0, y: 0, width: NODE_WIDTH, height: heightOf(ROOT) })) return ROOT;
  for (const node of nodes) {
    if (node.uuid !== dragged.uuid && !node.ancestors.includes(dragged.uuid) && overlaps(box, boxOf(node))) return node.uuid;
  }
  return undefined;
}

/** Returns the offsets that change when a node moves to `target`. On the other side of its parent, its branch is mirrored. */
export function moveBranch(positions: NodePositions, uuid: Uuid, descendants: readonly MapNode[], target: Point): NodePositions {
  const moved = { [uuid]: target };
  if (target.x < 0 === offsetOf(positions, uuid).x < 0) return moved;
  for (const descendant of descendants) {
    const offset = positions[descendant.uuid];
    if (offset) moved[descendant.uuid] = { x: -offset.x, y: offset.y };
  }
  return moved;
}
