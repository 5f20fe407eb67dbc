import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { makeStore, startSdk, type TestSdk } from '../testing';

const running: TestSdk[] = [];
let isOnline = false;
/** The ids of the tags that the server has received for an entry. */
let received: number[] = [];

beforeEach(() => {
  for (const method of ['info', 'debug', 'warn', 'error'] as const) vi.spyOn(console, method).mockImplementation(() => {});
  isOnline = false;
  received = [];
});
afterEach(() => {
  for (const sdk of running.splice(0)) sdk.close();
  vi.restoreAllMocks();
});

function open(store: IDBFactory) {
  const sdk = startSdk({
    store,
    async fetch(href, { method } = {}) {
      const url = String(href);
      // respond to the requests of every start, so that only the connection check can detect the lost connection
      if (/elementcategories|backgrounds/.test(url)) return Response.json([{ id: 1 }]);
      if (!isOnline) throw new TypeError('Failed to fetch');
      if (method !== 'post') return Response.json([]);
      const tagId = Number(url.split('/').at(-1));
      received.push(tagId);
      return Response.json({ id: tagId, uuid: `of-${tagId}`, listId: 1, listEntryId: tagId, tagIds: [tagId], userId: 1 });
    },
  });
  running.push(sdk);
  return sdk;
}

const assign = (sdk: TestSdk, tagId: number) =>
  sdk.dispatch({ action: 'ASSIGN_USER_TAG', identifiers: {}, payload: { listId: 1, listEntryId: tagId, tagId } });

const storedTags = async (sdk: TestSdk) => {
  const stored = await sdk.components.tavrinIndexedDB.keyValueStore.getItem<any[]>('tavrin-offline-storage-queue');
  return stored!.map(({ payload }: any) => payload.tagId).sort();
};

async function connect() {
  isOnline = true;
  for (const sdk of running) sdk.components.connectionChecker.checkConnection();
}

async function signIn(store: IDBFactory) {
  const first = open(store);
  await first.components.inMemoryDb.update('CURRENT_USER', {}, { id: 1 });
  return first;
}

test('tabs with separate SDKs keep their own changes, and another tab sends those of a closed one, each once', async () => {
  const store = makeStore();
  const first = await signIn(store);
  const second = open(store);
  await Promise.all([assign(first, 1), assign(second, 2)]);
  await assign(first, 3);
  expect(await storedTags(second)).toEqual([1, 2, 3]);
  first.close();
  // both start after the first one was closed
  const [third, fourth] = [open(store), open(store)];
  await Promise.all([assign(third, 4), assign(fourth, 5)]);
  expect(await storedTags(second)).toEqual([1, 2, 3, 4, 5]);

  await connect();
  await vi.waitFor(async () => expect(await storedTags(second)).toEqual([]));
  expect(received.sort()).toEqual([1, 2, 3, 4, 5]);
});

test('an open tab sends the changes of a closed one as soon as there is a connection', async () => {
  const store = makeStore();
  const first = await signIn(store);
  const second = open(store);
  await second.event(({ name, onLine }) => name === 'onlineStatusChanged' && !onLine);
  await assign(second, 2);
  await assign(first, 1);
  first.close();
  await connect();
  await vi.waitFor(async () => expect(await storedTags(second)).toEqual([]));
  expect(received.sort()).toEqual([1, 2]);
});

test('changes of an ended session are sent when the same user signs in again, and by nobody else', async () => {
  const store = makeStore();
  const sdk = await signIn(store);
  const closed = open(store);
  await Promise.all([assign(sdk, 1), assign(closed, 2)]);
  closed.close();
  const { inMemoryDb, optimisticState, tavrinIndexedDB } = sdk.components;
  // this must also work if the store rejects a write at this moment
  vi.spyOn(tavrinIndexedDB.keyValueStore, 'modifyItem').mockRejectedValueOnce(new Error('No room'));
  await sdk.command('internalLogout', { keepsChanges: true });
  expect(optimisticState.isQueueEmpty()).toBe(true);

  await connect();
  await inMemoryDb.update('CURRENT_USER', {}, { id: 2 });
  await optimisticState.takeOverChanges();
  expect(optimisticState.isQueueEmpty()).toBe(true);
  await sdk.command('internalLogout');
  expect(received).toEqual([]);

  await inMemoryDb.update('CURRENT_USER', {}, { id: 1 });
  await optimisticState.takeOverChanges();
  await vi.waitFor(async () => expect(await storedTags(sdk)).toEqual([]));
  expect(received.sort()).toEqual([1, 2]);
});

test('changes that a closed page hands over are run once, and only for the same user', async () => {
  const store = makeStore();
  const first = await signIn(store);
  const change = (tagId: number, further = {}) => ({
    uuid: `change-${tagId}`,
    action: 'ASSIGN_USER_TAG',
    identifiers: {},
    payload: { listId: 1, listEntryId: tagId, tagId },
    ...further,
  });
  const left = { userId: 1, actions: [1, 2, 3].map((tagId) => change(tagId)) };
  await first.dispatch(change(1));
  first.close();

  const second = open(store);
  expect(await second.command('takeLeftChanges', { ...left, userId: 2 })).toBe(false);
  expect(await storedTags(second)).toEqual([1]);
  const arriving = second.dispatch(change(3));
  await Promise.all([second.command('takeLeftChanges', left), second.command('takeLeftChanges', left), arriving]);
  expect(await storedTags(second)).toEqual([1, 2, 3]);
  await connect();
  await vi.waitFor(async () => expect(await storedTags(second)).toEqual([]));
  second.close();

  const third = open(store);
  expect(await third.command('takeLeftChanges', left)).toBe(true);
  expect(await storedTags(third)).toEqual([]);
  expect(received.sort()).toEqual([1, 2, 3]);

  isOnline = false;
  third.components.connectionChecker.checkConnection();
  await third.event(({ name, onLine }) => name === 'onlineStatusChanged' && !onLine);
  const members = [4, 5].map((tagId) => change(tagId, { transactionId: 'of a page that is gone' }));
  await third.command('takeLeftChanges', { userId: 1, actions: members });
  const queue = await third.components.tavrinIndexedDB.keyValueStore.getItem<any[]>('tavrin-offline-storage-queue');
  expect(queue).toMatchObject(members.map(({ uuid }) => ({ uuid, committed: true, transactionId: queue![0].transactionId })));
});
