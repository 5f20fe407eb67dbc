/*
 * Draws every node as a container with a caption, buttons and, except for the root, a canvas for
 * the line to its parent. Containers are nested like the nodes, so moving or hiding one takes its
 * descendants along. Input goes out through callbacks that the presenter sets, and changes come
 * back through the update methods, which find the elements in `drawn`. Styles and positions are
 * set before lines are drawn, because lines depend on measured boxes. During a drag the new offset
 * lives in `drag`, not in the node, until the drop reports it.
 */
import { drawElement } from '../../../binding/utils/drawElement';
import { isTextField } from '../../../binding/utils/focus';
import { type Branch, drawBranch, measureBox } from './branchCanvas';
import { listenToZoomGestures, markHoveredNode } from './canvasGestures';
import { CanvasView } from './canvasView';
import { CaptionEditor } from './captionEditor';
import { config } from './config';
import { cancelDragIn, type DragState, draggable } from './draggable';
import { getDrawnColor, getLineWidth } from './drawing';
import { EventEmitter } from './events';
import { type Coordinates, type MindMap, type Node, Point } from './model';
import { drawNodeButton, setLabel, setSide } from './nodeButtons';
import { type ChildRequest, creatorEvents, NodeCreator } from './nodeCreator';
import { withId } from './page';
import { makePanning, type Panning } from './panning';
import { fitToText, ROOT_CAPTION_MIN_WIDTH } from './textMetrics';

const DRAGGED_CLASS = 'bravinet-draggable-active';
/** A host may replace the caption that it has rendered. During this time, the replacement gets the caption's id and class. */
const CAPTION_SETTLING = { intervalMs: 200, rounds: 5 };

/**
 * The values of `creatorEvents`, not its keys.
 */
type CreatorEvent = (typeof creatorEvents)[keyof typeof creatorEvents];

interface NodeElements {
  container: HTMLElement;
  buttons: HTMLElement;
  creator: NodeCreator;
  /** Undefined for the root. */
  canvas?: HTMLCanvasElement;
  foldButton?: HTMLElement;
}

/**
 * Entries are never deleted by hand: the weak keys let removed containers be collected.
 */
const nodesByContainer = new WeakMap<Element, Node>();
/**
 * Accepts null, so the result of `closest` can be passed in directly.
 */
export const getNodeOfContainer = (element: Element | null) => (element ? nodesByContainer.get(element) : undefined);

/** Draws a map as nested elements that mirror its tree, so every position is relative to the parent node. */
export class DefaultCanvasView extends CanvasView {
  readonly events = creatorEvents;
  panning?: Panning;

  // The presenter's callbacks.
  nodeMouseDown?: (node: Node) => void;
  nodeMouseUp?: (node: Node) => void;
  nodeDoubleClicked?: (node: Node) => void;
  nodeDragging?: (node: Node) => void;
  /** Called without a point if the drag was cancelled. */
  nodeDragged?: (node: Node, point?: Point) => void;
  foldButtonClicked?: (node: Node) => void;
  removeButtonClicked?: (node: Node) => void;
  nodeCaptionEditCommitted?: (node: Node, text: string) => void;
  mouseWheeled?: (delta: number) => void;
  pinchToZoom?: (scale: number) => void;

  /**
   * Holds exactly the nodes that have elements. Methods that find no entry here skip the node.
   */
  private readonly drawn = new Map<Node, NodeElements>();
  private readonly emitter = new EventEmitter<Record<CreatorEvent, [ChildRequest]>>();
  private readonly captionEditor = new CaptionEditor(this);
  /** The dragged node's offset at the last step. */
  private drag?: { node: Node; offset: Point };

  /** Aborting `signal` removes all listeners. */
  constructor(private readonly signal: AbortSignal) {
    super();
  }

