import { afterAll, beforeAll, describe, expect, it } from 'vitest';
import { CODES } from '../../src/shared/records';
import { request, signUp, startService, type TestService, type TestUser } from '../../tests/fixtures/service';
import { activities } from '../activity/activities';
import { openDatabase } from '../db/database';
import { accesses } from '../db/tables';
import { ask, codeOf, makeList, meet, startWith, type TestList } from '../testing';

let service: TestService;
let ada: TestUser;
let home: string;
beforeAll(async () => {
  [service, ada] = await startWith('Ada');
  home = `organizations/${(await ask(ada, 'GET', 'users/me')).organizationId}`;
});
afterAll(() => service.close());

async function join(name: string) {
  const user = await signUp(service, name);
  const userUUID = await meet(ada, user);
  await ask(ada, 'POST', `${home}/members`, { userId: user.id });
  return { user, userUUID };
}
const makeGroup = async (name: string, ...members: TestUser[]) => {
  const { group } = await ask(ada, 'POST', `${home}/groups`, { name });
  for (const { id } of members) await ask(ada, 'POST', `${home}/groups/${group.id}/users`, { userId: id });
  return { groupUUID: group.uuid, path: `${home}/groups/${group.id}` };
};
const groupOfAll = async () => {
  const { groups } = await ask(ada, 'GET', `${home}/resources`);
  return { groupUUID: groups.find(({ isAllUsers }: any) => isAllUsers).uuid };
};

async function makePay() {
  const list = await makeList(ada, [{ name: 'Salary', elementcategory: 2 }]);
  await ask(ada, 'PUT', `${list.path}/visibility`, { visibility: 1 });
  await list.add('Carl');
  return list;
}
const withoutSalary = (list: TestList) => ({ elementRestrictions: { mode: 'DENY_LIST', elementIds: [list.byName.Salary.id] } });
const give = (path: string, access: object) => ask(ada, 'POST', `${path}/accesses`, access);

/** Whether the user may do each of these, as in "opens, writes". */
async function rightsIn(list: TestList, user: TestUser): Promise<string> {
  if (await codeOf(user, 'GET', list.path)) return 'nothing';
  const text = JSON.stringify(await ask(user, 'GET', `${list.path}/elements`));
  const entries = await ask(user, 'POST', `${list.path}/entries/filter`, { filter: null }).catch(() => []);
  const rights = {
    opens: true,
    'sees entries': entries.length > 0,
    'sees the salary': text.includes('Salary'),
    writes: !(await codeOf(user, 'POST', `${list.path}/entries`, {})),
  };
  return Object.entries(rights)
    .flatMap(([right, has]) => (has ? right : []))
    .join(', ');
}

type Ending = (eve: TestUser, group: string) => Promise<unknown>;
const endings: Record<string, Ending> = {
  'was taken from the group': (eve, group) => ask(ada, 'DELETE', `${group}/users/${eve.id}`),
  'left the organization': (eve) => ask(eve, 'DELETE', `${home}/members/${eve.id}`),
  'was in a group that was deleted': (_, group) => ask(ada, 'DELETE', group),
};

/** Makes a group's access to a list one from before it added to what the workspace gives. */
async function storeAsBefore({ id }: { id: number }) {
  const database = openDatabase(service.folder);
  database.transaction(() => accesses.update(id, { addsToWorkspace: undefined }));
  database.close();
  // the server has cached rights, and forgets them with its own next change
  await makeGroup('Another');
}

describe.each(Object.entries(endings))('who %s', (_name, end) => {
  const all = 'opens, sees entries, sees the salary, writes';
  it.each([
    ['a field', 'opens, sees entries, writes', (list: TestList) => ({ roleId: 'readOnlyListUser', ...withoutSalary(list) })],
    ['all entries', 'opens, sees the salary, writes', () => ({ roleId: 'writeOnlyListUser' })],
    ['nothing', all, () => ({ roleId: 'readOnlyListUser' })],
  ])('has the rights of the workspace, less what an access from before the update hid: %s', async (_hidden, expected, accessTo) => {
    const { user: eve, userUUID } = await join('Eve');
    const [list, group] = [await makePay(), await makeGroup('Interns', eve)];
    const { access } = await give(list.path, { groupUUID: group.groupUUID, ...accessTo(list) });
    await give(`workspaces/${list.workspaceId}`, { userUUID, roleId: 'workspaceUser' });
    expect(await rightsIn(list, eve)).toBe(all);
    await storeAsBefore(access);
    await end(eve, group.path);
    expect(await rightsIn(list, eve)).toBe(expected);

    await ask(ada, 'DELETE', `workspaces/${list.workspaceId}/users/${eve.id}`);
    expect(await rightsIn(list, eve)).toBe('nothing');
  });

  it('keeps what the workspace gives', async () => {
    const { user: eve, userUUID } = await join('Eve');
    const [list, group] = [await makePay(), await makeGroup('Interns', eve)];
    await give(`workspaces/${list.workspaceId}`, { userUUID, roleId: 'workspaceUser' });
    await give(list.path, { groupUUID: group.groupUUID, roleId: 'readOnlyListUser', ...withoutSalary(list) });
    await end(eve, group.path);
    expect(await rightsIn(list, eve)).toBe(all);
  });
});

