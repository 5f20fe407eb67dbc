import { afterAll, beforeAll, expect, it, vi } from 'vitest';
import { request, signUp, startService, type TestService, type TestUser } from '../../tests/fixtures/service';
import { entryWritten, reminderFired } from '../events';
import { ask, makeList, meet, type TestList, uuid } from '../testing';

/**
 * People tick off, tidy up, move and cancel repeating entries for more than a year. The expected dates are counted here, without the
 * library and the rules that the server uses.
 */

const HOUR = 3_600_000;
const DAY = 24 * HOUR;
const START = '2028-01-01';
const END = '2029-03-05';
/** The server is off for three weeks. */
const [OFF, ON] = ['2028-09-04', '2028-09-25'];
/** Hours between two looks at what is due. */
const STEP = 12;

let service: TestService;
let ada: TestUser;
let eve: TestUser;
let list: TestList;
let tick: () => void;
const clocks = vi.spyOn(globalThis, 'setInterval');
const findClock = () => clocks.mock.calls.findLast(([, wait]) => wait === 1000)![0] as () => void;

beforeAll(async () => {
  service = await startService({ keep: true });
  [ada, eve] = [await signUp(service, 'Ada'), await signUp(service, 'Eve')];
  tick = findClock();
  for (const user of [ada, eve]) {
    user.request = (method, path, body, headers) =>
      request(service.url, method, path, body, { authorization: `Bearer ${user.token}`, ...headers });
  }
});
afterAll(async () => {
  vi.useRealTimers();
  vi.restoreAllMocks();
  await service.close();
});

const toDay = (time: number) => new Date(time).toISOString().slice(0, 10);
const days = (from: string, until: string) =>
  Array.from({ length: (Date.parse(until) - Date.parse(from)) / DAY + 1 }, (_, index) => toDay(Date.parse(from) + index * DAY));
const weekday = (day: string) => new Date(day).getUTCDay();
/** The UTC time at which a clock in the zone shows this day and hour. */
function timeIn(zone: string, day: string, hour = 0): number {
  const wanted = Date.parse(day) + hour * HOUR;
  const shown = (time: number) => Date.parse(`${new Date(time).toLocaleString('sv-SE', { timeZone: zone }).replace(' ', 'T')}Z`);
  const guess = wanted - (shown(wanted) - wanted);
  return guess - (shown(guess) - wanted);
}

