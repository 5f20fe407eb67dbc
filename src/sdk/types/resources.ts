/** The identifiers of each kind of resource, and the types of their values. */
import type {
  Access,
  Activity,
  Background,
  CategorySortOrder,
  CurrentUser,
  ElementCategory,
  List,
  ListElement,
  ListEntry,
  ListFilter,
  MinimalNotification,
  Organization,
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
import type { ListSynchronization, WorkspaceSynchronization } from './synchronization';

export type ByUuid<Value> = Record<Uuid, Value>;

/**
 * An empty object type: kinds with these identifiers exist once in the whole tree, so the compiler
 * demands no field and accepts any object.
 */
type Nothing = Record<never, never>;
interface ById {
  id: number;
}
interface ByList {
  listId: number;
}
interface ByWorkspace {
  workspaceId: number;
}
interface ByOrganization {
  organizationId: number;
}
interface Named {
  uuid: Uuid;
}

/**
 * Each parameter falls back to the one before it, so `Kind<ById, User>` holds, accepts and
 * publishes a `User`. Pass a later parameter only where the forms differ.
 */
interface Kind<Ids, Held, Given = Held, Announced = Given> {
  identifiers: Ids;
  held: Held;
  /** The type that `set` accepts. */
  given: Given;
  /** The type that is published to the pages. */
  announced: Announced;
}
/** Stored by uuid, and passed in the same form or as an array. */
type Collection<Ids, Item> = Kind<Ids, ByUuid<Item>, ByUuid<Item> | readonly Item[]>;

/**
 * The other types look up their parts here by key. A new key also becomes a `HeldKind`, so
 * `ResourceHandlers` then requires a handler for it, while an entry in `StorageHandlers` stays
 * optional.
 */
export interface Resources {
  /**
   * Any value may be given and published, but the held type is null, so no data can be read back
   * through it.
   */
  NO_RESOURCE: Kind<Nothing, null, unknown>;
  ACCESS: Kind<{ resourceType: string; resourceId: number }, OwnAccess>;
  ACCESSES: Kind<Nothing, OwnAccess[]>;
  LIST_ENTRY: Kind<ByList & Named, ListEntry>;
  /**
   * The published form defaults to the given one, so receivers may get either a record by uuid or
   * an array.
   */
  LIST_ENTRIES: Collection<ByList, ListEntry>;
  LIST_ELEMENT: Kind<ByList & Named, ListElement>;
  LIST_ELEMENTS: Collection<ByList, ListElement>;
  USER: Kind<ById, User>;
  USERS: Kind<Nothing, User[]>;
  GROUP: Kind<ById & Partial<ByOrganization>, OrganizationGroup>;
  GROUPS: Kind<Nothing, OrganizationGroup[]>;
  /**
   * Null belongs to the held type itself, so readers must handle it as well as the undefined that
   * `get` may return.
   */
  CURRENT_USER: Kind<Nothing, CurrentUser | null>;
  ACCESSES_PER_LIST: Kind<ByList, Access[]>;
  ACCESSES_PER_WORKSPACE: Kind<ByWorkspace, Access[]>;
  ACCESSES_PER_ORGANIZATION: Kind<ByOrganization, Access[]>;
  WORKSPACES_WITH_LISTS: Kind<Nothing, WorkspaceWithLists[]>;
  LIST: Kind<ById, List>;
  /** responses about a single workspace do not contain its lists */
  WORKSPACE: Kind<ById, WorkspaceWithLists, Omit<WorkspaceWithLists, 'lists'> & Partial<Pick<WorkspaceWithLists, 'lists'>>>;
  /**
   * Needs the uuid of the activity and also that of its entry, unlike `LIST_ACTIVITY`, which has
   * the same value type.
   */
  LIST_ENTRY_ACTIVITY: Kind<ByList & Named & { listEntryUuid: Uuid }, Activity>;
  LIST_ACTIVITY: Kind<ByList & Named, Activity>;
  WORKSPACE_ACTIVITY: Kind<ByWorkspace & Named, Activity>;
  ACTIVITIES: Collection<ByList, Activity>;
  ACTIVITIES_PER_WORKSPACE: Collection<ByWorkspace, Activity>;
  USER_RESOURCES_SYNC_TIMESTAMPS: Kind<Nothing, Partial<UserTimestamps>>;
  ELEMENTCATEGORIES: Kind<Nothing, ElementCategory[]>;
  BACKGROUNDS: Kind<Nothing, Background[]>;
  BACKGROUND: Kind<ById, Background>;
  VIEW: Kind<ByList & Named, View>;
  VIEWS: Collection<ByList, View>;
  WORKSPACE_VIEW: Kind<ByWorkspace & Named, View>;
  WORKSPACE_VIEWS: Collection<ByWorkspace, View>;
  USER_VIEW: Kind<Named, View>;
  USER_VIEWS: Collection<Nothing, View>;
  LIST_FILTER: Kind<ByList & Named, ListFilter>;
  LIST_FILTERS: Collection<ByList, ListFilter>;
  LIST_FILE: Kind<ByList & ById, null, unknown>;
  LAST_USED_VIEW_UUID_PER_LIST: Kind<ByList, Uuid>;
  LAST_USED_VIEW_UUID_PER_WORKSPACE: Kind<ByWorkspace, Uuid>;
  CATEGORY_SORT_ORDERS_PER_LIST: Kind<ByList, CategorySortOrder[]>;
  CATEGORY_SORT_ORDER: Kind<ByList & { elementId: number }, CategorySortOrder>;
  LIST_SYNCHRONIZATIONS: Kind<Nothing, Record<number, ListSynchronization>>;
  LIST_SYNCHRONIZATION: Kind<ByList, ListSynchronization>;
  WORKSPACE_SYNCHRONIZATIONS: Kind<Nothing, Record<number, WorkspaceSynchronization>>;
  WORKSPACE_SYNCHRONIZATION: Kind<ByWorkspace, WorkspaceSynchronization>;
  ORGANIZATION: Kind<ById, Organization>;
  /**
   * Read and written as `Organizations`, but published as a plain array.
   */
  ORGANIZATIONS: Kind<Nothing, Organizations, Organizations, readonly Organization[]>;
  DB_VERSION: Kind<Nothing, number>;
  ACCESS_TOKEN: Kind<Nothing, string>;
  REMINDER: Kind<Named, Reminder>;
  /**
   * Not a `Collection`, because `set` takes only the form by uuid, and the pages receive only an
   * array.
   */
  REMINDERS: Kind<Nothing, ByUuid<Reminder>, ByUuid<Reminder>, readonly Reminder[]>;
  RECURRENCE_RULE: Kind<ByList & ById, RecurrenceRule>;
  /**
   * Keyed by number instead of uuid, so `Collection` does not fit. An array is accepted as well.
   */
  RECURRENCE_RULES: Kind<ByList, Record<number, RecurrenceRule>, Record<number, RecurrenceRule> | readonly RecurrenceRule[]>;
  USER_TAGS: Kind<Nothing, UserTag[]>;
  USER_TAG_ASSIGNMENTS: Kind<Nothing, TagAssignment[]>;
  MINIMAL_NEW_NOTIFICATIONS: Kind<Nothing, MinimalNotification[]>;
}

/** The kinds that are stored in the tree. The others are only loaded. */
export type HeldKind = keyof Resources;
/**
 * A union of names gives a union of identifiers: for `'ACCESSES_PER_LIST' |
 * 'ACCESSES_PER_WORKSPACE'` it is `ByList | ByWorkspace`, and the compiler does not tie either one
 * to its name.
 */
export type IdentifiersOf<Name extends HeldKind> = Resources[Name]['identifiers'];
export type Held<Name extends HeldKind> = Resources[Name]['held'];
/**
 * Null as a request to remove the resource is mostly not included here, so signatures such as
 * `update` add it themselves.
 */
export type Given<Name extends HeldKind> = Resources[Name]['given'];
export type Announced<Name extends HeldKind> = Resources[Name]['announced'];

/** The identifiers of an entry. */
export type EntryIdentifiers = IdentifiersOf<'LIST_ENTRY'>;
