import { afterAll, beforeAll, expect, it } from 'vitest';
import { signUp, type TestService, type TestUser } from '../../tests/fixtures/service';
import { ask, codeOf, connect, linksTo, makeList, meet, publish, startWith, uuid } from '../testing';

let service: TestService;
let ada: TestUser;
let eve: TestUser;

beforeAll(async () => {
  [service, ada, eve] = await startWith('Ada', 'Eve');
});
afterAll(() => service.close());

it('creates a workspace and a list with the default fields and views', async () => {
  const workspace = await ask(ada, 'POST', 'workspaces', { name: 'Home' }, { 'tavrin-app-type': 'corvano' });
  expect(workspace).toMatchObject({ name: 'Home', lists: [], resourceTags: [{ appType: 'corvano', tag: 'folder', isOwner: true }] });
  const list = await ask(ada, 'POST', `workspaces/${workspace.id}/lists`, { name: 'Shopping', defaultViewModus: 0 });
  expect(list).toMatchObject({ visibility: 1, sortOrder: 1, resourceTags: [{ appType: 'fendra', tag: 'list', isOwner: true }] });

  const elements = await ask(ada, 'GET', `lists/${list.uuid}/elements`);
  expect(elements.map(({ elementcategory }: any) => elementcategory)).toEqual([1, 8, 9, 10, 11, 12, 13]);
  expect(elements[0]).toMatchObject({ isPrimary: true, sortOrder: 0 });
  expect(await ask(ada, 'GET', `users/me/lists/${list.id}/views`)).toMatchObject([{ type: 0, isPublic: true }]);
  expect(await ask(ada, 'GET', `lists/${list.id}/accesses`)).toMatchObject({
    accesses: [{ roleId: 'listOwner' }],
    users: [{ id: ada.id }],
  });
  expect(await ask(ada, 'GET', 'users/me/workspacesWithLists')).toMatchObject([{ id: workspace.id, lists: [{ id: list.id }] }]);
  expect(await ask(eve, 'GET', 'users/me/workspacesWithLists')).toEqual([]);
});

it('names new fields, options and views in the language of the user', async () => {
  const namesFor = async (settings: object, headers?: Record<string, string>) => {
    await ask(eve, 'PUT', 'users/me/settings', settings);
    const inPemmo = { 'tavrin-app-type': 'pemmo', ...headers };
    const workspace = await ask(eve, 'POST', 'workspaces', { name: 'Home' }, inPemmo);
    const list = await ask(eve, 'POST', `workspaces/${workspace.id}/lists`, { name: 'Shopping' }, inPemmo);
    const elements = await ask(eve, 'GET', `lists/${list.id}/elements`);
    const status = elements.find(({ elementcategory }: any) => elementcategory === 6);
    const options = status.elementData.predefinedCategories;
    return [...elements.slice(0, 2), status, ...options, ...(await ask(eve, 'GET', `users/me/lists/${list.id}/views`))].map(
      ({ name }: any) => name,
    );
  };
  expect(await namesFor({}, { 'accept-language': 'fr-CA,fr;q=0.9' })).toEqual(['Titre', 'Créé', 'Statut', 'À faire', 'Terminé', 'Liste']);
  expect(await namesFor({ language: 'de' })).toEqual(['Titel', 'Erstellt', 'Status', 'Offen', 'Erledigt', 'Liste']);
  expect(await namesFor({ language: 'en' })).toEqual(['Title', 'Created at', 'Status', 'To do', 'Done', 'List']);
  expect(await ask(eve, 'GET', 'users/me/views/preferred?viewType=15')).toMatchObject({ name: 'Today' });
  await ask(eve, 'PUT', 'users/me/settings', { language: 'ru' });
  expect(await ask(eve, 'GET', 'users/me/views/preferred?viewType=21')).toMatchObject({ name: 'Столбчатая диаграмма' });
});

it('keeps the options of a field with their ids and order, also removed ones', async () => {
  const workspace = await ask(ada, 'POST', 'workspaces', { name: 'Work' });
  const list = await ask(ada, 'POST', `workspaces/${workspace.id}/lists-with-elements`, {
    list: { name: 'Tasks' },
    elements: [
      {
        name: 'Stage',
        elementcategory: 6,
        elementData: { predefinedCategories: [{ name: 'Open', colorHex: '#111111', resourceTags: [{ tag: 'todo' }] }, { name: 'Done' }] },
      },
      { name: 'Task', elementcategory: 1 },
    ],
  });
  const [stage, title] = await ask(ada, 'GET', `lists/${list.id}/elements`);
  const [open, done] = stage.elementData.predefinedCategories;
  expect([title.isPrimary, open, done]).toMatchObject([
    true,
    { id: expect.any(Number), resourceTags: [{ appType: 'fendra', tag: 'todo' }] },
    {},
  ]);

  const { resourceTags: _, ...sent } = open;
  const removed = { ...done, deprecated_at: new Date().toISOString() };
  const predefinedCategories = [{ name: 'New', uuid: '6f0c2f4e-6a0c-4f2b-9f0c-2f4e6a0c4f2b' }, sent, removed];
  const response = await ask(ada, 'PUT', `lists/${list.id}/elements/${stage.uuid}`, {
    elementData: { predefinedCategories },
    businessData: { categories: ['6f0c2f4e-6a0c-4f2b-9f0c-2f4e6a0c4f2b'] },
  });
  const changed = response.find(({ id }: any) => id === stage.id);
  const options = changed.elementData.predefinedCategories;
  expect(options.filter((option: any) => !option.deprecated_at)).toMatchObject([
    { name: 'New' },
    { id: open.id, resourceTags: open.resourceTags },
  ]);
  expect(options.filter((option: any) => option.deprecated_at)).toMatchObject([{ id: done.id }]);
  expect(changed.businessData.categories).toEqual([options.find(({ name }: any) => name === 'New').id]);
});

