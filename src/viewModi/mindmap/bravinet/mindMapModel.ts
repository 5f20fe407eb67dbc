/*
 * Keeps the state of the editor and is the way in for changes to it. Commands and callers turn a
 * request into an action, and `executeAction` runs it, publishes its event, records how to undo it
 * and saves the document. Opening a document and selecting a node bypass actions: they set the
 * fields and publish directly, without an undo entry.
 */
import {
  type Action,
  ChangeNodeCaptionAction,
  CompositeAction,
  CreateAutoPositionedNodeAction,
  CreateNodeAction,
  DeleteNodeAction,
} from './actions';
import {
  type CommandRegistry,
  CreateNodeCommand,
  CreateSiblingNodeCommand,
  DeleteNodeCommand,
  enableWhileDocumentIsOpen,
} from './commands';
import { type BusEvent, Event, type EventBus } from './events';
import { overlaps, type Rectangle } from './geometry';
import type { Document, Node } from './model';
import { LocalDocumentStorage, TavrinMindmapViewStorage } from './storage';
import type { UndoController } from './undo';

/** Holds the open document and the selected node. All changes go through `executeAction`. */
export class MindMapModel {
  document: Document | null = null;
  selectedNode: Node | null = null;

  constructor(
    private readonly eventBus: EventBus,
    commandRegistry: CommandRegistry,
    readonly undoController: UndoController,
  ) {
    const commands = [CreateNodeCommand, CreateSiblingNodeCommand, DeleteNodeCommand].map((Class) => commandRegistry.get(Class));
    const [create, createSibling, remove] = commands;
    create.setHandler(() => this.createNode());
    createSibling.setHandler(() => this.createSiblingNode());
    remove.setHandler(() => this.deleteNode());
    // The three commands depend on an open document; the handlers still check for a selection
    // themselves.
    enableWhileDocumentIsOpen(eventBus, ...commands);
  }

  getDocument() {
    return this.document;
  }
  getMindMap() {
    return this.document?.mindmap ?? null;
  }
  setDocument(document: Document | null, shouldCenter = true) {
    this.document = document;
    // Cleared before publishing, so that listeners don't find a node of the previous document. No
    // `NODE_SELECTED` is published for this.
    this.selectedNode = null;
    if (document) this.eventBus.publish(Event.DOCUMENT_OPENED, document, shouldCenter);
    else this.eventBus.publish(Event.DOCUMENT_CLOSED);
  }

  selectNode(node: Node) {
    const previous = this.selectedNode;
    // Selecting the same node again publishes nothing.
    if (node === previous) return;
    this.selectedNode = node;
    this.eventBus.publish(Event.NODE_SELECTED, node, previous);
  }

  /** Without arguments, creates a child of the selected node and positions it automatically. */
  createNode(node?: Node, parent?: Node) {
    const [mindmap, selected] = [this.getMindMap(), this.selectedNode];
    // A selection is needed even if `node` and `parent` are given.
    if (!mindmap || !selected) return undefined;
    const action = node && parent ? CreateNodeAction(node, parent, mindmap) : CreateAutoPositionedNodeAction(selected, mindmap);
    // Turns the false of a refused action into undefined.
    return this.executeAction(action) || undefined;
  }
  createSiblingNode() {
    // The root has no parent, so nothing happens while it is selected.
    const [mindmap, parent] = [this.getMindMap(), this.selectedNode?.parent];
    if (mindmap && parent) this.executeAction(CreateAutoPositionedNodeAction(parent, mindmap));
  }
  deleteNode(node = this.selectedNode) {
    if (this.document && node) this.executeAction(DeleteNodeAction(node, this.document.mindmap));
  }
  changeNodeCaption(node: Node | null | undefined, caption: string) {
    const target = node ?? this.selectedNode;
    if (target) this.executeAction(ChangeNodeCaptionAction(target, caption));
  }

  /** Listeners run before the undo entry is recorded. If one of them executes an action, that is recorded first. */
  executeAction(action: Action | CompositeAction): ReturnType<Action['execute']> {
    return this.undoController.manager.asGesture(() => {
      // Each member passes through this method again, with its own event, undo entry and save,
      // inside the outer `asGesture` call.
      if (action instanceof CompositeAction) return action.forEachAction((member) => this.executeAction(member));
      const result = action.execute();
      // An action that returns false gets no event, no undo entry and no save.
      if (result === false) return false;

      const { event, undo, redo } = action;
      if (event) (this.eventBus.publish as (...event: BusEvent) => void)(...event);
      // The opposite action is only built when it is needed. It also runs through `executeAction`,
      // so undoing publishes events and saves too.
      if (undo) this.undoController.addUndo(() => this.executeAction(undo()), redo && (() => this.executeAction(redo())));
      this.saveToTavrinMindmapView();
      return result;
    });
  }

  saveToLocalStorage() {
    return this.saveTo(LocalDocumentStorage);
  }
  saveToTavrinMindmapView() {
    return this.saveTo(TavrinMindmapViewStorage);
  }

  /** The rectangle is in client coordinates. The result includes the hidden descendants of a folded node. */
  findNodesInRectangle(rectangle: Rectangle): Node[] {
    return (this.getMindMap()?.nodes.values() ?? []).flatMap((node) => {
      // `document` is the page here, not the mind map. A node without an element, or whose element
      // is not rendered, yields no box and is skipped.
      const [box] = document.getElementById(`node-${node.id}`)?.getClientRects() ?? [];
      if (!box || !overlaps(box, rectangle)) return [];
      return node.foldChildren ? node.getBranch() : [node];
    });
  }

  private saveTo(storage: { saveDocument(document: Document): boolean }) {
    // `prepareSave` updates the modification date and takes the title from the root's caption,
    // even if the storage then returns false.
    if (!this.document || !storage.saveDocument(this.document.prepareSave())) return false;
    this.eventBus.publish(Event.DOCUMENT_SAVED, this.document);
    return true;
  }
}
