import type { ObservableValue, Unsubscribe } from '../../binding/contracts';
import type { ActionPayload, LoaderParameters } from '../../sdk/contracts';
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
  FormulaBuildingBlock,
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
  Uuid,
  ValueColumns,
  View,
  Workspace,
  WorkspaceWithLists,
} from '../../shared/records';
import type { Permission } from '../../shared/roles';
import type { ActionName } from '../../shared/sdkConstants';
import type { Renumbering } from '../../shared/utils/entries/renumbering';
import type { ActionParams } from './sdkClient';

/** Makes the argument optional if none of its members is required. */
export type Argument<Value> = [Value] extends [void] ? [] : {} extends Value ? [Value?] : [Value];

/** Loads data with the data SDK. */
export type Load<Result = unknown, Params = void> = (...params: Argument<Params>) => angular.IPromise<Result>;
/**
 * Subscribes to changes that the data SDK reports. With `catchUp`, the callback is also called with the current record if it has just
 * changed, because this could have been missed between loading it and subscribing. Only single records and whole collections support
 * this.
 */
export type Subscribe<Value = unknown> = (callback: (value: Value) => unknown, options?: { catchUp?: boolean }) => Unsubscribe;
/** Creates the description of a change for `dispatch`. */
type BuildAction<Payload> = (...payload: Argument<Payload>) => ActionParams;
/** The builder of an action. `Filled` contains the keys that the resource model adds to the payload itself. */
export type Builds<Name extends ActionName, Filled extends string = never> = BuildAction<
  [Filled] extends [never] ? ActionPayload<Name> : Omit<ActionPayload<Name>, Filled> & Partial<ActionPayload<Name>>
>;

interface ById {
  id: number;
}
interface InList {
  listId: number;
}
interface InListByUuid extends InList {
  uuid: string;
}

/** Sends messages to the other clients that show the same resource. */
interface Broadcasts {
  broadcast(message: unknown): angular.IPromise<unknown>;
  onBroadcastMessage: Subscribe;
}

/** Changes in a collection. Arrays without changes may be missing. */
export interface Changes<Item> {
  added?: Item[] | null;
  changed?: Item[] | null;
  /** Items that were removed from this collection because they were archived or moved. */
  removed?: Item[] | null;
  user?: User | null;
}

export interface EntryChanges extends Changes<ListEntry> {
  /** Permanently deleted items. */
  deleted?: ListEntry[] | null;
  /** Only for pages that observe the tree with `followTree`. See `withRenumbered`. */
  renumbered?: Renumbering;
}

interface ElementChanges extends Changes<ListElement> {
  /** All current elements of the list. */
  elements: ListElement[];
  elementsMap: Record<string, ListElement>;
}

