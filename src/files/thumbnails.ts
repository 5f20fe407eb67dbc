/*
 * Provides the components for videos, thumbnails and inline GIFs. The three thumbnail components
 * share `followThumbnail`, which loads the image of the bound file and exposes it with its loading
 * state, error and box size on the component's scope. The GIF component adds playback on top: it
 * downloads the whole file on demand, plays it for a fixed time and falls back to the thumbnail.
 * Downloads may finish after the bound file has changed, so both loaders check that their file is
 * still wanted before they publish a result.
 */
import type { ReadOnlyObservableValue } from '../binding/contracts';
import { ObservableValue } from '../binding/observableValue';
import { computed, expose, onScopeEnd } from '../binding/screen';
import { inject } from '../framework/injectables';
import { module } from '../framework/modules';
import type { FileRecord } from '../shared/records';
import { path } from '../shared/urls';
import type { TavrinFileService } from './contracts';

/**
 * The binding may be empty, so each reader has to cope with a missing file.
 */
type File$ = ReadOnlyObservableValue<FileRecord | null | undefined>;

const maxThumbnailSize = 200;
const gifPlayMilliseconds = 5000;

/** Returns the size of the thumbnail, which fits into a square and is never enlarged. Empty if the size of the image is unknown. */
export function getThumbnailDimensions({ width, height }: FileRecord['metadata'] = {}): { width?: number; height?: number } {
  if (!width || !height) return {};
  // The smaller ratio keeps the proportions, and the 1 prevents enlarging. 800 x 400 gives
  // min(0.25, 0.5, 1) = 0.25 and thus 200 x 100, while 100 x 50 keeps its size.
  const factor = Math.min(maxThumbnailSize / width, maxThumbnailSize / height, 1);
  return { width: width * factor, height: height * factor };
}

/** Loads the thumbnail of the bound file. A new record of the same file does not load it again. */
function followThumbnail(scope: angular.IScope, file$: File$, files: TavrinFileService, accepts = (_file: FileRecord) => true) {
  const thumbnail$ = ObservableValue<Blob | null>(null);
  const loading$ = ObservableValue<boolean>(true);
  const error$ = ObservableValue<unknown>(null);
  // The load whose result is still wanted, or `null` if there is none.
  let request: { uuid: string } | null = null;

  async function load(file: FileRecord | null | undefined) {
    const wanted = file && files.hasThumbnail(file) && accepts(file) ? file : null;
    // This also holds while the first load is running or after it has failed, so a new record of
    // the same file does not retry it.
    if (wanted && wanted.uuid === request?.uuid) return;
    // A new object for each load, compared by identity below. If the file changes from A to B and
    // back to A, the answer to the first load of A is dropped although the uuid matches.
    const current = wanted && { uuid: wanted.uuid };
    request = current;
    // Clears the old image before the download, so that it is never shown for the new file.
    thumbnail$.setValue(null);
    error$.setValue(null);
    loading$.setValue(wanted !== null);
    if (!wanted) return;
    try {
      const blob = await files.downloadFileThumbnailAsBlob(wanted);
      if (request === current) thumbnail$.setValue(blob);
    } catch (error) {
      if (request === current) error$.setValue(error);
    }
    if (request === current) loading$.setValue(false);
  }

  // No load equals `null`, so answers that arrive after the end of the scope change nothing.
  onScopeEnd(scope, file$.stream(load), () => {
    request = null;
  });

  // Uses the metadata instead of the loaded image, so the box can have its final size before the
  // thumbnail arrives.
  const thumbnailDimensions$ = computed(scope, [file$], (file) => getThumbnailDimensions(file?.metadata ?? undefined));
  const boxStyle$ = computed(scope, [thumbnailDimensions$], ({ width, height }) => ({
    width: width ? `${width}px` : '',
    height: height ? `${height}px` : '',
  }));
  expose(scope, { thumbnail$, loading$, error$, thumbnailDimensions$, boxStyle$ });
}

