import { afterAll, afterEach, beforeAll, expect, test, vi } from 'vitest';
import { ask, makeList, startWith, type TestList, uuid } from '../../../service/testing';
import type { TestService, TestUser } from '../../../tests/fixtures/service';
import { startSdk, type TestSdk } from '../testing';

/** Ada undoes what the server has, and cannot reach it or has not heard yet what others have changed. */

let service: TestService;
let ada: TestUser;
let list: TestList;
let count: string;
let notes: string;
const running: TestSdk[] = [];

beforeAll(async () => {
  for (const method of ['info', 'debug', 'warn', 'error'] as const) vi.spyOn(console, method).mockImplementation(() => {});
  [service, ada] = await startWith('Ada');
  list = await makeList(ada, [
    { name: 'Count', elementcategory: 2 },
    { name: 'Notes', elementcategory: 1 },
    { name: 'Tree', elementcategory: 18 },
  ]);
  count = `${list.byName.Count.uuid}_number`;
  notes = `${list.byName.Notes.uuid}_text`;
});
afterEach(() => {
  for (const sdk of running.splice(0)) sdk.close();
});
afterAll(async () => {
  await service.close();
  vi.restoreAllMocks();
});

const until = <Result>(check: () => Result) => vi.waitFor(check, { timeout: 20_000, interval: 10 });

type Respond = (send: () => Promise<Response>, method?: string) => Promise<Response>;
const online: Respond = (send) => send();
const offline: Respond = () => Promise.reject(new TypeError('Failed to fetch'));
const silent: Respond = () => new Promise(() => {});
const refusing: Respond = async () => Response.json({ error: { code: 'S1', message: 'Broken', statusCode: 500 } }, { status: 500 });

/** A screen with one entry, whose count has gone from 1 to 2 to 3. */
async function openScreen({ isKept = false } = {}) {
  const entry = await list.add('Ash', { [count]: 1 });
  const identifiers = { listId: list.id, uuid: entry.uuid };
  const line = { respond: online };
  const sdk = startSdk({ url: service.url, fetch: (...request) => line.respond(() => fetch(...request), request[1]?.method) });
  running.push(sdk);
  const { optimisticState, connectionChecker, inMemoryDb, synchronization } = sdk.components;
  await sdk.command('loginViaToken', { token: ada.token });
  await sdk.load('LIST_ELEMENTS', { listId: list.id });
  if (isKept) await synchronization.createListSynchronization({ listId: list.id });
  else await sdk.load('LIST_ENTRIES', { listId: list.id });
  const shown = (): any => optimisticState.getData().entriesPerList[list.id]?.[entry.uuid];
  await until(() => expect([Boolean(shown()), inMemoryDb.isListAvailableOffline({ listId: list.id })]).toEqual([true, isKept]));

  const whenSent = () => until(() => expect(optimisticState.isQueueEmpty()).toBe(true));
  async function change(payload: object) {
    const change = uuid();
    await sdk.dispatch({ action: 'UPDATE_LIST_ENTRY', identifiers, payload, uuid: change });
    await whenSent();
    return change;
  }
  return {
    sdk,
    line,
    shown,
    change,
    changes: [await change({ [count]: 2 }), await change({ [count]: 3, [list.title]: 'Old ash' })],
    revert: async (change: string): Promise<string> => (await sdk.command('revertAction', { uuid: change })).addToTargetStack[0],
    untilNoticed() {
      connectionChecker.checkConnection();
      return until(() => expect(connectionChecker.isOnline()).toBe(false));
    },
    saved: () => ask(ada, 'GET', `${list.path}/entries/${entry.uuid}`),
    changeElsewhere: (values: object) => ask(ada, 'PUT', `${list.path}/entries/${entry.uuid}`, values),
    async reconnect(respond = online) {
      line.respond = respond;
      connectionChecker.checkConnection();
      await whenSent();
    },
    isWarned: () => sdk.events.some(({ error }) => error?.type === 'NEWER_VALUES_WERE_KEPT'),
  };
}

