import { afterAll, beforeAll, describe, expect, it, vi } from 'vitest';
import { TavrinErrorCodes } from '../../src/shared/errorCodes';
import { CODES } from '../../src/shared/records';
import type { TestService, TestUser } from '../../tests/fixtures/service';
import { openDatabase } from '../db/database';
import { accesses, type StoredAccess } from '../db/tables';
import { ask, codeOf, connect, makeList, makeVisitor, meet, publish, startWith, type TestList, uuid } from '../testing';

let service: TestService;
let ada: TestUser;
let eve: TestUser;
let stranger: TestUser;
beforeAll(async () => {
  [service, ada, eve, stranger] = await startWith('Ada', 'Eve', 'Carl');
});
afterAll(() => service.close());

function give(access: Partial<StoredAccess>) {
  const database = openDatabase(service.folder);
  database.transaction(() => accesses.insert({ roleId: 'listUser', ...access } as never));
  database.close();
}

describe('data that is withheld from a member of a list', () => {
  // the last two are computed from the salary by formulas
  const SECRETS = ['Hidden entry', '471142', 'Salary', '942284', '942285'];
  let list: TestList;
  let hidden: any;
  let shown: any;

  beforeAll(async () => {
    const predefinedCategories = [{ name: 'Open' }, { name: 'Closed' }];
    list = await makeList(ada, [
      { name: 'Stage', elementcategory: 6, elementData: { predefinedCategories } },
      { name: 'Salary', elementcategory: 2 },
      { name: 'Next', elementcategory: 19 },
      { name: 'Map', elementcategory: 7 },
      { name: 'Twice', elementcategory: 17, elementData: { formula: 'Salary * 2' } },
      { name: 'More', elementcategory: 17, elementData: { formula: 'Twice + 1' } },
    ]);
    const { Stage: stage, Salary: salary, Next: next, Map: map } = list.byName;
    const [open, closed] = stage.elementData.predefinedCategories.map(({ id }: any) => id);
    const values = (id: number) => ({ [`${stage.uuid}_categories`]: [id], [`${salary.uuid}_number`]: 471142 });
    hidden = await list.add('Hidden entry', values(closed));
    shown = await list.add('Shown entry', { ...values(open), [`${next.uuid}_references`]: [hidden.uuid] });
    await ask(ada, 'POST', `${list.path}/elements`, [{ name: 'Related', elementcategory: 16, elementData: { childListUUID: list.uuid } }]);
    const root = { id: 'root', text: { caption: 'Hidden entry' }, children: [] };
    const mindmapData = { mindmapDocument: { title: 'Hidden entry', mindmap: { root } }, nodeIdToEntryUuidMap: { root: hidden.uuid } };
    await ask(ada, 'PUT', `${list.path}/mind-maps/${map.uuid}`, { mindmapData });
    give({
      listId: list.id,
      userId: eve.id,
      elementRestrictions: { mode: 'DENY_LIST', elementIds: [salary.id] },
      entryRestrictions: { filter: { AND: { TERMS: [{ elementId: stage.id, modus: 'contains', filterCategories: [open] }] } } },
    });
  });

  const bySalary = () => ({ AND: { TERMS: [{ elementId: list.byName.Salary.id, modus: 'filled' }] } });
  it.each<[string, string, () => unknown]>([
    ['GET', 'elements', () => undefined],
    ['POST', 'entries/filter', () => ({ filter: null, allowDeprecated: true })],
    ['POST', 'entries/filter/list', () => ({ filter: null })],
    ['POST', 'entries/filter/kanban', () => ({ filter: null, elementIdX: list.byName.Stage.id })],
    ['POST', 'entries/filter/table-aggregations', () => ({ filter: null })],
    ['POST', 'entries/sync', () => ({ watermark: null })],
    ['GET', 'entries/search?query=entry', () => undefined],
    ['GET', 'recently-changed-resources?fromDate=2020-01-01T00:00:00.000Z', () => undefined],
    ['GET', 'formulaBuildingBlocks', () => undefined],
    ['GET', 'simple-export', () => undefined],
    ['GET', 'export?exportFormat=csv', () => undefined],
    ['GET', 'export?exportFormat=json&includeDeprecatedEntries=true', () => undefined],
    ['PUT', 'entries/save-volatile-sort-order', () => ({ orderBy: [{ elementId: list.byName.Salary.id }] })],
  ])('is not contained in %s %s', async (method, path, body) => {
    const response = JSON.stringify(await ask(eve, method, `${list.path}/${path}`, body()));
    expect(SECRETS.filter((secret) => response.includes(secret))).toEqual([]);
  });

  it('is not described by the filter that withholds it, except to those who may change the filter', async () => {
    const filtersFor = async (user: TestUser) => {
      const own: any[] = await ask(user, 'GET', 'users/me/accesses');
      const { accesses: all } = await ask(user, 'GET', `${list.path}/accesses`);
      const synced: any[] = await ask(user, 'GET', 'users/me/sync-accesses');
      return [...own, ...synced, ...all].flatMap(({ listId, entryRestrictions }) =>
        listId === list.id && entryRestrictions ? [entryRestrictions.filter] : [],
      );
    };
    expect(await filtersFor(eve)).toEqual([{}, {}, {}]);
    expect(await filtersFor(ada)).toEqual([{ AND: expect.anything() }]);
  });

  it('is not counted, not returned by other requests, and not changed by bulk changes', async () => {
    const post = (path: string, body: object) => ask(eve, 'POST', `${list.path}/${path}`, body);
    expect(await post('entries/filter/total', { filter: null })).toEqual({ total: 1, filteredTotal: 1 });
    expect(await post('entries/filter/total', { filter: bySalary() })).toEqual({ total: 1, filteredTotal: 0 });
    expect((await ask(eve, 'GET', `${list.path}/updated-at`)).listEntryCount).toBe(1);
    expect((await ask(eve, 'GET', `${list.path}/statistics`)).entriesTotal).toBe(1);
    expect((await eve.request('GET', `/api/v1/${list.path}/entries/${hidden.uuid}`)).body.error.code).toBe('C2');
    expect((await eve.request('PUT', `/api/v1/${list.path}/entries/${hidden.uuid}`, { [list.title]: 'x' })).body.error.code).toBe('C2');

    const everywhere = [
      await ask(eve, 'GET', 'entries/search?query=entry&searchInAllApps=true'),
      await ask(eve, 'POST', 'users/me/entries', { sources: [{ listId: list.id }] }),
      await ask(eve, 'POST', 'users/me/entries', { sources: [{ listId: list.id, valueKeys: [`${list.byName.Salary.uuid}_number`] }] }),
      await ask(eve, 'POST', 'actions', {
        actions: [
          { action: 'UPDATE_LIST_ENTRY', identifiers: { listId: list.id, uuid: shown.uuid }, payload: { [list.title]: 'Shown entry!' } },
        ],
      }),
    ];
    const text = JSON.stringify(everywhere);
    expect([text.includes('Shown entry'), SECRETS.filter((secret) => text.includes(secret))]).toEqual([true, []]);

    await post('entries/delete/filter', { listEntryUuids: [], shouldDeleteAll: true });
    expect(Object.keys(await list.byTitle())).toEqual(['Hidden entry']);
    await post('deprecated-entries/restore/filter', { listEntryUuids: [shown.uuid] });
  });

  it('cannot be read by formulas in other lists', async () => {
    const own = await makeList(eve, [{ name: 'Link', elementcategory: 16, elementData: { childListUUID: list.uuid } }]);
    const sum = (field: string) => [{ name: 'Sum', elementcategory: 17, elementData: { formula: `Sum({Link:${field}})` } }];
    expect((await eve.request('POST', `/api/v1/${own.path}/elements`, sum('Salary'))).body.error.code).toBe('FORM5');
  });

  it('cannot be guessed from notifications or reminders', async () => {
    const { uuid, shortId } = await ask(eve, 'POST', `users/me/${list.path}/filters`, { name: 'Guess', filterTree: bySalary() });
    await ask(eve, 'POST', `users/me/subscriptions/${list.path}/filter/${uuid}`, {});
    await ask(ada, 'PUT', `${list.path}/entries/${shown.uuid}`, { [list.title]: 'Shown entry once more' });
    expect((await ask(eve, 'GET', 'users/me/notifications')).notifications).toEqual([]);
    await ask(eve, 'DELETE', `${list.path}/filters/${shortId}`);

    const dated = await makeList(ada, [{ name: 'Born', elementcategory: 4 }]);
    const { Born: born } = dated.byName;
    const { id } = await dated.add('Eve', { [`${born.uuid}_date`]: '2001-02-03' });
    give({ listId: dated.id, userId: eve.id, elementRestrictions: { mode: 'DENY_LIST', elementIds: [born.id] } });
    const reminder = { uuid: crypto.randomUUID(), listId: dated.id, entryId: id, elementId: born.id, offset: '1 day' };
    expect((await eve.request('POST', '/api/v1/users/me/reminders', { reminders: [reminder] })).body.error.code).toBe('C2');
  });

  it('is removed from offline copies when a formula starts to read it', async () => {
    const formula = (text: string) => ({ elementData: { formula: text } });
    const pay = await makeList(ada, [
      { name: 'Salary', elementcategory: 2 },
      { name: 'Hours', elementcategory: 2 },
      { name: 'Result', elementcategory: 17, ...formula('Hours * 2') },
    ]);
    give({ listId: pay.id, userId: eve.id, elementRestrictions: { mode: 'DENY_LIST', elementIds: [pay.byName.Salary.id] } });
    const generation = async (user: TestUser) => (await ask(user, 'GET', `${pay.path}/updated-at`)).syncId;
    const before = [await generation(ada), await generation(eve)];
    const change = (text: string) => ask(ada, 'PUT', `${pay.path}/elements/${pay.byName.Result.uuid}`, formula(text));
    await change('Hours * 3');
    expect([await generation(ada), await generation(eve)]).toEqual(before);
    await change('Salary * 2');
    expect(await generation(ada)).toBe(before[0]);
    expect(await generation(eve)).not.toBe(before[1]);
  });

  it('is not requested by forms', async () => {
    const survey = await makeList(ada, [{ name: 'Stage', elementcategory: 6 }]);
    const controls = ['Title', 'Stage'].map((name) => ({ key: name, required: true, elementId: survey.byName[name].id }));
    const settings = { pages: [{ key: 'a', controls }], confirmationEmail: ['desk@example.com'] };
    const view = { uuid: uuid(), type: CODES.viewTypes.FORM, name: 'Form', isPublic: true, settings };
    const { id } = await ask(ada, 'POST', `users/me/${survey.path}/views`, view);
    give({ listId: survey.id, userId: eve.id, elementRestrictions: { mode: 'DENY_LIST', elementIds: [survey.byName.Stage.id] } });
    const entry = await ask(eve, 'POST', `${survey.path}/forms/${id}/entries`, { uuid: uuid(), [survey.title]: 'Filled' });
    expect(entry.displayString).toBe('Filled');
  });

  it('is not contained in schedules', async () => {
    const plan = await makeList(ada, [
      { name: 'Due', elementcategory: 4 },
      { name: 'Next', elementcategory: 19 },
      { name: 'Salary', elementcategory: 4 },
    ]);
    const { Due: due, Next: next, Salary: salary } = plan.byName;
    const first = await plan.add('Shown first', { [`${due.uuid}_date`]: '2030-01-05' });
    const secret = { [`${due.uuid}_date`]: '2030-01-01', [`${next.uuid}_references`]: [first.uuid] };
    const { uuid: secretUuid } = await plan.add('Hidden entry', secret);
    give({
      listId: plan.id,
      userId: eve.id,
      elementRestrictions: { mode: 'DENY_LIST', elementIds: [salary.id] },
      entryRestrictions: { filter: { AND: { TERMS: [{ elementId: plan.byName.Title.id, modus: 'contains', text: 'Shown' }] } } },
    });
    const path = `${plan.path}/dependencies/${next.id}/dates`;
    expect(await ask(eve, 'PUT', `${path}/${due.id}`, {})).toEqual([]);
    expect((await ask(ada, 'GET', `${plan.path}/entries/${secretUuid}`))[`${due.uuid}_date`]).toBe('2030-01-01');
    await ask(ada, 'PUT', `${path}/${due.id}`, {});
    expect(await ask(ada, 'GET', `${path}/${due.id}/critical-paths`)).toEqual([{ uuids: [first.uuid, secretUuid] }]);
    expect(await ask(eve, 'GET', `${path}/${due.id}/critical-paths`)).toEqual([]);
    expect((await eve.request('GET', `/api/v1/${path}/${salary.id}/critical-paths`)).body.error.code).toBe('C2');
  });

  it('is removed from the client when a change of the entry makes it withheld', async () => {
    const { watermark, since } = {
      watermark: (await ask(eve, 'POST', `${list.path}/entries/sync`, {})).nextWatermark,
      since: list.created_at,
    };
    const closed = list.byName.Stage.elementData.predefinedCategories[1].id;
    await ask(ada, 'PUT', `${list.path}/entries/${shown.uuid}`, { [`${list.byName.Stage.uuid}_categories`]: [closed] });
    expect((await ask(eve, 'POST', `${list.path}/entries/sync`, { watermark })).listEntries).toEqual([]);
    const lost = await ask(eve, 'POST', `${list.path}/deleted-entries/sync`, { watermark, excludeDeletedBefore: since });
    expect(lost.listEntries).toEqual([{ uuid: shown.uuid }]);
    expect(lost.nextWatermark.updated_at).toBe((await ask(eve, 'GET', `${list.path}/updated-at`)).deletedListEntries);
  });
});

