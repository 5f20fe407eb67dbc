/** Lists and workspaces that are available offline. */
import type { ActivityFilter, ApiError, Stamp, Watermark } from '../../shared/records';
import type { Unsubscribe } from './common';
import type { ConnectionChecker, TavrinFetch } from './connection';
import type { InMemoryDb } from './inMemoryDb';
import type { BuildConstants, SerializedError } from './messages';
import type { OptimisticState } from './optimisticState';
import type { ResourceHandlers } from './state';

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
  /** More items follow after the watermark, even if their timestamp is the same, because they were changed together. */
  hasMoreEntries?: boolean;
  hasMoreActivities?: boolean;
  nextElementWatermark?: Stamp;
  nextCategorySortOrderWatermark?: Stamp;
  nextViewWatermark?: Stamp;
  nextFilterWatermark?: Stamp;
  nextRecurrenceRuleWatermark?: Stamp;
  nextListAccessesWatermark?: Stamp;
  /** Set if the user has disabled offline access to this list. */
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
  /** See `hasMoreEntries` of lists. */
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
  /** Called if the user has lost access to lists that were available offline. */
  onListsGone(): void;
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
