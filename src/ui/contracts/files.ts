/** Selecting and uploading files, and loading images. */

import type { FileRecord, ListEntry } from '../../shared/records';

/** A file on another server, selected with a cloud picker or entered as a link. */
export interface FileLink {
  fileUrl: string;
  fileName: string;
  size: number | null;
  mimetype?: string;
  provider: string;
}
export type ChosenFile = File | FileLink;

interface UploadOptions {
  showToast?: boolean;
  dependentOnTransactionId?: string;
  waitForServerResponse?: boolean;
}

export interface EntryUploadOptions extends UploadOptions {
  listId: number;
  elementUUID: string;
  entryUUID: string;
  files: readonly ChosenFile[];
  /** True by default, which means that the caller handles errors. */
  manualErrorHandling?: boolean;
  /** True by default. Files of a new entry are undone with the entry. */
  addToUndoStack?: boolean;
}

export interface TavrinFileUploadService {
  /** Resolves with the stored file's record. The caller reports a failure. */
  uploadUserFile(options: UploadOptions & { file: File }): angular.IPromise<FileRecord>;
  /** Resolves with the records of the new files. */
  uploadFilesForEntry(options: EntryUploadOptions & { returnUploadedFiles: true }): angular.IPromise<FileRecord[]>;
  /** Resolves with the updated entry, or with nothing if there were no files. */
  uploadFilesForEntry(options: EntryUploadOptions): angular.IPromise<ListEntry | undefined>;
}

/** All methods reject when the user cancels. */
export interface ThirdPartyFileProviderService {
  selectDropboxFiles(): angular.IPromise<FileLink[]>;
  selectGoogleDriveFiles(): angular.IPromise<FileLink[]>;
  selectBoxFiles(): angular.IPromise<FileLink[]>;
  /** Resolves with an empty array if nothing was entered. */
  selectLinkFiles(): angular.IPromise<FileLink[]>;
}

/** Loads images with the client's own requests, at most ten at a time. */
export interface TavrinUiSrcPool {
  /** Resolves with a URL that an image can show. Higher priorities load first. */
  load(options: { src: string; cacheResult?: boolean; priority?: number }): angular.IPromise<string>;
  /** Cancels all pending requests for this source that have not started yet. */
  cancel(options: { src: string }): void;
  /**
   * Loads an image that is displayed. All callers with the same source share one request, which is cancelled when none of them needs
   * it any more.
   */
  wait(options: { src: string; cacheResult?: boolean; priority?: number }): { promise: angular.IPromise<string>; withdraw(): void };
}

declare module '../../framework/injectables' {
  interface Injectables {
    TavrinFileUploadService: TavrinFileUploadService;
    ThirdPartyFileProviderService: ThirdPartyFileProviderService;
    TavrinUiSrcPool: TavrinUiSrcPool;
  }
}
