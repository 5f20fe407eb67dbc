import { afterAll, beforeAll, expect, it } from 'vitest';
import { mailedLink, password, request, type TestService, type TestUser } from '../../tests/fixtures/service';
import { ask, codeOf, makeList, startWith, uuid } from '../testing';

let service: TestService;
let ada: TestUser;
let home: string;
let scimSecret: string;
beforeAll(async () => {
  [service, ada] = await startWith('Ada');
  home = `organizations/${(await ask(ada, 'GET', 'users/me')).organizationId}`;
  ({ scimSecret } = await ask(ada, 'PUT', `${home}/scim`, { scimIsEnabled: true }));
});
afterAll(() => service.close());

async function scim(method: string, path = '', body?: object) {
  const headers = { authorization: `Bearer ${scimSecret}`, 'content-type': 'application/scim+json' };
  const response = await fetch(`${service.url}/api/scim/v2/${home}/Users${path}`, { method, headers, body: JSON.stringify(body) });
  return { status: response.status, body: await response.json() };
}
const logIn = (email: string) =>
  request(service.url, 'POST', '/api/v1/auth/login', { emailOrUsername: email, password }).then(({ body }) => body);

/** Creates a managed user who has chosen a password and signed in. */
async function provision(name: string): Promise<TestUser & { uuid: string; email: string }> {
  const email = `${name.toLowerCase()}@example.com`;
  const { body: created } = await scim('POST', '', { userName: email, name: { givenName: name, familyName: 'Lee' } });
  const [, , userShortId, hash] = (await mailedLink(service, email, '/organization-invite')).pathname.split('/');
  await request(service.url, 'POST', '/api/v1/organization-invites/confirm', { userShortId, hash, password });
  const { user, token } = await logIn(email);
  const headers = { authorization: `Bearer ${token}` };
  return {
    ...user,
    ...{ token, email, uuid: created.id },
    request: (method: string, path: string, content?: unknown, more = {}) =>
      request(service.url, method, path, content, { ...headers, ...more }),
  };
}

it('an identity provider finds, renames and pages through the users, and anything else is refused', async () => {
  const nia = await provision('Nia');
  const { uuid: id, email } = nia;
  const find = async (filter: string, page = '') => {
    const { status, body } = await scim('GET', `?filter=${encodeURIComponent(filter)}${page}`);
    return status === 200 ? body.Resources.map(({ displayName }: any) => displayName) : status;
  };
  expect(await find(`userName eq "${email}"`)).toEqual(['Nia Lee']);
  expect(await find(`username EQ "NIA@example.com"`)).toEqual(['Nia Lee']);
  expect(await find('userName eq "new@example.com"')).toEqual([]);
  expect(await Promise.all(['displayName eq "Nia Lee"', 'userName sw "n"', ''].map((filter) => find(filter)))).toEqual([400, 400, 400]);
  expect((await scim('GET', '?startIndex=2&count=1')).body).toMatchObject({ totalResults: 2, Resources: [{ id }] });

  await ask(nia, 'GET', 'users/me');
  const { users } = await ask(ada, 'GET', `${home}/users`);
  expect(users.find(({ uuid: found }: any) => found === id)).toMatchObject({ fullname: 'Nia Lee', last_seen: expect.any(String) });

  expect((await scim('PUT', `/${id}`, { userName: email, displayName: 'Nia Kim', active: true })).status).toBe(200);
  expect((await scim('GET', `/${id}`)).body).toMatchObject({ userName: email, displayName: 'Nia Kim', active: true });
  expect((await scim('PUT', `/${id}`, { userName: 'other@example.com' })).status).toBe(400);
  expect((await scim('POST', '', { userName: 'later@example.com', active: false })).body.active).toBe(false);
  expect(await scim('POST', '', { userName: 'Later@example.com' })).toMatchObject({ status: 409, body: { scimType: 'uniqueness' } });
});

