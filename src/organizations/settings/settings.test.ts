import { expect, test } from 'vitest';
import type { OrganizationResources, OrganizationUser } from '../../shared/records';
import { buildGroupsTable, buildUsersTable, previewOf } from './exportTables';
import { isIpAddress } from './isIpAddress';
import { filterUsers, findOnlyMatch, findReachedByGroup, findReachedByUser, groupAppUsers } from './resourceRules';
import { findColumns, findImportMistake, guessColumns, readUsers } from './userImport';

const resourceTags = [{ appType: 'fendra' }];
const user = (id: number, fullname: string, more = {}) => ({ id, fullname, emails: [], registered_at: '2024-01-01', ...more });
const resources = {
  users: [
    user(1, 'Zoe Adams', { roleId: 'organizationUser' }),
    user(2, 'Ada Young', { roleId: 'organizationOwner', emails: [{ email: 'b@x' }, { email: 'a@x', isPrimary: true }, { email: 'c@x' }] }),
    user(3, 'Invited', { roleId: 'organizationUser', registered_at: null }),
  ],
  externalUsers: [user(4, 'Guest One'), user(5, 'Guest Two')],
  groups: [
    { id: 10, name: 'Outer', userIds: [], subgroupIds: [11] },
    { id: 11, name: 'Inner', userIds: [1], subgroupIds: [10] },
  ],
  workspaces: [{ id: 20, name: 'Quay', resourceTags }],
  lists: [
    { id: 30, name: 'Open', workspaceId: 20, visibility: 1, resourceTags },
    { id: 31, name: 'Closed', workspaceId: 20, visibility: 0, resourceTags },
    { id: 32, name: 'Direct', workspaceId: 20, visibility: 1, resourceTags },
  ],
  accesses: [
    { accessType: 'LIST', listId: 32, groupId: 11, roleId: 'readOnlyListUser' },
    { accessType: 'WORKSPACE', workspaceId: 20, groupId: 11, roleId: 'workspaceUser' },
    { accessType: 'WORKSPACE', workspaceId: 20, groupId: 10, roleId: 'workspaceAdmin' },
    ...[3, 4].map((userId) => ({ accessType: 'LIST', listId: 31, userId, roleId: 'listUser' })),
  ],
  limits: [],
} as unknown as OrganizationResources;

test('the users of an organization are found by name and e-mail address, also without accents', () => {
  const people = [...resources.users, user(6, 'José Möller')] as OrganizationUser[];
  const find = (query: string) => filterUsers(people, query).map(({ id }) => id);
  expect(['moller', ' jose ', 'A@X', 'nobody'].map(find)).toEqual([[6], [6], [2], []]);
  expect(find(' ')).toHaveLength(people.length);
  expect(['moller', 'a', ' ', 'nobody'].map((query) => findOnlyMatch(people, query)?.id)).toEqual([6, undefined, undefined, undefined]);
});

test('IP addresses are checked while they are typed, with their parts and prefix lengths', () => {
  const valid = ['192.168.1.4', '10.0.0.0/8', '2001:db8::1', '::1', '2001:db8::/32'];
  const invalid = ['300.1.1.1', '10.0.0', '10.0.0.0/33', '10.0.0.0/', '2001:db8::g', '1::2::3', '::/129', '1/2/3', 'example.com'];
  expect([...valid, ...invalid].filter(isIpAddress)).toEqual(valid);
});

test('users and groups reach resources through nested groups, even in a cycle', () => {
  for (const { workspaces, lists } of [findReachedByUser(resources, 1), findReachedByGroup(resources, 11)]) {
    expect([...workspaces, ...lists].map(({ name, roleId }) => `${name} ${roleId}`)).toEqual([
      'Quay workspaceAdmin',
      'Open workspaceAdmin',
      'Direct workspaceAdmin',
    ]);
  }
  expect(findReachedByUser(resources, 2)).toEqual({ workspaces: [], lists: [] });
});

test('the page of a user says what is hidden in a list by a group or a limit', () => {
  const hidden = { elementRestrictions: { mode: 'DENY_LIST', elementIds: [1] } };
  const accesses = [
    { accessType: 'WORKSPACE', workspaceId: 20, groupId: 12, roleId: 'workspaceUser' },
    { accessType: 'LIST', listId: 30, groupId: 13, roleId: 'readOnlyListUser', ...hidden },
  ];
  const groups = [
    { id: 12, name: 'All users', userIds: [1, 2], subgroupIds: [], isAllUsers: true },
    { id: 13, name: 'Interns', userIds: [2], subgroupIds: [] },
  ];
  const limits = [{ listId: 32, userId: 2, ...hidden }];
  const held = { ...resources, groups, accesses, limits } as unknown as OrganizationResources;
  const find = (userId: number) =>
    findReachedByUser(held, userId).lists.map(
      ({ name, roleId, elementRestrictions }) => `${name} ${roleId} ${Boolean(elementRestrictions)}`,
    );
  expect(find(1)).toEqual(['Open workspaceUser false', 'Direct workspaceUser false']);
  expect(find(2)).toEqual(['Open workspaceUser true', 'Direct listUser true']);
});

test('groupAppUsers lists invited users as pending and ignores accesses through groups', () => {
  expect(groupAppUsers(resources, 'fendra', () => false)).toMatchObject({
    appUsers: [{ id: 4 }],
    pendingUsers: [{ id: 3 }],
    organizationUsers: [{ id: 2 }, { id: 1 }],
  });
});

test('the exports sort their rows and list what each row holds', () => {
  const getRole = ({ roleId }: { roleId?: string | null }) => roleId ?? 'Guest';
  const { data } = buildUsersTable(resources, getRole, String);
  expect(data.map(([name]) => name)).toEqual(['Ada Young', 'Zoe Adams', 'Invited', 'Guest One', 'Guest Two']);
  expect(data[0].slice(1, 6)).toEqual(['organizationOwner', 'a@x', 'b@x c@x', 'N/A', 'N/A']);
  const [inner] = buildGroupsTable(resources, getRole, ({ name }) => name, String).data;
  expect(inner).toEqual(['Inner', '', 'Guest', 'Zoe Adams', 'Quay', 'Direct, Open', 'Outer']);
  expect(['12345', '123456'].map((lines) => previewOf([...lines].join('\r\n')).replaceAll('\r\n', ''))).toEqual(['12345', '1234...']);
});

test.each([
  ['only a header', 'Email,Full Name', 0, null],
  ['no recognizable e-mail column', 'Address,Name;a@x.org,A', 0, null],
  ['a short row and blanks', 'Email,Name; a@x.org ', 1, null],
  ['an invalid address before a duplicate', 'Email,Name;a,A;a,B', 2, 'ORGANIZATION_USER_IMPORT_FILE_CONTAINS_INVALID_EMAILS'],
  ['duplicates in different case', 'Email,Name;a@x.org,A;A@x.org,B', 2, 'ORGANIZATION_USER_IMPORT_FILE_CONTAINS_DUPLICATE_EMAILS'],
  ['German titles', 'Name,E-Mail-Adresse;Kim,kim@example.com', 1, null],
  ['no rows', '', 0, 'ORGANIZATION_USER_IMPORT_FILE_IS_EMPTY'],
])('the import of a file with %s', (_name, text, count, mistake) => {
  const data = text ? text.split(';').map((row) => row.split(',')) : [];
  const users = readUsers(data, true, guessColumns(findColumns(data, true, String)));
  expect([users.length, findImportMistake({ data, errors: [] }, users)]).toEqual([count, mistake]);
});
