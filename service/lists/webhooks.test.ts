import { expect, it } from 'vitest';
import { ask, codeOf, makeList, startWith } from '../testing';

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
