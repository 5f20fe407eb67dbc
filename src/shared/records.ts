/**
 * The records that travel between client and service, over HTTP and over the push socket.
 * Types only, apart from two constants: CODES (numbers and texts that both sides must agree on)
 * and ELEMENT_CATEGORIES (the seed of GET /api/v1/elementcategories).
 */

/* ---------------------------------------------------------------- scalars */

/** ISO 8601, UTC, milliseconds: "2024-03-05T08:00:00.000Z". Compared as text by the client. */
export type Stamp = string;
/** A day without time: "2024-03-05". */
export type Day = string;
/** Number, blank, unit in the singular: "3 day", "-1 hour". Units: minute hour day week month year. */
export type Duration = string;
/** Version-4 UUID. Where the client sends one with a new record, the service keeps it. */
export type Uuid = string;
/** 7 to 14 letters and digits, at least one letter; used in addresses. */
export type ShortId = string;
/** id, shortId or uuid of the same record. */
export type AllId = number | string;
/** Type id of an edition. */
export type AppType = 'fendra' | 'pemmo' | 'corvano' | 'murmo' | 'quillory' | 'quessa' | 'selvaro';
export type Json = null | boolean | number | string | Json[] | { [key: string]: Json };

/* ------------------------------------------------------------------ codes */

/** Values that travel. The client's shared constants must hold the same ones. */
export const CODES = {
  accessTypes: { LIST: 'LIST', WORKSPACE: 'WORKSPACE', ORGANIZATION: 'ORGANIZATION' },
  accessProviders: { PUBLIC: 'PUBLIC', PASSWORD: 'PASSWORD' },
  resourceTypes: { LIST: 'LIST', LIST_ELEMENT: 'LIST_ELEMENT', CATEGORY: 'CATEGORY', WORKSPACE: 'WORKSPACE' },
  listVisibilityTypes: { LIST_MEMBERS: 0, LIST_AND_WORKSPACE_MEMBERS: 1 },
  elementRestrictionModes: { DENY_LIST: 'DENY_LIST', ALLOW_LIST: 'ALLOW_LIST' },
  textTypes: { PLAIN: 'plain', HTML: 'html', MARKDOWN: 'markdown' },
  viewTypes: {
    TABLE: 0,
    GRAPH: 1,
    CALENDAR: 2,
    KANBAN: 3,
    BADGE: 4,
    LIST: 5,
    MINDMAP: 6,
    HIERARCHY: 10,
    MINDMAP_V2: 11,
    GANTT: 12,
    WIKI: 13,
    OUTLINE: 18,
    FORM: 23,
    FILES: 25,
    USER_CALENDAR: 7,
    USER_TAGS: 8,
    USER_ASSIGNMENTS: 9,
    USER_AGENDA: 14,
    USER_TODAY: 15,
    USER_ALL: 16,
    USER_DONE: 17,
    USER_KANBAN: 19,
    USER_RESOURCE_PLANNING: 20,
    USER_GROUPED_BAR_CHART: 21,
    USER_GROUPED_PIE_CHART: 22,
    USER_FILES: 24,
    USER_WIDGETS: 26,
  },
  filterTermModi: {
    STARTS_WITH: 'starts_with',
    ENDS_WITH: 'ends_with',
    CONTAINS: 'contains',
    EQUALS: 'equals',
    EMPTY: 'empty',
    FILLED: 'filled',
    IN_RANGE: 'in_range',
    GREATER_OR_EQUAL: 'greater_or_equal',
    LESS_OR_EQUAL: 'less_or_equal',
    CONTAINS_CURRENT_USER: 'contains_current_user',
  },
  dateTimeFilterModi: {
    EVERYTIME: 0,
    EMPTY: 1,
    FILLED: 2,
    TODAY: 3,
    YESTERDAY: 4,
    TOMORROW: 5,
    THIS_WEEK: 6,
    LAST_WEEK: 7,
    NEXT_WEEK: 8,
    OVERDUE: 9,
    CUSTOM: 10,
    UPCOMING: 11,
    THIS_MONTH: 12,
    LAST_MONTH: 13,
    NEXT_MONTH: 14,
    THIS_YEAR: 15,
    LAST_YEAR: 16,
    NEXT_YEAR: 17,
  },
  /** elementId of a term that searches all elements. */
  allElementsFilterId: -1,
  /** Digits of one segment of a subentry path or hierarchy value: room for 999,999 siblings, or their order breaks. */
  baseLengthOfHierarchyValue: 6,
  /** sortOrder of the first entry of a list, and the distance to a neighbour when an entry goes first or last. */
  listEntryReorderConfig: { defaultStart: 1, step: 1 },
  /** `date` in an element's businessData that means: the day on which the entry is made. */
  dateElementBusinessDataNow: 'now',
  aggregateModi: { SUM: 'SUM', AVG: 'AVG', MIN: 'MIN', MAX: 'MAX' },
  tableAggregations: { EMPTY: 'empty', NOT_EMPTY: 'not_empty', SUM: 'sum', AVG: 'avg', MIN: 'min', MAX: 'max' },
  graphIntervals: { DAYS: 'day', WEEKS: 'week', MONTHS: 'month', YEARS: 'year' },
  activityTypes: {
    CREATED_AT: 1,
    UPDATED_AT: 2,
    DEPRECATED_AT: 3,
    RESTORED_AT: 4,
    DELETED_AT: 5,
    DELETED_ENTRIES: 6,
    COMMENT: 7,
    BULK_COUNT: 8,
    COPIED_AT: 9,
    IMPORTED_AT: 10,
    PUBLISHED_LIST: 11,
    UNPUBLISHED_LIST: 12,
    ALL_DEPENDENCIES_ARE_DONE: 13,
    ADDED_CHECKLIST: 20,
    REMOVED_CHECKLIST: 21,
    CHANGED_CHECKLIST_NAME: 22,
    ADDED_CHECKLIST_ITEM: 23,
    REMOVED_CHECKLIST_ITEM: 24,
    CHANGED_CHECKLIST_ITEM_TEXT: 25,
    CHECKED_CHECKLIST_ITEM: 26,
    UNCHECKED_CHECKLIST_ITEM: 27,
    UPDATED_MULTIPLE_CHECKLIST_ITEMS: 28,
    ADDED_USER_TO_LIST: 30,
    REMOVED_USER_FROM_LIST: 31,
    ADDED_GROUP_TO_LIST: 32,
    REMOVED_GROUP_FROM_LIST: 33,
    ADDED_USER_TO_WORKSPACE: 34,
    REMOVED_USER_FROM_WORKSPACE: 35,
    ADDED_GROUP_TO_WORKSPACE: 36,
    REMOVED_GROUP_FROM_WORKSPACE: 37,
    ADDED_USER_TO_ORGANIZATION: 40,
    REMOVED_USER_FROM_ORGANIZATION: 41,
    CREATED_ORGANIZATION_USER: 42,
    DEPRECATED_ORGANIZATION_USER: 43,
    CREATED_ORGANIZATION_GROUP: 44,
    DEPRECATED_ORGANIZATION_GROUP: 45,
    ADDED_USER_TO_GROUP: 46,
    REMOVED_USER_FROM_GROUP: 47,
    ADDED_SUBGROUP_TO_GROUP: 48,
    REMOVED_SUBGROUP_FROM_GROUP: 49,
    CREATED_AUTOMATION: 50,
    UPDATED_AUTOMATION: 51,
    DEPRECATED_AUTOMATION: 52,
    ACTIVATED_AUTOMATION: 53,
    DEACTIVATED_AUTOMATION: 54,
    AUTOMATION_RUN: 55,
  },
  activityFilters: { NONE: 0, COMMENTS: 1, SYSTEM_MESSAGES: 2 },
  activityCreatedIn: { ORGANIZATION: 0, WORKSPACE: 1, LIST: 2, LIST_ELEMENT: 3, LIST_ENTRY: 4 },
  bulkActions: { SET: 'set', ADD: 'add', REMOVE: 'remove', REPLACE: 'replace' },
  activityModes: { USER: 'user', WORKSPACE: 'workspace', LIST: 'list', LIST_ENTRY: 'listEntry' },
  enrichmentTypes: { FILE: 'File', LINK: 'Link', LIST_ENTRY: 'ListEntry' },
  broadcastTypes: { TYPING_COMMENT: 'typingComment', RECORDING_AUDIO: 'recordingAudio' },
  notificationTypes: {
    SUBSCRIPTION: 1,
    MENTION: 2,
    PRIVATE_CHAT: 3,
    GROUP_CHAT: 4,
    REACTION: 5,
    REMINDER: 6,
    PERSON_ADDED: 7,
    LIST_SHARE: 8,
    WORKSPACE_SHARE: 9,
  },
  fileProviders: { BOX: 'box', DROPBOX: 'dropbox', GOOGLE_DRIVE: 'googleDrive', ONE_DRIVE: 'oneDrive', LINK: 'link' },
  backgroundTypes: {
    ADMIN_COLOR: 'adminColor',
    ADMIN_IMAGE: 'adminImage',
    ADMIN_TEXTURE: 'adminTexture',
    ADMIN_THEMES: 'adminThemes',
    USER_IMAGE: 'userImage',
    LIST_IMAGE: 'listImage',
  },
  backgroundThemes: {
    LIGHT: 'light',
    DARK: 'dark',
    LIGHT_TRANSPARENT: 'lightTransparent',
    DARK_TRANSPARENT: 'darkTransparent',
    TRON: 'tron',
    MATRIX: 'matrix',
    IRON_MAN: 'ironMan',
  },
  backgroundStyles: { COVER: 'cover', TILE: 'tile' },
  backgroundRoles: { USERDEFAULT: 'userDefault' },
  recurrence: {
    types: { auto: 'auto', task: 'task' },
    frequencies: { daily: 'daily', weekly: 'weekly', monthly: 'monthly', yearly: 'yearly' },
    states: { taskDone: 'taskDone' },
  },
  /** What fires a webhook. */
  triggerTypes: {
    ENTRY_CREATED: 1,
    ENTRY_UPDATED: 2,
    ENTRY_DEPRECATED: 3,
    COMMENT_CREATED: 4,
    ENTRIES_CHANGED_FOR_ELEMENT: 5,
    NEW_NOTIFICATIONS: 6,
  },
  captchaOptions: { tavrin: 'tavrin', recaptcha: 'recaptcha', none: 'none' },
  emailFields: { SUBJECT: 'subject', BODY: 'body', SENDER: 'sender', ATTACHMENTS: 'attachments', DATE: 'date', ASSIGN_TO: 'assignTo' },
  automation: {
    MAX_ACTIONS_COUNT: 20,
    MAX_CONSECUTIVE_ERROR_COUNT: 10,
    triggers: { MATCHED_ENTRY: 'matched-entry-trigger', CREATED_ENTRY: 'created-entry-trigger', UPDATED_ENTRY: 'updated-entry-trigger' },
    actions: {
      CREATE_ENTRY: 'create-entry-action',
      UPDATE_ENTRY: 'update-entry-action',
      DEPRECATE_ENTRY: 'deprecate-entry-action',
      CREATE_ENTRY_COMMENT: 'create-entry-comment-action',
    },
    expressions: {
      CONSTANT: 'constant',
      TEMPLATE: 'template',
      ENTRY_IDENTIFIERS: 'entry-identifiers',
      ENTRY_PROTOTYPE: 'entry-prototype',
      ENTRY_ELEMENT_VALUE: 'entry-element-value',
      ENTRY_REFERENCES_ARRAY: 'entry-references-array',
      AUTOMATION_TRIGGER_ENTRY: 'automation-trigger-entry',
      AUTOMATION_ACTION_ENTRY: 'automation-action-entry',
      AUTOMATION_TRIGGER_TIMESTAMP: 'automation-trigger-timestamp',
      TEXTFIELD_ELEMENT_VALUE: 'textfield-element-value',
      NUMBER_ELEMENT_VALUE: 'number-element-value',
      DATE_ELEMENT_VALUE: 'date-element-value',
      CHECKBOX_ELEMENT_VALUE: 'checkbox-element-value',
      CATEGORIES_ELEMENT_VALUE: 'categories-element-value',
      PERSONS_ELEMENT_VALUE: 'persons-element-value',
      LINK_ELEMENT_VALUE: 'link-element-value',
      REFERENCES_ELEMENT_VALUE: 'references-element-value',
      DEPENDENCIES_ELEMENT_VALUE: 'dependencies-element-value',
      FORMAT_TEXTFIELD_ELEMENT_VALUE: 'format-textfield-element-value',
      FORMAT_NUMBER_ELEMENT_VALUE: 'format-number-element-value',
      FORMAT_DATE_ELEMENT_VALUE: 'format-date-element-value',
      ADD_DURATION_TO_DATE_ELEMENT_VALUE: 'add-duration-to-date-element-value',
    },
  },
} as const;

