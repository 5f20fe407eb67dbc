import { partition } from 'lodash-es';
import type { FilterTree, ListEntry, ListViewData, Totals } from '../../records';
import { type DoneCriterion, isTaskDone } from '../entries/tasks';
import { findLiveMatches, type ListData, manualOrder, remember, sortEntries } from './listData';

/** Returns the entries of the list view in their manual order. In task lists, open tasks come first. */
export function buildListViewData({
  filter,
  skip = 0,
  limit = 100,
  taskData,
  ...data
}: ListData & {
  filter?: FilterTree | null;
  skip?: number;
  limit?: number;
  taskData?: DoneCriterion | null;
}): ListViewData {
  const all = findLiveMatches(data);
  const matching = remember(data, ['manual', filter], () => sortEntries(data, findLiveMatches(data, filter), manualOrder));
  const countData: Totals = { total: all.length, filteredTotal: matching.length };
  if (!taskData) return { listEntries: matching.slice(skip, skip + limit), countData };

  const isDone = (entry: ListEntry) => isTaskDone(entry, taskData);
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
