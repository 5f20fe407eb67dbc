import type { ReadOnlyObservableValue, Unsubscribe } from '../../binding/contracts';
import type { List, ShortId, Uuid, WorkspaceWithLists } from '../../shared/records';
import type { Permission } from '../../shared/roles';

/** Identifies a workspace or list. All given keys must match. */
export interface FindParameters {
  id?: number;
  uuid?: Uuid;
  shortId?: ShortId;
}

/** A list shared with the user from a workspace in which they have no role. */
export type SharedList = List & {
  /** The name of the list's real workspace. Its owner is set if known. */
  workspaceName: string;
};

/** Contains the lists from workspaces in which the user has no role. Created on the page and never stored. */
export interface SharedListsWorkspace {
  id: -1;
  isSharedListsWorkspace: true;
  name: string;
  lists: SharedList[];
}

export type WorkspaceOrSharedLists = (WorkspaceWithLists & { isSharedListsWorkspace?: undefined }) | SharedListsWorkspace;

/** Records keyed by id. */
export type ById<Item> = Readonly<Record<number, Item>>;

/** The page's only copy of the user's workspaces with their lists. Changed records are replaced and never mutated. */
export interface WorkspacesAndListsLiveCache {
  /** Called after every change of the cached workspaces. */
  onChange(callback: () => void): Unsubscribe;
  /** Returns the workspaces of the current edition, in the order of the navigation. */
  getWorkspacesWithLists(): angular.IPromise<WorkspaceWithLists[]>;
  /** Finds a workspace of any edition. Rejects with `NOT_FOUND`. */
  getWorkspace(find: FindParameters, options?: { loadIfNotInCache?: boolean }): angular.IPromise<WorkspaceWithLists>;
  getLists(options?: { includePublicLists?: boolean }): angular.IPromise<List[]>;
  /** Finds a list of any edition. Resolves with nothing if it is neither cached nor allowed to be loaded. */
  getList(find: FindParameters, options?: { loadIfNotInCache?: boolean; forceReload?: boolean }): angular.IPromise<List | undefined>;
  getOrganizationIdForList(parameters: { listId: number }): number | null | undefined;
  /** Moves the list to the archive. */
  deprecateList(find: FindParameters): angular.IPromise<unknown>;
  /** Only contains workspaces of the current edition, like every observable whose name does not begin with "all". */
  workspaces$: ReadOnlyObservableValue<WorkspaceWithLists[]>;
  isLoading$: ReadOnlyObservableValue<boolean>;
  /** The workspaces could not be loaded, so some may be missing. The load is repeated by `retry`, and when there is a connection again. */
  hasFailed$: ReadOnlyObservableValue<boolean>;
  retry(): Promise<void>;
  allWorkspaces$: ReadOnlyObservableValue<WorkspaceWithLists[]>;
  lists$: ReadOnlyObservableValue<List[]>;
  allLists$: ReadOnlyObservableValue<List[]>;
  allWorkspacesById$: ReadOnlyObservableValue<ById<WorkspaceWithLists>>;
  allListsById$: ReadOnlyObservableValue<ById<List>>;
  workspacesById$: ReadOnlyObservableValue<ById<WorkspaceWithLists>>;
  listsById$: ReadOnlyObservableValue<ById<List>>;
  workspacesWithSharedLists$: ReadOnlyObservableValue<WorkspaceOrSharedLists[]>;
  /** Returns the workspaces in which the user's role has all of these permissions. */
  getWorkspacesWithPermissions(parameters: { permissions: readonly Permission[] }): WorkspaceWithLists[];
  getWorkspacesInWhichWeCanCreateLists(): WorkspaceWithLists[];
  /** Returns whether the user may move the list within the workspace, or to that workspace. */
  canPlaceList(place: { listId: number | undefined; workspaceId: number }): boolean;
}

declare module '../../framework/injectables' {
  interface Injectables {
    WorkspacesAndListsLiveCache: WorkspacesAndListsLiveCache;
  }
}
