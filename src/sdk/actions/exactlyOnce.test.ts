/*
 * Checks that changes made through the SDK take effect on the server once and in order, even if a
 * response is lost, the client is offline or its tab is closed. The SDK runs against a started
 * service, while `ask` reads and prepares data there directly, so the assertions compare with what
 * the server really holds. `beforeEach` logs in and fills `store`; clients from `start` open the
 * same store and therefore need no login of their own. `startOffline` instead builds a separate
 * client for a second user with restricted access.
 */
import { sortBy } from 'lodash-es';
import { v4 as createUuid } from 'uuid';
import { afterEach, beforeEach, describe, expect, test, vi } from 'vitest';
import { makeField } from '../../../tests/fixtures/lists';
import { disturb, meet, signUp, startService, type TestService, type TestUser } from '../../../tests/fixtures/service';
import {
  buildAutomationTriggerEntryExpression,
  buildConstantExpression,
  buildTemplateExpression,
} from '../../shared/automations/expressions';
import { buildCreatedEntryCommentAction, buildUpdatedEntryTrigger } from '../../shared/automations/steps';
import type { Activity, ListElement } from '../../shared/records';
import type { ActionName } from '../../shared/sdkConstants';
import { makeStore, startSdk, type TestSdk } from '../testing';
import type { ActionObject } from '../types';

let service: TestService;
let user: TestUser;
let list: { id: number; workspaceId: number };
/**
 * Key of the text in the list's primary field, made of the field's uuid and "_text". The tests use
 * it as a computed key in payloads and when reading entries.
 */
let title: string;
let store: IDBFactory;
/**
 * Read by `start` when it creates a client. Changing it later has no effect on clients that are
 * already running.
 */
let isConnected: boolean;
/**
 * Holds the clients for `afterEach` to close. Some are closed earlier by the tests or by
 * `beforeEach`, so `close` has to bear a second call.
 */
const running: TestSdk[] = [];

beforeEach(async () => {
  for (const method of ['info', 'debug', 'warn', 'error'] as const) vi.spyOn(console, method).mockImplementation(() => {});
  service = await startService();
  user = await signUp(service);
  store = makeStore();
  isConnected = true;
  const workspace = await ask('POST', 'workspaces', { name: 'Work' });
  list = await ask('POST', `workspaces/${workspace.id}/lists`, { name: 'Plants' });

  // This client only prepares the store for the later ones: login first, then the workspaces, the
  // synchronization record and the fields of the list.
  const sdk = start();
  await sdk.command('loginViaToken', { token: user.token });
  const { inMemoryDb } = sdk.components;
  const listElements: any[] = await ask('GET', `lists/${list.id}/elements`);
  title = `${listElements.find(({ isPrimary }) => isPrimary).uuid}_text`;
  await inMemoryDb.update('WORKSPACES_WITH_LISTS', {}, await ask('GET', 'users/me/workspacesWithLists'));
  // Claims a finished synchronization although none has run. That is true enough here, because the
  // new list has no entries that could be missing.
  const synchronization = { listId: list.id, wasSynchronizedAtLeastOnce: true };
  await inMemoryDb.update('LIST_SYNCHRONIZATION', { listId: list.id }, synchronization, { forcePersist: true });
  await inMemoryDb.update('LIST_ELEMENTS', { listId: list.id }, listElements);
  sdk.close();
});
afterEach(async () => {
  // `splice(0)` empties the array while handing out its clients, so the next test starts with
  // none. They are closed before the service, so that none goes on sending to a server that is
  // gone.
  for (const sdk of running.splice(0)) sdk.close();
  await service.close();
  // Besides the silenced console, this removes the spy that one test puts on the global `fetch`.
  vi.restoreAllMocks();
});

/**
 * Sends a request as the list's owner without going through the SDK. It throws from status 400 on,
 * so a failed preparation shows up here and not in some later assertion.
 */
async function ask(method: string, path: string, body?: unknown) {
  const response = await user.request(method, `/api/v1/${path}`, body);
  if (response.status >= 400) throw new Error(`${method} ${path}: ${JSON.stringify(response.body)}`);
  return response.body;
}

