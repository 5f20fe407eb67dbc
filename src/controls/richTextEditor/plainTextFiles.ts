import type { FileRecord } from '../../shared/records';

interface Options {
  findInput: () => HTMLElement | undefined;
  insertText: (text: string) => void;
  /** Undefined if the host does not support files. */
  upload: (file: File) => PromiseLike<Partial<FileRecord> | undefined> | undefined;
  getUrl: (file: Partial<FileRecord>) => string;
  /** Adds Markdown after the editor has been removed. */
  addLateText: (markdown: string) => void;
}

/** Uploads files that are pasted into a plain text, which cannot show pictures, and inserts their URLs. */
export function pasteIntoPlainText(clipboardData: DataTransfer, { findInput, insertText, upload, getUrl, addLateText }: Options) {
  const files = [...clipboardData.files];
  const text = clipboardData.getData('text/plain');
  // file managers also copy the names of the files
  const names = new Set(files.map(({ name }) => name));
  if (text.split(/[\r\n]+/).some((line) => line && !names.has(line))) insertText(text);
  const place = getSelection()!.getRangeAt(0).cloneRange();
  place.collapse(false);

  function insert(url: string) {
    const input = findInput();
    if (!input?.isConnected) return addLateText(`<${url}>`);
    if (!input.contains(place.startContainer)) place.selectNodeContents(input);
    place.collapse(false);
    const selection = getSelection()!;
    const isAtCaret = selection.isCollapsed && selection.getRangeAt(0).compareBoundaryPoints(Range.START_TO_START, place) === 0;
    place.insertNode(document.createTextNode(` ${url} `));
    place.collapse(false);
    // the user continues after the link
    if (isAtCaret) selection.collapse(place.endContainer, place.endOffset);
    input.dispatchEvent(new Event('input', { bubbles: true }));
  }
  async function uploadAll() {
    // one after the other, so that they keep their order
    for (const file of files) {
      try {
        const stored = await upload(file);
        if (stored?.shortId) insert(getUrl(stored));
      } catch {
        // the upload service has reported the failure
      }
    }
  }
  return uploadAll();
}
