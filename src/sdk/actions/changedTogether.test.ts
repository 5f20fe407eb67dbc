import { sortBy } from 'lodash-es';
import { afterAll, afterEach, beforeAll, expect, test, vi } from 'vitest';
import { ask, makeList, startWith, type TestList, uuid } from '../../../service/testing';
import type { TestService, TestUser } from '../../../tests/fixtures/service';
import { makeStore, startSdk, type TestSdk } from '../testing';

let service: TestService;
let ada: TestUser;
let list: TestList;
let labels: string;
let priority: string;
let files: string;
let count: string;
const running: TestSdk[] = [];

const predefinedCategories = ['A', 'B', 'C', 'D'].map((name) => ({ name }));
const optionsOf = (field: string): number[] => list.byName[field].elementData.predefinedCategories.map(({ id }: any) => id);

beforeAll(async () => {
  for (const method of ['info', 'debug', 'warn', 'error'] as const) vi.spyOn(console, method).mockImplementation(() => {});
  [service, ada] = await startWith('Ada');
  list = await makeList(ada, [
    { name: 'Labels', elementcategory: 6, elementData: { predefinedCategories } },
    { name: 'Priority', elementcategory: 6, elementData: { predefinedCategories, multiple: false } },
    { name: 'Files', elementcategory: 15 },
    { name: 'Count', elementcategory: 2 },
  ]);
  const { Labels, Priority, Files, Count } = list.byName;
  [labels, priority, files, count] = [
    `${Labels.uuid}_categories`,
    `${Priority.uuid}_categories`,
    `${Files.uuid}_files`,
    `${Count.uuid}_number`,
  ];
});
afterEach(() => {
  for (const sdk of running.splice(0)) sdk.close();
});
afterAll(async () => {
  await service.close();
  vi.restoreAllMocks();
});

/** Starts a client as in a new tab. All its data comes from the store. */
function open(store: IDBFactory, { isOffline = false } = {}) {
  const sdk = startSdk({ url: service.url, store, globals: { pretendToBeOffline: isOffline } });
  running.push(sdk);
  return sdk;
}

/** Creates the store of a device on which the list and these entries are available offline. */
async function makeDevice(...entries: { uuid: string }[]) {
  const [store, listId] = [makeStore(), list.id];
  const sdk = open(store);
  await sdk.command('loginViaToken', { token: ada.token });
  const { inMemoryDb } = sdk.components;
  const persisted = { forcePersist: true };
  await inMemoryDb.update('ELEMENTCATEGORIES', {}, await ask(ada, 'GET', 'elementcategories'));
  await inMemoryDb.update('WORKSPACES_WITH_LISTS', {}, await ask(ada, 'GET', 'users/me/workspacesWithLists'));
  await inMemoryDb.update('LIST_SYNCHRONIZATION', { listId }, { listId, wasSynchronizedAtLeastOnce: true }, persisted);
  await inMemoryDb.update('LIST_ELEMENTS', { listId }, await ask(ada, 'GET', `${list.path}/elements`), persisted);
  for (const entry of entries) await inMemoryDb.update('LIST_ENTRY', { listId, uuid: entry.uuid }, await read(entry), persisted);
  sdk.close();
  return store;
}

const read = ({ uuid }: { uuid: string }) => ask(ada, 'GET', `${list.path}/entries/${uuid}`);
const whenSent = (sdk: TestSdk) => vi.waitFor(() => expect(sdk.components.optimisticState.isQueueEmpty()).toBe(true), { timeout: 20_000 });

const checklist = (items: string[], checked: string[] = []) => ({
  uuid: '11111111-1111-4111-8111-111111111111',
  name: 'Steps',
  items: items.map((text) => ({ text, checked: checked.includes(text) })),
  shouldCheckedItemsBeHidden: false,
});

