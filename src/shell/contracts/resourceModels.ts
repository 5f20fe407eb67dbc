import type { ObservableValue, Unsubscribe } from '../../binding/contracts';
import type {
  Access,
  ActivityPage,
  Background,
  BoardData,
  BoardTotals,
  CalendarData,
  CalendarTotals,
  CategorySortOrder,
  CurrentUser,
  ElementCategory,
  ExportedFiles,
  FileRecord,
  FilterTree,
  LatestActivities,
  List,
  ListElement,
  ListEntry,
  ListFilter,
  ListStatistics,
  ListViewData,
  MinimalNotification,
  OrganizationDetails,
  OrganizationGroup,
  OrganizationResources,
  RecurrenceRule,
  Reminder,
  SearchResult,
  TableAggregations,
  TagAssignment,
  Totals,
  User,
  UserTag,
  View,
  Workspace,
  WorkspaceWithLists,
} from '../../shared/records';
import type { Permission } from '../../shared/roles';
import type { ActionParams } from './sdkClient';

/** Reads through the data SDK. */
export type Load<Result = any, Params = any> = (params?: Params) => angular.IPromise<Result>;
/** Follows the changes that the data SDK reports. */
export type Subscribe<Value = any> = (callback: (value: Value) => unknown) => Unsubscribe;
/** Describes a change for `dispatch`. */
export type BuildAction<Payload = any> = (payload?: Payload) => ActionParams;

interface ById {
  id: number;
}
interface InList {
  listId: number;
}
interface InListByUuid extends InList {
  uuid: string;
}

/** Messages to the other clients that look at the same resource. */
interface Broadcasts {
  broadcast(message: unknown): angular.IPromise<any>;
  onBroadcastMessage: Subscribe;
}

/** What changed in a collection. Lists without a change may be absent. */
export interface Changes<Item> {
  added?: Item[] | null;
  changed?: Item[] | null;
  /** Gone where they were seen: archived or moved. */
  removed?: Item[] | null;
  user?: User | null;
}

export interface EntryChanges extends Changes<ListEntry> {
  /** Deleted for good. */
  deleted?: ListEntry[] | null;
}

export interface ElementChanges extends Changes<ListElement> {
  /** All elements of the list, as they are now. */
  elements: ListElement[];
  elementsMap: Record<string, ListElement>;
}

export interface EntriesModel {
  load: Load<ListEntry[]>;
  count: Load<Totals>;
  loadViaUUID: Load<ListEntry[]>;
  search: Load;
  luceneSearch: Load;
  luceneSearchSubentries: Load<{ entries: ListEntry[]; matchedEntries: Record<string, ListEntry[]> }>;
  loadEntryUsingAllId: Load<ListEntry>;
  loadAggregationsForTableView: Load<TableAggregations>;
  loadAggregationsForKanbanView: Load<BoardTotals>;
  loadForListView: Load<ListViewData>;
  loadForKanbanView: Load<BoardData>;
  applyFilter: Load<ListEntry[]>;
  /** A copy of the entry with values that satisfy the filter, where its terms allow it. */
  tryToMatchFilter: Load<ListEntry>;
  /** The entries that match, at once and without the SDK. */
  applyFilterSync(params: {
    listEntries: readonly ListEntry[];
    filter?: FilterTree | null;
    listElements: readonly ListElement[];
    elementcategories: readonly ElementCategory[] | Readonly<Record<number, ElementCategory>>;
    currentUser?: CurrentUser | null;
    userTagAssignments?: readonly TagAssignment[];
  }): ListEntry[];
  subscribe: Subscribe<EntryChanges>;
  /** Too much has changed to tell: read the entries again. */
  onReloadNeeded: Subscribe<User | undefined>;
  copy: BuildAction;
  moveListEntriesToList: BuildAction;
  bulkAction: BuildAction;
  adjustDatesForDependencies: BuildAction;
  deprecate: BuildAction;
  delete: BuildAction;
  restore: BuildAction;
  saveVolatileSortOrder: BuildAction;
  create(entries: readonly object[]): ActionParams;
}

export interface EntryModel extends Broadcasts {
  load: Load<ListEntry>;
  loadActivities: Load<ActivityPage>;
  subscribe: Subscribe<ListEntry>;
  create: BuildAction;
  submit: BuildAction;
  createSubentry: BuildAction;
  createSubentries: BuildAction;
  update: BuildAction;
  updatePath: BuildAction;
  deprecate: BuildAction;
  delete: BuildAction;
  restore: BuildAction;
  reorder: BuildAction;
  addFiles: BuildAction;
  updateFile: BuildAction;
  uploadFile: BuildAction;
  deprecateFile: BuildAction;
  updateChecklists: BuildAction;
  convertChecklistToSubentries: BuildAction;
}

