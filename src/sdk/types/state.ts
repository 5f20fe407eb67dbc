/** The tree of everything that the SDK knows, and how its resources are read, written and announced. */
import type {
  Access,
  Activity,
  Background,
  CategorySortOrder,
  CurrentUser,
  ElementCategory,
  ListElement,
  ListEntry,
  ListFilter,
  MinimalNotification,
  OrganizationGroup,
  Organizations,
  OwnAccess,
  RecurrenceRule,
  Reminder,
  TagAssignment,
  User,
  UserTag,
  UserTimestamps,
  Uuid,
  View,
  WorkspaceWithLists,
} from '../../shared/records';
import type { Renumbering } from '../../shared/utils/entries/renumbering';
import type { Identifiers, ParameterDescriptions } from './common';
import type { ListSynchronization, WorkspaceSynchronization } from './synchronization';

type ByUuid<Value> = Record<Uuid, Value>;

/** Everything that the SDK knows: an immutable tree. A change makes a new one that shares what stayed. */
export interface StateTree {
  accessToken?: string | null;
  accesses: OwnAccess[];
  elementcategories?: ElementCategory[] | null;
  backgrounds?: Background[] | null;
  organizations?: Organizations;
  users: User[];
  groups?: OrganizationGroup[];
  accessesPerOrganization: Record<number, Access[]>;
  userResourcesSyncTimestamps: Partial<UserTimestamps>;
  workspacesWithLists?: WorkspaceWithLists[];
  currentUser?: CurrentUser | null;
  lastUsedViewIdPerList: Record<number, Uuid>;
  lastUsedViewIdPerWorkspace: Record<number, Uuid>;
  listSynchronizations: Record<number, ListSynchronization>;
  workspaceSynchronizations: Record<number, WorkspaceSynchronization>;
  userTags: UserTag[];
  userTagAssignments: TagAssignment[];
  userViews: ByUuid<View>;
  minimalNewNotifications: MinimalNotification[];
  accessesPerWorkspace: Record<number, Access[]>;
  activitiesPerWorkspace: Record<number, ByUuid<Activity>>;
  viewsPerWorkspace: Record<number, ByUuid<View>>;
  entriesPerList: Record<number, ByUuid<ListEntry>>;
  elementsPerList: Record<number, ByUuid<ListElement>>;
  filtersPerList: Record<number, ByUuid<ListFilter>>;
  viewsPerList: Record<number, ByUuid<View>>;
  activitiesPerList: Record<number, ByUuid<Activity>>;
  categorySortOrdersPerList: Record<number, CategorySortOrder[]>;
  accessesPerList: Record<number, Access[]>;
  recurrenceRulesPerList: Record<number, Record<number, RecurrenceRule>>;
  reminders?: ByUuid<Reminder>;
  dbVersion?: number;
}

export type PublishType = 'ADDED' | 'CHANGED' | 'REMOVED' | 'ACTIVATED' | 'DELETED' | 'NONE';

export interface Publication {
  identifiers: Identifiers;
  publishType: PublishType;
  /** Null: the receivers must load again. */
  resource: any;
  user?: User | null;
  /** Set for changed entries in which only the path is new. */
  renumbered?: Renumbering;
}

/** How one kind of resource is found in the tree, written to it and announced. */
export interface ResourceHandler {
  identifierValidation: ParameterDescriptions;
  get(data: StateTree, identifiers: Identifiers): any;
  /** Changes the given working copy and returns it; null removes the record. */
  set(data: StateTree, identifiers: Identifiers, value: any): StateTree;
  publish(publication: Publication): void;
}
/** By resource kind. */
export type ResourceHandlers = Record<string, ResourceHandler>;