/** Starts a client as in a new tab. */
function start() {
  const sdk = startSdk({ store, url: service.url, globals: { pretendToBeOffline: !isConnected } });
  running.push(sdk);
  return sdk;
}

/**
 * Waits until no change is queued any more. The timeout is longer than the default of
 * `vi.waitFor`, one second, to leave room for retries after a lost response.
 */
const whenSent = (sdk: TestSdk) => vi.waitFor(() => expect(sdk.components.optimisticState.isQueueEmpty()).toBe(true), { timeout: 10_000 });
/**
 * Reads as the owner, so it also returns entries that a restricted member can't see. It returns at
 * most 100 entries, which the tests must not exceed.
 */
const entries = (): Promise<any[]> => ask('POST', `lists/${list.id}/entries/filter`, { filter: null, limit: 100 });

test('creates every record once if the connection is lost before the response', async () => {
  const sdk = start();
  await sdk.components.optimisticState.initialLoad;
  const { id: listId, workspaceId } = list;
  const categories: any[] = await ask('GET', 'elementcategories');
  const field = (name: string) => ({ name, elementcategory: categories.find((category) => category.name === name).id });
  const subentries = createUuid();
  const listElements = await ask('POST', `lists/${listId}/elements`, { uuid: subentries, ...field('Subentries') });
  // The field and, below, the parent entry were created without the SDK, so they are put into its
  // state by hand. The subentry cases refer to both.
  await sdk.components.inMemoryDb.update('LIST_ELEMENTS', { listId }, listElements);
  const parent = await ask('POST', `lists/${listId}/entries`, { uuid: createUuid(), [title]: 'Ferns' });
  await sdk.components.inMemoryDb.update('LIST_ENTRY', { listId, uuid: parent.uuid }, parent);
  const member = { userUUID: await meet(user, await signUp(service, 'Jon')), uuid: createUuid() };

  const views = `users/me/lists/${listId}/views`;
  const fields = `lists/${listId}/elements`;
  const everything = 'users/me/workspacesWithLists';
  const view = { name: 'Board', type: 1 };
  const belowParent = { listId, uuid: parent.uuid };
  // The uuid of the copied field is needed in the identifiers and again in the payload, so it is
  // created once here. Copying a view needs an existing one, and the new list already has a view.
  const [copyOfField, firstView] = [createUuid(), (await ask('GET', views))[0].uuid];
  // name, identifiers, payload, and the path under which the server has the result
  const cases: [ActionName, object, object, string][] = [
    ['CREATE_LIST_ENTRIES_BULK', { listId }, { entries: [{ uuid: createUuid(), [title]: 'Moss' }] }, 'entries'],
    ['CREATE_SUBENTRY', belowParent, { subentry: { uuid: createUuid(), listId }, listElementUuid: subentries }, 'entries'],
    [
      'CREATE_SUBENTRIES_BULK',
      belowParent,
      { subentryWrappers: [{ entry: { uuid: createUuid() } }], listElementUuid: subentries },
      'entries',
    ],
    ['CREATE_LIST_VIEW', { listId, uuid: createUuid() }, view, views],
    ['COPY_LIST_VIEW', { listId, uuid: firstView }, { name: 'Copy' }, views],
    ['CREATE_WORKSPACE_VIEW', { workspaceId, uuid: createUuid() }, view, `workspaces/${workspaceId}/views`],
    ['CREATE_USER_VIEW', { uuid: createUuid() }, view, 'users/me/views'],
    [
      'CREATE_LIST_FILTER',
      { listId, uuid: createUuid() },
      { name: 'All', isPublic: false, filterTree: { AND: [] } },
      `users/me/lists/${listId}/filters`,
    ],
    ['CREATE_LIST_ELEMENT', { listId, uuid: createUuid() }, field('Number'), fields],
    [
      'COPY_LIST_ELEMENT',
      { listId, uuid: copyOfField },
      { uuidOfElementToCopy: subentries, newElementParams: { uuid: copyOfField } },
      fields,
    ],
    [
      'CREATE_REMINDER',
      { uuid: createUuid() },
      { listId, entryId: parent.id, alarmDate: '2999-01-01T00:00:00.000Z' },
      'users/me/reminders',
    ],
    ['CREATE_USER_TAG', {}, { name: 'Rare', colorHex: '#336699' }, 'users/me/tags-and-assignments'],
    ['CREATE_LIST_ACCESS', { listId }, { ...member, roleId: 'listAdmin' }, `lists/${listId}/accesses`],
    ['CREATE_LIST', {}, { workspaceId, name: 'Trees' }, everything],
    [
      'CREATE_LIST_WITH_ELEMENTS',
      { workspaceId },
      { list: { name: 'Herbs' }, elements: [{ ...field('Textfield'), isPrimary: true }] },
      everything,
    ],
    ['CLONE_LIST', { id: listId }, { workspaceId, name: 'More plants' }, everything],
    ['CREATE_WORKSPACE', {}, { name: 'Garden' }, everything],
  ];
  // Adds one for each record and one for each list inside it. A workspace with two lists counts 3,
  // so a new list and a new empty workspace both raise the sum by exactly one.
  const count = async (where: string) => {
    const held = where === 'entries' ? await entries() : await ask('GET', where);
    // The answers differ in shape: tags and accesses are wrapped in an object, the others are
    // plain arrays.
    const records: any[] = held.tags ?? held.accesses ?? held;
    return records.reduce((sum, { lists = [] }) => sum + 1 + lists.length, 0);
  };
  for (const [action, identifiers, payload, where] of cases) {
    // Has to come before `disturb`: entries are counted with a POST request too, which could
    // otherwise use up the single cut meant for the action.
    const before = await count(where);
    await disturb(service, [{ request: 'POST /api/v1/', kind: 'cut', times: 1 }]);
    await sdk.dispatch({ action, identifiers, payload, waitForServerResponse: true });
    // A sum of `before` would mean a lost record, `before + 2` a repeated one. The action's name
    // is compared as well, so that a failure tells which case broke.
    expect([action, await count(where)]).toEqual([action, before + 1]);
  }
  await whenSent(sdk);
}, 60_000);

