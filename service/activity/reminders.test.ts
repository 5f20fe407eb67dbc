import { afterAll, beforeAll, expect, it, vi } from 'vitest';
import type { TestService, TestUser } from '../../tests/fixtures/service';
import { ask, codeOf, connect, makeList, meet, startWith, type TestList, uuid } from '../testing';

let service: TestService;
let ada: TestUser;
let eve: TestUser;
let list: TestList;
beforeAll(async () => {
  [service, ada, eve] = await startWith('Ada', 'Eve');
  list = await makeList(ada, [{ name: 'Day', elementcategory: 4 }]);
});
afterAll(() => service.close());

const inTime = (milliseconds: number) => new Date(Date.now() + milliseconds).toISOString();
const HOUR = 3_600_000;
const dated = (date: string) => ({ [`${list.byName.Day.uuid}_date`]: date, [`${list.byName.Day.uuid}_hasTime`]: true });
const add = async (entry: any, values: object) =>
  (await ask(ada, 'POST', 'users/me/reminders', { reminders: [{ uuid: uuid(), listId: list.id, entryId: entry.id, ...values }] }))[0];
const read = ({ uuid }: any) => ask(ada, 'GET', `reminder/${uuid}`);

it('is sent once at its time, and only to its user', async () => {
  const sockets = await Promise.all([ada, eve].map((user) => connect(service, user.token, [`tavrin_room_user_${user.id}`])));
  const entry = await list.add('Call');
  const reminder = await add(entry, { elementId: null, offset: null, alarmDate: inTime(1200) });
  const activations = () => sockets.map(({ messages }) => messages.filter(({ action }) => action === 'activate'));
  await vi.waitFor(
    () => expect(activations()[0]).toMatchObject([{ modelName: 'reminders', data: { uuid: reminder.uuid, title: 'Call' } }]),
    10_000,
  );
  const { reminders } = await ask(ada, 'GET', 'users/me/reminders?overdue=true');
  expect(reminders.map(({ uuid }: any) => uuid)).toEqual([reminder.uuid]);
  // the next check does not send the reminder again
  const later = await add(entry, { elementId: null, alarmDate: inTime(1200) });
  await vi.waitFor(() => expect(activations()[0].map(({ data }) => data.uuid)).toEqual([reminder.uuid, later.uuid]), 10_000);
  expect(activations()[1]).toEqual([]);
  for (const { socket } of sockets) socket.close();
});

it("one user's reminders do not delay the first one of another", async () => {
  const shared = await makeList(ada);
  await ask(ada, 'POST', `${shared.path}/accesses`, { userUUID: await meet(ada, eve), roleId: 'readOnlyListUser' });
  const { id: entryId } = await shared.add('Call');
  const notificationSettings = { reminders: { notification: true } };
  for (const user of [ada, eve]) await ask(user, 'PUT', 'users/me/settings', { notificationSettings });
  const alarmDate = inTime(1500);
  const remind = (user: TestUser, count: number) =>
    ask(user, 'POST', 'users/me/reminders', {
      reminders: Array.from({ length: count }, () => ({ uuid: uuid(), listId: shared.id, entryId, alarmDate })),
    });
  await remind(ada, 3);
  await remind(eve, 1);
  const reminded = async (user: TestUser): Promise<number[]> =>
    (await ask(user, 'GET', 'users/me/notifications')).notifications
      .filter((notification: any) => notification.listEntryId === entryId && notification.reminderTitle)
      .map(({ id }: any) => id);
  await expect.poll(() => reminded(ada)).toHaveLength(3);
  const [[own], ofOthers] = [await reminded(eve), await reminded(ada)];
  expect(ofOthers.filter((id) => id < own)).toHaveLength(1);
});

it('follows the date of its field, and can be postponed, completed and deleted', async () => {
  const date = inTime(48 * HOUR);
  const entry = await list.add('Meet', dated(date));
  const reminder = await add(entry, { elementId: list.byName.Day.id, offset: '2 hours' });
  const before = (stamp: string, hours: number) => new Date(Date.parse(stamp) - hours * HOUR).toISOString();
  expect(reminder).toMatchObject({ offset: '2 hour', alarmDate: before(date, 2), date, title: 'Meet' });
  const moved = inTime(72 * HOUR);
  await ask(ada, 'PUT', `${list.path}/entries/${entry.uuid}`, dated(moved));
  expect((await read(reminder)).alarmDate).toBe(before(moved, 2));

  const put = (body: object) => ask(ada, 'PUT', `reminders/${reminder.uuid}`, body);
  expect((await put({ reminder: { offset: '1 day' } })).alarmDate).toBe(before(moved, 24));
  const later = await put({ timeToPostpone: '1 hour' });
  expect([later.isPostponement, Math.abs(Date.parse(later.alarmDate) - Date.now() - HOUR) < 60_000]).toEqual([true, true]);
  expect((await put({ timeToPostpone: 'forever' })).alarmDate).toBe(null);
  const checked_at = inTime(0);
  expect((await put({ reminder: { checked_at }, buildAlarmDates: false })).checked_at).toBe(checked_at);
  const active = { alarmDate: before(moved, 3), isPostponement: false, checked_at: null };
  expect(await put({ reminder: { offset: '3 hours' } })).toMatchObject(active);
  await ask(ada, 'DELETE', `reminders/${reminder.uuid}`);
  expect(await codeOf(ada, 'GET', `reminder/${reminder.uuid}`)).toBe('C2');
});

