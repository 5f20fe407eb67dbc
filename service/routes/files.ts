import { randomInt } from 'node:crypto';
import { orderBy } from 'lodash-es';
import { CODES, type FileRecord, type List, type ListElement } from '../../src/shared/records';
import { isSafeLink } from '../../src/shared/urls';
import { entryValueKey } from '../../src/shared/utils/entries/entryValue';
import { isFoundBy } from '../../src/shared/utils/foldText';
import { demand, type Grant, grantOf } from '../access/rights';
import { lists } from '../db/tables';
import { changeEntry, isFile } from '../entries/changes';
import { addFileWhereMoved } from '../entries/movedEntries';
import { findReachable, toEntry } from '../entries/responses';
import type { StoredEntry } from '../entries/store';
import { isFoundAtHome, mayReadFile, sendFile } from '../files/downloads';
import { filesOfList, findFilesField, forgetFile, refreshHolders } from '../files/entryFiles';
import { copyFile, deleteFile, files, type StoredFile, storeFile, toFileRecord } from '../files/files';
import { caller } from '../http/caller';
import { describedFailure, failure, found } from '../http/errors';
import { limitTries } from '../http/limits';
import {
  amount,
  boolean,
  type Check,
  fields,
  filledText,
  integer,
  listOf,
  number,
  oneOf,
  optional,
  orNull,
  text,
} from '../http/parameters';
import { syncEntries, syncFiles } from '../http/pushes';
import { Reply } from '../http/replies';
import { route, type Upload } from '../http/route';

function findFile(allId: string): StoredFile {
  const file = found(files.find(allId));
  if (!mayReadFile(file)) throw failure('NOT_FOUND');
  return file;
}

/** Finds a file that the caller wants to change or delete. */
function findFileAtHome(allId: string): StoredFile {
  const file = found(files.find(allId));
  if (!isFoundAtHome(file)) throw failure('NOT_FOUND');
  return file;
}

const MEGABYTE = 1024 * 1024;
const MAXIMAL_MEGABYTES_OF_VISITORS = 25;
/** In an hour, for a list and an IP address, which a whole venue may share. */
const MAXIMAL_FILES_OF_VISITORS = 1000;
const MAXIMAL_BYTES_OF_VISITORS = 2500 * MEGABYTE;

/** Limits uploads from visitors, who fill in forms without an account. */
function admitted(upload: Upload, list: List): Upload {
  if (caller().user) return upload;
  const source = `list ${list.id} from ${caller().ip}`;
  limitTries(`files for ${source}`, MAXIMAL_FILES_OF_VISITORS, 60);
  limitTries(`bytes for ${source}`, MAXIMAL_BYTES_OF_VISITORS, 60, undefined, upload.bytes.length);
  if (upload.bytes.length > MAXIMAL_MEGABYTES_OF_VISITORS * MEGABYTE)
    throw describedFailure('BAD_REQUEST', 'ERRORS.TOO_BIG', { size: MAXIMAL_MEGABYTES_OF_VISITORS });
  return upload;
}

/** Visitors cannot read their upload, so they get a claim id instead of its id, and use that in the form or comment. */
function toUploadRecord(file: StoredFile): FileRecord {
  if (mayReadFile(file)) return toFileRecord(file);
  const claimId = randomInt(2 ** 47, 2 ** 48);
  return { ...toFileRecord(files.update(file.id, { claimId })), id: claimId };
}

const link = fields({
  fileUrl: filledText,
  fileName: text,
  size: optional(orNull(number)),
  mimetype: optional(orNull(text)),
  provider: oneOf(...Object.values(CODES.fileProviders)),
});

function storeLink(list: List, elementId: number, { fileUrl, size = null, mimetype, ...given }: ReturnType<typeof link>): StoredFile {
  if (!isSafeLink(fileUrl)) throw failure('API_VALIDATION_FAILED', '"fileUrl" must be a web address.');
  return files.insert({
    ...given,
    size,
    listId: list.id,
    workspaceId: null,
    elementId,
    userId: caller().user?.id ?? null,
    audience: 'owner',
    mimetype: mimetype ?? 'application/octet-stream',
    isImage: mimetype?.startsWith('image/') ?? false,
    link: fileUrl,
    metadata: {},
    contentId: null,
  });
}

