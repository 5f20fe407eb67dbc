import type { Unsubscribe } from '../../binding/contracts';
import type { ImageUrlParameters } from '../../binding/utils/imageUrl';
import type { FileRecord, ListElement, ListEntry } from '../../shared/records';
import type { DialogHandle } from '../../ui/contracts';

export type MimetypeGroup = 'text' | 'image' | 'audio' | 'video' | 'gif' | 'excel' | 'powerpoint' | 'word' | 'pdf' | 'markdown' | 'zip';
export type PreviewMode = 'image' | 'audio' | 'video' | 'pdf' | 'excel' | 'csv' | 'word' | 'text' | 'markdown' | 'code' | 'zip';

/** A stored or linked file, or one that has not been uploaded yet. */
export type FileLike = Partial<FileRecord>;
export type NamedBlob = { blob: Blob; filename: string };

export interface PreviewParameters {
  file: FileRecord;
  /** The files that the user can browse in the preview. */
  files?: readonly FileRecord[] | null;
  entry?: ListEntry | null;
  element?: ListElement | null;
  /** Called with the image after the user has drawn on it. */
  handleAnnotations?: (parameters: { file: File; filePreviewDialog: Pick<DialogHandle, 'submit' | 'cancel'> }) => unknown;
}

export interface DownloadHandle<Result = unknown> {
  promise: angular.IPromise<Result>;
  /** Only in the phone app. */
  abort?(): void;
  onProgress?(listener: () => void): Unsubscribe;
}

/**
 * Creates URLs for files, and downloads, saves, prints, classifies and previews them, in browsers and in both apps. Not loaded with
 * the first screen.
 */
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
  /** Returns false for linked files. */
  canBePreviewed(file: FileLike | null | undefined): boolean;
  canBeShownAsImage(file: FileLike | null | undefined): boolean;
  canBePlayedAsAudio(file: FileLike | null | undefined): boolean;
  canBePlayedAsVideo(file: FileLike | null | undefined): boolean;
  isVideoFile(file: FileLike): boolean;
  isGifFile(file: FileLike): boolean;
  getPreviewMode(file: FileLike | null | undefined): PreviewMode | null;
  canPreviewFile(file: FileLike | null | undefined): boolean;
  canDownloadFiles(): boolean;

  /** Always returns a relative URL. */
  fileUrl(file: Pick<FileRecord, 'id'> & FileLike): string;
  imageUrl(parameters: ImageUrlParameters): string;
  downloadFile(file: FileRecord): DownloadHandle;
  /** If a format is given, the server converts the file. */
  downloadFileAsBlob(file: FileRecord, options?: { format?: string }): angular.IPromise<Blob>;
  downloadFileAsArraybuffer(parameters: { file: FileRecord }): angular.IPromise<ArrayBuffer>;
  downloadFileThumbnailAsBlob(file: FileRecord): angular.IPromise<Blob>;
  /** Saves a local blob. Returns a promise only in the phone app, which tells the user if it fails. */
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

  /** Resolves to the reason for closing, which is "file-deleted" if the user has deleted the file. */
  openPreview(parameters: PreviewParameters): angular.IPromise<unknown>;
  /** Lets the user browse the files of a field, starting with the given or the first file. */
  openPreviewForElement(
    parameters: { file?: FileRecord; entry: ListEntry; element: ListElement } & Pick<PreviewParameters, 'handleAnnotations'>,
  ): angular.IPromise<unknown>;

  onFilesPasted(callback: (files: File[]) => void): Unsubscribe;
  /** Returns true if the pasted data contains files, which are handled separately. */
  shouldPastedTextBeIgnored(clipboardData: DataTransfer): boolean;
  /** Returns true if the files are only images of text that was copied from an office application. */
  shouldPastedFilesBeIgnored(clipboardData: DataTransfer): boolean;
}

export interface ZipEntry {
  /** The path in the archive. */
  name: string;
  /** The compressed size in bytes. */
  size: number;
  originalSize: number;
}

export interface ZipFolder {
  [name: string]: Uint8Array | ZipFolder;
}

type UnzipParameters = { file: Blob; filter: (entry: ZipEntry) => boolean };

export interface TavrinZipService {
  /** Returns the contents by path. */
  unzip(parameters: UnzipParameters & { parseAsBlob: true }): Promise<Record<string, Blob>>;
  unzip(parameters: UnzipParameters & { parseAsBlob?: false }): Promise<Record<string, string>>;
  zipMultiple(parameters: { filesByName: Readonly<Record<string, Blob>> }): Promise<Blob>;
  /** Creates a ZIP archive in a worker. The byte arrays are transferred to the worker, and empty afterwards. */
  zipAsync(folder: ZipFolder): Promise<Blob>;
}

declare module '../../framework/injectables' {
  interface Injectables {
    TavrinFileService: TavrinFileService;
    TavrinZipService: TavrinZipService;

    // In the lazy module "tavrin.filePreviewDialog".
    /** Always resolves, to the reason for closing. `filename` replaces the file names in the title. */
    TavrinUiFilePreviewDialog: (parameters: Partial<PreviewParameters> & { filename?: string }) => DialogHandle<string | undefined>;
    TavrinUiBlobPreviewDialog: (parameters: { blob: Blob; blobName: string }) => DialogHandle;
  }
}
