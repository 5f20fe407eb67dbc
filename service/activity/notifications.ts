import { groupBy, mapValues, pick } from 'lodash-es';
import { activityFormatter } from '../../src/shared/activityFormatter';
import { minimalNewNotificationColumns, originProviders } from '../../src/shared/constants/activities';
import { usernameToMentionAllUsers } from '../../src/shared/constants/texts';
import {
  type Activity,
  type AppType,
  type ChangedData,
  CODES,
  type MinimalNotification,
  type Notification,
  type NotificationType,
  type ResourceTag,
  type ValueChange,
} from '../../src/shared/records';
import type { TextId } from '../../src/shared/textIds';
import { getEntryValue } from '../../src/shared/utils/entries/entryValue';
import { unescapeHtml } from '../../src/shared/utils/html';
import { parseMentionUsernames } from '../../src/shared/utils/names';
import { getNotificationTriggerTypeId } from '../../src/shared/utils/notifications';
import { getQuotationMarks } from '../../src/shared/utils/quotationMarks';
import { getUserSettingsForAppWithDefaults } from '../../src/shared/utils/settings';
import { shorten } from '../../src/shared/utils/text';
import { userIdsOf } from '../access/accesses';
import { grantOf } from '../access/rights';
import { toUser } from '../auth/people';
import { now } from '../db/database';
import { lists, type StoredUser, users, workspaces } from '../db/tables';
import { isVisibleTo } from '../entries/responses';
import { getEntry, type StoredEntry } from '../entries/store';
import { nameInSentence } from '../entries/titles';
import { activityAdded, assigneeFollowed, reminderFired } from '../events';
import { attempt, caller, perRequest, seenBy } from '../http/caller';
import { found } from '../http/errors';
import { pushToUser } from '../http/pushes';
import { callersLanguage, translate } from '../http/translate';
import { elements, elementsOf, isOfCategory, isVisible, toElement } from '../lists/elements';
import { activities, type StoredActivity, touchActivity } from './activities';
import { readable, toActivity } from './activityResponses';
import { linkTo, mails, sendMail } from './mails';
import { isOfChat, notifications, type StoredNotification } from './notificationStore';
import { mayKnow, reminders, toReminder } from './reminders';
import { findSubscription, follow, followerIdsOf } from './subscriptions';

const { notificationTypes, activityTypes } = CODES;

export const toMinimalNotification = (notification: StoredNotification): MinimalNotification =>
  pick(notification, minimalNewNotificationColumns);

/* --------------------------------------------------------------------- responses */

/** Leads to the comment in the list that its entry was moved to, if the caller may read it there. */
function followMovedComment(stored: StoredNotification): StoredNotification {
  const comment = activities.get(stored.activityId);
  // the archived original may be deleted for good
  const hasLeft = comment?.movedTo && getEntry(comment.listEntryId!)?.deprecated_at !== null;
  const moved = hasLeft ? readable(activities.get(comment.movedTo)) : null;
  if (!moved) return stored;
  const { id: activityId, listId, listEntryId } = moved;
  return followMovedComment({ ...stored, activityId, listId, listEntryId, workspaceId: lists.get(listId)?.workspaceId ?? null });
}

/** Returns the title that an entry had before this change, if it has got another one. */
function formerTitle({ changedDataElementId, changedData }: Activity): string | undefined {
  const change = elements.get(changedDataElementId)?.isPrimary ? (changedData?.text as ValueChange | undefined) : undefined;
  return change && String(change.valueFromAsString ?? change.valueFrom ?? '');
}

