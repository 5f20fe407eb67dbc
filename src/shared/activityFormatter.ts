/**
 * Turns an activity or a notification into a translation id and its values. The values are HTML fragments: text from the records is
 * escaped here, and callers add links or emphasis through `wrapValues`. The page shows the sentences, and the server mails them.
 */
import { difference, findKey, mapValues, pickBy } from 'lodash-es';
import { activityTypes, notificationTypes, originProviders } from './constants/activities';
import type { Activity, ChangedData, Checklist, Duration, Notification, UserSettings, ValueChange } from './records';
import { diffArrayWithObjects } from './utils/arrays';
import { describeDueDate, getDateDisplayString, getDateFormat, isDayDate } from './utils/dates/dates';
import { getUniversalMoment } from './utils/dates/universalMoment';
import { escapeHtml, escapeTyped } from './utils/html';
import { getFormattedNumberText } from './utils/numbers';
import { withoutEmphasis } from './utils/plainText';
import { shorten } from './utils/text';
import { flag, validateParameters } from './utils/validateParameters';

/** Strings among the values are HTML fragments. */
export type TranslateValues = Record<string, unknown>;
/** Markup before and after each value, by the name of the value. */
export type WrapValues = Record<string, readonly [before: string, after: string]>;

/**
 * The id is usually the head from the caller plus a tail, such as ACTIVITIES.USER_ACTIVITIES. and
 * COMMENT_ENTRY. The values still need the defaults and the wrapping when the internal functions
 * return this type.
 */
export interface ActivityTranslationParams {
  translateId: string;
  translateValues: TranslateValues;
}

interface FormatterOptions {
  userSettings: Pick<UserSettings, 'decimalFormat' | 'dateFormat' | 'timeFormat' | 'language'>;
  wrapValues?: WrapValues;
  /** Used instead of empty values. They are not escaped. */
  defaultValues?: TranslateValues;
  /** Defaults to true. */
  shortenStrings?: boolean;
  /** Includes the old value of an update. */
  detailed?: boolean;
}

export interface ActivityFormatter {
  /**
   * withoutValues affects only activities of the type UPDATED_AT, which then read
   * UPDATE_ENTRY.ELEMENT_ONLY wherever they were created. Other types keep their values.
   */
  getTranslationParamsForActivity(
    parameters: FormatterOptions & { activity: Activity; translateIdHead: string; withoutValues?: boolean },
  ): ActivityTranslationParams;
  /** Returns no translation id for notifications of an unknown type. */
  getTranslationParamsForNotification(
    parameters: FormatterOptions & { notification: Notification; timezone?: string; useRelativeDates?: boolean },
  ): { translateId: string | undefined; translateValues: TranslateValues };
}

const { TYPE, CREATED_IN, BULK_ACTIONS } = activityTypes;
const subscriptionHead = 'NOTIFICATIONS.TEXTS.SUBSCRIPTION.';

/**
 * The options once validateParameters has filled in the defaults, so the helpers read the flags
 * directly. wrapValues is not among them, because the entry points apply it after everything else.
 */
interface Options {
  userSettings: UserSettings;
  defaultValues: TranslateValues;
  shortenStrings: boolean;
  detailed: boolean;
  withoutValues?: boolean;
  /** For the server. The page uses the time zone of the device. */
  timezone?: string;
}
/** The end of a translation id, and the values that only this text needs. */
type Sentence = [tail: string, values?: TranslateValues];

const entryUpdate = (tail: string) => `UPDATE_ENTRY.${tail}`;
/**
 * Shortens before it escapes. The other way round, the cut could fall inside an entity such as
 * &lt; and leave a broken fragment.
 */
const toHtml = (text: string | null | undefined, { shortenStrings }: Options, maxLength?: number) =>
  escapeHtml(shortenStrings ? shorten(text, maxLength) : text);
