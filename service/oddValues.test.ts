import { afterAll, beforeAll, expect, it, onTestFinished, vi } from 'vitest';
import { CODES } from '../src/shared/records';
import type { TestService, TestUser } from '../tests/fixtures/service';
import { databaseFile, engine } from './db/dataFolder';
import { ask, codeOf, consent, makeList, makeVisitor, meet, publish, startWith, uuid } from './testing';

/** What one person stores is read in requests of others, and in the work that is due for everybody. */

let service: TestService;
let ada: TestUser;
let eve: TestUser;
let carl: TestUser;
beforeAll(async () => {
  [service, ada, eve, carl] = await startWith('Ada', 'Eve', 'Carl');
});
afterAll(() => service.close());

const silenceLog = () => {
  const log = vi.spyOn(console, 'error').mockImplementation(() => {});
  onTestFinished(() => log.mockRestore());
};

/** Replaces parts of a stored record, by their paths in it. */
function store(table: string, id: number, parts: Record<string, unknown>) {
  const database = new (engine().DatabaseSync)(databaseFile(service.folder));
  for (const [path, value] of Object.entries(parts))
    database.prepare(`UPDATE "${table}" SET data = json_set(data, ?, json(?)) WHERE id = ?`).run(`$.${path}`, JSON.stringify(value), id);
  database.close();
}

it('values that the server reads are checked when they are stored, and all others are kept', async () => {
  const list = await makeList(ada, [{ name: 'Count', elementcategory: 2 }]);
  const view = await ask(ada, 'POST', `users/me/${list.path}/views`, { type: CODES.viewTypes.FORM });
  const odd = { toString: 1 };
  const stores: [path: string, good: object, ...bad: object[]][] = [
    [
      'users/me/settings',
      { language: null, decimalFormat: 2 },
      { language: 5 },
      { timeFormat: odd },
      { decimalFormat: odd },
      { chats: [null] },
    ],
    [list.path, { settings: { iCalLink: null } }, { settings: { iCalLink: { hash: odd } } }, { settings: { emails: { hash: odd } } }],
    [
      `${list.path}/elements/${list.byName.Count.id}`,
      { elementData: { format: { name: 'integer' }, currencyFormat: null } },
      { elementData: { format: odd, currencyFormat: { symbol: odd } } },
      { elementData: { formula: odd } },
    ],
    [
      `${list.path}/views/${view.id}`,
      { settings: { pages: null } },
      { settings: { pages: [null] } },
      { settings: { pages: [{ controls: [5] }] } },
    ],
  ];
  for (const [path, good, ...bad] of stores) {
    for (const values of bad) expect(await codeOf(ada, 'PUT', path, values), JSON.stringify(values)).toBe('C21');
    const [name] = Object.keys(good);
    const values = path.startsWith('users') ? { ...good, other: odd } : { [name]: { ...Object.values(good)[0], other: odd } };
    expect(JSON.stringify(await ask(ada, 'PUT', path, values))).toContain('"other":{"toString":1}');
  }
});

it('settings stay short, since requests of others read them', async () => {
  const list = await makeList(ada);
  const settings = (key: string) => ({ [key]: 'x'.repeat(300_000) });
  for (const [path, given] of [
    ['users/me/settings', settings],
    [list.path, (key: string) => ({ settings: settings(key) })],
    [`workspaces/${list.workspaceId}`, (key: string) => ({ settings: settings(key) })],
  ] as const) {
    // each request adds its keys to the stored ones
    const codes = [await codeOf(ada, 'PUT', path, given('one')), await codeOf(ada, 'PUT', path, given('two'))];
    expect(codes, path).toEqual([undefined, 'C21']);
  }
});

it("changes, notifications and reminders of others go on if a user's stored settings cannot be used", async () => {
  silenceLog();
  const list = await makeList(ada, [{ name: 'Due', elementcategory: 4 }]);
  const { Due } = list.byName;
  const channels = { email: true, notification: true };
  for (const user of [eve, carl]) {
    await ask(ada, 'POST', `${list.path}/accesses`, { userUUID: await meet(ada, user), roleId: 'readOnlyListUser' });
    await ask(user, 'POST', `users/me/subscriptions/${list.path}`);
    await ask(user, 'PUT', 'users/me/settings', { notificationSettings: { activities: channels, reminders: channels } });
  }
  store('users', eve.id, { 'settings.dateFormat': { toString: 1 } });

  const entry = await list.add('Oak');
  const date = new Date(Date.now() + 3_601_500).toISOString();
  await ask(ada, 'PUT', `${list.path}/entries/${entry.id}`, { [`${Due.uuid}_date`]: date, [`${Due.uuid}_hasTime`]: true });
  const { notifications } = await ask(carl, 'GET', 'users/me/notifications');
  expect(notifications[0]).toMatchObject({ listEntryId: entry.id, elementName: 'Due' });

  const before = { listId: list.id, entryId: entry.id, elementId: Due.id, offset: '1 hour' };
  for (const user of [eve, carl]) await ask(user, 'POST', 'users/me/reminders', { reminders: [{ uuid: uuid(), ...before }] });
  const reminded = async () => (await ask(carl, 'GET', 'users/me/notifications')).notifications[0].reminderDate;
  await expect.poll(reminded, { timeout: 5000 }).toBe(date);
});

it('the answer of a visitor is stored, although the mails about it cannot be written', async () => {
  silenceLog();
  const list = await makeList(ada);
  const settings = { captcha: 'none', confirmationEmail: [{ toString: 1 }, 'desk@example.com'], confirmationEmailTemplate: { title: 5 } };
  const view = { type: CODES.viewTypes.FORM, isPublic: true, settings };
  const { id } = await ask(ada, 'POST', `users/me/${list.path}/views`, view);
  const visitor = makeVisitor(service);
  await publish(ada, list, 'writeOnlyListUser', visitor);
  await ask(visitor, 'POST', `${list.path}/forms/${id}/entries`, { [list.title]: 'Rosa' });
  expect(Object.keys(await list.byTitle())).toEqual(['Rosa']);
});

it('an import that fails removes its list, and the next one is not kept waiting', async () => {
  silenceLog();
  const trelloToken = await consent(service, ada, '/stand-ins/trello/1/authorize');
  const start = async () => {
    const board = { id: 'garden', uuid: uuid() };
    await ask(ada, 'POST', 'workspaces/default/lists/import/trello', { trelloToken, trelloBoards: [board] });
    return () => ask(ada, 'GET', `lists/${board.uuid}`);
  };
  const [first, isOver] = [await start(), { timeout: 5000 }];
  await expect.poll(first, isOver).toMatchObject({ isBuilding: false, deprecated_at: null });
  store('listImports', 1, { state: 'waiting', tasks: null });
  const second = await start();
  await expect.poll(second, isOver).toMatchObject({ isBuilding: false, deprecated_at: null });
  expect(await first()).toMatchObject({ isBuilding: false, deprecated_at: expect.any(String) });
});
