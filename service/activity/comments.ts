import { CODES, type Enrichment, type List, type NewComment, type Workspace } from '../../src/shared/records';
import { isSafeLink } from '../../src/shared/urls';
import { entryValueKey } from '../../src/shared/utils/entries/entryValue';
import { parseMentionUsernames } from '../../src/shared/utils/names';
import { userIdsOf } from '../access/accesses';
import { demand, demandAddress, type Grant, may } from '../access/rights';
import { now } from '../db/database';
import { lists, users } from '../db/tables';
import { makeEntry } from '../entries/changes';
import { visibleOf } from '../entries/responses';
import { findMoved, getEntry, type StoredEntry, writeEntry } from '../entries/store';
import { mayReadFile } from '../files/downloads';
import { copyFile, deleteFile, files } from '../files/files';
import { caller } from '../http/caller';
import { describedFailure, failure, found } from '../http/errors';
import { fields, integer, oneOf, optional, orNull, record, stamp, text, uuid } from '../http/parameters';
import { pushToUser, syncFiles, syncListActivities } from '../http/pushes';
import { elementsOf, isOfCategory } from '../lists/elements';
import { activities, addActivity, type StoredActivity, syncActivitiesOf } from './activities';
import { readable } from './activityResponses';
import { notifications } from './notificationStore';
import { notify } from './notifications';

const { activityTypes, activityCreatedIn, enrichmentTypes, notificationTypes } = CODES;

/** The list, entry or workspace that a comment belongs to. */
export interface Place {
  list?: List;
  entry?: StoredEntry;
  workspace?: Omit<Workspace, 'lists'>;
}

const placeOf = ({ list, entry, workspace }: Place) => {
  if (workspace) return { created_in: activityCreatedIn.WORKSPACE, workspaceId: workspace.id };
  const listId = list!.id;
  return entry
    ? { created_in: activityCreatedIn.LIST_ENTRY, listId, listEntryId: entry.id, entry: { uuid: entry.uuid, title: entry.displayString } }
    : { created_in: activityCreatedIn.LIST, listId };
};

const isHere = (activity: StoredActivity, { list, workspace }: Place) =>
  list ? activity.listId === list.id : activity.workspaceId === workspace!.id;

/* ----------------------------------------------------------------- attachments */

const attachment = fields({
  uuid: optional(uuid),
  type: oneOf(...Object.values(enrichmentTypes)),
  created_at: optional(orNull(stamp)),
  fileId: optional(orNull(integer)),
  data: optional(orNull(record)),
  listId: optional(orNull(integer)),
  listEntryUUID: optional(orNull(uuid)),
});

/** Validates an attachment for storage. The content that it shows is looked up when it is sent to a client. */
export function toAttachment(value: unknown, name: string): Enrichment {
  const { uuid = crypto.randomUUID(), type, created_at, fileId, data, listId, listEntryUUID } = attachment(value, name);
  const common = { uuid, type, created_at: created_at ?? now() };
  if (type === enrichmentTypes.FILE) {
    const known = files.get(fileId);
    const file = known && mayReadFile(known) ? known : fileId && files.first({ claimId: fileId, elementId: null });
    if (!file) throw failure('NOT_FOUND', 'The attached file is not there.');
    return { ...common, fileId: file.id };
  }
  if (type === enrichmentTypes.LINK) {
    const url = text(data?.url, 'url');
    if (!isSafeLink(url)) throw failure('API_VALIDATION_FAILED', '"url" must be a web address.');
    return { ...common, data: { url } };
  }
  if (!listId || !listEntryUUID) throw failure('MISSING_PARAMETERS', '"listEntryUUID" is missing.');
  return { ...common, listId, listEntryUUID };
}

/* --------------------------------------------------------------------- comments */

type Given = Partial<NewComment> & Pick<NewComment, 'message'>;

/**
 * The author may not know yet that the entry was moved to another list. If they may comment there, the comment is also made there, as if it
 * had come along.
 */
