/*
 * Renders the open map as an image and shows it in a dialog. The presenter creates the image,
 * hands it to the view and opens the dialog after a short delay; without a document it does
 * nothing.
 */
import { drawElement } from '../../../../binding/utils/drawElement';
import type { MindMapModel } from '../mindMapModel';
import { withId } from '../page';
import { StaticCanvasRenderer } from '../staticCanvasRenderer';
import { makeDialog } from './widgets';

/** Gives the image time to get its size, which is needed to centre the dialog. */
const OPEN_DELAY_MS = 30;

export class ExportMapView {
  private readonly preview = withId('export-preview', drawElement('div', ''));
  private readonly dialog = makeDialog('bravinet-dialog--export', 'Export the mind map', [this.preview], 'Ok');

  setImage(image: HTMLElement) {
    // Replaces the image of an earlier export, because the dialog is built once and reused.
    this.preview.replaceChildren(image);
  }
  showDialog() {
    this.dialog.open();
  }
  hideDialog() {
    this.dialog.close();
  }
}

export class ExportMapPresenter {
  private readonly renderer = new StaticCanvasRenderer();

  constructor(
    private readonly model: MindMapModel,
    private readonly view: ExportMapView,
  ) {}

  go() {
    if (!this.model.document) return;
    this.view.setImage(this.renderer.renderAsPNG(this.model.document));
    setTimeout(() => this.view.showDialog(), OPEN_DELAY_MS);
  }
}