test('undo and redo right after the connection was lost are shown immediately and sent later', async () => {
  const { line, changes, revert, shown, saved, untilNoticed, reconnect, isWarned } = await openScreen();
  line.respond = offline;
  const undone = await revert(changes[1]);
  expect(shown()).toMatchObject({ [count]: 2, displayString: 'Ash' });
  await untilNoticed();
  await until(() => revert(undone));
  expect(shown()).toMatchObject({ [count]: 3, displayString: 'Old ash' });
  await revert(undone);
  const first = await revert(changes[0]);
  expect(shown()).toMatchObject({ [count]: 1, displayString: 'Ash' });
  await reconnect();
  expect(await saved()).toMatchObject({ [count]: 1, displayString: 'Ash' });

  line.respond = offline;
  await revert(first);
  await until(() => revert(undone));
  expect(shown()).toMatchObject({ [count]: 3, displayString: 'Old ash' });
  await reconnect();
  expect(await saved()).toMatchObject({ [count]: 3, displayString: 'Old ash' });
  expect(isWarned()).toBe(false);
});

test('an undo waits for the response to the change that it reverts', async () => {
  const { sdk, line, shown, revert, saved } = await openScreen();
  let answer = () => {};
  line.respond = async (send) => {
    const response = await send();
    await new Promise<void>((resolve) => {
      answer = resolve;
    });
    return response;
  };
  const change = uuid();
  const { uuid: entryUuid } = shown();
  await sdk.dispatch({
    action: 'UPDATE_LIST_ENTRY',
    identifiers: { listId: list.id, uuid: entryUuid },
    payload: { [count]: 4 },
    uuid: change,
  });
  await until(async () => expect((await saved())[count]).toBe(4));
  const undoing = revert(change);
  expect(shown()[count]).toBe(4);
  line.respond = online;
  answer();
  await undoing;
  expect(shown()[count]).toBe(3);
  await until(async () => expect((await saved())[count]).toBe(3));
});

test('an undo does not wait for a server that does not respond', async () => {
  const { line, changes, revert, shown } = await openScreen();
  line.respond = silent;
  await revert(changes[1]);
  expect(shown()).toMatchObject({ [count]: 2 });
});

test.each([false, true])('an undo made offline keeps later changes of other users (offline copy: %s)', async (isKept) => {
  const { line, changes, revert, shown, saved, changeElsewhere, untilNoticed, reconnect, isWarned } = await openScreen({ isKept });
  line.respond = offline;
  await untilNoticed();
  const undone = await revert(changes[1]);
  await revert(changes[0]);
  await changeElsewhere({ [count]: 7 });
  await reconnect();
  expect(await saved()).toMatchObject({ [count]: 7, displayString: 'Ash' });
  expect(shown()).toMatchObject({ [count]: 7, displayString: 'Ash' });
  expect(isWarned()).toBe(true);
  await revert(undone);
  await reconnect();
  expect(await saved()).toMatchObject({ [count]: 7, displayString: 'Old ash' });
});

test('an undo that is sent later keeps what another user sets while it is compared with the server, also again', async () => {
  const { line, changes, revert, saved, changeElsewhere, untilNoticed, reconnect, isWarned } = await openScreen();
  line.respond = offline;
  await untilNoticed();
  await revert(changes[1]);
  // The first change concerns another field, so the whole undo is sent again.
  const overtaking: object[] = [{ [notes]: 'Dry' }, { [count]: 7 }];
  const overtake: Respond = async (send, method) => {
    if (method?.toLowerCase() === 'put' && overtaking.length) await changeElsewhere(overtaking.shift()!);
    return send();
  };
  await reconnect(overtake);
  expect([overtaking, await saved(), isWarned()]).toMatchObject([[], { [count]: 7, displayString: 'Ash' }, true]);
});

test('an undo made before the SDK detects the lost connection keeps later changes of other users', async () => {
  const { line, changes, revert, saved, changeElsewhere, untilNoticed, reconnect, isWarned } = await openScreen({ isKept: true });
  line.respond = offline;
  await until(() => revert(changes[1]));
  await untilNoticed();
  await changeElsewhere({ [count]: 7 });
  await reconnect();
  expect(await saved()).toMatchObject({ [count]: 7, displayString: 'Ash' });
  expect(isWarned()).toBe(true);
});

test('an undo whose response was lost is not compared with itself', async () => {
  const { line, changes, revert, saved, reconnect, isWarned } = await openScreen({ isKept: true });
  line.respond = async (send) => {
    await send();
    return offline(send);
  };
  await until(() => revert(changes[1]));
  await until(async () => expect(await saved()).toMatchObject({ [count]: 2 }));
  await reconnect();
  expect([await saved(), isWarned()]).toMatchObject([{ [count]: 2, displayString: 'Ash' }, false]);
});

