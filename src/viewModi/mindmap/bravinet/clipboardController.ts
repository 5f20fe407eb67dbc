/*
 * Gives the copy, cut and paste commands their handlers around one stored branch. Closing a
 * document disables paste but keeps the branch, so paste is available again in the next document.
 */
import { v4 as createUuid } from 'uuid';
import { type CommandRegistry, CopyNodeCommand, CutNodeCommand, enableWhileDocumentIsOpen, PasteNodeCommand } from './commands';
import { Event, type EventBus } from './events';
import type { MindMapModel } from './mindMapModel';
import type { Node } from './model';

/** Stores one branch, which can also be pasted into another document. */
export class ClipboardController {
  private branch: Node | undefined;

  constructor(eventBus: EventBus, commandRegistry: CommandRegistry, model: MindMapModel) {
    const [copy, cut, paste] = [CopyNodeCommand, CutNodeCommand, PasteNodeCommand].map((Class) => commandRegistry.get(Class));
    copy.setHandler(() => {
      if (!model.selectedNode) return;
      // Stores a clone, as the selected node may be edited or deleted later.
      this.branch = model.selectedNode.clone();
      paste.setEnabled(true);
    });
    cut.setHandler(() => {
      // Copy first, because deleting may take away the selection that copy reads.
      copy.execute();
      model.deleteNode();
    });
    paste.setHandler(() => {
      // Clones again with new ids, so that one branch can be pasted repeatedly.
      if (this.branch && model.selectedNode) model.createNode(this.branch.clone(createUuid), model.selectedNode);
    });
    enableWhileDocumentIsOpen(eventBus, copy, cut);
    eventBus.subscribe(Event.DOCUMENT_OPENED, () => paste.setEnabled(this.branch !== undefined));
    eventBus.subscribe(Event.DOCUMENT_CLOSED, () => paste.setEnabled(false));
  }
}