test('changes made offline do not revert changes that other users have made in the meantime', async () => {
  const [a, b, c, d] = optionsOf('Labels');
  const [low, middle, high] = optionsOf('Priority');
  const entry = await list.add('Fern', { [labels]: [a, d], [priority]: [low], [count]: 1 });
  const path = `${list.path}/entries/${entry.uuid}`;
  await ask(ada, 'PUT', `${path}/checklists`, { checklists: [checklist(['Dig', 'Plant'])] });
  const identifiers = { listId: list.id, uuid: entry.uuid };
  const store = await makeDevice(entry);

  const offline = open(store, { isOffline: true });
  const update = (payload: object, more = {}) => offline.dispatch({ action: 'UPDATE_LIST_ENTRY', identifiers, payload, ...more });
  await update({ [list.title]: 'Tree fern' });
  await update({ [labels]: [a, b, d] });
  const { transactionId } = await offline.command('beginTransaction');
  await update({ [labels]: [b, d] }, { transactionId });
  await offline.command('commitTransaction', { transactionId });
  await update({ [priority]: [middle] });
  await offline.dispatch({
    action: 'UPDATE_CHECKLISTS_OF_LIST_ENTRY',
    identifiers,
    payload: [checklist(['Dig', 'Plant', 'Water'], ['Dig'])],
  });
  offline.close();

  await ask(ada, 'PUT', path, { [count]: 2, [labels]: [a, c], [priority]: [high] });
  await ask(ada, 'PUT', `${path}/checklists`, { checklists: [checklist(['Dig deep', 'Plant', 'Feed'], ['Plant'])] });

  const online = open(store);
  await online.components.optimisticState.initialLoad;
  await whenSent(online);
  const stored = await read(entry);
  expect(stored).toMatchObject({ displayString: 'Tree fern', [count]: 2, [labels]: [b, c], [priority]: [middle] });
  expect(stored.checklists).toEqual([checklist(['Dig deep', 'Plant', 'Water', 'Feed'], ['Dig deep', 'Plant'])]);
  expect(online.components.optimisticState.getData().entriesPerList[list.id][entry.uuid]).toMatchObject({ [labels]: [b, c] });
});

test('simultaneous changes of an entry are all kept', async () => {
  const entry = await list.add('Moss');
  const identifiers = { listId: list.id, uuid: entry.uuid };
  const [a, b] = optionsOf('Labels');
  const elementUuid = list.byName.Files.uuid;
  const fileUrl = 'https://example.com/plan';
  const links = await ask(ada, 'POST', `${list.path}/elements/${elementUuid}/fileLinks`, {
    files: ['One', 'Two', 'Three'].map((fileName) => ({ fileUrl, fileName, provider: 'dropbox' })),
  });

  const stores = await Promise.all([makeDevice(entry), makeDevice(entry), makeDevice(entry)]);
  const changes = [{ [list.title]: 'Peat moss' }, { [count]: 7, [labels]: [a] }, { [labels]: [b] }];
  const devices = stores.map((store) => open(store));
  await Promise.all(devices.map((sdk) => sdk.components.optimisticState.initialLoad));
  await Promise.all(
    devices.flatMap((sdk, index) => [
      sdk.dispatch({ action: 'ADD_FILES_TO_LIST_ENTRY', identifiers, payload: { elementUuid, files: [links[index]] } }),
      sdk.dispatch({ action: 'UPDATE_LIST_ENTRY', identifiers, payload: changes[index] }),
    ]),
  );
  await Promise.all(devices.map(whenSent));
  const stored = await read(entry);
  expect(stored).toMatchObject({ displayString: 'Peat moss', [count]: 7 });
  expect([sortBy(stored[files]), sortBy(stored[labels])]).toEqual([links.map(({ id }: any) => id), [a, b]]);
});

