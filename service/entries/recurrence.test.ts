import { afterAll, beforeAll, expect, it, vi } from 'vitest';
import { password, signUp, type TestService, type TestUser } from '../../tests/fixtures/service';
import { openDatabase } from '../db/database';
import { ask, codeOf, connect, makeList, meet, startWith, type TestList } from '../testing';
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

it('creates the next task when one is completed, based on its date, up to the given number', async () => {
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
  const list = await makeList(ada, [{ name: 'Day', elementcategory: 4 }, stage], { headers: corvano });
  const [open, done] = list.byName.Stage.elementData.predefinedCategories.map(({ id }: any) => id);
  const key = `${list.byName.Stage.uuid}_categories`;
  const entry = await list.add('Pay', { [`${list.byName.Day.uuid}_date`]: '2024-01-31', [key]: [open] });
  await ask(ada, 'POST', rulesOf(list, entry), { type: 'task', frequency: 'weekly', interval: 2, count: 2 });
  const set = (uuid: string, state: number) => ask(ada, 'PUT', `${list.path}/entries/${uuid}`, { [key]: [state] }, corvano);
  await set(entry.uuid, done);
  // reopening the task takes the next one back
  await set(entry.uuid, open);
  expect(await datesOf(list)).toEqual([[0, '2024-01-31']]);
  await set(entry.uuid, done);
  expect(await datesOf(list)).toEqual([
    [0, '2024-01-31'],
    [1, '2024-02-14'],
  ]);
  const next = (await list.all()).find(({ occurrence }) => occurrence?.sequence === 1);
  expect([next[key], (await ask(ada, 'GET', `${list.path}/entries/${entry.id}`)).occurrence.state]).toEqual([[open], 'taskDone']);
  await set(next.uuid, done);
  // the next one stays if it was changed
  await set(entry.uuid, open);
  expect(await datesOf(list)).toHaveLength(2);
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