/** Comments are never stored with escaped characters. */
function commentToHtml(comment: string | null | undefined, { shortenStrings }: Options, maxLength?: number) {
  // Emphasis is removed before the text is shortened, so that the markers don't count towards the
  // length and a cut can't separate a pair of them.
  const text = withoutEmphasis(comment ?? '');
  return escapeTyped(shortenStrings ? shorten(text, maxLength) : text);
}
/**
 * Keeps the key of a missing text with an empty string, whereas escapeValues drops the key. An
 * empty string is still wrapped later, a missing key is not.
 */
const toHtmlValues = (texts: Record<string, string | null | undefined>, options: Options) =>
  mapValues(texts, (text) => toHtml(text, options));
/** Escapes values without shortening them. Missing values stay undefined. */
const escapeValues = (texts: Record<string, string | undefined>) =>
  mapValues(
    pickBy(texts, (text) => text != null),
    escapeHtml,
  );
/**
 * Finds the key for a code, or undefined. These keys become parts of translation ids, so renaming
 * a key of TYPE also changes the id that the localization must contain.
 */
const nameOf = (codes: Record<string, number>, code: number) => findKey(codes, (value) => value === code);

/**
 * The name stored with the activity wins, then the translated name, then the built-in one. An
 * unknown id such as robot is shown as ROBOT, and only an empty id gives Unknown Provider. The
 * result is plain text that the callers escape.
 */
function getProviderName(providerId: string | null | undefined, originData: Activity['originData'], { defaultValues }: Options) {
  const id = providerId ?? '';
  const translated = defaultValues.originProviders as Record<string, string> | undefined;
  return originData?.accessName || translated?.[id] || originProviders[id]?.name || id.toUpperCase() || 'Unknown Provider';
}

/**
 * A missing userId means that a provider acted, not a person. A user without a display name is
 * still a user and doesn't fall back to the provider.
 */
const getActivityInitiator = ({ userId, userDisplayname, originProvider, originData }: Activity, options: Options) =>
  userId ? userDisplayname || 'Unknown User' : getProviderName(originProvider, originData, options);

/**
 * The group of all users ignores its stored name, so that a translated name can be shown.
 */
const getGroupName = ({ group }: ChangedData, { defaultValues }: Options) =>
  group?.isAllUsers ? (defaultValues.allUsersGroup as string | undefined) || 'All Users' : group?.name || 'Unknown Group';

/* ---------------------------------------------------------------------- updates */

const multiValueKeys = ['files', 'persons', 'categories', 'references'];

/**
 * Returns one side of a change as HTML, or an empty string if there is nothing to show.
 * describeEntryValue relies on the empty string to recognize cleared values.
 */
function formatValue(activity: Activity, key: string, change: ValueChange, side: 'From' | 'To', options: Options) {
  const { userSettings, timezone } = options;
  const { language } = userSettings;
  const value = change[`value${side}`];
  // A checklist is read like the multiple values but isn't one of multiValueKeys, so
  // describeEntryValue doesn't work out what was added or removed for it.
  if (multiValueKeys.includes(key) || key === 'checklist') {
    return toHtml(change[`value${side}AsString`] ?? change[`value${side}AsStrings`]?.join(', '), options, 250);
  }
  if (key === 'number') {
    // Tests the type and not the truthiness, because 0 is a value: it reads 0.00 with two
    // decimals, while null counts as empty. Numbers are not shortened, since a cut number would
    // look like a different one.
    if (typeof value !== 'number') return '';
    const listElement = { elementData: activity.elementData };
    // this text has the user's own currency symbol
    return escapeHtml(getFormattedNumberText({ number: value, listElement, decimalFormat: Number(userSettings.decimalFormat), language }));
  }
  if (key === 'date') {
    // A date is either a plain string, which is taken to have a time, or an object that carries
    // its own hasTime, end date and duration.
    const parts = typeof value === 'string' ? { date: value, hasTime: true } : (value ?? {});
    const { date, ...rest } = parts as { date?: string; hasTime?: boolean; endDate?: string; duration?: Duration };
    return toHtml(getDateDisplayString({ ...rest, startDate: date, timezone, userSettings }), options, 250);
  }
  // The prepared text has priority. Otherwise null and undefined become empty, but false and 0
  // stay visible as text.
  return toHtml(change[`value${side}AsString`] ?? String(value ?? ''), options, 250);
}

