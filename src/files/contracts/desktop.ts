import type { ReadOnlyObservableValue } from '../../binding/contracts';
import type { AppType, FileRecord } from '../../shared/records';
import type { DownloadHandle } from './files';
import type { ThirdPartyAuthentication } from './mobile';

/** Functions of the desktop app. In browsers, all checks return false. */
export interface TavrinDesktopService {
  isDesktopApp(): boolean;
  isMacOS(): boolean;
  getAppVersion(): string;
  isLatestVersion(): boolean;
  isFullScreen$: ReadOnlyObservableValue<boolean>;
  closeOtherWindows(): void;
  clearStorageData(options?: object): angular.IPromise<unknown>;
  /** Opens the URL in the default browser. */
  openUrl(url: string): angular.IPromise<unknown>;
  openPopup(url: string, options: { frameless: boolean }): angular.IPromise<unknown>;
  canPreviewPDFInIframe(): boolean;
  downloadFile(file: FileRecord): DownloadHandle;
  oAuthSupported(): boolean;
  authenticateThirdParty(parameters: ThirdPartyAuthentication): angular.IPromise<unknown>;
  isAppProtocolSupported(scheme: string): boolean;
  isAppInstalled(appType: AppType): boolean;
  openUrlInApp(parameters: { url: string; appType: AppType }): unknown;
}

declare module '../../framework/injectables' {
  interface Injectables {
    TavrinDesktopService: TavrinDesktopService;
  }
}
