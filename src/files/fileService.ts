/*
 * Previews, downloads, prints, pastes and reads files for the page, choosing between the phone
 * app, the desktop app and plain browser code. Where the platform matters, a method asks
 * `isMobileApp` first and then the desktop service, and otherwise falls through to the browser
 * helpers. Content from the server comes through `get`, and local blobs are read through `read`.
 * The service keeps no state between calls, and its methods reach each other through the `service`
 * constant.
 */
import { startAttempt } from '../binding/failureToast';
import { getImageUrl } from '../binding/utils/imageUrl';
import { inject } from '../framework/injectables';
import { module } from '../framework/modules';
import { path } from '../shared/urls';
import { getEntryValue } from '../shared/utils/entries/entryValue';
import { validateParameters } from '../shared/utils/validateParameters';
import type { TavrinFileService } from './contracts';
import { decodeText } from './csv/decodeText';
import * as kinds from './fileKinds';
import { dataURItoBlob, normalizeFileName, openInWindow, printThroughFrame, saveThroughLink } from './localFiles';
import { onFilesPasted, shouldPastedFilesBeIgnored, shouldPastedTextBeIgnored } from './pastedFiles';

/**
 * `file` is the only parameter without a default. The rule for `handleAnnotations` is reused by
 * `openPreviewForElement`, so a change here affects both.
 */
const previewParameters = {
  file: { type: 'object' },
  files: { type: ['array', 'null'], default: null },
  entry: { type: ['object', 'null'], default: null },
  element: { type: ['object', 'null'], default: null },
  handleAnnotations: { type: ['function', 'undefined'], default: undefined },
} as const;

/**
 * Falsy parts are dropped, so a missing one leaves no stray separator: '2 KB', undefined and 'May
 * 1' give '2 KB · May 1'.
 */
const joinInfo = (...items: unknown[]) => items.filter(Boolean).join(' · ');

