/*
 * Lets the user open a mind map from a list of stored documents or from a file. The view draws the
 * dialog and reports clicks through callbacks that the presenter fills in. Both ways of opening
 * end in the same step, which sets the document on the model and then closes the dialog. Deleting
 * a document leaves the dialog open and draws the list again from storage.
 */
import { drawElement } from '../../../../binding/utils/drawElement';
import { trackEvent } from '../analytics';
import { Event, type EventBus } from '../events';
import type { MindMapModel } from '../mindMapModel';
import { Document } from '../model';
import { LocalDocumentStorage } from '../storage';
import { drawButton, makeDialog } from './widgets';

/**
 * Uses day/month/year in local time. getMonth counts from 0, so 5 January 2024 becomes 5/1/2024. A
 * null date gives an empty cell.
 */
const formatDate = (date: Date | null) => (date ? `${date.getDate()}/${date.getMonth() + 1}/${date.getFullYear()}` : '');

export class OpenDocumentView {
  openCloudButtonClicked?: () => void;
  openExernalFileClicked?: (file: File) => void;
  documentClicked?: (document: Document) => void;
  deleteDocumentClicked?: (document: Document) => void;

  private readonly rows = drawElement('tbody', 'document-list');
  private readonly cloudLoading = drawElement('span', 'cloud-loading');
  private readonly cloudError = drawElement('span', 'cloud-error');
  private readonly fileInput = Object.assign(drawElement('input', ''), { type: 'file', accept: '.json' });
  /**
   * Must follow the fields it uses, since they are initialized in order.
   */
  private readonly dialog = makeDialog('bravinet-dialog--documents', 'Open a mind map', [
    drawElement('table', 'localstorage-filelist', this.rows),
    drawElement('label', 'file-chooser', 'From a file', this.fileInput),
    drawButton('button-open-cloud', 'From the cloud', () => this.openCloudButtonClicked?.()),
    this.cloudLoading,
    this.cloudError,
  ]);

  constructor() {
    // A change that leaves no file chosen is ignored, and of several files the first is taken.
    this.fileInput.addEventListener('change', () => this.fileInput.files?.[0] && this.openExernalFileClicked?.(this.fileInput.files[0]));
  }

  render(documents: readonly Document[]) {
    const drawRow = (document: Document) => {
      const open = drawButton('', document.title, () => this.documentClicked?.(document));
      const remove = drawButton('', 'Delete', () => this.deleteDocumentClicked?.(document));
      open.classList.add('title');
      remove.classList.add('delete');
      return drawElement('tr', '', ...[open, formatDate(document.dates.modified), remove].map((cell) => drawElement('td', '', cell)));
    };
    // Replaces the old rows together with their listeners, so render can be called again while the
    // dialog is open.
    this.rows.replaceChildren(...documents.map(drawRow));
  }
  showOpenDialog(documents: readonly Document[]) {
    this.render(documents);
    this.dialog.open();
  }
  hideOpenDialog() {
    this.dialog.close();
  }
  /**
   * Clears the message of an earlier attempt, so an error and the loading state do not show
   * together. showCloudError does the reverse.
   */
  showCloudLoading() {
    this.cloudError.textContent = '';
    this.cloudLoading.classList.add('loading');
  }
  hideCloudLoading() {
    this.cloudLoading.classList.remove('loading');
  }
  showCloudError(text: string) {
    this.hideCloudLoading();
    this.cloudError.textContent = text;
  }
}

export class OpenDocumentPresenter {
  constructor(
    eventBus: EventBus,
    model: MindMapModel,
    private readonly view: OpenDocumentView,
  ) {
    // If setDocument throws, the dialog stays open.
    const open = (document: Document) => {
      model.setDocument(document);
      view.hideOpenDialog();
    };
    view.openCloudButtonClicked = () => trackEvent('Clicks', 'cloud-open');
    view.openExernalFileClicked = (file) => {
      trackEvent('Clicks', 'hdd-open');
      file
        .text()
        .then(Document.fromJSON)
        .then(open, (error) => {
          eventBus.publish(Event.NOTIFICATION_ERROR, 'File is not a valid mind map!');
          console.error('Error while opening map from hdd', error);
        });
    };
    view.documentClicked = (document) => {
      trackEvent('Clicks', 'localstorage-open');
      open(document);
    };
    view.deleteDocumentClicked = (document) => {
      LocalDocumentStorage.deleteDocument(document);
      view.render(LocalDocumentStorage.getDocuments());
    };
  }

  go() {
    // Reads storage on each call, so the list includes documents saved since the dialog was last
    // opened.
    this.view.showOpenDialog(LocalDocumentStorage.getDocuments().sort(Document.sortByModifiedDateDescending));
  }
}
