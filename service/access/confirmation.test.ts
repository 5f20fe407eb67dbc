/*
 * Drives one running service over HTTP to check what changes hands when somebody confirms an
 * e-mail address, accepts an invitation or replaces a password. The tests sign accounts up, fetch
 * links from the mails sent to an address, take ids and hashes out of them and send these back to
 * the API as different readers. They then read accounts, lists and organizations as the users
 * concerned. Ada, Eve and the service are shared by the tests and keep their state, so tests use
 * random addresses and look for their own entries instead of expecting an empty account.
 */
import { afterAll, describe, expect, it, vi } from 'vitest';
import { confirmEmail, logIn, mailedLink, password, request, signUp, type TestUser } from '../../tests/fixtures/service';
import { ask, codeOf, makeList, meet, startWith, uuid } from '../testing';

const [service, ada, eve] = await startWith('Ada', 'Eve');
afterAll(() => service.close());

/**
 * What sets these readers apart is whether the request carries a bearer token, the cookie from
 * sign-up, both or neither.
 */
type Reader = 'signed in' | 'signed out here' | 'signed out elsewhere' | 'somebody else';

/** Signs up with a new address, and returns who may open a link that was mailed to it. */
async function claim(email: string) {
  // Uses plain fetch because the sign-up cookie has to be read from the response headers.
  const response = await fetch(`${service.url}/api/v1/auth/register`, {
    method: 'POST',
    headers: { 'content-type': 'application/json' },
    body: JSON.stringify({ fullname: 'Cleo', email, password, marketingConsent: false }),
  });
  // Cuts the attributes off, so a header like "a=1; Path=/" becomes "a=1", the form that a Cookie
  // request header takes.
  const cookie = response.headers.get('set-cookie')!.split(';')[0];
  const { body } = await request(service.url, 'POST', '/api/v1/auth/login', { emailOrUsername: email, password });
  const authorization = `Bearer ${body.token}`;
  const cleo: TestUser = {
    id: body.user.id,
    token: body.token,
    request: (method, path, content) => request(service.url, method, path, content, { authorization }),
  };
  // "somebody else" sends Eve's token together with Cleo's cookie. findClaimOfReader looks at the
  // signed-in user first and does not fall back to the cookie, so this reader must be refused
  // although the cookie alone could be enough.
  const readers: Record<Reader, Record<string, string>> = {
    'signed in': { authorization },
    'signed out here': { cookie },
    'signed out elsewhere': {},
    'somebody else': { authorization: `Bearer ${eve.token}`, cookie },
  };
  return { cleo, readers };
}

/**
 * Links come in two forms. An invitation carries id, timestamp and hash in its query. Otherwise
 * they are in the path: "/emails/verify/7/8/9" splits into an empty string, "emails", "verify",
 * "7", "8" and "9", and slice(3) keeps the last three. The answer becomes one word or phrase, so
 * that a table can list it: the error code, or whether a token came with the confirmation.
 */
async function open(link: URL, headers: Record<string, string>) {
  const [id, timestamp, hash] = link.searchParams.has('verify')
    ? ['verify', 'timestamp', 'hash'].map((name) => link.searchParams.get(name))
    : link.pathname.split('/').slice(3);
  const { status, body } = await request(service.url, 'PUT', `/api/v1/emails/${id}/verify`, { timestamp, hash }, headers);
  return status === 200 ? (body.token ? 'confirms and signs in' : 'confirms') : body.error.code;
}

/**
 * The words complete the test titles, and "as const" keeps their literal types, so that the table
 * below accepts no other kind of link.
 */
const [newAccount, additional, invitation] = ['after sign-up', 'to an additional address', 'of an invitation'] as const;
/**
 * A cookie suffices after sign-up but not for an additional address, because findClaimOfReader
 * accepts it only for a primary address of an account that has confirmed none yet.
 */
const cases: [link: typeof newAccount | typeof additional | typeof invitation, Reader, result: string][] = [
  [newAccount, 'signed in', 'confirms'],
  [newAccount, 'signed out here', 'confirms and signs in'],
  [newAccount, 'signed out elsewhere', 'A5'],
  [newAccount, 'somebody else', 'A5'],
  [additional, 'signed in', 'confirms'],
  [additional, 'signed out here', 'A5'],
  [additional, 'signed out elsewhere', 'A5'],
  [additional, 'somebody else', 'A5'],
  [invitation, 'signed in', 'confirms'],
  [invitation, 'signed out elsewhere', 'A5'],
  [invitation, 'somebody else', 'A5'],
];