module('tavrin.files').factory(
  'TavrinFileService',
  inject(
    ['$filter', '$http', '$injector', '$q', 'globals', 'tavrinIsOnMobile', 'TavrinRest', 'TavrinUrlService'],
    ($filter, $http, $injector, $q, { isMobileApp }, isOnMobile, TavrinRest, TavrinUrlService): TavrinFileService => {
      // These services depend on this one, so they are only injected when used.
      const phone = () => $injector.get('TavrinMobileFileService');
      const desktop = () => $injector.get('TavrinDesktopService');

      // A falsy value skips the filter and is returned as it is, for `joinInfo` to drop. A size of
      // 0 is therefore not shown.
      const format = (filter: string, value: unknown) => value && $filter<(value: unknown) => string>(filter)(value);
      const fileUrl: TavrinFileService['fileUrl'] = ({ id, listId }) => TavrinUrlService.fileUrl({ fileId: id, listId, relative: true });
      const get = <Body>(url: string, responseType: 'blob' | 'arraybuffer') =>
        $http.get<Body>(url, { responseType }).then(({ data }) => data);

      /** Asks for the file first, because the browser would only show an error page, or the server's error as JSON. */
      async function downloadInBrowser(url: string) {
        const tellFailure = startAttempt($injector, { title: $injector.get('$translate').instant('FILES.PREVIEW.DOWNLOAD_FAILED') });
        try {
          // The response to HEAD has no body, so a second request fetches the reason for a refusal.
          await $http.head(url).catch(() => $http.get(url));
          // Reached if either request succeeded. No name is passed, so the one sent by the server
          // applies.
          saveThroughLink(url);
        } catch (error) {
          // The error ends here, so the promise returned to `downloadFile` is fulfilled even after
          // a failure.
          tellFailure(error);
        }
      }

      // The caller names the content type, which has to fit the method, because the cast below
      // checks nothing.
      const read = <Content>(method: 'readAsArrayBuffer' | 'readAsDataURL', blob: Blob) =>
        $q<Content>((resolve, reject) => {
          const reader = new FileReader();
          // `loadend` fires after success and failure alike, so the reader's `error` decides which
          // it was.
          reader.onloadend = () => (reader.error ? reject(reader.error) : resolve(reader.result as Content));
          reader[method](blob);
        });

      // Methods use this constant instead of `this`, so they still work when passed on detached,
      // as the phone service does with the `readFileAs…` methods.
      const service: TavrinFileService = {
        // A getter delays the injection of the phone service until `File` is read. A plain
        // property would request it while this factory is still running, and the two services
        // depend on each other.
        get File() {
          return isMobileApp ? phone().File : File;
        },
        ...kinds,
        onFilesPasted,
        shouldPastedFilesBeIgnored,
        shouldPastedTextBeIgnored,

        getPreviewMode(file) {
          const mode = kinds.getPreviewModeOfType(file);
          if (mode !== 'pdf') return mode;
          // For a PDF, null means that it can't be shown inside the page: in the phone app, and in
          // a desktop app that can't show one in a frame. A browser keeps the mode.
          return isMobileApp || (desktop().isDesktopApp() && !desktop().canPreviewPDFInIframe()) ? null : mode;
        },
        canPreviewFile: (file) => service.getPreviewMode(file) !== null,
        canDownloadFiles: () => !isMobileApp || phone().canDownloadFiles(),

        getFileInfoString: (file) =>
          file ? joinInfo(format('filesize', file.size), file.userDisplayName, format('dateLocaleHumanized', file.created_at)) : '',
        getFileBlobInfoString: ({ size, type, lastModified }) =>
          joinInfo(format('filesize', size), type, format('dateLocale', lastModified)),

        fileUrl,
        imageUrl: (parameters) => getImageUrl(TavrinUrlService, parameters),

        downloadFileAsBlob(file, options = {}) {
          if (isMobileApp) return phone().downloadFileAsBlob(file, options);
          // A format of 'pdf' appends `/convert?format=pdf` to the file's URL; without a format
          // the file is fetched unchanged.
          return get(fileUrl(file) + (options.format ? `/convert?format=${encodeURIComponent(options.format)}` : ''), 'blob');
        },
        downloadFileAsArraybuffer: ({ file }) => get(fileUrl(file), 'arraybuffer'),
        downloadFileThumbnailAsBlob(file) {
          // Checked before the platform, so the phone app sends no request for such a file either.
          if (!kinds.hasThumbnail(file)) return $q.reject(new Error('No thumbnail available.'));
          return isMobileApp ? phone().downloadFileThumbnailAsBlob(file) : get(path`/api/v1/files/${file.id}/thumbnail`, 'blob');
        },

        downloadFile(file) {
          if (isMobileApp) return phone().downloadFile(file);
          if (desktop().isDesktopApp()) return desktop().downloadFile(file);
          // The promise settles once the click is scheduled or the failure was reported, not when
          // the file has been saved.
          return { promise: $q.when(downloadInBrowser(`${fileUrl(file)}?dl=true`)) };
        },

        downloadBlob({ blob, filename }) {
          // A name like 'a b?.pdf' becomes 'a_b_.pdf', and an empty one becomes 'tavrin'.
          const name = normalizeFileName(filename);
          if (isMobileApp) return phone().downloadBlob({ blob, filename: name });
          const browser = navigator as Navigator & { msSaveOrOpenBlob?: (blob: Blob, name: string) => void };
          // Only some older browsers have this non-standard method, which takes precedence over
          // the link.
          if (browser.msSaveOrOpenBlob) browser.msSaveOrOpenBlob(blob, name);
          else saveThroughLink(blob, name);
          return undefined;
        },

        printBlob({ blob, filename }) {
          if (isMobileApp) return phone().printBlob({ blob, filename: normalizeFileName(filename) });
          // Here the blob is downloaded instead, and the user prints it from another program.
          // `downloadBlob` normalizes the name itself.
          if (desktop().isDesktopApp() || /Firefox\//.test(navigator.userAgent)) void service.downloadBlob({ blob, filename });
          else if (isOnMobile) openInWindow(blob);
          else if (typeof window.print !== 'function') return $q.reject(new Error('Browser does not support printing files'));
          else printThroughFrame(blob);
          // Resolves without waiting for the print dialog, so it doesn't tell whether anything was
          // printed.
          return $q.resolve(null);
        },

        deprecateFile: ({ fileId }) => TavrinRest.delete(path`files/${fileId}`),

        readFileAsText: (blob) => read<ArrayBuffer>('readAsArrayBuffer', blob).then(decodeText),
        readFileAsArrayBuffer: (blob) => read('readAsArrayBuffer', blob),
        readFileAsDataURL: (blob) => read('readAsDataURL', blob),
        // Cuts off the prefix: 'data:text/plain;base64,dGV4dA==' gives 'dGV4dA=='. Base64 contains
        // no comma, so the last one ends the prefix.
        readFileAsBase64: (blob) => service.readFileAsDataURL(blob).then((url) => url.slice(url.lastIndexOf(',') + 1)),
        dataURItoBlob,
        // `service.File` selects the phone's constructor where needed. A blob has no modification
        // time, so the current time is used.
        getFileFromBlob: ({ blob, name }) => new service.File([blob], name, { type: blob.type, lastModified: Date.now() }),
        // The URL keeps the blob in memory until the caller revokes it.
        createObjectURL: (blob) => URL.createObjectURL(blob),

        openPreview(parameters) {
          validateParameters(parameters, previewParameters);
          const { file } = parameters;
          // The phone app hands files that the dialog can't show, PDFs among them, to the phone
          // service. In a browser the dialog opens for these too.
          if (isMobileApp && !service.canPreviewFile(file)) return phone().openFilePreview(file);
          const makeDialog = $injector.get('tavrinLazyLoad').makeDialog('tavrin.filePreviewDialog', 'TavrinUiFilePreviewDialog');
          return makeDialog(parameters).then((dialog) => dialog.open());
        },

        openPreviewForElement(parameters) {
          validateParameters(parameters, {
            file: { type: ['object', 'null', 'undefined'] },
            element: { type: 'object' },
            entry: { type: 'object' },
            handleAnnotations: previewParameters.handleAnnotations,
          });
          const { file, element, entry, handleAnnotations } = parameters;
          // An element without a value counts as having no files.
          const files = getEntryValue(entry, element, 'filesData') ?? [];
          // Without a chosen file, the preview starts at the element's first one.
          return service.openPreview({ file: file ?? files[0], files, element, entry, handleAnnotations });
        },
      };
      return service;
    },
  ),
);