it('clients and the members of a list learn what somebody may do there by a group and the workspace', async () => {
  const { user: eve, userUUID } = await join('Eve');
  const [list, group] = [await makePay(), await makeGroup('Interns', eve)];
  await give(`workspaces/${list.workspaceId}`, { userUUID, roleId: 'workspaceContributor' });
  const { access } = await give(list.path, { groupUUID: group.groupUUID, roleId: 'readOnlyListUser' });
  const readRoles = async () => {
    const own = (await ask(eve, 'GET', 'users/me/sync-accesses')).find(({ listId }: any) => listId === list.id);
    const { narrowed } = await ask(ada, 'GET', `${list.path}/accesses`);
    return [own.roleId, narrowed.map(({ userId, roleId }: any) => [userId, roleId])];
  };
  expect(await readRoles()).toEqual(['listContributor', []]);
  await storeAsBefore(access);
  expect(await readRoles()).toEqual(['readOnlyListUser', [[eve.id, 'readOnlyListUser']]]);
  await ask(ada, 'PUT', `${list.path}/accesses/${access.id}`, { roleId: 'commentOnlyListUser' });
  expect(await readRoles()).toEqual(['listContributor', []]);
  await ask(ada, 'PUT', `${list.path}/accesses/${access.id}`, { roleId: 'listAdmin' });
  expect(await readRoles()).toEqual(['listAdmin', [[eve.id, 'listAdmin']]]);
});

it('changing an access from before the update does not show what it still hides', async () => {
  const { user: eve, userUUID } = await join('Eve');
  const [list, group] = [await makePay(), await makeGroup('Interns', eve)];
  await give(`workspaces/${list.workspaceId}`, { userUUID, roleId: 'workspaceUser' });
  const { access } = await give(list.path, { groupUUID: group.groupUUID, roleId: 'readOnlyListUser', ...withoutSalary(list) });
  await storeAsBefore(access);
  const change = (values: object) => ask(ada, 'PUT', `${list.path}/accesses/${access.id}`, values);
  await change({ roleId: 'commentOnlyListUser' });
  expect(await rightsIn(list, eve)).toBe('opens, sees entries, writes');
  await change({ elementRestrictions: null });
  expect(await rightsIn(list, eve)).toBe('opens, sees entries, sees the salary, writes');
});

it('what a group hid shows again once somebody who manages the list gives an access there, and takes it', async () => {
  const { user: eve, userUUID } = await join('Eve');
  const [list, group] = [await makePay(), await makeGroup('Interns', eve)];
  await give(list.path, { groupUUID: group.groupUUID, roleId: 'listUser', ...withoutSalary(list) });
  // the order makes no difference
  await ask(ada, 'DELETE', `${group.path}/users/${eve.id}`);
  await give(`workspaces/${list.workspaceId}`, { userUUID, roleId: 'workspaceAdmin' });
  expect(await rightsIn(list, eve)).toBe('opens, sees entries, writes');
  // the client takes the rights in the list from an access to it
  const [own] = (await ask(eve, 'GET', 'users/me/sync-accesses')).filter(({ listId }: any) => listId === list.id);
  expect(own).toMatchObject({ resourceType: 'LIST', resourceId: list.id, roleId: 'listUser', isLimiting: true, ...withoutSalary(list) });
  expect(await codeOf(eve, 'POST', `${list.path}/elements`, [{ name: 'Note', elementcategory: 1 }])).toBe('A7');

  // those who manage the list are told
  const readNarrowed = async () => (await ask(ada, 'GET', `${list.path}/accesses`)).narrowed;
  expect(await readNarrowed()).toMatchObject([{ userId: eve.id, roleId: 'listUser', ...withoutSalary(list) }]);

  const { access } = await give(list.path, { userUUID, roleId: 'readOnlyListUser' });
  expect(await rightsIn(list, eve)).toBe('opens, sees entries, sees the salary');
  expect(await readNarrowed()).toEqual([]);
  await ask(ada, 'DELETE', `${list.path}/accesses/${access.id}`);
  expect(await rightsIn(list, eve)).toBe('opens, sees entries, sees the salary, writes');
});

it.each(['leaves', 'is removed from'])('who %s all workspaces and lists does not see what was hidden', async (how) => {
  const { user: eve, userUUID } = await join('Eve');
  const list = await makePay();
  const workspace = `workspaces/${list.workspaceId}`;
  await give(workspace, { ...(await groupOfAll()), roleId: 'workspaceUser' });
  await give(workspace, { userUUID, roleId: 'workspaceAdmin' });
  await give(list.path, { userUUID, roleId: 'listUser', ...withoutSalary(list) });
  const closed = await makePay();
  await give(closed.path, { userUUID, roleId: 'listUser', ...withoutSalary(closed) });
  await ask(how === 'leaves' ? eve : ada, 'DELETE', `${home}/users/${eve.id}/accesses`);
  expect(await rightsIn(list, eve)).not.toContain('salary');
  expect(await rightsIn(closed, eve)).toBe('nothing');
  if (how === 'leaves') return;
  // no access is left over that would outlast the group
  await ask(ada, 'DELETE', `${home}/members/${eve.id}`);
  expect(await rightsIn(list, eve)).toBe('nothing');
});