type ValueOf<T> = T[keyof T];
export type AccessType = ValueOf<typeof CODES.accessTypes>;
export type AccessProvider = ValueOf<typeof CODES.accessProviders>;
export type ResourceType = ValueOf<typeof CODES.resourceTypes>;
export type ListVisibility = ValueOf<typeof CODES.listVisibilityTypes>;
export type TextType = ValueOf<typeof CODES.textTypes>;
export type ViewType = ValueOf<typeof CODES.viewTypes>;
export type FilterTermModus = ValueOf<typeof CODES.filterTermModi>;
export type DateFilterModus = ValueOf<typeof CODES.dateTimeFilterModi>;
export type ActivityType = ValueOf<typeof CODES.activityTypes>;
export type ActivityFilter = ValueOf<typeof CODES.activityFilters>;
export type ActivityCreatedIn = ValueOf<typeof CODES.activityCreatedIn>;
export type NotificationType = ValueOf<typeof CODES.notificationTypes>;
export type TriggerType = ValueOf<typeof CODES.triggerTypes>;
export type ListRoleId =
  'listOwner' | 'listAdmin' | 'listUser' | 'listContributor' | 'commentOnlyListUser' | 'writeOnlyListUser' | 'readOnlyListUser';
export type WorkspaceRoleId =
  'workspaceOwner' | 'workspaceAdmin' | 'workspaceUser' | 'workspaceContributor' | 'commentOnlyWorkspaceUser' | 'readOnlyWorkspaceUser';
export type OrganizationRoleId = 'organizationOwner' | 'organizationAdmin' | 'organizationUser' | 'organizationEditor';
export type RoleId = ListRoleId | WorkspaceRoleId | OrganizationRoleId | 'oauthClientOwner';

/* ----------------------------------------------------------------- shared */

/** Body of every failure: `{ error: ApiError }`. */
export interface ApiError {
  /** "C2", "A9", "UNAUTHENTICATED" ...: what the client compares. */
  code: string;
  statusCode: number;
  name: string;
  message: string;
  description: string;
}

/** An edition's mark on a workspace, list, element, category, background or view. */
export interface ResourceTag {
  appType: AppType;
  tag: string;
  /** True on the tag of the edition that owns the resource. */
  isOwner?: boolean;
}

/** A tag to add or remove. Without appType: the edition of the request's tavrin-app-type header. */
export interface ResourceTagChange {
  resourceType: ResourceType;
  tag: string;
  appType?: AppType;
  workspaceId?: number;
  listId?: number;
  /** LIST_ELEMENT and CATEGORY. */
  elementId?: number;
  /** CATEGORY. */
  categoryId?: number;
}

/** The newest item that an answer returned; the next request starts strictly after it. */
export interface Watermark {
  id: number;
  updated_at: Stamp;
}

export interface Timestamps {
  created_at: Stamp;
  updated_at: Stamp;
  /** Set: removed, can be restored. */
  deprecated_at: Stamp | null;
}

/* ------------------------------------------------------------------ users */

/** A person as other people see it. */
export interface User {
  id: number;
  uuid: Uuid;
  shortId: ShortId;
  username: string;
  fullname: string;
  /** fullname, else username, else the address. */
  displayname: string;
  initials: string;
  /** Primary address; left out for strangers. */
  email?: string;
  /** How many addresses the user has; 0: never invited by mail. */
  emailCount: number;
  /** Address of the picture, or null. */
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
  /** Stands in the link that verifies the address. */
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
  /** The service made the password: forms then send an empty one. */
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
  /** Markup put into the page: an inline SVG or IMG. */
  html: string;
}

/* ----------------------------------------------------------- organizations */

export interface OrganizationSettings {
  /** false: may not be installed; absent: may. */
  installableApps?: Partial<Record<AppType, boolean>>;
  hideAppSelector?: boolean;
  /** Activity mode -> system activities hidden. */
  hideActivitiesInMode?: Record<string, boolean>;
  hideActivityTimestamps?: boolean;
  preventExternalUserAccesses?: boolean;
  /** Empty: none. */
  ipAddressRestrictions?: { addresses: string[] }[];
}

export interface Organization {
  id: number;
  uuid: Uuid;
  shortId: ShortId;
  name: string;
  description: string | null;
  iconClassNames: string | null;
  iconColor: string | null;
  iconBackgroundColor: string | null;
  imageId: number | null;
  coverImageId: number | null;
  /** True: a real organization; false: the private one that every user has. */
  showAsOrganization: boolean;
  allowManualProvisioning: boolean;
  canUsersChangeTheirEmails: boolean;
  canUsersChangeTheirNames: boolean;
  canUsersChangeTheirUsernames: boolean;
  canUsersDeleteThemselves: boolean;
  settings: OrganizationSettings;
  volumeDetails: { userIds: number[] };
  created_at: Stamp;
  updated_at: Stamp;
}

export interface Organizations {
  organizations: Organization[];
  /** The user's own organization. */
  myOrganizationId: number | null;
}

/** For those who may manage the organization. Every flag is sent explicitly. */
export interface OrganizationDetails extends Organization {
  canUsersLoginWithPassword: boolean;
  canUsersLoginWithGoogle: boolean;
  canUsersLoginWithFacebook: boolean;
  canUsersLoginWithMicrosoft: boolean;
  canUsersLoginWithTrello: boolean;
  samlIsEnabled: boolean;
  samlProvisionUsers: boolean;
  samlLoginUrl: string | null;
  samlEntityId: string | null;
  samlCertificate: string | null;
  scimIsEnabled: boolean;
  scimSecret: string | null;
  /** Editions in use. */
  apps: Partial<Record<AppType, { type: AppType; usage?: Json }>>;
}

export interface OrganizationUser extends User {
  emails: Pick<Email, 'email' | 'isPrimary'>[];
  /** Absent: a guest without a role. */
  roleId?: OrganizationRoleId;
  last_seen?: Stamp | null;
  appInstances: Pick<AppInstance, 'appType'>[];
}

export interface OrganizationGroup {
  id: number;
  uuid: Uuid;
  organizationId: number;
  name: string;
  description: string | null;
  /** Direct members. */
  userIds: number[];
  /** Never leads back to the group itself. */
  subgroupIds: number[];
  /** The group of everybody; cannot be changed or deleted. */
  isAllUsers: boolean;
  roleId?: OrganizationRoleId;
}

export interface OrganizationResources {
  users: OrganizationUser[];
  /** People outside who hold an access to a workspace or list of the organization. */
  externalUsers: OrganizationUser[];
  groups: OrganizationGroup[];
  /** Accesses to workspaces and lists, with accessType. */
  accesses: Access[];
  workspaces: Workspace[];
  lists: List[];
}

export interface UserImportResult {
  createdUsers: OrganizationUser[];
  existingOrganizationUsers: OrganizationUser[];
  existingExternalUsers: OrganizationUser[];
}

/* ---------------------------------------------------------------- accesses */

export interface ElementRestrictions {
  mode: ValueOf<typeof CODES.elementRestrictionModes>;
  /** The primary element and static elements can never be withheld. */
  elementIds: number[];
}

/** The holder sees only the entries that match. */
export interface EntryRestrictions {
  filter: FilterTree;
}

