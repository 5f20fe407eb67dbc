/*
 * Lists the places from which a user can fetch files: the phone app, cloud providers, a typed link
 * and a sound recording. Each source joins its display data with a check whether it is offered and
 * a function that starts the choice. The checks run once, when the list is requested, and
 * filtering keeps the order of the array. Failed cloud pickers and recordings are reported here
 * and then thrown again, so callers must still handle the rejection.
 */
import { startAttempt } from '../../../binding/failureToast';
import { isCancel } from '../../../binding/ignoreCancel';
import type { PickedFile } from '../../../files/contracts';
import type { Injector } from '../../../framework/injectables';
import type { ChosenFile } from '../../contracts';
import type { Accepted } from './accept';
import { cloudSettings } from './cloudSettings';
import { recordAudio } from './recordAudio';

export interface FileSource {
  id: string;
  /** A name or the id of a text. */
  label: string;
  iconClassNames: string;
  choose(filter: { imageOnly: boolean; accept?: string }): PromiseLike<readonly ChosenFile[]>;
}

/** Returns the sources that can provide the accepted files, in the order in which they are displayed. */
export function getFileSources(
  $injector: Injector,
  { isImageOnly, images, videos, audio, links }: Omit<Accepted, 'accepts'>,
): FileSource[] {
  const isInPhoneShell = $injector.get('globals').isMobileApp;
  const { thirdPartyFileProviders: providers } = $injector.get('TavrinControlsShared');
  // Fetched on demand: outside the phone shell, `canUpload` is false before the service is asked
  // for.
  const getPhoneFiles = () => $injector.get('TavrinMobileFileService');
  const canUpload = isInPhoneShell && getPhoneFiles().canUploadFile();
  const pickers = () => $injector.get('ThirdPartyFileProviderService');
  /** Whether the operator has configured the API keys of the provider. */
  const isSetUp = ({ scriptUrl }: { scriptUrl: string }) => links && !isInPhoneShell && Boolean(scriptUrl);
  // Returns a function, so nothing opens until the user chooses the source. The attempt is
  // registered before the picker opens, and its callback displays the failure.
  const pick = (open: () => PromiseLike<readonly ChosenFile[]>) => () => {
    const tellFailure = startAttempt($injector, { textId: 'FILES.PREVIEW.LOADING_FAILED' });
    // `open` promises only a `PromiseLike`, which has no `catch`, hence `then` with a second
    // argument.
    return open().then(undefined, (error) => {
      // closing the picker rejects without a reason
      if (error) {
        console.warn('The picker of the provider failed.', error);
        tellFailure();
      }
      throw error;
    });
  };
  // Turns the phone's single picked file into a list of one, as `choose` has to return a list.
  const read = (pick: () => PromiseLike<PickedFile>) => async () => [await getPhoneFiles().readFileAsBlob(await pick())];

  const sources: (FileSource & { isOffered: () => boolean })[] = [
    {
      id: 'tavrin-mobile-app-photo-library',
      label: 'FILES.UPLOAD.PHOTO_LIBRARY',
      iconClassNames: 'fa fa-picture-o',
      isOffered: () => canUpload && images,
      // The filter is known only at the time of the choice, so `read` is built and called inside
      // this function.
      choose: ({ imageOnly }) => read(() => getPhoneFiles().openPhotoLibrary({ imageOnly }))(),
    },
    {
      id: 'tavrin-mobile-app-camera',
      label: 'FILES.UPLOAD.TAKE_PHOTO',
      iconClassNames: 'tvi tvi-camera',
      isOffered: () => canUpload && images,
      choose: read(() => getPhoneFiles().openCamera()),
    },
    {
      id: 'tavrin-mobile-app-photo-video',
      label: 'FILES.UPLOAD.RECORD_VIDEO',
      iconClassNames: 'fa fa-video-camera',
      isOffered: () => canUpload && videos && getPhoneFiles().canCaptureVideo(),
      choose: read(() => getPhoneFiles().captureVideo()),
    },
    {
      id: 'tavrin-mobile-app-file-picker',
      label: 'FILES.UPLOAD.SELECT_FILE',
      iconClassNames: 'tvi tvi-attachment',
      // Left out for images only, where the photo library and the camera serve instead.
      isOffered: () => canUpload && !isImageOnly,
      choose: ({ accept }) => read(() => getPhoneFiles().openFilePicker(accept))(),
    },
    {
      id: providers.DROPBOX,
      label: 'Dropbox',
      iconClassNames: 'fa fa-dropbox',
      isOffered: () => isSetUp(cloudSettings.dropbox),
      choose: pick(() => pickers().selectDropboxFiles()),
    },
    {
      id: providers.GOOGLE_DRIVE,
      label: 'Google Drive',
      iconClassNames: 'fa fa-google',
      isOffered: () => isSetUp(cloudSettings.google),
      choose: pick(() => pickers().selectGoogleDriveFiles()),
    },
    {
      id: providers.BOX,
      label: 'Box',
      iconClassNames: 'fa fa-square',
      isOffered: () => isSetUp(cloudSettings.box),
      choose: pick(() => pickers().selectBoxFiles()),
    },
    {
      id: providers.LINK,
      label: 'FILES.UPLOAD.ENTER_LINK',
      iconClassNames: 'fa fa-external-link',
      // Needs no provider script, so unlike the cloud providers it is also offered in the phone
      // shell.
      isOffered: () => links,
      choose: () => pickers().selectLinkFiles(),
    },
    {
      id: 'tavrin-record-audio',
      label: 'FILES.UPLOAD.RECORD_AUDIO',
      iconClassNames: 'fa fa-microphone',
      // The sound service is asked only if audio is accepted.
      isOffered: () => audio && $injector.get('SoundService').canRecordAudio(),
      choose() {
        const tellFailure = startAttempt($injector, { action: 'record audio' });
        return recordAudio($injector).catch((error) => {
          // A cancelled recording is rejected as well, but without a message.
          if (!isCancel(error)) {
            console.warn('The recording failed.', error);
            tellFailure(error);
          }
          throw error;
        });
      },
    },
  ];
  return sources.filter(({ isOffered }) => isOffered());
}