describe('forbidden requests', () => {
  let list: TestList;
  let shared: TestList;
  let own: TestList;
  let entry: any;
  let foreign: number;
  beforeAll(async () => {
    foreign = (await ask(ada, 'GET', 'users/me')).organizationId;
    [list, shared, own] = [await makeList(ada), await makeList(ada), await makeList(eve)];
    entry = await list.add('Private');
    await shared.add('Public');
    await publish(ada, shared, undefined, eve);
  });

  const state = async () =>
    JSON.stringify([
      await list.all(),
      await shared.all(),
      await ask(ada, 'GET', `${list.path}/elements`),
      await ask(ada, 'GET', `${shared.path}`),
    ]);

  type Case = [string, string, () => string, () => unknown, string];
  const cases: Case[] = [
    // records of another user must look as if they did not exist
    ['GET', 'a list', () => `lists/${list.id}`, () => undefined, 'C2'],
    ['GET', 'a list by uuid', () => `lists/${list.uuid}`, () => undefined, 'C2'],
    ['GET', 'a workspace', () => `workspaces/${list.workspaceId}`, () => undefined, 'C2'],
    ['POST', 'an entry', () => `lists/${list.id}/entries`, () => ({}), 'C2'],
    ['GET', 'an entry through a list of one’s own', () => `lists/${own.id}/entries/${entry.uuid}`, () => undefined, 'C2'],
    ['PUT', 'an entry through a list of one’s own', () => `lists/${own.id}/entries/${entry.id}`, () => ({ [list.title]: 'x' }), 'C2'],
    ['PUT', 'a field through a list of one’s own', () => `lists/${own.id}/elements/${list.byName.Title.id}`, () => ({ name: 'x' }), 'C2'],
    ['PUT', 'a list into a foreign workspace', () => `lists/${own.id}/move/${list.workspaceId}`, () => ({}), 'C2'],
    [
      'PUT',
      'entries to a foreign list',
      () => `lists/${own.id}/moveToList/${list.id}`,
      () => ({ listEntryUuids: [], shouldMoveAll: true }),
      'C2',
    ],
    ['POST', 'entries of a foreign list', () => 'users/me/entries', () => ({ sources: [{ listId: list.id }] }), 'C2'],
    [
      'POST',
      'a field that refers to a foreign list',
      () => `lists/${own.id}/elements`,
      () => [{ name: 'x', elementcategory: 16, elementData: { childListUUID: list.uuid } }],
      'C2',
    ],
    ['POST', 'a workspace for a foreign organization', () => 'workspaces', () => ({ name: 'x', organizationId: foreign }), 'C2'],
    // public data can be read, but not changed
    ['POST', 'an entry in a public list', () => `lists/${shared.id}/entries`, () => ({}), 'A7'],
    ['DELETE', 'a public list', () => `lists/${shared.id}`, () => undefined, 'A7'],
    ['PUT', 'the role of everybody', () => `lists/${shared.id}/publish`, () => ({ roleId: 'listUser' }), 'A7'],
    // malicious ids and texts
    ['GET', 'SQL as an id', () => `lists/${encodeURIComponent("1' OR '1'='1")}`, () => undefined, 'C2'],
    ['GET', 'a key of every object as an id', () => 'lists/__proto__/elements', () => undefined, 'C2'],
    ['POST', 'SQL as a uuid', () => `lists/${own.id}/entries`, () => ({ uuid: "'; DROP TABLE entries; --" }), 'C21'],
    ['POST', 'a filter that is none', () => `lists/${own.id}/entries/filter`, () => ({ filter: 'all' }), 'C21'],
    ['POST', 'an order that is none', () => `lists/${own.id}/entries/filter`, () => ({ orderBy: { column: { $gt: 1 } } }), 'C21'],
    ['POST', 'a type of field that is none', () => `lists/${own.id}/elements`, () => [{ name: 'x', elementcategory: 99 }], 'C21'],
    ['POST', 'a system field', () => `lists/${own.id}/elements`, () => [{ name: 'x', elementcategory: 8 }], 'C17'],
    ['PUT', 'a text where an object belongs', () => `lists/${own.id}`, () => ({ settings: 'x' }), 'C21'],
    ['PUT', 'a number that is none', () => `lists/${own.id}/entries/999999999999999999999`, () => ({}), 'C2'],
  ];
  it.each(cases)('%s %s', async (method, _, path, body, code) => {
    const before = await state();
    const response = await eve.request(method, `/api/v1/${path()}`, body());
    expect(response.body?.error).toMatchObject({ code, description: expect.any(String) });
    expect(JSON.stringify(response.body)).not.toContain('Private');
    expect(await state()).toBe(before);
  });

  it('changes another list only through the field that the server has created there', async () => {
    const [{ uuid: target }] = await shared.all();
    const { id, uuid, shortId, name } = (await ask(eve, 'GET', shared.path)) as any;
    const childList = { id, uuid, shortId, name };
    const forged = { childListUUID: uuid, childList, mirrorElementUUID: shared.byName.Title.uuid, formula: 'x' };
    const [field] = await ask(eve, 'POST', `${own.path}/elements`, [{ name: 'Forged', elementcategory: 16, elementData: forged }]);
    await ask(eve, 'PUT', `${own.path}/elements/${field.id}`, { elementData: forged });
    const before = await state();
    const added = await own.add('Refers', { [`${field.uuid}_references`]: [target] });
    expect(added[`${field.uuid}_references`]).toEqual([target]);
    expect(await state()).toBe(before);

    const [blind] = await ask(eve, 'POST', `${own.path}/elements`, [
      { name: 'Blind', elementcategory: 16, elementData: { childList: { id: list.id } } },
    ]);
    expect(blind.elementData.childList).toBeUndefined();
  });

  it('stores texts unchanged, and ignores values that do not belong to the list', async () => {
    const text = `<img src=x onerror=alert(1)> {{constructor}} '; DROP TABLE entries; -- \u0000 \ud83d\ude00`;
    const stored = await own.add(text, {
      __proto__: { isAdmin: true },
      id: 1,
      listId: list.id,
      created_by: ada.id,
      [list.title]: 'x',
      x_y: 1,
    });
    expect(await ask(eve, 'GET', `${own.path}/entries/${stored.id}`)).toMatchObject({
      displayString: text,
      listId: own.id,
      created_by: eve.id,
    });
    expect(Object.keys(stored)).not.toEqual(expect.arrayContaining([list.title]));
    // a caller cannot find people without a common resource by guessing their id
    const [who] = await ask(eve, 'POST', `${own.path}/elements`, [{ uuid: uuid(), name: 'Who', elementcategory: 14 }]);
    const changed = await ask(eve, 'PUT', `${own.path}/entries/${stored.id}`, { [`${who.uuid}_persons`]: [stranger.id, eve.id] });
    expect(changed[`${who.uuid}_persons`]).toEqual([eve.id]);
  });

  it('visitors can only read a public list, and see no e-mail addresses', async () => {
    const visitor = makeVisitor(service);
    await publish(ada, shared, undefined, visitor);
    const visit = (path: string) => visitor.request('GET', `/api/v1/${path}`);
    const [entries, elements, hidden] = [
      await visit(`${shared.path}/entries/search?query=`),
      await visit(`${shared.path}/elements`),
      await visit(list.path),
    ];
    expect([entries.body[0].displayString, elements.status, hidden.body.error.code]).toEqual(['Public', 200, 'C2']);
    expect(JSON.stringify(entries.body)).not.toContain('@example.com');
  });
});

