/*
 * Picks, reads, downloads, opens, saves and prints files through the plugins of the phone shell.
 * Files from the server pass through `downloadToCache`, and what follows reads the cached entry or
 * gives its address to the system's viewer. Failed downloads and saves that the user started go to
 * `reportFailure`, which shows a message and rejects with undefined, the sign for outer steps to
 * stay silent. Plugins are looked up at the time of the call, and a missing one leads to an error
 * or a negative answer.
 */
import { memoize, noop } from 'lodash-es';
import { makeFailureToast } from '../../binding/failureToast';
import { inject } from '../../framework/injectables';
import { module } from '../../framework/modules';
import type { FileRecord } from '../../shared/records';
import { path } from '../../shared/urls';
import { describedError } from '../../shared/utils/errorOf';
import { type CameraOptions, getPhoneShell, isLocalFileUri, type PhoneFileEntry } from '../../shell/contracts/phoneShell';
import type { NamedBlob, PickedFile, TavrinMobileFileService } from '../contracts';
import { getCacheDirectory, getFileEntry, getFileSystem, getNativeFileType, joinUri, writeFile } from './fileSystem';

const cameraSettings = { encoding: 'jpeg', quality: 20, correctOrientation: true, allowEdit: false, saveToPhotoAlbum: false } as const;

/**
 * Renames `url` to `uri` and leaves out the entry's other fields, such as `lastModified`.
 */
const toMetadata = ({ url, name, type, size }: Pick<PhoneFileEntry, 'url' | 'name' | 'type' | 'size'>): PickedFile => ({
  uri: url,
  name,
  type,
  size,
});

