/*
 * Builds two overviews from the task lists that are held offline: counters of open and overdue
 * tasks, and the groups of tasks that a widget shows. Both paths select lists that are held and
 * not being built, open them, find the task fields of each list, and run the tests from
 * makeTaskTests on its live entries. The widget path fills the smart lists as a side effect of
 * building the list groups, so the list groups have to be built first. Failures on both paths go
 * to reportFailure, and the counting also runs through inTurn.
 */
import { sortBy } from 'lodash-es';
import { userViewModi } from '../../../shared/constants/views';
import { moment } from '../../../shared/dateTime';
import type { Duration, List, ListEntry, Stamp, TagAssignment, Uuid, ViewType, WorkspaceWithLists } from '../../../shared/records';
import { getEntryValue } from '../../../shared/utils/entries/entryValue';
import { findByResourceTag } from '../../../shared/utils/entries/tasks';
import type { LoaderTools } from '../../types';
import { inTurn, makeOverviewReader, reportFailure } from './overviews';
import { endOfDay, findTaskFields, makeTaskTests } from './taskLists';

/**
 * An overdue task raises both numbers, so `overdue` is a part of `total` and can't exceed it.
 */
interface Counter {
  total: number;
  overdue: number;
}

const makeCounter = (): Counter => ({ total: 0, overdue: 0 });

function count(counter: Counter, isLate: boolean) {
  counter.total++;
  if (isLate) counter.overdue++;
}

interface WidgetTask {
  listId: number;
  listName: string;
  id: number;
  uuid: Uuid;
  displayString: string;
  sortOrder: number;
  isOverdue: boolean;
  isStarred: boolean;
  dueDate: { startDate: Stamp | null; endDate: Stamp | null; duration: Duration | null; hasTime: boolean | null };
}

/**
 * A group for a list carries `name`, and a group for a smart list carries `viewType`. The prefixes
 * of `key` keep the two kinds apart when their numbers are equal, as in "list_3" and "view_3".
 */
interface WidgetGroup {
  key: string;
  name?: string;
  viewType?: ViewType;
  isInbox?: true;
  tasks: WidgetTask[];
}

const appType = 'pemmo';
const { USER_ALL, USER_TODAY, USER_AGENDA, USER_ASSIGNMENTS, USER_TAGS, USER_DONE } = userViewModi;
/** The smart lists in the order in which the widget shows them. */
const smartLists = [USER_ASSIGNMENTS, USER_TAGS, USER_TODAY, USER_AGENDA, USER_ALL];
/**
 * Limits each group separately, and is applied after sorting, so that the first tasks in the
 * display order are the ones that stay.
 */
const maximum = 100;

/** Returns a function that checks whether an entry has one of the user's tags. */
function makeStarTest(assignments: readonly TagAssignment[] | null | undefined) {
  // The list id is part of the key because the entries of an assignment are identified by both
  // ids. The slash keeps pairs apart: list 1 with entry 23 gives "1/23", and list 12 with entry 3
  // gives "12/3".
  const keyOf = (listId: number, entryId: number) => `${listId}/${entryId}`;
  // An assignment whose tags were all removed doesn't count. Missing `tagIds` give undefined,
  // which is not greater than 0, so they are dropped too.
  const tagged = (assignments ?? []).filter(({ tagIds }) => tagIds?.length > 0);
  const starred = new Set(tagged.map(({ listId, listEntryId }) => keyOf(listId, listEntryId)));
  return ({ listId, id }: ListEntry) => starred.has(keyOf(listId, id));
}

/** Returns the position in a manual order. Other items come last. */
const placeIn = (order: readonly number[] | null | undefined, id: number) => {
  // With the order [7, 3], id 3 gives 1 and id 9 gives infinity. A missing order gives infinity
  // for every id, so that the next sort key decides.
  const index = order?.indexOf(id) ?? -1;
  return index < 0 ? Number.POSITIVE_INFINITY : index;
};

const hasTag = (resource: List | WorkspaceWithLists, tag: string) => Boolean(findByResourceTag([resource], { appType, tag }));

