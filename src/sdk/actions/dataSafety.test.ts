import { sortBy } from 'lodash-es';
import { afterAll, afterEach, beforeAll, describe, expect, test, vi } from 'vitest';
import { ask, makeList, meet, startWith, type TestList, uuid } from '../../../service/testing';
import { request, type TestService, type TestUser } from '../../../tests/fixtures/service';
import { CODES, type ListEntry } from '../../shared/records';
import type { ActionName } from '../../shared/sdkConstants';
import { makeStore, startSdk, type TestSdk } from '../testing';
import type { ActionObject, NewAction } from '../types';

/** Tests edits with network errors. Ada uses a real SDK, and Ben sends his requests directly to the real server. */

let service: TestService;
let ada: TestUser;
let ben: TestUser;
let workspaceId: number;
const running: TestSdk[] = [];

beforeAll(async () => {
  for (const method of ['info', 'debug', 'warn', 'error'] as const) vi.spyOn(console, method).mockImplementation(() => {});
  [service, ada, ben] = await startWith('Ada', 'Ben');
  workspaceId = (await ask(ada, 'POST', 'workspaces', { name: 'Shared' })).id;
  await ask(ada, 'POST', `workspaces/${workspaceId}/accesses`, { userUUID: await meet(ada, ben), roleId: 'workspaceAdmin' });
});
afterEach(() => {
  for (const sdk of running.splice(0)) sdk.close();
});
afterAll(() => service.close());

const until = (check: () => unknown) => vi.waitFor(check, { timeout: 20_000, interval: 10 });

/** Simulates an error for a request that writes data. `send` passes the request on to the server. */
type Fault = (send: () => Promise<Response>) => Promise<Response>;
const refuse: Fault = async () => Response.json({ error: { code: 'S1', statusCode: 500 } }, { status: 500 });
const refuseIpAddress: Fault = async () =>
  Response.json({ error: { code: 'A5', statusCode: 403, descriptionId: 'ERRORS.IP_ADDRESS_NOT_ALLOWED' } }, { status: 403 });
const loseResponse: Fault = async (send) => {
  await send();
  throw new TypeError('Failed to fetch');
};

/** Opens a tab of Ada in which the list is available offline. It receives pushes only with a socket, and faults are then not possible. */
async function openTab(list: TestList, { store = makeStore(), hasSocket = false } = {}) {
  const listId = list.id;
  const line = { isOnline: true, faults: [] as Fault[], areLookUpsRefused: false, onResponse: async (_url: string) => {} };
  const faultyFetch: typeof fetch = async (url, request) => {
    if (!line.isOnline) throw new TypeError('Failed to fetch');
    const send = () => fetch(url, request);
    if (line.areLookUpsRefused && String(url).includes('idempotency-keys')) return refuse(send);
    const fault = new Headers(request?.headers).has('idempotency-key') && line.faults.shift();
    const response = await (fault ? fault(send) : send());
    await line.onResponse(String(url));
    return response;
  };
  const sdk = startSdk({ store, url: service.url, ...(!hasSocket && { fetch: faultyFetch }) });
  running.push(sdk);
  const { optimisticState, connectionChecker, synchronization, inMemoryDb } = sdk.components;

  async function synchronize() {
    const before = inMemoryDb.getListSynchronization({ listId });
    await (before ? synchronization.triggerBackgroundSynchronization() : synchronization.createListSynchronization({ listId }));
    await until(() => expect(inMemoryDb.getListSynchronization({ listId })?.last_completed_at).not.toBe(before?.last_completed_at ?? null));
    await optimisticState.ensureListStateIsLoaded({ listId });
  }
  async function setOnline(isOnline: boolean) {
    line.isOnline = isOnline;
    connectionChecker.checkConnection();
    await until(() => expect(connectionChecker.isOnline()).toBe(isOnline));
  }
  async function dispatch(action: ActionName, target: string | null, payload?: object, further?: Partial<NewAction>) {
    const actionUuid = uuid();
    await sdk.dispatch({ action, identifiers: target ? { listId, uuid: target } : {}, payload, uuid: actionUuid, ...further });
    return actionUuid;
  }
  const queue = (): ActionObject[] => sdk.events.findLast(({ name }) => name === 'queueChanged')?.queue ?? [];

  await optimisticState.initialLoad;
  if (!inMemoryDb.getData().currentUser) await sdk.command('loginViaToken', { token: ada.token });
  await sdk.command('syncAllUserResources');
  await synchronize();
  return {
    sdk,
    store,
    line,
    synchronize,
    setOnline,
    dispatch,
    queue,
    data: optimisticState.getData,
    titleOf: (entry: { uuid: string }) => optimisticState.getData().entriesPerList[listId][entry.uuid].displayString,
    rename: (entry: { uuid: string }, title: string, further?: Partial<NewAction>) =>
      dispatch('UPDATE_LIST_ENTRY', entry.uuid, { [list.title]: title }, further),
    async inTransaction(dispatchMembers: (membership: { transactionId: string }) => Promise<string>) {
      const membership = await sdk.command('beginTransaction');
      const last = await dispatchMembers(membership);
      await sdk.command('commitTransaction', membership);
      return last;
    },
    revert: async (actionUuid: string): Promise<string> => (await sdk.command('revertAction', { uuid: actionUuid })).addToTargetStack[0],
    whenSent: () => until(() => expect([optimisticState.isQueueEmpty(), queue()]).toEqual([true, []])),
    whenRefusedOffline: (change: string) => until(() => expect(queue().find((action) => action.uuid === change)?.error?.code).toBe('S6')),
    whenFailed: (code = 'S1') => until(() => expect(queue()[0]?.error?.code).toBe(code)),

    /** The server receives the change, and the tab goes offline before the response arrives. */
    async withLostResponse<Result>(change: () => Promise<Result>) {
      line.faults.push((send) => {
        line.isOnline = false;
        return loseResponse(send);
      });
      const result = await change();
      await until(() => expect(connectionChecker.isOnline()).toBe(false));
      return result;
    },
    /** The response to the change arrives after `meanwhile` has run and the tab has synchronized its changes. */
    async withLateResponse(change: () => Promise<unknown>, meanwhile: () => Promise<unknown>) {
      line.faults.push(async (send) => {
        const response = await send();
        await meanwhile();
        await synchronize();
        return response;
      });
      await change();
      await this.whenSent();
    },
  };
}

async function setUp(options?: Parameters<typeof openTab>[1]) {
  const predefinedCategories = [{ name: 'Red' }, { name: 'Green' }];
  const fields = [
    { name: 'Count', elementcategory: 2 },
    { name: 'Labels', elementcategory: 6, elementData: { multiple: true, predefinedCategories } },
    { name: 'Files', elementcategory: 15 },
  ];
  const list = await makeList(ada, fields, { workspaceId });
  const [fern, moss] = [await list.add('Fern'), await list.add('Moss')];
  const view = await ask(ada, 'POST', `users/me/${list.path}/views`, { name: 'Mine', type: 0, settings: { zoom: 1, color: 'red' } });
  const byBen = (method: string, path: string, body?: unknown) => ask(ben, method, `${list.path}/${path}`, body);
  const titles = async () => Object.keys(await list.byTitle()).sort();
  return { list, listId: list.id, fern, moss, view, byBen, titles, tab: await openTab(list, options) };
}
type World = Awaited<ReturnType<typeof setUp>>;

const comment = (tab: World['tab'], listId: number, entry: { uuid: string }, commentUuid: string, further?: Partial<NewAction>) =>
  tab.dispatch(
    'CREATE_LIST_ENTRY_COMMENT',
    commentUuid,
    { message: 'First', created_at: new Date() },
    { identifiers: { listId, uuid: commentUuid, listEntryUuid: entry.uuid }, ...further },
  );

