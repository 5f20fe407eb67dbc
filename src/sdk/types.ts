/**
 * Types of the messages between the page and the data SDK, and of the SDK's components.
 * Constants and pure functions are imported from `shared`; anything with state is passed in by `runtime/bootstrap.ts`.
 */
import type {
  Access,
  Activity,
  ActivityFilter,
  ApiError,
  AppType,
  Background,
  CategorySortOrder,
  CurrentUser,
  ElementCategory,
  List,
  ListElement,
  ListEntry,
  ListFilter,
  MinimalNotification,
  NewPaths,
  OrganizationGroup,
  Organizations,
  OwnAccess,
  RecurrenceRule,
  Reminder,
  Stamp,
  TagAssignment,
  User,
  UserTag,
  UserTimestamps,
  Uuid,
  View,
  Watermark,
  WorkspaceWithLists,
} from '../shared/records';
import type { WorkerErrorType } from '../shared/sdkConstants';
import type { Renumbering } from '../shared/utils/renumbering';

export type Unsubscribe = () => void;
export type Identifiers = Record<string, any>;
/** Description of parameters as `validateParameters` takes it. */
export type ParameterDescriptions = Record<string, { type?: string | string[]; default?: unknown; customCheck?: (value: any) => unknown }>;

/* ------------------------------------------------------------ page and SDK */

/** The settings of the build, the same record on the page and in the SDK. */
export interface BuildConstants {
  version: string;
  environment: 'production' | 'staging' | 'development';
  /** Origin of the server. */
  serverUrl: string;
  workerScript: string;
  isMobileApp: boolean;
  pretendToBeOffline: boolean;
  appType: AppType;
}

/** Whatever messages are exchanged through: a message port, the worker's own scope, or the page's window. */
export interface SdkPort {
  postMessage(message: any, ...rest: any[]): void;
  addEventListener(type: 'message', listener: (event: MessageEvent) => void): void;
  start?(): void;
  /** Replace the port's own ways where they are present. */
  tavrinPostMessage?(message: SdkMessage): void;
  tavrinOnPostMessage?(listener: (event: { data: unknown }) => void): void;
}

/** The fields of an error that survive the transfer to the page. */
export interface SerializedError {
  name?: string;
  stack?: string;
  message?: string;
  code?: string;
  description?: string;
}

interface Envelope {
  sentByTavrinSDK?: true;
}
type MessageId = string | number;

export interface DispatchRequest extends Envelope {
  type: 'dispatchRequest';
  messageId: MessageId;
  params: NewAction;
}
export interface LoadRequest extends Envelope {
  type: 'loadRequest';
  messageId: MessageId;
  resource: string;
  function: string;
  identifiers?: Identifiers;
  params?: any;
}
/**
 * Commands take one value. Bare: the language, the time zone, room names, the webhook ids, resource tags. Records:
 * everything else, also where it holds a single `uuid`, `listId` or `workspaceId`.
 */
export interface CommandRequest extends Envelope {
  type: 'commandRequest';
  messageId: MessageId;
  function: string;
  params?: any;
}
export interface BroadcastRequest extends Envelope {
  type: 'broadcastRequest';
  messageId: MessageId;
  resource: 'WORKSPACE' | 'LIST' | 'LIST_ENTRY';
  identifiers: Identifiers;
  message: any;
}
export interface SdkResponse extends Envelope {
  type: 'dispatchResponse' | 'loadResponse' | 'commandResponse' | 'broadcastResponse';
  messageId: MessageId;
  result?: any;
  error?: SerializedError;
}
export interface EventMessage extends Envelope {
  type: 'event';
  event: SdkEvent;
}
export interface DisconnectMessage extends Envelope {
  type: 'disconnect';
}
/** The user types, presses or scrolls. */
export interface UserActivityMessage extends Envelope {
  type: 'userActivity';
}
export type SdkMessage =
  DispatchRequest | LoadRequest | CommandRequest | BroadcastRequest | SdkResponse | EventMessage | DisconnectMessage | UserActivityMessage;

/** An event sent to every page. `name` is one of `events` in the protocol's vocabulary; the other fields depend on the event. */
export interface SdkEvent {
  name: string;
  [field: string]: any;
}

/** One change as it is announced: `resource` and `identifiers` are those that subscribers compare. */
export interface ResourceChange {
  resource: string;
  identifiers: Identifiers;
  changes?: ResourceChanges;
  users?: User[];
  user?: CurrentUser | null;
  accesses?: Access[] | null;
  token?: string | null;
  userTags?: UserTag[];
  userTagAssignments?: TagAssignment[];
  minimalNewNotifications?: MinimalNotification[];
}

