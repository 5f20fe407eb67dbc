import type { ReadOnlyObservableValue } from '../../binding/contracts';
import type { Background, FileRecord } from '../../shared/records';
import type { DownloadHandle, NamedBlob, TavrinFileService } from './files';

export type ThirdPartyAuthentication = { url: string; query?: Record<string, string>; nextState?: string };

/** The phone shell; without it everything is false. */
export interface TavrinMobileService {
  isMobileApp(): boolean;
  isAndroid(): boolean;
  isIOS(): boolean;
  hasAppVersion(): boolean;
  getAppVersion(): string;
  isKeyboardOpen(): boolean;
  accessoryBarIsVisible$: ReadOnlyObservableValue<boolean>;
  authenticateThirdParty(parameters: ThirdPartyAuthentication): angular.IPromise<any>;
  canPlayAudio(): boolean;
  preloadAudio(id: string, path: string): angular.IPromise<any>;
  playAudio(id: string): angular.IPromise<any>;
  canKeepAwake(): boolean;
  keepAwake(): angular.IPromise<any>;
  allowSleepAgain(): angular.IPromise<any>;
  isShareAvailable(): boolean;
  share(parameters: { url?: string; subject?: string; files?: readonly string[] }): angular.IPromise<any>;
}

/** A file on the phone. */
export interface PickedFile {
  uri: string;
  name: string;
  type: string;
  size?: number;
}

export interface TavrinMobileFileService
  extends Pick<TavrinFileService, 'File' | 'canDownloadFiles' | 'downloadFileAsBlob' | 'downloadFileThumbnailAsBlob' | 'printBlob'> {
  /** With `openFile` false the promise gives the cached file. */
  downloadFile(file: FileRecord, options?: { openFile?: boolean }): DownloadHandle<PickedFile>;
  downloadBlob(parameters: NamedBlob): angular.IPromise<unknown>;
  /** Opens the system viewer. */
  openFilePreview(file: FileRecord): angular.IPromise<unknown>;
  isSupported(): boolean;
  isFileSrc(text: string): boolean;
  resolveFileSrc(uri: string): angular.IPromise<string>;
  canUploadFile(): boolean;
  canCaptureVideo(): boolean;
  openPhotoLibrary(parameters?: { imageOnly?: boolean }): angular.IPromise<PickedFile>;
  openCamera(): angular.IPromise<PickedFile>;
  captureVideo(): angular.IPromise<PickedFile>;
  openFilePicker(accept?: string): angular.IPromise<PickedFile>;
  readFileAsBlob(file: PickedFile): angular.IPromise<File>;
  readFileEntryAsBlob(fileEntry: unknown): angular.IPromise<Blob>;
  readFileAsArrayBuffer(uri: string): angular.IPromise<ArrayBuffer>;
  getUserImageSrc(user: { imageLink?: string | null }): angular.IPromise<string>;
  getBackgroundFileSrc(background: Background): angular.IPromise<string>;
}

declare module '../../framework/injectables' {
  interface Injectables {
    TavrinMobileService: TavrinMobileService;
    TavrinMobileFileService: TavrinMobileFileService;
    TavrinMobileHapticFeedbackService: { isSupported(): boolean; triggerSelection(): void };
    TavrinMobilePushNotificationService: {
      isSupported(): boolean;
      isEnabled(): PromiseLike<boolean>;
      getDevice(): { deviceToken: string; operatingSystem: 'iOS' | 'Android' } | null;
    };
  }
}
