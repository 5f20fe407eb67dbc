/*
 * Checks that copies of lists, workspaces and templates stand on their own: references within the
 * copied part lead to the new records, those to anything else stay as they are. All tests share
 * one service and Ada, and make their own lists, with Eve signed up anew where a second user is
 * needed. They build an original through the interface, copy it, and then look up the new ids by
 * name or title to compare. One test also reads the stored records from the disk, before and
 * after, to show that copying changes nothing that existed.
 */
import { afterAll, beforeAll, expect, it } from 'vitest';
import { signUp, type TestService, type TestUser } from '../../tests/fixtures/service';
import { databaseFile, engine } from '../db/dataFolder';
import { addFile, ask, codeOf, makeList, meet, publish, startWith, uuid } from '../testing';

let service: TestService;
let ada: TestUser;
beforeAll(async () => {
  [service, ada] = await startWith('Ada');
});
afterAll(() => service.close());

it('copies a list without any references to the original', async () => {
  // This list is not copied, so the link to its entry must be the same in the copy.
  const child = await makeList(ada);
  const target = await child.add('Elsewhere');
  const list = await makeList(ada, [
    { name: 'Stage', elementcategory: 6, elementData: { predefinedCategories: [{ name: 'Open' }, { name: 'Done' }] } },
    { name: 'Count', elementcategory: 2 },
    { name: 'Twice', elementcategory: 17, elementData: { formula: 'Count * 2' } },
    { name: 'Parts', elementcategory: 18 },
    { name: 'Needs', elementcategory: 19 },
    { name: 'Link', elementcategory: 16, elementData: { childListUUID: child.uuid } },
  ]);
  const { Stage: stage, Count: count, Parts: parts, Needs: needs, Link: link } = list.byName;
  const done = stage.elementData.predefinedCategories[1].id;
  const inner = await list.add('Inner', { [`${stage.uuid}_categories`]: [done], [`${count.uuid}_number`]: 4 });
  // Outer refers to Inner as a value and, in the tags, as a key of an object; both forms have to
  // be translated.
  const outer = await list.add('Outer', {
    [`${parts.uuid}_references`]: [inner.uuid],
    [`${needs.uuid}_references`]: [inner.uuid],
    [`${needs.uuid}_tags`]: { [inner.uuid]: { type: 'ss', lag: '2 day' } },
    [`${link.uuid}_references`]: [target.uuid],
  });
  const filterTree = { AND: { TERMS: [{ elementId: stage.id, modus: 'contains', filterCategories: [done] }] } };
  await ask(ada, 'POST', `users/me/${list.path}/filters`, { name: 'Finished', isPublic: true, filterTree });
  const [view] = await ask(ada, 'GET', `users/me/${list.path}/views`);
  // Covers three kinds of reference in one view: a field by id, a field by uuid as a key, and an
  // entry by uuid.
  const settings = { orderBy: [{ elementId: count.id }], widths: { [count.uuid]: 90 }, root: outer.uuid };
  await ask(ada, 'PUT', `${list.path}/views/${view.id}`, { settings });
  // The copy may keep the title field, translated, but not the mail link, which belongs to the
  // original.
  await ask(ada, 'PUT', list.path, { settings: { titleElementId: count.id, emails: { hash: 'secret' } } });

  const wanted = { uuid: uuid(), name: 'Copy' };
  const path = `clone/list/${list.id}/workspace/${list.workspaceId}`;
  const copy = await ask(ada, 'POST', path, wanted);
  expect(copy).toMatchObject({ ...wanted, workspaceId: list.workspaceId });
  // The uuid comes from the client and is taken by now, so repeating the request must fail instead
  // of making a second copy.
  expect(await codeOf(ada, 'POST', path, wanted)).toBe('C14');

  const made = `lists/${copy.id}`;
  const fields: any[] = await ask(ada, 'GET', `${made}/elements`);
  const byName = Object.fromEntries(fields.map((field) => [field.name, field]));
  const entries: any[] = await ask(ada, 'POST', `${made}/entries/filter`, { filter: null });
  const [newInner, newOuter] = ['Inner', 'Outer'].map((title) => entries.find(({ displayString }) => displayString === title));
  const newDone = byName.Stage.elementData.predefinedCategories[1].id;
  // The formula gives 4 * 2 = 8 from the copied Count. The parents are the opposite direction of
  // Parts and must name the new Outer.
  expect(newInner).toMatchObject({
    [`${byName.Stage.uuid}_categories`]: [newDone],
    [`${byName.Twice.uuid}_value`]: 8,
    [`${byName.Parts.uuid}_parents`]: [newOuter.uuid],
  });
  expect(newOuter).toMatchObject({
    [`${byName.Needs.uuid}_tags`]: { [newInner.uuid]: { type: 'ss', lag: '2 day' } },
    [`${byName.Link.uuid}_references`]: [target.uuid],
  });

  const views = await ask(ada, 'GET', `users/me/${made}/views`);
  expect(views.map(({ settings }: any) => settings)).toEqual([
    { orderBy: [{ elementId: byName.Count.id }], widths: { [byName.Count.uuid]: 90 }, root: newOuter.uuid },
  ]);
  const [filter] = await ask(ada, 'GET', `users/me/${made}/filters`);
  // Only Inner has the option Done, so a total of 1 shows that the filter names the option of the
  // copy; with the id of the old option it would find nothing.
  expect(await ask(ada, 'POST', `${made}/entries/filter/total`, { filter: filter.filterTree })).toMatchObject({ filteredTotal: 1 });
  // `toEqual` is needed here: a mail link left in the settings has to fail the test.
  expect(copy.settings).toEqual({ titleElementId: byName.Count.id });

  const empty = await ask(ada, 'POST', path, { cloneEntries: false });
  expect(await ask(ada, 'POST', `lists/${empty.id}/entries/filter`, { filter: null })).toEqual([]);
  const eve = await signUp(service, 'Eve');
  expect(await codeOf(eve, 'POST', path, {})).toBe('C2');
});