it('tags resources for an edition; a tag that is unique in its list moves to the new option', async () => {
  const predefinedCategories = [{ name: 'Open', resourceTags: [{ tag: 'todo' }] }, { name: 'Later' }];
  const list = await makeList(ada, [{ name: 'Stage', elementcategory: 6, elementData: { predefinedCategories } }]);
  const stage = list.byName.Stage;
  const change = (method: string, resourceTags: object[]) => ask(ada, method, 'users/me/resource-tags', { resourceTags });
  const later = stage.elementData.predefinedCategories[1];
  await change('POST', [
    { resourceType: 'LIST', listId: list.id, tag: 'tasks' },
    { resourceType: 'CATEGORY', listId: list.id, elementId: stage.id, categoryId: later.id, tag: 'todo' },
  ]);
  const tagsOf = async () => (await ask(ada, 'GET', list.path)).resourceTags.map(({ tag }: any) => tag);
  expect(await tagsOf()).toEqual(['list', 'tasks']);
  const [, changed] = await ask(ada, 'GET', `${list.path}/elements`);
  expect(changed.elementData.predefinedCategories.map(({ resourceTags }: any) => resourceTags)).toEqual([
    [],
    [{ appType: 'fendra', tag: 'todo' }],
  ]);
  await change('DELETE', [{ resourceType: 'LIST', listId: list.id, tag: 'tasks' }]);
  expect(await tagsOf()).toEqual(['list']);
  expect(await codeOf(eve, 'POST', 'users/me/resource-tags', { resourceTags: [{ resourceType: 'LIST', listId: list.id, tag: 'x' }] })).toBe(
    'C2',
  );
});

it('removes a workspace with its lists, restores those that were removed with it, and deletes permanently', async () => {
  const one = await makeList(ada);
  const two = await makeList(ada, [], { workspaceId: one.workspaceId });
  const seen = async () =>
    (await ask(ada, 'GET', 'users/me/workspacesWithLists')).flatMap(({ lists }: any) => lists.map(({ id }: any) => id));
  await ask(ada, 'DELETE', two.path);
  await ask(ada, 'DELETE', `workspaces/${one.workspaceId}`);
  expect(await seen()).not.toContain(one.id);
  expect(await codeOf(ada, 'PUT', `deprecated-lists/${two.id}/restore`)).toBe('E3');
  expect((await ask(ada, 'PUT', `workspaces/${one.workspaceId}/restore`)).lists.map(({ id }: any) => id)).toEqual([one.id]);
  expect(await codeOf(ada, 'DELETE', `deprecated-lists/${one.id}`)).toBe('E3');
  await ask(ada, 'DELETE', `deprecated-lists/${two.id}`);
  expect(await codeOf(ada, 'GET', two.path)).toBe('C2');
  expect(await codeOf(ada, 'POST', `${one.path}/entries`)).toBeUndefined();
});

it('ends the links of other lists to a permanently deleted one, and the results that came from it', async () => {
  const orders = await makeList(ada, [{ name: 'Amount', elementcategory: 2 }]);
  const link = { name: 'Orders', elementcategory: 16, elementData: { childListUUID: orders.uuid } };
  const customers = await makeList(ada, [link, { name: 'Spent', elementcategory: 17, elementData: { formula: 'Sum({Orders:Amount})' } }]);
  const order = await orders.add('Order', { [`${orders.byName.Amount.uuid}_number`]: 5 });
  const { Orders, Spent } = customers.byName;
  await customers.add('Ann', { [`${Orders.uuid}_references`]: [order.uuid] });
  await customers.add('Ben');
  const read = async () =>
    (await customers.all()).map((entry) => [entry[`${Spent.uuid}_value`], entry[`${Orders.uuid}_references_sort`]?.length ?? 0]);
  expect(await read()).toEqual([
    [5, 1],
    [0, 0],
  ]);
  await ask(ada, 'DELETE', orders.path);
  await ask(ada, 'DELETE', `deprecated-${orders.path}`);
  expect(await read()).toEqual([
    [null, 0],
    [null, 0],
  ]);
  const readLink = async () => {
    const fields: any[] = await ask(ada, 'GET', `${customers.path}/elements`);
    return fields.find(({ name }) => name === 'Orders').elementData;
  };
  const former = await readLink();
  expect(former).not.toHaveProperty('childList');
  // a later change keeps the field as it is, unless the user chooses another list
  await ask(ada, 'PUT', `${customers.path}/elements/${Orders.uuid}`, { elementData: former });
  expect(await readLink()).toEqual(former);
  await ask(ada, 'PUT', `${customers.path}/elements/${Orders.uuid}`, { elementData: { ...former, childListUUID: customers.uuid } });
  expect(await readLink()).toMatchObject({ childList: { id: customers.id } });
});

