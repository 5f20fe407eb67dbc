import { CODES, type MinimalNotification } from '../records';
import type { TextId } from '../textIds';

export const activityTypes = {
  TYPE: CODES.activityTypes,
  FILTER: CODES.activityFilters,
  CREATED_IN: CODES.activityCreatedIn,
  BULK_ACTIONS: CODES.bulkActions,
} as const;

/** The kind of resource that the activities belong to. */
export const activityModes = CODES.activityModes;

export const notificationTypes = CODES.notificationTypes;

const trigger = <const Id extends string>(id: Id) => ({ id, translateId: `NOTIFICATION_TRIGGERS.${id.toUpperCase()}` });

/** The groups of notification settings. `id` is the key of the group in the settings. */
export const notificationTriggers = {
  GENERAL: trigger('general'),
  ACTIVITIES: trigger('activities'),
  COMMENTS: trigger('comments'),
  MENTIONS: trigger('mentions'),
  REMINDERS: trigger('reminders'),
};

const channel = <const Id extends string>(id: Id, name: string) => ({
  id,
  translateId: `NOTIFICATION_CHANNELS.${name}`,
  descriptionTranslateId: `NOTIFICATION_CHANNEL_DESCRIPTIONS.${name}`,
});

/** The channels of a notification, in the order in which they are displayed. `id` is the key within a group of the settings. */
export const notificationUiTypes = {
  EMAIL: channel('email', 'EMAIL'),
  TOAST: channel('toast', 'TOAST'),
  NOTIFICATION: channel('notification', 'NOTIFICATION'),
  DESKTOP_NOTIFICATION: channel('desktopNotification', 'DESKTOP_NOTIFICATION'),
  PUSH_NOTIFICATION: channel('pushNotification', 'PUSH_NOTIFICATION'),
};

/** The columns that are stored for new notifications. */
export const minimalNewNotificationColumns = [
  'id',
  'uuid',
  'isNew',
  'isRead',
  'isMuted',
  'workspaceId',
  'listId',
  'listEntryId',
  'activityId',
  'activityType',
] as const satisfies readonly (keyof MinimalNotification)[];

/** The origin of a change that was not made by a user. */
interface OriginProvider {
  readonly id: string;
  readonly name: string;
  readonly translateId?: TextId;
  readonly iconClassNames: string;
  readonly iconColor: string;
  readonly iconBackgroundColor: string;
}

const provider = (id: string, name: string, icon: string, iconBackgroundColor: string, translateId?: TextId): OriginProvider => ({
  id,
  name,
  ...(translateId && { translateId }),
  iconClassNames: icon,
  iconColor: '#ffffff',
  iconBackgroundColor,
});

const providers = {
  tavrin: provider('tavrin', 'Tavrin', 'tvi tvi-fendra', '#4972c0'),
  automation: provider('automation', 'Automation', 'tvi tvi-automations-o', '#8463b8', 'ORIGIN_PROVIDERS.AUTOMATION'),
  email: provider('email', 'Email', 'tvi tvi-mail', '#21807b', 'ORIGIN_PROVIDERS.EMAIL'),
  trello: provider('trello', 'Trello', 'tvi tvi-mode-kanban', '#2579b0'),
  asana: provider('asana', 'Asana', 'tvi tvi-to-do2', '#c14c5c'),
  wunderlist: provider('wunderlist', 'Wunderlist', 'tvi tvi-mode-list', '#ba5449'),
  mstodo: provider('mstodo', 'Microsoft To Do', 'tvi tvi-check', '#4972c0'),
};

export const originProviders: Readonly<Record<string, OriginProvider>> & typeof providers = providers;

/** The types of attachments in a comment. */
export const enrichmentTypes = CODES.enrichmentTypes;

/** The types of messages that clients send to others on the same page. */
export const broadcastTypes = CODES.broadcastTypes;