/** One grant of a role on one resource, to a user, a group, everybody (PUBLIC) or whoever knows a password. */
export interface Access {
  id: number;
  uuid: Uuid;
  /** userId or groupId, never both; neither with a provider. */
  userId?: number | null;
  groupId?: number | null;
  listId?: number | null;
  workspaceId?: number | null;
  organizationId?: number | null;
  /** In an organization's list of accesses. */
  accessType?: AccessType;
  /** In the user's own list of accesses. */
  resourceType?: AccessType;
  resourceId?: number;
  roleId: RoleId;
  provider?: AccessProvider | null;
  /** PASSWORD only. The password itself never leaves the service. */
  providerData?: { name: string; expires_at: Stamp | null } | null;
  elementRestrictions?: ElementRestrictions | null;
  entryRestrictions?: EntryRestrictions | null;
  created_at: Stamp;
  updated_at: Stamp;
}

/** An own access: one record per resourceType and resourceId. */
export type OwnAccess = Access & { resourceType: AccessType; resourceId: number };

/** users: holders and members of the groups; groups: with all their subgroups. */
export interface AccessesAnswer {
  accesses: Access[];
  users: User[];
  groups: OrganizationGroup[];
}

export interface AccessChange {
  access: Access;
  users: User[];
  groups: OrganizationGroup[];
}

export interface Invitation {
  uuid: Uuid;
  email: string;
  name: string;
  userId: number;
  created_at: Stamp;
}

/* ----------------------------------------------------- workspaces and lists */

export interface Workspace extends Timestamps {
  id: number;
  uuid: Uuid;
  shortId: ShortId;
  name: string;
  description: string | null;
  iconClassNames: string | null;
  iconColor: string | null;
  iconBackgroundColor: string | null;
  imageId: number | null;
  coverImageId: number | null;
  /** Who pays. */
  organizationId: number | null;
  /** The owner. */
  created_by: number;
  settings: Record<string, unknown>;
  /** Data that an edition keeps with the workspace. */
  appData?: Json;
  resourceTags: ResourceTag[];
  /** Ordered by sortOrder; left out where it says nothing new. */
  lists?: List[];
}

export type WorkspaceWithLists = Workspace & { lists: List[] };

/** Written by the service when a calendar is connected. */
export interface CalendarSyncSettings {
  provider: string;
  profileId: string;
  profileName: string;
  calendarId: string;
  calendarName: string;
  calendarLink: string;
  titleElementId?: number;
  dateElementId?: number;
  descriptionElementId?: number | null;
}

/** Keys of add-ons hold their record, or null when off. */
export interface ListSettings {
  /** Entries are made by filling this form view. */
  createEntriesUsingFormViewUUID?: Uuid | null;
  /** false: a task's subentries do not follow its state. */
  autoCheckSubentries?: boolean;
  searchEngineOptimization?: boolean | Json;
  calendarSync?: CalendarSyncSettings | null;
  iCalLink?: { hash: string; summaryElementId?: number; dateElementId?: number; descriptionElementId?: number } | null;
  /** elementIds: mail field -> element, -1 for none. */
  emails?: { hash: string; position: 'top' | 'bottom'; elementIds: Record<string, number> } | null;
  colorfulEntries?: { categoriesElementUuid: Uuid } | null;
  [key: string]: unknown;
}

export interface List extends Timestamps {
  id: number;
  uuid: Uuid;
  shortId: ShortId;
  workspaceId: number;
  name: string;
  description: string | null;
  iconClassNames: string | null;
  iconColor: string | null;
  iconBackgroundColor: string | null;
  /** The list's own word for an entry. */
  itemName: string | null;
  itemNamePlural: string | null;
  /** View type of the first view. */
  defaultViewModus: ViewType;
  settings: ListSettings;
  visibility: ListVisibility;
  isPublic: boolean;
  /** The grant to everybody; null unless isPublic. */
  publicAccess: { provider: 'PUBLIC'; roleId: ListRoleId } | null;
  /** True while an import or copy still fills the list. */
  isBuilding: boolean;
  /** 1 to n within the workspace. */
  sortOrder: number;
  backgroundId: number | null;
  imageId: number | null;
  coverImageId: number | null;
  resourceTags: ResourceTag[];
  /** The owner. */
  created_by: number;
}

export interface ListStatistics {
  entriesTotal: number;
  userListAccesses: number;
  groupListAccesses: number;
  lastActivityCreatedAt: Stamp | null;
}

/** Newest change per kind. null: nothing to download. Every key is always sent. */
export interface ListTimestamps {
  listEntries: Stamp | null;
  listElements: Stamp | null;
  categorySortOrders: Stamp | null;
  views: Stamp | null;
  filters: Stamp | null;
  recurrenceRules: Stamp | null;
  deletedListEntries: Stamp | null;
  activities: Stamp | null;
  comments: Stamp | null;
  listAccesses: Stamp | null;
  listEntryCount: number;
  /** Constant; a change makes every client download the list anew. */
  syncId: string;
}

export interface WorkspaceTimestamps {
  activities: Stamp | null;
  comments: Stamp | null;
  accesses: Stamp | null;
  views: Stamp | null;
}

export interface Delta<T> {
  created: T[];
  updated: T[];
  deprecated: T[];
}

/** null entries or activities: too much changed, read the list again. */
export interface ListDeltas {
  listEntriesDelta: Delta<ListEntry> | null;
  listElementsDelta: Delta<ListElement>;
  listActivitiesDelta: Delta<Activity> | null;
}

/* ---------------------------------------------------------------- elements */

export type ElementCategoryName =
  | 'Textfield'
  | 'Number'
  | 'Link'
  | 'Date'
  | 'Checkbox'
  | 'Categories'
  | 'Persons'
  | 'Files'
  | 'References'
  | 'Formula'
  | 'Subentries'
  | 'Dependencies'
  | 'Hierarchy'
  | 'Created_at'
  | 'Updated_at'
  | 'Deprecated_at'
  | 'Created_by'
  | 'Updated_by'
  | 'Deprecated_by';

export interface ValueKeyDefinition {
  type: 'text' | 'float' | 'datetime' | 'boolean' | 'array' | 'object';
  /** Exactly one key of a category that is not static. */
  primary?: true;
  /** The client may send the key with a new entry; others are computed by the service. */
  createColumnInDatabase: boolean;
}

/** The type of an element. */
export interface ElementCategory {
  id: number;
  name: ElementCategoryName;
  /** "ELEMENTCATEGORIES." and the name in capitals. */
  translateId: string;
  explanationTranslateId: string;
  /** Stands for a column of the entry; its elements are never made, changed or removed by users. */
  isStatic: boolean;
  /** At most one element per list. */
  singleton: boolean;
  /** Column (static) or suffix by which entries are sorted. */
  sortKey: string;
  /** Keys of a filter term, the main one first. */
  filterKeys: string[];
  /** Suffix -> definition. The key of a value is the element's uuid, "_" and the suffix. */
  businessDataDefinition: Record<string, ValueKeyDefinition>;
  businessDataDefaults: Record<string, unknown>;
  elementDataDefaults: Record<string, unknown>;
  /** Bulk actions on the value. */
  canSet: boolean;
  canAdd: boolean;
  canRemove: boolean;
  canReplace: boolean;
}

const translated = (name: ElementCategoryName) => ({
  translateId: `ELEMENTCATEGORIES.${name.toUpperCase()}`,
  explanationTranslateId: `ELEMENTCATEGORIES_EXPLANATIONS.${name.toUpperCase()}`,
});
const stored = <T extends ValueKeyDefinition['type']>(type: T) => ({ type, createColumnInDatabase: true });
const computed = <T extends ValueKeyDefinition['type']>(type: T) => ({ type, createColumnInDatabase: false });
const primary = <T extends { type: ValueKeyDefinition['type']; createColumnInDatabase: boolean }>(key: T) => ({
  ...key,
  primary: true as const,
});
const category = (
  id: number,
  name: ElementCategoryName,
  sortKey: string,
  filterKeys: string[],
  bulk: string,
  businessDataDefinition: Record<string, ValueKeyDefinition>,
  businessDataDefaults: Record<string, unknown> = {},
  elementDataDefaults: Record<string, unknown> = {},
): ElementCategory => ({
  id,
  name,
  ...translated(name),
  isStatic: false,
  singleton: name === 'Hierarchy',
  sortKey,
  filterKeys,
  businessDataDefinition,
  businessDataDefaults,
  elementDataDefaults,
  canSet: bulk.includes('s'),
  canAdd: bulk.includes('a'),
  canRemove: bulk.includes('d'),
  canReplace: bulk.includes('r'),
});
const system = (id: number, name: ElementCategoryName, column: string, filterKeys: string[]): ElementCategory => ({
  ...category(id, name, column, filterKeys, '', {}),
  isStatic: true,
  singleton: true,
});
const DATE_FILTER = ['dateType', 'dateFrom', 'dateTo'];

/**
 * All categories with their value keys: the seed of GET /api/v1/elementcategories, ordered by id.
 * Besides these keys an entry carries the computed copies of DERIVED_VALUE_KEYS.
 */
export const ELEMENT_CATEGORIES: readonly ElementCategory[] = [
  category(
    1,
    'Textfield',
    'text',
    ['text'],
    'sr',
    { text: primary(stored('text')), textType: stored('text') },
    { textType: CODES.textTypes.PLAIN },
  ),
  category(2, 'Number', 'number', ['numberFrom', 'numberTo'], 'sr', { number: primary(stored('float')) }),
  category(3, 'Link', 'link', ['link'], 'sr', { link: primary(stored('text')) }),
  category(
    4,
    'Date',
    'date',
    DATE_FILTER,
    'sr',
    { date: primary(stored('datetime')), endDate: stored('datetime'), hasTime: stored('boolean'), duration: stored('text') },
    { date: null, hasTime: false },
    { highlightOverdue: true },
  ),
  category(5, 'Checkbox', 'checked', ['checked'], 's', { checked: primary(stored('boolean')) }),
  category(
    6,
    'Categories',
    'categories',
    ['filterCategories'],
    'sadr',
    { categories: primary(stored('array')) },
    {},
    { predefinedCategories: [], multiple: true, allowInlineCreation: true },
  ),
  category(7, 'Hierarchy', 'hierarchy', ['level'], '', { hierarchy: primary(computed('text')) }),
  system(8, 'Created_at', 'created_at', DATE_FILTER),
  system(9, 'Updated_at', 'updated_at', DATE_FILTER),
  system(10, 'Deprecated_at', 'deprecated_at', DATE_FILTER),
  system(11, 'Created_by', 'created_by', ['filterPersons']),
  system(12, 'Updated_by', 'updated_by', ['filterPersons']),
  system(13, 'Deprecated_by', 'deprecated_by', ['filterPersons']),
  category(14, 'Persons', 'persons', ['filterPersons'], 'sadr', { persons: primary(stored('array')) }, {}, { multiple: true }),
  category(15, 'Files', 'files', ['text'], '', { files: primary(stored('array')) }),
  category(
    16,
    'References',
    'references',
    ['filterReferences'],
    'sadr',
    { references: primary(stored('array')) },
    {},
    { multiple: true, allowSearch: true, allowCreation: true },
  ),
  category(17, 'Formula', 'value', ['numberFrom', 'numberTo'], '', {
    value: primary(computed('float')),
    valueErrorMessage: computed('text'),
  }),
  category(
    18,
    'Subentries',
    'path',
    ['ancestorUuid', 'lower', 'upper', 'connected', 'includeAncestor', 'path'],
    's',
    { references: primary(stored('array')), connected: stored('boolean'), sortOrder: stored('float') },
    {},
    { showPath: true },
  ),
  category(19, 'Dependencies', 'references', ['filterReferences'], '', {
    references: primary(stored('array')),
    milestone: stored('boolean'),
    tags: stored('object'),
  }),
];