it('a list in which something is hidden from anybody is copied with its entries for the maker alone', async () => {
  const eve = await signUp(service, 'Eve');
  const userUUID = await meet(ada, eve);
  const list = await makeList(ada, [{ name: 'Salary', elementcategory: 2 }]);
  await ask(ada, 'PUT', `${list.path}/visibility`, { visibility: 1 });
  // Eve enters through the workspace, which is also where the copies are put, so a copy would
  // normally be open to her.
  await ask(ada, 'POST', `workspaces/${list.workspaceId}/accesses`, { userUUID, roleId: 'workspaceUser' });
  // Tells whether Eve can open a fresh copy: no error code for her request means that she can.
  const isOpenToEve = async (cloneEntries?: boolean) => {
    const copy = await ask(ada, 'POST', `clone/list/${list.id}/workspace/${list.workspaceId}`, { cloneEntries });
    return !(await codeOf(eve, 'GET', `lists/${copy.id}`));
  };
  expect(await isOpenToEve()).toBe(true);
  // Salary is now denied to Eve in the original. The restriction belongs to her access to that
  // list, so an open copy would show her the values.
  const elementRestrictions = { mode: 'DENY_LIST', elementIds: [list.byName.Salary.id] };
  await ask(ada, 'POST', `${list.path}/accesses`, { userUUID, roleId: 'readOnlyListUser', elementRestrictions });
  // With entries the copy is closed to Eve; without them there is nothing to disclose, and it
  // stays open.
  expect([await isOpenToEve(), await isOpenToEve(false)]).toEqual([false, true]);
});

