import { afterAll, beforeAll, describe, expect, it, vi } from 'vitest';
import {
  buildAutomationTriggerEntryExpression,
  buildConstantExpression,
  buildTemplateExpression,
} from '../../src/shared/automations/expressions';
import * as steps from '../../src/shared/automations/steps';
import { CODES } from '../../src/shared/records';
import { groupBoardBy } from '../../src/shared/utils/views/boards';
import type { TestService, TestUser } from '../../tests/fixtures/service';
import { addFile, ask, asStep, makeList, meet, startWith, type TestList, uuid } from '../testing';

let service: TestService;
let ada: TestUser;
let ben: TestUser;
beforeAll(async () => {
  [service, ada, ben] = await startWith('Ada', 'Ben');
});
afterAll(() => service.close());

const day = (offset: number) => new Date(Date.now() + offset * 86_400_000).toISOString().slice(0, 10);
const change = (list: TestList, { uuid: name }: any, values: object, headers?: Record<string, string>) =>
  ask(ada, 'PUT', `${list.path}/entries/${name}`, values, headers);

/** Starts a daily recurrence tomorrow. Its first entry is the present one. `open` returns the entry of a later date. */
async function startSeries(list: TestList, values: object = {}) {
  const { uuid: key, id } = list.byName.Day;
  const first = await list.add('Call', { [`${key}_date`]: day(1), ...values });
  const given = { type: 'auto', frequency: 'daily', interval: 1, dateTimeStart: null, timezone: 'UTC' };
  const rule = await ask(ada, 'POST', `${list.path}/elements/${id}/entries/${first.id}/recurrence/rules`, given);
  return {
    first,
    rule,
    open: (sequence: number) => ask(ada, 'POST', `${list.path}/recurrence/rules/${rule.id}/occurrences`, { sequence }),
  };
}

/** Returns the next dates as the calendar shows them. */
async function readDates(list: TestList): Promise<any[]> {
  const sources = [{ listId: list.id, dateElementId: list.byName.Day.id }];
  const span = { dateFrom: `${day(1)}T00:00:00.000Z`, dateTo: `${day(5)}T23:59:59.999Z` };
  const { listEntries, virtualOccurrences } = await ask(ada, 'POST', 'users/me/entries/calendar', { sources, ...span });
  return [...listEntries, ...virtualOccurrences].sort((one, other) => one.occurrence.sequence - other.occurrence.sequence);
}
const readTitles = async (list: TestList): Promise<string[]> => (await readDates(list)).map(({ displayString }) => displayString);

it('gives coming entries the changes of the present one, until somebody changes them', async () => {
  const list = await makeList(ada, [{ name: 'Day', elementcategory: 4 }]);
  const { first, open } = await startSeries(list);
  const [, changed, restored] = [await open(1), await open(2), await open(3)];
  await change(list, changed, { [list.title]: 'No call' });
  // one that looks like the present one again, and one that was archived for a while
  await change(list, restored, { [list.title]: 'Mistake' });
  await change(list, restored, { [list.title]: 'Call' });
  await ask(ada, 'DELETE', `${list.path}/entries/${restored.uuid}`);
  await change(list, first, { [list.title]: 'Meeting' });
  await ask(ada, 'PUT', `${list.path}/entries/${restored.uuid}/restore`);
  expect(await readTitles(list)).toEqual(['Meeting', 'Meeting', 'No call', 'Meeting', 'Meeting']);
  // once all of them are the same again, they stay so
  await ask(ada, 'PUT', `${list.path}/elements/${list.byName.Title.id}/entries/filter/set`, {
    listEntryUuids: [],
    selectAll: true,
    value: 'Talk',
  });
  await change(list, first, { [list.title]: 'Walk' });
  expect(await readTitles(list)).toEqual(Array(5).fill('Walk'));
});

