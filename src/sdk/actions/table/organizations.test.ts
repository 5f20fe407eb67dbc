/*
 * Runs a table of organization actions through tryCases and compares short text lines, not whole
 * state trees. A row gives the action, its identifiers, the state before, the payload and the
 * server's answer. It then expects the request, the state and events shown before the answer, and
 * the state and events after it, with waits standing where nothing is shown early. Further tests
 * cover changes that must not be shown early, and how a group's name and description are merged.
 * The cases share one before fixture, so a change to it alters the expected texts too.
 */
import { expect, it } from 'vitest';
import type { ActionName } from '../../../shared/sdkConstants';
import type { StateTree } from '../../types';
import { type Case, tryAction, tryCases, waits } from '../testing';

/**
 * The further fields are spread last, so they replace the defaults: group(3, { userIds: [8] }) has
 * one member, user 8, and keeps subgroup 4.
 */
const group = (id: number, further = {}): any => ({
  id,
  name: `g${id}`,
  description: 'd',
  userIds: [7],
  subgroupIds: [4],
  isAllUsers: false,
  ...further,
});
const access = (uuid: string, further = {}): any => ({ uuid, roleId: 'r', ...further });
/**
 * Access a belongs to user 7 and access b to group 3. The deletion tests rely on this difference,
 * because an access without a userId is not removed early. Group 5 is the one marked isAllUsers.
 */
const before: any = {
  groups: [group(3), group(5, { isAllUsers: true })],
  accessesPerOrganization: { 1: [access('a', { userId: 7 }), access('b', { groupId: 3 })] },
  organizations: { organizations: [{ id: 1, name: 'O' }], myOrganizationId: 1 },
  users: [{ id: 7, fullname: 'Anna' }],
};
const organization = { organizationId: 1 };
const three = { id: 3, organizationId: 1 };

/**
 * Flattens the state to one line. Group members and subgroups stand in brackets, so group(3)
 * becomes g3(7;4), and the inner arrays become comma lists when they are joined. Accesses show
 * uuid and role, which makes both their order and a changed role visible.
 */
const describeState = ({ groups = [], accessesPerOrganization, organizations, users }: StateTree) =>
  [
    groups.map(({ name, userIds, subgroupIds }) => `${name}(${userIds};${subgroupIds})`).join(' '),
    accessesPerOrganization[1]?.map(({ uuid, roleId }) => `${uuid}:${roleId}`),
    organizations?.organizations.map(({ name }) => name),
    users.map(({ fullname }) => fullname),
  ].join(' | ');
/**
 * The rest begins with its own separator, so it can follow directly after the groups in an
 * expected text.
 */
const [five, rest] = ['g5(7;4)', ' | a:r,b:r | O | Anna'];
/**
 * Reads g3(7;4) g5(7;4) | a:r,b:r | O | Anna, the untouched fixture. Cases derive their
 * expectation from it with replace, which changes just the first match.
 */
const same = `g3(7;4) ${five}${rest}`;
/**
 * The second text ends in a space, so that a case can append the expected order of uuids, such as
 * c a b.
 */
const [toldOfGroup, toldOfAccesses] = ['GROUPS {} changed: 3', 'ACCESSES_PER_ORGANIZATION {"organizationId":1} accesses: '];

