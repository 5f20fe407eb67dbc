/*
 * Manages the groups of an organization, which can contain users and other groups, and tells
 * clients whose rights change with them. Adding and taking away go through one function that
 * compares the members before and after the update, while deletion gathers what it needs before it
 * changes anything. Requests that would change nothing return the group early, without an activity
 * or a notification. Deleted groups stay in the table with a date, so lookups have to filter them
 * out.
 */
import { union, xor } from 'lodash-es';
import { CODES, type OrganizationGroup } from '../../src/shared/records';
import { recordActivity } from '../activity/activities';
import { now } from '../db/database';
import { accesses, groups, organizations, type StoredAccess, type StoredGroup, users } from '../db/tables';
import { caller } from '../http/caller';
import { describedFailure, failure, found } from '../http/errors';
import { pushAccess, syncAccesses, syncListRights, syncOrganization } from '../http/pushes';
import { endFormMails } from '../lists/formRecipients';
import { toGroup, withPeople } from './accesses';
import { memberIdsOf, withSubgroups } from './rights';
import { addAccess, endAccess, keepHidden } from './store';

const { activityTypes } = CODES;

export const groupsOf = (organizationId: number): StoredGroup[] => groups.where({ organizationId, deprecated_at: null });

/** Returns users with a role of their own, and users whom the organization manages. */
export function memberIdsOfOrganization(organizationId: number): Set<number> {
  // Accesses of groups have no user id, and the empty array makes flatMap skip them.
  const holders = accesses.where({ organizationId }).flatMap(({ userId }) => userId ?? []);
  return new Set([...holders, ...users.where({ organizationId }).flatMap((user) => (user.deprecated_at ? [] : [user.id]))]);
}

/** Updates the automatic group of everybody with a role. A private organization has none while its owner is the only member. */
export function refreshGroupOfAll(organizationId: number): void {
  const holders = accesses.where({ organizationId }).flatMap(({ userId }) => userId ?? []);
  // Sorted by number, because the default order compares text and puts 10 before 9. A fixed order
  // lets the joined ids below show whether anything changed.
  const userIds = [...new Set(holders)].sort((one, other) => one - other);
  const known = groupsOf(organizationId).find(({ isAllUsers }) => isAllUsers);
  if (known) {
    if (known.userIds.join() !== userIds.join()) groups.update(known.id, { userIds });
  } else if (userIds.length > 1 || organizations.get(organizationId)?.showAsOrganization) {
    makeGroup({ organizationId, name: 'All users', userIds, isAllUsers: true });
  }
}

/**
 * The group gets an access with the role organizationUser at once, so its members hold that role
 * through it. Callers receive both records.
 */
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
  // The organization is part of the query, so an id from another organization finds nothing.
  // Neither does text that is not a number, which becomes NaN.
  const group = found(groups.first({ id: Number(id), organizationId, deprecated_at: null }));
  if (group.isAllUsers) throw failure('NOT_ELIGIBLE', 'The group of all users keeps itself.');
  return group;
}

/**
 * Includes the accesses of groups further up. If group 1 contains 2 and 2 contains 3, a change in
 * 3 also affects what 1 and 2 can open.
 */
const accessesThrough = ({ id, organizationId }: StoredGroup): StoredAccess[] =>
  accesses.where({ groupId: groupsOf(organizationId).flatMap((group) => (holds(group, id) ? group.id : [])) });

/** Tells everybody who shares a list or workspace with the group, because they see the roles of its members there. */
function pushMembers(group: StoredGroup) {
  for (const access of accessesThrough(group)) pushAccess('update', access, withPeople([access]));
}

/** Tells those who join or leave a group that they see more or less of its lists. */
function syncLists(held: readonly StoredAccess[], userIds: readonly number[]) {
  // The callback checks the holder of whichever caller it runs for, so it picks out the users in
  // the list.
  for (const { listId } of held) if (listId) syncListRights(listId, () => userIds.includes(caller().holder.userId ?? 0));
}

