import { keyBy, sortBy, uniq } from 'lodash-es';
import type { Access, OrganizationGroup, RoleId, User } from '../../shared/records';
import { roles } from '../../shared/roles';

export type UserWithAccess = User & { access: Access };

type GroupsById = Readonly<Record<number, OrganizationGroup | undefined>>;

/** Returns all groups below a group, the nearest ones first. Handles circular group memberships. */
function findSubgroupIds(id: number, groupsById: GroupsById, met = new Set([id])): number[] {
  const subgroupIds = uniq(groupsById[id]?.subgroupIds ?? []).filter((subgroupId) => !met.has(subgroupId));
  for (const subgroupId of subgroupIds) met.add(subgroupId);
  return [...subgroupIds, ...subgroupIds.flatMap((subgroupId) => findSubgroupIds(subgroupId, groupsById, met))];
}

const membersOf = (groupIds: number[], groupsById: GroupsById) => groupIds.flatMap((id) => groupsById[id]?.userIds ?? []);

/** Returns the members of groups and of all groups below them. Users who are in several groups are returned several times. */
export function resolveUserIdsForGroups({
  groupIds,
  availableGroups,
}: {
  groupIds: readonly number[];
  availableGroups: readonly OrganizationGroup[];
}): number[] {
  const groupsById = keyBy(availableGroups, 'id');
  return membersOf(uniq([...groupIds.flatMap((id) => findSubgroupIds(id, groupsById)), ...groupIds]), groupsById);
}

const countPermissions = ({ roleId }: Access): number => roles[roleId as RoleId]?.permissions.length ?? 0;

/**
 * Returns all users with access, by id, each with the access that applies: their own one, or else that of their group whose role has
 * the most rights. If there are two for the same person or group, the later one applies.
 */
export function resolveUsersForAccesses({
  accesses,
  availableUsers,
  availableGroups,
}: {
  accesses: readonly Access[];
  availableUsers: readonly User[];
  availableGroups: readonly OrganizationGroup[];
}): UserWithAccess[] {
  const groupsById = keyBy(availableGroups, 'id');
  const [own, ofGroups] = [new Map<number, Access>(), new Map<number, Access>()];
  for (const access of accesses) {
    if (access.userId) own.set(access.userId, access);
    else if (access.groupId) ofGroups.set(access.groupId, access);
  }

  const counting = new Map<number, Access>();
  for (const [groupId, access] of sortBy([...ofGroups], 0)) {
    if (!groupsById[groupId]) continue;
    for (const userId of membersOf([groupId, ...findSubgroupIds(groupId, groupsById)], groupsById)) {
      const former = counting.get(userId);
      if (!former || countPermissions(access) > countPermissions(former)) counting.set(userId, access);
    }
  }
  for (const [userId, access] of own) counting.set(userId, access);

  return sortBy(availableUsers, 'id').flatMap((user) => {
    const access = counting.get(user.id);
    return access ? { ...user, access } : [];
  });
}
