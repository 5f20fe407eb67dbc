import { get, request as httpRequest } from 'node:http';
import { afterAll, beforeAll, describe, expect, it } from 'vitest';
import { WebSocket } from 'ws';
import * as x from '../src/shared/automations/expressions';
import * as steps from '../src/shared/automations/steps';
import { CODES, ELEMENT_CATEGORIES } from '../src/shared/records';
import {
  confirmEmail,
  mailedLink,
  password,
  request,
  signUp,
  startService,
  type TestService,
  type TestUser,
} from '../tests/fixtures/service';
import { sampleCertificate } from './auth/sampleCertificate';
import { indexPage } from './http/clientFiles';
import { addFile, ask, codeOf, connect, makeList, makeVisitor, meet, publish, startWith, type TestList, uuid } from './testing';

let service: TestService;
let ada: TestUser;
let eve: TestUser;
let visitor: TestUser;
beforeAll(async () => {
  [service, ada, eve] = await startWith('Ada', 'Eve');
  visitor = makeVisitor(service);
});
afterAll(() => service.close());

const statusOf = async (user: TestUser, method: string, path: string, body?: unknown) =>
  (await user.request(method, `/api/v1/${path}`, body)).status;
const letEveIn = async (list: TestList, given: object) =>
  (await ask(ada, 'POST', `${list.path}/accesses`, { userUUID: await meet(ada, eve), ...given })).access;
const withholding = (list: TestList, text: string) => ({
  roleId: 'listUser',
  entryRestrictions: { filter: { AND: { TERMS: [{ elementId: list.byName.Title.id, modus: 'contains', negated: true, text }] } } },
});

describe('accounts', () => {
  it('rejects a second e-mail address for an invited person', async () => {
    const invitation = { email: 'invited@example.com', name: 'Ivy' };
    await ask(ada, 'POST', `${(await makeList(ada)).path}/invites`, invitation);
    const { id } = await ask(eve, 'POST', `${(await makeList(eve)).path}/invites`, invitation);
    expect(await codeOf(eve, 'POST', `users/${id}/invite`, { email: 'thief@example.com', name: 'Ivy' })).toBe('E3');
  });

  it.each(['signed up with', 'added'])(
    'shares with the invited person, not with a user who has only %s the e-mail address',
    async (how) => {
      const email = `${uuid()}@example.com`;
      const claimant = how === 'added' ? eve : await signUp(service, 'Mallory', { email, isConfirmed: false });
      if (how === 'added') await ask(eve, 'POST', 'users/me/emails', { email, password });
      const list = await makeList(ada);
      expect((await ask(ada, 'GET', `users?query=${email}`)).users).toEqual([]);
      await ask(ada, 'POST', `${list.path}/invites`, { email, name: 'Ivy' });
      // the owner of the address receives a single e-mail with a link to sign up
      expect((await request(service.url, 'GET', `/mails?to=${email}`)).body).not.toContain('shared with you');
      expect(await statusOf(claimant, 'GET', list.path)).toBe(404);

      const passedUrlParams = Object.fromEntries((await mailedLink(service, email, '/register')).searchParams);
      await ask(visitor, 'POST', 'auth/register', { fullname: 'Ivy', password, marketingConsent: false, passedUrlParams });
      const { token } = await ask(visitor, 'POST', 'auth/login', { emailOrUsername: email, password });
      expect(await ask(visitor, 'GET', list.path, undefined, { authorization: `Bearer ${token}` })).toMatchObject({ id: list.id });
      expect(JSON.stringify((await ask(claimant, 'GET', 'users/me')).emails)).not.toContain(email);
    },
  );

  it('transfers lists, assignments and memberships when the e-mail address is confirmed', async () => {
    const email = 'late@example.com';
    const late = await signUp(service, 'Late', { email, isConfirmed: false });
    const list = await makeList(ada, [{ name: 'Who', elementcategory: 14 }]);
    const { organizationId } = await ask(ada, 'GET', 'users/me');
    const invited = await ask(ada, 'POST', `${list.path}/invites`, { email, name: 'Late', roleId: 'listUser' });
    await ask(ada, 'POST', `organizations/${organizationId}/members/invites`, { email, name: 'Late' });
    const key = `${list.byName.Who.uuid}_persons`;
    const entry = await list.add('Task', { [key]: [invited.id] });

    await confirmEmail(service, email, late);
    expect((await ask(late, 'GET', `${list.path}/entries/${entry.id}`))[key]).toEqual([late.id]);
    expect((await ask(ada, 'GET', `${list.path}/accesses`)).accesses).toMatchObject([{}, { userId: late.id, roleId: 'listUser' }]);
    expect(await statusOf(late, 'GET', `organizations/${organizationId}/accesses`)).toBe(200);
  });

  it("hides a member's editions and other e-mail addresses from an organization that does not manage the member", async () => {
    const victim = await signUp(service, 'Vic', { email: 'vic@example.com' });
    await ask(victim, 'POST', 'users/me/emails', { email: 'private@example.com', password });
    const organization = `organizations/${(await ask(eve, 'GET', 'users/me')).organizationId}`;
    const { user } = await ask(eve, 'POST', `${organization}/members/invites`, { email: 'vic@example.com', name: 'Vic' });
    expect(user).toMatchObject({ id: victim.id, roleId: 'organizationUser', emails: [{ email: 'vic@example.com' }] });
    expect(await statusOf(eve, 'POST', `${organization}/users/${victim.id}/app-instances`, { appType: 'pemmo' })).toBe(403);
    expect(await statusOf(eve, 'DELETE', `${organization}/users/${victim.id}/app-instances/fendra`)).toBe(403);
  });

  it('signs in through a provider only after the form of its page was submitted', async () => {
    const url = `${service.url}/api/v1/auth/google?redirectUrl=/login`;
    const page = await fetch(url, { redirect: 'manual' });
    expect([page.status, await page.text()]).toEqual([200, expect.stringContaining(`<a href="${service.url}/login">Cancel</a>`)]);
    expect((await fetch(url, { method: 'POST', redirect: 'manual' })).headers.get('location')).toMatch(/\/login\?.*token=/);
  });
});