/** Suffixes that only the service writes; every answer with entries carries them. */
export const DERIVED_VALUE_KEYS: Partial<Record<ElementCategoryName, readonly string[]>> = {
  Textfield: ['searchText'],
  Categories: ['categories_sort'],
  Persons: ['persons_sort'],
  Files: ['filesData'],
  References: ['references_sort'],
  Subentries: ['references_sort', 'parents', 'path'],
  Dependencies: ['references_sort'],
};

/** An option of a Categories element. Never taken out of the list: removal sets deprecated_at. */
export interface PredefinedCategory extends Timestamps {
  id: number;
  uuid: Uuid;
  shortId: ShortId;
  name: string;
  colorHex: string;
  sortOrder: number;
  elementId: number;
  listId: number;
  resourceTags: ResourceTag[];
}

export interface NumberFormat {
  name: 'decimal' | 'integer' | 'currency' | string;
  [key: string]: unknown;
}

export interface Currency {
  symbol: string;
  decimal_digits?: number;
  [key: string]: unknown;
}

/** Settings of an element; which keys apply depends on the category. */
export interface ElementData {
  /** Categories, Persons, References: several values; absent counts as true for Categories. */
  multiple?: boolean;
  /** Categories. */
  predefinedCategories?: PredefinedCategory[];
  allowInlineCreation?: boolean;
  /** References: sent by the client; the service resolves it to the next three. */
  childListUUID?: Uuid | null;
  childList?: Pick<List, 'id' | 'uuid' | 'shortId' | 'name'>;
  childListElements?: ListElement[];
  /** Element of the child list that holds the references back. */
  mirrorElementUUID?: Uuid;
  allowSearch?: boolean;
  allowCreation?: boolean;
  /** Subentries. */
  showPath?: boolean;
  hasMirror?: boolean;
  /** Number, Formula. */
  format?: NumberFormat;
  currencyFormat?: Currency | null;
  /** Formula: as typed, and with element uuids in place of names. */
  formula?: string;
  formulaWithIds?: string;
  /** Date. */
  highlightOverdue?: boolean;
  isTimeShown?: boolean;
  /** Hierarchy: document of the old mind map, kept as it comes. */
  mindmapData?: Json;
  [key: string]: unknown;
}

/** A field of a list. */
export interface ListElement extends Timestamps {
  id: number;
  uuid: Uuid;
  shortId: ShortId;
  listId: number;
  name: string;
  /** At most 65535 characters (C15). */
  description: string | null;
  /** Id of the category. */
  elementcategory: number;
  /** Gives the entries their displayString; one Textfield per list. */
  isPrimary: boolean;
  /** 0, 1, 2 ... */
  sortOrder: number;
  /** Default value per suffix for new entries. */
  businessData: Record<string, unknown>;
  elementData: ElementData;
  resourceTags: ResourceTag[];
}

/** Order of the columns or sections of a board: groups of category or user ids, [] for "no value". */
export interface CategorySortOrder {
  listId: number;
  elementId: number;
  sortedCategoryIds: number[][];
}

export interface FormulaBuildingBlock {
  /** Functions with one character after the bracket: "sum()". */
  name: string;
  type: 'Function' | 'Aggregation' | 'Reference' | 'Number' | 'Formula';
  /** -1: any number. */
  parametersCount?: number;
  elementcategory?: number;
  formulaElements?: { name: string; type: 'Number' | 'Formula' }[];
}

export interface ElementMapping {
  /** Source element uuid -> target element uuid, null for "leave out". */
  suggestionsMap: Record<Uuid, Uuid | null>;
  /** Left out while no mapping was stored. */
  suggestionsMap_updated_at?: Stamp;
  sourceListElements: ListElement[];
  targetListElements: ListElement[];
}

/* ----------------------------------------------------------------- entries */

/** Values by category. The key in the entry is `${element.uuid}_${suffix}`. */
export interface EntryValues {
  Textfield: { text: string | null; textType: TextType; searchText: string | null };
  Number: { number: number | null };
  Link: { link: string | null };
  /** Stamp with time, Day without. At most one of endDate and duration. */
  Date: { date: Stamp | Day | null; endDate: Stamp | Day | null; hasTime: boolean | null; duration: Duration | null };
  Checkbox: { checked: boolean | null };
  /** Category ids, and their records in the same order. */
  Categories: { categories: number[]; categories_sort: PredefinedCategory[] };
  Persons: { persons: number[]; persons_sort: User[] };
  Files: { files: number[]; filesData: FileRecord[] };
  References: { references: Uuid[]; references_sort: ReferencedEntry[] };
  Formula: { value: number | null; valueErrorMessage: string | null };
  Subentries: {
    /** Children in order. */
    references: Uuid[];
    references_sort: ReferencedEntry[];
    /** Ancestors from the top down; [] at the top. */
    parents: Uuid[];
    /** Place in the tree: "000002.000001". */
    path: string;
    /** Taken from the parent; false unless said otherwise. */
    connected: boolean;
    /** Order at the top level; null below it. */
    sortOrder: number | null;
  };
  Dependencies: {
    /** Entries that this one depends on. */
    references: Uuid[];
    references_sort: ReferencedEntry[];
    milestone: boolean | null;
    /** Per referenced uuid; none means sf without lag. */
    tags: Record<Uuid, DependencyTag>;
  };
  /** "root.segment.segment", or null. */
  Hierarchy: { hierarchy: string | null };
}

export interface DependencyTag {
  /** Point of this entry, then of the other one: s start, f finish. */
  type: 'fs' | 'ss' | 'sf' | 'ff';
  lag: Duration;
  text: string;
}

/** The short form of an entry inside another one. */
export interface ReferencedEntry {
  id?: number;
  uuid: Uuid;
  shortId?: ShortId;
  listId: number;
  displayString?: string;
  deprecated_at?: Stamp | null;
  /** The caller may not see that entry; nothing but listId and uuid is sent. */
  ACCESS_DENIED?: true;
}

export interface Checklist {
  uuid: Uuid;
  name: string;
  items: { uuid?: Uuid; text: string; checked: boolean }[];
  shouldCheckedItemsBeHidden: boolean;
}

/** Links an entry to its recurrence rule. */
export interface Occurrence {
  ruleId: number;
  /** 0, 1, 2 ... */
  sequence: number;
  /** Absent: computed, not stored as an entry yet. */
  id?: number;
  state?: 'taskDone';
}

/** Where a moved or copied entry comes from. */
export interface EntryOrigin {
  id?: number;
  uuid?: Uuid;
  shortId?: ShortId;
  listId?: number;
  displayString?: string;
  listShortId?: ShortId;
  listName?: string;
  listEntryShortId?: ShortId;
  listEntryDisplayString?: string;
  /** True: moved; false: copied. */
  isListEntryDeprecated?: boolean;
}

export interface EntryColumns extends Timestamps {
  id: number;
  uuid: Uuid;
  shortId: ShortId;
  listId: number;
  /** Text of the primary element. */
  displayString: string;
  /** Manual place in the list, fractions allowed; rises from top to bottom. */
  sortOrder: number;
  created_by: number | null;
  updated_by: number | null;
  deprecated_by: number | null;
  created_by_displayname: string | null;
  updated_by_displayname: string | null;
  checklists: Checklist[];
  comment_count: number;
  occurrence: Occurrence | null;
  /** Import, move or copy: who brought it, and the times at the origin. */
  originProvider?: string | null;
  originData?: EntryOrigin | null;
  origin_created_at?: Stamp | null;
  origin_updated_at?: Stamp | null;
}

/** Fixed columns, then one key per value: see EntryValues. */
export type ListEntry = EntryColumns & { [valueKey: `${string}-${string}-${string}-${string}-${string}_${string}`]: unknown };

/** A new entry as sent: its uuid, what the user entered, nothing computed. */
export type NewEntry = Partial<Pick<EntryColumns, 'created_at' | 'checklists'>> & {
  uuid: Uuid;
  /** A number, or which end of the list; absent: the user's setting, else "lowest". */
  sortOrder?: number | 'highest' | 'lowest';
} & { [valueKey: `${string}-${string}-${string}-${string}-${string}_${string}`]: unknown };

/** Answer with ?include=entries. */
export interface EntryChange {
  /** Null: it no longer exists. */
  entry: ListEntry | null;
  /** Every other entry that the change touched; null: read the list again. */
  entries: ListEntry[] | null;
}

/** Which entries a bulk request means. The name of the "all" flag differs by route. */
export interface EntrySelection {
  /** The listed ones; with the "all" flag: all that match the filter except these. */
  listEntryUuids: Uuid[];
  /** Without terms it counts as none. */
  filter?: FilterTree | null;
}

export interface Totals {
  /** All live entries. */
  total: number;
  /** Those that match the filter. */
  filteredTotal: number;
}