describe('an administrator of the workspace from whom a field is hidden', () => {
  let eve: TestUser;
  let list: TestList;
  let workspace: string;
  beforeAll(async () => {
    const joined = await join('Eve');
    eve = joined.user;
    list = await makePay();
    workspace = `workspaces/${list.workspaceId}`;
    await give(workspace, { userUUID: joined.userUUID, roleId: 'workspaceAdmin' });
    await give(list.path, { userUUID: joined.userUUID, roleId: 'listUser', ...withoutSalary(list) });
  });

  it('hides it from everybody whom she adds, but not from those who see it already', async () => {
    const [{ user: mal, userUUID }, { user: max }, { user: old, userUUID: ofOld }] = [
      await join('Mal'),
      await join('Max'),
      await join('Old'),
    ];
    const [news, staff] = [await makeGroup('News', max, old), await makeGroup('Staff', old)];
    await give(workspace, { groupUUID: staff.groupUUID, roleId: 'readOnlyWorkspaceUser' });
    await meet(eve, mal);
    await meet(eve, old);
    await ask(eve, 'POST', `${workspace}/accesses`, { userUUID, roleId: 'workspaceAdmin' });
    await ask(eve, 'POST', `${workspace}/accesses`, { groupUUID: news.groupUUID, roleId: 'workspaceUser' });
    for (const user of [mal, max]) expect(await rightsIn(list, user)).toBe('opens, sees entries, writes');
    expect(await rightsIn(list, old)).toBe('opens, sees entries, sees the salary');
    await ask(eve, 'POST', `${workspace}/accesses`, { userUUID: ofOld, roleId: 'workspaceUser' });
    expect(await rightsIn(list, old)).toBe('opens, sees entries, sees the salary, writes');

    const email = 'second@example.com';
    await ask(eve, 'POST', `${workspace}/invites`, { email, name: 'Second' });
    const second = await signUp(service, 'Second', { email });
    expect(await rightsIn(list, second)).toBe('opens, sees entries, writes');
  });

  it('cannot move the workspace into her own organization after getting it', async () => {
    await ask(ada, 'PUT', `${workspace}/owner/${eve.id}`);
    const { organizationId } = await ask(eve, 'GET', 'users/me');
    expect((await ask(eve, 'GET', workspace)).organizationId).not.toBe(organizationId);
    expect(await codeOf(eve, 'PUT', `${workspace}/organizations/${organizationId}`)).toBe('E3');
  });
});

it('ends accesses that an earlier version gave to those who left a group, but not those of former owners', async () => {
  const older = await startService({ keep: true });
  const [owner, eve, kim, lea] = await Promise.all(['Olga', 'Eve', 'Kim', 'Lea'].map((name) => signUp(older, name)));
  const list = await makeList(owner, [{ name: 'Salary', elementcategory: 2 }]);
  await list.add('Carl');
  await ask(owner, 'PUT', `${list.path}/visibility`, { visibility: 1 });
  for (const user of [eve, lea]) await ask(owner, 'POST', `workspaces/${list.workspaceId}/accesses`, { userUUID: await meet(owner, user) });
  await ask(owner, 'POST', `${list.path}/accesses`, { userUUID: await meet(owner, kim), roleId: 'readOnlyListUser' });
  // Lea is a former owner who may only read now
  await ask(owner, 'PUT', `${list.path}/owner/${lea.id}`);
  await ask(lea, 'PUT', `${list.path}/owner/${owner.id}`);
  const { accesses: held } = await ask(owner, 'GET', `${list.path}/accesses`);
  await ask(owner, 'PUT', `${list.path}/accesses/${held.find(({ userId }: any) => userId === lea.id).id}`, { roleId: 'readOnlyListUser' });

  const database = openDatabase(older.folder);
  database.transaction(() => {
    const place = { created_in: CODES.activityCreatedIn.ORGANIZATION, organizationId: 1 };
    activities.insert({ ...place, type: CODES.activityTypes.REMOVED_USER_FROM_GROUP } as never);
    accesses.insert({ listId: list.id, userId: eve.id, ...withoutSalary(list), roleId: 'readOnlyListUser' } as never);
  });
  database.close();
  await older.close();

  const newer = await startService({ folder: older.folder });
  const now = ({ token }: TestUser): TestUser => ({
    id: 0,
    token,
    request: (method, path, body) => request(newer.url, method, path, body, { authorization: `Bearer ${token}` }),
  });
  expect(await Promise.all([eve, kim, lea].map((user) => rightsIn(list, now(user))))).toEqual([
    'opens, sees entries, writes',
    'opens, sees entries, sees the salary',
    'opens, sees entries, sees the salary',
  ]);
  await newer.close();
});
