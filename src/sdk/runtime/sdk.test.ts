/*
 * Exercises a whole SDK through its commands, loaders and events: signing in and out, pushes
 * between devices, reloading of changed resources, races between requests, and the fallback to
 * stored data. Some tests use a real service. Others simulate the server with a fetch function,
 * mainly through startWithResponses, which lets a test change, delay or fail each answer and see
 * which paths were requested. Instances come from start(), which records them so that afterEach
 * can close them even if a test fails.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { makeList } from '../../../service/testing';
import { ask, meet, signUp, startService, type TestService } from '../../../tests/fixtures/service';
import { tavrinSDKConstants } from '../../shared/sdkConstants';
import { wait } from '../../shared/utils/wait';
import type { SeenEvent } from '../testing';
import { makeStore, startSdk, type TestSdk } from '../testing';

const running: TestSdk[] = [];
const start = (options: Parameters<typeof startSdk>[0]) => {
  const sdk = startSdk(options);
  running.push(sdk);
  return sdk;
};

beforeEach(() => {
  for (const method of ['info', 'debug', 'warn', 'error'] as const) vi.spyOn(console, method).mockImplementation(() => {});
});
afterEach(() => {
  // splice(0) returns the instances and empties the list at once, so no instance is left over for
  // the next test. Those that a test has closed itself are closed a second time here.
  for (const sdk of running.splice(0)) sdk.close();
  vi.restoreAllMocks();
});

async function withService(run: (service: TestService) => Promise<void>) {
  const service = await startService();
  // The service is closed even if the test fails, and the failure still reaches the test runner.
  await run(service).finally(() => service.close());
}

const isChangeOf = (resource: string) => (event: { name: string; resource?: string }) =>
  event.name === 'resourceChanged' && event.resource === resource;

test('all specified commands exist, and no others', () => {
  // The constants are copied before sorting, because sort() changes an array in place and other
  // code shares this one.
  expect(Object.keys(start({}).components.commands).sort()).toEqual([...tavrinSDKConstants.commands].sort());
});

test('a new browser can sign in, and a start without a connection keeps the stored data', () =>
  withService(async (service) => {
    const store = makeStore();
    const email = `grace.${Date.now()}@example.com`;
    const first = start({ url: service.url, store });
    expect(await first.load('ACCESS_TOKEN')).toBeUndefined();
    await first.command('register', { fullname: 'Grace', email, password: 'cobol1959', marketingConsent: false });
    await expect(first.command('login', { emailOrUsername: email, password: 'wrong' })).rejects.toMatchObject({ code: 'A9' });
    const { user, token } = await first.command('login', { emailOrUsername: email, password: 'cobol1959' });
    // The list covers everything since the start, so neither the registration nor the refused
    // sign-in may have published a resource. The token comes before the user.
    expect(first.events.filter(({ name }) => name === 'resourceChanged').map(({ resource }) => resource)).toEqual([
      'ACCESS_TOKEN',
      'CURRENT_USER',
    ]);
    // Puts an unsent change straight into the store, to see whether a start without a connection
    // leaves it there.
    const queue = [{ action: 'UPDATE_LIST', uuid: 'u' }];
    await first.components.tavrinIndexedDB.keyValueStore.setItem('tavrin-offline-storage-queue', queue);
    first.close();

    // This start gets no service url, so the token and the user have to come from the store.
    const second = start({ store });
    expect(await second.load('ACCESS_TOKEN')).toBe(token);
    expect(second.components.inMemoryDb.getData()).toMatchObject({ currentUser: { id: user.id, fullname: 'Grace' } });
    expect(await second.components.tavrinIndexedDB.keyValueStore.getItem('tavrin-offline-storage-queue')).toMatchObject(queue);
    // The SDK has to know that it is offline before the sign-out is tried, because the expected
    // error is the one for that case.
    await second.event(({ name, onLine }) => name === 'onlineStatusChanged' && !onLine);
    // a failed sign-out does not delete local data
    await expect(second.command('logout')).rejects.toMatchObject({ code: 'S6', descriptionId: 'ERRORS.LOGOUT_OFFLINE' });
    expect(await second.load('ACCESS_TOKEN')).toBe(token);

    // Unlike logout, this command works without a connection. It has to clear the token and the
    // user before it tells the pages.
    await second.command('internalLogout');
    expect(second.events.slice(-3)).toMatchObject([
      { token: null },
      { user: null },
      { name: 'legacyEvent', args: ['tavrin-user-logged-out'] },
    ]);
    second.close();
    // Now the service can be reached again, and still no token may come back from the store.
    expect(await start({ store, url: service.url }).load('ACCESS_TOKEN')).toBeFalsy();
  }));

test('a change on one device arrives on the other one', () =>
  withService(async (service) => {
    const ada = await signUp(service);
    const [desk, phone] = [1, 2].map(() => start({ url: service.url }));
    for (const sdk of [desk, phone]) {
      await sdk.command('loginViaToken', { token: ada.token });
      await sdk.command('requestSocketRoom', `tavrin_room_user_${ada.id}`);
    }
    const isChanged = (event: SeenEvent) => isChangeOf('CURRENT_USER')(event) && event.user.timezone === 'Europe/London';
    // repeat the change, because the phone may not have joined the room yet
    await vi.waitUntil(
      async () => {
        await desk.command('changeTimezone', 'Europe/London');
        // waitUntil ends when the function returns something truthy, whereas waitFor ends when it
        // no longer throws.
        return phone.events.some(isChanged);
      },
      { timeout: 10_000 },
    );
    const { user } = await phone.event(isChanged);
    // The event and the data in memory have to agree, otherwise the pages would show something
    // else after loading again.
    expect(phone.components.inMemoryDb.getData().currentUser).toEqual(user);
  }));

test('receives changes again after signing out and in', () =>
  withService(async (service) => {
    const account = { emailOrUsername: `grace.${Date.now()}@example.com`, password: 'cobol1959' };
    const [desk, phone] = [1, 2].map(() => start({ url: service.url }));
    await desk.command('register', {
      fullname: 'Grace',
      email: account.emailOrUsername,
      password: account.password,
      marketingConsent: false,
    });
    const { user } = await desk.command('login', account);
    await phone.command('login', account);
    await phone.command('requestSocketRoom', `tavrin_room_user_${user.id}`);
    await phone.command('logout');
    await phone.command('login', account);
    // the next page requests the room as well, but the SDK assumes that it has already joined it
    await phone.command('requestSocketRoom', `tavrin_room_user_${user.id}`);
    // The optional chaining is needed here because signing out publishes the current user as null.
    const isChanged = (event: SeenEvent) => isChangeOf('CURRENT_USER')(event) && event.user?.timezone === 'Europe/London';
    await vi.waitUntil(
      async () => {
        await desk.command('changeTimezone', 'Europe/London');
        return phone.events.some(isChanged);
      },
      { timeout: 10_000 },
    );
  }));

/** Starts an SDK with a simulated server, and records the requested paths. */
function startWithResponses(answers: Record<string, unknown>) {
  const requests: string[] = [];
  const fetch = async (url: any, { method = 'get' } = {}) => {
    // Paths are recorded without the prefix of the API, so '/api/v1/users/me' becomes 'users/me'.
    // A path outside of the API, such as '/alive', keeps its slash.
    const path = new URL(url).pathname.replace('/api/v1/', '');
    // These two are answered for all tests and not recorded, so that the expected requests stay
    // short.
    if (path === 'elementcategories' || path === 'backgrounds') return Response.json([{ id: 1 }]);
    if (path === '/alive') return new Response(null, { status: 204 });
    // The request is recorded before its answer is awaited, so a test can notice a request that is
    // still in progress.
    requests.push(method === 'get' ? path : `${method} ${path}`);
    // The answer is looked up when the request arrives. A promise as an answer delays the
    // response, and a rejected one makes fetch fail as it does without a network.
    const response = await answers[path];
    // Deleting an answer therefore simulates a refusal by the server, while null or an empty
    // object is a regular response.
    return response === undefined ? Response.json({ error: { code: 'C2' } }, { status: 404 }) : Response.json(response);
  };
  const sdk = start({ fetch: fetch as typeof globalThis.fetch });
  // Each call returns the requests since the previous call and forgets them. They are sorted
  // because parallel requests have no fixed order; duplicates remain visible.
  return { sdk, answers, asked: () => requests.splice(0).sort() };
}