  init() {
    const { container, drawingArea, signal } = this;
    this.panning = makePanning(container, drawingArea, signal);
    this.center();
    drawingArea.classList.add('mindmap');
    const callbacks = { mousedown: 'nodeMouseDown', mouseup: 'nodeMouseUp', dblclick: 'nodeDoubleClicked' } as const;
    // One listener per event on the drawing area serves all nodes, including those created later.
    for (const [name, callback] of Object.entries(callbacks)) {
      const onCaption = ({ target }: Event) => {
        const node = getNodeOfContainer((target as Element).closest('.node-container'));
        // A press on a button finds a node too, but lies outside its caption and is ignored. The
        // callback is read when the event occurs, so it can be set after `init`.
        if (node && this.getCaption(node)?.contains(target as Element)) this[callback]?.(node);
      };
      drawingArea.addEventListener(name, onCaption, { signal });
    }
    markHoveredNode(drawingArea, signal);
    listenToZoomGestures(container, signal, this);
  }

  emit(name: CreatorEvent, request: ChildRequest) {
    this.emitter.publish(name, request);
  }
  on(name: CreatorEvent, listener: (request: ChildRequest) => void) {
    return this.emitter.subscribe(name, listener);
  }

  getNodeContainer(node: Node) {
    return this.drawn.get(node)?.container;
  }
  private getCaption(node: Node) {
    // The caption must stay the first child. It is looked up each time, since a host may have
    // replaced the element.
    return this.getNodeContainer(node)?.firstElementChild as HTMLElement | undefined;
  }

  /* -------------------------------------------------------- creating and removing */

  drawMap({ root }: MindMap) {
    const startedAt = performance.now();
    this.clear();
    this.createNode(root);
    console.debug('draw map ms: ', performance.now() - startedAt);
  }

  clear(shouldResetSize = false) {
    // Must precede `drawn.clear()`, because ending a drag runs `onNodeDrop`, which expects the
    // node's entry to exist.
    this.endGesturesIn(this.drawingArea);
    config.onBeforeNodeRemoved('ALL');
    this.drawn.clear();
    this.drawingArea.replaceChildren();
    if (shouldResetSize) this.setDimensions(0, 0);
  }

  /** Also creates all descendants. */
  createNode(node: Node) {
    const branch = node.getBranch();
    // Relies on parents coming before their children in the branch, as `createElements` skips a
    // node whose parent has no container yet.
    for (const member of branch) this.createElements(member);

    const delay = config.estimatedRenderingPerformancePerNode;
    // One timer serves the whole branch, so the delay does not grow with the number of nodes.
    if (delay) setTimeout(() => this.redrawBranches(branch), delay);
    else this.redrawBranches(branch);
    // With 5 rounds of 200 ms, the captions are named again after 200, 400, 600, 800 and 1000 ms.
    // Nodes deleted in the meantime have no caption and are skipped.
    for (let round = 1; config.renderNode && round <= CAPTION_SETTLING.rounds; round++) {
      setTimeout(() => {
        for (const member of branch) this.nameCaption(member);
      }, round * CAPTION_SETTLING.intervalMs);
    }
  }

  private createElements(node: Node) {
    const { parent } = node;
    const parentElement = parent ? this.getNodeContainer(parent) : this.drawingArea;
    if (!parentElement) return;
    const caption = config.renderNode?.(node) ?? drawElement('div', 'node-caption node-text-behaviour', node.getCaption());
    const buttons = drawElement('div', 'button-container');
    const container = withId(`node-${node.id}`, drawElement('div', 'node-container', caption, buttons));
    const canvas = parent ? container.appendChild(withId(`node-canvas-${node.id}`, drawElement('canvas', 'line-canvas'))) : undefined;
    nodesByContainer.set(container, node);
    // Register the elements before the calls below, which look the node up in `drawn`.
    this.drawn.set(node, { container, buttons, canvas, creator: new NodeCreator(this, node, container) });
    this.nameCaption(node);
    this.styleNode(node);
    this.placeNode(node);
    if (config.onOpenDetailsButtonClicked) this.createOpenDetailsButton(node);

    if (parent && canvas) {
      // Until the canvas is drawn, it would have the browser's default size.
      Object.assign(canvas, { width: 0, height: 0 });
      // A child added to a folded parent starts out hidden.
      container.hidden = parent.foldChildren;
      // Runs for each child, but `createFoldButton` returns early if the button exists. The root
      // gets no fold button here.
      if (!parent.isRoot()) this.createFoldButton(parent);
      this.createRemoveButton(node);
      this.makeDraggable(node, container);
    } else {
      for (const element of [container, buttons]) element.classList.add('root');
    }
    // The container joins the page last, so the steps above work on a detached element that has no
    // layout yet.
    parentElement.append(container);
  }

