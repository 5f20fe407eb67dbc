import { afterAll, beforeAll, describe, expect, it, vi } from 'vitest';
import { password, signUp, type TestService, type TestUser } from '../../tests/fixtures/service';
import { ask, codeOf, connect, makeList, meet, startWith, uuid } from '../testing';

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
    expect(await listsOf(ben)).toEqual(['Hidden']);
    const owners = [plan, hidden].map(async ({ id }) => (await ask(nora, 'GET', `lists/${id}`)).created_by);
    expect(await Promise.all(owners)).toEqual([nora.id, ben.id]);
    expect(await codeOf(nora, 'PUT', `deprecated-lists/${archived.id}/restore`)).toBeUndefined();
    for (const { id } of [partly, own]) expect(await codeOf(nora, 'GET', `lists/${id}`)).toBe('C2');
    expect(await codeOf(ben, 'GET', `lists/${partly.id}`)).toBe('C2');
    // the lists that ended do not keep the workspace in the former organization, nor come into the reach of the new one
    const { organizations, myOrganizationId } = await ask(nora, 'GET', 'users/me/organizations');
    expect(organizations).toHaveLength(1);
    expect(await ask(nora, 'GET', `workspaces/${team}`)).toMatchObject({ organizationId: myOrganizationId });
    expect(await codeOf(nora, 'PUT', `lists/${own.id}/owner/${nora.id}`)).toBe('C2');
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
  await ask(ada, 'DELETE', `workspaces/${team}`);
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
  expect(await leave(orla)).toBe('E3');
  expect((await ask(orla, 'GET', list.path)).deprecated_at).toBeNull();
  await ask(orla, 'PUT', `${organization}/accesses/${access.id}`, { roleId: 'organizationAdmin' });
  expect(await leave(orla)).toBeUndefined();
  expect((await ask(max, 'GET', `${organization}/accesses`)).accesses).toContainEqual(
    expect.objectContaining({ userId: max.id, roleId: 'organizationOwner' }),
  );
});