export interface ElementsModel {
  load: Load<ListElement[]>;
  loadDeprecated: Load<ListElement[]>;
  subscribe: Subscribe<ElementChanges>;
  create: BuildAction;
  sort: BuildAction;
}

export interface ElementModel {
  load: Load<ListElement>;
  subscribe: Subscribe<ListElement>;
  update: BuildAction;
  updateMindmap: BuildAction;
  copy: BuildAction;
  setAsPrimary(): ActionParams;
  migrate: BuildAction;
  deprecate: BuildAction;
  restore: BuildAction;
  delete: BuildAction;
}

export interface ListModel extends Broadcasts {
  load: Load<List>;
  loadStatistics: Load<ListStatistics>;
  loadFormulaBuildingBlocks: Load;
  loadCriticalPaths: Load;
  loadActivities: Load<ActivityPage>;
  loadExportedListFiles: Load<ExportedFiles>;
  loadBackgrounds: Load<Background[]>;
  subscribe: Subscribe<List>;
  transferOwnership: BuildAction;
  update: BuildAction;
  updateVisibility: BuildAction;
  updateBackground: BuildAction;
  publish: BuildAction;
  unpublish: BuildAction;
  deprecate: BuildAction;
  restore: BuildAction;
  delete: BuildAction;
  clone: BuildAction;
  uploadImage: BuildAction;
  deleteImage: BuildAction;
  uploadCoverImage: BuildAction;
  deleteCoverImage: BuildAction;
  transferResourceTagsOwnership: BuildAction;
  moveToWorkspace: BuildAction<{ workspaceId: number; beforeAnchorId?: number | null }>;
}

/** The views of a list, of a workspace or of the user. */
export interface ViewsModel {
  load: Load<View[]>;
  loadPreferred: Load<View>;
  reorder: BuildAction;
  subscribe: Subscribe<Changes<View>>;
  /** The views now and after every change, in their order. */
  stream: Subscribe<View[]>;
}

export interface ViewModelActions {
  subscribe: Subscribe<View>;
  create: BuildAction;
  update: BuildAction;
  deprecate: BuildAction;
}

/** A comment of a list or workspace. */
export interface CommentModel {
  update: BuildAction;
  addReaction: BuildAction;
  deprecateReaction: BuildAction;
  deprecate: BuildAction;
  copyFrom: BuildAction;
  convertToEntry(payload: { entryIdentifiers: InListByUuid }): ActionParams;
}

export interface WorkspaceModel extends Broadcasts {
  load: Load<Workspace>;
  loadActivities: Load<ActivityPage>;
  subscribe: Subscribe<Workspace>;
  transferOwnership: BuildAction;
  transferToOrganization: BuildAction;
  createList: BuildAction;
  createListWithElements: BuildAction;
  reorderLists: BuildAction;
  update: BuildAction;
  deprecate: BuildAction;
  restore: BuildAction;
  clone: BuildAction;
  uploadImage: BuildAction;
  deleteImage: BuildAction;
  uploadCoverImage: BuildAction;
  deleteCoverImage: BuildAction;
}

export interface GlobalEntriesModel {
  search: Load<SearchResult>;
  luceneSearch: Load;
  luceneSearchSubentries: Load;
  load: Load<{ listEntries: ListEntry[]; filteredTotal: number }>;
  loadForCalendarView: Load<CalendarData>;
  loadAggregationsForCalendarView: Load<CalendarTotals>;
  loadForTagsView: Load;
  loadForAssignmentsView: Load;
  loadStatisticsForPemmoApp: Load;
  loadDataForPemmoAppWidget: Load;
  loadStatisticsForQuilloryApp: Load;
  loadAggregationsForCorvanoDashboard: Load;
  loadAggregationsForSelvaroDashboard: Load;
  loadVirtualCategories: Load;
  loadStatisticsForFormsApp: Load;
}

/** Where, and what the user would like to do there. */
export interface PermissionQuery {
  listId?: number | null;
  workspaceId?: number | null;
  organizationId?: number | null;
  permissions: readonly Permission[];
  /** "and" when absent: all are needed. Anything else: one is enough. */
  operator?: string;
  negated?: boolean;
}

