import { afterAll, beforeAll, expect, it } from 'vitest';
import type { TestService, TestUser } from '../../tests/fixtures/service';
import { addFile, ask, asStep, codeOf, makeList, meet, startWith, type TestList, uuid } from '../testing';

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

it('puts duplicates beside their originals in a tree', async () => {
  const list = await makeList(ada, [{ name: 'Steps', elementcategory: 18 }]);
  const { uuid: key } = list.byName.Steps;
  const atTop = (sortOrder: number) => ({ [`${key}_connected`]: true, [`${key}_sortOrder`]: sortOrder });
  const [cut, glue, loose] = [await list.add('Cut'), await list.add('Glue'), await list.add('Loose')];
  const box = await list.add('Box', { ...atTop(1), [`${key}_references`]: [cut.uuid, glue.uuid] });
  const lid = await list.add('Lid', atTop(2));
  await list.add('Last', atTop(3));
  const duplicate = (...entries: any[]) =>
    ask(ada, 'POST', `${list.path}/entries/copy/filter`, { listEntryUuids: entries.map(({ uuid }) => uuid) });
  const readTree = async () => {
    const live = (await list.all()).filter((entry: any) => entry[`${key}_connected`]);
    const inOrder = live.map((entry: any) => `${entry[`${key}_path`]} ${entry.displayString}`).sort();
    return inOrder.map((line: string) => line.replace(/0{5}/g, '')).join(', ');
  };

  await duplicate(cut, loose);
  expect(await readTree()).toBe('1 Box, 1.1 Cut, 1.2 Cut, 1.3 Glue, 2 Lid, 3 Last');
  await duplicate(lid, box, glue);
  expect(await readTree()).toBe('1 Box, 1.1 Cut, 1.2 Cut, 1.3 Glue, 2 Lid, 3 Box, 3.1 Glue, 4 Lid, 5 Last');
});

it.each(['a duplicate', 'a moved entry'])('gives %s its own files, and names them and the other entries in its texts', async (kind) => {
  const isDuplicate = kind === 'a duplicate';
  const files = { name: 'Files', elementcategory: 15 };
  const from = await makeList(ada, [{ name: 'Text', elementcategory: 1 }, files]);
  const to = isDuplicate ? from : await makeList(ada, [{ name: 'Text', elementcategory: 1 }]);
  const [stays, first, second] = [await from.add('Stays'), await from.add('First'), await from.add('Second')];
  const file = await addFile(service, ada, from, first);
  // a file that no text shows stays behind without a field for it
  await addFile(service, ada, from, first);
  const textWith = (list: TestList, other: any, picture: any) =>
    `<a href="/i/${list.shortId}/${other.shortId}/second">Second</a> <a href="/i/${from.shortId}/${stays.shortId}">Stays</a>
    <img src="${service.url}/api/v1/lists/${list.id}/files/${picture.shortId}">`;
  const text = textWith(from, second, file);
  await ask(ada, 'PUT', `${from.path}/entries/${first.uuid}`, { [`${from.byName.Text.uuid}_text`]: text });

  const listEntryUuids = [first.uuid, second.uuid];
  const copies: any[] = isDuplicate
    ? await ask(ada, 'POST', `${from.path}/entries/copy/filter`, { listEntryUuids })
    : await ask(ada, 'PUT', `${from.path}/moveToList/${to.id}`, { listEntryUuids });
  const [newFirst, newSecond] = ['First', 'Second'].map((title) => copies.find(({ displayString }) => displayString === title));
  // a list without a field for files gets one for the pictures in the texts
  const fields: any[] = await ask(ada, 'GET', `${to.path}/elements`);
  const newFiles = newFirst[`${fields.find(({ name }) => name === 'Files').uuid}_filesData`];
  const newFile = newFiles[0];
  expect(newFiles).toHaveLength(isDuplicate ? 2 : 1);
  expect(newFirst[`${to.byName.Text.uuid}_text`]).toBe(textWith(to, newSecond, newFile));
  await ask(ada, 'DELETE', `files/${file.id}`);
  const { status, body } = await ada.request('GET', `/api/v1/lists/${to.id}/files/${newFile.id}`);
  expect([status, body]).toEqual([200, 'A picture']);
});