const stories: Record<string, (world: World) => Promise<void>> = {
  async 'a repeated request leaves the later value of another user, and the tab shows that'({ tab, fern, byBen, list, titles }) {
    await tab.withLostResponse(() => tab.rename(fern, 'Ada'));
    await byBen('PUT', `entries/${fern.uuid}`, { [list.title]: 'Ben' });
    await tab.setOnline(true);
    await tab.whenSent();
    expect([await titles(), tab.titleOf(fern)]).toEqual([['Ben', 'Moss'], 'Ben']);
  },
  async 'a mind map is converted once when the response is lost'({ tab, list }) {
    const countFields = async () => (await ask(ada, 'GET', `${list.path}/elements`)).length;
    const map = await ask(ada, 'POST', `users/me/${list.path}/views`, { name: 'Map', type: CODES.viewTypes.MINDMAP });
    await tab.synchronize();
    const before = await countFields();
    // This action is not optimistic: the dispatch only resolves with the server's response.
    const { converted } = await tab.withLostResponse(async () => ({ converted: tab.dispatch('MIGRATE_MINDMAP_VIEW', map.uuid) }));
    await tab.setOnline(true);
    await converted;
    await tab.whenSent();
    expect(await countFields()).toBe(before + 1);
  },

  async 'actions for all entries take those that are not synchronized yet, and offline leave out what another user adds meanwhile'({
    tab,
    list,
    listId,
    byBen,
  }) {
    const target = await makeList(ada, [], { workspaceId });
    const all = { listEntryUuids: [], filter: {} };
    const dispatch = (action: ActionName, payload: object) =>
      tab.dispatch(action, null, { ...all, ...payload }, { identifiers: { listId } });
    const read = async ({ path } = list) =>
      (await ask(ada, 'POST', `${path}/entries/filter`, { filter: null })).map(({ displayString }: ListEntry) => displayString);
    const change = { bulkAction: 'set', returnLimit: 0, listElementId: list.title.replace('_text', ''), selectAll: true };
    const copy = { targetListId: target.id, listEntryUuidMap: null, shouldMoveAll: true, deprecateSourceEntries: false };

    await byBen('POST', 'entries', { uuid: uuid(), [list.title]: 'Early' });
    await dispatch('BULK_ACTION_LIST_ENTRIES', { ...change, value: 'Old' });
    expect(await read()).toEqual(['Old', 'Old', 'Old']);

    await tab.synchronize();
    await tab.setOnline(false);
    const changes = [
      dispatch('BULK_ACTION_LIST_ENTRIES', { ...change, value: 'New' }),
      dispatch('MOVE_LIST_ENTRIES_TO_LIST', copy),
      dispatch('COPY_LIST_ENTRIES', { shouldCopyAll: true }),
      dispatch('DEPRECATE_LIST_ENTRIES', { shouldDeleteAll: true }),
    ];
    await until(() => expect(tab.queue()).toHaveLength(changes.length));
    await byBen('POST', 'entries', { uuid: uuid(), [list.title]: 'Late' });
    await tab.setOnline(true);
    await Promise.all(changes);
    await tab.whenSent();
    expect([await read(), await read(target)]).toEqual([
      ['Late', 'New', 'New', 'New'],
      // a new subentry would otherwise be archived with its parent
      ['Late', 'New', 'New', 'New'],
    ]);
  },
  async 'a repeated removal leaves what another user has restored'({ tab, fern, byBen, titles }) {
    await tab.withLostResponse(() => tab.dispatch('DEPRECATE_LIST_ENTRY', fern.uuid, { deprecated_at: new Date() }));
    await byBen('PUT', `entries/${fern.uuid}/restore`);
    await tab.setOnline(true);
    await tab.whenSent();
    expect(await titles()).toEqual(['Fern', 'Moss']);
  },

  async 'what cannot be done twice does not fail after a lost response'({ tab, listId, fern, moss, view, byBen }) {
    tab.line.faults.push(loseResponse);
    await tab.inTransaction(async (membership) => {
      await tab.rename(fern, 'Ada', membership);
      return comment(tab, listId, moss, uuid(), membership);
    });
    await tab.whenSent();
    tab.line.faults.push(loseResponse, loseResponse);
    await tab.dispatch('DEPRECATE_LIST_VIEW', view.uuid);
    await tab.whenSent();
    expect(tab.sdk.events.filter(({ queue }) => queue?.[0]?.error)).toEqual([]);
    expect(await byBen('GET', `entries/${moss.uuid}`)).toMatchObject({ comment_count: 1 });
  },

  async 'a removal made offline reaches a device that signed in meanwhile'({ tab, list, listId, fern, moss, byBen }) {
    await tab.setOnline(false);
    await tab.dispatch('DEPRECATE_LIST_ENTRY', fern.uuid, { deprecated_at: new Date(Date.now() - 60_000) });
    await byBen('PUT', `entries/${moss.uuid}`, { [list.title]: 'Ben' });
    const device = await openTab(list);
    await tab.setOnline(true);
    await tab.whenSent();
    await device.synchronize();
    expect(device.data().entriesPerList[listId][fern.uuid].deprecated_at).toBeTruthy();
  },

  async 'what another user changes during the first download reaches the copy'({ tab }) {
    const list = await makeList(ada, [], { workspaceId });
    const entry = await list.add('Fern');
    tab.line.onResponse = async (url) => {
      if (!url.endsWith(`${list.path}/entries/sync`)) return;
      tab.line.onResponse = async () => {};
      await ask(ben, 'PUT', `${list.path}/entries/${entry.uuid}`, { [list.title]: 'Ben' });
      tab.sdk.push({ messagetype: 'sync', modelName: 'entries', action: 'update', listIdentifier: list.id });
    };
    await tab.sdk.components.synchronization.createListSynchronization({ listId: list.id });
    await until(() => expect(tab.data().entriesPerList[list.id]?.[entry.uuid].displayString).toBe('Ben'));
  },

  async 'a late response leaves newer fields, views and comments'({ tab, list, listId, fern, view, byBen }) {
    const { Count, Labels } = list.byName;
    const fieldNames = () =>
      Object.values(tab.data().elementsPerList[listId]).flatMap(({ name, deprecated_at }) => (deprecated_at ? [] : name));
    await tab.withLateResponse(
      () => tab.dispatch('UPDATE_LIST_ELEMENT', Count.uuid, { name: 'Ada' }),
      () => byBen('PUT', `elements/${Count.uuid}`, { name: 'Ben' }),
    );
    expect(fieldNames()).toContain('Ben');

    await tab.withLateResponse(
      () => tab.dispatch('DEPRECATE_LIST_ELEMENT', Count.uuid),
      async () => {
        await byBen('POST', 'elements', [{ name: 'Added', elementcategory: 2 }]);
        await byBen('DELETE', `elements/${Labels.uuid}`);
      },
    );
    expect(['Added', 'Ben', 'Labels'].filter((name) => fieldNames().includes(name))).toEqual(['Added']);

    await tab.withLateResponse(
      () => tab.dispatch('UPDATE_LIST_VIEW', view.uuid, { name: 'Ada' }),
      () => ask(ada, 'DELETE', `${list.path}/views/${view.uuid}`),
    );
    expect(tab.data().viewsPerList[listId][view.uuid]).toBeUndefined();

    const commentUuid = uuid();
    await tab.withLateResponse(
      () => comment(tab, listId, fern, commentUuid),
      () => ask(ada, 'PUT', `${list.path}/activities/${commentUuid}`, { message: 'Second' }),
    );
    expect(tab.data().activitiesPerList[listId][commentUuid].message).toBe('Second');
  },

  async 'undo takes back a change whose response was lost'({ tab, fern, titles }) {
    const change = await tab.withLostResponse(() => tab.rename(fern, 'Ada'));
    await until(() => tab.revert(change));
    await tab.setOnline(true);
    await tab.whenSent();
    expect([await titles(), tab.titleOf(fern)]).toEqual([['Fern', 'Moss'], 'Fern']);
  },

  async 'discarding says whether the server has the change'({ tab, fern, moss, titles }) {
    tab.line.areLookUpsRefused = true;
    for (const [entry, fault, outcome] of [
      [fern, loseResponse, 'saved'],
      [moss, refuse, 'notSaved'],
    ] as const) {
      tab.line.faults.push(fault, refuse);
      const change = await tab.rename(entry, 'Ada');
      await tab.whenFailed();
      tab.line.areLookUpsRefused = false;
      expect(await tab.sdk.command('dropAction', { uuid: change })).toBe(outcome);
    }
    expect([await titles(), tab.titleOf(fern), tab.titleOf(moss)]).toEqual([['Ada', 'Moss'], 'Ada', 'Moss']);
  },

  async 'another attempt overrules a discard that still waits for the server'({ tab, fern, titles }) {
    tab.line.areLookUpsRefused = true;
    tab.line.faults.push(refuse, refuse);
    const change = await tab.rename(fern, 'Ada');
    await tab.whenFailed();
    tab.line.areLookUpsRefused = false;
    let respond = () => {};
    const asked = new Promise<void>((tell) => {
      tab.line.onResponse = (url) =>
        new Promise((resolve) => {
          if (!url.includes('idempotency-keys')) return resolve();
          respond = resolve;
          tell();
        });
    });
    const discarding = tab.sdk.command('dropAction', { uuid: change });
    await asked;
    await tab.sdk.command('retryAction', { uuid: change });
    respond();
    expect(await discarding).toBe('notSaved');
    await tab.whenSent();
    expect(await titles()).toEqual(['Ada', 'Moss']);
  },

  async 'undo empties the first value of a new entry'({ tab, list }) {
    const [entryUuid, count] = [uuid(), `${list.byName.Count.uuid}_number`];
    await tab.setOnline(false);
    await tab.dispatch('CREATE_LIST_ENTRY', entryUuid, { [list.title]: 'New' });
    const labels = { [`${list.byName.Labels.uuid}_categories`]: [list.byName.Labels.elementData.predefinedCategories[0].id] };
    const change = await tab.dispatch('UPDATE_LIST_ENTRY', entryUuid, { [count]: 5, ...labels });
    await tab.setOnline(true);
    await tab.whenSent();
    await tab.revert(change);
    await tab.whenSent();
    expect((await list.byTitle()).New).toMatchObject({ [count]: null, [Object.keys(labels)[0]]: [] });
  },

  async 'a transaction that undo took out of the queue is redone whole'({ tab, fern, moss, titles }) {
    await tab.setOnline(false);
    const last = await tab.inTransaction(async (membership) => {
      await tab.rename(fern, 'One', membership);
      await tab.rename(fern, 'Two', membership);
      return tab.rename(moss, 'Three', membership);
    });
    await tab.revert(last);
    await tab.setOnline(true);
    await tab.revert(last);
    await tab.whenSent();
    expect(await titles()).toEqual(['Three', 'Two']);
    await tab.revert(last);
    await tab.whenSent();
    expect(await titles()).toEqual(['Fern', 'Moss']);
  },

  async 'no member of a transaction is sent while undo takes it out of the queue'({ tab, fern, moss, titles }) {
    await tab.setOnline(false);
    const last = await tab.inTransaction(async (membership) => {
      await tab.rename(fern, 'One', membership);
      return tab.rename(moss, 'Two', membership);
    });
    tab.line.isOnline = true;
    vi.spyOn(tab.sdk.components.connectionChecker, 'isOnline').mockReturnValue(true);
    // "Try again" starts a flush right after the undo.
    await Promise.all([tab.sdk.command('retryAction', { uuid: last }), tab.revert(last)]);
    await tab.whenSent();
    expect(await titles()).toEqual(['Fern', 'Moss']);
  },

  async 'a change waits for an older one of the same entry that has failed in another tab'({ tab, list, fern, moss, titles }) {
    const other = await openTab(list, { store: tab.store });
    tab.line.faults.push(refuse, refuse);
    const older = await tab.rename(fern, 'Older');
    await tab.whenFailed();
    await other.rename(moss, 'Unrelated');
    await other.whenSent();
    await other.rename(fern, 'Newer');
    await other.whenFailed('WAITS_FOR_OTHER_TAB');
    // it is retried automatically once the user has decided in the other tab
    await tab.sdk.command('retryAction', { uuid: older });
    await Promise.all([tab.whenSent(), other.whenSent()]);
    expect(await titles()).toEqual(['Newer', 'Unrelated']);
  },

  async 'a bulk change that is tried again as the connection returns reaches entries made offline'({ tab, list }) {
    const { id, uuid: countUuid } = list.byName.Count;
    await tab.setOnline(false);
    const made = uuid();
    await tab.dispatch('CREATE_LIST_ENTRY', made, { [list.title]: 'Rush' });
    const payload = {
      listElementId: id,
      bulkAction: 'set',
      value: 5,
      returnLimit: 100,
      selectAll: false,
      listEntryUuids: [made],
      filter: {},
    };
    const change = uuid();
    const changed = tab.dispatch('BULK_ACTION_LIST_ENTRIES', null, payload, { identifiers: { listId: list.id }, uuid: change });
    await tab.whenRefusedOffline(change);
    tab.line.isOnline = true;
    await tab.sdk.command('retryAction', { uuid: change });
    await changed;
    await tab.whenSent();
    expect((await list.byTitle()).Rush[`${countUuid}_number`]).toBe(5);
  },

  async 'a repeated bulk change leaves the later value of another user'({ tab, list, fern, moss, byBen }) {
    const { id, uuid: countUuid } = list.byName.Count;
    const count = `${countUuid}_number`;
    const payload = { listElementId: id, bulkAction: 'set', value: 5, returnLimit: 100, selectAll: true, listEntryUuids: [], filter: {} };
    const { changed } = await tab.withLostResponse(async () => ({
      changed: tab.dispatch('BULK_ACTION_LIST_ENTRIES', null, payload, { identifiers: { listId: list.id } }),
    }));
    await byBen('PUT', `entries/${fern.uuid}`, { [count]: 7 });
    await tab.setOnline(true);
    await changed;
    await tab.whenSent();
    const shown: Record<string, any> = tab.data().entriesPerList[list.id];
    expect([shown[fern.uuid][count], shown[moss.uuid][count]]).toEqual([7, 5]);
    const saved = await list.byTitle();
    expect([saved.Fern[count], saved.Moss[count]]).toEqual([7, 5]);
  },

  async 'two users who move entries below each other end with the same tree'({ tab, list, byBen }) {
    const tree = (await byBen('POST', 'elements', [{ name: 'Tree', elementcategory: 18 }])).find(({ name }: any) => name === 'Tree');
    const [one, two, three] = [await list.add('One'), await list.add('Two'), await list.add('Three')];
    await tab.synchronize();
    const below = (parent: { uuid: string }) => ({
      beforeAnchorAllId: parent.uuid,
      elementAllId: tree.uuid,
      targetDepth: 1,
      connected: false,
    });
    await tab.setOnline(false);
    await tab.dispatch('UPDATE_PATH_OF_LIST_ENTRY', one.uuid, below(two));
    await tab.dispatch('UPDATE_PATH_OF_LIST_ENTRY', three.uuid, below(one));
    await byBen('PUT', `entries/${two.uuid}/path`, below(one));
    await tab.setOnline(true);
    await tab.whenSent();
    expect(tab.sdk.events.flatMap(({ error }) => error ?? [])).toEqual([{ type: 'MOVE_WAS_DROPPED', displayString: 'One' }]);
    await tab.synchronize();
    const pathsOf = (entries: any[]) => Object.fromEntries(entries.map((entry) => [entry.displayString, entry[`${tree.uuid}_path`]]));
    const saved = pathsOf(await list.all());
    expect(pathsOf(Object.values(tab.data().entriesPerList[list.id]))).toEqual(saved);
    // below the parent that Ada saw
    expect(saved).toMatchObject({ Two: expect.stringMatching(/^\d+\.\d+$/), Three: expect.stringMatching(/^\d+\.\d+\.\d+$/) });
  },

  async 'texts written offline in entries that somebody else has archived or deleted are reported, and later changes are sent'({
    tab,
    list,
    fern,
    moss,
    byBen,
  }) {
    const [tree, web] = await byBen('POST', 'elements', [
      { name: 'Tree', elementcategory: 18 },
      { name: 'Web', elementcategory: 3 },
    ]);
    const [oak, own, ivy, elm] = [await list.add('Oak'), await list.add('Own'), await list.add('Ivy'), await list.add('Elm')];
    const [moved, otherList] = [await list.add('Moved'), await makeList(ada)];
    const checklistUuid = uuid();
    const steps = (...texts: string[]) => [
      { uuid: checklistUuid, name: 'Steps', items: texts.map((text) => ({ text, checked: false })), shouldCheckedItemsBeHidden: false },
    ];
    for (const { uuid } of [fern, moss]) await byBen('PUT', `entries/${uuid}/checklists`, { checklists: steps('Dig', 'Plant') });
    await tab.synchronize();
    const below = (title: string) => ({
      subentry: { uuid: uuid(), listId: list.id, [list.title]: title },
      listElementUuid: tree.uuid,
    });
    await tab.setOnline(false);
    await tab.rename(fern, 'Tall fern');
    await tab.rename(moss, 'Soft moss');
    for (const { uuid } of [fern, moss]) await tab.dispatch('UPDATE_CHECKLISTS_OF_LIST_ENTRY', uuid, steps('Dig deep', 'Plant'));
    await tab.dispatch('UPDATE_CHECKLISTS_OF_LIST_ENTRY', moss.uuid, steps('Plant'));
    await tab.dispatch('UPDATE_LIST_ENTRY', moss.uuid, { [`${list.byName.Count.uuid}_number`]: 5 });
    await tab.dispatch('UPDATE_LIST_ENTRY', moss.uuid, { [`${web.uuid}_link`]: 'https://moss.example' });
    await tab.dispatch('CREATE_SUBENTRY', moss.uuid, below('New'));
    await tab.inTransaction(async (membership) => {
      await tab.rename(moss, 'Moss, first half', membership);
      return tab.dispatch('CREATE_SUBENTRY', moss.uuid, below('second half'), membership);
    });
    await tab.inTransaction(async (membership) => {
      await tab.rename(moss, 'Moss and ivy', membership);
      return tab.dispatch('DEPRECATE_LIST_ENTRY', ivy.uuid, { deprecated_at: new Date() }, membership);
    });
    await tab.rename(own, 'Removed by Ada');
    await tab.rename(moved, 'Moved by Ada');
    await tab.inTransaction(async (membership) => {
      await tab.rename(oak, 'Oak and elm', membership);
      return tab.dispatch('DEPRECATE_LIST_ENTRY', elm.uuid, { deprecated_at: new Date() }, membership);
    });
    await tab.dispatch('REORDER_LIST_ENTRY', ivy.uuid, { beforeAnchorUuid: null });
    for (const { uuid } of [fern, moss, ivy, elm]) await byBen('DELETE', `entries/${uuid}`, {});
    for (const { uuid } of [moss, ivy, elm]) await byBen('DELETE', `deprecated-entries/${uuid}`);
    await ask(ada, 'DELETE', `${list.path}/entries/${own.uuid}`, {});
    await ask(ada, 'PUT', `${list.path}/moveToList/${otherList.id}`, { listEntryUuids: [moved.uuid] });
    await tab.setOnline(true);
    await tab.whenSent();
    expect(tab.sdk.events.flatMap(({ error }) => error ?? [])).toEqual([
      { type: 'PLACE_OF_TEXT_WAS_ARCHIVED', uuid: fern.uuid, displayString: 'Tall fern', text: 'Tall fern' },
      { type: 'PLACE_OF_TEXT_WAS_DELETED', displayString: 'Soft moss', text: 'Soft moss' },
      { type: 'PLACE_OF_TEXT_WAS_ARCHIVED', uuid: fern.uuid, displayString: 'Tall fern', text: 'Dig deep' },
      // an item that was ticked off or removed has no text
      ...['Dig deep', null, '5', 'https://moss.example', 'New', 'Moss, first half', 'second half', 'Moss and ivy'].map((text) => ({
        displayString: 'Soft moss',
        ...(text === null ? { type: 'ENTRY_OF_CHANGE_IS_GONE' } : { type: 'PLACE_OF_TEXT_WAS_DELETED', text }),
      })),
      {
        type: 'TEXT_WAS_SAVED_WHERE_MOVED',
        displayString: 'Moved by Ada',
        moved: expect.objectContaining({ listShortId: otherList.shortId }),
      },
      { type: 'MOVE_WAS_DROPPED', displayString: 'Ivy' },
    ]);
    expect(await list.byTitle()).toHaveProperty('Oak and elm');
  },

  async 'a refused change names its entry also if nothing else was queued'({ tab, list, fern, byBen }) {
    await tab.synchronize();
    await tab.setOnline(false);
    await tab.dispatch('UPDATE_LIST_ENTRY', fern.uuid, { [`${list.byName.Count.uuid}_number`]: 5 });
    await byBen('DELETE', `entries/${fern.uuid}`, {});
    await byBen('DELETE', `deprecated-entries/${fern.uuid}`);
    await tab.setOnline(true);
    await tab.whenSent();
    const expected = [{ type: 'PLACE_OF_TEXT_WAS_DELETED', displayString: 'Fern', text: '5' }];
    await vi.waitFor(() => expect(tab.sdk.events.flatMap(({ error }) => error ?? [])).toEqual(expected));
  },

  async 'a comment written offline is reported if the entry is now in the archive, where it was not before, or in another list'({
    tab,
    list,
    fern,
    moss,
    byBen,
  }) {
    const [old, lost, otherList, listOfBen] = [await list.add('Old'), await list.add('Lost'), await makeList(ada), await makeList(ben)];
    await byBen('DELETE', `entries/${old.uuid}`, {});
    await byBen('PUT', `moveToList/${listOfBen.id}`, { listEntryUuids: [lost.uuid] });
    await tab.synchronize();
    await tab.setOnline(false);
    for (const entry of [old, lost, fern, moss]) await comment(tab, list.id, entry, uuid());
    await byBen('DELETE', `entries/${fern.uuid}`, {});
    await ask(ada, 'PUT', `${list.path}/moveToList/${otherList.id}`, { listEntryUuids: [moss.uuid] });
    await tab.setOnline(true);
    await tab.whenSent();
    expect(tab.sdk.events.flatMap(({ error }) => error ?? [])).toEqual([
      { type: 'PLACE_OF_TEXT_WAS_ARCHIVED', uuid: lost.uuid, displayString: 'Lost', text: 'First' },
      { type: 'PLACE_OF_TEXT_WAS_ARCHIVED', uuid: fern.uuid, displayString: 'Fern', text: 'First' },
      { type: 'TEXT_WAS_SAVED_WHERE_MOVED', displayString: 'Moss', moved: expect.objectContaining({ listShortId: otherList.shortId }) },
    ]);
  },

  async 'a text written offline in a field that somebody else has archived is reported'({ tab, fern, list, byBen }) {
    const fields = await byBen('POST', 'elements', [{ name: 'Care', elementcategory: 1 }]);
    const care = fields.find(({ name }: any) => name === 'Care').uuid;
    await tab.synchronize();
    await tab.setOnline(false);
    await tab.dispatch('UPDATE_LIST_ENTRY', fern.uuid, { [list.title]: 'Tall fern', [`${care}_text`]: 'Water it' });
    await byBen('DELETE', `elements/${care}`);
    await tab.setOnline(true);
    await tab.whenSent();
    const warning = { type: 'PLACE_OF_TEXT_WAS_DELETED', displayString: 'Tall fern', text: 'Water it' };
    expect(tab.sdk.events.flatMap(({ error }) => error ?? [])).toEqual([warning]);
  },

  async 'undoing a join restores the first text, although somebody else has deleted the second block for good'({
    tab,
    fern,
    moss,
    byBen,
    titles,
  }) {
    await tab.setOnline(false);
    const joined = await tab.inTransaction(async (membership) => {
      await tab.rename(fern, 'Fern and moss', membership);
      return tab.dispatch('DEPRECATE_LIST_ENTRY', moss.uuid, { deprecated_at: new Date() }, membership);
    });
    await byBen('DELETE', `entries/${moss.uuid}`, {});
    await byBen('DELETE', `deprecated-entries/${moss.uuid}`);
    await tab.setOnline(true);
    await tab.whenSent();
    expect(await titles()).toEqual(['Fern and moss']);
    const undone = await tab.revert(joined);
    await tab.whenSent();
    expect(await titles()).toEqual(['Fern']);
    await tab.revert(undone);
    await tab.whenSent();
    expect(await titles()).toEqual(['Fern and moss']);
  },

  async 'moves of an entry whose deletion was synchronized before are dropped, and later changes are sent'({
    tab,
    fern,
    moss,
    byBen,
    titles,
  }) {
    const tree = (await byBen('POST', 'elements', [{ name: 'Tree', elementcategory: 18 }])).find(({ name }: any) => name === 'Tree');
    await tab.synchronize();
    await tab.setOnline(false);
    await tab.dispatch('REORDER_LIST_ENTRY', fern.uuid, { beforeAnchorUuid: moss.uuid });
    const below = { beforeAnchorAllId: moss.uuid, elementAllId: tree.uuid, targetDepth: 1, connected: true };
    await tab.dispatch('UPDATE_PATH_OF_LIST_ENTRY', fern.uuid, below);
    await tab.rename(moss, 'Soft moss');
    await byBen('DELETE', `entries/${fern.uuid}`, {});
    await byBen('DELETE', `deprecated-entries/${fern.uuid}`);
    tab.line.faults.push(async (send) => {
      await tab.synchronize();
      return send();
    });
    await tab.setOnline(true);
    await tab.whenSent();
    expect(tab.sdk.events.flatMap(({ error }) => error ?? [])).toEqual(Array(2).fill({ type: 'MOVE_WAS_DROPPED', displayString: 'Fern' }));
    expect(await titles()).toEqual(['Soft moss']);
  },

  async 'a card that was moved offline below one that somebody has deleted goes to the end of its new column'({
    tab,
    list,
    fern,
    moss,
    byBen,
  }) {
    const { id, uuid: labels, elementData } = list.byName.Labels;
    const red = elementData.predefinedCategories[0].id;
    const gone = await list.add('Gone');
    const last = await list.add('Last');
    await tab.synchronize();
    await tab.setOnline(false);
    await tab.dispatch('REORDER_LIST_ENTRY', fern.uuid, { beforeAnchorUuid: gone.uuid, elementIdX: id, valuesX: [red] });
    await tab.dispatch('REORDER_LIST_ENTRY', moss.uuid, { beforeAnchorUuid: gone.uuid });
    await byBen('DELETE', `entries/${gone.uuid}`, {});
    await byBen('DELETE', `deprecated-entries/${gone.uuid}`);
    await tab.setOnline(true);
    await tab.whenSent();
    expect(tab.sdk.events.flatMap(({ error }) => error ?? [])).toEqual([{ type: 'MOVE_WAS_DROPPED', displayString: 'Moss' }]);
    const { Fern } = await list.byTitle();
    expect(Fern[`${labels}_categories`]).toEqual([red]);
    expect(Fern.sortOrder).toBeGreaterThan(last.sortOrder);
  },

  async 'a move next to an entry that somebody has removed ends as near as possible, and later changes are sent'({
    tab,
    list,
    fern,
    byBen,
  }) {
    const tree = (await byBen('POST', 'elements', [{ name: 'Tree', elementcategory: 18 }])).find(({ name }: any) => name === 'Tree');
    const entries: Record<string, { uuid: string }> = { Fern: fern };
    for (const name of ['A', 'B', 'C', 'D', 'a1', 'a2', 'a3', 'X', 'Y', 'Z']) entries[name] = await list.add(name);
    const place = (after: string | null, targetDepth: number) => ({
      beforeAnchorAllId: after && entries[after].uuid,
      elementAllId: tree.uuid,
      targetDepth,
      connected: true,
    });
    const order = ['A', 'B', 'C', 'D', 'X', 'Y', 'Z'];
    for (const [index, name] of order.entries())
      await byBen('PUT', `entries/${entries[name].uuid}/path`, place(order[index - 1] ?? null, 0));
    for (const name of ['a3', 'a2', 'a1']) await byBen('PUT', `entries/${entries[name].uuid}/path`, place('A', 1));
    await tab.synchronize();
    const move = (name: string, after: string, depth: number) =>
      tab.dispatch('UPDATE_PATH_OF_LIST_ENTRY', entries[name].uuid, place(after, depth));
    await tab.setOnline(false);
    await move('X', 'a2', 1);
    await move('Y', 'C', 1);
    await move('Z', 'B', 0);
    await tab.rename(fern, 'Ada');
    for (const name of ['a2', 'C', 'Z']) await byBen('DELETE', `entries/${entries[name].uuid}`, {});
    await tab.setOnline(true);
    await tab.whenSent();

    const { byTitle } = list;
    const treeOf = (all: any[]) =>
      sortBy(
        all.filter((entry) => !entry.deprecated_at && entry[`${tree.uuid}_connected`]),
        `${tree.uuid}_path`,
      ).map((entry) => '-'.repeat(entry[`${tree.uuid}_parents`].length) + entry.displayString);
    // the last two existed before the tree
    const expected = ['A', '-a1', '-X', '-a3', 'B', 'Y', 'D', 'Moss', 'Ada'];
    expect(treeOf(Object.values(await byTitle()))).toEqual(expected);
    expect(await byTitle()).toHaveProperty('Ada');
    const warned = tab.sdk.events.filter(({ error }) => error?.type === 'PLACE_WAS_ARCHIVED').map(({ error }) => error.displayString);
    expect(warned).toEqual(['X', 'Y', 'Z']);
    await tab.synchronize();
    expect(treeOf(Object.values(tab.data().entriesPerList[list.id]))).toEqual(expected);
  },

  async 'an entry that replaces the one above it is where the user has moved it'({ tab, fern, moss, byBen }) {
    const tree = (await byBen('POST', 'elements', [{ name: 'Tree', elementcategory: 18 }])).find(({ name }: any) => name === 'Tree');
    await tab.synchronize();
    const below = { beforeAnchorAllId: moss.uuid, elementAllId: tree.uuid, targetDepth: 0, connected: true };
    await tab.inTransaction(async (membership) => {
      await tab.dispatch('UPDATE_PATH_OF_LIST_ENTRY', fern.uuid, below, membership);
      return tab.dispatch('DEPRECATE_LIST_ENTRY', moss.uuid, { deprecated_at: new Date() }, membership);
    });
    await tab.whenSent();
    expect(tab.sdk.events.flatMap(({ error }) => error ?? [])).toEqual([]);
  },

  async 'moves next to an entry that was deleted for good are taken back, alone or together, and later changes are sent'({
    tab,
    list,
    fern,
    moss,
    byBen,
  }) {
    const tree = (await byBen('POST', 'elements', [{ name: 'Tree', elementcategory: 18 }])).find(({ name }: any) => name === 'Tree');
    const gone = await list.add('Gone');
    await tab.synchronize();
    const place = { beforeAnchorAllId: gone.uuid, elementAllId: tree.uuid, targetDepth: 1, connected: true };
    await tab.setOnline(false);
    await tab.dispatch('UPDATE_PATH_OF_LIST_ENTRY', fern.uuid, place);
    await tab.inTransaction(async (membership) => {
      await tab.dispatch('UPDATE_PATH_OF_LIST_ENTRY', moss.uuid, place, membership);
      return tab.dispatch('UPDATE_PATH_OF_LIST_ENTRY', fern.uuid, place, membership);
    });
    await tab.rename(fern, 'Ada');
    await byBen('DELETE', `entries/${gone.uuid}`, {});
    await byBen('DELETE', `deprecated-entries/${gone.uuid}`, {});
    await tab.setOnline(true);
    await tab.whenSent();
    expect(tab.sdk.events.flatMap(({ error }) => error?.displayString ?? [])).toEqual(['Fern', 'Moss', 'Fern']);
    const shown: Record<string, any> = tab.data().entriesPerList[list.id];
    expect([fern, moss].map(({ uuid }) => shown[uuid][`${tree.uuid}_parents`])).toEqual([[], []]);
    expect(Object.keys(await list.byTitle()).sort()).toEqual(['Ada', 'Moss']);
  },

  async 'an entry stays where it was moved to also when that changes the places of thousands'({ tab, list, byBen }) {
    const tree = (await byBen('POST', 'elements', [{ name: 'Tree', elementcategory: 18 }])).find(({ name }: any) => name === 'Tree');
    const many = Array.from({ length: 5002 }, (_, index) => ({ uuid: uuid(), [list.title]: `${index}` }));
    await byBen('POST', 'entries-bulk', many);
    await tab.synchronize();
    const [moved, parent] = [many[0], many[5001]];
    const place = { beforeAnchorAllId: parent.uuid, elementAllId: tree.uuid, targetDepth: 1, connected: true };
    await tab.dispatch('UPDATE_PATH_OF_LIST_ENTRY', moved.uuid, place);
    await tab.whenSent();
    const shown: Record<string, any> = tab.data().entriesPerList[list.id];
    expect(shown[moved.uuid][`${tree.uuid}_parents`]).toEqual([parent.uuid]);
    expect(shown[parent.uuid][`${tree.uuid}_references`]).toEqual([moved.uuid]);
  },

  async 'a change by somebody else is told also when it arrives while the response to an own one is merged'({ tab, list, view }) {
    const url = `${list.path}/views/${view.uuid}`;
    const push = (changed: object) =>
      tab.sdk.push({ messagetype: 'push', modelName: 'views', action: 'update', data: [changed], listIdentifier: list.id });
    const sizes: unknown[] = [];
    for (let turns = 0; turns < 12; turns++) {
      const size = turns + 1;
      tab.line.faults.push(async (send) => {
        const response = await send();
        push(await response.clone().json());
        const changed = await ask(ada, 'PUT', url, { settings: { color: 'blue', size } });
        const overtake = async () => {
          for (let turn = 0; turn < turns; turn++) await new Promise((resolve) => setImmediate(resolve));
          push(changed);
        };
        void overtake();
        return response;
      });
      await tab.dispatch('UPDATE_LIST_VIEW', view.uuid, { settings: { color: 'blue', size: -size } });
      await tab.whenSent();
      await until(() => expect(tab.data().viewsPerList[list.id][view.uuid].settings).toMatchObject({ size }));
      await new Promise((resolve) => setTimeout(resolve, 20));
      sizes.push(tab.sdk.events.findLast(({ resource }) => resource === 'VIEWS')?.changes.changed[0].settings.size);
    }
    expect(sizes).toEqual(Array.from({ length: 12 }, (_, index) => index + 1));
  },

  async 'pages are told which views were changed, made and removed while there was no connection'({ tab, list, view }) {
    const makeView = (name: string) => ask(ada, 'POST', `users/me/${list.path}/views`, { uuid: uuid(), name, type: 0 });
    const old = await makeView('Old');
    await tab.synchronize();
    await tab.setOnline(false);
    const toldBefore = tab.sdk.events.length;
    await ask(ada, 'PUT', `${list.path}/views/${view.uuid}`, { settings: { color: 'blue' } });
    await ask(ada, 'DELETE', `${list.path}/views/${old.uuid}`);
    const made = await makeView('New');
    await tab.setOnline(true);
    await tab.synchronize();
    const told = tab.sdk.events
      .slice(toldBefore)
      .filter(({ resource }) => resource === 'VIEWS')
      .map(({ changes }) => changes);
    expect(told).toMatchObject([
      { added: [{ uuid: made.uuid }] },
      { changed: [{ uuid: view.uuid, settings: { color: 'blue' } }] },
      { removed: [{ uuid: old.uuid }] },
    ]);
  },

  async 'pages are told of the first filter that somebody else saves for a list'({ tab, list }) {
    await tab.synchronize();
    const made = await ask(ada, 'POST', `users/me/${list.path}/filters`, {
      ...{ uuid: uuid(), name: 'Mine', isPublic: true },
      filterTree: { AND: { TERMS: [] } },
    });
    await tab.synchronize();
    expect(tab.sdk.events.findLast(({ resource }) => resource === 'LIST_FILTERS')?.changes).toMatchObject({ added: [{ uuid: made.uuid }] });
  },

  async 'views and filters that another user has removed meanwhile can be changed and removed, and new names are returned'({
    tab,
    list,
    view,
  }) {
    const make = (name: string) => ask(ada, 'POST', `users/me/${list.path}/views`, { name, type: 0 });
    const filterTree = { AND: { TERMS: [] } };
    const makeFilter = () => ask(ada, 'POST', `users/me/${list.path}/filters`, { name: 'Filter', isPublic: true, filterTree });
    const [other, filter, otherFilter] = [await make('Other'), await makeFilter(), await makeFilter()];
    await tab.synchronize();
    await tab.sdk.load('LIST_FILTERS', { listId: list.id });
    await tab.setOnline(false);
    await tab.dispatch('UPDATE_LIST_VIEW', view.uuid, { name: 'Ada' });
    await tab.dispatch('UPDATE_LIST_VIEW', view.uuid, { settings: { size: 'large' } });
    await tab.dispatch('DEPRECATE_LIST_VIEW', other.uuid);
    await tab.dispatch('UPDATE_LIST_FILTER', filter.uuid, { name: 'Ada' });
    await tab.dispatch('DEPRECATE_LIST_FILTER', otherFilter.uuid, undefined, { waitForServerResponse: false });
    for (const { uuid: gone } of [view, other]) await ask(ada, 'DELETE', `${list.path}/views/${gone}`);
    for (const { uuid: gone } of [filter, otherFilter]) await ask(ada, 'DELETE', `${list.path}/filters/${gone}`);
    tab.sdk.events.length = 0;
    await tab.setOnline(true);
    await tab.whenSent();
    const lost = ({ uuid }: { uuid: string }, text: string) => ({ type: 'PLACE_OF_TEXT_WAS_DELETED', uuid, text });
    const warnings = [lost(view, 'Ada'), lost(view, ''), lost(filter, 'Ada')];
    expect(tab.sdk.events.flatMap(({ error }) => error ?? [])).toEqual(warnings);
    await tab.synchronize();
    const names = async (kind: string) => (await tab.sdk.load(kind, { listId: list.id })).map(({ name }: any) => name);
    expect(await names('LIST_FILTERS')).toEqual([]);
    expect(await names('VIEWS')).not.toEqual(expect.arrayContaining(['Ada']));
    const published = tab.sdk.events.flatMap(({ resource, changes }) =>
      resource === 'VIEWS' || resource === 'LIST_FILTERS' ? [...(changes.added ?? []), ...(changes.changed ?? [])] : [],
    );
    expect(published).toEqual([]);
    for (const path of [`views/${view.uuid}`, `filters/${filter.uuid}`]) {
      const stored = await ask(ada, 'PUT', `${list.path}/${path}`, {});
      expect(stored).toMatchObject({ name: 'Ada', deprecated_at: expect.any(String) });
    }
  },

  async 'an undo never offers the former name of a view as a lost text, but a redo offers the typed one'({ tab, list }) {
    const view = await ask(ada, 'POST', `users/me/${list.path}/views`, { name: 'Old', type: 0 });
    await tab.synchronize();
    const renamed = await tab.dispatch('UPDATE_LIST_VIEW', view.uuid, { name: 'New' });
    await tab.whenSent();
    await tab.setOnline(false);
    const undone = await tab.revert(renamed);
    await ask(ada, 'DELETE', `${list.path}/views/${view.uuid}`);
    const readOffers = () => tab.sdk.events.flatMap(({ error }) => error?.text ?? []);
    await tab.setOnline(true);
    await tab.whenSent();
    expect(readOffers()).toEqual([]);
    await tab.revert(undone);
    await tab.whenSent();
    expect(readOffers()).toEqual(['New']);
  },

  async 'the new name of a list or workspace that was removed meanwhile is returned'({ tab }) {
    const workspace = await ask(ada, 'POST', 'workspaces', { name: 'Spare' });
    const spare = await ask(ada, 'POST', `workspaces/${workspaceId}/lists`, { name: 'Spare' });
    await tab.sdk.command('syncAllUserResources');
    await tab.setOnline(false);
    await tab.dispatch('UPDATE_LIST', null, { name: 'Errands' }, { identifiers: { id: spare.id } });
    await tab.dispatch('UPDATE_WORKSPACE', null, { description: 'For all' }, { identifiers: { id: workspace.id } });
    for (const path of [`lists/${spare.id}`, `workspaces/${workspace.id}`]) await ask(ada, 'DELETE', path);
    await tab.setOnline(true);
    await tab.whenSent();
    expect(tab.sdk.events.flatMap(({ error }) => error?.text ?? [])).toEqual(['Errands', 'For all']);
  },

  async 'changes of a list that was taken away fail, and can be sent when it is given back'({ tab, list, fern }) {
    const other = await ask(ben, 'POST', 'workspaces', { name: 'Of Ben' });
    const share = async () =>
      ask(ben, 'POST', `workspaces/${other.id}/accesses`, { userUUID: await meet(ben, ada), roleId: 'workspaceAdmin' });
    await share();
    const lost = await makeList(ben, [{ name: 'Done', elementcategory: 5 }], { workspaceId: other.id });
    const entry = await lost.add('Lost');
    await tab.sdk.command('syncAllUserResources');
    await tab.sdk.components.synchronization.createListSynchronization({ listId: lost.id });
    await until(() => expect(tab.sdk.components.inMemoryDb.isListAvailableOffline({ listId: lost.id })).toBe(true));
    await tab.setOnline(false);
    const rename = (title: string, membership: object) =>
      tab.dispatch(
        'UPDATE_LIST_ENTRY',
        null,
        { [lost.title]: title },
        { identifiers: { listId: lost.id, uuid: entry.uuid }, ...membership },
      );
    const change = await tab.inTransaction(async (membership) => {
      const first = await rename('Ada', membership);
      await rename('Ada and Ben', membership);
      return first;
    });
    const done = `${lost.byName.Done.uuid}_checked`;
    const identifiers = { listId: lost.id, uuid: entry.uuid };
    const withoutText = await tab.dispatch('UPDATE_LIST_ENTRY', null, { [done]: true }, { identifiers });
    await tab.rename(fern, 'Ada');
    const { accesses } = await ask(ben, 'GET', `workspaces/${other.id}/accesses`);
    const hers = accesses.find(({ userId }: any) => userId === ada.id);
    await ask(ben, 'DELETE', `workspaces/${other.id}/accesses/${hers.id}`);
    await tab.setOnline(true);
    await tab.sdk.command('syncAllUserResources');
    await tab.sdk.components.synchronization.triggerBackgroundSynchronization();
    await tab.whenFailed('C2');
    expect(await tab.sdk.command('getActionErrorDetails', { uuid: change })).toMatchObject({ typedText: 'Ada\nAda and Ben' });
    expect(await tab.sdk.command('dropAction', { uuid: change })).toBe('notSaved');
    await until(() => expect(tab.queue()[0]).toMatchObject({ uuid: withoutText, error: { code: 'C2' } }));
    await share();
    await tab.sdk.command('retryAction', { uuid: withoutText });
    await tab.whenSent();
    expect(Object.keys(await list.byTitle()).sort()).toEqual(['Ada', 'Moss']);
    expect((await lost.byTitle()).Lost[done]).toBe(true);
  },

  async 'changes wait in their order while the organization refuses the IP address, and those in other lists do not'({ tab, list, fern }) {
    const other = await makeList(ada);
    const mine = await other.add('Mine');
    await tab.sdk.command('syncAllUserResources');
    await tab.setOnline(false);
    await tab.rename(fern, 'Ada');
    await tab.rename(fern, 'Ada again');
    const added = uuid();
    await tab.dispatch('CREATE_LIST_ENTRY', added, { [list.title]: 'New' });
    const elsewhere = { identifiers: { listId: other.id, uuid: mine.uuid }, waitForServerResponse: false };
    await tab.whenRefusedOffline(await tab.dispatch('UPDATE_LIST_ENTRY', mine.uuid, { [other.title]: 'Theirs' }, elsewhere));
    // only the first request is refused, as if the address changed just then
    tab.line.faults.push(refuseIpAddress);
    await tab.setOnline(true);
    await until(async () => expect(Object.keys(await other.byTitle())).toEqual(['Theirs']));
    tab.line.faults.push(refuseIpAddress);
    tab.sdk.components.connectionChecker.checkConnection();
    await until(() => expect(tab.line.faults).toEqual([]));
    expect(tab.queue().map(({ error }) => error)).toEqual([null, null, null]);
    expect(Object.keys(await list.byTitle()).sort()).toEqual(['Fern', 'Moss']);
    tab.sdk.components.connectionChecker.checkConnection();
    await tab.whenSent();
    expect(Object.keys(await list.byTitle()).sort()).toEqual(['Ada again', 'Moss', 'New']);
    expect(tab.sdk.events.filter(({ name }) => name === 'workerError')).toMatchObject([{ error: { type: 'CHANGES_WAIT_FOR_IP_ADDRESS' } }]);
  },

  async 'a file is sent with the next connection after errors of the server'({ tab, list, fern }) {
    const file = new File(['Roots'], 'fern.txt');
    tab.line.faults.push(refuse, refuse);
    const payload = { uuid: uuid(), file, elementUUID: list.byName.Files.uuid };
    await tab.dispatch('UPLOAD_FILE_FOR_LIST_ENTRY', fern.uuid, payload, { manualErrorHandling: true, waitForServerResponse: false });
    await tab.whenFailed();
    await tab.setOnline(false);
    await tab.setOnline(true);
    await tab.whenSent();
    const { Fern } = await list.byTitle();
    expect(Fern[`${list.byName.Files.uuid}_files`]).toHaveLength(1);
  },

  async 'the name of a removed field is not taken for a typed text if the field cannot be restored'({ tab, byBen }) {
    const [spare] = await byBen('POST', 'elements', [{ name: 'Spare', elementcategory: 2 }]);
    await byBen('DELETE', `elements/${spare.uuid}`);
    await byBen('DELETE', `deprecated-elements/${spare.uuid}`);
    const change = await tab.dispatch('RESTORE_LIST_ELEMENT', spare.uuid, { name: 'Spare' }, { waitForServerResponse: false });
    await tab.whenFailed('C2');
    const details = await tab.sdk.command('getActionErrorDetails', { uuid: change });
    expect(details).toMatchObject({ translateValues: { listElementName: 'Spare' } });
    expect(details.typedText).toBeUndefined();
  },

  async 'an undo that can never be saved tells who waits for it, and does not stay in the queue'({ tab, byBen }) {
    const [spare] = await byBen('POST', 'elements', [{ name: 'Spare', elementcategory: 2 }]);
    await tab.synchronize();
    const removed = await tab.dispatch('DEPRECATE_LIST_ELEMENT', spare.uuid);
    await tab.whenSent();
    await byBen('DELETE', `deprecated-elements/${spare.uuid}`);
    await tab.synchronize();
    await expect(tab.revert(removed)).rejects.toMatchObject({ code: 'C2' });
    await tab.whenSent();
  },

  async 'tags keep what another browser has changed, and return if they were deleted there but renamed here'({ tab }) {
    const make = (name: string) => ask(ada, 'POST', 'users/me/tags', { name, colorHex: '#3a6ea5' });
    const [home, work, old] = [await make('Home'), await make('Work'), await make('Old')];
    const withNames = (names: Record<string, object>) => [home, work, old].map((tag: { name: string }) => ({ ...tag, ...names[tag.name] }));
    await tab.sdk.command('syncAllUserResources');
    await tab.setOnline(false);
    const renamed = withNames({ Work: { name: 'Office' } });
    await tab.whenRefusedOffline(await tab.dispatch('UPDATE_USER_TAGS', null, renamed, { waitForServerResponse: false }));
    const deleted = { deprecated_at: new Date().toISOString() };
    await ask(ada, 'PUT', 'users/me/tags', { tags: withNames({ Home: { name: 'Flat' }, Work: deleted, Old: deleted }) });
    await tab.setOnline(true);
    await tab.whenSent();
    const { tags } = await ask(ada, 'GET', 'users/me/tags-and-assignments');
    expect(tags.map(({ name }: { name: string }) => name)).toEqual(expect.arrayContaining(['Flat', 'Office']));
    expect(tags.map(({ name }: { name: string }) => name)).not.toContain('Old');
  },

  async 'an option stays if one user renames it while another one removes it'({ tab, list, byBen }) {
    const { Labels } = list.byName;
    const change = (index: number, changes: object) => {
      const options: object[] = Labels.elementData.predefinedCategories;
      return { elementData: { ...Labels.elementData, predefinedCategories: options.with(index, { ...options[index], ...changes }) } };
    };
    await tab.setOnline(false);
    await tab.dispatch('UPDATE_LIST_ELEMENT', Labels.uuid, change(0, { name: 'Ada' }));
    const deprecated_at = new Date().toISOString();
    await byBen('PUT', `elements/${Labels.uuid}`, change(0, { deprecated_at }));
    await tab.setOnline(true);
    await tab.whenSent();
    const { predefinedCategories } = tab.data().elementsPerList[list.id][Labels.uuid].elementData;
    expect(predefinedCategories?.[0]).toMatchObject({ name: 'Ada', deprecated_at: null });
  },

  async 'two users keep their changes of different options, settings and links'({ tab, list, fern, view, byBen }) {
    const { Labels, Files } = list.byName;
    // too many for a header
    const predefinedCategories = Array.from({ length: 300 }, (_, number) => ({ name: `No. ${number}` }));
    const added = await byBen('POST', 'elements', [{ name: 'Many', elementcategory: 6, elementData: { predefinedCategories } }]);
    const Many = added.find(({ name }: any) => name === 'Many');
    await tab.synchronize();
    const renameOption = ({ elementData }: any, index: number, name: string) => {
      const options: object[] = elementData.predefinedCategories;
      return { elementData: { ...elementData, predefinedCategories: options.with(index, { ...options[index], name }) } };
    };
    const files = ['ada', 'ben'].map((fileName) => ({ fileName, provider: 'link', fileUrl: `https://example.com/${fileName}` }));
    const [own, others] = await byBen('POST', `elements/${Files.uuid}/fileLinks`, { files });
    await tab.setOnline(false);
    for (const field of [Labels, Many]) await tab.dispatch('UPDATE_LIST_ELEMENT', field.uuid, renameOption(field, 0, 'Ada'));
    await tab.dispatch('UPDATE_LIST_VIEW', view.uuid, { settings: { ...view.settings, zoom: 2 } });
    await tab.dispatch('ADD_FILES_TO_LIST_ENTRY', fern.uuid, { files: [own], elementUuid: Files.uuid });
    for (const field of [Labels, Many]) await byBen('PUT', `elements/${field.uuid}`, renameOption(field, 1, 'Ben'));
    await ask(ada, 'PUT', `${list.path}/views/${view.uuid}`, { settings: { ...view.settings, color: 'blue' } });
    await byBen('PUT', `entries/${fern.uuid}`, { [`${Files.uuid}_files`]: [others.id] });
    await tab.setOnline(true);
    await tab.whenSent();

    const { elementsPerList, viewsPerList, entriesPerList } = tab.data();
    for (const { uuid } of [Labels, Many]) {
      const options = elementsPerList[list.id][uuid].elementData.predefinedCategories;
      expect(options?.slice(0, 2)).toMatchObject([{ name: 'Ada' }, { name: 'Ben' }]);
    }
    expect(viewsPerList[list.id][view.uuid].settings).toEqual({ zoom: 2, color: 'blue' });
    expect(entriesPerList[list.id][fern.uuid]).toMatchObject({ [`${Files.uuid}_files`]: [own.id, others.id] });
  },
};

