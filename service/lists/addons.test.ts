/*
 * Exercises the two ways into a list that need no login: the calendar feed and incoming e-mail,
 * both opened by a hash from the list's settings. Each test starts a service of its own and has it
 * closed when the test finishes, so settings, users and entries do not mix. The usual path is to
 * build a list, store a link in its settings, then call the service with a plain `fetch` and
 * compare the answer with what the members see. The last group checks that the hashes follow the
 * rights of the member they belong to.
 */
import ICAL from 'ical.js';
import { describe, expect, it, onTestFinished } from 'vitest';
import { CODES, type ListElement } from '../../src/shared/records';
import { findByResourceTag } from '../../src/shared/utils/entries/tasks';
import { request, type TestUser } from '../../tests/fixtures/service';
import { openDatabase } from '../db/database';
import { organizations, workspaces } from '../db/tables';
import { ask, connect, makeList, meet, startWith, uuid } from '../testing';

it('returns dated entries as a calendar to everybody with the current link', async () => {
  const [service, ada] = await startWith('Ada');
  onTestFinished(service.close);
  const list = await makeList(ada, [{ name: 'Due', elementcategory: 4 }]);
  const { Title, Due } = list.byName;
  // The zone decides on which day an entry without a time falls: 23:00 UTC on 4 March is midnight
  // of 5 March in Berlin, so Fair is expected on the 5th.
  await ask(ada, 'PUT', 'users/me/changeTimezone', { timezone: 'Europe/Berlin' });
  // Comma, semicolon, backslash and line break have a meaning in iCalendar and need escaping;
  // unescaped, the second line would end the event early. The 90 accented letters take 180 bytes
  // in UTF-8, more than the 75 that a line should have, so the feed has to fold it.
  const hostile = `Größe, 1;2 \\ \nEND:VEVENT ${'é'.repeat(90)}`;
  for (const [text, values] of [
    [hostile, { date: '2030-02-27', endDate: '2030-02-28' }],
    ['Call', { date: '2030-03-01T09:30:00.000Z', hasTime: true }],
    // midnight in Berlin
    ['Fair', { date: '2030-03-04T23:00:00.000Z', hasTime: false }],
    ['Some day', {}],
  ] as const) {
    // Some day has no values, so it gets no date at all and must be absent from the three events
    // expected below.
    const dated = Object.fromEntries(Object.entries(values).map(([key, value]) => [`${Due.uuid}_${key}`, value]));
    await ask(ada, 'POST', `${list.path}/entries`, { uuid: uuid(), [`${Title.uuid}_text`]: text, ...dated });
  }
  const get = (rest: string) => fetch(`${service.url}/api/v1/${list.path}/ical/${rest}`);
  await ask(ada, 'PUT', list.path, { settings: { iCalLink: { hash: 'secret', summaryElementId: Title.id, dateElementId: Due.id } } });

  const calendar = new ICAL.Component(ICAL.parse(await (await get('secret')).text()));
  const events = calendar.getAllSubcomponents('vevent').map((component) => new ICAL.Event(component));
  // The end of an all-day event is exclusive in iCalendar: 28 February becomes 1 March, and the
  // single day of Fair ends on the 6th. Call has no end of its own, so start and end are equal.
  // White space is collapsed on both sides, as the title contains a line break.
  expect(events.map(({ summary, startDate, endDate }) => [summary.replace(/\s+/g, ' '), `${startDate}`, `${endDate}`])).toEqual([
    [hostile.replace(/\s+/g, ' '), '2030-02-27', '2030-03-01'],
    ['Call', '2030-03-01T09:30:00Z', '2030-03-01T09:30:00Z'],
    ['Fair', '2030-03-05', '2030-03-06'],
  ]);

  expect((await get('guess')).status).toBe(404);
  // An unknown filter has to fail; ignoring it would hand out the unfiltered entries.
  expect((await get(`secret?filter=${uuid()}`)).status).toBe(404);
  await ask(ada, 'PUT', list.path, { settings: { iCalLink: null } });
  expect((await get('secret')).status).toBe(404);
});

