import { get } from 'node:http';
import { afterAll, beforeAll, describe, expect, it, vi } from 'vitest';
import { logIn, password, request, signUp, startService, type TestService, type TestUser } from '../tests/fixtures/service';
import { releaseNotes } from './activity/releaseNotes';
import { openDatabase } from './db/database';
import { databaseFile, engine } from './db/dataFolder';
import { limitRequests } from './http/limits';
import { connect } from './testing';

let service: TestService;
let ada: TestUser;
let eve: TestUser;

beforeAll(async () => {
  service = await startService();
  [ada, eve] = await Promise.all([signUp(service, 'Ada'), signUp(service, 'Eve')]);
});
afterAll(() => service.close());

const ask = (method: string, path: string, body?: unknown, headers?: Record<string, string>) =>
  request(service.url, method, path, body, headers);

describe('sign-in', () => {
  it('keeps a session after a restart, until it is ended', async () => {
    const folder = `${service.folder}/other`;
    const first = await startService({ folder, keep: true });
    const user = await signUp(first, 'Grace', { isConfirmed: false });
    await first.close();
    const second = await startService({ folder });
    const authorization = `Bearer ${user.token}`;
    const me = await request(second.url, 'GET', '/api/v1/auth/currentuser', undefined, { authorization });
    expect(me.body).toMatchObject({ fullname: 'Grace', initials: 'G', emails: [{ isPrimary: true, isVerified: false }] });
    expect((await request(second.url, 'POST', '/api/v1/auth/logout', {}, { authorization })).status).toBe(204);
    expect((await request(second.url, 'GET', '/api/v1/auth/currentuser', undefined, { authorization })).body.error.code).toBe(
      'UNAUTHENTICATED',
    );
    // an expired token does not prevent access to public routes
    expect((await request(second.url, 'POST', '/api/v1/auth/logout', {}, { authorization })).status).toBe(204);
    await second.close();
  });

  it('returns the same error for unknown names and wrong passwords, and blocks after many attempts', async () => {
    const tryAs = (emailOrUsername: string) => ask('POST', '/api/v1/auth/login', { emailOrUsername, password: 'wrong' });
    const { emails } = (await ada.request('GET', '/api/v1/auth/currentuser')).body;
    expect((await tryAs('nobody@example.com')).body).toEqual((await tryAs(emails[0].email)).body);
    for (let count = 0; count < 9; count++) await tryAs('target@example.com');
    expect((await tryAs('target@example.com')).body.error.code).toBe('A9');
    expect((await tryAs('target@example.com')).body.error.code).toBe('D2');
  });

  it('sets a new password through an e-mailed link, once', async () => {
    const user = await signUp(service, 'Mary');
    const { emails, shortId } = (await user.request('GET', '/api/v1/auth/currentuser')).body;
    await ask('POST', '/api/v1/auth/passwordreset/init', { email: emails[0].email });
    const page = (await ask('GET', '/mails')).body as string;
    const [, hash] = new RegExp(`/passwordreset/finish/${shortId}/([\\w.-]+)`).exec(page)!;
    const finish = (password: string, link = hash) =>
      ask('PUT', '/api/v1/auth/passwordreset/finish', {
        userShortId: shortId,
        hash: link,
        newPassword: password,
        newPasswordConfirmation: password,
      });
    expect((await finish('short')).body.error.code).toBe('A3');
    expect((await finish('password123')).body.error.code).toBe('A8');
    expect((await finish('difference9', `${hash}x`)).body.error.code).toBe('E2');
    expect((await finish('difference9')).status).toBe(204);
    expect((await finish('difference10')).body.error.code).toBe('E2');
    expect((await user.request('GET', '/api/v1/auth/currentuser')).status).toBe(401);
    expect((await ask('POST', '/api/v1/auth/login', { emailOrUsername: emails[0].email, password: 'difference9' })).status).toBe(200);
  });
});

