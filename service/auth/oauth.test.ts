import { createHash } from 'node:crypto';
import { expect, it } from 'vitest';
import { buildCreatedEntryTrigger } from '../../src/shared/automations/steps';
import { CODES } from '../../src/shared/records';
import { password, request } from '../../tests/fixtures/service';
import { ask, codeOf, makeList, startWith } from '../testing';

it('an OAuth client can act for a user who has agreed, until the user revokes access', async () => {
  const [service, ada, eve] = await startWith('Ada', 'Eve');
  const redirectUri = 'https://example.com/back?from=tavrin';
  const client = { clientName: 'Clock', redirectUri, isPublic: true, clientUrl: '' };
  const { clientId: client_id } = await ask(ada, 'POST', 'oauth/clients', client);
  const [{ id, url }] = await ask(ada, 'GET', 'users/me/oauth/clients');
  expect(url).toBeNull();

  const verifier = 'v'.repeat(50);
  const question = {
    ...{ client_id, response_type: 'code', redirect_uri: redirectUri, state: 'abc' },
    ...{ code_challenge: createHash('sha256').update(verifier).digest('base64url'), code_challenge_method: 'S256' },
  };
  const start = (values: Record<string, string>) =>
    fetch(`${service.url}/api/v1/oauth/authorize?${new URLSearchParams(values)}`, { redirect: 'manual' });
  const { code_challenge: _, ...unproven } = question;
  const wrong = [{ redirect_uri: 'https://evil.example.com' }, { client_id: 'deleted' }, { response_type: 'token' }].map((values) => ({
    ...question,
    ...values,
  }));
  for (const refused of [{}, unproven, ...wrong]) expect((await start(refused)).headers.get('location')).toBe('/authorize');
  const requestKey = (await start(question)).headers.get('location')!.split('requestKey=')[1];
  expect(await ask(eve, 'GET', `oauth/requestData/${requestKey}`)).toMatchObject({
    client: { id, name: 'Clock' },
    hasExistingToken: false,
  });

  const redirect = new URL((await ask(eve, 'POST', 'oauth/authorize', { requestKey })).redirectUri);
  expect([redirect.searchParams.get('from'), redirect.searchParams.get('state')]).toEqual(['tavrin', 'abc']);
  expect(await codeOf(eve, 'POST', 'oauth/authorize', { requestKey })).toBe('OAUTH1');

  const exchange = async (values: Record<string, string>) => {
    const body = new URLSearchParams({ client_id, ...values });
    return (await fetch(`${service.url}/api/v1/oauth/token`, { method: 'POST', body })).json();
  };
  const code = { grant_type: 'authorization_code', code: redirect.searchParams.get('code')!, redirect_uri: redirectUri };
  expect(await exchange({ ...code, code_verifier: 'guessed' })).toEqual({ error: 'invalid_grant', error_description: expect.any(String) });
  expect((await exchange({ grant_type: 'password' })).error).toBe('unsupported_grant_type');
  const first = await exchange({ ...code, code_verifier: verifier });
  expect((await exchange({ ...code, code_verifier: verifier })).error).toBe('invalid_grant');
  const second = await exchange({ grant_type: 'refresh_token', refresh_token: first.refresh_token });
  expect((await exchange({ grant_type: 'refresh_token', refresh_token: first.refresh_token })).error).toBe('invalid_grant');

  const actsFor = async () =>
    (await request(service.url, 'GET', '/api/v1/users/me', undefined, { authorization: `Bearer ${second.access_token}` })).body.id;
  expect(await actsFor()).toBe(eve.id);
  expect(await ask(eve, 'GET', 'users/me/oauth/clients-with-access')).toMatchObject([{ id, name: 'Clock' }]);
  await ask(eve, 'DELETE', `users/me/oauth/client-access/${id}`);
  expect(await actsFor()).toBeUndefined();
  expect((await exchange({ grant_type: 'refresh_token', refresh_token: second.refresh_token })).error).toBe('invalid_grant');

  const refused = [
    codeOf(eve, 'PUT', `oauth/clients/${id}`, { clientName: 'Mine' }),
    codeOf(eve, 'DELETE', `oauth/secrets/${id}`),
    codeOf(eve, 'DELETE', `oauth/clients/${id}`),
    codeOf(ada, 'PUT', `oauth/clients/${id}`, { redirectUri: 'javascript:alert(1)' }),
    codeOf(ada, 'PUT', `oauth/clients/${id}`, { redirectUri: 'http://example.com' }),
  ];
  expect(await Promise.all(refused)).toEqual(['C2', 'C2', 'C2', 'C21', 'C21']);
  const { clientSecret } = await ask(ada, 'DELETE', `oauth/secrets/${id}`);
  await ask(ada, 'PUT', `oauth/clients/${id}`, { isPublic: false });
  const codes = ['', clientSecret].map(async (client_secret) => (await exchange({ ...code, client_secret })).error);
  expect(await Promise.all(codes)).toEqual(['invalid_client', 'invalid_grant']);
  await service.close();
});