export interface EntriesModel {
  load: Load<ListEntry[], LoaderParameters['LIST_ENTRIES.load']>;
  count: Load<Totals, LoaderParameters['LIST_ENTRIES.count']>;
  loadViaUUID: Load<ListEntry[], LoaderParameters['LIST_ENTRIES.loadViaUUID']>;
  search: Load<unknown, LoaderParameters['LIST_ENTRIES.search']>;
  luceneSearch: Load<unknown, LoaderParameters['LIST_ENTRIES.luceneSearch']>;
  luceneSearchSubentries: Load<
    { entries: ListEntry[]; matchedEntries: Record<string, ListEntry[]> },
    LoaderParameters['LIST_ENTRIES.luceneSearchSubentries']
  >;
  loadEntryUsingAllId: Load<ListEntry, LoaderParameters['LIST_ENTRIES.loadEntryUsingAllId']>;
  loadAggregationsForTableView: Load<TableAggregations, LoaderParameters['LIST_ENTRIES.loadAggregationsForTableView']>;
  loadAggregationsForKanbanView: Load<BoardTotals, LoaderParameters['LIST_ENTRIES.loadAggregationsForKanbanView']>;
  loadForListView: Load<ListViewData, LoaderParameters['LIST_ENTRIES.loadForListView']>;
  loadForKanbanView: Load<BoardData, LoaderParameters['LIST_ENTRIES.loadForKanbanView']>;
  applyFilter: Load<ListEntry[], LoaderParameters['LIST_ENTRIES.applyFilter']>;
  /** Returns a copy of the entry with values that match the filter, if possible. */
  tryToMatchFilter: Load<ListEntry, LoaderParameters['LIST_ENTRIES.tryToMatchFilter']>;
  /** Returns the matching entries synchronously, without the SDK. */
  applyFilterSync(params: {
    listEntries: readonly ListEntry[];
    filter: FilterTree | null;
    listElements: readonly ListElement[];
    elementcategories: readonly ElementCategory[];
    /** Null for visitors. */
    currentUser: CurrentUser | null;
    userTagAssignments?: readonly TagAssignment[] | null;
  }): readonly ListEntry[];
  subscribe: Subscribe<EntryChanges>;
  /** Called when too much has changed to report single changes. Load the entries again. */
  onReloadNeeded: Subscribe<User | undefined>;
  copy: Builds<'COPY_LIST_ENTRIES'>;
  moveListEntriesToList: Builds<'MOVE_LIST_ENTRIES_TO_LIST'>;
  bulkAction: Builds<'BULK_ACTION_LIST_ENTRIES'>;
  adjustDatesForDependencies: Builds<'ADJUST_DATES_FOR_DEPENDENCIES'>;
  deprecate: Builds<'DEPRECATE_LIST_ENTRIES'>;
  delete: Builds<'DELETE_LIST_ENTRIES'>;
  restore: Builds<'RESTORE_LIST_ENTRIES'>;
  saveVolatileSortOrder: Builds<'SAVE_VOLATILE_LIST_SORT_ORDER'>;
  create(entries: readonly object[]): ActionParams;
}

export interface EntryModel extends Broadcasts {
  load: Load<ListEntry, LoaderParameters['LIST_ENTRY.load']>;
  loadActivities: Load<ActivityPage, LoaderParameters['LIST_ENTRY.loadActivities']>;
  subscribe: Subscribe<ListEntry>;
  create: Builds<'CREATE_LIST_ENTRY'>;
  submit: Builds<'SUBMIT_LIST_ENTRY_FORM'>;
  createSubentry: Builds<'CREATE_SUBENTRY'>;
  createSubentries: Builds<'CREATE_SUBENTRIES_BULK'>;
  update: Builds<'UPDATE_LIST_ENTRY'>;
  updatePath: Builds<'UPDATE_PATH_OF_LIST_ENTRY'>;
  deprecate: Builds<'DEPRECATE_LIST_ENTRY', 'deprecated_at'>;
  delete: Builds<'DELETE_LIST_ENTRY'>;
  restore: Builds<'RESTORE_LIST_ENTRY'>;
  reorder: Builds<'REORDER_LIST_ENTRY'>;
  addFiles: Builds<'ADD_FILES_TO_LIST_ENTRY'>;
  updateFile: Builds<'UPDATE_LIST_ENTRY_FILE'>;
  uploadFile: Builds<'UPLOAD_FILE_FOR_LIST_ENTRY'>;
  deprecateFile: Builds<'DEPRECATE_LIST_ENTRY_FILE'>;
  updateChecklists: Builds<'UPDATE_CHECKLISTS_OF_LIST_ENTRY'>;
  convertChecklistToSubentries: Builds<'CONVERT_CHECKLIST_OF_LIST_ENTRY_TO_SUBENTRIES'>;
}

interface ElementsModel {
  load: Load<ListElement[]>;
  loadDeprecated: Load<ListElement[]>;
  subscribe: Subscribe<ElementChanges>;
  create: Builds<'CREATE_LIST_ELEMENT'>;
  sort: Builds<'SORT_LIST_ELEMENT'>;
}