it('a new user can load all data that a client requests at startup', async () => {
  const get = async (path: string) => (await eve.request('GET', `/api/v1/${path}`)).body;
  expect(await get('users/me/organizations')).toMatchObject({
    organizations: [{ name: 'Eve', showAsOrganization: false, volumeDetails: { userIds: [eve.id] } }],
  });
  expect(await get('users/me/sync-accesses')).toMatchObject([{ resourceType: 'ORGANIZATION', roleId: 'organizationOwner' }]);
  expect(await get('users/me/tags-and-assignments')).toMatchObject({ tags: [{ isPrimary: true, sortOrder: 1 }], tagAssignments: [] });
  for (const path of ['workspacesWithLists', 'views', 'new-notifications-in-minimal-format', 'reminders']) {
    expect(await get(`users/me/${path}`)).toEqual([]);
  }
  expect(await get('backgrounds')).toHaveLength(9);
  expect(await get('elementcategories')).toHaveLength(19);
  const stamps = await get('users/me/resources-updated-at');
  expect(stamps).toMatchObject({ accesses: expect.any(String), workspaces: null });
  expect(await get('users/me/resources-updated-at')).toEqual(stamps);
});

it('release notes are shown once, to users who signed up before them', async () => {
  const folder = `${service.folder}/notes`;
  const first = await startService({ folder, keep: true });
  const { token } = await signUp(first);
  const get = async ({ url }: TestService) =>
    (await request(url, 'GET', '/api/v1/release-notes/latest', undefined, { authorization: `Bearer ${token}` })).body;
  expect(await get(first), 'the first run has introduced a new user').toBeNull();
  await first.close();

  const database = openDatabase(folder);
  database.transaction(() => releaseNotes.insert({ text: 'Faster boards', textType: 'markdown', watermark: 'boards' }));
  database.close();
  const second = await startService({ folder });
  expect(await get(second)).toMatchObject({ text: 'Faster boards' });
  const settings = { releaseNotesWatermark: 'boards' };
  await request(second.url, 'PUT', '/api/v1/users/me/settings', settings, { authorization: `Bearer ${token}` });
  expect(await get(second)).toBeNull();
  await second.close();
});

describe('invalid and forbidden requests', () => {
  const long = 'x'.repeat(60_000);
  it.each([
    ['GET', '/api/v1/nothing', undefined, 404, 'C2'],
    ['GET', '/templates/nothing/here.html', undefined, 404, 'C2'],
    ['GET', '/../../package.json', undefined, 404, 'C2'],
    ['GET', '/%2e%2e%2f%2e%2e%2fpackage.json', undefined, 404, 'C2'],
    ['GET', '/api/v1/backgrounds/%', undefined, 400, 'C1'],
    ['GET', "/api/v1/backgrounds/1'%20OR%20'1'='1", undefined, 404, 'C2'],
    ['GET', '/api/v1/backgrounds/99999999999999999999999', undefined, 404, 'C2'],
    ['GET', '/api/v1/backgrounds/__proto__', undefined, 404, 'C2'],
    ['GET', `/api/v1/backgrounds/${long}`, undefined, 404, 'C2'],
    ['POST', '/api/v1/auth/login', { emailOrUsername: { $ne: null }, password: 'x' }, 400, 'C21'],
    ['POST', '/api/v1/auth/login', ['a'], 400, 'C21'],
    ['POST', '/api/v1/auth/login', { password: 'x' }, 400, 'C5'],
    ['POST', '/api/v1/auth/login', { emailOrUsername: "' OR 1=1 --", password: "' OR 1=1 --" }, 400, 'A9'],
    [
      'POST',
      '/api/v1/auth/register',
      { fullname: '<b>', email: 'no address', password: 'engine1843', marketingConsent: false },
      400,
      'C21',
    ],
    [
      'POST',
      '/api/v1/actions',
      { actions: [{ action: 'UPDATE_USER_SETTINGS', identifiers: {}, payload: { language: 'en' } }] },
      401,
      'UNAUTHENTICATED',
    ],
    ['POST', '/api/v1/actions', { actions: [{ action: 'SUBMIT_LIST_ENTRY_FORM', identifiers: { listId: 1 }, payload: {} }] }, 400, 'C5'],
  ])('%s %s %o', async (method, path, body, status, code) => {
    const response = await ask(method, path, body);
    expect(response.status).toBe(status);
    expect(response.body.error).toMatchObject({ code, statusCode: status, description: expect.any(String) });
  });

  it('accepts only the host names of this machine, to prevent DNS rebinding', async () => {
    const { port } = new URL(service.url);
    const statusAs = (host: string) =>
      new Promise((resolve) =>
        get({ port, host: 'localhost', path: '/mails', headers: { host } }, (response) => resolve(response.statusCode)),
      );
    expect(await statusAs(`fendra.localhost:${port}`)).toBe(200);
    expect(await statusAs(`127.0.0.1:${port}`)).toBe(200);
    expect(await statusAs('localhost.example.com')).toBe(403);
  });

  it.each(['https://example.com/', '//example.com', 'javascript:alert(1)', 'http://localhost:1/'])('sends no token to %s', async (url) => {
    const response = await fetch(`${service.url}/api/v1/auth/google?redirectUrl=${encodeURIComponent(url)}`, { redirect: 'manual' });
    expect(response.status).toBe(400);
  });

  it('accepts the cookie only for files, and prevents scripts in them from running', async () => {
    const cookie = `access_token=${ada.token}`;
    expect((await ask('GET', '/api/v1/auth/currentuser', undefined, { cookie })).status).toBe(401);
    const { fileId } = (await ask('GET', '/api/v1/backgrounds')).body.find((background: { fileId: string | null }) => background.fileId);
    const response = await fetch(`${service.url}/api/v1/files/${fileId}`);
    expect(response.headers.get('content-security-policy')).toContain('sandbox');
    expect(response.headers.get('x-content-type-options')).toBe('nosniff');
  });
});

