/*
 * Wires up the visible parts of the mind map. The constructor creates the views and the zoom
 * controller and handles dropped files; `go` then starts the presenters. Canvas and navigator
 * share one event bus and one zoom controller.
 */
import { CanvasContainer } from './canvasContainer';
import { CanvasPresenter } from './canvasPresenter';
import type { CommandRegistry } from './commands';
import { config } from './config';
import { DefaultCanvasView } from './defaultCanvasView';
import { Event, type EventBus } from './events';
import type { MindMapModel } from './mindMapModel';
import { Document } from './model';
import { NavigatorPresenter, NavigatorView } from './navigator';
import { ZoomController } from './zoomController';

/** Builds the canvas and, if the host wants one, the navigator. Aborting `signal` removes them. */
export class MainViewController {
  readonly canvas: DefaultCanvasView;
  readonly canvasContainer: CanvasContainer;
  private readonly zoomController: ZoomController;

  constructor(
    private readonly eventBus: EventBus,
    private readonly model: MindMapModel,
    private readonly commandRegistry: CommandRegistry,
    private readonly signal: AbortSignal,
  ) {
    this.zoomController = new ZoomController(eventBus);
    this.canvas = new DefaultCanvasView(signal);
    this.canvasContainer = new CanvasContainer(signal);
    this.canvasContainer.receivedFileDrop = (text) => {
      try {
        // Parsing comes first, so a file that cannot be read leaves the open document as it was.
        model.setDocument(Document.fromJSON(text));
      } catch (error) {
        // The user gets a short message, while the cause goes to the console.
        eventBus.publish(Event.NOTIFICATION_ERROR, 'Could not read the file.');
        console.warn('Could not open the mind map via drag and drop.', error);
      }
    };
  }

  go() {
    const { eventBus, canvasContainer, zoomController } = this;
    canvasContainer.init();
    new CanvasPresenter(eventBus, this.commandRegistry, this.model, this.canvas, zoomController).go();
    // Without this hook, no navigator view or presenter is created.
    if (!config.renderNavigator) return;
    const view = new NavigatorView();
    new NavigatorPresenter(eventBus, view, canvasContainer, zoomController).go();
    config.renderNavigator(view.getContent());
    // The host decides where the navigator's element goes, so it is removed here through the
    // element itself.
    this.signal.addEventListener('abort', () => view.getContent().remove());
  }
}