test('an undo reverts a single change, but not later changes of other users', async () => {
  const [a, b, c] = optionsOf('Labels');
  const entry = await list.add('Ivy', { [labels]: [a] });
  const identifiers = { listId: list.id, uuid: entry.uuid };
  const sdk = open(await makeDevice(entry));
  await sdk.components.optimisticState.initialLoad;
  const change = { action: 'UPDATE_LIST_ENTRY', identifiers, payload: { [labels]: [a, b] }, uuid: uuid() };
  await sdk.dispatch(change);
  await whenSent(sdk);
  const path = `${list.path}/entries/${entry.uuid}`;
  const response = await ask(ada, 'PUT', path, { [labels]: [a, b, c] });
  // simulate the push
  await sdk.components.inMemoryDb.update('LIST_ENTRY', identifiers, response);

  const { addToTargetStack } = await sdk.command('revertAction', { uuid: change.uuid });
  await whenSent(sdk);
  expect((await read(entry))[labels]).toEqual([a, c]);
  await sdk.command('revertAction', { uuid: addToTargetStack[0] });
  await whenSent(sdk);
  expect(sortBy((await read(entry))[labels])).toEqual([a, b, c]);
});

test('an undo keeps values that another user has set since, and reverts the others', async () => {
  const entry = await list.add('Yew', { [count]: 1 });
  const identifiers = { listId: list.id, uuid: entry.uuid };
  const sdk = open(await makeDevice(entry));
  await sdk.components.optimisticState.initialLoad;
  const changes = [{ [count]: 2 }, { [list.title]: 'Old yew' }].map((payload) => ({
    action: 'UPDATE_LIST_ENTRY',
    identifiers,
    payload,
    uuid: uuid(),
  }));
  for (const change of changes) {
    await sdk.dispatch(change);
    await whenSent(sdk);
  }
  // simulate the push
  await sdk.components.inMemoryDb.update(
    'LIST_ENTRY',
    identifiers,
    await ask(ada, 'PUT', `${list.path}/entries/${entry.uuid}`, { [count]: 7 }),
  );

  const { addToTargetStack } = await sdk.command('revertAction', { uuid: changes[1].uuid });
  await whenSent(sdk);
  await expect(sdk.command('revertAction', { uuid: changes[0].uuid })).rejects.toMatchObject({ message: 'UNDO_OVERTAKEN' });
  expect(await read(entry)).toMatchObject({ displayString: 'Yew', [count]: 7 });
  await sdk.command('revertAction', { uuid: addToTargetStack[0] });
  await whenSent(sdk);
  expect(await read(entry)).toMatchObject({ displayString: 'Old yew', [count]: 7 });
});

test.each([
  ['short', ''],
  ['long', `${'x'.repeat(70_000)}\n`],
])('a %s text keeps the lines of others, also if they have changed the same one, and after an undo', async (_length, start) => {
  const entry = await list.add(`${start}one\ntwo`);
  const identifiers = { listId: list.id, uuid: entry.uuid };
  const sdk = open(await makeDevice(entry));
  await sdk.components.optimisticState.initialLoad;
  const isWarned = () => sdk.events.some(({ error }) => error?.type === 'TEXTS_OF_BOTH_WERE_KEPT');
  const path = `${list.path}/entries/${entry.uuid}`;
  const writeAs = async (text: string, former: string) => {
    const change = { action: 'UPDATE_LIST_ENTRY', identifiers, payload: { [list.title]: start + text }, uuid: uuid() };
    await sdk.dispatch({ ...change, formerValues: { [list.title]: start + former } });
    await whenSent(sdk);
    return change;
  };
  const readText = async () => (await read(entry))[list.title].slice(start.length);

  await ask(ada, 'PUT', path, { [list.title]: `${start}ONE\ntwo` });
  const change = await writeAs('one\ntwo!', 'one\ntwo');
  expect([await readText(), isWarned()]).toEqual(['ONE\ntwo!', false]);
  await sdk.command('revertAction', { uuid: change.uuid });
  await whenSent(sdk);
  expect(await readText()).toBe('ONE\ntwo');

  const third = await writeAs('ONE\ntwo\nmine', 'ONE\ntwo');
  await ask(ada, 'PUT', path, { [list.title]: `${start}ONE\ntwo\nmine\ntheirs` });
  // the change has arrived before the undo, and is compared again before that is sent
  await sdk.components.inMemoryDb.update('LIST_ENTRY', identifiers, await read(entry));
  await sdk.command('revertAction', { uuid: third.uuid });
  await whenSent(sdk);
  expect(await readText()).toBe('ONE\ntwo\ntheirs');

  await ask(ada, 'PUT', path, { [list.title]: `${start}ONE\ntheirs` });
  const second = await writeAs('ONE\nmine', 'ONE\ntwo');
  expect([await readText(), isWarned()]).toEqual(['ONE\ntheirs\nmine', true]);
  await ask(ada, 'PUT', path, { [list.title]: `${start}ONE\ntheirs\nmine\nlater` });
  await sdk.components.inMemoryDb.update('LIST_ENTRY', identifiers, await read(entry));
  const { addToTargetStack } = await sdk.command('revertAction', { uuid: second.uuid });
  await whenSent(sdk);
  expect(await readText()).toBe('ONE\ntheirs\nlater');
  await sdk.command('revertAction', { uuid: addToTargetStack[0] });
  await whenSent(sdk);
  expect(await readText()).toBe('ONE\ntheirs\nmine\nlater');
});