/** One of the kinds of change, or `reloadNeeded`. Collections give a list, single resources the record. */
export interface ResourceChanges {
  added?: any;
  changed?: any;
  removed?: any;
  deleted?: any;
  activated?: any;
  reloadNeeded?: true;
  /** Takes the place of `changed` for pages that hold the tree. */
  renumbered?: Renumbering;
  /** The user who made the change, if known. */
  user?: User | null;
}

/* --------------------------------------------------------------- the state */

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

export interface UpdateOptions {
  /** Store it even when the list is not available offline. */
  forcePersist?: boolean;
  /** Tell the subscribers of the tree; true by default. */
  triggerChange?: boolean;
  /** It stays in memory when the store refuses it: a saved edit must not vanish. The next synchronization stores it. */
  evenIfNotStored?: boolean;
}

/** The data that the server has confirmed, without the changes that are still queued. */
export interface InMemoryDb {
  initialLoad: Promise<unknown>;
  onChange(observer: () => void): Unsubscribe;
  triggerChange(): void;
  getData(): StateTree;
  isIndexedDBSupported(): boolean | undefined;
  /** Null removes. */
  update(resource: string, identifiers: Identifiers, value: any, options?: UpdateOptions): Promise<StateTree>;
  /**
   * Writes what `change` makes of what is held, in one step: for values that several writers change at the same time.
   * Undefined leaves everything as it is, null removes.
   */
  modify(resource: string, identifiers: Identifiers, change: (held: any) => any, options?: UpdateOptions): Promise<StateTree>;
  updateMultiple(
    updates: { resource: string; identifiers: Identifiers; value: any; options?: UpdateOptions }[],
    options?: { triggerChange?: boolean },
  ): Promise<StateTree[]>;
  updateMultipleOf(update: {
    resource: string;
    values: any[];
    getIdentifiers?: (value: any) => Identifiers;
    forcePersist?: boolean;
    triggerChange?: boolean;
    evenIfNotStored?: boolean;
    /** The values go. */
    remove?: boolean;
    /** Called when the values are in the state, before the store has them. */
    onHeld?(): void;
  }): Promise<null>;
  /** Takes the timestamps of entries that are held just so, and stores them. */
  confirmEntries(params: { values: ListEntry[]; forcePersist?: boolean; evenIfNotStored?: boolean }): Promise<void>;
  /** Resolves with the uuids of those that had another path. Stored are the paths alone: 10,000 whole entries take the store a second. */
  renumberEntries(params: { listId: number; newPaths: NewPaths; onBeforeChange(): void }): Promise<Uuid[]>;
  /**
   * Changes only the state, and at once. For data derived from the rest of the state, such as the paths of a tree. Observers are
   * not notified.
   */
  derive(change: (data: StateTree) => unknown): void;
  clear(options?: { stayLoggedIn?: boolean }): Promise<void>;
  isListAvailableOffline(params: { listId: number }): boolean;
  isWorkspaceAvailableOffline(params: { workspaceId: number }): boolean;
  areListActivitiesAvailableOffline(params: { listId: number; activitiesFilter?: ActivityFilter }): boolean;
  areAllListActivitiesAvailableOffline(params: { listId: number }): boolean;
  areWorkspaceActivitiesAvailableOffline(params: { workspaceId: number; activitiesFilter?: ActivityFilter }): boolean;
  areAllWorkspaceActivitiesAvailableOffline(params: { workspaceId: number }): boolean;
  getListSynchronization(params: { listId: number }): ListSynchronization | undefined;
  getActiveListSynchronizations(): Record<number, ListSynchronization>;
  getDeactivatedListSynchronizations(): Record<number, ListSynchronization>;
  getWorkspaceSynchronization(params: { workspaceId: number }): WorkspaceSynchronization | undefined;
  getActiveWorkspaceSynchronizations(): Record<number, WorkspaceSynchronization>;
  /**
   * Pass `withEntries: false` if only fields, views or comments are needed: the entries of a long list take seconds to load.
   * Once `otherAnswer` resolves, the caller no longer needs the entries, and loading them yields to user activity.
   */
  ensureListStateIsLoaded(params: {
    listId: number;
    triggerChange?: boolean;
    withEntries?: boolean;
    otherAnswer?: Promise<unknown>;
  }): Promise<void>;
  /** Whether the tree holds the whole offline copy of the list's entries. */
  areEntriesLoaded(params: { listId: number }): boolean;
  /** Whether the tree holds all that is stored of the list, so that nobody has to wait for it. */
  isListStateLoaded(params: { listId: number }): boolean;
  /** Whether entries of these lists are still in the store, and together so many that the server has a page sooner. */
  areEntriesSlowToLoad(params: { listIds: number[] }): Promise<boolean>;
  /** Reads one entry of a list from the store, which has it long before the whole list. */
  ensureEntryIsLoaded(identifiers: { listId: number; uuid: Uuid }): Promise<void>;
  /** The tree holds all entries that the store holds, since they have just been downloaded. */
  markEntriesAsLoaded(params: { listId: number }): void;
  ensureWorkspaceStateIsLoaded(params: { workspaceId: number; triggerChange?: boolean }): Promise<void>;
  ensureOrganizationStateIsLoaded(params: { organizationId: number }): Promise<void>;
  ensureStatesAreLoaded(params: { listIds?: number[]; workspaceIds?: number[]; withEntries?: boolean }): Promise<void>;
  loadAllActivities(): Promise<Activity[]>;
  getSizeOfStorageInBytes(): Promise<number>;
}