/** Returns all stored records by table and id, as they are on the disk. */
function readRecords({ folder }: TestService): Record<string, unknown> {
  // A second, read-only connection, as the service is still running on the same file.
  const database = new (engine().DatabaseSync)(databaseFile(folder), { readOnly: true });
  const tables = database.prepare("SELECT name FROM pragma_table_list WHERE type = 'table'").all();
  // Only tables with a `data` column hold records; the others contribute nothing. The name can be
  // bound in the first query, but has to be quoted into the second, since SQL takes no parameter
  // for a table.
  const recordsOf = ({ name }: any) =>
    database.prepare(`SELECT name FROM pragma_table_info(?) WHERE name = 'data'`).get(name)
      ? database
          .prepare(`SELECT id, data FROM "${name}"`)
          .all()
          .map((row: any) => [`${name} ${row.id}`, JSON.parse(row.data)]) // prettier
      : [];
  // Keys such as `lists 12` are unique across tables, so two snapshots can be compared record by
  // record.
  const records = Object.fromEntries(tables.flatMap(recordsOf));
  database.close();
  return records;
}

it('copies the lists of a workspace together, and leaves all other records as they are', async () => {
  const outside = await makeList(ada);
  const partner = await outside.add('Partner');
  const customers = await makeList(ada, [{ name: 'Text', elementcategory: 1 }]);
  const { workspaceId } = customers;
  // Placed in the workspace of the customers, so that the link between the two lists lies inside
  // the copied part, while the one to `outside` leads out of it.
  const orders = await makeList(
    ada,
    [
      { name: 'Amount', elementcategory: 2 },
      { name: 'Customer', elementcategory: 16, elementData: { childListUUID: customers.uuid } },
      { name: 'Partner', elementcategory: 16, elementData: { childListUUID: outside.uuid } },
      { name: 'Notes', elementcategory: 1 },
      { name: 'Files', elementcategory: 15 },
      { name: 'Day', elementcategory: 4 },
    ],
    { workspaceId },
  );
  const keyOf = (list: { byName: Record<string, any> }, name: string, part: string) => `${list.byName[name].uuid}_${part}`;
  const fieldsOf = async (id: number) =>
    Object.fromEntries((await ask(ada, 'GET', `lists/${id}/elements`)).map((field: any) => [field.name, field]));
  // The link field in the orders has given the customers an opposite field. It is fetched anew,
  // because `customers.byName` was read before it existed.
  const mirror = (await fieldsOf(customers.id)).Things;
  // The sum runs over that opposite field, so the formula cannot be added any earlier.
  const total = { name: 'Total', elementcategory: 17, elementData: { formula: 'Sum({Things:Amount})' } };
  await ask(ada, 'POST', `${customers.path}/elements`, total);

  const [ann, gone] = [await customers.add('Ann'), await customers.add('Gone')];
  // A deleted entry is not copied, which makes the link to it in the text below one that has to
  // stay.
  await ask(ada, 'DELETE', `${customers.path}/entries/${gone.uuid}`);
  const first = await orders.add('First', {
    [keyOf(orders, 'Amount', 'number')]: 5,
    [keyOf(orders, 'Customer', 'references')]: [ann.uuid],
    [keyOf(orders, 'Partner', 'references')]: [partner.uuid],
    [keyOf(orders, 'Day', 'date')]: '2100-01-01',
  });
  const file = await addFile(service, ada, orders, first);
  const rule = { type: 'auto', frequency: 'weekly', interval: 1, dateTimeStart: null, timezone: 'UTC' };
  await ask(ada, 'POST', `${orders.path}/elements/${orders.byName.Day.id}/entries/${first.id}/recurrence/rules`, rule);

  const [form] = await ask(ada, 'GET', `users/me/${customers.path}/views`);
  /** A text that names everything that can be copied. */
  const textWith = (list: any, entry: any, view: any, picture: any) =>
    [
      `<a href="http://pemmo.localhost:4300/i/${list.shortId}/${entry.shortId}/ann?v=${view.shortId}&amp;a=1">Ann</a>`,
      `[Ann](https://fendra.localhost/i/${list.shortId}/${entry.uuid}) ((${entry.uuid})) /c/${list.shortId}/customers`,
      `<a tavrin-inline href="http://localhost:4300/api/v1/lists/${picture.listId}/files/${picture.id}">Plan</a>`,
      `![plan](http://localhost:4300/api/v1/lists/${picture.listId}/files/${picture.shortId}/convert?w=300)`,
    ].join(' ');
  // None of these may change: the first leads to a deleted entry, the second to a list outside the
  // workspace, the third to another host, although the ids in it are those of the copied file.
  const staying = [
    `/i/${customers.shortId}/${gone.shortId}?v=${form.shortId}`,
    `/i/${outside.shortId}/${partner.shortId}`,
    `https://example.com/api/v1/lists/${file.listId}/files/${file.id}`,
  ].join(' ');
  const text = textWith(customers, ann, form, file) + staying;
  // Stored in a second step, since the text names the file, and the file could only be added to an
  // existing entry.
  await ask(ada, 'PUT', `${orders.path}/entries/${first.uuid}`, { [keyOf(orders, 'Notes', 'text')]: text });
  await ask(ada, 'PUT', orders.path, { settings: { createEntriesUsingFormViewUUID: form.uuid } });
  // The dashboard names a list that is copied and one that is not, so just the first id may
  // change.
  const dashboard = { name: 'Overview', type: 26, settings: { sourceFilter: { listIds: [orders.id, outside.id] } } };
  await ask(ada, 'POST', `workspaces/${workspaceId}/views`, dashboard);

  const before = readRecords(service);
  const copy = await ask(ada, 'POST', `clone/workspace/${workspaceId}`, {});
  // `toMatchObject` accepts the records that copying adds, but fails if one of the earlier records
  // is gone or has other values.
  expect(readRecords(service)).toMatchObject(before);

  // The lists come in the order of the originals, on which the names here rely.
  const [newCustomers, newOrders] = copy.lists;
  const [customerFields, orderFields] = [await fieldsOf(newCustomers.id), await fieldsOf(newOrders.id)];
  const entriesOf = (list: any) => ask(ada, 'POST', `lists/${list.id}/entries/filter`, { filter: null });
  const [[newAnn], [newFirst]] = [await entriesOf(newCustomers), await entriesOf(newOrders)];
  const [newForm] = await ask(ada, 'GET', `users/me/lists/${newCustomers.id}/views`);
  const [newFile] = newFirst[`${orderFields.Files.uuid}_filesData`];
  // The expected text comes from the same function with the new objects, followed by the unchanged
  // links. The occurrence must carry the id of the new entry, not that of the original.
  expect(newFirst).toMatchObject({
    [`${orderFields.Customer.uuid}_references`]: [newAnn.uuid],
    [`${orderFields.Partner.uuid}_references`]: [partner.uuid],
    [`${orderFields.Notes.uuid}_text`]: textWith(newCustomers, newAnn, newForm, newFile) + staying,
    occurrence: { sequence: 0, id: newFirst.id },
  });
  // The new Ann is linked to the new order alone, so the sum is its amount, 5.
  expect(newAnn).toMatchObject({
    [`${customerFields[mirror.name].uuid}_references`]: [newFirst.uuid],
    [`${customerFields.Total.uuid}_value`]: 5,
  });
  expect(newFile.listId).toBe(newOrders.id);
  expect(await ask(ada, 'GET', `lists/${newOrders.id}/recurrence/rules`)).toMatchObject([
    { id: newFirst.occurrence.ruleId, elementId: orderFields.Day.id, frequency: 'weekly' },
  ]);
  expect(newOrders.settings).toEqual({ createEntriesUsingFormViewUUID: newForm.uuid });
  const [newDashboard] = await ask(ada, 'GET', `workspaces/${copy.id}/views`);
  // The id of the copied list is replaced in its place, and the other one is kept.
  expect(newDashboard.settings).toEqual({ sourceFilter: { listIds: [newOrders.id, outside.id] } });
});

