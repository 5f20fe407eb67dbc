import { sortBy, uniqBy } from 'lodash-es';
import { toListRole } from '../../src/shared/listRights';
import type { Access, AccessesResponse, KeptAccess, List, OrganizationGroup, OwnAccess } from '../../src/shared/records';
import { roles } from '../../src/shared/roles';
import { toUser } from '../auth/people';
import { accesses, elements, groups, lists, restrictions, type StoredAccess, type StoredGroup, users, workspaces } from '../db/tables';
import { caller } from '../http/caller';
import { isVisible } from '../lists/elements';
import {
  accessesOf,
  type Grant,
  grantOf,
  groupGrantOf,
  groupIdsOf,
  type Holder,
  holderIdsOf,
  limitsHolder,
  may,
  memberGrantOf,
  otherAccessesFor,
  seesAll,
  withSubgroups,
} from './rights';

/** The resource that an access belongs to. */
export type Place = { listId: number } | { workspaceId: number } | { organizationId: number };

/** An access as it is sent to clients, without the hash of its password. */
export function toAccess({ passwordHash, ...access }: StoredAccess): Access {
  return access;
}

/** A group with its role in the organization. */
export function toGroup({ deprecated_at: _, ...group }: StoredGroup): OrganizationGroup {
  const role = accesses.first({ groupId: group.id, organizationId: group.organizationId })?.roleId;
  return { ...group, ...(role ? { roleId: role as OrganizationGroup['roleId'] } : {}) };
}

/** An access in the user's own list: it names its resource by type and id. */
export function toOwnAccess(access: StoredAccess): OwnAccess {
  const { listId, workspaceId, organizationId } = access;
  const resourceType = listId ? 'LIST' : workspaceId ? 'WORKSPACE' : 'ORGANIZATION';
  return { ...toAccess(access), resourceType, resourceId: (listId || workspaceId || organizationId)! };
}

/**
 * Returns one access for each resource: the holder's own, else that of the group whose role has the most rights. Clients derive the rights
 * in a list from its workspace unless there is one for the list. So accesses to lists say what the holder may do there by all of them, and
 * there is one where the workspace does not show all of the list.
 */
export function effectiveAccesses(holder: Holder): OwnAccess[] {
  const { userId, accessId } = holder;
  const held = [...accesses.where({ id: accessId ?? 0 }), ...(userId ? accessesOf(userId) : [])].map(toOwnAccess);
  const bestFirst = sortBy(held, [(access) => !access.userId, ({ roleId }) => -roles[roleId].permissions.length]);
  const hidden = userId ? [...restrictions.where({ userId }), ...restrictions.where({ groupId: groupIdsOf(userId) })] : [];
  const narrowed = hidden.flatMap(({ id, uuid, listId, created_at, updated_at }): OwnAccess[] => {
    const grant = grantOf(holder, 'list', listId);
    if (!grant?.roleId || grant.isPublic || seesAll(grant)) return [];
    return [{ ...toOwnAccess({ id, uuid, userId, listId, ...asInList(grant), created_at, updated_at }), isLimiting: true }];
  });
  return uniqBy([...bestFirst, ...narrowed], ({ resourceType, resourceId }) => `${resourceType} ${resourceId}`).map((access) => {
    const given = access.listId && !access.userId ? grantOf(holder, 'list', access.listId) : null;
    return given?.roleId ? { ...access, ...asInList(given) } : access;
  });
}

/** What a grant gives in a list, as an access to the list says it: that names all visible fields, or all hidden ones. */
function asInList(given: Grant) {
  const { roleId, elementRestrictions: fields, entryRestrictions } = given;
  const named = fields?.deniedIds && elements.where({ id: fields.elementIds }).filter((element) => isVisible(element, given));
  return {
    roleId: toListRole(roleId!),
    elementRestrictions: named ? { mode: fields.mode, elementIds: named.map(({ id }) => id) } : fields,
    entryRestrictions,
  };
}

/** The effective accesses of a signed-in user. Clients do not offer to give up those with `isLimiting`. */
export const ownAccesses = (holder: Holder): OwnAccess[] =>
  effectiveAccesses(holder).map((access) => (limitsHolder(access) ? { ...access, isLimiting: true } : access));

/** Whether an organization refuses the holder only because of their IP address. */
export const isBlocked = (holder: Holder): boolean =>
  effectiveAccesses(holder).some(({ resourceType, resourceId }) => {
    if (resourceType === 'ORGANIZATION') return false;
    const isList = resourceType === 'LIST';
    const isThere = (isList ? lists : workspaces).get(resourceId)?.deprecated_at === null;
    const resource = isList ? 'list' : 'workspace';
    return isThere && !grantOf(holder, resource, resourceId) && grantOf({ ...holder, ip: undefined }, resource, resourceId) !== null;
  });

