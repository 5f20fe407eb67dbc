/** Views of one list. */
export const listViewModi = {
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
} as const;

/** Views over many lists. */
export const userViewModi = {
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
} as const;

/** Values that are exchanged between client and server. The client's shared constants must match them. */
export const CODES = {
  accessTypes: { LIST: 'LIST', WORKSPACE: 'WORKSPACE', ORGANIZATION: 'ORGANIZATION' },
  accessProviders: { PUBLIC: 'PUBLIC', PASSWORD: 'PASSWORD' },
  resourceTypes: { LIST: 'LIST', LIST_ELEMENT: 'LIST_ELEMENT', CATEGORY: 'CATEGORY', WORKSPACE: 'WORKSPACE' },
  listVisibilityTypes: { LIST_MEMBERS: 0, LIST_AND_WORKSPACE_MEMBERS: 1 },
  elementRestrictionModes: { DENY_LIST: 'DENY_LIST', ALLOW_LIST: 'ALLOW_LIST' },
  textTypes: { PLAIN: 'plain', HTML: 'html', MARKDOWN: 'markdown' },
  viewTypes: { ...listViewModi, ...userViewModi },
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
  /** The elementId of a filter term that searches all fields. */
  allElementsFilterId: -1,
  /**
   * The number of digits per segment in subentry paths and hierarchy values. Six digits allow 999,999 siblings. More would break the
   * sort order.
   */
  baseLengthOfHierarchyValue: 6,
  /** The sortOrder of the first entry in a list, and the distance to the next one when an entry is moved to the start or end. */
  listEntryReorderConfig: { defaultStart: 1, step: 1 },
  /** If `date` in a field's businessData has this value, the default is the day on which the entry is created. */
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
  /** The events that trigger a webhook. */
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

export type ValueOf<T> = T[keyof T];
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
