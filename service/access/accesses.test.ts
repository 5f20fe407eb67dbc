/*
 * Tests the sharing of lists through requests to a running service: accesses by role, by password
 * and by e-mail invitation, the transfer of ownership, and the messages that members receive. One
 * service with three users is started for all tests, and each test makes its own list so that
 * accesses to it start fresh. Requests go through `ask` where the answer matters, and through
 * `codeOf` where an error code is expected. The last test sends a table of forbidden changes and
 * compares the accesses before and after.
 */
import { afterAll, beforeAll, describe, expect, it } from 'vitest';
import { request, signUp, type TestService, type TestUser } from '../../tests/fixtures/service';
import { ask, codeOf, connect, makeList, meet, startWith, type TestList, uuid } from '../testing';

let service: TestService;
let ada: TestUser;
let eve: TestUser;
let carl: TestUser;
/**
 * Holds the uuids by which Ada shares with Eve and Carl. Ada herself has no entry, so `share`
 * cannot be used for her.
 */
const uuids = new Map<TestUser, string>();

beforeAll(async () => {
  [service, ada, eve, carl] = await startWith('Ada', 'Eve', 'Carl');
  uuids.set(eve, await meet(ada, eve)).set(carl, await meet(ada, carl));
});
afterAll(() => service.close());

/**
 * Shares as Ada, so the list must be one that she may share. `values` comes last and can override
 * each default. Without a `roleId`, the service chooses the role.
 */
const share = (list: TestList, user: TestUser, values: object = {}) =>
  ask(ada, 'POST', `${list.path}/accesses`, { uuid: uuid(), userUUID: uuids.get(user), groupUUID: null, ...values });