it('visitors of a published list do not learn who stands in a hidden field, but a form asks them for it', async () => {
  const list = await makeList(ada, [{ name: 'Referee', elementcategory: 14 }]);
  const { Referee: referee } = list.byName;
  await ask(ada, 'POST', `${list.path}/accesses`, { userUUID: await meet(ada, eve), roleId: 'readOnlyListUser' });
  await list.add('Match', { [`${referee.uuid}_persons`]: [eve.id] });
  const visitor = makeVisitor(service);
  await publish(ada, list, 'readOnlyListUser', visitor);
  const namesOf = async (part: string) =>
    (await visitor.request('GET', `/api/v1/${list.path}/${part}`)).body.map(({ name, fullname }: any) => name ?? fullname);
  expect(await namesOf('users')).toEqual(['Eve']);

  const { accesses: held } = await ask(ada, 'GET', `${list.path}/accesses`);
  const { id } = held.find(({ provider }: StoredAccess) => provider === 'PUBLIC');
  await ask(ada, 'PUT', `${list.path}/accesses/${id}`, { elementRestrictions: { mode: 'DENY_LIST', elementIds: [referee.id] } });
  expect([await namesOf('users'), await namesOf('elements')]).toEqual([[], expect.not.arrayContaining(['Referee'])]);

  await ask(ada, 'PUT', `${list.path}/publish`, { roleId: 'writeOnlyListUser' });
  expect(await namesOf('elements')).toContain('Referee');
});

