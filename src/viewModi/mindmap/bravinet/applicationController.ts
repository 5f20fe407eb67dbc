import { MoveNodeAction } from './actions';
import { AutoSaveController } from './autoSaveController';
import { ClipboardController } from './clipboardController';
import { CommandRegistry } from './commands';
import { config } from './config';
import { getNodeOfContainer } from './defaultCanvasView';
import { Event, EventBus } from './events';
import { MainViewController } from './mainViewController';
import { MindMapModel } from './mindMapModel';
import { type Coordinates, Document, type Node, Point } from './model';
import { PrintController } from './printController';
import { setUpRectangleSelection } from './rectangleSelection';
import { ShortcutController } from './shortcutController';
import { StaticCanvasRenderer } from './staticCanvasRenderer';
import { TavrinMindmapViewStorage } from './storage';
import { UndoController } from './undo';

/** The interface through which the host controls a running map. Durations are in milliseconds. */
export interface HostInterface {
  setZoomFactor(value: number | string): void;
  setDragScrollableEnabled(isEnabled: boolean): void;
  center(duration?: number): void;
  scrollToNode(node: Node, duration?: number): void;
  save(): boolean;
  /** Opens the document at zoom 1, without centring it, and with an empty history. Does nothing if the text is unreadable. */
  setDocument(text: string): void;
  getDocument(): Document | null;
  getNodeMap(): ReadonlyMap<string, Node>;
  /** Expects the container element of a node. */
  getNodeModelForElement(element: Element | null): Node | undefined;
  /** Redraws every branch line. */
  nodeSizeChanged(): void;
  moveNodeTo(node: Node, offset: Coordinates): void;
  /** Creates a child of `parent` or of the selected node, and positions it automatically. */
  createNode(parent?: Node): Node | undefined;
  deleteNode(node: Node): void;
  /** Not an action, so it is only stored with the next save. */
  setNodeFolding(node: Node, isFolded: boolean): void;
  /** Undoes a whole user gesture, which may consist of several actions. */
  undo(): void;
  redo(): void;
  /** Combines several changes into one gesture for undo. */
  asGesture(change: () => void): void;
  destroy(): void;
  /** Returns a PNG as a data URL. */
  exportAsData(): string | undefined;
}

export class ApplicationController {
  // The order matters, because the controllers subscribe to the bus in this order.
  readonly eventBus = new EventBus();
  readonly shortcutController = new ShortcutController();
  readonly commandRegistry = new CommandRegistry(this.shortcutController);
  readonly undoController = new UndoController(this.eventBus, this.commandRegistry);
  readonly model = new MindMapModel(this.eventBus, this.commandRegistry, this.undoController);
  readonly clipboardController = new ClipboardController(this.eventBus, this.commandRegistry, this.model);
  readonly printController = new PrintController(this.eventBus, this.commandRegistry, this.model);
  readonly autoSaveController = new AutoSaveController(this.eventBus, this.model);

  go(): HostInterface {
    const { eventBus, model, shortcutController } = this;
    const history = this.undoController.manager;
    const lifetime = new AbortController();
    const mainView = new MainViewController(eventBus, model, this.commandRegistry, lifetime.signal);
    const { canvas } = mainView;
    mainView.go();
    if (model.getDocument()) model.setDocument(null);
    model.setDocument(TavrinMindmapViewStorage.loadDocument() ?? new Document());
    setUpRectangleSelection(model, canvas, lifetime.signal);

    return {
      setZoomFactor(value) {
        const factor = Number.parseFloat(String(value));
        if (Number.isNaN(factor)) console.warn('Given zoom factor is not a number:', value);
        else eventBus.publish(Event.SET_ZOOM, factor);
      },
      setDragScrollableEnabled(isEnabled) {
        if (isEnabled === true) canvas.panning?.enable();
        else if (isEnabled === false) canvas.panning?.disable();
        else console.error('bravinet:setDragScrollableEndabled: invalid parameters', isEnabled);
      },
      center: (duration) => canvas.center(duration),
      scrollToNode: (node, duration) => canvas.scrollToNode(node, duration),
      save: () => model.saveToTavrinMindmapView(),
      setDocument(text) {
        let document: Document;
        try {
          document = Document.fromJSON(text);
        } catch (error) {
          console.error('setDocument: Could not parse given document', error);
          return;
        }
        model.setDocument(document, false);
      },
      getDocument: () => model.getDocument(),
      getNodeMap: () => model.getMindMap()?.nodes.nodes ?? new Map(),
      getNodeModelForElement: getNodeOfContainer,
      nodeSizeChanged: () => canvas.redrawBranches(model.getMindMap()?.nodes.values() ?? []),
      moveNodeTo(node, offset) {
        if (!config.isNodeAllowedToBeMoved(node)) return;
        const mirrored = node.offset.x * offset.x < 0 ? node.getChildren(true) : [];
        const offsets = new Map(mirrored.map((descendant) => [descendant, new Point(-descendant.offset.x, descendant.offset.y)]));
        model.executeAction(MoveNodeAction(node, offset, offsets));
      },
      createNode(parent) {
        if (parent) model.selectNode(parent);
        return model.createNode();
      },
      deleteNode: (node) => model.deleteNode(node),
      setNodeFolding(node, isFolded) {
        node.foldChildren = isFolded;
        if (isFolded) canvas.closeNode(node);
        else canvas.openNode(node);
      },
      undo: () => history.stepOverGesture('undo'),
      redo: () => history.stepOverGesture('redo'),
      asGesture: (change) => history.asGesture(change),
      destroy() {
        model.setDocument(null);
        lifetime.abort();
        shortcutController.unregisterAll();
        eventBus.publish(Event.DESTROY);
        eventBus.removeAllListeners();
      },
      exportAsData: () => (model.document ? new StaticCanvasRenderer().getImageData(model.document) : undefined),
    };
  }
}