function commentWhereMoved({ entry }: Place, given: Given, parent?: StoredActivity): StoredActivity | undefined {
  const moved = entry && findMoved(entry.uuid);
  const list = lists.get(moved?.listId);
  const isOpen = moved && list && may(caller().holder, 'createListActivities', 'list', list.id) && visibleOf(list.id, [moved]).length > 0;
  if (!isOpen) return undefined;
  let answered = parent;
  while (answered?.movedTo) answered = activities.get(answered.movedTo);
  const parentUUID = answered?.listEntryId === moved.id ? answered.uuid : null;
  return makeComment({ list, entry: moved }, { ...given, enrichments: copyAttachments(given, { listId: list.id }), parentUUID });
}

export function makeComment(place: Place, { message, enrichments = [], parentUUID = null, ...given }: Given): StoredActivity {
  // a password opens a list to people without an account, and they may comment
  if (!caller().user && !caller().session) throw failure('UNAUTHENTICATED');
  const parent = parentUUID ? activities.first({ uuid: parentUUID }) : undefined;
  if (parentUUID && !(parent && isHere(parent, place))) throw failure('NOT_FOUND', 'The answered comment is not there.');
  const { uuid, created_at } = given;
  const moved = commentWhereMoved(place, { message, enrichments, created_at }, parent);
  const comment = addActivity({
    ...placeOf(place),
    ...(moved ? { movedTo: moved.id } : {}),
    ...(uuid ? { uuid } : {}),
    // the clock of the device may be fast
    ...(created_at && created_at < now() ? { created_at } : {}),
    type: activityTypes.COMMENT,
    message,
    enrichments,
    parentUUID,
  });
  if (place.entry) writeEntry(place.entry.id, { comment_count: found(getEntry(place.entry.id)).comment_count + 1 });
  return comment;
}

/** Finds a comment of that place that has not been removed. */
export function findComment(place: Place, allId: string): StoredActivity {
  const comment = found(readable(activities.find(allId)));
  if (!isHere(comment, place)) throw failure('NOT_FOUND');
  if (comment.type !== activityTypes.COMMENT || comment.deprecated_at) throw describedFailure('NOT_ELIGIBLE', 'ERRORS.COMMENT_DELETED');
  return comment;
}

function change(comment: StoredActivity, changes: Partial<StoredActivity>): StoredActivity {
  const changed = activities.update(comment.id, changes);
  syncActivitiesOf(changed);
  return changed;
}

const isAuthor = ({ userId }: StoredActivity) => userId !== null && userId === caller().user?.id;

const mayEmpty = (comment: StoredActivity, { permissions }: Grant) =>
  isAuthor(comment) || permissions.includes('assignRolesInList') || permissions.includes('assignRolesInWorkspace');

/** Throws unless the caller may write comments in the same place. */
const demandVoice = ({ listId, workspaceId }: StoredActivity): Grant =>
  listId ? demand('createListActivities', 'list', listId) : demand('createWorkspaceActivities', 'workspace', workspaceId!);

/** Deletes the files that were uploaded for a comment and that it no longer shows. Without a comment, they would belong to the list. */
function deleteAttachments({ listId, workspaceId, userId }: StoredActivity, dropped: readonly Enrichment[]): void {
  const attached = files
    .where({ id: dropped.flatMap(({ fileId }) => fileId ?? []) })
    .filter(
      (file) => !file.elementId && file.userId === userId && file.listId === (listId ?? null) && file.workspaceId === (workspaceId ?? null),
    );
  if (!attached.length) return;
  const others = activities.where({ ...(listId ? { listId } : { workspaceId }), type: activityTypes.COMMENT });
  const shown = new Set(others.flatMap(({ enrichments }) => enrichments.map(({ fileId }) => fileId)));
  for (const { id } of attached) if (!shown.has(id)) deleteFile(id);
  if (listId) syncFiles(listId);
}

export function changeComment(comment: StoredActivity, message: string): StoredActivity {
  if (!isAuthor(comment)) throw failure('FORBIDDEN', 'Only its author changes a comment.');
  return change(comment, { message });
}

