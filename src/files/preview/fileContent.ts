import type { ReadOnlyObservableValue } from '../../binding/contracts';
import { ObservableValue } from '../../binding/observableValue';
import { onScopeEnd } from '../../binding/screen';
import type { FileRecord } from '../../shared/records';
import type { TavrinFileService } from '../contracts';

const maxFileSize = 10 * 1024 * 1024;

type FileContent = { state: 'unavailable' | 'large' | 'loading' | 'failed'; blob?: undefined } | { state: 'loaded'; blob: Blob };

type Files = Pick<TavrinFileService, 'canBePreviewed' | 'getPreviewMode' | 'downloadFileAsBlob'>;

/**
 * Follows the content of the current file. Large files are only loaded when `load` is called. Responses for previous files are
 * dropped.
 */
export function followFileContent(scope: angular.IScope, file$: ReadOnlyObservableValue<FileRecord>, files: Files) {
  const content$ = ObservableValue<FileContent>({ state: 'loading' });
  let latestRequest = 0;

  async function load(maxSize = Number.POSITIVE_INFINITY) {
    const request = ++latestRequest;
    const file = file$.getValue();
    const mode = files.canBePreviewed(file) ? files.getPreviewMode(file) : null;
    if (!mode) return content$.setValue({ state: 'unavailable' });
    if ((file.size ?? 0) > maxSize) return content$.setValue({ state: 'large' });
    content$.setValue({ state: 'loading' });
    try {
      const body = await files.downloadFileAsBlob(file, mode === 'audio' ? { format: 'mp3' } : {});
      // The preview depends on the blob's type, and the server may send a file with a safer type than its own.
      const blob = mode === 'audio' ? body : body.slice(0, body.size, mode === 'pdf' ? 'application/pdf' : file.mimetype);
      if (request === latestRequest) content$.setValue({ state: 'loaded', blob });
    } catch (error) {
      console.warn('The file could not be loaded.', error);
      if (request === latestRequest) content$.setValue({ state: 'failed' });
    }
  }

  onScopeEnd(
    scope,
    file$.stream(() => load(maxFileSize)),
    () => latestRequest++,
  );
  return { content$: content$.readOnly(), load: () => load() };
}
