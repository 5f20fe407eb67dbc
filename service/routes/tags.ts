import { isMatch } from 'lodash-es';
import type { UserTag } from '../../src/shared/records';
import { now } from '../db/database';
import { bySortOrder } from '../db/sortOrder';
import { lists, type StoredUser, userTags } from '../db/tables';
import { findReachable } from '../entries/responses';
import { findEntry } from '../entries/store';
import { assignTags } from '../entries/tagging';
import { tagAssignments } from '../entries/tags';
import { failure, found } from '../http/errors';
import { boolean, fields, filledText, integer, listOf, optional, orNull, text, uuid } from '../http/parameters';
import { pushToUser } from '../http/pushes';
import { route } from '../http/route';

const toTag = ({ userId: _, ...tag }: UserTag & { userId: number }): UserTag => tag;

const tagsOf = (userId: number) =>
  userTags
    .where({ userId })
    .filter((tag) => !tag.deprecated_at)
    .sort(bySortOrder);

/** Finds one of the caller's own tags. */
function ownTag(user: StoredUser, allId: string | number, { orDeleted = false } = {}) {
  const tag = found(userTags.find(allId));
  if (tag.userId !== user.id || (tag.deprecated_at && !orDeleted)) throw failure('NOT_FOUND');
  return tag;
}

const givenTag = fields({
  id: optional(orNull(integer)),
  uuid: optional(uuid),
  name: filledText,
  colorHex: text,
  isPrimary: optional(boolean),
  deprecated_at: optional(orNull(text)),
});

type GivenTag = ReturnType<typeof givenTag>;

/**
 * Keeps names, colours and deletions that have come from another browser since the `former` tags. A tag that was deleted there and edited
 * here is restored.
 */
function replaceTags(user: StoredUser, given: readonly GivenTag[], formerTags: readonly GivenTag[]): UserTag[] {
  let sortOrder = 0;
  for (const { id, uuid, name, colorHex, deprecated_at } of given) {
    const known = id ? ownTag(user, id, { orDeleted: true }) : undefined;
    const former = known && formerTags.find((tag) => tag.id === id);
    if (known?.isPrimary && deprecated_at) throw failure('NOT_ELIGIBLE', 'The primary tag stays.');
    const isEdited = name !== former?.name || colorHex !== former.colorHex;
    if (known?.deprecated_at && (deprecated_at || !isEdited)) continue;
    if (deprecated_at) {
      if (known) pushToUser(user.id, 'tags', 'update', toTag(userTags.update(known.id, { deprecated_at: now() })));
      continue;
    }
    const values = {
      name: known && name === former?.name ? known.name : name,
      colorHex: known && colorHex === former?.colorHex ? known.colorHex : colorHex,
      sortOrder: ++sortOrder,
    };
    if (!known) {
      pushToUser(
        user.id,
        'tags',
        'create',
        toTag(userTags.insert({ ...values, ...(uuid ? { uuid } : {}), userId: user.id, isPrimary: false })),
      );
    } else if (!isMatch(known, { ...values, deprecated_at: null })) {
      pushToUser(user.id, 'tags', 'update', toTag(userTags.update(known.id, { ...values, deprecated_at: null })));
    }
  }
  return tagsOf(user.id).map(toTag);
}

export default [
  route('GET /api/v1/users/me/tags-and-assignments', 'user', {
    handle: ({ user }) => ({ tags: tagsOf(user.id).map(toTag), tagAssignments: tagAssignments.where({ userId: user.id }) }),
  }),
  route('POST /api/v1/users/me/tags', 'user', {
    body: { uuid: optional(uuid), name: filledText, colorHex: text },
    handle({ user, body }) {
      const sortOrder = Math.max(0, ...tagsOf(user.id).map((tag) => tag.sortOrder)) + 1;
      const tag = toTag(userTags.insert({ ...body, userId: user.id, sortOrder, isPrimary: false }));
      pushToUser(user.id, 'tags', 'create', tag);
      return tag;
    },
  }),
  route('PUT /api/v1/users/me/tags', 'user', {
    body: { tags: listOf(givenTag) },
    handle: ({ user, body, formerValues }) =>
      replaceTags(user, body.tags, formerValues.tags ? listOf(givenTag)(formerValues.tags, 'formerValues.tags') : []),
  }),

  route('POST /api/v1/users/me/lists/:listAllId/entries/:entryAllId/tags/:tagAllId', 'list: getListEntries', {
    handle({ user, list, grant, params }) {
      if (!user) throw failure('UNAUTHENTICATED');
      const [entry, tag] = [findReachable(list, grant, params.entryAllId), ownTag(user, params.tagAllId)];
      return assignTags({ userId: user.id, listId: list.id, listEntryId: entry.id }, (tagIds) => [...new Set([...tagIds, tag.id])]);
    },
  }),
  route('DELETE /api/v1/users/me/lists/:listAllId/entries/:entryAllId/tags/:tagAllId', 'user', {
    handle({ user, params }) {
      const tag = ownTag(user, params.tagAllId);
      const { id: listId } = found(lists.find(params.listAllId));
      const { id } = findEntry(listId, params.entryAllId);
      // users who have lost access to the list can still remove their own tags
      const place = { userId: user.id, listId, listEntryId: id };
      found(tagAssignments.first(place));
      return assignTags(place, (tagIds) => tagIds.filter((tagId) => tagId !== tag.id));
    },
  }),
  route('DELETE /api/v1/users/me/lists/:listAllId/tags', 'user', {
    handle({ user, params }) {
      const held = tagAssignments.where({ userId: user.id, listId: found(lists.find(params.listAllId)).id });
      const cleared = held.map(({ id }) => tagAssignments.update(id, { tagIds: [] }));
      if (cleared.length) pushToUser(user.id, 'tagAssignments', 'update', cleared);
      return cleared;
    },
  }),
];
