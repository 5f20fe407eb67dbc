import { afterAll, beforeAll, expect, it } from 'vitest';
import { compareInManualOrder } from '../../src/shared/utils/entries/manualOrder';
import type { TestService, TestUser } from '../../tests/fixtures/service';
import { ask as askAs, codeOf as codeFor, makeList as makeListOf, startWith, uuid } from '../testing';

let service: TestService;
let ada: TestUser;

beforeAll(async () => {
  [service, ada] = await startWith('Ada');
});
afterAll(() => service.close());

const ask = (...request: Rest<typeof askAs>) => askAs(ada, ...request);
const codeOf = (...request: Rest<typeof codeFor>) => codeFor(ada, ...request);
const makeList = (elements?: object[], headers?: Record<string, string>) => makeListOf(ada, elements, { headers });
type Rest<Request extends (user: any, ...rest: any[]) => unknown> = Request extends (user: any, ...rest: infer Values) => unknown
  ? Values
  : never;

it('creates, reads, sorts and pages entries with all their keys', async () => {
  const list = await makeList([
    { name: 'Who', elementcategory: 14 },
    { name: 'Due', elementcategory: 4, businessData: { date: 'now' } },
  ]);
  const [who, due] = [list.byName.Who.uuid, list.byName.Due.uuid];
  const first = await list.add('First', { [`${who}_persons`]: [ada.id, 999], sortOrder: 5 });
  expect(first).toMatchObject({
    displayString: 'First',
    sortOrder: 5,
    created_by: ada.id,
    created_by_displayname: 'Ada',
    [`${who}_persons`]: [ada.id],
    [`${who}_persons_sort`]: [{ id: ada.id, displayname: 'Ada' }],
    [`${due}_date`]: new Date().toISOString().slice(0, 10),
    [`${due}_endDate`]: null,
  });
  expect((await list.add('Above')).sortOrder).toBe(4);
  expect((await list.add('Below', { sortOrder: 'highest' })).sortOrder).toBe(6);
  const bulk = await ask(
    'POST',
    `${list.path}/entries-bulk`,
    ['A', 'B'].map((text) => ({ uuid: uuid(), [list.title]: text })),
  );
  expect(bulk.map(({ sortOrder }: any) => sortOrder)).toEqual([7, 8]);

  const view = await ask('POST', `${list.path}/entries/filter/list`, { filter: null, limit: 3 });
  expect(view.listEntries.map(({ displayString }: any) => displayString)).toEqual(['Above', 'First', 'Below']);
  expect(view.countData).toEqual({ total: 5, filteredTotal: 5 });
  for (const paging of [{ skip: -1 }, { limit: -1 }])
    expect(await codeOf('POST', `${list.path}/entries/filter`, { filter: null, ...paging })).toBe('C21');
  const term = { elementId: list.byName.Title.id, modus: 'contains', text: 'o' };
  expect(await ask('POST', `${list.path}/entries/filter/total`, { filter: { AND: { TERMS: [term] } } })).toEqual({
    total: 5,
    filteredTotal: 2,
  });

  const moved = await ask('PUT', `${list.path}/entries/${bulk[1].uuid}/reorder?include=entries`, { beforeAnchorUuid: first.uuid });
  expect(moved.entry.sortOrder).toBe(5.5);
});

it.each([
  ['first', 'A', () => ({}), 0.5],
  ['last', 'D', () => ({ shouldBeLastInGroup: true }), 2.5],
  ['behind another', 'B', (beforeAnchorUuid: string) => ({ beforeAnchorUuid }), 0.5],
])('does not move an entry to the position of a removed one: %s', async (_case, removedTitle, placeOf, expected) => {
  const list = await makeList();
  for (const [index, title] of ['A', 'B', 'C', 'D'].entries()) {
    await ask('POST', `${list.path}/entries`, { [list.title]: title, sortOrder: index });
  }
  const entries = await list.byTitle();
  const moved = removedTitle === 'D' ? entries.B : entries.D;
  await ask('DELETE', `${list.path}/entries/${entries[removedTitle].uuid}`);
  const { entry } = await ask('PUT', `${list.path}/entries/${moved.uuid}/reorder?include=entries`, placeOf(entries.A.uuid));
  expect(entry.sortOrder).toBe(expected);
});