describe('access to a list', () => {
  it('members keep their roles until they are removed or leave', async () => {
    const list = await makeList(ada);
    // C2 is the answer while Eve has no access at all. Once she can read the list, a forbidden
    // action gives A7 instead.
    expect(await codeOf(eve, 'GET', list.path)).toBe('C2');
    const { access, users } = await share(list, eve, { roleId: 'readOnlyListUser' });
    expect([access.roleId, users.map(({ id }: any) => id)]).toEqual(['readOnlyListUser', [eve.id]]);
    expect((await ask(eve, 'GET', 'users/me/workspacesWithLists')).flatMap(({ lists }: any) => lists.map(({ id }: any) => id))).toContain(
      list.id,
    );
    expect(await codeOf(eve, 'POST', `${list.path}/entries`, {})).toBe('A7');

    // Accesses can be addressed by uuid, as here, or by id, as in the tests below.
    await ask(ada, 'PUT', `${list.path}/accesses/${access.uuid}`, { roleId: 'listUser' });
    expect((await ask(eve, 'POST', `${list.path}/entries`, {})).listId).toBe(list.id);

    // With the same role, Eve may not remove the owner's access, but may remove her own, which is
    // how a member leaves.
    expect(await codeOf(eve, 'DELETE', `${list.path}/accesses/${(await ownerOf(list)).uuid}`)).toBe('A7');
    await ask(eve, 'DELETE', `${list.path}/accesses/${access.uuid}`);
    expect(await codeOf(eve, 'GET', list.path)).toBe('C2');
  });

  it('names everybody who can open the list, also through its workspace', async () => {
    const list = await makeList(ada);
    // Compares as sets because the order of the people does not matter.
    const peopleOf = async () => new Set((await ask(ada, 'GET', `${list.path}/users`)).map(({ id }: any) => id));
    await share(list, eve);
    expect(await peopleOf()).toEqual(new Set([ada.id, eve.id]));
    await ask(ada, 'POST', `workspaces/${list.workspaceId}/accesses`, { userUUID: uuids.get(carl) });
    expect(await peopleOf()).toEqual(new Set([ada.id, eve.id, carl.id]));
    // Carl's access is to the workspace, and `userIdsOf` counts such accesses only while the
    // visibility is not 0. He drops out, while Eve stays through her access to the list itself.
    await ask(ada, 'PUT', `${list.path}/visibility`, { visibility: 0 });
    expect(await peopleOf()).toEqual(new Set([ada.id, eve.id]));
  });

  // Declared after tests that use it, which works because their bodies run only once the whole
  // `describe` callback has finished.
  const ownerOf = async (list: TestList) =>
    (await ask(ada, 'GET', `${list.path}/accesses`)).accesses.find(({ roleId }: any) => roleId === 'listOwner');

  it('notifies the members who can see its accesses, and the new member, immediately', async () => {
    const list = await makeList(ada);
    const rooms = (user: TestUser) => [`tavrin_room_user_${user.id}`];
    const [owner, member, stranger] = [
      await connect(service, ada.token, rooms(ada)),
      await connect(service, eve.token, rooms(eve)),
      await connect(service, carl.token, rooms(carl)),
    ];
    const { access } = await share(list, eve);
    // Waits for exactly `count` messages, in the order of arrival. It does not notice further
    // ones, but these stay queued and would come first in the next call for the same socket.
    const seen = async (socket: typeof owner, count: number) => {
      const messages = [];
      while (messages.length < count) messages.push(await socket.next());
      return messages.map(({ messagetype, modelName, action }) => `${messagetype} ${modelName} ${action}`);
    };
    expect(await seen(owner, 1)).toEqual(['push list-accesses create']);
    expect(await seen(member, 3)).toEqual(['push list-accesses create', 'sync accesses update', 'push notifications create']);
    // a user who has just lost access is only notified that their own accesses have changed
    await ask(ada, 'DELETE', `${list.path}/accesses/${access.id}`);
    expect(await seen(member, 1)).toEqual(['sync accesses update']);

    // publishing a list does not notify people without access to it
    await ask(ada, 'PUT', `lists/${list.id}/publish`, {});
    await share(list, carl);
    // This is the first read from Carl's socket. A message about the publishing, or about Eve's
    // access, would arrive before this one and fail the test.
    expect(await seen(stranger, 1)).toEqual(['push list-accesses create']);
    for (const { socket } of [owner, member, stranger]) socket.close();
  });

  it('a list has one owner, who changes only by a transfer and then becomes an administrator', async () => {
    const list = await makeList(ada);
    const owner = await ownerOf(list);
    // Even the owner can neither remove nor downgrade the owner's access, as the list would be
    // left without one.
    expect(await codeOf(ada, 'DELETE', `${list.path}/accesses/${owner.id}`)).toBe('E3');
    expect(await codeOf(ada, 'PUT', `${list.path}/accesses/${owner.id}`, { roleId: 'listUser' })).toBe('E3');
    // Eve starts with restrictions so that the transfer has something to clear: an owner has none,
    // as expected below.
    await share(list, eve, { roleId: 'listUser', elementRestrictions: { mode: 'DENY_LIST', elementIds: [] } });
    // The path takes the id of the user, not of an access. Both accesses remain and only change
    // roles.
    expect((await ask(ada, 'PUT', `${list.path}/owner/${eve.id}`)).created_by).toBe(eve.id);
    const { accesses } = await ask(eve, 'GET', `${list.path}/accesses`);
    expect(accesses.map(({ userId, roleId, elementRestrictions }: any) => [userId, roleId, elementRestrictions ?? null])).toEqual([
      [ada.id, 'listAdmin', null],
      [eve.id, 'listOwner', null],
    ]);
    // Ada can take the list back because she administers its organization. Administrators of the list itself cannot.
    await ask(ada, 'PUT', `${list.path}/owner/${ada.id}`);
    expect(await codeOf(eve, 'PUT', `${list.path}/owner/${eve.id}`)).toBe('A7');
  });

  it('a password opens the list, and is never returned', async () => {
    const list = await makeList(ada);
    await list.add('Behind a door');
    const providerData = { name: 'Guests', password: 'sesame', expires_at: null };
    const { access } = await ask(ada, 'POST', `${list.path}/accesses`, { provider: 'PASSWORD', roleId: 'readOnlyListUser', providerData });
    // Searching the serialized answers finds the password or its hash at any depth, both on
    // creation and when listing.
    expect(JSON.stringify([access, await ask(ada, 'GET', `${list.path}/accesses`)])).not.toMatch(/sesame|passwordHash/);

    // Sent without a token, since the password is the only proof. The token in the answer stands
    // for the access, not for a user.
    const open = (password: string) => request(service.url, 'PUT', `/api/v1/auth/accesses/${access.uuid}/password`, { password });
    expect((await open('wrong')).body.error.code).toBe('A9');
    const { token } = (await open('sesame')).body;
    const visit = (path: string) => request(service.url, 'GET', `/api/v1/${path}`, undefined, { authorization: `Bearer ${token}` });
    expect((await visit(`users/me/accesses/${access.id}`)).body.id).toBe(access.id);
    expect((await visit(`${list.path}/entries/search?query=`)).body[0].displayString).toBe('Behind a door');
    // activities of people without an account contain the name of the access
    await ask(ada, 'PUT', `${list.path}/accesses/${access.id}`, { roleId: 'listUser' });
    const headers = { authorization: `Bearer ${token}` };
    // The token was issued before the role changed and still works, so visitors need not enter the
    // password again.
    const said = await request(service.url, 'POST', `/api/v1/users/me/${list.path}/activities`, { message: 'Hello' }, headers);
    expect(said.body).toMatchObject({ userId: null, originData: { accessName: 'Guests' } });
    await ask(ada, 'DELETE', `${list.path}/accesses/${access.id}`);
    expect((await visit(list.path)).status).toBeGreaterThanOrEqual(400);
  });

  it('invites new users by e-mail once, and adds existing users by their e-mail address', async () => {
    const list = await makeList(ada, [{ name: 'Who', elementcategory: 14 }]);
    const invited = await ask(ada, 'POST', `${list.path}/invites`, { email: 'New.Person@example.com', name: 'New Person' });
    // The address is stored in lower case, so the second invitation, written differently, finds
    // the same person. The first name is kept, not "Again".
    expect([invited.registered_at, invited.email]).toEqual([null, 'new.person@example.com']);
    expect((await ask(ada, 'POST', `${list.path}/invites`, { email: 'new.person@example.com', name: 'Again' })).id).toBe(invited.id);
    expect((await ask(ada, 'GET', `${list.path}/invites`)).map(({ userId, name }: any) => [userId, name])).toEqual([
      [invited.id, 'New Person'],
    ]);

    const key = `${list.byName.Who.uuid}_persons`;
    await list.add('Task', { [key]: [invited.id, ada.id] });
    // Replaces the person in the accesses and also in the entries, at the same position:
    // `[invited, ada]` becomes `[eve, ada]`.
    await ask(ada, 'PUT', `${list.path}/users/${invited.id}/replace`, { replacementUserId: eve.id });
    const held = (await ask(ada, 'GET', `${list.path}/accesses`)).accesses.map(({ userId }: any) => userId);
    expect([held, (await list.byTitle()).Task[key]]).toEqual([
      [ada.id, eve.id],
      [eve.id, ada.id],
    ]);
  });
});