/**
 * Compares both sides by uuid, and a side that isn't an array counts as empty. Only a single
 * addition or a single removal is named. If checklist a is replaced by b, there is one of each, so
 * the general text is used.
 */
function describeChecklists({ valueFrom, valueTo }: ValueChange): Sentence {
  const asChecklists = (value: unknown) => (Array.isArray(value) ? (value as Checklist[]) : []);
  // This local result hides the lodash function of the same name, which describeEntryValue uses.
  const difference = diffArrayWithObjects(asChecklists(valueTo), asChecklists(valueFrom), 'uuid');
  const { addedArrayElements: added, removedArrayElements: removed } = difference;
  if (added.length === 1 && removed.length === 0) return [entryUpdate('CREATE_CHECKLIST'), escapeValues({ added: added[0].name })];
  if (removed.length === 1 && added.length === 0) return [entryUpdate('DELETE_CHECKLIST'), escapeValues({ removed: removed[0].name })];
  return [entryUpdate('UPDATE_CHECKLISTS')];
}

/**
 * Chooses the text for one changed value of an entry. The single-value texts come first, and what
 * follows the check of multiValueKeys compares the labels of both sides.
 */
function describeEntryValue(activity: Activity, key: string | undefined, change: ValueChange, options: Options): Sentence {
  if (key === undefined) return [options.detailed ? entryUpdate('DEFAULT') : entryUpdate('ELEMENT_ONLY')];
  const to = formatValue(activity, key, change, 'To', options);
  const from = options.detailed ? formatValue(activity, key, change, 'From', options) : undefined;
  // The key from exists only in detailed mode, even if the old value was empty.
  const values = { to, ...(from !== undefined && { from }) };
  // Only a previous value of exactly true counts as unchecking. A change from null to true reads
  // CHECK.
  if (key === 'checked') return [entryUpdate(change.valueFrom === true ? 'UNCHECK' : 'CHECK'), values];

  // Detailed texts don't use CLEAR, because they show the old value. Text that changes from old to
  // null reads CLEAR normally and DEFAULT_FROM if detailed. If the old value was empty too,
  // detailed mode falls back to DEFAULT.
  const isCleared = !options.detailed && to === '';
  const tail = entryUpdate(isCleared ? 'CLEAR' : from ? 'DEFAULT_FROM' : 'DEFAULT');
  if (!multiValueKeys.includes(key)) return [tail, values];

  // Each label is shortened and escaped on its own, so one long label can't push out the others.
  const join = (texts: string[]) => texts.map((text) => toHtml(text, options)).join(', ');
  // Compares by content, so repeated labels don't count. From Hall and an empty title to Hall and
  // two empty titles, nothing is added. lodash treats a missing first list as empty.
  const added = join(difference(change.valueToAsStrings, change.valueFromAsStrings ?? []));
  const removed = join(difference(change.valueFromAsStrings, change.valueToAsStrings ?? []));
  // An action is implied only if labels changed in one direction. From a to a and b, added is b
  // and removed is empty, which gives ADD. Replacing a by b fills both and implies nothing.
  const impliedAction = added && !removed ? BULK_ACTIONS.ADD : removed && !added ? BULK_ACTIONS.REMOVE : undefined;
  // A recorded bulkAction has priority over the implied one. The value is turned back into its
  // key, so set becomes the tail BULK.SET.
  const action = findKey(BULK_ACTIONS, (value) => value === (change.bulkAction ?? impliedAction));
  // the linked entry has no title yet
  if (!action && !options.detailed && change.valueToAsStrings?.includes('')) return [entryUpdate('ELEMENT_ONLY')];
  // The action replaces the tail chosen above. Removing the last label therefore reads BULK.REMOVE
  // and not CLEAR.
  return [action ? entryUpdate(`BULK.${action}`) : tail, { ...values, added, removed }];
}