  private nameCaption(node: Node) {
    const caption = this.getCaption(node);
    if (caption) withId(`node-caption-${node.id}`, caption).classList.add(node.isRoot() ? 'root' : 'mindmap-not-dragscrollable');
  }

  deleteNode(node: Node) {
    const container = this.getNodeContainer(node);
    if (!container) return;
    // End a drag or an edit while the node still has its entry in `drawn`.
    this.endGesturesIn(container);
    for (const member of node.getBranch()) {
      // The host is told about every node of the branch while the elements are still in the page.
      config.onBeforeNodeRemoved(member);
      this.drawn.delete(member);
    }
    // Takes the containers of all descendants along, as they are nested inside.
    container.remove();
  }

  private endGesturesIn(element: HTMLElement) {
    cancelDragIn(element);
    this.captionEditor.stopIn(element);
  }

  /* ----------------------------------------------------------- buttons and folding */

  createFoldButton(node: Node) {
    const elements = this.drawn.get(node);
    if (!elements || elements.foldButton) return;
    elements.foldButton = drawNodeButton('button-fold', 'arrow-open', '', () => this.foldButtonClicked?.(node));
    elements.buttons.append(elements.foldButton);
    // Also sets the label, which was left empty above.
    this.showFoldState(node, node.foldChildren);
  }
  removeFoldButton(node: Node) {
    const elements = this.drawn.get(node);
    elements?.foldButton?.remove();
    // Without this, `createFoldButton` would take the removed button for an existing one.
    delete elements?.foldButton;
  }
  createRemoveButton(node: Node) {
    const button = drawNodeButton('button-remove', 'unconnected-items4', config.labels.remove, () => this.removeButtonClicked?.(node));
    this.drawn.get(node)?.buttons.append(button);
  }
  createOpenDetailsButton(node: Node) {
    const open = () => config.onOpenDetailsButtonClicked?.(node);
    this.drawn.get(node)?.buttons.append(drawNodeButton('button-open-details', 'enlarge', config.labels.openDetails, open));
  }
  updatePositionOfButtons(node: Node, offsetX: number) {
    const elements = this.drawn.get(node);
    if (!elements) return;
    setSide(elements.buttons, offsetX);
    elements.creator.updatePosition(offsetX);
  }

  closeNode(node: Node) {
    this.showFoldState(node, true);
  }
  openNode(node: Node) {
    this.showFoldState(node, false);
    // Redraw now, because hidden nodes cannot be measured.
    this.redrawBranches(node.getBranch());
  }
  private showFoldState(node: Node, isFolded: boolean) {
    // Only direct children are toggled. Deeper nodes vanish with them and keep their own fold
    // state for when the node is opened again.
    for (const child of node.getChildren()) this.getNodeContainer(child)?.toggleAttribute('hidden', isFolded);
    const button = this.drawn.get(node)?.foldButton;
    if (!button) return;
    button.classList.toggle('closed', isFolded);
    button.classList.toggle('open', !isFolded);
    setLabel(button, isFolded ? config.labels.unfold : config.labels.fold);
  }

  /* ---------------------------------------------------------------------- updating */