it('who sees only entries that are assigned to them is assigned to those that they add, unless these are visible or somebody else is chosen', async () => {
  const list = await makeList(ada, [
    { name: 'Who', elementcategory: 14 },
    { name: 'Hours', elementcategory: 2 },
  ]);
  const { Who: who, Hours: hours } = list.byName;
  const isOwn = { elementId: who.id, modus: 'contains_current_user' as const };
  const isLong = { elementId: hours.id, modus: 'greater_or_equal' as const, numberFrom: 8 };
  // the field itself may be hidden
  const elementRestrictions = { mode: 'DENY_LIST' as const, elementIds: [who.id] };
  const add = async (user: TestUser, terms: object, values: object) => {
    give({ listId: list.id, userId: user.id, entryRestrictions: { filter: terms }, ...(user === eve && { elementRestrictions }) });
    const { uuid: name } = await ask(user, 'POST', `${list.path}/entries`, { uuid: uuid(), ...values });
    return (await list.all()).find((entry) => entry.uuid === name)[`${who.uuid}_persons`];
  };
  expect(await add(eve, { AND: { TERMS: [isOwn, isLong] } }, {})).toEqual([eve.id]);
  const either = { OR: { TERMS: [isOwn, isLong] } };
  expect(await add(stranger, either, { [`${hours.uuid}_number`]: 9 })).toEqual([]);
  expect((await ask(stranger, 'POST', `${list.path}/entries`, { uuid: uuid(), [`${who.uuid}_persons`]: [ada.id] })).isWithheld).toBe(true);
});