/**
 * Describes the first changed key only. The special keys are handled before the place of the
 * activity is looked at, and whatever remains is treated as a change of an entry.
 */
function describeUpdate(activity: Activity, options: Options): Sentence {
  if (options.withoutValues) return [entryUpdate('ELEMENT_ONLY')];
  const keys = Object.keys(activity.changedData ?? {});
  const key = keys.at(0);
  // A missing change becomes an empty object, so the checks below can read its properties.
  const change = ((key && activity.changedData?.[key]) || {}) as ValueChange;

  if (key === 'checklists') return describeChecklists(change);
  // Comes before the label comparison, so a done label wins over bulkAction. If both the old and
  // the new label mean done, the text is MARKED_AS_DONE.
  if (key === 'categories' && change.valueToIsDone) return [entryUpdate('MARKED_AS_DONE')];
  if (key === 'categories' && change.valueFromIsDone) return [entryUpdate('MARKED_AS_NOT_DONE')];

  // For names of lists, workspaces and elements. Both sides are included, whether or not detailed
  // is set.
  const withNames = (tail: string): Sentence => [
    tail,
    toHtmlValues({ from: String(change.valueFrom ?? ''), to: String(change.valueTo ?? '') }, options),
  ];
  if (activity.created_in === CREATED_IN.WORKSPACE) return withNames('RENAME_WORKSPACE');
  if (activity.created_in === CREATED_IN.LIST) return withNames('RENAME_LIST');
  // Keys other than the name and the category, or no key at all, give the general text
  // UPDATE_ELEMENT.
  if (activity.created_in === CREATED_IN.LIST_ELEMENT) {
    return withNames(key === 'name' ? 'RENAME_ELEMENT' : key === 'elementcategory' ? 'CHANGE_ELEMENTCATEGORY' : 'UPDATE_ELEMENT');
  }
  // Only warns. The further keys are ignored and the first one is still described.
  if (keys.length > 1) {
    console.warn('Update activities that affect only one entry should not have more than one changedData key. Activity id: ', activity.id);
  }
  return describeEntryValue(activity, key, change, options);
}

/* ------------------------------------------------------------------- activities */

const bulkTails: Record<number, string> = {
  [TYPE.BULK_COUNT]: 'UPDATE_ENTRIES_BULK',
  [TYPE.COPIED_AT]: 'COPY_ENTRIES_BULK',
  [TYPE.IMPORTED_AT]: 'IMPORT_ENTRIES_BULK',
};

/**
 * Places that are missing here count as ENTRY in describeChange. The names are parts of ids such
 * as DELETE_LIST, so they must match the localization.
 */
const resourceNames: Record<number, string> = {
  [CREATED_IN.WORKSPACE]: 'WORKSPACE',
  [CREATED_IN.LIST]: 'LIST',
  [CREATED_IN.LIST_ELEMENT]: 'ELEMENT',
};