it('keeps coming dates as they are when the present one gets a time, or loses it', async () => {
  const list = await makeList(ada, [{ name: 'Day', elementcategory: 4 }]);
  const { uuid: key } = list.byName.Day;
  const valuesOf = (date: string, endDate: string) => ({
    [`${key}_date`]: date,
    [`${key}_endDate`]: endDate,
    [`${key}_hasTime`]: date.length > 10,
  });
  const wholeDay = (offset: number) => valuesOf(day(offset), day(offset + 1));
  const evening = (offset: number) => valuesOf(`${day(offset)}T22:00:00.000Z`, `${day(offset)}T23:00:00.000Z`);
  for (const [before, after] of [
    [wholeDay, evening],
    [evening, wholeDay],
  ]) {
    const { first, rule, open } = await startSeries(list, before(1));
    await open(1);
    await change(list, first, after(1));
    const dates = (await readDates(list)).filter(({ occurrence }) => occurrence.ruleId === rule.id);
    expect(dates).toMatchObject([after(1), ...[2, 3, 4, 5].map(before)]);
    // what is changed after that goes on again once the time is as before
    await change(list, first, { ...before(1), [`${key}_endDate`]: null });
    const changed = (await readDates(list)).filter(({ occurrence }) => occurrence.ruleId === rule.id);
    expect(changed.map((entry) => entry[`${key}_endDate`])).toEqual(Array(5).fill(null));
  }
});

it('gives them copies of files, pictures and steps, and takes these away again', async () => {
  const list = await makeList(ada, [
    { name: 'Day', elementcategory: 4 },
    { name: 'Notes', elementcategory: 1 },
    { name: 'Files', elementcategory: 15 },
  ]);
  const [notes, files] = [`${list.byName.Notes.uuid}_text`, `${list.byName.Files.uuid}_filesData`];
  const { first, open } = await startSeries(list);
  const { id } = await open(1);
  const read = () => ask(ada, 'GET', `${list.path}/entries/${id}`);
  const picture = await addFile(service, ada, list, first);
  const [copy] = (await read())[files];
  const textWith = ({ shortId }: any) => `![plan](/api/v1/lists/${list.id}/files/${shortId})`;
  const step = { uuid: uuid(), text: 'Dial', checked: true };
  await change(list, first, { [notes]: textWith(picture), checklists: [{ uuid: uuid(), name: 'Steps', items: [step] }] });
  const next = await read();
  expect([copy.id === picture.id, next[notes], next[files].length]).toEqual([false, textWith(copy), 1]);
  expect(next.checklists).toMatchObject([{ name: 'Steps', items: [{ text: 'Dial', checked: false }] }]);
  await ask(ada, 'DELETE', `files/${picture.id}`);
  expect((await read())[files]).toEqual([]);
  // ticking a step is for that day
  const items = next.checklists[0].items.map((item: object) => ({ ...item, checked: true }));
  await change(list, next, { checklists: [{ ...next.checklists[0], items }] });
  await change(list, first, { [list.title]: 'Meeting' });
  expect((await read()).displayString).toBe('Call');
});

