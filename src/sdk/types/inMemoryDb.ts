/** The data that the server has confirmed. */
import type { Activity, ActivityFilter, ListEntry, NewPaths, Uuid } from '../../shared/records';
import type { Unsubscribe } from './common';
import type { Given, Held, HeldKind, IdentifiersOf } from './resources';
import type { StateTree } from './state';
import type { ListSynchronization, WorkspaceSynchronization } from './synchronization';

export interface UpdateOptions {
  /** Store it even when the list is not available offline. */
  forcePersist?: boolean;
  /** Tell the subscribers of the tree; true by default. */
  triggerChange?: boolean;
  /** It stays in memory when the store refuses it: a saved edit must not vanish. The next synchronization stores it. */
  evenIfNotStored?: boolean;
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
  /** Null removes. */
  update<Name extends HeldKind>(
    resource: Name,
    identifiers: IdentifiersOf<Name>,
    value: Given<Name> | null,
    options?: UpdateOptions,
  ): Promise<StateTree>;
  /**
   * Writes what `change` makes of what is held, in one step: for values that several writers change at the same time.
   * Undefined leaves everything as it is, null removes.
   */
  modify<Name extends HeldKind>(
    resource: Name,
    identifiers: IdentifiersOf<Name>,
    change: (held: Held<Name> | undefined) => Given<Name> | null | undefined,
    options?: UpdateOptions,
  ): Promise<StateTree>;
  updateMultiple(updates: ResourceWrite[], options?: { triggerChange?: boolean }): Promise<StateTree[]>;
  updateMultipleOf<Name extends HeldKind>(update: {
    resource: Name;
    values: readonly (Given<Name> & object)[];
    getIdentifiers?(value: Given<Name>): IdentifiersOf<Name>;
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
   * Once `otherResponse` resolves, the caller no longer needs the entries, and loading them yields to user activity.
   */
  ensureListStateIsLoaded(params: {
    listId: number;
    triggerChange?: boolean;
    withEntries?: boolean;
    otherResponse?: Promise<unknown>;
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
