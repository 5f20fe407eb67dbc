/*
 * Starts real services and SDK instances and checks that a person's new name, new e-mail address
 * or ended account reaches the copies other devices hold. The first test follows one device
 * through three sessions on the same store, so it covers pushed changes, changes missed while
 * closed, and what was written to the store. The second compares two devices whose users reach the
 * same list in different ways. Both read the data through resource handlers after the list state
 * is loaded, and poll, because changes arrive some time after the request that caused them.
 */
import { afterAll, beforeAll, expect, test, vi } from 'vitest';
import { makeEntry, makeField, makeList, shareList } from '../../../tests/fixtures/lists';
import { ask, confirmEmail, meet, password, signUp, startService, type TestService } from '../../../tests/fixtures/service';
import { CODES } from '../../shared/records';
import { makeStore, startSdk, type TestSdk } from '../testing';

/**
 * Retries while the check throws or rejects, so a check has to use expect; one that merely
 * returned false would pass at once.
 */
const until = (check: () => unknown) => vi.waitFor(check, { timeout: 20_000, interval: 10 });

let service: TestService;
beforeAll(async () => {
  for (const method of ['info', 'debug', 'warn'] as const) vi.spyOn(console, method).mockImplementation(() => {});
  service = await startService();
});
afterAll(async () => {
  await service.close();
  vi.restoreAllMocks();
});

test('a new name and the end of an account reach entries, activities and members on other devices, also after a time offline', async () => {
  const [ada, eve, zoe] = await Promise.all(['Ada', 'Eve', 'Zoe'].map((name) => signUp(service, name)));
  const list = await makeList(ada);
  const people = await makeField(ada, list, 'People', 'Persons');
  for (const member of [eve, zoe]) await shareList(ada, list, member);
  const entry = await makeEntry(zoe, list, 'Nails');
  // Assigning Zoe gives the entry a list of persons and adds an activity with changedData.persons,
  // two of the places where her name is copied.
  await ask(zoe, 'PUT', `lists/${list.id}/entries/${entry.id}`, { [`${people.uuid}_persons`]: [zoe.id] });
  await ask(zoe, 'POST', `users/me/lists/${list.id}/activities`, { message: 'Done' });

  const store = makeStore();
  const of = { listId: list.id };
  // Collects six copies of one name from entry, activities and members. The optional chaining
  // turns a missing record into undefined, so the comparison reports which copy is absent instead
  // of ending in a TypeError.
  const shown = async ({ components: { inMemoryDb, resourceHandlers } }: TestSdk) => {
    await inMemoryDb.ensureListStateIsLoaded(of);
    const data = inMemoryDb.getData();
    const [nails] = Object.values(resourceHandlers.LIST_ENTRIES.get(data, of) ?? {}) as Record<string, any>[];
    const activities: any[] = Object.values(resourceHandlers.ACTIVITIES.get(data, of) ?? {});
    const changes = activities.map(({ changedData }) => changedData);
    return {
      person: nails?.[`${people.uuid}_persons_sort`][0].displayname,
      author: nails?.created_by_displayname,
      comment: activities.find(({ userId }) => userId === zoe.id)?.userDisplayname,
      added: changes.find((change) => change?.user?.id === zoe.id)?.user.fullname,
      assigned: changes.find((change) => change?.persons)?.persons.valueToAsStrings[0],
      member: data.users?.find(({ id }) => id === zoe.id)?.displayname,
    };
  };
  // Comparing with this object requires all six copies to agree; a single copy with the former
  // name makes the check fail.
  const everywhere = (name: string) => ({ person: name, author: name, comment: name, added: name, assigned: name, member: name });

  const first = startSdk({ url: service.url, store });
  await first.command('loginViaToken', { token: eve.token });
  await first.command('requestSocketRoom', `tavrin_room_user_${eve.id}`);
  await first.command('syncAllUserResources');
  await first.command('createListSynchronization', { ...of, activitiesFilter: CODES.activityFilters.NONE });
  await until(() => expect(first.components.inMemoryDb.isListAvailableOffline(of)).toBe(true));
  await until(async () => expect(await shown(first)).toEqual(everywhere('Zoe')));
  await ask(zoe, 'PUT', 'users/me/changeProfile', { fullname: 'Zoe Quell' });
  await until(async () => expect(await shown(first)).toEqual(everywhere('Zoe Quell')));
  await first.command('syncAllUserResources');
  first.close();

  await ask(zoe, 'DELETE', 'users/me', { password });
  const second = startSdk({ url: service.url, store });
  // The account ended while no SDK was running, so the second session begins with the name stored
  // by the first. Only the synchronization after this line brings the news.
  expect(await shown(second)).toEqual(everywhere('Zoe Quell'));
  await second.command('syncAllUserResources');
  await until(async () => expect(await shown(second)).toEqual(everywhere('Deleted user')));
  second.close();
  // This session gets no service url, so the names it shows have to come from the store. That
  // proves the second session saved them and did not just change them in memory.
  const third = startSdk({ store });
  await until(async () => expect(await shown(third)).toEqual(everywhere('Deleted user')));
  third.close();
});

