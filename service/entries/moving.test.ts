import { afterAll, beforeAll, expect, it } from 'vitest';
import type { TestService, TestUser } from '../../tests/fixtures/service';
import { ask, makeList, meet, startWith, type TestList, uuid } from '../testing';

let service: TestService;
let ada: TestUser;
let ben: TestUser;
let eve: TestUser;
beforeAll(async () => {
  [service, ada, ben, eve] = await startWith('Ada', 'Ben', 'Eve');
});
afterAll(() => service.close());

const fields = [
  { name: 'Day', elementcategory: 4 },
  { name: 'After', elementcategory: 19 },
];
const share = async (list: TestList, member: TestUser) =>
  ask(ada, 'POST', `lists/${list.id}/accesses`, { uuid: uuid(), userUUID: await meet(ada, member), roleId: 'listAdmin' });
const inTwoDays = new Date(Date.now() + 48 * 3_600_000).toISOString();
const dayOf = (list: TestList) => ({ [`${list.byName.Day.uuid}_date`]: inTwoDays, [`${list.byName.Day.uuid}_hasTime`]: true });
const after = (list: TestList, entry: any) => entry[`${list.byName.After.uuid}_references`];

it('makes duplicates depend on each other, and on what was not duplicated', async () => {
  const list = await makeList(ada, fields);
  const { uuid: key } = list.byName.After;
  const [dig, build] = [await list.add('Dig'), await list.add('Build')];
  const tag = { type: 'ss', lag: '1 day', text: '' };
  const paint = await list.add('Paint', {
    [`${key}_references`]: [dig.uuid, build.uuid],
    [`${key}_tags`]: { [dig.uuid]: tag, [build.uuid]: tag },
  });
  const copies: any[] = await ask(ada, 'POST', `${list.path}/entries/copy/filter`, { listEntryUuids: [build.uuid, paint.uuid] });
  const [newBuild, newPaint] = ['Build', 'Paint'].map((title) => copies.find(({ displayString }) => displayString === title));
  expect([after(list, newPaint), newPaint[`${key}_tags`]]).toEqual([[dig.uuid, newBuild.uuid], { [dig.uuid]: tag, [newBuild.uuid]: tag }]);
  expect(after(list, await ask(ada, 'GET', `${list.path}/entries/${paint.uuid}`))).toEqual([dig.uuid, build.uuid]);
});

it('takes comments, dependencies, recurrences and reminders along to another list', async () => {
  const [from, to] = [await makeList(ada, fields), await makeList(ada, fields)];
  for (const list of [from, to]) await share(list, ben);
  await share(from, eve);
  const dig = await from.add('Dig', dayOf(from));
  const build = await from.add('Build', { [`${from.byName.After.uuid}_references`]: [dig.uuid] });
  const place = `users/me/lists/${from.id}/entries/${dig.uuid}/activities`;
  const { username } = await ask(ada, 'GET', 'users/me');
  const question = await ask(ben, 'POST', place, { uuid: uuid(), message: `@${username} how deep?` });
  await ask(ada, 'POST', place, { uuid: uuid(), message: 'Very', parentUUID: question.uuid });
  const rule = { type: 'auto', frequency: 'weekly', interval: 1, dateTimeStart: null, timezone: 'UTC' };
  await ask(ada, 'POST', `${from.path}/elements/${from.byName.Day.id}/entries/${dig.id}/recurrence/rules`, rule);
  for (const user of [ben, eve]) {
    const reminder = { uuid: uuid(), listId: from.id, entryId: dig.id, elementId: from.byName.Day.id, offset: '1 hour' };
    await ask(user, 'POST', 'users/me/reminders', { reminders: [reminder] });
  }

  const moved: any[] = await ask(ben, 'PUT', `${from.path}/moveToList/${to.id}`, { listEntryUuids: [dig.uuid, build.uuid] });
  const [newDig, newBuild] = ['Dig', 'Build'].map((title) => moved.find(({ displayString }) => displayString === title));
  expect([after(to, newBuild), newDig.comment_count]).toEqual([[newDig.uuid], 2]);

  const { activities } = await ask(ada, 'GET', `${to.path}/entries/${newDig.uuid}/activities`);
  const comments = activities.filter(({ message }: any) => message);
  expect(comments.map(({ message, userId }: any) => [message, userId])).toEqual([
    ['Very', ada.id],
    [`@${username} how deep?`, ben.id],
  ]);
  expect(comments[0].parentUUID).toBe(comments[1].uuid);
  const { notifications } = await ask(ada, 'GET', 'users/me/notifications');
  const mention = notifications.find(({ activityMessage }: any) => activityMessage?.includes('how deep'));
  expect(mention).toMatchObject({ listId: to.id, listEntryShortId: newDig.shortId });

  const remindersOf = async (user: TestUser) =>
    (await ask(user, 'GET', 'users/me/reminders')).map(({ listId, elementId }: any) => [listId, elementId]);
  expect([await remindersOf(ben), await remindersOf(eve)]).toEqual([[[to.id, to.byName.Day.id]], []]);

  const coming = async (list: TestList) => {
    const sources = [{ listId: list.id, dateElementId: list.byName.Day.id }];
    const dateTo = new Date(Date.parse(inTwoDays) + 15 * 24 * 3_600_000).toISOString();
    return (await ask(ada, 'POST', 'users/me/entries/calendar', { sources, dateFrom: inTwoDays, dateTo })).virtualOccurrences.length;
  };
  expect([await coming(from), await coming(to)]).toEqual([0, 2]);
});