/** Returns a notification as its receiver sees it now. The receiver must be the caller. Null if its subject is gone or hidden. */
export function toNotification(given: StoredNotification): Notification | null {
  const stored = followMovedComment(given);
  const { elementId, reminderUuid, message, read_at: _, ...notification } = stored;
  const { holder } = caller();
  const activity = stored.activityId ? readable(activities.get(stored.activityId)) : null;
  // of a deleted comment only an empty quotation would be left
  if (stored.activityId && (!activity || activity.deprecated_at)) return null;
  const list = lists.get(stored.listId);
  const workspace = workspaces.get(stored.workspaceId);
  const isThere = list ? grantOf(holder, 'list', list.id) : workspace && grantOf(holder, 'workspace', workspace.id);
  if (!isThere) return null;

  const about = activity && toActivity(activity);
  const entry = stored.listEntryId ? getEntry(stored.listEntryId) : undefined;
  const field = elements.get(elementId);
  // the entry may have moved from a list that the receiver has left since
  const fieldGrant = field && grantOf(holder, 'list', field.listId);
  const element = fieldGrant && isVisible(field, fieldGrant) ? field : undefined;
  const sender = users.get(stored.senderId);
  const person = sender && toUser(sender, { withEmail: false });
  const alarm = reminderUuid ? reminders.first({ uuid: reminderUuid }) : undefined;
  const reminder = alarm && toReminder(alarm);
  if (reminderUuid && !reminder) return null;
  const isReaction = stored.notificationType === notificationTypes.REACTION;
  return {
    ...notification,
    provider: stored.senderId ? null : (about?.originProvider ?? originProviders.tavrin.id),
    senderDisplayname: person?.displayname,
    senderFullname: person?.fullname,
    senderUsername: person?.username,
    senderInitials: person?.initials,
    senderImageLink: person?.imageLink,
    senderIsImagePreferred: person?.isImagePreferred,
    workspaceShortId: workspace?.shortId,
    workspaceName: workspace?.name,
    listShortId: list?.shortId,
    listName: list?.name,
    listEntryShortId: entry?.shortId,
    listEntryDisplayString: (about && formerTitle(about)) ?? (entry ? nameInSentence(entry) : about?.listEntryDisplayString),
    elementName: element?.name ?? about?.elementName,
    elementData: element ? toElement(element).elementData : about?.elementData,
    activityMessage: isReaction ? message : about?.message,
    activityParentMessage: isReaction ? about?.message : null,
    activityChangedData: about?.changedData,
    activityCreated_in: about?.created_in,
    activityBulk_rowcount: about?.bulk_rowcount,
    activityOriginData: about?.originData,
    ...(reminder
      ? { reminderTitle: reminder.title, reminderDate: reminder.date ?? undefined, reminderChecked_at: reminder.checked_at }
      : {}),
  };
}

/** Returns the user's notifications that the running edition shows, newest first. */
export const shownNotifications = (
  userId: number,
  where: { isNew?: boolean; isRead?: boolean; listId?: number } = {},
): StoredNotification[] =>
  notifications
    .where({ receiverId: userId, ...where })
    .filter(({ isMuted, appTypes }) => !isMuted && appTypes.includes(caller().appType))
    .reverse();

/* ----------------------------------------------------------------------- sending */

interface News {
  type: NotificationType;
  listId?: number | null;
  workspaceId?: number | null;
  listEntryId?: number | null;
  activity?: StoredActivity;
  elementId?: number | null;
  reminderUuid?: string;
  message?: string;
}

/** Returns the edition in which something was made, and all that show it. */
export const editionsOf = (tags: readonly ResourceTag[]): { appType: AppType; appTypes: AppType[] } => {
  const owner = tags.find(({ isOwner }) => isOwner) ?? tags[0];
  return { appType: owner?.appType ?? 'fendra', appTypes: [...new Set(tags.map(({ appType }) => appType))] };
};

export const settingsOf = ({ settings }: StoredUser, appType: AppType) =>
  getUserSettingsForAppWithDefaults({ userSettings: structuredClone(settings), appType });

/** Notifies a user. Notifications that the user has muted are stored, but never shown. A failure does not concern the sender. */
export const notify = (receiverId: number, news: News): void =>
  attempt(`A notification of user ${receiverId}`, () => send(receiverId, news));