test.each(['while offline', 'after the request was repeated'])(
  'an undo of a change whose response was lost, %s, keeps later changes of other users',
  async (when) => {
    const { sdk, line, shown, revert, saved, changeElsewhere, untilNoticed, reconnect, isWarned } = await openScreen({ isKept: true });
    const change = uuid();
    line.respond = async (send) => {
      line.respond = offline;
      await send();
      return offline(send);
    };
    const identifiers = { listId: list.id, uuid: shown().uuid };
    await sdk.dispatch({ action: 'UPDATE_LIST_ENTRY', identifiers, payload: { [count]: 4, [list.title]: 'Mine' }, uuid: change });
    await until(async () => expect(await saved()).toMatchObject({ [count]: 4 }));
    await untilNoticed();
    await changeElsewhere({ [count]: 7 });
    if (when === 'while offline') await until(() => revert(change));
    await reconnect();
    if (when !== 'while offline') await revert(change);
    await reconnect();
    const values = { [count]: 7, displayString: 'Old ash' };
    expect([await saved(), shown(), isWarned()]).toMatchObject([values, values, true]);
  },
);

test('an undo made before the response restores the text of another user who has changed the same line', async () => {
  const { sdk, line, shown, revert, saved, changeElsewhere, untilNoticed, reconnect } = await openScreen({ isKept: true });
  const [change, identifiers] = [uuid(), { listId: list.id, uuid: shown().uuid }];
  const former = shown()[list.title];
  line.respond = offline;
  await changeElsewhere({ [list.title]: 'Theirs' });
  line.respond = async (send) => {
    line.respond = offline;
    await send();
    return offline(send);
  };
  const formerValues = { [list.title]: former };
  await sdk.dispatch({ action: 'UPDATE_LIST_ENTRY', identifiers, payload: { [list.title]: 'Mine' }, formerValues, uuid: change });
  await until(async () => expect(await saved()).toMatchObject({ [list.title]: 'Theirs\nMine' }));
  await untilNoticed();
  await until(() => revert(change));
  await reconnect();
  expect(await saved()).toMatchObject({ [list.title]: 'Theirs' });
});

test('an undo of changes that were made together keeps newer values when it is sent later', async () => {
  const other = await list.add('Oak', { [count]: 1 });
  const { sdk, line, shown, saved, revert, changeElsewhere, untilNoticed, reconnect, isWarned } = await openScreen();
  const together = [uuid(), uuid()];
  const { transactionId } = await sdk.command('beginTransaction');
  for (const [index, entry] of [shown(), other].entries()) {
    const identifiers = { listId: list.id, uuid: entry.uuid };
    const payload = { [count]: 5, [list.title]: 'Both' };
    await sdk.dispatch({ action: 'UPDATE_LIST_ENTRY', identifiers, payload, uuid: together[index], transactionId });
  }
  await sdk.command('commitTransaction', { transactionId });
  await reconnect();

  const savedOther = () => ask(ada, 'GET', `${list.path}/entries/${other.uuid}`);
  line.respond = offline;
  await untilNoticed();
  const undone = await revert(together[0]);
  expect(shown()).toMatchObject({ [count]: 3, displayString: 'Old ash' });
  await changeElsewhere({ [count]: 7, [list.title]: 'Newest' });
  await reconnect();
  expect(await savedOther()).toMatchObject({ [count]: 1, displayString: 'Oak' });
  expect(await saved()).toMatchObject({ [count]: 7, displayString: 'Newest' });
  expect(shown()).toMatchObject({ [count]: 7, displayString: 'Newest' });
  expect(isWarned()).toBe(true);

  await revert(undone);
  await reconnect();
  expect(await savedOther()).toMatchObject({ [count]: 5, displayString: 'Both' });
  expect(await saved()).toMatchObject({ [count]: 7, displayString: 'Newest' });
});