it.each(cases)('the link %s, opened by a reader who is %s: %s', async (kind, reader, result) => {
  const first = `${uuid()}@example.com`;
  const { cleo, readers } = await claim(first);
  let email = first;
  // The account confirms its first address before it adds the second, so it no longer counts as
  // one without a confirmed address.
  if (kind === additional) {
    await confirmEmail(service, first, cleo);
    email = `${uuid()}@example.com`;
    await ask(cleo, 'POST', 'users/me/emails', { email, password });
  }
  // Ada invites the address after Cleo has claimed it. The list is therefore shared with an
  // invited person who is separate from Cleo's account until the confirmation merges them.
  const list = await makeList(ada);
  await ask(ada, 'POST', `${list.path}/invites`, { email, name: 'Cleo' });
  const { api_key } = await ask(cleo, 'PUT', 'users/me/apikey');
  const readsList = async () => (await cleo.request('GET', `/api/v1/${list.path}`)).status === 200;
  // Shows that claiming an address gives no rights yet. Without this check, the later one could
  // pass for the wrong reason.
  expect(await readsList()).toBe(false);

  // The path fragment selects the mail: the same address has received both an invitation and a
  // link for its confirmation.
  expect(await open(await mailedLink(service, email, kind === invitation ? '/register' : '/emails/verify/'), readers[reader])).toBe(result);
  // One flag drives both checks below, because the confirmed address and the access to the list
  // must come together or not at all.
  const confirms = result !== 'A5';
  const me = await ask(cleo, 'GET', 'users/me');
  expect(me.emails.find((one: { email: string }) => one.email === email).isVerified).toBe(confirms);
  expect(await readsList()).toBe(confirms);
  // nothing else changes in the account
  expect(me.api_key).toBe(api_key);
});

// Mallory claims the address after Vera, so the newest link was mailed for Mallory's account.
// Vera's browser opens it, and her sign-up cookie makes the service confirm her claim instead.
// Mallory's account remains, but without the address.
it('the link works for the account of the reader, not for the one for which it was mailed', async () => {
  const email = `${uuid()}@example.com`;
  await ask(ada, 'POST', `${(await makeList(ada)).path}/invites`, { email, name: 'Vera' });
  const invitation = await mailedLink(service, email, '/register');
  const vera = await claim(email);
  const first = await mailedLink(service, email, '/emails/verify/');
  const mallory = await signUp(service, 'Mallory', { email, isConfirmed: false });
  expect(await open(await mailedLink(service, email, '/emails/verify/'), vera.readers['signed out here'])).toBe('confirms and signs in');
  expect((await ask(vera.cleo, 'GET', 'users/me')).emails).toMatchObject([{ email, isVerified: true }]);
  expect((await ask(mallory, 'GET', 'users/me')).emails).toEqual([]);

  // the other links to the address say that it is confirmed, and sign nobody in
  for (const link of [first, invitation]) expect(await open(link, {})).toBe('confirms');
  // The id goes into the path, and the whole query of the link is passed on with its timestamp and
  // hash.
  const path = `/api/v1/auth/invitations/${invitation.searchParams.get('verify')}${invitation.search}`;
  expect((await request(service.url, 'GET', path)).body).toMatchObject({ email, isAccepted: true });
});

it('activities name an invited person who has signed up with another account', async () => {
  const email = `${uuid()}@example.com`;
  const list = await makeList(ada);
  await ask(ada, 'POST', `${list.path}/invites`, { email, name: 'Bob' });
  // Read before the confirmation, while the invited person still has a user id of their own. The
  // last check needs that id.
  const [invited] = await ask(ada, 'GET', `${list.path}/invites`);
  const { cleo } = await claim(email);
  await confirmEmail(service, email, cleo);
  const { activities } = await ask(ada, 'GET', `${list.path}/activities`);
  // Activities that name no user yield an empty array, which flatMap drops.
  const people = activities.flatMap(({ changedData }: any) => changedData?.user ?? []);
  expect(people).toEqual([{ id: cleo.id, fullname: 'Cleo' }]);
  const renamed = await ask(ada, 'GET', 'users/me/renamed-people');
  expect(renamed.map(({ id }: any) => id)).not.toContain(invited.userId);
});

