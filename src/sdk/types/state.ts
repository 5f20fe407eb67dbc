/** The tree with all data of the SDK, and how its resources are read, written and published. */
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
import type { ParameterDescriptions } from '../../shared/utils/validateParameters';
import type { Identifiers } from './common';
import type { Announced, ByUuid, Given, Held, HeldKind, IdentifiersOf } from './resources';
import type { ListSynchronization, WorkspaceSynchronization } from './synchronization';

/** All data of the SDK as an immutable tree. A change returns a new tree that shares everything else. */
export interface StateTree {
  accessToken?: string;
  accesses: OwnAccess[];
  elementcategories?: ElementCategory[];
  backgrounds?: Background[];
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

export interface Publication<Ids = Identifiers, Announced = unknown> {
  identifiers: Ids;
  publishType: PublishType;
  /** Null tells the receivers to reload the data. */
  resource: Announced | null | undefined;
  user?: User | null;
  /** Set for changed entries of which only the path is new. */
  renumbered?: Renumbering;
}

/** Defines how one kind of resource is read from the tree, written to it and published. */
export interface ResourceHandler<Ids = Identifiers, Held = unknown, Given = unknown, Announced = Given> {
  identifierValidation: ParameterDescriptions;
  get(data: StateTree, identifiers: Ids): Held | undefined;
  /** Changes the given working copy and returns it; null removes the record. */
  set(data: StateTree, identifiers: Ids, value: Given | null | undefined): StateTree;
  publish(publication: Publication<Ids, Announced>): void;
}
/** Accepts the identifiers of any action or message, which are validated in every call. */
export type GeneralHandler<Name extends HeldKind> = ResourceHandler<Identifiers, Held<Name>, Given<Name>, Announced<Name>>;
export type ResourceHandlers = { [Name in HeldKind]: ResourceHandler<IdentifiersOf<Name>, Held<Name>, Given<Name>, Announced<Name>> };
