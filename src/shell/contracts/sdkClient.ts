import type { Unsubscribe } from '../../binding/contracts';
import type { ActionPayload, CommandParameters } from '../../sdk/contracts';
import type {
  ActionErrorDetails,
  ActionObject,
  ConnectionReport,
  DropOutcome,
  ListSynchronization,
  NewAction,
  Identifiers as ResourceIdentifiers,
  SdkEventOf,
  SyncStatus,
  WorkerError,
  WorkspaceSynchronization,
} from '../../sdk/types';

export type { ActionErrorDetails, WorkerError };

import type {
  Access,
  Background,
  CaptchaChallenge,
  ConnectedApp,
  CurrentUser,
  ElementCategory,
  LinkMetadata,
  ListEntry,
  Notification,
  OAuthClient,
  OAuthCredentials,
  OAuthRequest,
  Organization,
  Organizations,
  OrganizationUser,
  Webhook,
  WorkspaceWithLists,
} from '../../shared/records';
import type { ActionName, CommandName, tavrinSDKConstants } from '../../shared/sdkConstants';
import type { Argument } from './modelParts';
import type { Release } from './platform';
import type { ResourceModels } from './resourceModels';

/** Identifies one resource of a kind: {id}, {listId, uuid}, or {} for resources of the signed-in user. */
export type Identifiers = Readonly<ResourceIdentifiers>;

/** A change as a resource model describes it. It is only made when it is passed to `dispatch`. */
export interface ActionParams<Payload = unknown> {
  action: ActionName;
  identifiers: Identifiers;
  payload: Payload;
}

export interface RevertedChange extends Pick<ActionParams, 'action' | 'identifiers'> {
  /** The keys of the changed values. */
  keys: readonly string[];
}

/** How to revert a change that the SDK does not know. */
export interface LocalChange {
  /** Returns false if nothing is left of the change. Then the one before it is undone. */
  undo?(): boolean;
  redo(): unknown;
}

/** Options that are sent with an action. */
type ActionOptions = Pick<
  NewAction,
  | 'failSilently'
  | 'manualErrorHandling'
  | 'waitForServerResponse'
  | 'priority'
  | 'transactionId'
  | 'dependentOnTransactionId'
  | 'formerValues'
  | 'captcha'
  | 'undone'
>;

export interface DispatchOptions extends ActionOptions {
  /** True by default. */
  addToUndoStack?: boolean;
  /** Changes with the same id are undone and redone together. */
  undoStep?: string;
}

/** An action on its way to the SDK. */
export interface SentAction extends ActionParams, ActionOptions, Pick<NewAction, 'isPart'> {
  uuid: string;
}

/** A change in the SDK's queue. */
export type QueuedAction<Payload = unknown> = ActionObject & ActionParams<Payload>;

/** The connection state. The page has one such record, which is updated in place. */
export type Connection = ConnectionReport;
/** The name and the arguments of an event on the root scope. */
export type LegacyEvent = SdkEventOf<'legacyEvent'>['args'];
/** `synchronization` is undefined after it was disabled. */
export type ListSynchronizationChange = Omit<SdkEventOf<'listSynchronizationChanged'>, 'name'>;
export type WorkspaceSynchronizationChange = Omit<SdkEventOf<'workspaceSynchronizationChanged'>, 'name'>;
export type BroadcastEvent = SdkEventOf<'broadcastMessage'>;

/** Result types of commands whose results are used. */
interface CommandResults {
  authorizeOAuthRequest: { redirectUri: string };
  changeTimezone: CurrentUser;
  confirmOrganizationInvite: { email?: string };
  createThirdPartyWebhook: Webhook;
  finish2FASetup: { backupCodes: string[] };
  getListSynchronization: ListSynchronization | undefined;
  getActiveListSynchronizations: Record<number, ListSynchronization>;
  getActiveWorkspaceSynchronizations: Record<number, WorkspaceSynchronization>;
  getBackground: Background | undefined;
  getCaptchaChallenge: CaptchaChallenge;
  getCurrentIP: { ip: string; isBlocked: boolean };
  getDefaultBackground: Background | undefined;
  getExternalOembedSnippet: { html: string };
  getLinkMetadata: { metadata: LinkMetadata };
  getNotifications: { notifications: Notification[]; thereAreMoreResults: boolean };
  getOAuthAuthorizationRequestData: OAuthRequest;
  getOAuthClientsForSelf: OAuthClient[];
  getOAuthClientsWithAccessToSelf: ConnectedApp[];
  getOrganizationAcquisition: { organization: Organization };
  getOrganizationUsers: OrganizationUser[];
  getOrganizations: Organizations;
  getReleaseNotes: Release | null;
  getSyncStatus: SyncStatus;
  getThirdPartyWebhook: Webhook;
  getWebhooksForList: Webhook[];
  loginViaToken: CurrentUser;
  register: Pick<CurrentUser, 'emails'>;
  registerOAuthClient: OAuthCredentials;
  resetOAuthClientSecret: OAuthCredentials;
  setEmailToPrimary: { needNewsletterConfirmation: boolean };
  takeLeftChanges: boolean;
  verifyEmail: { user: CurrentUser; token?: string };
  getActionErrorDetails: ActionErrorDetails;
  getWorkspacesWithListsForMe: WorkspaceWithLists[];
  isListAvailableOffline: boolean;
  isWorkspaceAvailableOffline: boolean;
  isSocketRoomActive: boolean;
  isIndexedDBSupported: boolean;
  getSizeOfStorageInBytes: number;
  beginTransaction: { transactionId: string };
  dropAction: DropOutcome;
}

