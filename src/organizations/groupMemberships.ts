import { uniq } from 'lodash-es';
import type { OrganizationGroup } from '../shared/records';

/** Returns the groups that contain one of the given groups, directly or through other groups. Direct parents come first. */
function findHolders(groupIds: readonly number[], groups: readonly OrganizationGroup[]): number[] {
  const known = new Map<number, number[]>();

  function holdersOf(groupId: number): number[] {
    const found = known.get(groupId);
    if (found) return found;
    // also ends a circular membership, which the server should never send
    known.set(groupId, []);
    const direct = groups.filter(({ subgroupIds }) => subgroupIds?.includes(groupId)).map(({ id }) => id);
    const holders = uniq([...direct, ...direct.flatMap(holdersOf)]);
    known.set(groupId, holders);
    return holders;
  }
  return groupIds.flatMap(holdersOf);
}

export function resolveGroupMembershipsForUser({ userId, groups }: { userId: number; groups: readonly OrganizationGroup[] }): number[] {
  const direct = groups.filter(({ userIds }) => userIds?.includes(userId)).map(({ id }) => id);
  return uniq([...direct, ...findHolders(direct, groups)]);
}

export const resolveGroupMembershipsForGroup = ({ groupId, groups }: { groupId: number; groups: readonly OrganizationGroup[] }) =>
  findHolders([groupId], groups);
