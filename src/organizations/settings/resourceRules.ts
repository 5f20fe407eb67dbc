/** Determines who has access to what in a snapshot of an organization's resources. */
import { groupBy, maxBy, pick, sortBy } from 'lodash-es';
import { accessTypes } from '../../shared/constants/access';
import { listVisibilityTypes } from '../../shared/constants/lists';
import { findListRights, type ListRights } from '../../shared/listRights';
import type { Access, AppType, List, Organization, OrganizationResources, OrganizationUser, Workspace } from '../../shared/records';
import { roles } from '../../shared/roles';
import { isFoundBy } from '../../shared/utils/foldText';
import { getRoleSortOrder } from '../../shared/utils/roleSorting';
import { resolveGroupMembershipsForGroup, resolveGroupMembershipsForUser } from '../groupMemberships';
import { isOwnerRole } from '../sharing/accessRules';
import type { Tagged } from './types';

export const noResources: OrganizationResources = {
  users: [],
  externalUsers: [],
  groups: [],
  accesses: [],
  limits: [],
  workspaces: [],
  lists: [],
};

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

/** Returns the workspaces and lists of an edition that a user owns, or all that the user owns. */
function findOwned(resources: OrganizationResources, userId: number, appType?: AppType): (Workspace | List)[] {
  const isOwned = (held: readonly Access[]) => held.some((access) => access.userId === userId && isOwnerRole(access.roleId));
  const owned = [
    ...resources.workspaces.filter(({ id }) => isOwned(accessesOfWorkspace(resources, id))),
    ...resources.lists.filter(({ id }) => isOwned(accessesOfList(resources, id))),
  ];
  return owned.filter((resource) => !appType || belongsToEdition(resource, appType));
}

/** Returns the access to a workspace that counts: one's own, else that of the group whose role has the most rights. */
const findStrongest = (held: readonly Access[]) =>
  held.find(({ userId }) => userId) ?? maxBy(held, ({ roleId }) => roles[roleId].permissions.length);

function findReached(resources: OrganizationResources, isHeld: (holder: Pick<Access, 'userId' | 'groupId'>) => boolean) {
  const { workspaces, lists, groups, accesses, limits } = resources;
  const held = accesses.filter(isHeld);
  const byWorkspace = groupBy(
    held.filter(({ accessType }) => accessType === accessTypes.WORKSPACE),
    'workspaceId',
  );
  const byList = groupBy(
    held.filter(({ accessType }) => accessType === accessTypes.LIST),
    'listId',
  );
  const limitsByList = groupBy(limits.filter(isHeld), 'listId');
  const groupsOfAll = groups.flatMap(({ id, isAllUsers }) => (isAllUsers ? id : []));
  const withRole = <Resource>(resource: Resource, rights: ListRights | null | undefined) =>
    rights ? [{ ...resource, ...pick(rights, 'roleId', 'entryRestrictions', 'elementRestrictions') }] : [];
  return {
    workspaces: workspaces.flatMap((workspace) => withRole(workspace, findStrongest(byWorkspace[workspace.id] ?? []))),
    lists: lists.flatMap((list) =>
      withRole(
        list,
        findListRights({
          ofList: byList[list.id] ?? [],
          ofWorkspace: isOpenToWorkspace(list) ? (byWorkspace[list.workspaceId] ?? []) : [],
          limits: limitsByList[list.id] ?? [],
          isGroupOfAll: (groupId) => groupsOfAll.includes(groupId),
        }),
      ),
    ),
  };
}
export type ReachedResources = ReturnType<typeof findReached>;

export function findReachedByUser(resources: OrganizationResources, userId: number): ReachedResources {
  const groupIds = new Set<unknown>(resolveGroupMembershipsForUser({ userId, groups: resources.groups }));
  return findReached(resources, (holder) => holder.userId === userId || groupIds.has(holder.groupId));
}

export function findReachedByGroup(resources: OrganizationResources, groupId: number): ReachedResources {
  const groupIds = new Set<unknown>([groupId, ...resolveGroupMembershipsForGroup({ groupId, groups: resources.groups })]);
  return findReached(resources, (holder) => groupIds.has(holder.groupId));
}

const seesAll = ({ roleId, elementRestrictions, entryRestrictions }: ListRights) =>
  roles[roleId].permissions.includes('getListEntries') && !elementRestrictions && !entryRestrictions;

/**
 * Returns what passes to the owner of the organization when a guest is removed from everything, or from an edition. In a private account, that is
 * only what its owner can open anyway.
 */
export function findPassedOn(
  { showAsOrganization }: Pick<Organization, 'showAsOrganization'>,
  resources: OrganizationResources,
  guestId: number,
  appType?: AppType,
): (Workspace | List)[] {
  const owned = findOwned(resources, guestId, appType);
  const heir = resources.users.find(({ roleId }) => roleId === 'organizationOwner');
  if (showAsOrganization || !heir) return owned;
  const { workspaces, lists } = findReachedByUser(resources, heir.id);
  const open = new Set([...workspaces, ...lists].filter(seesAll).map(({ uuid }) => uuid));
  return owned.filter(({ uuid }) => open.has(uuid));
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