it('members are told the name with which an invited person signs up', async () => {
  const email = `${uuid()}@example.com`;
  await ask(ada, 'POST', `${(await makeList(ada)).path}/invites`, { email, name: 'Bob' });
  // The registration below sends no address. It passes the query of the invitation link instead,
  // and the later checks show that the account gets the invited address from it.
  const passedUrlParams = Object.fromEntries((await mailedLink(service, email, '/register')).searchParams);
  const registration = { fullname: 'Robert Hale', password, marketingConsent: false, passedUrlParams };
  expect((await request(service.url, 'POST', '/api/v1/auth/register', registration)).status).toBe(200);
  const renamed = expect.objectContaining({ email, fullname: 'Robert Hale', initials: 'RH' });
  expect(await ask(ada, 'GET', 'users/me/renamed-people')).toContainEqual(renamed);
  const { organizations } = await ask(await logIn(service, email), 'GET', 'users/me/organizations');
  // Ada's organization appears because of the shared workspace, next to the private one that
  // sign-up created under the new name.
  expect(organizations.map(({ name }: any) => name)).toEqual(['Ada', 'Robert Hale']);
});

it('an invitation to an organization lasts for 30 days and can be sent again, and who accepts it is managed by the organization', async () => {
  const { organizationId } = await ask(ada, 'GET', 'users/me');
  const organization = `organizations/${organizationId}`;
  await ask(ada, 'PUT', `${organization}/permissions`, { allowManualProvisioning: true });
  const email = `${uuid()}@example.com`;
  const invite = async (address: string) => (await ask(ada, 'POST', `${organization}/users`, { name: 'Ina', email: address })).id;
  const partsOfLink = async (address: string) => {
    // The path "/organization-invite/x/y" splits into an empty string, "organization-invite", "x"
    // and "y", so slice(2) leaves the short id and the hash.
    const [userShortId, hash] = (await mailedLink(service, address, '/organization-invite/')).pathname.split('/').slice(2);
    return { userShortId, hash };
  };
  const id = await invite(email);
  const first = await partsOfLink(email);
  const post = (path: string, body: object) => request(service.url, 'POST', `/api/v1/${path}`, body);

  const DAY = 24 * 60 * 60 * 1000;
  const isValidAfter = async (days: number) => {
    // Without useFakeTimers, setSystemTime replaces only the date, so network timers go on
    // working. The service has to read the same clock for this to take effect.
    vi.setSystemTime(Date.now() + days * DAY);
    const { status } = await request(service.url, 'GET', `/api/v1/organization-invites/${first.userShortId}/${first.hash}`);
    // Restores the real date before the next call, so that 31 days are counted from today and not
    // from the 29 days of the call before.
    vi.useRealTimers();
    return status === 200;
  };
  expect([await isValidAfter(29), await isValidAfter(31)]).toEqual([true, false]);

  // Sending the invitation again and asking for a new password both produce a fresh invitation
  // link. The differing hashes prove that a new link arrived and the earlier mail was not read
  // twice.
  await ask(ada, 'POST', `users/${id}/resend-invitation`);
  const second = await partsOfLink(email);
  expect(second.hash).not.toBe(first.hash);
  // somebody who was invited has no password to forget
  await post('auth/passwordreset/init', { email });
  const third = await partsOfLink(email);
  expect(third.hash).not.toBe(second.hash);
  // The reader is not signed in, so the password travels with the link. The login afterwards
  // returns the id from the invitation, which shows that no second account was made.
  expect((await post('organization-invites/confirm', { ...third, password })).status).toBe(200);
  const { body } = await post('auth/login', { emailOrUsername: email, password });
  expect(body.user).toMatchObject({ id, organizationId });

  // an account that was signed up with the address before can accept it too
  const address = `${uuid()}@example.com`;
  const { cleo } = await claim(address);
  await invite(address);
  const link = await partsOfLink(address);
  // Eve holds a genuine link but has no claim to the address, so being signed in does not help
  // her. Cleo can use the same link afterwards without sending a password.
  expect((await eve.request('POST', '/api/v1/organization-invites/confirm', link)).status).toBe(403);
  await ask(cleo, 'POST', 'organization-invites/confirm', link);
  expect((await ask(cleo, 'GET', 'users/me')).emails).toMatchObject([{ email: address, isVerified: true }]);
  expect((await ask(cleo, 'GET', 'users/me/organizations')).organizations.map((one: { id: number }) => one.id)).toContain(organizationId);
});