it('notifies a user who was invited to a single list when its workspace is removed and restored', async () => {
  const list = await makeList(ada);
  await ask(ada, 'POST', `${list.path}/accesses`, { uuid: uuid(), userUUID: await meet(ada, eve), roleId: 'listAdmin' });
  const invited = await connect(service, eve.token, [`tavrin_room_user_${eve.id}`]);
  const nextList = async (): Promise<unknown[]> => {
    const { modelName, data } = await invited.next();
    return modelName === 'lists' ? [data.id, Boolean(data.deprecated_at)] : nextList();
  };
  await ask(ada, 'DELETE', `workspaces/${list.workspaceId}`);
  expect(await nextList()).toEqual([list.id, true]);
  await ask(ada, 'PUT', `workspaces/${list.workspaceId}/restore`);
  expect(await nextList()).toEqual([list.id, false]);
  invited.socket.close();
});

it('moves lists within and between workspaces, and also notifies the sender', async () => {
  const [a, target] = [await makeList(ada), await makeList(ada)];
  const b = await makeList(ada, [], { workspaceId: a.workspaceId });
  const sorted = await ask(ada, 'PUT', `workspaces/${a.workspaceId}/lists/sort`, { toSortId: b.id, beforeAnchorId: -1 });
  expect(sorted.map(({ id, sortOrder }: any) => [id, sortOrder])).toEqual([
    [b.id, 1],
    [a.id, 2],
  ]);
  const sender = await connect(service, ada.token, [`tavrin_room_user_${ada.id}`]);
  const headers = { 'tavrin-spark-id': sender.id };
  await ask(ada, 'PUT', `${a.path}/move/${target.workspaceId}`, { beforeAnchorId: -1 }, headers);
  const heard = [await sender.next(), await sender.next(), await sender.next(), await sender.next()];
  const places = heard.flatMap(({ modelName, data }) => (modelName === 'lists' ? [[data.id, data.workspaceId, data.sortOrder]] : []));
  expect(places).toEqual(
    expect.arrayContaining([
      [a.id, target.workspaceId, 1],
      [target.id, target.workspaceId, 2],
    ]),
  );
  sender.socket.close();
});

it('a published list is on the home screen and in the search of those who have opened its link, and not of those who see a link to it', async () => {
  const [vessels, carl] = [await makeList(ada), await signUp(service, 'Carl')];
  const childListUUID = (await ask(ada, 'GET', vessels.path)).uuid;
  const fields = [{ name: 'Vessel', elementcategory: 16, elementData: { childListUUID } }];
  const loans = await makeList(ada, fields, { workspaceId: vessels.workspaceId });
  const { uuid: of } = await vessels.add('Albatross');
  await loans.add('Albatross until May', { [`${loans.byName.Vessel.uuid}_references`]: [of] });
  await ask(ada, 'POST', `${loans.path}/accesses`, { userUUID: await meet(ada, carl), roleId: 'listUser' });
  await publish(ada, vessels, undefined);
  const findShown = async (headers = {}) => {
    const shown = await ask(carl, 'GET', 'users/me/workspacesWithLists', undefined, headers);
    const hits = await ask(carl, 'GET', 'entries/search?query=albatross&searchInAllApps=true', undefined, headers);
    return [
      shown.flatMap((workspace: any) => workspace.lists.map(({ id }: any) => id)),
      hits.listEntries.map(({ listId }: any) => listId).sort(),
    ];
  };
  expect(await findShown()).toEqual([[loans.id], [loans.id]]);
  expect(await ask(carl, 'POST', `${vessels.path}/entries/filter`, { filter: null })).toMatchObject([{ uuid: of }]);
  expect(await findShown(linksTo(vessels))).toEqual([
    [vessels.id, loans.id],
    [vessels.id, loans.id],
  ]);

  await ask(ada, 'PUT', `${vessels.path}/visibility`, { visibility: 0 });
  await ask(ada, 'POST', `workspaces/${vessels.workspaceId}/accesses`, { userUUID: await meet(ada, carl), roleId: 'workspaceAdmin' });
  const sorted = await ask(carl, 'PUT', `workspaces/${vessels.workspaceId}/lists/sort`, { toSortId: loans.id, beforeAnchorId: -1 });
  expect(sorted.map(({ id }: any) => id)).toEqual([loans.id]);
});
