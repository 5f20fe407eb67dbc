/*
 * These tests send requests to a running service as two users, and check that what one request has
 * done can be undone, and that the undo can be undone in turn. A request is given a step key, and
 * a later request names that key to take the step back. In between, Ben or Ada changes something,
 * to show which entries an undo must spare. The outcome is then read back from the lists, the
 * subscriptions, the notifications or the activities. Service and users are shared, so each test
 * makes lists of its own and counts only what belongs to them.
 */
import { afterAll, beforeAll, expect, it, vi } from 'vitest';
import * as x from '../../src/shared/automations/expressions';
import * as automations from '../../src/shared/automations/steps';
import { entryValueKey } from '../../src/shared/utils/entries/entryValue';
import type { TestService, TestUser } from '../../tests/fixtures/service';
import { ask, asStep, makeList, meet, startWith, type TestList, uuid } from '../testing';

let service: TestService;
let ada: TestUser;
let ben: TestUser;

beforeAll(async () => {
  [service, ada, ben] = await startWith('Ada', 'Ben');
});
afterAll(() => service.close());

const fields = [
  { name: 'Below', elementcategory: 18 },
  { name: 'Cost', elementcategory: 2 },
  { name: 'State', elementcategory: 1 },
];
/**
 * Ben becomes an administrator of the list, so that he can change entries that a step of Ada has
 * added. Steps are stored per user, so a change by Ben is never part of hers.
 */
async function makeSharedList() {
  const list = await makeList(ada, fields);
  await ask(ada, 'POST', `${list.path}/accesses`, { userUUID: await meet(ada, ben), roleId: 'listAdmin' });
  return list;
}
/**
 * Sorted, because the tests compare whole arrays and the order of entries in a list does not
 * matter to them. Archived entries are absent. Titles are keys here, so a test must not use the
 * same one twice in a list.
 */
const titles = async (list: TestList) => Object.keys(await list.byTitle()).sort();
/**
 * Knows the two value types that the tests need: Cost is stored as a number, and other names are
 * taken for text fields.
 */
const keyOf = (list: TestList, name: string) => entryValueKey(list.byName[name], name === 'Cost' ? 'number' : 'text');

/** Undoes a step, and returns the uuid by which the undo can be undone, with the number of entries that it has kept. */
async function undo(undone: string, { path }: TestList): Promise<[string, number]> {
  // The undo gets a key of its own, since it is stored as a step too. That is what lets a test
  // pass the returned uuid to this function again for a redo. The request comes from Ada, so the
  // undone step must be hers: the service looks a key up together with the user.
  const step = uuid();
  const { kept } = await ask(ada, 'PUT', `${path}/entries/undo-step`, {}, asStep(step, undone));
  // The service leaves `kept` out if the undo had to spare nothing, which counts as 0.
  return [step, kept?.uuids.length ?? 0];
}

