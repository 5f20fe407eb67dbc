import { afterAll, beforeAll, expect, it, onTestFinished, vi } from 'vitest';
import type { TestService, TestUser } from '../tests/fixtures/service';
import { databaseFile, engine } from './db/dataFolder';
import { ask, consent, makeList, meet, startWith, uuid } from './testing';

/** Earlier versions stored values that the server cannot use. What they break concerns nobody else. */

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

it("changes, notifications and reminders of others go on if a user's settings cannot be read", async () => {
  silenceLog();
  const list = await makeList(ada, [{ name: 'Who', elementcategory: 7 }]);
  for (const user of [eve, carl]) {
    await ask(ada, 'POST', `${list.path}/accesses`, { userUUID: await meet(ada, user), roleId: 'readOnlyListUser' });
    await ask(user, 'POST', `users/me/subscriptions/${list.path}`);
  }
  store('users', eve.id, {
    'settings.language': 5,
    'settings.notificationSettings': { subscriptions: { email: true }, reminders: { email: true } },
  });

  const entry = await list.add('Oak', { [`${list.byName.Who.uuid}_persons`]: [eve.id] });
  const { notifications } = await ask(carl, 'GET', 'users/me/notifications');
  expect(notifications[0]).toMatchObject({ listId: list.id, listEntryId: entry.id });

  await ask(carl, 'PUT', 'users/me/settings', { notificationSettings: { reminders: { notification: true } } });
  const alarmDate = new Date(Date.now() + 1200).toISOString();
  for (const user of [eve, carl])
    await ask(user, 'POST', 'users/me/reminders', { reminders: [{ uuid: uuid(), listId: list.id, entryId: entry.id, alarmDate }] });
  const reminded = async () =>
    (await ask(carl, 'GET', 'users/me/notifications')).notifications.filter(({ reminderDate }: any) => reminderDate);
  await expect.poll(reminded, { timeout: 5000 }).toHaveLength(1);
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