it('names the limit in the response to one request too many', async () => {
  const { token, id } = await signUp(service);
  const database = openDatabase(service.folder);
  const countAll = () => {
    for (;;) limitRequests(`user ${id}`, { setHeader: () => undefined as never });
  };
  expect(() => database.transaction(countAll)).toThrow('limit');
  database.close();
  const response = await fetch(`${service.url}/api/v1/users/me`, { headers: { authorization: `Bearer ${token}` } });
  const limits = ['limit', 'remaining'].map((name) => response.headers.get(`x-ratelimit-${name}`));
  expect([response.status, ...limits]).toEqual([429, '60000', '0']);
});

describe('the push socket', () => {
  it("sends changes to the user's other connections, but not to the sender or to strangers", async () => {
    const room = `tavrin_room_user_${ada.id}`;
    const sender = await connect(service, ada.token, [room]);
    const second = await connect(service, ada.token, [room]);
    const stranger = await connect(service, eve.token, [room]);
    const response = await ada.request('PUT', '/api/v1/users/me/settings', { language: 'en' }, { 'tavrin-spark-id': sender.id });
    expect(response.body.settings).toEqual({ language: 'en' });
    expect(await second.next()).toMatchObject({ messagetype: 'sync', modelName: 'me' });

    // without the header, all clients receive the push, so this is the first message
    await ada.request('PUT', '/api/v1/users/me/settings', { language: null });
    expect(await sender.next()).toMatchObject({ messagetype: 'sync', modelName: 'me' });
    expect(sender.messages).toEqual([]);
    expect(stranger.messages).toEqual([]);
    for (const { socket } of [sender, second, stranger]) socket.close();
  });

  it('closes a connection that it cannot serve, while a backup locks the database, and no other', async () => {
    const log = vi.spyOn(console, 'error').mockImplementation(() => {});
    const other = await connect(service, eve.token, [`tavrin_room_user_${eve.id}`]);
    const hear = async () => {
      await eve.request('PUT', '/api/v1/users/me/settings', { language: 'en' });
      expect(await other.next()).toMatchObject({ messagetype: 'sync', modelName: 'me' });
    };
    await hear();
    const backup = new (engine().DatabaseSync)(databaseFile(service.folder));
    backup.exec('BEGIN IMMEDIATE');
    const { socket } = await connect(service, ada.token, [`tavrin_room_user_${ada.id}`]);
    await new Promise((resolve) => socket.on('close', resolve));
    backup.exec('ROLLBACK');
    backup.close();
    await hear();
    other.socket.close();
    log.mockRestore();
  });

  it('tells visitors of a public list who has changed it, without the e-mail address', async () => {
    const { id: workspaceId } = (await ada.request('POST', '/api/v1/workspaces', { name: 'Work' })).body;
    const { id, shortId } = (await ada.request('POST', `/api/v1/workspaces/${workspaceId}/lists`, { name: 'Open' })).body;
    await ada.request('PUT', `/api/v1/lists/${id}/publish`, {});
    const visitor = await connect(service, null, [`tavrin_room_list_${id}`], [shortId]);
    await ada.request('PUT', `/api/v1/lists/${id}`, { name: 'Renamed' });
    const { data, user } = await visitor.next();
    expect([data.name, user.fullname, user.email]).toEqual(['Renamed', 'Ada', undefined]);
    visitor.socket.close();
  });

  it('sends visitors only the entries of public lists whose link they name', async () => {
    const { id: workspaceId } = (await ada.request('POST', '/api/v1/workspaces', { name: 'Work' })).body;
    const [open, other, closed] = await Promise.all(
      ['Open', 'Other', 'Closed'].map(
        async (name) => (await ada.request('POST', `/api/v1/workspaces/${workspaceId}/lists`, { name })).body,
      ),
    );
    for (const { id } of [open, other]) await ada.request('PUT', `/api/v1/lists/${id}/publish`, {});
    const headers = { 'tavrin-links': open.shortId };
    const read = async (lists: { id: number }[], headers?: Record<string, string>) =>
      (await ask('POST', '/api/v1/users/me/entries', { sources: lists.map(({ id }) => ({ listId: id })) }, headers)).status;
    expect(await read([open])).toBe(404);
    const statuses = [[open], [other], [closed], [open, closed]].map((lists) => read(lists, headers));
    expect(await Promise.all(statuses)).toEqual([200, 404, 404, 404]);
    expect((await ask('GET', `/api/v1/workspaces/${workspaceId}/lists`, undefined, headers)).body).toMatchObject([{ id: open.id }]);
  });
});