/** Answers from the user's own accesses, without asking the service. */
export interface PermissionChecks {
  /** Resolves when the user may, rejects when not. */
  checkPermissions(query: PermissionQuery): angular.IPromise<void>;
  hasPermissions(query: PermissionQuery): angular.IPromise<boolean>;
  /** The first answer, and then every change of it. */
  hasPermissionsStream(query: PermissionQuery): { subscribe: Subscribe<boolean> };
  /** For `setupObservableValue` of a scope: keeps the observable at the answer. */
  setupObservablePermissions(query: PermissionQuery): (observable: ObservableValue<any>) => Unsubscribe;
}

export interface CurrentUserModel extends PermissionChecks {
  load: Load<CurrentUser>;
  loadMatchingAccesses: Load<{ workspaceIds: number[]; listIds: number[] }>;
  loadNewsletterStatus: Load;
  loadUserCalendarView: Load;
  loadUserTagsView: Load;
  loadUserAssignmentsView: Load;
  loadActivities: Load<ActivityPage>;
  loadActivityEnrichments: Load;
  loadLatestActivities: Load<LatestActivities>;
  loadAllListViews: Load;
  luceneSearchComments: Load;
  loadBackgrounds: Load<Background[]>;
  /** Null after a sign-out. */
  subscribe: Subscribe<CurrentUser | null>;
  installApp: BuildAction;
  uninstallApp: BuildAction;
  update: BuildAction;
  updateSettings: BuildAction;
  uploadFile: BuildAction;
  uploadProfileImage: BuildAction;
  uploadCoverImage: BuildAction;
  deleteCoverImage: BuildAction;
  updateBackground: BuildAction;
  delete: BuildAction;
  createEmail: BuildAction;
  deprecateEmail: BuildAction;
  changeApiKey: BuildAction;
  disable2FA: BuildAction;
  deprecateProvider: BuildAction;
  resetOnboarding: BuildAction;
  acceptPrivacyPolicy: BuildAction;
}

export interface AccessTokenModel {
  load: Load<string | null>;
  subscribe: Subscribe<string | null>;
  /** The token that the SDK last reported. */
  get(): string | null;
  getBearer(): string | null;
  getAuthorizationHeader(): { authorization?: string };
}

/** A user with the access through which he reaches the resource. */
export type UserWithAccess = User & { access?: Access };

export interface UsersModel {
  load: Load<User[]>;
  filter: Load;
  count: Load;
  search: Load<User[]>;
  loadSuggestionsForAssignmentsView: Load<User[]>;
  loadAllCollaborators: Load<User[]>;
  loadByIds(ids: readonly number[]): angular.IPromise<User[]>;
}

interface AccessesModel {
  load: Load<Access[]>;
  subscribe: Subscribe<Access[]>;
  create: BuildAction;
  update: BuildAction;
  delete: BuildAction;
}

interface MembersModel {
  load: Load<UserWithAccess[]>;
  loadRegistered: Load<UserWithAccess[]>;
  subscribe: Subscribe<UserWithAccess[]>;
}

/** Makes a record that reads, follows and changes one resource. Making one asks nothing. */
export interface ResourceModels {
  // lists and their content
  entries(identifiers: InList): EntriesModel;
  entry(identifiers: InListByUuid): EntryModel;
  elements(identifiers: InList): ElementsModel;
  element(identifiers: InListByUuid): ElementModel;
  categorySortOrder(identifiers: InList & { elementId: number }): {
    load: Load<CategorySortOrder>;
    subscribe: Subscribe<CategorySortOrder>;
    sort: BuildAction;
  };
  elementcategories(): { load: Load<ElementCategory[]> };
  list(identifiers: ById): ListModel;
  listViews(identifiers: InList): ViewsModel;
  listView(identifiers: InListByUuid): ViewModelActions & { load: Load<View>; migrateMindmap: BuildAction; copy: BuildAction };
  workspaceViews(identifiers: { workspaceId: number }): ViewsModel & { loadUsingAllId: Load<View> };
  workspaceView(identifiers: { workspaceId: number; uuid: string }): ViewModelActions & { load: Load<View> };
  userViews(): ViewsModel & { loadUsingAllId: Load<View> };
  userView(identifiers: { uuid: string }): ViewModelActions;
  listFilters(identifiers: InList): { load: Load<ListFilter[]>; subscribe: Subscribe<Changes<ListFilter>> };
  listFilter(identifiers: InListByUuid): {
    load: Load<ListFilter>;
    subscribe: Subscribe<ListFilter>;
    create: BuildAction;
    update: BuildAction;
    deprecate: BuildAction;
  };
  listFiles(identifiers: InList): { upload: BuildAction; uploadForElement: BuildAction };
  listFile(identifiers: InList & ById): { load: Load<FileRecord> };
  activity(identifiers: InListByUuid): CommentModel;
  workspaceActivity(identifiers: { workspaceId: number; uuid: string }): CommentModel;
  entryActivity(identifiers: InListByUuid & { listEntryUuid: string }): { copyFrom: BuildAction };
  workspace(identifiers: ById): WorkspaceModel;
  workspaces(): { loadDeprecated: Load<WorkspaceWithLists[]>; create: BuildAction };
  recurrenceRules(identifiers: InList): { create: BuildAction };
  recurrenceRule(identifiers: InList & ById): { load: Load<RecurrenceRule>; deprecate: BuildAction };
  globalEntries(): GlobalEntriesModel;
  globalFiles(): { load: Load<{ files: FileRecord[]; total: number }> };