it('contains the coming occurrences of recurring entries that match the filter, under lasting ids and without markup', async () => {
  const [service, ada] = await startWith('Ada');
  onTestFinished(service.close);
  const list = await makeList(ada, [
    { name: 'Due', elementcategory: 4 },
    { name: 'Notes', elementcategory: 1 },
  ]);
  const { Title, Due, Notes } = list.byName;
  const notes = { [`${Notes.uuid}_text`]: '<p>Use <b>rain</b></p>', [`${Notes.uuid}_textType`]: CODES.textTypes.HTML };
  // Taken from the clock because the feed holds coming occurrences; a fixed date would some day
  // lie in the past and break the test.
  const tomorrow = new Date(Date.now() + 86_400_000).toISOString().slice(0, 10);
  const rule = { type: 'auto', frequency: 'weekly', interval: 1, count: 3, dateTimeStart: null, timezone: 'UTC' };
  let ruleId = 0;
  // Both entries get the same date and rule, so nothing but the filter can keep Rent out of the
  // feed. The rule of Water is remembered for the request on its occurrence below.
  for (const title of ['Water', 'Rent']) {
    const entry = await list.add(title, { [`${Due.uuid}_date`]: tomorrow, ...notes });
    const { id } = await ask(ada, 'POST', `${list.path}/elements/${Due.id}/entries/${entry.id}/recurrence/rules`, rule);
    if (title === 'Water') ruleId = id;
  }
  const filterTree = { AND: { TERMS: [{ elementId: Title.id, modus: 'contains', text: 'Water' }] } };
  const { uuid: filter } = await ask(ada, 'POST', `users/me/${list.path}/filters`, { uuid: uuid(), name: 'Plants', filterTree });
  const iCalLink = { hash: 'secret', summaryElementId: Title.id, dateElementId: Due.id, descriptionElementId: Notes.id };
  await ask(ada, 'PUT', list.path, { settings: { iCalLink } });

  const read = async () => (await fetch(`${service.url}/api/v1/${list.path}/ical/secret?filter=${filter}`)).text();
  let feed = await read();
  // Reads the current value of `feed` on every call, so after the second `read` it searches the
  // new text. The expression requires the carriage return that ends iCalendar lines, and would see
  // only the first part of a folded value.
  const all = (name: string) => [...feed.matchAll(new RegExp(`^${name}:(.*)\\r$`, 'gm'))].map(([, value]) => value);
  // A weekly rule with a count of 3 gives the offsets 0, 7 and 14 days. The hyphens go because
  // iCalendar writes 2030-03-01 as 20300301.
  const days = [0, 7, 14].map((offset) =>
    new Date(Date.parse(tomorrow) + offset * 86_400_000).toISOString().slice(0, 10).replaceAll('-', ''),
  );
  expect([all('DTSTART;VALUE=DATE'), all('SUMMARY')]).toEqual([days, ['Water', 'Water', 'Water']]);
  expect(new Set(all('DESCRIPTION'))).toEqual(new Set(['Use rain']));
  const ids = all('UID');
  expect(new Set(ids).size).toBe(3);
  // Addressing one occurrence by its sequence must not change the ids or their order, as calendar
  // programs recognise events by UID and would otherwise show duplicates.
  await ask(ada, 'POST', `${list.path}/recurrence/rules/${ruleId}/occurrences`, { sequence: 1 });
  feed = await read();
  expect(all('UID')).toEqual(ids);
});

it('names the events of a task list, also for links that were stored without the title field', async () => {
  const [service, ada] = await startWith('Ada');
  onTestFinished(service.close);
  const headers = { 'tavrin-app-type': 'pemmo' };
  const workspace = await ask(ada, 'POST', 'workspaces', { name: 'Home' }, headers);
  const list = await ask(ada, 'POST', `workspaces/${workspace.id}/lists`, { name: 'Errands' }, headers);
  const elements: ListElement[] = await ask(ada, 'GET', `lists/${list.id}/elements`);
  // The fields are found by tag, not by name, so the test does not depend on how the edition
  // labels them.
  const [title, due] = ['title', 'dueDate'].map((tag) => findByResourceTag(elements, { appType: 'pemmo', tag })!);
  expect(title?.isPrimary).toBe(true);

  await ask(ada, 'POST', `lists/${list.id}/entries`, { uuid: uuid(), [`${title.uuid}_text`]: 'Milk', [`${due.uuid}_date`]: '2030-02-27' });
  // The second round gives no title field, like an older stored link, and must still produce the
  // same SUMMARY line. The line break at its end makes sure that nothing follows the title.
  for (const summaryElementId of [title.id, undefined]) {
    await ask(ada, 'PUT', `lists/${list.id}`, { settings: { iCalLink: { hash: 'secret', summaryElementId, dateElementId: due.id } } });
    expect(await (await fetch(`${service.url}/api/v1/lists/${list.uuid}/ical/secret`)).text()).toContain('SUMMARY:Milk\r\n');
  }
});