it('passes reminders on, each to its user, and lets webhooks know of the changes, but not automations', async () => {
  const list = await makeList(ada, [{ name: 'Day', elementcategory: 4 }]);
  const place = { listId: list.id, elementId: list.byName.Day.id };
  await ask(ada, 'POST', `${list.path}/accesses`, { uuid: uuid(), userUUID: await meet(ada, ben), roleId: 'listAdmin' });
  // a reminder some hours before tomorrow could already be over
  const { first, open } = await startSeries(list, { [`${list.byName.Day.uuid}_date`]: day(2) });
  const coming = await open(5);
  const remind = async (user: TestUser, offset: string, { id: entryId }: any) => {
    const [made] = await ask(user, 'POST', 'users/me/reminders', { reminders: [{ uuid: uuid(), ...place, entryId, offset }] });
    return made;
  };
  const offsetsOf = async (user: TestUser) =>
    (await ask(user, 'GET', 'users/me/reminders')).flatMap(({ entryId, offset }: any) => (entryId === coming.id ? offset : [])).sort();
  await remind(ben, '2 day', coming);
  const mine = await remind(ada, '1 hour', first);
  expect([await offsetsOf(ada), await offsetsOf(ben)]).toEqual([['1 hour'], ['2 day']]);
  await ask(ada, 'PUT', `reminders/${mine.uuid}`, { reminder: { offset: '2 hour' } });
  expect(await offsetsOf(ada)).toEqual(['2 hour']);
  await ask(ada, 'DELETE', `reminders/${mine.uuid}`);
  expect([await offsetsOf(ada), await offsetsOf(ben)]).toEqual([[], ['2 day']]);

  const hook = { provider: 'own', listId: list.id, triggerType: CODES.triggerTypes.ENTRY_UPDATED, url: 'https://example.com/hook' };
  await ask(ada, 'POST', 'webhooks', hook);
  const message = buildTemplateExpression([buildConstantExpression('Seen')]);
  const comment = steps.buildCreatedEntryCommentAction({ entryIdentifiers: buildAutomationTriggerEntryExpression(), message });
  const { organizationId } = await ask(ada, 'GET', 'users/me');
  const trigger = steps.buildUpdatedEntryTrigger({ listId: list.id });
  await ask(ada, 'POST', `organizations/${organizationId}/automations`, { name: 'Rule', trigger, actions: [comment] });
  await change(list, first, { [list.title]: 'Meeting' });
  const commentsOn = async ({ id }: any) => (await ask(ada, 'GET', `${list.path}/entries/${id}`)).comment_count;
  await vi.waitFor(async () => expect(await commentsOn(first)).toBe(1), 10_000);
  const page = await (await fetch(`${service.url}/webhook-deliveries`)).text();
  expect([await commentsOn(coming), page.match(/ENTRY_UPDATED/g)]).toEqual([0, Array(2).fill('ENTRY_UPDATED')]);
});

it('takes them along to another list, except for those that somebody has changed', async () => {
  const fields = [{ name: 'Day', elementcategory: 4 }];
  const [from, to] = [await makeList(ada, fields), await makeList(ada, fields)];
  const { first, open } = await startSeries(from);
  const [, changed] = [await open(1), await open(2)];
  await change(from, changed, { [from.title]: 'No call' });
  const moved = uuid();
  await ask(ada, 'PUT', `${from.path}/moveToList/${to.id}`, { listEntryUuids: [first.uuid] }, asStep(moved));
  expect([await readTitles(from), await readTitles(to)]).toEqual([['No call'], ['Call', 'Call', 'Call', 'Call']]);
  await ask(ada, 'PUT', `${from.path}/entries/undo-step`, {}, asStep(uuid(), moved));
  await change(from, first, { [from.title]: 'Meeting' });
  expect([await readTitles(from), await readTitles(to)]).toEqual([['Meeting', 'Meeting', 'No call', 'Meeting', 'Meeting'], []]);
});