it('an invitation names the workspace that its sender shares with the person, in the language of the sender', async () => {
  const email = `${uuid()}@example.com`;
  const invite = async (user: TestUser, name: string) => {
    const workspace = await ask(user, 'POST', 'workspaces', { name });
    return ask(user, 'POST', `workspaces/${workspace.id}/invites`, { email, name: 'Ivy' });
  };
  const { id } = await invite(ada, 'Wedding');
  await ask(eve, 'PUT', 'users/me/settings', { language: 'fr' });
  await invite(eve, 'Garden');
  await ask(eve, 'POST', `users/${id}/resend-invitation`);
  const { body } = await request(service.url, 'GET', `/mails?to=${email}`);
  // \W+ covers the opening quotation mark and, in French, the no-break space after it; \w+ then
  // takes the name. Comparing the whole array also fixes the number of such sentences at two, the
  // French one first.
  expect(body.match(/ (sur|on) \W+\w+/g)).toEqual([' sur «\u00a0Garden', ' on “Wedding']);
});

it('of two links for a new password, the later one names the account that has the address since, but only to its reader', async () => {
  const email = `${uuid()}@example.com`;
  // Both accounts get a link at the same address, so the short id in the path is what picks the
  // right one.
  const linkTo = async (user: TestUser) => {
    const { shortId } = await ask(user, 'GET', 'users/me');
    return (await mailedLink(service, email, `/passwordreset/finish/${shortId}/`)).pathname.split('/').slice(3);
  };
  // The elements of an array literal are awaited in order, so the first account exists before the
  // second signs up. Both are called Cleo, which is why the mail has to tell them apart by user
  // name and time of creation.
  const [{ cleo: first }, { cleo: second }] = [await claim(email), await claim(email)];
  const names = [first, second].map(async (user) => (await ask(user, 'GET', 'users/me')).username);
  const [username, otherUsername] = await Promise.all(names);
  // Nobody is signed in here, so the language of the mail comes from the request header.
  await request(service.url, 'POST', '/api/v1/auth/passwordreset/init', { email }, { 'accept-language': 'de' });
  const { body } = await request(service.url, 'GET', `/mails?to=${email}`);
  for (const name of [username, otherUsername]) {
    expect(body).toMatch(
      new RegExp(`das Konto „${name}“ von Cleo zu wählen, erstellt am \\d\\d\\.\\d\\d\\.\\d{4} \\d\\d:\\d\\d \\(UTC\\)`),
    );
  }
  // Both links are fetched before either is used, because the test is about the one that is used
  // too late.
  const [used, late] = [await linkTo(first), await linkTo(second)];
  const read = async ([userShortId, hash]: string[]) =>
    (await request(service.url, 'GET', `/api/v1/auth/passwordreset/${userShortId}/${hash}`)).body;
  expect([await read(used), await read(late)]).toEqual([{ username }, { username: otherUsername }]);

  const newPassword = 'another engine 1844';
  const finish = async ([userShortId, hash]: string[]) =>
    (
      await request(service.url, 'PUT', '/api/v1/auth/passwordreset/finish', {
        ...{ userShortId, hash, newPassword, newPasswordConfirmation: newPassword },
      })
    ).body;
  await finish(used);
  // Using the first link gave the address to the first account. Reading and finishing the second
  // must both fail and name that account.
  for (const { error } of [await read(late), await finish(late)]) {
    expect(error).toMatchObject({ code: 'E2', descriptionId: 'ERRORS.ADDRESS_OF_OTHER_ACCOUNT', descriptionValues: { username } });
  }
  // Joins the first part of one hash to the second part of the other: "a.b" and "c.d" give "a.d".
  // Neither this mixture nor the used link may reveal the user name.
  const forged = [late[0], `${late[1].split('.')[0]}.${used[1].split('.')[1]}`];
  for (const link of [used, forged]) expect(JSON.stringify(await read(link))).not.toContain(username);
  const { status } = await request(service.url, 'POST', '/api/v1/auth/login', { emailOrUsername: email, password: newPassword });
  expect(status).toBe(200);
});