export interface ListViewData {
  listEntries: ListEntry[];
  countData: Totals;
  /** Task lists only. */
  countDataPerGroup?: { todo: Totals; done: Totals };
}

/** Tagged with the ids of its column (and section) under `${uuid}_categories` or `${uuid}_persons`. */
export type BoardCount = Totals & { [valueKey: `${string}_categories` | `${string}_persons`]: number[] };
export type BoardSum = { aggregation: number; filteredAggregation: number } & {
  [valueKey: `${string}_categories` | `${string}_persons`]: number[];
};

export interface BoardTotals {
  kanbanCountData: Totals & { totalPerCell: BoardCount[]; totalPerColumn: BoardCount[]; totalPerSection: BoardCount[] };
  /** Empty arrays when no sum was asked. */
  kanbanAggregationData: { aggregationsPerCell: BoardSum[]; aggregationsPerColumn: BoardSum[]; aggregationsPerSection: BoardSum[] };
}

export interface BoardData extends BoardTotals {
  /** The first entries of every cell, in board order. */
  kanbanData: ListEntry[];
  elementX: ListElement;
  elementY: ListElement | null;
  /** Stored order first, then single values, then combinations that occur. */
  kanbanSortedCategoryIdsX: number[][];
  kanbanSortedCategoryIdsY: number[][];
}

/** Keys: `${uuid}_number_agg` for Number and Formula, `${uuid}_agg` for others. */
export interface TableAggregations extends Totals {
  aggregateBefore: Record<string, number>;
  aggregateAfter: Record<string, number>;
  /** after / before * 100, two decimals; 100 when before is 0. */
  aggregatePercent: Record<string, number>;
}

export interface GraphData extends Totals {
  list: List;
  graphData: { date?: string; groupName?: string; [identifier: string]: number | string | undefined }[];
  minAndMaxValues: { min: Stamp | null; max: Stamp | null };
}

export interface EntrySource {
  listId: number;
  filter?: FilterTree | Record<string, never> | null;
  orderBy?: OrderTerm[] | OrderTerm | null;
}

export interface CalendarSource {
  listId: number;
  dateElementId: number;
  filter?: FilterTree | null;
}

/** Keys of the totals: Day. Empty objects will do. */
export interface CalendarTotals {
  listEntriesTotalPerDay: Record<Day, number>;
  listEntriesFilteredTotalPerDay: Record<Day, number>;
}

export interface CalendarData extends CalendarTotals {
  /** Every entry that touches the range. */
  listEntries: ListEntry[];
  /** Occurrences in the range that are not stored yet: the entry with its dates moved, no id in occurrence. */
  virtualOccurrences: ListEntry[];
}

export interface SearchResult {
  /** Best first. */
  listEntries: ListEntry[];
  thereAreMoreResults: boolean;
  lists?: List[];
  /** All elements of every list named. */
  listElements?: ListElement[];
  workspaces?: Workspace[];
}

export interface RecurrenceRule extends Timestamps {
  id: number;
  listId: number;
  elementId: number;
  /** auto: counted from the start; task: from the current occurrence. */
  type: 'auto' | 'task';
  dateTimeStart: Stamp | null;
  frequency: ValueOf<typeof CODES.recurrence.frequencies>;
  interval: number;
  /** nth 1 or -1: first or last such weekday of the month. */
  byDay?: { weekday: 'MO' | 'TU' | 'WE' | 'TH' | 'FR' | 'SA' | 'SU'; nth?: 1 | -1 }[];
  byMonthDay?: number[];
  /** Inclusive. At most one of until and count. */
  until?: Day;
  count?: number;
  timezone: string;
}

/* ----------------------------------------------------------------- filters */

/** One condition. The compared value stands under the category's filter keys. */
export interface FilterTerm {
  /** Absent in userTags terms; CODES.allElementsFilterId searches all elements with `text`. */
  elementId?: number;
  /** null or absent counts as EQUALS. */
  modus?: FilterTermModus | null;
  negated?: boolean;
  type?: 'userTags';
  tagIds?: number[];
  text?: string;
  link?: string;
  checked?: 'selected' | 'notSelected';
  numberFrom?: number | string | null;
  numberTo?: number | string | null;
  filterCategories?: number[];
  filterPersons?: number[];
  filterReferences?: Uuid[];
  dateType?: DateFilterModus;
  dateFrom?: Stamp | null;
  dateTo?: Stamp | null;
  /** Hierarchy. */
  level?: number | string;
  /** Subentries. */
  lower?: number | null;
  upper?: number | null;
  connected?: boolean | null;
  ancestorUuid?: Uuid | null;
  includeAncestor?: boolean | null;
  path?: string;
  /** Display-only keys of the client are kept. */
  [key: string]: unknown;
}

/** Its terms and nested nodes are all joined by the key under which it stands. */
export interface FilterNode {
  TERMS?: FilterTerm[];
  AND?: FilterNode;
  OR?: FilterNode;
}

/** One key at the top: AND or OR. Without any term it restricts nothing. */
export interface FilterTree {
  AND?: FilterNode;
  OR?: FilterNode;
}

export interface OrderTerm {
  elementId?: number;
  elementShortId?: ShortId;
  /** Column of the entry; also taskIsDone and sourceIndex. */
  column?: string;
  /** Upper or lower case; ascending when absent. */
  direction?: 'asc' | 'desc' | 'ASC' | 'DESC';
}

export interface ListFilter extends Timestamps {
  id: number;
  uuid: Uuid;
  shortId: ShortId;
  listId: number;
  userId: number;
  name: string;
  description: string | null;
  /** Private ones are for their owner alone. */
  isPublic: boolean;
  /** Stored unchanged, unfinished terms included. */
  filterTree: FilterTree;
}

/* ------------------------------------------------------------------- views */

/** A view of a list, a workspace or the user: exactly one of the three owners is set. */
export interface View extends Timestamps {
  id: number;
  uuid: Uuid;
  shortId: ShortId;
  type: ViewType;
  listId?: number | null;
  workspaceId?: number | null;
  /** Owner of a user view; maker of a list view. */
  userId?: number | null;
  name: string;
  description: string | null;
  /** False: only its maker sees it. */
  isPublic: boolean;
  sortOrder: number;
  /** Kept as it comes and replaced whole. FORM: FormSettings. */
  settings: Record<string, unknown>;
  resourceTags?: ResourceTag[];
}

/** What the service itself reads of a FORM view's settings. */
export interface FormSettings {
  pages?: { key: string; title: string; controls: FormControl[]; [key: string]: unknown }[];
  successPage?: { title?: string; text?: string; textType?: TextType; offerToRestartForm?: boolean; centered?: boolean };
  /** What a guest must solve; absent: the service's own challenge. */
  captcha?: ValueOf<typeof CODES.captchaOptions>;
  /** Receivers of a mail per submission. */
  confirmationEmail?: string[] | string;
  confirmationEmailTemplate?: { title: string; text: string; textType: TextType };
  [key: string]: unknown;
}

export interface FormControl {
  key: string;
  type: string;
  title?: string;
  /** Element that the answer goes to. */
  elementId?: number;
  required?: boolean;
  visibility?: 'visible' | 'hidden' | 'confirmationEmailOnly' | 'formOnly';
  /** emailInput: the address typed here gets a confirmation mail too. */
  sendConfirmationEmail?: boolean;
  [key: string]: unknown;
}

/** A filled form: one entry. */
export interface FormSubmission {
  formViewId: number;
  entry: NewEntry;
}

/* -------------------------------------------------------------- activities */

/** A line of a change log, or a comment (type COMMENT). */
export interface Activity {
  id: number;
  uuid: Uuid;
  type: ActivityType;
  created_in: ActivityCreatedIn;
  created_at: Stamp;
  updated_at: Stamp;
  /** A deleted comment stays, with message null and enrichments []. */
  deprecated_at: Stamp | null;
  origin_created_at?: Stamp | null;
  message: string | null;
  /** What changed; shape by type. */
  changedData: ChangedData | null;
  /** Element of the change. */
  changedDataElementId?: number | null;
  elementName?: string;
  elementData?: ElementData;
  isBulk?: boolean;
  bulk_rowcount?: number;
  /** The comment that this one answers. */
  parentUUID: Uuid | null;
  enrichments: Enrichment[];
  reactions: Reaction[];
  receivers?: { userId: number; read_at: Stamp | null }[];
  organizationId?: number | null;
  workspaceId: number | null;
  workspaceShortId?: ShortId;
  workspaceName?: string;
  listId: number | null;
  listShortId?: ShortId;
  listName?: string;
  listEntryId: number | null;
  listEntryUUID: Uuid | null;
  listEntryShortId?: ShortId;
  listEntryDisplayString?: string;
  listEntryDeprecated_at?: Stamp | null;
  /** null: made by originProvider. */
  userId: number | null;
  userDisplayname?: string;
  userFullname?: string;
  userEmail?: string;
  userUsername?: string;
  userInitials?: string;
  userImagelink?: string | null;
  userIsImagePreferred?: boolean;
  originProvider: string | null;
  originData?: { accessName?: string; automationUUID?: Uuid; automationName?: string } | null;
}

/** UPDATED_AT: keyed by suffix or property. */
export interface ValueChange {
  valueFrom?: unknown;
  valueTo?: unknown;
  valueFromAsString?: string;
  valueToAsString?: string;
  valueFromAsStrings?: string[];
  valueToAsStrings?: string[];
  valueFromIsDone?: boolean;
  valueToIsDone?: boolean;
  bulkAction?: ValueOf<typeof CODES.bulkActions>;
}

export interface ChangedData {
  /** CREATED_AT, DEPRECATED_AT of a moved or copied entry. */
  listFrom?: { shortId: ShortId; name: string };
  listTo?: { shortId: ShortId; name: string };
  listEntryFrom?: { isListEntryDeprecated: boolean };
  /** Accesses. */
  user?: { fullname: string };
  group?: { name: string; isAllUsers: boolean };
  /** Checklists. */
  checklist?: { uuid: Uuid; name: string };
  checklistItem?: { text: string };
  checklistItemsFrom?: Checklist['items'];
  from?: { name?: string; text?: string };
  to?: { name?: string; text?: string };
  /** Organization. */
  userDisplayname?: string;
  groupName?: string;
  subgroupName?: string;
  /** Automations. */
  automation?: Automation;
  updatedAutomation?: Automation;
  failedAction?: { uuid: Uuid; error: { message?: string } };
  /** Runs: one key per action that was done. */
  context?: { actions: Record<Uuid, Json> };
  /** UPDATED_AT: ValueChange per key. */
  [key: string]: unknown;
}

