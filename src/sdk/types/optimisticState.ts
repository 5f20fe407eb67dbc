/** The state with the changes of the queue on top. */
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
  /** Tell whose queued changes were left behind; absent in old browsers. */
  locks?: LockManager;
  /** Tells every page. */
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

/** The tree as the user sees it, the queue behind it, and the merging of what the server sends. */
export interface OptimisticState extends Pick<InMemoryDb, ForwardedState>, MergeHandlers {
  initialLoad: Promise<unknown>;
  isQueueEmpty(): boolean;
  /** Whether the queue changes what is in entries, but not which there are, nor their manual order. */
  changesOnlyValues(): boolean;
  /** Whether new entries of the list are on their way. False while a failed change holds them up. */
  isSendingNewEntries(listId: number): boolean;
  isActionQueuedFor(resource: HeldKind, identifiers: Identifiers): boolean;
  getActionErrorDetails(params: { uuid: Uuid }): Promise<ActionErrorDetails>;
  onQueueChange(observer: (queue: ActionObject[]) => void): Unsubscribe;
  getData(): StateTree;
  dispatch(action: NewAction): Promise<unknown>;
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
  commitTransaction(params: { transactionId: string; waitForServerResponse?: boolean }): Promise<unknown>;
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
    identifiers: IdentifiersOf<'ACCESSES_PER_LIST' | 'ACCESSES_PER_WORKSPACE'>;
    publishType: PublishType;
    access: Access;
    users?: User[];
    groups?: OrganizationGroup[];
  }): Promise<Access[] | undefined>;
  onNotificationsArrived(params: { notifications: MinimalNotification[] }): Promise<null>;
}
