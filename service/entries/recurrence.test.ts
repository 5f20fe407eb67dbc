import { afterAll, beforeAll, expect, it, vi } from 'vitest';
import { password, signUp, type TestService, type TestUser } from '../../tests/fixtures/service';
import { openDatabase } from '../db/database';
import { addFile, ask, asStep, codeOf, connect, makeList, meet, startWith, type TestList, uuid } from '../testing';
import { recurrenceRules } from './recurrence';

let service: TestService;
let ada: TestUser;
let eve: TestUser;
beforeAll(async () => {
  [service, ada, eve] = await startWith('Ada', 'Eve');
});
afterAll(() => service.close());

const HOUR = 3_600_000;
const DAY = 24 * HOUR;
const day = (offset: number) => new Date(Date.now() + offset * DAY).toISOString().slice(0, 10);
const rulesOf = (list: TestList, entry: any) => `${list.path}/elements/${list.byName.Day.id}/entries/${entry.id}/recurrence/rules`;
const daily = { type: 'auto', frequency: 'daily', interval: 1, dateTimeStart: null, timezone: 'UTC' };
const datesOf = async (list: TestList) =>
  (await list.all())
    .filter(({ deprecated_at }) => !deprecated_at)
    .map((entry) => [entry.occurrence?.sequence ?? null, entry[`${list.byName.Day.uuid}_date`]])
    .sort();

it('creates the next entry at the beginning of its day, and shows future ones in the calendar', async () => {
  const list = await makeList(ada, [
    { name: 'Day', elementcategory: 4 },
    { name: 'Count', elementcategory: 2 },
  ]);
  const key = list.byName.Day.uuid;
  // the third occurrence is due in two hours, on the same day in this time zone
  const start = new Date(Date.now() - 2 * DAY + 2 * HOUR).toISOString();
  const hours = new Date().getUTCHours();
  const timezone = hours < 12 ? 'UTC' : 'Etc/GMT+12';
  const entry = await list.add('Water', { [`${key}_date`]: start, [`${key}_hasTime`]: true, [`${list.byName.Count.uuid}_number`]: 5 });
  const socket = await connect(service, ada.token, [`tavrin_room_user_${ada.id}`]);
  const rule = await ask(ada, 'POST', rulesOf(list, entry), { ...daily, timezone });
  expect(await socket.next()).toMatchObject({ modelName: 'recurrence-rule', action: 'create', data: { id: rule.id } });
  socket.socket.close();
  expect(Object.keys(rule)).not.toEqual(expect.arrayContaining(['userId']));

  const span = {
    sources: [{ listId: list.id, dateElementId: list.byName.Day.id }],
    dateFrom: new Date().toISOString(),
    dateTo: `${day(3)}T23:59:59.999Z`,
  };
  const calendar = async () =>
    (await ask(ada, 'POST', 'users/me/entries/calendar', span)).virtualOccurrences.map(({ occurrence }: any) => occurrence.sequence);
  expect(await calendar()).toContain(3);
  // occurrences in the past are not created afterwards
  const due = new Date(Date.parse(start) + 2 * DAY).toISOString();
  await vi.waitFor(
    async () =>
      expect(await datesOf(list)).toEqual([
        [0, start],
        [2, due],
      ]),
    10_000,
  );
  const made = (await list.all()).find(({ occurrence }) => occurrence.sequence === 2);
  expect([made.displayString, made[`${list.byName.Count.uuid}_number`], made.created_by]).toEqual(['Water', 5, ada.id]);
  expect(await calendar()).not.toContain(2);

  const stored = await ask(ada, 'POST', `${list.path}/recurrence/rules/${rule.id}/occurrences`, { sequence: 4 });
  expect((await ask(ada, 'POST', `${list.path}/recurrence/rules/${rule.id}/occurrences`, { sequence: 4 })).id).toBe(stored.id);
  await ask(ada, 'DELETE', `${list.path}/recurrence/rules/${rule.id}/occurrences/${stored.occurrence.id}`);
  expect((await ask(ada, 'GET', `${list.path}/entries/${stored.id}`)).occurrence).toBe(null);

  const ended = await ask(ada, 'DELETE', `${list.path}/recurrence/rules/${rule.id}`, { deprecateEntries: true });
  expect([ended.deprecated_at !== null, (await datesOf(list)).length]).toEqual([true, 1]);
});

