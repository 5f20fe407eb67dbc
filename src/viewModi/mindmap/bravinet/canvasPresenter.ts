/*
 * Connects the canvas view with the model in both directions. Callbacks of the view become actions
 * on the model, and the events that the model publishes in return update the view, so undo and
 * redo redraw along the same path as a gesture. A node drag is the exception: until the drop, the
 * previews change the branch directly, without an action. The drag fields hold what is needed to
 * take this back, and drop clears them for the next drag.
 */
import { debounce } from 'lodash-es';
import { captureBranch, MoveNodeAction, noUndo, OpenNodeAction, SetDocumentDimensions, ToggleNodeFoldAction } from './actions';
import { type CommandRegistry, EditNodeCaptionCommand, ToggleNodeFoldedCommand } from './commands';
import { config } from './config';
import type { DefaultCanvasView } from './defaultCanvasView';
import { Event, type EventBus } from './events';
import { overlaps, type Rectangle } from './geometry';
import type { MindMapModel } from './mindMapModel';
import { type Document, Node, Point } from './model';
import type { ChildRequest } from './nodeCreator';
import { findGrowth, randomColor } from './placement';
import { DEFAULT_ZOOM, type ZoomController } from './zoomController';

const DROP_TARGET_CLASS = 'bravinet-node-ready-to-drop-and-attach';
const PINCH_PAUSE_MS = 200;

/** Redraws changes of the model, and turns the user's gestures on the canvas into actions. */
export class CanvasPresenter {
  /** Restores the branch that the current drag has changed. */
  private restoreDraggedBranch?: () => void;
  /** The nodes on which the current drag can end. They do not move, so they are measured only once. */
  private dropCandidates?: { node: Node; box: Rectangle }[];
  /**
   * The element that has the highlight class now, kept so that the class can be removed when the
   * target changes.
   */
  private dropTarget?: HTMLElement;
  private pinchScale?: number;
  /**
   * Each pinch event restarts this delay. After 200 ms without one the scale is forgotten, so the
   * next pinch is not compared with the end of the last one.
   */
  private readonly forgetPinchSoon = debounce(() => (this.pinchScale = undefined), PINCH_PAUSE_MS);

  constructor(
    private readonly eventBus: EventBus,
    commandRegistry: CommandRegistry,
    private readonly model: MindMapModel,
    private readonly view: DefaultCanvasView,
    private readonly zoomController: ZoomController,
  ) {
    this.followView();
    this.followModel();
    commandRegistry.get(EditNodeCaptionCommand).setHandler(() => this.editNodeCaption());
    commandRegistry.get(ToggleNodeFoldedCommand).setHandler(() => this.toggleFold());
  }

  go() {
    this.view.init();
  }

  editNodeCaption(node = this.model.selectedNode) {
    if (node) this.view.editNodeCaption(node);
  }

  private toggleFold(node = this.model.selectedNode) {
    if (node) this.model.executeAction(ToggleNodeFoldAction(node));
  }

  private followView() {
    const { view, model } = this;
    const zoom = (isIn: boolean) => (isIn ? this.zoomController.zoomIn() : this.zoomController.zoomOut());
    view.nodeMouseDown = (node) => model.selectNode(node);
    view.nodeDoubleClicked = (node) => view.editNodeCaption(node);
    view.nodeDragging = (node) => this.previewDrop(node);
    view.nodeDragged = (node, point) => this.drop(node, point);
    view.foldButtonClicked = (node) => this.toggleFold(node);
    view.removeButtonClicked = (node) => {
      // Without a confirmation callback from the host the node is deleted at once. With one,
      // nothing but an answer of exactly true deletes it.
      if (!config.askForRemovalConfirmation) return model.deleteNode(node);
      config.askForRemovalConfirmation(node).then(
        (isConfirmed) => isConfirmed === true && model.deleteNode(node),
        // Keep the node if the user cancels the confirmation.
        () => {},
      );
    };
    view.nodeCaptionEditCommitted = (node, text) => {
      // A blank caption is not accepted, and the editor stays open.
      if (!text.trim()) return;
      view.stopEditNodeCaption();
      model.changeNodeCaption(node, text.trim());
    };
    view.mouseWheeled = (delta) => {
      view.stopEditNodeCaption();
      zoom(delta > 0);
    };
    view.pinchToZoom = (scale) => {
      // The first event of a pinch has nothing to compare with and is just remembered. Scales of
      // 1, 1.1 and 1.05 thus give no step, one step in and one step out.
      if (this.pinchScale !== undefined) zoom(scale > this.pinchScale);
      this.pinchScale = scale;
      this.forgetPinchSoon();
    };

    // The flag shouldEditCaption travels with the node through the model and makes the handler of
    // NODE_CREATED open the editor.
    const createChild = ({ parent, branchColor, offsetX, offsetY }: ChildRequest) =>
      model.createNode(Object.assign(new Node(), { branchColor, offset: new Point(offsetX, offsetY), shouldEditCaption: true }), parent);
    for (const name of Object.values(view.events)) this.eventBus.subscribe(Event.DESTROY, view.on(name, createChild));
  }

