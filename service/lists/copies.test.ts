import { afterAll, beforeAll, expect, it } from 'vitest';
import { signUp, type TestService, type TestUser } from '../../tests/fixtures/service';
import { ask, codeOf, makeList, startWith, uuid } from '../testing';

let service: TestService;
let ada: TestUser;
beforeAll(async () => {
  [service, ada] = await startWith('Ada');
});
afterAll(() => service.close());

it('copies a list without any references to the original', async () => {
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
  const outer = await list.add('Outer', {
    [`${parts.uuid}_references`]: [inner.uuid],
    [`${needs.uuid}_references`]: [inner.uuid],
    [`${needs.uuid}_tags`]: { [inner.uuid]: { type: 'ss', lag: '2 day' } },
    [`${link.uuid}_references`]: [target.uuid],
  });
  const filterTree = { AND: { TERMS: [{ elementId: stage.id, modus: 'contains', filterCategories: [done] }] } };
  await ask(ada, 'POST', `users/me/${list.path}/filters`, { name: 'Finished', isPublic: true, filterTree });
  const [view] = await ask(ada, 'GET', `users/me/${list.path}/views`);
  const settings = { orderBy: [{ elementId: count.id }], widths: { [count.uuid]: 90 }, root: outer.uuid };
  await ask(ada, 'PUT', `${list.path}/views/${view.id}`, { settings });
  await ask(ada, 'PUT', list.path, { settings: { titleElementId: count.id, emails: { hash: 'secret' } } });

  const wanted = { uuid: uuid(), name: 'Copy' };
  const path = `clone/list/${list.id}/workspace/${list.workspaceId}`;
  const copy = await ask(ada, 'POST', path, wanted);
  expect(copy).toMatchObject({ ...wanted, workspaceId: list.workspaceId });
  expect(await codeOf(ada, 'POST', path, wanted)).toBe('C14');

  const made = `lists/${copy.id}`;
  const fields: any[] = await ask(ada, 'GET', `${made}/elements`);
  const byName = Object.fromEntries(fields.map((field) => [field.name, field]));
  const entries: any[] = await ask(ada, 'POST', `${made}/entries/filter`, { filter: null });
  const [newInner, newOuter] = ['Inner', 'Outer'].map((title) => entries.find(({ displayString }) => displayString === title));
  const newDone = byName.Stage.elementData.predefinedCategories[1].id;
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
  expect(await ask(ada, 'POST', `${made}/entries/filter/total`, { filter: filter.filterTree })).toMatchObject({ filteredTotal: 1 });
  expect(copy.settings).toEqual({ titleElementId: byName.Count.id });

  const empty = await ask(ada, 'POST', path, { cloneEntries: false });
  expect(await ask(ada, 'POST', `lists/${empty.id}/entries/filter`, { filter: null })).toEqual([]);
  const eve = await signUp(service, 'Eve');
  expect(await codeOf(eve, 'POST', path, {})).toBe('C2');
});

it('a task edition uses the fields that a template has, and adds only those that are missing', async () => {
  const { templates } = await ask(ada, 'GET', 'templates');
  async function fieldsOf(name: string, appType: string) {
    const headers = { 'tavrin-app-type': appType };
    const { id } = await ask(ada, 'POST', 'workspaces', { name: 'Home' }, headers);
    const { listToClone } = templates.find((template: any) => template.name === name);
    const list = await ask(ada, 'POST', `clone/template/list/${listToClone.id}/workspace/${id}`, {}, headers);
    const elements = await ask(ada, 'GET', `lists/${list.id}/elements`, undefined, headers);
    const tagsOf = ({ resourceTags }: any) => resourceTags.map(({ tag }: any) => tag).join();
    const named = (all: any[]) => all.filter(tagsOf).map((one) => `${one.name}: ${tagsOf(one)}`);
    const stage = elements.find((element: any) => tagsOf(element) === 'stage');
    return [...named(elements), ...named(stage.elementData.predefinedCategories)];
  }
  expect(await fieldsOf('Project plan', 'corvano')).toEqual([
    ...['Title: title', 'Stage: stage', 'Due: dueDate', 'Responsible: assignments', 'Notes: notes', 'Files: files'],
    ...['Planned: todo', 'In progress: inProgress', 'Finished: done'],
  ]);
  expect(await fieldsOf('Packing list', 'pemmo')).toEqual([
    ...['Title: title', 'Status: stage', 'Due date: dueDate', 'Assigned to: assignments', 'Notes: notes', 'Files: files'],
    ...['To do: todo', 'Done: done'],
  ]);
});

it('creates lists from templates, for the edition that the user is using', async () => {
  const { templates, categoryDetails } = await ask(ada, 'GET', 'templates');
  const picture = `lists/${categoryDetails[0].listId}/files/${categoryDetails[0].icon[0]}`;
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
  expect(await titles(made.id)).toEqual(await titles(listToClone.id));

  const { workspaceToClone } = templates.find((template: any) => template.workspaceToClone);
  const all = `clone/template/source-workspace/${workspaceToClone.id}/target-workspace`;
  const lists = await ask(ada, 'POST', `${all}/${id}`, { cloneEntries: false }, headers);
  expect(await Promise.all(lists.map((list: any) => titles(list.id)))).toEqual([[], []]);

  const own = await makeList(ada);
  const eve = await signUp(service, 'Eve');
  const codes = [
    codeOf(eve, 'POST', path, {}),
    codeOf(eve, 'POST', `${all}/${id}`, {}),
    // copying a list that is no template requires the same rights as any other copy
    codeOf(ada, 'POST', `clone/template/list/${own.id}/workspace/${id}`, {}),
    codeOf(ada, 'POST', `clone/template/source-workspace/${own.workspaceId}/target-workspace/${id}`, {}),
  ];
  expect(await Promise.all(codes)).toEqual(['C2', 'C2', 'A5', 'A5']);
});