it('shows the content of sent e-mails as text', async () => {
  const email = '"<img/src=x>"@example.com';
  await ask('POST', '/api/v1/auth/register', {
    fullname: '<script>alert(1)</script>',
    email,
    password: 'engine1843',
    marketingConsent: false,
  });
  const { body } = await ask('GET', '/mails');
  expect(body).toContain('src=x');
  expect(body).not.toMatch(/<img|<script/);
});

describe('simulated failures', () => {
  it('reject a request, or drop the connection after handling it', async () => {
    const disturb = (kind: string) =>
      ask('PUT', '/test/disturbances', { disturbances: [{ request: 'PUT /api/v1/users/me/settings', kind, times: 1 }] });
    const change = (value: number) => ada.request('PUT', '/api/v1/users/me/settings', { value });
    const stored = async () => (await ada.request('GET', '/api/v1/auth/currentuser')).body.settings.value;
    await disturb('refuse');
    expect((await change(1)).body.error.code).toBe('S1');
    expect(await stored()).toBeUndefined();
    await disturb('cut');
    await expect(change(2)).rejects.toThrow();
    expect(await stored()).toBe(2);
    expect((await change(3)).status).toBe(200);
  });
});

it('starts with sample users, also if one has another name, or if somebody has signed up with an address of theirs', async () => {
  vi.stubEnv('TAVRIN_SEED_PASSWORD', password);
  const log = vi.spyOn(console, 'error').mockImplementation(() => {});
  const restart = async ({ close, folder }: TestService) => {
    await close();
    return startService({ folder });
  };
  try {
    const seeded = await startService({ keep: true });
    const user = await logIn(seeded, 'user@tavrin.localhost');
    await user.request('PUT', '/api/v1/users/me/changeProfile', { username: 'uma' });
    await (await restart(seeded)).close();
    expect(log).not.toHaveBeenCalled();

    vi.stubEnv('TAVRIN_SEED_PASSWORD', '');
    const empty = await startService({ keep: true });
    await signUp(empty, 'Eve', { email: 'visitor1@example.org' });
    vi.stubEnv('TAVRIN_SEED_PASSWORD', password);
    const started = await restart(empty);
    expect(await logIn(started, 'visitor1@example.org')).toMatchObject({ id: expect.any(Number) });
    await started.close();
  } finally {
    vi.unstubAllEnvs();
    log.mockRestore();
  }
});