it('a new password before the confirmation takes nothing from the organizations of others, and no organization from the user', async () => {
  const [email, max] = [`${uuid()}@example.com`, await signUp(service, 'Max')];
  const { cleo } = await claim(email);
  const organizationOf = async (user: TestUser) => (await ask(user, 'GET', 'users/me')).organizationId;
  const [company, own] = [await organizationOf(ada), await organizationOf(cleo)];
  // Creates a workspace in the given organization and shares it with the member, whose uuid comes
  // from meet. Returns its path.
  const makeTeam = async (user: TestUser, organizationId: number, member: TestUser) => {
    const { id } = await ask(user, 'POST', 'workspaces', { name: 'Team', organizationId });
    await ask(user, 'POST', `workspaces/${id}/accesses`, { userUUID: await meet(user, member), roleId: 'workspaceUser' });
    return `workspaces/${id}`;
  };
  // Sets up the cases that must be told apart: Cleo's workspace in her own organization, one that
  // Max owns there, and one that Cleo owns in Ada's. Max and Cleo are made members of the other's
  // organization before they create a workspace in it.
  const ownTeam = await makeTeam(cleo, own, max);
  await ask(cleo, 'POST', `organizations/${own}/members`, { userId: max.id });
  const teamOfMax = await makeTeam(max, own, ada);
  await makeTeam(cleo, own, ada);
  await ask(ada, 'POST', `organizations/${company}/members`, { userId: cleo.id });
  const inCompany = await makeTeam(cleo, company, max);

  await request(service.url, 'POST', '/api/v1/auth/passwordreset/init', { email });
  const [userShortId, hash] = (await mailedLink(service, email, '/passwordreset/finish/')).pathname.split('/').slice(3);
  const passwords = { newPassword: 'another engine 1844', newPasswordConfirmation: 'another engine 1844' };
  await request(service.url, 'PUT', '/api/v1/auth/passwordreset/finish', { userShortId, hash, ...passwords });
  const { body } = await request(service.url, 'POST', '/api/v1/auth/login', { emailOrUsername: email, password: passwords.newPassword });
  const owner = { authorization: `Bearer ${body.token}` };

  const statusOf = async (path: string) => (await max.request('GET', `/api/v1/${path}`)).status;
  // Max keeps the workspace in the company and the one he owns. He loses Cleo's, because it moves
  // to her new organization and the accesses of others to it are revoked.
  expect([await statusOf(inCompany), await statusOf(teamOfMax), await statusOf(ownTeam)]).toEqual([200, 200, 404]);
  expect(await ask(max, 'GET', inCompany)).toMatchObject({ organizationId: company });
  expect(body.user.organizationId).not.toBe(own);
  // Max is still a member, so Cleo stays the owner of the former organization and can read its
  // roles with the new login.
  const roles = await request(service.url, 'GET', `/api/v1/organizations/${own}/accesses`, undefined, owner);
  // Accesses of groups have no user id and are left out. The match also fixes the length, so Ada's
  // place in two of the workspaces must not show up as a role.
  expect(roles.body.accesses.filter(({ userId }: any) => userId)).toMatchObject([
    { userId: cleo.id, roleId: 'organizationOwner' },
    { userId: max.id, roleId: 'organizationUser' },
  ]);
});

it('an account that confirms the address of an invited person also takes over the list and workspace that this person owns', async () => {
  const [email, list] = [`${uuid()}@example.com`, await makeList(ada)];
  const workspace = `workspaces/${list.workspaceId}`;
  const invited = await ask(ada, 'POST', `${list.path}/invites`, { email, name: 'Cleo' });
  // Makes the invited person the owner before any account stands behind them, which leaves Ada as
  // administrator.
  for (const path of [list.path, workspace]) await ask(ada, 'PUT', `${path}/owner/${invited.id}`);
  const { cleo } = await claim(email);
  await confirmEmail(service, email, cleo);
  const { organizationId } = await ask(cleo, 'GET', 'users/me');
  // The workspace has to follow its new owner into Cleo's organization.
  expect(await ask(cleo, 'GET', workspace)).toMatchObject({ organizationId });
  for (const path of [list.path, workspace]) {
    const { accesses } = await ask(cleo, 'GET', `${path}/accesses`);
    // Strips the prefix, so "listOwner" and "workspaceOwner" both become "Owner" and one
    // expectation fits both paths.
    expect(accesses.map(({ userId, roleId }: any) => [userId, roleId.replace(/^list|^workspace/, '')])).toEqual([
      [ada.id, 'Admin'],
      [cleo.id, 'Owner'],
    ]);
  }
});

