/*
 * Draws a complete mind map on one canvas for export as an image. It first measures a copy of the
 * tree, wrapping captions and computing boxes, then sizes the canvas so that the root sits in the
 * middle, and then draws lines before captions. If the image would exceed the size limits, the
 * whole drawing is scaled down. The canvas and its context are shared by all renders of an
 * instance, so a returned canvas is overwritten by the next one.
 */
import { drawElement } from '../../../binding/utils/drawElement';
import { config } from './config';
import { type Box, CanvasBranchDrawer, getDrawnColor, getLineWidth, roundedRect } from './drawing';
import type { Document, Node } from './model';

const PADDING = 8;
const LINE_SPACING = 2;
const WRAP_WIDTH = 150;
/**
 * Total for both sides, so 25 pixels on each. The root's box reaches 8 pixels past its measured
 * width and needs part of it.
 */
const MARGIN = 50;
/** The largest side of a canvas that every supported browser can draw. */
const MAX_SIDE = 16_384;
const MAX_AREA = 4096 * 4096;

/**
 * The width is that of the widest caption line. The outer height is the inner height plus the
 * branch line under the caption.
 */
interface Measured extends Box {
  node: Node;
  depth: number;
  font: string;
  captionLines: string[];
  textHeight: number;
  children: Measured[];
}

/** Puts a word that is too wide on a line of its own. */
export function wrapCaption(caption: string, measure: (text: string) => number): string[] {
  // Line breaks count as spaces. A blank caption yields one empty line, so the result is not empty
  // and the node keeps the height of a line.
  const [first, ...words] = caption.trim().split(/\s+/);
  const lines = [first];
  for (const word of words) {
    const longer = `${lines.at(-1)} ${word}`;
    // If "one two" measures 100 and "one two three" measures 160, the result is "one two" and
    // "three". A width of exactly 150 wraps too.
    if (measure(longer) < WRAP_WIDTH) lines[lines.length - 1] = longer;
    else lines.push(word);
  }
  return lines;
}

const flatten = (measured: Measured): Measured[] => [measured, ...measured.children.flatMap(flatten)];

/** Draws a whole document at zoom 1 on a white background, including folded branches. */
export class StaticCanvasRenderer {
  private readonly canvas = drawElement('canvas', 'map');
  private readonly context = this.canvas.getContext('2d')!;
  private readonly branchDrawer = new CanvasBranchDrawer();

  constructor() {
    // Shifts the shared context to where the branch starts. The restore in drawLines undoes this
    // before a sibling is drawn.
    this.branchDrawer.beforeDraw = (_width, _height, left, top) => this.context.translate(left, top);
  }

  /** Returns a PNG as a data URL. */
  getImageData(document: Document) {
    return this.renderAsCanvas(document).toDataURL('image/png');
  }

  renderAsPNG(document: Document) {
    return Object.assign(drawElement('img', 'map'), { src: this.getImageData(document), alt: document.title });
  }

  renderAsCanvas({ mindmap }: Document) {
    const { canvas, context } = this;
    // Works on a clone because measure overwrites the text of the nodes.
    const root = this.measure(mindmap.root.clone(), 0);
    const origin = { x: -root.width / 2, y: -root.outerHeight / 2 };
    // The image is symmetric around the root.
    const reach = { x: 0, y: 0 };
    for (const { node, width, outerHeight } of flatten(root)) {
      const corner = node.getPosition();
      corner.add(origin);
      // Takes the larger distance from the center on either side. With a root 100 wide, a node at
      // x 200 that is 80 wide spans 150 to 230, so the image is at least 2 * 230 + 50 = 510 wide.
      reach.x = Math.max(reach.x, -corner.x, corner.x + width);
      reach.y = Math.max(reach.y, -corner.y, corner.y + outerHeight);
    }
    const [width, height] = [2 * reach.x + MARGIN, 2 * reach.y + MARGIN];
    // The side and area limits both apply, and the smaller factor wins. A map of 8000 by 8000 gets
    // 0.512 from the area, which gives 4096 by 4096.
    const scale = Math.min(1, MAX_SIDE / Math.max(width, height), Math.sqrt(MAX_AREA / (width * height)));
    if (scale < 1) config.onExportScaledDown?.();

    // Setting the size resets the context, including its transform and font, so styles and scaling
    // must follow it.
    Object.assign(canvas, { width: Math.max(1, width * scale), height: Math.max(1, height * scale) });
    Object.assign(context, { textBaseline: 'top', textAlign: 'left', lineCap: 'butt', fillStyle: 'white' });
    // Painted before scaling, because the canvas size is already in final pixels.
    context.fillRect(0, 0, canvas.width, canvas.height);
    context.scale(scale, scale);
    // Moves the origin to the root's top left corner, which centers the root.
    context.translate(width / 2 + origin.x, height / 2 + origin.y);
    this.drawLines(root);
    this.drawCaptions(root);
    return canvas;
  }

