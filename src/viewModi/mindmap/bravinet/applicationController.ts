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

/** How the host drives a running map. Durations are milliseconds. */
export interface HostInterface {
  setZoomFactor(value: number | string): void;
  setDragScrollableEnabled(isEnabled: boolean): void;
  center(duration?: number): void;
  scrollToNode(node: Node, duration?: number): void;
  save(): boolean;
  /** Opens it at zoom 1, without centring, and with an empty history. An unreadable text changes nothing. */
  setDocument(text: string): void;
  getDocument(): Document | null;
  getNodeMap(): ReadonlyMap<string, Node>;
  /** Takes a node's container. */
  getNodeModelForElement(element: Element | null): Node | undefined;
  /** Redraws every branch line. */
  nodeSizeChanged(): void;
  moveNodeTo(node: Node, offset: Coordinates): void;
  /** An automatically placed child of `parent`, or else of the selected node. */
  createNode(parent?: Node): Node | undefined;
  deleteNode(node: Node): void;
  /** No action: it is stored with the next save. */
  setNodeFolding(node: Node, isFolded: boolean): void;
  /** One user gesture each, whatever number of actions it took. */
  undo(): void;
  redo(): void;
  /** Makes one gesture of several changes. */
  asGesture(change: () => void): void;
  destroy(): void;
  /** A PNG data URL. */
  exportAsData(): string | undefined;
}

export class ApplicationController {
  // In the order in which they subscribe to the bus.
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
