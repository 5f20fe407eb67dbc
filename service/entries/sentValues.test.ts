/*
 * Compares how the service treats values that come with an API key and the same values from our
 * own client. `script` is the same user as `ada` and differs in the header it sends, so a
 * different answer comes from the key and not from other rights. The set-up makes one list with
 * categories, dates, persons and numbers, which the tests share. They depend on their order: the
 * first one counts the entries, so it must run before those that add more.
 */
import { afterAll, beforeAll, expect, it } from 'vitest';
import { ELEMENT_CATEGORIES, type ElementCategoryName } from '../../src/shared/records';
import type { TestService, TestUser } from '../../tests/fixtures/service';
import { ask, makeList, startWith, type TestList } from '../testing';

let service: TestService;
let ada: TestUser;
/** Ada's script, which sends her API key. */
let script: TestUser;
let list: TestList;
/**
 * Short names for the keys under which an entry holds its values, such as `group` for the uuid of
 * Group followed by `_categories`. They are filled in during the set-up because the uuids exist
 * only once the list does.
 */
let key: Record<string, string>;
const field = (name: string, category: ElementCategoryName, elementData = {}) => ({
  name,
  elementData,
  elementcategory: ELEMENT_CATEGORIES.find((known) => known.name === category)!.id,
});
let press: { id: number; uuid: string };
let stages: number[];

beforeAll(async () => {
  [service, ada] = await startWith('Ada');
  const { api_key: apiKey } = await ask(ada, 'PUT', 'users/me/apikey');
  script = { ...ada, request: (method, path, body) => ada.request(method, path, body, { 'tavrin-api-key': apiKey }) };
  list = await makeList(ada, [
    field('Group', 'Categories', { predefinedCategories: [{ name: 'Press' }, { name: 'Lenders' }] }),
    field('Due', 'Date'),
    field('Owner', 'Persons'),
    field('Count', 'Number'),
    field('Stage', 'Categories', { multiple: false, predefinedCategories: [{ name: 'Open' }, { name: 'Closed' }] }),
    field('Seats', 'Number', { format: { name: 'integer' } }),
  ]);
  const { Group, Due, Owner, Count, Stage, Seats } = list.byName;
  [press] = Group.elementData.predefinedCategories;
  // Both ids sent together are a value that this field can't hold, as it has `multiple: false`.
  stages = Stage.elementData.predefinedCategories.map(({ id }: { id: number }) => id);
  key = { group: `${Group.uuid}_categories`, owner: `${Owner.uuid}_persons`, count: `${Count.uuid}_number` };
  Object.assign(key, { stage: `${Stage.uuid}_categories`, seats: `${Seats.uuid}_number` });
  // A date is stored under four separate keys, so a change can send one part and leave the others
  // as they are.
  for (const part of ['date', 'endDate', 'duration', 'hasTime']) key[part] = `${Due.uuid}_${part}`;
});
afterAll(() => service.close());

/**
 * Gives null on success and otherwise the status followed by the message, so that one pattern can
 * check both. A status other than 200 counts as a failure.
 */
const messageOf = async (user: TestUser, method: string, path: string, body: unknown) => {
  const { status, body: response } = await user.request(method, `/api/v1/${path}`, body);
  return status === 200 ? null : `${status} ${response.error.message}`;
};

it('refuses values that an API key sends and that would be dropped, and saves them for our own clients', async () => {
  const values = { [key.group]: [press.id], [key.owner]: [ada.id], [key.date]: '2026-05-04', [key.endDate]: '2026-05-06' };
  const entry = await list.add('Plan', values);
  const path = `${list.path}/entries/${entry.id}`;
  // Dates are judged together with the stored ones. The entry lasts from its start to two days
  // later, so moving just the start by three days would put it after the end, and an end before
  // the stored start is refused too.
  const refused: [named: string, given: object][] = [
    [key.group, { [key.group]: [String(press.id)] }],
    [key.group, { [key.group]: [press.id, 'Press'] }],
    [key.owner, { [key.owner]: [999_999] }],
    [key.stage, { [key.stage]: stages }],
    [key.seats, { [key.seats]: 2.5 }],
    ['Title', { Title: 'x' }],
    ['displayString', { displayString: 'x' }],
    [`${list.title}s`, { [`${list.title}s`]: 'x' }],
    ['sortOrder', { sortOrder: 'highest' }],
    [key.endDate, { [key.date]: '2026-05-07' }],
    [key.endDate, { [key.endDate]: '2026-05-01' }],
    [key.hasTime, { [key.date]: '2026-05-04T22:30:00.000Z' }],
    [key.duration, { [key.duration]: 'P5D' }],
    [key.duration, { [key.duration]: '-2 days' }],
  ];
  for (const [named, given] of refused) {
    const message = await messageOf(script, 'PUT', path, given);
    // The key goes into the pattern unescaped, which works for uuids and plain names. One with a
    // bracket or a dot would need escaping.
    expect(message, JSON.stringify(given)).toMatch(new RegExp(`^400 .*"${named}"`));
  }
  // In the bulk request the first entry is valid and the second isn't, which tests that the
  // request is refused as a whole.
  const elsewhere: [method: string, path: string, body: unknown][] = [
    ['POST', `${list.path}/entries`, { Title: 'x' }],
    ['POST', `${list.path}/entries-bulk`, [{ [list.title]: 'x' }, { [key.group]: ['Press'] }]],
    ['PUT', `${path}/reorder`, { elementIdX: list.byName.Group.id, valuesX: [999_999] }],
    ['PUT', `${list.path}/elements/${list.byName.Group.id}/entries/filter/set`, { listEntryUuids: [entry.uuid], value: [999_999] }],
  ];
  for (const [method, where, body] of elsewhere) expect(await messageOf(script, method, where, body), where).toMatch(/^400 /);
  // Just the entry added at the start may exist, so not even the valid half of the bulk request
  // was saved.
  expect(await list.all()).toHaveLength(1);
  // This must come before the next line, where our own client sends the refused values
  // successfully and thereby may change the entry.
  expect(await ask(ada, 'GET', path)).toMatchObject(values);
  for (const [, given] of refused) expect(await messageOf(ada, 'PUT', path, given)).toBe(null);
});