/** Returns everybody with access to the list or workspace, also through a group. For a list, access to its workspace counts too. */
export function userIdsOf(place: { listId: number } | { workspaceId: number }): number[] {
  const list = 'listId' in place ? lists.get(place.listId) : undefined;
  return holderIdsOf([...accesses.where(place), ...(list?.visibility ? accesses.where({ workspaceId: list.workspaceId }) : [])]);
}

/** Adds the people and groups of the accesses. Visitors of public resources do not receive e-mail addresses. */
export function withPeople(held: readonly StoredAccess[], { withEmail = true } = {}): AccessesResponse {
  return {
    accesses: held.map(toAccess),
    users: users.where({ id: holderIdsOf(held) }).map((user) => toUser(user, { withEmail })),
    groups: groups.where({ id: withSubgroups(held.flatMap(({ groupId }) => groupId ?? [])) }).map(toGroup),
  };
}

/**
 * Returns the accesses to the workspace whose holders can do more or less in this list, because of a group or because something is hidden
 * there, as they are in the list. People with a limit of their own who have only groups' accesses are added, so that it can be lifted.
 */
export function narrowedAccesses(list: List): Access[] {
  const { id: listId, workspaceId, visibility } = list;
  const [ofList, limits] = [accesses.where({ listId }), restrictions.where({ listId })];
  if (!limits.length && !ofList.some(({ groupId }) => groupId)) return [];
  const seesWorkspace = visibility && may(caller().holder, 'getWorkspaceAccesses', 'workspace', workspaceId);
  const ofWorkspace = visibility ? accesses.where({ workspaceId }) : [];
  const holders = new Set([...ofList, ...ofWorkspace].map(({ userId }) => userId));
  const inWorkspace = (seesWorkspace ? ofWorkspace : []).flatMap((access) => {
    const { userId, groupId, roleId } = access;
    if (ofList.some((own) => (groupId ? own.groupId === groupId : own.userId === userId))) return [];
    const given = groupId ? groupGrantOf(groupId, list) : memberGrantOf({ userId: userId! }, list);
    const isSame = !given || (seesAll(given) && toListRole(given.roleId!) === toListRole(roleId));
    return isSame ? [] : { ...toAccess(access), ...asInList(given) };
  });
  const throughGroups = limits.flatMap(({ listId: _, ...limit }) => {
    const given = limit.userId && !holders.has(limit.userId) ? memberGrantOf({ userId: limit.userId }, list) : null;
    return given && !seesAll(given) ? { ...limit, ...asInList(given) } : [];
  });
  const narrowed: Access[] = [...inWorkspace, ...throughGroups];
  if (may(caller().holder, 'assignRolesInList', 'list', listId)) return narrowed;
  // a filter tells what is in the entries that it hides
  return narrowed.map((access) => (access.entryRestrictions ? { ...access, entryRestrictions: { filter: {} } } : access));
}

/** Returns what a person keeps whom the caller removes from the list. */
export function keptInList(list: List, userId: number): KeptAccess {
  const { holder } = caller();
  const ofGroups = otherAccessesFor({ userId }, 'list', list.id);
  const given = memberGrantOf({ userId }, list, ofGroups);
  if (!given?.roleId || !may(holder, 'deprecateListAccesses', 'list', list.id)) return { roleId: null, accesses: [] };
  const isOfWorkspace = !ofGroups.length || roles[given.roleId].scope === 'workspace';
  const isManaged = isOfWorkspace && may(holder, 'deprecateWorkspaceAccesses', 'workspace', list.workspaceId);
  const own = isManaged ? accesses.where({ workspaceId: list.workspaceId, userId }) : [];
  return { roleId: toListRole(given.roleId), accesses: own.map(toAccess) };
}

/** Returns a person's accesses to those lists of a workspace that the caller manages, archived ones included. */
export const managedInLists = (workspaceId: number, userId: number): StoredAccess[] => {
  const managed = lists.where({ workspaceId }).filter(({ id }) => may(caller().holder, 'deprecateListAccesses', 'list', id));
  return accesses.where({ listId: managed.map(({ id }) => id), userId });
};

/** Returns what a person keeps whom the caller removes from the workspace. */
export function keptInWorkspace(workspaceId: number, userId: number): KeptAccess {
  const [ofGroup] = otherAccessesFor({ userId }, 'workspace', workspaceId);
  const ofLists = managedInLists(workspaceId, userId);
  return {
    roleId: ofGroup?.roleId ?? null,
    accesses: ofLists.map((access) => ({ ...toAccess(access), listName: lists.get(access.listId)?.name })),
  };
}

/** Returns all accesses to a list, workspace or organization that the caller may see. */
export function accessesTo(place: Place): AccessesResponse {
  const { userId } = caller().holder;
  const isMember = userId !== null && ('organizationId' in place || userIdsOf(place).includes(userId));
  return withPeople(accesses.where(place), { withEmail: isMember });
}