test('creates copies and rules once if the connection is lost before the response', async () => {
  const sdk = start();
  await sdk.components.optimisticState.initialLoad;
  const { id: listId, workspaceId } = list;
  const listElements: any[] = await ask('POST', `lists/${listId}/elements`, { uuid: createUuid(), name: 'Date', elementcategory: 4 });
  const date = listElements.find(({ name }) => name === 'Date');
  const add = (name: string) =>
    ask('POST', `lists/${listId}/entries`, { uuid: createUuid(), [title]: name, [`${date.uuid}_date`]: '2999-01-01' });
  // Both entries are added one after the other, but only the fern is kept, because the recurrence
  // rule needs its id.
  const [fern] = [await add('Fern'), await add('Moss')];
  const other = await ask('POST', `workspaces/${workspaceId}/lists`, { name: 'Elsewhere' });
  const titlesIn = async (id: number) => {
    const held: any[] = await ask('POST', `lists/${id}/entries/filter`, { filter: null, limit: 100 });
    return held.map(({ displayString }) => displayString).sort();
  };
  /** The server applies the change, but the response is lost. */
  const dispatch = async (action: ActionName, identifiers: object, payload: object) => {
    // The actions used here differ in their method, so one cut is prepared for POST and one for
    // PUT.
    const disturbances = ['POST', 'PUT'].map((method) => ({ request: `${method} /api/v1/`, kind: 'cut', times: 1 }));
    await disturb(service, disturbances);
    const response = await sdk.dispatch({ action, identifiers, payload, waitForServerResponse: true });
    // Clears the cut that was not used up. Otherwise it could hit a later request of `ask`, such
    // as the POST that reads the titles.
    await disturb(service, []);
    return response;
  };

  const everything = { listEntryUuids: [] };
  const copies = await dispatch('COPY_LIST_ENTRIES', { listId }, { ...everything, shouldCopyAll: true });
  expect(copies.map(({ displayString }: any) => displayString).sort()).toEqual(['Fern', 'Moss']);
  // Two entries were copied once, which makes four. A repeated copy would show up as six.
  expect(await titlesIn(listId)).toEqual(['Fern', 'Fern', 'Moss', 'Moss']);

  const toOther = { ...everything, targetListId: other.id, shouldMoveAll: true, listEntryUuidMap: null };
  expect(await dispatch('MOVE_LIST_ENTRIES_TO_LIST', { listId }, { ...toOther, deprecateSourceEntries: false })).toHaveLength(4);
  expect(await titlesIn(other.id)).toHaveLength(4);
  // The map gives the moved entry a new uuid chosen here, so the returned record can be checked
  // against it.
  const one = { ...toOther, shouldMoveAll: false, listEntryUuids: [copies[0].uuid], listEntryUuidMap: { [copies[0].uuid]: createUuid() } };
  expect(await dispatch('MOVE_LIST_ENTRIES_TO_LIST', { listId }, one)).toMatchObject([{ uuid: one.listEntryUuidMap[copies[0].uuid] }]);
  // The first call kept its sources and copied 4 entries. This one moves a single entry, so the
  // source goes from 4 to 3 and the target from 4 to 5.
  expect([await titlesIn(listId), await titlesIn(other.id)].map(({ length }) => length)).toEqual([3, 5]);

  const recurrence = { elementId: date.id, entryId: fern.id };
  const rule = await dispatch('CREATE_RECURRENCE_RULE', { listId }, { ...recurrence, rule: { frequency: 'weekly', interval: 2 } });
  expect(await ask('GET', `lists/${listId}/recurrence/rules`)).toEqual([rule]);
  // this entry already has another rule
  const refused = { ...recurrence, rule: { frequency: 'daily', interval: 1 } };
  // Not awaited, because the test goes on while the change is still queued. The empty `catch`
  // keeps a rejection from being reported as unhandled, which would fail the run.
  sdk.dispatch({ action: 'CREATE_RECURRENCE_RULE', identifiers: { listId }, payload: refused, failSilently: true }).catch(() => {});
  // Waits for the refused change at the head of the queue, after one retry. Without this,
  // `whenSent` could pass at once, before the change has even been queued.
  await sdk.event(({ queue }) => queue?.[0]?.payload.rule?.frequency === 'daily' && queue[0].retryCount === 1);
  // A refused rule must leave the queue too, or it would hold up the copying of the workspace
  // below.
  await whenSent(sdk);

  const copy = await dispatch('CLONE_WORKSPACE', { id: workspaceId }, { name: 'Copy' });
  expect(copy).toMatchObject({ name: 'Copy', lists: [{ name: 'Plants' }, { name: 'Elsewhere' }] });
  const workspaces: any[] = await ask('GET', 'users/me/workspacesWithLists');
  expect(workspaces.filter(({ name }) => name === 'Copy')).toHaveLength(1);
  // The list held three entries after the move, so its copy has to hold three as well.
  expect(await titlesIn(copy.lists[0].id)).toHaveLength(3);
}, 60_000);

