/*
 * Keeps the scrollable container, the drawing area inside it and the current zoom factor together.
 * Zooming takes two calls in order: `setZoomFactor` stores the factor and its ratio to the old
 * one, then `applyViewZoom` resizes and scrolls by that ratio, so call it once per change.
 * Subclasses draw the nodes and supply the element of a node, which `scrollToNode` measures.
 */
import { getExtends, minimalTranslationVectorBox } from './geometry';
import type { MindMap, Node } from './model';
import { getDrawingArea, getScrollContainer } from './page';

/** Handles scrolling, centring and the size of the drawing area. */
export abstract class CanvasView {
  // Looked up only once. While the page switches views, the elements of the next view have the same ids.
  readonly drawingArea = getDrawingArea();
  readonly container = getScrollContainer();
  protected zoomFactor = 1;
  /** The zoom ratio that `applyViewZoom` has yet to apply. */
  private zoomFactorDelta = 1;
  /**
   * The pending animation frame, kept so that a new scroll can cancel a running one instead of
   * competing with it.
   */
  private scrollFrame = 0;

  abstract drawMap(mindmap: MindMap): void;
  abstract getNodeContainer(node: Node): HTMLElement | undefined;

  center(duration?: number) {
    const { drawingArea, container } = this;
    const caption = drawingArea.querySelector<HTMLElement>('.node-container.root > :first-child');
    // With an area of 4000, a container of 1000 and a caption of 200 pixels, x is 1600. The middle
    // of the view is then at 2100, half a caption beyond the middle of the area.
    const x = (drawingArea.offsetWidth - container.clientWidth + (caption?.offsetWidth ?? 0)) / 2;
    const y = (drawingArea.offsetHeight - container.clientHeight + (caption?.offsetHeight ?? 0)) / 2;
    this.scroll(x, y, duration);
  }

  scroll(x: number, y: number, duration?: number) {
    const { container } = this;
    cancelAnimationFrame(this.scrollFrame);
    const [fromX, fromY, startedAt] = [container.scrollLeft, container.scrollTop, performance.now()];
    const step = () => {
      // Without a duration, progress is 1 at once, so the first step jumps straight to the target.
      const progress = duration ? Math.min(1, (performance.now() - startedAt) / duration) : 1;
      // Starts fast and slows down: after half the time, 0.75 of the way is done.
      const eased = 1 - (1 - progress) ** 2;
      container.scrollTo(fromX + (x - fromX) * eased, fromY + (y - fromY) * eased);
      if (progress < 1) this.scrollFrame = requestAnimationFrame(step);
    };
    step();
  }

  scrollToNode(node: Node, duration?: number) {
    const { container } = this;
    const element = this.getNodeContainer(node);
    // A hidden element has no offset parent and no box to measure.
    if (!element?.offsetParent) return;
    const margin = 0.15 * Math.min(container.clientWidth, container.clientHeight);
    const { x, y } = minimalTranslationVectorBox(margin, getExtends(element), getExtends(container));
    if (x || y) this.scroll(container.scrollLeft + x, container.scrollTop + y, duration);
  }

  /** In map units. */
  setDimensions(width: number, height: number) {
    this.setSize(width * this.zoomFactor, height * this.zoomFactor);
  }

  getZoomFactor() {
    return this.zoomFactor;
  }
  setZoomFactor(factor: number) {
    // Must come before the assignment below, as it needs the old factor: going from 1.25 to 1
    // gives 0.8.
    this.zoomFactorDelta = factor / this.zoomFactor;
    this.zoomFactor = factor;
  }

  /** Scales the drawing area around the point in the middle of the screen. */
  applyViewZoom() {
    const { container, drawingArea, zoomFactorDelta: ratio } = this;
    if (!container.isConnected) return;
    // Scroll 400, visible 1000 and ratio 1.5 give 850: the middle moves from 900 to 1350, which is
    // 850 + 500.
    const scaled = (scroll: number, visible: number) => (scroll + visible / 2) * ratio - visible / 2;
    const [x, y] = [scaled(container.scrollLeft, container.clientWidth), scaled(container.scrollTop, container.clientHeight)];
    const { width, height } = this.getSize();
    this.setSize(width * ratio, height * ratio);
    // Scroll after resizing, because the browser limits scrolling to the current size of the
    // content.
    this.scroll(x, y);

    const backgroundSize = Number.parseFloat(getComputedStyle(drawingArea).backgroundSize);
    if (Number.isNaN(backgroundSize)) console.warn('Could not set background-size!');
    else drawingArea.style.backgroundSize = `${backgroundSize * ratio}px ${backgroundSize * ratio}px`;
  }

  /** In pixels, unrounded. */
  getSize() {
    // Before the first `setSize` the inline styles are empty and parse to NaN, which becomes 0.
    const { width, height } = this.drawingArea.style;
    return { width: Number.parseFloat(width) || 0, height: Number.parseFloat(height) || 0 };
  }

  private setSize(width: number, height: number) {
    Object.assign(this.drawingArea.style, { width: `${width}px`, height: `${height}px` });
  }
}