/** Changes the members of a group, and notifies everybody whose rights may have changed. What the group hides, it hides from its members. */
function changeMembers(group: StoredGroup, changes: Partial<StoredGroup>): OrganizationGroup {
  // Has to be read before the update. With former members 1 and 2 and present members 2 and 3, xor
  // gives 1 and 3, whose lists change, and union gives 1, 2 and 3 for the accesses.
  const former = memberIdsOf(group.id);
  const changed = endFormMails(accessesThrough(group), () => groups.update(group.id, changes));
  const present = memberIdsOf(group.id);
  pushMembers(group);
  syncLists(accessesThrough(group), xor(former, present));
  syncAccesses(...union(former, present));
  syncOrganization(group.organizationId);
  return toGroup(changed);
}

const record = (type: keyof typeof activityTypes, { organizationId, name }: StoredGroup, changedData: object = {}) =>
  recordActivity({ type: activityTypes[type], organizationId, changedData: { groupName: name, ...changedData } });

export function addToGroup(group: StoredGroup, userId: number): OrganizationGroup {
  // Covers managed users without a role too, but nobody from outside the organization.
  if (!memberIdsOfOrganization(group.organizationId).has(userId)) throw failure('NOT_FOUND');
  if (group.userIds.includes(userId)) return toGroup(group);
  record('ADDED_USER_TO_GROUP', group, { userDisplayname: users.get(userId)?.fullname });
  return changeMembers(group, { userIds: [...group.userIds, userId] });
}

export function takeFromGroup(group: StoredGroup, userId: number): OrganizationGroup {
  if (!group.userIds.includes(userId)) return toGroup(group);
  record('REMOVED_USER_FROM_GROUP', group, { userDisplayname: users.get(userId)?.fullname });
  return changeMembers(group, { userIds: group.userIds.filter((id) => id !== userId) });
}

const holds = (group: StoredGroup, wantedId: number): boolean => withSubgroups([group.id]).includes(wantedId);

export function addSubgroup(group: StoredGroup, subgroup: StoredGroup): OrganizationGroup {
  // Prevents cycles. If group 1 contains 2 and 2 contains 3, adding 1 to 3 is refused because 1
  // already holds 3.
  if (holds(subgroup, group.id)) throw describedFailure('NOT_ELIGIBLE', 'ERRORS.GROUP_IN_ITSELF');
  if (group.subgroupIds.includes(subgroup.id)) return toGroup(group);
  record('ADDED_SUBGROUP_TO_GROUP', group, { subgroupName: subgroup.name });
  return changeMembers(group, { subgroupIds: [...group.subgroupIds, subgroup.id] });
}

export function takeSubgroup(group: StoredGroup, subgroupId: number): OrganizationGroup {
  if (!group.subgroupIds.includes(subgroupId)) return toGroup(group);
  record('REMOVED_SUBGROUP_FROM_GROUP', group, { subgroupName: groups.get(subgroupId)?.name });
  return changeMembers(group, { subgroupIds: group.subgroupIds.filter((id) => id !== subgroupId) });
}

export function deleteGroup(group: StoredGroup): OrganizationGroup {
  // Taken before the deletion, which would otherwise empty the answer and the list of people to
  // notify.
  const [response, members] = [toGroup(group), memberIdsOf(group.id)];
  // The group's own accesses end with it. Those in the second list include the ones of groups
  // above, which stay but lose these members.
  const [held, through] = [accesses.where({ groupId: group.id }), accessesThrough(group)];
  const above = groupsOf(group.organizationId).filter(({ subgroupIds }) => subgroupIds.includes(group.id));
  const end = () => {
    for (const access of held) endAccess(access);
    // Removes the group from its direct parents, so that no live group refers to a deleted one.
    for (const { id, subgroupIds } of above) groups.update(id, { subgroupIds: subgroupIds.filter((inner) => inner !== group.id) });
    groups.update(group.id, { deprecated_at: now() });
  };
  // The deletion runs inside both wrappers, so each can act around the moment when the rights end.
  endFormMails(through, () => keepHidden(memberIdsOf(group.id, { mayReturn: true }), end));
  for (const access of held) pushAccess('delete', access);
  syncLists(through, members);
  // Runs after the unlinking, so that the people pushed for the parents no longer include members
  // who came only through this group.
  above.forEach(pushMembers);
  record('DEPRECATED_ORGANIZATION_GROUP', group);
  if (members.length) syncAccesses(...members);
  syncOrganization(group.organizationId);
  return response;
}
