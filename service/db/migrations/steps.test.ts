import { randomBytes } from 'node:crypto';
import { readFileSync, rmSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import type { DatabaseSyncInstance } from '@photostructure/sqlite';
import { mapValues, pick } from 'lodash-es';
import { expect, onTestFinished, test } from 'vitest';
import { CODES } from '../../../src/shared/records';
import { request, signUp, startService, type TestUser } from '../../../tests/fixtures/service';
import { categoryIdOf } from '../../lists/elements';
import { ask, asStep, codeOf, makeList, meet, uuid } from '../../testing';
import { hashKey } from '../database';
import { databaseFile, engine } from '../dataFolder';
import { steps } from './steps';

/** Starts a server whose data can be brought back into the form that it had before all steps. The next server converts it. */
async function startWithFormer(...names: string[]) {
  const first = await startService({ keep: true });
  const { folder } = first;
  let isOpen = true;
  const people = await Promise.all(names.map((name) => signUp(first, name)));
  async function restart(bringBack: (database: DatabaseSyncInstance) => void = () => {}): Promise<void> {
    if (isOpen) await first.close();
    isOpen = false;
    const database = new (engine().DatabaseSync)(databaseFile(folder));
    database.exec('PRAGMA user_version = 0');
    bringBack(database);
    database.close();
    const { url, close: closeNext } = await startService({ folder });
    onTestFinished(closeNext);
    for (const user of people) {
      const authorization = `Bearer ${user.token}`;
      user.request = (method, path, body, headers) => request(url, method, path, body, { authorization, ...headers });
    }
  }
  return { folder, people, restart };
}

const day = (offset: number) => new Date(Date.now() + offset * 86_400_000).toISOString().slice(0, 10);
const setIn = (database: DatabaseSyncInstance, table: string, id: number, path: string, value: unknown) =>
  database.prepare(`UPDATE "${table}" SET data = json_set(data, ?, json(?)) WHERE id = ?`).run(path, JSON.stringify(value), id);
const dropFrom = (database: DatabaseSyncInstance, table: string, path: string) =>
  database.prepare(`UPDATE "${table}" SET data = json_remove(data, ?)`).run(path);

test('a new folder has taken all steps, and a server refuses one that knows more of them than itself', async () => {
  const service = await startService({ keep: true });
  await service.close();
  const database = new (engine().DatabaseSync)(databaseFile(service.folder));
  expect(database.prepare('PRAGMA user_version').get()).toEqual({ user_version: steps.length });
  database.exec(`PRAGMA user_version = ${steps.length + 1}`);
  database.close();
  const start = startService({ folder: service.folder, keep: true });
  await expect(start).rejects.toThrow(`needs a newer server, which knows version ${steps.length + 1}`);
  rmSync(service.folder, { recursive: true });
});

test('a wrong key is refused for a database that does not name its own, and a new key works once the database names it', async () => {
  const { folder, restart } = await startWithFormer('Ada');
  const file = join(folder, 'key');
  const newKey = randomBytes(readFileSync(file).length);
  writeFileSync(file, newKey);
  await expect(restart((database) => database.exec('DROP TABLE IF EXISTS keys'))).rejects.toThrow('belongs to another database');
  await restart((database) => {
    database.exec('CREATE TABLE keys (hash TEXT NOT NULL)');
    database.prepare('INSERT INTO keys VALUES (?)').run(hashKey(newKey));
  });
});

test('moved entries name where they are, and a change of many entries can still be undone', async () => {
  const { people, restart } = await startWithFormer('Ada');
  const [ada] = people;
  const [from, to] = [await makeList(ada, [{ name: 'Count', elementcategory: 2 }]), await makeList(ada)];
  const entry = await from.add('Lamp');
  const [moved] = await ask(ada, 'PUT', `${from.path}/moveToList/${to.id}`, { listEntryUuids: [entry.uuid] });
  await from.add('Vase', { [`${from.byName.Count.uuid}_number`]: 1 });
  const step = uuid();
  const change = { listEntryUuids: [], selectAll: true, value: 2 };
  await ask(ada, 'PUT', `${from.path}/elements/${from.byName.Count.id}/entries/filter/set`, change, asStep(step));
  const count = async () => (await from.byTitle()).Vase[`${from.byName.Count.uuid}_number`];
  expect(await count()).toBe(2);
  await restart((database) => {
    dropFrom(database, 'entries', '$.movedTo');
    database.exec(
      `UPDATE "entrySteps" SET data = json_set(data, '$.values', json(data -> '$.values[0]')) WHERE data ->> '$.values' IS NOT NULL`,
    );
  });
  expect(await ask(ada, 'GET', `entries/${entry.uuid}/moved`)).toMatchObject({ entryAllId: moved.shortId });
  await ask(ada, 'PUT', `${from.path}/entries/undo-step`, {}, asStep(uuid(), step));
  expect(await count()).toBe(1);
});

test('results of formulas lose the remainder of binary fractions, and entries keep the newer texts beside them', async () => {
  const { people, restart } = await startWithFormer('Ada');
  const [ada] = people;
  const list = await makeList(ada, [
    { name: 'Amount', elementcategory: categoryIdOf('Number') },
    { name: 'Third', elementcategory: categoryIdOf('Formula'), elementData: { formula: 'Amount / 3' } },
    { name: 'Parts', elementcategory: categoryIdOf('Subentries') },
  ]);
  const [amount, third] = [`${list.byName.Amount.uuid}_number`, `${list.byName.Third.uuid}_value`];
  const path = `${list.byName.Parts.uuid}_path`;
  // SQLite reads the last one as an integer that does not fit into a number
  const given = {
    Rest: 5.551115123125783e-17,
    Sum: 0.30000000000000004,
    Third: 0.3333333333333333,
    Small: 2e-10,
    Large: 1219326312114007000,
  };
  const ids: Record<string, number> = {};
  for (const title of Object.keys(given)) ids[title] = (await list.add(title, { [amount]: 1 })).id;
  const before = await list.byTitle();
  const readSyncId = async () => (await ask(ada, 'GET', `${list.path}/updated-at`)).syncId;
  const syncId = await readSyncId();
  await restart((database) => {
    for (const [title, value] of Object.entries(given)) setIn(database, 'entries', ids[title], `$."${third}"`, value);
    const texts = JSON.stringify({ updated_at: before.Rest.updated_at, [path]: '0042' });
    database.prepare('INSERT INTO entries_texts VALUES (?, ?, ?, ?)').run(ids.Rest, list.id, before.Rest.updated_at, texts);
  });
  const after = await list.byTitle();
  expect(mapValues(pick(after, Object.keys(given)), third)).toEqual({ ...given, Rest: 0, Sum: 0.3 });
  expect(after.Rest[path]).toBe('0042');
  // nobody has changed the entries, so only a new identifier makes clients download the list again
  expect(mapValues(after, 'updated_at')).toEqual(mapValues(before, 'updated_at'));
  expect(await readSyncId()).not.toBe(syncId);
});

test('links that all members of a list have shared work until one of them may not use them any more', async () => {
  const { people, restart } = await startWithFormer('Ada', 'Bob');
  const [ada, bob] = people;
  const list = await makeList(ada);
  await ask(ada, 'PUT', list.path, { settings: { iCalLink: { hash: 'shared' } } });
  const { access } = await ask(ada, 'POST', `${list.path}/accesses`, { userUUID: await meet(ada, bob), roleId: 'listAdmin' });
  await restart((database) => dropFrom(database, 'lists', '$.settings.iCalLink.userIds'));
  const read = async () => (await ada.request('GET', `/api/v1/${list.path}/ical/shared`)).status;
  expect(await read()).toBe(200);
  await ask(ada, 'DELETE', `${list.path}/accesses/${access.uuid}`);
  expect(await read()).toBe(404);
});

test('accesses that were given to those who left a group end, and those of former owners stay', async () => {
  const { people, restart } = await startWithFormer('Olga', 'Eve', 'Lea');
  const [owner, eve, lea] = people;
  const list = await makeList(owner, [{ name: 'Salary', elementcategory: 2 }]);
  await ask(owner, 'PUT', `${list.path}/visibility`, { visibility: 1 });
  for (const user of [eve, lea]) await ask(owner, 'POST', `workspaces/${list.workspaceId}/accesses`, { userUUID: await meet(owner, user) });
  // Lea is a former owner who may only read now
  await ask(owner, 'PUT', `${list.path}/owner/${lea.id}`);
  await ask(lea, 'PUT', `${list.path}/owner/${owner.id}`);
  const { accesses } = await ask(owner, 'GET', `${list.path}/accesses`);
  const ofLea = accesses.find(({ userId }: any) => userId === lea.id);
  await ask(owner, 'PUT', `${list.path}/accesses/${ofLea.id}`, { roleId: 'readOnlyListUser' });
  await restart((database) => {
    // at this time, nothing else has happened
    const then = `${day(-1)}T12:00:00.000Z`;
    const stamps = { created_at: then, updated_at: then, deprecated_at: null };
    const insert = (table: string, record: object) =>
      database.prepare(`INSERT INTO "${table}" (data) VALUES (?)`).run(JSON.stringify({ ...stamps, uuid: uuid(), ...record }));
    insert('activities', { type: CODES.activityTypes.REMOVED_USER_FROM_GROUP, organizationId: 1 });
    const elementRestrictions = { mode: 'DENY_LIST', elementIds: [list.byName.Salary.id] };
    insert('accesses', { listId: list.id, userId: eve.id, roleId: 'readOnlyListUser', elementRestrictions });
  });
  const rights = async (user: TestUser) => {
    const names = (await ask(user, 'GET', `${list.path}/elements`)).map(({ name }: any) => name);
    return [names.includes('Salary'), await codeOf(user, 'POST', `${list.path}/entries`, {})];
  };
  // Eve writes again by the workspace, and the field stays hidden
  expect([await rights(eve), await rights(lea)]).toEqual([
    [false, undefined],
    [true, 'A7'],
  ]);
});

test('what a group hid stays hidden from members who administer the workspace, unless its access added to that', async () => {
  const { people, restart } = await startWithFormer('Olga', 'Eve');
  const [owner, eve] = people;
  const userUUID = await meet(owner, eve);
  const organization = `organizations/${(await ask(owner, 'GET', 'users/me')).organizationId}`;
  await ask(owner, 'POST', `${organization}/members`, { userId: eve.id });
  const { group } = await ask(owner, 'POST', `${organization}/groups`, { name: 'Interns' });
  await ask(owner, 'POST', `${organization}/groups/${group.id}/users`, { userId: eve.id });
  const share = async () => {
    const list = await makeList(owner, [{ name: 'Salary', elementcategory: 2 }]);
    await ask(owner, 'PUT', `${list.path}/visibility`, { visibility: 1 });
    await ask(owner, 'POST', `workspaces/${list.workspaceId}/accesses`, { userUUID, roleId: 'workspaceAdmin' });
    const elementRestrictions = { mode: 'DENY_LIST', elementIds: [list.byName.Salary.id] };
    const given = { groupUUID: group.uuid, roleId: 'readOnlyListUser', elementRestrictions };
    return { list, access: (await ask(owner, 'POST', `${list.path}/accesses`, given)).access };
  };
  const [replacing, adding] = [await share(), await share()];
  await restart((database) => void setIn(database, 'accesses', adding.access.id, '$.addsToWorkspace', true));
  const seesSalary = async ({ list }: typeof adding) => JSON.stringify(await ask(eve, 'GET', `${list.path}/elements`)).includes('Salary');
  expect([await seesSalary(replacing), await seesSalary(adding)]).toEqual([false, true]);
});

test('recurrences go on with their reminders, and those that had ended wait until their newest entry is restored', async () => {
  const { people, restart } = await startWithFormer('Max');
  const [max] = people;
  const list = await makeList(max, [{ name: 'Day', elementcategory: 4 }]);
  const field = list.byName.Day;
  const start = async (title: string) => {
    const entry = await list.add(title, { [`${field.uuid}_date`]: day(2) });
    const reminder = { uuid: uuid(), listId: list.id, elementId: field.id, entryId: entry.id, offset: '1 day' };
    await ask(max, 'POST', 'users/me/reminders', { reminders: [reminder] });
    const rule = { type: 'auto', frequency: 'weekly', interval: 1, count: 3, dateTimeStart: null, timezone: 'UTC' };
    const { id } = await ask(max, 'POST', `${list.path}/elements/${field.id}/entries/${entry.id}/recurrence/rules`, rule);
    return { entry, id };
  };
  const [going, ended, paused] = [await start('Water'), await start('Rent'), await start('Tax')];
  const second = await ask(max, 'POST', `${list.path}/recurrence/rules/${going.id}/occurrences`, { sequence: 1 });
  for (const { entry } of [ended, paused]) await ask(max, 'DELETE', `${list.path}/entries/${entry.uuid}`);
  await restart((database) => {
    setIn(database, 'recurrenceRules', paused.id, '$.isPaused', true);
    dropFrom(database, 'entries', '$.occurrence.countsFrom');
    // as if the second entry had come in its turn
    setIn(database, 'recurrenceRules', going.id, '$.nextSequence', 2);
    database.prepare(`DELETE FROM reminders WHERE data ->> 'entryId' = ?`).run(second.id);
  });
  const readComing = async () => {
    const span = {
      sources: [{ listId: list.id, dateElementId: field.id }],
      dateFrom: `${day(5)}T00:00:00.000Z`,
      dateTo: `${day(12)}T00:00:00.000Z`,
    };
    const { virtualOccurrences } = await ask(max, 'POST', 'users/me/entries/calendar', span);
    return virtualOccurrences.map(({ displayString }: any) => displayString).sort();
  };
  expect(await readComing()).toEqual([]);
  const reminded = (await ask(max, 'GET', 'users/me/reminders')).map(({ entryId }: any) => entryId);
  expect(reminded).toEqual([going.entry.id, second.id]);
  for (const { entry } of [ended, paused]) await ask(max, 'PUT', `${list.path}/entries/${entry.uuid}/restore`);
  expect(await readComing()).toEqual(['Rent', 'Tax']);
});

test('entries of a recurrence that were there before their day do not decide about the coming ones', async () => {
  const { people, restart } = await startWithFormer('Ada');
  const [ada] = people;
  const list = await makeList(ada, [{ name: 'Day', elementcategory: 4 }]);
  const field = list.byName.Day;
  const entry = await list.add('Call', { [`${field.uuid}_date`]: day(-3) });
  const given = { type: 'auto', frequency: 'daily', interval: 1, dateTimeStart: null, timezone: 'UTC' };
  const { id } = await ask(ada, 'POST', `${list.path}/elements/${field.id}/entries/${entry.id}/recurrence/rules`, given);
  const open = (sequence: number) => ask(ada, 'POST', `${list.path}/recurrence/rules/${id}/occurrences`, { sequence });
  const rename = ({ uuid }: { uuid: string }, title: string) => ask(ada, 'PUT', `${list.path}/entries/${uuid}`, { [list.title]: title });
  const [inTurn, opened, ahead] = [await open(1), await open(2), await open(4)];
  await restart((database) => {
    dropFrom(database, 'entries', '$.occurrence.countsFrom');
    dropFrom(database, 'entries', '$.occurrence.isException');
    setIn(database, 'recurrenceRules', id, '$.released', [2, 3]);
    setIn(database, 'recurrenceRules', id, '$.nextSequence', 5);
  });
  await rename(opened, 'Late call');
  await rename(ahead, 'No call');
  await rename(inTurn, 'Meeting');
  const span = { dateFrom: `${day(0)}T00:00:00.000Z`, dateTo: `${day(2)}T23:59:59.000Z` };
  const { listEntries, virtualOccurrences } = await ask(ada, 'POST', 'users/me/entries/calendar', {
    sources: [{ listId: list.id, dateElementId: field.id }],
    ...span,
  });
  const titles = [...listEntries, ...virtualOccurrences].map(({ displayString, occurrence }) => [occurrence.sequence, displayString]);
  // the third date was cancelled for good
  expect(titles).toEqual([
    [4, 'No call'],
    [5, 'Meeting'],
  ]);
});

test('users of the task edition get a list for tasks, unless they have done without theirs', async () => {
  const { people, restart } = await startWithFormer('Ada', 'Ben');
  const readLists = (user: TestUser) => ask(user, 'GET', 'users/me/workspacesWithLists');
  for (const user of people) {
    await ask(user, 'POST', 'users/me/app-instances', { appType: 'pemmo' });
    const [workspace] = await readLists(user);
    await ask(user, 'DELETE', `workspaces/${workspace.id}`);
  }
  const [ada, ben] = people;
  await restart((database) => void setIn(database, 'users', ada.id, '$.hadInbox', true));
  expect([await readLists(ada), await readLists(ben)]).toMatchObject([[], [{ lists: [{ name: 'Inbox' }] }]]);
});

test('totals follow references whose other side was deleted for good', async () => {
  const { people, restart } = await startWithFormer('Ada');
  const [ada] = people;
  const customers = await makeList(ada);
  const link = { name: 'Customer', elementcategory: categoryIdOf('References'), elementData: { childListUUID: customers.uuid } };
  const orders = await makeList(ada, [{ name: 'Price', elementcategory: categoryIdOf('Number') }, link]);
  const formula = { name: 'Total', elementcategory: categoryIdOf('Formula'), elementData: { formula: 'Sum({Things:Price})' } };
  const [total] = await ask(ada, 'POST', `${customers.path}/elements`, [formula]);
  const mirror = (await ask(ada, 'GET', `${customers.path}/elements`)).find(({ name }: any) => name === 'Things');
  const customer = await customers.add('Ann');
  const order = await orders.add('Desk', { [`${orders.byName.Customer.uuid}_references`]: [customer.uuid] });
  for (const state of ['elements', 'deprecated-elements'])
    await ask(ada, 'DELETE', `${orders.path}/${state}/${orders.byName.Customer.uuid}`);
  await restart((database) => void setIn(database, 'elements', mirror.id, '$.elementData.mirrorElementUUID', orders.byName.Customer.uuid));
  await ask(ada, 'PUT', `${orders.path}/entries/${order.uuid}`, { [`${orders.byName.Price.uuid}_number`]: 5 });
  expect((await ask(ada, 'GET', `${customers.path}/entries/${customer.uuid}`))[`${total.uuid}_value`]).toBe(5);
});

test('files that a text of another list shows are open to its people, unless its writer could not read them', async () => {
  const { people, restart } = await startWithFormer('Ada', 'Ben', 'Eve');
  const [ada, ben, eve] = people;
  const [from, to, own] = [await makeList(ada, [{ name: 'Files', elementcategory: 15 }]), await makeList(ada), await makeList(eve)];
  await ask(ada, 'POST', `${to.path}/accesses`, { userUUID: await meet(ada, ben), roleId: 'listUser' });
  const files = [{ fileUrl: 'https://example.com/a.png', fileName: 'a.png', provider: 'link' }];
  const [{ shortId }] = await ask(ada, 'POST', `${from.path}/elements/${from.byName.Files.uuid}/fileLinks`, { files });
  const url = `${from.path}/files/${shortId}`;
  for (const list of [to, own]) await list.add(`<img src="/api/v1/${url}">`);
  await restart((database) => database.exec('DELETE FROM "filePlaces"'));
  expect([await codeOf(ben, 'GET', `${url}/model`), await codeOf(eve, 'GET', `${url}/model`)]).toEqual([undefined, 'C2']);
});

test('pictures that a text names by their number stay when their own list is deleted, unless its writer could not read them', async () => {
  const { people, restart } = await startWithFormer('Ada', 'Eve');
  const [ada, eve] = people;
  const [from, to, own] = [await makeList(ada, [{ name: 'Files', elementcategory: 15 }]), await makeList(ada), await makeList(eve)];
  const files = [{ fileUrl: 'https://example.com/a.png', fileName: 'a.png', provider: 'link' }];
  const [file] = await ask(ada, 'POST', `${from.path}/elements/${from.byName.Files.uuid}/fileLinks`, { files });
  const text = `<img src="/api/v1/${from.path}/files/${file.id}">`;
  for (const list of [to, own]) await list.add(text);
  await ask(ada, 'POST', `users/me/${to.path}/views`, { type: CODES.viewTypes.WIKI, settings: { mainTextData: { text } } });
  await restart((database) => void setIn(database, 'files', file.id, '$.isImage', true));
  expect((await own.all())[0].displayString).toContain(`/files/${file.id}"`);
  for (const path of [from.path, `deprecated-${from.path}`]) await ask(ada, 'DELETE', path);
  const url = (await to.all())[0][to.title].match(/lists.*files\/\w+/)[0];
  expect([await codeOf(ada, 'GET', `${url}/model`), await codeOf(eve, 'GET', `${url}/model`)]).toEqual([undefined, 'C2']);
  expect((await ask(ada, 'GET', `users/me/${to.path}/views`)).at(-1).settings.mainTextData.text).toContain(url);
});

test('values that the server cannot read are dropped, and all others stay', async () => {
  const { people, restart } = await startWithFormer('Ada');
  const [ada] = people;
  const list = await makeList(ada, [{ name: 'Price', elementcategory: categoryIdOf('Number') }]);
  await list.add('Desk', { [`${list.byName.Price.uuid}_number`]: 5 });
  const page = { key: 'a', title: 'You', controls: [] };
  const form = { type: CODES.viewTypes.FORM, settings: { pages: [page], captcha: 'none' } };
  const { id } = await ask(ada, 'POST', `users/me/${list.path}/views`, form);
  await restart((database) => {
    setIn(database, 'users', ada.id, '$.settings', { language: 5, decimalFormat: 2, soundEnabled: 5 });
    setIn(database, 'elements', list.byName.Price.id, '$.elementData.format', { name: 'currency' });
    setIn(database, 'elements', list.byName.Price.id, '$.elementData.currencyFormat', { symbol: { toString: 1 }, name: 'Euro' });
    setIn(database, 'views', id, '$.settings.pages', [null, page]);
  });
  expect((await ask(ada, 'GET', 'users/me')).settings).toEqual({ decimalFormat: 2, soundEnabled: 5 });
  expect((await ask(ada, 'GET', `users/me/${list.path}/views`)).at(-1).settings).toEqual(form.settings);
  expect((await ask(ada, 'GET', `${list.path}/simple-export`)).plain).toContain('5,00');
  const { elementData } = (await ask(ada, 'GET', `${list.path}/elements`)).find(({ name }: any) => name === 'Price');
  expect(elementData.currencyFormat).toEqual({ name: 'Euro' });
});

test('entries and fields that were permanently deleted before leave nothing to read', async () => {
  const { people, restart } = await startWithFormer('Ada');
  const [ada] = people;
  const list = await makeList(ada, [{ name: 'Age', elementcategory: categoryIdOf('Number') }]);
  const { Age } = list.byName;
  const [oak, elm] = [await list.add('Oak'), await list.add('Elm')];
  for (const { uuid: entry } of [oak, elm]) {
    await ask(ada, 'PUT', `${list.path}/entries/${entry}`, { [`${Age.uuid}_number`]: 4711 });
    await ask(ada, 'POST', `users/me/${list.path}/entries/${entry}/activities`, { message: 'Tall' });
  }
  const { DELETED_AT, CREATED_AT } = CODES.activityTypes;
  await restart((database) => {
    database
      .prepare(`UPDATE activities SET data = json_set(data, '$.type', ?) WHERE "type" = ? AND "listEntryId" = ?`)
      .run(DELETED_AT, CREATED_AT, oak.id);
    database.prepare('DELETE FROM entries WHERE id = ?').run(oak.id);
    database.prepare('DELETE FROM elements WHERE id = ?').run(Age.id);
  });
  const { activities } = await ask(ada, 'GET', `${list.path}/activities?limit=100`);
  expect(JSON.stringify(activities)).not.toMatch(/Oak|4711/);
  expect(activities.flatMap(({ message }: any) => message ?? [])).toEqual(['Tall']);
  expect(activities).toContainEqual(expect.objectContaining({ type: CODES.activityTypes.DELETED_ENTRIES, bulk_rowcount: 1 }));
});

test('a server starts although somebody has stored a form that it cannot read', async () => {
  const { people, restart } = await startWithFormer('Ada', 'Ben');
  const [ada, ben] = people;
  const [list, own] = [await makeList(ada, [{ name: 'Files', elementcategory: 15 }]), await makeList(ben)];
  await ask(ada, 'POST', `${list.path}/accesses`, { userUUID: await meet(ada, ben), roleId: 'writeOnlyListUser' });
  const files = [{ fileUrl: 'https://example.com/a.png', fileName: 'a.png', provider: 'link' }];
  const [{ shortId }] = await ask(ada, 'POST', `${list.path}/elements/${list.byName.Files.uuid}/fileLinks`, { files });
  // whether his text shows the picture depends on what the forms let him see
  await own.add(`<img src="/api/v1/files/${shortId}">`);
  const makeForm = () => ask(ada, 'POST', `users/me/${list.path}/views`, { type: CODES.viewTypes.FORM });
  const [one, other] = [await makeForm(), await makeForm()];
  await restart((database) => {
    setIn(database, 'views', one.id, '$.settings.pages', 'x');
    setIn(database, 'views', other.id, '$.settings.pages', { a: {} });
  });
  const seen = await ask(ben, 'GET', `users/me/${list.path}/views`);
  expect(seen.slice(-2).map(({ settings }: any) => settings.pages)).toEqual([[], [{}]]);
});