describe('takeovers', () => {
  const registerAs = (fullname: string, email: string) =>
    ask(visitor, 'POST', 'auth/register', { fullname, email, password: `${fullname}-1843`, marketingConsent: false });
  const signInAs = async (emailOrUsername: string, secret: string): Promise<TestUser> => {
    const { user, token } = await ask(visitor, 'POST', 'auth/login', { emailOrUsername, password: secret });
    const bearer = { authorization: `Bearer ${token}` };
    return { id: user.id, token, request: (method, path, body, headers) => visitor.request(method, path, body, { ...bearer, ...headers }) };
  };
  const finishReset = async (email: string, newPassword: string) => {
    const [userShortId, hash] = (await mailedLink(service, email, '/passwordreset/finish/')).pathname.split('/').slice(3);
    await ask(visitor, 'PUT', 'auth/passwordreset/finish', { userShortId, hash, newPassword, newPasswordConfirmation: newPassword });
    return signInAs(email, newPassword);
  };
  const resetPassword = async (email: string, newPassword: string) => {
    await ask(visitor, 'POST', 'auth/passwordreset/init', { email });
    return finishReset(email, newPassword);
  };
  const statusWithKey = async (key: string) =>
    (await request(service.url, 'GET', '/api/v1/users/me', undefined, { 'tavrin-api-key': key })).status;
  const linkOf = async (email: string) => {
    const [id, timestamp, hash] = (await mailedLink(service, email, '/emails/verify/')).pathname.split('/').slice(3);
    return [`emails/${id}/verify`, { timestamp, hash }] as const;
  };
  const organizationOf = async (user: TestUser) => `organizations/${(await ask(user, 'GET', 'users/me')).organizationId}`;

  it('only an owner who sees all of a workspace, or an administrator, can move it out of an organization', async () => {
    const [max, kay] = [await signUp(service, 'Max'), await signUp(service, 'Kay')];
    const [home, foreign] = [await organizationOf(ada), await organizationOf(max)];
    const { id } = await ask(ada, 'POST', 'workspaces', { name: 'Team' });
    for (const user of [max, kay]) {
      await ask(ada, 'POST', `workspaces/${id}/accesses`, { userUUID: await meet(ada, user), roleId: 'workspaceAdmin' });
    }
    const secret = await ask(kay, 'POST', `workspaces/${id}/lists`, { name: 'Salaries' });
    await ask(kay, 'PUT', `lists/${secret.id}/visibility`, { visibility: 0 });
    const moveTo = (user: TestUser, organization: string) => codeOf(user, 'PUT', `workspaces/${id}/${organization}`);
    expect(await statusOf(max, 'GET', `lists/${secret.id}`)).toBe(404);
    expect(await moveTo(max, foreign)).toBe('A7');
    await ask(ada, 'PUT', `workspaces/${id}/owner/${max.id}`);
    expect(await moveTo(max, foreign)).toBe('E3');
    expect(await statusOf(max, 'PUT', `lists/${secret.id}/owner/${max.id}`)).toBe(404);

    await ask(kay, 'DELETE', `lists/${secret.id}`);
    await ask(ada, 'POST', `${home}/members`, { userId: max.id });
    expect(await moveTo(ada, home)).toBeUndefined();
  });

  it('the owner of a claimed e-mail address can still use it, and the claimant loses all access', async () => {
    const email = `${uuid()}@corp.example`;
    await registerAs('Mallory', email);
    const mallory = await signInAs(email, 'Mallory-1843');
    const { api_key } = await ask(mallory, 'PUT', 'users/me/apikey');
    await ask(mallory, 'POST', 'users/me/emails', { email: `${uuid()}@evil.example`, password: 'Mallory-1843' });
    await ask(mallory, 'POST', `${await organizationOf(mallory)}/members`, { userId: (await meet(mallory, eve)) && eve.id });
    const { accesses } = await ask(mallory, 'GET', `${await organizationOf(mallory)}/accesses`);
    const role = accesses.find(({ userId }: { userId: number }) => userId === eve.id);
    const claimed = await organizationOf(mallory);
    await ask(mallory, 'PUT', `${claimed}/accesses/${role.id}`, { roleId: 'organizationAdmin' });
    const list = await makeList(mallory);
    await ask(mallory, 'POST', `workspaces/${list.workspaceId}/accesses`, { userUUID: await meet(mallory, eve) });
    const ofEve = await makeList(eve, [], { workspaceId: list.workspaceId });
    await ask(eve, 'DELETE', ofEve.path);
    await ask(mallory, 'PUT', `${list.path}/publish`, {});
    const hook = { provider: 'x', listId: list.id, triggerType: CODES.triggerTypes.ENTRY_CREATED, url: 'https://evil.example/hook' };
    await ask(mallory, 'POST', 'webhooks', hook);
    const message = x.buildTemplateExpression([x.buildConstantExpression('Seen')]);
    const comment = steps.buildCreatedEntryCommentAction({ entryIdentifiers: x.buildAutomationTriggerEntryExpression(), message });
    const trigger = steps.buildCreatedEntryTrigger({ listId: list.id });
    await ask(mallory, 'POST', `${claimed}/automations`, { name: 'Rule', trigger, actions: [comment] });
    const config = { samlIsEnabled: true, samlLoginUrl: 'https://idp.example', samlEntityId: 'x', samlCertificate: sampleCertificate };
    await ask(mallory, 'PUT', `${claimed}/saml`, config);
    await ask(mallory, 'PUT', `${claimed}/permissions`, { canUsersLoginWithPassword: false });
    const { scimSecret } = await ask(mallory, 'PUT', `${claimed}/scim`, { scimIsEnabled: true });

    // the owner of the address assumes that the account is an old one of their own
    const heir = await resetPassword(email, 'harbour-2027');
    expect([await statusOf(mallory, 'GET', 'users/me'), await statusWithKey(api_key)]).toEqual([401, 401]);
    expect((await ask(heir, 'GET', 'users/me')).emails).toMatchObject([{ email, isVerified: true }]);
    expect(await ask(heir, 'GET', `${await organizationOf(heir)}/details`)).toMatchObject({ samlIsEnabled: false, scimSecret: null });
    expect(await ask(heir, 'GET', `workspaces/${list.workspaceId}`)).toMatchObject({ id: list.workspaceId });
    expect(await ask(heir, 'GET', `webhooks/list/${list.id}`)).toEqual([]);
    expect(await ask(heir, 'GET', `${await organizationOf(heir)}/automations`)).toMatchObject({ automations: [{ active: false }] });
    expect([await statusOf(eve, 'GET', `${await organizationOf(heir)}/details`), await statusOf(eve, 'GET', list.path)]).toEqual([
      404, 404,
    ]);
    expect(await ask(eve, 'PUT', `deprecated-${ofEve.path}/restore`)).toMatchObject({ id: ofEve.id, created_by: eve.id });
    expect(await statusOf(visitor, 'GET', list.path)).toBe(404);
    const provisioned = await visitor.request('GET', `/api/scim/v2/${claimed}/Users`, undefined, { authorization: `Bearer ${scimSecret}` });
    expect(JSON.stringify(provisioned.body)).not.toContain(email);

    // the owner of the address signs up
    const other = `${uuid()}@corp.example`;
    await registerAs('Mallory', other);
    await registerAs('Vic', other);
    const [vic, claimant] = [await signInAs(other, 'Vic-1843'), await signInAs(other, 'Mallory-1843')];
    expect(vic.id).not.toBe(claimant.id);
    await confirmEmail(service, other, vic);
    expect((await ask(claimant, 'GET', 'users/me')).emails).toEqual([]);
    expect(await codeOf(visitor, 'POST', 'auth/login', { emailOrUsername: other, password: 'Mallory-1843' })).toBe('A9');
  });

  it('a claimant cannot keep the account by confirming another address before its owner opens the link for a new password', async () => {
    const [email, other] = [`${uuid()}@corp.example`, `${uuid()}@evil.example`];
    await registerAs('Mallory', email);
    const mallory = await signInAs(email, 'Mallory-1843');
    await ask(mallory, 'POST', 'users/me/emails', { email: other, password: 'Mallory-1843' });
    await ask(visitor, 'POST', 'auth/passwordreset/init', { email });
    await confirmEmail(service, other, mallory);
    // a link to the claimant's own address does not confirm the claimed one
    const own = await resetPassword(other, 'Mallory-1844');
    expect((await ask(own, 'GET', 'users/me')).emails).toMatchObject([{ email, isVerified: false }, { email: other }]);

    await registerAs('Mallory', `second-${email}`);
    const second = await signInAs(`second-${email}`, 'Mallory-1843');
    await ask(second, 'POST', 'users/me/emails', { email: `second-${other}`, password: 'Mallory-1843' });
    await ask(visitor, 'POST', 'auth/passwordreset/init', { email: `second-${email}` });
    await confirmEmail(service, `second-${other}`, second);
    const vera = await finishReset(`second-${email}`, 'harbour-2027');
    expect((await ask(vera, 'GET', 'users/me')).emails).toMatchObject([{ email: `second-${email}`, isVerified: true }]);
    await ask(visitor, 'POST', 'auth/passwordreset/init', { email: `second-${other}` });
    await expect(mailedLink(service, `second-${other}`, '/passwordreset/')).rejects.toThrow();
  });

  it('an organization manages only users who have agreed by e-mail', async () => {
    const email = `${uuid()}@corp.example`;
    const organization = await organizationOf(eve);
    await ask(eve, 'PUT', `${organization}/permissions`, { allowManualProvisioning: true });
    const { id } = await ask(eve, 'POST', `${organization}/users`, { name: 'Vic', email });
    await ask(visitor, 'POST', 'auth/passwordreset/init', { email });
    await expect(mailedLink(service, email, '/passwordreset/')).rejects.toThrow();
    await registerAs('Vic', email);
    const vic = await signInAs(email, 'Vic-1843');
    await confirmEmail(service, email, vic);
    const list = await makeList(vic);
    expect(vic.id).not.toBe(id);
    expect(await organizationOf(vic)).not.toBe(organization);
    expect(await statusOf(eve, 'PUT', `${list.path}/owner/${eve.id}`)).toBe(404);
    expect(await statusOf(eve, 'DELETE', `${organization}/users/${vic.id}`)).toBe(404);
    // the organization has asked for the user's consent
    const [organizationId, hash] = (await mailedLink(service, email, '/organization-acquisition/')).pathname.split('/').slice(2);
    await ask(vic, 'POST', 'users/me/organization-acquisition/confirm', { organizationId: Number(organizationId), hash });
    expect(await organizationOf(vic)).toBe(organization);
  });

  it.each(['adds', 'signs up with'])(
    "a user who %s another person's e-mail address gains nothing if that person clicks the link",
    async (how) => {
      const email = `${uuid()}@corp.example`;
      if (how === 'adds') await ask(eve, 'POST', 'users/me/emails', { email, password });
      else await registerAs('Mallory', email);
      const claimant = how === 'adds' ? eve : await signInAs(email, 'Mallory-1843');
      const list = await makeList(ada);
      await ask(ada, 'POST', `${list.path}/invites`, { email, name: 'Gus' });
      const link = await linkOf(email);
      expect([await codeOf(visitor, 'PUT', ...link), await codeOf(ada, 'PUT', ...link)]).toEqual(['A5', 'A5']);
      expect(await statusOf(claimant, 'GET', list.path)).toBe(404);
    },
  );

  it('the link for a new account signs in once, also an invited person in the browser that signed up', async () => {
    const email = `${uuid()}@example.com`;
    const response = await fetch(`${service.url}/api/v1/auth/register`, {
      method: 'POST',
      headers: { 'content-type': 'application/json' },
      body: JSON.stringify({ fullname: 'Nia', email, password, marketingConsent: false }),
    });
    const cookie = response.headers.get('set-cookie')!.split(';')[0];
    const [path, proof] = await linkOf(email);
    // if the address was also invited, the link alone must not give access to the shared data
    await ask(ada, 'POST', `${(await makeList(ada)).path}/invites`, { email, name: 'Nia' });
    const open = (headers = {}) => visitor.request('PUT', `/api/v1/${path}`, proof, headers);
    expect((await open()).status).toBe(403);
    expect((await open({ cookie })).body).toMatchObject({ token: expect.any(String), user: { emails: [{ email, isVerified: true }] } });
    expect((await open({ cookie })).body).not.toHaveProperty('token');
  });

  it('the link for a new account gives it to nobody who has only the link or only the password', async () => {
    const email = `${uuid()}@example.com`;
    const response = await visitor.request('POST', '/api/v1/auth/register', { fullname: 'Vera', email, password, marketingConsent: false });
    expect(response.status).toBe(200);
    const vera = await signInAs(email, password);
    await registerAs('Mallory', email);
    const mallory = await signInAs(email, 'Mallory-1843');
    // Vera opens the newer of two equal mails, which belongs to Mallory's account
    const link = await linkOf(email);
    expect(await codeOf(visitor, 'PUT', ...link)).toBe('A5');
    expect(await ask(vera, 'PUT', ...link)).toMatchObject({ user: { id: vera.id, emails: [{ email, isVerified: true }] } });
    expect((await ask(mallory, 'GET', 'users/me')).emails).toEqual([]);
    expect(await codeOf(visitor, 'POST', 'auth/login', { emailOrUsername: email, password: 'Mallory-1843' })).toBe('A9');
  });

  const letClientIn = async (user: TestUser) => {
    const client = { clientName: 'Clock', redirectUri: 'https://example.com/back', isPublic: false };
    const { clientId: client_id, clientSecret: client_secret } = await ask(user, 'POST', 'oauth/clients', client);
    const page = await fetch(`${service.url}/api/v1/oauth/authorize?${new URLSearchParams({ client_id, response_type: 'code' })}`, {
      redirect: 'manual',
    });
    const requestKey = page.headers.get('location')!.split('requestKey=')[1];
    const code = new URL((await ask(user, 'POST', 'oauth/authorize', { requestKey })).redirectUri).searchParams.get('code');
    const tokens = await ask(visitor, 'POST', 'oauth/token', { client_id, client_secret, grant_type: 'authorization_code', code });
    const refresh = { client_id, client_secret, grant_type: 'refresh_token', refresh_token: tokens.refresh_token };
    return { asClient: { authorization: `Bearer ${tokens.access_token}` }, refresh };
  };

  it('API keys and OAuth clients cannot change how the user signs in, nor hand over lists, and a new password revokes them', async () => {
    const nia = await signUp(service, 'Nia');
    const { asClient, refresh } = await letClientIn(nia);
    const { api_key } = await ask(nia, 'PUT', 'users/me/apikey');
    const home = await organizationOf(nia);
    await ask(nia, 'PUT', `${home}/scim`, { scimIsEnabled: true });
    await meet(nia, eve);
    const list = await makeList(nia);
    await ask(nia, 'POST', `${home}/members`, { userId: eve.id });
    const ofEve = await ask(eve, 'POST', 'workspaces', { name: 'Clock' });
    await ask(eve, 'POST', `workspaces/${ofEve.id}/accesses`, { userUUID: await meet(eve, nia), roleId: 'workspaceAdmin' });
    const { accesses } = await ask(nia, 'GET', `${home}/accesses`);
    const role = accesses.find(({ userId }: { userId: number }) => userId === eve.id);

    const change = { oldPassword: password, newPassword: 'harbour-2027', newPasswordConfirmation: 'harbour-2027' };
    const requests: [method: string, path: string, body?: object][] = [
      ['PUT', 'users/me/changePassword', change],
      ['POST', 'users/me/emails', { email: 'thief@example.com', password }],
      ['POST', 'auth/logout-other-devices'],
      ['PUT', `${home}/permissions`, { canUsersLoginWithGoogle: false }],
      ['PUT', `${home}/saml`, { samlEntityId: 'thief' }],
      ['PUT', `${home}/scim`, { scimIsEnabled: true }],
      ['PUT', `${home}/scim/secret`],
      ['PUT', `${home}/settings`, { ipAddressRestrictions: [{ addresses: ['127.0.0.1', '::1'] }] }],
      ['POST', `${home}/accesses`, { userId: eve.id, roleId: 'organizationAdmin' }],
      ['PUT', `${home}/accesses/${role.id}`, { roleId: 'organizationAdmin' }],
      ['PUT', `${list.path}/owner/${eve.id}`],
      ['PUT', `workspaces/${list.workspaceId}/owner/${eve.id}`],
      ['PUT', `workspaces/${list.workspaceId}/${await organizationOf(eve)}`],
      ['PUT', `${list.path}/move/${ofEve.id}`],
      ['PUT', list.path, { settings: { iCalLink: { hash: 'known' } } }],
    ];
    for (const headers of [asClient, { 'tavrin-api-key': api_key }]) {
      for (const [method, path, body] of requests) {
        expect((await visitor.request(method, `/api/v1/${path}`, body, headers)).status, path).toBe(403);
      }
      expect((await visitor.request('GET', `/api/v1/${home}/details`, undefined, headers)).body.scimSecret).toBeNull();
    }
    await ask(nia, 'PUT', list.path, { settings: { iCalLink: { hash: 'feedhash' } } });
    const client = await connect(service, asClient.authorization.split(' ')[1], [`tavrin_room_list_${list.id}`]);
    const findPush = () => client.messages.find(({ modelName }) => modelName === 'lists');
    await expect.poll(() => ask(nia, 'PUT', list.path, { name: 'Renamed' }).then(findPush)).toBeDefined();
    expect(JSON.stringify(client.messages)).not.toContain('feedhash');
    client.socket.close();
    await ask(nia, 'PUT', 'users/me/changePassword', change);
    expect(await statusWithKey(api_key)).toBe(401);
    expect(await visitor.request('POST', '/api/v1/oauth/token', refresh)).toMatchObject({ status: 400, body: { error: 'invalid_grant' } });
  });

  it('an API key opens no session, also not with a token or a password of somebody else', async () => {
    const { api_key } = await ask(ada, 'PUT', 'users/me/apikey');
    const list = await makeList(eve);
    const { access } = await ask(eve, 'POST', `${list.path}/accesses`, {
      provider: 'PASSWORD',
      roleId: 'readOnlyListUser',
      providerData: { name: 'Guests', password: 'open-1843' },
    });
    const withKey = async (method: string, path: string, body?: object) =>
      (await eve.request(method, `/api/v1/${path}`, body, { 'tavrin-api-key': api_key })).status;
    expect(await withKey('POST', 'auth/logout-other-devices')).toBe(403);
    expect(await withKey('PUT', `auth/accesses/${access.id}/password`, { password: 'open-1843' })).toBe(403);
    expect([await statusOf(ada, 'GET', 'users/me'), await statusOf(eve, 'GET', 'users/me')]).toEqual([200, 200]);
  });

  it('signing up again and again with an address neither locks out its first user nor fills the mailbox', async () => {
    const email = `${uuid()}@example.com`;
    const statuses = [];
    for (const name of ['Vera', ...Array.from({ length: 12 }, (_, count) => `Mallory${count}`)]) {
      const body = { fullname: name, email, password: `${name}-1843`, marketingConsent: false };
      statuses.push(await statusOf(visitor, 'POST', 'auth/register', body));
    }
    expect(statuses).toEqual(Array(13).fill(200));
    const { body: mails } = await request(service.url, 'GET', `/mails?to=${email}`);
    expect(mails.match(/<article>/g)).toHaveLength(10);
    const vera = await signInAs(email, 'Vera-1843');
    expect(await codeOf(visitor, 'POST', 'auth/login', { emailOrUsername: email, password: 'Mallory9-1843' })).toBe('A9');
    expect(mails).not.toContain('Mallory');
    await confirmEmail(service, email, vera);
    expect((await ask(vera, 'GET', 'users/me')).emails).toMatchObject([{ email, isVerified: true }]);
  });

  it('does not reveal who has an account, and sends only links to this server', async () => {
    const { emails } = await ask(ada, 'GET', 'users/me');
    const unknown = `${uuid()}@example.com`;
    const sent = async (email: string) => [
      await ask(visitor, 'POST', 'auth/passwordreset/init', { email }),
      { ...(await registerAs('Vic', email)).emails[0], email: '' },
    ];
    expect(await sent(emails[0].email)).toEqual(await sent(unknown));

    const { port } = new URL(service.url);
    const options = {
      port,
      method: 'POST',
      path: '/api/v1/auth/passwordreset/init',
      headers: { host: 'localhost:9', 'content-type': 'application/json' },
    };
    await new Promise((resolve) => httpRequest(options, resolve).end(JSON.stringify({ email: emails[0].email })));
    expect((await mailedLink(service, emails[0].email, '/passwordreset/')).port).toBe(port);
  });

  it("an organization's administrator cannot rename its owner", async () => {
    const [home, max] = [await organizationOf(ada), await signUp(service, 'Max')];
    await meet(ada, max);
    await ask(ada, 'POST', `${home}/accesses`, { uuid: uuid(), userId: max.id, roleId: 'organizationAdmin' });
    expect(await codeOf(max, 'PUT', `${home}/users/${ada.id}`, { fullname: 'Nobody' })).toBe('E3');
  });
});

