import { CODES, type OrganizationGroup } from '../../src/shared/records';
import { recordActivity } from '../activity/activities';
import { now } from '../db/database';
import { accesses, groups, organizations, type StoredGroup, users } from '../db/tables';
import { describedFailure, failure, found } from '../http/errors';
import { pushAccess, syncAccesses, syncOrganization } from '../http/pushes';
import { toGroup, withPeople } from './accesses';
import { memberIdsOf, withSubgroups } from './rights';
import { addAccess, endAccess, keepHidden } from './store';

const { activityTypes } = CODES;

export const groupsOf = (organizationId: number): StoredGroup[] => groups.where({ organizationId, deprecated_at: null });

/** Returns users with a role of their own, and users whom the organization manages. */
export function memberIdsOfOrganization(organizationId: number): Set<number> {
  const holders = accesses.where({ organizationId }).flatMap(({ userId }) => userId ?? []);
  return new Set([...holders, ...users.where({ organizationId }).flatMap((user) => (user.deprecated_at ? [] : [user.id]))]);
}

/** Updates the automatic group of everybody with a role. A private organization has none while its owner is the only member. */
export function refreshGroupOfAll(organizationId: number): void {
  const holders = accesses.where({ organizationId }).flatMap(({ userId }) => userId ?? []);
  const userIds = [...new Set(holders)].sort((one, other) => one - other);
  const known = groupsOf(organizationId).find(({ isAllUsers }) => isAllUsers);
  if (known) {
    if (known.userIds.join() !== userIds.join()) groups.update(known.id, { userIds });
  } else if (userIds.length > 1 || organizations.get(organizationId)?.showAsOrganization) {
    makeGroup({ organizationId, name: 'All users', userIds, isAllUsers: true });
  }
}

export function makeGroup({
  organizationId,
  name,
  userIds = [],
  isAllUsers = false,
}: Partial<StoredGroup> & { organizationId: number; name: string }) {
  const group = groups.insert({ organizationId, name, description: null, userIds, subgroupIds: [], isAllUsers });
  const access = addAccess({ organizationId, groupId: group.id, roleId: 'organizationUser' });
  return { group, access };
}

/** Finds a group that users may change. The automatic group of all members is refused. */
export function findChangeableGroup(organizationId: number, id: string | number): StoredGroup {
  const group = found(groups.first({ id: Number(id), organizationId, deprecated_at: null }));
  if (group.isAllUsers) throw failure('NOT_ELIGIBLE', 'The group of all users keeps itself.');
  return group;
}

/** Tells everybody who shares a list or workspace with the group, because they see the roles of its members there. */
function pushMembers({ id, organizationId }: StoredGroup) {
  const groupId = groupsOf(organizationId).flatMap((group) => (holds(group, id) ? group.id : []));
  for (const access of accesses.where({ groupId })) pushAccess('update', access, withPeople([access]));
}

/** Changes the members of a group, and notifies everybody whose rights may have changed. `leavers` may lose accesses by it. */
function changeMembers(group: StoredGroup, changes: Partial<StoredGroup>, leavers: number[] = []): OrganizationGroup {
  const former = memberIdsOf(group.id);
  const changed = keepHidden(leavers, () => groups.update(group.id, changes));
  pushMembers(group);
  syncAccesses(...new Set([...former, ...memberIdsOf(group.id)]));
  syncOrganization(group.organizationId);
  return toGroup(changed);
}

const record = (type: keyof typeof activityTypes, { organizationId, name }: StoredGroup, changedData: object = {}) =>
  recordActivity({ type: activityTypes[type], organizationId, changedData: { groupName: name, ...changedData } });

export function addToGroup(group: StoredGroup, userId: number): OrganizationGroup {
  if (!memberIdsOfOrganization(group.organizationId).has(userId)) throw failure('NOT_FOUND');
  if (group.userIds.includes(userId)) return toGroup(group);
  record('ADDED_USER_TO_GROUP', group, { userDisplayname: users.get(userId)?.fullname });
  return changeMembers(group, { userIds: [...group.userIds, userId] });
}

export function takeFromGroup(group: StoredGroup, userId: number): OrganizationGroup {
  if (!group.userIds.includes(userId)) return toGroup(group);
  record('REMOVED_USER_FROM_GROUP', group, { userDisplayname: users.get(userId)?.fullname });
  return changeMembers(group, { userIds: group.userIds.filter((id) => id !== userId) }, [userId]);
}

const holds = (group: StoredGroup, wantedId: number): boolean => withSubgroups([group.id]).includes(wantedId);

export function addSubgroup(group: StoredGroup, subgroup: StoredGroup): OrganizationGroup {
  if (holds(subgroup, group.id)) throw describedFailure('NOT_ELIGIBLE', 'ERRORS.GROUP_IN_ITSELF');
  if (group.subgroupIds.includes(subgroup.id)) return toGroup(group);
  record('ADDED_SUBGROUP_TO_GROUP', group, { subgroupName: subgroup.name });
  return changeMembers(group, { subgroupIds: [...group.subgroupIds, subgroup.id] });
}

export function takeSubgroup(group: StoredGroup, subgroupId: number): OrganizationGroup {
  if (!group.subgroupIds.includes(subgroupId)) return toGroup(group);
  record('REMOVED_SUBGROUP_FROM_GROUP', group, { subgroupName: groups.get(subgroupId)?.name });
  return changeMembers(
    group,
    { subgroupIds: group.subgroupIds.filter((id) => id !== subgroupId) },
    memberIdsOf(subgroupId, { mayReturn: true }),
  );
}

export function deleteGroup(group: StoredGroup): OrganizationGroup {
  const [response, members] = [toGroup(group), memberIdsOf(group.id)];
  const held = accesses.where({ groupId: group.id });
  const above = groupsOf(group.organizationId).filter(({ subgroupIds }) => subgroupIds.includes(group.id));
  keepHidden(memberIdsOf(group.id, { mayReturn: true }), () => {
    for (const access of held) endAccess(access);
    for (const { id, subgroupIds } of above) groups.update(id, { subgroupIds: subgroupIds.filter((inner) => inner !== group.id) });
    groups.update(group.id, { deprecated_at: now() });
  });
  for (const access of held) pushAccess('delete', access);
  above.forEach(pushMembers);
  record('DEPRECATED_ORGANIZATION_GROUP', group);
  if (members.length) syncAccesses(...members);
  syncOrganization(group.organizationId);
  return response;
}