it("creates today's entry when an all-day entry of the past starts to recur", async () => {
  const list = await makeList(ada, [{ name: 'Day', elementcategory: 4 }]);
  const entry = await list.add('Water', { [`${list.byName.Day.uuid}_date`]: day(-2) });
  await ask(ada, 'POST', rulesOf(list, entry), daily);
  await vi.waitFor(
    async () =>
      expect(await datesOf(list)).toEqual([
        [0, day(-2)],
        [2, day(0)],
      ]),
    10_000,
  );
});

it('keeps the last day of an entry over several days when daylight saving time ends', async () => {
  const list = await makeList(ada, [{ name: 'Day', elementcategory: 4 }]);
  const key = list.byName.Day.uuid;
  const entry = await list.add('Trip', { [`${key}_date`]: '2025-10-18', [`${key}_endDate`]: '2025-10-20' });
  const rule = { ...daily, frequency: 'weekly', timezone: 'Europe/Berlin' };
  const { id } = await ask(ada, 'POST', rulesOf(list, entry), rule);
  const next = await ask(ada, 'POST', `${list.path}/recurrence/rules/${id}/occurrences`, { sequence: 1 });
  expect([next[`${key}_date`], next[`${key}_endDate`]]).toEqual(['2025-10-25', '2025-10-27']);
});

it('shows coming whole days on the same days in every time zone, from the first to the last', async () => {
  const [list, liv] = [await makeList(ada, [{ name: 'Day', elementcategory: 4 }]), await signUp(service, 'Liv')];
  const key = list.byName.Day.uuid;
  const entry = await list.add('Trip', { [`${key}_date`]: '2040-01-28', [`${key}_duration`]: '4 day' });
  await ask(ada, 'POST', rulesOf(list, entry), { ...daily, frequency: 'weekly', timezone: 'Europe/Berlin' });
  await ask(ada, 'POST', `${list.path}/accesses`, { uuid: uuid(), userUUID: await meet(ada, liv), roleId: 'listAdmin' });
  await ask(liv, 'PUT', 'users/me/changeTimezone', { timezone: 'America/New_York' });
  const sources = [{ listId: list.id, dateElementId: list.byName.Day.id }];
  const comingOn = async (date: string) => {
    const span = { dateFrom: `${date}T05:00:00.000Z`, dateTo: new Date(Date.parse(`${date}T05:00:00Z`) + DAY - 1).toISOString() };
    const { virtualOccurrences } = await ask(liv, 'POST', 'users/me/entries/calendar', { sources, ...span });
    return virtualOccurrences.map((coming: any) => coming[`${key}_date`]);
  };
  const days = ['2040-02-03', '2040-02-04', '2040-02-07', '2040-02-08'];
  expect(await Promise.all(days.map(comingOn))).toEqual([[], ['2040-02-04'], ['2040-02-04'], []]);
});

it('gives each entry its own files, which its texts show', async () => {
  const list = await makeList(ada, [
    { name: 'Day', elementcategory: 4 },
    { name: 'Notes', elementcategory: 1 },
    { name: 'Files', elementcategory: 15 },
  ]);
  const { Day: date, Notes: notes, Files: files } = list.byName;
  const entry = await list.add('Water', { [`${date.uuid}_date`]: day(0) });
  const textWith = ({ shortId }: any) => `![plan](/api/v1/lists/${list.id}/files/${shortId})`;
  const picture = await addFile(service, ada, list, entry);
  await ask(ada, 'PUT', `${list.path}/entries/${entry.uuid}`, { [`${notes.uuid}_text`]: textWith(picture) });
  const rule = await ask(ada, 'POST', rulesOf(list, entry), daily);
  const next = await ask(ada, 'POST', `${list.path}/recurrence/rules/${rule.id}/occurrences`, { sequence: 1 });
  const [copy] = next[`${files.uuid}_filesData`];
  expect(copy.id).not.toBe(picture.id);
  expect(next[`${notes.uuid}_text`]).toBe(textWith(copy));
});

