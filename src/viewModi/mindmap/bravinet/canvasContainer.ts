import { EventEmitter } from './events';
import { Point } from './model';
import { getScrollContainer, getViewElement } from './page';

/** Keeps the scroll container as high as the host's view. */
export class CanvasContainer extends EventEmitter<{ ResizedEvent: [size: Point] }> {
  static readonly Event = { RESIZED: 'ResizedEvent' } as const;

  receivedFileDrop: (text: string) => void = () => {};
  private readonly content = getScrollContainer();
  private readonly view = getViewElement();

  /** Aborting `signal` removes all listeners. */
  constructor(private readonly signal: AbortSignal) {
    super();
  }

  getContent() {
    return this.content;
  }

  setSize() {
    const height = this.view.clientHeight;
    this.content.style.height = `${height}px`;
    this.publish(CanvasContainer.Event.RESIZED, new Point(this.content.clientWidth, height));
  }

  init() {
    // Observe the element, since docked panels resize the view without a resize of the window.
    const observer = new ResizeObserver(() => this.setSize());
    observer.observe(this.view);
    this.signal.addEventListener('abort', () => observer.disconnect());
    this.setSize();
  }

  acceptFileDrop() {
    const onDrag = (event: DragEvent) => {
      event.stopPropagation();
      event.preventDefault();
      if (event.type === 'drop') event.dataTransfer?.files[0]?.text().then(this.receivedFileDrop, console.error);
    };
    for (const name of ['dragover', 'drop'] as const) this.content.addEventListener(name, onDrag, { signal: this.signal });
  }
}
