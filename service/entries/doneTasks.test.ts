/*
 * Runs two scenarios against a started service, with a list whose Stage field has tagged options.
 * The first checks that counts, groups, progress, filters, deletion and activities agree on which
 * entries are done. The second checks that shifting dates leaves finished entries alone. Each test
 * starts its own service and closes it at the end, and its later steps depend on the entries
 * written earlier.
 */
import { expect, it } from 'vitest';
import { ELEMENT_CATEGORIES } from '../../src/shared/records';
import { getTaskData, getTaskProgress } from '../../src/shared/utils/entries/tasks';
import { buildDoneFilter, buildGroups } from '../../src/viewModi/list/doneEntries';
import { ask, makeList, startWith } from '../testing';

const appType = 'corvano';
const headers = { 'tavrin-app-type': appType };
const predefinedCategories = [
  { name: 'Open', resourceTags: [{ tag: 'todo' }] },
  { name: 'Doing' },
  { name: 'Review' },
  { name: 'Done', resourceTags: [{ tag: 'done' }] },
];

it('uses the same definition of "done" for counting, showing, forwarding and deleting tasks', async () => {
  const [service, ada] = await startWith('Ada');
  const stage = { name: 'Stage', elementcategory: 6, resourceTags: [{ tag: 'stage' }], elementData: { predefinedCategories } };
  const list = await makeList(ada, [{ name: 'Below', elementcategory: 18 }, stage], { headers });
  const key = `${list.byName.Stage.uuid}_categories`;
  const [open, doing, review, done] = list.byName.Stage.elementData.predefinedCategories.map(({ id }: any) => id);
  const put = (uuid: string, values: object) => ask(ada, 'PUT', `${list.path}/entries/${uuid}`, values, headers);
  const post = (path: string, body: object) => ask(ada, 'POST', `${list.path}/entries/${path}`, body, headers);

  // a task that is done and in review does not count as done, regardless of the order
  const chosen = { Done: [done], 'Done, in review': [done, review], 'In review, done': [review, done], Doing: [doing], New: [] };
  for (const [title, categories] of Object.entries(chosen)) await list.add(title, { [key]: categories });
  const child = await list.add('Below', { [key]: [open] });
  const parent = (await list.byTitle()).Doing;
  await put(parent.uuid, { [`${list.byName.Below.uuid}_references`]: [child.uuid] });
  // The parent now has "Done" together with "Review", so it is not done, and the child must keep
  // its own stage.
  await put(parent.uuid, { [key]: [done, review] });
  expect((await list.byTitle()).Below[key]).toEqual([open]);

  const { listEntries, countDataPerGroup } = await post('filter/list', { filter: null, taskStyle: true });
  // Of the six entries, only the one titled "Done" has that option alone, which leaves five open.
  // It is also expected last in the list.
  expect([listEntries.at(-1).displayString, countDataPerGroup.done.total, countDataPerGroup.todo.total]).toEqual(['Done', 1, 5]);

  const listElements = Object.values(list.byName);
  const context = { listElements, elementcategories: ELEMENT_CATEGORIES };
  const taskData = getTaskData({ list: await ask(ada, 'GET', list.path), ...context, appType })!;
  // Groups the entries from the service with the client's code, which must find the same single
  // done entry.
  const [, doneGroup] = buildGroups(listEntries, { taskData, doneTasksAreVisible: true, doneTitle: 'Done' });
  expect([doneGroup.listEntries?.length, getTaskProgress({ taskData, listEntries }).done]).toEqual([1, 1]);

  const filterOf = (negated: boolean) => buildDoneFilter({ taskData, ...context, baseFilterTree: {} as never, negated });
  // The negated filter keeps the open entries, 5 of 6. Its counterpart below deletes the remaining
  // one.
  expect(await post('filter/total', { filter: filterOf(true) })).toEqual({ total: 6, filteredTotal: 5 });
  await post('delete/filter', { filter: filterOf(false), listEntryUuids: [], shouldDeleteAll: true });
  expect(Object.keys(await list.byTitle()).sort()).toEqual(['Below', 'Doing', 'Done, in review', 'In review, done', 'New']);

  const { activities } = await ask(ada, 'GET', `${list.path}/activities?limit=50`);
  const told = activities.flatMap(({ changedData }: any) => changedData?.categories ?? []);
  // Only the parent's stage was changed after its creation, so one change is expected, and it must
  // not be reported as done.
  expect(told.map(({ valueToIsDone }: any) => valueToIsDone)).toEqual([false]);
  await service.close();
});

it('leaves the dates of finished tasks when dates are adjusted, and places open ones after them', async () => {
  const [service, ada] = await startWith('Ada');
  const fields = [
    { name: 'After', elementcategory: 19 },
    { name: 'Due', elementcategory: 4 },
    { name: 'Stage', elementcategory: 6, resourceTags: [{ tag: 'stage' }], elementData: { predefinedCategories } },
  ];
  const list = await makeList(ada, fields, { headers });
  const { After, Due, Stage } = list.byName;
  const [date, stage] = [`${Due.uuid}_date`, `${Stage.uuid}_categories`];
  // Skips the two options in the middle, "Doing" and "Review".
  const [open, , , done] = Stage.elementData.predefinedCategories.map(({ id }: any) => id);
  const add = (title: string, day: string, state: number, needs: { uuid: string }[] = []) =>
    list.add(title, { [date]: day, [stage]: [state], [`${After.uuid}_references`]: needs.map(({ uuid }) => uuid) });
  const plan = await add('Plan', '2026-01-10', open);
  // Finished on 5 December although it needs "Plan", which is due on 10 January. An open entry in
  // its place would have to move.
  const dig = await add('Dig', '2025-12-05', done, [plan]);
  await add('Build', '2025-12-01', open, [dig]);
  await ask(ada, 'PUT', `${list.path}/dependencies/${After.uuid}/dates/${Due.uuid}`, { strategy: 'moveLater' }, headers);
  const { Plan, Dig, Build } = await list.byTitle();
  // "Dig" keeps its date, and "Build" moves from 1 December to the 6th, the day after "Dig". Had
  // "Dig" been moved behind "Plan", "Build" would have ended up in January.
  expect([Plan, Dig, Build].map((entry) => entry[date])).toEqual(['2026-01-10', '2025-12-05', '2025-12-06']);
  await service.close();
});
