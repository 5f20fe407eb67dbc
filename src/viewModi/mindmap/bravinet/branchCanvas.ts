/** Draws each branch line on a small canvas of its own, inside the element of the child node. */
import { type Box, CanvasBranchDrawer } from './drawing';
import type { Coordinates } from './model';

const drawer = new CanvasBranchDrawer();
drawer.beforeDraw = (width, height, left, top, context) => {
  const density = Math.min(2, window.devicePixelRatio);
  // At density 1.5 a width of 101 needs 151.5 surface pixels, rounded up to 152, and the style
  // width becomes 152 / 1.5, so surface and screen pixels keep the same ratio. The minimum of 1
  // keeps a flat branch from getting an empty canvas.
  const [surfaceWidth, surfaceHeight] = [width, height].map((length) => Math.max(1, Math.ceil(length * density)));
  Object.assign(context.canvas, { width: surfaceWidth, height: surfaceHeight });
  Object.assign(context.canvas.style, {
    left: `${left}px`,
    top: `${top}px`,
    width: `${surfaceWidth / density}px`,
    height: `${surfaceHeight / density}px`,
  });
  // Must follow the new size, because setting the width or height of a canvas resets its
  // transform.
  context.scale(density, density);
};

export const measureBox = ({ clientWidth, clientHeight, offsetHeight }: HTMLElement): Box => ({
  width: clientWidth,
  innerHeight: clientHeight,
  outerHeight: offsetHeight,
});

export interface Branch {
  canvas: HTMLCanvasElement;
  depth: number;
  offset: Coordinates;
  child: Box;
  parent: Box;
  color: string;
}

export function drawBranch({ canvas, depth, offset, child, parent, color }: Branch, zoomFactor: number) {
  drawer.render(canvas.getContext('2d')!, depth, offset, child, parent, color, zoomFactor);
  // Deeper branches go beneath shallower ones: depth 3 gets z-index -3.
  canvas.style.zIndex = String(-depth);
}
