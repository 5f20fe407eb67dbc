/** The door of files, export and the services of the phone and desktop shells: what other areas may use. */
import type { ObservableValue, ReadOnlyObservableValue, Unsubscribe } from '../binding/contracts';
import type { AppType, Background, FileRecord, List, ListElement, ListEntry } from '../shared/records';
import type { DialogHandle } from '../ui/contracts';
import type { FilterOrTree } from '../workspaces/contracts';

export interface PreviewParameters {
  file: FileRecord;
  entry?: ListEntry;
  element?: ListElement;
  /** Gets the picture that the user has drawn on. */
  handleAnnotations?: (parameters: { file: File; filePreviewDialog: DialogHandle }) => unknown;
}

export interface TavrinFileService {
  imageUrl(parameters: { fileId: number | string; listId?: number; width?: number; height?: number; relative?: boolean }): string;
  createObjectURL(blob: Blob): string;
  readonly mimetypeIs: Readonly<Record<'image' | 'video' | 'audio', (mimetype: string | null | undefined) => boolean>>;
  canBeShownAsImage(file: Partial<FileRecord>): boolean;
  canBePlayedAsAudio(file: Partial<FileRecord>): boolean;
  canBePlayedAsVideo(file: Partial<FileRecord>): boolean;
  canBePreviewed(file: Partial<FileRecord>): boolean;
  hasThumbnail(file: Partial<FileRecord>): boolean;
  getIconForFile(file: Partial<FileRecord>): string;
  getFileInfoString(file: Partial<FileRecord>): string;
  openPreview(parameters: PreviewParameters): unknown;
  openPreviewForElement(parameters: PreviewParameters): unknown;
  downloadFile(file: FileRecord): unknown;
  downloadBlob(parameters: { blob: Blob; filename: string }): unknown;
  printBlob(parameters: { blob: Blob; filename: string }): angular.IPromise<any>;
  onFilesPasted(callback: (files: File[]) => void): Unsubscribe;
  /** The paste carries files that are handled elsewhere. */
  shouldPastedTextBeIgnored(clipboardData: DataTransfer): boolean;
  /** The files only accompany a text of an office program. */
  shouldPastedFilesBeIgnored(clipboardData: DataTransfer): boolean;
}

type ThirdPartyAuthentication = { url: string; query?: Record<string, string>; nextState?: string };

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
  share(parameters: { url: string; subject?: string }): angular.IPromise<any>;
}

/** A file on the phone. */
export interface PickedFile {
  uri: string;
  name: string;
  type: string;
  size?: number;
}

export interface TavrinMobileFileService {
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

/** The desktop shell; without it everything is false. */
export interface TavrinDesktopService {
  isDesktopApp(): boolean;
  isMacOS(): boolean;
  getAppVersion(): string;
  isLatestVersion(): boolean;
  isFullScreen$: ReadOnlyObservableValue<boolean>;
  closeOtherWindows(): void;
  oAuthSupported(): boolean;
  authenticateThirdParty(parameters: ThirdPartyAuthentication): angular.IPromise<any>;
  isAppInstalled(appType: AppType): boolean;
  openUrlInApp(parameters: { url: string; appType: AppType }): unknown;
}

export interface DrawingConfiguration {
  lineColor?: string;
  /** Of a drawing without a picture beneath it. */
  backgroundColor?: string;
  /** A picture to draw on. */
  backgroundImageUrl?: string | null;
  lineWidth?: number;
  /** False leaves the keyboard alone. */
  shortcuts?: boolean;
}

export interface DrawingMode {
  id: 'TOUCH_SCROLL' | 'SELECTION' | 'DRAWING';
  name: string;
  iconClassNames: string;
  visible: boolean;
}

export interface DrawingBrush {
  id: string;
  name: string;
}

/** One surface to draw on; a toolbar and a canvas bind to it. What needs the canvas fails before `initialize` has made it. */
export interface DrawingLogic {
  initialize(elements: { canvas: HTMLCanvasElement; scrollContainer: Element }): angular.IPromise<void>;
  /** The drawing as a PNG file. */
  buildResult(): angular.IPromise<{ file: File }>;
  destroy(): void;
  discardActiveObject(): void;
  setForActiveObject(properties: object): void;
  clearCanvas(): void;
  removeObjectFromCanvas(object: any): void;
  insertImageFromUrl(url: string): angular.IPromise<void>;
  insertText(text?: string): void;
  isTextbox(object: unknown): boolean;
  undo(): void;
  redo(): void;
  /** The size of the canvas is known and its background is there. */
  readonly initialSizeIsSet$: ReadOnlyObservableValue<boolean>;
  readonly canvasWidth$: ObservableValue<number | undefined>;
  readonly canvasHeight$: ObservableValue<number | undefined>;
  readonly mode$: ObservableValue<DrawingMode['id']>;
  readonly modi: readonly DrawingMode[];
  readonly modiById: Readonly<Record<DrawingMode['id'], DrawingMode>>;
  readonly activeObject$: ReadOnlyObservableValue<any>;
  /** Something can be undone. */
  readonly hasContent$: ReadOnlyObservableValue<boolean>;
  readonly lineColor$: ObservableValue<string>;
  readonly lineWidth$: ObservableValue<number>;
  readonly minLineWidth: number;
  readonly maxLineWidth: number;
  readonly brush$: ObservableValue<DrawingBrush>;
  readonly brushOptions: readonly DrawingBrush[];
}

type ExportedList = { list: List; filter?: FilterOrTree | null; listEntries?: readonly ListEntry[] };

declare module '../framework/injectables' {
  interface Injectables {
    TavrinFileService: TavrinFileService;
    TavrinMobileService: TavrinMobileService;
    TavrinMobileFileService: TavrinMobileFileService;
    TavrinMobileHapticFeedbackService: { isSupported(): boolean; triggerSelection(): void };
    TavrinMobilePushNotificationService: { getDevice(): { deviceToken: string; operatingSystem: 'iOS' | 'Android' } | null };
    TavrinDesktopService: TavrinDesktopService;
    // of the lazy module "tavrin.dialogs"
    /** A new surface to draw on. Whoever makes it destroys it. */
    TavrinUiDrawingLogic: (configuration?: DrawingConfiguration) => DrawingLogic;
    ListExportDialog: (parameters: { mode: 'CSV' | 'PDF' | 'JSON' | string } & ExportedList) => DialogHandle;
    ListExportFilesDialog: (parameters: { list: List }) => DialogHandle;
  }
}
