import { afterAll, beforeAll, expect, it } from 'vitest';
import { TavrinErrorCodes } from '../../src/shared/errorCodes';
import { password, request, signUp, type TestService, type TestUser } from '../../tests/fixtures/service';
import { ask, codeOf, startWith } from '../testing';
import { sampleCertificate } from './sampleCertificate';

let service: TestService;
let ada: TestUser;
let bob: TestUser;
let home: string;
beforeAll(async () => {
  [service, ada, bob] = await startWith('Ada', 'Bob');
  home = `organizations/${(await ask(ada, 'GET', 'users/me')).organizationId}`;
});
afterAll(() => service.close());

it('the stand-in for the identity provider signs in only users of the organization', async () => {
  const [{ username }, stranger] = [await ask(ada, 'GET', 'users/me'), await ask(bob, 'GET', 'users/me')];
  const submit = async (emailOrUsername: string, typed: string) => {
    const body = new URLSearchParams({ emailOrUsername, password: typed });
    const response = await fetch(`${service.url}/api/v1/auth/saml/${home}/acs`, { method: 'POST', body, redirect: 'manual' });
    return response.headers.get('location');
  };
  expect(await submit(username, password)).toBeNull();
  const config = { samlIsEnabled: true, samlLoginUrl: 'https://idp.example', samlEntityId: 'idp', samlCertificate: sampleCertificate };
  await ask(ada, 'PUT', `${home}/saml`, config);
  expect([await submit(username, 'wrong'), await submit(stranger.username, password)]).toEqual([null, null]);
  expect(await submit(username, password)).toMatch(/^\/login\?token=./);
});

it('can be changed, but not turned off, while it is the only way to sign in', async () => {
  const cara = await signUp(service, 'Cara');
  const own = `organizations/${(await ask(cara, 'GET', 'users/me')).organizationId}`;
  const config = { samlIsEnabled: true, samlLoginUrl: 'https://idp.example', samlEntityId: 'idp', samlCertificate: sampleCertificate };
  await ask(cara, 'PUT', `${own}/saml`, config);
  await ask(cara, 'PUT', `${own}/permissions`, { canUsersLoginWithPassword: false });
  expect(await codeOf(cara, 'PUT', `${own}/saml`, { samlIsEnabled: false })).toBe('NO_SIGN_IN_LEFT');
  expect(await ask(cara, 'PUT', `${own}/saml`, { ...config, samlEntityId: 'new' })).toMatchObject({ samlEntityId: 'new' });
  await ask(cara, 'PUT', `${own}/permissions`, { canUsersLoginWithPassword: true });
  expect(await ask(cara, 'PUT', `${own}/saml`, { samlIsEnabled: false })).toMatchObject({ samlIsEnabled: false });
});

it('lists, creates and deactivates users through SCIM, only with the secret and while it is enabled', async () => {
  const { scimSecret } = await ask(ada, 'PUT', `${home}/scim`, { scimIsEnabled: true });
  const scim = async (method: string, path = '', body?: object, secret = scimSecret) => {
    const headers = { authorization: `Bearer ${secret}`, 'content-type': 'application/scim+json' };
    const response = await fetch(`${service.url}/api/scim/v2/${home}/Users${path}`, { method, headers, body: JSON.stringify(body) });
    return { status: response.status, body: await response.json() };
  };
  const { body: created } = await scim('POST', '', { userName: 'kim@example.com', displayName: 'Kim' });
  expect(created).toMatchObject({ userName: 'kim@example.com', active: true });
  await scim('PUT', `/${created.id}`, { active: false });
  expect((await scim('GET')).body.Resources).toMatchObject([{ active: true }, { displayName: 'Kim', active: false }]);
  expect((await scim('PUT', `/${bob.id}`, { active: false })).status).toBe(404);
  for (const secret of ['wrong', '', ada.token]) expect((await scim('GET', '', undefined, secret)).status).toBe(401);
  await ask(ada, 'PUT', `${home}/scim`, { scimIsEnabled: false });
  expect((await scim('GET')).status).toBe(401);
});

it('rejects a provider that the organization has disabled', async () => {
  const signIn = () => fetch(`${service.url}/api/v1/auth/google`, { method: 'POST', redirect: 'manual' });
  const token = new URL((await signIn()).headers.get('location')!).searchParams.get('token');
  const headers = { authorization: `Bearer ${token}` };
  const { body: me } = await request(service.url, 'GET', '/api/v1/users/me', undefined, headers);
  await request(service.url, 'PUT', `/api/v1/organizations/${me.organizationId}/permissions`, { canUsersLoginWithGoogle: false }, headers);
  expect((await (await signIn()).json()).error.code).toBe(TavrinErrorCodes.FORBIDDEN_BY_ORGANIZATION.code);
});
