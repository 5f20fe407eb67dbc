import { listEmailHosts } from '../../constants/addons';
import { type TaskStatus, taskStatus } from '../../constants/lists';
import type { Moment } from '../../dateTime';
import type {
  AppType,
  ElementCategory,
  List,
  ListElement,
  ListEntry,
  PredefinedCategory,
  ReferencedEntry,
  ResourceTag,
} from '../../records';
import { getLastMoment, isDateBetween } from '../dates/dates';
import { readDate } from '../dates/universalMoment';
import { validateParameters } from '../validateParameters';
import { entryValueKey, getEntryValue } from './entryValue';
import { findTaskInterface, isTaskList, isTaskListInAnyApp, type Tagged } from './taskLists';

export { isTaskList, isTaskListInAnyApp };

/* ----------------------------------------------------------- resource tags */

const findTag = (resource: Tagged, wanted: Partial<ResourceTag>): ResourceTag | undefined =>
  resource.resourceTags?.find((tag) => Object.entries(wanted).every(([key, value]) => tag[key as keyof ResourceTag] === value));

/** Returns the first resource that has a tag with all the given properties. */
export const findByResourceTag = <Resource extends Tagged>(
  resources: readonly Resource[] | null | undefined,
  tag: Partial<ResourceTag>,
): Resource | undefined => resources?.find((resource) => findTag(resource, tag));

/** Returns resources by the text of their first tag with all the given properties. Others are left out. */
export function keyByResourceTag<Resource extends Tagged>(
  resources: readonly Resource[] | null | undefined,
  wanted: Partial<ResourceTag>,
): Record<string, Resource> {
  const byTag: Record<string, Resource> = {};
  for (const resource of resources ?? []) {
    const tag = findTag(resource, wanted);
    if (tag) byTag[tag.tag] = resource;
  }
  return byTag;
}

/* -------------------------------------------------------------- task lists */

/** The field that says whether an entry is done, with its two categories. */
export interface TaskData {
  listElement: ListElement;
  /** The key of the field's value in an entry. */
  listElementKey: `${string}_categories`;
  todo: PredefinedCategory | undefined;
  done: PredefinedCategory | undefined;
}

const possibleElementsParameters = { elementcategories: { type: 'array' }, listElements: { type: 'array' } } as const;

/** Returns the fields that can store the state of a task: category fields with at least two options. */
export function getPossibleTaskElements(parameters: {
  elementcategories: readonly ElementCategory[];
  listElements: readonly ListElement[];
}): ListElement[] {
  const { elementcategories, listElements } = validateParameters(parameters, possibleElementsParameters);
  const category = elementcategories.find(({ name }) => name === 'Categories');
  return listElements.filter(
    (element) => element.elementcategory === category?.id && (element.elementData?.predefinedCategories?.length ?? 0) >= 2,
  );
}

const taskDataParameters = {
  list: { type: 'object' },
  elementcategories: { type: 'array' },
  listElements: { type: 'array' },
  appType: { type: 'string' },
} as const;

/** Returns null if the list is no task list in this edition, or if its field was removed. */
export function getTaskData(parameters: {
  list: Tagged;
  elementcategories: readonly ElementCategory[];
  listElements: readonly ListElement[];
  appType: string;
}): TaskData | null {
  const { list, listElements, appType } = validateParameters(parameters, taskDataParameters);
  const task = findTaskInterface(list, appType);
  const tagged = (tag: string) => ({ appType: appType as AppType, tag });
  const listElement = task && findByResourceTag(listElements, tagged(task.listElement));
  if (!listElement) return null;

  const categories = listElement.elementData?.predefinedCategories;
  return {
    listElement,
    listElementKey: entryValueKey(listElement, 'categories'),
    todo: findByResourceTag(categories, tagged(task.todo)),
    done: findByResourceTag(categories, tagged(task.done)),
  };
}

/** The field and category that say whether an entry is done. */
export type DoneCriterion = { listElementKey: string; done?: Pick<PredefinedCategory, 'id'> | null };
type Entry = Partial<ListEntry> | Readonly<Record<string, unknown>>;

/** Defines "done": the entry has the category for completed tasks and no other. If there is no such category, no entry is done. */
export function isTaskDone(entry: Entry | ReferencedEntry, { listElementKey, done }: DoneCriterion): boolean {
  const chosen = (entry as Record<string, unknown>)[listElementKey];
  return Boolean(done) && Array.isArray(chosen) && chosen.length === 1 && chosen[0] === done?.id;
}

/** The values of an entry that are needed to count it, because long views do not keep whole entries. */
export interface Countable {
  length: number;
  filter(test: (entry: Entry | ReferencedEntry) => boolean): { length: number };
}

interface TaskProgress {
  all: number;
  done: number;
  /** Ranges from 0 to 100. */
  percentage: number;
}

export function getTaskProgress({
  taskData,
  listEntries,
}: {
  taskData: DoneCriterion | null | undefined;
  listEntries: Countable;
}): TaskProgress {
  if (!taskData) return { all: 0, done: 0, percentage: 0 };
  const all = listEntries.length;
  const done = listEntries.filter((entry) => isTaskDone(entry, taskData)).length;
  return { all, done, percentage: all ? Math.round((done / all) * 100) : 0 };
}

/** A task that takes several days is due on each of them. */
function getTaskStatus({
  isDone: done,
  startDate,
  endDate,
  now,
}: {
  isDone: boolean;
  startDate?: Moment | null;
  endDate?: Moment | null;
  now: Moment;
}): TaskStatus {
  if (done) return taskStatus.completed;
  if (!startDate) return taskStatus.unscheduled;
  const end = endDate ?? startDate;
  if (isDateBetween({ date: now, from: startDate, to: end, unit: 'day', inclusive: true })) return taskStatus.dueToday;
  return now.isAfter(end) ? taskStatus.overdue : taskStatus.upcoming;
}

export function getTaskStatusForEntry({
  entry,
  dateElement,
  taskData,
  now,
}: {
  entry: Entry;
  dateElement: Pick<ListElement, 'uuid'>;
  taskData?: DoneCriterion | null;
  now: Moment;
}): TaskStatus {
  if (taskData && isTaskDone(entry, taskData)) return taskStatus.completed;
  const start = getEntryValue(entry, dateElement, 'date');
  return getTaskStatus({
    isDone: false,
    startDate: start ? readDate(start) : null,
    endDate: start ? getLastMoment({ listEntry: entry, listElement: dateElement }) : null,
    now,
  });
}

/* -------------------------------------------------------- mail to the list */

/**
 * Returns the address to which users send e-mails that become entries of the list. The entries are assigned to the assignee, if there
 * is one. Both people are identified by their username.
 */
export function buildListEmailAddress({
  creator,
  assignee,
  listId,
  hash,
  env = 'development',
}: {
  creator: string;
  assignee?: string | null;
  listId: List['id'];
  hash: string;
  env?: keyof typeof listEmailHosts;
}): string {
  return `${[creator, ...(assignee ? [assignee] : []), listId, hash].join('+')}@${listEmailHosts[env]}`;
}
