import type { AccessProvider, AccessType, CODES, RoleId, ValueOf } from './codes';
import type { FilterTree } from './filters';
import type { OrganizationGroup } from './organizations';
import type { Stamp, Uuid } from './scalars';
import type { User } from './users';

export interface ElementRestrictions {
  mode: ValueOf<typeof CODES.elementRestrictionModes>;
  /** The primary element and static elements can never be withheld. */
  elementIds: number[];
}

/** The holder sees only the entries that match. */
export interface EntryRestrictions {
  filter: FilterTree;
}

/** One grant of a role on one resource, to a user, a group, everybody (PUBLIC) or whoever knows a password. */
export interface Access {
  id: number;
  uuid: Uuid;
  /** userId or groupId, never both; neither with a provider. */
  userId?: number | null;
  groupId?: number | null;
  listId?: number | null;
  workspaceId?: number | null;
  organizationId?: number | null;
  /** In an organization's list of accesses. */
  accessType?: AccessType;
  /** In the user's own list of accesses. */
  resourceType?: AccessType;
  resourceId?: number;
  roleId: RoleId;
  provider?: AccessProvider | null;
  /** PASSWORD only. The password itself never leaves the server. */
  providerData?: { name: string; expires_at: Stamp | null } | null;
  elementRestrictions?: ElementRestrictions | null;
  entryRestrictions?: EntryRestrictions | null;
  created_at: Stamp;
  updated_at: Stamp;
}

/** An own access: one record per resourceType and resourceId. */
export type OwnAccess = Access & { resourceType: AccessType; resourceId: number };

/** users: holders and members of the groups; groups: with all their subgroups. */
export interface AccessesResponse {
  accesses: Access[];
  users: User[];
  groups: OrganizationGroup[];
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
