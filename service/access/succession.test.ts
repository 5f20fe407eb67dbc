import { afterAll, beforeAll, describe, expect, it, vi } from 'vitest';
import { makeOperator, password, signUp, type TestService, type TestUser } from '../../tests/fixtures/service';
import { openDatabase } from '../db/database';
import { accesses, users } from '../db/tables';
import { ask, codeOf, connect, makeList, meet, rightsIn, startWith, uuid } from '../testing';

let service: TestService;
let max: TestUser;
beforeAll(async () => {
  [service, max] = await startWith('Max');
});
afterAll(() => service.close());

const leave = (user: TestUser) => codeOf(user, 'DELETE', 'users/me', { password });

it('deleting an account keeps workspaces with lists of other users, and removes the others', async () => {
  const orla = await signUp(service, 'Orla');
  const [{ id: team }, { id: own }] = [
    await ask(orla, 'POST', 'workspaces', { name: 'Team' }),
    await ask(orla, 'POST', 'workspaces', { name: 'Own' }),
  ];
  const handedOver = await ask(orla, 'POST', `workspaces/${team}/lists`, { name: 'Handbook' });
  await ask(orla, 'POST', `workspaces/${team}/accesses`, { userUUID: await meet(orla, max), roleId: 'workspaceAdmin' });
  await ask(orla, 'PUT', `lists/${handedOver.id}/owner/${max.id}`);
  const made = await ask(max, 'POST', `workspaces/${team}/lists`, { name: 'Plans' });
  const { socket, messages } = await connect(service, max.token, [`tavrin_room_user_${max.id}`]);
  await vi.waitFor(async () => {
    await ask(max, 'PUT', `workspaces/${team}`, { name: 'Team' });
    expect(messages).not.toEqual([]);
  });
  expect(await leave(orla)).toBeUndefined();
  const isGone = ({ action, data }: any) => action === 'delete' && data?.access?.userId === orla.id;
  await vi.waitFor(() => expect(messages.filter(isGone).map(({ modelName }) => modelName)).toContain('workspace-accesses'));
  socket.close();

  const workspaces = await ask(max, 'GET', 'users/me/workspacesWithLists');
  const kept = workspaces.find(({ id }: { id: number }) => id === team);
  expect(kept.created_by).toBe(max.id);
  expect(kept.organizationId).toBe((await ask(max, 'GET', 'users/me')).organizationId);
  expect(kept.lists.map(({ id }: { id: number }) => id).sort()).toEqual([handedOver.id, made.id].sort());
  expect(workspaces.some(({ id }: { id: number }) => id === own)).toBe(false);
});

describe('lists and workspaces of a deleted account', () => {
  const invite = async (owner: TestUser, place: string, person: TestUser, given: object) =>
    ask(owner, 'POST', `${place}/accesses`, { userUUID: await meet(owner, person), ...given });
  const listsOf = async (user: TestUser) =>
    (await ask(user, 'GET', 'users/me/workspacesWithLists')).flatMap(({ lists }: any) => lists.map(({ name }: any) => name)).sort();

  it('pass to those who used them: open lists to the owner of the workspace, hidden ones to an own member', async () => {
    const [orla, nora, ben] = await Promise.all(['Orla', 'Nora', 'Ben'].map((name) => signUp(service, name)));
    const { id: team } = await ask(orla, 'POST', 'workspaces', { name: 'Team' });
    await invite(orla, `workspaces/${team}`, nora, { roleId: 'workspaceAdmin' });
    const add = (name: string, values = {}) => ask(orla, 'POST', `workspaces/${team}/lists`, { name, ...values });
    const plan = await add('Plan');
    const archived = await add('Archived');
    const [hidden, partly, own] = await Promise.all(['Hidden', 'Partly', 'Own'].map((name) => add(name, { visibility: 0 })));
    await ask(orla, 'DELETE', `lists/${archived.id}`);
    await invite(orla, `lists/${hidden.id}`, nora, { roleId: 'readOnlyListUser' });
    await invite(orla, `lists/${hidden.id}`, ben, { roleId: 'listAdmin' });
    await invite(orla, `lists/${partly.id}`, ben, { roleId: 'listUser', elementRestrictions: { mode: 'DENY_LIST', elementIds: [] } });
    expect(await leave(orla)).toBeUndefined();

    expect(await listsOf(nora)).toEqual(['Hidden', 'Plan']);
    // Ben cannot own a list from which something is hidden, but goes on editing it
    expect(await listsOf(ben)).toEqual(['Hidden', 'Partly']);
    const owners = [plan, hidden].map(async ({ id }) => (await ask(nora, 'GET', `lists/${id}`)).created_by);
    expect(await Promise.all(owners)).toEqual([nora.id, ben.id]);
    expect(await codeOf(nora, 'PUT', `deprecated-lists/${archived.id}/restore`)).toBeUndefined();
    for (const { id } of [partly, own]) expect(await codeOf(nora, 'GET', `lists/${id}`)).toBe('C2');
    // what is hidden from the new owner of the workspace does not come into the reach of their organization
    const { myOrganizationId } = await ask(nora, 'GET', 'users/me/organizations');
    expect((await ask(nora, 'GET', `workspaces/${team}`)).organizationId).not.toBe(myOrganizationId);
    expect(await codeOf(nora, 'PUT', `lists/${partly.id}/owner/${nora.id}`)).toBe('C2');
  });

  it('are deleted where others were only invited to single lists, except for lists that were handed over', async () => {
    const [ada, eve] = await Promise.all(['Ada', 'Eve'].map((name) => signUp(service, name)));
    const { id: home } = await ask(ada, 'POST', 'workspaces', { name: 'Home' });
    const [diary, shared, given] = await Promise.all(
      ['Diary', 'Shared', 'Given'].map((name) => ask(ada, 'POST', `workspaces/${home}/lists`, { name })),
    );
    for (const { id } of [shared, given]) await invite(ada, `lists/${id}`, eve, { roleId: 'readOnlyListUser' });
    await ask(ada, 'PUT', `lists/${given.id}/owner/${eve.id}`);
    expect(await leave(ada)).toBeUndefined();

    expect(await listsOf(eve)).toEqual(['Given']);
    for (const path of [`lists/${shared.id}`, `lists/${shared.id}/entries`, `workspaces/${home}`]) {
      expect(await codeOf(eve, 'GET', path)).toBe('C2');
    }
    const { workspaceId } = await ask(eve, 'GET', `lists/${given.id}`);
    expect(workspaceId).not.toBe(home);
    expect(await codeOf(eve, 'POST', `clone/list/${diary.id}/workspace/${workspaceId}`)).toBe('C2');
    expect(await ask(eve, 'GET', `workspaces/${workspaceId}/deprecated-lists`)).toEqual([]);
  });
});

