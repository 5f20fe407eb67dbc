import { CODES } from '../../src/shared/records';
import { demand } from '../access/rights';
import { lists, type StoredUser } from '../db/tables';
import {
  backgrounds,
  catalogue,
  maySeeBackground,
  type StoredBackground,
  seedBackgrounds,
  toBackground,
  withdrawBackground,
} from '../files/backgrounds';
import { mayReadFile } from '../files/downloads';
import { copyFile, files } from '../files/files';
import { caller } from '../http/caller';
import { describedFailure, failure, found } from '../http/errors';
import { integer, oneOf, optional, orNull, text } from '../http/parameters';
import { pushList } from '../http/pushes';
import { route } from '../http/route';

export const seed = seedBackgrounds;

const look = {
  style: optional(oneOf(...Object.values(CODES.backgroundStyles))),
  theme: optional(oneOf(...Object.values(CODES.backgroundThemes))),
  colorHex: optional(orNull(text)),
};
type Look = Partial<Pick<StoredBackground, 'style' | 'theme' | 'colorHex'>>;

/** Finds a background that the caller may change: their own image, or one of a list that they may change. */
function ownBackground(id: string) {
  const background = found(backgrounds.find(id));
  if (background.listId) demand('updateList', 'list', background.listId);
  else if (!background.userId) throw failure('MISSING_PERMISSIONS');
  else if (background.userId !== caller().user?.id) throw failure('NOT_FOUND');
  return background;
}

function createBackground(
  fileId: string,
  { style = 'cover', theme = 'lightTransparent', colorHex = null }: Look,
  owner: { userId?: number; listId?: number },
) {
  const file = found(files.find(fileId));
  if (!mayReadFile(file)) throw failure('NOT_FOUND');
  if (!file.isImage) throw describedFailure('FILETYPE_NOT_SUPPORTED', 'ERRORS.FILE_TYPE_NOT_SUPPORTED');
  // everybody who sees the list loads the image, but the file may belong to somebody else: use a copy
  const picture = owner.listId ? copyFile(file, { listId: owner.listId, userId: caller().user?.id ?? null }) : file;
  const type = owner.listId ? 'listImage' : 'userImage';
  const given = { type, style, theme, colorHex, fileId: picture.shortId, previewFileShortId: null } as const;
  return toBackground(backgrounds.insert({ ...given, resourceTags: [], userId: null, listId: null, ...owner }));
}

const withOwn = (own: { userId: number } | { listId: number }) => [...catalogue(), ...backgrounds.where(own)].map(toBackground);

export default [
  route('GET /api/v1/backgrounds', 'public', { handle: () => catalogue().map(toBackground) }),
  route('GET /api/v1/backgrounds/users/me', 'user', { handle: ({ user }) => withOwn({ userId: user.id }) }),
  route('GET /api/v1/backgrounds/lists/:listAllId', 'list: getList', { handle: ({ list }) => withOwn({ listId: list.id }) }),

  route('GET /api/v1/backgrounds/:backgroundId', 'public', {
    handle({ params }) {
      const background = found(backgrounds.find(params.backgroundId));
      if (!maySeeBackground(background)) throw failure('NOT_FOUND');
      return toBackground(background);
    },
  }),

  route('POST /api/v1/backgrounds/users/:userId', 'user', {
    body: { fileId: text, ...look },
    handle({ user, params, body: { fileId, ...given } }) {
      if (!isOneself(params.userId, user)) throw failure('MISSING_PERMISSIONS');
      return createBackground(fileId, given, { userId: user.id });
    },
  }),

  route('POST /api/v1/backgrounds/lists/:listAllId', 'list: updateList', {
    body: { fileId: text, ...look },
    handle: ({ list, body: { fileId, ...given } }) => createBackground(fileId, given, { listId: list.id }),
  }),

  route('PUT /api/v1/backgrounds/:backgroundId', 'user', {
    body: look,
    handle({ params, body }) {
      const background = backgrounds.update(ownBackground(params.backgroundId).id, body);
      if (background.listId) pushList('update', found(lists.get(background.listId)));
      return toBackground(background);
    },
  }),

  route('DELETE /api/v1/backgrounds/:backgroundId', 'user', {
    handle({ params }) {
      withdrawBackground(ownBackground(params.backgroundId));
    },
  }),
];

const isOneself = (id: string, user: StoredUser) => id === 'me' || integer(id, 'userId') === user.id;
