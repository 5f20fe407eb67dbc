import type { StateTree } from '../../types';

/** What an SDK without any data holds. Keys that are absent here exist once something writes them. */
export const makeFreshTree = (): StateTree => ({
  accesses: [],
  users: [],
  accessesPerOrganization: {},
  userResourcesSyncTimestamps: {},
  lastUsedViewIdPerList: {},
  lastUsedViewIdPerWorkspace: {},
  listSynchronizations: {},
  workspaceSynchronizations: {},
  userTags: [],
  userTagAssignments: [],
  userViews: {},
  minimalNewNotifications: [],
  accessesPerWorkspace: {},
  activitiesPerWorkspace: {},
  viewsPerWorkspace: {},
  entriesPerList: {},
  elementsPerList: {},
  filtersPerList: {},
  viewsPerList: {},
  activitiesPerList: {},
  categorySortOrdersPerList: {},
  accessesPerList: {},
  recurrenceRulesPerList: {},
});