/** Visitors cannot read a new file before its entry has it, so these ids are not checked. */
function setFiles(
  list: List,
  grant: Grant,
  entry: StoredEntry,
  element: ListElement,
  change: (ids: readonly number[]) => number[],
  isOneOfMany = false,
) {
  const key = entryValueKey(element, 'files');
  return toEntry(changeEntry(list, grant, entry, { [key]: change(entry[key] ?? []) }, { isOneOfMany, keeps: isFile }));
}

const fileOrder = oneOf('created_at', 'fileName', 'size', 'type', 'userDisplayName', 'listId', 'workspaceId');
const order = listOf(fields({ column: fileOrder, direction: optional(oneOf('asc', 'desc', 'ASC', 'DESC')) }));
const columns: Record<ReturnType<typeof fileOrder>, (file: FileRecord) => unknown> = {
  created_at: (file) => file.created_at,
  fileName: (file) => file.fileName.toLowerCase(),
  size: (file) => file.size ?? 0,
  type: (file) => file.mimetype,
  userDisplayName: (file) => file.userDisplayName.toLowerCase(),
  listId: (file) => file.listId,
  workspaceId: (file) => (file.listId ? lists.get(file.listId) : file)?.workspaceId,
};

/** The placeholder image for videos: the server does not extract frames. */
const film = `<svg xmlns="http://www.w3.org/2000/svg" width="200" height="200" viewBox="0 0 24 24"><path fill="#8a8f98" d="M0 0h24v24H0z"/><path fill="#fff" d="m9.5 7.5 7 4.5-7 4.5z"/></svg>`;

const size: Check<number> = number;
const scaled = { w: optional(size), h: optional(size), format: optional(text) };

