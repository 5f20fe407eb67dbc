import { afterEach, expect, test, vi } from 'vitest';
import { legacyEventsFor } from './events';
import { makeClient, settle } from './testing/sdkDouble';

afterEach(() => {
  vi.useRealTimers();
  vi.restoreAllMocks();
});

test('creating the client requests the access token first and the element categories once', async () => {
  const { sdk, store } = makeClient();
  expect(() => store.getEcMap()).toThrow('ecMap is not initialized, yet');
  expect(sdk.requests.map(({ resource }) => resource)).toEqual(['ACCESS_TOKEN', 'ELEMENTCATEGORIES']);
  expect((window as any).tavrin).toBe(store);
});

test('every request receives the response with its id', async () => {
  const { sdk, store } = makeClient();
  sdk.respondTo('getBackground', ({ params }) => ({ id: params.backgroundId }));
  const response = sdk.hold();
  const both = Promise.all([store.getBackground({ backgroundId: 1 }), store.getBackground({ backgroundId: 2 })]);
  response();
  expect(await both).toEqual([{ id: 1 }, { id: 2 }]);

  sdk.respondTo('login', () => Promise.reject({ code: 'A1', message: 'Wrong password' }));
  await expect(store.login({ emailOrUsername: 'ada', password: 'secret' })).rejects.toEqual({ code: 'A1', message: 'Wrong password' });
});

test('a request without a response logs a warning once, without secrets, and can still succeed', async () => {
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
  const errors = vi.spyOn(console, 'error').mockImplementation(() => {});
  const { sdk, store } = makeClient();
  sdk.respondTo('login', () => 'welcome');
  await vi.advanceTimersByTimeAsync(10);

  const response = sdk.hold();
  const done = vi.fn();
  store.login({ emailOrUsername: 'ada', password: 'secret' }).then(done);
  await vi.advanceTimersByTimeAsync(90000);
  expect(errors).toHaveBeenCalledOnce();
  expect(JSON.stringify(errors.mock.calls[0])).toContain('ada');
  expect(JSON.stringify(errors.mock.calls[0])).not.toContain('secret');

  response();
  await vi.advanceTimersByTimeAsync(10);
  expect(done).toHaveBeenCalledExactlyOnceWith('welcome');
});

test('the connection is a single record, and subscribers are only notified of changes', () => {
  const { sdk, store } = makeClient();
  const connection = store.getConnection();
  const heard = vi.fn();
  store.onConnectionChanged(heard);
  sdk.emit({ name: 'onlineStatusChanged', onLine: true, status: 200 });
  expect(heard).not.toHaveBeenCalled();
  sdk.emit({ name: 'onlineStatusChanged', onLine: false, status: 408 });
  expect(heard).toHaveBeenCalledExactlyOnceWith(connection);
  expect([store.isOnline(), connection.status]).toEqual([false, 408]);
});

test('the SDK is notified immediately that the user is active, but not of every key', () => {
  const { sdk } = makeClient();
  const countReports = () => sdk.requests.filter(({ type }) => type === 'userActivity').length;
  for (const event of [new KeyboardEvent('keydown'), new WheelEvent('wheel'), new KeyboardEvent('keydown')]) {
    document.body.dispatchEvent(event);
    expect(countReports()).toBe(1);
  }
});

test('finds queued actions by resource and identifiers, regardless of the order of their keys', () => {
  const { sdk, store } = makeClient();
  const queued = { uuid: 'a', action: 'UPDATE_LIST_ENTRY', resource: 'LIST_ENTRY', identifiers: { listId: 5, uuid: 'x' } };
  sdk.emit({ name: 'queueChanged', queue: [queued, { ...queued, uuid: 'b', action: 'DELETE_LIST_ENTRY' }] });
  const query = { resource: 'LIST_ENTRY', identifiers: { uuid: 'x', listId: 5 } };
  expect(store.getQueuedActionsFor(query)).toHaveLength(2);
  expect(store.getQueuedActionsFor({ ...query, action: 'UPDATE_LIST_ENTRY' })).toEqual([queued]);
  expect(store.isActionQueuedFor({ ...query, identifiers: { uuid: 'x', listId: '5' } })).toBe(false);
  expect(() => store.getQueuedActionsFor({ resource: 'LIST_ENTRY' } as any)).toThrow('identifiers is required');
});

const user = { id: 3 };
test.each([
  ['only a reload', { resource: 'LIST_ENTRIES', changes: { reloadNeeded: true } }, []],
  [
    'two kinds of change, in their order',
    { resource: 'LIST_ENTRIES', changes: { changed: [2], added: [1], removed: [], user } },
    [
      ['tavrin-collection-listentries-added', [1], user],
      ['tavrin-collection-listentries-changed', [2], user],
    ],
  ],
  ['comments', { resource: 'ACTIVITIES_PER_WORKSPACE', changes: { added: [1] } }, [['tavrin-activities-added', [1]]]],
  ['a list', { resource: 'LIST', changes: { changed: { id: 1 }, user } }, [['tavrin-list-changed', { list: { id: 1 }, user }]]],
  ['a workspace', { resource: 'WORKSPACE', changes: { removed: { id: 1 }, user } }, [['tavrin-workspace-removed', { id: 1 }]]],
  ['an organization', { resource: 'ORGANIZATION', identifiers: { id: 7 } }, [['tavrin-organization-changed', 7]]],
  ['an unnamed organization', { resource: 'ORGANIZATION', identifiers: {} }, []],
  ['what older screens do not follow', { resource: 'USER_TAGS', changes: { added: [1] } }, []],
])('legacy events of %s', (_, event, expected) => {
  expect(legacyEventsFor({ identifiers: {}, ...event } as any)).toEqual(expected);
});