/** Returns undefined for types without a text. */
function describeChange(activity: Activity, options: Options): Sentence | undefined {
  const { type, changedData } = activity;
  const data = changedData ?? {};
  const typeName = nameOf(TYPE, type) ?? '';
  const resource = resourceNames[activity.created_in] ?? 'ENTRY';
  // Without changed data there are no list values at all. With it, both keys exist and may be
  // empty.
  const lists = changedData ? toHtmlValues({ listFrom: data.listFrom?.name, listTo: data.listTo?.name }, options) : {};
  const checklist = data.checklist?.name;
  const checklistItem = data.checklistItem?.text;

  switch (type) {
    case TYPE.UPDATED_AT:
      return describeUpdate(activity, options);
    case TYPE.DELETED_AT:
      return [`DELETE_${resource}`];
    case TYPE.COMMENT:
      return [`COMMENT_${resource}`];
    case TYPE.RESTORED_AT:
      return [`RESTORE_${resource}`];
    case TYPE.CREATED_AT:
      // An entry that was made from another one is a copy, or a move if the original is
      // deprecated.
      if (resource !== 'ENTRY' || !data.listEntryFrom) return [`CREATE_${resource}`, lists];
      return [data.listEntryFrom.isListEntryDeprecated ? 'MOVE_ENTRY' : 'COPY_ENTRY', lists];
    case TYPE.DEPRECATED_AT:
      // The counterpart of MOVE_ENTRY, for the entry that was left behind. The mere presence of
      // changed data tells a move from a plain deprecation.
      return [resource === 'ENTRY' && changedData ? 'MOVE_ENTRY_AWAY' : `DEPRECATE_${resource}`, lists];
    case TYPE.ALL_DEPENDENCIES_ARE_DONE:
      return ['ALL_DEPENDENCIES_OF_ENTRY_ARE_DONE'];
    case TYPE.PUBLISHED_LIST:
    case TYPE.UNPUBLISHED_LIST:
      return [typeName];
    case TYPE.ADDED_USER_TO_WORKSPACE:
    case TYPE.ADDED_USER_TO_LIST:
      // If the name is missing, escapeValues leaves out added, and a default from the caller can
      // fill it in.
      return [typeName, escapeValues({ added: data.user?.fullname })];
    case TYPE.ADDED_GROUP_TO_WORKSPACE:
    case TYPE.ADDED_GROUP_TO_LIST:
      return [typeName, escapeValues({ added: getGroupName(data, options) })];
    case TYPE.REMOVED_USER_FROM_WORKSPACE:
    case TYPE.REMOVED_USER_FROM_LIST:
      return [typeName, escapeValues({ removed: data.user?.fullname })];
    case TYPE.REMOVED_GROUP_FROM_WORKSPACE:
    case TYPE.REMOVED_GROUP_FROM_LIST:
      return [typeName, escapeValues({ removed: getGroupName(data, options) })];
    case TYPE.ADDED_CHECKLIST:
      // Uses the same id as describeChecklists, so an added checklist reads the same whichever
      // type of activity recorded it.
      return [entryUpdate('CREATE_CHECKLIST'), escapeValues({ added: checklist })];
    case TYPE.REMOVED_CHECKLIST:
      return [entryUpdate('DELETE_CHECKLIST'), escapeValues({ removed: checklist })];
    case TYPE.CHANGED_CHECKLIST_NAME:
      return [typeName, escapeValues({ from: data.from?.name, to: data.to?.name })];
    case TYPE.ADDED_CHECKLIST_ITEM:
      return [typeName, escapeValues({ added: checklistItem, checklist })];
    case TYPE.REMOVED_CHECKLIST_ITEM:
      return [typeName, escapeValues({ removed: checklistItem, checklist })];
    case TYPE.CHANGED_CHECKLIST_ITEM_TEXT:
      return [typeName, escapeValues({ from: data.from?.text, to: data.to?.text, checklist })];
    case TYPE.CHECKED_CHECKLIST_ITEM:
    case TYPE.UNCHECKED_CHECKLIST_ITEM:
      return [typeName, escapeValues({ checklistItem, checklist })];
    case TYPE.UPDATED_MULTIPLE_CHECKLIST_ITEMS:
      return [typeName, escapeValues({ checklist })];
    case TYPE.DELETED_ENTRIES:
      return [data.isArchived ? 'ARCHIVED_ENTRIES' : typeName, { count: activity.bulk_rowcount }];
    default:
      return undefined;
  }
}

/**
 * Returns plain text that formatOrganizationActivity escapes. Undefined means that the type has no
 * text here. A new type needs a case in this switch and a sentence named after its key in TYPE.
 */
