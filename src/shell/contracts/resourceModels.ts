import type { LoaderParameters } from '../../sdk/contracts';
import type {
  ActivityPage,
  Background,
  CategorySortOrder,
  ElementCategory,
  ExportedFiles,
  FileRecord,
  FormulaBuildingBlock,
  List,
  ListElement,
  ListFilter,
  ListStatistics,
  MinimalNotification,
  OrganizationDetails,
  OrganizationGroup,
  OrganizationResources,
  OwnAccess,
  RecurrenceRule,
  Reminder,
  TagAssignment,
  User,
  UserTag,
  Uuid,
  View,
  Workspace,
  WorkspaceWithLists,
} from '../../shared/records';
import type { EntriesModel, EntryModel, GlobalEntriesModel } from './entryModels';
import type { Broadcasts, BuildAction, Builds, ById, Changes, InList, InListByUuid, Load, Subscribe } from './modelParts';
import type { ActionParams } from './sdkClient';
import type { AccessesModel, AccessTokenModel, CurrentUserModel, MembersModel, UsersModel, UserWithAccess } from './userModels';

interface ElementChanges extends Changes<ListElement> {
  /** All current elements of the list. */
  elements: ListElement[];
  elementsMap: Record<string, ListElement>;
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
  recurrenceRules(identifiers: InList): { load: Load<RecurrenceRule[]>; create: Builds<'CREATE_RECURRENCE_RULE'> };
  recurrenceRule(identifiers: InList & ById): { load: Load<RecurrenceRule>; deprecate: Builds<'DEPRECATE_RECURRENCE_RULE'> };
  globalEntries(): GlobalEntriesModel;
  globalFiles(): { load: Load<{ files: FileRecord[]; total: number }, LoaderParameters['GLOBAL_FILES.load']> };

  // people and rights
  accesses(): { load: Load<OwnAccess[]>; subscribe: Subscribe<void> };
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