it('each date comes once, with its reminders, through a year', async () => {
  const made = new Map<number, { title: string; date: string }>();
  const rings: { id: number; userId: number; at: number }[] = [];
  const { emit: tellWritten } = entryWritten;
  vi.spyOn(entryWritten, 'emit').mockImplementation((entry, before) => {
    if (entry.occurrence && !made.has(entry.id))
      made.set(entry.id, { title: entry.displayString, date: entry[`${list.byName.Day.uuid}_date`] as string });
    tellWritten(entry, before);
  });
  vi.spyOn(reminderFired, 'emit').mockImplementation(({ entryId, userId }) => {
    rings.push({ id: entryId, userId, at: Date.now() });
  });
  vi.useFakeTimers({ toFake: ['Date'], now: Date.parse(START) });

  const corvano = { 'tavrin-app-type': 'corvano' };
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
  list = await makeList(ada, [{ name: 'Day', elementcategory: 4 }, stage], { headers: corvano });
  const userUUID = await meet(ada, eve);
  await ask(ada, 'POST', `workspaces/${list.workspaceId}/accesses`, { userUUID, roleId: 'workspaceAdmin' });
  await ask(ada, 'PUT', 'users/me/changeTimezone', { timezone: 'Europe/Berlin' });
  await ask(eve, 'PUT', 'users/me/changeTimezone', { timezone: 'America/New_York' });
  const { Day, Stage } = list.byName;
  const [open, done] = Stage.elementData.predefinedCategories.map(({ id }: any) => id);
  const key = `${Day.uuid}_date`;
  const isDone = (entry: any) => entry[`${Stage.uuid}_categories`]?.[0] === done;

  const rules: Record<string, any> = {};
  async function start(title: string, date: string, rule: object, offset = '1 day') {
    const hasTime = date.length > 10;
    const entry = await list.add(title, { [key]: date, [`${Day.uuid}_hasTime`]: hasTime, [`${Stage.uuid}_categories`]: [open] });
    for (const user of [ada, eve]) {
      const reminder = { uuid: uuid(), listId: list.id, entryId: entry.id, elementId: Day.id, offset };
      await ask(user, 'POST', 'users/me/reminders', { reminders: [reminder] });
    }
    const given = { type: 'auto', interval: 1, timezone: 'Europe/Berlin', ...rule };
    rules[title] = await ask(ada, 'POST', `${list.path}/elements/${Day.id}/entries/${entry.id}/recurrence/rules`, given);
  }
  await start('Daily', '2028-01-10', { frequency: 'daily', count: 12 });
  const workdays = { frequency: 'weekly', byDay: ['MO', 'WE', 'FR'].map((day) => ({ weekday: day })) };
  await start('Workdays', new Date(timeIn('Europe/Berlin', '2028-01-10', 9)).toISOString(), workdays, '2 hours');
  await start('Rent', '2028-01-31', { frequency: 'monthly', byMonthDay: [31] }, '3 days');
  await start('Friday', '2028-01-28', { frequency: 'monthly', byDay: [{ weekday: 'FR', nth: -1 }], until: '2028-10-27' });
  await start('Leap', '2028-02-29', { frequency: 'yearly' });
  await start('Chore', '2028-01-10', { frequency: 'weekly', type: 'task', byDay: [{ weekday: 'MO' }] }, '1 hour');

  const live = async () => (await list.all()).filter(({ deprecated_at }) => !deprecated_at);
  const archive = (entries: any[]) =>
    entries.length && ask(ada, 'POST', `${list.path}/entries/delete/filter`, { listEntryUuids: entries.map((entry) => entry.uuid) });
  const deleteForGood = (entries: any[]) =>
    ask(ada, 'POST', `${list.path}/deprecated-entries/delete/filter`, { listEntryUuids: entries.map((entry) => entry.uuid) });
  const change = (entry: any, values: object) => ask(eve, 'PUT', `${list.path}/entries/${entry.uuid}`, values, corvano);
  const createEarly = async (title: string, day: string) => {
    const span = { sources: [{ listId: list.id, dateElementId: Day.id }], dateFrom: `${day}T00:00:00Z`, dateTo: `${day}T23:59:59Z` };
    const { virtualOccurrences } = await ask(ada, 'POST', 'users/me/entries/calendar', span);
    const { ruleId, sequence } = virtualOccurrences.find(({ occurrence }: any) => occurrence.ruleId === rules[title].id).occurrence;
    return ask(ada, 'POST', `${list.path}/recurrence/rules/${ruleId}/occurrences`, { sequence });
  };

  const changed = ['2028-03-22', '2028-04-12', '2028-05-17'];
  const once: Record<string, () => Promise<unknown>> = {
    // cancelled before their day
    '2028-03-14': async () => archive([await createEarly('Workdays', '2028-03-22')]),
    '2028-04-04': async () => {
      const entry = await createEarly('Workdays', '2028-04-12');
      await archive([entry]);
      await deleteForGood([entry]);
    },
    // moved to the day after, and renamed: this is for that day only
    '2028-05-09': async () =>
      change(await createEarly('Workdays', '2028-05-17'), { [key]: '2028-05-18T07:00:00.000Z', [list.title]: 'Outing' }),
    '2028-06-06': async () => {
      await service.close();
      service = await startService({ folder: service.folder });
      tick = findClock();
    },
    '2028-08-01': async () =>
      deleteForGood((await list.all()).filter((entry) => entry.deprecated_at && entry.displayString === 'Workdays')),
  };

  for (const day of days(START, END)) {
    if (day > OFF && day < ON) continue;
    for (let hour = 0; hour < 24; hour += STEP) {
      vi.setSystemTime(Date.parse(day) + hour * HOUR);
      // each time, one entry of each recurrence is created
      for (let count = day === ON ? 30 : 1; count; count--) tick();
    }
    await once[day]?.();
    // every Thursday all that is due is ticked off and tidied up
    if (weekday(day) !== 4) continue;
    for (const entry of await live()) if (entry[key] <= day) await change(entry, { [`${Stage.uuid}_categories`]: [done] });
    await archive((await live()).filter(isDone));
  }
  const madeOf = (title: string) =>
    [...made.values()]
      .filter((entry) => entry.title === title)
      .map(({ date }) => date.slice(0, 10))
      .sort();
  const year = days('2028-01-10', END);
  const datesOf = (months: string) => months.split(' ').map((day) => `20${day}`);
  expect.soft(madeOf('Daily')).toEqual(year.slice(0, 12));
  expect.soft(madeOf('Workdays')).toEqual(year.filter((day) => [1, 3, 5].includes(weekday(day))));
  const monthEnds = '28-01-31 28-02-29 28-03-31 28-04-30 28-05-31 28-06-30 28-07-31 28-08-31 28-09-30 28-10-31 28-11-30 28-12-31';
  expect.soft(madeOf('Rent')).toEqual(datesOf(`${monthEnds} 29-01-31 29-02-28`));
  const lastFridays = '28-01-28 28-02-25 28-03-31 28-04-28 28-05-26 28-06-30 28-07-28 28-08-25 28-09-29 28-10-27';
  expect.soft(madeOf('Friday')).toEqual(datesOf(lastFridays));
  expect.soft(madeOf('Leap')).toEqual(datesOf('28-02-29 29-02-28'));
  // ticked off on Thursdays, so after the pause only on the 28th
  const mondays = year.filter((day) => weekday(day) === 1 && (day <= OFF || day > '2028-09-28'));
  expect.soft(madeOf('Chore')).toEqual(mondays);

  const zones = { [ada.id]: 'Europe/Berlin', [eve.id]: 'America/New_York' };
  const before: Record<string, number> = { Daily: DAY, Workdays: 2 * HOUR, Rent: 3 * DAY, Friday: DAY, Leap: DAY };
  const wrong = [...made].flatMap(([id, { title, date }]) =>
    Object.entries(zones).flatMap(([userId, zone]) => {
      if (!before[title] || changed.includes(date.slice(0, 10))) return [];
      const alarm = date.length > 10 ? Date.parse(date) - before[title] : timeIn(zone, toDay(Date.parse(date) - before[title]));
      const due = alarm > Date.parse(OFF) + DAY && alarm < Date.parse(ON) ? Date.parse(ON) : alarm;
      const rung = rings.filter((ring) => ring.id === id && ring.userId === Number(userId)).map(({ at }) => at);
      return rung.length === 1 && rung[0] >= due && rung[0] < due + STEP * HOUR ? [] : { title, date, zone, alarm, rung };
    }),
  );
  expect(wrong).toEqual([]);
});
