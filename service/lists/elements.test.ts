/*
 * Exercises fields end to end through the service's HTTP interface: formulas, archiving, type
 * conversion, the title field and board order. The suite shares one service and one user, both set
 * before the first test, while each test builds its own lists, so entries and fields do not mix
 * between tests. A typical test creates fields, adds entries whose values are keyed by field uuid
 * plus a type suffix, sends a change and reads the entries back by title. Expected totals
 * therefore check what the service has stored and recomputed, not what a single function returns.
 * Settings of the shared user outlive a test and have to be put back.
 */
import { afterAll, beforeAll, expect, it } from 'vitest';
import { signUp, type TestService, type TestUser } from '../../tests/fixtures/service';
import { entryWritten } from '../events';
import { ask, codeOf, makeList, meet, startWith, type TestList } from '../testing';

let service: TestService;
let ada: TestUser;
// The service has to be running and the user signed in before any test body runs, since the tests
// read both variables without checking them.
beforeAll(async () => {
  [service, ada] = await startWith('Ada');
});
afterAll(() => service.close());

/**
 * Options are sent by name only. The service gives them their ids, which the board test then reads
 * from the created field.
 */
const options = (...names: string[]) => ({ predefinedCategories: names.map((name) => ({ name })) });

// Follows one formula through its three kinds of operands: a field of the same entry, a field of a
// referenced list, and the formula itself summed over subentries. That last one is the only
// self-reference that is accepted.
it('computes formulas over fields, trees and other lists, and updates them when these change', async () => {
  const tasks = await makeList(ada, [{ name: 'Hours', elementcategory: 2 }]);
  const list = await makeList(ada, [
    // refers to fields that are created after it
    { name: 'Total', elementcategory: 17, elementData: { formula: '{Own hours} + sum({Tasks:Hours}) + sum({Parts:Total})' } },
    { name: 'Own hours', elementcategory: 2 },
    { name: 'Parts', elementcategory: 18 },
    { name: 'Tasks', elementcategory: 16, elementData: { childListUUID: tasks.uuid } },
  ]);
  // Values of an entry are stored under the field's uuid and a suffix that depends on the field's
  // type, so renaming a field does not affect them.
  const key = (name: string, suffix: string) => `${list.byName[name].uuid}_${suffix}`;
  // Results are keyed by title, so the entries of one test need distinct titles or one would hide
  // the other.
  const totals = async () =>
    Object.fromEntries(Object.entries(await list.byTitle()).map(([title, entry]) => [title, entry[key('Total', 'value')]]));

  const task = await tasks.add('Dig', { [`${tasks.byName.Hours.uuid}_number`]: 5 });
  const part = await list.add('Part', { [key('Own hours', 'number')]: 2, [key('Tasks', 'references')]: [task.uuid] });
  const whole = await list.add('Whole', { [key('Own hours', 'number')]: 1 });
  // The part is put below the whole in a separate change, so the total of the whole has to follow
  // a new link and not only new numbers. Part is 2 + 5 + 0 = 7, and Whole is 1 + 0 + 7 = 8.
  await ask(ada, 'PUT', `${list.path}/entries/${whole.uuid}`, { [key('Parts', 'references')]: [part.uuid] });
  expect(await totals()).toEqual({ Part: 7, Whole: 8 });

  // The change is made in the other list, two steps away from Whole: the task raises Part to 2 + 6
  // = 8, which raises Whole to 1 + 8 = 9.
  await ask(ada, 'PUT', `${tasks.path}/entries/${task.uuid}`, { [`${tasks.byName.Hours.uuid}_number`]: 6 });
  expect(await totals()).toEqual({ Part: 8, Whole: 9 });
  // A deleted task no longer counts in the sum, although Part was not edited: 2 + 0 = 2, and 1 + 2
  // = 3 above it.
  await ask(ada, 'DELETE', `${tasks.path}/entries/${task.uuid}`, {});
  expect(await totals()).toEqual({ Part: 2, Whole: 3 });

  const change = (formula: string) => codeOf(ada, 'PUT', `${list.path}/elements/${list.byName.Total.uuid}`, { elementData: { formula } });
  // Reading its own value directly makes the formula cyclic, unlike the sum over Parts above,
  // which ends at entries without subentries.
  expect(await change('Total + 1')).toBe('FORM1');
  expect(await change('Missing')).toBe('FORM3');
  expect(await change('sum({Nothing:Hours})')).toBe('FORM4');
  expect(await change('sum({Tasks:Nothing})')).toBe('FORM5');
  // An accepted change yields no error code. The new formula drops tasks and parts, so only the
  // own hours count: 2 * 10 and 1 * 10.
  expect(await change('{Own hours} * 10')).toBeUndefined();
  expect(await totals()).toEqual({ Part: 20, Whole: 10 });
  const blocks = await ask(ada, 'GET', `${list.path}/formulaBuildingBlocks`);
  // The answer also holds functions, the list's own fields and the Parts reference, hence the
  // check for one contained item. The title of a task is not offered, since only numbers and
  // formulas can be computed with.
  expect(blocks).toContainEqual({
    name: 'Tasks',
    type: 'Reference',
    elementcategory: 16,
    formulaElements: [{ name: 'Hours', type: 'Number' }],
  });
});

