import { sortBy } from 'lodash-es';
import type { RoleId } from '../records';
import { roles } from '../roles';

interface Holder {
  id: number;
  access?: { roleId?: RoleId | null } | null;
}

/** 1 is the strongest role. Holders without a known role come last. */
export const getRoleSortOrder = ({ roleId }: { roleId?: string | null }): number =>
  (Object.hasOwn(roles, roleId ?? '') ? roles[roleId as RoleId].sortOrder : undefined) ?? Number.POSITIVE_INFINITY;

/** Sorts by role, name and id. The role of an access takes precedence over the user's own role. */
export const sortUsersByRole = <User extends Holder & { roleId?: RoleId | null; fullname?: string | null }>(
  users: readonly User[],
): User[] => sortBy(users, [(user) => getRoleSortOrder(user.access ?? user), (user) => (user.fullname ?? '').toLowerCase(), 'id']);

/** Sorts by role, name and id, after the group of all users. */
export const sortGroupsByRole = <Group extends Holder & { isAllUsers?: boolean; name?: string | null }>(
  groups: readonly Group[],
): Group[] =>
  sortBy(groups, [
    (group) => (group.isAllUsers ? 0 : 1),
    (group) => getRoleSortOrder(group.access ?? {}),
    (group) => (group.name ?? '').toLowerCase(),
    'id',
  ]);
