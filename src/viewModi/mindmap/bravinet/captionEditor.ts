/*
 * Swaps the content of a caption for a text area and reports the typed text to the view. Enter,
 * loss of focus or a press on the drawing area only report it: the session stays open until `stop`
 * is called, which puts the saved text back. Escape calls `stop` directly, so nothing is reported.
 */
import { drawElement } from '../../../binding/utils/drawElement';
import { isForInputMethod } from '../../../binding/utils/focus';
import { config } from './config';
import type { Node } from './model';
import { withId } from './page';
import { fitToText } from './textMetrics';

interface View {
  drawingArea: HTMLElement;
  getZoomFactor(): number;
  setNodeText(node: Node, text: string): void;
  redrawNodeConnectors(node: Node): void;
  /** The listener decides whether editing stops. */
  nodeCaptionEditCommitted?(node: Node, text: string): void;
}

/** Edits the caption of one node at a time, in place. */
export class CaptionEditor {
  /**
   * Undefined while nothing is being edited.
   */
  private session?: { node: Node; caption: HTMLElement; savedText: string; listeners: AbortController };

  constructor(private readonly view: View) {}

  edit(node: Node, caption: HTMLElement) {
    // A running session is not replaced, even for another node, so it has to be stopped first.
    if (!config.supportInlineEditing || this.session) return;
    const listeners = new AbortController();
    const { signal } = listeners;
    const savedText = caption.textContent ?? '';
    this.session = { node, caption, savedText, listeners };

    const field = withId('caption-editor', drawElement('textarea', 'node-text-behaviour'));
    const resize = () => fitToText(field, node, this.view.getZoomFactor(), field.value);
    const commit = () => this.view.nodeCaptionEditCommitted?.(node, field.value);
    const onKey = (event: KeyboardEvent) => {
      // An Enter that confirms a composed word must not commit the caption.
      if (isForInputMethod(event)) return;
      if (event.key === 'Escape') this.stop();
      if (event.key !== 'Enter') return;
      // Keeps Enter from adding a line break to the text area.
      event.preventDefault();
      commit();
    };
    field.addEventListener('keydown', onKey, { signal });
    field.addEventListener('blur', commit, { signal });
    // A press inside the field must not bubble to the drawing area, whose listener below would
    // commit. This listener needs no signal, since it sits on the field, which is discarded after
    // editing.
    field.addEventListener('mousedown', (event) => event.stopPropagation());
    field.addEventListener('input', () => {
      resize();
      this.redrawSoon(node);
    });
    this.view.drawingArea.addEventListener('mousedown', commit, { signal });

    field.value = savedText;
    resize();
    // Drops the fixed size so that the caption can grow with the field.
    Object.assign(caption.style, { width: 'auto', height: 'auto' });
    caption.classList.add('edit');
    caption.replaceChildren(field);
    // An element can take the focus only once it is in the page, so this follows
    // `replaceChildren`.
    field.focus();
    field.select();
  }

  /** Restores the old text. A committed text arrives afterwards as an event of the model. */
  stop() {
    if (!this.session) return;
    const { node, caption, savedText, listeners } = this.session;
    this.session = undefined;
    // Do this first, because removing the field triggers its blur event.
    listeners.abort();
    caption.classList.remove('edit');
    this.view.setNodeText(node, savedText);
    this.redrawSoon(node);
  }

  stopIn(parent: Element) {
    // `contains(null)` is false, so nothing happens without a session.
    if (parent.contains(this.session?.caption ?? null)) this.stop();
  }

  private redrawSoon(node: Node) {
    // Lets the current handlers finish before the lines are measured.
    setTimeout(() => this.view.redrawNodeConnectors(node), 1);
  }
}