test('the description of a list or workspace keeps the lines of others, also if they have changed the same one, and after an undo', async () => {
  const { id, workspaceId } = list;
  const sdk = open(await makeDevice());
  const { resourceHandlers, optimisticState, inMemoryDb } = sdk.components;
  const places = [
    { kind: 'LIST', identifiers: { id }, path: list.path },
    { kind: 'WORKSPACE', identifiers: { id: workspaceId }, path: `workspaces/${workspaceId}` },
  ];
  for (const { kind, identifiers, path } of places) {
    const receivePush = async () => inMemoryDb.update(kind, identifiers, await ask(ada, 'GET', path));
    const changeElsewhere = (description: string) => ask(ada, 'PUT', path, { description });
    const write = async (description: string, former: string) => {
      const change = { action: `UPDATE_${kind}`, identifiers, payload: { description }, uuid: uuid() };
      await sdk.dispatch({ ...change, formerValues: { description: former } });
      await whenSent(sdk);
      return change;
    };
    const revert = async ({ uuid }: { uuid: string }) => {
      await receivePush();
      await vi.waitFor(() => sdk.command('revertAction', { uuid }));
      await whenSent(sdk);
    };
    const read = async () => (await ask(ada, 'GET', path)).description;
    const findWarnings = () => sdk.events.flatMap(({ error }) => (error?.type === 'TEXTS_OF_BOTH_WERE_KEPT' ? [error.displayString] : []));
    const before = findWarnings();
    const { name } = await changeElsewhere('one\ntwo');
    await receivePush();

    await changeElsewhere('ONE\ntwo');
    const change = await write('one\ntwo!', 'one\ntwo');
    expect([await read(), findWarnings()]).toEqual(['ONE\ntwo!', before]);
    await revert(change);
    expect(await read()).toBe('ONE\ntwo');

    await changeElsewhere('ONE\ntheirs');
    const both = await write('ONE\nmine', 'ONE\ntwo');
    expect([await read(), findWarnings()]).toEqual(['ONE\ntheirs\nmine', [...before, name]]);
    expect(resourceHandlers[kind].get(optimisticState.getData(), identifiers)).toMatchObject({ description: 'ONE\ntheirs\nmine' });
    expect(resourceHandlers[kind].get(optimisticState.getData(), identifiers)).not.toHaveProperty('textsOfBoth');
    await changeElsewhere('ONE\ntheirs\nmine\nlater');
    await revert(both);
    expect(await read()).toBe('ONE\ntheirs\nlater');
  }
});