it('rejects changes that break the rules of sharing, and stores nothing', async () => {
  const [list, foreign] = [await makeList(ada), await makeList(eve)];
  const { access } = await share(list, carl, { roleId: 'listAdmin' });
  // Dan has not met Ada, so knowing his uuid or id must not be enough to share with him.
  const stranger = await signUp(service, 'Dan');
  const hidden = { mode: 'DENY_LIST', elementIds: [list.byName.Title.id] };
  const dan = (await ask(stranger, 'GET', 'users/me')).uuid;
  // Each list is read by its own owner, because Ada gets C2 for Eve's.
  const state = async () => [await ask(ada, 'GET', `${list.path}/accesses`), await ask(eve, 'GET', `${foreign.path}/accesses`)];
  // Taken after Carl's access is created, as that belongs to the expected state.
  const before = await state();
  const cases: [string, string, string, object | undefined, string][] = [
    ['a second owner', 'POST', `${list.path}/accesses`, { userUUID: uuids.get(eve), roleId: 'listOwner' }, 'C21'],
    ['an owner by a change', 'PUT', `${list.path}/accesses/${access.id}`, { roleId: 'listOwner' }, 'C21'],
    ['a role of something else', 'POST', `${list.path}/accesses`, { userUUID: uuids.get(eve), roleId: 'workspaceOwner' }, 'C21'],
    ['restrictions for who may share', 'PUT', `${list.path}/accesses/${access.id}`, { elementRestrictions: hidden }, 'C21'],
    [
      'an administrator by password',
      'POST',
      `${list.path}/accesses`,
      { provider: 'PASSWORD', roleId: 'listAdmin', providerData: { name: 'x', password: 'y' } },
      'C21',
    ],
    ['a password access without one', 'POST', `${list.path}/accesses`, { provider: 'PASSWORD', providerData: { name: 'x' } }, 'C5'],
    ['nobody', 'POST', `${list.path}/accesses`, {}, 'C5'],
    ['a uuid that is taken', 'POST', `${list.path}/accesses`, { uuid: access.uuid, userUUID: uuids.get(eve) }, 'C14'],
    ['somebody who has one already', 'POST', `${list.path}/accesses`, { userUUID: uuids.get(carl) }, 'C14'],
    ['a stranger whose id was guessed', 'POST', `${list.path}/accesses`, { userUUID: dan }, 'C2'],
    ['a stranger as owner', 'PUT', `${list.path}/owner/${stranger.id}`, undefined, 'C2'],
    ['an access of another list', 'DELETE', `${list.path}/accesses/${before[1].accesses[0].id}`, undefined, 'C2'],
    ['an address that is none', 'POST', `${list.path}/invites`, { email: 'x', name: 'x' }, 'C21'],
    ['another user’s list', 'POST', `${foreign.path}/accesses`, { userUUID: uuids.get(carl) }, 'C2'],
  ];
  // The requests can run at once because none should change anything. `Promise.all` keeps the
  // order of the cases, and the description beside each code names the failing case.
  const answers = await Promise.all(cases.map(async ([what, method, path, body]) => [what, await codeOf(ada, method, path, body)]));
  expect(answers).toEqual(cases.map(([what, , , , code]) => [what, code]));
  // Also catches a request that is refused after part of it was already stored.
  expect(await state()).toEqual(before);
});
