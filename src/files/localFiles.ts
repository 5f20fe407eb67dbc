/** Functions that save and print blobs in a browser. */

/** Returns a name that is valid in all file systems. */
export const normalizeFileName = (name: string | null | undefined) => (name ?? '').replace(/[^a-zA-Z0-9.-]+/g, '_') || 'tavrin';

export function dataURItoBlob(uri: string): Blob {
  const comma = uri.indexOf(',');
  const type = uri.slice(uri.indexOf(':') + 1, comma).split(';')[0];
  return new Blob([Uint8Array.from(atob(uri.slice(comma + 1)), (character) => character.charCodeAt(0))], { type });
}

/** The server names the files of its own URLs. */
export function saveThroughLink(source: Blob | string, filename = '') {
  const link = Object.assign(document.createElement('a'), {
    href: typeof source === 'string' ? source : URL.createObjectURL(source),
    download: filename,
    rel: 'noopener',
    hidden: true,
  });
  // Otherwise, an open dropdown would close because of a click outside it.
  link.addEventListener('click', (event) => event.stopPropagation());
  document.body.append(link);
  // Click handlers start a digest, so wait until the current one has ended.
  setTimeout(() => {
    link.click();
    link.remove();
    URL.revokeObjectURL(link.href);
  });
}

export function openInWindow(blob: Blob) {
  const url = URL.createObjectURL(blob);
  window.open(url)?.focus();
  URL.revokeObjectURL(url);
}

export function printThroughFrame(blob: Blob) {
  const frame = document.createElement('iframe');
  Object.assign(frame.style, { position: 'fixed', top: '0', left: '0', visibility: 'hidden' });
  frame.src = URL.createObjectURL(blob);
  frame.addEventListener('load', () => {
    // Removing the frame earlier would close the print dialog.
    window.addEventListener('focus', () => frame.remove(), { once: true });
    frame.contentWindow?.focus();
    frame.contentWindow?.print();
    URL.revokeObjectURL(frame.src);
  });
  document.body.append(frame);
}