it('keeps a moved entry where it is if anything was done with it that is not undone, but not for what the system has done', async () => {
  const [from, to] = [await makeSharedList(), await makeSharedList()];
  // the system changes each entry that arrives, and comments on it
  const entryIdentifiers = x.buildAutomationTriggerEntryExpression();
  // The rule writes "Arrived" into State and then comments. Both happen after the move, so the
  // contents that the step has stored differ from those that the undo finds, although no user has
  // touched the entries.
  const text = (value: string) => x.buildTemplateExpression([x.buildConstantExpression(value)]);
  const value = x.buildTextfieldElementValueExpression(text('Arrived'));
  const entryPrototype = x.buildEntryPrototypeExpression([{ elementUUID: x.buildConstantExpression(to.byName.State.uuid), value }]);
  await ask(ada, 'POST', `organizations/${(await ask(ada, 'GET', 'users/me')).organizationId}/automations`, {
    name: 'Rule',
    trigger: automations.buildCreatedEntryTrigger({ listId: to.id }),
    actions: [
      automations.buildUpdateEntryAction({ entryIdentifiers, entryPrototype }),
      automations.buildCreatedEntryCommentAction({ entryIdentifiers, message: text('Welcome') }),
    ],
  });

  const place = (entry: any) => `${to.path}/entries/${entry.uuid}`;
  const rename = (entry: any, title: string) => ask(ben, 'PUT', place(entry), { [to.title]: title });
  const below = to.byName.Below.uuid;
  // The keys serve as titles of the entries, by which each moved entry finds its action below. The
  // five actions here are by a user and must keep their entry in the other list. "Overruled"
  // changes the very field that the rule has filled, which must not pass for a change by the
  // system.
  const used: Record<string, (entry: any) => Promise<unknown>> = {
    Changed: (entry) => ask(ben, 'PUT', place(entry), { [keyOf(to, 'Cost')]: 5 }),
    Overruled: (entry) => ask(ben, 'PUT', place(entry), { [keyOf(to, 'State')]: 'Refused' }),
    Commented: (entry) => ask(ben, 'POST', `users/me/${place(entry)}/activities`, { uuid: uuid(), message: 'Ready' }),
    Checked: (entry) =>
      ask(ben, 'PUT', `${place(entry)}/checklists`, {
        checklists: [{ uuid: uuid(), name: 'Steps', items: [{ uuid: uuid(), text: 'One', checked: false }] }],
      }),
    Parent: (entry) => ask(ben, 'POST', `${place(entry)}/elements/${below}/subentries`, { uuid: uuid(), [to.title]: 'New below' }),
  };
  // None of these may hold an entry back. Renaming twice ends with the title that the step has
  // left, and contents are compared, not timestamps. A new position in the list is not a use
  // either.
  const unused: typeof used = {
    Untouched: async () => {},
    'Renamed and back': async (entry) => {
      await rename(entry, 'Other');
      await rename(entry, 'Renamed and back');
    },
    Reordered: (entry) => ask(ben, 'PUT', `${place(entry)}/reorder`, { beforeAnchorUuid: null }),
  };
  const added = [];
  for (const title of Object.keys({ ...used, ...unused })) added.push(await from.add(title));
  const moved = uuid();
  const listEntryUuids = added.map((entry) => entry.uuid);
  const entries = await ask(ada, 'PUT', `${from.path}/moveToList/${to.id}`, { listEntryUuids }, asStep(moved));
  const isCommented = async () => (await to.all()).every((entry) => entry.comment_count === 1);
  // The rule runs on its own after the move has been answered. Its comment shows that it has
  // reached an entry. Without the wait, it could write "Arrived" over the "Refused" of Ben, or
  // comment after the undo.
  await vi.waitFor(async () => expect(await isCommented()).toBe(true), { timeout: 15_000, interval: 100 });
  for (const entry of entries) await { ...used, ...unused }[entry.displayString](entry);

  const [undone, kept] = await undo(moved, from);
  // Five entries are kept and the three unused ones are back. The entry that Ben has added below
  // "Parent" was not part of the move, so it is not counted as kept, but it shows up in the other
  // list.
  expect([kept, await titles(from)]).toEqual([Object.keys(used).length, Object.keys(unused).sort()]);
  expect(await titles(to)).toEqual([...Object.keys(used), 'New below'].sort());
  // The redo concerns just the three entries that had returned. Nobody has changed them since, so
  // none is kept and the first list is empty again.
  expect((await undo(undone, from))[1]).toBe(0);
  expect(await titles(from)).toEqual([]);
});

