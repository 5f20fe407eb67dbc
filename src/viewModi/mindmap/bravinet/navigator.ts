/*
 * Draws a small picture of the whole mind map and ties the frame on it to the scroll position of
 * the main canvas. The presenter listens to bus events, keeps the current document, zoom factor
 * and overview size, and pushes pixel values into the view. The view builds the elements and
 * reports drags of the frame through three callbacks. Control runs both ways: scrolling moves the
 * frame, and dragging the frame scrolls the canvas. `go` makes the frame draggable and shows the
 * inactive panel until a document opens.
 */
import { drawElement } from '../../../binding/utils/drawElement';
import { CanvasContainer } from './canvasContainer';
import { draggable } from './draggable';
import { Event, type EventBus } from './events';
import type { Document, MindMap, Node } from './model';
import { withId } from './page';
import { DEFAULT_ZOOM, ZOOM_STEP, type ZoomController } from './zoomController';

/** Shows an overview of the drawing area, with a frame around the visible part. */
export class NavigatorView {
  onDragStart = () => {};
  onDrag: (left: number, top: number) => void = () => {};
  onDragStop = () => {};

  /**
   * The order of these fields matters. `wrapper` takes `canvas` and `frame`, `active` takes
   * `wrapper`, and `content` takes both panels, so a field moved above its parts would receive
   * undefined.
   */
  private readonly canvas = withId('navi-canvas', drawElement('canvas', ''));
  private readonly frame = withId('navi-canvas-overlay', drawElement('div', ''));
  private readonly wrapper = withId('navi-canvas-wrapper', drawElement('div', '', this.canvas, this.frame));
  private readonly active = drawElement('div', 'active', withId('navi-content', drawElement('div', '', this.wrapper)));
  private readonly inactive = drawElement('div', 'inactive');
  private readonly content = withId('navigator', drawElement('div', '', this.active, this.inactive));

  init() {
    this.active.hidden = this.inactive.hidden = true;
    draggable(this.frame, {
      containment: 'parent',
      start: () => this.onDragStart(),
      drag: (_event, { position }) => this.onDrag(position.left, position.top),
      stop: () => this.onDragStop(),
    });
  }
  getContent() {
    return this.content;
  }
  showActiveContent() {
    [this.active.hidden, this.inactive.hidden] = [false, true];
  }
  showInactiveContent() {
    [this.active.hidden, this.inactive.hidden] = [true, false];
  }
  setDraggerSize(width: number, height: number) {
    Object.assign(this.frame.style, { width: `${width}px`, height: `${height}px` });
  }
  setDraggerPosition(left: number, top: number) {
    Object.assign(this.frame.style, { left: `${left}px`, top: `${top}px` });
  }
  /**
   * Reads the laid-out width, which is 0 while the panel around the canvas is not displayed.
   */
  getCanvasWidth() {
    return this.canvas.clientWidth;
  }
  /** Gives the canvas the displayed size, from which the scale is computed. */
  setCanvasHeight(height: number) {
    this.canvas.style.height = `${height}px`;
    // Assigning these attributes also clears the bitmap, so a `draw` has to follow, as it does in
    // `show`.
    Object.assign(this.canvas, { width: this.getCanvasWidth(), height });
  }
  showZoomLevel(text: string) {
    document.getElementById('navi-zoom-level')?.replaceChildren(text);
  }
  /** For subclasses with a slider. This view has none. */
  setSliderValue(_value: number) {}

  /** `scale` is in map units per pixel. */
  draw(mindmap: MindMap, scale: number) {
    const { width, height } = this.canvas;
    const context = this.canvas.getContext('2d')!;
    context.clearRect(0, 0, width, height);
    context.lineWidth = 1.8;
    const drawChildren = (node: Node, x: number, y: number) => {
      for (const child of node.foldChildren ? [] : node.getChildren()) {
        // Offsets are relative to the parent, so positions add up along the recursion. At scale
        // 20, a child 200 units to the right of a parent at x = 100 lands at 100 + 200 / 20 = 110.
        const [childX, childY] = [x + child.offset.x / scale, y + child.offset.y / scale];
        context.strokeStyle = child.branchColor;
        context.beginPath();
        context.moveTo(x, y);
        context.lineTo(childX, childY);
        context.stroke();
        drawChildren(child, childX, childY);
      }
    };
    drawChildren(mindmap.root, width / 2, height / 2);
    context.fillRect(width / 2 - 4, height / 2 - 2, 8, 4);
  }
}

export class NavigatorPresenter {
  private document: Document | null = null;
  private zoomFactor = DEFAULT_ZOOM;
  private overview = { width: 0, height: 0 };
  /**
   * Scroll events during a drag result from the frame's own movement. Updating the frame in
   * response would work against the pointer, so `onScroll` skips them.
   */
  private isDragging = false;
  private readonly scroller: HTMLElement;

