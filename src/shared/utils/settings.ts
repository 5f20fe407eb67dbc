import { defaults, isPlainObject } from 'lodash-es';
import { activityTypes } from '../constants/activities';
import { userAddons } from '../constants/addons';
import { dateFormats, decimalFormats, startOfTheWeekValues, timeFormats } from '../constants/formats';
import { userViewModi } from '../constants/views';
import type { AppSettings, ChatSettings, NotificationSettings, UserSettings } from '../records';

/** Adds the defaults for missing keys, also in nested objects. Existing values are kept, even null. */
function fillIn(settings: object, defaults: object): void {
  const record = settings as Record<string, unknown>;
  for (const [key, value] of Object.entries(defaults)) {
    if (record[key] === undefined) record[key] = value;
    else if (isPlainObject(record[key]) && isPlainObject(value)) fillIn(record[key] as object, value as object);
  }
}

/* ----------------------------------------------- language, dates and numbers */

type SettingsWithDefaults = UserSettings & { dateFormat: string; timeFormat: string; startOfTheWeek: string; decimalFormat: number };

/** Adds the defaults to the given object itself. */
export function getUserSettingsWithDefaults({ userSettings = {} }: { userSettings?: UserSettings } = {}): SettingsWithDefaults {
  // depends on the format that the user has selected, not on the default
  const timeFormat = userSettings.dateFormat === dateFormats.DMY_DOT ? timeFormats.CLOCK_24 : timeFormats.CLOCK_12;
  fillIn(userSettings, {
    timeFormat,
    dateFormat: dateFormats.MDY_SLASH,
    decimalFormat: decimalFormats.DECIMAL_POINT,
    startOfTheWeek: startOfTheWeekValues.MONDAY.id,
  });
  return userSettings as SettingsWithDefaults;
}

/* ------------------------------------------------- settings of the edition */

const { NONE, COMMENTS } = activityTypes.FILTER;

const channels = (email: boolean, toast: boolean, notification: boolean, desktopNotification: boolean, pushNotification: boolean) => ({
  email,
  toast,
  notification,
  desktopNotification,
  pushNotification,
});

const makeNotificationSettings = () => ({
  general: channels(true, false, true, false, true),
  activities: channels(false, false, true, false, false),
  comments: channels(false, false, true, true, true),
  mentions: channels(true, true, true, true, true),
  reminders: channels(true, true, false, true, true),
});

const makeCommonDefaults = (): AppSettings => ({
  soundEnabled: true,
  createEntrySubscriptionWhenAssigned: true,
  navigationBarListsMenuWorkspaceVisibilityMap: { 'recent-lists': true },
  recentListShortIds: [],
  defaultSortOrderForNewEntries: 'lowest',
  recentListEntries: [],
  recentGlobalSearchQueries: [],
  workspaceActivityFilter: NONE,
  listActivityFilter: NONE,
  userActivityFilter: NONE,
  listEntryActivityFilter: NONE,
  notificationSettings: makeNotificationSettings(),
  textfieldInfoDismissed: false,
  ...infos(false),
  recentListsSettings: { navigationBarListsMenu: true, homeScreen: false },
  userCalendarSettings: null,
  userTagsSettings: null,
  assignmentsViewSettings: null,
  userFilesSettings: {},
});

/** Information that the general edition shows once. */
const infos = (dismissed: boolean) => ({
  listElementSettingsInfoDismissed: dismissed,
  workspaceOnboardingVideoDismissed: dismissed,
  themeOnboardingDismissed: dismissed,
  addElementExampleInDetailsViewDismissed: dismissed,
  taskAddonInfoDismissed: dismissed,
  userAssignmentsInfoDismissed: dismissed,
  userTagsInfoDismissed: dismissed,
});