it('gives each entry a place of its own, and keeps an order that somebody has made', async () => {
  const list = await makeList();
  const live = async () => (await list.all()).filter(({ deprecated_at }: any) => !deprecated_at);
  const order = async () => (await live()).toSorted(compareInManualOrder).map(({ displayString }: any) => displayString);
  const add = (title: string, sortOrder: number) => list.add(title, { sortOrder });
  // two devices have chosen the same places, and one of the entries was removed since
  const jim = await add('Jim', 1);
  const door = await add('Door', 1.5);
  await ask('DELETE', `${list.path}/entries/${door.uuid}`);
  const timber = await add('Timber', 1.5);
  const paint = await add('Paint', 1);
  expect(new Set((await live()).map(({ sortOrder }: any) => sortOrder)).size).toBe(3);
  expect(await order()).toEqual(['Jim', 'Paint', 'Timber']);

  await ask('PUT', `${list.path}/entries/${jim.uuid}`, { sortOrder: timber.sortOrder });
  expect(await order()).toEqual(['Paint', 'Timber', 'Jim']);
  await ask('PUT', `${list.path}/entries/${paint.uuid}/reorder`, { beforeAnchorUuid: timber.uuid });
  expect(await order()).toEqual(['Timber', 'Paint', 'Jim']);
});

it('rejects a uuid that exists already, and creates nothing twice', async () => {
  const list = await makeList();
  const entry = await list.add('One');
  expect(await codeOf('POST', `${list.path}/entries`, { uuid: entry.uuid })).toBe('C14');
  expect(await codeOf('POST', `${list.path}/entries-bulk`, [{ uuid: uuid() }, { uuid: entry.uuid }])).toBe('C14');
  expect(await list.all()).toHaveLength(1);
});

it('keeps trees consistent: positions, states of tasks, removal of descendants, and no cycles', async () => {
  const stage = {
    name: 'Stage',
    elementcategory: 6,
    resourceTags: [{ tag: 'stage' }],
    elementData: {
      predefinedCategories: [
        { name: 'Open', resourceTags: [{ tag: 'todo' }] },
        { name: 'Done', resourceTags: [{ tag: 'done' }] },
      ],
    },
  };
  const list = await makeList([{ name: 'Below', elementcategory: 18 }, stage], { 'tavrin-app-type': 'corvano' });
  const { uuid: tree } = list.byName.Below;
  const state = `${list.byName.Stage.uuid}_categories`;
  const [open, done] = list.byName.Stage.elementData.predefinedCategories.map(({ id }: any) => id);
  const [parent, child, grandchild] = [
    await list.add('Parent'),
    await list.add('Child'),
    await list.add('Grandchild', { [state]: [open] }),
  ];
  const put = (entry: any, values: object) =>
    ask('PUT', `${list.path}/entries/${entry.uuid}?include=entries`, values, { 'tavrin-app-type': 'corvano' });
  await put(child, { [`${tree}_references`]: [grandchild.uuid] });
  const change = await put(parent, { [`${tree}_references`]: [child.uuid] });
  expect(change.entry[`${tree}_references_sort`]).toMatchObject([{ displayString: 'Child' }]);
  expect(change.entries.find(({ id }: any) => id === grandchild.id)).toMatchObject({
    [`${tree}_path`]: '000001.000001.000001',
    [`${tree}_parents`]: [parent.uuid, child.uuid],
    [`${tree}_sortOrder`]: null,
  });
  expect(await codeOf('PUT', `${list.path}/entries/${grandchild.uuid}`, { [`${tree}_references`]: [parent.uuid] })).toBe('C21');

  const finished = await put(parent, { [state]: [done] });
  expect(finished.entries.find(({ id }: any) => id === grandchild.id)[state]).toEqual([done]);
  const reopened = await put(grandchild, { [state]: [open] });
  expect(reopened.entries.find(({ id }: any) => id === parent.id)[state]).toEqual([open]);

  await ask('DELETE', `${list.path}/entries/${child.uuid}?include=entries`, { deprecated_at: new Date().toISOString() });
  const removed = (await list.all()).filter((entry) => entry.deprecated_at);
  expect(removed.map(({ displayString }) => displayString).sort()).toEqual(['Child', 'Grandchild']);
  await ask('PUT', `${list.path}/entries/${child.uuid}/restore?include=entries`, {});
  const after: Record<string, any> = Object.fromEntries((await list.all()).map((entry) => [entry.displayString, entry]));
  expect([after.Parent[`${tree}_references`], after.Child[`${tree}_path`], after.Grandchild[`${tree}_path`]]).toEqual([
    [],
    '000002',
    '000002.000001',
  ]);
});

