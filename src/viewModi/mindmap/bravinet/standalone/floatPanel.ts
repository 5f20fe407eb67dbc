/*
 * Builds titled panels that float over a container and stacks them down its right edge. A panel
 * starts hidden but laid out, so the factory can measure and place it before it is shown. Showing
 * and hiding switch `visible` at once while the fade runs on. With a hide target set, an outline
 * also travels between panel and target, and further show and hide calls are ignored until it
 * arrives.
 */
import { drawElement } from '../../../../binding/utils/drawElement';
import { CanvasContainer } from '../canvasContainer';
import { draggable } from '../draggable';
import { drawButton, fade, getPageBox, toPixels } from './widgets';

/** A panel that floats over the canvas. The user can drag it by its title bar. Positions are page coordinates. */
export class FloatPanel {
  visible = false;
  readonly animationDuration = 400;
  readonly element: HTMLElement;
  private readonly body = drawElement('div', 'float-panel__body');
  /**
   * Without a target, show and hide just fade, and isAnimating stays false.
   */
  private hideTarget?: HTMLElement;
  private isAnimating = false;

  constructor(
    readonly caption: string,
    private readonly container: HTMLElement,
    content?: HTMLElement,
  ) {
    const closeButton = drawButton('', 'Hide', () => this.hide());
    const titleBar = drawElement('div', 'float-panel__title', caption, closeButton);
    const element = container.appendChild(drawElement('div', 'float-panel mindmap-not-dragscrollable', titleBar, this.body));
    this.element = element;
    // Don't use `display`, so that a hidden panel can be measured.
    element.style.visibility = 'hidden';
    if (content) this.setContent(content);
    draggable(element, {
      containment: 'parent',
      usePosition: true,
      // A press on the Hide button has that button as its target, so it does not start a drag.
      start: ({ target }) => target === titleBar,
      drag: () => (element.style.opacity = '0.75'),
      stop: () => (element.style.opacity = ''),
    });
  }

  show() {
    if (this.isAnimating || this.visible) return;
    this.visible = true;
    this.element.style.visibility = '';
    fade(this.element, 'in', 1.5 * this.animationDuration);
    // Must come before the transfer, which reads the panel's box once as the end of the outline's
    // path.
    this.ensurePosition();
    if (this.hideTarget) this.transfer(this.hideTarget, this.element);
  }
  hide() {
    if (this.isAnimating || !this.visible) return;
    this.visible = false;
    // The fade takes 600 ms but a transfer blocks calls for 400 ms, so the panel may be shown
    // again before this callback runs. Checking `visible` keeps it from hiding a reopened panel.
    fade(this.element, 'out', 1.5 * this.animationDuration).onfinish = () => (this.element.style.visibility = this.visible ? '' : 'hidden');
    if (this.hideTarget) this.transfer(this.element, this.hideTarget);
  }
  toggle() {
    if (this.visible) this.hide();
    else this.show();
  }

  /** Animates an outline that moves from one element to the other. */
  transfer(from: HTMLElement, to: HTMLElement) {
    this.isAnimating = true;
    const outline = document.body.appendChild(drawElement('div', 'ui-effects-transfer'));
    outline.animate([toPixels(getPageBox(from)), toPixels(getPageBox(to))], this.animationDuration).onfinish = () => {
      outline.remove();
      this.isAnimating = false;
    };
  }

  /** Moves the panel back inside the container's right and bottom edges, if it fits. */
  ensurePosition() {
    const [own, outer] = [getPageBox(this.element), getPageBox(this.container)];
    this.setPosition(
      outer.width >= own.width ? Math.min(own.left, outer.left + outer.width - own.width) : own.left,
      outer.height >= own.height ? Math.min(own.top, outer.top + outer.height - own.height) : own.top,
    );
  }

  setPosition(left: number, top: number) {
    // Shifts the style by the distance between the wanted and the current page position. With
    // offsetLeft 100 and page left 130, a wanted left of 150 gives 120px.
    const [now, { offsetLeft, offsetTop, style }] = [this.offset(), this.element];
    Object.assign(style, toPixels({ left: offsetLeft + left - now.left, top: offsetTop + top - now.top }));
  }
  offset() {
    const { left, top } = getPageBox(this.element);
    return { left, top };
  }
  width() {
    return this.element.offsetWidth;
  }
  height() {
    return this.element.offsetHeight;
  }
  setContent(content: HTMLElement) {
    this.body.replaceChildren(content);
  }
  clearContent() {
    this.body.replaceChildren();
  }
  setHideTarget(target: HTMLElement) {
    this.hideTarget = target;
  }
}

/** Stacks its panels along the right edge of the canvas. */
export class FloatPanelFactory {
  private readonly panels: FloatPanel[] = [];

  constructor(private readonly container: CanvasContainer) {
    container.subscribe(CanvasContainer.Event.RESIZED, () => {
      // Hidden panels can wait, because show calls ensurePosition itself.
      for (const panel of this.panels) if (panel.visible) panel.ensurePosition();
    });
  }

  create(caption: string, content: HTMLElement) {
    const panel = new FloatPanel(caption, this.container.getContent(), content);
    const { left, top, width } = getPageBox(this.container.getContent());
    // Hidden panels count too, since they keep their height. After panels 100 and 60 high the sum
    // is 105 + 65 = 170, so the next one goes 175 below the container's top.
    const stacked = this.panels.reduce((sum, other) => sum + other.height() + 5, 0);
    panel.setPosition(left + width - panel.width() - 15, top + 5 + stacked);
    this.panels.push(panel);
    return panel;
  }
}