// Guards the order of recomputation. One price feeds three orders, which all feed one customer, so
// a naive update would write the customer three times and with intermediate sums.
it('computes a total once, after everything that it sums up', async () => {
  const products = await makeList(ada, [{ name: 'Price', elementcategory: 2 }]);
  const customers = await makeList(ada);
  // The mirror gives the other list a field that points back. The customers' total sums through
  // such a field, and the last step below fills in the one on the products' side.
  const link = ({ uuid }: TestList) => ({ elementcategory: 16, elementData: { childListUUID: uuid, multiple: false, hasMirror: true } });
  const orders = await makeList(ada, [
    { name: 'Amount', elementcategory: 2 },
    { name: 'Product', ...link(products) },
    { name: 'Customer', ...link(customers) },
    { name: 'Sum', elementcategory: 17, elementData: { formula: 'Amount * sum({Product:Price})' } },
  ]);
  const total = { name: 'Total', elementcategory: 17, elementData: { formula: 'sum({Things:Sum})' } };
  // This field can only be added once the orders exist, because names in a formula are resolved
  // when it is stored, and both Things and Sum come into being with that list.
  const [{ uuid: totalUuid }] = await ask(ada, 'POST', `${customers.path}/elements`, [total]);
  const ann = await customers.add('Ann');
  const price = `${products.byName.Price.uuid}_number`;
  const pen = await products.add('Pen', { [price]: 2 });
  const { Amount, Product, Customer } = orders.byName;
  const values = { [`${Amount.uuid}_number`]: 3, [`${Product.uuid}_references`]: [pen.uuid], [`${Customer.uuid}_references`]: [ann.uuid] };
  for (const title of ['One', 'Two', 'Three']) await orders.add(title, values);

  let writes = 0;
  // Only writes to Ann count. The orders and products are written as well, and their number is not
  // what is tested.
  entryWritten.listen(({ uuid }) => {
    if (uuid === ann.uuid) writes++;
  });
  // The caller has already started the change when this runs. The counter is reset before the
  // first await, so writes from the setup or an earlier step are not included.
  const after = async (change: Promise<unknown>) => {
    writes = 0;
    await change;
    return [writes, (await customers.byTitle()).Ann[`${totalUuid}_value`]];
  };
  // Each order is now 3 * 5 = 15, and three of them make 45, reached in a single write.
  expect(await after(ask(ada, 'PUT', `${products.path}/entries/${pen.uuid}`, { [price]: 5 }))).toEqual([1, 45]);
  const field = `${orders.path}/elements/${Amount.id}`;
  // Without Amount the Sum of each order fails, so the customer's total becomes empty instead of
  // keeping 45. That too takes one write, and so does the way back.
  expect(await after(ask(ada, 'DELETE', field))).toEqual([1, null]);
  expect(await after(ask(ada, 'PUT', `${field}/restore`))).toEqual([1, 45]);
  // The test gave the products no reference field, so the one found here is the mirror of Product.
  const others = (await ask(ada, 'GET', `${products.path}/elements`)).find(({ elementcategory }: any) => elementcategory === 16);
  const linked = (await orders.all()).map((entry) => entry.uuid);
  // Linking from the mirrored side gives each order a second product. The prices add up to 5 + 1 =
  // 6, an order to 3 * 6 = 18, and the three orders to 54.
  expect(await after(products.add('Pencil', { [price]: 1, [`${others.uuid}_references`]: linked }))).toEqual([1, 54]);
});

