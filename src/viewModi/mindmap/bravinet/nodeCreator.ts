/*
 * Adds a handle to a node that requests a new child by click or by drag. A click emits a request
 * with a computed offset. A drag previews the branch and, if it is long enough, emits a request
 * for the place of the drop. The model is not changed here, since requests leave through
 * `view.emit`. `drag` is set only between start and stop, and carries the colour, the resting
 * place and the Escape listener from one drag callback to the next.
 */
import { drawElement } from '../../../binding/utils/drawElement';
import { drawBranch, measureBox } from './branchCanvas';
import { config } from './config';
import { cancelDragIn, type DragState, draggable } from './draggable';
import { getLineWidth } from './drawing';
import { distance } from './geometry';
import type { Node } from './model';
import { drawNodeButton, setSide } from './nodeButtons';
import { randomAutoPosition, randomColor } from './placement';

/** In map units. A shorter drag creates nothing. */
const MIN_DRAG_DISTANCE = 50;

export const creatorEvents = { CREATOR_CLICKED: 'creator-clicked', CREATOR_DRAG_STOPPED: 'creator-drag-stopped' } as const;

/**
 * The offset is in map units and relative to the parent, so pixel positions must be divided by the
 * zoom factor first.
 */
export interface ChildRequest {
  parent: Node;
  branchColor: string;
  offsetX: number;
  offsetY: number;
}

interface View {
  container: HTMLElement;
  getZoomFactor(): number;
  emit(name: (typeof creatorEvents)[keyof typeof creatorEvents], request: ChildRequest): void;
}

/** The handle at the end of a node. Clicking or dragging it creates a child. */
export class NodeCreator {
  private readonly fakeNode = drawElement('span', 'creator-fakenode');
  private readonly canvas = drawElement('canvas', 'creator-canvas line-canvas');
  private readonly wrapper = drawElement('div', 'creator-wrapper mindmap-not-dragscrollable');
  private drag?: { color: string; restLeft: number; restTop: number; keys: AbortController };

  constructor(
    private readonly view: View,
    private readonly node: Node,
    private readonly nodeContainer: HTMLElement,
  ) {
    const nub = drawNodeButton('creator-nub', 'add', config.labels.addChild, () => {
      // Place a child of a branch further in the direction of its parent.
      const { x, y } = node.isRoot() ? randomAutoPosition(node.getChildren()) : node.offset;
      view.emit(creatorEvents.CREATOR_CLICKED, { parent: node, branchColor: this.chooseColor(), offsetX: x, offsetY: y });
    });
    // `drawPreview` measures this span in place of the child that does not exist yet, so it has to
    // move along with the handle.
    nub.append(this.fakeNode);
    this.canvas.hidden = true;
    this.wrapper.append(nub, this.canvas);
    this.wrapper.addEventListener('contextmenu', (event) => event.preventDefault());
    this.updatePosition(node.offset.x);
    nodeContainer.append(this.wrapper);
    draggable(this.wrapper, {
      revert: true,
      usePosition: true,
      scrollContainer: view.container,
      scrollOnDrag: true,
      start: () => this.startDrag(),
      drag: (_event, state) => this.drawPreview(state),
      stop: (_event, state) => this.stopDrag(state),
    });
  }

  updatePosition(offsetX: number) {
    setSide(this.wrapper, offsetX);
  }
  isDragging() {
    return this.drag !== undefined;
  }

  private chooseColor() {
    return this.node.isRoot() ? randomColor() : this.node.branchColor;
  }

  private startDrag() {
    const { wrapper } = this;
    const keys = new AbortController();
    // The colour is chosen once per drag, so that the preview and the requested child match even
    // when the colour is random. The resting place is the point from which `stopDrag` measures the
    // distance.
    this.drag = { color: this.chooseColor(), restLeft: wrapper.offsetLeft, restTop: wrapper.offsetTop, keys };
    // The new child would be one level deeper than this node, hence the line width for depth + 1.
    this.fakeNode.style.borderBottomWidth = `${getLineWidth(this.view.getZoomFactor(), this.node.getDepth() + 1)}px`;
    wrapper.classList.add('creator-wrapper--dragging');
    document.addEventListener('keydown', ({ key }) => key === 'Escape' && cancelDragIn(wrapper), { signal: keys.signal });
    config.onCreatorDragStart?.(this, this.node);
  }

  private drawPreview({ position }: DragState) {
    const zoom = this.view.getZoomFactor();
    const offset = { x: position.left / zoom, y: position.top / zoom };
    const [child, parent] = [measureBox(this.fakeNode), measureBox(this.nodeContainer)];
    drawBranch({ canvas: this.canvas, depth: this.node.getDepth() + 1, offset, child, parent, color: this.drag!.color }, zoom);
    this.canvas.hidden = false;
  }

  private stopDrag({ position, isCancelled }: DragState) {
    const { color, restLeft, restTop, keys } = this.drag!;
    // The clean-up comes before the checks below, so a cancelled or too short drag also leaves the
    // handle at rest.
    this.drag = undefined;
    keys.abort();
    this.canvas.hidden = true;
    this.wrapper.classList.remove('creator-wrapper--dragging');
    // Without inline values, the style sheet places the handle again.
    Object.assign(this.wrapper.style, { left: '', top: '' });
    if (isCancelled) return;

    config.onCreatorDragEnd?.(this, this.node);
    const zoom = this.view.getZoomFactor();
    // The limit applies to map units: 80 pixels at zoom 2 are only 40 units, so no child is
    // requested.
    if (distance(position.left - restLeft, position.top - restTop) / zoom < MIN_DRAG_DISTANCE) return;
    // The offset comes from the position of the drop, not from the distance moved. At zoom 2, a
    // drop at -300 pixels gives x = -150, and an estimated width of 100 makes the offset -250.
    const [x, offsetY] = [position.left / zoom, position.top / zoom];
    // On the left side, the line ends at the child's right edge.
    const offsetX = x < 0 ? x - (config.estimatedNodeWidth ?? 0) : x;
    this.view.emit(creatorEvents.CREATOR_DRAG_STOPPED, { parent: this.node, branchColor: color, offsetX, offsetY });
  }
}