test.each([false, true])('an undo keeps a newer value that has not been pushed yet (in a transaction: %s)', async (isInTransaction) => {
  const { sdk, shown, changes, revert, saved, changeElsewhere, reconnect, isWarned } = await openScreen({ isKept: true });
  let change = changes[1];
  if (isInTransaction) {
    change = uuid();
    const { transactionId } = await sdk.command('beginTransaction');
    for (const [index, payload] of [{ [count]: 4 }, { [list.title]: 'Ash tree' }].entries()) {
      const identifiers = { listId: list.id, uuid: shown().uuid };
      await sdk.dispatch({ action: 'UPDATE_LIST_ENTRY', identifiers, payload, uuid: index ? uuid() : change, transactionId });
    }
    await sdk.command('commitTransaction', { transactionId });
    await reconnect();
  }
  await changeElsewhere({ [count]: 7 });
  await revert(change);
  await reconnect();
  const values = { [count]: 7, displayString: isInTransaction ? 'Old ash' : 'Ash' };
  expect([await saved(), shown(), isWarned()]).toMatchObject([values, values, true]);
});

test.each(['without a connection', 'before the new name is pushed'])(
  'an undo %s keeps the newer name of a list, a workspace or a view',
  async (when) => {
    const { sdk, line, untilNoticed, reconnect, isWarned } = await openScreen();
    const { resourceHandlers, optimisticState, inMemoryDb } = sdk.components;
    const { id, workspaceId } = list;
    await inMemoryDb.update('WORKSPACES_WITH_LISTS', {}, await ask(ada, 'GET', 'users/me/workspacesWithLists'));
    const [view] = await sdk.load('VIEWS', { listId: id });
    const places = [
      { kind: 'LIST', action: 'UPDATE_LIST', identifiers: { id }, path: list.path },
      { kind: 'WORKSPACE', action: 'UPDATE_WORKSPACE', identifiers: { id: workspaceId }, path: `workspaces/${workspaceId}` },
      { kind: 'VIEW', action: 'UPDATE_LIST_VIEW', identifiers: { listId: id, uuid: view.uuid }, path: `${list.path}/views/${view.uuid}` },
    ];
    const changes = places.map(() => uuid());
    for (const [index, { action, identifiers }] of places.entries()) {
      await sdk.dispatch({ action, identifiers, payload: { name: 'Mine', description: 'Mine' }, uuid: changes[index] });
    }
    await reconnect();
    const rename = () => Promise.all(places.map(({ path }) => ask(ada, 'PUT', path, { name: 'Newer' })));
    if (when === 'without a connection') {
      line.respond = offline;
      await untilNoticed();
    } else await rename();
    for (const change of changes) await sdk.command('revertAction', { uuid: change });
    if (when === 'without a connection') await rename();
    await reconnect();
    for (const { kind, identifiers, path } of places) {
      expect(await ask(ada, 'PUT', path, {})).toMatchObject({ name: 'Newer' });
      const shown = resourceHandlers[kind].get(optimisticState.getData(), identifiers);
      expect(shown.name).toBe('Newer');
      expect(shown.description).not.toBe('Mine');
    }
    expect(isWarned()).toBe(true);
  },
);

test('an undo keeps settings of a view or list that other users have changed since, and reverts the others', async () => {
  const { sdk, reconnect, isWarned } = await openScreen();
  const { resourceHandlers, optimisticState, inMemoryDb } = sdk.components;
  const { id } = list;
  await inMemoryDb.update('WORKSPACES_WITH_LISTS', {}, await ask(ada, 'GET', 'users/me/workspacesWithLists'));
  const [view] = await sdk.load('VIEWS', { listId: id });
  for (const { kind, action, identifiers, path } of [
    { kind: 'LIST', action: 'UPDATE_LIST', identifiers: { id }, path: list.path },
    { kind: 'VIEW', action: 'UPDATE_LIST_VIEW', identifiers: { listId: id, uuid: view.uuid }, path: `${list.path}/views/${view.uuid}` },
  ] as const) {
    const former = (resourceHandlers as Record<string, any>)[kind].get(optimisticState.getData(), identifiers).settings;
    const change = async (settings: object) => {
      const changeUuid = uuid();
      const payload = { settings: kind === 'VIEW' ? { ...former, ...settings } : settings };
      await sdk.dispatch({ action, identifiers, payload, uuid: changeUuid });
      await reconnect();
      return changeUuid;
    };
    await change({ order: 'old', zoom: 1 });
    const changed = await change({ order: 'mine', zoom: 2 });
    const newer = await ask(ada, 'PUT', path, { settings: { ...former, order: 'newer', zoom: 2 } });
    await inMemoryDb.update(kind, identifiers, newer);
    await sdk.command('revertAction', { uuid: changed });
    await reconnect();
    expect((await ask(ada, 'PUT', path, {})).settings).toMatchObject({ order: 'newer', zoom: 1 });
  }
  expect(isWarned()).toBe(true);
});

