/*
 * Fills a list in one service, closes it and starts another on the same folder, so that the list
 * is read anew while six requests arrive together. The order of the answers shows whether that
 * reading holds up the others, and one more load afterwards shows what the list contains.
 */
import { keyBy } from 'lodash-es';
import { expect, test } from 'vitest';
import { request, signUp, startService, type TestUser } from '../../tests/fixtures/service';
import { ask, makeList, uuid } from '../testing';

const COUNT = 5000;

test('while a long list is first read others are answered, and what they change is in it', async () => {
  const first = await startService({ keep: true });
  const user = await signUp(first, 'Ada');
  const list = await makeList(user);
  const made = Array.from({ length: COUNT }, (_, index) => ({ uuid: uuid(), [list.title]: `Entry ${index}` }));
  for (let start = 0; start < COUNT; start += 1000) await ask(user, 'POST', `${list.path}/entries-bulk`, made.slice(start, start + 1000));
  await first.close();

  const again = await startService({ folder: first.folder });
  // The token from the first service goes on working, as the folder was kept. Requests have to go
  // to the new URL, though.
  const ada: TestUser = {
    ...user,
    request: (method, path, body, headers) => request(again.url, method, path, body, { authorization: `Bearer ${user.token}`, ...headers }),
  };
  const answered: string[] = [];
  // `finally` passes the result on, so `answered` fills up in the order in which the answers
  // arrive.
  const note = <Result>(name: string, answer: Promise<Result>) => answer.finally(() => answered.push(name));
  const load = () => ask(ada, 'POST', 'users/me/entries', { sources: [{ listId: list.id }], limit: 2 * COUNT });
  const nameOf = (index: number) => `${list.path}/entries/${made[index].uuid}`;
  const added = uuid();
  await Promise.all([
    note('page', load()),
    note('the same page', load()),
    note('edit', ask(ada, 'PUT', nameOf(0), { [list.title]: 'Changed' })),
    note('late edit', ask(ada, 'PUT', nameOf(COUNT - 1), { [list.title]: 'Changed too' })),
    note('new entry', ask(ada, 'POST', `${list.path}/entries`, { uuid: added, [list.title]: 'New' })),
    // what is rolled back makes the server forget all that it has read
    note('refusal', ada.request('POST', `/api/v1/${list.path}/entries-bulk`, [{ uuid: uuid(), [list.title]: 'Refused' }, made[1]])),
  ]);
  // Either load may finish first, hence the sorting.
  expect(answered.slice(-2).sort()).toEqual(['page', 'the same page']);

  const { listEntries, filteredTotal } = await load();
  const texts = keyBy(listEntries, 'uuid');
  // The 5000 entries and 'New'. 'Refused' is missing, because `made[1]` exists already and the
  // whole request fails with it.
  expect(filteredTotal).toBe(COUNT + 1);
  expect([made[0], made[1], made[COUNT - 1], { uuid: added }].map((entry) => texts[entry.uuid].displayString)).toEqual([
    'Changed',
    'Entry 1',
    'Changed too',
    'New',
  ]);
  expect(listEntries.map(({ id }: { id: number }) => id)).toEqual(
    listEntries.map(({ id }: { id: number }) => id).sort((a: number, b: number) => a - b),
  );
  await again.close();
});
