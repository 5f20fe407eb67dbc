import type { AccessProvider, AccessType, CODES, RoleId, ValueOf } from './codes';
import type { FilterTree } from './filters';
import type { OrganizationGroup } from './organizations';
import type { Stamp, Uuid } from './scalars';
import type { User } from './users';

export interface ElementRestrictions {
  mode: ValueOf<typeof CODES.elementRestrictionModes>;
  /** The title field and static fields cannot be hidden. */
  elementIds: number[];
  /** Set if several accesses hide something: the formulas over these fields are hidden too, although they are among the allowed ones. */
  deniedIds?: number[];
}

/** The holder of the access only sees entries that match. */
export interface EntryRestrictions {
  filter: FilterTree;
}

/** Grants a role on a resource to a user, a group, everybody (PUBLIC) or everybody with a password. */
export interface Access {
  id: number;
  uuid: Uuid;
  /** Either userId or groupId is set, or neither if there is a provider. */
  userId?: number | null;
  groupId?: number | null;
  listId?: number | null;
  workspaceId?: number | null;
  organizationId?: number | null;
  /** Set in the accesses of an organization. */
  accessType?: AccessType;
  /** Set in the accesses of the current user. */
  resourceType?: AccessType;
  resourceId?: number;
  roleId: RoleId;
  provider?: AccessProvider | null;
  /** Only for PASSWORD. The password itself never leaves the server. */
  providerData?: { name: string; expires_at: Stamp | null } | null;
  elementRestrictions?: ElementRestrictions | null;
  entryRestrictions?: EntryRestrictions | null;
  created_at: Stamp;
  updated_at: Stamp;
}

/** What stays hidden in a list from a person or a group, although the workspace or a group shows it. It gives nothing itself. */
export type AccessLimit = Pick<
  Access,
  'id' | 'uuid' | 'userId' | 'groupId' | 'elementRestrictions' | 'entryRestrictions' | 'created_at' | 'updated_at'
> & { listId: number };

/** An access of the current user. There is one record per resource. */
export interface OwnAccess extends Access {
  resourceType: AccessType;
  resourceId: number;
  /** The user's own access hides a wider one of a group or the workspace, so the user cannot give it up. */
  isLimiting?: true;
}

/** `users` contains the holders and the members of the groups, `groups` also all subgroups. */
export interface AccessesResponse {
  accesses: Access[];
  users: User[];
  groups: OrganizationGroup[];
  /**
   * Only for lists: the accesses to the workspace of those who can do less or more in the list, with what they can do there. Also what is
   * hidden from people whom only groups let in.
   */
  narrowed?: Access[];
  kept?: KeptAccess;
}

/** What somebody keeps who is removed from a list or workspace. */
export interface KeptAccess {
  /** The role that a group still gives there, or for a list also the workspace. */
  roleId: RoleId | null;
  /** The person's other accesses that the caller manages too: for a list that to its workspace, for a workspace those to its lists. */
  accesses: (Access & { listName?: string })[];
}

export interface AccessChange {
  access: Access;
  users: User[];
  groups: OrganizationGroup[];
}

export interface Invitation {
  uuid: Uuid;
  email: string;
  name: string;
  userId: number;
  created_at: Stamp;
}