/* --------------------------------------------------------------- the store */

/** Describes one object store of the offline store. */
export interface StoreDescriptor {
  name: string;
  primaryKey: string[];
  indices?: Record<string, string[]>;
}

export interface OfflineStore {
  /** Whether the browser's indexed store can be used; never rejects. */
  initialLoad: Promise<boolean>;
  /** Undefined until that is known. */
  readonly isSupported: boolean | undefined;
  OBJECT_STORES: Record<string, StoreDescriptor>;
  rejectWithIndexedDBNotSupportedError(): Promise<never>;
  keyValueStore: {
    getItem(key: string): Promise<any>;
    /** Null deletes. Settles with the transaction. */
    setItem(key: string, value: any): Promise<void>;
    /**
     * Reads a value and writes what `change` makes of it, in one transaction: several SDKs share the store, and each
     * replaces only what is its own. `also` changes another value in the same transaction.
     */
    modifyItem(key: string, change: (value: any) => any, also?: { key: string; change: (value: any) => any }): Promise<void>;
  };
  getItem(store: StoreDescriptor, identifiers: Identifiers): Promise<any>;
  setItem(store: StoreDescriptor, identifiers: Identifiers, value: any): Promise<void>;
  setMultipleItems(params: {
    storeConfig: StoreDescriptor;
    values: any[];
    getIdentifiers?: (value: any) => Identifiers;
    remove?: boolean;
  }): Promise<null>;
  getIndex(params: { storeConfig: StoreDescriptor; index: string[] }): Promise<IDBIndex>;
  getAll(store: StoreDescriptor): Promise<any[]>;
  setAll(store: StoreDescriptor, values: any[] | Record<string, any> | null): Promise<void>;
  /** `pause` is waited for between the parts of a long list. */
  getAllFor(store: StoreDescriptor, firstKey: any, options?: ReadOptions): Promise<any[]>;
  /** Without reading the records, and no further than the limit. */
  countFor(store: StoreDescriptor, firstKey: IDBValidKey, limit: number): Promise<number>;
  /** All or nothing. */
  setAllFor(store: StoreDescriptor, firstKey: any, values: any[] | Record<string, any> | null): Promise<void>;
  clear(): Promise<void>;
  close(): Promise<void>;
  terminate(): Promise<void>;
}

/** How one kind of resource is read from and written to the offline store. */
export interface ReadOptions {
  pause?(): Promise<unknown>;
}

export interface StorageHandler {
  load(identifiers: Identifiers, options?: ReadOptions): Promise<any>;
  save(identifiers: Identifiers, value: any): Promise<unknown>;
  saveMultiple?(params: { values: any[]; getIdentifiers?: (value: any) => Identifiers; remove?: boolean }): Promise<unknown>;
  /** For entries only: stores new paths, which are applied when the entries are loaded, unless the stored entry is newer. */
  saveNewPaths?(identifiers: Identifiers, newPaths: NewPaths): Promise<unknown>;
}
export type StorageHandlers = Record<string, StorageHandler | undefined>;

/* ---------------------------------------------------------- the connection */