it("creates an entry from an e-mail to a member's address", async () => {
  const [service, ada, bob] = await startWith('Ada', 'Bob');
  onTestFinished(service.close);
  const list = await makeList(ada, [
    { name: 'Notes', elementcategory: 1 },
    { name: 'Who', elementcategory: 14 },
    { name: 'Files', elementcategory: 15 },
  ]);
  const { Title, Notes, Who, Files } = list.byName;
  const elementIds = { subject: Title.id, body: Notes.id, assignTo: Who.id, attachments: Files.id, sender: -1 };
  await ask(ada, 'PUT', list.path, { settings: { emails: { hash: 'h1', position: 'top', elementIds } } });
  const [me, stranger] = await Promise.all([ada, bob].map((user) => ask(user, 'GET', 'auth/currentuser')));

  // Posts the form in which a mail reaches the service and returns just the status. The local part
  // carries the user name, the id of the list and the hash, joined by plus signs.
  async function send(localPart: string) {
    const body = new FormData();
    for (const [name, value] of Object.entries({ to: `${localPart}@lists.localhost`, subject: 'Hello', text: '<b>Hi</b>' }))
      body.set(name, value);
    body.set('file', new File(['abc'], 'a.txt'));
    return (await fetch(`${service.url}/mails`, { method: 'POST', body })).status;
  }
  expect(await send(`${me.username}+${list.id}+wrong`)).toBe(404);
  // The hash is right, but Bob is no member of the list.
  expect(await send(`${stranger.username}+${list.id}+h1`)).toBe(404);
  // An additional part in front of the usual three must not prevent delivery.
  expect(await send(`${me.username}+${me.username}+${list.id}+h1`)).toBe(200);

  // The length counts too: of the three mails sent, the two refused ones may leave no entry. The
  // markup stays as it is and is marked as plain text, because it came in the text part.
  expect(await ask(ada, 'POST', `${list.path}/entries/filter`, {})).toMatchObject([
    {
      displayString: 'Hello',
      created_by: me.id,
      [`${Notes.uuid}_text`]: '<b>Hi</b>',
      [`${Notes.uuid}_textType`]: CODES.textTypes.PLAIN,
      [`${Who.uuid}_persons`]: [me.id],
      [`${Files.uuid}_files`]: [expect.any(Number)],
    },
  ]);

  // The notes field is removed while the next mail arrives and restored afterwards; the text
  // expected at the end shows that a mail still fills a removed field.
  await ask(ada, 'DELETE', `${list.path}/elements/${Notes.id}`);
  const random = crypto.randomUUID().replaceAll('-', '');
  await ask(ada, 'PUT', list.path, { settings: { emails: { hash: random, position: 'top', elementIds } } });
  await ask(ada, 'PUT', 'users/me/changeProfile', { username: 'lovelace' });
  // Uses the former user name, so an address that was given out before the change of name has to
  // go on working.
  expect(await send(`${me.username}+${list.id}+${random}`)).toBe(200);
  await ask(ada, 'PUT', `${list.path}/elements/${Notes.id}/restore`);
  // Mails are stored at the top, which is why the first entry is taken for the latest.
  const [received] = await ask(ada, 'POST', `${list.path}/entries/filter`, {});
  expect(received).toMatchObject({ created_by: me.id, [`${Notes.uuid}_text`]: '<b>Hi</b>' });
});

