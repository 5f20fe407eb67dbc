import { expect, it } from 'vitest';
import type { StateTree } from '../../types';
import { type Case, tryAction, tryCases, waits } from '../testing';

const access = (uuid: string, further = {}): any => ({ uuid, roleId: 'r', ...further });
const held = [access('a', { userId: 7 }), access('b', { groupId: 3, elementRestrictions: {} })];
const people: any = {
  users: [
    { id: 7, uuid: 'u7', fullname: 'Anna Berg' },
    { id: 8, uuid: 'u8' },
  ],
  groups: [{ id: 3, uuid: 'g3' }],
};
const inList = { ...people, accessesPerList: { 1: held } };
const inWorkspace = { ...people, accessesPerWorkspace: { 2: held } };
const [list, workspace] = [{ listId: 1 }, { workspaceId: 2 }];

/** Lists who has which role, and the other people that are known. */
const describeState = ({ accessesPerList, accessesPerWorkspace, users, groups }: StateTree) => {
  const accesses = accessesPerList[1] ?? accessesPerWorkspace[2] ?? [];
  return [
    accesses.map(({ uuid, roleId, userId, groupId }) => `${uuid}:${roleId}${userId ? ` u${userId}` : ''}${groupId ? ` g${groupId}` : ''}`),
    [...users, ...(groups ?? [])].map(({ uuid }) => uuid),
  ].join(' | ');
};
const rest = ' | u7,u8,g3';
const same = `a:r u7,b:r g3${rest}`;
const [told, toldOfWorkspace] = ['ACCESSES_PER_LIST {"listId":1} accesses: ', 'ACCESSES_PER_WORKSPACE {"workspaceId":2} accesses: '];
const created = {
  access: access('c', { userId: 8, roleId: 's' }),
  users: [
    { id: 9, uuid: 'u9' },
    { id: 8, uuid: 'u8' },
  ],
  groups: [],
};

// biome-ignore format: a table
const cases: Case[] = [
  ['CREATE_LIST_ACCESS', list, inList, { uuid: 'c', userUUID: 'u8', groupUUID: 'g3' }, created,
    'post lists/1/accesses {"uuid":"c","userUUID":"u8","groupUUID":"g3"}', `a:r u7,b:r g3,c:listAdmin u8${rest}`, `${told}a b c`, 'c:s u8,a:r u7,b:r g3 | u9,u8,u7,g3', `${told}c a b`],
  ['CREATE_LIST_ACCESS', list, inList, { uuid: 'c', provider: 'PASSWORD', providerData: { name: 'x', password: 'y' } }, created,
    'post lists/1/accesses {"uuid":"c","provider":"PASSWORD","providerData":{"name":"x","password":"y"},"userUUID":null,"groupUUID":null}', waits, '', 'c:s u8,a:r u7,b:r g3 | u9,u8,u7,g3', `${told}c a b`],
  ['UPDATE_LIST_ACCESS', list, inList, { uuid: 'b', roleId: 's' }, { access: access('b', { roleId: 't' }) },
    'put lists/1/accesses/b {"roleId":"s"}', `a:r u7,b:s g3${rest}`, `${told}a b`, `b:t,a:r u7${rest}`, `${told}b a`],
  ['DELETE_LIST_ACCESS', list, inList, { uuid: 'b' }, { access: access('b') },
    'delete lists/1/accesses/b', `a:r u7${rest}`, `${told}a`, `a:r u7${rest}`, `${told}a`],
  // the accesses arrive as pushes
  ['REPLACE_LIST_USER', list, inList, { userId: 7, replacementUserId: 8 }, { access: access('z') },
    'put lists/1/users/7/replace {"replacementUserId":8}', waits, '', same, ''],
  ['CREATE_WORKSPACE_ACCESS', workspace, inWorkspace, { uuid: 'c', groupUUID: 'g3' }, { ...created, users: [] },
    'post workspaces/2/accesses {"uuid":"c","groupUUID":"g3","userUUID":null}', `a:r u7,b:r g3,c:workspaceAdmin g3${rest}`, `${toldOfWorkspace}a b c`, `c:s u8,a:r u7,b:r g3${rest}`, `${toldOfWorkspace}c a b`],
  ['UPDATE_WORKSPACE_ACCESS', workspace, inWorkspace, { uuid: 'a', roleId: 's' }, { access: access('a', { roleId: 't' }) },
    'put workspaces/2/accesses/a {"roleId":"s"}', `a:s u7,b:r g3${rest}`, `${toldOfWorkspace}a b`, `a:t,b:r g3${rest}`, `${toldOfWorkspace}a b`],
  // if the response contains no access, the stored ones remain
  ['DELETE_WORKSPACE_ACCESS', workspace, inWorkspace, { uuid: 'a' }, {},
    'delete workspaces/2/accesses/a', `b:r g3${rest}`, `${toldOfWorkspace}b`, same, `${toldOfWorkspace}a b`],
  ['INVITE_UNREGISTERED_USER', { id: 8 }, inList, { email: 'c@d.e', name: 'C' }, { id: 8, uuid: 'u8', emailCount: 1 },
    'post users/8/invite {"email":"c@d.e","name":"C"}', waits, '', 'a:r u7,b:r g3 | u8,u7,g3', 'USER {"id":8} changed: u8'],
];
tryCases(cases, describeState);

it('waits for the server if the user is unknown', async () => {
  const { isPossible } = await tryAction('CREATE_LIST_ACCESS', {
    identifiers: list,
    before: inList,
    payload: { uuid: 'c', userUUID: 'u9', groupUUID: 'g3' },
  });
  expect(isPossible).toBe(false);
});

it('removes restrictions only if the payload contains null', async () => {
  const change = async (payload: object) =>
    (await tryAction('UPDATE_LIST_ACCESS', { identifiers: list, before: inList, payload: { uuid: 'b', ...payload } })) as any;
  const lifted = await change({ elementRestrictions: null });
  expect([lifted.shown.accessesPerList[1][1].elementRestrictions, lifted.requests[0].body]).toEqual([null, { elementRestrictions: null }]);
  expect((await change({ roleId: 's' })).shown.accessesPerList[1][1].elementRestrictions).toEqual({});
});

it("changes the visitors' role in the list too, because an undo publishes the list with it", async () => {
  const published = { id: 1, workspaceId: 2, isPublic: true, publicAccess: { provider: 'PUBLIC', roleId: 'readOnlyListUser' } };
  const { merged } = await tryAction('UPDATE_LIST_ACCESS', {
    identifiers: list,
    before: { ...inList, workspacesWithLists: [{ id: 2, lists: [published] }] },
    payload: { uuid: 'p', roleId: 'writeOnlyListUser' },
    response: { access: { uuid: 'p', listId: 1, provider: 'PUBLIC', roleId: 'writeOnlyListUser' } },
  });
  expect(merged.workspacesWithLists![0].lists[0].publicAccess!.roleId).toBe('writeOnlyListUser');
});

it('the error message contains the name of a user, but not of a group', async () => {
  const message = async (uuid: string) =>
    (await tryAction('UPDATE_LIST_ACCESS', { identifiers: list, before: inList, payload: { uuid, roleId: 's' } })).message;
  expect(await message('a')).toEqual({ translateId: 'STORE.ERROR_MESSAGES.ASSIGN_ROLE_FAILED', translateValues: { user: 'Anna Berg' } });
  expect(await message('b')).toBeNull();
});