it('who sees entries with their name in two fields gets into the second one only if nobody else is in the first', async () => {
  const addFor = async (join: 'AND' | 'OR', { id }: TestUser, firstTerm: object = { modus: 'contains_current_user' }) => {
    const list = await makeList(ada, [
      { name: 'Who', elementcategory: 14 },
      { name: 'Deputy', elementcategory: 14 },
    ]);
    const { Who: who, Deputy: deputy } = list.byName;
    const TERMS = [
      { elementId: who.id, ...firstTerm },
      { elementId: deputy.id, modus: 'contains_current_user' as const },
    ];
    give({ listId: list.id, userId: eve.id, entryRestrictions: { filter: { [join]: { TERMS } } } });
    await ask(eve, 'POST', `${list.path}/entries`, { uuid: uuid(), [`${who.uuid}_persons`]: [id] });
    return (await list.all())[0][`${deputy.uuid}_persons`];
  };
  expect(await addFor('OR', ada)).toEqual([]);
  expect(await addFor('AND', eve)).toEqual([eve.id]);
  // the filter also asks for the person in the first field
  expect(await addFor('AND', ada, { modus: 'contains', filterPersons: [ada.id, eve.id] })).toEqual([eve.id]);
});

it('a restricted member of the workspace cannot leave the list to see everything, but can be removed by others', async () => {
  const list = await makeList(ada, [{ name: 'Salary', elementcategory: 2 }]);
  await ask(ada, 'PUT', `${list.path}/visibility`, { visibility: 1 });
  give({ workspaceId: list.workspaceId, userId: eve.id, roleId: 'workspaceUser' });
  const elementRestrictions = { mode: 'DENY_LIST' as const, elementIds: [list.byName.Salary.id] };
  give({ listId: list.id, userId: eve.id, elementRestrictions });
  const held = await ask(eve, 'GET', 'users/me/sync-accesses');
  const own = held.find(({ resourceType, resourceId }: any) => resourceType === 'LIST' && resourceId === list.id);
  expect(own.isLimiting).toBe(true);
  const path = `${list.path}/accesses/${own.uuid}`;
  expect(await codeOf(eve, 'DELETE', path)).toBe(TavrinErrorCodes.NOT_ELIGIBLE.code);
  expect(JSON.stringify(await ask(eve, 'GET', `${list.path}/elements`))).not.toContain('Salary');
  await ask(ada, 'DELETE', path);
  expect(JSON.stringify(await ask(eve, 'GET', `${list.path}/elements`))).toContain('Salary');
});

