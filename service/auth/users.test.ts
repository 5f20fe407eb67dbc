import { afterAll, beforeAll, expect, it } from 'vitest';
import { meet, request, signUp, startService, type TestService, type TestUser } from '../../tests/fixtures/service';

let service: TestService;
let ada: TestUser;
let eve: TestUser;

beforeAll(async () => {
  service = await startService();
  [ada, eve] = await Promise.all([signUp(service, 'Ada', { isConfirmed: false }), signUp(service, 'Eve')]);
});
afterAll(() => service.close());

const me = async (user: TestUser) => (await user.request('GET', '/api/v1/users/me')).body;
const password = 'engine1843';

it('rejects values that are taken, unknown or not confirmed', async () => {
  const evesEmail = (await me(eve)).emails[0];
  const cases: [string, string, unknown, string][] = [
    ['PUT', 'users/me/changeProfile', { username: (await me(eve)).username }, 'C14'],
    ['PUT', 'users/me/changeProfile', { imageLink: 'javascript:alert(1)' }, 'C21'],
    ['PUT', 'users/me/changeTimezone', { timezone: 'Moon/Crater' }, 'C21'],
    ['POST', 'users/me/emails', { email: evesEmail.email, password }, 'C14'],
    ['POST', 'users/me/emails', { email: 'new@example.com', password: 'wrong' }, 'A9'],
    ['DELETE', `emails/${evesEmail.id}`, undefined, 'C2'],
    ['DELETE', `emails/${(await me(ada)).emails[0].id}`, undefined, 'E3'],
    ['PUT', `emails/${(await me(ada)).emails[0].id}/setToPrimary`, { password }, 'E3'],
    ['POST', 'users/me/app-instances', { appType: 'unknown' }, 'C21'],
    ['POST', `users/${eve.id}/invite`, { email: 'x@example.com', name: 'X' }, 'C2'],
    ['DELETE', 'users/me', { password: '' }, 'A9'],
  ];
  const before = [await me(ada), await me(eve)];
  for (const [method, path, body, code] of cases) {
    expect((await ada.request(method, `/api/v1/${path}`, body)).body.error?.code, `${method} ${path}`).toBe(code);
  }
  expect([await me(ada), await me(eve)]).toEqual(before);
});

it('makes a confirmed e-mail address the primary one, unless the organization forbids it', async () => {
  const { body } = await ada.request('POST', '/api/v1/users/me/emails', { email: 'Countess@Example.com', password });
  const added = body.emails[1];
  expect(added).toMatchObject({ email: 'countess@example.com', isPrimary: false, isVerified: false });
  const mails = (await request(service.url, 'GET', '/mails')).body as string;
  const [, timestamp, hash] = /\/emails\/verify\/\w+\/(\d+)\/([\w-]+)/.exec(mails)!;
  const path = `/api/v1/emails/${added.id}/verify`;
  expect((await ada.request('PUT', path, { timestamp: String(Number(timestamp) + 1), hash })).body.error.code).toBe('E2');
  expect((await ada.request('PUT', path, { timestamp, hash })).status).toBe(200);
  // users who only have the link can see nothing except the e-mail addresses
  expect(Object.keys((await request(service.url, 'PUT', path, { timestamp, hash })).body.user)).toEqual(['id', 'emails']);
  const makePrimary = async (canUsersChangeTheirEmails: boolean) => {
    await ada.request('PUT', `/api/v1/organizations/${body.organizationId}/permissions`, { canUsersChangeTheirEmails });
    return ada.request('PUT', `/api/v1/emails/${added.id}/setToPrimary`, { password });
  };
  expect((await makePrimary(false)).body.error?.code).toBe('FORBIDDEN_BY_ORGANIZATION');
  const primary = await makePrimary(true);
  expect(primary.body.user).toMatchObject({ email: 'countess@example.com', emails: [{ isPrimary: false }, { isPrimary: true }] });
});

it('shows a profile picture to signed-in users, and accepts only images', async () => {
  const upload = (bytes: string, type: string) => {
    const form = new FormData();
    form.append('file', new Blob([bytes], { type }), 'me.png');
    return fetch(`${service.url}/api/v1/users/me/image`, { method: 'POST', body: form, headers: { authorization: `Bearer ${ada.token}` } });
  };
  expect((await (await upload('<html>', 'image/png')).json()).error.code).toBe('FT1');
  const { imageLink } = await (await upload('<svg xmlns="http://www.w3.org/2000/svg" width="4" height="4"/>', 'image/svg+xml')).json();
  const load = (cookie: string) => fetch(service.url + imageLink, { headers: { cookie } });
  expect((await load(`access_token=${eve.token}`)).status).toBe(200);
  expect((await load('')).status).toBe(404);
});

it('accepts an API key until it is replaced', async () => {
  const renew = async () => (await ada.request('PUT', '/api/v1/users/me/apikey')).body.api_key as string;
  const statusWith = async (key: string) =>
    (await request(service.url, 'GET', '/api/v1/users/me', undefined, { 'tavrin-api-key': key })).status;
  const first = await renew();
  expect(first).toMatch(/^[a-z0-9]{8}-[a-z0-9]{32}$/i);
  expect(await statusWith(first)).toBe(200);
  const second = await renew();
  expect([await statusWith(first), await statusWith(second)]).toEqual([401, 200]);
  await ada.request('GET', '/api/v1/users/me/twofactor/setup');
  await ada.request('POST', '/api/v1/oauth/clients', { clientName: 'Clock', redirectUri: 'https://example.com', isPublic: true });
  const data = JSON.stringify((await ada.request('GET', '/api/v1/users/me/personal-data')).body);
  expect(data).toContain('countess@example.com');
  for (const secret of [second, ada.token, 'Hash', 'sealed']) expect(data).not.toContain(secret);
});

it('deletes an account with its sessions and e-mail addresses', async () => {
  const user = await signUp(service, 'Gone');
  const { emails, shortId } = await me(user);
  await meet(ada, user);
  expect((await user.request('DELETE', '/api/v1/users/me', { password })).status).toBe(204);
  expect((await user.request('GET', '/api/v1/users/me')).status).toBe(401);
  expect((await request(service.url, 'POST', '/api/v1/auth/login', { emailOrUsername: emails[0].email, password })).body.error.code).toBe(
    'A9',
  );
  expect((await ada.request('GET', `/api/v1/users/${shortId}/public`)).body).toMatchObject({ fullname: 'Deleted user', emailCount: 0 });
  expect((await ada.request('GET', `/api/v1/users/isEmailAvailable?query=${emails[0].email}`)).body).toBe(true);
});