interface ElementModel {
  load: Load<ListElement>;
  subscribe: Subscribe<ListElement>;
  update: Builds<'UPDATE_LIST_ELEMENT'>;
  updateMindmap: Builds<'UPDATE_MINDMAP'>;
  copy: Builds<'COPY_LIST_ELEMENT'>;
  setAsPrimary(): ActionParams;
  migrate: Builds<'MIGRATE_LIST_ELEMENT'>;
  deprecate: Builds<'DEPRECATE_LIST_ELEMENT'>;
  restore: Builds<'RESTORE_LIST_ELEMENT'>;
  delete: Builds<'DELETE_LIST_ELEMENT'>;
}

interface ListModel extends Broadcasts {
  load: Load<List>;
  loadStatistics: Load<ListStatistics>;
  loadFormulaBuildingBlocks: Load<FormulaBuildingBlock[]>;
  loadCriticalPaths: Load<{ uuids: Uuid[] }[], LoaderParameters['LIST.loadCriticalPaths']>;
  loadActivities: Load<ActivityPage, LoaderParameters['LIST.loadActivities']>;
  loadExportedListFiles: Load<ExportedFiles, LoaderParameters['LIST.loadExportedListFiles']>;
  loadBackgrounds: Load<Background[]>;
  subscribe: Subscribe<List>;
  transferOwnership: Builds<'TRANSFER_LIST_OWNERSHIP'>;
  update: Builds<'UPDATE_LIST'>;
  updateVisibility: Builds<'UPDATE_LIST_VISIBILITY'>;
  updateBackground: Builds<'UPDATE_LIST_BACKGROUND'>;
  publish: Builds<'PUBLISH_LIST'>;
  unpublish: Builds<'UNPUBLISH_LIST'>;
  deprecate: Builds<'DEPRECATE_LIST'>;
  restore: Builds<'RESTORE_LIST'>;
  delete: Builds<'DELETE_LIST'>;
  clone: Builds<'CLONE_LIST'>;
  uploadImage: Builds<'UPLOAD_LIST_IMAGE'>;
  deleteImage: Builds<'DELETE_LIST_IMAGE'>;
  uploadCoverImage: Builds<'UPLOAD_LIST_COVER_IMAGE'>;
  deleteCoverImage: Builds<'DELETE_LIST_COVER_IMAGE'>;
  transferResourceTagsOwnership: Builds<'TRANSFER_LIST_RESOURCE_TAGS_OWNERSHIP'>;
  moveToWorkspace: BuildAction<{ workspaceId: number; beforeAnchorId?: number | null }>;
}

/** The views of a list, of a workspace or of the user. */
interface ViewsModel {
  load: Load<View[]>;
  loadPreferred: Load<View, LoaderParameters['VIEWS.loadPreferred']>;
  reorder: Builds<'REORDER_LIST_VIEW'>;
  subscribe: Subscribe<Changes<View>>;
  /** Calls back with the sorted views immediately and after every change. */
  stream: Subscribe<View[]>;
}

interface ViewModelActions<Owner extends 'LIST' | 'WORKSPACE' | 'USER' = 'LIST'> {
  subscribe: Subscribe<View>;
  create: Builds<`CREATE_${Owner}_VIEW`>;
  update: Builds<`UPDATE_${Owner}_VIEW`>;
  deprecate: Builds<`DEPRECATE_${Owner}_VIEW`>;
}

/** A comment of a list or workspace. */
interface CommentModel {
  update: Builds<'UPDATE_LIST_COMMENT'>;
  addReaction: Builds<'ADD_LIST_COMMENT_REACTION'>;
  deprecateReaction: Builds<'DEPRECATE_LIST_COMMENT_REACTION'>;
  deprecate: Builds<'DEPRECATE_LIST_COMMENT'>;
  copyFrom: Builds<'COPY_LIST_COMMENT_FROM_ACTIVITY'>;
  convertToEntry(payload: { entryIdentifiers: InListByUuid }): ActionParams;
}