it('sums up a part and its own part when both go below another entry', async () => {
  const list = await makeList(ada, [
    { name: 'Hours', elementcategory: 2 },
    { name: 'Parts', elementcategory: 18 },
    { name: 'Total', elementcategory: 17, elementData: { formula: 'Hours + sum({Parts:Total})' } },
  ]);
  const [hours, parts] = [`${list.byName.Hours.uuid}_number`, `${list.byName.Parts.uuid}_references`];
  const add = (title: string, value: number, ...below: any[]) =>
    list.add(title, { [hours]: value, [parts]: below.map(({ uuid }) => uuid) });
  const lock = await add('Lock', 1);
  const door = await add('Door', 10, lock);
  const wall = await add('Wall', 100);
  await add('House', 1000, door, wall);
  // An entry has one place in the tree, so this moves Door away from House and Lock away from Door
  // in one change. Door has to drop to 10 before Wall adds it up: 100 + 10 + 1 = 111. With the old
  // total of Door, 11, Wall would wrongly reach 112.
  await ask(ada, 'PUT', `${list.path}/entries/${wall.uuid}`, { [parts]: [door.uuid, lock.uuid] });
  const totals = Object.entries(await list.byTitle()).map(([title, entry]) => [title, entry[`${list.byName.Total.uuid}_value`]]);
  expect(Object.fromEntries(totals)).toEqual({ Lock: 1, Door: 10, Wall: 111, House: 1111 });
});

it('shows no total of a formula that fails, until the formula has a result again', async () => {
  const list = await makeList(ada, [
    { name: 'Pieces', elementcategory: 2 },
    { name: 'Parts', elementcategory: 18 },
    { name: 'Share', elementcategory: 17, elementData: { formula: '12 / Pieces' } },
    { name: 'Double', elementcategory: 17, elementData: { formula: 'Share * 2' } },
    { name: 'Total', elementcategory: 17, elementData: { formula: 'sum({Parts:Share})' } },
  ]);
  const key = (name: string, suffix: string) => `${list.byName[name].uuid}_${suffix}`;
  const parts = [await list.add('A', { [key('Pieces', 'number')]: 3 }), await list.add('B', { [key('Pieces', 'number')]: 4 })];
  await list.add('Whole', { [key('Pieces', 'number')]: 1, [key('Parts', 'references')]: parts.map(({ uuid }) => uuid) });
  // The error message takes precedence over the value, so a failing formula cannot pass for one
  // with an old result.
  const shown = async (title: string, name: string) => {
    const entry = (await list.byTitle())[title];
    return entry[key(name, 'valueErrorMessage')] ?? entry[key(name, 'value')];
  };
  const change = (pieces: number) => ask(ada, 'PUT', `${list.path}/entries/${parts[1].uuid}`, { [key('Pieces', 'number')]: pieces });

  // The shares of the parts are 12 / 3 = 4 and 12 / 4 = 3. Whole's own share of 12 is not part of
  // its total.
  expect(await shown('Whole', 'Total')).toBe(7);
  await change(0);
  const message = 'You are attempting to perform a division by zero.';
  // The failure spreads with its original message, both to a formula in the same entry and to the
  // sum in the entry above.
  expect([await shown('B', 'Double'), await shown('Whole', 'Total')]).toEqual([message, message]);
  // B now has a share of 12 / 6 = 2, so its double is 4 and the total is 4 + 2 = 6. Nothing of the
  // error may remain.
  await change(6);
  expect([await shown('B', 'Double'), await shown('Whole', 'Total')]).toEqual([4, 6]);
});