test.each(Object.keys(stories))('%s', async (name) => stories[name](await setUp()));

test('subentries that are added offline stay below their parent when another user has moved it', async () => {
  const list = await makeList(ada, [{ name: 'Parts', elementcategory: 18 }], { workspaceId });
  const tree = list.byName.Parts.uuid;
  const [house, roof, tile] = [await list.add('House'), await list.add('Roof'), await list.add('Tile')];
  const below = (parent: { uuid: string }) => ({ beforeAnchorAllId: parent.uuid, elementAllId: tree, targetDepth: 1, connected: true });
  const tab = await openTab(list);
  await tab.setOnline(false);
  await tab.dispatch('UPDATE_PATH_OF_LIST_ENTRY', tile.uuid, below(roof));
  await ask(ben, 'PUT', `${list.path}/entries/${roof.uuid}/path`, below(house));
  await tab.setOnline(true);
  await tab.whenSent();
  expect((await list.byTitle()).Tile[`${tree}_parents`]).toEqual([house.uuid, roof.uuid]);
});

test('the next synchronization corrects a path that was computed without the latest changes of other users', async () => {
  const list = await makeList(ada, [{ name: 'Parts', elementcategory: 18 }], { workspaceId });
  const path = `${list.byName.Parts.uuid}_path`;
  const [one, two] = [await list.add('One'), await list.add('Two')];
  const tab = await openTab(list);
  await tab.rename(one, 'First');
  await tab.whenSent();
  const getTwo = (): any => tab.data().entriesPerList[list.id][two.uuid];
  const saved = getTwo()[path];
  await tab.sdk.components.inMemoryDb.update('LIST_ENTRY', { listId: list.id, uuid: two.uuid }, { ...getTwo(), [path]: '000007' });
  await tab.synchronize();
  expect(getTwo()[path]).toBe(saved);
});

