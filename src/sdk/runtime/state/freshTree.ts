import type { StateTree } from '../../types';

/** Returns the state of an SDK without any data. Other keys are created when they are first written. */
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