/** An attachment of a comment. */
export interface Enrichment {
  uuid: Uuid;
  type: ValueOf<typeof CODES.enrichmentTypes>;
  created_at: Stamp;
  /** File: the id is sent, the record comes back. */
  fileId?: number;
  file?: FileRecord;
  /** Link: only url is sent. */
  data?: { url: string; metadata?: LinkMetadata };
  /** ListEntry. */
  listId?: number;
  listEntryUUID?: Uuid;
}

export interface Reaction {
  uuid: Uuid;
  emoji: string;
  userId: number;
}

/** A new comment as sent. */
export interface NewComment {
  uuid: Uuid;
  message: string;
  created_at: Stamp;
  parentUUID?: Uuid | null;
  enrichments?: Enrichment[];
}

/** Newest first. */
export interface ActivityPage {
  activities: Activity[];
  thereAreMoreResults: boolean;
  total: number;
}

export interface LatestActivities {
  listIds: number[];
  byList: Record<number, Activity | null>;
  byWorkspace: Record<number, Activity | null>;
}

export interface LinkMetadata {
  title?: string;
  description?: string;
  image?: string;
}

/* ------------------------------------------------------------------- files */

export interface FileRecord {
  id: number;
  uuid: Uuid;
  shortId: ShortId;
  /** null: a file of the user. */
  listId: number | null;
  workspaceId?: number | null;
  /** Files element for which it was uploaded; null: a file of the list itself. */
  elementId: number | null;
  fileName: string;
  mimetype: string;
  isImage: boolean;
  /** Bytes; null for a link. */
  size: number | null;
  /** Set: only a link, never fetched by the service. */
  provider: ValueOf<typeof CODES.fileProviders> | null;
  /** Address of a link; else the address at the service. */
  fileUrl: string;
  /** Pixels and seconds. */
  metadata: { width?: number; height?: number; duration?: number };
  userDisplayName: string;
  created_at: Stamp;
  updated_at: Stamp;
  deprecated_at: Stamp | null;
}

/* ------------------------------------- notifications, following, reminders */

/** The columns kept for the list of new notifications. */
export interface MinimalNotification {
  id: number;
  uuid: Uuid;
  isNew: boolean;
  isRead: boolean;
  isMuted: boolean;
  workspaceId: number | null;
  listId: number | null;
  listEntryId: number | null;
  activityId: number | null;
  activityType: ActivityType | null;
}

export interface Notification extends MinimalNotification {
  receiverId: number;
  /** Edition it belongs to, and editions that show it. */
  appType: AppType;
  appTypes: AppType[];
  notificationType: NotificationType;
  /** Activity type of a notification without activity. */
  status?: ActivityType | null;
  created_at: Stamp;
  updated_at: Stamp;
  /** null: caused by `provider`. */
  senderId: number | null;
  senderDisplayname?: string;
  senderFullname?: string;
  senderUsername?: string;
  senderInitials?: string;
  senderImageLink?: string | null;
  senderIsImagePreferred?: boolean;
  provider?: string | null;
  workspaceShortId?: ShortId;
  workspaceName?: string;
  listShortId?: ShortId;
  listName?: string;
  listEntryShortId?: ShortId;
  listEntryDisplayString?: string;
  elementName?: string;
  elementData?: ElementData;
  activityMessage?: string | null;
  activityParentMessage?: string | null;
  activityChangedData?: ChangedData | null;
  activityCreated_in?: ActivityCreatedIn;
  activityBulk_rowcount?: number;
  activityOriginData?: Activity['originData'];
  reminderTitle?: string;
  reminderDate?: Stamp;
  reminderChecked_at?: Stamp | null;
}

/** The user follows a list, a saved filter or an entry. */
export interface Subscription {
  id: number;
  listId: number;
  filterId: number | null;
  listEntryId: number | null;
}

/** In the full listing. `list` is absent when the user can no longer see it. */
export interface SubscriptionDetails extends Subscription {
  list?: List;
  filter?: { name: string };
  listEntry?: ListEntry;
}

export interface Reminder {
  uuid: Uuid;
  userId: number;
  listId: number;
  /** The entry's id. */
  entryId: number;
  /** Relative: the Date element it follows. null: a fixed time. */
  elementId: number | null;
  /** Positive: before the date; negative: after it. */
  offset: Duration | null;
  /** When it goes off; null: never again. */
  alarmDate: Stamp | null;
  isPostponement: boolean;
  checked_at: Stamp | null;
  appTypes: AppType[];
  /** The time it is about. */
  date: Stamp | Day | null;
  title: string;
  listShortId: ShortId;
  listEntryShortId: ShortId;
}

/** Default reminder of one Date element. */
export interface ReminderTemplate {
  uuid: Uuid;
  offset: Duration;
  listId: number;
  elementId: number;
  userId: number;
}

/* -------------------------------------------------------------------- tags */

export interface UserTag {
  id: number;
  uuid: Uuid;
  name: string;
  colorHex: string;
  /** 1 to n. */
  sortOrder: number;
  /** Exactly one per user, from the start; cannot be deleted. */
  isPrimary: boolean;
  deprecated_at: Stamp | null;
}

/** One record per user and entry, also when tagIds is empty. */
export interface TagAssignment {
  id: number;
  uuid: Uuid;
  userId: number;
  listId: number;
  listEntryId: number;
  tagIds: number[];
}

/* ---------------------------------------------------- automations, webhooks */

/** `type` is a value of CODES.automation.expressions; the other keys depend on it. */
export interface AutomationExpression {
  type: ValueOf<typeof CODES.automation.expressions>;
  value?: Json | AutomationExpression;
  values?: AutomationExpression[];
  [key: string]: unknown;
}

export interface AutomationTrigger {
  type: ValueOf<typeof CODES.automation.triggers>;
  /** listId; fromFilter, toFilter; elementUUIDs. */
  inputs: Record<string, AutomationExpression>;
}

export interface AutomationAction {
  /** Made by the client; later steps refer to it. */
  uuid: Uuid;
  type: ValueOf<typeof CODES.automation.actions>;
  /** listId, entryIdentifiers, entryPrototype, message. */
  inputs: Record<string, AutomationExpression>;
}

export interface Automation {
  uuid: Uuid;
  organizationId: number;
  name: string;
  description?: string;
  active: boolean;
  trigger: AutomationTrigger;
  /** In order of execution. */
  actions: AutomationAction[];
  /** Failed runs in a row; above the limit it no longer runs. */
  consecutiveErrorCount: number;
}

/** Runs are activities of type AUTOMATION_RUN with a copy of the automation as it was. */
export interface AutomationRuns {
  activities: Activity[];
  thereAreMoreResults: boolean;
}

export interface Webhook {
  id: number;
  uuid: Uuid;
  /** "msteams", "zapier" ... */
  provider: string;
  triggerType: TriggerType;
  listId: number;
  locale: string;
  url: string;
  created_by: number;
}

/* ----------------------------------------------- backgrounds and templates */

export interface Background {
  id: number;
  type: ValueOf<typeof CODES.backgroundTypes>;
  theme: ValueOf<typeof CODES.backgroundThemes>;
  style: ValueOf<typeof CODES.backgroundStyles> | null;
  colorHex: string | null;
  /** Short id of the image. */
  fileId: ShortId | null;
  previewFileShortId: ShortId | null;
  role?: ValueOf<typeof CODES.backgroundRoles> | null;
  /** "visible", "light-default", "dark-default" per edition. */
  resourceTags: ResourceTag[];
}

/** One of listToClone and workspaceToClone. */
export interface GalleryTemplate {
  id: number;
  uuid: Uuid;
  name: string;
  description: string;
  categoryUUIDReferences: Uuid[];
  listToClone?: Pick<List, 'id' | 'shortId' | 'name'> | null;
  workspaceToClone?: Pick<Workspace, 'id'> | null;
}

export interface GalleryCategory {
  id: number;
  uuid: Uuid;
  title: string;
  /** File ids; the first is the picture. */
  icon: number[];
  /** List that holds the picture. */
  listId: number;
  /** In display order. */
  templateUUIDReferences: Uuid[];
}

export interface Gallery {
  templates: GalleryTemplate[];
  categoryDetails: GalleryCategory[];
  /** Shown to operators. */
  templateErrors: string[];
}

/* ----------------------------------------------------- calendars and import */

export interface CalendarAuthorization {
  provider: string;
  refreshToken: string;
  profile: { id: string; name: string };
  /** connectedListUUID: the calendar feeds that list already. */
  calendars: { id: string; name: string; connectedListUUID?: Uuid | null }[];
}

/** Whole days end on the day after the last one. */
export interface ICalEvent {
  title: string;
  startDate: string;
  endDate?: string;
  /** ISO 8601: "PT1H". */
  duration?: string;
  hasTime: boolean;
  rrule?: string;
  mimetype?: string;
}

export interface CsvPreview {
  name: string;
  /** The one used: , ; : blank or tab. */
  delimiter: string;
  header: {
    name: string;
    isPrimary: boolean;
    elementcategory: number;
    elementcategoryName: ElementCategoryName;
    elementData: Pick<ElementData, 'currencyFormat'>;
  }[];
  /** Keyed by column name. */
  exampleData: Record<string, unknown>[];
}

export interface TrelloImportData {
  boards: { id: string; name: string; idOrganization: string | null; organization: { id: string; name: string } | null }[];
  existingListsByBoardId: Record<string, Pick<List, 'id' | 'shortId' | 'name' | 'created_at'>[]>;
}

export interface TodoImportGroup {
  id: string;
  name: string;
  folders: { id: string; name: string }[];
}

/** Folder name -> folder name -> file name -> file; distinct, readable, without slashes. */
export type ExportedFiles = Record<string, Record<string, Record<string, FileRecord>>>;

/* ------------------------------------------------------------------- oauth */

