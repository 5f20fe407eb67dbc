/*
 * Turns events into short-lived bubbles at the status bar and gives panels a button that toggles
 * them. The presenter ties a button to its panel by index, and the same button becomes the place
 * the panel shrinks to when hidden.
 */
import { drawElement } from '../../../../binding/utils/drawElement';
import { Event, type EventBus } from '../events';
import type { FloatPanel } from './floatPanel';
import { Notification, type NotificationOptions } from './notification';
import { drawButton } from './widgets';

/** Shows the notifications of the event bus above the right end of the container. */
export function StatusNotificationController(eventBus: EventBus, container: HTMLElement) {
  const anchor = container.appendChild(drawElement('div', 'notification-anchor'));
  // The given options override the defaults, so warnings stay for 3 seconds and errors for 3.5
  // instead of 2.5.
  const show = (options: Partial<NotificationOptions>) => new Notification(anchor, { position: 'topRight', expires: 2500, ...options });
  eventBus.subscribe(Event.DOCUMENT_SAVED, () => show({ content: 'Mind map saved' }));
  eventBus.subscribe(Event.NOTIFICATION_INFO, (content) => show({ content }));
  eventBus.subscribe(Event.NOTIFICATION_WARN, (content) => show({ title: 'Warning', content, expires: 3000, type: 'warn' }));
  eventBus.subscribe(Event.NOTIFICATION_ERROR, (content) => show({ title: 'Error', content, expires: 3500, type: 'error' }));
}

export class StatusBarView {
  buttonClicked: (index: number) => void = () => {};
  /**
   * The page must contain this element before the view is constructed.
   */
  readonly element = document.getElementById('statusbar')!;

  createButton(index: number, label: string) {
    const button = drawButton(`statusbar-button-${index}`, label, () => this.buttonClicked(index));
    // Prepending puts later buttons before earlier ones, so their order on the page is the reverse
    // of their indexes.
    this.element.querySelector('.buttons')?.prepend(button);
    return button;
  }
}

/** Shows a button for each floating panel. */
export class StatusBarPresenter {
  private readonly panels: FloatPanel[] = [];

  constructor(
    eventBus: EventBus,
    private readonly view: StatusBarView,
  ) {
    view.buttonClicked = (index) => this.panels[index].toggle();
    StatusNotificationController(eventBus, view.element);
  }

  addEntry(panel: FloatPanel) {
    // The index is the length before the push, so it matches the panel's place in the list: the
    // third panel gets 2. Swapping these two lines would break the lookup in buttonClicked.
    panel.setHideTarget(this.view.createButton(this.panels.length, panel.caption));
    this.panels.push(panel);
  }
}