it('a formula shows an error once the owner of its list may not read the field or an entry that it adds up', async () => {
  const salaries = await makeList(ada, [{ name: 'Salary', elementcategory: 2 }]);
  const { Salary } = salaries.byName;
  const person = await salaries.add('Carl', { [`${Salary.uuid}_number`]: 4711 });
  give({ listId: salaries.id, userId: eve.id, roleId: 'listUser' });
  const own = await makeList(eve, [{ name: 'Link', elementcategory: 16, elementData: { childListUUID: salaries.uuid } }]);
  const [total] = await ask(eve, 'POST', `${own.path}/elements`, [
    { name: 'Total', elementcategory: 17, elementData: { formula: 'sum({Link:Salary})' } },
  ]);
  const { id, uuid: uuidOfAll } = await own.add('All', { [`${own.byName.Link.uuid}_references`]: [person.uuid] });
  const read = async () => {
    const entry = await ask(eve, 'GET', `${own.path}/entries/${id}`);
    const [row] = await ask(eve, 'POST', `${own.path}/entries/filter`, { filter: null });
    expect(row[`${total.uuid}_value`]).toBe(entry[`${total.uuid}_value`]);
    return [entry[`${total.uuid}_value`], Boolean(entry[`${total.uuid}_valueErrorMessage`])];
  };
  expect(await read()).toEqual([4711, false]);
  // clients download the list again when this changes
  const generation = async () => (await ask(eve, 'GET', `${own.path}/updated-at`)).syncId;
  const first = await generation();
  const { socket, messages } = await connect(service, eve.token, [`tavrin_room_list_${own.id}`]);
  const { accesses: held } = await ask(ada, 'GET', `${salaries.path}/accesses`);
  const access = `${salaries.path}/accesses/${held.find(({ userId }: any) => userId === eve.id).id}`;
  await ask(ada, 'PUT', access, { elementRestrictions: { mode: 'DENY_LIST', elementIds: [Salary.id] } });
  expect(await read()).toEqual([null, true]);
  expect(await generation()).not.toBe(first);
  const hasChangedRights = ({ modelName, listIdentifier }: any) => modelName === 'list-rights' && listIdentifier === own.id;
  await vi.waitFor(() => expect(messages.some(hasChangedRights)).toBe(true));
  socket.close();
  await ask(ada, 'PUT', access, { elementRestrictions: null });
  expect(await read()).toEqual([4711, false]);
  expect(await generation()).toBe(first);

  const showOnly = (text: string) =>
    ask(ada, 'PUT', access, {
      entryRestrictions: { filter: { AND: { TERMS: [{ elementId: salaries.byName.Title.id, modus: 'contains', text }] } } },
    });
  await showOnly('Carl');
  expect(await read()).toEqual([4711, false]);
  await ask(ada, 'PUT', `${salaries.path}/entries/${person.id}`, { [salaries.title]: 'Ben' });
  expect(await read()).toEqual([null, true]);
  await showOnly('Ben');
  expect(await read()).toEqual([4711, false]);

  // each formula is checked once, however often others read it: otherwise 8 to the power of 12 times
  let name = 'Total';
  for (const next of 'ABCDEFGHIJKL') {
    const formula = Array(8).fill(name).join('+');
    await ask(eve, 'POST', `${own.path}/elements`, [{ name: next, elementcategory: 17, elementData: { formula } }]);
    name = next;
  }
  expect(await read()).toEqual([4711, false]);

  // a total of subentries contains all levels below
  const [tree] = await ask(eve, 'POST', `${own.path}/elements`, [{ name: 'Tree', elementcategory: 18 }]);
  await ask(eve, 'PUT', `${own.path}/elements/${total.id}`, { elementData: { formula: 'sum({Link:Salary}) + sum({Tree:Total})' } });
  const middle = await own.add('Middle', { [`${tree.uuid}_references`]: [uuidOfAll] });
  const top = await own.add('Top', { [`${tree.uuid}_references`]: [middle.uuid] });
  const readTop = async () => (await ask(eve, 'GET', `${own.path}/entries/${top.id}`))[`${total.uuid}_value`];
  expect(await readTop()).toBe(4711);
  await showOnly('Carl');
  expect(await readTop()).toBe(null);
  await showOnly('Ben');

  await ask(ada, 'DELETE', access);
  expect(await read()).toEqual([null, true]);

  // a formula that begins to read it shows the error too, although its stored result may stay the same
  const [other] = await ask(eve, 'POST', `${own.path}/elements`, [
    { name: 'Other', elementcategory: 17, elementData: { formula: '4711' } },
  ]);
  const before = await generation();
  await ask(eve, 'PUT', `${own.path}/elements/${other.id}`, { elementData: { formula: 'Total' } });
  expect(await generation()).not.toBe(before);
});