/** Removes a comment's content. The comment itself stays in its place. */
export function removeComment(comment: StoredActivity, grant: Grant): StoredActivity {
  if (!mayEmpty(comment, grant)) throw failure('FORBIDDEN', 'Only its author or an administrator removes a comment.');
  const removed = change(comment, { message: null, enrichments: [], deprecated_at: now() });
  deleteAttachments(comment, comment.enrichments);
  const entry = comment.listEntryId ? getEntry(comment.listEntryId) : undefined;
  if (entry) {
    const comments = activities.where({ listEntryId: entry.id, type: activityTypes.COMMENT });
    writeEntry(entry.id, { comment_count: comments.filter(({ deprecated_at }) => !deprecated_at).length });
  }
  const receivers = new Set(notifications.where({ activityId: comment.id }).map(({ receiverId }) => receiverId));
  for (const receiverId of receivers) pushToUser(receiverId, 'notifications', 'update', null);
  return removed;
}

/**
 * Erases what was said about permanently deleted entries, and how they and deleted fields have changed. `condition` is in SQL, because there can be
 * a million changes.
 */
export function eraseActivities(condition: string, ...values: string[]): void {
  activities.removeAll(`"type" <> ${activityTypes.COMMENT} AND (${condition})`, ...values);
  // the "+" keeps SQLite from reading all comments there are
  const comments = activities.select(`+"type" = ${activityTypes.COMMENT} AND (${condition})`, ...values);
  for (const { id, enrichments, entry } of comments) {
    // Clients have copies of comments, which follow the stored ones. Only the history of the entry would still show these.
    const hidden = { isOneOfMany: true, deprecated_at: now() } as const;
    // a file that something else shows would turn into a file of the list
    const attached = enrichments.filter(({ fileId }) => fileId);
    activities.update(id, { ...hidden, message: null, enrichments: attached, reactions: [], entry: entry && { ...entry, title: '' } });
  }
}

/** Erases the history of entries, or of the values of a field, that were just deleted permanently. */
export function eraseHistory(list: List, column: 'listEntryId' | 'elementId', ids: readonly number[]): void {
  // who has made and archived a field is no value
  const condition = `"${column}" IN (SELECT value FROM json_each(?)) AND "created_in" <> ${activityCreatedIn.LIST_ELEMENT}`;
  eraseActivities(condition, JSON.stringify(ids));
  syncListActivities(list.id, { toSender: true });
  for (const userId of userIdsOf({ listId: list.id })) pushToUser(userId, 'notifications', 'update', null);
}

/** A comment anywhere that the caller may read. */
export function findReadableComment(allId: string): StoredActivity {
  const { listId, workspaceId } = found(activities.find(allId));
  demandAddress(listId ? 'list' : 'workspace', listId ?? workspaceId ?? 0);
  const comment = found(readable(activities.find(allId)));
  if (comment.type !== activityTypes.COMMENT || comment.deprecated_at) throw failure('NOT_FOUND');
  return comment;
}

/* -------------------------------------------------------------------- reactions */

export function addReaction(comment: StoredActivity, given: { uuid: string; emoji: string }): StoredActivity {
  const userId = caller().user!.id;
  demandVoice(comment);
  if (isAuthor(comment)) throw failure('NOT_ELIGIBLE', 'Nobody reacts to an own comment.');
  const isThere = comment.reactions.some(
    ({ uuid, emoji, ...held }) => uuid === given.uuid || (held.userId === userId && emoji === given.emoji),
  );
  if (isThere) return comment;
  const changed = change(comment, { reactions: [...comment.reactions, { ...given, userId }] });
  if (comment.userId) notify(comment.userId, { type: notificationTypes.REACTION, activity: changed, message: given.emoji });
  return changed;
}

export function removeReaction(comment: StoredActivity, reactionUuid: string): StoredActivity {
  const reaction = found(comment.reactions.find(({ uuid }) => uuid === reactionUuid));
  if (reaction.userId !== caller().user?.id) throw failure('FORBIDDEN', 'Only who gave a reaction takes it back.');
  return change(comment, { reactions: comment.reactions.filter(({ uuid }) => uuid !== reactionUuid) });
}

/* ----------------------------------------------------------- copies, conversions */

