/** What the SDK tells every page. */
import type { Access, CurrentUser, MinimalNotification, TagAssignment, User, UserTag } from '../../shared/records';
import type { ResourceKind } from '../../shared/sdkConstants';
import type { Renumbering } from '../../shared/utils/entries/renumbering';
import type { Identifiers } from './common';

/** An event sent to every page. `name` is one of `events` in the protocol's vocabulary; the other fields depend on the event. */
export interface SdkEvent {
  name: string;
  [field: string]: any;
}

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
