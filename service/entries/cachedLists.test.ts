/*
 * Exercises the cache of whole lists in two ways. The first test runs a service over a long list
 * and sends edits, a deletion and a refused request while that list is being read in slices. The
 * second calls the functions of `makeCachedLists` directly on a small table in a temporary
 * database and rolls back transactions and a savepoint to see which lists stay in memory.
 */
import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { keyBy } from 'lodash-es';
import { expect, onTestFinished, test } from 'vitest';
import { request, signUp, startService, type TestUser } from '../../tests/fixtures/service';
import { openDatabase, removeWith, table, withSavepoint } from '../db/database';
import { ask, makeList, uuid } from '../testing';
import { makeCachedLists } from './cachedLists';
import type { StoredEntry } from './store';

/**
 * Above the 1000 entries that are read at once, so reading takes at least 20 slices of 250, with
 * other requests let in between.
 */
const COUNT = 5000;

test('handles other requests while it first reads a long list, and includes their changes', async () => {
  const first = await startService({ keep: true });
  const user = await signUp(first, 'Ada');
  const list = await makeList(user, [{ name: 'Day', elementcategory: 4 }]);
  const made = Array.from({ length: COUNT }, (_, index) => ({ uuid: uuid(), [list.title]: `Entry ${index}` }));
  for (let start = 0; start < COUNT; start += 1000) await ask(user, 'POST', `${list.path}/entries-bulk`, made.slice(start, start + 1000));
  const rule = { type: 'auto', frequency: 'daily', interval: 1, timezone: 'UTC' };
  // Because of this rule, deleting the entry later needs the whole list, so that request has to
  // wait for the reading too.
  await ask(user, 'POST', `${list.path}/elements/${list.byName.Day.id}/entries/${made[2].uuid}/recurrence/rules`, rule);
  await first.close();

  // A new service on the same folder starts with an empty cache, so the first load has to read the
  // list from the database.
  const again = await startService({ folder: first.folder });
  const ada: TestUser = {
    ...user,
    request: (method, path, body, headers) => request(again.url, method, path, body, { authorization: `Bearer ${user.token}`, ...headers }),
  };
  const answered: string[] = [];
  // Records the order in which requests finish, failed ones included.
  const note = <Result>(name: string, response: Promise<Result>) => response.finally(() => answered.push(name));
  const load = () => ask(ada, 'POST', 'users/me/entries', { sources: [{ listId: list.id }], limit: 2 * COUNT });
  const nameOf = (index: number) => `${list.path}/entries/${made[index].uuid}`;
  const added = uuid();
  // The first entry is likely to be in a slice already read and the last in one still to come, so
  // the edits reach the list both by `keepInStep` and with their slice.
  await Promise.all([
    note('page', load()),
    note('the same page', load()),
    note('edit', ask(ada, 'PUT', nameOf(0), { [list.title]: 'Changed' })),
    note('late edit', ask(ada, 'PUT', nameOf(COUNT - 1), { [list.title]: 'Changed too' })),
    // the other entries of its recurrence may have to follow
    note('archived', ask(ada, 'DELETE', nameOf(2))),
    note('new entry', ask(ada, 'POST', `${list.path}/entries`, { uuid: added, [list.title]: 'New' })),
    // a rollback discards the cached entries of the list
    note('refusal', ada.request('POST', `/api/v1/${list.path}/entries-bulk`, [{ uuid: uuid(), [list.title]: 'Refused' }, made[1]])),
  ]);
  // The other four of the seven requests must have been answered before these. Sorting ignores the
  // order among the last three.
  expect(answered.slice(-3).sort()).toEqual(['archived', 'page', 'the same page']);

  const { listEntries, filteredTotal } = await load();
  const texts = keyBy(listEntries, 'uuid');
  // One entry was deleted, one added and none kept from the refused request: 5000 - 1 + 1.
  expect(filteredTotal).toBe(COUNT);
  expect([made[0], made[1], made[COUNT - 1], { uuid: added }].map((entry) => texts[entry.uuid].displayString)).toEqual([
    'Changed',
    'Entry 1',
    'Changed too',
    'New',
  ]);
  // A Map keeps insertion order, so an entry put in before its slice was read would stand ahead of
  // lower ids.
  expect(listEntries.map(({ id }: { id: number }) => id)).toEqual(
    listEntries.map(({ id }: { id: number }) => id).sort((a: number, b: number) => a - b),
  );
  await again.close();
});

test('a rollback discards the cached entries only of lists that may have changed', () => {
  const entries = table<StoredEntry>('entriesOfKeptLists', { columns: ['listId'] });
  const { entriesOf, versionOf, keepInStep } = makeCachedLists(entries);
  const folder = mkdtempSync(join(tmpdir(), 'tavrin-'));
  const database = openDatabase(folder);
  onTestFinished(() => {
    database.close();
    rmSync(folder, { recursive: true });
  });
  const add = (listId: number) => {
    // Must be taken before the insert: `keepInStep` ignores writes whose earlier version is not
    // the one the cache stands at.
    const version = entries.version();
    const entry = entries.insert({ listId } as StoredEntry);
    keepInStep(version, [entry]);
  };
  const refuse = (): never => {
    throw new Error('refused');
  };
  const read = () => database.transaction(() => [1, 2].map((listId) => ({ entries: entriesOf(listId), version: versionOf(listId) })));
  const sizes = () => read().map((list) => list.entries.size);

  database.transaction(() => [1, 1, 2].forEach(add));
  const [first, second] = read();
  const write = () => {
    // Changes the cached list before failing, so that the rollback has something to discard.
    add(1);
    expect(entriesOf(1).size).toBe(3);
    refuse();
  };
  expect(() => database.transaction(write)).toThrow('refused');
  expect(sizes()).toEqual([2, 1]);
  // The version rises instead of returning to the old number, so results computed during the
  // failed transaction do not pass as current.
  expect(read()[0].version).toBeGreaterThan(first.version);
  expect(read()[1]).toEqual(second);
  // The same Map object shows that list 2 was kept, not read again with equal content.
  expect(read()[1].entries).toBe(second.entries);

  // changes made before the savepoint are cached
  database.transaction(() => {
    // The error is caught inside the transaction, so this entry is committed and only the write to
    // list 1 is undone.
    add(2);
    expect(() => withSavepoint(write)).toThrow('refused');
  });
  expect(sizes()).toEqual([2, 2]);

  const removeAll = () => {
    // This removal bypasses `keepInStep`, so the cache notices a foreign change and starts afresh
    // within the transaction, which the rollback then has to undo as well.
    removeWith('listId', 2);
    expect(entriesOf(2).size).toBe(0);
    write();
  };
  expect(() => database.transaction(removeAll)).toThrow('refused');
  expect(sizes()).toEqual([2, 2]);
});