it('does not ring before the date of a finished task, but at a time that was set, and its mail names the entry and the date', async () => {
  const inPemmo = { 'tavrin-app-type': 'pemmo' };
  const { id } = await ask(ada, 'POST', `workspaces/${list.workspaceId}/lists`, { name: 'Chores' }, inPemmo);
  const elements = await ask(ada, 'GET', `lists/${id}/elements`);
  const [stage, due] = ['stage', 'dueDate'].map((tag) => elements.find(({ resourceTags }: any) => resourceTags[0]?.tag === tag));
  const done = stage.elementData.predefinedCategories.find(({ name }: any) => name === 'Done').id;
  const title = `${elements.find(({ isPrimary }: any) => isPrimary).uuid}_text`;
  const notification = { email: true, notification: true };
  await ask(ada, 'PUT', 'users/me/settings', { notificationSettings: { reminders: notification } });

  const remind = async (name: string, values: object) => {
    const date = { [`${due.uuid}_date`]: inTime(HOUR + 2500), [`${due.uuid}_hasTime`]: true };
    const entry = await ask(ada, 'POST', `lists/${id}/entries`, { [title]: name, ...date, ...values });
    const before = { uuid: uuid(), listId: id, entryId: entry.id, elementId: due.id, offset: '1 hour' };
    const fixed = { uuid: uuid(), listId: id, entryId: entry.id, elementId: null, alarmDate: inTime(2500) };
    await ask(ada, 'POST', 'users/me/reminders', { reminders: [before, fixed] });
    return [before.uuid, fixed.uuid];
  };
  await remind('', {});
  const [finished, open] = [await remind('Dishes', { [`${stage.uuid}_categories`]: [done] }), await remind('Dentist', {})];
  const overdue = async () => (await ask(ada, 'GET', 'users/me/reminders?overdue=true')).reminders.map((reminder: any) => reminder.uuid);
  const set = new Set<string>([...finished, ...open]);
  const ringing = async () => (await overdue()).filter((id: string) => set.has(id)).sort();
  await vi.waitFor(async () => expect(await ringing()).toEqual([finished[1], ...open].sort()), 10_000);
  const { email } = await ask(ada, 'GET', 'users/me');
  const readMails = async (): Promise<string> => (await ada.request('GET', `/mails?to=${encodeURIComponent(email)}`)).body;
  await expect.poll(readMails, { timeout: 10_000 }).toContain('Reminder: “Dentist”');
  const body = await readMails();
  expect(body).toMatch(/“Dentist” is due on \d+\/\d+\/\d{4} \d+:\d\d [AP]M\./);
  for (const part of ['Reminder: “Dentist”', 'Reminder: “Untitled”', '“Untitled” is due on']) expect(body).toContain(part);
  // the link opens the edition of the list, although no request has caused the mail
  expect(body).toContain(`<a href="${service.url.replace('localhost', 'pemmo.localhost')}/i/`);

  const { entryId } = await read({ uuid: open[0] });
  await ask(ada, 'PUT', `lists/${id}/entries/${entryId}`, { [`${stage.uuid}_categories`]: [done] }, inPemmo);
  expect(await ringing()).toEqual([finished[1], open[1]].sort());
});

it('replaces the reminders of earlier entries in a series once their date is over', async () => {
  const start = Date.now();
  const entry = await list.add('Stand-up', dated(inTime(2 * HOUR)));
  await add(entry, { elementId: list.byName.Day.id, offset: '1 hour' });
  const rule = { type: 'auto', frequency: 'daily', interval: 1, timezone: 'UTC' };
  await ask(ada, 'POST', `${list.path}/elements/${list.byName.Day.id}/entries/${entry.id}/recurrence/rules`, rule);
  vi.useFakeTimers({ toFake: ['Date'] });
  try {
    for (const day of [0, 1, 2]) {
      vi.setSystemTime(start + (24 * day + 1.5) * HOUR);
      const date = new Date(Date.parse(entry[`${list.byName.Day.uuid}_date`]) + 24 * day * HOUR).toISOString();
      await vi.waitFor(async () => {
        const { reminders } = await ask(ada, 'GET', 'users/me/reminders?overdue=true');
        expect(reminders.filter(({ title }: any) => title === 'Stand-up').map((reminder: any) => reminder.date)).toEqual([date]);
      }, 10_000);
    }
  } finally {
    vi.useRealTimers();
  }
});

