/*
 * Tests what several clients of one list notice of each other. The first test follows the messages
 * that two connections of the same user receive, then starts a second service on the same folder
 * to see that the entries were stored. The second lets many clients edit at once and checks the
 * totals that `editTogether` reports.
 */
import { expect, it } from 'vitest';
import { request, signUp, startService } from '../../tests/fixtures/service';
import { ask, connect, editTogether, makeList, startWith, uuid } from '../testing';

it('notifies other devices of new entries, but not the sender, and keeps the entries after a restart', async () => {
  const first = await startService({ keep: true });
  const ada = await signUp(first, 'Ada');
  const list = await makeList(ada);
  const rooms = [`tavrin_room_user_${ada.id}`, `tavrin_room_userlistentries_${ada.id}`];
  const [sender, second] = [await connect(first, ada.token, rooms), await connect(first, ada.token, rooms)];
  const entries = Array.from({ length: 10 }, (_, index) => ({ uuid: uuid(), [list.title]: `Entry ${index}` }));
  // The header names the connection that sends the change, which is how the service knows whom to
  // leave out.
  await ask(ada, 'POST', `${list.path}/entries-bulk`, entries, { 'tavrin-spark-id': sender.id });
  expect(await second.next()).toEqual({ messagetype: 'sync', modelName: 'entries', action: 'update', listIdentifier: list.id });
  // The renaming also serves as a marker: because it is the very next message, nothing else can
  // have arrived for the entries.
  await ask(ada, 'PUT', list.path, { name: 'Renamed' }, { 'tavrin-spark-id': sender.id });
  // a single message was sent for the ten entries
  expect(await second.next()).toMatchObject({ messagetype: 'push', modelName: 'lists', data: { name: 'Renamed' }, user: { id: ada.id } });
  // Checked only after the other device has received both messages, so that an empty list means
  // something.
  expect(sender.messages).toEqual([]);
  await first.close();

  const again = await startService({ folder: first.folder });
  // The token comes from the first service and must still be accepted after the restart.
  const headers = { authorization: `Bearer ${ada.token}` };
  const response = await request(again.url, 'POST', `/api/v1/${list.path}/entries/filter`, { filter: null }, headers);
  expect(response.body.map(({ displayString }: any) => displayString)).toEqual(entries.map((_, index) => `Entry ${index}`));
  await again.close();
});

it('keeps all changes of two hundred clients that edit a list at the same time, each with its own timestamp', async () => {
  const [service, ada] = await startWith('Ada');
  const list = await makeList(ada, [
    { name: 'Below', elementcategory: 18 },
    { name: 'Number', elementcategory: 2 },
  ]);
  // The end depends on the number of changes and not on elapsed time, so a slow machine does not
  // test less.
  const result = await editTogether(ada, list, { isOver: (changes) => changes >= 300 });
  expect(result).toMatchObject({ doubleStamps: 0, lost: 0, entries: 202 });
  // Only a lower bound, whereas the figures above must match exactly.
  expect(result.accepted).toBeGreaterThanOrEqual(400);
  await service.close();
});
