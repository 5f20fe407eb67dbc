/*
 * Turns documents into text and back for two places, the functions of the host and the browser's
 * local storage. Both use `write` and `read`, which log an error while converting a document and
 * report it as `false` or `null`.
 */
import { config } from './config';
import { getLocalStore } from './localStorage';
import { Document } from './model';

const KEY_PREFIX = 'bravinet.document.';

function write(document: Document, put: (text: string) => unknown) {
  try {
    // Serializing and storing share the `try`, so a full store and a document that cannot be
    // serialized both give false.
    put(document.serialize());
    return true;
  } catch (error) {
    console.error('Error while saving document to local storage', error);
    return false;
  }
}

function read(text: string | null | undefined) {
  // Missing text is a normal case and is not logged. Callers get the same null as for unreadable
  // text.
  if (text === null || text === undefined) return null;
  try {
    return Document.fromJSON(text);
  } catch (error) {
    console.error('Error while loading document from local storage', error);
    return null;
  }
}

/** Stores the map through the functions of the host. */
export const TavrinMindmapViewStorage = {
  saveDocument: (document: Document) => write(document, (text) => config.save(text)),
  loadDocument: () => read(config.load()),
};

/** Stores documents in the browser's local storage, one key each. */
export const LocalDocumentStorage = {
  saveDocument: (document: Document) => write(document, (text) => getLocalStore().setItem(KEY_PREFIX + document.id, text)),
  loadDocument: (id: string) => read(getLocalStore().getItem(KEY_PREFIX + id)),
  deleteDocument: ({ id }: Document) => getLocalStore().removeItem(KEY_PREFIX + id),

  /** Includes the ids of unreadable documents. */
  getDocumentIds(): string[] {
    const store = getLocalStore();
    return Array.from({ length: store.length }, (_, index) => store.key(index) ?? '')
      .filter((key) => key.startsWith(KEY_PREFIX))
      .map((key) => key.slice(KEY_PREFIX.length));
  },
  getDocuments: (): Document[] => LocalDocumentStorage.getDocumentIds().flatMap((id) => LocalDocumentStorage.loadDocument(id) ?? []),
  deleteAllDocuments() {
    // `getDocuments` has finished reading the keys before the first removal, so the removals do
    // not disturb the indexes used to find them.
    for (const document of LocalDocumentStorage.getDocuments()) LocalDocumentStorage.deleteDocument(document);
  },
};
