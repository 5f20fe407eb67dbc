import { afterAll, beforeAll, expect, it } from 'vitest';
import { CODES } from '../../src/shared/records';
import type { TestService, TestUser } from '../../tests/fixtures/service';
import { addFile, ask, asStep, makeList, meet, startWith, type TestList, uuid } from '../testing';

let service: TestService;
let ada: TestUser;
let ben: TestUser;
beforeAll(async () => {
  [service, ada, ben] = await startWith('Ada', 'Ben');
});
afterAll(() => service.close());

const fields = [
  { name: 'Text', elementcategory: 1 },
  { name: 'Day', elementcategory: 4 },
  { name: 'Stage', elementcategory: 6, elementData: { predefinedCategories: [{ name: 'Open' }, { name: 'Done' }] } },
];
const textKey = (list: TestList) => `${list.byName.Text.uuid}_text`;
const dayKey = (list: TestList) => `${list.byName.Day.uuid}_date`;
const stage = (list: TestList, name: string) => {
  const { uuid, elementData } = list.byName.Stage;
  return { [`${uuid}_categories`]: [elementData.predefinedCategories.find((option: { name: string }) => option.name === name).id] };
};
const former = (values: object) => ({ 'tavrin-former-values': encodeURIComponent(JSON.stringify(values)) });
const share = async (list: TestList, access = {}) =>
  ask(ada, 'POST', `${list.path}/accesses`, { uuid: uuid(), userUUID: await meet(ada, ben), roleId: 'listAdmin', ...access });
const move = async (entry: any, from: TestList, to: TestList, step = uuid()) =>
  (await ask(ada, 'PUT', `${from.path}/moveToList/${to.id}`, { listEntryUuids: [entry.uuid] }, asStep(step)))[0];
const read = (list: TestList, { uuid }: any) => ask(ada, 'GET', `${list.path}/entries/${uuid}`);

it('makes changes of a moved entry where it is now, without those that replace what others have changed there', async () => {
  const [first, second, third] = [await makeList(ada, fields), await makeList(ada, fields), await makeList(ada, fields)];
  for (const list of [first, third]) await share(list);
  const checklists = [{ uuid: uuid(), name: 'Steps', items: [{ text: 'Dig', checked: false }], shouldCheckedItemsBeHidden: false }];
  const entry = await first.add('Tours', { [textKey(first)]: 'Noon\n\nFree', ...stage(first, 'Open'), checklists });
  const moved = await move(await move(entry, first, second), second, third);
  await ask(ada, 'PUT', `${third.path}/entries/${moved.uuid}`, { [third.title]: 'Guided tours', [textKey(third)]: 'Noon\n\nTwo euros' });
  const change = (values: object, formerValues = {}, part = '') =>
    ask(ben, 'PUT', `${first.path}/entries/${entry.uuid}${part}`, values, former(formerValues));

  const written = { [textKey(first)]: 'Six\n\nFree', [dayKey(first)]: '2024-03-05', ...stage(first, 'Done') };
  expect(await change(written, { [textKey(first)]: 'Noon\n\nFree' })).toMatchObject({
    changedIn: { listShortId: third.shortId, entryAllId: moved.shortId },
  });
  const ticked = [{ ...checklists[0], items: [{ text: 'Dig deep', checked: false }] }];
  expect(await change({ checklists: ticked }, { checklists }, '/checklists')).toHaveProperty('changedIn');
  // only where it is now, or those who follow both lists would be told twice
  const { activities } = await ask(ada, 'GET', `${first.path}/activities`);
  expect(activities.filter(({ type }: { type: number }) => type === CODES.activityTypes.UPDATED_AT)).toEqual([]);
  expect(await change({ [first.title]: 'Walks' })).not.toHaveProperty('changedIn');
  expect(await read(third, moved)).toMatchObject({
    displayString: 'Guided tours',
    [textKey(third)]: 'Six\n\nTwo euros',
    [dayKey(third)]: '2024-03-05',
    ...stage(third, 'Done'),
    checklists: ticked,
  });
});

it('makes them in the former list if the move was undone, and nowhere else without the right', async () => {
  const [from, to] = [await makeList(ada, fields), await makeList(ada, fields)];
  const [entry, step] = [await from.add('Tours', { [textKey(from)]: 'Noon' }), uuid()];
  const moved = await move(entry, from, to, step);
  await share(from);
  expect(await ask(ben, 'PUT', `${from.path}/entries/${entry.uuid}`, { [textKey(from)]: 'One' })).not.toHaveProperty('changedIn');
  expect(await read(to, moved)).toMatchObject({ [textKey(to)]: 'Noon' });

  await ask(ada, 'PUT', `${to.path}/entries/undo-step`, {}, asStep(uuid(), step));
  await share(to);
  await ask(ben, 'PUT', `${to.path}/entries/${moved.uuid}`, { [textKey(to)]: 'Six' }, former({ [textKey(to)]: 'Noon' }));
  expect(await read(from, entry)).toMatchObject({ deprecated_at: null, [textKey(from)]: expect.stringContaining('Six') });
});

it('copies a new file of a moved entry to where it is now, unless its field is hidden there from the sender', async () => {
  const files = [{ name: 'Files', elementcategory: 15 }];
  const [from, to] = [await makeList(ada, files), await makeList(ada, files)];
  const entry = await from.add('Boiler');
  const moved = await move(entry, from, to);
  const { id, uuid: fieldUuid } = to.byName.Files;
  await share(from);
  const access = uuid();
  await share(to, { uuid: access, roleId: 'listUser', elementRestrictions: { mode: 'DENY_LIST', elementIds: [id] } });
  await addFile(service, ben, from, entry);
  expect(await read(to, moved)).toMatchObject({ [`${fieldUuid}_files`]: [] });

  await ask(ada, 'PUT', `${to.path}/accesses/${access}`, { elementRestrictions: null });
  await addFile(service, ben, from, entry);
  expect(await read(to, moved)).toMatchObject({ [`${fieldUuid}_filesData`]: [{ fileName: 'picture.txt', listId: to.id, elementId: id }] });
});