function send(receiverId: number, news: News): void {
  const receiver = users.get(receiverId);
  const { activity, listId = activity?.listId ?? null, listEntryId = activity?.listEntryId ?? null } = news;
  const list = lists.get(listId);
  const workspaceId = news.workspaceId ?? activity?.workspaceId ?? list?.workspaceId ?? null;
  const place = list ?? workspaces.get(workspaceId);
  if (!receiver || receiver.deprecated_at || !place) return;

  const editions = editionsOf(place.resourceTags);
  const settings = settingsOf(receiver, editions.appType);
  const trigger = getNotificationTriggerTypeId({ notificationType: news.type, activityType: activity?.type });
  const isListMuted = Boolean(list && settings.notificationSettingsPerList?.[list.id]?.muted_at);
  const stored = notifications.insert({
    receiverId,
    senderId: news.type === notificationTypes.REMINDER || caller().automation ? null : (caller().user?.id ?? null),
    notificationType: news.type,
    ...editions,
    isNew: true,
    isRead: false,
    isMuted: isListMuted || settings.notificationSettings?.[trigger]?.notification === false,
    workspaceId,
    listId,
    listEntryId,
    activityId: activity?.id ?? null,
    activityType: activity?.type ?? null,
    elementId: news.elementId ?? null,
    reminderUuid: news.reminderUuid ?? null,
    message: news.message ?? null,
    read_at: null,
  } as never);
  const shown = seenBy(receiver, () => toNotification(stored));
  if (shown) pushToUser(receiverId, 'notifications', 'create', [shown]);
  else notifications.remove(stored.id);
  // people who have not signed up get an invitation, and could open nothing else
  const isMailed = !isListMuted && receiver.registered_at && !receiver.deactivated_at && settings.notificationSettings?.[trigger]?.email;
  if (shown && isMailed) seenBy(receiver, () => mailNotification(receiver, shown));
}

/** The id of the mail about each entry, list and workspace, by its receiver and path. */
const mailed = perRequest(() => new Map<string, number>());

const quotedValues = ['entry', 'title', 'list', 'workspace', 'group', 'added', 'removed', 'from', 'to', 'checklist', 'checklistItem'];

/** Says the same as the page, in the receiver's language. */
function describeNotification(notification: Notification, receiver: StoredUser): string {
  const marks = getQuotationMarks({ key: callersLanguage() });
  const untitled = translate('LIST_ENTRIES.UNTITLED_ENTRY');
  const { notificationType, elementName, reminderTitle, activityChangedData } = notification;
  // at a time that the user has chosen, nothing is due
  if (notificationType === notificationTypes.REMINDER && !elementName)
    return translate('MAILS.REMINDER', { title: marks.join(reminderTitle || untitled) });
  // without a name, the text says "another list"
  const namedLists = (['listFrom', 'listTo'] as const).filter((key) => activityChangedData?.[key]?.name);
  const { translateId, translateValues } = activityFormatter.getTranslationParamsForNotification({
    notification,
    shortenStrings: false,
    userSettings: settingsOf(receiver, notification.appType),
    timezone: receiver.timezone ?? undefined,
    useRelativeDates: false,
    wrapValues: Object.fromEntries([...quotedValues, ...namedLists].map((name) => [name, marks])),
    defaultValues: {
      entry: untitled,
      title: untitled,
      listFrom: translate('ACTIVITIES.FROM_OTHER_LIST'),
      listTo: translate('ACTIVITIES.TO_OTHER_LIST'),
      allUsersGroup: translate('ALL_USERS_GROUP'),
      originProviders: mapValues(originProviders, ({ name, translateId }) => (translateId ? translate(translateId) : name)),
    },
  });
  return unescapeHtml(translate((translateId as TextId | undefined) ?? 'NOTIFICATIONS.TEXTS.UNKNOWN', translateValues));
}

