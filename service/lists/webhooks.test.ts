import { expect, it } from 'vitest';
import { CODES } from '../../src/shared/records';
import type { TestUser } from '../../tests/fixtures/service';
import { ask, codeOf, makeList, meet, startWith } from '../testing';

it('stores the URLs that are notified of changes in a list, for members who may manage them', async () => {
  const [service, ada, eve] = await startWith('Ada', 'Eve');
  const list = await makeList(ada);
  const wanted = { provider: 'zapier', listId: list.id, triggerType: 1, url: 'https://example.com/hook' };
  const webhook = await ask(ada, 'POST', 'webhooks', wanted);
  expect(webhook).toMatchObject({ ...wanted, locale: 'en', created_by: ada.id });
  expect(await ask(ada, 'GET', `webhooks/list/${list.id}`)).toEqual([webhook]);

  const codes = [
    codeOf(ada, 'POST', 'webhooks', { ...wanted, url: 'http://example.com' }),
    codeOf(ada, 'POST', 'webhooks', { ...wanted, triggerType: 99 }),
    codeOf(eve, 'POST', 'webhooks', wanted),
    codeOf(eve, 'GET', `webhooks/list/${list.id}`),
    codeOf(eve, 'GET', `webhooks/${webhook.id}`),
    codeOf(eve, 'DELETE', `webhooks/${webhook.id}`),
  ];
  expect(await Promise.all(codes)).toEqual(['C21', 'C21', 'C2', 'C2', 'A5', 'C2']);

  await ask(ada, 'POST', `lists/${list.id}/entries`, { uuid: crypto.randomUUID() });
  await ask(ada, 'POST', `users/me/lists/${list.id}/activities`, { uuid: crypto.randomUUID(), message: 'No webhook wants this' });
  const page = await (await fetch(`${service.url}/webhook-deliveries`)).text();
  expect(page.match(/<b>\w+|To [^,]+/g)).toEqual(['<b>ENTRY_CREATED', 'To example.com']);

  await ask(ada, 'DELETE', `webhooks/${webhook.id}`);
  expect(await codeOf(ada, 'GET', `webhooks/${webhook.id}`)).toBe('C2');
  await service.close();
});

it('are called for each entry, however it came, and once for a request that changes several fields', async () => {
  const [service, ada, ben] = await startWith('Ada', 'Ben');
  const list = await makeList(ada, [{ name: 'Count', elementcategory: 2 }]);
  const count = `${list.byName.Count.uuid}_number`;
  const access = { uuid: crypto.randomUUID(), userUUID: await meet(ada, ben), roleId: 'listAdmin' };
  await ask(ada, 'POST', `${list.path}/accesses`, access);
  const hook = (user: TestUser, triggerType: number) =>
    ask(user, 'POST', 'webhooks', { provider: 'own', listId: list.id, triggerType, url: 'https://example.com/hook' });
  await hook(ada, CODES.triggerTypes.ENTRY_CREATED);
  await hook(ada, CODES.triggerTypes.ENTRY_UPDATED);
  const ofBen = await hook(ben, CODES.triggerTypes.ENTRY_DEPRECATED);
  await expect(hook(ada, CODES.triggerTypes.NEW_NOTIFICATIONS)).rejects.toThrow('C21');
  let seen = 0;
  const calls = async () => {
    const page = await (await fetch(`${service.url}/webhook-deliveries`)).text();
    const all = (page.match(/<b>\w+/g) ?? []).map((name) => name.slice(3));
    const fresh = all.length - seen;
    seen = all.length;
    return all.slice(0, fresh);
  };

  const made: any[] = await ask(ada, 'POST', `${list.path}/entries-bulk`, [{}, {}, {}]);
  expect(await calls()).toEqual(Array(3).fill('ENTRY_CREATED'));
  const listEntryUuids = made.slice(0, 2).map((entry) => entry.uuid);
  await ask(ada, 'POST', `${list.path}/entries/copy/filter`, { listEntryUuids });
  expect(await calls()).toEqual(Array(2).fill('ENTRY_CREATED'));
  await ask(ada, 'PUT', `${list.path}/entries/${made[0].uuid}`, { [count]: 2, [list.title]: 'Two' });
  expect(await calls()).toEqual(['ENTRY_UPDATED']);

  await ask(ada, 'DELETE', `${list.path}/accesses/${access.uuid}`);
  await ask(ada, 'DELETE', `${list.path}/entries/${made[0].uuid}`, {});
  expect(await calls()).toEqual([]);
  const ended = (await ask(ada, 'GET', `webhooks/list/${list.id}`)).filter(({ hasEnded }: any) => hasEnded);
  expect(ended.map(({ id }: any) => id)).toEqual([ofBen.id]);
  await service.close();
});