it('names the archived field in a formula that uses it, until the field is restored', async () => {
  const tasks = await makeList(ada, [{ name: 'Hours', elementcategory: 2 }]);
  const list = await makeList(ada, [
    { name: 'Own hours', elementcategory: 2 },
    { name: 'Tasks', elementcategory: 16, elementData: { childListUUID: tasks.uuid } },
    { name: 'Total', elementcategory: 17, elementData: { formula: '{Own hours} + sum({Tasks:Hours})' } },
    { name: 'Double', elementcategory: 17, elementData: { formula: 'Total * 2' } },
  ]);
  const task = await tasks.add('Dig', { [`${tasks.byName.Hours.uuid}_number`]: 5 });
  await list.add('Garden', { [`${list.byName['Own hours'].uuid}_number`]: 2, [`${list.byName.Tasks.uuid}_references`]: [task.uuid] });
  // This entry has neither hours nor tasks. It shows that the error comes from the formula and not
  // from missing values, which count as 0 once the fields are back.
  await list.add('Empty');
  const shown = async (title: string) => {
    const entry = (await list.byTitle())[title];
    const formulas = [list.byName.Total, list.byName.Double];
    return formulas.map(({ uuid }) => entry[`${uuid}_valueErrorMessage`] ?? entry[`${uuid}_value`]);
  };

  // Each round restores its field before the next one archives another, so a message can only stem
  // from the field in question. The last field lies in the other list, and its message therefore
  // names the reference as well.
  for (const [path, field, message] of [
    [list.path, list.byName['Own hours'], 'Field Own hours does not exist in this collection.'],
    [list.path, list.byName.Tasks, 'There is no reference field Tasks.'],
    [tasks.path, tasks.byName.Hours, 'Field Hours does not exist in entries referenced by Tasks.'],
  ] as const) {
    await ask(ada, 'DELETE', `${path}/elements/${field.uuid}`);
    expect([await shown('Garden'), await shown('Empty')]).toEqual(Array(2).fill([message, message]));
    await ask(ada, 'PUT', `${path}/elements/${field.uuid}/restore`);
    expect([await shown('Garden'), await shown('Empty')]).toEqual([
      [7, 14],
      [0, 0],
    ]);
  }
});

it('removes, restores and deletes a field with its values', async () => {
  const list = await makeList(ada, [{ name: 'Link', elementcategory: 3 }]);
  const { uuid } = list.byName.Link;
  const entry = await list.add('One', { [`${uuid}_link`]: 'https://example.com' });
  const read = async () => (await ask(ada, 'GET', `${list.path}/entries/${entry.id}`))[`${uuid}_link`];
  // Deleting for good is a second step that works only on an archived field. While the field is in
  // use, the request is refused.
  expect(await codeOf(ada, 'DELETE', `${list.path}/deprecated-elements/${uuid}`)).toBe('E3');
  await ask(ada, 'DELETE', `${list.path}/elements/${uuid}`);
  expect(await read()).toBeUndefined();
  // Has to be read while the field is archived, so that the comparison below measures the
  // restoring alone.
  const before = (await ask(ada, 'GET', `${list.path}/updated-at`)).listEntries;
  await ask(ada, 'PUT', `${list.path}/elements/${uuid}/restore`);
  expect(await read()).toBe('https://example.com');
  // clients still have the entry without this value
  expect((await ask(ada, 'GET', `${list.path}/updated-at`)).listEntries > before).toBe(true);
  await ask(ada, 'DELETE', `${list.path}/elements/${uuid}`);
  await ask(ada, 'DELETE', `${list.path}/deprecated-elements/${uuid}`);
  expect((await ask(ada, 'GET', `${list.path}/elements`)).map(({ name }: any) => name)).not.toContain('Link');
  // The title field cannot be archived, a system field such as Created at cannot be edited, and a
  // description of 65,536 characters is already too long.
  expect(await codeOf(ada, 'DELETE', `${list.path}/elements/${list.byName.Title.uuid}`)).toBe('E3');
  expect(await codeOf(ada, 'PUT', `${list.path}/elements/${list.byName['Created at'].uuid}`, { elementData: {} })).toBe('C17');
  expect(await codeOf(ada, 'PUT', `${list.path}/elements/${list.byName.Title.uuid}`, { description: 'x'.repeat(65_536) })).toBe('C15');
});

