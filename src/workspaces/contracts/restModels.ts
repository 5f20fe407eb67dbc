import type {
  AllId,
  ConnectorTokens,
  CsvPreview,
  Duration,
  ElementMapping,
  FilterTree,
  Invitation,
  List,
  MovedEntry,
  OrderTerm,
  Reminder,
  ReminderTemplate,
  Subscription,
  User,
  Uuid,
  Workspace,
  WorkspaceWithLists,
} from '../../shared/records';

/** The recipient of an invitation. */
export interface Invite {
  email: string;
  /** The full name. */
  name: string;
}

export interface ListExportRequest {
  listId: AllId;
  /** With "pdf", resolves with raw bytes. */
  exportFormat: string;
  dateFormat: string;
  filter?: FilterTree;
  includeDeprecatedEntries?: boolean;
  includeRichText?: boolean;
  includeComments?: boolean;
  includeChecklists?: boolean;
  quoted?: boolean;
  delimiter?: string;
  elementOrder?: Uuid[];
  hiddenElements?: Uuid[];
  orderBy?: OrderTerm[] | OrderTerm | null;
}

export interface SimpleListExportRequest {
  listAllId: AllId;
  showTaskCheckbox?: boolean;
  dateFormat?: string;
  filter?: FilterTree;
  orderBy?: unknown[];
  includedElementIds?: number[];
  includeChecklists?: boolean;
  delimiter?: string;
  /** With "pdf", resolves with raw bytes, and with "plain" with a text. */
  exportFormat?: string;
}

type ImportOptions = Record<string, unknown>;

/** Requests about lists that are not part of the data store. */
export interface ListModelService {
  getList(listAllId: AllId): angular.IPromise<List>;
  getCollapsedListPermission(list: Pick<List, 'id'>): angular.IPromise<unknown>;
  getInvitesForList(listAllId: AllId): angular.IPromise<Invitation[]>;
  createInviteForList(listAllId: AllId, invite: Invite): angular.IPromise<User>;
  importTrello(workspaceAllId: AllId, options: ImportOptions): angular.IPromise<unknown>;
  importWunderlistLists(workspaceAllId: AllId, options: ImportOptions): angular.IPromise<List[]>;
  importWunderlistFolders(options: ImportOptions): angular.IPromise<Workspace[]>;
  importAsana(workspaceAllId: AllId, options: ImportOptions): angular.IPromise<unknown>;
  importMSTodoFolders(workspaceAllId: AllId, options: ImportOptions): angular.IPromise<List[]>;
  importMSTodoGroups(options: ImportOptions): angular.IPromise<Workspace[]>;
  importCsv(workspaceAllId: AllId, options: ImportOptions): angular.IPromise<{ list: List }>;
  previewCsv(workspaceAllId: AllId, options: ImportOptions): angular.IPromise<CsvPreview>;
  updateList(listAllId: AllId, changes: Partial<List>): angular.IPromise<List>;
  changeVisibility(listAllId: AllId, visibility: List['visibility']): angular.IPromise<unknown>;
  cloneListTemplate(parameters: { listAllId: AllId; workspaceAllId: AllId; payload: object }): angular.IPromise<List>;
  /** Returns the list to which the user last moved or copied entries of this one. */
  getLastTargetList(parameters: { listAllId: AllId }): angular.IPromise<Pick<List, 'id'> | null>;
  /** Finds an entry that was moved to another list. Resolves with null if the user cannot open it there, and offline. */
  findMovedEntry(entryAllId: AllId): angular.IPromise<MovedEntry | null>;
  getListElementMapSuggestions(parameters: { sourceListAllId: AllId; targetListAllId: AllId }): angular.IPromise<ElementMapping>;
  exportList(parameters: ListExportRequest): angular.IPromise<{ string: string }>;
  exportListSimple(parameters: SimpleListExportRequest): angular.IPromise<string | ArrayBuffer>;
  getDeprecatedLists(): angular.IPromise<List[]>;
}

/** Requests about workspaces that are not part of the data store. */
export interface WorkspaceModelService {
  getWorkspacesWithListsForMe(): angular.IPromise<WorkspaceWithLists[]>;
  getWorkspace(workspaceAllId: AllId): angular.IPromise<Workspace>;
  getListsForWorkspace(workspaceAllId: AllId): angular.IPromise<List[]>;
  createInviteForWorkspace(workspaceAllId: AllId, invite: Invite): angular.IPromise<User>;
  removeUserFromWorkspace(workspaceAllId: AllId, userAllId: AllId): angular.IPromise<unknown>;
  createWorkspaceForMe(workspace: Pick<Workspace, 'name'> & Partial<Workspace>): angular.IPromise<Workspace>;
  cloneAllListsOfWorkspaceToExistingWorkspace(parameters: {
    sourceWorkspaceAllId: AllId;
    targetWorkspaceAllId: AllId;
    cloneEntries?: boolean;
  }): angular.IPromise<unknown>;
  getDeprecatedListsForWorkspace(workspaceAllId: AllId): angular.IPromise<List[]>;
  exportWorkspace(parameters: {
    workspaceId: AllId;
    exportFormat: string;
    includeDeprecatedEntries?: boolean;
    includeComments?: boolean;
    [option: string]: unknown;
  }): angular.IPromise<unknown>;
}

