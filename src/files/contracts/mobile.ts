import type { ReadOnlyObservableValue } from '../../binding/contracts';
import type { Background, FileRecord } from '../../shared/records';
import type { ContactQuery } from '../../shell/contracts/phoneShell';
import type { DownloadHandle, NamedBlob, TavrinFileService } from './files';

export type ThirdPartyAuthentication = { url: string; query?: Record<string, string>; nextState?: string };

/** Functions of the phone app. In browsers, all checks return false. */
export interface TavrinMobileService {
  isMobileApp(): boolean;
  isAndroid(): boolean;
  isIOS(): boolean;
  hasAppVersion(): boolean;
  getAppVersion(): string;
  isKeyboardOpen(): boolean;
  accessoryBarIsVisible$: ReadOnlyObservableValue<boolean>;
  /** Uses the system browser if the app does not support tabs. */
  openBrowserTab(url: string): void;
  closeBrowserTab(): void;
  getCustomUrlScheme(): string;
  /** Resolves once the provider's page is open. The result of the sign-in arrives through the custom URL scheme. */
  authenticateThirdParty(parameters: ThirdPartyAuthentication): angular.IPromise<unknown>;
  canPlayAudio(): boolean;
  preloadAudio(id: string, path: string): angular.IPromise<unknown>;
  playAudio(id: string): angular.IPromise<unknown>;
  unloadAudio(id: string): angular.IPromise<unknown>;
  isContactsSupported(): boolean;
  pickContact(): angular.IPromise<unknown>;
  getContacts(query?: ContactQuery): angular.IPromise<unknown[]>;
  onDeviceReady(): void;
  canKeepAwake(): boolean;
  keepAwake(): angular.IPromise<unknown>;
  allowSleepAgain(): angular.IPromise<unknown>;
  isShareAvailable(): boolean;
  share(parameters: { url?: string; subject?: string; files?: readonly string[] }): angular.IPromise<unknown>;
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
  /** If `openFile` is false, the promise resolves to the cached file. Tells the user if it fails, and then rejects without a reason. */
  downloadFile(file: FileRecord, options?: { openFile?: boolean }): DownloadHandle<PickedFile>;
  downloadBlob(parameters: NamedBlob): angular.IPromise<unknown>;
  /** Opens the file in the system's viewer. */
  openFilePreview(file: FileRecord): angular.IPromise<unknown>;
  isSupported(): boolean;
  isFileSrc(text: string): boolean;
  resolveFileSrc(uri: string): angular.IPromise<string>;
  canUploadFile(): boolean;
  canCaptureVideo(): boolean;
  openPhotoLibrary(parameters?: { imageOnly?: boolean }): angular.IPromise<PickedFile>;
  openCamera(): angular.IPromise<PickedFile>;
  captureVideo(options?: { limit?: number }): angular.IPromise<PickedFile>;
  openFilePicker(accept?: string): angular.IPromise<PickedFile>;
  readFileAsBlob(file: Pick<PickedFile, 'uri'> & Partial<PickedFile>): angular.IPromise<File>;
  readFileEntryAsBlob(fileEntry: { url: string }): angular.IPromise<File>;
  readFileAsDataURL(uri: string): angular.IPromise<string>;
  readFileAsText(uri: string): angular.IPromise<string>;
  /** Returns the URI of a file in the app's bundle. */
  getStaticFileUri(path: string): string;
  readFileAsArrayBuffer(uri: string): angular.IPromise<ArrayBuffer>;
  getUserImageSrc(user: { imageLink?: string | null }): angular.IPromise<string>;
  getBackgroundFileSrc(background: Background): angular.IPromise<string>;
}

/** Updates the web bundle of the phone app. */
export interface TavrinMobileUpdateService {
  fetchUpdate(): angular.IPromise<unknown>;
  installUpdate(): angular.IPromise<unknown>;
  getVersionInfo(): angular.IPromise<unknown>;
  /** Rejects if there is no downloaded update. */
  isUpdateAvailableForInstallation(): angular.IPromise<unknown>;
  /** Installs a downloaded update or searches for a new one, then hides the splash screen. */
  onDeviceReady(): Promise<void>;
  updateOnResume(): void;
}

declare module '../../framework/injectables' {
  interface Injectables {
    TavrinMobileService: TavrinMobileService;
    TavrinMobileFileService: TavrinMobileFileService;
    TavrinMobileHapticFeedbackService: { isSupported(): boolean; triggerSelection(): angular.IPromise<unknown> };
    TavrinMobileStatusBarService: { onDeviceReady(): void };
    TavrinMobileUpdateService: TavrinMobileUpdateService;
    TavrinMobilePushNotificationService: {
      isSupported(): boolean;
      isEnabled(): PromiseLike<boolean>;
      getDevice(): { deviceToken: string; operatingSystem: 'iOS' | 'Android' } | null;
      onDeviceReady(): void;
    };
  }
}