/** Call this inside `seenBy`. */
function mailNotification(receiver: StoredUser, shown: Notification): void {
  const { listShortId, listEntryShortId, workspaceShortId, appTypes, notificationType } = shown;
  const address = toUser(receiver).email;
  if (!address) return;
  const home = listShortId ? `/c/${listShortId}` : `/w/${workspaceShortId}`;
  const path = listShortId && listEntryShortId ? `/i/${listShortId}/${listEntryShortId}` : home;
  const { listTo } = shown.activityChangedData ?? {};
  // followers of both lists get a mail that an entry has arrived, which also says where it was before
  if (listTo && listTo.shortId !== listShortId && mailed().has(`${address} /c/${listTo.shortId}`)) return;
  const appType = appTypes.find((type) => type === caller().appType) ?? shown.appType;
  const text = describeNotification(shown, receiver);
  // a request can change several fields, and several entries of a list
  const places = notificationType === notificationTypes.SUBSCRIPTION ? [path, home] : [path];
  const keys = places.map((place) => `${address} ${place}`);
  const sent = mails.get(keys.map((key) => mailed().get(key)).find(Boolean));
  // after a rollback, another mail can get the id
  if (sent?.to !== address) {
    const { id } = sendMail(address, shorten(text.replace(/\s+/g, ' '), 120), text, path, { appType });
    for (const key of keys) mailed().set(key, id);
  } else if (!sent.text.split('\n\n').includes(text)) {
    const link = sent.link === linkTo(path, appType) ? sent.link : linkTo(home, appType);
    mails.update(sent.id, { text: `${sent.text}\n\n${text}`, link });
    for (const key of keys) mailed().set(key, sent.id);
  }
}

/** Returns the people who were assigned to an entry by a change, with the field. */
function addedPeople({ type, listId, listEntryId, elementId, changedData }: StoredActivity): Map<number, number> {
  if ((type === activityTypes.UPDATED_AT || type === activityTypes.BULK_COUNT) && changedData?.persons && elementId) {
    const { valueFrom, valueTo } = changedData.persons as { valueFrom: number[] | null; valueTo: number[] | null };
    return new Map((valueTo ?? []).filter((id) => !valueFrom?.includes(id)).map((id) => [id, elementId]));
  }
  // people are assigned already to an entry that moves here
  const isMoved = (changedData as ChangedData | null)?.listEntryFrom?.isListEntryDeprecated;
  const entry = type === activityTypes.CREATED_AT && !isMoved && listId && listEntryId ? getEntry(listEntryId) : undefined;
  if (!entry) return new Map();
  const fields = elementsOf(entry.listId).filter(isOfCategory('Persons'));
  const added = fields.flatMap((field) => (getEntryValue(entry, field, 'persons') ?? []).map((person) => ({ person, field })));
  return new Map(added.filter(({ person, field }) => mayKnow(person, field)).map(({ person, field }) => [person, field.id]));
}

const chatTags: Record<string, NotificationType> = {
  privateChat: notificationTypes.PRIVATE_CHAT,
  groupChat: notificationTypes.GROUP_CHAT,
  organizationGroupChat: notificationTypes.GROUP_CHAT,
};

/** Returns the chat type of comments on a workspace, or undefined if they are no chat. */
const chatTypeOf = (workspaceId: number | null): NotificationType | undefined => {
  const tag = workspaces.get(workspaceId)?.resourceTags.find(({ appType, tag }) => appType === 'murmo' && Object.hasOwn(chatTags, tag));
  return tag && chatTags[tag.tag];
};

