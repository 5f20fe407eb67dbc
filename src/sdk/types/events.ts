/** The events that the SDK sends to every page. */
import type { Access, CurrentUser, MinimalNotification, MovedEntry, TagAssignment, User, UserTag, Uuid } from '../../shared/records';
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
  /** The record that the failed change belongs to. */
  displayString?: string;
  uuid?: Uuid;
  count?: number;
  /** The records that the message counts. */
  uuids?: readonly Uuid[];
  /** What the user has typed. */
  text?: string;
  /** Where the record is now. */
  moved?: MovedEntry;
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
  /** Broadcast on the page's root scope. */
  legacyEvent: { args: readonly [name: string, ...values: unknown[]] };
  broadcastMessage: { resource: ResourceKind; identifiers: Identifiers; message: unknown };
}
export type SdkEventName = keyof Events;
export type SdkEventOf<Name extends SdkEventName> = { name: Name } & Events[Name];
/** An event sent to every page. */
export type SdkEvent = { [Name in SdkEventName]: SdkEventOf<Name> }[SdkEventName];

/** A change that is published to the pages. Subscribers compare `resource` and `identifiers`. */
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

/** Contains one of the kinds of change, or `reloadNeeded`. For collections the value is an array, for single resources the record. */
export interface ResourceChanges {
  added?: unknown;
  changed?: unknown;
  removed?: unknown;
  deleted?: unknown;
  activated?: unknown;
  reloadNeeded?: true;
  /** Replaces `changed` for pages that have loaded the tree. */
  renumbered?: Renumbering;
  /** The user who made the change, if known. */
  user?: User | null;
}
