import { afterAll, beforeAll, describe, expect, it } from 'vitest';
import { makeOperator, request, signUp, type TestService, type TestUser } from '../../tests/fixtures/service';
import { openDatabase } from '../db/database';
import { organizations } from '../db/tables';
import { ask, codeOf, connect, makeList, meet, startWith, uuid } from '../testing';

let service: TestService;
let ada: TestUser;
let eve: TestUser;
let carl: TestUser;
let home: string;
const organizationOf = async (user: TestUser) => (await ask(user, 'GET', 'users/me')).organizationId;

beforeAll(async () => {
  [service, ada] = await startWith('Ada');
  // sign up one after the other, because people are sorted by their ids
  eve = await signUp(service, 'Eve');
  carl = await signUp(service, 'Carl');
  home = `organizations/${await organizationOf(ada)}`;
  for (const user of [eve, carl]) {
    await meet(ada, user);
    await ask(ada, 'POST', `${home}/members`, { userId: user.id });
  }
  await ask(ada, 'PUT', `${home}/permissions`, { allowManualProvisioning: true });
});
afterAll(() => service.close());

const makeGroup = async (name: string) => (await ask(ada, 'POST', `${home}/groups`, { name })).group;
const put = (group: any, kind: 'users' | 'subgroups', id: number) =>
  ask(ada, 'POST', `${home}/groups/${group.id}/${kind}`, kind === 'users' ? { userId: id } : { subgroupId: id });

describe('groups', () => {
  it('give all members their rights, also through nested groups, and cannot contain themselves', async () => {
    const [outer, middle, inner] = [await makeGroup('Outer'), await makeGroup('Middle'), await makeGroup('Inner')];
    await put(outer, 'subgroups', middle.id);
    await put(middle, 'subgroups', inner.id);
    await put(inner, 'users', eve.id);
    expect(await codeOf(ada, 'POST', `${home}/groups/${inner.id}/subgroups`, { subgroupId: outer.id })).toBe('E3');
    expect(await codeOf(ada, 'POST', `${home}/groups/${inner.id}/subgroups`, { subgroupId: inner.id })).toBe('E3');

    const list = await makeList(ada);
    const { users, groups } = await ask(ada, 'POST', `${list.path}/accesses`, { groupUUID: outer.uuid, roleId: 'readOnlyListUser' });
    expect([users.map(({ id }: any) => id), groups.map(({ name }: any) => name)]).toEqual([[eve.id], ['Outer', 'Middle', 'Inner']]);
    expect((await ask(eve, 'GET', list.path)).id).toBe(list.id);
    expect(await codeOf(carl, 'GET', list.path)).toBe('C2');

    const before = (await ask(eve, 'GET', 'users/me/resources-updated-at')).accesses;
    await ask(ada, 'DELETE', `${home}/groups/${outer.id}/subgroups/${middle.id}`);
    expect(await codeOf(eve, 'GET', list.path)).toBe('C2');
    expect((await ask(eve, 'GET', 'users/me/resources-updated-at')).accesses).not.toBe(before);
    await ask(ada, 'DELETE', `${home}/groups/${outer.id}`);
    expect((await ask(ada, 'GET', `${list.path}/accesses`)).accesses).toHaveLength(1);
  });

  it('everybody who shares a list with a group hears of its members and its end', async () => {
    const [list, outer, inner] = [await makeList(ada), await makeGroup('Outer'), await makeGroup('Inner')];
    await ask(ada, 'POST', `${list.path}/accesses`, { groupUUID: outer.uuid, roleId: 'readOnlyListUser' });
    await put(outer, 'subgroups', inner.id);
    const { next, socket } = await connect(service, ada.token, [`tavrin_room_user_${ada.id}`]);
    const nextAccess = async (): Promise<any> => {
      const { modelName, action, data } = await next();
      return modelName === 'list-accesses' ? [action, ...data.users.map(({ id }: any) => id)] : nextAccess();
    };
    await put(inner, 'users', eve.id);
    expect(await nextAccess()).toEqual(['update', eve.id]);
    await ask(ada, 'DELETE', `${home}/groups/${inner.id}`);
    expect(await nextAccess()).toEqual(['update']);
    await ask(ada, 'DELETE', `${home}/groups/${outer.id}`);
    expect(await nextAccess()).toEqual(['delete']);
    socket.close();
  });

  it('the group of all members is updated automatically and cannot be edited', async () => {
    const all = async () => (await ask(ada, 'GET', `${home}/resources`)).groups.find(({ isAllUsers }: any) => isAllUsers);
    const { id, userIds, roleId } = await all();
    expect([userIds, roleId]).toEqual([[ada.id, eve.id, carl.id], 'organizationUser']);
    expect(await codeOf(ada, 'DELETE', `${home}/groups/${id}`)).toBe('E3');
    expect(await codeOf(ada, 'DELETE', `${home}/groups/${id}/users/${eve.id}`)).toBe('E3');
    await ask(carl, 'DELETE', `${home}/members/${carl.id}`);
    expect((await all()).userIds).toEqual([ada.id, eve.id]);
    await ask(ada, 'POST', `${home}/members`, { userId: carl.id });
  });
});

