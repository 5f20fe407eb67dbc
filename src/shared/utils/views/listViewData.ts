/*
 * Builds one page of a list view together with its counts. The live entries give the totals, and
 * the filtered, sorted ones are remembered, so further pages only need slicing. With task data,
 * the matches are also split by whether they are done.
 */
import { partition } from 'lodash-es';
import type { FilterTree, ListEntry, ListViewData, OrderTerm, Totals } from '../../records';
import { type DoneCriterion, isTaskDone } from '../entries/tasks';
import { findLiveMatches, type ListData, manualOrder, remember, sortEntries } from './listData';

/** Returns the entries of the list view in the given order, and otherwise in their manual one. In task lists, open tasks come first. */
export function buildListViewData({
  filter,
  skip = 0,
  limit = 100,
  sort,
  taskData,
  ...data
}: ListData & {
  filter?: FilterTree | null;
  skip?: number;
  limit?: number;
  sort?: readonly OrderTerm[] | null;
  taskData?: DoneCriterion | null;
}): ListViewData {
  const all = findLiveMatches(data);
  // The manual order breaks ties in the requested one.
  const order = [...(sort ?? []), ...manualOrder];
  const matching = remember(data, ['list view', filter, order], () => sortEntries(data, findLiveMatches(data, filter), order));
  const countData: Totals = { total: all.length, filteredTotal: matching.length };
  if (!taskData) return { listEntries: matching.slice(skip, skip + limit), countData };

  const isDone = (entry: ListEntry) => isTaskDone(entry, taskData);
  // Both groups keep the sorted order. Paging runs across them: with 3 open and 2 done tasks, skip
  // 2 and limit 2 give the last open and the first done task.
  const [doneTasks, openTasks] = partition(matching, isDone);
  const doneTotal = all.filter(isDone).length;
  return {
    listEntries: [...openTasks, ...doneTasks].slice(skip, skip + limit),
    countData,
    countDataPerGroup: {
      todo: { total: all.length - doneTotal, filteredTotal: openTasks.length },
      done: { total: doneTotal, filteredTotal: doneTasks.length },
    },
  };
}