it('moves a family back and forth as a whole, or not at all, also if the other list has no subentries', async () => {
  // The second list is made without fields. Nothing there links Oven to Kitchen, so the steps
  // themselves have to remember which entries belong to one family.
  const [from, to] = [await makeSharedList(), await makeList(ada)];
  const below = from.byName.Below.uuid;
  const parents = [await from.add('Kitchen'), await from.add('Garden')];
  for (const [index, parent] of parents.entries()) {
    const child = { uuid: uuid(), [from.title]: ['Oven', 'Pond'][index] };
    await ask(ada, 'POST', `${from.path}/entries/${parent.uuid}/elements/${below}/subentries`, child);
  }
  const all = ['Garden', 'Kitchen', 'Oven', 'Pond'];
  const moved = uuid();
  await ask(ada, 'PUT', `${from.path}/moveToList/${to.id}`, { listEntryUuids: [], shouldMoveAll: true }, asStep(moved));
  const [undone] = await undo(moved, from);
  expect([await titles(from), await titles(to)]).toEqual([all, []]);
  const [redone] = await undo(undone, from);
  expect([await titles(from), await titles(to)]).toEqual([[], all]);

  // Looked up again, because the entry in the other list is a copy with its own id. The rename
  // changes one member of the Kitchen family and none of the Garden family.
  const { Oven } = await to.byTitle();
  await ask(ada, 'PUT', `${to.path}/entries/${Oven.uuid}`, { [to.title]: 'New oven' });
  const [partly, kept] = await undo(redone, from);
  // Two are kept although one was changed: Kitchen has to stay with its child. Garden and Pond
  // form another family and return.
  expect([kept, await titles(from), await titles(to)]).toEqual([2, ['Garden', 'Pond'], ['Kitchen', 'New oven']]);
  const { Garden, Pond } = await from.byTitle();
  // The parent must also have its child back in the subentries field, which the list in between
  // could not store.
  expect(Garden[`${below}_references`]).toEqual([Pond.uuid]);
  await ask(ben, 'PUT', `${from.path}/entries/${Pond.uuid}`, { [from.title]: 'Pool' });
  // This undoes an undo that was only partly possible. It covers just Garden and Pond, and as Ben
  // has renamed the child, both stay where they are.
  expect([(await undo(partly, from))[1], await titles(from)]).toEqual([2, ['Garden', 'Pool']]);
});

it('gives archived entries the references back that their removal has taken, also in the other list', async () => {
  const customers = await makeList(ada);
  const elementData = { childListUUID: customers.uuid, multiple: true, hasMirror: true };
  const orders = await makeList(ada, [
    { name: 'Below', elementcategory: 18 },
    { name: 'Customer', elementcategory: 16, elementData },
  ]);
  const key = `${orders.byName.Customer.uuid}_references`;
  const [acme, zenith] = [await customers.add('Acme'), await customers.add('Zenith')];
  const [desk, lamp] = [await orders.add('Desk', { [key]: [acme.uuid, zenith.uuid] }), await orders.add('Lamp', { [key]: [acme.uuid] })];
  const below = `${orders.byName.Below.uuid}_references`;
  await ask(ada, 'PUT', `${orders.path}/entries/${desk.uuid}`, { [below]: [lamp.uuid] });
  // `hasMirror` gives the list of customers a field that refers back to the orders. It is
  // recognized by the list it points to, since the test has not chosen its uuid.
  const mirror = (await ask(ada, 'GET', `${customers.path}/elements`)).find(
    ({ elementData: data }: any) => data?.childListUUID === orders.uuid,
  );
  // Counts the links from both sides, so that a reference restored in one list but not in its
  // mirror is noticed. An archived entry is missing from its list and yields undefined, unlike a
  // live one without references, which yields 0.
  const read = async () => {
    const [there, here] = [await customers.byTitle(), await orders.byTitle()];
    return {
      customers: [here.Desk?.[key].length, here.Lamp?.[key].length],
      orders: [there.Acme, there.Zenith].map((entry) => entry?.[`${mirror.uuid}_references`].length),
      below: here.Desk?.[below],
    };
  };
  const linked = await read();
  expect(linked).toEqual({ customers: [2, 1], orders: [2, 1], below: [lamp.uuid] });

  const removal = { removeEntriesFromReferences: true };
  const one = (list: TestList, entry: any) => (step: string) =>
    ask(ada, 'DELETE', `${list.path}/entries/${entry.uuid}`, removal, asStep(step));
  const many = (list: TestList, entry: any) => (step: string) =>
    ask(ada, 'POST', `${list.path}/entries/delete/filter`, { ...removal, listEntryUuids: [entry.uuid] }, asStep(step));
  // Each case archives one entry through a different request and lists what must be left. Without
  // Lamp, Acme goes from two orders to one, and Desk has nothing below it. Without Acme, Desk goes
  // from two customers to one and Lamp from one to none, while Lamp stays below Desk.
  for (const [list, entry, archive, left] of [
    [orders, lamp, one, { customers: [2, undefined], orders: [1, 1], below: [] }],
    [customers, acme, many, { customers: [1, 0], orders: [undefined, 1], below: [lamp.uuid] }],
  ] as const) {
    const step = uuid();
    await archive(list, entry)(step);
    expect(await read()).toEqual(left);
    const [undone] = await undo(step, list);
    expect(await read()).toEqual(linked);
    // The redo has to take the references away again, not just archive the entry, so the undo must
    // carry over that the first removal did so.
    const [redone] = await undo(undone, list);
    expect(await read()).toEqual(left);
    // Also brings the lists back to the linked state from which the next case starts.
    await undo(redone, list);
    expect(await read()).toEqual(linked);
  }
});