export interface FetchOptions {
  method?: string;
  body?: any;
  headers?: Record<string, string | undefined>;
  query?: Record<string, unknown>;
  [option: string]: any;
}

/** The REST client. Rejects with the error record from the server's response, or with the browser's error. */
export interface TavrinFetch {
  (url: string, options?: FetchOptions): Promise<any>;
  (options: FetchOptions & { url: string }): Promise<any>;
  get(url: string, options?: FetchOptions): Promise<any>;
  post(url: string, data?: any, options?: FetchOptions): Promise<any>;
  put(url: string, data?: any, options?: FetchOptions): Promise<any>;
  delete(url: string, data?: any, options?: FetchOptions): Promise<any>;
  /** Fills `:name` segments; every value is encoded as one segment. */
  buildUrl(template: string, values?: Record<string, any>): string;
}

export interface UrlUtils {
  getAbsolutePath(path: string): string;
  stringifyQueryParams(query: Record<string, unknown>): string;
}

export interface ConnectionReport {
  onLine: boolean;
  /** The HTTP status of the health check; 408: timed out, -1: no connection. */
  status: number;
}

export interface ConnectionChecker {
  isOnline(): boolean;
  /** Called after every check, also when nothing changed. */
  onConnectionChanged(observer: (report: ConnectionReport) => void): Unsubscribe;
  /** Checks at once, and again soon while there is no response. */
  checkConnection(): void;
}

export interface SocketMessage {
  messagetype: 'push' | 'sync' | 'broadcast' | 'error' | 'rooms';
  modelName?: string;
  action?: string;
  data?: any;
  [field: string]: any;
}

export interface SocketService {
  on(type: string, observer: (event: { type: string; detail?: any }) => void): Unsubscribe;
  isOnline(): boolean;
  write(message: Record<string, any>): Promise<void>;
  writeRooms(action: 'join' | 'leave', room: string): void;
  isRoomActive(room: string): boolean;
  requestRoomByName(room: string): void;
  releaseRoomByName(room: string): void;
  requestRoom(kind: string, id?: number | string, postfix?: string): void;
  releaseRoom(kind: string, id?: number | string, postfix?: string): void;
  /** The id of this connection, by which the server excludes it from pushes; nothing when it is closed. */
  getSparkId(): Promise<string | null | undefined>;
  /** The server keeps a client in a room only until the token of the join request expires. */
  rejoinRooms(): void;
  reconnect(): void;
  startup(): void;
  close(): void;
}

export interface AbortRequestService {
  start(params: { abortKey?: string | null; name: string }): AbortableRequest;
  abort(abortKey: string): void;
  isAbortError(error: unknown): boolean;
}

export interface AbortableRequest {
  /** True once a newer request has started under the same key. */
  wasAborted(): boolean;
  getAbortError(): Error;
  end(): void;
}

/* ----------------------------------------------------------------- actions */

/** A change as the page asks for it. */
export interface NewAction {
  action: string;
  identifiers: Identifiers;
  payload?: any;
  uuid?: Uuid;
  failSilently?: boolean;
  manualErrorHandling?: boolean;
  waitForServerResponse?: boolean;
  /** Higher ones are sent first. */
  priority?: number;
  transactionId?: string;
  dependentOnTransactionId?: string;
  captcha?: { key: string; solution: string } | null;
  committed?: boolean;
  error?: SerializedError | null;
  /** Set by an undo, so that it reverts one change and keeps later changes by others. Other actions use the result of `getFormerValues`. */
  formerValues?: Record<string, unknown>;
  /** Set by an undo: if it is sent later, values that others have changed since are left out. */
  ownValues?: OwnValues;
}

/** The values that the user's original change left in the fields that an undo overwrites. */
export interface OwnValues {
  saved: Record<string, unknown>;
  written: Record<string, unknown>;
}

/** A change in the queue. Never changed in place. */
export interface ActionObject extends NewAction {
  uuid: Uuid;
  failSilently: boolean;
  manualErrorHandling: boolean;
  priority: number;
  captcha: { key: string; solution: string } | null;
  error: SerializedError | null;
  timestamp: Date;
  retryCount: number;
  attemptCount: number;
  resource: string;
  availableOffline: boolean;
  /** Set once the action was sent, unless a response showed that the server does not have it. In a transaction, the first member has it. */
  mayBeSaved?: boolean;
}

/** Names the request of a queued change. With `isLookUp` only its response is fetched, if the server has carried it out. */
export interface IdempotentRequest {
  key: string;
  isLookUp?: boolean;
}