it('keeps a customer whom the creator of the rule cannot see, and leaves out people who have left the list', async () => {
  const customers = await makeList(ada);
  const list = await makeList(ada, [
    { name: 'Day', elementcategory: 4 },
    { name: 'Customer', elementcategory: 16, elementData: { childListUUID: customers.uuid, multiple: true, hasMirror: true } },
    { name: 'Owner', elementcategory: 14 },
  ]);
  const max = await signUp(service, 'Max');
  const share = async (place: TestList, user: TestUser) => {
    const access = { uuid: uuid(), userUUID: await meet(ada, user), roleId: 'listUser' };
    await ask(ada, 'POST', `${place.path}/accesses`, access);
    return access.uuid;
  };
  // Max still knows Eve from another list
  const other = await makeList(ada);
  const [access] = [await share(list, eve), await share(list, max), await share(other, eve), await share(other, max)];
  const [customer, owner] = [`${list.byName.Customer.uuid}_references`, `${list.byName.Owner.uuid}_persons`];
  const ann = await customers.add('Ann');
  const values = { [`${list.byName.Day.uuid}_date`]: day(0), [customer]: [ann.uuid], [owner]: [ada.id, eve.id, max.id] };
  const entry = await list.add('Order', values);
  // a customer has one first order only
  const one = { name: 'First order', elementcategory: 16, elementData: { childListUUID: list.uuid, multiple: false, hasMirror: true } };
  const [first] = await ask(ada, 'POST', `${customers.path}/elements`, [one]);
  await ask(ada, 'PUT', `${customers.path}/entries/${ann.uuid}`, { [`${first.uuid}_references`]: [entry.uuid] });
  await ask(ada, 'DELETE', `${list.path}/accesses/${access}`);
  const { id } = await ask(max, 'POST', rulesOf(list, entry), daily);
  const next = await ask(max, 'POST', `${list.path}/recurrence/rules/${id}/occurrences`, { sequence: 1 });
  const seen = await ask(ada, 'GET', `${list.path}/entries/${next.id}`);
  expect([seen[customer], seen[owner]]).toEqual([[ann.uuid], [ada.id, max.id]]);
  const { Ann } = await customers.byTitle();
  expect(Ann[`${first.uuid}_references`]).toEqual([entry.uuid]);
  // without that field, all of them can have this customer
  await ask(ada, 'DELETE', `${customers.path}/elements/${first.id}`);
  const { id: last } = await ask(max, 'POST', `${list.path}/recurrence/rules/${id}/occurrences`, { sequence: 2 });
  const links = (await ask(ada, 'GET', `${list.path}/entries/${last}`))[`${first.elementData.mirrorElementUUID}_references`];
  expect(links).toEqual([ann.uuid]);
});

/** Returns the titles of the occurrences that are not stored yet in the next 15 days, as the calendar shows them. */
async function readComing(user: TestUser, list: TestList): Promise<string[]> {
  const sources = [{ listId: list.id, dateElementId: list.byName.Day.id }];
  const span = { dateFrom: new Date().toISOString(), dateTo: new Date(Date.now() + 15 * DAY).toISOString() };
  const { virtualOccurrences } = await ask(user, 'POST', 'users/me/entries/calendar', { sources, ...span });
  return virtualOccurrences.map(({ displayString }: any) => displayString);
}

it('continues in one list when its entry is moved, and when that is undone and done again, until the entry is deleted for good', async () => {
  const fields = [{ name: 'Day', elementcategory: 4 }];
  const [from, to] = [await makeList(ada, fields), await makeList(ada, fields)];
  const coming = async () => [(await readComing(ada, from)).length, (await readComing(ada, to)).length];
  const entry = await from.add('Water', { [`${from.byName.Day.uuid}_date`]: day(1) });
  const rule = await ask(ada, 'POST', rulesOf(from, entry), { ...daily, frequency: 'weekly' });
  expect(await coming()).toEqual([2, 0]);
  // an occurrence that was cancelled stays away in the other list too
  const cancelled = await ask(ada, 'POST', `${from.path}/recurrence/rules/${rule.id}/occurrences`, { sequence: 1 });
  await ask(ada, 'DELETE', `${from.path}/entries/${cancelled.uuid}`);
  expect(await coming()).toEqual([1, 0]);

  const [moved, undone] = [uuid(), uuid()];
  const undo = (step: string, undoes: string) => ask(ada, 'PUT', `${from.path}/entries/undo-step`, {}, asStep(step, undoes));
  const [there] = await ask(ada, 'PUT', `${from.path}/moveToList/${to.id}`, { listEntryUuids: [entry.uuid] }, asStep(moved));
  expect(await coming()).toEqual([0, 1]);
  await undo(undone, moved);
  expect(await coming()).toEqual([1, 0]);
  await undo(uuid(), undone);
  expect(await coming()).toEqual([0, 1]);
  await ask(ada, 'DELETE', `${to.path}/entries/${there.uuid}`);
  expect(await coming()).toEqual([0, 1]);
  await ask(ada, 'POST', `${to.path}/deprecated-entries/delete/filter`, { listEntryUuids: [there.uuid] });
  const [{ deprecated_at }] = await ask(ada, 'GET', `${to.path}/recurrence/rules`);
  expect([await coming(), deprecated_at]).toEqual([[0, 0], expect.any(String)]);
});