describe('the hashes of a list', () => {
  // Builds a list with both links set by Ada and shares it with Bob as an administrator, then
  // returns helpers that act as either of them.
  async function shareWithLinks() {
    const [service, ada, bob] = await startWith('Ada', 'Bob');
    onTestFinished(service.close);
    const list = await makeList(ada, [{ name: 'Salary', elementcategory: 2 }]);
    const elementIds = { subject: list.byName.Title.id };
    const links = { iCalLink: { hash: 'feedHash' }, emails: { hash: 'mailHash', position: 'top' as const, elementIds } };
    await ask(ada, 'PUT', list.path, { settings: links });
    const { access } = await ask(ada, 'POST', `${list.path}/accesses`, { userUUID: await meet(ada, bob), roleId: 'listAdmin' });
    const accessPath = `${list.path}/accesses/${access.uuid}`;
    const nameOf = async (user: TestUser) => (await ask(user, 'GET', 'auth/currentuser')).username;
    // Looked up once, since addresses are built from the user names.
    const names = new Map([
      [ada, await nameOf(ada)],
      [bob, await nameOf(bob)],
    ]);
    // Reads the settings as this user gets them. A hash that is withheld comes out as undefined
    // despite the cast, and `keys` holds the whole settings as text to search for anything that
    // should not be there.
    const hashesOf = async (user: TestUser) => {
      const { settings } = await ask(user, 'GET', list.path);
      return { feed: settings.iCalLink?.hash as string, mail: settings.emails?.hash as string, keys: JSON.stringify(settings) };
    };
    const read = async (hash: string) => (await fetch(`${service.url}/api/v1/${list.path}/ical/${hash}`)).status;
    const send = async (user: TestUser, hash: string) => {
      const body = new FormData();
      for (const [name, value] of Object.entries({ to: `${names.get(user)}+${list.id}+${hash}@lists.localhost`, subject: 'Hi', text: '' }))
        body.set(name, value);
      body.set('file', new File(['abc'], 'a.txt'));
      return (await fetch(`${service.url}/mails`, { method: 'POST', body })).status;
    };
    // Opens the database of the running service a second time and writes past it, so the service
    // does not notice the change by itself.
    function changeDatabase(work: () => void) {
      const database = openDatabase(service.folder);
      database.transaction(work);
      database.close();
    }
    return { service, ada, bob, list, links, accessPath, hashesOf, read, send, changeDatabase };
  }

  it('belong to one member each, and give what this member may do at the time', async () => {
    const { service, ada, bob, list, links, accessPath, hashesOf, read, send, changeDatabase } = await shareWithLinks();
    const own = await hashesOf(bob);
    // the client has shown these to Ada before it stored them
    expect(await hashesOf(ada)).toMatchObject({ feed: 'feedHash', mail: 'mailHash' });
    // Bob may see neither the hashes of Ada nor how hashes are assigned to users.
    expect(own.keys).not.toMatch(/feedHash|mailHash|userIds/);
    // The last request joins Bob's name with Ada's hash, which has to fail: a hash counts only
    // together with its owner.
    expect([await read(own.feed), await send(bob, own.mail), await send(bob, 'mailHash')]).toEqual([200, 200, 404]);

    // Bob saves the mail settings with his own hash, which must not replace that of Ada although
    // both edit the same settings.
    await ask(bob, 'PUT', list.path, { settings: { emails: { ...links.emails, hash: own.mail, position: 'bottom' } } });
    expect([await hashesOf(ada), await hashesOf(bob)]).toMatchObject([{ mail: 'mailHash' }, { mail: own.mail }]);
    const { api_key } = await ask(bob, 'PUT', 'users/me/apikey');
    // A request by API key gets the list but no settings, so a key never reveals a hash.
    const { body } = await request(service.url, 'GET', `/api/v1/${list.path}`, undefined, { 'tavrin-api-key': api_key });
    expect([body.id, body.settings]).toEqual([list.id, {}]);

    await ask(ada, 'PUT', accessPath, { roleId: 'readOnlyListUser' });
    // Reading is enough for the feed, while a mail adds an entry, so only the mail hash stops
    // working and disappears from the settings.
    expect([await read(own.feed), await send(bob, own.mail), (await hashesOf(bob)).mail]).toEqual([200, 404, undefined]);
    const elementRestrictions = { mode: 'DENY_LIST', elementIds: [list.byName.Salary.id] };
    await ask(ada, 'PUT', accessPath, { roleId: 'listUser', elementRestrictions });
    // The reverse case: Bob may add entries again, but a field is hidden from him, so the feed is
    // refused and his mail hash is back, the same as before.
    expect([await read(own.feed), await send(bob, own.mail), (await hashesOf(bob)).feed]).toEqual([404, 200, undefined]);
    const socket = await connect(service, bob.token, [`tavrin_room_list_${list.id}`]);
    const findPush = () => socket.messages.find(({ modelName }) => modelName === 'lists');
    // the server does not confirm that a room was joined
    await expect.poll(() => ask(ada, 'PUT', list.path, { name: 'Renamed' }).then(findPush)).toBeDefined();
    // A push is cut to the rights of its receiver like an answer is, so the refused feed is
    // missing here as well.
    expect(Object.keys(findPush().data.settings)).toEqual(['emails']);

    await ask(ada, 'DELETE', accessPath);
    expect([await read(own.feed), await send(bob, own.mail)]).toEqual([404, 404]);
    // Removing Bob leaves the links of Ada untouched.
    expect([await read('feedHash'), await send(ada, 'mailHash')]).toEqual([200, 200]);

    const ipAddressRestrictions = [{ addresses: ['10.0.0.1'] }];
    // The other settings of the organization are spread in, as the update replaces `settings` as a
    // whole. The test does not call from the permitted address, so even the owner's link must
    // stop.
    changeDatabase(() => {
      const { organizationId } = workspaces.get(list.workspaceId)!;
      organizations.update(organizationId!, { settings: { ...organizations.get(organizationId)!.settings, ipAddressRestrictions } });
    });
    // the server keeps computed rights until it changes something itself
    await ask(bob, 'POST', 'workspaces', { name: 'Other' });
    expect(await read('feedHash')).toBe(404);
  });
});
