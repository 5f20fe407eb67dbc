import type { Unsubscribe } from '../binding/contracts';
import { clipboardOrigin } from './clipboardService';

const subscribers = new Set<(files: File[]) => void>();

/** Office applications also copy text as an image, which is ignored. */
export const shouldPastedFilesBeIgnored = (clipboardData: DataTransfer) =>
  clipboardOrigin.wasPastedFromMSOfficeDesktopApp({ clipboardData });

/** Text is ignored if the pasted data contains files, which the subscribers handle. */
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
      // continue with the other subscribers
      console.error(error);
    }
  }
}

/** Calls back with the files whenever something is pasted anywhere on the page. */
export function onFilesPasted(callback: (files: File[]) => void): Unsubscribe {
  const subscriber = (files: File[]) => callback(files);
  subscribers.add(subscriber);
  document.addEventListener('paste', onPaste);
  return () => {
    subscribers.delete(subscriber);
    if (subscribers.size === 0) document.removeEventListener('paste', onPaste);
  };
}