  private followModel() {
    const { eventBus, view, model } = this;
    eventBus.subscribe(Event.DOCUMENT_OPENED, (document, shouldCenter) => {
      view.setZoomFactor(DEFAULT_ZOOM);
      view.drawingArea.style.backgroundSize = '';
      view.setDimensions(document.getWidth(), document.getHeight());
      view.drawMap(document.mindmap);
      if (shouldCenter) view.center();
      // Comes after drawing, because selecting highlights the element of the root.
      model.selectNode(document.mindmap.root);
    });
    eventBus.subscribe(Event.DOCUMENT_CLOSED, () => view.clear(true));
    eventBus.subscribe(Event.DOCUMENT_DIMENSIONS_CHANGED, (document) => this.resizeArea(document));
    eventBus.subscribe(Event.NODE_MOVED, (node) => {
      view.positionNode(node);
      this.growDocument();
    });
    eventBus.subscribe(Event.NODE_TEXT_CAPTION_CHANGED, (node) => {
      view.setNodeText(node, node.getCaption());
      view.redrawNodeConnectors(node);
    });
    eventBus.subscribe(Event.NODE_CREATED, (node) => {
      view.createNode(node);
      if (!node.shouldEditCaption) return;
      // The flag counts once, so a later NODE_CREATED for the same node, such as on redo, does not
      // open the editor again.
      delete node.shouldEditCaption;
      // Unfolds the parent first, since the caption of a hidden node could not be edited on the
      // screen.
      if (node.parent?.foldChildren) model.executeAction(OpenNodeAction(node.parent));
      model.selectNode(node);
      view.editNodeCaption(node);
    });
    eventBus.subscribe(Event.NODE_DELETED, (node, parent) => {
      const wasSelected = model.selectedNode && node.getBranch().includes(model.selectedNode);
      // Moves the selection to the parent while the elements of the branch still exist, because
      // the handler of NODE_SELECTED removes the highlight from the old node.
      if (wasSelected) model.selectNode(parent);
      view.deleteNode(node);
      // On a phone the screen may have shown nothing but the new node that is now undone.
      if (wasSelected && model.undoController.manager.isRunning()) view.scrollToNode(parent);
      if (parent.isLeaf()) view.removeFoldButton(parent);
    });
    eventBus.subscribe(Event.NODE_SELECTED, (node, previous) => {
      if (previous) view.unhighlightNode(previous);
      view.highlightNode(node);
    });
    eventBus.subscribe(Event.NODE_OPENED, (node) => view.openNode(node));
    eventBus.subscribe(Event.NODE_CLOSED, (node) => view.closeNode(node));
    eventBus.subscribe(Event.NODE_FONT_CHANGED, (node) => view.updateNode(node));
    eventBus.subscribe(Event.NODE_BRANCH_COLOR_CHANGED, (node) => view.updateNode(node));
    eventBus.subscribe(Event.NODE_FONT_COLOR_PREVIEW, (node, color) => view.updateFontColor(node, color));
    eventBus.subscribe(Event.NODE_BRANCH_COLOR_PREVIEW, (node, color) => view.updateBranchColor(node, color));
    eventBus.subscribe(Event.ZOOM_CHANGED, (factor) => {
      config.onZoomFactorChanged?.(factor);
      view.setZoomFactor(factor);
      view.applyViewZoom();
      view.scaleMap();
    });
  }

  /* ----------------------------------------------------------------- dragging nodes */

  /** Returns the position within the drawing area, which may scroll during a drag. Hidden nodes have none. */
  private measure(node: Node): Rectangle | undefined {
    // An element that is not displayed has no client rectangles, so box is undefined, whereas
    // getBoundingClientRect would give an empty box at the origin.
    const [box] = this.view.getNodeContainer(node)?.getClientRects() ?? [];
    const area = this.view.drawingArea.getBoundingClientRect();
    return box && { x: box.x - area.x, y: box.y - area.y, width: box.width, height: box.height };
  }

  private findNodeUnderneath(dragged: Node) {
    // Filled at the first call of a drag and reused until the drop. The dragged node and its
    // descendants are left out, since a branch cannot be attached to itself.
    this.dropCandidates ??= (this.model.getMindMap()?.nodes.values() ?? []).flatMap((node) => {
      const box = node !== dragged && !dragged.isDescendant(node) && this.measure(node);
      return box ? [{ node, box }] : [];
    });
    const own = this.measure(dragged);
    return own && this.dropCandidates.find(({ box }) => overlaps(box, own))?.node;
  }