it('makes another text field the title of all entries', async () => {
  const list = await makeList(ada, [
    { name: 'Name', elementcategory: 1 },
    { name: 'Size', elementcategory: 2 },
  ]);
  await list.add('Old', { [`${list.byName.Name.uuid}_text`]: 'New' });
  const response = await ask(ada, 'PUT', `${list.path}/elements/${list.byName.Name.uuid}/setAsPrimary`);
  expect(response.slice(0, 2)).toMatchObject([
    { name: 'Name', isPrimary: true, sortOrder: 0 },
    { name: 'Title', isPrimary: false, sortOrder: 1 },
  ]);
  // The entry was added with the title Old. It is now found under the text of its Name field,
  // without having been edited itself.
  expect(Object.keys(await list.byTitle())).toEqual(['New']);
  expect(await codeOf(ada, 'PUT', `${list.path}/elements/${list.byName.Size.uuid}/setAsPrimary`)).toBe('E3');
});

it('converts a field to another type, and rejects types that do not match', async () => {
  const list = await makeList(ada, [{ name: 'Note', elementcategory: 1 }]);
  const { uuid } = list.byName.Note;
  await list.add('A', { [`${uuid}_text`]: '3/4/2024' });
  await list.add('B', { [`${uuid}_text`]: 'later' });
  await list.add('C', { [`${uuid}_text`]: '2024-12-31' });
  // Uses the plain request, since some of these conversions are meant to fail and the error code
  // is read from the body.
  const convert = (elementcategory: number, migrationParameters = {}) =>
    ada.request('PUT', `/api/v1/${list.path}/elements/${uuid}/migrate`, {
      newElementPrototype: { name: 'New', elementcategory },
      migrationParameters,
    });
  // Day first turns 3/4/2024 into 3 April. The ISO date is understood despite that setting, and a
  // text that is no date leaves the new field empty.
  const date = (await convert(4, { dateFormat: 'day', timeFormat: 'no_time' })).body.createdElement;
  const stage = (await convert(6)).body.createdElement;
  const { A, B, C } = await list.byTitle();
  expect([A, B, C].map((entry) => entry[`${date.uuid}_date`])).toEqual(['2024-04-03', null, '2024-12-31']);
  expect([A, B].map((entry) => entry[`${stage.uuid}_categories_sort`][0].name)).toEqual(['3/4/2024', 'later']);
  expect((await convert(2)).body.error.code).toBe('C8');
  expect((await convert(16)).body.error.code).toBe('C7');
});

