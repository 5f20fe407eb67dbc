import { expect, it, onTestFinished } from 'vitest';
import { makeList, shareList } from '../../tests/fixtures/lists';
import { ask, connect, meet, startWith } from '../testing';

it('only administrators can change resources of the organization to which they have no access', async () => {
  const [service, ada, bob, cleo] = await startWith('Ada', 'Bob', 'Cleo');
  onTestFinished(() => service.close());
  const home = `organizations/${(await ask(ada, 'GET', 'users/me')).organizationId}`;
  const list = await makeList(ada);
  await shareList(ada, list, cleo);
  await meet(ada, bob);
  const role = crypto.randomUUID();
  await ask(ada, 'POST', `${home}/accesses`, { uuid: role, userId: bob.id, roleId: 'organizationUser' });
  const { accesses } = await ask(ada, 'GET', `${home}/resources`);
  const requests = [
    ['DELETE', `lists/${list.id}/accesses/${accesses.find(({ userId }: { userId: number }) => userId === cleo.id).uuid}`],
    ['PUT', `lists/${list.id}/owner/${bob.id}`],
    ['DELETE', `workspaces/${list.workspaceId}`],
  ];
  for (const [method, path] of requests) await expect(ask(bob, method, path)).rejects.toThrow('C2');
  await ask(ada, 'PUT', `${home}/accesses/${role}`, { roleId: 'organizationAdmin' });
  for (const [method, path] of requests) await ask(bob, method, path);
  expect((await ask(ada, 'GET', `${home}/resources`)).workspaces).toEqual([]);
});

it('notifies administrators of changes in lists to which they have no access, but not members', async () => {
  const [service, ada, bob, cleo] = await startWith('Ada', 'Bob', 'Cleo');
  onTestFinished(() => service.close());
  const { organizationId } = await ask(ada, 'GET', 'users/me');
  const list = await makeList(ada);
  await meet(ada, bob);
  await meet(ada, cleo);
  for (const [{ id: userId }, roleId] of [[bob, 'organizationAdmin'] as const, [cleo, 'organizationUser'] as const])
    await ask(ada, 'POST', `organizations/${organizationId}/accesses`, { uuid: crypto.randomUUID(), userId, roleId });
  const [admin, member] = [
    await connect(service, bob.token, [`tavrin_room_user_${bob.id}`]),
    await connect(service, cleo.token, [`tavrin_room_user_${cleo.id}`]),
  ];
  await ask(ada, 'PUT', `lists/${list.id}`, { name: 'Renamed' });
  expect(await admin.next()).toEqual({ messagetype: 'sync', modelName: 'organization-resources', action: 'update', organizationId });
  await ask(ada, 'PUT', `organizations/${organizationId}`, { name: 'Harbour Works' });
  expect(await member.next()).toMatchObject({ modelName: 'organization' });
});