test('a new browser that could not reach the server at first signs in as soon as it responds', async () => {
  let isAway = true;
  const answers: Record<string, unknown> = {
    elementcategories: [{ id: 1, name: 'Textfield' }],
    backgrounds: [{ id: 2 }],
    'auth/login': { user: { id: 5 }, token: 'secret' },
  };
  const fetch = async (url: any) => {
    if (isAway) throw new TypeError('Failed to fetch');
    // Paths without an answer get null with a successful status, not an error.
    return Response.json(answers[new URL(url).pathname.replace('/api/v1/', '')] ?? null);
  };
  const sdk = start({ fetch: fetch as typeof globalThis.fetch });
  // The first load reports the failure of the start. The same SDK has to recover from it later
  // without being started again.
  await expect(sdk.load('ACCESS_TOKEN')).rejects.toMatchObject({ message: 'Failed to fetch' });
  isAway = false;
  await sdk.command('login', { emailOrUsername: 'grace', password: 'cobol1959' });
  expect(await sdk.load('ACCESS_TOKEN')).toBe('secret');
  // The categories were not available at the start either, so they must have been requested again
  // after the connection returned.
  expect(await sdk.load('ELEMENTCATEGORIES')).toMatchObject([{ id: 1, name: 'Textfield' }]);
});

