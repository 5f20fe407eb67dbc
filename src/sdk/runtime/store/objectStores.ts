import type { StoreDescriptor } from '../../types';

/**
 * The object stores in the order of their creation. `primaryKey` names the fields that identify a record, in key order.
 * When you change this table, raise `SCHEMA_VERSION`, so that the store is created anew.
 */
export const OBJECT_STORES = {
  ACCESSES: { name: 'accesses', primaryKey: ['resourceType', 'resourceId'] },
  LIST_ENTRIES: { name: 'listEntries', primaryKey: ['listId', 'uuid'] },
  LIST_ELEMENTS: { name: 'listElements', primaryKey: ['listId', 'uuid'] },
  ACTIVITIES: {
    name: 'listActivities',
    primaryKey: ['listId', 'uuid'],
    indices: { created_at: ['listId', 'created_at'], created_at_per_entry: ['listId', 'listEntryUUID', 'created_at'] },
  },
  ACTIVITIES_PER_WORKSPACE: {
    name: 'workspaceActivities',
    primaryKey: ['workspaceId', 'uuid'],
    indices: { created_at: ['workspaceId', 'created_at'] },
  },
  VIEWS: { name: 'listViews', primaryKey: ['listId', 'uuid'] },
  WORKSPACE_VIEWS: { name: 'workspaceViews', primaryKey: ['workspaceId', 'uuid'] },
  USER_VIEWS: { name: 'userViews', primaryKey: ['uuid'] },
  LIST_FILTERS: { name: 'listFilters', primaryKey: ['listId', 'uuid'] },
  RECURRENCE_RULES: { name: 'recurrenceRules', primaryKey: ['listId', 'id'] },
  LIST_SYNCHRONIZATIONS: { name: 'listSynchronizations', primaryKey: ['listId'] },
  WORKSPACE_SYNCHRONIZATIONS: { name: 'workspaceSynchronizations', primaryKey: ['workspaceId'] },
  BACKGROUNDS: { name: 'backgrounds', primaryKey: ['id'] },
  ELEMENTCATEGORIES: { name: 'elementcategories', primaryKey: ['id'] },
  USERS: { name: 'users', primaryKey: ['id'] },
  GROUPS: { name: 'groups', primaryKey: ['id'] },
  USER_TAGS: { name: 'userTags', primaryKey: ['id'] },
  USER_TAG_ASSIGNMENTS: { name: 'userTagAssignments', primaryKey: ['id'] },
  MINIMAL_NEW_NOTIFICATIONS: { name: 'minimalNewNotifications', primaryKey: ['id'] },
  ACTIONS: { name: 'actions', primaryKey: ['uuid'] },
} satisfies Record<string, StoreDescriptor>;