module('tavrin.files')
  .component('tavrinVideoFile', {
    templateUrl: '/templates/shared/tavrin-video-file',
    controller: inject(
      ['$attrs', '$scope', 'tavgularComponentBindings', 'TavrinUrlService'],
      ($attrs, $scope, tavgularComponentBindings, TavrinUrlService) => {
        const { file$, blob$ } = tavgularComponentBindings<{ file$: File$; blob$: ReadOnlyObservableValue<Blob | null> }>($scope, $attrs, {
          file$: '$',
          blob$: '$',
        });
        const getPosterUrl = (file?: FileRecord | null) =>
          file ? TavrinUrlService.getAbsolutePath(path`/api/v1/files/${file.id}/thumbnail`) : null;
        expose($scope, { blob$, posterUrl$: computed($scope, [file$], getPosterUrl) });
      },
    ),
  })

  .component('tavrinImageFileThumbnail', {
    templateUrl: '/templates/shared/tavrin-image-file-thumbnail',
    controller: inject(
      ['$attrs', '$scope', 'tavgularComponentBindings', 'TavrinFileService'],
      ($attrs, $scope, tavgularComponentBindings, files) => {
        const { file$ } = tavgularComponentBindings<{ file$: File$ }>($scope, $attrs, { file$: '$' });
        followThumbnail($scope, file$, files);
        expose($scope, { file$ });
      },
    ),
  })

  .component('tavrinVideoFileThumbnail', {
    templateUrl: '/templates/shared/tavrin-video-file-thumbnail',
    controller: inject(
      ['$attrs', '$scope', 'SoundService', 'tavgularComponentBindings', 'TavrinFileService'],
      ($attrs, $scope, SoundService, tavgularComponentBindings, files) => {
        const { file$ } = tavgularComponentBindings<{ file$: File$ }>($scope, $attrs, { file$: '$' });
        // A missing or unreadable duration becomes 0, so the formatter gets a finite number.
        const duration$ = computed($scope, [file$], (file) => {
          const seconds = Number(file?.metadata?.duration);
          return Number.isFinite(seconds) ? seconds : 0;
        });
        followThumbnail($scope, file$, files);
        expose($scope, { file$, duration$, formatDuration: SoundService.formatDuration });
      },
    ),
  })

  .component('tavrinImageFileInlineGif', {
    templateUrl: '/templates/shared/tavrin-image-file-inline-gif',
    controller: inject(
      ['$attrs', '$scope', '$timeout', 'tavgularComponentBindings', 'TavrinFileService'],
      ($attrs, $scope, $timeout, tavgularComponentBindings, files) => {
        const { file$ } = tavgularComponentBindings<{ file$: File$ }>($scope, $attrs, { file$: '$' });
        const isPlaying$ = ObservableValue<boolean>(false);
        const gifBlob$ = ObservableValue<Blob | null>(null);
        // Covers the time between the click and the end of the download, when `isPlaying$` is
        // still false. Without it, a second click would start another download.
        let isFetching = false;
        let timer: angular.IPromise<void> | undefined;

        // Passed to `followThumbnail` as its filter, so a file of another kind is logged and gets
        // no thumbnail.
        function isGif(file: FileRecord) {
          if (files.isGifFile(file)) return true;
          console.error('tavrinImageFileInlineGif: Expected file to be a gif. File id:', file.id);
          return false;
        }

        async function playGif() {
          const file = file$.getValue();
          if (!file || isFetching || isPlaying$.getValue()) return;
          isFetching = true;
          try {
            // The blob is kept after playback, so playing the same file again needs no download.
            const blob = gifBlob$.getValue() ?? (await files.downloadFileAsBlob(file));
            // The file was replaced during the download. Its blob must not be shown for the new
            // one; `finally` still unlocks the next click.
            if (file$.getValue()?.uuid !== file.uuid) return;
            gifBlob$.setValue(blob);
            isPlaying$.setValue(true);
            timer = $timeout(() => isPlaying$.setValue(false), gifPlayMilliseconds);
          } catch (error) {
            // Keep the static thumbnail. The next click tries again.
            console.warn('The GIF could not be loaded:', error);
          } finally {
            isFetching = false;
          }
        }

        onScopeEnd(
          $scope,
          file$.onChange((file, last) => {
            // A new record of the same file, for example after a rename, does not interrupt the
            // playback.
            if (file?.uuid === last?.uuid) return;
            // A timer left from the previous file would stop the next GIF too early.
            $timeout.cancel(timer);
            isPlaying$.setValue(false);
            gifBlob$.setValue(null);
          }),
        );
        expose($scope, {
          file$,
          isPlaying$,
          gifBlob$,
          playGif,
          openFilePreview() {
            const file = file$.getValue();
            if (file) void files.openPreview({ file });
          },
        });
        followThumbnail($scope, file$, files, isGif);
      },
    ),
  });