/** One method for each command of the data SDK. */
type Commands = {
  [Name in CommandName]: (
    ...parameters: Argument<Name extends keyof CommandParameters ? CommandParameters[Name] : void>
  ) => angular.IPromise<Name extends keyof CommandResults ? CommandResults[Name] : unknown>;
};

export interface Transaction {
  transactionId: string;
}

/** The element categories by id. */
export type EcMap = Readonly<Record<number, ElementCategory>>;

/**
 * The page's client of the data SDK: every screen reads and changes the user's data through it. Also injectable as
 * `tavrin`, and the window's global of that name.
 */
export interface TavrinStore extends Commands, ResourceModels {
  readonly actions: typeof tavrinSDKConstants.actions;
  readonly resources: typeof tavrinSDKConstants.resources;
  readonly workerErrors: typeof tavrinSDKConstants.workerErrors;

  /** These four methods choose where the SDK runs and reload the page. They are for developers. */
  useMainThread(): void;
  useWebWorker(): void;
  useSharedWorker(): void;
  useDefaultThread(): void;
  isUsingSharedWorker(): boolean;

  /** Returns the short ids that this page has passed to `openLink`. */
  getLinks(): string[];

  isOnline(): boolean;
  getConnection(): Connection;
  onConnectionChanged(callback: (connection: Connection) => void): Unsubscribe;
  onReconnectSucceeded(callback: () => void): Unsubscribe;
  onReconnectFailed(callback: () => void): Unsubscribe;
  /** Returns the last queue that the SDK has reported, in order. */
  getQueue(): readonly QueuedAction[];
  onQueueChange(callback: (queue: readonly QueuedAction[]) => void): Unsubscribe;
  isQueueEmpty(): angular.IPromise<boolean>;
  getQueuedActionsFor<Name extends ActionName>(query: {
    resource: string;
    identifiers: object;
    action?: Name;
  }): QueuedAction<ActionPayload<Name>>[];
  isActionQueuedFor(query: { resource: string; identifiers: object; action?: ActionName }): boolean;
  onSyncStatusChanged(callback: (status: SyncStatus) => void): Unsubscribe;
  onListSynchronizationChanged(callback: (change: ListSynchronizationChange) => void): Unsubscribe;
  onWorkspaceSynchronizationChanged(callback: (change: WorkspaceSynchronizationChange) => void): Unsubscribe;
  onWorkerError(callback: (error: WorkerError) => void): Unsubscribe;
  onLegacyEvent(callback: (event: LegacyEvent) => void): Unsubscribe;
  onBroadcastEvent(callback: (event: BroadcastEvent) => void): Unsubscribe;

  /** Resolves once the SDK has accepted the action. Actions that only the server can perform resolve with its response. */
  dispatch<Result = unknown>(action: ActionParams, options?: DispatchOptions): angular.IPromise<Result>;
  undo(): angular.IPromise<null>;
  /** Calls back with the change that the user is about to undo or redo. */
  onRevert(callback: (change: RevertedChange) => void): Unsubscribe;
  /** Returns a function that undoes the change that is the latest one now, even if others have followed. Use it for Undo buttons. */
  prepareUndo(): () => angular.IPromise<null>;
  redo(): angular.IPromise<null>;
  /** Lets the next redo run the function, which repeats a change that was undone before it reached the SDK. */
  addRedo(repeat: () => PromiseLike<unknown>): void;
  /** Adds a change that is never dispatched, such as a text that a cell refuses, so that undo and redo revert it in its turn. */
  addUndo(change: RevertedChange, local: LocalChange): void;
  /** Sets the function that returns to the current screen when the next actions are undone. */
  setUndoContext(restore: () => void): void;
  debugActions(): void;
  /** All actions dispatched with the transaction's id are sent together. If the body fails, all of them are reverted. */
  runInTransaction<Result>(body: (transaction: Transaction) => Result | PromiseLike<Result>): angular.IPromise<Result>;
  /**
   * Returns the entry with the user's changes that the SDK has not confirmed yet. Editors must start with this version. Otherwise, a
   * user who edits an entry again right after saving would restore the old text.
   */
  withOwnChanges(listEntry: ListEntry): ListEntry;

  /** Uses the given transaction, or creates one. */
  useOrCreateTransaction<Result>(
    transactionId: string | null | undefined,
    body: (transaction: Transaction) => Result | PromiseLike<Result>,
  ): angular.IPromise<Result>;

  /** Returns the user's access that applies to this resource. Rejects if there is none. */
  access(where: { organizationId?: number; listId?: number; workspaceId?: number }): { load(): angular.IPromise<Access> };

  activateListSyncForList(list: { listId: number }): angular.IPromise<unknown>;
  deactivateListSyncForList(list: { listId: number }): angular.IPromise<unknown>;
  readonly whenEcMapReady: angular.IPromise<EcMap>;
  /** Throws until `whenEcMapReady` has resolved. */
  getEcMap(): EcMap;
}

declare module '../../framework/injectables' {
  interface Injectables {
    TavrinStore: TavrinStore;
    tavrin: TavrinStore;
  }
}