  highlightNode(node: Node) {
    this.getCaption(node)?.classList.add('selected');
  }
  unhighlightNode(node: Node) {
    this.getCaption(node)?.classList.remove('selected');
  }
  editNodeCaption(node: Node) {
    const caption = this.getCaption(node);
    if (caption) this.captionEditor.edit(node, caption);
  }
  stopEditNodeCaption() {
    this.captionEditor.stop();
  }
  setNodeText(node: Node, text: string) {
    const caption = this.getCaption(node);
    if (!caption) return;
    // The text is passed along because the caption still holds the old one at this point.
    fitToText(caption, node, this.zoomFactor, text);
    caption.textContent = text;
  }
  updateFontColor(node: Node, color: string) {
    this.getCaption(node)?.style.setProperty('color', color);
  }
  updateBranchColor(node: Node, color: string) {
    this.colorUnderline(node, color);
    // The given colour counts for this drawing only: a later redraw uses `node.branchColor` again.
    this.redrawBranches([node], color);
  }
  updateNode(node: Node) {
    this.styleNode(node);
    this.redrawNodeConnectors(node);
  }

  /** Also positions the descendants, which are mirrored when the node changes sides. */
  positionNode(node: Node) {
    const branch = node.getBranch();
    for (const member of branch) {
      this.placeNode(member);
      this.colorUnderline(member, member.branchColor);
    }
    this.redrawBranches(branch);
  }

  /**
   * Sizes and positions include the zoom factor at the time they were set, so call this after
   * changing the factor.
   */
  scaleMap() {
    const nodes = [...this.drawn.keys()];
    for (const node of nodes) {
      this.styleNode(node);
      this.placeNode(node);
    }
    this.redrawBranches(nodes);
  }

  redrawNodeConnectors(node: Node) {
    // A caption that changes size moves the ends of its own line and of the lines to its children.
    this.redrawBranches([node, ...node.getChildren()]);
  }

  /** Measures all lines before drawing them, so that the page is laid out only once. */
  redrawBranches(nodes: readonly Node[], color?: string) {
    const branches = nodes.flatMap((node): Branch[] => {
      const [elements, parent] = [this.drawn.get(node), node.parent && this.getNodeContainer(node.parent)];
      // Leaves out the root, which has no canvas, as well as nodes that are not drawn or are
      // hidden and cannot be measured.
      if (!elements?.canvas || !parent || !elements.container.offsetParent) return [];
      const boxes = { child: measureBox(elements.container), parent: measureBox(parent) };
      return [
        { ...boxes, canvas: elements.canvas, depth: node.getDepth(), offset: this.getShownOffset(node), color: color ?? node.branchColor },
      ];
    });
    for (const branch of branches) drawBranch(branch, this.zoomFactor);
  }

  private getShownOffset(node: Node): Coordinates {
    // Only the dragged node differs from the model: its descendants are positioned relative to it.
    return this.drag?.node === node ? this.drag.offset : node.offset;
  }

  private placeNode(node: Node) {
    const [container, { x, y }] = [this.getNodeContainer(node), this.getShownOffset(node)];
    this.updatePositionOfButtons(node, x);
    // The style sheet places the root.
    if (container && node.parent) Object.assign(container.style, { left: `${x * this.zoomFactor}px`, top: `${y * this.zoomFactor}px` });
  }

  private colorUnderline(node: Node, color: string) {
    if (node.parent) this.getNodeContainer(node)?.style.setProperty('border-bottom-color', getDrawnColor(color, node.getDepth()));
  }

