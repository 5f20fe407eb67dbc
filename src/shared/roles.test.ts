import { expect, test } from 'vitest';
import { roles } from './roles';

test('each role has the expected permissions, without duplicates', () => {
  // if a user has access through several groups, this number determines which role applies
  expect(Object.values(roles).map((role) => [role.sortOrder, role.id, role.permissions.length, role.translateId])).toEqual([
    [1, 'listOwner', 43, 'ROLES.LIST_OWNER'],
    [2, 'listAdmin', 38, 'ROLES.LIST_ADMIN'],
    [3, 'listUser', 26, 'ROLES.LIST_USER'],
    [4, 'listContributor', 25, 'ROLES.LIST_CONTRIBUTOR'],
    [5, 'commentOnlyListUser', 12, 'ROLES.COMMENT_ONLY_LIST_USER'],
    [6, 'writeOnlyListUser', 6, 'ROLES.WRITE_ONLY_LIST_USER'],
    [7, 'readOnlyListUser', 9, 'ROLES.READ_ONLY_LIST_USER'],
    [8, 'workspaceOwner', 60, 'ROLES.WORKSPACE_OWNER'],
    [9, 'workspaceAdmin', 57, 'ROLES.WORKSPACE_ADMIN'],
    [10, 'workspaceUser', 34, 'ROLES.WORKSPACE_USER'],
    [11, 'workspaceContributor', 33, 'ROLES.WORKSPACE_CONTRIBUTOR'],
    [12, 'commentOnlyWorkspaceUser', 19, 'ROLES.COMMENT_ONLY_WORKSPACE_USER'],
    [13, 'readOnlyWorkspaceUser', 13, 'ROLES.READ_ONLY_WORKSPACE_USER'],
    [14, 'organizationOwner', 30, 'ROLES.ORGANIZATION_OWNER'],
    [15, 'organizationAdmin', 30, 'ROLES.ORGANIZATION_ADMIN'],
    [16, 'organizationUser', 5, 'ROLES.ORGANIZATION_USER'],
    [17, 'organizationEditor', 2, 'ROLES.ORGANIZATION_EDITOR'],
    [18, 'oauthClientOwner', 0, 'ROLES.OAUTH_CLIENT_OWNER'],
  ]);
  for (const role of Object.values(roles)) expect(new Set(role.permissions).size).toBe(role.permissions.length);
  expect(roles.writeOnlyListUser.permissions).not.toContain('getListEntries');
  expect(Object.values(roles).filter((role) => role.permissions.includes('getListUsersOfWorkspace'))).toEqual([roles.workspaceOwner]);
});