test('sends changes made offline once, also after all tabs were closed', async () => {
  // Must be set before `start`, which hands the value to the client.
  isConnected = false;
  const offline = start();
  const identifiers = { listId: list.id, uuid: createUuid() };
  await offline.dispatch({ action: 'CREATE_LIST_ENTRY', identifiers, payload: { [title]: 'Fern' } });
  await offline.dispatch({ action: 'UPDATE_LIST_ENTRY', identifiers, payload: { [title]: 'Tree fern' } });
  // The second entry is created and changed inside a transaction, so the test covers both single
  // changes and a committed group.
  const { transactionId } = await offline.command('beginTransaction');
  const other = { listId: list.id, uuid: createUuid() };
  await offline.dispatch({ action: 'CREATE_LIST_ENTRY', identifiers: other, payload: { [title]: 'Moss' }, transactionId });
  await offline.dispatch({ action: 'UPDATE_LIST_ENTRY', identifiers: other, payload: { [title]: 'Peat moss' }, transactionId });
  await offline.command('commitTransaction', { transactionId });
  offline.close();
  // Nothing has reached the server so far. What appears there later can only come from the queue
  // kept in `store`.
  expect(await entries()).toEqual([]);

  isConnected = true;
  const online = start();
  await online.components.optimisticState.initialLoad;
  await whenSent(online);
  // The later titles show that each update arrived after the creation it belongs to.
  expect((await entries()).map((entry) => entry[title]).sort()).toEqual(['Peat moss', 'Tree fern']);
});