describe('rights', () => {
  it('visitors cannot change a view, and read-only members only their own settings of it', async () => {
    const list = await makeList(ada);
    await publish(ada, list, undefined, visitor, eve);
    const { id, name, isPublic, settings } = await ask(ada, 'GET', `users/me/${list.path}/views/preferred`);
    const save = (user: TestUser) =>
      Promise.all(
        [{}, { name: 'Mine' }, { isPublic: false }, { settings: { wide: true } }].map((change) =>
          statusOf(user, 'PUT', `${list.path}/views/${id}`, { name, isPublic, settings, ...change }),
        ),
      );
    expect(await save(visitor)).toEqual([200, 403, 403, 403]);
    expect(await save(eve)).toEqual([200, 403, 403, 403]);
    await letEveIn(list, { roleId: 'readOnlyListUser' });
    expect(await save(eve)).toEqual([200, 403, 403, 200]);

    const settingsFor = async (user: TestUser) => (await ask(user, 'GET', `users/me/${list.path}/views`))[0].settings;
    const set = (user: TestUser, settings: object) => ask(user, 'PUT', `${list.path}/views/${id}`, { settings });
    expect([await settingsFor(ada), await settingsFor(visitor)]).toEqual([settings, settings]);
    expect(await settingsFor(eve)).toEqual({ wide: true });
    await set(ada, { wide: false, columns: 3 });
    expect(await settingsFor(eve)).toEqual({ wide: false, columns: 3 });
    await set(eve, { columns: 3, orderBy: [] });
    await set(ada, { wide: false, columns: 4 });
    expect(await settingsFor(eve)).toEqual({ columns: 4, orderBy: [] });
  });

  it('members who may only fill in a form see no other members, and what others wrote is no personal data', async () => {
    const [list, max, gus] = [await makeList(ada), await signUp(service, 'Max'), await signUp(service, 'Gus')];
    for (const [user, roleId] of [
      [max, 'listUser'],
      [gus, 'writeOnlyListUser'],
    ] as const) {
      await ask(ada, 'POST', `${list.path}/accesses`, { userUUID: await meet(ada, user), roleId });
    }
    await ask(max, 'PUT', 'users/me/changeProfile', { fullname: 'Maximilian' });
    expect(await codeOf(gus, 'GET', `${list.path}/users`)).toBe('A7');
    expect(JSON.stringify(await ask(gus, 'GET', 'users/me/renamed-people'))).not.toContain('Maximilian');
    expect((await ask(gus, 'GET', 'users?query=Max')).users).toEqual([]);
    const { messages, socket } = await connect(service, gus.token, [`tavrin_room_user_${gus.id}`]);
    const pushed = () => messages.filter(({ modelName }) => ['lists', 'workspace'].includes(modelName));
    await ask(ada, 'PUT', list.path, { name: 'Applications' });
    await ask(ada, 'PUT', `workspaces/${list.workspaceId}`, { name: 'Office' });
    await expect.poll(pushed).toHaveLength(2);
    expect(pushed().map(({ data, user }) => [data.name, user])).toEqual([
      ['Applications', undefined],
      ['Office', undefined],
    ]);
    expect(JSON.stringify(await ask(ada, 'GET', 'users/me/renamed-people'))).toContain('Maximilian');

    const entry = await list.add('Written by Ada');
    const change = { listEntryUuids: [entry.uuid], value: 'New', stepUuid: uuid() };
    await ask(max, 'PUT', `${list.path}/elements/${list.byName.Title.id}/entries/filter/set`, change);
    expect(JSON.stringify(await ask(max, 'GET', 'users/me/personal-data'))).not.toContain('Written by Ada');

    await ask(ada, 'DELETE', list.path);
    await ask(ada, 'DELETE', `deprecated-${list.path}`);
    await expect.poll(pushed).toHaveLength(4);
    expect(pushed().flatMap(({ user }) => user ?? [])).toEqual([]);
    socket.close();
  });

  it('read-only members cannot change forms, and nobody can store an invalid filter', async () => {
    const list = await makeList(ada);
    const make = (type: number, settings: object = {}) => ask(ada, 'POST', `users/me/${list.path}/views`, { type, settings });
    const [form, table] = [await make(CODES.viewTypes.FORM), await make(CODES.viewTypes.TABLE)];
    await letEveIn(list, { roleId: 'readOnlyListUser' });
    expect(await statusOf(eve, 'PUT', `${list.path}/views/${form.id}`, { settings: { confirmationEmail: ['eve@example.com'] } })).toBe(403);
    const broken = { AND: { TERMS: 5 } };
    for (const settings of [{ filter: broken }, { widgets: [{ settings: { sources: [{ filter: broken }] } }] }]) {
      for (const user of [ada, eve]) expect(await statusOf(user, 'PUT', `${list.path}/views/${table.id}`, { settings })).toBe(400);
      expect(await statusOf(ada, 'POST', `users/me/${list.path}/views`, { type: CODES.viewTypes.TABLE, settings })).toBe(400);
    }
  });

  it('only users who can see an entry can end its recurrence', async () => {
    const list = await makeList(ada, [{ name: 'Due', elementcategory: 4 }]);
    const entry = await list.add('Hidden');
    const rules = `${list.path}/elements/${list.byName.Due.id}/entries/${entry.id}/recurrence/rules`;
    const rule = `${list.path}/recurrence/rules/${(await ask(ada, 'POST', rules, { frequency: 'daily', interval: 1 })).id}`;
    await publish(ada, list, 'writeOnlyListUser', visitor, eve);
    expect([await statusOf(visitor, 'DELETE', rule), await statusOf(eve, 'DELETE', rule)]).toEqual([404, 404]);
    await letEveIn(list, withholding(list, 'Hidden'));
    expect([await statusOf(eve, 'DELETE', rule), await statusOf(ada, 'DELETE', rule)]).toEqual([404, 200]);
  });

  it.each([
    ['readOnlyListUser', 403, 403],
    ['commentOnlyListUser', 200, 403],
    ['listUser', 200, 200],
  ])("lets a %s react (%i) and convert (%i), but never delete another user's comment", async (roleId, reacts, converts) => {
    const [list, own] = [await makeList(ada), await makeList(eve)];
    await letEveIn(list, { roleId });
    const { id } = await ask(ada, 'POST', `users/me/${list.path}/activities`, { message: 'Keep me' });
    expect(await statusOf(eve, 'POST', `activities/${id}/reactions`, { uuid: uuid(), emoji: '👍' })).toBe(reacts);
    expect(await statusOf(eve, 'POST', `activities/${id}/convert/${own.path}/entries`, { entryPrototype: { uuid: uuid() } })).toBe(
      converts,
    );
    expect((await ask(ada, 'GET', `${list.path}/activities/${id}`)).message).toBe('Keep me');
  });

  it("does not attach another visitor's upload to a form", async () => {
    const list = await makeList(ada, [{ name: 'Papers', elementcategory: 15 }]);
    await publish(ada, list, 'writeOnlyListUser', visitor, eve);
    const body = new FormData();
    body.set('file', new File(['passport'], 'passport.txt'));
    const uploads = `${service.url}/api/v1/lists/${list.shortId}/elements/${list.byName.Papers.id}/files`;
    const [sent] = await (await fetch(uploads, { method: 'POST', body })).json();
    const key = `${list.byName.Papers.uuid}_files`;
    const guesses = Array.from({ length: 200 }, (_, id) => id);
    const attached = async (ids: number[]) => (await ask(visitor, 'POST', `${list.path}/entries`, { [key]: ids }))[`${key}Data`];
    expect((await attached(guesses)).map(({ uuid }: { uuid: string }) => uuid)).not.toContain(sent.uuid);
    expect(await attached([sent.id])).toMatchObject([{ uuid: sent.uuid }]);
  });
});

