import { v4 as createUuid } from 'uuid';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { signUp, startService, type TestService, type TestUser } from '../../../tests/fixtures/service';
import { makeStore, startSdk, type TestSdk } from '../testing';

let service: TestService;
let user: TestUser;
let list: { id: number };
let title: string;
let store: IDBFactory;
let isConnected: boolean;
const running: TestSdk[] = [];

beforeEach(async () => {
  for (const method of ['info', 'debug', 'warn', 'error'] as const) vi.spyOn(console, method).mockImplementation(() => {});
  service = await startService();
  user = await signUp(service);
  store = makeStore();
  isConnected = true;
  const workspace = await ask('POST', 'workspaces', { name: 'Work' });
  list = await ask('POST', `workspaces/${workspace.id}/lists`, { name: 'Plants' });

  const sdk = start();
  await sdk.command('loginViaToken', { token: user.token });
  const { inMemoryDb } = sdk.components;
  const listElements: any[] = await ask('GET', `lists/${list.id}/elements`);
  title = `${listElements.find(({ isPrimary }) => isPrimary).uuid}_text`;
  await inMemoryDb.update('WORKSPACES_WITH_LISTS', {}, await ask('GET', 'users/me/workspacesWithLists'));
  const synchronization = { listId: list.id, wasSynchronizedAtLeastOnce: true };
  await inMemoryDb.update('LIST_SYNCHRONIZATION', { listId: list.id }, synchronization, { forcePersist: true });
  await inMemoryDb.update('LIST_ELEMENTS', { listId: list.id }, listElements);
  sdk.close();
});
afterEach(async () => {
  for (const sdk of running.splice(0)) sdk.close();
  await service.close();
  vi.restoreAllMocks();
});

async function ask(method: string, path: string, body?: unknown) {
  const answer = await user.request(method, `/api/v1/${path}`, body);
  if (answer.status >= 400) throw new Error(`${method} ${path}: ${JSON.stringify(answer.body)}`);
  return answer.body;
}

/** As if the client were opened in a tab. */
function start() {
  const sdk = startSdk({ store, url: service.url, globals: { pretendToBeOffline: !isConnected } });
  running.push(sdk);
  return sdk;
}

const whenSent = (sdk: TestSdk) => vi.waitFor(() => expect(sdk.components.optimisticState.isQueueEmpty()).toBe(true), { timeout: 10_000 });
const entries = (): Promise<any[]> => ask('POST', `lists/${list.id}/entries/filter`, { filter: null, limit: 100 });

test('what was changed without a connection reaches the service once, after all tabs were closed', async () => {
  isConnected = false;
  const offline = start();
  const identifiers = { listId: list.id, uuid: createUuid() };
  await offline.dispatch({ action: 'CREATE_LIST_ENTRY', identifiers, payload: { [title]: 'Fern' } });
  await offline.dispatch({ action: 'UPDATE_LIST_ENTRY', identifiers, payload: { [title]: 'Tree fern' } });
  const { transactionId } = await offline.command('beginTransaction');
  const other = { listId: list.id, uuid: createUuid() };
  await offline.dispatch({ action: 'CREATE_LIST_ENTRY', identifiers: other, payload: { [title]: 'Moss' }, transactionId });
  await offline.dispatch({ action: 'UPDATE_LIST_ENTRY', identifiers: other, payload: { [title]: 'Peat moss' }, transactionId });
  await offline.command('commitTransaction', { transactionId });
  offline.close();
  expect(await entries()).toEqual([]);

  isConnected = true;
  const online = start();
  await online.components.optimisticState.initialLoad;
  await whenSent(online);
  expect((await entries()).map((entry) => entry[title]).sort()).toEqual(['Peat moss', 'Tree fern']);
});

test.each([
  ['a single change', false],
  ['a transaction', true],
])('%s is made once when the connection is cut before the answer', async (_case, isTransaction) => {
  await user.request('PUT', '/test/disturbances', {
    disturbances: [{ request: isTransaction ? 'POST /api/v1/actions' : `POST /api/v1/lists/${list.id}/entries`, kind: 'cut', times: 1 }],
  });
  const sdk = start();
  const { transactionId } = isTransaction ? await sdk.command('beginTransaction') : {};
  const identifiers = { listId: list.id, uuid: createUuid() };
  await sdk.dispatch({ action: 'CREATE_LIST_ENTRY', identifiers, payload: { [title]: 'Fern' }, transactionId });
  if (isTransaction) {
    await sdk.command('commitTransaction', { transactionId });
    // the user sees that it has failed, and tries again
    const { queue } = await sdk.event(({ queue }) => queue?.[0]?.error);
    expect(await entries()).toHaveLength(1);
    await sdk.command('retryAction', { uuid: queue[0].uuid });
  }
  await whenSent(sdk);
  if (!isTransaction) await sdk.event(({ queue }) => queue?.[0]?.retryCount === 1);
  expect((await entries()).map(({ uuid }) => uuid)).toEqual([identifiers.uuid]);
  expect(sdk.components.inMemoryDb.getData().entriesPerList[list.id][identifiers.uuid]).toMatchObject({ [title]: 'Fern' });
});