test.each([
  ['a single change', false],
  ['a transaction', true],
])('%s is executed once if the connection is lost before the response', async (_case, isTransaction) => {
  // A transaction is sent as a whole to `actions`, a single new entry to the path of the list's
  // entries. The cut has to name the right one to hit.
  const path = isTransaction ? 'actions' : `lists/${list.id}/entries`;
  await disturb(service, [{ request: `POST /api/v1/${path}`, kind: 'cut', times: 1 }]);
  const sdk = start();
  const { transactionId } = isTransaction ? await sdk.command('beginTransaction') : {};
  const identifiers = { listId: list.id, uuid: createUuid() };
  await sdk.dispatch({ action: 'CREATE_LIST_ENTRY', identifiers, payload: { [title]: 'Fern' }, transactionId });
  if (isTransaction) await sdk.command('commitTransaction', { transactionId });
  await whenSent(sdk);
  // Makes sure that the response was really lost and the change sent again. The queue is already
  // empty at this point, so this relies on `sdk.event` also finding events that came earlier.
  if (!isTransaction) await sdk.event(({ queue }) => queue?.[0]?.retryCount === 1);
  expect((await entries()).map(({ uuid }) => uuid)).toEqual([identifiers.uuid]);
  // The client must still hold the entry after the repeated request, not only the server.
  expect(sdk.components.inMemoryDb.getData().entriesPerList[list.id][identifiers.uuid]).toMatchObject({ [title]: 'Fern' });
});

describe('queued new entries of a list', () => {
  /** Makes changes offline in a page that is then closed. The second value is dispatched with the title. */
  async function makeOffline(...given: [name: string, further?: object][]) {
    isConnected = false;
    const offline = start();
    for (const [name, further] of given) {
      // "highest" puts each new entry behind the previous one, which lets `titles` check the
      // order. `further` comes last, so it can add to these values or replace them.
      const payload = { [title]: name, sortOrder: 'highest', ...further };
      await offline.dispatch({ action: 'CREATE_LIST_ENTRY', identifiers: { listId: list.id, uuid: createUuid() }, payload });
    }
    offline.close();
    isConnected = true;
  }

  /** Counts the requests that create entries. */
  async function startCounting() {
    const requests: string[] = [];
    // Passes each request on unchanged and notes those whose path ends in "actions" or "entries".
    // Reads through "entries/filter" are not counted. The method is compared in lower case, the
    // way the SDK writes it.
    const fetch: typeof globalThis.fetch = (href, options) => {
      const name = new URL(String(href)).pathname.split('/').at(-1) as string;
      if (options?.method === 'post' && ['actions', 'entries'].includes(name)) requests.push(name);
      return globalThis.fetch(href, options);
    };
    // `start` takes no `fetch`, so the client is created directly and has to be added to `running`
    // by hand.
    const sdk = startSdk({ store, url: service.url, fetch });
    running.push(sdk);
    await sdk.components.optimisticState.initialLoad;
    return { sdk, requests };
  }
  const titles = async () => sortBy(await entries(), 'sortOrder').map((entry) => entry[title]);
  // The payloads contain only uuids, so equal ids on both sides show that the client has taken
  // over those given by the server.
  const idsHeldBy = (sdk: TestSdk) => Object.values(sdk.components.inMemoryDb.getData().entriesPerList[list.id]).map(({ id }) => id);

  test('are sent in one request, in order', async () => {
    await makeOffline(['Fern'], ['Moss'], ['Ivy']);
    const { sdk, requests } = await startCounting();
    await whenSent(sdk);
    // One request to "actions" carries all three entries; separate sending would list "entries"
    // three times.
    expect([requests, await titles()]).toEqual([['actions'], ['Fern', 'Moss', 'Ivy']]);
    // Both sides are sorted in the same default way, which is enough to compare them regardless of
    // order.
    expect(idsHeldBy(sdk).sort()).toEqual((await entries()).map(({ id }) => id).sort());
  });

  test('are created once if the connection is lost before the response', async () => {
    await makeOffline(['Fern'], ['Moss'], ['Ivy']);
    await disturb(service, [{ request: 'POST /api/v1/actions', kind: 'cut', times: 1 }]);
    const { sdk } = await startCounting();
    await whenSent(sdk);
    expect(await titles()).toEqual(['Fern', 'Moss', 'Ivy']);
    expect(idsHeldBy(sdk).sort()).toEqual((await entries()).map(({ id }) => id).sort());
  });

  test('are created even if the server rejects one of them', async () => {
    // The second entry has a checklist whose name is a number, which the server rejects.
    await makeOffline(['Fern'], ['Moss', { checklists: [{ name: 5 }] }], ['Ivy']);
    const { sdk } = await startCounting();
    const { queue } = await sdk.event((event) => event.queue?.some((action: ActionObject) => action.error));
    // Fern has left the queue although it was queued together with the rejected entry, and Ivy
    // still waits behind that entry.
    expect(queue.map(({ payload }: { payload: any }) => payload[title])).toEqual(['Moss', 'Ivy']);
    // Once the failed change is dropped, the queue can empty itself and Ivy is created.
    await sdk.command('dropAction', { uuid: queue[0].uuid });
    await whenSent(sdk);
    expect(await titles()).toEqual(['Fern', 'Ivy']);
  });
});