it('converts only the values that fit, and counts the others in advance', async () => {
  const list = await makeList(ada, [{ name: 'Note', elementcategory: 1 }]);
  const { uuid } = list.byName.Note;
  // Asks for the misfits first and converts afterwards, so each case checks the forecast against
  // the outcome. The entries are deleted at the end, which keeps their misfits out of the count of
  // the next case. Texts serve as titles too and must differ within a call.
  async function convert(texts: string[], elementcategory: number, suffix: string, migrationParameters = {}) {
    const entries = await Promise.all(texts.map((text) => list.add(text, { [`${uuid}_text`]: text })));
    const conversion = { newElementPrototype: { name: 'New', elementcategory }, migrationParameters };
    const path = `${list.path}/elements/${uuid}/migrate`;
    const { count, examples, hasFittingValues } = await ask(ada, 'POST', `${path}/misfits`, conversion);
    expect(hasFittingValues).toBe(true);
    const { createdElement } = await ask(ada, 'PUT', path, conversion);
    const all = await list.byTitle();
    // A value that did not fit may be missing from the entry, so it is turned into null to be
    // comparable.
    const values = texts.map((text) => all[text][`${createdElement.uuid}_${suffix}`] ?? null);
    for (const { id } of entries) await ask(ada, 'DELETE', `${list.path}/entries/${id}`);
    return [count, examples, values];
  }
  expect(await convert(['Nein', 'unchecked', 'はい', 'x', 'later'], 5, 'checked')).toEqual([
    1,
    ['later'],
    [false, false, true, true, null],
  ]);
  // The dot separates thousands here, as 1.234,50 shows, so 1.234 becomes 1234 and not a fraction.
  // Suffixes and times are not guessed at.
  expect(await convert(['1.234', '1.234,50', '10k', '10:30'], 2, 'number')).toEqual([2, ['10k', '10:30'], [1234, 1234.5, null, null]]);
  const { id } = await ask(ada, 'GET', 'users/me');
  // Names are split at commas and matched one by one. The second entry keeps Ada and still counts
  // as a misfit, with only the unknown name given as an example.
  expect(await convert(['Ada', 'Ada, Gone'], 14, 'persons')).toEqual([1, ['Gone'], [[id], [id]]]);
  expect(await convert(['Ada, Gone'], 14, 'persons')).toEqual([1, ['Gone'], [[id]]]);
  // the names in the archived entries still fit
  expect(await convert(['Gone'], 14, 'persons')).toEqual([1, ['Gone'], [[]]]);
  // A second person of the same name joins the list, which makes the name ambiguous: it now
  // matches nobody, while the email address still does.
  const namesake = await signUp(service, 'Ada');
  await ask(ada, 'POST', `${list.path}/accesses`, { userUUID: await meet(ada, namesake), roleId: 'listUser' });
  const { email } = await ask(namesake, 'GET', 'users/me');
  expect(await convert(['Ada', email], 14, 'persons')).toEqual([1, ['Ada'], [[], [namesake.id]]]);
  const labels = [[{ name: 'Travel' }, { name: 'Print' }], [{ name: 'Print' }]];
  expect(await convert(['Travel, Print', 'Print'], 6, 'categories_sort')).toMatchObject([0, [], labels]);
  const dates = ['04.03.2026', '04.03.2026 14:30'];
  // Without a time format, a text with a time does not fit and is left out instead of losing its
  // time. With the format both texts fit, and hasTime tells them apart.
  expect(await convert(dates, 4, 'date', { dateFormat: 'day' })).toEqual([1, [dates[1]], ['2026-03-04', null]]);
  expect(await convert(dates, 4, 'hasTime', { dateFormat: 'day', timeFormat: 'HH:mm' })).toEqual([0, [], [false, true]]);
});

it('converts a checkbox to the words of the user, which can be converted back', async () => {
  const list = await makeList(ada, [{ name: 'Urgent', elementcategory: 5 }]);
  const { uuid } = list.byName.Urgent;
  for (const checked of [true, false]) await list.add(String(checked), { [`${uuid}_checked`]: checked });
  const convert = async (from: string, elementcategory: number, suffix: string) => {
    const path = `${list.path}/elements/${from}/migrate`;
    const { createdElement } = await ask(ada, 'PUT', path, { newElementPrototype: { name: 'New', elementcategory } });
    const entries = await list.byTitle();
    return { uuid: createdElement.uuid, values: ['true', 'false'].map((title) => entries[title][`${createdElement.uuid}_${suffix}`]) };
  };
  // The words depend on the language at the time of the conversion. Switching back before the
  // second conversion shows that German words are understood by an English user too, and leaves
  // the shared user as other tests expect.
  await ask(ada, 'PUT', 'users/me/settings', { language: 'de' });
  const words = await convert(uuid, 1, 'text');
  await ask(ada, 'PUT', 'users/me/settings', { language: 'en' });
  expect(words.values).toEqual(['Ja', 'Nein']);
  expect((await convert(words.uuid, 5, 'checked')).values).toEqual([true, false]);
});