test('undoing adjusted dates restores all dates except one that another user has changed since', async () => {
  const fields = [
    { name: 'Due', elementcategory: 4 },
    { name: 'After', elementcategory: 19 },
  ];
  const list = await makeList(ada, fields, { workspaceId });
  const [date, references] = [`${list.byName.Due.uuid}_date`, `${list.byName.After.uuid}_references`];
  const plan = await list.add('Plan', { [date]: '2026-03-05' });
  const after = { [date]: '2026-03-01', [references]: [plan.uuid] };
  await list.add('Build', after);
  const paint = await list.add('Paint', after);
  await list.add('Sell', { ...after, [date]: '2026-04-01' });
  const tab = await openTab(list);
  const dates = async () => Object.fromEntries(Object.entries(await list.byTitle()).map(([title, entry]: any) => [title, entry[date]]));
  const payload = { dependencyElementAllId: list.byName.After.uuid, dateElementAllId: list.byName.Due.uuid, strategy: 'moveLater' };
  const adjust = await tab.dispatch('ADJUST_DATES_FOR_DEPENDENCIES', null, payload, {
    identifiers: { listId: list.id },
    waitForServerResponse: true,
  });
  expect(await dates()).toMatchObject({ Plan: '2026-03-05', Build: '2026-03-06', Paint: '2026-03-06', Sell: '2026-04-01' });

  await ask(ben, 'PUT', `${list.path}/entries/${paint.uuid}`, { [date]: '2026-03-20' });
  await tab.synchronize();
  await tab.revert(adjust);
  await tab.whenSent();
  expect(await dates()).toMatchObject({ Plan: '2026-03-05', Build: '2026-03-01', Paint: '2026-03-20', Sell: '2026-04-01' });
});