  constructor(
    eventBus: EventBus,
    private readonly view: NavigatorView,
    container: CanvasContainer,
    private readonly zoomController: ZoomController,
  ) {
    this.scroller = container.getContent();
    view.onDragStart = () => (this.isDragging = true);
    view.onDragStop = () => (this.isDragging = false);
    // Reverses the conversion in `updateFrame`. With a frame scale of 0.1, a frame at left = 30
    // scrolls the canvas to 300.
    view.onDrag = (left, top) => this.scroller.scrollTo(left / this.getFrameScale(), top / this.getFrameScale());

    const onScroll = () => !this.isDragging && this.updateFrame();
    eventBus.subscribe(Event.DOCUMENT_OPENED, (document) => {
      // Must run before anything is measured.
      view.showActiveContent();
      this.show(document);
      // Adding the same function again has no effect, so opening a second document without closing
      // the first does not double the listener.
      this.scroller.addEventListener('scroll', onScroll);
    });
    eventBus.subscribe(Event.DOCUMENT_CLOSED, () => {
      this.document = null;
      this.zoomFactor = DEFAULT_ZOOM;
      this.scroller.removeEventListener('scroll', onScroll);
      view.showInactiveContent();
    });
    eventBus.subscribe(Event.DOCUMENT_DIMENSIONS_CHANGED, (document) => this.show(document));
    const { NODE_MOVED, NODE_BRANCH_COLOR_CHANGED, NODE_CREATED, NODE_DELETED, NODE_OPENED, NODE_CLOSED } = Event;
    // These events change lines but not the size of the area, so redrawing is enough and the frame
    // stays as it is.
    for (const name of [NODE_MOVED, NODE_BRANCH_COLOR_CHANGED, NODE_CREATED, NODE_DELETED, NODE_OPENED, NODE_CLOSED]) {
      eventBus.subscribe(name, () => this.redraw());
    }
    // Zooming changes how much of the map is visible, not the overview's lines, so nothing is
    // redrawn here.
    eventBus.subscribe(Event.ZOOM_CHANGED, (factor) => {
      this.zoomFactor = factor;
      this.updateFrame();
      this.showZoom();
    });
    // A narrow window hides the overview, so its width may have changed too.
    container.subscribe(CanvasContainer.Event.RESIZED, () => this.document && this.show(this.document));
  }

  go() {
    this.view.init();
    this.view.showInactiveContent();
  }

  // For views with zoom controls.
  zoomIn() {
    this.zoomController.zoomIn();
  }
  zoomOut() {
    this.zoomController.zoomOut();
  }
  sliderChanged(value: number) {
    // Slider position 0 means one zoom step. Position 4 requests 5 * ZOOM_STEP, which `showZoom`
    // turns back into 4.
    this.zoomController.zoomTo((value + 1) * ZOOM_STEP);
  }

  /** Returns overview pixels per screen pixel. */
  private getFrameScale() {
    // An overview 200 pixels wide for a map of 4000 units at zoom 0.5 gives 200 / (4000 * 0.5) =
    // 0.1. The fallback to 1 avoids dividing by zero without a document or with a width of 0.
    return this.overview.width / ((this.document?.getWidth() || 1) * this.zoomFactor);
  }

  private show(document: Document) {
    const width = this.view.getCanvasWidth();
    this.document = document;
    // Keeps the proportions of the map: 4000 by 2000 units in a width of 200 pixels give a height
    // of 100. The later steps read this size, so it has to be set before them.
    this.overview = { width, height: (document.getHeight() * width) / (document.getWidth() || 1) };
    this.view.setCanvasHeight(this.overview.height);
    this.updateFrame();
    this.showZoom();
    this.redraw();
  }

  private updateFrame() {
    const { scrollLeft, scrollTop, clientWidth, clientHeight } = this.scroller;
    const scale = this.getFrameScale();
    this.view.setDraggerPosition(scrollLeft * scale, scrollTop * scale);
    // The limits keep the frame within the overview when the window shows more than the whole map.
    this.view.setDraggerSize(Math.min(clientWidth * scale, this.overview.width), Math.min(clientHeight * scale, this.overview.height));
  }

  private showZoom() {
    this.view.showZoomLevel(`${Math.round(100 * this.zoomFactor)} %`);
    this.view.setSliderValue(Math.round(this.zoomFactor / ZOOM_STEP) - 1);
  }

  private redraw() {
    // The zoom factor is left out because node offsets are in map units, whatever the zoom.
    if (this.document) this.view.draw(this.document.mindmap, this.document.getWidth() / this.overview.width);
  }
}