/** Requests about the signed-in user that are not part of the data store. */
export interface UserModelService {
  /** Null removes a token. */
  changeTokensForMe(tokens: ConnectorTokens): angular.IPromise<ConnectorTokens>;
  /** Changes the password. The response contains a new token, which keeps the page signed in. */
  changePasswordForMe(passwords: {
    oldPassword: string;
    newPassword: string;
    newPasswordConfirmation: string;
  }): angular.IPromise<{ token: string } & Record<string, unknown>>;
  /** Rejects if this is not the user's password. */
  verifyPasswordForMe(password: string): angular.IPromise<unknown>;
  isEmailAvailable(query: string): angular.IPromise<unknown>;
  resendVerificationEmail(emailAllId: AllId): angular.IPromise<unknown>;
  updateNewsletterStatusForMe(newNewsletterStatus: boolean): angular.IPromise<unknown>;
  /** Sends the user the email address of the list. Emails to that address become entries. */
  emailMeThisListAddress(listId: AllId, hash: string): angular.IPromise<unknown>;
}

export interface WunderlistService {
  importLists(parameters: { workspaceAllId: AllId; wunderlistData: unknown[] }): angular.IPromise<List[]>;
  importFolders(parameters: { wunderlistData: unknown[] }): angular.IPromise<Workspace[]>;
}

/** Manages subscriptions to lists, saved filters and entries. */
export interface SubscriptionModelService {
  getSubscriptionsForMe(): angular.IPromise<Subscription[]>;
  getListSubscriptionForMe(listAllId: AllId): angular.IPromise<Subscription | null>;
  createListSubscriptionForMe(listAllId: AllId): angular.IPromise<unknown>;
  deleteListSubscriptionForMe(listAllId: AllId): angular.IPromise<unknown>;
  getFilterSubscriptionForMe(listAllId: AllId, filterAllId: AllId): angular.IPromise<Subscription | null>;
  createFilterSubscriptionForMe(listAllId: AllId, filterAllId: AllId): angular.IPromise<unknown>;
  deleteFilterSubscriptionForMe(listAllId: AllId, filterAllId: AllId): angular.IPromise<unknown>;
  getEntrySubscriptionForMe(listAllId: AllId, entryAllId: AllId): angular.IPromise<Subscription | null>;
  createEntrySubscriptionForMe(listAllId: AllId, entryAllId: AllId): angular.IPromise<unknown>;
  deleteEntrySubscriptionForMe(listAllId: AllId, entryAllId: AllId): angular.IPromise<unknown>;
}

type ReminderOptions = { skip?: number; limit?: number; overdue?: boolean; elementId?: number };
/** A template as passed by callers. */
type NewReminderTemplate = Partial<ReminderTemplate> & { uuid: Uuid; offset?: Duration };

export interface ReminderModelService {
  /** Returns all reminders of the user. With `overdue`, returns one page of them and the number of the remaining ones. */
  getRemindersForMe(options?: ReminderOptions): angular.IPromise<Reminder[]>;
  getOverdueReminders(options?: ReminderOptions): angular.IPromise<{ reminders: Reminder[]; remainingReminderCount: number }>;
  getReminder(uuid: Uuid): angular.IPromise<Reminder>;
  deleteRemindersForMe(options: ReminderOptions): angular.IPromise<unknown>;
  markRemindersAsDoneForMe(): angular.IPromise<unknown>;
  getReminderTemplatesForMe(options?: ReminderOptions): angular.IPromise<ReminderTemplate[]>;
  addReminderTemplateForMe(template: NewReminderTemplate, options?: { createReminderForExisting?: boolean }): angular.IPromise<unknown>;
  updateReminderTemplate(template: NewReminderTemplate): angular.IPromise<unknown>;
  removeReminderTemplate(uuid: Uuid): angular.IPromise<unknown>;
}

declare module '../../framework/injectables' {
  interface Injectables {
    ListModelService: ListModelService;
    WorkspaceModelService: WorkspaceModelService;
    UserModelService: UserModelService;
    WunderlistService: WunderlistService;
    SubscriptionModelService: SubscriptionModelService;
    ReminderModelService: ReminderModelService;
  }
}
