import { mapKeys } from 'lodash-es';
import { expect, it } from 'vitest';
import { CODES } from '../../src/shared/records';
import { request, type TestUser } from '../../tests/fixtures/service';
import { captchas } from '../auth/captcha';
import { hashToken } from '../auth/secrets';
import { openDatabase } from '../db/database';
import { ask, codeOf, connect, makeList, makeVisitor, meet, publish, startWith, uuid } from '../testing';

it('accepts forms from visitors who have solved the captcha, and sends their answers by e-mail', async () => {
  const [service, ada] = await startWith('Ada');
  const list = await makeList(ada, [
    { name: 'Mail', elementcategory: 1 },
    { name: 'Seats', elementcategory: 2 },
  ]);
  const { Title, Mail, Seats } = list.byName;
  const pages = [
    {
      key: 'a',
      title: 'You',
      controls: [
        { key: 'n', type: 'textInput', title: 'Your name', elementId: Title.id, required: true },
        { key: 'r', type: 'numberInput', uiType: 'range', elementId: Seats.id, required: true },
      ],
    },
    {
      ...{ key: 'b', title: 'More', conditionalLogic: [{}] },
      controls: [
        { key: 'm', type: 'emailInput', elementId: Mail.id, sendConfirmationEmail: true },
        // only the client knows whether this page was shown
        { key: 's', type: 'numberInput', elementId: Seats.id, required: true },
      ],
    },
  ];
  const makeForm = (settings: object) =>
    ask(ada, 'POST', `users/me/${list.path}/views`, { uuid: uuid(), type: CODES.viewTypes.FORM, name: 'Form', isPublic: true, settings });
  const form = await makeForm({ pages, confirmationEmail: ['desk@example.com'] });
  const open = await makeForm({ pages, captcha: 'none' });
  const visitor = makeVisitor(service);
  await publish(ada, list, 'writeOnlyListUser', visitor);

  const solve = async () => {
    const { key } = (await request(service.url, 'GET', '/api/v1/auth/captcha/challenge')).body;
    const database = openDatabase(service.folder);
    // the test cannot read the image, so it replaces the solution in the database
    database.transaction(() => captchas.update(captchas.first({ key })!.id, { solution: hashToken(`${key}12345`) }));
    database.close();
    return { 'tavrin-captcha-key': key, 'tavrin-captcha-solution': '12345' };
  };
  const submit = async (view: any, entry: object, headers = {}) => {
    const path = `/api/v1/${list.path}/forms/${view.id}/entries`;
    const { status, body } = await visitor.request('POST', path, { uuid: uuid(), ...entry }, headers);
    return status === 200 ? 'taken' : body.error.code;
  };
  const answers = { [`${Title.uuid}_text`]: 'Carl', [`${Mail.uuid}_text`]: 'carl@example.com' };

  expect([await submit(form, answers), await submit(open, {}), await submit(open, answers)]).toEqual(['C1', 'C21', 'taken']);
  const headers = await solve();
  expect([await submit(form, answers, headers), await submit(form, answers, headers)]).toEqual(['taken', 'C1']);
  const mails = (await request(service.url, 'GET', '/mails')).body;
  for (const text of ['desk@example.com', 'carl@example.com', 'Your name: Carl']) expect(mails).toContain(text);

  // clients send it together with the entries that it refers to
  const send = (actions: object[], headers = {}) => visitor.request('POST', '/api/v1/actions', { actions }, headers);
  const submission = (entry: object) => ({
    action: 'SUBMIT_LIST_ENTRY_FORM',
    identifiers: { listId: list.id, uuid: uuid() },
    payload: { formViewId: form.id, entry },
  });
  const changes = await ask(visitor, 'GET', `${list.path}/recently-changed-resources?fromDate=2020-01-01T00:00:00.000Z`);
  expect(changes.listEntriesDelta, 'no offer to show what is new').toEqual({ created: [], updated: [], deprecated: [] });
  const members = [submission({ [`${Title.uuid}_text`]: 'Guest of Carl' }), submission(answers)];
  expect((await send(members)).body.error.code).toBe('C1');
  expect(Object.keys(await list.byTitle())).toEqual(['Carl']);
  expect((await send(members, await solve())).status).toBe(200);
  expect(Object.keys(await list.byTitle()).sort()).toEqual(['Carl', 'Guest of Carl']);

  // a form that was never edited only asks for the title
  const plain = await makeForm({ confirmationEmail: ['plain@example.com'], captcha: 'none' });
  expect(await submit(plain, {})).toBe('C21');
  expect(await submit(plain, { [`${Title.uuid}_text`]: '**Dora** <b>' })).toBe('taken');
  const copy = (await request(service.url, 'GET', '/mails?to=plain@example.com')).body;
  expect(copy).toContain('<h1>Summary</h1>\n<p>Title: **Dora** &lt;b&gt;</p>');
  const german = { 'accept-language': 'de-DE' };
  expect(await submit(plain, { [`${Title.uuid}_text`]: 'Emma' }, german)).toBe('taken');
  const translated = (await request(service.url, 'GET', '/mails?to=plain@example.com')).body;
  for (const text of ['Vielen Dank', 'Deine Antworten sind angekommen.', 'Zusammenfassung']) expect(translated).toContain(text);

  const [view] = await ask(ada, 'GET', `users/me/${list.path}/views`);
  expect(await codeOf(ada, 'POST', `${list.path}/forms/${view.id}/entries`, answers)).toBe('C2');
  await service.close();
});