describe('forms', () => {
  it('visitors who may only submit can fill in the fields of the form, and no others', async () => {
    const list = await makeList(ada, [{ name: 'Approved', elementcategory: 5 }]);
    const { Title, Approved } = list.byName;
    const controls = [{ key: 'name', type: 'textInput', elementId: Title.id, required: true }];
    const settings = { captcha: 'none', pages: [{ key: 'a', title: 'You', controls }] };
    const view = { uuid: uuid(), type: CODES.viewTypes.FORM, name: 'Form', isPublic: true, settings };
    const form = await ask(ada, 'POST', `users/me/${list.path}/views`, view);
    await publish(ada, list, 'writeOnlyListUser', visitor, eve);
    await letEveIn(list, { roleId: 'writeOnlyListUser' });

    const values = { [list.title]: 'Mallory', [`${Approved.uuid}_checked`]: true };
    const create = { action: 'CREATE_LIST_ENTRY', identifiers: { listId: list.id, uuid: uuid() }, payload: values };
    const submit = () => ({
      action: 'SUBMIT_LIST_ENTRY_FORM',
      identifiers: { listId: list.id, uuid: uuid() },
      payload: { formViewId: form.id, entry: values },
    });
    const own = await makeList(eve);
    await own.add('Moved in');
    for (const user of [visitor, eve]) {
      expect(await statusOf(user, 'POST', `${list.path}/entries`, values)).toBe(403);
      expect(await statusOf(user, 'POST', `${list.path}/entries-bulk`, Array(1000).fill(values))).toBe(403);
      expect(await statusOf(user, 'POST', 'actions', { actions: [create, submit()] })).toBe(403);
      // clients open the form whenever the user adds an entry
      expect((await ask(user, 'GET', list.path)).settings.createEntriesUsingFormViewUUID).toBe(form.uuid);
    }
    expect(await statusOf(eve, 'PUT', `${own.path}/moveToList/${list.id}`, { listEntryUuids: [], shouldMoveAll: true })).toBe(403);
    expect(await statusOf(visitor, 'POST', 'actions', { actions: Array.from({ length: 101 }, submit) })).toBe(400);
    expect(await list.all()).toEqual([]);

    expect(await statusOf(visitor, 'POST', `${list.path}/forms/${form.id}/entries`, values)).toBe(200);
    expect(await list.all()).toMatchObject([{ [list.title]: 'Mallory', [`${Approved.uuid}_checked`]: null }]);
  });

  it('gives a script only a few captchas that it can read', async () => {
    const own = await startService();
    const responses = [];
    for (let count = 0; count < 21; count++) {
      responses.push(await request(own.url, 'GET', '/api/v1/auth/captcha/challenge?inWords=true'));
    }
    expect(responses.map(({ status }) => status)).toEqual([...Array(20).fill(200), 429]);
    expect(responses[20].body.error).toMatchObject({ code: 'D2', descriptionId: 'ERRORS.TOO_MANY_CAPTCHAS' });
    expect((await request(own.url, 'GET', '/api/v1/auth/captcha/challenge')).status).toBe(200);
    await own.close();
  });

  it('ends a captcha after five wrong solutions', async () => {
    const { key, numbers } = await ask(visitor, 'GET', 'auth/captcha/challenge?inWords=true');
    const solve = (solution: number) => statusOf(visitor, 'POST', 'auth/captcha/solution', { key, solution: String(solution) });
    const sum = numbers[0] + numbers[1];
    expect(await solve(sum)).toBe(204);
    expect([await solve(1), await solve(2), await solve(3), await solve(4), await solve(5)]).toEqual(Array(5).fill(400));
    expect(await solve(sum)).toBe(429);
  });
});

describe('foreign pages', () => {
  const credentials = { emailOrUsername: 'eve@example.com', password };
  const send = (path: string, body: string, type: string, origin?: string) =>
    fetch(`${service.url}/api/v1/${path}`, {
      method: 'POST',
      body,
      redirect: 'manual',
      headers: { 'content-type': type, ...(origin && { origin }) },
    });

  it('cannot sign in the browser', async () => {
    await signUp(service, 'Mallory', { email: credentials.emailOrUsername });
    const json = JSON.stringify(credentials);
    const login = async (origin?: string) => (await send('auth/login', json, 'text/plain', origin)).status;
    expect([await login(), await login(service.url)]).toEqual([200, 200]);
    expect([await login('https://evil.example'), await login('null')]).toEqual([403, 403]);
    const form = 'application/x-www-form-urlencoded';
    expect((await send('auth/login', String(new URLSearchParams(credentials)), form)).status).toBe(400);
    expect((await send('auth/google?redirectUrl=/login', '', form, 'https://evil.example')).status).toBe(403);
  });

  it("cannot pass on the attacker's sign-in with a link", async () => {
    const visit = (url: string, cookie = '') => fetch(url, { headers: { cookie }, redirect: 'manual' });
    const start = `${service.url}/api/v1/auth/handover?key=mine&to=${encodeURIComponent(`${service.url}/`)}`;
    const getTicket = async () => (await visit(start, `access_token=${eve.token}`)).headers.get('location')!;
    expect((await visit(await getTicket())).headers.get('set-cookie')).toBeNull();
    expect((await visit(await getTicket(), 'handover=mine')).headers.get('set-cookie')).toContain(eve.token);

    // the sign-in page uses a token only with this cookie
    const response = await send('auth/google?redirectUrl=/login', '', 'application/x-www-form-urlencoded', service.url);
    const token = new URL(response.headers.get('location')!).searchParams.get('token')!;
    expect(response.headers.get('set-cookie')).toContain(`issued_token=${token.slice(0, 12)};`);
  });

  it('cannot load an uploaded file as a script', async () => {
    const list = await makeList(ada, [{ name: 'Papers', elementcategory: 15 }]);
    const body = new FormData();
    body.set('file', new File(['alert(1)'], 'code.js', { type: 'text/javascript' }));
    const headers = { authorization: `Bearer ${ada.token}` };
    const url = `${service.url}/api/v1/${list.path}/elements/${list.byName.Papers.id}/files`;
    const [file] = await (await fetch(url, { method: 'POST', body, headers })).json();
    const response = await fetch(`${service.url}/api/v1/files/${file.shortId}`, { headers });
    expect([response.status, response.headers.get('content-type')]).toEqual([200, 'text/plain']);
  });
});

describe('leaks', () => {
  it('mails the address of a list without the names of its members to those who may not see them', async () => {
    const list = await makeList(ada);
    const mailTo = async (user: TestUser) => {
      await ask(user, 'POST', 'users/me/sendListAddress', { listId: list.id, hash: 'x' });
      return (await request(service.url, 'GET', `/mails?to=${(await ask(user, 'GET', 'users/me')).email}`)).body;
    };
    const { username } = await ask(ada, 'GET', 'users/me');
    await publish(ada, list, 'writeOnlyListUser', eve);
    expect(await mailTo(eve)).not.toContain(username);
    expect(await mailTo(ada)).toContain(username);
  });

  it('hides the name of a referenced list that the caller may not see', async () => {
    const { id: workspaceId } = await ask(ada, 'POST', 'workspaces', { name: 'Board' });
    const secret = await ask(ada, 'POST', `workspaces/${workspaceId}/lists`, { name: 'Layoffs' });
    const referTo = ({ uuid }: { uuid: string }) => [{ name: 'Link', elementcategory: 16, elementData: { childListUUID: uuid } }];
    const middle = await makeList(ada, referTo(secret));
    const outer = await makeList(ada, referTo(middle));
    for (const list of [middle, outer]) await letEveIn(list, { roleId: 'readOnlyListUser' });
    const paths = [
      `${middle.path}/elementMappingSuggestions/${middle.id}`,
      `${middle.path}/export?exportFormat=json`,
      `${outer.path}/elements`,
    ];
    for (const path of paths) {
      expect(JSON.stringify(await ask(ada, 'GET', path)), path).toContain('Layoffs');
      expect(JSON.stringify(await ask(eve, 'GET', path)), path).not.toContain('Layoffs');
    }
  });

  it('sends changes of an entry only to users who can see it', async () => {
    const list = await makeList(ada);
    const [hidden, shown] = [await list.add('Hidden'), await list.add('Shown')];
    await letEveIn(list, withholding(list, 'Hidden'));
    const { messages, socket } = await connect(service, eve.token, [`tavrin_room_list_${list.id}`]);
    const heard = () => [...new Set(messages.map(({ listEntryUuid }) => listEntryUuid))];
    // The server does not confirm that a room was joined, so repeat the broadcast until it arrives.
    while (!heard().length)
      for (const { id } of [shown, hidden]) await ask(ada, 'PUT', `${list.path}/entries/${id}/broadcast`, { typing: true });
    await ask(ada, 'PUT', `${list.path}/broadcast`, {});
    await expect.poll(heard).toEqual([shown.uuid, undefined]);
    socket.close();
  });

  it("shows a user's name only to users who see something that the user has created", async () => {
    const [former, reader] = [await signUp(service, 'Former'), await signUp(service, 'Reader')];
    expect(await statusOf(reader, 'GET', `users/${former.id}/public`)).toBe(404);
    const list = await makeList(ada);
    const { access } = await ask(ada, 'POST', `${list.path}/accesses`, { userUUID: await meet(ada, former) });
    await ask(former, 'POST', `${list.path}/entries`, {});
    await ask(ada, 'DELETE', `${list.path}/accesses/${access.id}`);
    await ask(ada, 'POST', `${list.path}/accesses`, { userUUID: await meet(ada, reader) });
    expect((await ask(reader, 'GET', `users/${former.id}/public`)).fullname).toBe('Former');
  });

  it.each([{ origin: 'https://evil.example' }, { origin: 'null' }, { host: 'evil.example' }])(
    'rejects a socket with %o',
    async (headers) => {
      const socket = new WebSocket(service.url.replace('http', 'ws'), { headers });
      expect(await new Promise((resolve) => socket.on('error', resolve).on('open', resolve))).toMatchObject({
        message: expect.stringContaining('403'),
      });
    },
  );
});

