import { afterAll, beforeAll, expect, it } from 'vitest';
import { CODES } from '../../src/shared/records';
import type { TestService, TestUser } from '../../tests/fixtures/service';
import { ask, codeOf, makeList, makeVisitor, meet, publish, startWith, uuid } from '../testing';

let service: TestService;
let ada: TestUser;
beforeAll(async () => {
  [service, ada] = await startWith('Ada');
});
afterAll(() => service.close());

it('opens a list with the requested view or else the last one, and never deletes the last view', async () => {
  const list = await makeList(ada);
  const [first] = await ask(ada, 'GET', `users/me/${list.path}/views`);
  const preferred = (query = '') => ask(ada, 'GET', `users/me/${list.path}/views/preferred${query}`);
  expect(await codeOf(ada, 'DELETE', `${list.path}/views/${first.uuid}`)).toBe('E3');
  const board = await preferred('?viewType=3&autoCreatePreferredViewType=true');
  expect(board).toMatchObject({ type: 3, sortOrder: 1, settings: {} });
  expect((await preferred('?viewType=any')).id).toBe(board.id);
  expect((await preferred(`?viewType=any&similarViewAllId=${first.shortId}`)).id).toBe(first.id);

  const body = { toSortAllId: board.uuid, beforeAnchorAllId: null };
  expect((await ask(ada, 'PUT', `${list.path}/views/sort`, body)).map(({ id }: any) => id)).toEqual([board.id, first.id]);
  await ask(ada, 'PUT', `${list.path}/views/${board.uuid}`, { settings: { a: 1 } });
  expect((await ask(ada, 'PUT', `${list.path}/views/${board.uuid}`, { settings: { b: 2 } })).settings).toEqual({ b: 2 });
  await ask(ada, 'DELETE', `${list.path}/views/${board.uuid}`);
  expect(await ask(ada, 'GET', `users/me/${list.path}/views`)).toHaveLength(1);
});

it('starts newcomers with the first tab, which the settings of the list name and choose', async () => {
  const { LIST, KANBAN, GANTT } = CODES.viewTypes;
  const list = await makeList(ada);
  const [first] = await ask(ada, 'GET', `users/me/${list.path}/views`);
  await ask(ada, 'POST', `users/me/${list.path}/views`, { type: KANBAN });
  const visitor = makeVisitor(service);
  await publish(ada, list, 'readOnlyListUser', visitor);
  const start = async () => (await ask(visitor, 'GET', `users/me/${list.path}/views/preferred?viewType=any`)).type;
  expect(await start()).toBe(LIST);
  await ask(ada, 'PUT', list.path, { defaultViewModus: KANBAN });
  expect(await start()).toBe(KANBAN);
  const setting = async () => (await ask(ada, 'GET', list.path)).defaultViewModus;
  await ask(ada, 'PUT', `${list.path}/views/sort`, { toSortAllId: first.uuid, beforeAnchorAllId: null });
  expect([await start(), await setting()]).toEqual([LIST, LIST]);
  await ask(ada, 'DELETE', `${list.path}/views/${first.uuid}`);
  expect([await start(), await setting()]).toEqual([KANBAN, KANBAN]);
  await ask(ada, 'PUT', `${list.path}/views/${first.uuid}`, { deprecated_at: null });
  expect([await start(), await setting()]).toEqual([LIST, LIST]);
  await ask(ada, 'PUT', `${list.path}/views/${first.uuid}`, { isPublic: false });
  expect([await start(), await setting()]).toEqual([KANBAN, KANBAN]);

  // chosen before there is such a tab
  await ask(ada, 'PUT', list.path, { defaultViewModus: GANTT });
  await ask(ada, 'PUT', `${list.path}/views/${first.uuid}`, { name: 'Mine' });
  expect(await setting()).toBe(GANTT);
});

it('creates views of several lists when they are first requested', async () => {
  const [calendar, again] = [
    await ask(ada, 'GET', 'users/me/calendar/preferred'),
    await ask(ada, 'GET', 'users/me/views/preferred?viewType=7'),
  ];
  expect([calendar.type, again.id]).toEqual([7, calendar.id]);
  const before = (await ask(ada, 'GET', 'users/me/resources-updated-at')).userViews;
  await ask(ada, 'PUT', `users/me/views/${calendar.uuid}/`, { name: 'Mine' });
  expect((await ask(ada, 'GET', 'users/me/resources-updated-at')).userViews).not.toBe(before);
});

it('converts an old mind map to a tree of entries', async () => {
  const list = await makeList(ada, [{ name: 'Map', elementcategory: 7 }]);
  const entry = await list.add('Leaf');
  const node = (id: string, caption: string, children: object[] = [], x = 0) => ({
    id,
    text: { caption },
    offset: { x, y: 5 },
    branchColor: '#112233',
    children,
  });
  const root = node('1', 'Root', [node('2', 'Branch', [node('3', 'Old text', [], 40)])]);
  const mindmapData = { mindmapDocument: { mindmap: { root } }, nodeIdToEntryUuidMap: { 3: entry.uuid } };
  await ask(ada, 'PUT', `${list.path}/mind-maps/${list.byName.Map.uuid}`, { mindmapData });
  const view = await ask(ada, 'POST', `users/me/${list.path}/views`, { uuid: uuid(), name: 'Old map', type: 6 });
  const { mindmapView, subentriesElement } = await ask(ada, 'POST', `${list.path}/bravinet/${view.uuid}/migrate`);
  expect(mindmapView).toMatchObject({ type: 11, name: 'Old map (2)', settings: { subentriesElementShortId: subentriesElement.shortId } });
  expect(mindmapView.settings.nodePositions[entry.uuid]).toEqual({ x: 40, y: 5 });
  const all = await list.byTitle();
  expect(mindmapView.settings.branchColors).toEqual({ [all.Branch.uuid]: '#112233' });
  const valuesOf = (key: string) => [all.Root, all.Branch, all.Leaf].map((one) => one[`${subentriesElement.uuid}_${key}`]);
  expect(valuesOf('connected')).toEqual([false, true, true]);
  expect(valuesOf('path').slice(1)).toEqual(['000001', '000001.000001']);
});

it('a user who becomes able to change a view for all members sees the shared settings again, on all devices', async () => {
  const [service, ada, ben] = await startWith('Ada', 'Ben');
  const list = await makeList(ada);
  const { access } = await ask(ada, 'POST', `${list.path}/accesses`, { userUUID: await meet(ada, ben), roleId: 'readOnlyListUser' });
  const [view] = await ask(ada, 'GET', `users/me/${list.path}/views`);
  const own = await ask(ben, 'PUT', `${list.path}/views/${view.uuid}`, { settings: { ...view.settings, group: 'own' } });
  const stampOf = async () => (await ask(ben, 'GET', `${list.path}/updated-at`)).views;
  const before = await stampOf();
  await ask(ada, 'PUT', `${list.path}/accesses/${access.uuid}`, { roleId: 'listAdmin' });
  expect((await stampOf()) > before).toBe(true);
  const seen = (await ask(ben, 'GET', `users/me/${list.path}/views`)).find(({ uuid }: { uuid: string }) => uuid === view.uuid);
  expect([own.settings.group, seen.settings.group, seen.updated_at >= own.updated_at]).toEqual(['own', undefined, true]);
  await service.close();
});
