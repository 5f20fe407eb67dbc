import type { ActivityFilter } from './codes';
import type { AppType, Json, ShortId, Stamp, Uuid } from './scalars';

/** A user as others see them. */
export interface User {
  id: number;
  uuid: Uuid;
  shortId: ShortId;
  username: string;
  fullname: string;
  /** The full name, or else the username, or else the e-mail address. */
  displayname: string;
  initials: string;
  /** The primary e-mail address. Missing if the caller does not know the user. */
  email?: string;
  /** The number of e-mail addresses. 0 means that the user was never invited by e-mail. */
  emailCount: number;
  /** The URL of the profile image. */
  imageLink: string | null;
  /** Whether to show the image instead of the initials. */
  isImagePreferred: boolean;
  description?: string | null;
  coverImageId?: number | null;
  /** The organization that manages the user. */
  organizationId: number | null;
  /** Null for invited users who have not signed up yet. */
  registered_at: Stamp | null;
}

/** What replaces the name and picture of a person on devices. Nothing else is sent of deleted people. */
export type RenamedPerson = Omit<User, 'uuid' | 'shortId' | 'organizationId' | 'registered_at'> & Partial<User>;

export interface Email {
  id: number;
  /** Part of the link that verifies the e-mail address. */
  shortId: ShortId;
  email: string;
  /** Exactly one per user. */
  isPrimary: boolean;
  isVerified: boolean;
}

/** An account of an external sign-in provider. */
export interface UserAuthProvider {
  uuid: Uuid;
  provider: 'google' | 'apple' | 'microsoft' | 'facebook' | 'trello';
  created_at: Stamp;
}

/** An edition that the user installed. */
export interface AppInstance {
  uuid: Uuid;
  appType: AppType;
  created_at: Stamp;
}

export interface DeviceBackground {
  /** Null means the default background of the edition. */
  backgroundId: number | null;
  dark?: boolean;
  transparent?: boolean;
}

export type NotificationTriggerId = 'general' | 'activities' | 'comments' | 'mentions' | 'reminders';
export type NotificationChannel = 'email' | 'toast' | 'notification' | 'desktopNotification' | 'pushNotification';
export type NotificationSettings = Partial<Record<NotificationTriggerId, Partial<Record<NotificationChannel, boolean>>>>;

export interface ChatSettings {
  muted_at: Stamp | null;
  pinned_at: Stamp | null;
  hidden_at: Stamp | null;
  marked_as_unread_at: Stamp | null;
  task_feature_hidden_at: Stamp | null;
  chatNotifications: string;
  topicNotifications: string;
  includeTopicMessages: boolean;
  includeActivities: boolean;
}

export interface RecentListEntry {
  listId: number;
  uuid: Uuid;
}

export interface RecentSearchQuery {
  value: string;
  created_at: Stamp;
}

export interface RecentListsSettings {
  navigationBarListsMenu?: boolean;
  homeScreen?: boolean;
}

export interface UserTagsSettings {
  /** Whether the user works with several tags, and not only with the primary one. */
  multiple?: boolean;
}

export type SmartListVisibility = 'visible' | 'hidden' | 'auto';

/** The user settings for the current edition. */
export interface AppSettings {
  soundEnabled: boolean;
  createEntrySubscriptionWhenAssigned: boolean;
  navigationBarListsMenuWorkspaceVisibilityMap: Record<string, boolean>;
  recentListShortIds: string[];
  defaultSortOrderForNewEntries: 'highest' | 'lowest';
  recentListEntries: readonly RecentListEntry[];
  recentGlobalSearchQueries: readonly RecentSearchQuery[];
  workspaceActivityFilter: ActivityFilter;
  listActivityFilter: ActivityFilter;
  userActivityFilter: ActivityFilter;
  listEntryActivityFilter: ActivityFilter;
  notificationSettings: NotificationSettings;
  textfieldInfoDismissed: boolean;
  listElementSettingsInfoDismissed: boolean;
  workspaceOnboardingVideoDismissed: boolean;
  themeOnboardingDismissed: boolean;
  addElementExampleInDetailsViewDismissed: boolean;
  taskAddonInfoDismissed: boolean;
  userAssignmentsInfoDismissed: boolean;
  userTagsInfoDismissed: boolean;
  /** Add-ons. Null means that the user has disabled the add-on. */
  recentListsSettings: RecentListsSettings | null;
  userCalendarSettings: object | null;
  userTagsSettings: UserTagsSettings | null;
  assignmentsViewSettings: object | null;
  userFilesSettings: object | null;
  /** Keyed by the type of the view over many lists. */
  smartListsVisibility?: Record<number, SmartListVisibility>;
  notificationSettingsPerList?: Record<number, { muted_at?: Stamp | null } | undefined>;
  chats?: ChatSettings[];
  quilloryLibraryWorkspaceIds?: number[];
  quilloryNewBlockOnEnter?: boolean;
  /** In pixels. */
  quilloryMaxOutlineWidth?: number;
  formsResultStorageInfoDismissed?: boolean;
}

/** Stored key by key, as sent by the client. Null is a value ("off"), and missing keys have the client's defaults. */
export interface UserSettings extends Partial<AppSettings> {
  language?: string;
  dateFormat?: string;
  timeFormat?: string;
  startOfTheWeek?: string;
  decimalFormat?: number | string;
  sortedWorkspaceIds?: number[] | null;
  desktopBackground?: DeviceBackground;
  tabletBackground?: DeviceBackground;
  mobileBackground?: DeviceBackground;
  releaseNotesWatermark?: Json;
  /** False shows an introduction when the user opens the form designer. */
  inAppOnboardingCompleted?: boolean;
}

export interface ConnectorTokens {
  trello_token?: string | null;
  asana_token?: string | null;
}

/** The signed-in user. The response always contains the whole record. */
export interface CurrentUser extends User {
  emails: Email[];
  settings: UserSettings;
  appInstances: AppInstance[];
  providers: UserAuthProvider[];
  /** True if the server has generated the password. Forms then send an empty one. */
  isPasswordGenerated: boolean;
  isTwoFactorAuthenticationEnabled: boolean;
  /** 8 letters or digits, a hyphen, and 32 letters or digits. */
  api_key: string | null;
  tokens: ConnectorTokens;
  /** Whether the user is an operator of the server. */
  isSuperAdmin: boolean;
  /** The IANA name of the time zone. */
  timezone: string | null;
  backgroundId: number | null;
  terms_accepted_at: Stamp | null;
  privacy_policy_accepted_at: Stamp | null;
  /** Maps A/B tests to the user's group. */
  abTests: Record<string, string>;
}

/** The times of the last changes. If one differs, the client reloads that data. */
export interface UserTimestamps {
  accesses: Stamp | null;
  workspaces: Stamp | null;
  lists: Stamp | null;
  userViews: Stamp | null;
  userTags: Stamp | null;
  userTagAssignments: Stamp | null;
  notifications: Stamp | null;
  /** When somebody last changed their name or picture. */
  people: Stamp | null;
  /** When the server was started. */
  startedAt: Stamp;
}

/** The time between two runs of the server. */
export interface ServerPause {
  stopped: Stamp;
  started: Stamp;
}

export interface Device {
  deviceToken: string;
  operatingSystem: 'iOS' | 'Android';
}

export interface CaptchaChallenge {
  key: string;
  /** The markup of the captcha: an inline SVG or an IMG. Empty if the question is asked in words. */
  html: string;
  /** For captchas in words. The solution is the sum of both numbers. */
  numbers?: readonly [number, number];
}
