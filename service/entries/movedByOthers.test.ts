import { afterAll, beforeAll, expect, it } from 'vitest';
import type { TestService, TestUser } from '../../tests/fixtures/service';
import { ask, asStep, makeList, meet, publish, startWith, type TestList, uuid } from '../testing';

let service: TestService;
let ada: TestUser;
let ben: TestUser;
let eve: TestUser;
let stranger: TestUser;
beforeAll(async () => {
  [service, ada, ben, eve, stranger] = await startWith('Ada', 'Ben', 'Eve', 'Stranger');
});
afterAll(() => service.close());

const share = async (list: TestList, member: TestUser, more = {}) => {
  const access = { uuid: uuid(), userUUID: await meet(ada, member), roleId: 'listUser', ...more };
  await ask(ada, 'POST', `lists/${list.id}/accesses`, access);
  return access.uuid;
};
const suffixes: Record<string, string> = {
  Agent: 'references',
  Customer: 'references',
  Discount: 'number',
  Owner: 'persons',
  Price: 'number',
  Supplier: 'references',
};
const keyOf = (list: TestList, name: string) => `${list.byName[name].uuid}_${suffixes[name]}`;

it('keeps customers, people and prices that the person who moves or duplicates an order cannot see', async () => {
  const [customers, suppliers] = [await makeList(ada), await makeList(ada)];
  const link = (list: TestList) => ({ elementcategory: 16, elementData: { childListUUID: list.uuid, multiple: false, hasMirror: true } });
  const fields = [
    { name: 'Customer', ...link(customers) },
    { name: 'Agent', ...link(customers) },
    { name: 'Owner', elementcategory: 14 },
    { name: 'Price', elementcategory: 2 },
    { name: 'Discount', elementcategory: 2 },
  ];
  const [orders, done] = [await makeList(ada, fields), await makeList(ada, [...fields, { name: 'Supplier', ...link(suppliers) }])];
  const elementRestrictions = { mode: 'DENY_LIST', elementIds: [orders.byName.Price.id, orders.byName.Agent.id] };
  await share(orders, ben, { elementRestrictions });
  await share(done, ben, { elementRestrictions: { mode: 'DENY_LIST', elementIds: [done.byName.Discount.id] } });
  const access = await share(orders, eve);
  const [ann, bob] = [await customers.add('Ann'), await customers.add('Bob')];
  const read = (list: TestList, { uuid }: any, name: string) =>
    ask(ada, 'GET', `${list.path}/entries/${uuid}`).then((entry) => entry[keyOf(list, name)]);
  const order = await orders.add('Order', {
    [keyOf(orders, 'Customer')]: [ann.uuid],
    [keyOf(orders, 'Agent')]: [bob.uuid],
    [keyOf(orders, 'Owner')]: [eve.id, ben.id],
    [keyOf(orders, 'Price')]: 40,
    [keyOf(orders, 'Discount')]: 5,
  });
  await ask(ada, 'DELETE', `lists/${orders.id}/accesses/${access}`);
  const listEntryUuids = [order.uuid];

  const [copy] = await ask(ben, 'POST', `${orders.path}/entries/copy/filter`, { listEntryUuids });
  expect(await Promise.all(['Customer', 'Owner', 'Price'].map((name) => read(orders, copy, name)))).toEqual([[ann.uuid], [ben.id], 40]);

  const { sourceListElements } = await ask(ben, 'GET', `${orders.path}/elementMappingSuggestions/${done.id}`);
  expect(sourceListElements.map(({ name }: any) => name)).not.toContain('Discount');
  const step = uuid();
  const [moved] = await ask(ben, 'PUT', `${orders.path}/moveToList/${done.id}`, { listEntryUuids }, asStep(step));
  expect([await read(done, moved, 'Customer'), await read(done, moved, 'Owner')]).toEqual([[ann.uuid], [eve.id, ben.id]]);
  // he sees the discount in the first list only, and others in both
  expect([await read(done, moved, 'Discount'), moved[keyOf(done, 'Discount')]]).toEqual([5, undefined]);
  // what is hidden from him stays in the archive
  expect([await read(done, moved, 'Agent'), await read(orders, order, 'Agent')]).toEqual([[], [bob.uuid]]);
  const { Ann } = await customers.byTitle();
  const linked = Object.entries(Ann).flatMap(([key, value]) => (key.endsWith('_references') ? value : []));
  expect(linked.sort()).toEqual([copy.uuid, moved.uuid].sort());
  await ask(ben, 'PUT', `${orders.path}/entries/undo-step`, {}, asStep(uuid(), step));
  expect([await read(orders, order, 'Customer'), await read(orders, order, 'Owner')]).toEqual([[ann.uuid], [eve.id, ben.id]]);

  // a field for entries of another list takes none of them
  const suggestionsMap = { [orders.byName.Customer.uuid]: done.byName.Supplier.uuid };
  const [wrong] = await ask(ben, 'PUT', `${orders.path}/moveToList/${done.id}`, { listEntryUuids: [copy.uuid], suggestionsMap });
  expect(await read(done, wrong, 'Supplier')).toEqual([]);

  // nor does a hidden field take what somebody enters in a list of his own
  const own = await makeList(ben, [{ name: 'Discount', elementcategory: 2 }]);
  const entered = await own.add('Order', { [keyOf(own, 'Discount')]: 99 });
  const move = { listEntryUuids: [entered.uuid] };
  const [sent] = await ask(ben, 'PUT', `${own.path}/moveToList/${done.id}`, move);
  expect(await read(done, sent, 'Discount')).toBeNull();
});