test('the start page of a wiki keeps the lines of others, also if they have changed the same one, and after an undo', async () => {
  const settings = (text: string) => ({ settings: { mainTextData: { text, textType: 'markdown' } } });
  const view = await ask(ada, 'POST', `users/me/${list.path}/views`, { uuid: uuid(), type: 13, name: 'Handbook', ...settings('one\ntwo') });
  const sdk = open(await makeDevice());
  const { optimisticState, inMemoryDb } = sdk.components;
  await optimisticState.initialLoad;
  const identifiers = { listId: list.id, uuid: view.uuid };
  const path = `${list.path}/views/${view.uuid}`;
  const receivePush = async (record: object) => inMemoryDb.update('VIEW', identifiers, record);
  await receivePush(view);
  const findWarnings = () => sdk.events.flatMap(({ error }) => (error?.type === 'TEXTS_OF_BOTH_WERE_KEPT' ? [error.displayString] : []));
  const read = async () => {
    const views = await ask(ada, 'GET', `users/me/${list.path}/views`);
    return views.find((other: { uuid: string }) => other.uuid === view.uuid).settings.mainTextData.text;
  };
  const write = async (text: string) => {
    const change = { action: 'UPDATE_LIST_VIEW', identifiers, payload: settings(text), uuid: uuid() };
    await sdk.dispatch(change);
    await whenSent(sdk);
    return change;
  };

  await ask(ada, 'PUT', path, settings('ONE\ntwo'));
  const change = await write('one\ntwo!');
  expect([await read(), findWarnings()]).toEqual(['ONE\ntwo!', []]);
  await sdk.command('revertAction', { uuid: change.uuid });
  await whenSent(sdk);
  expect(await read()).toBe('ONE\ntwo');

  await ask(ada, 'PUT', path, settings('ONE\ntheirs'));
  const both = await write('ONE\nmine');
  expect([await read(), findWarnings()]).toEqual(['ONE\ntheirs\nmine', ['Handbook']]);
  await receivePush(await ask(ada, 'PUT', path, settings('ONE\ntheirs\nmine\nlater')));
  await sdk.command('revertAction', { uuid: both.uuid });
  await whenSent(sdk);
  expect(await read()).toBe('ONE\ntheirs\nlater');
});

test('an undo of several changes made in one step keeps later changes of other users', async () => {
  const [low, middle, high] = optionsOf('Priority');
  const entries = [await list.add('Oak', { [count]: 1 }), await list.add('Elm', { [count]: 1, [priority]: [low] })];
  const [oak, elm] = entries;
  const sdk = open(await makeDevice(...entries));
  await sdk.components.optimisticState.initialLoad;
  const identify = ({ uuid }: { uuid: string }) => ({ listId: list.id, uuid });
  const update = (entry: { uuid: string }, payload: object) => ({
    action: 'UPDATE_LIST_ENTRY',
    identifiers: identify(entry),
    payload,
    uuid: uuid(),
  });
  const toColumn = (option: number) => ({
    action: 'REORDER_LIST_ENTRY',
    identifiers: identify(elm),
    payload: { elementIdX: list.byName.Priority.id, valuesX: [option], shouldBeLastInGroup: true },
    uuid: uuid(),
  });
  /** Changes an entry and simulates the push. */
  const changeElsewhere = async (entry: { uuid: string }, values: object) =>
    sdk.components.inMemoryDb.update('LIST_ENTRY', identify(entry), await ask(ada, 'PUT', `${list.path}/entries/${entry.uuid}`, values));
  const isWarned = () => sdk.events.some(({ error }) => error?.type === 'NEWER_VALUES_WERE_KEPT');

  const together = [update(oak, { [count]: 2, [list.title]: 'Old oak' }), update(elm, { [count]: 2 }), toColumn(middle)];
  const { transactionId } = await sdk.command('beginTransaction');
  for (const change of together) await sdk.dispatch({ ...change, transactionId });
  await sdk.command('commitTransaction', { transactionId });
  await whenSent(sdk);
  await changeElsewhere(oak, { [count]: 7 });

  const { removeFromSourceStack, addToTargetStack } = await sdk.command('revertAction', { uuid: together[0].uuid });
  await whenSent(sdk);
  expect(removeFromSourceStack).toHaveLength(3);
  expect([await read(oak), await read(elm)]).toMatchObject([
    { [count]: 7, displayString: 'Oak' },
    { [count]: 1, [priority]: [low] },
  ]);
  expect(isWarned()).toBe(true);

  await sdk.command('revertAction', { uuid: addToTargetStack[0] });
  await whenSent(sdk);
  expect([await read(oak), await read(elm)]).toMatchObject([
    { [count]: 7, displayString: 'Old oak' },
    { [count]: 2, [priority]: [middle] },
  ]);

  const move = toColumn(low);
  await sdk.dispatch(move);
  await whenSent(sdk);
  await changeElsewhere(elm, { [priority]: [high] });
  await expect(sdk.command('revertAction', { uuid: move.uuid })).rejects.toMatchObject({ message: 'UNDO_OVERTAKEN' });
  expect(await read(elm)).toMatchObject({ [priority]: [high] });
});

