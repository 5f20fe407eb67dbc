import type { OrganizationGroup } from '../src/shared/records';
import { accesses, type StoredGroup } from './tables';

/** A group with its role in the organization. */
export function toGroup({ deprecated_at: _, ...group }: StoredGroup): OrganizationGroup {
  const role = accesses.first({ groupId: group.id, organizationId: group.organizationId })?.roleId;
  return { ...group, ...(role ? { roleId: role as OrganizationGroup['roleId'] } : {}) };
}