/** Copies the attachments of a comment with their files, so that the people of the new place can open them. */
const copyAttachments = (
  { enrichments = [] }: Pick<Partial<StoredActivity>, 'enrichments'>,
  home: { listId: number } | { workspaceId: number },
) =>
  enrichments.map((enrichment): Enrichment => {
    const file = enrichment.fileId ? files.get(enrichment.fileId) : undefined;
    return { ...enrichment, uuid: crypto.randomUUID(), ...(file ? { fileId: copyFile(file, home).id } : {}) };
  });

export function copyComment(comment: StoredActivity, place: Place, copyUuid: string): StoredActivity {
  const home = place.list ? { listId: place.list.id } : { workspaceId: place.workspace!.id };
  return makeComment(place, { uuid: copyUuid, message: comment.message ?? '', enrichments: copyAttachments(comment, home) });
}

/** Copies the conversation about an entry that moves to another list. Authors, times and replies stay, and nobody is notified again. */
export function copyComments(entry: StoredEntry, moved: StoredEntry): void {
  const held = activities.where({ listEntryId: entry.id, type: activityTypes.COMMENT });
  const uuids = new Map(held.map(({ uuid }) => [uuid, crypto.randomUUID() as string]));
  for (const comment of held) {
    const { id, uuid, parentUUID, updated_at: _, movedTo: __, ...values } = comment;
    const copy = activities.insert({
      ...values,
      uuid: uuids.get(uuid)!,
      parentUUID: (parentUUID && uuids.get(parentUUID)) ?? null,
      listId: moved.listId,
      listEntryId: moved.id,
      entry: { uuid: moved.uuid, title: moved.displayString },
      enrichments: copyAttachments(comment, { listId: moved.listId }),
    });
    activities.update(id, { movedTo: copy.id });
    const receivers = new Set(notifications.where({ activityId: id }).map(({ receiverId }) => receiverId));
    for (const receiverId of receivers) pushToUser(receiverId, 'notifications', 'update', null);
  }
  if (!held.length) return;
  writeEntry(moved.id, { comment_count: entry.comment_count });
  syncListActivities(moved.listId, { toSender: true });
}

/** Makes an entry of a comment: its text, its files and the people whom it names. The comment then leads to the entry, and keeps its content unless the caller could also remove it. */
export function convertComment(comment: StoredActivity, list: List, grant: Grant, entryUuid: string) {
  if (comment.enrichments.some(({ type }) => type === enrichmentTypes.LIST_ENTRY))
    throw describedFailure('ACTIVITY_ALREADY_HAS_ENTRY_ENRICHMENT', 'ERRORS.COMMENT_IS_ENTRY');
  const home = demandVoice(comment);
  const isMoved = mayEmpty(comment, home);
  if (!isMoved && !home.permissions.includes('createListEntries')) throw failure('FORBIDDEN', "This role cannot convert others' comments.");

  const elements = elementsOf(list.id);
  const [title, filesField, people] = [
    found(elements.find(({ isPrimary }) => isPrimary)),
    elements.find(isOfCategory('Files')),
    elements.find(isOfCategory('Persons')),
  ];
  const attached = comment.enrichments.flatMap(({ fileId }) => files.get(fileId) ?? []);
  const named = parseMentionUsernames(comment.message).flatMap((username) => users.first({ username })?.id ?? []);
  const entry = makeEntry(list, grant, {
    uuid: entryUuid,
    [entryValueKey(title, 'text')]: comment.message,
    ...(filesField
      ? { [entryValueKey(filesField, 'files')]: attached.map((file) => copyFile(file, { listId: list.id, elementId: filesField.id }).id) }
      : {}),
    ...(people ? { [entryValueKey(people, 'persons')]: named } : {}),
  });
  const stays = ({ type }: Enrichment) => !isMoved || !filesField || type !== enrichmentTypes.FILE;
  const link: Enrichment = {
    uuid: crypto.randomUUID(),
    type: enrichmentTypes.LIST_ENTRY,
    created_at: now(),
    listId: list.id,
    listEntryUUID: entry.uuid,
  };
  const changed = change(comment, { message: isMoved ? '' : comment.message, enrichments: [...comment.enrichments.filter(stays), link] });
  deleteAttachments(
    comment,
    comment.enrichments.filter((enrichment) => !stays(enrichment)),
  );
  return { entry, activity: changed };
}