it('mails the answers with the formats of each receiver, and in the time zone of the form to those without an account', async () => {
  const [service, ada, eve] = await startWith('Ada', 'Eve');
  const list = await makeList(ada, [
    { name: 'Arrives', elementcategory: 4 },
    { name: 'Weight', elementcategory: 2 },
  ]);
  const { Title, Arrives, Weight } = list.byName;
  await ask(ada, 'PUT', 'users/me/changeTimezone', { timezone: 'Europe/Berlin' });
  await ask(eve, 'PUT', 'users/me/changeTimezone', { timezone: 'America/New_York' });
  const formats = { dateFormat: 'MM/DD/YYYY', timeFormat: 'h:mm A', decimalFormat: 1 };
  await ask(eve, 'PUT', 'users/me/settings', { language: 'en', ...formats });
  const { email } = await ask(eve, 'GET', 'users/me');
  const pages = [{ key: 'a', controls: [Title, Arrives, Weight].map(({ id }) => ({ key: `${id}`, elementId: id })) }];
  const form = await ask(ada, 'POST', `users/me/${list.path}/views`, {
    ...{ uuid: uuid(), type: CODES.viewTypes.FORM, name: 'Form', isPublic: true },
    settings: { pages, captcha: 'none', confirmationEmail: ['desk@example.com', email] },
  });
  const visitor = makeVisitor(service);
  await publish(ada, list, 'writeOnlyListUser', visitor);
  const time = { date: '2027-07-01T22:30:00.000Z', hasTime: true, duration: '2 day' };
  const arrives = mapKeys(time, (_, part) => `${Arrives.uuid}_${part}`);
  const answers = { uuid: uuid(), [list.title]: 'Carl', ...arrives, [`${Weight.uuid}_number`]: 1234.5 };
  await ask(visitor, 'POST', `${list.path}/forms/${form.id}/entries`, answers, { 'accept-language': 'de' });
  const mailTo = async (address: string) => (await request(service.url, 'GET', `/mails?to=${encodeURIComponent(address)}`)).body;
  for (const text of ['Arrives: 02.07.2027 00:30 - 2 Tage (Berlin)', 'Weight: 1.234,50'])
    expect(await mailTo('desk@example.com')).toContain(text);
  for (const text of ['Arrives: 07/01/2027 6:30 PM - 2 days<', 'Weight: 1,234.50']) expect(await mailTo(email)).toContain(text);

  // what is hidden from visitors is not hidden from somebody who was entered as a recipient, and sees the list in a field of another one
  await ask(ada, 'PUT', `${list.path}/publish`, { roleId: 'listUser' });
  const { accesses } = await ask(ada, 'GET', `${list.path}/accesses`);
  const { id: shared } = accesses.find(({ provider }: { provider: string }) => provider === CODES.accessProviders.PUBLIC);
  const elementRestrictions = { mode: 'DENY_LIST', elementIds: [Weight.id] };
  await ask(ada, 'PUT', `${list.path}/accesses/${shared}`, { roleId: 'listUser', elementRestrictions });
  const trips = await makeList(ada, [{ name: 'Parcels', elementcategory: 16, elementData: { childListUUID: list.uuid } }]);
  await ask(ada, 'POST', `${trips.path}/accesses`, { userUUID: await meet(ada, eve), roleId: 'listUser' });
  await ask(ada, 'POST', `${list.path}/forms/${form.id}/entries`, { ...answers, uuid: uuid(), [`${Weight.uuid}_number`]: 55 });
  expect(await mailTo(email)).toContain('Weight: 55');
  await ask(ada, 'PUT', `${list.path}/publish`, { roleId: 'writeOnlyListUser' });

  // a member gets no answer that the list hides from them since
  const { access } = await ask(ada, 'POST', `${list.path}/accesses`, {
    userUUID: await meet(ada, eve),
    roleId: 'listUser',
    elementRestrictions,
  });
  await ask(visitor, 'POST', `${list.path}/forms/${form.id}/entries`, { ...answers, uuid: uuid(), [`${Weight.uuid}_number`]: 77 });
  const counts = await Promise.all(['desk@example.com', email].map(async (address) => (await mailTo(address)).match(/Weight/g).length));
  expect(counts).toEqual([3, 2]);
  expect((await mailTo(email)).match(/Arrives/g)).toHaveLength(3);

  // nor any answer that the list hides from them as a whole
  const filter = { AND: { TERMS: [{ elementId: Title.id, modus: 'contains', text: 'Dora' }] } };
  await ask(ada, 'PUT', `${list.path}/accesses/${access.id}`, { roleId: 'listUser', entryRestrictions: { filter } });
  for (const name of ['Fred', 'Dora'])
    await ask(visitor, 'POST', `${list.path}/forms/${form.id}/entries`, { ...answers, uuid: uuid(), [list.title]: name });
  expect((await mailTo(email)).match(/Fred|Dora/g)).toEqual(['Dora']);
  expect((await mailTo('desk@example.com')).match(/Fred|Dora/g)).toEqual(['Dora', 'Fred']);
  await service.close();
});

