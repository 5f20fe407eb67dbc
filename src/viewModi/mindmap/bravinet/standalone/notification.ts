import { drawElement } from '../../../../binding/utils/drawElement';
import { drawButton, fade, getPageBox, toPixels } from './widgets';

/** The side of the anchor, followed by the alignment along it. */
export type Position = `${'top' | 'bottom'}${'Left' | 'Middle' | 'Right'}` | `${'left' | 'right'}${'Top' | 'Middle' | 'Bottom'}`;

export interface NotificationOptions {
  title: string | null;
  /** Strings are shown as plain text. Pass an element for markup. */
  content: string | HTMLElement;
  position: Position;
  /** Pixels between the anchor and the bubble. */
  padding: number;
  /** The time in milliseconds until the bubble closes by itself. 0 keeps it open. */
  expires: number;
  closeButton: boolean;
  maxWidth: number;
  type: 'info' | 'warn' | 'error';
}

type Size = { width: number; height: number };

export function placeBubble(anchor: Size & { left: number; top: number }, bubble: Size, position: Position, padding: number) {
  const share = position.endsWith('Middle') ? 0.5 : Number(position.endsWith('Right') || position.endsWith('Bottom'));
  const aligned = { left: anchor.left + share * (anchor.width - bubble.width), top: anchor.top + share * (anchor.height - bubble.height) };
  if (position.startsWith('top')) return { ...aligned, top: anchor.top - padding - bubble.height };
  if (position.startsWith('bottom')) return { ...aligned, top: anchor.top + padding + anchor.height };
  return { ...aligned, left: position.startsWith('left') ? anchor.left - padding - bubble.width : anchor.left + padding + anchor.width };
}

/** Shows a bubble next to an element. Never shown if that element is missing. */
export class Notification {
  static readonly Defaults: NotificationOptions = {
    title: null,
    content: 'New Notification',
    position: 'topLeft',
    padding: 10,
    expires: 0,
    closeButton: false,
    maxWidth: 500,
    type: 'info',
  };

  readonly element: HTMLElement;

  constructor(anchor: string | Element | null, options: Partial<NotificationOptions> = {}) {
    const { title, content, position, padding, expires, closeButton, maxWidth, type } = { ...Notification.Defaults, ...options };
    const element = drawElement('div', `bravinet-bubble ${type}`, ...(title ? [drawElement('h2', '', title)] : []), content);
    this.element = element;
    element.role = 'status';
    element.style.maxWidth = `${maxWidth}px`;
    if (closeButton) element.appendChild(drawButton('', 'Close', () => this.close())).classList.add('close-button');

    const target = typeof anchor === 'string' ? document.querySelector(anchor) : anchor;
    if (!target) return;
    document.body.append(element);
    Object.assign(element.style, toPixels(placeBubble(getPageBox(target), getPageBox(element), position, padding)));
    if (expires) setTimeout(() => this.close(), expires);
    fade(element, 'in', 600);
  }

  close() {
    fade(this.element, 'out', 800).onfinish = () => this.element.remove();
  }
  isVisible() {
    return this.element.isConnected;
  }
}