it('finds out how the texts of a field write dates, before they are converted', async () => {
  const list = await makeList(ada, [{ name: 'Note', elementcategory: 1 }]);
  const { uuid } = list.byName.Note;
  const read = () => ask(ada, 'GET', `${list.path}/elements/${uuid}/migrate/date-format`);
  await list.add('A', { [`${uuid}_text`]: '13.03.2026' });
  // 13 cannot be a month, so a single text settles that the day comes first.
  expect(await read()).toEqual({ dateFormat: 'day', timeFormat: 'no_time' });
  // The day-first text is still there, but 25 and 26 can only be days, so two texts speak for the
  // month and one against it. 03/04 fits both readings and only contributes the time format.
  for (const text of ['03/04/2026 2:30 PM', '12/25/2026', '12/26/2026']) await list.add(text, { [`${uuid}_text`]: text });
  expect(await read()).toEqual({ dateFormat: 'month', timeFormat: 'h:mm A' });
});

it('keeps the order of a board, and shows renamed options in the entries', async () => {
  const list = await makeList(ada, [{ name: 'Stage', elementcategory: 6, elementData: options('A', 'B', 'C') }]);
  const stage = list.byName.Stage;
  const [a, b, c] = stage.elementData.predefinedCategories.map(({ id }: any) => id);
  const entry = await list.add('One', { [`${stage.uuid}_categories`]: [b] });
  // The anchor is the column that ends up directly before the moved ones: with c to be moved and a
  // as the anchor, a, b, c becomes a, c, b.
  const sort = (toSortId: number[], beforeAnchorId: number[] | -1) =>
    ask(ada, 'PUT', `${list.path}/elements/${stage.id}/kanbanSort`, { toSortId, beforeAnchorId });
  expect(await sort([c], [a])).toEqual([[a], [c], [b]]);
  const board = await ask(ada, 'POST', `${list.path}/entries/filter/kanban`, { filter: null, elementIdX: stage.id });
  expect(board).toMatchObject({ kanbanSortedCategoryIdsX: [[a], [c], [b]], kanbanData: [{ id: entry.id }], kanbanCountData: { total: 1 } });
  expect(await ask(ada, 'POST', `${list.path}/category-sort-orders`, {})).toEqual([
    { listId: list.id, elementId: stage.id, sortedCategoryIds: [[a], [c], [b]] },
  ]);

  const [first, second, third] = stage.elementData.predefinedCategories;
  await ask(ada, 'PUT', `${list.path}/elements/${stage.id}`, {
    elementData: { predefinedCategories: [first, { ...second, name: 'Busy' }, third] },
  });
  // The watermark is the state of the entry when it was created. The entry is returned again only
  // because renaming its option counts as a change to it.
  const page = await ask(ada, 'POST', `${list.path}/entries/sync`, { watermark: { id: entry.id, updated_at: entry.updated_at } });
  expect(page.listEntries).toMatchObject([{ id: entry.id, [`${stage.uuid}_categories_sort`]: [{ name: 'Busy' }] }]);

  // sent by a client that does not know the third option yet, and removes the first one
  const removed = { ...first, deprecated_at: new Date().toISOString() };
  // An option that is left out is not removed: C is kept and moves to the end. Removal takes a
  // deprecated_at, as on A. The second option is sent as first created, which also turns Busy back
  // into B.
  const changed = await ask(ada, 'PUT', `${list.path}/elements/${stage.id}`, {
    elementData: { predefinedCategories: [second, removed, { name: 'D' }] },
  });
  const now = changed.find(({ id }: any) => id === stage.id).elementData.predefinedCategories;
  expect(now.map(({ name, deprecated_at }: any) => [name, Boolean(deprecated_at)])).toEqual([
    ['B', false],
    ['A', true],
    ['D', false],
    ['C', false],
  ]);
});