it('a duplicate is not added to entries that can refer to one entry only', async () => {
  const customers = await makeList(ada);
  const link = (multiple: boolean) => ({ elementcategory: 16, elementData: { childListUUID: customers.uuid, multiple } });
  const orders = await makeList(ada, [
    { name: 'Customer', ...link(false) },
    { name: 'Others', ...link(true) },
  ]);
  const ann = await customers.add('Ann');
  const keys = ['Customer', 'Others'].map((name) => `${orders.byName[name].uuid}_references`);
  const order = await orders.add('Order', Object.fromEntries(keys.map((key) => [key, [ann.uuid]])));
  const [copy] = await ask(ada, 'POST', `${customers.path}/entries/copy/filter`, { listEntryUuids: [ann.uuid] });
  const { Order } = await orders.byTitle();
  expect(keys.map((key) => Order[key])).toEqual([[ann.uuid], [ann.uuid, copy.uuid]]);
  expect(Object.entries(copy).flatMap(([key, value]) => (key.endsWith('_references') ? (value ?? []) : []))).toEqual([order.uuid]);
});

it('leaves a moved entry in the fields of others, unless they show it in its new list', async () => {
  const orders = await makeList(ada);
  const link = { name: 'Orders', elementcategory: 16, elementData: { childListUUID: orders.uuid } };
  const [customers, twoWay] = [await makeList(ada, [link]), await makeList(ada, [link])];
  const { workspaceId } = await ask(ada, 'GET', customers.path);
  const oneWay = await ask(ada, 'POST', `clone/list/${customers.id}/workspace/${workspaceId}`, { cloneEntries: false });
  const order = await orders.add('Order');
  const held = { [`${customers.byName.Orders.uuid}_references`]: [order.uuid] };
  const [ann, ben] = [await customers.add('Ann', held), await customers.add('Ben', held)];
  const [{ uuid: newBen }] = await ask(ada, 'PUT', `${customers.path}/moveToList/${twoWay.id}`, { listEntryUuids: [ben.uuid] });
  const step = uuid();
  await ask(ada, 'PUT', `${customers.path}/moveToList/${oneWay.id}`, { listEntryUuids: [ann.uuid] }, asStep(step));
  const findShown = async () => {
    const { Order } = await orders.byTitle();
    return [customers, twoWay].map(({ byName }) => Order[`${byName.Orders.elementData.mirrorElementUUID}_references`]);
  };
  expect(await findShown()).toEqual([[ann.uuid], [newBen]]);
  await ask(ada, 'PUT', `${customers.path}/entries/undo-step`, {}, asStep(uuid(), step));
  expect(await findShown()).toEqual([[ann.uuid], [newBen]]);
  expect(Object.keys(await customers.byTitle())).toEqual(['Ann']);

  const [there] = await ask(ada, 'PUT', `${customers.path}/moveToList/${oneWay.id}`, { listEntryUuids: [ann.uuid] });
  const [back] = await ask(ada, 'PUT', `lists/${oneWay.id}/moveToList/${customers.id}`, { listEntryUuids: [there.uuid] });
  expect(await findShown()).toEqual([[back.uuid], [newBen]]);
});