interface WorkspaceModel extends Broadcasts {
  load: Load<Workspace>;
  loadActivities: Load<ActivityPage, LoaderParameters['WORKSPACE.loadActivities']>;
  subscribe: Subscribe<Workspace>;
  transferOwnership: Builds<'TRANSFER_WORKSPACE_OWNERSHIP'>;
  transferToOrganization: Builds<'TRANSFER_WORKSPACE_TO_ORGANIZATION'>;
  createList: Builds<'CREATE_LIST', 'workspaceId'>;
  createListWithElements: Builds<'CREATE_LIST_WITH_ELEMENTS'>;
  reorderLists: Builds<'REORDER_LISTS_OF_WORKSPACE'>;
  update: Builds<'UPDATE_WORKSPACE'>;
  deprecate: Builds<'DEPRECATE_WORKSPACE'>;
  restore: Builds<'RESTORE_WORKSPACE'>;
  clone: Builds<'CLONE_WORKSPACE'>;
  uploadImage: Builds<'UPLOAD_WORKSPACE_IMAGE'>;
  deleteImage: Builds<'DELETE_WORKSPACE_IMAGE'>;
  uploadCoverImage: Builds<'UPLOAD_WORKSPACE_COVER_IMAGE'>;
  deleteCoverImage: Builds<'DELETE_WORKSPACE_COVER_IMAGE'>;
}

interface GlobalEntriesModel {
  search: Load<SearchResult, LoaderParameters['GLOBAL_ENTRIES.search']>;
  luceneSearch: Load<unknown, LoaderParameters['GLOBAL_ENTRIES.luceneSearch']>;
  luceneSearchSubentries: Load<unknown, LoaderParameters['GLOBAL_ENTRIES.luceneSearchSubentries']>;
  load: Load<{ listEntries: ListEntry[]; filteredTotal: number }, LoaderParameters['GLOBAL_ENTRIES.load']>;
  loadColumns: Load<{ columns: ValueColumns[] }, LoaderParameters['GLOBAL_ENTRIES.loadColumns']>;
  loadForCalendarView: Load<CalendarData, LoaderParameters['GLOBAL_ENTRIES.loadForCalendarView']>;
  loadAggregationsForCalendarView: Load<CalendarTotals, LoaderParameters['GLOBAL_ENTRIES.loadAggregationsForCalendarView']>;
  loadForTagsView: Load<unknown, LoaderParameters['GLOBAL_ENTRIES.loadForTagsView']>;
  loadForAssignmentsView: Load<unknown, LoaderParameters['GLOBAL_ENTRIES.loadForAssignmentsView']>;
  loadStatisticsForPemmoApp: Load;
  loadDataForPemmoAppWidget: Load;
  loadStatisticsForQuilloryApp: Load;
  loadAggregationsForCorvanoDashboard: Load<unknown, LoaderParameters['GLOBAL_ENTRIES.loadAggregationsForCorvanoDashboard']>;
  loadAggregationsForSelvaroDashboard: Load;
  loadVirtualCategories: Load<unknown, LoaderParameters['GLOBAL_ENTRIES.loadVirtualCategories']>;
  loadStatisticsForFormsApp: Load;
}

/** A resource and the required permissions. */
export interface PermissionQuery {
  listId?: number | null;
  workspaceId?: number | null;
  organizationId?: number | null;
  permissions: readonly Permission[];
  /** With "and" (the default) the user needs all permissions, otherwise one of them. */
  operator?: string;
  negated?: boolean;
}

/** Permission checks based on the user's own accesses, without a request to the server. */
export interface PermissionChecks {
  /** Resolves if the user has the permission, and rejects otherwise. */
  checkPermissions(query: PermissionQuery): angular.IPromise<void>;
  hasPermissions(query: PermissionQuery): angular.IPromise<boolean>;
  /** Emits the current result and every change of it. */
  hasPermissionsStream(query: PermissionQuery): { subscribe: Subscribe<boolean> };
  /** For `setupObservableValue` of a scope: keeps the observable up to date with the result. */
  setupObservablePermissions(query: PermissionQuery): (observable: Pick<ObservableValue<boolean>, 'setValue'>) => Unsubscribe;
}