function getOrganizationValues({ type, changedData }: Activity) {
  const { userDisplayname: user, groupName: group, subgroupName: subgroup, automation, updatedAutomation } = changedData ?? {};
  const automationName = automation?.name || 'Unknown Automation';
  switch (type) {
    case TYPE.ADDED_USER_TO_ORGANIZATION:
    case TYPE.CREATED_ORGANIZATION_USER:
    case TYPE.REMOVED_USER_FROM_ORGANIZATION:
    case TYPE.DEPRECATED_ORGANIZATION_USER:
      return { user };
    case TYPE.CREATED_ORGANIZATION_GROUP:
    case TYPE.DEPRECATED_ORGANIZATION_GROUP:
      return { group };
    case TYPE.ADDED_USER_TO_GROUP:
    case TYPE.REMOVED_USER_FROM_GROUP:
      return { user, group };
    case TYPE.ADDED_SUBGROUP_TO_GROUP:
    case TYPE.REMOVED_SUBGROUP_FROM_GROUP:
      return { subgroup, group };
    case TYPE.CREATED_AUTOMATION:
    case TYPE.ACTIVATED_AUTOMATION:
    case TYPE.DEACTIVATED_AUTOMATION:
    case TYPE.DEPRECATED_AUTOMATION:
      return { automation: automationName };
    case TYPE.UPDATED_AUTOMATION:
      // After a rename the sentence shows the new name.
      return { automation: updatedAutomation?.name || automationName };
    default:
      return undefined;
  }
}

function formatOrganizationActivity(activity: Activity, head: string, options: Options): ActivityTranslationParams {
  // Handled first because the sentence about a run has no initiator. The id ends with
  // RAN_AUTOMATION, or with FAILED_AUTOMATION if an action failed.
  if (activity.type === TYPE.AUTOMATION_RUN) {
    const { automation, failedAction } = activity.changedData ?? {};
    const name = automation?.name || activity.originData?.automationName;
    return {
      translateId: `${head}${failedAction ? 'FAILED' : 'RAN'}_AUTOMATION`,
      translateValues: escapeValues({ automation: name || 'Unknown Automation' }),
    };
  }
  // In these texts from is the one who acted and user is the person affected. In the other
  // activities user is the one who acted.
  const from = getActivityInitiator(activity, options);
  const values = getOrganizationValues(activity);
  // The readable text takes the place of the id here, without the head. The name is escaped
  // separately because it isn't part of the values.
  if (!values) return { translateId: `Unknown activity by ${escapeHtml(from)}`, translateValues: {} };
  return { translateId: head + nameOf(TYPE, activity.type), translateValues: escapeValues({ from, ...values }) };
}

function formatActivity(activity: Activity, head: string, options: Options): ActivityTranslationParams {
  const { listName: list, elementName: element, listEntryDisplayString: entry, workspaceName: workspace } = activity;
  // The bulk texts are checked before the place and the type. isAdded has priority, so BULK_COUNT
  // reads ADD_ENTRIES_BULK with it and UPDATE_ENTRIES_BULK without it.
  const bulkTail = activity.changedData?.isAdded ? 'ADD_ENTRIES_BULK' : bulkTails[activity.type];
  if (bulkTail) {
    // Uses the display name alone, without the fallback to a provider. A missing name stays empty
    // until a default replaces it.
    const values = toHtmlValues({ list, user: activity.userDisplayname }, options);
    return { translateId: head + bulkTail, translateValues: { ...values, count: activity.bulk_rowcount } };
  }
  if (activity.created_in === CREATED_IN.ORGANIZATION) return formatOrganizationActivity(activity, head, options);

  const common = toHtmlValues({ element, entry, list, workspace, user: getActivityInitiator(activity, options) }, options);
  const sentence = describeChange(activity, options);
  // This id ignores the head, so callers get the same one for activities and for notifications.
  if (!sentence) return { translateId: `${subscriptionHead}INVALID_NOTIFICATION`, translateValues: common };
  return { translateId: head + sentence[0], translateValues: { ...common, ...sentence[1] } };
}

/* ---------------------------------------------------------------- notifications */