/** Starts a client without a connection, for a member who sees only the entries that match the filter. */
async function startOffline(member: TestUser, filter: object) {
  const access = { userUUID: await meet(user, member), roleId: 'listUser', entryRestrictions: { filter } };
  await ask('POST', `lists/${list.id}/accesses`, access);
  // Read at each request, so the same running client can be switched off and on again, unlike with
  // `isConnected`.
  let isOnline = true;
  // Gets no `store`, because the shared one holds the login of the owner and not that of the
  // member.
  const sdk = startSdk({
    url: service.url,
    // Looks up the global `fetch` at each call, so a spy that a test installs later takes effect
    // here too. The rejection is a `TypeError`, as `fetch` gives for a network failure.
    fetch: async (...request) => (isOnline ? fetch(...request) : Promise.reject(new TypeError('Failed to fetch'))),
  });
  running.push(sdk);
  const { connectionChecker, inMemoryDb } = sdk.components;
  await sdk.command('loginViaToken', { token: member.token });
  await sdk.command('syncAllUserResources');
  await sdk.command('createListSynchronization', { listId: list.id });
  // The list has to be held completely before the connection goes, because the later changes are
  // made on the local copy.
  await vi.waitFor(() => expect(inMemoryDb.isListAvailableOffline({ listId: list.id })).toBe(true), { timeout: 10_000 });

  const setOnline = async (isNow: boolean) => {
    isOnline = isNow;
    // Asks for a check right away and then waits until the client has noticed the new state, so
    // that the following steps don't run in the old one.
    connectionChecker.checkConnection();
    await vi.waitFor(() => expect(connectionChecker.isOnline()).toBe(isNow));
  };
  await setOnline(false);
  const dispatch = async (action: string, entryUuid: string, payload: object) => {
    // The uuid of the change itself, not of the entry. It is returned so that a test can revert
    // this change later.
    const change = createUuid();
    await sdk.dispatch({ action, identifiers: { listId: list.id, uuid: entryUuid }, payload, uuid: change });
    return change;
  };
  return { sdk, dispatch, setOnline };
}