  private showDropTarget(node: Node, target: Node | undefined) {
    this.dropTarget?.classList.remove(DROP_TARGET_CLASS);
    this.dropTarget = target && this.view.getNodeContainer(target);
    this.dropTarget?.classList.add(DROP_TARGET_CLASS);
    // With no target now and none before, the colours are already the branch's own.
    if (!target && !node.isNodeUnderneath) return;
    node.isNodeUnderneath = target !== undefined;
    // The root has no colour to preview.
    const color = target?.parent ? target.branchColor : undefined;
    // Over b, a member with #aa1111 gets #0000bb and keeps #aa1111 in _originalBranchColor. Moving
    // on to another target still starts from that stored colour, and leaving puts it back and
    // clears the field.
    for (const member of node.getBranch()) {
      const own = member._originalBranchColor ?? member.branchColor;
      member.branchColor = color ?? own;
      member._originalBranchColor = color && own;
    }
  }

  private previewDrop(node: Node) {
    // Captured once, before the first preview changes a colour; later calls during the same drag
    // keep that state.
    this.restoreDraggedBranch ??= captureBranch(node);
    this.showDropTarget(node, this.findNodeUnderneath(node));
  }

  private drop(node: Node, point?: Point) {
    const target = this.findNodeUnderneath(node);
    this.dropCandidates = undefined;
    this.showDropTarget(node, undefined);
    delete node.isNodeUnderneath;
    // Restore the branch first. Actions store its state for undo, which must be the one before the drag.
    const descendantOffsets = new Map(node.getChildren(true).map((descendant) => [descendant, descendant.offset]));
    // The descendants' offsets have to be read before this call, because the drag may have changed
    // them and MoveNodeAction needs the new ones.
    this.restoreDraggedBranch?.();
    this.restoreDraggedBranch = undefined;

    // Without a point the drag has no result, so just put the element back at its place in the
    // model. A drop on a target runs as one gesture, so a single undo reverts both the deletion
    // and the creation.
    if (!point) this.view.positionNode(node);
    else if (target) this.model.undoController.manager.asGesture(() => this.attach(node, target));
    else {
      this.model.executeAction(MoveNodeAction(node, point, descendantOffsets));
      config.onNodeDragEnd?.(node);
    }
  }

  private attach(node: Node, parent: Node) {
    // Delete while the branch still has its old offsets and colours, since undo has to bring those
    // back.
    this.model.deleteNode(node);
    // Opposite signs mean opposite sides: with the parent at -200 and the node at 150 the product
    // is negative, so the node goes to -150 and a child at 120 to -120. The root has offset 0, so
    // a branch dropped on it keeps its side.
    const changesSides = parent.offset.x * node.offset.x < 0;
    const color = parent.isRoot() ? randomColor() : parent.branchColor;
    for (const member of node.getBranch()) {
      member.branchColor = color;
      if (changesSides) member.offset.x *= -1;
    }
    this.model.createNode(node, parent);
  }

  /* ------------------------------------------------------------------- drawing area */

  private growDocument() {
    const { document, undoController } = this.model;
    if (!document) return;
    const leaves = document.mindmap.root.getChildren(true).filter((node) => node.isLeaf());
    const boxes = leaves.map((leaf) => {
      const [{ x, y }, element] = [leaf.getPosition(), this.view.getNodeContainer(leaf)];
      // A leaf without an element counts as a point of no size.
      return { x, y, width: element?.offsetWidth ?? 0, height: element?.offsetHeight ?? 0 };
    });
    // In an area 4000 wide a leaf at -2100 is past the edge at -2000. The area then grows to 4400
    // by 2200, so the growth is 400 and 200.
    const growth = findGrowth(document.dimensions, boxes);
    if (!growth.x && !growth.y) return;
    const action = SetDocumentDimensions(document, { x: document.getWidth() + growth.x, y: document.getHeight() + growth.y });
    // Don't record the growth while a move is being undone, because it would be taken for the redo of that move.
    this.model.executeAction(undoController.manager.isRunning() ? noUndo(action) : action);
  }

  /** The root stays in the middle of the area, so scroll along to keep everything in place on the screen. */
  private resizeArea(document: Document) {
    const { view } = this;
    // Size and scroll position must be read before the new dimensions are set, because the browser
    // may adjust the scroll position to them.
    const [before, { scrollLeft, scrollTop }] = [view.getSize(), view.container];
    view.setDimensions(document.getWidth(), document.getHeight());
    const after = view.getSize();
    // Growing from 4000 to 4400 at full zoom moves the middle from 2000 to 2200, so scrolling 200
    // further leaves the root where it was. Undoing the growth gives a negative difference and
    // scrolls back.
    view.scroll(scrollLeft + (after.width - before.width) / 2, scrollTop + (after.height - before.height) / 2);
  }
}
