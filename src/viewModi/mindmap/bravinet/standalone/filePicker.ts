/*
 * Opens and saves maps through a cloud service that the caller supplies. `open` gets a URL from
 * the picker, fetches and parses the file, and hands the document to the model. `save` uploads the
 * serialized map to get a URL, then passes that to the save dialog. Both stop with an error
 * message if there is no service or the browser is offline.
 */
import { Event, type EventBus } from '../events';
import type { MindMapModel } from '../mindMapModel';
import { Document } from '../model';

const MIME_TYPE = 'application/json';
const OFFLINE = 'Cannot access cloud, it appears you are offline.';
const saveSettings = { modal: true, services: ['GOOGLE_DRIVE', 'DROPBOX', 'BOX'] };
const openSettings = { modal: true, services: [...saveSettings.services, 'URL'] };

/** The interface that a page must provide for cloud storage. Tavrin contains no implementation. */
export interface FilePickerService {
  setKey(apiKey: string): void;
  getFile(mimeType: string, settings: typeof openSettings, onPicked: (url: string) => void): void;
  getUrlFromData(data: string, onUploaded: (url: string) => void): void;
  saveAs(url: string, mimeType: string, settings: typeof saveSettings, onSaved: () => void): void;
}

/**
 * `load` is called when the download starts, not when the picker opens. A file that cannot be
 * parsed is announced on the event bus instead of through `error`.
 */
interface Callbacks {
  load?(): void;
  success?(document: Document): void;
  error?(message: string): void;
}

export class FilePicker {
  constructor(
    private readonly eventBus: EventBus,
    private readonly model: MindMapModel,
    private readonly cloud?: { service: FilePickerService; apiKey: string },
  ) {
    cloud?.service.setKey(cloud.apiKey);
  }

  open(callbacks: Callbacks = {}) {
    this.reachService(callbacks)?.getFile(MIME_TYPE, openSettings, (url) => void this.fetchAndOpen(url, callbacks));
  }

  save(callbacks: Callbacks = {}) {
    const [service, { document }] = [this.reachService(callbacks), this.model];
    if (!service || !document) return;
    service.getUrlFromData(document.prepareSave().serialize(), (url) =>
      service.saveAs(url, MIME_TYPE, saveSettings, () => {
        // Runs only once the service reports success. `document` is the one that was serialized,
        // even if another has been opened in the meantime.
        this.eventBus.publish(Event.DOCUMENT_SAVED, document);
        callbacks.success?.(document);
      }),
    );
  }

  private reachService({ error }: Callbacks) {
    if (this.cloud && navigator.onLine) return this.cloud.service;
    error?.(OFFLINE);
    return undefined;
  }

  private async fetchAndOpen(url: string, { load, success, error }: Callbacks) {
    load?.();
    let text: string;
    try {
      const response = await fetch(url);
      // `fetch` does not reject on a status such as 404, so this sends it to the same handler as a
      // network failure.
      if (!response.ok) throw new Error(response.statusText);
      text = await response.text();
    } catch (failure) {
      error?.('Error: Could not open mind map!');
      return console.error('Error while loading map from filepicker. ', failure);
    }
    let document: Document;
    try {
      document = Document.fromJSON(text);
    } catch (failure) {
      this.eventBus.publish(Event.NOTIFICATION_ERROR, 'File is not a valid mind map!');
      return console.error('Error while parsing map from cloud', failure);
    }
    // Reached only after successful parsing, so a broken file leaves the current map open.
    this.model.setDocument(document);
    success?.(document);
  }
}