it('leaves an order with the customer that it has got since its former one was archived', async () => {
  const customers = await makeList(ada);
  const elementData = { childListUUID: customers.uuid, multiple: false, hasMirror: true };
  const orders = await makeList(ada, [{ name: 'Customer', elementcategory: 16, elementData }]);
  const key = `${orders.byName.Customer.uuid}_references`;
  const [acme, zenith] = [await customers.add('Acme'), await customers.add('Zenith')];
  const desk = await orders.add('Desk', { [key]: [acme.uuid] });
  await orders.add('Lamp', { [key]: [acme.uuid] });
  const step = uuid();
  await ask(ada, 'DELETE', `${customers.path}/entries/${acme.uuid}`, { removeEntriesFromReferences: true }, asStep(step));
  // Desk can have one customer only, and now has a live one. When Acme returns with its former
  // orders Desk and Lamp, Desk counts as taken and is left out, so just Lamp is linked to it
  // again.
  await ask(ada, 'PUT', `${orders.path}/entries/${desk.uuid}`, { [key]: [zenith.uuid] });
  await undo(step, customers);
  const { Desk, Lamp } = await orders.byTitle();
  expect([Desk[key], Lamp[key]]).toEqual([[zenith.uuid], [acme.uuid]]);
});

it('gives a moved order its hours back, also those that an archived order or another one had before', async () => {
  const [orders, done] = [await makeList(ada), await makeList(ada)];
  const elementData = { childListUUID: orders.uuid, multiple: false, hasMirror: true };
  const hours = await makeList(ada, [{ name: 'Order', elementcategory: 16, elementData }]);
  const key = `${hours.byName.Order.uuid}_references`;
  const mirror = (await ask(ada, 'GET', `${orders.path}/elements`)).find(
    ({ elementData: data }: any) => data?.childListUUID === hours.uuid,
  );
  const [archived, other, desk] = [await orders.add('Archived'), await orders.add('Other'), await orders.add('Desk')];
  const add = (title: string, order: any) => hours.add(title, { [key]: [order.uuid] });
  const worked = [await add('Monday', archived), await add('Tuesday', other), await add('Wednesday', desk)].map((entry) => entry.uuid);
  // Sent without `removeEntriesFromReferences`, so Monday goes on referring to the archived order.
  await ask(ada, 'DELETE', `${orders.path}/entries/${archived.uuid}`);
  // Setting the hours from the side of the order adds Desk to them without removing the former
  // order. Monday and Tuesday then refer to two orders, although their field is meant for one.
  await ask(ada, 'PUT', `${orders.path}/entries/${desk.uuid}`, { [`${mirror.uuid}_references`]: worked });
  const step = uuid();
  await ask(ada, 'PUT', `${orders.path}/moveToList/${done.id}`, { listEntryUuids: [desk.uuid] }, asStep(step));
  await undo(step, orders);
  // Tuesday also refers to a live order, which would normally mean that it is taken. It was shared
  // before the move already, and the step has noted that, so it returns to Desk. Monday's other
  // order is archived and does not count.
  expect((await orders.byTitle()).Desk[`${mirror.uuid}_references`]).toEqual(worked);
  const { Monday, Tuesday } = await hours.byTitle();
  expect([Monday[key], Tuesday[key]]).toEqual([
    [archived.uuid, desk.uuid],
    [other.uuid, desk.uuid],
  ]);
});