describe('a list that its owner shares with others', () => {
  type Share = [name: string, place: 'workspace' | 'list', roleId: string, hides?: true];
  it.each<[string, Share[], workspace: string, list: string]>([
    [
      'a field is hidden from the only editor',
      [
        ['Eve', 'workspace', 'workspaceUser'],
        ['Eve', 'list', 'listUser', true],
      ],
      'Eve',
      'stays',
    ],
    [
      'another member sees everything',
      [
        ['Eve', 'workspace', 'workspaceAdmin'],
        ['Eve', 'list', 'listUser', true],
        ['Bob', 'workspace', 'workspaceUser'],
      ],
      'Eve',
      'Bob',
    ],
    [
      'the editor came after the reader',
      [
        ['Eve', 'workspace', 'readOnlyWorkspaceUser'],
        ['Bob', 'workspace', 'workspaceUser'],
      ],
      'Bob',
      'Bob',
    ],
    [
      'a guest has the most rights',
      [
        ['Eve', 'workspace', 'workspaceUser'],
        ['Bob', 'list', 'listAdmin'],
      ],
      'Eve',
      'Bob',
    ],
    [
      'a guest edits it, members only read',
      [
        ['Eve', 'workspace', 'readOnlyWorkspaceUser'],
        ['Bob', 'list', 'listUser'],
      ],
      'ends',
      'Bob',
    ],
    [
      'others only fill in its form, or read it',
      [
        ['Eve', 'list', 'writeOnlyListUser'],
        ['Bob', 'list', 'readOnlyListUser'],
      ],
      'ends',
      'ends',
    ],
    ['a field is hidden from its only guest', [['Eve', 'list', 'listUser', true]], 'ends', 'ends'],
  ])('passes to whom the question has named, and shows nobody more: %s', async (_case, shares, workspaceFate, listFate) => {
    const ada = await signUp(service, 'Ada');
    const people: Record<string, TestUser> = { Eve: await signUp(service, 'Eve'), Bob: await signUp(service, 'Bob') };
    const list = await makeList(ada, [{ name: 'Salary', elementcategory: 2 }]);
    await list.add('Carl');
    await ask(ada, 'PUT', `${list.path}/visibility`, { visibility: 1 });
    const workspace = `workspaces/${list.workspaceId}`;
    for (const [name, place, roleId, hides] of shares) {
      const access = { userUUID: await meet(ada, people[name]), roleId };
      const elementRestrictions = { mode: 'DENY_LIST', elementIds: [list.byName.Salary.id] };
      await ask(ada, 'POST', `${place === 'list' ? list.path : workspace}/accesses`, hides ? { ...access, elementRestrictions } : access);
    }
    const nameOf = ({ heir, ends }: any) => (ends ? 'ends' : (heir ?? 'stays'));
    const plan = await ask(ada, 'GET', 'users/me/succession');
    const find = (fates: any[], id: number) => nameOf(fates.find(({ resource }) => resource.id === id));
    expect([find(plan.workspaces, list.workspaceId), find(plan.lists, list.id)]).toEqual([workspaceFate, listFate]);

    const before = { Eve: await rightsIn(list, people.Eve), Bob: await rightsIn(list, people.Bob) };
    expect(await leave(ada)).toBeUndefined();
    for (const name of ['Eve', 'Bob'] as const) {
      const after = await rightsIn(list, people[name]);
      const owns = after.includes('deleteList');
      expect(owns, name).toBe(listFate === name);
      if (listFate === 'ends') expect(after).toEqual([]);
      else if (workspaceFate !== 'ends') expect(after).toEqual(expect.arrayContaining(before[name]));
      expect(after.includes('Salary') && !before[name].includes('Salary'), name).toBe(false);
    }
  });

  it('passes to the owner of its organization if the others only read it', async () => {
    const [olga, ada, eve] = await Promise.all(['Olga', 'Ada', 'Eve'].map((name) => signUp(service, name)));
    const { organizationId } = await ask(olga, 'GET', 'users/me');
    await meet(olga, ada);
    await ask(olga, 'POST', `organizations/${organizationId}/members`, { userId: ada.id });
    const { id: workspaceId } = await ask(ada, 'POST', 'workspaces', { name: 'Company', organizationId });
    const handbook = await makeList(ada, [], { workspaceId });
    await ask(ada, 'PUT', `${handbook.path}/visibility`, { visibility: 1 });
    const access = { userUUID: await meet(ada, eve), roleId: 'readOnlyWorkspaceUser' };
    await ask(ada, 'POST', `workspaces/${workspaceId}/accesses`, access);
    const before = await rightsIn(handbook, eve);
    expect(await leave(ada)).toBeUndefined();
    expect([(await ask(olga, 'GET', handbook.path)).created_by, await rightsIn(handbook, eve)]).toEqual([olga.id, before]);
  });

  it('does not pass into the organization that manages the account of its heir', async () => {
    const [ada, kim] = await Promise.all(['Ada', 'Kim'].map((name) => signUp(service, name)));
    await meet(max, kim);
    const { organizationId: company } = await ask(max, 'GET', 'users/me');
    const database = openDatabase(service.folder);
    database.transaction(() => {
      users.update(kim.id, { organizationId: company });
      accesses.insert({ organizationId: company, userId: kim.id, roleId: 'organizationUser' } as never);
    });
    database.close();
    const [shared, ofGuest] = [await makeList(ada), await makeList(ada)];
    const access = { userUUID: await meet(ada, kim) };
    await ask(ada, 'POST', `workspaces/${shared.workspaceId}/accesses`, access);
    await ask(ada, 'POST', `${ofGuest.path}/accesses`, access);
    expect(await leave(ada)).toBeUndefined();
    for (const { path } of [shared, ofGuest]) {
      const { workspaceId, created_by } = await ask(kim, 'GET', path);
      expect(created_by).toBe(kim.id);
      expect((await ask(kim, 'GET', `workspaces/${workspaceId}`)).organizationId).not.toBe(company);
      expect(await codeOf(max, 'PUT', `${path}/owner/${max.id}`)).toBe('C2');
    }
  });
});

