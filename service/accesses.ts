import type { Access, AccessType, OwnAccess } from '../src/shared/records';
import { roles } from '../src/shared/roles';
import { accessesOf, type Holder, memberIdsOf } from './rights';
import { accesses, lists, type StoredAccess } from './tables';

/** An access as it travels: the hash of its password stays here. */
export function toAccess({ passwordHash, ...access }: StoredAccess): Access {
  return access;
}

/** An access in the user's own list: it names its resource by type and id. */
export function toOwnAccess(access: StoredAccess): OwnAccess {
  const [resourceType, resourceId] = (
    [
      ['LIST', access.listId],
      ['WORKSPACE', access.workspaceId],
      ['ORGANIZATION', access.organizationId],
    ] satisfies [AccessType, number | null | undefined][]
  ).find(([, id]) => id)!;
  return { ...toAccess(access), resourceType, resourceId: resourceId! };
}

/** What somebody holds, one access for each resource: the own one, else that of the group whose role has the most rights. */
export function effectiveAccesses({ userId, accessId }: Holder): OwnAccess[] {
  const opened = accesses.get(accessId);
  const held = [...(opened ? [opened] : []), ...(userId ? accessesOf(userId) : [])].map(toOwnAccess);
  const weight = (access: OwnAccess) => (access.userId ? Number.POSITIVE_INFINITY : roles[access.roleId].permissions.length);
  const best = new Map<string, OwnAccess>();
  for (const access of held) {
    const key = `${access.resourceType} ${access.resourceId}`;
    const known = best.get(key);
    if (!known || weight(access) > weight(known)) best.set(key, access);
  }
  return [...best.values()];
}

/** Everybody who holds an access to the list or workspace, also through a group, and to a list through its workspace. */
export function userIdsOf(place: { listId: number } | { workspaceId: number }): number[] {
  const list = 'listId' in place ? lists.get(place.listId) : undefined;
  const held = accesses.where(place);
  const around = list?.visibility ? accesses.where({ workspaceId: list.workspaceId }) : [];
  const ids = [...held, ...around].flatMap(({ userId, groupId }) => (groupId ? memberIdsOf(groupId) : (userId ?? [])));
  return [...new Set(ids)];
}