it('undoes moves to several lists in one request together', async () => {
  const [from, ...others] = [await makeList(ada), await makeList(ada), await makeList(ada)];
  const actions = [];
  for (const [index, to] of others.entries()) {
    const listEntryUuids = [(await from.add(`For list ${index}`)).uuid];
    const identifiers = { listId: from.id };
    // Both moves leave the same list within one request. The step therefore has to hold two
    // removals, the second one pointing to the earlier one, and an undo has to go through both.
    actions.push({ uuid: uuid(), action: 'MOVE_LIST_ENTRIES_TO_LIST', identifiers, payload: { targetListId: to.id, listEntryUuids } });
  }
  const read = () => Promise.all([from, ...others].map(titles));
  const [moved, back] = [
    [[], ['For list 0'], ['For list 1']],
    [['For list 0', 'For list 1'], [], []],
  ];
  const step = uuid();
  await ask(ada, 'POST', 'actions', { actions }, asStep(step));
  expect(await read()).toEqual(moved);
  const [undone] = await undo(step, from);
  expect(await read()).toEqual(back);
  const [redone] = await undo(undone, from);
  expect(await read()).toEqual(moved);
  await undo(redone, from);
  expect(await read()).toEqual(back);
});

it('archives added entries when their addition is undone, except those that somebody has used since', async () => {
  const list = await makeSharedList();
  const steps = { one: uuid(), many: uuid(), together: uuid(), restored: uuid() };
  const entryOf = (title: string) => ({ uuid: uuid(), [list.title]: title });
  const [one, below, together] = ['One', 'Below', 'Together'].map(entryOf);
  const many = ['Many', 'Used'].map(entryOf);
  // A deletion that names a step archives the entry only if nobody has used it since.
  // `include=entries` asks for the subentries too, which the test needs to see that they were
  // spared.
  const remove = (entry: { uuid: string }, undone: string) =>
    ask(ada, 'DELETE', `${list.path}/entries/${entry.uuid}?include=entries`, {}, asStep(uuid(), undone));
  await ask(ada, 'POST', `${list.path}/entries`, one, asStep(steps.one));
  await ask(ada, 'POST', `${list.path}/entries-bulk`, many, asStep(steps.many));
  // another user may have chosen the same key
  await ask(ben, 'POST', `${list.path}/entries`, entryOf('Of Ben'), asStep(steps.one));
  // An action within a request is a step under its own uuid. The request gets a random key that is
  // never used again, and the undo below names the action.
  const member = { action: 'CREATE_LIST_ENTRY', identifiers: { listId: list.id, uuid: together.uuid }, payload: together };
  await ask(ada, 'POST', 'actions?include=made', { actions: [{ ...member, uuid: steps.together }] }, asStep(uuid()));

  await ask(ben, 'PUT', `${list.path}/entries/${many[1].uuid}`, { [keyOf(list, 'Cost')]: 5 });
  const listEntryUuids = many.map((entry) => entry.uuid);
  // Asks for both entries, but Ben has given one of them a cost. The response has to contain that
  // one too, as not archived, so that a client that has already hidden it shows it again.
  const response = await ask(ada, 'POST', `${list.path}/entries/delete/filter`, { listEntryUuids }, asStep(uuid(), steps.many));
  const isArchived = Object.fromEntries(response.map((entry: any) => [entry.displayString, Boolean(entry.deprecated_at)]));
  expect(isArchived).toMatchObject({ Many: true, Used: false });
  expect((await remove(together, steps.together)).entry.deprecated_at).toBeTruthy();

  await ask(ben, 'POST', `${list.path}/entries/${one.uuid}/elements/${list.byName.Below.uuid}/subentries`, below);
  // Ben has added an entry below this one, so both stay, and both must be in the response with
  // `deprecated_at` null.
  const { entry, entries } = await remove(one, steps.one);
  expect([entry, ...entries].map(({ uuid, deprecated_at }: any) => [uuid, deprecated_at])).toEqual([
    [one.uuid, null],
    [below.uuid, null],
  ]);
  expect(await titles(list)).toEqual(['Below', 'Of Ben', 'One', 'Used']);

  // the page adds the file of a new entry by itself
  const [drawing, part] = [{ uuid: uuid(), [list.title]: 'Drawing' }, uuid()];
  await ask(ada, 'POST', `${list.path}/entries`, drawing, asStep(part));
  // A change by Ada would normally count as use, even though the step is hers. With this header it
  // belongs to the addition, so the entry can still be archived afterwards.
  await ask(ada, 'PUT', `${list.path}/entries/${drawing.uuid}`, { [keyOf(list, 'Cost')]: 5 }, { 'tavrin-part': 'true' });
  expect((await remove(drawing, part)).entry.deprecated_at).toBeTruthy();

  // the undo of a removal, and its redo
  await ask(ada, 'DELETE', `${list.path}/entries/${one.uuid}`);
  await ask(ada, 'PUT', `${list.path}/entries/${one.uuid}/restore`, {}, asStep(steps.restored));
  // Restoring an entry is a step that adds it. The change is made below it, and has to protect the
  // whole family from the undo of that step.
  await ask(ben, 'PUT', `${list.path}/entries/${below.uuid}`, { [list.title]: 'Notes' });
  await remove(one, steps.restored);
  expect(await titles(list)).toEqual(['Notes', 'Of Ben', 'One', 'Used']);
});