test('calls with the same parameters share a pending request', async () => {
  const { sdk, store } = makeClient();
  sdk.respondTo('search', ({ params }) => params.query);
  const response = sdk.hold();
  const searches = ['ada', 'ada', 'bob'].map((query) => store.users().search({ query }));
  expect(sdk.sent('search')).toHaveLength(2);
  response();
  expect(await Promise.all(searches)).toEqual(['ada', 'ada', 'bob']);
  await store.users().search({ query: 'ada' });
  expect(sdk.sent('search')).toHaveLength(3);
});

test('a cached result is valid until its type of resource changes, and failures are not cached', async () => {
  const { sdk, store } = makeClient();
  const loadsOfLists = () => sdk.requests.filter(({ resource, function: name }) => resource === 'LIST' && name === 'load').length;
  await Promise.all([store.list({ id: 1 }).load(), store.list({ id: 1 }).load(), store.list({ id: 2 }).load()]);
  expect(loadsOfLists()).toBe(2);

  sdk.emit({ name: 'resourceChanged', resource: 'WORKSPACE', identifiers: { id: 4 }, changes: {} });
  await store.list({ id: 1 }).load();
  expect(loadsOfLists()).toBe(2);

  sdk.emit({ name: 'resourceChanged', resource: 'LIST', identifiers: { id: 2 }, changes: { changed: { id: 2 } } });
  sdk.respondTo('load', () => Promise.reject({ code: 'gone' }));
  await expect(store.list({ id: 1 }).load()).rejects.toEqual({ code: 'gone' });
  sdk.respondTo('load', () => ({ id: 1 }));
  expect(await store.list({ id: 1 }).load()).toEqual({ id: 1 });
  expect(loadsOfLists()).toBe(4);
});

test('cached fields of a list are valid until a user changes them, even if the SDK cannot apply the change', async () => {
  const { sdk, store } = makeClient();
  const elements = store.elements({ listId: 1 });
  sdk.respondTo('load', () => ['Title']);
  await elements.load();
  sdk.respondTo('load', () => ['Title', 'Price']);
  expect(await elements.load()).toEqual(['Title']);
  sdk.emit({ name: 'legacyEvent', args: ['tavrin-elements-might-be-outdated', { listId: 1 }] });
  expect(await elements.load()).toEqual(['Title', 'Price']);
});

test('a subscription only receives changes of its own resource, until it ends', async () => {
  const { sdk, store } = makeClient();
  const errors = vi.spyOn(console, 'error').mockImplementation(() => {});
  const entry = { listId: 5, uuid: 'x', name: 'mine' };
  const heard: unknown[] = [];
  store.entry({ listId: 5, uuid: 'x' }).subscribe(() => {
    throw new Error('a broken screen');
  });
  const end = store.entry({ listId: 5, uuid: 'x' }).subscribe((value) => heard.push(value));
  const change = (identifiers: object, changes: object) =>
    sdk.emit({ name: 'resourceChanged', resource: 'LIST_ENTRIES', identifiers, changes });

  change({ listId: 5 }, { changed: [{ listId: 5, uuid: 'other' }] });
  change({ listId: 5 }, { deleted: [entry] });
  change({ listId: '5' }, { changed: [entry] });
  await settle();
  expect([heard, errors.mock.calls]).toEqual([[], []]);

  change({ listId: 5 }, { removed: [entry] });
  await settle();
  expect(heard).toEqual([entry]);
  expect(errors).toHaveBeenCalledExactlyOnceWith('Error in subscription handler:', expect.objectContaining({ resource: 'LIST_ENTRIES' }));

  end();
  change({ listId: 5 }, { changed: [entry] });
  await settle();
  expect(heard).toHaveLength(1);
});

test('changes of entries that require a reload have a separate callback', async () => {
  const { sdk, store } = makeClient();
  const changes = vi.fn();
  const reloads = vi.fn();
  store.entries({ listId: 5 }).subscribe(changes);
  store.entries({ listId: 5 }).onReloadNeeded(reloads);
  const event = { name: 'resourceChanged', resource: 'LIST_ENTRIES', identifiers: { listId: 5 } };
  sdk.emit({ ...event, changes: { reloadNeeded: true, user } });
  sdk.emit({ ...event, changes: { added: [] } });
  await settle();
  expect(reloads).toHaveBeenCalledExactlyOnceWith(user);
  expect(changes).toHaveBeenCalledExactlyOnceWith({ added: [] });
});

test('broadcasts are received by clients that show the same resource', () => {
  const { sdk, store } = makeClient();
  const heard = vi.fn();
  store.list({ id: 5 }).onBroadcastMessage(heard);
  const event = { name: 'broadcastMessage', message: 'typing' };
  sdk.emit({ ...event, resource: 'LIST', identifiers: { id: 6 } });
  sdk.emit({ ...event, resource: 'WORKSPACE', identifiers: { id: 5 } });
  expect(heard).not.toHaveBeenCalled();
  sdk.emit({ ...event, resource: 'LIST', identifiers: { id: 5 } });
  expect(heard).toHaveBeenCalledExactlyOnceWith('typing');
});