it('a deactivated account cannot be used in any way, and has everything again when it is reactivated', async () => {
  const kim = await provision('Kim');
  const own = await makeList(kim);
  const shared = await makeList(ada);
  const { group } = await ask(ada, 'POST', `${home}/groups`, { name: 'Team' });
  await ask(ada, 'POST', `${home}/groups/${group.id}/users`, { userId: kim.id });
  await ask(ada, 'POST', `${shared.path}/accesses`, { uuid: uuid(), groupUUID: group.uuid, roleId: 'listUser' });
  const { api_key: apiKey } = await ask(kim, 'PUT', 'users/me/apikey');
  const byKey = async () =>
    (await request(service.url, 'GET', `/api/v1/${shared.path}`, undefined, { 'tavrin-api-key': apiKey })).body.error?.code;
  await ask(kim, 'POST', `${own.path}/accesses`, { userUUID: (await ask(ada, 'GET', 'users/me')).uuid, roleId: 'listUser' });
  await ask(kim, 'POST', 'webhooks', { provider: 'own', listId: own.id, triggerType: 1, url: 'https://example.com/hook' });
  const hasHookEnded = async () => (await ask(ada, 'GET', `webhooks/list/${own.id}`))[0].hasEnded ?? false;
  const peopleOf = async () => (await ask(ada, 'GET', `${shared.path}/users`)).map(({ id }: any) => id);
  expect([await codeOf(kim, 'GET', shared.path), await byKey(), (await peopleOf()).includes(kim.id)]).toEqual([undefined, undefined, true]);

  expect((await scim('PUT', `/${kim.uuid}`, { active: false })).body.active).toBe(false);
  expect((await logIn(kim.email)).error.code).toBe('ACCOUNT_DEACTIVATED');
  expect(await codeOf(kim, 'GET', shared.path)).toBe('UNAUTHENTICATED');
  expect(await byKey()).toBe('A6');
  expect(await peopleOf()).not.toContain(kim.id);
  expect(await hasHookEnded()).toBe(true);

  expect((await scim('PUT', `/${kim.uuid}`, { active: true })).body.active).toBe(true);
  const { token } = await logIn(kim.email);
  for (const { path } of [own, shared]) {
    expect((await request(service.url, 'GET', `/api/v1/${path}`, undefined, { authorization: `Bearer ${token}` })).status).toBe(200);
  }
  expect([await byKey(), await hasHookEnded()]).toEqual([undefined, false]);

  const [owner] = (await scim('GET')).body.Resources;
  expect((await scim('PUT', `/${owner.id}`, { active: false })).body.error.code).toBe('E3');
});

it('while provisioning is off, a deactivated account is activated by removing and adding its user', async () => {
  const lou = await provision('Lou');
  const addAgain = async () => {
    await ask(ada, 'DELETE', `${home}/members/${lou.id}`);
    await ask(ada, 'POST', `${home}/accesses`, { userId: lou.id, roleId: 'organizationUser' });
    return (await logIn(lou.email)).error?.code;
  };
  await scim('PUT', `/${lou.uuid}`, { active: false });
  expect(await addAgain()).toBe('ACCOUNT_DEACTIVATED');
  await ask(ada, 'PUT', `${home}/scim`, { scimIsEnabled: false });
  expect(await addAgain()).toBeUndefined();
  await ask(ada, 'PUT', `${home}/scim`, { scimIsEnabled: true });
});

it('workspaces and closed lists stay for the deactivated members of their group when the owner deletes the account', async () => {
  const [sam, tom] = [await provision('Sam'), await provision('Tom')];
  const { group } = await ask(ada, 'POST', `${home}/groups`, { name: 'Crew' });
  await ask(ada, 'POST', `${home}/groups/${group.id}/users`, { userId: tom.id });
  const list = await makeList(sam);
  const closed = await makeList(sam);
  await ask(sam, 'PUT', `${closed.path}/visibility`, { visibility: 0 });
  const share = (place: string, roleId: string) => ask(sam, 'POST', `${place}/accesses`, { uuid: uuid(), groupUUID: group.uuid, roleId });
  await share(`workspaces/${list.workspaceId}`, 'workspaceUser');
  await share(closed.path, 'listUser');
  await scim('PUT', `/${tom.uuid}`, { active: false });
  expect(await codeOf(sam, 'DELETE', 'users/me', { password })).toBeUndefined();
  await scim('PUT', `/${tom.uuid}`, { active: true });
  const { token } = await logIn(tom.email);
  const headers = { authorization: `Bearer ${token}` };
  for (const { path } of [list, closed]) {
    expect((await request(service.url, 'GET', `/api/v1/${path}`, undefined, headers)).status).toBe(200);
  }
});