test('a member who sees only some entries adds some offline, and gives them the values that make them visible', async () => {
  const zoe = await signUp(service, 'Zoe');
  const added = await ask('POST', `lists/${list.id}/elements`, [{ name: 'Hours', elementcategory: 2 }]);
  const { id: elementId, uuid } = added.find(({ name }: { name: string }) => name === 'Hours');
  const hours = `${uuid}_number`;
  const { sdk, dispatch, setOnline } = await startOffline(zoe, {
    AND: { TERMS: [{ elementId, modus: 'greater_or_equal', numberFrom: 1 }] },
  });
  const [fern, moss] = [createUuid(), createUuid()];
  await dispatch('CREATE_LIST_ENTRY', fern, { [title]: 'Fern' });
  await dispatch('UPDATE_LIST_ENTRY', fern, { [title]: 'Tree fern' });
  const comment = { listId: list.id, listEntryUuid: fern, uuid: createUuid() };
  await sdk.dispatch({
    action: 'CREATE_LIST_ENTRY_COMMENT',
    identifiers: comment,
    payload: { message: 'Water it', created_at: new Date() },
  });
  await dispatch('CREATE_LIST_ENTRY', moss, { [title]: 'Moss' });
  // The filter demands at least 1, so 0 still leaves the fern invisible to the member. Only the
  // next change, to 8, meets it.
  await dispatch('UPDATE_LIST_ENTRY', fern, { [hours]: 0 });
  const corrected = await dispatch('UPDATE_LIST_ENTRY', fern, { [hours]: 8 });
  await dispatch('UPDATE_LIST_ENTRY', moss, { [hours]: 3 });
  // every other response to a new entry is lost
  const { fetch } = globalThis;
  let count = 0;
  vi.spyOn(globalThis, 'fetch').mockImplementation(async (url, options) => {
    const response = await fetch(url, options);
    // Throws only after the real request has been answered, so the server has already created the
    // entry. The counter starts at 0, so the first and third of these responses are lost and the
    // second gets through.
    if (String(url).endsWith('/entries') && count++ % 2 === 0) throw new TypeError('Failed to fetch');
    return response;
  });
  await setOnline(true);
  await whenSent(sdk);
  const saved = async () => sortBy(await entries(), title).map((entry) => [entry[title], entry[hours], entry.comment_count]);
  // Sorted by title, so Moss comes first. The single comment on the fern shows that it was neither
  // lost nor sent twice.
  expect(await saved()).toEqual([
    ['Moss', 3, 0],
    ['Tree fern', 8, 1],
  ]);
  // Takes the hours of the fern from 8 back to 0, which moves it out of the member's filter again.
  // The owner still sees it, so `saved` can read the value.
  await sdk.command('revertAction', { uuid: corrected });
  await whenSent(sdk);
  expect((await saved())[1][1]).toBe(0);
  // `toMatchObject` also compares the length of arrays, so exactly one such error is expected,
  // from the whole test.
  expect(sdk.events.filter(({ name }) => name === 'workerError')).toMatchObject([{ error: { type: 'CHANGED_ENTRIES_ARE_WITHHELD' } }]);
}, 60_000);

test('what a member who sees only some entries does offline in a new one arrives in order, and automations react to it', async () => {
  const zoe = await signUp(service, 'Zoe');
  const { id: elementId, uuid } = await makeField(user, list, 'Hours', 'Number');
  const hours = `${uuid}_number`;
  const { organizationId } = await ask('GET', 'users/me');
  const entryIdentifiers = buildAutomationTriggerEntryExpression();
  // The automation reacts to changes of the hours by writing the comment "Changed", which makes
  // visible whether the server saw such an update.
  await ask('POST', `organizations/${organizationId}/automations`, {
    name: 'Rule',
    trigger: buildUpdatedEntryTrigger({ listId: list.id, elementUUIDs: [uuid] }),
    actions: [buildCreatedEntryCommentAction({ entryIdentifiers, message: buildTemplateExpression([buildConstantExpression('Changed')]) })],
  });
  // With at most 5 hours allowed, the new entry with 1 is visible to the member, and the change to
  // 8 hides it.
  const { sdk, dispatch, setOnline } = await startOffline(zoe, {
    AND: { TERMS: [{ elementId, modus: 'less_or_equal', numberTo: 5 }] },
  });
  const fern = createUuid();
  await dispatch('CREATE_LIST_ENTRY', fern, { [title]: 'Fern', [hours]: 1 });
  const comment = { listId: list.id, listEntryUuid: fern, uuid: createUuid() };
  const payload = { message: 'Water it', created_at: new Date() };
  await sdk.dispatch({ action: 'CREATE_LIST_ENTRY_COMMENT', identifiers: comment, payload });
  // from here on, they no longer see it
  await dispatch('UPDATE_LIST_ENTRY', fern, { [hours]: 8 });
  await dispatch('UPDATE_LIST_ENTRY', fern, { [title]: 'Tall fern' });
  await setOnline(true);
  await whenSent(sdk);
  // Activities without a message are dropped, since `flatMap` flattens the empty array to nothing.
  const messages = async () =>
    (await ask('GET', `lists/${list.id}/entries/${fern}/activities`)).activities.flatMap(({ message }: Activity) => message ?? []);
  // The automation may finish after the queue is empty, hence the waiting. A single "Changed"
  // means that the step from 1 to 8 arrived as an update of its own, and that the change of the
  // title set nothing off.
  await vi.waitFor(async () => expect((await messages()).sort()).toEqual(['Changed', 'Water it']), { timeout: 10_000 });
  // The new title was sent when the entry was already hidden from the member, and has to arrive
  // all the same.
  expect(await entries()).toMatchObject([{ [title]: 'Tall fern', [hours]: 8 }]);
}, 60_000);