describe('accepting an invitation', () => {
  const organizationOf = async (user: TestUser) => `organizations/${(await ask(user, 'GET', 'users/me')).organizationId}`;
  /** Creates an account for the address in the user's own organization, which then manages it. */
  async function createIn(owner: TestUser, email: string) {
    const organization = await organizationOf(owner);
    await ask(owner, 'PUT', `${organization}/permissions`, { allowManualProvisioning: true });
    return { organization, account: await ask(owner, 'POST', `${organization}/users`, { name: 'Kim', email }) };
  }
  // Accepts with a password and without being signed in, then logs in to get a token. The
  // invitation must be mailed before this is called.
  async function accept(email: string) {
    const [userShortId, hash] = (await mailedLink(service, email, '/organization-invite/')).pathname.split('/').slice(2);
    await request(service.url, 'POST', '/api/v1/organization-invites/confirm', { userShortId, hash, password });
    const { body } = await request(service.url, 'POST', '/api/v1/auth/login', { emailOrUsername: email, password });
    const headers = { authorization: `Bearer ${body.token}` };
    const kim: TestUser = {
      ...{ id: body.user.id, token: body.token },
      request: (method, path, content) => request(service.url, method, path, content, headers),
    };
    return kim;
  }

  it('gives a company the account of a person who was invited to a list before', async () => {
    const email = `${uuid()}@example.com`;
    const list = await makeList(eve);
    await ask(eve, 'POST', `${list.path}/invites`, { email, name: 'Kim' });
    const { organization, account } = await createIn(ada, email);
    // The address already belongs to an account of this organization, so creating it again is
    // refused.
    expect(await codeOf(ada, 'POST', `${organization}/users`, { name: 'Kim', email })).toBe('C14');
    const kim = await accept(email);
    // The account keeps the id it was created with, and it also has the list that Eve shared
    // earlier.
    expect([kim.id, await organizationOf(kim)]).toEqual([account.id, organization]);
    expect(await ask(kim, 'GET', list.path)).toMatchObject({ id: list.id });
  });

  it('does not move an account out of the organization that manages it', async () => {
    const [email, second] = [`${uuid()}@example.com`, `${uuid()}@example.com`];
    const { organization } = await createIn(ada, email);
    const kim = await accept(email);
    // Eve's organization now manages an account for the second address. Kim confirms that address
    // while Ada's organization manages Kim, so two organizations could lay claim to one person.
    await createIn(eve, second);
    await ask(kim, 'POST', 'users/me/emails', { email: second, password });
    await confirmEmail(service, second, kim);
    expect(await organizationOf(kim)).toBe(organization);
    // A rejection means that no such link was found, so neither address was asked to agree to a
    // move.
    await expect(mailedLink(service, second, '/organization-acquisition/')).rejects.toThrow();
    await expect(mailedLink(service, email, '/organization-acquisition/')).rejects.toThrow();
  });

  it('takes no rights that the user has through the workspace', async () => {
    const [email, list, max] = [`${uuid()}@example.com`, await makeList(ada), await signUp(service, 'Max')];
    await ask(ada, 'POST', `workspaces/${list.workspaceId}/accesses`, { userUUID: await meet(ada, max), roleId: 'workspaceUser' });
    // The invitation gives a weaker role on the list than the one Max has through the workspace.
    // Taking it over would stop him from adding entries.
    await ask(ada, 'POST', `${list.path}/invites`, { email, name: 'Max', roleId: 'readOnlyListUser' });
    await ask(max, 'POST', 'users/me/emails', { email, password });
    await confirmEmail(service, email, max);
    expect(await ask(max, 'POST', `${list.path}/entries`, { [list.title]: 'Mine' })).toMatchObject({ displayString: 'Mine' });
    // A single access is left on the list, so the read-only role did not survive next to the one
    // from the workspace.
    expect((await ask(ada, 'GET', `${list.path}/accesses`)).accesses).toHaveLength(1);
  });
});
