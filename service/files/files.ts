import type { FileRecord } from '../../src/shared/records';
import { contents, table } from '../db/database';
import { users } from '../db/tables';
import { caller } from '../http/caller';
import { describedFailure } from '../http/errors';
import type { Upload } from '../http/route';
import { readImageSize } from './imageSize';

export interface StoredFile extends Omit<FileRecord, 'fileUrl' | 'userDisplayName'> {
  /** Null for a link. */
  contentId: number | null;
  /** The URL of a link. */
  link: string | null;
  /** The user who uploaded the file; null if the server created it. */
  userId: number | null;
  /** The people who may read a file that belongs to no list or workspace. */
  audience: 'everybody' | 'users' | 'owner';
  /** A random id by which a visitor, who has no session, refers to their own upload. Real ids can be guessed. */
  claimId?: number | null;
  /** A file of a list without a field: it belongs to what shows it, such as a comment, and not to the list itself. */
  isAttached?: boolean;
}

export const files = table<StoredFile>('files', {
  columns: ['uuid', 'shortId', 'listId', 'workspaceId', 'elementId', 'userId', 'claimId'],
});

export type HomeOfFile = Pick<StoredFile, 'listId' | 'workspaceId'>;

/** The other lists and workspaces with texts that show a file. */
export const filePlaces = table<HomeOfFile & { id: number; fileId: number }>('filePlaces', {
  columns: ['fileId', 'listId', 'workspaceId'],
});

type Place = Partial<Pick<StoredFile, 'listId' | 'workspaceId' | 'elementId' | 'isAttached' | 'audience' | 'userId'>>;

/** Stores an uploaded file. The bytes are stored under an id, so the given file name is never used as a path. */
export function storeFile({ uuid, name, type, bytes }: Upload, place: Place = {}): StoredFile {
  const size = readImageSize(bytes);
  return files.insert({
    listId: null,
    workspaceId: null,
    elementId: null,
    userId: caller().user?.id ?? null,
    audience: 'owner',
    ...place,
    ...(uuid ? { uuid } : {}),
    fileName: name,
    mimetype: type || 'application/octet-stream',
    isImage: size !== null,
    size: bytes.length,
    provider: null,
    link: null,
    metadata: size ?? {},
    contentId: contents.store(bytes),
  });
}

/** Stores an image. Throws if the upload is not one. */
export function storeImage(upload: Upload, place: Place = {}) {
  if (!readImageSize(upload.bytes)) throw describedFailure('FILETYPE_NOT_SUPPORTED', 'ERRORS.FILE_TYPE_NOT_SUPPORTED');
  return storeFile(upload, place);
}

/** Copies a file with its bytes, so that the copy stays when the original is deleted. What was in a field never becomes a file of the list itself. */
export function copyFile({ id: _, uuid: __, shortId: ___, ...file }: StoredFile, place: Place): StoredFile {
  const bytes = file.contentId && contents.read(file.contentId);
  return files.insert({
    ...file,
    claimId: null,
    listId: null,
    workspaceId: null,
    elementId: null,
    isAttached: !place.elementId && (file.isAttached || Boolean(file.elementId)),
    ...place,
    contentId: bytes ? contents.store(bytes) : null,
  });
}

/** Deletes a file with its bytes. Does nothing if it is already gone. */
export function deleteFile(id: number | null | undefined): void {
  const file = files.get(id);
  if (!file) return;
  files.remove(file.id);
  for (const place of filePlaces.where({ fileId: file.id })) filePlaces.remove(place.id);
  if (file.contentId) contents.remove(file.contentId);
}

export const urlOfFile = (file: Pick<StoredFile, 'shortId'>) => `/api/v1/files/${file.shortId}`;

/** Converts a stored file to the record that clients get. */
export function toFileRecord({
  contentId: _,
  audience: __,
  claimId: ___,
  isAttached: ____,
  link,
  userId,
  ...file
}: StoredFile): FileRecord {
  const owner = users.get(userId);
  return { ...file, fileUrl: link ?? urlOfFile(file), userDisplayName: owner?.fullname || owner?.username || '' };
}
