import { sortBy } from 'lodash-es';
import type { RoleId } from '../records';
import { roles } from '../roles';

interface Holder {
  id: number;
  access?: { roleId?: RoleId | null } | null;
}

/** 1 is the strongest role; without a known one a holder comes last. */
export const getRoleSortOrder = ({ roleId }: { roleId?: string | null }): number =>
  (Object.hasOwn(roles, roleId ?? '') ? roles[roleId as RoleId].sortOrder : undefined) ?? Number.POSITIVE_INFINITY;

/** By role, name and id. An access counts before a role of the user's own. */
export const sortUsersByRole = <User extends Holder & { roleId?: RoleId | null; fullname?: string | null }>(
  users: readonly User[],
): User[] => sortBy(users, [(user) => getRoleSortOrder(user.access ?? user), (user) => (user.fullname ?? '').toLowerCase(), 'id']);

/** The group of all users first, then by role, name and id. */
export const sortGroupsByRole = <Group extends Holder & { isAllUsers?: boolean; name?: string | null }>(
  groups: readonly Group[],
): Group[] =>
  sortBy(groups, [
    (group) => (group.isAllUsers ? 0 : 1),
    (group) => getRoleSortOrder(group.access ?? {}),
    (group) => (group.name ?? '').toLowerCase(),
    'id',
  ]);