test('only reloads resources that have changed', async () => {
  const access = (resourceId: number) => ({ resourceType: 'list', resourceId, uuid: `a${resourceId}` });
  const stamps = { accesses: '1', workspaces: '1', lists: '1', userViews: null, notifications: '1' };
  const { sdk, answers, asked } = startWithResponses({
    'users/me/resources-updated-at': stamps,
    'users/me/sync-accesses': [access(1), access(2)],
    'users/me/workspacesWithLists': [{ id: 1, lists: [] }],
    'users/me/new-notifications-in-minimal-format': [{ id: 7 }],
  });
  const sync = async (changed: object) => {
    // Object.assign changes the shared stamps, so each change stays in force for the calls that
    // follow. After sync({ lists: '2' }), a call with {} still reports '2' for the lists.
    answers['users/me/resources-updated-at'] = Object.assign(stamps, changed);
    await sdk.command('syncAllUserResources');
    // The timestamps are requested by each synchronization, so they say nothing about what was
    // reloaded and are left out.
    return asked().filter((path) => path !== 'users/me/resources-updated-at');
  };
  // synchronizing the accesses also needs the workspaces, and shares the request
  const [accesses, workspaces] = ['users/me/sync-accesses', 'users/me/workspacesWithLists'];
  // Four timestamps are new, but lists and workspaces come from the same path, so there are three
  // requests. The views have no timestamp and are not requested.
  expect(await sync({})).toEqual(['users/me/new-notifications-in-minimal-format', accesses, workspaces]);
  expect(await sync({})).toEqual([]);
  // Only the timestamp of the lists went from '1' to '2', so the accesses are not loaded again.
  expect(await sync({ lists: '2' })).toEqual([workspaces]);

  expect(await sync({ accesses: '2' })).toEqual([accesses, workspaces]);
  await sdk.command('syncAccesses');
  // this call uses the request that has started in the meantime
  await sdk.command('syncWorkspacesWithLists');
  // Two commands were called, yet the path of the workspaces appears once, because the second
  // command shared the request that the first had started.
  expect(asked()).toEqual([accesses, workspaces]);

  // failed requests are repeated the next time
  delete answers[workspaces];
  await expect(sync({ workspaces: '3' })).rejects.toMatchObject({ code: 'C2' });
  // Discards the requests of the failed attempt, so that the next check sees only the repetition.
  asked();
  answers[workspaces] = [];
  // No timestamp has changed since the failure. The request is made all the same, because the
  // failed one must not count as done.
  expect(await sync({})).toEqual([workspaces]);
  // even if the timestamps are the former ones again
  delete answers[workspaces];
  await expect(sync({ workspaces: '4' })).rejects.toMatchObject({ code: 'C2' });
  asked();
  answers[workspaces] = [];
  // The timestamp went from '3' to '4' and back to '3', the value of the last successful request.
  // Comparing it with that value alone would skip a reload that is still due.
  expect(await sync({ workspaces: '3' })).toEqual([workspaces]);

  // The user has lost an access and got it back, and the request in between has failed.
  const held = answers[accesses];
  delete answers[accesses];
  await expect(sdk.command('syncAccesses')).rejects.toMatchObject({ code: 'C2' });
  answers[accesses] = held;
  asked();
  await sdk.command('syncAccesses');
  await sdk.command('syncWorkspacesWithLists');
  // The accesses are the same as before the failure, so a comparison with the stored ones shows no
  // difference. The workspaces still have to be reloaded, because they may have changed in
  // between.
  expect(asked()).toEqual([accesses, workspaces]);
});

