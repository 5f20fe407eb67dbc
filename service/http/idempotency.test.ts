/*
 * Tests over HTTP that a request repeated with the same idempotency key takes effect once and is
 * answered with the stored response, brought up to date. Before each test, a service, a user, a
 * list and a new key are made in this order, since each step needs the one before. Calling
 * `create` twice therefore sends an identical request with the same key.
 */
import { readFileSync } from 'node:fs';
import { join } from 'node:path';
import { afterEach, beforeEach, expect, test } from 'vitest';
import { request, signUp, startService, type TestService, type TestUser } from '../../tests/fixtures/service';
import { ask, codeOf, makeList, type TestList, uuid } from '../testing';

let service: TestService;
let ada: TestUser;
let list: TestList;
let keyed: Record<string, string>;

beforeEach(async () => {
  service = await startService();
  ada = await signUp(service);
  list = await makeList(ada);
  keyed = { 'idempotency-key': uuid() };
});
afterEach(() => service.close());

const create = () => ask(ada, 'POST', `${list.path}/entries-bulk`, [{ [list.title]: 'Fern' }, { [list.title]: 'Moss' }], keyed);

test('a repeated request changes nothing, and returns the current records', async () => {
  const [fern, moss] = await create();
  await ask(ada, 'PUT', `${list.path}/entries/${fern.id}`, { [list.title]: 'Tree fern' });
  await ask(ada, 'DELETE', `${list.path}/entries/${moss.id}`);
  await ask(ada, 'DELETE', `${list.path}/deprecated-entries/${moss.id}`);
  // Arrays must match in length too, so this also proves that the permanently deleted entry is
  // left out.
  expect(await create()).toMatchObject([{ id: fern.id, displayString: 'Tree fern' }]);
  // Had the repeat been executed, there would be three entries.
  expect(await list.all()).toHaveLength(1);
});

test('a repeated change or comment also says to which list its entry was moved meanwhile', async () => {
  const [entry, other] = [await list.add('Fern'), await makeList(ada)];
  await ask(ada, 'PUT', `${list.path}/moveToList/${other.id}`, { listEntryUuids: [entry.uuid] });
  const rename = () => ask(ada, 'PUT', `${list.path}/entries/${entry.uuid}`, { [list.title]: 'Tree fern' }, keyed);
  // The comment needs its own key, since `keyed` already belongs to the rename and would be
  // refused for another path.
  const headers = { 'idempotency-key': uuid() };
  const comment = () => ask(ada, 'POST', `users/me/${list.path}/entries/${entry.uuid}/activities`, { message: 'Water it' }, headers);
  const changedIn = { listShortId: other.shortId };
  // The first round executes both requests, the second gets the stored responses, and both must
  // name the new list.
  for (const _ of ['first', 'repeated']) {
    expect(await rename()).toMatchObject({ changedIn });
    expect(await comment()).toMatchObject({ message: 'Water it', entry: { uuid: entry.uuid, changedIn } });
  }
});

test('a new server with the same database still knows the key', async () => {
  const made = await create();
  const restarted = await startService({ folder: service.folder, keep: true });
  const headers = { ...keyed, authorization: `Bearer ${ada.token}` };
  // The body differs from that of `create`. It is not compared for this sign-in, so the old
  // response comes back; an unknown key would have created one empty entry.
  const { body } = await request(restarted.url, 'POST', `/api/v1/${list.path}/entries-bulk`, [{}], headers);
  await restarted.close();
  expect(body).toEqual(made);
});

test('a key is valid for one user and one request, and a failed request stores none', async () => {
  const lookUp = `idempotency-keys/${keyed['idempotency-key']}`;
  // No entry has this random uuid, so the request fails and must leave the key unused.
  await expect(ask(ada, 'PUT', `${list.path}/entries/${uuid()}`, {}, keyed)).rejects.toThrow();
  const unknown = await codeOf(ada, 'GET', lookUp);
  // Without this check, the comparison for Ben below could pass with undefined on both sides.
  expect(unknown).toBeDefined();

  const made = await create();
  expect((await ask(ada, 'GET', lookUp)).response).toEqual(made);
  // The user's id is part of the key's hash, so for Ben the key is as unknown as one that was
  // never used.
  expect(await codeOf(await signUp(service, 'Ben'), 'GET', lookUp)).toBe(unknown);
  await expect(ask(ada, 'POST', 'workspaces', { name: 'Other' }, keyed)).rejects.toThrow('another request');
  await expect(ask(ada, 'POST', 'workspaces', { name: 'Other' }, { 'idempotency-key': '1' })).rejects.toThrow('16 to 200');
});

test('a script that uses a key again with another body is told', async () => {
  const { api_key: apiKey } = await ask(ada, 'PUT', 'users/me/apikey');
  // With an API key the caller counts as delegated, and only then is a hash of the body stored and
  // compared.
  const headers = { ...keyed, 'tavrin-api-key': apiKey };
  const post = (title: string) => ask(ada, 'POST', `${list.path}/entries`, { [list.title]: title }, headers);
  const fern = await post('Fern');
  expect((await post('Fern')).id).toBe(fern.id);
  await expect(post('Moss')).rejects.toThrow('another request');
});

test('secrets in a stored response are not stored in the clear', async () => {
  const { api_key } = await ask(ada, 'PUT', 'users/me/apikey', undefined, keyed);
  expect((await ask(ada, 'PUT', 'users/me/apikey', undefined, keyed)).api_key).toBe(api_key);
  // Recent writes may still be in the write-ahead log, so it is searched too. Latin-1 maps each
  // byte to one character, which makes binary files searchable as text.
  const stored = ['tavrin.db', 'tavrin.db-wal'].map((name) => readFileSync(join(service.folder, name), 'latin1')).join();
  // The length check makes sure that a real key was searched for.
  expect([api_key.length > 10, stored.includes(api_key)]).toEqual([true, false]);
});