test.each([
  { sees: 'their own entries', term: () => ({ modus: 'contains_current_user' }), assigned: ['Zoe', 'Max'] },
  { sees: 'their own trees', term: () => ({ modus: 'contains_current_user' }), isAboutTrees: true, assigned: ['Zoe', 'Max'] },
  { sees: "a colleague's entries", term: (max: number) => ({ modus: 'contains', filterPersons: [max] }), assigned: ['Max'] },
])(
  'a member who sees $sees adds some offline, assigns the colleague, and still sees them',
  async ({ term, isAboutTrees, assigned }) => {
    const [zoe, max] = [await signUp(service, 'Zoe'), await signUp(service, 'Max')];
    const { id: elementId, uuid } = await makeField(user, list, 'Carers', 'Persons', { multiple: true });
    await ask('POST', `lists/${list.id}/accesses`, { userUUID: await meet(user, max), roleId: 'listUser' });
    const { id: titleId } = (await ask('GET', `lists/${list.id}/elements`)).find(({ isPrimary }: ListElement) => isPrimary);
    // Adds a second condition, on the title. Both must hold, so in this case an entry needs the
    // right person and a title that starts with "Tree".
    const trees = isAboutTrees ? [{ elementId: titleId, modus: 'starts_with', text: 'Tree' }] : [];
    const { sdk, dispatch, setOnline } = await startOffline(zoe, { AND: { TERMS: [{ elementId, ...term(max.id) }, ...trees] } });
    const carers = `${uuid}_persons`;
    const addFor = async (name: string, comments: number) => {
      const change = { listId: list.id, uuid: createUuid() };
      // The first title lacks "Tree", so in the case with trees the entry matches the filter only
      // after the last of the three changes.
      await dispatch('CREATE_LIST_ENTRY', change.uuid, { [title]: name });
      const formerValues = { [carers]: null };
      // Assigns only the colleague. In the cases with the current user, the member is nevertheless
      // expected among the carers, because the entry would otherwise be hidden from them.
      await sdk.dispatch({ action: 'UPDATE_LIST_ENTRY', identifiers: change, payload: { [carers]: [max.id] }, formerValues });
      await dispatch('UPDATE_LIST_ENTRY', change.uuid, { [title]: `Tree ${name}` });
      const comment = { listId: list.id, listEntryUuid: change.uuid, uuid: createUuid() };
      const payload = { message: 'Water it', created_at: new Date() };
      for (let count = 0; count < comments; count++)
        await sdk.dispatch({ action: 'CREATE_LIST_ENTRY_COMMENT', identifiers: comment, payload });
    };
    // a single new entry is sent in another way than several
    await addFor('fern', 1);
    await setOnline(true);
    await whenSent(sdk);
    // Offline again, so that the next two entries wait in the queue together and are sent as a
    // group.
    await setOnline(false);
    await addFor('poppy', 0);
    await addFor('lupin', 1);
    await setOnline(true);
    await whenSent(sdk);
    const ids = assigned.map((name) => (name === 'Zoe' ? zoe.id : max.id)).sort();
    const saved = sortBy(await entries(), title).map((entry) => [entry[title], sortBy(entry[carers]), entry.comment_count]);
    expect(saved).toEqual([
      ['Tree fern', ids, 1],
      ['Tree lupin', ids, 1],
      ['Tree poppy', ids, 0],
    ]);
    // No error may be reported, in contrast to entries that end up withheld, since the member can
    // see all three in the end.
    expect(sdk.events.filter(({ name }) => name === 'workerError')).toEqual([]);
  },
  60_000,
);