test('a new name reaches guests of a list in the workspace, and a new e-mail address reaches its members', async () => {
  const [ada, eve, zoe] = await Promise.all(['Ada', 'Eve', 'Zoe'].map((name) => signUp(service, name)));
  const list = await makeList(ada);
  // Zoe joins the workspace, while Eve gets access to the single list only. This difference is why
  // the new address is later expected on the device of Ada, a member of the workspace.
  await ask(ada, 'POST', `workspaces/${list.workspaceId}/accesses`, { uuid: crypto.randomUUID(), userUUID: await meet(ada, zoe) });
  await shareList(ada, list, eve);
  const people = await makeField(ada, list, 'People', 'Persons');
  const key = `${people.uuid}_persons`;
  await makeEntry(zoe, list, 'Nails', { [key]: [zoe.id] });

  const of = { listId: list.id };
  // Each device has a store of its own, so neither can find names that the other one saved.
  const devices = [ada, eve].map((user) => ({ user, sdk: startSdk({ url: service.url, store: makeStore() }) }));
  for (const { user, sdk } of devices) {
    await sdk.command('loginViaToken', { token: user.token });
    await sdk.command('requestSocketRoom', `tavrin_room_user_${user.id}`);
    await sdk.command('syncAllUserResources');
    await sdk.command('createListSynchronization', of);
    await until(() => expect(sdk.components.inMemoryDb.isListAvailableOffline(of)).toBe(true));
  }
  const shown = async ({ components: { inMemoryDb, resourceHandlers } }: TestSdk) => {
    await inMemoryDb.ensureListStateIsLoaded(of);
    const [nails] = Object.values(resourceHandlers.LIST_ENTRIES.get(inMemoryDb.getData(), of) ?? {}) as Record<string, any>[];
    return nails[`${key}_sort`][0];
  };
  await ask(zoe, 'PUT', 'users/me/changeProfile', { fullname: 'Zoe Quell' });
  for (const { sdk } of devices) await until(async () => expect(await shown(sdk)).toMatchObject({ displayname: 'Zoe Quell' }));

  const email = `second.${zoe.id}@example.com`;
  await ask(zoe, 'POST', 'users/me/emails', { email, password });
  await confirmEmail(service, email, zoe);
  const { emails } = await ask(zoe, 'GET', 'users/me');
  // The address is made primary through its shortId, which has to be looked up in Zoe's own user
  // record after the confirmation.
  const { shortId } = emails.find((one: { email: string }) => one.email === email);
  await ask(zoe, 'PUT', `emails/${shortId}/setToPrimary`, { password });
  // Index 0 is Ada's device. Eve is a guest of the list, and nothing is checked about the address
  // on her device.
  await until(async () => expect(await shown(devices[0].sdk)).toMatchObject({ email }));
  for (const { sdk } of devices) sdk.close();
});
