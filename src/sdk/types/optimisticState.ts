/** The state with the queued changes applied. */
import type {
  Access,
  Activity,
  CategorySortOrder,
  List,
  ListElement,
  ListEntry,
  MinimalNotification,
  NewPaths,
  OrganizationGroup,
  User,
  Uuid,
  View,
  WorkspaceWithLists,
} from '../../shared/records';
import type { ActionErrorDetails, ActionHandlers, ActionObject, DropOutcome, NewAction } from './actions';
import type { Identifiers, Unsubscribe } from './common';
import type { ConnectionChecker, TavrinFetch } from './connection';
import type { SdkEvent } from './events';
import type { InMemoryDb, UpdateOptions } from './inMemoryDb';
import type { BuildConstants } from './messages';
import type { HeldKind, IdentifiersOf } from './resources';
import type { PublishType, ResourceHandlers, StateTree } from './state';
import type { OfflineStore, StorageHandlers } from './store';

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
  /** Used to find changes that closed tabs have left behind. Missing in old browsers. */
  locks?: LockManager;
  /** Sends the event to every page. */
  emitEvent(event: SdkEvent): void;
}

type ForwardedState =
  | 'isListAvailableOffline'
  | 'getActiveListSynchronizations'
  | 'isWorkspaceAvailableOffline'
  | 'getActiveWorkspaceSynchronizations'
  | 'ensureListStateIsLoaded'
  | 'ensureWorkspaceStateIsLoaded'
  | 'ensureStatesAreLoaded';

/** The tree as the user sees it, the queue, and functions that merge data from the server. */
export interface OptimisticState extends Pick<InMemoryDb, ForwardedState>, MergeHandlers {
  initialLoad: Promise<unknown>;
  isQueueEmpty(): boolean;
  /** Whether the queue only changes the values of entries, but not which entries exist, nor their manual order. */
  changesOnlyValues(): boolean;
  /** Whether new entries of the list are being sent. False if a failed change blocks them. */
  isSendingNewEntries(listId: number): boolean;
  isActionQueuedFor(resource: HeldKind, identifiers: Identifiers): boolean;
  getActionErrorDetails(params: { uuid: Uuid }): Promise<ActionErrorDetails>;
  onQueueChange(observer: (queue: ActionObject[]) => void): Unsubscribe;
  getData(): StateTree;
  dispatch(action: NewAction): Promise<unknown>;
  /** With `keptFor`, the changes are kept for the next sign-in of that user. */
  clearQueue(options?: { keptFor?: number }): Promise<void>;
  /** Takes over the changes that were left behind by closed tabs, or by an earlier session of the same user. */
  takeOverChanges(): Promise<void>;
  /**
   * Takes over changes that a page has sent before it was closed, without receiving a response. Skips those that are already queued
   * or saved. Returns false if they belong to another user: they are kept until that user signs in.
   */
  takeLeftChanges(params: { userId: number | null; actions: NewAction[] }): Promise<boolean>;
  revertAction(params: { uuid: Uuid }): Promise<{ removeFromSourceStack: Uuid[]; addToTargetStack: Uuid[]; hasWaited?: boolean }>;
  retryAction(params: { uuid: Uuid }): Promise<void>;
  dropAction(params: { uuid: Uuid }): Promise<DropOutcome>;
  beginTransaction(): { transactionId: string };
  commitTransaction(params: { transactionId: string; waitForServerResponse?: boolean }): Promise<unknown>;
  rollbackTransaction(params: { transactionId: string }): Promise<void>;
}

interface Arrival {
  user?: User | null;
  forcePersist?: boolean;
  /** True by default. */
  publishChanges?: boolean;
}

/** Functions that store data from the server and publish the changes. */
export interface MergeHandlers {
  onListsArrived(params: { lists: List[]; user?: User | null }): Promise<unknown>;
  onListEntriesArrived(
    params: Arrival & Pick<UpdateOptions, 'evenIfNotStored'> & { listId: number; listEntries: ListEntry[]; onHeld?(): void },
  ): Promise<unknown>;
  /** For lists that are available offline. */
  onNewPathsArrived(params: { listId: number; newPaths: NewPaths }): Promise<unknown>;
  onListActivitiesArrived(params: Arrival & { listId: number; listActivities: Activity[] }): Promise<unknown>;
  onWorkspaceActivitiesArrived(params: Arrival & { workspaceId: number; workspaceActivities: Activity[] }): Promise<unknown>;
  onListElementsArrived(params: Arrival & { listId: number; listElements: ListElement[] }): Promise<unknown>;
  onListViewsArrived(params: Arrival & { listId: number; listViews: View[] }): Promise<unknown>;
  onUserViewsArrived(params: Arrival & { userViews: View[] }): Promise<unknown>;
  /** Receives all views of the workspace. Missing ones were removed. */
  onWorkspaceViewsArrived(params: Arrival & { workspaceId: number; workspaceViews: View[] }): Promise<unknown>;
  onCategorySortOrdersArrived(params: Arrival & { listId: number; categorySortOrders: CategorySortOrder[] }): Promise<unknown>;
  onWorkspacesWithListsArrived(params: { workspacesWithLists: WorkspaceWithLists[] }): Promise<unknown>;
  onAccessChanged(params: {
    resource: 'ACCESSES_PER_LIST' | 'ACCESSES_PER_WORKSPACE';
    identifiers: IdentifiersOf<'ACCESSES_PER_LIST' | 'ACCESSES_PER_WORKSPACE'>;
    publishType: PublishType;
    access: Access;
    users?: User[];
    groups?: OrganizationGroup[];
  }): Promise<Access[] | undefined>;
  onNotificationsArrived(params: { notifications: MinimalNotification[] }): Promise<null>;
}