describe('tasks that are finished or reopened with others', () => {
  async function setUpTasks() {
    const predefinedCategories = [
      { name: 'Open', resourceTags: [{ tag: 'todo' }] },
      { name: 'Review' },
      { name: 'Done', resourceTags: [{ tag: 'done' }] },
    ];
    const list = await makeList(
      ada,
      [
        { name: 'Parts', elementcategory: 18 },
        { name: 'Stage', elementcategory: 6, resourceTags: [{ tag: 'stage' }], elementData: { predefinedCategories } },
      ],
      { workspaceId },
    );
    await ask(ada, 'POST', 'users/me/resource-tags', { resourceTags: [{ resourceType: 'LIST', listId: list.id, tag: 'tasks' }] });
    const stages: { id: number; name: string }[] = list.byName.Stage.elementData.predefinedCategories;
    const valueOf = (name: string) => ({ [`${list.byName.Stage.uuid}_categories`]: [stages.find((stage) => stage.name === name)!.id] });
    const house = await list.add('House', valueOf('Open'));
    async function addBelow(title: string) {
      const entry = { uuid: uuid(), [list.title]: title, ...valueOf('Open') };
      await ask(ben, 'POST', `${list.path}/entries/${house.uuid}/elements/${list.byName.Parts.uuid}/subentries`, entry);
      return entry;
    }
    const [roof] = [await addBelow('Roof'), await addBelow('Wall')];
    const tab = await openTab(list);
    const read = (entries: any[]) =>
      Object.fromEntries(
        entries.map((entry) => [
          entry.displayString,
          stages.find(({ id }) => id === entry[`${list.byName.Stage.uuid}_categories`][0])?.name,
        ]),
      );
    return {
      tab,
      house,
      roof,
      addBelow,
      choose: async (entry: { uuid: string }, name: string) => {
        const change = await tab.dispatch('UPDATE_LIST_ENTRY', entry.uuid, valueOf(name));
        await tab.whenSent();
        return change;
      },
      async chooseAsBen(entry: { uuid: string }, name: string) {
        await ask(ben, 'PUT', `${list.path}/entries/${entry.uuid}`, valueOf(name));
        await tab.synchronize();
      },
      async revert(change: string) {
        const reverted = await tab.revert(change);
        await tab.whenSent();
        return reverted;
      },
      async states() {
        const saved = read(Object.values(await list.byTitle()));
        expect(read(Object.values(tab.data().entriesPerList[list.id]))).toEqual(saved);
        return saved;
      },
    };
  }

  test('an undo reopens the subtasks that nobody has changed since, whatever happened to the task', async () => {
    const { tab, house, roof, addBelow, choose, chooseAsBen, revert, states } = await setUpTasks();
    const finished = await choose(house, 'Done');
    expect(await states()).toEqual({ House: 'Done', Roof: 'Done', Wall: 'Done' });
    await chooseAsBen(roof, 'Review');
    await chooseAsBen(house, 'Review');
    await addBelow('Door');
    await tab.synchronize();
    const undone = await revert(finished);
    expect(await states()).toEqual({ House: 'Review', Roof: 'Review', Wall: 'Open', Door: 'Open' });
    await revert(undone);
    expect(await states()).toEqual({ House: 'Review', Roof: 'Review', Wall: 'Done', Door: 'Open' });
  });

  test('an undo finishes the parent again with a subtask, but not what was added below it since', async () => {
    const { tab, house, roof, addBelow, choose, revert, states } = await setUpTasks();
    await choose(house, 'Done');
    const reopened = await choose(roof, 'Open');
    expect(await states()).toEqual({ House: 'Open', Roof: 'Open', Wall: 'Done' });
    await addBelow('Door');
    await tab.synchronize();
    const undone = await revert(reopened);
    expect(await states()).toEqual({ House: 'Done', Roof: 'Done', Wall: 'Done', Door: 'Open' });
    const redone = await revert(undone);
    expect(await states()).toEqual({ House: 'Open', Roof: 'Open', Wall: 'Done', Door: 'Open' });
    await revert(redone);
    expect(await states()).toEqual({ House: 'Done', Roof: 'Done', Wall: 'Done', Door: 'Open' });
  });
});

test('loads changes that were made between the first synchronization and the first socket connection', async () => {
  const refuseSockets = (refuse: boolean) => request(service.url, 'PUT', '/test/sockets', { refuse });
  await refuseSockets(true);
  const { tab, list, fern, byBen } = await setUp({ hasSocket: true });
  await byBen('PUT', `entries/${fern.uuid}`, { [list.title]: 'Ben' });
  await refuseSockets(false);
  tab.sdk.components.SocketService.reconnect();
  await until(() => expect(tab.titleOf(fern)).toBe('Ben'));
});

test('loads changes that were missed during a short loss of the socket, without notifying the pages of the loss', async () => {
  const { tab, list, fern, byBen } = await setUp({ hasSocket: true });
  const { SocketService } = tab.sdk.components;
  await until(() => expect(SocketService.isOnline()).toBe(true));
  SocketService.close();
  await byBen('PUT', `entries/${fern.uuid}`, { [list.title]: 'Ben' });
  SocketService.reconnect();
  await until(() => expect(tab.titleOf(fern)).toBe('Ben'));
  expect(tab.sdk.events.filter(({ name }) => name.startsWith('reconnect'))).toEqual([]);
});