it('mails the titles of entries in another list only to members who can open that list, and to people outside', async () => {
  const [service, ada, eve] = await startWith('Ada', 'Eve');
  const clients = await makeList(ada);
  const visits = await makeList(ada, [{ name: 'Client', elementcategory: 16, elementData: { childListUUID: clients.uuid } }]);
  const { Title, Client } = visits.byName;
  const userUUID = await meet(ada, eve);
  await ask(ada, 'POST', `${visits.path}/accesses`, { userUUID, roleId: 'listUser' });
  const { email } = await ask(eve, 'GET', 'users/me');
  const pages = [{ key: 'a', controls: [Title, Client].map(({ id }) => ({ key: `${id}`, elementId: id })) }];
  const settings = { pages, confirmationEmail: ['desk@example.com', email] };
  const form = await ask(ada, 'POST', `users/me/${visits.path}/views`, { type: CODES.viewTypes.FORM, settings });
  const client = await clients.add('Harbour Ltd');
  const submit = () =>
    ask(ada, 'POST', `${visits.path}/forms/${form.id}/entries`, { [visits.title]: 'Monday', [`${Client.uuid}_references`]: [client.uuid] });
  const namesMailedTo = async (address: string) =>
    (await request(service.url, 'GET', `/mails?to=${encodeURIComponent(address)}`)).body.match(
      /Title: Monday(?=<)|Client: Harbour Ltd(?=<)/g,
    );

  await submit();
  expect([await namesMailedTo(email), await namesMailedTo('desk@example.com')]).toEqual([
    ['Title: Monday'],
    ['Title: Monday', 'Client: Harbour Ltd'],
  ]);
  await ask(ada, 'POST', `${clients.path}/accesses`, { userUUID, roleId: 'readOnlyListUser' });
  await submit();
  expect(await namesMailedTo(email)).toContain('Client: Harbour Ltd');
  await service.close();
});

it('visitors who may only submit can reference entries of the same transaction, and no others', async () => {
  const [service, ada] = await startWith('Ada');
  const vessels = await makeList(ada);
  const loans = await makeList(ada, [{ name: 'Vessel', elementcategory: 16, elementData: { childListUUID: vessels.uuid } }]);
  const visitor = makeVisitor(service);
  // the link of the form also opens the list that it refers to
  await publish(ada, vessels, 'writeOnlyListUser');
  await publish(ada, loans, 'writeOnlyListUser', visitor);
  const [unseen, own] = [(await vessels.add('Unseen')).uuid, uuid()];
  const key = `${loans.byName.Vessel.uuid}_references`;
  const elementId = loans.byName.Vessel.id;
  const form = await ask(ada, 'POST', `users/me/${loans.path}/views`, {
    type: CODES.viewTypes.FORM,
    uuid: uuid(),
    name: 'Form',
    isPublic: true,
    settings: { captcha: 'none', pages: [{ key: 'a', title: 'Loan', controls: [{ key: 'v', type: 'referencesInput', elementId }] }] },
  });
  const actions = [
    { action: 'CREATE_LIST_ENTRY', identifiers: { listId: vessels.id, uuid: own }, payload: {} },
    {
      action: 'SUBMIT_LIST_ENTRY_FORM',
      identifiers: { listId: loans.id, uuid: uuid() },
      payload: { formViewId: form.id, entry: { [key]: [unseen, own] } },
    },
  ];
  expect((await visitor.request('POST', '/api/v1/actions', { actions })).body.error).toBeUndefined();
  expect(await loans.all()).toMatchObject([{ [key]: [own] }]);
  await service.close();
});