export default (tools: LoaderTools) => {
  const { readWorkspaces, readLists, openLists, isHeld, peek } = makeOverviewReader(tools);

  /** Counts the open tasks of each list and of each view over all lists. Overdue tasks also count as due today. */
  async function countTasks() {
    const held = await openLists((await readLists()).filter((list) => !list.isBuilding && isHeld(list)));

    const byListId: Record<number, Counter> = {};
    const byViewType: Record<number, Counter> = {};
    for (const data of held) {
      const fields = findTaskFields(data, {
        appType,
        messageWithoutTask: 'globalEntriesLoader.loadStatisticsForPemmoApp: Unexpected lack of task data.',
      });
      // A list without task fields gets no counter at all, rather than one with zeros.
      if (!fields) continue;

      const { isDone, isAssignedToMe, makeDueTest } = makeTaskTests(data, fields);
      // The limits are the ends of yesterday, of today and of the sixth day from now, so the last
      // test spans today and six more days. Each later limit includes the earlier ones: a task
      // that was due yesterday passes all three tests.
      const [isOverdue, isDueToday, isDueThisWeek] = [-1, 0, 6].map((distance) => makeDueTest(endOfDay(distance)));
      const isStarred = makeStarTest(data.userTagAssignments);

      const ofList = makeCounter();
      byListId[data.list.id] = ofList;
      // Creates the counters of all views with the first usable list, so that views without tasks
      // show zeros. `??=` keeps what earlier lists have added. Without any usable list,
      // `byViewType` stays empty.
      for (const type of Object.values(userViewModi)) byViewType[type] ??= makeCounter();
      for (const entry of data.liveEntries) {
        // Done tasks count only for the view of done tasks. They are left out of the total of
        // their list, and are not counted as overdue even if their date has passed.
        if (isDone(entry)) {
          count(byViewType[USER_DONE], false);
          continue;
        }
        const isLate = isOverdue(entry);
        count(ofList, isLate);
        count(byViewType[USER_ALL], isLate);
        if (isDueThisWeek(entry)) count(byViewType[USER_AGENDA], isLate);
        if (isDueToday(entry)) count(byViewType[USER_TODAY], isLate);
        if (isAssignedToMe(entry)) count(byViewType[USER_ASSIGNMENTS], isLate);
        if (isStarred(entry)) count(byViewType[USER_TAGS], isLate);
      }
    }
    return { byListId, byViewType };
  }

  /** Returns the inbox, the smart lists that are not empty, and the other lists. */
  async function readWidget(): Promise<{ lists?: WidgetGroup[] }> {
    const workspaces = await readWorkspaces();
    const ofEdition = workspaces
      .flatMap((workspace) => workspace.lists ?? [])
      .filter((list) => !list.isBuilding && findByResourceTag([list], { appType }) && isHeld(list));
    if (ofEdition.length === 0) return {};

    const held = await openLists(ofEdition);
    const settings = peek('CURRENT_USER')?.settings;
    const visibility: Partial<Record<ViewType, string>> = settings?.smartListsVisibility ?? {};

    // False sorts before true, so the negated test puts the default folder first. Then comes the
    // user's manual order, and the name decides among workspaces that are not in it.
    const workspaceIds = sortBy(workspaces, [
      (workspace) => !hasTag(workspace, 'defaultFolder'),
      ({ id }) => placeIn(settings?.sortedWorkspaceIds, id),
      ({ name }) => name.toLowerCase(),
    ]).map(({ id }) => id);
    // The inbox has to stay the first sort key, because the first group is taken as the inbox at
    // the end.
    const sorted = sortBy(held, [
      ({ list }) => !hasTag(list, 'inbox'),
      ({ list }) => placeIn(workspaceIds, list.workspaceId),
      'list.sortOrder',
    ]);

    // Every smart list gets its array up front, so that the pushes below find one and an empty
    // list can still be shown.
    const bySmartList = new Map<ViewType, WidgetTask[]>(smartLists.map((type) => [type, []]));
    const listGroups = sorted.map((data): WidgetGroup => {
      const { list, liveEntries } = data;
      const group: WidgetGroup = { key: `list_${list.id}`, name: list.name, tasks: [] };
      const fields = findTaskFields(data, {
        appType,
        fieldTag: { appType },
        messageWithoutTask: 'globalEntriesLoader.loadDataForPemmoAppWidget: Unexpected lack of task data.',
      });
      // The list keeps its place in the widget, with no tasks. The counting above skips such a
      // list instead.
      if (!fields) return group;

      const { isDone, isAssignedToMe, makeDueTest } = makeTaskTests(data, fields);
      const [isOverdue, isDueToday] = [-1, 0].map((distance) => makeDueTest(endOfDay(distance)));
      // the calendar week, not the next seven days
      const isDueThisWeek = makeDueTest(moment().endOf('week').toDate());
      const isStarred = makeStarTest(data.userTagAssignments);
      const { uuid } = fields.dueDate;

      // An empty array makes flatMap drop the entry, so done tasks reach neither the list nor the
      // smart lists.
      const tasks = liveEntries.flatMap((entry): WidgetTask | [] => {
        if (isDone(entry)) return [];
        const task: WidgetTask = {
          listId: list.id,
          listName: list.name,
          id: entry.id,
          uuid: entry.uuid,
          displayString: entry.displayString,
          sortOrder: Number(entry.sortOrder),
          isOverdue: isOverdue(entry),
          isStarred: isStarred(entry),
          dueDate: {
            startDate: getEntryValue(entry, { uuid }, 'date'),
            endDate: getEntryValue(entry, { uuid }, 'endDate'),
            duration: getEntryValue(entry, { uuid }, 'duration'),
            hasTime: getEntryValue(entry, { uuid }, 'hasTime'),
          } as WidgetTask['dueDate'],
        };
        // The smart lists share the task objects with the list group. They receive every open task
        // here, before the list is cut, so a task beyond the maximum of its own list can still
        // appear in a smart list.
        bySmartList.get(USER_ALL)?.push(task);
        if (task.isStarred) bySmartList.get(USER_TAGS)?.push(task);
        if (isAssignedToMe(entry)) bySmartList.get(USER_ASSIGNMENTS)?.push(task);
        if (isDueToday(entry)) bySmartList.get(USER_TODAY)?.push(task);
        if (isDueThisWeek(entry)) bySmartList.get(USER_AGENDA)?.push(task);
        return task;
      });
      group.tasks = sortBy(tasks, ['sortOrder', 'uuid']).slice(0, maximum);
      return group;
    });

    const placeOfList = new Map(sorted.map(({ list }, place) => [list.id, place]));
    const smartGroups = smartLists.flatMap((viewType): WidgetGroup | [] => {
      const tasks = bySmartList.get(viewType) ?? [];
      // 'visible' shows the smart list even when it is empty, and 'hidden' hides it even when it
      // has tasks. With any other setting, or none, it appears only if it has tasks.
      const isShown = visibility[viewType] === 'visible' || (visibility[viewType] !== 'hidden' && tasks.length > 0);
      if (!isShown) return [];
      // The views for today and the agenda sort by start date first. The others begin with the
      // place of the list, so that their tasks follow the order of the list groups.
      const byDay = viewType === USER_TODAY || viewType === USER_AGENDA ? ['dueDate.startDate'] : [];
      const inOrder = sortBy(tasks, [...byDay, ({ listId }) => placeOfList.get(listId), 'sortOrder', 'uuid']);
      return { key: `view_${viewType}`, viewType, tasks: inOrder.slice(0, maximum) };
    });

    const [first, ...others] = listGroups;
    return { lists: [{ ...first, isInbox: true }, ...smartGroups, ...others] };
  }

  return {
    loadStatisticsForPemmoApp: inTurn(() => countTasks().catch(reportFailure)),
    loadDataForPemmoAppWidget: () => readWidget().catch(reportFailure),
  };
};
