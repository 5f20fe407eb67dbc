/*
 * Drives the operators' routes over HTTP against one service that all tests share, with Olaf as
 * operator and Ada and Bob as ordinary users. What a test creates stays for the later ones, and
 * the last test deletes Bob, whom the organization test needs, so the order matters. The admin
 * helper sends requests as Olaf and expects success; refusals are tested without it.
 */
import { afterAll, beforeAll, expect, it } from 'vitest';
import { makeOperator, type TestService, type TestUser } from '../../tests/fixtures/service';
import { ask, codeOf, makeList, startWith } from '../testing';

let service: TestService;
let olaf: TestUser;
let ada: TestUser;
let bob: TestUser;
beforeAll(async () => {
  [service, olaf, ada, bob] = await startWith('Olaf', 'Ada', 'Bob');
  await makeOperator(olaf);
});
afterAll(() => service.close());

async function admin(method: string, path: string, body?: unknown) {
  const response = await olaf.request(method, `/api/internal/admin/${path}`, body);
  // The response body serves as the assertion message, so an unexpected status shows what the
  // server answered.
  expect(response.status, JSON.stringify(response.body)).toBeLessThan(300);
  return response.body;
}

it('the statistics count the records in the database', async () => {
  // Taken before Ada creates anything, so her changes count as activity since this moment and she
  // is the one active user below.
  const since = new Date().toISOString();
  const before = await admin('GET', 'general-count-data');
  const list = await makeList(ada);
  for (const title of ['a', 'b']) await list.add(title);
  expect(await admin('GET', 'general-count-data')).toMatchObject({ lists: before.lists + 1, entries: before.entries + 2 });
  expect(await admin('GET', 'lists-sorted-by-entry-count')).toContainEqual({ id: list.id, name: 'Things', count: 2 });
  expect(await admin('GET', `user-activity-info-from-date?date=${since}`)).toEqual({
    active: 1,
    inactive: before.users - 1,
    deprecated: 0,
  });

  // A minute ahead, so everything done so far lies before it and nobody counts as active since.
  // Ada then passes a minimum of 2, while nobody reaches 500.
  const later = new Date(Date.now() + 60_000).toISOString();
  expect(await admin('GET', `lost-users/csv?date=${later}&minActivities=2`)).toContain(`\r\n${ada.id},Ada,`);
  expect(await admin('GET', `lost-users?date=${later}&minActivities=500`)).toEqual({ lostUsers: 0 });

  const query = { periodEnd: later.slice(0, 10), periodX: 5, periodY: 2, periodUnit: 'year', originProviders: ['none'] };
  const year = later.slice(0, 4);
  const { retention } = await admin('POST', 'retention', query);
  // Two yearly rows end with the current year, so index 1 is this year. Five columns were
  // requested, but future years are left out and one value remains.
  expect(retention[1]).toEqual({ date: year, total: before.users, values: [{ date: year, count: before.users }] });
  expect((await olaf.request('POST', '/api/internal/admin/retention', { ...query, periodY: 1e9 })).status).toBe(400);
});

it('an operator upgrades, freezes and fills an organization', async () => {
  const { emails } = await ask(ada, 'GET', 'users/me');
  const [{ id }] = (await admin('GET', `organizations?email=${emails[0].email}`)).organizations;
  await admin('PUT', `organizations/${id}`, { showAsOrganization: true });
  await admin('PUT', `organizations/${id}/freeze`, {});
  // 'ample.com' is only the tail of the domain in the next call and leaves one user, which shows
  // that a partial domain does not match.
  expect((await admin('PUT', `organizations/${id}/add-from-email-domain`, { domain: 'ample.com' })).users).toHaveLength(1);
  expect((await admin('PUT', `organizations/${id}/add-from-email-domain`, { domain: 'Example.com' })).users).toHaveLength(3);
  const { email } = await ask(bob, 'GET', 'users/me');
  const { organizations } = await admin('GET', `organizations?email=${email}`);
  expect(organizations.map(({ owner }: { owner: { fullname: string } }) => owner.fullname)).toEqual(['Bob', 'Ada']);
  const organization = await admin('PUT', `transfer/organizations/${id}/users/${bob.id}`, {});
  // The fields set by the earlier requests must survive the transfer, and Ada must remain the
  // owner.
  expect(organization).toMatchObject({ showAsOrganization: true, frozen_at: expect.any(String), owner: { fullname: 'Ada' } });
  expect((await ask(bob, 'GET', 'users/me')).organizationId).toBe(id);
});

it('deleting a background of the catalogue also removes it from lists that use it', async () => {
  const fields = { type: 'adminColor', theme: 'light', colorHex: '#fff', fileId: null, previewFileShortId: null, resourceTags: [] };
  const { id } = await admin('POST', 'backgrounds', fields);
  await ask(ada, 'PUT', 'users/me/settings', { desktopBackground: { backgroundId: id } });
  await admin('DELETE', `backgrounds/${id}`);
  // Only the id is cleared; the desktopBackground object itself stays in the settings.
  expect((await ask(ada, 'GET', 'users/me')).settings.desktopBackground.backgroundId).toBeNull();
});

it('only operators can see and delete accounts, and they see no secrets', async () => {
  // Sets a key first; otherwise the null below could simply mean that Bob has none.
  await ask(bob, 'PUT', 'users/me/apikey', { password: 'engine1843' });
  expect(await ask(olaf, 'GET', `users/${bob.id}`)).toMatchObject({ fullname: 'Bob', api_key: null });
  // The refused attempt comes first, while Bob still exists to be deleted.
  expect(await codeOf(ada, 'DELETE', `users/${bob.id}`)).toBe('A7');
  await ask(olaf, 'DELETE', `users/${bob.id}`);
  expect(await ask(olaf, 'GET', `users/${bob.id}`)).toBeNull();
});