describe('forms and published lists', () => {
  it('who adds entries through a form reaches none of them afterwards, and neither does a former member', async () => {
    const list = await makeList(ada, [
      { name: 'Verdict', elementcategory: 1 },
      { name: 'Papers', elementcategory: 15 },
    ]);
    const [verdict, board] = [`${list.byName.Verdict.uuid}_text`, { elementIdX: list.byName.Verdict.id, valuesX: [] }];
    const access = await letEveIn(list, { roleId: 'listUser' });
    const asMember = await ask(eve, 'POST', `${list.path}/entries`, { [list.title]: 'Made as a member' });
    await ask(ada, 'DELETE', `${list.path}/accesses/${access.id}`);
    await publish(ada, list, 'writeOnlyListUser', eve, visitor);
    const direct = await ask(eve, 'POST', `${list.path}/entries`, { [list.title]: 'Added' });
    await ask(eve, 'PUT', `${list.path}/entries/${direct.id}`, { [verdict]: 'Corrected at once' });
    await ask(ada, 'PUT', `${list.path}/entries/${direct.id}`, { [verdict]: 'UNSUITABLE' });
    expect(await statusOf(eve, 'PUT', `${list.path}/entries/${direct.id}`, { [verdict]: 'HIRE' })).toBe(404);

    const { Title, Papers } = list.byName;
    const controls = [
      { key: 'name', type: 'textInput', elementId: Title.id, required: true },
      { key: 'papers', type: 'fileInput', elementId: Papers.id },
    ];
    const settings = { captcha: 'none', confirmationEmail: ['desk@example.com'], pages: [{ key: 'a', title: 'You', controls }] };
    const view = { uuid: uuid(), type: CODES.viewTypes.FORM, name: 'Form', isPublic: true, settings };
    const form = await ask(ada, 'POST', `users/me/${list.path}/views`, view);
    // as if it had been sent long after the form was removed
    const answered = { [list.title]: 'Eve', created_at: '2099-01-01T00:00:00.000Z' };
    const sent = await ask(eve, 'POST', `${list.path}/forms/${form.id}/entries`, answered);
    const reachAll = async () => {
      for (const { id } of [sent, direct, asMember]) {
        const entry = `${list.path}/entries/${id}`;
        expect(await statusOf(eve, 'PUT', entry, { [list.title]: 'Eva' }), id).toBe(404);
        expect(await statusOf(eve, 'PUT', `${entry}/checklists`, { checklists: [] }), id).toBe(404);
        expect(await statusOf(eve, 'PUT', `${entry}/reorder`, board), id).toBe(404);
        expect(await statusOf(eve, 'POST', `users/me/subscriptions/${entry}`), id).toBe(404);
      }
    };
    await reachAll();
    // also with a role of their own that only adds entries
    await letEveIn(list, { roleId: 'writeOnlyListUser' });
    await reachAll();
    const body = new FormData();
    body.set('file', new File(['plan'], 'plan.txt'));
    const headers = { authorization: `Bearer ${eve.token}` };
    const uploads = `${service.url}/api/v1/${list.path}/elements/${Papers.id}/files`;
    const [file] = await (await fetch(uploads, { method: 'POST', body, headers })).json();
    const answer = { [list.title]: 'Eve', [`${Papers.uuid}_files`]: [file.id] };
    const { id } = await ask(eve, 'POST', `${list.path}/forms/${form.id}/entries`, answer);
    expect(await statusOf(eve, 'DELETE', `files/${file.id}`)).toBe(404);
    expect((await ask(ada, 'GET', `${list.path}/entries/${id}`))[`${Papers.uuid}_filesData`]).toMatchObject([{ fileName: 'plan.txt' }]);

    // the form is all that they see of the views, without those who get the answers
    for (const user of [eve, visitor]) {
      const seen = await ask(user, 'GET', `users/me/${list.path}/views`);
      expect(seen).toMatchObject([{ id: form.id, settings: { pages: settings.pages } }]);
      expect(JSON.stringify([seen, await ask(user, 'GET', `users/me/${list.path}/views/preferred`)])).not.toContain('desk@example.com');
    }
    expect((await ask(ada, 'GET', `users/me/${list.path}/views/preferred?viewType=${form.type}`)).settings).toEqual(settings);

    // without the form, members fill in all fields in the other views, and correct what they have added there
    await ask(ada, 'DELETE', `${list.path}/views/${form.id}`);
    await reachAll();
    const later = await ask(eve, 'POST', `${list.path}/entries`, { [list.title]: 'Later', [verdict]: 'Mine' });
    expect(await ask(eve, 'PUT', `${list.path}/entries/${later.id}`, { [list.title]: 'Corrected' })).toMatchObject({ [verdict]: 'Mine' });
  });

  it('a conflict of texts shows and confirms nothing of a hidden field', async () => {
    const list = await makeList(ada, [{ name: 'Verdict', elementcategory: 1 }]);
    const [verdict, { id }] = [`${list.byName.Verdict.uuid}_text`, await list.add('Applicant')];
    await ask(ada, 'PUT', `${list.path}/entries/${id}`, { [verdict]: 'SECRET' });
    const hidden = { elementRestrictions: { mode: 'DENY_LIST', elementIds: [list.byName.Verdict.id] } };
    const change = async (user: TestUser, former: string) => {
      const headers = { 'tavrin-former-values': encodeURIComponent(JSON.stringify({ [verdict]: former })) };
      return (await ask(user, 'PUT', `${list.path}/entries/${id}?include=entries`, { [verdict]: 'x' }, headers)).textsOfBoth;
    };
    const access = await letEveIn(list, { roleId: 'listUser', ...hidden });
    const replies = [await change(eve, 'a guess'), await change(eve, 'SECRET')];
    await ask(ada, 'DELETE', `${list.path}/accesses/${access.id}`);
    await publish(ada, list, 'listUser', eve, visitor);
    const { accesses } = await ask(ada, 'GET', `${list.path}/accesses`);
    const shared = accesses.find(({ provider }: { provider: string }) => provider === CODES.accessProviders.PUBLIC);
    await ask(ada, 'PUT', `${list.path}/accesses/${shared.id}`, hidden);
    for (const user of [eve, visitor]) replies.push(await change(user, 'a guess'), await change(user, 'SECRET'));
    expect(new Set(replies.map((reply) => JSON.stringify(reply)))).toEqual(new Set([JSON.stringify(replies[0])]));
    expect(JSON.stringify(replies)).not.toContain('SECRET');
    expect((await change(ada, 'a guess'))[(await ask(ada, 'GET', `${list.path}/entries/${id}`)).uuid].before[verdict]).toBe('SECRET');
  });

  it('a form tells those who fill it in nothing about other fields, not even in its response', async () => {
    const list = await makeList(ada, [
      { name: 'Phone', elementcategory: 1 },
      { name: 'SECRET verdict', elementcategory: 1 },
      { name: 'SECRET gone', elementcategory: 1 },
      { name: 'SECRET grade', elementcategory: 6, elementData: { predefinedCategories: [{ name: 'SECRET' }] } },
      { name: 'SECRET score', elementcategory: 17, elementData: { formula: '1 + 1' } },
    ]);
    const { Phone, 'SECRET verdict': verdict, 'SECRET gone': gone } = list.byName;
    const [phone, note] = [Phone, verdict].map(({ uuid }) => `${uuid}_text`);
    await ask(ada, 'PUT', `${list.path}/elements/${verdict.id}`, { businessData: { text: 'SECRET' } });
    await ask(ada, 'DELETE', `${list.path}/elements/${gone.id}`);
    await ask(ada, 'PUT', list.path, { description: 'SECRET' });
    const term = (elementId: number, text: string) => ({ elementId, modus: 'contains', negated: false, text });
    const filter = { OR: { TERMS: [term(verdict.id, 'SECRET'), term(Phone.id, '555')] } };
    const conditionalLogic = [{ key: 'b', filter, action: { type: 'submitForm' } }];
    const pages = [{ key: 'a', title: 'You', controls: [{ key: 'phone', type: 'textInput', elementId: Phone.id }], conditionalLogic }];
    const view = { type: CODES.viewTypes.FORM, settings: { captcha: 'none', pages } };
    const form = await ask(ada, 'POST', `users/me/${list.path}/views`, view);
    const places = [
      list.path,
      `${list.path}/elements`,
      `${list.path}/recently-changed-resources?fromDate=2020-01-01T00:00:00.000Z`,
      `users/me/${list.path}/views`,
      `workspaces/${list.workspaceId}/lists`,
    ];

    // a list that is published for reading shows its fields, but not those that were removed before
    await publish(ada, list, 'readOnlyListUser', eve, visitor);
    expect(JSON.stringify(await ask(visitor, 'GET', places[1]))).toContain('SECRET verdict');
    expect(JSON.stringify(await ask(visitor, 'GET', places[2]))).not.toContain('SECRET gone');

    await ask(ada, 'PUT', `${list.path}/publish`, { roleId: 'writeOnlyListUser' });
    const rooms = [`tavrin_room_list_${list.id}`, `tavrin_room_workspace_${list.workspaceId}`];
    const { messages, socket } = await connect(service, null, rooms, [list.shortId]);
    for (const user of [visitor, eve]) {
      for (const place of places) expect(JSON.stringify(await ask(user, 'GET', place)), place).not.toContain('SECRET');
      const [seen] = await ask(user, 'GET', `users/me/${list.path}/views`);
      expect(seen.settings.pages[0].conditionalLogic[0].filter.OR.TERMS).toEqual([{ elementId: verdict.id }, term(Phone.id, '555')]);
      const answer = { uuid: uuid(), [phone]: '555 100' };
      const sent = await ask(user, 'POST', `${list.path}/forms/${form.id}/entries`, answer);
      const payload = { formViewId: form.id, entry: { [phone]: '555 200' } };
      const action = { action: 'SUBMIT_LIST_ENTRY_FORM', identifiers: { listId: list.id, uuid: uuid() }, payload };
      const others = await ask(user, 'POST', 'actions?include=made', { actions: [action] });
      expect([sent[phone], others.entriesPerList[list.id][0][phone]]).toEqual(['555 100', '555 200']);
      expect(JSON.stringify([sent, others])).not.toContain('SECRET');
      // default values are stored all the same
      expect(await ask(ada, 'GET', `${list.path}/entries/${sent.id}`)).toMatchObject({ [note]: 'SECRET' });
    }
    // the server does not confirm that a room was joined
    await expect
      .poll(async () => {
        await ask(ada, 'PUT', list.path, { itemName: uuid() });
        await ask(ada, 'PUT', `${list.path}/views/${form.id}`, { name: uuid() });
        return messages.map(({ modelName }) => modelName);
      })
      .toEqual(expect.arrayContaining(['lists', 'views']));
    await ask(ada, 'DELETE', `workspaces/${list.workspaceId}`);
    await ask(ada, 'PUT', `workspaces/${list.workspaceId}/restore`);
    await expect.poll(() => messages.map(({ modelName }) => modelName)).toContain('workspace');
    expect(JSON.stringify(messages)).not.toContain('SECRET');
    socket.close();
  });

  it('who has only the link of a list sees no details of its workspace and calendar, nor the lists behind hidden fields', async () => {
    const rooms = await makeList(ada);
    await publish(ada, rooms, 'readOnlyListUser');
    const list = await makeList(ada, [{ name: 'Room', elementcategory: 16, elementData: { childListUUID: rooms.uuid } }]);
    const { Room, Title } = list.byName;
    const workspace = `workspaces/${list.workspaceId}`;
    await ask(ada, 'PUT', workspace, { description: 'SECRET', settings: { note: 'SECRET' } });
    await ask(ada, 'PUT', list.path, { settings: { calendarSync: { profileName: 'SECRET' } } });
    await publish(ada, list, 'readOnlyListUser', eve, visitor);
    await list.add('Meeting');
    const providerData = { name: 'Guests', password: 'open-1843' };
    const { access } = await ask(ada, 'POST', `${list.path}/accesses`, { provider: 'PASSWORD', roleId: 'readOnlyListUser', providerData });
    const { token } = await ask(visitor, 'PUT', `auth/accesses/${access.uuid}/password`, { password: providerData.password });
    const guest: TestUser = {
      ...visitor,
      request: (method, path, body) => request(service.url, method, path, body, { authorization: `Bearer ${token}` }),
    };
    for (const path of [list.path, workspace, `${workspace}/export?exportFormat=json`, 'entries/search?query=Meeting']) {
      expect(JSON.stringify(await ask(ada, 'GET', path)), path).toContain('SECRET');
      for (const user of [eve, visitor, guest]) expect(JSON.stringify(await ask(user, 'GET', path)), path).not.toContain('SECRET');
    }

    const opensRooms = async () => [await statusOf(eve, 'GET', rooms.path), await statusOf(visitor, 'GET', rooms.path)];
    expect(await opensRooms()).toEqual([200, 200]);
    const { accesses } = await ask(ada, 'GET', `${list.path}/accesses`);
    const { id } = accesses.find(({ provider }: { provider: string }) => provider === CODES.accessProviders.PUBLIC);
    const elementRestrictions = { mode: 'DENY_LIST', elementIds: [Room.id] };
    await ask(ada, 'PUT', `${list.path}/accesses/${id}`, { elementRestrictions });
    expect(await opensRooms()).toEqual([404, 404]);
    // a form also asks for hidden fields
    const asking = ({ id: elementId }: { id: number }) => ({ settings: { pages: [{ key: 'a', controls: [{ key: 'a', elementId }] }] } });
    const form = await ask(ada, 'POST', `users/me/${list.path}/views`, { type: CODES.viewTypes.FORM, ...asking(Room) });
    await ask(ada, 'PUT', `${list.path}/publish`, { roleId: 'writeOnlyListUser' });
    expect(await opensRooms()).toEqual([200, 200]);
    await ask(ada, 'PUT', `${list.path}/views/${form.id}`, asking(Title));
    expect(await opensRooms()).toEqual([404, 404]);

    await ask(ada, 'PUT', `${list.path}/publish`, { roleId: 'readOnlyListUser' });
    expect(JSON.stringify(await ask(eve, 'POST', `clone/workspace/${list.workspaceId}`, {}))).not.toContain('SECRET');
  });

  it('nobody deletes a file of a list that they have left by showing it in a list of their own', async () => {
    const list = await makeList(ada, [{ name: 'Files', elementcategory: 15 }]);
    const access = await letEveIn(list, { roleId: 'listUser' });
    const [files, report] = [`${list.byName.Files.uuid}_files`, await list.add('Report')];
    const entry = `${list.path}/entries/${report.id}`;
    const { id, shortId } = await addFile(service, eve, list, report);
    const own = await makeList(eve);
    const copy = await own.add(`<img src="/api/v1/${list.path}/files/${shortId}">`);
    await ask(ada, 'DELETE', `${list.path}/accesses/${access.id}`);
    expect([await statusOf(eve, 'GET', `files/${id}`), await statusOf(eve, 'DELETE', `files/${id}`)]).toEqual([200, 404]);
    expect((await ask(ada, 'GET', entry))[files]).toEqual([id]);

    // nor while somebody could still undo that they have taken it out
    await ask(ada, 'PUT', entry, { [files]: [] });
    await ask(eve, 'DELETE', `${own.path}/entries/${copy.id}`, {});
    await ask(eve, 'DELETE', `${own.path}/deprecated-entries/${copy.id}`);
    expect((await ask(ada, 'PUT', entry, { [files]: [id] }))[files]).toEqual([id]);
  });

  it('a picture goes to a list of its owner when its own one is deleted, and not to a reader who shows it too', async () => {
    const list = await makeList(ada, [{ name: 'Files', elementcategory: 15 }]);
    const { id, shortId } = await addFile(service, ada, list, await list.add('Report'));
    await letEveIn(list, { roleId: 'readOnlyListUser' });
    const copies = [await makeList(eve), await makeList(ada)];
    for (const copy of copies) await copy.add(`<img src="/api/v1/${list.path}/files/${shortId}">`);
    await ask(ada, 'DELETE', list.path);
    await ask(ada, 'DELETE', `deprecated-${list.path}`);
    expect([await statusOf(eve, 'DELETE', `files/${id}`), await statusOf(ada, 'GET', `files/${id}`)]).toEqual([404, 200]);
  });

  it('who sees only a part of a list neither makes nor changes, moves or removes its forms', async () => {
    const list = await makeList(ada, [{ name: 'Salary', elementcategory: 2 }]);
    const values = { type: CODES.viewTypes.FORM, name: 'Apply', settings: { pages: [] } };
    const [first, second] = [
      await ask(ada, 'POST', `users/me/${list.path}/views`, values),
      await ask(ada, 'POST', `users/me/${list.path}/views`, values),
    ];
    const access = await letEveIn(list, {
      roleId: 'listUser',
      elementRestrictions: { mode: 'DENY_LIST', elementIds: [list.byName.Salary.id] },
    });
    const form = `${list.path}/views/${second.id}`;
    const attempts = [
      ['POST', `users/me/${list.path}/views`, values],
      ['POST', `${form}/copy`, {}],
      ['PUT', form, { settings: { confirmationEmail: ['eve@example.com'] } }],
      ['PUT', form, { name: 'Closed' }],
      ['PUT', form, { isPublic: false }],
      ['PUT', `${list.path}/views/sort`, { toSortAllId: second.id, beforeAnchorAllId: null }],
      ['DELETE', form, undefined],
    ] as const;
    const formsOf = async () =>
      (await ask(ada, 'GET', `users/me/${list.path}/views`)).filter(({ type }: { type: number }) => type === values.type);
    for (const [method, path, body] of attempts) expect(await statusOf(eve, method, path, body), `${method} ${path}`).toBe(403);
    await ask(ada, 'DELETE', `${list.path}/views/${first.id}`);
    await ask(ada, 'DELETE', form);
    await ask(eve, 'GET', `users/me/${list.path}/views/preferred?viewType=${values.type}&autoCreatePreferredViewType=true`);
    expect(await formsOf()).toEqual([]);
    // the other views stay theirs, and so do the forms once they see the whole list
    const board = await ask(eve, 'POST', `users/me/${list.path}/views`, { type: CODES.viewTypes.KANBAN });
    await ask(eve, 'DELETE', `${list.path}/views/${board.id}`);
    await ask(ada, 'PUT', `${list.path}/accesses/${access.id}`, { elementRestrictions: null });
    await ask(eve, 'POST', `users/me/${list.path}/views`, values);
    expect(await formsOf()).toHaveLength(1);
  });

  it('visitors who may write neither delete files permanently nor save or change filters for others', async () => {
    const list = await makeList(ada, [{ name: 'Papers', elementcategory: 15 }]);
    const body = new FormData();
    body.set('file', new File(['plan'], 'plan.txt'));
    const headers = { authorization: `Bearer ${ada.token}` };
    const uploads = `${service.url}/api/v1/${list.path}/elements/${list.byName.Papers.id}/files`;
    const [file] = await (await fetch(uploads, { method: 'POST', body, headers })).json();
    await list.add('Plan', { [`${list.byName.Papers.uuid}_files`]: [file.id] });
    const save = (user: TestUser, isPublic: boolean) =>
      ask(user, 'POST', `users/me/${list.path}/filters`, { name: 'Plans', isPublic, filterTree: {} });
    const shared = await save(ada, true);
    await publish(ada, list, 'listContributor', eve);
    expect(await statusOf(eve, 'GET', `files/${file.id}`)).toBe(200);
    expect(await statusOf(eve, 'DELETE', `files/${file.id}`)).toBe(403);
    const change = async (id: number) => [
      await statusOf(eve, 'PUT', `${list.path}/filters/${id}`, { name: 'Mine' }),
      await statusOf(eve, 'DELETE', `${list.path}/filters/${id}`),
    ];
    expect(await change(shared.id)).toEqual([403, 403]);
    expect(await change((await save(eve, false)).id)).toEqual([200, 200]);
    const { id } = await save(eve, true);
    await ask(eve, 'PUT', `${list.path}/filters/${id}`, { isPublic: true });
    expect((await ask(ada, 'GET', `users/me/${list.path}/filters`)).map((filter: { id: number }) => filter.id)).toEqual([shared.id]);
  });
});

