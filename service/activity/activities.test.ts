import { afterAll, beforeAll, describe, expect, it } from 'vitest';
import { CODES } from '../../src/shared/records';
import { inEdition } from '../../tests/fixtures/editions';
import { makeNotebook } from '../../tests/fixtures/notebook';
import type { TestService, TestUser } from '../../tests/fixtures/service';
import { ask, codeOf, connect, makeList, makeVisitor, meet, publish, startWith, type TestList, uuid } from '../testing';

let service: TestService;
let ada: TestUser;
let eve: TestUser;
let carl: TestUser;
let uuids: Map<TestUser, string>;
beforeAll(async () => {
  [service, ada, eve, carl] = await startWith('Ada', 'Eve', 'Carl');
  uuids = new Map([
    [eve, await meet(ada, eve)],
    [carl, await meet(ada, carl)],
  ]);
});
afterAll(() => service.close());

const share = (list: TestList, user: TestUser, values: object = {}) =>
  ask(ada, 'POST', `${list.path}/accesses`, { userUUID: uuids.get(user), roleId: 'listUser', ...values });
const usernameOf = async (user: TestUser) => (await ask(user, 'GET', 'users/me')).username;
const comment = (user: TestUser, place: string, message: string, values: object = {}) =>
  ask(user, 'POST', `users/me/${place}/activities`, { uuid: uuid(), message, created_at: new Date().toISOString(), ...values });
