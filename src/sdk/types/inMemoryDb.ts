/** The data that the server has confirmed. */
import type { Activity, ActivityFilter, ListEntry, NewPaths, Uuid } from '../../shared/records';
import type { Unsubscribe } from './common';
import type { Given, Held, HeldKind, IdentifiersOf } from './resources';
import type { StateTree } from './state';
import type { ListSynchronization, WorkspaceSynchronization } from './synchronization';

export interface UpdateOptions {
  /** Store it even if the list is not available offline. */
  forcePersist?: boolean;
  /** Notify the subscribers of the tree. True by default. */
  triggerChange?: boolean;
  /** Keep it in memory even if the store rejects it, because a saved edit must not disappear. The next synchronization stores it. */
  evenIfNotStored?: boolean;
  /** Called when the tree contains the value, before the subscribers are notified and before it is stored. */
  onHeld?(): void;
}

type ResourceWrite = {
  [Name in HeldKind]: { resource: Name; identifiers: IdentifiersOf<Name>; value: Given<Name> | null; options?: UpdateOptions };
}[HeldKind];

/** The data that the server has confirmed, without the changes that are still queued. */
export interface InMemoryDb {
  initialLoad: Promise<unknown>;
  onChange(observer: () => void): Unsubscribe;
  triggerChange(): void;
  getData(): StateTree;
  isIndexedDBSupported(): boolean | undefined;
  /** Null removes the resource. */
  update<Name extends HeldKind>(
    resource: Name,
    identifiers: IdentifiersOf<Name>,
    value: Given<Name> | null,
    options?: UpdateOptions,
  ): Promise<StateTree>;
  /**
   * Replaces the current value by the result of `change` in one step. For values that are changed from several places at the same
   * time. Undefined keeps the value, and null removes it.
   */
  modify<Name extends HeldKind>(
    resource: Name,
    identifiers: IdentifiersOf<Name>,
    change: (held: Held<Name> | undefined) => Given<Name> | null | undefined,
    options?: UpdateOptions,
  ): Promise<StateTree>;
  updateMultiple(updates: ResourceWrite[], options?: { triggerChange?: boolean }): Promise<StateTree[]>;
  updateMultipleOf<Name extends HeldKind>(
    update: UpdateOptions & {
      resource: Name;
      values: readonly (Given<Name> & object)[];
      getIdentifiers?(value: Given<Name>): IdentifiersOf<Name>;
      /** Removes the values instead. */
      remove?: boolean;
    },
  ): Promise<null>;
  /** Updates and stores the timestamps of entries whose other values have not changed. */
  confirmEntries(params: { values: ListEntry[]; forcePersist?: boolean; evenIfNotStored?: boolean }): Promise<void>;
  /** Resolves with the uuids of entries with a new path. Only the paths are stored, because storing 10,000 whole entries takes a second. */
  renumberEntries(params: { listId: number; newPaths: NewPaths; onBeforeChange(): void }): Promise<Uuid[]>;
  /**
   * Changes the state immediately and without storing it. For values that are derived from the rest of the state, such as the paths
   * of a tree. Observers are not notified.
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
   * Once `otherResponse` resolves, the caller no longer needs the entries, and loading them yields to user activity.
   */
  ensureListStateIsLoaded(params: {
    listId: number;
    triggerChange?: boolean;
    withEntries?: boolean;
    otherResponse?: Promise<unknown>;
  }): Promise<void>;
  /** Whether the tree contains all entries of the list's offline copy. */
  areEntriesLoaded(params: { listId: number }): boolean;
  /** Whether the tree contains all stored data of the list. */
  isListStateLoaded(params: { listId: number }): boolean;
  /** Whether these lists still have to be loaded from the store, with so many entries that the server would send a page sooner. */
  areEntriesSlowToLoad(params: { listIds: number[] }): Promise<boolean>;
  /** Loads a single entry from the store, which is much faster than loading the whole list. */
  ensureEntryIsLoaded(identifiers: { listId: number; uuid: Uuid }): Promise<void>;
  /** Marks all entries of the list as loaded, because they were just downloaded. */
  markEntriesAsLoaded(params: { listId: number }): void;
  ensureWorkspaceStateIsLoaded(params: { workspaceId: number; triggerChange?: boolean }): Promise<void>;
  ensureOrganizationStateIsLoaded(params: { organizationId: number }): Promise<void>;
  ensureStatesAreLoaded(params: { listIds?: readonly number[]; workspaceIds?: readonly number[]; withEntries?: boolean }): Promise<void>;
  loadAllActivities(): Promise<Activity[]>;
  getSizeOfStorageInBytes(): Promise<number>;
}