it('reads a date that an API key sends alone: a day has no time, and without a date there is no end', async () => {
  const { path } = list;
  const meeting = { [key.date]: '2026-05-04T08:00:00.000Z', [key.endDate]: '2026-05-06T09:00:00.000Z', [key.hasTime]: true };
  // Each call adds a meeting of its own, so no case sees the changes of another. The result is
  // always start, end and `hasTime`, in this order.
  const change = async (user: TestUser, values: object) => {
    const { id } = await list.add('Meeting', meeting);
    const entry = await ask(user, 'PUT', `${path}/entries/${id}`, values);
    return [key.date, key.endDate, key.hasTime].map((part) => entry[part]);
  };
  // A bare day switches the time off, and the stored end is cut to its day to match.
  expect(await change(script, { [key.date]: '2026-05-05' })).toEqual(['2026-05-05', '2026-05-06', false]);
  // With `hasTime` sent along, the stored end keeps its time. An end that is sent with a time has
  // the same effect in the next case.
  expect(await change(script, { [key.date]: '2026-05-05', [key.hasTime]: true })).toEqual(['2026-05-05', meeting[key.endDate], true]);
  const laterEnd = '2026-05-06T10:00:00.000Z';
  expect(await change(script, { [key.date]: '2026-05-05', [key.endDate]: laterEnd })).toEqual(['2026-05-05', laterEnd, true]);
  // Clearing the start clears the stored end as well, but an end sent in the same request is kept,
  // as the next case shows.
  expect(await change(script, { [key.date]: null })).toEqual([null, null, true]);
  expect(await change(script, { [key.date]: null, [key.endDate]: '2026-05-06' })).toEqual([null, '2026-05-06', true]);
  // an entry that is taken out of our calendar gets its end back when it is dropped there again
  expect(await change(ada, { [key.date]: null })).toEqual([null, meeting[key.endDate], true]);
});

it('accepts from an API key an entry that was read and changed, and ids in each documented form', async () => {
  const path = `${list.path}/entries/${(await list.add('Read', { [key.group]: [press.id], [key.date]: '2026-05-04' })).id}`;
  const read = await ask(script, 'GET', path);
  // The first test has a changed `displayString` refused. Sending back what was read, unchanged,
  // must work nevertheless.
  expect(await ask(script, 'PUT', path, read), 'a change without any difference').toEqual(read);
  // Makes `read` older than the stored entry, and it must still be accepted below.
  await ask(ada, 'PUT', path, { [key.count]: 2 });
  // The answer uses one form whatever was sent: the uuid of a category becomes its id, '3 days'
  // becomes '3 day' and the text '5' the number 5.
  const changed = { ...read, [key.group]: [press.uuid], [key.duration]: '3 days', [key.count]: '5' };
  const values = { [key.group]: [press.id], [key.duration]: '3 day', [key.count]: 5 };
  expect(await ask(script, 'PUT', path, changed)).toMatchObject(values);
  // The uuid belongs to the existing entry, so it can't be used to create another one. The
  // remaining keys are sent as they were read.
  const { uuid: _, ...withoutUuid } = changed;
  expect(await ask(script, 'POST', `${list.path}/entries`, withoutUuid)).toMatchObject({ ...values, displayString: 'Read' });
  // The first test has the same date refused for lack of `hasTime`; with it, the time is kept.
  const timed = { [key.date]: '2026-05-04T22:30:00.000Z', [key.hasTime]: true };
  expect(await ask(script, 'POST', `${list.path}/entries`, timed)).toMatchObject(timed);
  // An emptied list of categories is answered as [], whereas a date and a number become null, the
  // number even when '' was sent.
  const emptied = { [key.group]: null, [key.date]: null, [key.count]: '' };
  expect(await ask(script, 'PUT', path, emptied)).toMatchObject({ [key.group]: [], [key.date]: null, [key.count]: null });
});

it('refuses misspelt keys of an API key on other routes too, without any effect, and accepts those of the response', async () => {
  const comments = `users/me/${list.path}/activities`;
  const { uuid: parent } = await ask(ada, 'POST', comments, { message: 'Who comes?' });
  const countComments = async () => (await ask(ada, 'GET', `${list.path}/activities?filter=1`)).total;
  // Counted after the first comment, so an equal count at the end shows that the refused reply
  // wasn't posted.
  const before = await countComments();
  expect(await messageOf(script, 'POST', comments, { message: 'I do', parent })).toMatch(/^400 .*"parent"/);
  expect(await messageOf(script, 'PUT', list.path, { nme: 'Guests' })).toMatch(/^400 .*"nme"/);
  expect(await messageOf(script, 'GET', `${list.path}/activities?limt=1`, undefined)).toMatch(/^400 .*"limt"/);
  expect(await countComments()).toBe(before);

  const read = await ask(script, 'GET', list.path);
  // A list can be sent back whole with one key changed, although the response holds more than a
  // caller would want to change.
  expect(await ask(script, 'PUT', list.path, { ...read, name: 'Guests' })).toMatchObject({ name: 'Guests' });
  // Our own client gets no error for the same misspelt key.
  expect(await messageOf(ada, 'PUT', list.path, { nme: 'Guests' })).toBe(null);
});