/** The mails to a user, newest first. */
async function mailsTo(user: TestUser) {
  const { email } = await ask(user, 'GET', 'users/me');
  const { body } = await user.request('GET', `/mails?to=${encodeURIComponent(email)}`);
  return [...body.matchAll(/<h2>(.*)<\/h2>[\s\S]*?pre-line">([\s\S]*?)<\/p>/g)].map(([, subject, text]) => ({ subject, text }));
}
const notificationsOf = async (user: TestUser) => (await ask(user, 'GET', 'users/me/notifications')).notifications;

describe('the change log', () => {
  it('distinguishes created from changed entries in bulk changes', async () => {
    const list = await makeList(ada);
    const entries = ['Soil', 'Seeds'].map((title) => ({ uuid: uuid(), [list.title]: title }));
    await ask(ada, 'POST', `${list.path}/entries-bulk`, entries);
    const [told] = (await ask(ada, 'GET', `${list.path}/activities`)).activities;
    expect(told).toMatchObject({ type: 8, bulk_rowcount: 2, changedData: { isAdded: true } });
  });

  it('contains the changes of each field, so that they can be undone', async () => {
    const options = { predefinedCategories: [{ name: 'Open' }, { name: 'Done' }] };
    const list = await makeList(ada, [
      { name: 'Stage', elementcategory: 6, elementData: options },
      { name: 'Day', elementcategory: 4 },
      { name: 'Count', elementcategory: 2 },
    ]);
    const { Stage: stage, Day: day, Count: count } = list.byName;
    const entry = await list.add('Task');
    const put = (values: object) => ask(ada, 'PUT', `${list.path}/entries/${entry.uuid}`, values);
    await put({ [list.title]: 'Better task' });
    await put({ [`${stage.uuid}_categories`]: [stage.elementData.predefinedCategories[1].id], [`${count.uuid}_number`]: 2 });
    await put({ [`${day.uuid}_date`]: '2024-03-05', [`${day.uuid}_hasTime`]: false });
    await put({ checklists: [{ uuid: uuid(), name: 'Steps', items: [], shouldCheckedItemsBeHidden: false }] });
    await ask(ada, 'DELETE', `${list.path}/entries/${entry.uuid}`);

    const { activities, total } = await ask(ada, 'GET', `${list.path}/entries/${entry.uuid}/activities`);
    const told = activities.map(({ type, elementName, changedData }: any) => [
      type,
      elementName ?? null,
      Object.keys(changedData ?? {})[0] ?? null,
    ]);
    expect([total, told]).toEqual([
      7,
      [
        [3, null, null],
        [20, null, 'checklist'],
        [2, 'Day', 'date'],
        [2, 'Count', 'number'],
        [2, 'Stage', 'categories'],
        [2, 'Title', 'text'],
        [1, null, null],
      ],
    ]);
    expect(activities[5].changedData).toEqual({ text: { valueFrom: 'Task', valueTo: 'Better task' } });
    expect(activities[5]).toMatchObject({
      changedDataElementId: list.byName.Title.id,
      listName: 'Things',
      listEntryDisplayString: 'Better task',
      userDisplayname: 'Ada',
    });
    expect(activities[4].changedData.categories).toMatchObject({ valueFromAsStrings: [], valueToAsStrings: ['Done'] });
    expect(activities[2].changedData.date.valueTo).toEqual({ date: '2024-03-05', hasTime: false, endDate: null, duration: null });
  });

  it('shows formatted text without its tags, but keeps them for undoing the change', async () => {
    const list = await makeList(ada, [{ name: 'Notes', elementcategory: 1 }]);
    const key = `${list.byName.Notes.uuid}_text`;
    const entry = await list.add('Task', { [key]: '<p>Old <b>plan</b></p>', [`${key}Type`]: 'html' });
    await ask(ada, 'PUT', `${list.path}/entries/${entry.uuid}`, { [key]: '<p>New plan</p>' });
    const { activities } = await ask(ada, 'GET', `${list.path}/entries/${entry.uuid}/activities`);
    const [from, to] = [entry[key], '<p>New plan</p>'];
    const text = { valueFrom: from, valueTo: to, valueFromAsString: 'Old plan', valueToAsString: 'New plan' };
    expect(activities[0].changedData).toEqual({ text });
  });

  it('names a note with the titles that it mentions, if the reader may see them', async () => {
    const notebook = await makeNotebook(ada);
    const path = `lists/${notebook.id}`;
    const find = async (text: string) =>
      (await ask(ada, 'POST', `${path}/entries/filter`, { limit: 50 })).find((entry: any) => entry.displayString.startsWith(text));
    await notebook.addPage('Log_1_', ['secret plan']);
    const secret = await find('secret');
    await notebook.addPage('Plans', [`see ((${secret.uuid})) in **[[Log_1_]]**`]);
    const note = await find('see');
    const title = (await ask(ada, 'GET', `${path}/elements`)).find(({ isPrimary }: any) => isPrimary);
    const filter = { AND: { TERMS: [{ elementId: title.id, modus: 'contains', text: 'secret', negated: true }] } };
    await share({ path } as TestList, eve, { entryRestrictions: { filter } });

    const namesFor = async (user: TestUser) => {
      const { activities } = await ask(user, 'GET', `${path}/activities`);
      return [...new Set(activities.map(({ listEntryDisplayString }: any) => listEntryDisplayString).filter(Boolean))].sort();
    };
    expect(await namesFor(ada)).toEqual(['Log_1_', 'Plans', 'secret plan', 'see secret plan in Log_1_']);
    expect(await namesFor(eve)).toEqual(['Log_1_', 'Plans', 'see … in Log_1_']);

    const textChangeFor = async (user: TestUser) => {
      const { activities } = await ask(user, 'GET', `${path}/entries/${note.uuid}/activities`);
      return activities.find(({ changedData }: any) => changedData?.text).changedData.text;
    };
    const before = note[`${title.uuid}_text`];
    const put = (text: string) => ask(ada, 'PUT', `${path}/entries/${note.uuid}`, { [`${title.uuid}_text`]: text });
    const after = before.replace('see', 'read');
    await put(after);
    const change = { valueFrom: before, valueTo: after };
    const shown = { valueFromAsString: 'see secret plan in Log_1_', valueToAsString: 'read secret plan in Log_1_' };
    expect(await textChangeFor(ada)).toEqual({ ...change, ...shown });
    expect((await textChangeFor(eve)).valueToAsString).toBe('read … in Log_1_');
    await put(before);

    await comment(ada, `${path}/entries/${note.uuid}`, `Look, @${await usernameOf(eve)}`);
    expect((await notificationsOf(inEdition(eve, 'quillory')))[0].listEntryDisplayString).toBe('see … in Log_1_');
  });

  it('can be loaded in pages, by type, and from a watermark until nothing is new', async () => {
    const list = await makeList(ada);
    // the server's timestamps can be ahead of the clock after many quick requests
    for (const text of ['One', 'Two', 'Three']) await comment(ada, list.path, text, { created_at: undefined });
    const get = (query: string) => ask(ada, 'GET', `${list.path}/activities?${query}`);
    const page = await get('filter=1&limit=2');
    expect([page.activities.map(({ message }: any) => message), page.thereAreMoreResults, page.total]).toEqual([['Three', 'Two'], true, 3]);
    expect((await get('filter=2')).activities.map(({ type }: any) => type)).toEqual([1]);

    const sync = (body: object) => ask(ada, 'POST', `${list.path}/activities/sync`, { filter: 1, ...body });
    const first = await sync({ limit: 2 });
    const rest = await sync({ limit: 2, watermark: first.nextWatermark });
    expect([...first.activities, ...rest.activities].map(({ message }) => message)).toEqual(['One', 'Two', 'Three']);
    const stamps = await ask(ada, 'GET', `${list.path}/updated-at`);
    expect(rest.nextWatermark.updated_at).toBe(stamps.comments);
    expect((await sync({ watermark: rest.nextWatermark })).activities).toEqual([]);

    const latest = await ask(ada, 'POST', 'latest-activities', { listIds: [], workspaceIds: [list.workspaceId], filter: 0 });
    expect([latest.listIds, latest.byWorkspace[list.workspaceId].message]).toEqual([[list.id], 'Three']);
  });
});

describe('comments', () => {
  it('can be added, replied to, changed by their author, and deleted with their text', async () => {
    const list = await makeList(ada);
    await share(list, eve);
    const entry = await list.add('Task');
    const place = `${list.path}/entries/${entry.uuid}`;
    const data = { url: 'https://example.com/a', metadata: { title: 'no' } };
    const said = await comment(ada, place, 'Look', { enrichments: [{ uuid: uuid(), type: 'Link', data }] });
    expect(said).toMatchObject({ listEntryUUID: entry.uuid, enrichments: [{ data: { url: data.url } }] });
    const again = await ada.request('POST', `/api/v1/users/me/${place}/activities`, { uuid: said.uuid, message: 'Look' });
    expect([again.body.error.code, (await ask(ada, 'GET', place.replace('/entries', '/entries'))).comment_count]).toEqual(['C14', 1]);

    const reply = await comment(eve, place, 'I see', { parentUUID: said.uuid });
    expect(reply.parentUUID).toBe(said.uuid);
    const own = `${list.path}/activities/${said.uuid}`;
    expect(await codeOf(eve, 'PUT', own, { message: 'Hers' })).toBe('A5');
    expect(await codeOf(eve, 'DELETE', own)).toBe('A5');
    expect((await ask(ada, 'PUT', own, { message: 'Look!' })).message).toBe('Look!');

    const reaction = { uuid: uuid(), emoji: '👍' };
    expect(await codeOf(ada, 'POST', `activities/${said.uuid}/reactions`, reaction)).toBe('E3');
    await ask(eve, 'POST', `activities/${said.uuid}/reactions`, reaction);
    const twice = await ask(eve, 'POST', `activities/${said.uuid}/reactions`, { ...reaction, uuid: uuid() });
    expect(twice.reactions).toEqual([{ ...reaction, userId: eve.id }]);
    expect((await notificationsOf(ada))[0]).toMatchObject({ notificationType: 5, activityMessage: '👍', activityParentMessage: 'Look!' });
    expect((await ask(eve, 'DELETE', `activities/${said.uuid}/reactions/${reaction.uuid}`)).reactions).toEqual([]);

    const removed = await ask(ada, 'DELETE', own);
    expect([removed.message, removed.enrichments, removed.deprecated_at !== null]).toEqual([null, [], true]);
    expect(JSON.stringify(await ask(eve, 'GET', `${list.path}/activities`))).not.toContain('Look');
    expect((await ask(ada, 'GET', place)).comment_count, 'only the reply is left').toBe(1);
  });

  it('are synchronized again when their entry is renamed', async () => {
    const list = await makeList(ada);
    const entry = await list.add('Roses');
    await comment(ada, `${list.path}/entries/${entry.uuid}`, 'Red ones');
    const read = (watermark?: object) => ask(ada, 'POST', `${list.path}/activities/sync`, { filter: 1, limit: 10, watermark });
    const { nextWatermark } = await read();
    await ask(ada, 'PUT', `${list.path}/entries/${entry.uuid}`, { [list.title]: 'Tulips' });
    expect((await read(nextWatermark)).activities).toMatchObject([{ message: 'Red ones', listEntryDisplayString: 'Tulips' }]);
  });

  it('can be converted to an entry once, and are copied with their files', async () => {
    const [list, other] = [await makeList(ada, [{ name: 'Who', elementcategory: 14 }]), await makeList(ada)];
    const said = await comment(ada, list.path, `Ask @${await usernameOf(ada)}`);
    const copy = await ask(ada, 'POST', `activities/${said.uuid}/copy/${other.path}`, { uuid: uuid() });
    expect([copy.message, copy.listId]).toEqual([said.message, other.id]);
    const body = { entryPrototype: { uuid: uuid() } };
    const { entry, activity } = await ask(ada, 'POST', `activities/${said.uuid}/convert/${list.path}/entries`, body);
    expect([entry.displayString, entry[`${list.byName.Who.uuid}_persons`], activity.message]).toEqual([said.message, [ada.id], '']);
    expect(activity.enrichments).toMatchObject([{ type: 'ListEntry', listEntryUUID: body.entryPrototype.uuid }]);
    const second = { entryPrototype: { uuid: uuid() } };
    expect(await codeOf(ada, 'POST', `activities/${said.uuid}/convert/${list.path}/entries`, second)).toBe('C22');
  });
});

describe('notifications', () => {
  it('are sent once to each user who can see the resource, with the most important reason, but not to the author', async () => {
    const list = await makeList(ada, [{ name: 'Who', elementcategory: 14 }]);
    await share(list, eve);
    expect((await notificationsOf(eve))[0]).toMatchObject({ notificationType: 8, listName: 'Things', senderDisplayname: 'Ada' });
    for (const user of [ada, eve]) await ask(user, 'POST', `users/me/subscriptions/${list.path}`, {});
    await comment(ada, list.path, `Hello @${await usernameOf(eve)}, not @${await usernameOf(carl)} nor @${await usernameOf(ada)}`);
    const reasons = async (user: TestUser) =>
      (await ask(user, 'GET', `users/me/notifications?listId=${list.id}`)).notifications.map(
        ({ notificationType }: any) => notificationType,
      );
    expect([await reasons(eve), (await reasons(carl)).length]).toEqual([[2, 8], 0]);

    const entry = await list.add('Task', { [`${list.byName.Who.uuid}_persons`]: [eve.id] });
    expect((await notificationsOf(eve))[0]).toMatchObject({ notificationType: 7, elementName: 'Who', listEntryDisplayString: 'Task' });
    // users who are assigned to an entry are subscribed to it
    expect((await ask(eve, 'GET', `users/me/subscriptions/${list.path}/entries/${entry.id}`)).listEntryId).toBe(entry.id);

    const newOnes = async () => (await ask(eve, 'GET', 'users/me/new-notifications-in-minimal-format')).length;
    const before = await newOnes();
    const read = await ask(eve, 'PUT', 'users/me/notifications', {
      update: { isNew: false, isRead: true },
      where: { listEntryId: entry.id },
    });
    expect([read.length, await newOnes()]).toEqual([1, before - 1]);

    // activities of lists to which the user has lost access are not returned
    const { accesses } = await ask(ada, 'GET', `${list.path}/accesses`);
    await ask(ada, 'DELETE', `${list.path}/accesses/${accesses.find(({ userId }: any) => userId === eve.id).id}`);
    expect((await notificationsOf(eve)).filter(({ listId }: any) => listId === list.id)).toEqual([]);
  });

  it('of a chat are sent to all participants, and its author sees who has read the message', async () => {
    const headers = { 'tavrin-app-type': 'murmo' };
    const { id } = await ask(ada, 'POST', 'workspaces', { name: 'Crew' }, headers);
    await ask(ada, 'POST', `workspaces/${id}/accesses`, { userUUID: uuids.get(eve), roleId: 'workspaceUser' });
    const said = await comment(ada, `workspaces/${id}`, 'Ahoy');
    const receivers = async () => (await ask(ada, 'GET', `workspaces/${id}/activities/${said.uuid}`)).receivers;
    expect(await receivers()).toEqual([{ userId: eve.id, read_at: null }]);
    const { notifications } = await ask(eve, 'GET', 'users/me/notifications', undefined, headers);
    expect(notifications[0]).toMatchObject({ notificationType: 4, appType: 'murmo', activityMessage: 'Ahoy', workspaceName: 'Crew' });
    await ask(eve, 'PUT', 'users/me/notifications', { update: { isNew: false, isRead: true }, where: { workspaceId: id } });
    expect(await receivers()).toEqual([{ userId: eve.id, read_at: expect.any(String) }]);
  });

  it('of a saved filter are sent for matching entries', async () => {
    const list = await makeList(ada);
    await share(list, carl);
    const filterTree = { AND: { TERMS: [{ elementId: list.byName.Title.id, modus: 'contains', text: 'urgent' }] } };
    const filter = await ask(carl, 'POST', `users/me/${list.path}/filters`, { name: 'Urgent', isPublic: true, filterTree });
    await ask(carl, 'POST', `users/me/subscriptions/${list.path}/filter/${filter.id}`, {});
    await list.add('Later');
    await list.add('Now, urgent');
    const told = (await notificationsOf(carl)).filter(({ notificationType }: any) => notificationType === 1);
    expect(told.map(({ listEntryDisplayString }: any) => listEntryDisplayString)).toEqual(['Now, urgent']);
    expect(await ask(carl, 'GET', 'users/me/subscriptions')).toMatchObject([{ filter: { name: 'Urgent' }, list: { id: list.id } }]);
  });

  it('are mailed in the language of the receiver, and name the entry, or the list for several entries', async () => {
    const list = await makeList(ada, [{ name: 'Helpers', elementcategory: 14 }]);
    await share(list, eve);
    await ask(eve, 'PUT', 'users/me/settings', { language: 'de' });
    const [soil, ...others] = [await list.add('Soil'), await list.add('Seeds'), await list.add('Pots')];
    await ask(ada, 'PUT', `${list.path}/entries/${soil.uuid}`, { [`${list.byName.Helpers.uuid}_persons`]: [eve.id] });
    const many = { listEntryUuids: others.map((entry) => entry.uuid), value: [eve.id] };
    await ask(ada, 'PUT', `${list.path}/elements/${list.byName.Helpers.id}/entries/filter/add`, many);
    await comment(ada, `${list.path}/entries/${soil.id}`, `@${await usernameOf(eve)} 5*3*2 snake_case_name\n3. May`);
    expect((await mailsTo(eve)).slice(0, 3)).toEqual([
      {
        subject: `Ada hat dich in „Soil“ erwähnt: @${await usernameOf(eve)} 5*3*2 snake_case_name 3. May`,
        text: `Ada hat dich in „Soil“ erwähnt: @${await usernameOf(eve)} 5*3*2 snake_case_name\n3. May`,
      },
      ...['Ada hat dich zu Helpers von mehreren Einträgen in „Things“ hinzugefügt.', 'Ada hat dich zu Helpers von „Soil“ hinzugefügt.'].map(
        (text) => ({ subject: text, text }),
      ),
    ]);
  });

  it('are mailed once for a move, and for a change of several fields or entries, with the formats and the time zone of the receiver', async () => {
    const list = await makeList(ada, [
      { name: 'Weight', elementcategory: 2 },
      { name: 'Day', elementcategory: 4 },
    ]);
    await share(list, carl);
    const channels = { email: true, notification: true };
    const formats = { dateFormat: 'DD.MM.YYYY', timeFormat: 'HH:mm', decimalFormat: 2 };
    await ask(carl, 'PUT', 'users/me/settings', { notificationSettings: { activities: channels }, ...formats });
    await ask(carl, 'PUT', 'users/me/changeTimezone', { timezone: 'Europe/Berlin' });
    const entry = await list.add('Soil');
    await ask(carl, 'POST', `users/me/subscriptions/${list.path}`, {});
    await ask(ada, 'PUT', `${list.path}/entries/${entry.uuid}`, {
      [list.title]: 'Peat',
      [`${list.byName.Weight.uuid}_number`]: 1234.5,
      [`${list.byName.Day.uuid}_date`]: '2027-07-01T22:30:00.000Z',
      [`${list.byName.Day.uuid}_hasTime`]: true,
    });
    const changes = ['Title of “Soil” in “Things” to “Peat”', 'Weight of “Peat” in “Things” to “1.234,50”'];
    const texts = [...changes, 'Day of “Peat” in “Things” to “02.07.2027 00:30”'].map((change) => `Ada changed ${change}.`);
    const ofEntry = (await mailsTo(carl)).filter(({ subject }) => subject.includes('“Peat”'));
    expect(ofEntry).toEqual([{ subject: texts[0], text: texts.join('\n\n') }]);
    const told = (await notificationsOf(carl)).filter(({ listEntryShortId }: any) => listEntryShortId === entry.shortId);
    expect(told.map(({ elementName }: any) => elementName)).toEqual(['Day', 'Weight', 'Title']);

    const other = await list.add('Sand');
    const rename = ({ uuid }: any, title: string) => {
      const identifiers = { listId: list.id, uuid };
      return { action: 'UPDATE_LIST_ENTRY', identifiers, payload: { [list.title]: title } };
    };
    await ask(ada, 'POST', 'actions', { actions: [rename(entry, 'Loam'), rename(other, 'Clay')] });
    const renamed = ['“Peat” in “Things” to “Loam”', '“Sand” in “Things” to “Clay”'].map((change) => `Ada changed Title of ${change}.`);
    expect((await mailsTo(carl))[0]).toEqual({ subject: renamed[0], text: renamed.join('\n\n') });

    const archive = await makeList(ada);
    const move = ({ uuid }: any) => ask(ada, 'PUT', `${list.path}/moveToList/${archive.id}`, { listEntryUuids: [uuid] });
    await move(entry);
    await share(archive, carl);
    await ask(carl, 'POST', `users/me/subscriptions/${archive.path}`, {});
    await move(other);
    const moves = ['Ada moved “Clay” from “Things” to “Things”.', 'Ada moved “Loam” to another list.'];
    expect((await mailsTo(carl)).slice(0, 2).map(({ text }) => text)).toEqual(moves);
  });

  it('of a comment disappear when it is deleted', async () => {
    const list = await makeList(ada);
    await share(list, eve);
    const { uuid: mention } = await comment(ada, list.path, `@${await usernameOf(eve)} hello`);
    const textsOfList = async () =>
      (await notificationsOf(eve)).filter(({ listId }: any) => listId === list.id).map(({ activityMessage }: any) => activityMessage);
    expect(await textsOfList()).toContain(`@${await usernameOf(eve)} hello`);
    const socket = await connect(service, eve.token, [`tavrin_room_user_${eve.id}`]);
    await ask(ada, 'DELETE', `${list.path}/activities/${mention}`);
    expect(await socket.next()).toMatchObject({ modelName: 'notifications', data: null });
    socket.socket.close();
    expect(await textsOfList()).toHaveLength(1);
  });

  it('are pushed immediately, and only to the recipient', async () => {
    const list = await makeList(ada);
    await share(list, eve);
    const [receiver, other] = [
      await connect(service, eve.token, [`tavrin_room_user_${eve.id}`, `tavrin_room_useractivities_${eve.id}`]),
      await connect(service, carl.token, [`tavrin_room_user_${carl.id}`, `tavrin_room_useractivities_${carl.id}`]),
    ];
    await comment(ada, list.path, `@${await usernameOf(eve)}`);
    const messages = [await receiver.next(), await receiver.next()];
    expect(messages.map(({ modelName }) => modelName)).toEqual(['activities', 'notifications']);
    expect(messages[1].data).toMatchObject([{ receiverId: eve.id, notificationType: 2 }]);
    expect(other.messages).toEqual([]);
    for (const { socket } of [receiver, other]) socket.close();
  });
});

it('does not notify users of data that is withheld from them', async () => {
  const list = await makeList(ada, [
    { name: 'Salary', elementcategory: 2 },
    { name: 'Judge', elementcategory: 14 },
  ]);
  const { Salary: salary, Judge: judge, Title: title } = list.byName;
  const filter = { AND: { TERMS: [{ elementId: title.id, modus: 'contains', text: 'open' }] } };
  await share(list, eve, { elementRestrictions: { mode: 'DENY_LIST', elementIds: [salary.id, judge.id] }, entryRestrictions: { filter } });
  await ask(eve, 'POST', `users/me/subscriptions/${list.path}`, {});
  const [secret, open] = [await list.add('secret thing'), await list.add('open thing', { [`${judge.uuid}_persons`]: [eve.id] })];
  for (const { uuid } of [secret, open]) await ask(ada, 'PUT', `${list.path}/entries/${uuid}`, { [`${salary.uuid}_number`]: 471142 });
  const hidden = await comment(ada, `${list.path}/entries/${secret.uuid}`, 'secret words');
  await comment(ada, `${list.path}/entries/${open.uuid}`, 'open words');

  const { latest: _, ...answers } = {
    latest: null,
    feed: await ask(eve, 'GET', `${list.path}/activities`),
    everything: await ask(eve, 'GET', 'users/me/activities'),
    workspace: await ask(eve, 'POST', 'latest-activities', { listIds: [list.id], workspaceIds: [], filter: 0 }),
    sync: await ask(eve, 'POST', `${list.path}/activities/sync`, {}),
    changed: await ask(eve, 'GET', `${list.path}/recently-changed-resources?fromDate=2020-01-01T00:00:00.000Z`),
    notifications: await notificationsOf(eve),
  };
  const text = JSON.stringify(answers);
  expect([text.includes('open words'), text.includes('secret'), text.includes('471142'), text.includes('Salary')]).toEqual([
    true,
    false,
    false,
    false,
  ]);
  const ofList = answers.notifications.filter(({ listId }: any) => listId === list.id);
  const { SUBSCRIPTION, LIST_SHARE } = CODES.notificationTypes;
  expect(ofList.map(({ notificationType }: any) => notificationType)).toEqual([SUBSCRIPTION, SUBSCRIPTION, LIST_SHARE]);
  expect(answers.sync.nextWatermark.updated_at).toBe((await ask(eve, 'GET', `${list.path}/updated-at`)).activities);
  for (const [method, path, body] of [
    ['GET', `${list.path}/activities/${hidden.uuid}`],
    ['GET', `${list.path}/entries/${secret.uuid}/activities`],
    ['POST', `activities/${hidden.uuid}/reactions`, { uuid: uuid(), emoji: 'x' }],
    ['POST', `activities/${hidden.uuid}/copy/${list.path}`, { uuid: uuid() }],
    ['POST', `users/me/subscriptions/${list.path}/entries/${secret.uuid}`, {}],
  ] as const) {
    expect([path, await codeOf(eve, method, path, body)]).toEqual([path, 'C2']);
  }
});

it('keeps the time at which a comment was written offline, but none in the future', async () => {
  const list = await makeList(ada);
  const [early, late] = [-1, 1].map((days) => new Date(Date.now() + days * 86_400_000).toISOString());
  expect((await comment(ada, list.path, 'On the train', { created_at: early })).created_at).toBe(early);
  expect((await comment(ada, list.path, 'Fast clock', { created_at: late })).created_at < late).toBe(true);
});

it('erases the history and the comments of what is permanently deleted, also from copies that clients keep', async () => {
  const list = await makeList(ada, [{ name: 'Note', elementcategory: 1 }]);
  const note = list.byName.Note;
  await share(list, eve);
  const [oak, elm, ash] = [await list.add('Oak'), await list.add('Elm'), await list.add('Ash')];
  for (const { uuid: entryUuid, displayString } of [oak, elm, ash]) {
    await ask(ada, 'PUT', `${list.path}/entries/${entryUuid}`, { [`${note.uuid}_text`]: `secret note on ${displayString}` });
    await comment(ada, `${list.path}/entries/${entryUuid}`, `secret of ${displayString} for @${await usernameOf(eve)}`);
  }
  const { nextWatermark } = await ask(eve, 'POST', `${list.path}/activities/sync`, { filter: 1 });
  const findSecrets = async () => {
    const read = [await ask(eve, 'GET', `${list.path}/activities?limit=100`), await notificationsOf(eve)];
    return new Set(JSON.stringify(read).match(/secret \w+ \w+ \w+/g));
  };
  expect((await findSecrets()).size).toBe(6);

  for (const place of ['entries', 'deprecated-entries']) await ask(ada, 'DELETE', `${list.path}/${place}/${oak.uuid}`);
  await ask(ada, 'DELETE', `${list.path}/entries/${elm.uuid}`);
  await ask(ada, 'POST', `${list.path}/deprecated-entries/delete/filter`, { listEntryUuids: [], shouldDeleteAll: true });
  for (const place of ['elements', 'deprecated-elements']) await ask(ada, 'DELETE', `${list.path}/${place}/${note.uuid}`);
  expect([...(await findSecrets())]).toEqual(['secret of Ash for']);
  expect(JSON.stringify(await ask(eve, 'GET', `${list.path}/activities?limit=100`))).not.toMatch(/Oak|Elm/);
  const { activities } = await ask(eve, 'POST', `${list.path}/activities/sync`, { filter: 1, watermark: nextWatermark });
  const erased = { message: null, deprecated_at: expect.any(String) };
  expect(activities).toMatchObject([oak, elm].map((entry) => ({ ...erased, listEntryUUID: entry.uuid, listEntryDisplayString: '' })));
});

it('rejects forbidden comments, and stores nothing', async () => {
  const [list, own] = [await makeList(ada), await makeList(eve)];
  const said = await comment(ada, list.path, 'Private');
  const state = async () =>
    JSON.stringify([await ask(ada, 'GET', `${list.path}/activities`), await ask(eve, 'GET', `${own.path}/activities`)]);
  const before = await state();
  const script = { type: 'Link', data: { url: 'javascript:alert(1)' } };
  const cases: [string, string, object | undefined, string][] = [
    ['POST', `users/me/${list.path}/activities`, { message: 'x' }, 'C2'],
    ['GET', `${own.path}/activities/${said.uuid}`, undefined, 'C2'],
    ['PUT', `${own.path}/activities/${said.id}`, { message: 'x' }, 'C2'],
    ['POST', `activities/${said.id}/copy/${own.path}`, { uuid: uuid() }, 'C2'],
    ['POST', `activities/${said.id}/reactions`, { uuid: uuid(), emoji: 'x' }, 'C2'],
    ['POST', `users/me/${own.path}/activities`, { message: { $gt: '' } }, 'C21'],
    ['POST', `users/me/${own.path}/activities`, { message: 'x', enrichments: [script] }, 'C21'],
    ['POST', `users/me/${own.path}/activities`, { message: 'x', enrichments: [{ type: 'File', fileId: 999_999 }] }, 'C2'],
    ['POST', `users/me/${own.path}/activities`, { message: 'x', parentUUID: said.uuid }, 'C2'],
    ['GET', `${own.path}/activities?filter=1%20OR%201`, undefined, 'C21'],
    ['GET', `workspaces/${list.workspaceId}/activities`, undefined, 'C2'],
  ];
  for (const [method, path, body, code] of cases) expect([path, body, await codeOf(eve, method, path, body)]).toEqual([path, body, code]);
  expect(await state()).toBe(before);

  // visitors can read a public list, but neither the members' e-mail addresses nor their comments
  const visitor = makeVisitor(service);
  await publish(ada, list, undefined, visitor);
  const visits = await Promise.all(
    ['activities', 'accesses', 'users'].map((path) => visitor.request('GET', `/api/v1/${list.path}/${path}`)),
  );
  expect(visits.map(({ status }) => status)).toEqual([403, 200, 200]);
  expect(JSON.stringify(visits)).not.toContain('@example.com');
});