it('copies nothing that is hidden from whoever copies', async () => {
  const eve = await signUp(service, 'Eve');
  const secret = await makeList(ada);
  const hiddenTarget = await secret.add('Secret');
  const list = await makeList(ada, [
    { name: 'Salary', elementcategory: 2 },
    { name: 'Raised', elementcategory: 17, elementData: { formula: 'Salary * 2' } },
    { name: 'Parts', elementcategory: 18 },
    { name: 'Notes', elementcategory: 1 },
    { name: 'Secrets', elementcategory: 16, elementData: { childListUUID: secret.uuid } },
  ]);
  const { Title: title, Salary: salary, Parts: parts, Notes: notes, Secrets: secrets } = list.byName;
  const hidden = await list.add('Hidden');
  // Shown refers to everything that Eve cannot see: a denied field, an entry that is filtered out,
  // and an entry of a list she has no access to.
  await list.add('Shown', {
    [`${salary.uuid}_number`]: 5,
    [`${parts.uuid}_references`]: [hidden.uuid],
    [`${secrets.uuid}_references`]: [hiddenTarget.uuid],
    [`${notes.uuid}_text`]: `/i/${list.shortId}/${hidden.shortId}`,
  });
  // The filter is negated, so Eve sees the entries whose title does not contain Hidden. Salary is
  // denied to her as well.
  await ask(ada, 'POST', `${list.path}/accesses`, {
    ...{ uuid: uuid(), userUUID: await meet(ada, eve), roleId: 'readOnlyListUser' },
    elementRestrictions: { mode: 'DENY_LIST', elementIds: [salary.id] },
    entryRestrictions: { filter: { AND: { TERMS: [{ elementId: title.id, text: 'Hidden', negated: true }] } } },
  });

  const { id } = await ask(eve, 'POST', 'workspaces', { name: 'Own' });
  const copy = await ask(eve, 'POST', `clone/list/${list.id}/workspace/${id}`, {});
  const fields: any[] = await ask(eve, 'GET', `lists/${copy.id}/elements`);
  // Leaves out the categories 8 to 13, which a new list has from the start, so that the fields
  // made above remain along with the title.
  const own = fields.filter(({ elementcategory }) => elementcategory < 8 || elementcategory > 13);
  // Raised is missing because its formula would give Salary away: 5 * 2 = 10 can be halved again.
  // Secrets is missing as its target list is closed to Eve.
  expect(own.map(({ name }) => name)).toEqual(['Title', 'Parts', 'Notes']);
  const entries = await ask(eve, 'POST', `lists/${copy.id}/entries/filter`, { filter: null });
  // The reference to Hidden is dropped, while the link in the text stays as written, since there
  // is no new entry that it could lead to.
  expect(entries).toMatchObject([
    {
      displayString: 'Shown',
      [`${own[1].uuid}_references`]: [],
      [`${own[2].uuid}_text`]: `/i/${list.shortId}/${hidden.shortId}`,
    },
  ]);

  // visitors do not learn who gets the answers to a form
  const survey = await makeList(ada);
  const settings = { hideBranding: true, confirmationEmail: ['ada@example.com'] };
  await ask(ada, 'POST', `users/me/${survey.path}/views`, { name: 'Questions', type: 23, settings });
  await publish(ada, survey, 'readOnlyListUser', eve);
  const { id: surveyId } = await ask(eve, 'POST', `clone/list/${survey.id}/workspace/${id}`, {});
  const views: any[] = await ask(eve, 'GET', `users/me/lists/${surveyId}/views`);
  // The copied form comes after the view that the list has already, hence the last one.
  expect(views.at(-1)).toMatchObject({ name: 'Questions', settings: { hideBranding: true } });
  // Needs a check of its own, because `toMatchObject` does not complain about additional
  // properties.
  expect(views.at(-1).settings).not.toHaveProperty('confirmationEmail');
});