export interface OAuthClient {
  id: number;
  name: string;
  url: string | null;
  privacyPolicyUrl: string | null;
  termsOfServiceUrl: string | null;
  redirectUri: string;
  isPublic: boolean;
  isFirstParty: boolean;
  created_at: Stamp;
}

/** The secret is shown once and stored hashed. */
export interface OAuthCredentials {
  clientId: string;
  clientSecret: string;
}

export interface OAuthRequest {
  client: Pick<OAuthClient, 'id' | 'name' | 'url' | 'privacyPolicyUrl' | 'termsOfServiceUrl' | 'isFirstParty'>;
  /** "none": no question may be asked. */
  prompt: string;
  hasExistingToken: boolean;
  redirectUri: string;
}

export interface OAuthTokens {
  access_token: string;
  token_type: 'Bearer';
  /** Seconds. */
  expires_in: number;
  refresh_token: string;
}

export type ConnectedApp = Pick<OAuthClient, 'id' | 'name' | 'url' | 'privacyPolicyUrl' | 'termsOfServiceUrl'> & { connected_at: Stamp };

/* ------------------------------------------------------------ transactions */

/** One member of a transaction: the name of the action, what it works on, its payload. */
export interface TransactionMember {
  action: string;
  identifiers: Record<string, unknown>;
  payload?: unknown;
  /** What stood where the payload writes lists whole: what others have changed there since stays. */
  formerValues?: Record<string, unknown>;
}

/** Must hold every entry and list that the members made or changed. */
export interface TransactionAnswer {
  /** By list id; null: read that list again. */
  entriesPerList?: Record<number, ListEntry[] | null>;
  lists?: List[];
  currentUser?: CurrentUser;
}

export interface ReleaseNote {
  id: number;
  text: string;
  textType: TextType;
  /** Comes back in the user's settings as releaseNotesWatermark. */
  watermark: Json;
}

/* ---------------------------------------------------------------- operators */

/** A chart as plain JSON in the form of the client's chart kit. */
export interface ChartConfig {
  type?: string;
  data: { labels: string[]; datasets: { label: string; data: number[]; [key: string]: unknown }[] };
  options?: Json;
}

export interface AdminOrganization {
  id: number;
  name: string;
  owner: { fullname?: string; emails: Pick<Email, 'email'>[] };
  users: AdminMember[];
  externalUsers: AdminMember[];
  showAsOrganization: boolean;
  frozen_at: Stamp | null;
}

export interface AdminMember {
  id: number;
  fullname: string;
  username: string;
  emails: Pick<Email, 'email'>[];
  roleId: OrganizationRoleId | null;
  /** Equal to the organization's id for a primary member. */
  organizationId: number | null;
}

export interface Registration {
  id: number;
  fullname: string;
  language: string;
  apps: AppType[];
  email: string;
  isVerified: boolean;
  registered_at: Stamp;
}

/** One cohort; values[0] is the period of registration. */
export interface RetentionRow {
  date: string;
  total: number;
  values: { date: string; count: number }[];
}

/* -------------------------------------------------------------- push socket */

/** From the service to the client. */
export interface PushMessage {
  messagetype: 'push' | 'sync' | 'broadcast' | 'error' | 'connection' | 'heartbeat';
  /** With `connection`: the id for the header tavrin-spark-id. */
  id?: string;
  modelName?: string;
  action?: 'create' | 'update' | 'delete' | 'activate';
  data?: unknown;
  /** Who made the change. */
  user?: User;
  listIdentifier?: number;
  workspaceIdentifier?: number;
  organizationId?: number;
  workspaceId?: number;
  listId?: number;
  listEntryUuid?: Uuid;
  error?: unknown;
}

/** From the client to the service. */
export interface RoomsMessage {
  messagetype: 'rooms';
  action: 'join' | 'leave';
  rooms: string[];
  /** null: a visitor. */
  accessToken: string | null;
}

/* ------------------------------------------------------- actions by name */

/**
 * What a member of POST /api/v1/actions means: the route that does the same work.
 * ":x" is taken from identifiers, "$x" from payload; after "<-" stands the body: payload, a part of it, or a record.
 * Nothing after the path: no body. Uploads carry files and never come in a transaction.
 */
