/*
 * Checks over HTTP what a new list holds from the start and how the options of a field survive an
 * update. Both tests share one running service and the user Ada, so what one stores is visible to
 * the other. The first expects Ada to have a single workspace and therefore has to run before the
 * second, which makes another one for her.
 */
import { afterAll, beforeAll, expect, it } from 'vitest';
import type { TestService, TestUser } from '../tests/fixtures/service';
import { ask, startWith } from './testing';

let service: TestService;
let ada: TestUser;
let eve: TestUser;

beforeAll(async () => {
  [service, ada, eve] = await startWith('Ada', 'Eve');
});
afterAll(() => service.close());

it('makes a workspace and a list with all that a list has from the start', async () => {
  const workspace = await ask(ada, 'POST', 'workspaces', { name: 'Home' }, { 'tavrin-app-type': 'corvano' });
  expect(workspace).toMatchObject({ name: 'Home', lists: [], resourceTags: [{ appType: 'corvano', tag: 'folder', isOwner: true }] });
  const list = await ask(ada, 'POST', `workspaces/${workspace.id}/lists`, { name: 'Shopping', defaultViewModus: 0 });
  expect(list).toMatchObject({ visibility: 1, sortOrder: 1, resourceTags: [{ appType: 'fendra', tag: 'list', isOwner: true }] });

  const elements = await ask(ada, 'GET', `lists/${list.uuid}/elements`);
  // `toEqual` pins the order and the number of the fields, so a field added to new lists has to be
  // added here too.
  expect(elements.map(({ elementcategory }: any) => elementcategory)).toEqual([1, 8, 9, 10, 11, 12, 13]);
  expect(elements[0]).toMatchObject({ isPrimary: true, sortOrder: 0 });
  expect(await ask(ada, 'GET', `users/me/lists/${list.id}/views`)).toMatchObject([{ type: 0, isPublic: true }]);
  expect(await ask(ada, 'GET', `lists/${list.id}/accesses`)).toMatchObject({
    accesses: [{ roleId: 'listOwner' }],
    users: [{ id: ada.id }],
  });
  // `toMatchObject` compares the length of arrays as well, so one more workspace of Ada would fail
  // this.
  expect(await ask(ada, 'GET', 'users/me/workspacesWithLists')).toMatchObject([{ id: workspace.id, lists: [{ id: list.id }] }]);
  expect(await ask(eve, 'GET', 'users/me/workspacesWithLists')).toEqual([]);
});

it('keeps the options of a field: their ids, their order, and those that were removed', async () => {
  const workspace = await ask(ada, 'POST', 'workspaces', { name: 'Work' });
  const list = await ask(ada, 'POST', `workspaces/${workspace.id}/lists-with-elements`, {
    list: { name: 'Tasks' },
    elements: [
      {
        name: 'Stage',
        elementcategory: 6,
        elementData: { predefinedCategories: [{ name: 'Open', colorHex: '#111111', resourceTags: [{ tag: 'todo' }] }, { name: 'Done' }] },
      },
      { name: 'Task', elementcategory: 1 },
    ],
  });
  const [stage, title] = await ask(ada, 'GET', `lists/${list.id}/elements`);
  const [open, done] = stage.elementData.predefinedCategories;
  expect([title.isPrimary, open, done]).toMatchObject([
    true,
    { id: expect.any(Number), resourceTags: [{ appType: 'fendra', tag: 'todo' }] },
    {},
  ]);

  // The tags are left out on purpose: the answer must still have them, so an update may not drop
  // what the client did not send.
  const { resourceTags: _, ...sent } = open;
  const predefinedCategories = [{ name: 'New', uuid: '6f0c2f4e-6a0c-4f2b-9f0c-2f4e6a0c4f2b' }, sent];
  // The new option has no id yet, so the value refers to it by its uuid; the answer must name the
  // id instead.
  const answer = await ask(ada, 'PUT', `lists/${list.id}/elements/${stage.uuid}`, {
    elementData: { predefinedCategories },
    businessData: { categories: ['6f0c2f4e-6a0c-4f2b-9f0c-2f4e6a0c4f2b'] },
  });
  const changed = answer.find(({ id }: any) => id === stage.id);
  const options = changed.elementData.predefinedCategories;
  expect(options.filter((option: any) => !option.deprecated_at)).toMatchObject([
    { name: 'New' },
    { id: open.id, resourceTags: open.resourceTags },
  ]);
  // Done was not sent, yet it stays in the list with its id and a date in `deprecated_at`.
  expect(options.filter((option: any) => option.deprecated_at)).toMatchObject([{ id: done.id }]);
  expect(changed.businessData.categories).toEqual([options.find(({ name }: any) => name === 'New').id]);
});