// biome-ignore format: a table
const cases: Case[] = [
  ['UPDATE_ORGANIZATION_USER', { id: 7 }, before, { organizationId: 1, fullname: 'Bea' }, { user: { id: 7, fullname: 'Bea' } },
    'silently put organizations/1/users/7 {"fullname":"Bea"}', waits, '', same.replace('Anna', 'Bea'), 'USER {"id":7} changed: 7'],
  ['ADD_GROUP_USER', three, before, { userId: 8 }, group(3, { userIds: [8] }),
    'post organizations/1/groups/3/users {"userId":8}', `g3(7,8;4) ${five}${rest}`, toldOfGroup, `g3(8;4) ${five}${rest}`, toldOfGroup],
  ['REMOVE_GROUP_USER', three, before, { userId: 7 }, group(3, { userIds: [] }),
    'delete organizations/1/groups/3/users/7', `g3(;4) ${five}${rest}`, toldOfGroup, `g3(;4) ${five}${rest}`, ''],
  ['ADD_GROUP_SUBGROUP', three, before, { subgroupId: 6 }, group(3, { subgroupIds: [4, 6] }),
    'post organizations/1/groups/3/subgroups {"subgroupId":6}', `g3(7;4,6) ${five}${rest}`, toldOfGroup, `g3(7;4,6) ${five}${rest}`, ''],
  ['REMOVE_GROUP_SUBGROUP', three, before, { subgroupId: 4 }, group(3, { subgroupIds: [] }),
    'delete organizations/1/groups/3/subgroups/4', `g3(7;) ${five}${rest}`, toldOfGroup, `g3(7;) ${five}${rest}`, ''],
  ['CREATE_GROUP', organization, before, { name: 'g9' }, { group: group(9), access: access('c') },
    'post organizations/1/groups {"name":"g9"}', waits, '', `g9(7;4) g3(7;4) ${five} | c:r,a:r,b:r | O | Anna`, `GROUPS {} added: 9, ${toldOfAccesses}c a b`],
  ['UPDATE_GROUP', three, before, { name: 'x' }, group(3, { name: 'y' }),
    'put organizations/1/groups/3 {"name":"x"}', `x(7;4) ${five}${rest}`, toldOfGroup, `y(7;4) ${five}${rest}`, toldOfGroup],
  ['DELETE_GROUP', three, before, undefined, group(3),
    'delete organizations/1/groups/3', waits, '', `${five}${rest}`, 'GROUPS {} removed: 3'],
  ['CREATE_ORGANIZATION_ACCESS', organization, before, { uuid: 'c', userId: 7, roleId: 's' }, { access: access('c'), users: [{ id: 7, fullname: 'Bea' }], groups: [] },
    'post organizations/1/accesses {"uuid":"c","userId":7,"roleId":"s"}', waits, '', `g3(7;4) ${five} | c:r,a:r,b:r | O | Bea`, `${toldOfAccesses}c a b`],
  ['UPDATE_ORGANIZATION_ACCESS', organization, before, { uuid: 'b', roleId: 's' }, { access: access('b', { roleId: 't' }) },
    'put organizations/1/accesses/b {"roleId":"s"}', same.replace('b:r', 'b:s'), `${toldOfAccesses}a b`, same.replace('a:r,b:r', 'b:t,a:r'), `${toldOfAccesses}b a`],
  ['DELETE_ORGANIZATION_ACCESS', organization, before, { uuid: 'a' }, { access: access('a') },
    'delete organizations/1/accesses/a', same.replace('a:r,', ''), `${toldOfAccesses}b`, same.replace('a:r,', ''), `${toldOfAccesses}b`],
  ['UPDATE_ORGANIZATION', { id: 1 }, before, { name: 'P' }, { id: 1, name: 'P' },
    'silently put organizations/1 {"name":"P"}', waits, '', same.replace('| O', '| P'), 'ORGANIZATION {"id":1} changed: 1'],
];
tryCases(cases, describeState);

it.each<[ActionName, object, object]>([
  // already a member
  ['ADD_GROUP_USER', three, { userId: 7 }],
  ['ADD_GROUP_SUBGROUP', three, { subgroupId: 3 }],
  // the group of all users
  ['ADD_GROUP_USER', { id: 5, organizationId: 1 }, { userId: 8 }],
  ['UPDATE_GROUP', { id: 5, organizationId: 1 }, { name: 'x' }],
  // the access of a group
  ['DELETE_ORGANIZATION_ACCESS', organization, { uuid: 'b' }],
])('%s %j %j waits for the server', async (name, identifiers, payload) => {
  // Checks the decision alone: with these identifiers and payloads the change may not be shown
  // before the server answers.
  expect((await tryAction(name, { identifiers, before, payload })).isPossible).toBe(false);
});

it('can clear the description of a group, but not its name', async () => {
  // Group 3 is the first group in the fixture and keeps its place after an update, so index 0 is
  // the changed group.
  const change = async (payload: object) => (await tryAction('UPDATE_GROUP', { identifiers: three, before, payload })).shown.groups?.[0];
  // A null description is a real value and is kept, while a falsy name falls back to the held name
  // g3.
  expect(await change({ name: '', description: null })).toMatchObject({ name: 'g3', description: null });
  // A description that is left out is undefined, not null, so the held text d stays.
  expect(await change({ name: 'x' })).toMatchObject({ name: 'x', description: 'd' });
});