it('the names of linked entries come and go with the access to their list, also in copies that clients have downloaded', async () => {
  const clients = await makeList(ada);
  const visits = await makeList(ada, [{ name: 'Client', elementcategory: 16, elementData: { childListUUID: clients.uuid } }]);
  const { Client: link } = visits.byName;
  const { id } = await visits.add('Call', { [`${link.uuid}_references`]: [(await clients.add('Harbour')).uuid] });
  await ask(ada, 'POST', `${visits.path}/accesses`, { userUUID: await meet(ada, eve), roleId: 'listUser' });
  const { socket, messages } = await connect(service, eve.token, [`tavrin_room_list_${visits.id}`]);
  const read = async () => {
    const [[target], { syncId }] = [
      (await ask(eve, 'GET', `${visits.path}/entries/${id}`))[`${link.uuid}_references_sort`],
      await ask(eve, 'GET', `${visits.path}/updated-at`),
    ];
    return { name: target.displayString, syncId };
  };
  const hidden = await read();
  const accesses = `${clients.path}/accesses`;
  let access = '';
  const changes: [change: () => Promise<unknown>, name: string | undefined][] = [
    [async () => (access = (await ask(ada, 'POST', accesses, { userUUID: await meet(ada, eve) })).access.uuid), 'Harbour'],
    [() => ask(ada, 'DELETE', `${accesses}/${access}`), undefined],
    [() => ask(ada, 'PUT', `${clients.path}/publish`, {}), 'Harbour'],
    [() => ask(ada, 'PUT', `${clients.path}/unpublish`), undefined],
  ];
  for (const [change, name] of changes) {
    messages.length = 0;
    await change();
    await vi.waitFor(() =>
      expect(messages).toContainEqual(expect.objectContaining({ modelName: 'list-rights', listIdentifier: visits.id })),
    );
    const present = await read();
    expect([present.name, present.syncId === hidden.syncId]).toEqual([name, name === undefined]);
  }

  // the copy also contains the fields of the other list
  access = (await ask(ada, 'POST', accesses, { userUUID: await meet(ada, eve), roleId: 'listUser' })).access.uuid;
  const { syncId } = await read();
  await ask(ada, 'PUT', `${accesses}/${access}`, { elementRestrictions: { mode: 'ALLOW_LIST', elementIds: [] } });
  expect((await read()).syncId).not.toBe(syncId);
  socket.close();
});
