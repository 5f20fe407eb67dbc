import { expect, it, onTestFinished } from 'vitest';
import { makeList, shareList } from '../../tests/fixtures/lists';
import { ask, meet, startWith } from '../testing';

it('lets only administrators act on resources of the organization to which they have no access', async () => {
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