interface CurrentUserModel extends PermissionChecks {
  load: Load<CurrentUser>;
  loadMatchingAccesses: Load<{ workspaceIds: number[]; listIds: number[] }, LoaderParameters['CURRENT_USER.loadMatchingAccesses']>;
  loadNewsletterStatus: Load;
  loadUserCalendarView: Load;
  loadUserTagsView: Load;
  loadUserAssignmentsView: Load;
  loadActivities: Load<ActivityPage, LoaderParameters['CURRENT_USER.loadActivities']>;
  loadActivityEnrichments: Load<unknown, LoaderParameters['CURRENT_USER.loadActivityEnrichments']>;
  loadLatestActivities: Load<LatestActivities, LoaderParameters['CURRENT_USER.loadLatestActivities']>;
  loadAllListViews: Load<unknown, LoaderParameters['CURRENT_USER.loadAllListViews']>;
  luceneSearchComments: Load<unknown, LoaderParameters['CURRENT_USER.luceneSearchComments']>;
  loadBackgrounds: Load<Background[]>;
  /** Passes null after signing out. */
  subscribe: Subscribe<CurrentUser | null>;
  installApp: Builds<'INSTALL_APP'>;
  uninstallApp: Builds<'UNINSTALL_APP'>;
  update: Builds<'UPDATE_CURRENT_USER'>;
  updateSettings: Builds<'UPDATE_USER_SETTINGS'>;
  uploadFile: Builds<'UPLOAD_USER_FILE'>;
  uploadProfileImage: Builds<'UPLOAD_PROFILE_IMAGE'>;
  uploadCoverImage: Builds<'UPLOAD_CURRENT_USER_COVER_IMAGE'>;
  deleteCoverImage: Builds<'DELETE_CURRENT_USER_COVER_IMAGE'>;
  updateBackground: Builds<'UPDATE_CURRENT_USER_BACKGROUND'>;
  delete: Builds<'DELETE_CURRENT_USER'>;
  createEmail: Builds<'CREATE_EMAIL'>;
  deprecateEmail: Builds<'DEPRECATE_EMAIL'>;
  changeApiKey: Builds<'CHANGE_API_KEY'>;
  disable2FA: Builds<'DISABLE_2FA'>;
  deprecateProvider: Builds<'DEPRECATE_PROVIDER'>;
  resetOnboarding: Builds<'RESET_ONBOARDING'>;
  acceptPrivacyPolicy: Builds<'ACCEPT_PRIVACY_POLICY'>;
}

interface AccessTokenModel {
  load: Load<string | null>;
  subscribe: Subscribe<string | null>;
  /** Returns the last token that the SDK has reported. */
  get(): string | null;
  getBearer(): string | null;
  getAuthorizationHeader(): { authorization?: string };
}

/** A user with their access to the resource. */
export type UserWithAccess = User & { access?: Access };

interface UsersModel {
  load: Load<User[]>;
  filter: Load<User[], LoaderParameters['USERS.filter']>;
  count: Load<number>;
  search: Load<User[], LoaderParameters['USERS.search']>;
  loadSuggestionsForAssignmentsView: Load<User[], LoaderParameters['USERS.loadSuggestionsForAssignmentsView']>;
  loadAllCollaborators: Load<User[]>;
  loadByIds(ids: readonly number[]): angular.IPromise<User[]>;
}

interface AccessesModel<Owner extends 'LIST' | 'WORKSPACE' | 'ORGANIZATION'> {
  load: Load<Access[]>;
  subscribe: Subscribe<Access[]>;
  create: Builds<`CREATE_${Owner}_ACCESS`>;
  update: Builds<`UPDATE_${Owner}_ACCESS`>;
  delete: Builds<`DELETE_${Owner}_ACCESS`>;
}

interface MembersModel {
  load: Load<UserWithAccess[]>;
  loadRegistered: Load<UserWithAccess[]>;
  subscribe: Subscribe<UserWithAccess[]>;
}