it('gives nobody the people of a list that they see only because it is published', async () => {
  const list = await makeList(ada, [{ name: 'Owner', elementcategory: 14 }]);
  await share(list, ben);
  await list.add('Order', { [keyOf(list, 'Owner')]: [ben.id] });
  await publish(ada, list, 'readOnlyListUser', stranger);
  const { id } = await ask(stranger, 'POST', 'workspaces', { name: 'Home' });
  const copy = await ask(stranger, 'POST', `clone/list/${list.id}/workspace/${id}`, {});
  const [owner] = (await ask(stranger, 'GET', `lists/${copy.id}/elements`)).filter(({ name }: any) => name === 'Owner');
  const [entry] = await ask(stranger, 'POST', `lists/${copy.id}/entries/filter`, { filter: null });
  expect([entry.displayString, entry[`${owner.uuid}_persons`]]).toEqual(['Order', []]);
});

it('keeps finished tasks finished, and all labels, when a member moves them to a list with other labels', async () => {
  const headers = { 'tavrin-app-type': 'corvano' };
  const choice = (name: string, options: [name: string, tag?: string][], tags: string[] = []) => ({
    name,
    elementcategory: 6,
    resourceTags: tags.map((tag) => ({ tag })),
    elementData: { predefinedCategories: options.map(([option, tag]) => ({ name: option, resourceTags: tag ? [{ tag }] : [] })) },
  });
  const stages: [string, string?][] = [['Planned', 'todo'], ['Doing'], ['Finished', 'done'], ['Done']];
  const from = await makeList(ada, [choice('Stage', stages, ['stage']), choice('Tags', [['red'], ['blue']])], { headers });
  const stagesThere: [string, string?][] = [
    ['Done', 'done'],
    ['To do', 'todo'],
  ];
  const to = await makeList(ada, [choice('Stage', stagesThere, ['stage']), choice('Tags', [['red'], ['green']])], { headers });
  for (const list of [from, to]) await share(list, ben);
  const optionsOf = ({ byName }: TestList, name: string): any[] => byName[name].elementData.predefinedCategories;
  const tags = optionsOf(to, 'Tags').map((option) => (option.name === 'red' ? { ...option, deprecated_at: new Date() } : option));
  const { elementData } = to.byName.Tags;
  await ask(ada, 'PUT', `${to.path}/elements/${to.byName.Tags.id}`, { elementData: { ...elementData, predefinedCategories: tags } });

  const entries = [];
  for (const { id, name } of optionsOf(from, 'Stage')) {
    const values = { [`${from.byName.Stage.uuid}_categories`]: [id] };
    entries.push(
      await from.add(name, { ...values, [`${from.byName.Tags.uuid}_categories`]: optionsOf(from, 'Tags').map((tag) => tag.id) }),
    );
  }
  const listEntryUuids = entries.map((entry) => entry.uuid);
  await ask(ben, 'PUT', `${from.path}/moveToList/${to.id}`, { listEntryUuids }, headers);
  const fields: any[] = await ask(ada, 'GET', `${to.path}/elements`);
  const moved = await to.byTitle();
  const labelsOf = (title: string, name: string) => {
    const field = fields.find((candidate) => candidate.name === name);
    const live = field.elementData.predefinedCategories.filter(({ deprecated_at }: any) => !deprecated_at);
    return moved[title][`${field.uuid}_categories`].map((id: number) => live.find((option: any) => option.id === id)?.name);
  };
  expect(Object.fromEntries(Object.keys(moved).map((title) => [title, labelsOf(title, 'Stage')]))).toEqual({
    Planned: ['To do'],
    Doing: ['Doing'],
    Finished: ['Done'],
    Done: ['To do'],
  });
  expect(labelsOf('Doing', 'Tags')).toEqual(['red', 'blue']);
});

it('hides the title of a moved entry from those who could not see it before its content was deleted for good', async () => {
  const customers = await makeList(ada, [{ name: 'Notes', elementcategory: 1 }]);
  const [orders, former] = [
    await makeList(ada, [{ name: 'Customer', elementcategory: 16, elementData: { childListUUID: customers.uuid } }]),
    await makeList(ada),
  ];
  const filter = { AND: { TERMS: [{ elementId: customers.byName.Notes.id, modus: 'contains', text: 'Secret', negated: true }] } };
  await share(customers, ben, { entryRestrictions: { filter } });
  await share(orders, ben);
  const ann = await customers.add('Ann', { [`${customers.byName.Notes.uuid}_text`]: 'Secret' });
  const order = await orders.add('Order', { [keyOf(orders, 'Customer')]: [ann.uuid] });
  const findShown = (user: TestUser) =>
    ask(user, 'GET', `${orders.path}/entries/${order.uuid}`).then((entry) => entry[`${keyOf(orders, 'Customer')}_sort`][0].displayString);
  expect([await findShown(ada), await findShown(ben)]).toEqual(['Ann', undefined]);
  await ask(ada, 'PUT', `${customers.path}/moveToList/${former.id}`, { listEntryUuids: [ann.uuid] });
  await ask(ada, 'DELETE', `${customers.path}/deprecated-entries/${ann.uuid}`);
  expect([await findShown(ada), await findShown(ben)]).toEqual(['Ann', undefined]);
});