it('a moved entry that is deleted for good in its former list stays in the fields of others until it is deleted in its new one', async () => {
  const [customers, former] = [await makeList(ada, [{ name: 'Notes', elementcategory: 1 }]), await makeList(ada)];
  const link = (name: string) => ({ name, elementcategory: 16, elementData: { childListUUID: customers.uuid } });
  const orders = await makeList(ada, [link('Customer'), link('Payer')]);
  // from now on, only the orders have this reference
  const mirror = `${customers.path}/elements/${orders.byName.Payer.elementData.mirrorElementUUID}`;
  await ask(ada, 'DELETE', mirror);
  await ask(ada, 'DELETE', mirror.replace('elements', 'deprecated-elements'));
  const [ann, ben] = [await customers.add('Ann', { [`${customers.byName.Notes.uuid}_text`]: 'Pays late' }), await customers.add('Ben')];
  const keys = ['Customer', 'Payer'].map((name) => `${orders.byName[name].uuid}_references`);
  for (const [title, entry] of [
    ['First', ann],
    ['Second', ben],
  ])
    await orders.add(title, Object.fromEntries(keys.map((key) => [key, [entry.uuid]])));

  const step = uuid();
  const [moved] = await ask(ada, 'PUT', `${customers.path}/moveToList/${former.id}`, { listEntryUuids: [ann.uuid] }, asStep(step));
  await ask(ada, 'DELETE', `${customers.path}/entries/${ben.uuid}`);
  await ask(ada, 'POST', `${customers.path}/deprecated-entries/delete/filter`, { listEntryUuids: [], shouldDeleteAll: true });
  const findShown = async () => {
    const { First, Second } = await orders.byTitle();
    return [First, Second].map((order) => keys.map((key) => order[`${key}_sort`].map(({ displayString }: any) => displayString).join()));
  };
  expect(await findShown()).toEqual([
    ['Ann', 'Ann'],
    ['', ''],
  ]);
  expect(await customers.all()).toEqual([]);
  expect(JSON.stringify(await ask(ada, 'GET', `${customers.path}/entries/${ann.uuid}`))).not.toContain('Pays late');
  expect((await ask(ada, 'GET', `entries/${ann.shortId}/moved`)).entryAllId).toBe(moved.shortId);

  // a change by somebody who does not know yet would be stored where nobody sees it, and stay for good
  const change = { [`${customers.byName.Notes.uuid}_text`]: 'Called today' };
  expect(await codeOf(ada, 'PUT', `${customers.path}/entries/${ann.uuid}`, change)).toBe('C2');
  expect(await codeOf(ada, 'POST', `users/me/${customers.path}/entries/${ann.uuid}/activities`, { message: 'Called today' })).toBe('C2');
  expect(await codeOf(ada, 'PUT', `${customers.path}/entries/${ann.uuid}/restore`)).toBe('C2');
  await ask(ada, 'POST', `${customers.path}/deprecated-entries/restore/filter`, { listEntryUuids: [ann.uuid] });
  expect(await ask(ada, 'POST', `${customers.path}/entries/copy/filter`, { listEntryUuids: [ann.uuid] })).toEqual([]);
  expect(await ask(ada, 'PUT', `${customers.path}/moveToList/${former.id}`, { listEntryUuids: [ann.uuid] })).toEqual([]);
  expect(Object.keys(await customers.byTitle())).toEqual([]);

  // there is nothing to which the move could be undone
  await ask(ada, 'PUT', `${customers.path}/entries/undo-step`, {}, asStep(uuid(), step));
  expect([Object.keys(await customers.byTitle()), Object.keys(await former.byTitle())]).toEqual([[], ['Ann']]);

  await ask(ada, 'DELETE', `${former.path}/entries/${moved.uuid}`);
  await ask(ada, 'DELETE', `${former.path}/deprecated-entries/${moved.uuid}`);
  expect(await findShown()).toEqual([
    ['', ''],
    ['', ''],
  ]);
  expect((await ada.request('GET', `/api/v1/${customers.path}/entries/${ann.uuid}`)).status).toBe(404);
});