/** Whether the server has saved a change that the user discarded. */
export type DropOutcome = 'notSaved' | 'saved' | 'unknown';

export type UndoAction = Pick<NewAction, 'action' | 'identifiers' | 'payload' | 'uuid' | 'formerValues'> & {
  /** Further actions that the undo needs; all of them are then sent as one transaction. */
  followUps?: NewAction[];
  /** The server chooses what changes: only the records that its response holds are taken back. */
  isLimitedToResponse?: boolean;
};

export interface ResourceUpdate {
  resource: string;
  identifiers: Identifiers;
  publishType: PublishType;
  /** For `LIST_ENTRIES`: the entries in which only the path is new, and the topmost of them, from which those below get their paths. */
  renumbered?: { keys: Renumbering['keys']; uuids: ReadonlySet<Uuid>; highest: readonly Uuid[] };
  /** For a new `LIST_ENTRY`: it already has its place in the tree, and many other entries get new paths. */
  isPlaced?: boolean;
}
export type MarkResourceAsUpdated = (update: ResourceUpdate) => void;

export interface ErrorMessage {
  translateId?: string;
  translateValues?: Record<string, unknown>;
  message?: string;
}

/** One action of the table, as it is written: what is absent gets its default when the table is put together. */
export interface ActionDefinition<Ids = any, Payload = any> {
  resource: string;
  publishType: PublishType;
  /**
   * Sends the change. `data` is the tree as the user sees it; `updatePayload` keeps what a repeated attempt need not do again.
   * The `uuid` of the action is the same in every attempt: it names a new record that neither identifiers nor payload name.
   */
  save(
    data: StateTree,
    identifiers: Ids,
    payload: Payload,
    updatePayload: (payload: any) => Promise<unknown>,
    action: Pick<ActionObject, 'uuid' | 'formerValues'>,
  ): Promise<any>;
  /** Like `save`, but nothing is written: NOT_FOUND unless an earlier attempt has taken effect. Derived from `save`. */
  lookUpResponse?: ActionDefinition<Ids, Payload>['save'];
  /**
   * The values before the change, for fields that the request writes as a whole list. They are sent along, so that the server
   * can tell what was added and removed here, and keep what others have changed meanwhile.
   */
  getFormerValues?(data: StateTree, identifiers: Ids, payload: Payload): Record<string, unknown>;
  payloadValidation?: ParameterDescriptions;
  /** Fills in what the page left out, before the payload is sent in a transaction, which does not use `save`. */
  completePayload?(data: StateTree, identifiers: Ids, payload: Payload): Payload;
  /** Absent: that of the resource kind. */
  identifierValidation?: ParameterDescriptions;
  /**
   * Changes the working copy of the tree through the resource handlers, which take new records: those that are held belong
   * to other trees too. Checks everything before it changes anything.
   */
  optimistic?(data: StateTree, identifiers: Ids, payload: Payload, markResourceAsUpdated: MarkResourceAsUpdated): StateTree;
  optimisticServerResponse?(data: StateTree, identifiers: Ids, payload: Payload): any;
  isOptimisticUpdatePossible?(data: StateTree, identifiers: Ids, payload: Payload): boolean;
  /** The fifth value is the tree without the changes of the queue: there a removed thing still has its name. */
  getErrorMessage?(data: StateTree, identifiers: Ids, payload: Payload, error: any, inMemoryData: StateTree): ErrorMessage | null;
  getUndoAction?(data: StateTree, identifiers: Ids, payload: Payload): UndoAction | null;
  /** The values of its record that the action sets, whatever stands there. Lists that are merged with the changes of others are none. */
  getOverwrittenKeys?(data: StateTree, identifiers: Ids, payload: Payload, formerValues?: Record<string, unknown>): string[];
  /** The warning shown when a change was saved, but with a different result than the user saw. `data` is the tree without the queue. */
  getWarning?(data: StateTree, identifiers: Ids, payload: Payload): { type: WorkerErrorType; displayString?: string } | null;
  /**
   * The warning shown when the server refuses a change and it is reverted at once. If absent or null, the change stays queued
   * and the user is asked what to do, while all later changes wait.
   */
  getWarningOfRefusal?(
    data: StateTree,
    identifiers: Ids,
    payload: Payload,
    error: any,
  ): { type: WorkerErrorType; displayString?: string } | null;
  isActionObsolete?(params: { actionObject: ActionObject; queue: readonly ActionObject[] }): boolean;
  /**
   * True if the identifiers name the very record that the action creates. If the server then reports that it already exists, an
   * earlier attempt has created it.
   */
  createsIdentifiedResource?: boolean;
  /** Sends consecutive queued actions for the same list as one request. `updateInMemoryDb` then gets all their records. */
  isSentWithOthers?: boolean;
  /** Publishes the optimistic record, so it can run while more changes are queued. */
  publishesAsShown?: boolean;
  /** `isFollowed`: another change of this kind waits for the same list. */
  updateInMemoryDb?(params: {
    inMemoryDb: InMemoryDb;
    identifiers: any;
    payload?: any;
    resource: any;
    isFollowed?: boolean;
  }): Promise<unknown>;
  updateInMemoryDbIfValueIsNil?: boolean;
  publishServerResponseAndReturnResource?(params: {
    data: StateTree;
    identifiers: any;
    publishType: PublishType;
    serverResponse?: any;
  }): any;
}
/** By action name. */
export type ActionDefinitions = Record<string, ActionDefinition>;

