/** Determines who has access to what in a snapshot of an organization's resources. */
import { groupBy, intersection, maxBy, pick, sortBy } from 'lodash-es';
import { accessTypes } from '../../shared/constants/access';
import { listVisibilityTypes } from '../../shared/constants/lists';
import type { Access, AppType, List, OrganizationResources, OrganizationUser } from '../../shared/records';
import { roles } from '../../shared/roles';
import { isFoundBy } from '../../shared/utils/foldText';
import { getRoleSortOrder } from '../../shared/utils/roleSorting';
import { resolveGroupMembershipsForGroup, resolveGroupMembershipsForUser } from '../groupMemberships';
import type { Tagged } from './types';

export const noResources: OrganizationResources = { users: [], externalUsers: [], groups: [], accesses: [], workspaces: [], lists: [] };

export const matchesQuery = (query: string, texts: readonly (string | null | undefined)[]): boolean =>
  texts.some((text) => isFoundBy(query.trim(), text));

export const filterUsers = (users: readonly OrganizationUser[], query: string) =>
  users.filter(({ fullname, username, emails }) => matchesQuery(query, [fullname, username, ...(emails ?? []).map(({ email }) => email)]));

/** Returns the user whom Enter chooses in a search: the only one that matches. */
export function findOnlyMatch(users: readonly OrganizationUser[], query: string): OrganizationUser | undefined {
  const matching = query.trim() ? filterUsers(users, query.trim()) : [];
  return matching.length === 1 ? matching[0] : undefined;
}

export const sortUsers = (users: readonly OrganizationUser[], isImported: (user: OrganizationUser) => boolean) =>
  sortBy(users, [getRoleSortOrder, isImported, ({ fullname }) => fullname.toLowerCase(), 'id']);

export const getPrimaryEmail = ({ emails }: OrganizationUser) => emails?.find(({ isPrimary }) => isPrimary)?.email;

export const belongsToEdition = ({ resourceTags }: Tagged, appType: AppType) => !!resourceTags?.some((tag) => tag.appType === appType);

export const isOpenToWorkspace = ({ visibility }: List) => visibility === listVisibilityTypes.LIST_AND_WORKSPACE_MEMBERS;

export const accessesOfWorkspace = ({ accesses }: OrganizationResources, id: number) =>
  accesses.filter(({ accessType, workspaceId }) => accessType === accessTypes.WORKSPACE && workspaceId === id);

export const accessesOfList = ({ accesses }: OrganizationResources, id: number) =>
  accesses.filter(({ accessType, listId }) => accessType === accessTypes.LIST && listId === id);

const listPermissionsOf = ({ roleId }: Access) => intersection(roles[roleId].permissions, roles.listOwner.permissions).length;

/** Returns the access that counts: one's own, else that of the group whose role has the most rights. */
const findStrongest = (held: readonly Access[]) => held.find(({ userId }) => userId) ?? maxBy(held, listPermissionsOf);

/**
 * One's own access to a list counts alone. Otherwise the strongest counts, of those that groups have to the list and those to its workspace.
 * A group's access to the list replaces the group's own one to the workspace, or all of them if it is from before `addsToWorkspace`.
 */
function findReached({ workspaces, lists, accesses }: OrganizationResources, isHeld: (access: Access) => boolean) {
  const held = accesses.filter(isHeld);
  const byWorkspace = groupBy(
    held.filter(({ accessType }) => accessType === accessTypes.WORKSPACE),
    'workspaceId',
  );
  const byList = groupBy(
    held.filter(({ accessType }) => accessType === accessTypes.LIST),
    'listId',
  );
  const withRole = <Resource>(resource: Resource, access: Access | undefined) =>
    access ? [{ ...resource, ...pick(access, 'roleId', 'entryRestrictions', 'elementRestrictions') }] : [];

  function findForList(list: List): Access | undefined {
    const ofList = byList[list.id] ?? [];
    const replacesAll = ofList.some(({ userId, addsToWorkspace }) => userId || !addsToWorkspace);
    const around = replacesAll || !isOpenToWorkspace(list) ? [] : (byWorkspace[list.workspaceId] ?? []);
    const given = findStrongest(around.filter(({ groupId }) => !groupId || !ofList.some((access) => access.groupId === groupId)));
    const direct = findStrongest(ofList);
    return direct && given ? maxBy([given, direct], listPermissionsOf) : (direct ?? given);
  }
  return {
    workspaces: workspaces.flatMap((workspace) => withRole(workspace, findStrongest(byWorkspace[workspace.id] ?? []))),
    lists: lists.flatMap((list) => withRole(list, findForList(list))),
  };
}
export type ReachedResources = ReturnType<typeof findReached>;

export function findReachedByUser(resources: OrganizationResources, userId: number): ReachedResources {
  const groupIds = new Set<unknown>(resolveGroupMembershipsForUser({ userId, groups: resources.groups }));
  return findReached(resources, (access) => access.userId === userId || groupIds.has(access.groupId));
}

export function findReachedByGroup(resources: OrganizationResources, groupId: number): ReachedResources {
  const groupIds = new Set<unknown>([groupId, ...resolveGroupMembershipsForGroup({ groupId, groups: resources.groups })]);
  return findReached(resources, (access) => groupIds.has(access.groupId));
}

/** Groups the people who use an edition. Ignores accesses through groups. */
export function groupAppUsers(resources: OrganizationResources, appType: AppType, isImported: (user: OrganizationUser) => boolean) {
  const ofEdition = <Resource extends Tagged>(all: Resource[]) => all.filter((resource) => belongsToEdition(resource, appType));
  const holderIds = new Set(
    [
      ...ofEdition(resources.lists).flatMap(({ id }) => accessesOfList(resources, id)),
      ...ofEdition(resources.workspaces).flatMap(({ id }) => accessesOfWorkspace(resources, id)),
    ].map(({ userId }) => userId),
  );
  const candidates = sortUsers([...resources.users, ...resources.externalUsers.filter(({ id }) => holderIds.has(id))], isImported);
  const registered = candidates.filter((user) => user.registered_at);
  return {
    appUsers: registered.filter(({ id }) => holderIds.has(id)),
    pendingUsers: candidates.filter((user) => !user.registered_at),
    organizationUsers: registered.filter(({ id, roleId }) => !holderIds.has(id) && roleId),
  };
}
