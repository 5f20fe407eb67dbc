/*
 * Offers to save the open mind map in the browser or as a downloaded file, and to switch auto-save
 * on or off. The view asks the presenter for the file name and contents at the moment of the
 * download, so the file holds the map as it is then. A successful save closes the dialog, while a
 * failed save to local storage leaves it open and publishes an error.
 */
import { drawElement } from '../../../../binding/utils/drawElement';
import { trackEvent } from '../analytics';
import type { AutoSaveController } from '../autoSaveController';
import { Event, type EventBus } from '../events';
import type { MindMapModel } from '../mindMapModel';
import { drawButton, drawCheckbox, makeDialog } from './widgets';

export class SaveDocumentView {
  cloudStorageButtonClicked?: () => void;
  localStorageButtonClicked?: () => void;
  autoSaveCheckboxClicked?: (isChecked: boolean) => void;
  fileNameRequested?: () => string;
  fileContentsRequested?: () => string;
  saveToHddComplete?: () => void;

  private readonly cloudError = drawElement('span', 'cloud-error');
  /**
   * Looks up the callback when the box changes, so the presenter can assign it after the view is
   * built.
   */
  private readonly autoSave = drawCheckbox('checkbox-autosave-localstorage', 'Every minute', (isOn) =>
    this.autoSaveCheckboxClicked?.(isOn),
  );
  private readonly dialog = makeDialog('bravinet-dialog--documents', 'Save the mind map', [
    drawButton('button-save-localstorage', 'In this browser', () => this.localStorageButtonClicked?.()),
    this.autoSave.element,
    drawButton('button-save-hdd', 'As a file', () => this.download()),
    drawButton('button-save-cloudstorage', 'In the cloud', () => this.cloudStorageButtonClicked?.()),
    this.cloudError,
  ]);

  setAutoSaveCheckboxState(isChecked: boolean) {
    this.autoSave.input.checked = isChecked;
  }
  showSaveDialog() {
    this.dialog.open();
  }
  hideSaveDialog() {
    this.dialog.close();
  }
  showCloudError(text: string) {
    this.cloudError.textContent = text;
  }

  /**
   * Wraps the text in a blob and clicks a temporary link to it that is not added to the page.
   * Missing callbacks give an empty name and empty contents.
   */
  private download() {
    const download = this.fileNameRequested?.() ?? '';
    const href = URL.createObjectURL(new Blob([this.fileContentsRequested?.() ?? ''], { type: 'application/json' }));
    Object.assign(drawElement('a', ''), { href, download }).click();
    // Waits for a later task, so that the click can start the download before the URL becomes
    // invalid.
    setTimeout(() => URL.revokeObjectURL(href));
    this.saveToHddComplete?.();
  }
}

/** Requires an open document. */
export class SaveDocumentPresenter {
  constructor(
    eventBus: EventBus,
    model: MindMapModel,
    private readonly view: SaveDocumentView,
    private readonly autoSaveController: AutoSaveController,
  ) {
    view.cloudStorageButtonClicked = () => trackEvent('Clicks', 'cloud-save');
    view.localStorageButtonClicked = () => {
      trackEvent('Clicks', 'localstorage-save');
      // Relies on a truthy result for success. On failure the user can still pick another way to
      // save.
      if (model.saveToLocalStorage()) view.hideSaveDialog();
      else eventBus.publish(Event.NOTIFICATION_ERROR, 'Error while saving to local storage');
    };
    view.autoSaveCheckboxClicked = (isChecked) => (isChecked ? autoSaveController.enable() : autoSaveController.disable());
    // Also records the click, so it should be asked for once per download. A root caption of
    // "Trip" gives "Trip.json".
    view.fileNameRequested = () => {
      trackEvent('Clicks', 'hdd-save');
      return `${model.document!.mindmap.root.getCaption()}.json`;
    };
    view.fileContentsRequested = () => model.document!.prepareSave().serialize();
    view.saveToHddComplete = () => {
      // A download does not go through saveToLocalStorage, so the event is published here. The
      // status bar answers it with a message.
      eventBus.publish(Event.DOCUMENT_SAVED, model.document!);
      view.hideSaveDialog();
    };
  }

  go() {
    // Read again for each opening, as auto-save may have changed in the meantime. Setting the box
    // from code does not call enable or disable.
    this.view.setAutoSaveCheckboxState(this.autoSaveController.isEnabled());
    this.view.showSaveDialog();
  }
}