it('lets nobody follow an entry because of an undone assignment, and notifies them of nothing more', async () => {
  const list = await makeList(ada, [{ name: 'Owner', elementcategory: 14 }]);
  await ask(ada, 'POST', `${list.path}/accesses`, { userUUID: await meet(ada, ben), roleId: 'listAdmin' });
  const entries = [await list.add('One'), await list.add('Two'), await list.add('Three')];
  const owner = `${list.byName.Owner.uuid}_persons`;
  const followed = async () =>
    (await ask(ben, 'GET', 'users/me/subscriptions')).flatMap((held: any) => (held.listId === list.id ? held.listEntryId : [])).sort();
  const countNotices = async () =>
    (await ask(ben, 'GET', 'users/me/notifications')).notifications.filter(({ listId }: any) => listId === list.id).length;

  const [many, one] = [uuid(), uuid()];
  await ask(ada, 'PUT', `${list.path}/entries/${entries[0].uuid}`, { [owner]: [ben.id] }, asStep(one));
  const body = { listEntryUuids: [], selectAll: true, value: [ben.id] };
  await ask(ada, 'PUT', `${list.path}/elements/${list.byName.Owner.id}/entries/filter/set`, body, asStep(many));
  const all = entries.map(({ id }) => id);
  expect(await followed()).toEqual(all);
  // Taken after both assignments, as the number that must not grow through any undo or redo that
  // follows.
  const noticed = await countNotices();

  const [undone] = await undo(many, list);
  // Ben follows the first entry because of the earlier step, which still stands, so only the other
  // two are given up.
  expect([await followed(), await countNotices()]).toEqual([[all[0]], noticed]);
  const [redone] = await undo(undone, list);
  expect(await followed()).toEqual(all);
  await undo(redone, list);
  // An ordinary change can name the step that it undoes as well. The subscription from that step
  // ends with it, and no notification is sent.
  await ask(ada, 'PUT', `${list.path}/entries/${entries[0].uuid}`, { [owner]: [] }, asStep(uuid(), one));
  expect([await followed(), await countNotices()]).toEqual([[], noticed]);
});

it('undoes and redoes all changes of many entries that one request has made', async () => {
  const list = await makeList(ada, fields);
  const [cost, state] = [keyOf(list, 'Cost'), keyOf(list, 'State')];
  await list.add('Stand', { [cost]: 1, [state]: 'Open' });
  await list.add('Posters', { [cost]: 2, [state]: 'Open' });
  const setAll = (name: string, value: unknown) => ({
    action: 'BULK_ACTION_LIST_ENTRIES',
    identifiers: { listId: list.id },
    payload: { listElementId: list.byName[name].id, bulkAction: 'set', listEntryUuids: [], selectAll: true, value },
  });
  const changed = uuid();
  // Cost is set twice on purpose, so the undo has to go backwards: for Stand from 6 to 5, then
  // from 5 to 1. In the original order, the first change would expect 5, find 6, and keep the
  // entry as changed by others.
  await ask(ada, 'POST', 'actions', { actions: [setAll('Cost', 5), setAll('State', 'Paid'), setAll('Cost', 6)] }, asStep(changed));
  const values = async () => Object.values(await list.byTitle()).flatMap((entry) => [entry[cost], entry[state]]);
  expect(await values()).toEqual([6, 'Paid', 6, 'Paid']);
  const [undone, kept] = await undo(changed, list);
  expect([kept, await values()]).toEqual([0, [1, 'Open', 2, 'Open']]);
  await undo(undone, list);
  expect(await values()).toEqual([6, 'Paid', 6, 'Paid']);
});

