import { type CommandRegistry, enableWhileDocumentIsOpen, PrintCommand } from './commands';
import type { EventBus } from './events';
import type { MindMapModel } from './mindMapModel';
import { StaticCanvasRenderer } from './staticCanvasRenderer';

/** Prints the map as an image, using the page's element "print-area". */
export class PrintController {
  private readonly renderer = new StaticCanvasRenderer();

  constructor(eventBus: EventBus, commandRegistry: CommandRegistry, model: MindMapModel) {
    const command = commandRegistry.get(PrintCommand);
    command.setHandler(() => {
      if (!model.document) return;
      const image = this.renderer.renderAsPNG(model.document);
      document.getElementById('print-area')?.replaceChildren(image);
      // Wait for the image, because it would print as a blank page while loading.
      image.addEventListener('load', () => window.print());
    });
    enableWhileDocumentIsOpen(eventBus, command);
  }
}
