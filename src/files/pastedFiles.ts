import type { Unsubscribe } from '../binding/contracts';
import { clipboardOrigin } from './clipboardService';

const subscribers = new Set<(files: File[]) => void>();

/** Office programs put a picture of the copied text beside the text: the text is meant. */
export const shouldPastedFilesBeIgnored = (clipboardData: DataTransfer) =>
  clipboardOrigin.wasPastedFromMSOfficeDesktopApp({ clipboardData });

/** The paste carries files, which whoever follows them takes. */
export const shouldPastedTextBeIgnored = (clipboardData: DataTransfer) =>
  clipboardData.files.length > 0 && !shouldPastedFilesBeIgnored(clipboardData);

function onPaste(event: ClipboardEvent) {
  const { clipboardData } = event;
  if (!clipboardData || !shouldPastedTextBeIgnored(clipboardData)) return;
  event.preventDefault();
  const files = [...clipboardData.files];
  for (const callback of [...subscribers]) {
    try {
      callback(files);
    } catch (error) {
      // the others get theirs
      console.error(error);
    }
  }
}

/** Calls back with the files of every paste into the page, wherever it happens. */
export function onFilesPasted(callback: (files: File[]) => void): Unsubscribe {
  const subscriber = (files: File[]) => callback(files);
  subscribers.add(subscriber);
  document.addEventListener('paste', onPaste);
  return () => {
    subscribers.delete(subscriber);
    if (subscribers.size === 0) document.removeEventListener('paste', onPaste);
  };
}