it('undoes a task with those that were finished or reopened with it from its history, and logs these only in their own ones', async () => {
  const predefinedCategories = [
    { name: 'Open', resourceTags: [{ tag: 'todo' }] },
    { name: 'Done', resourceTags: [{ tag: 'done' }] },
  ];
  const stage = { name: 'Stage', elementcategory: 6, resourceTags: [{ tag: 'stage' }], elementData: { predefinedCategories } };
  const list = await makeList(ada, [{ name: 'Below', elementcategory: 18 }, stage]);
  await ask(ada, 'POST', `${list.path}/accesses`, { userUUID: await meet(ada, ben), roleId: 'listAdmin' });
  await ask(ada, 'POST', 'users/me/resource-tags', { resourceTags: [{ resourceType: 'LIST', listId: list.id, tag: 'tasks' }] });
  const key = `${list.byName.Stage.uuid}_categories`;
  const [open, done] = list.byName.Stage.elementData.predefinedCategories.map(({ id }: any) => id);
  const house = await list.add('House', { [key]: [open] });
  const addBelow = async (title: string) => {
    const entry = { uuid: uuid(), [list.title]: title, [key]: [open] };
    await ask(ada, 'POST', `${list.path}/entries/${house.uuid}/elements/${list.byName.Below.uuid}/subentries`, entry);
    return entry;
  };
  const [roof, wall] = [await addBelow('Roof'), await addBelow('Wall')];
  const choose = (entry: { uuid: string }, id: number) => ask(ada, 'PUT', `${list.path}/entries/${entry.uuid}`, { [key]: [id] });
  const historyOf = async ({ uuid }: { uuid: string }) =>
    (await ask(ben, 'GET', `${list.path}/entries/${uuid}/activities`)).activities.filter(({ changedData }: any) => changedData?.categories);
  const doneTasks = async () => Object.values(await list.byTitle()).flatMap((entry) => (entry[key][0] === done ? entry.displayString : []));
  const countLines = async () => (await ask(ben, 'GET', `${list.path}/activities`)).total;
  // Ben has no step under such a key. The uuid is that of an activity, from which the service
  // works out the tasks that were changed together, so somebody other than the one who finished
  // them can undo it.
  const undoAsBen = (undone: string) => ask(ben, 'PUT', `${list.path}/entries/undo-step`, {}, asStep(uuid(), undone));

  const lines = await countLines();
  await choose(house, done);
  // Finishing House finishes both tasks below it, but adds one line to the activities of the list.
  // The others are logged in their own histories, under the name of Ada.
  expect([await doneTasks(), await countLines()]).toEqual([['House', 'Roof', 'Wall'], lines + 1]);
  const [finished] = await historyOf(house);
  expect((await historyOf(roof)).map(({ userId }: any) => userId)).toEqual([ada.id]);
  // Reopening Wall reopens House too. The undo then finds Roof to change back, while Wall already
  // has its former value and does not count as kept. Door was added later and is not part of it.
  await choose(wall, open);
  await addBelow('Door');
  expect((await undoAsBen(finished.uuid)).kept).toBeUndefined();
  expect(await doneTasks()).toEqual([]);

  await choose(house, done);
  await addBelow('Lamp');
  await undoAsBen((await historyOf(house))[0].uuid);
  expect(await doneTasks()).toEqual([]);
  // The undo is an activity with its own group of tasks, so undoing it finishes the same four
  // again. Lamp was added after they were finished and stays open.
  await undoAsBen((await historyOf(house))[0].uuid);
  expect(await doneTasks()).toEqual(['House', 'Roof', 'Wall', 'Door']);

  await choose(wall, open);
  expect(await doneTasks()).toEqual(['Roof', 'Door']);
  // Works in the other direction too: the undo starts from the task below, and finishes the parent
  // that was reopened with it.
  await undoAsBen((await historyOf(wall))[0].uuid);
  expect(await doneTasks()).toEqual(['House', 'Roof', 'Wall', 'Door']);
});