it('moves with the day of its field when its user is in another time zone', async () => {
  const day = inTime(96 * HOUR).slice(0, 10);
  const entry = await list.add('Travel', { [`${list.byName.Day.uuid}_date`]: day });
  const [relative, postponed] = [
    await add(entry, { elementId: list.byName.Day.id, offset: '1 day' }),
    await add(entry, { elementId: list.byName.Day.id, offset: '2 days' }),
  ];
  const { alarmDate } = await ask(ada, 'PUT', `reminders/${postponed.uuid}`, { timeToPostpone: '1 hour' });
  await ask(ada, 'PUT', 'users/me/changeTimezone', { timezone: 'Asia/Tokyo' });
  const inTokyo = new Date(Date.parse(`${day}T00:00:00+09:00`) - 24 * HOUR).toISOString();
  expect([(await read(relative)).alarmDate, (await read(postponed)).alarmDate]).toEqual([inTokyo, alarmDate]);
});

it('is pushed to its user when its entry is removed or restored', async () => {
  const entry = await list.add('Water the roses');
  await add(entry, { elementId: null, alarmDate: inTime(HOUR) });
  const socket = await connect(service, ada.token, [`tavrin_room_user_${ada.id}`]);
  const titles = async () => (await ask(ada, 'GET', 'users/me/reminders')).map(({ title }: any) => title);
  const path = `${list.path}/entries/${entry.uuid}`;
  for (const [change, isThere] of [
    [() => ask(ada, 'DELETE', path), false],
    [() => ask(ada, 'PUT', `${path}/restore`), true],
  ] as const) {
    await change();
    expect(await socket.next()).toMatchObject({ modelName: 'reminders', data: null });
    expect((await titles()).includes('Water the roses')).toBe(isThere);
  }
  socket.socket.close();
});

it('a template creates reminders for new dates, and for existing ones on request', async () => {
  const existing = await list.add('Before', dated(inTime(48 * HOUR)));
  const reminderTemplate = { uuid: uuid(), offset: '1 hour', listId: list.id, elementId: list.byName.Day.id, userId: eve.id };
  const made = await ask(ada, 'POST', 'users/me/reminders/templates', { reminderTemplate, createReminderForExisting: true });
  expect(made).toMatchObject({ ...reminderTemplate, userId: ada.id });
  const added = await list.add('After', dated(inTime(48 * HOUR)));
  await list.add('Past', dated(inTime(-48 * HOUR)));
  const own = (await ask(ada, 'GET', 'users/me/reminders')).filter(({ offset }: any) => offset === '1 hour');
  expect(own.map(({ entryId }: any) => entryId)).toEqual(expect.arrayContaining([existing.id, added.id]));
  expect(own.map(({ title }: any) => title)).not.toContain('Past');
  await ask(ada, 'DELETE', `reminders/templates/${made.uuid}`);
  expect(await ask(ada, 'GET', 'users/me/reminders/templates')).toEqual([]);
});

it('rejects times in the past, and entries and reminders that the user cannot see', async () => {
  const entry = await list.add('Mine', dated(inTime(48 * HOUR)));
  const reminder = await add(entry, { elementId: null, alarmDate: inTime(HOUR) });
  const make = (values: object) => ({ reminders: [{ uuid: uuid(), listId: list.id, entryId: entry.id, ...values }] });
  const cases: [TestUser, string, string, object | undefined, string][] = [
    [ada, 'POST', 'users/me/reminders', make({ alarmDate: inTime(-HOUR) }), 'REM1'],
    [ada, 'POST', 'users/me/reminders', make({}), 'C21'],
    [ada, 'POST', 'users/me/reminders', make({ uuid: reminder.uuid, alarmDate: inTime(HOUR) }), 'C14'],
    [ada, 'POST', 'users/me/reminders', make({ elementId: list.byName.Title.id, offset: '1 day' }), 'C21'],
    [ada, 'PUT', `reminders/${reminder.uuid}`, { timeToPostpone: 'x' }, 'C21'],
    [ada, 'DELETE', 'users/me/reminders', undefined, 'C5'],
    [eve, 'POST', 'users/me/reminders', make({ alarmDate: inTime(HOUR) }), 'C2'],
    [eve, 'GET', `reminder/${reminder.uuid}`, undefined, 'C2'],
    [eve, 'PUT', `reminders/${reminder.uuid}`, { timeToPostpone: 'forever' }, 'C2'],
    [eve, 'DELETE', `reminders/${reminder.uuid}`, undefined, 'C2'],
  ];
  for (const [user, method, path, body, code] of cases)
    expect([path, body, await codeOf(user, method, path, body)]).toEqual([path, body, code]);
  expect(await read(reminder)).toEqual(reminder);
});

it('can be set for tomorrow after the clock of the machine was three days ahead for a moment', async () => {
  vi.setSystemTime(Date.now() + 72 * HOUR);
  const entry = await list.add('Later');
  vi.useRealTimers();
  const reminder = await add(entry, { elementId: null, alarmDate: inTime(24 * HOUR) });
  // the server looks every second for reminders that are due
  await new Promise((resolve) => setTimeout(resolve, 1500));
  const { reminders } = await ask(ada, 'GET', 'users/me/reminders?overdue=true');
  expect(reminders.map(({ uuid }: any) => uuid)).not.toContain(reminder.uuid);
  expect(await read(reminder)).toEqual(reminder);
});