it('keeps a reference to an entry that was archived while a visitor filled in the form, and none to entries that visitors never saw', async () => {
  const [service, ada] = await startWith('Ada');
  const workshops = await makeList(ada);
  const guests = await makeList(ada, [{ name: 'Workshop', elementcategory: 16, elementData: { childListUUID: workshops.uuid } }]);
  const elementId = guests.byName.Workshop.id;
  const form = await ask(ada, 'POST', `users/me/${guests.path}/views`, {
    ...{ uuid: uuid(), type: CODES.viewTypes.FORM, name: 'Form', isPublic: true },
    settings: { captcha: 'none', pages: [{ key: 'a', title: 'You', controls: [{ key: 'w', type: 'referencesInput', elementId }] }] },
  });
  const [former, pottery] = [await workshops.add('Of last year'), await workshops.add('Pottery')];
  await ask(ada, 'DELETE', `${workshops.path}/entries/${former.uuid}`);
  const visitor = makeVisitor(service);
  await publish(ada, workshops, 'readOnlyListUser');
  await publish(ada, guests, 'writeOnlyListUser', visitor);
  await ask(ada, 'DELETE', `${workshops.path}/entries/${pottery.uuid}`);
  const key = `${guests.byName.Workshop.uuid}_references`;
  await ask(visitor, 'POST', `${guests.path}/forms/${form.id}/entries`, { uuid: uuid(), [key]: [former.uuid, pottery.uuid] });
  expect(await guests.all()).toMatchObject([{ [key]: [pottery.uuid], [`${key}_sort`]: [{ displayString: 'Pottery' }] }]);
  await service.close();
});

it('keeps answers in fields that were archived while a visitor filled in the form, and takes nothing else for them', async () => {
  const [service, ada] = await startWith('Ada');
  const list = await makeList(ada, [
    { name: 'Seats', elementcategory: 2 },
    { name: 'Table', elementcategory: 1 },
  ]);
  const { Title, Seats, Table } = list.byName;
  const pages = [{ key: 'a', controls: [Title, Seats].map(({ id }) => ({ key: `${id}`, elementId: id })) }];
  const form = await ask(ada, 'POST', `users/me/${list.path}/views`, {
    ...{ uuid: uuid(), type: CODES.viewTypes.FORM, name: 'Form', isPublic: true },
    settings: { pages, captcha: 'none' },
  });
  const visitor = makeVisitor(service);
  await publish(ada, list, 'writeOnlyListUser', visitor);
  const path = `${list.path}/forms/${form.id}/entries`;
  const [seats, table] = [`${Seats.uuid}_number`, `${Table.uuid}_text`];
  for (const field of [Seats, Table]) await ask(ada, 'DELETE', `${list.path}/elements/${field.uuid}`);
  expect(await codeOf(visitor, 'POST', path, { uuid: uuid(), [list.title]: 'Dora', [seats]: 'many' })).toBe('C21');
  await ask(visitor, 'POST', path, { uuid: uuid(), [list.title]: 'Carl', [seats]: 3, [table]: 'At the front' });
  for (const field of [Seats, Table]) await ask(ada, 'PUT', `${list.path}/elements/${field.uuid}/restore`);
  expect(await list.all()).toMatchObject([{ [list.title]: 'Carl', [seats]: 3, [table]: null }]);
  await service.close();
});

it('makes those who may only fill in a form load its fields again when it asks for others', async () => {
  const [service, ada, eve] = await startWith('Ada', 'Eve');
  const list = await makeList(ada, [{ name: 'Seats', elementcategory: 2 }]);
  const askFor = ({ id }: { id: number }) => ({ pages: [{ key: 'a', controls: [{ key: `${id}`, elementId: id }] }] });
  const view = { type: CODES.viewTypes.FORM, settings: askFor(list.byName.Title) };
  const { id } = await ask(ada, 'POST', `users/me/${list.path}/views`, view);
  await ask(ada, 'POST', `${list.path}/accesses`, { userUUID: await meet(ada, eve), roleId: 'writeOnlyListUser' });
  const { messages, socket } = await connect(service, eve.token, [`tavrin_room_list_${list.id}`]);
  const change = async (field: { id: number }) => {
    await ask(ada, 'PUT', `${list.path}/views/${id}`, { settings: askFor(field) });
    return messages.map(({ modelName }) => modelName);
  };
  const namesFor = async (user: TestUser) => (await ask(user, 'GET', `${list.path}/elements`)).map((field: { name: string }) => field.name);
  expect(await namesFor(eve)).not.toContain('Seats');
  // the server does not confirm that a room was joined
  await expect.poll(async () => [...(await change(list.byName.Title)), ...(await change(list.byName.Seats))]).toContain('list-rights');
  expect(await namesFor(eve)).toContain('Seats');
  socket.close();
  await service.close();
});
