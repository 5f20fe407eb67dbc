import type { AppType, Json, ShortId, Stamp, Uuid } from './scalars';

/** A person as other people see it. */
export interface User {
  id: number;
  uuid: Uuid;
  shortId: ShortId;
  username: string;
  fullname: string;
  /** fullname, else username, else the e-mail address. */
  displayname: string;
  initials: string;
  /** Primary e-mail address; left out for strangers. */
  email?: string;
  /** Number of the user's e-mail addresses; 0: never invited by mail. */
  emailCount: number;
  /** URL of the picture, or null. */
  imageLink: string | null;
  /** Show the picture rather than the initials. */
  isImagePreferred: boolean;
  description?: string | null;
  coverImageId?: number | null;
  /** The organization that manages the user. */
  organizationId: number | null;
  /** Null: invited, not signed up yet. */
  registered_at: Stamp | null;
}

export interface Email {
  id: number;
  /** Part of the link that verifies the e-mail address. */
  shortId: ShortId;
  email: string;
  /** Exactly one per user. */
  isPrimary: boolean;
  isVerified: boolean;
}

/** A sign-in through an outside provider. */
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
  /** Null: the edition's default background. */
  backgroundId: number | null;
  dark?: boolean;
  transparent?: boolean;
}

/** trigger id -> channel -> on or off. */
export type NotificationSettings = Partial<
  Record<
    'general' | 'activities' | 'comments' | 'mentions' | 'reminders',
    Partial<Record<'email' | 'toast' | 'notification' | 'desktopNotification' | 'pushNotification', boolean>>
  >
>;

/** Stored as sent, key by key; null is a value ("off"), an absent key takes the client's default. */
export interface UserSettings {
  language?: string;
  dateFormat?: string;
  timeFormat?: string;
  startOfTheWeek?: string;
  decimalFormat?: number | string;
  soundEnabled?: boolean;
  sortedWorkspaceIds?: number[] | null;
  desktopBackground?: DeviceBackground;
  tabletBackground?: DeviceBackground;
  mobileBackground?: DeviceBackground;
  notificationSettings?: NotificationSettings;
  defaultSortOrderForNewEntries?: 'highest' | 'lowest';
  releaseNotesWatermark?: Json;
  [key: string]: unknown;
}

export interface ConnectorTokens {
  trello_token?: string | null;
  asana_token?: string | null;
}

/** The signed-in user; always sent whole. */
export interface CurrentUser extends User {
  emails: Email[];
  settings: UserSettings;
  appInstances: AppInstance[];
  providers: UserAuthProvider[];
  /** The server made the password: forms then send an empty one. */
  isPasswordGenerated: boolean;
  isTwoFactorAuthenticationEnabled: boolean;
  /** 8 letters or digits, a hyphen, 32 letters or digits. */
  api_key: string | null;
  tokens: ConnectorTokens;
  /** Operator of the service. */
  isSuperAdmin: boolean;
  /** IANA name. */
  timezone: string | null;
  backgroundId: number | null;
  terms_accepted_at: Stamp | null;
  privacy_policy_accepted_at: Stamp | null;
  /** Comparison test -> group. */
  abTests: Record<string, string>;
}

/** Update times of the user's resources; a changed one makes the client read that kind again. */
export interface UserTimestamps {
  accesses: Stamp | null;
  workspaces: Stamp | null;
  lists: Stamp | null;
  userViews: Stamp | null;
  userTags: Stamp | null;
  userTagAssignments: Stamp | null;
  notifications: Stamp | null;
}

export interface Device {
  deviceToken: string;
  operatingSystem: 'iOS' | 'Android';
}

export interface CaptchaChallenge {
  key: string;
  /** Markup put into the page: an inline SVG or IMG. Empty when the question comes in words. */
  html: string;
  /** In words: the solution is their sum. */
  numbers?: readonly [number, number];
}