it('sums up all levels of a tree, and what refers to an entry, after a duplicate and a move', async () => {
  const customers = await makeList(ada);
  const elementData = { childListUUID: customers.uuid, multiple: false, hasMirror: true };
  const addFormula = async ({ path }: TestList, formula: string) =>
    (await ask(ada, 'POST', `${path}/elements`, [{ name: 'Total', elementcategory: 17, elementData: { formula } }]))[0];
  async function makeProjects() {
    const parts = [
      { name: 'Hours', elementcategory: 2 },
      { name: 'Parts', elementcategory: 18 },
      { name: 'Customer', elementcategory: 16, elementData },
    ];
    const list = await makeList(ada, parts);
    const total = await addFormula(list, 'Hours + 0');
    const formula = 'Hours + sum({Parts:Total})';
    await ask(ada, 'PUT', `${list.path}/elements/${total.id}`, { elementData: { ...total.elementData, formula } });
    const totals = async () =>
      Object.fromEntries(Object.entries(await list.byTitle()).map(([title, entry]) => [title, entry[`${total.uuid}_value`]]));
    return { ...list, totals };
  }
  const [to, from] = [await makeProjects(), await makeProjects()];
  // the first one of this name
  const sum = await addFormula(customers, 'sum({Things:Total})');
  const ann = await customers.add('Ann');
  let below: string[] = [];
  for (const [title, hours] of [
    ['Screw', 20],
    ['Door', 10],
    ['House', 1],
  ] as const) {
    const values = { [`${from.byName.Hours.uuid}_number`]: hours, [`${from.byName.Parts.uuid}_references`]: below };
    below = [(await from.add(title, { ...values, [`${from.byName.Customer.uuid}_references`]: [ann.uuid] })).uuid];
  }
  const { House, Door, Screw } = await from.byTitle();
  await ask(ada, 'POST', `${from.path}/entries/copy/filter`, { listEntryUuids: [Screw.uuid] });
  expect(await from.totals()).toEqual({ Screw: 20, Door: 50, House: 51 });
  await ask(ada, 'PUT', `${from.path}/moveToList/${to.id}`, { listEntryUuids: [House, Door, Screw].map((entry) => entry.uuid) });
  expect(await to.totals()).toEqual({ Screw: 20, Door: 30, House: 31 });
  expect((await customers.byTitle()).Ann[`${sum.uuid}_value`]).toBe(81);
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

it('also adds a comment that arrives after the move where the entry is now, if its author may comment there', async () => {
  const [first, second, third] = [await makeList(ada), await makeList(ada), await makeList(ada)];
  for (const list of [first, second, third]) await share(list, ben);
  await share(first, eve);
  const dig = await first.add('Dig');
  const say = (user: TestUser, message: string, more = {}) =>
    ask(user, 'POST', `users/me/lists/${first.id}/entries/${dig.uuid}/activities`, { uuid: uuid(), message, ...more });
  const question = await say(ada, 'How deep?');
  let entry = dig;
  for (const [from, to] of [
    [first, second],
    [second, third],
  ]) {
    [entry] = await ask(ada, 'PUT', `${from.path}/moveToList/${to.id}`, { listEntryUuids: [entry.uuid] });
  }
  const answer = `@${(await ask(ada, 'GET', 'users/me')).username} very`;
  await say(ben, answer, { parentUUID: question.uuid });
  await say(eve, 'Not at all');
  const { activities } = await ask(ada, 'GET', `${third.path}/entries/${entry.uuid}/activities`);
  const comments = activities.filter(({ message }: any) => message);
  expect(comments.map(({ message, userId }: any) => [message, userId])).toEqual([
    [answer, ben.id],
    ['How deep?', ada.id],
  ]);
  expect(comments[0].parentUUID).toBe(comments[1].uuid);
  expect((await ask(ada, 'GET', `${third.path}/entries/${entry.uuid}`)).comment_count).toBe(2);
  const { notifications } = await ask(ada, 'GET', 'users/me/notifications');
  const heard = notifications.filter(({ activityMessage }: any) => activityMessage === answer);
  expect(heard.map(({ listId }: any) => listId)).toEqual([third.id]);
});

it('lets followers, stars and notifications follow an entry to another list and back, as far as they can open it there', async () => {
  const owner = [{ name: 'Owner', elementcategory: 14 }];
  const [from, to] = [await makeList(ada, owner), await makeList(ada, owner)];
  for (const list of [from, to]) await share(list, ben);
  await share(from, eve);
  const dig = await from.add('Dig', { [`${from.byName.Owner.uuid}_persons`]: [ben.id, eve.id] });
  /** Returns the entries that the user's notices lead to. */
  const noticesOf = async (user: TestUser, wanted: number) =>
    (await ask(user, 'GET', 'users/me/notifications')).notifications
      .filter(({ listId, notificationType }: any) => [from.id, to.id].includes(listId) && notificationType === wanted)
      .map(({ listEntryShortId }: any) => listEntryShortId);
  const [news, assignment] = [1, 7];
  for (const user of [ben, eve]) {
    const [star] = (await ask(user, 'GET', 'users/me/tags-and-assignments')).tags;
    await ask(user, 'POST', `users/me/${from.path}/entries/${dig.uuid}/tags/${star.id}`);
  }
  const starredBy = async (user: TestUser) =>
    (await ask(user, 'GET', 'users/me/tags-and-assignments')).tagAssignments.flatMap(({ tagIds, listEntryId }: any) =>
      tagIds.length ? listEntryId : [],
    );

  const stepUuid = uuid();
  const [moved] = await ask(ada, 'PUT', `${from.path}/moveToList/${to.id}`, { listEntryUuids: [dig.uuid] }, asStep(stepUuid));
  expect([await noticesOf(ben, assignment), await noticesOf(eve, assignment)]).toEqual([[moved.shortId], [dig.shortId]]);
  expect([await starredBy(ben), await starredBy(eve)]).toEqual([[moved.id], [dig.id]]);
  const heard = await noticesOf(ben, news);
  await ask(ada, 'PUT', `${to.path}/entries/${moved.uuid}`, { [to.title]: 'Dig deeper' });
  expect(await noticesOf(ben, news)).toEqual([...heard, moved.shortId]);

  await ask(ada, 'PUT', `${to.path}/entries/${moved.uuid}`, { [to.title]: 'Dig' });
  await ask(ada, 'PUT', `${from.path}/entries/undo-step`, {}, asStep(uuid(), stepUuid));
  expect([await noticesOf(ben, assignment), await noticesOf(eve, assignment)]).toEqual([[dig.shortId], [dig.shortId]]);
  expect([await starredBy(ben), await starredBy(eve)]).toEqual([[dig.id], [dig.id]]);
  const subscriptions = await ask(ben, 'GET', 'users/me/subscriptions');
  expect(subscriptions.filter(({ listId }: any) => [from.id, to.id].includes(listId))).toMatchObject([{ listEntryId: dig.id }]);
});

it('leads from a moved entry to the list where it is now, and names that list only to those who can open it', async () => {
  const [first, second, third] = [await makeList(ada), await makeList(ada), await makeList(ada)];
  await share(first, ben);
  await share(third, eve);
  const move = async (from: TestList, entry: any, to: TestList, stepUuid = uuid()) =>
    (await ask(ada, 'PUT', `${from.path}/moveToList/${to.id}`, { listEntryUuids: [entry.uuid] }, asStep(stepUuid)))[0];
  const find = async (user: TestUser, { shortId }: any) => {
    const { status, body } = await user.request('GET', `/api/v1/entries/${shortId}/moved`);
    return status === 200 ? body.entryAllId : status;
  };
  const dig = await first.add('Dig');
  expect(await find(ada, dig)).toBe(404);
  const [firstStep, step] = [uuid(), uuid()];
  const between = await move(first, dig, second, firstStep);
  const last = await move(second, between, third, step);
  await ask(ada, 'PUT', third.path, { name: 'Third' });
  const { kept } = await ask(ada, 'PUT', `${first.path}/entries/undo-step`, {}, asStep(uuid(), firstStep));
  expect(kept.listName).toBe('Third');
  expect([await find(ada, dig), await find(ada, between), await find(ben, dig), await find(eve, dig)]).toEqual([
    last.shortId,
    last.shortId,
    404,
    last.shortId,
  ]);

  const names = await Promise.all([first, second, third].map(async ({ path }) => (await ask(ada, 'GET', path)).shortId));
  const read = async (user: TestUser, { path }: TestList, entry: any) =>
    JSON.stringify([
      await ask(user, 'GET', `${path}/entries/${entry.uuid}`),
      await ask(user, 'GET', `${path}/entries/${entry.uuid}/activities`),
      await ask(user, 'GET', `${path}/activities`),
      await ask(user, 'GET', 'users/me/notifications'),
    ]);
  const namedTo = async (user: TestUser, list: TestList, entry: any) => {
    const text = await read(user, list, entry);
    return names.map((name) => text.includes(name));
  };
  expect(await namedTo(ada, first, dig)).toEqual([true, true, false]);
  expect(await namedTo(ben, first, dig)).toEqual([true, false, false]);
  expect(await namedTo(eve, third, last)).toEqual([false, false, true]);

  await ask(ada, 'PUT', `${second.path}/entries/undo-step`, {}, asStep(uuid(), step));
  expect([await find(ada, dig), await find(ada, last), await find(ada, between)]).toEqual([between.shortId, between.shortId, 404]);
});

it('restores moved entries with all others of an archive only after they were deleted in their new list', async () => {
  const [from, to, last] = [await makeList(ada), await makeList(ada), await makeList(ada)];
  const entries = [await from.add('Dig'), await from.add('Build'), await from.add('Paint')];
  const move = (list: TestList, moved: any[], target: TestList): Promise<any[]> =>
    ask(ada, 'PUT', `${list.path}/moveToList/${target.id}`, { listEntryUuids: moved.map((entry) => entry.uuid) });
  await move(from, entries, to);
  const deleteForGood = async (list: TestList, entry: any) => {
    await ask(ada, 'DELETE', `${list.path}/entries/${entry.uuid}`);
    await ask(ada, 'DELETE', `${list.path}/deprecated-entries/${entry.uuid}`);
  };
  const restoreAll = async () => {
    await ask(ada, 'POST', `${from.path}/deprecated-entries/restore/filter`, { listEntryUuids: [], shouldRestoreAll: true });
    return Object.keys(await from.byTitle()).sort();
  };
  const countMoved = async () => {
    const scope = { filter: null, allowDeprecated: true, onlyDeprecated: true };
    const { archivedUuids, movedUuids } = await ask(ada, 'POST', `${from.path}/entries/filter/table-aggregations`, scope);
    return [archivedUuids.length, movedUuids.length];
  };
  expect([await countMoved(), await restoreAll()]).toEqual([[3, 3], []]);

  // what was moved on is still there
  const { Dig, Build } = await to.byTitle();
  await move(to, [Build], last);
  await deleteForGood(to, Build);
  await deleteForGood(to, Dig);
  expect([await countMoved(), await restoreAll()]).toEqual([[3, 2], ['Dig']]);

  await ask(ada, 'DELETE', to.path);
  await ask(ada, 'DELETE', `deprecated-${to.path}`);
  expect([await countMoved(), await restoreAll()]).toEqual([
    [2, 1],
    ['Dig', 'Paint'],
  ]);
});

it('returns moved entries with their references and places, except those that somebody has used since', async () => {
  const from = await makeList(ada, [{ name: 'Below', elementcategory: 18 }]);
  const { uuid: childListUUID } = await ask(ada, 'GET', from.path);
  const [field] = await ask(ada, 'POST', `${from.path}/elements`, [
    { uuid: uuid(), name: 'See', elementcategory: 16, elementData: { childListUUID } },
  ]).then((made) => [made].flat());
  const to = await makeList(ada);
  await share(to, ben);
  const parent = await from.add('Parent');
  const children = ['One', 'Two', 'Three'].map((title) => ({ uuid: uuid(), [from.title]: title }));
  const tree = `${from.path}/entries/${parent.uuid}/elements/${from.byName.Below.uuid}/subentries-bulk`;
  await ask(
    ada,
    'POST',
    tree,
    children.map((entry) => ({ entry })),
  );
  const see = `${field.uuid}_references`;
  await ask(ada, 'PUT', `${from.path}/entries/${children[1].uuid}`, { [see]: [parent.uuid] });
  const comment = { uuid: uuid(), message: 'Ready' };
  await ask(ada, 'POST', `users/me/${from.path}/entries/${children[2].uuid}/activities`, comment);
  const titles = async (list: TestList) => Object.keys(await list.byTitle()).sort();
  const below = async () => (await from.byTitle()).Parent[`${from.byName.Below.uuid}_references`];
  const undo = (undone: string, stepUuid = uuid()) =>
    ask(ada, 'PUT', `${from.path}/entries/undo-step`, {}, asStep(stepUuid, undone)).then(({ kept }) => kept?.uuids.length ?? 0);

  const [moved, redone] = [uuid(), uuid()];
  const listEntryUuids = [children[1].uuid, children[2].uuid];
  await ask(ada, 'PUT', `${from.path}/moveToList/${to.id}`, { listEntryUuids }, asStep(moved));
  expect([await titles(from), await titles(to)]).toEqual([
    ['One', 'Parent'],
    ['Three', 'Two'],
  ]);
  expect(await undo(moved, redone)).toBe(0);
  expect([await below(), await titles(to)]).toEqual([children.map((entry) => entry.uuid), []]);
  expect((await from.byTitle()).Two[see]).toEqual([parent.uuid]);

  const again = uuid();
  expect(await undo(redone, again)).toBe(0);
  expect(await titles(to)).toEqual(['Three', 'Two']);
  const { Two } = await to.byTitle();
  await ask(ben, 'PUT', `${to.path}/entries/${Two.uuid}`, { [to.title]: 'Second' });
  expect(await undo(again)).toBe(1);
  expect([await titles(from), await titles(to)]).toEqual([['One', 'Parent', 'Three'], ['Second']]);
  expect((await ben.request('PUT', `/api/v1/${to.path}/entries/undo-step`, {}, asStep(uuid(), moved))).status).toBe(404);
});

it.each(['duplicated', 'copied to another list'])(
  'archives entries that were %s, except those that somebody has used since',
  async (way) => {
    const [from, to] = [await makeList(ada, fields), await makeList(ada, fields)];
    for (const list of [from, to]) await share(list, ben);
    const listEntryUuids = [(await from.add('Dig')).uuid, (await from.add('Build')).uuid];
    const isDuplicate = way === 'duplicated';
    const [copied, undone] = [uuid(), uuid()];
    const copies: any[] = isDuplicate
      ? await ask(ada, 'POST', `${from.path}/entries/copy/filter`, { listEntryUuids }, asStep(copied))
      : await ask(ada, 'PUT', `${from.path}/moveToList/${to.id}`, { listEntryUuids, deprecateSourceEntries: false }, asStep(copied));
    const target = isDuplicate ? from : to;
    const used = copies.find(({ displayString }) => displayString === 'Build');
    await ask(ben, 'PUT', `${target.path}/entries/${used.uuid}`, { [target.title]: 'Build it' });

    const titles = async (list: TestList) => Object.keys(await list.byTitle()).sort();
    const undo = async (step: string, stepUuid: string) =>
      (await ask(ada, 'PUT', `${from.path}/entries/undo-step`, {}, asStep(stepUuid, step))).kept?.uuids.length ?? 0;
    const originals = isDuplicate ? ['Build', 'Dig'] : [];
    expect([await undo(copied, undone), await titles(target)]).toEqual([1, [...originals, 'Build it'].sort()]);
    expect(await undo(undone, uuid())).toBe(0);
    expect((await target.all()).filter(({ deprecated_at }) => !deprecated_at).length).toBe(originals.length + 2);
  },
);

it('undoes a value that was set in many entries, keeps it in their histories, and notifies each person once', async () => {
  const list = await makeList(ada, [{ name: 'Owner', elementcategory: 14 }]);
  await share(list, ben);
  await share(list, eve);
  const key = `${list.byName.Owner.uuid}_persons`;
  const entries = [];
  for (const title of ['One', 'Two', 'Three']) entries.push(await list.add(title, { [key]: [ada.id] }));
  const noticesOf = async (user: TestUser) =>
    (await ask(user, 'GET', 'users/me/notifications')).notifications.filter(
      ({ listId, notificationType }: any) => listId === list.id && notificationType === 7,
    );
  const stepUuid = uuid();
  const path = `${list.path}/elements/${list.byName.Owner.id}/entries/filter/set`;
  await ask(ada, 'PUT', path, { listEntryUuids: [], selectAll: true, value: [ben.id] }, asStep(stepUuid));
  expect(await noticesOf(ben)).toMatchObject([{ listEntryId: null, elementName: 'Owner' }]);

  const logged = async (place: string) =>
    (await ask(ada, 'GET', `${place}/activities`)).activities.map(({ changedData }: any) => changedData?.persons);
  expect((await logged(`${list.path}/entries/${entries[0].uuid}`))[0]).toMatchObject({ valueFrom: [ada.id], valueTo: [ben.id] });
  expect(await logged(list.path)).toHaveLength((await ask(ada, 'GET', `${list.path}/activities`)).total);
  expect((await logged(list.path)).filter((persons: any) => persons?.valueFrom)).toEqual([]);

  await ask(ben, 'PUT', `${list.path}/entries/${entries[1].uuid}`, { [key]: [eve.id] });
  const undone = uuid();
  const owners = async () => Object.values(await list.byTitle()).map((entry) => entry[key]);
  expect((await ask(ada, 'PUT', `${list.path}/entries/undo-step`, {}, asStep(undone, stepUuid))).kept).toEqual({
    uuids: [entries[1].uuid],
    listName: 'Things',
  });
  expect(await owners()).toEqual([[ada.id], [eve.id], [ada.id]]);
  expect((await ask(ada, 'PUT', `${list.path}/entries/undo-step`, {}, asStep(uuid(), undone))).kept).toBeUndefined();
  expect(await owners()).toEqual([[ben.id], [eve.id], [ben.id]]);
  expect(await noticesOf(ben)).toHaveLength(1);
});
