import type { ReadOnlyObservableValue, Unsubscribe } from '../../binding/contracts';
import type { List, ShortId, Uuid, WorkspaceWithLists } from '../../shared/records';
import type { Permission } from '../../shared/roles';

/** Names one workspace or list: every given key must match. */
export interface FindParameters {
  id?: number;
  uuid?: Uuid;
  shortId?: ShortId;
}

/** A list that reached the user from a workspace in which he has no role. */
export type SharedList = List & {
  /** The list's real workspace, and its owner when he is known. */
  workspaceName: string;
};

/** Gathers the lists of workspaces in which the user has no role. Made on the page, never stored. */
export interface SharedListsWorkspace {
  id: -1;
  isSharedListsWorkspace: true;
  name: string;
  lists: SharedList[];
}

export type WorkspaceOrSharedLists = (WorkspaceWithLists & { isSharedListsWorkspace?: undefined }) | SharedListsWorkspace;

/** Records by their id. */
export type ById<Item> = Readonly<Record<number, Item>>;

/** The page's one copy of the user's workspaces with their lists. Records are replaced on a change, never changed in place. */
export interface WorkspacesAndListsLiveCache {
  /** Called on every applied change of the cached workspaces. */
  onChange(callback: () => void): Unsubscribe;
  /** The workspaces of the running edition, sorted as the navigation shows them. */
  getWorkspacesWithLists(): angular.IPromise<WorkspaceWithLists[]>;
  /** Of any edition; rejected with `NOT_FOUND`. */
  getWorkspace(find: FindParameters, options?: { loadIfNotInCache?: boolean }): angular.IPromise<WorkspaceWithLists>;
  getLists(options?: { includePublicLists?: boolean }): angular.IPromise<List[]>;
  /** Of any edition; nothing when it is not cached and may not be loaded. */
  getList(find: FindParameters, options?: { loadIfNotInCache?: boolean; forceReload?: boolean }): angular.IPromise<List | undefined>;
  getOrganizationIdForList(parameters: { listId: number }): number | null | undefined;
  /** Moves the list to the archive. */
  deprecateList(find: FindParameters): angular.IPromise<unknown>;
  /** Of the running edition, like every observable whose name doesn't begin with "all". */
  workspaces$: ReadOnlyObservableValue<WorkspaceWithLists[]>;
  isLoading$: ReadOnlyObservableValue<boolean>;
  allWorkspaces$: ReadOnlyObservableValue<WorkspaceWithLists[]>;
  lists$: ReadOnlyObservableValue<List[]>;
  allLists$: ReadOnlyObservableValue<List[]>;
  allWorkspacesById$: ReadOnlyObservableValue<ById<WorkspaceWithLists>>;
  allListsById$: ReadOnlyObservableValue<ById<List>>;
  workspacesById$: ReadOnlyObservableValue<ById<WorkspaceWithLists>>;
  listsById$: ReadOnlyObservableValue<ById<List>>;
  workspacesWithSharedLists$: ReadOnlyObservableValue<WorkspaceOrSharedLists[]>;
  /** Those in which the user's role holds every named permission. */
  getWorkspacesWithPermissions(parameters: { permissions: readonly Permission[] }): WorkspaceWithLists[];
  getWorkspacesInWhichWeCanCreateLists(): WorkspaceWithLists[];
  /** Whether the user may give the list a new place in the workspace, which can be its own or another one. */
  canPlaceList(place: { listId: number | undefined; workspaceId: number }): boolean;
}

declare module '../../framework/injectables' {
  interface Injectables {
    WorkspacesAndListsLiveCache: WorkspacesAndListsLiveCache;
  }
}
