import { dateTimeFilterModi, filterTermModi } from '../../../shared/constants/filters';
import { moment } from '../../../shared/dateTime';
import type { AppType, FilterTerm, ListElement, ResourceTag } from '../../../shared/records';
import { findByResourceTag, getTaskData, type TaskData } from '../../../shared/utils/entries/tasks';
import { type EntryTest, makeFilterTest } from '../../../shared/utils/filters/entryMatchers';
import { makeFilterTreeBuilder } from '../../../shared/utils/filters/filterTrees';
import type { HeldList } from './overviews';

export interface TaskFields {
  task: TaskData;
  dueDate: ListElement;
  assignments: ListElement;
}

/** Returns undefined, with a warning, if the list lacks one of the fields. */
export function findTaskFields(
  { list, listElements, elementcategories }: HeldList,
  {
    appType,
    fieldTag = {},
    messageWithoutTask,
  }: {
    appType: AppType;
    /** Additional properties that the tags of the date and people fields must have. */
    fieldTag?: Partial<ResourceTag>;
    messageWithoutTask: string;
  },
): TaskFields | undefined {
  const task = getTaskData({ list, listElements, elementcategories, appType });
  const dueDate = findByResourceTag(listElements, { ...fieldTag, tag: 'dueDate' });
  const assignments = findByResourceTag(listElements, { ...fieldTag, tag: 'assignments' });
  if (!task) console.warn(messageWithoutTask, list.id);
  else if (!dueDate) console.warn('Could not find due date element for list', list.id);
  else if (!assignments) console.warn('Could not find assignments element for list', list.id);
  else return { task, dueDate, assignments };
  return undefined;
}

/** Returns the end of a day in the time zone of the device. 0 is today, -1 yesterday. */
export const endOfDay = (distance: number): Date => moment().add(distance, 'day').endOf('day').toDate();
export const startOfToday = (): Date => moment().startOf('day').toDate();

/** Builds the tests for one list. Build them for each request: due dates depend on the day, and assignments on the current user. */
export function makeTaskTests(held: HeldList, { task, dueDate, assignments }: TaskFields) {
  const { listElements, elementcategories } = held;
  const terms = makeFilterTreeBuilder({ listElements, elementcategories });
  const test = (term: FilterTerm): EntryTest => makeFilterTest({ AND: { TERMS: [term] } }, held);
  const never: EntryTest = () => false;

  return {
    isDone: task.done ? test(terms.term({ elementId: task.listElement.id, modus: filterTermModi.EQUALS, value: [task.done.id] })) : never,
    isAssignedToMe: held.currentUser
      ? test(terms.term({ elementId: assignments.id, modus: filterTermModi.CONTAINS, value: [held.currentUser.id] }))
      : never,
    /** Matches tasks that start by `to` and, if `from` is given, have not ended before it. */
    makeDueTest: (to: Date, from?: Date): EntryTest =>
      test(terms.dateTerm({ elementId: dueDate.id, dateType: dateTimeFilterModi.CUSTOM, dateFrom: from, dateTo: to })),
  };
}