it('keeps what is changed in a coming entry on that day, and the time when the present one loses its date', async () => {
  const fields = [{ name: 'Day', elementcategory: 4 }];
  const [list, other] = [await makeList(ada, fields), await makeList(ada, fields)];
  const key = list.byName.Day.uuid;
  const start = `${day(1)}T09:00:00.000Z`;
  const entry = await list.add('Call', { [`${key}_date`]: start, [`${key}_hasTime`]: true });
  const rule = await ask(ada, 'POST', rulesOf(list, entry), { ...daily, dateTimeStart: start });
  const open = (sequence: number) => ask(ada, 'POST', `${list.path}/recurrence/rules/${rule.id}/occurrences`, { sequence });
  const change = ({ uuid }: any, values: object) => ask(ada, 'PUT', `${list.path}/entries/${uuid}`, values);
  const undated = { [`${key}_date`]: null, [`${key}_hasTime`]: false };

  await change(await open(1), { [list.title]: 'No call', ...undated });
  await ask(ada, 'PUT', `${list.path}/moveToList/${other.id}`, { listEntryUuids: [(await open(2)).uuid] });
  await change(entry, undated);
  const sources = [{ listId: list.id, dateElementId: list.byName.Day.id }];
  const span = { dateFrom: `${day(1)}T00:00:00.000Z`, dateTo: `${day(5)}T23:59:59.999Z` };
  const { virtualOccurrences } = await ask(ada, 'POST', 'users/me/entries/calendar', { sources, ...span });
  expect(virtualOccurrences.map((coming: any) => [coming.displayString, coming[`${key}_date`], coming[`${key}_hasTime`]])).toEqual(
    [4, 5].map((offset) => ['Call', `${day(offset)}T09:00:00.000Z`, true]),
  );
  expect(await ask(ada, 'GET', `${other.path}/recurrence/rules`)).toEqual([]);
});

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
const corvano = { 'tavrin-app-type': 'corvano' };

it('continues in a copy of the list, also if all its entries are archived', async () => {
  const list = await makeList(ada, [{ name: 'Day', elementcategory: 4 }]);
  const entry = await list.add('Water', { [`${list.byName.Day.uuid}_date`]: day(1) });
  await ask(ada, 'POST', rulesOf(list, entry), { ...daily, frequency: 'weekly' });
  await ask(ada, 'DELETE', `${list.path}/entries/${entry.uuid}`);
  const { id } = await ask(ada, 'POST', `clone/list/${list.id}/workspace/${list.workspaceId}`, {});
  const [Day] = (await ask(ada, 'GET', `lists/${id}/elements`)).filter(({ name }: any) => name === 'Day');
  const copy = { ...list, id, byName: { Day } };
  expect([await readComing(ada, list), await readComing(ada, copy)]).toEqual([
    ['Water', 'Water'],
    ['Water', 'Water'],
  ]);
  expect(await ask(ada, 'POST', `lists/${id}/entries/filter`, { filter: null })).toEqual([]);
});

it('creates the next task when one is completed, based on its date, up to the given number', async () => {
  const list = await makeList(ada, [{ name: 'Day', elementcategory: 4 }, stage], { headers: corvano });
  const [open, done] = list.byName.Stage.elementData.predefinedCategories.map(({ id }: any) => id);
  const key = `${list.byName.Stage.uuid}_categories`;
  const entry = await list.add('Pay', { [`${list.byName.Day.uuid}_date`]: day(3), [key]: [open] });
  await ask(ada, 'POST', rulesOf(list, entry), { type: 'task', frequency: 'weekly', interval: 2, count: 2 });
  const set = (uuid: string, state: number) => ask(ada, 'PUT', `${list.path}/entries/${uuid}`, { [key]: [state] }, corvano);
  await set(entry.uuid, done);
  // reopening the task takes the next one back
  await set(entry.uuid, open);
  expect(await datesOf(list)).toEqual([[0, day(3)]]);
  await set(entry.uuid, done);
  expect(await datesOf(list)).toEqual([
    [0, day(3)],
    [1, day(17)],
  ]);
  const next = (await list.all()).find(({ occurrence }) => occurrence?.sequence === 1);
  expect([next[key], (await ask(ada, 'GET', `${list.path}/entries/${entry.id}`)).occurrence.state]).toEqual([[open], 'taskDone']);
  await set(next.uuid, done);
  // the next one stays if it was changed
  await set(entry.uuid, open);
  expect(await datesOf(list)).toHaveLength(2);
});