test('a hidden list disappears, a restored one appears, and a workspace stays that passes to another organization', () =>
  withService(async (service) => {
    const [ada, ben, tom] = await Promise.all(['Ada', 'Ben', 'Tom'].map((name) => signUp(service, name)));
    // Ben reaches the first list through the workspace, and the second one through an access of
    // his own. The second is hidden and deleted before his SDK starts.
    const [list, single] = [await makeList(ada), await makeList(ada)];
    const benUuid = await meet(ada, ben);
    await ask(ada, 'POST', `workspaces/${list.workspaceId}/accesses`, { userUUID: benUuid, roleId: 'workspaceUser' });
    await ask(ada, 'PUT', `lists/${single.id}/visibility`, { visibility: 0 });
    await ask(ada, 'POST', `lists/${single.id}/accesses`, { userUUID: benUuid, roleId: 'listUser' });
    await ask(ada, 'DELETE', `lists/${single.id}`);

    const sdk = start({ url: service.url });
    await sdk.command('loginViaToken', { token: ben.token });
    await Promise.all([sdk.command('syncAllUserResources'), sdk.command('getOrganizations')]);
    await sdk.command('requestSocketRoom', `tavrin_room_user_${ben.id}`);
    const listIds = () => sdk.components.inMemoryDb.getData().workspacesWithLists?.flatMap(({ lists }) => lists.map(({ id }) => id));
    await vi.waitFor(() => expect(listIds()).toEqual([list.id]));

    const renamed = () => sdk.components.inMemoryDb.getData().workspacesWithLists?.some(({ name }) => name === 'New');
    // repeat the change, because the SDK may not have joined the room yet
    await vi.waitUntil(async () => {
      await ask(ada, 'PUT', `workspaces/${list.workspaceId}`, { name: 'New' });
      return renamed();
    }, 10_000);
    await ask(ada, 'PUT', `deprecated-lists/${single.id}/restore`);
    await vi.waitFor(() => expect(listIds()).toEqual([list.id, single.id]), { timeout: 5000 });
    await ask(ada, 'PUT', `lists/${list.id}/visibility`, { visibility: 0 });
    // Hiding the first list takes it away from Ben, who has no access of his own to it. The
    // restored one stays, although it is hidden as well.
    await vi.waitFor(() => expect(listIds()).toEqual([single.id]), { timeout: 5000 });

    const isAskedToLoad = ({ name, args }: SeenEvent) => name === 'legacyEvent' && args[0] === 'tavrin-organization-changed';
    // None of the changes so far may ask the pages to load the organizations again, so the event
    // awaited below can only come from the new owner.
    expect(sdk.events.filter(isAskedToLoad)).toEqual([]);
    // a new owner takes the workspace along if no list is hidden
    await ask(ada, 'PUT', `lists/${list.id}/visibility`, { visibility: 1 });
    await ask(ada, 'PUT', `workspaces/${list.workspaceId}/owner/${await meet(ada, tom)}`);
    await sdk.event(isAskedToLoad);
  }));

