import { CODES, type MinimalNotification } from '../records';

export const activityTypes = {
  TYPE: CODES.activityTypes,
  FILTER: CODES.activityFilters,
  CREATED_IN: CODES.activityCreatedIn,
  BULK_ACTIONS: CODES.bulkActions,
} as const;

/** Owner of a feed. */
export const activityModes = CODES.activityModes;

export const notificationTypes = CODES.notificationTypes;

const trigger = <const Id extends string>(id: Id) => ({ id, translateId: `NOTIFICATION_TRIGGERS.${id.toUpperCase()}` });

/** Groups of notification settings; `id` is the key under which the settings keep the group. */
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

/** Channels of a notification; `id` is the key inside a group of the settings. Screens list them in this order. */
export const notificationUiTypes = {
  EMAIL: channel('email', 'EMAIL'),
  TOAST: channel('toast', 'TOAST'),
  NOTIFICATION: channel('notification', 'NOTIFICATION'),
  DESKTOP_NOTIFICATION: channel('desktopNotification', 'DESKTOP_NOTIFICATION'),
  PUSH_NOTIFICATION: channel('pushNotification', 'PUSH_NOTIFICATION'),
};

/** The columns kept in the store of new notifications. */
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
  readonly translateId?: string;
  readonly iconClassNames: string;
  readonly iconColor: string;
  readonly iconBackgroundColor: string;
}

const provider = (id: string, name: string, icon: string, iconBackgroundColor: string, translateId?: string): OriginProvider => ({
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

/** Attachments of a comment. */
export const enrichmentTypes = CODES.enrichmentTypes;

/** Passing messages to the other clients at the same place. */
export const broadcastTypes = CODES.broadcastTypes;
