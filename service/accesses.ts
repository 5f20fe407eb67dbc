import type { Access, AccessType, OwnAccess } from '../src/shared/records';
import type { StoredAccess } from './tables';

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