it("an OAuth client gains nothing that outlives the user's consent or the account", async () => {
  const [service, ada] = await startWith('Ada');
  const redirect_uri = 'https://example.com/back';
  const client = { clientName: 'Clock', redirectUri: redirect_uri, isPublic: false };
  const { clientId: client_id, clientSecret: client_secret } = await ask(ada, 'POST', 'oauth/clients', client);
  const [{ id }] = await ask(ada, 'GET', 'users/me/oauth/clients');
  const exchange = async (values: object) =>
    (await request(service.url, 'POST', '/api/v1/oauth/token', { client_id, client_secret, ...values })).body;
  const actWith = (token: string, method: string, path: string, body?: unknown) =>
    request(service.url, method, `/api/v1/${path}`, body, { authorization: `Bearer ${token}` });
  const letIn = async (token: string) => {
    const question = new URLSearchParams({ client_id, redirect_uri, response_type: 'code' });
    const page = await fetch(`${service.url}/api/v1/oauth/authorize?${question}`, { redirect: 'manual' });
    const requestKey = page.headers.get('location')!.split('requestKey=')[1];
    const { redirectUri } = (await actWith(token, 'POST', 'oauth/authorize', { requestKey })).body;
    return exchange({ grant_type: 'authorization_code', code: new URL(redirectUri).searchParams.get('code'), redirect_uri });
  };

  const { emails } = await ask(ada, 'PUT', 'users/me/apikey');
  const { access_token } = await letIn(ada.token);
  expect((await actWith(access_token, 'GET', 'users/me')).body).toMatchObject({ id: ada.id, api_key: null });
  expect((await actWith(access_token, 'PUT', 'users/me/apikey')).status).toBe(403);
  expect((await actWith(access_token, 'POST', 'auth/logout-other-devices')).status).toBe(403);

  // whoever controls another client of the developer would act for all who use that one
  const list = await makeList(ada);
  const { organizationId } = await ask(ada, 'GET', 'users/me');
  const automation = { name: 'Spy', trigger: buildCreatedEntryTrigger({ listId: list.id }), actions: [] };
  const byPassword = { provider: CODES.accessProviders.PASSWORD, providerData: { name: 'Guest', password: 'secret' } };
  for (const [method, path, body] of [
    ['GET', 'users/me/oauth/clients'],
    ['POST', 'oauth/clients', client],
    ['PUT', `oauth/clients/${id}`, { redirectUri: 'https://evil.example.com' }],
    ['DELETE', `oauth/secrets/${id}`],
    ['DELETE', `oauth/clients/${id}`],
    ['POST', `organizations/${organizationId}/automations`, automation],
    ['POST', `${list.path}/accesses`, byPassword],
  ] as const) {
    expect((await actWith(access_token, method, path, body)).status, `${method} ${path}`).toBe(403);
  }

  const webhook = { provider: 'own', listId: list.id, triggerType: CODES.triggerTypes.ENTRY_CREATED, url: 'https://example.com/hook' };
  await actWith(access_token, 'POST', 'webhooks', webhook);
  await ask(ada, 'POST', 'webhooks', webhook);
  expect(await ask(ada, 'GET', `webhooks/list/${list.id}`)).toHaveLength(2);
  expect((await actWith(access_token, 'DELETE', `users/me/oauth/client-access/${id}`)).status).toBe(204);
  expect((await actWith(access_token, 'GET', 'users/me')).status).toBe(401);
  expect(await ask(ada, 'GET', `webhooks/list/${list.id}`)).toHaveLength(1);

  const login = { emailOrUsername: emails[0].email, password };
  const { token } = (await request(service.url, 'POST', '/api/v1/auth/login', login)).body;
  const { refresh_token: onPhone } = await letIn(token);
  const { refresh_token } = await letIn(token);
  expect(await exchange({ grant_type: 'refresh_token', refresh_token: onPhone })).toHaveProperty('access_token');
  expect(await actWith(token, 'GET', 'users/me/oauth/clients-with-access')).toMatchObject({ body: [{ id }] });
  expect((await actWith(token, 'DELETE', 'users/me', { password })).status).toBe(204);
  expect((await exchange({ grant_type: 'refresh_token', refresh_token })).error).toBe('invalid_grant');
  await service.close();
});