export type ActionHandler = Required<Omit<ActionDefinition, 'payloadValidation' | 'optimistic'>> &
  Pick<ActionDefinition, 'payloadValidation' | 'optimistic'>;
/** By action name. */
export type ActionHandlers = Record<string, ActionHandler>;

/** The dependencies of the optimistic state. */
export interface OptimisticStateTools {
  globals: BuildConstants;
  actionHandlers: ActionHandlers;
  inMemoryDb: InMemoryDb;
  resourceHandlers: ResourceHandlers;
  storageHandlers: StorageHandlers;
  tavrinIndexedDB: OfflineStore;
  connectionChecker: ConnectionChecker;
  tavrinFetch: TavrinFetch;
  /** Tell whose queued changes were left behind; absent in old browsers. */
  locks?: LockManager;
  /** Tells every page. */
  emitEvent(event: SdkEvent): void;
}

/** The dependencies of the action definitions in `actions/table`. */
export interface ActionTools {
  globals: BuildConstants;
  resourceHandlers: ResourceHandlers;
  tavrinFetch: TavrinFetch;
  /** The server excludes this client from the pushes that the request causes. */
  tavrinFetchPreventSockets: TavrinFetch;
}

export interface ActionErrorDetails extends ErrorMessage {
  code: string;
  serverSideErrorMessage?: string;
  actionIsAvailableOffline: boolean;
}

type ForwardedState =
  | 'isListAvailableOffline'
  | 'getActiveListSynchronizations'
  | 'isWorkspaceAvailableOffline'
  | 'getActiveWorkspaceSynchronizations'
  | 'ensureListStateIsLoaded'
  | 'ensureWorkspaceStateIsLoaded'
  | 'ensureStatesAreLoaded';

/** The tree as the user sees it, the queue behind it, and the merging of what the server sends. */
export interface OptimisticState extends Pick<InMemoryDb, ForwardedState>, MergeHandlers {
  initialLoad: Promise<unknown>;
  isQueueEmpty(): boolean;
  /** Whether the queue changes what is in entries, but not which there are, nor their manual order. */
  changesOnlyValues(): boolean;
  /** Whether new entries of the list are on their way. False while a failed change holds them up. */
  isSendingNewEntries(listId: number): boolean;
  isActionQueuedFor(resource: string, identifiers: Identifiers): boolean;
  getActionErrorDetails(params: { uuid: Uuid }): Promise<ActionErrorDetails>;
  onQueueChange(observer: (queue: ActionObject[]) => void): Unsubscribe;
  getData(): StateTree;
  dispatch(action: NewAction): Promise<any>;
  /** With `keptFor`, the changes are kept for the next sign-in of that user. */
  clearQueue(options?: { keptFor?: number }): Promise<void>;
  /** Goes on with the changes that were left behind: by tabs that are gone, and by the ended session of who signs in. */
  takeOverChanges(): Promise<void>;
  /**
   * Takes over changes that a page sent before it was closed, without getting a response. Skips those that are queued or done.
   * Returns false if they belong to another user: they are kept until that user signs in.
   */
  takeLeftChanges(params: { userId: number | null; actions: NewAction[] }): Promise<boolean>;
  revertAction(params: { uuid: Uuid }): Promise<{ removeFromSourceStack: Uuid[]; addToTargetStack: Uuid[] }>;
  retryAction(params: { uuid: Uuid }): Promise<void>;
  dropAction(params: { uuid: Uuid }): Promise<DropOutcome>;
  beginTransaction(): { transactionId: string };
  commitTransaction(params: { transactionId: string; waitForServerResponse?: boolean }): Promise<any>;
  rollbackTransaction(params: { transactionId: string }): Promise<void>;
}

