import { mapValues, maxBy, pick, pickBy } from 'lodash-es';
import type { Moment, moment } from '../../src/shared/dateTime';
import type { DependencyTag, List, ListElement, Uuid } from '../../src/shared/records';
import { getDefaultDependencyTag, getMinDiffForDependencyType, getTimeSpanInDays } from '../../src/shared/utils/dates/dates';
import { splitDurationString } from '../../src/shared/utils/dates/durations';
import { getUniversalMoment } from '../../src/shared/utils/dates/universalMoment';
import { entryValueKey, getEntryValue } from '../../src/shared/utils/entries/entryValue';
import { isTaskDone } from '../../src/shared/utils/entries/tasks';
import type { Grant } from '../access/rights';
import { caller } from '../http/caller';
import { changeEntry } from './changes';
import { visibleOf } from './responses';
import { rememberValues } from './steps';
import { entriesOf, type StoredEntry } from './store';
import { taskDataOf } from './tasks';
import { writtenMoved } from './writtenDates';

interface Fields {
  dependencies: ListElement;
  date: ListElement;
}

/** An entry with its span of days, and what it depends on. */
interface Task {
  entry: StoredEntry;
  start: Moment;
  end: Moment;
  needs: { task: Task; tag: DependencyTag }[];
}

/** Returns the live entries with a date that the caller may see, sorted so that each comes after those that it depends on. */
function tasksOf(list: List, { dependencies, date }: Fields): Task[] {
  const timezone = caller().user?.timezone;
  const tasks = new Map<Uuid, Task>();
  for (const entry of visibleOf(list.id, [...entriesOf(list.id).values()])) {
    // the days that the timeline draws: otherwise dates would move for a dependency that it draws as kept
    const span = getTimeSpanInDays({ listEntry: entry as never, listElement: date, timezone });
    if (!entry.deprecated_at && span.start) tasks.set(entry.uuid, { entry, ...span, needs: [] });
  }
  const ordered = new Set<Task>();
  const add = (task: Task) => {
    if (ordered.has(task)) return;
    const { entry } = task;
    for (const uuid of getEntryValue(entry, dependencies, 'references') ?? []) {
      const other = tasks.get(uuid);
      if (!other) continue;
      task.needs.push({ task: other, tag: { ...getDefaultDependencyTag(), ...getEntryValue(entry, dependencies, 'tags')?.[uuid] } });
      add(other);
    }
    ordered.add(task);
  };
  for (const task of tasks.values()) add(task);
  return [...ordered];
}

/** Returns by how many days a task starts or ends too early for one that it depends on. Negative if there is slack. */
function daysTooEarly(task: Task, { task: other, tag }: Task['needs'][number]): number {
  const own = tag.type[0] === 's' ? task.start : task.end;
  const point = (tag.type[1] === 's' ? other.start : other.end).clone();
  const [amount, unit] = splitDurationString(tag.lag) ?? [0, 'day'];
  point.add(amount, unit as moment.unitOfTime.DurationConstructor);
  return getMinDiffForDependencyType(tag.type) - own.diff(point, 'days', true);
}

/** Postpones open tasks until all dependencies are satisfied. The dates of finished ones are a record of the past. */
export function adjustDates(list: List, grant: Grant, fields: Fields): StoredEntry[] {
  const keys = [entryValueKey(fields.date, 'date'), entryValueKey(fields.date, 'endDate')];
  const taskData = taskDataOf(list);
  const changed = rememberValues(list, fields.date, keys, () => {
    for (const task of tasksOf(list, fields)) {
      if (taskData && isTaskDone(task.entry, taskData)) continue;
      const days = Math.ceil(Math.max(0, ...task.needs.map((need) => daysTooEarly(task, need))));
      if (!days) continue;
      task.start.add(days, 'days');
      task.end.add(days, 'days');
      const move = (value: string) =>
        writtenMoved(getUniversalMoment(caller().user?.timezone)(value).add(days, 'days'), value.length > 10, value);
      changeEntry(list, grant, task.entry, mapValues(pickBy(pick(task.entry, keys)) as Record<string, string>, move));
    }
  });
  return changed.map(({ entry }) => entry);
}

/** Returns the chains of dependencies without slack that determine the latest end. */
export function criticalPaths(list: List, fields: Fields): { uuids: Uuid[] }[] {
  const tasks = tasksOf(list, fields);
  const last = maxBy(tasks, ({ end }) => end.valueOf())?.end.valueOf();
  const isTight = (task: Task, need: Task['needs'][number]) => daysTooEarly(task, need) > -1;
  const MAXIMAL_PATHS = 1000;
  const paths: { uuids: Uuid[] }[] = [];
  const follow = (task: Task, after: Uuid[]) => {
    if (paths.length >= MAXIMAL_PATHS) return;
    const uuids = [task.entry.uuid, ...after];
    const tight = task.needs.filter((need) => isTight(task, need));
    if (tight.length) for (const need of tight) follow(need.task, uuids);
    else if (uuids.length > 1) paths.push({ uuids });
  };
  for (const task of tasks) if (task.end.valueOf() === last) follow(task, []);
  return paths;
}
