import { createHash } from 'node:crypto';
import { expect, it } from 'vitest';
import { request } from '../tests/fixtures/service';
import { ask, codeOf, startWith } from './testing';

it('lets a program act for a user who has agreed, until he takes it back', async () => {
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
  expect((await start({ ...question, redirect_uri: 'https://evil.example.com' })).status).toBe(400);
  const { code_challenge: _, ...unproven } = question;
  expect((await start(unproven)).status).toBe(400);
  const requestKey = (await start(question)).headers.get('location')!.split('requestKey=')[1];
  expect(await ask(eve, 'GET', `oauth/requestData/${requestKey}`)).toMatchObject({
    client: { id, name: 'Clock' },
    hasExistingToken: false,
  });

  const answer = new URL((await ask(eve, 'POST', 'oauth/authorize', { requestKey })).redirectUri);
  expect([answer.searchParams.get('from'), answer.searchParams.get('state')]).toEqual(['tavrin', 'abc']);
  expect(await codeOf(eve, 'POST', 'oauth/authorize', { requestKey })).toBe('OAUTH1');

  const exchange = async (values: Record<string, string>) => {
    const body = new URLSearchParams({ client_id, ...values });
    return (await fetch(`${service.url}/api/v1/oauth/token`, { method: 'POST', body })).json();
  };
  const code = { grant_type: 'authorization_code', code: answer.searchParams.get('code')!, redirect_uri: redirectUri };
  expect((await exchange({ ...code, code_verifier: 'guessed' })).error.code).toBe('C1');
  const first = await exchange({ ...code, code_verifier: verifier });
  expect((await exchange({ ...code, code_verifier: verifier })).error.code).toBe('C1');
  const second = await exchange({ grant_type: 'refresh_token', refresh_token: first.refresh_token });
  expect((await exchange({ grant_type: 'refresh_token', refresh_token: first.refresh_token })).error.code).toBe('C1');

  const actsFor = async () =>
    (await request(service.url, 'GET', '/api/v1/users/me', undefined, { authorization: `Bearer ${second.access_token}` })).body.id;
  expect(await actsFor()).toBe(eve.id);
  expect(await ask(eve, 'GET', 'users/me/oauth/clients-with-access')).toMatchObject([{ id, name: 'Clock' }]);
  await ask(eve, 'DELETE', `users/me/oauth/client-access/${id}`);
  expect(await actsFor()).toBeUndefined();
  expect((await exchange({ grant_type: 'refresh_token', refresh_token: second.refresh_token })).error.code).toBe('C1');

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
  const codes = ['', clientSecret].map(async (client_secret) => (await exchange({ ...code, client_secret })).error.code);
  expect(await Promise.all(codes)).toEqual(['A5', 'C1']);
  await service.close();
});