  private measure(node: Node, depth: number): Measured {
    // An export hook may replace the caption or parts of the font. Whatever it leaves out keeps
    // the node's own value.
    const { caption = node.text.caption, font } = config.renderForExport?.(node) ?? {};
    node.text = { caption, font: { ...node.text.font, ...font } };
    const { style, weight, size } = node.text.font;
    const cssFont = `${style} ${weight} ${size}px ${getComputedStyle(document.body).fontFamily}`;
    this.context.font = cssFont;
    const measureText = (text: string) => this.context.measureText(text).width;
    const captionLines = wrapCaption(caption, measureText);
    // Two lines at size 15 give 2 * 17 = 34. drawCaptions must step by the same amount per line.
    const textHeight = captionLines.length * (size + LINE_SPACING);
    return {
      node,
      depth,
      font: cssFont,
      captionLines,
      textHeight,
      width: Math.max(...captionLines.map(measureText)),
      innerHeight: textHeight + PADDING,
      outerHeight: textHeight + PADDING + getLineWidth(1, depth),
      // Must be last, because it changes the context's font.
      children: node.getChildren().map((child) => this.measure(child, depth + 1)),
    };
  }

  private drawLines(measured: Measured, parent?: Measured) {
    const { context } = this;
    const { node, depth, width, innerHeight, children } = measured;
    context.save();
    // Offsets are relative to the parent, so the translations of nested calls add up until each
    // restore.
    context.translate(node.offset.x, node.offset.y);
    for (const child of children) this.drawLines(child, measured);
    if (parent) {
      context.fillStyle = getDrawnColor(node.branchColor, depth);
      context.fillRect(0, innerHeight, width, getLineWidth(1, depth));
      // Should stay the last drawing step before restore, because beforeDraw moves the context.
      this.branchDrawer.render(context, depth, node.offset, measured, parent, node.branchColor, 1);
    }
    context.restore();
  }

  private drawCaptions({ node, depth, font, captionLines, width, textHeight, children }: Measured) {
    const { context } = this;
    const { size, color } = node.text.font;
    context.save();
    context.translate(node.offset.x, node.offset.y);
    let top = 0;
    if (depth === 0) {
      // The root's box covers the point where its branches meet.
      const boxTop = getLineWidth(1, 0);
      Object.assign(context, { strokeStyle: '#bbb', lineWidth: 1.5, fillStyle: 'white' });
      roundedRect(context, -PADDING, boxTop, width + 2 * PADDING, textHeight + 2 * PADDING, 4);
      top = boxTop + PADDING - 0.2 * size;
    }
    // Must follow the root's box, which leaves the fill white. The font is set per node, as
    // measuring and resizing changed it.
    Object.assign(context, { font, fillStyle: color });
    for (const [index, line] of captionLines.entries()) context.fillText(line, 0, top + index * (size + LINE_SPACING));
    for (const child of children) this.drawCaptions(child);
    context.restore();
  }
}