/** Creates models that read, observe and change one resource. Creating a model sends no request. */
export interface ResourceModels {
  // lists and their content
  entries(identifiers: InList): EntriesModel;
  entry(identifiers: InListByUuid): EntryModel;
  elements(identifiers: InList): ElementsModel;
  element(identifiers: InListByUuid): ElementModel;
  categorySortOrder(identifiers: InList & { elementId: number }): {
    load: Load<CategorySortOrder>;
    subscribe: Subscribe<CategorySortOrder>;
    sort: Builds<'SORT_CATEGORIES'>;
  };
  elementcategories(): { load: Load<ElementCategory[]> };
  list(identifiers: ById): ListModel;
  listViews(identifiers: InList): ViewsModel;
  listView(
    identifiers: InListByUuid,
  ): ViewModelActions & { load: Load<View>; migrateMindmap: Builds<'MIGRATE_MINDMAP_VIEW'>; copy: Builds<'COPY_LIST_VIEW'> };
  workspaceViews(identifiers: {
    workspaceId: number;
  }): ViewsModel & { loadUsingAllId: Load<View, LoaderParameters['WORKSPACE_VIEWS.loadUsingAllId']> };
  workspaceView(identifiers: { workspaceId: number; uuid: string }): ViewModelActions<'WORKSPACE'> & { load: Load<View> };
  userViews(): ViewsModel & { loadUsingAllId: Load<View, LoaderParameters['USER_VIEWS.loadUsingAllId']> };
  userView(identifiers: { uuid: string }): ViewModelActions<'USER'>;
  listFilters(identifiers: InList): { load: Load<ListFilter[]>; subscribe: Subscribe<Changes<ListFilter>> };
  listFilter(identifiers: InListByUuid): {
    load: Load<ListFilter>;
    subscribe: Subscribe<ListFilter>;
    create: Builds<'CREATE_LIST_FILTER'>;
    update: Builds<'UPDATE_LIST_FILTER'>;
    deprecate: Builds<'DEPRECATE_LIST_FILTER'>;
  };
  listFiles(identifiers: InList): { upload: Builds<'UPLOAD_LIST_FILE'>; uploadForElement: Builds<'UPLOAD_FILE_FOR_ELEMENT'> };
  listFile(identifiers: InList & ById): { load: Load<FileRecord> };
  activity(identifiers: InListByUuid): CommentModel;
  workspaceActivity(identifiers: { workspaceId: number; uuid: string }): CommentModel;
  entryActivity(identifiers: InListByUuid & { listEntryUuid: string }): { copyFrom: Builds<'COPY_LIST_ENTRY_COMMENT_FROM_ACTIVITY'> };
  workspace(identifiers: ById): WorkspaceModel;
  workspaces(): { loadDeprecated: Load<WorkspaceWithLists[]>; create: Builds<'CREATE_WORKSPACE'> };
  recurrenceRules(identifiers: InList): { create: Builds<'CREATE_RECURRENCE_RULE'> };
  recurrenceRule(identifiers: InList & ById): { load: Load<RecurrenceRule>; deprecate: Builds<'DEPRECATE_RECURRENCE_RULE'> };
  globalEntries(): GlobalEntriesModel;
  globalFiles(): { load: Load<{ files: FileRecord[]; total: number }, LoaderParameters['GLOBAL_FILES.load']> };