interface Arrival {
  user?: User | null;
  forcePersist?: boolean;
  /** True by default. */
  publishChanges?: boolean;
}

/** Store what the server sent and announce what is new in it. */
export interface MergeHandlers {
  onListsArrived(params: { lists: List[]; user?: User | null }): Promise<unknown>;
  onListEntriesArrived(
    params: Arrival & Pick<UpdateOptions, 'evenIfNotStored'> & { listId: number; listEntries: ListEntry[]; onHeld?(): void },
  ): Promise<unknown>;
  /** For a list that is available offline. */
  onNewPathsArrived(params: { listId: number; newPaths: NewPaths }): Promise<unknown>;
  onListActivitiesArrived(params: Arrival & { listId: number; listActivities: Activity[] }): Promise<unknown>;
  onWorkspaceActivitiesArrived(params: Arrival & { workspaceId: number; workspaceActivities: Activity[] }): Promise<unknown>;
  onListElementsArrived(params: Arrival & { listId: number; listElements: ListElement[] }): Promise<unknown>;
  onListViewsArrived(params: Arrival & { listId: number; listViews: View[] }): Promise<unknown>;
  onUserViewsArrived(params: Arrival & { userViews: View[] }): Promise<unknown>;
  /** All views of the workspace: those that it has no longer are missing. */
  onWorkspaceViewsArrived(params: Arrival & { workspaceId: number; workspaceViews: View[] }): Promise<unknown>;
  onCategorySortOrdersArrived(params: Arrival & { listId: number; categorySortOrders: CategorySortOrder[] }): Promise<unknown>;
  onWorkspacesWithListsArrived(params: { workspacesWithLists: WorkspaceWithLists[] }): Promise<unknown>;
  onAccessChanged(params: {
    resource: 'ACCESSES_PER_LIST' | 'ACCESSES_PER_WORKSPACE';
    identifiers: Identifiers;
    publishType: PublishType;
    access: Access;
    users?: User[];
    groups?: OrganizationGroup[];
  }): Promise<Access[]>;
  onNotificationsArrived(params: { notifications: any[] }): Promise<null>;
}

/* -------------------------------------------------- loaders, synchronization */

/** The functions of one resource kind that the page can call. Their results are copied into a message. */
export type Loader = Record<string, (identifiers: any, params?: any) => any>;
/** By resource kind. */
export type Loaders = Record<string, Loader>;

/** The dependencies of every loader. */
export interface LoaderTools {
  /** The whole table, for loaders that build on another one: filled when the first request comes. */
  loaders: Loaders;
  globals: BuildConstants;
  tavrinFetch: TavrinFetch;
  inMemoryDb: InMemoryDb;
  optimisticState: OptimisticState;
  resourceHandlers: ResourceHandlers;
  tavrinIndexedDB: OfflineStore;
  connectionChecker: ConnectionChecker;
  AbortRequestService: AbortRequestService;
  synchronization: Synchronization;
  urlUtils: UrlUtils;
  getAccessToken(): Promise<string | null>;
  /** Tells every page. */
  emitEvent(event: SdkEvent): void;
}

/** The sync state of a list that is available offline: the data it keeps, and how far it has been read. Dates are ISO strings. */
export interface ListSynchronization {
  listId: number;
  created_at?: Stamp;
  last_completed_at?: Stamp | null;
  wasSynchronizedAtLeastOnce?: boolean;
  activitiesFilter?: ActivityFilter;
  wasCreatedAutomatically?: boolean;
  syncId?: unknown;
  error?: SerializedError | ApiError | null;
  nextWatermark?: Watermark | null;
  nextDeletedEntriesWatermark?: Watermark;
  nextActivitiesWatermark?: Watermark;
  /** More follows after the watermark, regardless of timestamps: things that changed together have the same one. */
  hasMoreEntries?: boolean;
  hasMoreActivities?: boolean;
  nextElementWatermark?: Stamp;
  nextCategorySortOrderWatermark?: Stamp;
  nextViewWatermark?: Stamp;
  nextFilterWatermark?: Stamp;
  nextRecurrenceRuleWatermark?: Stamp;
  nextListAccessesWatermark?: Stamp;
  /** Set: the user does not want this list offline. */
  deactivated_at?: Stamp;
}

