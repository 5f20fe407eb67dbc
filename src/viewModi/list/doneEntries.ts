import { filterTermModi } from '../../shared/constants/filters';
import type { ElementCategory, FilterTree, ListElement, ListEntry } from '../../shared/records';
import { isTaskDone, type TaskData } from '../../shared/utils/entries/tasks';
import { makeFilterTreeBuilder } from '../../shared/utils/filters/filterTrees';

export interface Group {
  id: 'TODO' | 'DONE' | null;
  title: string | null;
  listEntries?: ListEntry[];
}

interface GroupOptions {
  taskData: TaskData | null;
  doneTasksAreVisible: boolean;
  doneTitle: string;
}

/** Puts open entries without a title first, then the done ones. While those are hidden, only their title is shown. */
export function buildGroups(listEntries: ListEntry[], { taskData, doneTasksAreVisible, doneTitle }: GroupOptions): Group[] {
  if (!taskData) return [{ id: null, title: null, listEntries }];
  const [open, done]: [ListEntry[], ListEntry[]] = [[], []];
  for (const listEntry of listEntries) (isTaskDone(listEntry, taskData) ? done : open).push(listEntry);
  const groups: Group[] = [{ id: 'TODO', title: null, listEntries: open }];
  if (!doneTasksAreVisible || done.length > 0) groups.push({ id: 'DONE', title: doneTitle, listEntries: done });
  return groups;
}

interface DoneFilterOptions {
  taskData: TaskData;
  listElements: readonly ListElement[];
  elementcategories: readonly ElementCategory[];
  baseFilterTree: FilterTree;
  /** True for the entries that are not done. */
  negated?: boolean;
}

/** Builds the filter for the done entries among those that match the base filter. */
export function buildDoneFilter({
  taskData,
  listElements,
  elementcategories,
  baseFilterTree,
  negated = false,
}: DoneFilterOptions): FilterTree {
  const builder = makeFilterTreeBuilder({ listElements, elementcategories });
  const term = builder.term({
    elementId: taskData.listElement.id,
    modus: filterTermModi.EQUALS,
    value: [taskData.done?.id],
    negated,
  });
  return builder.filterTree({ terms: [term], baseTree: baseFilterTree });
}