/** A notification about a subscription contains its activity as flattened properties. */
const toActivity = (notification: Notification) =>
  ({
    id: notification.activityId,
    type: Number.parseInt(String(notification.activityId ? notification.activityType : notification.status), 10),
    changedData: notification.activityChangedData,
    created_in: notification.activityCreated_in,
    bulk_rowcount: notification.activityBulk_rowcount,
    elementData: notification.elementData,
    elementName: notification.elementName,
    listEntryDisplayString: notification.listEntryDisplayString,
    listName: notification.listName,
    workspaceName: notification.workspaceName,
    originProvider: notification.provider,
    originData: notification.activityOriginData,
    userId: notification.senderId,
    userDisplayname: notification.senderDisplayname,
  }) as Activity;

type NotificationOptions = Options & { useRelativeDates: boolean };

/**
 * Builds the id from the state of the reminder. A past date that is already checked gives
 * REMINDER_OVERDUE_CHECKED, an open future one just REMINDER. With absolute dates neither state
 * matters and the text is REMINDER_DUE_ON.
 */
function describeReminder(notification: Notification, { timezone, useRelativeDates, userSettings }: NotificationOptions): Sentence {
  const title = escapeValues({ title: notification.reminderTitle });
  const makeDate = getUniversalMoment(timezone);
  const due = notification.reminderDate;
  if (!useRelativeDates) {
    // A due date without a time uses the date format alone, so that no invented time appears.
    const format = getDateFormat(isDayDate(due) ? 'date' : 'full', userSettings);
    return ['REMINDER_DUE_ON', { ...title, date: makeDate(due).format(format) }];
  }
  const { text: offset, isOverdue } = describeDueDate(due, makeDate);
  return [`REMINDER${isOverdue ? '_OVERDUE' : ''}${notification.reminderChecked_at ? '_CHECKED' : ''}`, { ...title, offset }];
}

function describeNotification(notification: Notification, options: NotificationOptions): Sentence | undefined {
  const { senderId, senderDisplayname, provider, listName, workspaceName } = notification;
  const entry = notification.listEntryDisplayString;
  const sender = senderId ? senderDisplayname || 'Unknown User' : getProviderName(provider, null, options);
  // Already HTML at this point. It must go into the third parameter of fromSender, since the
  // second one would escape it again.
  const message = commentToHtml(notification.activityMessage, options);
  // Escapes and shortens the texts along with the sender, but adds the values unchanged.
  const fromSender = (tail: string, texts: Record<string, string | null | undefined>, values?: TranslateValues): Sentence => [
    tail,
    { ...toHtmlValues({ sender, ...texts }, options), ...values },
  ];
  switch (notification.notificationType) {
    case notificationTypes.LIST_SHARE:
      return fromSender('LIST_SHARE', { list: listName });
    case notificationTypes.WORKSPACE_SHARE:
      return fromSender('WORKSPACE_SHARE', { workspace: workspaceName });
    case notificationTypes.PERSON_ADDED:
      // With an entry the text names it. Without one, the person was added to several entries and
      // the text names the list.
      return notification.listEntryId
        ? fromSender('PERSON_ADDED', { element: notification.elementName, entry })
        : fromSender('PERSON_ADDED_TO_ENTRIES', { element: notification.elementName, list: listName });
    case notificationTypes.MENTION:
      return notification.listEntryId ? fromSender('MENTION_ENTRY', { entry }, { message }) : fromSender('MENTION', {}, { message });
    case notificationTypes.REMINDER:
      return describeReminder(notification, options);
    case notificationTypes.PRIVATE_CHAT:
      return fromSender('PRIVATE_CHAT', {}, { message });
    case notificationTypes.GROUP_CHAT:
      return fromSender('GROUP_CHAT', { group: workspaceName }, { message });
    case notificationTypes.REACTION:
      return fromSender('REACTION', {}, { message, parentMessage: commentToHtml(notification.activityParentMessage, options) });
    default:
      return undefined;
  }
}

/**
 * A subscription is formatted as the activity it reports, and the other types have their own
 * texts. The defaults and the wrapping are not applied yet.
 */