test('ignores accesses that arrive after those of a later request', async () => {
  const path = 'users/me/sync-accesses';
  const access = (resourceId: number) => ({ resourceType: 'LIST', resourceId, uuid: `a${resourceId}` });
  // The empty function only satisfies the type checker. The executor of a promise runs at once, so
  // respond is replaced before anything can call it.
  let respond: (response: unknown) => void = () => {};
  const late = new Promise((resolve) => {
    respond = resolve;
  });
  const { sdk, answers, asked } = startWithResponses({ [path]: late, 'users/me/workspacesWithLists': [] });
  const earlier = sdk.command('syncAccesses');
  // The first request has to be on its way before the answer is replaced, otherwise it would
  // receive the new answer and nothing would be late.
  await vi.waitUntil(() => asked().includes(path));
  answers[path] = [access(1), access(2)];
  await sdk.command('syncAccesses');
  // The earlier request now returns one access, after the later one has already brought two.
  // Storing it would lose the second access.
  respond([access(1)]);
  await earlier;
  expect(sdk.components.inMemoryDb.getData().accesses).toHaveLength(2);
});

test('reloads the lists if the server refuses one, and again when it no longer does', async () => {
  // These timestamps are used again at the end of the test, as if the device had returned to its
  // first place.
  const here = { accesses: '1', workspaces: '1', lists: '1' };
  const workspaces = [{ id: 1, uuid: 'w', lists: [{ id: 1, uuid: 'l', workspaceId: 1 }] }];
  const { sdk, answers, asked } = startWithResponses({
    'multiple-lists/updated-at': {},
    'users/me/resources-updated-at': here,
    'users/me/sync-accesses': [],
    'users/me/workspacesWithLists': workspaces,
  });
  const held = () => sdk.components.inMemoryDb.getData().workspacesWithLists;
  await sdk.command('syncAllUserResources');
  expect(held()).toEqual(workspaces);

  // at another IP address
  Object.assign(answers, {
    'users/me/resources-updated-at': { accesses: '2', workspaces: null, lists: null },
    'users/me/workspacesWithLists': [],
  });
  asked();
  await sdk.command('ensureSynchronizations', { listIds: [1], workspaceIds: [] });
  // The server returned no timestamp for list 1, which has to make the SDK reload the lists
  // although nobody asked for a full synchronization.
  await vi.waitFor(() => expect(held()).toEqual([]));
  expect(asked()).toContain('users/me/sync-accesses');

  Object.assign(answers, { 'users/me/resources-updated-at': here, 'users/me/workspacesWithLists': workspaces });
  await sdk.command('syncAllUserResources');
  // The timestamps equal those of the first synchronization, but the refused state came in
  // between, so the lists have to be loaded once more.
  expect(held()).toEqual(workspaces);
});

test('removes the workspace of a list that was shared and lost since the timestamps were loaded', async () => {
  const workspace = (id: number) => ({ id, uuid: `w${id}`, lists: [{ id, uuid: `l${id}`, workspaceId: id }] });
  const path = 'users/me/workspacesWithLists';
  const { sdk, answers } = startWithResponses({
    'multiple-lists/updated-at': {},
    'users/me/resources-updated-at': { accesses: '1', workspaces: '1', lists: '1' },
    'users/me/sync-accesses': [],
    [path]: [workspace(1)],
  });
  const held = () => sdk.components.inMemoryDb.getData().workspacesWithLists?.map(({ id }) => id);
  await sdk.command('syncAllUserResources');
  answers[path] = [workspace(1), workspace(2)];
  await sdk.command('syncAccesses');
  // The new access alone makes the SDK load the workspaces; the timestamps were not requested
  // again.
  await vi.waitFor(() => expect(held()).toEqual([1, 2]));

  answers[path] = [workspace(1)];
  // The timestamps still have the values of the first synchronization, so they do not reveal that
  // list 2 is gone. The missing timestamp of the list itself does.
  await sdk.command('ensureSynchronizations', { listIds: [2], workspaceIds: [] });
  await vi.waitFor(() => expect(held()).toEqual([1]));
});