test('an undo in a list that is not available offline requests the current value from the server', async () => {
  const entry = await list.add('Ash', { [count]: 1 });
  const identifiers = { listId: list.id, uuid: entry.uuid };
  const sdk = open(makeStore());
  await sdk.command('loginViaToken', { token: ada.token });
  const { inMemoryDb } = sdk.components;
  await inMemoryDb.update('ELEMENTCATEGORIES', {}, await ask(ada, 'GET', 'elementcategories'));
  await inMemoryDb.update('LIST_ELEMENTS', { listId: list.id }, await ask(ada, 'GET', `${list.path}/elements`));
  await inMemoryDb.update('LIST_ENTRY', identifiers, await read(entry));
  const change = async (value: number) => {
    const action = { action: 'UPDATE_LIST_ENTRY', identifiers, payload: { [count]: value }, uuid: uuid() };
    await sdk.dispatch(action);
    await whenSent(sdk);
    return action;
  };
  const changes = [await change(2), await change(3), await change(4)];
  // undo the second change before the server has received the first
  for (const { uuid } of changes.slice(1).reverse()) await sdk.command('revertAction', { uuid });
  await whenSent(sdk);
  expect(await read(entry)).toMatchObject({ [count]: 2 });
  await ask(ada, 'PUT', `${list.path}/entries/${entry.uuid}`, { [count]: 7 });
  await expect(sdk.command('revertAction', { uuid: changes[0].uuid })).rejects.toMatchObject({ message: 'UNDO_OVERTAKEN' });
  expect(await read(entry)).toMatchObject({ [count]: 7 });
});

test('an undo of changes to a list, workspace or view keeps later changes of other users', async () => {
  const { id, workspaceId } = list;
  const sdk = open(await makeDevice());
  const { resourceHandlers, optimisticState, inMemoryDb } = sdk.components;
  const [view] = await ask(ada, 'GET', `users/me/${list.path}/views`);
  await inMemoryDb.update('VIEWS', { listId: id }, [view]);
  const places = [
    { kind: 'LIST', action: 'UPDATE_LIST', identifiers: { id }, path: list.path },
    { kind: 'WORKSPACE', action: 'UPDATE_WORKSPACE', identifiers: { id: workspaceId }, path: `workspaces/${workspaceId}` },
    { kind: 'VIEW', action: 'UPDATE_LIST_VIEW', identifiers: { listId: id, uuid: view.uuid }, path: `${list.path}/views/${view.uuid}` },
  ];
  for (const { kind, action, identifiers, path } of places) {
    const shown = () => resourceHandlers[kind].get(optimisticState.getData(), identifiers);
    const { description } = shown();
    const change = async (payload: object) => {
      const change = uuid();
      await sdk.dispatch({ action, identifiers, payload, uuid: change });
      await whenSent(sdk);
      return change;
    };
    // like the client, try again while the change is still being completed
    const revert = (uuid: string) => vi.waitFor(() => sdk.command('revertAction', { uuid }));
    const changes = [await change({ name: 'Mine' }), await change({ name: 'Mine too', description: 'Mine' })];
    // simulate the push
    await inMemoryDb.update(kind, identifiers, await ask(ada, 'PUT', path, { name: 'Newer' }));

    await revert(changes[1]);
    await whenSent(sdk);
    expect(shown()).toMatchObject({ name: 'Newer', description });
    await expect(sdk.command('revertAction', { uuid: changes[0] })).rejects.toMatchObject({ message: 'UNDO_OVERTAKEN' });

    const free = await change({ name: 'Mine' });
    await revert(free);
    await whenSent(sdk);
    expect(shown()).toMatchObject({ name: 'Newer' });
  }
});
