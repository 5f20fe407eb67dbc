/** Draws a mind map as an image. In this file, a node's point is the right end of its underline. */
import type { Uuid } from '../../shared/records';
import {
  absoluteOffsetOf,
  type BranchColors,
  colorOf,
  curveBetween,
  LINE_WIDTH,
  NODE_WIDTH,
  type NodePositions,
  offsetOf,
  type Size,
} from './geometry';
import { childrenOf, type MapNode, type MapTree } from './mapTree';

const LINE_HEIGHT = 16;
const ROOT_TEXT_WIDTH = 180;
const NODE_TEXT_WIDTH = 195;
const UNDERLINE_Y = -LINE_WIDTH / 2;
const MAX_SIDE = 16_384;

export interface MapPicture {
  name: string;
  /** If a node is missing here, its whole branch is left out. */
  tree: MapTree;
  collapsed: ReadonlySet<Uuid>;
  positions: NodePositions;
  colors: BranchColors;
  titleOf(node: MapNode): string;
  /** The largest number of pixels in a canvas on this device. */
  maxArea: number;
}

export function getImageSize(tree: MapTree, positions: NodePositions): Size {
  const size = { width: 1500, height: 1000 };
  for (const node of tree.values()) {
    const { x, y } = absoluteOffsetOf(positions, node);
    size.width = Math.max(size.width, 2 * (Math.abs(x) + NODE_WIDTH + 100));
    size.height = Math.max(size.height, 2 * (Math.abs(y) + 150));
  }
  return size;
}

export const getImageScale = ({ width, height }: Size, maxArea: number) =>
  Math.min(1, MAX_SIDE / width, MAX_SIDE / height, Math.sqrt(maxArea / (width * height)));

/** Never breaks a word, even if it is too wide. */
export function breakLines(text: string, maxWidth: number, measure: (text: string) => number): string[] {
  const lines: string[] = [];
  for (const word of text.split(/\s/)) {
    const longer = `${lines.at(-1)} ${word}`;
    if (lines.length > 0 && measure(longer) < maxWidth) lines[lines.length - 1] = longer;
    else lines.push(word);
  }
  return lines;
}

/** Returns a PNG as a data URL, and the scale at which it was drawn. */
export function renderToDataUrl({ name, tree, collapsed, positions, colors, titleOf, maxArea }: MapPicture) {
  const { width, height } = getImageSize(tree, positions);
  const scale = getImageScale({ width, height }, maxArea);
  const canvas = Object.assign(document.createElement('canvas'), { width: Math.floor(width * scale), height: Math.floor(height * scale) });
  const context = canvas.getContext('2d') as CanvasRenderingContext2D;
  const measure = (text: string) => context.measureText(text).width;

  function write(lines: string[], x: number, y: number) {
    context.fillStyle = '#222';
    for (const [index, line] of lines.entries()) context.fillText(line, x, y + LINE_HEIGHT * index);
  }

  function drawRoot() {
    context.font = 'bold 14px Arial, sans-serif';
    const lines = breakLines(name, ROOT_TEXT_WIDTH, measure);
    const boxHeight = 14 * lines.length + 20;
    const box = [-197, -boxHeight / 2, 194, boxHeight - LINE_WIDTH] as const;
    Object.assign(context, { strokeStyle: '#f0f0f0', fillStyle: 'white', lineJoin: 'round' });
    context.strokeRect(...box);
    context.fillRect(...box);
    const isOneLine = lines.length === 1;
    write(lines, -190 + (isOneLine ? (ROOT_TEXT_WIDTH - measure(lines[0])) / 2 : 0), -boxHeight / 2 + (isOneLine ? 19 : 18));
  }

  function drawBranch(node: MapNode) {
    const { x, y } = offsetOf(positions, node.uuid);
    const [start, first, second, end] = curveBetween(
      { x: x < 0 ? -NODE_WIDTH : 0, y: UNDERLINE_Y },
      { x: x < 0 ? x : x - NODE_WIDTH, y: y + UNDERLINE_Y },
    );
    context.save();
    context.strokeStyle = colorOf(colors, node);
    context.beginPath();
    context.moveTo(start.x, start.y);
    context.bezierCurveTo(first.x, first.y, second.x, second.y, end.x, end.y);
    context.translate(x, y);
    context.moveTo(0, UNDERLINE_Y);
    context.lineTo(-NODE_WIDTH, UNDERLINE_Y);
    context.stroke();
    const lines = breakLines(titleOf(node), NODE_TEXT_WIDTH, measure);
    write(lines, -NODE_TEXT_WIDTH, LINE_HEIGHT - (LINE_HEIGHT * lines.length + 10));
    if (!collapsed.has(node.uuid)) childrenOf(tree, node).forEach(drawBranch);
    context.restore();
  }

  context.fillStyle = '#fff';
  context.fillRect(0, 0, canvas.width, canvas.height);
  context.scale(scale, scale);
  context.translate(width / 2, height / 2);
  context.lineWidth = LINE_WIDTH;
  drawRoot();
  context.font = '14px Arial, sans-serif';
  childrenOf(tree).forEach(drawBranch);
  return { dataUrl: canvas.toDataURL('image/png'), scale };
}
