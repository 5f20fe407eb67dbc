/*
 * Checks the split of a task list into open and done entries, in memory by buildGroups and as a
 * filter tree by buildDoneFilter. Both tests use the same five entries, whose chosen categories
 * are none, [2], [1], [2, 1] and [2]. Category 2 is the done one in the task data, so the entries
 * 2 and 5 count as done, while entry 4 stays open because it has category 1 as well.
 */
import { expect, test } from 'vitest';
import { ELEMENT_CATEGORIES, type ListElement } from '../../shared/records';
import { makeElement, makeEntry } from '../../shared/testing/listFixture';
import type { TaskData } from '../../shared/utils/entries/tasks';
import { filterListEntries } from '../../shared/utils/filters/filterEntries';
import { buildDoneFilter, buildGroups } from './doneEntries';

const stage = makeElement('Categories', { elementData: { predefinedCategories: [{ id: 1 }, { id: 2 }] } } as Partial<ListElement>);
const price = makeElement('Number');
const taskData = { listElement: stage, listElementKey: `${stage.uuid}_categories`, todo: { id: 1 }, done: { id: 2 } } as TaskData;
/**
 * The id is the index plus one and the number is the index itself, so the entries 3, 4 and 5 hold
 * numbers of 2 or more.
 */
const entries = [[], [2], [1], [2, 1], [2]].map((chosen, index) =>
  makeEntry(index + 1, { Categories_categories: chosen, Number_number: index }),
);
const idsOf = (groups: ReturnType<typeof buildGroups>) =>
  groups.map(({ id, listEntries = [] }) => [id, listEntries.map((entry) => entry.id)]);

test('an entry is done if "done" is its only category', () => {
  const build = (doneTasksAreVisible: boolean, listEntries = entries, task: TaskData | null = taskData) =>
    idsOf(buildGroups(listEntries, { taskData: task, doneTasksAreVisible, doneTitle: 'Done' }));
  expect(build(true)).toEqual([
    ['TODO', [1, 3, 4]],
    ['DONE', [2, 5]],
  ]);
  // Without a done entry, the DONE group is left out while done tasks are visible. While they are
  // hidden it stays with an empty list, because its title must remain.
  expect(build(true, [entries[0]])).toEqual([['TODO', [1]]]);
  expect(build(false, [entries[0]])).toEqual([
    ['TODO', [1]],
    ['DONE', []],
  ]);
  expect(build(false, entries, null)).toEqual([[null, [1, 2, 3, 4, 5]]]);
});

test('the done filter only restricts the entries of the page', () => {
  const context = { listElements: [stage, price], elementcategories: ELEMENT_CATEGORIES };
  const baseFilterTree = { AND: { TERMS: [{ elementId: price.id, modus: 'greater_or_equal', negated: false, numberFrom: 2 }] } } as any;
  const find = (filter: any) =>
    filterListEntries({
      listEntries: entries,
      filter,
      listElementsByUuid: { [stage.uuid]: stage, [price.uuid]: price },
      elementcategories: ELEMENT_CATEGORIES,
      currentUser: null,
    } as any).map(({ id }) => id);
  const matching = find(baseFilterTree);
  // If the base filter matched all entries, the comparisons below could not show that it is kept.
  expect(matching.length).toBeLessThan(entries.length);
  expect(find(buildDoneFilter({ taskData, ...context, baseFilterTree }))).toEqual(matching.filter((id) => [2, 5].includes(id)));
  expect(find(buildDoneFilter({ taskData, ...context, baseFilterTree, negated: true }))).toEqual(
    matching.filter((id) => ![2, 5].includes(id)),
  );
  expect(find(buildDoneFilter({ taskData, ...context, baseFilterTree: {} as any }))).toEqual([2, 5]);
});
