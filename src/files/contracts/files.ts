import type { Unsubscribe } from '../../binding/contracts';
import type { ImageUrlParameters } from '../../binding/utils/imageUrl';
import type { FileRecord, ListElement, ListEntry } from '../../shared/records';
import type { DialogHandle } from '../../ui/contracts';

export type MimetypeGroup = 'text' | 'image' | 'audio' | 'video' | 'gif' | 'excel' | 'powerpoint' | 'word' | 'pdf' | 'markdown' | 'zip';
export type PreviewMode = 'image' | 'audio' | 'video' | 'pdf' | 'excel' | 'csv' | 'word' | 'text' | 'markdown' | 'code' | 'zip';

/** A stored or linked file, or one that is not uploaded yet. */
export type FileLike = Partial<FileRecord>;
export type NamedBlob = { blob: Blob; filename: string };

export interface PreviewParameters {
  file: FileRecord;
  /** The files that the user can step through. */
  files?: readonly FileRecord[] | null;
  entry?: ListEntry | null;
  element?: ListElement | null;
  /** Gets the picture that the user has drawn on. */
  handleAnnotations?: (parameters: { file: File; filePreviewDialog: Pick<DialogHandle, 'submit' | 'cancel'> }) => unknown;
}

export interface DownloadHandle<Result = unknown> {
  promise: angular.IPromise<Result>;
  /** In the phone shell only. */
  abort?(): void;
  onProgress?(listener: () => void): Unsubscribe;
}

/** Links to, fetches, saves, prints, classifies and previews files, in a browser and in both shells. Not on the first screen. */
export interface TavrinFileService {
  readonly File: typeof File;
  readonly mimetypeIs: Readonly<Record<MimetypeGroup, (mimetype: string | null | undefined) => boolean>>;
  readonly supportedFileTypesForPreview: readonly PreviewMode[];
  fileExtensionToMimetype(extensionOrName: string): string | undefined;
  getFileExtension(file: FileLike): string | null;
  getIconForFile(file: FileLike): string;
  getIconForProvider(provider: string | null | undefined): string;
  getFileInfoString(file: FileLike | null | undefined): string;
  getFileBlobInfoString(file: Blob & { lastModified?: number }): string;
  hasThumbnail(file: FileLike): boolean;
  /** False for a linked file. */
  canBePreviewed(file: FileLike | null | undefined): boolean;
  canBeShownAsImage(file: FileLike | null | undefined): boolean;
  canBePlayedAsAudio(file: FileLike | null | undefined): boolean;
  canBePlayedAsVideo(file: FileLike | null | undefined): boolean;
  isVideoFile(file: FileLike): boolean;
  isGifFile(file: FileLike): boolean;
  getPreviewMode(file: FileLike | null | undefined): PreviewMode | null;
  canPreviewFile(file: FileLike | null | undefined): boolean;
  canDownloadFiles(): boolean;

  /** Always relative. */
  fileUrl(file: Pick<FileRecord, 'id'> & FileLike): string;
  imageUrl(parameters: ImageUrlParameters): string;
  downloadFile(file: FileRecord): DownloadHandle;
  /** With a format the server converts the file. */
  downloadFileAsBlob(file: FileRecord, options?: { format?: string }): angular.IPromise<Blob>;
  downloadFileAsArraybuffer(parameters: { file: FileRecord }): angular.IPromise<ArrayBuffer>;
  downloadFileThumbnailAsBlob(file: FileRecord): angular.IPromise<Blob>;
  /** Saves a local blob. Only the phone shell returns a promise. */
  downloadBlob(parameters: NamedBlob): angular.IPromise<unknown> | undefined;
  printBlob(parameters: NamedBlob): angular.IPromise<unknown>;
  deprecateFile(parameters: { fileId: number }): angular.IPromise<unknown>;

  readFileAsText(blob: Blob): angular.IPromise<string>;
  readFileAsArrayBuffer(blob: Blob): angular.IPromise<ArrayBuffer>;
  readFileAsDataURL(blob: Blob): angular.IPromise<string>;
  readFileAsBase64(blob: Blob): angular.IPromise<string>;
  dataURItoBlob(uri: string): Blob;
  getFileFromBlob(parameters: { blob: Blob; name: string }): File;
  createObjectURL(blob: Blob): string;

  /** Resolves with the reason for closing: "file-deleted" when the user deleted the file. */
  openPreview(parameters: PreviewParameters): angular.IPromise<unknown>;
  /** Steps through the files of one field; shows the first unless a file is given. */
  openPreviewForElement(
    parameters: { file?: FileRecord; entry: ListEntry; element: ListElement } & Pick<PreviewParameters, 'handleAnnotations'>,
  ): angular.IPromise<unknown>;

  onFilesPasted(callback: (files: File[]) => void): Unsubscribe;
  /** The paste carries files that are handled elsewhere. */
  shouldPastedTextBeIgnored(clipboardData: DataTransfer): boolean;
  /** The files only accompany a text of an office program. */
  shouldPastedFilesBeIgnored(clipboardData: DataTransfer): boolean;
}

export interface ZipEntry {
  /** The path in the archive. */
  name: string;
  /** Compressed bytes. */
  size: number;
  originalSize: number;
}

export interface ZipFolder {
  [name: string]: Uint8Array | ZipFolder;
}

type UnzipParameters = { file: Blob; filter: (entry: ZipEntry) => boolean };

export interface TavrinZipService {
  /** The contents by their paths. */
  unzip(parameters: UnzipParameters & { parseAsBlob: true }): Promise<Record<string, Blob>>;
  unzip(parameters: UnzipParameters & { parseAsBlob?: false }): Promise<Record<string, string>>;
  zipMultiple(parameters: { filesByName: Readonly<Record<string, Blob>> }): Promise<Blob>;
  /** Packs in a worker, which takes the byte arrays over: they are empty afterwards. */
  zipAsync(folder: ZipFolder): Promise<Blob>;
}

declare module '../../framework/injectables' {
  interface Injectables {
    TavrinFileService: TavrinFileService;
    TavrinZipService: TavrinZipService;

    // of the lazy module "tavrin.filePreviewDialog"
    /** Always resolves, with the reason for closing. `filename` replaces the names of the files in the title. */
    TavrinUiFilePreviewDialog: (parameters: Partial<PreviewParameters> & { filename?: string }) => DialogHandle<string | undefined>;
    TavrinUiBlobPreviewDialog: (parameters: { blob: Blob; blobName: string }) => DialogHandle;
  }
}