  // people and rights
  accesses(): { load: Load<Access[]>; subscribe: Subscribe<void> };
  currentUser(): CurrentUserModel;
  accessToken(): AccessTokenModel;
  user(identifiers: ById): {
    load: Load<User>;
    invite: Builds<'INVITE_UNREGISTERED_USER'>;
    updateInOrganization: Builds<'UPDATE_ORGANIZATION_USER'>;
  };
  users(): UsersModel;
  groups(): {
    load: Load<OrganizationGroup[]>;
    loadByIds(ids: readonly number[]): angular.IPromise<OrganizationGroup[]>;
    subscribe: Subscribe<Changes<OrganizationGroup>>;
  };
  group(identifiers: ById): { load: Load<OrganizationGroup>; subscribe: Subscribe<OrganizationGroup> };
  organization(identifiers: ById): {
    loadActivities: Load<ActivityPage, LoaderParameters['ORGANIZATION.loadActivities']>;
    loadResources: Load<OrganizationResources>;
    loadDetails: Load<OrganizationDetails>;
    update: Builds<'UPDATE_ORGANIZATION'>;
    uploadImage: Builds<'UPLOAD_ORGANIZATION_IMAGE'>;
    deleteImage: Builds<'DELETE_ORGANIZATION_IMAGE'>;
    uploadCoverImage: Builds<'UPLOAD_ORGANIZATION_COVER_IMAGE'>;
    deleteCoverImage: Builds<'DELETE_ORGANIZATION_COVER_IMAGE'>;
  };
  organizationAccesses(identifiers: { organizationId: number }): AccessesModel<'ORGANIZATION'>;
  organizationGroups(identifiers: { organizationId: number }): {
    load: Load<OrganizationGroup[]>;
    createGroup: Builds<'CREATE_GROUP'>;
    subscribe: Subscribe<OrganizationGroup[]>;
  };
  organizationGroup(identifiers: ById & { organizationId: number }): {
    load: Load<OrganizationGroup>;
    loadUsers: Load<User[]>;
    loadSubgroups: Load<OrganizationGroup[]>;
    update: Builds<'UPDATE_GROUP'>;
    delete: Builds<'DELETE_GROUP'>;
    addUser: Builds<'ADD_GROUP_USER'>;
    removeUser: Builds<'REMOVE_GROUP_USER'>;
    addSubgroup: Builds<'ADD_GROUP_SUBGROUP'>;
    removeSubgroup: Builds<'REMOVE_GROUP_SUBGROUP'>;
  };
  organizationUser(identifiers: ById & { organizationId: number }): { loadGroups: Load<OrganizationGroup[]> };
  listAccesses(
    identifiers: InList,
  ): AccessesModel<'LIST'> & { resolveUsers: Load<UserWithAccess[], LoaderParameters['ACCESSES_PER_LIST.resolveUsers']> };
  listUsers(identifiers: InList): MembersModel & {
    search(params: { query: string; limit?: number }): angular.IPromise<{ total: number; users: UserWithAccess[] }>;
    replace: Builds<'REPLACE_LIST_USER'>;
  };
  workspaceAccesses(identifiers: { workspaceId: number }): AccessesModel<'WORKSPACE'> & { resolveUsers: Load<UserWithAccess[]> };
  workspaceUsers(identifiers: { workspaceId: number }): MembersModel;

  // the user's own notifications, tags and reminders
  minimalNewNotifications(): {
    load: Load<MinimalNotification[]>;
    subscribe: Subscribe<MinimalNotification[]>;
    markAsRead: Builds<'MARK_NOTIFICATIONS_AS_READ'>;
    markAsNew: Builds<'MARK_NOTIFICATIONS_AS_NEW'>;
  };
  userTags(): {
    load: Load<UserTag[]>;
    subscribe: Subscribe<UserTag[]>;
    create: Builds<'CREATE_USER_TAG'>;
    update: Builds<'UPDATE_USER_TAGS'>;
  };
  userTagAssignments(): {
    load: Load<TagAssignment[]>;
    subscribe: Subscribe<TagAssignment[]>;
    assign: Builds<'ASSIGN_USER_TAG'>;
    remove: Builds<'REMOVE_USER_TAG'>;
    removeAllFromList: Builds<'REMOVE_ALL_USER_TAGS_FROM_LIST'>;
  };
  reminders(): { subscribe: Subscribe<Changes<Reminder> & { activated?: Reminder[]; reloadNeeded?: boolean }> };
  reminder(identifiers: { uuid: string }): {
    create: Builds<'CREATE_REMINDER'>;
    update: Builds<'UPDATE_REMINDER'>;
    deprecate: Builds<'DEPRECATE_REMINDER'>;
  };
}