export interface WorkspaceSynchronization {
  workspaceId: number;
  created_at?: Stamp;
  last_completed_at?: Stamp | null;
  wasSynchronizedAtLeastOnce?: boolean;
  activitiesFilter?: ActivityFilter;
  wasCreatedAutomatically?: boolean;
  error?: SerializedError | ApiError | null;
  nextActivitiesWatermark?: Watermark;
  /** As for lists. */
  hasMoreActivities?: boolean;
  nextWorkspaceAccessesWatermark?: Stamp;
  nextViewWatermark?: Stamp;
}

export type SyncItem = { key: string; listId: number } | { key: string; workspaceId: number };

export interface SyncStatus {
  inProgress: boolean;
  current: SyncItem[];
  todo: SyncItem[];
  done: SyncItem[];
  failed: SyncItem[];
}

export interface SyncOptions {
  activitiesFilter?: ActivityFilter;
  wasCreatedAutomatically?: boolean;
}

/** The dependencies of the synchronization. */
export interface SynchronizationTools {
  globals: BuildConstants;
  inMemoryDb: InMemoryDb;
  optimisticState: OptimisticState;
  resourceHandlers: ResourceHandlers;
  connectionChecker: ConnectionChecker;
  tavrinFetch: TavrinFetch;
  /** Whether an open page shows the list. */
  isListShown(listId: number): boolean;
}

export interface Synchronization {
  getSyncStatus(): SyncStatus;
  onSyncStatusChanged(observer: () => void): Unsubscribe;
  onListSynchronizationChanged(
    observer: (change: { listId: number; synchronization: ListSynchronization | undefined }) => void,
  ): Unsubscribe;
  onWorkspaceSynchronizationChanged(
    observer: (change: { workspaceId: number; synchronization: WorkspaceSynchronization | undefined }) => void,
  ): Unsubscribe;
  createListSynchronization(params: SyncOptions & { listId: number }): Promise<void>;
  deleteListSynchronization(params: { listId: number }): Promise<void>;
  deactivateListSynchronization(params: { listId: number }): Promise<void>;
  triggerListSynchronization(params: { listId: number }): void;
  eventuallyTriggerListSynchronization(params: { listId: number }): void;
  eventuallySynchronizeListEntries(params: { listId: number }): void;
  eventuallySynchronizeListActivities(params: { listId: number }): void;
  createWorkspaceSynchronization(params: SyncOptions & { workspaceId: number }): Promise<void>;
  deleteWorkspaceSynchronization(params: { workspaceId: number }): Promise<void>;
  triggerWorkspaceSynchronization(params: { workspaceId: number }): void;
  eventuallyTriggerWorkspaceSynchronization(params: { workspaceId: number }): void;
  ensureSynchronizations(params: {
    listIds: number[];
    workspaceIds: number[];
    syncOptionsByListId?: Record<number, SyncOptions>;
    syncOptionsByWorkspaceId?: Record<number, SyncOptions>;
  }): Promise<void>;
  startBackgroundSynchronization(): Promise<unknown>;
  triggerBackgroundSynchronization(): Promise<unknown>;
}

/** The named functions that the page can call beside loading and dispatching. */
export type Commands = Record<string, (params?: any, port?: SdkPort) => any>;

/** The dependencies of every command. */
export interface CommandTools {
  /** The whole table, for commands that build on another one: filled when the first request comes. */
  commands: Commands;
  globals: BuildConstants;
  tavrinFetch: TavrinFetch;
  tavrinIndexedDB: OfflineStore;
  inMemoryDb: InMemoryDb;
  optimisticState: OptimisticState;
  resourceHandlers: ResourceHandlers;
  connectionChecker: ConnectionChecker;
  SocketService: SocketService;
  synchronization: Synchronization;
  AbortRequestService: AbortRequestService;
  languageService: LanguageService;
  /** Tells every page. */
  emitEvent(event: SdkEvent): void;
  /** The page at the port holds all entries of a tree in this list, until it sends `isOver`. */
  followTree: FollowList;
  /** The page at the port shows the list, or entries of all lists when none is named. */
  showList: FollowList;
}

export type FollowList = (port: SdkPort, follower: { listId?: number; isOver?: boolean }) => void;

/** The language that the server is asked to respond in; null until a page has set one. */
export interface LanguageService {
  get(): string | null;
  set(language: string): string;
}
