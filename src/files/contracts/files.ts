import type { Unsubscribe } from '../../binding/contracts';
import type { FileRecord, ListElement, ListEntry } from '../../shared/records';
import type { DialogHandle } from '../../ui/contracts';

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

declare module '../../framework/injectables' {
  interface Injectables {
    TavrinFileService: TavrinFileService;
  }
}
