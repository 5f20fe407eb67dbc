import { type CommandRegistry, RedoCommand, UndoCommand } from './commands';
import { config } from './config';
import { Event, type EventBus } from './events';

/** A stack of limited size. Pushing to a full one drops the oldest item. */
export class CircularStack<Item> {
  private items: Item[] = [];

  constructor(private readonly capacity = 32) {}

  push(item: Item) {
    if (this.items.push(item) > this.capacity) this.items.shift();
  }
  pop() {
    return this.items.pop();
  }
  peek() {
    return this.items.at(-1);
  }
  isEmpty() {
    return this.items.length === 0;
  }
  clear() {
    this.items = [];
  }
}

type Direction = 'undo' | 'redo';

interface Entry {
  undo?: () => unknown;
  redo?: () => unknown;
  /** Shared by the entries of a user gesture. Moving a branch to another parent, for example, deletes and creates it. */
  gesture: symbol;
}

export class UndoManager {
  stateChanged = () => {};
  private readonly stacks: Record<Direction, CircularStack<Entry>>;
  private running?: { entry: Entry; direction: Direction };
  private gesture?: symbol;

  constructor(capacity = 64) {
    this.stacks = { undo: new CircularStack(capacity), redo: new CircularStack(capacity) };
  }

  addUndo(undo: () => unknown, redo?: () => unknown) {
    if (this.running) {
      // The inverse of an action that an undo step executes is the redo of that step.
      if (this.running.direction === 'undo') this.running.entry.redo ??= undo;
      return;
    }
    this.stacks.undo.push({ undo, redo, gesture: this.gesture ?? Symbol() });
    this.stacks.redo.clear();
    this.stateChanged();
  }

  undo() {
    this.step('undo');
  }
  redo() {
    this.step('redo');
  }
  canUndo() {
    return !this.stacks.undo.isEmpty();
  }
  canRedo() {
    return !this.stacks.redo.isEmpty();
  }
  isRunning() {
    return this.running !== undefined;
  }
  reset() {
    this.stacks.undo.clear();
    this.stacks.redo.clear();
    this.running = undefined;
    this.stateChanged();
  }

  /** Groups everything that `change` records, so that `stepOverGesture` undoes it together. */
  asGesture<Result>(change: () => Result): Result {
    const outer = this.gesture;
    this.gesture ??= Symbol();
    try {
      return change();
    } finally {
      this.gesture = outer;
    }
  }

  stepOverGesture(direction: Direction) {
    const gesture = this.stacks[direction].peek()?.gesture;
    while (gesture && this.stacks[direction].peek()?.gesture === gesture) this.step(direction);
  }

  private step(direction: Direction) {
    const entry = this.stacks[direction].pop();
    if (!entry) return;
    this.running = { entry, direction };
    try {
      entry[direction]?.();
    } finally {
      this.running = undefined;
    }
    const opposite = direction === 'undo' ? 'redo' : 'undo';
    if (entry[opposite]) this.stacks[opposite].push(entry);
    this.stateChanged();
  }
}

/** Connects the history to the undo and redo commands. Each document starts with an empty history. */
export class UndoController {
  readonly manager = new UndoManager(128);

  constructor(eventBus: EventBus, commandRegistry: CommandRegistry) {
    const [undoCommand, redoCommand] = [commandRegistry.get(UndoCommand), commandRegistry.get(RedoCommand)];
    undoCommand.setHandler(() => this.doUndo());
    redoCommand.setHandler(() => this.doRedo());
    this.manager.stateChanged = () => {
      const [canUndo, canRedo] = [this.manager.canUndo(), this.manager.canRedo()];
      undoCommand.setEnabled(canUndo);
      redoCommand.setEnabled(canRedo);
      config.onHistoryChanged?.({ canUndo, canRedo });
    };
    eventBus.subscribe(Event.DOCUMENT_OPENED, () => this.manager.reset());
    eventBus.subscribe(Event.DOCUMENT_CLOSED, () => this.manager.reset());
  }

  addUndo(undo: () => unknown, redo?: () => unknown) {
    this.manager.addUndo(undo, redo);
  }
  doUndo() {
    this.manager.undo();
  }
  doRedo() {
    this.manager.redo();
  }
}