export const ACTIONS = {
  CREATE_LIST_ENTRY: 'POST lists/:listId/entries <- payload, uuid of identifiers',
  SUBMIT_LIST_ENTRY_FORM: 'POST lists/:listId/forms/$formViewId/entries <- payload.entry, uuid of identifiers',
  CREATE_LIST_ENTRIES_BULK: 'POST lists/:listId/entries-bulk <- payload.entries',
  CREATE_SUBENTRY:
    'POST lists/:listId/entries/:uuid/elements/$listElementUuid/subentries?beforeAnchorUuid=$beforeAnchorUuid <- payload.subentry',
  CREATE_SUBENTRIES_BULK:
    'POST lists/:listId/entries/:uuid/elements/$listElementUuid/subentries-bulk?beforeAnchorUuid=$beforeAnchorUuid <- payload.subentryWrappers',
  UPDATE_LIST_ENTRY: 'PUT lists/:listId/entries/:uuid?include=entries <- payload',
  UPDATE_CHECKLISTS_OF_LIST_ENTRY: 'PUT lists/:listId/entries/:uuid/checklists <- { checklists: payload }',
  CONVERT_CHECKLIST_OF_LIST_ENTRY_TO_SUBENTRIES:
    'PUT lists/:listId/entries/:uuid/checklists/$checklistUuid/convert-to-subentries/$listElementUuid',
  DEPRECATE_LIST_ENTRY: 'DELETE lists/:listId/entries/:uuid?include=entries <- payload',
  DELETE_LIST_ENTRY: 'DELETE lists/:listId/deprecated-entries/:uuid',
  RESTORE_LIST_ENTRY: 'PUT lists/:listId/entries/:uuid/restore?include=entries <- {}',
  REORDER_LIST_ENTRY: 'PUT lists/:listId/entries/:uuid/reorder?include=entries <- payload',
  SAVE_VOLATILE_LIST_SORT_ORDER: 'PUT lists/:listId/entries/save-volatile-sort-order <- payload',
  UPDATE_PATH_OF_LIST_ENTRY: 'PUT lists/:listId/entries/:uuid/path <- payload',
  ADD_FILES_TO_LIST_ENTRY: 'PUT lists/:listId/entries/:uuid <- { [$elementUuid + "_files"]: present ids, then ids of payload.files }',
  UPDATE_LIST_ENTRY_FILE: 'POST lists/:listId/elements/$elementUuid/files/$fileId <- { updateParams }',
  DEPRECATE_LIST_ENTRY_FILE: 'DELETE lists/:listId/listentries/:uuid/elements/$elementUuid/files/$fileId',
  CREATE_LIST_COMMENT: 'POST users/me/lists/:listId/activities <- payload, uuid of identifiers',
  CREATE_LIST_ENTRY_COMMENT: 'POST users/me/lists/:listId/entries/:listEntryUuid/activities <- payload, uuid of identifiers',
  CREATE_WORKSPACE_COMMENT: 'POST users/me/workspaces/:workspaceId/activities <- payload, uuid of identifiers',
  COPY_LIST_ENTRY_COMMENT_FROM_ACTIVITY:
    'POST activities/$sourceActivityIdentifiers.uuid/copy/lists/:listId/entries/:listEntryUuid <- uuid of identifiers',
  COPY_LIST_COMMENT_FROM_ACTIVITY: 'POST activities/$sourceActivityIdentifiers.uuid/copy/lists/:listId <- uuid of identifiers',
  COPY_WORKSPACE_COMMENT_FROM_ACTIVITY:
    'POST activities/$sourceActivityIdentifiers.uuid/copy/workspaces/:workspaceId <- uuid of identifiers',
  UPDATE_LIST_COMMENT: 'PUT lists/:listId/activities/:uuid <- payload',
  UPDATE_WORKSPACE_COMMENT: 'PUT workspaces/:workspaceId/activities/:uuid <- payload',
  ADD_LIST_COMMENT_REACTION: 'POST activities/:uuid/reactions <- payload',
  ADD_WORKSPACE_COMMENT_REACTION: 'POST activities/:uuid/reactions <- payload',
  DEPRECATE_LIST_COMMENT_REACTION: 'DELETE activities/:uuid/reactions/$uuid',
  DEPRECATE_WORKSPACE_COMMENT_REACTION: 'DELETE activities/:uuid/reactions/$uuid',
  DEPRECATE_LIST_COMMENT: 'DELETE lists/:listId/activities/:uuid',
  DEPRECATE_WORKSPACE_COMMENT: 'DELETE workspaces/:workspaceId/activities/:uuid',
  CONVERT_COMMENT_TO_ENTRY: 'POST activities/$activityIdentifiers.uuid/convert/lists/:listId/entries <- { entryPrototype: { uuid } }',
  DEPRECATE_LIST_ENTRIES: 'POST lists/:listId/entries/delete/filter <- payload',
  DELETE_LIST_ENTRIES: 'POST lists/:listId/deprecated-entries/delete/filter <- payload',
  RESTORE_LIST_ENTRIES: 'POST lists/:listId/deprecated-entries/restore/filter <- payload',
  COPY_LIST_ENTRIES: 'POST lists/:listId/entries/copy/filter <- payload',
  MOVE_LIST_ENTRIES_TO_LIST: 'PUT lists/:listId/moveToList/$targetListId <- payload',
  BULK_ACTION_LIST_ENTRIES: 'PUT lists/:listId/elements/$listElementId/entries/filter/$bulkAction <- payload',
  ADJUST_DATES_FOR_DEPENDENCIES: 'PUT lists/:listId/dependencies/$dependencyElementAllId/dates/$dateElementAllId <- payload',
  CREATE_LIST_VIEW: 'POST users/me/lists/:listId/views <- payload, uuid of identifiers',
  COPY_LIST_VIEW: 'POST lists/:listId/views/:uuid/copy <- payload',
  MIGRATE_MINDMAP_VIEW: 'POST lists/:listId/bravinet/:uuid/migrate',
  UPDATE_LIST_VIEW: 'PUT lists/:listId/views/:uuid <- payload',
  REORDER_LIST_VIEW: 'PUT lists/:listId/views/sort <- { toSortAllId: $toSortUuid, beforeAnchorAllId: $beforeAnchorUuid }',
  DEPRECATE_LIST_VIEW: 'DELETE lists/:listId/views/:uuid',
  CREATE_WORKSPACE_VIEW: 'POST workspaces/:workspaceId/views <- payload, uuid of identifiers',
  UPDATE_WORKSPACE_VIEW: 'PUT workspaces/:workspaceId/views/:uuid <- payload',
  REORDER_WORKSPACE_VIEW: 'PUT workspaces/:workspaceId/views/sort <- { toSortAllId: $toSortUuid, beforeAnchorAllId: $beforeAnchorUuid }',
  DEPRECATE_WORKSPACE_VIEW: 'DELETE workspaces/:workspaceId/views/:uuid',
  CREATE_USER_VIEW: 'POST users/me/views <- payload, uuid of identifiers',
  UPDATE_USER_VIEW: 'PUT users/me/views/:uuid <- payload',
  REORDER_USER_VIEW: 'PUT users/me/views/sort <- { toSortAllId: $toSortUuid, beforeAnchorAllId: $beforeAnchorUuid }',
  DEPRECATE_USER_VIEW: 'DELETE users/me/views/:uuid <- payload',
  CREATE_LIST_FILTER: 'POST users/me/lists/:listId/filters <- payload, uuid of identifiers',
  UPDATE_LIST_FILTER: 'PUT lists/:listId/filters/:uuid <- payload',
  DEPRECATE_LIST_FILTER: 'DELETE lists/:listId/filters/:uuid',
  CREATE_LIST_ELEMENT: 'POST lists/:listId/elements <- [payload, uuid and listId of identifiers]',
  COPY_LIST_ELEMENT: 'POST lists/:listId/elements/$uuidOfElementToCopy/copy <- payload',
  UPDATE_LIST_ELEMENT: 'PUT lists/:listId/elements/:uuid <- payload',
  UPDATE_MINDMAP: 'PUT lists/:listId/mind-maps/:uuid <- payload',
  SET_LIST_ELEMENT_AS_PRIMARY: 'PUT lists/:listId/elements/$uuid/setAsPrimary',
  SORT_LIST_ELEMENT: 'PUT lists/:listId/elements/sort <- payload',
  MIGRATE_LIST_ELEMENT: 'PUT lists/:listId/elements/:uuid/migrate <- payload',
  DEPRECATE_LIST_ELEMENT: 'DELETE lists/:listId/elements/:uuid',
  RESTORE_LIST_ELEMENT: 'PUT lists/:listId/elements/:uuid/restore',
  DELETE_LIST_ELEMENT: 'DELETE lists/:listId/deprecated-elements/:uuid',
  UPDATE_LIST: 'PUT lists/:id <- payload',
  UPDATE_LIST_VISIBILITY: 'PUT lists/:id/visibility <- payload',
  UPDATE_LIST_BACKGROUND: 'PUT lists/:id/background <- payload',
  PUBLISH_LIST: 'PUT lists/:id/publish <- payload',
  UNPUBLISH_LIST: 'PUT lists/:id/unpublish <- payload',
  MOVE_LIST_TO_WORKSPACE: 'PUT lists/$listId/move/$workspaceId <- { beforeAnchorId }',
  DEPRECATE_LIST: 'DELETE lists/:id',
  RESTORE_LIST: 'PUT deprecated-lists/:id/restore',
  DELETE_LIST: 'DELETE deprecated-lists/:id',
  CLONE_LIST: 'POST clone/list/:id/workspace/$workspaceId <- { uuid, name, cloneEntries }',
  TRANSFER_LIST_RESOURCE_TAGS_OWNERSHIP: 'PUT lists/:id/apps/$targetAppType/owner',
  TRANSFER_LIST_OWNERSHIP: 'PUT lists/:id/owner/$userId',
  CREATE_LIST: 'POST workspaces/$workspaceId/lists <- payload',
  CREATE_LIST_WITH_ELEMENTS: 'POST workspaces/:workspaceId/lists-with-elements <- payload',
  CREATE_LIST_ACCESS: 'POST lists/:listId/accesses <- payload',
  UPDATE_LIST_ACCESS: 'PUT lists/:listId/accesses/$uuid <- payload',
  DELETE_LIST_ACCESS: 'DELETE lists/:listId/accesses/$uuid',
  REPLACE_LIST_USER: 'PUT lists/:listId/users/$userId/replace <- { replacementUserId }',
  CREATE_WORKSPACE_ACCESS: 'POST workspaces/:workspaceId/accesses <- payload',
  UPDATE_WORKSPACE_ACCESS: 'PUT workspaces/:workspaceId/accesses/$uuid <- { roleId }',
  DELETE_WORKSPACE_ACCESS: 'DELETE workspaces/:workspaceId/accesses/$uuid',
  INVITE_UNREGISTERED_USER: 'POST users/:id/invite <- payload',
  REORDER_LISTS_OF_WORKSPACE: 'PUT workspaces/:id/lists/sort <- payload',
  CREATE_WORKSPACE: 'POST workspaces <- payload',
  UPDATE_WORKSPACE: 'PUT workspaces/:id <- payload',
  DEPRECATE_WORKSPACE: 'DELETE workspaces/:id <- payload',
  CLONE_WORKSPACE: 'POST clone/workspace/:id <- payload',
  RESTORE_WORKSPACE: 'PUT workspaces/:id/restore',
  TRANSFER_WORKSPACE_OWNERSHIP: 'PUT workspaces/:id/owner/$userId',
  TRANSFER_WORKSPACE_TO_ORGANIZATION: 'PUT workspaces/:id/organizations/$organizationId',
  INSTALL_APP: 'POST users/me/app-instances <- payload',
  UNINSTALL_APP: 'DELETE users/me/app-instances <- payload',
  UPDATE_CURRENT_USER: 'PUT users/me/changeProfile <- payload',
  UPDATE_CURRENT_USER_BACKGROUND: 'PUT users/me/background <- payload',
  DELETE_CURRENT_USER: 'DELETE users/me <- payload',
  RESET_ONBOARDING: 'PUT users/me/reset-onboarding',
  UPDATE_USER_SETTINGS: 'PUT users/me/settings <- payload',
  ACCEPT_TERMS: 'PUT users/me/accept-terms <- { terms_accepted_at: payload }',
  ACCEPT_PRIVACY_POLICY: 'PUT users/me/accept-privacy-policy <- payload',
  CREATE_EMAIL: 'POST users/me/emails <- payload',
  DEPRECATE_EMAIL: 'DELETE emails/$emailId',
  DEPRECATE_PROVIDER: 'DELETE users/me/providers/$providerUUID',
  CHANGE_API_KEY: 'PUT users/me/apikey',
  DISABLE_2FA: 'DELETE users/me/twofactor/setup <- payload',
  UPDATE_ORGANIZATION_USER: 'PUT organizations/$organizationId/users/:id <- payload',
  ADD_GROUP_USER: 'POST organizations/:organizationId/groups/:id/users <- payload',
  REMOVE_GROUP_USER: 'DELETE organizations/:organizationId/groups/:id/users/$userId',
  ADD_GROUP_SUBGROUP: 'POST organizations/:organizationId/groups/:id/subgroups <- payload',
  REMOVE_GROUP_SUBGROUP: 'DELETE organizations/:organizationId/groups/:id/subgroups/$subgroupId',
  CREATE_GROUP: 'POST organizations/:organizationId/groups <- payload',
  UPDATE_GROUP: 'PUT organizations/:organizationId/groups/:id <- payload',
  DELETE_GROUP: 'DELETE organizations/:organizationId/groups/:id',
  CREATE_ORGANIZATION_ACCESS: 'POST organizations/:organizationId/accesses <- payload',
  UPDATE_ORGANIZATION_ACCESS: 'PUT organizations/:organizationId/accesses/$uuid <- { roleId }',
  DELETE_ORGANIZATION_ACCESS: 'DELETE organizations/:organizationId/accesses/$uuid',
  UPDATE_ORGANIZATION: 'PUT organizations/:id <- payload',
  CREATE_USER_TAG: 'POST users/me/tags <- payload',
  UPDATE_USER_TAGS: 'PUT users/me/tags <- { tags: payload }',
  ASSIGN_USER_TAG: 'POST users/me/lists/$listId/entries/$listEntryId/tags/$tagId',
  REMOVE_USER_TAG: 'DELETE users/me/lists/$listId/entries/$listEntryId/tags/$tagId',
  REMOVE_ALL_USER_TAGS_FROM_LIST: 'DELETE users/me/lists/$listId/tags',
  MARK_NOTIFICATIONS_AS_READ: 'PUT users/me/notifications <- { update: { isNew: false, isRead: true }, where }',
  MARK_NOTIFICATIONS_AS_NEW: 'PUT users/me/notifications <- { update: { isNew: true, isRead: false }, where }',
  SORT_CATEGORIES: 'PUT lists/:listId/elements/:elementId/kanbanSort <- payload',
  CREATE_REMINDER: 'POST users/me/reminders <- { reminders: [payload, uuid of identifiers] }',
  UPDATE_REMINDER: 'PUT reminders/:uuid <- payload',
  DEPRECATE_REMINDER: 'DELETE reminders/:uuid',
  CREATE_RECURRENCE_RULE: 'POST lists/:listId/elements/$elementId/entries/$entryId/recurrence/rules <- payload.rule',
  DEPRECATE_RECURRENCE_RULE: 'DELETE lists/:listId/recurrence/rules/:id <- payload',
  DELETE_ORGANIZATION_IMAGE: 'DELETE organizations/:id/image',
  DELETE_WORKSPACE_IMAGE: 'DELETE workspaces/:id/image',
  DELETE_LIST_IMAGE: 'DELETE lists/:id/image',
  DELETE_CURRENT_USER_COVER_IMAGE: 'DELETE users/me/cover',
  DELETE_ORGANIZATION_COVER_IMAGE: 'DELETE organizations/:id/cover',
  DELETE_WORKSPACE_COVER_IMAGE: 'DELETE workspaces/:id/cover',
  DELETE_LIST_COVER_IMAGE: 'DELETE lists/:id/cover',
} as const;