module('tavrin.mobile').factory(
  'TavrinMobileFileService',
  inject(
    ['$http', '$injector', '$q', 'globals', 'mobileAppIsPaused$', 'TavrinMobileService', 'TavrinUrlService'],
    ($http, $injector, $q, { isMobileApp }, isPaused$, TavrinMobileService, TavrinUrlService): TavrinMobileFileService => {
      // The file service depends on this one, so it is only injected when used.
      const fileService = () => $injector.get('TavrinFileService');
      // The native type is fetched once, through a temporary frame, and only in the phone app.
      const NativeFile = isMobileApp ? getNativeFileType() : File;
      // Wraps a function so that its native promise becomes one of `$q`, whose callbacks run in a
      // digest. Otherwise views might not notice the result.
      const withDigest =
        <Values extends unknown[], Result>(run: (...values: Values) => Promise<Result>) =>
        (...values: Values) =>
          $q.when(run(...values));

      async function readFile({ uri, name, type }: Pick<PickedFile, 'uri'> & Partial<PickedFile>) {
        const entry = await getFileEntry(uri);
        // The caller's type and name take precedence. Because of `||`, an empty string falls back
        // to the entry as well.
        const options = { type: type || entry.type, lastModified: entry.lastModified };
        return new NativeFile([await getFileSystem().read(uri)], name || entry.name, options);
      }

      // Gives an address that the page can load: on iOS a blob URL made from the whole content,
      // elsewhere the address of the entry itself.
      const toSource = async (uri: string) =>
        TavrinMobileService.isIOS() ? URL.createObjectURL(await readFile({ uri })) : (await getFileEntry(uri)).url;

      async function openInViewer(uri: string, mimetype: string) {
        const { fileOpener } = getPhoneShell();
        if (!fileOpener) throw new Error("File Opener isn't installed");
        // A download may finish after the user has left the app. Except on iOS, that counts as a
        // failure to open.
        if (isPaused$.getValue() && !TavrinMobileService.isIOS()) throw new Error("Can't open file when app is paused");
        return fileOpener.open(uri, mimetype);
      }

      /** Downloads a file unless it is in the cache already. */
      async function downloadToCache(url: string, names: readonly string[], signal?: AbortSignal) {
        // A hit depends on the path alone and nothing is compared with the server, so `names` must
        // identify the content.
        const cached = await getFileSystem().stat(joinUri(getCacheDirectory(), names));
        if (cached?.isFile) return cached;
        // The cache check can't be interrupted, so an abort during it is noticed here, before a
        // request is sent.
        signal?.throwIfAborted();
        // `$http` cancels a request when its `timeout` promise resolves. Without a signal this one
        // never does.
        const timeout = $q<void>((resolve) => signal?.addEventListener('abort', () => resolve()));
        const { data } = await $http.get<Blob>(url, { responseType: 'blob', timeout }).catch((response) => {
          // A cancelled request rejects with a response whose status is -1, so the reason of the
          // abort replaces it.
          throw signal?.aborted ? signal.reason : response;
        });
        return writeFile(getCacheDirectory(), names, data);
      }

      const urlOf = ({ id, listId }: FileRecord) => TavrinUrlService.fileUrl({ fileId: id, listId });
      // The uuid as folder keeps files with equal names apart. A missing name turns into '_' in
      // `joinUri`.
      const namesOf = ({ uuid, fileName }: FileRecord) => [uuid, fileName ?? ''];

      // Caches the source of each image, which does not depend on the requested size.
      const getImageSource = memoize(
        withDigest(async (imageId: string, suffix: string) => {
          const url = TavrinUrlService.getAbsolutePath(path`/api/v1/files/${imageId}` + suffix);
          return toSource((await downloadToCache(url, ['files', imageId])).url);
        }),
      );

      async function takePicture(source: CameraOptions['source'], mediaType: CameraOptions['mediaType']) {
        // The optional calls give undefined if the camera plugin or its method is missing, which
        // the next line turns into an error.
        const taking = getPhoneShell().camera?.getPicture?.({ ...cameraSettings, source, mediaType });
        if (!taking) throw new Error("Camera isn't installed");
        const file = toMetadata(await getFileEntry(await taking));
        // On iOS 'cdv_photo.jpg' becomes 'photo.jpg'; on other systems the name is kept.
        return TavrinMobileService.isIOS() ? { ...file, name: file.name.replace(/^cdv_/, '') } : file;
      }

      // Shared by all downloads and saves, so a new attempt can clear the message of the previous
      // one.
      const failure = makeFailureToast($injector, 'FILES.PREVIEW.DOWNLOAD_FAILED');

      /** Tells the user that a file could not be saved or opened. Then rejects without a reason, as if the user had cancelled. */
      function reportFailure(error: unknown, textId = 'FILES.PREVIEW.DOWNLOAD_FAILED') {
        // Undefined means that the user was already told or has cancelled. An error from
        // `openOrReport` passes through here a second time, and this check prevents a second
        // message.
        if (error !== undefined) {
          console.error('Failed to save or open the file:', error);
          failure.show(describedError($injector.get('$translate').instant(textId)));
        }
        return $q.reject();
      }

      // Reports at once, so the user reads that opening failed and not the outer step's message
      // about the download.
      const openOrReport = (uri: string, mimetype: string) =>
        openInViewer(uri, mimetype).catch((error) => reportFailure(error, 'FILES.PREVIEW.OPENING_FAILED'));

      async function saveAndOpen({ blob, filename }: NamedBlob) {
        const { documentsDirectory, externalDataDirectory } = getFileSystem();
        // On a system other than iOS and Android this is false, which leads to the error below.
        const directory = TavrinMobileService.isIOS() ? documentsDirectory : TavrinMobileService.isAndroid() && externalDataDirectory;
        if (!directory) throw new Error('Invalid data directory.');
        // Only one name is given, so no folder is made, and an earlier file of that name is
        // replaced.
        const entry = await writeFile(directory, [filename], blob);
        return openOrReport(entry.url, blob.type || entry.type);
      }

      const service: TavrinMobileFileService = {
        File: NativeFile,
        isSupported: () => Boolean(getPhoneShell().files),
        // The opener is required too, because saving a blob ends with showing it in the viewer.
        canDownloadFiles: () => service.isSupported() && Boolean(getPhoneShell().fileOpener),
        canUploadFile: () => service.isSupported() && Boolean(getPhoneShell().camera?.getPicture && getPhoneShell().fileChooser),
        canCaptureVideo: () => Boolean(getPhoneShell().mediaCapture?.captureVideo),
        isFileSrc: isLocalFileUri,

        openCamera: withDigest(() => takePicture('camera', 'pictures')),
        openPhotoLibrary: withDigest(({ imageOnly = false } = {}) =>
          takePicture('photoLibrary', imageOnly || TavrinMobileService.isAndroid() ? 'pictures' : 'all'),
        ),
        captureVideo: withDigest(async ({ limit = 1 } = {}) => {
          const capturing = getPhoneShell().mediaCapture?.captureVideo?.({ limit });
          if (!capturing) throw new Error("Media capture plugin isn't installed");
          // Only the first video is returned, even with a higher `limit`.
          const [video] = await capturing;
          if (!video) throw new Error('No video captured.');
          return toMetadata(video);
        }),
        openFilePicker: withDigest(async (accept?: string) => {
          const { fileChooser } = getPhoneShell();
          if (!fileChooser) throw new Error("File picker isn't installed");
          const file = await fileChooser.choose(accept);
          if (!file) throw new Error('No File Selected');
          return { uri: file.uri, name: file.name, type: file.mediaType };
        }),

        readFileAsBlob: withDigest(readFile),
        readFileEntryAsBlob: ({ url }) => service.readFileAsBlob({ uri: url }),
        // `fileService()` is called here, not in the factory, because the two services depend on
        // each other.
        readFileAsDataURL: (uri) => service.readFileAsBlob({ uri }).then(fileService().readFileAsDataURL),
        readFileAsText: (uri) => service.readFileAsBlob({ uri }).then(fileService().readFileAsText),
        readFileAsArrayBuffer: (uri) => service.readFileAsBlob({ uri }).then(fileService().readFileAsArrayBuffer),
        resolveFileSrc: withDigest(toSource),
        getStaticFileUri: (file) =>
          isLocalFileUri(file) ? file : `file://${location.pathname.replace(/[^/]*$/, '')}${file.replace(/^\//, '')}`,

        downloadFile(file, { openFile = true } = {}) {
          failure.clear();
          const controller = new AbortController();
          async function download() {
            const entry = await downloadToCache(urlOf(file), namesOf(file), controller.signal);
            // Writing to the cache doesn't watch the signal. Without this check, a download
            // aborted at that stage would still open.
            controller.signal.throwIfAborted();
            // A caller that needs the file's `uri` passes `openFile: false`, as `openFilePreview`
            // does. Otherwise the promise carries what the viewer returned.
            return openFile ? ((await openOrReport(entry.url, file.mimetype || entry.type)) as PickedFile) : toMetadata(entry);
          }
          return {
            promise: $q.when(download()).catch((error) => {
              // An abort is passed on with its reason and without a message, since the caller
              // asked for it.
              if (controller.signal.aborted) throw error;
              return reportFailure(error);
            }),
            abort: () => controller.abort(new Error('Download was aborted.')),
            // Progress is not reported: the callback is ignored, and the returned function does
            // nothing.
            onProgress: () => noop,
          };
        },
        downloadFileAsBlob: withDigest(async (file: FileRecord, { format }: { format?: string } = {}) => {
          // Uses the same cache path as `downloadFile`, so a file fetched by one is not requested
          // again by the other. The record's name is restored because the cached one may have been
          // altered.
          if (!format) return readFile({ uri: (await downloadToCache(urlOf(file), namesOf(file))).url, name: file.fileName });
          const url = `${urlOf(file)}/convert${TavrinUrlService.stringifyQuery({ format })}`;
          // The format is part of the name, as in 'generated/u1/converted.pdf', so each conversion
          // has its own cache entry.
          return readFile({ uri: (await downloadToCache(url, ['generated', file.uuid, `converted.${format}`])).url });
        }),
        downloadFileThumbnailAsBlob: withDigest(async ({ id, uuid }: FileRecord) => {
          const url = TavrinUrlService.getAbsolutePath(path`/api/v1/files/${id}/thumbnail`);
          return readFile({ uri: (await downloadToCache(url, ['generated', uuid, 'thumbnail'])).url });
        }),
        openFilePreview: withDigest(async (file: FileRecord) => {
          // Opening is left to the last step, so the viewer starts only after the spinner has
          // finished.
          const { promise, abort } = service.downloadFile(file, { openFile: false });
          const title = $injector.get('$translate').instant('FILES.PREVIEW.OPENING_FILE', { fileName: file.fileName?.trim() || 'File' });
          const { uri, type } = await $injector
            .get('TavrinConfirmService')
            .cancelableSpinner({ promise, minTime: 100, title })
            .catch(() => {
              // the user has cancelled, or was told that the download has failed
              abort?.();
              // Rejects without a reason, so that no caller reports the same failure again.
              return $q.reject();
            });
          return openOrReport(uri, file.mimetype || type);
        }),
        // `String` makes 7 and '7' share one entry, since `memoize` tells numbers and strings
        // apart.
        getBackgroundFileSrc: ({ fileId }) => getImageSource(String(fileId), ''),
        getUserImageSrc: ({ imageLink }) => getImageSource(String(imageLink), '/convert?w=150&h=150'),

        downloadBlob(file) {
          failure.clear();
          // If only the opening failed, the error is undefined by now and no second message
          // appears.
          return $q.when(saveAndOpen(file)).catch((error) => reportFailure(error));
        },
        printBlob: withDigest(async ({ blob, filename }: NamedBlob) => {
          const { printer } = getPhoneShell();
          // On Android, or without a printer plugin, the file is saved and opened in the viewer,
          // where the user can print it.
          if (TavrinMobileService.isAndroid() || !printer?.print) return service.downloadBlob({ blob, filename });
          // An empty blob gives false without being read, and so ends in the error below.
          const content = blob.size > 0 && (await fileService().readFileAsBase64(blob));
          if (!content) throw new Error('Can not print empty blob.');
          return printer.print(`base64://${content}`, { name: filename });
        }),
      };
      return service;
    },
  ),
);