/** Notifies everybody concerned by a change or comment: each once, for the most specific reason, and never its author. */
function notifyOf(activity: StoredActivity): void {
  const { listId, workspaceId, listEntryId, message } = activity;
  if (!listId && !workspaceId) return;
  const reasons = new Map<number, Omit<News, 'activity'>>();

  for (const id of listId ? followerIdsOf(listId, listEntryId) : []) reasons.set(id, { type: notificationTypes.SUBSCRIPTION });
  const isComment = activity.type === activityTypes.COMMENT;
  const chatType = isComment ? chatTypeOf(workspaceId) : undefined;
  if (chatType) for (const id of userIdsOf({ workspaceId: workspaceId! })) reasons.set(id, { type: chatType });
  for (const [id, elementId] of addedPeople(activity)) {
    reasons.set(id, { type: notificationTypes.PERSON_ADDED, elementId });
    followWhenAssigned(id, activity);
  }
  const members = new Set(isComment ? userIdsOf(listId ? { listId } : { workspaceId: workspaceId! }) : []);
  for (const username of isComment ? parseMentionUsernames(message) : []) {
    if (username === usernameToMentionAllUsers) for (const id of members) reasons.set(id, { type: notificationTypes.MENTION });
    const named = users.first({ username });
    if (named && members.has(named.id)) reasons.set(named.id, { type: notificationTypes.MENTION });
  }

  reasons.delete(activity.userId ?? 0);
  for (const [id, news] of reasons) notify(id, { ...news, activity });
}

/** Subscribes users to the entries that they are assigned to, unless they have turned this off. A failure does not concern the sender. */
export const followWhenAssigned = (userId: number, place: Pick<StoredActivity, 'listId' | 'listEntryId'>): void =>
  attempt(`The subscription of user ${userId}`, () => followAssigned(userId, place));

function followAssigned(userId: number, { listId, listEntryId }: Pick<StoredActivity, 'listId' | 'listEntryId'>): void {
  const [user, list] = [users.get(userId), lists.get(listId)];
  if (!user || !list || !listEntryId || !userIdsOf({ listId: list.id }).includes(userId)) return;
  if (settingsOf(user, editionsOf(list.resourceTags).appType).createEntrySubscriptionWhenAssigned) {
    const followed = { listId: list.id, filterId: null, listEntryId };
    if (findSubscription(userId, followed)) return;
    follow(userId, followed);
    assigneeFollowed.emit(userId, followed);
  }
}

/** Lets the notifications about an entry lead to the list that it has moved to, for everybody who can open it there. */
export function moveNotifications({ id }: StoredEntry, moved: StoredEntry): void {
  const list = found(lists.get(moved.listId));
  const place = { listId: list.id, listEntryId: moved.id, workspaceId: list.workspaceId, ...editionsOf(list.resourceTags) };
  const held = groupBy(notifications.where({ listEntryId: id }), 'receiverId');
  for (const receiverId of Object.keys(held).map(Number)) {
    if (!isVisibleTo(receiverId, moved)) continue;
    for (const notification of held[receiverId]) notifications.update(notification.id, place);
    pushToUser(receiverId, 'notifications', 'update', null);
  }
}

/* ----------------------------------------------------------------------- reading */

export interface Which {
  notificationId?: number;
  workspaceId?: number;
  listId?: number;
  listEntryId?: number;
  activityType?: number;
}

/** Marks notifications of the user as read or new, and returns those that changed. */
export function markNotifications(
  userId: number,
  { notificationId, activityType, ...where }: Which,
  update: { isNew: boolean; isRead: boolean },
) {
  const held = notifications.where({ receiverId: userId, ...where, ...(notificationId === undefined ? {} : { id: notificationId }) });
  const meant = held.filter(
    (one) =>
      (activityType === undefined || one.activityType === activityType) && (one.isNew !== update.isNew || one.isRead !== update.isRead),
  );
  const changed = meant.map((one) =>
    notifications.update(one.id, { ...update, read_at: update.isRead ? (one.read_at ?? now()) : one.read_at }),
  );
  for (const { activityId } of changed.filter(isOfChat)) touchActivity(activityId!);
  const shown = changed.flatMap((one) => toNotification(one) ?? []);
  if (changed.length) pushToUser(userId, 'notifications', 'update', shown);
  return shown;
}

activityAdded.listen((activity) => attempt(`The notifications of activity ${activity.id}`, () => notifyOf(activity)));
reminderFired.listen(({ uuid, userId, listId, entryId, elementId }) =>
  notify(userId, { type: notificationTypes.REMINDER, listId, listEntryId: entryId, elementId, reminderUuid: uuid }),
);
