import type { List, Workspace } from '../../src/shared/records';
import { grantOf, may } from '../access/rights';
import { contents } from '../db/database';
import { lists, workspaces } from '../db/tables';
import { caller } from '../http/caller';
import { failure, found } from '../http/errors';
import { Reply } from '../http/replies';
import { backgrounds } from './backgrounds';
import { isFileShown, isInText } from './entryFiles';
import { filePlaces, type StoredFile } from './files';

/** Images of the list itself. People who may only fill in its form see them too. */
export const isPictureOf = ({ imageId, coverImageId, backgroundId }: List, { id, shortId }: StoredFile) =>
  id === imageId || id === coverImageId || (backgroundId !== null && backgrounds.get(backgroundId)?.fileId === shortId);

/** Images of the workspace itself. Guests of a single list see them too, but not the files of comments. */
const isPictureOfWorkspace = ({ imageId, coverImageId }: Omit<Workspace, 'lists'>, { id }: StoredFile) =>
  id === imageId || id === coverImageId;

/** Whether the caller finds a file where it belongs. Only then may they change or delete it: anybody can write its address into a text. */
export function isFoundAtHome(file: StoredFile): boolean {
  const { holder, user } = caller();
  if (file.audience === 'everybody') return true;
  const isOwn = user !== null && file.userId === user.id;
  if (file.listId) {
    // files that somebody has added to a list stay there when they leave
    const grant = grantOf(holder, 'list', file.listId);
    if (!grant) return false;
    if (isPictureOf(found(lists.get(file.listId)), file)) return true;
    return (isOwn || grant.permissions.includes('getListFiles')) && isFileShown(file, grant, isOwn);
  }
  if (file.workspaceId) {
    const right = isPictureOfWorkspace(found(workspaces.get(file.workspaceId)), file) ? 'getWorkspace' : 'getWorkspaceActivities';
    return may(holder, right, 'workspace', file.workspaceId);
  }
  return isOwn || (file.audience === 'users' && user !== null);
}

/** Whether the caller may read a file in a list or workspace, also if only a text shows it there. */
function mayReadAtHome(file: StoredFile): boolean {
  const grant = file.listId ? grantOf(caller().holder, 'list', file.listId) : null;
  return isFoundAtHome(file) || (grant !== null && isInText(file, grant));
}

/** Whether the caller may read a file, where it belongs or in another place with a text that shows it. */
export const mayReadFile = (file: StoredFile): boolean =>
  mayReadAtHome(file) ||
  filePlaces
    .where({ fileId: file.id })
    .some(({ listId, workspaceId }) => mayReadAtHome({ ...file, listId, workspaceId, elementId: null, isAttached: true }));

/** Scripts and style sheets from this server would pass the client's content security policy, so they are sent as plain text. */
const isCode = (mimetype: string) => /script|css/i.test(mimetype);

/** Returns the bytes of a file, with headers that keep any script in it from running. */
export function sendFile(file: StoredFile, { asDownload = false } = {}) {
  const bytes = file.contentId && contents.read(file.contentId);
  if (!bytes || !mayReadFile(file)) throw failure('NOT_FOUND');
  return new Reply(bytes, {
    'content-type': isCode(file.mimetype) ? 'text/plain' : file.mimetype,
    'content-disposition': `${asDownload ? 'attachment' : 'inline'}; filename*=UTF-8''${encodeName(file.fileName)}`,
    'x-content-type-options': 'nosniff',
    'content-security-policy': "sandbox; default-src 'none'; style-src 'unsafe-inline'",
    'cache-control': 'private, max-age=31536000, immutable',
  });
}

const encodeName = (name: string) =>
  encodeURIComponent(name.replace(/\p{Surrogate}/gu, '')).replace(/['()*]/g, (character) => `%${character.charCodeAt(0).toString(16)}`);