it('stores references on both sides, and updates the titles there', async () => {
  const projects = await makeList();
  const tasks = await makeList([{ name: 'Project', elementcategory: 16, elementData: { childListUUID: projects.uuid } }]);
  const field = tasks.byName.Project;
  const mirror = (await ask('GET', `${projects.path}/elements`)).find(({ uuid }: any) => uuid === field.elementData.mirrorElementUUID);
  const project = await projects.add('Bridge');
  const task = await tasks.add('Draw', { [`${field.uuid}_references`]: [project.uuid] });
  expect(task[`${field.uuid}_references_sort`]).toMatchObject([{ id: project.id, displayString: 'Bridge' }]);
  const read = () => ask('GET', `${projects.path}/entries/${project.uuid}`);
  expect((await read())[`${mirror.uuid}_references_sort`]).toMatchObject([{ uuid: task.uuid, displayString: 'Draw' }]);

  const before = await ask('GET', `${projects.path}/updated-at`);
  await ask('PUT', `${tasks.path}/entries/${task.id}`, { [tasks.title]: 'Paint' });
  expect((await ask('GET', `${projects.path}/updated-at`)).listEntries > before.listEntries).toBe(true);
  expect((await read())[`${mirror.uuid}_references_sort`]).toMatchObject([{ displayString: 'Paint' }]);
  await ask('PUT', `${projects.path}/entries/${project.id}`, { [`${mirror.uuid}_references`]: [] });
  expect((await ask('GET', `${tasks.path}/entries/${task.id}`))[`${field.uuid}_references`]).toEqual([]);
});

it('keeps references and their totals when the field on the other side is deleted for good', async () => {
  const projects = await makeList();
  const fields = [
    { name: 'Effort', elementcategory: 2 },
    { name: 'Project', elementcategory: 16, elementData: { childListUUID: projects.uuid } },
  ];
  const { byName, path, add } = await makeList(fields);
  const [total] = await ask('POST', `${projects.path}/elements`, [
    { name: 'Total', elementcategory: 17, elementData: { formula: 'Sum({Things:Effort})' } },
  ]);
  const project = await projects.add('Bridge');
  const values = { [`${byName.Project.uuid}_references`]: [project.uuid], [`${byName.Effort.uuid}_number`]: 2 };
  const [draw, paint] = [await add('Draw', values), await add('Paint', values)];
  for (const state of ['elements', 'deprecated-elements']) await ask('DELETE', `${path}/${state}/${byName.Project.uuid}`);
  await ask('PUT', `${path}/entries/${draw.uuid}`, { [`${byName.Effort.uuid}_number`]: 5 });
  const readTotal = async () => (await ask('GET', `${projects.path}/entries/${project.uuid}`))[`${total.uuid}_value`];
  expect(await readTotal()).toBe(7);
  await ask('DELETE', `${path}/entries/${paint.uuid}`);
  expect(await readTotal()).toBe(5);
});

it('returns the changes since a watermark in pages, until nothing is new', async () => {
  const list = await makeList();
  const stamps = () => ask('GET', `${list.path}/updated-at`);
  const empty = await stamps();
  expect(
    Object.entries(empty)
      .filter(([, value]) => value === null)
      .map(([key]) => key),
  ).toEqual(['listEntries', 'deletedListEntries', 'comments']);
  await ask(
    'POST',
    `${list.path}/entries-bulk`,
    Array.from({ length: 5 }, (_, index) => ({ uuid: uuid(), [list.title]: `${index}` })),
  );
  const seen: string[] = [];
  let watermark = null;
  for (let page: any; !page || page.listEntries.length === 2; ) {
    page = await ask('POST', `${list.path}/entries/sync`, { watermark, limit: 2, excludeDeprecatedBefore: list.created_at });
    seen.push(...page.listEntries.map(({ displayString }: any) => displayString));
    watermark = page.nextWatermark;
  }
  expect(seen).toEqual(['0', '1', '2', '3', '4']);
  expect((await stamps()).listEntries).toBe(watermark!['updated_at']);

  const [entry] = await list.all();
  await ask('PUT', `${list.path}/entries/${entry.uuid}`, { [list.title]: entry[list.title] });
  expect((await stamps()).listEntries, 'the same values are no change').toBe(watermark!['updated_at']);
  expect(await codeOf('DELETE', `${list.path}/deprecated-entries/${entry.uuid}`)).toBe('E3');
  await ask('DELETE', `${list.path}/entries/${entry.uuid}`, {});
  await ask('DELETE', `${list.path}/deprecated-entries/${entry.uuid}`);
  const lost = await ask('POST', `${list.path}/deleted-entries/sync`, { excludeDeletedBefore: list.created_at });
  expect(lost).toMatchObject({ listEntries: [{ uuid: entry.uuid }], nextWatermark: { updated_at: (await stamps()).deletedListEntries } });
});