test('keeps a list that is created or shared while all lists are reloading', async () => {
  const [accesses, workspaces] = ['users/me/sync-accesses', 'users/me/workspacesWithLists'];
  const [home, pushed, shared] = [1, 2, 3].map((id) => ({ id, uuid: `l${id}`, workspaceId: 1, sortOrder: id }));
  const workspace = (...lists: object[]) => [{ id: 1, uuid: 'w', lists }];
  const { sdk, answers, asked } = startWithResponses({ [workspaces]: workspace(home), [accesses]: [] });
  await sdk.command('getWorkspacesWithListsForMe');
  asked();
  let respond: (response: unknown) => void = () => {};
  // Makes the next request for the workspaces wait until respond() is called. Replacing the answer
  // later affects only requests that start after that.
  const delayNext = () => {
    answers[workspaces] = new Promise((resolve) => {
      respond = resolve;
    });
  };
  const shown = () => sdk.components.inMemoryDb.getData().workspacesWithLists?.[0].lists.map(({ id }) => id);

  delayNext();
  const reading = sdk.command('syncWorkspacesWithLists');
  // The push has to arrive while the request is in progress, so the test waits until it has been
  // sent.
  await vi.waitUntil(() => asked().length);
  sdk.push({ messagetype: 'push', modelName: 'lists', action: 'create', data: pushed });
  await vi.waitFor(() => expect(shown()).toEqual([1, 2]));
  answers[workspaces] = workspace(home, pushed);
  // The slow response shows the state before the push and lacks list 2. Taking it over as it is
  // would remove the new list.
  respond(workspace(home));
  await reading;
  expect(shown()).toEqual([1, 2]);
  // Checks that the list did not vanish for a moment either. Events without a changed workspace
  // give undefined < 2, which is false, so they do not count.
  const isWithoutPushed = (event: SeenEvent) => isChangeOf('WORKSPACE')(event) && event.changes.changed?.lists.length < 2;
  expect(sdk.events.filter(isWithoutPushed)).toEqual([]);

  delayNext();
  // Not awaited, because the access to list 3 has to arrive while this request is still open.
  void sdk.command('syncWorkspacesWithLists');
  await vi.waitUntil(() => asked().includes(workspaces));
  answers[accesses] = [{ resourceType: 'list', resourceId: 3, uuid: 'a3' }];
  await sdk.command('syncAccesses');
  answers[workspaces] = workspace(home, pushed, shared);
  // The late response lacks the shared list, so the SDK has to end up with the newer state
  // nevertheless.
  respond(workspace(home, pushed));
  await vi.waitFor(() => expect(shown()).toEqual([1, 2, 3]));
});

test('guests load their lists again with every page, and without a connection see the stored ones', async () => {
  const path = 'users/me/workspacesWithLists';
  const home = [{ id: 1, uuid: 'w', lists: [] }];
  const { sdk, answers } = startWithResponses({ [path]: home });
  const load = () => sdk.command('getWorkspacesWithListsForMe');
  expect(await load()).toEqual(home);
  // A rejected promise makes fetch itself fail, which stands for a lost connection. A deleted
  // answer would be a refusal by the server.
  answers[path] = Promise.reject(new Error('Network request failed'));
  expect(await load()).toEqual(home);
  answers[path] = [];
  expect(await load()).toEqual([]);
  answers[path] = Promise.reject(new Error('Network request failed'));
  // An empty list is a stored result as well. It must not be mistaken for data that was never
  // loaded, which would make the command fail.
  expect(await load(), 'without workspaces').toEqual([]);
});

test('a list stays visible when it is moved to a workspace that was unknown to the member', async () => {
  const workspaces = 'users/me/workspacesWithLists';
  const list = { id: 1, uuid: 'l', workspaceId: 1 };
  const moved = { ...list, workspaceId: 2 };
  const { sdk, answers } = startWithResponses({ [workspaces]: [{ id: 1, uuid: 'w', lists: [list] }] });
  await sdk.command('getWorkspacesWithListsForMe');
  // The server already knows the move when the push arrives. The push names workspace 2, which the
  // device does not have, so the SDK has to load the workspaces to show the list.
  answers[workspaces] = [{ id: 2, uuid: 'x', lists: [moved] }];
  sdk.push({ messagetype: 'push', modelName: 'lists', action: 'update', data: moved });
  await vi.waitFor(() => expect(sdk.components.inMemoryDb.getData().workspacesWithLists).toEqual(answers[workspaces]));
});