describe('an account that an organization manages', () => {
  async function startWork() {
    const [olaf, olga, mia] = await Promise.all(['Olaf', 'Olga', 'Mia'].map((name) => signUp(service, name)));
    await makeOperator(olaf);
    const { organizationId } = await ask(olga, 'GET', 'users/me');
    const own = await makeList(mia);
    await olaf.request('PUT', `/api/internal/admin/transfer/organizations/${organizationId}/users/${mia.id}`);
    const { id: workspaceId } = await ask(mia, 'POST', 'workspaces', { name: 'Work', organizationId });
    const work = await makeList(mia, [], { workspaceId });
    return { olaf, olga, mia, organizationId, own, work };
  }

  it('leaves to it what is there when an operator deletes the account, who learns before who gets what', async () => {
    const { olaf, olga, mia, organizationId, own, work } = await startWork();
    const planFor = (user: TestUser) => ask(olaf, 'GET', `users/${user.id}/succession`);
    const ofOlga = { resource: { id: organizationId, name: expect.any(String) }, heir: 'Mia', ends: false };
    expect((await planFor(olga)).organizations).toEqual([ofOlga]);
    const fates = (await planFor(mia)).workspaces.map(({ resource, heir }: any) => [resource.id, heir]);
    expect(Object.fromEntries(fates)).toMatchObject({ [work.workspaceId]: 'Olga', [own.workspaceId]: null });
    await ask(olaf, 'DELETE', `users/${mia.id}`);
    expect((await ask(olga, 'GET', work.path)).created_by).toBe(olga.id);
    expect(await codeOf(olga, 'GET', own.path)).toBe('C2');
  });

  it('leaves it there, too, when an administrator deletes their own account in the settings of the organization', async () => {
    const { olga, mia, organizationId, work } = await startWork();
    const { accesses } = await ask(olga, 'GET', `organizations/${organizationId}/accesses`);
    const { id } = accesses.find(({ userId }: any) => userId === mia.id);
    await ask(olga, 'PUT', `organizations/${organizationId}/accesses/${id}`, { roleId: 'organizationAdmin' });
    await ask(olga, 'PUT', `organizations/${organizationId}/permissions`, { allowManualProvisioning: true });
    await ask(mia, 'DELETE', `organizations/${organizationId}/users/${mia.id}`);
    expect((await ask(olga, 'GET', work.path)).created_by).toBe(olga.id);
  });
});