it('sends new paths separately to clients that support it, and whole entries if more has changed', async () => {
  const list = await makeList([{ name: 'Parts', elementcategory: 18 }]);
  const parts = list.byName.Parts.uuid;
  const make = (place: number) => ({ uuid: uuid(), [`${parts}_connected`]: true, [`${parts}_sortOrder`]: place });
  const entries = Array.from({ length: 130 }, (_, index) => make(index + 1));
  await ask('POST', `${list.path}/entries-bulk`, entries);
  const sync = (watermark: unknown, takesNewPaths = true) => ask('POST', `${list.path}/entries/sync`, { watermark, takesNewPaths });
  const { nextWatermark: before } = await sync(null);
  await ask('PUT', `${list.path}/entries/${entries[0].uuid}`, { [list.title]: 'Renamed' });
  const { nextWatermark: watermark } = await sync(before);

  const first = make(-1);
  await ask('POST', `${list.path}/entries`, first);
  const uuidsOf = (page: any) => page.listEntries.map((entry: any) => entry.uuid);
  const latest = await sync(watermark);
  expect(uuidsOf(latest)).toEqual([first.uuid]);
  const paths = Object.fromEntries((await list.all()).map((entry) => [entry.uuid, entry[`${parts}_path`]]));
  expect(latest.newPaths).toEqual([
    { key: `${parts}_path`, updated_at: latest.listEntries[0].updated_at, paths: expect.objectContaining({ [entries[0].uuid]: '000002' }) },
  ]);
  expect({ ...latest.newPaths[0].paths, [first.uuid]: '000001' }).toEqual(paths);
  expect((await sync(latest.nextWatermark)).listEntries).toEqual([]);

  // the first client does not know the new name yet, and the second one does not support new paths
  expect(uuidsOf(await sync(before)).sort()).toEqual([entries[0].uuid, first.uuid].sort());
  expect(uuidsOf(await sync(watermark, false))).toHaveLength(131);
});

it('runs a transaction as a whole, and returns all changed records', async () => {
  const list = await makeList();
  const id = uuid();
  const identifiers = { listId: list.id, uuid: id };
  const make = { action: 'CREATE_LIST_ENTRY', identifiers, payload: { [list.title]: 'New' } };
  const rename = { action: 'UPDATE_LIST_ENTRY', identifiers, payload: { [list.title]: 'Newer' } };
  const response = await ask('POST', 'actions', { actions: [make, rename] });
  expect(response.entriesPerList[list.id]).toMatchObject([{ uuid: id, displayString: 'Newer' }]);
  const other = { ...make, identifiers: { listId: list.id, uuid: uuid() } };
  expect(await codeOf('POST', 'actions', { actions: [other, make] })).toBe('C14');
  expect(await list.all()).toHaveLength(1);
});

it('keeps what is in a field that was archived before a change of its text arrives', async () => {
  const list = await makeList([{ name: 'Notes', elementcategory: 1 }]);
  const { uuid: field } = list.byName.Notes;
  const key = `${field}_text`;
  const { uuid: entry } = await list.add('Oak', { [key]: 'Tall\nGreen' });
  await ask('DELETE', `${list.path}/elements/${field}`);
  const former = { 'tavrin-former-values': encodeURIComponent(JSON.stringify({ [key]: 'Tall\nGreen' })) };
  await ask('PUT', `${list.path}/entries/${entry}?include=entries`, { [key]: 'Tall\nGreen\nOld' }, former);
  await ask('PUT', `${list.path}/elements/${field}/restore`);
  expect((await ask('GET', `${list.path}/entries/${entry}`))[key]).toBe('Tall\nGreen\nOld');
});