it('distinguishes members, guests and managed users', async () => {
  const guest = await signUp(service, 'Gil');
  const list = await makeList(ada);
  await ask(ada, 'POST', `${list.path}/accesses`, { userUUID: await meet(ada, guest), roleId: 'listUser' });
  const made = await ask(ada, 'POST', `${home}/users`, { name: 'Mia Managed', email: 'mia@example.com' });
  const resources = await ask(ada, 'GET', `${home}/resources`);
  expect(resources.users.map(({ id, roleId }: any) => [id, roleId])).toEqual([
    [ada.id, 'organizationOwner'],
    [eve.id, 'organizationUser'],
    [carl.id, 'organizationUser'],
    [made.id, 'organizationUser'],
  ]);
  expect(resources.externalUsers.map(({ id, roleId }: any) => [id, roleId])).toEqual([[guest.id, undefined]]);
  expect(resources.accesses.find(({ userId }: any) => userId === guest.id)).toMatchObject({ accessType: 'LIST', listId: list.id });

  // members without rights to manage the organization see none of its other lists
  expect((await ask(eve, 'GET', `${home}/resources`)).lists).toEqual([]);

  const users = [
    { email: 'mia@example.com', name: 'x' },
    { email: 'new@example.com', name: 'Nora' },
  ];
  const imported = await ask(ada, 'POST', `${home}/users/import`, { users });
  expect(imported).toMatchObject({
    createdUsers: [{ fullname: 'Nora' }],
    existingOrganizationUsers: [{ id: made.id }],
    existingExternalUsers: [],
  });

  // the managed user signs in through the link in the e-mail, adds data, and is then removed without it
  const mails = (await request(service.url, 'GET', '/mails')).body;
  const [, shortId, hash] = /organization-invite\/(\w+)\/([^"<\s]+)/.exec(mails.slice(mails.indexOf('mia@example.com')))!;
  const confirm = { userShortId: shortId, hash, password: 'engine1843' };
  expect((await request(service.url, 'POST', '/api/v1/organization-invites/confirm', confirm)).body).toEqual({ email: 'mia@example.com' });
  const { body } = await request(service.url, 'POST', '/api/v1/auth/login', { emailOrUsername: 'mia@example.com', password: 'engine1843' });
  const mia: TestUser = {
    ...body.user,
    request: (method, path, content) => request(service.url, method, path, content, { authorization: `Bearer ${body.token}` }),
  };
  const work = await makeList(mia);
  await ask(ada, 'DELETE', `${home}/users/${mia.id}`);
  expect((await ask(ada, 'GET', work.path)).created_by).toBe(ada.id);
  expect((await mia.request('GET', '/api/v1/users/me')).status).toBe(401);

  await ask(ada, 'DELETE', `${home}/users/${guest.id}/accesses`);
  expect(await codeOf(guest, 'GET', list.path)).toBe('C2');
});

it('takes over a user who agrees, only once', async () => {
  await ask(ada, 'POST', `${home}/acquisition`, { userId: carl.id });
  const mails = (await request(service.url, 'GET', '/mails')).body;
  const [, organizationId, hash] = /organization-acquisition\/(\d+)\/([^"<\s]+)/.exec(mails)!;
  expect((await ask(carl, 'GET', `users/me/organization-acquisition/${organizationId}/${hash}`)).organization.name).toBe('Ada');
  const confirm = (user: TestUser) =>
    codeOf(user, 'POST', 'users/me/organization-acquisition/confirm', { organizationId: Number(organizationId), hash });
  expect([await confirm(eve), await confirm(carl), await confirm(carl)]).toEqual(['E2', undefined, 'E2']);
  expect(await organizationOf(carl)).toBe(Number(organizationId));
  // only the organization that manages him can let him go to another one
  await meet(eve, carl);
  const acquire = { userId: carl.id };
  expect(await codeOf(eve, 'POST', `organizations/${await organizationOf(eve)}/acquisition`, acquire)).toBe('FORBIDDEN_BY_ORGANIZATION');
});

it('removing a role also removes the person from the groups of the organization', async () => {
  const group = await makeGroup('Leavers');
  const list = await makeList(ada);
  const leaver = await signUp(service, 'Lea');
  await meet(ada, leaver);
  const { access } = await ask(ada, 'POST', `${home}/accesses`, { userId: leaver.id, roleId: 'organizationUser' });
  await ask(ada, 'POST', `${home}/groups/${group.id}/users`, { userId: leaver.id });
  await ask(ada, 'POST', `${list.path}/accesses`, { groupUUID: group.uuid, roleId: 'listUser' });
  expect(await codeOf(leaver, 'GET', list.path)).toBeUndefined();
  await ask(ada, 'DELETE', `${home}/accesses/${access.id}`);
  expect(await codeOf(leaver, 'GET', list.path)).toBe('C2');
});

it('keeps the choices of two administrators who switch different editions or activities at the same time', async () => {
  const chosen = [
    { installableApps: { pemmo: false } },
    { hideActivitiesInMode: { list: true } },
    { installableApps: { quillory: false } },
    { hideActivitiesInMode: { user: true, list: false } },
  ];
  await Promise.all(chosen.map((settings) => ask(ada, 'PUT', `${home}/settings`, settings)));
  expect((await ask(ada, 'GET', `${home}/details`)).settings).toMatchObject({
    installableApps: { pemmo: false, quillory: false },
    hideActivitiesInMode: { user: true },
  });
});

it('is named in the mail that invites a new member', async () => {
  const owner = await signUp(service, 'Olga');
  const id = await organizationOf(owner);
  await makeOperator(owner);
  await owner.request('PUT', `/api/internal/admin/organizations/${id}`, { showAsOrganization: true });
  await ask(owner, 'PUT', `organizations/${id}`, { name: 'Harbour Works' });
  await ask(owner, 'POST', `organizations/${id}/members/invites`, { email: 'new.hand@example.com', name: 'Nils' });
  const mails = (await request(service.url, 'GET', '/mails?to=new.hand@example.com')).body;
  expect(mails).toContain('Olga wants to work with you in the organization “Harbour Works”.');
});

it('can restrict access to its lists to its own IP addresses', async () => {
  const list = await makeList(ada);
  const comment = await ask(ada, 'POST', `users/me/${list.path}/activities`, { uuid: uuid(), message: 'Hello' });
  const restrict = (...addresses: string[]) => codeOf(ada, 'PUT', `${home}/settings`, { ipAddressRestrictions: [{ addresses }] });
  expect([await restrict('10.0.0.0/8'), await restrict('somewhere')]).toEqual(['C21', 'C21']);
  const restrictStored = (ipAddressRestrictions: { addresses: string[] }[]) => {
    const database = openDatabase(service.folder);
    database.transaction(() => {
      const { id, settings } = organizations.get(Number(home.split('/')[1]))!;
      organizations.update(id, { settings: { ...settings, ipAddressRestrictions } });
    });
    database.close();
    // the server keeps computed rights until it changes something itself
    return ask(carl, 'POST', 'workspaces', { name: 'Other' });
  };
  const alarmDate = new Date(Date.now() + 1000).toISOString();
  const reminder = { uuid: uuid(), listId: list.id, entryId: (await list.add('Secret')).id, alarmDate };
  await ask(ada, 'POST', 'users/me/reminders', { reminders: [reminder] });
  const { messages, socket } = await connect(service, ada.token, [`tavrin_room_user_${ada.id}`]);
  await ask(ada, 'POST', `${list.path}/accesses`, { userUUID: await meet(ada, eve), roleId: 'listUser' });
  const newsOfEve = async () => (await ask(eve, 'GET', 'users/me/resources-updated-at')).notifications;
  const before = await newsOfEve();
  await restrictStored([{ addresses: ['10.0.0.0/8'] }]);
  // clients that lack the notification have to load it later
  expect(await newsOfEve()).not.toBe(before);
  expect(await ask(ada, 'GET', 'users/me/lists-without-workspace-access')).toEqual([]);
  // its title and the notification tell something about the list
  const heard = (name: string) => messages.filter(({ modelName }) => modelName === name);
  await expect.poll(() => [...heard('reminders'), ...heard('notifications')]).toMatchObject([{ data: null }, { data: null }]);
  socket.close();
  // clients keep a change that is refused for this reason, but drop it if its record is gone
  const react = (user: TestUser) => codeOf(user, 'POST', `activities/${comment.uuid}/reactions`, { uuid: uuid(), emoji: '👍' });
  expect([await react(ada), await react(carl)]).toEqual(['A5', 'C2']);
  await restrictStored([]);
  expect(await newsOfEve()).toBe(before);
  expect(await restrict('127.0.0.0/8', '::1')).toBeUndefined();
  expect((await ask(ada, 'GET', list.path)).id).toBe(list.id);
  expect((await ask(ada, 'PUT', `${home}/settings`, { ipAddressRestrictions: [] })).settings.ipAddressRestrictions).toEqual([]);
});

it('can exclude strangers from its lists', async () => {
  const guest = await signUp(service, 'Gus');
  const [list, userUUID] = [await makeList(ada), await meet(ada, guest)];
  const roleId = 'listUser';
  const published = await makeList(ada);
  await ask(ada, 'PUT', `${published.path}/publish`);
  await ask(ada, 'PUT', `${home}/settings`, { preventExternalUserAccesses: true });
  // visitors of a form see nothing
  await ask(ada, 'PUT', `${list.path}/publish`, { roleId: 'writeOnlyListUser' });
  // what was published before stays
  await ask(ada, 'PUT', `${published.path}/publish`, { roleId });
  await ask(ada, 'PUT', `${published.path}/unpublish`);
  const providerData = { name: 'Press', password: 'sesame' };
  const codes = [
    await codeOf(ada, 'PUT', `${published.path}/publish`),
    await codeOf(ada, 'PUT', `${list.path}/publish`, { roleId }),
    await codeOf(ada, 'POST', `${list.path}/accesses`, { provider: 'PASSWORD', providerData }),
    await codeOf(ada, 'POST', `${list.path}/accesses`, { userUUID, roleId }),
    await codeOf(ada, 'POST', `${list.path}/invites`, { email: 'nobody@example.com', name: 'Nobody' }),
    await codeOf(ada, 'PUT', `${list.path}/owner/${guest.id}`),
    await codeOf(ada, 'POST', `${list.path}/accesses`, { userUUID: await meet(ada, eve), roleId }),
  ];
  expect(codes).toEqual([...Array(6).fill('FORBIDDEN_BY_ORGANIZATION'), undefined]);
  await ask(ada, 'PUT', `${home}/settings`, { preventExternalUserAccesses: false });
});

it('rejects requests that members and strangers may not send, and stores nothing', async () => {
  const dan = await signUp(service, 'Dan');
  const foreign = `organizations/${await organizationOf(dan)}`;
  const group = await makeGroup('Closed');
  const { access } = await ask(ada, 'POST', `${home}/groups`, { name: 'Other' });
  const state = async () => [
    await ask(ada, 'GET', `${home}/resources`),
    await ask(ada, 'GET', `${home}/accesses`),
    await ask(ada, 'GET', `${home}/details`),
  ];
  const before = await state();
  const owner = before[1].accesses.find(({ roleId }: any) => roleId === 'organizationOwner');
  const cases: [string, TestUser, string, string, object | undefined, string][] = [
    ['a stranger reads it', dan, 'GET', `${home}/resources`, undefined, 'C2'],
    ['a member reads its secrets', eve, 'GET', `${home}/details`, undefined, 'A7'],
    ['a member makes a group', eve, 'POST', `${home}/groups`, { name: 'x' }, 'A7'],
    ['a member gives roles', eve, 'PUT', `${home}/accesses/${access.id}`, { roleId: 'organizationAdmin' }, 'A7'],
    ['a member throws another out', eve, 'DELETE', `${home}/members/${carl.id}`, undefined, 'A7'],
    ['a second owner', ada, 'PUT', `${home}/accesses/${access.id}`, { roleId: 'organizationOwner' }, 'C21'],
    ['the owner leaves', ada, 'DELETE', `${home}/members/${ada.id}`, undefined, 'E3'],
    ['the owner is demoted', ada, 'PUT', `${home}/accesses/${owner.id}`, { roleId: 'organizationUser' }, 'E3'],
    ['a stranger by a guessed id', ada, 'POST', `${home}/members`, { userId: dan.id }, 'C2'],
    ['a stranger in a group', ada, 'POST', `${home}/groups/${group.id}/users`, { userId: dan.id }, 'C2'],
    ['a group of another organization', dan, 'POST', `${foreign}/groups/${group.id}/users`, { userId: dan.id }, 'C2'],
    ['the account of somebody who is not managed', ada, 'DELETE', `${home}/users/${eve.id}`, undefined, 'C2'],
    ['the name of somebody who is not managed', ada, 'PUT', `${home}/users/${eve.id}`, { fullname: 'x' }, 'C2'],
    ['sign-on without a certificate', ada, 'PUT', `${home}/saml`, { samlIsEnabled: true, samlLoginUrl: 'https://x.example' }, 'C21'],
    ['no way to sign in', ada, 'PUT', `${home}/permissions`, { canUsersLoginWithPassword: false }, 'NO_SIGN_IN_LEFT'],
    ['sign-on through a script', ada, 'PUT', `${home}/saml`, { samlLoginUrl: 'javascript:alert(1)' }, 'C21'],
    ['a role for a known uuid', ada, 'POST', `${home}/accesses`, { uuid: access.uuid, userId: eve.id, roleId: 'organizationUser' }, 'C14'],
    [
      'a list shared with a foreign group',
      dan,
      'POST',
      `${(await makeList(dan)).path}/accesses`,
      { uuid: uuid(), groupUUID: group.uuid },
      'C2',
    ],
  ];
  const answers = await Promise.all(cases.map(async ([what, user, method, path, body]) => [what, await codeOf(user, method, path, body)]));
  expect(answers).toEqual(cases.map(([what, , , , , code]) => [what, code]));
  expect(await state()).toEqual(before);
});