it('a task edition uses the fields that a template has, and adds only those that are missing', async () => {
  const { templates } = await ask(ada, 'GET', 'templates');
  async function fieldsOf(name: string, appType: string) {
    const headers = { 'tavrin-app-type': appType };
    const { id } = await ask(ada, 'POST', 'workspaces', { name: 'Home' }, headers);
    const { listToClone } = templates.find((template: any) => template.name === name);
    const list = await ask(ada, 'POST', `clone/template/list/${listToClone.id}/workspace/${id}`, {}, headers);
    const elements = await ask(ada, 'GET', `lists/${list.id}/elements`, undefined, headers);
    // Joins the tags of a field or option; those without tags are filtered out in the next line,
    // so the result lists only what the edition recognises.
    const tagsOf = ({ resourceTags }: any) => resourceTags.map(({ tag }: any) => tag).join();
    const named = (all: any[]) => all.filter(tagsOf).map((one) => `${one.name}: ${tagsOf(one)}`);
    const stage = elements.find((element: any) => tagsOf(element) === 'stage');
    return [...named(elements), ...named(stage.elementData.predefinedCategories)];
  }
  expect(await fieldsOf('Project plan', 'corvano')).toEqual([
    ...['Title: title', 'Stage: stage', 'Due: dueDate', 'Responsible: assignments', 'Notes: notes', 'Files: files'],
    ...['Planned: todo', 'In progress: inProgress', 'Finished: done'],
  ]);
  // The labels differ between the two templates while the tags agree: Due and Due date both carry
  // `dueDate`. No option here is tagged `inProgress`, so a state that the template lacks is not
  // invented.
  expect(await fieldsOf('Packing list', 'pemmo')).toEqual([
    ...['Title: title', 'Status: stage', 'Due date: dueDate', 'Assigned to: assignments', 'Notes: notes', 'Files: files'],
    ...['To do: todo', 'Done: done'],
  ]);
});

