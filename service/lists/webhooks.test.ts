import { expect, it } from 'vitest';
import { CODES } from '../../src/shared/records';
import type { TestUser } from '../../tests/fixtures/service';
import { ask, asStep, codeOf, makeList, meet, startWith, uuid } from '../testing';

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

it('keep a copy of the list equal, however its entries change', async () => {
  const [service, ada] = await startWith('Ada');
  const elsewhere = await makeList(ada);
  const list = await makeList(ada, [
    { name: 'Steps', elementcategory: 18 },
    { name: 'Card', elementcategory: 15 },
    { name: 'Day', elementcategory: 4 },
    { name: 'Count', elementcategory: 2 },
  ]);
  const { Steps, Card, Day, Count } = list.byName;
  const entries = `${list.path}/entries`;
  for (const triggerType of [1, 2, 3]) {
    await ask(ada, 'POST', 'webhooks', { provider: 'own', listId: list.id, triggerType, url: 'https://example.com/hook' });
  }

  const copy = new Map<number, object>();
  let latest = '';
  /** Fetches the entries that were named since the last time. */
  const follow = async () => {
    const page = await (await fetch(`${service.url}/webhook-deliveries`)).text();
    const calls = [...page.matchAll(/entry (\d+)<br><small>To [^,]+, (\S+)</g)].filter(([, , at]) => at > latest);
    latest = calls[0]?.[2] ?? latest;
    for (const id of new Set(calls.map((call) => Number(call[1])))) {
      const { status, body } = await ada.request('GET', `/api/v1/${entries}/${id}`);
      if (status === 200 && !body.deprecated_at) copy.set(id, body);
      else copy.delete(id);
    }
  };
  /** Without the time of the change, and what is derived from other entries. */
  const ownValues = (entry: object) =>
    Object.fromEntries(Object.entries(entry).filter(([key]) => !/^(updated_|comment_count)|_(path|references_sort)$/.test(key)));
  const change = async (method: string, path: string, body?: unknown, headers?: Record<string, string>) => {
    const response = await ask(ada, method, path, body, headers);
    await follow();
    const live = (await list.all()).filter((entry) => !entry.deprecated_at);
    expect([...copy.values()].map(ownValues), `${method} ${path}`).toEqual(expect.arrayContaining(live.map(ownValues)));
    expect(copy.size, `${method} ${path}`).toBe(live.length);
    return response;
  };

  const [top, other, below, deeper, step, move] = Array.from({ length: 6 }, uuid);
  await change('POST', `${entries}-bulk`, [{ uuid: top }, { uuid: other, [`${Day.uuid}_date`]: new Date().toISOString().slice(0, 10) }]);
  await change('POST', `${entries}/${top}/elements/${Steps.id}/subentries`, { uuid: below });
  await change('POST', `${entries}/${below}/elements/${Steps.id}/subentries`, { uuid: deeper });
  for (const anchor of [other, top]) {
    await change('PUT', `${entries}/${below}/path`, { elementAllId: Steps.id, beforeAnchorAllId: anchor, targetDepth: 1 });
  }

  const checklist = { uuid: uuid(), name: 'Before', items: [{ text: 'Read', checked: false }] };
  await change('PUT', `${entries}/${other}`, { checklists: [checklist] });
  const form = new FormData();
  form.set('file', new File(['x'], 'card.txt'));
  const headers = { authorization: `Bearer ${ada.token}` };
  const upload = await fetch(`${service.url}/api/v1/${list.path}/elements/${Card.id}/files`, { method: 'POST', body: form, headers });
  const [{ id: fileId }] = await upload.json();
  await change('PUT', `${entries}/${other}`, { [`${Card.uuid}_files`]: [fileId] });
  await change('DELETE', `files/${fileId}`);

  await change('DELETE', `${entries}/${top}`, {});
  await change('POST', `${entries}/${top}/restore`);
  await change('PUT', `${list.path}/elements/${Count.id}/entries/filter/set`, { listEntryUuids: [top, below], value: 3 }, asStep(step));
  await change('PUT', `${entries}/undo-step`, {}, asStep(uuid(), step));
  await change('PUT', `${list.path}/moveToList/${elsewhere.id}`, { listEntryUuids: [other] }, asStep(move));
  await change('PUT', `${entries}/undo-step`, {}, asStep(uuid(), move));

  const rules = `${list.path}/elements/${Day.id}/entries/${other}/recurrence/rules`;
  const rule = await change('POST', rules, { frequency: 'daily', interval: 1 });
  await change('POST', `${list.path}/recurrence/rules/${rule.id}/occurrences`, { sequence: 2 });
  await change('DELETE', `${list.path}/recurrence/rules/${rule.id}`, { deprecateEntries: true });
  expect(copy.size).toBe(3);
  await change('POST', `${entries}/delete/filter`, { listEntryUuids: [], shouldDeleteAll: true });
  await service.close();
});
