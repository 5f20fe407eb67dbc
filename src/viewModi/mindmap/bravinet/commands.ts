/*
 * Defines the operations of the map as classes and shares one instance of each through a registry.
 * A key calls `execute`, which runs whatever handler a controller has set, or does nothing without
 * one. Changes of the handler or the enabled state are published as events, so that a listener
 * such as a button can follow them.
 */
import { Event, type EventBus, EventEmitter } from './events';
import type { ShortcutController } from './shortcutController';

/** An operation that a key or a toolbar button can trigger. A controller sets its handler. */
export class Command extends EventEmitter<{
  HandlerRegisteredCommandEvent: [];
  HandlerRemovedCommandEvent: [];
  EnabledChangedCommandEvent: [isEnabled: boolean];
}> {
  static readonly Event = {
    HANDLER_REGISTERED: 'HandlerRegisteredCommandEvent',
    HANDLER_REMOVED: 'HandlerRemovedCommandEvent',
    ENABLED_CHANGED: 'EnabledChangedCommandEvent',
  } as const;

  id = '';
  label: string | null = null;
  /**
   * Alternative key combinations, such as ctrl+z and meta+z for undo. Empty if the command has no
   * key.
   */
  shortcut: readonly string[] = [];
  icon: string | null = null;
  description = '';
  /** Only affects buttons: `execute` ignores it. */
  enabled = false;
  handler: (() => unknown) | null = null;

  execute() {
    this.handler?.();
  }
  setHandler(handler: () => unknown) {
    // There is at most one handler. Listeners therefore get a removed event before every
    // registered event, even when no handler was set before.
    this.removeHandler();
    this.handler = handler;
    this.publish(Command.Event.HANDLER_REGISTERED);
  }
  removeHandler() {
    this.handler = null;
    this.publish(Command.Event.HANDLER_REMOVED);
  }
  setEnabled(isEnabled: boolean) {
    this.enabled = isEnabled;
    this.publish(Command.Event.ENABLED_CHANGED, isEnabled);
  }
}

export type CommandClass = new () => Command;

/**
 * Returns a class rather than an instance, because the registry uses the class as its key and
 * creates the instance on demand.
 */
const define = (name: string, label: string | null, shortcut: string[], icon: string | null, description: string): CommandClass =>
  class extends Command {
    constructor() {
      super();
      // Runs after `super()`, when the base class has set its defaults, so these values replace
      // them. 'COPY' with the icon 'copy' gives the id COPY_COMMAND and the icon ui-icon-copy,
      // while a null icon stays null. Only help starts out enabled, as it needs no open document.
      Object.assign(this, {
        id: `${name}_COMMAND`,
        label,
        shortcut,
        icon: icon && `ui-icon-${icon}`,
        description,
        enabled: name === 'HELP',
      });
    }
  };

export const CreateNodeCommand = define('CREATE_NODE', 'Add', ['tab'], 'plusthick', 'Creates a new node');
export const CreateSiblingNodeCommand = define('CREATE_SIBLING_NODE', 'Add', ['shift+tab'], 'plusthick', 'Creates a new sibling node');
export const DeleteNodeCommand = define('DELETE_NODE', 'Delete', ['del', 'backspace'], 'minusthick', 'Deletes a new node');
export const EditNodeCaptionCommand = define('EDIT_NODE_CAPTION', 'Edit node caption', ['F2', 'return'], null, 'Edits the node text');
export const ToggleNodeFoldedCommand = define('TOGGLE_NODE_FOLDED', null, ['space'], null, "Show or hide the node's children");
export const UndoCommand = define('UNDO', 'Undo', ['ctrl+z', 'meta+z'], 'arrowreturnthick-1-w', 'Undo');
export const RedoCommand = define('REDO', 'Redo', ['ctrl+y', 'meta+shift+z'], 'arrowreturnthick-1-e', 'Redo');
export const CopyNodeCommand = define('COPY', 'Copy', ['ctrl+c', 'meta+c'], 'copy', 'Copy a branch');
export const CutNodeCommand = define('CUT', 'Cut', ['ctrl+x', 'meta+x'], 'scissors', 'Cut a branch');
export const PasteNodeCommand = define('PASTE', 'Paste', ['ctrl+v', 'meta+v'], 'clipboard', 'Paste a branch');
export const NewDocumentCommand = define('NEW_DOCUMENT', 'New', [], 'document-b', 'Start working on a new mind map');
export const OpenDocumentCommand = define('OPEN_DOCUMENT', 'Open...', ['ctrl+o', 'meta+o'], 'folder-open', 'Open an existing mind map');
export const SaveDocumentCommand = define('SAVE_DOCUMENT', 'Save...', ['ctrl+s', 'meta+s'], 'disk', 'Save the mind map');
export const CloseDocumentCommand = define('CLOSE_DOCUMENT', 'Close', [], 'close', 'Close the mind map');
export const HelpCommand = define('HELP', 'Help', ['F1'], 'help', 'Get help!');
export const PrintCommand = define('PRINT', 'Print', ['ctrl+p', 'meta+p'], 'print', 'Print the mind map');
export const ExportCommand = define('EXPORT', 'Export As Image...', [], 'image', 'Export the mind map');

/** Creates one instance of each command class, and binds its keys when it is first requested. */
export class CommandRegistry {
  /**
   * Callers that pass the same class share one command, which is how a handler set by one
   * controller reaches a button or key set up elsewhere.
   */
  private readonly commands = new Map<CommandClass, Command>();

  constructor(private readonly shortcutController?: ShortcutController) {}

  get(Class: CommandClass) {
    const known = this.commands.get(Class);
    if (known) return known;
    const command = new Class();
    this.commands.set(Class, command);
    // `execute` looks up the handler at each key press, so the handler may be set or replaced
    // after the keys are bound.
    this.shortcutController?.register(command.shortcut, () => command.execute());
    return command;
  }

  remove(Class: CommandClass) {
    // Read the shortcut before deleting the entry. A later `get` creates a fresh command without
    // the old handler.
    this.shortcutController?.unregister(this.commands.get(Class)?.shortcut ?? []);
    this.commands.delete(Class);
  }
}

/**
 * Reacts only to later events: if a document is already open when this is called, the commands
 * stay as they are until the next one opens.
 */
export function enableWhileDocumentIsOpen(eventBus: EventBus, ...commands: Command[]) {
  for (const command of commands) {
    eventBus.subscribe(Event.DOCUMENT_OPENED, () => command.setEnabled(true));
    eventBus.subscribe(Event.DOCUMENT_CLOSED, () => command.setEnabled(false));
  }
}