export default [
  route('GET /api/v1/files/:fileAllId', 'public', {
    cookie: true,
    query: { dl: optional(boolean) },
    handle: ({ params, query }) => sendFile(findFile(params.fileAllId), { asDownload: query.dl }),
  }),
  // return the original, since the client scales images itself
  route('GET /api/v1/files/:fileAllId/convert', 'public', {
    cookie: true,
    query: scaled,
    handle: ({ params }) => sendFile(findFile(params.fileAllId)),
  }),
  route('GET /api/v1/files/:fileAllId/thumbnail', 'public', {
    cookie: true,
    handle({ params }) {
      const file = findFile(params.fileAllId);
      return file.mimetype.startsWith('video/') ? new Reply(film, { 'content-type': 'image/svg+xml' }) : sendFile(file);
    },
  }),
  route('GET /api/v1/files/:fileAllId/model', 'public', { handle: ({ params }) => toFileRecord(findFile(params.fileAllId)) }),
  route('POST /api/v1/files', 'user', {
    // files of operators are used in texts and images that everybody sees
    handle: ({ user, file }) => [toFileRecord(storeFile(file, { audience: user.isSuperAdmin ? 'everybody' : 'owner' }))],
  }),
  route('DELETE /api/v1/files/:fileAllId', 'user', {
    handle({ user, params }) {
      const file = findFileAtHome(params.fileAllId);
      if (file.userId !== user.id) {
        if (!file.listId) throw failure('FORBIDDEN');
        demand('deprecateListFiles', 'list', file.listId);
      }
      forgetFile(file);
      deleteFile(file.id);
      if (file.listId) syncFiles(file.listId);
    },
  }),

  // Texts go on naming the list for which a file was uploaded, wherever it belongs now. So only the file itself counts.
  route('GET /api/v1/lists/:listAllId/files/:fileAllId', 'public', {
    cookie: true,
    query: { dl: optional(boolean) },
    handle: ({ params, query }) => sendFile(findFile(params.fileAllId), { asDownload: query.dl }),
  }),
  route('GET /api/v1/lists/:listAllId/files/:fileAllId/convert', 'public', {
    cookie: true,
    query: scaled,
    handle: ({ params }) => sendFile(findFile(params.fileAllId)),
  }),
  route('GET /api/v1/lists/:listAllId/files/:fileAllId/model', 'public', {
    handle: ({ params }) => toFileRecord(findFile(params.fileAllId)),
  }),
  route('POST /api/v1/lists/:listAllId/files', 'list: createListFiles', {
    query: { isForComment: optional(boolean) },
    handle({ list, file, query }) {
      syncFiles(list.id);
      return toUploadRecord(storeFile(admitted(file, list), { listId: list.id, isAttached: query.isForComment }));
    },
  }),
  route('POST /api/v1/workspaces/:workspaceAllId/files', 'workspace: createWorkspaceActivities', {
    handle: ({ workspace, file }) => toFileRecord(storeFile(file, { workspaceId: workspace.id })),
  }),

  route('POST /api/v1/lists/:listAllId/elements/:elementAllId/files', 'list: createListFiles', {
    handle: ({ list, grant, params, file }) => [
      toUploadRecord(storeFile(admitted(file, list), { listId: list.id, elementId: findFilesField(list, grant, params.elementAllId).id })),
    ],
  }),
  route('POST /api/v1/lists/:listAllId/elements/:elementAllId/fileLinks', 'list: createListFiles', {
    body: { files: listOf(link) },
    handle({ list, grant, params, body }) {
      const { id } = findFilesField(list, grant, params.elementAllId);
      return body.files.map((given) => toUploadRecord(storeLink(list, id, given)));
    },
  }),
  route('POST /api/v1/lists/:listAllId/elements/:elementAllId/files/:fileAllId', 'list: updateListFiles', {
    body: { updateParams: fields({ fileName: filledText }) },
    handle({ list, params, body }) {
      const file = findFileAtHome(params.fileAllId);
      if (file.listId !== list.id) throw failure('NOT_FOUND');
      refreshHolders(files.update(file.id, body.updateParams));
      syncEntries(list.id);
      syncFiles(list.id);
    },
  }),
  route('POST /api/v1/lists/:listAllId/elements/:elementAllId/entries/:entryAllId/files', 'list: updateListEntries', {
    handle({ list, grant, params, file }) {
      const [element, entry] = [findFilesField(list, grant, params.elementAllId), findReachable(list, grant, params.entryAllId)];
      const stored = storeFile(admitted(file, list), { listId: list.id, elementId: element.id });
      const changedIn = addFileWhereMoved(entry, element, stored);
      return { ...setFiles(list, grant, entry, element, (ids) => [...ids, stored.id], Boolean(changedIn)), changedIn };
    },
  }),
  route('POST /api/v1/lists/:listAllId/entries/:entryAllId/elements/:elementAllId/files/copy', 'list: updateListEntries', {
    body: { fileIds: listOf(integer) },
    handle({ list, grant, params, body }) {
      const [element, entry] = [findFilesField(list, grant, params.elementAllId), findReachable(list, grant, params.entryAllId)];
      const copies = body.fileIds.map((fileId) => {
        const file = files.get(fileId);
        if (!file || !mayReadFile(file)) throw failure('MISSING_PERMISSIONS', 'A file cannot be read.');
        return copyFile(file, { listId: list.id, elementId: element.id, userId: caller().user?.id ?? null }).id;
      });
      return setFiles(list, grant, entry, element, (ids) => [...ids, ...copies]);
    },
  }),
  route('DELETE /api/v1/lists/:listAllId/listentries/:entryAllId/elements/:elementAllId/files/:fileAllId', 'list: updateListEntries', {
    handle({ list, grant, params }) {
      const [element, entry] = [findFilesField(list, grant, params.elementAllId), findReachable(list, grant, params.entryAllId)];
      // an entry may refer to a deleted file
      const id = files.find(params.fileAllId)?.id ?? Number(params.fileAllId);
      setFiles(list, grant, entry, element, (ids) => ids.filter((other) => other !== id));
    },
  }),

  // public, since visitors of a published list read its files here too
  route('POST /api/v1/users/me/files', 'public', {
    body: {
      listIds: listOf(integer),
      limit: optional(amount),
      skip: optional(amount),
      orderBy: optional(orNull(order)),
      searchQuery: optional(orNull(text)),
    },
    handle({ body: { listIds, limit = 1000, skip = 0, orderBy: wanted, searchQuery } }) {
      const readable = lists
        .where({ id: listIds, deprecated_at: null })
        .filter(({ id }) => grantOf(caller().holder, 'list', id)?.permissions.includes('getListFiles'));
      const matching = readable.flatMap(filesOfList).filter(({ fileName }) => isFoundBy(searchQuery?.trim(), fileName));
      const terms = [...(wanted?.length ? wanted : [{ column: 'created_at', direction: 'desc' } as const])];
      const sorted = orderBy(
        matching,
        [...terms.map(({ column }) => columns[column]), 'id'],
        [...terms.map(({ direction = 'asc' }) => direction.toLowerCase() as 'asc'), 'asc'],
      );
      return { files: sorted.slice(skip, skip + limit), total: sorted.length };
    },
  }),
];