const makeTaskEditionDefaults = (): Partial<AppSettings> => ({
  navigationBarListsMenuWorkspaceVisibilityMap: {},
  ...infos(true),
  smartListsVisibility: {
    [userViewModi.USER_ASSIGNMENTS]: 'auto',
    [userViewModi.USER_CALENDAR]: 'auto',
    [userViewModi.USER_TAGS]: 'visible',
    [userViewModi.USER_TODAY]: 'visible',
    [userViewModi.USER_AGENDA]: 'visible',
    [userViewModi.USER_ALL]: 'hidden',
    [userViewModi.USER_DONE]: 'hidden',
    [userViewModi.USER_FILES]: 'auto',
  },
  listEntryActivityFilter: COMMENTS,
});

const commentsInFeeds = { workspaceActivityFilter: COMMENTS, listActivityFilter: COMMENTS, userActivityFilter: COMMENTS };

/** `defaults` replace the common defaults. `always` replaces stored values as well. */
interface EditionSettings {
  defaults?: () => Partial<AppSettings>;
  always?: (settings: AppSettings) => Partial<AppSettings>;
}

const editionSettings: Partial<Record<string, EditionSettings>> = {
  pemmo: {
    defaults: makeTaskEditionDefaults,
    always: () => ({ [userAddons.USER_TAGS.key]: {}, ...commentsInFeeds }),
  },
  corvano: {
    defaults: () => ({ ...makeTaskEditionDefaults(), notificationSettingsPerList: {}, ...commentsInFeeds }),
  },
  murmo: {
    defaults: () => ({
      workspaceActivityFilter: COMMENTS,
      listActivityFilter: COMMENTS,
      listEntryActivityFilter: COMMENTS,
      notificationSettings: mapTriggers(makeNotificationSettings(), { email: false, pushNotification: true, desktopNotification: true }),
    }),
    always: ({ notificationSettings, chats }) => ({
      notificationSettings: mapTriggers(notificationSettings, { toast: false, notification: true }),
      chats: (chats ?? []).map((chat) => {
        fillIn(chat, getDefaultChatSettings());
        return chat;
      }),
      createEntrySubscriptionWhenAssigned: false,
    }),
  },
  quillory: {
    defaults: () => ({ quilloryLibraryWorkspaceIds: [], quilloryNewBlockOnEnter: false }),
    always: () => ({ [userAddons.USER_TAGS.key]: {} }),
  },
  quessa: {
    defaults: () => ({ notificationSettingsPerList: {}, formsResultStorageInfoDismissed: false }),
  },
  selvaro: {
    defaults: () => ({ ...infos(true), recentListsSettings: { navigationBarListsMenu: false, homeScreen: false } }),
  },
};

const mapTriggers = (settings: NotificationSettings | null, fixed: Record<string, boolean>): NotificationSettings =>
  Object.fromEntries(Object.entries(settings ?? {}).map(([trigger, values]) => [trigger, { ...values, ...fixed }]));

/** Adds the defaults to the given object itself. */
export function getAppSettingsWithDefaults({
  appSettings = {},
  appType,
}: {
  appSettings?: Partial<AppSettings>;
  appType: string;
}): AppSettings {
  const edition = editionSettings[appType];
  fillIn(appSettings, { ...makeCommonDefaults(), ...edition?.defaults?.() });
  const complete = appSettings as AppSettings;
  return Object.assign(complete, edition?.always?.(complete));
}

/** Returns all settings in a new object. Stored values replace the defaults key by key, without merging nested objects. */
export function getUserSettingsForAppWithDefaults({
  userSettings,
  appSettings,
  appType,
}: {
  userSettings?: UserSettings;
  appSettings?: Partial<AppSettings>;
  appType: string;
}): SettingsWithDefaults & AppSettings {
  const ofEdition = getAppSettingsWithDefaults({ appSettings, appType });
  return defaults({}, getUserSettingsWithDefaults({ userSettings }), ofEdition);
}

const getDefaultChatSettings = (): ChatSettings => ({
  muted_at: null,
  pinned_at: null,
  hidden_at: null,
  marked_as_unread_at: null,
  task_feature_hidden_at: null,
  chatNotifications: 'all',
  topicNotifications: 'all',
  includeTopicMessages: true,
  includeActivities: false,
});