test('reloaded tags are published with the changes that are not sent yet', async () => {
  const answers: Record<string, unknown> = {
    'users/me/resources-updated-at': { userTags: '1' },
    'users/me/tags-and-assignments': {
      tags: [{ id: 7, uuid: 't' }],
      tagAssignments: [{ id: 3, uuid: 'a', listId: 1, listEntryId: 2, tagIds: [] }],
    },
  };
  const fetch = async (url: any, { method = 'get' } = {}) =>
    method === 'get' ? Response.json(answers[new URL(url).pathname.replace('/api/v1/', '')] ?? [{ id: 1 }]) : new Promise(() => {});
  const sdk = start({ fetch: fetch as typeof globalThis.fetch });
  const { inMemoryDb, optimisticState } = sdk.components;
  await inMemoryDb.update('CURRENT_USER', {}, { id: 5 });
  await optimisticState.dispatch({ action: 'ASSIGN_USER_TAG', identifiers: {}, payload: { listId: 1, listEntryId: 2, tagId: 7 } });
  await sdk.command('syncAllUserResources');
  const last = (resource: string) => sdk.events.filter(isChangeOf(resource)).at(-1);
  expect(last('USER_TAGS')).toMatchObject({ userTags: [{ uuid: 't' }] });
  // The server sent no tags for this entry. Tag 7 comes from the unsent change, which has to be
  // applied on top of the reloaded data before it is published.
  expect(last('USER_TAG_ASSIGNMENTS')).toMatchObject({ userTagAssignments: [{ uuid: 'a', tagIds: [7] }] });
});

test('validates parameters before sending a request', async () => {
  const { sdk, asked } = startWithResponses({ '/webhooks': {}, webhooks: { id: 1 } });
  await sdk.load('ACCESS_TOKEN');
  // Each row holds a command, its wrong parameters and the expected error. An empty object accepts
  // any error, so those rows only require that the command fails.
  const bad: [string, unknown, object][] = [
    ['loginViaToken', { token: 5 }, {}],
    ['deleteThirdPartyWebhook', '5', { code: 'C5', description: 'Invalid webhookId.' }],
    ['getWebhooksForList', null, { code: 'C5', description: 'Invalid listId' }],
    ['getExternalOembedSnippet', {}, { code: 'C5', description: 'Missing resource url.' }],
    ['createThirdPartyWebhook', { triggerType: 1, listId: 1, url: 'https://a' }, {}],
    ['getBackground', { backgroundId: 1.5 }, {}],
  ];
  for (const [name, params, error] of bad) await expect(sdk.command(name, params)).rejects.toMatchObject(error);
  expect(asked()).toEqual([]);
  // The same call without a provider failed above, so it was the missing provider that was
  // refused.
  expect(await sdk.command('createThirdPartyWebhook', { provider: 'x', triggerType: 1, listId: 1, url: 'https://a' })).toEqual({ id: 1 });
});

