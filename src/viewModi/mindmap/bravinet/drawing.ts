/*
 * Works out the curve between a child and its parent in zoomed pixels and strokes it on a canvas.
 * The offset is scaled here, while both boxes must come in already scaled. `findHorizontalSpan`
 * picks the horizontal extent, `findBranchLine` adds the vertical one and the four curve points,
 * and `CanvasBranchDrawer` draws them. The points are relative to the line's rectangle, so
 * `beforeDraw` has to set up the context before the path is built.
 */
import { config } from './config';
import type { Coordinates } from './model';

export interface Box {
  width: number;
  /** The height without the underline. */
  innerHeight: number;
  /**
   * `innerHeight` plus the thickness of the underline.
   */
  outerHeight: number;
}

/**
 * At zoom 1 this gives 12 for depth 0, 10 for depth 1 and 2 from depth 5 on. The lower bound also
 * keeps lines visible at small zoom factors.
 */
export const getLineWidth = (zoomFactor: number, depth: number) => Math.max(2, zoomFactor * (12 - 2 * depth));

/**
 * The stored colour is used if the host has no hook or the hook returns null or undefined.
 */
export const getDrawnColor = (color: string, depth: number) => config.transformBranchColor?.(color, depth) ?? color;

export function roundedRect(context: CanvasRenderingContext2D, x: number, y: number, width: number, height: number, radius: number) {
  // The fill comes after the stroke, so an opaque fill covers the inner half of the border.
  context.beginPath();
  context.roundRect(x, y, width, height, radius);
  context.stroke();
  context.fill();
}

export interface BranchLine {
  /** The rectangle of the line, relative to the top-left corner of the child. */
  left: number;
  top: number;
  width: number;
  height: number;
  lineWidth: number;
  /** Relative to the rectangle: the start at the child, two control points, and the end at the parent. */
  points: [Coordinates, Coordinates, Coordinates, Coordinates];
}

/**
 * The centres decide on which side the child lies. With widths of 200, a `dx` of -300 leaves a gap
 * of 100 and gives left 200 and span 101: the extra pixel reaches into the parent. A `dx` of -50
 * overlaps and gives left 50 and span 150.
 */
function findHorizontalSpan(dx: number, child: Box, parent: Box) {
  const isLeft = dx + child.width / 2 < parent.width / 2;
  if (isLeft && Math.abs(dx) > child.width) return { left: child.width, span: Math.abs(dx) - child.width + 1, startsLeft: true };
  if (isLeft) return { left: -dx, span: child.width + dx, startsLeft: false, isOverlapping: true };
  if (dx > parent.width) return { left: parent.width - dx, span: dx - parent.width + 1, startsLeft: false };
  return { left: 0, span: parent.width - dx, startsLeft: true, isOverlapping: true };
}

/** Returns the curve that connects the underlines of a child and its parent. */
export function findBranchLine(depth: number, offset: Coordinates, child: Box, parent: Box, zoomFactor: number): BranchLine {
  const [dx, dy] = [offset.x * zoomFactor, offset.y * zoomFactor];
  const lineWidth = getLineWidth(zoomFactor, depth);
  const { left, span, startsLeft, isOverlapping } = findHorizontalSpan(dx, child, parent);
  // Boxes that meet edge to edge have span 0, which would leave no room for a vertical line.
  const width = Math.max(span, lineWidth);
  const isAbove = dy + child.innerHeight < parent.innerHeight;
  const top = isAbove ? child.innerHeight : parent.innerHeight - dy;
  const height = isAbove ? parent.outerHeight - dy - child.innerHeight : child.outerHeight - top;

  // An overlapping line leaves and arrives vertically, so half its thickness is kept free on both
  // sides.
  const inset = isOverlapping ? lineWidth / 2 : 0;
  const [x0, x1] = startsLeft ? [inset, width - inset] : [width - inset, inset];
  // The line ends in the middle of each underline. That of the parent is thicker.
  const [childMiddle, parentMiddle] = [lineWidth / 2, getLineWidth(zoomFactor, depth - 1) / 2];
  const [level, y1] = isAbove ? [childMiddle, height - parentMiddle] : [height - childMiddle, parentMiddle];
  // A straight vertical line starts one line width further out: for a child above, with width 10,
  // 5 - 10 = -5.
  const y0 = isOverlapping && x0 === x1 ? level + (isAbove ? -lineWidth : lineWidth) : level;

  const half = (from: number, to: number) => Math.abs(from - to) / 2;
  const nearEnd = (from: number, to: number) => (from > to ? from / 5 : to - to / 5);
  // Each control point shares a coordinate with its end of the line, which makes the curve
  // vertical there if the boxes overlap and horizontal otherwise. For x from 101 to 0, the control
  // points are at 50.5 and 20.2.
  const first = isOverlapping ? { x: x0, y: half(y0, y1) } : { x: half(x0, x1), y: y0 };
  const second = isOverlapping ? { x: x1, y: nearEnd(y0, y1) } : { x: nearEnd(x0, x1), y: y1 };
  return { left, top, width, height, lineWidth, points: [{ x: x0, y: y0 }, first, second, { x: x1, y: y1 }] };
}

export class CanvasBranchDrawer {
  /** Called before each line, to prepare the context for its rectangle. */
  beforeDraw: (width: number, height: number, left: number, top: number, context: CanvasRenderingContext2D) => void = () => {};

  render(
    context: CanvasRenderingContext2D,
    depth: number,
    offset: Coordinates,
    child: Box,
    parent: Box,
    color: string,
    zoomFactor: number,
  ) {
    const { left, top, width, height, lineWidth, points } = findBranchLine(depth, offset, child, parent, zoomFactor);
    const [start, first, second, end] = points;
    this.beforeDraw(width, height, left, top, context);
    // The styles are set after `beforeDraw`, because resizing a canvas there would reset them.
    context.lineWidth = lineWidth;
    context.strokeStyle = context.fillStyle = getDrawnColor(color, depth);
    context.beginPath();
    context.moveTo(start.x, start.y);
    context.bezierCurveTo(first.x, first.y, second.x, second.y, end.x, end.y);
    context.stroke();
  }
}