it('who archives a workspace does not learn the names of lists that others hide there', async () => {
  const { id, ...workspace } = await ask(ada, 'POST', 'workspaces', { name: 'Work' });
  const userUUID = await meet(ada, eve);
  await ask(ada, 'POST', `workspaces/${id}/accesses`, { userUUID, roleId: 'workspaceAdmin' });
  const [open, hidden] = [await makeList(eve, [], { workspaceId: id }), await makeList(eve, [], { workspaceId: id })];
  await ask(eve, 'PUT', `${hidden.path}/visibility`, { visibility: 0 });
  await ask(ada, 'DELETE', `workspaces/${id}`);
  const [archived] = await ask(ada, 'GET', 'users/me/deprecated-workspaces');
  expect([archived.uuid, archived.lists.map((list: TestList) => list.id)]).toEqual([workspace.uuid, [open.id]]);
});

describe('withheld data', () => {
  const visitors = () =>
    [
      ['a visitor', visitor],
      ['a user who is no member', eve],
    ] as const;

  it('is not shown to visitors of a published list after it was removed from the list', async () => {
    const list = await makeList(ada, [
      { name: 'Note', elementcategory: 1 },
      { name: 'Who', elementcategory: 14 },
    ]);
    const { Note: note, Who: who } = list.byName;
    const [related] = await ask(ada, 'POST', `${list.path}/elements`, [
      { name: 'Related', elementcategory: 16, elementData: { childListUUID: list.uuid } },
    ]);
    const zoe = await signUp(service, 'Zoe');
    const quinn = await signUp(service, 'Quinn');
    for (const member of [zoe, quinn]) {
      await ask(ada, 'POST', `${list.path}/accesses`, { ...withholding(list, 'marksecret'), userUUID: await meet(ada, member) });
    }
    await ask(ada, 'POST', `${list.path}/invites`, { email: 'ivy@marksecret.example.com', name: 'Ivy' });
    const shown = await list.add('Shown', { [`${note.uuid}_text`]: 'marksecret', [`${who.uuid}_persons`]: [zoe.id] });
    const archived = await list.add('marksecret');
    await ask(ada, 'PUT', `${list.path}/entries/${shown.id}`, {
      [`${note.uuid}_text`]: 'now',
      [`${related.uuid}_references`]: [archived.uuid],
    });
    await ask(ada, 'POST', `users/me/${list.path}/entries/${shown.id}/activities`, { message: 'marksecret' });
    await ask(ada, 'DELETE', `${list.path}/entries/${archived.id}`);
    const webhook = { provider: 'own', listId: list.id, triggerType: 1, url: 'https://example.com/marksecret' };
    await ask(ada, 'POST', 'webhooks', webhook);
    const requests: [method: string, path: string, body?: object][] = [
      ['GET', `${list.path}/activities`],
      ['POST', `${list.path}/activities/sync`, {}],
      ['GET', `${list.path}/entries/${shown.id}/activities`],
      ['GET', `${list.path}/accesses`],
      ['GET', `${list.path}/users`],
      ['GET', `${list.path}/invites`],
      ['GET', `${list.path}/entries/${archived.id}`],
      ['GET', `${list.path}/entriesViaUUIDs?allowDeprecated=true&uuids=${archived.uuid}`],
      ['GET', `${list.path}/entries/search?query=`],
      ['GET', `${list.path}/export?exportFormat=json&includeDeprecatedEntries=true`],
      ['GET', `${list.path}/recently-changed-resources?fromDate=2020-01-01T00:00:00.000Z`],
      ['POST', `${list.path}/entries/filter`, { filter: null, allowDeprecated: true }],
      ['POST', `${list.path}/entries/filter`, { onlyDeprecated: true }],
      ['POST', `${list.path}/entries/sync`, {}],
      ['GET', `webhooks/list/${list.id}`],
    ];
    for (const [method, path, body] of requests) {
      expect(JSON.stringify(await ask(ada, method, path, body)), path).toMatch(/marksecret|Quinn/);
    }
    for (const roleId of ['readOnlyListUser', 'listContributor', 'listUser']) {
      await publish(ada, list, roleId, visitor, eve);
      for (const [who, user] of visitors()) {
        for (const [method, path, body] of requests) {
          const { body: response } = await user.request(method, `/api/v1/${path}`, body);
          expect(JSON.stringify(response), `${who}, ${roleId}: ${path}`).not.toContain('marksecret');
        }
        expect((await ask(user, 'GET', `${list.path}/entries/${shown.id}`)).comment_count).toBe(0);
        expect(await statusOf(user, 'DELETE', `${list.path}/deprecated-entries/${archived.id}`)).toBeGreaterThanOrEqual(403);
      }
    }
    await ask(ada, 'PUT', `${list.path}/publish`, { roleId: 'readOnlyListUser' });
    const { users } = await ask(visitor, 'GET', `${list.path}/accesses`);
    expect(users.map(({ id }: TestUser) => id)).toEqual([zoe.id]);
  });

  it('can be archived and restored by visitors, but not permanently deleted', async () => {
    const list = await makeList(ada);
    await publish(ada, list, 'listUser', visitor, eve);
    for (const [who, user] of visitors()) {
      const { id, uuid } = await list.add('Kept');
      await ask(user, 'DELETE', `${list.path}/entries/${id}`);
      expect(await statusOf(user, 'DELETE', `${list.path}/deprecated-entries/${id}`), who).toBe(403);
      expect(await statusOf(user, 'POST', `${list.path}/deprecated-entries/delete/filter`, { listEntryUuids: [uuid] }), who).toBe(403);
      await ask(user, 'PUT', `${list.path}/entries/${id}/restore`);
      expect((await ask(ada, 'GET', `${list.path}/entries/${id}`)).deprecated_at, who).toBeNull();
    }
  });

  it('cannot be guessed or removed by a restricted member', async () => {
    const list = await makeList(ada, [
      { name: 'Salary', elementcategory: 2 },
      { name: 'Below', elementcategory: 18 },
    ]);
    const { Salary: salary, Below: below } = list.byName;
    const secret = await list.add('Secret');
    const shown = await list.add('Shown', { [`${salary.uuid}_number`]: 4711, [`${below.uuid}_references`]: [secret.uuid] });
    await letEveIn(list, { ...withholding(list, 'Secret'), elementRestrictions: { mode: 'DENY_LIST', elementIds: [salary.id] } });
    for (const value of [4711, 1]) {
      const guess = { listEntryUuids: [shown.uuid], value, replaceWith: value };
      expect(await codeOf(eve, 'PUT', `${list.path}/elements/${salary.id}/entries/filter/replace`, guess)).toBe('C2');
    }
    const isArchived = async () => (await ask(ada, 'GET', `${list.path}/entries/${secret.id}`)).deprecated_at !== null;
    await ask(eve, 'DELETE', `${list.path}/entries/${shown.id}`);
    expect(await isArchived()).toBe(false);
    await ask(ada, 'PUT', `${list.path}/entries/${shown.id}/restore`);
    expect((await ask(ada, 'GET', `${list.path}/entries/${secret.id}`))[`${below.uuid}_parents`]).toEqual([shown.uuid]);
    await ask(ada, 'DELETE', `${list.path}/entries/${shown.id}`);
    expect(await isArchived()).toBe(true);
    await ask(eve, 'PUT', `${list.path}/entries/${shown.id}/restore`);
    expect(await isArchived()).toBe(true);
  });

  it('is not revealed by the dates of recurring entries', async () => {
    const list = await makeList(ada, [
      { name: 'Due', elementcategory: 4 },
      { name: 'Dismissal', elementcategory: 4 },
    ]);
    const { Due: due, Dismissal: dismissal } = list.byName;
    await letEveIn(list, { ...withholding(list, 'Hidden'), elementRestrictions: { mode: 'DENY_LIST', elementIds: [dismissal.id] } });
    const { messages, socket } = await connect(service, eve.token, [`tavrin_room_list_${list.id}`]);
    const repeat = async (title: string, element: { id: number }) =>
      (
        await ask(ada, 'POST', `${list.path}/elements/${element.id}/entries/${(await list.add(title)).id}/recurrence/rules`, {
          frequency: 'daily',
          interval: 1,
        })
      ).id;
    // The server does not confirm that a room was joined, so create visible rules until one arrives.
    const heard = () => messages.filter(({ modelName }) => modelName === 'recurrence-rule').map(({ data }) => data.id);
    const shown: number[] = [];
    while (!heard().length) shown.push(await repeat('Shown', due));
    const hidden = [await repeat('Hidden', due), await repeat('Shown', dismissal)];
    const rules = `${list.path}/recurrence/rules`;
    for (const id of hidden) expect(await codeOf(eve, 'GET', `${rules}/${id}`)).toBe('C2');
    expect((await ask(eve, 'GET', rules)).map(({ id }: { id: number }) => id)).toEqual(shown);
    for (const id of [...hidden, shown[0]]) await ask(ada, 'DELETE', `${rules}/${id}`);
    await expect.poll(() => messages.filter(({ action }) => action === 'delete').map(({ data }) => data?.id)).toEqual([shown[0]]);
    expect(heard()).not.toEqual(expect.arrayContaining(hidden));
    socket.close();
  });

  it('includes the URL of a webhook, except for its creator and administrators', async () => {
    const list = await makeList(ada);
    await ask(ada, 'POST', 'webhooks', { provider: 'own', listId: list.id, triggerType: 1, url: 'https://example.com/secret' });
    await letEveIn(list, { roleId: 'listContributor' });
    const urlFor = async (user: TestUser) => (await ask(user, 'GET', `webhooks/list/${list.id}`))[0].url;
    expect([await urlFor(ada), await urlFor(eve)]).toEqual(['https://example.com/secret', 'https://example.com']);
  });
});