function formatNotification(notification: Notification, options: NotificationOptions) {
  if (notification.notificationType === notificationTypes.SUBSCRIPTION) {
    const activity = toActivity(notification);
    // the text for a comment ends with the comment itself, which is empty if it has only attachments
    const isWithoutText = activity.type === TYPE.COMMENT && !notification.activityMessage;
    // Falls back to the sentence of the activity feed, which doesn't quote the comment. Without
    // this, the text would end with nothing after it.
    const head = isWithoutText ? 'ACTIVITIES.USER_ACTIVITIES.' : subscriptionHead;
    const { translateId, translateValues } = formatActivity(activity, head, options);
    // Comments in subscriptions may be longer than in the other notifications, which use the
    // default length of shorten.
    const message = commentToHtml(notification.activityMessage, options, 1000);
    // sender is copied from user before the defaults and the wrapping, so each name needs its own
    // entry in defaultValues and wrapValues.
    return { translateId, translateValues: { ...translateValues, message, sender: translateValues.user } };
  }
  const sentence = describeNotification(notification, options);
  // Keeps the id undefined for unknown types instead of joining undefined to the head.
  return { translateId: sentence && `NOTIFICATIONS.TEXTS.${sentence[0]}`, translateValues: sentence?.[1] ?? {} };
}

/* -------------------------------------------------------- defaults and wrapping */

function applyDefaultsAndWrap(given: TranslateValues, defaultValues: TranslateValues, wrapValues: WrapValues = {}) {
  const values = { ...given };
  // Must run before the wrapping, because an empty value in quotes is no longer empty. An empty
  // entry with the default Untitled and brackets becomes [Untitled]. Every falsy value is
  // replaced, so a default for count would also replace 0.
  for (const [key, fallback] of Object.entries(defaultValues)) values[key] ||= fallback;
  for (const [key, pair] of Object.entries(wrapValues)) {
    // A pair that isn't two strings is reported and skipped, and the value stays as it is. Missing
    // values aren't wrapped either, so no markup appears around nothing.
    const isValid = Array.isArray(pair) && pair.length === 2 && pair.every((text) => typeof text === 'string');
    if (!isValid) console.warn(`Invalid wrapValues parameter for ${key}:`, pair);
    else if (values[key] != null) values[key] = `${pair[0]}${values[key]}${pair[1]}`;
  }
  return values;
}

/**
 * Both entry points share these rules. The empty object for defaultValues lets the helpers look up
 * names without checking that it exists.
 */
const commonParameters = {
  userSettings: { type: 'object' },
  wrapValues: { type: ['object', 'undefined'] },
  defaultValues: { type: 'object', default: {} },
  shortenStrings: flag(true),
  detailed: flag(false),
} as const;

/**
 * Both methods validate, build escaped values and only then add defaults and markup. That order
 * matters: markup from wrapValues that was added earlier would be escaped and shown as text.
 */
export const activityFormatter: ActivityFormatter = {
  getTranslationParamsForActivity(parameters) {
    const { activity, translateIdHead, wrapValues, ...options } = validateParameters(parameters, {
      ...commonParameters,
      activity: { type: 'object' },
      translateIdHead: { type: 'string' },
      withoutValues: flag(false),
    });
    const { translateId, translateValues } = formatActivity(activity, translateIdHead, options);
    return { translateId, translateValues: applyDefaultsAndWrap(translateValues, options.defaultValues, wrapValues) };
  },

  getTranslationParamsForNotification(parameters) {
    const { notification, wrapValues, ...options } = validateParameters(parameters, {
      ...commonParameters,
      notification: { type: 'object' },
      timezone: { type: ['string', 'undefined'] },
      useRelativeDates: flag(true),
    });
    const { translateId, translateValues } = formatNotification(notification, options);
    return { translateId, translateValues: applyDefaultsAndWrap(translateValues, options.defaultValues, wrapValues) };
  },
};
