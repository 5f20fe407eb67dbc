import { afterAll, beforeAll, expect, it } from 'vitest';
import { password, signUp, type TestService, type TestUser } from '../../tests/fixtures/service';
import { ask, codeOf, makeList, meet, startWith, uuid } from '../testing';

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
  expect(await leave(orla)).toBeUndefined();

  const workspaces = await ask(max, 'GET', 'users/me/workspacesWithLists');
  const kept = workspaces.find(({ id }: { id: number }) => id === team);
  expect(kept.created_by).toBe(max.id);
  expect(kept.lists.map(({ id }: { id: number }) => id).sort()).toEqual([handedOver.id, made.id].sort());
  expect(workspaces.some(({ id }: { id: number }) => id === own)).toBe(false);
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
