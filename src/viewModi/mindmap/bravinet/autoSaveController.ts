/*
 * Opening a document that has auto-save on starts the timer, and closing a document stops it. In
 * between, enable and disable switch the timer and the document's own flag together, so the two
 * agree.
 */
import { Event, type EventBus } from './events';
import type { MindMapModel } from './mindMapModel';

const PERIOD_MS = 60_000;

/** Saves to the local storage every minute. The document itself stores whether this is on. */
export class AutoSaveController {
  private timer: ReturnType<typeof setInterval> | undefined;

  constructor(
    eventBus: EventBus,
    private readonly model: MindMapModel,
  ) {
    eventBus.subscribe(Event.DOCUMENT_OPENED, (document) => document.isAutoSave() && this.start());
    eventBus.subscribe(Event.DOCUMENT_CLOSED, () => this.stop());
  }

  enable() {
    this.start();
    this.model.getDocument()?.setAutoSave(true);
  }
  disable() {
    this.stop();
    this.model.getDocument()?.setAutoSave(false);
  }
  isEnabled() {
    return this.model.getDocument()?.isAutoSave() ?? false;
  }

  private start() {
    // Keeps a timer that is already running, since a second one would overwrite the handle that
    // stop needs to clear it.
    this.timer ??= setInterval(() => {
      console.debug('Autosaving...');
      this.model.saveToLocalStorage();
    }, PERIOD_MS);
  }
  private stop() {
    clearInterval(this.timer);
    this.timer = undefined;
  }
}