test('a list without an offline copy receives missed changes', async () => {
  const element = { listId: 5, uuid: 'e' };
  // Both versions have the same uuid. One comes as created and the other as updated, so the SDK
  // has to choose.
  const [old, fresh] = [
    { uuid: 'a', text: 'old' },
    { uuid: 'a', text: 'fresh' },
  ];
  const { sdk } = startWithResponses({
    'lists/5/recently-changed-resources': {
      listEntriesDelta: null,
      listActivitiesDelta: { created: [fresh], updated: [old, { uuid: 'b' }], deprecated: [] },
      listElementsDelta: { created: [element], deprecated: [] },
    },
    'lists/6/recently-changed-resources': { listEntriesDelta: { created: [] }, listActivitiesDelta: null, listElementsDelta: null },
  });
  const { optimisticState, inMemoryDb } = sdk.components;
  // Both methods are replaced, so nothing is stored by them and only the arguments of the calls
  // are checked.
  const onActivities = vi.spyOn(optimisticState, 'onListActivitiesArrived').mockResolvedValue(null);
  const onEntries = vi.spyOn(optimisticState, 'onListEntriesArrived').mockResolvedValue(null);

  await sdk.command('updateRecentlyChangedResourcesOfList', { listId: 5, fromDate: '2024-01-01T10:00:00.000Z' });
  // The delta of the entries is null, which stands for changes that cannot be listed. The pages
  // then have to reload the entries.
  await sdk.event((event) => isChangeOf('LIST_ENTRIES')(event) && event.identifiers.listId === 5 && event.changes.reloadNeeded);
  await sdk.event((event) => isChangeOf('LIST_ELEMENTS')(event) && event.changes.added?.[0].uuid === 'e');
  expect(inMemoryDb.getData().elementsPerList[5]).toEqual({ e: element });
  // Created records come before updated ones, and the first with a uuid wins: fresh, old and b
  // become fresh and b.
  expect(onActivities).toHaveBeenCalledExactlyOnceWith({ listId: 5, listActivities: [fresh, { uuid: 'b' }], publishChanges: true });

  expect(await sdk.command('updateRecentlyChangedResourcesOfList', { listId: 6, fromDate: '2024' })).toBeNull();
  // An empty delta is still passed on, with no entries. The null delta of list 5 was not, which is
  // why there is exactly one call.
  expect(onEntries).toHaveBeenCalledExactlyOnceWith({ listId: 6, listEntries: [], publishChanges: true });
});

test('a changed field of a list without an offline copy is published once, regardless of the number of tabs, and each tab then reloads it once', async () => {
  const element = { listId: 5, uuid: 'e', name: 'Effort', updated_at: '2024-01-01T10:00:00.000Z' };
  let delay = 0;
  const { sdk, asked } = startWithResponses({
    'lists/5/recently-changed-resources': {
      listEntriesDelta: { created: [] },
      listElementsDelta: { created: [], updated: [element], deprecated: [] },
    },
    // each request returns another response
    get 'lists/5/elements'() {
      // This is a getter, so each lookup runs it again. The responses take 20, 40, 60 milliseconds
      // and so on, so the tabs do not finish together.
      delay += 20;
      return wait(delay).then(() => [element]);
    },
  });
  const tabs = Array.from({ length: 6 });
  await Promise.all(tabs.map(() => sdk.command('updateRecentlyChangedResourcesOfList', { listId: 5, fromDate: '2024-01-01' })));
  // Six tabs report the same change, but only the first may publish it; otherwise each event would
  // make all tabs reload.
  expect(sdk.events.filter(isChangeOf('LIST_ELEMENTS')).map(({ changes }) => changes)).toMatchObject([{ changed: [element] }]);
  await Promise.all(tabs.map(() => sdk.load('LIST_ELEMENTS', { listId: 5 })));
  // The record was not cleared before, so this also shows that the six updates themselves did not
  // request the fields.
  expect(asked().filter((path) => path.endsWith('lists/5/elements'))).toHaveLength(tabs.length);
});

test('uses stored data if the server does not respond', async () => {
  const { sdk, answers } = startWithResponses({ 'users/me/organizations': { organizations: [{ id: 3 }], myOrganizationId: 3 } });
  const organizations = await sdk.command('getOrganizations');
  delete answers['users/me/organizations'];
  // The fallback below can only work once the first result is held in memory.
  await vi.waitUntil(() => sdk.components.inMemoryDb.getData().organizations);
  expect(await sdk.command('getOrganizations')).toEqual(organizations);

  const dark = { id: 2, resourceTags: [{ tag: 'dark-default' }] };
  await sdk.components.inMemoryDb.update('BACKGROUNDS', {}, [{ id: 1, resourceTags: [] }, dark]);
  expect(await sdk.command('getDefaultBackground', { dark: true })).toEqual(dark);
  // Without a parameter the first background is chosen, which has no tag for dark mode.
  expect(await sdk.command('getDefaultBackground')).toMatchObject({ id: 1 });
  expect(await sdk.command('getBackground', { backgroundId: 2 })).toEqual(dark);
});