it('activities of others name a deleted person no longer', async () => {
  const [ada, zoe] = await Promise.all(['Ada', 'Zoltan'].map((name) => signUp(service, name)));
  const list = await makeList(ada, [{ name: 'Who', elementcategory: 14 }]);
  await ask(ada, 'POST', `${list.path}/accesses`, { userUUID: await meet(ada, zoe), roleId: 'listUser' });
  const task = await list.add('Task');
  await ask(ada, 'PUT', `${list.path}/entries/${task.id}`, { [`${list.byName.Who.uuid}_persons`]: [zoe.id] });
  const read = async () => JSON.stringify(await ask(ada, 'GET', `${list.path}/activities`));
  expect((await read()).match(/Zoltan/g)).toHaveLength(2);
  expect(await leave(zoe)).toBeUndefined();
  expect(await read()).not.toContain('Zoltan');
  const person = (await ask(max, 'GET', 'users/me/renamed-people')).find(({ id }: any) => id === zoe.id);
  expect(person).toMatchObject({ fullname: 'Deleted user' });
  for (const key of ['organizationId', 'registered_at']) expect(person).not.toHaveProperty(key);
});

it('an archived workspace of a deleted account passes to a member, who can restore it with its lists', async () => {
  const [ada, eve] = await Promise.all(['Ada', 'Eve'].map((name) => signUp(service, name)));
  const { id: team } = await ask(ada, 'POST', 'workspaces', { name: 'Team' });
  const plan = await ask(ada, 'POST', `workspaces/${team}/lists`, { name: 'Plan' });
  await ask(ada, 'POST', `workspaces/${team}/accesses`, { userUUID: await meet(ada, eve), roleId: 'workspaceAdmin' });
  const own = await makeList(ada);
  for (const path of [`workspaces/${team}`, own.path]) await ask(ada, 'DELETE', path);
  const named = (await ask(ada, 'GET', 'users/me/succession')).lists.map(({ resource, heir }: any) => [resource.id, heir]);
  expect(named, 'without the archived list that ends').toEqual([[plan.id, 'Eve']]);
  expect(await leave(ada)).toBeUndefined();
  const { lists } = await ask(eve, 'PUT', `workspaces/${team}/restore`);
  expect(lists).toEqual([expect.objectContaining({ id: plan.id, created_by: eve.id, deprecated_at: null })]);
});

it('an owner can leave an organization with members only after choosing an administrator, who becomes the owner', async () => {
  const orla = await signUp(service, 'Orla');
  const organization = `organizations/${(await ask(orla, 'GET', 'users/me')).organizationId}`;
  await meet(orla, max);
  const { access } = await ask(orla, 'POST', `${organization}/accesses`, { uuid: uuid(), userId: max.id, roleId: 'organizationUser' });
  const list = await makeList(orla);
  const heirs = async () => (await ask(orla, 'GET', 'users/me/succession')).organizations.map(({ heir }: any) => heir);
  expect(await heirs()).toEqual([]);
  expect(await leave(orla)).toBe('E3');
  expect((await ask(orla, 'GET', list.path)).deprecated_at).toBeNull();
  await ask(orla, 'PUT', `${organization}/accesses/${access.id}`, { roleId: 'organizationAdmin' });
  expect(await heirs()).toEqual(['Max']);
  expect(await leave(orla)).toBeUndefined();
  expect((await ask(max, 'GET', `${organization}/accesses`)).accesses).toContainEqual(
    expect.objectContaining({ userId: max.id, roleId: 'organizationOwner' }),
  );
});