  private styleNode(node: Node) {
    const [container, caption, zoom] = [this.getNodeContainer(node), this.getCaption(node), this.zoomFactor];
    if (!container || !caption) return;
    const { size, color, weight, style, decoration } = node.text.font;
    Object.assign(container.style, { fontSize: `${size}px`, borderBottomWidth: `${getLineWidth(zoom, node.getDepth())}px` });
    this.colorUnderline(node, node.branchColor);
    // A host that renders captions itself also styles them, so the rest applies to the built-in
    // caption only.
    if (config.renderNode) return;
    // The percentage refers to the container's unzoomed font size: 20px at a zoom factor of 1.5
    // gives 150%, which is 30px.
    Object.assign(caption.style, { color, fontWeight: weight, fontStyle: style, textDecoration: decoration, fontSize: `${100 * zoom}%` });
    if (node.isRoot()) caption.style.left = `${(-ROOT_CAPTION_MIN_WIDTH / 2) * zoom}px`;
    fitToText(caption, node, zoom);
  }

  /* ---------------------------------------------------------------------- dragging */

  isNodeDragging() {
    return this.drag !== undefined;
  }

  private makeDraggable(node: Node, container: HTMLElement) {
    draggable(container, {
      scrollContainer: this.container,
      scrollOnDrag: true,
      start: ({ target }) => {
        // Ignore presses that a descendant has rejected and that bubble up to this element.
        const isOwn = (target as Element).closest('.node-container') === container;
        // Pressing on a line must not move the node, and pressing in a text field has to place the
        // cursor or select text.
        if (!isOwn || target instanceof HTMLCanvasElement || isTextField(target as Element)) return false;
        if (!config.isNodeAllowedToBeMoved(node)) return false;
        // A clone, so that the node keeps its original offset during the drag.
        this.drag = { node, offset: node.offset.clone() };
        config.onNodeDragStart?.(node);
        return true;
      },
      drag: (_event, state) => this.onNodeDrag(node, state),
      stop: (_event, state) => this.onNodeDrop(node, state),
    });
  }

  private onNodeDrag(node: Node, { position, hasMoved }: DragState) {
    // Only nodes with a parent are made draggable, so the canvas exists here and in `onNodeDrop`.
    const [drag, { container, canvas }] = [this.drag!, this.drawn.get(node)!];
    // A slight movement during a click moves nothing.
    if (!hasMoved) return this.placeNode(node);
    container.classList.add(DRAGGED_CLASS);
    const lastX = drag.offset.x;
    // The position is in pixels and the offset in map units: 180 pixels at a zoom factor of 1.5
    // are 120 units.
    drag.offset = new Point(position.left / this.zoomFactor, position.top / this.zoomFactor);
    // The callback below may change the colour, which is compared afterwards.
    const colorBefore = node.branchColor;
    // Call this before mirroring, because the presenter stores the original state of the branch on the first call.
    this.nodeDragging?.(node);

    const { x } = drag.offset;
    // Going from 10 to -5 counts as crossing, and so does leaving 0. Arriving at exactly 0 does
    // not, since `Math.sign` would then set every x below to 0.
    const hasCrossed = (x > 0 && lastX <= 0) || (x < 0 && lastX >= 0);
    // Puts the descendants on the node's side: with the node at -5, a child at 80 moves to -80.
    // This changes the offsets in the model directly.
    if (hasCrossed) node.forEachDescendant(({ offset }) => (offset.x = Math.sign(x) * Math.abs(offset.x)));
    // Mirroring or a new colour affects the whole branch. Otherwise the descendants move along
    // with the container, and only the node's own line changes.
    if (hasCrossed || node.branchColor !== colorBefore) this.positionNode(node);
    else this.redrawBranches([node]);
    canvas!.hidden = node.isNodeUnderneath === true;
  }

  private onNodeDrop(node: Node, { hasMoved, isCancelled }: DragState) {
    const [{ offset }, { container, canvas }] = [this.drag!, this.drawn.get(node)!];
    // Clear this before calling `nodeDragged`, so that redraws it causes use the offset in the
    // model again.
    this.drag = undefined;
    canvas!.hidden = false;
    container.classList.remove(DRAGGED_CLASS);
    // A plain click reports nothing. The new offset is only handed over here, and storing it in
    // the node is left to the callback.
    if (hasMoved) this.nodeDragged?.(node, isCancelled ? undefined : offset);
  }
}