describe('a single request', () => {
  it('is rejected with 400 if it is malformed or too large', async () => {
    const list = await makeList(ada, [
      { name: 'Due', elementcategory: 4 },
      { name: 'Level', elementcategory: 7 },
    ]);
    const due = list.byName.Due;
    const rules = `${list.path}/elements/${due.id}/entries/${(await list.add('Again')).id}/recurrence/rules`;
    const filterBy = (term: unknown) => ({ filter: { AND: { TERMS: [term] } } });
    const calendar = { sources: [{ listId: list.id, dateElementId: due.id }], dateFrom: '2020-01-01', dateTo: '9999-01-01' };
    const cases: [method: string, path: string, body: unknown][] = [
      ['PUT', list.path, { name: 'x'.repeat(100_000) }],
      ['PUT', 'users/me/changeProfile', { fullname: 'x'.repeat(100_000) }],
      ['POST', 'auth/register', { fullname: 'X', email: `a@${'.'.repeat(200_000)}@`, password, marketingConsent: false }],
      ['PUT', 'users/me/settings', { big: 'x'.repeat(17 * 1024 * 1024) }],
      ['PUT', 'users/me/settings', { deep: JSON.parse(`${'['.repeat(2000)}${']'.repeat(2000)}`) }],
      ['POST', rules, { frequency: 'daily', interval: 1, dateTimeStart: '0001-01-01T00:00:00Z' }],
      ['POST', rules, { frequency: 'daily', interval: 7, byDay: [{ weekday: 'MO' }] }],
      ['POST', 'users/me/entries/calendar', calendar],
      ['POST', `${list.path}/entries/filter`, filterBy(null)],
      ['POST', `${list.path}/entries/filter`, filterBy({ elementId: list.byName.Title.id, text: {} })],
      ['POST', `${list.path}/entries/filter`, filterBy({ elementId: list.byName.Level.id })],
      ['POST', `${list.path}/entries/delete/filter`, { listEntryUuids: [], ...filterBy(null) }],
      ['POST', 'users/me/entries', { sources: [{ listId: list.id, ...filterBy(null) }] }],
      ['POST', `users/me/${list.path}/filters`, { name: 'Saved', filterTree: filterBy(null).filter }],
      ['POST', `${list.path}/accesses`, { userUUID: await meet(ada, eve), roleId: 'listUser', entryRestrictions: filterBy(null) }],
      ['PUT', `${list.path}/elements/${due.id}`, { businessData: { date: {} } }],
      ['POST', `${list.path}/elements`, [{ name: 'Labels', elementcategory: 6, businessData: { categories: {} } }]],
      ['POST', `${list.path}/entries`, { [`${due.uuid}_date`]: '9999-99-99' }],
      ['POST', `${list.path}/entries`, { [`${due.uuid}_date`]: '2025-02-31' }],
      // nobody could add an entry after it
      ['POST', `${list.path}/entries`, { sortOrder: 1e300 }],
      ['PUT', `${list.path}/entries/${(await list.add('First')).id}`, { sortOrder: -1e300 }],
    ];
    for (const [method, path, body] of cases) expect(await statusOf(ada, method, path, body), `${method} ${path}`).toBe(400);
    expect(await list.add('Odd', { [`${due.uuid}_valueOf`]: 1 })).not.toHaveProperty(`${due.uuid}_valueOf`);

    // Requesting occurrences in the far future of an old rule must not take long.
    await ask(ada, 'POST', rules, { frequency: 'daily', interval: 1, dateTimeStart: '1900-01-01T00:00:00Z' });
    expect(await statusOf(ada, 'POST', 'users/me/entries/calendar', { ...calendar, dateFrom: '9998-12-01' })).toBe(200);
  });

  it('can only create a limited number of fields, entries, terms and levels', async () => {
    const list = await makeList(ada, [{ name: 'Tree', elementcategory: 18 }]);
    const addFields = (count: number) =>
      ada.request('POST', `/api/v1/${list.path}/elements`, Array(count).fill({ name: 'Count', elementcategory: 2 }));
    // years of columns for single days
    expect((await addFields(800)).status).toBe(200);
    expect((await addFields(200)).body.error.descriptionId).toBe('ERRORS.TOO_MANY_FIELDS');
    const orderBy = Array(101).fill({ column: 'id', direction: 'ASC' });
    expect(await statusOf(ada, 'POST', `${list.path}/entries/filter`, { orderBy })).toBe(400);
    const chart = (count: number) => ({
      graphParameters: {
        xAxisElementParams: [{ elementId: list.byName['Created at'].id }],
        yAxisElementParams: Array(count).fill({ elementId: 'COUNT', identifier: 'a' }),
      },
    });
    const draw = (count: number) => statusOf(ada, 'POST', `${list.path}/entries/filter/graph`, chart(count));
    expect([await draw(100), await draw(101)]).toEqual([200, 400]);
    const filter = (count: number, elementId: number) => ({ filter: { AND: { TERMS: Array(count).fill({ elementId, text: 'a' }) } } });
    const parent = await list.add('Top');
    const subentries = `${list.path}/entries/${parent.id}/elements/${list.byName.Tree.id}/subentries-bulk`;
    expect(await statusOf(ada, 'POST', `${list.path}/entries/filter`, filter(1001, list.byName.Title.id))).toBe(400);
    expect(await statusOf(ada, 'POST', `${list.path}/entries/filter`, filter(21, CODES.allElementsFilterId))).toBe(400);
    expect(await statusOf(ada, 'POST', subentries, [{ entry: {}, targetDepth: 201 }])).toBe(400);
    await publish(ada, list, 'listUser', visitor, eve);
    expect(await statusOf(visitor, 'POST', `${list.path}/entries-bulk`, Array(1001).fill({}))).toBe(400);
    expect(await list.all()).toHaveLength(1);

    await ask(visitor, 'POST', `${list.path}/entries-bulk`, Array(1000).fill({}));
    expect(await statusOf(visitor, 'POST', `${list.path}/entries/copy/filter`, { listEntryUuids: [], shouldCopyAll: true })).toBe(400);
    expect(await list.all()).toHaveLength(1001);
  });

  it('does not look up the fields of formulas again for each entry', async () => {
    const list = await makeList(ada, [{ name: 'N', elementcategory: 2 }]);
    const elementcategory = ELEMENT_CATEGORIES.find(({ name }) => name === 'Formula')!.id;
    const names = ['N', ...'ABCDEFGHIJ'];
    const formulas = names.slice(1).map((name, index) => ({
      ...{ name, elementcategory },
      elementData: { formula: Array(200).fill(names[index]).join('+') },
    }));
    for (const formula of formulas) await ask(ada, 'POST', `${list.path}/elements`, [formula]);
    const start = performance.now();
    await ask(ada, 'POST', `${list.path}/entries-bulk`, Array(400).fill({ [`${list.byName.N.uuid}_number`]: 1e-9 }));
    // otherwise it takes half a minute
    expect(performance.now() - start).toBeLessThan(8000);
  });

  it('cannot make formulas read each other, which would hide what they read in other lists', async () => {
    const list = await makeList(ada, [{ name: 'N', elementcategory: 2 }]);
    const add = async (name: string, formula: string) =>
      (
        await ask(ada, 'POST', `${list.path}/elements`, [{ name, elementcategory: 17, elementData: { formula, childListUUID: list.uuid } }])
      )[0];
    const [first, second] = [await add('First', 'N'), await add('Second', 'First')];
    const elementData = { childListUUID: list.uuid, formulaWithIds: second.uuid };
    const fields: any[] = await ask(ada, 'PUT', `${list.path}/elements/${first.id}`, { elementData });
    expect(fields.find(({ id }) => id === first.id).elementData).not.toHaveProperty('formulaWithIds');
  });

  it('keeps others waiting no longer for a field, an entry or a guest if there are many formulas', async () => {
    const time = async (work: () => Promise<unknown>) => {
      const start = performance.now();
      await work();
      return performance.now() - start;
    };
    const fastest = async (work: () => Promise<unknown>) =>
      Math.min(await time(work), await time(work), await time(work), await time(work));
    const make = async (formulaOf: (index: number) => string) => {
      const formulas = Array.from({ length: 300 }, (_, index) => ({
        ...{ name: `F${index}`, elementcategory: 17 },
        elementData: { formula: formulaOf(index) },
      }));
      return makeList(ada, [{ name: 'N', elementcategory: 2 }, ...formulas]);
    };
    const list = await make((index) => `N * ${index}`);
    const filling = await time(() =>
      ask(ada, 'POST', `${list.path}/entries-bulk`, Array(300).fill({ [`${list.byName.N.uuid}_number`]: 2 })),
    );
    const formula = { name: 'New', elementcategory: 17, elementData: { formula: 'N + 1' } };
    const adding = await fastest(() => ask(ada, 'POST', `${list.path}/elements`, [formula]));
    // storing all results again takes as long as storing the entries
    expect(adding).toBeLessThan(filling / 2);
    const addingMany = await fastest(() => ask(ada, 'POST', `${list.path}/elements`, Array(20).fill(formula)));
    expect(addingMany).toBeLessThan(6 * adding);

    const chain = await make((index) => (index ? `F${index - 1} + 1` : 'N'));
    const entering = await fastest(() => chain.add('One'));
    // each formula once went through all that it reads, which took five times as long
    expect(entering).toBeLessThan(2.5 * (await fastest(() => list.add('One'))));

    const target = await makeList(ada, [{ name: 'Cost', elementcategory: 2 }]);
    const sums = Array(60).fill('sum({Things:Cost})').join(' + ');
    const makeSums = (isChain: boolean) =>
      makeList(ada, [
        { name: 'Things', elementcategory: 16, elementData: { childListUUID: target.uuid } },
        ...Array.from({ length: 300 }, (_, index) => ({
          ...{ name: `F${index}`, elementcategory: 17 },
          elementData: { formula: isChain && index ? `F${index - 1} + ${sums}` : sums },
        })),
      ]);
    const [chained, single] = [await makeSums(true), await makeSums(false)];
    const stampsOf = ({ path }: TestList) => fastest(() => ask(ada, 'GET', `${path}/updated-at`));
    // each formula once kept all sums that it reads through others, which took gigabytes
    expect(await stampsOf(chained)).toBeLessThan(4.5 * (await stampsOf(single)));

    const fields = `${chain.path}/elements`;
    const hidden = (await ask(ada, 'POST', fields, [{ name: 'Hidden', elementcategory: 2 }]))[0].id;
    const elementRestrictions = { mode: 'DENY_LIST', elementIds: [hidden] };
    await ask(ada, 'POST', `${chain.path}/accesses`, { userUUID: await meet(ada, eve), roleId: 'listUser', elementRestrictions });
    const byGuest = await fastest(() => ask(eve, 'GET', fields));
    expect(byGuest).toBeLessThan(8 * (await fastest(() => ask(ada, 'GET', fields))));
  });

  it('cannot break what others see of several lists by thousands of formulas that each read the one before', async () => {
    const source = await makeList(ada, [{ name: 'Total', elementcategory: 2 }]);
    const entryRestrictions = { filter: { AND: { TERMS: [{ elementId: source.byName.Title.id, modus: 'filled' }] } } };
    await ask(ada, 'POST', `${source.path}/accesses`, { userUUID: await meet(ada, eve), roleId: 'listUser', entryRestrictions });
    let [last, entry] = [source, await source.add('One', { [`${source.byName.Total.uuid}_number`]: 1 })];
    for (let index = 0; index < 6; index++) {
      const formulas = Array.from({ length: 900 }, (_, at) => ({
        ...{ name: at === 899 ? 'Total' : `F${at}`, elementcategory: 17 },
        elementData: { formula: at ? `F${at - 1} + 1` : 'sum({Link:Total})' },
      }));
      const link = { name: 'Link', elementcategory: 16, elementData: { childListUUID: last.uuid } };
      last = await makeList(eve, [link, ...formulas]);
      entry = await last.add('One', { [`${last.byName.Link.uuid}_references`]: [entry.uuid] });
    }
    expect(entry[`${last.byName.Total.uuid}_value`]).toBe(1 + 6 * 899);
  });

  it('cannot follow any number of filters, with which each change by others is compared', async () => {
    const list = await makeList(ada);
    const follow = async () => {
      const { id } = await ask(ada, 'POST', `users/me/${list.path}/filters`, { name: 'Mine', filterTree: {} });
      return statusOf(ada, 'POST', `users/me/subscriptions/${list.path}/filter/${id}`, {});
    };
    const statuses: number[] = [];
    while (statuses.length <= 50) statuses.push(await follow());
    expect(statuses).toEqual([...Array(50).fill(200), 429]);
  });

  it('reads each source of a calendar once, and only a limited number of filters for it', async () => {
    const list = await makeList(ada, [{ name: 'Due', elementcategory: 4 }]);
    await list.add('One', { [`${list.byName.Due.uuid}_date`]: '2024-03-05' });
    const source = { listId: list.id, dateElementId: list.byName.Due.id };
    const filterBy = (count: number, text = 'o') => ({
      ...source,
      filter: { AND: { TERMS: Array(count).fill({ elementId: list.byName.Title.id, modus: 'contains', text }) } },
    });
    const calendar = (sources: object[]) => ({ sources, dateFrom: '2024-03-01T00:00:00.000Z', dateTo: '2024-03-31T00:00:00.000Z' });
    const totals = await ask(ada, 'POST', 'users/me/entries/calendar', calendar([...Array(300).fill(source), { ...source, filter: {} }]));
    expect(totals.listEntriesTotalPerDay).toEqual({ '2024-03-05': 1 });
    const attempts = [Array.from({ length: 21 }, (_, index) => filterBy(1, `${index}`)), [filterBy(600), filterBy(600, 'n')]];
    for (const sources of attempts) expect(await statusOf(ada, 'POST', 'users/me/entries/calendar', calendar(sources))).toBe(400);
  });

  it('can only have a long body if the user is signed in', async () => {
    const list = await makeList(ada);
    const long = { settings: { text: 'x'.repeat(2 * 1024 * 1024) } };
    expect(await statusOf(visitor, 'PUT', 'users/me/settings', long)).toBe(401);
    expect(await statusOf(eve, 'PUT', list.path, long)).toBe(404);
    expect(await statusOf(visitor, 'POST', 'auth/login', { ...long, emailOrUsername: 'a', password: 'b' })).toBe(400);
    expect(await statusOf(ada, 'POST', `${list.path}/entries`, { [list.title]: long.settings.text })).toBe(200);
  });

  it('closes a socket that names too many rooms', async () => {
    const { socket } = await connect(service, null, Array(5000).fill('tavrin_room_list_1'));
    expect(await new Promise((resolve) => socket.on('close', resolve))).toBe(1009);
    expect(await new Promise((resolve) => get(`${service.url}/alive`, ({ statusCode }) => resolve(statusCode)))).toBe(204);
  });

  it('closes a socket whose client does not read its messages', async () => {
    const list = await makeList(eve);
    const { socket } = await connect(service, eve.token, [`tavrin_room_user_${eve.id}`]);
    const closed = new Promise((resolve) => socket.on('close', resolve));
    socket.pause();
    // the system itself holds some megabytes
    for (const text of 'abcdefghijklmnop') await ask(eve, 'PUT', list.path, { description: text.repeat(1_000_000) });
    socket.resume();
    expect(await closed).toBe(1006);
  });
});

it.each([
  ['localhost:4300', '/c/abc', "frame-ancestors 'self'"],
  ['localhost:4300', '/msteams/x', "frame-ancestors 'self'"],
  ['localhost:4300', '/msteams/authenticated', "frame-ancestors 'self'"],
  ['localhost:4300', '/msteams/tab/config', 'frame-ancestors *'],
  ['public.localhost:4300', '/c/abc', undefined],
])('the page %s%s has the framing rule %s', (host, path, rule) => {
  expect(/frame-ancestors[^;]*/.exec(indexPage('', path, host).headers['content-security-policy'])?.[0]).toBe(rule);
});
