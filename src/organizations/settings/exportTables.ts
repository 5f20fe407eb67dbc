/** Makes the tables for "users.csv" and "groups.csv". */
import { sortBy } from 'lodash-es';
import { apps } from '../../shared/editions';
import type { OrganizationGroup, OrganizationResources } from '../../shared/records';
import type { TextId } from '../../shared/textIds';
import { getLastName } from '../../shared/utils/names';
import { getRoleSortOrder } from '../../shared/utils/roleSorting';
import { findReachedByGroup } from './resourceRules';

/**
 * A row in data holds its cells in the order of fields. Nothing enforces this, so a new column
 * must be added at the same position in both.
 */
export interface Table {
  fields: string[];
  data: string[][];
}
type RoleTitle = (holder: { roleId?: string | null }) => string;

/**
 * The CSV is written with this separator and previewOf splits on it, so the two must agree.
 */
export const NEWLINE = '\r\n';

/**
 * Makes one row per user, external users included, with a column for each app after the fixed
 * ones.
 */
export function buildUsersTable(resources: OrganizationResources, getRoleTitle: RoleTitle, formatTime: (time: string) => string): Table {
  // Sorted once and used for both the headings and the cells, which keeps each mark under its app.
  const editions = sortBy(Object.values(apps), 'name');
  // Sorts by role, then last name; the id settles ties, so the order doesn't depend on the input.
  const users = sortBy([...resources.users, ...resources.externalUsers], [getRoleSortOrder, ({ fullname }) => getLastName(fullname), 'id']);
  return {
    fields: ['Name', 'Role', 'Primary Email', 'Secondary Emails', 'Last Activity', ...editions.map(({ name }) => name)],
    data: users.map((user) => {
      const { emails = [], appInstances } = user;
      const primary = emails.find(({ isPrimary }) => isPrimary);
      const others = emails.filter((entry) => entry !== primary).map(({ email }) => email);
      // Called just when appInstances exists. A user without that list gets N/A in the app
      // columns, which differs from the empty cell for an app not used.
      const mark = (type: string) => (appInstances.some(({ appType }) => appType === type) ? 'X' : '');
      return [
        user.fullname,
        getRoleTitle(user),
        primary?.email ?? '',
        others.join(' '),
        user.last_seen ? formatTime(user.last_seen) : 'N/A',
        ...editions.map(({ type }) => (appInstances ? mark(type) : 'N/A')),
      ];
    }),
  };
}

export function buildGroupsTable(
  resources: OrganizationResources,
  getRoleTitle: RoleTitle,
  getGroupName: (group: OrganizationGroup) => string,
  translate: (id: TextId) => string,
): Table {
  // sort changes its array in place, which is fine here because the callers pass fresh arrays from
  // map.
  const join = (names: string[]) => names.sort().join(', ');
  const fieldIds: TextId[] = [
    'GROUP_NAME',
    'ELEMENT_SETTINGS.DESCRIPTION',
    'GROUP_ROLE',
    'USERS',
    'QUOTAS.WORKSPACES',
    'QUOTAS.LISTS',
    'SUBGROUPS',
  ];
  // False sorts before true, so !isAllUsers puts the group of all users first.
  return {
    fields: fieldIds.map((id) => translate(id)),
    data: sortBy(resources.groups, [({ isAllUsers }) => !isAllUsers, getRoleSortOrder, getGroupName, 'id']).map((group) => {
      const { workspaces, lists } = findReachedByGroup(resources, group.id);
      return [
        getGroupName(group),
        group.description ?? '',
        getRoleTitle(group),
        join(resources.users.filter(({ id }) => group.userIds.includes(id)).map(({ fullname }) => fullname)),
        join(workspaces.map(({ name }) => name)),
        join(lists.map(({ name }) => name)),
        join(resources.groups.filter(({ id }) => group.subgroupIds.includes(id)).map(getGroupName)),
      ];
    }),
  };
}

/**
 * Keeps up to five lines whole. Six lines become the first four and "...", so the result never
 * exceeds five.
 */
export function previewOf(csv: string): string {
  const lines = csv.split(NEWLINE);
  return lines.length <= 5 ? csv : [...lines.slice(0, 4), '...'].join(NEWLINE);
}