it('creates lists from templates, for the edition that the user is using', async () => {
  const { templates, categoryDetails } = await ask(ada, 'GET', 'templates');
  const picture = `lists/${categoryDetails[0].listId}/files/${categoryDetails[0].icon[0]}`;
  // Fetched without a user, so the pictures of the template gallery have to be readable by
  // everybody.
  expect((await fetch(`${service.url}/api/v1/${picture}`)).headers.get('content-type')).toBe('image/svg+xml');

  const headers = { 'tavrin-app-type': 'corvano' };
  const { id } = await ask(ada, 'POST', 'workspaces', { name: 'Mine' }, headers);
  const { listToClone } = templates.find((template: any) => template.listToClone);
  const wanted = { uuid: uuid(), name: 'My plan' };
  const path = `clone/template/list/${listToClone.id}/workspace/${id}`;
  const made = await ask(ada, 'POST', path, wanted, headers);
  expect(made).toMatchObject({ ...wanted, workspaceId: id, isPublic: false, resourceTags: [{ appType: 'corvano', isOwner: true }] });
  const titles = async (listId: number) =>
    (await ask(ada, 'POST', `lists/${listId}/entries/filter`, { filter: null })).map((entry: any) => entry.displayString);
  // Ada reads the entries of the template directly, and the copy must have the same titles in the
  // same order.
  expect(await titles(made.id)).toEqual(await titles(listToClone.id));

  const { workspaceToClone } = templates.find((template: any) => template.workspaceToClone);
  const all = `clone/template/source-workspace/${workspaceToClone.id}/target-workspace`;
  const lists = await ask(ada, 'POST', `${all}/${id}`, { cloneEntries: false }, headers);
  // The workspace template has two lists, and without entries both have to come out empty.
  expect(await Promise.all(lists.map((list: any) => titles(list.id)))).toEqual([[], []]);

  const own = await makeList(ada);
  const eve = await signUp(service, 'Eve');
  // Eve fails because of the target: the templates are open to her, but the workspace is Ada's.
  const codes = [
    codeOf(eve, 'POST', path, {}),
    codeOf(eve, 'POST', `${all}/${id}`, {}),
    // copying a list that is no template requires the same rights as any other copy
    codeOf(ada, 'POST', `clone/template/list/${own.id}/workspace/${id}`, {}),
    codeOf(ada, 'POST', `clone/template/source-workspace/${own.workspaceId}/target-workspace/${id}`, {}),
  ];
  expect(await Promise.all(codes)).toEqual(['C2', 'C2', 'A5', 'A5']);
});