// last, because the server's clock cannot go back
describe('once its first day has begun', () => {
  const beginFirstDay = () => vi.setSystemTime(Date.parse(`${day(1)}T12:00:00Z`));
  beforeAll(() => void vi.useFakeTimers({ toFake: ['Date'] }));
  afterAll(() => void vi.useRealTimers());

  it('keeps what is added on a day there, and passes on what is corrected', async () => {
    const fields = {
      Hours: [2, 'number'],
      Price: [2, 'number'],
      Done: [5, 'checked'],
      State: [6, 'categories'],
      Stage: [6, 'categories'],
      Notes: [1, 'text'],
      Agenda: [1, 'text'],
      Page: [3, 'link'],
      Files: [15, 'files'],
    } as const;
    const elementData = { predefinedCategories: [{ name: 'Planned' }, { name: 'Held' }] };
    const list = await makeList(ada, [
      { name: 'Day', elementcategory: 4 },
      ...Object.entries(fields).map(([name, [elementcategory]]) => ({
        name,
        elementcategory,
        ...(elementcategory === 6 && { elementData }),
      })),
    ]);
    const keyOf = (name: string) => `${list.byName[name].uuid}_${fields[name as keyof typeof fields][1]}`;
    const toValues = (given: object) => Object.fromEntries(Object.entries(given).map(([name, value]) => [keyOf(name), value]));
    const read = (entry: any) => Object.fromEntries(Object.keys(fields).map((name) => [name, entry[keyOf(name)] ?? null]));
    const [planned, held] = list.byName.State.elementData.predefinedCategories.map(({ id }: any) => [id]);
    const [begun, done] = list.byName.Stage.elementData.predefinedCategories.map(({ id }: any) => [id]);
    const { uuid: board } = await ask(ada, 'POST', `users/me/${list.path}/views`, { type: CODES.viewTypes.KANBAN });
    await ask(ada, 'PUT', `${list.path}/views/${board}`, { settings: groupBoardBy(list.byName.Stage) });
    const toHtml = (...lines: string[]) => `<ul>${lines.map((line) => `<li>${line}</li>`).join('')}</ul>`;
    const page = 'https://example.com';
    const linkTo = (path: string) => ({ Notes: toHtml(`<a href="${page}/${path}">Budget</a>`), Agenda: `[Topics](${page}/${path})` });

    const textTypes = { [`${list.byName.Notes.uuid}_textType`]: 'html', [`${list.byName.Agenda.uuid}_textType`]: 'markdown' };
    const { first, open } = await startSeries(list, { ...toValues({ Stage: begun }), ...textTypes });
    const { id } = await open(1);
    /** Returns a date whose entry was there before, and a new one. */
    const readNext = async () => [read(await ask(ada, 'GET', `${list.path}/entries/${id}`)), read(await open(2))];
    // somebody still completes the entry, tries its checkbox, and moves it on the board
    await change(list, first, toValues({ Price: 500, ...linkTo('draft'), Page: page, State: planned, Done: true, Stage: done }));

    beginFirstDay();
    const { Notes, Agenda } = linkTo('draft');
    const added = { Notes: `${Notes}<a href="${page}/minutes">Minutes</a>`, Agenda: `${Agenda}\n[Minutes](${page}/minutes)` };
    await change(list, first, toValues({ Hours: 5, Done: true, State: held, ...added }));
    await addFile(service, ada, list, first);
    const next = { Hours: null, Price: 500, Done: null, State: planned, Stage: begun, Notes, Agenda, Page: page, Files: [] };
    expect(await readNext()).toEqual([next, next]);
    for (const corrections of [linkTo('final'), { Price: 550, Notes: toHtml('Costs'), Agenda: 'Plan', Page: `${page}/room` }]) {
      await change(list, first, toValues({ Hours: 6, ...corrections }));
      expect(await readNext()).toEqual(Array(2).fill({ ...next, ...corrections }));
    }
    // also if the former value is deleted first
    for (const Price of [null, 600]) await change(list, first, toValues({ Price }));
    expect((await readNext()).map(({ Price }) => Price)).toEqual([600, 600]);

    // a converted field is filled on that day, but its values are older
    const newElementPrototype = { name: 'Text', elementcategory: 1 };
    const { createdElement } = await ask(ada, 'PUT', `${list.path}/elements/${list.byName.Price.id}/migrate`, { newElementPrototype });
    expect((await open(3))[`${createdElement.uuid}_text`]).toBe('600');
  });

  it('shows coming dates with their own sums', async () => {
    const list = await makeList(ada, [
      { name: 'Day', elementcategory: 4 },
      { name: 'Fee', elementcategory: 2 },
      { name: 'Extra', elementcategory: 2 },
      { name: 'Net', elementcategory: 17, elementData: { formula: 'Fee + Extra' } },
      { name: 'Gross', elementcategory: 17, elementData: { formula: 'Net * 1.2' } },
    ]);
    const [fee, extra, gross] = [`${list.byName.Fee.uuid}_number`, `${list.byName.Extra.uuid}_number`, `${list.byName.Gross.uuid}_value`];
    const { first } = await startSeries(list, { [fee]: 50 });
    beginFirstDay();
    const present = await change(list, first, { [extra]: 10 });
    expect([present, ...(await readDates(list))].map((entry) => entry[gross])).toEqual([72, ...Array(5).fill(60)]);
  });

  it('passes a corrected text on with its new picture, but without the photos of that day', async () => {
    const list = await makeList(ada, [
      { name: 'Day', elementcategory: 4 },
      { name: 'Notes', elementcategory: 1 },
      { name: 'Files', elementcategory: 15 },
    ]);
    const [notes, files] = [`${list.byName.Notes.uuid}_text`, `${list.byName.Files.uuid}_filesData`];
    const { first, open } = await startSeries(list, { [notes]: 'Old plan' });
    beginFirstDay();
    const [plan] = [await addFile(service, ada, list, first), await addFile(service, ada, list, first)];
    const textWith = ({ shortId }: any) => `![plan](/api/v1/lists/${list.id}/files/${shortId})`;
    await change(list, first, { [notes]: textWith(plan) });
    const next = await open(1);
    expect(next[files]).toHaveLength(1);
    expect([next[files][0].id === plan.id, next[notes]]).toEqual([false, textWith(next[files][0])]);
  });

  it('stays in its list with its customer when an entry is filed in another one, and goes along with the whole list', async () => {
    const customers = await makeList(ada);
    const fields = [
      { name: 'Day', elementcategory: 4 },
      { name: 'Customer', elementcategory: 16, elementData: { childListUUID: customers.uuid, multiple: true, hasMirror: true } },
      { name: 'Sent', elementcategory: 5 },
    ];
    const [orders, filed] = [await makeList(ada, fields), await makeList(ada, fields)];
    const [ann, bob] = [await customers.add('Ann'), await customers.add('Bob')];
    const [customer, sent] = [`${orders.byName.Customer.uuid}_references`, `${orders.byName.Sent.uuid}_checked`];
    const { first, open } = await startSeries(orders, { [customer]: [ann.uuid, bob.uuid] });
    const other = await startSeries(orders);
    const { id } = await open(1);
    const countDates = async () => [(await readTitles(orders)).length, (await readTitles(filed)).length];
    const move = (wanted: object) => ask(ada, 'PUT', `${orders.path}/moveToList/${filed.id}`, { listEntryUuids: [], ...wanted });

    beginFirstDay();
    const dates = await countDates();
    await move({ listEntryUuids: [first.uuid] });
    await ask(ada, 'DELETE', `${customers.path}/entries/${bob.uuid}`);
    await ask(ada, 'POST', `${customers.path}/deprecated-entries/delete/filter`, { listEntryUuids: [bob.uuid] });
    expect(await countDates()).toEqual(dates);
    const next = [await ask(ada, 'GET', `${orders.path}/entries/${id}`), await open(2)];
    expect(next.map((entry) => entry[customer])).toEqual([[ann.uuid], [ann.uuid]]);

    await change(orders, other.first, { [sent]: true });
    await move({ shouldMoveAll: true });
    const [rule, ...more] = await ask(ada, 'GET', `${filed.path}/recurrence/rules`);
    const there = await ask(ada, 'POST', `${filed.path}/recurrence/rules/${rule.id}/occurrences`, { sequence: 2 });
    expect([there[`${filed.byName.Sent.uuid}_checked`], more]).toEqual([null, []]);
  });

  it('goes on when a filed entry is deleted for good before the next one is there', async () => {
    const fields = [
      { name: 'Day', elementcategory: 4 },
      { name: 'Price', elementcategory: 2 },
    ];
    const [orders, filed] = [await makeList(ada, fields), await makeList(ada, fields)];
    const price = `${orders.byName.Price.uuid}_number`;
    const { first, open } = await startSeries(orders, { [`${orders.byName.Day.uuid}_date`]: day(0), [price]: 50 });
    vi.setSystemTime(Date.now() + 2 * 3_600_000);
    await ask(ada, 'PUT', `${orders.path}/moveToList/${filed.id}`, { listEntryUuids: [first.uuid] });
    await ask(ada, 'POST', `${orders.path}/deprecated-entries/delete/filter`, { listEntryUuids: [], shouldDeleteAll: true });
    expect((await open(2))[price]).toBe(50);
  });
});
