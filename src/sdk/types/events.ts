/** What the SDK tells every page. */
import type { Access, CurrentUser, MinimalNotification, TagAssignment, User, UserTag } from '../../shared/records';
import type { ResourceKind, WorkerErrorType } from '../../shared/sdkConstants';
import type { Renumbering } from '../../shared/utils/entries/renumbering';
import type { ActionObject } from './actions';
import type { Identifiers } from './common';
import type { ConnectionReport } from './connection';
import type { ListSynchronization, SyncStatus, WorkspaceSynchronization } from './synchronization';

/** A failure that the page shows to the user. */
export interface WorkerError {
  type: WorkerErrorType;
  name?: string;
  message?: string;
  /** What the failed change was about. */
  displayString?: string;
}

/** The fields of every event, by its name. */
interface Events {
  resourceChanged: ResourceChange;
  syncStatusChanged: { syncStatus: SyncStatus };
  listSynchronizationChanged: { listId: number; synchronization?: ListSynchronization };
  workspaceSynchronizationChanged: { workspaceId: number; synchronization?: WorkspaceSynchronization };
  onlineStatusChanged: ConnectionReport;
  queueChanged: { queue: readonly ActionObject[] };
  reconnectFailed: object;
  reconnectSucceeded: object;
  workerError: { error: WorkerError };
  /** Broadcast on the root scope of the page. */
  legacyEvent: { args: readonly [name: string, ...values: unknown[]] };
  broadcastMessage: { resource: ResourceKind; identifiers: Identifiers; message: unknown };
}
export type SdkEventName = keyof Events;
export type SdkEventOf<Name extends SdkEventName> = { name: Name } & Events[Name];
/** An event sent to every page. */
export type SdkEvent = { [Name in SdkEventName]: SdkEventOf<Name> }[SdkEventName];

/** One change as it is announced: `resource` and `identifiers` are those that subscribers compare. */
export interface ResourceChange {
  resource: ResourceKind;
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
  added?: unknown;
  changed?: unknown;
  removed?: unknown;
  deleted?: unknown;
  activated?: unknown;
  reloadNeeded?: true;
  /** Takes the place of `changed` for pages that hold the tree. */
  renumbered?: Renumbering;
  /** The user who made the change, if known. */
  user?: User | null;
}
