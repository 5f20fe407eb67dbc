import type { FileRecord, List } from '../../src/shared/records';
import { grantOf, may } from '../access/rights';
import { contents, table } from '../db/database';
import { lists, users } from '../db/tables';
import { caller } from '../http/caller';
import { failure, found } from '../http/errors';
import { Reply } from '../http/replies';
import type { Upload } from '../http/route';
import { backgrounds } from './backgrounds';
import { isFileShown } from './entryFiles';
import { readImageSize } from './imageSize';

export interface StoredFile extends Omit<FileRecord, 'fileUrl' | 'userDisplayName'> {
  /** Null: a link. */
  contentId: number | null;
  /** Address of a link. */
  link: string | null;
  /** Who brought it; null: the service itself. */
  userId: number | null;
  /** Who may read a file that belongs to no list or workspace. */
  audience: 'everybody' | 'users' | 'owner';
}

export const files = table<StoredFile>('files', { columns: ['uuid', 'shortId', 'listId', 'workspaceId', 'elementId', 'userId'] });

type Place = Partial<Pick<StoredFile, 'listId' | 'workspaceId' | 'elementId' | 'audience' | 'userId'>>;

/** Stores an uploaded file. The name that was sent stays a name: the bytes lie under an id. */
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

/** Stores a picture, and refuses what is none. */
export function storeImage(upload: Upload, place: Place = {}) {
  if (!readImageSize(upload.bytes)) throw failure('FILETYPE_NOT_SUPPORTED');
  return storeFile(upload, place);
}

/** The same file in another place, with bytes of its own: it stays when the first one goes. */
export function copyFile({ id: _, uuid: __, shortId: ___, ...file }: StoredFile, place: Place): StoredFile {
  const bytes = file.contentId && contents.read(file.contentId);
  return files.insert({
    ...file,
    listId: null,
    workspaceId: null,
    elementId: null,
    ...place,
    contentId: bytes ? contents.store(bytes) : null,
  });
}

/** Deletes a file with its bytes; one that is gone already counts as deleted. */
export function deleteFile(id: number | null | undefined): void {
  const file = files.get(id);
  if (!file) return;
  files.remove(file.id);
  if (file.contentId) contents.remove(file.contentId);
}

export const fileAddress = (file: Pick<StoredFile, 'shortId'>) => `/api/v1/files/${file.shortId}`;

/** A file as it travels. */
export function toFileRecord({ contentId: _, audience: __, link, userId, ...file }: StoredFile): FileRecord {
  const owner = users.get(userId);
  return { ...file, fileUrl: link ?? fileAddress(file), userDisplayName: owner?.fullname || owner?.username || '' };
}

/** What a list shows of itself, also to those who only fill it. */
const isPictureOf = ({ imageId, coverImageId, backgroundId }: List, { id, shortId }: StoredFile) =>
  id === imageId || id === coverImageId || (backgroundId !== null && backgrounds.get(backgroundId)?.fileId === shortId);

export function mayReadFile(file: StoredFile) {
  const { holder, user } = caller();
  if (file.audience === 'everybody') return true;
  const isOwn = user !== null && file.userId === user.id;
  if (file.listId) {
    // what somebody brought into a list stays there when they leave
    const grant = grantOf(holder, 'list', file.listId);
    if (grant && isPictureOf(found(lists.get(file.listId)), file)) return true;
    return grant !== null && (isOwn || grant.permissions.includes('getListFiles')) && isFileShown(file, grant, isOwn);
  }
  if (file.workspaceId) return may(holder, 'getWorkspace', 'workspace', file.workspaceId);
  return isOwn || (file.audience === 'users' && user !== null);
}

/** The bytes of a file. Whatever it is, nothing in it can run at this address. */
export function sendFile(file: StoredFile, { asDownload = false } = {}) {
  const bytes = file.contentId && contents.read(file.contentId);
  if (!bytes || !mayReadFile(file)) throw failure('NOT_FOUND');
  return new Reply(bytes, {
    'content-type': file.mimetype,
    'content-disposition': `${asDownload ? 'attachment' : 'inline'}; filename*=UTF-8''${encodeName(file.fileName)}`,
    'x-content-type-options': 'nosniff',
    'content-security-policy': "sandbox; default-src 'none'; style-src 'unsafe-inline'",
    'cache-control': 'private, max-age=31536000, immutable',
  });
}

const encodeName = (name: string) =>
  encodeURIComponent(name.replace(/\p{Surrogate}/gu, '')).replace(/['()*]/g, (character) => `%${character.charCodeAt(0).toString(16)}`);