test.each(['LIST', 'WORKSPACE', 'USER'] as const)(
  'an undo without a connection restores a deleted view, and a redo deletes it again (%s)',
  async (owner) => {
    const { sdk, line, revert, untilNoticed, reconnect } = await openScreen();
    const { workspaceId } = await ask(ada, 'GET', list.path);
    const [path, loader, identifiers] = {
      LIST: [`users/me/${list.path}/views`, 'VIEWS', { listId: list.id }],
      WORKSPACE: [`workspaces/${workspaceId}/views`, 'WORKSPACE_VIEWS', { workspaceId }],
      USER: ['users/me/views', 'USER_VIEWS', {}],
    }[owner] as [string, string, object];
    const { uuid: view } = await ask(ada, 'POST', path, { type: 13, name: 'Wiki', settings: { welcomePage: 'Hello' } });
    await sdk.load(loader, identifiers);
    const deletion = uuid();
    await sdk.dispatch({ action: `DEPRECATE_${owner}_VIEW`, identifiers: { ...identifiers, uuid: view }, uuid: deletion });
    await reconnect();
    const saved = async () => (await ask(ada, 'GET', path)).filter(({ uuid }: { uuid: string }) => uuid === view);
    expect(await saved()).toEqual([]);
    line.respond = offline;
    await untilNoticed();
    const undone = await revert(deletion);
    await reconnect();
    expect(await saved()).toMatchObject([{ name: 'Wiki', settings: { welcomePage: 'Hello' } }]);
    await revert(undone);
    await reconnect();
    expect(await saved()).toEqual([]);
  },
);

test('an undo that the server rejects is reported as an error', async () => {
  const { line, changes, revert, shown } = await openScreen();
  line.respond = refusing;
  await expect(revert(changes[1])).rejects.toMatchObject({ code: 'S1', message: 'Broken' });
  expect(shown()).toMatchObject({ [count]: 3 });
  line.respond = online;
  await revert(changes[1]);
  expect(shown()).toMatchObject({ [count]: 2 });
});

test('an undo that removes very many entries lasts until the server has done it, unless there is no connection', async () => {
  const { sdk, line, untilNoticed, reconnect } = await openScreen({ isKept: true });
  const countEntries = async () => (await ask(ada, 'POST', `${list.path}/entries/filter/total`, { filter: null })).total;
  const before = await countEntries();
  async function addMany() {
    const [added, entries] = [uuid(), Array.from({ length: 1001 }, () => ({ uuid: uuid(), [list.title]: 'Row' }))];
    const action = { action: 'CREATE_LIST_ENTRIES_BULK', identifiers: { listId: list.id }, payload: { entries }, uuid: added } as const;
    await sdk.dispatch(action);
    await until(() => expect(sdk.components.optimisticState.isQueueEmpty()).toBe(true));
    return added;
  }
  const [first, second] = [await addMany(), await addMany()];
  const { hasWaited } = await sdk.command('revertAction', { uuid: second });
  expect([hasWaited, await countEntries()]).toEqual([true, before + 1001]);

  line.respond = offline;
  await untilNoticed();
  await sdk.command('revertAction', { uuid: first });
  expect(await countEntries()).toBe(before + 1001);
  await reconnect();
  expect(await countEntries()).toBe(before);
});

test('an archived subentry returns below its parent after every undo, and no redo warns of a lost place', async () => {
  const { sdk, shown, revert, reconnect } = await openScreen({ isKept: true });
  const { uuid: tree } = list.byName.Tree;
  const [parent, subentry, action] = [shown().uuid, uuid(), uuid()];
  const identifiers = { listId: list.id, uuid: parent };
  const payload = { listElementUuid: tree, subentry: { uuid: subentry, listId: list.id, [list.title]: 'Bud' } };
  await sdk.dispatch({ action: 'CREATE_SUBENTRY', identifiers, payload, uuid: action });
  let change: string = action;
  for (const below of [[], [subentry], [], [subentry], []]) {
    await reconnect();
    change = await revert(change);
    await reconnect();
    expect(shown()[`${tree}_references`] ?? []).toEqual(below);
  }
  expect(sdk.events.flatMap(({ error }) => error ?? [])).toEqual([]);
});