it('counts the next date of a task from the day on which it was done if it has none, and not from a date that is long past', async () => {
  const list = await makeList(ada, [{ name: 'Day', elementcategory: 4 }, stage], { headers: corvano });
  const [open, done] = list.byName.Stage.elementData.predefinedCategories.map(({ id }: any) => id);
  const key = `${list.byName.Stage.uuid}_categories`;
  for (const [date, interval, next, doneOn] of [
    [null, 3, 3, 0],
    [-5, 1, 1, 0],
    [-5, 2, 1, 0],
    [-4, 2, 2, 0],
    [1, 2, 3, 0],
    // ticked off while the device was offline, or its clock is fast
    [-2, 1, 0, -1],
    [-2, 1, 1, 9],
  ] as const) {
    const entry = await list.add('Pay', { [`${list.byName.Day.uuid}_date`]: date === null ? null : day(date), [key]: [open] });
    const rule = await ask(ada, 'POST', rulesOf(list, entry), { type: 'task', frequency: 'daily', interval });
    const changedAt = new Date(Date.now() + doneOn * DAY).toISOString();
    await ask(ada, 'PUT', `${list.path}/entries/${entry.uuid}`, { [key]: [done] }, { ...corvano, 'tavrin-changed-at': changedAt });
    const made = (await list.all()).filter(({ occurrence }) => occurrence?.ruleId === rule.id && occurrence.sequence);
    expect([date, interval, made.map((task) => task[`${list.byName.Day.uuid}_date`])]).toEqual([date, interval, [day(next)]]);
  }
});

it('creates entries in time for the default reminders, which users with their own reminders in the series do not get', async () => {
  const list = await makeList(ada, [{ name: 'Day', elementcategory: 4 }]);
  await ask(ada, 'POST', `workspaces/${list.workspaceId}/accesses`, { userUUID: await meet(ada, eve), roleId: 'workspaceUser' });
  const place = { listId: list.id, elementId: list.byName.Day.id };
  const entry = await list.add('Water', { [`${list.byName.Day.uuid}_date`]: day(5) });
  await ask(eve, 'POST', 'users/me/reminders', { reminders: [{ uuid: uuid(), ...place, entryId: entry.id, offset: '1 day' }] });
  await ask(ada, 'POST', rulesOf(list, entry), daily);
  for (const user of [ada, eve])
    await ask(user, 'POST', 'users/me/reminders/templates', { reminderTemplate: { ...place, offset: '1 week' } });
  await vi.waitFor(async () => expect((await datesOf(list)).map(([, date]) => date)).toEqual([5, 6, 7].map(day)), 10_000);
  const offsetsOf = async (user: TestUser) =>
    (await ask(user, 'GET', 'users/me/reminders')).filter(({ listId }: any) => listId === list.id).map(({ offset }: any) => offset);
  expect([await offsetsOf(ada), await offsetsOf(eve)]).toEqual([
    ['1 week', '1 week'],
    ['1 day', '1 day', '1 day'],
  ]);
});

it('keeps nobody waiting for a series with a reminder of 100 years before, and creates only some of its entries', async () => {
  const [many, list] = [
    await makeList(eve, [{ name: 'Day', elementcategory: 4 }]),
    await makeList(ada, [{ name: 'Day', elementcategory: 4 }]),
  ];
  const repeat = async (user: TestUser, { add, ...place }: TestList, offset: string) => {
    const template = { listId: place.id, elementId: place.byName.Day.id, offset };
    await ask(user, 'POST', 'users/me/reminders/templates', { reminderTemplate: template });
    const entry = await add('Water', { [`${place.byName.Day.uuid}_date`]: day(0) });
    return ask(user, 'POST', rulesOf({ add, ...place }, entry), daily);
  };
  const [{ id }] = await Promise.all(Array.from({ length: 30 }, () => repeat(eve, many, '100 years')));
  await repeat(ada, list, '1 day');
  await vi.waitFor(async () => expect(await datesOf(list)).toHaveLength(2), 5000);

  const database = openDatabase(service.folder);
  database.transaction(() => recurrenceRules.update(id, { nextSequence: 101 }));
  const nextAt = () => database.transaction(() => recurrenceRules.get(id)!.nextAt);
  await vi.waitFor(() => expect(nextAt()).toBe(`${day(2)}T00:00:00.000Z`), 5000);
  database.close();
  await ask(eve, 'DELETE', many.path);
});