  // people and rights
  accesses(): { load: Load<Access[]>; subscribe: Subscribe<void> };
  currentUser(): CurrentUserModel;
  accessToken(): AccessTokenModel;
  user(identifiers: ById): { load: Load<User>; invite: BuildAction; updateInOrganization: BuildAction };
  users(): UsersModel;
  groups(): {
    load: Load<OrganizationGroup[]>;
    loadByIds(ids: readonly number[]): angular.IPromise<OrganizationGroup[]>;
    subscribe: Subscribe<Changes<OrganizationGroup>>;
  };
  group(identifiers: ById): { load: Load<OrganizationGroup>; subscribe: Subscribe<OrganizationGroup> };
  organization(identifiers: ById): {
    loadActivities: Load<ActivityPage>;
    loadResources: Load<OrganizationResources>;
    loadDetails: Load<OrganizationDetails>;
    update: BuildAction;
    uploadImage: BuildAction;
    deleteImage: BuildAction;
    uploadCoverImage: BuildAction;
    deleteCoverImage: BuildAction;
  };
  organizationAccesses(identifiers: { organizationId: number }): AccessesModel;
  organizationGroups(identifiers: { organizationId: number }): {
    load: Load<OrganizationGroup[]>;
    createGroup: BuildAction;
    subscribe: Subscribe<OrganizationGroup[]>;
  };
  organizationGroup(identifiers: ById & { organizationId: number }): {
    load: Load<OrganizationGroup>;
    loadUsers: Load<User[]>;
    loadSubgroups: Load<OrganizationGroup[]>;
    update: BuildAction;
    delete: BuildAction;
    addUser: BuildAction;
    removeUser: BuildAction;
    addSubgroup: BuildAction;
    removeSubgroup: BuildAction;
  };
  organizationUser(identifiers: ById & { organizationId: number }): { loadGroups: Load<OrganizationGroup[]> };
  listAccesses(identifiers: InList): AccessesModel & { resolveUsers: Load<UserWithAccess[]> };
  listUsers(identifiers: InList): MembersModel & {
    search(params: { query: string; limit?: number }): angular.IPromise<{ total: number; users: UserWithAccess[] }>;
    replace: BuildAction;
  };
  workspaceAccesses(identifiers: { workspaceId: number }): AccessesModel & { resolveUsers: Load<UserWithAccess[]> };
  workspaceUsers(identifiers: { workspaceId: number }): MembersModel;

  // the user's own small things
  minimalNewNotifications(): {
    load: Load<MinimalNotification[]>;
    subscribe: Subscribe<MinimalNotification[]>;
    markAsRead: BuildAction;
    markAsNew: BuildAction;
  };
  userTags(): { load: Load<UserTag[]>; subscribe: Subscribe<UserTag[]>; create: BuildAction; update: BuildAction };
  userTagAssignments(): {
    load: Load<TagAssignment[]>;
    subscribe: Subscribe<TagAssignment[]>;
    assign: BuildAction;
    remove: BuildAction;
    removeAllFromList: BuildAction;
  };
  reminders(): { subscribe: Subscribe<Changes<Reminder> & { activated?: Reminder[]; reloadNeeded?: boolean }> };
  reminder(identifiers: { uuid: string }): { create: BuildAction; update: BuildAction; deprecate: BuildAction };
}