it('rejects invalid rules, and those of other users', async () => {
  const list = await makeList(ada, [{ name: 'Day', elementcategory: 4 }]);
  const entry = await list.add('Once', { [`${list.byName.Day.uuid}_date`]: day(1) });
  const other = await list.add('Twice', { [`${list.byName.Day.uuid}_date`]: day(1) });
  const { id } = await ask(ada, 'POST', rulesOf(list, other), daily);
  const cases: [TestUser, string, string, object | undefined, string][] = [
    [ada, 'POST', rulesOf(list, entry), { ...daily, interval: 0 }, 'C21'],
    [ada, 'POST', rulesOf(list, entry), { ...daily, frequency: 'secondly' }, 'C21'],
    [ada, 'POST', rulesOf(list, entry), { ...daily, timezone: 'Nowhere' }, 'C21'],
    [ada, 'POST', rulesOf(list, entry), { ...daily, until: day(3), count: 2 }, 'C21'],
    [ada, 'POST', rulesOf(list, other), daily, 'E3'],
    [ada, 'POST', `${list.path}/recurrence/rules/${id}/occurrences`, { sequence: -1 }, 'C21'],
    [eve, 'POST', rulesOf(list, entry), daily, 'C2'],
    [eve, 'GET', `${list.path}/recurrence/rules/${id}`, undefined, 'C2'],
    [eve, 'DELETE', `${list.path}/recurrence/rules/${id}`, {}, 'C2'],
  ];
  for (const [user, method, path, body, code] of cases) expect([body, await codeOf(user, method, path, body)]).toEqual([body, code]);
  expect(await ask(ada, 'GET', `${list.path}/recurrence/rules`)).toMatchObject([{ id, deprecated_at: null }]);
});

it('goes on after the account of its creator was deleted, in a list without an owner', async () => {
  const max = await signUp(service, 'Max');
  const list = await makeList(max, [
    { name: 'Day', elementcategory: 4 },
    { name: 'Cost', elementcategory: 2 },
  ]);
  const userUUID = await meet(max, eve);
  await ask(max, 'POST', `workspaces/${list.workspaceId}/accesses`, { userUUID, roleId: 'workspaceUser' });
  const elementRestrictions = { mode: 'DENY_LIST', elementIds: [list.byName.Cost.id] };
  await ask(max, 'POST', `${list.path}/accesses`, { userUUID, roleId: 'listUser', elementRestrictions });
  const entry = await list.add('Water', { [`${list.byName.Day.uuid}_date`]: day(0) });
  const { id } = await ask(max, 'POST', rulesOf(list, entry), daily);
  await ask(max, 'DELETE', 'users/me', { password });
  const database = openDatabase(service.folder);
  database.transaction(() => recurrenceRules.update(id, { nextAt: `${day(0)}T00:00:00.000Z` }));
  database.close();
  await vi.waitFor(async () => expect(await ask(eve, 'POST', `${list.path}/entries/filter`, { filter: null })).toHaveLength(2), 10_000);
});

// last, because the server's clock cannot go back
it('continues when the list is restored after an occurrence was due', async () => {
  const list = await makeList(ada, [{ name: 'Day', elementcategory: 4 }]);
  const entry = await list.add('Water', { [`${list.byName.Day.uuid}_date`]: day(0) });
  const { id } = await ask(ada, 'POST', rulesOf(list, entry), daily);
  await ask(ada, 'DELETE', list.path);
  const database = openDatabase(service.folder);
  const nextAt = () => database.transaction(() => recurrenceRules.get(id)!.nextAt);
  vi.useFakeTimers({ toFake: ['Date'], now: Date.now() + DAY });
  try {
    await vi.waitFor(() => expect(nextAt()).toBe(`${day(1)}T00:00:00.000Z`), 10_000);
  } finally {
    vi.useRealTimers();
    database.close();
  }
});
